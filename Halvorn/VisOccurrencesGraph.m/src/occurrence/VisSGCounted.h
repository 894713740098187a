#pragma once

#include <cstdint>

#include "System/QORExport.h"

// What the parts of an observer share among themselves, on its thread. It starts with one reference.
class QOR_EXPORT VisSGCounted {
 public:
  VisSGCounted(const VisSGCounted&) = delete;
  VisSGCounted& operator=(const VisSGCounted&) = delete;
  void AddRef() { ++_references; }
  void Release() {
    if (--_references == 0) delete this;
  }

 protected:
  VisSGCounted() = default;
  virtual ~VisSGCounted() = default;

 private:
  uint32_t _references = 1;
};
