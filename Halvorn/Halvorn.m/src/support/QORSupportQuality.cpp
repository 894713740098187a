/*
 * Keeps a quality entry for each render mode and decides which one counts for the current picture.
 * Reads go through GetCurrentMode, which takes ray tracing into account, and GetEntryInForce,
 * which puts the VR entry in place of others. Apart from construction and copying, entries are
 * written by SetCurrentQuality, which applies overrides, remembers custom values, makes the moving
 * view follow the still one and tells the slaves. Setters of single parameters alter a copy of the
 * current quality and hand it on, either through ModifyQuality, which can mark the preset as
 * modified, or through ChangeStillQuality, which keeps the preset.
 */
#include "support/QORSupportQuality.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "System/QORReportsAfterLock.h"
#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "quality/VisQualityTools.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

// Relies on the enum order: the modes from Static to GIBatch must follow one another without gaps,
// as their distance from Static is the index of their entry.
bool HasEntry(VisQuality::RenderMode mode) {
  return mode >= VisQuality::Static && mode <= VisQuality::GIBatch;
}

// A mode without an entry gets index 0, which is that of Static. That is harmless for reading, but
// a write would hit the still view, so SetCurrentQuality checks HasEntry first.
size_t IndexOf(VisQuality::RenderMode mode) {
  return HasEntry(mode) ? mode - VisQuality::Static : 0;
}

bool IsLinkedWithGI(VisQuality::RenderMode mode) {
  return mode == VisQuality::GIStatic || mode == VisQuality::GIDynamic;
}

float GetOcclusionFactor(VisQualityData::Strategy strategy) {
  return strategy == VisQualityData::Strategy::Fast      ? 1.6f
         : strategy == VisQualityData::Strategy::Optimal ? 1.25f
                                                         : 1;
}

// The moving view shares some parameters with the still one, and has no shadows that it lacks.
void Follow(const VisQualityData& still, VisQualityData& moving) {
  const QORReportsAfterLock reports;  // of damaged settings: a sink may open a window
  // Built at the first call and kept for the process. If the dynamic tools don't exist by then,
  // the list stays empty, and only the fields named below are shared.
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
  // This can only take shadows away: a moving view that has them switched off doesn't get them
  // back because the still view has them.
  moving.AllowGroundShadow &= still.AllowGroundShadow;
  moving.AllowInterObjShadow &= still.AllowInterObjShadow;
}

}  // namespace

QORSupportQuality::QualityEntry& QORSupportQuality::GetQualityEntry(VisQuality::RenderMode mode) {
  return _quality.entries[IndexOf(mode)];
}

const QORSupportQuality::QualityEntry& QORSupportQuality::GetQualityEntry(VisQuality::RenderMode mode) const {
  return _quality.entries[IndexOf(mode)];
}

const QORSupportQuality::QualityEntry& QORSupportQuality::GetEntryInForce(VisQuality::RenderMode mode) const {
  // Comes before the VR check, so this mode reads the entry of GIStatic whether VR is on or not.
  // With VR on, the other modes, GIStatic included, read the VR entry.
  if (mode == VisQuality::GIVirtualReality) return GetQualityEntry(VisQuality::GIStatic);
  return GetQualityEntry(_renderModeVR ? VisQuality::VirtualReality : mode);
}

// Whose quality is the current one: the values of one mode mustn't get into another.
VisQuality::RenderMode QORSupportQuality::GetCurrentMode(bool isStatic) const {
  // In VR mode the ray-tracing modes are left out, and the answer is Static or Dynamic;
  // GetEntryInForce then turns either into the VR entry.
  if (_support.GetLetter().IsRayTracingActivated() && !_renderModeVR)
    return isStatic ? VisQuality::GIStatic : VisQuality::GIDynamic;
  return isStatic ? VisQuality::Static : VisQuality::Dynamic;
}

