#pragma once

#include "Math/QORMathPoint.h"
#include "sections/QORVisClippingGeom.h"
#include "sections/QORVisHeldList.h"

// Where a section mesh lies: a cube around the middle of its profiles.
struct QORVisSectionBox {
  static QORVisSectionBox Around(const QORVisHeldList<QORVisClippingGeom>& geoms);
  bool Holds(const QORMathPoint& point) const;

  QORMathPoint middle;
  double half = 0;
};
