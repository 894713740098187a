/*
 * Keeps the index list of an edge, in the object itself or in an allocated array, as vertex
 * numbers (packed) or as float offsets, which are three times as large. Copies and conversions go
 * through SetIndices, which replaces the whole list, so pointers handed out earlier are no longer
 * valid. Readers use GetIndicesPointer, which hides where the list lies. Stream writes vertex
 * numbers whatever the form, and UnStream chooses the form by the streamer.
 */
#include "mesh/QORViz3DEdge.h"

#include <utility>

#include "adapters/VisSGAdapter.h"
#include "base/QORVizAllocator.h"
#include "base/QORVizMetaClass.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBuffer.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

namespace {

constexpr char StreamId = 2;
constexpr int SeamVersion = 210021300;

// Four 8-bit or two 16-bit indices fill the 4 bytes of the union's small arrays; 32-bit ones never
// go inline.
bool FitsInline(unsigned count, unsigned indexType) {
  return (indexType == 0 && count <= 4) || (indexType == 1 && count <= 2);
}

}  // namespace

QORViz3DEdge::QORViz3DEdge() = default;

QORViz3DEdge::QORViz3DEdge(const QORViz3DEdge& source) : QORVizPrimitive(source) {
  _state.packed = source._state.packed;
  _state.twoFaceMode = source._state.twoFaceMode;
  SetIndices(source.GetIndicesPointer(), source.GetIndexType(), source._count, source.GetIndexType());
}

QORViz3DEdge::QORViz3DEdge(const void* indices, unsigned count, unsigned indexType, unsigned char packed,
                           unsigned copy, unsigned char allowInline, unsigned char) {
  _state.packed = packed != 0;
  TakeIndices(indices, std::min(indexType, 2u), count, std::min(indexType, 2u), copy, allowInline);
}

QORViz3DEdge::QORViz3DEdge(const unsigned* indices, unsigned count, unsigned indexType, unsigned copy) {
  TakeIndices(indices, 2, count, std::min(indexType, 2u), copy, true);
}

// Meant for a fresh object: the last branch stores the pointer without freeing an earlier list and
// relies on isInline being 0. An array that is taken over but must be converted, or fits inline,
// is freed here once its values are copied.
void QORViz3DEdge::TakeIndices(const void* source, unsigned sourceType, unsigned count, unsigned indexType,
                               bool copy, bool allowInline) {
  if (copy || sourceType != indexType || (allowInline && FitsInline(count, indexType))) {
    SetIndices(source, sourceType, source ? count : 0, indexType);
    if (!copy) std::free(const_cast<void*>(source));
  } else {
    _state.indexType = indexType;
    _indices.array = const_cast<void*>(source);
    _count = source ? count : 0;
  }
}

QORViz3DEdge::~QORViz3DEdge() {
  FreeIndices();
}

void* QORViz3DEdge::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DPolyline, QORVizPrimitive>>(size);
}
void QORViz3DEdge::operator delete(void* edge) {
  VisSGFree(edge);
}

const QORVizMetaClass& QORViz3DEdge::MetaClass() const {
  return QORVizMetaEdge;
}
const char* QORViz3DEdge::VizIsA() const {
  return "QORViz3DEdge";
}
QORVizPrimitive* QORViz3DEdge::Duplicate() {
  return new QORViz3DEdge(*this);
}
unsigned char QORViz3DEdge::GetStreamId() const {
  return StreamId;
}
IVisSGObject* QORViz3DEdge::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSG3DPolyline* QORViz3DEdge::GetIVisSG3DPolyline() const {
  return static_cast<IVisSG3DPolyline*>(GetInterface());
}
HRESULT QORViz3DEdge::QueryInterface(const GUID& iid, void** out) {
  const bool known = iid == IID_IVisSG3DPolyline || iid == IID_IVisSG3DCurve ||
                     iid == IID_IVisSG3DPrimitive || iid == IID_IVisSGPrimitive;
  return known ? AnswerInterface(out) : QORVizPrimitive::QueryInterface(iid, out);
}

unsigned QORViz3DEdge::AddRef() {
  return Count(_state.references);
}
unsigned QORViz3DEdge::Release() {
  const unsigned count = Uncount(_state.references);
  if (count == 0) Destroy();
  return count;
}
unsigned QORViz3DEdge::GetRefCount() {
  return GetCount(_state.references);
}

// Mode 3 counts the object alone, mode 1 the object and its indices, other modes the indices: ten
// 16-bit ones give 20 bytes.
unsigned QORViz3DEdge::GetSizeInBytes(int mode) {
  if (mode == 3) return sizeof(QORViz3DEdge);
  return _count * QORVizIndices::Width(_state.indexType) + (mode == 1 ? sizeof(QORViz3DEdge) : 0);
}

