#include "SoftShading.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftGeometry.h"
#include "SoftLook.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "textures/QORTexturePixelImage.h"

namespace {

uint32_t GetOwnAlpha(const SoftLook& look, QORVizElementType type, bool isTextured) {
  constexpr uint32_t DefaultTransparentAlpha = 179;
  const uint32_t alpha = SoftColor::ToByte(look.color[3]);
  // Its texture alone may have put it among the transparent ones.
  if (isTextured && !look.attributes.Has(QORGraphicAttributeSet::Transparent)) return alpha;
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

SoftTextureShader::Alpha GetAlphaUse(QORVizElementType type) {
  using Alpha = SoftTextureShader::Alpha;
  if (type == QORVizAlphaTestedElements) return Alpha::Cuts;
  return type == QORVizTransparentElements ? Alpha::Blends : Alpha::Ignored;
}

// The planar projection has the planes of the material for its axes.
void TakeMapping(const QORGraphicMaterial& material, SoftMapping& mapping) {
  const QORMappingFunction function = material.GetMappingFunction();
  if (function == QORSphericalMapping) mapping.projection = VisMaterialEnum::eMappingSpherical;
  if (function == QORSphericalNormalizedMapping)
    mapping.projection = VisMaterialEnum::eMappingSphericalNormalized;
  if (function != QORPlanarMapping) return;
  mapping.projection = VisMaterialEnum::eMappingPlanar;
  for (const QORComposanteName axis : {QORComposanteS, QORComposanteT}) {
    float plane[4] = {};
    material.GetPlanar(axis, plane[0], plane[1], plane[2], plane[3]);
    for (int row = 0; row < 4; ++row) mapping.toProjector.m[row][axis] = plane[row];
  }
}

}  // namespace

void SoftShading::SetLook(const SoftLook& look, QORVizElementType type, bool isTypeLit) {
  // Without diffuse light the colours of the picture are identifiers that somebody wants back.
  const bool isShaded = isTypeLit && look.diffuse != 0;
  _material = look.material;
  QORTexturePixelImage* const image = _material && isShaded ? _material->GetTextureImage() : nullptr;
  _textured.reset();
  if (auto texture = image ? SoftTexture::Get(*image) : nullptr)
    _textured.emplace(*_material, std::move(texture), GetAlphaUse(type));
  _mappingChanged = true;

  const SoftSurface surface = GetSurface(look, GetOwnAlpha(look, type, _textured.has_value()));
  _geometry.SetLit(isShaded && look.isLit);
  _geometry.SetSurface(surface);
  _geometry.SetFaceColor(SoftColor::FromRGB(look.color, surface.alpha));
}

// Texture coordinates.

void SoftShading::SetApplication(const VisMaterialApplication* application) {
  _application = application;
  _mappingChanged = true;
}

void SoftShading::SetUVTransform(const float* transform) {
  const double cosine = std::cos(transform[2]) * transform[3], sine = std::sin(transform[2]) * transform[3];
  auto& m = _uvTransform.m;
  m[0][0] = cosine, m[0][1] = sine;
  m[1][0] = -sine, m[1][1] = cosine;
  m[3][0] = transform[0], m[3][1] = transform[1];
  _mappingChanged = true;
}

void SoftShading::PushTextureMatrix(const SoftMatrix& matrix) {
  _textureMatrices.push_back(matrix * _textureMatrices.back());
  _mappingChanged = true;
}

void SoftShading::PopTextureMatrix() {
  if (_textureMatrices.size() > 1) _textureMatrices.pop_back();
  _mappingChanged = true;
}

void SoftShading::FindMapping(SoftMapping& mapping) const {
  mapping = {};
  if (_application) {
    const VisMappingOperatorInfo& info =
        _application->GetMapping(_application->GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default));
    mapping.toTexture = SoftMatrix(info.m_UVTransform);
    mapping.projection = info.m_ImplicitMOP;
    if (mapping.projection != VisMaterialEnum::eMappingNone)
      mapping.toProjector = SoftMatrix(info.m_Projection);
  }
  if (mapping.projection == VisMaterialEnum::eMappingNone) TakeMapping(*_material, mapping);
  mapping.toTexture = mapping.toTexture * _uvTransform * _textureMatrices.back();
}

// The default set stands in for one that the buffer lacks.
SoftCoordinates SoftShading::GetCoordinates(const QORVizVertexBuffer& buffer) const {
  using Set = QORVisTextureCoordinateSet;
  static const auto& defaultName = *new QORUnicodeString(Set::s_DefaultTCSet);
  static const auto& uvName = *new QORUnicodeString(Set::s_LegacyUVSet);
  static const unsigned defaultKey = defaultName.ComputeHashKey(), uvKey = uvName.ComputeHashKey();
  const Set* set = _setKey == uvKey ? buffer.GetTextureCoordinateSetConst(uvName) : nullptr;
  const unsigned extraCount =
      _setKey.value_or(defaultKey) != defaultKey ? buffer.GetNumberOfExtraTextureCoordinateSets() : 0;
  for (unsigned i = 0; i < extraCount && !set; ++i) {
    const Set* const extra = buffer.GetExtraTextureCoordinateSetConst(i);
    if (extra && _setKey == extra->GetIdentifier().ComputeHashKey()) set = extra;
  }
  if (!set || !set->HasCoordinates()) set = buffer.GetTextureCoordinateSetConst(defaultName);
  if (!set) return {};
  return {set->GetCoordinates(), set->GetDimension(), set->GetNumberOfVertices()};
}

SoftMapping& SoftShading::NeedMapping() {
  SoftMapping& mapping = _textured->GetMapping();
  if (std::exchange(_mappingChanged, false)) FindMapping(mapping);
  return mapping;
}

const SoftShader* SoftShading::PrepareShader(const QORVizVertexBuffer& buffer) {
  // It tells which set of coordinates is meant.
  NeedMapping();
  return PrepareShader(GetCoordinates(buffer), buffer.GetNumberOfVertices());
}

const SoftShader* SoftShading::PrepareShader(const SoftCoordinates& coordinates, size_t vertexCount) {
  SoftMapping& mapping = NeedMapping();
  mapping.coordinates = coordinates;
  return mapping.Covers(vertexCount) ? &*_textured : nullptr;
}
