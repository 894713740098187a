// How many frames a picture of a support takes, and whether its view moves.

#include <algorithm>
#include <climits>
#include <utility>

#include "System/QORGetEnv.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORVisInfiniteEnvironmentStack.h"
#include "quality/VisCustomizers.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QORViewpoint.h"

namespace {

using Environment = QORVisInfiniteEnvironment;
using Steps = QORVisDeferredDrawStack;

// The tool fills the pointer through its argument, and it stays null if the tool sets nothing, so
// callers test it before use.
QORVisualizationDeferredScheduler* GetScheduler() {
  QORVisualizationDeferredScheduler* scheduler = nullptr;
  HalvornToVisuFConnectTool::Get_QORVisualizationDeferredScheduler(scheduler);
  return scheduler;
}

// The frames over which the maps of the sky lighting are filtered.
int CountLightingFrames(const Environment& environment) {
  QORVisProceduralIBLData lighting;
  if (FAILED(environment.GetSkyLightingData(lighting))) return 0;
  // The longer of the two filterings decides: 8 diffuse steps and 32 specular ones give 32 frames.
  // The clamp keeps the count within an int and turns a negative one into 0, which callers take as
  // no lighting step at all.
  const int64_t frames =
      std::max(lighting.ComputeDiffuseDeferredNumStep(), lighting.ComputeSpecularDeferredNumStep());
  return static_cast<int>(std::clamp<int64_t>(frames, 0, INT_MAX));
}

// The frames until high-quality ambient occlusion has all its samples.
unsigned CountOcclusionFrames(const VisQualityData& quality, const VisRTAOInfo& info) {
  constexpr float SamplesByLevel[] = {5, 15, 100, 200, 10};
  constexpr uint32_t MaxSamples = 65536, MaxFrames = 900;
  // The level is used as an index, so one beyond the table, or a negative one after the cast,
  // takes the last entry. Level 1 with a sampling factor of 2 gives 15 * (2 * 0.5) = 15 samples a
  // frame; with a sample limit of 300 that makes 300 * 5 / 15 = 100 frames.
  const float samples = SamplesByLevel[std::min(static_cast<uint32_t>(quality.HQAOMinQuality), 4u)] *
                        (info.samplingFactor * 0.5f);
  // A factor of zero or less gives no samples. The division below then uses 1 instead of 0, and
  // MaxFrames bounds the result.
  const uint32_t perFrame = samples > 0 ? static_cast<uint32_t>(std::min<float>(samples, INT_MAX)) : 0;
  return std::min(std::min(MaxSamples - perFrame, info.sampleLimit * 5) / std::max(perFrame, 1u), MaxFrames);
}

bool AccumulatesReflections(const Environment& environment, const VisQualityData& quality) {
  QORVisSSRData reflections;
  if (FAILED(environment.GetReflectedLightingData(reflections))) return false;
  // This works on the local copy, with what the quality asks for the ground and between objects,
  // so the answer depends on the quality as well as on the environment.
  VisCustomizeReflections::DegradeScreenSpaceReflections(
      reflections, VisCustomizeReflections::Quality::Unlimited, quality.GroundReflMode == VisQuality::SSR,
      quality.InterObjReflMode == VisQuality::SSR);
  return reflections.IsStochasticSSRActive() && reflections.IsSSRTemporalActive();
}

bool AdaptsToLight(const Environment& environment) {
  // Exposure data that is absent or of another kind makes the cast give null, which counts as no
  // adaptation.
  const auto* const exposure = dynamic_cast<const QORVisExposureAutomaticData*>(
      environment.GetExtendedData()->ColorProcessing().GetExposureData());
  return exposure && exposure->_eyeAdaptation;
}

}  // namespace

// Builds the whole sequence of steps anew from the present settings, so whatever changes one of
// these settings has to call it again, as ActivateGPUPicking and ActivateContinuousDraw do. Steps
// and _needsDeferredDraw are cleared first because the Add methods only add to them, and
// ComputeSteps comes once all of them are in.
void l_QORSupport::ComputeDeferredDraw() {
  _deferredDraw.ResetSteps();
  _needsDeferredDraw = false;
  const Environment* const environment =
      _support._environments ? _support._environments->GetInfEnv(QORVisInfiniteEnvironmentStack::Result)
                             : nullptr;
  const int lightingFrames = environment ? CountLightingFrames(*environment) : 0;
  if (IsRayTracingActivated())
    AddRayTracingSteps(lightingFrames);
  else
    AddDrawSteps(environment, lightingFrames);
  _deferredDraw.ComputeSteps();
  // The window is handed to the scheduler only when the new sequence has something to draw, hence
  // after ComputeSteps.
  if (QORVisualizationDeferredScheduler* const scheduler = GetScheduler();
      scheduler && _deferredDraw.IsActivated())
    HalvornToVisuFConnectTool::AddDeferredWindow(scheduler, &_support);
}

