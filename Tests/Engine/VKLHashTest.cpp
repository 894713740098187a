/*
 * Compares both hash functions with known results, for inputs that fill whole blocks and for
 * inputs that leave a tail of bytes.
 */
#include <gtest/gtest.h>
#include <string_view>

#include "Engine/VKLHash.h"

TEST(VKLHash, PublishedValues) {
  const struct {
    std::string_view text;
    uint32_t seed, hash;
  } cases[] = {
      {"", 0, 0},
      {"", 1, 0x514E28B7},
      {"a", 0x9747B28C, 0x7FA09EA6},
      {"aaaa", 0x9747B28C, 0x5A97808A},
      {"Hello, world!", 0x9747B28C, 0x24884CBA},
      {"\xFF\xFF\xFF\xFF", 0, 0x76293B50},
      {"\x21\x43\x65", 0, 0x7E4A8634},
  };
  for (const auto& [text, seed, hash] : cases) {
    uint32_t result = 0;
    VKL::MurmurHash3_x86_32(text.data(), static_cast<int>(text.size()), seed, &result);
    EXPECT_EQ(result, hash) << text;
  }
}

TEST(VKLHash, PublishedValuesWithAKey) {
  // The length is given because the text begins with a zero byte, which would otherwise end it at
  // once. 15 bytes are one whole 8-byte word and a tail of 7.
  const std::string_view bytes("\0\1\2\3\4\5\6\7\x08\x09\x0A\x0B\x0C\x0D\x0E", 15);
  const std::array<uint64_t, 2> key{0x0706050403020100, 0x0F0E0D0C0B0A0908};
  EXPECT_EQ(VKL::SipHash({}, key), 0x726FDB47DD0E0E31);
  EXPECT_EQ(VKL::SipHash(bytes.substr(0, 8), key), 0x93F5F5799A932462);
  EXPECT_EQ(VKL::SipHash(bytes, key), 0xA129CA6149BE45E5);
}
