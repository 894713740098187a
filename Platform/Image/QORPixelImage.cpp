/*
 * Holds a picture as one block of pixels, or as packed rows when it is BILEVEL, and converts,
 * copies, scales, cuts and streams it. Take checks and builds new contents; Hold puts them in
 * place and resets what depends on them. Copies of plain byte formats can share one block until
 * GetOwnPixels is asked for a writable one, and m_Sharing records whether sharing is possible.
 * Writers must also drop the cached hash. Streaming is left to an extension found through
 * QueryInterface.
 */
#include "Image/QORPixelImage.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <mutex>
#include <new>
#include <string_view>

#include "Engine/VKLReadTexels.h"
#include "Engine/VKLTexture.h"
#include "Image/QORIPixelImageStreaming.h"
#include "System/QORMemoryGuard.h"

QORImplementClass(QORPixelImage, QOREventSubscriber);

namespace {

// Indexed by the format's value. A 0 makes InsertPixelImage, CreateSubImage and CreateZoomedImage
// refuse the format, since they address pixels by a fixed size.
constexpr int FormatCount = 22;
constexpr int BytesPerPixel[FormatCount] = {1,  2, 3, 4, 0, 0, 0, 0, 0, 0, 12,
                                            16, 3, 4, 4, 2, 2, 6, 6, 8, 8, 0};

bool IsCompressed(QORPixelImageFormat format) {
  // Relies on the compressed formats being neighbours in the enumeration; the tests against
  // RGBA_S3TC_DXT3 elsewhere rely on their order too.
  return format >= RGB_S3TC_DXT1 && format <= RGBA_S3TC_DXT5;
}
bool IsFloating(QORPixelImageFormat format) {
  return format == RGB_f || format == RGBA_f || format == R_f;
}
int GetBytesPerPixelOf(QORPixelImageFormat format) {
  return format >= 0 && format < FormatCount ? BytesPerPixel[format] : 0;
}

unsigned char* NewBlock(size_t size) {
  return static_cast<unsigned char*>(QORMemoryGuard::Allocate(size));
}

// Where the channels of a byte format lie in a pixel; alpha -1 for none. Grey has its three colours in one
// byte.
struct Layout {
  int red, green, blue, alpha, size;
  bool IsGrey() const { return red == blue; }
};

// Null for every format but the six plain byte formats. GetSharedPixels asks this too, so a format
// added here also becomes shareable.
const Layout* GetLayout(QORPixelImageFormat format) {
  static constexpr Layout l{0, 0, 0, -1, 1}, la{0, 0, 0, 1, 2}, rgb{0, 1, 2, -1, 3}, rgba{0, 1, 2, 3, 4},
      bgr{2, 1, 0, -1, 3}, bgra{2, 1, 0, 3, 4};
  switch (format) {
    case L:
      return &l;
    case LA:
      return &la;
    case RGB:
      return &rgb;
    case RGBA:
      return &rgba;
    case B8G8R8:
      return &bgr;
    case B8G8R8A8:
      return &bgra;
    default:
      return nullptr;
  }
}

void ConvertBytes(const Layout& from, const unsigned char* in, const Layout& to, unsigned char* out,
                  size_t count) {
  for (; count > 0; --count, in += from.size, out += to.size) {
    const unsigned char r = in[from.red], g = in[from.green], b = in[from.blue];
    const unsigned char a = from.alpha < 0 ? 255 : in[from.alpha];
    if (to.IsGrey()) {
      // The weights add up to 256, so a grey input keeps its value: 100 gives 25600 / 256 = 100.
      // Pure red, 255, gives 19635 / 256, cut to 76.
      out[0] = static_cast<unsigned char>((77 * r + 150 * g + 29 * b) / 256);
    } else {
      out[to.red] = r, out[to.green] = g, out[to.blue] = b;
    }
    if (to.alpha >= 0) out[to.alpha] = a;
  }
}

unsigned char ToByte(float value) {
  if (!(value > 0)) return 0;  // also for NaN
  // Values from 1 up are caught first, because converting a float that a byte can't hold is
  // undefined. The rest is rounded: 0.5 gives 127.5 + 0.5 = 128.
  return value >= 1 ? 255 : static_cast<unsigned char>(value * 255 + 0.5f);
}

int GetFloatChannels(QORPixelImageFormat format) {
  return format == R_f ? 1 : format == RGB_f ? 3 : 4;
}

void ConvertFloatsToBytes(int channels, const float* in, const Layout& to, unsigned char* out, size_t count) {
  for (; count > 0; --count, in += channels, out += to.size) {
    const float r = in[0], g = channels > 1 ? in[1] : r, b = channels > 1 ? in[2] : r;
    if (to.IsGrey()) {
      out[0] = ToByte((77 * r + 150 * g + 29 * b) / 256);
    } else {
      out[to.red] = ToByte(r), out[to.green] = ToByte(g), out[to.blue] = ToByte(b);
    }
    if (to.alpha >= 0) out[to.alpha] = channels == 4 ? ToByte(in[3]) : 255;
  }
}

void ConvertBytesToFloats(const Layout& from, const unsigned char* in, int channels, float* out,
                          size_t count) {
  for (; count > 0; --count, in += from.size, out += channels) {
    const float r = in[from.red] / 255.f, g = in[from.green] / 255.f, b = in[from.blue] / 255.f;
    if (channels == 1) {
      out[0] = from.IsGrey() ? r : (77 * r + 150 * g + 29 * b) / 256;
      continue;
    }
    out[0] = r, out[1] = g, out[2] = b;
    if (channels == 4) out[3] = from.alpha < 0 ? 1 : in[from.alpha] / 255.f;
  }
}

// Block compression. A colour block holds two colours of 5, 6 and 5 bits and 2 bits for each of its 16
// pixels.
struct ColourBlock {
  unsigned char colours[4][4];
  // Points into the caller's block, whose bytes must outlive this object.
  const unsigned char* rows;

