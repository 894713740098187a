/*
 * Finds what lies within some pixels of the cursor, with distances measured on the screen. Draw
 * walks the viewpoints: BeginDraw sets up the window's corners and the mapping between pixels and
 * space, and the Pick methods then measure primitives and store hits in the current path.
 * AddPickPath closes a path and notes beside it where its element reaches, in the order of the
 * hits. After the walk ConfirmPickPath tells what can be seen, for which it draws faces again
 * through the same Pick methods. While _confirmation is set they hand over polygons, and
 * AddPickPath forgets the hits.
 */
#include "picking/QORPickingNeighbourhoodRender.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "System/QORGetEnv.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QORIntersections.h"
#include "mesh/QORVizFaceTree.h"
#include "picking/QORBoxReach.h"
#include "picking/QORClippedPolygon.h"
#include "picking/QORPickPathList.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORPickingNeighbourhoodRender, QORPickingRender);

QORPickingNeighbourhoodRender::QORPickingNeighbourhoodRender(const QORSupport& support, float x, float y,
                                                             float radius, QORPickPathList& hits)
    : QORPickingDistanceRender(support, x, y, std::min(radius, MostPixels), hits, Measure::Pixels) {
  constexpr int AnyLevel = -1;
  // What is seen is known only after the walk, so no hit may be turned away before that because
  // there are too many.
  hits.SetMaxPickLimit(QORPickPathList::NoPickLimit);
  SetSemanticLevel(AnyLevel);
}

// The corners are taken into the frame of the element that the source is at. The space is derived
// anew, which needs an outer viewpoint. Members not named here, such as the candidates and the
// confirmation, start empty in the copy.
QORPickingNeighbourhoodRender::QORPickingNeighbourhoodRender(const QORPickingNeighbourhoodRender& source)
    : QORPickingDistanceRender(source),
      _squareCorners{source.ToFrame(source._squareCorners[0]), source.ToFrame(source._squareCorners[1])} {
  if (GetOuterViewpoint()) _space = FindSpace();
}

// Traversal.

void QORPickingNeighbourhoodRender::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  // A list that already holds hits is left as it is, as the candidates have to match the hits one
  // by one from the first.
  if (_pickPathList.GetPathCount() > 0) return;
  _candidates.clear();
  // Set during this walk only. LookForFront reads it, as a second hit on one primitive is of use
  // only if ConfirmPickPath drops one of the two afterwards.
  _isConfirmed = true;
  QORPickingDistanceRender::Draw(viewpoints, stereoMode, stereoValue);
  _isConfirmed = false;
  ConfirmPickPath(viewpoints);
}

void QORPickingNeighbourhoodRender::DrawDialog(list<QORViewpoint>& viewpoints, int stereoMode,
                                               float stereoValue) {
  // Dialogs are tested with a half width of one pixel. The radius has to be put back afterwards,
  // as later draws use the same window.
  const float radius = std::exchange(_pickWindow.dx, 1.f);
  QORPickingDistanceRender::DrawDialog(viewpoints, stereoMode, stereoValue);
  _pickWindow.dx = radius;
}

void QORPickingNeighbourhoodRender::BeginDraw(QORViewpoint& viewpoint) {
  QORPickingDistanceRender::BeginDraw(viewpoint);
  // Beside the clipped viewport picking is switched off, but the corners and the space are still
  // computed below.
  if (IsCursorOutsideClippedViewport()) {
    _isBesideView = true;
    _pickingEnabled = 0;
  }
  // Rows of pixels count downwards, so the bottom is the larger y. With y = 100 and dy = 5 the
  // window goes from 105 at the bottom to 95 at the top, and a clipped viewport whose lower border
  // is at 102 moves the bottom to 102.
  auto [x, dx, y, dy] = _pickWindow;
  float left = x - dx, right = x + dx, bottom = y + dy, top = y - dy;
  QORMathPoint2Df lowerLeft, upperRight;
  if (Get2DViewpoint() && Get2DViewpoint()->GetClippedViewport(lowerLeft, upperRight)) {
    left = std::max(left, lowerLeft.x);
    right = std::min(right, upperRight.x);
    bottom = std::min(bottom, lowerLeft.y);
    top = std::max(top, upperRight.y);
  }
  _squareCorners[0] = ComputeRay(*GetOuterViewpoint(), left, bottom).begin;
  _squareCorners[1] = ComputeRay(*GetOuterViewpoint(), right, top).begin;
  _space = FindSpace();
}

