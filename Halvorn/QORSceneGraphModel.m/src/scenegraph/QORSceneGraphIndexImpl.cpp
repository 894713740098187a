/*
 * Maps names to weak links to reps, sorted by name, and writes and reads them as pairs of name and
 * element path. Two views are derived from the entries when needed: _keysByRep finds the names of
 * a rep, _repsInOrder finds a rep by position. Prepare brings a view up to date, IsReady tells
 * whether that is necessary, and changes to the entries adjust or drop the views. Entries of reps
 * that are gone may stay for a while, so lookups skip them or have them swept out first.
 */
#include "scenegraph/QORSceneGraphIndexImpl.h"

#include "System/QORCheck.h"
#include "graph/QORGraphRevision.h"
#include "scenegraph/QORSGElementPaths.h"
#include "scenegraph/QORSGEntryStream.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/_SGLogger.h"
#include "stream/QmvCharges.h"

using namespace QORSGEntryStream;

// Answers false only if the key belongs to another living rep, which then keeps it. Adding the
// same pair again changes nothing and answers true.
bool QORSceneGraphIndexImpl::Add(QORRep* rep, std::string_view key) {
  FollowSuccessors();
  // Files and other indexes bring their keys in order.
  auto place =
      _entries.empty() || _entries.rbegin()->first < key ? _entries.end() : _entries.lower_bound(key);
  // With keys "a" and "c", "d" goes straight to the end without a search, while "b" is looked up
  // and lands before "c".
  if (place != _entries.end() && place->first == key) {
    if (!place->second.IsGone()) return place->second.GetAddress() == rep;
    // The name of a rep that is gone is free again. Erase answers the entry behind it, which is
    // the right hint for the insertion below.
    place = Erase(place);
  }
  place = _entries.emplace_hint(place, key, rep);
  if (_keysByRep) _keysByRep->emplace(rep, place->first);
  // A new key may shift the positions behind it, so the list is dropped, whereas the view by rep
  // only needs one more pair.
  _repsInOrder.clear();
  return true;
}

QORSceneGraphIndexImpl::Entries::iterator QORSceneGraphIndexImpl::Erase(Entries::iterator entry) {
  // Comes before the entry is erased, which still has to supply the address and the key.
  if (_keysByRep) _keysByRep->erase({entry->second.GetAddress(), entry->first});
  _repsInOrder.clear();
  return _entries.erase(entry);
}

// Needs _keysByRep, so callers go through Prepare or Read with ByRep first. The empty key sorts
// before all others, so the search starts at the first name of the rep: "a" for one named "b" and
// "a".
QORSceneGraphIndexImpl::Entries::iterator QORSceneGraphIndexImpl::FindFirst(QORRep* rep) {
  for (auto place = _keysByRep->lower_bound({rep, {}}); place != _keysByRep->end(); ++place) {
    if (place->first != rep) break;
    const auto entry = _entries.find(place->second);
    if (!entry->second.IsGone()) return entry;  // else the address was that of another rep
  }
  return _entries.end();
}

void QORSceneGraphIndexImpl::FollowSuccessors() {
  _successions.Follow([this] {
    // Both views are made of addresses, which change once the links move to the successors. The
    // names stay as they are.
    _keysByRep.reset();
    _repsInOrder.clear();
    for (auto& [key, link] : _entries) link.Follow();
  });
}

bool QORSceneGraphIndexImpl::IsReady(View view) const {
  if (_successions.HaveCome()) return false;
  // Pairs of reps that are gone do no harm in this view, because FindFirst skips them. The other
  // views count entries, so they also need the check against the current revision.
  if (view == ByRep) return _keysByRep.has_value();
  return _checkedRevision == QORGraphRevision::WeakReferences.Get() &&
         (view == Living || _repsInOrder.size() == _entries.size());
}

