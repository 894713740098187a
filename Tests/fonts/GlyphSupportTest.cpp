/*
 * Checks that a GlyphCodeSet lists each code once, four in order of arrival but five sorted, and
 * that hexadecimal text is read in whole pairs.
 */
#include <gmock/gmock.h>

#include "fonts/FontUtilities.h"
#include "fonts/GlyphSupport.h"

namespace {

using testing::ElementsAre;

TEST(GlyphCodeSet, CountsEachCodeOnce) {
  GlyphCodeSet set;
  EXPECT_TRUE(GrowTextCodeBuffer(set).empty());
  BuildGlyphCodeList(set, 5, u"hallo");
  EXPECT_THAT(GrowTextCodeBuffer(set), ElementsAre(u'h', u'a', u'l', u'o')) << "in their order";
  BuildGlyphCodeList(set, 5, u"hello");
  EXPECT_EQ(set.GetCount(), 5);
  EXPECT_THAT(GrowTextCodeBuffer(set), ElementsAre(u'a', u'e', u'h', u'l', u'o')) << "many are sorted";
}

TEST(HexaStringToInt, ReadsPairsOfDigits) {
  // An empty or odd-length text fails with 0, overwriting the former 7. A wrong digit fails too
  // but keeps what was read: "1G" leaves 16.
  struct {
    const char* text;
    int result, value;
  } const cases[] = {{"ff", 0, 255}, {"FFFFFFFF", 0, -1}, {"0x1F", 1, 0},
                     {"ABC", 1, 0},  {"", 1, 0},          {"1G", 1, 16}};
  for (const auto& c : cases) {
    int value = 7;
    EXPECT_EQ(HexaStringToInt(c.text, value), c.result) << c.text;
    EXPECT_EQ(value, c.value) << c.text;
  }
}

}  // namespace
