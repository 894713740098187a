// The sections of materials, textures and their mappings.

#include <algorithm>

#include "System/QORGetEnv.h"
#include "exchange/QORStrovJSONReaderHelper.h"
#include "exchange/StrovMappings.h"
#include "exchange/StrovMaterialKeys.h"
#include "exchange/VisMaterialStrovSerializer.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/QORPhysicalMaterialCB.h"
#include "materialmodels/QORSGPhysicalMaterialSerializer2.h"
#include "materials/QORPhysicalMaterialHolder.h"

using namespace strov;
using Helper = QORStrovJSONReaderHelper;

namespace {

// Keys that ReadParameters looks up, one list per value type. The key is also the name in the
// record's map, so one that is added here gets stored without further code.
constexpr const char* flagKeys[] = {"visible", "transparent", "sizeAttenuation", "isShininessInSpecMap",
                                    "normalMapFlipY"};
constexpr const char* textureKeys[] = {
    "diffuseMap", "reflectionRatioMap", "lightMap",   "bumpMap",       "normalMap",     "specularMap",
    "envMap",     "emissiveMap",        "opacityMap", "glossinessMap", "anisotropyMap", "anisotropyAngleMap"};
constexpr const char* numberKeys[] = {"opacity",        "alphaTest",           "size",
                                      "shininess",      "reflectionRatio",     "bumpScale",
                                      "lineWidth",      "glossiness",          "fresnelTransparency",
                                      "clearCoat",      "clearCoatGlossiness", "anisotropy",
                                      "anisotropyAngle"};
constexpr const char* colorKeys[] = {"ambient", "diffuse", "color", "specular", "emissive"};

// Null with a driver that has no physical materials.
std::unique_ptr<QORMaterialApplication> ReadPhysicalMaterial(const VisJSONValue& entry,
                                                             QORPhysicalMaterialCB& textures) {
  const QORHolder<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  if (!holder->GetMaterial()) return nullptr;
  // The key has the opposite sense: true turns the activation off.
  holder->SetMaterialPropertiesActivation(!entry[useGASColor.GetKey()].AsBool());
  // Set before the configuration is loaded, so that it is a default which loading can replace.
  holder->GetMaterial()->SetParameter(KLT::ParameterFloat::eOpacity, 1.f);
  QORSGPhysicalMaterialSerializer2::LoadConfiguration(entry, *holder->GetMaterial(), textures);
  return std::make_unique<QORMaterialApplication>(holder.get(), Inherit, NoLayer);
}

}  // namespace

bool Helper::ReadTextures() {
  return ReadSection("textures", Mandatory, m_StrxTemplate.m_Textures, &Helper::ReadTexture);
}

// Fails just for an entry that is no object: ReadMapping, whose answer is returned, accepts
// anything, even a missing mapping. m_HasMapping tells that case apart.
bool Helper::ReadTexture(Json entry, QORStrovTextureRecord& texture) {
  if (!entry.IsObject()) return false;
  GetInt(entry, "image", texture.m_Image, Mandatory);
  const bool isRecent = HasVertexLayouts(m_FormatVersion);
  GetWord(entry, isRecent ? "uWrap" : "wrapS", wrapWords, texture.m_WrapS);
  GetWord(entry, isRecent ? "vWrap" : "wrapT", wrapWords, texture.m_WrapT);
  // Preset because GetWord answers true for an unknown word and keeps what was there. An unknown
  // filter thus gives Nearest, while a missing one makes GetWord false and gives LinearMipLinear
  // or Linear.
  texture.m_MinFilter = texture.m_MagFilter = Nearest;
  if (!GetWord(entry, "minFilter", filterWords, texture.m_MinFilter)) texture.m_MinFilter = LinearMipLinear;
  if (!GetWord(entry, "magFilter", filterWords, texture.m_MagFilter)) texture.m_MagFilter = Linear;
  texture.m_HasBorderColor = GetFloatArray(entry, "borderColor", texture.m_BorderColor);
  texture.m_HasMapping = !entry["mapping"].IsNULL();
  return ReadMapping(entry["mapping"], texture.m_Mapping);
}

bool Helper::ReadMappingDescriptions() {
  return ReadSection("mappingDescriptions", Optional, m_StrxTemplate.m_Mappings, &Helper::ReadMapping);
}

