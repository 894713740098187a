/*
 * Gives a face its vertices and normals out of a vertex buffer, taking a missing buffer or array
 * as empty, and tells whether all its indices stay below a vertex count.
 */
#include "mesh/QORVizFaceVertices.h"

#include <algorithm>

#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBuffer.h"

namespace {

std::span<const float> Read(const float* array, unsigned vertexCount) {
  return {array, array ? size_t{3} * vertexCount : 0};
}

}  // namespace

QORVizFaceVertices::QORVizFaceVertices(const QORViz3DFaceView& face, const QORVizVertexBuffer* buffer)
    : QORVizFaceVertices(
          face,
          buffer ? Read(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices()) : Read(nullptr, 0),
          buffer ? Read(buffer->GetNormalsReadOnly(), buffer->GetNumberOfNormals()) : Read(nullptr, 0)) {}

bool QORVizFaceVertices::NamesOnly(const QORViz3DFaceView& face, size_t vertexCount) {
  using View = QORViz3DFaceView;
  return std::ranges::all_of(std::initializer_list<View::Section>{View::Triangles, View::Strips, View::Fans},
                             [&](View::Section section) {
                               const unsigned count = face.GetIndexCount(section);
                               if (count == 0) return true;
                               const unsigned last =
                                   QORVizIndices::Max(face.indices[section], face.indexType, count);
                               // A packed index is a vertex number, an unpacked one the place of
                               // its first float. So an unpacked 12 means vertex 4, which needs a
                               // count of 5 or more.
                               return (face.packed ? last : last / 3) < vertexCount;
                             });
}
