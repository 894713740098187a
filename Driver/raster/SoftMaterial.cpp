/*
 * Translates application materials into the driver's own terms: channels with a value, multiplier,
 * addend and perhaps a texture, or legacy colours and coefficients. The constructor for graphic
 * materials branches on the type: what a VisMaterialHolder holds goes to the constructor for
 * VisMaterial, where ModelReader reads it by the rows of its model, physical materials go through
 * ReadPhysical, and the rest through SoftLegacyMaterial. Specular-glossiness input of both sources
 * ends in FinishSpecularGlossiness, which gives it the roughness form of the metallic model.
 * Whitening and scaling change what was read, so they must follow the reads. Empty holders leave
 * the defaults, which show the colour of the attributes.
 */
#include "SoftMaterial.h"

#include "geometry/QOR3x3Matrix.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/VisPhysicalMaterialReader.h"
#include "materialmodels/l_VisBasicMaterialModel.h"
#include "materialmodels/l_VisKVPBRModel.h"
#include "materialmodels/l_VisSpecularGlossinessModel.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialHelper.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"

using namespace SoftLanes;
using namespace VisMaterialValues;
using enum SoftPhysicalMaterial::Channel;
using Coding = SoftChannel::Coding;

namespace {

using Planes = float[2][4];

// The planar projection has the planes of the material for its axes.
SoftMapping GetMapping(QORMappingFunction function, const Planes& planes) {
  SoftMapping mapping;
  if (function == QORSphericalMapping) mapping.projection = VisMaterialEnum::eMappingSpherical;
  if (function == QORSphericalNormalizedMapping)
    mapping.projection = VisMaterialEnum::eMappingSphericalNormalized;
  if (function != QORPlanarMapping) return mapping;
  mapping.projection = VisMaterialEnum::eMappingPlanar;
  // SoftMatrix takes row vectors, so each plane becomes a column and the projected coordinate is
  // the plane equation at the point: the S plane (2, 0, 0, 1) sends the point (3, 0, 0) to 3 * 2 +
  // 1 = 7. The other two columns stay those of the identity.
  for (int axis = 0; axis < 2; ++axis)
    for (int row = 0; row < 4; ++row) mapping.toProjector.m[row][axis] = planes[axis][row];
  return mapping;
}

// Callers pass 1 as the fourth lane of values and multipliers and 0 for addends, so that it comes
// through the arithmetic unchanged.
Floats ToLanes(const auto& vector, float fourth) {
  return Floats{vector.x, vector.y, vector.z, fourth};
}

Floats ToLanes(float value, float fourth) {
  return Floats{value, value, value, fourth};
}

// Floating-point texels are linear already.
void SetTexture(SoftChannel& channel, std::shared_ptr<const SoftTexture> texture,
                const VisMaterialTextureSampler& sampler) {
  if (!texture) return;
  // Asked before the move below, which leaves the pointer empty. Only gamma coding is replaced;
  // directions stay directions.
  if (texture->IsLinear() && channel.coding == Coding::Gamma) channel.coding = Coding::Linear;
  channel.sampler.emplace(std::move(texture), sampler);
}

// Channels come out as value * multiplier + addend, so both terms must be scaled to scale the
// result: with multiplier 2, addend 0.5 and factor 3, a value of 1 gives 6 + 1.5 = 7.5, three
// times the former 2.5.
void Scale(SoftChannel& channel, Floats factors) {
  channel.multiplier *= factors;
  channel.addend *= factors;
}

// A texture stands in place of the colour, which files don't keep beside it: faces without coordinates are
// white.
void WhitenBelowTexture(SoftPhysicalMaterial& material) {
  if (material.channels[BaseColor].sampler) material.channels[BaseColor].value = Floats{1, 1, 1, 1};
}

// Texels of legacy materials show only as much as their alpha says, also on solid parts.
constexpr bool LegacyShowsByAlpha = true;

// What the two sources of specular-glossiness materials share, once their channels are read.
void FinishSpecularGlossiness(SoftPhysicalMaterial& material, float bumpScale, bool isPositiveY,
                              float alphaMultiplier) {
  auto& channels = material.channels;
  // Neither source has a channel for this strength, and the shader multiplies the reflectance by
  // it.
  channels[Specular].value[0] = 1;
  // Roughness holds glossiness until here. Negating both terms and then adding 1 gives 1 - (value
  // * multiplier + addend), so a glossiness of 0.8 becomes a roughness of 0.2. With the 1 added
  // first, it would be negated as well.
  Scale(channels[Roughness], Floats{} - 1);
  channels[Roughness].addend += 1;
  // The first two components tilt the normal, so scaling them sets the strength of the bumps; the
  // negative factor turns round the second axis of maps with the other convention.
  Scale(channels[Normal], Floats{bumpScale, isPositiveY ? bumpScale : -bumpScale, 1, 1});
  Scale(channels[BaseColor], Floats{1, 1, 1, alphaMultiplier});
}

// Reads a material by the rows of its model, or of the model that its effect builds on.
class ModelReader {
 public:
  // Both arguments are kept as references and must outlive the reader. The letter turns rows into
  // parameter indices, by which the values are then taken from the material.
  ModelReader(const VisMaterial& material, const l_VisMaterialModel& letter)
      : _material(material), _letter(letter) {}

