// What a support's letter does around the frames: it watches the scene, and keeps the state of picking on the
// GPU and of ray tracing.

#include <cstdlib>
#include <mutex>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisAmbiance.h"
#include "bounds/QORMeasuredSurface.h"
#include "culling/QORCullingRender.h"
#include "environment/QORVisIntrospectionRender.h"
#include "graph/QORSGHelper.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "quality/VisQualityTools.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORVisCamera.h"
#include "scenegraph/QORVisSceneImpl.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "support/QORSupportEnvironmentBinding.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Sessions that were recorded before there was picking on the GPU are replayed without it.
bool SessionAllowsGPUPicking() {
  QORRecord* const record = QORRecord::GetMain();
  // A recording notes the level when it is made, so that its replay can tell that picking was
  // available.
  if (record && record->IsCapture()) record->SetSoftwareRecordLevel("VisGPUPicking", 2);
  if (!record || !record->IsReplay()) return true;
  // A recording without this level leaves the 0 in place, which means no picking on the GPU.
  int level = 0;
  record->GetSoftwareRecordLevel("VisGPUPicking", level);
  return level != 0;
}

}  // namespace

// The scene.

void l_QORSupport::RefreshFromScene() {
  const QORVisSceneImpl* first = nullptr;
  // The list of viewpoints ends with a null pointer, and that is what stops the loop.
  for (int i = 0; QORViewpoint* const any = _support.GetListOfViewpoint()[i]; ++i) {
    QOR3DViewpoint* const viewpoint = QOR3DViewpoint::AsMain(any);
    QORSceneGraph* const graph = viewpoint ? viewpoint->GetSceneGraph() : nullptr;
    const QORVisSceneImpl* const scene = graph ? graph->GetImpl()->GetVisSceneImpl() : nullptr;
    // Each viewpoint takes the camera of its own scene, but the support has one environment, so
    // the ambiance comes from the first scene found.
    if (!first) first = scene;
    if (const auto camera = QORHold(scene ? scene->GetCameraFromID(scene->GetActiveCamera()) : nullptr))
      camera->ApplyTo(*viewpoint);
  }
  // Without any scene the binding stays as it is.
  if (!first) return;
  if (const auto ambiance = QORHold(first->GetAmbianceFromID(first->GetActiveAmbiance()))) {
    // One binding serves as long as the scene has an active ambiance. It is kept when the scene
    // goes from one ambiance to another, because SetAmbiance may have left an environment in it.
    if (!_sceneAmbiance) _sceneAmbiance = std::make_unique<QORSupportEnvironmentBinding>(_support, nullptr);
    _sceneAmbiance->Show(*ambiance);
  } else if (const auto ended = std::move(_sceneAmbiance)) {
    ended->Apply();
  }
}

void l_QORSupport::UpdateIntrospectionData() {
  _InvalidViewpointList();  // a viewpoint may have become the main one since it was added
  // Called for its effect only: the result of the stack has to be up to date before anything is
  // measured.
  GetResultInfEnv();
  if (_introspectionRequested) {
    const unsigned former = _introspection;
    _support.UpdateIntrospection();
    // The request may change the bits. Data measured for other bits are of no use, so a change
    // forces the update, while the same bits let the former data stand.
    if (_introspection != former) ForceFlagToUpdate(QORSupportUpdateWatcher::Introspection);
    _introspectionRequested = false;
  }
  if (!_introspection) return;
  QOR3DViewpoint* const main = QORSGHelper::GetMain3DViewpoint(&_support);
  const int viewMode = QORGetMeasuredViewMode(_support.GetViewMode());
  // Data are kept if they were measured in the same view mode and show space and are still up to
  // date. Outdated data are also kept while the view moves, unless measuring in motion was asked
  // for; _introspectionEachFrame skips all of these tests.
  if (!_introspectionEachFrame) {
    const bool isOfView = _introspectionData && viewMode == _introspectionData->GetMeasuredViewMode() &&
                          (!main || main->IsShowSpace() == _introspectionData->IsOfShowSpace());
    if (isOfView && GetUpToDateFlag(QORSupportUpdateWatcher::Introspection)) return;
    if (!_introspectionInDynamic && IsDynamicMode()) return;
  }
  // Held to the end of the method, so that no culling that takes this mutex runs during the
  // measure.
  const std::lock_guard lock(QORCullingRender::GetCullingMutex());
  QORVisIntrospectionRender render(_support, static_cast<int>(_introspection));
  if (main) render.Measure(*main);
  _introspectionData = render.UpdateData();
  _introspectionData->SetMeasuredViewMode(viewMode);
  if (main) _introspectionData->SetOfShowSpace(main->IsShowSpace());
  // Set last, once the data and the modes they belong to are stored, since the test above relies
  // on all of them.
  SetUpToDateFlag(QORSupportUpdateWatcher::Introspection);
}

