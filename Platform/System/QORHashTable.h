#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "System/QORExport.h"

// Set of pointers with hash and compare functions of the caller; it owns no entry. The two tables below
// differ in how they read the compare function.
class QOR_EXPORT QORHashTableBase {
 public:
  using HashFunction = unsigned int (*)(void* entry);
  using CompareFunction = int (*)(void* stored, void* wanted);

  // 1, or 0 and no change when an equal entry is present or the entry is null.
  int Insert(void* entry);
  // The stored entry that equals `entry`, or null.
  void* Locate(void* entry) const;
  // The first entry of this hash value, or null.
  void* KeyLocate(unsigned int hash) const;
  // Returns the stored entry, which the table forgets, or null.
  void* Remove(void* entry);
  void RemoveAll();

  int Size() const { return static_cast<int>(_entries.size()); }
  // Entries by index from 0, in no fixed order once something was removed; null outside.
  void* Get(int index) const { return index >= 0 && index < Size() ? _entries[index].entry : nullptr; }

 protected:
  QORHashTableBase(HashFunction hash, CompareFunction compare, int size, bool equalIsZero);
  ~QORHashTableBase() = default;

 private:
  // Chains link indices of _entries; -1 ends them.
  struct Entry {
    void* entry;
    uint32_t hash;
    int32_t next;
  };

  bool AreEqual(void* stored, void* wanted) const { return (_compare(stored, wanted) == 0) == _equalIsZero; }
  size_t Bucket(uint32_t hash) const;
  int32_t& LinkTo(int32_t index);
  int32_t Find(void* entry, uint32_t hash) const;
  void Rehash(size_t buckets);

  HashFunction _hash;
  CompareFunction _compare;
  bool _equalIsZero;
  std::vector<int32_t> _buckets;
  std::vector<Entry> _entries;
};

// Entries are equal when the compare function answers 0.
class QOR_EXPORT QORHashTable : public QORHashTableBase {
 public:
  QORHashTable(HashFunction hash, CompareFunction compare, int size)
      : QORHashTableBase(hash, compare, size, true) {}
};

// Entries are equal when the compare function answers non-zero.
class QOR_EXPORT QORSysSimpleHashTable : public QORHashTableBase {
 public:
  QORSysSimpleHashTable(int size, HashFunction key, CompareFunction compare)
      : QORHashTableBase(key, compare, size, false) {}
};