  void ReadBasic(SoftMaterial& result) const {
    using Model = l_VisBasicMaterialModel;
    SoftLegacyMaterial& legacy = result.legacy;
    legacy.isActive = !GetInt(_material, Model::eUseGASColor);
    for (const auto& [type, row] : {std::pair(QORAmbientColor, Model::eAmbientColor),
                                    {QORDiffuseColor, Model::eDiffuseColor},
                                    {QORSpecularColor, Model::eSpecularColor}})
      _material.GetParameterValuesf(_letter.GetId(row), legacy.colors[type], 3);
    for (const auto& [type, row] : {std::pair(QORAmbientCoefficient, Model::eAmbientCoeff),
                                    {QORDiffuseCoefficient, Model::eDiffuseCoeff},
                                    {QORSpecularCoefficient, Model::eSpecularCoeff},
                                    {QORTransparency, Model::eTransparencyCoeff},
                                    {QORShininess, Model::eShininessCoeff}})
      legacy.coefficients[type] = Float(row);
    // Read serves for the sampler, transform and parameter only; the value, multiplier and addend
    // of this channel are dropped, as the legacy part has no place for them.
    SoftChannel texture = Read(Model::eTexture, Coding::Linear, LegacyShowsByAlpha);
    legacy.sampler = std::move(texture.sampler);
    legacy.transform = texture.transform;
    legacy.parameter = texture.parameter;
    legacy.function = VisMaterialHelper::ToLegacyTextureFunction(Int(Model::eTextureFunction));
    Planes planes = {};
    _material.GetParameterValuesf(_letter.GetId(Model::eProjectionPlaneS), planes[0], 4);
    _material.GetParameterValuesf(_letter.GetId(Model::eProjectionPlaneT), planes[1], 4);
    result.mapping =
        GetMapping(VisMaterialHelper::ToLegacyMappingFunction(Int(Model::eTextureMapping)), planes);
  }

  void ReadSpecularGlossiness(SoftPhysicalMaterial& result) const {
    using Model = l_VisSpecularGlossinessModel;
    auto& channels = result.channels;
    channels[BaseColor] = Read(Model::eDiffuse, Coding::Gamma, ShowsByAlpha());
    channels[Reflectance] = Read(Model::eFresnelCoefficient, Coding::Gamma);
    channels[Roughness] = Read(Model::eGlossiness, Coding::Linear);
    channels[Emission] = Read(Model::eEmissive, Coding::Gamma);
    channels[Transparency] = Read(Model::eTransparency, Coding::Linear);
    channels[Opacity] = Read(Model::eOpacity, Coding::Linear);
    channels[Normal] = Read(Model::eNormalMap, Coding::Direction);
    FinishSpecularGlossiness(result, GetModifiedFloat(_material, _letter.GetId(Model::eBumpScale)),
                             Int(Model::eNormalMapConventionPositiveY),
                             Float(Model::eDiffuseAlphaMultiplier));
  }

