#pragma once

#include "System/QORExport.h"

// Keeps count of the geometry that lives on the GPU, by number and memory space.
class QOR_EXPORT QORVisGPUStorageManager {
 public:
  // For whoever gives up geometry that a render may have copied.
  static void sFreeStorageInAllManagers(unsigned storage, unsigned space);
};
