/*
 * Grows and transforms boxes that lie along the axes. Both operations work out the low and high
 * corner in double and leave it to SetLimits to round these to the float centre and half size.
 */
#include "Engine/VKLMath.h"

#include <algorithm>

namespace VKL {

vBoxVolume::~vBoxVolume() = default;

void vBoxVolume::Add(const vBoxVolume& other) {
  if (other.IsEmpty()) return;
  // The centre of an empty box, the origin for a fresh one, must not count as part of the result.
  if (IsEmpty()) {
    *this = other;
    return;
  }
  vTPoint3<double> low, high;
  for (int i = 0; i < 3; ++i) {
    low[i] = std::min(double{m_center[i]} - m_halfSize[i], double{other.m_center[i]} - other.m_halfSize[i]);
    high[i] = std::max(double{m_center[i]} + m_halfSize[i], double{other.m_center[i]} + other.m_halfSize[i]);
  }
  SetLimits(low, high);
}

void vBoxVolume::Transform(const vTMatrix44<double>& matrix) {
  const vTPoint3<double> center(m_center);
  vTPoint3<double> low, high;
  // Bits 0, 1 and 2 of the number choose the sign along x, y and z: corner 5 is (+x, -y, +z).
  for (int corner = 0; corner < 8; ++corner) {
    const vTVec3<double> offset(corner & 1 ? m_halfSize.x : -m_halfSize.x,
                                corner & 2 ? m_halfSize.y : -m_halfSize.y,
                                corner & 4 ? m_halfSize.z : -m_halfSize.z);
    const vTPoint3<double> p = (center + offset) * matrix;
    for (int i = 0; i < 3; ++i) {
      low[i] = corner ? std::min(low[i], p[i]) : p[i];
      high[i] = corner ? std::max(high[i], p[i]) : p[i];
    }
  }
  SetLimits(low, high);
}

void vBoxVolume::SetLimits(const vTPoint3<double>& low, const vTPoint3<double>& high) {
  for (int i = 0; i < 3; ++i) {
    m_center[i] = static_cast<float>((low[i] + high[i]) * 0.5);
    // From the rounded centre, so that neither limit falls outside.
    m_halfSize[i] = static_cast<float>(std::max(high[i] - m_center[i], m_center[i] - low[i]));
  }
}

}  // namespace VKL
