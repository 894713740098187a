#pragma once

#include <atomic>
#include <vector>

#include "System/QORHolder.h"
#include "reps/QOR3DRep.h"

namespace QOR3DCanonical {

// The triangles of a shape, as strips of vertex numbers. It never changes. A new one has one reference.
class QOR_EXPORT Mesh {
 public:
  struct Arrays {
    std::vector<float> vertices, normals;  // three floats a vertex each
    std::vector<int> strips, stripLengths;
  };

  explicit Mesh(Arrays arrays) : _arrays(std::move(arrays)) {}
  void AddRef() { ++_references; }
  void Release() {
    if (--_references == 0) delete this;
  }

  HRESULT GetVertices(const float*& vertices, int& floatCount) const;
  HRESULT GetNormals(const float*& normals, int& floatCount) const;
  // There are neither single triangles nor fans.
  HRESULT GetTriangles(const int*& triangles, int& triangleCount, const int*& strips, int& stripCount,
                       const int*& stripLengths, const int*& fans, int& fanCount,
                       const int*& fanLengths) const;

 private:
  ~Mesh() = default;

  std::atomic<int> _references{1};
  const Arrays _arrays;
};

// Vertex numbers as offsets of floats, in an array from malloc; null for none.
QOR_EXPORT HRESULT ConvertToCoordIndices(int count, const int* indices, const int*& offsets);
QOR_EXPORT HRESULT ConvertToCoordIndices(int groupCount, const int* groupSizes, const int* indices,
                                         const int*& offsets);

}  // namespace QOR3DCanonical

// Base of the leaves that hold a shape as a few parameters. A shape makes its triangles in BuildMesh, when
// somebody first needs them.
class QOR_EXPORT QOR3DCanonicalRep : public QOR3DRep {
  QORDeclareClass;

  // With a reference for the caller.
  virtual HRESULT GetMesh(QOR3DCanonical::Mesh*& mesh);

 protected:
  QOR3DCanonicalRep() = default;
  ~QOR3DCanonicalRep() override;

  virtual HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays& arrays) = 0;

 private:
  QORHolder<QOR3DCanonical::Mesh> m_mesh;
};
