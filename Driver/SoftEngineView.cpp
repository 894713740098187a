/*
 * Draws a shared scene for one window from recorded blocks, so that a frame records anew just what
 * has changed. CatchUp comes first: it has the scene report its changes, which arrive through the
 * Mark and Row methods, and sorts new rows into blocks. Show moves or records the blocks concerned
 * and puts their display lists before those of the viewpoint, and Hide gives the viewpoint its own
 * back. The scene may report while another window catches up, so marks are kept until this view
 * needs them. _places tells for each row its block and its place there.
 */
#include "SoftEngineView.h"

#include "SoftEngineRecorder.h"
#include "graph/QORSettingChange.h"
#include "materials/VisMaterialApplication.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "threading/QORParallelFor.h"
#include "viewpoint/QOR3DViewpoint.h"

// A scene that is shared already has its rows, and AddRow won't be called for them; _hasNewRows
// starts out true so that the first Arrange lists them.
SoftEngineView::SoftEngineView(QORSupport& support, QORVisGPUStorageManager& storages, const QORRep& bag,
                               QORRep& root)
    : _support(support), _storages(storages), _bag(&bag), _scene(SoftEngineScene::Get(root)) {
  _scene->AddView(*this);
}

SoftEngineView::~SoftEngineView() {
  _scene->RemoveView(*this);
  VisSGUniqueOccurrenceIDHandler* const identifiers = GetIdentifiers();
  if (!identifiers) return;
  for (const Place& place : _places) {
    if (place.id != 0) identifiers->Remove(place.id);
  }
  identifiers->UnregisterObserverForCompiledRep(&GetObserver());
}

// The table.

SoftEngineBlock* SoftEngineView::GetBlock(uint32_t row) const {
  return row < _places.size() && _places[row].block != NoBlock ? _blocks[_places[row].block].get() : nullptr;
}

