// The tests of the picking render: points, segments and triangles against the window.

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "Math/QORTolerance.h"
#include "geometry/QORIntersections.h"
#include "geometry/QORPredicates.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickingRender.h"
#include "viewpoint/QORViewpoint.h"

namespace {

const float* Round(const double* point, int count, float (&rounded)[3]) {
  // A null stays null, so the null checks of the float overloads still work. The result points
  // into the caller's buffer, which has to outlive its use.
  if (!point) return nullptr;
  for (int i = 0; i < count; ++i) rounded[i] = static_cast<float>(point[i]);
  return rounded;
}

// What of a vector lies across the segment.
QORMathVector GetPartAcross(const QORMathVector& v, const QORMathVector& segment) {
  const double square = segment.SquareNorm();
  return square == 0 ? v : v - segment * (v * segment / square);
}

// Across the segment, in the plane that its neighbours span with it.
template <class Number>
QORMathDirectionf ComputeLineNormal(const Number* a, const Number* b, const Number* before,
                                    const Number* after) {
  const QORMathPoint from(a), to(b);
  const QORMathVector segment = to - from;
  QORMathVector normal(1, 0, 0);
  if (before) normal = GetPartAcross(QORMathPoint(before) - from, segment);
  if (after) {
    const QORMathVector next = GetPartAcross(QORMathPoint(after) - to, segment);
    const auto halve = [](const QORMathVector& v) {
      return v.SquareNorm() != 0 ? v / (2 * v.Norm()) : QORMathVector(1, 0, 0);
    };
    // Each neighbour counts half, whatever its length: (0, 3, 0) and (5, 0, 0) give (0, 0.5, 0) +
    // (0.5, 0, 0). Where the two cancel out, the return falls back to an orthogonal direction.
    normal = before ? halve(normal) + halve(next) : next;
  }
  return normal.SquareNorm() == 0 ? GetOrthogonalDirection(QORMathDirectionf(QORMathVectorf(segment)))
                                  : QORMathDirectionf(QORMathVectorf(normal));
}

}  // namespace

bool QORPickingRender::GetDepth(const QORMathPoint& point, float& depth) const {
  // In the frame of the window: a matrix that stretches would shift what lies beside the ray along it.
  const QOR4x4Matrix* const top = GetRay().flattening ? nullptr : GetTopMatrix();
  const QORMathVector ray = _ray.end - _ray.begin;
  const double square = ray.SquareNorm();
  if (square == 0) return false;
  const QORMathPoint place = top ? *top * point : point;
  // The position is the share of the ray up to the foot of the point: on a ray from z = 0 to z =
  // 100, a point at z = 25 has 0.25. The depth is written even when the point is out of reach, but
  // not for a ray without length.
  const double position = ray * (place - _ray.begin) / square;
  // As coordinates are rounded: however deep a scene is, near and far planes cut it where they lie.
  const double tolerance = QORGetDefaultTolerance().GetEpsilon() *
                           std::min(1.0, std::sqrt((place - QORMathPoint()).SquareNorm() / square));
  const bool isInReach = position > -tolerance && position < 1 + tolerance;
  depth = static_cast<float>(isInReach ? std::min(position, 1.0) : position);  // none is beyond a missing hit
  return isInReach;
}

// In space.

// Whether a point lies in the window, and is left by cuts.
bool QORPickingRender::IsInTrap(const float* point, float& depth) const {
  const QORMathPoint position(point);
  // The point must be placed already. Its depth is computed only after the window and the cuts
  // have let it pass.
  return GetTrap().window.IsInside(point) && GetTrap().clipping.Keeps(position) && GetDepth(position, depth);
}

int QORPickingRender::PickPoint3D(const float* point, float dimension, const float* normal,
                                  const float* tangent, int id) {
  if (!point || IsOnSheet()) return 0;
  QORMathPointf room;
  point = GetTrap().Place(point, room);
  float depth;
  if (!IsInTrap(point, depth)) return 0;
  const QORMathPoint position(point);
  const QORMathDirectionf across = normal
                                       ? QORMathDirectionf(normal)
                                       : QORMathDirectionf(QORMathVectorf(position - GetTrap()._pickOrigin));
  SetPickPath(position, across, tangent ? QORMathDirectionf(tangent) : GetOrthogonalDirection(across), depth,
              dimension, id);
  return 1;
}

int QORPickingRender::PickPoint3D(const float* point, float dimension, const float* normal, int id) {
  return PickPoint3D(point, dimension, normal, nullptr, id);
}

