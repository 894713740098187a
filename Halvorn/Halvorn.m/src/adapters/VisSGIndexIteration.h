#pragma once

#include <algorithm>
#include <cstdint>

#include "System/QORSysTypes.h"

// The iteration over the entries of a rep, from the last to the first: state and item are an index. Entries
// may be removed meanwhile.
namespace VisSGIndexIteration {

inline void* ToItem(intptr_t index) {
  return reinterpret_cast<void*>(index);
}

// -1 for what is no index.
inline int ToIndex(const void* item) {
  const auto index = reinterpret_cast<uintptr_t>(item);
  return index <= INT32_MAX ? static_cast<int>(index) : -1;
}

inline HRESULT Start(void*& state, int count) {
  state = ToItem(count);
  return S_OK;
}

inline HRESULT GetNext(void*& state, int count, void*& item) {
  const int left = std::min(ToIndex(state), count);
  if (left <= 0) return E_FAIL;
  state = item = ToItem(left - 1);
  return S_OK;
}

inline HRESULT End(void*& state) {
  state = ToItem(-1);
  return S_OK;
}

}  // namespace VisSGIndexIteration
