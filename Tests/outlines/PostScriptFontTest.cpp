/*
 * Builds small PostScript fonts in memory, writes them to a temporary font environment and checks
 * what the font classes make of them. A test describes glyphs as Type 1 programs, resets the
 * environment so that the files are found, gets the font by its file name and compares points,
 * metrics or names with values worked out by hand. Fonts with glyph numbers also need a character
 * map, which is chosen by registry and ordering. Damaged input has to end in a refused font or a
 * shortened glyph, not in a crash or an endless run.
 */
#include <ft2build.h>
#include <gmock/gmock.h>
#include <random>
#include FT_FREETYPE_H

#include "PostScriptFonts.h"
#include "System/QORString.h"
#include "fonts/QOR2DGeomText.h"
#include "outlines/GlyphContours.h"
#include "outlines/QORCIDFont.h"
#include "outlines/QORPostScriptGlyph.h"
#include "outlines/QORType1Font.h"
#include "support/CommaLocale.h"
#include "support/FontEnvironment.h"

// Outlines as lists of points: one contour after the other.
bool operator==(const GlyphPoint& a, const GlyphPoint& b) {
  // This operator and PrintTo stand outside the unnamed namespace because the standard library and
  // GoogleTest look them up in the namespace of GlyphPoint.
  return a.x == b.x && a.y == b.y;
}
void PrintTo(const GlyphPoint& point, std::ostream* out) {
  *out << point.x << ' ' << point.y;
}

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Points = std::vector<GlyphPoint>;

// A bar from (0, -100) to (500, -50). The Type 1 fonts below carry it because a font with neither
// this glyph nor .notdef is refused, having no sign for missing characters.
const TestGlyph Underscore = {"underscore",
                              "0 500 hsbw -100 vmoveto 500 hlineto 50 vlineto -500 hlineto "
                              "closepath endchar"};
// The corners are (100, 0), (400, 0) and (400, 400). Width and end are left out, so that tests can
// put their own around it.
constexpr char Triangle[] = "100 0 rmoveto 300 0 rlineto 0 400 rlineto closepath ";

class PostScriptFontTest : public testing::Test {
 protected:
  // Messages about faulty fonts are expected here and would only clutter the output. GoogleTest
  // allows one capture of stderr at a time, so the destructor has to end it for the next test.
  PostScriptFontTest() { testing::internal::CaptureStderr(); }
  ~PostScriptFontTest() override { testing::internal::GetCapturedStderr(); }

  // Each call overwrites the same two files. The reset has to come after writing and before
  // loading, so that the new files are read and not the font of the call before.
  QORFont* Add(const TestType1Font& font) {
    environment.Write("PostScript/Test.pfb", font.MakeSegments());
    environment.Write("PostScript/Test.AFM", font.MakeMetrics());
    QORFont::sResetEnvironment();
    return QORFont::sGetFont("Test.pfb", 21000, false);
  }
  static const OutlineGlyph* GetGlyph(QORFont* font, char16_t code) {
    const auto* const entry = font ? static_cast<const GlyphTableEntry*>(font->_glyphs[code]) : nullptr;
    if (!entry || !entry->description) return nullptr;
    // The contours are built by this call, so it has to come before a caller reads them.
    static_cast<QOROutlineFont*>(font)->TessGlyphList(1, &code, 0);
    return entry->description;
  }
  static Points GetPoints(QORFont* font, char16_t code) {
    const OutlineGlyph* const glyph = GetGlyph(font, code);
    // The impossible point tells a missing glyph from one whose outline is empty, which some tests
    // expect.
    return glyph ? glyph->contours[0]->points : Points{{-1, -1}};
  }

  FontEnvironment environment;
};

