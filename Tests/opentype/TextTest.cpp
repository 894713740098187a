// Texts with fonts that are installed, and with some of our own.
#include <gmock/gmock.h>
#include <span>

#include "FontFixture.h"
#include "support/Held.h"
#include "twod/QOR2DGeometricTextGP.h"

namespace {

using testing::ElementsAre;

struct Box {
  float left = 1e9f, bottom = 1e9f, right = -1e9f, top = -1e9f;
};

class Text : public FontFixture {
 protected:
  Text() : FontFixture(true) {}

  // The extent of each contour.
  static std::vector<Box> Draw(QORFont& font, const char16_t* text, Attributes attributes) {
    QOR2DGeomTextBoundingBox box;
    const int length = int(std::char_traits<char16_t>::length(text));
    QORUnicodeString string;
    string.BuildFromUCChar(text, length);
    font.Compute2DGeomTextBoundingBox(string, attributes, box);
    const auto& lines =
        *static_cast<QOR2DGeomTextPolylineList*>(font.Show2DText(2, nullptr, length, text, attributes, box));
    std::vector<Box> result;
    // The points of all contours follow one another, so this runs on from contour to contour. A
    // letter gives as many boxes as it has contours, and an index stands for a letter just where
    // each has one.
    const float* point = lines.points;
    for (int i = 0; i < lines.polylineCount; ++i) {
      Box& contour = result.emplace_back();
      for (int k = 0; k < lines.polylinePointCounts[i]; ++k, point += 2) {
        contour.left = std::min(contour.left, point[0]), contour.right = std::max(contour.right, point[0]);
        contour.bottom = std::min(contour.bottom, point[1]), contour.top = std::max(contour.top, point[1]);
      }
    }
    return result;
  }
  static std::vector<Box> Draw(QOROpenTypeFont& font, const char16_t* text) {
    return Draw(font, text, MakeAttributes(font));
  }
  // Of what a text fills.
  static float GetArea(QOROpenTypeFont& font, const char* text) {
    Attributes attributes = MakeAttributes(font);
    QOR2DGeomTextTriPrimitiveList list;
    EXPECT_EQ(font.GetTextPolygon(text, attributes, list), S_OK);
    // The sum is the filled area only as long as no triangles overlap, since a shared part would
    // count twice.
    float area = 0;
    const int* index = list.indices;
    for (int i = 0; i < list.primitiveCount; index += list.primitiveIndexCounts[i++]) {
      const int kind = list.primitiveKinds[i];
      // Kind 4 has three numbers of its own for each triangle, so k is 2, 5, 8. Otherwise each
      // further number makes a triangle, with the first point for kind 6, else with the two points
      // before. Indices count from 1.
      for (int k = 2; k < list.primitiveIndexCounts[i]; k += kind == 4 ? 3 : 1) {
        const float* const a = list.vertices + 2 * (index[kind == 6 ? 0 : k - 2] - 1);
        const float* const b = list.vertices + 2 * (index[k - 1] - 1);
        const float* const c = list.vertices + 2 * (index[k] - 1);
        // Half the cross product. The absolute value lets triangles run either way round.
        area += std::abs((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
      }
    }
    list.Free();
    return area;
  }
};

TEST_F(Text, LettersAreKernedInTheirBox) {
  QOROpenTypeFont& font = *Get("LiberationSans-Regular.ttf");
  Attributes attributes = MakeAttributes(font);
  const auto measure = [&] {
    QOR2DGeomTextBoundingBox box;
    font.Compute2DGeomTextBoundingBox("VLT", attributes, box);
    return box.length;
  };
  const int kerning = font.GetKerningValue('L', 'T');
  // Without kerning the comparisons below would hold for nothing.
  ASSERT_LT(kerning, 0);
  const std::vector<Box> kerned = Draw(font, u"VLT", attributes);
  // The lambda sees attributes by reference, so this has to run before kerning is switched off.
  const float kernedLength = measure();
  attributes.kerning = 0;
  const std::vector<Box> plain = Draw(font, u"VLT", attributes);
  EXPECT_EQ(kerned[1].left, plain[1].left);
  EXPECT_EQ(kerned[2].left, plain[2].left + float(kerning));
  EXPECT_EQ(kernedLength, measure() + float(kerning));
}

// Fonts tell it for single pairs or for classes of letters.
TEST_F(Text, KerningOfFontsWithPositioning) {
  const auto getStep = [this](const char* name, const char16_t* pair) {
    QOROpenTypeFont& font = *Get(name);
    Attributes attributes = MakeAttributes(font);
    // The last contour belongs to the second sign, so its shift is the kerning of the pair.
    const float kerned = Draw(font, pair, attributes).back().left;
    attributes.kerning = 0;
    return kerned - Draw(font, pair, attributes).back().left;
  };
  EXPECT_EQ(getStep("DejaVuSans.ttf", u"AV"), -131);
  EXPECT_EQ(getStep("NimbusRoman-Regular.otf", u"AV"), -128);
  EXPECT_EQ(getStep("NotoSansCJK-Regular.ttc", u"AV"), -15);
  EXPECT_EQ(getStep("NotoSansCJK-Regular.ttc", u"、「"), 0) << "signs of full width keep it";
}

TEST_F(Text, KerningOfFontsThatOnlyPositionMarks) {
  const auto numbers = TestFont::Numbers;
  TestFont letters;
  const std::string box = TestFont::Draw({{{0, 0}, {0, 9}, {9, 0}}});
  const int a = letters.Add(u'a', box), b = letters.Add(u'b', box);
  letters.tables["kern"] = numbers({0, 1, 0, 20, 1, 1, 0, 0, 0, a, b, -50});
  // The header has 10 bytes, the scripts 20 and the features 12, hence the places 10, 30 and 42.
  // There are no lookups, so the pair still comes from "kern": 600 - 50 = 550. The reversed pair
  // is not listed and keeps 600.
  letters.tables["GPOS"] = numbers({1, 0, 10, 30, 42}) + numbers({1}) + "latn" +
                           numbers({8, 4, 0, 0, -1, 1, 0}) + numbers({1}) + "mark" + numbers({8, 0, 0}) +
                           numbers({0});
  QOROpenTypeFont* const font = Add("Marks.ttf", letters);
  ASSERT_TRUE(font);
  EXPECT_EQ(Draw(*font, u"ab")[1].left, 550);
  EXPECT_EQ(Draw(*font, u"ba")[1].left, 600);
}

TEST_F(Text, KernedPairsOutOfOrderAndBehindSpaces) {
  TestFont letters;
  const int a = letters.Add(u'a', TestFont::Triangle()), b = letters.Add(u'b', TestFont::Triangle());
  const int space = letters.Add(u' ', "");
  letters.tables["kern"] =
      TestFont::Numbers({0, 1, 0, 32, 1, 3, 0, 0, 0, space, a, -9, b, a, -20, a, b, -50});
  QOROpenTypeFont& font = *Add("Kerned.ttf", letters);
  EXPECT_EQ(Draw(font, u"aba")[1].left, 550);
  EXPECT_EQ(Draw(font, u"aba")[2].left, 1130);
  EXPECT_EQ(font.GetKerningValue(u' ', u'a'), -9);
  // The pair is told, but not applied behind a space; else this would be 591.
  EXPECT_EQ(Draw(font, u" a")[0].left, 600);

  QORRawCollPV pairs;
  ASSERT_EQ(QOROpenTypeFont::ReadKernTable(Open(font).get(), pairs, 0), S_OK);
  ASSERT_EQ(pairs.Size(), 3);
  // The collection keeps the order of the file and counts from 1, so this is the second pair. The
  // entries belong to the caller, who releases them with free.
  EXPECT_THAT(std::span(static_cast<int*>(pairs[2]), 3), ElementsAre(b, a, -20));
  for (void* const pair : pairs) std::free(pair);
}

// "GPOS" kerns the pairs that it knows, "kern" the others. Narrow forms are told, but not used.
TEST_F(Text, PositioningBeforeKernTable) {
  const auto numbers = TestFont::Numbers;
  TestFont letters;
  const int a = letters.Add(u'a', TestFont::Triangle()), b = letters.Add(u'b', TestFont::Triangle());
  letters.tables["kern"] = numbers({0, 1, 0, 26, 1, 2, 0, 0, 0, a, b, -50, b, a, -20});
  constexpr int single = 1, pair = 2, placementAndAdvance = 5, advance = 4;
  // The second number of each subtable is the place of the list of glyphs at its end: 5 numbers
  // before it are 10 bytes, 9 are 18 and 6 are 12.
  const std::string shift = numbers({1, 10, placementAndAdvance, -1, -2}) + numbers({1, 1, a});
  const std::string kern = numbers({1, 18, advance, 0, 1, 12}) + numbers({1, b, -100}) + numbers({1, 1, a});
  const std::string narrow = numbers({2, 12, advance, 2, -200, -300}) + numbers({2, 1, a, b, 0});
  letters.tables["GPOS"] =
      TestFont::Positioning({{"halt", single, narrow}, {"kern", single, shift}, {"kern", pair, kern}});
  QOROpenTypeFont& font = *Add("Positioned.ttf", letters);
  // The pair gives -100, and the shift of a counts with both its numbers, -1 and -2, which puts b
  // at 497. The -50 of "kern" is not added.
  EXPECT_EQ(Draw(font, u"ab")[1].left, 600 - 100 - 3);
  EXPECT_EQ(Draw(font, u"ba")[1].left, 600 - 20);
  GPOSInfo first, second;
  bool markAttachment = false;
  // The call answers E_FAIL, but has filled first all the same: -300 is the narrow form's value
  // for b, the second glyph of its range. Drawn text does not use it, or the a above would not
  // stand at 580.
  EXPECT_EQ(font.GetGPOSInfo(u'b', u'a', first, second, markAttachment), E_FAIL);
  EXPECT_EQ(first.dx, -300);
}

TEST_F(Text, MarksLieOnTheirLetters) {
  QOROpenTypeFont& font = *Get("DejaVuSans.ttf");
  const std::vector<Box> plain = Draw(font, u"Hx"), marked = Draw(font, u"H\u0301x");
  // H, the mark and x have one contour each, so the mark is box 1 and the x moves from box 1 to
  // box 2.
  ASSERT_EQ(marked.size(), 3u);
  EXPECT_GT(marked[1].bottom, marked[0].top);
  EXPECT_GT(marked[1].left, marked[0].left);
  EXPECT_LT(marked[1].right, marked[0].right);
  EXPECT_EQ(marked[2].left, plain[1].left) << "the next letter stays";
  const std::vector<Box> stacked = Draw(*Get("LiberationSans-Regular.ttf"), u"x\u0304\u0323\u0301");
  ASSERT_EQ(stacked.size(), 4u);
  EXPECT_LT(stacked[2].top, stacked[0].bottom);
  EXPECT_GT(stacked[3].bottom, stacked[1].top) << "a mark on a mark, whatever stands between";
  char glyphClass = 0;
  EXPECT_EQ(font.GetGDEFInfo(0x301, glyphClass), S_OK);
  EXPECT_EQ(glyphClass, 'm');
}

// Also with characters that other fonts have.
TEST_F(Text, StandInsFillTheirBox) {
  for (const char* const name : {"arialn.ttf", "times.ttf"}) {
    QORFont* const font = QORFont::sGetFont(name, 21000, true);
    ASSERT_TRUE(font);
    const float origin[] = {0, 0};
    const auto getMargin = [&](const char* text) {
      const Held<QOR2DGeometricTextGP> gp(
          new QOR2DGeometricTextGP(origin, text, 100, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 21000));
      QOR2DGeomTextPolylineList* lines;
      QOR2DGeomTextTriPrimitiveList* triangles;
      gp->Show(lines, triangles);
      float corners[8], right = 0;
      gp->GetBoundingBox(corners);
      for (int i = 0; i < triangles->vertexCount; ++i) right = std::max(right, triangles->vertices[2 * i]);
      return corners[2] - right;
    };
    // Both texts end with H, so the room between it and the side of the box must agree. It would
    // differ if the box took other widths for the two signs in the middle than the drawing does.
    EXPECT_NEAR(getMargin("H漢字H"), getMargin("H"), 0.5);
  }
}

TEST_F(Text, MissingCharactersComeFromOtherFonts) {
  QOROpenTypeFont &font = *Get("DejaVuSans.ttf"), &bold = *Get("DejaVuSans-Bold.ttf");
  EXPECT_EQ(font.GetGlyph(u'漢')->GetFont()._fontName, "NotoSansCJK-Regular.ttc");
  EXPECT_EQ(bold.GetGlyph(u'漢')->GetFont()._fontName, "NotoSansCJK-Bold.ttc");

  // It takes the size of its own font's capitals, and the pen goes on in the right place.
  QOROpenTypeFont& other = font.GetGlyph(u'漢')->GetFont();
  const float ratio = float(font._fontMetrics[1]) / float(other._fontMetrics[1]);
  const std::vector<Box> own = Draw(other, u"漢I"), helped = Draw(font, u"漢I");
  EXPECT_NEAR(helped[0].top, own[0].top * ratio, 0.5);
  const int advance = other.GetGlyph(u'漢')->GetOpenTypeGlyphMetrics().advance;
  EXPECT_NEAR(helped.back().left, Draw(font, u"I")[0].left + float(advance) * ratio, 0.5);

  // Old texts show the sign for missing characters, as do characters that no font has.
  const size_t missing = Draw(font, u"\uFFFE").size();
  EXPECT_EQ(Draw(font, u"漢", MakeAttributes(font, 0, 19000)).size(), missing);
  EXPECT_EQ(Draw(font, u"\U0001F600").size(), 2 * missing) << "a pair of surrogates";
}

TEST_F(Text, DistanceToTheNextFont) {
  QOROpenTypeFont &font = *Get("DejaVuSans.ttf"), &other = *Get("NotoSansCJK-Regular.ttc");
  constexpr float origin[2] = {}, height = 10, upwards = 90, ratio = 2;
  Attributes attributes;
  QORFont::sComputeGeomAttributeSet(attributes, origin, "", height, 0, 3, 1, &font, 0, upwards, 0, ratio, 0,
                                    0, 21000);
  const QORMathPoint2D end = other.GetDistanceForGlyph("漢字", &font, attributes);
  EXPECT_NEAR(end.x, 0, 1e-4);
  // 2000 is the advance of both signs together. Divided by the other font's size and multiplied by
  // height and ratio, it is a length in the drawing. The direction of 90 degrees turns it from x
  // to y.
  EXPECT_NEAR(end.y, 2000 * ratio * height / other._fontMetrics[1], 1e-3);
  EXPECT_EQ(other.GetDistanceForGlyph("漢字", nullptr, attributes).y, 0);
}

TEST_F(Text, FillsItsBoxInEveryDirection) {
  for (int i = 0; i < 8; ++i) {
    SCOPED_TRACE(i);
    // Two versions for each of four paths: 5 is path 2 with the older version.
    const int path = i / 2;
    const unsigned version = i % 2 ? 17000 : 21000;  // older texts are laid out by another class
    QORFont& font = *QORFont::sGetFont("LiberationSans-Regular.ttf", version, false);
    Attributes attributes = MakeAttributes(font, path, version);
    attributes.spacing = 0.5f;
    QOR2DGeomTextBoundingBox box;
    font.Compute2DGeomTextBoundingBox("H IH", attributes, box);
    const std::vector<Box> letters = Draw(font, u"H IH", attributes);
    ASSERT_EQ(letters.size(), 3u);
    const QOR2DBoundingBox& limits = box.boundingBox;
    for (const Box& letter : letters) {
      EXPECT_GE(letter.left, limits.xmin - 1);
      EXPECT_LE(letter.right, limits.xmax + 1);
      EXPECT_GE(letter.bottom, limits.ymin - 1);
      EXPECT_LE(letter.top, limits.ymax + 1);
    }
    const bool isColumn = path % 2 == 1;
    // Right and up lead to greater numbers. On the other two paths the starts must not rise from
    // letter to letter.
    const bool grows = path == Attributes::Right || path == Attributes::Up;
    const auto start = [&](int i) { return isColumn ? letters[i].bottom : letters[i].left; };
    EXPECT_EQ(start(0) < start(1), grows);
    EXPECT_EQ(start(1) < start(2), grows);
  }
}

TEST_F(Text, KernedFromRightToLeft) {
  TestFont letters;
  // The block is as wide as its advance, so its sides are those of the letter's room. The text is
  // 600 + 600 - 50 = 1150 long: a ends there, b starts at 0, and they share 50.
  const std::string block = TestFont::Draw({{{0, 0}, {0, 9}, {600, 0}}});
  const int a = letters.Add(u'a', block), b = letters.Add(u'b', block);
  letters.tables["kern"] = TestFont::Numbers({0, 1, 0, 20, 1, 1, 0, 0, 0, a, b, -50});
  QOROpenTypeFont& font = *Add("Kerned.ttf", letters);
  const std::vector<Box> boxes = Draw(font, u"ab", MakeAttributes(font, Attributes::Left));
  EXPECT_NEAR(boxes[0].right, 1150, 0.01);
  EXPECT_NEAR(boxes[1].left, 0, 0.01);
}

TEST_F(Text, ThaiVowelBelowItsToneMark) {
  TestFont signs;
  // Each sign has a height of its own.
  const char16_t codes[] = {0x0E19, 0x0E49, 0x0E4D, 0x0E32, 0x0E33};
  for (int i = 0; i < 5; ++i) signs.Add(codes[i], TestFont::Draw({{{0, 0}, {0, i + 1}, {9, 0}}}));
  QOROpenTypeFont* const font = Add("Thai.ttf", signs);
  ASSERT_TRUE(font);
  const auto heights = [&](const char16_t* text) {
    std::vector<float> result;
    for (const Box& box : Draw(*font, text)) result.push_back(box.top);
    return result;
  };
  // The heights 1 to 5 tell the signs apart. 0x0E33 falls into 0x0E4D and 0x0E32, with heights 3
  // and 4, and the first of these goes before the tone mark of height 2. The sign of height 5 does
  // not appear.
  EXPECT_THAT(heights(u"\u0E19\u0E49\u0E33"), ElementsAre(1, 3, 2, 4));
  // Without a tone mark nothing changes places, not even behind another vowel.
  EXPECT_THAT(heights(u"\u0E19\u0E33\u0E33"), ElementsAre(1, 3, 4, 3, 4));
}

TEST_F(Text, PartsOfALetterMayOverlap) {
  TestFont letters;
  const int box = letters.Add(u'o', TestFont::Draw({{{0, 0}, {0, 100}, {100, 100}, {100, 0}}}));
  letters.Add(u'8', TestFont::Compose({{box, 0, 0}, {box, 50, 0}}));
  // The inner contour runs the other way.
  letters.Add(u'O', TestFont::Draw({{{0, 0}, {0, 100}, {100, 100}, {100, 0}},
                                    {{25, 25}, {75, 25}, {75, 75}, {25, 75}}}));
  QOROpenTypeFont* const font = Add("Letters.ttf", letters);
  ASSERT_TRUE(font);
  EXPECT_FLOAT_EQ(GetArea(*font, "o"), 10000);
  // Two squares of 10000 that share 5000 fill 15000, and the o adds 10000. A sum of 30000 would
  // mean that the shared part is filled twice.
  EXPECT_FLOAT_EQ(GetArea(*font, "8o"), 25000);
  // The hole is left open: 100 * 100 - 50 * 50.
  EXPECT_FLOAT_EQ(GetArea(*font, "O"), 7500);
  // The font keeps these counts from the text filled last, so they are read right after the O.
  // Four points and the return to the start make five.
  EXPECT_EQ(font->polygonContourCount, 2);
  EXPECT_THAT(font->polygonContourPointCounts, ElementsAre(5, 5));
}

TEST_F(Text, SymbolsHaveTwoCodes) {
  TestFont symbols;
  symbols.encoding = 0;
  const int arrow = symbols.Add(0xF041, TestFont::Draw({{{0, 0}, {0, 9}, {9, 0}}}));
  QOROpenTypeFont* const font = Add("Symbols.ttf", symbols);
  ASSERT_TRUE(font);
  EXPECT_EQ(font->GetSfnt().GetGlyphIndexFromCmapCache(0xF041), arrow);
  // 'A' is 0x41, the symbol's code less 0xF000.
  EXPECT_EQ(font->GetSfnt().GetGlyphIndexFromCmapCache(u'A'), arrow);
  int glyphs[0x100] = {};
  EXPECT_EQ(font->GetAllGlyphIndices(glyphs, 0xF020, 0xF100), S_OK);
  // The entry stands at the code less 0xF000. Counted from the start of the range it would be
  // 0x21.
  EXPECT_EQ(glyphs[0x41], arrow);
}

TEST_F(Text, LessDetailHasFewerPoints) {
  QOROpenTypeFont& font = *Get("LiberationSans-Regular.ttf");
  Attributes attributes = MakeAttributes(font);
  QOR2DGeomTextBoundingBox box;
  const auto count = [&](int mode) {
    return static_cast<QOR2DGeomTextPolylineList*>(font.Show2DText(mode, nullptr, 1, u"o", attributes, box))
        ->pointCount;
  };
  const int fine = count(2);
  EXPECT_NEAR(count(25), fine / 2, 4);
  EXPECT_LT(count(29), fine / 5);
  // The coarser drawings in between must leave no trace in the fine one.
  EXPECT_EQ(count(2), fine);
}

}  // namespace
