#pragma once

#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

class QORMathPlane;

// A flat, closed polygon in double precision. Its triangles are appended to an array of three points each,
// which starts as null with a count of 0, comes from malloc and is the caller's to free.
class QOR_EXPORT Vis3DPointPolygon {
 public:
  // Fewer than three points give an empty polygon.
  Vis3DPointPolygon(const QORMathPoint* points, int count);

  void Clear() { _points.clear(); }
  // Before the point of that index, or at the end; other indices are ignored.
  void InsertPoint(const QORMathPoint& point, int index);
  int GetNumPoints() const { return static_cast<int>(_points.size()); }
  const QORMathPoint& GetPoint(int i) const { return _points[i]; }

  // Keeps the side where a x + b y + c z + d <= 0; the coefficients alone decide. The flag becomes 1 when an
  // edge was cut and is left alone otherwise. E_FAIL for fewer than two points.
  HRESULT ClipByPlane(const QORMathPlane& plane, double a, double b, double c, double d, int& isCut);
  // Those that repeat a neighbour or lie on the line of both.
  void RemoveUselessPoints();

  // Whether the triangle of this point and the next two can be cut off.
  bool IsValidEar(int index) const;
  // Both answer E_FAIL for fewer than three points. The second is for convex polygons.
  HRESULT Triangulate(QORMathPoint*& triangles, int& count) const;
  HRESULT TriangulateForScissor(QORMathPoint*& triangles, int& count) const;
  static void AppendTriangle(QORMathPoint a, QORMathPoint b, QORMathPoint c, QORMathPoint*& triangles,
                             int& count);

 private:
  std::vector<QORMathPoint> _points;
};
