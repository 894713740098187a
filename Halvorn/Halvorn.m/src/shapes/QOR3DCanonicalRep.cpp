/*
 * Builds the triangles of a shape when they are first asked for, keeps them, and draws, measures
 * and streams the shape. GetMesh calls the shape's BuildMesh and stores the result in an atomic
 * pointer that threads share; DropMesh takes it out again. DropDerived must run before the
 * parameters change, as UnStream does, or the kept triangles would be those of the old shape.
 * Stream and UnStream go through the floats that GetLayout points to, in the same order.
 */
#include "shapes/QOR3DCanonicalRep.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <utility>

#include "System/QORGetEnv.h"
#include "composites/QORCompVizPrimitiveCache.h"
#include "composites/QORSGManager.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORRepChange.h"
#include "graph/QORSettingChange.h"
#include "mesh/QORViz3DFace.h"
#include "picking/QORNearElements.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QORRepGeometry.h"
#include "settings/SGUseCanonicalReps.h"
#include "shapes/Draw3DCanonicalRepDefault.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalTopologyIterator.h"
#include "shapes/QORShapeDrawing.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "surfacic/QORSurfacicRep.h"

QORImplementClass(QOR3DCanonicalRep, QOR3DRep);

// The first one whose streams keep the sag.
static constexpr int SagVersion = 210042550;

namespace QOR3DCanonical {

HRESULT Mesh::GetVertices(const float*& vertices, int& floatCount) const {
  vertices = _arrays.vertices.data();
  floatCount = static_cast<int>(_arrays.vertices.size());
  return S_OK;
}

HRESULT Mesh::GetNormals(const float*& normals, int& floatCount) const {
  normals = _arrays.normals.data();
  floatCount = static_cast<int>(_arrays.normals.size());
  return S_OK;
}

HRESULT Mesh::GetTriangles(const int*& triangles, int& triangleCount, const int*& strips, int& stripCount,
                           const int*& stripLengths, const int*& fans, int& fanCount,
                           const int*& fanLengths) const {
  triangles = fans = fanLengths = nullptr;
  triangleCount = fanCount = 0;
  strips = _arrays.strips.data();
  stripLengths = _arrays.stripLengths.data();
  stripCount = static_cast<int>(_arrays.stripLengths.size());
  return S_OK;
}

HRESULT Mesh::GetVisuEdges(int& count, const int*& lengths, const int*& indices) const {
  count = static_cast<int>(_arrays.edgeLengths.size());
  lengths = _arrays.edgeLengths.data();
  indices = _arrays.edges.data();
  return S_OK;
}

unsigned Mesh::GetSizeInBytes(int mode) const {
  const auto& [vertices, normals, strips, stripLengths, edges, edgeLengths] = _arrays;
  const size_t arrays =
      (vertices.size() + normals.size()) * sizeof(float) +
      (strips.size() + stripLengths.size() + edges.size() + edgeLengths.size()) * sizeof(int);
  return static_cast<unsigned>((mode == 0 || mode == 1 ? arrays : 0) +
                               (mode == 1 || mode == 3 ? sizeof *this : 0));
}

HRESULT ConvertToCoordIndices(int count, const int* indices, const int*& offsets) {
  offsets = nullptr;
  if (count <= 0) return S_OK;
  auto* const converted = static_cast<int*>(std::malloc(count * sizeof(int)));
  if (!converted) return E_OUTOFMEMORY;
  std::transform(indices, indices + count, converted, [](int index) { return 3 * index; });
  offsets = converted;
  return S_OK;
}

HRESULT ConvertToCoordIndices(int groupCount, const int* groupSizes, const int* indices,
                              const int*& offsets) {
  // Groups of 4 and 3 convert 7 indices. A negative group count is taken as 0, since the range to
  // sum would otherwise end before it starts.
  return ConvertToCoordIndices(std::accumulate(groupSizes, groupSizes + std::max(groupCount, 0), 0), indices,
                               offsets);
}

}  // namespace QOR3DCanonical

using QOR3DCanonical::Mesh;

