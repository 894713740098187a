#pragma once

#include "Math/QORMathPoint.h"
#include "sections/QORVisClippingGeom.h"
#include "sections/QORVisHeldList.h"

// Where a section mesh lies: a cube around the middle of its profiles, far larger than these. It stands on
// the axes of the model, unless its largest profile runs along another direction: then it turns with that
// one.
struct QOR_EXPORT QORVisSectionBox {
  static QORVisSectionBox Around(const QORVisHeldList<QORVisClippingGeom>& geoms);
  bool Holds(const QORMathPoint& point) const;
  // Its sides are +x, -x, -y, +y, +z and -z.
  static constexpr int GetSide(int axis, bool isPositive) { return 2 * axis + (isPositive == (axis == 1)); }
  const QORMathDirection& GetNormal(int side) const { return axes[side / 2]; }

  QORMathPoint middle;
  double half = 0;
  QORMathDirection axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  int up = 2;  // the axis along which the largest profile runs
};
