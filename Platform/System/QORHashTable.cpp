#include "System/QORHashTable.h"

#include <algorithm>

QORHashTableBase::QORHashTableBase(HashFunction hash, CompareFunction compare, int size, bool equalIsZero)
    : _hash(hash), _compare(compare), _equalIsZero(equalIsZero) {
  // The size is a hint that may come from a file: more buckets follow as entries come.
  Rehash(std::clamp(size, 8, 1 << 20));
}

// Many callers hash by address, whose low bits are always 0: the upper bits of a product spread them.
size_t QORHashTableBase::Bucket(uint32_t hash) const {
  return (uint64_t{hash * 0x9E3779B1u} * _buckets.size()) >> 32;
}

int32_t QORHashTableBase::Find(void* entry, uint32_t hash) const {
  int32_t index = _buckets[Bucket(hash)];
  while (index >= 0 && !(_entries[index].hash == hash && AreEqual(_entries[index].entry, entry))) {
    index = _entries[index].next;
  }
  return index;
}

int QORHashTableBase::Insert(void* entry) {
  if (!entry) return 0;
  const uint32_t hash = _hash(entry);
  if (Find(entry, hash) >= 0) return 0;
  if (_entries.size() == _buckets.size()) Rehash(_buckets.size() * 2);
  _entries.push_back({entry, hash, -1});
  int32_t* end = &_buckets[Bucket(hash)];
  while (*end >= 0) end = &_entries[*end].next;
  *end = Size() - 1;
  return 1;
}

void* QORHashTableBase::Locate(void* entry) const {
  const int32_t index = entry ? Find(entry, _hash(entry)) : -1;
  return Get(index);
}

void* QORHashTableBase::KeyLocate(unsigned int hash) const {
  int32_t index = _buckets[Bucket(hash)];
  while (index >= 0 && _entries[index].hash != hash) index = _entries[index].next;
  return Get(index);
}

// The bucket or entry that leads to the entry at `index`.
int32_t& QORHashTableBase::LinkTo(int32_t index) {
  int32_t* link = &_buckets[Bucket(_entries[index].hash)];
  while (*link != index) link = &_entries[*link].next;
  return *link;
}

void* QORHashTableBase::Remove(void* entry) {
  const int32_t index = entry ? Find(entry, _hash(entry)) : -1;
  if (index < 0) return nullptr;
  void* const removed = _entries[index].entry;
  LinkTo(index) = _entries[index].next;
  const int32_t last = Size() - 1;
  if (index != last) {
    LinkTo(last) = index;
    _entries[index] = _entries[last];
  }
  _entries.pop_back();
  return removed;
}

void QORHashTableBase::RemoveAll() {
  _entries.clear();
  std::fill(_buckets.begin(), _buckets.end(), -1);
}

void QORHashTableBase::Rehash(size_t buckets) {
  _buckets.assign(buckets, -1);
  // From the last to the first, each to the front of its chain: chains keep the order of the entries.
  for (int32_t index = Size() - 1; index >= 0; --index) {
    int32_t& head = _buckets[Bucket(_entries[index].hash)];
    _entries[index].next = head;
    head = index;
  }
}
