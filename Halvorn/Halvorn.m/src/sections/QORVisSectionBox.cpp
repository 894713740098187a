/*
 * Finds a cube around all profiles, with one axis along the direction of the profile that has the
 * most joints; of equals the first counts, and without geometries the half size stays 0, so that
 * Holds accepts no point.
 */
#include "sections/QORVisSectionBox.h"

#include <cmath>

#include "Math/QORMathPlane.h"
#include "sections/QORVisSweptWalls.h"

QORVisSectionBox QORVisSectionBox::Around(const QORVisHeldList<QORVisClippingGeom>& geoms) {
  QORMathPoint low(INFINITY, INFINITY, INFINITY), high(-INFINITY, -INFINITY, -INFINITY);
  QORVisSweptWalls largest{{0, 0, 1}, {}, {}};
  for (const QORVisClippingGeom* const geom : geoms) {
    QORMathPoint least, most;
    geom->GetBox(least, most);
    for (int axis = 0; axis < 3; ++axis)
      low[axis] = std::min(low[axis], least[axis]), high[axis] = std::max(high[axis], most[axis]);
    if (QORVisSweptWalls walls = geom->GetSweptWalls(); walls.joints.size() > largest.joints.size())
      largest = std::move(walls);
  }
  QORVisSectionBox box;
  if (geoms.IsEmpty()) return box;
  box.middle = low + (high - low) / 2;
  const QORMathVector reach = high - box.middle;
  // Grows in steps of 1000 and exceeds a hundred times the reach: 25 gives (2 + 1) * 1000 = 3000.
  box.half = (std::floor(std::max({reach.x, reach.y, reach.z}) / 10) + 1) * 1000;
  for (int axis = 0; axis < 3; ++axis) {
    if (!((largest.direction ^ box.axes[axis]) == QORMathVector())) continue;
    box.up = axis;
    return box;
  }
  // No model axis is parallel to the direction, so it becomes axes[2], which up already names.
  const QORMathPlane across(box.middle, largest.direction);
  box.axes[0] = across.GetFirstDirection();
  box.axes[1] = across.GetSecondDirection();
  box.axes[2] = across.GetNormal();
  return box;
}

bool QORVisSectionBox::Holds(const QORMathPoint& point) const {
  return std::ranges::all_of(
      axes, [&](const QORMathDirection& axis) { return std::abs((point - middle) * axis) < half; });
}