int QORPickingRender::PickPoint3D(const double* point, float dimension, const float* normal, int id) {
  float rounded[3];
  return PickPoint3D(Round(point, 3, rounded), dimension, normal, id);
}

// At one of its ends, or in the middle of what lies in the window. A segment without length is not drawn, and
// must not take the click from what is.
std::optional<QORPickingRender::LineHit> QORPickingRender::FindOnLine(const float* a, const float* b) const {
  const Trap& trap = GetTrap();
  QORMathPointf room[2];
  const float* const ends[] = {trap.Place(a, room[0]), trap.Place(b, room[1])};
  if (std::equal(ends[0], ends[0] + 3, ends[1])) return {};
  QORMathPoint from(ends[0]), to(ends[1]);
  // Each clip shortens the segment in place, so its middle lies in the window and survives the
  // planes. With x from 0 to 10 and a window from 2 to 4, the hit is at 3.
  if (!trap.window.ClipSegment(from, to) || !trap.clipping.ClipSegment(from, to)) return {};
  LineHit hit{from + (to - from) * 0.5};
  if (!GetDepth(hit.place, hit.depth)) return {};
  // The ends are asked as they came, not as clipped, and the first one wins if both lie in the
  // window.
  for (const float* const end : ends)
    if (float depth; IsInTrap(end, depth)) return LineHit{QORMathPoint(end), depth, true};
  return hit;
}

int QORPickingRender::PickLine3D(const float* a, const float* b, float dimension, const float* normal,
                                 int id) {
  if (!a || !b || IsOnSheet()) return 0;
  const std::optional<LineHit> hit = FindOnLine(a, b);
  if (!hit) return 0;
  QORMathPointf room[2];
  const QORMathDirectionf tangent{QORMathPointf(GetTrap().Place(a, room[0])),
                                  QORMathPointf(GetTrap().Place(b, room[1]))};
  const QORMathDirectionf across = normal ? QORMathDirectionf(normal) : tangent;
  return SetPickPath(hit->place, across, tangent, hit->depth, dimension, id) || hit->isEnd;
}

int QORPickingRender::PickLine3D(const double* a, const double* b, float dimension, const float* normal,
                                 int id) {
  float from[3], to[3];
  return PickLine3D(Round(a, 3, from), Round(b, 3, to), dimension, normal, id);
}

void QORPickingRender::SetPickPathLineNormal(const float* a, const float* b, const float* before,
                                             const float* after) {
  const Trap& trap = GetTrap();
  QORMathPointf room[4];
  _current_path->SetNormal(ComputeLineNormal(trap.Place(a, room[0]), trap.Place(b, room[1]),
                                             trap.Place(before, room[2]), trap.Place(after, room[3])));
}

void QORPickingRender::SetPickPathLineNormal(const double* a, const double* b, const double* before,
                                             const double* after) {
  float rounded[4][3];
  // Under a flattening matrix the points have to be placed, which is done in float; otherwise the
  // doubles are used unrounded.
  if (GetTrap().flattening)
    return SetPickPathLineNormal(Round(a, 3, rounded[0]), Round(b, 3, rounded[1]),
                                 Round(before, 3, rounded[2]), Round(after, 3, rounded[3]));
  _current_path->SetNormal(ComputeLineNormal(a, b, before, after));
}

// Whether the ray runs in the plane with this normal. Only the angle tells, whatever the size of things.
bool QORPickingRender::IsEdgeOn(const QORMathVector& plane) {
  const QORTolerance& tolerance = QORGetDefaultTolerance();
  const QORMathVector& ray = GetTrap()._pickRay;
  float scale = 1;
  GetToleranceScale(scale);
  const double sine = scale == 1 ? tolerance.GetAlignment() : tolerance.GetEpsilon(), dot = plane * ray;
  // The dot product is the sine of the angle between ray and plane, times both lengths: a normal
  // of length 2, a ray of length 3 and a product of 0.6 mean a sine of 0.1. Comparing squares
  // spares the roots. A triangle without area has a zero normal, and 0 <= 0 makes it edge-on.
  return dot * dot <= sine * sine * plane.SquareNorm() * ray.SquareNorm();
}

