#pragma once

#include "Math/QORMathPoint.h"

// A cell of the mesh that sections cut space into. Cells that no section separates form a zone.
class QORVisTetrahedron {
 public:
  QORVisTetrahedron(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c,
                    const QORMathPoint& d, int zone)
      : _corners{a, b, c, d}, _zone(zone) {}

  const QORMathPoint& GetCorner(int index) const { return _corners[index]; }
  // From 1; less while it is not known.
  int GetZoneNum() const { return _zone; }

 private:
  QORMathPoint _corners[4];
  int _zone;
};
