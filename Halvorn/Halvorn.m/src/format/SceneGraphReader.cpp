/*
 * Rebuilds a graph of reps from a flat list of records in which a bag stands before its children.
 * FindRecords walks the streams without decoding the reps and fills _records (one per rep),
 * _places (one per occurrence) and _branches (runs of places that name nothing before them).
 * ReadRecords then lets threads decode the parts stage by stage, Link ties children to bags from
 * the bottom up, and LinkLevels fills the slots of the levels last. Each step needs the tables of
 * the one before. Threads watch _isDamaged, and Read answers damage or an exception with Discard.
 */
#include "format/SceneGraphReader.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "System/QORMemoryGuard.h"
#include "System/QORRunOnThreads.h"
#include "base/QORVizAllocator.h"
#include "format/QORDescribeQmv.h"
#include "format/QORProtocolDmuStream.h"
#include "format/RepSubstitutes.h"
#include "geometry/QORBoundingElement.h"
#include "geometry/QORSphereAroundAll.h"
#include "graph/QORDistinctChildren.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DPLMBagRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QORISO3DBagRep.h"
#include "reps/QORPlainReps.h"
#include "reps/Vis3DNodeGroupRep.h"
#include "serialization/QORSGSerializationScope.h"
#include "stream/QmvCharges.h"

using namespace SceneGraphRecords;

SceneGraphReader::SceneGraphReader(QORQMVContainer& container, QORStreamer& streamer, Composites composites,
                                   int maxThreads)
    : _container(container),
      _composites(std::move(composites)),
      _streams{&streamer},
      _maxThreads(maxThreads) {}

SceneGraphReader::~SceneGraphReader() {
  for (const QORProtocolDmuStream* const form : _forms) {
    if (form) const_cast<QORProtocolDmuStream*>(form)->Release();
  }
}

QORRep* SceneGraphReader::Read() {
  try {
    if (FindRecords()) {
      ReadRecords();
      // Has to come before Link, since AfterReading may destroy a rep and return another: a bag
      // that already held the first would keep a dangling pointer.
      if (!_isDamaged && RepSubstitutes::ActsOnReading()) {
        for (Record& record : _records) record.rep = RepSubstitutes::AfterReading(*record.rep);
      }
      if (!_isDamaged) Link();
      if (!_isDamaged) LinkLevels();
      if (!_isDamaged) return _records[0].rep;
    }
  } catch (...) {
    Discard();
    throw;
  }
  Discard();
  return nullptr;
}

// Finding.

bool SceneGraphReader::HasForm(unsigned char code) {
  // A code found earlier gives no name here, which skips the lookup. The reading threads just look
  // into the table.
  const char* const name = _forms[code] ? nullptr : QORStreamerClassNames::GetClassName(code);
  if (name) {
    QORVizBaseCodeExtension* found = nullptr;
    if (_streams[0]->GetUVR())
      found = QORVizBaseCodeExtension::GetExt(QORProtocolUVRStream::GetProtocolID(), name);
    if (!found) found = QORVizBaseCodeExtension::GetExt(QORProtocolDmuStream::GetProtocolID(), name);
    _forms[code] = static_cast<QORProtocolDmuStream*>(found);
  }
  return _forms[code] != nullptr;
}

bool SceneGraphReader::FindRecord(QORStreamer& streamer, Place& place) {
  Record record{};
  streamer.ReadUChar(record.code);
  if (record.code == KnownRep) {
    streamer.ReadULong(place.record);
    place.childCount = 0;
    // The number must belong to an earlier record that is complete. An open one is a bag around
    // this place, so naming it would put the rep below itself.
    return !streamer.IsCorrupted() && place.record < _records.size() && !_records[place.record].isOpen;
  }
  streamer.ReadUInt(place.childCount);
  streamer.FindPart(record.part);
  if (!HasForm(record.code) || !streamer.Charge(QmvCharges::Rep) || streamer.IsCorrupted()) return false;
  record.stream = static_cast<uint16_t>(_streams.size() - 1);
  record.isOpen = place.childCount != 0;
  place.record = static_cast<uint32_t>(_records.size());
  _records.push_back(record);
  return true;
}

static bool HasRepetition(std::span<uint32_t> records) {
  std::ranges::sort(records);
  return std::ranges::adjacent_find(records) != records.end();
}

