/*
 * Runs a visitor named take over the parameters of a record, so that one list serves both
 * directions. Each entry is a ParameterKey, which ties a reference to the member to the name of
 * the material's parameter and its preset. The visitor needs a call operator for a varying number
 * of keys and an IsOn for flags: MaterialReader carries values from the members to a material,
 * MaterialWriter the other way. PresetOf finds the type of the preset by stripping the optional
 * and reducing texturable parameters to plain values.
 */
#pragma once

#include <algorithm>
#include <concepts>
#include <limits>
#include <span>

#include "units/UnitRecords.h"

// The parameters of the material models as members of their records, with the values that a document leaves
// out. One table a record for writer and reader, in the order in which both take them. The exchange format
// has a table of its own, StrovMaterialKeys.h: it names some of them otherwise, and leaves out others.
namespace vis::unit {

template <class Member>
struct PresetOf {
  using Type = Member;
};
// Inherits, so that std::optional<ColorMaterialParameter> ends at Float3 like the bare type.
template <class Member>
struct PresetOf<std::optional<Member>> : PresetOf<Member> {};
template <>
struct PresetOf<ScalarMaterialParameter> {
  using Type = float;
};
template <>
struct PresetOf<ColorMaterialParameter> {
  using Type = Float3;
};
// A texture has none. This tells whether it is a normal map.
template <>
struct PresetOf<TextureMaterialParameter> {
  using Type = bool;
};

// Of a parameter with such values.
template <class Value>
inline constexpr int32_t ElementCount = std::max<int32_t>(sizeof(Value) / sizeof(float), 1);

// Both overloads give the float pointer that the material's calls want, writable because the
// writer reads into it. The argument must outlive the span.
inline std::span<float> FloatsOf(float& value) {
  return {&value, 1};
}
template <size_t Count>
std::span<float> FloatsOf(std::array<float, Count>& values) {
  return values;
}

template <class Member>
struct ParameterKey {
  const char* key;  // also in the application's texture mappings
  // Refers into the record, so a key must not outlive it. The writer assigns through it even when
  // the key itself is const.
  Member& member;
  const char* parameter;
  typename PresetOf<Member>::Type preset;
};

// Needs a record named r in scope. The values after the parameter initialize the preset in braces:
// none gives zero or false, and array elements without a value become 0, so ProjectionPlaneT
// starts with 0, 1 and any further elements are 0.
#define KEY(member, parameter, ...)                                                \
  ParameterKey<decltype(r.member)> {                                               \
#member, r.member, parameter, typename PresetOf < decltype(r.member)> ::Type { \
      __VA_ARGS__                                                                  \
    }                                                                              \
  }
#define SAME(member, ...) KEY(member, #member, __VA_ARGS__)

void TakeParameters(BasicMaterial& r, auto& take) {
  take(KEY(useGASColor, "UseGASColor"), SAME(AmbientColor), SAME(DiffuseColor), SAME(SpecularColor),
       SAME(AmbientCoeff), SAME(DiffuseCoeff, 1), SAME(SpecularCoeff, 1), SAME(TransparencyCoeff),
       SAME(ReflectionCoeff), SAME(ShininessCoeff), SAME(Texture),
       SAME(TextureFunction, TextureFunction::Replace), SAME(TextureMapping), SAME(ProjectionPlaneS, 1),
       SAME(ProjectionPlaneT, 0, 1));
}

void TakeParameters(PhysicalMaterial& r, auto& take) {
  take(KEY(diffuseAlpha, "DiffuseAlphaMultiplier"), KEY(coating, "Coating"));
  // The flag has to be taken before this question, since the writer has it in the record only
  // after the call above. The reader answers yes regardless, so the presets of the coating reach
  // the material too.
  if (take.IsOn(r.coating))
    take(SAME(coatingGlossiness, 1), KEY(coatingNormalBump, "coatingBump"),
         KEY(coatingNormalScale, "coatingScale"), KEY(proceduralCoating, "ProceduralCoating"),
         KEY(coatingSpecular, "coatingFresnelCoefficient", 0.04f, 0.04f, 0.04f));
  take(KEY(flakes, "Flakes"));
  if (take.IsOn(r.flakes))
    take(SAME(flakesScale, 0.5f), SAME(flakesBump, 1), SAME(flakesRoughness, 0.25f), SAME(flakesDensity, 1),
         SAME(pearlFlakesBump, 1), SAME(pearlFlakesDensity, 1), SAME(flakesColor), SAME(pearlFlakesColor));
  take(KEY(useGASColor, "UseGASColor"), KEY(useAlphaDiffuseChannel, "UseAlphaDiffuseChannel"),
       KEY(normalMapFlipY, "NormalMapConventionPositiveY"), SAME(diffuse), SAME(emissive),
       KEY(specular, "fresnelCoefficient", 0.04f, 0.04f, 0.04f), SAME(glossiness, 1), SAME(opacity, 1),
       KEY(normalScale, "bumpScale", 1), SAME(displacement), KEY(fresnelTransparency, "transparency"),
       SAME(anisotropy), SAME(anisotropyAngle), SAME(occlusionMap), SAME(normalMap), SAME(coatingNormalMap));
}

template <std::derived_from<KVPBRCommon> Record>
void TakeParameters(Record& r, auto& take) {
  constexpr bool since2021 = std::derived_from<Record, KVPBRSince2021x>;
  constexpr bool since2022 = std::same_as<Record, KVPBR2022xMaterial>;
  // The preset for each channel of sheenColor, not for the parameter named sheen: black for
  // KVPBR2022xMaterial, white for the earlier records that have the color.
  constexpr float sheen = since2022 ? 0 : 1;
  take(KEY(useGASColor, "UseGASColor"), KEY(cutoutFromAlbedoAlpha, "UseAlphaDiffuseChannel"));
  // The member depends on Record, so a record without it still compiles: the discarded branch is
  // not instantiated.
  if constexpr (since2022) take(SAME(subtype));
  take(SAME(albedo), SAME(specularTint, 1, 1, 1), SAME(roughness), SAME(anisotropy), SAME(anisotropyRotation),
       SAME(metallic), SAME(specular, 1), SAME(transparency));
  if constexpr (!since2022) take(SAME(sheen));
  if constexpr (since2021) take(SAME(sheenColor, sheen, sheen, sheen), SAME(sheenRoughness, 0.3f));
  take(SAME(normal, true));
  if constexpr (since2021) take(SAME(displacement));
  take(SAME(clearcoat), SAME(clearcoatRoughness), SAME(clearcoatNormal, true), SAME(cutoutOpacity, 1),
       SAME(emissionEnergyNormalization), SAME(emissionColor, 1, 1, 1), SAME(emissionValue),
       SAME(emissionMode), SAME(flakeColor, 1, 1, 1), SAME(flakeCoverage), SAME(flakeSize, 0.5f),
       SAME(flakeRoughness));
  if constexpr (since2022) take(SAME(flipFlop), SAME(flipFlopColor, 1, 1, 1));
  take(SAME(thinWalled, true), SAME(ior, 1.5f));
  if constexpr (since2022) take(SAME(abbeNumber));
  // Infinity equals itself, so the writer leaves out an infinite distance like any other preset.
  take(SAME(attenuationColor, 1, 1, 1), SAME(attenuationDistance, std::numeric_limits<float>::infinity()),
       SAME(subsurfaceColor));
  if constexpr (since2021) take(SAME(subsurfaceAnisotropy), SAME(translucency));
}

#undef SAME
#undef KEY

}  // namespace vis::unit
