#pragma once

#include <vector>

#include "Engine/VKLMath.h"

// Homogeneous points in double precision: single ones, segments, triangles or the corners of one polygon, as
// its user reads them. Filters cut such polygons by planes.
class QOR_EXPORT VisPrimitiveContainer {
 public:
  using Point = VKL::vTVec4<double, 0>;
  using Plane = VKL::vTVec4<double, 0>;  // what is kept has a·x + b·y + c·z + d·w ≤ 0

  VisPrimitiveContainer() { _points.reserve(10); }
  void Copy(const VisPrimitiveContainer& source) { *this = source; }
  void Set(const std::vector<Point>& points) { _points = points; }
  void Swap(VisPrimitiveContainer& other) noexcept { _points.swap(other._points); }

  void AddPoint(const Point& point) { _points.push_back(point); }
  // Before the point of this index. An empty container stays so.
  void AddPoint(int index, Point point);
  void AddLine(const Point* ends) { _points.insert(_points.end(), ends, ends + 2); }
  void AddTriangle(const Point* corners) { _points.insert(_points.end(), corners, corners + 3); }
  void AddBufferVerts(const VisPrimitiveContainer& other);
  void RemovePoint(int index);
  void Clear() { _points.clear(); }
  void ReserveVertices(int count) { _points.reserve(static_cast<size_t>(count)); }

  unsigned GetNumPoints() const { return static_cast<unsigned>(_points.size()); }
  const Point& GetPoint(unsigned index) const { return _points[index]; }
  const std::vector<Point>& GetPoints() const { return _points; }

  // The points from this one on; nothing is divided by w.
  void Multiply(const VKL::vTMatrix44<double>& matrix, unsigned from);

  // Leaves what the plane keeps of the polygon; true when an edge crossed it.
  bool Cut(const Plane& plane) { return _Cut(*this, *this, plane); }
  // Replaces the polygon, which is convex, by its triangles.
  void Tessellate();
  // When the polygon crosses the plane, appends the triangles of both sides, the kept one first, and answers
  // true. The container holds the last cut afterwards.
  bool Tessellate(Plane plane, std::vector<Point>& triangles);

  // `in` and `out` may be one.
  static bool _Cut(const VisPrimitiveContainer& in, VisPrimitiveContainer& out, const Plane& plane);
  // Appends a fan around the first point, without the triangles that have no area.
  static void _GetTriangles(const VisPrimitiveContainer& polygon, VisPrimitiveContainer& out);
  static bool IsValidTriangle(const Point& a, const Point& b, const Point& c);
  // Of this corner and the next two.
  static bool IsValidTriangle(const VisPrimitiveContainer& polygon, unsigned corner);

 private:
  void AppendTriangles(std::vector<Point>& triangles) const;

  std::vector<Point> _points;
};
