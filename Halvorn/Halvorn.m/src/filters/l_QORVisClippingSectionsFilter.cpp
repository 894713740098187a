/*
 * Keeps a list of clipping geometries, has their zones computed on demand, and tests or cuts
 * points, lines and triangles against the walls of those zones. A push for a visitor or a
 * measuring render builds a second letter, whose cuts and walls are in global coordinates, and
 * puts it on the stack; the geometric tests rely on that placed letter. Elements are split along
 * the walls first, and then the middle of a piece decides whether it stays. Other renders get the
 * letter itself and are answered "kept" here. The mutex guards the computation of zones, which
 * const methods may start.
 */
#include "filters/l_QORVisClippingSectionsFilter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "Engine/VisSGFilterVisitor.h"
#include "filters/QORCutPieces.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisVisitorQueries.h"
#include "render/QORRepRender.h"

namespace {

using Letter = l_QORVisClippingSectionsFilter;

}  // namespace

// A mutex cannot be copied, so the new letter starts with its own and leaves the remaining members
// to the assignment.
Letter::l_QORVisClippingSectionsFilter(const Letter& other) : l_QORVisCuttingFilter(other) {
  *this = other;
}

Letter& Letter::operator=(const Letter& other) {
  const std::scoped_lock lock(_mutex);
  l_QORVisCuttingFilter::operator=(other);
  _geoms = other._geoms;
  _placed = other._placed;
  _uncutting = other._uncutting;
  _flags = other._flags;
  // The section manager and its revision sum are not copied, so the first question must compute
  // the zones anew.
  _state = Changed;
  return *this;
}

Letter::~l_QORVisClippingSectionsFilter() = default;

HRESULT Letter::AddClippingGeom(QORVisClippingGeom* geom) {
  const std::scoped_lock lock(_mutex);
  // Null or a geometry already in the list is refused before anything changes, so the present
  // zones stay valid.
  if (!geom || std::ranges::count(_geoms, geom)) return E_FAIL;
  _geoms.Append(geom);
  _state = Changed;
  return S_OK;
}

HRESULT Letter::RemoveClippingGeom(QORVisClippingGeom* geom) {
  const std::scoped_lock lock(_mutex);
  const auto found = std::ranges::find(_geoms, geom);
  if (found == _geoms.end()) return E_FAIL;
  _geoms.RemoveAt(found - _geoms.begin());
  _state = Changed;
  return S_OK;
}

HRESULT Letter::RemoveAllClippingGeom() {
  const std::scoped_lock lock(_mutex);
  _geoms.Empty();
  _state = Changed;
  return S_OK;
}

HRESULT Letter::GetClippingGeom(int index, QORVisClippingGeom*& geom) const {
  if (index < 0 || index >= _geoms.Size()) return E_FAIL;
  geom = _geoms[index];
  return S_OK;
}

// The state stays as it is, because the computation of the zones does not receive this value.
HRESULT Letter::SetUncutting(int uncutting) {
  _uncutting = uncutting;
  return S_OK;
}

HRESULT Letter::GetUncutting(int& uncutting) const {
  uncutting = _uncutting;
  return S_OK;
}

// Takes no lock itself: the callers hold the mutex, which is not recursive.
bool Letter::BringUpToDate() const {
  unsigned revisions = 0;
  for (const QORVisClippingGeom* const geom : _geoms) revisions += geom->GetRevision();
  // The exchange stands first so that the new sum is stored even when the state is already
  // Changed. With revisions 3 and 4 the sum is 7; an edit that makes the 4 a 5 gives 8 and starts
  // a computation. Swapping one geometry for another of equal revision keeps the sum, which is why
  // changes to the list set Changed themselves. After a failure with an unchanged sum, nothing is
  // tried again.
  if (std::exchange(_revisions, revisions) != revisions || _state == Changed) {
    _sectionManager.SetClippingGeomList(_geoms.ToList());
    _state = SUCCEEDED(_sectionManager.ComputeFullZones()) ? InStep : Failed;
  }
  return _state == InStep;
}

// Returns the manager even when the computation failed. It locks by itself, so it must not be
// called with the mutex held.
const QORVisProfileSectionManager& Letter::GetSectionManager() const {
  const std::scoped_lock lock(_mutex);
  BringUpToDate();
  return _sectionManager;
}

HRESULT Letter::GetTetraedronList(list<QORVisTetrahedron>& tetrahedra) {
  const std::scoped_lock lock(_mutex);
  // The lock lasts through the request, so that no other thread recomputes the zones meanwhile.
  return BringUpToDate() ? _sectionManager.GetTetrahedronList(tetrahedra) : E_FAIL;
}

