/*
 * Holds the pass settings of a support and reports changes to it. Depending on the setting, a
 * setter marks the passes for an update through SetUpdatePassAlgoFlag, invalidates the picture, or
 * just stores the value. Many setters also hand their own address and arguments to TellSlaves, so
 * that the slaves get the same call. Some start values come from environment variables, which are
 * read once per process. Copy takes over a part of the settings and reports nothing.
 */
#include "support/QORSupportPasses.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "System/QORGetEnv.h"
#include "drawing/QORGraphicsDriver.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

// A variable that is set but doesn't begin with a number counts as 0, not as whenUnset.
int ReadNumber(const char* variable, int whenUnset) {
  const char* const value = QORGetEnv(variable);
  return value ? std::atoi(value) : whenUnset;
}

// The names must match exactly, in capitals; anything else, like an unset variable, gives white.
QORVisColorf ReadColor(const char* variable) {
  const char* const value = QORGetEnv(variable);
  const std::string_view name = value ? value : "";
  if (name == "RED") return {1, 0, 0, 1};
  if (name == "GREEN") return {0, 1, 0, 1};
  if (name == "BLUE") return {0, 0, 1, 1};
  return {1, 1, 1, 1};
}

}  // namespace

// The environment of the process, as it was when the first support came.
struct QORSupportPasses::StartUpSwitches {
  // Out-of-range numbers go to the nearest end: 5 becomes 2 and -1 becomes 0. Unset gives 1.
  uint8_t passThroughMode = static_cast<uint8_t>(std::clamp(ReadNumber("VisVRPassThrough", 1), 0, 2));
  bool singlePassStereo = ReadNumber("VisVRSinglePass", 0) > 0;
  // The variable only has to exist: even a value of 0 turns the profile on. The other three are
  // read only then, and the default line width is 2 in that case, against 1 in a plain
  // SectionProfile.
  SectionProfile sectionProfile =
      QORGetEnv("GPUSectionProfile")
          ? SectionProfile{true, ReadNumber("GPUSecProfLineWidth", 2), ReadNumber("GPUSecProfLineType", 1),
                           ReadColor("GPUSecProfColor")}
          : SectionProfile{};
};

QORSupportPasses::QORSupportPasses(QORSupport& support) : _support(support) {
  _algos[2] = _algos[QORVisAlgo::GammaCorrection] = true;
  // Being a local static, it is built by the first constructor call; later supports take the same
  // values, even if the environment has changed since.
  static const StartUpSwitches switches;
  _sensorUpdateInfo.passThroughMode = switches.passThroughMode;
  _singlePassStereo = switches.singlePassStereo;
  _sectionProfile = switches.sectionProfile;
}

// Transparency, ray-traced reflections, large assembly, techviz, GPGPU-only drawing and the
// section profile aren't copied: the target keeps its own.
void QORSupportPasses::Copy(const QORSupportPasses& source) {
  _shadowsInfo = source._shadowsInfo;
  _algos = source._algos;
  _sensorUpdateInfo = source._sensorUpdateInfo;
  _singlePassStereo = source._singlePassStereo;
  _iccProfileOn = source._iccProfileOn;
  _iccProfile = source._iccProfile;
  _rtaoInfo = source._rtaoInfo;
}

// Defined here because the header only declares QORSupport, while the ChangePasses template there
// needs something it can call.
void QORSupportPasses::Invalidate() {
  _support.InvalidatePicture();
}

void QORSupportPasses::ActivateAlgo(int type, int on) {
  // The range check must come first, since type is used as an index. A repeated value ends here
  // too, so the slaves aren't told again.
  if (type < 0 || type >= QORVisAlgo::Count || _algos[type] == (on != 0)) return;
  _algos[type] = on != 0;
  _support.SetUpdatePassAlgoFlag(1);
  if (type == QORVisAlgo::GammaCorrection &&
      _support.GetLetter().IsEngineWatermarkVisible(l_QORSupport::GammaWatermark))
    _support.InvalidInfiniteEnv(0);
  _support.TellSlaves(&QORSupportPasses::ActivateAlgo, type, on);
}

// Gamma correction can be switched on and still give 0 here, as long as it isn't available; the
// stored switch is kept for when it is.
unsigned QORSupportPasses::IsAlgoActivated(int type) const {
  return type >= 0 && type < QORVisAlgo::Count && _algos[type] &&
         (type != QORVisAlgo::GammaCorrection || IsGammaCorrectionAvailable());
}

// There is no comparison with the old record, so each call redraws, even with equal values.
void QORSupportPasses::SetShadowsInfo(const VisShadowsInfo& info) {
  _shadowsInfo = info;
  _support.TellSlaves(&QORSupportPasses::SetShadowsInfo, info);
  _support.InvalidatePicture();
  _support.GetLetter().UpdateIntrospection();
}