// Derives a linear mapping from three corners of the viewport: how far the ends of a ray move for
// one pixel to the right and one down, once for where rays begin and once for where they end.
// Sheets get an empty space.
QORNearSpace QORPickingNeighbourhoodRender::FindSpace() const {
  QORViewpoint& viewpoint = *GetOuterViewpoint();
  if (!viewpoint.Is3D()) return {};
  const QORMathVector2Df size = GetPictureSize();
  int left = 0, bottom = 0, width = 0, height = 0;
  viewpoint.GetGLViewport(left, bottom, width, height);
  // Without a viewport of its own the view fills the whole picture.
  if (width < 1 || height < 1)
    left = bottom = 0, width = static_cast<int>(size.x), height = static_cast<int>(size.y);
  // There are no rays beside it.
  const float x = static_cast<float>(left), y = size.y - static_cast<float>(bottom),
              toRight = static_cast<float>(width), toTop = static_cast<float>(height);
  // The viewport counts from the bottom and pixels from the top: in a picture 600 high, a viewport
  // with bottom 100 and height 200 has its lower border at y = 500 and its upper one at 300.
  // Dividing the difference over a whole side by its length also divides the rounding errors,
  // which two neighbouring pixels would keep.
  const Ray corner = ComputeRay(viewpoint, x, y), beside = ComputeRay(viewpoint, x + toRight, y),
            above = ComputeRay(viewpoint, x, y - toTop);
  const auto find = [&](QORMathPoint Ray::*end) {
    const QORMathVector right = (beside.*end - corner.*end) / toRight,
                        down = (corner.*end - above.*end) / toTop;
    // Extrapolated from the corner, so the middle of the window may lie outside the viewport,
    // where no ray can be asked for.
    const QORMathPoint middle = corner.*end + right * (_pickWindow.x - x) + down * (_pickWindow.y - y);
    return QORNearSpace::Rays{middle, right, down};
  };
  return {find(&Ray::begin), find(&Ray::end)};
}

// Takes a point of the root to the frame of the current element. Without a matrix, or when
// flattened, the point stays as it is.
QORMathPoint QORPickingNeighbourhoodRender::ToFrame(const QORMathPoint& point) const {
  QOR4x4Matrix toElement;
  if (GetTopMatrix() && !IsFlattened()) GetTopMatrix()->GetInvertedMatrix(toElement);
  return toElement * point;
}

// Writes nothing if one of the pointers is null. The first corner is the lower left one on the
// screen, but in a turned frame x1 may be larger than x2, and y1 than y2.
void QORPickingNeighbourhoodRender::Get2DPickingSquare(float* x1, float* x2, float* y1, float* y2) {
  if (!x1 || !x2 || !y1 || !y2) return;
  const QORMathPoint first = ToFrame(_squareCorners[0]), second = ToFrame(_squareCorners[1]);
  *x1 = static_cast<float>(first.x), *y1 = static_cast<float>(first.y);
  *x2 = static_cast<float>(second.x), *y2 = static_cast<float>(second.y);
}

// Tests the whole window and not just the cursor: two intervals overlap if their half lengths
// together exceed the distance of their middles. For a viewport from 10 to 50 and a pixel at 55, a
// half width of 8 gives 28 > 25 and overlaps, while 5 gives 25 > 25 and is outside, so touching
// isn't enough. The absolute length allows for y borders that come in descending order.
int QORPickingNeighbourhoodRender::IsCursorOutsideClippedViewport() {
  const QOR2DViewpoint* const viewpoint = Get2DViewpoint();
  QORMathPoint2Df a, b;
  if (!viewpoint || !viewpoint->GetClippedViewport(a, b)) return 0;
  const auto [x, dx, y, dy] = _pickWindow;
  const auto overlaps = [](float pixel, float half, float from, float to) {
    return std::abs(to - from) / 2 + half > std::abs(pixel - (from + to) / 2);
  };
  return !(overlaps(x, dx, a.x, b.x) && overlaps(y, dy, a.y, b.y));
}

