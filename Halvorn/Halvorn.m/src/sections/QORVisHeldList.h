/*
 * Pairs each entry of a vector with one reference on its object, given back when the entry goes.
 * Items come in through Insert, while moves and assignments swap whole vectors. An object that is
 * added twice is held twice.
 */
#pragma once

#include <utility>
#include <vector>

#include "System/QORHolder.h"
#include "System/list.h"

// Counted objects in order, with a reference on each; a copy has its own. Null is never added.
template <class T>
class QORVisHeldList {
 public:
  QORVisHeldList() = default;
  QORVisHeldList(const QORVisHeldList& other) { AppendAll(other); }
  QORVisHeldList(QORVisHeldList&& other) noexcept { _items.swap(other._items); }
  // The argument is already a copy or a moved list, so assigning a list to itself works; the old
  // references go with it.
  QORVisHeldList& operator=(QORVisHeldList other) noexcept {
    _items.swap(other._items);
    return *this;
  }
  ~QORVisHeldList() { Empty(); }

  int Size() const { return static_cast<int>(_items.size()); }
  bool IsEmpty() const { return _items.empty(); }
  T* operator[](int index) const { return _items[index]; }
  auto begin() const { return _items.begin(); }
  auto end() const { return _items.end(); }
  // Without references.
  list<T> ToList() const {
    list<T> items;
    for (T* const item : _items) items.Append(item);
    return items;
  }

  void Insert(int index, T* item) {
    if (!item) return;
    _items.insert(_items.begin() + index, item);
    item->AddRef();
  }
  void Append(T* item) { Insert(Size(), item); }
  void AppendAll(const auto& items) {
    for (T* const item : items) Append(item);
  }
  // Takes over the caller's reference.
  T* Adopt(T* item) {
    // The holder gives back the caller's reference once the list has its own: a count of 1 goes to
    // 2 and back to 1.
    Append(QORHolder<T>(item).get());
    return item;
  }
  void RemoveAt(int index) {
    // Released only at the end of the scope, when the item has left the list.
    const QORHolder<T> removed(_items[index]);
    _items.erase(_items.begin() + index);
  }
  void RemoveIf(auto&& isUnwanted) {
    std::erase_if(_items, [&](T* item) { return isUnwanted(item) && (item->Release(), true); });
  }
  void Empty() {
    // The list is empty before the first Release, so a destructor that looks at it finds no dying
    // items.
    for (T* const item : std::exchange(_items, {})) item->Release();
  }

 private:
  std::vector<T*> _items;
};
