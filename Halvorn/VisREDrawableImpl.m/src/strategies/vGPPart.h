#pragma once

#include <algorithm>
#include <optional>

#include "drawinfo/vIndexBufferRange.h"
#include "strategies/vVertexArrays.h"

class QORGraphicPrimitive;

// The geometry of a primitive as draw information has it. What counts it and what fills streams with it both
// read it here, and so agree. Most primitives have one part, arrows a second one for their label, texts and
// 2D primitives none. It borrows from the primitive.
class QOR_EXPORT vGPPart {
 public:
  enum IndexOption : uint32_t {
    KeepTriangleStrips = 1,
    KeepLineStrips = 2,
    JoinStrips = 4,  // with a restart between each two
    AllIndexOptions = 7
  };
  static constexpr unsigned MaxParts = 2;

  vGPPart(const QORGraphicPrimitive& gp, unsigned index, uint32_t options);
  vGPPart(const vGPPart&) = delete;
  vGPPart& operator=(const vGPPart&) = delete;

  // In the stream.
  uint32_t GetVertexCount() const {
    return order.empty() ? vertices.count : static_cast<uint32_t>(order.size());
  }
  // Where an index finds its vertex there. One that names none finds the first.
  uint32_t GetPlace(uint32_t vertex) const {
    if (order.empty()) return vertex < vertices.count ? vertex : 0;
    const auto found = std::ranges::lower_bound(order, vertex);
    return found != order.end() && *found == vertex ? static_cast<uint32_t>(found - order.begin()) : 0;
  }

  // Hands each index of the list to `put`, then announces each strip with its length and hands over its
  // indices. What is too short to be seen has none.
  void ForEachIndex(auto put, auto beginStrip) const {
    ForEachIndexOfLine(put, beginStrip);
    if (!_mesh) return;
    QORViz3DFaceView lists = _mesh->indices;
    const unsigned stripCount = std::exchange(lists.count[View::Strips], 0);
    const auto triangle = [&](uint32_t a, uint32_t b, uint32_t c) { put(a), put(b), put(c); };
    lists.ForEachTriangle(triangle);
    if (!(_options & KeepTriangleStrips)) {
      lists.count[View::Triangles] = lists.count[View::Fans] = 0;
      lists.count[View::Strips] = stripCount;
      return lists.ForEachTriangle(triangle);
    }
    for (uint32_t first = 0; const unsigned length : std::span(lists.lengths[View::Strips], stripCount)) {
      if (length > 2) {
        beginStrip(length);
        for (uint32_t i = 0; i < length; ++i) put(lists.At(View::Strips, first + i));
      }
      first += length;
    }
  }

  vPrimitiveTopology topology =
      vTopology_Nothing;  // of the list, or of the vertices where there are no indices
  bool isIndexed = false;
  bool hasFixedSize = false;  // of an arrow
  vVertexArrays vertices;
  // Of the vertices in the stream, unless it is their own. It rises where there are indices.
  std::vector<uint32_t> order;
  const QORGraphicPrimitive* vertexSource = nullptr;  // the face whose vertices an edge has
  vLineIndices line;

 private:
  using View = QORViz3DFaceView;
  class Reader;

  void ForEachIndexOfLine(auto put, auto beginStrip) const {
    if (line.count < 2) return;
    if (!_isPolyline) {
      for (uint32_t i = 0; i < line.count; ++i) put(line[i]);
    } else if (_options & KeepLineStrips) {
      beginStrip(line.count + _isClosed);
      for (uint32_t i = 0; i < line.count + _isClosed; ++i) put(line[i % line.count]);
    } else {
      for (uint32_t i = 1; i < line.count + _isClosed; ++i) put(line[i - 1]), put(line[i % line.count]);
    }
  }

  uint32_t _options;
  bool _isPolyline = false, _isClosed = false;
  std::optional<vGPMesh> _mesh;
  std::vector<float> _values;  // of computed vertices
  std::vector<uint32_t> _indices;
};