void QORSceneGraphIndexImpl::Prepare(View view) {
  FollowSuccessors();
  if (view == ByRep) {
    if (_keysByRep) return;
    KeysByRep keys;
    for (const auto& [key, link] : _entries) keys.emplace(link.GetAddress(), key);
    _keysByRep = std::move(keys);
    return;
  }
  const uint64_t revision = QORGraphRevision::WeakReferences.Get();
  // The revision was read before the sweep, so a change that comes during it makes the next call
  // sweep again.
  if (std::exchange(_checkedRevision, revision) != revision) {
    for (auto entry = _entries.begin(); entry != _entries.end();)
      entry = entry->second.IsGone() ? Erase(entry) : std::next(entry);
  }
  // A list that isn't empty is complete, since whatever adds, erases or redirects entries empties
  // it, the sweep above included.
  if (view == Living || !_repsInOrder.empty()) return;
  _repsInOrder.reserve(_entries.size());
  for (const auto& [key, link] : _entries) _repsInOrder.push_back(link.GetAddress());
}

HRESULT QORSceneGraphIndexImpl::AddRepToIndex(QORRep* rep, const QORUnicodeString& id) {
  // The answer of Add is dropped, so a taken name passes silently; Name is the form that reports
  // it.
  Add(rep, id.ConvertToChar());
  return S_OK;
}

static void ReportTaken(const std::string& names) {
  CheckFailure__("A name stays with the part that has it already", __FILE__, __LINE__, names.c_str());
}

HRESULT QORSceneGraphIndexImpl::Name(QORRep* rep, const QORUnicodeString& id) {
  const std::string name = id.ConvertToChar();
  if (!Add(rep, name)) ReportTaken(name);
  return S_OK;
}

HRESULT QORSceneGraphIndexImpl::Insert(const QORSceneGraphIndexImpl* other) {
  if (!other) return E_INVALIDARG;
  std::string taken;
  size_t count = 0;
  {
    const auto lock = other->_readers.Enter();
    for (const auto& [key, link] : other->_entries) {
      QORRep* const rep = link.GetRep();
      // The count goes up only when Add refuses, and the first refused name is kept. For "a", "b"
      // and "c" the single report reads "a and 2 more".
      if (rep && !Add(rep, key) && count++ == 0) taken = key;
    }
  }
  if (count > 1) taken += " and " + std::to_string(count - 1) + " more";
  if (count > 0) ReportTaken(taken);
  return S_OK;
}

void QORSceneGraphIndexImpl::HandOver(QORRep* rep, QORSceneGraphIndexImpl& to) {
  Prepare(ByRep);
  // Each turn erases the entry it found, so the search starts anew until no name is left. The
  // other index must not be this one. A name that is taken there stays with its rep, and is erased
  // here all the same.
  for (auto entry = FindFirst(rep); entry != _entries.end(); entry = FindFirst(rep)) {
    to.Add(rep, entry->first);
    Erase(entry);
  }
}

void QORSceneGraphIndexImpl::TakeEntries(QORSceneGraphIndexImpl& other) {
  Clear();
  // Both sides follow their successors before the swap, so that no pending change is left to the
  // index that no longer has the entries.
  FollowSuccessors();
  other.FollowSuccessors();
  _entries.swap(other._entries);
  // The last check was made on the former entries and says nothing about those just taken.
  _checkedRevision = 0;
  other.Clear();
}

HRESULT QORSceneGraphIndexImpl::RemoveRep(const QORUnicodeString& id) {
  const auto entry = _entries.find(std::string_view(id.ConvertToChar()));
  if (entry == _entries.end()) return E_FAIL;
  // Asked before the entry is erased. A name whose rep is gone is removed, but answered like one
  // that was never there.
  const bool wasGone = !entry->second.GetRep();
  Erase(entry);
  return wasGone ? E_FAIL : S_OK;
}

// Removes only the first name: a rep named "a" and "b" is still found as "b".
HRESULT QORSceneGraphIndexImpl::RemoveRep(QORRep* rep) {
  Prepare(ByRep);
  const auto entry = FindFirst(rep);
  if (entry == _entries.end()) return E_FAIL;
  Erase(entry);
  return S_OK;
}

HRESULT QORSceneGraphIndexImpl::Clear() {
  _keysByRep.reset();
  _repsInOrder.clear();
  _entries.clear();
  return S_OK;
}

