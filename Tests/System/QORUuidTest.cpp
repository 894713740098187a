/*
 * Checks that identifiers survive the way through text and bytes, that unreadable text gives the
 * null identifier, and that checksums match fixed values.
 */
#include <cstring>
#include <gtest/gtest.h>

#include "System/QORSysCRC32.h"
#include "System/QORUuid.h"

TEST(QORUuid, ReadsBackWhatItWrites) {
  const QORUuid fresh;
  EXPECT_FALSE(fresh.IsNull());
  EXPECT_NE(fresh, QORUuid());
  EXPECT_EQ(QORUuid(fresh.ToString()), fresh);
  uint8_t bytes[16];
  fresh.get(bytes);
  EXPECT_EQ(QORUuid::FromBytes(bytes), fresh);
  // Braces and capitals are accepted on reading; writing uses small letters without braces.
  EXPECT_EQ(QORUuid("{90CB18EB-9EF0-44D4-A1E4-6FB2E64B0BB6}").ToString(),
            "90cb18eb-9ef0-44d4-a1e4-6fb2e64b0bb6");
}

TEST(QORUuid, AnythingElseIsTheNullIdentifier) {
  // The last three are one digit short, contain a g, and have a 0 where a dash belongs.
  for (const char* text : {static_cast<const char*>(nullptr), "", "90cb18eb-9ef0-44d4-a1e4-6fb2e64b0bb",
                           "90cb18eb-9ef0-44d4-a1e4-6fb2e64b0bbg", "90cb18eb09ef0-44d4-a1e4-6fb2e64b0bb6"}) {
    EXPECT_TRUE(QORUuid(text).IsNull());
  }
}

TEST(QORSysCRC32, IsTheCommonOne) {
  EXPECT_EQ(QORSysCRC32("123456789", 9), 0xCBF43926u);
  EXPECT_EQ(QORSysCRC32("", 0), 0u);
  EXPECT_EQ(QORSysCRC32(nullptr, 0), 0u);
}
