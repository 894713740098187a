#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "System/QORSysTypes.h"

// What the drafting tables hold: values that are known by their number, from 0 in the order of their arrival.
template <class T>
class QORNumberedValues {
 public:
  // A value that is there already keeps its number.
  HRESULT Add(const T& value, uint32_t& id) {
    const auto found = std::ranges::find_if(_values, [&](const T& held) { return held.IsEqual(value); });
    id = static_cast<uint32_t>(found - _values.begin());
    if (found == _values.end()) _values.push_back(value);
    return S_OK;
  }
  // For a number that is none: E_FAIL, and S_FALSE.
  HRESULT Get(uint32_t id, T& value) const {
    if (id >= Size()) return E_FAIL;
    value = _values[id];
    return S_OK;
  }
  HRESULT Set(uint32_t id, const T& value) {
    if (id >= Size()) return S_FALSE;
    _values[id] = value;
    return S_OK;
  }
  void Empty() { _values.clear(); }

  uint32_t Size() const { return static_cast<uint32_t>(_values.size()); }
  const std::vector<T>& GetAll() const { return _values; }
  bool IsEqual(const QORNumberedValues& other) const {
    return std::ranges::equal(_values, other._values, &T::IsEqual);
  }

 private:
  std::vector<T> _values;
};
