// How the picking render leaves out what filters clip away, and finds the cuts that they show.

#include <algorithm>
#include <cmath>
#include <limits>

#include "Math/QORTolerance.h"
#include "System/QORCheck.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "geometry/QORIntersections.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "picking/QORVisFilterPickPath.h"

namespace {

constexpr unsigned VolumesClipAll = 4;  // also what is drawn over everything
constexpr float CapDimension = 2 + 3;   // a face, through a filter
constexpr float SameDepth = 1e-6f;

template <class T>
T Pop(std::vector<T>& stack) {
  T top = std::move(stack.back());
  stack.pop_back();
  return top;
}

// Of the paths from an index on.
void RemovePathsIf(QORPickPathList& hits, int first, auto&& isClipped) {
  list<QORPickPath>& paths = hits.GetPickPathList();
  for (int i = paths.Size(); i-- > first;) {
    QORPickPath* const path = paths[i];
    if (!isClipped(*path)) continue;
    paths.RemoveAt(i);
    path->Release();
  }
}

void MovePlanes(VisClipPlaneDesc& planes, const QOR4x4Matrix& matrix) {
  QOR4x4Matrix inverse;
  matrix.GetInvertedMatrix(inverse);
  QORMathVector u, v, w;
  QORMathPoint origin;
  inverse.GetComponents(u, v, w, origin);
  for (int i = 0; i < planes.count; ++i) {
    const QORMathPointf point = matrix * QORMathPointf(planes.points[i]);
    const QORMathVector normal(planes.normals[i]);
    const QORMathVectorf moved(QORMathVector(u * normal, v * normal, w * normal));
    std::copy_n(&point.x, 3, planes.points[i]);
    std::copy_n(&moved.x, 3, planes.normals[i]);
  }
}

// Where a ray enters and leaves what sets of planes keep.
struct PlaneCrossing {
  double depth;
  size_t set = 0;
  int plane = -1;  // none: the ray begins, or ends, on the kept side
};
struct PlaneCrossings {
  PlaneCrossing entry{-std::numeric_limits<double>::infinity()};
  PlaneCrossing exit{std::numeric_limits<double>::infinity()};
};

// None when the planes keep nothing of the ray.
PlaneCrossings CollectClippingPlaneCrossings(const std::vector<VisClipPlaneDesc>& sets,
                                             const QORMathPoint& origin, const QORMathVector& ray) {
  PlaneCrossings crossings;
  for (size_t set = 0; set < sets.size(); ++set) {
    for (int i = 0; i < sets[set].count; ++i) {
      const QORMathVector normal(sets[set].normals[i]);
      const double height = (origin - QORMathPoint(sets[set].points[i])) * normal, climb = ray * normal;
      if (height < 0 && climb <= 0) return {};
      const double depth = -height / climb;
      if (height < 0 && depth > crossings.entry.depth) crossings.entry = {depth, set, i};
      if (height > 0 && climb < 0 && depth < crossings.exit.depth) crossings.exit = {depth, set, i};
    }
  }
  return crossings.entry.depth <= crossings.exit.depth ? crossings : PlaneCrossings();
}

// Puts a point of the root's frame into a path, which holds it in the frame of its element.
void SetGlobalIntersection(QORPickPath& path, const QORMathPoint& point, double depth) {
  QOR4x4Matrix toElement;
  path.GetMatrix().GetInvertedMatrix(toElement);
  path.SetIntersection(toElement * point);
  path.SetDeep(static_cast<float>(depth));
}

void SetGlobalNormal(QORPickPath& path, const QORMathVector& normal) {
  QORMathVector u, v, w;
  QORMathPoint origin;
  path.GetMatrix().GetComponents(u, v, w, origin);
  path.SetNormal(QORMathDirectionf(QORMathVectorf(QORMathVector(u * normal, v * normal, w * normal))));
}

// A ray through an edge meets the triangles on both sides of it.
bool IsSameCrossing(const QORPickPath* a, const QORPickPath* b) {
  return std::abs(a->GetDeep() - b->GetDeep()) <= SameDepth && a->IsFrontSide() == b->IsFrontSide() &&
         (*a)[a->Size() - 1] == (*b)[b->Size() - 1];
}

// The last surface that the ray has crossed before a depth, when it is inside a solid there.
const QORPickPath* FindSolidAt(const std::vector<const QORPickPath*>& sortedSurfaces, double depth) {
  int solids = 0;
  const QORPickPath* last = nullptr;
  for (const QORPickPath* surface : sortedSurfaces) {
    if (surface->GetDeep() >= depth) break;
    solids += surface->IsFrontSide() ? 1 : -1;
    last = surface;
  }
  return solids != 0 ? last : nullptr;
}

// The depths at which the line through the ray passes the skin of the volume.
void CollectCrossings(const QORVisClippingVolume& volume, const QORMathPoint& origin,
                      const QORMathVector& ray, std::vector<float>& depths) {
  std::vector<std::pair<bool, float>> crossings;  // whether with the normal, and where
  const QORMathPoint* const vertices = volume.GetVertices();
  for (unsigned i = 0; i < volume.GetTrianglesCount(); ++i) {
    const auto& [normal, corners, padding] = volume.GetTriangles()[i];
    float depth, u, v;
    if (QORVisIntersectLineTriangle(&origin.x, &ray.x, &vertices[corners[0]].x, &vertices[corners[1]].x,
                                    &vertices[corners[2]].x, &depth, &u, &v))
      crossings.emplace_back(normal * ray > 0, depth);
  }
  std::ranges::sort(crossings);
  for (size_t i = 0; i < crossings.size(); ++i) {
    const bool throughEdge = i > 0 && crossings[i].first == crossings[i - 1].first &&
                             crossings[i].second - crossings[i - 1].second <= SameDepth;
    if (!throughEdge) depths.push_back(crossings[i].second);
  }
}

bool IsInFullZone(const QORMathPoint& point, const QORVisProfileSectionManager& sections,
                  const std::vector<const QORVisTetrahedron*>& tetrahedra) {
  for (const QORVisTetrahedron* tetrahedron : tetrahedra) {
    int where = QORVisProfileSectionManager::Outside, full = 0;
    sections.ComputeVertexInsideTetrahedra(point, tetrahedron, where);
    if (where == QORVisProfileSectionManager::Outside) continue;
    sections.IsFullTetrahedron(tetrahedron, full);
    // On a boundary the neighbour may be full.
    if (full || where == QORVisProfileSectionManager::Inside) return full;
  }
  return false;
}

}  // namespace

