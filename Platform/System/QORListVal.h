#pragma once

#include <set>

#include "System/QORRawColl.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"

// Copies of values, positions from 1.
template <class T>
using QORListVal = QORRawColl<T>;

// Pointers to objects of other owners, positions from 1.
template <class T>
using QORListPtr = QORRawColl<T*>;

template <class T>
class QORSetVal {
 public:
  int Size() const { return static_cast<int>(_values.size()); }
  bool Contains(const T& value) const { return _values.count(value) != 0; }
  // False when the value was present already.
  bool Add(const T& value) { return _values.insert(value).second; }
  bool Remove(const T& value) { return _values.erase(value) != 0; }
  void RemoveAll() { _values.clear(); }

 private:
  std::set<T> _values;
};

using QORListValQORUnicodeString = QORListVal<QORUnicodeString>;
using QORListValQORString = QORListVal<QORString>;
using QORSetValQORUnicodeString = QORSetVal<QORUnicodeString>;