// Programs of the letter A; "B" is a plain triangle, the accent a square of 10.
TEST_F(PostScriptFontTest, DrawsCharStrings) {
  // A program that fails keeps what it has drawn so far. The 99 0 rlineto behind a fault would add
  // a point at x = 109 if the program went on.
  const struct {
    const char* charString;
    // In the division case 20 + 3.5 ends up as 23. The flex movements lead past the reference
    // point (50, 0) to two curves that meet at (50, 2) and end at (100, 0); they are so flat that
    // each becomes one line. In accented letters the accent's contour comes first.
    Points points;
    const char* why;
  } cases[] = {
      {"0 500 hsbw 100 0 rmoveto 300 0 rlineto 0 400 rlineto closepath endchar",
       {{100, 0}, {400, 0}, {400, 400}},
       "lines"},
      {"20 0 500 0 sbw 10 vmoveto 7 2 div hlineto 100 vlineto endchar",
       {{20, 10}, {23, 10}, {23, 110}},
       "division"},
      {"0 500 hsbw 0 0 rmoveto 1 callsubr endchar",
       {{0, 0}, {50, 0}, {50, 60}},
       "subroutines within another"},
      {"0 500 hsbw 0 0 rmoveto 10 0 rlineto 9 callsubr 99 0 rlineto",
       {{0, 0}, {10, 0}},
       "missing subroutine"},
      {"0 500 hsbw 0 0 rmoveto 10 0 rlineto 2 callsubr 99 0 rlineto",
       {{0, 0}, {10, 0}},
       "endless subroutine"},
      {"0 500 hsbw 0 0 rmoveto 10 0 rlineto nonsense 99 0 rlineto", {{0, 0}, {10, 0}}, "unknown operator"},
      {"0 500 hsbw 0 0 rmoveto 10 0 rlineto rlineto 99 0 rlineto", {{0, 0}, {10, 0}}, "missing operands"},
      // Two flat curves, whose points come by movements of the pen.
      {"0 500 hsbw 0 0 rmoveto 0 1 callothersubr 50 0 rmoveto 0 2 callothersubr -40 0 rmoveto 0 2 "
       "callothersubr "
       "20 2 rmoveto 0 2 callothersubr 20 0 rmoveto 0 2 callothersubr 20 0 rmoveto 0 2 callothersubr "
       "20 -2 rmoveto 0 2 callothersubr 10 0 rmoveto 0 2 callothersubr 50 100 0 3 0 callothersubr pop pop "
       "setcurrentpoint 80 vlineto endchar",
       {{0, 0}, {50, 2}, {100, 0}, {100, 80}},
       "flex"},
      {"0 500 hsbw 3 1 3 callothersubr pop callsubr 0 0 rmoveto 9 hlineto 9 vlineto endchar",
       {{0, 0}, {9, 0}, {9, 9}},
       "hint replacement"},
      {"0 500 hsbw 0 30 600 66 194 seac",
       {{30, 600}, {40, 600}, {40, 610}, {30, 610}, {100, 0}, {400, 0}, {400, 400}},
       "accented letter"},
      {"0 500 hsbw 0 -30 600 66 194 seac",
       {{-30, 600}, {-20, 600}, {-20, 610}, {-30, 610}, {100, 0}, {400, 0}, {400, 400}},
       "accent that starts before its letter"},
      {"0 500 hsbw 0 0 0 65 65 seac", {}, "a letter made of itself"},
  };
  TestType1Font font;
  // Number 1 calls number 0, which gives the nested case. Number 2 calls itself twice, so that
  // without a limit the work would double at each level. Number 3 does nothing and is what hint
  // replacement calls; number 9 does not exist.
  font.subroutines = {"60 vlineto return", "50 0 rlineto 0 callsubr return", "2 callsubr 2 callsubr",
                      "return"};
  for (const auto& sample : cases) {
    // Codes 66 and 194 of the standard encoding, used by seac, are B and acute; 65 is A itself.
    font.glyphs = {Underscore,
                   {"A", sample.charString},
                   {"B", std::string("0 500 hsbw ") + Triangle + "endchar"},
                   {"acute", "0 300 hsbw 0 0 rmoveto 10 hlineto 10 vlineto -10 hlineto closepath endchar"}};
    QORFont* const loaded = Add(font);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(GetPoints(loaded, u'A'), sample.points) << sample.why;
    // The width is set at the start of each program and has to outlast a failure further on.
    EXPECT_EQ(GetGlyph(loaded, u'A')->right, 500) << sample.why;
  }
}