// Goes through the places with a stack of open bags instead of recursion. For a bag with two
// leaves, place 0 opens it with 2 missing children, place 1 leaves 1, and place 2 closes it with 3
// occurrences, depth 2 and the branch 0 to 3.
bool SceneGraphReader::FindRecords() {
  // Larger ones would leave the threads with uneven shares.
  constexpr uint32_t LargestBranch = 4096;
  struct Bag {
    uint32_t place, missingChildren;
    size_t firstChild;
    Extent extent;
  };
  std::vector<Bag> open;
  std::vector<uint32_t> children;  // of the open bags, as records
  // One past the last place that named an earlier record. With such a place at 3 this is 4: a bag
  // at 2 may contain it and is no branch, while a bag at 4 can become one.
  uint32_t afterKnownRep = 0;
  do {
    if (_streams.back()->GetRemaining() == 0) {
      // The root isn't complete yet, so the records must go on in another stream. After the first
      // one its name ends in 2.
      const std::string name = GetStreamName(static_cast<int>(_streams.size()));
      const QORStreamer* const next = _container.GetStreamer(name.c_str());
      if (!next || !_streams.back()->SettleCharges()) return false;
      _streams.push_back(&_further.emplace_back(next->GetBuffer(), next->GetLength(), *_streams[0]));
    }
    Place place;
    const size_t recordCount = _records.size();
    if (!FindRecord(*_streams.back(), place) || _places.size() == MaxOccurrences) return false;
    _places.push_back(place);
    const auto end = static_cast<uint32_t>(_places.size());
    if (place.record < recordCount) afterKnownRep = end;
    if (place.childCount != 0) {
      if (open.size() == MaxDepth) return false;
      open.push_back({end - 1, place.childCount, children.size(), {}});
      continue;
    }
    Extent extent = _records[place.record].extent;
    // A bag that gets its last child is itself a child of the next open bag, so one leaf can close
    // several. The loop stops at a bag that still waits.
    for (uint32_t child = place.record; !open.empty(); open.pop_back()) {
      Bag& bag = open.back();
      children.push_back(child);
      if (!bag.extent.AddChild(extent)) return false;
      if (--bag.missingChildren != 0) break;
      const auto own = std::span(children).subspan(bag.firstChild);
      // Children can repeat just where a known rep stands after the bag; otherwise they are all
      // new records.
      if (bag.place < afterKnownRep && HasRepetition(own)) return false;
      children.resize(bag.firstChild);
      child = _places[bag.place].record;
      Record& complete = _records[child];
      complete.extent = extent = bag.extent;
      complete.isOpen = false;
      if (bag.place >= afterKnownRep && end - bag.place <= LargestBranch) AddBranch({bag.place, end});
    }
  } while (!open.empty());
  return _streams.back()->GetRemaining() == 0 && _streams.back()->SettleCharges();
}

// Inner bags close before the bag around them, so their branches are at the back: 1 to 3 and 4 to
// 6 give way to 0 to 6. What remains is disjoint and ascending, as Link needs it.
void SceneGraphReader::AddBranch(const Branch& branch) {
  while (!_branches.empty() && _branches.back().begin > branch.begin) _branches.pop_back();
  _branches.push_back(branch);
}

// Threads.

// Hands out the numbers below a count in runs, until they are used up or the file has turned out damaged.
class SceneGraphReader::Turns {
 public:
  // Runs are short enough for about 16 turns per thread, which evens out records of unequal size:
  // 10,000 items on 4 threads go out in runs of 1 + 10,000 / 64 = 157.
  Turns(size_t count, size_t threadCount, const std::atomic<bool>& isDamaged)
      : _count(count),
        _atOnce(std::min(1 + count / (threadCount * TurnsPerThread), MostAtOnce)),
        _isDamaged(isDamaged) {}

  void Take(auto&& action) {
    for (size_t begin; !_isDamaged && (begin = _next.fetch_add(_atOnce)) < _count;) {
      for (size_t i = begin; i < std::min(begin + _atOnce, _count) && !_isDamaged; ++i) action(i);
    }
  }

 private:
  static constexpr size_t TurnsPerThread = 16, MostAtOnce = 1024;
  const size_t _count, _atOnce;
  const std::atomic<bool>& _isDamaged;
  std::atomic<size_t> _next{0};
};

void SceneGraphReader::RunInTurns(size_t count, size_t worthyThreads, auto&& work) {
  const size_t threadCount =
      std::max<size_t>(1, std::min({static_cast<size_t>(_maxThreads), worthyThreads, count}));
  Turns turns(count, threadCount, _isDamaged);
  QORRunOnThreads(threadCount, [&] {
    const QORMemoryGuard guard;
    try {
      work(turns);
    } catch (...) {
      // Stops the other threads at their next item. The exchange lets one thread alone write
      // _error, so it needs no lock.
      _isDamaged = true;
      if (!_hasError.exchange(true)) _error = std::current_exception();
    }
  });
  if (_error) std::rethrow_exception(_error);
}

