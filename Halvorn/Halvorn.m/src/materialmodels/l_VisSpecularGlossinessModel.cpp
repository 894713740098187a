/*
 * Describes the model as one table of parameters and answers from a material's values whether it
 * is transparent or emissive. The enumeration in the header addresses the table through _ids, so
 * both must keep the same order. InitMaterial goes from a legacy physical material to this model:
 * defaults first, then the factors of the flakes, and the reader last, so that its values win.
 * DrvInitLegacyMaterial goes the other way and condenses the material into a few colours and
 * coefficients.
 */
#include "materialmodels/l_VisSpecularGlossinessModel.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "materialmodels/VisPhysicalMaterialReader.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"

using namespace VisMaterialValues;

namespace {

using enum VisMaterialParameter::Type;
using enum VisMaterialKind::Flags;

// Stands right behind its parameter, where VisSpecularGlossinessMaterial looks for that.
constexpr VisMaterialKind::Parameter UvTransform(const char* name) {
  // Six floats that start as the identity and are unbounded on both sides.
  return {name,
          eFloat,
          6,
          Plain,
          VisMaterialTextureSampler::Identity,
          -VisMaterialKind::Infinite,
          VisMaterialKind::Infinite};
}

// clang-format off
constexpr VisMaterialKind::Parameter Parameters[] = {
    {"DiffuseAlphaMultiplier",       eFloat,      1, Plain,       {1}},
    {"glossiness",                   eFloatParam, 1, MAD,         {0.5f}},
    UvTransform("glossinessUvTransform"),
    {"diffuse",                      eFloatParam, 3, Gamma | MAD, {1, 1, 1}},
    UvTransform("diffuseUvTransform"),
    {"fresnelCoefficient",           eFloatParam, 3, MAD,         {0.24f, 0.24f, 0.24f}},
    UvTransform("fresnelCoefficientUvTransform"),
    {"emissive",                     eFloatParam, 3, Gamma | MAD},
    UvTransform("emissiveUvTransform"),
    {"edgeColor",                    eFloatParam, 3, Gamma | MAD},
    UvTransform("edgeColorUvTransform"),
    {"edgeColorBias",                eFloatParam, 1, MAD},
    UvTransform("edgeColorBiasUvTransform"),
    {"transparency",                 eFloatParam, 1, MAD},
    UvTransform("transparencyUvTransform"),
    {"opacity",                      eFloatParam, 1, MAD,         {1}},
    UvTransform("opacityUvTransform"),
    {"anisotropy",                   eFloatParam, 1, MAD},
    UvTransform("anisotropyUvTransform"),
    {"anisotropyAngle",              eFloatParam, 1, MAD},
    UvTransform("anisotropyAngleUvTransform"),
    {"bumpScale",                    eFloatParam, 1, MAD},
    UvTransform("bumpScaleUvTransform"),
    {"displacement",                 eFloatParam, 1, MAD},
    UvTransform("displacementUvTransform"),
    {"RepeatU",                      eInt,        1, Plain,       {1}},
    {"RepeatV",                      eInt,        1, Plain,       {1}},
    {"Flakes",                       eInt},
    {"flakesColor",                  eFloat,      3, MAD,         {1, 1, 1}},
    {"flakesWeight",                 eFloat,      1, Plain,       {1}},
    {"flakesStrength",               eFloat,      1, Plain,       {1}},
    {"flakesScale",                  eFloat,      1, Plain,       {1}},
    {"flakesBump",                   eFloat,      1, Plain,       {1}},
    {"flakesRoughness",              eFloat,      1, Plain,       {1}},
    {"flakesDensity",                eFloat,      1, Plain,       {0.7f}},
    {"pearlFlakesColor",             eFloat,      3, MAD,         {1, 1, 1}},
    {"pearlFlakesBump",              eFloat,      1, Plain,       {1}},
    {"pearlFlakesDensity",           eFloat,      1, Plain,       {0.7f}},
    {"Coating",                      eInt},
    {"ProceduralCoating",            eInt},
    {"coatingFresnelCoefficient",    eFloat,      3, MAD,         {0.24f, 0.24f, 0.24f}},
    {"coatingGlossiness",            eFloat,      1, Plain,       {1}},
    {"coatingBump",                  eFloat,      1, Plain,       {0.1f}},
    {"coatingScale",                 eFloat,      1, Plain,       {0.1f}},
    {"NormalMapConventionPositiveY", eInt,        1, Plain,       {1}},
    {"normalMap",                    eTexture,    3},
    UvTransform("normalMapUvTransform"),
    {"heightMap",                    eTexture},
    UvTransform("heightMapUvTransform"),
    {"coatingNormalMap",             eTexture,    3},
    UvTransform("coatingNormalMapUvTransform"),
    {"occlusionMap",                 eTexture},
    UvTransform("occlusionMapUvTransform"),
};
// clang-format on
static_assert(std::size(Parameters) == l_VisSpecularGlossinessModel::eUseAlphaDiffuseChannel);
// The assertion above compares only the count, 53, so two swapped entries would still compile and
// make _ids point to the wrong parameter. The names given here are entries of the table, and a
// rename there has to be repeated.
constexpr VisMaterialKind Kind = {Parameters, "diffuse", "diffuse", "transparency"};

// Sets the multiplier and a zero offset but leaves the stored colour alone: with a factor of 0.12,
// white becomes 0.12 in each channel.
void Dim(VisMaterial& material, int index, float factor) {
  Check(material.SetParameterMADModifier3f(index, {factor, factor, factor}, {0, 0, 0}),
        "SetParameterMADModifier3f", material, index);
}

// A drawn texture counts as a difference whatever the number is. Without one the comparison is
// exact, so 0.999 differs from 1.
bool Differs(const VisMaterial& material, int index, float reference) {
  return GetDrawnTexture(material, index) || GetModifiedFloat(material, index) != reference;
}

}  // namespace

