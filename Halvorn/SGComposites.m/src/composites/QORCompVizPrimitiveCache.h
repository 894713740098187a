#pragma once

#include "composites/QORSGCompositeHost.h"

class QORVizPrimitive;
class QORVizVertexBuffer;

// Primitives that were worked out for a rep, with the vertices they share. The composite keeps references.
// Null and positions outside the cache are answered with E_FAIL.
class QOR_EXPORT QORCompVizPrimitiveCache : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"9869688D-38AE-411D-87A9-3B31122A9F62", 21, QORTraitRawInfo::Single};
  }

  virtual size_t Size() const = 0;
  virtual HRESULT Reserve(const size_t& count) = 0;
  virtual QORVizPrimitive* GetVizPrimitive(const size_t& i) const = 0;
  virtual HRESULT Find(QORVizPrimitive*& primitive, size_t& i) const = 0;
  virtual HRESULT PushBack(QORVizPrimitive* primitive) = 0;
  virtual HRESULT Insert(const size_t& i, QORVizPrimitive* primitive) = 0;
  virtual HRESULT Erase(QORVizPrimitive* primitive) = 0;
  virtual HRESULT Erase(const size_t& i) = 0;
  virtual QORVizVertexBuffer* GetVertexBuffer() const = 0;
  virtual HRESULT SetVertexBuffer(QORVizVertexBuffer* buffer) = 0;
  virtual HRESULT Clear() = 0;
};

class QOR_EXPORT QORCompVizPrimitiveCacheDefaultImpl
    : public QORSGCompositeHost1NoListeners<QORCompVizPrimitiveCache, QORSGComposite> {
 public:
  size_t Size() const override { return _primitives.size(); }
  HRESULT Reserve(const size_t& count) override;
  QORVizPrimitive* GetVizPrimitive(const size_t& i) const override;
  HRESULT Find(QORVizPrimitive*& primitive, size_t& i) const override;
  HRESULT PushBack(QORVizPrimitive* primitive) override;
  HRESULT Insert(const size_t& i, QORVizPrimitive* primitive) override;
  HRESULT Erase(QORVizPrimitive* primitive) override;
  HRESULT Erase(const size_t& i) override;
  QORVizVertexBuffer* GetVertexBuffer() const override { return _vertexBuffer; }
  HRESULT SetVertexBuffer(QORVizVertexBuffer* buffer) override;
  HRESULT Clear() override;

 protected:
  ~QORCompVizPrimitiveCacheDefaultImpl() override;

 private:
  QORVizVertexBuffer* _vertexBuffer = nullptr;
  std::vector<QORVizPrimitive*> _primitives;
};

// The cache of a rep. Without `create`, E_FAIL means that the rep has no ring for one, and `cache` is null
// when the ring has none.
QOR_EXPORT HRESULT GetVizPrimitiveCacheFromRep(QORRep* rep, QORCompositeTPtr<QORCompVizPrimitiveCache>& cache,
                                               bool create);
QOR_EXPORT HRESULT RemoveVizPrimitiveCacheFromRep(QORRep* rep);
