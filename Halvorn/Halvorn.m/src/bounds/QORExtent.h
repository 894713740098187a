#pragma once

#include <algorithm>
#include <limits>

#include "Math/QORMathPoint.h"
#include "geometry/QORPlace.h"

// A box along the axes while it is being gathered. It starts inside out, so that its first point makes it;
// coordinates that are no numbers move nothing.
struct QORExtent {
  static constexpr double Infinite = std::numeric_limits<double>::infinity();

  static QORExtent Of(const QORMathPoint& point) { return {point, point}; }
  static QORExtent Around(const QORMathPoint& centre, const QORMathVector& half) {
    return {centre - half, centre + half};
  }

  void Add(const QORMathPoint& point) { Add(Of(point)); }
  void Add(const QORExtent& other) { min = Lower(min, other.min), max = Upper(max, other.max); }
  void Intersect(const QORExtent& other) { min = Upper(min, other.min), max = Lower(max, other.max); }

  bool Holds(const QORExtent& other) const {
    return min.x <= other.min.x && min.y <= other.min.y && min.z <= other.min.z && other.max.x <= max.x &&
           other.max.y <= max.y && other.max.z <= max.z;
  }
  // False while it is empty, and for what has no place.
  bool IsFinite() const { return QORIsPlace(&min.x) && QORIsPlace(&max.x); }
  // Bits 2, 1 and 0 choose the upper x, y and z.
  QORMathPoint GetCorner(int i) const {
    return {(i & 4 ? max : min).x, (i & 2 ? max : min).y, (i & 1 ? max : min).z};
  }

  QORMathPoint min{Infinite, Infinite, Infinite};
  QORMathPoint max{-Infinite, -Infinite, -Infinite};

 private:
  static QORMathPoint Lower(const QORMathPoint& a, const QORMathPoint& b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
  }
  static QORMathPoint Upper(const QORMathPoint& a, const QORMathPoint& b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
  }
};
