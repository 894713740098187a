#pragma once

#include <algorithm>
#include <cstdint>
#include <set>
#include <utility>
#include <vector>

#include "System/QORSysTypes.h"

// What the drafting tables hold: values that are known by their number, from 0 in the order of their arrival.
template <class T>
class QORNumberedValues {
 public:
  // A value that is there already keeps its number.
  HRESULT Add(const T& value, uint32_t& id) {
    const size_t hash = value.GetHash();
    for (auto at = _byHash.lower_bound({hash, 0}); at != _byHash.end() && at->first == hash; ++at) {
      id = at->second;
      if (_values[id].IsEqual(value)) return S_OK;
    }
    id = Append(value);
    return S_OK;
  }
  // Gives it a number of its own in any case.
  uint32_t Append(const T& value) {
    const uint32_t id = Size();
    _values.push_back(value);
    _byHash.emplace(value.GetHash(), id);
    return id;
  }
  // For a number that is none: E_FAIL, and S_FALSE.
  HRESULT Get(uint32_t id, T& value) const {
    if (id >= Size()) return E_FAIL;
    value = _values[id];
    return S_OK;
  }
  HRESULT Set(uint32_t id, const T& value) {
    if (id >= Size()) return S_FALSE;
    _byHash.erase({_values[id].GetHash(), id});
    _values[id] = value;
    _byHash.emplace(value.GetHash(), id);
    return S_OK;
  }
  void Empty() {
    _values.clear();
    _byHash.clear();
  }

  uint32_t Size() const { return static_cast<uint32_t>(_values.size()); }
  const std::vector<T>& GetAll() const { return _values; }
  bool IsEqual(const QORNumberedValues& other) const {
    return std::ranges::equal(_values, other._values, &T::IsEqual);
  }

 private:
  std::vector<T> _values;
  std::set<std::pair<size_t, uint32_t>> _byHash;  // the numbers of the values
};
