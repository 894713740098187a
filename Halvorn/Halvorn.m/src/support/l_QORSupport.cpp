// The life of a support's letter, the look that it gives to reps, and what kind of support it is.

#include "support/l_QORSupport.h"

#include <cstdlib>
#include <cstring>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "System/QORNewOrThrow.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisEnvMapGenConfig.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORVisInfiniteEnvGroundOverload.h"
#include "environment/QORVisIntrospectionData.h"
#include "graph/QORVisRenderingStyleSet.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORVisMaterialServices.h"
#include "materials/VisMaterialApplication.h"
#include "passes/CustomPassManager.h"
#include "support/QORSupport.h"
#include "support/QORSupportEnvironmentBinding.h"
#include "support/VisViewModeServices.h"

// Holds the state that decides how a support's reps are drawn, and derives the default material
// from it. Appearance setters store their value, bring that material up to date directly or
// through a view mode bit, and repeat themselves on the slave windows. The update looks at ray
// tracing first, then at the appearance, then at the materials and faces modes, and has
// VisViewModeServices build what isn't a ready graphic material. Choices from environment
// variables are made once per process and shared by the supports. Sub-support getters fall back to
// the whole window while the support isn't one.
QORImplementClass(l_QORSupport, QOREventSubscriber);

namespace {

// UpdateDefaultMaterialApplication reads this type back: while slot 0 holds a material of it, the
// watcher is given the support's own graphic material instead.
QORHandler<QORGraphicMaterial> MakeGASLookMaterial() {
  const auto material = QORHandler<QORGraphicMaterial>::Adopt(QORNewOrThrow<QORGraphicMaterial>());
  material->SetMaterialType(QORGASLookMaterial);
  material->SetMaterialPropertiesActivation(0);
  return material;
}

}  // namespace

// The default application starts as an empty one, so it isn't null before the first update, though
// an update may make it null. The support must already be able to tell its size.
l_QORSupport::l_QORSupport(QORSupport& support)
    : QORSupportQuality(support),
      QORSupportPasses(support),
      QORSupportSprites(support),
      QORSupportDebugAids(support),
      _support(support),
      _defaultMaterialApplication(QORHandler<VisMaterialApplication>::Adopt(new VisMaterialApplication)),
      _customPasses(std::make_shared<CustomPassManager>()) {
  // The rectangle starts as the whole window, so a support made a sub-support before it is given a
  // rectangle covers all of it.
  float width, height;
  support.GetWidthAndHeight(width, height);
  _subSupportData.SetSubSupportPositionAndSize(0, 0, width, height);
  _InvalidViewpointList();

  // The environment of the process, as it was when the first support came.
  static const char* const alternateReps = QORGetEnv("VisAlternateRepVisuActivation");
  // This one goes by its number, so "0" or a word leaves it off. The two below count as on by
  // being set at all, even to "0".
  static const bool alternatesReps = alternateReps && std::atoi(alternateReps) != 0;
  static const bool countsForObservers = QORGetEnv("VisDirectStatsActivation") != nullptr;
  static const bool forcesGASLook = QORGetEnv("FORCE_GASLOOK") != nullptr;
  _alternateReps = alternatesReps;
  SetDebugObserverMode(countsForObservers);
  _pipelining = QORVisBaseEnv::IsPipeliningActivated();
  // Recorded sessions keep the look of their day.
  if (forcesGASLook || !QORRecord::GetMain()) _gasLookMaterials[0] = MakeGASLookMaterial();
}

l_QORSupport::~l_QORSupport() {
  // Drops each kind of motion to depth 0, however deeply it was nested, so that none outlives the
  // support.
  for (int motion = 0; motion < MotionCount; ++motion) SetMotion(static_cast<Motion>(motion), 0);
  _rayTracer.Clean();
  // Each PushActivateGPUPicking must have had its pop by now.
  QORCheckTrue(m_GPUPickingStack.empty());
}

