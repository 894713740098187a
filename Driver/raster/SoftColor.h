#pragma once

#include <cstdint>

// Colours as the raster has them: red in the lowest byte, alpha in the highest.
namespace SoftColor {

constexpr uint32_t Opaque = 0xFF000000;

// From 0 to 1; what is no number gives 0.
inline uint32_t ToByte(float channel) {
  return channel > 0 ? channel < 1 ? static_cast<uint32_t>(channel * 255 + 0.5f) : 255 : 0;
}

inline uint32_t FromRGB(const float* channels, uint32_t alpha) {
  return ToByte(channels[0]) | ToByte(channels[1]) << 8 | ToByte(channels[2]) << 16 | alpha << 24;
}

inline uint32_t FromRGBA(const float* channels) {
  return FromRGB(channels, ToByte(channels[3]));
}

inline uint32_t GetAlpha(uint32_t color) {
  return color >> 24;
}

inline uint32_t WithAlpha(uint32_t color, uint32_t alpha) {
  return (color & ~Opaque) | alpha << 24;
}

}  // namespace SoftColor
