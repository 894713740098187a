#include "graph/QORGPSlots.h"

#include <algorithm>
#include <bit>

#include "base/QORVizAllocator.h"
#include "primitives/QORGraphicPrimitive.h"

const QORGraphicAttributeSet& QORGPSlots::GetAttributes(int index) const {
  static constexpr QORGraphicAttributeSet defaults;
  if (_count == 0) return defaults;
  return Get()[index >= 0 && index < _count ? index : 0].attributes;
}

int QORGPSlots::FindFirst(const QORGraphicPrimitive* gp) const {
  const std::span<const QORGPSlot> slots = GetAll();
  const auto found = std::ranges::find(slots, gp, &QORGPSlot::gp);
  return found == slots.end() ? -1 : static_cast<int>(found - slots.begin());
}

int QORGPSlots::FindLast(const QORGraphicPrimitive* gp, int end) const {
  const QORGPSlot* const slots = Get();
  while (--end >= 0 && slots[end].gp != gp) continue;
  return end;
}

// Arrays double: their room is the next power of two of the count. After removals there may be more.
bool QORGPSlots::IncreaseLists(int count) {
  const auto roomFor = [](int slots) { return std::bit_ceil(static_cast<size_t>(slots)); };
  const int total = _count + count;
  if (total < _count) return false;
  if (total <= 1 || (_count > 1 && roomFor(total) == roomFor(_count))) return true;
  QORGPSlot* const old = _count > 1 ? _storage.array : nullptr;
  auto* const slots = static_cast<QORGPSlot*>(QORVizAllocator::PermanentReallocate(
      _count * sizeof(QORGPSlot), roomFor(total) * sizeof(QORGPSlot), old));
  if (!slots) return false;
  if (_count == 1) slots[0] = _storage.single;
  _storage.array = slots;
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
  _count += count;
  for (int i = 0; i < count; ++i) Get()[start + i] = {gps[i], i == 0 ? first : *attributes[i]};
  return true;
}

bool QORGPSlots::Remove(QORGraphicPrimitive* gp) {
  const int index = gp && !gp->IsInEdition() ? FindLast(gp, _count) : -1;
  if (index < 0) return false;
  QORGPSlot* const slots = Get();
  std::move(slots + index + 1, slots + _count, slots + index);
  if (--_count == 1) {
    _storage.single = QORGPSlot(slots[0]);
    QORVizAllocator::PermanentDeallocate(slots);
  }
  // The caller gets the rep's reference; another slot needs one of its own.
  if (FindLast(gp, index) >= 0) gp->AddRef();
  return true;
}

bool QORGPSlots::Replace(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
                         const QORGraphicAttributeSet* attributes) {
  const int index = oldGP && newGP ? FindLast(oldGP, _count) : -1;
  if (index < 0 || oldGP->IsInEdition() || newGP->IsInEdition()) return false;
  QORGPSlot& slot = Get()[index];
  slot.gp = newGP;
  if (attributes) slot.attributes = *attributes;
  if (oldGP != newGP && FindLast(oldGP, index) >= 0) oldGP->AddRef();
  return true;
}

bool QORGPSlots::SetAttributes(int index, const QORGraphicAttributeSet& attributes) {
  if (index < 0 || index >= _count || Get()[index].attributes == attributes) return false;
  Get()[index].attributes = attributes;
  return true;
}

void QORGPSlots::ReleaseAll() {
  QORGPSlot* const slots = Get();
  const int count = _count;
  if (count > 1)
    std::sort(slots, slots + count, [](const QORGPSlot& a, const QORGPSlot& b) { return a.gp < b.gp; });
  for (int i = 0; i < count; ++i) {
    if (i == 0 || slots[i].gp != slots[i - 1].gp) QORGraphicPrimitive::Destroy(slots[i].gp);
  }
  _count = 0;
  if (count > 1) QORVizAllocator::PermanentDeallocate(slots);
}
