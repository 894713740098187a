/*
 * Declares a vertex buffer that is laid out once, by Allocate, and then read through getters that
 * compute places instead of storing pointers. One vertex count serves positions, textures, UV and
 * tangents; only normals have a count of their own. The constructors are protected here and public
 * in the mutable class, which adds the helper for editing and opens Swap.
 */
#pragma once

#include <memory>
#include <vector>

#include "mesh/QORVizVertexBuffer.h"

// Vertex buffer in two blocks, for those that build a whole buffer at once: it neither grows nor maps
// textures. This class cannot be edited; QORVizOptimizedMutableVertexBuffer can.
class QOR_EXPORT QORVizOptimizedVertexBuffer : public QORVizVertexBuffer {
 public:
  // A copy would need blocks of its own, with the standard sets pointing into them.
  QORVizOptimizedVertexBuffer(const QORVizOptimizedVertexBuffer&) = delete;
  QORVizOptimizedVertexBuffer& operator=(const QORVizOptimizedVertexBuffer&) = delete;

  unsigned AddRef() override;
  unsigned Release() override;
  // Other threads may change the count at any time, so the answer is only a snapshot.
  unsigned GetRefCount() const override { return _references.load(std::memory_order_relaxed); }

  unsigned GetNumberOfVertices() const override { return _content.vertexCount; }
  unsigned GetNumberOfNormals() const override { return _content.normalCount; }
  unsigned GetNumberOfTextures() const override { return HasTextures() ? _content.vertexCount : 0; }
  // Always 3 in memory, whatever was supplied. Textures given with 2 components answer 3 here and
  // 2 in the next method.
  unsigned GetNumberOfTextureCoordinates() const override { return HasTextures() ? 3 : 0; }
  unsigned GetNumberOfTextureCoordinatesInFile() const override { return _content.textureDimensionInFile; }
  unsigned GetNumberOfUV() const override { return HasUV() ? _content.vertexCount : 0; }
  unsigned GetNumberOfTangents() const override { return HasTangents() ? _content.vertexCount : 0; }
  unsigned GetNumberOfBinormals() const override { return GetNumberOfTangents(); }
  const float* GetVerticesReadOnly() const override;
  const float* GetNormalsReadOnly() const override;
  const float* GetTexturesReadOnly() const override;
  const float* GetUVReadOnly() const override;
  const float* GetTangentsReadOnly() const override;
  const float* GetBinormalsReadOnly() const override;
  int HasVertices() const override { return _content.vertexCount != 0; }
  int HasNormals() const override { return _content.normalCount != 0; }
  int HasTextures() const override { return _content.hasTextures; }
  int HasUV() const override { return _content.hasUV; }
  int HasTangents() const override { return _content.hasTangents; }
  // Shares the flag of the tangents: both are allocated together or not at all.
  int HasBinormals() const override { return _content.hasTangents; }
  int HasExtraTCsets() const override { return GetNumberOfExtraTextureCoordinateSets() != 0; }
  unsigned GetNumberOfExtraTextureCoordinateSets() const override;
  const QORVisTextureCoordinateSet* GetExtraTextureCoordinateSetConst(unsigned index) const override;
  const QORVisTextureCoordinateSet* GetTextureCoordinateSetConst(const QORUnicodeString& set) const override;

  using QORVizVertexBuffer::ComputeTextures;
  HRESULT ComputeTextures(const QORMappingOperator& mapping, QORBaseUnknown* context,
                          const float* normal) override;
  HRESULT ComputeTangentBinormal(QORViz3DFace* face) override;
  // Does no work and reports that nothing was released.
  void EmptyVBO(unsigned& released) override { released = 0; }
  unsigned GetSizeInBytes(int mode) const override;

 protected:
  QORVizOptimizedVertexBuffer();
  // Copies what is given. Textures are padded to 3 components; the tangents are followed by the binormals.
  QORVizOptimizedVertexBuffer(unsigned vertexCount, unsigned normalCount, const float* vertices,
                              const float* normals, const float* textures, int textureDimension,
                              const float* uv, const float* tangents);
  ~QORVizOptimizedVertexBuffer() override;

  // Exchanges the contents, not the references.
  void Swap(QORVizOptimizedVertexBuffer* other);
  // Replaces all content, extra sets included. With zeroFill 0 the arrays hold arbitrary values
  // until they are written.
  HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension, int uv,
                   int tangents, int zeroFill) override;
  // The blocks themselves are not const, so the writable getters can reuse the places, and the
  // null answers, of the read-only ones.
  float* GetVertices() override { return const_cast<float*>(GetVerticesReadOnly()); }
  float* GetNormals() override { return const_cast<float*>(GetNormalsReadOnly()); }
  float* GetTextures() override { return const_cast<float*>(GetTexturesReadOnly()); }
  float* GetUV() override { return const_cast<float*>(GetUVReadOnly()); }
  float* GetTangents() override { return const_cast<float*>(GetTangentsReadOnly()); }
  float* GetBinormals() override { return const_cast<float*>(GetBinormalsReadOnly()); }
  // Room for textures and UV is made only in Allocate, so they cannot be added to a finished
  // buffer this way.
  HRESULT SetTextures(const float*, int, unsigned) override { return E_FAIL; }
  HRESULT SetUV(const float*, unsigned) override { return E_FAIL; }
  void Empty() override;
  // Takes ownership of the set on success only. Fails for null and for an identifier that is
  // already present.
  HRESULT AddTextureCoordinateSet(const QORVisTextureCoordinateSet* set) override;
  // Only the two standard sets are left, empty.
  virtual void ResetTextCoordSets();

 private:
  // The blocks come from the array pool and must go back there, not to delete[].
  struct FreeBlock {
    void operator()(float* block) const;
  };
  using Block = std::unique_ptr<float[], FreeBlock>;
  // All that Swap exchanges and Empty clears. A new field that describes the data belongs here, or
  // it would stay behind in both.
  struct Content {
    Block geometry;    // positions, normals, UV
    Block attributes;  // tangents, binormals, textures
    // None, or UV and textures, which point into the blocks, and then the extra sets.
    std::vector<std::unique_ptr<QORVisTextureCoordinateSet>> sets;
    uint32_t vertexCount = 0, normalCount = 0;
    // The dimension as supplied, 0 to 3; the block has 3 components regardless.
    uint8_t textureDimensionInFile = 0;
    bool hasTextures = false, hasUV = false, hasTangents = false;
  };

  // False without memory; an empty block is null.
  static bool NewBlock(size_t floats, bool zeroFill, Block& block);
  // Call it whenever a block, a count or a flag has changed, once both standard sets exist. It
  // skips a set whose data is absent.
  void PlaceStandardSets();

  Content _content;
  // Outside Content, so that a swap does not mix up the holders of two buffers. The creator has
  // the first reference.
  std::atomic<uint32_t> _references{1};
};

// The form that can be edited.
class QOR_EXPORT QORVizOptimizedMutableVertexBuffer : public QORVizOptimizedVertexBuffer {
 public:
  QORVizOptimizedMutableVertexBuffer();
  // Takes 6 floats a vertex in tangents, the binormals after all the tangents. There is no error
  // result: if memory runs out, the number of vertices is 0.
  QORVizOptimizedMutableVertexBuffer(unsigned vertexCount, unsigned normalCount, const float* vertices,
                                     const float* normals, const float* textures, int textureDimension,
                                     const float* uv, const float* tangents);

  using QORVizOptimizedVertexBuffer::Swap;

 protected:
  // Makes a new helper at each call, bound to this buffer.
  l_QORVizVertexBufferEditHelper* GetEditHelper_Impl() override;
};
