/*
 * Gives a host static calls to choose how a support renders, and hands most of them straight to
 * the letter of the support or, for ray tracing, to QORVisRayTracingUtils. The state kept here is
 * a pair of default qualities for the moving view, one as it was set and one customized from it.
 * When the customized one changes, it is carried to the viewers whose letters still follow the
 * default. FindViewer walks the host's list of viewers for that, and to find the viewer that
 * belongs to a support. Highlight and GPU picking also come as push and pop calls, which callers
 * have to pair.
 */
#include "environment/QORVisRenderingQualityManager.h"

#include <utility>

#include "ambiance/QORVisInfiniteEnvironment.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "environment/QORVisRayTracingUtils.h"
#include "quality/VisQualityTools.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using DynamicQuality = QORVisDynamicRenderingQualityData;
using HighlightData = QORVisHighlightRenderingData;

// Turns user settings into flags that say what to leave out, so the sense is reversed: a setting
// of 0 makes off true. The other values are fixed and don't depend on the settings read here.
DynamicQuality ReadDefaultQuality() {
  DynamicQuality quality;
  quality.antiAliasing.off = QORGetAADynamic() == 0;
  quality.antiAliasing.offOnSSAO = 1;
  quality.outlineOff = QORGetOutlinesDynamic() == 0;
  quality.planeOff = 1;
  quality.shadow.offOnGround = quality.shadow.offBetweenObjects = 1;
  quality.ambientOcclusion.sampling = 1;
  quality.ambientOcclusion.blurLevel = 5;
  return quality;
}

// Checks the range before the cast, so that no number beyond AdvancedPolite becomes an EMode. As
// mode is unsigned, a caller's -1 arrives as a huge number and is refused too, and data stays as
// it was.
void UpdateFromMode(unsigned mode, HighlightData::EContextMode context, HighlightData& data) {
  if (mode <= HighlightData::AdvancedPolite)
    data.ComputeFromMode(static_cast<HighlightData::EMode>(mode), context);
}

// Starts from a copy of the current data, so whatever ComputeFromMode doesn't touch carries over.
// An unknown mode still pushes that unchanged copy; the caller's later pop therefore has an entry
// to take off, and doesn't remove somebody else's.
void PushMode(QORSupport& support, unsigned mode, HighlightData::EContextMode context) {
  HighlightData data = support.GetLetter().GetHighlightRendering(context);
  UpdateFromMode(mode, context, data);
  support.GetLetter().PushHighlightRendering(context, data);
}

// Takes its argument by value, so the quality that was set stays as it is and can be customized
// again later.
DynamicQuality Customize(DynamicQuality quality) {
  quality.ApplicateCustomization();
  return quality;
}

// The order of the members matters: they are initialised as declared, and the second is made from
// the first.
struct Defaults {
  DynamicQuality m_DefaultDynamicQuality = ReadDefaultQuality();
  DynamicQuality m_DefaultDynamicQualityWithCusto = Customize(m_DefaultDynamicQuality);
};

// Built on the first call, which is when the user's settings are read. Later changes of those
// settings don't arrive by themselves; a new quality comes in through SetDefaultDynamicQuality.
Defaults& GetDefaults() {
  static Defaults defaults;
  return defaults;
}

l_QORSupport::FallbackAmbiance::EType ToLetters(
    QORVisRenderingQualityManager::FallbackAmbiance::EType fallback) {
  using Fallback = l_QORSupport::FallbackAmbiance;
  // The number is carried over from one enum to the other, so both have to count alike: 1 stays
  // Translated and 2 stays TranslatedWithSameMaps. Any other number, such as 7, becomes None.
  const Fallback::EType same{fallback};
  return same == Fallback::Translated || same == Fallback::TranslatedWithSameMaps ? same : Fallback::None;
}

// Asks for each viewer of the host that has a support, until the answer is true.
void FindViewer(auto isWanted) {
  // Goes back to the start of the list. The position is not held here, as neither call takes or
  // returns a handle, so isWanted must not begin a walk of its own.
  HalvornToVisuFConnectTool::QORVizViewer_InitViewerClassList();
  for (;;) {
    QORVizViewer* viewer = nullptr;
    HalvornToVisuFConnectTool::QORVizViewer_GetNextClassElement(viewer);
    l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
    // A null viewer marks the end of the list. One without a letter is passed over, and the walk
    // goes on with the next.
    if (!viewer || (letter && isWanted(viewer, *letter))) return;
  }
}

}  // namespace

