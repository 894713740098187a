// The life of a support's letter, its switches, and the look that it gives to reps.

#include "support/l_QORSupport.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORVisInfiniteEnvGroundOverload.h"
#include "environment/QORVisInfiniteEnvironmentStack.h"
#include "environment/QORVisIntrospectionData.h"
#include "environment/QORVisStyle.h"
#include "graph/QORVisRenderingStyleSet.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "passes/CustomPassManager.h"
#include "support/QORSupport.h"
#include "support/QORSupportEnvironmentBinding.h"

QORImplementClass(l_QORSupport, QOREventSubscriber);

namespace {

int ReadNumber(const char* variable, int whenUnset) {
  const char* const value = QORGetEnv(variable);
  return value ? std::atoi(value) : whenUnset;
}

QORVisColorf ReadColor(const char* variable) {
  const char* const value = QORGetEnv(variable);
  const std::string_view name = value ? value : "";
  if (name == "RED") return {1, 0, 0, 1};
  if (name == "GREEN") return {0, 1, 0, 1};
  if (name == "BLUE") return {0, 0, 1, 1};
  return {1, 1, 1, 1};
}

QORHandler<QORGraphicMaterial> MakeGASLookMaterial() {
  const auto material = QORHandler<QORGraphicMaterial>::Adopt(new QORGraphicMaterial);
  material->SetMaterialType(QORGASLookMaterial);
  material->SetMaterialPropertiesActivation(0);
  return material;
}

}  // namespace

// The environment of the process, as it was when the first support came.
struct l_QORSupport::StartUpSwitches {
  uint8_t passThroughMode = static_cast<uint8_t>(std::clamp(ReadNumber("VisVRPassThrough", 1), 0, 2));
  bool singlePassStereo = ReadNumber("VisVRSinglePass", 0) > 0;
  bool alternateReps = ReadNumber("VisAlternateRepVisuActivation", 0) != 0;
  bool forcesGASLook = QORGetEnv("FORCE_GASLOOK") != nullptr;
  SectionProfile sectionProfile =
      QORGetEnv("GPUSectionProfile")
          ? SectionProfile{true, ReadNumber("GPUSecProfLineWidth", 2), ReadNumber("GPUSecProfLineType", 1),
                           ReadColor("GPUSecProfColor")}
          : SectionProfile{};
};

l_QORSupport::l_QORSupport(QORSupport& support)
    : _support(support),
      _defaultMaterialApplication(QORHandler<VisMaterialApplication>::Adopt(new VisMaterialApplication)),
      _customPasses(std::make_shared<CustomPassManager>()) {
  _InitQualityInfo();
  _algos[2] = _algos[QORVisAlgo::GammaCorrection] = true;
  float width, height;
  support.GetWidthAndHeight(width, height);
  _subSupportData.SetSubSupportPositionAndSize(0, 0, width, height);
  _InvalidViewpointList();

  static const StartUpSwitches switches;
  _sensorUpdateInfo.passThroughMode = switches.passThroughMode;
  _singlePassStereo = switches.singlePassStereo;
  _alternateReps = switches.alternateReps;
  _sectionProfile = switches.sectionProfile;
  // Recorded sessions keep the look of their day.
  if (switches.forcesGASLook || !QORRecord::GetMain()) _gasLookMaterials[0] = MakeGASLookMaterial();
}

l_QORSupport::~l_QORSupport() = default;

void l_QORSupport::Copy(const l_QORSupport& source) {
  CopyQualityData(source);
  _precisionFromQuality = source._precisionFromQuality;
  _occlusionInfo = source._occlusionInfo;
  _downsamplingInfo = source._downsamplingInfo;
  _shadowsInfo = source._shadowsInfo;
  _highlightRendering = source._highlightRendering;
  _gasLookMaterials = source._gasLookMaterials;
  _customRenderingStyle = source._customRenderingStyle;
  _subSupportData = source._subSupportData;
  _customPasses->Copy(source._customPasses.get());
  _cullingServices.SetCullingResultsService(nullptr);
  _algos = source._algos;
  _sensorUpdateInfo = source._sensorUpdateInfo;
  _alternateReps = source._alternateReps;
  _globalClippingPlanes = source._globalClippingPlanes;
  _singlePassStereo = source._singlePassStereo;
  UpdateDefaultMaterialApplication();
}

int l_QORSupport::CountSlaves() const {
  return _support.GetNbSlaveWindow();
}

l_QORSupport* l_QORSupport::GetSlave(int index) const {
  const QORSupport* const slave = _support.GetSlaveWindow(index);
  return slave ? &slave->GetLetter() : nullptr;
}

// The environment. The support has none while it is built, and while it gets another.

const QORVisInfiniteEnvironment* l_QORSupport::GetResultInfEnv() {
  return _support._environments ? _support._environments->Generate() : nullptr;
}

const QORVisInfiniteEnvironment* l_QORSupport::GetCurrentInfEnv() const {
  return _support._environments ? _support._environments->GetInfEnv(QORVisInfiniteEnvironmentStack::Current)
                                : nullptr;
}

const QORVisInfiniteEnvironment* l_QORSupport::GetRootInfEnv() const {
  return _support._environments ? _support._environments->GetInfEnv(QORVisInfiniteEnvironmentStack::Root)
                                : nullptr;
}

void l_QORSupport::ComputeResultGroundProperties(bool& found, QORMathPoint& origin, QORMathVector& normal,
                                                 float& radius) {
  if (_support._environments)
    _support._environments->ComputeGroundProperties(QORVisInfiniteEnvironmentStack::Result, found, origin,
                                                    normal, radius);
}

