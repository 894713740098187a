#pragma once

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <utility>

// Array of pointers with one cursor. It owns its array but not what the items point at, and counts no
// references. The cursor is part of the list: two walks with Next must not interleave.
template <class T>
class list {
 public:
  constexpr list() = default;
  list(const list& other) { CopyFrom(other); }
  list(list&& other) noexcept { swap(other); }
  ~list() { std::free(Block()); }
  list& operator=(const list& other) {
    if (this != &other) {
      Empty();
      CopyFrom(other);
    }
    return *this;
  }
  list& operator=(list&& other) noexcept {
    swap(other);
    return *this;
  }
  void swap(list& other) noexcept {
    std::swap(_count, other._count);
    std::swap(_reserve, other._reserve);
    std::swap(_free, other._free);
    std::swap(_cursor, other._cursor);
    std::swap(_items, other._items);
  }

  int Size() const { return _count; }
  // Starts to fetch the first items from memory.
  void Fetch() const { __builtin_prefetch(_items); }
  // Null outside the list.
  T* operator[](int index) const {
    return static_cast<uint32_t>(index) < static_cast<uint32_t>(_count) ? _items[index] : nullptr;
  }
  // Index of the last occurrence, or -1.
  int Find(const T* item) const {
    int index = _count - 1;
    while (index >= 0 && _items[index] != item) --index;
    return index;
  }

  // The same for an item that is in the list once at most: quick near both ends.
  int FindUnique(const T* item) const {
    for (int first = 0, last = _count - 1; first <= last; ++first, --last) {
      if (_items[last] == item) return last;
      if (_items[first] == item) return first;
    }
    return -1;
  }

  // Returns the new item's index; -1 and no change when memory is short.
  int AppendItem(T* item) {
    if (_free == 0 && !Grow()) return -1;
    _items[_count] = item;
    --_free;
    return _count++;
  }
  int Append(T* item) { return AppendItem(item); }
  // Puts the item before the one at `index`; an index outside the list appends.
  int InsertItem(int index, T* item) {
    if (AppendItem(item) < 0) return -1;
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
  void RemoveAt(int index) {
    if (index < 0 || index >= _count) return;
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
    if (first < 0 || first >= _count || second < 0 || second >= _count) return;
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
  T* Next() { return _cursor < _count ? _items[_cursor++] : nullptr; }

  T* const* begin() const { return _items; }
  T* const* end() const { return _items + _count; }

 private:
  T** Block() const { return _items ? _items - _reserve : nullptr; }

  bool Grow() {
    if (_reserve > 0 && _reserve >= _count) {
      std::memmove(Block(), _items, _count * sizeof(T*));
      _items = Block();
      _free = std::exchange(_reserve, 0);
      return true;
    }
    const int32_t grown = _count > 0 ? _count : 1;
    if (_count > INT32_MAX / 2) return false;
    T** block = static_cast<T**>(
        std::realloc(static_cast<void*>(Block()), (int64_t{_reserve} + _count + grown) * sizeof(T*)));
    if (!block) return false;
    _items = block + _reserve;
    _free = grown;
    return true;
  }

  void CopyFrom(const list& other) {
    const int64_t entries = int64_t{other._reserve} + other._count + other._free;
    T** block = entries ? static_cast<T**>(std::malloc(entries * sizeof(T*))) : nullptr;
    if (entries && !block) return;
    _count = other._count;
    _reserve = other._reserve;
    _free = other._free;
    _cursor = other._cursor;
    if (!block) return;
    _items = block + _reserve;
    if (_count) std::memcpy(_items, other._items, _count * sizeof(T*));
  }

  int32_t _count = 0;
  int32_t _reserve = 0;  // entries kept free in front of the items
  int32_t _free = 0;
  int32_t _cursor = 0;
  T** _items = nullptr;
};

template <class T>
using QORVizPtrList = list<T>;
