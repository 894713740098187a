#pragma once

#include <cmath>

// The same angle from 0 to below 360.
inline float QORWrapDegrees(double degrees) {
  const double rest = std::fmod(degrees, 360);
  const float wrapped = static_cast<float>(rest < 0 ? rest + 360 : rest);
  return wrapped < 360 && wrapped > 0 ? wrapped : 0;
}
