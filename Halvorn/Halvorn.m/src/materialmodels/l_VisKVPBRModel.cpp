/*
 * Describes the KVPBR kind in one table for several releases, and answers from a material's values
 * whether it is transparent or emissive. Defaults in the table are those of the latest release, so
 * InitMaterial corrects the ones that differed before. The tests share IsParamDifferentFrom, which
 * looks at the drawn texture as well as the modified number. DrvInitLegacyMaterial reduces a
 * material to the few legacy colours and coefficients that can stand for it.
 */
#include "materialmodels/l_VisKVPBRModel.h"

#include <cmath>

#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"

using namespace VisMaterialValues;
using enum VisMaterialModelVersion::Release;

namespace {

using Model = l_VisKVPBRModel;
using enum VisMaterialParameter::Type;
using enum VisMaterialKind::Flags;
constexpr float Infinite = VisMaterialKind::Infinite;

// With the defaults of the latest release.
// clang-format off
constexpr VisMaterialKind::Parameter Parameters[] = {
    {"subtype",                     eInt,        1, Gamma,       {}, 0, 9, e22x},
    {"albedo",                      eFloatParam, 3, MAD,         {1, 1, 1}},
    {"specularTint",                eFloatParam, 3, MAD,         {1, 1, 1}},
    {"roughness",                   eFloatParam, 1, Gamma | MAD},
    {"anisotropy",                  eFloatParam, 1, Gamma | MAD},
    {"anisotropyRotation",          eFloatParam, 1, Gamma | MAD},
    {"metallic",                    eFloatParam, 1, Gamma | MAD},
    {"specular",                    eFloatParam, 1, Gamma | MAD, {1}},
    {"transparency",                eFloatParam, 1, Gamma | MAD},
    {"sheen",                       eFloatParam, 1, Gamma | MAD, {}, 0, 1, e19x, e21x},
    {"sheenColor",                  eFloatParam, 3, MAD,         {}, 0, 1, e21x},
    {"sheenRoughness",              eFloatParam, 1, Gamma | MAD, {0.3f}, 0, 1, e21x},
    {"normal",                      eTexture,    3, Gamma | MAD},
    {"displacement",                eTexture,    3, Gamma | MAD, {}, -Infinite, Infinite, e21x},
    {"clearcoat",                   eFloatParam, 1, Gamma | MAD},
    {"clearcoatRoughness",          eFloatParam, 1, Gamma | MAD},
    {"clearcoatNormal",             eTexture,    3, Gamma | MAD},
    {"cutoutOpacity",               eFloatParam, 1, Gamma | MAD, {1}},
    {"emissionColor",               eFloatParam, 3, MAD,         {1, 1, 1}},
    {"emissionValue",               eFloat,      1, Gamma,       {}, 0, 1000},
    {"emissionMode",                eInt,        1, Gamma},
    {"emissionEnergyNormalization", eInt,        1, Gamma},
    {"flakeColor",                  eFloatParam, 3, MAD,         {1, 1, 1}},
    {"flakeCoverage",               eFloatParam, 1, Gamma | MAD},
    {"flakeSize",                   eFloatParam, 1, Gamma | MAD, {0.5f}},
    {"flakeRoughness",              eFloatParam, 1, Gamma | MAD},
    {"flipFlop",                    eFloatParam, 1, Gamma | MAD, {}, 0, 1, e22x},
    {"flipFlopColor",               eFloatParam, 3, MAD,         {1, 1, 1}, 0, 1, e22x},
    {"thinWalled",                  eInt,        1, Gamma,       {1}},
    {"ior",                         eFloat,      1, Gamma,       {1.5f}, 1, Infinite},
    {"abbeNumber",                  eFloat,      1, Gamma,       {}, 0, Infinite, e22x},
    {"attenuationColor",            eFloat,      3, Gamma,       {1, 1, 1}},
    {"attenuationDistance",         eFloat,      1, Gamma},
    {"subsurfaceColor",             eFloat,      3, Gamma},
    {"subsurfaceAnisotropy",        eFloat,      1, Gamma,       {}, -1, 1, e21x},
    {"translucency",                eFloatParam, 1, Gamma | MAD, {}, 0, 1, e21x},
};
// clang-format on
static_assert(std::size(Parameters) == Model::NB_PARAMETERS);
// Albedo is named twice because the same parameter holds both the colour and its texture.
constexpr VisMaterialKind Kind = {Parameters, "albedo", "albedo", "transparency"};

// The tolerance absorbs rounding from modifiers: 0.9999999 against 1 is no difference, 0.999 is
// one.
bool IsNoticeable(float difference) {
  return std::abs(difference) > 1e-6f;
}

}  // namespace