// A slot wins over an operator. Its code goes into the type of m_Operator, but m_HasOperator stays
// false, so check that flag before taking the type for an operator's.
bool Helper::ReadMapping(Json entry, QORStrovMappingRecord& mapping) {
  if (Json slot = entry["slot"]; !slot.IsNULL()) {
    mapping.m_Operator.m_Type = CodeOf(slotWords, slot.AsString(), NoSlot);
  } else if (Json projection = entry["operator"]; !projection.IsNULL()) {
    mapping.m_HasOperator = true;
    ReadOperator(projection, mapping.m_Operator);
  }
  // A transform with as many numbers as a Matrix4 is read into wide and reduced by ToPlane. Any
  // other length goes straight to m_UVTransform, where GetFloatArray reports a mismatch and passes
  // over a missing key. Starting from the identity gives a missing element its identity value.
  if (Matrix4 wide = identity4; entry["uvTransform"].Size() != wide.size())
    GetFloatArray(entry, "uvTransform", mapping.m_UVTransform);
  else if (GetFloatArray(entry, "uvTransform", wide))
    mapping.m_UVTransform = ToPlane(wide.data());
  return true;
}

// ReadMapping calls this for an operator that is there, ReadDecalProjector in any case, so a
// projector without one gets the message and NoOperator.
void Helper::ReadOperator(Json entry, QORStrovOperatorRecord& projection) {
  if (!entry["type"]) AddMessage("Operator type not present in texture section");
  projection.m_Type = CodeOf(operatorWords, entry["type"].AsString(), NoOperator);
  GetFloatArray(entry, "transform", projection.m_Transform);
}

bool Helper::ReadDecalProjectors() {
  return ReadSection("decalProjectors", Optional, m_StrxTemplate.m_DecalProjectors,
                     &Helper::ReadDecalProjector);
}

// Answers true whatever comes in, so a malformed projector leaves messages but doesn't end the
// section.
bool Helper::ReadDecalProjector(Json entry, QORStrovDecalProjectorRecord& projector) {
  GetWord(entry, "boundingShape", boundingShapeWords, projector.m_BoundingShape);
  GetWord(entry, "mode", decalModeWords, projector.m_ExplicitBounds);
  if (Json scale = GetObjectMember(entry, "implicitScale");
      !scale.IsNULL() && CheckSectionArray(scale, "implicitScale"))
    projector.m_ImplicitScale = {scale[0].AsFloat(), scale[1].AsFloat()};
  ReadOperator(entry["operator"], projector.m_Operator);
  return true;
}

bool Helper::ReadMaterialApplications() {
  return ReadSection("materialApplications", Optional, m_StrxTemplate.m_MaterialApplications,
                     &Helper::ReadMaterialApplication);
}

// The layer is fetched as 64 bits and then narrowed, because a negative one exceeds int32_t when
// written without sign: 4294967295 becomes -1 again.
bool Helper::ReadMaterialApplication(Json entry, QORStrovMaterialApplicationRecord& application) {
  GetInt(entry, "material", application.m_Material, Mandatory);
  // Layers are written without sign.
  if (Json layer = entry["layer"]; !layer.IsNULL())
    application.m_Layer = static_cast<int32_t>(layer.AsLongLong());
  GetInt(entry, "decalProjector", application.m_DecalProjector);
  GetWord(entry, "inheritance", inheritanceWords, application.m_Inheritance);
  if (Json mappings = GetObjectMember(entry, "textureMappings");
      !mappings.IsNULL() && CheckSectionArray(mappings, "textureMappings")) {
    for (unsigned i = 0; i < mappings.Size(); ++i) {
      // Added before its fields are read, so a pair with a missing field stays in the list with
      // its default.
      auto& pair = application.m_TextureMappings.emplace_back();
      GetString(mappings[i], "parameter", pair.parameter);
      GetInt(mappings[i], "mapping", pair.mapping);
    }
  }
  GetBool(entry, "isDecalApplied", application.m_IsDecalApplied);
  GetBool(entry, "isDecalAttached", application.m_IsDecalAttached);
  return true;
}

bool Helper::ReadMaterials() {
  return ReadSection("materials", Mandatory, m_StrxTemplate.m_Materials, &Helper::ReadMaterialEntry);
}

bool Helper::ReadMaterialEntry(Json entry, QORStrovMaterialRecord& material) {
  // ReadMaterial answers false before it writes anything, so the second call starts from an
  // untouched record. An extension that is an object replaces the plain entry; the two are not
  // merged.
  return ReadMaterial(entry["extensions"]["EXT_Material_PBR"], material, true) ||
         ReadMaterial(entry, material, false);
}

