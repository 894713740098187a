// The switches and records that a support's letter keeps for its driver.

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "drawing/QORGraphicsDriver.h"
#include "materials/QORVisMaterialServices.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

// Types outside the table and repeated states are ignored, and then nothing is passed on either. A
// real change has the passes updated.
void l_QORSupport::ActivateAlgo(int type, int on) {
  if (type < 0 || type >= QORVisAlgo::Count || _algos[type] == (on != 0)) return;
  _algos[type] = on != 0;
  _support.SetUpdatePassAlgoFlag(1);
  // The gamma watermark depends on this switch, so the infinite environment has to be renewed, but
  // only where that mark is shown.
  if (type == QORVisAlgo::GammaCorrection && IsEngineWatermarkVisible(GammaWatermark))
    _support.InvalidInfiniteEnv(0);
  Propagate(&l_QORSupport::ActivateAlgo, type, on);
}

// Gamma correction can be switched on and still be reported as off while it is unavailable. The
// stored switch keeps its state, so it takes effect again when the correction becomes available.
unsigned l_QORSupport::IsAlgoActivated(int type) const {
  return type >= 0 && type < QORVisAlgo::Count && _algos[type] &&
         (type != QORVisAlgo::GammaCorrection || IsGammaCorrectionAvailable());
}

void l_QORSupport::SetSensorUpdateInfo(const VisSensorUpdateInfo& info) {
  // Must be worked out before the info is overwritten. The emulator matters only with a
  // pass-through mode: if both modes are 0, a different emulator doesn't cause a new picture,
  // though the info is still stored and passed on.
  const bool changed = info.passThroughMode != _sensorUpdateInfo.passThroughMode ||
                       (info.passThroughMode != 0 && info.emulator.Get() != _sensorUpdateInfo.emulator.Get());
  _sensorUpdateInfo = info;
  Propagate(&l_QORSupport::SetSensorUpdateInfo, info);
  if (changed) _support.InvalidatePicture();
}

void l_QORSupport::SetSinglePassStereo(bool on) {
  // The exchange stores the new state and returns the former one, so an unchanged state leaves
  // without a redraw.
  if (std::exchange(_singlePassStereo, on) == on) return;
  Propagate(&l_QORSupport::SetSinglePassStereo, on);
  _support.InvalidatePicture();
}

void l_QORSupport::SetGPUSectionProfileActivation(bool on) {
  if (std::exchange(_sectionProfile.on, on) == on) return;
  _support.SetUpdatePassAlgoFlag(1);
  Propagate(&l_QORSupport::SetGPUSectionProfileActivation, on);
}

void l_QORSupport::GetGPUSectionProfileAttributes(int& lineWidth, int& lineType, QORVisColorf& color) const {
  lineWidth = _sectionProfile.lineWidth;
  lineType = _sectionProfile.lineType;
  color = _sectionProfile.color;
}

void l_QORSupport::SetGPUSectionProfileAttributes(int lineWidth, int lineType, const QORVisColorf& color) {
  if (lineWidth == _sectionProfile.lineWidth && lineType == _sectionProfile.lineType &&
      color == _sectionProfile.color)
    return;
  // The whole record is replaced, so the on state has to be carried over; changing the line's look
  // doesn't switch the profile on or off.
  _sectionProfile = {_sectionProfile.on, lineWidth, lineType, color};
  _support.SetUpdatePassAlgoFlag(1);
  Propagate(&l_QORSupport::SetGPUSectionProfileAttributes, lineWidth, lineType, color);
}

void l_QORSupport::GetMemoryStats(QORViewpoint* viewpoint, uint64_t counters[11], float ratios[2]) {
  _support._GetMemoryStats(viewpoint, counters, ratios);
}

void l_QORSupport::GetObserverStats(QORViewpoint* viewpoint, vDirectStats& stats) {
  _support._GetObserverStats(viewpoint, stats);
}

void l_QORSupport::GetGPUMemoryStats(vGPUMemoryStat& stats) {
  _support._GetGPUMemoryStats(stats);
}

// Doesn't compare with the former info: each call updates the passes, the sprite maps and the
// introspection.
void l_QORSupport::SetShadowsInfo(const VisShadowsInfo& info) {
  _shadowsInfo = info;
  Propagate(&l_QORSupport::SetShadowsInfo, info);
  _support.SetUpdatePassAlgoFlag(1);
  SetUpdateSpritesMapsFlag(1);
  UpdateIntrospection();
}

void l_QORSupport::SetTransparencyInfo(const TransparencyInfo& info) {
  _transparencyInfo = info;
  Propagate(&l_QORSupport::SetTransparencyInfo, info);
}

