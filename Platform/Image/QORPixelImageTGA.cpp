/*
 * Decodes TGA pictures, plain or packed, with palette, grey or colour pixels. Read has ReadHeader
 * settle the layout and move m_At to the first pixel, then lets Next walk through the file while
 * Decode turns each pixel into the image's format. Next keeps the state of the current packet
 * between calls, so pixels must be fetched strictly in file order.
 */
#include <algorithm>

#include "Image/QORPixelImageCodec.h"

namespace {

// Pictures of this kind have no mark at their start; their extension tells them.
bool IsTGA(const unsigned char*, size_t) {
  return false;
}

class Reader {
 public:
  Reader(const unsigned char* bytes, size_t count) : m_At(bytes), m_End(bytes + count) {}

  QORPixelImage* Read() {
    if (!ReadHeader()) return nullptr;
    // A run of 128 equal pixels takes a byte and a pixel.
    const uint64_t pixels = uint64_t(m_Width) * m_Height;
    // Packed 640 x 480 pixels of 3 bytes need at least 921600 / 128 = 7200 bytes.
    if (pixels * m_Size / (m_IsPacked ? 128 : 1) > size_t(m_End - m_At)) return nullptr;
    QORPixelImageHolder image;
    if (!image.Create(m_Width, m_Height, m_Format)) return nullptr;
    const int size = image->GetBytesPerPixel();
    // Packets may run on from one row to the next, since nothing is reset here. The flips change
    // only where a pixel lands.
    for (int y = 0; y < m_Height; ++y) {
      unsigned char* const row =
          image->GetPixelsToModify() + size_t(m_IsFromTop ? m_Height - 1 - y : y) * m_Width * size;
      for (int x = 0; x < m_Width; ++x) {
        const unsigned char* const pixel = Next();
        if (!pixel) return nullptr;
        Decode(pixel, row + size_t(m_IsFromRight ? m_Width - 1 - x : x) * size);
      }
    }
    return image.HandOn();
  }

 private:
  // Low byte first: 128 and 2 give 640.
  static int GetWord(const unsigned char* bytes) { return bytes[0] | bytes[1] << 8; }

  bool ReadHeader() {
    if (m_End - m_At < 18) return false;
    const unsigned char* const header = m_At;
    // The low bits give the kind and bit 8 the packing, so 10 is kind 2, packed.
    const int type = header[2] & 7, depth = header[16];
    m_IsPacked = header[2] & 8;
    m_Width = GetWord(header + 12), m_Height = GetWord(header + 14);
    m_IsFromRight = header[17] & 16, m_IsFromTop = header[17] & 32;
    // Rounded up to whole bytes: a depth of 15 takes 2.
    m_Size = (depth + 7) / 8;
    if (header[2] > 11 || m_Width == 0 || m_Height == 0) return false;
    const int paletteEntry = (header[7] + 7) / 8;
    const size_t paletteSize = header[1] ? size_t(GetWord(header + 5)) * paletteEntry : 0;
    // Tested before m_At moves, so that it cannot pass m_End.
    if (size_t(m_End - m_At) < 18 + header[0] + paletteSize) return false;
    m_At += 18 + header[0];

    int colourSize = m_Size;
    if (type == 1) {
      if (depth != 8 || !header[1]) return false;
      m_Palette = m_At, m_PaletteFirst = GetWord(header + 3), m_PaletteCount = GetWord(header + 5);
      // Pixels are then indexes of one byte, and the colour size is that of a palette entry.
      colourSize = m_ColourSize = paletteEntry;
    }
    // A palette is skipped even if the pixels make no use of it.
    m_At += paletteSize;
    if (type == 3 && depth == 8) {
      m_Format = L;
      return true;
    }
    m_ColourSize = colourSize;
    m_Format = colourSize == 4 ? RGBA : RGB;
    return (type == 1 || type == 2) && colourSize >= 2 && colourSize <= 4;
  }

  // The next pixel of the file, null behind its end.
  const unsigned char* Next() {
    // Starts a packet: 131 has the high bit set and means a run of 131 - 128 + 1 = 4 pixels.
    if (m_Left == 0 && m_IsPacked) {
      if (m_At == m_End) return nullptr;
      m_IsRun = *m_At & 128;
      m_Left = (*m_At++ & 127) + 1;
    }
    if (m_End - m_At < m_Size) return nullptr;
    const unsigned char* const pixel = m_At;
    // A run stores its pixel once, so m_At stays on it until the last repeat and then moves to the
    // next packet.
    if (!m_IsPacked || !m_IsRun || m_Left == 1) m_At += m_Size;
    if (m_IsPacked) --m_Left;
    return pixel;
  }

  void Decode(const unsigned char* pixel, unsigned char* out) const {
    if (m_Format == L) {
      *out = *pixel;
      return;
    }
    if (m_Palette) {
      // The palette may start at a later index: with first 16, a value of 20 is entry 4.
      const int index = *pixel - m_PaletteFirst;
      if (index < 0 || index >= m_PaletteCount) return;  // black
      pixel = m_Palette + index * m_ColourSize;
    }
    if (m_ColourSize == 2) {
      const int code = GetWord(pixel);
      // Five bits a channel, red highest, widened so that 31 becomes 255 and 16 becomes 131. The
      // top bit is ignored.
      for (int k = 0; k < 3; ++k) out[k] = static_cast<unsigned char>((code >> 5 * (2 - k) & 31) * 255 / 31);
      return;
    }
    // The file stores blue first.
    out[0] = pixel[2], out[1] = pixel[1], out[2] = pixel[0];
    if (m_ColourSize == 4) out[3] = pixel[3];
  }

  const unsigned char *m_At, *m_End;
  int m_Width = 0, m_Height = 0;
  int m_Size = 0;        // of a pixel in the file
  int m_ColourSize = 0;  // of a pixel or an entry of the palette
  QORPixelImageFormat m_Format = BADFORMAT;
  bool m_IsPacked = false, m_IsFromRight = false, m_IsFromTop = false;
  const unsigned char* m_Palette = nullptr;
  int m_PaletteFirst = 0, m_PaletteCount = 0;
  int m_Left = 0;  // pixels of the current packet
  bool m_IsRun = false;
};

}  // namespace

constinit const QORPixelImageCodec QORPixelImageCodec::TGA{
    "TGA", IsTGA, [](const unsigned char* bytes, size_t count) { return Reader(bytes, count).Read(); },
    nullptr};