QOR3DCanonicalRep::QOR3DCanonicalRep() {
  QORShapeDrawing::SetType(*this, QORTypeVolume);
}

QOR3DCanonicalRep::~QOR3DCanonicalRep() {
  DropMesh();
}

void QOR3DCanonicalRep::DropMesh() {
  QORNearElements::Forget(static_cast<const QORRep*>(this));
  // The exchange takes the pointer out in one step, so the rep's reference is released once even
  // if two threads drop the mesh.
  if (Mesh* const mesh = m_mesh.exchange(nullptr)) mesh->Release();
}

void QOR3DCanonicalRep::InitDrawInformation(QORRep* rep) {
  if (rep) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
}

HRESULT QOR3DCanonicalRep::GetMesh(Mesh*& mesh) {
  static const bool keepsNone = QORGetEnv("NO_CANONICAL_MESH") != nullptr;
  mesh = m_mesh.load(std::memory_order_acquire);
  if (!mesh) {
    Mesh::Arrays arrays;
    if (const HRESULT result = BuildMesh(arrays); FAILED(result)) return result;
    auto* const built = new Mesh(std::move(arrays));
    const bool isRound = GetCanonicalType() != QOR3DCanonicalCuboid;
    // Without a sag of its own, a round shape is as fine as the user's accuracy asks, so it must
    // hear when that setting changes. A cuboid has no curves to refine.
    if (_sag == 0 && isRound)
      QORFollowSetting(QORSettingUse::Accuracy, *this,
                       [](QORRep& rep) { QORTellChange(rep, QORChange::Arrays); });
    if (keepsNone) return mesh = built, S_OK;
    // No lock is held, so several threads may build at once. The first to store its mesh wins; for
    // the others the failed exchange puts the winner's pointer into mesh, and they release their
    // own. The stored pointer keeps the first reference, so the caller's is added below.
    if (m_mesh.compare_exchange_strong(mesh, built))
      mesh = built;
    else
      built->Release();
  }
  mesh->AddRef();
  return S_OK;
}

void QOR3DCanonicalRep::SetGeomSag(float sag) {
  // Written as a negation so that NaN becomes 0 too, like negative and infinite values.
  if (!(sag > 0 && std::isfinite(sag))) sag = 0;
  if (std::exchange(_sag, sag) != sag) QORTellChange(*this, QORChange::Arrays);
}

void QOR3DCanonicalRep::DropDerived(bool isOtherShape) {
  // Has to come before DropMesh, which clears the pointer tested here.
  if (m_mesh.load()) RemoveVizPrimitiveCacheFromRep(this);
  DropMesh();
  QOR3DRep::DropDerived(isOtherShape);
}

HRESULT QOR3DCanonicalRep::GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const {
  return QORSGManager::ConvertBE(GetBoundingElement(), min, max, 0);
}

void QOR3DCanonicalRep::_SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  // Goes to the base directly, because the public SetBoundingElement of this class does nothing.
  QOR3DRep::SetBoundingElement(sphere);
}

void QOR3DCanonicalRep::SetSphere(const QORMathPoint& center, double radius) {
  // Rounding to float may fall short: 0.7 becomes 0.69999999, and the next float up is 0.70000005.
  // The sphere is set before the box, because by default the box is computed from it.
  _SetBoundingElement({QORMathPointf(center), std::nextafter(static_cast<float>(radius), FLT_MAX)});
  if (QORMathPoint min, max; SUCCEEDED(GetBoundingBox(min, max))) GetSphere().SetBox(min, max);
}

// The triangles are needed just for a shape that passes OkToDraw without lying inside, in a render
// with a clipping box. If no face can be made, the shape counts as shown.
bool QOR3DCanonicalRep::IsShown(QORRender& render, int& inside) {
  if (!OkToDraw(render, &inside)) return false;
  if (inside || !QORHasClippingBox(render)) return true;
  const QORHolder<QORViz3DFace> faces(
      QOR3DCanonicalTopologyIterator(*this, VizPrimitiveCacheNone).GetCombinedFace());
  return !faces || faces->DetailCulling(&render);
}

