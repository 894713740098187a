#pragma once

#include <cstdint>

#include "System/QORString.h"

// The colour profile that a support applies to its output. The driver gives the values their meaning.
struct QORVisICCProfile {
  QORString names[3];
  uint32_t sizes[2] = {256, 16};
  bool flag = true;

  bool operator==(const QORVisICCProfile&) const = default;
};
