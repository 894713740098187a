#pragma once

#include "sections/QORVisClippingGeom.h"
#include "sections/QORVisTetrahedron.h"

// Numbers the zones of a section mesh whose faces know their walls, and tells which are full: those that no
// normal of a wall points into.
class QORVisFullZonesComputer {
 public:
  QORVisFullZonesComputer(const QORVisHeldList<QORVisClippingGeom>& geoms,
                          const QORVisHeldList<QORVisTetrahedron>& mesh)
      : _geoms(geoms), _mesh(mesh) {}

  // One flag for each zone. E_FAIL for an empty mesh.
  HRESULT Compute(QORRawCollint& fullZones) const;

 private:
  using Cells = std::vector<QORVisTetrahedron*>;

  bool IsFull(const Cells& zone) const;
  int GetSideOfWall(const QORVisTetrahedron& cell, int face, const QORMathVector& faceNormal,
                    QORVisSectionId wall) const;

  const QORVisHeldList<QORVisClippingGeom>& _geoms;
  const QORVisHeldList<QORVisTetrahedron>& _mesh;
};