// Ray tracing always needs deferred drawing, whatever the version. With 16 lighting frames, a
// dynamic quality that isn't On and a transition, versions above 2 get 16 dynamic draws, one more
// dynamic draw, then the two steps of ray tracing.
void l_QORSupport::AddRayTracingSteps(int lightingFrames) {
  _needsDeferredDraw = true;
  if (QORVisBaseEnv::GetDeferredDrawVersion() > 2) {
    // What is shown until the first traced picture comes.
    const QORVisRayTracingProperties& properties = GetRayTracingProperties();
    const bool isRasterised = properties.dynamicQuality.state != QORVisRayTracingQuality::On;
    if (isRasterised && lightingFrames > 0)
      _deferredDraw.AddStep(Steps::DrawStep, lightingFrames,
                            Steps::Dynamic | Steps::KeepProgress | Steps::Sticky);
    if (!isRasterised || (properties.transition && properties.transitionFrames > 0))
      _deferredDraw.AddStep(Steps::DrawStep, 1, Steps::Dynamic);
  }
  _deferredDraw.AddStep(Steps::RayTracingStep, 1, Steps::Init);
  // ComputeRayTracing ends this step through ForceStepToFinish, once the picture is complete, has
  // failed or isn't wanted in static quality.
  _deferredDraw.AddStep(Steps::RayTracingStep, -1, Steps::Sticky);
}

void l_QORSupport::AddDrawSteps(const Environment* environment, int lightingFrames) {
  // If still and moving views differ in quality, or the ground is automatic, one more draw is
  // asked for. It doesn't set _needsDeferredDraw, unlike the conditions below.
  const VisQualityData& still = GetQualityInForce(VisQuality::Static);
  if (still != GetQualityInForce(VisQuality::Dynamic) || _support.HasAutomaticGround())
    _deferredDraw.SetMinimumDraw(1);

  VisRTReflectionsInfo reflections;
  GetRTReflectionsSettings(reflections);
  VisRTAOInfo occlusion;
  GetRTAOSettings(occlusion);
  // Each condition that holds asks for its own minimum of frames and marks the support as needing
  // deferred drawing, which IsDeferedDrawOnModificationsEnabled returns for versions above 4.
  const auto needs = [this](bool condition, unsigned frames) {
    if (!condition) return;
    _needsDeferredDraw = true;
    _deferredDraw.SetMinimumDraw(frames);
  };
  needs(still.Occlusion || _gpuPicking, 4);
  needs(GetGPUSectionProfileActivation(), 6);
  needs(still.AntiAliasing.PostProcessAA == VisAntialiasingInfo::Technique::TAA, 8);
  needs(still.AntiAliasing.PostProcessAA == VisAntialiasingInfo::Technique::Upscaling, 16);
  needs(reflections.mode == VisRTReflectionsInfo::Accumulated, 300);
  // The frames are counted even if the condition is false, since arguments are evaluated before
  // the call; CountOcclusionFrames must therefore cope with any settings.
  needs(_ComputeIBLShadowsActivation(still, _support, environment), CountOcclusionFrames(still, occlusion));
  needs(environment && AccumulatesReflections(*environment, still), 64);
  needs(environment && AdaptsToLight(*environment), 200);
  needs(!_continuousDraws.empty(), still.Occlusion ? 6 : 2);
  if (lightingFrames > 0) _deferredDraw.AddStep(Steps::DrawStep, lightingFrames, Steps::KeepProgress);
}

void l_QORSupport::NextDeferredStep(bool& draw) {
  // The callbacks come before NextStep because one that returns false restarts the sequence, and
  // the step taken here must already be that of the restarted one. The current step is read only
  // after NextStep has moved on.
  CallContinuousDrawCallbacks();
  _deferredDraw.NextStep(draw);
  if (GetCurrentDeferredStep() != Steps::RayTracingStep) return;
  _rayTracer.Reset();
  ComputeRayTracing(true);
}

int l_QORSupport::IsDrawingDeferredDraw() const {
  int drawing = 0;
  if (_deferredDraw.IsRunning()) HalvornToVisuFConnectTool::IsDrawingDeferredDraw(&_support, drawing);
  return drawing;
}

