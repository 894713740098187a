/*
 * Holds a placement in one matrix, which the methods read or change in place.
 */
#include "composites/QORCompTransform.h"

#include "geometry/QOR4x4Matrix.h"

HRESULT QORCompTransformDefaultImpl::SetFromQOR4x4Mat(const QOR4x4Matrix& matrix) {
  _matrix.SetElements(matrix.GetElements());
  return S_OK;
}

HRESULT QORCompTransformDefaultImpl::SetFromMatrix44(const QORSG::QORSGTransformMatrix44& matrix) {
  _matrix = matrix;
  return S_OK;
}

HRESULT QORCompTransformDefaultImpl::GetAsMatrix44(QORSG::QORSGTransformMatrix44& matrix) const {
  matrix = _matrix;
  return S_OK;
}

void QORCompTransformDefaultImpl::Translate(const QORSG::QORSGDVector& translation) {
  _matrix.Translate(translation);
}

// The rotation is multiplied on the right, so it acts before the present placement. With the
// position at (5, 0, 0), a turn about z leaves the position there and turns the axes.
void QORCompTransformDefaultImpl::Rotate(const QORSG::QORSGDVector& axis, double angle) {
  _matrix.PostMultiplyBy(QORSG::QORSGTransformMatrix44().CreateRotation(axis, angle));
}

void QORCompTransformDefaultImpl::SetScale(double scale) {
  _matrix.SetScale(scale);
}

// Worked out from the matrix at each call, so a scale that came in with SetFromMatrix44 is seen
// too.
double QORCompTransformDefaultImpl::GetScale() const {
  double scale;
  _matrix.ComputeScale(scale);
  return scale;
}

void QORCompTransformDefaultImpl::SetPosition(const QORSG::QORSGDPoint& position) {
  _matrix.SetPosition(position);
}

QORSG::QORSGDPoint QORCompTransformDefaultImpl::GetPosition() const {
  return _matrix.GetPosition();
}
