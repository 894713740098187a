#pragma once

#include <cstddef>
#include <new>
#include <vector>

#include "System/QORSysTypes.h"

// Filling new memory takes many times longer than copying into memory that was used before: the system hands
// it out page by page. With large pages it does so 512 times less often.
constexpr size_t QORLargePageSize = size_t{1} << 21;

// Straight from the system, where large pages fit. Null when memory is short.
QOR_EXPORT void* QORMapLargePages(size_t size) noexcept;
QOR_EXPORT void QORUnmapLargePages(void* pages, size_t size) noexcept;

// Asks for large pages in all of the block that they fit into. It counts for what has not been touched yet.
QOR_EXPORT void QORPreferLargePages(void* block, size_t size) noexcept;

// To be freed; for a block that will be filled from its start. Null when memory is short.
QOR_EXPORT void* QORAllocateLargeBlock(size_t size) noexcept;

// Keeps long arrays out of the heap, where they would stay behind as gaps.
template <class T>
struct QORLargePageAllocator {
  using value_type = T;

  T* allocate(size_t count) {
    const size_t size = count * sizeof(T);
    if (size < QORLargePageSize) return static_cast<T*>(::operator new(size));
    void* const pages = QORMapLargePages(size);
    if (!pages) throw std::bad_alloc();
    QORPreferLargePages(pages, size);
    return static_cast<T*>(pages);
  }
  void deallocate(T* block, size_t count) {
    const size_t size = count * sizeof(T);
    size < QORLargePageSize ? ::operator delete(block) : QORUnmapLargePages(block, size);
  }
  bool operator==(const QORLargePageAllocator&) const = default;
};
// For millions of elements.
template <class T>
using QORLargeVector = std::vector<T, QORLargePageAllocator<T>>;
