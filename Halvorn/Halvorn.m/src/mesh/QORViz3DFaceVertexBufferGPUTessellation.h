/*
 * Declares a read-only buffer that hands out const tangents to everyone and keeps the calls that
 * write, resize or swap for derived classes, and a mutable buffer built on top of it. Both share
 * one private array, reached through the getters.
 */
#pragma once

#include "mesh/QORViz3DFaceVertexBuffer.h"

// Vertex buffer with two more tangents a vertex, for tessellation on the GPU. Once uploaded its arrays may
// go.
class QOR_EXPORT QORViz3DFaceVertexBufferGPUTessellation : public QORViz3DFaceVertexBuffer {
 public:
  QORViz3DFaceVertexBufferGPUTessellation(const QORViz3DFaceVertexBufferGPUTessellation& source);

  // Equals the vertex count when the array exists, otherwise 0.
  unsigned GetNumberOfBarTangents() const override;
  const float* GetBarTangent1ReadOnly() const override;
  const float* GetBarTangent2ReadOnly() const override;
  int HasBarTangents() const override;
  // Frees the arrays only if the buffer owns them.
  void EmptyVBO(unsigned& released) override;
  unsigned GetSizeInBytes(int mode) const override;

 protected:
  // Protected, as is the next one: other code can make this class only by copying, or has to use
  // the mutable class.
  QORViz3DFaceVertexBufferGPUTessellation() = default;
  QORViz3DFaceVertexBufferGPUTessellation(unsigned vertexCount, unsigned normalCount, float* vertices,
                                          float* normals, float* textures, int textureDimension, float* uv,
                                          float* tangents, unsigned flags);
  ~QORViz3DFaceVertexBufferGPUTessellation() override;

  using QORViz3DFaceVertexBuffer::Swap;
  // Would hide the Swap of the base class, hence the using declaration above.
  void Swap(QORViz3DFaceVertexBufferGPUTessellation* other);
  HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension, int uv,
                   int tangents, int zeroFill) override;
  HRESULT EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                         int uv, int tangents) override;
  // Null without bar tangents, like the const getters.
  float* GetBarTangent1() override;
  float* GetBarTangent2() override;
  void Empty() override;

 private:
  // Six floats a vertex, or null when there are none.
  float* _barTangents = nullptr;  // all first ones, then all second ones
};

// The form that can be edited.
class QOR_EXPORT QORViz3DFaceMutableVertexBufferGPUTessellation
    : public QORViz3DFaceVertexBufferGPUTessellation {
 public:
  QORViz3DFaceMutableVertexBufferGPUTessellation() = default;
  // Copies the bar tangents too, so edits to them leave the source as it was.
  explicit QORViz3DFaceMutableVertexBufferGPUTessellation(
      const QORViz3DFaceVertexBufferGPUTessellation& source);
  QORViz3DFaceMutableVertexBufferGPUTessellation(unsigned vertexCount, unsigned normalCount, float* vertices,
                                                 float* normals, float* textures, int textureDimension,
                                                 float* uv, float* tangents, unsigned flags);

  using QORViz3DFaceVertexBufferGPUTessellation::Swap;

 protected:
  l_QORVizVertexBufferEditHelper* GetEditHelper_Impl() override;
};
