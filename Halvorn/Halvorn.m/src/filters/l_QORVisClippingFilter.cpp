/*
 * Cuts what is below a filter by up to six planes, in one of two ways. Renders that draw or pick
 * are handed the planes as they are and cut by themselves. For measuring renders and visitors,
 * Push puts a copy of the letter on the stack whose planes are moved to the frame of the root, and
 * the tests for points, lines, triangles and boxes work on that copy. Placed planes are turned
 * round: a positive distance means cut away. Each Pop has to take the same branch as its Push.
 */
#include "filters/l_QORVisClippingFilter.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Engine/VisSGFilterVisitor.h"
#include "Math/QORMathPlane.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/QORVisVisitorQueries.h"
#include "geometry/QORToMatrix.h"
#include "geometry/VisPrimitiveContainer.h"
#include "picking/QORPickingRender.h"
#include "stream/QORStreamer.h"

namespace {

using Point4 = l_QORVisFilter::Point4;

// First versions with a record, and with flags that tell which kinds of lines are cut. Before, all were.
constexpr int RecordVersion = 1101820;
constexpr int LineFlagsVersion = 210042001;

QORPickingRender* AsPickingRender(QORRepRender& render) {
  return render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject())
             ? static_cast<QORPickingRender*>(&render)
             : nullptr;
}

bool IsBoxRender(const QORRender& render) {
  return render.GetMetaObject()->IsAKindOf(QOR3DBoundingBoxRender::MetaObject());
}

// With w at 1, the product with a plane is the signed distance from it, offset included.
Point4 ToPoint4(const auto& point) {
  return {point.x, point.y, point.z, 1};
}

QORMathPoint ToPoint(const Point4& point) {
  return {point.x, point.y, point.z};
}

// The part of a plane that lies in a box along the axes.
VisPrimitiveContainer SectionOfBox(const Point4& plane, const QORMathPoint& low, const QORMathPoint& high) {
  const QORMathVector normal(plane.x, plane.y, plane.z);
  const QORMathPoint middle = low + (high - low) / 2;
  // Starts at the foot of the box's middle on the plane, which needs a normal of length 1.
  const QORMathPlane frame(middle - normal * plane.Dot(ToPoint4(middle)), normal);
  // No point of the box is farther from its middle than half the diagonal, so a square that
  // reaches a whole diagonal each way covers the section.
  const double size = low.DistanceTo(high);
  VisPrimitiveContainer section;
  for (const auto& [u, v] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
    section.AddPoint(ToPoint4(frame.EvalPoint(u * size, v * size)));
  for (int axis = 0; axis < 3; ++axis) {
    Point4 wall;
    // Cutting removes the positive side. For an upper bound of 5, a point at 6 gives 6 - 5 = 1 and
    // goes. The second wall does the same at the lower bound.
    wall[axis] = 1, wall.w = -high[axis];
    section.Cut(wall);
    wall[axis] = -1, wall.w = low[axis];
    section.Cut(wall);
  }
  return section;
}

}  // namespace

l_QORVisClippingFilter::~l_QORVisClippingFilter() = default;

l_QORVisClippingFilter* l_QORVisClippingFilter::Create(int count, const float* points, const float* normals,
                                                       const int* flags, const int* options,
                                                       unsigned commonFlags) {
  auto* const letter = new l_QORVisClippingFilter;
  letter->SetClippingPlane(count, points, normals, flags, options, commonFlags);
  return letter;
}

void l_QORVisClippingFilter::SetClippingPlane(int count, const float* points, const float* normals,
                                              const int* flags, const int* options, unsigned commonFlags) {
  // Without points or normals the set is empty, and planes past the sixth are dropped.
  _planes.count = points && normals ? std::clamp(count, 0, VisClipPlaneDesc::MaxPlanes) : 0;
  for (int i = 0; i < _planes.count; ++i) {
    std::copy_n(points + 3 * i, 3, _planes.points[i]);
    std::copy_n(normals + 3 * i, 3, _planes.normals[i]);
    _planes.flags[i] = commonFlags | (flags ? flags[i] : 0);
    _planes.flags[0] |= _planes.flags[i];  // it stands for the whole set
    _planes.options[i] = options ? options[i] : 0;
    _planes.runIds[i] = -1;
  }
}

// Gives pointers into the letter itself, so they last no longer than it does, and writing through
// them changes the planes without notice to anyone. Points and normals lie in a row, three floats
// for each plane. Arguments that aren't wanted may be null.
void l_QORVisClippingFilter::GetClippingPlane(int** count, float** points, float** normals, int** flags,
                                              int** options) {
  if (count) *count = &_planes.count;
  if (points) *points = _planes.points[0];
  if (normals) *normals = _planes.normals[0];
  if (flags) *flags = reinterpret_cast<int*>(_planes.flags);
  if (options) *options = _planes.options;
}

