#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "System/QORExport.h"

// The memory of an observer's nodes and features, which goes back only when the table ends. Each class uses
// the blocks again that it has freed. Without QORVisBaseEnv::UseVisPoolAllocator every block comes from the
// heap.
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

  // Blocks that go back together. They lie one behind the other: what is made together is read together.
  class QOR_EXPORT ChunkPool {
   public:
    ChunkPool() = default;
    ChunkPool(const ChunkPool&) = delete;
    ChunkPool& operator=(const ChunkPool&) = delete;
    ~ChunkPool() { ReleaseAll(); }

    // For objects that need no more than the alignment of a pointer, in whose steps all sizes go.
    void* Allocate(size_t size);
    void ReleaseAll();

   private:
    void AllocateChunk(size_t size);

    std::byte* _unused = nullptr;  // the rest of the last chunk
    std::byte* _end = nullptr;
    std::vector<void*> _chunks;
    size_t _size = 0;
  };

  VisSGObserverAllocationTable();
  void* Allocate(PoolId pool, size_t size);
  void Free(PoolId pool, void* block);

 private:
  ChunkPool _memory;
  void* _freeBlocks[PoolCount] = {};  // each starts with the address of the next
  const bool _usesPools;
};
