/*
 * Supplies the default answers of a primitive and the reference counting that derived classes
 * share. A derived class hands its one-byte count to Count and Uncount, which change it without a
 * lock while it is below 255. At 255 the byte stays put and QORVizGarbageCollector keeps the
 * number, under one mutex for all primitives. The functions at the end choose the width of indices
 * from a stream.
 */
#include "mesh/QORVizPrimitive.h"

#include <atomic>
#include <mutex>

#include "System/QORMutex.h"
#include "adapters/VisSGAdapter.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizAllocator.h"
#include "base/QORVizGarbageCollector.h"
#include "base/QORVizMetaClass.h"
#include "stream/QORStreamer.h"

QORVizPrimitive::~QORVizPrimitive() = default;

// Being noexcept, it may answer null: the new expression then gives null and runs no constructor.
void* QORVizPrimitive::operator new(size_t size) noexcept {
  return QORVizAllocator::PermanentAllocate(size);
}
void QORVizPrimitive::operator delete(void* primitive) {
  QORVizAllocator::PermanentDeallocate(primitive);
}

int QORVizPrimitive::IsAKindOf(const QORVizMetaClassList& kinds) const {
  return MetaClass().IsAKindOf(kinds);
}
int QORVizPrimitive::IsAKindOf(const QORVizMetaClass& kind) const {
  return MetaClass().IsAKindOf(kind);
}
const QORVizMetaClass& QORVizPrimitive::MetaClass() const {
  return QORVizMetaPrimitive;
}
const char* QORVizPrimitive::VizIsA() const {
  return "QORVizPrimitive";
}

void QORVizPrimitive::Draw(QORRender& render, QOR3DViewpoint*, QOR3DViewport*) {
  Draw(render);
}
int QORVizPrimitive::DetailCulling(QORRender*) {
  return 1;
}
void QORVizPrimitive::Stream(QORStreamer&, int) {}
void QORVizPrimitive::UnStream(QORStreamer&) {}
void QORVizPrimitive::Empty() {}
void QORVizPrimitive::ResetDLs() {}
void QORVizPrimitive::SetAllocMode(unsigned) {}
unsigned QORVizPrimitive::GetAllocMode() {
  return 1;
}
unsigned QORVizPrimitive::GetId() {
  return 0;
}
// 0 means that there is no record, so QORVizPrimitiveSet::Stream writes an empty primitive
// instead.
unsigned char QORVizPrimitive::GetStreamId() const {
  return 0;
}
QORUVGeometry* QORVizPrimitive::GetGeometry() {
  return nullptr;
}
unsigned QORVizPrimitive::AddRef() {
  return 0;
}
unsigned QORVizPrimitive::Release() {
  return 0;
}
unsigned QORVizPrimitive::GetRefCount() {
  return 0;
}
unsigned QORVizPrimitive::GetSizeInBytes(int mode) {
  return mode ? sizeof(QORVizPrimitive) : 0;
}
HRESULT QORVizPrimitive::QueryInterface(const GUID&, void**) {
  return E_FAIL;
}

HRESULT QORVizPrimitive::AnswerInterface(void** out) {
  if (!out) return E_INVALIDARG;
  *out = VisSGInterfaceOf(this);
  AddRef();
  return S_OK;
}

void QORVizPrimitive::Destroy() {
  if (!QORVisualizationScheduler::DestroyVizPrimitive(this)) delete this;
}

namespace {

constexpr unsigned FullCount = 255;
constinit QORMutex fullCountsMutex;  // held where a byte gets full, is full, or was

}  // namespace

unsigned QORVizPrimitive::Count(uint8_t& field) const {
  const std::atomic_ref count(field);
  // Without the lock the byte rises to 254 at most. A failed exchange reloads old, so the limit is
  // tested again before each try.
  for (uint8_t old = count; old < FullCount - 1;)
    if (count.compare_exchange_weak(old, old + 1)) return old + 1;
  const std::lock_guard lock(fullCountsMutex);
  // Another thread may have filled the byte before this one got the lock, so it is read again.
  if (count == FullCount) return QORVizGarbageCollector::GetInstance()->AddRef(this);
  // From 254 this gives 255 and the collector takes over with that number. If another thread has
  // meanwhile counted down to 253, it gives 254 and nothing is inserted.
  const unsigned now = ++count;
  if (now == FullCount) QORVizGarbageCollector::GetInstance()->Insert(this, FullCount);
  return now;
}

unsigned QORVizPrimitive::Uncount(uint8_t& field) const {
  const std::atomic_ref count(field);
  for (uint8_t old = count; old != FullCount;)
    if (count.compare_exchange_weak(old, old - 1)) return old - 1;
  const std::lock_guard lock(fullCountsMutex);
  if (count == FullCount) {
    QORVizGarbageCollector& collector = *QORVizGarbageCollector::GetInstance();
    const unsigned left = collector.Release(this);
    // From 256 the collector goes to 255 and the byte stays full. From 255 it goes to 254: the
    // entry is removed and the byte, lowered below from 255 to 254, is the count again.
    if (left >= FullCount) return left;
    collector.Remove(this);
  }
  return --count;
}

unsigned QORVizPrimitive::GetCount(uint8_t field) const {
  if (field != FullCount) return field;
  const std::lock_guard lock(fullCountsMutex);
  return QORVizGarbageCollector::GetInstance()->GetRefCount(this);
}

namespace {

unsigned IndexTypeFor(const QORStreamer& streamer, int64_t indexCount) {
  constexpr int NarrowIndicesVersion = 1000501;
  if (!streamer.LightSceneGraph() || streamer.GetCurrentVersion() < NarrowIndicesVersion || indexCount <= 0) {
    return 2;
  }
  // The limits are counts, one above the largest index: 256 still fits 8 bits, 257 needs 16.
  return indexCount <= 0x100 ? 0 : indexCount <= 0x10000 ? 1 : 2;
}

}  // namespace

unsigned QORVizPrimitive::ComputePackedUnStreamIndexType(QORStreamer& streamer) {
  return IndexTypeFor(streamer, streamer.GetNumberOfVertices());
}
unsigned QORVizPrimitive::ComputeUnStreamIndexType(QORStreamer& streamer) {
  // Offsets count three floats a vertex: 85 vertices give 255 and 8 bits, 86 give 258 and 16 bits.
  // The product is taken in 64 bits so that it can't overflow.
  return IndexTypeFor(streamer, int64_t{3} * streamer.GetNumberOfVertices());
}
