#pragma once

#include <bit>
#include <cmath>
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

template <class Vector>
Vector ForEachLane(auto&& get) {
  return Vector{get(0), get(1), get(2), get(3)};
}

// For what comparisons give.
inline bool IsAny(Ints mask) {
#ifdef __SSE2__
  return __builtin_ia32_movmskps(std::bit_cast<Floats>(mask)) != 0;
#else
  return (mask[0] | mask[1] | mask[2] | mask[3]) != 0;
#endif
}

// Of vectors in the first three lanes.
inline float Dot(Floats a, Floats b) {
  const Floats products = a * b;
  return products[0] + products[1] + products[2];
}

inline Floats Cross(Floats a, Floats b) {
  return Floats{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0], 0};
}

// What has no length points along the third axis.
inline Floats Normalize(Floats vector) {
  const float square = Dot(vector, vector);
  return square > 0 ? vector * (1 / std::sqrt(square)) : Floats{0, 0, 1, 0};
}

// To between 0 and 1; what is no number gives 0.
inline Floats Saturate(Floats values) {
  return values > 0 ? values < 1 ? values : Floats{1, 1, 1, 1} : Floats{};
}

// The channels of a colour, from 0 to 1. Each is converted where it stands, but for the alpha.
inline Floats ToChannels(uint32_t color) {
  constexpr Ints Masks = {0xFF, 0xFF00, 0xFF0000, 0xFF0000};
  constexpr Floats Scales = Floats{1, 0x1p-8f, 0x1p-16f, 0x1p-16f} / 255;
  const Ints all = Ints{} + static_cast<int32_t>(color);
  return __builtin_convertvector((Lane < 3 ? all : all >> 8) & Masks, Floats) * Scales;
}

// The channels lie between 0 and 1.
inline uint32_t ToColor(Floats channels) {
  const Ints bytes = __builtin_convertvector(channels * 255 + 0.5f, Ints) & 255;
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<uint32_t>(bytes[3]) << 24;
}

}  // namespace SoftLanes
