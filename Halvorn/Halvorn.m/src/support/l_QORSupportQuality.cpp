// The qualities of a support, one for each render mode.

#include <algorithm>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "quality/VisQualityTools.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

// Relies on the enum order: the modes from Static to GIBatch must stay contiguous, since IndexOf
// turns them into positions in the entries by subtraction.
bool HasEntry(VisQuality::RenderMode mode) {
  return mode >= VisQuality::Static && mode <= VisQuality::GIBatch;
}

// A mode outside the range gets index 0, which is the entry of Static. Reading through it is
// harmless, but a writer must test HasEntry first, as SetCurrentQuality does, or it would
// overwrite the still view.
size_t IndexOf(VisQuality::RenderMode mode) {
  return HasEntry(mode) ? mode - VisQuality::Static : 0;
}

// Only the still and the moving traced views form the GI pair. Other traced modes, such as
// GIBatch, go with the ordinary link flag and don't refresh the ray tracing properties.
bool IsLinkedWithGI(VisQuality::RenderMode mode) {
  return mode == VisQuality::GIStatic || mode == VisQuality::GIDynamic;
}

// Turns the strategy into the factor stored in the occlusion info: 1.6 for Fast, 1.25 for Optimal
// and 1 for any other strategy.
float GetOcclusionFactor(VisQualityData::Strategy strategy) {
  return strategy == VisQualityData::Strategy::Fast      ? 1.6f
         : strategy == VisQualityData::Strategy::Optimal ? 1.25f
                                                         : 1;
}

// The moving view shares some parameters with the still one, and has no shadows that it lacks.
void Follow(const VisQualityData& still, VisQualityData& moving) {
  // Built once, at the first call, and never destroyed, so it stays usable during shutdown. A
  // parameter is shared when the tools of the moving view have it disabled; if there are no such
  // tools at that first call, the list stays empty for the whole run.
  static const QORListValQORUnicodeString& shared = *[] {
    auto* const names = new QORListValQORUnicodeString;
    VisQualityTools* const tools = VisQualityTools::GetTools(VisQualityTools::DynamicTools);
    for (const QORUnicodeString& name : VisQualityTools::GetParameterList()) {
      if (tools && tools->IsParamDisabled(name)) names->Append(name);
    }
    return names;
  }();
  for (const QORUnicodeString& name : shared) moving.CopyValue(name, still);
  moving.DownsamplingFactor = still.DownsamplingFactor;
  // The flags can only be taken away here: a moving view without ground shadows stays without them
  // even when the still view has them.
  moving.AllowGroundShadow &= still.AllowGroundShadow;
  moving.AllowInterObjShadow &= still.AllowInterObjShadow;
}

// Whose quality is the current one: the values of one mode mustn't get into another.
VisQuality::RenderMode GetCurrentMode(const l_QORSupport& support, bool isStatic) {
  // Ray tracing picks the GI pair only outside VR. In VR the plain modes are returned, and
  // GetEntryInForce then turns them into the VirtualReality entry.
  if (support.IsRayTracingActivated() && !support.IsRenderModeVR())
    return isStatic ? VisQuality::GIStatic : VisQuality::GIDynamic;
  return isStatic ? VisQuality::Static : VisQuality::Dynamic;
}

}  // namespace

l_QORSupport::QualityEntry& l_QORSupport::GetQualityEntry(VisQuality::RenderMode mode) {
  return _quality.entries[IndexOf(mode)];
}

const l_QORSupport::QualityEntry& l_QORSupport::GetQualityEntry(VisQuality::RenderMode mode) const {
  return _quality.entries[IndexOf(mode)];
}

// Readers come through here, so that they see the entry that counts now and not the one they
// named. GIVirtualReality has its values in the GIStatic entry, whatever the VR flag says; for
// other modes the VR flag wins over the mode asked for.
const l_QORSupport::QualityEntry& l_QORSupport::GetEntryInForce(VisQuality::RenderMode mode) const {
  if (mode == VisQuality::GIVirtualReality) return GetQualityEntry(VisQuality::GIStatic);
  return GetQualityEntry(_renderModeVR ? VisQuality::VirtualReality : mode);
}

