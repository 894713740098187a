#include "System/QORLargePages.h"

#include <cstdlib>
#include <memory>
#include <sys/mman.h>

void QORPreferLargePages(void* block, size_t size) noexcept {
  if (block && std::align(QORLargePageSize, QORLargePageSize, block, size))
    madvise(block, size / QORLargePageSize * QORLargePageSize, MADV_HUGEPAGE);
}

void* QORAllocateLargeBlock(size_t size) noexcept {
  void* const block = std::malloc(size);
  QORPreferLargePages(block, size);
  return block;
}
