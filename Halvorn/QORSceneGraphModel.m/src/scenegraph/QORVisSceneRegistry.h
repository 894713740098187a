#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <set>
#include <unordered_map>

// The objects of one kind in a scene, by identifiers from 1 on. One that was given back is used again, the
// oldest first.
template <class Record>
class QORVisSceneRegistry {
 public:
  // With an address the object can be looked up, and is taken only once: 0 when it is there already.
  uint32_t Add(Record record, const void* address = nullptr) {
    if (GetID(address)) return 0;
    const uint32_t id = _freeIDs.empty() ? _nextID++ : _freeIDs.front();
    if (!_freeIDs.empty()) _freeIDs.pop_front();
    _entries.emplace(id, Entry{std::move(record), address});
    if (address) _ids.emplace(address, id);
    return id;
  }
  // The record ends last, when the registry is in order again.
  void Remove(uint32_t id) {
    const auto entry = _entries.extract(id);
    if (!entry) return;
    _ids.erase(entry.mapped().address);
    _freeIDs.push_back(id);
  }
  void Clear() {
    while (!_entries.empty()) Remove(_entries.begin()->first);
  }

  // Null and 0 for what isn't there.
  Record* Find(uint32_t id) const {
    const auto entry = _entries.find(id);
    return entry == _entries.end() ? nullptr : &entry->second.record;
  }
  uint32_t GetID(const void* address) const {
    const auto id = _ids.find(address);
    return id == _ids.end() ? 0 : id->second;
  }
  std::set<uint32_t> GetIDs() const {
    std::set<uint32_t> ids;
    for (const auto& [id, entry] : _entries) ids.insert(ids.end(), id);
    return ids;
  }

 private:
  struct Entry {
    mutable Record record;
    const void* address;
  };

  std::map<uint32_t, Entry> _entries;
  std::unordered_map<const void*, uint32_t> _ids;
  std::deque<uint32_t> _freeIDs;
  uint32_t _nextID = 1;
};
