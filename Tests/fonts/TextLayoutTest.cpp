/*
 * Checks where texts come to lie: boxes, anchors, gaps and the points of the drawn lines. A text
 * passes three steps in a fixed order: sComputeGeomAttributeSet turns position, height, anchor and
 * font into attributes, Compute2DGeomTextBoundingBox makes a box from them, and Show2DText or
 * Tess2DText needs both to return geometry. The fixture uses a plain stroke font whose units equal
 * model units, so that expected coordinates can be worked out by hand. Tests without the fixture
 * repeat the steps with several fonts.
 */
#include <gmock/gmock.h>

#include "fonts/QOR2DGeomText.h"
#include "support/FontEnvironment.h"

namespace {

using Attributes = QOR2DGeomTextAttributeSet;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

// Compares the pairs that Pointwise makes of found and expected values; the tolerance is absolute,
// not relative.
MATCHER(IsNear, "") {
  return std::abs(std::get<0>(arg) - std::get<1>(arg)) < 1e-4;
}

class TextLayout : public testing::Test {
 protected:
  TextLayout() : font(environment.AddStrokeFont("Plain.font", PlainStrokeFont)) {}

  // One model unit for a font unit, gaps of 2 units.
  Attributes MakeAttributes(int path, int horizontalAnchor = 0, int verticalAnchor = 3, int pitch = 1) const {
    // Height 10 times the spacing of 0.2 gives the gap of 2. The anchor lies at (100, 50), from
    // which the expected coordinates below are counted.
    Attributes attributes;
    const float position[] = {100, 50};
    QORFont::sComputeGeomAttributeSet(attributes, position, "", 10, horizontalAnchor, verticalAnchor, pitch,
                                      font, path, 0, 0.2f, 1, 0, 0, 0xFFFFFFFF);
    return attributes;
  }
  QOR2DGeomTextBoundingBox Measure(const char* text, const Attributes& attributes) const {
    QOR2DGeomTextBoundingBox box;
    font->Compute2DGeomTextBoundingBox(text, attributes, box);
    return box;
  }
  // The box has to be computed from the same text and attributes before drawing, since Show2DText
  // takes it as input. Mode 2 yields polylines, whose points are pairs of x and y; hence twice
  // pointCount floats are copied.
  std::vector<float> ShowLines(const QORUnicodeString& text, Attributes attributes) const {
    QOR2DGeomTextBoundingBox box;
    font->Compute2DGeomTextBoundingBox(text, attributes, box);
    const auto* const lines = static_cast<QOR2DGeomTextPolylineList*>(
        font->Show2DText(2, nullptr, text.GetLengthInChar(), text.ConvertToUCChar(), attributes, box));
    return std::vector<float>(lines->points, lines->points + 2 * lines->pointCount);
  }

  // Must stay ahead of font: members are initialised in the order of their declaration, and font
  // is made from the environment.
  FontEnvironment environment;
  QORFont* const font;
};

TEST_F(TextLayout, AttributesFollowTheFont) {
  Attributes attributes;
  const float position[] = {1, 2};
  const auto compute = [&](float height, float angle, float spacing, float slant) {
    QORFont::sComputeGeomAttributeSet(attributes, position, "", height, 0, 3, 1, font, 0, angle, spacing, 1,
                                      slant, 0, 0xFFFFFFFF);
  };
  compute(10, 30, -10000, 0);
  EXPECT_FLOAT_EQ(attributes.spacing, 1 / 7.f);
  // A turn by 30 degrees, row by row: cos, -sin, sin, cos.
  const float turned[] = {0.866025f, -0.5f, 0.5f, 0.866025f};
  EXPECT_THAT(attributes.matrix, Pointwise(IsNear(), turned));
  compute(0, 0, 0, 0);
  EXPECT_EQ(attributes.height, 10);
  EXPECT_EQ(attributes.scale, 0);
  // Beyond a right angle the characters hang down, unless they are printed.
  compute(10, 0, 0, 100);
  EXPECT_NEAR(attributes.matrix[3], -1, 1e-6);
  // This switch outlives the test, so it goes back to 0 right after the computation and before the
  // check. With it a slant of 60 gives cos 60 = 0.5.
  PrintSlantMatrix = 1;
  compute(10, 0, 0, 60);
  PrintSlantMatrix = 0;
  EXPECT_NEAR(attributes.matrix[3], 0.5, 1e-6);
}

TEST_F(TextLayout, BoxesOfAllDirections) {
  // Expected sides follow from the anchor (100, 50). In the second case a length of 22 is centred
  // on x 100, from 89 to 111, and a thickness of 10 on y 50, from 45 to 55. In the last two the
  // characters are stacked, so the 22 becomes the thickness and y runs from 50 to 72.
  struct Case {
    int path, horizontalAnchor, verticalAnchor;
    float length, thickness, xmin, xmax, ymin, ymax;
  };
  // "OO": two boxes of 10 by 10 with a gap of 2.
  const Case cases[] = {
      {0, 0, 3, 22, 10, 100, 122, 50, 60}, {0, 1, 2, 22, 10, 89, 111, 45, 55},
      {0, 2, 0, 22, 10, 78, 100, 40, 50},  {2, 0, 3, 22, 10, 100, 122, 50, 60},
      {1, 1, 4, 10, 22, 90, 110, 50, 72},  {3, 1, 3, 10, 22, 90, 110, 50, 72},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.path << " " << c.horizontalAnchor << " " << c.verticalAnchor);
    const QOR2DGeomTextBoundingBox box =
        Measure("OO", MakeAttributes(c.path, c.horizontalAnchor, c.verticalAnchor));
    EXPECT_FLOAT_EQ(box.length, c.length);
    EXPECT_FLOAT_EQ(box.thickness, c.thickness);
    const QOR2DBoundingBox& found = box.boundingBox;
    const float sides[] = {found.xmin, found.xmax, found.ymin, found.ymax};
    const float expected[] = {c.xmin, c.xmax, c.ymin, c.ymax};
    EXPECT_THAT(sides, Pointwise(IsNear(), expected));
  }
}

