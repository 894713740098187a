#pragma once

#include "SoftLighting.h"
#include "SoftMaterial.h"

// Shades a physically based material ("PBR") pixel by pixel, in linear light, with one GGX lobe. All that it
// is given outlives it.
class SoftPhysicalShader {
 public:
  // The colour is that of the attributes; all is multiplied by its alpha.
  SoftPhysicalShader(const SoftPhysicalMaterial& material, const SoftLighting& lighting,
                     const SoftSight& sight, SoftLanes::Floats color, SoftAlpha alpha);

  // Where the texture of a channel lies.
  void SetMapping(int channel, const SoftMapping& mapping) {
    _mappings[channel] = std::make_unique<const SoftMapping>(mapping);
  }

  // As SoftShader::Shade. The light map, which may be null, has a factor for the light of each pixel.
  void Shade(const SoftTriangle& triangle, int x, int y, int count, const SoftLanes::Floats* lightMap,
             uint32_t* colors) const;

 private:
  struct Pixel;

  SoftLanes::Floats Light(const Pixel& pixel, SoftLanes::Floats factor,
                          std::span<const SoftLighting::Light* const> lights) const;

  const SoftPhysicalMaterial& _material;
  const SoftLighting& _lighting;
  const SoftSight& _sight;
  SoftLanes::Floats _color;
  SoftAlpha _alpha;
  std::unique_ptr<const SoftMapping> _mappings[SoftPhysicalMaterial::ChannelCount];  // null for the values
};
