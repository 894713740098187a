#pragma once

#include "geometry/Vis3DFloatBuffer.h"

// The plane a x + b y + c z + d = 0. Cuts keep the side where that sum is at most 0.
struct Vis3DPlane {
  double a = 0, b = 0, c = 0, d = 0;

  Vis3DPlane operator-() const { return {-a, -b, -c, -d}; }
};

// A flat, closed polygon in single precision, which filters cut by planes and turn into triangles. It works
// in place: one polygon serves for all triangles of a mesh.
class QOR_EXPORT Vis3DOptimizedPolygon {
 public:
  void AddPoint(const QORMathPointf& point) { _vertices.AddPoint(point); }
  void AddPoint(const float* point) { _vertices.AddPoint(point); }
  void AddPoint(float x, float y, float z) { _vertices.AddPoint(x, y, z); }
  // Nine floats.
  void AddTriangle(const float* triangle) { _vertices.AddTriangle(triangle); }
  void Clear() { _vertices.Clear(); }
  // Also empties the polygon.
  void ReserveVertices(unsigned count);
  void Swap(Vis3DOptimizedPolygon& other) { _vertices.Swap(other._vertices); }
  // Moves the points from the given one on.
  void Multiply(const QOR4x4Matrix& matrix, unsigned first = 0) { _vertices.Multiply(matrix, first); }

  unsigned GetNumPoints() const { return _vertices.GetNumPoints(); }
  QORMathPointf& GetPoint(unsigned i) { return _vertices.GetPoint(i); }
  const QORMathPointf& GetPoint(unsigned i) const { return _vertices.GetPoint(i); }
  Vis3DFloatBuffer& GetVertices() { return _vertices; }
  const Vis3DFloatBuffer& GetVertices() const { return _vertices; }

  // Answers whether an edge was cut: false also when nothing is left. Points on the plane stay.
  bool Cut(const Vis3DPlane& plane);

  // Appends triangles that turn like the polygon, which may be concave.
  void GetTriangles(Vis3DFloatBuffer& triangles) const;
  // The same without a copy: the points are used up.
  void GetTrianglesAndInvalidate(Vis3DFloatBuffer& triangles);

  // Appends the pieces of a triangle (nine floats) on both sides of a plane, the kept side first. False, and
  // nothing appended, when the plane cuts no edge. The polygon only serves as work space.
  bool GetTrianglesAndInvalidate(const float* triangle, Vis3DPlane plane, Vis3DFloatBuffer& triangles);
  // The same by fans, which is quicker and leaves out pieces without area.
  bool GetTrianglesAndInvalidateConvex(const float* triangle, Vis3DPlane plane, Vis3DFloatBuffer& triangles);

 private:
  using Triangulation = void (Vis3DOptimizedPolygon::*)(Vis3DFloatBuffer&);
  void GetTrianglesConvex(Vis3DFloatBuffer& triangles);
  bool Split(const float* triangle, const Vis3DPlane& plane, Triangulation triangulate,
             Vis3DFloatBuffer& triangles);

  Vis3DFloatBuffer _vertices;
};
