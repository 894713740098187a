#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>

// Arrays that primitives, vertex buffers and their users hand to each other come from malloc and go to free.
// An empty one is null.

inline float* QORVizNewFloats(size_t count, bool zeroFill = false) {
  if (count == 0) return nullptr;
  void* const floats = zeroFill ? std::calloc(count, sizeof(float)) : std::malloc(count * sizeof(float));
  if (!floats) throw std::bad_alloc();
  return static_cast<float*>(floats);
}

inline float* QORVizCopyFloats(const float* source, size_t count) {
  if (!source || count == 0) return nullptr;
  return static_cast<float*>(std::memcpy(QORVizNewFloats(count), source, count * sizeof(float)));
}

// A new array with blocks of `count` floats, one behind the other, that start like those of `oldCount`. What
// is new is 0.
inline float* QORVizResizeBlocks(const float* old, size_t blocks, size_t oldCount, size_t count) {
  float* const resized = QORVizNewFloats(blocks * count, true);
  for (size_t i = 0; old && i < blocks; ++i) {
    std::copy_n(old + i * oldCount, std::min(oldCount, count), resized + i * count);
  }
  return resized;
}

// Lists of indices in 8, 16 or 32 bits, which are types 0, 1 and 2.
namespace QORVizIndices {

constexpr unsigned Width(unsigned type) {
  return 1u << type;
}
constexpr unsigned NarrowestType(unsigned largest) {
  return largest < 0x100 ? 0 : largest < 0x10000 ? 1 : 2;
}

// Calls `f` with the list as what it is.
template <class F>
auto Visit(const void* indices, unsigned type, F f) {
  if (type == 0) return f(static_cast<const uint8_t*>(indices));
  if (type == 1) return f(static_cast<const uint16_t*>(indices));
  return f(static_cast<const uint32_t*>(indices));
}
template <class F>
auto Visit(void* indices, unsigned type, F f) {
  if (type == 0) return f(static_cast<uint8_t*>(indices));
  if (type == 1) return f(static_cast<uint16_t*>(indices));
  return f(static_cast<uint32_t*>(indices));
}

inline unsigned Get(const void* indices, unsigned type, unsigned i) {
  return Visit(indices, type, [i](auto* list) -> unsigned { return list[i]; });
}
inline void Set(void* indices, unsigned type, unsigned i, unsigned value) {
  Visit(indices, type, [=](auto* list) { list[i] = value; });
}

// Indices are stored as vertex numbers (packed) or as float offsets, and asked for in one of the two forms.
constexpr unsigned FromStored(unsigned stored, bool packed, bool asOffset) {
  return packed == asOffset ? (packed ? 3 * stored : stored / 3) : stored;
}
constexpr unsigned ToStored(unsigned value, bool packed, bool asOffset) {
  return packed == asOffset ? (packed ? value / 3 : 3 * value) : value;
}

// 0 for an empty list.
inline unsigned Max(const void* indices, unsigned type, unsigned count) {
  return Visit(indices, type, [count](auto* list) {
    unsigned max = 0;
    for (unsigned i = 0; i < count; ++i) max = std::max<unsigned>(max, list[i]);
    return max;
  });
}

inline void Multiply(void* indices, unsigned type, unsigned count, unsigned factor) {
  Visit(indices, type, [=](auto* list) {
    for (unsigned i = 0; i < count; ++i) list[i] = list[i] * factor;
  });
}

// What does not fit is cut off.
inline void Convert(const void* source, unsigned sourceType, void* target, unsigned type, unsigned count) {
  if (count == 0) return;
  if (sourceType == type) {
    std::memcpy(target, source, size_t{count} * Width(type));
    return;
  }
  Visit(source, sourceType, [=](auto* from) {
    Visit(target, type, [=](auto* to) {
      for (unsigned i = 0; i < count; ++i) to[i] = from[i];
    });
  });
}

}  // namespace QORVizIndices
