/*
 * Keeps reps in a map and their order of use in a list, tied together by the iterator in each
 * entry, and counts points against the budget. Insert makes room through Evict. BeginFrame must
 * come before a frame's other calls: it renews the number that protects blocks in use.
 */
#include "clouds/OOCPointBlockCache.h"

void OOCPointBlockCache::BeginFrame() {
  ++_frame;
  _released.clear();
}

bool OOCPointBlockCache::Touch(uint64_t block) {
  const auto found = _entries.find(block);
  if (found == _entries.end()) return false;
  // The place in the list stays, so blocks of this frame can stand anywhere in it; Evict skips
  // them and goes on.
  found->second.frame = _frame;
  return true;
}

OOCPlacedPoints* OOCPointBlockCache::Get(uint64_t block) {
  if (!Touch(block)) return nullptr;
  Entry& entry = _entries.find(block)->second;
  _order.splice(_order.begin(), _order, entry.place);
  return &entry.points;
}

bool OOCPointBlockCache::Insert(uint64_t block, OOCPlacedPoints&& points, uint32_t pointCount) {
  if (_entries.contains(block)) {
    Get(block);
    return true;
  }
  // Evict gets the whole count, not the shortfall: at 90 of 100, a block of 20 asks for 20, not
  // 10.
  if (_used + pointCount > _capacity && !Evict(pointCount)) return false;
  _order.push_front(block);
  _entries.emplace(block, Entry{std::move(points), pointCount, _frame, _order.begin()});
  _used += pointCount;
  return true;
}

// From the one that was used the longest ago.
bool OOCPointBlockCache::Evict(uint32_t needed) {
  uint64_t freed = 0;
  for (auto place = _order.end(); freed < needed && place != _order.begin();) {
    --place;
    const auto found = _entries.find(*place);
    if (found->second.frame == _frame) continue;
    freed += found->second.pointCount;
    _released.push_back(std::move(found->second.points.rep));
    _entries.erase(found);
    place = _order.erase(place);
  }
  _used -= freed;
  return freed >= needed && _used + needed <= _capacity;
}

void OOCPointBlockCache::Remove(uint64_t block) {
  const auto found = _entries.find(block);
  if (found == _entries.end()) return;
  // A rep that this frame hasn't used goes with its entry instead.
  if (found->second.frame == _frame) _released.push_back(std::move(found->second.points.rep));
  _used -= found->second.pointCount;
  _order.erase(found->second.place);
  _entries.erase(found);
}

bool OOCPointBlockCache::HasRoom(uint32_t pointCount) const {
  if (_used + pointCount < _capacity || pointCount == 0) return true;
  uint64_t freed = 0;
  for (auto place = _order.rbegin(); place != _order.rend(); ++place) {
    const Entry& entry = _entries.find(*place)->second;
    if (entry.frame != _frame && (freed += entry.pointCount) >= pointCount) return true;
  }
  return false;
}