// One table serves each release; the release given here goes into the description that
// InitMaterial consults.
l_VisKVPBRModel::l_VisKVPBRModel(VisMaterialModelVersion::Release release)
    : l_VisMaterialModel({VisMaterialModelVersion::eKVPBR, release}, Kind) {}

// The corrections have to follow the base class call, or its defaults would replace them.
void l_VisKVPBRModel::InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const {
  l_VisMaterialModel::InitMaterial(pMat, ipOriginMat);
  if (!pMat) return;
  // The table says 0 for later releases.
  if (GetTypeDesc().GetRelease() == e19x) SetFloat(*pMat, _ids[eAttenuationDistance], Infinite);
  // White here, where the table has black. The e19x release is left out because its parameters
  // don't include sheenColor.
  if (GetTypeDesc().GetRelease() == e21x) SetColor(*pMat, _ids[eSheenColor], {1, 1, 1});
}

bool l_VisKVPBRModel::IsParamDifferentFrom(const VisMaterial& material, Parameter parameter,
                                           float reference) const {
  return GetDrawnTexture(material, _ids[parameter]) ||
         IsNoticeable(GetModifiedFloat(material, _ids[parameter]) - reference);
}

unsigned char l_VisKVPBRModel::IsTransparent(const VisMaterial* material) const {
  // The references are the opaque values: 0 for transparency but 1 for cutout opacity. The alpha
  // switch is used as an index directly, without _ids, because it isn't in this kind's table.
  return material &&
         (l_VisMaterialModel::IsTransparent(material) || IsParamDifferentFrom(*material, eTransparency, 0) ||
          IsParamDifferentFrom(*material, eCutoutOpacity, 1) ||
          GetInt(*material, eUseAlphaDiffuseChannel) != 0);
}

unsigned char l_VisKVPBRModel::IsEmissive(const VisMaterial* material) const {
  if (!material) return false;
  const QORMathVectorf color = GetModifiedColor(*material, _ids[eEmissionColor]);
  // One channel above the tolerance is enough, and a texture counts even over a black value.
  const bool hasColor = IsNoticeable(color.x) || IsNoticeable(color.y) || IsNoticeable(color.z) ||
                        GetDrawnTexture(*material, _ids[eEmissionColor]);
  // Colour alone doesn't suffice: the default is white with an emission value of 0, which must not
  // count as emissive.
  return hasColor && IsParamDifferentFrom(*material, eEmissionValue, 0);
}

// Expects valid pointers. Modified values are written, so multipliers and addends are already
// worked into the numbers that the legacy material receives.
void l_VisKVPBRModel::DrvInitLegacyMaterial(const VisMaterial* pVisMat, QORGraphicMaterial* iopMat) const {
  const VisMaterial& material = *pVisMat;
  CopyBaseColorToLegacy(material, _ids[eAlbedo], GetModifiedColor(material, _ids[eAlbedo]), *iopMat);
  const QORMathVectorf tint = GetModifiedColor(material, _ids[eSpecularTint]);
  iopMat->SetColor(QORSpecularColor, tint.x, tint.y, tint.z);
  iopMat->SetCoefficient(QORTransparency, GetModifiedFloat(material, _ids[eTransparency]));
  // Shininess is taken from specular; roughness plays no part in it.
  iopMat->SetCoefficient(QORShininess, GetModifiedFloat(material, _ids[eSpecular]));
}
