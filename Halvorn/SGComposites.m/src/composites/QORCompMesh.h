#pragma once

#include "composites/QORSGCompositeHost.h"

enum QORSGMeshPrimitiveType : int32_t {
  QORSGMeshUntyped = 0,
  QORSGMeshTriangles = 1,
  QORSGMeshSegments = 4,
  QORSGMeshOpenLine = 5,
  QORSGMeshClosedLine = 6
};

// A plain mesh: coordinates and normals, three floats each, and for each corner a vertex and a normal. All
// counts are those of floats and indices. Setters copy, and refuse to set nothing; getters copy into an array
// of the caller, which must be of exactly the right size. Nobody checks that indices lie inside the arrays.
class QOR_EXPORT QORCompMesh : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"1425DE98-492E-4DBB-86BA-8847E37E4B01", 7, QORTraitRawInfo::Single};
  }

  // Can't be changed once it is set: E_UNEXPECTED.
  virtual HRESULT SetPrimitiveType(QORSGMeshPrimitiveType type) = 0;
  virtual QORSGMeshPrimitiveType GetPrimitiveType() const = 0;

  virtual HRESULT SetVerticesFromFloats(const float* data, int count) = 0;
  virtual HRESULT GetVerticesAsFloats(float*& out, int count) const = 0;
  virtual int GetVerticesSize() const = 0;
  virtual HRESULT SetNormalsFromFloats(const float* data, int count) = 0;
  virtual HRESULT GetNormalsAsFloats(float*& out, int count) const = 0;
  virtual int GetNormalCount() const = 0;

  virtual HRESULT SetIndicesFromUInt32(const unsigned* data, int count) = 0;
  virtual HRESULT GetIndicesAsUInt32(unsigned*& out, int count) const = 0;
  virtual int GetIndexCount() const = 0;
  virtual HRESULT SetNormalsIndicesFromUInt32(const unsigned* data, int count) = 0;
  virtual HRESULT GetNormalsIndicesAsUInt32(unsigned*& out, int count) const = 0;
  virtual int GetNormalsIndicesCount() const = 0;
};

// The base of what hosts keep of materials beside their meshes.
class QORCompMaterial : public QORSGComposite {};

class QOR_EXPORT QORCompMeshDefaultImpl : public QORSGCompositeHost1<QORCompMesh, QORSGComposite> {
 public:
  HRESULT SetPrimitiveType(QORSGMeshPrimitiveType type) override;
  QORSGMeshPrimitiveType GetPrimitiveType() const override { return _type; }

  HRESULT SetVerticesFromFloats(const float* data, int count) override;
  HRESULT GetVerticesAsFloats(float*& out, int count) const override;
  int GetVerticesSize() const override { return static_cast<int>(_vertices.size()); }
  HRESULT SetNormalsFromFloats(const float* data, int count) override;
  HRESULT GetNormalsAsFloats(float*& out, int count) const override;
  int GetNormalCount() const override { return static_cast<int>(_normals.size()); }

  HRESULT SetIndicesFromUInt32(const unsigned* data, int count) override;
  HRESULT GetIndicesAsUInt32(unsigned*& out, int count) const override;
  int GetIndexCount() const override { return static_cast<int>(_indices.size()); }
  HRESULT SetNormalsIndicesFromUInt32(const unsigned* data, int count) override;
  HRESULT GetNormalsIndicesAsUInt32(unsigned*& out, int count) const override;
  int GetNormalsIndicesCount() const override { return static_cast<int>(_normalIndices.size()); }

 private:
  QORSGMeshPrimitiveType _type = QORSGMeshUntyped;
  std::vector<float> _vertices;
  std::vector<float> _normals;
  std::vector<unsigned> _indices;
  std::vector<unsigned> _normalIndices;
};
