/*
 * Runs a chain of computations, each of which first asks for the one before it and keeps its
 * result: the mesh, its limitroph cells, the zones with their surfaces, and the partition of the
 * screen for the latest view. New geometries throw the whole chain away at once. The point queries
 * only read these results, so the zones must have been computed before them. What goes out to
 * callers is collected in vectors and copied into plain arrays at the end.
 */
#include "sections/QORVisProfileSectionManager.h"

#include <unordered_map>

#include "Math/QORMathPlane.h"
#include "sections/QORVisFullZonesComputer.h"
#include "sections/QORVisLimitrophTetrahedraComputer.h"
#include "sections/QORVisScreenPartitionComputer.h"
#include "sections/QORVisTetrahedronMeshComputer.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Manager = QORVisProfileSectionManager;

// The barycentric weights of a point: each is its height over a face, measured by the opposite corner.
std::array<double, 4> Weigh(const QORMathPoint& point, const std::array<QORMathPoint, 4>& corners) {
  std::array<double, 4> weights;
  for (int i = 0; i < 4; ++i) {
    const auto corner = [&](int step) { return corners[(i + step) % 4]; };
    const QORMathVector normal = (corner(2) - corner(1)) ^ (corner(3) - corner(1));
    // The normal stands above and below the line, so its length and direction cancel out, and the
    // order of the corners doesn't matter. The weight is 1 at its own corner and 0 on the face
    // opposite; in the middle of the cell each is 0.25.
    weights[i] = normal * (point - corner(1)) / (normal * (corner(0) - corner(1)));
  }
  return weights;
}

// Cells are up to hundreds of times as large as the model, so the tolerance is a fine one. The weights in a
// flat cell are mere rounding, and don't add up to 1.
Manager::Location Locate(const std::array<double, 4>& weights) {
  constexpr double SumTolerance = 0.01;
  const double tolerance = QORGetDefaultTolerance().GetAlignment();
  if (std::abs(weights[0] + weights[1] + weights[2] + weights[3] - 1) > SumTolerance) return Manager::Outside;
  // A weight that is not a number passes the test of the sum, but fails this comparison, so such a
  // cell counts as Outside.
  if (!std::ranges::all_of(weights, [&](double weight) { return weight > -tolerance; }))
    return Manager::Outside;
  return std::ranges::min(weights) < tolerance ? Manager::OnBoundary : Manager::Inside;
}

template <class T>
T* NewArray(const std::vector<T>& values) {
  if (values.empty()) return nullptr;
  T* const array = new T[values.size()];
  std::ranges::copy(values, array);
  return array;
}

void AppendFloats(std::vector<float>& floats, auto... values) {
  floats.insert(floats.end(), {static_cast<float>(values)...});
}

}  // namespace

HRESULT Manager::SetClippingGeomList(const list<QORVisClippingGeom>& geoms) {
  // Moving a fresh manager over this one drops each kept result together with the old geometries.
  // A field added later is reset in the same way.
  Manager fresh;
  fresh._geoms.AppendAll(geoms);
  *this = std::move(fresh);
  return S_OK;
}

HRESULT Manager::ComputeTetrahedronList() {
  // An empty list means not computed yet, so a computation that yielded nothing is run again at
  // the next call.
  return _mesh.IsEmpty() ? QORVisTetrahedronMeshComputer(_geoms).Compute(_mesh) : S_OK;
}

HRESULT Manager::ComputeLimitrophTetrahedronList() {
  if (!_limitroph.IsEmpty()) return S_OK;
  if (const HRESULT result = ComputeTetrahedronList(); FAILED(result)) return result;
  return QORVisLimitrophTetrahedraComputer(_geoms, _mesh).Compute(_limitroph);
}

HRESULT Manager::ComputeFullZones() {
  if (_fullZones.Size() > 0) return S_OK;
  if (const HRESULT result = ComputeLimitrophTetrahedronList(); FAILED(result)) return result;
  HRESULT result = QORVisFullZonesComputer(_geoms, _mesh).Compute(_fullZones);
  if (SUCCEEDED(result))
    result = QORVisFullZonesSurfaceComputer(_geoms, _limitroph, _fullZones).Compute(_surfaces);
  _endlessSurfaces = QORVisWallExtender(_geoms).Extend(_surfaces);
  _box = QORVisSectionBox::Around(_geoms);
  return result;
}

