#pragma once

#include "sections/QORVisFullZonesSurfaceComputer.h"

// The mesh ends somewhere, walls don't: draws the surfaces of full zones out, farther than any model reaches.
class QORVisWallExtender {
 public:
  explicit QORVisWallExtender(const QORVisHeldList<QORVisClippingGeom>& geoms)
      : _geoms(geoms), _box(QORVisSectionBox::Around(geoms)) {}

  std::vector<QORVisZoneSurface> Extend(const std::vector<QORVisZoneSurface>& surfaces) const;

  // Whether the point lies outside all surfaces. Not for one that is no number.
  static bool IsOutside(const QORMathPoint& point, const std::vector<QORVisZoneSurface>& surfaces);

 private:
  QORMathPoint Extend(const QORVisPolyhedronVertex& vertex) const;

  const QORVisHeldList<QORVisClippingGeom>& _geoms;
  const QORVisSectionBox _box;
};
