/*
 * Visits each face of the mesh once and writes its walls to the cells on both sides, which become
 * limitroph if there are any. All cells are initialised before the first face is examined, since a
 * face's mark tells whether its neighbour has dealt with it.
 */
#include "sections/QORVisLimitrophTetrahedraComputer.h"

HRESULT QORVisLimitrophTetrahedraComputer::Compute(QORVisHeldList<QORVisTetrahedron>& limitroph) const {
  limitroph.Empty();
  for (QORVisTetrahedron* const cell : _mesh) cell->InitForFullZoneComputing();
  for (QORVisTetrahedron* const cell : _mesh) {
    for (int face = 0, mark = 0; face < 4; ++face) {
      cell->GetGeomAndSectionNumToFaceAsDone(face, mark);
      if (mark != QORVisTetrahedron::NotExamined) continue;
      const QORVisSectionIds walls = FindWalls(*cell, face);
      for (QORVisTetrahedron* const side : {cell, cell->GetAdjacentTetrahedronFromFace(face)}) {
        if (!side) continue;
        // Set even without walls, or the neighbour would examine the face again.
        side->SetGeomAndSectionNumToFaceAsDone(cell->GetFace(face).data(), walls);
        if (walls.empty() || side->IsAdded()) continue;
        side->SetAdded();
        limitroph.Append(side);
      }
    }
  }
  return _mesh.IsEmpty() ? E_FAIL : S_OK;
}

QORVisSectionIds QORVisLimitrophTetrahedraComputer::FindWalls(const QORVisTetrahedron& cell, int face) const {
  const auto [a, b, c] = cell.GetFace(face);
  QORVisSectionIds walls;
  // A wall of the face must hold all three corners, so those of one are enough to try. Corners on
  // a wall don't prove that the triangle between them is, so the geom decides; the box has none to
  // ask.
  for (const QORVisSectionId id : a->GetSections()) {
    if (b->IsInsideSection(id) && c->IsInsideSection(id) &&
        (id.geom == _geoms.Size() || _geoms[id.geom]->IsTriangleInsideSection(id.geom, id.section, a, b, c)))
      walls.push_back(id);
  }
  std::ranges::sort(walls);
  return walls;
}
