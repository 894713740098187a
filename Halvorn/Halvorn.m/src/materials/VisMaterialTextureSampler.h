#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "ambiance/QORVisColor.h"

class QOR3x3Matrix;

// How the texture of a material's parameter is read. A new one is trilinear and repeats.
class QOR_EXPORT VisMaterialTextureSampler {
 public:
  enum Filtering : int32_t {
    eNearest = 0,
    eLinear = 1,
    eNone = 2,  // between levels: only the first is used; within one: as eLinear
    NB_FILTERING
  };
  enum Wrapping : int32_t { eRepeat = 0, eClampToEdge, eClampToBorder, eMirror, eMirrorOnce, NB_WRAPPING };
  // U axis, V axis and origin.
  using Components = std::array<float, 6>;
  static constexpr Components Identity = {1, 0, 0, 1, 0, 0};

  // Of the texture coordinates; the identity when there is none.
  QOR3x3Matrix GetTransform() const;
  const Components& GetTransformComponents() const { return _transform ? *_transform : Identity; }
  bool HasTransform() const { return _transform.has_value(); }
  static Components GetComponents(const QOR3x3Matrix& transform);

  // Leaves out the wrapping along W. No transform is not the same as the identity.
  bool operator==(const VisMaterialTextureSampler& other) const;

  Filtering minFilter = eLinear;
  Filtering magFilter = eLinear;
  Filtering mipFilter = eLinear;
  Wrapping wrapU = eRepeat;
  Wrapping wrapV = eRepeat;
  Wrapping wrapW = eRepeat;
  QORVisColorf borderColor;

 protected:
  std::optional<Components> _transform;
};

// For the services that put a transform into a sampler; hosts give theirs to the material application.
class QOR_EXPORT VisMaterialTextureSamplerWithTransform : public VisMaterialTextureSampler {
 public:
  explicit VisMaterialTextureSamplerWithTransform(const QOR3x3Matrix& transform) { SetTransform(transform); }
  explicit VisMaterialTextureSamplerWithTransform(const VisMaterialTextureSampler& sampler)
      : VisMaterialTextureSampler(sampler) {}

  void SetTransform(const QOR3x3Matrix& transform) { _transform = GetComponents(transform); }
  void SetTransform(const Components& components) { _transform = components; }
};
