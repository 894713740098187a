/*
 * Colours runs of pixels with a material, either as the faces' own layer or as a decal laid over
 * them. The constructor of the layer picks a physical shader or a texture for legacy colours, and
 * Shade follows that choice. A decal first masks the run by its shape, then lets its layer colour
 * a separate buffer and blends that over the colours already there.
 */
#include "SoftLayer.h"

#include <algorithm>
#include <cmath>

using namespace SoftLanes;

SoftLayer::SoftLayer(std::shared_ptr<const SoftMaterial> material, const SoftLighting& lighting,
                     const SoftSight& sight, Floats color, SoftAlpha alpha, const Placer& place)
    : _material(std::move(material)) {
  SoftMapping mapping;
  if (const SoftLegacyMaterial& legacy = _material->legacy; !_material->physical && legacy.sampler) {
    if (place(legacy.parameter, legacy.transform, mapping)) _textured.emplace(legacy, mapping, alpha);
  }
  if (!_material->physical) return;
  _physical.emplace(*_material->physical, lighting, sight, color, alpha);
  // The index counts channels without a sampler as well, so that a mapping reaches the channel it
  // belongs to.
  for (int i = 0; const SoftChannel& channel : _material->physical->channels) {
    if (channel.sampler && place(channel.parameter, channel.transform, mapping))
      _physical->SetMapping(i, mapping);
    ++i;
  }
}

void SoftLayer::Shade(const SoftTriangle& triangle, int x, int y, int count, const Floats* lightMap,
                      uint32_t* colors) const {
  // The physical shader takes the light map itself, so the factor below must not be applied again.
  if (_physical) return _physical->Shade(triangle, x, y, count, lightMap, colors);
  if (_textured) _textured->Apply(triangle, x, y, count, colors);
  // Legacy colours are not in linear light.
  for (int i = 0; lightMap && i < count; ++i)
    colors[i] = ToColor(ToChannels(colors[i]) * SoftGamma::EncodePixel(lightMap[i]));
}

void SoftDecal::Shade(const SoftTriangle& triangle, int x, int y, int count, const Floats* lightMap,
                      const SoftSight& sight, uint32_t* colors) const {
  constexpr int MostPixels = SoftRaster::Painter::MostPixels;
  // The faces of a part that the box just holds lie in its sides, but for rounding.
  constexpr float Reach = HalfSize * 1.0001f;
  const SoftTriangle::Run points = triangle.GetPoints(modelToBox, x, y);
  bool isInside[MostPixels];
  for (int i = 0; i < count; ++i) {
    const Floats point = points.At(i).value, squares = point * point;
    // Squares are compared, which saves roots. At (0.3, 0.4, 0.1) a cylinder has 0.25 and holds
    // the point, while a sphere has 0.26 and doesn't.
    const float across = shape == Shape::Box ? std::max(squares[0], squares[1]) : squares[0] + squares[1];
    isInside[i] =
        (shape == Shape::Sphere ? across + squares[2] : std::max(across, squares[2])) <= Reach * Reach;
  }
  if (std::count(isInside, isInside + count, true) == 0) return;

  uint32_t own[MostPixels];
  if (layer->NeedsLitColors()) {
    const SoftTriangle::Run normals = sight.GetNormals(triangle, x, y);
    for (int i = 0; i < count; ++i)
      own[i] = surface.GetColor(isLit ? Normalize(normals.At(i).value) : Floats{0, 0, 1, 0});
  }
  layer->Shade(triangle, x, y, count, lightMap, own);
  for (int i = 0; i < count; ++i) {
    const Floats below = ToChannels(colors[i]), above = ToChannels(own[i]);
    // What is cut out of the face stays so.
    if (!isInside[i] || below[3] == 0) continue;
    // Two alphas of 0.5 give 0.75, and the decal's colour weighs 0.5 / 0.75. As below[3] isn't 0
    // here, neither is the divisor.
    const float alpha = above[3] + below[3] * (1 - above[3]);
    Floats mixed = below + (above - below) * (above[3] / alpha);
    mixed[3] = alpha;
    colors[i] = ToColor(mixed);
  }
}
