/*
 * Exercises the process-wide font registry behind QORFont, the map of substitutes, and the
 * functions that describe fonts and cut texts. The registry tests first create a FontEnvironment,
 * whose directory and variables decide what is found, and then ask by name or index. What they
 * find is shared: the same name gives the same QORFont until the file changes, the font is
 * unloaded or sResetEnvironment makes the registry start anew. KeepsMetrics therefore resets after
 * adding a file. Where messages are expected, stderr is captured around the calls.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <thread>

#include "System/QORString.h"
#include "fonts/QORFont.h"
#include "fonts/QORFontCallbackManager.h"
#include "fonts/QORFontFunctions.h"
#include "fonts/QORFontLinks.h"
#include "fonts/QORFontMapManager.h"
#include "fonts/QORFontMetrics.h"
#include "fonts/QORFontResourceError.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "fonts/VisFontServices.h"
#include "support/FontEnvironment.h"
#include "twod/QOR2DGeometricTextGP.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;

// Fonts count from 1 here. sGetFontName gives null outside 1 to the count, from which no string
// may be built.
std::vector<std::string> ListFonts() {
  std::vector<std::string> names;
  for (int i = 1; i <= QORFont::sGetFontCount(); ++i) names.emplace_back(QORFont::sGetFontName(i));
  return names;
}

TEST(QORFontRegistry, FindsFontsBelowTheRoots) {
  FontEnvironment environment;
  environment.Write("first/Stroke/A.font", PlainStrokeFont);
  // The same name in the second root. Its content is no font, so it would show if this file won.
  environment.Write("second/Stroke/A.font", "unreadable");
  environment.Write("second/Stroke/B.FONT", PlainStrokeFont);
  environment.Write("second/TrueType/T.ttf", "");
  environment.Write("second/Fonts/T.ttf", "");
  environment.Write("second/PostScript/P.pfb", "");
  environment.Write("second/PostScript/readme.txt", "");
  // A folder with a font's name has to be reported, not listed.
  std::filesystem::create_directory(environment.Path("second/Fonts/Folder.ttf"));
  environment.Set("QORFontPath",
                  (environment.Path("first") + ";;missing;" + environment.Path("second")).c_str());

  testing::internal::CaptureStderr();
  // Each stroke font also brings an italic twin. LINE and SSS2 are there without being written
  // here, and T.ttf is listed once for each of its two folders.
  EXPECT_THAT(ListFonts(),
              ElementsAre("A.font", "A_Italic.font", "LINE.font", "LINE_Italic.font", "SSS2.font",
                          "SSS2_Italic.font", "B.FONT", "B.FONT_Italic.font", "T.ttf", "T.ttf", "P.pfb"));
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Font Folder.ttf file is actually a folder"));

  QORFont* const font = QORFont::sGetFont("a.FONT", 0xFFFFFFFF, false);
  ASSERT_TRUE(font);
  EXPECT_EQ(font->_fontFilePath, environment.Path("first/Stroke/A.font")) << "the first root counts";
  EXPECT_EQ(QORFont::sGetFont("A.font", 21000, true), font);
  EXPECT_TRUE(QORFont::sGetFont("b.Font", 0, false)) << "the file's extension chooses the format";
  EXPECT_EQ(QORFont::sGetFont("A_Italic.font", 0, false)->GetFontStyle(), QORFontStyleItalic);
  QORString name, characterSet;
  int type = -5;
  // This index counts from 0, unlike that of sGetFontName: 10 is the eleventh and last font,
  // P.pfb.
  QORFont::sGetFontGeneralInformation(10, name, type, characterSet);
  EXPECT_EQ(name, "P.pfb");
  EXPECT_EQ(type, QORFontTypePostScript);
  EXPECT_EQ(characterSet, "Undef");
}

TEST(QORFontRegistry, LooksAgainAfterAFailure) {
  FontEnvironment environment;
  // With this path of 1014 characters the search fails. Its empty result must not be kept, or the
  // good path below would find nothing.
  environment.Set("QORFontPath", std::string(1014, 'x').c_str());
  testing::internal::CaptureStderr();
  EXPECT_EQ(QORFont::sGetFontCount(), 0);
  testing::internal::GetCapturedStderr();
  environment.Set("QORFontPath", environment.Path().c_str());
  EXPECT_GT(QORFont::sGetFontCount(), 0);
}

TEST(QORFontRegistry, NeverEmptyOnLinux) {
  const FontEnvironment environment(true);
  EXPECT_STREQ(QORFont::sGetDefaultFont(), "SSS2.font");
  EXPECT_THAT(ListFonts(), IsSupersetOf({"SSS2.font", "DejaVuSans.ttf", "LiberationSans-Regular.ttf"}));
}

TEST(QORFontRegistry, ReplacesFontsThatDocumentsExpect) {
  const FontEnvironment environment(true);
  QORFont* const substitute = QORFont::sGetFont("LiberationSans-Regular.ttf", 21000, false);
  QORFont* const font = QORFont::sGetFont("Arial.ttf", 21000, true);
  ASSERT_TRUE(font);
  EXPECT_NE(font, substitute);
  EXPECT_EQ(font->_fontName, "arial.ttf");
  EXPECT_EQ(font->_fontFilePath, substitute->_fontFilePath);
  EXPECT_TRUE(QORFontMapManager::sGetFontMapManager().IsFontSubstituted(font));
  EXPECT_FALSE(QORFontMapManager::sGetFontMapManager().IsFontSubstituted(substitute));
  testing::internal::CaptureStderr();
  EXPECT_FALSE(QORFont::sGetFont("arial.ttf", 21000, false));
  testing::internal::GetCapturedStderr();

  QORUnicodeString unused, family;
  int bold, italic, pitch;
  float angle;
  QORFont::sGetFontOtherGeneralInformation(font->_fontIndex, unused, unused, bold, italic, family, pitch,
                                           angle, unused, unused, unused);
  EXPECT_EQ(family, "arial");

  // The substitute is wider: its texts are made smaller.
  const float position[] = {0, 0};
  // The text starts at x = 0, so the x of the second corner is its width. The two texts differ
  // only in their font, so their ratio is the factor applied to the substitute.
  const auto widthOf = [&](const QORFont* shown) {
    auto* const text =
        new QOR2DGeometricTextGP(position, "Halvorn", 10, 0, 3, 1, shown, 0, 0, 0, 1, 0, 0, 0xFFFFFFFF);
    float corners[8];
    text->GetBoundingBox(corners);
    text->Release();
    return corners[2];
  };
  EXPECT_NEAR(widthOf(font), widthOf(substitute) * 0.961118, 1e-3);
}

TEST(QORFontRegistry, OneDamagedFileSpoilsNothing) {
  const FontEnvironment environment;
  for (const char* const file :
       {"Fonts/a.ttc", "Fonts/b.ttf", "OpenType/c.otf", "PostScript/d.pfb", "PostScript/e.cid"}) {
    // The tag of a font collection, but the file ends before the number of its fonts.
    environment.Write(file, "ttcf\xFF\xFF\xFF\xFF");
  }
  // Opening a pipe that nobody writes to would block, so a registry that opened it would hang
  // here.
  ASSERT_EQ(mkfifo(environment.Path("Fonts/pipe.ttf").c_str(), 0600), 0);
  testing::internal::CaptureStderr();
  // Four stroke fonts, LINE and SSS2 with their italics, and the five damaged files; the pipe
  // isn't counted.
  EXPECT_EQ(QORFont::sGetFontCount(), 4 + 5);
  for (int i = 1; i <= 9; ++i) QORFont::sGetFont(QORFont::sGetFontName(i), 21000, true);
  EXPECT_TRUE(QORFont::sGetFont("SSS2.font", 0, false));
  testing::internal::GetCapturedStderr();
}

// Collects the names from the events that it receives. The cast in OnEvent relies on its being
// registered for FONT_NOT_FOUND only, whose events carry a font name.
class FontWatch {
 public:
  void OnEvent(const char*, void*, QORNotification* event, void*, int) {
    names.emplace_back(static_cast<QORFontEvent*>(event)->GetFontName().ConvertToChar());
  }
  std::vector<std::string> names;
};

TEST(QORFontRegistry, TellsOfMissingFonts) {
  const FontEnvironment environment;
  QORFontCallbackManager* const manager = QORFontCallbackManager::GetQORFontCallbackManager();
  FontWatch watch;
  const int id = AddCallback(&watch, manager, QORFontCallbackManager::FONT_NOT_FOUND(), &FontWatch::OnEvent);
  const std::string tooLong(161, 'x');
  testing::internal::CaptureStderr();
  EXPECT_FALSE(QORFont::sGetFont("missing.ttf", 0, false));
  EXPECT_FALSE(QORFont::sGetFont(tooLong.c_str(), 0, false));
  EXPECT_FALSE(QORFont::sGetFont(nullptr, 0, false));
  EXPECT_THAT(watch.names, ElementsAre("missing.ttf", tooLong, ""));
  EXPECT_EQ(manager->DispachQORFontCallback(static_cast<FontEvent>(1), "x"), E_FAIL);
  // The manager outlives watch, so the callback has to go before watch does.
  manager->RemoveCallback(id);

  EXPECT_EQ(QORFont::sGetFontName(0), nullptr);
  EXPECT_EQ(QORFont::sGetFontName(QORFont::sGetFontCount() + 1), nullptr);
  testing::internal::GetCapturedStderr();
}

// Texts that still show the font keep it.
TEST(QORFontRegistry, TakesAFontFromAnotherFile) {
  FontEnvironment environment;
  QORFont* const former = environment.AddStrokeFont("A.font", PlainStrokeFont);
  ASSERT_TRUE(former);
  // The second number of the first line becomes _fontMetrics[1], which tells this file (30) from
  // the former one (10).
  environment.Write("B.txt", "40 30\n$ 0041 \n0 0 5 0 ;\n");
  QORFont::sUnloadFont("a.font");
  EXPECT_EQ(QORFont::sGetFont("A.font", 0, false), former) << "names are compared exactly";
  QORFont::sUnloadFont("A.font");
  QORFont::sChangeFontPath("A.font", environment.Path("B.txt").c_str());
  const QORFont* const font = QORFont::sGetFont("A.font", 0, false);
  ASSERT_TRUE(font);
  EXPECT_EQ(font->_fontMetrics[1], 30);
  EXPECT_EQ(former->_fontMetrics[1], 10);
}

// Supports with fonts of their own may take turns in every frame.
TEST(QORFontRegistry, ReadsEachFontOfLineTypesOnce) {
  const FontEnvironment environment;
  // An empty name asks for the usual font, which is LINE.font. The pointer stays null if no font
  // is given.
  const auto get = [&](const char* file) {
    QORFont* font = nullptr;
    QORFontGetLineTypeFont(*file ? environment.Path(file).c_str() : "", font);
    return font;
  };
  const auto write = [&](const char* file, const char* height) {
    environment.Write(file, std::string("40 ") + height + "\n$ 0041 \n0 0 5 0 ;\n");
  };
  write("a.font", "30");
  write("b.font", "20");
  QORFont *const usual = get(""), *const a = get("a.font"), *const b = get("b.font");
  ASSERT_TRUE(usual && a && b);
  EXPECT_EQ(a->_fontMetrics[1], 30);
  EXPECT_EQ(b->_fontMetrics[1], 20);
  EXPECT_EQ(get(""), usual);
  EXPECT_EQ(get("a.font"), a);
  EXPECT_EQ(QORFont::sGetFont("LINE.font", 0, false), usual);

  write("a.font", "10");
  // The cached font is replaced when the time of its file changes. Setting it by hand makes sure
  // that it differs, as two writes in quick succession might get the same time.
  std::filesystem::last_write_time(environment.Path("a.font"), {});
  ASSERT_TRUE(get("a.font"));
  EXPECT_EQ(get("a.font")->_fontMetrics[1], 10);
  QORFont::sResetEnvironment();
  ASSERT_TRUE(get("b.font"));
  EXPECT_EQ(get("b.font")->_fontMetrics[1], 20);
}

TEST(QORFontRegistry, ServesSeveralThreads) {
  const FontEnvironment environment;
  QORFont* fonts[4];
  {
    // The inner block joins the threads before their results are compared; each writes to an
    // element of its own.
    std::vector<std::jthread> threads;
    for (QORFont*& font : fonts)
      threads.emplace_back([&] { font = QORFont::sGetFont("SSS2.font", 0, false); });
  }
  EXPECT_TRUE(fonts[0]);
  EXPECT_EQ(std::count(std::begin(fonts), std::end(fonts), fonts[0]), 4);
}

TEST(QORFont, FindsTablesOfAFontFile) {
  const TemporaryDirectory directory;
  // Built from numbers because the zeros in the header would end a plain literal.
  const auto bytes = [](std::initializer_list<int> values) {
    return std::string(values.begin(), values.end());
  };
  // Two tables; the second one reaches beyond the file.
  directory.Write("font", bytes({0, 1, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0}) + "OS/2" +
                              bytes({0, 0, 0, 0, 0, 0, 0, 44, 0, 0, 0, 4}) + "CFF " +
                              bytes({0, 0, 0, 0, 0, 0, 0, 44, 0, 0, 1, 0}) + "data");
  // The header takes 12 bytes and each of the two entries 16, so the tables start at 44 with the
  // four bytes of "data". The second entry claims 256 bytes there and is refused.
  FILE* const file = fopen(directory.Path("font").c_str(), "rb");
  ASSERT_TRUE(file);
  unsigned offset, length;
  EXPECT_EQ(QORFont::GetTableEntry(file, "OS/2", offset, length, 0), S_OK);
  EXPECT_EQ(offset, 44u);
  EXPECT_EQ(length, 4u);
  for (const char* const tag : {"CFF", "glyf"}) {
    EXPECT_EQ(QORFont::GetTableEntry(file, tag, offset, length, 0), E_FAIL) << tag;
    EXPECT_EQ(length, 0u);
  }
  fclose(file);
}

TEST(QORFontResourceError, InsertsParameters) {
  QORFontResourceError folder(FoInFileInvalid);
  folder.SetParameters(1, "x.ttf");
  EXPECT_STREQ(folder.GetMsgId(), "FoInFileInvalid");
  EXPECT_EQ(folder.GetMessageText(0), "Font x.ttf file is actually a folder");
  QORFontResourceError index(FoInTooBig);
  index.SetParameters(2, 12, 10);
  EXPECT_EQ(index.GetMessageText(1), "Font index too big: 12, limited to 10");
  QORFontResourceError missing(FoInNoDefaultFont);
  // The text decides the order: the second parameter, SSS2.font, comes first in it.
  missing.SetParameters(2, "my", "SSS2.font");
  EXPECT_EQ(missing.GetMessageText(1),
            "The default font, SSS2.font, is not present in the my font environment");
}

TEST(QORFontResourceError, IsReportedOncePerKind) {
  QORFontResourceError error(FoSxEncoding);
  error.SetParameters(2, "x.font", 7);
  testing::internal::CaptureStderr();
  QORFont::sSendErrorMessage("QORFont", &error);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              HasSubstr("* Bad encoding in the x.font font, line 7\n"));
  testing::internal::CaptureStderr();
  QORFont::sSendErrorMessage("QORFont", &error);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST(QORFontMapManager, KnowsSubstitutes) {
  QORFontMapManager& map = QORFontMapManager::sGetFontMapManager();
  map.InitFontPresenceMap();
  // Of the two files marked below only Times.TTF is known to the map, so the count goes down by
  // one.
  const size_t count = map.ListMissingFontFiles().size();
  EXPECT_EQ(map.GetSubstituteFontFile("ARIAL.TTF"), "liberationsans-regular.ttf");
  EXPECT_EQ(map.GetMappedFamilyName("ariali.ttf"), "Arial");
  EXPECT_FALSE(map.FindSubstituteFontFile("arial"));
  EXPECT_TRUE(map.IsSubstituteFontFile("LiberationSans-Regular.ttf"));
  EXPECT_TRUE(map.MarkFontFilePresent("Times.TTF"));
  EXPECT_FALSE(map.MarkFontFilePresent("other.ttf"));
  EXPECT_FALSE(map.IsFontFileMissing("times.ttf"));
  EXPECT_EQ(map.ListMissingFontFiles().size(), count - 1);
}

TEST(QORFontLinks, ReadsTheFileOfASession) {
  FontEnvironment environment;
  // The third entry breaks off before its Data, so it has no links and adds no file to the list.
  environment.Write("FontLinkingRegistrySimulationTTE",
                    "KeyName MS Gothic Data a.ttf,A\nKeyName Other Data ../b.ttf b2\nKeyName Cut");
  const std::string path = environment.Path("FontLinkingRegistrySimulationTTE");
  EXPECT_EQ(ReadFontLinkData("MS Gothic", path.c_str()), "a.ttf,A\n");
  EXPECT_EQ(ReadFontLinkData("Other", path.c_str()), "../b.ttf b2\n");
  EXPECT_EQ(ReadFontLinkData("Cut", path.c_str()), "");

  environment.Set("BVK_TKZ_REC", environment.Path().c_str());
  environment.Set("BVK_TKZ_SLASH", "/");
  std::vector<FontFile> files;
  ListEudcFontsFromSimulation(files);
  ASSERT_EQ(files.size(), 2u);
  EXPECT_EQ(files[1].name, "b.ttf b2") << "the file can't lead elsewhere";
}

TEST(VisFontServices, FindsFontsByAnyName) {
  const FontEnvironment environment;
  // The services are kept between tests. Cleaning up first makes them see this environment, and
  // cleaning up at the end keeps them from outliving it.
  VisFontServices::sCleanup();
  VisFontServices& services = *VisFontServices::GetVisFontServices();
  EXPECT_TRUE(services.GetFont("SSS2.FONT", QORFontStyleRegular, QORFontMappingNone, 0xFFFFFFFF));
  EXPECT_FALSE(services.GetFont("nothing", QORFontStyleRegular, QORFontMappingSubstitutes, 0xFFFFFFFF));
  VisFontServices::sCleanup();
}

TEST(QORFontFunctions, DescribeAFont) {
  const FontEnvironment environment;
  QORFont* font;
  EXPECT_EQ(QORFontGetFont("", font), E_FAIL);
  ASSERT_EQ(QORFontGetFontForVersion("sss2_italic.font", font, 21000), S_OK);
  QORUnicodeString name, path;
  EXPECT_EQ(QORFontGetFontNames(font, name, path), S_OK);
  EXPECT_EQ(name, "SSS2_Italic.font");
  QORString unused, weight;
  int bold, italic, pitch;
  float angle;
  EXPECT_EQ(QORFontGetFontOtherGeneralInformation(font, unused, unused, bold, italic, unused, pitch, angle,
                                                  weight, unused, unused),
            S_OK);
  EXPECT_EQ(bold, 0);
  EXPECT_EQ(italic, 1);
  EXPECT_EQ(weight, "Undef");
  QORListValQORUnicodeString names;
  EXPECT_EQ(QORFontGetFontList(names), S_OK);
  EXPECT_EQ(names.Size(), 4);
}

TEST(QORFont, AnswersPrintersAboutItsMetrics) {
  const FontEnvironment environment(true);
  // One of each format; what the files say about "A".
  struct {
    const char* font;
    // In each font's own units: 1401 of 2048 to the em for DejaVu Sans, 750 of 1000 for Latin
    // Modern.
    int widthOfA;
  } const cases[] = {{"DejaVuSans.ttf", 1401}, {"lmroman10-regular.otf", 750}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.font);
    QORFont* const font = QORFont::sGetFont(c.font, 21000, false);
    ASSERT_TRUE(font);
    // widths is allocated by the call and belongs to the caller. It is indexed by character code
    // from 0, so its length is last + 1.
    int ascender, descender, capHeight, stemWidth, first, last, count, *widths = nullptr;
    ASSERT_EQ(
        font->GetPrintFontMetrics(ascender, descender, capHeight, stemWidth, first, last, count, widths),
        S_OK);
    EXPECT_EQ(count, last + 1);
    EXPECT_EQ(widths['A'], c.widthOfA);
    EXPECT_GT(capHeight, 0);
    EXPECT_GT(stemWidth, 0);
    delete[] widths;
  }
}

// Answers whether the font still knows its metrics after its file is gone.
bool KeepsMetrics() {
  FontEnvironment environment(true);
  QORFont* const installed = QORFont::sGetFont("LiberationSans-Regular.ttf", 21000, false);
  // Writing an empty file first makes the folder, which copy_file wouldn't do; that's why the copy
  // has to overwrite.
  environment.Write("Fonts/Copy.ttf", "");
  std::filesystem::copy_file(installed->_fontFilePath, environment.Path("Fonts/Copy.ttf"),
                             std::filesystem::copy_options::overwrite_existing);
  // The registry has listed its fonts already; without the reset it wouldn't know of the copy. The
  // pointer installed isn't used after this.
  QORFont::sResetEnvironment();
  QORFont* const font = QORFont::sGetFont("Copy.ttf", 21000, false);
  QORGlyphHorHeader own, helped;
  EXPECT_EQ(font->GetGlyphHorHeader(u'A', own), S_OK);
  EXPECT_EQ(own.advanceWidth, 1366);
  EXPECT_EQ(own.xExtent + own.rightSideBearing, 1366);
  // Liberation Sans has no such character, so the metrics come from another font, whose em has
  // 1000 units instead of 2048.
  font->GetGlyphHorHeader(u'\u6F22', helped);
  EXPECT_EQ(helped.advanceWidth, 1000) << "in the units of the font that helps out";
  QORFontNames names;
  // The suffix _1 chooses the second font of the collection, counting from 0.
  EXPECT_EQ(QORFont::sGetFont("NotoSansCJK-Regular_1.ttc", 21000, false)->GetFontNames(names), S_OK);
  EXPECT_EQ(names.familyName, "Noto Sans CJK KR");
  std::filesystem::remove(environment.Path("Fonts/Copy.ttf"));
  return font->GetFontNames(names) == S_OK;
}

TEST(QORFont, AnswersFromTheTablesThatItKeeps) {
  EXPECT_TRUE(KeepsMetrics());
}

// The switch is read once, so this takes a process of its own.
TEST(QORFontDeathTest, ReadsItsFileAnewWhenTold) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [] {
    setenv("DISABLEOPENTYPEPERFO", "1", 1);
    // The child reports through its exit code alone: 0 only if the metrics are lost with the file
    // and no check failed. KeepsMetrics has to run first for HasFailure to see its checks.
    std::exit(KeepsMetrics() || HasFailure());
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(QORFontFunctions, CutTextsWhereAnotherFontHelpsOut) {
  const FontEnvironment environment(true);
  QORFont* const latin = QORFont::sGetFont("LiberationSans-Regular.ttf", 21000, false);
  ASSERT_TRUE(latin);
  QORListValQORUnicodeString parts;
  QORRawCollPV fonts;
  // Where one font suffices there is nothing to cut, which is answered with E_FAIL.
  EXPECT_EQ(QORGetTextPartsAndFontByFont("Halvorn", latin, parts, fonts), E_FAIL);
  ASSERT_EQ(QORGetTextPartsAndFontByFont("AB\u6F22\u5B57C", latin, parts, fonts), S_OK);
  EXPECT_THAT(std::vector(parts.begin(), parts.end()), ElementsAre("AB", "\u6F22\u5B57", "C"));
  // QORRawCollPV counts from 1: the three parts have their fonts at 1, 2 and 3.
  EXPECT_EQ(fonts[1], latin);
  EXPECT_NE(fonts[2], latin);
  EXPECT_EQ(fonts[3], latin);
  // The same lists are passed again and must hold the new parts only. U+1F600 takes two UTF-16
  // units, which have to end up in one part.
  ASSERT_EQ(QORGetTextPartsAndFontByFont("\u6F22\U0001F600\u5B57", latin, parts, fonts), S_OK);
  EXPECT_THAT(std::vector(parts.begin(), parts.end()), ElementsAre("\u6F22", "\U0001F600", "\u5B57"))
      << "surrogates stay together";

  const float position[] = {50, 7};
  auto* const text =
      new QOR2DGeometricTextGP(position, "AB\u6F22\u5B57C", 10, 1, 3, 1, latin, 0, 0, 0, 1, 0, 0, 21000);
  QORRawCollPV primitives;
  EXPECT_EQ(QORGetTextPartsByFont(text, primitives), S_OK);
  ASSERT_EQ(primitives.Size(), 3);
  // An end of 0 stands for no part yet. This works because the text starts near x = 50, so no real
  // part ends at 0.
  float whole[8], end = 0;
  text->GetBoundingBox(whole);
  for (void* const primitive : primitives) {
    auto* const part = static_cast<QOR2DGeometricTextGP*>(primitive);
    float corners[8];
    part->GetBoundingBox(corners);
    EXPECT_NEAR(corners[0], end ? end : whole[0], 0.1) << "each part starts where the last one ended";
    end = corners[2];
    part->Release();
  }
  EXPECT_NEAR(end, whole[2], 0.1);
  text->Release();
}

}  // namespace