// A plane whose normal has no direction cuts nothing.
void l_QORVisClippingFilter::TransformPlanes(const QOR4x4Matrix& matrix) {
  // The letter may be a copy of one already placed.
  _placedPlanes.clear();
  for (int i = 0; i < _planes.count; ++i) {
    QORMathVector normal = QORMoveNormal(matrix, QORMathVector(_planes.normals[i]));
    // A length of 1 makes products with the plane true distances. A zero normal gives values that
    // aren't finite, and the test below drops the plane.
    normal = normal / normal.Norm();
    const double offset = normal * QORMathVector(matrix * QORMathPoint(_planes.points[i]));
    // Stored with the normal reversed. For a plane through z = 5 whose normal points up this gives
    // (0, 0, -1, 5): z = 3 yields 2 and is cut away, z = 8 yields -3 and is kept.
    if (std::isfinite(offset)) _placedPlanes.emplace_back(-normal.x, -normal.y, -normal.z, offset);
  }
}

// Works on a copy, because one filter can be met in several places with different matrices while
// its own planes stay as they were given.
l_QORVisClippingFilter* l_QORVisClippingFilter::Place(const QOR4x4Matrix& matrix,
                                                      QORVisFiltersStack& stack) const {
  auto* const placed = new l_QORVisClippingFilter(*this);
  placed->TransformPlanes(matrix);
  return PushPlaced(placed, *this, stack);
}

void l_QORVisClippingFilter::Push(QORRepRender& render, QORVisFiltersStack& stack) {
  if (QOR3DBoundingBoxRender* const measuring = AsMeasuring(render)) {
    l_QORVisClippingFilter* const placed = Place(GetCurrentMatrix(render), stack);
    // Set on the copy only, as it depends on the render that measures.
    render.GetToleranceScale(placed->_toleranceScale);
    measuring->AddClippingPlanes(placed);
    return;
  }
  // Other box renders get no planes and so measure the uncut reps.
  if (IsBoxRender(render)) return;
  // Pop makes the same test, so the number of planes mustn't change between the two.
  if (_planes.count == 0) return;
  if (QORPickingRender* const picking = AsPickingRender(render))
    picking->AddClippingPlanes(&_planes, _envelopes.empty() ? nullptr : _envelopes.front());
  else
    render.AddClippingPlanes(reinterpret_cast<float*>(&_planes));
}

void l_QORVisClippingFilter::Pop(QORRepRender& render, QORVisFiltersStack& stack) {
  if (QOR3DBoundingBoxRender* const measuring = AsMeasuring(render)) {
    // The render holds a pointer to the placed copy, so it has to let go of it before the stack
    // does.
    measuring->RemoveClippingPlanes(static_cast<l_QORVisClippingFilter*>(stack.FindFilter(*this)));
    stack.PopFilter();
  } else if (_planes.count == 0 || IsBoxRender(render)) {
    return;
  } else if (QORPickingRender* const picking = AsPickingRender(render)) {
    // Takes the same arguments as in Push, which tell the render what to remove.
    picking->RemoveClippingPlanes(&_planes, _envelopes.empty() ? nullptr : _envelopes.front());
  } else {
    render.RemoveClippingPlanes(reinterpret_cast<float*>(&_planes));
  }
}

HRESULT l_QORVisClippingFilter::Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  // A visitor needs no registration: the placed copy on the stack is what gets asked.
  Place(QORVisLocalToGlobal(visitor), stack);
  return S_OK;
}

HRESULT l_QORVisClippingFilter::Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  return l_QORVisFilter::Pop(visitor, stack);
}

template <class Points>
double l_QORVisClippingFilter::GetTolerance(const Points& points) const {
  // Rounding errors of floats grow with the coordinates, but the tolerance has a ceiling. At a
  // scale of 1, a coordinate of 100 allows 0.001, and one of 1000 would allow 0.01 but gets 0.005.
  constexpr double Most = 0.005f, Rounding = 1e-5;
  double farthest = 0;
  for (const auto& point : points)
    farthest = std::max<double>({farthest, std::abs(point.x), std::abs(point.y), std::abs(point.z)});
  return std::min(Most * _toleranceScale, Rounding * farthest);
}

bool l_QORVisClippingFilter::IsKept(const Point4& point) const {
  const std::span points(&point, 1);
  // Points on a plane, or beyond it by no more than the tolerance, are kept.
  return !LieBeyondOnePlane(points, GetTolerance(points));
}

