/*
 * Checks how images are written to a stream and read back: which coding is chosen, which magic
 * number a stream version gets, and what becomes of old, byte-swapped and damaged records. Tests
 * fill a QORStreamer, either through Stream or number by number, and ReadBack and GetKind then
 * open readers of their own over its bytes. A record starts with the magic number and the kind of
 * coding, followed by width, height, byte count, format, image code, two pixel sizes and the
 * pixels.
 */
#include <gtest/gtest.h>

#include "Image/QORIPixelImageStreaming.h"
#include "ImageGroups.h"
#include "stream/QORStreamer.h"

namespace {

using Image = QORHolder<QORPixelImage>;

constexpr uint32_t Plain = 0xFADA0100, WithLineProgression = 0xFADA010F;

// The reader gets the version of the writer, since the layout depends on it. Conversion must be
// off again afterwards, even if the record was in the other byte order, or whatever follows in the
// stream would be swapped too.
Image ReadBack(const QORStreamer& written, int* position = nullptr) {
  QORStreamer reader(written.GetBuffer(), written.GetLength(), written.GetCurrentVersion());
  Image image(new QORPixelImage);
  image->UnStream(reader);
  if (position) *position = reader.GetCurrentPosition();
  EXPECT_FALSE(reader.GetConversion());
  return image;
}

// Asks for the kind alone, without decoding the image. The reader is a fresh one at the start of
// the bytes, so this works before or after ReadBack.
int GetKind(const QORStreamer& written) {
  QORStreamer reader(written.GetBuffer(), written.GetLength(), written.GetCurrentVersion());
  const Image image(new QORPixelImage);
  void* found = nullptr;
  EXPECT_EQ(image->QueryInterface(QORIPixelImageStreaming::ClassId(), &found), S_OK);
  // The holder takes over the reference that QueryInterface has given out and releases it at the
  // end.
  const QORHolder<QORIPixelImageStreaming> streaming(static_cast<QORIPixelImageStreaming*>(found));
  int kind = 0;
  streaming->GetStreamedPixelImageKind(reader, kind);
  return kind;
}

// What is asked for is a wish: RGB_f and DXT3 get kind 3 though PNG is asked for, and B8G8R8A8
// gets kind 4 though raw is asked for. A width of 9 gives bilevel rows that do not end on a whole
// byte.
TEST(QORExtIPixelImageStreaming, ChoosesTheCoding) {
  const struct {
    QORPixelImageFormat format;
    QORStreamFormat asked;
    int kind;
  } cases[] = {{RGB, QORStreamDefault, 4}, {RGB, QORStreamRaw, 3},      {RGB, QORStreamPNG, 4},
               {RGB, QORStreamJPEG, 5},    {RGB_f, QORStreamPNG, 3},    {RGBA_S3TC_DXT3, QORStreamPNG, 3},
               {BILEVEL, QORStreamRaw, 2}, {B8G8R8A8, QORStreamRaw, 4}, {BADFORMAT, QORStreamRaw, 1}};
  for (const auto& [format, asked, kind] : cases) {
    SCOPED_TRACE(testing::Message() << format << " as " << asked);
    int count = 0;
    const Image image = format == BADFORMAT ? New<QORPixelImage>()
                        : format == BILEVEL ? New<QORPixelImage>(9, 3, format)
                                            : NewFilled<QORPixelImage>(count, 9, 3, format);
    image->SetXPixelSize(0.25f);
    image->SetImageCode(7);
    QORStreamer writer;
    EXPECT_EQ(image->Stream(writer, 0, asked), S_OK);
    EXPECT_EQ(GetKind(writer), kind);
    int position;
    const Image read = ReadBack(writer, &position);
    // The reader must stop exactly at the end of the record, or the next object in a stream would
    // be read from the wrong place.
    EXPECT_EQ(position, static_cast<int>(writer.GetLength()));
    ASSERT_EQ(read->GetFormat(), format);
    // JPEG changes the pixels, so for it just the format and the numbers around the pixels are
    // compared.
    if (asked != QORStreamJPEG) {
      EXPECT_EQ(PixelsOf(*read), PixelsOf(*image));
    }
    EXPECT_EQ(read->GetDXTnLineProgression(), image->GetDXTnLineProgression());
    // An image without format keeps neither its code nor its pixel sizes: 7 and 0.25 were set, but
    // 2 and 0 are read.
    EXPECT_EQ(read->GetImageCode(), format == BADFORMAT ? 2 : 7);
    EXPECT_EQ(read->GetXPixelSize(), format == BADFORMAT ? 0 : 0.25f);
  }
}

// Two ranges of versions have a step of their own, at 1101911 and at 2100191. The version just
// below each step must still get the plain number.
TEST(QORExtIPixelImageStreaming, MagicFollowsTheVersion) {
  for (const auto& [version, magic] : {std::pair(1101910, Plain), std::pair(1101911, WithLineProgression),
                                       std::pair(2100190, Plain), std::pair(2100191, WithLineProgression)}) {
    QORStreamer writer;
    writer.SetCurrentVersion(version);
    New<QORPixelImage>(5, 5, RGB_S3TC_DXT1)->Stream(writer, 0);
    QORStreamer reader(writer.GetBuffer(), writer.GetLength(), version);
    int values[6];
    for (int& value : values) reader.ReadInt(value);
    EXPECT_EQ(static_cast<uint32_t>(values[0]), magic) << version;
    // The fifth number is the byte count. 5 by 5 pixels need 2 by 2 blocks of 4 by 4 pixels, and
    // with 8 bytes a block that makes 32.
    EXPECT_EQ(values[4], 32) << "bytes of 2 by 2 blocks";
    EXPECT_EQ(ReadBack(writer)->GetFormat(), RGB_S3TC_DXT1);
  }
}

// A record of a grey picture of 2 by 1 pixels, with its numbers in either byte order.
void WriteGrey(QORStreamer& writer, const std::vector<uint32_t>& start, bool isSwapped) {
  // An integer in its long form is a byte of 255 followed by four bytes. The marker is a single
  // byte, so it is the same in either order.
  const auto write = [&](uint32_t value) {
    writer.WriteUChar(255);
    writer.WriteLong(static_cast<int>(isSwapped ? __builtin_bswap32(value) : value));
  };
  for (const uint32_t value : start) write(value);
  // Width 2, height 1, 2 bytes of pixels, format 0 and image code 9.
  for (const uint32_t value : {2, 1, 2, 0, 9}) write(value);
  // The bits of 0.5f, written twice for the two pixel sizes. Floats have no marker byte in front.
  const uint32_t half = 0x3F000000;
  for (int i = 0; i < 2; ++i) writer.WriteLong(static_cast<int>(isSwapped ? __builtin_bswap32(half) : half));
  writer.WriteChar("\x05\x06", 2);
}

TEST(QORExtIPixelImageStreaming, ReadsOtherOrdersAndOlderRecords) {
  for (const bool isSwapped : {false, true}) {
    // The first two starts have a magic number and the kind. The next two have a magic number but
    // no kind, and the last begins at once with the width. Kind 3 must be reported for each of
    // them.
    for (const std::vector<uint32_t>& start :
         {std::vector<uint32_t>{Plain, 3}, {WithLineProgression, 3}, {0xBADD0100}, {0xFADA01FF}, {}}) {
      if (isSwapped && start.empty()) continue;  // nothing tells the order
      QORStreamer writer;
      WriteGrey(writer, start, isSwapped);
      const Image image = ReadBack(writer);
      EXPECT_EQ(PixelsOf(*image), (std::vector<int>{5, 6})) << start.size() << isSwapped;
      EXPECT_EQ(image->GetImageCode(), 9);
      EXPECT_EQ(image->GetYPixelSize(), 0.5f);
      EXPECT_EQ(GetKind(writer), 3);
    }
  }
}

// The numbers of these records contradict each other or the data. For example, 60000 by 60000 RGB
// pixels need 10.8 billion bytes, which does not fit in 32 bits, and a product that wraps around
// must not pass for a small size.
TEST(QORExtIPixelImageStreaming, DamagedRecordsAreInvalidImages) {
  const struct {
    const char* name;
    std::vector<int> record;  // encoding, width, height, byte count, format, code
  } cases[] = {{"more pixels than bytes", {3, 60000, 60000, 0, RGB, 0}},
               {"another byte count", {3, 2, 2, 3, L, 0}},
               {"format without bytes", {3, 60000, 10000, 0, RGBA_16, 0}},
               {"negative width", {3, -2, 2, 4, L, 0}},
               {"rows that are missing", {2, 60000, 60000, 0, BILEVEL, 0}},
               {"rows of another format", {2, 1, 1, 0, L, 0}},
               {"no picture", {4, 2, 2, 8, RGB, 0}},
               {"negative count", {5, 2, 2, -8, RGB, 0}}};
  for (const auto& [name, record] : cases) {
    QORStreamer writer;
    writer.WriteInt(static_cast<int>(Plain));
    for (const int value : record) writer.WriteInt(value);
    // The eight zero bytes are the two pixel sizes. The eight letters after them stand where
    // pixels or an encoded picture should be.
    writer.WriteData("\0\0\0\0\0\0\0\0abcdefgh", 16);
    EXPECT_FALSE(ReadBack(writer)->IsValid()) << name;
  }
  // A picture that is larger than announced.
  QORStreamer writer;
  New<QORPixelImage>(3, 3, RGB)->Stream(writer, 0, QORStreamPNG);
  std::string bytes(writer.GetBuffer(), writer.GetLength());
  // The magic number takes bytes 0 to 4 and the kind byte 5, so byte 6 is the width. The check
  // stops the test if the layout changes, as the next line would then damage something else.
  ASSERT_EQ(bytes[6], 3);
  // The record now announces a width of 2, while the PNG inside is still 3 pixels wide.
  bytes[6] = 2;
  QORStreamer reader(bytes.data(), static_cast<unsigned>(bytes.size()), writer.GetCurrentVersion());
  const Image image(new QORPixelImage);
  image->UnStream(reader);
  EXPECT_FALSE(image->IsValid());
}

}  // namespace
