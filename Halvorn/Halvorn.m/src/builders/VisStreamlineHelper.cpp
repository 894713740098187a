/*
 * Sweeps a circle along a line to get the triangles of a tube, and stacks such tubes into pipes
 * with levels of detail. A Tube gets its builder in the constructor if the arguments are valid,
 * and its counts and output depend on that builder. GenerateTriangles writes into mapped buffers
 * and CopyData spreads data of the line over the tube, while CreateTube collects the same results
 * in vectors. CreatePipe calls CreateTube once for each level but the last, which is the bare
 * line.
 */
#include "builders/VisStreamlineHelper.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Engine/VisCore.h"
#include "Math/QORMathPlane.h"
#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "geometry/QORAngles.h"
#include "mesh/QORVizArrays.h"
#include "primitives/QOR3DLineGP.h"
#include "settings/QORVisualizationSettings.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCurvedPipeRep.h"

namespace VisStreamlineHelper {

namespace {

constexpr int FewestSegments = 3;
constexpr double FullTurn = 2 * std::numbers::pi;

// Closed: the first point is the last one too.
std::vector<float> MakeCircleProfile(const QORMathPointf& center, const QORMathVector& axis, float iRadius,
                                     size_t iNumSegsOnCircle) {
  // The points lie in the plane through center across the axis, which mustn't have length 0.
  if (!QORCheckTrue(iNumSegsOnCircle > 2) || !QORCheckTrue(iRadius > 0.f)) return {};
  QORMathDirection x, y;
  QORMathPlane(QORMathPoint(center), axis / axis.Norm()).GetDirections(x, y);
  std::vector<float> points;
  for (size_t k = 0; k <= iNumSegsOnCircle; ++k) {
    // The remainder gives the last point the angle 0 again, so it equals the first exactly,
    // without the rounding of a full turn. Four segments make five points, or 15 floats.
    const double angle =
        FullTurn * static_cast<double>(k % iNumSegsOnCircle) / static_cast<double>(iNumSegsOnCircle);
    const QORMathPointf point(QORMathPoint(center) +
                              (x * std::cos(angle) + y * std::sin(angle)) * double{iRadius});
    points.insert(points.end(), {point.x, point.y, point.z});
  }
  return points;
}

// A buffer that is open for writing as long as this lives.
class Mapping {
 public:
  // A null buffer gives null bytes, so an optional buffer needs no case of its own.
  explicit Mapping(VisRawBuffer* buffer)
      : _buffer(buffer), _bytes(buffer ? buffer->Map(VisRawBuffer::MapWrite, 0, 0) : nullptr) {}
  Mapping(const Mapping&) = delete;
  Mapping& operator=(const Mapping&) = delete;
  ~Mapping() { Close(); }

  void* Get() const { return _bytes; }
  HRESULT Close() { return _bytes ? _buffer->Unmap(_bytes) : S_OK; }

