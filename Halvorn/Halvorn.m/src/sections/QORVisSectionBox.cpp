#include "sections/QORVisSectionBox.h"

#include <cmath>

QORVisSectionBox QORVisSectionBox::Around(const QORVisHeldList<QORVisClippingGeom>& geoms) {
  QORMathPoint low(INFINITY, INFINITY, INFINITY), high(-INFINITY, -INFINITY, -INFINITY);
  for (const QORVisClippingGeom* const geom : geoms) {
    QORMathPoint least, most;
    geom->GetBox(least, most);
    for (int axis = 0; axis < 3; ++axis)
      low[axis] = std::min(low[axis], least[axis]), high[axis] = std::max(high[axis], most[axis]);
  }
  QORVisSectionBox box;
  if (geoms.IsEmpty()) return box;
  box.middle = low + (high - low) / 2;
  const QORMathVector reach = high - box.middle;
  box.half = (std::floor(std::max({reach.x, reach.y, reach.z}) / 10) + 1) * 1000;
  return box;
}

bool QORVisSectionBox::Holds(const QORMathPoint& point) const {
  const QORMathVector way = point - middle;
  return std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)}) < half;
}
