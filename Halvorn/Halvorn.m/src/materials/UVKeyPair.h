#pragma once

#include "System/QORUnicodeString.h"

// A texture mapping by name, and the UV slot it serves.
struct UVKeyPair {
  QORUnicodeString mapping;
  int32_t slot = 0;
  friend bool operator==(const UVKeyPair& a, const UVKeyPair& b) {
    return a.slot == b.slot && a.mapping == b.mapping;
  }
};
