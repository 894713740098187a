/*
 * Draws, stores and streams the edges of tessellated faces. An edge owns a primitive with the
 * indices and holds references to two faces; the first one supplies the positions, so indices mean
 * nothing without it. The stream version selects the layout, and writing, reading and skipping
 * must agree on its thresholds. One derived class adds parameters and tangents whose lengths
 * follow the number of indices, so a new primitive goes in through the virtual SetVizPrimitive.
 * The other differs in its stream tag.
 */
#include "primitives/QOR3DEdgeGP.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "System/QORNewOrThrow.h"
#include "adapters/VisSGAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVizMetaClass.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QORGPCellAdapter.h"
#include "primitives/QORIGPVisitor.h"
#include "primitives/QORPrimitiveStream.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DEdgeGP, QORGraphicPrimitive);
QORImplementClass(QOR3DEdgeGPWithCrvParams, QOR3DEdgeGP);
QORImplementClass(QOR3DEdgeGPHighCurvatureStep, QOR3DEdgeGP);

namespace {

constexpr unsigned VertexSpace = 2;
constexpr unsigned IndexType32 = 2;

// The tags precede the fields in a stream, so stored data depends on these values.
constexpr unsigned char EdgeTag = 96;
constexpr unsigned char EdgeWithCrvParamsTag = 162;
constexpr unsigned char HighCurvatureStepTag = 200;

// First versions with packed integers, vertex numbers in place of float offsets, the fields of all
// primitives, edges in their present form, and a tag for steps of high curvature.
constexpr int PackedIntVersion = 1000501;
constexpr int VertexNumberVersion = 1100600;
constexpr int BaseFieldsVersion = 1100910;
constexpr int PartsVersion = 1101410;
constexpr int HighCurvatureStepVersion = 210042430;

}  // namespace

// The indices are copied and the faces shared by reference. The storage number is deliberately not
// taken along: both destructors would otherwise free the same storage.
QOR3DEdgeGP::QOR3DEdgeGP(const QOR3DEdgeGP& source) : QORGraphicPrimitive(source) {
  if (source._edge) {
    _edge = QORNewOrThrow<QORViz3DEdge>(*source._edge);
    _edge->SetSeam(source.IsSeam());
  }
  SetBoundingGPs(source._faces[0], source._faces[1]);
}

// A negative count becomes 0, because as an unsigned number -1 would ask for 4294967295 indices.
QOR3DEdgeGP::QOR3DEdgeGP(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2, const int* indices, int count)
    : _edge(QORNewOrThrow<QORViz3DEdge>(reinterpret_cast<const unsigned*>(indices), std::max(count, 0),
                                        IndexType32, 1)) {
  SetBoundingGPs(face1, face2);
}

// The class name on ResetStorage spells out that no override in a derived class runs here, as that
// part of the object is already gone.
QOR3DEdgeGP::~QOR3DEdgeGP() {
  if (_edge) _edge->Release();
  QOR3DEdgeGP::ResetStorage();
  SetBoundingGPs(nullptr, nullptr);
}

void* QOR3DEdgeGP::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DPolyline, QORGraphicPrimitive>>(size);
}
void QOR3DEdgeGP::operator delete(void* gp) {
  VisSGFree(gp);
}

// The cell interface is made by a separate adapter; polyline and curve are answered by the same
// object.
HRESULT QOR3DEdgeGP::QueryInterface(const IID& iid, void** out) {
  if (iid == IID_IVisSGCell) return QORGPCellAdapter::Create(*this, QORGPCellAdapter::Edge, out);
  return iid == IID_IVisSG3DPolyline || iid == IID_IVisSG3DCurve
             ? AnswerInterface(out)
             : QORGraphicPrimitive::QueryInterface(iid, out);
}

const QORVizMetaClass& QOR3DEdgeGP::MetaClass() const {
  return QORVizMetaEdge;
}
const char* QOR3DEdgeGP::VizIsA() const {
  return "QOR3DEdgeGP";
}
IVisSG3DPolyline* QOR3DEdgeGP::GetIVisSG3DPolyline() const {
  return static_cast<IVisSG3DPolyline*>(GetInterface());
}

