#pragma once

#include "SoftMaterial.h"

// Combines the lit colour of a face with the texture of a legacy material.
class SoftTextureShader {
 public:
  // The material has a texture, and outlives the shader.
  SoftTextureShader(const SoftLegacyMaterial& material, const SoftMapping& mapping, SoftAlpha alpha)
      : _material(material), _mapping(mapping), _alpha(alpha) {}

  bool IsNeededAt(size_t vertex) const { return _mapping.HasPlace(vertex); }
  // To the lit colours of the pixels from (x, y) to the right.
  void Apply(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const;

 private:
  SoftLanes::Floats Combine(SoftLanes::Floats surface, SoftLanes::Floats texel) const;

  const SoftLegacyMaterial& _material;
  const SoftMapping _mapping;
  SoftAlpha _alpha;
};
