/*
 * Edits a list that lies in two members of its owner: a single slot in the union itself, several
 * in an array. The array's room isn't stored but taken as the count rounded up to a power of two,
 * unless an index knows better. Add makes room through IncreaseLists before it raises the count.
 * Large lists may have a QORGPSlotIndex, which must hear of each slot that comes or goes, and
 * which alone knows of a gap before the first slot.
 */
#include "graph/QORGPSlots.h"

#include <algorithm>

#include "base/QORVizAllocator.h"
#include "graph/QORGPSlotIndex.h"
#include "primitives/QORGPShareCountHandler.h"
#include "primitives/QORGraphicPrimitive.h"

const QORGraphicAttributeSet& QORGPSlots::GetAttributes(int index) const {
  static constexpr QORGraphicAttributeSet defaults;
  if (_count == 0) return defaults;
  return Get()[index >= 0 && index < _count ? index : 0].attributes;
}

int QORGPSlots::FindFirst(const QORGraphicPrimitive* gp) const {
  const std::span<const QORGPSlot> slots = GetAll();
  // Nothing comes back for small lists, for those searched too rarely, and for primitives in
  // several slots; then the scan decides.
  if (const std::optional<int> known = QORGPSlotIndex::Locate(_storage, slots, gp)) return *known;
  const auto found = std::ranges::find(slots, gp, &QORGPSlot::gp);
  return found == slots.end() ? -1 : static_cast<int>(found - slots.begin());
}

int QORGPSlots::FindLast(const QORGraphicPrimitive* gp, int end) const {
  // A place that the index knows is the only one, so it is the last as well. Asked for a slot
  // before that place, this gives -1, which is how Remove and Replace learn that no other is left.
  if (const std::optional<int> known = QORGPSlotIndex::Locate(_storage, GetAll(), gp))
    return *known < end ? *known : -1;
  const QORGPSlot* const slots = Get();
  while (--end >= 0 && slots[end].gp != gp) continue;
  return end;
}

bool QORGPSlots::IncreaseLists(int count) {
  const int total = _count + count;
  if (total < _count) return false;
  QORGPSlotIndex* const index = QORGPSlotIndex::Find(_storage, _count);
  if (index && index->GetGap() > 0) {
    // With a gap the count no longer tells the room, so the index does. Where the room is used up,
    // the slots first move back to the start of the allocation, as the reallocation needs its
    // address.
    if (index->HasRoom(total)) return true;
    _storage.array = index->CloseGap(_storage.array, _count);
  }
  // Counts from 5 to 8 share a room of 8: going from 5 to 7 needs nothing, going from 8 to 9 asks
  // for 16.
  if (total <= 1 || (_count > 1 && QORGPSlotIndex::GetRoomFor(total) == QORGPSlotIndex::GetRoomFor(_count)))
    return true;
  QORGPSlot* const old = _count > 1 ? _storage.array : nullptr;
  auto* const slots = static_cast<QORGPSlot*>(QORVizAllocator::PermanentReallocate(
      _count * sizeof(QORGPSlot), QORGPSlotIndex::GetRoomFor(total) * sizeof(QORGPSlot), old));
  if (!slots) return false;
  // The single slot shares its memory with the array pointer, so it must be copied out before the
  // pointer is written.
  if (_count == 1) slots[0] = _storage.single;
  _storage.array = slots;
  if (index) index->SetRoom(QORGPSlotIndex::GetRoomFor(total));
  return true;
}

bool QORGPSlots::Add(QORGraphicPrimitive* const* gps, const QORGraphicAttributeSet* const* attributes,
                     int count) {
  if (count <= 0 || !gps || !attributes) return false;
  for (int i = 0; i < count; ++i) {
    if (!gps[i] || gps[i]->IsInEdition() || !attributes[i]) return false;
  }
  const QORGraphicAttributeSet first = *attributes[0];  // may stand in the array that moves
  if (!IncreaseLists(count)) return false;
  const int start = _count;
  QORGPSlotIndex* const index = QORGPSlotIndex::Find(_storage, _count);
  _count += count;
  for (int i = 0; i < count; ++i) {
    Get()[start + i] = {gps[i], i == 0 ? first : *attributes[i]};
    QORGPShareCountHandler::EnterSlot(*gps[i]);
    if (index) index->Add(gps[i], start + i);
  }
  return true;
}