// Reading.

void SceneGraphReader::ReadRecords() {
  // Works through the stages in ascending order, each finished before the next begins: stages 0,
  // 0, 1, 0 give the order 0, 1, 3, 2 in two runs. The stable sort keeps the order of the file
  // within a stage, which spares ReadSome changes of streamer.
  QORLargeVector<uint32_t> order(_records.size());
  std::iota(order.begin(), order.end(), 0);
  const auto stage = [this](uint32_t record) { return _records[record].part.stage; };
  if (!std::ranges::is_sorted(order, {}, stage)) std::ranges::stable_sort(order, {}, stage);
  for (auto begin = order.begin(); begin != order.end() && !_isDamaged;) {
    const auto end = std::ranges::upper_bound(begin, order.end(), stage(*begin), {}, stage);
    ReadStage({begin, end});
    begin = end;
  }
}

void SceneGraphReader::ReadStage(std::span<const uint32_t> records) {
  constexpr size_t BytesPerThread = 1 << 17;
  size_t size = 0;
  for (const uint32_t record : records) size += _records[record].part.end - _records[record].part.begin;
  // Each thread leaves a page partly empty.
  const bool isBulk = size >= QORLargePageSize * static_cast<size_t>(_maxThreads);
  // One more thread for each 128 KiB: 300,000 bytes are worth 1 + 2 = 3 threads, and a tiny stage
  // runs on one.
  RunInTurns(records.size(), 1 + size / BytesPerThread, [&](Turns& turns) {
    std::optional<QORVizBulkAllocation> bulk;
    if (isBulk) bulk.emplace();
    ReadSome(records, turns);
  });
}

// Every thread sets the version, opens the scope and makes streamers for itself, since EnterPart
// changes the streamer that it is called on.
void SceneGraphReader::ReadSome(std::span<const uint32_t> records, Turns& turns) {
  QORDescribeQmv::SetUnMarshalCurrentVersion(_container.GetQMVVersion());
  const QORSGSerializationScope scope(_composites);
  std::optional<QORStreamer> streamer;
  const auto finishStream = [&] {
    if (streamer && !streamer->SettleCharges()) _isDamaged = true;
  };
  int stream = -1;
  turns.Take([&](size_t i) {
    Record& record = _records[records[i]];
    if (record.stream != stream) {
      finishStream();
      stream = record.stream;
      streamer.emplace(_streams[stream]->GetBuffer(), _streams[stream]->GetLength(), *_streams[stream]);
    }
    ReadRecord(*streamer, record);
  });
  finishStream();
}

void SceneGraphReader::ReadRecord(QORStreamer& streamer, Record& record) {
  // Stores the object in the record even when UnStream throws halfway, so that Discard finds and
  // destroys it.
  struct Keeper {
    ~Keeper() { rep = static_cast<QORRep*>(object); }
    QORRep*& rep;
    void* object;
  } keeper{record.rep, nullptr};
  streamer.EnterPart(record.part);
  _forms[record.code]->UnStream(streamer, &keeper.object);
  if (!keeper.object || streamer.IsCorrupted() || streamer.GetRemaining() != 0) _isDamaged = true;
  if (!keeper.object) return;
  if (const size_t count = _forms[record.code]->GetLevels(*static_cast<QORRep*>(keeper.object)).size())
    _levelCount += count;
}

// Putting together.

struct SceneGraphReader::OpenBag {
  QORRep* rep;
  uint32_t missingChildren;
  QORGraphicAttributeSet attributes;
  bool isValid, hidesSome;
  std::span<QOR3DRep*> levels;
  QORSphereAroundAll content{};  // of one with levels
};

// The reps have left the caches since they were read.
void SceneGraphReader::FetchBranch(size_t branch, bool withChild) const {
  if (branch >= _branches.size()) return;
  const uint32_t bag = _places[_branches[branch].begin].record;
  // A branch has no known reps, so the first child of its bag is the very next record.
  for (uint32_t record = bag; record <= bag + withChild; ++record) {
    const char* const rep = reinterpret_cast<const char*>(_records[record].rep);
    for (const int offset : {0, 64, 128}) __builtin_prefetch(rep + offset);
  }
}