  void ReadMetallicRoughness(SoftPhysicalMaterial& result) const {
    using Model = l_VisKVPBRModel;
    auto& channels = result.channels;
    channels[BaseColor] = Read(Model::eAlbedo, Coding::Gamma, ShowsByAlpha());
    channels[Reflectance] = Read(Model::eSpecularTint, Coding::Gamma);
    channels[Specular] = Read(Model::eSpecular, Coding::Linear);
    channels[Metallic] = Read(Model::eMetallic, Coding::Linear);
    channels[Roughness] = Read(Model::eRoughness, Coding::Linear);
    channels[Emission] = Read(Model::eEmissionColor, Coding::Gamma);
    channels[Transparency] = Read(Model::eTransparency, Coding::Linear);
    channels[Opacity] = Read(Model::eCutoutOpacity, Coding::Linear);
    channels[Normal] = Read(Model::eNormal, Coding::Direction);
    // This equals (n - 1) / (n + 1) with n in one place only, so that no infinity is divided by
    // another. An index of 1.5 gives 1 - 2 / 2.5 = 0.2, whose square 0.04 scales the reflectance;
    // indices below 1 count as 1 and reflect nothing.
    const float amplitude = 1 - 2 / (std::max(Float(Model::eIOR), 1.0f) + 1);  // also of an infinite index
    Scale(channels[Reflectance], Floats{} + amplitude * amplitude);
    Scale(channels[Emission], Floats{} + Float(Model::eEmissionValue));
  }

 private:
  float Float(int row) const { return GetFloat(_material, _letter.GetId(row)); }
  int Int(int row) const { return GetInt(_material, _letter.GetId(row)); }
  bool ShowsByAlpha() const { return GetInt(_material, l_VisMaterialModel::eUseAlphaDiffuseChannel); }

  // Builds one channel: its constant first, then the modifiers, then the texture if one is drawn.
  // A row of type texture has no constant and keeps the default value of the channel.
  SoftChannel Read(int row, Coding coding, bool showsByAlpha = false) const {
    SoftChannel channel;
    const int index = channel.parameter = _letter.GetId(row);
    const VisMaterialParameter& parameter = _letter.GetParam(index);
    const bool isSingle = parameter.GetNumberOfElements() == 1;
    channel.coding = coding;
    if (parameter.GetType() != VisMaterialParameter::eTexture)
      channel.value =
          isSingle ? ToLanes(GetFloat(_material, index), 1) : ToLanes(GetColor(_material, index), 1);
    if (coding == Coding::Gamma) channel.value = SoftGamma::Decode(channel.value);
    // Parameters without modifiers keep these neutral ones. For a single number only x is written,
    // so the modifier acts on the first lane alone, which is the one that GetSolidity reads.
    QORMathVectorf multiplier(1, 1, 1), addend(0, 0, 0);
    if (parameter.IsMADSupported())
      isSingle ? _material.GetParameterMADModifier1f(index, multiplier.x, addend.x)
               : _material.GetParameterMADModifier3f(index, multiplier, addend);
    channel.multiplier = ToLanes(multiplier, 1);
    channel.addend = ToLanes(addend, 0);
    if (const IVisTexturePtr texture = GetDrawnTexture(_material, index)) {
      VisMaterialTextureSampler sampler;
      _material.GetParameterSampler(index, sampler);
      SetTexture(channel, SoftTexture::Get(*texture, showsByAlpha), sampler);
      channel.transform = SoftMatrix(sampler.GetTransform());
    }
    return channel;
  }

