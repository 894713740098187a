#pragma once

#include <functional>

#include "sections/QORVisClippingGeom.h"
#include "sections/QORVisTetrahedron.h"

// Divides a box around the clipping geometries, far larger than these, into tetrahedra that no wall
// passes through. The sections of the box are +x, -x, -y, +y, +z and -z.
class QOR_EXPORT QORVisTetrahedronMeshComputer {
 public:
  explicit QORVisTetrahedronMeshComputer(const QORVisHeldList<QORVisClippingGeom>& geoms) : _geoms(geoms) {}

  // E_FAIL without sections, and when the mesh grows too large.
  HRESULT Compute(QORVisHeldList<QORVisTetrahedron>& mesh);

 private:
  using Cells = std::vector<QORVisTetrahedron*>;
  using Intersect = std::function<QORVisTetrahedron::CutResult(QORVisTetrahedron&)>;

  HRESULT BuildMesh();
  void BuildBox();
  HRESULT CutWithAll(bool isInOrder);
  HRESULT CutWithSection(int geom, int section);
  HRESULT Subdivide(const QORMathPlane& plane, QORVisSectionId id, const Intersect& intersect, Cells& pieces);
  void ReplaceByChildren(Cells& pieces);
  Cells ForgetPlanesBesideWalls(int geom);
  bool IsOnWall(const QORVisPolyhedronVertex& vertex, const Cells& around, QORVisSectionId wall) const;

  const QORVisHeldList<QORVisClippingGeom>& _geoms;
  QORVisHeldList<QORVisTetrahedron> _mesh;
};
