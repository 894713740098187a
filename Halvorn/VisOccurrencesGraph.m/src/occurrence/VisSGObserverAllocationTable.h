#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "System/QORExport.h"

// The memory of an observer's nodes and features: a pool for each class, whose chunks go back only when the
// table ends. Without QORVisBaseEnv::UseVisPoolAllocator every block comes from the heap.
class QOR_EXPORT VisSGObserverAllocationTable {
 public:
  enum PoolId {
    Bags,
    ExtendedBags,
    Leaves,
    AnnotationFilters,
    AnnotationValues,
    Attributes,
    UnscalableMatrices,
    Matrices,
    Filters,
    Geometries,
    Materials,
    RenderProperties,
    TextureMatrices,
    LayerPriorities,
    Boxes,
    PoolCount
  };

  // All its blocks have one size.
  class QOR_EXPORT ChunkPool {
   public:
    ChunkPool() = default;
    ChunkPool(const ChunkPool&) = delete;
    ChunkPool& operator=(const ChunkPool&) = delete;
    ~ChunkPool() { ReleaseAll(); }

    void* Allocate(size_t size, size_t blocksPerChunk);
    void Free(void* block);
    void ReleaseAll();

   private:
    void AllocateChunk(size_t bytes);

    void* _freeBlocks = nullptr;   // each starts with the address of the next
    std::byte* _unused = nullptr;  // the rest of the last chunk
    std::byte* _end = nullptr;
    std::vector<void*> _chunks;
  };

  VisSGObserverAllocationTable();
  void* Allocate(PoolId pool, size_t size);
  void Free(PoolId pool, void* block);

 private:
  ChunkPool _pools[PoolCount];
  const bool _usesPools;
};