// What lies around the scene.

HRESULT QORVisRenderingQualityManager::GetAmbiance(const QORSupport& support, QORVisAmbiance& ambiance,
                                                   FallbackAmbiance::EType fallback) {
  return support.GetLetter().GetAmbiance(ambiance, ToLetters(fallback));
}

HRESULT QORVisRenderingQualityManager::GetResultAmbiance(const QORSupport& support, QORVisAmbiance& ambiance,
                                                         FallbackAmbiance::EType fallback) {
  return support.GetLetter().GetResultAmbiance(ambiance, ToLetters(fallback));
}

// The effects are those of the result, as with GetResultAmbiance, and not of the root environment.
HRESULT QORVisRenderingQualityManager::GetPostEffects(const QORSupport& support, QORVisPostEffects& effects) {
  return support.GetLetter().GetResultPostEffects(effects, true);
}

void QORVisRenderingQualityManager::SetAmbiance(QORSupport& support, QORVisAmbiance* ambiance,
                                                QORVisPostEffects* effects) {
  support.GetLetter().SetAmbiance(ambiance, effects);
}

void QORVisRenderingQualityManager::SetAmbiance(QORVizViewer* viewer, QORVisAmbiance* ambiance,
                                                QORVisPostEffects* effects) {
  l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  // Without a letter nothing is set, and the host gets no event either.
  if (!letter) return;
  letter->SetAmbiance(ambiance, effects);
  // Sent after the ambiance is in place, so a listener that asks for it at once finds the new one.
  // The overload that takes a support sends no event; a caller who has the viewer should prefer
  // this one.
  HalvornToVisuFConnectTool::DispatchInfiniteEnvModifiedEvent(viewer);
}

// Looks at the root environment, not at the result. Either of the two marks is enough, and without
// a root the answer is false.
bool QORVisRenderingQualityManager::IsPLMAmbiance(const QORSupport& support) {
  constexpr QORVisInfiniteEnvType PLMType{1};
  const QORVisInfiniteEnvironment* const root = support.GetLetter().GetRootInfEnv();
  return root &&
         (root->GetInternalType() == QORVisInfiniteEnvironment::Ambiance || root->GetType() == PLMType);
}

QORVisInfiniteEnvironment* QORVisRenderingQualityManager::CloneInfiniteEnvironment(
    const QORSupport& support, VisInfEnvClone::Mode mode) {
  l_QORSupport& letter = support.GetLetter();
  // A mode other than Root or Result finds no environment, and so gives null just as a missing one
  // does.
  const QORVisInfiniteEnvironment* const environment = mode == VisInfEnvClone::Root ? letter.GetRootInfEnv()
                                                       : mode == VisInfEnvClone::Result
                                                           ? letter.GetResultInfEnv()
                                                           : nullptr;
  return environment ? environment->Clone() : nullptr;
}

// The letter takes the style first, then the viewer is told that its environment is out of date. A
// support that no viewer in the list shows still gets its style.
void QORVisRenderingQualityManager::SetStyle(QORSupport& support, const QORString& name) {
  support.GetLetter().SetStyle(name);
  FindViewer([&support](QORVizViewer* viewer, l_QORSupport& letter) {
    // Compared by address, since it is this very support that is wanted. The walk stops at the
    // first match, so one viewer at most is invalidated.
    if (&letter.GetSupport() != &support) return false;
    HalvornToVisuFConnectTool::InvalidInfiniteEnv(viewer, 1);
    return true;
  });
}

const QORString& QORVisRenderingQualityManager::GetStyle(const QORSupport& support) {
  return support.GetLetter().GetStyle();
}

void QORVisRenderingQualityManager::FilterGround(QORSupport& support, int on) {
  support.GetLetter().FilterGround(on);
}

void QORVisRenderingQualityManager::FilterGrid(QORSupport& support, int on) {
  support.GetLetter().FilterGrid(on);
}