  ColourBlock(const unsigned char* block, bool mayBeTransparent, bool alwaysFourColours) : rows(block + 4) {
    const int code[2] = {block[0] | block[1] << 8, block[2] | block[3] << 8};
    for (int i = 0; i < 2; ++i) {
      const int r = code[i] >> 11, g = code[i] >> 5 & 63, b = code[i] & 31;
      // The top bits are repeated below so that the full range is reached: 31 becomes 248 | 7 =
      // 255, and 0 stays 0.
      colours[i][0] = static_cast<unsigned char>(r << 3 | r >> 2);
      colours[i][1] = static_cast<unsigned char>(g << 2 | g >> 4);
      colours[i][2] = static_cast<unsigned char>(b << 3 | b >> 2);
    }
    // The order of the two codes chooses the mode. With four colours, 255 and 0 give 170 and 85
    // between them. With three, the third is the mean, 127, and the fourth is black, transparent
    // only in RGBA_S3TC_DXT1. Blocks with their own alpha use four colours in either order.
    const bool four = alwaysFourColours || code[0] > code[1];
    for (int k = 0; k < 3; ++k) {
      const int a = colours[0][k], b = colours[1][k];
      colours[2][k] = static_cast<unsigned char>(four ? (2 * a + b) / 3 : (a + b) / 2);
      colours[3][k] = static_cast<unsigned char>(four ? (a + 2 * b) / 3 : 0);
    }
    for (auto& colour : colours) colour[3] = 255;
    if (!four && mayBeTransparent) colours[3][3] = 0;
  }
  const unsigned char* At(int x, int y) const { return colours[rows[y] >> 2 * x & 3]; }
};

// The 16 alpha values of an 8-byte block: 4 bits each, or 3 bits that choose between two values.
void DecodeAlpha(const unsigned char* block, bool interpolated, unsigned char (&alpha)[16]) {
  uint64_t bits = 0;
  for (int i = 7; i >= 0; --i) bits = bits << 8 | block[i];
  if (!interpolated) {
    for (int i = 0; i < 16; ++i) alpha[i] = static_cast<unsigned char>((bits >> 4 * i & 15) * 17);
    return;
  }
  const int a = block[0], b = block[1];
  int values[8] = {a, b, 0, 0, 0, 0, 0, 255};
  // A larger first value gives six steps in between: 255 and 0 make values[2] = 1530 / 7 = 218.
  // Otherwise there are four steps, and the last two entries stay 0 and 255 for fully clear and
  // fully opaque.
  if (a > b) {
    for (int i = 1; i < 7; ++i) values[i + 1] = ((7 - i) * a + i * b) / 7;
  } else {
    for (int i = 1; i < 5; ++i) values[i + 1] = ((5 - i) * a + i * b) / 5;
  }
  for (int i = 0; i < 16; ++i) alpha[i] = static_cast<unsigned char>(values[bits >> (16 + 3 * i) & 7]);
}

// Goes through the blocks in stored order and writes their pixels straight to their places. The
// target must have its colours in the order red, green, blue, which Convert ensures by allowing
// only RGB and RGBA.
void Decompress(const unsigned char* blocks, QORPixelImageFormat format, bool fromTop, int width, int height,
                const Layout& to, unsigned char* pixels) {
  const bool hasAlphaBlock = format >= RGBA_S3TC_DXT3;
  for (int by = 0; by < height; by += 4) {
    for (int bx = 0; bx < width; bx += 4) {
      unsigned char alpha[16];
      if (hasAlphaBlock) {
        DecodeAlpha(blocks, format == RGBA_S3TC_DXT5, alpha);
        blocks += 8;
      }
      const ColourBlock colours(blocks, format == RGBA_S3TC_DXT1, hasAlphaBlock);
      blocks += 8;
      // Edge blocks are stored whole even if the picture's sides aren't multiples of 4, and their
      // surplus pixels are dropped. A width of 5 takes two blocks and uses one column of the
      // second.
      for (int y = 0; y < 4 && by + y < height; ++y) {
        // Rows count from the other end when the line progression was inverted: with a height of
        // 8, row 0 goes to row 7.
        const int row = fromTop ? height - 1 - by - y : by + y;
        unsigned char* out = pixels + (size_t(row) * width + bx) * to.size;
        for (int x = 0; x < 4 && bx + x < width; ++x, out += to.size) {
          const unsigned char* colour = colours.At(x, y);
          std::copy_n(colour, 3, out);
          if (to.alpha >= 0) out[3] = hasAlphaBlock ? alpha[4 * y + x] : colour[3];
        }
      }
    }
  }
}

// PackBits: a count n of 0 to 127 stands before n + 1 bytes as they are, -1 to -127 before a byte that is
// repeated 1 - n times.
std::vector<unsigned char> Pack(const unsigned char* bytes, int count) {
  // Example: 5 5 5 7 becomes 254 5 0 7, where 254 is -2 as a byte.
  std::vector<unsigned char> packed;
  for (int i = 0; i < count;) {
    int run = 1;
    while (run < 128 && i + run < count && bytes[i + run] == bytes[i]) ++run;
    if (run > 1) {
      packed.push_back(static_cast<unsigned char>(1 - run));
      packed.push_back(bytes[i]);
      i += run;
      continue;
    }
    int plain = 1;
    // Plain bytes end before the next pair of equals, which starts a run: 1 2 3 3 gives 1 1 2,
    // then 255 3.
    while (plain < 128 && i + plain < count &&
           (i + plain + 1 == count || bytes[i + plain] != bytes[i + plain + 1]))
      ++plain;
    packed.push_back(static_cast<unsigned char>(plain - 1));
    packed.insert(packed.end(), bytes + i, bytes + i + plain);
    i += plain;
  }
  return packed;
}

// Bytes that a damaged row lacks become 0.
void Unpack(const std::vector<unsigned char>& packed, unsigned char* bytes, int count) {
  unsigned char* const end = bytes + count;
  for (size_t i = 0; i + 1 < packed.size() && bytes < end;) {
    const int n = static_cast<signed char>(packed[i++]);
    if (n < 0) {
      // Lengths are cut to the room left in the row, and plain ones also to the bytes left in
      // packed, so a wrong count neither writes past the row nor reads past the data.
      const ptrdiff_t run = std::min<ptrdiff_t>(1 - n, end - bytes);
      bytes = std::fill_n(bytes, run, packed[i++]);
    } else {
      const ptrdiff_t plain = std::min({ptrdiff_t{n} + 1, end - bytes, ptrdiff_t(packed.size() - i)});
      bytes = std::copy_n(packed.data() + i, plain, bytes);
      i += plain;
    }
  }
  std::fill(bytes, end, static_cast<unsigned char>(0));
}

// Colours count as much as their alpha, if there is one, so that what is clear doesn't show in what isn't.
template <class T>
void Interpolate(const T* in, int width, int height, int channels, int alpha, T* out, int newWidth,
                 int newHeight) {
  // Centres of pixels lie on centres; outside the outermost ones the picture goes on as they are.
  const auto place = [](int i, int size, int newSize, int& low, int& high) {
    // Example for 2 pixels scaled to 4: the centres fall at -0.25, 0.25, 0.75 and 1.25, and the
    // outer two are clamped to 0 and 1.
    const float at = std::clamp((i + 0.5f) * size / newSize - 0.5f, 0.f, size - 1.f);
    low = static_cast<int>(at), high = std::min(low + 1, size - 1);
    return at - low;
  };
  for (int y = 0; y < newHeight; ++y) {
    int y0, y1;
    const float fy = place(y, height, newHeight, y0, y1);
    const T *row0 = in + size_t(y0) * width * channels, *row1 = in + size_t(y1) * width * channels;
    for (int x = 0; x < newWidth; ++x) {
      int x0, x1;
      const float fx = place(x, width, newWidth, x0, x1);
      const auto mean = [&](int k, auto&& weigh) {
        const auto get = [&](const T* row, int column) {
          return row[column * channels + k] * weigh(row + column * channels);
        };
        const float a = get(row0, x0) * (1 - fx) + get(row0, x1) * fx;
        const float b = get(row1, x0) * (1 - fx) + get(row1, x1) * fx;
        return a * (1 - fy) + b * fy;
      };
      constexpr auto plain = [](const T*) { return 1.f; };
      // Where the mean alpha is 0 there is nothing to divide by, so the colours fall back to plain
      // means. Midway between an opaque 200 and a clear 0, the colour is 200 * 127.5 / 127.5 =
      // 200, not 100.
      const float cover = alpha < 0 ? 0 : mean(alpha, plain);
      for (int k = 0; k < channels; ++k) {
        const float value = cover > 0 && k != alpha
                                ? mean(k, [alpha](const T* pixel) { return float(pixel[alpha]); }) / cover
                                : mean(k, plain);
        if constexpr (std::is_same_v<T, float>) {
          *out++ = value;
        } else {
          *out++ = static_cast<T>(value + 0.5f);
        }
      }
    }
  }
}

}  // namespace

