#pragma once

#include <optional>

#include "Math/QORMathBox.h"
#include "System/QORHandler.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialIBLParameters.h"

// How an actor is rendered. A value: copies have their own material override, and share the parameters of
// image-based lighting.
class QOR_EXPORT QORVisActorProperties {
 public:
  // Only the order counts: the mode of an actor is not below that of its parent.
  enum EGeometryMode : int32_t { eDefaultGeometryMode = 2 };

  static constexpr unsigned kLightChannelsCount = 8, kAllLightChannels = 0xFF, kLegacyLightChannel = 1;
  static constexpr unsigned kInternalAllLightChannels = 0xFFFFFFFF;

  bool IsVisible() const { return _flags & Visible; }
  void SetVisible(bool visible) { SetFlag(Visible, visible); }
  EGeometryMode GetGeometryMode() const { return _geometryMode; }
  void SetGeometryMode(EGeometryMode mode) { _geometryMode = mode; }
  // Around the rep, in its frame. The actor sets it.
  const QORMathOBB& GetOrientedBox() const { return _box; }

  void SetShadowMode(bool casts, bool receives);
  bool IsShadowCaster() const { return _flags & ShadowCaster; }
  bool IsShadowReceiver() const { return _flags & ShadowReceiver; }
  void SetReflectionMode(bool casts, bool receives);
  bool IsReflectionCaster() const { return _flags & ReflectionCaster; }
  bool IsReflectionReceiver() const { return _flags & ReflectionReceiver; }

  // A bit for each channel of lights. Channel 0 is always on; with all 8, those beyond are on too.
  unsigned GetLightChannels() const { return _lightChannels; }
  void SetLightChannels(unsigned mask);
  bool ActivateOnLightChannel(unsigned channel) { return SwitchLightChannel(channel, true); }
  bool DeactivateOnLightChannel(unsigned channel) { return SwitchLightChannel(channel, false); }
  void DeactivateOnAllLightChannels() { SetLightChannels(0); }

  QORMaterialIBLParameters* GetIBLParameters() const { return _ibl; }
  void SetIBLParameters(QORMaterialIBLParameters* parameters) { _ibl = parameters; }

  // In place of the materials below the actor. Null for none.
  const QORMaterialApplication* GetMaterialOverride() const { return _material ? &*_material : nullptr; }
  QORMaterialApplication* CreateOrGetMaterialOverride();
  bool RemoveMaterialOverride();

 private:
  friend class QORVisActor;

  // Those of the lighting have the same places in what a render is told.
  enum Flag : uint32_t {
    Visible = 0x1,
    ShadowCaster = 0x4,
    ShadowReceiver = 0x8,
    ReflectionCaster = 0x10,
    ReflectionReceiver = 0x20,
    Lighting = ShadowCaster | ShadowReceiver | ReflectionCaster | ReflectionReceiver
  };

  void SetFlag(Flag flag, bool on) { _flags = on ? _flags | flag : _flags & ~flag; }
  bool SwitchLightChannel(unsigned channel, bool on);

  std::optional<QORMaterialApplication> _material;
  QORHandler<QORMaterialIBLParameters> _ibl;
  QORMathOBB _box;
  EGeometryMode _geometryMode = eDefaultGeometryMode;
  uint32_t _flags = Visible | Lighting;
  uint32_t _lightChannels = kInternalAllLightChannels;
};
