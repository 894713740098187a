/*
 * Compares what the outline fonts draw with what FreeType reads from the same font files. One path
 * shows a character through the font classes at a size where one drawing unit is one font unit;
 * the other samples FreeType's outline into lines of the same form. Distances in both directions,
 * areas, extents and advances then have to agree within small tolerances. The remaining tests look
 * at whole texts, character codes and pictures, where text boxes, another version or a turned
 * glyph serve as the measure.
 */
#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>

#include "Image/QORPixelImage.h"
#include "TriangleArea.h"
#include "fonts/QOR2DGeomText.h"
#include "outlines/GlyphPixmap.h"
#include "outlines/QOROutlineFont.h"
#include "outlines/QORPostScriptGlyph.h"
#include "support/FontEnvironment.h"

namespace {

using Line = std::vector<QORMathPoint2Df>;

struct Glyph {
  std::vector<Line> lines;  // closed
  float advance = 0, top = 0, bottom = 0;
  double area = 0;
};

// The lines of a character in font units, as texts show it.
Glyph ShowCharacter(QORFont& font, char16_t code, unsigned version) {
  QOR2DGeomTextAttributeSet attributes;
  QORUnicodeString text;
  text.BuildFromUCChar(&code, 1);
  const float origin[2] = {};
  // A text height equal to the font's height of capitals gives a scale of 1, so that results can
  // be compared with unscaled FreeType values directly.
  QORFont::sComputeGeomAttributeSet(attributes, origin, text, font._fontMetrics[1], 0, 3, 1, &font, 0, 0, 0,
                                    1, 0, 0, version);
  QOR2DGeomTextBoundingBox box;
  // The attributes have to be complete before the box is computed, and both are passed on to
  // Show2DText.
  font.Compute2DGeomTextBoundingBox(text, attributes, box);
  Glyph glyph;
  glyph.advance = box.length;
  glyph.top = box.top, glyph.bottom = box.bottom;
  // The first argument selects the kind of list that comes back, and the casts rely on it: 2
  // stands for polylines, 0 for triangles.
  const auto* const shown =
      static_cast<const QOR2DGeomTextPolylineList*>(font.Show2DText(2, nullptr, 1, &code, attributes, box));
  // Without lines the glyph keeps its advance and extents, and its area stays 0.
  if (!shown) return glyph;
  const float* point = shown->points;
  // The points of the polylines follow each other in one array of x, y pairs, so the pointer runs
  // on from line to line and is not reset.
  for (int i = 0; i < shown->polylineCount; ++i) {
    Line& line = glyph.lines.emplace_back();
    for (int k = 0; k < shown->polylinePointCounts[i]; ++k, point += 2) line.emplace_back(point[0], point[1]);
  }
  glyph.area = GetArea(*static_cast<const QOR2DGeomTextTriPrimitiveList*>(
      font.Show2DText(0, nullptr, 1, &code, attributes, box)));
  return glyph;
}

// The reference reader. It keeps font units throughout and turns each contour into one Line.
class Face {
 public:
  explicit Face(const std::string& path, int index = 0) {
    FT_Init_FreeType(&_library);
    FT_New_Face(_library, path.c_str(), index, &_face);
  }
  // This also closes the faces that were opened with the library, so the face needs no call of its
  // own.
  ~Face() { FT_Done_FreeType(_library); }
  bool IsOpen() const { return _face; }