int QORPickingNeighbourhoodRender::IsOutside3DViewport(const QOR3DBoundingSphere& sphere) {
  if (QORPickingDistanceRender::IsOutside3DViewport(sphere)) return 1;
  // The cover is a plane behind which the picture already hides everything in the window; it
  // exists only while faces are drawn again. Spheres without a plain radius in the model can't be
  // compared with it and are never left out here.
  if (!_cover || sphere.IsInfinite() || sphere.IsContain() || sphere.GetRadiusMM() != 0 || IsFlattened())
    return 0;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  // The normal points away from the viewer, so only a sphere that lies wholly behind the plane is
  // skipped. With its center 12 behind, a radius of 10 is skipped and one of 12 is still drawn.
  return (center - _cover->GetOrigin()) * _cover->GetNormal() > radius;
}

void QORPickingNeighbourhoodRender::AddPickPath(int kind) {
  // In the second drawing the path only tells whose polygons were collected. The hit itself has to
  // go, or the list would fill with hits that were found before.
  if (_confirmation) {
    EndShow(&GetCurrentPath());
    return ForgetHit(*_current_path);
  }
  QORPickPath* const path = _current_path;
  const int before = _pickPathList.GetPathCount();
  QORPickingDistanceRender::AddPickPath(kind);
  // The base may turn the path down. A candidate without a hit would break the match that
  // Confirmation makes by walking both lists side by side.
  if (_pickPathList.GetPathCount() > before) {
    // What reaches the border of the window may go on beyond it.
    const double low[] = {_pickWindow.x - _pickWindow.dx, _pickWindow.y - _pickWindow.dy},
                 high[] = {_pickWindow.x + _pickWindow.dx, _pickWindow.y + _pickWindow.dy};
    // In a window from 90 to 110 a low end at 90.5 is below 91 and becomes endless, while a high
    // end at 108 stays. Polygons are clipped to the window before they are measured, so an end at
    // its border tells nothing of where the element really stops.
    for (int axis = 0; axis < 2; ++axis) {
      if (_extent.low[axis] < low[axis] + 1) _extent.low[axis] = -Extent::Far;
      if (_extent.high[axis] > high[axis] - 1) _extent.high[axis] = Extent::Far;
    }
    _candidates.push_back({QORHold(path), _extent, _looksForFront});
  }
  // Otherwise the next path would inherit the reach of this one.
  _extent = {};
}

// The line that is nearest on the screen may be hidden, and another one of the same primitive not.
bool QORPickingNeighbourhoodRender::LookForFront(bool on) {
  _looksForFront = on;
  PreferFront(on);
  return _isConfirmed && _current_path->GetZBuffer();
}

void QORPickingNeighbourhoodRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes, int mode) {
  QORPickingDistanceRender::SetCurrentAttribute(attributes, mode);
  _extent = {};  // another element begins
  // Polygons of an element that ended without a path belong to no face and would otherwise be
  // counted to the next one.
  if (_confirmation) EndShow(nullptr);
}

void QORPickingNeighbourhoodRender::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  if (!_confirmation) QORPickingDistanceRender::DrawQORViz3DEdge(edge);
}

void QORPickingNeighbourhoodRender::Extent::Add(const QORMathPoint2D& pixel, double at) {
  low = {std::min(low.x, pixel.x), std::min(low.y, pixel.y)};
  high = {std::max(high.x, pixel.x), std::max(high.y, pixel.y)};
  // The nearest depth is kept, so that an element counts as covered only if even its nearest part
  // lies behind what covers it.
  depth = std::min(depth, at);
}

// Tests in space.

