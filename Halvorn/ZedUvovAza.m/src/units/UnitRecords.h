/*
 * Holds a unit document in memory as lists of plain records that refer to one another by position
 * instead of by pointer. Append puts a record into a section and answers its index; At turns an
 * index back into a pointer, or into null. In this way a light instance leads to its light, a
 * material application to its material and a texture to its image. The kinds of light and of
 * material are alternatives of a std::variant, and the type member of each starts with the
 * enumerator of its kind.
 */
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "units/UnitEnumerations.h"

// The objects of a unit document as plain structures, for writer and reader alike. A member is named after
// its key; one that isn't optional is always written, and must be there to be read. A new member also needs
// its place in the tables of UnitJSON.cpp.
namespace vis::unit {

using Float2 = std::array<float, 2>;
using Float3 = std::array<float, 3>;
using Float4 = std::array<float, 4>;
using Float6 = std::array<float, 6>;
using Matrix3 = std::array<float, 9>;
using Matrix4 = std::array<float, 16>;

// A position in a section of the document. It is read as it stands: whoever follows it checks it.
using Index = int32_t;
// Being negative, it can't name a record, so At answers null for it as it does for an empty
// optional.
inline constexpr Index NoIndex = -1;

// Null for an index that names none.
template <class Record>
const Record* At(const std::vector<Record>& section, std::optional<Index> index) {
  // std::ssize is signed, so a negative index isn't turned into a huge unsigned one by the
  // comparison. In a section of three, 2 gives the last record, while 3 and -1 give null. The
  // pointer leads into the vector and is no longer valid once the section grows and reallocates.
  return index && *index >= 0 && *index < std::ssize(section) ? &section[*index] : nullptr;
}
// Answers where the record is.
template <class Record>
Index Append(std::vector<Record>& section, Record record) {
  // The record comes by value and is moved in, so it may even be a copy of one in the same
  // section. The first record gets index 0. Equal records aren't merged: each call adds one.
  section.push_back(std::move(record));
  return static_cast<Index>(section.size() - 1);
}

// A header made without arguments already names the generator and version 4.0; the content must be
// set for anything but a camera.
struct Header {
  ContentType content = ContentType::Camera;
  std::string generator = "ZedUvovAza";
  Version version = Version::V4_0;
};

// Whoever fills in the data pointer keeps the memory alive for as long as the record is used;
// copies of the record share that memory.
struct Binary {
  std::string uri;     // the name of a block that travels with the document
  std::string extUri;  // or of one that only the host can find
  uint64_t byteLength = 0;
  char* data = nullptr;  // not owned, and not written
};

// An image that the host keeps has no binary, and the host's number as its uid; others have their hash.
struct Image {
  std::optional<std::string> name;
  std::optional<Index> binary;
  // These are 32 bits wide and signed, while the byteLength of a Binary has 64 bits, so a larger
  // value must be checked before it is put here.
  std::optional<int32_t> byteOffset, byteLength;
  ImageFormat format = ImageFormat::JPG;
  std::optional<ImageUsage> usage;
  uint32_t uid = 0;
};

// Equality compares the type and then the numbers of the matrix exactly, with no tolerance. A
// missing transform isn't equal to an identity matrix, and a matrix with a NaN isn't even equal to
// itself.
struct Operator {
  MappingType type = MappingType::Planar;
  std::optional<Matrix4> transform;

  bool operator==(const Operator&) const = default;
};

struct MappingDescription {
  std::optional<TextureCoordinateSlot> slot;
  // The member can't bear the name of its key, because operator is a keyword of C++.
  std::optional<Operator> mappingOperator;  // "operator"
  std::optional<Matrix3> uvTransform;

  bool operator==(const MappingDescription&) const = default;
};

// Two textures are equal only if they agree in the image index as well as in the sampler settings
// and the mapping; the same picture under two indices makes them differ.
struct Texture {
  Index image = NoIndex;
  std::optional<WrapMode> uWrap, vWrap;
  std::optional<Filter> minFilter, magFilter;
  std::optional<Float4> borderColor;
  std::optional<MappingDescription> mapping;  // in version 3.2; later the application names it

