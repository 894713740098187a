#pragma once

#include <initializer_list>
#include <string>

#include "Engine/VisSGTypes.h"
#include "System/QORSysTypes.h"

// Values of one data type, one for each vertex of an element, which are read in any type that has as many
// components, or matrices in any type of their size.
class QOR_EXPORT VisSGValue {
 public:
  VisSGValue() = default;
  VisSGValue(_VisDataType type, const void* value) { SetData(type, {value}); }
  friend bool operator==(const VisSGValue&, const VisSGValue&) = default;

  void SetData(_VisDataType type, std::initializer_list<const void*> values);
  void Clear() { _bytes.clear(); }
  bool IsEmpty() const { return _bytes.empty(); }
  _VisDataType GetType() const { return _type; }

  // Numbers are cut towards zero, and integers to the width of the target. E_FAIL, with nothing written,
  // without such a value or for a type that doesn't fit.
  HRESULT ConvertData(unsigned vertex, _VisDataType type, void* out) const;

  // One component of a value whose scalar kind is from 0 to 7.
  static double Load(int kind, const void* value, int component = 0);
  static void Store(int kind, double number, void* value, int component = 0);

 private:
  _VisDataType _type{};  // matrix objects are kept as their numbers
  std::string _bytes;    // most values need no allocation there
};
