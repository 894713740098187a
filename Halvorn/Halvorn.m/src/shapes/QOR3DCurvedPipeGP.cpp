/*
 * Turns a centre line with a ring of points around each of its points into a closed pipe. The
 * rings are the only stored surface: FillMesh lays them out as a cap, a strip for each pair of
 * neighbouring rings and a second cap, and FillNormals walks that mesh to derive the normals.
 * Texture coordinates are computed over the same mesh and so share its order. QORNearElements is
 * told to forget the primitive before its points are swapped, read anew or freed.
 */
#include "shapes/QOR3DCurvedPipeGP.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "base/QORSizeInBytes.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVizArrays.h"
#include "picking/QORNearElements.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DCurvedPipeGP, QOR3DBoundingGP);

// The radius must not be zero, since only its inverse is kept. The cap normals are copied, unlike
// the two arrays.
QOR3DCurvedPipeGP::QOR3DCurvedPipeGP(float* centerLine, int ringCount, float* rings, int pointsPerRing,
                                     const float* startNormal, const float* endNormal, float radius)
    : _centerLine(centerLine),
      _ringCount(ringCount),
      _rings(rings),
      _pointsPerRing(pointsPerRing),
      _inverseRadius(1 / radius) {
  std::copy_n(startNormal, 3, _startNormal);
  std::copy_n(endNormal, 3, _endNormal);
  QOR3DCurvedPipeGP::ComputeBox();
}

QOR3DCurvedPipeGP::~QOR3DCurvedPipeGP() {
  QORNearElements::Forget(this);
  std::free(_centerLine);
  std::free(_rings);
  constexpr unsigned VertexSpace = 1;
  // The ID is 0 until a render sets one; neither 0 nor 0x7FFFFFFF stands for a storage to free.
  if (StorageIDisValid()) QORVisGPUStorageManager::sFreeStorageInAllManagers(_storage, VertexSpace);
}

void QOR3DCurvedPipeGP::Swap(QOR3DCurvedPipeGP* other) {
  if (!other) return;
  for (const auto* const gp : {this, other}) QORNearElements::Forget(gp);
  std::swap(_centerLine, other->_centerLine), std::swap(_ringCount, other->_ringCount);
  std::swap(_rings, other->_rings), std::swap(_pointsPerRing, other->_pointsPerRing);
  std::swap(_startNormal, other->_startNormal), std::swap(_endNormal, other->_endNormal);
  std::swap(_inverseRadius, other->_inverseRadius), std::swap(_textures, other->_textures);
}

QOR3DTubeGP::Size QOR3DCurvedPipeGP::GetTubeSize() const {
  const bool isFilled = _centerLine && _rings && _ringCount > 0 && _pointsPerRing > 0;
  return isFilled ? Size{_ringCount, _pointsPerRing} : Size{0, 0};
}

// Writes 2 * rings * points vertices, and the target needs room for them: 3 rings of 4 points give
// 4 + 2 * 8 + 4 = 24. Normals and textures may be null, vertices may not.
bool QOR3DCurvedPipeGP::FillMesh(float* vertices, float* normals, float* textures) const {
  const size_t ring = size_t{3} * _pointsPerRing;
  const float* const last = _rings + (_ringCount - 1) * ring;
  float* next = std::copy_n(_rings, ring, vertices);
  // Each point is followed by the one at the same place in the next ring, which makes the zigzag
  // of a strip. Stopping before the last ring keeps point + ring inside the array.
  for (const float* point = _rings; point < last; point += 3)
    next = std::copy_n(point + ring, 3, std::copy_n(point, 3, next));
  std::copy_n(last, ring, next);
  if (normals) FillNormals(vertices, normals);
  if (textures) std::ranges::copy(_textures, textures);
  return true;
}

// Expects the vertices just as FillMesh wrote them. The lambda put moves the read and write
// positions on together, so the first cap has to be passed for the side to line up.
void QOR3DCurvedPipeGP::FillNormals(const float* vertices, float* normals) const {
  const auto put = [&](const float* normal) { normals = std::copy_n(normal, 3, normals), vertices += 3; };
  for (int i = 0; i < _pointsPerRing; ++i) put(_startNormal);
  for (const float* center = _centerLine; center < _centerLine + 3 * (_ringCount - 1); center += 3) {
    for (int i = 0; i < _pointsPerRing; ++i) {
      // A point at the distance of the radius gets a unit normal without a square root: with
      // radius 2, the offset (2, 0, 0) becomes (1, 0, 0). Both normals of a pair are worked out
      // before put moves on.
      QORMathVectorf first = (QORMathPointf(vertices) - QORMathPointf(center)) * _inverseRadius;
      QORMathVectorf second = (QORMathPointf(vertices + 3) - QORMathPointf(center + 3)) * _inverseRadius;
      // The tip of a cone.
      if (first == QORMathVectorf()) first = second;
      if (second == QORMathVectorf()) second = first;
      put(&first.x), put(&second.x);
    }
  }
  for (int i = 0; i < _pointsPerRing; ++i) put(_endNormal);
}