bool QORVisRenderingQualityManager::IsGroundLocked(const QORSupport& support) {
  return support.GetLetter().IsGroundUpdateLocked();
}

// The moving view.

const QORVisDynamicRenderingQualityData& QORVisRenderingQualityManager::GetDefaultDynamicQuality(
    int customized) {
  // Both are references into the shared defaults: what a caller holds changes with the next
  // SetDefaultDynamicQuality. Copy it to compare before and after.
  return customized ? GetDefaults().m_DefaultDynamicQualityWithCusto : GetDefaults().m_DefaultDynamicQuality;
}

// Replaces the base for every support in the process. The customized quality is derived from it
// again at once, so that the pair never stays out of step.
void QORVisRenderingQualityManager::SetDefaultDynamicQuality(
    const QORVisDynamicRenderingQualityData& quality) {
  GetDefaults().m_DefaultDynamicQuality = quality;
  UpdateDefaultDynamicQuality();
}

void QORVisRenderingQualityManager::UpdateDefaultDynamicQuality() {
  Defaults& defaults = GetDefaults();
  // Starts from the quality as it was set, not from the last customized one; otherwise
  // customizations would pile up from call to call.
  const DynamicQuality quality = Customize(defaults.m_DefaultDynamicQuality);
  // Stores the new quality and compares it with the old one in one step. A new base that comes out
  // the same after customizing ends here, and no viewer is touched.
  if (std::exchange(defaults.m_DefaultDynamicQualityWithCusto, quality) == quality) return;
  FindViewer([&quality](QORVizViewer*, l_QORSupport& letter) {
    // A support that was given its own dynamic quality keeps it.
    if (!letter.IsDefaultDynamicRenderingQuality()) return false;
    letter.GetSupport().SetDynamicRenderingQuality(quality);
    // Marks the support as following the default once the new quality is in, so that the next
    // change reaches it as well.
    letter.SetDefaultDynamicRenderingQuality();
    // False keeps FindViewer going, because more than one viewer may follow the default.
    return false;
  });
}

// Reads the current quality of the still view into a local copy and applies it to the moving view.
// It is done once: later changes to the still view need another call.
void QORVisRenderingQualityManager::UpdateDynamicWithStaticQuality(QORSupport& support) {
  VisQualityData still;
  support.GetLetter().GetCurrentQuality(VisQuality::Static, still);
  support.GetLetter().ModifyQuality(VisQuality::Dynamic, still);
}

// Highlight.

void QORVisRenderingQualityManager::SetHighlightRendering(QORSupport& support, int kind,
                                                          const HighlightData& data) {
  support.GetLetter().SetHighlightRendering(kind, data);
}

const HighlightData& QORVisRenderingQualityManager::getHighlightRendering(const QORSupport& support,
                                                                          int kind) {
  return support.GetLetter().GetHighlightRendering(kind);
}

// Changes just the caller's data. It reaches a support through SetHighlightRendering or a push.
void QORVisRenderingQualityManager::UpdateHighlightDataFromMode(unsigned mode, HighlightData& data) {
  UpdateFromMode(mode, HighlightData::Highlight, data);
}

void QORVisRenderingQualityManager::PushHighlightRenderingMode(QORSupport& support, unsigned mode) {
  PushMode(support, mode, HighlightData::Highlight);
}

// Pushes the data exactly as given, where the overload with a mode derives it from what is
// current.
void QORVisRenderingQualityManager::PushHighlightRenderingMode(QORSupport& support,
                                                               const HighlightData& data) {
  support.GetLetter().PushHighlightRendering(HighlightData::Highlight, data);
}

// Takes back one push of the highlight. Prehighlight pushes are addressed by their own context and
// need PopPreHighlightRenderingMode.
void QORVisRenderingQualityManager::PopHighlightRenderingMode(QORSupport& support) {
  support.GetLetter().PopHighlightRendering(HighlightData::Highlight);
}

// The same modes as for the highlight, but computed for the PreHighlight context, so one mode may
// give different data in the two.
void QORVisRenderingQualityManager::UpdatePreHighlightDataFromMode(unsigned mode, HighlightData& data) {
  UpdateFromMode(mode, HighlightData::PreHighlight, data);
}

