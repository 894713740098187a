/*
 * Exercises reading and writing of image files through disk and memory, comparing decoded pixels
 * with a known picture whose bottom row comes first. Sample files from a data directory are
 * decoded first, then images are written to a temporary directory or a memory block and read back.
 * The last tests feed cut, altered and oversized input to the readers and expect no image, or one
 * of plausible size. Creation functions report failure by a null image, while the writers return 0
 * for success.
 */
#include <gtest/gtest.h>

#include "Image/QORPixelImageIO.h"
#include "System/QORString.h"
#include "support/ImageSupport.h"
#include "support/TemporaryDirectory.h"

namespace {

// The files here were written by hand or by other programs. Most show the same picture, whose rows are, from
// the top: blue; three greys; green, green, yellow; red.
std::string Data(const std::string& file) {
  // The environment variable must be set, because a std::string cannot be built from the null
  // pointer that getenv returns otherwise.
  return std::string(std::getenv("HALVORN_TEST_DATA")) + "/Image/data/" + file;
}
Image Read(const std::string& file) {
  return Image(QORPixelImage::CreateFromFile(QORString(Data(file))));
}

// Three pixels by four in RGB, bottom row first: red, then green, green, yellow, then the greys,
// then blue.
const std::vector<int> picture{255, 0,  0,  255, 0,  0,  255, 0,  0, 0, 255, 0, 0, 255, 0, 255, 255, 0, 10,
                               20,  30, 40, 50,  60, 70, 80,  90, 0, 0, 255, 0, 0, 255, 0, 0,   255};

std::string ReadBytes(const std::string& path) {
  std::ifstream stream(path, std::ios::binary);
  return std::string(std::istreambuf_iterator<char>(stream), {});
}

TEST(QORPixelImageIO, ReadsFilesOfOthersWithTheBottomRowFirst) {
  for (const char* file :
       {"colour.png", "deep.png", "palette.bmp", "packed.tga", "packed.rgb", "plain.tif"}) {
    const Image image = Read(file);
    ASSERT_TRUE(image) << file;
    EXPECT_EQ(image->GetFormat(), RGB) << file;
    EXPECT_EQ(Pixels(image), picture) << file;
  }

  const Image transparent = Read("palette.png");
  ASSERT_TRUE(transparent);
  EXPECT_EQ(transparent->GetFormat(), RGBA);
  EXPECT_EQ(transparent->GetPixelsToRead()[3], 255);
  // A row of three RGBA pixels takes 12 bytes, so 3 * 12 starts the top row, and 3 more reach the
  // alpha of its first pixel.
  EXPECT_EQ(transparent->GetPixelsToRead()[3 * 12 + 3], 0) << "blue is transparent";

  const Image grey = Read("grey2.png");
  ASSERT_TRUE(grey);
  EXPECT_EQ(grey->GetFormat(), L);
  // The values are multiples of 255 / 3 = 85, so four grey levels spread over the full range of a
  // byte.
  EXPECT_EQ(Pixels(grey), (std::vector<int>{255, 255, 255, 0, 85, 170}));

  const Image masks = Read("masks.bmp");
  ASSERT_TRUE(masks);
  // The first value is the red of the bottom left pixel, and value 35 is the blue of the top right
  // one.
  EXPECT_EQ(Pixels(masks)[0], 255);
  EXPECT_EQ(Pixels(masks)[35], 255);

  const Image halves = Read("halves.jpg");
  ASSERT_TRUE(halves);
  // JPEG loses detail, so the red and blue of the first pixel are held to bounds and not to exact
  // values.
  EXPECT_GT(halves->GetPixelsToRead()[0], 240);
  EXPECT_LT(halves->GetPixelsToRead()[2], 15);

  const Image floating = Read("runs.hdr");
  ASSERT_TRUE(floating);
  EXPECT_EQ(floating->GetFormat(), RGB_f);
  const float* const colours = floating->GetFloatingPixelsToRead();
  EXPECT_EQ(colours[0], 1);
  // A Radiance component is its mantissa times 2^(exponent - 136), so 64 with exponent 130 gives
  // 64 / 64 = 1, the same as 128 with 129.
  EXPECT_EQ(colours[3 * 7], 1) << "64 with the next exponent";
  EXPECT_EQ(colours[3 * 8 + 2], 1) << "blue above red";
}

TEST(QORPixelImageIO, KeepsThePhysicalSizeOfPixels) {
  const std::pair<const char*, std::pair<float, float>> cases[] = {{"colour.png", {0.25f, 0.5f}},
                                                                   {"plain.tif", {0.25f, 0.25f}},
                                                                   {"halves.jpg", {0.25f, 0.5f}},
                                                                   {"palette.bmp", {0.25f, 0.25f}}};
  TemporaryDirectory directory;
  for (const auto& [file, size] : cases) {
    const Image image = Read(file);
    EXPECT_FLOAT_EQ(image->GetXPixelSize(), size.first) << file;
    EXPECT_FLOAT_EQ(image->GetYPixelSize(), size.second) << file;
    for (const char* format : {"PNG", "JPEG", "TIFF", "BMP"}) {
      // The name has no suffix, so the reader must tell the format from the contents. Each format
      // overwrites the file of the one before.
      const QORString path(directory.Path("copy"));
      ASSERT_EQ(image->WriteToFile(format, path), 0);
      // JPEG and BMP store the density as whole numbers, so a size may come back slightly rounded.
      EXPECT_NEAR(Image(QORPixelImage::CreateFromFile(path))->GetXPixelSize(), size.first, 2e-3) << format;
    }
  }
}

TEST(QORPixelImageIO, WritesWhatItReads) {
  TemporaryDirectory directory;
  // The backslash has to work as a separator: directory.Read("picture") finds the same file
  // further down.
  const QORString path(directory.Path() + "\\picture");
  // Alpha is 255 throughout, so a file that drops it still compares equal once ChangeFormat has
  // filled it in again.
  const std::vector<int> greys{1, 2, 3, 4, 5, 6}, alphas{1, 255, 3, 255, 5, 255, 7, 255, 9, 255, 11, 255};
  const std::vector<int> colours{1,  2,  3,  255, 5,  6,  7,  255, 9,  10, 11, 255,
                                 13, 14, 15, 255, 17, 18, 19, 255, 21, 22, 23, 255};
  for (const char* format : {"PNG", "TIFF", "BMP"}) {
    const auto roundTrip = [&](const Image& image) {
      EXPECT_EQ(image->WriteToFile(format, path), 0) << format;
      const Image read(QORPixelImage::CreateFromFile(path));
      ASSERT_TRUE(read) << format;
      // A file may come back in another format than was written, so it is converted before the
      // pixels are compared. The ASSERT above leaves just the lambda, and the other round trips
      // still run.
      EXPECT_TRUE(read->ChangeFormat(image->GetFormat()) == 0) << format;
      EXPECT_EQ(Pixels(read), Pixels(image)) << format << " from format " << image->GetFormat();
    };
    roundTrip(Make(3, 2, L, greys));
    roundTrip(Make(3, 2, LA, alphas));
    roundTrip(Make(3, 4, RGB, picture));
    roundTrip(Make(3, 2, RGBA, colours));
    // The same numbers now mean blue first, so a writer that ignores the channel order would
    // return red and blue exchanged.
    roundTrip(Make(3, 4, B8G8R8, picture));
    roundTrip(Make(3, 2, B8G8R8A8, colours));
  }

  const Image floating = Read("runs.hdr");
  EXPECT_EQ(floating->WriteToFile("HDR", path), 0);
  EXPECT_EQ(Pixels(Image(QORPixelImage::CreateFromFile(path))), Pixels(floating));
  const std::string bytes = directory.Read("picture");
  // The file runs from the top, so the image's first row ends it. Red 1 is 0x80 with exponent
  // 0x81: 128 * 2^(129 - 136) = 1.
  EXPECT_EQ(bytes.substr(bytes.size() - 4), std::string("\x80\0\0\x81", 4))
      << "red, in the last row of the file";
  float half = 0.5f;
  EXPECT_EQ(Image(new QORPixelImage(1, 1, R_f, &half, QORPixelsKeep))->WriteToFile("HDR", path), 0);
  // One channel is spread over all three colours: 0.5 is 128 * 2^(128 - 136), hence 0x80 four
  // times.
  EXPECT_TRUE(directory.Read("picture").ends_with("\x80\x80\x80\x80"));

  // Callers have a way of their own for these, which they take when this fails.
  unsigned char* block = nullptr;
  // Starts at a value other than 0 to show that a failing writer resets the size.
  int size = 7;
  EXPECT_NE(WriteToMemoryPNGPixelImage(*floating, block, size, 0), 0);
  EXPECT_EQ(block, nullptr);
  EXPECT_EQ(size, 0);
  EXPECT_NE(WriteToMemoryPNGPixelImage(*Image(new QORPixelImage(4, 4, RGB_S3TC_DXT1)), block, size, 0), 0);
  EXPECT_NE(WriteToMemoryJPEGPixelImage(*floating, block, size, 75, 0), 0);
  // An image without pixels, an unknown format name and a directory that does not exist each give
  // 1.
  EXPECT_EQ(Image(new QORPixelImage)->WriteToFile("PNG", path), 1);
  EXPECT_EQ(floating->WriteToFile("EXR", path), 1);
  EXPECT_EQ(Make(1, 1, L, {1})->WriteToFile("PNG", QORString(directory.Path("missing/file.png"))), 1);
}

TEST(QORPixelImageIO, WritesToMemory) {
  const Image image = Make(3, 4, RGB, picture);
  unsigned char* block = nullptr;
  int size = 0;
  // The writer allocates the block, and the caller has to release it with ::operator delete.
  ASSERT_EQ(WriteToMemoryPNGPixelImage(*image, block, size, 0), 0);
  EXPECT_EQ(Pixels(Image(ReadMemoryPNGPixelImage(block, size))), picture);
  EXPECT_EQ(Pixels(Image(ReadMemGenericPixelImage(block, size, 0, 0))), picture);
  EXPECT_EQ(ReadMemoryJPEGPixelImage(block, size), nullptr);
  ::operator delete(block);

  // Neither 20 nor 10 is a multiple of the 8 pixels of a JPEG block, so the padding must not show
  // in the size. Alpha is dropped, and the image returns as RGB.
  ASSERT_EQ(WriteToMemoryJPEGPixelImage(*Image(new QORPixelImage(20, 10, RGBA)), block, size, 75, 0), 0);
  const Image read(ReadMemoryJPEGPixelImage(block, size));
  ::operator delete(block);
  int width, height;
  read->GetSize(width, height);
  EXPECT_EQ(width, 20);
  EXPECT_EQ(height, 10);
  EXPECT_EQ(read->GetFormat(), RGB);
}

TEST(QORPixelImageIO, ReadOnlyStateAndNames) {
  const QORString path(Data("colour.png"));
  EXPECT_TRUE(Image(QORPixelImage::CreateFromFile(path, 0, 0))->IsReadOnly());
  EXPECT_FALSE(Image(QORPixelImage::CreateFromFile(path, 1, 0))->IsReadOnly());
  EXPECT_TRUE(Image(QORPixelImage::CreateFromFile("PNG", path, 0, 0)));
  // A format name binds the reader to that format, even if the contents would be readable as
  // another.
  EXPECT_FALSE(Image(QORPixelImage::CreateFromFile("JPG", path, 0, 0)));
  EXPECT_FALSE(Image(QORPixelImage::CreateFromFile(QORString(Data("missing.png")))));
  // An empty name leaves the path of the data directory itself, which must give no image either.
  EXPECT_FALSE(Image(QORPixelImage::CreateFromFile(QORString(Data("")))));
}

TEST(QORPixelImageIO, RefusesCutFiles) {
  for (const char* file : {"colour.png", "palette.png", "halves.jpg", "plain.tif", "palette.bmp", "masks.bmp",
                           "runs.hdr", "packed.rgb", "packed.tga"}) {
    const std::string bytes = ReadBytes(Data(file));
    TemporaryDirectory directory;
    // TGA files have no signature at their start, so the suffix has to tell what they are.
    const std::string name = std::string(file) == "packed.tga" ? "cut.tga" : "cut";
    // Marks behind the pixels may be missing.
    const size_t needed = bytes.size() - (bytes[1] == 'P' ? 16 : bytes[0] == '\xFF' ? 4 : 0);
    // Every length up to 64 is tried, where the headers lie, and then every seventh to keep the
    // test short.
    for (size_t size = 0; size < needed; size += size < 64 ? 1 : 7) {
      directory.Write(name, bytes.substr(0, size));
      EXPECT_FALSE(Image(QORPixelImage::CreateFromFile(QORString(directory.Path(name)))))
          << file << " cut to " << size;
    }
  }
}

TEST(QORPixelImageIO, SurvivesDamagedFiles) {
  // Every byte gets a few other values; whatever comes out must be a sound image or none.
  for (const char* file : {"colour.png", "palette.png", "halves.jpg", "plain.tif", "palette.bmp", "masks.bmp",
                           "runs.hdr", "packed.rgb"}) {
    const std::string bytes = ReadBytes(Data(file));
    for (size_t i = 0; i < bytes.size(); ++i) {
      // The changes flip the lowest bit, the highest bit and all bits of the byte.
      for (const char change : {'\x01', '\x80', '\xFF'}) {
        std::string damaged = bytes;
        damaged[i] = static_cast<char>(damaged[i] ^ change);
        const Image image(ReadMemGenericPixelImage(damaged.data(), damaged.size(), 1, 0));
        if (!image) continue;
        int width, height;
        image->GetSize(width, height);
        // None of these files holds more than 4000 times its size.
        EXPECT_LE(size_t(width) * height, 4096 * bytes.size()) << file << " byte " << i;
      }
    }
  }
}

// A blank facsimile, which takes one bit a row.
std::string MakeFacsimile(uint32_t size) {
  // The pixels start at 98: 8 bytes of header, 2 for the entry count, 7 entries of 12 and 4 for
  // the offset of the next directory.
  constexpr uint32_t Start = 8 + 2 + 7 * 12 + 4, Group4 = 4;
  const uint32_t rowBytes = size / 8 + 1;
  // The length is given because the text holds zero bytes, at which a plain literal would end.
  std::string file("II*\0\x08\0\0\0\x07\0", 10);
  for (const auto& [tag, value] : std::initializer_list<std::pair<uint32_t, uint32_t>>{
           {256, size}, {257, size}, {259, Group4}, {262, 0}, {273, Start}, {278, size}, {279, rowBytes}}) {
    // Tag and type share a word, the type in the upper half. Words are appended as they lie in
    // memory, so this needs a little-endian machine.
    constexpr uint32_t Long = 4 << 16, Once = 1;
    for (const uint32_t word : {tag | Long, Once, value})
      file.append(reinterpret_cast<const char*>(&word), sizeof word);
  }
  // A set bit is the Group 4 code for a row like the one above it, and the row above the first
  // counts as white. The zeros at the end just make the file longer.
  return file + std::string(4, '\0') + std::string(rowBytes, '\xFF') + std::string(size / 2, '\0');
}

TEST(QORPixelImageIO, RefusesPicturesThatTheFileCannotHold) {
  // The sheet has a million pixels in 724 bytes and is accepted. The wall has 16400 * 16400, about
  // 269 million, in 10,349 bytes, which at four bytes a pixel makes the gigabyte.
  const std::string sheet = MakeFacsimile(1000), wall = MakeFacsimile(16400);
  EXPECT_TRUE(Image(ReadMemGenericPixelImage(sheet.data(), sheet.size())));
  EXPECT_FALSE(Image(ReadMemGenericPixelImage(wall.data(), wall.size()))) << "a gigabyte from 10 KB";

  EXPECT_FALSE(Read("huge.png"));
  std::string bitmap = ReadBytes(Data("palette.bmp"));
  // These are the second bytes of the little-endian width and height: 0x7000 is 28,672, to which
  // the old 3 and 4 are added.
  bitmap[19] = bitmap[23] = '\x70';  // 28,675 x 28,676
  EXPECT_EQ(ReadMemGenericPixelImage(bitmap.data(), bitmap.size()), nullptr);
  std::string jpeg = ReadBytes(Data("halves.jpg"));
  const size_t frame = jpeg.find("\xFF\xC0");
  // Behind the marker come two bytes of length and one of precision, so 5 and 7 are the high bytes
  // of height and width.
  jpeg[frame + 5] = jpeg[frame + 7] = '\x70';
  EXPECT_EQ(ReadMemGenericPixelImage(jpeg.data(), jpeg.size()), nullptr);
}

}  // namespace
