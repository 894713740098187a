#include "sections/QORVisFullZonesComputer.h"

#include <algorithm>
#include <map>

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
// empty. The tip of a profile may have become a line: there its walls lead back, and bound nothing. Where
// corners almost meet, a face may be tilted: those on a wall tell its side together, by their area.
bool QORVisFullZonesComputer::IsFull(const Cells& zone) const {
  double volume = 0, surface = 0;
  std::map<QORVisSectionId, double> sides;  // of the walls, positive before them
  for (const Cell* const cell : zone) {
    volume += cell->GetVolume();
    for (int face = 0; face < 4; ++face) {
      if (cell->GetFaceSections(face).empty()) continue;
      const auto [a, b, c] = cell->GetFace(face);
      const QORMathVector u = b->GetVertex() - a->GetVertex(), v = c->GetVertex() - a->GetVertex();
      const double area = (u ^ v).Norm() / 2;
      surface += area;
      if (area <= Thin * (u.Norm() + v.Norm())) continue;
      const QORVisSectionIds& walls = cell->GetFaceSections(face);
      for (const QORVisSectionId wall : walls) {
        for (const QORVisSectionId other : walls)
          if (other.geom == wall.geom) sides[wall] += area * GetSideOfWall(*cell, face, u ^ v, other);
      }
    }
  }
  return volume > Thin * surface &&
         std::ranges::none_of(sides, [](const auto& side) { return side.second > 0; });
}

// 1 before it, however little, if it isn't rounding: a corner of another profile may lie just beside the
// wall. -1 behind it. 0 unless plane and face agree: a long cell may reach to where the wall has bent, and a
// narrow face may be tilted.
int QORVisFullZonesComputer::GetSideOfWall(const Cell& cell, int face, const QORMathVector& faceNormal,
                                           QORVisSectionId wall) const {
  QORMathPlane plane;
  QORMathVector normal;
  if (wall.geom >= _geoms.Size() || FAILED(_geoms[wall.geom]->GetSectionPlane(wall.section, plane, normal)))
    return 0;
  const QORMathPoint& top = cell.GetCorner(face);
  const QORMathVector inwards = faceNormal * (faceNormal * (top - cell.GetCorner((face + 1) % 4)));
  const double height = QORMathDirection(normal) * (top - plane.GetOrigin());
  if (std::abs(height) <= QORVisPolyhedronVertex::OnPlaneDistance || !(normal * inwards * height > 0))
    return 0;
  return height > 0 ? 1 : -1;
}
