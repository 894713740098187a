#pragma once

#include <cstring>
#include <map>

// Pointers by pointers, ordered by the bytes of the key as they lie in memory.
class QORVizPtrHeap {
 public:
  // False when the key is there already; nothing changes then.
  bool Add(const void* key, void* value) { return _values.try_emplace(key, value).second; }
  // On success `value` is the place of the value, to read or to replace.
  bool Find(const void* key, void**& value) {
    const auto entry = _values.find(key);
    if (entry == _values.end()) return false;
    value = &entry->second;
    return true;
  }

  // These answer the value that they remove, null when there is none.
  void* Remove(const void* key) { return Take(_values.find(key)); }
  void* RemoveLowest() { return Take(_values.begin()); }
  void* RemoveHighest() { return Take(_values.empty() ? _values.end() : std::prev(_values.end())); }

 private:
  struct ByteOrder {
    bool operator()(const void* a, const void* b) const { return std::memcmp(&a, &b, sizeof a) < 0; }
  };
  using Values = std::map<const void*, void*, ByteOrder>;

  void* Take(Values::iterator entry) {
    if (entry == _values.end()) return nullptr;
    void* const value = entry->second;
    _values.erase(entry);
    return value;
  }

  Values _values;
};
