/*
 * Turns choices of quality into the numbers that effects work with. Each shadow setter goes
 * through ChangeShadows, which reads the whole VisShadowsInfo of the support, lets a lambda edit
 * it and writes it back. Ambient occlusion and reflections are edited directly in the data passed
 * in. There some functions set values outright, while others only lower what the data already asks
 * for, and data that ignores the quality setting is left out of the latter.
 */
#include "quality/VisCustomizers.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "ambiance/QORVisGlobalLightingData.h"
#include "base/QORVisBaseEnv.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using Shadows = VisCustomizeShadows;

// Fields that the change doesn't touch keep their values, because the info is read first and
// written back whole. A null support is reported before anything is read.
void ChangeShadows(QORSupport* iSupport, auto change) {
  if (!QORCheckPointer(iSupport)) return;
  VisShadowsInfo info;
  iSupport->GetLetter().GetShadowsInfo(info);
  change(info);
  iSupport->GetLetter().SetShadowsInfo(info);
}

VisShadowsInfo::PerCascade ToTable(const float values[VisShadowsInfo::MaxCascades]) {
  VisShadowsInfo::PerCascade table;
  // The size in the parameter is not enforced by the language: the caller must pass at least as
  // many values as the table holds.
  std::copy_n(values, table.size(), table.begin());
  return table;
}

void SetFiltering(VisShadowsInfo& info, Shadows::Filtering::Mode mode, Shadows::Quality::Mode quality) {
  // By quality; no level of ESM stands for none at all.
  constexpr struct {
    uint8_t pcfSamples;
    uint32_t esmLevel;
    std::array<uint32_t, 2> pcssSamples;
  } levels[] = {{1, 0, {25, 25}}, {9, 0, {32, 64}}, {36, 5, {32, 100}}, {144, 7, {64, 128}}};
  // The cast turns a negative quality into a huge number, so one test covers both ends. With an
  // unknown quality the technique still changes, but its samples or level stay as they were.
  const auto* const level = static_cast<size_t>(quality) < std::size(levels) ? &levels[quality] : nullptr;

  if (mode == Shadows::Filtering::PCF) {
    info.technique = VisShadowsInfo::PCF;
    if (level) info.pcfSamples = level->pcfSamples;
  } else if (mode == Shadows::Filtering::ESM) {
    info.technique = VisShadowsInfo::ESM;
    // Low and Medium have level 0: the technique becomes ESM with esmOn false, and esmLevel keeps
    // its old value. High switches it on with level 5.
    if (level) info.esmOn = level->esmLevel != 0;
    if (level && info.esmOn) info.esmLevel = level->esmLevel;
  } else if (mode == Shadows::Filtering::PCSS) {
    info.technique = VisShadowsInfo::PCSS;
    if (level) info.pcssSamples = level->pcssSamples;
  } else {
    CheckFailure__("Filtering mode is wrong", __FILE__, __LINE__);
    info.technique = VisShadowsInfo::NoFiltering;
  }
}

void SetBias(VisShadowsInfo& info, Shadows::Filtering::Mode mode, bool on,
             const VisShadowsInfo::PerCascade& table) {
  // Leaves the info alone for ESM and for unknown modes. PCF and PCSS each have a bias of their
  // own, so setting one keeps the other.
  if (mode != Shadows::Filtering::PCF && mode != Shadows::Filtering::PCSS) return;
  VisShadowsInfo::Bias& bias = mode == Shadows::Filtering::PCF ? info.pcfBias : info.pcssBias;
  bias.on = on;
  // Each block gets the same table, and gets it even when the bias is off.
  for (VisShadowsInfo::Block& block : bias.blocks) block.bias = table;
}

// The type comes from the value alone, so that a plain int can be the limit of an unsigned field.
template <class T>
void Lower(T& value, std::type_identity_t<T> limit) {
  value = std::min(value, limit);
}

