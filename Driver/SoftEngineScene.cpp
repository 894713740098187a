/*
 * Keeps one table of drawable units per root, and tells the views that share it which rows have
 * changed. CatchUp has the observer find the changes and report them through the On... methods,
 * which add, count, mark or free rows; changed materials are gathered meanwhile and looked up in
 * the table afterwards. The observer stores for each occurrence what OnOccurrenceCreated returned,
 * its row number plus one, and hands it back later, so that null means an occurrence without a
 * row. Row numbers stay fixed while a row is in use, as the views keep them.
 */
#include "SoftEngineScene.h"

#include <algorithm>
#include <map>
#include <new>

#include "SoftEngineRecorder.h"
#include "SoftEngineView.h"
#include "occurrence/VisSGGeometryFeature.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGObserverManager.h"

// It never ends, as supports may outlast the globals of the driver.
static auto& GetScenes() {
  static auto& scenes = *new std::map<const QORRep*, std::weak_ptr<SoftEngineScene>>;
  return scenes;
}

// An outdated scene is passed over, not repaired: a new one takes its entry, and the old one lives
// on until its last holder lets go. The entries are weak, so the map itself keeps no scene alive.
std::shared_ptr<SoftEngineScene> SoftEngineScene::Get(QORRep& root) {
  const std::shared_ptr<SoftEngineScene> known = GetScenes()[&root].lock();
  // Another rep may have stood at this place.
  if (known && !known->_isOutdated && known->_observer->GetRootRep() == &root) return known;
  const auto scene = std::make_shared<SoftEngineScene>(root);
  GetScenes()[&root] = scene;
  return scene;
}

SoftEngineScene::SoftEngineScene(QORRep& root)
    : _observer(VisSGOccurrenceObserver::CreateObserver(nullptr, false)) {
  _observer->ListenToAllFeatures();
  SetObserver(_observer.get(), true);
  _observer->RegisterRootRep(root);
}

SoftEngineScene::~SoftEngineScene() {
  // The entry of this scene has expired by the time its destructor runs, so it goes too; one that
  // a newer scene of the same root has taken over is still held and stays.
  std::erase_if(GetScenes(), [](const auto& entry) { return entry.second.expired(); });
}

// The table.

bool SoftEngineScene::HasUnitsBelow(const VisSGOccurrenceNode& bag) {
  // The occurrence that is just being created has no user data yet and doesn't count.
  bool found = false;
  for (std::vector bags{&bag}; !bags.empty() && !found;) {
    const VisSGOccurrenceNode& next = *bags.back();
    bags.pop_back();
    next.ForEachAliveSon([&](const VisSGOccurrenceNode& son) {
      found |= _observer->GetUserData(this, son) != nullptr;
      bags.push_back(&son);
    });
  }
  return found;
}

bool SoftEngineScene::HasUnitAbove(const VisSGOccurrenceNode& node) const {
  const VisSGOccurrenceNode* bag = _bags.empty() ? nullptr : node.GetFather();
  while (bag && !_bags.contains(bag)) bag = bag->GetFather();
  return bag;
}

uint32_t SoftEngineScene::AddRow(VisSGOccurrenceNode& unit) {
  // Freed rows are used again before the table grows, and it never shrinks, so the numbers the
  // views hold stay valid. The row starts with no users; the caller counts them.
  if (_freeRows.empty()) _freeRows.push_back(static_cast<uint32_t>(_rows.size())), _rows.emplace_back();
  const uint32_t number = _freeRows.back();
  _freeRows.pop_back();
  _rows[number].unit = &unit;
  for (SoftEngineView* const view : _views) view->AddRow();
  return number;
}

std::vector<uint32_t> SoftEngineScene::ListRows() {
  std::vector<uint32_t> rows;
  rows.reserve(_rows.size());
  if (_observer->HasRootNode()) ListRows(*_observer->GetRootNode(), rows);
  return rows;
}

void SoftEngineScene::ListRows(const VisSGOccurrenceNode& node, std::vector<uint32_t>& rows) {
  if (void* const userData = _observer->GetUserData(this, node)) {
    const auto number = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(userData) - 1);
    // Parts of a bag follow one another in the walk, so a look at the last number is enough: 4, 7,
    // 7, 7, 5 becomes 4, 7, 5.
    if (rows.empty() || rows.back() != number) rows.push_back(number);  // a bag may have many
  }
  node.ForEachAliveSon([&](const VisSGOccurrenceNode& son) { ListRows(son, rows); });
}

