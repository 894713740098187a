/*
 * Decodes a text header and rows of four-byte pixels into an RGB_f image, and encodes floating
 * images the same way without run lengths. The reader moves one position through borrowed bytes,
 * so header and rows must be read in file order. Each row is first completed in a buffer, then
 * decoded into its place; a damaged row discards the whole image.
 */
#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>

#include "Image/QORPixelImageCodec.h"
#include "Image/QORRGBE.h"

// Radiance pictures: three mantissas and a common exponent a pixel.
namespace {

bool IsHDR(const unsigned char* bytes, size_t count) {
  return QORStartsWith(bytes, count, "#?RADIANCE", 10) || QORStartsWith(bytes, count, "#?RGBE", 6);
}

class Reader {
 public:
  Reader(const unsigned char* bytes, size_t count) : m_At(bytes), m_End(bytes + count) {}

  QORPixelImage* Read() {
    if (!ReadHeader()) return nullptr;
    // A run of 127 equal values takes 2 bytes, and there are four components.
    if (uint64_t(m_Width) * m_Height / 16 > size_t(m_End - m_At)) return nullptr;
    QORPixelImageHolder image;
    if (!image.Create(m_Width, m_Height, RGB_f)) return nullptr;
    std::vector<unsigned char> row(size_t(m_Width) * 4);
    for (int y = 0; y < m_Height; ++y) {
      if (!ReadRow(row.data())) return nullptr;
      const int to = m_IsFromTop ? m_Height - 1 - y : y;
      QORRGBE::Decode(row.data(), m_Width, image->GetFloatingPixelsToModify() + size_t(to) * m_Width * 3);
    }
    return image.HandOn();
  }

 private:
  bool ReadLine(std::string_view& line) {
    const unsigned char* const end = std::find(m_At, m_End, '\n');
    if (end == m_End) return false;
    // The view points into the input and has no terminating zero, hence the std::string copy
    // before sscanf.
    line = {reinterpret_cast<const char*>(m_At), size_t(end - m_At)};
    if (line.ends_with('\r')) line.remove_suffix(1);
    m_At = end + 1;
    return true;
  }

  bool ReadHeader() {
    std::string_view line;
    do {
      if (!ReadLine(line)) return false;
      // A header without such a line is accepted.
      if (line.starts_with("FORMAT=") && line != QORRGBE::FormatLine) return false;
    } while (!line.empty());
    if (!ReadLine(line) || line.size() > 40) return false;
    char ySign, xSign;
    // "-Y 512 +X 768" gives 512 rows of 768 pixels, the top one first. Orders that begin with X
    // fail to match.
    if (std::sscanf(std::string(line).c_str(), "%cY %d %cX %d", &ySign, &m_Height, &xSign, &m_Width) != 4)
      return false;
    m_IsFromTop = ySign == '-';
    return (ySign == '-' || ySign == '+') && xSign == '+' && m_Width > 0 && m_Height > 0 &&
           m_Width <= 65535 && m_Height <= 65535;
  }

  bool ReadRow(unsigned char* row) {
    // A packed row starts with 2, 2 and its width, high byte first: 768 is 2, 2, 3, 0. This is
    // decided anew for each row.
    const bool isPacked = m_Width >= 8 && m_Width < 32768 && m_End - m_At >= 4 && m_At[0] == 2 &&
                          m_At[1] == 2 && (m_At[2] << 8 | m_At[3]) == m_Width;
    if (!isPacked) return ReadPlainRow(row);
    m_At += 4;
    // One component after the other.
    for (int component = 0; component < 4; ++component) {
      for (int x = 0; x < m_Width;) {
        if (m_End - m_At < 2) return false;
        int count = *m_At++;
        const bool isRun = count > 128;
        if (isRun) count -= 128;
        // 131 repeats the next byte 3 times, while 3 announces 3 literal bytes. A count of 0 is
        // refused, and neither kind may cross the end of the row.
        if (count == 0 || count > m_Width - x || (!isRun && count > m_End - m_At)) return false;
        for (; count > 0; --count, ++x) row[4 * x + component] = isRun ? *m_At : *m_At++;
        if (isRun) ++m_At;
      }
    }
    return true;
  }

  // Pixel by pixel; three mantissas of 1 repeat the pixel before, as often as the fourth byte says. Such
  // marks in a row are its further digits.
  bool ReadPlainRow(unsigned char* row) {
    int shift = 0;
    for (int x = 0; x < m_Width;) {
      if (m_End - m_At < 4) return false;
      // At the start of a row there is no pixel to repeat, so the same bytes count as a colour.
      if (x > 0 && m_At[0] == 1 && m_At[1] == 1 && m_At[2] == 1) {
        // Marks with 44 and then 1 repeat 44 + 256 = 300 times. From the fourth mark on, the full
        // width stands in as a count that can't fit, so the row is refused.
        const int64_t count = shift < 24 ? int64_t{m_At[3]} << shift : m_Width;
        if (count > m_Width - x) return false;
        for (int64_t i = 0; i < count; ++i, ++x) std::copy_n(row + 4 * (x - 1), 4, row + 4 * x);
        shift += 8;
      } else {
        std::copy_n(m_At, 4, row + 4 * x++);
        shift = 0;
      }
      m_At += 4;
    }
    return true;
  }

  const unsigned char *m_At, *m_End;
  int m_Width = 0, m_Height = 0;
  bool m_IsFromTop = true;
};

bool WriteHDR(const QORPixelImage& image, std::vector<unsigned char>& bytes) {
  const float* const pixels = image.GetFloatingPixelsToRead();
  if (!pixels) return false;
  int width, height;
  image.GetSize(width, height);
  const std::string header = QORRGBE::MakeHeader(width, height);
  bytes.resize(header.size() + size_t(width) * height * 4);
  unsigned char* out = std::copy(header.begin(), header.end(), bytes.data());
  // The quotient is the number of channels: 12 / 4 = 3 for RGB_f.
  QORRGBE::EncodePicture(pixels, width, height, image.GetBytesPerPixel() / int{sizeof *pixels}, out);
  return true;
}

}  // namespace

constinit const QORPixelImageCodec QORPixelImageCodec::HDR{
    "HDR", IsHDR, [](const unsigned char* bytes, size_t count) { return Reader(bytes, count).Read(); },
    WriteHDR};
