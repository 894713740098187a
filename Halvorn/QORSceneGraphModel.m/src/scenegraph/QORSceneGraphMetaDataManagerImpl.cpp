/*
 * Stores for each rep address a vector of pairs sorted by key, with a link that tells whether the
 * rep still lives. Readers enter through Read() with the view they need; Prepare() then follows
 * successors, drops records of gone reps or puts the addresses in order, as far as that view asks.
 * Edits follow successors themselves before they touch a record. _reps mirrors the addresses of
 * all records or is empty, so whatever removes a record must clear it. Streaming writes one entry
 * per record, and reading collects pairs unsorted and sorts them at the end.
 */
#include "scenegraph/QORSceneGraphMetaDataManagerImpl.h"

#include <algorithm>
#include <string>

#include "graph/QORGraphRevision.h"
#include "scenegraph/QORSGElementPaths.h"
#include "scenegraph/QORSGEntryStream.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/_SGLogger.h"
#include "stream/QmvCharges.h"

using namespace QORSGEntryStream;
using Manager = QORSceneGraphMetaDataManagerImpl;

// A binary search, so the pairs must be in ascending order of their keys. The result points into
// them and holds only until they change. Null means that the key is absent; a key with an empty
// value is still found.
const QORUnicodeString* Manager::FindValue(std::span<const Pair> pairs, const QORUnicodeString& key) {
  const auto found = std::ranges::lower_bound(pairs, key, {}, &Pair::key);
  return found != pairs.end() && found->key == key ? &found->value : nullptr;
}

// Moves the pairs of replaced reps to the successors' addresses and drops records of reps that are
// gone without one. The moved records wait in a list until the walk is over, so that it doesn't
// meet them again. A record that already lies at a successor's address is overwritten.
void Manager::FollowSuccessors() const {
  _successions.Follow([this] {
    std::vector<Record> moved;
    for (auto record = _records.begin(); record != _records.end();) {
      const auto next = std::next(record);
      if (record->second.link.IsGone()) {
        if (record->second.link.Follow()) moved.push_back(std::move(record->second));
        _records.erase(record);
        _reps.clear();
      }
      record = next;
    }
    for (Record& record : moved) _records.insert_or_assign(record.link.GetAddress(), std::move(record));
  });
}

// The view All leaves records of gone reps in the map. They count as empty here, or a new rep at
// the same address would inherit pairs of the old one.
std::span<const Manager::Pair> Manager::GetPairs(QORRep* rep) const {
  const auto record = _records.find(rep);
  if (record == _records.end() || record->second.link.IsGone()) return {};
  return record->second.pairs;
}

// The hint at the end makes it cheap to add reps in ascending order of addresses. The reference
// stays good while other records come and go, until this one is removed.
std::vector<Manager::Pair>& Manager::MakePairs(QORRep* rep) {
  FollowSuccessors();
  const size_t count = _records.size();
  Record& record = _records.try_emplace(_records.end(), rep, rep)->second;
  // Equal sizes mean that _reps was complete, so one more address keeps it so. With 0x10 and 0x30
  // in it, 0x20 goes to the end and only clears the sorted flag: a later sort then replaces a walk
  // over the map. If _reps was emptied while records remain, it stays empty.
  if (_records.size() != count && _reps.size() == count) {
    _areRepsSorted = _reps.empty() || (_areRepsSorted && _reps.back() < rep);
    _reps.push_back(rep);
  }
  // The address was that of another rep.
  if (record.link.IsGone()) record = Record(rep);
  return record.pairs;
}

HRESULT Manager::SetData(QORRep* rep, const QORUnicodeString& key, const QORUnicodeString& value) {
  std::vector<Pair>& pairs = MakePairs(rep);
  const auto place = std::ranges::lower_bound(pairs, key, {}, &Pair::key);
  if (place != pairs.end() && place->key == key) {
    place->value = value;
  } else {
    // The place that the search found is where the key belongs, which keeps the order that
    // FindValue() relies on.
    pairs.insert(place, {key, value});
  }
  return S_OK;
}

HRESULT Manager::Insert(const Manager* other) {
  if (!other) return E_INVALIDARG;
  const auto lock = other->Read(All);
  for (const auto& [rep, record] : other->_records) {
    if (record.link.IsGone()) continue;
    for (const Pair& pair : record.pairs) SetData(rep, pair.key, pair.value);
  }
  return S_OK;
}

// Successors come first, so that pairs of a rep which this one replaced go along. GetPairs()
// refers to the record itself, which may thus be cleared only after the loop.
void Manager::HandOver(QORRep* rep, Manager& to) {
  FollowSuccessors();
  for (const Pair& pair : GetPairs(rep)) {
    if (!to.HasData(rep, pair.key)) to.SetData(rep, pair.key, pair.value);
  }
  ClearRepMetadata(rep);
}

