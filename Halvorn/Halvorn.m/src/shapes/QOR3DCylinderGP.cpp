/*
 * Builds a closed cylinder from a circle of base points and an axis vector. The top is the base
 * moved by the axis, and the mesh and the bounds are worked out from these two. The side normals
 * live in one collector for the whole process, and the cylinder just points into it. Points turn
 * the same way for opposite axes, so FillMesh and Stream have to make up for the sign.
 * ShareNormals reads the axis and the number of points, so both must be set before it runs.
 */
#include "shapes/QOR3DCylinderGP.h"

#include <algorithm>
#include <cmath>

#include "Math/QORMathConstant.h"
#include "base/QORSizeInBytes.h"
#include "geometry/QORAngles.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVizArrays.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "shapes/QORCylinderNormalCollector.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DCylinderGP, QOR3DBoundingGP);

namespace {

constexpr unsigned char Tag = 'W';

// The order is that of the blocks in the texture array, and FillMesh relies on the caps coming
// before the sides.
enum TextureBlock { BottomCap, TopCap, SideBase, SideTop };

// A sag of the radius or more becomes a tenth of the radius, 0.5 for radius 5; zero, negative and
// NaN become a hundredth. The least step of 0.0001 limits the count to 62832 sides. Rounding up
// makes the final step no wider than the one asked for.
int CountSides(float radius, float sag) {
  if (sag >= radius) sag = radius / 10;
  if (!(sag > 0)) sag = radius / 100;
  const double step = std::max(QORGetChordAngle(sag, radius), 0.0001);
  return std::max(3, static_cast<int>(std::ceil(QOR2PI / step)));
}

}  // namespace

QORCylinderNormalCollector& QOR3DCylinderGP::_cylnor() {
  static auto& collector = *new QORCylinderNormalCollector;
  return collector;
}

QOR3DCylinderGP::QOR3DCylinderGP(const float* base, const float* axis, float radius, float sag) {
  if (!(radius > 0 && std::isfinite(radius) && SetAxis(axis))) return;
  const QORMathDirectionf along(axis);
  const int leading = QORCylinderNormalCollector::GetLeadingComponent(&along.x);
  QORMathVectorf reference;
  // A coordinate axis other than the leading one can't be parallel to the cylinder, so the cross
  // product has a length. For a cylinder along +z, with z leading, the reference is x, u is y and
  // v is x.
  reference[(leading + 1) % 3] = 1;
  const QORMathDirectionf u(along ^ reference), v(u ^ along);
  const int sides = CountSides(radius, sag);
  // The sign makes up for the flip of u: along -z, u is -y and the negative step turns it back, so
  // both axes give the same circle in the same order.
  const double step = (along[leading] > 0 ? QOR2PI : -QOR2PI) / sides;
  _points.reserve(3 * sides);
  for (int i = 0; i < sides; ++i) {
    const QORMathVector normal =
        QORMathVector(v) * std::cos(i * step) + QORMathVector(u) * std::sin(i * step);
    const QORMathPointf point(QORMathPoint(base) + normal * radius);
    _points.insert(_points.end(), {point.x, point.y, point.z});
  }
  ShareNormals(&v.x, &u.x);
  QOR3DCylinderGP::ComputeBox();
}

QOR3DCylinderGP::~QOR3DCylinderGP() = default;

bool QOR3DCylinderGP::SetAxis(const float* axis) {
  // A zero axis gives infinity and an infinite one gives zero, so the test below refuses both, and
  // NaN as well. The former axis then stays.
  const auto inverse = static_cast<float>(1 / QORMathVector(axis).Norm());
  if (!(inverse > 0 && std::isfinite(inverse))) return false;
  std::copy_n(axis, 3, _axis);
  _inverseLength = inverse;
  return true;
}

void QOR3DCylinderGP::ShareNormals(const float* v, const float* u) {
  const QORMathDirectionf along(_axis);
  _normalSet = _cylnor().AddNormalSet(&along.x, v, u, GetPointCount());
  _normals = _cylnor().GetNormalSet(_normalSet);
}

