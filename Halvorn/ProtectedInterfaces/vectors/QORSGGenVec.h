/*
 * Borrows the vectors of three components from the maths classes and adds a plain one of four with
 * indexing and equality.
 */
#pragma once

#include "Math/QORMathPoint.h"

// The vectors of the composites' interfaces.
namespace QORSG {

using QORSGDPoint = QORMathPoint;
using QORSGDVector = QORMathVector;
template <class T>
using QORSGGenVec3 = typename QORMathFamily<T>::Vector;

template <class T>
struct QORSGGenVec4 {
  T x = 0, y = 0, z = 0, w = 0;

  // Every index but 0, 1 and 2 gives w.
  constexpr T operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
  constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
  // In double precision up to what rounding leaves.
  friend constexpr bool operator==(const QORSGGenVec4& a, const QORSGGenVec4& b) {
    // Equality comes first, as two equal infinities differ by NaN, which no tolerance admits.
    const auto isSame = [](T v, T w) {
      return v == w || (sizeof(T) == sizeof(double) && v - w <= Tolerance && w - v <= Tolerance);
    };
    return isSame(a.x, b.x) && isSame(a.y, b.y) && isSame(a.z, b.z) && isSame(a.w, b.w);
  }

 private:
  static constexpr T Tolerance = static_cast<T>(1e-13f);
};

}  // namespace QORSG
