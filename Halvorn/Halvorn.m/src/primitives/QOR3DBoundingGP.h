#pragma once

#include "primitives/QORGraphicPrimitive.h"

class IVisSG3DMesh;
class QORVizVertexBuffer;

// A 3D primitive with geometry and bounds of its own: a box, kept as centre and half extents, and a sphere.
//
// The geometry is read with GetReadOnly and its like. When the flag comes back non-zero the arrays were built
// for this call: hand the same outputs to Clear, ClearVertices or ClearUV afterwards. Counts of positions and
// normals are floats; triangles, strips and fans hold float offsets into the positions.
class QOR_EXPORT QOR3DBoundingGP : public QORGraphicPrimitive {
  QORDeclareClass;

  QOR3DBoundingGP() = default;
  QOR3DBoundingGP(const QOR3DBoundingGP& source);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QORGraphicPrimitive::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  IVisSG3DMesh* GetIVisSG3DMesh() const;
  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  unsigned GetSizeInBytes(int mode) const override;

  // Recomputes box and sphere from the geometry.
  virtual void ComputeBox();
  float* GetBoxCenter() const { return _boxCenter; }
  float* GetBoxDimensions() const { return _boxDimensions; }
  float* GetSphereCenter() const { return _sphereCenter; }
  float GetSphereRadius() const { return _sphereRadius; }
  void SetBoxCenter(const float* center);
  void SetBoxDimensions(const float* halfExtents);
  void SetSphereCenter(const float* center);
  void SetSphereRadius(float radius) { _sphereRadius = radius; }

  // A normal count of 3 means one normal for all. The last three outputs may be null.
  virtual void GetReadOnly(int* allocated, const float** vertices, int* vertexFloats, const float** normals,
                           int* normalFloats, const int** triangles, int* triangleCount, const int** strips,
                           int* stripCount, const int** stripLengths, const int** fans, int* fanCount,
                           const int** fanLengths, const float** textures, int* textureFloats,
                           int* textureDimension) const;
  virtual void GetVerticesReadOnly(int* allocated, const float** vertices, int* vertexFloats) const;
  virtual void GetUVReadOnly(int* allocated, const float** uv, int* uvFloats) const;
  virtual int HasVertices() const;
  virtual int HasNormals() const;
  virtual void GetTextureCoordinatesReadOnly(const float** textures, int* dimension) const;
  virtual void GetTextureCoordinatesReadOnly(const float** textures) const;
  // No reference is added.
  virtual QORVizVertexBuffer* GetVertexBuffer() const;
  static void Clear(int* allocated, const float** vertices, int* vertexFloats, const float** normals,
                    int* normalFloats, const int** triangles, int* triangleCount, const int** strips,
                    int* stripCount, const int** stripLengths, const int** fans, int* fanCount,
                    const int** fanLengths);
  static void ClearVertices(int* allocated, const float** vertices, int* vertexFloats);
  static void ClearUV(int* allocated, const float** uv, int* uvFloats);

 protected:
  ~QOR3DBoundingGP() override;

  // The scale is that of CreateBoundingSphere.
  void SetBoundsAround(const float* points, int floatCount, float scale);
  virtual void SetTextureCoordinates(float* textures, int count);
  virtual void SetVertexBuffer(QORVizVertexBuffer* buffer);

 private:
  void StreamQuantised(QORStreamer& streamer, const float* min, const float* max) const;
  void UnStreamQuantised(QORStreamer& streamer, const float* min, const float* max);
  void SetBounds(const float* min, const float* max, float half);

  mutable float _boxCenter[3] = {};
  mutable float _boxDimensions[3] = {};
  mutable float _sphereCenter[3] = {};
  float _sphereRadius = 0;
};
