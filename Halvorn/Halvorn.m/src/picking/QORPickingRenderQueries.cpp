// What the picking render answers to reps and primitives that ask whether they can be hit.

#include <cmath>

#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QORPredicates.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DRep.h"
#include "twod/QOR2DBoundingBox.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR2DViewport.h"

namespace {

// Whether all four corners pass.
bool AllCorners(const QOR2DBoundingBox& box, auto&& passes) {
  return passes(box.xmin, box.ymin) && passes(box.xmax, box.ymin) && passes(box.xmax, box.ymax) &&
         passes(box.xmin, box.ymax);
}

}  // namespace

bool QORPickingRender::IsPickable(const QORGraphicAttributeSet& attributes) const {
  return _ignoreNoPickFlag || !attributes.Has(QORGraphicAttributeSet::NotPickable);
}

int QORPickingRender::Accept(const QORGraphicAttributeSet& attributes, const QORRep& rep) {
  SetCurrentAttribute(attributes, 1);
  _currentPath->Load(&rep);
  return 1;
}

int QORPickingRender::IsDrawable(const list<int>& subElements) {
  _currentPath->Load(subElements);
  return 1;
}

int QORPickingRender::IsDrawable(int subElement) {
  _currentPath->Load(subElement);
  return 1;
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes) {
  if (!IsPickable(attributes)) return 0;
  SetCurrentAttribute(attributes, 1);
  return 1;
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, QORGraphicMaterial*) {
  return IsDrawable(attributes);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QORRep& rep,
                                 QORGraphicMaterial*) {
  return IsPickable(attributes) && Accept(attributes, rep);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& subElements) {
  return IsDrawable(attributes) && IsDrawable(subElements);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, int subElement) {
  return IsDrawable(attributes) && IsDrawable(subElement);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& subElements,
                                 int mode) {
  if (!IsPickable(attributes)) return 0;
  SetCurrentAttribute(attributes, mode);
  return IsDrawable(subElements);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, int subElement, int mode) {
  if (!IsPickable(attributes)) return 0;
  SetCurrentAttribute(attributes, mode);
  return IsDrawable(subElement);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                                 const QORRep& rep, QORGraphicMaterial*) {
  if (!IsPickable(attributes) || IsOutside3DViewport(sphere)) return 0;
  Accept(attributes, rep);
  return !_hasScissorPolygon || !IsOutsideScissorPolygon();
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius,
                                 int subElement) {
  return IsPickable(attributes) && !IsOutside3DViewport(center, radius) && IsDrawable(attributes, subElement);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                                 const QORRep& rep) {
  if (!IsPickable(attributes)) return 0;
  if (IsOnSheet() ? IsOutside2DViewport(box) : IsOutside3DViewport(QOR3DBoundingSphere(box))) return 0;
  if (rep.IsAScissorRep() && _hasScissorPolygon && IsOutsideScissorPolygon()) return 0;
  return Accept(attributes, rep);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                                 int subElement) {
  if (!IsPickable(attributes)) return 0;
  if (IsOnSheet() ? IsOutside2DViewport(box) : IsOutside3DViewport(QOR3DBoundingSphere(box))) return 0;
  return IsDrawable(attributes, subElement);
}

// Composites may draw something else instead.
bool QORPickingRender::IsPassedOver(QORRep& rep) {
  return rep.IsA3DRep() && !rep.GetCompositeRing() &&
         IsSphereOutside(static_cast<QOR3DRep&>(rep).GetBoundingElement());
}

int QORPickingRender::IsToSmall(const QOR3DBoundingSphere& sphere) {
  return QORRepRender::IsToSmall(sphere) || IsBehindSeeThruPlane(sphere);
}

// The finest one.
int QORPickingRender::Get3DLODNumber(const QOR3DBoundingSphere&, int, const float*) const {
  return 0;
}

// The window in space.

bool QORPickingRender::IsOutsideBox(const QOR3DBoundingSphere& sphere) const {
  if (_box.GetNbPlanes() == 0 || sphere.IsInfinite() || sphere.IsContain()) return false;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  return _box.IsOutside(center, radius);
}

int QORPickingRender::IsInside(const QOR3DBoundingSphere& sphere) {
  if (!IsInside3DViewport(sphere)) return 0;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  return _box.IsInside(center, radius);
}

int QORPickingRender::IsOutside(float x, float y, float z) {
  const QOR4x4Matrix* const top = GetTopMatrix();
  const QORMathPoint point(x, y, z);
  return _box.IsOutside(top ? *top * point : point, 0);
}

int QORPickingRender::IsInside3DViewport(const float* center, const float& radius) {
  return IsInside3DViewport(QOR3DBoundingSphere(QORMathPointf(center), radius));
}

int QORPickingRender::IsInside3DViewport(const QOR3DBoundingSphere& sphere) {
  return QORRepRender::IsInside(sphere);
}

int QORPickingRender::IsOutside3DViewport(const float* center, const float& radius) {
  return IsOutside3DViewport(QOR3DBoundingSphere(QORMathPointf(center), radius));
}

int QORPickingRender::IsOutside3DViewport(const QOR3DBoundingSphere& sphere) {
  return IsSphereOutside(sphere) || IsOutsideBox(sphere);
}

// The window on a sheet. It lies in the frame of the root, where it is a rectangle: points are taken there.

