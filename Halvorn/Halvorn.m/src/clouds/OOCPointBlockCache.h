#pragma once

#include <cstdint>
#include <list>
#include <unordered_map>
#include <vector>

#include "System/QORHolder.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DRep.h"

// Points relative to the origin that their cloud had when they were built. It may have moved since.
struct OOCPlacedPoints {
  QORHolder<QOR3DRep> rep;
  QOR4x4Matrix origin;
};

// The reps of blocks that were drawn, within a budget of points. The one that was used the longest ago goes
// first, but never one of this frame. Reps that a frame may still use are released when the next begins.
class OOCPointBlockCache {
 public:
  explicit OOCPointBlockCache(uint64_t capacity) : _capacity(capacity) {}

  void SetCapacity(uint64_t capacity) { _capacity = capacity; }
  void BeginFrame();

  // Notes that the frame uses the block. False when it isn't there.
  bool Touch(uint64_t block);
  // Also makes it the last to go. Null when it isn't there; a block may have no rep.
  OOCPlacedPoints* Get(uint64_t block);
  // False when there is no room. A block that is there keeps its rep.
  bool Insert(uint64_t block, OOCPlacedPoints&& points, uint32_t pointCount);
  void Remove(uint64_t block);
  bool HasRoom(uint32_t pointCount) const;
  void ForEach(auto visit) {
    for (auto& [block, entry] : _entries) visit(entry.points);
  }

 private:
  struct Entry {
    OOCPlacedPoints points;
    uint32_t pointCount = 0;
    uint64_t frame = 0;
    std::list<uint64_t>::iterator place;
  };

  bool Evict(uint32_t needed);

  uint64_t _capacity, _used = 0, _frame = 0;
  std::unordered_map<uint64_t, Entry> _entries;
  std::list<uint64_t> _order;  // the last used first
  std::vector<QORHolder<QOR3DRep>> _released;
};
