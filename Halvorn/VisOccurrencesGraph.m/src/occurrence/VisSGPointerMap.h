#pragma once

#include <cstdint>
#include <tsl/robin_map.h>

// For sources only. Addresses from pools differ in few bits, which a table of a power of two needs spread.
struct VisSGPointerHash {
  size_t operator()(const void* pointer) const {
    return reinterpret_cast<uintptr_t>(pointer) * 0x9E3779B97F4A7C15 >> 32;
  }
};
template <class Value>
using VisSGPointerMap = tsl::robin_map<const void*, Value, VisSGPointerHash>;
