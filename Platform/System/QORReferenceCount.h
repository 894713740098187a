#pragma once

#include <atomic>
#include <cstdint>

// For objects whose last reference may have to outlive a Release, as when a frame still draws them. Takes one
// off the count and answers what is left; 0 means that it is the last one, which stays for the caller to end.
inline uint32_t QORReleaseUnlessLast(std::atomic<uint32_t>& references) {
  for (uint32_t count = references; count > 1;) {
    if (references.compare_exchange_weak(count, count - 1)) return count - 1;
  }
  return 0;
}

// Whether the caller's reference is the only one. Others may give theirs back meanwhile.
template <class T>
bool QORIsHeldOnce(T* object) {
  object->AddRef();
  return object->Release() == 1;
}