HRESULT Manager::ComputeSurfaces() {
  if (const HRESULT result = ComputeFullZones(); FAILED(result)) return result;
  // Triangles on the box alone don't count: at least one full zone must have a triangle on a
  // section.
  return std::ranges::all_of(_surfaces, [](const auto& surface) { return surface.onSections.IsEmpty(); })
             ? E_FAIL
             : S_OK;
}

HRESULT Manager::GetTetrahedronList(list<QORVisTetrahedron>& tetrahedra) {
  const HRESULT result = ComputeTetrahedronList();
  tetrahedra = _mesh.ToList();
  return result;
}

HRESULT Manager::GetLimitrophTetrahedronList(list<QORVisTetrahedron>& tetrahedra) {
  const HRESULT result = ComputeLimitrophTetrahedronList();
  tetrahedra = _limitroph.ToList();
  return result;
}

HRESULT Manager::GetFullZones(QORRawCollint& fullZones) {
  const HRESULT result = ComputeFullZones();
  fullZones = _fullZones;
  return result;
}

HRESULT Manager::IsFullTetrahedron(const QORVisTetrahedron* tetrahedron, int& full) const {
  // Zones count from 1. A null cell is taken as zone 0 and so fails the same range check.
  const int zone = tetrahedron ? tetrahedron->GetZoneNum() : 0;
  if (zone < 1 || zone > _fullZones.Size()) return E_FAIL;
  full = _fullZones[zone] != 0;
  return S_OK;
}

HRESULT Manager::ComputeVertexInsideTetrahedra(const QORMathPoint& point, const QORMathPoint& a,
                                               const QORMathPoint& b, const QORMathPoint& c,
                                               const QORMathPoint& d, int& where) {
  where = Outside;
  // Cheap rejection by the bounding box of the cell, before any weights are computed. It has no
  // tolerance: a point just beyond the box is Outside, even where the weights would still call it
  // OnBoundary.
  for (int axis = 0; axis < 3; ++axis) {
    const auto [low, high] = std::minmax({a[axis], b[axis], c[axis], d[axis]});
    if (point[axis] < low || point[axis] > high) return S_OK;
  }
  where = Locate(Weigh(point, {a, b, c, d}));
  return S_OK;
}

HRESULT Manager::ComputeVertexInsideTetrahedra(const QORMathPoint& point, const QORVisTetrahedron* cell,
                                               int& where) {
  if (!cell) return E_FAIL;
  return ComputeVertexInsideTetrahedra(point, cell->GetCorner(0), cell->GetCorner(1), cell->GetCorner(2),
                                       cell->GetCorner(3), where);
}

// From cell to cell towards the point; null unless that ends inside one. It starts at the nearest of some. A
// walk may go round in a circle, and is given up when it has had time to cross the mesh.
const QORVisTetrahedron* Manager::WalkTo(const QORMathPoint& point) const {
  const QORVisTetrahedron* cell = _mesh[0];
  // The number of samples grows with the cube root of the mesh: 1100 cells give 30, about 36
  // places apart. The fourth corner stands for the position of a cell when distances are compared.
  const int starts = 3 * static_cast<int>(std::cbrt(_mesh.Size()));
  for (int i = 1; i < starts; ++i) {
    const QORVisTetrahedron* const other = _mesh[static_cast<int>(int64_t{i} * _mesh.Size() / starts)];
    if (point.SquareDistanceTo(other->GetCorner(3)) < point.SquareDistanceTo(cell->GetCorner(3)))
      cell = other;
  }
  for (int steps = _mesh.Size() / 4 + 4; cell && steps > 0; --steps) {
    const auto weights =
        Weigh(point, {cell->GetCorner(0), cell->GetCorner(1), cell->GetCorner(2), cell->GetCorner(3)});
    // On a boundary the neighbours may belong to different zones, so the walk gives no answer and
    // the caller has to look at them all.
    if (const Location where = Locate(weights); where != Outside) return where == Inside ? cell : nullptr;
    // The lowest weight belongs to the face that the point lies furthest beyond, relative to the
    // height of the cell. Crossing it leads towards the point, and a missing neighbour ends the
    // loop.
    cell = cell->GetAdjacentTetrahedronFromFace(std::ranges::min_element(weights) - weights.begin());
  }
  return nullptr;
}

