#pragma once

#include <cmath>

#include "System/QORExport.h"

class QOR3DBoundingSphere;

// Numbers come from hosts, edits and files. Whether three of them tell where something is: not if one is
// infinite, no number, or so large that a float can't hold its square.
inline bool QORIsPlace(const float* point) {
  constexpr float Farthest = 1e18f;
  return std::fabs(point[0]) + std::fabs(point[1]) + std::fabs(point[2]) < Farthest;
}

// Makes a sphere infinite whose extent tells no place, so that what holds many still knows where the others
// are. Answers whether it had to.
QOR_EXPORT bool QORCheckExtent(QOR3DBoundingSphere& sphere);
