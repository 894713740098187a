#include "SoftShading.h"

#include <algorithm>

#include "SoftGeometry.h"
#include "SoftLook.h"
#include "materials/QORGraphicMaterial.h"

namespace {

uint32_t GetOwnAlpha(const SoftLook& look, QORVizElementType type) {
  constexpr uint32_t DefaultTransparentAlpha = 179;
  const uint32_t alpha = SoftColor::ToByte(look.color[3]);
  // A transparent element whose colour comes from the colour map has no alpha of its own.
  const bool isMapped = look.attributes.GetColor() != QORGraphicAttributeSet::RGBAColor;
  return type == QORVizTransparentElements && alpha == 255 && isMapped ? DefaultTransparentAlpha : alpha;
}

SoftSurface GetSurface(const SoftLook& look, uint32_t alpha) {
  SoftSurface surface;
  surface.alpha = alpha;
  float ambient = look.ambient, diffuse = look.diffuse, specular = 0;
  const QORGraphicMaterial* const material = look.material;
  if (material && material->GetMaterialPropertiesActivation()) {
    material->GetColor(QORAmbientColor, surface.ambient[0], surface.ambient[1], surface.ambient[2]);
    material->GetColor(QORDiffuseColor, surface.diffuse[0], surface.diffuse[1], surface.diffuse[2]);
    material->GetColor(QORSpecularColor, surface.specular[0], surface.specular[1], surface.specular[2]);
    ambient = material->GetCoefficient(QORAmbientCoefficient);
    diffuse = material->GetCoefficient(QORDiffuseCoefficient);
    specular = material->GetCoefficient(QORSpecularCoefficient);
    constexpr float SharpestGloss = 128;
    surface.shininess = material->GetCoefficient(QORShininess) * SharpestGloss;
    if (const float transparency = material->GetCoefficient(QORTransparency); transparency > 0)
      surface.alpha = SoftColor::ToByte((1 - transparency) * look.alphaFactor);
  } else {
    std::copy_n(look.color, 3, surface.ambient);
    std::copy_n(look.color, 3, surface.diffuse);
  }
  for (int i = 0; i < 3; ++i) {
    surface.ambient[i] *= look.ambientLight[i] * ambient;
    surface.diffuse[i] *= (1 - look.ambientLight[i]) * diffuse;
    surface.specular[i] *= specular;
  }
  return surface;
}

}  // namespace

void SoftShading::SetLook(const SoftLook& look, QORVizElementType type, bool isTypeLit) {
  // Without diffuse light the colours of the picture are identifiers that somebody wants back.
  const bool isShaded = isTypeLit && look.diffuse != 0;
  const SoftSurface surface = GetSurface(look, GetOwnAlpha(look, type));
  _geometry.SetLit(isShaded && look.isLit);
  _geometry.SetSurface(surface);
  _geometry.SetFaceColor(SoftColor::FromRGB(look.color, surface.alpha));
}
