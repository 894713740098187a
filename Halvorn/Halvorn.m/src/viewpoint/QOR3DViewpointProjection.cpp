// What the 3D viewpoint shows: near and far planes, the frustum, and the way between model and pixels.

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "Math/QORMathConstant.h"
#include "Math/QORTolerance.h"
#include "System/QORRecord.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "reps/QOR3DBagRep.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORHiddenBounds.h"

namespace {

// From eye to clip coordinates, with the translation in the last row.
void GetProjection(const float frustum[6], bool perspective, double p[4][4]) {
  const double left = frustum[0], right = frustum[1], bottom = frustum[2], top = frustum[3];
  const double nearPlane = frustum[4], farPlane = frustum[5];
  // The projection divides by these three extents, so none may be zero; ComputeProjectionMatrix
  // turns away such bounds before it calls here.
  const double width = right - left, height = top - bottom, depth = farPlane - nearPlane;
  std::fill_n(p[0], 16, 0.0);
  const double scale = perspective ? 2 * nearPlane : 2;
  // Points are row vectors. In perspective the shift sits in the z row, so it grows with depth and
  // survives the division by w = -z; in a parallel view it is a plain translation. A parallel
  // frustum from 0 to 4 gets scale 0.5 and shift -1, which takes x = 0 to -1 and x = 4 to 1.
  double* const shift = perspective ? p[2] : p[3];
  const double sign = perspective ? 1 : -1;
  p[0][0] = scale / width;
  p[1][1] = scale / height;
  shift[0] = sign * (right + left) / width;
  shift[1] = sign * (top + bottom) / height;
  if (perspective) {
    // Depth runs from -1 at the near plane to 1 at the far one. With planes at 1 and 3 the two
    // terms are -2 and -3: z = -1 gives -1 with w = 1, and z = -3 gives 3 with w = 3, hence 1.
    p[2][2] = -(farPlane + nearPlane) / depth;
    p[2][3] = -1;
    p[3][2] = -2 * farPlane * nearPlane / depth;
  } else {
    p[2][2] = -2 / depth;
    p[3][2] = -(farPlane + nearPlane) / depth;
    p[3][3] = 1;
  }
}

// The near plane that keeps the depth buffer precise for a view of this size.
float SuitableNear(float size) {
  // The limits themselves belong to the smaller step: 500 gives 1, while 501 gives 10.
  if (size > 50) return size > 50000 ? 1000.f : size > 5000 ? 100.f : size > 500 ? 10.f : 1.f;
  float nearPlane = 0.1f;
  // Sizes above 0.5 and up to 50 keep 0.1. A size of 0.3 is within 5 * 0.1, so the plane drops to
  // 0.01 and stays there, as 0.3 exceeds 0.05. Zero or negative sizes skip the loop, and the lower
  // limit ends it for minute ones.
  while (size > 0 && size <= 5 * nearPlane && nearPlane > 1e-6f)
    nearPlane /= 10;  // else it hides tiny scenes
  return nearPlane;
}

// Sessions recorded before this rule judged by the size of the scene.
bool JudgesNearByScene() {
  const QORRecord* const record = QORRecord::GetMain();
  if (!record || !record->IsReplay()) return false;
  // Stays 0 if the record does not fill it in, so such a session counts as an old one.
  int level = 0;
  record->GetSoftwareRecordLevel("IADRecordLevel", level);
  return level < 23;
}

// Between which distances along the sight the box of the bounds lies.
std::pair<double, double> GetDepths(const QOR3DBoundingSphere& bounds, const QORMathPoint& eye,
                                    const QORMathVector& sight) {
  QORMathPoint min, max;
  bounds.GetBox(min, max);
  const QORMathVector half = (max - min) * 0.5;
  // Each half extent adds its share along the sight, whatever its sign, which gives the depth of
  // the farthest corner without visiting all eight. Half extents (2, 1, 3) and sight (0.6, 0,
  // -0.8) reach 1.2 + 0 + 2.4 = 3.6. The sight must have unit length for this to be a distance.
  const double middle = (min + half - eye) * sight,
               reach =
                   half.x * std::fabs(sight.x) + half.y * std::fabs(sight.y) + half.z * std::fabs(sight.z);
  return {middle - reach, middle + reach};
}

}  // namespace

