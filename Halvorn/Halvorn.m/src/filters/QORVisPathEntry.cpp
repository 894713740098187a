/*
 * Lists of entries where each entry knows its own place, so removal needs no search and moves
 * nothing until gaps are closed.
 */
#include "filters/QORVisPathEntry.h"

#include <mutex>

#include "System/QORMutex.h"

const std::vector<QORVisPathEntry*>& QORVisPathList::GetEntries() const {
  static constinit QORMutex mutex;
  if (_hasGaps) {
    const std::lock_guard lock(mutex);
    // Asked again, since another reader may have closed them during the wait for the lock.
    if (_hasGaps) CloseGaps();
  }
  return _entries;
}

void QORVisPathList::Append(QORVisPathEntry& entry) {
  _entries.push_back(&entry);
  entry._places[_list] = _entries.size() - 1;
  ++_size;
}

void QORVisPathList::Remove(const QORVisPathEntry& entry) {
  const size_t place = entry._places[_list];
  // A place may be stale or still 0, so the slot must hold this very entry.
  if (place >= _entries.size() || _entries[place] != &entry) return;
  _entries[place] = nullptr;
  --_size;
  while (!_entries.empty() && !_entries.back()) _entries.pop_back();
  _hasGaps = _entries.size() != _size;
  if (_entries.size() > 2 * _size) CloseGaps();
}

void QORVisPathList::Clear() {
  _entries = {};
  _size = 0;
  _hasGaps = false;
}

void QORVisPathList::CloseGaps() const {
  std::erase(_entries, nullptr);
  for (size_t i = 0; i < _entries.size(); ++i) _entries[i]->_places[_list] = i;
  _hasGaps = false;
}
