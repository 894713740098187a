#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "System/QORHolder.h"
#include "ambiance/QORVisColor.h"
#include "exchange/StrovWords.h"
#include "materials/QORMaterialApplication.h"
#include "textures/QORTexturePixelImage.h"

class VisJSONValue;

// The records of an exchange document, one kind for each section of its manifest. Indices name records of
// other sections, -1 none; nothing here checks them. Codes are those of StrovWords.h. Matrices lie row by
// row, the translation in the last.

namespace strov {
using Float2 = std::array<float, 2>;
using Float3 = std::array<float, 3>;
using Matrix3 = std::array<float, 9>;
using Matrix4 = std::array<float, 16>;
inline constexpr Matrix3 identity3 = {1, 0, 0, 0, 1, 0, 0, 0, 1};
inline constexpr Matrix4 identity4 = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
using Placement = std::array<double, 16>;  // of what may lie far from the origin
inline constexpr Placement inPlace = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
}  // namespace strov

struct QORStrovHeader {
  float m_Version = 0;
  std::string m_Generator;
  int32_t m_Unit = strov::Millimetre;
  int32_t m_Axis = strov::AxisZ;
};

// A block of bytes that buffers and images share.
struct QORStrovBinaryRecord {
  char* m_Data = nullptr;
  int64_t m_ByteLength = -1;
  std::string m_Uri;          // inside the package
  std::string m_ExtUri;       // outside
  bool m_IsBorrowed = false;  // the bytes lie in the package that is being read
};

// A range of a binary.
struct QORStrovBufferRecord {
  int64_t m_ByteOffset = -1;
  int64_t m_Size = -1;
  int32_t m_Binary = -1;
  int32_t m_Kind = strov::VertexData;
  // The format of indices. Without layouts also the flag of an attribute, and the geometric type of
  // primitives.
  int32_t m_Format = 0;
};

// One face or edge inside a drawing group, as it lies in a buffer.
struct QORStrovPrimitiveRecord {
  uint32_t m_Id = 0;
  uint32_t m_Unused = 0;
  uint32_t m_Start = 0;
  uint32_t m_Count = 0;
};

struct QORStrovDrawingGroupRecord {
  int64_t m_Start = -1;
  int32_t m_Count = -1;
  int32_t m_Primitives = -1;  // a buffer
  int32_t m_Mode = strov::Triangles;
  int32_t m_Material = -1;
  int32_t m_GraphicAttributes = -1;  // a material, too
  int32_t m_GeometricType = 0;
};

struct QORStrovBounds {
  strov::Float3 m_BoxMin{}, m_BoxMax{};
  strov::Float3 m_Center{};
  float m_Radius = 0;
  bool m_HasBoundingSphere = false;
  bool m_HasBoundingBox = false;
};

struct QORStrovGeometryRecord : QORStrovBounds {
  std::vector<int32_t> m_VertexBuffers;
  int32_t m_IndexBuffer = -1;
  std::vector<QORStrovDrawingGroupRecord> m_DrawingGroups;
  int32_t m_VertexLayout = -1;
  bool m_PositionQuantized = false;
  bool m_NormalsOct24 = false;
  bool m_UVShort = false;
  bool m_ColorByte = false;
};

struct QORStrovVertexAttributeRecord {
  friend auto operator<=>(const QORStrovVertexAttributeRecord&,
                          const QORStrovVertexAttributeRecord&) = default;

  int32_t m_Attribute = strov::ePosition;
  int32_t m_Format = strov::Float;
  int32_t m_Dimension = 3;
};

// For each vertex buffer of a geometry, the attributes that are interleaved in it.
using QORStrovVertexLayout = std::vector<std::vector<QORStrovVertexAttributeRecord>>;

struct QORStrovNodeRecord : QORStrovBounds {
  std::vector<int32_t> m_Entries;  // the geometries of a mesh, the children of a group
  strov::Placement m_Matrix = strov::inPlace;
  int32_t m_Material = -1;
  bool m_IsMesh = false;
  bool m_IsIdentity = true;
  std::string m_Publication;
  std::vector<int32_t> m_Lightmaps;  // textures
};

