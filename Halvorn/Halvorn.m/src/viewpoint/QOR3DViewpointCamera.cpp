// The camera of the 3D viewpoint: where it stands, how it looks, and how it moves.

#include <algorithm>
#include <cmath>

#include "Math/QORMathConstant.h"
#include "Math/QORTolerance.h"
#include "System/QORRecord.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORTimeStampedEvent.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QORVectorAngles.h"
#include "render/QORWorldScale.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// Takes points of floats and of doubles alike. The setters of the eye ask it first, so a NaN or an
// infinity leaves the camera as it was.
static bool IsFinite(const auto& point) {
  return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
}

static float Epsilon() {
  return static_cast<float>(QORGetDefaultTolerance().GetEpsilon());
}

bool QOR3DViewpoint::Is3D() const {
  return true;
}

// Setters of the camera end here once the frame is complete. The perspective translation is
// brought up to date before the base class hears of the change, and bounds from SetFrustum stop
// being the projection.
void QOR3DViewpoint::Modify() {
  ComputePerspectiveTranslation();
  QORViewpoint::Modify();
  _camera.frustumMode = 0;
}

// The tool decides: the base class gets the indicator only if the call succeeds and also sets
// `attach`, which starts at 0.
void QOR3DViewpoint::AttachIndicator(QORIndicator* indicator) {
  int attach = 0;
  if (HalvornToVisuFConnectTool::AdjustIndicator(indicator, attach) && attach)
    QORViewpoint::AttachIndicator(indicator);
}

// The frame.

void QOR3DViewpoint::Orthogonalize() {
  // An up direction along the sight, as of a view from above, says nothing. The picture then keeps its right
  // direction, or its up direction where the right one lies along the sight, too.
  constexpr float LeastSine = 1e-5f;
  // For directions of unit length, the norm of the cross product is the sine of the angle between
  // them, so this asks whether they are far enough from parallel to span a plane.
  const auto isClear = [](const QORMathVectorf& product) { return product.Norm() > LeastSine; };
  QORMathVectorf right, up, back;
  QORMathPointf eye;
  _matrix.GetComponents(right, up, back, eye);
  // Written as a negation so that a NaN norm is caught, too. The sight then comes back from the
  // matrix, which still holds the frame from before the change.
  if (!(_camera.sight.Norm() > 0)) _camera.sight = QORMathDirectionf(-back);
  if (!isClear(_camera.sight ^ _camera.up)) {
    // A mirrored matrix holds the right direction reversed. It is turned back first, or the up
    // direction derived from it would point down.
    if (_camera.indirectAxisMode) right = -right;
    // Example: the right direction is (1, 0, 0) and the new sight (0, -1, 0) lies along the old
    // up. Right ^ sight gives (0, 0, -1) as the new up, and the right direction stays.
    _camera.up = QORMathDirectionf(isClear(right ^ _camera.sight) ? right ^ _camera.sight : up);
  }
  // The sight is kept and the up direction gives way. With sight (0, 0, -1) and up (0, 0.7, 0.7),
  // the right direction becomes (1, 0, 0) and then up becomes (0, 1, 0).
  _camera.right = QORMathDirectionf(_camera.sight ^ _camera.up);
  _camera.up = QORMathDirectionf(_camera.right ^ _camera.sight);
  _camera.sight.Normalize();
  // Only after the up direction is derived from it, as above, may the right one be reversed for a
  // mirrored view.
  if (_camera.indirectAxisMode) _camera.right = -_camera.right;
  // The third axis is the reversed sight, since the eye looks along -z. The translation is the eye
  // in double precision, not the rounded origin.
  _matrix.SetComponents(_camera.right, _camera.up, -_camera.sight, _camera.eyePosition);
  FollowMatrix();
}

// Must follow each change of the matrix, or the inverse goes stale. The projection direction is
// kept in eye coordinates and mapped to the model again here, which is how it turns with the
// camera.
void QOR3DViewpoint::FollowMatrix() {
  _matrix.GetInvertedMatrix(_inverseMatrix);
  if (_camera.isProjectionDirection) _camera.projectionDirection = _matrix * _camera.projectionInView;
}

