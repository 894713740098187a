/*
 * Feeds short font files to QORStrokeFont and compares metrics, extents and pen strokes, or the
 * number of the error for malformed content. Good files go through AddStrokeFont, whose result is
 * cast to the stroke class. ErrorOf writes its file, resets the font table, looks the font up by
 * name and reads it directly, so that the thrown error arrives in the test. The last test asks for
 * the library's own fonts instead.
 */
#include <gmock/gmock.h>

#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFontResourceError.h"
#include "outlines/QORStrokeFont.h"
#include "support/FontEnvironment.h"

namespace {

using testing::ElementsAre;

// The number of the error that a font file of this content gives, 0 without one.
unsigned ErrorOf(FontEnvironment& environment, const std::string& content) {
  environment.Write("Stroke/X.font", content);
  // The same file name is used again and again, so the table is dropped after writing; a search in
  // the former table could miss the new file.
  QORFont::sResetEnvironment();
  int index = 0;
  while (index < QORFont::sGetFontCount() && QORFont::sEnvFontGenInfo[index].fontName != "X.font") ++index;
  QORStrokeFont font(index);
  try {
    font.ReadFontFile();
  } catch (const QORError_var& error) {
    return error->GetId();
  }
  return 0;
}

TEST(QORStrokeFont, ReadsPenMoves) {
  FontEnvironment environment;
  const auto* const font =
      dynamic_cast<QORStrokeFont*>(environment.AddStrokeFont("Plain.font", PlainStrokeFont));
  ASSERT_TRUE(font);
  EXPECT_THAT(font->_fontMetrics, ElementsAre(10, 10, 0, 20, -20));
  EXPECT_THAT(font->_glyphExtents, ElementsAre(10, 0, 10, -10, 10, 0));
  EXPECT_EQ(font->_replacementCode, u'_');
  const QORStrokeGlyph* const box = font->GetGlyph(u'O');
  ASSERT_TRUE(box);
  EXPECT_THAT(box->StrokePointCounts, ElementsAre(5));
  EXPECT_EQ(box->left, -5);
  EXPECT_EQ(box->right, 5);
  EXPECT_EQ(box->top, 10);
}

TEST(QORStrokeFont, PenStartsAtTheCentreOfAFixedCell) {
  FontEnvironment environment;
  const auto* const font = dynamic_cast<QORStrokeFont*>(
      environment.AddStrokeFont("Fixed.font", "-20 10 FIXED\n$ 0041 \n0 0 5 0 ;\n"));
  ASSERT_TRUE(font);
  // The stroke runs from x 0 to 5 and left stays 0: x counts from the middle of the cell, and the
  // glyph isn't centred anew.
  EXPECT_EQ(font->GetGlyph(u'A')->left, 0);
}

// Some moves draw nothing: the glyph keeps a part of the cell.
TEST(QORStrokeFont, EmptyGlyphsTakeRoom) {
  FontEnvironment environment;
  const auto* const font = dynamic_cast<QORStrokeFont*>(
      environment.AddStrokeFont("Empty.font", "40 10\n$ 0041 5 0 128 0 10 10 ;\n$ 0041 \n0 0 5 0 ;\n"));
  ASSERT_TRUE(font);
  const QORStrokeGlyph* const glyph = font->GetGlyph(u'A');
  // Had the second definition won, its stroke from 0 to 5 would be in points. The empty glyph
  // still spans -13 to 13, 26 of the cell's 40 units.
  EXPECT_TRUE(glyph->points.empty()) << "the first definition counts";
  EXPECT_EQ(glyph->right, 13);
  EXPECT_EQ(glyph->left, -13);
}

TEST(QORStrokeFont, RefusesMalformedFiles) {
  FontEnvironment environment;
  std::string endless = "40 10\n$ 0041 \n";
  // Steps of 1 and -1 in turn keep the pen at x 0 or 1, so that only the number of moves can be
  // refused, not their range.
  for (int i = 0; i < 2100; ++i) endless += i % 2 ? "-1 0\n" : "1 0\n";
  // Moving by 2147483647 from 1 would overflow an int, and has to be reported as out of range. The
  // good font at the end gives 0 even after the failures before it in the same environment.
  const std::pair<const char*, unsigned> cases[] = {
      {"/ nothing else\n", FoSxIncompFont},
      {"40\n", FoSxIncompGrid},
      {"40 x\n", FoSxInteger},
      {"40 99999999999\n", FoSxInteger},
      {"200 10\n", FoSxTopLarge},
      {"40 -129\n", FoSxTopLarge},
      {"-20 10\n", FoSxWidthLarge},
      {"40 10\n", FoInNoDefaultChar},
      {"40 10\nA 0041 ;\n", FoSxDollar},
      {"40 10\n$ 41 ;\n", FoSxCodeLength},
      {"40 10\n$ 00G1 ;\n", FoSxHexaCode},
      {"40 10 VARIABLE \n$ 0041 1 2 3\n", FoSxVarDescr},
      {"40 10\n$ 0041 \n1 1 2\n;\n", FoSxPartialPair},
      {"40 10\n$ 0041 \n64 1 ;\n", FoSxOutOfRange},
      {"40 10\n$ 0041 \n1 1 1 2147483647 ;\n", FoSxOutOfRange},
      {"40 10\n$ 0041 \n1 1 128 1 ;\n", FoSx128000},
      {"40 10\n$ 0041 \n128 0 ;\n", FoSxWrong128},
      {endless.c_str(), FoSxTooMany},
      {PlainStrokeFont, 0},
  };
  for (const auto& [content, error] : cases) {
    EXPECT_EQ(ErrorOf(environment, content), error) << std::string(content).substr(0, 40);
  }
}

TEST(QORStrokeFont, HalfWidthCharactersKeepTheirWidth) {
  FontEnvironment environment;
  const auto* const font = dynamic_cast<QORStrokeFont*>(environment.AddStrokeFont(
      "Asian.font",
      "40 10\n$ 672D \n0 0 40 0 ;\n$ FF61 \n0 0 6 0 ;\n$ FF62 \n0 0 12 0 ;\n$ 0041 \n0 0 10 0 ;\n"));
  ASSERT_TRUE(font);
  EXPECT_EQ(font->GetFontType(), QORFontTypeUndefined);
  const auto widthOf = [&](char16_t code) {
    GlyphCell cell;
    font->SetFixedWidth(code, font->GetGlyph(code), cell);
    return cell.right - cell.left;
  };
  EXPECT_EQ(widthOf(0x672D), 40);
  // Only 6 units are drawn for FF61, but it gets 12, the width of FF62. The letter A keeps its own
  // 10.
  EXPECT_EQ(widthOf(0xFF61), 12);
  EXPECT_EQ(widthOf(u'A'), 10);
}

// What comes with the library.
TEST(QORStrokeFont, OwnFontsHaveAllLetters) {
  const FontEnvironment environment;
  const auto* const letters = dynamic_cast<QORStrokeFont*>(QORFont::sGetFont("SSS2.font", 0xFFFFFFFF, false));
  ASSERT_TRUE(letters);
  for (char16_t code = u' '; code <= u'~'; ++code) EXPECT_TRUE(letters->GetGlyph(code)) << int{code};
  // A loop over a literal also visits its closing zero, which is no letter; hence the test for
  // code 0.
  for (const char16_t code : u"éßčřŽąęłŻőșğΑΩάψςЖщїђ№€")
    EXPECT_TRUE(code == 0 || letters->GetGlyph(code)) << int{code};
  EXPECT_TRUE(QORFont::sGetFont("LINE.font", 0xFFFFFFFF, false));
}

}  // namespace
