#pragma once

#include <vector>

#include "System/QORSysTypes.h"
#include "sections/QORVisTetrahedron.h"

// Space as sections divide it: tetrahedra in zones, of which the full ones are kept and the others cut away.
class QOR_EXPORT QORVisProfileSectionManager {
 public:
  enum Location { Outside = 0, Inside = 1, OnBoundary = 2 };

  // The first flag is that of zone 1.
  void SetMesh(std::vector<QORVisTetrahedron> tetrahedra, std::vector<bool> fullZones);
  const std::vector<QORVisTetrahedron>& GetTetrahedra() const { return _tetrahedra; }

  // E_FAIL for a tetrahedron of no known zone.
  HRESULT IsFullTetrahedron(const QORVisTetrahedron* tetrahedron, int& full) const;
  // Writes the Location of the point.
  static HRESULT ComputeVertexInsideTetrahedra(const QORMathPoint& point,
                                               const QORVisTetrahedron* tetrahedron, int& where);

 private:
  std::vector<QORVisTetrahedron> _tetrahedra;
  std::vector<bool> _fullZones;
};