QORSupportQuality::QORSupportQuality(QORSupport& support) : _support(support) {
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

  // Copied before the anti-aliasing factor of the still view is set to 0 below, so the moving view
  // and VR keep the default factor. It also takes over the shadow map size of 8192, while sampling
  // drops from 64 to 16 and the blur level from 10 to 5.
  VisQualityData moving = still;
  moving.CullMinPixelSize = 3;
  moving.LODQuality = 3;
  moving.AllowInterObjShadow = false;
  moving.SSAOMaxSampling = 16;
  moving.SSAOMaxBlurLevel = 5;

  // Writes the entries directly: SetCurrentQuality would also tell slaves and ask the letter,
  // which is still being constructed.
  const auto start = [this](VisQuality::RenderMode mode, const VisQualityData& quality) {
    GetQualityEntry(mode).preset = VisQuality::Init;
    GetQualityEntry(mode).quality = quality;
  };
  start(VisQuality::VirtualReality, still);
  start(VisQuality::Dynamic, moving);
  // The order matters: still has been copied for VR and for the moving view by now, so this
  // reaches the Static entry alone.
  still.AntiAliasing.AAFactor = 0;
  start(VisQuality::Static, still);
  // Caps lie over traced pictures, too, and look as in others.
  GetQualityEntry(VisQuality::GIStatic).quality.EnableMultiColorCapping = true;
}

// Leaves out the limits for the moving view, which CopyDynamicQuality takes over. Nothing is
// reported to slaves or to the passes.
void QORSupportQuality::Copy(const QORSupportQuality& source) {
  _quality = source._quality;
  _renderModeVR = source._renderModeVR;
  _precisionFromQuality = source._precisionFromQuality;
  _occlusionInfo = source._occlusionInfo;
  _downsamplingInfo = source._downsamplingInfo;
}

void QORSupportQuality::CopyQualityData(const l_QORSupport& source) {
  _quality = source._quality;
}

const VisQualityData& QORSupportQuality::GetCurrentQuality(bool isStatic) const {
  return GetEntryInForce(GetCurrentMode(isStatic)).quality;
}

VisQuality::PresetID QORSupportQuality::GetCurrentQuality(VisQuality::RenderMode mode,
                                                          VisQualityData& quality) const {
  const QualityEntry& entry = GetEntryInForce(mode);
  quality = entry.quality;
  return entry.preset;
}

// The quality is filled in either case; without a custom preset it holds whatever the entry has
// there, so callers must look at the result first. Overrides aren't in these values.
bool QORSupportQuality::IsCustomQualitySet(VisQuality::RenderMode mode, VisQualityData& quality) const {
  const QualityEntry& entry = GetQualityEntry(_renderModeVR ? VisQuality::VirtualReality : mode);
  quality = entry.custom;
  return entry.hasCustom;
}

void QORSupportQuality::SetCurrentQuality(VisQuality::RenderMode mode, VisQuality::PresetID preset,
                                          const VisQualityData& quality, bool applyOverrides) {
  // In VR mode a write for the still or moving view lands in the VR entry, to match what
  // GetEntryInForce reads. Ray-tracing modes keep their own entries.
  if (_renderModeVR && !VisQuality::IsGI(mode)) mode = VisQuality::VirtualReality;
  if (!HasEntry(mode)) return;
  const VisQualityData given = quality;  // which may be one of the entries
  // The strategy of the quality sets the factor, but only when occlusion is on. With Optimal and a
  // present factor of 1, SetOcclusionInfo gets 1.25 and the option stays. Comparing floats exactly
  // works here, as a factor set this way comes from the same constants.
  if (const float factor = GetOcclusionFactor(given.OcclusionStrategy);
      given.Occlusion && factor != _occlusionInfo.factor) {
    SetOcclusionInfo({factor, _occlusionInfo.option});
  }

  QualityEntry& entry = GetQualityEntry(mode);
  // Init, VR and batch tracing take the values as given, even if the caller asks for overrides.
  const bool isOverridden = applyOverrides && preset != VisQuality::Init &&
                            mode != VisQuality::VirtualReality && mode != VisQuality::GIBatch;
  const VisQualityTools* const tools = isOverridden ? VisQualityTools::GetToolsOf(mode) : nullptr;
  entry.preset = preset;
  // The entry gets the overridden values, while the custom preset below gets the given ones, so
  // that overrides don't become part of what the user chose.
  entry.quality = tools ? tools->ApplyOverrideOnData(given) : given;
  // Under an override mode the custom preset stands for other values, and must come back when that mode ends.
  if (preset == VisQuality::Custom && !(entry.hasCustom && !GetOverrideMode().IsEmpty())) {
    entry.hasCustom = true;
    entry.custom = given;
  }

  // Runs after a change of either view, because each can break the match. If Static has a
  // downsampling factor of 1 and Dynamic is set with 2, the moving view ends up with 1 again.
  if (mode == VisQuality::Static || mode == VisQuality::Dynamic) {
    const QualityEntry& still = GetQualityEntry(VisQuality::Static);
    QualityEntry& moving = GetQualityEntry(VisQuality::Dynamic);
    Follow(still.quality, moving.quality);
    // The custom values follow as well, so that returning to the custom preset doesn't bring back
    // a moving view that differs from the still one.
    if (still.hasCustom) Follow(still.custom, moving.custom);
  } else if (IsLinkedWithGI(mode) && _support.GetLetter().IsRayTracingActivated()) {
    _support.GetLetter().UpdateRaytracingProperties();
  }
  // Sends the given values and not those in the entry: the slaves apply the overrides themselves,
  // and would otherwise apply them to values that had them already.
  _support.TellSlaves(&QORSupportQuality::SetCurrentQuality, mode, preset, given, true);
}