// Each manager keeps its own _successions, so both must settle theirs before the records change
// sides. The records weren't checked under this manager's revision, hence the reset. _reps is
// empty after Clear() and is made anew on demand.
void Manager::TakeEntries(Manager& other) {
  Clear();
  FollowSuccessors();
  other.FollowSuccessors();
  _records.swap(other._records);
  _checkedRevision = 0;
  other.Clear();
}

// A record left by a gone rep at this address is removed too, but reported as E_FAIL, as if there
// had been none.
HRESULT Manager::ClearRepMetadata(QORRep* rep) {
  FollowSuccessors();
  const auto record = _records.extract(rep);
  if (record) _reps.clear();
  return record && !record.mapped().link.IsGone() ? S_OK : E_FAIL;
}

HRESULT Manager::Clear() {
  _records.clear();
  _reps.clear();
  return S_OK;
}

bool Manager::HasData(QORRep* rep, const QORUnicodeString& key) const {
  const auto lock = Read(All);
  return FindValue(GetPairs(rep), key) != nullptr;
}

HRESULT Manager::GetData(QORRep* rep, const QORUnicodeString& key, QORUnicodeString& value) const {
  const auto lock = Read(All);
  const QORUnicodeString* const found = FindValue(GetPairs(rep), key);
  if (!found) return E_FAIL;
  value = *found;
  return S_OK;
}

unsigned Manager::GetDataCount(QORRep* rep) const {
  const auto lock = Read(All);
  return static_cast<unsigned>(GetPairs(rep).size());
}

HRESULT Manager::GetData(QORRep* rep, unsigned position, QORUnicodeString& key,
                         QORUnicodeString& value) const {
  const auto lock = Read(All);
  const std::span<const Pair> pairs = GetPairs(rep);
  if (position >= pairs.size()) return E_FAIL;
  key = pairs[position].key;
  value = pairs[position].value;
  return S_OK;
}

// A pending successor makes all views stale. Living also needs a check of the links since weak
// references last changed, and InOrder a complete and sorted _reps.
bool Manager::IsReady(View view) const {
  if (_successions.HaveCome()) return false;
  if (view == All) return true;
  return _checkedRevision == QORGraphRevision::WeakReferences.Get() &&
         (view == Living || (_areRepsSorted && _reps.size() == _records.size()));
}

void Manager::Prepare(View view) const {
  // Must precede the removal of gone reps below, which would otherwise discard pairs that belong
  // to a successor.
  FollowSuccessors();
  if (view == All) return;
  const uint64_t revision = QORGraphRevision::WeakReferences.Get();
  if (std::exchange(_checkedRevision, revision) != revision &&
      std::erase_if(_records, [](const auto& record) { return record.second.link.IsGone(); }))
    _reps.clear();
  if (view == Living) return;
  // The map is ordered by address, so a fresh copy needs no sorting. A list that isn't empty is
  // complete, and at most out of order.
  if (_reps.empty()) {
    _reps.reserve(_records.size());
    for (const auto& [rep, record] : _records) _reps.push_back(rep);
  } else if (!_areRepsSorted) {
    std::ranges::sort(_reps);
  }
  _areRepsSorted = true;
}

unsigned Manager::GetElementsCount() {
  const auto lock = Read(Living);
  return static_cast<unsigned>(_records.size());
}

QORRep* Manager::GetElement(unsigned position) {
  // The first record of the map is element 0 without any list. A caller that takes element 0 and
  // clears it, again and again, thus doesn't have _reps rebuilt each time.
  const auto lock = Read(position == 0 ? Living : InOrder);
  if (position >= _records.size()) return nullptr;
  return position == 0 ? _records.begin()->first : _reps[position];
}

std::vector<QORHolder<QORRep>> Manager::HoldReps() {
  const auto lock = Read(Living);
  std::vector<QORHolder<QORRep>> reps;
  for (const auto& [rep, record] : _records) reps.push_back(record.link.Hold());
  return reps;
}

HRESULT Manager::SimpleSelect(std::vector<QORRep*>& reps, const QORUnicodeString& key,
                              const QORUnicodeString& value) const {
  const auto lock = Read(All);
  reps.clear();
  for (const auto& [rep, record] : _records) {
    const QORUnicodeString* const found = FindValue(record.pairs, key);
    if (found && *found == value && !record.link.IsGone()) reps.push_back(rep);
  }
  return S_OK;
}

HRESULT Manager::Stream(QORStreamer* streamer) {
  if (!streamer || !_owner) return E_INVALIDARG;
  QORSGElementPaths paths(_owner->GetRootRep());
  return Stream(*streamer, paths);
}

