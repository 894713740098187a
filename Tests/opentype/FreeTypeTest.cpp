// Compares what we read of the fonts that are installed with what FreeType reads.
#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "fonts/QORFontMetrics.h"
#include "opentype/QOROpenTypeFont.h"
#include "support/FontEnvironment.h"

namespace {

// One installed font under both names: the one our registry knows and the number of the face that
// FreeType opens in the same file. The two have to agree, as in "_3" and 3.
struct FontCase {
  const char* name;
  int face;
  // Whether FreeType is expected to kern at least one of the sampled pairs.
  bool hasKernTable;
};

// Opens the same font twice, with our code in the constructor and with FreeType in SetUp(), for
// the tests to ask both the same questions in font units.
class FreeTypeComparison : public testing::TestWithParam<FontCase> {
 protected:
  // The cast gives null for a font that is missing or of another kind, which SetUp() reports.
  FreeTypeComparison()
      : font(dynamic_cast<QOROpenTypeFont*>(QORFont::sGetFont(GetParam().name, 21000, false))) {}
  void SetUp() override {
    ASSERT_TRUE(font);
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    ASSERT_EQ(FT_New_Face(library, font->_fontFilePath.c_str(), GetParam().face, &face), 0);
  }
  // Runs even if SetUp() failed halfway, so the handles may be null, which FreeType answers with
  // an error. The face goes first: closing the library frees its faces, and the face would then be
  // freed twice.
  void TearDown() override {
    FT_Done_Face(face);
    FT_Done_FreeType(library);
  }

  // Has to be declared before the font: members are initialized in this order, and the font is
  // looked up in this environment.
  const FontEnvironment environment{true};
  QOROpenTypeFont* const font;
  FT_Library library = nullptr;
  FT_Face face = nullptr;
};

// Lines without points that repeat; curves in ten pieces.
class Lines {
 public:
  // The two zeros at the end of the table leave coordinates unshifted. MoveTo() closes the contour
  // before it, so only the last one is left to close here.
  explicit Lines(FT_Outline& outline) {
    static constexpr FT_Outline_Funcs functions = {MoveTo, LineTo, ConicTo, CubicTo, 0, 0};
    FT_Outline_Decompose(&outline, &functions, this);
    Close();
  }
  explicit Lines(const QOR2DGeomTextPolylineList& list) {
    // The points of the polylines lie in one array, x and y in turn, so the pointer runs on from
    // one polyline to the next.
    const float* point = list.points;
    for (int i = 0; i < list.polylineCount; ++i) {
      Close();
      _contours.emplace_back();
      for (int k = 0; k < list.polylinePointCounts[i]; ++k, point += 2) Add(point[0], point[1]);
    }
    Close();
  }

  // Contours must match in number and order, and their points one by one, so the same shape
  // started at another point isn't near.
  bool IsNear(const Lines& other, double tolerance) const {
    const auto isNear = [&](const Point& a, const Point& b) {
      return std::abs(a.first - b.first) <= tolerance && std::abs(a.second - b.second) <= tolerance;
    };
    return std::equal(_contours.begin(), _contours.end(), other._contours.begin(), other._contours.end(),
                      [&](const auto& a, const auto& b) {
                        return std::equal(a.begin(), a.end(), b.begin(), b.end(), isNear);
                      });
  }

 private:
  using Point = std::pair<double, double>;

