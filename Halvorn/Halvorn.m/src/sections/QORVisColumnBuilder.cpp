/*
 * Turns the walls that run along the box into a first mesh. Build gathers them in a flat plan,
 * scaled so that the box reaches from -1 to 1, and lets the plan divide itself into triangles.
 * MakeEnds then lifts each plan vertex to both ends of the box, and three linked tetrahedra fill
 * the column over each triangle. Geometries that don't fit the plan are only listed for the
 * caller.
 */
#include "sections/QORVisColumnBuilder.h"

#include "sections/QORVisSweptWalls.h"
#include "sections/QORVisWallPlan.h"

HRESULT QORVisColumnBuilder::Build(QORVisHeldList<QORVisTetrahedron>& mesh, std::vector<int>& others) const {
  mesh.Empty();
  others.clear();
  QORVisWallPlan plan(Vertex::OnPlaneDistance / _box.half);
  for (int geom = 0; geom < _geoms.Size(); ++geom)
    if (!AddToPlan(plan, geom)) others.push_back(geom);
  if (!plan.Divide()) return E_FAIL;

  const Ends low = MakeEnds(plan, false), high = MakeEnds(plan, true);
  const auto add = [&](Vertex* a, Vertex* b, Vertex* c, Vertex* d) {
    return mesh.Adopt(QORVisTetrahedron::Create(a, b, c, d));
  };
  for (const QORVisWallPlan::Triangle& triangle : plan.GetTriangles()) {
    // In this order, both columns beside a face give it the same diagonal.
    std::array corners = triangle.vertices;
    std::ranges::sort(corners);
    const auto [a, b, c] = corners;
    // Neighbours in the column share a face: low a, low b, high c between the first two, and low
    // a, high b, high c between the last two.
    QORVisTetrahedron* const column[] = {add(low[a], low[b], low[c], high[c]),
                                         add(low[a], low[b], high[b], high[c]),
                                         add(low[a], high[a], high[b], high[c])};
    column[1]->LinkWith(*column[0]);
    column[1]->LinkWith(*column[2]);
    // Triangle n owns the cells 3n to 3n + 2, for example 6 to 8 for n = 2. This holds because the
    // mesh started empty and only earlier triangles are looked up.
    for (const int neighbour : triangle.earlierNeighbours)
      for (QORVisTetrahedron* const cell : column)
        for (int i = 0; i < 3; ++i) cell->LinkWith(*mesh[3 * neighbour + i]);
  }
  return S_OK;
}

// False for a geometry that runs another way, or whose walls nobody can tell in advance.
bool QORVisColumnBuilder::AddToPlan(QORVisWallPlan& plan, int geom) const {
  constexpr double SameDirection = 1e-12;
  const QORVisSweptWalls walls = _geoms[geom]->GetSweptWalls();
  // The cross product also vanishes for the opposite direction, so that one passes too.
  if (walls.joints.empty() || (walls.direction ^ GetAxis(0)).Norm() > SameDirection) return false;
  std::vector<QORMathPoint2D> joints;
  for (const QORMathPoint& joint : walls.joints) {
    const QORMathVector way = (joint - _box.middle) / _box.half;
    joints.emplace_back(way * GetAxis(1), way * GetAxis(2));
  }
  QORVisSectionIds ids;
  for (const int section : walls.sections) ids.emplace_back(geom, section);
  plan.AddWalls(joints, ids);
  return true;
}

QORVisColumnBuilder::Ends QORVisColumnBuilder::MakeEnds(const QORVisWallPlan& plan, bool isAbove) const {
  Ends ends;
  for (const QORVisWallPlan::Vertex& corner : plan.GetVertices()) {
    const QORMathVector way =
        GetAxis(1) * corner[0] + GetAxis(2) * corner[1] + GetAxis(0) * (isAbove ? 1 : -1);
    Vertex* const end = ends.Adopt(new Vertex(_box.middle + way * _box.half));
    for (const QORVisSectionId wall : corner.walls) end->AddGeomAndSectionNum(wall.geom, wall.section);
    MarkSide(*end, 0, isAbove);
    for (const int axis : {0, 1})
      if (const int side = corner.GetSide(axis)) MarkSide(*end, axis + 1, side > 0);
  }
  return ends;
}

void QORVisColumnBuilder::MarkSide(Vertex& vertex, int step, bool isPositive) const {
  // The box counts as one more geometry after the real ones, whose numbers end at Size() - 1.
  vertex.AddGeomAndSectionNum(_geoms.Size(), QORVisSectionBox::GetSide((_box.up + step) % 3, isPositive));
}
