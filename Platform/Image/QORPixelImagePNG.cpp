/*
 * Decodes PNG data to images and encodes images to PNG, through libpng, with memory on both sides
 * instead of files. ReadPNG runs a Reader through header, image, pixels and pixel size; the header
 * step also settles the row layout that the image is then created for. WritePNG checks the size
 * and has a Writer append to the caller's vector. The static callbacks find their object through
 * the pointer given to libpng, and leave a note in it when memory runs out, so that this becomes
 * std::bad_alloc and not a damaged file.
 */
#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdlib>
#include <new>
#include <png.h>

#include "Image/QORPixelImageCodec.h"
#include "Image/QORPixelImageIO.h"

namespace {

void IgnoreWarning(png_structp, png_const_charp) {}
// Must not return, as libpng relies on that. It also keeps the library from printing its message.
[[noreturn]] void Fail(png_structp png, png_const_charp) {
  png_longjmp(png, 1);
}

// libpng leaves a failed call by a jump. Everything that needs destruction lives in these objects, outside.
struct Reader {
  const unsigned char* bytes;
  size_t count, at = 0;
  // Declared before png, because Allocate may already set it while png is being created.
  bool lacksMemory = false;
  png_structp png =
      png_create_read_struct_2(PNG_LIBPNG_VER_STRING, this, Fail, IgnoreWarning, this, Allocate, nullptr);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  QORPixelImageHolder image;
  std::vector<png_bytep> rows;

  Reader(const unsigned char* bytes, size_t count) : bytes(bytes), count(count) {}
  // Accepts null for png and info, so a failed creation needs no care of its own.
  ~Reader() { png_destroy_read_struct(&png, &info, nullptr); }

  static png_voidp Allocate(png_structp png, png_alloc_size_t size) {
    // No function for freeing is given to libpng, which then uses free; the block therefore has to
    // come from malloc.
    void* const block = std::malloc(size);
    if (!block) static_cast<Reader*>(png_get_mem_ptr(png))->lacksMemory = true;
    return block;
  }
  static void Read(png_structp png, png_bytep out, size_t size) {
    Reader& self = *static_cast<Reader*>(png_get_io_ptr(png));
    // at never exceeds count, so the subtraction cannot wrap. A file that ends early fails here
    // before anything is copied.
    if (size > self.count - self.at) png_error(png, "");
    std::memcpy(out, self.bytes + self.at, size);
    self.at += size;
  }

  // Prepares rows of 8 bits a channel: grey, grey with alpha, RGB or RGBA.
  bool ReadHeader() {
    if (!info || setjmp(png_jmpbuf(png))) return false;
    png_set_read_fn(png, this, Read);
    png_set_user_limits(png, 65535, 65535);
    png_set_chunk_malloc_max(png, 8 << 20);
    png_read_info(png, info);
    // Deflate packs 1032 bytes into one at best: a file that promises more is not worth the memory.
    const uint64_t size = uint64_t{png_get_rowbytes(png, info)} * png_get_image_height(png, info);
    // Row bytes are still those of the file here, since the conversions below are not in force
    // yet. A file of 1000 bytes may promise up to 1032999 bytes of rows.
    if (size / 1032 > count) return false;
    const uint64_t pixels = uint64_t{png_get_image_width(png, info)} * png_get_image_height(png, info);
    if (pixels > QORMaxPixels(count)) return false;
    // Turns palettes into RGB, grey of fewer than 8 bits into 8, and a transparent colour into
    // alpha.
    png_set_expand(png);
    png_set_scale_16(png);
    png_set_interlace_handling(png);
    // Puts the conversions into force. CreateImage depends on it, as it asks for the channels of
    // the converted rows.
    png_read_update_info(png, info);
    return true;
  }

  bool CreateImage() {
    static constexpr QORPixelImageFormat formats[] = {L, LA, RGB, RGBA};
    const int channels = png_get_channels(png, info);
    const int width = static_cast<int>(png_get_image_width(png, info));
    const int height = static_cast<int>(png_get_image_height(png, info));
    if (channels < 1 || channels > 4 || !image.Create(width, height, formats[channels - 1])) return false;
    rows.resize(height);
    // libpng delivers the top row first, while the image starts with the bottom one: of 3 rows, y
    // = 0 points at row 2.
    for (int y = 0; y < height; ++y)
      rows[y] = image->GetPixelsToModify() + size_t(height - 1 - y) * width * channels;
    return true;
  }

  bool ReadPixels() {
    // The jump set in ReadHeader died with that call, so this one needs its own.
    if (setjmp(png_jmpbuf(png))) return false;
    // Goes through all passes of an interlaced file, which is why it wants every row pointer at
    // once.
    png_read_image(png, rows.data());
    return true;
  }

