#include "filters/QORVisPathEntry.h"

const std::vector<QORVisPathEntry*>& QORVisPathList::GetEntries() const {
  if (_gaps != 0) CloseGaps();
  return _entries;
}

void QORVisPathList::Append(QORVisPathEntry& entry) {
  entry._places[_list] = _entries.size();
  _entries.push_back(&entry);
}

void QORVisPathList::Remove(const QORVisPathEntry& entry) {
  const size_t place = entry._places[_list];
  if (place >= _entries.size() || _entries[place] != &entry) return;
  _entries[place] = nullptr;
  for (++_gaps; !_entries.empty() && !_entries.back(); --_gaps) _entries.pop_back();
  if (_gaps > GetSize()) CloseGaps();
}

void QORVisPathList::Clear() {
  _entries = {};
  _gaps = 0;
}

void QORVisPathList::CloseGaps() const {
  std::erase(_entries, nullptr);
  for (size_t i = 0; i < _entries.size(); ++i) _entries[i]->_places[_list] = i;
  _gaps = 0;
}
