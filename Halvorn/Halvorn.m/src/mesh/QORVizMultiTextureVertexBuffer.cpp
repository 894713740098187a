/*
 * Takes number, dimension and coordinates of the textures from the first extra set, and answers 0
 * or null when there is none. Positions, normals, UV and tangents stay with the base buffer.
 */
#include "mesh/QORVizMultiTextureVertexBuffer.h"

#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"

using Buffer = QORVizMultiTextureVertexBuffer;

static constexpr unsigned AllCopied = 1 | 4 | 16;

Buffer::QORVizMultiTextureVertexBuffer(unsigned vertexCount, unsigned normalCount, float* vertices,
                                       float* normals, float*, int, float*, float*, unsigned)
    : QORViz3DFaceVertexBuffer(vertexCount, normalCount, vertices, normals, nullptr, 0, nullptr, nullptr,
                               AllCopied) {}

unsigned Buffer::GetNumberOfTextures() const {
  return HasExtraTCsets() ? GetExtraTextureCoordinateSetConst(0)->GetNumberOfVertices() : 0;
}
unsigned Buffer::GetNumberOfTextureCoordinates() const {
  return HasExtraTCsets() ? GetExtraTextureCoordinateSetConst(0)->GetDimension() : 0;
}
const float* Buffer::GetTexturesReadOnly() const {
  return HasExtraTCsets() ? GetExtraTextureCoordinateSetConst(0)->GetCoordinates() : nullptr;
}
int Buffer::HasTextures() const {
  // Names the base class on purpose: a plain call would reach the override above and answer for
  // the extra set.
  return QORViz3DFaceVertexBuffer::GetTexturesReadOnly() != nullptr;
}

HRESULT Buffer::Allocate(unsigned vertexCount, unsigned normalCount, int, int, int uv, int tangents,
                         int zeroFill) {
  // The zeros stand for the textures and their dimension, so the standard set gets no room here,
  // whatever the caller asks for.
  return QORViz3DFaceVertexBuffer::Allocate(vertexCount, normalCount, 0, 0, uv, tangents, zeroFill);
}

l_QORVizVertexBufferEditHelper* QORVizMultiTextureMutableVertexBuffer::GetEditHelper_Impl() {
  return new l_QORVizEditHelperOf(this);
}