TEST_F(PostScriptFontTest, ReadsBothFormsOfFiles) {
  // Numbers in font files have a decimal point, whatever the current locale uses.
  const CommaLocale locale;
  TestType1Font font;
  font.glyphs = {Underscore,
                 {"Delta", "0 500 hsbw 100 100 rmoveto 10 hlineto 10 vlineto closepath endchar"},
                 {"H", "0 500 hsbw endchar"}};
  // The third value slants by 0.0002 / 0.001 = 0.2 units per unit of height: (110, 110) becomes
  // 110 + 22 = 132 across and stays 110 high.
  font.header.replace(font.header.find("0.001 0 0 0.001"), 15, "0.001 0 0.0002 0.001");
  environment.Write("PostScript/Plain.pfa", font.MakePlainText());
  environment.Write("PostScript/Plain.afm", font.MakeMetrics());
  // Add resets the environment, so the plain file has to be written before; there is no second
  // reset, which leaves both fonts usable side by side.
  QORFont* const segments = Add(font);
  QORFont* const plain = QORFont::sGetFont("Plain.pfa", 21000, false);
  for (QORFont* const loaded : {segments, plain}) {
    ASSERT_TRUE(loaded);
    // Slanted by the font's matrix.
    EXPECT_THAT(GetPoints(loaded, 0x394),
                ElementsAre(GlyphPoint{120, 100}, GlyphPoint{130, 100}, GlyphPoint{132, 110}));
    // U+0394 is the Greek capital and U+2206 the increment sign; both lead to the glyph named
    // Delta.
    EXPECT_EQ(GetPoints(loaded, 0x2206), GetPoints(loaded, 0x394)) << "a second character of the same glyph";
    EXPECT_THAT(loaded->_fontMetrics, ElementsAre(500, 500, -200, 0, 0));
  }
}

// The letters of the metrics are 510 high, the font's box 700.
TEST_F(PostScriptFontTest, FindsTheHeightOfCapitals) {
  // Zones are pairs of bottom and top. The bottom of the second one counts if it agrees with the
  // letter H: 500 is near its 510, 400 is not, so then the letter's own height is taken. Without
  // an H the zone is believed, unless it lies above the font's box. Without a second zone the box
  // counts, even if there is an H.
  const struct {
    const char *zones, *letter;
    int height;
    const char* why;
  } cases[] = {{"-15 0 500 512 400 410", "H", 500, "the second zone"},
               {"-15 0 400 410 500 512", "H", 510, "sorted zones"},
               {"-15 0 662 674", "a", 662, "no letter to compare with"},
               {"-15 0 1100 1100", "a", 700, "a zone that no glyph reaches"},
               {"-15 0", "H", 700, "no zone"}};
  TestType1Font font;
  for (const auto& sample : cases) {
    font.privateValues = std::string("/BlueValues [") + sample.zones + "] def\n";
    font.glyphs = {Underscore, {sample.letter, "0 500 hsbw endchar"}};
    EXPECT_EQ(Add(font)->_fontMetrics[1], sample.height) << sample.why;
  }
  // The font of the last case, which gave 700, is loaded again: a height in the .inf file goes
  // before the calculated one.
  environment.Write("PostScript/Test.inf", "CapHeight 640\n");
  EXPECT_EQ(Add(font)->_fontMetrics[1], 640);
}

TEST_F(PostScriptFontTest, MeasuresFontsThatTellNoBox) {
  TestType1Font font;
  font.header = "/FontName /Test def\n";
  font.glyphs = {Underscore, {"A", std::string("0 600 hsbw ") + Triangle + "endchar"}};
  // Without a box in the header the extents come from the glyphs: 400 is the top of the triangle,
  // -100 the bottom of the underscore, 600 the greatest advance and 0 the left edge.
  EXPECT_THAT(Add(font)->_glyphExtents, ElementsAre(400, -100, 600, 0, 400, -100));
}