bool QORGPSlots::Remove(QORGraphicPrimitive* gp) {
  const int place = gp && !gp->IsInEdition() ? FindLast(gp, _count) : -1;
  if (place < 0) return false;
  // The caller gets the rep's reference; another slot needs one of its own.
  if (FindLast(gp, place) >= 0) gp->AddRef();
  QORGPShareCountHandler::LeaveSlot(*gp);
  QORGPSlot* const slots = Get();
  QORGPSlotIndex* const index = QORGPSlotIndex::Find(_storage, _count);
  if (index) index->Remove(gp);
  // Moves the shorter side. Of 2000 slots, removing number 10 shifts 10 slots up instead of 1989
  // down, and the list then starts one slot later. Without an index nothing could remember that
  // gap, so the rest always moves down.
  if (index && place < _count / 2) {
    std::move_backward(slots, slots + place, slots + place + 1);
    ++_storage.array;
    index->WidenGap();
  } else {
    std::move(slots + place + 1, slots + _count, slots + place);
  }
  // Below 1024 slots the index ends. The gap has to be closed before, or the start of the
  // allocation would be lost.
  if (--_count == QORGPSlotIndex::Large - 1) {
    if (index) _storage.array = index->CloseGap(_storage.array, _count);
    QORGPSlotIndex::Drop(_storage);
  }
  if (_count == 1) {
    // Overwrites the array pointer in the union; the local one still has the address to free. No
    // gap is left at this count.
    _storage.single = QORGPSlot(slots[0]);
    QORVizAllocator::PermanentDeallocate(slots);
  }
  return true;
}

bool QORGPSlots::Replace(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
                         const QORGraphicAttributeSet* attributes) {
  const int place = oldGP && newGP ? FindLast(oldGP, _count) : -1;
  if (place < 0 || oldGP->IsInEdition() || newGP->IsInEdition()) return false;
  QORGPSlot& slot = Get()[place];
  if (attributes) slot.attributes = *attributes;
  // The same primitive stays in its slot, so neither references nor share counts change.
  if (oldGP == newGP) return true;
  if (FindLast(oldGP, place) >= 0) oldGP->AddRef();
  QORGPShareCountHandler::LeaveSlot(*oldGP);
  QORGPShareCountHandler::EnterSlot(*newGP);
  slot.gp = newGP;
  if (QORGPSlotIndex* const index = QORGPSlotIndex::Find(_storage, _count)) {
    index->Remove(oldGP);
    index->Add(newGP, place);
  }
  return true;
}

bool QORGPSlots::SetAttributes(int index, const QORGraphicAttributeSet& attributes) {
  if (index < 0 || index >= _count || Get()[index].attributes == attributes) return false;
  Get()[index].attributes = attributes;
  return true;
}

// Share counts go down once per slot, references once per primitive. Sorting brings equal
// primitives together: slots A B A become A A B, and A is destroyed only after its second slot was
// left.
void QORGPSlots::ReleaseAll() {
  QORGPSlot* const slots = Get();
  const int count = _count;
  if (count > 1)
    std::sort(slots, slots + count, [](const QORGPSlot& a, const QORGPSlot& b) { return a.gp < b.gp; });
  for (int i = 0; i < count; ++i) {
    QORGPShareCountHandler::LeaveSlot(*slots[i].gp);
    if (i == count - 1 || slots[i].gp != slots[i + 1].gp) QORGraphicPrimitive::Destroy(slots[i].gp);
  }
  _count = 0;
  if (count > 1) {
    // Takes the old count, since _count is 0 by now and would find no index. The allocator needs
    // the address before the gap.
    const QORGPSlotIndex* const index = QORGPSlotIndex::Find(_storage, count);
    QORVizAllocator::PermanentDeallocate(slots - (index ? index->GetGap() : 0));
  }
  if (count >= QORGPSlotIndex::Large) QORGPSlotIndex::Drop(_storage);
}
