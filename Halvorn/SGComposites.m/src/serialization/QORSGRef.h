#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

// Names an object of a composite stream: the channel that numbered it, and its number there, from 1 on.
struct QORSGRef {
  uint16_t channel = 0xFFFF;
  uint32_t index = 0xFFFFFFFF;

  friend constexpr bool operator==(const QORSGRef&, const QORSGRef&) = default;
  // By the number alone.
  friend constexpr bool operator<(const QORSGRef& a, const QORSGRef& b) { return a.index < b.index; }
};

template <>
struct std::hash<QORSGRef> {
  size_t operator()(const QORSGRef& ref) const noexcept { return size_t{ref.channel} << 32 | ref.index; }
};

constexpr void QORSGSetRef(QORSGRef& ref, uint16_t channel, uint32_t index) {
  ref = {channel, index};
}
constexpr void QORSGClearRef(QORSGRef& ref) {
  ref = {};
}
// False for a cleared one only.
constexpr bool QORSGIsValidRef(const QORSGRef& ref) {
  return !(ref == QORSGRef());
}
