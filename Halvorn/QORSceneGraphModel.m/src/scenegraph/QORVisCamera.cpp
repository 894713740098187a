/*
 * Keeps the placement, clipping and lens of a camera, and copies them into a viewpoint on request.
 * Setters go through SetIf, which checks, stores and then fires an event; those for the directions
 * do the same by hand, because they change two fields at once. ApplyTo only reads the camera, so a
 * change reaches a viewpoint at the next call.
 */
#include "scenegraph/QORVisCamera.h"

#include <new>

#include "geometry/QORAngles.h"
#include "scenegraph/QORVisSpace.h"
#include "viewpoint/QOR3DViewpoint.h"

QORVisCamera::QORVisCamera(const QORMathPoint& position, const QORMathDirectionf& direction,
                           const QORMathDirectionf& up)
    : _position(position), _direction(direction), _up(up) {
  QORVisSpace::Orthogonalize(QORVisSpace::fDirection, _direction, _up);
}

// The derived part is gone by now, so a callback that asks GetType gets eUnknown and must not cast
// to the derived class.
QORVisCamera::~QORVisCamera() {
  Fire(eDestroyed);
}

void QORVisCamera::Fire(EEvent event) const {
  _callbacks.Send(&CallbackItf::OnCameraEvent, this, event);
}

void QORVisCamera::ApplyTo(QOR3DViewpoint& viewpoint) const {
  constexpr int NoPlane = 0, BothPlanes = 3;
  const bool isPerspective = GetType() == ePerspective;
  viewpoint.BeginModification();
  viewpoint.SetEyePosition(_position);
  viewpoint.SetSightDirection(_direction);
  viewpoint.SetUpDirection(_up);
  // Before the clipping, which another projection switches off.
  viewpoint.SetProjectionType(isPerspective ? QORProjectionPerspective : QORProjectionParallel);
  viewpoint.SetClippingMode(_isAutoNearFar ? NoPlane : BothPlanes);
  if (!_isAutoNearFar) viewpoint.SetClippingValue(_near, _far);
  viewpoint.SetFocus(_focus);
  viewpoint.SetAngle(_angle);
  viewpoint.SetAperture(_aperture);
  if (isPerspective) {
    // The cast relies on GetType answering ePerspective for no class but QORVisPerspectiveCamera
    // and those derived from it.
    const auto& lens = static_cast<const QORVisPerspectiveCamera&>(*this);
    viewpoint.SetBlades(lens.GetBlades());
    viewpoint.SetBladeRotation(lens.GetBladeRotation());
  }
  viewpoint.EndModification(1);
}

void QORVisCamera::SetPosition(const QORMathPoint& position) {
  SetIf(!HasNaN(position), _position, position, eTransformChanged);
}

void QORVisCamera::SetDirection(const QORMathDirectionf& direction) {
  if (HasNaN(direction)) return;
  // Up turns before the event, so callbacks see a perpendicular pair.
  QORVisSpace::Orthogonalize(QORVisSpace::fDirection, _direction = direction, _up);
  Fire(eTransformChanged);
}

void QORVisCamera::SetUpDirection(const QORMathDirectionf& up) {
  if (HasNaN(up)) return;
  QORVisSpace::Orthogonalize(QORVisSpace::fUpDirection, _direction, _up = up);
  Fire(eTransformChanged);
}

void QORVisCamera::SetAutoNearFarDistances(bool automatic) {
  SetIf(automatic != _isAutoNearFar, _isAutoNearFar, automatic, eClippingChanged);
}

bool QORVisCamera::SetNearDistance(float distance) {
  // Near may equal far but not pass it. From 10 and 100000, moving to 200000 and 300000 needs far
  // set first, or near is refused; moving to 1 and 5 needs near first.
  return SetIf(IsPositive(distance) && distance <= _far, _near, distance, eClippingChanged);
}

bool QORVisCamera::SetFarDistance(float distance) {
  // Near is kept positive, so this test keeps far positive too. A NaN fails it.
  return SetIf(distance >= _near, _far, distance, eClippingChanged);
}

bool QORVisCamera::SetFocusDistance(float distance) {
  return SetIf(IsPositive(distance), _focus, distance, eLensChanged);
}

bool QORVisCamera::SetAngle(float angle) {
  // Both ends are excluded: 90 leaves 0, which is not positive, while 89 leaves 1.
  return SetIf(IsPositive(angle) && IsPositive(90 - angle), _angle, angle, eLensChanged);
}

bool QORVisCamera::SetAperture(float aperture) {
  return SetIf(IsPositive(aperture), _aperture, aperture, eLensChanged);
}

QORVisPerspectiveCamera* QORVisPerspectiveCamera::Create(const QORMathPoint& position,
                                                         const QORMathDirectionf& direction,
                                                         const QORMathDirectionf& up) {
  return new (std::nothrow) QORVisPerspectiveCamera(position, direction, up);
}

bool QORVisPerspectiveCamera::SetBlades(int count) {
  return SetIf(count >= 0, _blades, count, eLensChanged);
}

bool QORVisPerspectiveCamera::SetBladeRotation(float angle) {
  // The angle is wrapped before SetIf runs, but stored only if it was finite: -30 becomes 330, and
  // 360 becomes 0.
  return SetIf(std::isfinite(angle), _bladeRotation, QORWrapDegrees(angle), eLensChanged);
}

QORVisOrthogonalCamera* QORVisOrthogonalCamera::Create(const QORMathPoint& position,
                                                       const QORMathDirectionf& direction,
                                                       const QORMathDirectionf& up) {
  return new (std::nothrow) QORVisOrthogonalCamera(position, direction, up);
}
