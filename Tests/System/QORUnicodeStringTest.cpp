/*
 * Checks the two string classes and the joining of letters with their marks. QORUnicodeString
 * offers one text both as UTF-8 bytes and as UTF-16 units, and most tests go from one form to the
 * other or compare the results of both. Positions and lengths count UTF-16 units there, but bytes
 * in QORString. Failing conversions must leave their target as it was, so several tests carry a
 * value from one step to the next, and the order of their lines matters.
 */
#include <clocale>
#include <gtest/gtest.h>
#include <limits>
#include <string>
#include <thread>
#include <vector>

#include "System/QORLetterMarks.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"

namespace {

// Takes the length from the text itself, so a wrong unit count shows up as well as wrong units.
std::u16string Units(const QORUnicodeString& text) {
  return {text.ConvertToUCChar(), static_cast<size_t>(text.GetLengthInChar())};
}

TEST(QORComposeLetters, JoinsMarksThatFollowTheirLetters) {
  const std::pair<const char*, const char*> texts[] = {
      {"Vie\u0323\u0302t", "Vi\u1EC7t"},        {"x\u0301e\u0301", "x\u0301\u00E9"},
      {"e\u0305\u0301", "e\u0305\u0301"},  // both lie above: they keep their order
      {"e\u0323\u0305", "\u1EB9\u0305"},        {"\u0301e", "\u0301e"},
      {"\U0001F600\u0301", "\U0001F600\u0301"}, {"plain", "plain"}};
  for (const auto& [text, composed] : texts) EXPECT_EQ(QORComposeLetters(text), composed) << text;
}

}  // namespace

TEST(QORUnicodeString, HoldsBothForms) {
  const QORUnicodeString text(
      "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80");  // a é € and a character beyond 16 bits
  EXPECT_EQ(Units(text), u"a\u00E9\u20AC\U0001F600");
  // The characters take 1 + 1 + 1 + 2 = 5 units, the last being a surrogate pair, and 1 + 2 + 3 +
  // 4 = 10 bytes.
  EXPECT_EQ(text.GetLengthInChar(), 5);
  EXPECT_EQ(text.GetLengthInByte(), 10);
  EXPECT_EQ(text[3].ConvertToUC2Bytes(), 0xD83D);
  // An index outside the text, on either side, reads as 0.
  EXPECT_EQ(text[5].ConvertToUC2Bytes(), 0);
  EXPECT_EQ(text[-1].ConvertToUC2Bytes(), 0);

  QORUnicodeString built;
  built.BuildFromUCChar(text.ConvertToUCChar(), text.GetLengthInChar());
  EXPECT_STREQ(built.CastToCharPtr(), text.CastToCharPtr());
  EXPECT_EQ(built, text);
}

TEST(QORUnicodeString, BytesThatAreNotUtf8SurviveARoundTrip) {
  // In order: a lone byte from a one-byte encoding, a lead byte without its follower, an overlong
  // form, an encoded surrogate, a value above U+10FFFF, a sequence cut short, and bytes that
  // cannot start a character.
  for (const char* bytes :
       {"caf\xE9", "\xC3", "\xC0\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xE2\x82", "\x80\xFF"}) {
    const QORUnicodeString text(bytes);
    QORUnicodeString again;
    again.BuildFromUCChar(text.ConvertToUCChar(), text.GetLengthInChar());
    EXPECT_STREQ(again.CastToCharPtr(), bytes);
    EXPECT_EQ(again, text);
  }
  // A byte that is not UTF-8 becomes the lone unit 0xDC00 plus the byte, here 0xDCE9. Valid text
  // holds no lone low surrogate, so the way back is unambiguous.
  EXPECT_EQ(Units("caf\xE9"), u"caf\xDCE9");
  // Halves of a character that meet again are that character.
  const QORUnicodeString joined = QORUnicodeString("\xC3") + "\xA9";
  EXPECT_EQ(joined, QORUnicodeString("\xC3\xA9"));
  EXPECT_EQ(joined.GetLengthInChar(), 1);
}

TEST(QORUnicodeString, EmptyTextsAreAlike) {
  // A typed variable, so that the constructor for const char* is chosen.
  const char* none = nullptr;
  for (const QORUnicodeString& text : {QORUnicodeString(), QORUnicodeString(""), QORUnicodeString(none)}) {
    EXPECT_TRUE(text.IsEmpty() && text.IsNull());
    EXPECT_STREQ(text.ConvertToChar(), "");
    EXPECT_EQ(text, "");
    EXPECT_EQ(text.ComputeHashKey(), 0x811C9DC5u);
  }
}

