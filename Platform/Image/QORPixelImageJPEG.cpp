/*
 * Decodes JPEG data to images and encodes images to JPEG blocks in memory, through libjpeg.
 * ReadJPEG takes a Reader through header, image and pixels in that order, as each step needs what
 * the one before left in the shared decompressor state. For writing, QORWriteJPEG makes a copy
 * without alpha, a Writer compresses it, and the finished block is copied to the caller's vector.
 * A jump out of the library ends as false from the method that set it, and the outer functions
 * then tell lack of memory from bad data.
 */
#include <cstdio>
// The library's header relies on the one above.
#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdlib>
#include <jerror.h>
#include <jpeglib.h>

#include "Image/QORPixelImageCodec.h"
#include "Image/QORPixelImageIO.h"
#include "System/QORNewOrThrow.h"

namespace {

// libjpeg is left by a jump when a call fails. Everything that needs destruction lives outside the functions
// that jump.
struct ErrorManager : jpeg_error_mgr {
  std::jmp_buf jump;
  bool isTruncated = false;

  // jpeg_std_error fills in all callbacks, so it has to run before some of them are replaced.
  ErrorManager() {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr jpeg) { std::longjmp(static_cast<ErrorManager*>(jpeg->err)->jump, 1); };
    emit_message = [](j_common_ptr jpeg, int level) {
      // Pixels had to be made up.
      if (level < 0 && jpeg->err->msg_code == JWRN_HIT_MARKER)
        static_cast<ErrorManager*>(jpeg->err)->isTruncated = true;
    };
    output_message = [](j_common_ptr) {};
  }
  bool LacksMemory() const { return msg_code == JERR_OUT_OF_MEMORY; }
};

struct Reader {
  ErrorManager errors;
  jpeg_decompress_struct jpeg{};
  QORPixelImageHolder image;
  std::vector<unsigned char> row;

  // The library reports errors through this pointer even while it creates the decompressor, so it
  // is set first.
  Reader() { jpeg.err = &errors; }
  // Also works when the decompressor was never created: the struct starts zeroed, and the library
  // then finds nothing to free.
  ~Reader() { jpeg_destroy_decompress(&jpeg); }

  bool ReadHeader(const unsigned char* bytes, size_t count) {
    if (setjmp(errors.jump)) return false;
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, bytes, count);
    jpeg_read_header(&jpeg, TRUE);
    if (jpeg.image_width > 65535 || jpeg.image_height > 65535) return false;
    // Every block of 64 pixels takes at least a bit; arithmetic coding needs less for plain areas.
    const uint64_t pixelsPerByte = jpeg.arith_code ? 1 << 16 : 8 * 64 * 4;
    const uint64_t pixels = uint64_t{jpeg.image_width} * jpeg.image_height;
    // With 1000 bytes and no arithmetic coding, 2000 x 1000 pixels pass (2000000 / 2048 = 976),
    // while 2000 x 1100 are refused (1074).
    if (pixels / pixelsPerByte > count || pixels > QORMaxPixels(count)) return false;
    // libjpeg can turn YCCK into CMYK but neither into RGB, so four components stay inks here and
    // ConvertInks does the rest.
    if (jpeg.num_components == 4) {
      jpeg.out_color_space = JCS_CMYK;
    } else {
      jpeg.out_color_space = jpeg.num_components == 1 ? JCS_GRAYSCALE : JCS_RGB;
    }
    return true;
  }

  bool CreateImage() {
    // Holds one line of four inks. It is allocated here because ReadPixels may be left by a jump.
    row.resize(size_t{jpeg.image_width} * 4);
    return image.Create(static_cast<int>(jpeg.image_width), static_cast<int>(jpeg.image_height),
                        jpeg.num_components == 1 ? L : RGB);
  }

  bool ReadPixels() {
    // The jump is set anew, since jumping into ReadHeader after it has returned would be
    // undefined.
    if (setjmp(errors.jump)) return false;
    jpeg_start_decompress(&jpeg);
    const size_t width = jpeg.output_width, size = width * image->GetBytesPerPixel();
    while (jpeg.output_scanline < jpeg.output_height) {
      // The file starts with the top row, the image with the bottom one: of 3 rows, scanline 0
      // goes to row 2. The address is taken before the read, which advances output_scanline.
      unsigned char* const out =
          image->GetPixelsToModify() + (jpeg.output_height - 1 - jpeg.output_scanline) * size;
      JSAMPROW into = jpeg.out_color_space == JCS_CMYK ? row.data() : out;
      jpeg_read_scanlines(&jpeg, &into, 1);
      if (into != out) ConvertInks(row.data(), out, width);
    }
    return !errors.isTruncated;
  }

  // Four inks, stored inverted when the file says that it comes from a program that does so.
  void ConvertInks(const unsigned char* in, unsigned char* out, size_t count) const {
    // After the flip 255 means no ink, so colour times black over 255 gives the light left.
    // Without the marker, inks 0 and 0 become 255 * 255 / 255 = 255, white.
    const int flip = jpeg.saw_Adobe_marker ? 0 : 255;
    for (; count > 0; --count, in += 4)
      for (int k = 0; k < 3; ++k) *out++ = static_cast<unsigned char>((in[k] ^ flip) * (in[3] ^ flip) / 255);
  }

  void ReadPixelSize() {
    // Millimetres per inch or per centimetre, so 300 dots per inch give about 0.085 mm a pixel.
    const float unit = jpeg.density_unit == 1 ? 25.4f : jpeg.density_unit == 2 ? 10.f : 0.f;
    if (jpeg.X_density > 0) image->SetXPixelSize(unit / jpeg.X_density);
    if (jpeg.Y_density > 0) image->SetYPixelSize(unit / jpeg.Y_density);
  }
};