// Keeps both precisions of the eye in step but leaves the matrix alone: the caller has to call
// Orthogonalize or multiply the matrix itself.
void QOR3DViewpoint::MoveEye(const QORMathPoint& eye) {
  _camera.eyePosition = eye;
  _camera.origin = QORMathPointf(eye);
}

void QOR3DViewpoint::Set(const QORMathPoint& eye, const QORMathDirectionf& sight,
                         const QORMathDirectionf& up) {
  // SetEyePosition would refuse such an eye as well, but only after the sight and the up direction
  // had been replaced.
  if (!IsFinite(eye)) return;
  _camera.sight = sight;
  _camera.up = up;
  // Comes last, so that one Orthogonalize and one Modify cover all three values.
  SetEyePosition(eye);
}

void QOR3DViewpoint::Set(const QORMathPointf& origin, const QORMathDirectionf& sight,
                         const QORMathDirectionf& up) {
  Set(QORMathPoint(origin), sight, up);
}

const QORMathPointf& QOR3DViewpoint::GetOrigin() const {
  return _camera.origin;
}

const QORMathPoint& QOR3DViewpoint::GetEyePosition() const {
  return _camera.eyePosition;
}

void QOR3DViewpoint::SetOrigin(const QORMathPointf& origin) {
  SetEyePosition(origin);
}

void QOR3DViewpoint::SetEyePosition(const QORMathPoint& eye) {
  if (!IsFinite(eye)) return;
  MoveEye(eye);
  Orthogonalize();
  Modify();
}

const QORMathDirectionf& QOR3DViewpoint::GetSightDirection() const {
  return _camera.sight;
}

void QOR3DViewpoint::SetSightDirection(const QORMathDirectionf& sight) {
  _camera.isProjectionDirection ? SetProjectionDirectionAs(sight) : SetSightDirectionAs(sight);
}

// The sight may have any length above zero, as Orthogonalize normalizes it. That call has to
// precede Modify, so that the frame is consistent when the change is announced.
void QOR3DViewpoint::SetSightDirectionAs(const QORMathDirectionf& sight) {
  _camera.sight = sight;
  Orthogonalize();
  Modify();
}

const QORMathDirectionf& QOR3DViewpoint::GetUpDirection() const {
  return _camera.up;
}

void QOR3DViewpoint::SetUpDirection(const QORMathDirectionf& up) {
  _camera.up = up;
  Orthogonalize();
  Modify();
}

const QORMathDirectionf& QOR3DViewpoint::GetRightDirection() const {
  return _camera.right;
}

// From here on, Orthogonalize reverses the right direction while sight and up stay, which mirrors
// the picture.
void QOR3DViewpoint::SetIndirectAxisMode() {
  _camera.indirectAxisMode = 1;
  Orthogonalize();
  Modify();
}

const QORMathVector& QOR3DViewpoint::GetDrawnWorldScale() const {
  return _main3D ? _worldScale : QORNoWorldScale;
}

void QOR3DViewpoint::SetWorldScale(const QORMathVector& scale) {
  _worldScale = scale;
  Modify();
}

int QOR3DViewpoint::IsWorldUniformlyScaled() const {
  return _worldScale.x == _worldScale.y && _worldScale.y == _worldScale.z;
}

// The lens.

float QOR3DViewpoint::GetZoom() const {
  // Half of the height seen at the focus distance, before the zoom of the base class. With the
  // default lens this is 1 * 0.268, so the answer is about 3.73.
  const float height = _camera.focusDistance * _camera.angleTangent;
  return height == 0 ? 1 : 1 / height;
}

void QOR3DViewpoint::SetZoom(const float& zoom) {
  if (!std::isfinite(zoom)) return;
  // Solves GetZoom for the tangent while the focus distance stays. A zoom of 1 within the bounds
  // and a focus distance of 2 give a scale of 2, a tangent of 0.5 and an angle of about 26.6
  // degrees.
  const float scale = std::clamp(zoom, GetMinimumZoomBound(), GetMaximumZoomBound()) * _camera.focusDistance;
  const float tangent = scale == 0 ? 1 : 1 / scale;
  SetTangent(tangent, static_cast<float>(std::atan(double{tangent}) * QORRadianToDegree));
}

