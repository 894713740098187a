/*
 * Tests font lookup, metrics, glyph drawing and outlines against a private set of fonts. The
 * fixture points Fontconfig at an empty directory, and a test copies in the font files it needs.
 * The font list is shared by the whole process, so it has to be scanned again after a change to
 * the files or the configuration. Glyphs are shared too, both between fonts and between threads,
 * and some tests compare addresses to show it.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <thread>

#include "Image/QORScreenFont.h"
#include "support/TemporaryDirectory.h"

namespace {

// Fonts come from one directory of the test's own, whatever the machine has.
class QORScreenFontTest : public testing::Test {
 protected:
  // The configuration must be written and the variable set before Rescan, which would otherwise
  // pick up the fonts of the machine.
  QORScreenFontTest() {
    std::filesystem::create_directory(_directory.Path("fonts"));
    _directory.Write("fonts.conf", "<?xml version=\"1.0\"?><fontconfig><dir>" + _directory.Path("fonts") +
                                       "</dir><cachedir>" + _directory.Path("cache") +
                                       "</cachedir></fontconfig>");
    setenv("FONTCONFIG_FILE", _directory.Path("fonts.conf").c_str(), 1);
    QORScreenFont::Rescan();
  }
  // The variable is removed before the scan, so later tests in the process see the usual fonts
  // again and not the directory about to vanish.
  ~QORScreenFontTest() override {
    unsetenv("FONTCONFIG_FILE");
    QORScreenFont::Rescan();
  }

  // Needs the Liberation fonts at this path. copy_file throws if the source is missing or the
  // target exists, so a test can install a file just once.
  void Install(const std::string& file) {
    std::filesystem::copy_file("/usr/share/fonts/truetype/liberation2/" + file,
                               _directory.Path("fonts/" + file));
    QORScreenFont::Rescan();
  }

  TemporaryDirectory _directory;
};

TEST_F(QORScreenFontTest, WithoutFontsThereIsNoSystemFont) {
  QORScreenFontDescription description;
  EXPECT_FALSE(QORScreenFont::GetSystemFont(description));
  // An invalid font can still be asked for metrics and widths, and answers 0.
  const QORScreenFont font(description);
  EXPECT_FALSE(font.IsValid());
  EXPECT_EQ(font.GetMetrics().height, 0);
  EXPECT_EQ(font.GetTextWidth("text"), 0);
  EXPECT_TRUE(QORScreenFont::GetInstalledFiles().empty());

  Install("LiberationSans-Regular.ttf");
  // The earlier failure must not stick: a scan is enough to make the new font known.
  ASSERT_TRUE(QORScreenFont::GetSystemFont(description));
  EXPECT_EQ(description.family, "Liberation Sans");
  EXPECT_TRUE(QORScreenFont(description).IsValid());
}

TEST_F(QORScreenFontTest, MetricsFollowTheRequestedHeight) {
  Install("LiberationSans-Regular.ttf");
  for (const int size : {5, 14, 60}) {
    // A negative height asks for the size of the characters without the internal leading, so -14
    // gives a pixel size of 14.
    const QORScreenFont font({"Liberation Sans", -size});
    const QORScreenFontMetrics& metrics = font.GetMetrics();
    EXPECT_EQ(font.GetPixelSize(), size);
    EXPECT_EQ(metrics.height - metrics.internalLeading, size);
    EXPECT_EQ(metrics.height, metrics.ascent + metrics.descent);
  }
  // A positive height is that of the line.
  EXPECT_NEAR(QORScreenFont({"Liberation Sans", 60}).GetMetrics().height, 60, 1);
  EXPECT_LT(QORScreenFont({"Liberation Sans", 60}).GetPixelSize(), 60);
  // Height 0 stands for a default of 12 pixels.
  EXPECT_EQ(QORScreenFont({"Liberation Sans", 0}).GetPixelSize(), 12);
  // An unknown family is replaced by an installed font, here the one there is.
  EXPECT_EQ(QORScreenFont({"No Such Family", -14}).GetFile(),
            QORUnicodeString(_directory.Path("fonts/LiberationSans-Regular.ttf")));
}

TEST_F(QORScreenFontTest, ChoosesWeightAndSlantAndFindsFullNames) {
  for (const char* file :
       {"LiberationSans-Regular.ttf", "LiberationSans-BoldItalic.ttf", "LiberationMono-Regular.ttf"})
    Install(file);
  EXPECT_GE(QORScreenFont({"Liberation Sans", -14, 700, true}).GetFile().FindPosition("BoldItalic"), 0);
  EXPECT_GE(QORScreenFont({"Liberation Sans", -14}).GetFile().FindPosition("Sans-Regular"), 0);
  EXPECT_EQ(QORScreenFont::GetInstalledFiles().size(), 3u);
  // The mono font was installed last but is listed first, so the list does not follow the order of
  // installation.
  EXPECT_GE(QORScreenFont::GetInstalledFiles()[0].FindPosition("LiberationMono"), 0);

  QORInstalledFont font;
  // A full name carries the style, from which weight and slant are filled in along with the plain
  // family.
  ASSERT_TRUE(QORScreenFont::FindInstalledFont("Liberation Sans Bold Italic", font));
  EXPECT_EQ(font.family, "Liberation Sans");
  EXPECT_EQ(font.weight, 700);
  EXPECT_TRUE(font.italic);
  EXPECT_EQ(font.pitchAndFamily, 2);
  ASSERT_TRUE(QORScreenFont::FindInstalledFont("Liberation Mono", font));
  EXPECT_EQ(font.pitchAndFamily, 1);
  // The start of a name is not enough to find a font.
  EXPECT_FALSE(QORScreenFont::FindInstalledFont("Liberation", font));
}

TEST_F(QORScreenFontTest, GlyphsStandOnTheBaseLineAndAddUpToTheText) {
  Install("LiberationSans-Regular.ttf");
  const QORScreenFont font({"Liberation Sans", -40});
  // Both references are used after further glyphs have been fetched, so adding a glyph must not
  // move the ones already drawn.
  const QORScreenGlyph &e = font.GetGlyph('E'), &p = font.GetGlyph('p');
  EXPECT_EQ(e.bottom, 0);
  EXPECT_LT(p.bottom, 0);
  EXPECT_EQ(&font.GetGlyph('E'), &e) << "drawn once";
  // The lowest row of an E is a full bar, the one above it only the stem.
  const auto row = [&](int y) {
    // Coverage is stored from the bottom row up, width bytes a row, so row 0 is the lowest.
    return std::accumulate(e.coverage + y * e.width, e.coverage + (y + 1) * e.width, 0);
  };
  EXPECT_GT(row(1), 2 * row(8));

  EXPECT_EQ(font.GetTextWidth("Ep"), e.advance + p.advance);
  // The last field of the description turns on kerning, which moves A and V closer together.
  EXPECT_LT(QORScreenFont({"Liberation Sans", -40, 400, false, true}).GetTextWidth("AV"),
            font.GetTextWidth("AV"));
  // These four UTF-8 bytes are the one character U+1F600, which takes two units in UTF-16 and must
  // not be measured as two characters.
  EXPECT_EQ(font.GetTextWidth("\xF0\x9F\x98\x80"), font.GetGlyph(0x1F600).advance)
      << "one character of two units";
  EXPECT_EQ(font.GetGlyph(' ').width, 0);
  EXPECT_GT(font.GetGlyph(' ').advance, 0);

  int before, width, behind;
  font.GetCharacterWidths('E', before, width, behind);
  EXPECT_EQ(before + width + behind, e.advance);
}

TEST_F(QORScreenFontTest, TakesMissingCharactersFromOtherFonts) {
  Install("LiberationSans-Regular.ttf");
  constexpr char32_t armenian = 0x531;
  // Liberation Sans lacks both characters, so both get the same replacement glyph and the same
  // advance.
  const int missing = QORScreenFont({"Liberation Sans", -41}).GetGlyph(armenian).advance;
  EXPECT_EQ(missing, QORScreenFont({"Liberation Sans", -41}).GetGlyph(0x1F600).advance);
  std::filesystem::copy_file("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                             _directory.Path("fonts/DejaVuSans.ttf"));
  QORScreenFont::Rescan();
  const QORScreenFont font({"Liberation Sans", -42}), other({"DejaVu Sans", -42});
  // The coverage pointers are equal, so the glyph is not drawn again but shared with the font that
  // it comes from.
  EXPECT_EQ(font.GetGlyph(armenian).coverage, other.GetGlyph(armenian).coverage);
  // The two bytes are the UTF-8 form of U+0531, the same Armenian letter.
  EXPECT_EQ(font.GetTextWidth("\xD4\xB1"), other.GetGlyph(armenian).advance);
  EXPECT_NE(font.GetGlyph('A').coverage, other.GetGlyph('A').coverage);
}

TEST_F(QORScreenFontTest, DrawsTurnedCharactersWithinThePicture) {
  Install("LiberationSans-Regular.ttf");
  const QORScreenFont font({"Liberation Sans", -60});
  struct Box {
    // The box starts inside out, so a picture without dark pixels keeps right at -1.
    int left = 200, bottom = 200, right = -1, top = -1;
  };
  const auto draw = [&](float angle, int x, int y) {
    std::vector<unsigned char> pixels(200 * 200);
    font.DrawCharacter('L', angle, x, y, pixels.data(), 200, 200);
    Box box;
    for (int i = 0; i < 200 * 200; ++i) {
      // Faint edge pixels are left out, as smoothing would otherwise widen the box. Index i is
      // column i % 200 of row i / 200, counted from the bottom.
      if (pixels[i] < 128) continue;
      box.left = std::min(box.left, i % 200), box.right = std::max(box.right, i % 200);
      box.bottom = std::min(box.bottom, i / 200), box.top = std::max(box.top, i / 200);
    }
    return box;
  };
  const Box upright = draw(0, 100, 100), turned = draw(90, 100, 100);
  EXPECT_NEAR(upright.bottom, 100, 1);
  EXPECT_GT(upright.top - upright.bottom, upright.right - upright.left);
  EXPECT_NEAR(turned.right, 99, 1) << "the base line runs upwards, the character stands to its left";
  // After a quarter turn width and height change places, give or take the rounding of the edges.
  EXPECT_NEAR(turned.right - turned.left, upright.top - upright.bottom, 2);
  EXPECT_NEAR(turned.top - turned.bottom, upright.right - upright.left, 2);
  EXPECT_EQ(draw(0, 190, -20).bottom, 0) << "cut off";
  EXPECT_EQ(draw(0, 500, 500).right, -1);
}

TEST_F(QORScreenFontTest, OutlinesOfStraightAndCurvedCharacters) {
  Install("LiberationSans-Regular.ttf");
  const QORScreenFont font({"Liberation Sans", -100});
  const QORScreenOutline l = font.GetOutline('L');
  ASSERT_EQ(l.contours.size(), 1u);
  ASSERT_EQ(l.contours[0].runs.size(), 1u);
  EXPECT_FALSE(l.contours[0].runs[0].quadratic);
  // The start is kept apart from the runs, and the closing line back to it is implied.
  EXPECT_EQ(l.contours[0].runs[0].points.size(), 5u) << "six corners, one of them the start";

  const QORScreenOutline o = font.GetOutline('o');
  // The outer edge and the hole are contours of their own.
  ASSERT_EQ(o.contours.size(), 2u);
  for (const QORScreenOutline::Contour& contour : o.contours) {
    const QORScreenOutline::Point end = contour.runs.back().points.back();
    EXPECT_TRUE(contour.runs.back().quadratic);
    EXPECT_EQ(end.x, contour.start.x) << "a curve closes the contour itself";
    EXPECT_EQ(end.y, contour.start.y);
  }
}

TEST_F(QORScreenFontTest, ServesThreads) {
  Install("LiberationSans-Regular.ttf");
  const int expected = QORScreenFont({"Liberation Sans", -31}).GetTextWidth("The quick brown fox");
  std::vector<std::thread> threads;
  // The vector has its full size before the threads take references to its elements, and each
  // thread writes to its own.
  std::vector<int> widths(4);
  for (int& width : widths)
    threads.emplace_back([&width] {
      // The threads ask for the same new sizes at the same time. The last one is 31, the size of
      // the expected width.
      for (int size = 10; size < 32; ++size) {
        const QORScreenFont font({"Liberation Sans", -size});
        width = font.GetTextWidth("The quick brown fox");
        EXPECT_GT(font.GetGlyph(U'Q').width, 0);
      }
    });
  // The widths may be read only after the threads have ended.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(widths, std::vector<int>(4, expected));
}

}  // namespace
