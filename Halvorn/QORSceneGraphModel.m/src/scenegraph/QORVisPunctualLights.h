/*
 * Gives a scene its point, directional, spot and profiled lights, each a QORVisLight that tells
 * its type and the parts of a space it needs. Code that holds only a QORVisLight asks through
 * these virtual methods, and copies through Clone without knowing the class. The constructors are
 * private, so that lights come from Create or Clone. Point and directional lights add no fields; a
 * spot light adds its angles and a profiled light its texture.
 */
#pragma once

#include "scenegraph/QORVisLight.h"
#include "textures/IVisTexturePtr.h"

// The lights without extent.

class QOR_EXPORT QORVisPointLight : public QORVisLight {
 public:
  static QORVisPointLight* Create(const QORMathPoint& position, float strength, const QORVisColorf& color);
  EType GetType() const override { return ePoint; }
  QORVisLight* Clone() const override;
  // A point light shines alike to all sides, so a direction would mean nothing to it.
  QORVisSpace::FComponents GetRequiredSpace() const override { return QORVisSpace::fPosition; }
  EStrengthUnit GetStrengthUnit() const override { return ePower; }

 private:
  QORVisPointLight() = default;
  // Private, for Clone alone: a copy made elsewhere could land on the stack, where the last
  // Release would delete it wrongly.
  QORVisPointLight(const QORVisPointLight&) = default;
};

// From infinitely far away.
class QOR_EXPORT QORVisDirectionalLight : public QORVisLight {
 public:
  static QORVisDirectionalLight* Create(const QORMathDirectionf& direction, float strength,
                                        const QORVisColorf& color);
  EType GetType() const override { return eDirectional; }
  QORVisLight* Clone() const override;
  // Without a position there is no distance to fade over, which is why the strength is an
  // illuminance and not a power.
  QORVisSpace::FComponents GetRequiredSpace() const override { return QORVisSpace::fDirection; }
  EStrengthUnit GetStrengthUnit() const override { return eIlluminance; }

 private:
  QORVisDirectionalLight() = default;
  QORVisDirectionalLight(const QORVisDirectionalLight&) = default;
};

// Fades from the inner to the outer cone. Angles are in degrees, from 0 to 180.
class QOR_EXPORT QORVisSpotLight : public QORVisLight {
 public:
  static QORVisSpotLight* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                 float innerAngle, float outerAngle, float strength,
                                 const QORVisColorf& color);
  EType GetType() const override { return eSpot; }
  QORVisLight* Clone() const override;
  QORVisSpace::FComponents GetRequiredSpace() const override {
    // The flags are joined: the cone needs a tip and an axis, but no up, since it is round about
    // the axis.
    return QORVisSpace::fPosition | QORVisSpace::fDirection;
  }
  EStrengthUnit GetStrengthUnit() const override { return ePower; }

  float GetInnerAngle() const { return _innerAngle; }
  float GetOuterAngle() const { return _outerAngle; }
  // In the other order than at creation.
  bool SetAngles(float outerAngle, float innerAngle);

 private:
  QORVisSpotLight(float innerAngle, float outerAngle) : _innerAngle(innerAngle), _outerAngle(outerAngle) {}
  QORVisSpotLight(const QORVisSpotLight&) = default;

  // Once set through SetAngles they keep 0 <= inner <= outer <= 180.
  float _innerAngle, _outerAngle;
};

// A 2D texture gives the intensity in every direction.
class QOR_EXPORT QORVisProfiledLight : public QORVisLight {
 public:
  static QORVisProfiledLight* Create(const QORMathPoint& position, const QORMathDirectionf& direction,
                                     const QORMathDirectionf& up, const IVisTexturePtr& profile,
                                     float strength, const QORVisColorf& color);
  EType GetType() const override { return eProfiled; }
  QORVisLight* Clone() const override;
  // The up direction counts here as well, since a profile need not be round about its axis.
  QORVisSpace::FComponents GetRequiredSpace() const override { return QORVisSpace::fAll; }

  // A reference to the field itself: it shows a later profile after SetSphericalIntensity, so copy
  // the pointer to keep the present one.
  const IVisTexturePtr& GetSphericalIntensity() const { return _profile; }
  bool SetSphericalIntensity(const IVisTexturePtr& profile);

 private:
  explicit QORVisProfiledLight(const IVisTexturePtr& profile) : _profile(profile) {}
  QORVisProfiledLight(const QORVisProfiledLight&) = default;

  IVisTexturePtr _profile;
};