// Angle and tangent describe the same lens and are only to be set together. The angle is stored
// even if the tangent is the same float as before, but then nothing is announced.
void QOR3DViewpoint::SetTangent(float tangent, float degrees) {
  const bool changed = tangent != _camera.angleTangent;
  _camera.angle = degrees;
  _camera.angleTangent = tangent;
  if (changed) Modify();
}

float QOR3DViewpoint::GetAngle() const {
  return _camera.angle;
}

void QOR3DViewpoint::SetAngle(const float& degrees) {
  if (std::isfinite(degrees))
    SetTangent(static_cast<float>(std::tan(double{degrees} * QORDegreeToRadian)), degrees);
}

float QOR3DViewpoint::GetFocusDistance() const {
  return _camera.focusDistance;
}

void QOR3DViewpoint::SetFocus(const float& distance) {
  if (!std::isfinite(distance)) return;
  // A distance of zero, a negative one or one within the tolerance keeps the former value, because
  // the zoom and the target are derived from it.
  if (distance > Epsilon()) _camera.focusDistance = distance;
  Modify();
}

float QOR3DViewpoint::GetAperture() const {
  return _camera.aperture;
}

void QOR3DViewpoint::SetAperture(const float& aperture) {
  if (aperture == _camera.aperture) return;
  _camera.aperture = aperture;
  Modify();
}

QORMathPoint2D QOR3DViewpoint::GetSensorSize(float ratio) const {
  // The width follows from the height: 24 with a ratio of 1.5 gives 36. The clamp keeps the width
  // positive for a ratio of zero or below.
  return QORMathPoint2D(double{std::clamp(ratio, 0.00001f, 10000000.f)} * _camera.sensorSize,
                        _camera.sensorSize);
}

void QOR3DViewpoint::SetSensorSize(float height) {
  _camera.sensorSize = std::clamp(height, 0.001f, 1000.f);
}

int QOR3DViewpoint::GetBlades() const {
  return _camera.blades;
}

void QOR3DViewpoint::SetBlades(int count) {
  if (count < 0 || count == _camera.blades) return;
  _camera.blades = count;
  Modify();
}

float QOR3DViewpoint::GetBladeRotation() const {
  return _camera.bladeRotation;
}

void QOR3DViewpoint::SetBladeRotation(float degrees) {
  if (!std::isfinite(degrees)) return;
  // fmod keeps the sign, so -30 stays -30 and becomes 330 below, while 370 becomes 10.
  float rotation = std::fmod(degrees, 360.f);
  if (rotation < 0) rotation += 360;
  // A tiny negative rotation such as -0.000001 is rounded to exactly 360 when 360 is added in
  // floats. It has to count as 0.
  if (rotation >= 360) rotation = 0;
  if (rotation == _camera.bladeRotation) return;
  _camera.bladeRotation = rotation;
  Modify();
}

QORMathPointf QOR3DViewpoint::GetTarget() {
  return _camera.origin + _camera.sight * _camera.focusDistance;
}

// Added in double precision, unlike GetTarget: around 10,000,000 neighbouring floats are already 1
// apart.
QORMathPoint QOR3DViewpoint::GetTargetPosition() {
  return _camera.eyePosition + QORMathVector(_camera.sight) * double{_camera.focusDistance};
}

void QOR3DViewpoint::SetTarget(const QORMathPointf& target) {
  SetTargetPosition(target);
}

// Neither moves nor turns the camera; only the depth of the target along the sight becomes the
// focus distance. From an eye at the origin looking along -z, (3, 0, -10) gives 10. A target
// behind the eye gives a negative depth, which SetFocus passes over.
void QOR3DViewpoint::SetTargetPosition(const QORMathPoint& target) {
  if (IsFinite(target))
    SetFocus(static_cast<float>((target - _camera.eyePosition) * QORMathVector(_camera.sight)));
}

// The projection.

void QOR3DViewpoint::SetProjectionType(QORProjectionType type) {
  if (_camera.projectionTypeLock || type == _camera.projectionType) return;
  // A perspective view needs its near plane in front of the eye, so it starts again from 1,
  // whatever the parallel view had.
  if (type == QORProjectionPerspective) _camera.modelNear = _camera.boundedNear = 1;
  _camera.projectionType = type;
  // The planes of SetClippingValue keep their values but no longer hold in the new projection.
  _camera.clippingMode = 0;
  Modify();
  QORTimeStampedActionEvent event(QORTimeStampedActionEvent::ProjectionTypeChanged);
  Notify(VIEWPOINT_ACTION_ENDED(), &event);
}