// Returns 0 for a size that can't be held. The product is formed in 64 bits, because 65535 * 65535
// alone nearly fills 32, and is then limited to what 32 bits hold. Compressed sides are rounded up
// to whole blocks: 5 by 5 pixels take 2 * 2 blocks, 32 bytes in RGB_S3TC_DXT1 and 64 in
// RGBA_S3TC_DXT5.
size_t QORPixelImage::GetByteCount(int width, int height, QORPixelImageFormat format) {
  if (width < 1 || height < 1 || width > 65535 || height > 65535) return 0;
  uint64_t count = uint64_t(width) * height * GetBytesPerPixelOf(format);
  if (IsCompressed(format))
    count = uint64_t((width + 3) / 4) * ((height + 3) / 4) * (format >= RGBA_S3TC_DXT3 ? 16 : 8);
  return count <= 0xFFFFFFFFu ? count : 0;
}

QORPixelImage::QORPixelImage() = default;

QORPixelImage::QORPixelImage(int width, int height, QORPixelImageFormat format) {
  Allocate(width, height, format);
}

QORPixelImage::QORPixelImage(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
                             QORDeallocatePixels mode) {
  Take(width, height, format, pixels, mode);
}

QORPixelImage::QORPixelImage(int width, int height, QORPixelImageFormat format, float* pixels,
                             QORDeallocatePixels mode) {
  if (IsFloating(format)) Take(width, height, format, pixels, mode);
}

