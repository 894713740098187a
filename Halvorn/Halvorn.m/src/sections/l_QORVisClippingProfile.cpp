/*
 * Cuts a swept polygon into flat walls, one for each segment that sweeps an area, and decides
 * which cells and faces belong to a wall. Setting the polygon or the orientation rebuilds the
 * walls at once, and the queries then find a wall by the number of its segment. Neighbouring walls
 * know each other by that number, across skipped segments and round a closed profile. In the tests
 * of cells and faces an end with a neighbour limits the wall, while an open end lets it run on
 * along its plane.
 */
#include "sections/l_QORVisClippingProfile.h"

#include <climits>
#include <cstdlib>
#include <span>

#include "base/QORVisualizationScheduler.h"
#include "sections/QORVisSweptWalls.h"
#include "sections/QORVisTetrahedron.h"

namespace {

using Profile = l_QORVisClippingProfile;

constexpr double Overlap = 0.1;  // so far beyond its ends a wall still cuts cells
// The sine of 30 degrees. Planes that differ by 20 degrees (0.34) meet in a flat joint, those at
// 45 degrees (0.71) do not.
constexpr double FlatSine = 0.5;
// So far from its place the tolerances of two walls may put a joint that isn't flat.
constexpr double JointWidth = 2 * QORVisPolyhedronVertex::OnJointDistance / FlatSine;

// A wall that leaves the plane of the one before it by hardly more than the tolerance would be on that plane
// here and off it there. It goes straight on instead.
QORMathPoint Straighten(const QORMathPlane& before, const QORMathPoint& start, const QORMathPoint& end) {
  constexpr double MostShift = 50 * QORVisPolyhedronVertex::OnPlaneDistance, MostSine = 1e-3;
  const double height = (end - start) * before.GetNormal();
  // A segment that runs 20 along the former wall may rise by just under 0.02 and is still laid
  // flat, or by less if fifty tolerances are smaller. If it runs nowhere along that wall, the
  // limit is 0 and the end stays.
  const double limit = std::min(MostShift, MostSine * std::abs((end - start) * before.GetSecondDirection()));
  return std::abs(height) < limit ? end - before.GetNormal() * height : end;
}

// A frame in flight may still read it.
void FreePolygon(float* polygon) {
  // The memory must come from malloc. What the scheduler accepts must not be freed here as well.
  if (polygon && !QORVisualizationScheduler::DestroyMallocedFloat(polygon)) std::free(polygon);
}

}  // namespace

Profile::~l_QORVisClippingProfile() {
  FreePolygon(_polygon);
}

void Profile::SetPolygon(int count, const float* points) {
  const size_t floats = count > 0 && points ? size_t{3} * count : 0;
  if (auto* const copy = static_cast<float*>(floats ? std::malloc(floats * sizeof(float)) : nullptr)) {
    std::copy_n(points, floats, copy);
    // The copy is complete before the former polygon goes, so the points may be the ones
    // GetPolygon handed out. Pointer and count change together; with no points or no memory both
    // stay as they were.
    FreePolygon(std::exchange(_polygon, copy));
    _pointCount = count;
  }
  ComputeSections();
}

void Profile::GetPolygon(int& count, const float*& points) const {
  count = _pointCount;
  points = _polygon;
}

void Profile::SetClippingOrientation(int orientation) {
  _orientation = orientation;
  ComputeSections();
}

unsigned Profile::GetBiggestCoordinate() const {
  double biggest = 0;
  for (const float coordinate : std::span(_polygon, size_t{3} * _pointCount))
    if (std::isfinite(coordinate)) biggest = std::max<double>(biggest, std::abs(coordinate));
  // Converting a double beyond the range of unsigned is undefined, hence the cap. The fraction is
  // dropped: 1234.9 gives 1234.
  return static_cast<unsigned>(std::min<double>(biggest, UINT_MAX));
}

