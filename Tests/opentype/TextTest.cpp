// Texts with fonts that are installed, and with some of our own.
#include <gmock/gmock.h>

#include "TestFont.h"
#include "opentype/QOROpenTypeFont.h"
#include "support/FontEnvironment.h"

namespace {

using Attributes = QOR2DGeomTextAttributeSet;
using testing::ElementsAre;

struct Box {
  float left = 1e9f, bottom = 1e9f, right = -1e9f, top = -1e9f;
};

class Text : public testing::Test {
 protected:
  QOROpenTypeFont* Get(const char* name) const {
    return dynamic_cast<QOROpenTypeFont*>(QORFont::sGetFont(name, 21000, false));
  }
  QOROpenTypeFont* Add(const char* name, TestFont font) const {
    environment.Write(std::string("Fonts/") + name, font.Build());
    QORFont::sResetEnvironment();
    return Get(name);
  }
  // From (0, 0), one unit for a font unit.
  static Attributes MakeAttributes(const QORFont& font, int path = 0, unsigned version = 21000) {
    constexpr float origin[2] = {};
    constexpr int alwaysKerned = 1;
    Attributes attributes;
    QORFont::sComputeGeomAttributeSet(attributes, origin, "", font._fontMetrics[1], 0, 3, 1, &font, path, 0,
                                      0, 1, 0, alwaysKerned, version);
    return attributes;
  }
  // The extent of each contour.
  static std::vector<Box> Draw(QOROpenTypeFont& font, const char16_t* text, Attributes attributes) {
    QOR2DGeomTextBoundingBox box;
    const int length = int(std::char_traits<char16_t>::length(text));
    QORUnicodeString string;
    string.BuildFromUCChar(text, length);
    font.Compute2DGeomTextBoundingBox(string, attributes, box);
    const auto& lines =
        *static_cast<QOR2DGeomTextPolylineList*>(font.Show2DText(2, nullptr, length, text, attributes, box));
    std::vector<Box> result;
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
    float area = 0;
    const int* index = list.indices;
    for (int i = 0; i < list.primitiveCount; index += list.primitiveIndexCounts[i++]) {
      const int kind = list.primitiveKinds[i];
      for (int k = 2; k < list.primitiveIndexCounts[i]; k += kind == 4 ? 3 : 1) {
        const float* const a = list.vertices + 2 * (index[kind == 6 ? 0 : k - 2] - 1);
        const float* const b = list.vertices + 2 * (index[k - 1] - 1);
        const float* const c = list.vertices + 2 * (index[k] - 1);
        area += std::abs((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
      }
    }
    list.Free();
    return area;
  }

  const FontEnvironment environment{true};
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
  ASSERT_LT(kerning, 0);
  const std::vector<Box> kerned = Draw(font, u"VLT", attributes);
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
  letters.tables["GPOS"] = numbers({1, 0, 10, 30, 42}) + numbers({1}) + "latn" +
                           numbers({8, 4, 0, 0, -1, 1, 0}) + numbers({1}) + "mark" + numbers({8, 0, 0}) +
                           numbers({0});
  QOROpenTypeFont* const font = Add("Marks.ttf", letters);
  ASSERT_TRUE(font);
  EXPECT_EQ(Draw(*font, u"ab")[1].left, 550);
  EXPECT_EQ(Draw(*font, u"ba")[1].left, 600);
}

TEST_F(Text, MarksLieOnTheirLetters) {
  QOROpenTypeFont& font = *Get("DejaVuSans.ttf");
  const std::vector<Box> plain = Draw(font, u"Mx"), marked = Draw(font, u"M\u0301x");
  ASSERT_EQ(marked.size(), 3u);
  EXPECT_GT(marked[1].bottom, marked[0].top);
  EXPECT_GT(marked[1].left, marked[0].left);
  EXPECT_LT(marked[1].right, marked[0].right);
  EXPECT_EQ(marked[2].left, plain[1].left) << "the next letter stays";
}

TEST_F(Text, MissingCharactersComeFromOtherFonts) {
  QOROpenTypeFont &font = *Get("DejaVuSans.ttf"), &bold = *Get("DejaVuSans-Bold.ttf");
  EXPECT_EQ(font.GetGlyph(u'漢').GetFont()._fontName, "NotoSansCJK-Regular.ttc");
  EXPECT_EQ(bold.GetGlyph(u'漢').GetFont()._fontName, "NotoSansCJK-Bold.ttc");

  // It takes the size of its own font's capitals, and the pen goes on in the right place.
  QOROpenTypeFont& other = font.GetGlyph(u'漢').GetFont();
  const float ratio = float(font._fontMetrics[1]) / float(other._fontMetrics[1]);
  const std::vector<Box> own = Draw(other, u"漢I"), helped = Draw(font, u"漢I");
  EXPECT_NEAR(helped[0].top, own[0].top * ratio, 0.5);
  const int advance = other.GetGlyph(u'漢').GetOpenTypeGlyphMetrics().advance;
  EXPECT_NEAR(helped.back().left, Draw(font, u"I")[0].left + float(advance) * ratio, 0.5);

  // Old texts show the sign for missing characters, as do characters that no font has.
  const size_t missing = Draw(font, u"\uFFFE").size();
  EXPECT_EQ(Draw(font, u"漢", MakeAttributes(font, 0, 19000)).size(), missing);
  EXPECT_EQ(Draw(font, u"\U0001F600").size(), 2 * missing) << "a pair of surrogates";
}

TEST_F(Text, FillsItsBoxInEveryDirection) {
  QOROpenTypeFont& font = *Get("LiberationSans-Regular.ttf");
  for (int path = 0; path < 4; ++path) {
    SCOPED_TRACE(path);
    Attributes attributes = MakeAttributes(font, path);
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
    const bool grows = path == Attributes::Right || path == Attributes::Up;
    const auto start = [&](int i) { return isColumn ? letters[i].bottom : letters[i].left; };
    EXPECT_EQ(start(0) < start(1), grows);
    EXPECT_EQ(start(1) < start(2), grows);
  }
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
  EXPECT_THAT(heights(u"\u0E19\u0E49\u0E33"), ElementsAre(1, 3, 2, 4));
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
  EXPECT_FLOAT_EQ(GetArea(*font, "8o"), 25000);
  EXPECT_FLOAT_EQ(GetArea(*font, "O"), 7500);
}

TEST_F(Text, SymbolsHaveTwoCodes) {
  TestFont symbols;
  symbols.encoding = 0;
  const int arrow = symbols.Add(0xF041, TestFont::Draw({{{0, 0}, {0, 9}, {9, 0}}}));
  QOROpenTypeFont* const font = Add("Symbols.ttf", symbols);
  ASSERT_TRUE(font);
  EXPECT_EQ(font->GetSfnt().GetGlyphIndex(0xF041), arrow);
  EXPECT_EQ(font->GetSfnt().GetGlyphIndex(u'A'), arrow);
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
  EXPECT_EQ(count(2), fine);
}

// Applications get points that say how they are joined.
TEST_F(Text, OutlinePointsForApplications) {
  TestFont letters;
  const int part = letters.Add(u'a', TestFont::Draw({{{1, 2}, {1, 9}, {5, 9, false}, {8, 2}},
                                                     {{0, 0}, {3, 3, false}, {6, 0, false}}}));
  letters.Add(u'b', TestFont::Compose({{part, 0, 0}, {part, 10, 20}}));
  QOROpenTypeFont* const font = Add("Letters.ttf", letters);
  ASSERT_TRUE(font);
  const std::vector<GlyphOutlinePoint> points = font->GetGlyphOutlineW(u'b');
  ASSERT_EQ(points.size(), 14u);
  const int flags[] = {0x41, 0x0C, 0x10, 0xA1, 0x14C, 0x10, 0x90};
  for (int i = 0; i < 14; ++i) EXPECT_EQ(points[i].flags, flags[i % 7]) << i;
  EXPECT_EQ(points[1].y, 7) << "from the point before";
  EXPECT_EQ(points[7].x, 11) << "from the origin, at the start of a part";
  bool isComposite;
  std::vector<int> contours;
  font->GetGlyphCompositeInfo(u'b', isComposite, contours);
  EXPECT_TRUE(isComposite);
  EXPECT_THAT(contours, ElementsAre(2, 2));

  QOROpenTypeFont& cubic = *Get("NimbusRoman-Regular.otf");
  const std::vector<GlyphOutlinePoint> bar = cubic.GetGlyphOutlineW(u'|');
  ASSERT_EQ(bar.size(), 5u);
  EXPECT_EQ(bar[0].flags, 0x41);
  EXPECT_EQ(bar[3].flags, 0x05);
  EXPECT_EQ(bar[4].flags, 0x84);
}

}  // namespace
