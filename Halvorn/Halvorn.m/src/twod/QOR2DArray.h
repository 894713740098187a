#pragma once

#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "Math/QORMathPoint.h"
#include "System/QORMemoryGuard.h"

class QORStreamer;

// An array that a 2D primitive has copied, or that it only borrows from its creator. Copies are its own.
template <class T>
class QOR2DArray {
 public:
  QOR2DArray() = default;
  QOR2DArray(const T* items, int count, bool copy = true)
      : _items(items), _count(items && count > 0 ? count : 0) {
    if (copy && _count != 0) *this = QOR2DArray(_count, items);
  }
  QOR2DArray(const QOR2DArray& other) : QOR2DArray(other._items, other._count) {}
  QOR2DArray(QOR2DArray&& other) noexcept { Swap(other); }
  QOR2DArray& operator=(QOR2DArray other) noexcept {
    Swap(other);
    return *this;
  }
  ~QOR2DArray() {
    if (_owned) std::free(const_cast<T*>(_items));
  }

  const T* Get() const { return _items; }
  int Size() const { return _count; }
  const T* begin() const { return _items; }
  const T* end() const { return _items + _count; }

  // The count, then the items.
  void Stream(QORStreamer& streamer) const;
  void UnStream(QORStreamer& streamer);

 private:
  // Its own array, empty when memory is short.
  QOR2DArray(int count, const T* source) {
    T* const items = static_cast<T*>(std::malloc(static_cast<size_t>(count) * sizeof(T)));
    if (!items) QORMemoryGuard::NoMemory();
    if (!items) return;
    if (source) std::memcpy(static_cast<void*>(items), source, static_cast<size_t>(count) * sizeof(T));
    _items = items;
    _count = count;
    _owned = true;
  }
  void Swap(QOR2DArray& other) {
    std::swap(_items, other._items);
    std::swap(_count, other._count);
    std::swap(_owned, other._owned);
  }

  const T* _items = nullptr;
  int _count = 0;
  bool _owned = false;
};

// Points as callers have them, two floats each.
class QOR2DPoints : public QOR2DArray<QORMathPoint2Df> {
 public:
  QOR2DPoints() = default;
  QOR2DPoints(const float* points, int count, bool copy = true)
      : QOR2DArray(reinterpret_cast<const QORMathPoint2Df*>(points), count, copy) {}

  const float* GetFloats() const { return reinterpret_cast<const float*>(Get()); }
};

// The sum of counts, or 0 when one is negative or the sum too large.
int QOR2DSumUp(const int* counts, int count);

extern template class QOR2DArray<QORMathPoint2Df>;
extern template class QOR2DArray<float>;
extern template class QOR2DArray<int>;
extern template class QOR2DArray<unsigned char>;