void QORPickingRender::CheckClippingIsOver() const {
  const auto check = [](bool holds, const char* expression) {
    if (!holds) Check_TRUE_Failed__(expression, __FILE__, __LINE__);
  };
  check(_volumeLevels.empty(), "_pickPathCountBeforeVolumeClipping.empty ()");
  check(_planeLevels.empty(), "_rejectedByClippingPlane.empty ()");
  check(_planeLevels.empty(), "_pickPathCountBeforeClippingPlane.empty ()");
  check(_planeLevels.empty(), "_colinerTriangleData.empty()");
}

// Planes.

void QORPickingRender::AddClippingPlanes(float* planes) {
  AddClippingPlanes(reinterpret_cast<VisClipPlaneDesc*>(planes), nullptr);
}

void QORPickingRender::RemoveClippingPlanes(float* planes) {
  RemoveClippingPlanes(reinterpret_cast<VisClipPlaneDesc*>(planes), nullptr);
}

void QORPickingRender::AddClippingPlanes(VisClipPlaneDesc* planes, QORVisClippingFilter* filter) {
  if (!planes) return;
  PlaneLevel level;
  VisClipPlaneDesc& own = level._clipPlaneDescs.emplace_back(*planes);
  own.count = std::clamp(own.count, 0, VisClipPlaneDesc::MaxPlanes);
  if (const QOR4x4Matrix* const top = GetTopMatrix()) MovePlanes(own, *top);
  level._clipPlaneData.push_back(filter);
  if (!_planeLevels.empty()) {
    const PlaneLevel& outer = _planeLevels.back();
    std::ranges::copy(outer._clipPlaneDescs, std::back_inserter(level._clipPlaneDescs));
    std::ranges::copy(outer._clipPlaneData, std::back_inserter(level._clipPlaneData));
  }
  level._pickPathCountBeforeClippingPlane = _pickPathList.GetPathCount();
  ++_judgingFilters;
  level._stopAfterFirstPickBeforePlanes = _stopAfterFirstPick;
  _planeLevels.push_back(std::move(level));
  AddPlanesOfLevel();
  if (filter && filter->IsContourPickingActivated()) _contourPickingActive = true;
  if (AreCutsCapped()) _stopAfterFirstPick = 0;  // a cap is told from all surfaces on the ray
}

