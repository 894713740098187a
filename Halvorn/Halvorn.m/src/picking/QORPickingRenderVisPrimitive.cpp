// How the picking render takes the primitives of the render engine apart.

#include <algorithm>
#include <cstring>
#include <memory>

#include "Engine/VisCore.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickingRender.h"
#include "textures/VisPrimitive.h"

namespace {

struct Releaser {
  void operator()(auto* object) const { object->Release(); }
};
template <class T>
using Held = std::unique_ptr<T, Releaser>;

// A run of elements in a buffer, whose bytes are there.
struct Run {
  Held<VisRawBuffer> buffer;
  const uint8_t* bytes = nullptr;
  unsigned count = 0;
  unsigned stride = 0;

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

struct Positions : Run {
  unsigned dimension = 0;
  bool isDouble = false;

  explicit Positions(const VisPrimitive& primitive) {
    VisVerticesDescription* description = nullptr;
    if (FAILED(primitive.GetVerticesDescription(description))) return;
    const Held<VisVerticesDescription> hold(description);
    VisRawBuffer* held = nullptr;
    unsigned multiplicity, offset;
    _VisDataType type;
    _VisVerticesDescriptionCardinality cardinality;
    if (FAILED(description->GetComponentByName(VisVertexComponent_Position, held, count, multiplicity, type,
                                               offset, cardinality, stride)))
      return;
    const size_t elementSize = size_t(VisDataTypeSizeInBytes(type)) * multiplicity;
    const int kind = VisDataTypeScalarKind(type);
    const bool usable = cardinality == VisVerticesDescriptionCardinality_PerVertex &&
                        (kind == VisDataType_Float || kind == VisDataType_Double);
    if (!Find(held, offset, elementSize) || !usable) return;
    isDouble = kind == VisDataType_Double;
    dimension = static_cast<unsigned>(VisDataTypeComponentCount(type)) * multiplicity;
  }

  void Read(unsigned vertex, float (&point)[3]) const {
    for (unsigned k = 0; k < std::min(dimension, 3u); ++k)
      point[k] = isDouble ? static_cast<float>(Get<double>(vertex, k)) : Get<float>(vertex, k);
  }
};

struct IndexRun : Run {
  unsigned width = 0;  // in bytes; 0 for an index set without indices, which takes all vertices

  // False for indices that can't be read.
  bool Read(VisIndicesDescription* description, unsigned vertexCount) {
    count = vertexCount;
    if (!description) return true;
    VisRawBuffer* held = nullptr;
    unsigned offset;
    _VisDataType type;
    if (FAILED(description->GetIndices(held, count, type, offset))) return false;
    width = static_cast<unsigned>(VisDataTypeSizeInBytes(type));
    return Find(held, offset, width) && type <= VisDataType_UInt32;
  }
  unsigned operator[](unsigned i) const {
    return width == 0 ? i : width == 1 ? Get<uint8_t>(i) : width == 2 ? Get<uint16_t>(i) : Get<uint32_t>(i);
  }
  unsigned GetRestart() const { return width == 1 ? 0xFF : width == 2 ? 0xFFFF : 0xFFFFFFFF; }
};

}  // namespace

// Tests the elements of one index set, which are numbered from 1.
class QORPickingRender::IndexSetPicker {
 public:
  IndexSetPicker(QORPickingRender& render, const Positions& positions, const IndexRun& indices, int kindBit)
      : _render(render),
        _positions(positions),
        _indices(indices),
        _recordsEach(render._subSubElementsMode & kindBit) {}

  // Whether there is a hit that nobody has recorded yet.
  bool HasPendingHit() const { return _pending; }
  bool HasStopped() const { return _stopped; }

  void Pick(unsigned drawType) {
    constexpr unsigned Restarting = VisDrawType_LineStripRestart | VisDrawType_LineLoopRestart |
                                    VisDrawType_TriangleStripRestart | VisDrawType_TriangleFanRestart;
    if (!(drawType & Restarting)) return PickRun(drawType, 0, _indices.count);
    for (unsigned first = 0, last = 0; last <= _indices.count && !_stopped; ++last) {
      if (last < _indices.count && _indices[last] != _indices.GetRestart()) continue;
      PickRun(drawType, first, last - first);
      first = last + 1;
    }
  }

 private:
  struct Point {
    float at[3] = {};
    bool exists = false;
  };
  Point GetPoint(unsigned i) const {
    Point point;
    const unsigned vertex = _indices[i];
    point.exists = vertex < _positions.count;
    if (point.exists) _positions.Read(vertex, point.at);
    return point;
  }
  bool IsFlat() const { return _positions.dimension == 2; }

  void Count(bool hit) {
    if (!hit) return;
    _stopped = _render._stopAfterFirstPick == 1;
    if (_recordsEach || _stopped)
      _render.AddPickPath();
    else
      _pending = true;
  }

