/*
 * Builds the shapes of reflection probes and works out the volumes of the sphere and the cylinder.
 * Each Create checks the sizes before it allocates, then Finish calls Place, which checks and
 * stores the frame. Null comes back if a check or the allocation fails.
 */
#include "scenegraph/QORVisProbeShape.h"

#include <new>

#include "scenegraph/QORVisSpace.h"

static constexpr float Pi = VKL::vTConstants<float>::kPI;

// The direction is a copy, which Orthogonalize can work on while _direction keeps the value given.
// On NaN the shape is released, and the caller must not use it again.
bool QORVisProbeShape::Place(const QORMathPoint& position, QORMathDirectionf direction,
                             const QORMathDirectionf& up) {
  if (HasNaN(position) || HasNaN(direction) || HasNaN(up)) {
    Release();
    return false;
  }
  _position = position;
  _direction = direction;
  QORVisSpace::Orthogonalize(QORVisSpace::fDirection, direction, _up = up);
  return true;
}

QORVisProbeSphereShape* QORVisProbeSphereShape::Create(const QORMathPoint& position,
                                                       const QORMathDirectionf& direction,
                                                       const QORMathDirectionf& up, float radius) {
  if (!IsPositive(radius)) return nullptr;
  return Finish(new (std::nothrow) QORVisProbeSphereShape(radius), position, direction, up);
}

float QORVisProbeSphereShape::ComputeVolume() const {
  // Starting with 4 * Pi keeps this in floating point, as 4 / 3 alone would give 1. A radius of 2
  // gives about 33.5.
  return 4 * Pi / 3 * _radius * _radius * _radius;
}

QORVisProbeCylinderShape* QORVisProbeCylinderShape::Create(const QORMathPoint& position,
                                                           const QORMathDirectionf& direction,
                                                           const QORMathDirectionf& up, float length,
                                                           float radius) {
  if (!IsPositive(length) || !IsPositive(radius)) return nullptr;
  return Finish(new (std::nothrow) QORVisProbeCylinderShape(length, radius), position, direction, up);
}

float QORVisProbeCylinderShape::ComputeVolume() const {
  // Radius 2 and length 10 give about 125.7.
  return Pi * _radius * _radius * _length;
}

QORVisProbeBoxShape* QORVisProbeBoxShape::Create(const QORMathPoint& position,
                                                 const QORMathDirectionf& direction,
                                                 const QORMathDirectionf& up, const QORMathVectorf& size) {
  if (!IsPositive(size.x) || !IsPositive(size.y) || !IsPositive(size.z)) return nullptr;
  return Finish(new (std::nothrow) QORVisProbeBoxShape(size), position, direction, up);
}