// Near and far.

float QOR3DViewpoint::GetNearPlane() {
  const Camera& c = _camera;
  if (ShowsFrustum()) return c.frustum[4];
  // Bit 1 of the clipping mode puts the user's near plane in force, bit 2 the far one, so 3 means
  // both.
  float nearPlane = c.clippingMode & 1 ? c.clippingNear : c.modelNear;
  // With only the far plane clipped, the near plane of the model may lie behind it and has to come
  // forward.
  if (c.clippingMode == 2) nearPlane = std::min(c.clippingFar, nearPlane);
  // The bound normally wins over a nearer plane, and then the minimum below is not consulted. A
  // clipped parallel view is exempt, since its near plane does not have to stay in front of the
  // eye.
  if (c.boundedNear > nearPlane) return c.clippingMode && !IsPerspective() ? nearPlane : c.boundedNear;
  return c.useMinimum ? std::min(c.minimumNear, nearPlane) : nearPlane;
}

float QOR3DViewpoint::GetFarPlane() {
  const Camera& c = _camera;
  if (ShowsFrustum()) return c.frustum[5];
  // The far plane never falls in front of the near one. If clipping asks for near 8 and far 5,
  // both become 8 unless the minimum widens the range.
  const float farPlane = std::max(GetNearPlane(), c.clippingMode & 2 ? c.clippingFar : c.modelFar);
  return c.useMinimum ? std::max(c.minimumFar, farPlane) : farPlane;
}

