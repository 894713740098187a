// The qualities of a support, one for each render mode.

#include <algorithm>

#include "System/QORCheck.h"
#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

bool HasEntry(VisQuality::RenderMode mode) {
  return mode >= VisQuality::Static && mode <= VisQuality::GIBatch;
}

size_t IndexOf(VisQuality::RenderMode mode) {
  if (mode == VisQuality::GIVirtualReality) mode = VisQuality::GIStatic;
  return HasEntry(mode) ? mode - VisQuality::Static : 0;
}

}  // namespace

l_QORSupport::QualityEntry& l_QORSupport::GetQualityEntry(VisQuality::RenderMode mode) {
  return _qualities[IndexOf(mode)];
}

const l_QORSupport::QualityEntry& l_QORSupport::GetQualityEntry(VisQuality::RenderMode mode) const {
  return _qualities[IndexOf(mode)];
}

void l_QORSupport::_InitQualityInfo() {
  VisQualityData still;
  still.AllowOutline = true;
  still.AllowGroundShadow = still.AllowInterObjShadow = still.UseBoundingBox = true;
  still.MaxShadowMapSize = 8192;
  still.GroundReflMode = VisQuality::Mirror;
  still.AllowSSAO = true;
  still.SSAOMaxSampling = 64;
  still.SSAOMaxBlurLevel = 10;
  still.AllowDoF = still.AllowBloom = true;
  still.MaxBloomQuality = 10;

  VisQualityData moving = still;
  moving.CullMinPixelSize = 3;
  moving.LODQuality = 3;
  moving.AllowInterObjShadow = false;
  moving.SSAOMaxSampling = 16;
  moving.SSAOMaxBlurLevel = 5;

  GetQualityEntry(VisQuality::VirtualReality) = {VisQuality::Init, still};
  GetQualityEntry(VisQuality::Dynamic) = {VisQuality::Init, moving};
  still.AntiAliasing.AAFactor = 0;
  GetQualityEntry(VisQuality::Static) = {VisQuality::Init, still};
}

const VisQualityData& l_QORSupport::GetCurrentQuality(bool isStatic) const {
  if (IsRayTracingActivated())
    return GetQualityEntry(isStatic ? VisQuality::GIStatic : VisQuality::GIDynamic).quality;
  return GetQualityEntry(isStatic ? VisQuality::Static : VisQuality::Dynamic).quality;
}

VisQuality::PresetID l_QORSupport::GetCurrentQuality(VisQuality::RenderMode mode,
                                                     VisQualityData& quality) const {
  const QualityEntry& entry = GetQualityEntry(mode);
  quality = entry.quality;
  return entry.preset;
}

void l_QORSupport::SetCurrentQuality(VisQuality::RenderMode mode, VisQuality::PresetID preset,
                                     const VisQualityData& quality) {
  if (!HasEntry(mode)) return;
  GetQualityEntry(mode) = {preset, quality};
  // The moving view has no shadows that the still one lacks.
  const VisQualityData& still = GetQualityEntry(VisQuality::Static).quality;
  VisQualityData& moving = GetQualityEntry(VisQuality::Dynamic).quality;
  moving.AllowGroundShadow &= still.AllowGroundShadow;
  moving.AllowInterObjShadow &= still.AllowInterObjShadow;
  Propagate(&l_QORSupport::SetCurrentQuality, mode, preset, quality);
}

void l_QORSupport::ModifyQuality(VisQuality::RenderMode mode, const VisQualityData& quality) {
  const QualityEntry& entry = GetQualityEntry(mode);
  if (quality == entry.quality) return;
  const bool cameFromPreset = entry.preset != VisQuality::Init && entry.preset != VisQuality::Invalid;
  SetCurrentQuality(mode, cameFromPreset ? VisQuality::Modified : entry.preset, quality);
}

// The moving view.

