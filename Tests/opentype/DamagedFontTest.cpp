// Font files come from anywhere: whatever they hold, a text is shown, if only without some characters.
#include <ft2build.h>
#include FT_FREETYPE_H

#include <gtest/gtest.h>
#include <random>

#include "Image/QORFreeTypeFile.h"
#include "TestFont.h"
#include "opentype/QOROpenTypeFont.h"
#include "support/FontEnvironment.h"

namespace {

// Feeds broken font files to the font code under one registered name. The constructor registers an
// empty file so that the name gets an index and a path; Show() then replaces the file and reads it
// through a new font object with that index.
class DamagedFont : public testing::Test {
 protected:
  DamagedFont() {
    environment.Write("Fonts/Damaged.ttf", "");
    QORFont::sResetEnvironment();
    font = QORFont::sGetFont("Damaged.ttf", 0, false);
  }
  // The number of lines of a text in all the ways that a font is asked.
  int Show(const std::string& file, const QORUnicodeString& text) const {
    // The new font takes the index of the registered one, so the file has to lie under the same
    // path before the font is made. Results of the calls below are ignored: a damaged font may
    // fail them, and the tests judge by the lines that are left.
    std::filesystem::remove(font->_fontFilePath);  // writing over a file waits for the disk
    environment.Write("Fonts/Damaged.ttf", file);
    QOROpenTypeFont damaged(font->_fontIndex);
    constexpr float position[2] = {};
    constexpr int kerned = 1;
    QOR2DGeomTextAttributeSet attributes;
    QORFont::sComputeGeomAttributeSet(attributes, position, text, 10, 0, 3, 1, &damaged, 0, 0, 0, 1, 0,
                                      kerned, 21000);
    QOR2DGeomTextBoundingBox box;
    damaged.Compute2DGeomTextBoundingBox(text, attributes, box);
    for (const int mode : {0, 2})
      damaged.Show2DText(mode, nullptr, text.GetLengthInChar(), text.ConvertToUCChar(), attributes, box);
    for (int i = 0; i < text.GetLengthInChar(); ++i) damaged.GetGlyphOutlineW(text.ConvertToUCChar()[i]);
    // The widths start as null because a failing call may leave them untouched, and delete[] of
    // null does nothing.
    int ascender, descender, capHeight, stemWidth, first, last, count, *widths = nullptr;
    damaged.GetPrintFontMetrics(ascender, descender, capHeight, stemWidth, first, last, count, widths);
    delete[] widths;
    return QORFont::s2DTextPolylines.polylineCount;
  }

