#pragma once

#include "Math/QORMathPoint.h"
#include "scenegraph/QORVisSceneObject.h"

class QOR3DViewpoint;

// A camera of a scene. The main 3D viewpoint follows the active one of its scene at every frame.
//
// A setter stores its value and tells the callbacks, also when it is the same. One that is out of range or
// NaN changes nothing. Angles are in degrees.
class QOR_EXPORT QORVisCamera : public QORVisSceneObject {
 public:
  enum EType : int32_t { ePerspective = 0, eOrthogonal = 1, eUnknown = 2 };
  enum EEvent : int32_t { eTransformChanged = 0, eClippingChanged = 1, eLensChanged = 2, eDestroyed = 3 };

  class CallbackItf {
   public:
    virtual void OnCameraEvent(const QORVisCamera* camera, EEvent event) = 0;

   protected:
    ~CallbackItf() = default;
  };

  virtual EType GetType() const { return eUnknown; }
  // Gives the viewpoint the placement, clipping and lens of the camera.
  void ApplyTo(QOR3DViewpoint& viewpoint) const;

  // When one direction is set, the other turns to stay perpendicular.
  const QORMathPoint& GetPosition() const { return _position; }
  void SetPosition(const QORMathPoint& position);
  const QORMathDirectionf& GetDirection() const { return _direction; }
  void SetDirection(const QORMathDirectionf& direction);
  const QORMathDirectionf& GetUpDirection() const { return _up; }
  void SetUpDirection(const QORMathDirectionf& up);
  QORMathDirectionf GetRightDirection() const { return QORMathDirectionf(_direction ^ _up); }

  // The distances count only while they are not automatic. That switch tells only of a change.
  bool IsAutoNearFarDistances() const { return _isAutoNearFar; }
  void SetAutoNearFarDistances(bool automatic);
  float GetNearDistance() const { return _near; }
  bool SetNearDistance(float distance);
  float GetFarDistance() const { return _far; }
  bool SetFarDistance(float distance);

  float GetFocusDistance() const { return _focus; }
  bool SetFocusDistance(float distance);
  // Between 0 and 90.
  float GetAngle() const { return _angle; }
  bool SetAngle(float angle);
  float GetAperture() const { return _aperture; }
  bool SetAperture(float aperture);

  bool RegisterCallback(CallbackItf* callback) { return _callbacks.Add(callback); }
  bool UnregisterCallback(CallbackItf* callback) { return _callbacks.Remove(callback); }

 protected:
  QORVisCamera(const QORMathPoint& position, const QORMathDirectionf& direction, const QORMathDirectionf& up);
  ~QORVisCamera() override;

  template <class T>
  bool SetIf(bool isValid, T& field, const T& value, EEvent event) {
    if (!isValid) return false;
    field = value;
    Fire(event);
    return true;
  }

 private:
  void Fire(EEvent event) const;

  QORVisCallbacks<CallbackItf> _callbacks;
  QORMathPoint _position;
  QORMathDirectionf _direction, _up;
  bool _isAutoNearFar = true;
  float _near = 10, _far = 100000;
  float _focus = 1000, _angle = 15, _aperture = 3;
};

class QOR_EXPORT QORVisPerspectiveCamera : public QORVisCamera {
 public:
  static QORVisPerspectiveCamera* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                         const QORMathDirectionf& up);
  EType GetType() const override { return ePerspective; }

  // Of the diaphragm. Its rotation is kept from 0 to below 360.
  int GetBlades() const { return _blades; }
  bool SetBlades(int count);
  float GetBladeRotation() const { return _bladeRotation; }
  bool SetBladeRotation(float angle);

 private:
  QORVisPerspectiveCamera(const QORMathPoint& position, const QORMathDirectionf& direction,
                          const QORMathDirectionf& up)
      : QORVisCamera(position, direction, up) {}

  int _blades = 6;
  float _bladeRotation = 0;
};

class QOR_EXPORT QORVisOrthogonalCamera : public QORVisCamera {
 public:
  static QORVisOrthogonalCamera* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                        const QORMathDirectionf& up);
  EType GetType() const override { return eOrthogonal; }

 private:
  QORVisOrthogonalCamera(const QORMathPoint& position, const QORMathDirectionf& direction,
                         const QORMathDirectionf& up)
      : QORVisCamera(position, direction, up) {}
};
