/*
 * Decodes SGI pictures, whose header is 512 bytes with big-endian numbers. ReadSGI checks the size
 * promised against the bytes present before it creates an image, then spreads each plane over the
 * interleaved pixels, with ReadPackedRow for rows stored as packets. Values of two bytes are cut
 * to their high byte.
 */
#include <algorithm>

#include "Image/QORPixelImageCodec.h"

// Pictures with one plane a channel, rows from the bottom.
namespace {

uint32_t GetWord(const unsigned char* bytes) {
  return bytes[0] << 8 | bytes[1];
}
uint32_t GetLong(const unsigned char* bytes) {
  return GetWord(bytes) << 16 | GetWord(bytes + 2);
}

bool IsSGI(const unsigned char* bytes, size_t count) {
  // The length test lets ReadSGI read header fields without further checks.
  return QORStartsWith(bytes, count, "\x01\xDA", 2) && count >= 512 && bytes[2] <= 1 &&
         (bytes[3] == 1 || bytes[3] == 2);
}

// Packets of `size` bytes a value: the low 7 bits count values, the highest tells that they differ.
bool ReadPackedRow(const unsigned char* at, const unsigned char* end, int size, unsigned char* out, int step,
                   int width) {
  for (int x = 0; x < width;) {
    if (end - at < size) return false;
    // With two bytes a value, the count sits in the low byte, which comes second.
    const int packet = at[size - 1], count = packet & 127;
    const bool isPlain = packet & 128;
    at += size;
    // Guards both output and input, and a count of 0 would never end the loop. With one byte a
    // value, 131 announces 3 differing values, and 5 followed by 200 means five times 200.
    if (count == 0 || count > width - x || end - at < (isPlain ? count : 1) * size) return false;
    for (int i = 0; i < count; ++i, ++x) out[size_t(x) * step] = at[isPlain ? i * size : 0];
    at += (isPlain ? count : 1) * size;
  }
  return true;
}

QORPixelImage* ReadSGI(const unsigned char* bytes, size_t count) {
  if (!IsSGI(bytes, count)) return nullptr;
  const bool isPacked = bytes[2] == 1;
  const int size = bytes[3], dimensions = static_cast<int>(GetWord(bytes + 4));
  const int width = static_cast<int>(GetWord(bytes + 6));
  // Sizes beyond the stated dimensions are not read but taken as 1.
  const int height = dimensions > 1 ? static_cast<int>(GetWord(bytes + 8)) : 1;
  const int channels = dimensions > 2 ? static_cast<int>(GetWord(bytes + 10)) : 1;
  if (width == 0 || height == 0 || channels < 1 || channels > 4) return nullptr;
  // A packed picture of 50 rows and 3 channels has 150 rows here, hence 1200 bytes of tables.
  const uint64_t rows = uint64_t(height) * channels;
  // Packed rows are found through two tables: their places and their lengths.
  const uint64_t least = isPacked ? rows * 8 : rows * width * size;
  // Equal rows may share their packets, but not without end.
  if (count - 512 < least || rows * width / 1024 > count) return nullptr;

  static constexpr QORPixelImageFormat formats[] = {L, LA, RGB, RGBA};
  QORPixelImageHolder image;
  if (!image.Create(width, height, formats[channels - 1])) return nullptr;
  for (uint64_t row = 0; row < rows; ++row) {
    // Planes follow each other: with height 50, row 70 is row 20 of channel 1.
    const int channel = static_cast<int>(row / height), y = static_cast<int>(row % height);
    unsigned char* const out = image->GetPixelsToModify() + size_t(y) * width * channels + channel;
    if (!isPacked) {
      const unsigned char* const in = bytes + 512 + row * width * size;
      for (int x = 0; x < width; ++x) out[size_t(x) * channels] = in[x * size];
      continue;
    }
    const uint64_t start = GetLong(bytes + 512 + 4 * row), length = GetLong(bytes + 512 + 4 * (rows + row));
    // Comparing with what is left behind start avoids a sum that could exceed the range.
    if (start > count || length > count - start) return nullptr;
    if (!ReadPackedRow(bytes + start, bytes + start + length, size, out, channels, width)) return nullptr;
  }
  return image.HandOn();
}

}  // namespace

constinit const QORPixelImageCodec QORPixelImageCodec::SGI{"SGI", IsSGI, ReadSGI, nullptr};
