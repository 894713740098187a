/*
 * Checks that a GUID is read from text, with or without braces and in either case.
 */
#include <gtest/gtest.h>

#include "System/QORSysTypes.h"

TEST(QORSysTypes, IdentifierReadsTheRegistryForm) {
  // constexpr makes the compiler itself read the text.
  constexpr GUID guid = QORMakeGuid("{90CB18EB-9EF0-44D4-A1E4-6FB2E64B0BB6}");
  EXPECT_EQ(guid.Data1, 0x90CB18EBu);
  EXPECT_EQ(guid.Data3, 0x44D4);
  EXPECT_EQ(guid.Data4[7], 0xB6);
  EXPECT_EQ(guid, QORMakeGuid("90cb18eb-9ef0-44d4-a1e4-6fb2e64b0bb6"));
  // Incomplete text gives an all-zero GUID, not a partly filled one.
  EXPECT_EQ(QORMakeGuid("{90CB18EB}"), GUID{});
}
