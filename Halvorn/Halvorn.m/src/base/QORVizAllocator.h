#pragma once

#include <cstddef>
#include <cstdlib>

#include "System/QORSysTypes.h"

struct QORSysPool;

// Memory of the scene: reps, primitives and matrices (permanent) and working storage (volatile). A block may
// be given back on any thread and with any size; the size arguments only document the caller. All answer null
// when memory runs out.
//
// Small permanent blocks come from a pool on large pages, which threads fill without waiting for each other
// or for the system; SG_UseTBB_Alloc=0 leaves them to malloc, like all others.
class QOR_EXPORT QORVizAllocator {
 public:
  static void* PermanentAllocate(size_t size) noexcept;
  // The same for an operator new, which has to throw.
  static void* PermanentNew(size_t size);
  // These take blocks from malloc as well. A block that can't grow stays as it is.
  static void* PermanentReallocate(size_t oldSize, size_t newSize, void* block) noexcept;
  static void PermanentDeallocate(void* block, size_t = 0) noexcept;
  static void* VolatileAllocate(size_t size) noexcept { return std::malloc(size); }
  static void VolatileDeallocate(void* block, size_t = 0) noexcept { std::free(block); }

  // Handles for those who allocate with QORSpecializedNew. They have no say in where a block comes from.
  static QORSysPool* GetPermanentPool();
  static QORSysPool* GetVolatilePool();
};

// While one exists, the permanent blocks of its thread that are too large for the pool are laid one behind
// the other on large pages. That suits the arrays of a large model, which come and go together: a page is
// given back with its last block, and its gaps are not filled before.
class QOR_EXPORT QORVizBulkAllocation {
 public:
  QORVizBulkAllocation();
  QORVizBulkAllocation(const QORVizBulkAllocation&) = delete;
  QORVizBulkAllocation& operator=(const QORVizBulkAllocation&) = delete;
  ~QORVizBulkAllocation();

 private:
  friend class QORVizAllocator;
  struct Page;

  void* Allocate(size_t size);

  QORVizBulkAllocation* const _outer;
  Page* _page = nullptr;
  size_t _used = 0;
};

// Arrays. An empty permanent array is null. They come from malloc: whoever takes one over frees it alike,
// whatever its flag for the array pool says.
class QORVizArrayPool {
 public:
  static void* AllocateArray(size_t size) noexcept { return size ? std::malloc(size) : nullptr; }
  static void FreeArray(size_t, void* array) noexcept { std::free(array); }
  static void* AllocateVolatileArray(size_t size) noexcept { return std::malloc(size); }
  static void FreeVolatileArray(size_t, void* array) noexcept { std::free(array); }
  static void* ReallocateVolatileArray(size_t, size_t newSize, void* array) noexcept {
    return std::realloc(array, newSize);
  }
};

// Small records that come and go, such as iteration states: the thread's free lists inside malloc serve them.
class QORVizObjectPool {
 public:
  static void* AllocateObject(size_t size) noexcept { return std::malloc(size); }
  static void ReleaseObject(void* object, size_t) noexcept { std::free(object); }
};
