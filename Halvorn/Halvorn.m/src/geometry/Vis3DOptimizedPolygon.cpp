/*
 * Keeps the vertices in a float buffer and leaves cutting and triangulating to
 * VisPolygonAlgorithms, which hands back triangles through the callable from AppendTo. Both forms
 * that take a triangle and a plane run through Split and differ only in the triangulation they
 * pass to it.
 */
#include "geometry/Vis3DOptimizedPolygon.h"

#include "geometry/VisPolygonAlgorithms.h"

namespace {

// The comma fold appends the corners from left to right, which keeps the turn of the triangle. The
// buffer is held by reference and must outlive the callable.
auto AppendTo(Vis3DFloatBuffer& triangles) {
  return [&triangles](const auto&... corners) { (triangles.AddPoint(corners), ...); };
}

}  // namespace

void Vis3DOptimizedPolygon::ReserveVertices(unsigned count) {
  Clear();
  _vertices._points.reserve(count);
}

bool Vis3DOptimizedPolygon::Cut(const Vis3DPlane& plane) {
  return VisPolygonAlgorithms::Cut(_vertices._points, plane.a, plane.b, plane.c, plane.d);
}

void Vis3DOptimizedPolygon::GetTriangles(Vis3DFloatBuffer& triangles) const {
  // Clipping ears uses up the vertices, so a copy is spent.
  Vis3DOptimizedPolygon(*this).GetTrianglesAndInvalidate(triangles);
}

void Vis3DOptimizedPolygon::GetTrianglesAndInvalidate(Vis3DFloatBuffer& triangles) {
  VisPolygonAlgorithms::ClipEars(_vertices._points, AppendTo(triangles));
}

void Vis3DOptimizedPolygon::GetTrianglesConvex(Vis3DFloatBuffer& triangles) {
  VisPolygonAlgorithms::Fan(_vertices._points, VisPolygonAlgorithms::IsValidTriangle, AppendTo(triangles));
}

bool Vis3DOptimizedPolygon::GetTrianglesAndInvalidate(const float* triangle, Vis3DPlane plane,
                                                      Vis3DFloatBuffer& triangles) {
  return Split(triangle, plane, &Vis3DOptimizedPolygon::GetTrianglesAndInvalidate, triangles);
}

bool Vis3DOptimizedPolygon::GetTrianglesAndInvalidateConvex(const float* triangle, Vis3DPlane plane,
                                                            Vis3DFloatBuffer& triangles) {
  return Split(triangle, plane, &Vis3DOptimizedPolygon::GetTrianglesConvex, triangles);
}

bool Vis3DOptimizedPolygon::Split(const float* triangle, const Vis3DPlane& plane, Triangulation triangulate,
                                  Vis3DFloatBuffer& triangles) {
  float corners[9];  // the triangle may lie in the output, which moves as it grows
  std::copy_n(triangle, 9, corners);
  // The polygon is loaded afresh for each side, as the cut and the triangulation change it.
  // Cutting (0, 0, 0), (2, 0, 0), (0, 2, 0) at x = 1 leaves four corners for x <= 1, then three
  // for the other side.
  for (const Vis3DPlane& side : {plane, -plane}) {
    Clear();
    AddTriangle(corners);
    if (!Cut(side)) return false;
    (this->*triangulate)(triangles);
  }
  return true;
}