struct QORStrovImageRecord {
  std::string m_Name;
  int32_t m_Binary = -1;
  int32_t m_ByteOffset = -1;  // without offset and length, the whole binary
  int32_t m_ByteLength = -1;
  int32_t m_Format = strov::OtherImage;
  int32_t m_Usage = 0;
  uint32_t m_Uid = 0;
};

struct QORStrovOperatorRecord {
  int32_t m_Type = strov::NoOperator;
  strov::Matrix4 m_Transform = strov::identity4;
};

// Texture coordinates come from a projection or from a slot. Without operator, its type holds the slot.
struct QORStrovMappingRecord {
  bool m_HasOperator = false;
  strov::Matrix3 m_UVTransform = strov::identity3;
  QORStrovOperatorRecord m_Operator;
};

// An image with its sampler.
struct QORStrovTextureRecord {
  bool m_HasBorderColor = false;
  bool m_HasMapping = false;
  int32_t m_Image = -1;
  int32_t m_MinFilter = strov::NearestMipNearest;
  int32_t m_MagFilter = strov::Nearest;
  int32_t m_WrapS = strov::Repeat;
  int32_t m_WrapT = strov::Repeat;
  std::array<float, 4> m_BorderColor{};
  QORStrovMappingRecord m_Mapping;
};

// Basic materials have only parameters, and act through graphic attributes.
struct QORStrovMaterialRecord {
  template <class T>
  using Parameters = std::map<std::string, T, std::less<>>;

  int32_t m_Type = strov::MeshBasic;
  int32_t m_BaseMaterial = -1;  // stands in for a shader
  bool m_DoubleSided = true;
  Parameters<bool> m_BoolParameters;
  Parameters<float> m_FloatParameters;
  Parameters<strov::Float3> m_VectorParameters;
  Parameters<int32_t> m_TextureParameters;
  std::unique_ptr<QORMaterialApplication> m_pPhysicalMaterial;
  QORHolder<QORTexturePixelImage> m_LightMap;
  std::unique_ptr<QORMaterialApplication> m_pMaterial;
};

struct QORStrovMaterialApplicationRecord {
  struct TextureMapping {
    std::string parameter;
    int32_t mapping = -1;
  };

  int32_t m_Material = -1;
  int32_t m_Layer = strov::NoLayer;
  int32_t m_Inheritance = strov::Inherit;
  std::vector<TextureMapping> m_TextureMappings;
  bool m_IsDecalApplied = true;
  bool m_IsDecalAttached = true;
  int32_t m_DecalProjector = -1;
};

struct QORStrovDecalProjectorRecord {
  QORStrovOperatorRecord m_Operator;
  int32_t m_BoundingShape = 0;
  int32_t m_ExplicitBounds = 0;
  strov::Float2 m_ImplicitScale{};
};

struct QORStrovLightRecord {
  int32_t m_Type = strov::DirectionalLight;
  std::string m_Name;
  strov::Float3 m_EmissionColor{};
  float m_EmissionValue = 0;
  int32_t m_EmissionMode = strov::LuminousPower;
  int32_t m_Image = -1;
  std::string m_Projection;
  float m_CutoffAngle = 0, m_FalloffAngle = 0;
  float m_SphereRadius = 0;
  float m_DiskRadius = 0;
  float m_Width = 0, m_Height = 0;
  float m_TubeWidth = 0, m_TubeRadius = 0;
  strov::Float3 m_SunDirection{};
  float m_Intensity = 1;
  float m_Altitude = 0;
};

struct QORStrovLightInstanceRecord {
  strov::Matrix4 m_Matrix = strov::identity4;  // right, up, axis, position
  int32_t m_Light = -1;
  bool m_CastShadows = false;
  bool m_CameraAligned = false;
};

