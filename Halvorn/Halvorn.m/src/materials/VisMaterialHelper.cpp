/*
 * Translates mapping functions, texture functions, wrappings and filters between legacy and
 * physically based materials, mostly through constant tables indexed by the source value. The
 * range is tested before a table is read. The two directions are not exact inverses, because some
 * values share one counterpart. GetLegacySampler and SetLegacySampler apply the single conversions
 * to a whole sampler.
 */
#include "materials/VisMaterialHelper.h"

#include "System/QORCheck.h"

namespace VisMaterialHelper {
namespace {

using Sampler = VisMaterialTextureSampler;

// Takes the upper bound from the table itself, so a longer table needs no change here; std::ssize
// keeps the comparison signed. For a value outside, the result of CheckFailure__ is returned, and
// the callers read their table only on true.
bool IsKnown(int value, const auto& table, const char* otherwise) {
  return (value >= 0 && value < std::ssize(table)) || CheckFailure__(otherwise, __FILE__, __LINE__);
}

}  // namespace

QORMappingFunction ToLegacyMappingFunction(int iVal) {
  const bool isKnown = iVal >= 0 && iVal < int{VisMaterialEnum::NB_MAPPING_OPERATOR};
  if (!isKnown)
    Check_TRUE_Failed__("iVal >= 0 && iVal < VisMaterialEnum::NB_MAPPING_OPERATOR", __FILE__, __LINE__);
  // The number is cast, not looked up, so both enumerations must number the shared operators
  // alike. Operators above QORSphericalNormalizedMapping are valid but have no counterpart here:
  // they become QORNoMapping without a report.
  return isKnown && iVal <= QORSphericalNormalizedMapping ? QORMappingFunction{iVal} : QORNoMapping;
}

VisMaterialEnum::MappingOperator FromLegacyMappingFunction(int function) {
  using enum VisMaterialEnum::MappingOperator;
  constexpr VisMaterialEnum::MappingOperator Operators[] = {eMappingNone, eMappingPlanar, eMappingSpherical,
                                                            eMappingSphericalNormalized};
  return IsKnown(function, Operators, "Invalid QORMappingFunction value") ? Operators[function]
                                                                          : eMappingNone;
}

QORTextureFunction ToLegacyTextureFunction(int iVal) {
  // Indexed by TextureFunction. The two enumerations are ordered differently, so a cast would not
  // do: 0 is modulate here, but decal in FromLegacyTextureFunction.
  constexpr QORTextureFunction Functions[] = {QORTextureModulate, QORTextureBlend, QORTextureDecal,
                                              QORTextureReplace};
  return QORCheckTrue(iVal >= 0 && iVal < VisMaterialEnum::NB_TEXTURE_FUNCTION) ? Functions[iVal]
                                                                                : QORTextureModulate;
}

VisMaterialEnum::TextureFunction FromLegacyTextureFunction(int function) {
  using enum VisMaterialEnum::TextureFunction;
  constexpr VisMaterialEnum::TextureFunction Functions[] = {eTextureDecal, eTextureModulate, eTextureBlend,
                                                            eTextureReplace};
  return IsKnown(function, Functions, "Invalid QORTextureFunction value") ? Functions[function]
                                                                          : eTextureModulate;
}

QORTextureWrapping ToLegacyTextureWrapping(int iWrap) {
  // The bound tested below is NB_WRAPPING, not the table's size, so the table must have an entry
  // for each value below it. Indices 3 and 4 both become QORTextureMirror, and that difference is
  // lost on the way back.
  constexpr QORTextureWrapping Wrappings[] = {QORTextureRepeat, QORTextureClampToEdge,
                                              QORTextureClampToBorder, QORTextureMirror, QORTextureMirror};
  return QORCheckTrue(iWrap >= 0 && iWrap < VisMaterialTextureSampler::NB_WRAPPING) ? Wrappings[iWrap]
                                                                                    : QORTextureRepeat;
}

Sampler::Wrapping FromLegacyTextureWrapping(int wrapping) {
  using enum Sampler::Wrapping;
  // Legacy values 0 and 3 both become eClampToEdge, so a round trip cannot tell them apart.
  constexpr Sampler::Wrapping Wrappings[] = {eClampToEdge, eRepeat, eClampToBorder, eClampToEdge, eMirror};
  return IsKnown(wrapping, Wrappings, "Invalid QORTextureWrapping value") ? Wrappings[wrapping] : eRepeat;
}

QORTextureFilter ToLegacyTextureFilter(int iMinOrMag, int iMip) {
  // Rows are the minification or magnification filter, columns the mip filter: row 1, column 0
  // gives QORTextureLinearMipMapNearest. The last column holds the filters without mipmaps.
  constexpr QORTextureFilter Filters[Sampler::NB_FILTERING][Sampler::NB_FILTERING] = {
      {QORTextureNearestMipMapNearest, QORTextureNearestMipMapLinear, QORTextureNearest},
      {QORTextureLinearMipMapNearest, QORTextureLinearMipMapLinear, QORTextureLinear},
      {QORTextureLinearMipMapLinear, QORTextureLinearMipMapLinear, QORTextureLinear}};
  if (!QORCheckTrue(iMinOrMag >= 0 && iMinOrMag < VisMaterialTextureSampler::NB_FILTERING) ||
      !QORCheckTrue(iMip >= 0 && iMip < VisMaterialTextureSampler::NB_FILTERING))
    return QORTextureLinear;
  return Filters[iMinOrMag][iMip];
}

void FromLegacyTextureFilter(int filter, Sampler::Filtering& minOrMag, Sampler::Filtering& mip) {
  using enum Sampler::Filtering;
  // Each pair is the filter within a level, then the one between mip levels: 3 gives eNearest and
  // eLinear. Values 0 and 1 set mip to eNone explicitly, so a valid value overwrites both outputs.
  constexpr Sampler::Filtering Filters[][2] = {{eNearest, eNone},   {eLinear, eNone},    {eNearest, eNearest},
                                               {eNearest, eLinear}, {eLinear, eNearest}, {eLinear, eLinear}};
  if (IsKnown(filter, Filters, "Invalid QORTextureFilter value"))
    minOrMag = Filters[filter][0], mip = Filters[filter][1];
}

Sampler GetLegacySampler(const QORGraphicMaterial& legacy) {
  Sampler sampler;
  QORTextureFilter magnification, minification;
  legacy.GetTextureFilter(magnification, minification);
  // Both calls write mipFilter, and the minification must come second so that its mip filter
  // stays. With magnification 1 and minification 5, mipFilter is first eNone and then eLinear; the
  // other way round the mipmaps would be lost. An invalid minification leaves what the
  // magnification wrote.
  FromLegacyTextureFilter(magnification, sampler.magFilter, sampler.mipFilter);
  FromLegacyTextureFilter(minification, sampler.minFilter, sampler.mipFilter);
  sampler.wrapU = FromLegacyTextureWrapping(legacy.GetTextureWrapping(QORComposanteS));
  sampler.wrapV = FromLegacyTextureWrapping(legacy.GetTextureWrapping(QORComposanteT));
  sampler.wrapW = FromLegacyTextureWrapping(legacy.GetTextureWrapping(QORComposanteR));
  return sampler;
}

void SetLegacySampler(QORGraphicMaterial& legacy, const Sampler& sampler) {
  // Magnification comes first, as in GetTextureFilter. It is converted with eNone because the
  // sampler's one mip filter belongs to minification.
  legacy.SetTextureFilter(ToLegacyTextureFilter(sampler.magFilter, Sampler::eNone),
                          ToLegacyTextureFilter(sampler.minFilter, sampler.mipFilter));
  legacy.SetTextureWrapping(QORComposanteS, ToLegacyTextureWrapping(sampler.wrapU));
  legacy.SetTextureWrapping(QORComposanteT, ToLegacyTextureWrapping(sampler.wrapV));
  legacy.SetTextureWrapping(QORComposanteR, ToLegacyTextureWrapping(sampler.wrapW));
}

}  // namespace VisMaterialHelper