QORMathPoint2D QORPickingNeighbourhoodRender::Project(const QORMathPoint& point,
                                                      const QOR4x4Matrix* frame) const {
  return GetPixel() + _space.GetPixel(frame ? *frame * point : point);
}

// The point of a line that is seen at a pixel.
QORMathPoint QORPickingNeighbourhoodRender::FindPointAt(const QORMathPoint2D& pixel, const QORMathPoint& from,
                                                        const QORMathPoint& to, bool isEndless,
                                                        const QOR4x4Matrix* frame) const {
  const QOR4x4Matrix toRoot = frame ? *frame : QOR4x4Matrix();
  const Ray ray = ComputeRay(*GetOuterViewpoint(), static_cast<float>(pixel.x), static_cast<float>(pixel.y));
  const QORMathVector sight = ray.end - ray.begin, start = (toRoot * from - ray.begin) ^ sight,
                      way = (toRoot * (to - from)) ^ sight;
  // The line runs along the sight or has no length, so all of it is seen at one pixel and its
  // start will do.
  if (way.SquareNorm() == 0) return from;
  const double position = -(start * way) / way.SquareNorm();
  // The position is computed in the root but applied in the line's own frame, as a matrix keeps
  // proportions along a line. An endless line may be hit beyond its two points.
  return from + (to - from) * (isEndless ? position : std::clamp(position, 0., 1.));
}

int QORPickingNeighbourhoodRender::Store(const QORMathPoint& point, const float* normal, float dimension,
                                         int id, double distance, bool fromBehind) {
  // Whatever lies in the window is between its planes, also where the ray ends a little before them.
  float depth = std::numeric_limits<float>::quiet_NaN();
  // The answer of GetDepth is ignored on purpose; only a depth that is still not a number turns
  // the point down.
  GetDepth(point, depth);
  if (std::isnan(depth)) return 0;
  // Without a normal the direction from the pick origin to the point takes its place.
  const QORMathDirectionf direction =
      normal ? QORMathDirectionf(normal) : QORMathDirectionf(QORMathDirection(point - GetTrap()._pickOrigin));
  if (SetPickPath(point, direction, depth, dimension, id, static_cast<float>(distance)))
    _current_path->SetFrontSide(!fromBehind);
  // The primitive counts as hit even if SetPickPath doesn't take this place.
  return 1;
}

int QORPickingNeighbourhoodRender::PickPoint3D(const float* point, float dimension, const float* normal,
                                               int id) {
  if (!point || IsOnSheet() || !GetOuterViewpoint()) return 0;
  const QORMathPoint place = GetTrap().Place(QORMathPoint(point));
  float depth;
  // Unlike in Store, the answer of GetDepth counts here, as nothing has clipped the point to the
  // window before.
  if (!GetTrap().clipping.Keeps(place) || !GetDepth(place, depth)) return 0;
  const double distance = Project(place).DistanceTo(GetPixel());
  return IsInRange(distance) && Store(place, normal, dimension, id, distance);
}

int QORPickingNeighbourhoodRender::PickLine3D(const float* a, const float* b, float dimension,
                                              const float* normal, int id) {
  return PickLine3D(a, b, dimension, normal, id, TessNone);
}

