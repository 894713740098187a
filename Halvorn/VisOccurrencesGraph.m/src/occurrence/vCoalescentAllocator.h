#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "System/QORExport.h"

namespace AllocInjection {

// Hands out runs of numbers, the lowest that fit first, for callers to use as indices into their tables.
class QOR_EXPORT vCoalescentAllocator {
 public:
  static constexpr uint32_t InvalidId = 0xFFFFFFFF;
  // From this id on, ids go down by the shift.
  struct Remap {
    uint32_t first, shift;
  };

  explicit vCoalescentAllocator(uint64_t size = 0x40000000);

  // InvalidId when no free run is long enough.
  uint32_t Alloc(uint32_t count);
  // Only what was taken may come back.
  void Free(uint32_t start, uint32_t count);
  void DropAll();
  // Closes the holes: the ids in use become 0 to GetNumAllocs() - 1.
  void Collapse(std::vector<Remap>& remaps);

  // InvalidId when none is in use.
  uint32_t GetMaxId() const;
  uint64_t GetSize() const { return _size; }
  uint64_t GetNumAllocs() const { return _count; }
  uint32_t GetNumFreeBlocks() const { return static_cast<uint32_t>(_free.size()); }
  void GetFreeBlock(uint32_t index, uint32_t& start, uint32_t& end) const;
  // 1 when there is a hole below the highest id, else 0.
  float GetFragmentation() const { return _count != 0 && _count != GetMaxId() + uint64_t{1}; }
  // 3 the object, 0 what it owns, other modes both.
  uint64_t GetSizeInBytes(int mode) const;

 private:
  struct Block {
    uint32_t start, end;
  };
  // Rising, and never touching. Ids are taken at the front and mostly come back at the end.
  std::deque<Block> _free;
  uint64_t _size;
  uint64_t _count = 0;
};

}  // namespace AllocInjection