void* SoftEngineScene::OnOccurrenceCreated(VisSGOccurrenceObserver*, VisSGOccurrenceNode* node,
                                           const VisSGOccurrenceModifiedFlags&) {
  VisSGOccurrenceNode& unit = SoftEngineRecorder::GetUnit(*node);
  uint32_t number;
  if (&unit == node) {
    _isOutdated |= HasUnitAbove(unit);
    number = AddRow(unit);
  } else {
    const auto [place, isNew] = _bags.try_emplace(&unit, 0);
    if (isNew) {
      _isOutdated |= HasUnitsBelow(unit);
      place->second = AddRow(unit);
    }
    number = place->second;
  }
  ++_rows[number].users;
  for (SoftEngineView* const view : _views) view->MarkStale(number);
  return reinterpret_cast<void*>(uintptr_t{number} + 1);
}

void SoftEngineScene::OnOccurrenceDeleted(VisSGOccurrenceObserver*, void* userData) {
  const auto number = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(userData) - 1);
  // Must come before RemoveRow, which makes a view forget the block that held the row.
  for (SoftEngineView* const view : _views) view->MarkStale(number);
  if (--_rows[number].users != 0) return;
  for (SoftEngineView* const view : _views) view->RemoveRow(number);
  _bags.erase(_rows[number].unit);
  _rows[number] = {};
  _freeRows.push_back(number);
}

void SoftEngineScene::OnOccurrenceModified(VisSGOccurrenceObserver*, VisSGOccurrenceNode*,
                                           const VisSGOccurrenceModifiedFlags& flags, void* userData) {
  const auto number = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(userData) - 1);
  // A move together with another change counts as stale; for a move alone each view decides
  // whether its records still serve.
  const bool hasMoved = flags.HasOnlyFeatureId(VisSGFeature_Matrix);
  for (SoftEngineView* const view : _views) hasMoved ? view->MarkMoved(number) : view->MarkStale(number);
}

void SoftEngineScene::OnResourcesModified(VisSGOccurrenceObserver*, VisSGFeatureType kind, unsigned begin,
                                          unsigned end) {
  constexpr unsigned Decals = 0;  // in place of the number of a material
  if (kind != VisSGFeature_Material || begin == Decals) {
    for (SoftEngineView* const view : _views) view->MarkAllStale();
  } else {
    while (begin < end) _changedMaterials.insert(begin++);
  }
}

// A bag that is a unit may have any material, and faces have their own.
void SoftEngineScene::TellUsersOfMaterials() {
  const auto hasChanged = [this](uint32_t material) { return _changedMaterials.contains(material); };
  for (uint32_t number = 0; number < _rows.size(); ++number) {
    const VisSGOccurrenceNode* const unit = _rows[number].unit;
    if (!unit) continue;
    const auto* const material = VisSGOccurrenceNode::Nearest<VisSGMaterialFeature>(unit);
    const auto* const faces = unit->Own<VisSGGeometryFeature>();
    if (unit->HasSons() || (material && hasChanged(material->GetMaterialId())) ||
        (faces &&
         std::any_of(faces->GetMaterials(), faces->GetMaterials() + faces->NumMaterials(), hasChanged)))
      for (SoftEngineView* const view : _views) view->MarkStale(number);
  }
  _changedMaterials.clear();
}

void SoftEngineScene::CatchUp() {
  try {
    if (_observer->HasRootNode()) Follow();
  } catch (...) {
    _observer->LetGo();
    throw;
  }
  // The observer may also have let go without an exception, and then the table can't be relied on.
  if (_observer->HasLetGo()) throw std::bad_alloc();  // the next frame begins anew
}

void SoftEngineScene::Follow() {
  // Hosts may follow the root, too, and only one observer stands for it.
  VisSGOccurrenceObserver* known;
  if (FAILED(VisSGObserverManager::GetObserver(_observer->GetRootRep(), known)))
    VisSGObserverManager::RegisterObserver(_observer->GetRootRep(), _observer.get());
  // Nobody asks for the boxes until a render goes through the occurrences, which then has them updated.
  _observer->UpdatePostProcess(~VisSGPostProcessFlags(VisSGPostProcess_BBox));
  _observer->DispatchNotification(this);
  // Comes after the dispatch, since it reads the units in the table: those deleted must have left
  // it, and new ones entered, before.
  if (!_changedMaterials.empty()) TellUsersOfMaterials();
}
