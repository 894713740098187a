#pragma once

#include <memory>
#include <vector>

#include "System/QORHolder.h"
#include "mesh/QORVizVertexBuffer.h"

// Vertex buffer with one float array for each attribute. This class cannot be edited;
// QORViz3DFaceMutableVertexBuffer can.
//
// Flags of construction: 0 uses all arrays in place. Otherwise the buffer takes them over, from malloc, and
// copies instead: 1 positions and UV, 4 normals, 16 textures (any dimension); 32 takes textures over; without
// either of the last two they are used in place. Tangents, 6 floats a vertex, are taken over.
class QOR_EXPORT QORViz3DFaceVertexBuffer : public QORVizVertexBuffer {
 public:
  QORViz3DFaceVertexBuffer(const QORViz3DFaceVertexBuffer& source);
  QORViz3DFaceVertexBuffer& operator=(const QORViz3DFaceVertexBuffer&) = delete;

  unsigned AddRef() override;
  unsigned Release() override;
  unsigned GetRefCount() const override;

  unsigned GetNumberOfVertices() const override;
  unsigned GetNumberOfNormals() const override;
  int TCsHaveBeenUpdated() const override;
  void SetTCsHaveBeenUpdated(int updated) override;
  unsigned GetNumberOfTextures() const override;
  unsigned GetNumberOfTextureCoordinates() const override;
  unsigned GetNumberOfUV() const override;
  unsigned GetNumberOfTangents() const override;
  unsigned GetNumberOfBinormals() const override;
  const float* GetVerticesReadOnly() const override;
  const float* GetNormalsReadOnly() const override;
  const float* GetTexturesReadOnly() const override;
  const float* GetUVReadOnly() const override;
  const float* GetTangentsReadOnly() const override;
  const float* GetBinormalsReadOnly() const override;
  int HasVertices() const override;
  int HasNormals() const override;
  int HasTextures() const override;
  int HasUV() const override;
  int HasTangents() const override;
  int HasBinormals() const override;
  int HasExtraTCsets() const override;
  unsigned GetNumberOfTextureCoordinatesInFile() const override;
  HRESULT ComputeTextures(const QORMappingOperator& mapping, const QORUnicodeString& set,
                          QORBaseUnknown* context, const float* normal) override;
  HRESULT ComputeTextures(const QORMappingOperator& mapping, QORBaseUnknown* context,
                          const float* normal) override;
  bool HandleHostTextures(QORHostTextures step) override;
  const QORVisTextureCoordinateSet* GetHostTextures() const override {
    return _extras && !_extras->hostSets.empty() ? _extras->hostSets[0].get() : nullptr;
  }
  const QORVisTextureCoordinateSet& GetHostSet(const QORVisTextureCoordinateSet& shown) const override;
  HRESULT ComputeTangentBinormal(QORViz3DFace* face) override;
  void EmptyVBO(unsigned& released) override;
  unsigned GetSizeInBytes(int mode) const override;
  unsigned GetNumberOfExtraTextureCoordinateSets() const override;
  const QORVisTextureCoordinateSet* GetExtraTextureCoordinateSetConst(unsigned index) const override;
  const QORVisTextureCoordinateSet* GetTextureCoordinateSetConst(const QORUnicodeString& set) const override;

 protected:
  QORViz3DFaceVertexBuffer();
  QORViz3DFaceVertexBuffer(unsigned vertexCount, unsigned normalCount, float* vertices, float* normals,
                           float* textures, int textureDimension, float* uv, float* tangents, unsigned flags);
  ~QORViz3DFaceVertexBuffer() override;

  // Exchanges the contents, not the references.
  void Swap(QORViz3DFaceVertexBuffer* other);
  // A buffer to read, with the positions and normals of this one. It keeps them whatever becomes of this one,
  // and gets copies only when this one is edited. Null while they may change unnoticed.
  QORHolder<QORVizVertexBuffer> ShareVectors() const;
  void CopyFrom(const QORViz3DFaceVertexBuffer& source);

  HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension, int uv,
                   int tangents, int zeroFill) override;
  HRESULT EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                         int uv, int tangents) override;
  float* GetVertices() override;
  float* GetNormals() override;
  float* GetTextures() override;
  float* GetUV() override;
  float* GetTangents() override;
  float* GetBinormals() override;
  HRESULT SetTextures(const float* textures, int textureDimension, unsigned flags) override;
  HRESULT SetUV(const float* uv, unsigned flags) override;
  void Empty() override;
  HRESULT AddTextureCoordinateSet(const QORVisTextureCoordinateSet* set) override;
  // Puts the two standard sets there, empty; the extra sets go unless all is kept.
  virtual void ResetTextCoordSets(bool keep);

  // False while the arrays are the caller's.
  bool IsOwner() const { return _state.owner; }
  void SetOwner(bool owner) { _state.owner = owner; }
  // An array of the buffer goes, one of the caller is only forgotten.
  void FreeArray(float*& array) const;
  // For a buffer that only the GPU needs from now on. The counts stay.
  void DropUploadedArrays();

 private:
  // Beside positions and normals. Most buffers do without.
  struct Extras {
    float* tangents = nullptr;  // all tangents, then all binormals
    bool ownsTangents = true;
    std::vector<QORVisTextureCoordinateSet*> sets;  // none, or UV, textures and extra sets; owned
    // While those of a frame lie in their place: the default one, and then all others that it computes. Empty
    // where there were none.
    std::vector<std::unique_ptr<QORVisTextureCoordinateSet>> hostSets;
  };
  struct State {
    uint32_t textureDimensionInFile : 2 = 0;
    uint32_t threeTextureComponents : 1 = 0;
    uint32_t standardSetsGone : 1 = 0;  // emptied, and not allocated again
    uint32_t owner : 1 = 1;
    uint32_t texturesUpdated : 1 = 0;
  };

  Extras& NeedExtras();
  QORVisTextureCoordinateSet* FindSet(size_t index) const;
  QORVisTextureCoordinateSet* FindSet(const QORUnicodeString& identifier) const;
  // The UV set or the textures, which exist from now on.
  QORVisTextureCoordinateSet& NeedSet(size_t index);
  // Unless the frame has done so: an empty set takes its place, or none where there is none.
  void SetAside(const QORUnicodeString& identifier);
  void FreeSets();
  void FreeArrays();
  void FreeVectors();
  // Before positions or normals change.
  void EndSharing(bool keepsVectors);
  void FreeTangents();
  void OwnArrays();
  HRESULT FailToAllocate();

  uint32_t _vertexCount = 0;
  uint32_t _normalCount = 0;
  State _state;
  std::atomic<uint32_t> _references{1};  // threads that read one file share its buffers
  float* _vertices = nullptr;
  float* _normals = nullptr;
  Extras* _extras = nullptr;
  // That of ShareVectors. The last of the two to hold the arrays frees them.
  mutable std::atomic<QORViz3DFaceVertexBuffer*> _reader{nullptr};
};

// The form that applications build and edit.
class QOR_EXPORT QORViz3DFaceMutableVertexBuffer : public QORViz3DFaceVertexBuffer {
 public:
  QORViz3DFaceMutableVertexBuffer() = default;
  QORViz3DFaceMutableVertexBuffer(const QORViz3DFaceMutableVertexBuffer& source) = default;
  explicit QORViz3DFaceMutableVertexBuffer(const QORViz3DFaceVertexBuffer& source);
  QORViz3DFaceMutableVertexBuffer(unsigned vertexCount, unsigned normalCount, float* vertices, float* normals,
                                  float* textures, int textureDimension, float* uv, float* tangents,
                                  unsigned flags);

  void Swap(QORViz3DFaceMutableVertexBuffer* other) { QORViz3DFaceVertexBuffer::Swap(other); }
  using QORViz3DFaceVertexBuffer::ShareVectors;

 protected:
  l_QORVizVertexBufferEditHelper* GetEditHelper_Impl() override;
};
