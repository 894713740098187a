#pragma once

#include <vector>

#include "base/QORVizAllocator.h"

template <class T>
struct QORPermanentMemory {
  using value_type = T;

  QORPermanentMemory() = default;
  template <class Other>
  QORPermanentMemory(const QORPermanentMemory<Other>&) {}

  T* allocate(size_t count) { return static_cast<T*>(QORVizAllocator::PermanentNew(count * sizeof(T))); }
  void deallocate(T* block, size_t) { QORVizAllocator::PermanentDeallocate(block); }
  bool operator==(const QORPermanentMemory&) const = default;
};

// For the few elements that each rep of a large scene keeps.
template <class T>
using QORPermanentVector = std::vector<T, QORPermanentMemory<T>>;