HRESULT Manager::UnStream(QORStreamer* streamer) {
  // Comes before the test of the arguments: the old entries are gone even when E_INVALIDARG is
  // returned.
  Clear();
  if (!streamer || !_owner) return E_INVALIDARG;
  QORSGElementPaths paths(_owner->GetRootRep());
  return UnStream(*streamer, paths);
}

HRESULT Manager::Stream(QORStreamer& streamer, QORSGElementPaths& paths) {
  // The count also removes records of gone reps, so it matches the loop below. Each record must
  // then write an entry, even one whose pairs are lost: of 3 records with one outside the scene, 3
  // entries are written, one with a count of 0, which UnStream() skips.
  WriteHead(streamer, GetElementsCount());
  std::string element;
  for (const auto& [rep, record] : _records) {
    std::span<const Pair> pairs = record.pairs;
    if (FAILED(paths.GetStoredID(rep, element))) {
      g_Logger.Log(_SGLogger::Warning,
                   "SG Index Stream: could not retrieve the ID of a rep. This metadata entries will be lost");
      streamer.ReportLoss("Files hold no metadata of reps that lie outside of the scene, or on sheets");
      pairs = {};
    } else if (pairs.size() > UINT16_MAX) {
      streamer.ReportLoss("Files hold 65,535 pairs of metadata of a rep: the others are left out");
      // The count is stored in 16 bits. Of 70,000 pairs the first 65,535 in key order are written
      // and 4,465 are left out.
      pairs = pairs.first(UINT16_MAX);
    }
    streamer.Charge(QmvCharges::Metadata(pairs.size()));
    streamer.WriteString(element.c_str());
    streamer.WriteUShort(static_cast<unsigned short>(pairs.size()));
    for (const Pair& pair : pairs) {
      streamer.WriteString(pair.key.ConvertToChar());
      streamer.WriteString(pair.value.ConvertToChar());
    }
  }
  return S_OK;
}

// The pairs come in as those of the rep before, with which they mostly share their keys, and often values.
void Manager::ReadPairs(QORStreamer& streamer, std::vector<Pair>& pairs) {
  constexpr unsigned SmallestPair = 2;
  unsigned short count;
  streamer.ReadUShort(count);
  // Both tests come before the resize, so that a damaged count doesn't allocate memory. If one
  // fails, no pairs are read.
  const bool fits = streamer.CheckCount(count, SmallestPair) && streamer.Charge(QmvCharges::Metadata(count));
  pairs.resize(fits ? count : 0);
  for (Pair& pair : pairs) {
    for (QORUnicodeString* const text : {&pair.key, &pair.value}) {
      const std::string_view read = ReadText(streamer);
      // Texts equal to those of the rep before keep their string. After Color=red, a pair
      // Color=blue replaces the value alone.
      if (read != std::string_view(text->ConvertToChar(), text->GetLengthInByte()))
        *text = QORUnicodeString(read);
    }
  }
}

// Of equal keys the last one stays.
void Manager::Sort(std::vector<Pair>& pairs) {
  // Strictly ascending keys need no work. Otherwise the reversal puts later pairs first, the
  // stable sort keeps them so among equals, and unique keeps the first: a=1, b=2, a=3 becomes a=3,
  // b=2, a=1, then a=3, a=1, b=2, and finally a=3, b=2.
  if (std::ranges::adjacent_find(pairs, std::ranges::greater_equal(), &Pair::key) == pairs.end()) return;
  std::ranges::reverse(pairs);
  std::ranges::stable_sort(pairs, {}, &Pair::key);
  pairs.erase(std::ranges::unique(pairs, {}, &Pair::key).begin(), pairs.end());
}

HRESULT Manager::UnStream(QORStreamer& streamer, QORSGElementPaths& paths) {
  Clear();
  std::vector<Pair> read;
  for (int left = ReadHead(streamer); left > 0; --left) {
    const std::string_view element = ReadText(streamer);
    ReadPairs(streamer, read);
    // Leaves before the half-read pairs are stored. Entries read so far stay, though E_FAIL is
    // returned.
    if (streamer.IsCorrupted()) break;
    if (QORRep* const rep = read.empty() ? nullptr : paths.FindRepFromPath(element)) {
      std::vector<Pair>& pairs = MakePairs(rep);
      // Appended without regard to order, so no lookup may happen before the sort below. If two
      // entries lead to the same rep, their pairs are merged and the later value wins. They are
      // copied, as ReadPairs() reuses the strings for the next entry.
      pairs.insert(pairs.end(), read.begin(), read.end());
    }
  }
  for (auto& [rep, record] : _records) Sort(record.pairs);
  return streamer.IsCorrupted() ? E_FAIL : S_OK;
}