void ApplyAOMode(QORVisSSAOData& data, VisQualityData::AO mode) {
  data._aoMode = static_cast<uint32_t>(mode);
  // Other modes are only recorded; the settings of the computation stay as they were.
  if (mode != VisQualityData::AO::SSAO && mode != VisQualityData::AO::HBAO) return;
  // HBAO takes the optimized path with any version, SSAO only from ambiance version 2 on. That
  // means a kernel size of 4 rather than 5.
  const bool isOptimized = mode == VisQualityData::AO::HBAO || QORVisBaseEnv::GetAmbianceVersion() >= 2;
  data._computeAOMode = data._aoMode;
  data._randomKernelSize = isOptimized ? 4 : 5;
  data._optimAOMode = isOptimized ? 2 : 0;
}

void ApplyAOBlur(QORVisSSAOData& data, VisQualityData::AOBlur blur) {
  using enum VisQualityData::AOBlur;
  // None clears _blur and leaves the mode. The other choices don't set _blur, so a blur that the
  // data has switched off stays off.
  if (blur == None)
    data._blur = 0;
  else
    data._blurMode = blur != AccurateEdgesFromZAndNormal;
  if (blur == EdgesFromZ) data._blurEdgeDetectionFromNormal = 0;
}

constexpr float MarchingPrecision = 0.75f;
constexpr uint32_t DepthResolution = 768, DepthDivider = 4;

// False for Unlimited and for unknown values, which callers take as a reason to leave the quality
// settings alone.
bool IsLimited(VisCustomizeReflections::Quality::Mode mode) {
  return mode == VisCustomizeReflections::Quality::Low || mode == VisCustomizeReflections::Quality::High;
}

}  // namespace

void VisCustomizeShadows::CustomizeCascade(QORSupport* iSupport, int iNbCascade, float range,
                                           int iFadeLastCascadeCoef) {
  // All checks come before the change: a fade of 101 leaves the count and the range as they were,
  // too.
  if (!QORCheckPointer(iSupport) || !QORCheckTrue(iNbCascade >= 1 && iNbCascade <= 8) ||
      !QORCheckTrue(iFadeLastCascadeCoef >= 0 && iFadeLastCascadeCoef <= 100))
    return;
  ChangeShadows(iSupport, [&](VisShadowsInfo& info) {
    info.cascadeCount = iNbCascade;
    info.cascadeRange = range;
    info.lastCascadeFade = iFadeLastCascadeCoef;
  });
}

void VisCustomizeShadows::CustomizeCascadeSplit(QORSupport* iSupport, Split::Mode mode,
                                                float iPracticalFactor) {
  // A factor outside 0 to 1, NaN included, changes nothing, whereas an unknown mode below becomes
  // Uniform.
  if (!QORCheckPointer(iSupport) || !QORCheckTrue(iPracticalFactor >= 0.f && iPracticalFactor <= 1.f)) return;
  ChangeShadows(iSupport, [&](VisShadowsInfo& info) {
    info.splitMode = mode >= Split::Logarithmic && mode <= Split::Manual ? mode : Split::Uniform;
    info.practicalSplitFactor = iPracticalFactor;
  });
}

void VisCustomizeShadows::CustomizeCascadeManualSplit(QORSupport* iSupport, const float splits[8]) {
  // Only stores the table. The split mode is chosen by CustomizeCascadeSplit.
  ChangeShadows(iSupport, [&](VisShadowsInfo& info) { info.manualSplit = ToTable(splits); });
}

void VisCustomizeShadows::CustomizeCascadeExtendedFrustum(QORSupport* iSupport, Occluder::Mode mode,
                                                          const float factors[8]) {
  ChangeShadows(iSupport, [&](VisShadowsInfo& info) {
    info.extendedFrustum = ToTable(factors);
    // The factors are stored whichever mode is chosen.
    info.occluderMode = mode == Occluder::InExtendedFrustum ? 2 : 0;
  });
}

void VisCustomizeShadows::CustomizePCF(QORSupport* iSupport, bool on) {
  ChangeShadows(iSupport, [on](VisShadowsInfo& info) { info.pcfMode = on ? 2 : 0; });
}

void VisCustomizeShadows::CustomizeShadowFiltering(QORSupport* iSupport, Filtering::Mode mode,
                                                   Quality::Mode quality) {
  ChangeShadows(iSupport, [&](VisShadowsInfo& info) { SetFiltering(info, mode, quality); });
}

