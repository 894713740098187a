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