void QORSupportPasses::SetTransparencyInfo(const TransparencyInfo& info) {
  _transparencyInfo = info;
  _support.TellSlaves(&QORSupportPasses::SetTransparencyInfo, info);
}

// Only the first three options go back to their defaults; the rest of the record stays, and the
// slaves aren't told.
void QORSupportPasses::InitTransparencyParameter() {
  std::copy_n(TransparencyInfo().options.begin(), 3, _transparencyInfo.options.begin());
}

// The slaves are told even if nothing changes here, because their own settings may differ; this
// support's picture is invalidated only for a new value.
void QORSupportPasses::SetRTAOSettings(const VisRTAOInfo& info) {
  _support.TellSlaves(&QORSupportPasses::SetRTAOSettings, info);
  ChangePasses(_rtaoInfo, info);
}

void QORSupportPasses::SetRTReflectionsSettings(const VisRTReflectionsInfo& info) {
  _support.TellSlaves(&QORSupportPasses::SetRTReflectionsSettings, info);
  ChangePasses(_rtReflectionsInfo, info);
}

// The switch and the profile are compared separately, so choosing another profile while one is
// active still invalidates the picture.
void QORSupportPasses::ActivateICCProfile(const QORVisICCProfile& profile) {
  ChangePasses(_iccProfileOn, true);
  ChangePasses(_iccProfile, profile);
}

void QORSupportPasses::DeactivateICCProfile() {
  ChangePasses(_iccProfileOn, false);
}

HRESULT QORSupportPasses::GetICCProfile(QORVisICCProfile& profile) const {
  profile = _iccProfile;
  return _iccProfileOn ? S_OK : E_FAIL;
}

VisLargeAsmRenderInfo::Step QORSupportPasses::GetLargeAsmRenderStep() const {
  using Info = VisLargeAsmRenderInfo;
  // The stored step counts only while drawing in steps. It survives a change of composition and is
  // in force again when InSteps comes back.
  if (_largeAssembly.composition == Info::Composition::InSteps) return _largeAssembly.step;
  return _largeAssembly.composition == Info::Composition::AtOnce ? Info::Step::Whole : Info::Step::None;
}

bool QORSupportPasses::SetLargeAsmRenderStep(VisLargeAsmRenderInfo::Step step) {
  using Info = VisLargeAsmRenderInfo;
  // Relies on the enum order: values below First aren't steps that can be set.
  if (_largeAssembly.composition != Info::Composition::InSteps || step < Info::Step::First) return false;
  _largeAssembly.step = step;
  return true;
}

void QORSupportPasses::SetSensorUpdateInfo(const VisSensorUpdateInfo& info) {
  // Must be worked out before the assignment below overwrites the old record. Another emulator
  // matters only while pass-through is on: with mode 0 before and after, a new one is stored and
  // passed on without a redraw. The same goes for a new widenRate alone.
  const bool changed = info.passThroughMode != _sensorUpdateInfo.passThroughMode ||
                       (info.passThroughMode != 0 && info.emulator.Get() != _sensorUpdateInfo.emulator.Get());
  _sensorUpdateInfo = info;
  _support.TellSlaves(&QORSupportPasses::SetSensorUpdateInfo, info);
  if (changed) _support.InvalidatePicture();
}

void QORSupportPasses::SetSinglePassStereo(bool on) {
  // The exchange stores the value and gives back the old one, so a repeated call stops here.
  if (std::exchange(_singlePassStereo, on) == on) return;
  _support.TellSlaves(&QORSupportPasses::SetSinglePassStereo, on);
  _support.InvalidatePicture();
}

void QORSupportPasses::SetGPUSectionProfileActivation(bool on) {
  if (std::exchange(_sectionProfile.on, on) == on) return;
  _support.SetUpdatePassAlgoFlag(1);
  _support.TellSlaves(&QORSupportPasses::SetGPUSectionProfileActivation, on);
}

void QORSupportPasses::GetGPUSectionProfileAttributes(int& lineWidth, int& lineType,
                                                      QORVisColorf& color) const {
  lineWidth = _sectionProfile.lineWidth;
  lineType = _sectionProfile.lineType;
  color = _sectionProfile.color;
}

void QORSupportPasses::SetGPUSectionProfileAttributes(int lineWidth, int lineType,
                                                      const QORVisColorf& color) {
  if (lineWidth == _sectionProfile.lineWidth && lineType == _sectionProfile.lineType &&
      color == _sectionProfile.color)
    return;
  // Keeps the activation as it is: attributes can be set while the profile is off and are there
  // when it comes on.
  _sectionProfile = {_sectionProfile.on, lineWidth, lineType, color};
  _support.SetUpdatePassAlgoFlag(1);
  _support.TellSlaves(&QORSupportPasses::SetGPUSectionProfileAttributes, lineWidth, lineType, color);
}
