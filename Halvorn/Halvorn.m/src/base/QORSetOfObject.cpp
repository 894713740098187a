/*
 * Implements a growing list of pointers and a sorted variant without equal elements. The sorted
 * one appends through the base and then moves the new element into place, so its searches can
 * halve the range instead of walking through it.
 */
#include "base/QORSetOfObject.h"

#include <algorithm>
#include <functional>

QORSetOfObject::QORSetOfObject(int capacity) {
  if (capacity > 0) _objects.reserve(capacity);
}

QORSetOfObject& QORSetOfObject::operator=(const QORSetOfObject& other) {
  std::vector<void*> copy;
  // Assignment alone would drop the spare room of the other set.
  copy.reserve(other._objects.capacity());
  copy.assign(other._objects.begin(), other._objects.end());
  _objects = std::move(copy);
  return *this;
}

int QORSetOfObject::IsMember(const void* object) const {
  // With three elements, a match at the end gives 3 - 1 = 2, and no match gives 0 - 1 = -1.
  return static_cast<int>(_objects.rend() - std::find(_objects.rbegin(), _objects.rend(), object)) - 1;
}

QORSetOfObject& QORSetOfObject::operator+=(void* object) {
  if (!object) return *this;
  const size_t room = _objects.capacity();
  // Grows by half: 5, 7, 10, 15. The minimum of 1 matters for a capacity of 1, whose half is 0.
  if (_objects.size() == room) _objects.reserve(room == 0 ? 5 : room + std::max<size_t>(room / 2, 1));
  _objects.push_back(object);
  return *this;
}

QORSetOfObject& QORSetOfObject::operator-=(const void* object) {
  if (const int index = IsMember(object); index >= 0) _objects.erase(_objects.begin() + index);
  return *this;
}

bool QORSortedSetOfObject::IsBefore(void* a, void* b) const {
  // std::less orders unrelated pointers too, which a plain < doesn't promise.
  return _compare ? _compare(a, b) < 0 : std::less<>()(a, b);
}

int QORSortedSetOfObject::Find(void* object) const {
  const auto place = std::ranges::partition_point(_objects, [&](void* o) { return IsBefore(o, object); });
  return place == _objects.end() || IsBefore(object, *place) ? -1
                                                             : static_cast<int>(place - _objects.begin());
}

QORSortedSetOfObject& QORSortedSetOfObject::operator+=(void* object) {
  QORSetOfObject::operator+=(object);
  Sort();
  return *this;
}

QORSortedSetOfObject& QORSortedSetOfObject::operator-=(void* object) {
  if (const int index = Find(object); index >= 0) _objects.erase(_objects.begin() + index);
  return *this;
}

// Expects all elements but the last to be in order. 10 30 20 becomes 10 20 30; with 10 20 10 the
// last one is dropped.
void QORSortedSetOfObject::Sort() {
  if (_objects.empty()) return;
  const auto last = _objects.end() - 1;
  const auto place =
      std::partition_point(_objects.begin(), last, [&](void* o) { return IsBefore(o, *last); });
  if (place != last && !IsBefore(*last, *place))
    _objects.pop_back();
  else
    std::rotate(place, last, _objects.end());
}
