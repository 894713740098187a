/*
 * Hands out blocks from growing chunks and keeps one list of freed blocks per pool. A freed block
 * holds the address of the next one in its own first bytes, so Allocate takes the head of the list
 * and turns to the chunks only when the list is empty.
 */
#include "occurrence/VisSGObserverAllocationTable.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <utility>

#include "System/QORLargePages.h"
#include "base/QORVisBaseEnv.h"

using Table = VisSGObserverAllocationTable;

void* Table::ChunkPool::Allocate(size_t size) {
  if (static_cast<size_t>(_end - _unused) < size) AllocateChunk(size);
  return std::exchange(_unused, _unused + size);
}

// As large as all former ones together, from small pages up to a large one.
void Table::ChunkPool::AllocateChunk(size_t size) {
  constexpr size_t SmallestChunk = size_t{1} << 15;
  // Small requests get chunks of 32, 32, 64 and 128 KiB and so on; a request above that gets a
  // chunk of its own size.
  size = std::max(size, std::clamp(_size, SmallestChunk, QORLargePageSize));
  void* const chunk = QORAllocateLargeBlock(size);
  if (!chunk) throw std::bad_alloc();
  _unused = static_cast<std::byte*>(_chunks.emplace_back(chunk));
  _end = _unused + size;
  _size += size;
}

void Table::ChunkPool::ReleaseAll() {
  for (void* const chunk : std::exchange(_chunks, {})) std::free(chunk);
  _unused = _end = nullptr;
  _size = 0;
}

Table::VisSGObserverAllocationTable() : _usesPools(QORVisBaseEnv::UseVisPoolAllocator()) {}

void* Table::Allocate(PoolId pool, size_t size) {
  if (!_usesPools) return ::operator new(size);
  // The list knows no sizes, so the blocks of one pool must all be equally large.
  void*& block = _freeBlocks[pool];
  return block ? std::exchange(block, *static_cast<void**>(block)) : _memory.Allocate(size);
}

void Table::Free(PoolId pool, void* block) {
  if (!_usesPools) return ::operator delete(block);
  *static_cast<void**>(block) = std::exchange(_freeBlocks[pool], block);
}
