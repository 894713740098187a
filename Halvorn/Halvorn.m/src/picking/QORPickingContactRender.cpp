/*
 * Measures points, lines and triangles in space against a ball and records where they touch it.
 * Coordinates are placed in the frame of the trap and clipped there, then go through _toBall to
 * the frame of the roots, where distances are measured; Touch brings the contact back with
 * _fromBall. Both matrices are set in MoveTrap, so the trap has to be up to date before either is
 * read. Spheres and boxes out of reach are dropped earlier, by the same ball.
 */
#include "picking/QORPickingContactRender.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "picking/QORBoxReach.h"
#include "picking/QORClippedPolygon.h"
#include "reps/QOR3DRep.h"

QORImplementClass(QORPickingContactRender, QORPickingRender);

namespace {

// Where the foot of a point on a line lies between its ends, from 0 to 1.
double GetFoot(const QORMathPoint& point, const QORMathPoint& from, const QORMathPoint& to) {
  // Ends that coincide give 0, which stands for the first end. The result isn't limited: with ends
  // at x = 0 and x = 10 and the point at x = 13 it is 13 * 10 / 100 = 1.3, so the foot lies beyond
  // the second end.
  const QORMathVector line = to - from;
  const double square = line.SquareNorm();
  return square > 0 ? (point - from) * line / square : 0;
}

// The polygon must be convex and turn about the plane's normal as its triangle does, so that a
// point within lies on the inner side at each edge. A point on an edge counts as within, and so
// would any point for an empty polygon, which the caller rules out first.
bool IsWithin(const QORMathPoint& point, const QORClippedPolygon& polygon, const QORMathVector& plane) {
  for (int i = 0; i < polygon.GetCount(); ++i)
    if (((polygon[i + 1] - polygon[i]) ^ (point - polygon[i])) * plane < 0) return false;
  return true;
}

}  // namespace

// With model units distances are kept unrounded, and a path without a hit holds the largest float.
QORPickingContactRender::QORPickingContactRender(const QORSupport& support, float x, float y, float halfSize,
                                                 QORPickPathList& hits, const QORMathPoint& center,
                                                 float radius, const QORMathDirectionf& direction)
    : QORPickingDistanceRender(support, x, y, halfSize, hits, Measure::ModelUnits),
      _center(center),
      _radius(radius),
      _direction(direction) {}

// The frame of the source is that of its copy's roots.
QORPickingContactRender::QORPickingContactRender(const QORPickingContactRender& source)
    : QORPickingDistanceRender(source),
      _center(source._fromBall * source._center),
      _radius(source._radius * source._fromBall.GetScaling()),
      _direction(source._fromBall * source._direction) {}

void QORPickingContactRender::BeginDraw(QORViewpoint& viewpoint) {
  QORPickingDistanceRender::BeginDraw(viewpoint);
  _isBesideView = false;
  _pickingEnabled = _noPickDepth <= 0;
}

// The base class goes first, because the flattening read below belongs to the trap that it moves.
void QORPickingContactRender::MoveTrap() const {
  QORPickingDistanceRender::MoveTrap();
  _toBall = _fromBall = QOR4x4Matrix();
  const QOR4x4Matrix* const top = GetTopMatrix();
  // Without a matrix, or when flattened, both keep their initial value. Whoever measures in the
  // ball's frame has to treat flattening separately, as IsOutOfReach and FindElements do.
  if (!top || GetTrap().flattening) return;
  _toBall = *top;
  top->GetInvertedMatrix(_fromBall);
}

QORMathPoint QORPickingContactRender::GetPickingOrigin() {
  // The result isn't used: the call brings _fromBall up to date before it is read.
  GetTrap();
  return _fromBall * _center;
}

float QORPickingContactRender::GetPickingRadius() {
  GetTrap();
  return static_cast<float>(_radius * _fromBall.GetScaling());
}

QORMathDirectionf QORPickingContactRender::GetPickingDirection() {
  GetTrap();
  return _fromBall * _direction;
}

// What is in reach.

