#pragma once

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "System/QORListGaps.h"

// Array of pointers with one cursor. It owns its array but not what the items point at, and counts no
// references. The cursor is part of the list: two walks with Next must not interleave.
//
// Without memory to grow or to be copied it throws std::bad_alloc, and stays as it is. What has been taken
// out always finds its place again.
//
// Many lists hold one item, which lies in the list itself.
template <class T>
class list {
 public:
  constexpr list() = default;
  list(const list& other) { CopyFrom(other); }
  list(list&& other) noexcept { swap(other); }
  ~list() { std::free(Block()); }
  list& operator=(const list& other) {
    if (this != &other) list(other).swap(*this);
    return *this;
  }
  list& operator=(list&& other) noexcept {
    swap(other);
    return *this;
  }
  void swap(list& other) noexcept {
    CloseGaps();
    other.CloseGaps();
    std::swap(_count, other._count);
    std::swap(_reserve, other._reserve);
    std::swap(_free, other._free);
    std::swap(_cursor, other._cursor);
    std::swap(_items, other._items);
    std::swap(_only, other._only);
    if (_items == &other._only) _items = &_only;
    if (other._items == &_only) other._items = &other._only;
  }

  int Size() const {
    if (const int count = Read(_count)) return count;
    return HasGaps() ? QORListGaps::Count(_gaps, _count, _free) : Read(_count);
  }
  // Starts to fetch the first items from memory.
  void Fetch() const { __builtin_prefetch(_items); }
  // Null outside the list.
  T* operator[](int index) const {
    const auto place = static_cast<uint32_t>(index);
    return place < static_cast<uint32_t>(Read(_count)) || place < static_cast<uint32_t>(Count())
               ? _items[place]
               : nullptr;
  }
  // Index of the last occurrence, or -1.
  int Find(const T* item) const {
    int index = Count() - 1;
    while (index >= 0 && _items[index] != item) --index;
    return index;
  }

  // The same for an item that is in the list once at most: quick near both ends.
  int FindUnique(const T* item) const {
    for (int first = 0, last = Count() - 1; first <= last; ++first, --last) {
      if (_items[last] == item) return last;
      if (_items[first] == item) return first;
    }
    return -1;
  }
  bool HasUnique(const T* item) const {
    bool has = false;
    return HasGaps() && QORListGaps::Look(_gaps, _free, item, has) ? has : FindUnique(item) >= 0;
  }

  // Returns the new item's index.
  int AppendItem(T* item) {
    if (_free <= 0) [[unlikely]] {
      if (HasGaps() && _gaps->Append(item)) return Size() - 1;
      CloseGaps();
      if (_free == 0) MakeRoom();
    }
    _items[_count] = item;
    --_free;
    return _count++;
  }
  int Append(T* item) { return AppendItem(item); }
  // Puts the item before the one at `index`; an index outside the list appends.
  int InsertItem(int index, T* item) {
    CloseGaps();
    AppendItem(item);
    if (index < 0 || index >= _count - 1) return _count - 1;
    std::memmove(_items + index + 1, _items + index, (_count - 1 - index) * sizeof(T*));
    _items[index] = item;
    if (index < _cursor) ++_cursor;
    return index;
  }

