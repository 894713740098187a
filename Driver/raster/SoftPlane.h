#pragma once

#include "SoftMatrix.h"

// Kept is where x a + y b + z c + d >= 0.
struct SoftPlane {
  template <class Number>
  double GetHeight(const Number* point) const {
    return point[0] * equation[0] + point[1] * equation[1] + point[2] * equation[2] + equation[3];
  }
  // For the points that the matrix brings to where the plane stands.
  SoftPlane Before(const SoftMatrix& matrix) const {
    SoftPlane plane;
    for (int row = 0; row < 4; ++row) {
      const double* const m = matrix.m[row];
      plane.equation[row] = m[0] * equation[0] + m[1] * equation[1] + m[2] * equation[2] + m[3] * equation[3];
    }
    return plane;
  }
  bool operator==(const SoftPlane&) const = default;

  double equation[4];
};