  // Needs an open contour, since it looks at the last one. Only exact repeats of the point before
  // are left out.
  void Add(double x, double y) {
    if (_contours.back().empty() || _contours.back().back() != Point(x, y))
      _contours.back().emplace_back(x, y);
  }
  // Takes off the points at the end that repeat the start: (0, 0), (0, 9), (9, 0), (0, 0) keeps
  // three. A contour that shrinks to one point draws nothing and is dropped. Closing twice does no
  // harm.
  void Close() {
    if (_contours.empty()) return;
    std::vector<Point>& contour = _contours.back();
    while (contour.size() > 1 && contour.front() == contour.back()) contour.pop_back();
    if (contour.size() == 1) _contours.pop_back();
  }
  // Adds the points at t = 1/pieces, 2/pieces up to 1. The start isn't added, being the end of the
  // segment before. The curve is called once for each axis, which it gets as a pointer to member
  // to pick x or y of its control points.
  template <class Curve>
  int Draw(int pieces, const FT_Vector& to, const Curve& curve) {
    for (int i = 1; i <= pieces; ++i) {
      const double t = double(i) / pieces;
      Add(curve(_pen.x, to.x, &FT_Vector::x, t), curve(_pen.y, to.y, &FT_Vector::y, t));
    }
    // Only now, as each point above is reckoned from the old position. The 0 tells FreeType to go
    // on.
    _pen = to;
    return 0;
  }
  // The start of a contour is added as a line of one piece, which yields just its end.
  static int MoveTo(const FT_Vector* to, void* data) {
    Lines& lines = *static_cast<Lines*>(data);
    lines.Close();
    lines._contours.emplace_back();
    return LineTo(to, data);
  }
  static int LineTo(const FT_Vector* to, void* data) {
    return static_cast<Lines*>(data)->Draw(1, *to, [](FT_Pos, FT_Pos b, auto, double) { return double(b); });
  }
  // The number of pieces has to be that of our own polylines, or IsNear() would compare lists of
  // different length. From 0 to 0 with the control point at 10, the middle is 2 * 0.5 * 0.5 * 10 =
  // 5.
  static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* data) {
    return static_cast<Lines*>(data)->Draw(10, *to, [&](FT_Pos a, FT_Pos b, auto axis, double t) {
      return (1 - t) * (1 - t) * a + 2 * t * (1 - t) * (control->*axis) + t * t * b;
    });
  }
  static int CubicTo(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* data) {
    return static_cast<Lines*>(data)->Draw(10, *to, [&](FT_Pos a, FT_Pos b, auto axis, double t) {
      const double s = 1 - t;
      return s * s * s * a + 3 * s * s * t * (first->*axis) + 3 * s * t * t * (second->*axis) + t * t * t * b;
    });
  }

  // The last contour is the one being drawn.
  std::vector<std::vector<Point>> _contours;
  // Where the last segment ended and the next begins, which FreeType doesn't pass to the
  // callbacks.
  FT_Vector _pen{};
};

TEST_P(FreeTypeComparison, GlyphsAgree) {
  constexpr double rounding = 2;  // FreeType rounds the parts of composite glyphs
  constexpr unsigned sampled = 80;
  std::vector<std::pair<char16_t, FT_UInt>> characters;
  FT_UInt index;
  // The index is 0 after the last character. Codes come in rising order, so the loop can stop at
  // the first that wouldn't fit in 16 bits.
  for (FT_ULong code = FT_Get_First_Char(face, &index); index && code < 0xFFFF;
       code = FT_Get_Next_Char(face, code, &index))
    characters.emplace_back(char16_t(code), index);
  ASSERT_GT(characters.size(), 100u);

  // Takes every n-th character, at most 80: of 6000, the step is 6000 / 80 + 1 = 76, which makes
  // 79.
  for (size_t i = 0; i < characters.size(); i += characters.size() / sampled + 1) {
    SCOPED_TRACE("character " + std::to_string(characters[i].first));
    QOROpenTypeGlyph& glyph = *font->GetGlyph(characters[i].first);
    // The glyph has to come from this font and not from another that stands in for it.
    ASSERT_EQ(&glyph.GetFont(), font);
    ASSERT_EQ(glyph.GetGlyphIndex(), int(characters[i].second));
    ASSERT_EQ(FT_Load_Glyph(face, characters[i].second, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING), 0);
    FT_Outline& outline = face->glyph->outline;
    EXPECT_TRUE(Lines(outline).IsNear(Lines(glyph.GetGlyphPolylineList()), rounding));

    const QOROpenTypeGlyph::Metrics metrics = glyph.GetOpenTypeGlyphMetrics();
    EXPECT_EQ(metrics.advance, face->glyph->metrics.horiAdvance);
    // An empty glyph, such as a space, has no box to compare.
    if (outline.n_points == 0) continue;
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    // For fonts with a "CFF " table our box includes the base line: a glyph from 100 to 700 is
    // expected to have its bottom at 0, not at 100.
    const bool reachesBaseLine = font->isCFFTablePresent();
    EXPECT_NEAR(metrics.top, reachesBaseLine ? std::max(0L, box.yMax) : box.yMax, rounding);
    EXPECT_NEAR(metrics.bottom, reachesBaseLine ? std::min(0L, box.yMin) : box.yMin, rounding);
  }
}

