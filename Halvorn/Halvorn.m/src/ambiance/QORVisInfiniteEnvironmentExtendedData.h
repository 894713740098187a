#pragma once

#include <memory>
#include <vector>

#include "Math/QORMathTransformation.h"
#include "ambiance/QORVisBackgroundEnvData.h"
#include "ambiance/QORVisColorModifier.h"
#include "ambiance/QORVisEnvDomains.h"
#include "ambiance/QORVisLightEnvData.h"
#include "ambiance/QORVisPlaneEnvData.h"
#include "base/QORVizBaseIUnknown.h"

enum QORProjectionType : int;

// All that an environment describes, and which of a support's own settings it replaces. Overloads change a
// copy of it. It owns what is added to it; what it hands out by index is null beyond the end.
class QOR_EXPORT QORVisInfiniteEnvironmentExtendedData : public QORVizBaseIUnknown {
  QORDeclareClass;

  enum BackgroundMode : int { SupportsBackground = 0, BlendedBackgrounds = 1, MainColor = 2 };
  // The host gives the values their meaning.
  enum EReferentialSystemType : int { DefaultReferential = 0 };
  template <class T>
  using List = std::vector<std::unique_ptr<T>>;

  // Each with a reference for the caller. A clone has neither the transformation nor the colour modifiers.
  static QORVisInfiniteEnvironmentExtendedData* Create();
  QORVisInfiniteEnvironmentExtendedData* Clone() const;

  // "Custom" once it has been modified, unless the raw one is asked for.
  const QORString& GetID(int raw) const;
  void SetID(const QORString& id) { _values.id = id; }
  const QORString& GetName() const { return _values.name; }
  void SetName(const QORString& name) { _values.name = name; }
  int GetVersion() const { return _values.version; }
  void SetVersion(int version) { _values.version = version; }
  void SetModify() { _values.modified = true; }
  void ResetModify() { _values.modified = false; }

  float GetUnitRatio() const { return _values.unitRatio; }
  void SetUnitRatio(float ratio) { _values.unitRatio = ratio; }
  EReferentialSystemType GetReferentialSystem() const { return _values.referential; }
  void SetReferentialSystem(EReferentialSystemType type) { _values.referential = type; }
  void GetGlobalTransfo(QORMathTransformation& transformation) const { transformation = _transformation; }
  void SetGlobalTransfo(const QORMathTransformation& transformation) { _transformation = transformation; }

  // What it takes over from the support. With the lights go the shadows and the support's material.
  int GetOverloadBg() const { return _values.backgroundMode; }
  void SetOverloadBg(int mode) { _values.backgroundMode = mode & 3; }
  const QORVisColor& GetOverloadBgColor() const { return _values.mainColor; }
  void SetOverloadBgColor(const QORVisColor& color) { _values.mainColor = color; }
  void ForceDefaultBackground() { _values.forcesDefaultBackground = true; }
  unsigned IsDefaultBgActivated() const;
  int GetOverloadLights() const { return _values.overloadsLights; }
  void SetOverloadLights(int on) { _values.overloadsLights = on; }
  int GetOverloadProjection() const { return _values.overloadsProjection; }
  void GetProjectionData(QORProjectionType& type) const { type = _values.projection; }
  void SetOverloadProjection(int on, QORProjectionType type) {
    _values.overloadsProjection = on, _values.projection = type;
  }
  int GetOverloadGravity() const { return _values.overloadsGravity; }
  void GetGravityData(unsigned& gravity) const { gravity = _values.gravity; }
  void SetOverloadGravity(int on, int gravity) {
    _values.overloadsGravity = on, _values.gravity = gravity & 1;
  }