l_VisSpecularGlossinessModel::l_VisSpecularGlossinessModel(VisMaterialModelVersion::Release release)
    : l_VisMaterialModel({VisMaterialModelVersion::eSpecularGlossiness, release}, Kind) {
  // The common parameter comes last, at position 53 behind the table's entries, where this class's
  // own enumerator looks for it. That enumerator hides the one of the base, hence the qualified
  // name.
  _ids.push_back(l_VisMaterialModel::eUseAlphaDiffuseChannel);
}

// Beyond what the base finds, one sign is enough: transparency other than 0, opacity other than 1,
// or a drawn texture on either. A diffuse texture counts only while the switch for its alpha is
// set.
unsigned char l_VisSpecularGlossinessModel::IsTransparent(const VisMaterial* material) const {
  if (!material) return false;
  return l_VisMaterialModel::IsTransparent(material) || Differs(*material, _ids[eTransparency], 0) ||
         Differs(*material, _ids[eOpacity], 1) ||
         (GetInt(*material, _ids[eUseAlphaDiffuseChannel]) && GetDrawnTexture(*material, _ids[eDiffuse]));
}

unsigned char l_VisSpecularGlossinessModel::IsEmissive(const VisMaterial* material) const {
  if (!material) return false;
  // A drawn texture is enough even when the modified colour is black.
  const QORMathVectorf color = GetModifiedColor(*material, _ids[eEmissive]);
  return color.x > 0 || color.y > 0 || color.z > 0 || GetDrawnTexture(*material, _ids[eEmissive]);
}

void l_VisSpecularGlossinessModel::InitMaterial(VisMaterial* pMat,
                                                const QORGraphicMaterial* ipOriginMat) const {
  l_VisMaterialModel::InitMaterial(pMat, ipOriginMat);
  if (!pMat) return;
  SetInt(*pMat, eIsAlphaTestEnabled, 0);
  // Stays null without a legacy material and also, after the report, for one of another type; both
  // are then set up alike. The cast relies on the type tested just before it.
  const QORIPhysicalMaterial* source = nullptr;
  if (ipOriginMat && ipOriginMat->GetMatType() == REPhysicalMaterial)
    source = static_cast<const QORPhysicalMaterialHolder*>(ipOriginMat)->GetMaterial();
  else if (ipOriginMat)
    Check_TRUE_Failed__("QORGraphicMaterial given for initialization is NOT of type REPhysicalMaterial",
                        __FILE__, __LINE__);
  // Without a source the white default colours are dimmed to 0.12 and 0.08. With one the factor is
  // 1, which lets the colours through unchanged.
  Dim(*pMat, _ids[eFlakesColor], source ? 1 : 0.12f);
  Dim(*pMat, _ids[ePearlFlakesColor], source ? 1 : 0.08f);
  if (source) VisPhysicalMaterialReader::ReadMaterial(*source, *pMat);
}

void l_VisSpecularGlossinessModel::DrvInitLegacyMaterial(const VisMaterial* pVisMat,
                                                         QORGraphicMaterial* iopMat) const {
  const VisMaterial& material = *pVisMat;
  // Emission is added to the diffuse colour channel by channel: 0.3 and 0.2 give 0.5.
  const QORMathVectorf color =
      GetModifiedColor(material, _ids[eDiffuse]) + GetModifiedColor(material, _ids[eEmissive]);
  CopyBaseColorToLegacy(material, _ids[eDiffuse], color, *iopMat);
  const QORMathVectorf specular = GetModifiedColor(material, _ids[eFresnelCoefficient]);
  iopMat->SetColor(QORSpecularColor, specular.x, specular.y, specular.z);
  // One coefficient has to stand for two parameters, so the stronger wins: opacity 0.7 and
  // transparency 0.5 give max(0.3, 0.5) = 0.5, and the defaults 1 and 0 give 0.
  iopMat->SetCoefficient(QORTransparency, std::max(1 - GetFloat(material, _ids[eOpacity]),
                                                   GetFloat(material, _ids[eTransparency])));
  iopMat->SetCoefficient(QORShininess, GetFloat(material, _ids[eGlossiness]));
}