HRESULT Letter::GetClippingVolumeDomains(float*& vertices, float*& normals, int& floatCount, int*& indices,
                                         int*& zoneTriangleCounts, int& zoneCount) {
  const std::scoped_lock lock(_mutex);
  if (!BringUpToDate()) return E_FAIL;
  return _sectionManager.ComputeFullZoneSurfaces(vertices, normals, floatCount, indices, zoneTriangleCounts,
                                                 zoneCount);
}

HRESULT Letter::ComputeScreenBasedPartitioning(QOR3DViewpoint* viewpoint, QOR3DViewport* viewport,
                                               const QOR4x4Matrix& matrix, float width, float height,
                                               float pixelsPerMM, float ratio, float*& positions,
                                               int& triangleCount, int*& planeCounts, int& planeTotal,
                                               int*& attributes, float*& planes) {
  const std::scoped_lock lock(_mutex);
  if (!BringUpToDate()) return E_FAIL;
  return _sectionManager.ComputeScreenBasedPartitioning(viewpoint, viewport, matrix, width, height,
                                                        pixelsPerMM, ratio, positions, triangleCount,
                                                        planeCounts, planeTotal, attributes, planes);
}

// The new letter gets no geometries: it answers from its cuts and walls, which are fixed for this
// matrix.
Letter* Letter::Place(const QOR4x4Matrix& matrix, QORVisFiltersStack& stack) const {
  Letter* const placed = Create();
  placed->_placed.Push(*this, matrix);
  if (const std::vector<QORVisZoneSurface>* const surfaces = GetSectionManager().GetEndlessSurfaces())
    for (const QORVisZoneSurface& surface : *surfaces)
      for (const QORVisTriangle3D* const triangle : surface.onSections) placed->AddWall(*triangle, matrix);
  return PushPlaced(placed, *this, stack);
}

void Letter::Push(QORRepRender& render, QORVisFiltersStack& stack) {
  // Pop makes the same test, so the list must not become empty, or stop being so, between the two.
  if (_geoms.IsEmpty()) return;
  render.AddClippingSections(AsMeasuring(render) ? Place(GetCurrentMatrix(render), stack) : this);
}

void Letter::Pop(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_geoms.IsEmpty()) return;
  if (!AsMeasuring(render)) return render.RemoveClippingSections(this);
  // The render must let go of the placed letter before the stack drops it, since the letter is
  // found through the stack.
  render.RemoveClippingSections(static_cast<Letter*>(stack.FindFilter(*this)));
  stack.PopFilter();
}

HRESULT Letter::Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  // Places even an empty list; Pop does not test for one either, so the two stay paired.
  Place(QORVisLocalToGlobal(visitor), stack);
  return S_OK;
}

HRESULT Letter::Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  return l_QORVisFilter::Pop(visitor, stack);
}

int Letter::IsPointFiltered(const QORMathPointf& point, QORRender& render) {
  return AsMeasuring(render) && IsElementFiltered(std::array{GetCurrentMatrix(render) * QORMathPoint(point)});
}

void Letter::AddWall(const QORVisTriangle3D& triangle, const QOR4x4Matrix& matrix) {
  Wall wall;
  for (int i = 0; i < 3; ++i) wall.corners[i] = matrix * triangle.GetVertex(i)->GetVertex();
  const QORMathVector normal = (wall.corners[1] - wall.corners[0]) ^ (wall.corners[2] - wall.corners[0]);
  // A triangle without area has no normal to divide by. Written this way, the test also rejects a
  // norm that is not a number.
  if (!(normal.Norm() > 0)) return;
  wall.normal = normal / normal.Norm();
  double longest = 0;
  for (int i = 0; i < 3; ++i) {
    const QORMathVector edge = wall.corners[(i + 1) % 3] - wall.corners[i];
    // For corners (0,0), (4,0) and (0,3) the longest edge is the 5 between the last two, so the
    // origin becomes (2,1.5).
    if (edge.Norm() > longest) longest = edge.Norm(), wall.origin = wall.corners[i] + edge / 2;
    // The normal follows the order of the corners, so this points into the triangle for either
    // winding, also under a mirroring matrix.
    const QORMathVector inwards = wall.normal ^ edge;
    wall.inwards[i] = inwards / inwards.Norm();
  }
  _walls.push_back(wall);
}

// How far the least distant place beyond one edge lies from it, or above the wall.
double Letter::Wall::GetDistance(const QORMathPoint& point) const {
  // A lower bound, not the exact distance. For the wall (0,0,0), (4,0,0), (0,3,0) and the point
  // (6,0,1), the plane gives 1 and the slanted edge 1.2, so the result is 1.2, though the nearest
  // corner is about 2.24 away.
  double distance = std::fabs(normal * (point - origin));
  for (int i = 0; i < 3; ++i) distance = std::max(distance, inwards[i] * (corners[i] - point));
  return distance;
}