void QOR3DViewpoint::SetNearFar(float width, float height, float pixelsPerMM, float ratio) {
  // In this mode SetFrustum has already fixed the planes, and fitting them to the scene would undo
  // that.
  if (_camera.frustumMode == 2) return;
  QOR3DBoundingSphere sphere = GetBoundingSphere();
  sphere += QORMeasureInWorld(*_dialogBag, GetDrawnWorldScale(), GetDrawnContent());

  // Signed: negative when the center of the scene lies behind the eye.
  const double distance =
      (QORMathPoint(sphere.GetCenter()) - _camera.eyePosition) * QORMathVector(_camera.sight);
  // In model units, where what keeps its size on the screen is largest.
  const Window window = GetWindow(width, height);
  // The size of a pixel is taken at the far side of the sphere, because in perspective a pixel
  // covers most there. An eye exactly at the center of an empty sphere leaves no depth to measure,
  // so 1 stands in.
  const double depth = std::fabs(distance) + sphere.GetRadius(),
               halfWidth = GetHalfHeight() * GetAspect(window, ratio) * GetSpread(depth),
               pixel = depth > 0 ? halfWidth / (window.width / 2) : 1;
  // Millimeters become pixels and then model units. A radius of 20 with 5 mm on top, at 4 pixels
  // per mm and 0.1 units per pixel, reaches 5 * 4 * 0.1 + 20 = 22.
  const double reach = sphere.GetRadiusMM() * pixelsPerMM * pixel + sphere.GetRadius();
  double margin = reach * 1.05;
  // Texts keep their size in a world that is scaled down.
  const QORMathVector& scale = GetDrawnWorldScale();
  constexpr double MostBeyond = 10;
  // The smallest axis decides: a scale of 0.25 widens the margin 4 times, 0.01 only 10 times, and
  // scales above 1 leave it alone.
  margin *= std::clamp(1 / std::min({scale.x, scale.y, scale.z}), 1.0, MostBeyond);
  // A scene without extent would put both planes at the same depth; the size of one millimeter on
  // the screen keeps them apart.
  if (margin < QORGetDefaultTolerance().GetEpsilon()) margin = pixel * pixelsPerMM;
  // The bounds of a small scene far away are rounded.
  const QORMathPointf& center = sphere.GetCenter();
  const float away = std::max({std::fabs(center.x), std::fabs(center.y), std::fabs(center.z)});
  // Around a coordinate of 1,000,000 this comes to about 0.24 units, which can exceed the 5
  // percent added to a small scene.
  const double rounding = 2 * std::numeric_limits<float>::epsilon() * away;
  margin = std::max(margin, reach + rounding);
  double nearest = distance - margin, farthest = distance + margin;
  if (!IsPerspective()) {
    // One part far aside would make the depths of a whole plan rough. But what is many times as deep as the
    // picture is high is worth a look at the box of the scene.
    constexpr double Pictures = 16;
    // The part that keeps its screen size counts tenfold, as the widest margin above may, and 16
    // picture heights are added to it.
    const double beyond =
        MostBeyond * (reach - sphere.GetRadius()) + rounding + Pictures * 2 * GetHalfHeight();
    const auto [from, to] = GetDepths(sphere, _camera.eyePosition, QORMathVector(_camera.sight));
    // The box can only narrow the range of the sphere. Take a flat plan of radius 1000 seen from
    // above at distance 500, with a picture 10 high and nothing of fixed screen size: the sphere
    // gives -550 to 1550, the box 500 plus or minus 160, so 340 to 660 remains, rounding aside.
    nearest = std::max(nearest, from - beyond);
    farthest = std::min(farthest, to + beyond);
  }
  _camera.modelNear = static_cast<float>(nearest);
  _camera.modelFar = static_cast<float>(farthest);
  // What has no bounds is seen around the target, and may be as deep there as the picture is large.
  if (sphere.IsInfinite() || sphere.IsContain()) {
    const float target = _camera.focusDistance;
    // Half the larger side of the picture at the target, so a wide window reaches deeper than a
    // square one.
    const float reach =
        static_cast<float>(GetHalfHeight() * GetSpread(target) * std::max(width / height, 1.f));
    float nearest = target - reach, farthest = target + reach;
    // Bounded parts of the scene must stay visible too, so both ranges are joined.
    if (sphere.HasVolume()) {
      // A host may never have set the target, and depths far behind the near plane get rough.
      constexpr float MostNearer = 1000;
      // With the target at 10 and a reach of 12 the near plane would be -2, behind the eye. If the
      // model starts at 5, it becomes 0.005 instead.
      if (IsPerspective()) nearest = std::max(nearest, _camera.modelNear / MostNearer);
      nearest = std::min(nearest, _camera.modelNear);
      farthest = std::max(farthest, _camera.modelFar);
    }
    _camera.modelNear = nearest;
    _camera.modelFar = farthest;
  }

  if (!IsPerspective()) {
    // Equal to the model's plane, so the bound has no effect in GetNearPlane unless the user clips
    // nearer than the model.
    _camera.boundedNear = _camera.modelNear;
  } else if (!(_camera.clippingMode & 1)) {
    // A replayed old session must get the near plane it was recorded with, otherwise its pictures
    // would differ. When the user clips the near plane in perspective, this branch is skipped and
    // the previous bound stays.
    float nearPlane = JudgesNearByScene() ? std::max(1.f, SuitableNear(static_cast<float>(margin)))
                                          : SuitableNear(_camera.focusDistance);
    // Needs the final far plane, so it has to follow the handling of unbounded scenes above.
    HalvornToVisuFConnectTool::AdjustNearPlane(_camera.modelFar, nearPlane);
    _camera.boundedNear = nearPlane;
  }
  ComputePerspectiveTranslation();
}

// The stored values, before clipping, bound and minimum; GetNearPlane and GetFarPlane give the
// planes in effect.
void QOR3DViewpoint::GetModelNearAndFarPlanes(float& nearPlane, float& farPlane) const {
  nearPlane = _camera.modelNear;
  farPlane = _camera.modelFar;
}

// Holds until the next SetNearFar, which replaces both unless the frustum mode is 2. The bound is
// not touched, so GetNearPlane may still answer with a larger one.
void QOR3DViewpoint::SetModelNearAndFarPlanes(const float& nearPlane, const float& farPlane) {
  _camera.modelNear = nearPlane;
  _camera.modelFar = farPlane;
}

void QOR3DViewpoint::GetMinimumNearAndFarPlanes(float& nearPlane, float& farPlane) const {
  nearPlane = _camera.minimumNear;
  farPlane = _camera.minimumFar;
}

