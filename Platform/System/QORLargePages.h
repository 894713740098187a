#pragma once

#include <cstddef>
#include <cstdlib>
#include <new>
#include <vector>

#include "System/QORSysTypes.h"

// Filling new memory takes many times longer than copying into memory that was used before: the system hands
// it out page by page. With large pages it does so 512 times less often.
constexpr size_t QORLargePageSize = size_t{1} << 21;

// Asks for large pages in all of the block that they fit into. It counts for what has not been touched yet.
QOR_EXPORT void QORPreferLargePages(void* block, size_t size) noexcept;

// To be freed; for a block that will be filled from its start. Null when memory is short.
QOR_EXPORT void* QORAllocateLargeBlock(size_t size) noexcept;

template <class T>
struct QORLargePageAllocator {
  using value_type = T;

  T* allocate(size_t count) {
    void* const block = QORAllocateLargeBlock(count * sizeof(T));
    return block ? static_cast<T*>(block) : throw std::bad_alloc();
  }
  void deallocate(T* block, size_t) { std::free(block); }
  bool operator==(const QORLargePageAllocator&) const = default;
};
// For millions of elements.
template <class T>
using QORLargeVector = std::vector<T, QORLargePageAllocator<T>>;
