// What QORRender answers to reps that ask whether they are worth drawing.

#include <algorithm>
#include <cmath>

#include "Math/QORTolerance.h"
#include "System/QORGetEnv.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/VisAttribute.h"
#include "render/QORRender.h"
#include "reps/QOR3DRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// How much a matrix enlarges lengths, when it does so in all directions alike; else -1.
[[gnu::noinline]] double MeasureSimilarity(const QOR4x4Matrix& matrix) {
  const double* const m = matrix.GetElements();
  const auto dot = [m](int a, int b) {
    const double *const u = m + 4 * a, *const v = m + 4 * b;
    return u[0] * v[0] + u[1] * v[1] + u[2] * v[2];
  };
  const double square = dot(0, 0);
  const double allowed = 1e-6 * square;
  const bool similar = std::abs(dot(1, 1) - square) <= allowed && std::abs(dot(2, 2) - square) <= allowed &&
                       std::abs(dot(0, 1)) <= allowed && std::abs(dot(0, 2)) <= allowed &&
                       std::abs(dot(1, 2)) <= allowed && square > 0;
  if (!similar) return -1;
  return std::abs(square - 1) <= allowed ? 1 : std::sqrt(square);  // most parts are only turned and moved
}

// By how much more than others a matrix below which the viewpoint was moved enlarges some directions. Spheres
// are flattened by it, but not the symbols in them.
[[gnu::always_inline]] inline double GetUnevenness(const QORViewpoint& of3D) {
  const auto& viewpoint = static_cast<const QOR3DViewpoint&>(of3D);
  const double ratio = viewpoint.GetMatrix().GetScaling() * viewpoint.GetInverseMatrix().GetScaling();
  return ratio > 1.001 ? ratio : 1;
}

bool HasFiniteBoundsOnly(const QORBoundingElement& element) {
  return !element.IsEmpty() && !element.IsInfinite() && !element.IsContain();
}

}  // namespace

// Most matrices turn, move and scale evenly. Then a point is taken to the viewpoint, which costs less than to
// move the viewpoint to each of a million parts.
[[gnu::always_inline]] inline double QORRender::MapToViews(const QORMathPointf& point,
                                                           QORMathPoint& mapped) const {
  mapped = QORMathPoint(point);
  if (!_toViews) return 1;
  if (_toViewsScale == 0) _toViewsScale = MeasureSimilarity(*_toViews);
  if (_toViewsScale > 0) {
    mapped = *_toViews * mapped;
    return _toViewsScale;
  }
  MoveViews();
  return 1;
}

int QORRender::IsOutside(const QORMathPointf& center, float radius) const {
  QORMathPoint mapped;
  const double scale = MapToViews(center, mapped);
  return static_cast<const QOR3DViewport*>(_viewport)->IsOutside(mapped, radius * scale);
}

bool QORRender::IsSphereOutside(const QOR3DBoundingSphere& sphere) const {
  if (!_viewportIs3D || sphere.IsEmpty()) return true;
  if (sphere.IsInfinite() || sphere.IsContain()) return false;
  const QORMathPointf& center = sphere.GetCenter();
  if (sphere.GetRadiusMM() == 0) return IsOutside(center, sphere.GetRadius());
  const float size = GetSphereSize(sphere);
  const double unevenness = _viewpointIs3D ? GetUnevenness(*_viewpoint) : 1;
  if (unevenness == 1) return IsOutside(center, size);
  // Few need a closer look than that at the balls within and around them.
  return IsOutside(center, static_cast<float>(size * unevenness)) ||
         (IsOutside(center, size) && FindStretchedSide(sphere) == QORBallSide::Outside);
}

QORBallSide QORRender::FindSide(const QOR3DBoundingSphere& sphere) const {
  if (!_viewportIs3D) return QORBallSide::Outside;
  QORMathPoint mapped;
  const double scale = MapToViews(sphere.GetCenter(), mapped);
  return static_cast<const QOR3DViewport*>(_viewport)->FindSide(mapped, sphere.GetRadius() * scale);
}

// The viewpoint may have been moved below a matrix. What is there is as large as the direction that the
// matrix enlarges most makes it, so lengths are measured by that one.
[[gnu::cold]] void QORRender::FindSight() const {
  const QOR3DViewpoint& viewpoint = static_cast<const QOR3DViewpoint&>(*_viewpoint);
  const QOR4x4Matrix& toEye = viewpoint.GetInverseMatrix();
  const double* const m = toEye.GetElements();
  const double shrink = 1 / toEye.GetScaling();
  for (int i = 0; i < 3; ++i) _sight.normal[i] = m[4 * i + 2] * shrink;
  _sight.offset = -m[14] * shrink;
  _sight.perspective = viewpoint.GetProjectionType() == QORProjectionPerspective;
  _sight.focus = std::abs(viewpoint.GetFocusDistance()) * shrink;
  _sight.known = true;
}