bool QORPickingContactRender::IsOutOfReach(const QOR3DBoundingSphere& sphere) {
  // Only a sphere with definite limits can be ruled out; infinite, containing and flattened ones
  // count as in reach.
  if (sphere.IsEmpty()) return true;
  if (sphere.IsInfinite() || sphere.IsContain() || IsFlattened()) return false;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  // Both lie in the frame of the roots here. A sphere of radius 2 and a ball of radius 1 are still
  // in reach with their centres 3 apart, but not at 3.1.
  return center.DistanceTo(_center) > radius + _radius;
}

int QORPickingContactRender::IsOutside3DViewport(const QOR3DBoundingSphere& sphere) {
  return IsOnSheet() || IsOutOfReach(sphere) || IsOutsideSupportPlanes(sphere);
}

int QORPickingContactRender::FindNextInReach(const list<QORRep>& reps, int first) {
  int i = first;
  // The walk ends at a null entry, so the list has to give null past its last rep. The index
  // returned is then that of the end.
  while (const auto* const rep = static_cast<const QOR3DRep*>(reps[i])) {
    const QOR3DBoundingSphere& sphere = rep->GetBoundingElement();
    // A rep may leave the scale of the world.
    if (_worldScaled || sphere.IsInvalid() || rep->HasHiddenContent() || rep->GetCompositeRing() ||
        !IsOutOfReach(sphere))
      break;
    ++i;
  }
  return i;
}

bool QORPickingContactRender::FindElements(const QORBoxTree& boxes, std::vector<unsigned>& found) {
  // The reach of the ball is unknown in a flattened frame, so false is returned and found stays as
  // it was.
  if (GetTrap().flattening) return false;
  const QORBallReach ball(_toBall, _center, _radius);
  boxes.Find([&](const QORBoxTree::Box& box) { return ball.MayTouch(box); }, found);
  return true;
}

// Tests.

int QORPickingContactRender::Touch(const QORMathPoint& point, const QORMathDirectionf* normal,
                                   float dimension, int id) {
  // The comparison is negated so that a distance that isn't a number is refused too.
  const double distance = point.DistanceTo(_center);
  if (!(distance <= _radius)) return 0;
  const QORMathPoint place = _fromBall * point;
  // Planes aren't tested here: callers do that beforehand, since they can shorten a line or a
  // face, whereas regions can only be asked about a single place.
  if (IsOutsideScissorPolygon(QORMathPointf(place)) || !GetTrap().clipping.IsInRegions(place)) return 0;
  const QORMathVector way = _fromBall * (point - _center);
  // Without a normal, the direction from the centre to the contact takes its place. Depth is 0 for
  // all contacts, so at equal distances the later one wins. The result tells that the ball was
  // touched, even if the path keeps a nearer hit.
  SetPickPath(place, normal ? *normal : QORMathDirectionf(QORMathDirection(way)), 0, dimension, id,
              static_cast<float>(distance));
  return 1;
}

int QORPickingContactRender::PickPoint3D(const float* point, float dimension, const float* normal, int id) {
  if (!point || IsOnSheet()) return 0;
  const QORMathPoint place = GetTrap().Place(QORMathPoint(point));
  if (!GetTrap().clipping.IsInsidePlanes(place)) return 0;
  std::optional<QORMathDirectionf> across;
  if (normal) across = QORMathDirectionf(normal);
  return Touch(_toBall * place, across ? &*across : nullptr, dimension, id);
}

int QORPickingContactRender::PickLine3D(const float* a, const float* b, float dimension, const float* normal,
                                        int id) {
  return PickLine3D(a, b, dimension, normal, id, TessNone);
}