template <class Points>
bool l_QORVisClippingFilter::LieBeyondOnePlane(const Points& points, double margin) const {
  // All points must be beyond the same plane. Only then is everything between them cut away too;
  // points beyond different planes may have a kept part in the middle. Without placed planes
  // nothing is beyond.
  return std::ranges::any_of(_placedPlanes, [&](const Point4& plane) {
    return std::ranges::all_of(points,
                               [&](const auto& point) { return plane.Dot(ToPoint4(point)) > margin; });
  });
}

// Of what lies between the points; "cut" may still leave nothing.
template <class Points>
VisFilterResult l_QORVisClippingFilter::Classify(const Points& points) const {
  // The margin counts only in favour of keeping. With the part above z = 5 kept, points at 5 and 8
  // are kept, 3 and 8 are cut, and 3 and 4 are filtered.
  const double margin = GetTolerance(points);
  if (std::ranges::none_of(
          points, [&](const auto& point) { return LieBeyondOnePlane(std::span(&point, 1), margin); }))
    return VisFilterResult_Kept;
  // Uses no margin, so a shape that reaches a plane only within the tolerance is dropped and
  // doesn't leave a sliver.
  return LieBeyondOnePlane(points, 0) ? VisFilterResult_Filtered : VisFilterResult_Cut;
}

void l_QORVisClippingFilter::CutByAll(VisPrimitiveContainer& polygon, const Point4* except) const {
  for (const Point4& plane : _placedPlanes) {
    // Compares addresses, so the exception has to point into the placed planes. A polygon that
    // lies in a plane is not cut by it, where rounding would decide.
    if (&plane != except) polygon.Cut(plane);
  }
}

bool l_QORVisClippingFilter::IsSphereFiltered(const QORMathPoint& center, double radius) const {
  // The centre must be farther beyond a plane than the radius, and it is expected in the frame of
  // the placed planes.
  return LieBeyondOnePlane(std::span(&center, 1), radius);
}

bool l_QORVisClippingFilter::IsElementFiltered(std::span<const QORMathPoint> corners) const {
  return LieBeyondOnePlane(corners, 0);
}

int l_QORVisClippingFilter::IsPointFiltered(const QORMathPointf& point, QORRender& render) {
  // Other renders always get the answer 0 here, as they cut by the planes handed over in Push.
  return AsMeasuring(render) && !IsKept(ToPoint4(GetCurrentMatrix(render) * QORMathPoint(point)));
}

int l_QORVisClippingFilter::IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2,
                                           QORRender& render, QORMathPointf*& cutPoints, int& cutCount) {
  cutPoints = nullptr;
  cutCount = 0;
  if (!AsMeasuring(render)) return VisFilterResult_Kept;
  const QOR4x4Matrix matrix = GetCurrentMatrix(render);
  const std::array ends{matrix * QORMathPoint(p1), matrix * QORMathPoint(p2)};
  if (const VisFilterResult whole = Classify(ends); whole != VisFilterResult_Cut) return whole;
  // The kept part as fractions of the way from the first end to the second; each plane can only
  // shorten it.
  double from = 0, to = 1;
  for (const Point4& plane : _placedPlanes) {
    const double first = plane.Dot(ToPoint4(ends[0])), second = plane.Dot(ToPoint4(ends[1]));
    // The distances 2 and -3 give 2 / 5 = 0.4 as the start. The divisor can't be zero: Classify
    // has ruled out that both ends are beyond one plane, so the other distance is zero or
    // negative.
    if (first > 0) from = std::max(from, first / (first - second));
    if (second > 0) to = std::min(to, first / (first - second));
  }
  // Each plane leaves a part of the line, but these parts don't overlap.
  if (from > to) return VisFilterResult_Filtered;
  // Fractions along a line stay the same under the matrix, so they are applied to the ends as
  // given. The cut points are then already in the caller's frame and need no inverse matrix,
  // unlike those of triangles.
  const QORMathVector way = QORMathPoint(p2) - QORMathPoint(p1);
  return HandOver(std::array{QORMathPoint(p1) + way * from, QORMathPoint(p1) + way * to}, 2, QOR4x4Matrix(),
                  cutPoints, cutCount);
}