const QORMathDirectionf& QOR3DViewpoint::GetProjectionDirection() const {
  return _camera.projectionDirection;
}

void QOR3DViewpoint::SetProjectionDirection(const QORMathDirectionf& direction) {
  const QORMathDirectionf former = _camera.sight;
  _camera.sight = direction;
  // The new frame has to stand before the next call, which takes the former sight into eye
  // coordinates with the inverse matrix.
  Orthogonalize();
  SetProjectionDirectionAs(former);
}

void QOR3DViewpoint::SetProjectionDirectionAs(const QORMathDirectionf& direction) {
  _camera.projectionDirection = direction;
  // This copy is what lasts: FollowMatrix derives the direction in the model from it after each
  // turn.
  _camera.projectionInView = _inverseMatrix * direction;
  _camera.isProjectionDirection = 1;
  Modify();
}

void QOR3DViewpoint::ResetProjectionDirection() {
  _camera.isProjectionDirection = 0;
  _camera.perspectiveTranslation = QORMathVectorf();
  _camera.projectionDirection = _camera.sight;
  Modify();
}

// Keeping upright. Angles are in radians.

static constexpr double ParallelAngle = 0.5 * QORDegreeToRadian;

QORViewpointGravityMode QOR3DViewpoint::GetGravityMode() const {
  return _camera.gravityMode;
}

void QOR3DViewpoint::SetGravityMode(QORViewpointGravityMode mode) {
  // While gravity is locked, the request is dropped without notice, as in SetGravityDirection.
  if (!_gravityLock) _camera.gravityMode = mode;
}

const QORMathDirectionf& QOR3DViewpoint::GetGravityDirection() const {
  return _camera.gravityDirection;
}

void QOR3DViewpoint::SetGravityDirection(const QORMathDirectionf& direction) {
  if (!_gravityLock) _camera.gravityDirection = direction;
}

void QOR3DViewpoint::SetVertical(const QORMathDirectionf& vertical) {
  // Within 10 degrees of the sight, a vertical says too little about the up direction, which then
  // stays.
  if (Special_angle(vertical, _camera.sight, 10 * QORDegreeToRadian) != 1) {
    // Of the two senses of the vertical, the one nearer to the present up direction is taken, so
    // that the picture isn't turned upside down. For up (0, 1, 0), a vertical of (0, -1, 0) is
    // reversed.
    _camera.up = vertical * _camera.up < 0 ? -vertical : vertical;
    Orthogonalize();
  }
  Modify();
}

void QOR3DViewpoint::SetRollAngle(float degrees) {
  _rollAngle = degrees;
  const QORMathVectorf& gravity = _camera.gravityDirection;
  // Vanishes if the right direction lies along gravity. No side to lean to can then be derived,
  // and only the stored angle changes.
  const QORMathDirectionf axis(gravity ^ _camera.right);
  if (_camera.gravityMode == QORGravityOff || axis.SquareNorm() == 0) return;
  // The part of the right direction that is square to gravity. At 0 degrees the new vertical is
  // gravity itself, at 90 degrees it is this side.
  const QORMathDirectionf side(axis ^ gravity);
  const double roll = degrees * QORDegreeToRadian;
  SetVertical(QORMathDirectionf(gravity * static_cast<float>(std::cos(roll)) +
                                side * static_cast<float>(std::sin(roll))));
}

// The heading of the sight about the vertical, measured from the reference. With vertical z and
// both sight and reference along x, vertical ^ sight is y, which lies 90 degrees from the
// reference: the heading is 0.
double QOR3DViewpoint::GetCape(const QORMathDirectionf& vertical, const QORMathDirectionf& reference) {
  // Along the vertical the sight has no heading, so the up direction stands in. Looking down, it
  // points ahead; looking up, it points back, hence the half turn. Both give 0 for a camera tilted
  // from a sight along the reference.
  if (Special_angle(_camera.sight, vertical, ParallelAngle) == 1) {
    const double angle = Value_angle(reference, _camera.up, vertical);
    return _camera.sight * vertical > 0 ? QORPI - angle : -angle;
  }
  return QORPIBY2 - Value_angle(reference, QORMathDirectionf(vertical ^ _camera.sight), vertical);
}