TEST_F(PostScriptFontTest, KeepsThePrivateDictionary) {
  TestType1Font font;
  font.glyphs = {Underscore};
  EXPECT_EQ(static_cast<QORType1Font*>(Add(font))->ComputeBaseStemWidth(), 70);
  font.privateValues =
      "/OtherBlues [1 2 3 4 5 6 7 8 9 10 11 12] def\n/BlueScale 0.05 def\n/StdHW [30] def\n"
      "/StemSnapV [80.5 90] def\n/LanguageGroup 1 def\n";
  const auto& loaded = *static_cast<QORType1Font*>(Add(font));
  const Type1PrivateDictionary& values = loaded.GetPrivateDictionary();
  // The Type 1 format allows five pairs of OtherBlues. The sixth pair given here has to be
  // dropped.
  EXPECT_EQ(values.OtherBlues.size(), 5u);
  EXPECT_EQ(values.BlueScale, 0.05);
  // BlueShift is not in the dictionary above, so the format's default of 7 applies.
  EXPECT_EQ(values.BlueShift, 7);
  EXPECT_EQ(loaded.ComputeBaseStemWidth(), 80.5) << "uprights count first";
  EXPECT_EQ(loaded.ComputeMinBitmapHeight(), 16) << "ideographs";
}

// Curves far off the grid never become flat, and add no point that would end their division.
TEST_F(PostScriptFontTest, EndsGlyphsThatWouldTakeHours) {
  TestType1Font font;
  std::string curves, calls;
  // Each curve ends 9 units further on. Subroutine 1 runs subroutine 0 a hundred times and the
  // glyph calls it twice, which makes 100 * 100 * 2 = 20000 curves.
  for (int i = 0; i < 100; ++i) curves += "0 0 0 0 9 0 rrcurveto ", calls += "0 callsubr ";
  font.subroutines = {curves + "return", calls + "return"};
  font.glyphs = {Underscore, {"A", "0 500 hsbw 2000000000 0 rmoveto 1 callsubr 1 callsubr endchar"}};
  // Coordinates are held at the largest 16-bit value. There the points coincide, and a repeated
  // point is not stored again.
  EXPECT_THAT(GetPoints(Add(font), u'A'), ElementsAre(GlyphPoint{32767, 0}));
}

TEST_F(PostScriptFontTest, RefusesFontsThatCanNotBeShown) {
  const auto replace = [](const char* from, const char* to) {
    // The pointers are captured by value and refer to literals, so the returned function may
    // outlive this call. It changes the first match and needs the text to contain it.
    return [=](std::string& text) { text.replace(text.find(from), strlen(from), to); };
  };
  TestType1Font font;
  font.subroutines = {"return"};
  font.glyphs = {Underscore};
  // The damages are a subroutine number out of range, a broken entry, an absurd count that must
  // not lead to a huge allocation, a count above the glyphs present, a missing glyph table and a
  // font without a sign for missing characters.
  for (const auto& damage :
       {replace("dup 0", "dup 1"), replace("dup 0", "put 0"), replace("/Subrs 1", "/Subrs 2000000000"),
        replace("/CharStrings 1", "/CharStrings 2"), replace("/CharStrings", "/Other"),
        replace("/underscore", "/A")}) {
    font.damage = damage;
    EXPECT_FALSE(Add(font));
  }
  font.damage = replace("/underscore", "/.notdef");
  EXPECT_THAT(GetPoints(Add(font), u'_'), testing::SizeIs(4)) << "the sign for missing characters";
  // Add has just written this file, and with it the same font was accepted, so the metrics alone
  // make the difference.
  std::filesystem::remove(environment.Path("PostScript/Test.AFM"));
  QORFont::sResetEnvironment();
  EXPECT_FALSE(QORFont::sGetFont("Test.pfb", 21000, false)) << "without metrics";
  EXPECT_TRUE(QORFont::sGetFont("SSS2.font", 21000, false));
}

