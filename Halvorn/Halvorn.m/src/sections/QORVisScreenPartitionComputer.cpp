/*
 * Turns wall triangles in space into a division of the screen. Compute places them by the matrix
 * and cuts them with the viewport's planes, projects what is left to pixels, merges and overlays
 * the result, and last marks the cells that no wall covers. Vertices are shared by pointer through
 * every step, because merging recognises a common edge only by its vertex addresses. The surfaces
 * and the view are held by reference and must outlive the computer.
 */
#include "sections/QORVisScreenPartitionComputer.h"

#include <unordered_map>

#include "geometry/QOR3DViewport.h"
#include "sections/QORVisScreenOverlay.h"
#include "sections/QORVisSectionPolygon.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Computer = QORVisScreenPartitionComputer;
using Vertex = QORVisPolyhedronVertex;

struct ViewPlanes {
  explicit ViewPlanes(const QOR3DViewport& viewport) { viewport.GetPlanesEquation(a, b, c, d, count); }

  static constexpr int Most = 6;
  double a[Most] = {}, b[Most] = {}, c[Most] = {}, d[Most] = {};
  int count = Most;
};

// With a size of 1920, 1919.9995 becomes 1920 and -0.0004 becomes 0, so that vertices cut at the
// edge of the view don't leave slivers along the border.
double SnapToBorder(double coordinate, double size) {
  constexpr double Near = 0.001;
  return std::abs(coordinate) < Near ? 0 : std::abs(coordinate - size) < Near ? size : coordinate;
}

}  // namespace

std::pair<QORMathPoint, QORMathPoint> QORVisSectionView::GetRay(const QORMathPoint2D& pixel) const {
  std::pair<QORMathPoint, QORMathPoint> ray;
  viewpoint.ComputeModelFromPixel(pixel.x, pixel.y, ray.first, ray.second, width, height, pixelsPerMM, ratio);
  return ray;
}

// In perspective the sign is the same for every point of a flat wall, so one vertex is enough to
// judge it. In a parallel view the point plays no part.
double QORVisSectionView::Faces(const QORMathPoint& point, const QORMathVector& normal) const {
  return viewpoint.GetProjectionType() == QORProjectionPerspective
             ? normal * (viewpoint.GetEyePosition() - point)
             : -(normal * QORMathVector(viewpoint.GetSightDirection()));
}

// Holds 38 numbers and four for each plane, so 62 with six planes. It describes the view alone: a
// change of the surfaces or of the cut test doesn't show in it.
std::vector<double> QORVisSectionView::GetState() const {
  std::vector<double> state{width, height, pixelsPerMM, ratio};
  state.insert(state.end(), matrix.GetElements(), matrix.GetElements() + 16);
  for (const QORMathPoint2D& corner :
       {QORMathPoint2D(0, 0), QORMathPoint2D(width, 0), QORMathPoint2D(0, height)}) {
    const auto [from, to] = GetRay(corner);
    state.insert(state.end(), {from.x, from.y, from.z, to.x, to.y, to.z});
  }
  const ViewPlanes planes(viewport);
  for (int i = 0; i < planes.count; ++i)
    state.insert(state.end(), {planes.a[i], planes.b[i], planes.c[i], planes.d[i]});
  return state;
}

Computer::Triangles2D Computer::Compute() const {
  Triangles2D partition =
      ComputeTriangles2DOverlapping(ProjectTriangles(ComputeVisibleTriangles()), _view.width, _view.height);
  ComputeFrontClippingAtt(partition);
  return partition;
}

