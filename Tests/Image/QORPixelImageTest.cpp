/*
 * Tests the in-memory image: pixel storage by format, ownership and sharing of buffers, locking,
 * conversion, clipping, scaling and block compression. Small images are built from literal values,
 * changed by one or two calls and compared as lists of integers, with the bottom row first.
 * Changing methods return 0 for success and 1 for a refusal, which leaves the image as it was,
 * while creating methods return null. Several tests depend on the order of their steps, above all
 * those for hashes, shared pixels and row order.
 */
#include <cstring>
#include <functional>
#include <gtest/gtest.h>
#include <numeric>
#include <set>

#include "Image/QORPixelImage.h"
#include "support/ImageSupport.h"

namespace {

TEST(QORPixelImage, HoldsPixelsByFormat) {
  struct Case {
    QORPixelImageFormat format;
    int bytesPerPixel, bitsPerPixel;
    // Compressed formats store blocks of 4 x 4, so 5 x 6 pixels need 2 x 2 blocks: 32 bytes at 8 a
    // block for DXT1 and 64 at 16 for DXT5.
    size_t size;  // of 5 x 6 pixels
    bool isFloating;
  };
  for (const Case& c :
       {Case{L, 1, 8, 30, false}, Case{RGB, 3, 24, 90, false}, Case{B8G8R8A8, 4, 32, 120, false},
        Case{RGB_S3TC_DXT1, 0, 0, 32, false}, Case{RGBA_S3TC_DXT5, 0, 0, 64, false},
        Case{R_f, 4, 32, 120, true}, Case{RGB_f, 12, 96, 360, true}, Case{RGBA_16f, 8, 64, 240, false}}) {
    const Image image(new QORPixelImage(5, 6, c.format));
    EXPECT_EQ(image->GetBytesPerPixel(), c.bytesPerPixel) << c.format;
    EXPECT_EQ(image->GetBitsPerPixel(), c.bitsPerPixel);
    ASSERT_TRUE(image->GetPixelsBufferToRead());
    EXPECT_EQ(image->GetPixelsBufferToRead()->GetSize(), c.size);
    EXPECT_EQ(image->GetPixelsToRead() == nullptr, c.isFloating) << "callers tell floating images by this";
    EXPECT_EQ(image->GetFloatingPixelsToModify() != nullptr, c.isFloating);
    const unsigned char* const bytes = image->GetPixelsBufferToRead()->GetBufferForRead();
    EXPECT_EQ(std::accumulate(bytes, bytes + c.size, 0), 0) << "starts black";
  }
  // A side has a limit of its own, as 70,000 pixels of one byte would fit in memory easily. A
  // refused size yields an image with BADFORMAT and not an exception.
  EXPECT_EQ(Image(new QORPixelImage(70000, 1, L))->GetFormat(), BADFORMAT);
  EXPECT_EQ(Image(new QORPixelImage(65535, 65535, RGBA))->GetFormat(), BADFORMAT);
  EXPECT_EQ(Image(new QORPixelImage(-1, 5, L))->GetFormat(), BADFORMAT);
}

TEST(QORPixelImage, HashFollowsEveryChange) {
  const Image image(new QORPixelImage(4, 4, RGB)), red(new QORPixelImage(2, 2, RGB));
  std::fill_n(red->GetPixelsToModify(), 3, 255);
  // Fetched before the first hash, so the second change can write through an old pointer. The
  // image cannot notice such a write and has to be told by SetImagePixelsModification.
  unsigned char* const kept = image->GetPixelsToModify();
  // The order matters: kept belongs to the first RGB buffer and must be used before ChangeFormat,
  // and floating pixels exist just between ChangeFormat and Modify.
  const std::function<void()> changes[] = {
      [&] { image->GetPixelsToModify()[0] = 1; },
      [&] { kept[1] = 2, image->SetImagePixelsModification(); },
      [&] { image->InsertPixelImage(1, 1, red.Get()); },
      [&] { image->ChangeFormat(RGB_f); },
      [&] { image->GetFloatingPixelsToModify()[0] = 1; },
      [&] { image->Modify(2, 2, RGB, red->GetPixelsToModify(), QORPixelsKeep); },
      [&] { image->Invalidate(); }};
  std::set<uint64_t> hashes{image->GetPixelsHash()};
  for (const auto& change : changes) {
    change();
    // The insertion succeeds only for a hash not seen before, so each state must differ from all
    // earlier ones and not just from the last.
    EXPECT_EQ(hashes.insert(image->GetPixelsHash()).second, true) << hashes.size();
    // A copy has the same hash, which therefore depends on the contents and not on the object.
    EXPECT_EQ(image->GetPixelsHash(), Image(new QORPixelImage(*image))->GetPixelsHash());
  }
}

TEST(QORPixelImage, OwnsOrCopiesWhatItIsGiven) {
  unsigned char kept[] = {1, 2, 3};
  // With QORPixelsOwn the block passes to the image, so it comes from ::operator new and is not
  // released here.
  auto* const given = static_cast<unsigned char*>(::operator new(3));
  std::memcpy(given, kept, 3);

  const Image copying(new QORPixelImage(3, 1, L, kept, QORPixelsKeep));
  const Image owning(new QORPixelImage(3, 1, L, given, QORPixelsOwn));
  EXPECT_NE(copying->GetPixelsToRead(), kept);
  EXPECT_EQ(owning->GetPixelsToRead(), given);
  // Changes the caller's array after the copy was made, which the image must not notice.
  kept[0] = 9;
  EXPECT_EQ(Pixels(copying), (std::vector<int>{1, 2, 3}));

  EXPECT_EQ(copying->Modify(1, 1, RGB, kept, QORPixelsKeep), 0);
  EXPECT_EQ(Pixels(copying), (std::vector<int>{9, 2, 3}));
  // No width and a format without a pixel layout are both refused before the old pixels are
  // touched.
  EXPECT_EQ(copying->Modify(0, 5, RGB, kept, QORPixelsKeep), 1);
  EXPECT_EQ(copying->Modify(1, 1, Specific, kept, QORPixelsKeep), 1);
  EXPECT_EQ(Pixels(copying), (std::vector<int>{9, 2, 3})) << "unchanged";
}

TEST(QORPixelImage, CopiesSharePixelsUntilOneIsWrittenTo) {
  unsigned char bytes[] = {1, 2, 3};
  const Image image(new QORPixelImage(1, 1, RGB, bytes, QORPixelsKeep)), copy(image->Duplicate()),
      other(copy->Duplicate());
  EXPECT_EQ(copy->GetPixelsToRead(), image->GetPixelsToRead());
  // Asking for writable pixels parts the copy from the buffer it shares, so the 7 does not reach
  // image or other.
  unsigned char* const pixels = copy->GetPixelsToModify();
  pixels[0] = 7;
  // Inserting parts other from image as well; it then holds the 7 that the last line expects.
  other->InsertPixelImage(0, 0, copy.Get());
  EXPECT_EQ(image->GetPixelsToRead()[0], 1);
  // Whoever has asked for them may write at any time.
  const Image late(copy->Duplicate());
  pixels[0] = 8;
  // Asking again must return the same buffer, or pointers given out earlier would write into
  // pixels no longer shown.
  EXPECT_EQ(copy->GetPixelsToModify(), pixels);
  EXPECT_EQ(late->GetPixelsToRead()[0], 7);
  EXPECT_EQ(other->GetPixelsToRead()[0], 7);
}

TEST(QORPixelImage, ALockRefusesChangesButNotAccessAndCopies) {
  const Image image = Make(1, 1, L, {5});
  image->LockAsReadOnly();
  EXPECT_EQ(image->ChangeFormat(RGB), 1);
  EXPECT_EQ(image->Modify(1, 1, L, nullptr, QORPixelsKeep), 1);
  EXPECT_EQ(image->InsertPixelImage(0, 0, image.Get()), 1);
  // A lock still hands out the writable pointer; it stops the methods that would replace or change
  // the pixels.
  ASSERT_TRUE(image->GetPixelsToModify());
  // The lock stays with the original, so the copy can be converted.
  const Image copy(image->Duplicate());
  EXPECT_EQ(copy->ChangeFormat(RGB), 0);
  EXPECT_EQ(Pixels(copy), (std::vector<int>{5, 5, 5}));
}

TEST(QORPixelImage, ConvertsBetweenFormats) {
  struct Case {
    QORPixelImageFormat from;
    std::vector<int> pixel;
    QORPixelImageFormat to;
    std::vector<int> expected;
  };
  for (const Case& c :
       {Case{RGB, {10, 20, 30}, RGBA, {10, 20, 30, 255}},
        Case{RGBA, {10, 20, 30, 40}, B8G8R8A8, {30, 20, 10, 40}},
        Case{B8G8R8, {30, 20, 10}, RGB, {10, 20, 30}}, Case{RGBA, {255, 255, 255, 0}, L, {255}},
        Case{RGB, {0, 255, 0}, LA, {149, 255}}, Case{LA, {7, 8}, RGBA, {7, 7, 7, 8}}}) {
    const Image image = Make(1, 1, c.from, c.pixel);
    EXPECT_EQ(image->ChangeFormat(c.to), 0);
    EXPECT_EQ(image->GetFormat(), c.to);
    EXPECT_EQ(Pixels(image), c.expected) << c.from << " to " << c.to;
  }

  const Image floating(new QORPixelImage(1, 1, RGB_f));
  float* const colour = floating->GetFloatingPixelsToModify();
  // Covers rounding, 0.5 * 255 = 127.5 to 128, clamping, 7 to 255, and a value that is not a
  // number, which becomes 0.
  colour[0] = 0.5f, colour[1] = 7, colour[2] = -std::numeric_limits<float>::quiet_NaN();
  EXPECT_EQ(Pixels(Image(floating->Duplicate(RGBA))), (std::vector<int>{128, 255, 0, 255}));
  EXPECT_EQ(Image(Make(1, 1, L, {255})->Duplicate(RGBA_f))->GetFloatingPixelsToRead()[2], 1);

  // Images can be read from compressed formats but not converted to them.
  EXPECT_EQ(floating->ChangeFormat(RGB_S3TC_DXT1), 1);
  EXPECT_EQ(floating->GetFormat(), RGB_f) << "unchanged";
  EXPECT_EQ(floating->Duplicate(RGB_S3TC_DXT1), nullptr);
}

TEST(QORPixelImage, BilevelRowsSurvivePacking) {
  // Runs, changing bytes and a row end inside a byte.
  const int width = 300, height = 3, rowSize = 38;
  std::vector<unsigned char> bits(rowSize * height);
  // 0xAA alternates set and clear pixels over the first row and into the second. The rest is
  // irregular, with a zero at each multiple of seven.
  for (size_t i = 0; i < bits.size(); ++i)
    bits[i] = i < 50 ? 0xAA : static_cast<unsigned char>(i % 7 ? i * 37 : 0);
  const Image image(new QORPixelImage(width, height, BILEVEL, bits.data(), QORPixelsKeep));
  unsigned char* const bitmap = image->CreateUncompressedBitmap(0, 0);
  // Whole bytes are compared, so the spare bits at the row ends must come back too.
  EXPECT_EQ(std::memcmp(bitmap, bits.data(), bits.size()), 0);
  ::operator delete(bitmap);

  ASSERT_EQ(image->ChangeFormat(L), 0);
  EXPECT_EQ(image->GetPixelsToRead()[0], 255) << "the highest bit comes first";
  EXPECT_EQ(image->GetPixelsToRead()[1], 0);
  // Pixel 299 is 37 * 8 + 3, the fourth bit from the top of the row's last byte, hence the mask
  // 16.
  EXPECT_EQ(image->GetPixelsToRead()[2 * width + 299], bits[3 * rowSize - 1] & 16 ? 255 : 0);

  // A row from a damaged stream promises more than it holds, or than fits.
  const Image damaged(new QORPixelImage(16, 2, BILEVEL));
  // In PackBits, 100 announces 101 literal bytes. Just one follows, so the first eight pixels come
  // from it and the rest of the row stays 0.
  damaged->SetRow(0, {100, 1});
  // 0x81 repeats the next byte 257 - 129 = 128 times, of which the row takes two.
  damaged->SetRow(1, {0x81, 255});
  ASSERT_EQ(damaged->ChangeFormat(L), 0);
  EXPECT_EQ(Pixels(damaged), (std::vector<int>{0,   0,   0,   0,   0,   0,   0,   255, 0,   0,   0,
                                               0,   0,   0,   0,   0,   255, 255, 255, 255, 255, 255,
                                               255, 255, 255, 255, 255, 255, 255, 255, 255, 255}));
}

TEST(QORPixelImage, InsertsAndCutsWithClipping) {
  const Image image = Make(3, 2, L, {1, 2, 3, 4, 5, 6});
  const Image patch = Make(2, 2, RGB, {70, 70, 70, 80, 80, 80, 90, 90, 90, 100, 100, 100});
  // Column 1 of the patch falls on column 0 of the image, and its row 0 on row 1. So only the 80
  // lands inside, replacing the 4, and is turned into grey on the way.
  EXPECT_EQ(image->InsertPixelImage(-1, 1, patch.Get(), 0), 0);
  EXPECT_EQ(Pixels(image), (std::vector<int>{1, 2, 3, 80, 5, 6}));
  // Adding the patch's width to this position would overflow an int. Nothing overlaps, which still
  // counts as success.
  EXPECT_EQ(image->InsertPixelImage(2147483647, 0, patch.Get(), 0), 0);
  EXPECT_EQ(Pixels(image), (std::vector<int>{1, 2, 3, 80, 5, 6}));

  EXPECT_EQ(Pixels(Image(image->CreateSubImage(1, 0, 9, 1))), (std::vector<int>{2, 3}));
  // A part that starts beyond the last column would be empty and gives null, while one that is
  // merely too wide is cut.
  EXPECT_EQ(image->CreateSubImage(3, 0, 9, 1), nullptr);
}

TEST(QORPixelImage, Zooms) {
  const Image image = Make(2, 1, L, {0, 100});
  // With 0 as the last argument each target pixel takes the nearest source pixel; with 1 they are
  // blended.
  EXPECT_EQ(Pixels(Image(image->CreateZoomedImage(4, 2, 0))),
            (std::vector<int>{0, 0, 100, 100, 0, 0, 100, 100}));
  // Pixel centres are mapped: the second of four lies at 1.5 / 2 - 0.5 = 0.25 between the two,
  // giving 25. The outer ones fall outside and take the edge value.
  EXPECT_EQ(Pixels(Image(image->CreateZoomedImage(4, 1, 1))), (std::vector<int>{0, 25, 75, 100}));
  EXPECT_EQ(Pixels(Image(image->CreateZoomedImage(1, 1, 1))), (std::vector<int>{50}));
  EXPECT_EQ(image->CreateZoomedImage(0, 1, 1), nullptr);
  const Image edge = Make(2, 1, RGBA, {200, 100, 50, 255, 0, 0, 0, 0});
  // Colours are weighted by alpha, so the clear black pixel does not darken the 200. Alpha itself
  // is averaged, 127.5 rounding to 128.
  EXPECT_EQ(Pixels(Image(edge->CreateZoomedImage(1, 1, 1))), (std::vector<int>{200, 100, 50, 128}))
      << "no colour of what is clear";
}

// The rows of a compressed image, each with one colour, decoded to its red values.
std::vector<int> Reds(const Image& image) {
  const Image decoded(image->Duplicate(image->GetFormat() == RGB_S3TC_DXT1 ? RGB : RGBA));
  int width, height;
  decoded->GetSize(width, height);
  std::vector<int> reds;
  for (int y = 0; y < height; ++y)
    reds.push_back(decoded->GetPixelsToRead()[size_t(y) * width * decoded->GetBytesPerPixel()]);
  return reds;
}

TEST(QORPixelImage, CompressedRowsReverse) {
  // Red 255, 0 and the mixtures of both.
  const std::vector<int> colours{0x00, 0xF8, 0, 0}, rows{0x00, 0x55, 0xAA, 0xFF},
      others{0xFF, 0x00, 0x00, 0x00};
  const auto join = [](std::initializer_list<std::vector<int>> parts) {
    std::vector<int> all;
    for (const auto& part : parts) all.insert(all.end(), part.begin(), part.end());
    return all;
  };
  const std::vector<int> first = join({colours, rows}), second = join({colours, others});
  const std::vector<int> steps{255, 0, 170, 85}, expected{255, 0, 170, 85, 85, 255, 255, 255};

  const std::vector<int> alpha3{0x11, 0x11, 0x22, 0x22, 0x33, 0x33, 0x44, 0x44};
  // Behind the two end values come codes of three bits, 12 bits a row, so reversing the rows has
  // to move bits across byte borders.
  const std::vector<int> alpha5{200, 100, 0x00, 0x10, 0x49, 0x92, 0x24, 0x49};
  for (const auto& [format, alpha] : {std::pair{RGB_S3TC_DXT1, std::vector<int>()},
                                      {RGBA_S3TC_DXT1, {}},
                                      {RGBA_S3TC_DXT3, alpha3},
                                      {RGBA_S3TC_DXT5, alpha5}}) {
    const Image image = Make(4, 8, format, join({alpha, first, alpha, second}));
    const std::vector<int> before = Pixels(image);
    EXPECT_EQ(Reds(image), expected) << format;
    const Image decoded(image->Duplicate(format == RGB_S3TC_DXT1 ? RGB : RGBA));

    // The same picture in the other order of rows.
    ASSERT_EQ(image->InvertLineProgression(), 0);
    EXPECT_EQ(image->GetDXTnLineProgression(), 1);
    EXPECT_NE(Pixels(image), before);
    EXPECT_EQ(Pixels(Image(image->Duplicate(decoded->GetFormat()))), Pixels(decoded)) << format;
    // Taken as if it still ran from the bottom, it stands on its head.
    image->SetDXTnLineProgression(0);
    EXPECT_EQ(Reds(image), std::vector<int>(expected.rbegin(), expected.rend()));

    // The order was set back to 0 above although the data is reversed. A second reversal therefore
    // restores the original bytes.
    ASSERT_EQ(image->InvertLineProgression(), 0);
    EXPECT_EQ(Pixels(image), before) << format;
  }
  // Three rows lie in one block and can be reversed there. Six would put rows of two blocks, with
  // different end colours, into one, so this is refused.
  EXPECT_EQ(Make(4, 3, RGB_S3TC_DXT1, first)->InvertLineProgression(), 0);
  EXPECT_EQ(Make(4, 6, RGB_S3TC_DXT1, join({first, second}))->InvertLineProgression(), 1);
}

TEST(QORPixelImage, CompressedAlpha) {
  // Decodes one row of four pixels from a single block and returns their alpha values.
  const auto alphas = [](QORPixelImageFormat format, std::vector<int> block) {
    const Image image = Make(4, 1, format, block);
    EXPECT_EQ(image->ChangeFormat(RGBA), 0);
    const std::vector<int> pixels = Pixels(image);
    return std::vector<int>{pixels[3], pixels[7], pixels[11], pixels[15]};
  };
  // First colour not above the second: the fourth one is transparent.
  EXPECT_EQ(alphas(RGBA_S3TC_DXT1, {0, 0, 0, 0xF8, 0b11'10'01'00, 0, 0, 0}),
            (std::vector<int>{255, 255, 255, 0}));
  // Four bits a pixel, the lower half first, times 17: 0, 1, 8 and 15 become 0, 17, 136 and 255.
  EXPECT_EQ(alphas(RGBA_S3TC_DXT3, {0x10, 0xF8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}),
            (std::vector<int>{0, 17, 136, 255}));
  // Codes 0, 1, 2 and 7 of eight steps, then codes 2, 5, 6, 7 of six.
  EXPECT_EQ(alphas(RGBA_S3TC_DXT5, {210, 0, 0b10'001'000, 0b0000'111'0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}),
            (std::vector<int>{210, 0, 180, 30}));
  // A first value not above the second gives six steps: code 2 is 100 / 5 = 20 and code 5 is 4 *
  // 100 / 5 = 80. Codes 6 and 7 are fixed at 0 and 255.
  EXPECT_EQ(alphas(RGBA_S3TC_DXT5, {0, 100, 0b10'101'010, 0b0000'111'1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}),
            (std::vector<int>{20, 80, 0, 255}));
}

}  // namespace