QORPixelImage::QORPixelImage(const QORPixelImage& other) : QOREventSubscriber(other) {
  *this = other;
}

QORPixelImage& QORPixelImage::operator=(const QORPixelImage& other) {
  if (this == &other) return *this;
  // A copy can be changed even if its source is read-only; Duplicate with a format depends on
  // this, since ChangeFormat refuses read-only images.
  m_ReadOnly = false;
  // Take leaves m_Pixels null for BILEVEL, and given null it would make a picture of zeros, so the
  // packed rows are copied directly.
  if (other.m_Format == BILEVEL) {
    Invalidate();
    m_Format = BILEVEL, m_Width = other.m_Width, m_Height = other.m_Height;
    m_Rows = other.m_Rows;
  } else if (auto pixels = other.GetSharedPixels()) {
    SetSharedPixels(other.m_Width, other.m_Height, other.m_Format, std::move(pixels));
    m_Hash.store(other.m_Hash, std::memory_order_relaxed);
  } else if (Take(other.m_Width, other.m_Height, other.m_Format, other.m_Pixels.get(), QORPixelsKeep) != 0) {
    Invalidate();
    return *this;
  }
  m_XPixelSize = other.m_XPixelSize, m_YPixelSize = other.m_YPixelSize;
  m_ImageCode = other.m_ImageCode;
  m_LineProgression = other.m_LineProgression;
  return *this;
}

QORPixelImage::~QORPixelImage() = default;

void QORPixelImage::Invalidate() {
  Hold(0, 0, BADFORMAT, nullptr);
  m_XPixelSize = m_YPixelSize = 0;
}