// Placed by the matrix, and cut to the viewport.
Computer::Triangles3D Computer::ComputeVisibleTriangles() const {
  const ViewPlanes planes(_view.viewport);
  // One map for each plane, as the same edge may be cut by several planes at different points.
  QORVisSectionPolygon3D::Intersections intersections[ViewPlanes::Most];
  // Each vertex is placed once, so that triangles which shared it before still share its image.
  std::unordered_map<const Vertex*, QORHolder<Vertex>> placed;
  const auto place = [&](const Vertex* vertex) {
    QORHolder<Vertex>& image = placed[vertex];
    if (!image) image.reset(new Vertex(_view.matrix * vertex->GetVertex()));
    return image.get();
  };
  const int second = _view.matrix.GetDeterminant() < 0 ? 2 : 1;  // a mirror turns them over

  Triangles3D visible;
  for (const QORVisZoneSurface& surface : _surfaces) {
    for (const QORVisTriangle3D* const triangle : surface.onSections) {
      QORVisSectionPolygon3D polygon;
      polygon.AddTriangle({place(triangle->GetVertex(0)), place(triangle->GetVertex(second)),
                           place(triangle->GetVertex(3 - second))});
      for (int i = 0; i < planes.count; ++i)
        polygon.CutWithPlane({planes.a[i], planes.b[i], planes.c[i]}, planes.d[i], intersections[i]);
      // Cutting may leave several triangles or none, and only those added since take over the
      // walls of their source.
      const int first = visible.Size();
      polygon.Triangulate(visible);
      for (int i = first; i < visible.Size(); ++i) visible[i]->SetGeomAndSectionNum(triangle);
    }
  }
  return visible;
}

Computer::Triangles2D Computer::ProjectTriangles(const Triangles3D& visible) const {
  // One pixel vertex for each vertex in space, or MergeGroups would find no common edges.
  std::unordered_map<const Vertex*, QORHolder<QORVisTriangle2DVertex>> projected;
  const auto project = [&](const Vertex* vertex) {
    QORHolder<QORVisTriangle2DVertex>& image = projected[vertex];
    if (image) return image.get();
    QORMathPoint2D pixel;
    _view.viewpoint.ComputePixelFromModel(vertex->GetVertex(), pixel, _view.width, _view.height,
                                          _view.pixelsPerMM, _view.ratio);
    image.reset(
        new QORVisTriangle2DVertex(SnapToBorder(pixel.x, _view.width), SnapToBorder(pixel.y, _view.height)));
    return image.get();
  };
  Triangles2D triangles;
  for (const QORVisTriangle3D* const triangle : visible) {
    const QORVisSectionId wall = triangle->GetSections().front();
    // The full normal is negated, so this is true where the wall's normal points away from the
    // eye, and also for a wall seen exactly edge-on.
    const bool showsCutSide =
        _view.Faces(triangle->GetVertex(0)->GetVertex(), -triangle->GetFullNormal()) >= 0;
    triangles
        .Adopt(new QORVisTriangle2D(project(triangle->GetVertex(0)), project(triangle->GetVertex(1)),
                                    project(triangle->GetVertex(2))))
        ->SetGeomAndSectionNum(wall.geom, wall.section, showsCutSide);
  }
  return triangles;
}

Computer::Triangles2D Computer::ComputeTriangles2DOverlapping(const Triangles2D& triangles, float width,
                                                              float height) {
  QORVisScreenOverlay overlay(width, height);
  Triangles2D covering;
  for (QORVisTriangle2D* const triangle : triangles) {
    if (triangle->IsValid()) {
      covering.Append(triangle);
      continue;
    }
    const auto length = [&](int edge) {
      return triangle->GetCorner(edge).SquareDistanceTo(triangle->GetCorner(edge + 1));
    };
    // The longest edge of a flat triangle spans the other two. With corners at 0, 10 and 4 along a
    // line the squared lengths are 100, 36 and 16, so edge 0 is laid. For edge 2 the end is corner
    // 3, which has to mean corner 0.
    const int longest = std::ranges::max({0, 1, 2}, {}, length);
    overlay.OverlaySegment(triangle->GetCorner(longest), triangle->GetCorner(longest + 1));
  }
  // Merging first removes inner edges, each of which would split cells for nothing.
  for (const QORVisTriangle2D* const triangle : QORVisSectionPolygon2D::MergeGroups(covering))
    overlay.OverlayTriangle(*triangle);
  return overlay.Triangulate();
}

// With no wall between the near and the far plane, the near point at a cell's centre can answer
// for the whole cell. The inverse matrix takes it back to the frame of the geometries, where the
// test works.
void Computer::ComputeFrontClippingAtt(const Triangles2D& partition) const {
  QOR4x4Matrix toGeometries;
  _view.matrix.GetInvertedMatrix(toGeometries);
  for (QORVisTriangle2D* const cell : partition)
    if (cell->GetSections().empty())
      cell->SetFrontClippingAtt(_isCut(toGeometries * _view.GetRay(cell->GetCenter()).first));
}
