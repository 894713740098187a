#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

#include "System/QORExport.h"

class QOR3DBoundingSphere;
class QOR4x4Matrix;

// Numbers come from hosts, edits and files. Whether three of them tell where something is: not if one is
// infinite, no number, or so large that a float can't hold its square.
template <class Number>
bool QORIsPlace(const Number* point) {
  constexpr Number Farthest = 1e18f;
  return std::fabs(point[0]) + std::fabs(point[1]) + std::fabs(point[2]) < Farthest;
}

// Also for spheres without an extent, such as empty ones.
QOR_EXPORT bool QORHasPlace(const QOR3DBoundingSphere& sphere);

// Makes a sphere infinite whose extent tells no place, so that what holds many still knows where the others
// are. Answers whether it had to.
QOR_EXPORT bool QORCheckExtent(QOR3DBoundingSphere& sphere);

// Whether a matrix places anything: without elements that are infinite or no number.
QOR_EXPORT bool QORIsPlacement(const QOR4x4Matrix& matrix);

// For matrices that place something: takes out a perspective, which nobody draws, and reports that, or an
// element that is infinite or no number.
QOR_EXPORT void QORCheckPlacement(QOR4x4Matrix& matrix);

// The next larger number, without a call for each of a million spheres.
inline float QORGetNext(float radius) {
  constexpr float Largest = std::numeric_limits<float>::max();
  return radius >= 0 && radius <= Largest ? std::bit_cast<float>(std::bit_cast<uint32_t>(radius) + 1)
                                          : std::nextafter(radius, std::numeric_limits<float>::infinity());
}

// The first float that isn't smaller.
inline float QORRoundUp(double radius) {
  const float rounded = static_cast<float>(radius);
  return rounded < radius ? QORGetNext(rounded) : rounded;
}
