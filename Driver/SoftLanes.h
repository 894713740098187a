#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

// Four numbers at once, such as those of four pixels of a row. A comparison gives all bits or none for each.
namespace SoftLanes {

constexpr int Lanes = 4;
using Ints = int32_t __attribute__((vector_size(4 * Lanes)));
using Floats = float __attribute__((vector_size(4 * Lanes)));
constexpr Ints Lane = {0, 1, 2, 3};

template <class Vector>
Vector Load(const void* from) {
  Vector vector;
  std::memcpy(&vector, from, sizeof vector);
  return vector;
}

template <class Vector>
void Store(void* to, Vector vector) {
  std::memcpy(to, &vector, sizeof vector);
}

inline bool IsAny(Ints mask) {
  const auto halves = std::bit_cast<std::array<uint64_t, 2>>(mask);
  return (halves[0] | halves[1]) != 0;
}

}  // namespace SoftLanes
