#include "SoftEngine.h"

#include <algorithm>
#include <mutex>
#include <ranges>

#include "SoftEngineView.h"
#include "culling/QORCullingRender.h"
#include "graph/QORGraphRevision.h"
#include "occurrence/VisSGObserverRepStatusHandler.h"
#include "render/QORRepRender.h"
#include "render/QORWorldScale.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORPlainReps.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// Windows may be drawn on different threads. They observe the scene that they share one after the other, and
// not while another culls it: both make what reps keep for drawing.
static QORMutex& GetMutex() {
  return QORCullingRender::GetCullingMutex();
}

SoftEngine::SoftEngine(QORSupport& support, QORVisGPUStorageManager& storages)
    : _support(support), _storages(storages) {}

SoftEngine::~SoftEngine() {
  const std::lock_guard lock(GetMutex());
  _views.clear();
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
  _isActive = Serves();
  _picture = 0;
  CatchUp();
}

void SoftEngine::FollowRoots() {
  std::vector<std::unique_ptr<SoftEngineView>> followed;
  for (QORViewpoint* const viewpoint : _support.GetListOfViewpoint()) {
    QOR3DBagRep* const bag = viewpoint->Is3D() ? static_cast<QOR3DViewpoint*>(viewpoint)->GetBag() : nullptr;
    if (!bag) continue;
    for (QORRep* const root : FindRoots(*bag)) {
      const auto known = std::ranges::find_if(
          _views, [&](const auto& view) { return view && &view->GetBag() == bag && view->Follows(*root); });
      followed.push_back(known != _views.end()
                             ? std::move(*known)
                             : std::make_unique<SoftEngineView>(_support, _storages, *bag, *root));
    }
  }
  _views = std::move(followed);
}

static bool AddsNothing(const QOR3DBagRep& bag) {
  const QOR4x4Matrix* const matrix = bag.GetPlacement();
  return QORIsExactly<QOR3DBagRep>(bag) && QORPushesNothing(bag) &&
         bag.GetRepGAS() == QORGraphicAttributeSet() && !(matrix && !matrix->IsIdentity());
}

// Most windows show the same few reps, and each has them in a bag of its own. To begin anew takes long, so
// whoever has once followed a bag as a whole stays with it.
std::vector<QORRep*> SoftEngine::FindRoots(QOR3DBagRep& bag) const {
  constexpr int MostRoots = 8;
  const list<QORRep>& children = *bag.QOR3DBagRep::GetChildren();
  const bool isWhole = std::ranges::any_of(
      _views, [&](const auto& view) { return view && &view->GetBag() == &bag && view->Follows(bag); });
  if (isWhole || children.Size() == 0 || children.Size() > MostRoots || !AddsNothing(bag) ||
      _support.GetLetter().IsGPUPickingActivated())
    return {&bag};
  std::vector<QORRep*> roots;
  bool isCompiled;
  for (QORRep* const child : children)
    if (VisSGObserverDefaultRepStatusHandler().GetStatus(*child, isCompiled) !=
        VisSGObserverRepStatusHandler::NotObserved)
      roots.push_back(child);
  return roots;
}

uint64_t SoftEngine::CatchUp() {
  const std::lock_guard lock(GetMutex());
  const uint64_t structure = QORGraphRevision::Structure.Get();
  if (structure != _structure || _picture == 0) {
    FollowRoots();
    _structure = structure;  // not when that found no memory
  }
  static uint64_t lastPicture = 0;
  bool isEdited = _picture == 0;
  for (auto& view : _views) {
    isEdited |= view->CatchUp();
    if (!view->IsOutdated()) continue;
    view = std::make_unique<SoftEngineView>(_support, _storages, view->GetBag(),
                                            *view->GetObserver().GetRootRep());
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

bool SoftEngine::FollowsBelow(const QORRep& bag) const {
  return std::ranges::any_of(
      _views, [&](const auto& view) { return &view->GetBag() == &bag && !view->Follows(bag); });
}

const VisSGOccurrenceObserver* SoftEngine::FindObserver(const QORRep& root) const {
  const auto found = std::ranges::find_if(_views, [&](const auto& view) { return view->Follows(root); });
  return found == _views.end() ? nullptr : &(*found)->GetObserver();
}

std::vector<SoftEngineView*> SoftEngine::FindViews(QOR3DViewpoint& viewpoint) const {
  std::vector<SoftEngineView*> views;
  // The bag of a clone has that of its original as its only child.
  for (QORRep* bag = viewpoint.GetBag(); bag && views.empty();) {
    for (const auto& view : _views)
      if (&view->GetBag() == bag && view->GetObserver().HasRootNode()) views.push_back(view.get());
    const list<QORRep>* const children = bag->GetChildren();
    bag = children && children->Size() == 1 ? (*children)[0] : nullptr;
  }
  return views;
}

SoftEngine::Presentation::Presentation(SoftEngine* engine, QORViewpoint* viewpoint,
                                       const QORScissorStruct* window)
    : Presentation() {  // so that views that are shown are hidden when a later one throws
  if (!engine || !engine->_isActive || !viewpoint || !viewpoint->Is3D()) return;
  _viewpoint = static_cast<QOR3DViewpoint*>(viewpoint);
  const std::lock_guard lock(GetMutex());
  // Recording may move vertices that another place of the same part was recorded with, and places may go on
  // disagreeing about these.
  int left = 3;
  for (uint64_t vertices = 0; left > 0 && vertices != QORGraphRevision::MappedVertices.Get(); --left) {
    vertices = QORGraphRevision::MappedVertices.Get();
    Hide();
    _edits.reset();
    // Since this frame began, others may have changed what reps keep for drawing.
    engine->CatchUp();
    const std::vector<SoftEngineView*> views = engine->FindViews(*_viewpoint);
    if (views.empty()) return;
    _edits.emplace(views[0]->GetObserver().GetRootRepRef());
    _views.reserve(views.size());
    for (SoftEngineView* const view : views | std::views::reverse) {
      view->Show(*_viewpoint, window);
      _views.push_back(view);
    }
  }
}

SoftEngineBlock* SoftEngine::Presentation::FindBlock(const QORDisplayList& displayList) const {
  for (const SoftEngineView* const view : _views)
    if (SoftEngineBlock* const block = view->FindBlock(displayList)) return block;
  return nullptr;
}

bool SoftEngine::Presentation::ShowsIdentifier(uint32_t id) const {
  return std::ranges::any_of(_views, [id](const SoftEngineView* view) { return view->ShowsIdentifier(id); });
}

void SoftEngine::Presentation::Hide() {
  for (SoftEngineView* const view : _views | std::views::reverse) view->Hide(*_viewpoint);
  _views.clear();
}
