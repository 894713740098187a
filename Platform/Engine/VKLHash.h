#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "System/QORExport.h"

namespace VKL {

// The published 32-bit MurmurHash3. `out` receives 4 bytes. Stored data blocks are checked with it.
QOR_EXPORT void MurmurHash3_x86_32(const void* key, int len, uint32_t seed, void* out);

// The published SipHash-2-4. Who doesn't know the key can't make bytes that have the hash of others.
QOR_EXPORT uint64_t SipHash(std::string_view bytes, const std::array<uint64_t, 2>& key);
// With a key of this process. Files may come from strangers: none of them can be made to pass for another
// one.
QOR_EXPORT uint64_t SecretHash(std::string_view bytes);

}  // namespace VKL
