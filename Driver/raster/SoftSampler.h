#pragma once

#include <memory>

#include "SoftShader.h"
#include "SoftTexture.h"
#include "textures/QORVisuTextureParameters.h"

class VisMaterialTextureSampler;

// A texture with its filters (bilinear, mipmaps) and wraps.
class SoftSampler {
 public:
  // The border is black, and clear where the texture has an alpha.
  SoftSampler(std::shared_ptr<const SoftTexture> texture, QORTextureFilter magnification,
              QORTextureFilter minification, QORTextureWrapping wrappingS, QORTextureWrapping wrappingT);
  // Without the transform.
  SoftSampler(std::shared_ptr<const SoftTexture> texture, const VisMaterialTextureSampler& sampler);

  bool HasAlpha() const { return _texture->HasAlpha(); }
  // The colours, from 0 to 1, at places whose first two numbers are texture coordinates.
  void Sample(const SoftTriangle::Sample* places, int count, SoftLanes::Floats* colors) const;

 private:
  enum class Levels { First, Nearest, Mixed };

  struct Colors;

  // These work on four pixels, one a lane.
  void SampleFour(const SoftTriangle::Sample* const (&places)[SoftLanes::Lanes], Colors& colors) const;
  void AddLevel(SoftLanes::Ints level, SoftLanes::Floats s, SoftLanes::Floats t, SoftLanes::Ints isLinear,
                SoftLanes::Floats share, Colors& colors) const;

  std::shared_ptr<const SoftTexture> _texture;
  bool _magnifiesLinearly, _minifiesLinearly;
  Levels _levels;
  QORTextureWrapping _wrappings[2];
  bool _mirrorsOnce[2] = {};  // about 0, before the wrapping
  SoftLanes::Floats _border = {};
  float _width, _height;  // in texels
};
