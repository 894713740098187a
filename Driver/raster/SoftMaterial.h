#pragma once

#include <array>
#include <memory>

#include "SoftChannel.h"
#include "materials/QORGraphicMaterial.h"

class QORIPhysicalMaterial;
class VisMaterial;

// What is drawn of a legacy material, or of a "Visu.Basic" one.
struct SoftLegacyMaterial {
  SoftLegacyMaterial() = default;
  explicit SoftLegacyMaterial(const QORGraphicMaterial& material);

  bool isActive = false;                      // else the colour is that of the attributes
  float colors[3][3] = {};                    // by QORColorType
  float coefficients[QORShininess + 1] = {};  // by QORCoefficientType
  std::optional<SoftSampler> sampler;
  QORTextureFunction function = QORTextureModulate;
  SoftLanes::Floats textureColor = {1, 1, 1, 1};
  SoftMatrix transform;  // of the texture coordinates, after all others
  int parameter = -1;    // by which the application knows the texture
};

// What is drawn of a physically based material: a diffuse layer under one specular lobe.
struct SoftPhysicalMaterial {
  enum Channel {
    BaseColor,
    Reflectance,  // what the surface reflects head-on, unless it is a metal
    Specular,     // the strength of that reflection
    Metallic,
    Roughness,
    Emission,
    Transparency,
    Opacity,
    Normal,
    ChannelCount
  };

  std::array<SoftChannel, ChannelCount> channels;
  bool usesBaseAlpha = false;
  bool usesAttributeColor = false;
};

// A material of any kind in the terms of the driver. It holds its textures, and no reference on its source.
struct SoftMaterial {
  SoftMaterial() = default;
  explicit SoftMaterial(const QORGraphicMaterial& material);
  // Its performance material.
  explicit SoftMaterial(const VisMaterial& material);
  // Whether reading it takes long enough to keep the result for a frame.
  static bool IsDear(const QORGraphicMaterial& material) {
    return material.GetMatType() == REVisMaterial || material.GetMatType() == REPhysicalMaterial;
  }
  // Else it shows that of the attributes.
  bool HasOwnColor() const { return physical ? !physical->usesAttributeColor : legacy.isActive; }
  // How little one sees through it, from 0 to 1, by its values alone.
  float GetSolidity() const;

  SoftLegacyMaterial legacy;
  std::unique_ptr<SoftPhysicalMaterial> physical;  // takes the place of the other
  SoftMapping mapping;                             // its own, for where the application has none
  float alpha = 1;
  std::optional<bool> hidesBackFaces;  // whatever the support says
};