// The slope of the sight: 0 when square to the vertical, a quarter turn along it and minus a
// quarter turn against it. Near these ends the cross product used as the axis fades, so they are
// answered directly.
double QOR3DViewpoint::GetTrim(const QORMathDirectionf& vertical) {
  if (Special_angle(_camera.sight, vertical, ParallelAngle) == 1)
    return _camera.sight * vertical > 0 ? QORPIBY2 : -QORPIBY2;
  return QORPIBY2 - Value_angle(_camera.sight, vertical, QORMathDirectionf(_camera.sight ^ vertical));
}

double QOR3DViewpoint::GetTwist(const QORMathDirectionf& vertical) {
  const QORMathDirectionf right(_camera.sight ^ _camera.up);  // also in a mirrored view
  const double twist = Value_angle(right, QORMathDirectionf(_camera.sight ^ vertical), _camera.sight);
  // Brought to at most half a turn either way, so that the sign tells the side: 350 degrees become
  // -10.
  return twist > QORPI ? twist - QOR2PI : twist;
}

// 1 for a horizontal sight, 0 along the vertical.
static double Levelness(double trim) {
  // Equals the squared cosine of the trim: 1 at 0 degrees, 0.25 at 60 and 0.1 at about 71.6.
  return (std::cos(2 * trim) + 1) / 2;
}

void QOR3DViewpoint::ApplyGravity() {
  const QORMathDirectionf& gravity = _camera.gravityDirection;
  if (_camera.gravityMode == QORGravityOff || Special_angle(_camera.sight, gravity, ParallelAngle) == 1)
    return;
  double strength = Levelness(GetTrim(gravity));
  // With a sight steeper than about 71.6 degrees, a small move swings the level direction widely,
  // so the twist is left alone.
  if (strength < 0.1) strength = 0;
  double twist = GetTwist(gravity);
  if (_camera.gravityMode == QORGravityImmediate) {
    // Takes away a share of the twist at once. On a level sight nothing remains; at a trim of 60
    // degrees, 20 degrees become 15.
    twist -= twist * strength;
  } else {
    // Step by step towards upright or upside down, whichever is nearer.
    constexpr double step = QORPI / 64;
    // Beyond a quarter turn the picture counts as upside down and is levelled that way: a twist of
    // 100 degrees aims at 180, not at 0.
    const double aim = twist < -QORPIBY2 ? -QORPI : twist > QORPIBY2 ? QORPI : 0;
    // One call turns by at most 180 / 64, about 2.8 degrees. On a level sight, a twist of 30
    // degrees becomes about 27.2.
    twist += std::clamp((aim - twist) * strength, -step, step);
  }

  const QORMathDirectionf side(_camera.sight ^ gravity);
  const QORMathDirectionf upright(side ^ _camera.sight);
  // Builds the up direction from the level frame with the same sign as GetTwist, where a positive
  // twist leans to the left. With a strength of 0, this gives back the present up direction.
  _camera.up = QORMathDirectionf(upright * static_cast<float>(std::cos(twist)) -
                                 side * static_cast<float>(std::sin(twist)));
  Orthogonalize();
  Modify();
}

// Moving.

QOR3DViewpoint& QOR3DViewpoint::operator*=(const QOR4x4Matrix& matrix) {
  // Directions, eye and matrix all take the same move and so stay consistent without
  // Orthogonalize. That holds for turns and shifts. Modify is left to the caller, who may chain
  // several moves before announcing them.
  _camera.sight = matrix * _camera.sight;
  _camera.up = matrix * _camera.up;
  _camera.right = matrix * _camera.right;
  MoveEye(matrix * _camera.eyePosition);
  _matrix *= matrix;
  FollowMatrix();
  return *this;
}

void QOR3DViewpoint::Rotate(const QORMathVectorf& rotation, const QORMathPointf& center) {
  // The comparison is exact, so a centre obtained from GetTarget is recognized as long as the
  // camera hasn't changed since, and is replaced by the unrounded target.
  RotateAbout(rotation, center == GetTarget() ? GetTargetPosition() : QORMathPoint(center));
}

