/*
 * Keeps key and value pointers in one block: the heads of the chains come first, then the records,
 * packed without gaps. Lookups by key go through FindLink, which returns the pointer that leads to
 * a record, so Insert and Remove can change a chain in place. ReAllocate makes a new block and
 * inserts the records again, which may change their buckets but keeps their order.
 */
#include "base/QORVisHashTable.h"

#include <algorithm>
#include <cstdint>
#include <new>
#include <string>

#include "System/QORSysLogAbend.h"

namespace {

constexpr int FewestBuckets = 5;
constexpr int MostBuckets = 1 << 30;
constexpr int FewestToShrink = 12;

}  // namespace

unsigned int QORVisHashIt(void* key) {
  // Drops the two low bits of the address; the sign bit moves in from the left, so 0x80000000
  // gives 0xE0000000.
  return static_cast<unsigned int>(static_cast<int32_t>(reinterpret_cast<uintptr_t>(key)) >> 2);
}

int QORVisHashCompare(void* stored, void* wanted) {
  return stored == wanted;
}

QORVisHashTable::QORVisHashTable(int size, HashFunction hash, CompareFunction compare)
    : _compare(compare), _hash(hash) {
  ReAllocate(std::max(size, FewestBuckets));
}

int QORVisHashTable::UpToNiceModulo(int size) {
  // 24 becomes 29, as 24 to 28 each have a divisor in the list; a listed prime itself, such as 5,
  // stays.
  constexpr int Primes[] = {2, 3, 5, 7, 11, 13, 17, 19};
  while (std::ranges::any_of(Primes, [&](int prime) { return prime < size && size % prime == 0; })) ++size;
  return size;
}

int QORVisHashTable::ReAllocate(int size) {
  // A full table of 5 asks for 10 and gets 11.
  const int64_t wanted = size >= 1      ? std::max(size, _count)
                         : _bucketCount ? int64_t{2} * _bucketCount
                                        : FewestBuckets;
  const int bucketCount = wanted <= MostBuckets ? UpToNiceModulo(static_cast<int>(wanted)) : 0;
  std::unique_ptr<std::byte[]> block(
      bucketCount ? new (std::nothrow) std::byte[bucketCount * (sizeof(Record*) + sizeof(Record))] : nullptr);
  if (!block) {
    QORSysLogAbend(
        ("VISU : Failed to resize the QORVisHashTable with size : " + std::to_string(size)).c_str());
    return 0;
  }
  // After the swap below, block owns the former memory, so these records stay readable until the
  // function returns.
  const Record* const former = Records();
  const int count = _count;
  _block.swap(block);
  _bucketCount = bucketCount;
  RemoveAll();
  for (int i = 0; i < count; ++i) Insert(former[i].key, former[i].value);
  return 1;
}

QORVisHashTable::Record** QORVisHashTable::FindLink(void* key) const {
  Record** link = &Head(_hash(key));
  while (*link && !_compare((*link)->key, key)) link = &(*link)->next;
  return link;
}

int QORVisHashTable::Insert(void* key, void* value) {
  // A known key is looked for first, so that it doesn't make a full table grow.
  if (_count == _bucketCount) {
    if (LocateBucket(key)) return 0;
    if (!ReAllocate(0)) return -1;
  }
  Record** const link = FindLink(key);
  if (*link) return 0;
  *link = new (NextEmptyBucket()) Record{key, value, nullptr};
  ++_count;
  return 1;
}

void QORVisHashTable::Remove(void* key) {
  if (_count == 0) return;
  Record** const link = FindLink(key);
  Record* const removed = *link;
  if (!removed) return;
  *link = removed->next;
  --_count;
  // The last record fills the gap: the link to it is turned to the gap before its content is
  // copied.
  if (const Record* const last = NextEmptyBucket(); last != removed) {
    *FindLink(last->key) = removed;
    *removed = *last;
  }
  // 12 records in 49 buckets shrink the table to 13.
  if (_count >= FewestToShrink && int64_t{4} * _count < _bucketCount)
    ReAllocate(static_cast<int>(_count * 1.1));
}

void QORVisHashTable::RemoveAll() {
  std::fill_n(Heads(), _bucketCount, nullptr);
  _count = 0;
}

void* QORVisHashTable::Locate(void* key, void*& value) const {
  const Record* const record = LocateBucket(key);
  value = record ? record->value : nullptr;
  return record ? record->key : nullptr;
}

void* QORVisHashTable::FindHash(const Record* first, unsigned int hash) const {
  for (const Record* record = first; record; record = record->next) {
    if (record->key && _hash(record->key) == hash) return record->key;
  }
  return nullptr;
}

void* QORVisHashTable::KeyLocate(unsigned int hash) const {
  // _count is 0 too when there are no buckets, which keeps Head from dividing by zero.
  return _count ? FindHash(Head(hash), hash) : nullptr;
}

void* QORVisHashTable::NextWithKey(void* key) const {
  const Record* const record = key ? LocateBucket(key) : nullptr;
  return record ? FindHash(record->next, _hash(key)) : nullptr;
}

void* QORVisHashTable::Next(void* key, void*& value) const {
  value = nullptr;
  if (!key) return Get(0);
  const Record* const record = LocateBucket(key);
  if (!record || record + 1 == NextEmptyBucket()) return nullptr;
  value = record[1].value;
  return record[1].key;
}