TEST_F(PostScriptFontTest, TellsNamesAndStyles) {
  TestType1Font font;
  font.glyphs = {Underscore};
  environment.Write("PostScript/Menu.pfb", font.MakeSegments());
  environment.Write("PostScript/Menu.INF", "PCLStrokeWeight (0)\nMSMenuName (Menu-Sans)\n");
  // A segment starts with the byte 0x80 and its type, and 7 is no valid type. Such a file still
  // appears in the list, with empty names.
  environment.Write("PostScript/Damaged.pfb", "\x80\x07");
  environment.Write("PostScript/Mincho.cid", TestCIDFont().Make());
  // These names come from FontName: capitals and the hyphen separate the words, and a weight of
  // Bold becomes a style and leaves the name, while Light stays in it.
  environment.Write("PostScript/Mincho.afm", "Weight Light\nFontName TestMincho-Light\nIsFixedPitch true\n");
  environment.Write("PostScript/Roman.cid", TestCIDFont().Make());
  environment.Write("PostScript/Roman.afm", "Weight Bold\nFontName TestRoman3-Bold\n");
  Add(font);
  std::vector<std::string> names;
  for (int i = 0; i < QORFont::sGetFontCount(); ++i) {
    QORString name, set, longName, shortName, family, weight, fullName, fontName;
    int type, bold = 0, italic = 0, variable = 0;
    float angle = 0;
    QORFont::sGetFontGeneralInformation(i, name, type, set);
    // Stroke fonts are in the list as well, but do not come from the files written here.
    if (type == QORFontTypeStroke) continue;
    QORFont::sGetFontOtherGeneralInformation(i, longName, shortName, bold, italic, family, variable, angle,
                                             weight, fullName, fontName);
    names.push_back(std::string(name.CastToCharPtr()) + ": " + longName.CastToCharPtr() + ", " +
                    shortName.CastToCharPtr() + ", " + weight.CastToCharPtr() + (bold ? ", bold" : "") +
                    (variable ? "" : ", fixed"));
  }
  EXPECT_THAT(names, testing::UnorderedElementsAre(
                         "Test.pfb: Test Sans, Test Sans, Bold, bold", "Menu.pfb: Test Sans, Menu-Sans, Bold",
                         "Damaged.pfb: , , ", "Mincho.cid: , Test Mincho Light, Light, fixed",
                         "Roman.cid: , Test Roman3, Bold, bold"));
}

// Codes 0x41 to 0x43 become glyphs 1 to 3, and 0x4E00 and 0x4E01 become 4 and 5. The underscore
// shares glyph 3 with the letter C.
constexpr char CMap[] =
    "%!PS-Adobe-3.0 Resource-CMap\n/CMapName /Test-H def\n/CIDSystemInfo 3 dict dup begin\n"
    "  /Registry (Adobe) def\n  /Ordering (Test1) def\n  /Supplement 4 def\nend def\n"
    "1 begincodespacerange\n  <0000> <ffff>\nendcodespacerange\n"
    "2 begincidrange\n<0041> <0043> 1\n<4e00> <4e01> 4\nendcidrange\n1 begincidchar\n<005f> "
    "3\nendcidchar\nendcmap\n";

TEST_F(PostScriptFontTest, ReadsGlyphsOfCIDFontsWhenShown) {
  TestCIDFont font;
  font.parts = {{}, {"0.0005 0 0 0.0005 0 0", {"30 vlineto return", "10 hlineto 0 callsubr return"}}};
  const std::string square = "0 1000 hsbw 0 0 rmoveto 10 hlineto 10 vlineto -10 hlineto closepath endchar";
  // A glyph's number is its place in this list, and its first value selects the part that supplies
  // matrix and subroutines. Glyph 2, the letter B, uses the second part, whose matrix halves
  // everything: x = 100 becomes 50, the height of 30 becomes 15 and the width of 1000 becomes 500.
  font.glyphs = {{0, square},
                 {0, square},
                 {1, "0 1000 hsbw 100 0 rmoveto 1 callsubr closepath endchar"},
                 {0, square},
                 {0, ""}};
  environment.Write("PostScript/Test.cid", font.Make());
  // This map has the same registry and ordering but a lower supplement and no codes. If it were
  // chosen, A and B would have no glyphs.
  environment.Write("PostScript/Old.cmap",
                    "/CIDSystemInfo\n/Registry (Adobe)\n/Ordering (Test1)\n/Supplement 3\n");
  environment.Write("PostScript/Test.cmap", CMap);
  QORFont::sResetEnvironment();
  QORFont* const loaded = QORFont::sGetFont("Test.cid", 21000, false);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->_replacementCode, u'_');
  // Glyphs of such a font are read when a text is prepared. C is in the map but not in this text,
  // so it has no glyph yet.
  loaded->InitTextShow(u"AB\u4E00Z", 4);
  EXPECT_EQ(GetPoints(loaded, u'A').size(), 4u);
  EXPECT_THAT(GetPoints(loaded, u'B'), ElementsAre(GlyphPoint{50, 0}, GlyphPoint{55, 0}, GlyphPoint{55, 15}));
  EXPECT_EQ(GetGlyph(loaded, u'B')->right, 500);
  EXPECT_FALSE(GetGlyph(loaded, u'C')) << "not shown yet";
  EXPECT_FALSE(GetGlyph(loaded, u'\u4E00')) << "empty";
  EXPECT_FALSE(GetGlyph(loaded, u'Z')) << "not in the map";

  // The file is one that others read, too.
  FT_Library library;
  FT_Face face;
  FT_Init_FreeType(&library);
  ASSERT_EQ(FT_New_Face(library, loaded->_fontFilePath.c_str(), 0, &face), 0);
  ASSERT_EQ(FT_Load_Glyph(face, 2, FT_LOAD_NO_SCALE), 0);
  EXPECT_EQ(face->glyph->outline.n_points, 3);
  FT_Done_FreeType(library);
}