void QOR3DCylinderGP::Swap(QOR3DCylinderGP* other) {
  if (!other) return;
  std::swap(_points, other->_points), std::swap(_textures, other->_textures);
  std::swap(_normals, other->_normals), std::swap(_normalSet, other->_normalSet);
  std::swap(_axis, other->_axis), std::swap(_inverseLength, other->_inverseLength);
}

void QOR3DCylinderGP::Get(float** points, int* pointCount, float** normals, float* axis, float* unitAxis) {
  *points = _points.empty() ? nullptr : _points.data();
  *pointCount = GetPointCount();
  *normals = _normals;
  for (int k = 0; k < 3; ++k) axis[k] = _axis[k], unitAxis[k] = _axis[k] * _inverseLength;
}

void QOR3DCylinderGP::Get(float* axisDirection, float* v, float* u, float* height, float* center) const {
  for (float* const vector : {axisDirection, v, u}) std::fill_n(vector, 3, 0.f);
  _cylnor().GetVectorBase(_normalSet, axisDirection, v, u);
  *height = _points.empty() ? 0 : 1 / _inverseLength;
  std::copy_n(GetSphereCenter(), 3, center);
}

QOR3DTubeGP::Size QOR3DCylinderGP::GetTubeSize() const {
  return {_points.empty() ? 0 : 2, GetPointCount()};
}

std::vector<float> QOR3DCylinderGP::GetTopPoints() const {
  std::vector<float> top = _points;
  for (size_t i = 0; i < top.size(); ++i) top[i] += _axis[i % 3];
  return top;
}

bool QOR3DCylinderGP::FillMesh(float* vertices, float* normals, float* textures) const {
  const int n = GetPointCount();
  const QORMathDirectionf along(_axis);
  const bool turnsForward = along[QORCylinderNormalCollector::GetLeadingComponent(&along.x)] > 0;
  const auto put = [&](int vertex, TextureBlock block, int point) {
    const bool isTop = block == TopCap || block == SideTop;
    for (int k = 0, to = 3 * vertex, from = 3 * point; k < 3; ++k, ++to, ++from) {
      if (vertices) vertices[to] = isTop ? _points[from] + _axis[k] : _points[from];
      if (normals) normals[to] = block >= SideBase ? _normals[from] : isTop ? along[k] : -along[k];
      if (textures) textures[to] = _textures[3 * block * n + from];
    }
  };
  for (int i = 0; i < n; ++i) {
    // With 4 points and a forward turn, i = 0 takes point 3 for bottom vertex 0 and side vertices
    // 4 and 5, while top vertex 12 takes point 0. The top runs against the bottom so that both
    // caps face outwards.
    const int clockwise = turnsForward ? n - 1 - i : i;
    put(i, BottomCap, clockwise);
    put(n + 2 * i, SideBase, clockwise);
    put(n + 2 * i + 1, SideTop, clockwise);
    put(3 * n + i, TopCap, n - 1 - clockwise);
  }
  return false;
}

// Unlike in the mesh, all circles run forward.
void QOR3DCylinderGP::GetVerticesReadOnly(int* allocated, const float** vertices, int* vertexFloats) const {
  const size_t circle = _points.size();
  float* const all = QORVizNewFloats(4 * circle);
  for (size_t i = 0; i < circle; ++i) {
    // Leaves room for the top point after each base point: with 4 points, i = 4 is the y of point
    // 1 and goes to 12 + 8 - 1 = 19, its partner to 22.
    const size_t paired = circle + 2 * i - i % 3;
    all[i] = all[paired] = _points[i];
    all[3 * circle + i] = all[paired + 3] = _points[i] + _axis[i % 3];
  }
  *allocated = 1;
  *vertices = all;
  *vertexFloats = static_cast<int>(4 * circle);
}

void QOR3DCylinderGP::ComputeTextureCoordinates(const QORMappingOperator& mapping) {
  if (_points.empty()) return;
  const int n = GetPointCount();
  const std::vector<float> top = GetTopPoints();
  const QORMathVectorf down = -QORMathVectorf(_axis);
  const auto map = [&](TextureBlock block, const float* points, const float* normals, int normalCount) {
    mapping.ComputeTextureCoordinates(points, n, normals, normalCount, nullptr, 0,
                                      NeedTextures() + 3 * block * n);
  };
  // Each cap has a single normal, the sides have one per point. The blocks follow the stored
  // points, not the mesh, and FillMesh looks them up by point.
  map(BottomCap, _points.data(), &down.x, 1);
  map(TopCap, top.data(), _axis, 1);
  map(SideBase, _points.data(), _normals, n);
  map(SideTop, top.data(), _normals, n);
}

