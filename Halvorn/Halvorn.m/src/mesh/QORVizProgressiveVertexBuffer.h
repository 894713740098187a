/*
 * Declares a face vertex buffer that answers two sets of questions. The InFile functions and
 * GetTotalNumberOfVertices read _file, which SetComponentsInFile fills; the Unstreamed functions
 * give the base class's current counts. The mutable class adds an edit helper and makes Swap
 * public.
 */
#pragma once

#include "mesh/QORViz3DFaceVertexBuffer.h"

// Vertex buffer that grows part by part while a file is read. It keeps what the file announces apart from
// what has arrived.
class QOR_EXPORT QORVizProgressiveVertexBuffer : public QORViz3DFaceVertexBuffer {
 public:
  QORVizProgressiveVertexBuffer(const QORVizProgressiveVertexBuffer& source) = default;

  // Allocates nothing.
  HRESULT SetComponentsInFile(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                              int uv, int tangents) override;
  unsigned GetTotalNumberOfVertices() const override { return _file.vertexCount; }
  void SetTotalNumberOfVertices(unsigned count) override { _file.vertexCount = count; }
  int HasTexturesInFile() const override { return _file.hasTextures; }
  int HasTangentBinormalsInFile() const override { return _file.hasTangents; }
  int HasUVInFile() const override { return _file.hasUV; }
  unsigned GetNumberOfTextureCoordinatesInFile() const override { return _file.textureDimension; }
  // Despite the name, this counts the vertices already in the buffer, which may be fewer than
  // GetTotalNumberOfVertices says.
  unsigned GetNumberOfUnstreamedVertices() const override { return GetNumberOfVertices(); }
  unsigned GetNumberOfUnstreamedNormals() const override { return GetNumberOfNormals(); }

  using QORViz3DFaceVertexBuffer::ComputeTextures;
  HRESULT ComputeTextures(const QORMappingOperator& mapping, QORBaseUnknown* context,
                          const float* normal) override;
  unsigned GetSizeInBytes(int mode) const override;

 protected:
  // Protected, so that an empty buffer is made only through a derived class such as the mutable
  // one.
  QORVizProgressiveVertexBuffer() = default;

  void Swap(QORVizProgressiveVertexBuffer* other);

 private:
  struct File {
    // The five fields fill one 32-bit word; 27 bits hold up to 134217727 vertices.
    uint32_t vertexCount : 27 = 0;
    uint32_t hasTextures : 1 = 0;
    uint32_t hasTangents : 1 = 0;
    uint32_t hasUV : 1 = 0;
    uint32_t textureDimension : 2 = 0;
  };
  File _file;
};

// The form that can be edited.
class QOR_EXPORT QORVizProgressiveMutableVertexBuffer : public QORVizProgressiveVertexBuffer {
 public:
  using QORVizProgressiveVertexBuffer::Swap;

 protected:
  l_QORVizVertexBufferEditHelper* GetEditHelper_Impl() override;
};
