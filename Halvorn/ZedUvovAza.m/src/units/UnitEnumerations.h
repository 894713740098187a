/*
 * Ties each enumeration of the format to its words by position: a value is the index of its word
 * in the table for its type. WordOf reads the table by index when writing, and ValueOf searches it
 * when reading. Both answer with the type's fallback instead of failing. Values and words must
 * therefore be added, removed or moved together.
 */
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "units/UnitExport.h"

// The enumerations of unit documents, and the words that stand for their values. The numbers are this
// format's own: scene packages and the library's classes number the same words differently.
namespace vis::unit {

using Version = FormatVersion;
enum class ContentType : int32_t { Camera, Light, Texture, MaterialApplication, Material, Ambiance };
// The ambiance conversion gets these by subtracting the library's first kind from its own, so the
// order up to Backplate has to follow the library's.
enum class BackgroundType : int32_t {
  Color,
  Gradient,
  GradientWithHorizon,
  Cubemap,
  LatLong,
  Backplate,
  Sky
};
// Cast straight to and from the back plate's scaling, so these numbers must match that class as
// well as the words below.
enum class SizeScaling : int32_t { BestFit, FitWidth, FitHeight };
enum class LightType : int32_t { Point, Spot, Directional, Sphere, Tube, Disk, Rectangle, Environment, Sky };
enum class EmissionMode : int32_t { LuminousExitance, LuminousPower, LuminousIntensity };
enum class Projection : int32_t { Cubemap, LatLong };
// Some values and words differ: Basic is written as Visu_Basic and Shader as RORIZ.
enum class MaterialType : int32_t { Basic, Physical, KVPBR, KVPBR2021x, KVPBR2022x, Shader };
// Basic is 8 here but 0 in MaterialType, and the two are written with different words, so the
// enumerations can't stand in for each other.
enum class MaterialSubtype : int32_t {
  Generic,
  Metal,
  Glass,
  Plastic,
  Textile,
  Leather,
  CarPaint,
  Emissive,
  Basic,
  Wood
};
enum class ShaderParameterType : int32_t { Float1, Float2, Float3, Float4, Matrix, Texture };
enum class TextureFunction : int32_t { Modulate, Blend, Decal, Replace };
enum class TextureMappingMode : int32_t { User, ObjectLinearPlanar, EyeLinearPlanar, Environment };
enum class Inheritance : int32_t { Inherit, NoInherit, ForceInherit };
enum class MappingType : int32_t {
  Planar,
  Cubic,
  FiniteCylindrical,
  InfiniteCylindrical,
  InfiniteCylindricalNormAnglePres,
  Spherical
};
enum class DecalProjectorMode : int32_t { Explicit, Implicit };
enum class TextureCoordinateSlot : int32_t { TexCoord0, TexCoord1 };
enum class WrapMode : int32_t { Repeat, MirroredRepeat, ClampToEdge, ClampToBorder };
enum class Filter : int32_t {
  Nearest,
  NearestMipmapNearest,
  NearestMipmapLinear,
  Linear,
  LinearMipmapNearest,
  LinearMipmapLinear
};
enum class ImageFormat : int32_t { JPG, PNG, DDS, Basis, KTX2, HDR };
enum class ImageUsage : int32_t { NoTranscode, RGB, RGBA, RGBHQ, NormalMap, Grayscale };

// The words in the order of the values.
template <class Enum>
inline constexpr auto Words = nullptr;
// The general template is a null pointer without a size, so using an enumeration that has no table
// fails to compile. The array takes its length from the words: a forgotten one compiles, but then
// the last value counts as unknown.
template <>
inline constexpr std::array Words<Version> = {"3.2", "4.0"};
template <>
inline constexpr std::array Words<ContentType> = {"camera",   "light",   "texture", "materialApplication",
                                                  "material", "ambiance"};
template <>
inline constexpr std::array Words<BackgroundType> = {
    "color", "gradient", "gradientWithHorizon", "cubemap", "latlong", "backplate", "sky"};
template <>
inline constexpr std::array Words<SizeScaling> = {"bestFit", "fitWidth", "fitHeight"};
template <>
inline constexpr std::array Words<LightType> = {"point", "spot",      "directional", "sphere", "tube",
                                                "disk",  "rectangle", "environment", "sky"};
template <>
inline constexpr std::array Words<EmissionMode> = {"LUMINOUS_EXITANCE", "LUMINOUS_POWER",
                                                   "LUMINOUS_INTENSITY"};
template <>
inline constexpr std::array Words<Projection> = {"cubemap", "latlong"};
template <>
inline constexpr std::array Words<MaterialType> = {"Visu_Basic",  "Physical",    "KVPBR",
                                                   "KVPBR 2021x", "KVPBR 2022x", "RORIZ"};
// Car Paint is written with a space, unlike its value's name.
template <>
inline constexpr std::array Words<MaterialSubtype> = {
    "Generic", "Metal", "Glass", "Plastic", "Textile", "Leather", "Car Paint", "Emissive", "Basic", "Wood"};
template <>
inline constexpr std::array Words<ShaderParameterType> = {
    "RORIZShaderParameterFloat1", "RORIZShaderParameterFloat2", "RORIZShaderParameterFloat3",
    "RORIZShaderParameterFloat4", "RORIZShaderParameterMatrix", "RORIZShaderParameterTexture"};
template <>
inline constexpr std::array Words<TextureFunction> = {"MODULATE", "BLEND", "DECAL", "REPLACE"};
// Capitals differ from table to table and count when words are compared: Environment here is no
// match for the environment of the light types.
template <>
inline constexpr std::array Words<TextureMappingMode> = {"User", "ObjectLinearPlanar", "EyeLinearPlanar",
                                                         "Environment"};
template <>
inline constexpr std::array Words<Inheritance> = {"INHERIT", "NO_INHERIT", "FORCE_INHERIT"};
template <>
inline constexpr std::array Words<MappingType> = {
    "PLANAR",   "CUBIC", "FINITE_CYLINDRICAL", "INFINITE_CYLINDRICAL", "INFINITE_CYLINDRICAL_NORM_ANGLE_PRES",
    "SPHERICAL"};
template <>
inline constexpr std::array Words<DecalProjectorMode> = {"EXPLICIT", "IMPLICIT"};
template <>
inline constexpr std::array Words<TextureCoordinateSlot> = {"TEX_COORD_0", "TEX_COORD_1"};
template <>
inline constexpr std::array Words<WrapMode> = {"REPEAT", "MIRRORED_REPEAT", "CLAMP_TO_EDGE",
                                               "CLAMP_TO_BORDER"};
template <>
inline constexpr std::array Words<Filter> = {"NEAREST", "NEAREST_MIPMAP_NEAREST", "NEAREST_MIPMAP_LINEAR",
                                             "LINEAR",  "LINEAR_MIPMAP_NEAREST",  "LINEAR_MIPMAP_LINEAR"};
// An unknown format reads as jpg, the first entry, so a caller that must tell the two apart has to
// check the word itself.
template <>
inline constexpr std::array Words<ImageFormat> = {"jpg", "png", "dds", "basis", "ktx2", "hdr"};
template <>
inline constexpr std::array Words<ImageUsage> = {"NO_TRANSCODE", "RGB",        "RGBA",
                                                 "RGBHQ",        "NORMAL_MAP", "GRAYSCALE"};

// What an unknown word or value is taken for.
template <class Enum>
inline constexpr Enum Fallback{};
// The other enumerations fall back to zero, their first value, such as Repeat for WrapMode. Here
// the fallback is the second value, so an unreadable mode becomes Implicit and is written as
// IMPLICIT.
template <>
inline constexpr DecalProjectorMode Fallback<DecalProjectorMode> = DecalProjectorMode::Implicit;

// Usable for numbers cast from elsewhere. A negative one turns into a huge unsigned index and
// fails the same test as one past the end: a WrapMode of -1 or 4 gives REPEAT.
template <class Enum>
constexpr const char* WordOf(Enum value) {
  const bool known = static_cast<size_t>(value) < Words<Enum>.size();
  return Words<Enum>[static_cast<size_t>(known ? value : Fallback<Enum>)];
}

// Compares whole words exactly, from the first on. CLAMP_TO_EDGE gives 2, ClampToEdge, while
// clamp_to_edge matches nothing and gives Repeat. The result doesn't show whether the word was
// known.
template <class Enum>
constexpr Enum ValueOf(std::string_view word) {
  for (size_t i = 0; i < Words<Enum>.size(); ++i)
    if (word == Words<Enum>[i]) return static_cast<Enum>(i);
  return Fallback<Enum>;
}

}  // namespace vis::unit
