/*
 * Shades runs of pixels of one triangle. Shade evaluates the channels of the material for the
 * whole run, estimates how strong highlights can get to choose the lights, then works out each
 * pixel on its own. There the channels become a Pixel with a diffuse colour and a head-on
 * reflection, Light sums sky or ambient light and the chosen lights over it, and emission is
 * added. Transparency and coverage go into alpha last, before the tone is applied and the colour
 * packed.
 */
#include "SoftPhysicalShader.h"

#include <algorithm>
#include <cmath>

#include "SoftColor.h"

using namespace SoftLanes;
using enum SoftPhysicalMaterial::Channel;

namespace {

constexpr Floats Ones = {1, 1, 1, 1};
// Lights have no size: a sharper highlight would fall between the pixels.
constexpr float LeastRoughness = 0.14f;

using SoftLanes::Saturate;

// What is no number gives 0.
float Saturate(float value) {
  return value > 0 ? std::min(value, 1.0f) : 0;
}

float GetLargest(Floats color) {
  return std::max({color[0], color[1], color[2]});
}

// Blending can't tint what lies behind glass: the deeper its colour, the more of that shows in its place.
float GetClarity(Floats color) {
  // Runs from 0.5 for a colour that lacks a primary to 1 for greys, with black as 1 to avoid a
  // division by zero: (0.8, 0.4, 0.2) gives (1 + 0.25) / 2 = 0.625.
  const float largest = GetLargest(color);
  return largest > 0 ? (1 + std::min({color[0], color[1], color[2]}) / largest) / 2 : 1;
}

float GetFresnelWeight(float cosine) {
  const float rest = 1 - cosine, square = rest * rest;
  return square * square * rest;
}

// The GGX distribution with its height-correlated visibility, times pi as the units of lights ask.
float GetLobe(float width, float toLight, float toEye, float toHalf) {
  const float square = width * width, spread = toHalf * toHalf * (square - 1) + 1;
  const auto shadowing = [&](float a, float b) { return a * std::sqrt(b * b * (1 - square) + square); };
  return square / (spread * spread) * 0.5f / (shadowing(toLight, toEye) + shadowing(toEye, toLight));
}

// With the cosine that it is seen by.
float GetHighestLobe(float roughness) {
  const float width = roughness * roughness;
  // This is GetLobe with all three cosines at 1, where the distribution is 1 / (width * width) and
  // the visibility 0.5 / 2. The least roughness of 0.14 gives about 651, a roughness of 1 gives
  // 0.25.
  return 0.25f / (width * width);
}

// A mirror in even light has no shape, so reflections show the ambient light as a bright sky over a dark
// ground. Rough surfaces see the mean, which is 1.
float GetSurroundings(float height, float roughness) {
  // The horizon is a ramp that widens with roughness. A perfect mirror that reflects what is
  // straight above gets 1.45, straight below 0.55.
  const float side = std::clamp(height / (0.04f + roughness), -1.0f, 1.0f);
  return 1 + side * (0.9f - 0.45f * std::abs(height)) * (1 - roughness * roughness);
}

// The axes of a normal map follow the texture over the surface.
Floats Bend(Floats normal, Floats direction, const SoftTriangle::Sample& point,
            const SoftTriangle::Sample& place) {
  const float determinant = place.perX[0] * place.perY[1] - place.perY[0] * place.perX[1];
  // Where the texture does not spread over the screen there are no axes to bend along; the negated
  // test lets NaN end here too.
  if (!(std::abs(determinant) > 0)) return normal;
  // Takes off the part along the normal. Of the determinant only the sign matters, as the length
  // is normalised away; it keeps the axes right for mirrored textures.
  const auto getAxis = [&](Floats along) {
    return Normalize((along - normal * Dot(along, normal)) / determinant);
  };
  const Floats alongU = getAxis(point.perX * place.perY[1] - point.perY * place.perX[1]);
  const Floats alongV = getAxis(point.perY * place.perX[0] - point.perX * place.perY[0]);
  return Normalize(alongU * direction[0] + alongV * direction[1] + normal * direction[2]);
}

}  // namespace

struct SoftPhysicalShader::Pixel {
  Floats point, normal, toEye;
  Floats diffuse;
  Floats headOn;  // what is reflected there, and at the rim
  float grazing;
  float roughness;

  Floats GetReflected(float cosine, float atRim) const {
    return headOn + (std::max(atRim, GetLargest(headOn)) - headOn) * GetFresnelWeight(cosine);
  }
  Floats GetMirrored() const { return GetReflected(Saturate(Dot(normal, toEye)), grazing * (1 - roughness)); }
};

SoftPhysicalShader::SoftPhysicalShader(const SoftPhysicalMaterial& material, const SoftLighting& lighting,
                                       const SoftSight& sight, Floats color, SoftAlpha alpha)
    : _material(material),
      _lighting(lighting),
      _sight(sight),
      _color(material.usesAttributeColor ? SoftGamma::DecodePixel(color) : color),
      _alpha(alpha) {}