int QORPickingNeighbourhoodRender::PickLine3D(const float* a, const float* b, float dimension,
                                              const float* normal, int id, TessFlag flag) {
  const bool isWanted = !_confirmation || dimension > 1;  // only faces are drawn
  if (!a || !b || IsOnSheet() || !GetOuterViewpoint() || !isWanted) return 0;
  const Trap& trap = GetTrap();
  QORMathPoint from = trap.Place(QORMathPoint(a)), to = trap.Place(QORMathPoint(b));
  // Without this setting a line flagged as infinite is treated as the segment between its two
  // points.
  const bool isEndless = flag == TessInfinite && QORGetEnv("VUV_NEIGHBOUR_INFINITE_LINE_PICKING");
  // Clipping moves both ends and has to come before Project, as what lies behind the eye has no
  // sensible pixel. An endless line isn't clipped, so the depth of its hit is tested at the end
  // instead.
  if (!isEndless && !(trap.window.ClipSegment(from, to) && trap.clipping.ClipSegment(from, to))) return 0;
  const QORMathPoint2D start = Project(from), end = Project(to);
  // A line seen end-on shrinks to one pixel and isn't hit. The sum is not a number as soon as one
  // of the two is.
  if (start == end || std::isnan(start.x + end.x)) return 0;
  constexpr double Far = std::numeric_limits<double>::max();
  const Nearest nearest =
      isEndless ? FindNearest(GetPixel(), start, end, -Far, Far) : FindNearest(GetPixel(), start, end);
  if (dimension > 1) _extent.AddAll();
  if (!IsInRange(nearest.distance)) return 0;
  const QORMathPoint hit = FindPointAt(nearest.pixel, from, to, isEndless, GetTrapFrame());
  float depth;
  return (!isEndless || GetDepth(hit, depth)) && Store(hit, normal, dimension, id, nearest.distance);
}

// Answers the point of a triangle right under the cursor, or nothing if the ray misses it, a cut
// removes the point or its depth is out of range. The crossing gives shares of the two sides: u =
// 0.25 and v = 0.5 lead a quarter along the first and half along the second.
std::optional<QORMathPoint> QORPickingNeighbourhoodRender::FindUnderPixel(
    const QORMathPoint& corner, const QORMathVector& toSecond, const QORMathVector& toThird) const {
  const Trap& trap = GetTrap();
  const auto crossing = Intersect(trap._pickOrigin, trap._pickRay, corner, toSecond, toThird);
  if (!crossing) return {};
  const QORMathPoint hit = corner + toSecond * crossing->u + toThird * crossing->v;
  float depth;
  if (!trap.clipping.Keeps(hit, corner, toSecond, toThird, IsOfSolid()) || !GetDepth(hit, depth)) return {};
  return hit;
}

// If a triangle lies under the cursor itself, nothing can be nearer, and the wide search of the
// base is spared. That holds only if the nearest hit is all that is wanted, so not while triangles
// are picked one by one or faces are drawn again.
bool QORPickingNeighbourhoodRender::FindTriangles(const Mesh& mesh, std::vector<unsigned>& found) {
  const Trap& trap = GetTrap();
  const bool isForNearest = !StopsAfterFirstPick() && !(_subSubElementsMode & Triangles) && !_confirmation;
  if (isForNearest && !trap.flattening && trap.window.GetNbPlanes() >= 6) {
    FindMet(mesh, found);
    // These are the tests by which PickTriangle3D reaches distance 0. If they were looser, the
    // list could be cut down to triangles that hit nothing, and those beside the cursor would be
    // missed.
    const auto isHit = [&](unsigned number) {
      const auto [a, b, c] = mesh.tree->GetCorners(mesh.view, number);
      const float *const p = mesh.vertices + a, *const q = mesh.vertices + b, *const r = mesh.vertices + c;
      const QORMathPoint corner(p);
      const QORMathVector toSecond = QORMathPoint(q) - corner, toThird = QORMathPoint(r) - corner;
      return trap.window.IsInsideTriangle(p, q, r) && !IsEdgeOn(toSecond ^ toThird) &&
             FindUnderPixel(corner, toSecond, toThird);
    };
    // Triangles that only the wide search finds are left out now, so how far the mesh reaches is
    // unknown and has to be taken as everywhere.
    if (std::ranges::any_of(found, isHit)) return _extent.AddAll(), true;
    found.clear();
  }
  return QORPickingDistanceRender::FindTriangles(mesh, found);
}

