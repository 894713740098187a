/*
 * Passes the questions about a clipping shape from the envelope on to its letter; without a
 * letter, the envelope gives neutral answers such as E_FAIL, 0 or no walls.
 */
#include "sections/QORVisClippingGeom.h"

#include "Math/QORMathPoint.h"
#include "sections/QORVisSweptWalls.h"

QORVisClippingShape::~QORVisClippingShape() = default;

void QORVisClippingShape::Release() {
  // The count starts at 1, so the shape must come from new and goes with its last Release.
  if (--_references == 0) delete this;
}

QORVisSweptWalls QORVisClippingShape::GetSweptWalls() const {
  return {};
}

void QORVisClippingShape::GetBox(QORMathPoint& low, QORMathPoint& high) const {
  const double reach = GetBiggestCoordinate();
  low = QORMathPoint(-reach, -reach, -reach);
  high = QORMathPoint(reach, reach, reach);
}

HRESULT QORVisClippingGeom::GetFlatJoint(int section, QORMathPlane& across) const {
  return _letter ? _letter->GetFlatJoint(section, across) : E_FAIL;
}

QORVisSweptWalls QORVisClippingGeom::GetSweptWalls() const {
  return _letter ? _letter->GetSweptWalls() : QORVisSweptWalls();
}

unsigned QORVisClippingGeom::GetBiggestCoordinate() const {
  return _letter ? _letter->GetBiggestCoordinate() : 0;
}

void QORVisClippingGeom::GetBox(QORMathPoint& low, QORMathPoint& high) const {
  // Named with its class, the base's version can't dispatch back here; with a biggest coordinate
  // of 0 it gives the origin alone.
  _letter ? _letter->GetBox(low, high) : QORVisClippingShape::GetBox(low, high);
}

unsigned QORVisClippingGeom::GetRevision() const {
  return _letter ? _letter->GetRevision() : 0;
}
