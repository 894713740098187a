/*
 * Turns the walled faces of each full zone into triangles, gathers them by zone number, merges
 * them and parts those on sections from those on the box. The cells need their zone numbers, and
 * must have forgotten their inner walls, before Compute runs. A geom number equal to the count of
 * geoms stands for the box.
 */
#include "sections/QORVisFullZonesSurfaceComputer.h"

#include "Math/QORMathPlane.h"
#include "sections/QORVisSectionPolygon.h"

// A cell may lie flat in a wall, so the wall tells where the zone is.
QORVisTriangle3D* QORVisFullZonesSurfaceComputer::MakeTriangle(const QORVisTetrahedron& cell,
                                                               int face) const {
  auto [a, b, c] = cell.GetFace(face);
  const QORMathPoint& origin = a->GetVertex();
  const QORVisSectionId wall = cell.GetFaceSections(face).front();
  // The box has no section plane to ask; there the way from the middle leads outwards.
  QORMathVector outwards = origin - _middle;
  if (QORMathPlane plane; wall.geom < _geoms.Size())
    _geoms[wall.geom]->GetSectionPlane(wall.section, plane, outwards);
  // With outwards (0, 0, 1), the corners (0, 0, 0), (1, 0, 0), (0, 1, 0) give 1, so b and c change
  // places.
  if (((b->GetVertex() - origin) ^ (c->GetVertex() - origin)) * outwards > 0) std::swap(b, c);
  auto* const triangle = new QORVisTriangle3D(a, b, c);
  triangle->SetFullNormal(triangle->ComputeNormal());
  triangle->SetSections(cell.GetFaceSections(face));
  return triangle;
}

HRESULT QORVisFullZonesSurfaceComputer::Compute(std::vector<QORVisZoneSurface>& surfaces) const {
  surfaces.clear();
  if (_limitroph.IsEmpty() || _fullZones.Size() == 0) return E_FAIL;
  std::vector<QORVisHeldList<QORVisTriangle3D>> faces(_fullZones.Size() + 1);
  for (const QORVisTetrahedron* const cell : _limitroph) {
    if (!_fullZones[cell->GetZoneNum()]) continue;
    for (int face = 0; face < 4; ++face)
      if (!cell->GetFaceSections(face).empty()) faces[cell->GetZoneNum()].Adopt(MakeTriangle(*cell, face));
  }
  // Zones count from 1 and empty ones leave no gap: of the flags 0, 1, 1, zone 2 becomes
  // surfaces[0].
  for (int zone = 1; zone <= _fullZones.Size(); ++zone) {
    if (!_fullZones[zone]) continue;
    QORVisZoneSurface& surface = surfaces.emplace_back();
    for (QORVisTriangle3D* const triangle : QORVisSectionPolygon3D::MergeGroups(faces[zone]))
      (triangle->GetSections().front().geom == _geoms.Size() ? surface.onBox : surface.onSections)
          .Append(triangle);
  }
  return S_OK;
}
