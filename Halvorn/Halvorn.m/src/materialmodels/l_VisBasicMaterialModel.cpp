/*
 * Defines the parameters of the basic kind and converts its materials from and to
 * QORGraphicMaterial. Three tables pair parameters with legacy selectors, and both InitMaterial
 * and DrvInitLegacyMaterial loop over them, so a pair added there travels in both directions. The
 * texture and the two function codes are handled one by one in each direction. Rows of the
 * parameter table must stay in the order of the enumerators; the assertion checks only their
 * number.
 */
#include "materialmodels/l_VisBasicMaterialModel.h"

#include "System/QORCheck.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialHelper.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

using namespace VisMaterialValues;

namespace {

using Model = l_VisBasicMaterialModel;
using enum VisMaterialParameter::Type;
using enum VisMaterialKind::Flags;
constexpr float Infinite = VisMaterialKind::Infinite;

// clang-format off
constexpr VisMaterialKind::Parameter Parameters[] = {
    {"AmbientColor",      eFloat,   3, Plain, {0.7f, 0.7f, 0.7f}},
    {"DiffuseColor",      eFloat,   3, Plain, {0.5f, 0.5f, 0.5f}},
    {"SpecularColor",     eFloat,   3, Plain, {0.8f, 0.8f, 0.8f}},
    {"AmbientCoeff",      eFloat,   1, Plain, {1}},
    {"DiffuseCoeff",      eFloat,   1, Plain, {1}},
    {"SpecularCoeff",     eFloat,   1, Plain, {1}},
    {"TransparencyCoeff", eFloat},
    {"ReflectionCoeff",   eFloat},
    {"ShininessCoeff",    eFloat,   1, Plain, {0.59f}},
    {"Texture",           eTexture, 4},
    {"TextureFunction",   eInt,     1, Plain, {}, 0, 3},
    {"TextureMapping",    eInt,     1, Plain, {}, 0, 3},
    {"ProjectionPlaneS",  eFloat,   4, Plain, {1}, -Infinite, Infinite},
    {"ProjectionPlaneT",  eFloat,   4, Plain, {1}, -Infinite, Infinite},
    {"ProjectionPlaneR",  eFloat,   4, Plain, {1}, -Infinite, Infinite},
    {"ProjectionPlaneQ",  eFloat,   4, Plain, {1}, -Infinite, Infinite}};
// clang-format on
static_assert(std::size(Parameters) == Model::NB_PARAMETERS);
// These names must match rows of the table above.
constexpr VisMaterialKind Kind = {Parameters, "DiffuseColor", "Texture", "TransparencyCoeff"};

// What stands for each parameter in a legacy material.
template <class Selector>
using Counterpart = std::pair<Model::Parameter, Selector>;
// The selector types differ, hence one table for each legacy getter and setter pair.
constexpr Counterpart<QORColorType> Colors[] = {{Model::eAmbientColor, QORAmbientColor},
                                                {Model::eDiffuseColor, QORDiffuseColor},
                                                {Model::eSpecularColor, QORSpecularColor}};
constexpr Counterpart<QORCoefficientType> Coefficients[] = {
    {Model::eAmbientCoeff, QORAmbientCoefficient},   {Model::eDiffuseCoeff, QORDiffuseCoefficient},
    {Model::eSpecularCoeff, QORSpecularCoefficient}, {Model::eTransparencyCoeff, QORTransparency},
    {Model::eReflectionCoeff, QORReflectivity},      {Model::eShininessCoeff, QORShininess}};
constexpr Counterpart<QORComposanteName> Planes[] = {{Model::eProjectionPlaneS, QORComposanteS},
                                                     {Model::eProjectionPlaneT, QORComposanteT},
                                                     {Model::eProjectionPlaneR, QORComposanteR},
                                                     {Model::eProjectionPlaneQ, QORComposanteQ}};

// Without an image, or when no texture can be made from it, the parameter keeps both its sampler
// and its texture.
void TakeTexture(const QORGraphicMaterial& legacy, VisMaterial& material, int index) {
  const QORTexturePixelImage* const image = legacy.GetTextureImage();
  const IVisTexturePtr texture =
      image ? VisTextureFactory::CreateTexture(image, true, true) : IVisTexturePtr();
  if (!texture) return;
  // The sampler first: one that differs from the default only along W would count as no change.
  Check(material.SetParameterSampler(index, VisMaterialHelper::GetLegacySampler(legacy)),
        "SetParameterSampler", material, index);
  Check(material.SetParameterTexture(index, texture), "SetParameterTexture", material, index);
}

}  // namespace