// Stores values that differ from the preset they came from. A Custom preset becomes Modified, for
// instance, and because the preset is then no longer Custom, SetCurrentQuality leaves the
// remembered custom values alone. Init and Invalid stay as they are, since there is no preset to
// deviate from.
void QORSupportQuality::ModifyQuality(VisQuality::RenderMode mode, const VisQualityData& quality) {
  const QualityEntry& entry = GetEntryInForce(mode);
  // Equal values end here, so neither the preset nor the slaves are touched and no event is sent.
  if (quality.HasSameValues(entry.quality)) return;
  const bool cameFromPreset = entry.preset != VisQuality::Init && entry.preset != VisQuality::Invalid;
  SetCurrentQuality(mode, cameFromPreset ? VisQuality::Modified : entry.preset, quality, false);
  // Sent after the values are stored, so that receivers who ask for the quality get the new one.
  if (VisQualityTools* const tools = VisQualityTools::GetToolsOf(mode))
    tools->Dispatch(VisQualityTools::PRESET_MODIFIED());
}

void QORSupportQuality::ModifyQuality(VisQuality::RenderMode mode, const QORUnicodeString& parameter,
                                      const QORUnicodeString& value) {
  // A copy, so that an unknown parameter or a refused value leaves the entry untouched.
  VisQualityData quality = GetEntryInForce(mode).quality;
  if (quality.ChangeValue(parameter, value)) ModifyQuality(mode, quality);
}

// Reads the still quality in force, lets change alter a copy and writes it back under the same
// preset. Unlike ModifyQuality it sends no event. If that preset is Custom and no override mode is
// on, the remembered custom values change too.
template <class Change>
void QORSupportQuality::ChangeStillQuality(bool applyOverrides, Change change) {
  const VisQuality::RenderMode mode = GetCurrentMode(true);
  VisQualityData quality;
  const VisQuality::PresetID preset = GetCurrentQuality(mode, quality);
  change(quality);
  SetCurrentQuality(mode, preset, quality, applyOverrides);
}

void QORSupportQuality::TakePrecisionFromQuality() {
  // This start pair is there to differ from a real one, so that the first UpdatePrecision passes
  // its values on.
  _precisionFromQuality.emplace(-1, 0.f);
  UpdatePrecision();
}

// Does nothing until TakePrecisionFromQuality has been called; up to then the precisions are the
// host's own. It has to run again after a change of quality or between still and moving, as the
// setters here don't call it.
void QORSupportQuality::UpdatePrecision() {
  if (!_precisionFromQuality) return;
  const VisQualityData& quality = GetCurrentQuality(!_support.GetLetter().IsDynamicMode());
  const std::pair precision(quality.CullMinPixelSize, quality.LODQuality);
  // Compares with the pair handed over last, not with what the support has now. A precision that
  // the host sets directly therefore stays until the quality gives another pair.
  if (std::exchange(*_precisionFromQuality, precision) == precision) return;
  _support.SetCullingPrecision(quality.CullMinPixelSize);
  _support.SetSagPrecision(quality.LODQuality);
}