VisFilterResult Letter::Cut(Points element, Points& kept) const {
  constexpr double Noise = 1e-9;
  double size = 0;
  for (const QORMathPoint& point : element)
    size = std::max({size, std::fabs(point.x), std::fabs(point.y), std::fabs(point.z)});
  // Grows with the largest coordinate, as rounding does: at 20000 it is 0.00002. The size must be
  // taken before the element is moved away below.
  const double margin = Noise * size;
  QORCutPieces pieces(std::move(element));
  for (const Wall& wall : _walls) {
    const auto side = [&](const QORMathPoint& point) {
      const double distance = wall.normal * (point - wall.origin);
      // Points this near count as lying on the plane, so that rounding does not split off slivers.
      return std::fabs(distance) > margin ? distance : 0;
    };
    // A segment of its plane misses it if all lies beyond one edge.
    const auto reaches = [&](const Points& points) {
      // A segment that passes outside a corner may still count as reaching the wall. That can
      // cause a needless split, but does not miss a needed one.
      for (int i = 0; i < 3; ++i)
        if (std::ranges::all_of(points, [&](const QORMathPoint& point) {
              return wall.inwards[i] * (point - wall.corners[i]) < -margin;
            }))
          return false;
      return true;
    };
    pieces.Split(side, reaches);
  }
  // Judged only after the splits by all walls, so that a piece no longer extends across a wall and
  // its middle can speak for the whole.
  return pieces.Keep([this](const QORMathPoint& middle) { return _placed.Keeps(middle); }, kept);
}

bool Letter::IsElementFiltered(std::span<const QORMathPoint> corners) const {
  Points kept;
  // A single point cannot be split, so the cuts are asked directly. Larger elements count as
  // filtered only if nothing of them remains.
  return corners.size() == 1 ? !_placed.Keeps(corners[0])
                             : Cut(Points(corners.begin(), corners.end()), kept) == VisFilterResult_Filtered;
}

// The corners of the cube around it count, too.
bool Letter::IsSphereFiltered(const QORMathPoint& center, double radius) const {
  // Half the diagonal of that cube: 17.32 for a radius of 10. If the centre is clipped and no wall
  // comes this near, all of the cube is clipped. As GetDistance may understate, doubtful cases are
  // not filtered. Without walls the centre alone decides.
  const double reach = std::numbers::sqrt3 * radius;
  return !_placed.Keeps(center) &&
         std::ranges::all_of(_walls, [&](const Wall& wall) { return wall.GetDistance(center) > reach; });
}

int Letter::CutFor(QORRender& render, std::span<const QORMathPointf> element, QORMathPointf*& cutPoints,
                   int& cutCount) const {
  // Set first, so that the outputs are defined on returns that hand over no points.
  cutPoints = nullptr;
  cutCount = 0;
  if (!AsMeasuring(render)) return VisFilterResult_Kept;
  const QOR4x4Matrix matrix = GetCurrentMatrix(render);
  Points global, kept;
  for (const QORMathPointf& point : element) global.push_back(matrix * QORMathPoint(point));
  const VisFilterResult result = Cut(std::move(global), kept);
  // The cutting is done in global coordinates, so the inverse goes along to bring the points back
  // to those of the caller. The size passed is 2 for a line and 3 for a triangle.
  return result == VisFilterResult_Cut
             ? HandOver(kept, static_cast<int>(element.size()), Inverse(matrix), cutPoints, cutCount)
             : result;
}

int Letter::IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2, QORRender& render,
                           QORMathPointf*& cutPoints, int& cutCount) {
  return CutFor(render, std::array{p1, p2}, cutPoints, cutCount);
}

int Letter::IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2, const QORMathPointf& p3,
                               QORRender& render, QORMathPointf*& cutPoints, int& cutCount) {
  return CutFor(render, std::array{p1, p2, p3}, cutPoints, cutCount);
}

int Letter::IsPolygonFiltered(const Vis3DOptimizedPolygon&, Vis3DOptimizedPolygon&, QORRender& render) {
  // The output polygon is left untouched in both cases.
  return AsMeasuring(render) ? VisFilterResult_Undecided : VisFilterResult_Kept;
}

void Letter::Visit(VisSGFilterVisitor& visitor) const {
  visitor.VisitClippingSections();
  visitor.SetClippingDescription(VisSGFilterVisitor::ClippingSections, _flags);
}
