#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "System/QORExport.h"

// A named group of memory blocks. All blocks come from the process's one allocator: they may be released
// without naming their pool, by any thread, and at any time until the process ends.
struct QORSysPool;

// Null when memory is short. Pools live as long as the process.
QOR_EXPORT QORSysPool* QORSysCreatePool(uint32_t flags, size_t sizeHint, const char* name);

// Null when memory is short.
inline void* QORSpecializedNew(size_t size, QORSysPool*, void* = nullptr, int = 0, uint32_t = 0x400000) {
  return std::malloc(size);
}
inline void QORSpecializedDelete(void* block, QORSysPool* = nullptr, uint32_t = 0x400000) {
  std::free(block);
}

// Null when memory is short: the block then stays as it was.
inline void* QORUnsecuredMemRealloc(void* block, size_t size) {
  return std::realloc(block, size ? size : 1);
}
