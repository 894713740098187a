#pragma once

#include "composites/QORCompMesh.h"

// Which triangles of a mesh use a vertex, and what follows from that. Numbers outside the mesh are answered
// with E_FAIL.
class QOR_EXPORT QORCompConnectivity : public QORSGComposite {
 public:
  using Numbers = std::vector<unsigned>;

  static constexpr QORTraitRawInfo Trait() {
    return {"2CC1869C-4449-48BB-87D6-81CAD3F576DB", QORTraitRawInfo::Single};
  }

  virtual unsigned GetNbVertices() const = 0;
  virtual unsigned GetNbTriangles() const = 0;
  // The triangles of each vertex, one list for each.
  virtual void SetConnectivity(unsigned vertexCount, unsigned triangleCount, const Numbers* lists) = 0;
  virtual QORCompositeTPtr<QORCompMesh> GetMesh() = 0;
  // Takes the mesh's triangles, but leaves the counts and lists: set those, too.
  virtual void SetMesh(const QORCompositeTPtr<QORCompMesh>& mesh) = 0;

  virtual HRESULT GetTrianglesOfVertex(unsigned vertex, Numbers& triangles) const = 0;
  // How many other vertices the vertex shares a triangle with, and which.
  virtual HRESULT GetVertexValence(unsigned vertex, unsigned& valence) const = 0;
  virtual HRESULT GetNeighborVerticesOfVertex(unsigned vertex, Numbers& neighbors) const = 0;
  virtual HRESULT GetVerticesOfTriangle(unsigned triangle, unsigned vertices[3]) const = 0;
};

class QOR_EXPORT QORCompConnectivityDefaultImpl
    : public QORSGCompositeHost1<QORCompConnectivity, QORSGComposite> {
 public:
  QORCompConnectivityDefaultImpl() = default;
  // Corners beyond the count are in no list.
  QORCompConnectivityDefaultImpl(unsigned vertexCount, const QORCompositeTPtr<QORCompMesh>& mesh);

  unsigned GetNbVertices() const override { return static_cast<unsigned>(_triangles.size()); }
  unsigned GetNbTriangles() const override { return _triangleCount; }
  void SetConnectivity(unsigned vertexCount, unsigned triangleCount, const Numbers* lists) override;
  QORCompositeTPtr<QORCompMesh> GetMesh() override { return _mesh; }
  void SetMesh(const QORCompositeTPtr<QORCompMesh>& mesh) override;

  HRESULT GetTrianglesOfVertex(unsigned vertex, Numbers& triangles) const override;
  HRESULT GetVertexValence(unsigned vertex, unsigned& valence) const override;
  HRESULT GetNeighborVerticesOfVertex(unsigned vertex, Numbers& neighbors) const override;
  HRESULT GetVerticesOfTriangle(unsigned triangle, unsigned vertices[3]) const override;

 private:
  unsigned _triangleCount = 0;
  std::vector<Numbers> _triangles;  // of each vertex
  Numbers _corners;                 // three vertices a triangle
  QORCompositeTPtr<QORCompMesh> _mesh;
};