void l_QORSupport::Copy(const l_QORSupport& source) {
  QORSupportQuality::Copy(source);
  QORSupportPasses::Copy(source);
  QORSupportNotes::Copy(source);
  QORSupportDebugAids::Copy(source);
  _highlightRendering = source._highlightRendering;
  // Copies handles, so both supports share the same material objects; a later change inside one of
  // them shows in both.
  _gasLookMaterials = source._gasLookMaterials;
  _customRenderingStyle = source._customRenderingStyle;
  _subSupportData = source._subSupportData;
  // The manager stays this support's own and takes over the content, so pointers handed out by
  // GetCustomPassManager remain good.
  _customPasses->Copy(source._customPasses.get());
  _cullingServices.SetCullingResultsService(nullptr);
  _alternateReps = source._alternateReps;
  _pipelining = source._pipelining;
  _envMapGenConfig = source._envMapGenConfig;
  _groundFilters = source._groundFilters;
  _gridFilters = source._gridFilters;
  _groundOverload = source._groundOverload;
  // Comes after the materials and styles, since either branch may rebuild the default material
  // from them. The view mode bit is switched on if just the source has it, and otherwise left
  // alone.
  if (source.IsAppearanceActivated() && !IsAppearanceActivated())
    ActivateAppearance(source._appearance);
  else
    SetAppearance(source._appearance);
}

// The look of reps.

void l_QORSupport::SetHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data) {
  // Equal data must not ask for a new update of the passes.
  if (data == GetHighlightRendering(which)) return;
  _highlightRendering[which != 0] = data;
  _support.SetUpdatePassAlgoFlag(1);
}

void l_QORSupport::PushHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data) {
  // Saved before the change, and also when the data is the same, so that pushes and pops stay
  // paired.
  _savedHighlightRendering[which != 0].push_back(GetHighlightRendering(which));
  SetHighlightRendering(which, data);
}

void l_QORSupport::PopHighlightRendering(unsigned which) {
  auto& saved = _savedHighlightRendering[which != 0];
  if (saved.empty()) return;
  // Set before the pop, because back() refers to the element that pop_back destroys.
  SetHighlightRendering(which, saved.back());
  saved.pop_back();
}

void l_QORSupport::SetAppearance(const VisAppearance& appearance) {
  _appearance = appearance;
  UpdateDefaultMaterialApplication();
  _support.TellSlaves(&l_QORSupport::SetAppearance, appearance);
}

// A change of the view mode brings the default material up to date.
void l_QORSupport::ActivateAppearance(const VisAppearance& appearance) {
  // Must come before the view mode is switched, as the update which that sets off reads it.
  _appearance = appearance;
  _support.SetViewMode(QORViewAppearance, 1);
  _support.TellSlaves(&l_QORSupport::ActivateAppearance, appearance);
}

// The appearance itself is kept, so GetAppearance still answers it while it is off.
void l_QORSupport::RemoveAppearance() {
  _support.SetViewMode(QORViewAppearance, 0);
  _support.TellSlaves(&l_QORSupport::RemoveAppearance);
}

bool l_QORSupport::IsAppearanceActivated() const {
  return _support.ViewMode(QORViewAppearance) != 0;
}

void l_QORSupport::UpdateDefaultMaterialApplication() {
  VisMaterialApplication* application = nullptr;
  if (_support.ViewMode(QORViewRayTracing) || IsRayTracingActivated()) {
    // Ray tracers know only physically based materials.
    VisAppearance appearance = _appearance;
    // Changes the local copy alone, so the stored appearance is there again when ray tracing ends.
    // The materials mode wins over the transparent one if both bits are set.
    if (!IsAppearanceActivated())
      appearance.type = _support.ViewMode(QORViewMaterials)     ? VisAppearance::Varnished
                        : _support.ViewMode(QORViewTransparent) ? VisAppearance::Translucent
                                                                : VisAppearance::Basic;
    application = VisViewModeServices::BuildMaterialApplication(appearance);
  } else if (IsAppearanceActivated()) {
    // Basic means no default material here, so the application stays null; under ray tracing above
    // it is built like the others.
    if (_appearance.type != VisAppearance::Basic)
      application = VisViewModeServices::BuildMaterialApplication(_appearance);
  } else if (QORGraphicMaterial* const material =
                 _support.ViewMode(QORViewMaterials) ? _gasLookMaterials[0].Get()
                 : _support.ViewMode(QORViewFaces)   ? _support.GetGraphicMaterial()
                                                     : nullptr) {
    application = new VisMaterialApplication;
    application->SetGraphicMaterial(material);
  }
  // Adopts the reference that came with the new application and lets go of the former one. Null is
  // a valid result.
  _defaultMaterialApplication = QORHandler<VisMaterialApplication>::Adopt(application);
  // That of the host, whatever the view mode is, as reps may have others.
  QORGraphicMaterialType look = QORGASLookMaterial;
  // An empty slot leaves the look as it was set above, so it counts as the ordinary one and the
  // watcher gets the support's graphic material.
  if (_gasLookMaterials[0]) _gasLookMaterials[0]->GetMaterialType(look);
  _watcher.Refresh(_support.GetListOfViewpoint());  // one may have become the main one since it was added
  _watcher.SetDefaultMaterial(look == QORGASLookMaterial ? _support.GetGraphicMaterial()
                                                         : _gasLookMaterials[0].Get());
}