[[gnu::always_inline]] inline double QORRender::GetDepth(const QORMathPointf& point) const {
  QORMathPoint mapped;
  const double scale = MapToViews(point, mapped);
  if (!_sight.known) FindSight();
  const double* const n = _sight.normal;
  const double depth = _sight.offset - mapped.x * n[0] - mapped.y * n[1] - mapped.z * n[2];
  return scale == 1 ? depth : depth / scale;
}

[[gnu::always_inline]] inline double QORRender::GetPictureDepth(const QORMathPointf& point) const {
  if (!_sight.known) FindSight();
  if (_sight.perspective) return GetDepth(point);
  QORMathPoint mapped;
  const double scale = MapToViews(point, mapped);
  if (!_sight.known) FindSight();  // the views have just moved here
  return _sight.focus / scale;
}

float QORRender::GetPixelFromModelRatio(const QORMathPointf& point) const {
  return _viewpointIs3D ? static_cast<float>(std::abs(GetPictureDepth(point))) * _pixelSize : _pixelSize;
}

float QORRender::GetPixelFromModelRatio() const {
  const QOR2DViewpoint* const viewpoint = Get2DViewpoint();
  return viewpoint ? viewpoint->GetMatrix().GetScaling() * _pixelSize : 1;
}

float QORRender::GetMMFromModelRatio() const {
  return GetPixelFromModelRatio() * _mmInSupportUnit;
}

[[gnu::noinline]] float QORRender::GetMMFromModelRatio(const QORMathPointf& point) const {
  return GetPixelFromModelRatio(point) * _mmInSupportUnit;
}

float QORRender::Get2DModelCulling() const {
  const QOR2DViewpoint* const viewpoint = Get2DViewpoint();
  return viewpoint ? viewpoint->GetMatrix().GetScaling() * _modelCulling : 0.1f;
}

float QORRender::Get2DModelSag() const {
  return _modelSag;
}

float QORRender::Get3DModelCulling(const QOR3DBoundingSphere& sphere) const {
  return _viewpointIs3D ? _modelCulling * static_cast<float>(GetPictureDepth(sphere.GetCenter()))
                        : _modelCulling;
}

float QORRender::Get3DModelSag(const QOR3DBoundingSphere& sphere) const {
  if (!_viewpointIs3D || !_viewportIs3D) return 0.1f;
  const double depth = GetPictureDepth(sphere.GetCenter());
  return static_cast<float>(depth + (_sagPrecision * 0.5f - 1) * sphere.GetRadius()) * _modelSag;
}

int QORRender::Get3DLODNumber(const QOR3DBoundingSphere& sphere, int count, const float* sags) const {
  const unsigned drawMode = _support ? _support->GetOGLRenderDrawMode() : 0;
  if (drawMode & 1) return std::min(static_cast<int>(drawMode >> 12 & 0x1FF), count - 1);
  const float sag = Get3DModelSag(sphere);
  if (sag <= 0) return 0;
  for (int level = 1; level < count; ++level) {
    if (sags[level] > sag) return level - 1;
  }
  return count - 1;
}

// A bag must reach as far as all that it holds, wherever that is. So what keeps its size on the screen is
// measured where the sphere is farthest from the eye.
float QORRender::GetSphereSize(const QOR3DBoundingSphere& sphere) const {
  const float radius = sphere.GetRadius(), radiusMM = sphere.GetRadiusMM();
  if (radiusMM == 0) return radius;
  float pixel = GetPixelFromModelRatio(sphere.GetCenter());
  if (_viewpointIs3D && _sight.perspective) pixel += radius * _pixelSize;
  return radius + radiusMM * _mmInSupportUnit * pixel;
}

// What keeps its size on the screen is round before the eye.
QORBallSide QORRender::FindStretchedSide(const QOR3DBoundingSphere& sphere) const {
  QORMathPoint center;
  const double scale = MapToViews(sphere.GetCenter(), center), radius = sphere.GetRadius() * scale;
  const auto& viewpoint = static_cast<const QOR3DViewpoint&>(*_viewpoint);
  const double onScreen = GetSphereSize(sphere) * scale - radius;
  return static_cast<const QOR3DViewport*>(_viewport)->FindSide(
      center, radius, onScreen * viewpoint.GetInverseMatrix().GetScaling(), viewpoint.GetMatrix());
}

int QORRender::IsToSmall(const QOR3DBoundingSphere& sphere) {
  if (_modelCulling == 0) return 0;
  const float size = GetSphereSize(sphere);
  if (size == 0 || !HasFiniteBoundsOnly(sphere)) return 0;
  static const bool cleverCulling = QORGetEnv("QOR_ENABLE_CLEVER_PIXEL_CULLING") != nullptr;
  if (cleverCulling && _first3DRep) {
    // What is large beside the rep it belongs to stays, however small on screen.
    const QOR3DRep& top = static_cast<const QOR3DRep&>(*_first3DRep);
    if (size > GetSphereSize(top.GetBoundingElement()) * _cullVanishingRatio) return 0;
  }
  return Get3DModelCulling(sphere) > size;
}