TEST_F(PostScriptFontTest, ShowsCIDFontsWithAndWithoutMetrics) {
  TestCIDFont font;
  font.parts = {{"1 0 0 1 0 0", {}}};
  font.glyphs.assign(4,
                     {0, "0 1000 hsbw 0 0 rmoveto 600 hlineto 600 vlineto -600 hlineto closepath endchar"});
  std::string file = font.Make();
  // The part's matrix is the identity here, so the scale has to come from this matrix of the whole
  // font.
  file.insert(file.find("/FontBBox"), "/FontMatrix [0.001 0 0 0.001 0 0] def\n");
  environment.Write("PostScript/Test.cid", file);
  environment.Write("PostScript/Test.cmap", CMap);
  // The first round has no metrics, and 700 is then taken as the height of capitals. The metrics
  // written at the end of the body make it 600 in the second round. The text height matches in
  // both, so the scale is 1 and two advances of 1000 give 2000.
  for (const float capHeight : {700.f, 600.f}) {
    QORFont::sResetEnvironment();
    QORFont* const loaded = QORFont::sGetFont("Test.cid", 21000, false);
    ASSERT_TRUE(loaded);
    QOR2DGeomTextAttributeSet attributes;
    QOR2DGeomTextBoundingBox box;
    const float origin[2] = {};
    QORFont::sComputeGeomAttributeSet(attributes, origin, "AB", capHeight, 0, 3, 0, loaded, 0, 0, 0, 1, 0, 0,
                                      21000);
    loaded->Compute2DGeomTextBoundingBox("AB", attributes, box);
    EXPECT_FLOAT_EQ(box.length, 2000);
    EXPECT_FLOAT_EQ(box.top, 600);
    environment.Write("PostScript/Test.afm",
                      "CapHeight 600\nStartCharMetrics 3\nC -1 ; W0X 1000 ; N 1 ; B 0 0 600 600 ;\n"
                      "C -1 ; W0X 1000 ; N 2 ; B 0 0 600 600 ;\nC -1 ; W0X 1000 ; N 3 ; B 0 0 600 600 ;\n");
  }
}

// Overwrites, removes or repeats some bytes.
void Damage(std::string& bytes, std::minstd_rand& random) {
  for (int i = 0; i < 3 && !bytes.empty(); ++i) {
    // The position is always within the string. The count may reach beyond the end, where erase
    // and substr stop by themselves.
    const size_t at = random() % bytes.size(), count = random() % 20;
    switch (random() % 4) {
      case 0:
        bytes[at] = static_cast<char>(random());
        break;
      case 1:
        bytes.erase(at, count);
        break;
      case 2:
        bytes.insert(at, bytes.substr(at, count));
        break;
      default:
        for (size_t k = at; k < std::min(at + count, bytes.size()); ++k) bytes[k] = '9';
    }
  }
  // One time in eight the rest is cut off. The + 1 permits the full length and avoids a division
  // by zero for an empty string.
  if (random() % 8 == 0) bytes.resize(random() % (bytes.size() + 1));
}

