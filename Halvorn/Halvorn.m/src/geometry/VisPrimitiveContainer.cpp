/*
 * Cuts and triangulates one list of homogeneous points. In place, both steps append their result
 * behind the polygon they read, then erase that polygon from the front. Triangles form a fan
 * around the first point. To split a polygon in two, the plane and its negation cut the same saved
 * points in turn.
 */
#include "geometry/VisPrimitiveContainer.h"

#include <cfloat>
#include <utility>

void VisPrimitiveContainer::AddPoint(int index, Point point) {
  if (!_points.empty() && static_cast<size_t>(index) <= _points.size())
    _points.insert(_points.begin() + index, point);
}

void VisPrimitiveContainer::AddBufferVerts(const VisPrimitiveContainer& other) {
  for (size_t i = 0, count = other._points.size(); i < count; ++i) _points.push_back(other._points[i]);
}

void VisPrimitiveContainer::RemovePoint(int index) {
  if (static_cast<size_t>(index) < _points.size()) _points.erase(_points.begin() + index);
}

void VisPrimitiveContainer::Multiply(const VKL::vTMatrix44<double>& matrix, unsigned from) {
  for (size_t i = from; i < _points.size(); ++i) _points[i] = _points[i] * matrix;
}

// The result grows behind the polygon, which is then taken off: a container that is used again allocates
// nothing.
bool VisPrimitiveContainer::_Cut(const VisPrimitiveContainer& in, VisPrimitiveContainer& out,
                                 const Plane& plane) {
  constexpr double ShortestCrossing = 1e-12;
  std::vector<Point>& points = out._points;
  if (&in != &out) points = in._points;
  const size_t count = points.size();
  bool crossed = false;
  for (size_t i = 0; i < count; ++i) {
    const Point from = points[i], to = points[(i + 1) % count];
    // In float a distance as small as 1e-50 becomes 0 and counts as on the plane: the point is
    // kept and makes no crossing.
    const auto here = static_cast<float>(plane.Dot(from)), there = static_cast<float>(plane.Dot(to));
    if (!(here > 0)) points.push_back(from);
    if (!(here > 0 && there < 0) && !(here < 0 && there > 0)) continue;
    const Point along = to - from;
    const double rise = plane.Dot(along);
    if (std::abs(rise) <= ShortestCrossing) continue;
    // With 2 at from and -1 at to, rise is -3 and the new point lies at -2 / -3, two thirds along
    // the edge.
    points.push_back(from + along * (-plane.Dot(from) / rise));
    crossed = true;
  }
  points.erase(points.begin(), points.begin() + static_cast<ptrdiff_t>(count));
  return crossed;
}

bool VisPrimitiveContainer::IsValidTriangle(const Point& a, const Point& b, const Point& c) {
  // Four times the squared area: a right angle with legs of 0.01 gives 1e-8 and fails, one with
  // legs of 0.1 gives 1e-4 and passes.
  return (a - b).XYZ().Cross((c - b).XYZ()).SquareLength() > FLT_EPSILON;
}

bool VisPrimitiveContainer::IsValidTriangle(const VisPrimitiveContainer& polygon, unsigned corner) {
  const std::vector<Point>& points = polygon._points;
  const size_t count = points.size();
  return count >= 3 && corner < count &&
         IsValidTriangle(points[corner], points[(corner + 1) % count], points[(corner + 2) % count]);
}

void VisPrimitiveContainer::AppendTriangles(std::vector<Point>& triangles) const {
  // The count is fixed beforehand because triangles may be _points itself, which then grows during
  // the loop.
  for (size_t k = 1, count = _points.size(); k + 1 < count; ++k) {
    const Point a = _points[0], b = _points[k], c = _points[k + 1];
    if (count == 3 || IsValidTriangle(a, b, c)) triangles.insert(triangles.end(), {a, b, c});
  }
}

void VisPrimitiveContainer::_GetTriangles(const VisPrimitiveContainer& polygon, VisPrimitiveContainer& out) {
  polygon.AppendTriangles(out._points);
}

void VisPrimitiveContainer::Tessellate() {
  const auto corners = static_cast<ptrdiff_t>(_points.size());
  AppendTriangles(_points);
  _points.erase(_points.begin(), _points.begin() + corners);
}

bool VisPrimitiveContainer::Tessellate(Plane plane, std::vector<Point>& triangles) {
  std::vector<Point> whole = _points;
  // Without a crossing nothing is appended, yet the cut has been made: a polygon wholly beyond the
  // plane leaves the container empty.
  if (!Cut(plane)) return false;
  AppendTriangles(triangles);
  _points = std::move(whole);
  Cut(-plane);
  AppendTriangles(triangles);
  return true;
}
