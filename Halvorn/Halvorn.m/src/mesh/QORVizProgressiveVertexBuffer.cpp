/*
 * Records what a file announces about its vertices without touching the arrays, and has the base
 * class do the work on the data that is there.
 */
#include "mesh/QORVizProgressiveVertexBuffer.h"

#include <utility>

#include "mesh/l_QORVizVertexBufferEditHelper.h"

using Buffer = QORVizProgressiveVertexBuffer;

HRESULT Buffer::SetComponentsInFile(unsigned vertexCount, unsigned, int textures, int textureDimension,
                                    int uv, int tangents) {
  _file.vertexCount = vertexCount;
  _file.hasTextures = textures > 0;
  _file.hasTangents = tangents != 0;
  _file.hasUV = uv != 0;
  // The field has two bits, so it holds dimensions 0 to 3.
  _file.textureDimension = static_cast<unsigned>(textureDimension);
  return S_OK;
}

HRESULT Buffer::ComputeTextures(const QORMappingOperator& mapping, QORBaseUnknown* context,
                                const float* normal) {
  SetTCsHaveBeenUpdated(0);
  return QORViz3DFaceVertexBuffer::ComputeTextures(mapping, context, normal);
}

unsigned Buffer::GetSizeInBytes(int mode) const {
  if (mode == 3) return sizeof(Buffer);
  // The base is asked only for what it owns, because sizeof(Buffer) already includes the base
  // object.
  return QORViz3DFaceVertexBuffer::GetSizeInBytes(0) + (mode ? sizeof(Buffer) : 0);
}

void Buffer::Swap(Buffer* other) {
  if (!other) return;
  QORViz3DFaceVertexBuffer::Swap(other);
  std::swap(_file, other->_file);
}

l_QORVizVertexBufferEditHelper* QORVizProgressiveMutableVertexBuffer::GetEditHelper_Impl() {
  return new l_QORVizEditHelperOf(this);
}
