#pragma once

#include <optional>

#include "SoftMapping.h"
#include "SoftSampler.h"

// Between the sRGB code of colours and linear light. The fourth number passes as it is.
namespace SoftGamma {
// Exact, also above 1.
SoftLanes::Floats Decode(SoftLanes::Floats color);
// For pixels: from tables, and clamped to 0 to 1.
SoftLanes::Floats DecodePixel(SoftLanes::Floats color);
SoftLanes::Floats EncodePixel(SoftLanes::Floats light);
}  // namespace SoftGamma

// One quantity of a material over a face: a value or a texture, times a multiplier plus an addend. A single
// number stands in the first lane.
struct SoftChannel {
  // What texels mean.
  enum class Coding { Linear, Gamma, Direction };

  // At the pixels from (x, y) to the right; and, of a textured one, where these lie in the texture. Without a
  // mapping it shows the value.
  void Get(const SoftMapping* mapping, const SoftTriangle& triangle, int x, int y, int count,
           SoftLanes::Floats* values, SoftTriangle::Sample* places) const;

  SoftLanes::Floats value = {0, 0, 0, 1};  // in linear light
  SoftLanes::Floats multiplier = {1, 1, 1, 1}, addend = {};
  std::optional<SoftSampler> sampler;
  Coding coding = Coding::Linear;
  SoftMatrix transform;  // of the texture coordinates, after all others
  int parameter = -1;    // by which the application knows it
};