  // Removes the last occurrence and returns its former index, or -1. A walk under way neither skips nor
  // repeats.
  int RemoveItem(const T* item) {
    const int index = Find(item);
    RemoveAt(index);
    return index;
  }
  int Remove(const T* item) { return RemoveItem(item); }
  // Of an item that is in the list once at most; answers whether it was. Whoever takes many out, in any
  // order, pays for each, not for all that are left.
  bool RemoveUnique(const T* item) {
    if (HasGaps()) return _gaps->Remove(item);
    const int index = FindUnique(item);
    if (index < 0) return false;
    RemoveAt(index);
    if (!QORListGaps::AreWorthIt(index < _count - index ? index : _count - index, _count)) return true;
    if (QORListGaps* const gaps = QORListGaps::Create(_items, _count, _free)) {
      _gaps = gaps;
      _free = QORListGaps::Open;
      _count = 0;
    }
    return true;
  }
  void RemoveAt(int index) {
    if (index < 0 || index >= Count()) return;
    --_count;
    if (index < _count / 2) {
      std::memmove(_items + 1, _items, index * sizeof(T*));
      ++_items;
      ++_reserve;
    } else {
      std::memmove(_items + index, _items + index + 1, (_count - index) * sizeof(T*));
      ++_free;
    }
    if (index < _cursor) --_cursor;
  }
  void Swap(int first, int second) {
    const int count = Count();
    if (first < 0 || first >= count || second < 0 || second >= count) return;
    std::swap(_items[first], _items[second]);
  }
  // Also releases the array.
  void Empty() {
    std::free(Block());
    _items = nullptr;
    _count = _reserve = _free = 0;
  }

  void ResetCursor() { _cursor = 0; }
  // The item at the cursor, which moves on; null at the end.
  T* Next() {
    const int32_t count = Count();  // first: it may move the cursor
    return _cursor < count ? _items[_cursor++] : nullptr;
  }

  T* const* begin() const {
    CloseGaps();
    return _items;
  }
  T* const* end() const { return _items + Count(); }

 private:
  // Gaps are closed by whoever looks, and others may look at the same time.
  static int32_t Read(const int32_t& field) { return __atomic_load_n(&field, __ATOMIC_ACQUIRE); }
  bool HasGaps() const { return Read(_free) == QORListGaps::Open; }
  void CloseGaps() const {
    if (HasGaps()) [[unlikely]]
      QORListGaps::Close(_gaps, _count, _free, _cursor);
  }
  int32_t Count() const {
    if (const int32_t count = Read(_count)) return count;
    CloseGaps();
    return Read(_count);
  }

  // What is to be freed.
  T** Block() const {
    CloseGaps();
    return _items && _items != &_only ? _items - _reserve : nullptr;
  }

  void MakeRoom() {
    if (!_items) {
      _items = &_only;
      _free = 1;
      return;
    }
    // Room in front serves where there is much of it, or no memory.
    const bool isRoomy = _reserve > 0 && _reserve >= _count;
    const int32_t grown = _count > 0 ? _count : 1;
    T** const block = isRoomy || _count > INT32_MAX / 2
                          ? nullptr
                          : static_cast<T**>(std::realloc(static_cast<void*>(Block()),
                                                          (int64_t{_reserve} + _count + grown) * sizeof(T*)));
    if (block) {
      if (_items == &_only) block[0] = _only;
      _items = block + _reserve;
      _free = grown;
    } else if (_reserve > 0) {
      std::memmove(Block(), _items, _count * sizeof(T*));
      _items = Block();
      _free = std::exchange(_reserve, 0);
    } else {
      throw std::bad_alloc();
    }
  }

  void CopyFrom(const list& other) {
    other.CloseGaps();
    const int32_t count = other._count;
    const int64_t entries = int64_t{other._reserve} + count + other._free;
    T** block = entries > 1 ? static_cast<T**>(std::malloc(entries * sizeof(T*))) : &_only;
    if (!block) throw std::bad_alloc();
    _cursor = other._cursor;
    if (entries == 0) return;
    _count = count;
    _reserve = other._reserve;
    _free = other._free;
    _items = block + _reserve;
    if (_count) std::memcpy(_items, other._items, _count * sizeof(T*));
  }

  // Some change when gaps are closed.
  mutable int32_t _count = 0;
  int32_t _reserve = 0;  // entries kept free in front of the items
  mutable int32_t _free = 0;
  mutable int32_t _cursor = 0;
  T** _items = nullptr;
  union {
    T* _only = nullptr;
    QORListGaps* _gaps;  // while there are some
  };
};

template <class T>
using QORVizPtrList = list<T>;