static QOR4x4Matrix MakeTurn(const QORMathVectorf& rotation, const QORMathPoint& center) {
  QOR4x4Matrix turn(rotation, QORMathPointf());
  // The turn has no translation yet, so this adds just what brings the centre back to its place.
  // For a half turn about z and the centre (1, 0, 0), the product is (-1, 0, 0) and the
  // translation (2, 0, 0).
  turn.SetTranslation(center - turn * center);
  return turn;
}

void QOR3DViewpoint::RotateAbout(const QORMathVectorf& rotation, const QORMathPoint& center) {
  // A rotation too small to matter still gives gravity its step towards upright.
  if (rotation.Norm() <= Epsilon()) {
    ApplyGravity();
    return;
  }
  if (_camera.gravityMode == QORGravityOff) {
    *this *= MakeTurn(_matrix * rotation, center);
    Modify();
    return;
  }
  // The part about the vertical of the image turns about gravity, unless the sight is close to it.
  const QORMathDirectionf& gravity = _camera.gravityDirection;
  // Taken before the first turn below changes the up direction.
  QORMathVectorf vertical = _camera.up * rotation.y;
  // Holds while the sight is within 60 degrees of level. In a picture that is upside down the sign
  // is reversed, so that the same rotation still moves it to the same side.
  if (Levelness(GetTrim(gravity)) > 0.25)
    vertical = gravity * (_camera.up * gravity > 0 ? rotation.y : -rotation.y);
  *this *= MakeTurn(_matrix * QORMathVectorf(rotation.x, 0, rotation.z), center);
  *this *= MakeTurn(vertical, center);
  // Subscribers hear of it once, also when gravity has nothing to do.
  BeginModification();
  Modify();
  ApplyGravity();
  EndModification(1);
}

// As sessions did that were recorded before the eye had double precision.
static bool ReframesInSinglePrecision() {
  const QORRecord* const record = QORRecord::GetMain();
  if (!record || !record->IsReplay()) return false;
  // Stays 0 where the record doesn't tell a level, which then counts as an old one. Replaying with
  // the old rounding leads to the same eye position as when the session was recorded.
  int level = 0;
  record->GetSoftwareRecordLevel("ViewerRecordLevel", level);
  return level < 3;
}

// From the eye to the middle of what is seen at the focus distance.
QORMathVector QOR3DViewpoint::GetWayToTarget() const {
  // In perspective, an offset of the middle grows with depth: 0.1 at a focus distance of 10 gives
  // (1, 0, -10) in eye coordinates. In a parallel view it stays (0.1, 0, -10).
  const double focus = _camera.focusDistance, spread = GetSpread(focus);
  const QORMathVector middle = GetMiddle();
  return _matrix * QORMathVector(middle.x * spread, middle.y * spread, -focus);
}

double QOR3DViewpoint::GetFittingFocus(const Window& window, float ratio) const {
  // Half of the height seen per unit of focus distance, with the zoom of the base class included.
  const double halfHeight = _camera.angleTangent / double{_zoom};
  double halfWidth = halfHeight * GetAspect(window, ratio);
  if (!(halfWidth > 0)) halfWidth = halfHeight;  // a window without a size
  const QORMathVector middle = GetMiddle();
  const auto fit = [this](double half, double aside) {
    // The sides of a perspective view lean, and touch the sphere before its middle.
    const double lean = IsPerspective() ? half + std::fabs(aside) : 0;
    // A side of slope h touches a unit sphere from a distance of hypot(1, h) / h. The factors
    // leave a margin: a slope of 0.5 gives 1.13 / 0.5, about 2.26, while one of 0.268 falls under
    // the least margin and gives 1.05 / 0.268, about 3.92.
    return std::max(1.05, 1.01 * std::hypot(1, lean)) / half;
  };
  // The tighter of the two extents decides, so the sphere fits both across and upwards.
  return std::max(fit(halfWidth, middle.x), fit(halfHeight, middle.y));
}

void QOR3DViewpoint::Reframe(float width, float height, float pixelsPerMM, float ratio) {
  QORMathPoint centre;
  const QOR3DBoundingSphere sphere = GetShownSphere(centre);
  Fit(sphere, centre, width, height, pixelsPerMM, ratio);
}