l_VisBasicMaterialModel::l_VisBasicMaterialModel()
    : l_VisMaterialModel({VisMaterialModelVersion::eBasic, VisMaterialModelVersion::e19x}, Kind) {}

// Null counts as opaque. The coefficient is tested before the texture, so the texture is asked
// only when nothing else has settled the answer.
unsigned char l_VisBasicMaterialModel::IsTransparent(const VisMaterial* material) const {
  if (!material) return false;
  if (l_VisMaterialModel::IsTransparent(material) || GetFloat(*material, _ids[eTransparencyCoeff]) > 0)
    return true;
  const IVisTexturePtr texture = GetDrawnTexture(*material, _ids[eTexture]);
  return texture && texture->IsTransparent();
}

// True for whatever texture is drawn, even an opaque one; whether its texels are transparent is
// asked in IsTransparent.
bool l_VisBasicMaterialModel::IsTransparencyInTexels(const VisMaterial& material) const {
  return GetDrawnTexture(material, _ids[eTexture]) != nullptr;
}

void l_VisBasicMaterialModel::InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const {
  // Comes first, and also for null arguments, so that the legacy values below replace what it
  // sets.
  l_VisMaterialModel::InitMaterial(pMat, ipOriginMat);
  if (!pMat || !ipOriginMat) return;
  const QORGraphicMaterial& legacy = *ipOriginMat;
  // Other legacy types are reported and leave the material as the base class initialised it.
  if (legacy.GetMatType() != QORPlainMaterial) {
    CheckFailure__("QORGraphicMaterial given for initialization is NOT of type QORBasicMaterial", __FILE__,
                   __LINE__);
    return;
  }
  // One buffer serves both loops that use it: colours fill the first three elements, planes all
  // four.
  VisMaterialKind::Values v = {};
  for (const auto& [parameter, type] : Colors) {
    legacy.GetColor(type, v[0], v[1], v[2]);
    Set(*pMat, _ids[parameter], v);
  }
  for (const auto& [parameter, type] : Coefficients)
    SetFloat(*pMat, _ids[parameter], legacy.GetCoefficient(type));
  TakeTexture(legacy, *pMat, _ids[eTexture]);
  // The legacy codes are not stored as they are; the helper translates them here and
  // DrvInitLegacyMaterial translates them back.
  SetInt(*pMat, _ids[eTextureFunction],
         VisMaterialHelper::FromLegacyTextureFunction(legacy.GetTextureFunction()));
  SetInt(*pMat, _ids[eTextureMapping],
         VisMaterialHelper::FromLegacyMappingFunction(legacy.GetMappingFunction()));
  for (const auto& [parameter, component] : Planes) {
    legacy.GetPlanar(component, v[0], v[1], v[2], v[3]);
    Set(*pMat, _ids[parameter], v);
  }
}

// Both pointers are dereferenced without a test, so the caller must pass valid ones. Parameters
// are read without a modifier, as the table gives this kind none.
void l_VisBasicMaterialModel::DrvInitLegacyMaterial(const VisMaterial* pVisMat,
                                                    QORGraphicMaterial* iopMat) const {
  const VisMaterial& material = *pVisMat;
  // Reads the same pairs as InitMaterial, in the other direction.
  for (const auto& [parameter, type] : Colors) {
    const QORMathVectorf color = GetColor(material, _ids[parameter]);
    iopMat->SetColor(type, color.x, color.y, color.z);
  }
  for (const auto& [parameter, type] : Coefficients)
    iopMat->SetCoefficient(type, GetFloat(material, _ids[parameter], 1));
  CopyTextureToLegacy(material, _ids[eTexture], true, *iopMat);
  iopMat->SetTextureFunction(
      VisMaterialHelper::ToLegacyTextureFunction(GetInt(material, _ids[eTextureFunction])));
  iopMat->SetMappingFunction(
      VisMaterialHelper::ToLegacyMappingFunction(GetInt(material, _ids[eTextureMapping])));
  for (const auto& [parameter, component] : Planes) {
    // Starts from the table's default plane (1, 0, 0, 0), so a read that fails without writing
    // still hands a defined plane to the legacy material. Check deals with the failure.
    float x = 1, y = 0, z = 0, w = 0;
    Check(material.GetParameterValue4f(_ids[parameter], x, y, z, w), "GetParameterValue4f", material,
          _ids[parameter]);
    iopMat->SetPlanar(component, x, y, z, w);
  }
}