// Fills the starting values of the VR, moving and still entries, and marks them as Init, which
// SetCurrentQuality and ModifyQuality treat as no preset chosen. Custom values in the entries
// aren't touched.
void l_QORSupport::_InitQualityInfo() {
  VisQualityData still;
  still.AllowOutline = true;
  still.AllowGroundShadow = still.AllowInterObjShadow = still.UseBoundingBox = true;
  still.MaxShadowMapSize = 8192;
  still.ShadowFilteringQuality = VisQualityData::Level::High;
  still.GroundReflMode = VisQuality::Mirror;
  still.AllowSSAO = true;
  still.SSAOMaxSampling = 64;
  still.AOBlurMode = VisQualityData::AOBlur::AccurateEdgesFromZAndNormal;
  still.SSAOMaxBlurLevel = 10;
  still.AllowDoF = still.AllowBloom = still.EnableMultiColorCapping = true;
  still.SetBloomQuality(10);

  // Copied once the common values are complete, so only the differences follow: the moving view
  // culls details under 3 pixels, drops shadows between objects and samples occlusion 16 times
  // instead of 64.
  VisQualityData moving = still;
  moving.CullMinPixelSize = 3;
  moving.LODQuality = 3;
  moving.AllowInterObjShadow = false;
  moving.SSAOMaxSampling = 16;
  moving.SSAOMaxBlurLevel = 5;

  const auto start = [this](VisQuality::RenderMode mode, const VisQualityData& quality) {
    GetQualityEntry(mode).preset = VisQuality::Init;
    GetQualityEntry(mode).quality = quality;
  };
  start(VisQuality::VirtualReality, still);
  start(VisQuality::Dynamic, moving);
  // Must come after the copy to the moving view and after the VR start, because only the still
  // view begins with a factor of 0; the other two keep the default of VisQualityData.
  still.AntiAliasing.AAFactor = 0;
  start(VisQuality::Static, still);
  // Caps lie over traced pictures, too, and look as in others.
  GetQualityEntry(VisQuality::GIStatic).quality.EnableMultiColorCapping = true;
}

const VisQualityData& l_QORSupport::GetCurrentQuality(bool isStatic) const {
  return GetEntryInForce(GetCurrentMode(*this, isStatic)).quality;
}

// Gives a copy of the values and returns the preset they came from, both from the entry in force,
// so in VR the answer is about VirtualReality even if Static was asked for.
VisQuality::PresetID l_QORSupport::GetCurrentQuality(VisQuality::RenderMode mode,
                                                     VisQualityData& quality) const {
  const QualityEntry& entry = GetEntryInForce(mode);
  quality = entry.quality;
  return entry.preset;
}

// The output is filled in either case; the caller must look at the result before using it, as
// false means that no custom preset was ever stored in this entry.
bool l_QORSupport::IsCustomQualitySet(VisQuality::RenderMode mode, VisQualityData& quality) const {
  const QualityEntry& entry = GetQualityEntry(_renderModeVR ? VisQuality::VirtualReality : mode);
  quality = entry.custom;
  return entry.hasCustom;
}

