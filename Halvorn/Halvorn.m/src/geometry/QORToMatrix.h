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

// Where the matrix turns the normal of a plane, which is not where it turns the directions in the plane. Of
// any length. What points outwards does so in a mirror, too.
inline QORMathVector QORMoveNormal(const QOR4x4Matrix& matrix, const QORMathVector& normal) {
  QORMathVector u, v, w;
  QORMathPoint origin;
  matrix.GetComponents(u, v, w, origin);
  const QORMathVector moved = (v ^ w) * normal.x + (w ^ u) * normal.y + (u ^ v) * normal.z;
  return matrix.GetDeterminant() < 0 ? -moved : moved;
}