HRESULT l_QORSupport::GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const {
  // Until a first measure there is no box, and min and max stay untouched.
  if (!_introspectionData) return E_FAIL;
  _introspectionData->GetBB(min, max);
  return S_OK;
}

void l_QORSupport::DefineIntrospection(unsigned bits, unsigned alsoInDynamic) {
  _introspection = bits;
  _introspectionInDynamic = alsoInDynamic;
}

void l_QORSupport::IntrospectionType(unsigned& bits, unsigned& alsoInDynamic) const {
  bits = _introspection;
  alsoInDynamic = _introspectionInDynamic;
}

void l_QORSupport::LockUpdateWatcher() {
  // The mutex guards only the call itself. The watcher stays locked after the return, until
  // UnlockUpdateWatcher.
  const std::lock_guard lock(_watcherMutex);
  _watcher.Lock();
}

void l_QORSupport::UnlockUpdateWatcher() {
  const std::lock_guard lock(_watcherMutex);
  _watcher.Unlock();
}

void l_QORSupport::_InvalidViewpointList() {
  _watcher.Refresh(_support.GetListOfViewpoint());
  _rayTracer.InvalidViewpoints();
}

// Picking on the GPU.

void l_QORSupport::ActivateGPUPicking(bool on, const QORVisGPUPickingData& data) {
  static const char* const forced = QORGetEnv("VIS_GPU_PICKING");
  if (forced) {
    if (std::atoi(forced) == 0 || _gpuPicking) return;
    on = true;
  }
  if (!SessionAllowsGPUPicking()) return;
  // Stored before the test below, so new data are taken over even when picking was on already.
  _gpuPickingData = data;
  if (std::exchange(_gpuPicking, on) == on) return;
  // The handler is made at the first activation and kept after picking is turned off; it is reset
  // at each change, so that identifiers of an earlier period aren't used again.
  if (on && !_occurrenceIds) _occurrenceIds = std::make_shared<VisSGUniqueOccurrenceIDHandler>(_support);
  if (_occurrenceIds) _occurrenceIds->Reset();
  _support.SetUpdatePassAlgoFlag(1);
  // Picking on the GPU asks for frames of its own in AddDrawSteps, so the steps must be computed
  // again.
  ComputeDeferredDraw();
}

void l_QORSupport::PushActivateGPUPicking(bool on, const QORVisGPUPickingData& data) {
  // The entry is pushed even if the activation is refused, so that each pop finds its push.
  m_GPUPickingStack.emplace_back(on, data);
  ActivateGPUPicking(on, data);
}

void l_QORSupport::PopActivateGPUPicking() {
  if (!QORCheckTrue(m_GPUPickingStack.size())) return;
  m_GPUPickingStack.pop_back();
  // The entry below comes back into force, or the general setting with default data if none is
  // left. After pushing on and then off, the first pop turns picking on again and the second
  // returns to the general setting.
  if (m_GPUPickingStack.empty())
    ActivateGPUPicking(QORGetGPUPicking() != 0, {});
  else
    ActivateGPUPicking(m_GPUPickingStack.back().first, m_GPUPickingStack.back().second);
}

// Ray tracing.

void l_QORSupport::EnableRTVM() {
  using Tools = VisQualityTools;
  if (Tools* const tools = Tools::GetTools(Tools::GIStaticTools)) {
    // The tools hear of the new render mode before their preset is updated.
    tools->Dispatch(Tools::RENDERMODE_MODIFIED());
    tools->UpdateGIPresetWithOVL(VisQuality::Static);
  }
  for (const Tools::ToolsType type : {Tools::GIDynamicTools, Tools::GIBatchTools}) {
    if (Tools* const tools = Tools::GetTools(type)) tools->UpdateGIPresetWithOVL(VisQuality::Dynamic);
  }
  _rayTracingViewModeEnabled = true;
}

