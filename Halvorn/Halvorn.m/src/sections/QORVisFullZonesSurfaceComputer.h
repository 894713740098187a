#pragma once

#include "sections/QORVisSectionBox.h"
#include "sections/QORVisTetrahedron.h"
#include "sections/QORVisTriangle3D.h"

// The surface of a full zone. Its triangles turn counter-clockwise when seen from inside.
struct QORVisZoneSurface {
  QORVisHeldList<QORVisTriangle3D> onSections, onBox;
};

// Gathers the faces that bound each full zone, and merges those of one wall.
class QORVisFullZonesSurfaceComputer {
 public:
  QORVisFullZonesSurfaceComputer(const QORVisHeldList<QORVisClippingGeom>& geoms,
                                 const QORVisHeldList<QORVisTetrahedron>& limitroph,
                                 const QORRawCollint& fullZones)
      : _geoms(geoms),
        _limitroph(limitroph),
        _fullZones(fullZones),
        _middle(QORVisSectionBox::Around(geoms).middle) {}

  // In the order of the zones. E_FAIL without any zone.
  HRESULT Compute(std::vector<QORVisZoneSurface>& surfaces) const;

 private:
  QORVisTriangle3D* MakeTriangle(const QORVisTetrahedron& cell, int face) const;

  const QORVisHeldList<QORVisClippingGeom>& _geoms;
  const QORVisHeldList<QORVisTetrahedron>& _limitroph;
  const QORRawCollint& _fullZones;
  const QORMathPoint _middle;
};