// Used only while useMinimum is set, and then it can only widen the range: the near plane comes
// closer, the far plane moves away.
void QOR3DViewpoint::SetMinimumNearAndFarPlanes(float nearPlane, float farPlane) {
  _camera.minimumNear = nearPlane;
  _camera.minimumFar = farPlane;
}

void QOR3DViewpoint::GetClippingValue(float& nearPlane, float& farPlane) const {
  nearPlane = _camera.clippingNear;
  farPlane = _camera.clippingFar;
}

// Stored without ordering them; the clipping mode decides which of the two counts, and GetFarPlane
// keeps the far plane from passing the near one.
void QOR3DViewpoint::SetClippingValue(float nearPlane, float farPlane) {
  _camera.clippingNear = nearPlane;
  _camera.clippingFar = farPlane;
}

// The frustum.

// The picture shows an explicit frustum whatever the lens and the clipping mode say.
bool QOR3DViewpoint::ShowsFrustum() const {
  return _camera.frustumMode && HasVolume(_camera.frustum);
}

bool QOR3DViewpoint::HasVolume(const float bounds[6]) const {
  // Callers divide by the extents and by the spread at the near plane, so each must be positive. A
  // NaN among the bounds fails the comparisons and is refused as well.
  return bounds[1] > bounds[0] && bounds[3] > bounds[2] && bounds[5] > bounds[4] && GetSpread(bounds[4]) > 0;
}

double QOR3DViewpoint::GetAspect(const Window& window, float ratio) const {
  const float* const bounds = _camera.frustum;
  // The window plays no part here: an explicit frustum is stretched to fill it.
  if (ShowsFrustum()) return (double{bounds[1]} - bounds[0]) / (double{bounds[3]} - bounds[2]);
  return window.width / window.height * ratio * GetRatioWH();
}

// Measured per unit of spread, so callers multiply by GetSpread of a depth to get the height
// there. With tangent 0.5, zoom 2 and focus distance 100, a perspective lens gives 0.25 and a
// parallel one 25.
double QOR3DViewpoint::GetHalfHeight() const {
  const float* const bounds = _camera.frustum;
  if (ShowsFrustum()) return (double{bounds[3]} - bounds[2]) / 2 / GetSpread(bounds[4]);
  const double height = _camera.angleTangent / double{_zoom};
  return IsPerspective() ? height : height * GetFocusDistance();
}

// The eye looks along negative z, so a positive depth lies in front of it. Only x and y of the ray
// are used.
QORMathPoint QOR3DViewpoint::GetPointOn(const QORMathVector& ray, double depth) const {
  const double spread = GetSpread(depth);
  return QORMathPoint(ray.x * spread, ray.y * spread, -depth);
}

void QOR3DViewpoint::SetFrustum(float left, float right, float bottom, float top, float nearPlane,
                                float farPlane, int mode) {
  const float bounds[6] = {left, right, bottom, top, nearPlane, farPlane};
  std::copy_n(bounds, 6, _camera.frustum);
  if (HasVolume(bounds)) {
    // The lens shows the same once the camera moves: a parallel one is that high at the focus distance.
    const float depth = IsPerspective() ? nearPlane : _camera.focusDistance;
    // Half the height over the depth, so the angle is half the opening. In perspective, bottom -1,
    // top 3 and near 2 give 4 / 4 = 1, or 45 degrees, and the middle at y = 1 gives a translation
    // of 0.5.
    _camera.angleTangent = (top - bottom) / (2 * depth);
    _camera.angle = static_cast<float>(std::atan(double{_camera.angleTangent}) * QORRadianToDegree);
    const QORMathVectorf middle((left + right) / 2, (bottom + top) / 2, 0);
    _camera.perspectiveTranslation = middle / depth;
    _camera.projectionInView = QORMathDirectionf(middle.x, middle.y, -depth);
    _camera.projectionDirection = _matrix * _camera.projectionInView;
    // Lets ComputePerspectiveTranslation derive the shift again from the direction; without it the
    // next call would reset an off-center view to the middle.
    _camera.isProjectionDirection = 1;
  }
  // Mode -1 switches the explicit frustum off but leaves the lens set above, and values other than
  // -1 and 2 count as 1.
  _camera.frustumMode = mode == -1 ? 0 : mode == 2 ? 2 : 1;
  if (mode != 2) return;
  // SetNearFar leaves mode 2 alone, so the planes it would compute are set here.
  _camera.boundedNear = _camera.modelNear = nearPlane;
  _camera.modelFar = farPlane;
  if (IsPerspective() && nearPlane > 0) _camera.focusDistance = nearPlane;
}