void QOR3DCanonicalRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (!IsShown(render, inside)) return;
  if (!path.HasSubElement()) return QORRep::DrawPath(render, inside, path);
  const QORDepthOnPath depth(render, *this, path);
  Draw3DCanonicalRepDefault(render, *this, &path, VizPrimitiveCacheNone);
}

vDrawInformation* QOR3DCanonicalRep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}

void QOR3DCanonicalRep::ListGeometry(QORRepGeometry& geometry) {
  QORSurfacicRep* body = nullptr;
  QOR3DCanonicalRepConverter::ConvertToSurfacicRepWithTopology(*this, body, true);
  if (const QORHolder<QORSurfacicRep> held{body}) body->ListGeometry(geometry);
}

unsigned QOR3DCanonicalRep::GetSizeInBytes(int mode) {
  const auto object = static_cast<unsigned>(GetLayout().objectSize);
  if (mode != 0 && mode != 1) return mode == 2 ? QOR3DRep::GetSizeInBytes(2) : mode == 3 ? object : 0;
  Mesh* found = nullptr;
  // A missing mesh is built here if the setting forces it; otherwise its arrays count as 0 bytes.
  if (SGUseCanonicalReps::ForceMeshInGetSize() || m_mesh.load()) GetMesh(found);
  const QORHolder<Mesh> mesh(found);
  return QOR3DRep::GetSizeInBytes(0) + (mesh ? mesh->GetSizeInBytes(0) : 0) + (mode == 1 ? object : 0);
}

void QOR3DCanonicalRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  StreamShape(streamer);
  if (streamer.GetCurrentVersion() >= SagVersion)
    streamer.WriteFloat(_sag);
  else if (_sag != 0)
    streamer.ReportLoss("Only files of newer versions hold how fine a canonical shape is", IsA());
  ChargeMesh(streamer);
}

void QOR3DCanonicalRep::UnStream(QORStreamer& streamer) {
  // Comes before reading, since what was derived belongs to the parameters about to be
  // overwritten.
  DropDerived(true);
  QOR3DRep::UnStream(streamer);
  UnStreamShape(streamer);
  float sag = 0;
  if (streamer.GetCurrentVersion() >= SagVersion) streamer.ReadFloat(sag);
  _sag = sag > 0 && std::isfinite(sag) ? sag : 0;
  ChargeMesh(streamer);
}

double QOR3DCanonicalRep::CountSteps(double radius, double sag) {
  constexpr double UsualSag = 0.2, LeastStep = 0.001, LeastCount = 8;
  if (sag == 0) sag = UsualSag;
  // A chord over an angle a lies about radius * a * a / 8 from the circle, so a is sqrt(8 * sag /
  // radius). Radius 100 and sag 0.2 give 0.126, hence 50 steps and a result of 51. The least step
  // limits the result to 6285. A radius up to ten times the sag, or NaN, gives 8.
  if (!(radius > 10 * sag)) return LeastCount;
  return std::ceil(2 * std::numbers::pi / std::max(LeastStep, std::sqrt(8 * sag / radius))) + 1;
}

void QOR3DCanonicalRep::ChargeMesh(QORStreamer& streamer) const {
  // An older format holds no sag, so the writer counts with 0, as the reader will.
  const double sag = streamer.GetCurrentVersion() >= SagVersion ? _sag : 0;
  // The limit stands first because std::min returns its first argument when the other is NaN,
  // which could not be cast to an integer.
  const double count = std::min<double>(QOR3DCanonical::MaxVertices, EstimateVertexCount(sag));
  streamer.Charge(QmvCharges::VertexOfShape * static_cast<uint64_t>(count));
}

void QOR3DCanonicalRep::StreamShape(QORStreamer& streamer) {
  // The floats go out in the order of the shape's record, so reordering that record changes the
  // file format.
  const std::span<float> parameters = GetLayout().parameters;
  streamer.WriteFloat(parameters.data(), static_cast<int>(parameters.size()));
}

void QOR3DCanonicalRep::UnStreamShape(QORStreamer& streamer) {
  const std::span<float> parameters = GetLayout().parameters;
  streamer.ReadFloat(parameters.data(), static_cast<int>(parameters.size()));
}