bool Helper::ReadMaterial(Json entry, QORStrovMaterialRecord& material, bool inExtension) {
  if (!entry.IsObject()) return false;
  int32_t& type = material.m_Type;
  GetWord(entry, "type", materialTypeWords, type, Mandatory);
  // From here on such a material no longer counts as Physical: its side isn't read, and the
  // physical branch below is passed over.
  if (type == Physical && inExtension) type = KVPBR2019;
  if (int32_t side; (type == MeshBasic || type == Phong || type == Physical) && GetInt(entry, "side", side))
    material.m_DoubleSided = side == BothSides;
  // The holder takes over the reference that ReadLightMap returns. The lookup goes through the
  // document's textures, so these have to be read before the materials.
  material.m_LightMap = QORHolder<QORTexturePixelImage>(ReadLightMap(entry, entry["transparent"].AsBool()));

  if (type == ShaderMaterial) GetInt(entry, "baseMaterial", material.m_BaseMaterial);
  if (type == Phong) ReadPhongAttributes(entry, material);
  // Types below Phong are kept as plain parameters. A Physical one becomes a physical material if
  // there is a callback and the environment variable is set; otherwise it is unstreamed into a
  // material application, as Phong is. A ShaderMaterial gets none of these, just the index of its
  // base material.
  if (type < Phong) {
    ReadParameters(entry, material);
  } else if (type == Physical && m_MaterialCB && QORGetEnv("_STROV_USE_PHYSICALMATERIAL")) {
    material.m_pPhysicalMaterial = ReadPhysicalMaterial(entry, *m_MaterialCB);
  } else if (type != ShaderMaterial) {
    material.m_pMaterial = std::make_unique<QORMaterialApplication>();
    VisMaterialStrovSerializer::UnStreamApplication(entry, type, m_StrxTemplate,
                                                    *material.m_pMaterial->GetVisuImpl());
    material.m_pMaterial->SetMaterialInheritance(Inherit);
  }
  return true;
}

// A map gets an entry just for a key that was read, so absence can be told from a default. A
// "diffuse" of two numbers fails the length check in GetNumbers: it leaves a message and no entry.
void Helper::ReadParameters(Json entry, QORStrovMaterialRecord& material) {
  for (const char* key : flagKeys)
    if (bool flag; GetBool(entry, key, flag)) material.m_BoolParameters[key] = flag;
  for (const char* key : textureKeys)
    if (int32_t texture; GetInt(entry, key, texture)) material.m_TextureParameters[key] = texture;
  for (const char* key : numberKeys)
    if (float number; GetFloat(entry, key, number)) material.m_FloatParameters[key] = number;
  for (const char* key : colorKeys)
    if (Float3 color{}; GetFloatArray(entry, key, color)) material.m_VectorParameters[key] = color;
}

// The graphic attributes of faces are written as such materials.
void Helper::ReadPhongAttributes(Json entry, QORStrovMaterialRecord& material) {
  // Unlike in ReadParameters, the map entry is created before the getter runs, so all four exist
  // afterwards. Without their keys, opacity is 1, transparent false and visible true.
  GetFloatArray(entry, "color", material.m_VectorParameters["color"]);
  GetFloat(entry, "opacity", material.m_FloatParameters["opacity"] = 1);
  GetBool(entry, "transparent", material.m_BoolParameters["transparent"]);
  GetBool(entry, "visible", material.m_BoolParameters["visible"] = true);
}

QORTexturePixelImage* Helper::ReadLightMap(Json entry, bool keepAlpha) {
  Json texture = entry["lightMap"];
  // Without a callback there is no light map, even if the document holds the image itself.
  if (!m_MaterialCB || !texture.IsInt() || !m_StrxTemplate.TextureAt(texture.AsInt())) return nullptr;
  if (QORTexturePixelImage* image = m_StrxTemplate.GetTextureImage(texture.AsInt(), keepAlpha)) return image;
  // Keyed by image, so textures that share one share the file: if textures 3 and 5 both name image
  // 2, the first call resolves "3" to a path and the second finds the entry. The entry is made
  // before the file is read and stays empty if that fails, so the file isn't tried again.
  const auto [place, isNew] = m_LightMaps.try_emplace(m_StrxTemplate.TextureAt(texture.AsInt())->m_Image);
  // The cache keeps its own hold on the image; the extra one is released to the caller, who has to
  // take it over.
  if (!isNew) return QORHold(place->second.get()).release();
  const QORHolder<QORPixelImage> image(
      QORStrovTemplate::ReadImageFile(m_MaterialCB->ResolveTexturePath(std::to_string(texture.AsInt()))));
  if (image) place->second.reset(QORTexturePixelImage::Create(*image));
  return QORHold(place->second.get()).release();
}