void QORPickingRender::RemoveClippingPlanes(VisClipPlaneDesc* planes, QORVisClippingFilter* filter) {
  if (!planes || _planeLevels.empty()) return;
  PlaneLevel& level = _planeLevels.back();
  if (filter && filter->IsContourPickingActivated()) ProcessPickingOfSectionProfile(level);
  if (filter && filter->IsCappingPickingActivated()) ProcessCappingForClippingPlanes(level);
  _stopAfterFirstPick = level._stopAfterFirstPickBeforePlanes;
  EndJudging(level._pickPathCountBeforeClippingPlane);
  _planeLevels.pop_back();
  if (_planeLevels.empty()) _contourPickingActive = false;
  AddPlanesOfLevel();
}

// In place of those in force.
void QORPickingRender::AddPlanesOfLevel() {
  RemoveBasicClippingPlanes(nullptr);
  if (_planeLevels.empty()) return;
  for (VisClipPlaneDesc& set : _planeLevels.back()._clipPlaneDescs)
    AddBasicClippingPlanes(reinterpret_cast<float*>(&set));
}

void QORPickingRender::AddBasicClippingPlanes(float* description) {
  const VisClipPlaneDesc& planes = *reinterpret_cast<VisClipPlaneDesc*>(description);
  const int count = std::clamp(planes.count, 0, VisClipPlaneDesc::MaxPlanes);
  QORMathPointf points[VisClipPlaneDesc::MaxPlanes];
  QORMathDirectionf outwards[VisClipPlaneDesc::MaxPlanes];
  for (int i = 0; i < count; ++i) {
    points[i] = QORMathPointf(planes.points[i]);
    outwards[i] = -QORMathDirectionf(planes.normals[i]);
  }
  _filterClipping.Add(QOR3DViewport(count, points, outwards));
  _filterClippingFlags |= planes.flags[0];
  for (int i = 1; i < count; ++i) _filterClippingFlags |= planes.flags[i] & VisClipPlaneDesc::Capped;
  _trapIsHere = false;
}

void QORPickingRender::RemoveBasicClippingPlanes(float*) {
  _filterClipping.Clear();
  _filterClippingFlags = 0;
  _trapIsHere = false;
}

bool QORPickingRender::AreCutsCapped() const {
  return !_planeLevels.empty() && _filterClippingFlags & VisClipPlaneDesc::Capped;
}

bool QORPickingRender::ApplyClippingPlanesToVectors(QORMathPointf& a, QORMathPointf& b) const {
  const Trap& trap = GetTrap();
  const QORMathPoint start = trap.Place(QORMathPoint(a)), end = trap.Place(QORMathPoint(b));
  QORMathPoint from = start, to = end;
  if (!trap.clipping.ClipSegment(from, to)) return false;
  if (trap.flattening) {
    const double length = start.DistanceTo(end);
    if (length == 0) return true;
    const QORMathVector step = (QORMathPoint(b) - QORMathPoint(a)) / length;
    from = QORMathPoint(a) + step * start.DistanceTo(from);
    to = QORMathPoint(a) + step * start.DistanceTo(to);
  }
  a = QORMathPointf(from);
  b = QORMathPointf(to);
  return true;
}