int QORPixelImage::Allocate(int width, int height, QORPixelImageFormat format) {
  const int result = Take(width, height, format, nullptr, QORPixelsKeep);
  if (result != 0) Invalidate();
  return result;
}

// The image stays as it is when this fails.
int QORPixelImage::Take(int width, int height, QORPixelImageFormat format, void* pixels,
                        QORDeallocatePixels mode) {
  // What can fail comes before Hold. When 1 is returned, the pixels remain the caller's, whatever
  // the mode.
  const size_t size = GetByteCount(width, height, format);
  const bool isEmpty = width == 0 && height == 0 && format >= 0 && format < Specific;
  std::vector<std::vector<unsigned char>> rows;
  Block block;
  if (format == BILEVEL && width > 0 && height > 0 && width <= 65535 && height <= 65535) {
    const int rowSize = (width + 7) / 8;
    const std::vector<unsigned char> zeros(pixels ? 0 : rowSize);
    rows.reserve(height);
    for (int y = 0; y < height; ++y)
      rows.push_back(
          Pack(pixels ? static_cast<unsigned char*>(pixels) + size_t(y) * rowSize : zeros.data(), rowSize));
    if (mode != QORPixelsKeep) ::operator delete(pixels);
  } else if (size > 0) {
    if (pixels && mode != QORPixelsKeep) {
      block.reset(static_cast<unsigned char*>(pixels));
    } else {
      block.reset(NewBlock(size));
      if (!block) return 1;
      if (pixels) {
        std::memcpy(block.get(), pixels, size);
      } else {
        std::memset(block.get(), 0, size);
      }
    }
  } else if (!isEmpty) {
    return 1;
  }

  Hold(width, height, format, std::move(block));
  // Has to follow Hold, which clears m_Rows.
  m_Rows = std::move(rows);
  // Pixels handed over by the caller are never shared: copies of this image get a block of their
  // own.
  if (pixels && mode != QORPixelsKeep) m_Sharing = Sharing::Never;
  return 0;
}

// Replaces the contents without checking them, so size, format and block must agree. m_Buffer is
// set after m_Pixels because it points into the new block. Callers that want to keep the image
// code or line progression must set them again afterwards.
void QORPixelImage::Hold(int width, int height, QORPixelImageFormat format, Pixels pixels) {
  m_Format = format;
  m_Width = width, m_Height = height;
  m_ImageCode = format == BADFORMAT ? 2 : 0;
  m_LineProgression = false;
  m_Rows.clear();
  m_Pixels = std::move(pixels);
  m_Sharing = Sharing::None;
  m_Buffer.m_Bytes = m_Pixels.get();
  m_Buffer.m_Size = GetByteCount(width, height, format);
  ForgetHash();
}

void QORPixelImage::SetSharedPixels(int width, int height, QORPixelImageFormat format, Pixels pixels) {
  Hold(width, height, format, std::move(pixels));
  m_Sharing = Sharing::Possible;
}

QORPixelImage::Pixels QORPixelImage::GetSharedPixels() const {
  // Float and compressed formats must stay out: GetFloatingPixelsToModify and
  // InvertLineProgression write to the block without ending any sharing.
  if (!GetLayout(m_Format)) return nullptr;
  Sharing known = Sharing::None;
  // Moves None to Possible. If another value stands there, the exchange fails and loads it into
  // known, so that Never can be told from Possible.
  m_Sharing.compare_exchange_strong(known, Sharing::Possible);
  return known == Sharing::Never ? nullptr : m_Pixels;
}

// To be called before writing; null when a needed copy can't be allocated. Success leaves the
// image at Never until its contents are replaced, because the caller may go on writing through the
// pointer, and a copy made meanwhile must not share that block.
unsigned char* QORPixelImage::GetOwnPixels() {
  ForgetHash();
  const bool isOwn = m_Sharing.load(std::memory_order_acquire) == Sharing::Never || EndSharing();
  return isOwn ? m_Pixels.get() : nullptr;
}

bool QORPixelImage::EndSharing() {
  // Several threads may write to parts of one picture.
  static constinit std::mutex mutex;
  const std::lock_guard lock(mutex);
  // Checked again under the lock: another thread may have finished meanwhile, and a second copy
  // would replace the block whose pointer it has already returned.
  if (m_Sharing == Sharing::Possible && !VKL::vReadTexels::TakeOver(m_Pixels)) {
    Block copy(NewBlock(m_Buffer.m_Size));
    if (!copy) return false;
    std::memcpy(copy.get(), m_Pixels.get(), m_Buffer.m_Size);
    m_Pixels = std::move(copy);
    m_Buffer.m_Bytes = m_Pixels.get();
  }
  // Set last: a thread that reads Never in GetOwnPixels does so without the lock and must find the
  // new m_Pixels.
  m_Sharing = Sharing::Never;
  return true;
}