int QORPickingRender::PickTriangle3D(const float* a, const float* b, const float* c, const float* normal,
                                     int id) {
  if (!a || !b || !c || IsOnSheet()) return 0;
  const Trap& trap = GetTrap();
  QORMathPointf room[3];
  const float *const p = trap.Place(a, room[0]), *const q = trap.Place(b, room[1]),
                     *const r = trap.Place(c, room[2]);
  if (!trap.window.IsInsideTriangle(p, q, r)) return 0;

  const QORMathPoint corner(p);
  const QORMathVector ab = QORMathPoint(q) - corner, ac = QORMathPoint(r) - corner, plane = ab ^ ac;
  const std::optional<Crossing> middle = Intersect(trap._pickOrigin, trap._pickRay, corner, ab, ac);
  // Unless the window size counts for faces, the middle ray itself has to meet the triangle.
  if (!middle && _useWindowSizeForFaces != 1) return 0;
  const double area = plane.Norm();  // may be too small for a float
  // A given normal is meant for the triangle before flattening, so under such a matrix the normal
  // of the placed one is used.
  const QORMathDirectionf across = normal && !trap.flattening
                                       ? QORMathDirectionf(normal)
                                       : QORMathDirectionf(QORMathVectorf(area > 0 ? plane / area : plane));
  // Has to stay before the projection onto the plane, which divides by plane.SquareNorm(): a zero
  // normal ends here.
  if (IsEdgeOn(plane)) return 0;
  std::optional<Crossing> position = middle;
  // When the middle ray misses, the rays at the corners of the window are tried in turn, and the
  // first that meets the triangle gives the depth.
  if (_useWindowSizeForFaces == 1 && !GetUnmovedViewpoint()->IsMainDialogViewpoint())
    for (int i = 0; i < 4 && !position; ++i)
      position = Intersect(trap.cornerOrigins[i], trap.cornerRays[i], corner, ab, ac);
  if (!position) return 0;

  // A hit at a corner of the window is taken to the plane from the middle.
  QORMathPoint hit = trap._pickOrigin + trap._pickRay * position->depth;
  // Drops the point onto the plane along the normal. For the plane z = 5 with the normal (0, 0,
  // 2), a point at z = 7 gives 2 * 2 / 4 = 1 and moves by (0, 0, 2), back to 5.
  hit -= plane * ((hit - corner) * plane / plane.SquareNorm());
  float depth;
  if (!GetDepth(hit, depth) || !trap.clipping.Keeps(hit, corner, ab, ac, IsOfSolid())) return 0;
  const bool isExact = _pickWindow.dx == 0 && _pickWindow.dy == 0;
  // The corners go on as they came, not as p, q and r, because FindOnLine and PickLine3D place
  // them themselves. A window without extent looks for no edge.
  if (isExact || !PickNearestEdge(a, b, c, hit, across, id)) SetPickPath(hit, across, depth, 2, id);
  return 1;
}

// Edges and corners in the window are better hits than what lies between them. Where a triangle is hit
// depends on nothing else: what is known of others only decides whether it is nearer.
bool QORPickingRender::PickNearestEdge(const float* a, const float* b, const float* c,
                                       const QORMathPoint& hit, const QORMathDirectionf& normal, int id) {
  const std::pair<const float*, const float*> edges[] = {{a, b}, {a, c}, {b, c}};
  int found = 0, nearest = 0;
  double distance = 0;
  // The search ends after two edges: where the window holds the corner a, ab and ac are found and
  // bc is not looked at.
  for (int edge = 0; edge < 3 && found < 2; ++edge) {
    const std::optional<LineHit> next = FindOnLine(edges[edge].first, edges[edge].second);
    if (!next) continue;
    const double toNext = next->place.SquareDistanceTo(hit);
    // The first edge found is taken whatever its distance, and a later one replaces it unless it
    // is farther from the hit.
    if (found++ != 0 && toNext > distance) continue;
    nearest = edge;
    distance = toNext;
  }
  if (found == 0) return false;
  // Dimension 2 and the normal of the face go along, so that a hit on an edge is still recorded as
  // one of the face.
  PickLine3D(edges[nearest].first, edges[nearest].second, 2, &normal.x, id);
  return true;
}

int QORPickingRender::PickTriangle3D(const double* a, const double* b, const double* c, const float* normal,
                                     int id) {
  float corners[3][3];
  return PickTriangle3D(Round(a, 3, corners[0]), Round(b, 3, corners[1]), Round(c, 3, corners[2]), normal,
                        id);
}

// On a sheet.

int QORPickingRender::PickPoint2D(const float* point, float dimension) {
  if (!point || !IsInside2DViewport(point) || IsCursorOutsideClipped2DViewport()) return 0;
  // The hit is put at the pick origin and not at the point itself, so the points in the window
  // share one place.
  SetPickPath(GetTrap()._pickOrigin, dimension);
  return 1;
}

