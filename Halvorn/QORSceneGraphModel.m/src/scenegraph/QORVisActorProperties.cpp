/*
 * Changes how an actor is rendered: flags for shadows and reflections, a mask of light channels,
 * and an optional material held inside the object. Both ways to change the channels end in
 * SetLightChannels, so its rules hold for each. Nothing here tells the actor or a callback of a
 * change.
 */
#include "scenegraph/QORVisActorProperties.h"

#include "System/QORUnicodeString.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVisTextureCoordinateSet.h"

void QORVisActorProperties::SetShadowMode(bool casts, bool receives) {
  SetFlag(ShadowCaster, casts);
  SetFlag(ShadowReceiver, receives);
}

void QORVisActorProperties::SetReflectionMode(bool casts, bool receives) {
  SetFlag(ReflectionCaster, casts);
  SetFlag(ReflectionReceiver, receives);
}

void QORVisActorProperties::SetLightChannels(unsigned mask) {
  mask = (mask & kAllLightChannels) | kLegacyLightChannel;
  // A full mask widens to 32 bits, and clearing one bit narrows it again: all on without channel 3
  // is 0xFFFFFFF7, which is stored as 0xF7.
  _lightChannels = mask == kAllLightChannels ? kInternalAllLightChannels : mask;
}

bool QORVisActorProperties::SwitchLightChannel(unsigned channel, bool on) {
  if (channel == 0 || channel >= kLightChannelsCount) return false;
  SetLightChannels(on ? _lightChannels | 1u << channel : _lightChannels & ~(1u << channel));
  return true;
}

// The pointer leads into the optional, so it dangles after RemoveMaterialOverride.
QORMaterialApplication* QORVisActorProperties::CreateOrGetMaterialOverride() {
  constexpr int ForcedInheritance = 2;
  if (_material) return &*_material;
  QORMaterialApplication* const material = &_material.emplace();
  QORMaterialApplicationOperations::SetInheritance(material, ForcedInheritance,
                                                   VisMaterialApplication::NoLayer);
  QORMaterialApplicationOperations::SetExplicitMapping(material, VisMaterialEnum::eUVSlot_Default,
                                                       QORVisTextureCoordinateSet::s_DefaultTCSet, nullptr);
  return material;
}

bool QORVisActorProperties::RemoveMaterialOverride() {
  const bool hadOne = _material.has_value();
  _material.reset();
  return hadOne;
}
