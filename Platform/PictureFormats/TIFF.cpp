/*
 * Reads and writes TIFF pictures in memory with libtiff, which reaches the bytes through the
 * callbacks of MemoryFile. Reading weighs the claimed size against the data before it reserves the
 * picture, lets the library decode to four channels, and then puts alpha and colours right.
 * Writing passes on one row at a time. Both turn the rows over, since the picture keeps its lowest
 * row first. The MemoryFile is declared before the TIFF handle because closing the handle may
 * still call back into it.
 */
#include <algorithm>
#include <memory>
#include <tiffio.h>

#include "Image/QORPixelImageCodec.h"
#include "Image/QORPixelImageIO.h"
#include "PictureFormats/QORPictureFormats.h"

namespace {

// A file in memory; `written` is null for one that is only read.
struct MemoryFile {
  const unsigned char* bytes;
  uint64_t count;
  std::vector<unsigned char>* written;
  uint64_t at = 0;

  static tmsize_t Read(thandle_t handle, void* out, tmsize_t size) {
    MemoryFile& self = *static_cast<MemoryFile*>(handle);
    // Write may have moved or enlarged the vector since the last call, so pointer and size are
    // fetched anew.
    if (self.written) self.bytes = self.written->data(), self.count = self.written->size();
    // A position behind the end leaves 0 bytes instead of wrapping around.
    const uint64_t left = self.at < self.count ? self.count - self.at : 0;
    const uint64_t part = std::min<uint64_t>(size < 0 ? 0 : size, left);
    if (part > 0) std::memcpy(out, self.bytes + self.at, part);
    self.at += part;
    return static_cast<tmsize_t>(part);
  }
  static tmsize_t Write(thandle_t handle, void* data, tmsize_t size) {
    MemoryFile& self = *static_cast<MemoryFile*>(handle);
    if (!self.written || size < 0) return 0;
    try {
      // Grows only when the write passes the end. After a seek to 20 in 8 bytes, writing 4 makes
      // 24, and the gap is filled with zeros.
      if (self.written->size() < self.at + size) self.written->resize(self.at + size);
    } catch (const std::bad_alloc&) {
      return 0;  // no exception may cross the library
    }
    std::memcpy(self.written->data() + self.at, data, size);
    self.at += size;
    return size;
  }
  static toff_t Seek(thandle_t handle, toff_t offset, int whence) {
    MemoryFile& self = *static_cast<MemoryFile*>(handle);
    // Offsets are unsigned, so a negative one arrives wrapped and the sum wraps back to the right
    // place. Seeking past the end does not enlarge the data.
    return self.at = whence == SEEK_SET   ? offset
                     : whence == SEEK_CUR ? self.at + offset
                                          : Size(handle) + offset;
  }
  static toff_t Size(thandle_t handle) {
    const MemoryFile& self = *static_cast<MemoryFile*>(handle);
    return self.written ? self.written->size() : self.count;
  }
  // The bytes belong to the caller, so there is nothing to release.
  static int Close(thandle_t) { return 0; }
};

struct CloseFile {
  void operator()(TIFF* file) const { TIFFClose(file); }
};
using File = std::unique_ptr<TIFF, CloseFile>;

File Open(MemoryFile& memory, const char* mode) {
  TIFFOpenOptions* const options = TIFFOpenOptionsAlloc();
  if (!options) return nullptr;
  // Messages of this file only, and none of them is printed.
  const auto ignore = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
  TIFFOpenOptionsSetErrorHandlerExtR(options, ignore, nullptr);
  TIFFOpenOptionsSetWarningHandlerExtR(options, ignore, nullptr);
  File file(TIFFClientOpenExt("", mode, &memory, MemoryFile::Read, MemoryFile::Write, MemoryFile::Seek,
                              MemoryFile::Close, MemoryFile::Size, nullptr, nullptr, options));
  TIFFOpenOptionsFree(options);
  return file;
}

// Millimetres a pixel.
float GetPixelSize(TIFF* file, uint32_t tag) {
  uint16_t unit = RESUNIT_INCH;
  float resolution = 0;
  TIFFGetFieldDefaulted(file, TIFFTAG_RESOLUTIONUNIT, &unit);
  // Written this way, the test refuses NaN too. 0 stands for an unknown size, which QORWriteTIFF
  // leaves out.
  if (!TIFFGetField(file, tag, &resolution) || !(resolution > 0)) return 0;
  // 100 pixels an inch give 0.254 mm; a resolution without an absolute unit gives 0.
  return unit == RESUNIT_INCH ? 25.4f / resolution : unit == RESUNIT_CENTIMETER ? 10 / resolution : 0;
}

// Whether the data that the file holds can fill the picture at all.
bool IsPlausible(TIFF* file, uint64_t pixels, size_t count) {
  uint16_t compression = COMPRESSION_NONE, bits = 1, samples = 1;
  TIFFGetFieldDefaulted(file, TIFFTAG_COMPRESSION, &compression);
  TIFFGetFieldDefaulted(file, TIFFTAG_BITSPERSAMPLE, &bits);
  TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLESPERPIXEL, &samples);
  // Bytes of the unpacked picture. The product fits into 64 bits, as the caller limits both sides
  // to 65535 and the two tags have 16 bits each. For 1000 x 1000 pixels of 24 bits it is 3000000,
  // which asks for 1500000 bytes of file when not compressed, but only 732 with LZW.
  const uint64_t size = pixels * std::max<uint64_t>(uint64_t{bits} * samples, 1) / 8;
  switch (compression) {
    case COMPRESSION_NONE:
      return size / 2 <= count;  // colours of several pixels may be shared
    case COMPRESSION_CCITTFAX3:
    case COMPRESSION_CCITTFAX4:
      return size / 8192 <= count;  // one bit for an empty row
    default:
      return size / 4096 <= count;
  }
}

