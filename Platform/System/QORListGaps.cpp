#include "System/QORListGaps.h"

#include <atomic>
#include <bit>
#include <cstring>
#include <mutex>
#include <new>

#include "System/QORMutex.h"

namespace {

constinit QORMutex mutex;

// Objects lie at regular distances, which the low bits show.
size_t Spread(const void* item, size_t places) {
  return (reinterpret_cast<uintptr_t>(item) * 0x9E3779B97F4A7C15) >> (64 - std::countr_zero(places));
}

}  // namespace

bool QORListGaps::AreWorthIt(int32_t distance, int32_t count) {
  constexpr int32_t Near = 64;  // costs nothing
  constexpr int64_t StepsAnItem = 4;
  static constinit thread_local int64_t steps = 0;
  if (distance < Near) return false;
  steps += distance;
  if (steps < StepsAnItem * count) return false;
  steps = 0;
  return true;
}

QORListGaps::QORListGaps(const void* items, int32_t count, int32_t free)
    : _items(static_cast<char*>(const_cast<void*>(items))),
      _end(count),
      _free(free),
      _index(std::bit_ceil(2 * static_cast<size_t>(count) + 2)) {
  for (int32_t place = 0; place < _end; ++place) Note(Get(place));
}

QORListGaps* QORListGaps::Create(const void* items, int32_t count, int32_t free) try {
  return new QORListGaps(items, count, free);
} catch (const std::bad_alloc&) {
  return nullptr;
}

// The list alone knows the type of its pointers.
const void* QORListGaps::Get(int32_t place) const {
  const void* item;
  std::memcpy(&item, _items + sizeof item * place, sizeof item);
  return item;
}

void QORListGaps::Set(int32_t place, const void* item) {
  std::memcpy(_items + sizeof item * place, &item, sizeof item);
}

void QORListGaps::Note(const void* item) {
  if (!item) item = &_index;  // null is an item like others
  size_t i = Spread(item, _index.size());
  while (_index[i]) i = (i + 1) % _index.size();
  _index[i] = item;
  ++_left;
}

// When items leave in any order, this mostly comes from memory, and nothing else of the list does.
size_t QORListGaps::Find(const void* item) const {
  if (!item) item = &_index;
  for (size_t i = Spread(item, _index.size()); _index[i]; i = (i + 1) % _index.size())
    if (_index[i] == item) return i;
  return _index.size();
}

bool QORListGaps::Remove(const void* item) {
  const size_t found = Find(item);
  if (found == _index.size()) return false;
  _index[found] = this;
  --_left;
  return true;
}

bool QORListGaps::Append(const void* item) {
  if (_free == 0 || static_cast<size_t>(_end) >= _index.size() / 4 * 3) return false;
  Set(_end, item);
  Note(item);
  ++_end, --_free;
  return true;
}

int32_t QORListGaps::Count(QORListGaps* const& gaps, const int32_t& count, const int32_t& free) {
  const std::lock_guard lock(mutex);
  return free == Open ? gaps->_left : count;
}

bool QORListGaps::Look(QORListGaps* const& gaps, const int32_t& free, const void* item, bool& has) {
  const std::lock_guard lock(mutex);
  if (free != Open) return false;
  has = gaps->Find(item) != gaps->_index.size();
  return true;
}

// Whoever doesn't come here looks at the count first, and then at what is free.
void QORListGaps::Close(QORListGaps* const& gaps, int32_t& count, int32_t& free, int32_t& cursor) {
  const std::lock_guard lock(mutex);
  if (free != Open) return;
  // What left and came back stands there twice: the last place counts.
  const int32_t left = gaps->_left, room = gaps->_end + gaps->_free - left;
  int32_t first = gaps->_end, passed = 0;
  for (int32_t place = gaps->_end - 1; place >= 0; --place) {
    const void* const item = gaps->Get(place);
    if (!gaps->Remove(item)) continue;
    if (place < cursor) ++passed;
    gaps->Set(--first, item);
  }
  std::memmove(gaps->_items, gaps->_items + sizeof(void*) * first, sizeof(void*) * left);
  cursor = passed;
  delete gaps;
  std::atomic_ref(count).store(left, std::memory_order_release);
  std::atomic_ref(free).store(room, std::memory_order_release);
}
