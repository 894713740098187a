#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "Math/QORMathPoint.h"
#include "Math/QORTolerance.h"

// What the polygon classes of all precisions share. A polygon is closed: its last point leads to the first.
namespace VisPolygonAlgorithms {

// Keeps the part where side(point) <= 0, and answers whether an edge was cut. between(p, q, t) is the point
// at t from p to q. The parts of a concave polygon stay joined by edges along the cut. The result goes to
// append(point), which must leave the first `count` points where they are.
template <class Points, class Side, class Between, class Append>
bool AppendCut(const Points& points, size_t count, Side side, Between between, Append append) {
  bool isCut = false;
  for (size_t i = 0; i < count; ++i) {
    const auto p = points[i], q = points[i + 1 < count ? i + 1 : 0];
    const double here = side(p), there = side(q);
    if (!(here > 0)) append(p);
    if ((here > 0 && there < 0) || (here < 0 && there > 0)) {
      append(between(p, q, here / (here - there)));
      isCut = true;
    }
  }
  return isCut;
}

// The same in place.
template <class Point, class Side, class Between>
bool Cut(std::vector<Point>& points, Side side, Between between) {
  if (std::ranges::none_of(points, [&](const Point& p) { return side(p) > 0; })) return false;
  // The result grows behind the input, so that a polygon that is used again allocates nothing.
  const size_t count = points.size();
  const bool isCut = AppendCut(points, count, side, between, [&](const Point& p) { points.push_back(p); });
  points.erase(points.begin(), points.begin() + count);
  return isCut;
}

// Keeps the part where a x + b y + c z + d <= 0.
template <class Point>
bool Cut(std::vector<Point>& points, double a, double b, double c, double d) {
  return Cut(
      points, [&](const Point& p) { return a * p.x + b * p.y + c * p.z + d; },
      [](const QORMathPoint& p, const QORMathPoint& q, double t) { return Point(p + (q - p) * t); });
}

// Removes the points that repeat their successor, then those that lie on the line of their neighbours.
template <class Point>
void RemoveUselessPoints(std::vector<Point>& points) {
  points.erase(std::unique(points.begin(), points.end()), points.end());
  if (points.size() > 1 && points.back() == points.front()) points.pop_back();
  if (points.size() <= 3) return;
  size_t kept = 0;
  QORMathPoint previous = points.back();
  for (size_t i = 0; i < points.size(); ++i) {
    const QORMathPoint point = points[i], next = points[i + 1 < points.size() ? i + 1 : 0];
    if ((point - previous).IsParallel(next - point)) continue;
    points[kept++] = points[i];
    previous = point;
  }
  points.resize(kept);
}

// Tells the corners of a flat polygon that can be cut off as a triangle. Edges may touch and run along each
// other, as they do after a cut, and may do so only to the precision of the coordinates.
template <class Point>
class EarFinder {
 public:
  enum Corner { Blocked, Ear, Flat };