// What the current path would be for a face that is hit here.
QORPickPath QORPickingRender::MakeFacePath(const QORMathDirectionf& normal, float depth) const {
  QORPickPath path = GetCurrentPath();
  path.SetNormal(normal);
  path.SetDeep(depth);
  path.SetDimension(2);
  path.SetOnSkin(_currentAttribute.GetType() == QORTypeSkin);
  path.SetFrontSide(QORMathVector(normal) * _trap._pickRay <= 0);
  path.SetPriority(ComputePriority(0));
  return path;
}

void QORPickingRender::RecordEdgeOnTriangle(const float* a, const float* b, const float* c,
                                            const QORMathDirectionf& normal) {
  if (!_contourPickingActive || _planeLevels.empty() || !_pickingEnabled) return;
  const Trap& trap = GetTrap();
  float first = -1, second = -1;
  if (QORVisIntersectRayTriangle(QORMathPointf(trap._pickOrigin), QORMathVectorf(trap._pickRay),
                                 QORMathPointf(a), QORMathPointf(b), QORMathPointf(c), &first, &second))
    _planeLevels.back()._colinerTriangleData.push_back({first, second, MakeFacePath(normal, first)});
}

// A cap lies where the ray crosses a plane while it is inside a solid.
void QORPickingRender::ProcessCappingForClippingPlanes(const PlaneLevel& level) {
  if (!AreCutsCapped()) return;
  std::vector<const QORPickPath*> surfaces;
  const list<QORPickPath>& hits = _pickPathList.GetPickPathList();
  for (int i = level._pickPathCountBeforeClippingPlane; i < hits.Size(); ++i) {
    if (!hits[i]->HasFilter() && hits[i]->GetDimension() == 2) surfaces.push_back(hits[i]);
  }
  // One plane can't cut away both sides of a solid that it cuts through, unless those of the support help.
  const std::vector<VisClipPlaneDesc>& sets = level._clipPlaneDescs;
  if (sets.size() == 1 && sets[0].count == 1 && surfaces.empty() && _supportClipping.IsEmpty()) return;
  for (const QORPickPath& path : level._rejectedByClippingPlane) surfaces.push_back(&path);
  std::erase_if(surfaces, [](const QORPickPath* surface) { return surface->IsOnSkin(); });
  std::ranges::sort(surfaces, {}, &QORPickPath::GetDeep);
  surfaces.erase(std::unique(surfaces.begin(), surfaces.end(), IsSameCrossing), surfaces.end());

  const QORMathVector ray = _ray.end - _ray.begin;
  const PlaneCrossings crossings = CollectClippingPlaneCrossings(sets, _ray.begin, ray);
  for (const auto& [depth, set, plane] : {crossings.entry, crossings.exit}) {
    const bool isCapped = plane >= 0 && sets[set].flags[plane] & VisClipPlaneDesc::Capped;
    const QORMathPoint place = _ray.begin + ray * depth;
    const QORPickPath* const solid =
        isCapped && _supportClipping.IsInside(place) ? FindSolidAt(surfaces, depth) : nullptr;
    if (!solid) continue;
    QORVisFilterPickPath* const cap = new QORVisFilterPickPath(*solid);
    SetGlobalIntersection(*cap, place, depth);
    SetGlobalNormal(*cap, -QORMathVector(sets[set].normals[plane]));
    cap->SetFrontSide(depth == crossings.entry.depth);
    cap->Load(-1);
    cap->SetFilter(level._clipPlaneData[set]);
    cap->SetDimension(CapDimension);
    Keep(cap);
  }
}

// A face that is seen edge-on shows as a line where a plane cuts it.
void QORPickingRender::ProcessPickingOfSectionProfile(const PlaneLevel& level) {
  const QORMathVector ray = _ray.end - _ray.begin;
  const auto [depth, set, plane] =
      CollectClippingPlaneCrossings(level._clipPlaneDescs, _ray.begin, ray).entry;
  if (plane < 0) return;
  for (const EdgeOnTriangle& triangle : level._colinerTriangleData) {
    const auto [nearer, farther] = std::minmax(triangle.first, triangle.second);
    if (depth < nearer || depth > farther) continue;
    QORPickPath* const profile = new QORPickPath(triangle.path);
    SetGlobalIntersection(*profile, _ray.begin + ray * depth, depth);
    Keep(profile);
  }
}

