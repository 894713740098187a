/*
 * Checks glyph pictures, letter places, kerning, cropping, line heights and the choice of a face
 * against numbers that can be worked out by hand. Fonts are built in memory, opened at a pixel
 * size and asked directly or through a pen or text format. At 10 pixels to the em, 100 font units
 * are one pixel, so a letter of 600 units advances by 6 pixels, or 384 where places count in
 * 64ths. A new size or mode changes the later answers of the same face, so the order of calls
 * within a test matters.
 */
#include <gmock/gmock.h>
#include <random>

#include "FreeTypeSupport.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFontCollection.h"
#include "texturefonts/QORFreeTypePen.h"
#include "texturefonts/QORFreeTypeTextFormat.h"

using namespace QORFreeType;
using testing::ElementsAre;

namespace {

// The metrics come first because they tell how large the buffer must be. Pixels are 0 to 255, so
// -1 and -2 can't be mistaken for a picture and tell which of the two calls failed.
std::vector<int> GetPicture(const QORFreeTypeFace& face, char16_t code, ImageMetrics& metrics) {
  if (FAILED(face.GetGlyphMetrics(code, &metrics))) return {-1};
  std::vector<unsigned char> pixels(static_cast<size_t>(metrics.width * metrics.height));
  if (FAILED(face.GetBitmap(code, pixels.data(), pixels.size()))) return {-2};
  return std::vector<int>(pixels.begin(), pixels.end());
}

std::vector<int> GetPlaces(const QORFreeTypeFace& face, const char* text, int direction) {
  QORFreeTypePen pen(&face, text);
  std::vector<int> places;
  const bool isColumn = direction % 2 == 1;
  while (pen.Next(direction)) places.push_back(isColumn ? pen.Y() : pen.X());
  // The end of the text follows once Next has returned false, so n letters give n + 1 places and
  // an empty text still gives one.
  places.push_back(isColumn ? pen.Y() : pen.X());
  return places;
}

TEST(QORFreeTypeFace, DrawsGlyphs) {
  const Held<QORFreeTypeFace> face = OpenFace(MakeLetters(), 10);
  ASSERT_TRUE(face);
  ImageMetrics metrics;
  EXPECT_EQ(GetPicture(*face, u'o', metrics), std::vector<int>(25, 255));
  EXPECT_THAT((std::vector{metrics.width, metrics.height, metrics.channels, metrics.top, metrics.left}),
              ElementsAre(5, 5, 1, 5, 0));
  // The square spans -200 to 300 units, so its top is 3 pixels above the base line.
  GetPicture(*face, u'g', metrics);
  EXPECT_EQ(metrics.top, 3);
  EXPECT_EQ(GetPicture(*face, u' ', metrics), std::vector<int>()) << "a space has no picture";
  EXPECT_EQ(GetPicture(*face, u'x', metrics), std::vector<int>(25, 255)) << "the sign for missing characters";
  // One byte less than the 5 * 5 that the picture needs.
  unsigned char small[24];
  EXPECT_TRUE(FAILED(face->GetBitmap(u'o', small, sizeof(small))));

  // Three samples a pixel; a clone doesn't disturb its face.
  QORFreeTypeFace* clone = nullptr;
  ASSERT_EQ(face->Clone(&clone), S_OK);
  const Held<QORFreeTypeFace> held(clone);
  clone->SetRenderMode(RenderSubpixelUnhinted);
  clone->SetPixelSize(20);
  // 10 by 10 pixels with 3 samples each. The width counts samples, not pixels.
  EXPECT_EQ(GetPicture(*clone, u'o', metrics).size(), 300u);
  EXPECT_EQ(metrics.channels, 3);
  EXPECT_EQ(GetPicture(*face, u'o', metrics).size(), 25u);

  // Only the edge.
  clone->SetRenderMode(RenderUnhinted);
  // The radius counts sixteenths of a pixel. 16 adds one pixel on each side, so the square of 10
  // pixels becomes 12 wide.
  clone->SetStrokeRadius(16);
  const std::vector<int> ring = GetPicture(*clone, u'o', metrics);
  ASSERT_EQ(metrics.width, 12);
  // Row 6 crosses the letter halfway up: column 6 is in its hollow middle, column 0 on the left
  // edge.
  EXPECT_EQ(ring[6 * 12 + 6], 0);
  EXPECT_EQ(ring[6 * 12], 255);
}

TEST(QORFreeTypeFace, HugeGlyphsCountAsMissing) {
  TestFont letters = MakeLetters();
  // 30000 units at 200 pixels to the em would be 6000 pixels. The sign for missing characters, 500
  // units wide, takes its place with 100.
  letters.Add(u'x', TestFont::Draw({{{0, 0}, {0, 30000}, {30000, 30000}, {30000, 0}}}));
  const Held<QORFreeTypeFace> face = OpenFace(letters, 200);
  ImageMetrics metrics;
  EXPECT_EQ(face->GetGlyphMetrics(u'x', &metrics), S_OK);
  EXPECT_EQ(metrics.width, 100);
}

TEST(QORFreeTypeFace, PlacesGlyphsInEachDirection) {
  const Held<QORFreeTypeFace> face = OpenFace(MakeLetters(), 10);
  EXPECT_THAT(GetPlaces(*face, "oio", 0), ElementsAre(0, 384, 768, 1152));
  EXPECT_THAT(GetPlaces(*face, "oio", 2), ElementsAre(0, 384, 768, 1152));
  // In a column the end is the place of the last letter, not one step below it.
  EXPECT_THAT(GetPlaces(*face, "oio", 1), ElementsAre(0, 440, 880, 880));
  EXPECT_THAT(GetPlaces(*face, "", 0), ElementsAre(0));

  // Letters stand on whole pixels, and what they lack doesn't add up.
  face->SetPixelSize(9);
  // 600 units at 9 pixels are 5.4 pixels, or 346 in 64ths. The third letter belongs at 2 * 346 =
  // 692 and is put down at 640, yet the fourth starts from 1038, not from the rounded place. The
  // end, 6 * 346 = 2076, isn't rounded.
  EXPECT_THAT(GetPlaces(*face, "oooooo", 0), ElementsAre(0, 320, 640, 1024, 1344, 1728, 2076));

  face->SetRenderMode(RenderSubpixel);
  // With three samples a pixel, a whole pixel is 3 * 64 units. The second condition lets the
  // unrounded end through.
  for (const int place : GetPlaces(*face, "ooooo", 0))
    EXPECT_TRUE(place % (3 * 64) == 0 || place > 3000) << place;
}

TEST(QORFreeTypeFace, PensTellPlacesAhead) {
  const Held<QORFreeTypeFace> face = OpenFace(MakeLetters(), 10);
  QORFreeTypePen pen(face.get(), "oiog");
  pen.SetPos(64, 0);
  pen.Next(0);
  // The pen starts one pixel in, so the letter with index 3 stands at 1 + 3 * 6 = 19. Asking ahead
  // must not move the pen.
  EXPECT_EQ(pen.PixelX(3), 19);
  EXPECT_EQ(pen.X(), 64);
  pen.Next(0);
  EXPECT_EQ(pen.PixelX(), 7);
  // MoveTo only chooses the letter that the following Next goes to.
  pen.MoveTo(3);
  pen.Next(0);
  EXPECT_EQ(pen.PixelX(), 19);
  EXPECT_FALSE(pen.Next(0));
  EXPECT_FALSE(pen.Next(0));
  EXPECT_EQ(pen.PixelX(), 25);
  EXPECT_EQ(pen.X(5), 0) << "beyond the end";
}

TEST(QORFreeTypeFace, KernsAtEachSize) {
  TestFont letters = MakeLetters();
  // One subtable of 20 bytes with a single pair: glyph 4, "o", before glyph 3, "i", moves closer
  // by 200 units. That is 2 pixels, or 128 in 64ths, at size 10.
  letters.tables["kern"] = TestFont::Numbers({0, 1, 0, 20, 1, 1, 0, 0, 0, 4, 3, -200});
  const Held<QORFreeTypeFace> face = OpenFace(letters, 10);
  EXPECT_EQ(face->GetKerningDistance(u'o', u'i'), -128);
  EXPECT_EQ(face->GetKerningDistance(u'i', u'o'), 0);
  face->SetPixelSize(20);
  EXPECT_EQ(face->GetKerningDistance(u'o', u'i'), -256);
  EXPECT_EQ(GetPlaces(*face, "oi", 0)[1], 768);
  face->SetKerning(true);
  EXPECT_EQ(GetPlaces(*face, "oi", 0)[1], 512);
}

TEST(QORFreeTypeFace, CropsTexts) {
  const Held<QORFreeTypeFace> face = OpenFace(MakeLetters(), 10);
  const Held<QORFreeTypeTextFormat> format(new QORFreeTypeTextFormat(face.get()));
  // A letter counts only if its full advance of 6 fits: 17.9 holds two letters and 18 exactly
  // three. The width returned is that of the letters kept, not the limit.
  const struct {
    float maxWidth;
    size_t count;
    float width;
  } cases[] = {{5, 0, 0}, {6, 1, 6}, {17.9f, 2, 12}, {18, 3, 18}, {1e9f, 3, 18}, {-1, 0, 0}};
  for (const auto& sample : cases) {
    size_t count;
    float width, height;
    ASSERT_EQ(format->CropString("ooo", sample.maxWidth, &count, &width, &height), S_OK);
    EXPECT_EQ(count, sample.count) << sample.maxWidth;
    EXPECT_EQ(width, sample.width) << sample.maxWidth;
    EXPECT_EQ(height, 10);
  }
}

// The font says how high it is in single sizes.
std::string MakeHeights() {
  // Ratios for other pixels and for square ones, each with a group of records.
  return TestFont::Numbers({0, 2, 2, 0x0102, 0x0101, 0x0101, 0x0101, 18, 28, 1, 0, 10, 99, -99}) +
         TestFont::Numbers({3, 0x0A14, 10, 11, -4, 11, 12, -4, 14, 15, -5});
}

// The group for square pixels has records for sizes 10, 11 and 14 only. Size 10 gives 11 above and
// 4 below the base line, together 15; size 12 has no record. Heights of 99 would mean that the
// group for the other ratio was read.
TEST(QORFreeTypeFace, HeightsOfSingleSizes) {
  TestFont letters = MakeLetters();
  letters.tables["VDMX"] = MakeHeights();
  const Held<QORFreeTypeFace> face = OpenFace(letters, 10);
  GlobalMetrics metrics;
  face->GetGlobalMetrics(&metrics);
  EXPECT_THAT((std::vector{metrics.height, metrics.ascent, metrics.descent}), ElementsAre(15, 11, 4));
  face->SetPixelSize(12);
  face->GetGlobalMetrics(&metrics);
  EXPECT_EQ(metrics.height, 13) << "as the other tables say";
}

TEST(QORFreeTypeFace, DamagedHeightsAreLeftOut) {
  const std::string table = MakeHeights();
  const auto read = [](std::string bytes) {
    const Held<QORFreeTypeFontFile> file(new QORFreeTypeFontFile(""));
    // Without spare room behind the bytes, a memory checker can notice a read beyond the end.
    bytes.shrink_to_fit();
    file->SetVdmxTable(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
    return file->GetVdmxRecords().size();
  };
  EXPECT_EQ(read(table), 3u);
  // A table cut anywhere gives no records at all, not even those before the cut.
  for (size_t size = 0; size < table.size(); ++size) EXPECT_EQ(read(table.substr(0, size)), 0u) << size;
  std::mt19937 random(7);
  for (int i = 0; i < 2000; ++i) {
    std::string damaged = table;
    for (int k = 0; k < 3; ++k) damaged[random() % damaged.size()] = static_cast<char>(random());
    // A record takes 6 bytes, so more records than this can't have come from the table.
    EXPECT_LE(read(damaged), damaged.size() / 6);
  }
}

TEST(QORFreeTypeFontCollection, FindsTheNextBestFace) {
  const Held<QORFreeTypeFactory> factory(new QORFreeTypeFactory);
  const Held<QORFreeTypeFontCollection> collection(new QORFreeTypeFontCollection(factory.get()));
  TestFont letters = MakeLetters();
  letters.tables["VDMX"] = MakeHeights();
  const std::string bytes = letters.Build();
  const Held<QORFreeTypeFontFile> file(new QORFreeTypeFontFile("letters"));
  file->SetFontData(reinterpret_cast<const unsigned char*>(bytes.data()),
                    static_cast<unsigned>(bytes.size()));
  collection->InsertFont(file.get(), "Round", FontWeightNormal, FontStyleUpright, "", 0);
  // These two have only a path that leads nowhere, so they can be listed but not opened.
  collection->InsertFont(nullptr, "Round", FontWeightBold, FontStyleUpright, "/missing.ttf", 0);
  collection->InsertFont(nullptr, "Angular", FontWeightBold, FontStyleUpright, "/missing.ttf", 0);

  QORFreeTypeFace* face = nullptr;
  ASSERT_EQ(collection->GetFace("Round", FontWeightNormal, FontStyleItalic, &face), S_OK);
  EXPECT_EQ(face->GetFontFamily(), "Round");
  face->Release();
  // The bold face is the best match for bold italic. Its failure is reported rather than covered
  // up by the normal face.
  EXPECT_TRUE(FAILED(collection->GetFace("Round", FontWeightBold, FontStyleItalic, &face)))
      << "a missing file";
  EXPECT_TRUE(FAILED(collection->Contains("Angular", FontWeightNormal, FontStyleUpright)));
  QORListValQORUnicodeString families;
  collection->GetFontList(families);
  ASSERT_EQ(families.Size(), 2);
  EXPECT_EQ(families[1], "Angular");

  // 15, 16 and 20 come from the records for sizes 10, 11 and 14. The others need sizes without a
  // record, and no size has a height of 0.
  const struct {
    int height, pixelSize;
  } cases[] = {{15, 10}, {16, 11}, {20, 14}, {18, 17}, {200, 199}, {0, -1}};
  // The second round shows that earlier questions don't change the answers.
  for (int round = 0; round < 2; ++round)
    for (const auto& sample : cases)
      EXPECT_EQ(collection->GetPpemFromHeight("Round", FontWeightNormal, FontStyleUpright, sample.height),
                sample.pixelSize)
          << sample.height;
  EXPECT_EQ(collection->GetPpemFromHeight("None", FontWeightNormal, FontStyleUpright, 10), -1);
}

}  // namespace