void QORViz3DEdge::Draw(QORRender& render) {
  if (!_state.seam) render.DrawQORViz3DEdge(this);
}

// 1 keeps the edge. Points are tried first, and the first drawable one ends the search; the
// polyline test then catches segments that cross the box with no point in it.
int QORViz3DEdge::DetailCulling(QORRender* render) {
  if (_state.seam) return 1;
  const QORVizVertexBuffer* buffer = GetVertexBuffer();
  if (!buffer && render) buffer = render->GetCurrentVertexBuffer();
  const float* const vertices = buffer ? buffer->GetVerticesReadOnly() : nullptr;
  if (!render || !vertices) return 0;
  // Only these look at single points.
  if (!render->GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())) return 1;
  QORRepRender& test = static_cast<QORRepRender&>(*render);
  const unsigned stride = _state.packed ? 3 : 1;
  // With 10 vertices there are 30 floats: vertex number 9 or float offset 27 needs floats 27 to 29
  // and passes, while anything larger would be read past the array.
  if (size_t{stride} * GetMaxIndex() + 3 > 3 * size_t{buffer->GetNumberOfVertices()}) return 0;
  for (unsigned i = 0; i < _count; ++i) {
    const float* const p =
        vertices + size_t{stride} * QORVizIndices::Get(GetIndicesPointer(), _state.indexType, i);
    if (test.IsDrawable(p[0], p[1], p[2])) return 1;
  }
  constexpr int ClosingSegment = 1;  // an edge has none
  return test.CheckPolylineVersusBox(vertices, static_cast<int>(_count), ClosingSegment, GetIndicesPointer(),
                                     static_cast<int>(_state.indexType), static_cast<int>(stride), nullptr,
                                     BoxTolerance) != 0;
}

void QORViz3DEdge::Empty() {
  FreeIndices();
  ResetDLs();
}

void QORViz3DEdge::FreeIndices() {
  // Inline indices share their bytes with the pointer, so they must not reach the allocator.
  if (!_state.isInline) QORVizAllocator::PermanentDeallocate(_indices.array);
  _indices.array = nullptr;
  _state.isInline = 0;
  _count = 0;
}

// The new list is complete before the old one goes, so the source may be the edge's own indices,
// as in ConvertIndicesTo, and a failed allocation leaves the edge unchanged. Without a source the
// caller has to fill the room, as after Allocate.
void QORViz3DEdge::SetIndices(const void* source, unsigned sourceType, unsigned count, unsigned indexType) {
  Indices indices;
  const bool isInline = count != 0 && FitsInline(count, indexType);
  if (count && !isInline) {
    indices.array = QORVizAllocator::PermanentAllocate(size_t{count} * QORVizIndices::Width(indexType));
    if (!indices.array) throw std::bad_alloc();
  }
  if (source) {
    QORVizIndices::Convert(source, sourceType, isInline ? &indices : indices.array, indexType, count);
  }
  FreeIndices();
  _indices = indices;
  _count = count;
  _state.isInline = isInline;
  _state.indexType = indexType;
}

void QORViz3DEdge::GetReadOnly(const void*& indices, unsigned& count, unsigned& indexType, int unpack) const {
  // Unpacking may move the list to a wider array, so it comes before the pointer is read.
  if (unpack && _state.packed) const_cast<QORViz3DEdge*>(this)->Unpack();
  indices = GetIndicesPointer();
  count = _count;
  indexType = _state.indexType;
}

unsigned QORViz3DEdge::Allocate(unsigned count, void*& indices, void*& extra, unsigned indexType,
                                unsigned char packed) {
  extra = nullptr;
  return Allocate(count, indices, indexType, packed);
}

unsigned QORViz3DEdge::Allocate(unsigned count, void*& indices, unsigned indexType, unsigned char packed) {
  SetIndices(nullptr, 0, count, std::min(indexType, 2u));
  _state.packed = packed != 0;
  indices = GetIndicesPointer();
  // A list inside the object costs no allocation, hence 0, though indices points to usable room.
  return _state.isInline ? 0 : count * QORVizIndices::Width(GetIndexType());
}

// Failure leaves the edge without indices. The packed flag is kept, so the new indices must be in
// the same form as the old.
HRESULT QORViz3DEdge::ChangeIndices(const void* indices, unsigned count, unsigned indexType) {
  if (!indices || count == 0) {
    FreeIndices();
    return E_FAIL;
  }
  const unsigned type = std::min(indexType, 2u);
  SetIndices(indices, type, count, type);
  return S_OK;
}