void QOR3DEdgeGP::Draw(QORRender& render) {
  if (!_faces[0] || IsSeam()) return;
  if (StorageIDisValid()) render.UpdateFrameCounterOnGPUStorage(_storage, 0);
  render.Draw3DEdge(*this);
}

// Updates the counter for this edge's own storage only. Unlike Draw, it does not test for seams or
// missing faces itself.
void QOR3DEdgeGP::DrawM(QORRender& render, QOR3DEdgeGP** edges, int count, int first) {
  if (StorageIDisValid()) render.UpdateFrameCounterOnGPUStorage(_storage, 0);
  render.Draw3DEdges(edges, count, first);
}

// The answer is 1 whenever there is nothing to test with: no render, no vertex buffer, no
// primitive, or a seam.
int QOR3DEdgeGP::DetailCulling(QORRender* render) {
  QORVizVertexBuffer* const buffer = GetVertexBuffer();
  if (!render || !buffer || !_edge || _edge->IsSeam()) return 1;
  // The primitive holds only indices, so the buffer they refer to has to be current before it does
  // its test.
  render->SetCurrentVertexBuffer(buffer);
  return _edge->DetailCulling(render);
}

void QOR3DEdgeGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DEdgeGP(*this);
}

// Keeps the primitive object but drops its content, the faces and the stored copy, so the edge can
// be filled again.
void QOR3DEdgeGP::Empty() {
  if (_edge) _edge->Empty();
  SetBoundingGPs(nullptr, nullptr);
  ResetStorage();
}

unsigned QOR3DEdgeGP::GetSizeInBytes(int mode) const {
  const size_t owned = _edge && mode != 2 && mode != 3 ? _edge->GetSizeInBytes(1) : 0;
  return QORSizeInBytes(mode, sizeof(QOR3DEdgeGP), 0, owned,
                        [this](int m) { return QORGraphicPrimitive::GetSizeInBytes(m); });
}

// Zero tells the caller that the primitive still belongs to this edge and must not be released.
QORViz3DEdge* QOR3DEdgeGP::GetVizPrimitive(int& owned) const {
  owned = 0;
  return _edge;
}

// Takes the primitive over unless a copy is asked for. It must really be a QORViz3DEdge, as the
// cast does not check.
void QOR3DEdgeGP::SetVizPrimitive(QORVizPrimitive* primitive, int copy) {
  auto* edge = static_cast<QORViz3DEdge*>(primitive);
  if (edge && copy) edge = new QORViz3DEdge(*edge);
  QORViz3DEdge* const old = std::exchange(_edge, edge);
  // Setting the primitive already held must not release it, or the edge would keep a dead pointer.
  if (old && old != edge) old->Release();
}

void QOR3DEdgeGP::GetReadOnly(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2, const float** positions,
                              const int** indices, int* count) const {
  GetBoundingGPs(face1, face2);
  *positions = nullptr;
  *indices = nullptr;
  *count = 0;
  // Without a first face the count stays 0 even if indices exist, because there are no positions
  // for them.
  if (!_faces[0]) return;
  int allocated = 0, floats;
  _faces[0]->GetVerticesReadOnly(&allocated, positions, &floats);
  if (!_edge) return;
  // Changes the stored primitive although the method is const. The returned pointer refers to the
  // edge's own data, so it must not be freed or kept across a change of the primitive.
  if (_edge->GetIndexType() != IndexType32) _edge->ConvertIndicesTo(IndexType32, 1);
  const void* stored;
  unsigned size, type;
  _edge->GetReadOnly(stored, size, type, 1);
  *indices = static_cast<const int*>(stored);
  *count = static_cast<int>(size);
}

void QOR3DEdgeGP::GetReadOnly(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2, const float** positions,
                              const int** indices, int* count, void** unused) const {
  *unused = nullptr;
  GetReadOnly(face1, face2, positions, indices, count);
}