void QOR3DViewpoint::GetFrustum(float width, float height, float, float ratio, float* left, float* right,
                                float* bottom, float* top, float* nearPlane, float* farPlane) {
  if (_camera.frustumMode) {
    const float* const bounds = _camera.frustum;
    *left = bounds[0], *right = bounds[1], *bottom = bounds[2], *top = bounds[3];
    *nearPlane = bounds[4], *farPlane = bounds[5];
    return;
  }
  *nearPlane = GetNearPlane();
  *farPlane = GetFarPlane();
  // The sides are measured at the near plane, which must therefore be known first. Outside the
  // explicit modes it rests on what SetNearFar stored last.
  const double spread = GetSpread(*nearPlane);
  const double halfHeight = GetHalfHeight() * spread;
  const double halfWidth = halfHeight * GetAspect({0, 0, width, height}, ratio);
  const QORMathVector middle = GetMiddle() * spread;
  *left = static_cast<float>(middle.x - halfWidth);
  *right = static_cast<float>(middle.x + halfWidth);
  *bottom = static_cast<float>(middle.y - halfHeight);
  *top = static_cast<float>(middle.y + halfHeight);
}

void QOR3DViewpoint::ComputeProjectionMatrix(float width, float height, float ratio,
                                             QOR4x4Matrix& projection) {
  float b[6];
  GetFrustum(width, height, 1, ratio, &b[0], &b[1], &b[2], &b[3], &b[4], &b[5]);
  // The caller's matrix stays as it was when the frustum is flat in some direction.
  if (b[0] == b[1] || b[2] == b[3] || b[4] == b[5]) return;
  double elements[4][4];
  GetProjection(b, IsPerspective(), elements);
  projection.SetElements(elements[0]);
}

void QOR3DViewpoint::GetAbsoluteFrustum(QORMathPointf corners[8], float width, float height,
                                        float pixelsPerMM, float ratio) {
  float b[6];
  GetFrustum(width, height, pixelsPerMM, ratio, &b[0], &b[1], &b[2], &b[3], &b[4], &b[5]);
  const double nearPlane = b[4], spread = GetSpread(nearPlane);
  // Brought back to rays of unit spread, so that the same four serve both depths.
  const double left = b[0] / spread, right = b[1] / spread, bottom = b[2] / spread, top = b[3] / spread;
  for (const double depth : {nearPlane, double{b[5]}}) {
    // Lower left, upper left, upper right, lower right, first on the near plane and then on the
    // far one. The caller provides room for all eight.
    for (const QORMathVector& ray : {QORMathVector(left, bottom, -1), QORMathVector(left, top, -1),
                                     QORMathVector(right, top, -1), QORMathVector(right, bottom, -1)})
      *corners++ = QORMathPointf(ToModel(ray, depth));
  }
}

void QOR3DViewpoint::ComputePerspectiveTranslation(bool correctIndirectAxis) {
  _camera.perspectiveTranslation = QORMathVectorf();
  if (!IsPerspective() || !_camera.isProjectionDirection) return;
  const float cosine = _camera.projectionDirection * _camera.sight;
  // A direction square to the sight or pointing backwards never meets the plane in front of the
  // eye; the translation stays zero.
  if (cosine <= 0) return;
  // Stretched until it reaches one unit along the sight, the direction differs from it only
  // sideways. Sight (0, 0, -1) and direction (0.6, 0, -0.8) give (0.75, 0, -1) and a shift of
  // (0.75, 0, 0).
  QORMathVector shift =
      QORMathVector(_camera.projectionDirection) / double{cosine} - QORMathVector(_camera.sight);
  if (correctIndirectAxis && _camera.indirectAxisMode) shift.y = -shift.y;
  _camera.perspectiveTranslation = QORMathVectorf(_inverseMatrix * shift);
}

