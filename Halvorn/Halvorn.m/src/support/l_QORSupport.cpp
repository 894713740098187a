// The life of a support's letter, and the look that it gives to reps.

#include "support/l_QORSupport.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisEnvMapGenConfig.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORVisInfiniteEnvGroundOverload.h"
#include "environment/QORVisIntrospectionData.h"
#include "graph/QORVisRenderingStyleSet.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "passes/CustomPassManager.h"
#include "support/QORSupport.h"
#include "support/QORSupportEnvironmentBinding.h"
#include "support/VisViewModeServices.h"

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
  bool debugObserver = QORGetEnv("VisDirectStatsActivation") != nullptr;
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
  _copied.debugObserver = switches.debugObserver;
  _pipelining = QORVisBaseEnv::IsPipeliningActivated();
  _sectionProfile = switches.sectionProfile;
  // Recorded sessions keep the look of their day.
  if (switches.forcesGASLook || !QORRecord::GetMain()) _gasLookMaterials[0] = MakeGASLookMaterial();
}

l_QORSupport::~l_QORSupport() {
  for (int motion = 0; motion < MotionCount; ++motion) SetMotion(static_cast<Motion>(motion), 0);
  _rayTracer.Clean();
  QORCheckTrue(m_GPUPickingStack.empty());
}

void l_QORSupport::Copy(const l_QORSupport& source) {
  CopyQualityData(source);
  _renderModeVR = source._renderModeVR;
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
  if (_globalClippingPlanes != source._globalClippingPlanes)
    SetGlobalClippingPlanesActivationFlag(source._globalClippingPlanes);
  _singlePassStereo = source._singlePassStereo;
  _pipelining = source._pipelining;
  _copied = source._copied;
  _iccProfileOn = source._iccProfileOn;
  _iccProfile = source._iccProfile;
  _rtaoInfo = source._rtaoInfo;
  _debugBVH = source._debugBVH;
  _envMapGenConfig = source._envMapGenConfig;
  _groundFilters = source._groundFilters;
  _gridFilters = source._gridFilters;
  _groundOverload = source._groundOverload;
  if (source.IsAppearanceActivated() && !IsAppearanceActivated())
    ActivateAppearance(source._appearance);
  else
    SetAppearance(source._appearance);
}

int l_QORSupport::CountSlaves() const {
  return _support.GetNbSlaveWindow();
}

l_QORSupport* l_QORSupport::GetSlave(int index) const {
  const QORSupport* const slave = _support.GetSlaveWindow(index);
  return slave ? &slave->GetLetter() : nullptr;
}

// The look of reps.

void l_QORSupport::SetHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data) {
  if (data == GetHighlightRendering(which)) return;
  _highlightRendering[which != 0] = data;
  _support.SetUpdatePassAlgoFlag(1);
}

void l_QORSupport::PushHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data) {
  _savedHighlightRendering[which != 0].push_back(GetHighlightRendering(which));
  SetHighlightRendering(which, data);
}

void l_QORSupport::PopHighlightRendering(unsigned which) {
  auto& saved = _savedHighlightRendering[which != 0];
  if (saved.empty()) return;
  SetHighlightRendering(which, saved.back());
  saved.pop_back();
}

void l_QORSupport::SetAppearance(const VisAppearance& appearance) {
  _appearance = appearance;
  UpdateDefaultMaterialApplication();
  Propagate(&l_QORSupport::SetAppearance, appearance);
}

// A change of the view mode brings the default material up to date.
void l_QORSupport::ActivateAppearance(const VisAppearance& appearance) {
  _appearance = appearance;
  _support.SetViewMode(QORViewAppearance, 1);
  Propagate(&l_QORSupport::ActivateAppearance, appearance);
}

void l_QORSupport::RemoveAppearance() {
  _support.SetViewMode(QORViewAppearance, 0);
  Propagate(&l_QORSupport::RemoveAppearance);
}

bool l_QORSupport::IsAppearanceActivated() const {
  return _support.ViewMode(QORViewAppearance) != 0;
}

void l_QORSupport::UpdateDefaultMaterialApplication() {
  VisMaterialApplication* application = nullptr;
  if (_support.ViewMode(QORViewRayTracing) || IsRayTracingActivated()) {
    // Ray tracers know only physically based materials.
    VisAppearance appearance = _appearance;
    if (!IsAppearanceActivated())
      appearance.type = _support.ViewMode(QORViewMaterials)     ? VisAppearance::Varnished
                        : _support.ViewMode(QORViewTransparent) ? VisAppearance::Translucent
                                                                : VisAppearance::Basic;
    application = VisViewModeServices::BuildMaterialApplication(appearance);
  } else if (IsAppearanceActivated()) {
    if (_appearance.type != VisAppearance::Basic)
      application = VisViewModeServices::BuildMaterialApplication(_appearance);
  } else if (QORGraphicMaterial* const material =
                 _support.ViewMode(QORViewMaterials) ? _gasLookMaterials[0].Get()
                 : _support.ViewMode(QORViewFaces)   ? _support.GetGraphicMaterial()
                                                     : nullptr) {
    application = new VisMaterialApplication;
    application->SetGraphicMaterial(material);
  }
  _defaultMaterialApplication = QORHandler<VisMaterialApplication>::Adopt(application);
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