// Tries the cheap answers first: the window, then the point under the cursor, then the box around
// the clipped polygon, and only then its sides. It answers 1 also if the triangle is in range but
// a nearer place is already stored.
int QORPickingNeighbourhoodRender::PickTriangle3D(const float* a, const float* b, const float* c,
                                                  const float* normal, int id) {
  if (!a || !b || !c || IsOnSheet() || !GetOuterViewpoint()) return 0;
  const Trap& trap = GetTrap();
  QORMathPointf room[3];
  const float* const placed[] = {trap.Place(a, room[0]), trap.Place(b, room[1]), trap.Place(c, room[2])};
  if (!trap.window.IsInsideTriangle(placed[0], placed[1], placed[2])) return 0;
  const QORMathPoint p(placed[0]), q(placed[1]), r(placed[2]);
  const QORMathVector pq = q - p, pr = r - p, plane = pq ^ pr;
  if (IsEdgeOn(plane)) return 0;
  // Once the path has a hit at distance 0, a triangle only has to reach the picture, and one that
  // needs no clipping goes there whole.
  if (_confirmation && GetCurrentPath().GetDistance() == 0 && ShowWhole(p, q, r)) return 1;
  const QORMathDirectionf across{QORMathDirection(plane)};
  // A given normal doesn't fit a flattened triangle, so the one of its placed corners is used.
  const float* const direction = normal && !trap.flattening ? normal : &across.x;
  const bool fromBehind = QORMathVector(direction) * trap._pickRay > 0;

  QORClippedPolygon polygon(p, q, r);
  const auto clip = [&] {
    polygon.Clip(trap.window);
    polygon.ClipByPlanes(trap.clipping, IsOfSolid());
    return polygon.GetCount() > 0;
  };
  if (_confirmation) {
    if (!clip()) return 0;
    // The normal is computed from corners in the root, as a matrix with unequal scales would tilt
    // a normal that is sent through it.
    const QORMathPoint corner = ToRoot(p);
    // If the element has a single hit, any place on it identifies the face, and the first corner
    // will do. Among twins FindFace compares places, so the search goes on to find the same one as
    // in the first walk.
    if (!ShowPolygon(polygon, (ToRoot(q) - corner) ^ (ToRoot(r) - corner)))
      return GetCurrentPath().GetDistance() == 0 || Store(polygon[0], direction, 2, id, 0, fromBehind);
  }

  // Nothing is nearer than what the pixel shows.
  const std::optional<QORMathPoint> shown = FindUnderPixel(p, pq, pr);
  // After a hit at distance 0 further triangles can't improve it and only add to the extent.
  if (shown || GetCurrentPath().GetDistance() == 0) {
    for (const QORMathPoint& corner : {p, q, r}) _extent.AddAll(_space.GetDepth(ToRoot(corner)));
    return shown ? Store(*shown, direction, 2, id, 0, fromBehind) : 0;
  }
  if (!clip()) return 0;
  const QORMathPoint2D cursor = GetPixel();
  QORMathPoint2D pixels[QORClippedPolygon::MaxCorners];
  Extent seen;
  for (int i = 0; i < polygon.GetCount(); ++i) {
    const QORMathPoint place = ToRoot(polygon[i]);
    pixels[i] = cursor + _space.GetPixel(place);
    seen.Add(pixels[i], _space.GetDepth(place));
  }
  _extent.Add(seen.low, seen.depth), _extent.Add(seen.high, seen.depth);
  // The distance from the cursor to the box, which no point of the polygon can undercut. With the
  // cursor at (10,4) and a box from (13,8) to (20,30) it is hypot(3,4) = 5.
  const double atLeast = std::hypot(std::max({seen.low.x - cursor.x, cursor.x - seen.high.x, 0.}),
                                    std::max({seen.low.y - cursor.y, cursor.y - seen.high.y, 0.}));
  if (!IsInRange(atLeast)) return 0;
  if (atLeast > GetCurrentPath().GetDistance()) return 1;  // a nearer one is hit
  Nearest nearest{std::numeric_limits<double>::max(), 0, {}};
  int side = 0;
  for (int i = 0; i < polygon.GetCount(); ++i) {
    const QORMathPoint2D& to = pixels[i + 1 < polygon.GetCount() ? i + 1 : 0];
    if (const Nearest next = FindNearest(cursor, pixels[i], to); next.distance < nearest.distance) {
      nearest = next;
      side = i;
    }
  }
  // Cut by planes alone, the polygon is exactly what is left, so its nearest side decides. The
  // distance is rounded to float like the stored one, or an equal distance could seem larger.
  if (trap.clipping.IsOnlyPlanes()) {
    if (!IsInRange(nearest.distance)) return 0;
    if (static_cast<float>(nearest.distance) > GetCurrentPath().GetDistance()) return 1;
  }
  QORMathPoint hit = FindPointAt(nearest.pixel, polygon[side], polygon[side + 1], false, GetTrapFrame());
  // Cuts of other shapes may have removed the place on the side, so the inside is searched too. If
  // nothing is kept, the distance is the largest double and fails the test of the range.
  if (!trap.clipping.IsOnlyPlanes()) nearest.distance = FindKept(polygon, hit);
  return IsInRange(nearest.distance) && Store(hit, normal, 2, id, nearest.distance, fromBehind);
}

