/*
 * Checks that the JSON writer and parser agree, that tables of custom line types and weights come
 * back from their own documents, and how layer overrides are told apart. The table tests fill one
 * table, turn it into text with Save, read that into a second table and compare the two.
 * nlohmann's parser reads the same text independently, so a mistake shared by the library's writer
 * and reader would still show.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include "System/QORUnicodeString.h"
#include "json/QORJSONObject.h"
#include "json/QORJSONParser.h"
#include "linetypes/QORAdvancedLayer.h"
#include "linetypes/QORCustomLineTables.h"
#include "support/Held.h"

using testing::ElementsAre;

namespace {

constexpr float Vertices[] = {0, 0, 0, 1.5f, 0, 0.123456f, 0, 1, 0};

// Puts a dash before an arrow. The arrow is added first and the dash then inserted at 0, so the
// arrow is the last segment, which is the one the nlohmann check sees.
QORCustomLineType MakeType(float originX) {
  constexpr uint32_t counts[] = {2, 1}, triangle[] = {0, 1, 2};
  QORLinePatternSegment dash, arrow;
  dash.SetLength(0.1f);
  dash.SetLineShape(QORLineShapePolylines(2, counts, Vertices));
  arrow.SetLineShape(QORLineShapeTriangles(triangle, 1, Vertices, 3));
  arrow.SetUpRight(false);
  arrow.SetMatrix({QORMathVector2Df(0, 2), QORMathVector2Df(-2, 0), QORMathPoint2Df(originX, 4)});
  QORCustomLineType type;
  type.AddSegment(arrow);
  type.InsertSegment(dash, 0);
  return type;
}

std::string Save(const auto& table) {
  QORUnicodeString document;
  EXPECT_EQ(table.Stream(document), S_OK);
  return document.ConvertToChar();
}

}  // namespace

TEST(QORJSON, WritesItsLayoutAndReadsItBack) {
  const std::string path = R"(\\server//a "b" /*c*/)";
  QORJSONObject root;
  // child already sits in root as "A", and root can't go inside itself. The expected text has
  // neither "again" nor "itself", so both calls add nothing while the chain still reaches "path".
  QORJSONObject& child = root.AddFloat("Version", 0.1f).AddNewChild("A");
  root.AddChild("again", &child).AddChild("itself", &root).AddString("path", path);
  root.AddFloats("floats", std::array{5e8f, 1e9f, INFINITY, NAN, 1.5e-7f});
  std::string text;
  root.Write(text);
  EXPECT_EQ(text,
            "{\n\"Version\" : 0.100000,\n\"A\" : {\n\n},\n"
            R"("path" : "\\\\server//a \"b\" /*c*/",)"
            "\n\"floats\" : [500000000.000000, 1.000000e+09, null, null, 1.500000e-07]\n}");

  QORJSONParser parser(1);
  std::string read;
  float floats[] = {7, 7, 7, 7, 7, 7};
  EXPECT_EQ(parser.Parse(text.c_str()), S_OK);
  parser.GetString(parser.Root, "path", read);
  parser.GetFloatArray(parser.Root, "floats", floats, 6);
  EXPECT_EQ(read, path);
  EXPECT_THAT(floats, ElementsAre(5e8f, 1e9f, 0, 0, 1.5e-7f, 7));
}

