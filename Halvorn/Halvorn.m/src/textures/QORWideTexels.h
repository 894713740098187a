#pragma once

#include <array>
#include <cstdint>

#include "Image/QORPixelImage.h"

// Reads the pixels of a format with more than a byte a channel.
struct QOR_EXPORT QORWideTexels {
  // Null for other formats.
  static const QORWideTexels* Find(QORPixelImageFormat format);
  // A number of 16 bits, which may be infinite or none.
  static float FromHalf(uint16_t half);

  size_t GetSize() const { return channelCount * channelSize; }
  // Red, green, blue and alpha. A single channel is grey.
  std::array<float, 4> Read(const unsigned char* pixel) const;

  QORPixelImageFormat format;
  size_t channelCount, channelSize;
  float (*readChannel)(const unsigned char*);
};