// The central writer of the entries: it redirects the mode, stores the values, remembers a custom
// preset, brings the moving view in line with the still one, and then passes the same call on.
// Modes without an entry are dropped before anything changes.
void l_QORSupport::SetCurrentQuality(VisQuality::RenderMode mode, VisQuality::PresetID preset,
                                     const VisQualityData& quality, bool applyOverrides) {
  // Matches the redirection in GetEntryInForce, so that what is set for a plain mode in VR is also
  // what is read back.
  if (_renderModeVR && !VisQuality::IsGI(mode)) mode = VisQuality::VirtualReality;
  if (!HasEntry(mode)) return;
  const VisQualityData given = quality;  // which may be one of the entries
  // The strategy counts only while occlusion is on. Going from Optimal to Fast changes the factor
  // from 1.25 to 1.6 and updates the occlusion info with its option kept; an equal factor causes
  // no update of the passes.
  if (const float factor = GetOcclusionFactor(given.OcclusionStrategy);
      given.Occlusion && factor != _occlusionInfo.factor) {
    SetOcclusionInfo({factor, _occlusionInfo.option});
  }

  QualityEntry& entry = GetQualityEntry(mode);
  // Overrides apply to real presets only. Starting values, VR and batch pictures keep exactly what
  // was given.
  const bool isOverridden = applyOverrides && preset != VisQuality::Init &&
                            mode != VisQuality::VirtualReality && mode != VisQuality::GIBatch;
  // Null both when no override is wanted and when the mode has no tools; the given values are then
  // stored unchanged.
  const VisQualityTools* const tools = isOverridden ? VisQualityTools::GetToolsOf(mode) : nullptr;
  entry.preset = preset;
  entry.quality = tools ? tools->ApplyOverrideOnData(given) : given;
  // Under an override mode the custom preset stands for other values, and must come back when that mode ends.
  if (preset == VisQuality::Custom && !(entry.hasCustom && !GetOverrideMode().IsEmpty())) {
    // The given values are kept here without overrides, unlike those in the quality above. A first
    // custom preset is accepted even under an override mode; only replacing an existing one is
    // held back.
    entry.hasCustom = true;
    entry.custom = given;
  }

  // Needed after a change to either view: a new still quality must reach the moving one, and a new
  // moving quality must not break the shared parameters. The custom values get the same treatment,
  // so that returning to them later gives a matching pair.
  if (mode == VisQuality::Static || mode == VisQuality::Dynamic) {
    const QualityEntry& still = GetQualityEntry(VisQuality::Static);
    QualityEntry& moving = GetQualityEntry(VisQuality::Dynamic);
    Follow(still.quality, moving.quality);
    if (still.hasCustom) Follow(still.custom, moving.custom);
  } else if (IsLinkedWithGI(mode) && IsRayTracingActivated()) {
    UpdateRaytracingProperties();
  }
  Propagate(&l_QORSupport::SetCurrentQuality, mode, preset, given, true);
}

// For changes to single values rather than a choice of preset. Equal values end it early, with no
// event and nothing passed on; otherwise listeners of the mode's tools hear that the preset was
// modified.
void l_QORSupport::ModifyQuality(VisQuality::RenderMode mode, const VisQualityData& quality) {
  const QualityEntry& entry = GetEntryInForce(mode);
  if (quality.HasSameValues(entry.quality)) return;
  // A named preset whose values change becomes Modified, but Init and Invalid stay as they are,
  // since there was no preset to depart from. As Modified isn't Custom, the stored custom values
  // survive the change.
  const bool cameFromPreset = entry.preset != VisQuality::Init && entry.preset != VisQuality::Invalid;
  SetCurrentQuality(mode, cameFromPreset ? VisQuality::Modified : entry.preset, quality, false);
  if (VisQualityTools* const tools = VisQualityTools::GetToolsOf(mode))
    tools->Dispatch(VisQualityTools::PRESET_MODIFIED());
}

// Works on a copy, and hands it to the other overload only if ChangeValue reports success, so a
// refused name or value leaves the entry alone.
void l_QORSupport::ModifyQuality(VisQuality::RenderMode mode, const QORUnicodeString& parameter,
                                 const QORUnicodeString& value) {
  VisQualityData quality = GetEntryInForce(mode).quality;
  if (quality.ChangeValue(parameter, value)) ModifyQuality(mode, quality);
}

// Reads the still quality, lets the caller alter a copy, and writes it back under the same preset.
// Unlike ModifyQuality it therefore neither marks the preset as Modified nor sends the event.
template <class Change>
void l_QORSupport::ChangeStillQuality(bool applyOverrides, Change change) {
  VisQualityData quality;
  const VisQuality::PresetID preset = GetCurrentQuality(VisQuality::Static, quality);
  change(quality);
  SetCurrentQuality(VisQuality::Static, preset, quality, applyOverrides);
}

void l_QORSupport::InvalidatePasses() {
  _support.SetUpdatePassAlgoFlag(1);
  SetUpdateSpritesMapsFlag(1);
}

