#pragma once

#include <cstddef>
#include <cstdint>

// Locks, or tables with one, of which each object has its own by where it stands: threads that are busy with
// other objects hardly ever wait. Objects end until the very end of the process, so let no such thing be
// destroyed.
template <class T>
class QORStripes {
 public:
  T& operator[](const void* object) {
    return _all[reinterpret_cast<uintptr_t>(object) / alignof(std::max_align_t) % Count].value;
  }

 private:
  static constexpr size_t Count = 61;  // prime, as objects often stand at equal distances
  struct alignas(64) Stripe {
    T value;
  };
  Stripe _all[Count];
};
