/*
 * Fills a run of pixels with one material quantity: a constant is scaled once and repeated, while
 * a texture passes through mapping, sampling, decoding and scaling in turn. Pixel colours are
 * converted through interpolated tables, built on first use and then shared.
 */
#include "SoftChannel.h"

#include <algorithm>
#include <cmath>

#include "materialmodels/VisTexels.h"

using namespace SoftLanes;

namespace {

// The table has two entries more because a value of 1 gives step 1024, and LookUp still reads
// entry 1025.
constexpr int Steps = 1024;
using Table = std::array<float, Steps + 2>;

Table Tabulate(float function(float)) {
  Table table;
  for (size_t i = 0; i < table.size(); ++i) table[i] = function(static_cast<float>(i) / Steps);
  return table;
}

// What is no number counts as 0.
float LookUp(const Table& table, float value) {
  const float place = value > 0 ? std::min(value, 1.0f) * Steps : 0;
  const int step = static_cast<int>(place);
  // For 0.3 the place is 307.2, so a fifth of the way from entry 307 to 308.
  return table[step] + (table[step + 1] - table[step]) * (place - static_cast<float>(step));
}

}  // namespace

Floats SoftGamma::Decode(Floats color) {
  for (int i = 0; i < 3; ++i) color[i] = color[i] > 1 ? color[i] : gamma_to_linear_sRGB(color[i]);
  return color;
}

Floats SoftGamma::DecodePixel(Floats color) {
  static const Table table = Tabulate(gamma_to_linear_sRGB);
  return Floats{LookUp(table, color[0]), LookUp(table, color[1]), LookUp(table, color[2]), color[3]};
}

Floats SoftGamma::EncodePixel(Floats light) {
  static const Table table = Tabulate(linear_to_gamma_sRGB);
  return Floats{LookUp(table, light[0]), LookUp(table, light[1]), LookUp(table, light[2]), light[3]};
}

void SoftChannel::Get(const SoftMapping* mapping, const SoftTriangle& triangle, int x, int y, int count,
                      Floats* values, SoftTriangle::Sample* places) const {
  // Leaves `places` unwritten.
  if (!mapping) return void(std::fill_n(values, count, value * multiplier + addend));
  mapping->Map(triangle, x, y, count, places);
  sampler->Sample(places, count, values);
  for (int i = 0; i < count; ++i) {
    // Decoded before scaling, so multiplier and addend act on linear light.
    if (coding == Coding::Gamma) values[i] = SoftGamma::DecodePixel(values[i]);
    // Maps 0 to 1 onto -1 to 1, in the fourth lane too.
    if (coding == Coding::Direction) values[i] = values[i] * 2 - 1;
    values[i] = values[i] * multiplier + addend;
  }
}