  const FontEnvironment environment;
  QORFont* font;
};

// Gives an empty string if the file can't be opened, so callers have to check before they index
// the result.
std::string Read(const char* path) {
  std::ifstream stream(path, std::ios::binary);
  return std::string(std::istreambuf_iterator<char>(stream), {});
}

TEST_F(DamagedFont, BytesFlippedAndEndsCut) {
  const char* const files[] = {"/usr/share/fonts/truetype/liberation2/LiberationMono-Italic.ttf",
                               "/usr/share/fonts/truetype/dejavu/DejaVuSansMono-Oblique.ttf",
                               "/usr/share/fonts/opentype/urw-base35/StandardSymbolsPS.otf",
                               "/usr/share/texmf/fonts/opentype/public/lm/lmmono9-regular.otf"};
  // The fixed seed gives the same damage on each run, so a failure can be repeated.
  std::mt19937 random(1);
  // Yields 0 to count - 1. An empty table has length 0, which is raised to 1 to keep the remainder
  // defined.
  const auto choose = [&](size_t count) { return random() % std::max<size_t>(count, 1); };
  for (const char* const path : files) {
    SCOPED_TRACE(path);
    const std::string whole = Read(path);
    // Four bytes, the highest first, as font files store them. They come from the whole font and
    // not from the damaged copy, so offsets stay right while damage adds up.
    const auto number = [&](size_t at) {
      size_t value = 0;
      for (size_t i = at; i < at + 4; ++i) value = value << 8 | static_cast<unsigned char>(whole[i]);
      return value;
    };
    const QORUnicodeString text = "AVe\u0301 \u00C5\u03B1\u03A9";
    // Ends the test if the intact font shows too little, as when it isn't installed and Read()
    // gave nothing for number() to index.
    ASSERT_GT(Show(whole, text), 5);
    for (int i = 0; i < 150; ++i) {
      std::string file = whole;
      // Most of a font are outlines: damage each table as often, and its start most of all.
      const size_t tables = number(2) & 0xFFFF, record = 12 + 16 * choose(tables);
      // A table record is 16 bytes, after a header of 12, with the offset at 8 and the length at
      // 12. One round in five damages the first 300 bytes instead, where the header and these
      // records are.
      const size_t start = i % 5 ? number(record + 8) : 0, length = i % 5 ? number(record + 12) : 300;
      // Four of the eight bytes fall anywhere in the table and four in its first 64 bytes.
      for (int k = 0; k < 8; ++k)
        file[start + choose(k % 2 ? length : std::min<size_t>(length, 64))] = char(random());
      Show(file, text);
      if (i % 5 == 0) Show(whole.substr(0, choose(whole.size())), text);
    }
  }
}

TEST_F(DamagedFont, GlyphsThatHoldThemselves) {
  TestFont letters;
  const int square = letters.Add(u'o', TestFont::Draw({{{0, 0}, {0, 9}, {9, 0}}}));
  // Glyphs are numbered in the order they are added, so this is the number that 'a' gets in the
  // next line. Adding another glyph in between would break the loop.
  const int self = square + 1;
  letters.Add(u'a', TestFont::Compose({{self, 0, 0}, {self, 0, 0}}));
  // Parts of parts, without any outline: the number of steps would be astronomic.
  int glyph = letters.Add(u' ', "");
  // Makes 'b' to 'h', each of 200 parts that are the glyph before it. Drawing 'h' part by part
  // would take 200^7, about 10^16, steps.
  for (int i = 0; i < 7; ++i) {
    glyph = letters.Add(char16_t(u'b' + i),
                        TestFont::Compose(std::vector(200, TestFont::Component{glyph, 0, 0})));
  }
  // Only the two 'o' have an outline, one line each.
  EXPECT_EQ(Show(letters.Build(), "o a h o"), 2);
}

// Each of many features is the same one, each of whose many lookups is the same one again.
TEST_F(DamagedFont, PositioningThatRepeatsItself) {
  const auto numbers = TestFont::Numbers;
  constexpr int many = 65535;
  const std::string zeros(2 * many, '\0');
  TestFont letters;
  letters.Add(u'a', TestFont::Triangle());
  const std::string lists = numbers({1}) + "latn" + numbers({22, 1}) + "kern" + numbers({20, 1, 10, 0});
  // The lists fill bytes 10 to 31. The script at 32, the language and the lookup at 36 and the
  // feature at 38 overlap, so that the one count at byte 40 serves the last three: 65535 features,
  // 65535 lookups in each, 65535 subtables in each of those.
  letters.tables["GPOS"] = numbers({1, 0, 10, 18, 26}) + lists + numbers({4, 0, 0, 0, many}) + zeros;
  EXPECT_EQ(Show(letters.Build(), "aaa"), 3);
}

TEST_F(DamagedFont, EndlessSubroutines) {
  const auto makeFont = [](const std::vector<std::string>& subroutines, const std::string& letter) {
    TestFont font;
    font.Add(u'a', "");
    font.tables["CFF "] = TestFont::Programs(subroutines, {"\x0E", letter});
    return font.Build();
  };
  const std::string square = "\x8B\x8B\x15\x9F\x06\x9F\x07\x77\x06\x0E";
  const std::string callFirst = "\x20\x1D", callSecond = "\x21\x1D";
  EXPECT_EQ(Show(makeFont({square}, callFirst), "a"), 1);
  EXPECT_EQ(Show(makeFont({callFirst}, callFirst), "a"), 0);
  // Both subroutines call the second one 10000 times. Two levels are 10^8 calls already, so a
  // limit on the depth alone wouldn't end this in time.
  std::string many;
  for (int i = 0; i < 10000; ++i) many += callSecond;
  EXPECT_EQ(Show(makeFont({many, many}, callFirst), "a"), 0);
}

TEST_F(DamagedFont, CutShortWhileInUse) {
  environment.Write("Fonts/Damaged.ttf", Read("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"));
  QOROpenTypeFont damaged(font->_fontIndex);
  damaged.GetGlyphOutlineW(u'A');
  FT_Library library;
  FT_Face face;
  ASSERT_EQ(FT_Init_FreeType(&library), 0);
  ASSERT_EQ(QOROpenFreeTypeFace(library, font->_fontFilePath.c_str(), 0, &face), 0);
  // Shortens the file in place, unlike Show(), which removes it first: whoever holds it open now
  // finds its end at byte 100. Reading on has to give an error; through a memory map it would
  // raise a signal.
  std::filesystem::resize_file(font->_fontFilePath, 100);
  EXPECT_NE(FT_Load_Char(face, 0x3A9, FT_LOAD_NO_SCALE), 0);
  // This frees the face along with the library.
  FT_Done_FreeType(library);
  for (char16_t character = u'B'; character < 0x500; ++character) damaged.GetGlyphOutlineW(character);
}

}  // namespace