QORGraphicMaterial* l_QORSupport::GetGASLookMaterial(int index) const {
  return index >= 0 && index < std::ssize(_gasLookMaterials) ? _gasLookMaterials[index].Get() : nullptr;
}

// Setting the material that is already there does nothing. An index outside 0 to 2 stores nothing
// but still updates the default material.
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

// What kind of support it is.

void l_QORSupport::SetCIDSupportType(int iCidSupportType) {
  // clang-format off
  QORCheckTrue(iCidSupportType>=0 && iCidSupportType <=2);
  // clang-format on
  if (std::exchange(_cidSupportType, iCidSupportType) == 0 && iCidSupportType == 1)
    HalvornToVisuFConnectTool::UpdateStereoOnCIDViewers();
  // Passed by any type other than 0, also on a change from 1 to 2: a window with deferred frames
  // active is taken off the host's scheduler, if there is one.
  if (iCidSupportType == 0 || !_deferredDraw.IsActivated()) return;
  QORVisualizationDeferredScheduler* scheduler = nullptr;
  HalvornToVisuFConnectTool::Get_QORVisualizationDeferredScheduler(scheduler);
  if (scheduler) HalvornToVisuFConnectTool::RemoveDeferredWindow(scheduler, &_support);
}

// The watermark.

struct l_QORSupport::Watermarks {
  bool plain = false;
  bool gamma = false;
};

const l_QORSupport::Watermarks& l_QORSupport::_InitEngineWatermark() {
  // Runs once, at the first question, so later changes of the variable have no effect. Without the
  // variable or the picture both kinds are off.
  static const Watermarks watermarks = [] {
    const char* const choice = QORGetEnv("VisWaterMark");
    QORString picture = "path_UMB.png";
    if (!choice ||
        FAILED(QORVisMaterialServices::FindTextureFullPath(picture, QORVisMaterialServices::Texture)))
      return Watermarks();
    // "Chicken" turns on both kinds. It has to be tested apart, as atoi makes 0 of it; "1" gives
    // the plain kind alone and "0" neither.
    const bool both = std::strcmp(choice, "Chicken") == 0;
    return Watermarks{both || std::atoi(choice) != 0, both};
  }();
  return watermarks;
}

bool l_QORSupport::IsEngineWatermarkVisible(EWatermarkType type) const {
  const Watermarks& watermarks = _InitEngineWatermark();
  // The variable restrains just these two types; a further type shows whenever visibility is on
  // and the support is no immersive display.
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
  // Read before the new values are stored, to find out whether anything moved. While the support
  // is no sub-support the rectangle is still stored, but the sprite maps needn't follow until it
  // is used.
  std::array<float, 4> former;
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
  // The window's size is the answer unless a sub-support replaces it, just as the position starts
  // from 0, 0 and the zoom from 1.
  _support.GetWidthAndHeight(width, height);
  if (IsSubSupport()) _subSupportData.GetSubSupportSize(width, height);
}

void l_QORSupport::GetZoomForDefaultSize(float& zoom) const {
  zoom = 1;
  if (IsSubSupport()) _subSupportData.GetZoomForDefaultSize(zoom);
}

// The array sizes in the signature aren't enforced by the language: the caller must bring room for
// 11 counters and 2 ratios.
void l_QORSupport::GetMemoryStats(QORViewpoint* viewpoint, uint64_t counters[11], float ratios[2]) {
  _support._GetMemoryStats(viewpoint, counters, ratios);
}

void l_QORSupport::GetObserverStats(QORViewpoint* viewpoint, vDirectStats& stats) {
  _support._GetObserverStats(viewpoint, stats);
}

void l_QORSupport::GetGPUMemoryStats(vGPUMemoryStat& stats) {
  _support._GetGPUMemoryStats(stats);
}
