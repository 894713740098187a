#include "System/QORLargePages.h"

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <sys/mman.h>

void QORPreferLargePages(void* block, size_t size) noexcept {
  if (block && std::align(QORLargePageSize, QORLargePageSize, block, size))
    madvise(block, size / QORLargePageSize * QORLargePageSize, MADV_HUGEPAGE);
}

void* QORAllocateLargeBlock(size_t size) noexcept {
  if (size < QORLargePageSize || size > SIZE_MAX - QORLargePageSize) return std::malloc(size);
  size = (size + QORLargePageSize - 1) / QORLargePageSize * QORLargePageSize;
  void* const block = std::aligned_alloc(QORLargePageSize, size);
  QORPreferLargePages(block, size);
  return block;
}
