#pragma once

#include <cstdint>

#include "System/QORExport.h"

namespace VKL {

// The published 32-bit MurmurHash3. `out` receives 4 bytes. Stored data blocks are checked with it.
QOR_EXPORT void MurmurHash3_x86_32(const void* key, int len, uint32_t seed, void* out);

}  // namespace VKL