TEST(QORUnicodeString, ComparesWithAndWithoutCase) {
  const QORUnicodeString text("LiberationSans-\xC3\x89.ttf");
  // Compare yields non-zero for a match, the reverse of strcmp, and ignores case even for É and é.
  // The operator == respects case.
  EXPECT_NE(text.Compare("liberationsans-\xC3\xA9.TTF"), 0);
  EXPECT_FALSE(text == "liberationsans-\xC3\xA9.TTF");
  // A mere beginning of the text is no match.
  EXPECT_EQ(text.Compare("LiberationSans-"), 0);
  EXPECT_LT(QORUnicodeString("Z"), QORUnicodeString("a"));
  EXPECT_LT(QORUnicodeString("a"), QORUnicodeString("ab"));
  // By UTF-16 units a character beyond 16 bits comes before U+FF5E.
  EXPECT_LT(QORUnicodeString("\xF0\x9F\x98\x80"), QORUnicodeString("\xEF\xBD\x9E"));
}

TEST(QORUnicodeString, SearchesAndReplaces) {
  QORUnicodeString text("one;two;one");
  EXPECT_EQ(text.FindPosition("two"), 4);
  EXPECT_EQ(text.FindPosition("three"), -1);
  EXPECT_EQ(text.FindPosition(""), -1);
  // Starting at 1 passes over the match at 0. Going backward, -1 starts at the end, and from 7 the
  // match at 8 lies too far on, so 0 is found.
  EXPECT_EQ(text.SearchSubString("one", 1), 8);
  EXPECT_EQ(text.SearchSubString("one", 20), -1);
  EXPECT_EQ(text.SearchSubString("one", -1, QORUnicodeString::SearchBackward), 8);
  EXPECT_EQ(text.SearchSubString("one", 7, QORUnicodeString::SearchBackward), 0);

  const QORUnicodeString before = text;
  // The replacement contains the text sought, so the search must go on behind it; looking at it
  // again would not end.
  EXPECT_EQ(text.ReplaceSubString("one", "oneone"), 2);
  EXPECT_EQ(text, "oneone;two;oneone");
  EXPECT_EQ(text.ReplaceSubString("oneone", ""), 2);
  EXPECT_EQ(text, ";two;");
  EXPECT_EQ(text.ReplaceSubString("", "x"), 0);
  EXPECT_EQ(before, "one;two;one");
}

TEST(QORUnicodeString, CutsAndStrips) {
  // The literal is split because b, c and d are hexadecimal digits and would otherwise be read as
  // part of \xA9.
  const QORUnicodeString text(
      "\xC3\xA9"
      "bcd");
  EXPECT_EQ(text.GetSubString(1, 2), "bc");
  EXPECT_EQ(text.GetSubString(1), "bcd");
  // Start plus length would overflow an int here, so the length has to be limited to what remains.
  EXPECT_EQ(text.GetSubString(3, std::numeric_limits<int>::max()), "d");
  EXPECT_EQ(text.GetSubString(9, 2), "");

  QORUnicodeString padded("  a b  ");
  padded.Strip(QORUnicodeString::StripTrailing);
  EXPECT_EQ(padded, "  a b");
  padded.Strip();
  EXPECT_EQ(padded, "a b");
  QORUnicodeString dots("...");
  dots.Strip(QORUnicodeString::StripBoth, u'.');
  EXPECT_TRUE(dots.IsEmpty());

  // The signs ÷ (0xF7) and × (0xD7) lie 0x20 apart just as é and É do, but are not a pair of cases
  // and must stay unchanged.
  QORUnicodeString letters("aZ\xC3\xA9\xC3\xB7\xC3\x97");  // é ÷ ×
  letters.ToUpper();
  EXPECT_EQ(letters, "AZ\xC3\x89\xC3\xB7\xC3\x97");
  letters.ToLower();
  EXPECT_EQ(letters, "az\xC3\xA9\xC3\xB7\xC3\x97");
}