bool l_QORSupport::IsDeferedDrawOnModificationsEnabled() const {
  if (GetDynamicRenderingQuality().inForce) return true;
  // Later versions rely on what the last ComputeDeferredDraw found; earlier ones ask for the
  // present state of a shorter list of features.
  if (QORVisBaseEnv::GetDeferredDrawVersion() > 4) return _needsDeferredDraw;
  return GetGPUSectionProfileActivation() || IsRayTracingActivated() || _IsOcclusionEnabled() ||
         _gpuPicking || !_continuousDraws.empty();
}

// Continuous drawing.

VisDrawServices::Handle l_QORSupport::ActivateContinuousDraw(VisDrawServices::Callback callback) {
  // An empty callback gets end() as its handle, which DeactivateContinuousDraw ignores.
  if (!callback) return _continuousDraws.end();
  const VisDrawServices::Handle handle =
      _continuousDraws.insert(_continuousDraws.begin(), std::move(callback));
  ComputeDeferredDraw();
  return handle;
}

// The handle is looked for in the list before it is used, so end() does no harm and no steps are
// computed again for it.
void l_QORSupport::DeactivateContinuousDraw(VisDrawServices::Handle handle) {
  auto found = _continuousDraws.begin();
  while (found != _continuousDraws.end() && found != handle) ++found;
  if (found == _continuousDraws.end()) return;
  // While the callbacks run, the node is moved and not erased: a callback may deactivate itself,
  // and destroying it during its own call would pull its captures from under it. Splicing keeps
  // its address, by which the loop recognises it.
  if (_endedContinuousDraws)
    _endedContinuousDraws->splice(_endedContinuousDraws->end(), _continuousDraws, found);
  else
    _continuousDraws.erase(found);
  ComputeDeferredDraw();
}

void l_QORSupport::CallContinuousDrawCallbacks() {
  // A pointer that is already set means that a callback has led back here, and the loop must not
  // start again inside itself.
  if (_continuousDraws.empty() || _endedContinuousDraws) return;
  const QORViewpoint* const first = _support.GetListOfViewpoint()[0];
  const QORViewer* const viewer = first ? first->GetViewer() : nullptr;
  std::vector<const VisDrawServices::Callback*> due;
  // The loop runs over addresses taken beforehand, because callbacks may change the list. One that
  // is added meanwhile waits for the next call.
  for (const VisDrawServices::Callback& callback : _continuousDraws) due.push_back(&callback);

  std::list<VisDrawServices::Callback> ended;
  _endedContinuousDraws = &ended;
  // A callback that an earlier one has deactivated is found in ended by its address; it is skipped
  // and counts as wishing to go on.
  const bool goesOn = std::ranges::all_of(due, [&](const VisDrawServices::Callback* callback) {
    return std::ranges::any_of(ended, [callback](const auto& other) { return &other == callback; }) ||
           (*callback)(viewer);
  });
  _endedContinuousDraws = nullptr;
  if (!goesOn) _deferredDraw.InitSteps();
}

// The moving view.

int l_QORSupport::IsDynamicMode() const {
  int moving = 0;
  HalvornToVisuFConnectTool::IsDynamicMode(this, moving);
  return moving;
}

int l_QORSupport::IsDynamicModeOnDraw() const {
  // Read once per process; the variable counts by being set, whatever its value.
  static const bool notForRayTracing = QORGetEnv("RAYTRACING_NoDynamicModeOnDraw") != nullptr;
  return GetDynamicRenderingQuality().inForce || (IsRayTracingActivated() && !notForRayTracing);
}

void l_QORSupport::SetMotion(Motion motion, unsigned depth) {
  // The new depth is always stored, but the scheduler hears only of changes between zero and
  // non-zero: 0 to 1 starts the dynamic mode, 1 to 2 says nothing, 1 to 0 ends it. This keeps its
  // starts and ends in pairs for each motion.
  if ((std::exchange(_motions[motion], depth) != 0) == (depth != 0)) return;
  if (QORVisualizationDeferredScheduler* scheduler = GetScheduler())
    HalvornToVisuFConnectTool::ActivateDynamicMode(scheduler, depth != 0);
}

void l_QORSupport::NestMotion(Motion motion, int begin) {
  // An end without a beginning is ignored, else the unsigned depth would wrap round to a huge
  // value and the motion would never end.
  if (begin || _motions[motion] > 0) SetMotion(motion, begin ? _motions[motion] + 1 : _motions[motion] - 1);
}

// For those who know only the support.

void QORVisDeferredTools::InitDeferredDraw(QORSupport& support) {
  support.GetLetter().InitDeferredDraw();
}

void QORVisDeferredTools::NextDeferredStep(QORSupport& support, bool& draw) {
  support.GetLetter().NextDeferredStep(draw);
}