void QORPixelImage::GetSize(int& width, int& height) const {
  width = m_Width, height = m_Height;
}
QORPixelImageFormat QORPixelImage::GetFormat() const {
  return m_Format;
}
int QORPixelImage::GetbytesPerPixel() const {
  return GetBytesPerPixelOf(m_Format);
}
int QORPixelImage::GetBitsPerPixel() const {
  return m_Format == BILEVEL ? 1 : 8 * GetBytesPerPixelOf(m_Format);
}

const unsigned char* QORPixelImage::GetPixelsToRead() const {
  return IsFloating(m_Format) ? nullptr : m_Pixels.get();
}
unsigned char* QORPixelImage::GetPixelsToModify() {
  return IsFloating(m_Format) ? nullptr : GetOwnPixels();
}
const float* QORPixelImage::GetFloatingPixelsToRead() const {
  return IsFloating(m_Format) ? reinterpret_cast<const float*>(m_Pixels.get()) : nullptr;
}
float* QORPixelImage::GetFloatingPixelsToModify() {
  ForgetHash();
  return IsFloating(m_Format) ? reinterpret_cast<float*>(m_Pixels.get()) : nullptr;
}
const QORMMPIBuffer* QORPixelImage::GetPixelsBufferToRead() const {
  return m_Pixels ? &m_Buffer : nullptr;
}

int QORPixelImage::Modify(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
                          QORDeallocatePixels mode) {
  return m_ReadOnly ? 1 : Take(width, height, format, pixels, mode);
}

int QORPixelImage::ChangeFormat(QORPixelImageFormat format) {
  if (m_ReadOnly) return 1;
  return format == m_Format ? 0 : Convert(format);
}

int QORPixelImage::Convert(QORPixelImageFormat format) {
  const size_t count = size_t(m_Width) * m_Height, size = GetByteCount(m_Width, m_Height, format);
  const Layout *from = GetLayout(m_Format), *to = GetLayout(format);
  // Compressed pixels go only to RGB from RGB_S3TC_DXT1 and to RGBA from the others. Floats are
  // converted only to and from L, RGB and RGBA, so there is no way from one float format to
  // another.
  const bool isPlain = from && to, isFromBits = m_Format == BILEVEL && to;
  const bool isDecompression = IsCompressed(m_Format) && format == (m_Format == RGB_S3TC_DXT1 ? RGB : RGBA);
  const bool isFromFloats = IsFloating(m_Format) && (format == L || format == RGB || format == RGBA);
  const bool isToFloats = IsFloating(format) && (m_Format == L || m_Format == RGB || m_Format == RGBA);
  if (size == 0 || !(isPlain || isFromBits || isDecompression || isFromFloats || isToFloats)) return 1;
  Block block(NewBlock(size));
  if (!block) return 1;

  if (isPlain) {
    ConvertBytes(*from, m_Pixels.get(), *to, block.get(), count);
  } else if (isFromBits) {
    std::vector<unsigned char> bits((m_Width + 7) / 8), greys(m_Width);
    for (int y = 0; y < m_Height; ++y) {
      Unpack(m_Rows[y], bits.data(), static_cast<int>(bits.size()));
      // The highest bit is the leftmost pixel: x = 10 tests 128 >> 2 = 32 in byte 1. A set bit
      // becomes 255.
      for (int x = 0; x < m_Width; ++x) greys[x] = bits[x / 8] & 128 >> x % 8 ? 255 : 0;
      ConvertBytes(*GetLayout(L), greys.data(), *to, block.get() + size_t(y) * m_Width * to->size, m_Width);
    }
  } else if (isDecompression) {
    Decompress(m_Pixels.get(), m_Format, m_LineProgression, m_Width, m_Height, *to, block.get());
  } else if (isFromFloats) {
    ConvertFloatsToBytes(GetFloatChannels(m_Format), GetFloatingPixelsToRead(), *to, block.get(), count);
  } else {
    ConvertBytesToFloats(*from, m_Pixels.get(), GetFloatChannels(format),
                         reinterpret_cast<float*>(block.get()), count);
  }
  // Hold sets the code back to 0, but a conversion keeps it.
  const int code = m_ImageCode;
  Hold(m_Width, m_Height, format, std::move(block));
  m_ImageCode = code;
  return 0;
}

