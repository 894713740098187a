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
    if (!image) image.reset(new Vertex(Extend(*vertex)));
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
// ends. It stays on its sides of the growing box.
QORMathPoint QORVisWallExtender::Extend(const Vertex& vertex) const {
  constexpr double Dependent = 1e-7;
  bool isBound[3] = {};
  for (const QORVisSectionId id : vertex.GetSections())
    if (id.geom == _geoms.Size()) isBound[id.section / 2] = true;
  if (!isBound[0] && !isBound[1] && !isBound[2]) return vertex.GetVertex();

  QORMathPoint point = _box.middle + (vertex.GetVertex() - _box.middle) * Farther;
  std::vector<QORMathVector> ways;  // each leads to its plane along all those before
  const auto moveTo = [&](const QORMathPoint& origin, const QORMathVector& normal) {
    QORMathVector way = normal;
    for (int axis = 0; axis < 3; ++axis)
      if (isBound[axis]) way[axis] = 0;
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
  forEachWall(
      [&](QORVisSectionId, const QORMathPlane& plane) { moveTo(plane.GetOrigin(), plane.GetNormal()); });
  forEachWall([&](QORVisSectionId id, const QORMathPlane& plane) {
    const QORHolder<const Vertex> moved(new Vertex(point));
    const Vertex* const points[4] = {moved.get()};
    if (!_geoms[id.geom]->AreIntersectionPointsInsideSection(id.section, points))
      moveTo(vertex.GetVertex(), plane.GetSecondDirection());
  });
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
