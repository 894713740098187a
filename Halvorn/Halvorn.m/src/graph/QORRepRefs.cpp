/*
 * Holds a growing array of weak references in pool memory, where one count on each entry belongs
 * to the array. Copying raises the counts, assignment swaps with a copy made by the caller, and
 * removing or emptying gives the counts back.
 */
#include "graph/QORRepRefs.h"

#include <algorithm>
#include <utility>

#include "base/QORVizAllocator.h"
#include "graph/QORRepWeakRef.h"

namespace {

QORRepWeakRef** Allocate(int count) {
  return static_cast<QORRepWeakRef**>(QORVizAllocator::PermanentNew(count * sizeof(QORRepWeakRef*)));
}

}  // namespace

QORRepRefs::QORRepRefs(const QORRepRefs& other) {
  // An empty source allocates nothing and leaves the copy with a null array and no room.
  if (other._count == 0) return;
  _refs = Allocate(other._count);
  _count = _room = other._count;
  std::copy(other.begin(), other.end(), _refs);
  for (QORRepWeakRef* const ref : *this) ref->AddRef();
}

QORRepRefs& QORRepRefs::operator=(QORRepRefs other) noexcept {
  std::swap(_refs, other._refs);
  std::swap(_count, other._count);
  std::swap(_room, other._room);
  return *this;
}

int QORRepRefs::Find(const QORRepWeakRef* ref) const {
  int index = _count - 1;
  while (index >= 0 && _refs[index] != ref) --index;
  return index;
}

void QORRepRefs::Append(QORRepWeakRef* ref) {
  if (_count == _room) {
    // Room grows 0, 4, 8, 16. A copy has exact room, so one of 5 entries goes to 10 at its next
    // Append.
    const int room = std::max(2 * _count, 4);
    QORRepWeakRef** const refs = Allocate(room);
    std::copy(begin(), end(), refs);
    QORVizAllocator::PermanentDeallocate(std::exchange(_refs, refs));
    _room = room;
  }
  _refs[_count++] = ref;
}

void QORRepRefs::RemoveAt(int index) {
  QORRepWeakRef* const ref = (*this)[index];
  if (!ref) return;
  std::copy(_refs + index + 1, _refs + _count, _refs + index);
  --_count;
  // The pointer was read before the shift overwrote its slot; this gives back the count that the
  // slot had.
  ref->Release();
}

void QORRepRefs::Empty() {
  for (QORRepWeakRef* const ref : *this) ref->Release();
  QORVizAllocator::PermanentDeallocate(std::exchange(_refs, nullptr));
  _count = _room = 0;
}
