/*
 * Builds a scaling matrix, and sets the inverse scaling between a frame's matrix, stripped of its
 * translation, and the inverse of that matrix.
 */
#include "render/QORWorldScale.h"

QOR4x4Matrix QORMakeWorldScaling(const QORMathVector& scale) {
  return QOR4x4Matrix(QORMathVector(scale.x, 0, 0), QORMathVector(0, scale.y, 0),
                      QORMathVector(0, 0, scale.z), QORMathVector());
}

QOR4x4Matrix QORCancelWorldScale(QOR4x4Matrix toRoot, const QORMathVector& scale) {
  // A factor of 4 gives 0.25; zero gives 0 instead of an infinity.
  const auto invert = [](double factor) { return factor != 0 ? 1 / factor : 0; };
  toRoot.SetTranslation(QORMathVector());
  QOR4x4Matrix back;
  toRoot.GetInvertedMatrix(back);
  return toRoot * QORMakeWorldScaling({invert(scale.x), invert(scale.y), invert(scale.z)}) * back;
}
