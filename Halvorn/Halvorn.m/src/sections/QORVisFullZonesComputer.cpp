#include "sections/QORVisFullZonesComputer.h"

#include "Math/QORMathPlane.h"

namespace {

using Cell = QORVisTetrahedron;

constexpr double Thin = QORVisPolyhedronVertex::OnJointDistance;

std::vector<Cell*> Flood(Cell* first, int zone) {
  std::vector<Cell*> cells{first};
  first->SetZoneNum(zone);
  for (size_t i = 0; i < cells.size(); ++i) {
    for (int face = 0; face < 4; ++face) {
      Cell* const next = cells[i]->GetAdjacentTetrahedronFromFace(face);
      if (!next || next->IsZoneNumDefined() || !cells[i]->GetFaceSections(face).empty()) continue;
      next->SetZoneNum(zone);
      cells.push_back(next);
    }
  }
  return cells;
}

// Where a wall sticks out a little behind a joint, it has the same zone on both sides and bounds nothing.
void ForgetInnerWalls(Cell& cell) {
  for (int face = 0; face < 4; ++face) {
    const Cell* const next = cell.GetAdjacentTetrahedronFromFace(face);
    if (next && next->GetZoneNum() == cell.GetZoneNum())
      cell.SetGeomAndSectionNumToFaceAsDone(cell.GetFace(face).data(), {});
  }
}

}  // namespace

HRESULT QORVisFullZonesComputer::Compute(QORRawCollint& fullZones) const {
  fullZones.RemoveAll();
  for (Cell* const cell : _mesh) cell->SetZoneNum(Cell::NoZone);
  for (Cell* const first : _mesh) {
    if (first->IsZoneNumDefined()) continue;
    const Cells zone = Flood(first, fullZones.Size() + 1);
    for (Cell* const cell : zone) ForgetInnerWalls(*cell);
    fullZones.Append(IsFull(zone));
  }
  return _mesh.IsEmpty() ? E_FAIL : S_OK;
}

// Where walls meet at a flat angle, slivers remain. A face that is one tells no side; a zone that is one is
// empty.
bool QORVisFullZonesComputer::IsFull(const Cells& zone) const {
  double volume = 0, surface = 0;
  for (const Cell* const cell : zone) {
    volume += cell->GetVolume();
    for (int face = 0; face < 4; ++face) {
      if (cell->GetFaceSections(face).empty()) continue;
      const auto [a, b, c] = cell->GetFace(face);
      const QORMathVector u = b->GetVertex() - a->GetVertex(), v = c->GetVertex() - a->GetVertex();
      const double area = (u ^ v).Norm() / 2;
      surface += area;
      if (area <= Thin * (u.Norm() + v.Norm())) continue;
      for (const QORVisSectionId wall : cell->GetFaceSections(face))
        if (LiesBeforeWall(*cell, face, u ^ v, wall)) return false;
    }
  }
  return volume > Thin * surface;
}

// However little: a corner of another profile may lie just beside the wall. Plane and face must agree: a long
// cell may reach to where the wall has bent, and a narrow face may be tilted.
bool QORVisFullZonesComputer::LiesBeforeWall(const Cell& cell, int face, const QORMathVector& faceNormal,
                                             QORVisSectionId wall) const {
  QORMathPlane plane;
  QORMathVector normal;
  if (wall.geom >= _geoms.Size() || FAILED(_geoms[wall.geom]->GetSectionPlane(wall.section, plane, normal)))
    return false;
  const QORMathPoint& top = cell.GetCorner(face);
  const QORMathVector inwards = faceNormal * (faceNormal * (top - cell.GetCorner((face + 1) % 4)));
  return normal * inwards > 0 && normal * (top - plane.GetOrigin()) > 0;
}