QORPixelImage* ReadJPEG(const unsigned char* bytes, size_t count) {
  Reader reader;
  if (!reader.ReadHeader(bytes, count) || !reader.CreateImage() || !reader.ReadPixels())
    return reader.errors.LacksMemory() ? throw std::bad_alloc() : nullptr;
  reader.ReadPixelSize();
  return reader.image.HandOn();
}

struct Writer {
  ErrorManager errors;
  jpeg_compress_struct jpeg{};
  unsigned char* block = nullptr;
  unsigned long size = 0;

  Writer() { jpeg.err = &errors; }
  ~Writer() {
    // The library grows its buffer by moving it and writes the new address to block only in
    // term_destination. Without this call, the free below would get an address that is already
    // released. It must come before the compressor, which owns dest, is destroyed.
    if (block) jpeg.dest->term_destination(&jpeg);  // after an error, the block may have moved
    jpeg_destroy_compress(&jpeg);
    std::free(block);
  }

  static UINT16 GetDotsPerInch(float millimetres) {
    // A size of 0.254 mm gives 100. A size of 0 gives infinity, which fails the range test and
    // becomes 0 for unknown.
    const float count = std::round(25.4f / millimetres);
    return count >= 1 && count <= 65535 ? static_cast<UINT16>(count) : 0;
  }

  // The image has format L or RGB.
  bool Write(const QORPixelImage& image, int quality) {
    if (setjmp(errors.jump)) return false;
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, &block, &size);
    int width, height;
    image.GetSize(width, height);
    const int channels = image.GetBytesPerPixel();
    jpeg.image_width = width, jpeg.image_height = height;
    jpeg.input_components = channels;
    jpeg.in_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    // Needs in_color_space, and resets quality and density, so those are set afterwards.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    const UINT16 x = GetDotsPerInch(image.GetXPixelSize()), y = GetDotsPerInch(image.GetYPixelSize());
    if (x && y) jpeg.density_unit = 1, jpeg.X_density = x, jpeg.Y_density = y;
    jpeg_start_compress(&jpeg, TRUE);
    for (int row = height - 1; row >= 0; --row) {
      JSAMPROW from = const_cast<JSAMPROW>(image.GetPixelsToRead()) + size_t(row) * width * channels;
      jpeg_write_scanlines(&jpeg, &from, 1);
    }
    jpeg_finish_compress(&jpeg);
    return true;
  }
};

bool IsJPEG(const unsigned char* bytes, size_t count) {
  return QORStartsWith(bytes, count, "\xFF\xD8\xFF", 3);
}

}  // namespace

uint64_t QORCountJPEGPixels(const unsigned char* bytes, size_t count) {
  Reader reader;
  return reader.ReadHeader(bytes, count) ? uint64_t{reader.jpeg.image_width} * reader.jpeg.image_height : 0;
}

bool QORWriteJPEG(const QORPixelImage& image, int quality, std::vector<unsigned char>& bytes) {
  const QORPixelImageHolder opaque(
      QOROrThrow(image.QORPixelImage::Duplicate(image.GetFormat() <= LA ? L : RGB)));
  Writer writer;
  if (!writer.Write(*opaque.Get(), quality))
    return writer.errors.LacksMemory() ? throw std::bad_alloc() : false;
  // The block belongs to the writer and goes with it, hence the copy.
  bytes.assign(writer.block, writer.block + writer.size);
  return true;
}

constinit const QORPixelImageCodec QORPixelImageCodec::JPEG{
    "JPEG", IsJPEG, ReadJPEG, [](const QORPixelImage& image, std::vector<unsigned char>& bytes) {
      return QORWriteJPEG(image, 80, bytes);
    }};