inline Floats SoftPhysicalShader::Light(const Pixel& pixel, Floats factor,
                                        std::span<const SoftLighting::Light* const> lights) const {
  if (!_lighting.isOn) return (pixel.diffuse + pixel.headOn) * factor;
  // A bent normal may lean away from the eye, and GetLobe can't do with a cosine below 0.
  const float toEye = std::max(Dot(pixel.normal, pixel.toEye), 1e-3f);
  const float height = 2 * toEye * pixel.normal[1] - pixel.toEye[1];  // of the mirrored sight
  const SoftSkyLight& sky = _lighting.sky;
  Floats sum = sky ? pixel.diffuse * sky.GetDiffuse(pixel.normal) +
                         pixel.GetMirrored() * sky.GetReflection(pixel.normal, pixel.toEye, pixel.roughness)
                   : _lighting.ambient *
                         (pixel.diffuse + pixel.GetMirrored() * GetSurroundings(height, pixel.roughness));
  const float roughness = std::max(pixel.roughness, LeastRoughness);
  for (const SoftLighting::Light* const light : lights) {
    Floats direction;
    const float share = light->Reach(pixel.point, pixel.normal, direction);
    if (share > 0) sum += light->color * pixel.diffuse * (share * Dot(pixel.normal, direction));
    const float mirrored = light->Mirror(share, direction), toLight = Dot(pixel.normal, direction);
    if (!(mirrored > 0 && toLight > 0)) continue;
    const Floats half = Normalize(direction + pixel.toEye);
    const float lobe = GetLobe(roughness * roughness, toLight, toEye, Saturate(Dot(pixel.normal, half)));
    sum += light->specular * pixel.GetReflected(Saturate(Dot(half, pixel.toEye)), pixel.grazing) *
           (lobe * mirrored * toLight);
  }
  // The light map dims ambient light and lights alike; emission is added by Shade afterwards and
  // escapes it.
  return sum * factor;
}

void SoftPhysicalShader::Shade(const SoftTriangle& triangle, int x, int y, int count, const Floats* lightMap,
                               uint32_t* colors) const {
  constexpr int MostPixels = SoftRaster::Painter::MostPixels;
  static_assert(Normal == ChannelCount - 1, "its places are those that stay");
  // The channels share this array in turn, and Bend needs the places of the normal map, so Normal
  // must stay the last channel. A run may have at most MostPixels pixels.
  SoftTriangle::Sample places[MostPixels];
  Floats values[ChannelCount][MostPixels];
  // Asks the first corner only, which answers for the whole triangle; null stands for a channel
  // without places.
  const auto find = [&](int channel) {
    const SoftMapping* const mapping = _mappings[channel].get();
    return mapping && mapping->HasPlace(triangle.corners[0].vertex) ? mapping : nullptr;
  };
  for (int channel = 0; channel < ChannelCount; ++channel)
    _material.channels[channel].Get(find(channel), triangle, x, y, count, values[channel], places);
  const bool isBent = find(Normal);
  const bool hasBaseTexture = find(BaseColor);
  const SoftTriangle::Run points = _sight.GetPoints(triangle, x, y),
                          normals = _sight.GetNormals(triangle, x, y);
  float gloss = 0;
  for (int i = 0; i < count; ++i) {
    // Metals reflect their base colour, so metallic stands for their share. A reflectance of 0.04
    // at roughness 0.5 gives 0.04 * 4 = 0.16.
    const float mirrored = std::max(values[Metallic][i][0], GetLargest(values[Reflectance][i]));
    gloss = std::max(gloss, mirrored * GetHighestLobe(std::max(values[Roughness][i][0], LeastRoughness)));
  }
  const auto lights = _lighting.FindLights(points.At(0).value, points.At(count - 1).value, gloss, nullptr);

  for (int i = 0; i < count; ++i) {
    const auto get = [&](int channel) { return Saturate(values[channel][i][0]); };
    Floats base = Saturate(values[BaseColor][i]);
    const float cover = get(Opacity) * (_material.usesBaseAlpha && hasBaseTexture ? base[3] : 1) * _color[3];
    if (_material.usesAttributeColor) base = hasBaseTexture ? base * _color : _color;

    Pixel pixel;
    const SoftTriangle::Sample point = points.At(i);
    pixel.point = point.value;
    pixel.toEye = _sight.GetWayToEye(point.value);
    pixel.normal = SoftSight::GetSeenNormal(normals.At(i).value, pixel.toEye);
    if (isBent) pixel.normal = Bend(pixel.normal, values[Normal][i], point, places[i]);

    const float metallic = get(Metallic);
    const Floats reflectance = Saturate(values[Reflectance][i]) * get(Specular);
    pixel.headOn = reflectance + (base - reflectance) * metallic;
    // Nothing real reflects less than 2 %: what does is meant to be matt, at the rim too.
    pixel.grazing = Saturate(50 * GetLargest(pixel.headOn));
    pixel.roughness = get(Roughness);
    const float clear =
        _alpha == SoftAlpha::Blends ? get(Transparency) * (1 - metallic) * GetClarity(base) : 0;
    // Since clear is at most 1 - metallic, the first factor can't fall below 0. A transparency of
    // 0.8 with clarity 0.625 and no metal makes clear 0.5, and under a reflectance of 0.04 the
    // diffuse part is base * 0.5 * 0.96 = base * 0.48.
    pixel.diffuse = base * (1 - metallic - clear) * (1 - GetLargest(reflectance));

    Floats light = Light(pixel, lightMap ? lightMap[i] : Ones, lights) + values[Emission][i];
    // A highlight hides what lies behind it.
    const float solid =
        clear > 0 ? Saturate(std::max(1 - clear * (1 - GetLargest(pixel.GetMirrored())), GetLargest(light)))
                  : 1;
    // Makes up for the weight that alpha has in blending: light of 0.3 at a solidity of 0.5
    // becomes 0.6, and half of that is 0.3 again. The alpha lane is set only afterwards, as the
    // division runs over all lanes.
    light /= std::max(solid, 1e-6f);
    light[3] = Saturate(solid * cover);
    colors[i] = UseAlpha(ToColor(_lighting.tone.Show(light)), _alpha);
  }
}