int QORRender::IsToSmall(const QOR2DBoundingBox& box) {
  if (!_viewport || _viewportIs3D) return IsToSmall(QOR3DBoundingSphere(box));
  float size = 0.5f * std::hypot(box.xmax - box.xmin, box.ymax - box.ymin);
  if (box.sizeMM != 0) size += GetMMFromModelRatio() * box.sizeMM;
  return size != 0 && HasFiniteBoundsOnly(box) && Get2DModelCulling() > size;
}

int QORRender::IsInside(const QOR3DBoundingSphere& sphere) {
  if (!_viewportIs3D || !HasFiniteBoundsOnly(sphere)) return 0;
  QORMathPoint mapped;
  const double scale = MapToViews(sphere.GetCenter(), mapped);
  return static_cast<const QOR3DViewport*>(_viewport)->IsInside(mapped, GetSphereSize(sphere) * scale) &&
         (sphere.GetRadiusMM() == 0 || !_viewpointIs3D || GetUnevenness(*_viewpoint) == 1 ||
          FindStretchedSide(sphere) == QORBallSide::Inside);
}

int QORRender::IsInside(const QOR2DBoundingBox& box) {
  if (!_viewport || _viewportIs3D) return IsInside(QOR3DBoundingSphere(box));
  return Get2DViewport()->IsInside(box, GetMMFromModelRatio());
}

int QORRender::FindNextInReach(const list<QORRep>&, int first) {
  return first;
}

// All the time of a pick in a wide scene goes here, and to waiting for the reps to come from memory. So the
// loop calls nothing, and leaves what is rare to the visit: bounds that are out of date or depend on the
// distance, and composites, which may draw something else instead.
int QORRender::SkipRepsOutside(const list<QORRep>& reps, int first) const {
  if (!_viewportIs3D) return first;
  constexpr int Ahead = 16;
  const auto fetch = [&reps](int index) {
    const auto* const rep = static_cast<const QOR3DRep*>(reps[index]);
    if (!rep) return;
    // A sphere may lie in two cache lines.
    __builtin_prefetch(&rep->GetBoundingElement());
    __builtin_prefetch(&rep->GetBoundingElement() + 1);
  };
  int i = first;
  for (int next = 0; first == 0 && next < std::min(Ahead, reps.Size()); ++next) fetch(next);
  for (; const auto* const rep = static_cast<const QOR3DRep*>(reps[i]); ++i) {
    fetch(i + Ahead);
    const QOR3DBoundingSphere& sphere = rep->GetBoundingElement();
    if (sphere.IsInvalid() || rep->HasHiddenContent() || rep->GetCompositeRing()) break;
    if (sphere.IsEmpty()) continue;
    if (!HasFiniteBoundsOnly(sphere) || sphere.GetRadiusMM() != 0) break;
    QORMathPoint center;
    const double scale = MapToViews(sphere.GetCenter(), center);
    if (!static_cast<const QOR3DViewport*>(_viewport)->IsOutside(center, sphere.GetRadius() * scale)) break;
  }
  return i;
}

int QORRender::IsSeen(const float*, const float*) {
  return 1;
}

int QORRender::IsDrawable(VisAttribute& attribute, int index) {
  const int drawable = IsDrawable(*attribute.GetGAS(), index);
  SetCurrentVisAttribute(attribute);
  return drawable;
}

int QORRender::IsDrawable(const list<int>&) {
  return 1;
}

int QORRender::IsDrawable(int) {
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes) {
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, QORGraphicMaterial*) {
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QORRep&, QORGraphicMaterial*) {
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>&) {
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, int) {
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& indices, int) {
  return IsDrawable(attributes, indices);
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, int index, int) {
  return IsDrawable(attributes, index);
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                          const QORRep&, QORGraphicMaterial*) {
  if (IsSphereOutside(sphere)) return 0;
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius, int) {
  if (!_viewportIs3D || IsOutside(QORMathPointf(center[0], center[1], center[2]), radius)) return 0;
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                          int option) {
  const QORMathPointf& center = sphere.GetCenter();
  return IsDrawable(attributes, &center.x, GetSphereSize(sphere), option);
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                          const QORRep&) {
  return IsBoxDrawable(attributes, box);
}

int QORRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box, int) {
  return IsBoxDrawable(attributes, box);
}

int QORRender::IsBoxDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box) {
  if (!_viewport) return 0;
  if (_viewportIs3D) {
    if (IsSphereOutside(QOR3DBoundingSphere(box))) return 0;
  } else if (Get2DViewport()->IsOutside(box, GetMMFromModelRatio())) {
    return 0;
  }
  SetCurrentAttribute(attributes);
  return 1;
}

int QORRender::IntersectionFrustum(QORMathPointf point, QORMathPointf a, QORMathPointf b,
                                   QORMathPointf c) const {
  const float tolerance = static_cast<float>(QORGetDefaultTolerance().GetEpsilon());
  const auto isWithin = [&](const QORMathPointf& end) {
    const QORMathVectorf side = end - a;
    const float square = side * side;
    const float along = side * (point - a) / (square != 0 ? square : 1);
    return along >= -tolerance && along <= 1 + tolerance;
  };
  return isWithin(b) && (c - a).SquareNorm() != 0 && isWithin(c);
}