// Tries the 15 * 15 = 225 ordered pairs of these characters. Left and right matter, so both orders
// are asked.
TEST_P(FreeTypeComparison, KerningAgrees) {
  const std::u16string letters = u"AJLPTVWYafoy.,-";
  int kerned = 0;
  for (const char16_t left : letters) {
    for (const char16_t right : letters) {
      FT_Vector kerning;
      FT_Get_Kerning(face, FT_Get_Char_Index(face, left), FT_Get_Char_Index(face, right), FT_KERNING_UNSCALED,
                     &kerning);
      EXPECT_EQ(font->GetKerningValue(left, right), kerning.x) << int(left) << " " << int(right);
      // Both tables of a font say the same.
      GPOSInfo first, second;
      bool isAttachment = false;
      // A pair may be absent from this table, so a failure is accepted; a value is compared only
      // where the font has the other table too.
      const HRESULT result = font->GetGPOSInfo(left, right, first, second, isAttachment);
      EXPECT_TRUE(FAILED(result) || !GetParam().hasKernTable || first.dx == kerning.x)
          << int(left) << " " << int(right) << ": " << first.dx;
      kerned += kerning.x != 0;
    }
  }
  // Without this, a font for which both sides report 0 throughout would pass unnoticed.
  EXPECT_EQ(kerned > 0, GetParam().hasKernTable);
}

TEST_P(FreeTypeComparison, FontMetricsAgree) {
  QORFontHorHeader header;
  ASSERT_EQ(font->GetFontHorHeader(header), S_OK);
  EXPECT_EQ(header.advanceWidthMax, face->max_advance_width);
  QORFontPostScriptInfo info;
  ASSERT_EQ(font->GetFontPostscriptInfo(info), S_OK);
  EXPECT_EQ(info.underlineThickness, face->underline_thickness);
  EXPECT_EQ(info.isFixedPitch != 0, FT_IS_FIXED_WIDTH(face) != 0);
  QORFontNames names;
  ASSERT_EQ(font->GetFontNames(names), S_OK);
  EXPECT_STREQ(names.postScriptName.ConvertToChar(), FT_Get_Postscript_Name(face));
  int ascender, descender, capHeight, stemWidth, first, last, count, *widths = nullptr;
  ASSERT_EQ(font->GetPrintFontMetrics(ascender, descender, capHeight, stemWidth, first, last, count, widths),
            S_OK);
  // The array belongs to the caller, and the early return below must not lose it.
  const std::unique_ptr<int[]> owner(widths);
  // The face holds one glyph at a time, so the comparisons below are about this 'm' until another
  // is loaded.
  FT_Load_Char(face, 'm', FT_LOAD_NO_SCALE);
  EXPECT_EQ(widths['m'], face->glyph->metrics.horiAdvance);
  QORGlyphHorHeader glyph;
  if (FAILED(font->GetGlyphHorHeader('m', glyph))) return;  // without "glyf"
  EXPECT_EQ(glyph.leftSideBearing, face->glyph->metrics.horiBearingX);
  EXPECT_NEAR(glyph.xExtent, face->glyph->metrics.horiBearingX + face->glyph->metrics.width, 1);
}

INSTANTIATE_TEST_SUITE_P(
    Installed, FreeTypeComparison,
    testing::Values(FontCase{"DejaVuSans.ttf", 0, true}, FontCase{"DejaVuSerif-Bold.ttf", 0, true},
                    FontCase{"LiberationMono-Regular.ttf", 0, false},
                    FontCase{"LiberationSerif-Italic.ttf", 0, true},
                    FontCase{"NimbusRoman-Regular.otf", 0, false},
                    FontCase{"Z003-MediumItalic.otf", 0, false}, FontCase{"lmroman10-regular.otf", 0, false},
                    FontCase{"latinmodern-math.otf", 0, false}, FontCase{"NotoSansCJK-Regular.ttc", 0, false},
                    FontCase{"NotoSerifCJK-Bold_3.ttc", 3, false}),
    [](const auto& test) {
      // Test names may hold only letters, digits and underscores: "DejaVuSerif-Bold.ttf" becomes
      // "DejaVuSerif_Bold_ttf". They also have to differ from each other after that.
      std::string name = test.param.name;
      for (char& c : name) c = isalnum(c) ? c : '_';
      return name;
    });

}  // namespace
