#include "SoftEngineView.h"

#include "SoftEngineRecorder.h"
#include "materials/VisMaterialApplication.h"
#include "occurrence/VisSGGeometryFeature.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGObserverManager.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "reps/QOR3DBagRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

SoftEngineView::SoftEngineView(QORSupport& support, QORVisGPUStorageManager& storages, QOR3DBagRep& bag)
    : _support(support),
      _storages(storages),
      _observer(VisSGOccurrenceObserver::CreateObserver(nullptr, false)) {
  _observer->ListenToAllFeatures();
  SetObserver(_observer.get(), true);
  _observer->RegisterRootRep(bag);
}

SoftEngineView::~SoftEngineView() {
  VisSGUniqueOccurrenceIDHandler* const identifiers = GetIdentifiers();
  if (!identifiers) return;
  for (const Row& row : _rows) {
    if (row.id != 0) identifiers->Remove(row.id);
  }
  identifiers->UnregisterObserverForCompiledRep(_observer.get());
}

// The table.

bool SoftEngineView::HasUnitsBelow(const VisSGOccurrenceNode& bag) {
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

bool SoftEngineView::HasUnitAbove(const VisSGOccurrenceNode& node) const {
  const VisSGOccurrenceNode* bag = _bags.empty() ? nullptr : node.GetFather();
  while (bag && !_bags.contains(bag)) bag = bag->GetFather();
  return bag;
}

uint32_t SoftEngineView::AddRow(VisSGOccurrenceNode& unit) {
  if (_freeRows.empty()) _freeRows.push_back(static_cast<uint32_t>(_rows.size())), _rows.emplace_back();
  const uint32_t number = _freeRows.back();
  _freeRows.pop_back();
  _rows[number].unit = &unit;
  _hasNewRows = true;
  return number;
}

void SoftEngineView::ListRows(const VisSGOccurrenceNode& node, std::vector<uint32_t>& rows) {
  if (void* const userData = _observer->GetUserData(this, node)) {
    const auto number = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(userData) - 1);
    if (rows.empty() || rows.back() != number) rows.push_back(number);  // a bag may have many
  }
  node.ForEachAliveSon([&](const VisSGOccurrenceNode& son) { ListRows(son, rows); });
}

void SoftEngineView::Arrange() {
  if (!std::exchange(_hasNewRows, false)) return;
  std::vector<uint32_t> numbers;
  numbers.reserve(_rows.size());
  ListRows(*_observer->GetRootNode(), numbers);

  std::vector<std::unique_ptr<SoftEngineBlock>> former = std::exchange(_blocks, {});
  std::vector<std::vector<uint32_t>> formerRows;
  for (const uint32_t number : numbers) {
    Row& row = _rows[number];
    const size_t count = _blocks.empty() ? 0 : _blocks.back()->rows.size();
    std::unique_ptr<SoftEngineBlock> own = row.block < former.size() ? std::move(former[row.block]) : nullptr;
    // Small ones that have come to stand side by side become one.
    if (own && (count == 0 || count + own->rows.size() > SoftEngineBlock::Capacity / 2)) {
      formerRows.push_back(std::exchange(own->rows, {}));
      _blocks.push_back(std::move(own));
    } else if (count % SoftEngineBlock::Capacity == 0) {
      formerRows.emplace_back();
      _blocks.push_back(std::make_unique<SoftEngineBlock>());
    }
    SoftEngineBlock& block = *_blocks.back();
    row.block = static_cast<uint32_t>(_blocks.size() - 1);
    row.place = static_cast<uint32_t>(block.rows.size());
    block.rows.push_back(number);
  }
  for (size_t i = 0; i < _blocks.size(); ++i) {
    if (_blocks[i]->rows != formerRows[i]) _blocks[i]->MarkStale();
  }
  // What has just left the scene has a row until the observer tells.
  if (numbers.size() + _freeRows.size() == _rows.size()) return;
  std::vector<bool> isListed(_rows.size());
  for (const uint32_t number : numbers) isListed[number] = true;
  for (size_t i = 0; i < _rows.size(); ++i) {
    if (!isListed[i]) _rows[i].block = NoBlock;
  }
}

void SoftEngineView::MarkStale(const Row& row) {
  if (row.block != NoBlock) _blocks[row.block]->MarkStale();
  _isEdited = true;
}

