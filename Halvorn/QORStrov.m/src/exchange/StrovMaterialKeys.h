/*
 * Pairs the parameters of three material models with the JSON keys of a document, one constant
 * table for each model. A row also tells the form in which the value stands, the JSON that
 * replaces a missing key and, for enumerations, the words. Names are unique only within a table:
 * "specular" is the key of fresnelCoefficient in the physical table, but a parameter of its own in
 * the PBR one. A row must therefore be looked up in the table of its own model.
 */
#pragma once

#include "exchange/StrovWords.h"
#include "units/UnitEnumerations.h"

// How the parameters of the material models stand in a "materials" entry.
namespace strov {

// An aggregate filled by position: parameter, key, form, preset, words. A row that sets a later
// field must fill those before it, which is why many rows hold nullptr as their key. Reordering
// the fields would change the meaning of the tables.
struct MaterialKey {
  // Value is the default of the form field, so a row that names only its parameter, such as
  // {"ior"}, is read as a plain value or one that may carry a texture.
  enum Form {
    Value,         // plain, or for a parameter that takes textures {"value", "MADCoefficients", "texture"}
    Wrapped,       // {"value"} although it takes none
    TextureIndex,  // nothing but the index
    Flag,          // an integer as a boolean
    FlagIfSet,
    Threshold,  // an integer as 0.5, if set
    Word,
    Distance  // infinity stands as a large number
  };

  // The row of bumpScale gives "normalScale", that of opacity, whose key is null, gives "opacity".
  // Reading the key field directly would miss the second case.
  const char* GetKey() const { return key ? key : parameter; }

