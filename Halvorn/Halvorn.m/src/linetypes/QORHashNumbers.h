#pragma once

#include <cstddef>
#include <functional>
#include <type_traits>

// Continues a hash with further numbers. Equal numbers have equal hashes, 0 and -0 too.
inline size_t QORHashNumbers(size_t hash, const auto&... numbers) {
  constexpr size_t Spread = 0x9E3779B97F4A7C15u;
  ((hash = (hash ^ std::hash<std::remove_cvref_t<decltype(numbers)>>()(numbers)) * Spread), ...);
  return hash;
}
