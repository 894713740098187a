/*
 * Keeps an ordered list of primitives and one vertex buffer, holding a reference for each entry
 * and for the buffer. References are taken in Insert and SetVertexBuffer and given back in Erase,
 * SetVertexBuffer and Clear; the other methods go through these. The free functions reach the
 * cache through the ring that a rep has for the context Other.
 */
#include "composites/QORCompVizPrimitiveCache.h"

#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGRingsOfReps.h"
#include "mesh/QORVizPrimitive.h"
#include "mesh/QORVizVertexBuffer.h"

QORCompVizPrimitiveCacheDefaultImpl::~QORCompVizPrimitiveCacheDefaultImpl() {
  // The members are raw pointers and release nothing by themselves.
  QORCompVizPrimitiveCacheDefaultImpl::Clear();
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::Reserve(const size_t& count) {
  _primitives.reserve(count);
  return S_OK;
}

QORVizPrimitive* QORCompVizPrimitiveCacheDefaultImpl::GetVizPrimitive(const size_t& i) const {
  return i < _primitives.size() ? _primitives[i] : nullptr;
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::Find(QORVizPrimitive*& primitive, size_t& i) const {
  if (!primitive) return E_FAIL;
  // A miss yields the end, so with three entries `i` becomes 3 and the range check fails.
  i = std::ranges::find(_primitives, primitive) - _primitives.begin();
  return i < _primitives.size() ? S_OK : E_FAIL;
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::PushBack(QORVizPrimitive* primitive) {
  return Insert(_primitives.size(), primitive);
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::Insert(const size_t& i, QORVizPrimitive* primitive) {
  if (!primitive || i > _primitives.size()) return E_FAIL;
  // Before AddRef: if the vector can't grow and throws, no reference is left over.
  _primitives.insert(_primitives.begin() + i, primitive);
  primitive->AddRef();
  return S_OK;
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::Erase(QORVizPrimitive* primitive) {
  size_t i;
  return SUCCEEDED(Find(primitive, i)) ? Erase(i) : E_FAIL;
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::Erase(const size_t& i) {
  QORVizPrimitive* const primitive = GetVizPrimitive(i);
  if (!primitive) return E_FAIL;
  // Out of the list before Release, which may destroy the primitive.
  _primitives.erase(_primitives.begin() + i);
  primitive->Release();
  return S_OK;
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::SetVertexBuffer(QORVizVertexBuffer* buffer) {
  if (!buffer) return E_FAIL;
  // Taken before the old one is released: if the same buffer is set again, its last reference
  // could otherwise go.
  buffer->AddRef();
  if (_vertexBuffer) _vertexBuffer->Release();
  _vertexBuffer = buffer;
  return S_OK;
}

HRESULT QORCompVizPrimitiveCacheDefaultImpl::Clear() {
  // The exchange empties the list before the first Release, so a second Clear releases nothing
  // twice.
  for (QORVizPrimitive* const primitive : std::exchange(_primitives, {})) primitive->Release();
  if (QORVizVertexBuffer* const buffer = std::exchange(_vertexBuffer, nullptr)) buffer->Release();
  return S_OK;
}

HRESULT GetVizPrimitiveCacheFromRep(QORRep* rep, QORCompositeTPtr<QORCompVizPrimitiveCache>& cache,
                                    bool create) {
  return QORSGGetFromRep<QORSGCompositeRingDefaultImpl, QORCompVizPrimitiveCacheDefaultImpl>(
      rep, QORSGContext::Other, cache, create);
}

HRESULT RemoveVizPrimitiveCacheFromRep(QORRep* rep) {
  if (!rep) return E_INVALIDARG;
  const QORSGCompositeRing::Ptr ring = QORSGGetRingOfRep(*rep, QORSGContext::Other);
  if (!ring) return E_FAIL;
  const auto cache = ring->GetViewFromTag(QORCompVizPrimitiveCache::Trait().GetTraitTag());
  // A ring without a cache counts as success, a rep without a ring as failure.
  return cache ? QORSGRemoveFromRingOfRep(*ring, cache) : S_OK;
}
