/*
 * Tests a JSON value type together with its reader and its compact and indented writers. Many
 * checks parse a text into a VisJSONValue, perhaps change it, and write it again, so the expected
 * text fixes member order and number format as well. Others look at conversions, stable addresses
 * and copying on the values themselves. Long lists can be cut out and parsed element by element,
 * which must give the same document as parsing it in one go.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <random>

#include "Engine/VisJSON.h"

namespace {

VisJSONValue Parsed(const std::string& text) {
  VisJSONValue value;
  EXPECT_TRUE(VisJSONReader::Parse(text, value)) << text;
  return value;
}

std::string Rewritten(const std::string& text) {
  return VisCompactJSONWriter::Write(Parsed(text));
}

}  // namespace

TEST(VisJSONValue, WritingAccessCreatesAndReadingAccessDoesNot) {
  VisJSONValue root;
  root["list"][0] = 1;
  // An index equal to the size appends one element, and a null value turns into a list or record
  // on its first such use.
  root["list"][1u] = "two";
  root["unset"];
  root["again"] = 1;
  root["again"] = 2.5f;
  const VisJSONValue& reading = root;
  EXPECT_TRUE(!reading["missing"]["deeper"][7]);
  EXPECT_TRUE(!reading["list"][2]);
  EXPECT_EQ(VisCompactJSONWriter::Write(root), R"({"list":[1,"two"],"unset":null,"again":2.5})");
  EXPECT_EQ(root.GetMemberNames(), (std::vector<std::string>{"list", "unset", "again"}));

  // Index 5 is not the next one in a list of two, so the write is dropped. So are the two below,
  // which ask a list for a member and a number for an element.
  root["list"][5] = "behind the end";
  root["list"]["key"] = "of no record";
  root["again"][0] = "of no list";
  EXPECT_EQ(VisCompactJSONWriter::Write(root), R"({"list":[1,"two"],"unset":null,"again":2.5})");
  // The dropped writes must not end up in the shared null value.
  EXPECT_TRUE(VisJSONValue::theNULL.IsNULL());
}

TEST(VisJSONValue, ReferencesSurviveGrowthOfTheirParent) {
  for (const char* start : {"null", "[0]", "[0,1,2]"}) {
    VisJSONValue list = Parsed(start);
    VisJSONValue record;
    std::vector<VisJSONValue*> elements, members;
    for (int i = 0; i < 1000; ++i) {
      // The address is kept while the parent grows to 1000 elements, so storage that moves its
      // elements when it grows would fail the comparison below.
      elements.push_back(&list[i]);
      *elements.back() = i;
      members.push_back(&record["a member with a long name " + std::to_string(i)]);
      *members.back() = i;
    }
    const VisJSONValue copy = record;
    for (int i = 0; i < 1000; ++i) {
      ASSERT_EQ(elements[i], &list[i]);
      ASSERT_EQ(members[i], &record["a member with a long name " + std::to_string(i)]);
      ASSERT_EQ(elements[i]->AsInt(), i);
      ASSERT_EQ(copy["a member with a long name " + std::to_string(i)].AsInt(), i);
    }
    EXPECT_EQ(list.Size(), 1000u);
    EXPECT_EQ(record.Size(), 1000u);
  }
}

TEST(VisJSONValue, AssignmentFromInsideItself) {
  VisJSONValue value = Parsed(R"({"inner":{"text":"longer than a short text","list":[1,2]}})");
  VisJSONValue copied = value;
  // The source is a part of the target, so it must not be destroyed before it has been copied.
  copied = copied["inner"];
  // Here the target is a part of the source. The element has to receive the state from before the
  // assignment, with the list still [1,2].
  copied["list"][0] = copied;
  EXPECT_EQ(VisCompactJSONWriter::Write(copied["list"][0]),
            R"({"text":"longer than a short text","list":[1,2]})");
  value = std::move(value["inner"]);
  EXPECT_EQ(value["text"].AsString(), "longer than a short text");
}

TEST(VisJSONValue, KindsAndConversions) {
  // Integers are clamped to the range asked for and fractions are cut towards zero, so -2.9 gives
  // -2. A string yields the number at its start, but only as a floating-point value: " -1.5e1 mm"
  // is -15 as a double and 0 as an integer.
  struct {
    VisJSONValue value;
    int asInt;
    int64_t asLongLong;
    double asDouble;
    bool asBool;
  } const cases[] = {
      {VisJSONValue(), 0, 0, 0, false},
      {-7, -7, -7, -7, true},
      {3000000000u, std::numeric_limits<int>::max(), 3000000000, 3e9, true},
      {std::numeric_limits<uint64_t>::max(), std::numeric_limits<int>::max(),
       std::numeric_limits<int64_t>::max(), 0x1p64, true},
      {-2.9, -2, -2, -2.9, true},
      {1e300, std::numeric_limits<int>::max(), std::numeric_limits<int64_t>::max(), 1e300, true},
      {true, 1, 1, 0, true},
      {"3.2", 0, 0, 3.2, false},
      {"10.", 0, 0, 10, false},
      {" -1.5e1 mm", 0, 0, -15, false},
      {"version 4", 0, 0, 0, false},
      {"inf", 0, 0, 0, false},
      {VisJSONValue::listKind, 0, 0, 0, false},
  };
  for (const auto& [value, asInt, asLongLong, asDouble, asBool] : cases) {
    SCOPED_TRACE(VisCompactJSONWriter::Write(value));
    EXPECT_EQ(value.AsInt(), asInt);
    EXPECT_EQ(value.AsLongLong(), asLongLong);
    EXPECT_EQ(value.AsDouble(), asDouble);
    EXPECT_EQ(value.AsFloat(), static_cast<float>(asDouble));
    EXPECT_EQ(value.AsBool(), asBool);
  }
  EXPECT_FALSE(VisJSONValue(3000000000u).IsInt());
  EXPECT_TRUE(VisJSONValue(3000000000u).IsLongLong());
  EXPECT_FALSE(VisJSONValue(std::numeric_limits<uint64_t>::max()).IsLongLong());
  EXPECT_TRUE(Parsed("1").IsFloat());
  EXPECT_FALSE(Parsed("1.0").IsInt());
  EXPECT_EQ(Parsed("1").GetValueType(), VisJSONValue::intValue);
  EXPECT_EQ(VisJSONValue(5).AsString(), "");
  EXPECT_TRUE(Parsed("[]").IsEmpty() && Parsed("{}").IsEmpty() && VisJSONValue().IsEmpty());
  EXPECT_FALSE(VisJSONValue("").IsEmpty());
}

TEST(VisJSONReader, AcceptsAndRewrites) {
  // A repeated name keeps its first place but takes the last value. 18446744073709551615 is the
  // largest unsigned 64-bit integer; one more becomes a double and is written with .0 at its end.
  // 1e-400 falls to 0.0, and 1e400, too large for a double, is written as null.
  const std::pair<const char*, const char*> cases[] = {
      {" { \"b\" : [ 1 , -0.5 , true , null ] , \"a\" : { } } ", R"({"b":[1,-0.5,true,null],"a":{}})"},
      {R"({"a":1,"b":2,"a":3})", R"({"a":3,"b":2})"},
      {R"("\u00e9\u20AC\uD83D\uDE00\/\u0041")", "\"\u00e9\u20AC\U0001F600/A\""},
      {R"("\u0000\u001f\"\\\b\f\n\r\t")", R"("\u0000\u001f\"\\\b\f\n\r\t")"},
      {"\"not UTF-8: \xE9\"", "\"not UTF-8: \xE9\""},
      {"\xEF\xBB\xBF[]", "[]"},
      {"[9223372036854775807,-9223372036854775808,18446744073709551615]",
       "[9223372036854775807,-9223372036854775808,18446744073709551615]"},
      {"[18446744073709551616,1E2,1e-400,1e400]", "[18446744073709551616.0,100.0,0.0,null]"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(Rewritten(text), expected);
}

TEST(VisJSONReader, RefusesWhatIsNoWholeDocument) {
  const std::string cases[] = {"",
                               " ",
                               "[1,]",
                               "[1",
                               "{\"a\" 1}",
                               "{\"a\":}",
                               "{a:1}",
                               "{\"a\":1,}",
                               "{1:2}",
                               "[] []",
                               "01",
                               "-",
                               "+1",
                               "1.",
                               ".5",
                               "1e",
                               "1e+",
                               "0x10",
                               "tru",
                               "nul",
                               "NaN",
                               "'a'",
                               "\"a",
                               "\"\\x\"",
                               "\"\\u12G4\"",
                               "\"\\u12",
                               "\"\\uD800\"",
                               "\"\\uDC00\\uD800\"",
                               "\"line\nend\"",
                               "[1]//",
                               std::string("[1]\0", 4),
                               std::string("\"a\0b\"", 5)};
  for (const std::string& text : cases) {
    // Starts as a number, which shows that a refusal resets it to null.
    VisJSONValue value = 1;
    EXPECT_FALSE(VisJSONReader::Parse(text, value)) << text;
    EXPECT_TRUE(value.IsNULL()) << text;
  }
}

// Whatever happens to a document, cut into elements it is valid or not as it is in one piece.
TEST(VisJSONReader, CutsLongListsIntoElements) {
  // The nodes inside nodes2 must not be mistaken for the list of that name in the outermost
  // record.
  const std::string whole =
      R"({"a": [1], "nodes": [ {"b":"}\\\"{", "c": [{}, [2.5]]} , {"\u0041":null},7,"x" ,[ {} ]], "nodes2": {"nodes": [3]}, "d": []})";
  const auto read = [](const std::string& text, VisJSONValue& value) {
    // The lists are named in another order than in the document. The texts compared below keep the
    // order of members, so Parse has to leave a cut list's member in its place.
    VisJSONReader::LongList lists[] = {{"d"}, {"nodes"}, {"missing"}};
    bool isValid = VisJSONReader::Parse(text, value, lists);
    EXPECT_FALSE(lists[2].isFound);
    for (const VisJSONReader::LongList& list : lists) {
      // Makes a list even where there are no elements to add, as for d.
      if (isValid && list.isFound) value[list.name] = VisJSONValue::listKind;
      for (size_t i = 0; isValid && i < list.elements.size(); ++i)
        isValid = VisJSONReader::ParseElement(list.elements[i], value[list.name][i]);
    }
    return isValid;
  };
  std::mt19937 random;
  int validCount = 0;
  for (int i = 0; i < 20000; ++i) {
    std::string text = whole;
    // The first pass takes the text as it is. The others make one or two edits, each replacing a
    // character by one from the same text or erasing up to three.
    for (int edits = i == 0 ? 0 : 1 + static_cast<int>(random() % 2); edits > 0; --edits) {
      const size_t at = random() % text.size();
      random() % 3 ? void(text[at] = whole[random() % whole.size()]) : void(text.erase(at, random() % 4));
    }
    VisJSONValue atOnce, cut;
    const bool isValid = VisJSONReader::Parse(text, atOnce);
    ASSERT_EQ(read(text, cut), isValid) << text;
    if (!isValid) continue;
    ASSERT_EQ(VisCompactJSONWriter::Write(cut), VisCompactJSONWriter::Write(atOnce)) << text;
    ++validCount;
  }
  // Makes sure that enough edited texts stay valid for their contents to be compared, and not just
  // the verdicts.
  EXPECT_GT(validCount, 1000);
}

TEST(VisJSONReader, LimitsNesting) {
  const auto nested = [](int levels) { return std::string(levels, '[') + std::string(levels, ']'); };
  VisJSONValue value;
  EXPECT_TRUE(VisJSONReader::Parse(nested(512), value));
  EXPECT_FALSE(VisJSONReader::Parse(nested(513), value));
  // The limit has to end the descent early, since one level of recursion for each of a million
  // brackets could exhaust the stack.
  EXPECT_FALSE(VisJSONReader::Parse(std::string(1000000, '['), value));
}

TEST(VisJSONReader, NumbersAreTheNearestFloatAndDouble) {
  // The double nearest to the first lies exactly between two floats.
  const char* texts[] = {"1.00000017881393432617187499",
                         "1.00000017881393421514957253748434595763683319091796875001",
                         "0.1",
                         "123456789012345678901234567890.5",
                         "7.038531e-26",
                         "1.17549435e-38",
                         "1e-45",
                         "1e23",
                         "4.9e-324",
                         "3.4028235677973366e38",
                         "2.2250738585072011e-308",
                         "9007199254740993.0"};
  for (const char* text : texts) {
    EXPECT_EQ(Parsed(text).AsDouble(), std::strtod(text, nullptr)) << text;
    // The float has to be rounded from the text and not from the double. The first text is just
    // below 1 + 1.5 · 2^-23, and its nearest double is that midpoint. Rounding this to even gives
    // 1 + 2^-22, but the float nearest to the text is 1 + 2^-23.
    EXPECT_EQ(Parsed(text).AsFloat(), std::strtof(text, nullptr)) << text;
  }
}

TEST(VisJSONWriter, NumbersPrintInTheirOwnPrecision) {
  VisJSONValue list;
  const VisJSONValue values[] = {0.1f, 0.1, 1.0f, -0.0, 1e10f, 2, uint8_t{200}, std::nan(""), HUGE_VALF};
  for (const VisJSONValue& value : values) list[list.Size()] = value;
  // 0.1f is written with the digits that a float needs, not as the longer double of the same
  // value. Whole floating-point values keep a .0 or an exponent, which stops them from reading
  // back as integers. JSON has no NaN or infinity, hence null.
  EXPECT_EQ(VisCompactJSONWriter::Write(list), "[0.1,0.1,1.0,-0.0,1e+10,2,200,null,null]");
}

TEST(VisJSONWriter, IndentedLayout) {
  EXPECT_EQ(VisFancyJSONWriter::Write(Parsed(R"({"a":[1,{"b":[]}],"c":{}})")),
            "{\n  \"a\": [\n    1,\n    {\n      \"b\": []\n    }\n  ],\n  \"c\": {}\n}");
}
