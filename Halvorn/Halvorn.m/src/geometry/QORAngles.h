#pragma once

#include <algorithm>
#include <cmath>

// The same angle from 0 to below 360.
inline float QORWrapDegrees(double degrees) {
  const double rest = std::fmod(degrees, 360);
  const float wrapped = static_cast<float>(rest < 0 ? rest + 360 : rest);
  return wrapped < 360 && wrapped > 0 ? wrapped : 0;
}

// In radians, of the arc that rises by the sag above its chord.
inline double QORGetChordAngle(double sag, double radius) {
  return 2 * std::acos(std::clamp(1 - sag / radius, -1., 1.));
}
