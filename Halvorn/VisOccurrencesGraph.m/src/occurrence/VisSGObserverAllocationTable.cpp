#include "occurrence/VisSGObserverAllocationTable.h"

#include <utility>

#include "base/QORVisBaseEnv.h"

using Table = VisSGObserverAllocationTable;

void* Table::ChunkPool::Allocate(size_t size, size_t blocksPerChunk) {
  if (_freeBlocks) return std::exchange(_freeBlocks, *static_cast<void**>(_freeBlocks));
  if (_unused == _end) AllocateChunk(size * blocksPerChunk);
  return std::exchange(_unused, _unused + size);
}

void Table::ChunkPool::AllocateChunk(size_t bytes) {
  _unused = static_cast<std::byte*>(_chunks.emplace_back(::operator new(bytes)));
  _end = _unused + bytes;
}

void Table::ChunkPool::Free(void* block) {
  *static_cast<void**>(block) = std::exchange(_freeBlocks, block);
}

void Table::ChunkPool::ReleaseAll() {
  for (void* const chunk : std::exchange(_chunks, {})) ::operator delete(chunk);
  _freeBlocks = _unused = _end = nullptr;
}

Table::VisSGObserverAllocationTable() : _usesPools(QORVisBaseEnv::UseVisPoolAllocator()) {}

void* Table::Allocate(PoolId pool, size_t size) {
  if (!_usesPools) return ::operator new(size);
  return _pools[pool].Allocate(size, pool == Bags || pool == Leaves ? 1024
                                     : pool == ExtendedBags         ? 256
                                                                    : 128);
}

void Table::Free(PoolId pool, void* block) {
  _usesPools ? _pools[pool].Free(block) : ::operator delete(block);
}