void l_QORSupport::TakePrecisionFromQuality() {
  // The pair (-1, 0) stands for nothing applied yet. With the moving start values, UpdatePrecision
  // compares it with (3, 3), finds a difference and sets the precision at once.
  _precisionFromQuality.emplace(-1, 0.f);
  UpdatePrecision();
}

void l_QORSupport::UpdatePrecision() {
  // Until TakePrecisionFromQuality has been called, the precision of the support isn't governed by
  // the quality and must not be overwritten.
  if (!_precisionFromQuality) return;
  const VisQualityData& quality = GetCurrentQuality(!IsDynamicMode());
  const std::pair precision(quality.CullMinPixelSize, quality.LODQuality);
  // Stores the new pair and compares the former one in a single step, so repeated calls with the
  // same quality don't set the precisions again.
  if (std::exchange(*_precisionFromQuality, precision) == precision) return;
  _support.SetCullingPrecision(quality.CullMinPixelSize);
  _support.SetSagPrecision(quality.LODQuality);
}

// Modes.

void l_QORSupport::SetRenderModeVR(bool on) {
  // Only the choice of entry changes; the values of the plain modes stay in place and count again
  // once VR is off.
  _renderModeVR = on;
  Propagate(&l_QORSupport::SetRenderModeVR, on);
}

void l_QORSupport::SetRenderModeLinked(bool linked, VisQuality::RenderMode mode) {
  (IsLinkedWithGI(mode) ? _quality.linkedGI : _quality.linked) = linked;
  Propagate(&l_QORSupport::SetRenderModeLinked, linked, mode);
}

bool l_QORSupport::IsRenderModeLinked(VisQuality::RenderMode mode) const {
  return IsLinkedWithGI(mode) ? _quality.linkedGI : _quality.linked;
}

void l_QORSupport::PushOverrideMode(const QORString& name) {
  _quality.overrideModes.push_back(name);
  Propagate(&l_QORSupport::PushOverrideMode, name);
}

QORString l_QORSupport::PopOverrideMode() {
  // Read before the removal, because the name is returned. With no mode left the result is an
  // empty string and nothing is removed here, but the call is still passed on.
  QORString name = GetOverrideMode();
  if (!_quality.overrideModes.empty()) _quality.overrideModes.pop_back();
  Propagate(&l_QORSupport::PopOverrideMode);
  return name;
}

QORString l_QORSupport::GetOverrideMode() const {
  return _quality.overrideModes.empty() ? QORString() : _quality.overrideModes.back();
}

// The moving view.

void l_QORSupport::SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& quality) {
  _dynamicQuality = quality;
  // Must be cleared, or GetDynamicRenderingQuality would go on giving the default limits instead
  // of those just stored.
  _usesDefaultDynamicQuality = false;
  ModifyDynamicQuality(quality);
  Propagate(&l_QORSupport::SetDynamicRenderingQuality, quality);
}

void l_QORSupport::SetDefaultDynamicRenderingQuality() {
  // The support's own limits are kept but no longer used. The flag has to be set before the next
  // line, which asks GetDynamicRenderingQuality for the limits to apply.
  _usesDefaultDynamicQuality = true;
  ModifyDynamicQuality(GetDynamicRenderingQuality());
  Propagate(&l_QORSupport::SetDefaultDynamicRenderingQuality);
}

const QORVisDynamicRenderingQualityData& l_QORSupport::GetDynamicRenderingQuality() const {
  return _usesDefaultDynamicQuality ? QORVisRenderingQualityManager::GetDefaultDynamicQuality(1)
                                    : _dynamicQuality;
}

void l_QORSupport::CopyDynamicQuality(const l_QORSupport& source) {
  CopyQualityData(source);
  _dynamicQuality = source._dynamicQuality;
  _usesDefaultDynamicQuality = source._usesDefaultDynamicQuality;
}