void SceneGraphReader::Link() {
  constexpr size_t PlacesPerThread = 2048, BranchesAhead = 8;
  // Branches share no reps, so threads can fill their bags without a lock. The stack is empty
  // after a complete branch and serves the next one.
  RunInTurns(_branches.size(), 1 + _places.size() / PlacesPerThread, [&](Turns& turns) {
    std::vector<OpenBag> open;
    turns.Take([&](size_t i) {
      FetchBranch(i + BranchesAhead, true);
      for (uint32_t place = _branches[i].begin; place < _branches[i].end && !_isDamaged; ++place)
        Link(_places[place], open);
    });
  });

  // A branch that is complete joins the rest like a leaf. No bag names a child twice.
  const QORDistinctChildren distinct;
  std::vector<OpenBag> open;
  auto branch = _branches.begin();
  // With a branch from 1 to 4, place 0 opens the root, place 1 adds the finished bag as if it had
  // no children, and the walk goes on at place 4.
  for (uint32_t place = 0; place < _places.size() && !_isDamaged;) {
    const bool isBranch = branch != _branches.end() && branch->begin == place;
    if (isBranch) FetchBranch(branch - _branches.begin() + BranchesAhead, false);
    Link({_places[place].record, isBranch ? 0 : _places[place].childCount}, open);
    place = isBranch ? branch++->end : place + 1;
  }
}

// Old files have spheres without the boxes that keep those of bags close after an edit. Takes that of what
// was measured, unless this is far smaller, as older files have large spheres.
static bool TakeBox(QOR3DBoundingSphere& inFile, const QOR3DBoundingSphere& measured) {
  // With a radius of 100 in the file, a measured 80 is below 90 and is refused, while 95 gives its
  // box. On false the file's sphere is unchanged, and the callers differ in what they keep then.
  constexpr float FarSmaller = 0.9f;
  if (measured.GetRadius() < FarSmaller * inFile.GetRadius()) return false;
  QORMathPoint min, max;
  measured.GetBox(min, max);
  inFile.SetBox(min, max);
  return true;
}

// Symbols may have become longer since the file was written, by the user's settings.
static void AddBox(QOR3DRep& bag) {
  QOR3DBoundingSphere inFile = bag.GetBoundingElement();
  bag.SetInvalid();
  const QOR3DBoundingSphere& computed = bag.GetBoundingElement();
  if (computed == inFile && computed.GetRadiusMM() == inFile.GetRadiusMM()) return;
  // If the computed sphere is larger, or far smaller, the bag keeps the computed bounds.
  if (computed.GetRadiusMM() <= inFile.GetRadiusMM() && TakeBox(inFile, computed))
    bag.SetBoundsOfShown(inFile);
}

// The same for one whose levels aren't linked yet.
static void AddBoxOf(QOR3DBoundingSphere content, QOR3DRep& holder) {
  // The children are measured before the holder's placement, so it has to be applied before
  // comparing. Unlike AddBox, this keeps the file's sphere when TakeBox refuses.
  if (const QOR4x4Matrix* const placement = holder.GetPlacement()) content *= *placement;
  QOR3DBoundingSphere inFile = holder.GetBoundingElement();
  if (content.HasVolume() && inFile.HasVolume() && TakeBox(inFile, content))
    holder.SetBoundingElement(inFile);
}

template <class... Classes>
static bool IsOneOf(const QORRep& rep) {
  return (QORIsExactly<Classes>(rep) || ...);
}

// Whether the bounds of a bag without levels follow from its children alone.
static bool JustHoldsChildren(const QORRep& bag) {
  return IsOneOf<QOR3DBagRep, QOR3DPLMBagRep, QOR3DFilterBagRep, Vis3DNodeGroupRep, QOR3DSemanticBagRep,
                 QORISO3DBagRep, QOR3DBagRepWithToleranceScale, QOR3DFilterBagRepWithToleranceScale,
                 QOR3DLodBagRep>(bag);
}