void QOR3DCurvedPipeGP::GetVerticesReadOnly(int* allocated, const float** vertices, int* vertexFloats) const {
  *allocated = 1;
  *vertexFloats = static_cast<int>(3 * GetTubeSize().GetVertexCount());
  float* const all = QORVizNewFloats(*vertexFloats);
  if (all) FillMesh(all, nullptr, nullptr);
  *vertices = all;
}

void QOR3DCurvedPipeGP::ComputeTextureCoordinates(const QORMappingOperator& mapping) {
  const int count = static_cast<int>(GetTubeSize().GetVertexCount());
  if (count == 0) return;
  std::vector<float> vertices(size_t{3} * count), normals(vertices.size());
  FillMesh(vertices.data(), normals.data(), nullptr);
  // The mapping sees the points in mesh order, repeated ones included, so FillMesh can later copy
  // the result as it is.
  mapping.ComputeTextureCoordinates(vertices.data(), count, normals.data(), count, nullptr, 0,
                                    NeedTextures());
}

unsigned QOR3DCurvedPipeGP::GetSizeInBytes(int mode) const {
  const Size size = GetTubeSize();
  // The + 1 counts the centre line, which has one point per ring: 3 rings of 4 points take 3 * 5 *
  // 3 = 45 floats.
  const size_t floats = size_t{3} * (size.pointsPerRing + 1) * size.rings + _textures.size();
  return QORSizeInBytes(mode, sizeof *this, floats * sizeof(float), 0,
                        [this](int m) { return QOR3DBoundingGP::GetSizeInBytes(m); });
}

void QOR3DCurvedPipeGP::Get(float** centerLine, int* ringCount, float** rings, int* pointsPerRing,
                            float** startNormal, float** endNormal, float* inverseRadius) {
  *centerLine = _centerLine;
  *ringCount = _ringCount;
  *rings = _rings;
  *pointsPerRing = _pointsPerRing;
  *startNormal = _startNormal;
  *endNormal = _endNormal;
  *inverseRadius = _inverseRadius;
}

void QOR3DCurvedPipeGP::Draw(QORRender& render) {
  render.Draw3DCurvedPipe(*this);
}

void QOR3DCurvedPipeGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DCurvedPipeGP(*this);
}

void QOR3DCurvedPipeGP::ComputeBox() {
  QORNearElements::Forget(this);
  if (_rings && _ringCount > 0 && _pointsPerRing > 0)
    SetBoundsAround(_rings, 3 * _ringCount * _pointsPerRing, 1);
}

void QOR3DCurvedPipeGP::Stream(QORStreamer& streamer, int writeTag) {
  constexpr unsigned char Tag = 'X';
  if (writeTag) streamer.WriteUChar(Tag);
  QOR3DBoundingGP::Stream(streamer, 0);
  // If either array is missing, the zero written here makes both point blocks empty. UnStream has
  // to read in the same order.
  const int ringCount = _centerLine && _rings ? _ringCount : 0;
  streamer.WriteInt(ringCount);
  streamer.WriteFloat(_centerLine, 3 * ringCount);
  streamer.WriteInt(_pointsPerRing);
  streamer.WriteFloat(_rings, 3 * ringCount * _pointsPerRing);
  streamer.WriteFloat(_startNormal, 3);
  streamer.WriteFloat(_endNormal, 3);
  streamer.WriteFloat(_inverseRadius);
  const std::vector<float> textures = GetLastingTextures(streamer);
  streamer.WriteInt(static_cast<int>(textures.size() / 3));
  streamer.WriteFloat(textures.data(), static_cast<int>(textures.size()));
}

void QOR3DCurvedPipeGP::UnStream(QORStreamer& streamer) {
  const auto readPoints = [&](float*& points, int64_t count) {
    if (!streamer.CheckCount(count, 3 * sizeof(float))) count = 0;
    // The new array is in place before the old one is freed, and free accepts the null of a pipe
    // that was never filled.
    std::free(std::exchange(points, QORVizNewFloats(3 * static_cast<size_t>(count))));
    streamer.ReadFloat(points, static_cast<int>(3 * count));
  };
  QORNearElements::Forget(this);
  QOR3DBoundingGP::UnStream(streamer);
  streamer.ReadInt(_ringCount);
  readPoints(_centerLine, _ringCount);
  streamer.ReadInt(_pointsPerRing);
  // The product is taken in 64 bits, as 65536 rings of 65536 points would not fit an int.
  readPoints(_rings, int64_t{_ringCount} * _pointsPerRing);
  if (!_centerLine || !_rings) _ringCount = _pointsPerRing = 0;
  streamer.ReadFloat(_startNormal, 3);
  streamer.ReadFloat(_endNormal, 3);
  streamer.ReadFloat(_inverseRadius);
  int textureCount;
  streamer.ReadInt(textureCount);
  ReadTextures(streamer, textureCount);
}
