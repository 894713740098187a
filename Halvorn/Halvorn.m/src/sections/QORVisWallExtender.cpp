#include "sections/QORVisWallExtender.h"

#include <numbers>
#include <unordered_map>

#include "Math/QORMathPlane.h"

namespace {

using Vertex = QORVisPolyhedronVertex;

constexpr double Farther = 1e5;

}  // namespace

std::vector<QORVisZoneSurface> QORVisWallExtender::Extend(
    const std::vector<QORVisZoneSurface>& surfaces) const {
  std::unordered_map<const Vertex*, QORHolder<const Vertex>> extended;
  const auto extend = [&](const Vertex* vertex) {
    QORHolder<const Vertex>& image = extended[vertex];
    if (!image) {
      auto* const moved = new Vertex(Extend(*vertex));
      moved->AddGeomAndSectionNum(vertex);
      image.reset(moved);
    }
    return image.get();
  };
  const auto extendAll = [&](const QORVisHeldList<QORVisTriangle3D>& triangles) {
    QORVisHeldList<QORVisTriangle3D> images;
    for (const QORVisTriangle3D* const triangle : triangles) {
      auto* const image = images.Adopt(new QORVisTriangle3D(
          extend(triangle->GetVertex(0)), extend(triangle->GetVertex(1)), extend(triangle->GetVertex(2))));
      image->SetFullNormal(triangle->GetFullNormal());
      image->SetSections(triangle->GetSections());
    }
    return images;
  };
  std::vector<QORVisZoneSurface> images;
  for (const auto& [onSections, onBox] : surfaces)
    images.push_back({extendAll(onSections), extendAll(onBox)});
  return images;
}

// One at the end of the mesh goes away from the middle, and back to the walls that it lies on, between their
// ends. It stays on a side of the growing box; but where two of these meet, the walls may lead to one alone.
QORMathPoint QORVisWallExtender::Extend(const Vertex& vertex) const {
  constexpr double Dependent = 1e-5;  // where two profiles share a wall, floats make two planes of it
  std::vector<QORMathVector> sides;
  for (const QORVisSectionId id : vertex.GetSections())
    if (id.geom == _geoms.Size()) sides.push_back(_box.GetNormal(id.section));
  if (sides.empty()) return vertex.GetVertex();

  const QORMathPoint farther = _box.middle + (vertex.GetVertex() - _box.middle) * Farther;
  QORMathPoint point;
  std::vector<QORMathVector> ways;  // each leads to its plane along all those before
  const auto start = [&] {
    point = farther;
    ways.assign(1, sides[0]);
  };
  const auto moveTo = [&](const QORMathPoint& origin, const QORMathVector& normal) {
    QORMathVector way = normal;
    for (const QORMathVector& other : ways) way -= other * (way * other);
    const double length = way.Norm();
    if (length < Dependent) return;
    ways.push_back(way / length);
    point -= ways.back() * (normal * (point - origin) / length);
  };
  const auto forEachWall = [&](auto&& visit) {
    for (const QORVisSectionId id : vertex.GetSections()) {
      QORMathPlane plane;
      QORMathVector normal;
      if (id.geom < _geoms.Size() && SUCCEEDED(_geoms[id.geom]->GetSectionPlane(id.section, plane, normal)))
        visit(id, plane);
    }
  };
  const auto isBeyondEnds = [&](QORVisSectionId id) {
    const QORHolder<const Vertex> moved(new Vertex(point));
    const Vertex* const points[4] = {moved.get()};
    return !_geoms[id.geom]->AreIntersectionPointsInsideSection(id.section, points);
  };
  const auto moveToWalls = [&] {
    forEachWall(
        [&](QORVisSectionId, const QORMathPlane& plane) { moveTo(plane.GetOrigin(), plane.GetNormal()); });
  };
  const auto moveBetweenEnds = [&] {
    bool isBetween = true;
    forEachWall([&](QORVisSectionId id, const QORMathPlane& plane) {
      if (!isBeyondEnds(id)) return;
      moveTo(vertex.GetVertex(), plane.GetSecondDirection());
      isBetween &= !isBeyondEnds(id);
    });
    return isBetween;
  };

  start();
  moveToWalls();
  if (!moveBetweenEnds()) {
    // The planes of other walls lead off a narrow one, which counts most.
    start();
    forEachWall([&](QORVisSectionId id, const QORMathPlane& plane) {
      if (!isBeyondEnds(id)) return;
      moveTo(plane.GetOrigin(), plane.GetNormal());
      moveTo(vertex.GetVertex(), plane.GetSecondDirection());
    });
    moveToWalls();
  }
  for (const QORMathVector& side : sides) moveTo(farther, side);
  return point;
}

// By the solid angles under which it sees the triangles.
bool QORVisWallExtender::IsOutside(const QORMathPoint& point,
                                   const std::vector<QORVisZoneSurface>& surfaces) {
  double halfAngles = 0;
  const auto add = [&](const QORVisTriangle3D* triangle) {
    const auto towards = [&](int i) { return triangle->GetVertex(i)->GetVertex() - point; };
    const QORMathVector a = towards(0), b = towards(1), c = towards(2);
    const double toA = a.Norm(), toB = b.Norm(), toC = c.Norm();
    halfAngles += std::atan2(a * (b ^ c), toA * toB * toC + (a * b) * toC + (b * c) * toA + (c * a) * toB);
  };
  for (const auto& [onSections, onBox] : surfaces) {
    std::ranges::for_each(onSections, add);
    std::ranges::for_each(onBox, add);
  }
  return halfAngles > -std::numbers::pi;
}
