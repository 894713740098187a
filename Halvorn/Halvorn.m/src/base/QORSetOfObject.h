#pragma once

#include <vector>

#include "System/QORExport.h"

// Pointers in the order of their coming; one may be there twice. The objects stay their owners'.
class QOR_EXPORT QORSetOfObject {
 public:
  explicit QORSetOfObject(int capacity = 0);
  QORSetOfObject(const QORSetOfObject& other) { *this = other; }
  QORSetOfObject& operator=(const QORSetOfObject& other);

  int Size() const { return static_cast<int>(_objects.size()); }
  int Capacity() const { return static_cast<int>(_objects.capacity()); }
  // Null out of range.
  void* operator[](int index) const { return index >= 0 && index < Size() ? _objects[index] : nullptr; }
  // The index of its last occurrence, or -1.
  int IsMember(const void* object) const;

  // Null is ignored.
  QORSetOfObject& operator+=(void* object);
  // Removes its last occurrence.
  QORSetOfObject& operator-=(const void* object);
  void Empty() { _objects = std::vector<void*>(); }

 protected:
  std::vector<void*> _objects;
};

// Pointers in the order of a comparison, or else of their addresses. Of equal ones the first stays.
class QOR_EXPORT QORSortedSetOfObject : public QORSetOfObject {
 public:
  // Negative, zero or positive.
  using Compare = int (*)(void*, void*);

  explicit QORSortedSetOfObject(int capacity = 0, Compare compare = nullptr)
      : QORSetOfObject(capacity), _compare(compare) {}

  // The index of the equal element, or -1.
  int Find(void* object) const;

  QORSortedSetOfObject& operator+=(void* object);
  QORSortedSetOfObject& operator-=(void* object);
  // Puts the last element in its place.
  void Sort();

 private:
  bool IsBefore(void* a, void* b) const;

  Compare _compare;
};