// A bag goes onto the stack, a leaf into the top bag, and a bag with its last child moves on into
// the next one. Attributes and validity are noted on opening, before children can change them.
void SceneGraphReader::Link(const Place& place, std::vector<OpenBag>& open) {
  QORRep* rep = _records[place.record].rep;
  if (place.childCount != 0)
    return open.push_back({rep, place.childCount, rep->GetRepGAS(), !rep->IsInvalid(), false,
                           _forms[_records[place.record].code]->GetLevels(*rep)});
  // A bag gets its children before it becomes one: nobody looks for cycles above it then.
  for (; !open.empty(); open.pop_back()) {
    OpenBag& bag = open.back();
    bag.isValid = bag.isValid && (rep->IsHidden() || !rep->IsInvalid());
    bag.hidesSome |= rep->IsHidden() || rep->HasHiddenContent();
    if (!bag.levels.empty() && bag.isValid && !bag.hidesSome && rep->IsA3DRep())
      bag.content.Add(static_cast<QOR3DRep&>(*rep).GetBoundingElement());
    // Levels are the last children. With 5 children and 2 slots, the missing counts 5 to 3 are
    // normal children, 2 gets slot 0 and 1 gets slot 1. Too few children leave slots unfilled,
    // which LinkLevels notices by the count.
    if (bag.missingChildren <= bag.levels.size()) {
      const std::lock_guard lock(_levelsMutex);
      _levels.push_back({rep, &bag.levels[bag.levels.size() - bag.missingChildren], bag.rep});
    } else if (FAILED(bag.rep->AddChildren(*rep))) {
      _isDamaged = true;
    }
    if (_isDamaged || --bag.missingChildren != 0) return;
    // Children change what the bag brought along.
    bag.rep->SetGraphicAttributeSet(bag.attributes);
    // Files have the bounds of what is shown, or of a hidden bag as a whole.
    const bool isPlain = bag.levels.empty() && JustHoldsChildren(*bag.rep);
    // With something hidden below, the file's bounds are used just for a visible bag that AddBox
    // measures again.
    if (bag.hidesSome) bag.isValid = bag.isValid && !bag.rep->IsHidden() && isPlain;
    if (!bag.isValid && !bag.levels.empty()) {
      const std::lock_guard lock(_levelsMutex);
      _unmeasuredHolders.push_back(bag.rep);
    }
    QORBoundingElement& bounds = *bag.rep->GetBoundingCube();
    bag.isValid ? bounds.SetValid() : bounds.SetInvalid();
    if (bag.isValid && isPlain) AddBox(static_cast<QOR3DRep&>(*bag.rep));
    if (bag.isValid && !bag.levels.empty()) AddBoxOf(bag.content.Get(), static_cast<QOR3DRep&>(*bag.rep));
    rep = bag.rep;
  }
}

void SceneGraphReader::LinkLevels() {
  std::ranges::sort(_levels, {}, &Level::rep);
  const auto isUnfit = [](const Level& level) {
    return !level.rep->IsA3DRep() || level.rep->GetNbParents() != 0;
  };
  // A rep with a parent stands elsewhere too, and a differing count means slots without a rep.
  _isDamaged = _levels.size() != _levelCount || std::ranges::any_of(_levels, isUnfit) ||
               std::ranges::adjacent_find(_levels, {}, &Level::rep) != _levels.end();
  if (_isDamaged) return;
  // All or none: from then on the bags end them.
  try {
    // SetHolder may throw, and Discard then needs the levels without holders, so the slots are
    // written after the last call has succeeded.
    for (const Level& level : _levels) level.rep->SetHolder(level.holder);
  } catch (...) {
    for (const Level& level : _levels) level.rep->SetHolder(nullptr);
    throw;
  }
  for (const Level& level : _levels) *level.place = static_cast<QOR3DRep*>(level.rep);
  // Bags above may have asked for their bounds without the levels.
  for (QORRep* const holder : _unmeasuredHolders) holder->SetInvalid();
}

// Shared reps leave all their parents first, from the last one on: in an order that a forger has chosen, each
// parent would have to be searched for among the others.
void SceneGraphReader::CutSharedReps() {
  for (const Record& record : _records) {
    const int count = record.rep ? record.rep->GetNbParents() : 0;
    if (count < 2) continue;
    for (int i = count - 1; i >= 0; --i) record.rep->RemoveParent(*record.rep->GetRepParents(i));
  }
  for (const Record& record : _records) {
    list<QORRep>* const children = record.rep ? record.rep->GetChildren() : nullptr;
    if (!children) continue;
    // Drops the children whose parents were cut and keeps the others: of a, cut, b the loop makes
    // a, b, cut, and the tail is then removed from the back.
    int kept = 0;
    for (int i = 0; i < children->Size(); ++i) {
      if ((*children)[i]->GetNbParents() != 0) children->Swap(i, kept++);
    }
    while (children->Size() > kept) children->RemoveAt(children->Size() - 1);
  }
}

void SceneGraphReader::Discard() {
  CutSharedReps();
  // Reps with a parent go with it. They are struck out before the first Destroy, as asking them
  // afterwards could touch freed memory.
  for (Record& record : _records) {
    if (record.rep && record.rep->GetNbParents() != 0) record.rep = nullptr;
  }
  for (const Record& record : _records) {
    if (record.rep) record.rep->Destroy();
  }
}
