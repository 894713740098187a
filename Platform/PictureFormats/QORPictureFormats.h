#pragma once

#include <cstddef>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/QORFormatLibrary.h"

// The entries of libQORPictureFormats, as a QORPixelImageCodec has them. Nothing links against it.
inline constexpr QORFormatLibrary QORPictureFormats{"QORPictureFormats", "libtiff"};

extern "C" {
QOR_EXPORT QORPixelImage* QORReadTIFF(const unsigned char* bytes, size_t count);
QOR_EXPORT bool QORWriteTIFF(const QORPixelImage& image, std::vector<unsigned char>& bytes);
}
