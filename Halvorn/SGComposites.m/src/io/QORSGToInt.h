#pragma once

#include <algorithm>
#include <limits>

// Truncates options and what is computed from them: any number, or none.
inline int QORSGToInt(double value) {
  using Int = std::numeric_limits<int>;
  if (!(value == value)) return 0;
  return static_cast<int>(std::clamp<double>(value, Int::min(), Int::max()));
}