HRESULT Manager::ComputeVertexInsideZoneNum(const QORMathPoint& point, int& zone) const {
  zone = 0;
  if (_fullZones.Size() == 0) return E_FAIL;
  for (int where; const QORVisTetrahedron* const cell : _mesh) {
    ComputeVertexInsideTetrahedra(point, cell, where);
    if (where == Inside) return cell->GetZoneNum(zone);
  }
  return E_FAIL;
}

bool Manager::IsCut(const QORMathPoint& point) const {
  if (_fullZones.Size() == 0) return false;
  if (!_box.Holds(point)) return QORVisWallExtender::IsOutside(point, _endlessSurfaces);
  if (const QORVisTetrahedron* const cell = WalkTo(point)) return !_fullZones[cell->GetZoneNum()];
  // Reached when the walk found no cell with the point inside. A point on a boundary is cut only
  // if no cell that touches it is full, so the search goes on until it meets a full cell or one
  // that has the point inside. A point in no cell at all counts as not cut.
  bool isCut = false;
  for (int where; const QORVisTetrahedron* const cell : _mesh) {
    ComputeVertexInsideTetrahedra(point, cell, where);
    if (where == Outside) continue;
    isCut = !_fullZones[cell->GetZoneNum()];
    if (!isCut || where == Inside) break;
  }
  return isCut;
}

HRESULT Manager::ComputeFullZoneSurfaces(float*& vertices, float*& normals, int& floatCount, int*& indices,
                                         int*& zoneTriangleCounts, int& zoneCount) {
  if (const HRESULT result = ComputeSurfaces(); FAILED(result)) return result;
  std::vector<float> points, directions;
  std::vector<int> corners, counts;
  std::unordered_map<const QORVisPolyhedronVertex*, int> offsets;
  const auto add = [&](const QORVisTriangle3D* triangle) {
    for (int i = 0; i < 3; ++i) {
      // The size before appending is the offset of a new vertex: 0, 3, 6 and so on. Points and
      // directions grow together, so one offset serves both. The map spans all zones, so a vertex
      // that two of them share is written once.
      const auto [entry, isNew] = offsets.try_emplace(triangle->GetVertex(i), points.size());
      corners.push_back(entry->second);
      if (!isNew) continue;
      const QORMathPoint& point = triangle->GetVertex(i)->GetVertex();
      const QORMathVector& normal = triangle->GetFullNormal();
      AppendFloats(points, point.x, point.y, point.z);
      AppendFloats(directions, normal.x, normal.y, normal.z);
    }
  };
  for (const QORVisZoneSurface& surface : _surfaces) {
    // Walls go before the box, so that a vertex on both takes the normal of a wall within its
    // zone.
    std::ranges::for_each(surface.onSections, add);
    std::ranges::for_each(surface.onBox, add);
    counts.push_back(surface.onSections.Size() + surface.onBox.Size());
  }
  vertices = NewArray(points);
  // Has as many floats as the vertices, so one count describes both arrays. It counts floats: four
  // vertices give 12.
  normals = NewArray(directions);
  floatCount = static_cast<int>(points.size());
  indices = NewArray(corners);
  zoneTriangleCounts = NewArray(counts);
  zoneCount = static_cast<int>(counts.size());
  return S_OK;
}

HRESULT Manager::ComputeScreenPartitioningTriangle2D(const QORVisSectionView& view) {
  std::vector<double> state = view.GetState();
  // Only the latest view is kept, and its state must match exactly. A partition that came out
  // empty is computed again.
  if (!_partition.IsEmpty() && state == _viewOfPartition) return S_OK;
  if (const HRESULT result = ComputeSurfaces(); FAILED(result)) return result;
  const auto isCut = [this](const QORMathPoint& point) { return IsCut(point); };
  _partition = QORVisScreenPartitionComputer(_endlessSurfaces, isCut, view).Compute();
  _viewOfPartition = std::move(state);
  return S_OK;
}

