/*
 * Colours runs of pixels of a triangle from its own colours and a texture. Shade maps the pixels
 * to places in the texture, samples there, lets Combine join both by the texture function of the
 * material, and settles the alpha last.
 */
#include "SoftTextureShader.h"

#include "SoftColor.h"

using namespace SoftLanes;

namespace {

SoftSampler MakeSampler(const QORGraphicMaterial& material, std::shared_ptr<const SoftTexture> texture) {
  QORTextureFilter magnification, minification;
  material.GetTextureFilter(magnification, minification);
  return {std::move(texture), magnification, minification, material.GetTextureWrapping(QORComposanteS),
          material.GetTextureWrapping(QORComposanteT)};
}

inline Floats WithAlphaOf(Floats color, Floats other) {
  return Lane < 3 ? color : other;
}

}  // namespace

SoftTextureShader::SoftTextureShader(const QORGraphicMaterial& material,
                                     std::shared_ptr<const SoftTexture> texture, Alpha alpha)
    : _sampler(MakeSampler(material, std::move(texture))),
      _function(material.GetTextureFunction()),
      _alpha(alpha) {
  float red = 1, green = 1, blue = 1;
  material.GetColor(QORTextureColor, red, green, blue);
  _color = Floats{red, green, blue, 1};
}

inline Floats SoftTextureShader::Combine(Floats surface, Floats texel) const {
  switch (_function) {
    case QORTextureDecal:
      // Moves the surface towards the texel by the texel's alpha: 0.2 and 0.8 at an alpha of 0.25
      // give 0.35. The surface keeps its own alpha.
      return WithAlphaOf(surface + (texel - surface) * texel[3], surface);
    case QORTextureBlend:
      return WithAlphaOf(surface + (_color - surface) * texel, surface * texel);
    case QORTextureReplace:
      return _sampler.HasAlpha() ? texel : WithAlphaOf(texel, surface);
    default:
      return surface * texel;
  }
}

void SoftTextureShader::Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const {
  // Room for one run, so count must not exceed MostPixels.
  SoftTriangle::Sample places[SoftRaster::Painter::MostPixels];
  Floats texels[SoftRaster::Painter::MostPixels];
  _mapping.Map(triangle, x, y, count, places);
  _sampler.Sample(places, count, texels);
  // Puts the surface colours into the output, where the loop reads each before it overwrites it.
  triangle.GetColors(x, y, count, colors);
  for (int i = 0; i < count; ++i) {
    const uint32_t color = ToColor(Combine(ToChannels(colors[i]), texels[i]));
    // An alpha of 127 clears the pixel to 0, while 128 makes it opaque.
    const bool isCut = _alpha == Alpha::Cuts && SoftColor::GetAlpha(color) < 128;
    colors[i] = _alpha == Alpha::Blends ? color : isCut ? 0 : color | SoftColor::Opaque;
  }
}