// Goes through the rows in the order of the scene and fills the last block until it has Capacity
// rows or a former block takes its place as the last. Former blocks are kept where possible, since
// one whose rows come out the same needn't be recorded anew.
void SoftEngineView::Arrange() try {
  if (!std::exchange(_hasNewRows, false)) return;
  const std::vector<uint32_t> numbers = _scene->ListRows();
  _places.resize(_scene->GetRows().size());
  std::vector<std::unique_ptr<SoftEngineBlock>> former = std::exchange(_blocks, {});
  std::vector<std::vector<uint32_t>> formerRows;
  for (const uint32_t number : numbers) {
    Place& row = _places[number];
    const size_t count = _blocks.empty() ? 0 : _blocks.back()->rows.size();
    // The first row of a former block takes it along; its other rows then find nothing here and
    // join whatever block is last. With former blocks {1, 2} and {3, 4} and a new row 5 after 1,
    // row 1 brings the first block, 5 and 2 join it, and 3 brings the second unless both are small
    // enough to be one.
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
  std::vector<bool> isListed(_places.size());
  for (const uint32_t number : numbers) isListed[number] = true;
  for (size_t i = 0; i < _places.size(); ++i) {
    // Its old number would now stand for another block, where RemoveRow would strike out a row
    // that isn't its own.
    if (!isListed[i]) _places[i].block = NoBlock;
  }
} catch (...) {
  _blocks.clear();
  for (Place& place : _places) place.block = NoBlock;
  _hasNewRows = true;
  throw;
}

void SoftEngineView::RemoveRow(uint32_t row) {
  if (row >= _places.size()) return;
  if (VisSGUniqueOccurrenceIDHandler* const identifiers = _places[row].id ? GetIdentifiers() : nullptr)
    identifiers->Remove(_places[row].id);
  // Struck out and not erased, so that the places of the rows behind it hold until Record closes
  // the gaps.
  if (SoftEngineBlock* const block = GetBlock(row)) block->rows[_places[row].place] = SoftEngineBlock::NoRow;
  _places[row] = {};
}

void SoftEngineView::MarkStale(uint32_t row) {
  if (SoftEngineBlock* const block = GetBlock(row)) block->MarkStale();
  _isEdited = true;
}

// The records serve while they refer to the same matrices.
void SoftEngineView::MarkMoved(uint32_t row) {
  SoftEngineBlock* const block = GetBlock(row);
  if (!block || *block->isStale) return MarkStale(row);
  SoftEngineBlock::Unit& unit = block->units[_places[row].place];
  if (unit.frame == SoftEngineBlock::Unit::Nothing) return;
  if (unit.frame != SoftEngineRecorder::GetFrame(_scene->GetUnit(row))) return MarkStale(row);
  _isEdited = block->hasMoved = unit.hasMoved = true;
}

void SoftEngineView::MarkAllStale() {
  for (const auto& block : _blocks) block->MarkStale();
  _isEdited = true;
}

bool SoftEngineView::CatchUp() {
  FollowIdentifiers();
  _scene->CatchUp();
  Arrange();
  return std::exchange(_isEdited, false);
}

// Identifiers.

VisSGUniqueOccurrenceIDHandler* SoftEngineView::GetIdentifiers() const {
  const l_QORSupport& letter = _support.GetLetter();
  VisSGUniqueOccurrenceIDHandler* const identifiers =
      letter.IsGPUPickingActivated() ? letter.GetUniqueOccurrenceIDManager() : nullptr;
  const bool knowsThis =
      identifiers && std::ranges::count(identifiers->GetObserverForCompiledRep(), &GetObserver());
  return knowsThis ? identifiers : nullptr;
}

// The support forgets them all whenever it changes how it picks.
void SoftEngineView::FollowIdentifiers() {
  const l_QORSupport& letter = _support.GetLetter();
  if (!letter.IsGPUPickingActivated() || GetIdentifiers()) return;
  letter.GetUniqueOccurrenceIDManager()->RegisterObserverForCompiledRep(&GetObserver());
  for (Place& place : _places) place.id = 0;
  MarkAllStale();
}

// Frames.

auto SoftEngineView::GetCircumstances(const QOR3DViewpoint& viewpoint) const -> Circumstances {
  // Show compares these with those of the last frame. What else comes to influence a recording
  // must be added, or blocks would go on showing the former state.
  return {{_support.ViewMode(~0), _support.GetBackground3DViewMode(), viewpoint.IsShowSpace(),
           viewpoint.IsMain3DViewpoint(), QORGetRecordedLookNumber(),
           _support.GetLetter().IsAlternateRepVisuActivated()},
          QORHandler(_support.GetLetter().GetDefaultMaterialApplication())};
}

void SoftEngineView::Record(SoftEngineBlock& block, QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder) {
  VisSGUniqueOccurrenceIDHandler* const identifiers = GetIdentifiers();
  // Closing the gaps shifts the rows behind them: 8, NoRow, 3 becomes 8, 3, and row 3 goes from
  // place 2 to place 1.
  std::erase(block.rows, SoftEngineBlock::NoRow);
  _units.clear();
  for (uint32_t place = 0; const uint32_t number : block.rows) {
    Place& row = _places[number];
    row.place = place++;
    VisSGOccurrenceNode& unit = _scene->GetUnit(number);
    _units.push_back(&unit);
    if (identifiers && row.id == 0 && unit.GetNodeIdSafe()) row.id = identifiers->Push(&GetObserver(), &unit);
  }
  recorder.SetIdentifiers(identifiers);
  recorder.Record(block, viewpoint, GetObserver(), *GetObserver().GetRootNode(), _units);
}

// Several at a time, for the sake of the other processors, but few enough for the caches.
void SoftEngineView::RecordStale(QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder) {
  constexpr size_t Run = 16;
  std::vector<SoftEngineBlock*> stale;
  for (const auto& block : _blocks) {
    if (*block->isStale) stale.push_back(block.get());
  }
  std::vector<VisSGOccurrenceNode*> units;
  const bool isInterruptible = QOR3DViewpoint::AsMain(&viewpoint);
  for (size_t first = 0; first < stale.size(); first += Run) {
    // What is left stays stale and is hidden in this frame, so that no outdated record is drawn;
    // 40 stale blocks make runs of 16, 16 and 8, with a chance to stop before each.
    if (isInterruptible && _support.GetInterruptDraw()) {
      for (SoftEngineBlock* const block : std::span(stale).subspan(first)) block->isSeen = false;
      return;
    }
    const auto run = std::span(stale).subspan(first, std::min(Run, stale.size() - first));
    units.clear();
    for (const SoftEngineBlock* const block : run) {
      for (const uint32_t row : block->rows) {
        if (row != SoftEngineBlock::NoRow) units.push_back(&_scene->GetUnit(row));
      }
    }
    try {
      recorder.PrepareBodies(units);
      for (SoftEngineBlock* const block : run) Record(*block, viewpoint, recorder);
      recorder.FillStreams();
    } catch (...) {
      // Even those recorded before the failure, as their streams may not have been filled.
      for (SoftEngineBlock* const block : run) block->MarkStale();
      throw;
    }
  }
}

void SoftEngineView::PlaceMoved(SoftEngineRecorder& recorder) {
  for (const auto& block : _blocks) {
    // Stale blocks are recorded from where their units stand anyway, and may contain NoRow, which
    // GetUnit can't take.
    if (!block->hasMoved || *block->isStale) continue;
    _units.clear();
    for (const uint32_t row : block->rows) _units.push_back(&_scene->GetUnit(row));
    recorder.Move(*block, GetObserver(), _units);
  }
}

void SoftEngineView::Show(QOR3DViewpoint& viewpoint, const QORScissorStruct* window) {
  const Circumstances circumstances = GetCircumstances(viewpoint);
  if (!(std::exchange(_circumstances, circumstances) == circumstances)) MarkAllStale();
  SoftEngineRecorder recorder(_support, _storages);
  if (window) recorder.SetScissor(window->x, window->y, window->width, window->height);
  recorder.BeginView(viewpoint);
  // Must come before the test below, which would otherwise judge moved blocks by where they were.
  PlaceMoved(recorder);
  for (const auto& block : _blocks) {
    block->isSeen = recorder.Sees(block->sphere);
    // Marks the block but not the view, so a change of level isn't reported as an edit by the next
    // CatchUp.
    if (block->isSeen && recorder.HasOtherLevels(*block)) block->MarkStale();
  }
  recorder.EndView();
  RecordStale(viewpoint, recorder);
  std::vector<SoftBlockParts*> moved;  // the render would place them one by one
  for (const auto& block : _blocks)
    for (auto& [type, parts] : block->parts)
      if (block->isSeen && !parts.IsPlaced()) moved.push_back(&parts);
  QORParallelFor(moved.size(), [&moved](size_t i) { moved[i]->Place(); });
  _seenIdentifiers.clear();
  if (window) FindIdentifiers(viewpoint, recorder);

  list<QORPooledDisplayList> displayLists;
  _shown.clear();
  for (const auto& block : _blocks) {
    if (!block->isSeen) continue;
    displayLists.AppendItem(&block->displayList);
    _shown.emplace(&block->displayList, block.get());
  }
  list<QORPooledDisplayList>& others = viewpoint.GetFilledDisplayList();
  for (QORPooledDisplayList* const other : others) displayLists.AppendItem(other);
  // Kept for Hide. The lists now given to the viewpoint belong to the blocks, so Hide must come
  // before the blocks are arranged again.
  _others = std::move(others);
  others = std::move(displayLists);
}

void SoftEngineView::FindIdentifiers(QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder) {
  recorder.BeginView(viewpoint);
  for (const auto& block : _blocks)
    for (size_t i = 0; block->isSeen && i < block->units.size(); ++i)
      if (recorder.Sees(block->units[i].sphere)) _seenIdentifiers.insert(_places[block->rows[i]].id);
  recorder.EndView();
}

SoftEngineBlock* SoftEngineView::FindBlock(const QORDisplayList& displayList) const {
  const auto found = _shown.find(&displayList);
  return found == _shown.end() ? nullptr : found->second;
}

void SoftEngineView::Hide(QOR3DViewpoint& viewpoint) {
  viewpoint.GetFilledDisplayList() = std::move(_others);
}
