/*
 * Two hashes over bytes: an unkeyed 32-bit one for checking data and a keyed 64-bit one. Both take
 * whole words first, then fold the remaining bytes and the length into a last step. SecretHash
 * only supplies SipHash with its key.
 */
#include "Engine/VKLHash.h"

#include <bit>
#include <cstring>

#include "System/QORUuid.h"

namespace {

uint32_t Scramble(uint32_t k) {
  return std::rotl(k * 0xCC9E2D51u, 15) * 0x1B873593u;
}

}  // namespace

void VKL::MurmurHash3_x86_32(const void* key, int len, uint32_t seed, void* out) {
  const auto* bytes = static_cast<const unsigned char*>(key);
  // A negative length counts as 0; the seed still goes through the final mixing.
  const size_t size = len > 0 ? static_cast<size_t>(len) : 0;
  uint32_t hash = seed;
  for (const unsigned char* end = bytes + size / 4 * 4; bytes != end; bytes += 4) {
    uint32_t block;
    std::memcpy(&block, bytes, 4);
    hash = std::rotl(hash ^ Scramble(block), 13) * 5 + 0xE6546B64u;
  }
  uint32_t tail = 0;
  // The last 1 to 3 bytes, lowest first: 01 02 gives 0x0201. Without a rest, Scramble(0) is 0 and
  // changes nothing.
  for (size_t i = size % 4; i > 0; --i) tail = tail << 8 | bytes[i - 1];
  hash ^= Scramble(tail) ^ static_cast<uint32_t>(size);
  hash = (hash ^ hash >> 16) * 0x85EBCA6Bu;
  hash = (hash ^ hash >> 13) * 0xC2B2AE35u;
  hash ^= hash >> 16;
  std::memcpy(out, &hash, 4);
}

uint64_t VKL::SipHash(std::string_view bytes, const std::array<uint64_t, 2>& key) {
  uint64_t a = key[0] ^ 0x736F6D6570736575, b = key[1] ^ 0x646F72616E646F6D, c = key[0] ^ 0x6C7967656E657261,
           d = key[1] ^ 0x7465646279746573;
  const auto mix = [&](int rounds) {
    for (int i = 0; i < rounds; ++i) {
      a += b, c += d;
      b = std::rotl(b, 13) ^ a, d = std::rotl(d, 16) ^ c;
      a = std::rotl(a, 32) + d, c += b;
      b = std::rotl(b, 17) ^ c, d = std::rotl(d, 21) ^ a;
      c = std::rotl(c, 32);
    }
  };
  const auto take = [&](uint64_t word) {
    d ^= word;
    mix(2);
    a ^= word;
  };
  uint64_t word;
  const size_t whole = bytes.size() / 8 * 8;
  for (size_t i = 0; i < whole; i += 8) {
    std::memcpy(&word, bytes.data() + i, 8);
    take(word);
  }
  // The length goes into the top byte, above at most 7 remaining bytes, so "a" and "a" followed by
  // a zero byte differ.
  word = uint64_t{bytes.size()} << 56;
  for (size_t i = whole; i < bytes.size(); ++i)
    word |= uint64_t{static_cast<uint8_t>(bytes[i])} << 8 * (i - whole);
  take(word);
  c ^= 0xFF;
  mix(4);
  return a ^ b ^ c ^ d;
}

uint64_t VKL::SecretHash(std::string_view bytes) {
  // Made once, at the first call, even when threads race for it. The hashes mustn't be stored for
  // another process.
  static const auto key = [] {
    uint8_t random[16];
    QORUuid().get(random);
    return std::bit_cast<std::array<uint64_t, 2>>(random);
  }();
  return SipHash(bytes, key);
}
