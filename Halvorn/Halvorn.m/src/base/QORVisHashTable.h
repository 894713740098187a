#pragma once

#include <cstddef>
#include <memory>

#include "System/QORExport.h"

// Hash and comparison of pointers by their address. Compare is non-zero for equal ones.
QOR_EXPORT unsigned int QORVisHashIt(void* key);
QOR_EXPORT int QORVisHashCompare(void* stored, void* wanted);

// Map from pointers, never null, to pointers, by the caller's hash and equality. Chains and records lie in
// one block, so that inserting allocates only when the table is full. The records stay packed, in the order
// of their insertion, except that the last one takes the place of one that is removed.
class QOR_EXPORT QORVisHashTable {
 public:
  using HashFunction = unsigned int (*)(void* key);
  using CompareFunction = int (*)(void* stored, void* wanted);
  struct Record {
    void* key;
    void* value;
    Record* next;
  };

  explicit QORVisHashTable(int size = 0, HashFunction hash = QORVisHashIt,
                           CompareFunction compare = QORVisHashCompare);

  // 1 when it is new, 0 when the key is there already and keeps its value, -1 without memory.
  int Insert(void* key, void* value);
  void Remove(void* key);
  void RemoveAll();
  // Room for about so many records, at least for those it has; below 1 for twice as many as now. 0 without
  // memory, which changes nothing.
  int ReAllocate(int size);

  // The stored key that equals this one; both null without one.
  void* Locate(void* key, void*& value) const;
  Record* LocateBucket(void* key) const { return _bucketCount ? *FindLink(key) : nullptr; }
  // The keys of one hash value, one after the other.
  void* KeyLocate(unsigned int hash) const;
  void* NextWithKey(void* key) const;

  // All keys. Next of null is the first one, and comes without its value.
  int Size() const { return _count; }
  void* Get(int index) const { return index >= 0 && index < _count ? Records()[index].key : nullptr; }
  void* Next(void* key, void*& value) const;

  int GetBucketCount() const { return _bucketCount; }
  void PrintStats() const {}

 private:
  static int UpToNiceModulo(int size);

  Record** Heads() const { return reinterpret_cast<Record**>(_block.get()); }
  Record* Records() const { return reinterpret_cast<Record*>(Heads() + _bucketCount); }
  Record* NextEmptyBucket() const { return Records() + _count; }
  Record*& Head(unsigned int hash) const { return Heads()[hash % static_cast<unsigned>(_bucketCount)]; }
  // What points to the key's record, or the end of its chain.
  Record** FindLink(void* key) const;
  void* FindHash(const Record* first, unsigned int hash) const;

  CompareFunction _compare;
  HashFunction _hash;
  std::unique_ptr<std::byte[]> _block;
  int _bucketCount = 0;
  int _count = 0;
};
