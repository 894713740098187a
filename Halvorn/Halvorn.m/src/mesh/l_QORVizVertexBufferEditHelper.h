#pragma once

#include "mesh/QORVizVertexBuffer.h"

// Access to a buffer for its edit helper. While it lives the buffer is marked as in edition and has one more
// reference.
class l_QORVizVertexBufferEditHelper {
 public:
  explicit l_QORVizVertexBufferEditHelper(QORVizVertexBuffer* buffer) : _buffer(buffer) {
    _buffer->AddRef();
    _buffer->SetInEdition(1);
  }
  l_QORVizVertexBufferEditHelper(const l_QORVizVertexBufferEditHelper&) = delete;
  l_QORVizVertexBufferEditHelper& operator=(const l_QORVizVertexBufferEditHelper&) = delete;
  virtual ~l_QORVizVertexBufferEditHelper() {
    _buffer->SetInEdition(0);
    _buffer->Release();
  }

  // A new buffer of the same class takes all that this one holds. Null where the class isn't known.
  virtual QORVizVertexBuffer* MoveToNewBuffer() { return nullptr; }

  QORVizVertexBuffer* GetBuffer() const { return _buffer; }
  HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension, int uv,
                   int tangents, int zeroFill) {
    return _buffer->Allocate(vertexCount, normalCount, textures, textureDimension, uv, tangents, zeroFill);
  }
  HRESULT EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                         int uv, int tangents) {
    return _buffer->EnsureCapacity(vertexCount, normalCount, textures, textureDimension, uv, tangents);
  }
  // Both copy.
  HRESULT SetTextures(const float* textures, int textureDimension) {
    return _buffer->SetTextures(textures, textureDimension, 16);
  }
  HRESULT SetUV(const float* uv) { return _buffer->SetUV(uv, 1); }
  HRESULT AddTextureCoordinateSet(const QORVisTextureCoordinateSet* set) {
    return _buffer->AddTextureCoordinateSet(set);
  }
  void Empty() { _buffer->Empty(); }

  float* GetVertices() const { return _buffer->GetVertices(); }
  float* GetNormals() const { return _buffer->GetNormals(); }
  float* GetTextures() const { return _buffer->GetTextures(); }
  float* GetUV() const { return _buffer->GetUV(); }
  float* GetTangents() const { return _buffer->GetTangents(); }
  float* GetBinormals() const { return _buffer->GetBinormals(); }
  float* GetBarTangent1() const { return _buffer->GetBarTangent1(); }
  float* GetBarTangent2() const { return _buffer->GetBarTangent2(); }

 private:
  QORVizVertexBuffer* _buffer;
};

// The one that a mutable buffer of this class hands out.
template <class Buffer>
class l_QORVizEditHelperOf : public l_QORVizVertexBufferEditHelper {
 public:
  explicit l_QORVizEditHelperOf(Buffer* buffer) : l_QORVizVertexBufferEditHelper(buffer) {}

  QORVizVertexBuffer* MoveToNewBuffer() override {
    Buffer* const target = new Buffer;
    if (target) target->Swap(static_cast<Buffer*>(GetBuffer()));
    return target;
  }
};
