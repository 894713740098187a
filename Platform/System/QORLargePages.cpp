/*
 * Hands out memory that starts on a 2 MiB boundary, mapped directly or taken from the C heap, so
 * that the system can back it with large pages.
 */
#include "System/QORLargePages.h"

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <sys/mman.h>

namespace {

size_t RoundUp(size_t size) {
  return (size + QORLargePageSize - 1) / QORLargePageSize * QORLargePageSize;
}

}  // namespace

void* QORMapLargePages(size_t size) noexcept {
  size = RoundUp(size);
  // One large page more than needed guarantees an aligned start somewhere inside.
  char* const mapped = static_cast<char*>(
      mmap(nullptr, size + QORLargePageSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  if (mapped == MAP_FAILED) return nullptr;
  // The end of the mapping is kept: the next one comes below it, and the two become one.
  const size_t before = QORLargePageSize - reinterpret_cast<uintptr_t>(mapped) % QORLargePageSize;
  // A mapping 0x1000 past a boundary skips 0x1FF000 bytes; one on a boundary skips a whole
  // 0x200000, and then nothing is left to cut off behind.
  char* const region = mapped + before;
  munmap(mapped, before);
  if (before != QORLargePageSize) munmap(region + size, QORLargePageSize - before);
  return region;
}

void QORUnmapLargePages(void* pages, size_t size) noexcept {
  munmap(pages, RoundUp(size));
}

void QORPreferLargePages(void* block, size_t size) noexcept {
  if (block && std::align(QORLargePageSize, QORLargePageSize, block, size))
    madvise(block, size / QORLargePageSize * QORLargePageSize, MADV_HUGEPAGE);
}

void* QORAllocateLargeBlock(size_t size) noexcept {
  if (size < QORLargePageSize || size > SIZE_MAX - QORLargePageSize) return std::malloc(size);
  // Can't wrap: sizes too near SIZE_MAX went to malloc above.
  size = RoundUp(size);
  void* const block = std::aligned_alloc(QORLargePageSize, size);
  QORPreferLargePages(block, size);
  return block;
}