int Manager::ListPlanes(const QORVisTriangle2D& cell, const QORVisSectionView& view,
                        std::vector<float>& planes) const {
  struct Met {
    double depth;
    QORMathPlane plane;
    int attribute;
  };
  // Planes move by their directions, which is right under any matrix.
  const auto moved = [](const QOR4x4Matrix& matrix, const QORMathPlane& plane) {
    return QORMathPlane(matrix * plane.GetOrigin(), matrix * plane.GetFirstDirection(),
                        matrix * plane.GetSecondDirection());
  };
  const auto [from, to] = view.GetRay(cell.GetCenter());
  std::vector<Met> walls;
  for (const auto& [wall, attribute] : cell.GetSections()) {
    QORMathPlane plane;
    if (QORMathVector normal; FAILED(_geoms[wall.geom]->GetSectionPlane(wall.section, plane, normal)))
      continue;
    plane = moved(view.matrix, plane);
    const double approach = (to - from) * plane.GetNormal();
    walls.push_back(
        {approach == 0 ? 1 : (plane.GetOrigin() - from) * plane.GetNormal() / approach, plane, attribute});
  }
  // Stable, so walls of equal depth keep the order that the cell lists them in.
  std::ranges::stable_sort(walls, {}, &Met::depth);
  for (const Met& wall : walls) {
    const QORMathPlane seen = moved(view.viewpoint.GetInverseMatrix(), wall.plane);
    // Which way the wall faces is judged before the move into the frame of the eye, and the flip
    // is then applied to the moved normal.
    const QORMathVector normal =
        view.Faces(wall.plane.GetOrigin(), wall.plane.GetNormal()) < 0 ? -seen.GetNormal() : seen.GetNormal();
    // A point p lies on the plane where normal * p plus the fourth float is 0. The plane z = -5
    // with the normal (0, 0, 1) has 5 there.
    AppendFloats(planes, normal.x, normal.y, normal.z, -(normal * QORMathVector(seen.GetOrigin())));
  }
  int own;
  cell.GetFrontClippingAtt(own);
  // The nearest wall decides; the cell's own flag counts only when no wall with a plane was found.
  return walls.empty() ? own : walls.front().attribute;
}

HRESULT Manager::ComputeScreenBasedPartitioning(QOR3DViewpoint* viewpoint, QOR3DViewport* viewport,
                                                const QOR4x4Matrix& matrix, float width, float height,
                                                float pixelsPerMM, float ratio, float*& positions,
                                                int& triangleCount, int*& planeCounts, int& planeTotal,
                                                int*& attributes, float*& planes) {
  // Written as a negation so that a size that is not a number is refused too. The outputs are
  // still untouched here, while a later failure leaves them null and zero.
  if (!viewpoint || !viewport || !(width > 0 && height > 0)) return E_FAIL;
  positions = planes = nullptr;
  planeCounts = attributes = nullptr;
  triangleCount = planeTotal = 0;
  const QORVisSectionView view{*viewpoint, *viewport, matrix, width, height, pixelsPerMM, ratio};
  if (const HRESULT result = ComputeScreenPartitioningTriangle2D(view); FAILED(result)) return result;

  std::vector<float> corners, equations;
  std::vector<int> counts, flags;
  for (const QORVisTriangle2D* const cell : _partition) {
    for (int i = 0; i < 3; ++i) AppendFloats(corners, cell->GetCorner(i).x, cell->GetCorner(i).y);
    flags.push_back(ListPlanes(*cell, view, equations));
    // The planes of this cell are those added since the last total, so they must be listed first.
    // Cells with 2 and 3 planes bring the floats to 8 and then 20: 8 / 4 - 0 = 2, then 20 / 4 - 2
    // = 3, and the total is 5.
    planeTotal += counts.emplace_back(static_cast<int>(equations.size() / 4) - planeTotal);
  }
  positions = NewArray(corners);
  triangleCount = _partition.Size();
  planeCounts = NewArray(counts);
  attributes = NewArray(flags);
  planes = NewArray(equations);
  return S_OK;
}