// Derived code sizes its arrays by this: one parameter and three tangent floats for each index.
int QOR3DEdgeGP::GetSize() const {
  return _edge ? static_cast<int>(_edge->GetSize()) : 0;
}

void QOR3DEdgeGP::GetBoundingGPs(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2) const {
  *face1 = _faces[0];
  *face2 = _faces[1];
}

void QOR3DEdgeGP::SetBoundingGPs(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2) {
  // New references are taken before the old ones go. If a face with a single reference is set
  // again, its count runs 1, 2, 1 rather than reaching 0.
  if (face1) face1->AddRef();
  if (face2) face2->AddRef();
  Destroy(std::exchange(_faces[0], face1));
  Destroy(std::exchange(_faces[1], face2));
}

QORVizVertexBuffer* QOR3DEdgeGP::GetVertexBuffer() const {
  return _faces[0] ? _faces[0]->GetVertexBuffer() : nullptr;
}

unsigned char QOR3DEdgeGP::IsSeam() const {
  return _edge && _edge->IsSeam();
}
// The flag lives in the primitive: without one the call has no effect, and replacing the primitive
// replaces the flag too.
void QOR3DEdgeGP::SetSeam(unsigned char seam) {
  if (_edge) _edge->SetSeam(seam);
}

// The error code separates an edge that cannot have parameters from one that merely holds none,
// which answers S_OK with null.
HRESULT QOR3DEdgeGP::GetCrvParamsReadOnly(const float** parameters) const {
  *parameters = nullptr;
  return E_NOTIMPL;
}
HRESULT QOR3DEdgeGP::GetTangentsReadOnly(const float** tangents) const {
  *tangents = nullptr;
  return E_NOTIMPL;
}
HRESULT QOR3DEdgeGP::SetTangents(float*, int) {
  return E_NOTIMPL;
}

void QOR3DEdgeGP::ResetStorage() {
  // Only the low 31 bits decide validity: 0x80000000 counts as none, 0x80000001 as valid. Zeroing
  // the number afterwards keeps a later call, such as the one from the destructor, from freeing it
  // again.
  if (StorageIDisValid()) QORVisGPUStorageManager::sFreeStorageInAllManagers(_storage, VertexSpace);
  _storage = 0;
}

void QOR3DEdgeGP::Stream(QORStreamer& streamer, int writeTag) {
  if (!_edge) return;
  if (writeTag) streamer.WriteUChar(EdgeTag);
  const int version = streamer.GetCurrentVersion();
  // Passes 0 because the tag, if wanted, has already been written.
  if (version >= BaseFieldsVersion) QORGraphicPrimitive::Stream(streamer, 0);
  if (version >= PartsVersion) {
    // Without light data the edge ends after the base fields. UnStream makes the same test and
    // leaves its primitive alone.
    if (!streamer.LightDataStreaming()) return;
    // With no face there is no buffer to check the indices against, so they are taken to fit.
    const bool hasVertices = !_faces[0] || QORPrimitiveStream::Fits(*_edge, GetVertexBuffer());
    QORPrimitiveStream::WriteIndices(streamer, *_edge, hasVertices, IsA());
    return;
  }
  // The older layouts need plain 32-bit indices; they are compressed again once written.
  _edge->ConvertIndicesTo(IndexType32, 1);
  const void* stored;
  unsigned count, type;
  _edge->GetReadOnly(stored, count, type, 1);
  const int* const indices = static_cast<const int*>(stored);
  streamer.WriteInt(static_cast<int>(count));
  if (version < PackedIntVersion) {
    streamer.WriteInt(indices, static_cast<int>(count));
  } else {
    const int floats = version >= VertexNumberVersion ? 3 : 1;
    // Newer streams hold vertex numbers: float offset 30 goes out as 10. Older packed ones keep
    // the offset itself, hence the divisor 1.
    for (unsigned i = 0; i < count; ++i) streamer.packc(indices[i] / floats);
  }
  _edge->CompressIndices();
}