  const VisMaterial& _material;
  const l_VisMaterialModel& _letter;
};

// Physical materials are read where they stand: a conversion would load their textures for every frame.

template <class Channel>
void ReadTexture(const QORIPhysicalMaterial& material, Channel which, SoftChannel& channel,
                 bool showsByAlpha = false) {
  // An image that the material holds goes first; the path is asked for only when there is none. If
  // neither gives an image, the channel stays without a sampler.
  QORHandler<QORPixelImage> image(material.GetPixelImage(which));
  if (QORString path; !image && SUCCEEDED(material.GetParameter(which, path)) && !path.IsEmpty())
    image = QORTexturePixelImage::HoldImage(path, QORReadOnlyState{}).Get();
  if (!image) return;
  KLT::TextureSampler sampler;
  material.GetParameterSampling(which, sampler);
  SetTexture(channel, SoftTexture::Get(*image, showsByAlpha), VisPhysicalMaterialReader::Convert(sampler));
  QOR3x3Matrix transform;
  material.GetParameterUvTransformation(which, transform);
  channel.transform = SoftMatrix(transform);
}

template <class Channel>
SoftChannel Read(const QORIPhysicalMaterial& material, Channel which, Coding coding,
                 bool showsByAlpha = false) {
  SoftChannel channel;
  channel.coding = coding;
  KLT::Value<Channel> value = {};
  material.GetParameter(which, value);
  channel.value = coding == Coding::Gamma ? SoftGamma::Decode(ToLanes(value, 1)) : ToLanes(value, 1);
  const auto modifier = GetModifier(material, which);
  channel.multiplier = ToLanes(modifier.multiplier, 1);
  channel.addend = ToLanes(modifier.addend, 0);
  if (material.GetParameterMode(which) == KLT::ParameterMode::eTexture)
    ReadTexture(material, which, channel, showsByAlpha);
  return channel;
}

// Fills result.physical and result.mapping. Whitening and usesAttributeColor are left to the
// calling constructor, which needs the object created here.
void ReadPhysical(const QORIPhysicalMaterial& material, SoftMaterial& result) {
  using namespace KLT;
  result.physical = std::make_unique<SoftPhysicalMaterial>();
  auto& channels = result.physical->channels;
  const bool usesBaseAlpha = material.GetAlphaMode() == AlphaMode::eDiffuseChannel;
  channels[BaseColor] = Read(material, ParameterFloat3::eDiffuse, Coding::Gamma, usesBaseAlpha);
  channels[Reflectance] = Read(material, ParameterFloat3::eFresnelCoefficient, Coding::Gamma);
  channels[Roughness] = Read(material, ParameterFloat::eGlossiness, Coding::Linear);
  channels[Emission] = Read(material, ParameterFloat3::eEmissive, Coding::Gamma);
  channels[Transparency] = Read(material, ParameterFloat::eTransparency, Coding::Linear);
  channels[Opacity] = Read(material, ParameterFloat::eOpacity, Coding::Linear);
  channels[Normal].coding = Coding::Direction;
  if (material.GetUseNormalMap()) ReadTexture(material, ParameterMap::eNormalMap, channels[Normal]);
  // The bump scale has modifiers like the others but no channel of its own, so it is resolved to
  // one number here: a scale of 0.5 with multiplier 2 and addend 0.1 enters the normal channel as
  // 1.1.
  const SoftChannel bump = Read(material, ParameterFloat::eBumpScale, Coding::Linear);
  FinishSpecularGlossiness(*result.physical, (bump.value * bump.multiplier + bump.addend)[0],
                           material.GetNormalMapConvention() == ParameterMap::ePositiveY,
                           material.GetDiffuseAlphaMultiplier());
  result.physical->usesBaseAlpha = usesBaseAlpha;

  QOR3x3Matrix transform;
  material.GetUvTransformation(transform);
  result.mapping.toTexture = SoftMatrix(transform);
  result.mapping.projection = VisPhysicalMaterialReader::Convert(material.GetMappingOperator());
  // The object transformation matters to projections only; without one, toProjector stays the
  // identity.
  if (result.mapping.projection == VisMaterialEnum::eMappingNone) return;
  QOR4x4Matrix projection;
  material.GetObjectTransformation(projection);
  result.mapping.toProjector = SoftMatrix(projection);
}

}  // namespace

SoftLegacyMaterial::SoftLegacyMaterial(const QORGraphicMaterial& material)
    : isActive(material.GetMaterialPropertiesActivation()) {
  // Inactive properties skip both loops and leave zeros, but the texture below is still read.
  for (int type = 0; isActive && type < std::ssize(colors); ++type)
    material.GetColor(QORColorType{type}, colors[type][0], colors[type][1], colors[type][2]);
  for (int type = 0; isActive && type < std::ssize(coefficients); ++type)
    coefficients[type] = material.GetCoefficient(QORCoefficientType{type});
  QORTexturePixelImage* const image = material.GetTextureImage();
  auto texture = image ? SoftTexture::Get(*image, LegacyShowsByAlpha) : nullptr;
  // Without a texture, function and textureColor keep their defaults, modulation and white.
  if (!texture) return;
  QORTextureFilter magnification, minification;
  material.GetTextureFilter(magnification, minification);
  sampler.emplace(std::move(texture), magnification, minification,
                  material.GetTextureWrapping(QORComposanteS), material.GetTextureWrapping(QORComposanteT));
  function = material.GetTextureFunction();
  float red = 1, green = 1, blue = 1;
  material.GetColor(QORTextureColor, red, green, blue);
  textureColor = Floats{red, green, blue, 1};
}

