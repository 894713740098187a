/*
 * Turns the integer codes of a document into manifest words and back, by position in constant
 * tables. Most enums stand directly above the table that they index, so an enumerator and its word
 * have to be added, moved or removed together. CodeOf searches a table for a word and WordOf
 * indexes one with a code; both pass over null entries and answer with the caller's fallback when
 * nothing fits. The remaining functions are small predicates on the version of a document and the
 * bit of an attribute.
 */
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// The codes of a document, each with the words that stand for it in a manifest: the code is the word's index.
namespace strov {

using Words = std::span<const char* const>;

// Codes without a word have a null one.
constexpr int CodeOf(Words words, std::string_view word, int otherwise) {
  // The match is exact, case included, and the first hit wins: "UNKNOWN" in geometricTypeWords
  // gives 1, although 2 and 3 have the same word.
  for (size_t code = 0; code < words.size(); ++code)
    if (words[code] && word == words[code]) return static_cast<int>(code);
  return otherwise;
}

// The sign is tested before the cast, since -1 as a size_t would be huge. A code past the end or
// one with a null word gives the fallback: WordOf(unitWords, 3) is null, so a caller that passes
// no fallback has to test the result before making a string of it.
constexpr const char* WordOf(Words words, int code, const char* otherwise = nullptr) {
  return code >= 0 && static_cast<size_t>(code) < words.size() && words[code] ? words[code] : otherwise;
}

// What a version brings. Versions are floats, and 3.1f lies below 3.1.
constexpr bool HasVertexLayouts(float version) {
  return version >= 3.0f;
}
constexpr bool HasLightsAndCameras(float version) {
  // The float is widened to double here: 3.1f becomes about 3.0999999, which this bound lets
  // through and a bound of 3.1 would refuse.
  return version >= 3.09999;
}

inline constexpr char UnitGenerator[] = "ZedUvovAza";
inline constexpr char QuantizedWord[] = "BBOX_QUANTIZATION_16_16_16";
inline constexpr char Oct24Word[] = "OCT_24";

enum Unit : int32_t { Millimetre, Metre, Inch };
inline constexpr const char* unitWords[] = {"mm", "m", "inch"};

enum Axis : int32_t { AxisX, AxisY, AxisZ };

// BufferKindCount has to stay last; as 4 it equals the number of words and has none itself.
enum BufferKind : int32_t { VertexData, IndexData, PrimitiveData, ImageData, BufferKindCount };
inline constexpr const char* bufferKindWords[] = {"VertexData", "IndexData", "PrimitiveData", "ImageData"};

enum IndexFormat : int32_t { Index8, Index16, Index32 };
inline constexpr const char* indexFormatWords[] = {"UNSIGNED_BYTE", "UNSIGNED_SHORT", "UNSIGNED_INT"};

enum DrawMode : int32_t { Points, Lines, Triangles };
inline constexpr const char* drawModeWords[] = {"POINTS", "LINES", "TRIANGLES"};
// Of the attributes that a node hands down to all that it shows.
constexpr int32_t HandedDown = 3;

// Starts at 4 to line up with the table below, where index 4 is "FACE" and 9 is "WIRE_EDGE".
// ApplicationDefined is 16, one past the last word, so WordOf answers it with the fallback.
enum GeometricType : int32_t {
  Face = 4,
  Edge,
  BoundaryEdge,
  SharpEdge,
  SmoothEdge,
  WireEdge,
  ApplicationDefined = 16
};
inline constexpr const char* geometricTypeWords[] = {
    nullptr,         "UNKNOWN",        "UNKNOWN",     "UNKNOWN",      "FACE",           "EDGE",
    "BOUNDARY_EDGE", "SHARP_EDGE",     "SMOOTH_EDGE", "WIRE_EDGE",    "BOUNDARY_POINT", "SHARP_POINT",
    "SMOOTH_POINT",  "SURFACIC_POINT", "FREE_POINT",  "ISOPARAMETRIC"};

// Documents without layouts name an attribute by the bit of its code.
enum Attribute : int32_t { ePosition, eNormal, eUV0, eUV1, eColor, eTangent, eBinormal, AttributeCount };
inline constexpr const char* attributeWords[] = {"POSITION", "NORMAL",  "TEX_COORD_0", "TEX_COORD_1",
                                                 "COLOR",    "TANGENT", "BINORMAL"};
// The attribute has to be a valid shift count. eNormal gives 2 and eColor gives 16, so flags of
// several attributes can be combined with a bitwise or.
constexpr int32_t GetFlag(int32_t attribute) {
  return 1 << attribute;
}

enum ComponentFormat : int32_t { Float, Double, UnsignedShort, UnsignedByte };
inline constexpr const char* componentFormatWords[] = {"FLOAT", "DOUBLE", "UNSIGNED_SHORT", "UNSIGNED_BYTE"};
// Bytes of one component, indexed by ComponentFormat: three Float components take 3 * 4 = 12
// bytes.
inline constexpr unsigned componentSizes[] = {4, 8, 2, 1};

// OtherImage is 5 while the table ends at index 4, so it has no word.
enum ImageFormat : int32_t { PNG, JPEG, DDS, HDR, Basis, OtherImage };
inline constexpr const char* imageFormatWords[] = {"png", "jpg", "dds", "hdr", "basis"};
// By VKL::EUsageFormat.
inline constexpr const char* usageWords[] = {"", "RGB", "RGBA", "RGBHQ", "NORMAL_MAP", "GRAYSCALE"};

// The numbers matter as well as the words: SamplerOf casts them straight to vis::unit::Filter, and
// those of Wrap to vis::unit::WrapMode.
enum Filter : int32_t {
  Nearest,
  NearestMipNearest,
  NearestMipLinear,
  Linear,
  LinearMipNearest,
  LinearMipLinear
};
inline constexpr const char* filterWords[] = {"NEAREST", "NEAREST_MIPMAP_NEAREST", "NEAREST_MIPMAP_LINEAR",
                                              "LINEAR",  "LINEAR_MIPMAP_NEAREST",  "LINEAR_MIPMAP_LINEAR"};

enum Wrap : int32_t { Repeat, MirroredRepeat, ClampToEdge, ClampToBorder };
inline constexpr const char* wrapWords[] = {"REPEAT", "MIRRORED_REPEAT", "CLAMP_TO_EDGE", "CLAMP_TO_BORDER"};

// A mapping record keeps either a Slot or an Operator in the same m_Type, and m_HasOperator tells
// which: 1 is TexCoord0 without an operator and Planar with one.
enum Slot : int32_t { NoSlot, TexCoord0, TexCoord1 };
inline constexpr const char* slotWords[] = {nullptr, "TEX_COORD_0", "TEX_COORD_1"};

enum Operator : int32_t {
  NoOperator,
  Planar,
  Cubic,
  FiniteCylindrical,
  InfiniteCylindrical,
  Spherical,
  AnglePreserving
};
inline constexpr const char* operatorWords[] = {nullptr,
                                                "PLANAR",
                                                "CUBIC",
                                                "FINITE_CYLINDRICAL",
                                                "INFINITE_CYLINDRICAL",
                                                "SPHERICAL",
                                                "INFINITE_CYLINDRICAL_NORM_ANGLE_PRES"};

// Several models share these labels with different sets of keys, so the type alone does not tell
// which keys an entry has.
enum MaterialType : int32_t {
  PointBasic,
  LineBasic,
  MeshBasic,
  Phong,
  VisuBasic,
  Physical,
  KVPBR2019,
  KVPBR2021,
  KVPBR2022,
  ShaderMaterial
};
inline constexpr const char* materialTypeWords[] = {"PointBasic",  "LineBasic", "MeshBasic", "Phong",
                                                    "Visu_Basic",  "Physical",  "KVPBR",     "KVPBR 2021x",
                                                    "KVPBR 2022x", "RORIZ"};
// The values of "side".
enum Side : int32_t { FrontSide = 0, BothSides = 2 };

enum Inheritance : int32_t { NoInherit, Inherit, ForceInherit };
inline constexpr const char* inheritanceWords[] = {"NO_INHERIT", "INHERIT", "FORCE_INHERIT"};
constexpr int32_t NoLayer = -2;

inline constexpr const char* boundingShapeWords[] = {"BOX", "CYLINDER", "SPHERE"};
inline constexpr const char* decalModeWords[] = {"IMPLICIT", "EXPLICIT"};

enum LightType : int32_t {
  PointLight,
  EnvironmentLight,
  SpotLight,
  DirectionalLight,
  TubeLight,
  SphereLight,
  DiskLight,
  RectangleLight,
  SkyLight
};
inline constexpr const char* lightTypeWords[] = {"point",  "environment", "spot",      "directional", "tube",
                                                 "sphere", "disk",        "rectangle", "sky"};
// From the "emissionValue" of a directional light to the power of its rep.
constexpr double DirectionalPowerFactor = 0.0079;

enum EmissionMode : int32_t { LuminousPower, LuminousIntensity, LuminousExitance };
inline constexpr const char* emissionModeWords[] = {"LUMINOUS_POWER", "LUMINOUS_INTENSITY",
                                                    "LUMINOUS_EXITANCE"};

enum CameraType : int32_t { Perspective, Orthographic, Camera2D };
inline constexpr const char* cameraTypeWords[] = {"perspective", "orthographic", "2DCamera"};
inline constexpr const char* zoomTypeWords[] = {"MillimeterScreenBased", "HalfWindowHeightBased",
                                                "HalfWindowWidthAndHeightBased"};

enum ToneMapperType : int32_t { NoToneMapper, Photographic };

// NoBackground has a null word, so CodeOf can yield it only as the fallback of its caller.
enum BackgroundType : int32_t {
  NoBackground,
  ColorBackground,
  Gradient,
  GradientWithHorizon,
  CubeMap,
  LatLong,
  BackPlate
};
inline constexpr const char* backgroundTypeWords[] = {nullptr,   "color",   "gradient", "gradientWithHorizon",
                                                      "cubemap", "latlong", "backplate"};
inline constexpr const char* sizeScalingWords[] = {"bestFit", "fitWidth", "fitHeight"};

}  // namespace strov
