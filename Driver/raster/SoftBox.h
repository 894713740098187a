#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "SoftLanes.h"
#include "SoftMatrix.h"

// The box around one point or more, of three floats each.
struct SoftBox {
  SoftBox(const float* points, size_t count) {
    using namespace SoftLanes;
    // The fourth number belongs to the next point, which the last one has not.
    const float* const last = points + 3 * (count - 1);
    Floats low = {last[0], last[1], last[2]}, high = low;
    for (const float* point = points; point != last; point += 3) {
      const Floats next = Load<Floats>(point);
      low = next < low ? next : low;
      high = next > high ? next : high;
    }
    for (int axis = 0; axis < 3; ++axis) {
      center[axis] = (double{high[axis]} + low[axis]) / 2;
      half[axis] = (double{high[axis]} - low[axis]) / 2;
    }
  }

  void Add(const SoftBox& other) {
    for (int axis = 0; axis < 3; ++axis) {
      const double low = std::min(center[axis] - half[axis], other.center[axis] - other.half[axis]),
                   high = std::max(center[axis] + half[axis], other.center[axis] + other.half[axis]);
      center[axis] = (low + high) / 2;
      half[axis] = (high - low) / 2;
    }
  }

  // The box around this one when an affine matrix has moved it.
  SoftBox GetMoved(const SoftMatrix& matrix) const {
    SoftBox moved = *this;
    for (int axis = 0; axis < 3; ++axis) {
      moved.center[axis] = matrix.Get(center, axis);
      moved.half[axis] = 0;
      for (int i = 0; i < 3; ++i) moved.half[axis] += half[i] * std::abs(matrix.m[i][axis]);
    }
    return moved;
  }

  double center[3], half[3];
};
