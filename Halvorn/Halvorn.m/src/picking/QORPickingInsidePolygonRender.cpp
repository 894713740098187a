/*
 * Tells for points, lines, triangles and the volumes around them whether their picture lies inside
 * a lasso. In space the base class judges clipping and the window first and the lasso can only
 * narrow its answer; on sheets the lasso overrules the window. Volumes are compared by the
 * rectangle around their picture, and Inside together with Outside means that they are undecided.
 * The lasso is built from the caller's array in BeginDraw, and again before each rep once that
 * array has been handed out for writing.
 */
#include "picking/QORPickingInsidePolygonRender.h"

#include <algorithm>
#include <limits>

#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORPickingInsidePolygonRender, QORPickingInsideRender);

// A null polygon or a negative count gives an empty lasso. The lasso is built from the two members
// before it, so they must stay declared ahead of it.
QORPickingInsidePolygonRender::QORPickingInsidePolygonRender(const QORSupport& support, float x, float y,
                                                             float dx, float dy, float* polygon,
                                                             int pointCount, QORPickPathList& hits)
    : QORPickingInsideRender(support, x, y, dx, dy, hits),
      _polygon(polygon),
      _polygonPointCount(polygon ? std::max(pointCount, 0) : 0),
      _lasso(_polygon, _polygonPointCount) {}

void QORPickingInsidePolygonRender::GetPolygonCoordinates(int* pointCount, float** polygon) {
  *pointCount = _polygonPointCount;
  *polygon = _polygon;
  // The caller may keep the pointer and write at any time, so the flag stays set until the next
  // traversal begins.
  _mayChange = true;
}

void QORPickingInsidePolygonRender::BeginDraw(QORViewpoint& viewpoint) {
  // Saved before any rep can write to the array, so that EndDraw can give the caller back the
  // polygon as it was.
  _savedPolygon.assign(_polygon, _polygon + 2 * size_t(_polygonPointCount));
  _lasso = QORLasso(_polygon, _polygonPointCount);
  _mayChange = false;
  QORPickingInsideRender::BeginDraw(viewpoint);
}

void QORPickingInsidePolygonRender::EndDraw(QORViewpoint& viewpoint) {
  QORPickingInsideRender::EndDraw(viewpoint);
  std::ranges::copy(_savedPolygon, _polygon);
}

int QORPickingInsidePolygonRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  // This has to come before the base class, whose tests of this rep use the lasso.
  if (_mayChange) _lasso = QORLasso(_polygon, _polygonPointCount);
  return QORPickingInsideRender::DrawRepresentation(rep, mode, data);
}

// From the frame of the trap. It isn't the viewpoint that is moved there, for each of a million parts.
QORMathPoint2D QORPickingInsidePolygonRender::Project(const QORMathPoint& point) const {
  // On a sheet x and y are compared with the lasso as they are.
  if (IsOnSheet()) return {point.x, point.y};
  return ProjectFromRoot(GetTopMatrix() && !IsFlattened() ? *GetTopMatrix() * point : point);
}

QORMathPoint2D QORPickingInsidePolygonRender::ProjectFromRoot(const QORMathPoint& point) const {
  QORMathPoint2D pixel;
  const QORMathVector2Df size = GetPictureSize();
  // The outer viewpoint is cast without a check, so this may be called only where it is a 3D one.
  static_cast<QOR3DViewpoint*>(GetOuterViewpoint())
      ->ComputePixelFromModel(point, pixel, size.x, size.y, _mmInSupportUnit, _pixelRatioWH);
  return pixel;
}

unsigned QORPickingInsidePolygonRender::PlacePoint(const QORMathPoint& point) const {
  const unsigned place = QORPickingInsideRender::PlacePoint(point);
  // A place outside the window is final in space, but on a sheet the lasso still has to be asked.
  if (place == Clipped || (place == Outside && !IsOnSheet())) return place;
  return _lasso.IsPointInside(Project(point)) ? Inside : Outside;
}

unsigned QORPickingInsidePolygonRender::PlaceLine(const QORMathPoint& a, const QORMathPoint& b) const {
  // Two ends inside aren't enough, since a lasso that isn't convex may be left and entered again
  // between them.
  return _lasso.IsLineInside(Project(a), Project(b)) ? Inside : Outside;
}

