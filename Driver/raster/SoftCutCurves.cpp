/*
 * Turns closed curves into flat polygons and tests the rays of pixels against them. Add looks
 * along the vector, so that the endless sweep shrinks to a polygon, and sorts its edges into bands
 * by height. Keeps carries a pixel's stretch of depth into that plane, where it is a segment, and
 * Meets asks whether the segment begins inside or crosses an edge. The bands spare it the edges at
 * other heights.
 */
#include "SoftCutCurves.h"

#include <algorithm>
#include <cmath>

#include "Math/QORMathPlane.h"

using namespace SoftLanes;

void SoftCutCurves::Add(const float* points, size_t count, const float* vector,
                        const SoftMatrix& fromPicture) {
  const QORMathVector sweep(vector);
  if (count < 3 || !(sweep.Norm() > 0)) return;
  const QORMathPlane across(QORMathPoint(), sweep / sweep.Norm());
  SoftMatrix flatten;
  for (int axis = 0; axis < 3; ++axis) {
    flatten.m[axis][0] = across.GetFirstDirection()[axis];
    flatten.m[axis][1] = across.GetSecondDirection()[axis];
  }
  double low = INFINITY, high = -INFINITY;
  for (size_t i = 0; i < count; ++i) {
    const double height = flatten.Get(points + 3 * i, 1);
    // Tested before a curve is appended, so bad points leave no half-made one behind.
    if (!std::isfinite(height)) return;
    low = std::min(low, height), high = std::max(high, height);
  }
  if (!(high > low)) return;

  constexpr size_t MostBands = 256;
  Curve& curve = _curves.emplace_back();
  curve.bands.resize(std::min(count, MostBands));
  flatten.m[3][1] = -low;
  // The shift is scaled along with the rest. With 4 points of heights 2 to 10 the factor is 0.5,
  // so height 6 lands at 2, and 10 at 4, which GetBand puts into the last band, 3.
  for (auto& row : flatten.m) row[1] *= curve.bands.size() / (high - low);
  curve.fromPicture = fromPicture * flatten;
  const auto at = [&](size_t i) {
    return QORMathPoint2D(flatten.Get(points + 3 * i, 0), flatten.Get(points + 3 * i, 1));
  };
  for (size_t i = 0, before = count - 1; i < count; before = i++) {
    const Curve::Edge edge{at(before), at(i)};
    const auto [first, last] = std::minmax({curve.GetBand(edge.from.y), curve.GetBand(edge.to.y)});
    for (int band = first; band <= last; ++band) curve.bands[band].push_back(edge);
  }
}

QORMathPoint2D SoftCutCurves::Curve::Project(double x, double y, double z) const {
  const double pixel[] = {x, y, std::min(z, 0.0)}, scale = 1 / fromPicture.Get(pixel, 3);
  return {fromPicture.Get(pixel, 0) * scale, fromPicture.Get(pixel, 1) * scale};
}

int SoftCutCurves::Curve::GetBand(double height) const {
  return height > 0 ? static_cast<int>(std::min(height, bands.size() - 1.0)) : 0;
}

// A segment that begins outside must cross an edge.
bool SoftCutCurves::Curve::Meets(const QORMathPoint2D& from, const QORMathPoint2D& to) const {
  int winding = 0;
  // The band of the start holds each edge that passes its height. An end counts as above only when
  // strictly higher, so a corner shared by two rising edges isn't counted twice.
  for (const Edge& edge : bands[GetBand(from.y)]) {
    const bool rises = edge.to.y > from.y;
    if (rises != (edge.from.y > from.y) && rises == (((edge.to - edge.from) ^ (from - edge.from)) > 0))
      winding += rises ? 1 : -1;
  }
  if (winding != 0) return true;
  const auto parts = [](const QORMathPoint2D& a, const QORMathPoint2D& b, const QORMathPoint2D& p,
                        const QORMathPoint2D& q) {
    return (((b - a) ^ (p - a)) > 0) != (((b - a) ^ (q - a)) > 0);
  };
  const auto [first, last] = std::minmax({GetBand(from.y), GetBand(to.y)});
  for (int band = first; band <= last; ++band) {
    for (const Edge& edge : bands[band])
      if (parts(edge.from, edge.to, from, to) && parts(from, to, edge.from, edge.to)) return true;
  }
  return false;
}

Ints SoftCutCurves::Keeps(int x, int y, Ints asked, Floats nearest, Floats farthest) const {
  Ints kept{};
  for (const Curve& curve : _curves) {
    for (int lane = 0; lane < Lanes; ++lane) {
      const auto at = [&](float z) { return curve.Project(x + lane + 0.5, y + 0.5, z); };
      if (asked[lane] && !kept[lane] && curve.Meets(at(nearest[lane]), at(farthest[lane]))) kept[lane] = -1;
    }
  }
  return kept;
}