void* SoftEngineView::OnOccurrenceCreated(VisSGOccurrenceObserver*, VisSGOccurrenceNode* node,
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
  Row& row = _rows[number];
  ++row.users;
  MarkStale(row);
  return reinterpret_cast<void*>(uintptr_t{number} + 1);
}

void SoftEngineView::OnOccurrenceDeleted(VisSGOccurrenceObserver*, void* userData) {
  const auto number = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(userData) - 1);
  Row& row = _rows[number];
  MarkStale(row);
  if (--row.users != 0) return;
  if (VisSGUniqueOccurrenceIDHandler* const identifiers = row.id ? GetIdentifiers() : nullptr)
    identifiers->Remove(row.id);
  if (row.block != NoBlock) _blocks[row.block]->rows[row.place] = SoftEngineBlock::NoRow;
  _bags.erase(row.unit);
  row = {};
  _freeRows.push_back(number);
}

bool SoftEngineView::MarkMoved(const Row& row) {
  if (row.block == NoBlock || *_blocks[row.block]->isStale) return false;
  SoftEngineBlock& block = *_blocks[row.block];
  SoftEngineBlock::Unit& unit = block.units[row.place];
  if (unit.frame == SoftEngineBlock::Unit::Nothing) return true;
  if (unit.frame != SoftEngineRecorder::GetFrame(*row.unit)) return false;
  _isEdited = block.hasMoved = unit.hasMoved = true;
  return true;
}

void SoftEngineView::OnOccurrenceModified(VisSGOccurrenceObserver*, VisSGOccurrenceNode*,
                                          const VisSGOccurrenceModifiedFlags& flags, void* userData) {
  const Row& row = _rows[reinterpret_cast<uintptr_t>(userData) - 1];
  if (!flags.HasOnlyFeatureId(VisSGFeature_Matrix) || !MarkMoved(row)) MarkStale(row);
}

void SoftEngineView::OnResourcesModified(VisSGOccurrenceObserver*, VisSGFeatureType kind, unsigned begin,
                                         unsigned end) {
  constexpr unsigned Decals = 0;  // in place of the number of a material
  if (kind != VisSGFeature_Material || begin == Decals) return MarkAllStale();
  while (begin < end) _changedMaterials.insert(begin++);
}

// A bag that is a unit may have any material, and faces have their own.
void SoftEngineView::MarkUsersOfMaterialsStale() {
  const auto hasChanged = [this](uint32_t material) { return _changedMaterials.contains(material); };
  for (const Row& row : _rows) {
    if (!row.unit) continue;
    const auto* const material = VisSGOccurrenceNode::Nearest<VisSGMaterialFeature>(row.unit);
    const auto* const faces = row.unit->Own<VisSGGeometryFeature>();
    if (row.unit->HasSons() || (material && hasChanged(material->GetMaterialId())) ||
        (faces &&
         std::any_of(faces->GetMaterials(), faces->GetMaterials() + faces->NumMaterials(), hasChanged)))
      MarkStale(row);
  }
  _changedMaterials.clear();
  _isEdited = true;
}

void SoftEngineView::MarkAllStale() {
  for (const auto& block : _blocks) block->MarkStale();
  _isEdited = true;
}

bool SoftEngineView::CatchUp() {
  // Several supports may show the bag, and only one observer stands for it.
  VisSGOccurrenceObserver* known;
  if (FAILED(VisSGObserverManager::GetObserver(_observer->GetRootRep(), known)))
    VisSGObserverManager::RegisterObserver(_observer->GetRootRep(), _observer.get());
  FollowIdentifiers();
  _observer->UpdatePostProcess();
  _observer->DispatchNotification(this);
  Arrange();
  if (!_changedMaterials.empty()) MarkUsersOfMaterialsStale();
  return std::exchange(_isEdited, false);
}

// Identifiers.

VisSGUniqueOccurrenceIDHandler* SoftEngineView::GetIdentifiers() const {
  const l_QORSupport& letter = _support.GetLetter();
  VisSGUniqueOccurrenceIDHandler* const identifiers =
      letter.IsGPUPickingActivated() ? letter.GetUniqueOccurrenceIDManager() : nullptr;
  const bool knowsThis =
      identifiers && std::ranges::count(identifiers->GetObserverForCompiledRep(), _observer.get());
  return knowsThis ? identifiers : nullptr;
}