QORMathPoint2Df QORPickingRender::ToSheet(float x, float y) const {
  return GetCurrentPath().Get2DMatrix() * QORMathPoint2Df(x, y);
}

int QORPickingRender::IsOutside2DViewport(const QORMathPoint2Df& point) {
  if (!IsOnSheet()) return 0;
  const QORMathPoint2Df p = ToSheet(point.x, point.y);
  return p.x < _sheetWindow[0].x || p.x > _sheetWindow[1].x || p.y < _sheetWindow[0].y ||
         p.y > _sheetWindow[1].y;
}

int QORPickingRender::IsOutside2DViewport(float x, float y) {
  return IsOutside2DViewport(QORMathPoint2Df(x, y));
}

int QORPickingRender::IsOutside2DViewport(const QOR2DBoundingBox& box) {
  const QOR2DViewport* const viewport = Get2DViewport();
  return viewport && viewport->IsOutside(box, GetMMFromModelRatio());
}

int QORPickingRender::IsInside2DViewport(const float* point) {
  return IsOnSheet() && !IsOutside2DViewport(point[0], point[1]);
}

int QORPickingRender::IsInside2DViewport(const QOR2DBoundingBox& box, float ratio) {
  const QOR2DViewport* const viewport = Get2DViewport();
  return viewport && viewport->IsInside(box, ratio) &&
         AllCorners(box, [this](float x, float y) { return !IsOutside2DViewport(x, y); });
}

// The scissor polygon and its like, in pixels.

QORMathPoint2Df QORPickingRender::ToPixel(const QORMathPointf& point) const {
  QORMathPoint2Df pixel;
  GetViewpoint()->ComputePixelFromModel(point, pixel, _width, _height, _mmInSupportUnit, _pixelRatioWH);
  return pixel;
}

bool QORPickingRender::IsPixelOutsideScissorPolygon(const QORMathPoint2Df& pixel) const {
  return _hasScissorPolygon &&
         !IsInsidePolygon2D(pixel, _scissorPolygon.data(), static_cast<int>(_scissorPolygon.size() / 2));
}

int QORPickingRender::IsOutsideScissorPolygon() {
  return IsPixelOutsideScissorPolygon({_pickWindow.x, _pickWindow.y});
}

int QORPickingRender::IsOutsideScissorPolygon(const QORMathPointf& point) {
  return _hasScissorPolygon && GetUnmovedViewpoint() && IsPixelOutsideScissorPolygon(ToPixel(point));
}

int QORPickingRender::IsInsideScissorPolygon(const QOR2DBoundingBox& box) {
  return AllCorners(box,
                    [this](float x, float y) { return !IsOutsideScissorPolygon(QORMathPointf(x, y, 0)); });
}

// Polygons come as in QORRep::GetScissorPolygon: how many there are, the number of points of each, the
// points. The first one counts.
void QORPickingRender::DrawScissor(float* polygon, const QORGraphicAttributeSet&) {
  if (!polygon) return;
  constexpr float MaxCount = 1 << 20;
  const float polygons = std::trunc(std::abs(polygon[0])), count = std::trunc(polygon[1]);
  if (polygons == 0) return;
  EndDrawScissor();
  // The numbers belong to a rep, which may come from a file.
  if (!GetUnmovedViewpoint() || !(polygons <= MaxCount) || !(count >= 0 && count <= MaxCount)) return;
  const float* const points = polygon + 1 + static_cast<int>(polygons);
  _hasScissorPolygon = true;
  for (int i = 0; i < static_cast<int>(count); ++i) {
    const QORMathPoint2Df pixel = ToPixel(QORMathPointf(points[2 * i], points[2 * i + 1], 0));
    _scissorPolygon.insert(_scissorPolygon.end(), {pixel.x, pixel.y});
  }
}

void QORPickingRender::EndDrawScissor() {
  _scissorPolygon.clear();
  _hasScissorPolygon = false;
}

bool QORPickingRender::IsDraftingFrameRep(const QORRep& rep) {
  if (!rep.IsAKindOf("QORDbuViewFrameRep")) return false;
  for (int i = 0; const QORRep* const parent = rep.GetRepParents(i); ++i) {
    if (parent->IsAKindOf("QORDrwViewRep")) return true;
  }
  return false;
}

// A view of a drawing may show only a rectangle.

int QORPickingRender::IsCursorOutsideClipped2DViewport() {
  return IsPixelClipped({_pickWindow.x, _pickWindow.y});
}

bool QORPickingRender::IsPixelClipped(const QORMathPoint2Df& pixel) const {
  QOR2DViewpoint* const viewpoint = Get2DViewpoint();
  QORMathPoint2Df lowerLeft, upperRight;
  if (!viewpoint || !viewpoint->GetClippedViewport(lowerLeft, upperRight)) return false;
  return !(lowerLeft.x < pixel.x && pixel.x < upperRight.x && upperRight.y < pixel.y &&
           pixel.y < lowerLeft.y);
}

int QORPickingRender::IsOutsideClipped2DViewport(const float* point) {
  return point && Get2DViewpoint() && IsPixelClipped(ToPixel(QORMathPointf(point[0], point[1], 0)));
}

int QORPickingRender::IsInsideClipped2DViewport(const QOR2DBoundingBox& box) {
  return AllCorners(box, [this](float x, float y) {
    const float point[] = {x, y};
    return !IsOutsideClipped2DViewport(point);
  });
}
