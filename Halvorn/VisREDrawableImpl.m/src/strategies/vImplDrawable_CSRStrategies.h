#pragma once

#include "drawinfo/vIDrawInfoStream.h"

// Fill the streams of bodies and tubes from the rep that their lazy-loading data names, through the strategy
// that laid them out. The semantic of that data is one of kTriangle for faces, kEdge, kLine and kPoint.

class QOR_EXPORT vImplDrawable_CSRIndexStrategy final : public vIDrawInfoDataStrategy {
 public:
  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) override;
};

// Points go where their ranges say, counted from the destination and not from the start.
class QOR_EXPORT vImplDrawable_CSRVertexStrategy final : public vIDrawInfoDataStrategy {
 public:
  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) override;
};
