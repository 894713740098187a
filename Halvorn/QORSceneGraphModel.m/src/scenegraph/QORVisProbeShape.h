/*
 * Describes a sphere, a cylinder and a box, each with a frame, a volume and a bounding radius.
 * Objects come from Create: the derived constructor takes the sizes, then Finish has Place fill
 * the frame. After that only getters are left, so another size or place means another shape.
 */
#pragma once

#include "Math/QORMathPoint.h"
#include "scenegraph/QORVisSceneObject.h"

// The space in which a reflection probe counts. Shapes don't change. Creation answers null for a size that is
// not positive, and turns the up direction until it is perpendicular to the other.
class QOR_EXPORT QORVisProbeShape : public QORVisSceneObject {
 public:
  enum EType : int32_t { eSphere = 0, eCylinder = 1, eBox = 2, eUnknown = 3 };

  virtual EType GetType() const { return eUnknown; }
  // Zero for a class that gives no formula. The three shapes here override this and the bounding
  // radius.
  virtual float ComputeVolume() const { return 0; }
  virtual float ComputeBoundingRadius() const { return 0; }

  const QORMathPoint& GetPosition() const { return _position; }
  const QORMathDirectionf& GetDirection() const { return _direction; }
  const QORMathDirectionf& GetUpDirection() const { return _up; }
  QORMathDirectionf GetRightDirection() const { return QORMathDirectionf(_direction ^ _up); }

 protected:
  QORVisProbeShape() = default;

  // Null for a frame with NaN.
  template <class Shape>
  static Shape* Finish(Shape* shape, const QORMathPoint& position, const QORMathDirectionf& direction,
                       const QORMathDirectionf& up) {
    // The order matters: a failed allocation is not placed, and once Place answers false the shape
    // has already been released.
    return shape && shape->Place(position, direction, up) ? shape : nullptr;
  }

 private:
  bool Place(const QORMathPoint& position, QORMathDirectionf direction, const QORMathDirectionf& up);

  // Place fills the frame, not the constructor, so it means nothing until Finish has returned the
  // shape.
  QORMathPoint _position;
  QORMathDirectionf _direction, _up;
};

class QOR_EXPORT QORVisProbeSphereShape : public QORVisProbeShape {
 public:
  static QORVisProbeSphereShape* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                        const QORMathDirectionf& up, float radius);
  static QORVisProbeSphereShape* Create(const QORMathPoint& position, float radius) {
    // A sphere has the same extent in any frame, so fixed perpendicular axes will do.
    return Create(position, {1, 0, 0}, {0, 0, 1}, radius);
  }

  EType GetType() const override { return eSphere; }
  float ComputeVolume() const override;
  float ComputeBoundingRadius() const override { return _radius; }
  float GetRadius() const { return _radius; }

 private:
  explicit QORVisProbeSphereShape(float radius) : _radius(radius) {}

  // Const, so the check in Create is the only one it needs.
  const float _radius;
};

class QOR_EXPORT QORVisProbeCylinderShape : public QORVisProbeShape {
 public:
  static QORVisProbeCylinderShape* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                          const QORMathDirectionf& up, float length, float radius);
  static QORVisProbeCylinderShape* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                          float length, float radius) {
    // This up direction is only a starting point, which Place turns to fit the direction.
    return Create(position, direction, {0, 0, 1}, length, radius);
  }

  EType GetType() const override { return eCylinder; }
  float ComputeVolume() const override;
  // The distance from the centre of one end to the rim of the other: length 4 and radius 3 give 5.
  float ComputeBoundingRadius() const override { return std::hypot(_length, _radius); }
  float GetLength() const { return _length; }
  float GetRadius() const { return _radius; }

 private:
  QORVisProbeCylinderShape(float length, float radius) : _length(length), _radius(radius) {}

  const float _length, _radius;
};

class QOR_EXPORT QORVisProbeBoxShape : public QORVisProbeShape {
 public:
  static QORVisProbeBoxShape* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                     const QORMathDirectionf& up, const QORMathVectorf& size);

  EType GetType() const override { return eBox; }
  float ComputeVolume() const override { return _size.x * _size.y * _size.z; }
  // The whole diagonal: a size of (2, 3, 6) gives 7, with a volume of 36.
  float ComputeBoundingRadius() const override { return _size.Norm(); }
  const QORMathVectorf& GetSize() const { return _size; }

 private:
  explicit QORVisProbeBoxShape(const QORMathVectorf& size) : _size(size) {}

  const QORMathVectorf _size;
};
