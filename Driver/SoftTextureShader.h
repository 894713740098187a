#pragma once

#include "SoftMapping.h"
#include "SoftSampler.h"
#include "materials/QORGraphicMaterial.h"

// Combines the lit colour of a face with the texture of a graphic material.
class SoftTextureShader final : public SoftShader {
 public:
  // What becomes of the alpha that results.
  enum class Alpha { Ignored, Blends, Cuts };

  SoftTextureShader(const QORGraphicMaterial& material, std::shared_ptr<const SoftTexture> texture,
                    Alpha alpha);

  SoftMapping& GetMapping() { return _mapping; }
  void Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const override;

 private:
  SoftLanes::Floats Combine(SoftLanes::Floats surface, SoftLanes::Floats texel) const;

  SoftSampler _sampler;
  SoftMapping _mapping;
  QORTextureFunction _function;
  SoftLanes::Floats _color;
  Alpha _alpha;
};
