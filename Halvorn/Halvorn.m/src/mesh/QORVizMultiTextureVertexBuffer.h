/*
 * Declares a vertex buffer that answers questions about textures from an extra set, in a form to
 * read and a form to edit. The base class does the storage; the overrides here only redirect the
 * texture getters and keep the standard texture set from being filled.
 */
#pragma once

#include "mesh/QORViz3DFaceVertexBuffer.h"

// Vertex buffer whose textures are the first of its extra sets of coordinates. HasTextures still answers for
// the standard set.
class QOR_EXPORT QORVizMultiTextureVertexBuffer : public QORViz3DFaceVertexBuffer {
 public:
  // The one public constructor: the form to read can be made directly only as a copy.
  QORVizMultiTextureVertexBuffer(const QORVizMultiTextureVertexBuffer& source) = default;

  unsigned GetNumberOfTextures() const override;
  unsigned GetNumberOfTextureCoordinates() const override;
  const float* GetTexturesReadOnly() const override;
  // May disagree with GetTexturesReadOnly, which looks at the extra set. Test that pointer, not
  // this, before reading coordinates.
  int HasTextures() const override;

 protected:
  QORVizMultiTextureVertexBuffer() = default;
  // Copies positions and normals, and ignores the rest.
  QORVizMultiTextureVertexBuffer(unsigned vertexCount, unsigned normalCount, float* vertices, float* normals,
                                 float* textures, int textureDimension, float* uv, float* tangents,
                                 unsigned flags);

  HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension, int uv,
                   int tangents, int zeroFill) override;
  HRESULT SetTextures(const float*, int, unsigned) override { return E_NOTIMPL; }
};

// The form that can be edited.
class QOR_EXPORT QORVizMultiTextureMutableVertexBuffer : public QORVizMultiTextureVertexBuffer {
 public:
  QORVizMultiTextureMutableVertexBuffer() = default;
  QORVizMultiTextureMutableVertexBuffer(unsigned vertexCount, unsigned normalCount, float* vertices,
                                        float* normals, float* textures, int textureDimension, float* uv,
                                        float* tangents, unsigned flags)
      : QORVizMultiTextureVertexBuffer(vertexCount, normalCount, vertices, normals, textures,
                                       textureDimension, uv, tangents, flags) {}

  // Takes only the form that can be edited, so a buffer meant for reading is not changed by a
  // swap.
  void Swap(QORVizMultiTextureMutableVertexBuffer* other) { QORViz3DFaceVertexBuffer::Swap(other); }

 protected:
  l_QORVizVertexBufferEditHelper* GetEditHelper_Impl() override;
};