// Lowers the moving quality to the given limits, measured against the still view, and stores it
// through ModifyQuality, which does nothing if no value differs.
void l_QORSupport::ModifyDynamicQuality(const QORVisDynamicRenderingQualityData& limits) {
  const VisQualityData& still = GetCurrentQuality(true);
  VisQualityData moving = GetCurrentQuality(false);

  VisAntialiasingInfo& smoothing = moving.AntiAliasing;
  const QORVisAAQualityData& allowed = limits.antiAliasing;
  // The moving view is never smoothed more than the still one: a still factor of 8 with a limit of
  // 4 gives 4, and a still factor of 2 with the same limit gives 2.
  smoothing.AAFactor = allowed.off ? 1 : std::min<uint32_t>(still.AntiAliasing.AAFactor, allowed.factor);
  if (allowed.offOnSSAO) smoothing.UseAAOnSSAO = 0;
  smoothing.PostProcessAA =
      allowed.fxaa ? VisAntialiasingInfo::Technique::FXAA : VisAntialiasingInfo::Technique::None;
  smoothing.FXAAQuality = VisAntialiasingInfo::FXAA::Quality(allowed.fxaaQuality);
  smoothing.SuperSamplingAA = VisAntialiasingInfo::SSAA(allowed.superSampling);

  // These switches work one way. A limit can take a feature from the moving view, but its absence
  // doesn't give back one that the view already lacks.
  if (limits.outlineOff) moving.AllowOutline = false;
  if (limits.shadow.offOnGround) moving.AllowGroundShadow = false;
  if (limits.shadow.offBetweenObjects) moving.AllowInterObjShadow = false;
  moving.MaxShadowMapSize = std::min<uint32_t>(still.MaxShadowMapSize, limits.shadow.maximumMapSize);
  if (limits.mirror.off) moving.GroundReflMode = VisQuality::NoReflection;
  if (limits.depthOfFieldOff) moving.AllowDoF = false;

  if (const QORVisAOQualityData& occlusion = limits.ambientOcclusion; occlusion.off) {
    moving.AllowSSAO = false;
  } else {
    // The limit is a power of two steps above 8: a sampling of 1 allows 16 samples and 3 allows
    // 64, but never more than the still view takes.
    moving.SSAOMaxSampling = std::min(still.SSAOMaxSampling, 8u << occlusion.sampling);
    moving.SSAOMaxBlurLevel = std::min<uint32_t>(still.SSAOMaxBlurLevel, occlusion.blurLevel);
  }
  if (limits.bloom.off)
    moving.AllowBloom = false;
  else
    moving.SetBloomQuality(limits.bloom.quality);
  ModifyQuality(VisQuality::Dynamic, moving);
}

bool l_QORSupport::IsOutlineAllowed() const {
  // Limits concern only a view in motion, so a still one has its outline regardless of its quality
  // data.
  if (!IsDynamicMode()) return true;
  return QORVisBaseEnv::IsNewQualityMgtActive() ? GetCurrentQuality(false).AllowOutline
                                                : !GetDynamicRenderingQuality().outlineOff;
}

// Anti-aliasing.

void l_QORSupport::InitAntialisingInfo() {
  ChangeStillQuality(true, [](VisQualityData& quality) { quality.AntiAliasing = {.AAFactor = 0}; });
}

void l_QORSupport::SetAntiAliasingInfo(const VisAntialiasingInfo& info) {
  ChangeStillQuality(false, [&info](VisQualityData& quality) { quality.AntiAliasing = info; });
}

// An unchanged factor costs nothing. If the settings forbid anti-aliasing, 0 is stored in place of
// the requested factor, and the sprite maps are left as they are.
void l_QORSupport::SetAAFactor(unsigned factor) {
  if (factor == GetAAFactor()) return;
  // Starts as allowed, which is what counts if the settings leave the value untouched.
  unsigned char allowed = 1;
  QORVisGraphicsOptimizerSettings::IsAAAllowed(allowed);
  if (allowed) SetUpdateSpritesMapsFlag(1);
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  info.AAFactor = allowed ? factor : 0;
  SetAntiAliasingInfo(info);
  _support.SetUpdatePassAlgoFlag(1);
}

unsigned l_QORSupport::IsAAEnabledOnSSAO() const {
  return GetAAOnSSAO() == 1 && IsAAEnable();
}