void l_QORSupport::SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& quality) {
  _dynamicQuality = quality;
  _usesDefaultDynamicQuality = false;
  ModifyDynamicQuality(quality);
  Propagate(&l_QORSupport::SetDynamicRenderingQuality, quality);
}

const QORVisDynamicRenderingQualityData& l_QORSupport::GetDynamicRenderingQuality() const {
  return _usesDefaultDynamicQuality ? QORVisRenderingQualityManager::GetDefaultDynamicQuality(1)
                                    : _dynamicQuality;
}

void l_QORSupport::ModifyDynamicQuality(const QORVisDynamicRenderingQualityData& limits) {
  const VisQualityData& still = GetCurrentQuality(true);
  VisQualityData moving = GetCurrentQuality(false);

  VisAntialiasingInfo& smoothing = moving.AntiAliasing;
  const QORVisAAQualityData& allowed = limits.antiAliasing;
  smoothing.AAFactor = allowed.off ? 1 : std::min<uint32_t>(still.AntiAliasing.AAFactor, allowed.factor);
  if (allowed.offOnSSAO) smoothing.UseAAOnSSAO = 0;
  smoothing.PostProcessAA = allowed.fxaa ? VisAntialiasingInfo::FXAA : VisAntialiasingInfo::NoPostProcess;
  smoothing.FXAAQuality = allowed.fxaaQuality;
  smoothing.SuperSamplingAA = allowed.superSampling;

  if (limits.outlineOff) moving.AllowOutline = false;
  if (limits.shadow.offOnGround) moving.AllowGroundShadow = false;
  if (limits.shadow.offBetweenObjects) moving.AllowInterObjShadow = false;
  moving.MaxShadowMapSize = std::min<uint32_t>(still.MaxShadowMapSize, limits.shadow.maximumMapSize);
  if (limits.mirror.off) moving.GroundReflMode = VisQuality::NoReflection;
  if (limits.depthOfFieldOff) moving.AllowDoF = false;

  if (const QORVisAOQualityData& occlusion = limits.ambientOcclusion; occlusion.off) {
    moving.AllowSSAO = false;
  } else {
    moving.SSAOMaxSampling = std::min(still.SSAOMaxSampling, 8u << occlusion.sampling);
    moving.SSAOMaxBlurLevel = std::min<uint32_t>(still.SSAOMaxBlurLevel, occlusion.blurLevel);
  }
  if (limits.bloom.off)
    moving.AllowBloom = false;
  else
    moving.MaxBloomQuality = limits.bloom.quality;
  ModifyQuality(VisQuality::Dynamic, moving);
}

// Anti-aliasing.

void l_QORSupport::SetAntiAliasingInfo(const VisAntialiasingInfo& info) {
  QualityEntry entry = GetQualityEntry(VisQuality::Static);
  entry.quality.AntiAliasing = info;
  SetCurrentQuality(VisQuality::Static, entry.preset, entry.quality);
}

void l_QORSupport::SetAAFactor(unsigned factor) {
  if (factor == GetAAFactor()) return;
  unsigned char allowed = 1;
  QORVisGraphicsOptimizerSettings::IsAAAllowed(allowed);
  if (allowed) SetUpdateSpritesMapsFlag(1);
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  info.AAFactor = allowed ? factor : 0;
  SetAntiAliasingInfo(info);
  _support.SetUpdatePassAlgoFlag(1);
}

unsigned l_QORSupport::IsAAEnabledOnSSAO() const {
  return GetCurrentQuality(true).AntiAliasing.UseAAOnSSAO == 1 && IsAAEnable();
}

void l_QORSupport::SetAAOnSSAO(unsigned iActivateAA) {
  QORCheckTrue(iActivateAA < 2);
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  if (info.UseAAOnSSAO == (iActivateAA != 0)) return;
  info.UseAAOnSSAO = iActivateAA != 0;
  SetAntiAliasingInfo(info);
  _support.InvalidInfiniteEnv(1);
  _support.InvalidatePicture();
}
