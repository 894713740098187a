#pragma once

#include "mesh/QORViz3DFace.h"
#include "primitives/QOR3DBoundingGP.h"
#include "primitives/QORGPTypes.h"

class IVisSG3DFace;
class QORMathPolyBuffers;
class QORUnicodeString;

// Tessellated face: triangles, strips and fans over a vertex buffer, which several faces may share. Reading
// the indices for the first time rewrites them: the first GetReadOnly or ComputeBox must not run on two
// threads.
class QOR_EXPORT QOR3DFaceGP : public QOR3DBoundingGP {
  QORDeclareClass;

  QOR3DFaceGP() = default;
  // The copy shares the buffer and has indices of its own.
  QOR3DFaceGP(const QOR3DFaceGP& source);
  // Adopts the primitive's reference when it is a face, and shares the buffer.
  QOR3DFaceGP(QORVizVertexBuffer* buffer, QORVizPrimitive* face);
  // Indices are offsets of floats, 3 a vertex, and are copied. One normal of 3 floats is that of all
  // vertices.
  QOR3DFaceGP(QORVizVertexBuffer* buffer, const int* triangles, int triangleCount, const int* strips,
              int stripCount, const int* stripLengths, const int* fans, int fanCount, const int* fanLengths,
              const float* normal);
  QOR3DFaceGP(const QORMathPolyBuffers* buffers, float unused);
  // The mode is made of QORFaceArraysMode. Tangents, 3 floats a vertex, with all binormals behind them, come
  // from malloc and are taken over, unless all arrays are borrowed.
  QOR3DFaceGP(const float* vertices, int vertexFloats, const float* normals, int normalFloats,
              const int* triangles, int triangleCount, const int* strips, int stripCount,
              const int* stripLengths, const int* fans, int fanCount, const int* fanLengths,
              const float* textures, int textureDimension, char allocMode, const float* tangents,
              const float* uv);
  QOR3DFaceGP(const float* vertices, int vertexFloats, const float* normals, int normalFloats,
              const int* triangles, int triangleCount, const int* strips, int stripCount,
              const int* stripLengths, const int* fans, int fanCount, const int* fanLengths,
              const float* textures, int textureDimension, char allocMode, const float* tangents,
              float unused, const float* uv);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QOR3DBoundingGP::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  IVisSG3DFace* GetIVisSG3DFace() const;
  void Draw(QORRender& render) override;
  int DetailCulling(QORRender* render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  unsigned GetSizeInBytes(int mode) const override;
  QORViz3DFace* GetVizPrimitive(int& owned) const override;

  void ComputeBox() override;
  virtual void ComputeBox(float scale);

  using QOR3DBoundingGP::GetReadOnly;
  void GetReadOnly(int* allocated, const float** vertices, int* vertexFloats, const float** normals,
                   int* normalFloats, const int** triangles, int* triangleCount, const int** strips,
                   int* stripCount, const int** stripLengths, const int** fans, int* fanCount,
                   const int** fanLengths, const float** textures, int* textureFloats,
                   int* textureDimension) const override;
  void GetReadOnly(int* allocated, const float** vertices, int* vertexFloats, const float** normals,
                   int* normalFloats, const int** triangles, int* triangleCount, const int** strips,
                   int* stripCount, const int** stripLengths, const int** fans, int* fanCount,
                   const int** fanLengths, void** unused = nullptr) const;
  void GetVerticesReadOnly(int* allocated, const float** vertices, int* vertexFloats) const override;
  void GetUVReadOnly(int* allocated, const float** uv, int* uvFloats) const override;
  int HasVertices() const override;
  int HasNormals() const override;
  int HasTextures() const;
  void GetTextureCoordinatesReadOnly(const float** textures, int* dimension) const override;
  void GetTextureCoordinatesReadOnly(const float** textures) const override;
  QORVizVertexBuffer* GetVertexBuffer() const override { return _vertexBuffer; }
  // The number of indices, a triangle counting three.
  unsigned GetNVert() const;

  // Without a name the default set; without a context object the plain mapping.
  void ComputeTextureCoordinates(const QORMappingOperator& mapping) override;
  bool HandleHostTextures(QORHostTextures step) override;
  virtual void ComputeTextureCoordinates(const QORMappingOperator* mapping, QORBaseUnknown* context,
                                         const QORUnicodeString& set);
  virtual void ComputeTextureCoordinates(const QORMappingOperator* mapping, QORBaseUnknown* context);
  virtual void ComputeTextureCoordinates(const QORMappingOperator& mapping, const QORUnicodeString& set);

  // Kept for older callers; they do nothing.
  void GetTextureCoordinates(const QORMappingOperator&, float*&, int&) const {}
  using QOR3DBoundingGP::SetTextureCoordinates;
  virtual void AddTextureCoordinates(float* textures, int count, const QORMappingOperator& mapping);
  virtual void RemoveTextureCoordinates(const QORMappingOperator& mapping);
  virtual void SetTextureCoordinates(float* textures, int count, char mode);
  virtual void SetUV(float* uv);
  virtual void FlagTextureCoordinates(const QORMappingOperator& mapping);
  virtual void CleanUnflaggedTextureCoordinates();
  virtual void ResetTextureCoordinatesFlag();
  virtual void SortAndStrip();

  // Drops the indices once the face lives on the GPU.
  void EmptyVBO();
  int GetIsEmpty() const { return (_storage & EmptyFlag) != 0; }
  char GetAllocMode() const { return _allocMode; }
  void SetAllocMode(char mode) { _allocMode = mode; }
  char GetOrientation() const { return _orientation; }
  void SetOrientation(char orientation) { _orientation = orientation; }
  // Where a render keeps its copy of the face.
  unsigned GetStorageID() const { return _storage & ~EmptyFlag; }
  void SetStorageID(unsigned id) { _storage = (_storage & EmptyFlag) | (id & ~EmptyFlag); }
  int StorageIDisValid() const { return GetStorageID() != 0 && GetStorageID() != ~EmptyFlag; }

 protected:
  ~QOR3DFaceGP() override;

  // Drops the copy of the renders; every change ends with it.
  virtual void ResetStorage();
  void SetVertexBuffer(QORVizVertexBuffer* buffer) override;
  void SetVizPrimitive(QORVizPrimitive* primitive, int copy) override;
  void Empty() override;
  // All but the tag.
  void StreamBody(QORStreamer& streamer);

 private:
  friend class QOR3DFaceGPEditHelper;
  static constexpr uint32_t EmptyFlag = 1u << 31;

  // What goes into a vertex buffer; floats are counted.
  struct Arrays {
    const float* vertices;
    int vertexFloats;
    const float* normals;
    int normalFloats;
    const float* textures;
    int textureDimension;
    const float* tangents;
    const float* uv;
  };
  void Build(const Arrays& arrays, const int* triangles, int triangleCount, const int* strips, int stripCount,
             const int* stripLengths, const int* fans, int fanCount, const int* fanLengths);
  void HoldVertexBuffer(QORVizVertexBuffer* buffer);
  void ReleaseVertexBuffer();
  void MapTextures(const QORMappingOperator& mapping, QORBaseUnknown* context, const QORUnicodeString& set);
  void UnStreamBuffer(QORStreamer& streamer);
  void UnStreamParts(QORStreamer& streamer);
  void UnStreamArrays(QORStreamer& streamer);

  QORVizVertexBuffer* _vertexBuffer = nullptr;
  QORViz3DFace* _face = nullptr;
  uint32_t _storage = 0;
  char _allocMode = 0;
  char _orientation = 1;
};