// Modes.

void QORSupportQuality::SetRenderModeVR(bool on) {
  // No values are copied: the switch only changes which entry is read and written, and the others
  // are there again when VR ends.
  _renderModeVR = on;
  _support.TellSlaves(&QORSupportQuality::SetRenderModeVR, on);
}

// GIStatic and GIDynamic share one flag, the remaining modes another. Only the flag is stored; no
// quality is copied between modes here.
void QORSupportQuality::SetRenderModeLinked(bool linked, VisQuality::RenderMode mode) {
  (IsLinkedWithGI(mode) ? _quality.linkedGI : _quality.linked) = linked;
  _support.TellSlaves(&QORSupportQuality::SetRenderModeLinked, linked, mode);
}

bool QORSupportQuality::IsRenderModeLinked(VisQuality::RenderMode mode) const {
  return IsLinkedWithGI(mode) ? _quality.linkedGI : _quality.linked;
}

// Modes nest: the last one pushed is in force, and the same name may be there twice. Pushing an
// empty name has the effect of no override in SetCurrentQuality, which only asks whether the name
// is empty.
void QORSupportQuality::PushOverrideMode(const QORString& name) {
  _quality.overrideModes.push_back(name);
  _support.TellSlaves(&QORSupportQuality::PushOverrideMode, name);
}

QORString QORSupportQuality::PopOverrideMode() {
  // Read before the entry is removed. With no mode pushed the result is an empty name, and the
  // slaves are still told.
  QORString name = GetOverrideMode();
  if (!_quality.overrideModes.empty()) _quality.overrideModes.pop_back();
  _support.TellSlaves(&QORSupportQuality::PopOverrideMode);
  return name;
}

QORString QORSupportQuality::GetOverrideMode() const {
  return _quality.overrideModes.empty() ? QORString() : _quality.overrideModes.back();
}

// The moving view.

void QORSupportQuality::SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& quality) {
  _dynamicQuality = quality;
  _usesDefaultDynamicQuality = false;
  ModifyDynamicQuality(quality);
  _support.TellSlaves(&QORSupportQuality::SetDynamicRenderingQuality, quality);
}

void QORSupportQuality::SetDefaultDynamicRenderingQuality() {
  // Set first, because GetDynamicRenderingQuality chooses by this flag. The limits given by the
  // host stay in _dynamicQuality, though they aren't used.
  _usesDefaultDynamicQuality = true;
  ModifyDynamicQuality(GetDynamicRenderingQuality());
  _support.TellSlaves(&QORSupportQuality::SetDefaultDynamicRenderingQuality);
}

const QORVisDynamicRenderingQualityData& QORSupportQuality::GetDynamicRenderingQuality() const {
  return _usesDefaultDynamicQuality ? QORVisRenderingQualityManager::GetDefaultDynamicQuality(1)
                                    : _dynamicQuality;
}

void QORSupportQuality::CopyDynamicQuality(const l_QORSupport& source) {
  CopyQualityData(source);
  _dynamicQuality = source._dynamicQuality;
  _usesDefaultDynamicQuality = source._usesDefaultDynamicQuality;
}