TEST(QORJSON, ReadsCommentsOddNumbersAndWhatItCanOfFaults) {
  QORJSONParser parser, strict(1);
  ASSERT_EQ(
      strict.Parse("{ // one\n\"n\" /*/ : [1.5e1, -3E2, 0.1234567890123, 1e99, 1e-99, -nan] /* two */ }"),
      S_OK);
  float floats[6];
  uint32_t ints[3];
  strict.GetFloatArray(strict.Root, "n", floats, 6);
  strict.GetIntArray(strict.Root, "n", ints, 3);
  // In an array, numbers that don't fit a float read as 0, like -nan. As an integer 1.5e1 gives 10
  // and not 15, as if .5 were dropped before the exponent applies.
  EXPECT_THAT(floats, ElementsAre(15, -300, 0.1234567890123f, 0, 0, 0));
  EXPECT_THAT(ints, ElementsAre(10, static_cast<uint32_t>(-300), 0));

  // Read on its own, the same overflow is an error and leaves the caller's value alone.
  float length = 7;
  parser.Parse(R"({"length": 1e99})");
  EXPECT_TRUE(parser.GetFloat(parser.Root, "length", length) == E_FAIL && length == 7);

  for (const char* const faulty : {R"({"a" 1})", R"({"a": 1x5})", "[1, 2", R"({"a": "b\)", "{1: 2}", "{/*"}) {
    EXPECT_EQ(parser.Parse(faulty), S_OK) << faulty;
    EXPECT_EQ(strict.Parse(faulty), E_FAIL) << faulty;
  }
  EXPECT_EQ(parser.Parse(std::string(512, '[').c_str()), S_OK);
  EXPECT_EQ(parser.Parse(std::string(100000, '[').c_str()), E_FAIL);
  EXPECT_EQ(parser.GetName(12345678), nullptr);
}

TEST(QORCustomLineTypeTable, ComesBackFromADocumentThatOthersRead) {
  QORCustomLineTypeTable table, read;
  std::vector<uint32_t> ids;
  for (const float origin : {3, 5, 3}) table.AddCustomLineType(MakeType(origin), ids.emplace_back());
  EXPECT_THAT(ids, ElementsAre(0, 1, 0));
  EXPECT_EQ(table.SetCustomLineType(2, {}), S_FALSE);

  const std::string document = Save(table);
  float version = 0;
  for (int i = 0; i < 2; ++i) EXPECT_EQ(read.UnStream(document.c_str(), version), S_OK);
  EXPECT_TRUE(read.IsEqual(table));

  // Of members with one name it keeps the last.
  const auto segment =
      nlohmann::json::parse(document)["CustomLineTypeTable"]["CustomLineType"]["LinePatternSegment"];
  // The last type has origin 5, since the second 3 was merged with the first. The matrix is
  // written as 16 numbers, four per group: x axis (0, 2), y axis (-2, 0), then origin (5, 4).
  EXPECT_EQ(segment["3x3Matrix"], nlohmann::json({0, 2, 0, 0, -2, 0, 0, 0, 5, 4, 1, 0, 0, 0, 0, 1}));
  EXPECT_EQ(segment["LineShapeTriangles"]["Vertices"][5], 0.123456);
  EXPECT_EQ(segment["UpRight"], false);
}

TEST(QORCustomLineTypeTable, KeepsPlainDashesAndGaps) {
  QORCustomLineTypeTable table, read;
  for (const float length : {5, 7}) {
    QORLinePatternSegment gap;
    gap.SetLength(length);
    QORCustomLineType dashed = MakeType(length), plain;
    dashed.InsertSegment(gap, 1);
    plain.AddSegment(gap);
    uint32_t id;
    table.AddCustomLineType(plain, id);
    table.AddCustomLineType(dashed, id);
  }
  QORCustomLineType first;
  table.GetCustomLineType(0, first);
  // Two ids now hold equal types. Adding would have merged them, but reading must keep both, or
  // later ids would shift.
  table.SetCustomLineType(1, first);
  float version;
  EXPECT_EQ(read.UnStream(Save(table).c_str(), version), S_OK);
  EXPECT_TRUE(read.IsEqual(table));
}

TEST(QORCustomLineTypeTable, RefusesWhatDoesNotAddUp) {
  QORCustomLineTypeTable table;
  uint32_t id;
  table.AddCustomLineType(MakeType(3), id);
  // In [4, -1] the counts still sum to 3, and 1431655766 * 3 is 2^32 + 2, which wraps to 2 in 32
  // bits, so a check of totals alone would pass them. Index 3 is one past the last vertex.
  const std::pair<std::string, std::string> damages[] = {
      {"\"Version\" : 0.1", "\"Version\" : 0.2"},
      {"\"NbPolylines\" : 2", "\"NbPolylines\" : 2000000000"},
      {"[2, 1]", "[2, 2]"},
      {"[2, 1]", "[4, -1]"},
      {"\"NbVertices\" : 3", "\"NbVertices\" : 1431655766"},
      {"[0, 1, 2]", "[0, 1, 3]"},
      {"\"Length\"", "\"First\" : 1, \"Length\""},
      {"\"UpRight\" : true", "\"UpRight\" : 1"}};
  for (const auto& [sound, damaged] : damages) {
    std::string document = Save(table);
    // If the piece isn't found, replace throws on npos, so a changed output format can't leave a
    // case undamaged and unnoticed.
    document.replace(document.find(sound), sound.size(), damaged);
    QORCustomLineTypeTable read;
    float version;
    EXPECT_EQ(read.UnStream(document.c_str(), version), E_FAIL) << damaged;
    EXPECT_EQ(read.GetNumberOfCustomLineTypes(), 0u);
  }
}

TEST(QORCustomLineWeightTable, ComesBackFromItsDocument) {
  QORCustomLineWeightTable table, read;
  QORCustomLineWeight weight;
  weight.SetPixelWidth(65535);
  weight.SetPrintWidth(0.35f);
  uint32_t id;
  table.AddCustomLineWeight({}, id);
  table.AddCustomLineWeight(weight, id);
  float version;
  EXPECT_EQ(read.UnStream(Save(table).c_str(), version), S_OK);
  EXPECT_TRUE(read.IsEqual(table));
  EXPECT_EQ(nlohmann::json::parse(Save(table))["CustomLineWeightTable"]["CustomLineWeight"]["pixelWidth"],
            65535);
}

TEST(QORCustomLineWeightTable, FindsAWeightAmongManyAndByItsPresentWidth) {
  QORCustomLineWeightTable table;
  const auto add = [&](uint16_t pixelWidth, float printWidth) {
    QORCustomLineWeight weight;
    weight.SetPixelWidth(pixelWidth);
    weight.SetPrintWidth(printWidth);
    uint32_t id;
    table.AddCustomLineWeight(weight, id);
    return id;
  };
  // Comparing each with all others would take long.
  constexpr uint32_t Count = 200'000;
  // Each pair of widths is different, and its id is print width * 1000 + pixel width: (7, 123)
  // gets 123007.
  for (uint32_t i = 0; i < Count; ++i) add(i % 1000, static_cast<float>(i / 1000));
  EXPECT_EQ(table.GetNumberOfCustomLineWeights(), Count);
  EXPECT_EQ(add(7, 123), 123007u);
  // -0.0f equals 0.0f but has other bits, so a lookup by bits would miss id 7.
  EXPECT_EQ(add(7, -0.0f), 7u);

  QORCustomLineWeight weight;
  table.GetCustomLineWeight(123007, weight);
  // Entry 5 changes from (5, 0) to (7, 123). Lookups must follow: the old pair is no longer found
  // and gets a new id.
  table.SetCustomLineWeight(5, weight);
  EXPECT_EQ(add(7, 123), 5u);  // the first of two
  EXPECT_EQ(add(5, 0), Count);
}

TEST(QORAdvancedLayer, KeepsItsRangesAndOverridesDifferByTheirLayer) {
  QORAdvancedLayerOverride change;
  QORAdvancedLayer& layer = change.GetAdvancedLayerOverride();
  // 300 leaves red at 0, neither clamped to 255 nor wrapped to 44, while the valid blue is still
  // taken.
  layer.SetColorRGB(300, 20, 30);
  layer.SetTransparency(150);
  layer.SetLineWeight(26);
  unsigned red, blue;
  layer.GetColorRGB(&red, nullptr, &blue);
  EXPECT_THAT((std::array<unsigned, 4>{red, blue, layer.GetTransparency(), layer.GetLineWeight()}),
              ElementsAre(0, 30, 1, 1));

  const Held<QORAdvancedLayerOverrideFilter> filter(new QORAdvancedLayerOverrideFilter);
  uint32_t id;
  for (const uint32_t number : {1, 2, 1}) {
    change.SetLayerNumber(number);
    filter->AddLayerOverride(change, id);
  }
  const Held<QORAdvancedLayerOverrideFilter> copy(new QORAdvancedLayerOverrideFilter(*filter));
  filter->Empty();
  EXPECT_EQ(copy->GetNumberOfLayerOverrides(), 2u);
  EXPECT_EQ(filter->GetLayerOverride(0, change), E_FAIL);
}
