#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>

// A few pointers, which it doesn't own, in an array that grows by one and never shrinks.
template <class T>
class QORVizTinyPtrList {
 public:
  unsigned Size() const { return _count; }
  unsigned GetCapacity() const { return _capacity; }
  T** begin() const { return _slots.get(); }
  T** end() const { return begin() + _count; }

  void Reserve(unsigned capacity) {
    if (capacity <= _capacity) return;
    auto grown = std::make_unique<T*[]>(capacity);
    std::copy(begin(), end(), grown.get());
    _slots = std::move(grown);
    _capacity = capacity;
  }
  void Append(T* item) {
    Reserve(_count + 1);
    _slots[_count++] = item;
  }
  // The last one takes its place.
  void Remove(T* item) {
    if (T** const found = std::find(begin(), end(), item); found != end()) *found = _slots[--_count];
  }
  void Clear() { _count = 0; }

 private:
  std::unique_ptr<T*[]> _slots;
  uint32_t _count = 0, _capacity = 0;
};