void QOR3DCylinderGP::Draw(QORRender& render) {
  render.Draw3DCylinder(*this, 0);
}

void QOR3DCylinderGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DCylinderGP(*this);
}

void QOR3DCylinderGP::ComputeBox() {
  if (_points.empty()) return;
  QORMathVectorf center, half;
  for (int k = 0; k < 3; ++k) {
    // Scanning the base is enough, as the axis then stretches one end of the range. A base from -1
    // to 1 and an axis part of 5 give -1 to 6, so centre 2.5 and half 3.5.
    float low = _points[k], high = low;
    for (size_t i = k; i < _points.size(); i += 3)
      low = std::min(low, _points[i]), high = std::max(high, _points[i]);
    (_axis[k] < 0 ? low : high) += _axis[k];
    center[k] = (low + high) / 2, half[k] = (high - low) / 2;
  }
  SetBoxCenter(&center.x);
  SetBoxDimensions(&half.x);
  SetSphereCenter(&center.x);
  SetSphereRadius(static_cast<float>(QORMathVector(half).Norm()));
}

unsigned QOR3DCylinderGP::GetSizeInBytes(int mode) const {
  // The shared normals are left to GetNormalCollectorSizeInBytes, or parallel cylinders would each
  // count them.
  return QORSizeInBytes(mode, sizeof *this, (_points.size() + _textures.size()) * sizeof(float), 0,
                        [this](int m) { return QOR3DBoundingGP::GetSizeInBytes(m); });
}

unsigned QOR3DCylinderGP::GetNormalCollectorSizeInBytes(int mode) {
  return _cylnor().GetSizeInBytes(mode);
}

// The normals follow from two directions across the axis.
void QOR3DCylinderGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(Tag);
  QOR3DBoundingGP::Stream(streamer, 0);
  const std::vector<float> textures = GetLastingTextures(streamer);
  streamer.WriteInt(GetPointCount());
  streamer.WriteInt(static_cast<int>(textures.size() / 3));
  streamer.WriteFloat(_axis, 3);
  streamer.WriteFloat(_points.data(), static_cast<int>(_points.size()));
  QORMathVectorf along, v, u;
  _cylnor().GetVectorBase(_normalSet, &along.x, &v.x, &u.x);
  // The set may stem from the opposite axis. Its u is then turned round, to what the constructor
  // would find for this axis.
  if (along * QORMathVectorf(_axis) < 0) u = -u;
  streamer.WriteFloat(&v.x, 3);
  streamer.WriteFloat(&u.x, 3);
  streamer.WriteFloat(textures.data(), static_cast<int>(textures.size()));
}

void QOR3DCylinderGP::UnStream(QORStreamer& streamer) {
  QOR3DBoundingGP::UnStream(streamer);
  int sides, textureCount;
  float axis[3], v[3], u[3];
  streamer.ReadInt(sides);
  streamer.ReadInt(textureCount);
  streamer.ReadFloat(axis, 3);
  _points.assign(streamer.CheckCount(sides, 3 * sizeof(float)) ? size_t{3} * sides : 0, 0);
  streamer.ReadFloat(_points.data(), static_cast<int>(_points.size()));
  streamer.ReadFloat(v, 3);
  streamer.ReadFloat(u, 3);
  // Zero sides is a valid empty cylinder. For the rest, SetAxis has to succeed here before
  // ShareNormals reads the axis.
  if (sides != 0 && (sides < 3 || !SetAxis(axis))) streamer.SetCorrupted();
  // The collector never forgets: nothing of a damaged record goes there.
  if (streamer.IsCorrupted()) _points.clear();
  _normalSet = -1, _normals = nullptr;
  if (!_points.empty()) ShareNormals(v, u);
  ReadTextures(streamer, textureCount);
}