void l_QORSupport::InitTransparencyParameter() {
  // Only the first three options go back to their defaults; the rest of the transparency info
  // stays, and nothing is passed on.
  std::copy_n(TransparencyInfo().options.begin(), 3, _transparencyInfo.options.begin());
}

void l_QORSupport::SetRTAOSettings(const VisRTAOInfo& info) {
  Propagate(&l_QORSupport::SetRTAOSettings, info);
  ChangePasses(_rtaoInfo, info);
}

void l_QORSupport::SetRTReflectionsSettings(const VisRTReflectionsInfo& info) {
  Propagate(&l_QORSupport::SetRTReflectionsSettings, info);
  ChangePasses(_rtReflectionsInfo, info);
}

void l_QORSupport::ActivateICCProfile(const QORVisICCProfile& profile) {
  ChangePasses(_iccProfileOn, true);
  ChangePasses(_iccProfile, profile);
}

// The profile itself is kept, so GetICCProfile can still hand it out.
void l_QORSupport::DeactivateICCProfile() {
  ChangePasses(_iccProfileOn, false);
}

// Fills the profile even when it is switched off. The result tells whether it is in use: S_OK if
// so, E_FAIL if not.
HRESULT l_QORSupport::GetICCProfile(QORVisICCProfile& profile) const {
  profile = _iccProfile;
  return _iccProfileOn ? S_OK : E_FAIL;
}

// The stored step means something only when the assembly is composed in steps. At once counts as
// Whole, and any other composition as None.
VisLargeAsmRenderInfo::Step l_QORSupport::GetLargeAsmRenderStep() const {
  using Info = VisLargeAsmRenderInfo;
  if (_largeAssembly.composition == Info::Composition::InSteps) return _largeAssembly.step;
  return _largeAssembly.composition == Info::Composition::AtOnce ? Info::Step::Whole : Info::Step::None;
}

bool l_QORSupport::SetLargeAsmRenderStep(VisLargeAsmRenderInfo::Step step) {
  using Info = VisLargeAsmRenderInfo;
  // The comparison relies on the enum order: values before First don't name a step that can be
  // set. A refusal leaves the present step in place.
  if (_largeAssembly.composition != Info::Composition::InSteps || step < Info::Step::First) return false;
  _largeAssembly.step = step;
  return true;
}

void l_QORSupport::SetCIDSupportType(int iCidSupportType) {
  // clang-format off
  QORCheckTrue(iCidSupportType>=0 && iCidSupportType <=2);
  // clang-format on
  if (std::exchange(_cidSupportType, iCidSupportType) == 0 && iCidSupportType == 1)
    HalvornToVisuFConnectTool::UpdateStereoOnCIDViewers();
  // A support with a CID type other than 0 must not stay with the deferred scheduler, so its
  // window is taken out there. Type 0, or a support without deferred drawing, needs no removal.
  // The viewers above are updated only on a change from 0 to 1, not from 2 to 1.
  if (iCidSupportType == 0 || !_deferredDraw.IsActivated()) return;
  // Starts as null because the tool fills it by reference, and without a scheduler there is
  // nothing to remove the window from.
  QORVisualizationDeferredScheduler* scheduler = nullptr;
  HalvornToVisuFConnectTool::Get_QORVisualizationDeferredScheduler(scheduler);
  if (scheduler) HalvornToVisuFConnectTool::RemoveDeferredWindow(scheduler, &_support);
}

const VisContextData& l_QORSupport::GetContextData(VisContextData::Kind kind) const {
  // Gives the other kinds an empty record that outlives every caller, since the method returns a
  // reference.
  static const VisContextData& none = *new VisContextData;
  return kind == VisContextData::Default ? _contextData : none;
}

// Only the default kind can be stored; for others the result is false and the data is dropped.
bool l_QORSupport::SetContextData(VisContextData::Kind kind, const VisContextData& data) {
  if (kind == VisContextData::Default) _contextData = data;
  return kind == VisContextData::Default;
}

// The watermark.

struct l_QORSupport::Watermarks {
  bool plain = false;
  bool gamma = false;
};

const l_QORSupport::Watermarks& l_QORSupport::_InitEngineWatermark() {
  // Decided once per run, so later changes of the environment variable have no effect. Without the
  // variable, or if the picture can't be found, both marks are off.
  static const Watermarks watermarks = [] {
    const char* const choice = QORGetEnv("VisWaterMark");
    QORString picture = "path_UMB.png";
    if (!choice ||
        FAILED(QORVisMaterialServices::FindTextureFullPath(picture, QORVisMaterialServices::Texture)))
      return Watermarks();
    // The word switches on both marks. Anything else is read as a number for the plain mark alone:
    // 1 shows it, while 0 or text that doesn't start with a number shows none.
    const bool both = std::strcmp(choice, "Chicken") == 0;
    return Watermarks{both || std::atoi(choice) != 0, both};
  }();
  return watermarks;
}