// The support forgets them all whenever it changes how it picks.
void SoftEngineView::FollowIdentifiers() {
  const l_QORSupport& letter = _support.GetLetter();
  if (!letter.IsGPUPickingActivated() || GetIdentifiers()) return;
  letter.GetUniqueOccurrenceIDManager()->RegisterObserverForCompiledRep(_observer.get());
  for (Row& row : _rows) row.id = 0;
  MarkAllStale();
}

// Frames.

auto SoftEngineView::GetCircumstances(const QOR3DViewpoint& viewpoint) const -> Circumstances {
  return {{_support.ViewMode(~0), _support.GetBackground3DViewMode(), viewpoint.IsShowSpace(),
           viewpoint.IsMain3DViewpoint(), QORGetAllZBufferElementMode(), QORGetOpaqueFaces()},
          QORHandler(_support.GetLetter().GetDefaultMaterialApplication())};
}

void SoftEngineView::Record(SoftEngineBlock& block, QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder) {
  VisSGUniqueOccurrenceIDHandler* const identifiers = GetIdentifiers();
  std::erase(block.rows, SoftEngineBlock::NoRow);
  _units.clear();
  for (uint32_t place = 0; const uint32_t number : block.rows) {
    Row& row = _rows[number];
    row.place = place++;
    _units.push_back(row.unit);
    if (identifiers && row.id == 0 && row.unit->GetNodeIdSafe())
      row.id = identifiers->Push(_observer.get(), row.unit);
  }
  recorder.SetIdentifiers(identifiers);
  recorder.Record(block, viewpoint, *_observer, *_observer->GetRootNode(), _units);
}

// Several at a time, for the sake of the other processors, but few enough for the caches.
void SoftEngineView::RecordStale(QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder) {
  constexpr size_t Run = 16;
  std::vector<SoftEngineBlock*> stale;
  for (const auto& block : _blocks) {
    if (*block->isStale) stale.push_back(block.get());
  }
  std::vector<VisSGOccurrenceNode*> units;
  for (size_t first = 0; first < stale.size(); first += Run) {
    const auto run = std::span(stale).subspan(first, std::min(Run, stale.size() - first));
    units.clear();
    for (const SoftEngineBlock* const block : run) {
      for (const uint32_t row : block->rows) {
        if (row != SoftEngineBlock::NoRow) units.push_back(_rows[row].unit);
      }
    }
    recorder.PrepareBodies(units);
    for (SoftEngineBlock* const block : run) Record(*block, viewpoint, recorder);
    recorder.FillStreams();
  }
}

void SoftEngineView::PlaceMoved(SoftEngineRecorder& recorder) {
  for (const auto& block : _blocks) {
    if (!block->hasMoved || *block->isStale) continue;
    _units.clear();
    for (const uint32_t row : block->rows) _units.push_back(_rows[row].unit);
    recorder.Move(*block, _units);
  }
}

void SoftEngineView::Show(QOR3DViewpoint& viewpoint) {
  const Circumstances circumstances = GetCircumstances(viewpoint);
  if (!(std::exchange(_circumstances, circumstances) == circumstances)) MarkAllStale();
  SoftEngineRecorder recorder(_support, _storages);
  recorder.BeginView(viewpoint);
  PlaceMoved(recorder);
  for (const auto& block : _blocks) {
    block->isSeen = recorder.Sees(*block);
    if (block->isSeen && recorder.HasOtherLevels(*block)) block->MarkStale();
  }
  recorder.EndView();
  RecordStale(viewpoint, recorder);

  list<QORPooledDisplayList>& displayLists = viewpoint.GetFilledDisplayList();
  _others.assign(displayLists.begin(), displayLists.end());
  displayLists.Empty();
  _shown.clear();
  for (const auto& block : _blocks) {
    if (!block->isSeen) continue;
    displayLists.AppendItem(&block->displayList);
    _shown.emplace(&block->displayList, block.get());
  }
  for (QORPooledDisplayList* const other : _others) displayLists.AppendItem(other);
}

SoftEngineBlock* SoftEngineView::FindBlock(const QORDisplayList& displayList) const {
  const auto found = _shown.find(&displayList);
  return found == _shown.end() ? nullptr : found->second;
}

void SoftEngineView::Hide(QOR3DViewpoint& viewpoint) {
  viewpoint.GetFilledDisplayList().Empty();
  for (QORPooledDisplayList* const other : _others) viewpoint.GetFilledDisplayList().AppendItem(other);
}