int l_QORVisClippingFilter::IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2,
                                               const QORMathPointf& p3, QORRender& render,
                                               QORMathPointf*& cutPoints, int& cutCount) {
  cutPoints = nullptr;
  cutCount = 0;
  if (!AsMeasuring(render)) return VisFilterResult_Kept;
  const QOR4x4Matrix matrix = GetCurrentMatrix(render);
  const auto place = [&](const QORMathPoint& corner) { return ToPoint4(matrix * corner); };
  const std::array corners{place(p1), place(p2), place(p3)};
  if (const VisFilterResult whole = Classify(corners); whole != VisFilterResult_Cut) return whole;
  VisPrimitiveContainer polygon;
  polygon.AddTriangle(corners.data());
  CutByAll(polygon, nullptr);
  std::vector<QORMathPoint> triangles;
  // Splits the rest into a fan around its first point. Five points give the triangles 0 1 2, 0 2 3
  // and 0 3 4, so nine points in all; fewer than three give none.
  for (unsigned i = 2; i < polygon.GetNumPoints(); ++i) {
    for (const unsigned corner : {0u, i - 1, i}) triangles.push_back(ToPoint(polygon.GetPoint(corner)));
  }
  // The polygon was cut in the frame of the planes, so its points have to go back to that of the
  // caller.
  return HandOver(triangles, 3, Inverse(matrix), cutPoints, cutCount);
}

int l_QORVisClippingFilter::IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon& out,
                                              QORRender& render) {
  if (!AsMeasuring(render)) return VisFilterResult_Kept;
  out = in;
  // The result stays in the frame of the placed planes, also when the polygon is kept whole. For
  // renders that don't measure it isn't touched.
  out.Multiply(GetCurrentMatrix(render));
  if (const VisFilterResult whole = Classify(out.GetVertices()); whole != VisFilterResult_Cut) return whole;
  for (const Point4& plane : _placedPlanes) out.Cut({plane.x, plane.y, plane.z, plane.w});
  // Cutting can leave a point or an edge, which has no area.
  return out.GetNumPoints() < 3 ? VisFilterResult_Filtered : VisFilterResult_Cut;
}

VisFilterResult l_QORVisClippingFilter::IsPointFiltered(const Point4& point, VisFilterContext&) {
  // This and the following tests take no matrix: the points are compared with the placed planes
  // directly.
  return IsKept(point) ? VisFilterResult_Kept : VisFilterResult_Filtered;
}

// Ends beyond different planes may have a kept part between them.
VisFilterResult l_QORVisClippingFilter::IsLineFiltered(const Point4& p1, const Point4& p2,
                                                       VisFilterContext&) {
  return Classify(std::array{p1, p2});
}

VisFilterResult l_QORVisClippingFilter::IsPolygonFiltered(const VisPrimitiveContainer& in,
                                                          VisPrimitiveContainer& out, VisFilterContext&) {
  // Copied before the test, so the caller finds the whole polygon in it if nothing is cut.
  out.Copy(in);
  if (const VisFilterResult whole = Classify(out.GetPoints()); whole != VisFilterResult_Cut) return whole;
  CutByAll(out, nullptr);
  return out.GetNumPoints() < 3 ? VisFilterResult_Filtered : VisFilterResult_Cut;
}

// Cut only where a diagonal crosses a plane; several planes may leave something between all of them.
VisFilterResult l_QORVisClippingFilter::IsBoxFiltered(const QORMathPointf* box) {
  // Without planes, as in a letter that was never placed, there is nothing to judge by.
  if (!box || _placedPlanes.empty()) return VisFilterResult_Undecided;
  const std::span corners(box, 8);
  if (Classify(corners) == VisFilterResult_Kept) return VisFilterResult_Kept;
  const double margin = GetTolerance(corners);
  if (LieBeyondOnePlane(corners, margin)) return VisFilterResult_Filtered;
  for (int i = 0; i < 4; ++i) {
    // Corners i and 7 - i lie opposite each other, so the four pairs are 0 7, 1 6, 2 5 and 3 4.
    const std::array diagonal{box[i], box[7 - i]};
    // One end is beyond a plane but no single plane has the whole diagonal beyond it.
    if (Classify(diagonal) != VisFilterResult_Kept && !LieBeyondOnePlane(diagonal, margin))
      return VisFilterResult_Cut;
  }
  return VisFilterResult_Undecided;
}

