#include "textures/QORWideTexels.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

float ReadFloat(const unsigned char* bytes) {
  float value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

float ReadShort(const unsigned char* bytes) {
  return static_cast<float>(bytes[0] | bytes[1] << 8) / 0xFFFF;
}

// What is negative stays so, and what is infinite large.
float ReadHalf(const unsigned char* bytes) {
  const int exponent = bytes[1] >> 2 & 31, fraction = (bytes[1] & 3) << 8 | bytes[0];
  const float size =
      std::ldexp(static_cast<float>(exponent == 0 ? 2 * fraction : 1024 + fraction), exponent - 25);
  return bytes[1] & 128 ? -size : size;
}

constexpr QORWideTexels Formats[] = {
    {R_f, 1, 4, ReadFloat},  {RGB_f, 3, 4, ReadFloat},  {RGBA_f, 4, 4, ReadFloat},
    {R_16f, 1, 2, ReadHalf}, {RGB_16f, 3, 2, ReadHalf}, {RGBA_16f, 4, 2, ReadHalf},
    {R_16, 1, 2, ReadShort}, {RGB_16, 3, 2, ReadShort}, {RGBA_16, 4, 2, ReadShort}};

}  // namespace

const QORWideTexels* QORWideTexels::Find(QORPixelImageFormat format) {
  const auto found = std::ranges::find(Formats, format, &QORWideTexels::format);
  return found != std::end(Formats) ? found : nullptr;
}

std::array<float, 4> QORWideTexels::Read(const unsigned char* pixel) const {
  std::array<float, 4> color{0, 0, 0, 1};
  for (size_t i = 0; i < channelCount; ++i) color[i] = readChannel(pixel + i * channelSize);
  if (channelCount == 1) color[1] = color[2] = color[0];
  return color;
}
