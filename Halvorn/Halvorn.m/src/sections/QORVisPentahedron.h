#pragma once

#include <optional>

#include "sections/QORVisTetrahedron.h"

// A prism that a cut leaves of a tetrahedron, with the bases a and b and the edges from each a[k] to b[k]. It
// divides itself into tetrahedra whose faces fit those of the cells around it. Faces 0 and 4 are the bases;
// face k + 1 lies between the edges k and k + 1.
class QOR_EXPORT QORVisPentahedron final : public QORVisPolyhedron {
 public:
  using Base = std::array<Vertex*, 3>;
  // Of face k + 1: from a[k] to b[k + 1], or from b[k] to a[k + 1].
  enum Diagonal { Rising, Falling };

  // Null when a vertex is missing or repeated.
  static QORVisPentahedron* Create(const Base& a, const Base& b);
  ~QORVisPentahedron() override;
  // Whether the vertices can be those of a prism, in any order within the bases.
  static int ComputeValidity(const Base& a, const Base& b);

  int GetNumberOfVertices() const override { return 6; }
  double GetVolume() const override;
  // 1 to 3 for a, 4 to 6 for b.
  int BelongToPolyhedron(const Vertex* vertex) const override;
  // Both count from 1.
  HRESULT GetPoint(int base, int index, Vertex*& vertex) const;
  // Round the face; the last is null for a base.
  HRESULT GetPointsFromFace(int face, Vertex* points[4]) const;
  HRESULT GetFaceFromPoints(const Vertex* const points[4], int& face) const;

  // With the diagonals that the pieces of the parent and of its neighbours have already.
  HRESULT DivideInTetrahedron(QORVisTetrahedron& parent);
  HRESULT DivideInTetrahedronWithNeighboursInfo(const std::array<std::optional<Diagonal>, 3>& imposed);
  // Three, or eight around a new vertex where the diagonals turn around the prism.
  const QORVisHeldList<QORVisTetrahedron>& GetNewSubdivision() const { return _pieces; }
  // The pieces that have a triangle on the face: one for a base, else two.
  std::vector<QORVisTetrahedron*> GetSubdivisionTetrahedraFromFace(int face) const;

 private:
  QORVisPentahedron(const Base& a, const Base& b);

  static int DefineLinkPointInSecondBase(const Base& a, const Base& b, int k);
  Vertex* A(int k) const { return _vertices[k % 3]; }
  Vertex* B(int k) const { return _vertices[3 + k % 3]; }
  void DivideInThree(const std::array<Diagonal, 3>& diagonals);
  void DivideAroundCenter(Diagonal diagonal);
  void CreateInternalLink();

  QORVisHeldList<Vertex> _vertices;
  QORVisHeldList<QORVisTetrahedron> _pieces;
};
