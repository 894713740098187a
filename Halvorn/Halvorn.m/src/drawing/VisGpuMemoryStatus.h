#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Memory figures of one graphics device, as the driver counts them; zeros when it does not answer.
struct QOR_EXPORT VisGpuMemoryStatus {
  uint64_t values[4] = {};

  static VisGpuMemoryStatus GetStatus(unsigned device);
};

struct QOR_EXPORT VisGpuMemoryPerDev {
  VisGpuMemoryStatus devices[8];
  uint32_t count = 0;

  static VisGpuMemoryPerDev GetStatus();
};
