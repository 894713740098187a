#pragma once

#include "sections/QORVisClippingGeom.h"
#include "sections/QORVisTetrahedron.h"

// Tells each face of a section mesh on which walls it lies. A tetrahedron with a face on a wall, or on the
// box, is limitroph.
class QORVisLimitrophTetrahedraComputer {
 public:
  QORVisLimitrophTetrahedraComputer(const QORVisHeldList<QORVisClippingGeom>& geoms,
                                    const QORVisHeldList<QORVisTetrahedron>& mesh)
      : _geoms(geoms), _mesh(mesh) {}

  // E_FAIL for an empty mesh.
  HRESULT Compute(QORVisHeldList<QORVisTetrahedron>& limitroph) const;

 private:
  QORVisSectionIds FindWalls(const QORVisTetrahedron& cell, int face) const;

  const QORVisHeldList<QORVisClippingGeom>& _geoms;
  const QORVisHeldList<QORVisTetrahedron>& _mesh;
};
