#include "sections/QORVisClippingGeom.h"

#include "Math/QORMathPoint.h"

QORVisClippingShape::~QORVisClippingShape() = default;

void QORVisClippingShape::Release() {
  if (--_references == 0) delete this;
}

void QORVisClippingShape::GetBox(QORMathPoint& low, QORMathPoint& high) const {
  const double reach = GetBiggestCoordinate();
  low = QORMathPoint(-reach, -reach, -reach);
  high = QORMathPoint(reach, reach, reach);
}

HRESULT QORVisClippingGeom::GetFlatJoint(int section, QORMathPlane& across) const {
  return _letter ? _letter->GetFlatJoint(section, across) : E_FAIL;
}

unsigned QORVisClippingGeom::GetBiggestCoordinate() const {
  return _letter ? _letter->GetBiggestCoordinate() : 0;
}

void QORVisClippingGeom::GetBox(QORMathPoint& low, QORMathPoint& high) const {
  _letter ? _letter->GetBox(low, high) : QORVisClippingShape::GetBox(low, high);
}

unsigned QORVisClippingGeom::GetRevision() const {
  return _letter ? _letter->GetRevision() : 0;
}
