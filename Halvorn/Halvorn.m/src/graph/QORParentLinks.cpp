#include "graph/QORParentLinks.h"

#include <tsl/robin_map.h>

#include "graph/QORRep.h"

namespace {

// Reps lie at regular distances, which a table of a power of two must not see.
struct Spread {
  size_t operator()(const QORRep* rep) const {
    return (reinterpret_cast<uintptr_t>(rep) * 0x9E3779B97F4A7C15) >> 32;
  }
};

// An index costs as much as some dozens of searches, and ends when somebody wants the parents in order.
constexpr int SearchesAnIndexCosts = 32;

}  // namespace

struct QORParentLinks::Places : tsl::robin_map<const QORRep*, int, Spread> {};

QORParentLinks::QORParentLinks() = default;
QORParentLinks::~QORParentLinks() = default;

int QORParentLinks::Count() const {
  return _places ? static_cast<int>(_places->size()) : Size();
}

list<QORRep>& QORParentLinks::InOrder() {
  if (!_places) return *this;
  list<QORRep> left;
  for (int i = 0; i < Size(); ++i) {
    QORRep* const parent = (*this)[i];
    const auto place = _places->find(parent);
    if (place != _places->end() && place->second == i) left.AppendItem(parent);
  }
  swap(left);
  _places.reset();
  _searches = 0;
  return *this;
}

// Mostly the parent has far fewer children than the child has parents: then those are asked.
bool QORParentLinks::Has(const QORRep& child, QORRep& parent) const {
  constexpr int Few = 16;
  if (_places) return _places->count(&parent) != 0;
  const list<QORRep>* const siblings = Size() > Few ? parent.GetChildren() : nullptr;
  return siblings && siblings->Size() < Size() ? siblings->FindUnique(&child) >= 0 : FindUnique(&parent) >= 0;
}

bool QORParentLinks::Add(QORRep& parent) {
  // Parents that have left don't pile up where others come.
  if (_places && Size() > 2 * Count() + SearchesAnIndexCosts) InOrder();
  const int place = AppendItem(&parent);
  if (place >= 0 && _places) (*_places)[&parent] = place;
  return place >= 0;
}

bool QORParentLinks::Remove(QORRep& parent) {
  if (!_places && _searches >= SearchesAnIndexCosts) Index();
  if (_places) return _places->erase(&parent) != 0;
  const int place = FindUnique(&parent);
  RemoveAt(place);
  // Near the ends a search costs nothing.
  constexpr int Near = 64;
  if (place >= Near && place < Size() - Near) ++_searches;
  return place >= 0;
}

void QORParentLinks::Index() {
  _places = std::make_unique<Places>();
  _places->reserve(Size());
  for (int i = 0; i < Size(); ++i) _places->emplace((*this)[i], i);
}
