/*
 * Tracks the free ids as sorted runs, each from start up to but without end; ids in use are simply
 * those in no run. Alloc cuts from the front of a run, and Free joins what comes back with its
 * neighbours, so that runs never touch.
 */
#include "occurrence/vCoalescentAllocator.h"

#include <algorithm>

namespace AllocInjection {

// The cap keeps the highest id at 0xFFFFFFFE, below InvalidId.
vCoalescentAllocator::vCoalescentAllocator(uint64_t size) : _size(std::min<uint64_t>(size, InvalidId)) {
  DropAll();
}

uint32_t vCoalescentAllocator::Alloc(uint32_t count) {
  const auto block = std::ranges::find_if(_free, [=](Block free) { return free.end - free.start >= count; });
  if (block == _free.end()) return InvalidId;
  const uint32_t first = block->start;
  block->start += count;
  if (block->start == block->end) _free.erase(block);
  _count += count;
  return first;
}

void vCoalescentAllocator::Free(uint32_t start, uint32_t count) {
  if (count == 0) return;
  const uint32_t end = start + count;
  // With 0 to 4 and 6 to 9 free, Free(4, 2) finds both neighbours and leaves one run from 0 to 9.
  const auto next = std::ranges::lower_bound(_free, start, {}, &Block::start);
  const bool joinsNext = next != _free.end() && next->start == end;
  if (next != _free.begin() && next[-1].end == start) {
    next[-1].end = joinsNext ? next->end : end;
    if (joinsNext) _free.erase(next);
  } else if (joinsNext) {
    next->start = start;
  } else if (next == _free.end() || next->start != start) {
    _free.insert(next, {start, end});
  }
  _count -= count;
}

void vCoalescentAllocator::DropAll() {
  _count = 0;
  _free.assign(_size != 0, {0, static_cast<uint32_t>(_size)});
}

void vCoalescentAllocator::Collapse(std::vector<Remap>& remaps) {
  remaps.clear();
  if (_free.empty()) return;
  uint32_t shift = 0;
  for (const Block block : _free) {
    // Of 100 ids with 2 to 4, 7 to 8 and 10 to 100 free, the remaps are {4, 2} and {8, 3}: id 9
    // becomes 6. The last run has no ids above it to move.
    if (block.end != _size) remaps.push_back({block.end, shift += block.end - block.start});
  }
  _free.assign(1, {static_cast<uint32_t>(_count), static_cast<uint32_t>(_size)});
}

uint32_t vCoalescentAllocator::GetMaxId() const {
  if (_count == 0) return InvalidId;
  return (_free.empty() || _free.back().end != _size ? static_cast<uint32_t>(_size) : _free.back().start) - 1;
}

void vCoalescentAllocator::GetFreeBlock(uint32_t index, uint32_t& start, uint32_t& end) const {
  const Block block = index < _free.size() ? _free[index] : Block{};
  start = block.start, end = block.end;
}

uint64_t vCoalescentAllocator::GetSizeInBytes(int mode) const {
  return (mode == 0 ? 0 : sizeof *this) + (mode == 3 ? 0 : _free.size() * sizeof(Block));
}

}  // namespace AllocInjection