// Turns the limits into values for the moving view, starting from those it has. The off switches
// only clear flags; where a limit isn't off, the flag stays as it was. Numbers such as the shadow
// map size are capped by the still view, whereas post-process smoothing, supersampling and bloom
// quality are taken from the limits directly.
void QORSupportQuality::ModifyDynamicQuality(const QORVisDynamicRenderingQualityData& limits) {
  // Of the drawn view also while another one is traced: the host doesn't say it again when that ends.
  const VisQualityData& still = GetQualityInForce(VisQuality::Static);
  VisQualityData moving = GetQualityInForce(VisQuality::Dynamic);

  VisAntialiasingInfo& smoothing = moving.AntiAliasing;
  const QORVisAAQualityData& allowed = limits.antiAliasing;
  // The moving view isn't smoothed more than the still one: with 4 there and 8 allowed the factor
  // is 4, with 8 there and 4 allowed it is 4 as well. Switched off means 1.
  smoothing.AAFactor = allowed.off ? 1 : std::min<uint32_t>(still.AntiAliasing.AAFactor, allowed.factor);
  if (allowed.offOnSSAO) smoothing.UseAAOnSSAO = 0;
  smoothing.PostProcessAA =
      allowed.fxaa ? VisAntialiasingInfo::Technique::FXAA : VisAntialiasingInfo::Technique::None;
  smoothing.FXAAQuality = VisAntialiasingInfo::FXAA::Quality(allowed.fxaaQuality);
  smoothing.SuperSamplingAA = VisAntialiasingInfo::SSAA(allowed.superSampling);

  if (limits.outlineOff) moving.AllowOutline = false;
  if (limits.shadow.offOnGround) moving.AllowGroundShadow = false;
  if (limits.shadow.offBetweenObjects) moving.AllowInterObjShadow = false;
  moving.MaxShadowMapSize = std::min<uint32_t>(still.MaxShadowMapSize, limits.shadow.maximumMapSize);
  if (limits.mirror.off) moving.GroundReflMode = VisQuality::NoReflection;
  if (limits.depthOfFieldOff) moving.AllowDoF = false;

  if (const QORVisAOQualityData& occlusion = limits.ambientOcclusion; occlusion.off) {
    moving.AllowSSAO = false;
  } else {
    // The sampling level is an exponent: level 0 allows 8 samples, level 1 allows 16, level 2
    // allows 32. With 64 in the still view, level 2 gives 32 and level 4, which is 128, gives 64.
    // The level must stay below the bit width of unsigned.
    moving.SSAOMaxSampling = std::min(still.SSAOMaxSampling, 8u << occlusion.sampling);
    moving.SSAOMaxBlurLevel = std::min<uint32_t>(still.SSAOMaxBlurLevel, occlusion.blurLevel);
  }
  if (limits.bloom.off)
    moving.AllowBloom = false;
  else
    moving.SetBloomQuality(limits.bloom.quality);
  // Goes through ModifyQuality, so limits that change nothing leave the preset and the slaves
  // alone.
  ModifyQuality(VisQuality::Dynamic, moving);
}

bool QORSupportQuality::IsOutlineAllowed() const {
  // The limits are for the moving view only. With the new quality management they are already part
  // of the current quality; without it they are asked directly.
  if (!_support.GetLetter().IsDynamicMode()) return true;
  return QORVisBaseEnv::IsNewQualityMgtActive() ? GetCurrentQuality(false).AllowOutline
                                                : !GetDynamicRenderingQuality().outlineOff;
}

// Anti-aliasing.

void QORSupportQuality::InitAntialisingInfo() {
  // Naming only the factor resets the other anti-aliasing fields to their defaults.
  ChangeStillQuality(true, [](VisQualityData& quality) { quality.AntiAliasing = {.AAFactor = 0}; });
}

// Replaces the whole record, so the setters below read the current one first and change their own
// fields in it. Overrides aren't applied, and the values are stored as given.
void QORSupportQuality::SetAntiAliasingInfo(const VisAntialiasingInfo& info) {
  ChangeStillQuality(false, [&info](VisQualityData& quality) { quality.AntiAliasing = info; });
}

void QORSupportQuality::SetAAFactor(unsigned factor) {
  if (factor == GetAAFactor()) return;
  // Stays 1 if the call below doesn't write to it, which leaves anti-aliasing allowed.
  unsigned char allowed = 1;
  QORVisGraphicsOptimizerSettings::IsAAAllowed(allowed);
  if (allowed) _support.SetUpdateSpritesMapsFlag(1);
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  // If the settings forbid anti-aliasing, 0 is stored whatever was asked for, and the sprite maps
  // need no update.
  info.AAFactor = allowed ? factor : 0;
  SetAntiAliasingInfo(info);
  _support.SetUpdatePassAlgoFlag(1);
}

unsigned QORSupportQuality::IsAAEnabledOnSSAO() const {
  return GetAAOnSSAO() == 1 && IsAAEnable();
}

