/*
 * Textures a run of lit pixels in place: it maps them onto the texture, samples them together, and
 * joins each texel to its colour by the material's function before alpha is used.
 */
#include "SoftTextureShader.h"

using namespace SoftLanes;

namespace {

inline Floats WithAlphaOf(Floats color, Floats other) {
  return Lane < 3 ? color : other;
}

}  // namespace

inline Floats SoftTextureShader::Combine(Floats surface, Floats texel) const {
  switch (_material.function) {
    case QORTextureDecal:
      // A texel of 0.4 with alpha 0.25 over a surface of 0.8 gives 0.7.
      return WithAlphaOf(surface + (texel - surface) * texel[3], surface);
    case QORTextureBlend:
      return WithAlphaOf(surface + (_material.textureColor - surface) * texel, surface * texel);
    case QORTextureReplace:
      return _material.sampler->HasAlpha() ? texel : WithAlphaOf(texel, surface);
    default:
      return surface * texel;
  }
}

void SoftTextureShader::Apply(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const {
  // Without a place on the texture, colours stay as lit. The arrays limit count to MostPixels.
  if (!_mapping.HasPlace(triangle.corners[0].vertex)) return;
  SoftTriangle::Sample places[SoftRaster::Painter::MostPixels];
  Floats texels[SoftRaster::Painter::MostPixels];
  _mapping.Map(triangle, x, y, count, places);
  _material.sampler->Sample(places, count, texels);
  for (int i = 0; i < count; ++i)
    colors[i] = UseAlpha(ToColor(Combine(ToChannels(colors[i]), texels[i])), _alpha);
}