  bool Load(char16_t code, Glyph& glyph) {
    const FT_UInt index = FT_Get_Char_Index(_face, code);
    // Index 0 means that the font has no glyph for the code; drawing the sign for missing
    // characters instead would make the comparison pointless.
    if (index == 0 || FT_Load_Glyph(_face, index, FT_LOAD_NO_SCALE) != 0) return false;
    glyph = {};
    glyph.advance = static_cast<float>(_face->glyph->metrics.horiAdvance);
    glyph.top = static_cast<float>(_face->glyph->metrics.horiBearingY);
    // FreeType gives the top edge and the height, so the bottom is their difference: 700 - 710 =
    // -10 for a letter that dips below the baseline.
    glyph.bottom = glyph.top - static_cast<float>(_face->glyph->metrics.height);
    FT_Outline_Funcs functions{};
    // FreeType takes plain function pointers, which lambdas without captures convert to. The lines
    // therefore travel through the user pointer, and a result of 0 lets the decomposition go on.
    functions.move_to = [](const FT_Vector* to, void* lines) {
      Get(lines).emplace_back().emplace_back(to->x, to->y);
      return 0;
    };
    // Straight lines are sampled too. Distances are measured from points, and the two ends alone
    // would say nothing about the stretch between them.
    functions.line_to = [](const FT_Vector* to, void* lines) {
      return Sample(lines, [&](const QORMathPoint2Df& from, float t) {
        return QORMathPoint2Df(from.x + (to->x - from.x) * t, from.y + (to->y - from.y) * t);
      });
    };
    functions.conic_to = [](const FT_Vector* control, const FT_Vector* to, void* lines) {
      return Sample(lines, [&](const QORMathPoint2Df& from, float t) {
        const float s = 1 - t, a = s * s, b = 2 * s * t, c = t * t;
        return QORMathPoint2Df(a * from.x + b * control->x + c * to->x,
                               a * from.y + b * control->y + c * to->y);
      });
    };
    functions.cubic_to = [](const FT_Vector* c1, const FT_Vector* c2, const FT_Vector* to, void* lines) {
      return Sample(lines, [&](const QORMathPoint2Df& from, float t) {
        const float s = 1 - t, a = s * s * s, b = 3 * s * s * t, c = 3 * s * t * t, d = t * t * t;
        return QORMathPoint2Df(a * from.x + b * c1->x + c * c2->x + d * to->x,
                               a * from.y + b * c1->y + c * c2->y + d * to->y);
      });
    };
    FT_Outline_Decompose(&_face->glyph->outline, &functions, &glyph.lines);
    for (Line& line : glyph.lines) {
      // The sum below needs the way back to the start. If the line already ends there, the extra
      // segment has no length and adds no area.
      line.push_back(line.front());
      for (size_t i = 1; i < line.size(); ++i) {
        // Each step adds a signed area. Holes run against their outer contour and subtract
        // themselves: a square of 10 with a hole of 4 gives 84 or -84. The sign depends on the
        // font format's direction and is dropped afterwards.
        glyph.area += (line[i].x * line[i - 1].y - line[i - 1].x * line[i].y) / 2;
      }
    }
    glyph.area = std::abs(glyph.area);
    return true;
  }

 private:
  static std::vector<Line>& Get(void* lines) { return *static_cast<std::vector<Line>*>(lines); }
  template <class Curve>
  static int Sample(void* lines, Curve curve) {
    constexpr int steps = 16;
    Line& line = Get(lines).back();
    // A copy, since push_back may move the points of the line. It is already in the line, so the
    // steps start at 1 and end exactly on the target.
    const QORMathPoint2Df from = line.back();
    for (int i = 1; i <= steps; ++i) line.push_back(curve(from, static_cast<float>(i) / steps));
    return 0;
  }