  // Those behind the scene come first. The adders answer the last index, wherever the new one went.
  const List<QORVisBackgroundEnvExtendedData>& Backgrounds() const { return _backgrounds; }
  QORVisBackgroundEnvExtendedData* Background(unsigned index) const { return At(_backgrounds, index); }
  int AddBackground(QORVisBackgroundEnvExtendedData* background);
  void RemoveBackground(unsigned index);
  void EmptyBackgrounds() { _backgrounds.clear(); }
  void EmptyBackgrounds(QORVisBackgroundEnvData::QORVisBackgroundPosition position);
  // Only two on the same side of the scene.
  void SwapBackgrounds(unsigned first, unsigned second);

  unsigned BgColorModifierNum() const { return static_cast<unsigned>(_modifiers.size()); }
  QORVisColorModifier* BgColorModifier(unsigned index) const { return At(_modifiers, index); }
  void AddBgColorModifier(QORVisColorModifier* modifier);

  const List<QORVisLightEnvExtendedData>& Lights() const { return _lights; }
  QORVisLightEnvExtendedData* Light(unsigned index) const { return At(_lights, index); }
  int AddLight(QORVisLightEnvExtendedData* light);
  void RemoveLight(unsigned index);
  void EmptyLights() { _lights.clear(); }

  // Plane 0 is the ground; the other is off at first.
  QORVisPlaneEnvExtendedData& Plane(unsigned index) { return _values.planes[index != 0]; }
  const QORVisPlaneEnvExtendedData& Plane(unsigned index) const { return _values.planes[index != 0]; }
  // How much larger than its radius the ground is drawn; a dome has a say in that.
  float GetGroundScale() const;
  QORVisGlobalLightingEnvExtendedData& GlobalLighting() { return _values.lighting; }
  const QORVisGlobalLightingEnvExtendedData& GlobalLighting() const { return _values.lighting; }
  QORVisEffectsEnvExtendedData& Effects() { return _values.effects; }
  const QORVisEffectsEnvExtendedData& Effects() const { return _values.effects; }
  QORVisColorProcessingEnvExtendedData& ColorProcessing() { return _values.colors; }
  const QORVisColorProcessingEnvExtendedData& ColorProcessing() const { return _values.colors; }
  QORVisMediaEnvExtendedData& Media() { return _values.media; }
  const QORVisMediaEnvExtendedData& Media() const { return _values.media; }

  // With `resolve`, the automatic mode becomes the one that the blocks need.
  QORVisHDRData::EMode GetHDRMode(bool resolve) const;
  void SetHDRMode(QORVisHDRData::EMode mode) { _values.hdrMode = mode; }
  bool IsRefractionEnabled() const { return _values.refraction; }
  void SetRefractionMode(bool on) { _values.refraction = on; }

 private:
  // What a clone takes by assignment.
  struct Values {
    int version = -1;
    QORString id, name;
    bool modified = false;
    float unitRatio = 1;
    EReferentialSystemType referential = DefaultReferential;
    int backgroundMode = BlendedBackgrounds;
    QORVisColor mainColor{255, 255, 255, 255};
    bool forcesDefaultBackground = false;
    bool overloadsLights = true, overloadsProjection = false, overloadsGravity = false;
    QORProjectionType projection{};
    bool gravity = false;
    bool refraction = false;
    QORVisHDRData::EMode hdrMode = QORVisHDRData::Automatic;
    QORVisPlaneEnvExtendedData planes[2];
    QORVisGlobalLightingEnvExtendedData lighting;
    QORVisEffectsEnvExtendedData effects;
    QORVisColorProcessingEnvExtendedData colors;
    QORVisMediaEnvExtendedData media;
  };

  QORVisInfiniteEnvironmentExtendedData();
  ~QORVisInfiniteEnvironmentExtendedData() override;

  template <class T>
  static T* At(const List<T>& all, unsigned index) {
    return index < all.size() ? all[index].get() : nullptr;
  }

  Values _values;
  QORMathTransformation _transformation;
  List<QORVisColorModifier> _modifiers;
  List<QORVisBackgroundEnvExtendedData> _backgrounds;
  List<QORVisLightEnvExtendedData> _lights;
};
