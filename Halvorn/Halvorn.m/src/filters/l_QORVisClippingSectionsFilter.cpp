#include "filters/l_QORVisClippingSectionsFilter.h"

#include "Engine/VisSGFilterVisitor.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisVisitorQueries.h"
#include "render/QORRepRender.h"

namespace {

using Letter = l_QORVisClippingSectionsFilter;

}  // namespace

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
  _state = Changed;
  return *this;
}

Letter::~l_QORVisClippingSectionsFilter() = default;

HRESULT Letter::AddClippingGeom(QORVisClippingGeom* geom) {
  const std::scoped_lock lock(_mutex);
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

HRESULT Letter::SetUncutting(int uncutting) {
  _uncutting = uncutting;
  return S_OK;
}

HRESULT Letter::GetUncutting(int& uncutting) const {
  uncutting = _uncutting;
  return S_OK;
}

bool Letter::BringUpToDate() const {
  unsigned revisions = 0;
  for (const QORVisClippingGeom* const geom : _geoms) revisions += geom->GetRevision();
  if (std::exchange(_revisions, revisions) != revisions || _state == Changed) {
    _sectionManager.SetClippingGeomList(_geoms.ToList());
    _state = SUCCEEDED(_sectionManager.ComputeFullZones()) ? InStep : Failed;
  }
  return _state == InStep;
}

const QORVisProfileSectionManager& Letter::GetSectionManager() const {
  const std::scoped_lock lock(_mutex);
  BringUpToDate();
  return _sectionManager;
}

HRESULT Letter::GetTetraedronList(list<QORVisTetrahedron>& tetrahedra) {
  const std::scoped_lock lock(_mutex);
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

Letter* Letter::Place(const QOR4x4Matrix& matrix, QORVisFiltersStack& stack) const {
  Letter* const placed = Create();
  placed->_placed.Push(*this, matrix);
  return PushPlaced(placed, *this, stack);
}

void Letter::Push(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_geoms.IsEmpty()) return;
  render.AddClippingSections(AsMeasuring(render) ? Place(GetCurrentMatrix(render), stack) : this);
}

void Letter::Pop(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_geoms.IsEmpty()) return;
  if (!AsMeasuring(render)) return render.RemoveClippingSections(this);
  render.RemoveClippingSections(static_cast<Letter*>(stack.FindFilter(*this)));
  stack.PopFilter();
}

HRESULT Letter::Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  Place(QORVisLocalToGlobal(visitor), stack);
  return S_OK;
}

HRESULT Letter::Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  return l_QORVisFilter::Pop(visitor, stack);
}

int Letter::IsPointFiltered(const QORMathPointf& point, QORRender& render) {
  return AsMeasuring(render) && IsElementFiltered(std::array{GetCurrentMatrix(render) * QORMathPoint(point)});
}

bool Letter::IsElementFiltered(std::span<const QORMathPoint> corners) const {
  return std::ranges::none_of(corners, [&](const QORMathPoint& corner) { return _placed.Keeps(corner); });
}

// By its centre and the corners of the cube around it.
bool Letter::IsSphereFiltered(const QORMathPoint& center, double radius) const {
  QORMathPoint points[9] = {center};
  for (int i = 0; i < 8; ++i)
    points[i + 1] = center + QORMathVector(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1) * radius;
  return IsElementFiltered(points);
}

void Letter::Visit(VisSGFilterVisitor& visitor) const {
  visitor.VisitClippingSections();
  visitor.SetClippingDescription(VisSGFilterVisitor::ClippingSections, _flags);
}
