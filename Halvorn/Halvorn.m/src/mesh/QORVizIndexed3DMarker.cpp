/*
 * Implements a marker that keeps a vertex number and a symbol instead of a position. Culling looks
 * the position up in the buffer that is current in the render at that moment. The marker counts
 * its own references and destroys itself when the last one is released.
 */
#include "mesh/QORVizIndexed3DMarker.h"

#include "base/QORVizMetaClass.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/VizMarkerAdapter.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORVizIndexed3DMarker::QORVizIndexed3DMarker() = default;
QORVizIndexed3DMarker::QORVizIndexed3DMarker(unsigned index, QORSymbolType symbol)
    : _index(index & 0xFFFFFF), _symbol(symbol) {}
// The reference count is not copied: the new marker starts with 1.
QORVizIndexed3DMarker::QORVizIndexed3DMarker(const QORVizIndexed3DMarker& source)
    : QORVizPrimitive(source), _index(source._index), _symbol(source._symbol) {}
QORVizIndexed3DMarker::~QORVizIndexed3DMarker() = default;

// Leaves the reference count alone, since the holders of this marker stay the same.
QORVizIndexed3DMarker& QORVizIndexed3DMarker::operator=(const QORVizIndexed3DMarker& source) {
  _index = source._index;
  _symbol = source._symbol;
  return *this;
}

// Makes room for the adapter around the marker, not just for the marker. Being noexcept, it may
// answer null, and then new skips the constructor and gives null, in Duplicate too.
void* QORVizIndexed3DMarker::operator new(size_t size) noexcept {
  return VisSGAllocate<VizMarkerAdapter<QORVizIndexed3DMarker>>(size);
}
void QORVizIndexed3DMarker::operator delete(void* marker) {
  VisSGFree(marker);
}

const QORVizMetaClass& QORVizIndexed3DMarker::MetaClass() const {
  return QORVizMetaPoint;
}
const char* QORVizIndexed3DMarker::VizIsA() const {
  return "QORVizIndexed3DMarker";
}
QORVizPrimitive* QORVizIndexed3DMarker::Duplicate() {
  return new QORVizIndexed3DMarker(*this);
}
IVisSGObject* QORVizIndexed3DMarker::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSG3DPoint* QORVizIndexed3DMarker::GetIVisSG3DPoint() const {
  return static_cast<IVisSG3DPoint*>(GetInterface());
}
HRESULT QORVizIndexed3DMarker::QueryInterface(const GUID& iid, void** out) {
  const bool known = iid == IID_IVisSG3DPoint || iid == IID_IVisSG3DPrimitive || iid == IID_IVisSGPrimitive;
  return known ? AnswerInterface(out) : QORVizPrimitive::QueryInterface(iid, out);
}

unsigned QORVizIndexed3DMarker::AddRef() {
  return Count(_refCount);
}
unsigned QORVizIndexed3DMarker::Release() {
  const unsigned count = Uncount(_refCount);
  // The count is in a local variable because the marker must not be read after this.
  if (count == 0) Destroy();
  return count;
}
unsigned QORVizIndexed3DMarker::GetRefCount() {
  return GetCount(_refCount);
}

void QORVizIndexed3DMarker::Draw(QORRender& render) {
  render.DrawQORVizIndexed3DMarker(this);
}

int QORVizIndexed3DMarker::DetailCulling(QORRender* render) {
  const QORVizVertexBuffer* const buffer = render ? render->GetCurrentVertexBuffer() : nullptr;
  const float* const vertices = buffer ? buffer->GetVerticesReadOnly() : nullptr;
  unsigned index;
  QORSymbolType symbol;
  Get(index, &symbol);
  // An index beyond the buffer counts as not visible. Vertex 4 starts at float 12.
  return vertices && index < buffer->GetNumberOfVertices() &&
         QORViz3DMarker::IsInReach(render, vertices + size_t{3} * index, 1);
}

void QORVizIndexed3DMarker::Stream(QORStreamer& streamer, int withId) {
  // UnStream does not read this byte; whoever reads the stream must have taken it before.
  if (withId) streamer.WriteUChar(StreamId);
  streamer.WriteInt(_symbol);
  streamer.WriteLong(_index);
}

void QORVizIndexed3DMarker::UnStream(QORStreamer& streamer) {
  int symbol;
  unsigned index;
  streamer.ReadInt(symbol);
  streamer.ReadULong(index);
  _symbol = static_cast<QORSymbolType>(symbol);
  SetIndex(index);
}

void QORVizIndexed3DMarker::Get(unsigned& index, QORSymbolType* symbol) const {
  index = _index;
  if (symbol) *symbol = _symbol;
}
