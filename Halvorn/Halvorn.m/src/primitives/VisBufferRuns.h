#pragma once

#include <cstring>
#include <vector>

#include "Engine/VisCore.h"
#include "System/QORHolder.h"

// What the raw buffers of a primitive hold, read where it lies. Reading fails unless all of it lies in
// memory.

// So many elements, each a stride behind the one before.
struct VisBufferRun {
  QORHolder<VisRawBuffer> buffer;
  const uint8_t* bytes = nullptr;
  unsigned count = 0;
  unsigned stride = 0;

  // Takes over the reference. A stride of 0 is tightly packed.
  bool Find(VisRawBuffer* held, unsigned offset, size_t elementSize) {
    buffer.reset(held);
    if (stride == 0) stride = static_cast<unsigned>(elementSize);
    const size_t size = buffer->GetSizeInBytes(), end = offset + (count - size_t{1}) * stride + elementSize;
    void* start = nullptr;
    if (count == 0 || end > size || FAILED(buffer->GetDataPointer(offset, start))) return false;
    bytes = static_cast<const uint8_t*>(start);
    return bytes != nullptr;
  }
  // A value of an element, which may lie anywhere.
  template <class T>
  T Get(unsigned element, unsigned value = 0) const {
    T result;
    std::memcpy(&result, bytes + size_t{element} * stride + value * sizeof(T), sizeof(T));
    return result;
  }
};

// A component that each vertex has a value of.
struct VisComponentRun : VisBufferRun {
  unsigned dimension = 0;  // scalars a vertex
  int kind = 0;            // of these, such as VisDataType_Float

  bool Read(VisVerticesDescription& vertices, _VisVertexComponent component) {
    VisRawBuffer* held = nullptr;
    unsigned multiplicity, offset;
    _VisDataType type;
    _VisVerticesDescriptionCardinality cardinality;
    if (FAILED(vertices.GetComponentByName(component, held, count, multiplicity, type, offset, cardinality,
                                           stride)))
      return false;
    kind = VisDataTypeScalarKind(type);
    dimension = static_cast<unsigned>(VisDataTypeComponentCount(type)) * multiplicity;
    return Find(held, offset, size_t(VisDataTypeSizeInBytes(type)) * multiplicity) &&
           cardinality == VisVerticesDescriptionCardinality_PerVertex;
  }
};

// The first three floats of a component, vertex by vertex. False where there are none.
inline bool VisCopyVectors(VisVerticesDescription& vertices, _VisVertexComponent component,
                           std::vector<float>& out) {
  VisComponentRun run;
  if (!run.Read(vertices, component) || run.kind != VisDataType_Float || run.dimension < 3) return false;
  out.resize(size_t{3} * run.count);
  for (unsigned i = 0; i < run.count; ++i)
    std::memcpy(&out[size_t{3} * i], run.bytes + size_t{i} * run.stride, 3 * sizeof(float));
  return true;
}

// Calls `f` with the number, the indices and the draw type of each index set of a primitive, until it answers
// false, as the whole does then. A set without indices comes as null.
bool VisForEachIndexSet(const auto& primitive, auto f) {
  unsigned count = 0;
  primitive.GetNumberOfIndicesDescription(count);
  for (unsigned i = 0; i < count; ++i) {
    VisIndicesDescription* indices = nullptr;
    unsigned drawType = 0;
    if (FAILED(primitive.RetrieveIndicesDescription(i, indices, drawType))) continue;
    const QORHolder<VisIndicesDescription> held(indices);
    if (!f(i, indices, drawType)) return false;
  }
  return true;
}

struct VisIndexRun : VisBufferRun {
  unsigned width = 0;  // in bytes; 0 for an index set without indices, which takes all vertices

  bool Read(VisIndicesDescription* description, unsigned vertexCount) {
    count = vertexCount;
    if (!description) return true;
    VisRawBuffer* held = nullptr;
    unsigned offset;
    _VisDataType type;
    if (FAILED(description->GetIndices(held, count, type, offset))) {
      count = vertexCount;
      return true;
    }
    width = static_cast<unsigned>(VisDataTypeSizeInBytes(type));
    return Find(held, offset, width) && type <= VisDataType_UInt32;
  }
  unsigned operator[](unsigned i) const {
    return width == 0 ? i : width == 1 ? Get<uint8_t>(i) : width == 2 ? Get<uint16_t>(i) : Get<uint32_t>(i);
  }

  // Calls `f` with the first index and the length of each strip, loop or fan, or of the whole list.
  template <class F>
  void ForEachStrip(unsigned drawType, F f) const {
    constexpr unsigned Restarting = VisDrawType_LineStripRestart | VisDrawType_LineLoopRestart |
                                    VisDrawType_TriangleStripRestart | VisDrawType_TriangleFanRestart;
    const unsigned restart = width == 1 ? 0xFF : width == 2 ? 0xFFFF : 0xFFFFFFFF;
    unsigned first = 0;
    for (unsigned last = 0; drawType & Restarting && last < count; ++last) {
      if ((*this)[last] != restart) continue;
      f(first, last - first);
      first = last + 1;
    }
    f(first, count - first);
  }
};
