#pragma once

#include <functional>
#include <memory>

#include "SoftPhysicalShader.h"
#include "SoftShades.h"
#include "SoftTextureShader.h"

// A material on the faces at hand: their own, or that of a decal.
class SoftLayer {
 public:
  // Fills in where the texture of a parameter lies, which its sampler moves last. False without coordinates.
  using Placer = std::function<bool(int parameter, const SoftMatrix& sampler, SoftMapping& mapping)>;

  // Lighting and sight outlive it. The colour is that of the attributes, with the alpha of all.
  SoftLayer(std::shared_ptr<const SoftMaterial> material, const SoftLighting& lighting,
            const SoftSight& sight, SoftLanes::Floats color, SoftAlpha alpha, const Placer& place);

  // False when it has nothing to add to the lit colours of the faces.
  bool IsNeeded() const { return _physical || _textured; }
  bool IsNeededAt(size_t vertex) const { return _textured && _textured->IsNeededAt(vertex); }
  // Whether it starts from those colours.
  bool NeedsLitColors() const { return !_physical; }
  // The light map, which may be null, has a factor in linear light for each pixel.
  void Shade(const SoftTriangle& triangle, int x, int y, int count, const SoftLanes::Floats* lightMap,
             uint32_t* colors) const;

 private:
  std::shared_ptr<const SoftMaterial> _material;
  std::optional<SoftPhysicalShader> _physical;
  std::optional<SoftTextureShader> _textured;
};

// A material that is projected along the third axis of a box on what lies in it.
struct SoftDecal {
  enum class Shape { Box, Cylinder, Sphere };
  static constexpr float HalfSize = 0.5f;

  // Lays its colours over those that are there.
  void Shade(const SoftTriangle& triangle, int x, int y, int count, const SoftLanes::Floats* lightMap,
             const SoftSight& sight, uint32_t* colors) const;

  SoftMatrix eyeToBox, modelToBox;
  SoftMatrix toTexture;  // from the box
  Shape shape = Shape::Box;
  SoftSurface surface;  // of a legacy material
  bool isLit = true;
  std::shared_ptr<const SoftLayer> layer;
};
