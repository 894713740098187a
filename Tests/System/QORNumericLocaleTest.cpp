/*
 * Checks that QORNumericLocaleC gives numbers a decimal point, nested and under an exception,
 * while the surrounding locale writes a comma.
 */
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "System/QORNumericLocale.h"
#include "support/CommaLocale.h"

namespace {

std::string Half() {
  char text[16];
  std::snprintf(text, sizeof(text), "%.1f", 0.5);
  return text;
}

}  // namespace

TEST(QORNumericLocale, RestoresTheUsersLocaleAlsoAfterAnException) {
  const CommaLocale user;
  ASSERT_EQ(Half(), "0,5");
  try {
    const QORNumericLocaleC outer;
    {
      const QORNumericLocaleC inner;
      EXPECT_EQ(Half(), "0.5");
    }
    // The end of the inner scope must return to the outer one, not to the user's comma.
    EXPECT_EQ(Half(), "0.5");
    EXPECT_EQ(std::strtod("0.25", nullptr), 0.25);
    throw 1;
  } catch (int) {
  }
  EXPECT_EQ(Half(), "0,5");
}