// What is kept is bounded by the rests of the box's faces, and by the planes.
VisFilterResult l_QORVisClippingFilter::IsCoarseBoxFiltered(QORMathPointf* box) {
  // The box is overwritten only when the answer is "cut"; with any other answer it stays as it
  // was. A box from 0 to 10 of which the part above z = 5 is kept shrinks to z from 5 to 10.
  if (!box || _placedPlanes.empty()) return VisFilterResult_Undecided;
  if (const VisFilterResult whole = Classify(std::span(box, 8)); whole != VisFilterResult_Cut) return whole;
  QORExtent kept;
  const auto add = [&](VisPrimitiveContainer polygon, const Point4* ownPlane) {
    CutByAll(polygon, ownPlane);
    for (const Point4& point : polygon.GetPoints()) kept.Add(ToPoint(point));
  };
  // Corners are listed in the order round each face, since the cut needs a proper outline.
  constexpr int Faces[6][4] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4},
                               {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};
  for (const auto& corners : Faces) {
    VisPrimitiveContainer face;
    for (const int corner : corners) face.AddPoint(ToPoint4(box[corner]));
    add(std::move(face), nullptr);
  }
  // The faces alone would miss a corner of the kept part that lies inside the box, where planes
  // meet. The section needs the lowest and highest corners, which are 0 and 7.
  for (const Point4& plane : _placedPlanes) add(SectionOfBox(plane, box[0], box[7]), &plane);
  // No point was added, so the extent is still empty.
  if (!kept.IsFinite()) return VisFilterResult_Filtered;
  for (int i = 0; i < 8; ++i) box[i] = QORMathPointf(kept.GetCorner(i));
  return VisFilterResult_Cut;
}

HRESULT l_QORVisClippingFilter::Publish(QORVisPublisher& publisher) {
  return publisher.PublishSection("QORVisClippingFilter");
}

void l_QORVisClippingFilter::Visit(VisSGFilterVisitor& visitor) const {
  // Visitors get the planes as they were given, not as placed.
  for (int i = 0; i < _planes.count; ++i)
    visitor.VisitClippingPlane(_planes.points[i], _planes.normals[i], _planes.flags[i],
                               _planes.options[i] != 0);
}

HRESULT l_QORVisClippingFilter::InternalStream(QORStreamer& streamer, int withKind) {
  // Comes before anything is written, so that a refused record leaves no trace in the stream.
  if (streamer.GetCurrentVersion() < RecordVersion) return E_FAIL;
  // Older files can't tell which lines are spared, so there is a loss only if there are planes and
  // at least one of the line bits is missing.
  if (streamer.GetCurrentVersion() < LineFlagsVersion && _planes.count != 0 &&
      (_planes.flags[0] & VisClipPlaneDesc::CutsAllLines) != VisClipPlaneDesc::CutsAllLines)
    streamer.ReportLoss("Only files of newer versions hold that planes spare lines, symbols or points");
  if (withKind) streamer.WriteUChar(QORVisClippingFilter::Kind);
  streamer.WriteInt(_planes.count);
  // Written field by field, all points, then all normals, then all flags, and read back in that
  // order. Options and run numbers aren't stored.
  for (int i = 0; i < _planes.count; ++i) streamer.WriteFloat(_planes.points[i], 3);
  for (int i = 0; i < _planes.count; ++i) streamer.WriteFloat(_planes.normals[i], 3);
  for (int i = 0; i < _planes.count; ++i) streamer.WriteLong(static_cast<int>(_planes.flags[i]));
  return S_OK;
}

void l_QORVisClippingFilter::InternalUnStream(QORStreamer& streamer) {
  constexpr unsigned VectorSize = 3 * sizeof(float), FlagsSize = sizeof(uint32_t);
  // Clears everything first, so that a bad or zero count leaves a filter without planes.
  _planes = {};
  int count;
  streamer.ReadInt(count);
  // Each plane takes at least 2 * 12 + 4 = 28 bytes, against which the count is checked before
  // anything is read by it.
  if (!streamer.CheckCount(count, 2 * VectorSize + FlagsSize) || count == 0) return;
  _planes.count = std::min(count, VisClipPlaneDesc::MaxPlanes);
  // Planes past the sixth are skipped within each field, so that the next one starts in the right
  // place. A count of 8 skips 24 bytes after the points, 24 after the normals and 8 after the
  // flags. The 64 bits keep these products from overflowing.
  const int64_t surplus = count - _planes.count;
  for (int i = 0; i < _planes.count; ++i) streamer.ReadFloat(_planes.points[i], 3);
  streamer.Advance(surplus * VectorSize);
  for (int i = 0; i < _planes.count; ++i) streamer.ReadFloat(_planes.normals[i], 3);
  streamer.Advance(surplus * VectorSize);
  for (int i = 0; i < _planes.count; ++i) streamer.ReadULong(_planes.flags[i]);
  streamer.Advance(surplus * FlagsSize);
  // The reset left zeros, which would pass for numbers given by a render.
  std::fill_n(_planes.runIds, _planes.count, -1);
  if (streamer.GetCurrentVersion() < LineFlagsVersion) _planes.flags[0] |= VisClipPlaneDesc::CutsAllLines;
}