void l_QORSupport::ActivateRayTracing(bool on, QORVisSupportRayTracer::EMode mode) {
  // The state is compared before and after, because on speaks for one mode only and need not
  // change whether the tracer is active as a whole. Sprites are thus forced once at the start and
  // released once at the end.
  const bool wasActivated = IsRayTracingActivated();
  _rayTracer.Activate(on, mode, _support);
  if (IsRayTracingActivated() == wasActivated) return;
  // Its pictures reach the window as sprites.
  ForceSpritesGeneration(!wasActivated);
  ForceSpritesActivation(!wasActivated);
}

void l_QORSupport::ActivateRayTracingClapMode(bool on) {
  ActivateRayTracing(on, QORVisSupportRayTracer::ClapMode);
  UpdateDefaultMaterialApplication();
}

void l_QORSupport::SetClapRayTracingFactoryName(const char* name) {
  _rayTracer.SetClapFactoryName(name);
  _rayTracer.UpdateRayTracer(_support);
}

void l_QORSupport::ComputeRayTracing(bool deferred) {
  if (!IsRayTracingActivated()) return;
  // The scene's change is passed on and marked as seen before the step is tested, so it isn't lost
  // when this call returns early; the tracer keeps its geometry marked as invalid.
  if (!GetUpToDateFlag(QORSupportUpdateWatcher::RayTracingGeometry)) {
    _rayTracer.InvalidGeometry();
    SetUpToDateFlag(QORSupportUpdateWatcher::RayTracingGeometry);
  }
  // A deferred call does its work only in a step of ray tracing; a direct call doesn't look at the
  // steps.
  if (deferred && GetCurrentDeferredStep() != QORVisDeferredDrawStack::RayTracingStep) return;
  // A direct call stands alone, so it counts as both dynamic and initial. A deferred one takes
  // both from its current step.
  const bool dynamic = !deferred || _deferredDraw.IsDynamicStep(),
             init = !deferred || _deferredDraw.IsInitStep();
  const bool complete = _rayTracer.Compute(deferred, dynamic, dynamic, init, _support, _subSupportData);
  if (!deferred) return;
  // Else the host would wait for ever for a picture that doesn't come.
  const bool ends = complete || _rayTracer.HasFailed() ||
                    GetRayTracingProperties().staticQuality.state != QORVisRayTracingQuality::On;
  if (ends) _deferredDraw.ForceStepToFinish();
  // The window is drawn only when there is something new to show. A picture that is finished,
  // failed or unwanted also counts, so that the last state is drawn before the step ends.
  if (ends || _rayTracer.IsVisuRefreshNecessary()) {
    _deferredDraw.ForceDrawOnNextStep();
    _deferredDraw.UnlockCurrentStep();
  }
}

bool l_QORSupport::IsPipeliningActivated() const {
  // Pipelining gives way only when ray tracing also draws the moving view; with ray tracing for
  // still views alone it stays on.
  return _pipelining && !(IsRayTracingActivated() &&
                          GetRayTracingProperties().dynamicQuality.state == QORVisRayTracingQuality::On);
}

bool l_QORSupport::IsRayTracingActivatedInCurrentMode() const {
  const QORVisRayTracingProperties& properties = _rayTracer.GetProperties();
  if (!IsRayTracingActivated() || properties.usage == QORVisRayTracingProperties::Unused) return false;
  // The answer follows the motion of the view: with the dynamic quality off and the static one on,
  // it is false while the view moves and true once it rests.
  return (IsDynamicMode() ? properties.dynamicQuality : properties.staticQuality).state ==
         QORVisRayTracingQuality::On;
}

void l_QORSupport::SetClapRayTracingProperties(const QORVisRayTracingProperties& properties) {
  // The order matters: the tracer takes the properties, the support then updates its own from
  // them, and only after that are the steps computed, since AddRayTracingSteps reads the
  // properties.
  _rayTracer.SetClapProperties(properties);
  UpdateRaytracingProperties();
  if (IsRayTracingActivated()) ComputeDeferredDraw();
}