struct QORStrovToneMapperRecord {
  int32_t m_Type = strov::NoToneMapper;
  float m_CrushBlack = 0;
  float m_BurnHighlight = 1;
  float m_Saturation = 1;
  strov::Float3 m_ColorCorrection = {1, 1, 1};
};

struct QORStrovCameraRecord {
  struct Bloom {
    float intensity = 1;
    float lightThreshold = 1;
  };
  struct AutoExposure {
    bool enabled = false;
    float clampMin = -10, clampMax = 20;
    int32_t regionOfInterest = -1;  // an image
  };

  std::string m_Name;
  int32_t m_Type = strov::Perspective;
  strov::Placement m_Matrix = strov::inPlace;  // right, up, backward, position
  bool m_AutoNearFar = true;
  strov::Float2 m_NearFar{};
  strov::Float2 m_SensorSize = {36, 24};
  strov::Float2 m_SensorShift{};
  float m_Sensitivity = 1;
  float m_Exposure = 0;
  float m_ShutterSpeed = 0.005f;
  float m_FocalLength = 0;
  float m_FocusDistance = 10000;
  bool m_HasFocusDistance = false;
  float m_Aperture = 5.6f;
  int32_t m_Blades = 36;
  float m_BladeRotation = 0;
  strov::Float3 m_ProjectionDir{};
  bool m_HasProjectionDir = false;
  strov::Float2 m_Scale = {1, 1};
  float m_GammaCorrection = 2.2f;
  std::optional<QORStrovToneMapperRecord> m_ToneMapper;
  std::optional<Bloom> m_Bloom;
  std::optional<float> m_Vignetting;
  std::optional<AutoExposure> m_AutoExposure;
  int32_t m_ColorGrading = -1;  // an image
  // Of a 2D camera.
  float m_Zoom = 0;
  std::string m_ZoomType;
  float m_ZoomRatio = 0;
  strov::Float2 m_Origin{};
};

struct QORStrovRenderFrameRecord {
  std::string m_Name;
  int32_t m_Camera = -1;
  strov::Float2 m_Resolution{};
  std::string m_Layer = "All";
  std::vector<int32_t> m_Values;
};

struct QORStrovAmbianceRecord {
  static constexpr QORVisColorf white{1, 1, 1, 1};

  std::string m_Name;
  bool m_IsPredefined = false;  // then only the name counts
  strov::Matrix4 m_Transform = strov::identity4;
  int32_t m_BackgroundType = strov::NoBackground;
  std::array<QORVisColorf, 4> m_BackgroundColors = {white, white, white, white};
  float m_HorizonHeight = 0;
  int32_t m_BackgroundImage = -1;
  int32_t m_SizeScaling = 0;
  float m_BackgroundIntensity = 1;
  std::string m_BackgroundGeometryType;
  float m_BackgroundGeometrySize = 0;
  strov::Float3 m_ShootPosition{};
  std::string m_GroundType;
  float m_GroundHeight = 0;
  int32_t m_GroundMaterial = -1;  // of a physical ground
  float m_Reflectivity = 0;       // of a transparent one
  float m_Glossiness = 0;
  float m_ShadowIntensity = 1;
  std::optional<QORStrovLightInstanceRecord> m_EnvironmentLight;
  std::vector<QORStrovLightInstanceRecord> m_DirectionalLights;
  bool m_AOActivation = true;
  float m_AORadius = 1;
  float m_AOIntensity = 3;
  bool m_ReflectionActivation = true;
};

// Each fills one entry of its section.
QOR_EXPORT void WriteBinaryJSON(const QORStrovBinaryRecord& binary, VisJSONValue& entry);
QOR_EXPORT void WriteBufferJSON(const QORStrovBufferRecord& buffer, VisJSONValue& entry, float version);
QOR_EXPORT void WriteGeometryJSON(const QORStrovGeometryRecord& geometry, VisJSONValue& entry, float version);
QOR_EXPORT void WriteNodeJSON(const QORStrovNodeRecord& node, VisJSONValue& entry);
QOR_EXPORT void WriteGeometricTypeJSON(VisJSONValue& entry, const char* key, int32_t type);