// Pixels, counted from the upper left corner of the drawing.

QOR3DViewpoint::Window QOR3DViewpoint::GetWindow(float width, float height) const {
  if (!HasWindow()) return {0, 0, width, height};
  const double windowWidth = _glViewport[2], windowHeight = _glViewport[3];
  // The viewport counts from the bottom, pixels from the top. In a drawing 600 high, a window at
  // 100 with height 200 has its top at 300.
  return {double(_glViewport[0]), height - (_glViewport[1] + windowHeight), windowWidth, windowHeight};
}

QORMathVector QOR3DViewpoint::GetMiddle() const {
  const float* const b = _camera.frustum;
  if (ShowsFrustum())
    return QORMathVector(double{b[0]} + b[1], double{b[2]} + b[3], 0) / (2 * GetSpread(b[4]));
  return IsPerspective() ? QORMathVector(_camera.perspectiveTranslation) : QORMathVector();
}

QORMathVector QOR3DViewpoint::GetRay(double x, double y, float width, float height, float ratio) const {
  const Window window = GetWindow(width, height);
  if (HasWindow()) {
    // Pixels outside the window are taken to its edge, so a rectangle drawn beyond it selects no
    // more than the window shows.
    x = std::clamp(x, window.left, window.left + window.width);
    y = std::clamp(y, window.top, window.top + window.height);
  }
  const double halfHeight = GetHalfHeight(), halfWidth = halfHeight * GetAspect(window, ratio);
  // Maps the window to -1 to 1 and turns y upwards. In a window 800 wide starting at 0, x = 200
  // lies at -0.5 half widths. The z of -1 is what SetPlanes relies on.
  return GetMiddle() + QORMathVector(halfWidth * (2 * (x - window.left) / window.width - 1),
                                     halfHeight * (1 - 2 * (y - window.top) / window.height), -1);
}

void QOR3DViewpoint::ComputeModelFromPixel(float x, float y, QORMathPoint& nearPoint, QORMathPoint& farPoint,
                                           float width, float height, float, float ratio) {
  const QORMathVector ray = GetRay(x, y, width, height, ratio);
  nearPoint = ToModel(ray, GetNearPlane());
  farPoint = ToModel(ray, GetFarPlane());
}

void QOR3DViewpoint::ComputeModelFromPixel(float x, float y, QORMathPointf& nearPoint,
                                           QORMathPointf& farPoint, float width, float height,
                                           float pixelsPerMM, float ratio) {
  QORMathPoint nearPosition, farPosition;
  ComputeModelFromPixel(x, y, nearPosition, farPosition, width, height, pixelsPerMM, ratio);
  nearPoint = QORMathPointf(nearPosition);
  farPoint = QORMathPointf(farPosition);
}

void QOR3DViewpoint::ComputePixelFromModel(const QORMathPoint& point, QORMathPoint2D& pixel, float width,
                                           float height, float, float ratio) {
  const QORMathPoint eye = _inverseMatrix * point;
  if (IsPerspective() && eye.z > -QORGetDefaultTolerance().GetEpsilon()) {  // beside or behind the eye
    pixel = QORMathPoint2D(0, 0);
    return;
  }
  // Undoes GetRay step by step, but without its clamping, so points outside the picture get pixels
  // outside the window.
  const QORMathVector ray = QORMathVector(eye) / GetSpread(-eye.z) - GetMiddle();
  const Window window = GetWindow(width, height);
  const double halfHeight = GetHalfHeight(), halfWidth = halfHeight * GetAspect(window, ratio);
  pixel.x = window.left + (1 + ray.x / halfWidth) * window.width / 2;
  pixel.y = window.top + (1 - ray.y / halfHeight) * window.height / 2;
}

void QOR3DViewpoint::ComputePixelFromModel(const QORMathPointf& point, QORMathPoint2Df& pixel, float width,
                                           float height, float pixelsPerMM, float ratio) {
  QORMathPoint2D position;
  ComputePixelFromModel(QORMathPoint(point), position, width, height, pixelsPerMM, ratio);
  pixel = QORMathPoint2Df(position);
}