  bool operator==(const Texture&) const = default;
};

// Has no type member and no virtual functions, so a LightCommon alone can't tell which light it
// belongs to; the std::variant does that.
struct LightCommon {
  std::optional<std::string> name;
  Float3 emissionColor{};
  float emissionValue = 0;
};

// The emission mode is always present here, unlike in the spot, directional, round, rectangle and
// tube lights, where it may be missing.
struct PointLight : LightCommon {
  LightType type = LightType::Point;
  EmissionMode emissionMode = EmissionMode::LuminousPower;
  std::optional<Index> profileTexture;  // in "images"
};

struct EnvironmentLight : LightCommon {
  LightType type = LightType::Environment;
  Index image = NoIndex;
  Projection projection = Projection::Cubemap;
};

// The direction starts as the zero vector, which points nowhere, so it has to be filled in.
struct SkyLight : LightCommon {
  LightType type = LightType::Sky;
  Float3 sun_direction{};
  bool enabled = true;
  float intensity = 1, altitude = 0;
};

struct SpotLight : LightCommon {
  LightType type = LightType::Spot;
  std::optional<EmissionMode> emissionMode;
  float cutoffAngle = 0, falloffAngle = 0;
};

struct DirectionalLight : LightCommon {
  LightType type = LightType::Directional;
  std::optional<EmissionMode> emissionMode;
};

// The parameter makes sphere and disk two distinct types with the same members. If they were one
// type, std::get and std::holds_alternative couldn't pick between them by type in the variant.
template <LightType Type>
struct RoundLight : LightCommon {
  LightType type = Type;
  std::optional<EmissionMode> emissionMode;
  float radius = 0;
};
using SphereLight = RoundLight<LightType::Sphere>;
using DiskLight = RoundLight<LightType::Disk>;

struct RectangleLight : LightCommon {
  LightType type = LightType::Rectangle;
  std::optional<EmissionMode> emissionMode;
  float width = 0, height = 0;
};

struct TubeLight : LightCommon {
  LightType type = LightType::Tube;
  std::optional<EmissionMode> emissionMode;
  float radius = 0, width = 0;
};

// Not in the order of LightType.
using Light = std::variant<PointLight, EnvironmentLight, SkyLight, SpotLight, DirectionalLight, SphereLight,
                           DiskLight, RectangleLight, TubeLight>;

// The index starts at 0, not at NoIndex, so an instance whose light isn't set refers to the first
// light of the document.
struct LightInstance {
  std::optional<Matrix4> matrix;
  Index light = 0;
  std::optional<bool> castShadows, cameraAligned;
};

struct Background {
  BackgroundType type = BackgroundType::Color;
  std::optional<std::vector<Float4>> colors;
  std::optional<float> horizonHeight;
  std::optional<Index> image;
  std::optional<SizeScaling> sizeScaling;
  float intensity = 1;
};

struct BackgroundGeometry {
  std::string type = "sphere";
  float size = 0;
  std::optional<Float3> shootPosition;
};

// As the first alternative, this is what a Ground holds when it is made without a value.
struct TransparentGround {
  std::string type = "transparent";
  float height = 0;
  std::optional<Float4> color;
  float reflectivity = 0, glossiness = 0, shadowIntensity = 1;
};

// Shares type, height and color with the transparent ground; material is the one key that only
// this kind has.
struct PhysicalGround {
  std::string type = "physical";
  float height = 0;
  std::optional<Float4> color;
  Index material = NoIndex;
};

// Its keys tell a reader the kind, not its type.
using Ground = std::variant<TransparentGround, PhysicalGround>;

// Radius and intensity have usable values even while the effect is off, so switching it on needs
// only the flag.
struct AmbientOcclusion {
  bool activation = false;
  float radius = 1, intensity = 3;
};

struct Reflection {
  bool activation = false;
};

struct RenderSettings {
  AmbientOcclusion ambientOcclusion;
  Reflection reflection;
};

// There is at most one environment light, but a list of directional ones. A missing list and an
// empty list are different states of the record.
struct Ambiance {
  std::string name;
  std::optional<Matrix4> transform;
  std::optional<Background> background;
  std::optional<BackgroundGeometry> backgroundGeometry;
  std::optional<Ground> ground;
  std::optional<LightInstance> environmentLight;
  std::optional<std::vector<LightInstance>> directionalLights;
  RenderSettings renderSettings;
};

// The clamp limits are always there, also while autoexposure is false.
struct Autoexposure {
  bool autoexposure = false;
  float clampMin = -10, clampMax = 20;
  std::optional<uint32_t> regionOfInterest;
};

struct MotionBlur {
  float strength = 1;
};

struct ToneMapper {
  std::string type = "Photographic";
  float crushBlack = 0, burnHighlight = 1, saturation = 1;
  Float3 colorCorrection{1, 1, 1};
};

struct Bloom {
  float intensity = 1, lightThreshold = 1;
};

struct Vignetting {
  float power = 0;
};

struct Camera {
  std::optional<std::string> name;
  std::string type;  // "perspective" or "orthographic"
  // The default is the identity. Doubles matter for distant cameras: near 1000000 a float moves in
  // steps of 0.0625, a double in far finer ones.
  std::array<double, 16> matrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};  // it may lie far away
  std::optional<bool> autoNearFar;
  std::optional<Float2> nearFar, sensorSize, sensorShift;
  std::optional<float> iso, exposure;
  std::optional<Autoexposure> autoexposure;
  std::optional<float> shutterSpeed;
  std::optional<MotionBlur> motionBlur;
  std::optional<float> gammaCorrection;
  std::optional<ToneMapper> toneMapper;
  std::optional<Bloom> bloom;
  std::optional<Vignetting> vignetting;
  std::optional<Index> colorGrading;  // in "images"
  std::optional<Float2> scale;
  // Not optional, so an orthographic camera carries one too; it stays 0 unless set.
  float focalLength = 0;
  std::optional<float> focusDistance, aperture;
  std::optional<int32_t> blades;
  std::optional<float> bladesRotation;
  std::optional<Float3> projectionDir;
};

