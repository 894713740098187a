// How the picking render leaves out what filters clip away, and finds the cuts that they show.

#include <algorithm>
#include <cmath>
#include <limits>

#include "Math/QORTolerance.h"
#include "System/QORCheck.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "geometry/QORIntersections.h"
#include "picking/QORPickingRender.h"
#include "picking/QORVisFilterPickPath.h"

namespace {

constexpr uint32_t ClipsOverlays = 16;  // a flag of planes: also what is drawn over everything
constexpr float CapDimension = 2 + 3;   // a face, through a filter
constexpr float SameDepth = 1e-6f;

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

}  // namespace

void QORPickingRender::CheckClippingIsOver() const {
  const auto check = [](bool holds, const char* expression) {
    if (!holds) Check_TRUE_Failed__(expression, __FILE__, __LINE__);
  };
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
  if (IsFlattened())
    own = {};  // the picture isn't cut there
  else if (const QOR4x4Matrix* const top = GetTopMatrix())
    MovePlanes(own, *top);
  level._clipPlaneData.push_back(filter);
  if (!_planeLevels.empty()) {
    const PlaneLevel& outer = _planeLevels.back();
    std::ranges::copy(outer._clipPlaneDescs, std::back_inserter(level._clipPlaneDescs));
    std::ranges::copy(outer._clipPlaneData, std::back_inserter(level._clipPlaneData));
  }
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
  if (filter && filter->IsCappingPickingActivated()) {
    ProcessCappingForClippingPlanes(level);
  } else if (_planeLevels.size() > 1) {
    PlaneLevel& outer = _planeLevels[_planeLevels.size() - 2];
    std::ranges::move(level._surfaces, std::back_inserter(outer._surfaces));
    outer._keepsSurface |= level._keepsSurface;
  }
  _stopAfterFirstPick = level._stopAfterFirstPickBeforePlanes;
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
  _filterClipping.AddPlanes(QOR3DViewport(count, points, outwards), planes.flags[0] & ClipsOverlays,
                            planes.flags[0] & VisClipPlaneDesc::SparesUncut);
  _filterClippingFlags |= planes.flags[0];
  for (int i = 1; i < count; ++i) _filterClippingFlags |= planes.flags[i] & VisClipPlaneDesc::Capped;
  _trapIsHere = false;
}

void QORPickingRender::RemoveBasicClippingPlanes(float*) {
  _filterClipping.ClearPlanes();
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
  if (!trap.clipping.ClipByPlanes(from, to)) return false;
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

void QORPickingRender::RecordSurface(const QORMathDirectionf& normal, float depth, bool isKept) {
  const bool isSpared = _isUncut && _filterClippingFlags & VisClipPlaneDesc::SparesUncut;
  if (isSpared || _currentAttribute.GetType() == QORTypeSkin) return;
  PlaneLevel& level = _planeLevels.back();
  level._keepsSurface |= isKept || !_filterClipping.IsOnlyPlanes();
  Surface& surface = level._surfaces.emplace_back(MakeFacePath(normal, depth));
  if (_filterClipping.IsOnlyPlanes()) return;
  const QORMathVector ray = _ray.end - _ray.begin;
  const auto [entry, exit] = CollectClippingPlaneCrossings(level._clipPlaneDescs, _ray.begin, ray);
  const auto reaches = [&](const PlaneCrossing& crossing) {
    return crossing.plane < 0 || _filterClipping.IsInRegions(_ray.begin + ray * crossing.depth);
  };
  surface.reachesEntry = reaches(entry);
  surface.reachesExit = reaches(exit);
}

// A cap lies where the ray crosses a plane while it is inside a solid.
void QORPickingRender::ProcessCappingForClippingPlanes(const PlaneLevel& level) {
  if (!AreCutsCapped()) return;
  // One plane alone can't cut away both sides of a solid that it cuts through.
  const std::vector<VisClipPlaneDesc>& sets = level._clipPlaneDescs;
  if (sets.size() == 1 && sets[0].count == 1 && !level._keepsSurface && _supportClipping.IsEmpty()) return;
  const QORMathVector ray = _ray.end - _ray.begin;
  const PlaneCrossings crossings = CollectClippingPlaneCrossings(sets, _ray.begin, ray);
  for (const bool isEntry : {true, false}) {
    const auto& [depth, set, plane] = isEntry ? crossings.entry : crossings.exit;
    const QORMathPoint place = _ray.begin + ray * depth;
    if (plane < 0 || !(sets[set].flags[plane] & VisClipPlaneDesc::Capped) ||
        !_supportClipping.IsInsidePlanes(place))
      continue;
    std::vector<const QORPickPath*> surfaces;
    for (const Surface& surface : level._surfaces)
      if (isEntry ? surface.reachesEntry : surface.reachesExit) surfaces.push_back(&surface.path);
    std::ranges::sort(surfaces, {}, &QORPickPath::GetDeep);
    surfaces.erase(std::unique(surfaces.begin(), surfaces.end(), IsSameCrossing), surfaces.end());
    const QORPickPath* const solid = FindSolidAt(surfaces, depth);
    if (!solid) continue;
    QORVisFilterPickPath* const cap = new QORVisFilterPickPath(*solid);
    SetGlobalIntersection(*cap, place, depth);
    SetGlobalNormal(*cap, -QORMathVector(sets[set].normals[plane]));
    cap->SetFrontSide(isEntry);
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

// The other kinds.

template <class Letter>
void QORPickingRender::BeginCut(const Letter* letter) {
  if (!QORCheckTrue(letter != nullptr)) return;
  const QOR4x4Matrix* const top = GetTopMatrix();
  _filterClipping.Push(*letter, top ? *top : QOR4x4Matrix());
  _trapIsHere = false;
}
template void QORPickingRender::BeginCut(const l_QORVisClippingSectionsFilter*);
template void QORPickingRender::BeginCut(const l_QORVisClippingVolumesFilter*);
template void QORPickingRender::BeginCut(const l_QORVisClippingSphereFilter*);
template void QORPickingRender::BeginCut(const l_QORVisCurveClippingFilter*);

void QORPickingRender::EndCut(const void* letter) {
  _filterClipping.Pop(letter);
  _trapIsHere = false;
}

void QORPickingRender::SetUncutMode(bool on) {
  _trapIsHere &= on == _isUncut;
  _isUncut = on;
}
