/*
 * Describes four shapes of light: sphere, disk, tube and rectangle. Each class adds its sizes and
 * answers which parts of a frame it has; the setters of QORVisLight read that answer to accept or
 * refuse a position or direction. Objects come from Create or Clone, as the constructors are
 * private. Every size setter goes through SetPositive, which stores a positive value and then
 * fires eShapeChanged.
 */
#pragma once

#include "scenegraph/QORVisLight.h"

// Base of the lights that shine from a surface.
class QOR_EXPORT QORVisAreaLight : public QORVisLight {
 public:
  // Holds for all four shapes, none of which overrides it, whereas the default of QORVisLight is
  // eFactor.
  EStrengthUnit GetStrengthUnit() const override { return ePower; }
};

class QOR_EXPORT QORVisSphereLight : public QORVisAreaLight {
 public:
  static QORVisSphereLight* Create(const QORMathPoint& position, float radius, float strength,
                                   const QORVisColorf& color);
  EType GetType() const override { return eSphere; }
  QORVisLight* Clone() const override;
  // Without the bits of the directions, SetDirection and SetUpDirection answer false and change
  // nothing.
  QORVisSpace::FComponents GetRequiredSpace() const override { return QORVisSpace::fPosition; }

  float GetRadius() const { return _radius; }
  bool SetRadius(float radius) { return SetPositive(_radius, radius); }

 private:
  explicit QORVisSphereLight(float radius) : _radius(radius) {}
  QORVisSphereLight(const QORVisSphereLight&) = default;

  float _radius;
};

class QOR_EXPORT QORVisDiskLight : public QORVisAreaLight {
 public:
  static QORVisDiskLight* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                 float radius, float strength, const QORVisColorf& color);
  EType GetType() const override { return eDisk; }
  QORVisLight* Clone() const override;
  // A disk looks the same however it is turned about its direction, so it has no up direction:
  // SetUpDirection answers false, and SetDirection turns nothing else.
  QORVisSpace::FComponents GetRequiredSpace() const override {
    return QORVisSpace::fPosition | QORVisSpace::fDirection;
  }

  float GetRadius() const { return _radius; }
  bool SetRadius(float radius) { return SetPositive(_radius, radius); }

 private:
  explicit QORVisDiskLight(float radius) : _radius(radius) {}
  QORVisDiskLight(const QORVisDiskLight&) = default;

  float _radius;
};

class QOR_EXPORT QORVisTubeLight : public QORVisAreaLight {
 public:
  static QORVisTubeLight* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                 const QORMathDirectionf& up, float radius, float length, float strength,
                                 const QORVisColorf& color);
  EType GetType() const override { return eTube; }
  QORVisLight* Clone() const override;
  // With all three parts, SetDirection also turns the up direction, and SetUpDirection turns the
  // direction.
  QORVisSpace::FComponents GetRequiredSpace() const override { return QORVisSpace::fAll; }

  float GetRadius() const { return _radius; }
  bool SetRadius(float radius) { return SetPositive(_radius, radius); }
  float GetLength() const { return _length; }
  // Checked on its own: no rule ties the length to the radius.
  bool SetLength(float length) { return SetPositive(_length, length); }

 private:
  QORVisTubeLight(float radius, float length) : _radius(radius), _length(length) {}
  QORVisTubeLight(const QORVisTubeLight&) = default;

  float _radius, _length;
};

class QOR_EXPORT QORVisRectangleLight : public QORVisAreaLight {
 public:
  static QORVisRectangleLight* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                      const QORMathDirectionf& up, float rightSize, float upSize,
                                      float strength, const QORVisColorf& color);
  EType GetType() const override { return eRectangle; }
  QORVisLight* Clone() const override;
  QORVisSpace::FComponents GetRequiredSpace() const override { return QORVisSpace::fAll; }

  float GetRightSize() const { return _rightSize; }
  // Changing both sizes takes two calls and fires two events. At the first, callbacks see the new
  // right size with the old up size.
  bool SetRightSize(float rightSize) { return SetPositive(_rightSize, rightSize); }
  float GetUpSize() const { return _upSize; }
  bool SetUpSize(float upSize) { return SetPositive(_upSize, upSize); }

 private:
  QORVisRectangleLight(float rightSize, float upSize) : _rightSize(rightSize), _upSize(upSize) {}
  QORVisRectangleLight(const QORVisRectangleLight&) = default;

  float _rightSize, _upSize;
};
