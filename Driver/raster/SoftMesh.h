#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>

#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizVertexBuffer.h"

// A face that brings its arrays along, as it lies in no vertex buffer or is drawn in pieces. They have three
// floats a vertex.
struct SoftMesh {
  // Of a larger face, which all processors draw together, each takes so many indices at a time.
  static constexpr unsigned PieceSize = 3 << 13;

  const float* points = nullptr;
  size_t pointCount = 0;
  const float* normals = nullptr;
  size_t normalCount = 0;
  QORViz3DFaceView face;
  bool isBorrowed = false;            // from others, who may change what the arrays hold
  std::optional<bool> isSmooth = {};  // as a whole, if this is but a piece

  static SoftMesh Borrow(const QORVizVertexBuffer& buffer, const QORViz3DFaceView& face) {
    return {buffer.GetVerticesReadOnly(),
            buffer.GetNumberOfVertices(),
            buffer.GetNormalsReadOnly(),
            buffer.GetNumberOfNormals(),
            face,
            true};
  }

  // Whether there is a normal at each corner.
  static bool IsSmooth(const QORVizFaceVertices& vertices) {
    return vertices.HasNormals() && !vertices.GetFaceNormal();
  }

  // Calls with faces that together are this one.
  void ForEachPiece(auto&& take) const {
    using View = QORViz3DFaceView;
    for (const View::Section section : {View::Triangles, View::Strips, View::Fans}) {
      const unsigned* const lengths = section == View::Triangles ? nullptr : face.lengths[section];
      auto* next = static_cast<const std::byte*>(face.indices[section]);
      for (unsigned first = 0, last = 0; first < face.count[section]; first = last) {
        unsigned length = 0;
        if (lengths)
          while (last < face.count[section] && length < PieceSize) length += lengths[last++];
        else
          last = std::min(first + PieceSize / 3, face.count[section]), length = 3 * (last - first);
        View piece;
        piece.indexType = face.indexType, piece.packed = face.packed, piece.normal = face.normal;
        piece.indices[section] = next, piece.count[section] = last - first;
        if (lengths) piece.lengths[section] = lengths + first;
        take(piece);
        next += size_t{length} << face.indexType;
      }
    }
  }
};
