#pragma once

#include <map>
#include <mutex>
#include <span>
#include <tuple>

#include "drawinfo/vDrawInformation.h"
#include "strategies/vAttributePools.h"

class QORRepWeakRef;

// The plain records that a drawable and its strategies share while they build the draw information of one
// rep.

// Counts indices. In a stream the lists come first, then the strips, with a restart between each two.
struct PrimitivesInfo {
  uint32_t JoinedStripIndexCount() const { return stripCount == 0 ? 0 : stripIndexCount + stripCount - 1; }
  uint32_t TotalIndexCount() const { return listIndexCount + JoinedStripIndexCount(); }
  PrimitivesInfo& operator+=(const PrimitivesInfo& other) {
    listIndexCount += other.listIndexCount;
    stripCount += other.stripCount;
    stripIndexCount += other.stripIndexCount;
    return *this;
  }

  uint32_t listIndexCount = 0;
  uint32_t stripCount = 0;
  uint32_t stripIndexCount = 0;
};

// Of the elements of one look: first how many indices they have, later where those begin.
struct IdxOffsets {
  // Both are for lines and lists. The first counts the range, the second puts it here and moves on.
  void Count(const vIndexBufferRange& range) {
    if (range.primitive == vTopology_LineStrips)
      strip += range.count + (strip != 0);
    else
      list += range.count;
  }
  void Place(vIndexBufferRange& range) {
    const bool isStrip = range.primitive == vTopology_LineStrips;
    uint32_t& cursor = isStrip ? strip : list;
    range.first = cursor;
    cursor += range.count + isStrip;
  }

  uint32_t list = 0;
  uint32_t strip = 0;
};

// Keys that group elements by their look. The ordinal is no part of a key's identity: it numbers the groups
// by their first use, in which order they are laid out and drawn.
struct UniqueGASMapKey {
  static uint64_t GetOrder(uint32_t firstWord, uint32_t secondWord) {
    return uint64_t{secondWord} << 32 | firstWord;
  }
  uint64_t GetOrder() const { return GetOrder(gas.GetFirstWord(), gas.GetSecondWord()); }
  bool operator<(const UniqueGASMapKey& other) const { return GetOrder() < other.GetOrder(); }

  QORGraphicAttributeSet gas;
  uint32_t ordinal = 0;
};

struct UniqueMatMapKey {
  auto GetOrder() const {
    return std::tuple(reinterpret_cast<uintptr_t>(material), reinterpret_cast<uintptr_t>(decals),
                      gas.GetType(), UniqueGASMapKey::GetOrder(gas.GetFirstWord(), gas.GetSecondWord()));
  }
  bool operator<(const UniqueMatMapKey& other) const { return GetOrder() < other.GetOrder(); }

  QORGraphicAttributeSet gas;
  VisMaterialApplication* material = nullptr;
  // Null without any. No two faces share theirs.
  const std::vector<QORHandler<VisMaterialApplication>>* decals = nullptr;
  uint32_t ordinal = 0;
};

struct UniquePtMapKey {
  auto GetOrder() const {
    return std::tuple(symbol, size, static_cast<int32_t>(gas.GetFirstWord()),
                      static_cast<int32_t>(gas.GetSecondWord()));
  }
  bool operator<(const UniquePtMapKey& other) const { return GetOrder() < other.GetOrder(); }

  QORGraphicAttributeSet gas;
  int32_t symbol = 0;
  float size = 0;
  uint32_t ordinal = 0;
};

using UniqueGASMap = std::map<UniqueGASMapKey, IdxOffsets>;
using UniqueMatMap = std::map<UniqueMatMapKey, IdxOffsets>;
using UniquePtMap = std::map<UniquePtMapKey, uint32_t>;  // the number of points

// What the group of that look counts; a new look gets the next ordinal.
template <class Key, class Counts>
Counts& EnterGroup(std::map<Key, Counts>& groups, Key key) {
  key.ordinal = static_cast<uint32_t>(groups.size());
  return groups[key];
}