// In a parallel view, of what lies at the focus distance of a perspective one.
float QOR3DViewpoint::GetScaleFactor(float width, float height, float, float ratio) {
  const Window window = GetWindow(width, height);
  const double halfWidth = GetHalfHeight() * GetAspect(window, ratio);
  // GetHalfHeight contains the focus distance in a parallel view, so dividing by it yields the
  // same factor for both lenses. In a square window of 100 pixels, tangent 0.5 and zoom 1 give
  // 0.01 either way.
  return static_cast<float>(2 * halfWidth / window.width / (IsPerspective() ? 1 : GetFocusDistance()));
}

// The planes that culling and picking see. Their order is near, far, left, right, bottom, top; their normals
// point outwards.

void QOR3DViewpoint::CreateViewport(float width, float height, float pixelsPerMM, float ratio) {
  CreateViewportFrom(width / 2, height / 2, width / 2, height / 2, width, height, pixelsPerMM, ratio);
}

void QOR3DViewpoint::CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight,
                                        float width, float height, float pixelsPerMM, float ratio) {
  // The planes below read the near and far values, so these are fitted to the scene first. An
  // explicit frustum keeps its own.
  if (!_camera.frustumMode) SetNearFar(width, height, pixelsPerMM, ratio);
  if (QOR3DViewport* const viewport = static_cast<QOR3DViewport*>(GetViewport()))
    SetPlanes(*viewport,
              GetRay(double{centerX} - halfWidth, double{centerY} - halfHeight, width, height, ratio),
              GetRay(double{centerX} + halfWidth, double{centerY} + halfHeight, width, height, ratio),
              GetNearPlane(), GetFarPlane());
}

void QOR3DViewpoint::SetPlanes(QOR3DViewport& viewport, const QORMathVector& upperLeft,
                               const QORMathVector& lowerRight, double nearPlane, double farPlane) const {
  // One point on each plane, in the order of the normals: the upper left corner serves near, left
  // and top, the lower right one serves right and bottom.
  const QORMathPoint nearest = GetPointOn(upperLeft, nearPlane), opposite = GetPointOn(lowerRight, nearPlane),
                     points[6] = {nearest, GetPointOn(upperLeft, farPlane), nearest, opposite, opposite,
                                  nearest};
  // The sides of a perspective view lean outwards as the rays at its edges do.
  const double lean = IsPerspective();
  // Each side normal is square to the rays along its edge, given that their z is -1. With the left
  // edge at x = -0.5 the normal is (-1, 0, 0.5), and its product with (-0.5, y, -1) is 0.5 - 0.5 =
  // 0. The normals are not of unit length.
  const QORMathVector normals[6] = {{0, 0, 1},
                                    {0, 0, -1},
                                    {-1, 0, -upperLeft.x * lean},
                                    {1, 0, lowerRight.x * lean},
                                    {0, -1, -lowerRight.y * lean},
                                    {0, 1, upperLeft.y * lean}};
  viewport.Set(6, points, normals);
  // Built in eye coordinates; this takes the planes into the model.
  viewport *= _matrix;
}

void QOR3DViewpoint::ComputeViewportFromFrustum(const float frustum[6], QOR3DViewport& viewport) {
  // Cleared first, so a frustum without volume leaves an empty viewport and not the planes of an
  // earlier call.
  viewport = QOR3DViewport();
  if (!HasVolume(frustum)) return;
  const double spread = GetSpread(frustum[4]);
  // Left and top make one corner, right and bottom the other. Dividing by the spread turns them
  // into rays with z = -1.
  SetPlanes(viewport, QORMathVector(frustum[0], frustum[3], -spread) / spread,
            QORMathVector(frustum[1], frustum[2], -spread) / spread, frustum[4], frustum[5]);
}

QOR3DViewport QOR3DViewpoint::GetViewportFromFrustum() {
  QOR3DViewport viewport;
  if (_camera.frustumMode) ComputeViewportFromFrustum(_camera.frustum, viewport);
  return viewport;
}
