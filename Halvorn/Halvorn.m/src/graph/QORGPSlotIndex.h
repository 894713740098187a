#pragma once

#include <bit>
#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>

#include "graph/QORGPSlots.h"

// Tells where the primitives of a large list lie, once it was searched so often that this pays. The lists
// have no room for their index: they are known by the address of their storage. Whoever edits a list does so
// alone, tells the index, and gets it unlocked.
class QORGPSlotIndex {
 public:
  static constexpr int Large = 1024;  // smaller lists have none

  // Arrays double: their room is the next power of two of the count. After removals there may be more.
  static size_t GetRoomFor(int count) { return std::bit_ceil(static_cast<size_t>(count)); }

  // Nothing where only a look at all slots can tell.
  static std::optional<int> Locate(const QORGPSlotStorage& list, std::span<const QORGPSlot>,
                                   const QORGraphicPrimitive* gp);
  // Null where the list has none yet.
  static QORGPSlotIndex* Find(const QORGPSlotStorage& list, int count);
  static void Drop(const QORGPSlotStorage& list);

  void Add(const QORGraphicPrimitive* gp, int slot);
  void Remove(const QORGraphicPrimitive* gp);

  // Free slots lie before the first one, so that removing from there moves nothing.
  size_t GetGap() const { return _gap; }
  void WidenGap() { ++_first, ++_gap; }
  // Answers where the slots lie now.
  QORGPSlot* CloseGap(QORGPSlot*, int count);
  bool HasRoom(int count) const { return _gap + static_cast<size_t>(count) <= _room; }
  void SetRoom(size_t room) { _room = room; }

 private:
  // Numbers are off by the slots that were removed from the middle since.
  struct Place {
    int slotCount = 0;
    int64_t number = 0;
  };

  void Number(std::span<const QORGPSlot>);
  int FindNear(int64_t guess, std::span<const QORGPSlot>, const QORGraphicPrimitive* gp);

  static std::unordered_map<const QORGPSlotStorage*, QORGPSlotIndex>& GetAll();
  static std::mutex _mutex;

  int _searches = 0;
  int64_t _first = 0;  // the number of the first slot
  size_t _gap = 0;
  size_t _room = 0;  // with the gap
  std::unordered_map<const QORGraphicPrimitive*, Place> _places;
};