void DivideByAlpha(unsigned char* pixels, size_t count) {
  // Rounds to nearest: 64 with alpha 128 becomes (16320 + 64) / 128 = 128. A colour above its
  // alpha is cut at 255, and a pixel with alpha 0 stays as it is.
  for (; count > 0; --count, pixels += 4)
    for (int k = 0; k < 3 && pixels[3] > 0; ++k)
      pixels[k] = static_cast<unsigned char>(std::min(255, (pixels[k] * 255 + pixels[3] / 2) / pixels[3]));
}

// Of these the library reads only the grey.
bool IsDeepGrey(TIFF* file) {
  // Starting from RGB makes a file without the tag answer no. Both kinds of grey, white or black
  // at zero, lie up to PHOTOMETRIC_MINISBLACK.
  uint16_t photometric = PHOTOMETRIC_RGB, bits = 1, planes = PLANARCONFIG_CONTIG;
  TIFFGetField(file, TIFFTAG_PHOTOMETRIC, &photometric);
  TIFFGetFieldDefaulted(file, TIFFTAG_BITSPERSAMPLE, &bits);
  TIFFGetFieldDefaulted(file, TIFFTAG_PLANARCONFIG, &planes);
  return photometric <= PHOTOMETRIC_MINISBLACK && bits == 16 && planes == PLANARCONFIG_CONTIG;
}

// Only from plain rows that begin at the upper left.
bool ReadDeepAlpha(TIFF* file, uint32_t width, uint32_t height, unsigned char* pixels) {
  uint16_t orientation = ORIENTATION_TOPLEFT;
  TIFFGetFieldDefaulted(file, TIFFTAG_ORIENTATION, &orientation);
  std::vector<uint16_t> row(2 * size_t{width});
  // The size proves that a row is exactly grey and alpha of 16 bits, 400 bytes for 100 pixels, so
  // that TIFFReadScanline cannot write past the buffer.
  if (orientation != ORIENTATION_TOPLEFT || TIFFScanlineSize64(file) != row.size() * sizeof row[0])
    return false;
  if (!TIFFSetDirectory(file, 0)) return false;  // from the start again
  for (uint32_t y = 0; y < height; ++y) {
    if (TIFFReadScanline(file, row.data(), y, 0) < 0) return false;
    unsigned char* const out = pixels + size_t{height - 1 - y} * width * 4;
    // Alpha is the second sample of each pair, and its high byte is kept: 0x80FF becomes 0x80.
    for (size_t x = 0; x < width; ++x) out[4 * x + 3] = static_cast<unsigned char>(row[2 * x + 1] >> 8);
  }
  return true;
}

}  // namespace