void VisCustomizeShadows::CustomizeShadowBias(QORSupport* iSupport, Filtering::Mode mode, bool on,
                                              const float biases[8]) {
  ChangeShadows(iSupport, [&](VisShadowsInfo& info) { SetBias(info, mode, on, ToTable(biases)); });
}

void VisCustomizeShadows::CustomizeShadows(QORSupport* iSupport, Filtering::Mode mode, Quality::Mode quality,
                                           bool biasOn, float bias) {
  // One change for both, so the support is read and written once. SetBias comes with the same mode
  // and thus skips ESM.
  ChangeShadows(iSupport, [&](VisShadowsInfo& info) {
    SetFiltering(info, mode, quality);
    SetBias(info, mode, biasOn, VisShadowsInfo::Everywhere(bias));
  });
}

void VisCustomizeAO::ApplyQualityOnData(QORVisSSAOData& data, const VisQualityData& quality) {
  // This and the two products below scale what the data holds, so a second call on the same data
  // would scale it again. With SSAA4x a radius of 10 pixels becomes 40.
  if (QORVisBaseEnv::GetAmbianceVersion() < 2) data._adaptativeMaxRadius /= 2;
  const int superSampling = static_cast<int>(quality.AntiAliasing.SuperSamplingAA);
  const uint32_t samplesPerPixel = superSampling == 1 ? 4 : superSampling == 2 ? 16 : 1;
  data._adaptativeMaxRadiusPixel *= samplesPerPixel;
  data._adaptativeMinRadiusPixel *= samplesPerPixel;
  // Data that ignores the quality has had its radii scaled by now, but keeps all its other
  // settings.
  if (data._ignoreQualitySetting) return;

  const uint32_t samples = quality.SSAOMaxSampling;
  // A count other than 16, 32 or 64 gives 0. As a limit, 64 samples leave a sampling quality of 1
  // at 1 and bring 4 down to 3.
  Lower(data._samplingQuality, samples == 64 ? 3 : samples == 32 ? 2 : samples == 16 ? 1 : 0);
  Lower(data._blurLevel, quality.SSAOMaxBlurLevel);
  // From here on values are set outright, whatever the data asked for.
  data._aoMapScale = 1;
  data._linearZActivation = data._mergeAOAndZ = 1;
  ApplyAOMode(data, quality.AOMode);
  ApplyAOBlur(data, quality.AOBlurMode);
}

void VisCustomizeReflections::CustomizeScreenSpaceReflectionsApplication(QORVisSSRData& data, bool onGround,
                                                                         bool onOpaque) {
  data._activeOnGround = onGround;
  data._activeOnOpaque = onOpaque;
}

void VisCustomizeReflections::CustomizeScreenSpaceReflectionsQuality(QORVisSSRData& data,
                                                                     Quality::Mode mode) {
  // Unlimited keeps what the data has.
  if (!IsLimited(mode)) return;
  data._usePlane = mode;
  data._rayMarchingZHierarchy = true;
  data._radFromRoughMipsCount = 8;
  data._lowResDepthDivider = DepthDivider;
  data._maxDepthResolutionX = data._maxDepthResolutionY = DepthResolution;
  data._radianceFromRoughness = 1;
  data._rayMarchingPrecision = MarchingPrecision;
}

void VisCustomizeReflections::DegradeScreenSpaceReflections(QORVisSSRData& data, Quality::Mode mode,
                                                            bool onGround, bool onOpaque) {
  if (data._ignoreQualitySetting) return;
  // Can switch reflections off but not on, and does so for Unlimited as well, as it comes before
  // the test of the mode.
  data._activeOnGround &= onGround;
  data._activeOnOpaque &= onOpaque;
  if (!IsLimited(mode)) return;
  Lower(data._rayMarchingPrecision, MarchingPrecision);
  if (mode == Quality::Low) {
    Lower(data._usePlane, 1);
    Lower(data._radianceFromRoughness, 1);
  }
  Lower(data._maxDepthResolutionX, DepthResolution);
  Lower(data._maxDepthResolutionY, DepthResolution);
  // The larger divider is the cheaper one, hence the maximum: 2 becomes 4, while 8 stays.
  data._lowResDepthDivider = std::max(data._lowResDepthDivider, DepthDivider);
  data._rayMarchingZHierarchy = true;
}
