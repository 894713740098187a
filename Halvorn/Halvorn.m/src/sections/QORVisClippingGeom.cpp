#include "sections/QORVisClippingGeom.h"

QORVisClippingShape::~QORVisClippingShape() = default;

void QORVisClippingShape::Release() {
  if (--_references == 0) delete this;
}

HRESULT QORVisClippingGeom::GetFlatJoint(int section, QORMathPlane& across) const {
  return _letter ? _letter->GetFlatJoint(section, across) : E_FAIL;
}

unsigned QORVisClippingGeom::GetBiggestCoordinate() const {
  return _letter ? _letter->GetBiggestCoordinate() : 0;
}

unsigned QORVisClippingGeom::GetRevision() const {
  return _letter ? _letter->GetRevision() : 0;
}
