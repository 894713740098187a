/*
 * Keeps one index per large list in a map of the whole process. Locate holds the mutex throughout,
 * while edits get their index from Find and work on it unlocked. An index starts as a mere count
 * of searches; the fiftieth numbers all slots, and later ones look around the remembered number.
 */
#include "graph/QORGPSlotIndex.h"

#include <algorithm>
#include <utility>

constinit std::mutex QORGPSlotIndex::_mutex;

std::unordered_map<const QORGPSlotStorage*, QORGPSlotIndex>& QORGPSlotIndex::GetAll() {
  static auto& all = *new std::unordered_map<const QORGPSlotStorage*, QORGPSlotIndex>;
  return all;
}

QORGPSlotIndex* QORGPSlotIndex::Find(const QORGPSlotStorage& list, int count) {
  if (count < Large) return nullptr;
  const std::lock_guard lock(_mutex);
  const auto found = GetAll().find(&list);
  // An entry without places has only counted searches so far. The pointer outlives the lock
  // because an unordered_map doesn't move its elements when others are added.
  return found == GetAll().end() || found->second._places.empty() ? nullptr : &found->second;
}

std::optional<int> QORGPSlotIndex::Locate(const QORGPSlotStorage& list, std::span<const QORGPSlot> slots,
                                          const QORGraphicPrimitive* gp) {
  if (slots.size() < Large) return {};
  const std::lock_guard lock(_mutex);
  QORGPSlotIndex& index = GetAll()[&list];
  constexpr int EnoughSearches = 50;
  if (index._places.empty()) {
    if (++index._searches < EnoughSearches) return {};
    index._room = GetRoomFor(static_cast<int>(slots.size()));
    index.Number(slots);
  }
  const auto place = index._places.find(gp);
  if (place == index._places.end()) return -1;
  // The number is that of the slot added last, which tells neither the first nor the last of
  // several.
  if (place->second.slotCount > 1) return {};
  return index.FindNear(place->second.number - index._first, slots, gp);
}

void QORGPSlotIndex::Drop(const QORGPSlotStorage& list) {
  const std::lock_guard lock(_mutex);
  GetAll().erase(&list);
}

void QORGPSlotIndex::Add(const QORGraphicPrimitive* gp, int slot) {
  Place& place = _places[gp];
  ++place.slotCount;
  // With _first at 5, slot 2 gets number 7; once a removal at the front makes _first 6, the same
  // number leads to slot 1.
  place.number = _first + slot;
}

void QORGPSlotIndex::Remove(const QORGraphicPrimitive* gp) {
  const auto place = _places.find(gp);
  if (--place->second.slotCount == 0) _places.erase(place);
}

QORGPSlot* QORGPSlotIndex::CloseGap(QORGPSlot* slots, int count) {
  QORGPSlot* const start = slots - std::exchange(_gap, 0);
  std::move(slots, slots + count, start);
  return start;
}

void QORGPSlotIndex::Number(std::span<const QORGPSlot> slots) {
  _places.clear();
  _places.reserve(slots.size());
  for (int i = 0; const QORGPSlot& slot : slots) Add(slot.gp, i++);
}

int QORGPSlotIndex::FindNear(int64_t guess, std::span<const QORGPSlot> slots, const QORGraphicPrimitive* gp) {
  constexpr int Far = 1000;
  const int count = static_cast<int>(slots.size()),
            start = static_cast<int>(std::clamp<int64_t>(guess, 0, count - 1));
  for (int distance = 0; distance < count; ++distance) {
    for (const int slot : {start - distance, start + distance}) {
      if (slot < 0 || slot >= count || slots[slot].gp != gp) continue;
      // Renumbering clears the map, so the guess comes by value and no iterator into the map may
      // be used afterwards.
      if (distance > Far) Number(slots);
      return slot;
    }
  }
  return -1;
}
