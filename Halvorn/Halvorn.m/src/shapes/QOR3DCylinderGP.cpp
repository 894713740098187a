#include "shapes/QOR3DCylinderGP.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/QORPredicates.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DCylinderGP, QOR3DBoundingGP);

namespace {

constexpr double Turn = 2 * std::numbers::pi;
constexpr unsigned char Tag = 87;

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

// The normals follow from those at no turn and at a quarter of one. There are no texture coordinates.
void QOR3DCylinderGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(Tag);
  QOR3DBoundingGP::Stream(streamer, 0);
  streamer.WriteInt(static_cast<int>(_points.size() / 3));
  streamer.WriteInt(0);
  streamer.WriteFloat(_axis, 3);
  streamer.WriteFloat(_points.data(), static_cast<int>(_points.size()));
  QORMathVectorf first(0, 0, 0), quarter(0, 0, 0);
  if (!_normals.empty()) {
    first = QORMathVectorf(_normals.data());
    quarter = QORMathDirectionf(_axis) ^ first;
  }
  streamer.WriteFloat(&first.x, 3);
  streamer.WriteFloat(&quarter.x, 3);
}

void QOR3DCylinderGP::UnStream(QORStreamer& streamer) {
  QOR3DBoundingGP::UnStream(streamer);
  int sides, textureCount;
  streamer.ReadInt(sides);
  streamer.ReadInt(textureCount);
  streamer.ReadFloat(_axis, 3);
  if (!streamer.CheckCount(sides, 3 * sizeof(float))) return;
  _points.resize(size_t{3} * sides);
  streamer.ReadFloat(_points.data(), 3 * sides);
  QORMathVectorf first, quarter;
  streamer.ReadFloat(&first.x, 3);
  streamer.ReadFloat(&quarter.x, 3);
  streamer.SkipTexturesArray(textureCount, 3);
  _normals.clear();
  for (int i = 0; i < sides; ++i) {
    const float angle = static_cast<float>(Turn * i / sides);
    const QORMathVectorf normal = i == 0 ? first : first * std::cos(angle) + quarter * std::sin(angle);
    _normals.insert(_normals.end(), {normal.x, normal.y, normal.z});
  }
}