// The outline is already in the root, hence no frame, and so is the place that it answers. An
// empty outline has no nearest side and gives false.
bool QORPickingNeighbourhoodRender::FindBeside(std::span<const QORPlaneCut::Segment> outline,
                                               QORMathPoint& place, float& distance) const {
  Nearest nearest{std::numeric_limits<double>::max(), 0, {}};
  const QORPlaneCut::Segment* side = nullptr;
  for (const QORPlaneCut::Segment& segment : outline) {
    const Nearest next =
        FindNearest(GetPixel(), Project(segment.from, nullptr), Project(segment.to, nullptr));
    if (next.distance < nearest.distance) nearest = next, side = &segment;
  }
  if (!side || !IsInRange(nearest.distance)) return false;
  place = FindPointAt(nearest.pixel, side->from, side->to, false, nullptr);
  distance = static_cast<float>(nearest.distance);
  return true;
}

// Looks over a polygon in steps of some pixels for the nearest point that is kept; answers its distance.
double QORPickingNeighbourhoodRender::FindKept(const QORClippedPolygon& polygon,
                                               QORMathPoint& nearest) const {
  constexpr double StepInPixels = 2, MostSteps = 16;
  double distance = std::numeric_limits<double>::max();
  const QORMathPoint2D start = Project(polygon[0]);
  // The polygon is taken as a fan of triangles around its first corner, each covered by a grid. A
  // length of 9 pixels gives 5 steps and 21 points; beyond 32 pixels the steps stay at 16 and grow
  // wider.
  for (int i = 1; i + 1 < polygon.GetCount(); ++i) {
    const QORMathVector first = polygon[i] - polygon[0], second = polygon[i + 1] - polygon[i];
    const double length =
        std::max(start.DistanceTo(Project(polygon[i])), start.DistanceTo(Project(polygon[i + 1])));
    const int steps = static_cast<int>(std::clamp(std::ceil(length / StepInPixels), 1., MostSteps));
    for (int along = 0; along <= steps; ++along) {
      for (int across = 0; across <= along; ++across) {
        const QORMathPoint point = polygon[0] + (first * along + second * across) / steps;
        const double next = Project(point).DistanceTo(GetPixel());
        // The distance is tested first, so that the cuts are asked only about points that would be
        // an improvement. The negated comparison also skips a distance that is not a number.
        if (!(next < distance) || !GetTrap().clipping.IsInRegions(point)) continue;
        distance = next;
        nearest = point;
      }
    }
  }
  return distance;
}

// Tests on a sheet, where pixels and points keep the same proportions.

int QORPickingNeighbourhoodRender::PickPoint2D(const float* point, float dimension) {
  if (!point || !IsOnSheet() || IsOutsideClipped2DViewport(point)) return 0;
  const QORMathPointf place(point[0], point[1], 0);
  const double distance = QORMathPoint2D(ToPixel(place)).DistanceTo(GetPixel());
  if (!IsInRange(distance)) return 0;
  SetPickPath(GetTrap().Place(QORMathPoint(place)), dimension, static_cast<float>(distance));
  return 1;
}