bool l_QORSupport::IsEngineWatermarkVisible(EWatermarkType type) const {
  const Watermarks& watermarks = _InitEngineWatermark();
  // A CID type other than 0 hides the marks whatever the environment variable says.
  return _watermarkVisible && _cidSupportType == 0 && (type != PlainWatermark || watermarks.plain) &&
         (type != GammaWatermark || watermarks.gamma);
}

// Sub-supports.

void l_QORSupport::SetAsSubSupport(int on) {
  if (IsSubSupport() == (on != 0)) return;
  _subSupportData.SetAsSubSupport(on);
  SetUpdateSpritesMapsFlag(1);
}

void l_QORSupport::SetSubSupportPositionAndSize(float x, float y, float width, float height) {
  std::array<float, 4> former;
  // Read through the public getter, so the former values are those in effect: for a support that
  // isn't a sub-support, position 0, 0 and its full size. The new values are stored in that case
  // too, but the sprite maps need no update until SetAsSubSupport turns them on.
  GetSubSupportPositionAndSize(former[0], former[1], former[2], former[3]);
  _subSupportData.SetSubSupportPositionAndSize(x, y, width, height);
  if (IsSubSupport() && former != std::array{x, y, width, height}) SetUpdateSpritesMapsFlag(1);
}

void l_QORSupport::GetSubSupportPositionAndSize(float& x, float& y, float& width, float& height) const {
  GetSubSupportPosition(x, y);
  GetSubSupportSize(width, height);
}

void l_QORSupport::GetSubSupportPosition(float& x, float& y) const {
  x = y = 0;
  if (IsSubSupport()) _subSupportData.GetSubSupportPosition(x, y);
}

void l_QORSupport::GetSubSupportSize(float& width, float& height) const {
  // The full size is the default, and is replaced only for a sub-support.
  _support.GetWidthAndHeight(width, height);
  if (IsSubSupport()) _subSupportData.GetSubSupportSize(width, height);
}

void l_QORSupport::GetZoomForDefaultSize(float& zoom) const {
  zoom = 1;
  if (IsSubSupport()) _subSupportData.GetZoomForDefaultSize(zoom);
}

// Debugging.

void l_QORSupport::AddDebugMode(l_QORSupportDebugMode mode) {
  if (GetDebugModeFlag(mode)) return;
  _debugModes.push_back(mode);
  _UpdateDebugMode(mode);
}

void l_QORSupport::RemoveDebugMode(l_QORSupportDebugMode mode) {
  std::erase(_debugModes, mode);
  // Runs even if the mode wasn't in the list, so removing one with its own pass always updates the
  // passes.
  _UpdateDebugMode(mode);
}

void l_QORSupport::_UpdateDebugMode(l_QORSupportDebugMode mode) {
  // Besides the sprites, the modes numbered 2 to 4 change the passes; renumbering the enum would
  // break this test.
  const bool hasOwnPass = mode == DebugSprites || (mode >= 2 && mode <= 4);
  if (hasOwnPass) _support.SetUpdatePassAlgoFlag(1);
}

unsigned char l_QORSupport::GetDebugModeFlag(l_QORSupportDebugMode mode) const {
  return std::ranges::find(_debugModes, mode) != _debugModes.end();
}

void l_QORSupport::AddDebugTexture(const QORString& name) {
  if (std::ranges::find(_debugTextures, name) == _debugTextures.end()) _debugTextures.push_back(name);
}

void l_QORSupport::AddDebugTextureInfo(const DebugTextureInfo& info) {
  // Only the name is compared, so a second info with the same name is ignored even if its other
  // members differ.
  if (std::ranges::find(_debugTextureInfos, info.name, &DebugTextureInfo::name) == _debugTextureInfos.end())
    _debugTextureInfos.push_back(info);
}

// Taken by value, as it is turned to lower case in place before it is compared and stored; filters
// that differ only in case count as the same.
void l_QORSupport::SetDebugVisuTextureFilter(QORUnicodeString filter) {
  filter.ToLower();
  ChangePasses(_debugTextureFilter, filter);
}

void l_QORSupport::SetDebugBVH(const VisDebugBVH& info) {
  Propagate(&l_QORSupport::SetDebugBVH, info);
  ChangePasses(_debugBVH, info);
}
