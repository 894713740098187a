#include "Engine/VKLHash.h"

#include <bit>
#include <cstring>

namespace {

uint32_t Scramble(uint32_t k) {
  return std::rotl(k * 0xCC9E2D51u, 15) * 0x1B873593u;
}

}  // namespace

void VKL::MurmurHash3_x86_32(const void* key, int len, uint32_t seed, void* out) {
  const auto* bytes = static_cast<const unsigned char*>(key);
  const size_t size = len > 0 ? static_cast<size_t>(len) : 0;
  uint32_t hash = seed;
  for (const unsigned char* end = bytes + size / 4 * 4; bytes != end; bytes += 4) {
    uint32_t block;
    std::memcpy(&block, bytes, 4);
    hash = std::rotl(hash ^ Scramble(block), 13) * 5 + 0xE6546B64u;
  }
  uint32_t tail = 0;
  for (size_t i = size % 4; i > 0; --i) tail = tail << 8 | bytes[i - 1];
  hash ^= Scramble(tail) ^ static_cast<uint32_t>(size);
  hash = (hash ^ hash >> 16) * 0x85EBCA6Bu;
  hash = (hash ^ hash >> 13) * 0xC2B2AE35u;
  hash ^= hash >> 16;
  std::memcpy(out, &hash, 4);
}