QORPixelImage* QORPixelImage::Duplicate() const {
  QORPixelImage* const copy = new QORPixelImage(*this);
  if (copy && copy->IsValid() == IsValid()) return copy;
  if (copy) copy->Release();
  return nullptr;
}

QORPixelImage* QORPixelImage::Duplicate(QORPixelImageFormat format) const {
  QORPixelImage* const copy = QORPixelImage::Duplicate();
  if (!copy || copy->QORPixelImage::ChangeFormat(format) == 0) return copy;
  copy->Release();
  return nullptr;
}

int QORPixelImage::InsertPixelImage(int x, int y, const QORPixelImage* image, int) {
  const int size = GetBytesPerPixelOf(m_Format);
  if (m_ReadOnly || !image || size == 0) return 1;
  // Another format, or this image itself, goes through a converted copy. That copy meets neither
  // condition, so the call is repeated only once. It may share this image's block until
  // GetOwnPixels below separates them, which keeps the rows given to memcpy from overlapping.
  if (image == this || image->m_Format != m_Format) {
    QORPixelImage* const copy = image->QORPixelImage::Duplicate(m_Format);
    if (!copy) return 1;
    const int result = InsertPixelImage(x, y, copy);
    copy->Release();
    return result;
  }
  // Clips in 64 bits, as x plus a width may overflow an int. With x = -3, 10 columns to insert and
  // 5 here, x0 and x1 are 0 and 5, and reading starts at source column 3.
  const int64_t x0 = std::max(x, 0), x1 = std::min<int64_t>(int64_t{x} + image->m_Width, m_Width);
  const int64_t y0 = std::max(y, 0), y1 = std::min<int64_t>(int64_t{y} + image->m_Height, m_Height);
  if (x0 >= x1) return 0;
  unsigned char* const pixels = GetOwnPixels();
  if (!pixels) return 1;
  for (int64_t row = y0; row < y1; ++row)
    std::memcpy(pixels + (row * m_Width + x0) * size,
                image->m_Pixels.get() + ((row - y) * image->m_Width + x0 - x) * size, (x1 - x0) * size);
  return 0;
}

QORPixelImage* QORPixelImage::CreateSubImage(int x0, int y0, int x1, int y1) const {
  // The end coordinates are exclusive and all four are cut to the picture: 2, 1, 5, 3 gives 3 by 2
  // pixels.
  x0 = std::max(x0, 0), y0 = std::max(y0, 0), x1 = std::min(x1, m_Width), y1 = std::min(y1, m_Height);
  const int size = GetBytesPerPixelOf(m_Format);
  if (x0 >= x1 || y0 >= y1 || size == 0) return nullptr;
  QORPixelImage* const part = new QORPixelImage(x1 - x0, y1 - y0, m_Format);
  if (!part || !part->IsValid()) {
    if (part) part->Release();
    return nullptr;
  }
  for (int y = y0; y < y1; ++y)
    std::memcpy(part->m_Pixels.get() + size_t(y - y0) * (x1 - x0) * size,
                m_Pixels.get() + (size_t(y) * m_Width + x0) * size, size_t(x1 - x0) * size);
  part->m_XPixelSize = m_XPixelSize, part->m_YPixelSize = m_YPixelSize;
  return part;
}

QORPixelImage* QORPixelImage::CreateZoomedImage(int width, int height, int mode) const {
  const int size = GetBytesPerPixelOf(m_Format);
  if (size == 0 || !m_Pixels) return nullptr;
  QORPixelImage* const zoomed = new QORPixelImage(width, height, m_Format);
  // A 0 by 0 image has no pixels and counts as failure here, so the divisions by width and height
  // below don't meet 0.
  if (!zoomed || !zoomed->m_Pixels) {
    if (zoomed) zoomed->Release();
    return nullptr;
  }
  if (mode != 0 && IsFloating(m_Format)) {
    Interpolate(GetFloatingPixelsToRead(), m_Width, m_Height, GetFloatChannels(m_Format),
                m_Format == RGBA_f ? 3 : -1, zoomed->GetFloatingPixelsToModify(), width, height);
  } else if (const Layout* const layout = mode != 0 ? GetLayout(m_Format) : nullptr) {
    Interpolate(m_Pixels.get(), m_Width, m_Height, size, layout->alpha, zoomed->m_Pixels.get(), width,
                height);
  } else {
    // Mode 0, and formats that can't be interpolated, take the source pixel under the target's
    // centre: from 4 columns to 2, (2 * x + 1) * 4 / 4 gives 1 and 3. The division must come
    // before the multiplication by m_Width and size, or the offset would fall inside a row or
    // pixel.
    unsigned char* out = zoomed->m_Pixels.get();
    for (int64_t y = 0; y < height; ++y) {
      const unsigned char* const row =
          m_Pixels.get() + (2 * y + 1) * m_Height / (2 * height) * m_Width * size;
      for (int64_t x = 0; x < width; ++x, out += size)
        std::memcpy(out, row + (2 * x + 1) * m_Width / (2 * width) * size, size);
    }
  }
  // Pixels grow as their number falls: going from 200 columns to 100 doubles the width of each.
  if (m_XPixelSize > 0) zoomed->m_XPixelSize = m_XPixelSize * m_Width / width;
  if (m_YPixelSize > 0) zoomed->m_YPixelSize = m_YPixelSize * m_Height / height;
  return zoomed;
}