  void PickPoint(unsigned i) {
    const Point point = GetPoint(i);
    ++_element;
    if (point.exists)
      Count(IsFlat() ? _render.PickPoint2D(point.at, 0)
                     : _render.PickPoint3D(point.at, 0, nullptr, _element));
  }

  // The neighbours continue the line; they may be the ends themselves, for none.
  void PickSegment(unsigned a, unsigned b, unsigned before, unsigned after) {
    const Point from = GetPoint(a), to = GetPoint(b);
    ++_element;
    if (!from.exists || !to.exists) return;
    if (IsFlat()) return Count(_render.PickLine2D(from.at, to.at, 1));
    if (!_render.PickLine3D(from.at, to.at, 1, nullptr, _element)) return;
    const Point previous = GetPoint(before), next = GetPoint(after);
    _render.SetPickPathLineNormal(from.at, to.at, before != a && previous.exists ? previous.at : nullptr,
                                  after != b && next.exists ? next.at : nullptr);
    Count(true);
  }

  void PickTriangle(unsigned a, unsigned b, unsigned c) {
    const Point corners[] = {GetPoint(a), GetPoint(b), GetPoint(c)};
    ++_element;
    if (!corners[0].exists || !corners[1].exists || !corners[2].exists) return;
    const float *const p = corners[0].at, *const q = corners[1].at, *const r = corners[2].at;
    Count(IsFlat() ? _render.PickTriangle2D(p, q, r, 1) : _render.PickTriangle3D(p, q, r, nullptr, _element));
  }

  void PickRun(unsigned drawType, unsigned first, unsigned count) {
    const auto forEach = [&](unsigned needed, unsigned step, auto pick) {
      for (unsigned i = 0; i + needed <= count && !_stopped; i += step) pick(first + i, i);
    };
    const unsigned last = first + count - 1;
    switch (drawType) {
      case VisDrawType_Points:
        return forEach(1, 1, [&](unsigned i, unsigned) { PickPoint(i); });
      case VisDrawType_Lines:
        return forEach(2, 2, [&](unsigned i, unsigned) { PickSegment(i, i + 1, i, i + 1); });
      case VisDrawType_LineStrip:
      case VisDrawType_LineStripRestart:
        return forEach(2, 1, [&](unsigned i, unsigned) {
          PickSegment(i, i + 1, i > first ? i - 1 : i, i + 1 < last ? i + 2 : i + 1);
        });
      case VisDrawType_LineLoop:
      case VisDrawType_LineLoopRestart:
        if (count < 2) return;
        return forEach(1, 1, [&](unsigned, unsigned k) {
          const auto at = [&](unsigned place) { return first + place % count; };
          PickSegment(at(k), at(k + 1), at(k + count - 1), at(k + 2));
        });
      case VisDrawType_Triangles:
        return forEach(3, 3, [&](unsigned i, unsigned) { PickTriangle(i, i + 1, i + 2); });
      case VisDrawType_TriangleStrip:
      case VisDrawType_TriangleStripRestart:
        return forEach(3, 1, [&](unsigned i, unsigned k) { PickTriangle(i, i + 1 + k % 2, i + 2 - k % 2); });
      case VisDrawType_TriangleFan:
      case VisDrawType_TriangleFanRestart:
        return forEach(3, 1, [&](unsigned i, unsigned) { PickTriangle(first, i + 1, i + 2); });
    }
  }

  QORPickingRender& _render;
  const Positions& _positions;
  const IndexRun& _indices;
  const bool _recordsEach;
  int _element = 0;
  bool _pending = false;
  bool _stopped = false;
};

// Triangles come first, then lines, then points: at one place the last one is the hit.
void QORPickingRender::DrawVisPrimitive(VisPrimitive& primitive) {
  const Positions positions(primitive);
  if (positions.dimension < 2) return;
  unsigned setCount = 0;
  primitive.GetNumberOfIndicesDescription(setCount);
  bool pending = false, stopped = false;
  const std::pair<unsigned, int> passes[] = {
      {VisDrawTypeMask_Triangles, 4}, {VisDrawTypeMask_Lines, 2}, {VisDrawTypeMask_Points, 1}};
  for (const auto& [kind, kindBit] : passes) {
    _visPrimitiveKind = kind;
    _visPrimitiveItem = 0;
    for (unsigned i = 0; i < setCount && !stopped; ++i) {
      VisIndicesDescription* description = nullptr;
      unsigned drawType = 0;
      if (FAILED(primitive.RetrieveIndicesDescription(i, description, drawType))) continue;
      const Held<VisIndicesDescription> hold(description);
      if (!(drawType & kind)) continue;
      IndexRun indices;
      if (indices.Read(description, positions.count)) {
        IndexSetPicker picker(*this, positions, indices, kindBit);
        picker.Pick(drawType);
        pending = pending || picker.HasPendingHit();
        stopped = picker.HasStopped();
      }
      ++_visPrimitiveItem;
    }
  }
  _visPrimitiveItem = -1;
  _visPrimitiveKind = 0;
  if (pending && !stopped) AddPickPath();
}