unsigned QORViz3DEdge::GetMaxIndex() const {
  return QORVizIndices::Max(GetIndicesPointer(), _state.indexType, _count);
}

HRESULT QORViz3DEdge::ConvertIndicesTo(unsigned indexType, int checkRange) {
  if (indexType == GetIndexType()) return S_OK;
  if (indexType > 2) return E_FAIL;
  // The test is on stored values: a largest one of 300 can't go to 8 bits. Without checkRange the
  // caller answers for the fit.
  if (checkRange && QORVizIndices::NarrowestType(GetMaxIndex()) > indexType) return E_FAIL;
  SetIndices(GetIndicesPointer(), GetIndexType(), _count, indexType);
  return S_OK;
}

unsigned QORViz3DEdge::CompressIndices() {
  ConvertIndicesTo(QORVizIndices::NarrowestType(GetMaxIndex()), 0);
  return _state.indexType;
}

void QORViz3DEdge::Unpack() {
  if (!_state.packed) return;
  // Tripling can outgrow the width: vertex 100 fits in 8 bits, its offset 300 doesn't, so the list
  // is widened before it is multiplied in place.
  const unsigned type = QORVizIndices::NarrowestType(3 * GetMaxIndex());
  if (type > _state.indexType) ConvertIndicesTo(type, 0);
  QORVizIndices::Multiply(GetIndicesPointer(), _state.indexType, _count, 3);
  _state.packed = 0;
}

HRESULT QORViz3DEdge::ComputeTangents(QORUVCompressedTangent*&, unsigned short*&, unsigned&) {
  return E_NOTIMPL;
}
HRESULT QORViz3DEdge::ComputeTangents(float*& tangents, unsigned& count, unsigned& dimension,
                                      QORVizVertexBuffer*, int, QORViz3DFace*) {
  tangents = nullptr;
  count = dimension = 0;
  return E_NOTIMPL;
}
QORVizVertexBuffer* QORViz3DEdge::GetVertexBuffer() const {
  return nullptr;
}
HRESULT QORViz3DEdge::GetAdjacentFaces(QORViz3DFace*&, QORViz3DFace*&) {
  return E_NOTIMPL;
}

void QORViz3DEdge::Swap(QORViz3DEdge* other) {
  if (!other) return;
  // References are held to the object, not to its indices, so each object keeps its own count.
  const unsigned references = _state.references, otherReferences = other->_state.references;
  std::swap(_state, other->_state);
  std::swap(_count, other->_count);
  std::swap(_indices, other->_indices);
  _state.references = references;
  other->_state.references = otherReferences;
}

void QORViz3DEdge::Stream(QORStreamer& streamer, int withId) {
  if (withId) streamer.WriteChar(StreamId);
  streamer.WriteUInt(_count);
  // Offset 21 of an unpacked list is written as vertex 7, so the stream doesn't depend on the
  // form.
  const unsigned floats = _state.packed ? 1 : 3;
  QORVizIndices::Visit(GetIndicesPointer(), _state.indexType, [&](auto* list) {
    streamer.PackVertices(_count, [=](unsigned i) { return list[i] / floats; });
  });
  // UnStream tests the same version; the two must stay alike, or what follows in the stream is
  // misread.
  if (streamer.GetCurrentVersion() >= SeamVersion) streamer.WriteBoolean(_state.seam);
}

void QORViz3DEdge::UnStream(QORStreamer& streamer) {
  unsigned count;
  streamer.ReadUInt(count);
  if (!streamer.CheckCount(count, 1)) return Empty();
  if (count != 0) {
    const bool packed = streamer.LightSceneGraph();
    // Freed first, since SetIndices would otherwise hold the old and the new array at once.
    FreeIndices();
    void* indices;
    Allocate(count, indices, packed ? ComputePackedUnStreamIndexType(streamer) : 2, packed);
    // Vertex 7 stays 7 when packed and becomes offset 21 otherwise; the 32-bit type asked for
    // above leaves room for the larger values.
    const int factor = packed ? 1 : 3;
    switch (_state.indexType) {
      case 0:
        streamer.unpackc(static_cast<unsigned char*>(indices), count, factor);
        break;
      case 1:
        streamer.unpackc(static_cast<unsigned short*>(indices), count, factor);
        break;
      default:
        streamer.unpackc(static_cast<int*>(indices), count, factor);
    }
  }
  if (streamer.GetCurrentVersion() >= SeamVersion) _state.seam = streamer.ReadBoolean() != 0;
  // A single point is no edge.
  if (count == 1) FreeIndices();
}