  FT_Library _library = nullptr;
  FT_Face _face = nullptr;
};

float GetDistance(const QORMathPoint2Df& p, const QORMathPoint2Df& a, const QORMathPoint2Df& b) {
  const float dx = b.x - a.x, dy = b.y - a.y, length2 = dx * dx + dy * dy;
  // The nearest point is kept between the ends of the segment. For p = (12, 5) and a segment from
  // (0, 0) to (10, 0), t is cut from 1.2 to 1 and the distance is that to (10, 0). A segment
  // without length counts as its first point.
  const float t = length2 > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length2, 0.f, 1.f) : 0;
  return std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

// How far the points of some lines lie from others at most.
float GetDistance(const std::vector<Line>& from, const std::vector<Line>& to) {
  float greatest = 0;
  for (const Line& line : from) {
    for (const QORMathPoint2Df& point : line) {
      // If there is nothing to compare with, the distance stays infinite and the test fails. An
      // empty first list gives 0, however, so a single direction would not notice missing lines.
      float nearest = INFINITY;
      for (const Line& other : to) {
        for (size_t i = 1; i < other.size(); ++i)
          nearest = std::min(nearest, GetDistance(point, other[i - 1], other[i]));
      }
      greatest = std::max(greatest, nearest);
    }
  }
  return greatest;
}

struct InstalledFont {
  const char* name;
  std::u16string text;
  unsigned version;
  float tolerance;  // part of the height of capitals
};

// Characters of each kind: lines and curves, holes, accents, composed ones, Greek and Cyrillic.
const std::u16string Latin = u"AgO8&%@\u00C5\u00E9\u00F1\u00BD\u0153";

class InstalledFonts : public testing::TestWithParam<InstalledFont> {};

TEST_P(InstalledFonts, LookAsDesigned) {
  const InstalledFont& sample = GetParam();
  const FontEnvironment environment(true);
  QORFont* const font = QORFont::sGetFont(sample.name, sample.version, false);
  ASSERT_TRUE(font) << sample.name;
  // FreeType opens the very file that the font was loaded from.
  Face face(font->_fontFilePath);
  ASSERT_TRUE(face.IsOpen());
  // Lines that stand for curves, on a grid of whole units.
  const float tolerance = sample.tolerance * font->_fontMetrics[1] + 1;
  // For capitals of 700 units and a tolerance of 0.01 this allows 8 units.
  for (const char16_t code : sample.text) {
    SCOPED_TRACE(testing::Message() << sample.name << " U+" << std::hex << int{code});
    Glyph expected;
    ASSERT_TRUE(face.Load(code, expected));
    const Glyph glyph = ShowCharacter(*font, code, sample.version);
    EXPECT_EQ(glyph.lines.size(), expected.lines.size());
    EXPECT_EQ(glyph.advance, expected.advance);
    EXPECT_NEAR(glyph.top, expected.top, tolerance);
    EXPECT_NEAR(glyph.bottom, expected.bottom, tolerance);
    EXPECT_NEAR(glyph.area, expected.area, 0.03 * expected.area);
    // Corners of the flattened outline lie on the curve, apart from rounding. The other way round,
    // points of the curve may be as far from a chord as flattening permits, hence the wider limit
    // there.
    EXPECT_LE(GetDistance(glyph.lines, expected.lines), 1.5f);
    EXPECT_LE(GetDistance(expected.lines, glyph.lines), tolerance);
  }
}

constexpr unsigned OldTexts = 17000;

// Tests are named by index because GoogleTest does not accept the dots and hyphens of file names.
INSTANTIATE_TEST_SUITE_P(
    Installed, InstalledFonts,
    testing::Values(InstalledFont{"NimbusSans-Regular.pfb", Latin, 21000, 0.01f},
                    InstalledFont{"NimbusRoman-BoldItalic.pfb", Latin + u"\u03B1\u0416", 21000, 0.01f},
                    InstalledFont{"Z003-MediumItalic.pfb", Latin, 21000, 0.01f},
                    InstalledFont{"NimbusMonoPS-Regular.pfb", Latin, 21000, 0.01f},
                    InstalledFont{"DejaVuSans.ttf", Latin + u"\u0416", OldTexts, 0.01f},
                    InstalledFont{"LiberationSerif-Regular.ttf", Latin, OldTexts, 0.01f}),
    [](const auto& info) { return std::to_string(info.index); });

TEST(InstalledFonts, PostScriptTextsFillTheirBoxInEveryDirection) {
  const FontEnvironment environment(true);
  QORFont* const font = QORFont::sGetFont("NimbusSans-Regular.pfb", 21000, false);
  ASSERT_TRUE(font);
  const float origin[2] = {5, 7};
  for (const int path : {0, 1, 2, 3}) {
    QOR2DGeomTextAttributeSet attributes;
    QOR2DGeomTextBoundingBox box;
    QORFont::sComputeGeomAttributeSet(attributes, origin, "WAV", 100, 0, 3, 1, font, path, 0, 0.1f, 1, 0, 0,
                                      21000);
    font->Compute2DGeomTextBoundingBox("WAV", attributes, box);
    const auto& lines = *static_cast<const QOR2DGeomTextPolylineList*>(
        font->Show2DText(2, nullptr, 3, u"WAV", attributes, box));
    // Comparing the least and greatest value per axis works for each direction of writing, without
    // knowing which corner of the outline comes first.
    for (const int axis : {0, 1}) {
      std::vector<float> drawn, corners;
      for (int i = 0; i < lines.pointCount; ++i) drawn.push_back(lines.points[2 * i + axis]);
      for (const QORMathPoint2Df& corner : box.outline) corners.push_back(axis ? corner.y : corner.x);
      constexpr float bearing = 6;
      EXPECT_NEAR(std::ranges::min(drawn), std::ranges::min(corners), bearing) << path;
      EXPECT_NEAR(std::ranges::max(drawn), std::ranges::max(corners), bearing) << path;
    }
  }
}

// Documents keep the look that they were made with.
TEST(InstalledFonts, OldTextsAreNotKerned) {
  const FontEnvironment environment(true);
  constexpr char text[] = "AV";
  const float origin[2] = {};
  // Index 0 belongs to the old version, index 1 to the new one.
  float lengths[2], ends[2];
  for (const unsigned version : {OldTexts, 21000u}) {
    QORFont* const font = QORFont::sGetFont("LiberationSerif-Regular.ttf", version, false);
    ASSERT_TRUE(font);
    QOR2DGeomTextAttributeSet attributes;
    QOR2DGeomTextBoundingBox box;
    QORFont::sComputeGeomAttributeSet(attributes, origin, text, 100, 0, 3, 1, font, 0, 0, 0.1f, 1, 0, 1,
                                      version);
    font->Compute2DGeomTextBoundingBox(text, attributes, box);
    const auto* const lines = static_cast<const QOR2DGeomTextPolylineList*>(
        font->Show2DText(2, nullptr, 2, u"AV", attributes, box));
    const bool isNew = version != OldTexts;
    lengths[isNew] = box.length;
    ends[isNew] = 0;
    for (int i = 0; i < lines->pointCount; ++i) ends[isNew] = std::max(ends[isNew], lines->points[2 * i]);
    // Drawing and measuring have to treat the pair alike; otherwise the last letter would stick
    // out of its box or end short of it.
    EXPECT_NEAR(ends[isNew], box.length, 2);
  }
  EXPECT_GT(lengths[0], lengths[1] + 2);
  EXPECT_GT(ends[0], ends[1] + 2);
}

TEST(InstalledFonts, SymbolsMayKeepTheirOwnCodes) {
  FontEnvironment environment(true);
  // The font is fetched anew at each call, so that names asked for after sResetEnvironment do not
  // come from an old pointer. A missing entry and a glyph of another kind both give an empty name.
  const auto getName = [](char16_t code) -> std::string {
    const QORFont* const font = QORFont::sGetFont("StandardSymbolsPS.pfb", 21000, false);
    const auto* const entry = font ? static_cast<const GlyphTableEntry*>(font->_glyphs[code]) : nullptr;
    const auto* const glyph = entry ? dynamic_cast<const QORPostScriptGlyph*>(entry->description) : nullptr;
    return glyph ? glyph->name : "";
  };
  constexpr char16_t alpha = 0x3B1;
  EXPECT_EQ(getName(alpha), "alpha");
  EXPECT_EQ(getName(u'a'), "");
  // With this setting the letter a stands for the sign at its place in the symbol font's own
  // encoding, while the Unicode code of alpha continues to work.
  environment.Set("QOR_KVONLY_VIS_FONT_POSTSCRIPT_SPECIFIC_ENCODING_DISPLAY", "1");
  QORFont::sResetEnvironment();
  EXPECT_EQ(getName(alpha), "alpha");
  EXPECT_EQ(getName(u'a'), "alpha");
}

// A font that looks alike draws them.
TEST(InstalledFonts, DrawPicturesOfPostScriptCharacters) {
  const FontEnvironment environment(true);
  QORFont* const font = QORFont::sGetFont("NimbusSans-Regular.pfb", 21000, false);
  ASSERT_TRUE(font);
  ShowCharacter(*font, u'L', 21000);
  OutlineGlyph& glyph = *static_cast<GlyphTableEntry*>(font->_glyphs[u'L'])->description;
  // The share of dark pixels left and right, below and above the middle of the stem's height.
  const auto getInk = [](const GlyphPixmap& pixmap) {
    int width, height, ink[4] = {};
    pixmap.image->GetSize(width, height);
    const unsigned char* pixel = pixmap.image->GetPixelsToRead();
    for (int y = 0; y < height; ++y) {
      // Rows start at the bottom, so the four counts are lower left, lower right, upper left and
      // upper right. With a width of 10, columns 0 to 5 count as left.
      for (int x = 0; x < width; ++x) ink[2 * (2 * y > height) + (2 * x > width)] += *pixel++ > 127;
    }
    return std::vector<int>(ink, ink + 4);
  };
  const GlyphPixmap* const upright = glyph.GetPixmap(0, false);
  ASSERT_TRUE(upright);
  const std::vector<int> ink = getInk(*upright);
  EXPECT_GT(ink[0], ink[1]);
  EXPECT_GT(ink[1], 0) << "the foot";
  EXPECT_GT(ink[2], 0) << "the stem";
  EXPECT_EQ(ink[3], 0);
  EXPECT_EQ(glyph.GetPixmap(364, false), upright) << "nearly the same angle";
  // Half a turn swaps opposite corners: the empty upper right becomes the lower left, and the foot
  // now lies at the top.
  const std::vector<int> turned = getInk(*glyph.GetPixmap(180, false));
  EXPECT_EQ(turned[0], 0);
  EXPECT_GT(turned[3], turned[2]);
  int width, smallWidth, height;
  upright->image->GetSize(width, height);
  glyph.GetPixmap(0, true)->image->GetSize(smallWidth, height);
  // The small picture has a third of the width; 6 pixels allow for rounding it by up to two.
  EXPECT_NEAR(width, 3 * smallWidth, 6);
}

}  // namespace
