/*
 * Turns pixels with float, half or 16-bit integer channels into four floats. Find picks a row from
 * a constant table that pairs the layout of a format with the function that decodes one channel,
 * and Read applies this function along the pixel. A new format needs a row and, at most, a new
 * channel reader.
 */
#include "textures/QORWideTexels.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

float ReadFloat(const unsigned char* bytes) {
  float value;
  // Copied, as the bytes need not be aligned for a float.
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

float ReadShort(const unsigned char* bytes) {
  // Low byte first on any machine; 65535 becomes 1.
  return static_cast<float>(bytes[0] | bytes[1] << 8) / 0xFFFF;
}

// What is negative stays so, and what is infinite large.
float ReadHalf(const unsigned char* bytes) {
  const float value = QORWideTexels::FromHalf(static_cast<uint16_t>(bytes[0] | bytes[1] << 8));
  return std::isfinite(value) ? value : std::copysign(0x1p16f, value);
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

float QORWideTexels::FromHalf(uint16_t half) {
  const int exponent = half >> 10 & 0x1F, fraction = half & 0x3FF;
  // 0x3C00 has exponent 15 and fraction 0, which gives 1024 times 2 to the power of -10, or 1.
  // Exponent 0 has no hidden bit and counts in steps of 2 to the power of -24.
  const float size = exponent == 0x1F ? (fraction ? NAN : INFINITY)
                     : exponent == 0  ? std::ldexp(static_cast<float>(fraction), -24)
                                      : std::ldexp(static_cast<float>(fraction + 0x400), exponent - 25);
  return half >> 15 ? -size : size;
}

std::array<float, 4> QORWideTexels::Read(const unsigned char* pixel) const {
  std::array<float, 4> color{0, 0, 0, 1};
  for (size_t i = 0; i < channelCount; ++i) color[i] = readChannel(pixel + i * channelSize);
  if (channelCount == 1) color[1] = color[2] = color[0];
  return color;
}
