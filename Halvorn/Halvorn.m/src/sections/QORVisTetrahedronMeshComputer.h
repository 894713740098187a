#pragma once

#include <functional>

#include "sections/QORVisSectionBox.h"
#include "sections/QORVisTetrahedron.h"

// Divides the box around the clipping geometries into tetrahedra that no wall passes through. Walls that run
// along the box divide it at once, into columns; any others then cut these, one after the other.
class QOR_EXPORT QORVisTetrahedronMeshComputer {
 public:
  explicit QORVisTetrahedronMeshComputer(const QORVisHeldList<QORVisClippingGeom>& geoms)
      : _geoms(geoms), _box(QORVisSectionBox::Around(geoms)) {}

  // E_FAIL without sections, and when the mesh grows too large.
  HRESULT Compute(QORVisHeldList<QORVisTetrahedron>& mesh);

 private:
  using Cells = std::vector<QORVisTetrahedron*>;
  using Intersect = std::function<QORVisTetrahedron::CutResult(QORVisTetrahedron&)>;

  HRESULT BuildMesh();
  HRESULT CutWithAll(const std::vector<int>& geoms, bool isInOrder);
  HRESULT CutWithSection(int geom, int section);
  HRESULT Subdivide(const QORMathPlane& plane, QORVisSectionId id, const Intersect& intersect, Cells& pieces);
  void ReplaceByChildren(Cells& pieces);
  Cells ForgetPlanesBesideWalls(int geom);
  bool IsOnWall(const QORVisPolyhedronVertex& vertex, const Cells& around, QORVisSectionId wall) const;

  const QORVisHeldList<QORVisClippingGeom>& _geoms;
  const QORVisSectionBox _box;
  QORVisHeldList<QORVisTetrahedron> _mesh;
};