TEST_F(TextLayout, EmptyTextLiesAtItsAnchor) {
  const QOR2DGeomTextBoundingBox box = Measure("", MakeAttributes(0));
  EXPECT_EQ(box.boxOrigin, QORMathPoint2Df(100, 50));
  EXPECT_EQ(box.upAngle, 90);
  EXPECT_EQ(box.length, 0);
}

// "I" has no width, so the second one follows after the gap alone, at 102. With fixed pitch, the
// middle of the first cell is 100 + 20 = 120, and the next lies 40 + 2 further, at 162. In the
// column the first hangs from y 50 to 40, and the second starts 12 lower, at 38.
TEST_F(TextLayout, GlyphsLieInTheirCells) {
  // Two uprights at the anchor and 2 behind it.
  EXPECT_THAT(ShowLines("II", MakeAttributes(0)),
              Pointwise(IsNear(), {100.f, 50.f, 100.f, 60.f, 102.f, 50.f, 102.f, 60.f}));
  // All characters 40 wide, centred.
  EXPECT_THAT(ShowLines("II", MakeAttributes(0, 0, 3, 0)),
              Pointwise(IsNear(), {120.f, 50.f, 120.f, 60.f, 162.f, 50.f, 162.f, 60.f}));
  // Below one another, on the anchor's vertical.
  EXPECT_THAT(ShowLines("II", MakeAttributes(1, 1, 0)),
              Pointwise(IsNear(), {100.f, 40.f, 100.f, 50.f, 100.f, 28.f, 100.f, 38.f}));
  // A character that the font lacks becomes "_".
  EXPECT_THAT(ShowLines("?", MakeAttributes(0)), Pointwise(IsNear(), {100.f, 50.f, 120.f, 50.f}));
}

TEST(TextOfSigns, LettersTakeTheirMarksIn) {
  const FontEnvironment environment(true);
  for (const auto& [name, version] : {std::pair("SSS2.font", 21000u),
                                      {"NimbusSans-Regular.pfb", 21000u},
                                      {"LiberationSans-Regular.ttf", 17000u}}) {
    QORFont* const font = QORFont::sGetFont(name, version, false);
    ASSERT_TRUE(font) << name;
    const auto show = [&](const char16_t* text) {
      // Counts UTF-16 units, so a combining mark counts as one of its own: 6 for the first text
      // below, 4 for the second.
      const int length = static_cast<int>(std::char_traits<char16_t>::length(text));
      const float position[] = {0, 0};
      Attributes attributes;
      QORFont::sComputeGeomAttributeSet(attributes, position, "", 10, 0, 3, 1, font, 0, 0, 0.2f, 1, 0, 0,
                                        version);
      QOR2DGeomTextBoundingBox box;
      QORUnicodeString string;
      string.BuildFromUCChar(text, length);
      font->Compute2DGeomTextBoundingBox(string, attributes, box);
      const auto* const lines = static_cast<QOR2DGeomTextPolylineList*>(
          font->Show2DText(2, nullptr, length, text, attributes, box));
      std::vector<float> result(lines->points, lines->points + 2 * lines->pointCount);
      // With the length of the box at the end, one comparison covers both the lines and the room
      // that the text takes.
      result.push_back(box.length);
      return result;
    };
    EXPECT_EQ(show(u"de\u0301ja\u0300"), show(u"d\u00E9j\u00E0")) << name;
  }
}

