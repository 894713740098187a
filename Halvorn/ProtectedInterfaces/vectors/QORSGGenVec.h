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

  constexpr T operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
  constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
  friend constexpr bool operator==(const QORSGGenVec4&, const QORSGGenVec4&) = default;
};

}  // namespace QORSG