struct Camera2D {
  std::optional<std::string> name;
  std::string type = "2DCamera";
  Float2 origin{};
  float zoom = 0, zoomRatio = 0;
  std::string zoomType;
};

struct RenderFrame {
  Index camera = 0;
  std::array<int32_t, 2> resolution{};
  std::optional<std::string> name, layer;
};

// The coefficients of a parameter are its multipliers, then its addends.
struct ScalarMaterialParameter {
  // Value and texture are independent, so either, both or neither may be there. With the
  // coefficients {0.5, 0.25} an input of 0.8 becomes 0.8 * 0.5 + 0.25 = 0.65.
  std::optional<float> value = {};
  std::optional<Index> texture = {};
  std::optional<Float2> MADCoefficients = {};
};

// Elements 0 to 2 of the coefficients multiply red, green and blue, and 3 to 5 are added to them;
// blue thus uses elements 2 and 5.
struct ColorMaterialParameter {
  std::optional<Float3> value = {};
  std::optional<Index> texture = {};
  std::optional<Float6> MADCoefficients = {};
};

// There is no plain value to fall back on, so the texture isn't optional; a material without one
// leaves out the whole parameter.
struct TextureMaterialParameter {
  Index texture = 0;
  std::optional<Float6> MADCoefficients;
};

struct BasicMaterial {
  MaterialType type = MaterialType::Basic;
  std::optional<bool> useGASColor;
  std::optional<Float3> AmbientColor;
  Float3 DiffuseColor{}, SpecularColor{};
  std::optional<float> AmbientCoeff, DiffuseCoeff, SpecularCoeff, TransparencyCoeff, ReflectionCoeff;
  float ShininessCoeff = 0;
  std::optional<Index> Texture;
  // The type needs its namespace, because inside the struct the member of the same name hides it.
  std::optional<unit::TextureFunction> TextureFunction;
  std::optional<TextureMappingMode> TextureMapping;
  std::optional<Float4> ProjectionPlaneS, ProjectionPlaneT;
  std::optional<bool> UseAlphaChannel;
};

struct PhysicalMaterial {
  MaterialType type = MaterialType::Physical;
  std::optional<std::string> name, uri;
  std::optional<bool> useGASColor, transparent, useAlphaDiffuseChannel, normalMapFlipY, coating,
      proceduralCoating, flakes;
  std::optional<Matrix3> uv0Transform, uv1Transform;
  std::optional<ColorMaterialParameter> diffuse, emissive, specular, coatingSpecular, flakesColor,
      pearlFlakesColor;
  std::optional<ScalarMaterialParameter> opacity, glossiness, normalScale, displacement, fresnelTransparency,
      anisotropy, anisotropyAngle;
  // These are bare indices: unlike the parameters above, they carry neither a value nor
  // coefficients.
  std::optional<Index> occlusionMap, bumpMap, normalMap, coatingNormalMap;  // in "textures"
  std::optional<float> alphaTest, diffuseAlpha, coatingGlossiness, coatingNormalBump, coatingNormalScale;
  std::optional<float> flakesScale, flakesBump, flakesRoughness, flakesDensity, pearlFlakesBump,
      pearlFlakesDensity;
  std::optional<Float3> scatteringCoefficient, absorptionCoefficient;
};