int QORPickingNeighbourhoodRender::PickLine2D(const float* a, const float* b, float dimension) {
  if (!a || !b || !IsOnSheet()) return 0;
  const QORMathPoint from(a[0], a[1], 0), to(b[0], b[1], 0);
  const QORMathPoint2D start(ToPixel(QORMathPointf(from))), end(ToPixel(QORMathPointf(to)));
  double first = 0, last = 1;
  QORMathPoint2Df lowerLeft, upperRight;
  // Each call narrows the part of the line that is left, from first to last, and fails if none is.
  // The y borders are swapped, as the upper one has the smaller pixel. A line from x = 0 to 100 in
  // a viewport from 25 to 75 keeps 0.25 to 0.75.
  if (Get2DViewpoint()->GetClippedViewport(lowerLeft, upperRight) &&
      !(QORClipToInterval(start.x, end.x, lowerLeft.x, upperRight.x, first, last) &&
        QORClipToInterval(start.y, end.y, upperRight.y, lowerLeft.y, first, last)))
    return 0;
  const Nearest nearest = FindNearest(GetPixel(), start, end, first, last);
  if (start == end || !IsInRange(nearest.distance)) return 0;
  // The position is a share of the whole line, not of its clipped part, so it applies to the
  // points on the sheet directly.
  SetPickPath(GetTrap().Place(from + (to - from) * nearest.position), dimension,
              static_cast<float>(nearest.distance));
  return 1;
}

int QORPickingNeighbourhoodRender::PickTriangle2D(const float* a, const float* b, const float* c, int) {
  if (!a || !b || !c) return 0;
  if (!IsOnSheet()) return QORPickingDistanceRender::PickTriangle2D(a, b, c, 0);
  // The triangle is clipped and measured in pixels, with z = 0.
  const auto place = [this](const float* point) {
    const QORMathPoint2Df pixel = ToPixel(QORMathPointf(point[0], point[1], 0));
    return QORMathPoint(pixel.x, pixel.y, 0);
  };
  QORClippedPolygon polygon(place(a), place(b), place(c));
  QORMathPoint2Df lowerLeft, upperRight;
  if (Get2DViewpoint()->GetClippedViewport(lowerLeft, upperRight))
    polygon.Clip(QOR3DViewport(QOR2DViewport(lowerLeft.x, upperRight.x, lowerLeft.y, upperRight.y)));
  const auto corner = [&](int i) { return QORMathPoint2D(polygon[i].x, polygon[i].y); };
  if (_confirmation) {
    std::vector<QORMathPoint2D> corners;
    for (int i = 0; i < polygon.GetCount(); ++i) corners.push_back(corner(i));
    if (!corners.empty()) ShowPolygon(corners);
    return SetPickPath(GetTrap()._pickOrigin, 2, 0), !corners.empty();
  }
  const QORMathPoint2D cursor = GetPixel();
  Nearest nearest{std::numeric_limits<double>::max(), 0, {}};
  bool isLeft = false, isRight = false;
  for (int i = 0; i < polygon.GetCount(); ++i) {
    const QORMathPoint2D from = corner(i), to = corner(i + 1);
    // The sign tells on which side of this edge the cursor lies. Inside, all signs agree and one
    // of the flags stays false. On an edge the turn is 0, which sets both, and the distance to
    // that edge is then 0.
    const double turn = (to - from) ^ (cursor - from);
    isLeft |= !(turn > 0), isRight |= !(turn < 0);  // nothing is inside of senseless corners
    if (const Nearest next = FindNearest(cursor, from, to); next.distance < nearest.distance) nearest = next;
  }
  if (polygon.GetCount() == 0) return 0;
  if (!(isLeft && isRight)) return SetPickPath(GetTrap()._pickOrigin, 2, 0), 1;
  if (!IsInRange(nearest.distance)) return 0;
  const auto [x, y] = nearest.pixel;
  // The nearest place is known only as a pixel, so a ray leads it back to the sheet and from there
  // into the element's frame.
  SetPickPath(ToFrame(ComputeRay(*GetOuterViewpoint(), static_cast<float>(x), static_cast<float>(y)).begin),
              2, static_cast<float>(nearest.distance));
  return 1;
}