// Volumes and sections judge the hits when they end.

void QORPickingRender::AddClippingVolumes(l_QORVisClippingVolumesFilter* filter) {
  if (!filter) {
    QORCheckTrue(false);
    return;
  }
  ++_judgingFilters;
  _volumeLevels.push_back({_pickPathList.GetPathCount(), std::exchange(_stopAfterFirstPick, 0)});
}

void QORPickingRender::RemoveClippingVolumes(l_QORVisClippingVolumesFilter* filter) {
  if (!filter || _volumeLevels.empty()) {
    QORCheckTrue(false);
    return;
  }
  const VolumeLevel level = Pop(_volumeLevels);
  _stopAfterFirstPick = level._stopAfterFirstPickBeforeVolumes;
  const int first = level._pickPathCountBeforeVolumeClipping;
  if (_pickPathList.GetPathCount() <= first) return EndJudging(first);

  std::vector<float> crossings;
  for (unsigned i = 0; i < filter->GetVolumesCount(); ++i)
    CollectCrossings(*filter->GetVolume(i), GetTrap()._pickOrigin, GetTrap()._pickRay, crossings);
  const bool keepsInside = filter->GetClippingDirectionMode() == l_QORVisClippingVolumesFilter::KeepsInside;
  const bool clipsAll = filter->GetClippingDescFlags() & VolumesClipAll;
  RemovePathsIf(_pickPathList, first, [&](const QORPickPath& path) {
    const bool inside = std::ranges::count_if(crossings, [&](float t) { return t < path.GetDeep(); }) % 2;
    return (clipsAll || path.GetZBuffer()) && inside != keepsInside;
  });
  EndJudging(first);
}

void QORPickingRender::AddClippingSections(l_QORVisClippingSectionsFilter* filter) {
  if (!filter) return;
  ++_judgingFilters;
  _pathCountAtSections.push_back(_pickPathList.GetPathCount());
}

void QORPickingRender::RemoveClippingSections(l_QORVisClippingSectionsFilter* filter) {
  if (!filter || _pathCountAtSections.empty()) return;
  const int first = Pop(_pathCountAtSections);
  if (_pickPathList.GetPathCount() <= first) return EndJudging(first);
  const std::vector<const QORVisTetrahedron*> tetrahedra = GetTetrahedraSelectionZone(*filter);
  if (tetrahedra.empty()) return EndJudging(first);
  QOR4x4Matrix toFilter;
  GetCurrentPath().GetMatrix().GetInvertedMatrix(toFilter);
  RemovePathsIf(_pickPathList, first, [&](const QORPickPath& path) {
    return !IsInFullZone(toFilter * path.GetGlobalIntersectionPoint(), filter->GetSectionManager(),
                         tetrahedra);
  });
  EndJudging(first);
}

// Those that no side of the window cuts away whole.
std::vector<const QORVisTetrahedron*> QORPickingRender::GetTetrahedraSelectionZone(
    l_QORVisClippingSectionsFilter& filter) const {
  int count = 6;
  double a[6], b[6], c[6], d[6];
  GetTrap().window.GetPlanesEquation(a, b, c, d, count);
  const auto isBeyond = [&](const QORVisTetrahedron& tetrahedron, int plane) {
    const QORMathVector normal(a[plane], b[plane], c[plane]);
    for (int i = 0; i < 4; ++i)
      if (normal * QORMathVector(tetrahedron.GetCorner(i)) + d[plane] <= 0) return false;
    return true;
  };
  std::vector<const QORVisTetrahedron*> zone;
  list<QORVisTetrahedron> mesh;
  filter.GetTetraedronList(mesh);
  for (const QORVisTetrahedron* const tetrahedron : mesh) {
    int plane = 0;
    while (plane < count && !isBeyond(*tetrahedron, plane)) ++plane;
    if (plane == count) zone.push_back(tetrahedron);
  }
  return zone;
}