unsigned QORPickingInsidePolygonRender::PlaceSegment(const QORMathPoint& a, const QORMathPoint& b) const {
  const unsigned places =
      IsOnSheet() ? PlacePoint(a) | PlacePoint(b) : QORPickingInsideRender::PlaceSegment(a, b);
  return places == Inside ? PlaceLine(a, b) : places;
}

unsigned QORPickingInsidePolygonRender::PlaceTriangle(const QORMathPoint& a, const QORMathPoint& b,
                                                      const QORMathPoint& c) const {
  const unsigned places = PlacePoint(a) | PlacePoint(b) | PlacePoint(c);
  // In a convex lasso the corners decide for the whole triangle. In an L with corners (0,0),
  // (10,0), (10,4), (4,4), (4,10), (0,10), the points (1,1), (9,1) and (1,9) lie inside, yet the
  // edge between the last two passes (5,5), which doesn't.
  if (places != Inside || _lasso.IsConvex()) return places;
  return PlaceLine(a, b) | PlaceLine(b, c) | PlaceLine(c, a);
}

// By the rectangle around the picture of the sphere, which spares most reps the test of their elements.
unsigned QORPickingInsidePolygonRender::PlaceSphere(const QOR3DBoundingSphere& sphere) {
  const unsigned places = QORPickingInsideRender::PlaceSphere(sphere);
  if (!(places & Inside) || sphere.IsInfinite() || sphere.IsContain()) return places;
  // A radius in millimetres or a flattened frame gives no rectangle to rely on, so Outside is
  // added and the sphere stays undecided.
  if (sphere.GetRadiusMM() != 0 || IsFlattened()) return places | Outside;
  const auto& viewpoint = static_cast<const QOR3DViewpoint&>(*GetOuterViewpoint());
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  const QORMathVector sight(viewpoint.GetSightDirection()),
      across = QORMathVector(viewpoint.GetRightDirection()) + QORMathVector(viewpoint.GetUpDirection());
  const bool isPerspective = viewpoint.GetProjectionType() == QORProjectionPerspective;
  // In perspective the sphere must lie wholly before the eye, as points level with it or behind it
  // have no usable picture. With radius 6 and the centre 5 ahead, it stays undecided.
  if (isPerspective && !((center - viewpoint.GetEyePosition()) * sight > radius)) return places | Outside;
  QORMathPoint2D low = ProjectFromRoot(center), high = low;
  // Right plus up leads to one corner of a cube around the sphere and the negative to the opposite
  // one, so two points bound each face. Both the near and the far face count, because in
  // perspective either may reach further out.
  for (const double side : {-radius, radius}) {
    for (const double depth : {-radius, radius}) {
      const QORMathPoint2D corner = ProjectFromRoot(center + across * side + sight * depth);
      low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
      high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
    }
  }
  // If the outline misses the rectangle, this is wholly inside or wholly outside, and a single
  // corner tells which.
  if (_lasso.MeetsRectangle(low, high)) return places | Outside;
  return _lasso.WindsAround(low) ? places : (places & ~Inside) | Outside;
}

// By the rectangle around its picture.
unsigned QORPickingInsidePolygonRender::PlaceBoxInWindow(const QORBoxTree::Box& box) const {
  constexpr double Far = std::numeric_limits<double>::max();
  constexpr int Corners = 8;
  QORMathPoint2D low(Far, Far), high(-Far, -Far);
  // The bits of i choose the lower or upper limit for x, y and z: 5 takes upper x, lower y and
  // upper z.
  for (int i = 0; i < Corners; ++i) {
    const QORMathPoint2D corner =
        Project({box.limits[i & 1][0], box.limits[i >> 1 & 1][1], box.limits[i >> 2][2]});
    low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
    high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
  }
  if (_lasso.MeetsRectangle(low, high)) return Inside | Outside;
  return _lasso.WindsAround(low) ? Inside : Outside;
}

// On a sheet the window doesn't matter.
unsigned QORPickingInsidePolygonRender::PlaceBox(const QOR2DBoundingBox& box) {
  // Both flags leave the decision to the elements.
  return box.IsEmpty() ? Clipped : Inside | Outside;
}