void Profile::GetBox(QORMathPoint& low, QORMathPoint& high) const {
  // Without walls both corners stay at the default point, which also keeps a missing polygon and
  // coordinates that aren't finite out of the loops.
  low = high = QORMathPoint();
  for (int axis = 0; axis < 3 && !_sections.empty(); ++axis) {
    low[axis] = high[axis] = _polygon[axis];
    for (int i = axis; i < 3 * _pointCount; i += 3)
      low[axis] = std::min<double>(low[axis], _polygon[i]),
      high[axis] = std::max<double>(high[axis], _polygon[i]);
  }
}

// Whoever computes the last point may come back to the first one but for rounding.
bool Profile::IsClosed() const {
  // A profile that reaches 1000 from its start still counts as closed with a gap of 0.1.
  constexpr double MostGap = 1e-4;  // of its size
  const QORMathPoint start(_polygon);
  double farthest = 0, distance = 0;
  for (int i = 1; i < _pointCount; ++i) {
    distance = start.DistanceTo(QORMathPoint(_polygon + size_t{3} * i));
    farthest = std::max(farthest, distance);
  }
  return distance <= MostGap * farthest;
}

void Profile::ComputeSections() {
  ++_revision;
  _sections.clear();
  const auto isFinite = [](float coordinate) { return std::isfinite(coordinate); };
  if (_orientation == 0 || _pointCount < 2 ||
      !std::all_of(_polygon, _polygon + size_t{3} * _pointCount, isFinite))
    return;
  // One entry for each segment, even if it gets no wall, so that the number of a wall is that of
  // its segment.
  _sections.resize(_pointCount - 1);
  const QORMathVector direction(_direction);
  const QORMathPoint origin(_polygon);
  const auto isStart = [&, isClosed = IsClosed()](int i) {
    return (i == _pointCount - 1 && isClosed) || origin == QORMathPoint(_polygon + size_t{3} * i);
  };
  QORMathPoint end = origin;
  int first = None, previous = None;
  for (int i = 0; i < _pointCount - 1; ++i) {
    const QORMathPoint start = end;
    const float* const next = _polygon + size_t{3} * (i + 1);
    // The former end may have been moved by Straighten. Taking the same raw point again would put
    // a sliver of a wall between the two places.
    if (std::equal(next - 3, next, next)) continue;
    end = isStart(i + 1) ? origin : QORMathPoint(next);
    // A point back at the start is left alone, for moving it would open a gap to the first wall.
    if (previous != None && !isStart(i + 1)) end = Straighten(_sections[previous].plane, start, end);
    const QORMathVector segment = end - start;
    // Written as a negated comparison so that a segment of no length, or one that yields NaN, is
    // skipped too. The end has moved on, but only along the direction, so the next wall still
    // meets the previous one when seen that way.
    if (!((direction ^ segment).Norm() > QORMathParallelSine * segment.Norm())) continue;
    Section& section = _sections[i];
    section.plane = QORMathPlane(start, direction, segment);
    section.normal = (direction ^ QORMathDirection(segment)) * _orientation;
    section.length = segment * section.plane.GetSecondDirection();
    section.joined[Start] = previous;
    if (previous != None) _sections[previous].joined[Finish] = i;
    if (first == None) first = i;
    previous = i;
  }
  // No wall at all, or a single one, makes no ring.
  if (first == previous || !isStart(_pointCount - 1)) return;
  _sections[first].joined[Start] = previous;
  _sections[previous].joined[Finish] = first;
}

double Profile::Section::Beyond(End end, const QORMathPoint& point) const {
  // Positive outside, negative within. On a wall of length 10 a point at 12 gives -12 for the
  // start and 2 for the finish.
  const double along = (point - plane.GetOrigin()) * plane.GetSecondDirection();
  return end == Start ? -along : along - length;
}

const Profile::Section* Profile::FindSection(int index) const {
  // Entries without a wall have length 0 and count as missing, as does None, so a neighbour's
  // number can be passed on unchecked.
  return index >= 0 && index < std::ssize(_sections) && _sections[index].length > 0 ? &_sections[index]
                                                                                    : nullptr;
}

HRESULT Profile::GetSectionCount(int& count) const {
  count = _pointCount - 1;
  return S_OK;
}

