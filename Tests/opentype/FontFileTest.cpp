// What is read of font files: for the registry, and for applications that hold them open.
#include <gmock/gmock.h>

#include "FontFixture.h"
#include "fonts/QORFontResourceError.h"
#include "outlines/QORTrueTypeCollectionFont.h"
#include "outlines/QORTrueTypeFont.h"

namespace {

using testing::ElementsAre;
using FontFiles = FontFixture;
using Collection = QORTrueTypeCollectionFont;

// Each code gets a triangle, and glyph numbers follow the order of the codes from 1 on: in u"ba",
// 'a' is glyph 2. The font is returned unbuilt so that tests can still add tables or change names.
TestFont MakeFont(const char* family, std::u16string_view codes, int weight = 400) {
  TestFont font;
  font.SetFamily(family);
  font.weight = weight;
  for (const char16_t code : codes) font.Add(code, TestFont::Triangle());
  return font;
}

// Finds the entry by the index of the font. The search has no end mark, so the font must have an
// entry in the table.
const EnvOutlineFontHeaderType& GetHeader(const char* name) {
  const QORFont* const font = QORFont::sGetFont(name, 0, false);
  font->GetFontStyle();  // makes the headers
  const EnvOutlineFontGeneralInformationType* entry = QOROutlineFont::sEnvOutlineFontGenInfo;
  while (entry->fontIndex != font->_fontIndex) ++entry;
  return *entry->header;
}

TEST_F(FontFiles, NamesAndStylesInTheRegistry) {
  TestFont demi = MakeFont("Sample", u"", 600), old = MakeFont("", u"", 450);
  // The numbers are 16-bit halves. -13 and 0x8000 make an angle of -13 + 0.5 = -12.5, and the last
  // pair, 0 and 1, says that the pitch is fixed.
  demi.tables["post"] = TestFont::Numbers({3, 0, -13, 0x8000, 0, 0, 0, 1});
  old.SetFamily("Classic", false);
  Add("Demi.otf", demi);
  Add("Old.ttf", old);
  Add("Nameless.ttf", "no font at all");
  const EnvOutlineFontHeaderType& header = GetHeader("Demi.otf");
  EXPECT_THAT((std::array{header.FamilyName, header.Weight}), ElementsAre("Sample", "Demi"));
  EXPECT_THAT((std::array{header.IsBold, header.IsItalic, header.IsVariablePitch}), ElementsAre(1, 1, 0));
  // The upper half of the angle is taken as it is, so -12.5 becomes -13 and not -12.
  EXPECT_EQ(header.ItalicAngle, -13);
  EXPECT_EQ(GetHeader("Old.ttf").FamilyName, "Classic");
  EXPECT_EQ(GetHeader("Old.ttf").Weight, "Regular");
  // A file that can't be read as a font goes by its file name without the extension.
  EXPECT_EQ(GetHeader("Nameless.ttf").FullName, "Nameless");
}

TEST_F(FontFiles, OneThatVanishesLeavesTheOthers) {
  environment.Write("Fonts/A.otf", MakeFont("First", u"a").Build());
  environment.Write("Fonts/B.otf", MakeFont("Second", u"a").Build());
  QORFont::sResetEnvironment();
  // Has the fonts counted while both files exist, so that the removal hits a font that is already
  // known.
  QORFont::sGetFontCount();
  std::filesystem::remove(environment.Path("Fonts/A.otf"));
  EXPECT_EQ(GetHeader("B.otf").FamilyName, "Second");
  EXPECT_EQ(GetHeader("A.otf").FamilyName, "A");
  // A glyph of the lost file is still an object, only without contours.
  EXPECT_EQ(Get("A.otf")->GetGlyph(0)->GetContourCount(), 0);
  EXPECT_THROW(QOROpenTypeFont::ReadTableData(0), QORError_var);
}

TEST_F(FontFiles, QuestionsToAnOpenFile) {
  TestFont letters = MakeFont("Sample", u"ac", 700);
  letters.tables["post"] = TestFont::Numbers({3, 0, -12, 0, -75, 50, 0, 1});
  QOROpenTypeFont& font = *Add("Sample.ttf", letters);
  // The holder owns the open file; the plain pointer below is valid only as long as the holder
  // lives.
  const QORFileHolder holder = Open(font);
  FILE* const file = holder.get();

  QORUnicodeString family, other;
  EXPECT_EQ(QOROpenTypeFont::ReadNameTable(file, family, other, other, other, other, 0), S_OK);
  EXPECT_EQ(family, "Sample");
  int v[4] = {};
  unsigned range[4];
  // Without room for the ranges the call fails, though the file is the same as in the next line.
  EXPECT_EQ(QORTrueTypeFont::ReadOS2Table(file, v[0], v[1], nullptr), E_FAIL);
  EXPECT_EQ(QORTrueTypeFont::ReadOS2Table(file, v[0], v[1], range), S_OK);
  EXPECT_EQ(v[0], 700);
  EXPECT_EQ(QORTrueTypeFont::ReadPostTable(file, v[0], v[1], v[2], v[3]), S_OK);
  EXPECT_THAT(v, ElementsAre(-12, -75, 50, 1));
  EXPECT_EQ(QORTrueTypeFont().GetCharBoundingBox(file, u'c', v[0], v[1], v[2], v[3]), S_OK);
  EXPECT_THAT(v, ElementsAre(9, 0, 600, 0));
  EXPECT_TRUE(QOROpenTypeFont::isTablePresent(file, "glyf"));
  EXPECT_FALSE(QOROpenTypeFont::isTablePresent(file, "CFF"));
  OTFMetricsStruct metrics;
  EXPECT_EQ(font.GetFontMetrics(file, metrics), E_FAIL) << "for want of the last table";
  // What was read before the failure stays filled in.
  EXPECT_EQ(metrics.height, 1000);

  // There are 100 places, 0 to 99, and 'c' is 99. The end of the range, 'd', is thus excluded: an
  // entry for it would lie outside the vector.
  std::vector<int> glyphs(u'd', -1);
  EXPECT_EQ(QORFont::GetAllGlyphIndices(file, glyphs.data(), u'a', u'd', 0), S_OK);
  EXPECT_THAT((std::array{glyphs[u'a'], glyphs[u'b'], glyphs[u'c']}), ElementsAre(1, -1, 2));
  EXPECT_EQ(QORFont::GetGlyphIndex(file, u'c', v[0], 0), S_OK);
  EXPECT_EQ(QORFont::GetGlyphIndex(nullptr, u'c', v[0], 0), E_FAIL);
  GlyphOutline outline;
  EXPECT_EQ(LoadGlyfOutline(file, 0, v[0], outline), S_OK);
  EXPECT_EQ(outline.points.size(), 3u);
  QOROpenTypeGlyph::Metrics size;
  EXPECT_EQ(font.GetGlyph(u'c')->GetOpenTypeGlyphMetricsFromFile(file, size), S_OK);
  EXPECT_EQ(size.top, 9);
}

TEST_F(FontFiles, FontsOfACollection) {
  Add("Set.ttc", TestFont::BuildCollection({MakeFont("One", u"a"), MakeFont("Two", u"ba")}));
  QOROpenTypeFont& second = *Get("Set_1.ttc");
  EXPECT_EQ(second.GetFamilyName(), "Two");
  // In the first font 'a' is glyph 1, so 2 shows that the second one was read.
  EXPECT_EQ(second.GetGlyph(u'a')->GetGlyphIndex(), 2);
  // A copy, used after the file is gone.
  const std::string path = second._fontFilePath;
  EXPECT_EQ(Collection::sGetFontOffset("Set_1.ttc", path.c_str()), second.GetFontFaceOffset());
  // The collection has two fonts; a number beyond them leads to the offset of the first.
  EXPECT_EQ(Collection::sGetFontOffset("Set_7.ttc", path.c_str()), Get("Set.ttc")->GetFontFaceOffset());
  std::filesystem::remove(path);
  EXPECT_EQ(Collection::sGetEmbeddedFontCount(path.c_str()), 2) << "counted before";
  // The count was kept, but an offset has to be read from the file, which is gone.
  EXPECT_THROW(Collection::sGetFontOffset("Set_1.ttc", path.c_str()), QORError_var);

  environment.Write("Plain.ttc", TestFont().Build());
  // Claims 4294967295 fonts and ends right there, at byte 12. It has to count as none, while a
  // plain font under the name of a collection counts as one.
  environment.Write("Boastful.ttc", "ttcf" + TestFont::Long(0x10000) + TestFont::Long(0xFFFFFFFF));
  EXPECT_EQ(Collection::sGetEmbeddedFontCount(environment.Path("Plain.ttc").c_str()), 1);
  EXPECT_EQ(Collection::sGetEmbeddedFontCount(environment.Path("Boastful.ttc").c_str()), 0);
  EXPECT_EQ(Collection::sGetEmbeddedFontCount(""), 0);
}

// The switch is read once, so this takes a process of its own.
using FontFilesDeathTest = FontFixture;
TEST_F(FontFilesDeathTest, GlyphsAndKerningAreReadAnewWhenTold) {
  // This style starts the program anew for the child, where a fork would inherit a switch that
  // earlier tests have already caused to be read.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [this] {
    setenv("DISABLEOPENTYPEPERFO", "1", 1);
    QOROpenTypeFont& font = *Add("Sample.ttf", MakeFont("Sample", u"a"));
    TestFont later = MakeFont("Sample", u"ab");
    // One pair: glyphs 1 and 2, which are 'a' and 'b', by -50. The length of 20 is 6 bytes of
    // subtable header, 8 that start with the number of pairs, and 6 for the pair.
    later.tables["kern"] = TestFont::Numbers({0, 1, 0, 20, 1, 1, 0, 0, 0, 1, 2, -50});
    std::filesystem::remove(font._fontFilePath);
    EXPECT_EQ(font.GetGlyph(u'a')->GetContourCount(), 0);
    environment.Write("Fonts/Sample.ttf", later.Build());
    EXPECT_EQ(font.GetGlyph(u'b')->GetGlyphIndex(), 2);
    EXPECT_EQ(font.GetGlyph(u'b')->GetContourCount(), 1);
    EXPECT_EQ(font.GetKerningValue(u'a', u'b'), -50);
    // std::exit doesn't destroy the fixture, so the child has to remove its folder itself.
    std::filesystem::remove_all(environment.Path());
    // The parent sees only the exit code: a failed expectation in the child makes it 1.
    std::exit(HasFailure());
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

// While fonts are tested, files tell the links between them.
class FontLinks : public FontFixture {
 protected:
  // Links are written before Base.ttf is added, since Add() resets the environment and so comes
  // last. Missing.ttf is named but not written, and the names of the Gothic font differ in case
  // between the link, the file and the key.
  FontLinks() {
    QORFont::sTestFont = true;
    environment.Set("BVK_TKZ_REC", environment.Path().c_str());
    environment.Set("BVK_TKZ_SLASH", "/");
    environment.Write("FontLinkingRegistrySimulation",
                      "KeyName Base Data\nMissing.ttf\nMSGOTHIC.TTC,gothic two\n"
                      "KeyName Gothic Two Data\nFar.otf\nKeyName End Data\n");
    environment.Write("FontLinkingRegistrySimulationTTE", "KeyName Base Data\nMine.tte\nKeyName End Data\n");
    TestFont mine = MakeFont("Mine", u"\uE000");
    // Present but without an outline, so it doesn't count as found, and the outline that Gothic
    // Two has for this code isn't taken either.
    mine.Add(0xE001, "");
    environment.Write("Mine.tte", mine.Build());
    environment.Write("Fonts/msgothic.ttc", TestFont::BuildCollection({MakeFont("Gothic One", u"gh"),
                                                                       MakeFont("Gothic Two", u"g\uE001")}));
    environment.Write("Fonts/Far.otf", MakeFont("Far", u"fr").Build());
    environment.Write("Fonts/Far-Bold.otf", MakeFont("Far", u"f", 700).Build());
    environment.Write("Fonts/Base-Bold.ttf", MakeFont("Base", u"a", 700).Build());
    Add("Base.ttf", MakeFont("Base", u"a"));
  }
  // The flag is static and would otherwise stay set for later tests.
  ~FontLinks() override { QORFont::sTestFont = false; }
};

// A bold font prefers the bold file of a linked family: 'f' comes from Far-Bold.otf, but 'r',
// which only the regular one has, from Far.otf as its glyph 2. 'h' is only in the first Gothic
// font, which no link names.
TEST_F(FontLinks, LeadToTheFontThatHasACharacter) {
  const struct {
    const char* font;
    char16_t code;
    const char* helper;
    int found;
  } cases[] = {{"Base.ttf", u'g', "msgothic_1.ttc", 1},    {"Base.ttf", u'h', "", 0},
               {"Base.ttf", u'f', "Far.otf", 1},  // a link of a link
               {"Base-Bold.ttf", u'f', "Far-Bold.otf", 1}, {"Base-Bold.ttf", u'r', "Far.otf", 2},
               {"Base.ttf", 0xE000, "Mine.tte", 1},        {"Base.ttf", 0xE001, "", -1}};
  for (const auto& each : cases) {
    int found;
    const QOROpenTypeFont* const helper = Get(each.font)->GetAssociatedFontForCodeChar(each.code, found);
    EXPECT_EQ(helper ? helper->_fontName : "", each.helper) << int(each.code);
    EXPECT_EQ(found, each.found) << int(each.code);
  }
  // 'z' isn't in this font either, yet the answer is yes, whereas the missing U+E000 below makes
  // it no, even though a linked font has it.
  EXPECT_TRUE(Get("msgothic_1.ttc")->CheckIfAllCharactersPresent(2, u"z\uE001"));
  EXPECT_FALSE(Get("Base.ttf")->CheckIfAllCharactersPresent(2, u"a\uE000"));
}

}  // namespace
