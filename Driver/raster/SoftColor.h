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

// The alpha of what lies below stays.
inline uint32_t Mix(uint32_t below, uint32_t above) {
  const uint32_t alpha = (above >> 24) + (above >> 31);  // 0 to 256
  const uint32_t rest = 256 - alpha;
  const uint32_t redBlue = ((below & 0xFF00FF) * rest + (above & 0xFF00FF) * alpha) >> 8 & 0xFF00FF;
  const uint32_t green = ((below & 0x00FF00) * rest + (above & 0x00FF00) * alpha) >> 8 & 0x00FF00;
  return (below & Opaque) | redBlue | green;
}

}  // namespace SoftColor