 private:
  VisRawBuffer* _buffer;
  void* _bytes;
};

}  // namespace

int Tube::GetNumberOfSegments(float radius) {
  const float accuracy =
      QORGet3DAccuracyMode() ? QORGet3DFixedAccuracy() : QORGet3DProportionnalAccuracy() * radius;
  const double step = QORGetChordAngle(accuracy * QORGet3DCurveAccuracy(), radius);
  // Without this test std::max would pick 0.001, as comparisons with NaN are false, and the tube
  // would get 6284 segments.
  if (std::isnan(step)) return FewestSegments;
  // A step of 0.5 gives 12.57, and so 13 segments. The smallest step of 0.001 limits them to 6284.
  return std::max(FewestSegments, static_cast<int>(FullTurn / std::max(0.001, step)) + 1);
}

Tube::Tube(size_t iNbLineStripVertices, float iRadius, size_t segments)
    : m_NbLineStripVertices(iNbLineStripVertices), m_Radius(iRadius) {
  if (!QORCheckTrue(iNbLineStripVertices > 1) || !QORCheckTrue(iRadius > 0.f)) return;
  // Counts points rather than segments: 12 segments make 13 points, since the ring ends with a
  // copy of its first. Sweep takes the 1 off again.
  m_NumSegsOnCircle = (segments ? segments : GetNumberOfSegments(iRadius)) + 1;
  if (QORCheckTrue(m_NumSegsOnCircle > 2)) _builder.emplace(m_NumSegsOnCircle, iNbLineStripVertices, true);
}

const VisStreamlineTubeBuilder* Tube::GetBuilder() const {
  const VisStreamlineTubeBuilder* const m_pBuilder = _builder ? &*_builder : nullptr;
  return QORCheckPointer(m_pBuilder) ? m_pBuilder : nullptr;
}

size_t Tube::GetNumberOfVertices() const {
  return GetBuilder() ? _builder->NumTriPoints() : 0;
}

size_t Tube::GetNumberOfTriangles() const {
  return GetBuilder() ? _builder->NumTriangles() : 0;
}

// Needs a tube with a builder, which it doesn't check. It writes six floats for a vertex, position
// and then normal, and three indices for a triangle.
bool Tube::Sweep(const float* path, float* points, uint32_t* triangles) const {
  const QORMathPointf start(path[0], path[1], path[2]);
  QORMathVector axis;
  // Looks for the first point that differs from the start, so a line may begin with duplicates:
  // (0, 0, 0) twice and then (0, 0, 2) gives the axis (0, 0, 2). If the points all coincide, the
  // length stays 0 and the sweep fails.
  for (size_t i = 1; i < m_NbLineStripVertices && axis.Norm() == 0; ++i)
    axis = QORMathPoint(path[3 * i], path[3 * i + 1], path[3 * i + 2]) - QORMathPoint(start);
  const std::vector<float> circlePts = std::isnormal(axis.Norm())
                                           ? MakeCircleProfile(start, axis, m_Radius, m_NumSegsOnCircle - 1)
                                           : std::vector<float>();
  if (!QORCheckTrue(circlePts.size() > 5)) return false;
  // Works on a copy, so that this const method leaves the tube without pointers to the caller's
  // path or the local circle.
  VisStreamlineTubeBuilder builder = *_builder;
  builder.SetProfilePoints(circlePts.data());
  builder.SetPathPoints(path);
  builder.Build(points, triangles);
  return true;
}

HRESULT Tube::GenerateTriangles(const float* ipLineStripVertexCoord, VisRawBuffer* opTubeVertices,
                                VisRawBuffer* opTubeIndices) const {
  if (!GetBuilder()) return E_FAIL;
  if (!QORCheckPointer(ipLineStripVertexCoord) || !QORCheckPointer(opTubeVertices)) return E_INVALIDARG;
  // The index buffer is optional: SIZE_MAX passes the size test below, and the indices go to a
  // vector that is thrown away.
  const size_t szBytesIndices = opTubeIndices ? opTubeIndices->GetSizeInBytes() : SIZE_MAX;
  const size_t szBytesVertices = opTubeVertices->GetSizeInBytes();
  if (!QORCheckTrue(szBytesIndices >= GetNumberOfTriangles() * 3 * sizeof(int)) ||
      !QORCheckTrue(szBytesVertices >= GetNumberOfVertices() * 6 * sizeof(float)))
    return E_OUTOFMEMORY;
  std::vector<uint32_t> unwanted(opTubeIndices ? 0 : 3 * GetNumberOfTriangles());
  const Mapping triangles(opTubeIndices), points(opTubeVertices);
  if (!points.Get() || (opTubeIndices && !triangles.Get())) return E_FAIL;
  return Sweep(ipLineStripVertexCoord, static_cast<float*>(points.Get()),
               opTubeIndices ? static_cast<uint32_t*>(triangles.Get()) : unwanted.data())
             ? S_OK
             : E_FAIL;
}

HRESULT Tube::CopyData(const void* ipLineStripData, size_t iBytesToCopy,
                       VisRawBuffer* const& opTubeData) const {
  if (!GetBuilder()) return E_FAIL;
  if (!QORCheckPointer(opTubeData) || !QORCheckPointer(ipLineStripData) || !QORCheckTrue(iBytesToCopy > 0))
    return E_INVALIDARG;
  const size_t szBytes = opTubeData->GetSizeInBytes();
  // iBytesToCopy is the size of the data for one point of the line, which is repeated around the
  // tube. The second test catches a size so large that the product wraps around.
  if (!QORCheckTrue(szBytes >= GetNumberOfVertices() * iBytesToCopy) || iBytesToCopy > szBytes)
    return E_OUTOFMEMORY;
  Mapping mapping(opTubeData);
  void* const pTubeDataPtr = mapping.Get();
  if (!QORCheckPointer(pTubeDataPtr)) return E_FAIL;
  _builder->ReplicateData(ipLineStripData, iBytesToCopy, pTubeDataPtr);
  return mapping.Close();
}

std::unique_ptr<Tube> CreateTube(const LineStrip& iLine, float iRadius, int iNumSegsOnCircle) {
  const size_t nbPathPts = iLine.vertices.size() / 3;
  const size_t nbTexDim = iLine.textureDimension, nbAuxTexDim = iLine.auxTextureDimension;
  if (!QORCheckTrue(nbPathPts > 1) || !QORCheckTrue(iRadius > 0.f)) return nullptr;
  if (nbTexDim && !QORCheckTrue(iLine.textureCoordinates.size() == nbPathPts * nbTexDim)) return nullptr;
  if (nbAuxTexDim && !QORCheckTrue(iLine.auxTextureCoordinates.size() == nbPathPts * nbAuxTexDim))
    return nullptr;
  // 0 leaves the number of segments to the accuracy settings; 1, 2 and negative numbers become 3.
  auto tube = std::make_unique<Tube>(nbPathPts, iRadius,
                                     iNumSegsOnCircle ? std::max(iNumSegsOnCircle, FewestSegments) : 0);

  const size_t count = tube->GetNumberOfVertices();
  std::vector<float> points(6 * count);
  tube->indices.resize(3 * tube->GetNumberOfTriangles());
  if (!tube->Sweep(iLine.vertices.data(), points.data(), tube->indices.data())) return nullptr;
  tube->vertices.resize(3 * count);
  tube->normals.resize(3 * count);
  // Sweep interleaves positions and normals; here they part into two arrays.
  for (size_t i = 0; i < count; ++i) {
    std::copy_n(&points[6 * i], 3, &tube->vertices[3 * i]);
    std::copy_n(&points[6 * i + 3], 3, &tube->normals[3 * i]);
  }

  const auto replicate = [&](const std::vector<float>& coordinates, size_t dimension) {
    // Dimension 0 gives an empty vector, and the coordinates aren't touched.
    std::vector<float> copies(count * dimension);
    if (dimension)
      tube->_builder->ReplicateData(coordinates.data(), dimension * sizeof(float), copies.data());
    return copies;
  };
  tube->textureDimension = iLine.textureDimension;
  tube->textureCoordinates = replicate(iLine.textureCoordinates, nbTexDim);
  tube->auxTextureDimension = iLine.auxTextureDimension;
  tube->auxTextureCoordinates = replicate(iLine.auxTextureCoordinates, nbAuxTexDim);
  return tube;
}

// Its rings turn the other way than those of the tube, and aren't closed by a copy of their first point.
static QOR3DCurvedPipeGP* CreatePipeLevel(const LineStrip& line, float radius, int sides) {
  // sides must be at least FewestSegments. CreateTube would raise a smaller number, and the
  // offsets below would no longer fit its rings.
  const auto tube = CreateTube(line, radius, sides);
  if (!tube) return nullptr;
  const size_t count = line.vertices.size() / 3, ring = size_t{3} * (sides + 1);
  float* const rings = QORVizNewFloats(3 * count * sides);
  float* next = rings;
  // Reads each ring from its end and leaves out its first point, which the last one repeats. With
  // 4 sides a ring has 15 floats, and the first is read at 12, 9, 6 and 3.
  for (size_t i = 1; i <= count; ++i)
    for (int j = 1; j <= sides; ++j) next = std::copy_n(&tube->vertices[i * ring - 3 * j], 3, next);
  const float* const caps = &tube->normals[count * ring];
  return new QOR3DCurvedPipeGP(QORVizCopyFloats(line.vertices.data(), 3 * count), static_cast<int>(count),
                               rings, sides, caps, caps + ring, radius);
}

QOR3DCurvedPipeRep* CreatePipe(const LineStrip& line, float radius, float sag) {
  if (sag == 0) sag = static_cast<float>(QOR3DCanonical::ComputeUsualSag(radius, radius));
  // A chord that is off by 0.4 of the radius spans 2 acos(0.6), about 1.85, and a turn has 3.4 of
  // those, so four sides. With radius 10, a sag of 5 becomes 4 and one of 3 stays; one of 10 or
  // more isn't limited.
  constexpr float OfFourSides = 0.4f;
  if (sag < radius) sag = std::min(sag, OfFourSides * radius);
  // The line is one pixel wide, and so off by half the radius where the pipe is two pixels wide. From there
  // on it takes over, before triangles have gaps.
  QORHolder<QOR3DCurvedPipeRep> rep(QOR3DCurvedPipeRep::CreateRep(radius / 2, sag));
  if (!rep) return nullptr;
  const int last = rep->GetNumLod() - 1;
  for (int i = 0; i < last; ++i) {
    const double step = std::max(0.001, QORGetChordAngle(rep->GetGeomSag(i), radius));
    QOR3DCurvedPipeGP* const level =
        CreatePipeLevel(line, radius, std::max(FewestSegments, static_cast<int>(std::ceil(FullTurn / step))));
    if (!level) return nullptr;
    rep->AddLOD(i, level);
  }
  // The last level has no triangles; it is the line itself, with its points copied.
  rep->AddLOD(last, new QOR3DPolylineGP(line.vertices.data(), static_cast<int>(line.vertices.size() / 3),
                                        QORCopyPoints));
  return rep.release();
}

}  // namespace VisStreamlineHelper
