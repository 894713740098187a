#pragma once

#include <cstddef>
#include <cstdlib>

// Memory of the scene: reps, primitives and matrices (permanent) and working storage (volatile). Everything
// is malloc and free, so that a block may be given back on any thread and with any size; the size arguments
// only document the caller. All answer null when memory runs out.
class QORVizAllocator {
 public:
  static void* PermanentAllocate(size_t size) noexcept { return std::malloc(size); }
  static void PermanentDeallocate(void* block, size_t = 0) noexcept { std::free(block); }
  static void* VolatileAllocate(size_t size) noexcept { return std::malloc(size); }
  static void VolatileDeallocate(void* block, size_t = 0) noexcept { std::free(block); }
};

// Arrays. An empty permanent array is null.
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
