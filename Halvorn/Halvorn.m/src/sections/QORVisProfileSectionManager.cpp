#include "sections/QORVisProfileSectionManager.h"

#include <utility>

#include "Math/QORTolerance.h"

void QORVisProfileSectionManager::SetMesh(std::vector<QORVisTetrahedron> tetrahedra,
                                          std::vector<bool> fullZones) {
  _tetrahedra = std::move(tetrahedra);
  _fullZones = std::move(fullZones);
}

HRESULT QORVisProfileSectionManager::IsFullTetrahedron(const QORVisTetrahedron* tetrahedron,
                                                       int& full) const {
  const int zone = tetrahedron ? tetrahedron->GetZoneNum() : 0;
  if (zone < 1 || zone > std::ssize(_fullZones)) return E_FAIL;
  full = _fullZones[zone - 1];
  return S_OK;
}

// By the barycentric weights of the point: each is its height over a face, measured by the opposite corner.
HRESULT QORVisProfileSectionManager::ComputeVertexInsideTetrahedra(const QORMathPoint& point,
                                                                   const QORVisTetrahedron* tetrahedron,
                                                                   int& where) {
  if (!tetrahedron) return E_FAIL;
  const double tolerance = QORGetDefaultTolerance().GetEpsilon();
  where = Inside;
  for (int i = 0; i < 4 && where != Outside; ++i) {
    const auto corner = [&](int step) { return tetrahedron->GetCorner((i + step) % 4); };
    const QORMathVector normal = (corner(2) - corner(1)) ^ (corner(3) - corner(1));
    const double weight = normal * (point - corner(1)) / (normal * (corner(0) - corner(1)));
    if (!(weight >= -tolerance))
      where = Outside;
    else if (weight <= tolerance)
      where = OnBoundary;
  }
  return S_OK;
}
