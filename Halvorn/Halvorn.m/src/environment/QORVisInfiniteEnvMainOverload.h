/*
 * Keeps what the user overrides in the environment of a viewer and lays it over the one that is
 * shown. Setters hand a field and its new value to Change, some after bringing the value into
 * range, so that changes take one route. When an environment is generated, Init gets its data
 * first, and the const Overload functions then work on one target each: the ambiance, the post
 * effects or the extended data. The private helpers that share a name are likewise told apart by
 * the target they take. _requested holds what the user switched on, _effective what counts for
 * that environment, and both are indexed by EType.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "ambiance/QORVisColor.h"
#include "environment/QORVisInfiniteEnvGroundOverload.h"
#include "graph/QORSupportTypes.h"

// A declaration is enough for the return type of _GetEnvLightingTransfoMatrix; code that calls it
// needs the full class.
class QOR4x4Matrix;
class QORMathTransformation;

// What the user of a viewer overrides in whichever environment it shows. A domain acts when it and its group
// are activated, and its mode is not 0; at first both groups are off. The settings are the user's
// preferences: read when it is made and written at its end.
class QOR_EXPORT QORVisInfiniteEnvMainOverload : public QORVisInfiniteEnvironmentOverload {
  QORDeclareClass;

  // The values are indices into _requested and _effective, so they must run from 0 without gaps,
  // and the last one, eMotionBlur, sets the size of both arrays. A new domain also needs an entry
  // in the initializer of _requested, where an entry left out starts as false.
  enum EType : int {
    eEnvironment = 0,  // the group of eGlobal to eAO
    eCamera = 1,       // the group of the last two
    eGlobal,
    eBackground,
    eGround,
    eEnvLighting,
    eLightSources,
    eAO,
    eExposure,
    eMotionBlur
  };
  struct Global {
    // Keep is 0 in each mode enum spelled out here, the value at which a domain does not act, so a
    // new mode must take another number.
    enum EMode : int { Keep = 0, Reorient = 1 };
    enum EUpDirection : int { MinusX = 0, PlusX = 1, MinusY = 2, PlusY = 3, MinusZ = 4, PlusZ = 5 };
  };
  // The modes belong to the class of the ground; using enum brings their enumerators into this
  // scope, so that callers write Ground:: before them as for the other domains.
  struct Ground {
    using EMode = QORVisInfiniteEnvGroundOverload::EMode;
    using enum QORVisInfiniteEnvGroundOverload::EMode;
  };
  struct Background {
    enum EMode : int { Keep = 0, Uniform = 1, Sky = 2 };
  };
  struct LightSources {
    enum EMode : int { Keep = 0, Add = 1, Replace = 2 };
  };
  struct EnvLighting {
    enum EMode : int { Keep = 0, Remove = 1, BuiltInMap = 2 };
    enum EMap : int { Neon4 = 0, Neon10 = 1, Neon18 = 2, SkyLine = 3 };
    enum EMainAxis : int { FirstAxis = 0, SecondAxis = 1, ThirdAxis = 2 };
  };
  struct AO {
    enum EMode : int { Keep = 0, Remove = 1, Set = 2 };
  };
  struct Exposure {
    enum EMode : int { Keep = 0, Fixed = 1, Automatic = 2 };
  };
  struct MotionBlur {
    enum EMode : int { Keep = 0, CameraMotion = 1 };
  };

  void Activate(EType type, bool on);
  using QORVisInfiniteEnvironmentOverload::IsActivated;
  // The cast turns a negative type into a huge number, so one comparison rejects values on both
  // sides of the range. The answer is about this type alone: at the start it is true for eGround
  // although its group is off.
  bool IsActivated(EType type) const {
    return static_cast<size_t>(type) < _requested.size() && _requested[type];
  }
  // A domain gets its default values, a group also its modes. Sizes are taken from the support, if any.
  void Reset(EType type, QORSupport* support);

  // Angles are in degrees.
  void SetWorldOrientation(QORVisWorldOrientation orientation) { Change(_orientation, orientation); }
  void SetGlobalMode(Global::EMode mode) { Change(_global.mode, mode); }
  void SetGlobalUpDirection(Global::EUpDirection up) { Change(_global.up, up); }
  Global::EUpDirection GetGlobalUpDirection() const { return _global.up; }
  void SetGlobalRotation(float angle) { Change(_global.rotation, angle); }

  void SetGroundMode(Ground::EMode mode) { Change(_ground.mode, mode); }
  void SetGroundOrigin(const QORMathPoint& origin) { Change(_ground.origin, origin); }
  void SetGroundRadius(float radius) { Change(_ground.radius, radius); }
  // Takes both from the support, once after each reset of the group.
  void UpdateGround(QORSupport& support);

  void SetBackgroundMode(Background::EMode mode) { Change(_background.mode, mode); }
  Background::EMode GetBackgroundMode() const { return _background.mode; }
  void SetBackgroundColor(const QORVisColorf& first, const QORVisColorf& second) {
    Change(_background.colors, {first, second});
  }
  // Index 1 gives the second colour and any other index the first, so no index reads past the
  // array.
  const QORVisColorf& GetBackgroundColor(unsigned index) const { return _background.colors[index == 1]; }

  // Up to two lights that move with the eye.
  void SetLightSourcesMode(LightSources::EMode mode) { Change(_lights.mode, mode); }
  LightSources::EMode GetLightSourcesMode() const { return _lights.mode; }
  // A count of 5 is stored as 2, which keeps it within the array of directions; 0 is accepted.
  void SetLightSourcesNumber(unsigned count) { Change(_lights.count, std::min(count, MaxLights)); }
  void SetLightSourcesIntensity(float intensity) { Change(_lights.intensity, std::max(intensity, 0.f)); }
  // An index of 2 or more leaves the settings as they are.
  void SetLightSourceDirection(unsigned index, const QORMathDirectionf& direction) {
    if (index < MaxLights) Change(_lights.directions[index], direction);
  }
  const QORMathDirectionf& GetLightSourceDirection(unsigned index) const {
    return _lights.directions[index == 1];
  }

  void SetEnvLightingMode(EnvLighting::EMode mode) { Change(_lighting.mode, mode); }
  void SetEnvLightingMap(EnvLighting::EMap map) { Change(_lighting.map, map); }
  void SetEnvLightingMainAxis(EnvLighting::EMainAxis axis) { Change(_lighting.axis, axis); }
  void SetEnvLightingIntensity(float intensity) { Change(_lighting.intensity, std::max(intensity, 0.f)); }
  float GetEnvLightingIntensity() const { return _lighting.intensity; }
  // fmod keeps the sign: 450 is stored as 90 and -450 as -90, so the getter can return negative
  // angles. The global rotation, in contrast, is stored as given.
  void SetEnvLightingRotation(float angle) { Change(_lighting.rotation, std::fmod(angle, 360.f)); }
  float GetEnvLightingRotation() const { return _lighting.rotation; }

  void SetAOdMode(AO::EMode mode) { Change(_occlusion.mode, mode); }
  void SetAORadius(float radius) { Change(_occlusion.radius, radius); }
  void SetAOIntensity(float intensity) { Change(_occlusion.intensity, intensity); }
  float GetAOIntensity() const { return _occlusion.intensity; }

  void SetExposuredMode(Exposure::EMode mode) { Change(_exposure.mode, mode); }
  void SetExposureEV(float value) { Change(_exposure.ev, value); }
  float GetExposureEV() const { return _exposure.ev; }
  void SetExposureEVC(float value) { Change(_exposure.evc, value); }
  void SetExposureEVMin(float value) { Change(_exposure.evMin, value); }
  float GetExposureEVMin() const { return _exposure.evMin; }
  void SetExposureEVMax(float value) { Change(_exposure.evMax, value); }
  float GetExposureEVMax() const { return _exposure.evMax; }

  void SetMotionBlurdMode(MotionBlur::EMode mode) { Change(_motionBlur.mode, mode); }
  void SetMotionBlurStrength(float strength) { Change(_motionBlur.strength, strength); }
  float GetMotionBlurStrength() const { return _motionBlur.strength; }

 protected:
  ~QORVisInfiniteEnvMainOverload() override;

  // Not const, unlike the Overload functions, which can read _effective and _hasAmbiance but not
  // set them; both must be settled before those run.
  void Init(const QORVisAmbiance* ambiance, const QORVisInfiniteEnvironmentExtendedData& data) override;
  void Overload(QORVisAmbiance& ambiance) const override;
  void Overload(QORVisPostEffects& effects) const override;
  void Overload(QORVisInfiniteEnvironmentExtendedData& data) const override;

 private:
  // Create is private, and this lets the stack call it.
  friend class QORVisInfiniteEnvironmentStack;
  using Data = QORVisInfiniteEnvironmentExtendedData;
  // Sizes the array of directions and is the default count. A higher value needs more default
  // directions, and a GetLightSourceDirection that tells more than two apart.
  static constexpr unsigned MaxLights = 2;

  struct GlobalSettings {
    Global::EMode mode = Global::Keep;
    Global::EUpDirection up = Global::PlusZ;
    float rotation = 0;
  };
  struct BackgroundSettings {
    Background::EMode mode = Background::Keep;
    std::array<QORVisColorf, 2> colors{};
  };
  struct LightSettings {
    LightSources::EMode mode = LightSources::Keep;
    unsigned count = MaxLights;
    float intensity = 1;
    std::array<QORMathDirectionf, MaxLights> directions{{{-1, -1, -1}, {1, -1, -1}}};
  };
  struct LightingSettings {
    EnvLighting::EMode mode = EnvLighting::Keep;
    float intensity = 1, rotation = 0;
    EnvLighting::EMainAxis axis = EnvLighting::FirstAxis;
    EnvLighting::EMap map = EnvLighting::Neon18;
  };
  struct OcclusionSettings {
    AO::EMode mode = AO::Keep;
    float radius = 1, intensity = 1;
  };
  struct ExposureSettings {
    Exposure::EMode mode = Exposure::Keep;
    float ev = 0, evc = 0, evMin = -10, evMax = 20;
  };
  struct MotionBlurSettings {
    MotionBlur::EMode mode = MotionBlur::Keep;
    float strength = 1;
  };

  static QORVisInfiniteEnvMainOverload* Create() { return new QORVisInfiniteEnvMainOverload; }
  // The default values of the fields are in place before this body runs, so what the preferences
  // hold comes on top of them.
  QORVisInfiniteEnvMainOverload() { _ReadPreferences(); }

  // Declared without its body, so it can be used only in a source that also has the definition.
  template <class Visitor>
  void ForEachPreference(Visitor visit);
  void _ReadPreferences();
  void _WritePreferences();
  void ResetDomain(EType type, QORSupport* support);
  void _ComputeGroundFromSupport(QORSupport& support);
  QOR4x4Matrix _GetEnvLightingTransfoMatrix() const;

  void OverloadLights(QORVisAmbiance& ambiance) const;
  void OverloadLighting(QORVisAmbiance& ambiance) const;
  void OverloadBackground(Data& data) const;
  void OverloadLights(Data& data) const;
  void OverloadOcclusion(Data& data) const;
  void OverloadOrientation(Data& data) const;
  void OverloadLighting(Data& data) const;
  void OverloadCamera(Data& data) const;

  // In the order of EType: the two groups are off and the eight domains on, so switching on a
  // group is enough for those of its domains whose mode is not 0.
  std::array<bool, eMotionBlur + 1> _requested{false, false, true, true, true, true, true, true, true, true};
  std::array<bool, eMotionBlur + 1> _effective{};  // for the environment that is being generated
  bool _hasAmbiance = false;

  QORVisWorldOrientation _orientation = QORVisZUp;
  GlobalSettings _global;
  QORVisInfiniteEnvGroundOverload::Placement _ground;
  // Starts as true, so the ground is due for an update even before the first reset.
  bool _groundNeedsUpdate = true;
  BackgroundSettings _background;
  LightSettings _lights;
  LightingSettings _lighting;
  OcclusionSettings _occlusion;
  ExposureSettings _exposure;
  MotionBlurSettings _motionBlur;
};