int QORPickingRender::PickPoint2D(const double* point, float dimension) {
  float rounded[3];
  return PickPoint2D(Round(point, 2, rounded), dimension);
}

int QORPickingRender::PickLine2D(const float* a, const float* b, float dimension) {
  if (!a || !b || !IsOnSheet() || std::equal(a, a + 2, b)) return 0;
  const QORMathPoint2Df from = ToSheet(a[0], a[1]), to = ToSheet(b[0], b[1]);
  if (!std::isfinite(QORMathVector2D(to - from).SquareNorm())) return 0;
  // These bound the share of the segment inside the window, and each axis narrows them. From (0,
  // 0) to (10, 10), a window with x from 2 to 4 leaves 0.2 to 0.4; y from 6 to 8 would need 0.6 to
  // 0.8, so nothing remains.
  double first = 0, last = 1;
  for (int axis = 0; axis < 2; ++axis)
    if (!QORClipToInterval(from[axis], to[axis], _2DBoxViewport[0][axis], _2DBoxViewport[1][axis], first,
                           last))
      return 0;
  if (IsCursorOutsideClipped2DViewport()) return 0;
  // With dimension 2 the line is the edge of an area, and its distance to the cursor in pixels is
  // noted as well.
  if (dimension != 2) return SetPickPath(GetTrap()._pickOrigin, dimension), 1;
  HitArea(
      FindNearest(GetPixel(), ToPixel(QORMathPointf(a[0], a[1], 0)), ToPixel(QORMathPointf(b[0], b[1], 0)))
          .distance);
  return 1;
}

int QORPickingRender::PickLine2D(const double* a, const double* b, float dimension) {
  float from[3], to[3];
  return PickLine2D(Round(a, 2, from), Round(b, 2, to), dimension);
}

int QORPickingRender::PickTriangle2D(const float* a, const float* b, const float* c, int edgesFirst) {
  if (!a || !b || !c) return 0;
  if (!IsOnSheet()) {
    const float corners[3][3] = {{a[0], a[1], 0}, {b[0], b[1], 0}, {c[0], c[1], 0}};
    return PickTriangle3D(corners[0], corners[1], corners[2], nullptr, 0);
  }
  // The single | tests the other edges even after a hit, so that the path ends up with the
  // distance to the nearest one.
  const int isNear = edgesFirst == 1 && (PickLine2D(a, b, 2) | PickLine2D(a, c, 2) | PickLine2D(b, c, 2));
  const QORMathPoint& cursor = GetTrap()._pickOrigin;
  const auto place = [this](const float* point) {
    const QORMathPoint placed = _trap.Place(QORMathPoint(point[0], point[1], 0));
    return QORMathPoint2D(placed.x, placed.y);
  };
  const QORMathPoint2D corner = place(a);
  const QORMathVector2D ab = place(b) - corner, ac = place(c) - corner,
                        toCursor = QORMathPoint2D(cursor.x, cursor.y) - corner;
  const double determinant = ab ^ ac;
  // A triangle without area has no inside, so its edges alone decide.
  if (determinant == 0) return isNear;
  // These are the shares of ab and ac that lead to the cursor. With ab (4, 0), ac (0, 4) and the
  // cursor at (1, 1) from the corner, the determinant is 16 and both are 4 / 16 = 0.25; they add
  // up to 0.5, so the cursor is inside.
  const double u = (toCursor ^ ac) / determinant, v = (ab ^ toCursor) / determinant;
  if (!(u >= 0 && v >= 0 && u + v <= 1)) return isNear;
  HitArea(0);
  return 1;
}

// The cursor may lie beside one triangle of an area and in another.
void QORPickingRender::HitArea(double distance) {
  QORPickPath& path = GetCurrentPath();
  // Has to be read before SetPickPath, which writes to the same path. Later calls keep the
  // smallest distance: 5, then 0, then 3 leaves 0.
  const bool isFirst = path.GetDeep() != 0;
  SetPickPath(GetTrap()._pickOrigin, 2);
  if (isFirst || distance < path.GetDistance()) path.SetDistance(static_cast<float>(distance));
}

int QORPickingRender::PickTriangle2D(const double* a, const double* b, const double* c, int edgesFirst) {
  float corners[3][3];
  return PickTriangle2D(Round(a, 2, corners[0]), Round(b, 2, corners[1]), Round(c, 2, corners[2]),
                        edgesFirst);
}