// In fonts of strokes and in outlines.
TEST(TextOfSigns, CharactersOfOtherFontsFillTheirBox) {
  const FontEnvironment environment(true);
  for (const char* const name : {"SSS2.font", "NimbusSans-Regular.pfb"}) {
    QORFont* const font = QORFont::sGetFont(name, 21000, false);
    ASSERT_TRUE(font) << name;
    const QORUnicodeString text("\u265C");  // a rook
    const float position[] = {0, 0};
    for (const int pitch : {Attributes::Proportional, Attributes::FixedPitch}) {
      Attributes attributes;
      QORFont::sComputeGeomAttributeSet(attributes, position, text, 10, 0, 3, pitch, font, 0, 0, 0, 1, 0, 0,
                                        21000);
      QOR2DGeomTextBoundingBox box;
      font->Compute2DGeomTextBoundingBox(text, attributes, box);
      const auto* const lines = static_cast<QOR2DGeomTextPolylineList*>(
          font->Show2DText(2, nullptr, 1, text.ConvertToUCChar(), attributes, box));
      // If nothing is drawn, left stays infinite and right 0; the check of the width then fails,
      // although the two before it pass.
      float left = INFINITY, right = 0, top = 0;
      for (int i = 0; i < lines->pointCount; ++i) {
        left = std::min(left, lines->points[2 * i]), right = std::max(right, lines->points[2 * i]);
        top = std::max(top, lines->points[2 * i + 1]);
      }
      EXPECT_GT(left, 0) << name;
      EXPECT_LT(right, box.length) << name;
      EXPECT_GT(right - left, 0.6f * box.length) << name;
      EXPECT_NEAR(top, box.top, 0.2) << name;
    }
  }
}

TEST_F(TextLayout, LinesAloneStartAtZero) {
  Attributes attributes = MakeAttributes(0);
  QOR2DGeomTextPolylineList lines;
  EXPECT_EQ(font->GetTextPolyLine("II", attributes, lines), S_OK);
  EXPECT_THAT(std::vector<int>(lines.polylinePointCounts, lines.polylinePointCounts + lines.polylineCount),
              ElementsAre(2, 2));
  // Two lines of two points make 8 floats. They start at (0, 0) although the attributes hold the
  // anchor (100, 50).
  EXPECT_THAT(std::vector<float>(lines.points, lines.points + 8),
              Pointwise(IsNear(), {0.f, 0.f, 0.f, 10.f, 2.f, 0.f, 2.f, 10.f}));
  lines.Free();
}

TEST_F(TextLayout, EightBitTextsAreWidened) {
  Attributes attributes = MakeAttributes(0);
  QOR2DGeomTextBoundingBox box = Measure("II", attributes);
  int triangles = 0;
  const auto* const lines =
      static_cast<QOR2DGeomTextPolylineList*>(font->Tess2DText(triangles, 2, "II", attributes, box));
  EXPECT_EQ(lines->polylineCount, 2);
  // The flag decides what kind of list comes back, polylines for 0 and triangles for 1, so the
  // cast has to match it.
  triangles = 1;
  const auto* const filled =
      static_cast<QOR2DGeomTextTriPrimitiveList*>(font->Tess2DText(triangles, 2, "II", attributes, box));
  EXPECT_EQ(filled->primitiveCount, 0) << "strokes have no inside";
}

TEST_F(TextLayout, CharactersBetweenTwoPoints) {
  Attributes attributes = MakeAttributes(0);
  int first, last;
  float *a, *b;
  const float all[] = {100, 55, 146, 55, -5, 5};
  font->ComputeTextApplicativeMetrics(first, last, a, b, "OOOO", attributes, all);
  EXPECT_EQ(first, 0);
  EXPECT_EQ(last, 3);
  // Four characters have five borders. The cells are 100 to 110, 112 to 122, 124 to 134 and 136 to
  // 146, and an inner border lies in the middle of its gap, such as 111.
  EXPECT_THAT(std::vector<float>(a, a + 10),
              Pointwise(IsNear(), {100.f, 50.f, 111.f, 50.f, 123.f, 50.f, 135.f, 50.f, 146.f, 50.f}));
  EXPECT_FLOAT_EQ(b[1], 60);
  // Both arrays belong to the caller and come from malloc; they are released before the next call
  // overwrites the pointers.
  free(a), free(b);
  // Both points lie in the third character, index 2, from 124 to 134. The answer 1 to 3 takes in a
  // neighbour on either side.
  const float middle[] = {124, 55, 130, 55, 0, 0};
  font->ComputeTextApplicativeMetrics(first, last, a, b, "OOOO", attributes, middle);
  EXPECT_EQ(first, 1);
  EXPECT_EQ(last, 3);
  free(a), free(b);
}

}  // namespace