// What all generations of KVPBR have.
struct KVPBRCommon {
  std::optional<std::string> name;
  std::optional<bool> useGASColor, cutoutFromAlbedoAlpha, emissionEnergyNormalization, thinWalled;
  // The only member here that isn't optional, though its value and its texture may both be
  // missing.
  ColorMaterialParameter albedo;
  std::optional<ColorMaterialParameter> specularTint, flakeColor, emissionColor;
  std::optional<ScalarMaterialParameter> metallic, roughness, anisotropy, anisotropyRotation, transparency,
      cutoutOpacity, specular, flakeCoverage, flakeSize, flakeRoughness, clearcoat, clearcoatRoughness;
  std::optional<TextureMaterialParameter> normal, clearcoatNormal;
  std::optional<float> alphaTest, emissionValue, ior, attenuationDistance;
  std::optional<EmissionMode> emissionMode;
  std::optional<Float3> attenuationColor, subsurfaceColor;
};

// Has no type member of its own; the two generations derived from it add theirs.
struct KVPBRSince2021x : KVPBRCommon {
  std::optional<MaterialSubtype> subtype = MaterialSubtype::Generic;  // also where a document names none
  std::optional<TextureMaterialParameter> displacement;
  std::optional<ScalarMaterialParameter> translucency, sheenRoughness;
  std::optional<ColorMaterialParameter> sheenColor;
  std::optional<float> subsurfaceAnisotropy;
};

struct KVPBRMaterial : KVPBRCommon {
  MaterialType type = MaterialType::KVPBR;
  std::optional<ScalarMaterialParameter> sheen;
};

struct KVPBR2021xMaterial : KVPBRSince2021x {
  MaterialType type = MaterialType::KVPBR2021x;
  std::optional<ScalarMaterialParameter> sheen;
};

// Has no sheen scalar, unlike the two generations above, but inherits sheenColor and
// sheenRoughness.
struct KVPBR2022xMaterial : KVPBRSince2021x {
  MaterialType type = MaterialType::KVPBR2022x;
  std::optional<ScalarMaterialParameter> flipFlop;
  std::optional<ColorMaterialParameter> flipFlopColor;
  std::optional<float> abbeNumber;
};

// A single number is always read as a float, the index of a texture too; the integer 0 stands for no value.
using ShaderParameterValue = std::variant<int32_t, float, Float2, Float3, Float4, Matrix4>;

// Nothing ties the type to the alternative held in the value, so they must be set together. A new
// parameter says Float1 but holds the integer 0, which means no value.
struct ShaderParameter {
  std::string parameterName;
  ShaderParameterType parameterType = ShaderParameterType::Float1;
  ShaderParameterValue parameterValue;
};

struct ShaderMaterial {
  MaterialType type = MaterialType::Shader;
  std::optional<std::string> name;
  std::string shaderName, activeTechnique;
  std::vector<ShaderParameter> shaderParameters;
  std::optional<bool> useGASColor;
  std::optional<Index> baseMaterial;
  // Neither written nor read: an export moves it to "materials" and sets baseMaterial.
  std::optional<std::variant<BasicMaterial, KVPBRMaterial>> embeddedBaseMaterial;
};

using Material = std::variant<BasicMaterial, PhysicalMaterial, KVPBRMaterial, KVPBR2021xMaterial,
                              KVPBR2022xMaterial, ShaderMaterial>;

// Joins the name of a material parameter with a mapping. The link sits in the application, so two
// applications of one material can map its textures differently.
struct TextureMapping {
  std::string parameter;
  Index mapping = 0;  // in "mappingDescriptions"
};

// The index starts at 0, so an application whose material isn't set takes the first one.
struct MaterialApplication {
  Index material = 0;
  std::optional<uint32_t> layer;
  std::optional<Inheritance> inheritance;
  std::optional<std::vector<TextureMapping>> textureMappings;
  std::optional<bool> isDecalApplied, isDecalAttached;
  std::optional<Index> decalProjector;
};

// The operator isn't optional here as it is in a mapping description, so a projector has one at
// any time, planar unless set.
struct DecalProjector {
  uint32_t uid = 0;
  Operator mappingOperator;  // "operator"
  std::optional<std::string> boundingShape;
  std::optional<DecalProjectorMode> mode;
  std::optional<Float2> implicitScale;
};

}  // namespace vis::unit