void QORVisRenderingQualityManager::PushPreHighlightRenderingMode(QORSupport& support, unsigned mode) {
  PushMode(support, mode, HighlightData::PreHighlight);
}

void QORVisRenderingQualityManager::PushPreHighlightRenderingMode(QORSupport& support,
                                                                  const HighlightData& data) {
  support.GetLetter().PushHighlightRendering(HighlightData::PreHighlight, data);
}

void QORVisRenderingQualityManager::PopPreHighlightRenderingMode(QORSupport& support) {
  support.GetLetter().PopHighlightRendering(HighlightData::PreHighlight);
}

// Picking on the GPU.

void QORVisRenderingQualityManager::ActivateGPUPicking(QORSupport& support, unsigned on,
                                                       const QORVisGPUPickingData& data) {
  // Any number but 0 switches it on, so 2 counts the same as 1.
  support.GetLetter().ActivateGPUPicking(on != 0, data);
}

void QORVisRenderingQualityManager::PushActivateGPUPicking(QORSupport& support, unsigned on,
                                                           const QORVisGPUPickingData& data) {
  support.GetLetter().PushActivateGPUPicking(on != 0, data);
}

// Ends one PushActivateGPUPicking. ActivateGPUPicking is no push and needs no pop.
void QORVisRenderingQualityManager::PopActivateGPUPicking(QORSupport& support) {
  support.GetLetter().PopActivateGPUPicking();
}

int QORVisRenderingQualityManager::IsGPUPickingActivated(const QORSupport& support) {
  return support.GetLetter().IsGPUPickingActivated();
}

bool QORVisRenderingQualityManager::IsGPUPickingOverridden(const QORSupport& support) {
  return support.GetLetter().IsGPUPickingOverridden();
}

const QORVisGPUPickingData& QORVisRenderingQualityManager::GetGPUPickingData(const QORSupport& support) {
  return support.GetLetter().GetGPUPickingData();
}

// Colours and ways to draw.

void QORVisRenderingQualityManager::ActivateICCProfile(QORSupport& support, const QORVisICCProfile& profile) {
  support.GetLetter().ActivateICCProfile(profile);
}

void QORVisRenderingQualityManager::DeactivateICCProfile(QORSupport& support) {
  support.GetLetter().DeactivateICCProfile();
}

HRESULT QORVisRenderingQualityManager::GetICCProfile(const QORSupport& support, QORVisICCProfile& profile) {
  return support.GetLetter().GetICCProfile(profile);
}

bool QORVisRenderingQualityManager::IsICCProfileActivated(const QORSupport& support) {
  return support.GetLetter().IsICCProfileActivated();
}

// The answer is whether the GammaCorrection algorithm is activated in this support, so two
// supports may differ.
bool QORVisRenderingQualityManager::IsGammaCorrectionAvailable(const QORSupport& support) {
  return support.GetLetter().IsAlgoActivated(QORVisAlgo::GammaCorrection);
}

void QORVisRenderingQualityManager::SetMulticolorCapping(QORSupport& support, bool on) {
  support.GetLetter().SetMultiColorCapping(on);
}

bool QORVisRenderingQualityManager::GetMulticolorCapping(const QORSupport& support) {
  return support.GetLetter().GetMultiColorCapping();
}

void QORVisRenderingQualityManager::ActivateAlternateRepVisu(QORSupport& support, bool on) {
  support.GetLetter().ActivateAlternateRepVisu(on);
}

bool QORVisRenderingQualityManager::IsAlternateRepVisuActivated(const QORSupport& support) {
  return support.GetLetter().IsAlternateRepVisuActivated();
}

void QORVisRenderingQualityManager::ForceActivateOptimizedRendering(QORSupport& support, bool on) {
  support.GetLetter().ForceActivateOptimizedRendering(on);
}

bool QORVisRenderingQualityManager::IsOptimizedRenderingForced(const QORSupport& support) {
  return support.GetLetter().IsOptimizedRenderingForced();
}

void QORVisRenderingQualityManager::RequestTransparencyInZMap(QORSupport& support, bool on) {
  support.GetLetter().RequestTranspInZMap(on);
}