  const char* parameter;
  const char* key = nullptr;  // where it is not the parameter's name
  Form form = Value;
  // Text that must parse as JSON by itself: "[0, 0, 0]" is an array of three numbers, and "3" for
  // TextureFunction is a number, not one of its words. Null means that the row names no value for
  // a missing key, which differs from a preset of "0".
  const char* preset = nullptr;  // in JSON, for an entry without the key
  // Filled only in rows of the form Word, and empty in the others.
  Words words = {};
};

// Unit documents have the same words.
inline constexpr const auto& functionWords = vis::unit::Words<vis::unit::TextureFunction>;
// A reference to the list of the unit documents, not a copy, so a word changed there changes here
// too.
inline constexpr const auto& textureMappingWords = vis::unit::Words<vis::unit::TextureMappingMode>;
inline constexpr const auto& subtypeWords = vis::unit::Words<vis::unit::MaterialSubtype>;
constexpr int EnvironmentMapping = 3;
inline constexpr const char* emittanceWords[] = {"LUMINOUS_EMITTANCE", "LUMINOUS_POWER"};
// By QORShaderParameterType.
inline constexpr const char* shaderParameterWords[] = {
    nullptr,           "ParamTypeFloat1", "ParamTypeFloat4", "ParamTypeMatrix4", "ParamTypeTexture",
    "ParamTypeFloat2", "ParamTypeFloat3"};
// JSON has no number for infinity, so this finite one stands for it. The preset of
// attenuationDistance spells the same value as "1000000"; change both together, or a missing key
// no longer means the same as an infinite distance.
constexpr double LongestDistance = 1e6;

// Defined once because all three tables begin with it.
inline constexpr MaterialKey useGASColor = {"UseGASColor", "useGASColor", MaterialKey::FlagIfSet};

// Of the coefficients, the ambient, diffuse and specular ones have a preset of 1, while
// transparency, reflection and shininess have none.
inline constexpr MaterialKey basicKeys[] = {
    useGASColor,
    {"AmbientColor"},
    {"DiffuseColor"},
    {"SpecularColor"},
    {"AmbientCoeff", nullptr, MaterialKey::Value, "1"},
    {"DiffuseCoeff", nullptr, MaterialKey::Value, "1"},
    {"SpecularCoeff", nullptr, MaterialKey::Value, "1"},
    {"TransparencyCoeff"},
    {"ReflectionCoeff"},
    {"ShininessCoeff"},
    {"Texture", nullptr, MaterialKey::TextureIndex},
    {"TextureFunction", nullptr, MaterialKey::Word, "3", functionWords},
    {"TextureMapping", nullptr, MaterialKey::Word, "0", textureMappingWords},
    {"ProjectionPlaneS"},
    {"ProjectionPlaneT"}};

// Most rows have a preset here, unlike those of the PBR table: displacement is "0" in this one and
// has none there. A preset decides how documents without the key look, so a changed one alters
// materials that never mention it.
inline constexpr MaterialKey physicalKeys[] = {
    useGASColor,
    {"UseAlphaDiffuseChannel", "useAlphaDiffuseChannel", MaterialKey::FlagIfSet},
    {"IsAlphaTestEnabled", "alphatTest", MaterialKey::Threshold},
    {"DiffuseAlphaMultiplier", "diffuseAlpha", MaterialKey::Value, "0"},
    {"glossiness", nullptr, MaterialKey::Value, "1"},
    {"diffuse", nullptr, MaterialKey::Value, "[0, 0, 0]"},
    {"fresnelCoefficient", "specular", MaterialKey::Value, "[0.04, 0.04, 0.04]"},
    {"emissive", nullptr, MaterialKey::Value, "[0, 0, 0]"},
    {"transparency", "fresnelTransparency", MaterialKey::Value, "0"},
    {"opacity", nullptr, MaterialKey::Value, "1"},
    {"anisotropy", nullptr, MaterialKey::Value, "0"},
    {"anisotropyAngle", nullptr, MaterialKey::Value, "0"},
    {"bumpScale", "normalScale", MaterialKey::Value, "1"},
    {"displacement", nullptr, MaterialKey::Value, "0"},
    {"Flakes", "flakes", MaterialKey::Value, "0"},
    {"flakesColor", nullptr, MaterialKey::Wrapped, "[0, 0, 0]"},
    {"flakesWeight"},
    {"flakesStrength"},
    {"flakesScale", nullptr, MaterialKey::Value, "0.5"},
    {"flakesBump", nullptr, MaterialKey::Value, "1"},
    {"flakesRoughness", nullptr, MaterialKey::Value, "0.25"},
    {"flakesDensity", nullptr, MaterialKey::Value, "1"},
    {"pearlFlakesColor", nullptr, MaterialKey::Wrapped, "[0, 0, 0]"},
    {"pearlFlakesBump", nullptr, MaterialKey::Value, "1"},
    {"pearlFlakesDensity", nullptr, MaterialKey::Value, "1"},
    {"Coating", "coating", MaterialKey::Value, "0"},
    {"ProceduralCoating", "proceduralCoating", MaterialKey::Value, "0"},
    {"coatingGlossiness", nullptr, MaterialKey::Value, "1"},
    {"coatingBump", "coatingNormalBump", MaterialKey::Value, "0"},
    {"coatingScale", "coatingNormalScale", MaterialKey::Value, "0"},
    {"heightMap", nullptr, MaterialKey::TextureIndex},
    {"NormalMapConventionPositiveY", "normalMapFlipY", MaterialKey::Flag},
    {"normalMap", nullptr, MaterialKey::TextureIndex},
    {"coatingNormalMap", nullptr, MaterialKey::TextureIndex},
    {"occlusionMap", nullptr, MaterialKey::TextureIndex}};

// Of all releases; each takes those that it has.
inline constexpr MaterialKey pbrKeys[] = {
    useGASColor,
    {"transparency"},
    {"UseAlphaDiffuseChannel", "cutoutFromAlbedoAlpha", MaterialKey::FlagIfSet},
    {"IsAlphaTestEnabled", "alphaTest", MaterialKey::Threshold},
    {"DiffuseAlphaMultiplier", "diffuseAlpha"},
    {"albedo"},
    {"specularTint"},
    {"roughness"},
    {"anisotropy"},
    {"anisotropyRotation"},
    {"metallic"},
    {"specular"},
    {"sheen"},
    {"normal"},
    {"clearcoat"},
    {"clearcoatRoughness"},
    {"clearcoatNormal"},
    {"cutoutOpacity"},
    {"emissionColor"},
    {"emissionValue"},
    {"emissionMode", nullptr, MaterialKey::Word, nullptr, emittanceWords},
    {"emissionEnergyNormalization", nullptr, MaterialKey::Flag},
    {"flakeColor"},
    {"flakeCoverage"},
    {"flakeSize"},
    {"flakeRoughness"},
    {"thinWalled", nullptr, MaterialKey::Flag},
    {"ior"},
    {"attenuationColor"},
    {"attenuationDistance", nullptr, MaterialKey::Distance, "1000000"},
    {"subsurfaceColor"},
    {"sheenColor"},
    {"sheenRoughness"},
    {"translucency"},
    {"displacement"},
    {"subsurfaceAnisotropy"},
    {"subtype", nullptr, MaterialKey::Word, nullptr, subtypeWords},
    {"flipFlop"},
    {"flipFlopColor"},
    {"abbeNumber"}};

}  // namespace strov
