#include "SoftEngine.h"

#include <algorithm>

#include "SoftEngineView.h"
#include "occurrence/VisSGObserverManager.h"
#include "render/QORRepRender.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

SoftEngine::SoftEngine() = default;
SoftEngine::~SoftEngine() = default;

bool SoftEngine::Serves(const QORSupport& support) {
  QORMathPointf* points;
  QORMathDirectionf* normals;
  return support.GetBoxNbPlane() == 0 && support.Get2DMode() == QORVis2DModeOff &&
         support.GetSeeThruMode() == 0 && support.GetOcclusionMode() == 0 &&
         support.GetClippingPlaneInfo(&points, &normals) == 0;
}

void SoftEngine::BeginFrame(QORSupport& support, QORVisGPUStorageManager& storages) {
  std::vector<std::unique_ptr<SoftEngineView>> followed;
  for (QORViewpoint* const viewpoint : support.GetListOfViewpoint()) {
    QOR3DBagRep* const bag = viewpoint->Is3D() ? static_cast<QOR3DViewpoint*>(viewpoint)->GetBag() : nullptr;
    if (!bag) continue;
    const auto known =
        std::ranges::find_if(_views, [&](const auto& view) { return view && view->Follows(*bag); });
    followed.push_back(known != _views.end() ? std::move(*known)
                                             : std::make_unique<SoftEngineView>(support, storages, *bag));
  }
  _views = std::move(followed);
  for (const auto& view : _views) view->CatchUp();
  _isActive = Serves(support);
}

void SoftEngine::LeaveOut(QORRepRender& render) const {
  if (!_isActive) return;
  render.SetIgnoreCompiledRep(1);
  for (const auto& view : _views) render.RegisterObserverForCompiledRep(&view->GetObserver());
}

SoftEngine::Presentation::Presentation(const SoftEngine* engine, QORViewpoint* viewpoint) {
  if (!engine || !engine->_isActive || !viewpoint || !viewpoint->Is3D()) return;
  const VisSGOccurrenceObserver* const observer = VisSGObserverManager::GetObserver(*viewpoint);
  for (const auto& view : engine->_views) {
    if (observer && view->GetObserver().GetRootRep() == observer->GetRootRep()) _view = view.get();
  }
  _viewpoint = static_cast<QOR3DViewpoint*>(viewpoint);
  if (_view) _view->Show(*_viewpoint);
}

SoftEngine::Presentation::~Presentation() {
  if (_view) _view->Hide(*_viewpoint);
}
