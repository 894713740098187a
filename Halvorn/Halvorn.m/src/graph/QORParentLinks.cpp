#include "graph/QORParentLinks.h"

#include <algorithm>
#include <bit>
#include <cstdint>

#include "graph/QORRep.h"

namespace {

// An index costs as much as some dozens of searches, and ends when somebody wants the parents in order.
constexpr int SearchesAnIndexCosts = 32;

// Stands where the index had a parent that has left.
const QORRep* const Gone = reinterpret_cast<const QORRep*>(1);

}  // namespace

list<QORRep>& QORParentLinks::InOrder() {
  if (_index.empty()) return *this;
  std::vector<QORRep*> left;
  // Whoever left and came back stands in the list twice: the last place counts.
  for (int i = Size() - 1; i >= 0; --i) {
    const size_t found = Find((*this)[i]);
    if (found == _index.size()) continue;
    _index[found] = Gone;
    left.push_back((*this)[i]);
  }
  Empty();
  std::for_each(left.rbegin(), left.rend(), [this](QORRep* parent) { AppendItem(parent); });
  _index = {};
  _searches = 0;
  return *this;
}

// Mostly the parent has far fewer children than the child has parents: then those are asked.
bool QORParentLinks::Has(const QORRep& child, QORRep& parent) const {
  constexpr int Few = 16;
  if (!_index.empty()) return Find(&parent) != _index.size();
  const list<QORRep>* const siblings = Size() > Few ? parent.GetChildren() : nullptr;
  return siblings && siblings->Size() < Size() ? siblings->FindUnique(&child) >= 0 : FindUnique(&parent) >= 0;
}

bool QORParentLinks::Add(QORRep& parent) {
  // Parents that have left don't pile up where others come, and the index keeps free places.
  if (!_index.empty() &&
      (Size() > 2 * _count + SearchesAnIndexCosts || static_cast<size_t>(Size()) >= _index.size() / 4 * 3))
    InOrder();
  if (AppendItem(&parent) < 0) return false;
  if (!_index.empty()) Note(&parent);
  return true;
}

bool QORParentLinks::Remove(QORRep& parent) {
  if (_index.empty() && _searches >= SearchesAnIndexCosts) Index();
  if (!_index.empty()) {
    const size_t found = Find(&parent);
    if (found == _index.size()) return false;
    _index[found] = Gone;
    --_count;
    return true;
  }
  const int place = FindUnique(&parent);
  RemoveAt(place);
  // Near the ends a search costs nothing.
  constexpr int Near = 64;
  if (place >= Near && place < Size() - Near) ++_searches;
  return place >= 0;
}

void QORParentLinks::Index() {
  _count = 0;
  _index.assign(std::bit_ceil(2 * static_cast<size_t>(Size()) + 2), nullptr);
  for (const QORRep* const parent : *this) Note(parent);
}

// Reps lie at regular distances, which the low bits show.
size_t QORParentLinks::GetFirst(const QORRep* parent) const {
  return (reinterpret_cast<uintptr_t>(parent) * 0x9E3779B97F4A7C15) >> (64 - std::countr_zero(_index.size()));
}

void QORParentLinks::Note(const QORRep* parent) {
  size_t i = GetFirst(parent);
  while (_index[i]) i = (i + 1) % _index.size();
  _index[i] = parent;
  ++_count;
}

// This is all that is read of a large rep when its parents leave in any order, mostly from memory.
size_t QORParentLinks::Find(const QORRep* parent) const {
  for (size_t i = GetFirst(parent); _index[i]; i = (i + 1) % _index.size())
    if (_index[i] == parent) return i;
  return _index.size();
}
