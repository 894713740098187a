#pragma once

#include <cstddef>
#include <span>

#include "mesh/QORViz3DFace.h"

class QORVizVertexBuffer;

// The vertices that a face names and their normals, whoever owns the arrays, which hold three floats a
// vertex. Make it once a face: it may have to look at all indices.
//
// A face has one normal, or one at each of its vertices, or none, whatever others over the same vertices
// have. So a welded buffer has normals for its first vertices only; where a buffer must have them for all,
// zeros stand for none.
class QOR_EXPORT QORVizFaceVertices {
 public:
  QORVizFaceVertices(const QORViz3DFaceView& face, std::span<const float> positions,
                     std::span<const float> normals)
      : _positions(positions) {
    if (const float* const one = GetOneNormal(face.normal, normals))
      _normals = {one, 3}, _stride = 0;
    else if (HasNormals(face, positions, normals))
      _normals = normals;
  }
  QORVizFaceVertices(const QORViz3DFaceView& face, const QORVizVertexBuffer* buffer);

  // Of the whole buffer.
  std::span<const float> GetPositions() const { return _positions; }
  size_t GetCount() const { return _positions.size() / 3; }
  // Null for a number that names no vertex.
  const float* GetPosition(size_t vertex) const {
    return vertex < GetCount() ? _positions.data() + 3 * vertex : nullptr;
  }

  bool HasNormals() const { return !_normals.empty(); }
  // Null unless one holds for the whole face.
  const float* GetFaceNormal() const { return _stride == 0 ? _normals.data() : nullptr; }
  // That of the face alone, or all of the buffer; none for a face without normals.
  std::span<const float> GetNormals() const { return _normals; }
  // At a vertex that the face names; null without normals.
  const float* GetNormal(size_t vertex) const {
    return HasNormals() ? _normals.data() + _stride * vertex : nullptr;
  }

  // The only one of a buffer holds for all vertices, too.
  static const float* GetOneNormal(const float* ofFace, std::span<const float> normals) {
    return ofFace ? ofFace : normals.size() == 3 ? normals.data() : nullptr;
  }
  // Whether there are zeros at all three corners. A single one may be the tip of a cone.
  static bool AreNone(std::span<const float> normals, size_t a, size_t b, size_t c) {
    const auto isNone = [normals](size_t vertex) {
      const size_t at = 3 * vertex;
      return at < normals.size() && normals[at] == 0 && normals[at + 1] == 0 && normals[at + 2] == 0;
    };
    return isNone(a) && isNone(b) && isNone(c);
  }

 private:
  static bool HasNormals(const QORViz3DFaceView& face, std::span<const float> positions,
                         std::span<const float> normals) {
    return !normals.empty() && (normals.size() >= positions.size() || NamesOnly(face, normals.size() / 3)) &&
           !BeginsWithNone(face, normals);
  }
  static bool NamesOnly(const QORViz3DFaceView& face, size_t vertexCount);
  static bool BeginsWithNone(const QORViz3DFaceView& face, std::span<const float> normals) {
    using View = QORViz3DFaceView;
    for (const View::Section section : {View::Triangles, View::Strips, View::Fans}) {
      if (face.count[section] == 0) continue;
      return (section == View::Triangles || face.lengths[section][0] >= 3) &&
             AreNone(normals, face.At(section, 0), face.At(section, 1), face.At(section, 2));
    }
    return false;
  }

  std::span<const float> _positions, _normals;
  size_t _stride = 3;
};
