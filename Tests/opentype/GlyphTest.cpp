// Single glyphs, as applications get them that draw characters themselves.
#include <gmock/gmock.h>

#include "FontFixture.h"
#include "outlines/QORTrueTypeFont.h"

namespace {

using testing::ElementsAre;
using Glyph = FontFixture;

const GlyphOutlinePoint& GetPoint(const QORRawCollPV& points, int position) {
  // Positions count from 1. The cast holds for the points that GetGlyphOutlineW answers.
  return *static_cast<const GlyphOutlinePoint*>(points[position]);
}

std::vector<int> GetFlags(const QORRawCollPV& points) {
  std::vector<int> flags;
  for (int i = 1; i <= points.Size(); ++i) flags.push_back(GetPoint(points, i).flags);
  return flags;
}

// A program: numbers from -107 to 107, then an operator.
std::string Do(std::initializer_list<int> arguments, const char* operation) {
  std::string bytes;
  // Each number becomes one byte, its value plus 139: 0 is 139, 107 is 246 and -107 is 32. The
  // operator comes as a C string, so it may have several bytes but no zero byte.
  for (const int argument : arguments) bytes += char(argument + 139);
  return bytes + operation;
}

TEST_F(Glyph, PointsSayHowTheyAreJoined) {
  TestFont letters;
  letters.Add(u'a', TestFont::Draw(
                        {{{1, 2}, {1, 9}, {5, 9, false}, {8, 2}}, {{0, 0}, {3, 3, false}, {6, 0, false}}}));
  letters.Add(u'c', TestFont::Draw({{{0, 0}, {0, 9, false}, {9, 9, false}, {9, 0}}}));
  letters.Add(u'd', TestFont::Draw({{{0, 0, false}, {0, 9}, {9, 9}}}));
  QOROpenTypeFont& font = *Add("Letters.ttf", letters);
  // Both contours lie in one list, with one record for each point. Here 0x40 stands on the first
  // point of a contour and 0x80 on the last, the fourth and the seventh.
  EXPECT_THAT(GetFlags(font.GetGlyphOutlineW(u'a')), ElementsAre(0x41, 0x0C, 0x10, 0xA1, 0x14C, 0x10, 0x90));
  EXPECT_EQ(GetPoint(font.GetGlyphOutlineW(u'a'), 2).y, 7) << "from the point before";

  // Version 0 leads to the older class for the same file. There 0x40 stands only on the first
  // point of 'd', which lies off the curve.
  auto& old = dynamic_cast<QORTrueTypeFont&>(*QORFont::sGetFont("Letters.ttf", 0, false));
  EXPECT_THAT(GetFlags(old.GetGlyphOutlineW(u'a')), ElementsAre(0x01, 0x0C, 0x10, 0xA1, 0x10C, 0, 0x90));
  EXPECT_THAT(GetFlags(old.GetGlyphOutlineW(u'c')), ElementsAre(0x108, 0, 0, 0x80));
  EXPECT_THAT(GetFlags(old.GetGlyphOutlineW(u'd')), ElementsAre(0x50, 0x21, 0x80));
}

TEST_F(Glyph, CompositeOfMovedAndScaledParts) {
  constexpr int scaled = 0x8, lendsAdvance = 0x200, half = 0x2000;
  TestFont letters;
  const int two =
      letters.Add(u'a', TestFont::Draw({{{2, 2}, {2, 8}, {8, 2}}, {{3, 3}, {4, 3}, {3, 4}}}), 300);
  const int space = letters.Add(u' ', "");
  // Parts are named by glyph number, so they are added first. The letter itself is added with an
  // advance of 600, but lendsAdvance gives it the 300 of 'a'.
  letters.Add(u'b', TestFont::Compose({{two, 0, 0},
                                       {space, 0, 0},
                                       {two, 10, 20, scaled | lendsAdvance, TestFont::Numbers({half})}}));
  QOROpenTypeFont& font = *Add("Letters.ttf", letters);
  EXPECT_EQ(font.GetGlyph(u'b')->GetOpenTypeGlyphMetrics().advance, 300);
  const QORRawCollPV points = font.GetGlyphOutlineW(u'b');
  // Two parts of six points and an empty one make 12, so the third part begins at point 7. Its x
  // is 10 + 2 * 0.5 = 11, since the move is not scaled. Point 8 is told from point 7: (8 - 2) *
  // 0.5 = 3.
  ASSERT_EQ(points.Size(), 12);
  EXPECT_EQ(GetPoint(points, 7).x, 11) << "from the origin, at the start of a part";
  EXPECT_EQ(GetPoint(points, 8).y, 3);

  int isComposite, count;
  QORRawCollint contours;
  ASSERT_EQ(font.GetGlyphCompositeInfo(u'b', isComposite, count, contours), S_OK);
  // The contours are counted for each part, with 0 for the space. A simple glyph answers as one
  // part with its own contours.
  EXPECT_THAT((std::array{isComposite, count, contours[1], contours[2], contours[3]}),
              ElementsAre(1, 3, 2, 0, 2));
  ASSERT_EQ(font.GetGlyphCompositeInfo(u'a', isComposite, count, contours), S_OK);
  EXPECT_THAT((std::array{isComposite, count, contours[1]}), ElementsAre(0, 1, 2));
}

TEST_F(Glyph, ProgramsTellWidthAndOutline) {
  // The second byte of mask is its data. It equals the line operator, so a reader that did not
  // step over it would draw with it.
  const char *move = "\x15", *moveUp = "\x04", *line = "\x05", *stems = "\x01", *mask = "\x13\x05",
             *end = "\x0E";
  const char* const flex = "\x0C\x22";
  const std::string lines = Do({10, 0}, line) + Do({0, 20}, line) + end;
  // A number more than the first operator needs is the width, as the 70 before moveUp's single
  // number; without it the advance is 0. The fourth program has a line before its first move and
  // one with three numbers. Both leave no trace, as the top is still 2 + 20 = 22.
  const struct {
    std::string program;
    int advance, top;
    std::vector<int> flags;
  } cases[] = {
      {Do({70, 1, 2}, move) + lines, 70, 22, {0x41, 0x05, 0x05, 0x84}},
      {Do({70, 2}, moveUp) + lines, 70, 22, {0x41, 0x05, 0x05, 0x84}},
      {Do({70, 1, 1, 2, 2}, stems) + Do({3, 3}, mask) + Do({2}, moveUp) + lines,
       70,
       22,
       {0x41, 0x05, 0x05, 0x84}},
      {Do({5, 5}, line) + Do({2}, moveUp) + Do({1, 2, 3}, line) + lines, 0, 22, {0x41, 0x05, 0x05, 0x84}},
      {Do({0}, moveUp) + Do({1, 1, 9, 1, 1, 1, 1}, flex) + end,
       0,
       9,
       {0x48, 0x10, 0x10, 0x28, 0x10, 0x10, 0x21, 0x84}},
      {Do({70}, end), 70, 70, {}}};
  TestFont letters;
  std::vector<std::string> programs = {end};
  for (const auto& each : cases) {
    // Glyph 0 has its program already, so the letters start with 'b' as glyph 1, and each gets the
    // number of the program pushed next.
    letters.Add(char16_t(u'a' + programs.size()), "");
    programs.push_back(each.program);
  }
  // An empty table keeps Build from filling in its advances of 600, so the widths have to come
  // from the programs.
  letters.tables["hmtx"] = "";
  letters.tables["CFF "] = TestFont::Programs({end}, programs);
  QOROpenTypeFont& font = *Add("Programs.otf", letters);
  for (char16_t code = u'b'; const auto& each : cases) {
    SCOPED_TRACE(code - u'b');
    EXPECT_EQ(font.GetGlyph(code)->GetOpenTypeGlyphMetrics().advance, each.advance);
    EXPECT_EQ(font.GetGlyph(code)->GetOpenTypeGlyphMetrics().top, each.top);
    EXPECT_EQ(GetFlags(font.GetGlyphOutlineW(code++)), each.flags);
  }
}

TEST_F(Glyph, OneRecordForEachLevelOfDetail) {
  TestFont letters;
  letters.Add(u'a', TestFont::Draw({{{0, 0}, {50, 100, false}, {100, 0}}}));
  QOROpenTypeFont& font = *Add("Letters.ttf", letters);
  QOROpenTypeGlyph* const full = font.GetGlyph(u'a');
  font.SetFontTesselationLevel(20);
  QOROpenTypeGlyph* const coarse = font.GetGlyph(u'a');
  EXPECT_EQ(font.GetGlyph(u'a'), coarse);
  EXPECT_FLOAT_EQ(coarse->GetGlyphTessellationFactor(), 0.2f);
  // Ten pieces of the curve have 11 points, and the return to the start makes 12. A factor of 0.2
  // leaves two pieces and thus 4 points, with (50, 50) as the middle of the curve.
  EXPECT_EQ(full->GetGlyphPolylineList().pointCount, 12);
  const QOR2DGeomTextPolylineList& lines = coarse->GetGlyphPolylineList();
  EXPECT_THAT(std::vector(lines.points, lines.points + 2 * lines.pointCount),
              ElementsAre(0, 0, 50, 50, 100, 0, 0, 0));
  // The list made before must give way to a new one: 5 pieces, so 6 points and the return.
  full->SetGlyphTessellationFactor(0.5f);
  EXPECT_EQ(full->GetGlyphPolylineList().pointCount, 7);
}

// No kerning, whole units, and the metrics of columns where the font has such.
TEST_F(Glyph, OldTextsInTrueTypeFonts) {
  TestFont letters;
  const int a = letters.Add(u'A', TestFont::Triangle());
  letters.tables["kern"] = TestFont::Numbers({0, 1, 0, 20, 1, 1, 0, 0, 0, a, a, -50});
  letters.tables["vhea"] = TestFont::Numbers({1, 0, 400, -601});
  Add("Old.ttf", letters);
  auto& font = dynamic_cast<QORTrueTypeFont&>(*QORFont::sGetFont("Old.ttf", 17999, false));
  int vertical[3], horizontal[3];
  ASSERT_EQ(font.GetGlyphMetrics(u'A', vertical, horizontal), S_OK);
  EXPECT_THAT(vertical, ElementsAre(400, 1001, -601));

  Attributes attributes = MakeAttributes(font, 0, 17999);
  attributes.spacing = 0.5f;
  QOR2DGeomTextTriPrimitiveList triangles;
  ASSERT_EQ(font.GetTextPolygon("AA", attributes, triangles), S_OK);
  ASSERT_EQ(font.polygonTriangleCount, triangles.vertexCount);
  ASSERT_GE(triangles.indexCount, 6);
  // Points are pairs of x and y, so this index is the x of the second letter's first point. The
  // step is the advance of 600 and 500 for the spacing; with the pair's -50 it would be 1050.
  EXPECT_EQ(triangles.vertices[triangles.vertexCount] - triangles.vertices[0], 1100);
  EXPECT_EQ(triangles.indices[triangles.indexCount / 2], triangles.indices[0] + triangles.vertexCount / 2);
  triangles.Free();
}

}  // namespace
