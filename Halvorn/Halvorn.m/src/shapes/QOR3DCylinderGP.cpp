#include "shapes/QOR3DCylinderGP.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/QORPredicates.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"

QORImplementClass(QOR3DCylinderGP, QOR3DBoundingGP);

namespace {

constexpr double Turn = 2 * std::numbers::pi;

int CountSides(float radius, float sag) {
  if (sag >= radius) sag = radius / 10;
  if (!(sag > 0)) sag = radius / 100;
  const double step = std::max(2 * std::acos(1 - double{sag} / radius), 0.0001);
  return std::max(3, static_cast<int>(std::ceil(Turn / step)));
}

}  // namespace

QOR3DCylinderGP::QOR3DCylinderGP(const float* base, const float* axis, float radius, float sag) {
  const QORMathVectorf length(axis);
  if (!(radius > 0 && std::isfinite(radius) && length.SquareNorm() > 0)) return;
  std::copy_n(axis, 3, _axis);
  const QORMathDirectionf along(length), u = GetOrthogonalDirection(along), v(along ^ u);
  const int sides = CountSides(radius, sag);
  for (int i = 0; i < sides; ++i) {
    const float angle = static_cast<float>(Turn * i / sides);
    const QORMathVectorf normal = u * std::cos(angle) + v * std::sin(angle);
    const QORMathPointf point = QORMathPointf(base) + normal * radius;
    _normals.insert(_normals.end(), {normal.x, normal.y, normal.z});
    _points.insert(_points.end(), {point.x, point.y, point.z});
  }
  QOR3DCylinderGP::ComputeBox();
}

QOR3DCylinderGP::~QOR3DCylinderGP() = default;

void QOR3DCylinderGP::Get(float** points, int* pointCount, float** normals, float* axis, float* unitAxis) {
  *points = _points.data();
  *pointCount = static_cast<int>(_points.size() / 3);
  *normals = _normals.data();
  std::copy_n(_axis, 3, axis);
  const QORMathDirectionf along(_axis);
  std::copy_n(&along.x, 3, unitAxis);
}

void QOR3DCylinderGP::Draw(QORRender& render) {
  render.Draw3DCylinder(*this, 0);
}

void QOR3DCylinderGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DCylinderGP(*this);
}

void QOR3DCylinderGP::ComputeBox() {
  if (_points.empty()) return;
  std::vector<float> circles = _points;
  for (size_t i = 0; i < _points.size(); ++i) circles.push_back(_points[i] + _axis[i % 3]);
  SetBoundsAround(circles.data(), static_cast<int>(circles.size()), 1);
}
