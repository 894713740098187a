#pragma once

#include <cstddef>
#include <cstdint>

#include "System/QORExport.h"

class QORAABox;

// What a drawable keeps with a rep. Drawables of particular reps derive from it.
class QOR_EXPORT vDrawableData {
 public:
  enum Flag : uint16_t {
    Compilable = 1,
    CompilationForced = 2,
    SurvivesClear = 4  // stays when the rep's draw information is dropped
  };

  explicit vDrawableData(uint16_t flags = 0) : _flags(flags) {}
  vDrawableData(const vDrawableData&) = delete;
  vDrawableData& operator=(const vDrawableData&) = delete;

  virtual void Destroy() { delete this; }
  virtual size_t GetSizeInBytes() const { return sizeof(*this); }
  // False without a box of its own.
  virtual bool GetAABox(QORAABox&) const { return false; }

  bool IsCompilable() const { return _flags & Compilable; }
  bool SurviveDrawInfoClear() const { return _flags & SurvivesClear; }

 protected:
  virtual ~vDrawableData() = default;

  uint16_t _flags;
};
