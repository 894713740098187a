#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "System/QORCheck.h"

// Collection of values whose positions start at 1; 0 stands for "absent". A reference to an element holds
// until the collection grows. Pointers in it belong to somebody else.
template <class T>
class QORRawColl {
 public:
  QORRawColl() = default;
  explicit QORRawColl(int capacity) {
    if (capacity > 0) _values.reserve(capacity);
  }

  int Size() const { return static_cast<int>(_values.size()); }
  // A position outside the collection is reported and gives a zero element.
  T& operator[](int position) { return IsInside(position) ? _values[position - 1] : Nowhere(); }
  const T& operator[](int position) const { return IsInside(position) ? _values[position - 1] : Nowhere(); }
  // First position of the value, or 0.
  int Locate(const T& value) const {
    const auto found = std::find(_values.begin(), _values.end(), value);
    return found == _values.end() ? 0 : static_cast<int>(found - _values.begin()) + 1;
  }

  void Append(const T& value) { _values.push_back(value); }
  void Append(const QORRawColl& other) {
    const size_t count = other._values.size();
    _values.reserve(_values.size() + count);
    for (size_t i = 0; i < count; ++i) _values.push_back(other._values[i]);
  }

  // Removes the part of the range that lies inside the collection.
  void RemovePosition(int first, int count = 1) {
    if (first < 1 || first > Size() || count < 1) return;
    const auto begin = _values.begin() + (first - 1);
    _values.erase(begin, begin + std::min(count, Size() - first + 1));
  }
  // Removes the first occurrence and returns its former position, or 0.
  int RemoveValue(const T& value) {
    const int position = Locate(value);
    RemovePosition(position);
    return position;
  }
  void RemoveAll() { _values.clear(); }
  // Keeps the first occurrence of each value.
  void RemoveDuplicates() {
    auto end = _values.begin();
    for (auto it = _values.begin(); it != _values.end(); ++it) {
      if (std::find(_values.begin(), end, *it) != end) continue;
      if (it != end) *end = std::move(*it);
      ++end;
    }
    _values.erase(end, _values.end());
  }
  void Swap(int first, int second) {
    if (IsInside(first) && IsInside(second)) std::swap(_values[first - 1], _values[second - 1]);
  }

  auto begin() { return _values.begin(); }
  auto end() { return _values.end(); }
  auto begin() const { return _values.begin(); }
  auto end() const { return _values.end(); }

  friend bool operator==(const QORRawColl& a, const QORRawColl& b) { return a._values == b._values; }

 private:
  bool IsInside(int position) const { return position >= 1 && position <= Size(); }

  [[gnu::cold]] static T& Nowhere() {
    CheckFailure__("Position outside the collection", __FILE__, __LINE__);
    thread_local T nowhere;
    nowhere = T();
    return nowhere;
  }

  std::vector<T> _values;
};

using QORRawCollint = QORRawColl<int>;
using QORRawCollPV = QORRawColl<void*>;
using QORRawCollfloat = QORRawColl<float>;