unsigned char* QORPixelImage::CreateUncompressedBitmap(int, int) const {
  if (m_Format != BILEVEL || m_Rows.empty()) return nullptr;
  const int rowSize = (m_Width + 7) / 8;
  // Rows fill whole bytes, so 10 pixels take 2. The image keeps no pointer to this block; it
  // belongs to the caller.
  unsigned char* const bitmap = NewBlock(size_t(rowSize) * m_Height);
  for (int y = 0; bitmap && y < m_Height; ++y) Unpack(m_Rows[y], bitmap + size_t(y) * rowSize, rowSize);
  return bitmap;
}

int QORPixelImage::InvertLineProgression() {
  // Whole blocks change places, so a height above 3 has to be a multiple of 4: 8 is accepted, 10
  // returns 1.
  if (!IsCompressed(m_Format) || !m_Pixels || (m_Height > 3 && m_Height % 4 != 0)) return 1;
  using Format = VKL::SUPPORTED_FORMAT;
  const int blockSize = m_Format >= RGBA_S3TC_DXT3 ? 16 : 8;
  const size_t size = size_t(m_Width + 3) / 4 * ((m_Height + 3) / 4) * blockSize;
  VKL::vDDSImage::flip(m_Pixels.get(), m_Width, m_Height, 1, size,
                       m_Format == RGBA_S3TC_DXT3   ? Format::DXT3
                       : m_Format == RGBA_S3TC_DXT5 ? Format::DXT5
                                                    : Format::DXT1,
                       true);
  // Records that the stored rows are turned, so that Decompress can turn them back. A second call
  // clears the flag again.
  m_LineProgression = !m_LineProgression;
  ForgetHash();
  return 0;
}

void QORPixelImage::SetImagePixelsModification() {
  // For writers who kept a pointer from an earlier request: a hash worked out since then would
  // otherwise still be returned.
  ForgetHash();
}

uint64_t QORPixelImage::GetPixelsHash() const {
  uint64_t hash = m_Hash.load(std::memory_order_relaxed);
  // 0 stands for not worked out, and is also the answer for an image without a block, such as a
  // BILEVEL one.
  if (hash != 0 || !m_Pixels) return hash;
  hash = std::hash<std::string_view>()({reinterpret_cast<const char*>(m_Pixels.get()), m_Buffer.GetSize()});
  // A true hash of 0 is stored as 1, or it would be worked out again on every call.
  if (hash == 0) hash = 1;
  m_Hash.store(hash, std::memory_order_relaxed);
  return hash;
}

namespace {

// Calls the image's streaming extension.
template <class Call>
HRESULT WithExtension(QORPixelImage& image, Call call) {
  void* found = nullptr;
  if (FAILED(image.QueryInterface(QORIPixelImageStreaming::ClassId(), &found)) || !found) return E_FAIL;
  auto* const extension = static_cast<QORIPixelImageStreaming*>(found);
  const HRESULT result = call(*extension);
  extension->Release();
  return result;
}

}  // namespace

HRESULT QORPixelImage::Stream(QORStreamer& streamer, int, QORStreamFormat format) {
  return WithExtension(*this, [&](auto& extension) { return extension.StreamPixelImage(streamer, format); });
}

HRESULT QORPixelImage::Stream(QORStreamer& streamer, int) {
  return WithExtension(*this, [&](auto& extension) { return extension.StreamPixelImageDefault(streamer); });
}

HRESULT QORPixelImage::UnStream(QORStreamer& streamer) {
  return WithExtension(*this, [&](auto& extension) { return extension.UnstreamPixelImage(streamer); });
}
