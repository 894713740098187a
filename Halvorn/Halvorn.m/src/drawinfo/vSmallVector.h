/*
 * Keeps up to Inline values in the object itself and moves them all to the heap when one more
 * comes, so data() is one contiguous run either way.
 */
#pragma once

#include <array>
#include <cstdint>
#include <vector>

// A sequence of plain values whose first few need no allocation.
template <class T, uint32_t Inline>
class vSmallVector {
 public:
  uint32_t size() const { return _heap.empty() ? _inlineSize : static_cast<uint32_t>(_heap.size()); }
  bool empty() const { return size() == 0; }
  T* data() { return _heap.empty() ? _inline.data() : _heap.data(); }
  const T* data() const { return _heap.empty() ? _inline.data() : _heap.data(); }
  T* begin() { return data(); }
  T* end() { return data() + size(); }
  const T* begin() const { return data(); }
  const T* end() const { return data() + size(); }
  T& operator[](uint32_t i) { return data()[i]; }
  const T& operator[](uint32_t i) const { return data()[i]; }

  void push_back(T value) {
    // The inline count stays full after the move, so later values go straight to the heap. With
    // Inline = 4, the fifth value copies four and makes the heap five long; pointers taken before
    // are stale.
    if (_inlineSize < Inline) {
      _inline[_inlineSize++] = value;
      return;
    }
    if (_heap.empty()) _heap.assign(_inline.begin(), _inline.end());
    _heap.push_back(value);
  }
  void clear() {
    _heap.clear();
    _inlineSize = 0;
  }

 private:
  std::array<T, Inline> _inline {};
  uint32_t _inlineSize = 0;
  std::vector<T> _heap;  // all of them, once there are more
};
