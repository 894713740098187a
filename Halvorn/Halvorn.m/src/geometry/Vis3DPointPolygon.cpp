/*
 * Holds a polygon in double precision that can be clipped, tidied and triangulated through
 * VisPolygonAlgorithms. Triangles go to an array of the caller, which AppendTriangle enlarges by
 * one triangle at a time, so several polygons can add to the same array.
 */
#include "geometry/Vis3DPointPolygon.h"

#include <cstdlib>

#include "geometry/VisPolygonAlgorithms.h"

namespace {

// Pointer and count are captured by reference, so that the caller sees the new address when the
// array moves.
auto AppendTo(QORMathPoint*& triangles, int& count) {
  return [&](const auto&... corners) { Vis3DPointPolygon::AppendTriangle(corners..., triangles, count); };
}

}  // namespace

Vis3DPointPolygon::Vis3DPointPolygon(const QORMathPoint* points, int count) {
  // Fewer than three points leave the polygon empty.
  if (points && count >= 3) _points.assign(points, points + count);
}

void Vis3DPointPolygon::InsertPoint(const QORMathPoint& point, int index) {
  // An index equal to the number of points appends; one out of range changes nothing.
  if (index >= 0 && index <= GetNumPoints()) _points.insert(_points.begin() + index, point);
}

HRESULT Vis3DPointPolygon::ClipByPlane(const QORMathPlane&, double a, double b, double c, double d,
                                       int& isCut) {
  if (_points.size() < 2) return E_FAIL;
  // The four coefficients alone decide. isCut is set but never reset, so the caller must clear it
  // first and can gather several cuts in it.
  if (VisPolygonAlgorithms::Cut(_points, a, b, c, d)) isCut = 1;
  return S_OK;
}

void Vis3DPointPolygon::RemoveUselessPoints() {
  VisPolygonAlgorithms::RemoveUselessPoints(_points);
}

bool Vis3DPointPolygon::IsValidEar(int index) const {
  if (_points.size() < 3 || index < 0 || index >= GetNumPoints()) return false;
  const VisPolygonAlgorithms::EarFinder finder(_points);
  return finder.Judge(index) == finder.Ear;
}

HRESULT Vis3DPointPolygon::Triangulate(QORMathPoint*& triangles, int& count) const {
  if (_points.size() < 3) return E_FAIL;
  // Ears are clipped from a copy, which keeps this method const.
  std::vector<QORMathPoint> rest = _points;
  VisPolygonAlgorithms::ClipEars(rest, AppendTo(triangles, count));
  return S_OK;
}

HRESULT Vis3DPointPolygon::TriangulateForScissor(QORMathPoint*& triangles, int& count) const {
  if (_points.size() < 3) return E_FAIL;
  VisPolygonAlgorithms::Fan(_points, VisPolygonAlgorithms::IsValidTriangle, AppendTo(triangles, count));
  return S_OK;
}

void Vis3DPointPolygon::AppendTriangle(QORMathPoint a, QORMathPoint b, QORMathPoint c,
                                       QORMathPoint*& triangles, int& count) {
  // The array must be null or come from malloc or realloc, and ends with free. size_t widens the
  // product before it can overflow an int.
  void* const grown = std::realloc(triangles, (count + size_t{1}) * 3 * sizeof(QORMathPoint));
  if (!grown) return;
  triangles = static_cast<QORMathPoint*>(grown);
  // With two triangles present, the third fills the points 6 to 8.
  std::ranges::copy(std::initializer_list<QORMathPoint>{a, b, c}, triangles + size_t{3} * count++);
}
