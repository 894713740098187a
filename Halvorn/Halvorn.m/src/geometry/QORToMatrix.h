#pragma once

#include "Math/QORMathTransformation.h"
#include "geometry/QOR4x4Matrix.h"

// The matrix that does to points what the transformation does.
inline QOR4x4Matrix QORToMatrix(const QORMathTransformation& t) {
  return {t * QORMathVector(1, 0, 0), t * QORMathVector(0, 1, 0), t * QORMathVector(0, 0, 1), t.GetVector()};
}

// The identity for a singular matrix.
inline QOR4x4Matrix QORInverse(const QOR4x4Matrix& matrix) {
  QOR4x4Matrix inverse;
  matrix.GetInvertedMatrix(inverse);
  return inverse;
}