HRESULT Profile::GetSectionPlane(int index, QORMathPlane& plane, QORMathVector& normal) const {
  const Section* const section = FindSection(index);
  if (!section) return E_FAIL;
  plane = section->plane;
  normal = section->normal;
  return S_OK;
}

int Profile::AreIntersectionPointsInsideSection(int index, const Vertex* const points[4]) const {
  const Section* const section = FindSection(index);
  // All points must lie beyond the same end. With length 10, points at 10.2 and 10.3 are beyond
  // the finish, while one at 10.05 keeps the cell. Null points are passed over.
  const auto lieBeyond = [&](End end) {
    return section->joined[end] != None && std::all_of(points, points + 4, [&](const Vertex* point) {
             return !point || section->Beyond(end, point->GetVertex()) > Overlap;
           });
  };
  return !section || !(lieBeyond(Start) || lieBeyond(Finish));
}

int Profile::IsTetrahedronIntersectingSection(int index, const QORVisTetrahedron* cell, double& d0,
                                              double& d1, double& d2, double& d3) const {
  const Section* const section = FindSection(index);
  if (!cell) return 0;
  const auto offset = [&](int i) {
    return section ? (cell->GetCorner(i) - section->plane.GetOrigin()) * section->normal : 0;
  };
  // Set before the verdict, so the caller gets the offsets even when the answer is 0.
  d0 = offset(0), d1 = offset(1), d2 = offset(2), d3 = offset(3);
  return !AreFarFromPlane(d0, d1, d2, d3) && AreIntersectionPointsInsideSection(index, cell->GetVertices());
}

int Profile::IsTriangleInsideSection(int geom, int index, const Vertex* a, const Vertex* b,
                                     const Vertex* c) const {
  const Section* const section = FindSection(index);
  const std::array face{a, b, c};
  const auto isOnPlane = [&](const Vertex* vertex) { return vertex && vertex->IsInsideSection(geom, index); };
  // The test for the plane comes first because it turns away null vertices, which ReachesBefore
  // would dereference.
  return section && std::ranges::all_of(face, isOnPlane) && section->ReachesBefore(Start, face) &&
         section->ReachesBefore(Finish, face);
}

// A gap in a wall would join two zones, so a face counts unless it surely lies beyond the end.
bool Profile::Section::ReachesBefore(End end, const std::array<const Vertex*, 3>& face) const {
  if (joined[end] == None) return true;
  const auto [least, most] =
      std::minmax({Beyond(end, face[0]->GetVertex()), Beyond(end, face[1]->GetVertex()),
                   Beyond(end, face[2]->GetVertex())});
  // Either a corner lies clearly before the end or none lies clearly beyond it. In joint widths,
  // corners from -2 to 3 count, and so do 0 to 0.5, but -0.5 to 3 do not.
  return least < -JointWidth || most <= JointWidth;
}

HRESULT Profile::GetFlatJoint(int index, QORMathPlane& across) const {
  const Section* const section = FindSection(index);
  const Section* const next = section ? FindSection(section->joined[Finish]) : nullptr;
  if (!next || (section->plane.GetNormal() ^ next->plane.GetNormal()).Norm() >= FlatSine) return E_FAIL;
  across = QORMathPlane(next->plane.GetOrigin(), section->plane.GetSecondDirection());
  return S_OK;
}

QORVisSweptWalls Profile::GetSweptWalls() const {
  QORVisSweptWalls walls{_direction, {}, {}};
  const Section* last = nullptr;
  for (int i = 0; i < std::ssize(_sections); ++i) {
    const Section* const section = FindSection(i);
    if (!section) continue;
    walls.joints.push_back(section->plane.GetOrigin());
    walls.sections.push_back(i);
    last = section;
  }
  // There is one joint more than there are walls. In a ring the last repeats the first exactly, so
  // that the ends meet without rounding.
  if (last)
    walls.joints.push_back(last->joined[Finish] == None ? last->plane.EvalPoint(0, last->length)
                                                        : walls.joints.front());
  return walls;
}