void QOR3DEdgeGP::UnStream(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  if (version >= BaseFieldsVersion) QORGraphicPrimitive::UnStream(streamer);
  if (version >= PartsVersion) {
    if (!streamer.LightDataStreaming()) return;
    SetVizPrimitive(QORNewOrThrow<QORViz3DEdge>(), 0);
    _edge->UnStream(streamer);
    return;
  }
  int count;
  streamer.ReadInt(count);
  const bool packed = version >= PackedIntVersion;
  // Checks the count against the least space each index can take, one byte packed or four plain,
  // before memory is requested for it. A count of zero or less leaves the edge as it was.
  if (count <= 0 || !streamer.CheckCount(count, packed ? 1 : sizeof(int))) return;
  int* const indices = static_cast<int*>(std::malloc(sizeof(int) * size_t(count)));
  if (!indices) return streamer.SetCorrupted();
  if (packed) {
    // The factor 3 undoes the division made in Stream, so vertex 10 becomes float offset 30 again.
    streamer.unpackc(indices, count, version >= VertexNumberVersion ? 3 : 1);
  } else {
    streamer.ReadInt(indices, count);
  }
  // Hands the malloc'd array over instead of having it copied, which is why it is not freed here.
  SetVizPrimitive(new QORViz3DEdge(reinterpret_cast<unsigned*>(indices), count, IndexType32, 0), 0);
}

void QOR3DEdgeGP::Skip(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  if (version >= BaseFieldsVersion) QORGraphicPrimitive::Skip(streamer);
  int count;
  streamer.ReadInt(count);
  const bool packed = version >= PackedIntVersion;
  if (!streamer.CheckCount(count, packed ? 1 : sizeof(int))) return;
  // Plain indices have a fixed size, so 10 of them are passed over as 40 bytes. The product is
  // formed in 64 bits, where a large count cannot overflow.
  if (!packed) return streamer.Advance(int64_t{count} * int64_t{sizeof(int)});
  // Packed indices vary in length, so each has to be decoded to find the next. The loop stops
  // early once the stream is corrupted.
  for (int index; count > 0 && !streamer.IsCorrupted(); --count) streamer.unpackc(index);
}

// The base is built first, but the lengths come from the source, whose arrays are the ones being
// read.
QOR3DEdgeGPWithCrvParams::QOR3DEdgeGPWithCrvParams(const QOR3DEdgeGPWithCrvParams& source)
    : QOR3DEdgeGP(source),
      _parameters(QORVizCopyFloats(source._parameters, source.GetSize())),
      _tangents(QORVizCopyFloats(source._tangents, 3 * size_t(source.GetSize()))) {}

QOR3DEdgeGPWithCrvParams::QOR3DEdgeGPWithCrvParams(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2,
                                                   const int* indices, int count, const float* parameters)
    : QOR3DEdgeGP(face1, face2, indices, count), _parameters(QORVizCopyFloats(parameters, GetSize())) {}

// Both arrays are released with std::free, so one handed to SetTangents without a copy must come
// from malloc.
QOR3DEdgeGPWithCrvParams::~QOR3DEdgeGPWithCrvParams() {
  std::free(_parameters);
  std::free(_tangents);
}

// The size is taken before the base replaces the primitive. With an equal number of points the
// values stay, even if the indices themselves differ.
void QOR3DEdgeGPWithCrvParams::SetVizPrimitive(QORVizPrimitive* primitive, int copy) {
  const int formerSize = GetSize();
  QOR3DEdgeGP::SetVizPrimitive(primitive, copy);
  if (GetSize() == formerSize) return;
  std::free(std::exchange(_parameters, nullptr));
  std::free(std::exchange(_tangents, nullptr));
}

const char* QOR3DEdgeGPWithCrvParams::VizIsA() const {
  return "QOR3DEdgeGPWithCrvParams";
}

