/*
 * Recognises TIFF data itself but leaves reading and writing to functions that it looks up by name
 * in QORPictureFormats; if one is not found, the call just fails.
 */
#include "Image/QORPixelImageCodec.h"
#include "PictureFormats/QORPictureFormats.h"

namespace {

bool IsTIFF(const unsigned char* bytes, size_t count) {
  // II marks little-endian files and MM big-endian ones; the plus sign stands for BigTIFF.
  return QORStartsWith(bytes, count, "II*\0", 4) || QORStartsWith(bytes, count, "MM\0*", 4) ||
         QORStartsWith(bytes, count, "II+\0", 4) || QORStartsWith(bytes, count, "MM\0+", 4);
}

QORPixelImage* ReadTIFF(const unsigned char* bytes, size_t count) {
  const auto read = QORPictureFormats.Find<decltype(QORReadTIFF)>("QORReadTIFF");
  return read ? read(bytes, count) : nullptr;
}

bool WriteTIFF(const QORPixelImage& image, std::vector<unsigned char>& bytes) {
  const auto write = QORPictureFormats.Find<decltype(QORWriteTIFF)>("QORWriteTIFF");
  return write && write(image, bytes);
}

}  // namespace

constinit const QORPixelImageCodec QORPixelImageCodec::TIFF{"TIFF", IsTIFF, ReadTIFF, WriteTIFF};
