#pragma once

#include "sections/QORVisSectionBox.h"
#include "sections/QORVisTetrahedron.h"

class QORVisWallPlan;

// Divides the box of a section mesh with all those walls at once that run along it: into columns of three
// tetrahedra, which stand on a plan of the walls.
class QORVisColumnBuilder {
 public:
  QORVisColumnBuilder(const QORVisHeldList<QORVisClippingGeom>& geoms, const QORVisSectionBox& box)
      : _geoms(geoms), _box(box) {}

  // E_FAIL when the walls cross too often. The geometries that still have to cut the mesh go to `others`.
  HRESULT Build(QORVisHeldList<QORVisTetrahedron>& mesh, std::vector<int>& others) const;

 private:
  using Vertex = QORVisPolyhedronVertex;
  using Ends = QORVisHeldList<Vertex>;

  bool AddToPlan(QORVisWallPlan& plan, int geom) const;
  Ends MakeEnds(const QORVisWallPlan& plan, bool isAbove) const;
  const QORMathDirection& GetAxis(int step) const { return _box.axes[(_box.up + step) % 3]; }
  void MarkSide(Vertex& vertex, int step, bool isPositive) const;

  const QORVisHeldList<QORVisClippingGeom>& _geoms;
  const QORVisSectionBox& _box;
};