void l_QORSupport::ComputeCurrentGroundProperties(bool& found, QORMathPoint& origin, QORMathVector& normal,
                                                  float& radius) {
  if (_support._environments)
    _support._environments->ComputeGroundProperties(QORVisInfiniteEnvironmentStack::Current, found, origin,
                                                    normal, radius);
}

QORVisInfiniteEnvMainOverload* l_QORSupport::GenerateMainOverload() {
  return _support._environments ? _support._environments->GenerateMainOverload() : nullptr;
}

void l_QORSupport::SetGroundOverload(QORVisInfiniteEnvGroundOverload* overload) {
  _groundOverload = overload;
}

void l_QORSupport::SetStyle(const QORString& id) {
  SetStyle(QORHandler<QORVisStyle>::Adopt(QORVisStyle::Create(id)));
}

void l_QORSupport::SetStyle(QORVisStyle* style) {
  if (_support._environments) _support._environments->SetStyle(style);
}

const QORString& l_QORSupport::GetStyle() const {
  static const QORString& none = *new QORString;
  return _support._environments ? _support._environments->GetStyle() : none;
}

void l_QORSupport::CloneInfiniteEnvironment(const QORSupport& source, unsigned withOverloads) {
  if (&source == &_support) return;
  if (_support._environments) std::exchange(_support._environments, nullptr)->Destroy(1);
  _support._environments =
      QORVisInfiniteEnvironmentStack::Create(&_support, source._environments, withOverloads);
  _support._showsEnvironment = _support._environments->IsActivated(QORVisInfiniteEnvironment::Summary) != 0;
}

void l_QORSupport::SetWorldOrientation(QORVisWorldOrientation orientation) {
  if (_support._environments) _support._environments->SetWorldOrientation(orientation);
}

bool l_QORSupport::IsGroundUpdateLocked() const {
  return _support._environments && _support._environments->IsGroundUpdateLocked();
}

void l_QORSupport::InvalidAmbiance() {
  _support.OnAmbianceModified();
}

void l_QORSupport::SetShadowsInfo(const VisShadowsInfo& info) {
  _shadowsInfo = info;
  Propagate(&l_QORSupport::SetShadowsInfo, info);
  _support.SetUpdatePassAlgoFlag(1);
  SetUpdateSpritesMapsFlag(1);
  UpdateIntrospection();
}

// The look of reps.

void l_QORSupport::SetHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data) {
  if (data == GetHighlightRendering(which)) return;
  _highlightRendering[which != 0] = data;
  _support.SetUpdatePassAlgoFlag(1);
}

void l_QORSupport::UpdateDefaultMaterialApplication() {
  QORGraphicMaterial* material = nullptr;
  // An appearance or a ray tracer brings its own materials.
  if (!_support.ViewMode(QORViewAppearance | QORViewRayTracing) && !IsRayTracingActivated()) {
    if (_support.ViewMode(QORViewMaterials))
      material = _gasLookMaterials[0];
    else if (_support.ViewMode(QORViewFaces))
      material = _support.GetGraphicMaterial();
  }
  _defaultMaterialApplication =
      QORHandler<VisMaterialApplication>::Adopt(material ? new VisMaterialApplication : nullptr);
  if (material) _defaultMaterialApplication->SetGraphicMaterial(material);
}

QORGraphicMaterial* l_QORSupport::GetGASLookMaterial(int index) const {
  return index >= 0 && index < std::ssize(_gasLookMaterials) ? _gasLookMaterials[index].Get() : nullptr;
}

void l_QORSupport::SetGASLookMaterial(QORGraphicMaterial* material, int index) {
  if (index >= 0 && index < std::ssize(_gasLookMaterials)) {
    if (_gasLookMaterials[index] == material) return;
    _gasLookMaterials[index] = material;
  }
  UpdateDefaultMaterialApplication();
}

void l_QORSupport::SetCustomRenderingStyle(QORVisRenderingStyleSet* style) {
  _customRenderingStyle = style;
}

// Switches.

void l_QORSupport::ActivateAlgo(int type, int on) {
  if (type < 0 || type >= QORVisAlgo::Count || _algos[type] == (on != 0)) return;
  _algos[type] = on != 0;
  _support.SetUpdatePassAlgoFlag(1);
  Propagate(&l_QORSupport::ActivateAlgo, type, on);
}

unsigned l_QORSupport::IsAlgoActivated(int type) const {
  return type >= 0 && type < QORVisAlgo::Count && _algos[type] &&
         (type != QORVisAlgo::GammaCorrection || IsGammaCorrectionAvailable());
}

void l_QORSupport::AddDebugMode(l_QORSupportDebugMode mode) {
  if (GetDebugModeFlag(mode)) return;
  _debugModes.push_back(mode);
  const bool hasOwnPass = mode == DebugSprites || (mode >= 2 && mode <= 4);
  if (hasOwnPass) _support.SetUpdatePassAlgoFlag(1);
}

unsigned char l_QORSupport::GetDebugModeFlag(l_QORSupportDebugMode mode) const {
  return std::ranges::find(_debugModes, mode) != _debugModes.end();
}

void l_QORSupport::SetSensorUpdateInfo(const VisSensorUpdateInfo& info) {
  const bool changed = info.passThroughMode != _sensorUpdateInfo.passThroughMode;
  _sensorUpdateInfo = info;
  Propagate(&l_QORSupport::SetSensorUpdateInfo, info);
  if (changed) _support.InvalidatePicture();
}

void l_QORSupport::SetSinglePassStereo(bool on) {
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