// Ray tracing, see QORVisRayTracingUtils.

void QORVisRenderingQualityManager::ActivateRayTracing(QORSupport& support, const char* factoryName) {
  QORVisRayTracingUtils::ActivateRayTracing(support, factoryName);
}

bool QORVisRenderingQualityManager::IsRayTracingActivated(const QORSupport& support) {
  return QORVisRayTracingUtils::IsRayTracingActivated(support);
}

bool QORVisRenderingQualityManager::IsRayTracerWorking(const QORSupport& support) {
  return QORVisRayTracingUtils::IsRayTracerWorking(support);
}

void QORVisRenderingQualityManager::GetRayTracingFactoryName(const QORSupport& support, QORString& name) {
  QORVisRayTracingUtils::GetRayTracingFactoryName(support, name);
}

bool QORVisRenderingQualityManager::IsRayTracingViewModeAvailable() {
  return QORVisRayTracingUtils::IsRayTracingViewModeAvailable();
}

// Goes to the letter directly, unlike the calls around it, as QORVisRayTracingUtils has no such
// method.
void QORVisRenderingQualityManager::EnableRTVM(QORSupport& support) {
  support.GetLetter().EnableRTVM();
}

const QORVisRayTracingProperties& QORVisRenderingQualityManager::GetRayTracingProperties(
    const QORSupport& support) {
  return QORVisRayTracingUtils::GetRayTracingProperties(support);
}

void QORVisRenderingQualityManager::SetRayTracingProperties(QORSupport& support,
                                                            const QORVisRayTracingProperties& properties) {
  QORVisRayTracingUtils::SetRayTracingProperties(support, properties);
}

void QORVisRenderingQualityManager::UpdateRayTracingProperties(QORSupport& support) {
  QORVisRayTracingUtils::UpdateProperties(support);
}

// The support is const, yet its letter is changed: GetLetter gives a letter that can be modified
// even from a const support.
void QORVisRenderingQualityManager::SetRayTracingBatchPreviewMode(const QORSupport& support, unsigned width,
                                                                  unsigned height) {
  QORVisRayTracingUtils::SetBatchPreviewMode(support, width, height);
}

void QORVisRenderingQualityManager::UnsetRayTracingBatchPreviewMode(const QORSupport& support) {
  QORVisRayTracingUtils::UnsetBatchPreviewMode(support);
}

void QORVisRenderingQualityManager::ActivateRayTracingWarning(bool on) {
  QORVisRayTracingUtils::ActivateWarning(on);
}

bool QORVisRenderingQualityManager::ShowRayTracingWarning(QORCommand* parent) {
  return QORVisRayTracingUtils::ShowWarning(parent);
}

// The second argument is dropped, so asking for view 3 also gives view 0. The caller owns the
// picture and has to be ready for null.
QORPixelImage* QORVisRenderingQualityManager::GenerateRayTracingPicture(const QORSupport& support, unsigned) {
  return QORVisRayTracingUtils::GeneratePictureFromCurrentResult(support, 0);
}

// Switches on both algorithms for a traced picture and the view mode itself, then hands over the
// picture last, when the letter is already set up to show it. No factory is chosen on the way.
void QORVisRenderingQualityManager::ActivateFakeRayTracing(QORSupport& support,
                                                           const IVisTexturePtr& picture) {
  l_QORSupport& letter = support.GetLetter();
  letter.ActivateAlgo(QORVisAlgo::RayTracingResult, 1);
  letter.ActivateAlgo(QORVisAlgo::RayTracingOutput, 1);
  letter.EnableRTVM();
  support.SetViewMode(QORViewRayTracing, 1);
  letter.SetFakeRayTracing(picture);
}

// The result is S_OK whatever the letter does, so it tells a caller nothing; sQORVisGetDynamicMode
// gives the actual state.
HRESULT sQORVisForceDynamicMode(QORSupport& support, int on) {
  support.GetLetter().ForceDynamicMode(on);
  return S_OK;
}

int sQORVisGetDynamicMode(const QORSupport& support) {
  return support.GetLetter().IsDynamicMode();
}