  void ReadPixelSize() {
    png_uint_32 x = 0, y = 0;
    int unit = 0;
    if (!png_get_pHYs(png, info, &x, &y, &unit) || unit != PNG_RESOLUTION_METER) return;
    // Pixels per metre to millimetres a pixel: 3937 gives 0.254.
    if (x > 0) image->SetXPixelSize(1000.f / x);
    if (y > 0) image->SetYPixelSize(1000.f / y);
  }
};

QORPixelImage* ReadPNG(const unsigned char* bytes, size_t count) {
  Reader reader(bytes, count);
  // The flag is asked only after a failure, and separates missing memory from a file that cannot
  // be read.
  if (!reader.ReadHeader() || !reader.CreateImage() || !reader.ReadPixels())
    return reader.lacksMemory ? throw std::bad_alloc() : nullptr;
  reader.ReadPixelSize();
  return reader.image.HandOn();
}

struct Writer {
  std::vector<unsigned char>& bytes;
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, this, Fail, IgnoreWarning);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  bool outOfMemory = false;

  explicit Writer(std::vector<unsigned char>& bytes) : bytes(bytes) {}
  ~Writer() { png_destroy_write_struct(&png, &info); }

  // No exception may cross libpng.
  static void Append(png_structp png, png_bytep data, size_t size) {
    Writer& self = *static_cast<Writer*>(png_get_io_ptr(png));
    try {
      self.bytes.insert(self.bytes.end(), data, data + size);
    } catch (const std::bad_alloc&) {
      self.outOfMemory = true;
    }
    // The jump is made outside the catch block, so that the exception has been disposed of first.
    if (self.outOfMemory) png_error(png, "");
  }
  static void Flush(png_structp) {}

  static png_uint_32 GetPixelsPerMetre(float millimetres) {
    // A size of 0.254 mm gives 3937. A size of 0 gives infinity, fails the test and counts as
    // unknown.
    const float count = std::round(1000 / millimetres);
    return count >= 1 && count < 2e9f ? static_cast<png_uint_32>(count) : 0;
  }

  bool Write(const QORPixelImage& image) {
    static constexpr int types[] = {PNG_COLOR_TYPE_GRAY, PNG_COLOR_TYPE_GRAY_ALPHA, PNG_COLOR_TYPE_RGB,
                                    PNG_COLOR_TYPE_RGB_ALPHA};
    if (!info || setjmp(png_jmpbuf(png))) return false;
    int width, height;
    image.GetSize(width, height);
    const int channels = image.GetBytesPerPixel();
    png_set_write_fn(png, this, Append, Flush);
    // One to four channels of a byte each are required, as the channel count picks the colour
    // type.
    png_set_IHDR(png, info, width, height, 8, types[channels - 1], PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    const png_uint_32 x = GetPixelsPerMetre(image.GetXPixelSize()),
                      y = GetPixelsPerMetre(image.GetYPixelSize());
    // Has to precede png_write_info, which writes this chunk. It is left out unless both sizes are
    // known.
    if (x && y) png_set_pHYs(png, info, x, y, PNG_RESOLUTION_METER);
    // A third of the time of the library's own choice, for files hardly larger.
    png_set_compression_level(png, 3);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_SUB);
    png_write_info(png, info);
    const unsigned char* const pixels = image.GetPixelsToRead();
    // Counts down because the file wants the top row first.
    for (int row = height - 1; row >= 0; --row) png_write_row(png, pixels + size_t(row) * width * channels);
    png_write_end(png, info);
    return true;
  }
};

bool WritePNG(const QORPixelImage& image, std::vector<unsigned char>& bytes) {
  int width, height;
  image.GetSize(width, height);
  // libpng would refuse these sizes by a jump, which the line below would take for lack of memory.
  if (width > PNG_USER_WIDTH_MAX || height > PNG_USER_HEIGHT_MAX) return false;
  // Now only memory can be missing.
  return Writer(bytes).Write(image) ? true : throw std::bad_alloc();
}

bool IsPNG(const unsigned char* bytes, size_t count) {
  return QORStartsWith(bytes, count, "\x89PNG\r\n\x1a\n", 8);
}

}  // namespace

uint64_t QORCountPNGPixels(const unsigned char* bytes, size_t count) {
  Reader reader(bytes, count);
  // Only the header is read, so no pixel memory is needed. Data that cannot be read counts as 0.
  if (!reader.ReadHeader()) return 0;
  return uint64_t{png_get_image_width(reader.png, reader.info)} *
         png_get_image_height(reader.png, reader.info);
}

constinit const QORPixelImageCodec QORPixelImageCodec::PNG{"PNG", IsPNG, ReadPNG, WritePNG};