TEST_F(PostScriptFontTest, SurvivesDamagedFiles) {
  // The fixed seed repeats the same damages in each run, so that a failure can be reproduced.
  std::minstd_rand random(7);
  const std::string letter = std::string("0 500 hsbw ") + Triangle + "0 callsubr endchar";
  TestType1Font type1;
  type1.subroutines = {"5 5 rmoveto 1 callsubr return", "9 hlineto 9 vlineto return"};
  TestCIDFont cid;
  cid.parts = {{"0.001 0 0 0.001 0 0", type1.subroutines}};
  cid.glyphs = {{0, letter}, {0, letter}, {0, letter}, {0, letter}};
  environment.Write("PostScript/Test.cmap", CMap);
  environment.Write("PostScript/Test.afm", "");
  int loaded = 0;
  for (int i = 0; i < 200; ++i) {
    // The glyphs are set anew each round, or damages would pile up. B is composed of A twice and
    // so meets the damaged program by way of seac too.
    type1.glyphs = {Underscore, {"A", letter}, {"B", "0 500 hsbw 0 0 5 65 65 seac"}};
    Damage(type1.glyphs[1].code, random);
    // Rounds alternate between damage to the font's text, damage to the finished file and damage
    // to the program of A alone. The deeper kinds get past the first checks of the reader.
    type1.damage = [&](std::string& text) {
      if (i % 3 == 0) Damage(text, random);
    };
    std::string type1File = type1.MakeSegments(), cidFile = cid.Make(), map = CMap;
    if (i % 3 == 1) Damage(type1File, random);
    Damage(cidFile, random);
    if (i % 10 == 0) Damage(map, random);
    environment.Write("PostScript/Test.pfb", type1File);
    environment.Write("PostScript/Test.cid", cidFile);
    environment.Write("PostScript/Test.cmap", map);
    QORFont::sResetEnvironment();
    for (const char* const name : {"Test.pfb", "Test.cid"}) {
      QORFont* const font = QORFont::sGetFont(name, 21000, false);
      // Refusing a damaged font is a valid outcome; the ones that load must get through measuring
      // and drawing.
      if (!font) continue;
      ++loaded;
      QOR2DGeomTextAttributeSet attributes;
      QOR2DGeomTextBoundingBox box;
      const float origin[2] = {};
      QORFont::sComputeGeomAttributeSet(attributes, origin, "AB", 10, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 21000);
      font->Compute2DGeomTextBoundingBox("AB", attributes, box);
      for (const int mode : {0, 2}) font->Show2DText(mode, nullptr, 2, u"AB", attributes, box);
    }
  }
  // Of 400 attempts more than 100 have to load, or the test would pass by refusing nearly
  // everything.
  EXPECT_GT(loaded, 100);
}

TEST_F(PostScriptFontTest, MapsCodesToGlyphNumbers) {
  environment.Write("PostScript/Parent.cmap", CMap);
  environment.Write(
      "PostScript/Child.cmap",
      "/Test-H usecmap\n/CMapName /Test-V def\n/CIDSystemInfo 3 dict dup begin\n/Registry (Adobe) def\n"
      "/Ordering (Test1) def\n/Supplement 6 def\nend def\n1 begincidrange\n<8140> <827e> 633\n"
      "endcidrange\n2 begincidchar\n<000281ff> 6\n<8145> 7\n<0042> 8\n<nonsense> 9\nendcidchar\n");
  QORFont::sResetEnvironment();
  QORFont::sGetFontCount();
  const QORCMAP* const map = QORCMAP::sFind("Adobe", "Test1");
  ASSERT_TRUE(map);
  // The last byte of the range runs from 40 to 7e in each row, 63 codes, so 0x8240 is 633 + 63 =
  // 696 and 0x8145 is 633 + 5 = 638. Single entries do not replace a code that is already mapped,
  // be it by the range or by the parent, which is why 7 and 8 do not appear.
  const std::pair<char16_t, int> pairs[] = {{0x8145, 638}, {0x8240, 696}, {0x42, 2}, {0x4E01, 5}};
  for (const auto& [code, expected] : pairs) {
    int cid = -1;
    char16_t back = 0;
    EXPECT_TRUE(map->CodeToCID(code, cid));
    EXPECT_EQ(cid, expected);
    EXPECT_TRUE(map->CIDToCode(expected, back));
    EXPECT_EQ(back, code);
  }
  int cid;
  // The entry <000281ff> has four bytes. Cutting it to its last two would wrongly map this code to
  // 6.
  EXPECT_FALSE(map->CodeToCID(0x81FF, cid)) << "only the end of a longer code";
  EXPECT_FALSE(QORCMAP::sFind("Adobe", "Other"));
}

}  // namespace
