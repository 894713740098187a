/*
 * Defines the channels and settings of a physical material as enums, and turns their values into
 * document names and back. The enum values index the name tables, so the order of both must agree;
 * Count, IsValid, GetName, FromName and ForEach all rest on those tables. Value, Numbers and
 * Modifier give scalar and colour channels one common form as float arrays, so that templates can
 * handle both kinds alike.
 */
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <string_view>

#include "ambiance/QORVisColor.h"

// The vocabulary of physical materials, with the names that their configuration documents use.
namespace KLT {

// Must stay three floats and nothing else: Numbers takes its length from the size, and Modifier
// casts the bits.
struct Float3 {
  bool operator==(const Float3&) const = default;
  float x = 0, y = 0, z = 0;
};

// The three kinds of channel.
namespace ParameterFloat {
// A new channel needs its name at the same place in the table below. Its place also matters to
// HasUvTransform, which takes everything up to eDisplacement.
enum Type : int32_t {
  eRoughness,
  eGlossiness,
  eAnisotropy,
  eAnisotropyAngle,
  eBumpScale,
  eTransparency,
  eOpacity,
  eEdgeColorBias,
  eDisplacement,
  eFlakesWeight,
  eFlakesStrength,
  eFlakesScale,
  eFlakesBump,
  eFlakesRoughness,
  eFlakesDensity,
  ePearlFlakesBump,
  ePearlFlakesDensity,
  eCoatingGlossiness,
  eCoatingBump,
  eCoatingScale
};
}
namespace ParameterFloat3 {
enum Type : int32_t {
  eDiffuse,
  eFresnelCoefficient,
  eEmissive,
  eEdgeColor,
  eFlakesColor,
  ePearlFlakesColor,
  eCoatingFresnelCoefficient
};
}
namespace ParameterMap {
enum Type : int32_t { eNormalMap, eHeightMap, eCoatingNormalMap, eOcclusionMap };
enum Convention : int32_t { ePositiveY, eNegativeY };
}  // namespace ParameterMap

// Whether a channel uses its value or its texture.
namespace ParameterMode {
enum Type : int32_t { eScalar, eTexture };
}
namespace MappingOperator {
enum Type : int32_t { eNone, ePlanar, eSpherical, eCubic, eFiniteCylindrical, eInfiniteCylindrical };
}
// Where alpha comes from.
namespace AlphaMode {
enum Type : int32_t { ePhysicalMaterial, eDiffuseChannel };
}
namespace FabricsMode {
enum Type : int32_t { eVelvet, eSilkVelvet, eSatin };
}
namespace Filtering {
// eInvalid has no name in the table, so IsValid refuses it and FromName gives it only if it is
// passed as the fallback.
enum Type : int32_t { eNearest, eLinear, eNone, eInvalid };
}
namespace Wrapping {
enum Mode : int32_t { eRepeat, eClampToEdge, eClampToBorder, eMirror, eMirrorOnce, eInvalid };
}

struct TextureSampler {
  Filtering::Type minFilter = Filtering::eLinear;
  Filtering::Type magFilter = Filtering::eLinear;
  Filtering::Type mipFilter = Filtering::eLinear;
  Wrapping::Mode texCoordUWrap = Wrapping::eRepeat;
  Wrapping::Mode texCoordVWrap = Wrapping::eRepeat;
  QORVisColorf borderColor;
};

// Names<Enum>::All has a name for each value.
template <class Enum>
struct Names;
// The array takes its length from the names that are listed. The compiler does not notice a
// missing name; the later ones would move down by one value.
#define KLTNames(Enum, ...)                             \
  template <>                                           \
  struct Names<Enum> {                                  \
    static constexpr const char* All[] = {__VA_ARGS__}; \
  }
// In the order of the enum: eBumpScale is 4, and "bumpScale" is the fifth name.
KLTNames(ParameterFloat::Type, "roughness", "glossiness", "anisotropy", "anisotropyAngle", "bumpScale",
         "transparency", "opacity", "edgeColorBias", "displacement", "flakesWeight", "flakesStrength",
         "flakesScale", "flakesBump", "flakesRoughness", "flakesDensity", "pearlFlakesBump",
         "pearlFlakesDensity", "coatingGlossiness", "coatingBump", "coatingScale");
KLTNames(ParameterFloat3::Type, "diffuse", "fresnelCoefficient", "emissive", "edgeColor", "flakesColor",
         "pearlFlakesColor", "coatingFresnelCoefficient");
KLTNames(ParameterMap::Type, "normalMap", "heightMap", "coatingNormalMap", "occlusionMap");
KLTNames(ParameterMap::Convention, "PositiveY", "NegativeY");
// Some tables keep the "e" of the enumerators and others do not. Documents are matched letter by
// letter, so the spelling is part of their format.
KLTNames(ParameterMode::Type, "eScalar", "eTexture");
KLTNames(MappingOperator::Type, "None", "Planar", "Spherical", "Cubic", "FiniteCylindrical",
         "InfiniteCylindrical");
KLTNames(AlphaMode::Type, "ePhysicalMaterial", "eDiffuseChannel");
KLTNames(FabricsMode::Type, "eVelvet", "eSilkVelvet", "eSatin");
KLTNames(Filtering::Type, "eNearest", "eLinear", "eNone");
KLTNames(Wrapping::Mode, "eRepeat", "eClampToEdge", "eClampToBorder", "eMirror", "eMirrorOnce");
#undef KLTNames

// Counts names, not enumerators: 3 for Filtering, which has four enumerators with eInvalid.
template <class Enum>
constexpr int Count = std::size(Names<Enum>::All);

template <class Enum>
constexpr bool IsValid(Enum value) {
  // The lower bound catches the -1 that FromName gives for an unknown name.
  return value >= 0 && value < Count<Enum>;
}

// Empty for a value that is none.
template <class Enum>
constexpr const char* GetName(Enum value) {
  return IsValid(value) ? Names<Enum>::All[value] : "";
}

template <class Enum>
constexpr Enum FromName(std::string_view name, Enum otherwise = Enum{-1}) {
  // The string_view makes this a comparison of text, not of pointers. The name must not come from
  // a null pointer.
  const auto found = std::ranges::find(Names<Enum>::All, name);
  return found == std::end(Names<Enum>::All) ? otherwise : static_cast<Enum>(found - Names<Enum>::All);
}

template <class Enum>
constexpr void ForEach(auto&& action) {
  // Goes by number, from 0, and leaves out values without a name, such as eInvalid.
  for (int value = 0; value < Count<Enum>; ++value) action(Enum{value});
}

// The value of a kind of channel, and the same as numbers.
template <class Channel>
using Value = std::conditional_t<std::is_same_v<Channel, ParameterFloat3::Type>, Float3, float>;
// One number for a scalar, three for a Float3.
template <class Channel>
using Numbers = std::array<float, sizeof(Value<Channel>) / sizeof(float)>;
constexpr std::array<float, 1> ToNumbers(float value) {
  return {value};
}
constexpr std::array<float, 3> ToNumbers(const Float3& value) {
  return {value.x, value.y, value.z};
}
constexpr float ToValue(const std::array<float, 1>& numbers) {
  return numbers[0];
}
constexpr Float3 ToValue(const std::array<float, 3>& numbers) {
  return {numbers[0], numbers[1], numbers[2]};
}

// The multiplier and the addend of a channel.
template <class Channel>
struct Modifier {
  // As documents list them: the multipliers, then the addends.
  using List = std::array<float, 2 * Numbers<Channel>().size()>;

