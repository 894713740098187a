#pragma once

#include <new>

#include "drawinfo/vIDrawInfoStream.h"

// Fill the streams of bodies and tubes from the rep that their lazy-loading data names, through the strategy
// that laid them out. The semantic of that data is one of kTriangle for faces, kEdge, kLine and kPoint. All
// streams share the two, which therefore outlive being deleted.

class QOR_EXPORT vImplDrawable_CSRIndexStrategy final : public vIDrawInfoDataStrategy {
 public:
  static vImplDrawable_CSRIndexStrategy* Get();
  void operator delete(vImplDrawable_CSRIndexStrategy*, std::destroying_delete_t) {}

  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) override;

 private:
  vImplDrawable_CSRIndexStrategy() = default;
};

// Points go where their ranges say, counted from the destination and not from the start.
class QOR_EXPORT vImplDrawable_CSRVertexStrategy final : public vIDrawInfoDataStrategy {
 public:
  static vImplDrawable_CSRVertexStrategy* Get();
  void operator delete(vImplDrawable_CSRVertexStrategy*, std::destroying_delete_t) {}

  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) override;
  const QORVizVertexBuffer* FindVertices(const vIDrawInfoStream& stream) const override;

 private:
  vImplDrawable_CSRVertexStrategy() = default;
};
