// Where marks lie on their letters, compared with HarfBuzz.
#include <hb-ot.h>

#include "FontFixture.h"

namespace {

// Starts inside out, so that the first point added sets all four sides. Without a point, left
// stays greater than right.
struct Extent {
  bool hasRules = true;  // for all marks
  void Add(float x, float y) {
    left = std::min(left, x), right = std::max(right, x);
    bottom = std::min(bottom, y), top = std::max(top, y);
  }
  float left = 1e9f, bottom = 1e9f, right = -1e9f, top = -1e9f;
};

// The font sees the text as it is stored, without ligatures and the like.
Extent Shape(const QOROpenTypeFont& font, const std::u16string& text) {
  // No scale is set, so HarfBuzz answers in the font's units. The four objects made here are
  // released together at the end.
  hb_blob_t* const file = hb_blob_create_from_file(font._fontFilePath.c_str());
  hb_face_t* const face = hb_face_create(file, 0);
  hb_font_t* const shaped = hb_font_create(face);
  hb_buffer_t* const buffer = hb_buffer_create();
  hb_buffer_add_utf16(buffer, reinterpret_cast<const uint16_t*>(text.data()), int(text.size()), 0, -1);
  hb_buffer_guess_segment_properties(buffer);
  // The guess for Hebrew is right to left, but the letters are wanted in the order in which they
  // are stored.
  hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
  std::vector<hb_feature_t> features;
  for (const char* const off : {"liga", "clig", "calt", "ccmp", "locl", "rlig"})
    features.push_back(
        {HB_TAG(off[0], off[1], off[2], off[3]), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END});
  hb_shape(shaped, buffer, features.data(), unsigned(features.size()));

  unsigned count;
  const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer, &count);
  Extent extent;
  int pen = 0;
  // The pen moves in the loop's own step, so that continue does not lose an advance. Offsets shift
  // a glyph without moving the pen.
  for (unsigned i = 0; i < count; pen += places[i++].x_advance) {
    // Neither width nor offset: a mark that no rule has placed. The test then leaves the text out.
    if (places[i].x_advance == 0 && places[i].x_offset == 0 && places[i].y_offset == 0)
      extent.hasRules = false;
    hb_glyph_extents_t box;
    // Signs without an outline, such as spaces, would otherwise add a point to the extent.
    if (!hb_font_get_glyph_extents(shaped, glyphs[i].codepoint, &box) || box.width == 0) continue;
    // y_bearing is the upper side and the height is negative, so the second corner lies below the
    // first. Add sorts them.
    const int x = pen + places[i].x_offset + box.x_bearing, y = places[i].y_offset + box.y_bearing;
    extent.Add(float(x), float(y));
    extent.Add(float(x + box.width), float(y + box.height));
  }
  hb_buffer_destroy(buffer), hb_font_destroy(shaped), hb_face_destroy(face), hb_blob_destroy(file);
  return extent;
}

class Marks : public FontFixture {
 protected:
  Marks() : FontFixture(true) {}

  static Extent Draw(QOROpenTypeFont& font, const std::u16string& text) {
    QORUnicodeString string;
    string.BuildFromUCChar(text.data(), int(text.size()));
    Attributes attributes = MakeAttributes(font);
    QOR2DGeomTextPolylineList lines;
    // These are points of the drawn lines, so a curve counts with what is drawn of it, not with
    // its control points.
    font.GetTextPolyLine(string, attributes, lines);
    Extent extent;
    for (int i = 0; i < lines.pointCount; ++i) extent.Add(lines.points[2 * i], lines.points[2 * i + 1]);
    lines.Free();
    return extent;
  }
};

TEST_F(Marks, LieWhereHarfBuzzPutsThem) {
  int compared = 0;
  for (const char* const name : {"DejaVuSans.ttf", "DejaVuSerif-Bold.ttf", "LiberationSerif-Regular.ttf",
                                 "LiberationSerif-Italic.ttf", "LiberationMono-Regular.ttf"}) {
    QOROpenTypeFont& font = *Get(name);
    for (const std::u16string text :
         {u"q\u0302", u"x\u0301y", u"m\u0302\u0301", u"b\u0323\u0302", u"Q\u0303q", u"Vie\u0323\u0302t",
          u"De\u0301ja\u0300", u"\u05E9\u05B8\u05C1", u"\u05D1\u05B0\u05BC", u"\u0436\u0301\u0431",
          u"\u03BB\u0302", u"\u0254\u0303k", u"M\u0327", u"\u025B\u0301\u0303"}) {
      // Another font would help out with a missing character, while Shape knows this one file
      // alone.
      if (!font.CheckIfAllCharactersPresent(int(text.size()), text.data())) continue;
      SCOPED_TRACE(std::string(name) + " " + std::to_string(text[0]) + " " + std::to_string(text[1]));
      const Extent expected = Shape(font, text), found = Draw(font, text);
      if (!expected.hasRules) continue;
      ++compared;
      constexpr float curves = 20;  // whose control points lie outside
      EXPECT_NEAR(found.left, expected.left, curves);
      EXPECT_NEAR(found.right, expected.right, curves);
      EXPECT_NEAR(found.bottom, expected.bottom, curves);
      EXPECT_NEAR(found.top, expected.top, curves);
    }
  }
  // Five fonts and 14 texts make 70 pairs, of which some are skipped. This keeps the test from
  // passing with hardly a pair compared.
  EXPECT_GT(compared, 25);
}

// Few fonts have rules for all pairs, and some have no marks.
TEST_F(Marks, LieAboveAndBelowTheirLettersInAnyFont) {
  for (const char* const name : {"NotoSansCJK-Regular.ttc", "NimbusRoman-Regular.otf"}) {
    QOROpenTypeFont& font = *Get(name);
    // Each further mark has to push a limit outwards: the second lies above the first, the third
    // below the letter. The sides stay, because the mark lies within the width of the H.
    const Extent plain = Draw(font, u"H"), above = Draw(font, u"H\u0301"),
                 both = Draw(font, u"H\u0301\u0302\u0331");
    EXPECT_GT(above.top, plain.top + 50) << name;
    EXPECT_NEAR(above.left, plain.left, 1);
    EXPECT_NEAR(above.right, plain.right, 1);
    EXPECT_GT(both.top, above.top + 50);
    EXPECT_LT(both.bottom, plain.bottom - 50);
  }
}

// Such fonts give marks the width of all their characters.
TEST_F(Marks, TakeNoRoomInFontsOfOneWidth) {
  QOROpenTypeFont& font = *Get("DejaVuSansMono.ttf");
  const auto measure = [&](const char* text) {
    QOR2DGeomTextBoundingBox box;
    font.Compute2DGeomTextBoundingBox(text, MakeAttributes(font), box);
    return box;
  };
  // Both texts have four letters besides their marks, so they must be as long as the four letters
  // of "dxjx".
  for (const char* const text : {"de\u0301ja\u0300", "xe\u0301\u0302\u0323xx"})
    EXPECT_EQ(measure(text).length, measure("dxjx").length) << text;
  EXPECT_GT(measure("J\u0301").top, measure("J").top);
}

}  // namespace