SoftMaterial::SoftMaterial(const QORGraphicMaterial& material) {
  if (material.GetMatType() == REVisMaterial) {
    const auto& holder = static_cast<const VisMaterialHolder&>(material);
    if (holder.GetVisMaterial()) *this = SoftMaterial(*holder.GetVisMaterial());
    return;
  }
  if (material.GetMatType() == REPhysicalMaterial) {
    const QORIPhysicalMaterial* const held =
        static_cast<const QORPhysicalMaterialHolder&>(material).GetMaterial();
    if (!held) return;
    ReadPhysical(*held, *this);
    WhitenBelowTexture(*physical);
    // Inverted: activated properties mean that the material has its own colour, so the attributes
    // count only without them.
    physical->usesAttributeColor = !material.GetMaterialPropertiesActivation();
    return;
  }
  legacy = SoftLegacyMaterial(material);
  if (!legacy.sampler) return;
  Planes planes = {};
  for (const QORComposanteName axis : {QORComposanteS, QORComposanteT})
    material.GetPlanar(axis, planes[axis][0], planes[axis][1], planes[axis][2], planes[axis][3]);
  mapping = GetMapping(material.GetMappingFunction(), planes);
}

float SoftMaterial::GetSolidity() const {
  const auto get = [this](int channel, float textured) {
    const SoftChannel& own = physical->channels[channel];
    return own.sampler ? textured : std::clamp(own.value[0] * own.multiplier[0] + own.addend[0], 0.0f, 1.0f);
  };
  if (physical) return alpha * get(Opacity, 1) * (1 - get(Transparency, 0));
  return alpha * (legacy.isActive ? 1 - legacy.coefficients[QORTransparency] : 1);
}

SoftMaterial::SoftMaterial(const VisMaterial& original) {
  using Common = l_VisMaterialModel;
  const VisMaterial& material = *VisMaterialPrivateFactory().GetPerformanceMaterial(original, false);
  const VisMaterialModel* model = material.GetMaterialModel();
  if (!model) return;
  // Alpha and culling are read before the type is looked at, so they also hold for models that
  // leave the rest at its defaults.
  alpha = GetFloat(material, Common::eAlphaCoefficent, 1);
  const int culling = GetInt(material, Common::eBackFaceCullingForced);
  if (culling == VisMaterialModel::BACK_FACE_CULLING_FORCE_ON) hidesBackFaces = true;
  if (culling == VisMaterialModel::BACK_FACE_CULLING_FORCE_OFF) hidesBackFaces = false;

  // An effect runs no code: it shows its base model, or without one the attributes.
  if (model->GetBaseMaterialModel()) model = model->GetBaseMaterialModel();
  // Comes after the step to the base model: the rows are those of the base, while the values still
  // come from the material of the effect.
  const ModelReader reader(material, *model->GetLetter());
  using namespace VisMaterialModelVersion;
  const Type type = model->GetTypeDesc().GetType();
  if (type == eBasic) reader.ReadBasic(*this);
  // Basic materials are complete by now; types that are none of the three stay at the defaults and
  // show the attributes.
  if (type != eKVPBR && type != eSpecularGlossiness) return;
  physical = std::make_unique<SoftPhysicalMaterial>();
  type == eKVPBR ? reader.ReadMetallicRoughness(*physical) : reader.ReadSpecularGlossiness(*physical);
  WhitenBelowTexture(*physical);
  physical->usesBaseAlpha = GetInt(material, Common::eUseAlphaDiffuseChannel);
  physical->usesAttributeColor = GetInt(material, Common::eUseGASColor);
}