TEST(QORUnicodeString, ReadsNumbers) {
  int number = 7;
  EXPECT_NE(QORUnicodeString("  -12px").ConvertToNum(&number, "%d"), 0);
  EXPECT_EQ(number, -12);
  EXPECT_NE(QORUnicodeString("+5").ConvertToNum(&number), 0);
  EXPECT_EQ(number, 5);
  // No digits, a doubled sign and values above the range of int all fail. The last check on number
  // shows that none of them touched the 5 read before.
  for (const char* text : {"", "px", "-", "+-3", "2147483648", "99999999999999999999"}) {
    EXPECT_EQ(QORUnicodeString(text).ConvertToNum(&number, "%d"), 0) << text;
  }
  // A format for another type fails, as does one with a second conversion: both would write
  // through a wrong or absent pointer.
  EXPECT_EQ(QORUnicodeString("3").ConvertToNum(&number, "%f"), 0);
  EXPECT_EQ(QORUnicodeString("3").ConvertToNum(&number, "%d%n"), 0);
  EXPECT_EQ(number, 5);

  unsigned int positive = 0;
  EXPECT_NE(QORUnicodeString("4294967295").ConvertToNum(&positive, "%u"), 0);
  EXPECT_EQ(positive, 4294967295u);
  EXPECT_NE(QORUnicodeString("0xff").ConvertToNum(&positive, "%x"), 0);
  EXPECT_EQ(positive, 255u);
  unsigned long long wide = 0;
  EXPECT_NE(QORUnicodeString("18446744073709551615").ConvertToNum(&wide, "%I64u"), 0);
  EXPECT_EQ(wide, 18446744073709551615ull);

  double real = 0;
  EXPECT_NE(QORUnicodeString("1.25e2mm").ConvertToNum(&real, "%le"), 0);
  EXPECT_EQ(real, 125.);
  float small = 1;
  // A value too small for float becomes 0 and counts as read, while one too large is a failure.
  EXPECT_NE(QORUnicodeString("1e-60").ConvertToNum(&small, "%f"), 0);
  EXPECT_EQ(small, 0.f);
  EXPECT_EQ(QORUnicodeString("1e60").ConvertToNum(&small, "%f"), 0);
}

TEST(QORUnicodeString, WritesNumbers) {
  QORUnicodeString text;
  // Checks for each number that the returned length is that of the text written.
  const auto write = [&](auto value, const char* format = nullptr) {
    const int length = text.BuildFromNum(value, format);
    EXPECT_EQ(length, text.GetLengthInChar());
    return std::string(text.CastToCharPtr());
  };
  EXPECT_EQ(write(-3), "-3");
  EXPECT_EQ(write(4294967295u), "4294967295");
  EXPECT_EQ(write(18446744073709551615ull, "%I64u"), "18446744073709551615");
  EXPECT_EQ(write(-1, "%x"), "ffffffff");
  EXPECT_EQ(write(7, "/#%04d]"), "/#0007]");
  EXPECT_EQ(write(0.1f, "%g"), "0.1");
  EXPECT_EQ(write(2.5, "%.3lf"), "2.500");

  // Each of these lacks a conversion, has one too many, does not suit an int, wants a further
  // argument, or asks for an excessive width. They return 0 and leave the text from the last
  // successful write.
  for (const char* format : {"%s", "%n", "%d %d", "plain", "%", "%*d", "%g", "%600d"}) {
    EXPECT_EQ(text.BuildFromNum(1, format), 0) << format;
  }
  EXPECT_EQ(text, "2.500");
}

TEST(QORUnicodeString, CopiesAreIndependentAcrossThreads) {
  const QORUnicodeString shared("shared between threads");
  // The hash comes from a separate text, so that the first call on shared's contents happens in
  // the threads, several of them at once.
  const uint32_t hash = QORUnicodeString(shared.CastToCharPtr()).ComputeHashKey();
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&] {
      for (int i = 0; i < 2000; ++i) {
        QORUnicodeString copy = shared;
        ASSERT_EQ(copy.ComputeHashKey(), hash);
        copy += "!";
        ASSERT_NE(copy, shared);
      }
    });
  }
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(shared, "shared between threads");
}

TEST(QORString, KeepsItsBytes) {
  QORString text("caf\xE9.dds");
  // Positions count bytes: c, a, f and 0xE9 come before the dot.
  EXPECT_EQ(text.FindPosition(".dds"), 4);
  EXPECT_EQ(text.FindPosition(""), -1);
  const QORUnicodeString wide = text.ConvertToUnicode();
  EXPECT_EQ(QORString(wide), text);
  EXPECT_EQ(text.ReplaceSubString(".dds", ""), 1);
  EXPECT_EQ(text, "caf\xE9");
  EXPECT_LT(QORString("a"), text);
  EXPECT_EQ(text + "s", QORString("caf\xE9s"));
}