void QOR3DViewpoint::Reframe(float width, float height, float pixelsPerMM, float ratio,
                             const QOR3DBoundingSphere& sphere) {
  Fit(sphere, sphere.GetCenter(), width, height, pixelsPerMM, ratio);
}

void QOR3DViewpoint::Fit(const QOR3DBoundingSphere& sphere, const QORMathPoint& centre, float width,
                         float height, float pixelsPerMM, float ratio) {
  // Where there is nothing to look at, the view stays.
  if (!sphere.HasVolume() || !IsFinite(centre) || !std::isfinite(sphere.GetRadius()) ||
      sphere.GetRadius() < 0)
    return;
  if (std::fabs(_camera.angleTangent) < Epsilon()) {
    MoveEye(QORMathPoint());
    const Camera defaults;
    _camera.angle = defaults.angle;
    _camera.angleTangent = defaults.angleTangent;
    _camera.focusDistance = defaults.focusDistance;
    Reframe(width, height, pixelsPerMM, ratio, sphere);
  }
  float radius = sphere.GetRadius();
  // What is shown may be a single point. Its radius would give a focus distance of nearly 0, so
  // the radius in millimetres is tried next, and then 1.
  if (radius < Epsilon()) radius = sphere.GetRadiusMM();
  if (radius < Epsilon()) radius = 1;
  _camera.frustumMode = 0;  // as after any other move
  // The way to the target used below is computed with the matrix, which therefore has to match the
  // camera first.
  Orthogonalize();
  ComputePerspectiveTranslation();
  if (_camera.angleTangent != 0)
    _camera.focusDistance = static_cast<float>(radius * GetFittingFocus(GetWindow(width, height), ratio));

  // The eye is placed after the focus distance is set, because the way back from the centre is as
  // long as that distance.
  if (ReframesInSinglePrecision())
    MoveEye(QORMathPointf(centre) - QORMathVectorf(GetWayToTarget()));
  else
    MoveEye(centre - GetWayToTarget());
  Orthogonalize();
  Modify();
  QORTimeStampedActionEvent event(QORTimeStampedActionEvent::Reframed);
  Notify(VIEWPOINT_ACTION_ENDED(), &event);
}

void QOR3DViewpoint::Stretch(int x1, int y1, int x2, int y2) {
  QORVizViewer* viewer = GetVizViewer();
  QORSupport* support = nullptr;
  float width = 0, height = 0;
  // A band without width or height has no share of the window to enlarge, and the shares are
  // divided by each other below.
  if (x1 == x2 || y1 == y2 || !viewer || !HalvornToVisuFConnectTool::GetSupport(viewer, support) ||
      !support || !HalvornToVisuFConnectTool::GetGraphicSize(viewer, width, height) || width <= 0 ||
      height <= 0)
    return;
  const float ratio = support->GetRatioWH();
  const Window window = GetWindow(width, height);
  // The point in the middle of the band becomes the new target. It has to be found before SetFocus
  // changes the depth at which it is sought.
  const QORMathPoint target =
      ToModel(GetRay(0.5 * (x1 + x2), 0.5 * (y1 + y2), width, height, ratio), _camera.focusDistance);
  // By the lens, which shows an explicit frustum no longer.
  const double shareX = std::abs(x2 - x1) / window.width, shareY = std::abs(y2 - y1) / window.height;
  const double halfHeight = GetHalfHeight() * GetSpread(_camera.focusDistance) * shareY;
  const double aspect = GetAspect(window, ratio) * shareX / shareY;
  // The lens keeps its angle and the camera comes nearer instead: in perspective, a band a quarter
  // as high as the window brings a focus distance of 100 down to 25.
  SetFocus(static_cast<float>(halfHeight * _zoom / _camera.angleTangent));
  // Steps back from the target by the new focus distance, so this has to follow SetFocus.
  SetEyePosition(target - GetWayToTarget());
  // The aspect of the window cancels out, leaving the former ratio times shareX / shareY. A band
  // that spans half the width and a quarter of the height doubles it, so the band fills the window
  // both ways.
  SetRatioWH(static_cast<float>(aspect * GetRatioWH() / GetAspect(window, ratio)));
}