void QOR3DEdgeGPWithCrvParams::GetReadOnly(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2,
                                           const float** positions, const int** indices, int* count,
                                           const float** parameters) const {
  QOR3DEdgeGP::GetReadOnly(face1, face2, positions, indices, count);
  *parameters = _parameters;
}
// Succeeds even when no parameters are held, so callers must test the pointer and not just the
// result.
HRESULT QOR3DEdgeGPWithCrvParams::GetCrvParamsReadOnly(const float** parameters) const {
  *parameters = _parameters;
  return S_OK;
}
HRESULT QOR3DEdgeGPWithCrvParams::GetTangentsReadOnly(const float** tangents) const {
  *tangents = _tangents;
  return S_OK;
}

HRESULT QOR3DEdgeGPWithCrvParams::SetTangents(float* tangents, int copy) {
  if (copy) return SetTangents(static_cast<const float*>(tangents));
  // Handing back the array already held changes nothing; freeing it would leave a dead pointer.
  // Null is accepted here and removes the tangents, while the copying form refuses it.
  if (tangents != _tangents) std::free(std::exchange(_tangents, tangents));
  return S_OK;
}

HRESULT QOR3DEdgeGPWithCrvParams::SetTangents(const float* tangents) {
  if (!tangents || GetSize() == 0) return E_FAIL;
  // Copies before the old array is freed, so the source may be that very array, and a failed
  // allocation leaves the former tangents in place.
  float* const copy = QORVizCopyFloats(tangents, 3 * size_t(GetSize()));
  if (!copy) return E_OUTOFMEMORY;
  std::free(std::exchange(_tangents, copy));
  return S_OK;
}

// This class writes its own tag and tells the base to write none. After the base part come a flag
// and, if set, the count and the tangents; the curve parameters are not written.
void QOR3DEdgeGPWithCrvParams::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(EdgeWithCrvParamsTag);
  QOR3DEdgeGP::Stream(streamer, 0);
  streamer.WriteBoolean(_tangents != nullptr);
  if (!_tangents) return;
  streamer.WriteUInt(GetSize());
  streamer.WriteFloat(_tangents, 3 * GetSize());
}

void QOR3DEdgeGPWithCrvParams::UnStream(QORStreamer& streamer) {
  QOR3DEdgeGP::UnStream(streamer);
  if (!streamer.ReadBoolean()) return;
  unsigned count;
  streamer.ReadUInt(count);
  // Each tangent takes three floats, so the count is checked against 12 bytes apiece before
  // allocation.
  if (!streamer.CheckCount(count, 3 * sizeof(float))) return;
  float* const tangents = count ? static_cast<float*>(std::malloc(3 * sizeof(float) * count)) : nullptr;
  if (!tangents) return;
  streamer.ReadFloat(tangents, static_cast<int>(3 * count));
  // Without the indices nobody knows what they belong to.
  const bool fits = count == static_cast<unsigned>(GetSize());
  // A differing count is an error only when the edge has indices. If the base read none, the
  // tangents are still consumed, to keep the stream position right, and then dropped.
  if (!fits && GetSize() != 0) streamer.SetCorrupted();
  // On a match the new array moves in and the former one is freed; otherwise the array just read
  // is freed.
  std::free(fits ? std::exchange(_tangents, tangents) : tangents);
}

QOR3DEdgeGPHighCurvatureStep::QOR3DEdgeGPHighCurvatureStep(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2,
                                                           const int* indices, int count)
    : QOR3DEdgeGP(face1, face2, indices, count) {}

QOR3DEdgeGPHighCurvatureStep::~QOR3DEdgeGPHighCurvatureStep() = default;

const char* QOR3DEdgeGPHighCurvatureStep::VizIsA() const {
  return "QOR3DEdgeGPHighCurvatureStep";
}

void QOR3DEdgeGPHighCurvatureStep::Stream(QORStreamer& streamer, int writeTag) {
  // Before this version the step goes out as an ordinary edge with the base's tag. Either way one
  // tag at most is written, since the base is asked for its own only when none was written here.
  const bool ownTag = writeTag && streamer.GetCurrentVersion() >= HighCurvatureStepVersion;
  if (ownTag) streamer.WriteUChar(HighCurvatureStepTag);
  QOR3DEdgeGP::Stream(streamer, writeTag && !ownTag);
}
