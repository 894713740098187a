/*
 * Keeps an axis-aligned box as three intervals, converts between it and the unit box, and tests it
 * against triangles. The box grows point by point, and the transforms are derived from its current
 * limits on each call. Converting to the unit box divides by the lengths, so it needs a box for
 * which HasVolume holds.
 */
#include "filters/QORVisClippingVolumeBoundingBoxf.h"

#include <algorithm>

namespace {

using Box = QORVisClippingVolumeBoundingBoxf;

Box::Matrix ScaleAndMove(const Box::Vector& scale, const Box::Point& move) {
  // The move stands in the last row, so points multiply from the left as row vectors.
  return {scale.x, 0, 0, 0, 0, scale.y, 0, 0, 0, 0, scale.z, 0, move.x, move.y, move.z, 1};
}

Box::Matrix Transposed(Box::Matrix matrix) {
  matrix.ComputeTranspose(matrix);
  return matrix;
}

}  // namespace

Box::QORVisClippingVolumeBoundingBoxf(std::initializer_list<Point> points) {
  for (const Point& point : points) AddInside(point);
}

void Box::AddInside(const Point& point) {
  for (int i = 0; i < 3; ++i) {
    // The first point sets both ends of each axis. The flag is cleared only after the loop, or the
    // other two axes would keep their initial limits.
    if (_isEmpty) _axes[i] = {point[i], point[i]};
    _axes[i].AddInside(point[i]);
  }
  _isEmpty = false;
}

void Box::Inflate(float fraction) {
  for (QORVisIntervalf& axis : _axes) {
    // The margin is added at both ends: a fraction of 0.1 widens an axis of length 2 to 2.4.
    const float margin = fraction * axis.GetLength();
    axis = {axis.low - margin, axis.high + margin};
  }
}

Box::Point Box::GetCenterPoint() const {
  return {_axes[0].GetCenterPoint(), _axes[1].GetCenterPoint(), _axes[2].GetCenterPoint()};
}

Box::Point Box::GetCorner(int i, int j, int k) const {
  const auto end = [&](int axis, int isHigh) { return isHigh ? _axes[axis].high : _axes[axis].low; };
  return {end(0, i), end(1, j), end(2, k)};
}

bool Box::HasVolume() const {
  return std::ranges::all_of(_axes, [](const QORVisIntervalf& axis) {
    // isnormal rules out zero, denormal, infinite and NaN lengths; the comparison rules out
    // reversed limits.
    return std::isnormal(axis.GetLength()) && axis.high > axis.low;
  });
}

Box::Matrix Box::GetTransform() const {
  return ScaleAndMove(GetDiameterVector(), GetLowLimit());
}

Box::Matrix Box::GetInverseTransform() const {
  const Vector size = GetDiameterVector();
  const Point low = GetLowLimit();
  // This solves p = u * size + low for u. With low 2 and size 4, the scale is 0.25 and the move
  // -0.5, so 3 becomes 0.25.
  return ScaleAndMove({1 / size.x, 1 / size.y, 1 / size.z},
                      {-low.x / size.x, -low.y / size.y, -low.z / size.z});
}

Box::Matrix Box::GetTransposeTransform() const {
  return Transposed(GetTransform());
}

Box::Matrix Box::GetInverseTransposeTransform() const {
  return Transposed(GetInverseTransform());
}

Box::Point Box::ToUnitBox(const Point& point) const {
  Point unit;
  for (int i = 0; i < 3; ++i) unit[i] = (point[i] - _axes[i].low) / _axes[i].GetLength();
  return unit;
}

bool Box::IsSeparatingAxis(const Vector& axis, const Vector (&corners)[3], const Vector& radii,
                           float tolerance) {
  // This is half the box's extent along the axis. For radii of 1 and the axis (0.6, 0.8, 0) it is
  // 1.4, so corners projecting to 1.5 and more are separated, while mere contact isn't.
  const float reach =
      Vector(std::abs(axis.x), std::abs(axis.y), std::abs(axis.z)).Dot(radii) * (1 + tolerance);
  const auto [low, high] = std::minmax({axis.Dot(corners[0]), axis.Dot(corners[1]), axis.Dot(corners[2])});
  return low > reach || high < -reach;
}

bool Box::IntersectsTriangle(const Point& a, const Point& b, const Point& c, const Vector& normal,
                             float tolerance) const {
  const Point center = GetCenterPoint();
  // Corners are taken relative to the center, so the box projects to a symmetric interval and one
  // reach serves both sides.
  const Vector corners[] = {a - center, b - center, c - center}, radii = GetRadiusVector();
  const auto separates = [&](const Vector& axis) {
    return IsSeparatingAxis(axis, corners, radii, tolerance);
  };
  // Separating axis test with 13 candidates: 3 box axes, 9 cross products with the sides, and the
  // normal. One gap proves that they are apart; without any they intersect.
  for (const Vector& axis : {Vector(1, 0, 0), Vector(0, 1, 0), Vector(0, 0, 1)}) {
    if (separates(axis)) return false;
    for (const Vector& edge : {b - a, c - b, a - c})
      if (separates(axis.Cross(edge).Normalize())) return false;
  }
  return !separates(normal);
}