  // One and zero leave a value as it is: x * 1 + 0.
  constexpr Modifier() : multiplier(GetOne()) {}
  // The cast relies on the multiplier being declared before the addend, without padding. For a
  // colour, the numbers 0 to 2 of the list become the multiplier and 3 to 5 the addend.
  explicit constexpr Modifier(const List& list) { *this = std::bit_cast<Modifier>(list); }
  constexpr List ToList() const { return std::bit_cast<List>(*this); }
  bool operator==(const Modifier&) const = default;

  Value<Channel> multiplier = {}, addend = {};

 private:
  static constexpr Value<Channel> GetOne() {
    Numbers<Channel> ones;
    ones.fill(1);
    return ToValue(ones);
  }
};

// Whether documents and material models keep the channel's UV transformation.
constexpr bool HasUvTransform(ParameterFloat::Type channel) {
  // Goes by the order of the enum: eDisplacement, 8, is the last that has one, and eFlakesWeight,
  // 9, has none.
  return channel <= ParameterFloat::eDisplacement;
}
constexpr bool HasUvTransform(ParameterFloat3::Type channel) {
  // The first four colours have one; eFlakesColor and those after it do not.
  return channel <= ParameterFloat3::eEdgeColor;
}
constexpr bool HasUvTransform(ParameterMap::Type) {
  return true;
}

// Value gives float for maps as well, so templates have to ask this before they read a value or a
// modifier.
template <class Channel>
concept HasValue = !std::is_same_v<Channel, ParameterMap::Type>;

}  // namespace KLT