QORRep* QORSceneGraphIndexImpl::GetRep(const QORUnicodeString& id) const {
  const auto lock = _readers.Enter();
  // A lookup by name needs none of the views, only the lock for reading, and the link itself
  // answers for a rep that is gone.
  const auto entry = _entries.find(std::string_view(id.ConvertToChar()));
  return entry == _entries.end() ? nullptr : entry->second.GetRep();
}

HRESULT QORSceneGraphIndexImpl::GetRepID(QORRep* rep, QORUnicodeString& id) {
  const auto lock = Read(ByRep);
  const auto entry = FindFirst(rep);
  if (entry == _entries.end()) return E_FAIL;
  id = QORUnicodeString(entry->first);
  return S_OK;
}

unsigned QORSceneGraphIndexImpl::GetIndexSize() {
  const auto lock = Read(Living);
  return static_cast<unsigned>(_entries.size());
}

QORRep* QORSceneGraphIndexImpl::GetIndexedRep(unsigned position) {
  // The first rep is read from the entries directly, so a loop that takes and removes the first
  // one doesn't build the whole list each time.
  const auto lock = Read(position == 0 ? Living : InOrder);
  if (position >= _entries.size()) return nullptr;
  return position == 0 ? _entries.begin()->second.GetAddress() : _repsInOrder[position];
}

std::vector<QORHolder<QORRep>> QORSceneGraphIndexImpl::HoldReps() {
  const auto lock = Read(Living);
  std::vector<QORHolder<QORRep>> reps;
  for (const auto& [key, link] : _entries) reps.push_back(link.Hold());
  return reps;
}

HRESULT QORSceneGraphIndexImpl::Stream(QORStreamer* streamer) {
  if (!streamer || !_owner) return E_INVALIDARG;
  QORSGElementPaths paths(_owner->GetRootRep());
  return Stream(*streamer, paths);
}

HRESULT QORSceneGraphIndexImpl::UnStream(QORStreamer* streamer) {
  // The former entries go even when the call then fails for want of a streamer or an owner.
  Clear();
  if (!streamer || !_owner) return E_INVALIDARG;
  QORSGElementPaths paths(_owner->GetRootRep());
  return UnStream(*streamer, paths);
}

HRESULT QORSceneGraphIndexImpl::Stream(QORStreamer& streamer, QORSGElementPaths& paths) {
  // GetIndexSize sweeps out entries of reps that are gone, so the number written fits the loop
  // below.
  WriteHead(streamer, GetIndexSize());
  std::string element;
  for (const auto& [key, link] : _entries) {
    const bool isNamed = SUCCEEDED(paths.GetStoredID(link.GetAddress(), element));
    if (!isNamed) {
      g_Logger.Log(_SGLogger::Warning,
                   "SG Index Stream: could not retrieve the ID of a rep. This index entry will be lost");
      streamer.ReportLoss("Files hold no names of reps that lie outside of the scene, or on sheets");
    }
    streamer.Charge(QmvCharges::IndexEntry);
    // An entry without a path is still written, with an empty name, because the reader counts
    // pairs: three entries with one lost remain three pairs.
    streamer.WriteString(isNamed ? key.c_str() : "");
    streamer.WriteString(element.c_str());
  }
  return S_OK;
}

HRESULT QORSceneGraphIndexImpl::UnStream(QORStreamer& streamer, QORSGElementPaths& paths) {
  Clear();
  for (int left = ReadHead(streamer); left > 0; --left) {
    const std::string_view key = ReadText(streamer);
    const std::string_view element = ReadText(streamer);
    if (!streamer.Charge(QmvCharges::IndexEntry) || streamer.IsCorrupted()) break;
    // A path that leads to no rep costs only this entry. If a name comes twice, the first rep
    // keeps it.
    if (QORRep* const rep = paths.FindRepFromPath(element)) {
      Add(rep, key);
    } else {
      g_Logger.Log(_SGLogger::Warning, "SG Index UnStream: could not retrieve the rep from its ID");
    }
  }
  // Entries read before the corruption was met stay in the index.
  return streamer.IsCorrupted() ? E_FAIL : S_OK;
}