void l_QORSupport::SetAAOnSSAO(unsigned iActivateAA) {
  QORCheckTrue(iActivateAA < 2);
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  // Leaving here avoids throwing away the infinite environment and the picture when nothing
  // changes.
  if (info.UseAAOnSSAO == (iActivateAA != 0)) return;
  info.UseAAOnSSAO = iActivateAA != 0;
  SetAntiAliasingInfo(info);
  _support.InvalidInfiniteEnv(1);
  _support.InvalidatePicture();
}

VisPostProcessAntialisingInfo l_QORSupport::GetPostProcessAA() const {
  const VisAntialiasingInfo& info = GetCurrentQuality(true).AntiAliasing;
  return {info.PostProcessAA, info.FXAAQuality};
}

void l_QORSupport::SetPostProcessAA(const VisPostProcessAntialisingInfo& postProcess) {
  // Starts from the present values, since SetAntiAliasingInfo replaces the whole structure and
  // would otherwise lose the factor and the supersampling.
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  info.PostProcessAA = postProcess.PostProcessAA;
  info.FXAAQuality = postProcess.FXAAQuality;
  SetAntiAliasingInfo(info);
}

void l_QORSupport::SetSSAAInfo(VisAntialiasingInfo::SSAA superSampling) {
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  info.SuperSamplingAA = superSampling;
  SetAntiAliasingInfo(info);
}

// Other parameters of the still view.

void l_QORSupport::SetDepthOffsetMode(VisQuality::DepthOffset offset) {
  ChangeStillQuality(true, [offset](VisQualityData& quality) { quality.DepthOffset = offset; });
  InvalidatePasses();
}

void l_QORSupport::SetZMode(ZMode::Mode mode) {
  ChangeStillQuality(true, [mode](VisQualityData& quality) { quality.DepthMode = mode; });
  InvalidatePasses();
}

void l_QORSupport::SetMultiColorCapping(bool on) {
  // Looked up once per run. Only its presence matters, so even a value of 0 keeps multicolor
  // capping off.
  static const bool alwaysLowlight = QORGetEnv("CAPPING_LOWLIGHT") != nullptr;
  VisQualityData quality = GetCurrentQuality(true);
  quality.EnableMultiColorCapping = on && !alwaysLowlight;
  // Goes to the mode in use, so with ray tracing on the GI entry changes and the plain still one
  // doesn't.
  ModifyQuality(GetCurrentMode(*this, true), quality);
}

void l_QORSupport::SetDownsamplingInfo(const VisDownsamplingInfo& info) {
  _downsamplingInfo = info;
  // The quality holds a second copy of the factor, which must agree with the info. The passes are
  // invalidated even when the factor is the same, as other members of the info may differ.
  if (VisQualityData quality = GetCurrentQuality(true); quality.DownsamplingFactor != info.factor) {
    quality.DownsamplingFactor = info.factor;
    ModifyQuality(GetCurrentMode(*this, true), quality);
  }
  InvalidatePasses();
  Propagate(&l_QORSupport::SetDownsamplingInfo, info);
}

void l_QORSupport::SetOcclusionInfo(const VisOcclusionInfo& info) {
  _occlusionInfo = info;
  Propagate(&l_QORSupport::SetOcclusionInfo, info);
  _support.SetUpdatePassAlgoFlag(1);
}

bool l_QORSupport::_ComputeIBLShadowsActivation(const VisQualityData& quality, const QORSupport&,
                                                const QORVisInfiniteEnvironment* environment) {
  // Without an environment, or without extended data in it, there is nothing to take shadows from
  // and the result is false. Otherwise the lighting must have occlusion data, and the quality must
  // allow occlusion in one of the two HQAO modes.
  const QORVisInfiniteEnvironmentExtendedData* const data =
      environment ? environment->GetExtendedData() : nullptr;
  return data && data->GlobalLighting().GetSSAOData() && quality.AllowSSAO &&
         (quality.AOMode == VisQualityData::AO::HQAO || quality.AOMode == VisQualityData::AO::HQAOWithIBL);
}