// 0 for a look that has no group.
template <class Key, class Counts>
uint32_t GetOrdinal(const std::map<Key, Counts>& groups, const Key& key) {
  const auto found = groups.find(key);
  return found != groups.end() ? found->first.ordinal : 0;
}

template <class Key, class Counts>
std::vector<std::pair<Key, Counts>> SortByOrdinal(const std::map<Key, Counts>& groups) {
  std::vector<std::pair<Key, Counts>> sorted(groups.size());
  for (const auto& group : groups) sorted[group.first.ordinal] = group;
  return sorted;
}

// Where each group begins, by ordinal, when they follow one another from the cursor on, which moves. The
// strips of a group are followed by the place for a restart.
template <class Key>
std::vector<IdxOffsets> LayOutGroups(const std::map<Key, IdxOffsets>& groups, IdxOffsets& cursor) {
  std::vector<IdxOffsets> starts;
  for (const auto& [key, counts] : SortByOrdinal(groups)) {
    starts.push_back(cursor);
    cursor.list += counts.list;
    cursor.strip += counts.strip + (counts.strip != 0);
  }
  return starts;
}

// What one build writes into; all of it is the drawable's.
struct TemporaryDrawInfo {
  static constexpr uint32_t Undeclared = 0xFFFFFFFF;

  TemporaryDrawInfo(vAttributePools& pools, vDrawInformation::DrawDesc& drawDesc,
                    std::vector<GPIdxMap>& primitivesMap, unsigned slotCount)
      : pools(pools),
        drawDesc(drawDesc),
        primitivesMap(primitivesMap),
        assemblyIndices(slotCount, Undeclared) {}

  bool IsHighCurvatureStepEdgesCountInitialized() const { return highCurvatureStepEdgesCount >= 0; }

  vAttributePools& pools;
  vDrawInformation::DrawDesc& drawDesc;
  std::vector<GPIdxMap>& primitivesMap;      // by the drawable's numbers of its semantics
  std::vector<uint32_t> assemblyIndices;     // for each of its slots, the assembly that it declared
  int32_t highCurvatureStepEdgesCount = -1;  // their indices come first among those of smooth edges
};

// Reads the ranges of primitives alike from finished draw information and from a build under way.
class QOR_EXPORT vDrawInfoAdapter {
 public:
  explicit vDrawInfoAdapter(const vDrawInformation& finished) : _finished(&finished) {}
  explicit vDrawInfoAdapter(const std::vector<GPIdxMap>& maps) : _maps(&maps) {}
  explicit vDrawInfoAdapter(const TemporaryDrawInfo& build) : _maps(&build.primitivesMap) {}

  // As those of vDrawInformation.
  unsigned GetGPMap(uint32_t id, const vIndexBufferRange*& ranges, const vIndexBufferRange*& second) const;
  unsigned GetLODGPMap(uint32_t id, const vIndexBufferRange*& ranges, const vIndexBufferRange*& second) const;
  std::span<const vIndexBufferRange> GetRanges(uint32_t id, bool ofLODs = false) const;

 private:
  const GPIdxMap& FindMap(uint32_t id) const;

  const vDrawInformation* _finished = nullptr;
  const std::vector<GPIdxMap>* _maps = nullptr;
};

// For callers that prepare streams on several threads; the library itself doesn't take it. Not re-entrant.
class StreamPreparationSemaphore {
 public:
  class Locker {
   public:
    explicit Locker(StreamPreparationSemaphore& semaphore) : _semaphore(semaphore) { semaphore.Begin(); }
    Locker(const Locker&) = delete;
    Locker& operator=(const Locker&) = delete;
    ~Locker() { _semaphore.End(); }

   private:
    StreamPreparationSemaphore& _semaphore;
  };

 protected:
  void Begin() { _mutex.lock(); }
  void End() { _mutex.unlock(); }

 private:
  std::mutex _mutex;
};

// That of one piece of a rep. Null when the rep is gone; also, with a report, when it has none.
QOR_EXPORT vDrawInformation* GetRepDrawInfo(const QORRepWeakRef* rep, unsigned index);
