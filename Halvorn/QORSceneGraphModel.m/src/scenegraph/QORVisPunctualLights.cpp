/*
 * Builds, copies and changes the four lights without extent. Each Create hands a new light to
 * Finish, along with the parts of its space that the kind uses, its strength and its color. Clone
 * uses the private copy constructor instead. The setters check their input first, then store it
 * and fire eDistributionChanged, so that a refused value changes nothing and tells nobody.
 */
#include "scenegraph/QORVisPunctualLights.h"

#include <new>

#include "textures/IVisTexture.h"

// The null test comes first, since GetType is called through the pointer.
static bool IsProfile(const IVisTexturePtr& texture) {
  return texture && texture->GetType() == IVisTextureType::eTexture2D;
}

QORVisPointLight* QORVisPointLight::Create(const QORMathPoint& position, float strength,
                                           const QORVisColorf& color) {
  return Finish(new (std::nothrow) QORVisPointLight, {position}, strength, color);
}

QORVisLight* QORVisPointLight::Clone() const {
  return new (std::nothrow) QORVisPointLight(*this);
}

QORVisDirectionalLight* QORVisDirectionalLight::Create(const QORMathDirectionf& direction, float strength,
                                                       const QORVisColorf& color) {
  // The direction is named because the position comes first in these braces: a bare {direction}
  // would stand in its place.
  return Finish(new (std::nothrow) QORVisDirectionalLight, {.direction = direction}, strength, color);
}

QORVisLight* QORVisDirectionalLight::Clone() const {
  return new (std::nothrow) QORVisDirectionalLight(*this);
}

QORVisSpotLight* QORVisSpotLight::Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                         float innerAngle, float outerAngle, float strength,
                                         const QORVisColorf& color) {
  return Finish(new (std::nothrow) QORVisSpotLight(innerAngle, outerAngle), {position, direction}, strength,
                color);
}

QORVisLight* QORVisSpotLight::Clone() const {
  return new (std::nothrow) QORVisSpotLight(*this);
}

bool QORVisSpotLight::SetAngles(float outerAngle, float innerAngle) {
  // Written as a negated chain so that NaN is refused too. SetAngles(45, 30) passes, SetAngles(30,
  // 45) fails since the inner cone would be the wider, and equal angles pass.
  if (!(0 <= innerAngle && innerAngle <= outerAngle && outerAngle <= 180)) return false;
  _innerAngle = innerAngle;
  _outerAngle = outerAngle;
  Fire(eDistributionChanged);
  return true;
}

QORVisProfiledLight* QORVisProfiledLight::Create(const QORMathPoint& position,
                                                 const QORMathDirectionf& direction,
                                                 const QORMathDirectionf& up, const IVisTexturePtr& profile,
                                                 float strength, const QORVisColorf& color) {
  if (!IsProfile(profile)) return nullptr;
  return Finish(new (std::nothrow) QORVisProfiledLight(profile), {position, direction, up}, strength, color);
}

QORVisLight* QORVisProfiledLight::Clone() const {
  return new (std::nothrow) QORVisProfiledLight(*this);
}

bool QORVisProfiledLight::SetSphericalIntensity(const IVisTexturePtr& profile) {
  if (!IsProfile(profile)) return false;
  _profile = profile;
  // Fired after the change, so that listeners already read the new profile.
  Fire(eDistributionChanged);
  return true;
}
