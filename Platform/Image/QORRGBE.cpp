/*
 * Converts float pixels to and from four bytes with a shared exponent, and writes the header for
 * such pictures. Encode scales by the brightest channel, and Decode reverses this with the same
 * two constants.
 */
#include "Image/QORRGBE.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace QORRGBE {

static constexpr int ExponentBias = 128, MantissaBits = 8;

static void Encode(const float* pixel, bool isGrey, unsigned char* out) {
  // Gives mantissa 255 and exponent byte 255, the highest that fit.
  constexpr float Largest = 0x1.FEp126f;
  constexpr double Smallest = 1e-32;
  float color[3];
  for (int k = 0; k < 3; ++k) {
    const float value = pixel[isGrey ? 0 : k];
    // NaN fails the comparison and becomes 0 too.
    color[k] = value > 0 ? std::min(value, Largest) : 0;
  }
  const float brightest = std::ranges::max(color);
  std::fill_n(out, 4, static_cast<unsigned char>(0));
  if (brightest < Smallest) return;
  int exponent;
  // For 1.0 the exponent is 1 and the factor 128, so the bytes are 128 and 129; Decode gets 128 *
  // 2^-7 = 1.
  std::frexp(brightest, &exponent);
  const float factor = std::ldexp(1.f, MantissaBits - exponent);
  for (int k = 0; k < 3; ++k) out[k] = static_cast<unsigned char>(color[k] * factor);
  out[3] = static_cast<unsigned char>(exponent + ExponentBias);
}

std::string MakeHeader(int width, int height) {
  char header[80];
  std::snprintf(header, sizeof header, "#?RADIANCE\n%s\n\n-Y %d +X %d\n", FormatLine, height, width);
  return header;
}

void EncodePicture(const float* pixels, int width, int height, int channels, unsigned char* out) {
  for (int y = height - 1; y >= 0; --y)
    for (int x = 0; x < width; ++x, out += 4)
      Encode(pixels + (size_t(y) * width + x) * channels, channels == 1, out);
}

void Decode(const unsigned char* pixels, size_t count, float* out) {
  for (; count > 0; --count, pixels += 4) {
    // Exponent byte 0 means black.
    const float unit = pixels[3] ? std::ldexp(1.f, pixels[3] - ExponentBias - MantissaBits) : 0;
    for (int k = 0; k < 3; ++k) *out++ = pixels[k] * unit;
  }
}

}  // namespace QORRGBE
