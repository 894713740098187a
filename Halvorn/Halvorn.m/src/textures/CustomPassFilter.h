#pragma once

#include <cstdint>
#include <memory>

#include "System/QORExport.h"

// Marks reps for render passes of an application: a number that no other live filter has, unless it is a
// copy. The number is free again when the last copy is gone. Any thread makes them.
class QOR_EXPORT CustomPassFilter {
 public:
  CustomPassFilter() = default;  // empty
  static CustomPassFilter Generate();

  // 0 for an empty filter, too.
  uint32_t Value() const { return _id ? *_id : 0; }
  static uint32_t GetUsedFilterNumber();

 private:
  friend class CustomPassManager;
  friend class CustomPassRenderSGDesc;

  explicit CustomPassFilter(uint32_t id);

  std::shared_ptr<const uint32_t> _id;
};