QORPixelImage* QORReadTIFF(const unsigned char* bytes, size_t count) {
  MemoryFile memory{bytes, count, nullptr};
  // The "m" turns memory mapping off, so Open needs no callbacks for it.
  const File file = Open(memory, "rm");
  uint32_t width = 0, height = 0;
  if (!file || !TIFFGetField(file.get(), TIFFTAG_IMAGEWIDTH, &width) ||
      !TIFFGetField(file.get(), TIFFTAG_IMAGELENGTH, &height))
    return nullptr;
  if (width < 1 || height < 1 || width > 65535 || height > 65535) return nullptr;
  const uint64_t pixels = uint64_t{width} * height;
  if (!IsPlausible(file.get(), pixels, count) || pixels > QORMaxPixels(count)) return nullptr;

  uint16_t extraCount = 0;
  const uint16_t* extra = nullptr;
  const bool hasAlpha = TIFFGetField(file.get(), TIFFTAG_EXTRASAMPLES, &extraCount, &extra) && extraCount > 0;
  // Must be settled before the tag is changed below, which hides what the file said.
  const bool isMultiplied = hasAlpha && extra[0] == EXTRASAMPLE_ASSOCALPHA;
  // The library would multiply colours by alpha, unless it believes that they are already.
  if (hasAlpha) {
    // A copy, since `extra` points into memory of the library that TIFFSetField replaces.
    std::vector<uint16_t> kinds(extra, extra + extraCount);
    kinds[0] = EXTRASAMPLE_ASSOCALPHA;
    TIFFSetField(file.get(), TIFFTAG_EXTRASAMPLES, extraCount, kinds.data());
  }

  QORPixelImageHolder image;
  if (!image.Create(static_cast<int>(width), static_cast<int>(height), RGBA)) return nullptr;
  // The library packs red into the lowest byte, which comes first in memory here.
  auto* const raster = reinterpret_cast<uint32_t*>(image->GetPixelsToModify());
  // The last argument stops at the first error, so a damaged picture is refused rather than
  // returned half filled.
  if (!TIFFReadRGBAImageOriented(file.get(), width, height, raster, ORIENTATION_BOTLEFT, 1)) return nullptr;
  if (hasAlpha && IsDeepGrey(file.get()) &&
      !ReadDeepAlpha(file.get(), width, height, image->GetPixelsToModify()))
    return nullptr;
  // Comes after ReadDeepAlpha, because the division needs the final alpha.
  if (isMultiplied) DivideByAlpha(image->GetPixelsToModify(), size_t{width} * height);
  if (!hasAlpha && image->ChangeFormat(RGB) != 0) return nullptr;
  image->SetXPixelSize(GetPixelSize(file.get(), TIFFTAG_XRESOLUTION));
  image->SetYPixelSize(GetPixelSize(file.get(), TIFFTAG_YRESOLUTION));
  return image.HandOn();
}

bool QORWriteTIFF(const QORPixelImage& image, std::vector<unsigned char>& bytes) {
  const int channels = image.GetBytesPerPixel();
  int width, height;
  image.GetSize(width, height);
  MemoryFile memory{nullptr, 0, &bytes};
  const File file = Open(memory, "w");
  if (!file) return false;
  TIFF* const tiff = file.get();
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, channels);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, channels < 3 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
  // Has to follow the size, bits and samples, from which the library works out the length of a
  // row.
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
  const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
  // Two and four channels end with alpha.
  if (channels % 2 == 0) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
  if (image.GetXPixelSize() > 0 && image.GetYPixelSize() > 0) {
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 25.4 / image.GetXPixelSize());
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 25.4 / image.GetYPixelSize());
  }
  std::vector<unsigned char> row(size_t(width) * channels);  // the library may change it
  for (int y = 0; y < height; ++y) {
    // Row 0 of the file is the top one: with a height of 3 it comes from row 2 of the picture.
    std::memcpy(row.data(), image.GetPixelsToRead() + (height - 1 - y) * row.size(), row.size());
    if (TIFFWriteScanline(tiff, row.data(), y, 0) < 0) return false;
  }
  // Writes what is still buffered and the directory while a failure can be reported; TIFFClose
  // returns nothing.
  return TIFFFlush(tiff);
}
