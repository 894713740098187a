/*
 * Makes and copies the lights that have a surface. Each Create builds the object with its sizes,
 * then hands it to Finish with a frame holding just the parts that the shape has. Finish starts
 * the light, and answers null if the allocation failed or the strength is refused.
 */
#include "scenegraph/QORVisAreaLight.h"

#include <new>

QORVisSphereLight* QORVisSphereLight::Create(const QORMathPoint& position, float radius, float strength,
                                             const QORVisColorf& color) {
  // The frame gets a position alone, so both directions keep their default, s_ErrorDir.
  return Finish(new (std::nothrow) QORVisSphereLight(radius), {position}, strength, color);
}

QORVisLight* QORVisSphereLight::Clone() const {
  // The copy constructor is private, so a copy is made through here. Null if there is no memory.
  return new (std::nothrow) QORVisSphereLight(*this);
}

QORVisDiskLight* QORVisDiskLight::Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                         float radius, float strength, const QORVisColorf& color) {
  return Finish(new (std::nothrow) QORVisDiskLight(radius), {position, direction}, strength, color);
}

QORVisLight* QORVisDiskLight::Clone() const {
  return new (std::nothrow) QORVisDiskLight(*this);
}

QORVisTubeLight* QORVisTubeLight::Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                         const QORMathDirectionf& up, float radius, float length,
                                         float strength, const QORVisColorf& color) {
  return Finish(new (std::nothrow) QORVisTubeLight(radius, length), {position, direction, up}, strength,
                color);
}

QORVisLight* QORVisTubeLight::Clone() const {
  return new (std::nothrow) QORVisTubeLight(*this);
}

QORVisRectangleLight* QORVisRectangleLight::Create(const QORMathPoint& position,
                                                   const QORMathDirectionf& direction,
                                                   const QORMathDirectionf& up, float rightSize, float upSize,
                                                   float strength, const QORVisColorf& color) {
  // The right size comes before the up size, here and in the constructor. Both are floats, so a
  // swap would compile.
  return Finish(new (std::nothrow) QORVisRectangleLight(rightSize, upSize), {position, direction, up},
                strength, color);
}

QORVisLight* QORVisRectangleLight::Clone() const {
  return new (std::nothrow) QORVisRectangleLight(*this);
}