void QORSupportQuality::SetAAOnSSAO(unsigned iActivateAA) {
  QORCheckTrue(iActivateAA < 2);
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  // Stops before the environment and the picture are invalidated, as both would have to be made
  // again for nothing. SetAntiAliasingInfo tells the slaves by way of SetCurrentQuality, so
  // nothing is sent from here.
  if (info.UseAAOnSSAO == (iActivateAA != 0)) return;
  info.UseAAOnSSAO = iActivateAA != 0;
  SetAntiAliasingInfo(info);
  _support.InvalidInfiniteEnv(1);
  _support.InvalidatePicture();
}

VisPostProcessAntialisingInfo QORSupportQuality::GetPostProcessAA() const {
  const VisAntialiasingInfo& info = GetCurrentQuality(true).AntiAliasing;
  return {info.PostProcessAA, info.FXAAQuality};
}

void QORSupportQuality::SetPostProcessAA(const VisPostProcessAntialisingInfo& postProcess) {
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  info.PostProcessAA = postProcess.PostProcessAA;
  info.FXAAQuality = postProcess.FXAAQuality;
  SetAntiAliasingInfo(info);
}

void QORSupportQuality::SetSSAAInfo(VisAntialiasingInfo::SSAA superSampling) {
  VisAntialiasingInfo info = GetCurrentQuality(true).AntiAliasing;
  info.SuperSamplingAA = superSampling;
  SetAntiAliasingInfo(info);
}

// Other parameters of the still view.

void QORSupportQuality::SetDepthOffsetMode(VisQuality::DepthOffset offset) {
  ChangeStillQuality(true, [offset](VisQualityData& quality) { quality.DepthOffset = offset; });
  // Needed here, as SetCurrentQuality doesn't invalidate the picture itself.
  _support.InvalidatePicture();
}

void QORSupportQuality::SetZMode(ZMode::Mode mode) {
  ChangeStillQuality(true, [mode](VisQualityData& quality) { quality.DepthMode = mode; });
  _support.InvalidatePicture();
}

void QORSupportQuality::SetMultiColorCapping(bool on) {
  // The variable only has to exist, and is looked up once. It wins over the caller: capping then
  // stays off even when on is true.
  static const bool alwaysLowlight = QORGetEnv("CAPPING_LOWLIGHT") != nullptr;
  VisQualityData quality = GetCurrentQuality(true);
  quality.EnableMultiColorCapping = on && !alwaysLowlight;
  // Unlike the two setters above, this marks the preset as modified and sends the event, provided
  // that the value is new.
  ModifyQuality(GetCurrentMode(true), quality);
}

void QORSupportQuality::SetDownsamplingInfo(const VisDownsamplingInfo& info) {
  _downsamplingInfo = info;
  // The quality is touched only for a new factor, so that the preset isn't marked as modified
  // without need. For the Static mode the moving view gets the factor too, through Follow.
  if (VisQualityData quality = GetCurrentQuality(true); quality.DownsamplingFactor != info.factor) {
    quality.DownsamplingFactor = info.factor;
    ModifyQuality(GetCurrentMode(true), quality);
  }
  _support.InvalidatePicture();
  _support.TellSlaves(&QORSupportQuality::SetDownsamplingInfo, info);
}

void QORSupportQuality::SetOcclusionInfo(const VisOcclusionInfo& info) {
  // Stored before the rest because SetCurrentQuality compares with this factor. It calls this
  // before it passes on the quality itself, so a slave has the factor by then and doesn't set it a
  // second time.
  _occlusionInfo = info;
  _support.TellSlaves(&QORSupportQuality::SetOcclusionInfo, info);
  _support.SetUpdatePassAlgoFlag(1);
}

// Needs an environment whose extended data has occlusion data, and a quality that allows SSAO in
// one of the two HQAO modes. A null environment or one without extended data gives false.
bool QORSupportQuality::_ComputeIBLShadowsActivation(const VisQualityData& quality, const QORSupport&,
                                                     const QORVisInfiniteEnvironment* environment) {
  const QORVisInfiniteEnvironmentExtendedData* const data =
      environment ? environment->GetExtendedData() : nullptr;
  return data && data->GlobalLighting().GetSSAOData() && quality.AllowSSAO &&
         (quality.AOMode == VisQualityData::AO::HQAO || quality.AOMode == VisQualityData::AO::HQAOWithIBL);
}