int QORPickingContactRender::PickLine3D(const float* a, const float* b, float dimension, const float*, int id,
                                        TessFlag flag) {
  if (!a || !b || IsOnSheet()) return 0;
  const Trap& trap = GetTrap();
  QORMathPoint from = trap.Place(QORMathPoint(a)), to = trap.Place(QORMathPoint(b));
  const bool isEndless = flag == TessInfinite;
  if (!isEndless && !trap.clipping.ClipByPlanes(from, to)) return 0;
  from = _toBall * from;
  to = _toBall * to;
  const double position = GetFoot(_center, from, to);
  const QORMathPoint foot = from + (to - from) * position;
  // Ends that coincide give position 0 and are touched as a point.
  if (isEndless || (position >= 0 && position <= 1)) return Touch(foot, nullptr, dimension, id);
  // The end nearer to the centre is tried first: at position 1.3 that is the second one. The other
  // has its turn only if the first is too far or cut off.
  if (position > 1) std::swap(from, to);
  return Touch(from, nullptr, dimension, id) || Touch(to, nullptr, dimension, id);
}

int QORPickingContactRender::PickTriangle3D(const float* a, const float* b, const float* c, const float*,
                                            int id) {
  if (!a || !b || !c || IsOnSheet()) return 0;
  // What has shrunk to a line or a point is felt as such.
  const auto coincide = [](const float* p, const float* q) { return std::equal(p, p + 3, q); };
  // The comparison is exact, so a face that is merely thin goes on as a triangle.
  if (coincide(a, b))
    return PickPoint3D(a, 0, nullptr, 1) || (!coincide(a, c) && PickLine3D(a, c, 0, nullptr, 2));
  // If the third corner repeats one of the others, the line between the first two is the whole
  // triangle.
  if (coincide(a, c) || coincide(b, c))
    return PickPoint3D(c, 0, nullptr, 1) || PickLine3D(a, b, 0, nullptr, 2);

  const Trap& trap = GetTrap();
  const QORMathPoint corners[] = {trap.Place(QORMathPoint(a)), trap.Place(QORMathPoint(b)),
                                  trap.Place(QORMathPoint(c))};
  const QORMathPoint p = _toBall * corners[0], q = _toBall * corners[1], r = _toBall * corners[2];
  const QORMathVector plane = (q - p) ^ (r - p);
  // The area is that of the parallelogram, which is also the length of the normal, so the height
  // is the signed distance from the plane. Corners (0,0,0), (4,0,0), (0,4,0) and centre (1,1,3)
  // give area 16, height 48 / 16 = 3 and below the foot (1,1,0). Corners in one line give height 0
  // and leave the decision to the edges.
  const double area = plane.Norm(), height = area > 0 ? (_center - p) * plane / area : 0;
  if (!(std::abs(height) <= _radius)) return 0;

  QORClippedPolygon polygon(p, q, r);
  if (!trap.clipping.IsEmpty()) {
    // The planes lie in the frame of the trap, so the polygon is cut there and moved to the ball's
    // frame afterwards.
    polygon = QORClippedPolygon(corners[0], corners[1], corners[2]);
    polygon.ClipByPlanes(trap.clipping, IsOfSolid());
    polygon.Move(_toBall);
  }
  const int count = polygon.GetCount();
  if (count == 0) return 0;
  // Taken from the corners before _toBall, as the path holds the normal in the element's own
  // frame.
  const QORMathDirectionf normal(QORMathDirection((corners[1] - corners[0]) ^ (corners[2] - corners[0])));
  if (area > 0) {
    const QORMathPoint foot = _center - plane * (height / area);
    if (IsWithin(foot, polygon, plane)) return Touch(foot, &normal, 2, id);
  }
  // The point of an edge that is nearest to the centre. Indices run past the count here and below,
  // which relies on the polygon starting over after its last corner.
  const auto getNearest = [&](int i) {
    const QORMathPoint &from = polygon[i], &to = polygon[i + 1];
    return from + (to - from) * std::clamp(GetFoot(_center, from, to), 0., 1.);
  };
  int nearest = 0;
  for (int i = 1; i < count; ++i)
    if (getNearest(i).SquareDistanceTo(_center) < getNearest(nearest).SquareDistanceTo(_center)) nearest = i;
  // What is cut off there may be left elsewhere.
  for (int i = 0; i < count; ++i)
    if (Touch(getNearest(nearest + i), &normal, 2, id)) return 1;
  return 0;
}
