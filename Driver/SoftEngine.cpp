#include "SoftEngine.h"

#include <algorithm>
#include <mutex>

#include "SoftEngineView.h"
#include "culling/QORCullingRender.h"
#include "graph/QORGraphRevision.h"
#include "occurrence/VisSGObserverManager.h"
#include "render/QORRepRender.h"
#include "render/QORWorldScale.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// They never end, as supports may outlast the globals of the driver.
static std::vector<SoftEngine*>& GetEngines() {
  static auto& engines = *new std::vector<SoftEngine*>;
  return engines;
}

// Windows may be drawn on different threads. They observe the scene that they share one after the other, and
// not while another culls it: both make what reps keep for drawing.
static QORMutex& GetMutex() {
  return QORCullingRender::GetCullingMutex();
}

SoftEngine::SoftEngine(QORSupport& support, QORVisGPUStorageManager& storages)
    : _support(support), _storages(storages) {
  const std::lock_guard lock(GetMutex());
  GetEngines().push_back(this);
}

SoftEngine::~SoftEngine() {
  const std::lock_guard lock(GetMutex());
  _views.clear();
  std::erase(GetEngines(), this);
}

SoftEngine* SoftEngine::Find(const QORViewpoint& viewpoint) {
  const std::lock_guard lock(GetMutex());
  const auto found = std::ranges::find_if(GetEngines(), [&](const SoftEngine* engine) {
    return std::ranges::count(engine->_support.GetListOfViewpoint(), &viewpoint) != 0;
  });
  return found == GetEngines().end() ? nullptr : *found;
}

bool SoftEngine::Serves() const {
  constexpr int Outlining = QORViewOutlines | QORViewHiddenLines | QORViewMonochromeFaces;
  QORMathPointf* points;
  QORMathDirectionf* normals;
  // Nobody tells when one of these changes.
  const bool hasOwnStyles = _support.GetLetter().GetCustomRenderingStyle();
  const auto isSpecial = [&](QORViewpoint* viewpoint) {
    const QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint);
    return viewpoint->GetPLMViewMode() >= 0 ||
           (main && (hasOwnStyles || !(main->GetWorldScale() == QORNoWorldScale)));
  };
  return std::ranges::none_of(_support.GetListOfViewpoint(), isSpecial) && !_support.ViewMode(Outlining) &&
         _support.GetBoxNbPlane() == 0 && _support.Get2DMode() == QORVis2DModeOff &&
         !_support.GetLetter().IsRayTracingActivated() && _support.GetSeeThruMode() == 0 &&
         _support.GetOcclusionMode() == 0 && _support.GetClippingPlaneInfo(&points, &normals) == 0;
}

void SoftEngine::BeginFrame() {
  const std::lock_guard lock(GetMutex());
  std::vector<std::unique_ptr<SoftEngineView>> followed;
  for (QORViewpoint* const viewpoint : _support.GetListOfViewpoint()) {
    QOR3DBagRep* const bag = viewpoint->Is3D() ? static_cast<QOR3DViewpoint*>(viewpoint)->GetBag() : nullptr;
    if (!bag) continue;
    const auto known =
        std::ranges::find_if(_views, [&](const auto& view) { return view && view->Follows(*bag); });
    followed.push_back(known != _views.end() ? std::move(*known)
                                             : std::make_unique<SoftEngineView>(_support, _storages, *bag));
  }
  _views = std::move(followed);
  _isActive = Serves();
  _picture = 0;
  CatchUp();
}

uint64_t SoftEngine::CatchUp() {
  const std::lock_guard lock(GetMutex());
  static uint64_t lastPicture = 0;
  bool isEdited = _picture == 0;
  for (auto& view : _views) {
    isEdited |= view->CatchUp();
    if (!view->IsOutdated()) continue;
    auto& bag = static_cast<QOR3DBagRep&>(*view->GetObserver().GetRootRep());
    view.reset();
    view = std::make_unique<SoftEngineView>(_support, _storages, bag);
    view->CatchUp();
  }
  if (isEdited) _picture = ++lastPicture;
  return _picture;
}

void SoftEngine::LeaveOut(QORRepRender& render) const {
  if (!_isActive) return;
  render.SetIgnoreCompiledRep(1);
  for (const auto& view : _views) render.RegisterObserverForCompiledRep(&view->GetObserver());
}

SoftEngineView* SoftEngine::FindView(QOR3DViewpoint& viewpoint) const {
  const VisSGOccurrenceObserver* const observer = VisSGObserverManager::GetObserver(viewpoint);
  const auto found = std::ranges::find_if(_views, [observer](const auto& view) {
    return observer && view->GetObserver().GetRootRep() == observer->GetRootRep();
  });
  return found == _views.end() ? nullptr : found->get();
}

SoftEngine::Presentation::Presentation(SoftEngine* engine, QORViewpoint* viewpoint) {
  if (!engine || !engine->_isActive || !viewpoint || !viewpoint->Is3D()) return;
  _viewpoint = static_cast<QOR3DViewpoint*>(viewpoint);
  const std::lock_guard lock(GetMutex());
  // Recording may move vertices that another place of the same part was recorded with.
  for (uint64_t vertices = 0; vertices != QORGraphRevision::MappedVertices.Get();) {
    vertices = QORGraphRevision::MappedVertices.Get();
    if (_view) _view->Hide(*_viewpoint);
    _edits.reset();
    // Since this frame began, others may have changed what reps keep for drawing.
    engine->CatchUp();
    _view = engine->FindView(*_viewpoint);
    if (!_view) return;
    _edits.emplace(_view->GetObserver().GetRootRepRef());
    _view->Show(*_viewpoint);
  }
}

SoftEngineBlock* SoftEngine::Presentation::FindBlock(const QORDisplayList& displayList) const {
  return _view ? _view->FindBlock(displayList) : nullptr;
}

SoftEngine::Presentation::~Presentation() {
  if (_view) _view->Hide(*_viewpoint);
}
