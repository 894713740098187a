/*
 * Turns BMP bytes into an RGB or RGBA image and an image into BMP bytes. Reading needs its order:
 * the header gives size, depth and row order and leads to the palette or the channel masks, runs
 * are then unpacked into ordinary padded rows, and one loop makes pixels from either kind of row.
 * The input is borrowed, so it must outlive the reader. Writing appends to a vector that must come
 * in empty, because row offsets count from its start.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

#include "Image/QORPixelImageCodec.h"

namespace {

bool IsBMP(const unsigned char* bytes, size_t count) {
  return QORStartsWith(bytes, count, "BM", 2);
}

uint32_t GetWord(const unsigned char* bytes) {
  return bytes[0] | bytes[1] << 8;
}
uint32_t GetLong(const unsigned char* bytes) {
  return GetWord(bytes) | GetWord(bytes + 2) << 16;
}

// The bits of a channel inside a pixel, scaled to a byte.
struct Mask {
  uint32_t mask = 0;
  int shift = 0;
  uint32_t high = 0;

  // An empty mask skips std::countr_zero, whose answer of 32 would be an undefined shift. high
  // uses shift, so the fields must keep their order.
  explicit Mask(uint32_t bits = 0)
      : mask(bits), shift(bits ? std::countr_zero(bits) : 0), high(bits >> shift) {}
  // Rounds to the nearest value: 16 out of 31 gives (16 * 255 + 15) / 31 = 132. Wide masks need
  // the 64-bit product, and an empty one would divide by 0.
  unsigned char Get(uint32_t pixel) const {
    return high ? static_cast<unsigned char>((uint64_t{(pixel & mask) >> shift} * 255 + high / 2) / high)
                : 255;
  }
};

class Reader {
 public:
  Reader(const unsigned char* bytes, size_t count) : m_Bytes(bytes), m_Count(count) {}

  QORPixelImage* Read() {
    if (!ReadHeader()) return nullptr;
    // The offset is tested first because UnpackRuns and subspan both rely on it lying inside the
    // input.
    if (m_Offset > m_Count || (m_HasRuns && !UnpackRuns())) return nullptr;
    const size_t rowSize = GetRowSize();
    const std::span rows = m_HasRuns ? m_Unpacked : std::span(m_Bytes, m_Count).subspan(m_Offset);
    if (rows.size() / rowSize < size_t(m_Height)) return nullptr;
    QORPixelImageHolder image;
    if (!image.Create(m_Width, m_Height, m_Channels[3].high ? RGBA : RGB)) return nullptr;
    for (int y = 0; y < m_Height; ++y) {
      // Row 0 is the bottom row here and in files of positive height, so a top-down picture alone
      // is flipped.
      const int to = m_IsFromTop ? m_Height - 1 - y : y;
      unsigned char* const out =
          image->GetPixelsToModify() + size_t(to) * m_Width * image->GetBytesPerPixel();
      const unsigned char* const row = rows.data() + y * rowSize;
      m_Bits <= 8 ? ReadPaletteRow(row, out) : ReadColourRow(row, out);
    }
    // Pixels per metre become millimetres per pixel: 2835 gives about 0.353.
    if (const uint32_t x = GetLaterField(38); x > 0) image->SetXPixelSize(1000.f / x);
    if (const uint32_t y = GetLaterField(42); y > 0) image->SetYPixelSize(1000.f / y);
    return image.HandOn();
  }

 private:
  // The oldest header has sizes of 16 bits, ends after the depth, and its palette has three bytes a colour.
  bool IsOld() const { return m_HeaderSize == 12; }
  // With 0 for these fields the oldest header means no compression, a full palette and an unknown
  // pixel size.
  uint32_t GetLaterField(size_t place) const { return IsOld() ? 0 : GetLong(m_Bytes + place); }
  size_t GetColourSize() const { return IsOld() ? 3 : 4; }
  // Rows are padded to 4 bytes: 5 pixels of 24 bits are 120 bits, and 151 / 32 * 4 gives 16.
  size_t GetRowSize() const { return (size_t(m_Width) * m_Bits + 31) / 32 * 4; }

  bool ReadHeader() {
    // 14 bytes of file header and 12 of the oldest header; it also keeps the subtraction of 14
    // below from wrapping.
    if (m_Count < 26) return false;
    m_Offset = GetLong(m_Bytes + 10);
    m_HeaderSize = GetLong(m_Bytes + 14);
    if ((m_HeaderSize < 40 && !IsOld()) || m_HeaderSize > m_Count - 14) return false;
    const int32_t width = static_cast<int32_t>(IsOld() ? GetWord(m_Bytes + 18) : GetLong(m_Bytes + 18)),
                  height = static_cast<int32_t>(IsOld() ? GetWord(m_Bytes + 20) : GetLong(m_Bytes + 22));
    m_IsFromTop = height < 0;
    // This comes before std::abs, which is undefined for the lowest int32_t.
    if (width < 1 || width > 65535 || height == 0 || height < -65535 || height > 65535) return false;
    m_Width = width, m_Height = std::abs(height);
    m_Bits = static_cast<int>(GetWord(m_Bytes + (IsOld() ? 24 : 28)));
    const uint32_t compression = GetLaterField(30);
    switch (m_Bits) {
      case 1:
      case 4:
      case 8:
        m_HasRuns = compression == (m_Bits == 8 ? 1 : 2) && m_Bits != 1;
        return (compression == 0 || m_HasRuns) && ReadPalette();
      case 16:
      case 24:
      case 32:
        return ReadMasks(compression);
      default:
        return false;
    }
  }

  bool ReadPalette() {
    const uint32_t used = GetLaterField(46), most = 1u << m_Bits;
    m_PaletteSize = used > 0 && used < most ? used : most;
    m_Palette = m_Bytes + 14 + m_HeaderSize;
    return m_PaletteSize * GetColourSize() <= m_Count - 14 - m_HeaderSize;
  }

  bool ReadMasks(uint32_t compression) {
    const bool hasMasks = compression == 3 || compression == 6;
    if (compression != 0 && !(hasMasks && m_Bits != 24)) return false;
    if (!hasMasks) {
      const int width = m_Bits == 16 ? 5 : 8;
      // At 16 bits the masks are 0x7C00, 0x3E0 and 0x1F. Alpha stays empty, so the fourth byte of
      // 32-bit pixels is dropped.
      for (int k = 0; k < 3; ++k) m_Channels[k] = Mask(((1u << width) - 1) << width * (2 - k));
      return true;
    }
    // Behind the first 40 bytes of the header, also where that is all of it.
    const int count = m_HeaderSize >= 56 || compression == 6 ? 4 : 3;
    if (m_Count < size_t(54 + 4 * count)) return false;
    for (int k = 0; k < count; ++k) m_Channels[k] = Mask(GetLong(m_Bytes + 54 + 4 * k));
    return m_Channels[0].high && m_Channels[1].high && m_Channels[2].high;
  }

  // Pairs of bytes: a count and the indices to repeat, or 0 and what follows: 0 ends the row, 1 the picture,
  // 2 moves on by two further bytes, others count indices that stand as they are.
  bool UnpackRuns() {
    const unsigned char *at = m_Bytes + m_Offset, *const end = m_Bytes + m_Count;
    // A pair of bytes yields at most 255 pixels, so an impossible size is refused before memory is
    // taken for it.
    if (uint64_t(m_Width) * m_Height / 255 > size_t(end - at)) return false;
    // SetIndex ORs into these zeros. That works because the position never moves back, so no pixel
    // is set twice; skipped ones keep index 0.
    m_Unpacked.resize(GetRowSize() * m_Height);
    for (int64_t x = 0, y = 0; y < m_Height;) {
      if (end - at < 2) return false;
      const int count = at[0], code = at[1];
      at += 2;
      if (count > 0) {
        // At 4 bits the halves of the byte take turns: 5 and 0x12 give 1, 2, 1, 2, 1.
        for (int i = 0; i < count; ++i) SetIndex(x++, y, GetIndex(at - 1, i % (8 / m_Bits)));
      } else if (code == 0) {
        x = 0, ++y;
      } else if (code == 1) {
        break;
      } else {
        // Literal indices fill up to 16 bits: 5 of them at 4 bits are 20 bits and take 4 bytes.
        const int size = code == 2 ? 2 : (code * m_Bits + 15) / 16 * 2;
        if (end - at < size) return false;
        // A jump may leave the picture: SetIndex drops columns past the width, and the loop ends
        // once y reaches the height.
        if (code == 2) x += at[0], y += at[1];
        for (int i = 0; code > 2 && i < code; ++i) SetIndex(x++, y, GetIndex(at, i));
        at += size;
      }
    }
    return true;
  }

  uint32_t GetIndex(const unsigned char* row, int x) const {
    const size_t bit = size_t(x) * m_Bits;
    // The first pixel has the highest bits: at 4 bits, x = 3 is the low half of byte 1.
    return row[bit / 8] >> (8 - m_Bits - bit % 8) & ((1 << m_Bits) - 1);
  }

  // Some writers pack the padding of rows too.
  void SetIndex(int64_t x, int64_t y, uint32_t index) {
    if (x >= m_Width) return;
    const size_t bit = size_t(x) * m_Bits;
    m_Unpacked[y * GetRowSize() + bit / 8] |= static_cast<unsigned char>(index << (8 - m_Bits - bit % 8));
  }

  void ReadPaletteRow(const unsigned char* row, unsigned char* out) const {
    for (int x = 0; x < m_Width; ++x, out += 3) {
      const uint32_t index = GetIndex(row, x);
      // Such an index could point past the bytes that ReadPalette checked. The new image is
      // zeroed, so skipping suffices.
      if (index >= m_PaletteSize) continue;  // black
      const unsigned char* const colour = m_Palette + GetColourSize() * index;
      out[0] = colour[2], out[1] = colour[1], out[2] = colour[0];
    }
  }

  void ReadColourRow(const unsigned char* row, unsigned char* out) const {
    const int size = m_Bits / 8, channels = m_Channels[3].high ? 4 : 3;
    for (int x = 0; x < m_Width; ++x, row += size) {
      // Three-byte pixels are not read as four, since the last one may end the input.
      const uint32_t pixel = size == 2   ? GetWord(row)
                             : size == 3 ? GetWord(row) | row[2] << 16
                                         : GetLong(row);
      for (int k = 0; k < channels; ++k) *out++ = m_Channels[k].Get(pixel);
    }
  }

  const unsigned char* m_Bytes;
  size_t m_Count;
  size_t m_Offset = 0, m_HeaderSize = 0;
  int m_Width = 0, m_Height = 0, m_Bits = 0;
  bool m_IsFromTop = false;
  bool m_HasRuns = false;
  std::vector<unsigned char> m_Unpacked;  // the rows that the runs stand for
  const unsigned char* m_Palette = nullptr;
  uint32_t m_PaletteSize = 0;
  Mask m_Channels[4];
};

void Put(std::vector<unsigned char>& bytes, uint32_t value, int size) {
  for (int i = 0; i < size; ++i) bytes.push_back(static_cast<unsigned char>(value >> 8 * i));
}

// The limit keeps the quotient near a thousand million at most, which fits a long, and turns an
// unknown size into 0.
uint32_t GetPixelsPerMetre(float millimetres) {
  return millimetres > 1e-6f ? static_cast<uint32_t>(std::lround(1000 / millimetres)) : 0;
}

// 24 bits, or 32 with masks when there is alpha.
bool WriteBMP(const QORPixelImage& image, std::vector<unsigned char>& bytes) {
  const bool hasAlpha = image.GetFormat() == LA || image.GetFormat() == RGBA;
  // The qualified call bypasses overrides of derived classes; the holder releases the copy.
  const QORPixelImageHolder colours(image.QORPixelImage::Duplicate(hasAlpha ? B8G8R8A8 : B8G8R8));
  if (!colours) return false;
  int width, height;
  colours->GetSize(width, height);
  const size_t used = size_t(width) * colours->GetBytesPerPixel(), rowSize = (used + 3) / 4 * 4;
  const uint32_t headerSize = hasAlpha ? 108 : 40, offset = 14 + headerSize;
  if (offset + rowSize * height > 0xFFFFFFFFu) return false;

  Put(bytes, 'B' | 'M' << 8, 2);
  Put(bytes, static_cast<uint32_t>(offset + rowSize * height), 4);
  Put(bytes, 0, 4);
  Put(bytes, offset, 4);
  Put(bytes, headerSize, 4);
  Put(bytes, width, 4);
  // A positive height announces the bottom row first, so rows are copied in the order of the
  // image.
  Put(bytes, height, 4);
  Put(bytes, 1, 2);
  Put(bytes, hasAlpha ? 32 : 24, 2);
  Put(bytes, hasAlpha ? 3 : 0, 4);
  Put(bytes, static_cast<uint32_t>(rowSize * height), 4);
  Put(bytes, GetPixelsPerMetre(image.GetXPixelSize()), 4);
  Put(bytes, GetPixelsPerMetre(image.GetYPixelSize()), 4);
  Put(bytes, 0, 4);
  Put(bytes, 0, 4);
  if (hasAlpha) {
    // Read as a low-byte-first number, B8G8R8A8 has blue in the lowest byte and alpha in the
    // highest.
    for (const uint32_t mask : {0xFF0000u, 0xFF00u, 0xFFu, 0xFF000000u}) Put(bytes, mask, 4);
    Put(bytes, 0x73524742, 4);  // sRGB
  }
  // The added zeros also serve as the last 48 bytes of the 108-byte header and as row padding.
  bytes.resize(offset + rowSize * height);
  for (int y = 0; y < height; ++y)
    std::memcpy(bytes.data() + offset + y * rowSize, colours->GetPixelsToRead() + y * used, used);
  return true;
}

}  // namespace

constinit const QORPixelImageCodec QORPixelImageCodec::BMP{
    "BMP", IsBMP, [](const unsigned char* bytes, size_t count) { return Reader(bytes, count).Read(); },
    WriteBMP};