  explicit EarFinder(const std::vector<Point>& points) : _points(points) {
    QORMathVector normal;
    double size = 0;
    for (size_t i = 0; i < points.size(); ++i) {
      const QORMathPoint origin = points[0], p = points[i], q = points[(i + 1) % points.size()];
      normal += (p - origin) ^ (q - origin);
      size = std::max({size, std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
    }
    _noise = 2 * size * std::numeric_limits<decltype(Point::x)>::epsilon();
    // Seen along the axis nearest to the normal, from the side where the polygon turns left.
    int axis = std::fabs(normal.x) > std::fabs(normal.y) ? 0 : 1;
    if (std::fabs(normal.z) > std::fabs(normal[axis])) axis = 2;
    _u = (axis + 1) % 3, _v = (axis + 2) % 3;
    if (normal[axis] < 0) std::swap(_u, _v);
  }

  // Judges the triangle of the points first, first + 1 and first + 2.
  Corner Judge(size_t first) const {
    const QORMathPoint2D corners[3] = {At(first), At(first + 1), At(first + 2)};
    const double area = (corners[1] - corners[0]) ^ (corners[2] - corners[1]);
    Triangle triangle;
    double perimeter = 0;
    for (int k = 0; k < 3; ++k) {
      const QORMathVector2D side = corners[(k + 1) % 3] - corners[k];
      triangle[k] = {corners[k], side, _noise * side.Norm()};
      perimeter += side.Norm();
    }
    if (std::fabs(area) <= _noise * perimeter) return area > 0 ? Ear : Flat;
    if (!(area > 0)) return Blocked;

    const QORMathPoint2D middle = corners[0] + (triangle[0].along - triangle[2].along) / 3;
    int winding = 0;
    for (size_t i = 0; i < _points.size(); ++i) {
      const QORMathPoint2D p = At(i), q = At(i + 1);
      if (Enters(triangle, p, q)) return Blocked;
      if ((p.y <= middle.y) != (q.y <= middle.y) && (((q - p) ^ (middle - p)) > 0) == (q.y > p.y))
        winding += q.y > p.y ? 1 : -1;
    }
    return winding > 0 ? Ear : Blocked;
  }

 private:
  struct Side {
    QORMathPoint2D start;
    QORMathVector2D along;
    double margin;
    double Depth(const QORMathPoint2D& p) const { return (along ^ (p - start)) - margin; }
  };
  using Triangle = Side[3];

  static bool Enters(const Triangle& triangle, const QORMathPoint2D& p, const QORMathPoint2D& q) {
    double from = 0, to = 1;
    for (const Side& side : triangle) {
      const double here = side.Depth(p), there = side.Depth(q);
      if (here <= 0 && there <= 0) return false;
      if (here <= 0) from = std::max(from, here / (here - there));
      if (there <= 0) to = std::min(to, here / (here - there));
    }
    return from < to;
  }

  QORMathPoint2D At(size_t i) const {
    const Point& p = _points[i < _points.size() ? i : i - _points.size()];
    return {p[_u], p[_v]};
  }

  const std::vector<Point>& _points;
  double _noise;
  int _u, _v;
};

// Calls take(a, b, c) for the triangles of a polygon, which it uses up. What has no ear, because its edges
// cross, is left out.
template <class Point, class Take>
void ClipEars(std::vector<Point>& points, Take take) {
  if (points.size() > 3) RemoveUselessPoints(points);
  if (points.size() > 3) {
    const EarFinder<Point> finder(points);
    for (size_t i = 0, tries = 0; points.size() > 3 && tries < points.size();) {
      const size_t tip = (i + 1) % points.size();
      const auto corner = finder.Judge(i);
      if (corner == finder.Blocked) {
        i = tip, ++tries;
        continue;
      }
      if (corner == finder.Ear) take(points[i], points[tip], points[(tip + 1) % points.size()]);
      points.erase(points.begin() + tip);
      RemoveUselessPoints(points);
      if (i >= points.size()) i = 0;
      tries = 0;
    }
    if (points.size() == 3 && finder.Judge(0) != finder.Ear) return;
  }
  if (points.size() == 3) take(points[0], points[1], points[2]);
}

// Calls take(a, b, c) for the triangles around the first point of a convex polygon that hasArea(a, b, c)
// accepts. A single triangle is taken as it is.
template <class Point, class HasArea, class Take>
void Fan(const std::vector<Point>& points, HasArea hasArea, Take take) {
  for (size_t k = 2; k < points.size(); ++k) {
    if (points.size() == 3 || hasArea(points[0], points[k - 1], points[k]))
      take(points[0], points[k - 1], points[k]);
  }
}

inline bool IsValidTriangle(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) {
  return ((b - a) ^ (c - b)).SquareNorm() > QORGetDefaultTolerance().GetSquareEpsilon();
}

}  // namespace VisPolygonAlgorithms
