/*
 * Stores bounds as a box and derives the centre and radius from it on request, so a sphere doesn't
 * come back as it was set.
 */
#include "composites/QORCompBoundingElement.h"

#include <cmath>

QORCompBoundingElementDefaultImpl::QORCompBoundingElementDefaultImpl(const QORSG::QORSGGenVec3<float>& centre,
                                                                     float radius) {
  // The result is dropped: for values that aren't finite the box stays as constructed.
  QORCompBoundingElementDefaultImpl::SetBoundingElement(centre, radius);
}

HRESULT QORCompBoundingElementDefaultImpl::Render(QORRepRender&, int) {
  return E_NOTIMPL;
}

QORSG::QORSGGenVec3<float> QORCompBoundingElementDefaultImpl::GetCenter() const {
  return QORMathVectorf(_box.GetCenter());
}

float QORCompBoundingElementDefaultImpl::GetRadius() const {
  // Half the diagonal: a sphere set with radius 1 becomes a cube with half size 1 and reads back
  // as about 1.732.
  return _box.GetHalfSize().Norm();
}

HRESULT QORCompBoundingElementDefaultImpl::SetBoundingElement(const QORSG::QORSGGenVec3<float>& centre,
                                                              float radius) {
  radius = std::abs(radius);  // the box would refuse one that rounding reverses on some axes only
  const QORMathVectorf halfSize(radius, radius, radius);
  const QORMathPointf min(centre - halfSize), max(centre + halfSize);
  // One infinite or NaN coordinate is enough to make the sum not finite.
  if (!std::isfinite(min.x + min.y + min.z + max.x + max.y + max.z)) return E_INVALIDARG;
  _box.Set(min, max, 0);
  return S_OK;
}

HRESULT QORCompBoundingElementDefaultImpl::SetBoundingBox(const QORAABox& box) {
  _box = box;
  return S_OK;
}

QOR3DBoundingSphere QORCompBoundingElementDefaultImpl::GetBoundingElement() const {
  return QOR3DBoundingSphere(_box.GetCenter(), GetRadius());
}
