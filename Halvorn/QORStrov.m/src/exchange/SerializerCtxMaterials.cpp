// Materials and their textures.

#include "System/QORCheck.h"
#include "exchange/SerializerCtx.h"
#include "exchange/StrovMappings.h"
#include "exchange/StrovMaterialKeys.h"
#include "exchange/VisMaterialStrovSerializer.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/QORSGPhysicalMaterialSerializer2.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORKeyOfMaterialLook.h"
#include "materials/QORMaterialStack.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialModel.h"
#include "materials/l_VisMaterialModel.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "settings/QORThicknessRepository.h"
#include "support/QORColorMap.h"
#include "units/UnitMaterials.h"

using namespace strov;

namespace {

// By the codes of legacy materials.
constexpr const char* blendWords[] = {"DECAL", "MODULATE", "BLEND", "REPLACE"};
// The position is the legacy code: 2 gives NearestMipNearest.
constexpr Filter legacyFilters[] = {Nearest,          Linear,           NearestMipNearest,
                                    NearestMipLinear, LinearMipNearest, LinearMipLinear};
// Codes 0 and 3 both clamp to the edge.
constexpr Wrap legacyWraps[] = {ClampToEdge, Repeat, ClampToBorder, ClampToEdge, MirroredRepeat};

// A value outside the table leaves the code as it was, so the default of the record stays. With
// the five entries of legacyWraps, 4 gives MirroredRepeat, while 5 and -1 change nothing.
template <class Code, size_t N>
void Translate(const Code (&table)[N], int value, int32_t& code) {
  if (value >= 0 && value < static_cast<int>(N)) code = table[value];
}

// The coefficient is multiplied into the colour: a component of 0.8 with a coefficient of 0.5 is
// written as 0.4.
Float3 GetColor(const QORGraphicMaterial& material, QORColorType type, QORCoefficientType coefficient) {
  Float3 color;
  material.GetColor(type, color[0], color[1], color[2]);
  for (float& component : color) component *= material.GetCoefficient(coefficient);
  return color;
}

QOR4x4Matrix GetProjection(const QORIPhysicalMaterial& material) {
  QOR4x4Matrix matrix;
  material.GetObjectTransformation(matrix);
  return matrix;
}

void WriteDecalProjector(const QORDecalProjector& projector, VisJSONValue& entry) {
  if (const char* shape = WordOf(boundingShapeWords, projector.GetBoundingGeom()))
    entry["boundingShape"] = shape;
  entry["uid"] = vis::unit::ConvertDecalProjector(projector).uid;
  entry["mode"] = WordOf(decalModeWords, projector.GetMode(), decalModeWords[0]);
  entry["implicitScale"] = ArrayOf(Float2{projector.GetImplicitScaleU(), projector.GetImplicitScaleV()});
  // The table of projectors is in the order of the operator types, so the position of the match
  // also finds the word. The search starts at Planar, and without a match the operator has a
  // transform but no type.
  for (int type = Planar; type < std::ssize(decalProjectors); ++type)
    if (decalProjectors[type] == projector.GetProjector()) entry["operator"]["type"] = operatorWords[type];
  QOR4x4Matrix matrix;
  projector.GetMatrix(matrix);
  entry["operator"]["transform"] = ArrayOf(std::span(matrix.GetElements(), 16));
}

}  // namespace

// Equal attributes share an entry as long as the kind and the point size agree too. The entry is
// appended first and registered at the end. Both steps have to stay paired, as the index that is
// handed out must be the position in "materials".
int SerializerCtx::WriteAttributeMaterial(const QORGraphicAttributeSet& attributes, int kind,
                                          float pointSize) {
  if (const int index = m_StrovTemplate.FindAttributeMaterial(attributes, kind, pointSize); index >= 0)
    return index;
  VisJSONValue& entry = Append(m_RootJson["materials"]);
  entry["visible"] = true;
  // An alpha of 128 gives an opacity of about 0.502. An alpha of 255 in transparent mode is
  // lowered to 254, about 0.996, and an opaque set gets no opacity at all.
  const bool isTransparent = attributes.GetTransparentMode();
  entry["transparent"] = isTransparent;
  // Readers take an opacity of 1 for one that isn't set.
  if (isTransparent) entry["opacity"] = std::min(attributes.GetAlpha(), 254u) / 255.f;
  Float3 color{attributes.GetRed() / 255.f, attributes.GetGreen() / 255.f, attributes.GetBlue() / 255.f};
  // A colour other than RGBAColor is a number in the colour map, which replaces the components
  // read above. So _colors must point to a live map here.
  if (attributes.GetColor() != QORGraphicAttributeSet::RGBAColor)
    _colors->GetColor(attributes.GetColor(), &color[0], &color[1], &color[2]);
  entry["color"] = ArrayOf(color);
  if (kind == Lines) {
    entry["type"] = materialTypeWords[LineBasic];
    entry["lineWidth"] = QORGetPixelThickness(static_cast<int>(attributes.GetThickness()), 0);
  } else if (kind == Triangles) {
    entry["type"] = materialTypeWords[Phong];
    entry["specular"] = entry["ambient"] = ArrayOf(Float3{1, 1, 1});
    // Skins show both sides, other triangles just the front.
    entry["side"] = int{attributes.GetType() == QORTypeSkin ? BothSides : FrontSide};
  } else if (kind == HandedDown) {
    entry["type"] = materialTypeWords[MeshBasic];
  } else if (kind == Points) {
    entry["type"] = materialTypeWords[PointBasic];
    entry["alphaTest"] = false;
    entry["size"] = pointSize;
  }
  return m_StrovTemplate.AddAttributeMaterial(attributes, kind, pointSize);
}

int SerializerCtx::WriteGraphicMaterial(QORGraphicMaterial* iMat, bool twoSided) {
  if (!QORCheckPointer(iMat)) return -1;
  // The side is part of the entry, so it is part of the lookup: one material used both one-sided
  // and two-sided gets two entries.
  if (const int index = m_StrovTemplate.FindMaterialObject(iMat, twoSided); index >= 0) return index;
  const QORGraphicMaterialType matType = iMat->GetMatType();
  // Materials with a model need their application to be written and come through
  // WriteMaterialApplication instead.
  if (!QORCheckTrue(matType != REVisMaterial)) return -1;
  if (matType == REPhysicalMaterial)
    return WritePhysicalMaterial(static_cast<QORPhysicalMaterialHolder&>(*iMat), twoSided);
  VisJSONValue& entry = Append(m_RootJson["materials"]);
  entry["side"] = int{twoSided ? BothSides : FrontSide};
  entry["visible"] = true;
  // A type that is neither plain nor physical still gets an entry, with just its side and
  // visibility, so that it has an index.
  if (matType == QORPlainMaterial) WritePlainMaterial(*iMat, entry);
  return m_StrovTemplate.AddMaterialObject(iMat, twoSided);
}

void SerializerCtx::WritePlainMaterial(const QORGraphicMaterial& material, VisJSONValue& entry) {
  entry["type"] = materialTypeWords[Phong];
  if (!material.GetMaterialPropertiesActivation()) entry[useGASColor.GetKey()] = true;
  entry["color"] = ArrayOf(GetColor(material, QORDiffuseColor, QORDiffuseCoefficient));
  entry["ambient"] = ArrayOf(GetColor(material, QORAmbientColor, QORAmbientCoefficient));
  entry["specular"] = ArrayOf(GetColor(material, QORSpecularColor, QORSpecularCoefficient));
  entry["shininess"] = material.GetCoefficient(QORShininess);
  // The document holds the complement: a transparency of 0.3 becomes an opacity of 0.7.
  entry["opacity"] = 1 - material.GetCoefficient(QORTransparency);
  entry["diffuseMapBlendFunc"] = WordOf(blendWords, material.GetTextureFunction(), "REPLACE");

  QORStrovTextureRecord texture;
  // Without a picture, or with one that WritePixelImage refuses, the material keeps its colours
  // and gets no texture.
  if (!material.GetTextureImage() || (texture.m_Image = WritePixelImage(material.GetTextureImage())) < 0)
    return;
  QORTextureFilter magnification, minification;
  material.GetTextureFilter(magnification, minification);
  // Codes that the tables don't have keep the defaults of the texture record.
  Translate(legacyFilters, magnification, texture.m_MagFilter);
  Translate(legacyFilters, minification, texture.m_MinFilter);
  Translate(legacyWraps, material.GetTextureWrapping(QORComposanteName(0)), texture.m_WrapS);
  Translate(legacyWraps, material.GetTextureWrapping(QORComposanteName(1)), texture.m_WrapT);
  entry[ChoosePictureKey(material.GetMappingFunction())] = WriteTexture(texture);
}

// A spherical normalized mapping makes the picture an environment map. Any other becomes a diffuse
// map, and the loss is told unless there was no mapping to lose.
const char* SerializerCtx::ChoosePictureKey(int mapping) {
  if (mapping == QORSphericalNormalizedMapping) return "envMap";
  if (mapping != QORNoMapping)
    TellLoss("Below version 4.0 pictures lose the planes or the sphere that place them");
  return "diffuseMap";
}

int SerializerCtx::WritePhysicalMaterial(QORPhysicalMaterialHolder& holder, bool twoSided) {
  const QORIPhysicalMaterial* pMat = holder.GetMaterial();
  if (!QORCheckPointer(pMat)) return -1;
  VisJSONValue& entry = Append(m_RootJson["materials"]);
  // Serialize fills the entry and leaves its textures in this callback. They are written after it,
  // in the loop below, which puts their indices into the nodes that the handlers point to. The
  // entry therefore has to stay in place until the loop is done.
  QORPhysicalMaterialWriteCB textures;
  QORSGPhysicalMaterialSerializer2::Serialize(*pMat, entry, textures);
  // Set after Serialize, so that these values hold whatever it wrote under the same keys.
  entry["side"] = int{twoSided ? BothSides : FrontSide};
  entry["type"] = materialTypeWords[Physical];
  if (!holder.GetMaterialPropertiesActivation()) entry[useGASColor.GetKey()] = true;
  entry["visible"] = true;
  // A test that is true becomes a threshold of 0.5, while false or a number stays. Reading through
  // the const view doesn't add the key to an entry that lacks it.
  if (const VisJSONValue& test = std::as_const(entry)["alphaTest"]; test.IsBool() && test.AsBool())
    entry["alphaTest"] = 0.5;
  for (const auto& handler : textures.GetTextureHandler()) WritePhysicalTexture(handler, *pMat);
  return m_StrovTemplate.AddMaterialObject(&holder, twoSided);
}

void SerializerCtx::WritePhysicalTexture(const QORPhysicalMaterialWriteCB::TextureHandler& handler,
                                         const QORIPhysicalMaterial& material) {
  // A picture already in memory is used directly, and otherwise the file is read. The holder keeps
  // what was read until the function ends, after its pixels are written.
  const QORHolder<QORPixelImage> loaded(
      handler.image ? nullptr : QORStrovTemplate::ReadImageFile(handler.fileName.ConvertToChar()));
  if (!handler.image && !loaded)
    return TellLoss("Pictures that are missing, or neither PNG, JPEG, BMP, TIFF, HDR nor DDS, are left out");
  QORStrovTextureRecord texture;
  texture.m_Image = WritePixelImage(loaded ? loaded.get() : handler.image);
  texture.m_HasMapping = HasVertexLayouts(GetVersion());
  QORStrovMappingRecord& mapping = texture.m_Mapping;
  Translate(operatorsOfPhysical, material.GetMappingOperator(), mapping.m_Operator.m_Type);
  // With an operator, the type names the projection and the transform places it. Without one the
  // same field names a slot of texture coordinates instead, which is how WriteMapping reads it.
  mapping.m_HasOperator = mapping.m_Operator.m_Type != NoOperator;
  if (mapping.m_HasOperator)
    mapping.m_Operator.m_Transform = ToNumbers(GetProjection(material));
  else
    mapping.m_Operator.m_Type = TexCoord0;
  if (handler.hasUvTransformation) mapping.m_UVTransform = ToPlane(handler.uvTransformation);
  const KLT::TextureSampler& sampler = handler.sampler;
  Translate(wrapsOfSamplers, sampler.texCoordUWrap, texture.m_WrapS);
  Translate(wrapsOfSamplers, sampler.texCoordVWrap, texture.m_WrapT);
  // One code in the document covers both filters, so the mip filter is combined with the
  // magnifying as well as the minifying one.
  texture.m_MagFilter = FilterOfSampler(sampler.magFilter, sampler.mipFilter);
  texture.m_MinFilter = FilterOfSampler(sampler.minFilter, sampler.mipFilter);
  // The border colour matters as soon as one of the two directions clamps to the border.
  texture.m_HasBorderColor = texture.m_WrapS == ClampToBorder || texture.m_WrapT == ClampToBorder;
  if (texture.m_HasBorderColor) std::copy_n(sampler.borderColor.RGBA(), 4, texture.m_BorderColor.begin());
  const int index = WriteTexture(texture);
  // For a plain map the node itself becomes the index. For other kinds the node is an object that
  // takes it as "texture", beside what it already holds.
  if (handler.node) (handler.kind == handler.eMap ? *handler.node : (*handler.node)["texture"]) = index;
}

// There are two ways out. Materials with a model, and plain or physical ones whose application
// changes the texture coordinates or has an entry of its own, are written as models. The rest go
// to WriteGraphicMaterial, which sees nothing of the application.
int SerializerCtx::WriteMaterialApplication(const VisMaterialApplication* iMat, bool twoSided) {
  if (!QORCheckPointer(iMat)) return -1;
  QORGraphicMaterial* gMat = iMat->GetGraphicMaterial();
  if (!QORCheckPointer(gMat)) return -1;
  const QORGraphicMaterialType type = gMat->GetMatType();
  // Only the entries of models have what the application does to texture coordinates.
  const bool converts = (type == QORPlainMaterial || type == REPhysicalMaterial) &&
                        (ExportsMaterialApplications() || !FindOwnSet(iMat).IsNull() ||
                         !vis::unit::PlaceMapping(*iMat, {}).IsIdentity());
  if (type != REVisMaterial && !converts) return WriteGraphicMaterial(gMat, twoSided);

  // Where applications have entries, each lists the mappings of its own textures.
  const auto [place, isNew] = _visMaterials.try_emplace(QORKeyOfMaterialLook(*iMat));
  // A known look is reused just where the document has no applications. Otherwise it is written
  // again, and its new index replaces the old one in the map.
  if (!isNew && !std::as_const(m_RootJson)["materialApplications"]) return place->second;
  // The conversion changes the application, so it works on a copy and the caller's stays as it is.
  const QORHolder<VisMaterialApplication> copy(new VisMaterialApplication(*iMat));
  if (converts) vis::unit::ConvertToModel(*copy);
  // A result of -1 is remembered too, so in a document without applications the same look isn't
  // tried again.
  return place->second = AppendMaterial(VisMaterialStrovSerializer::Write(*copy, *this));
}

int SerializerCtx::AppendMaterial(VisJSONValue entry) {
  // An empty entry takes no number, which keeps the numbers in step with the array.
  if (!entry) return -1;
  // Each wrapper of a material comes with an entry. Scenes need only one, lists of materials keep them all.
  if (std::as_const(m_RootJson)["header"]["content"].IsNULL()) {
    // Entries are compared by their compact text. The count is read before NewMaterialNumber
    // raises it, so it is the index this entry is about to get: with 4 materials written, the new
    // one is number 4.
    const auto [same, isNew] = _materialEntries.try_emplace(VisCompactJSONWriter::Write(entry));
    if (!isNew) return same->second;
    same->second = m_StrovTemplate.GetMaterialIdCount();
  }
  Append(m_RootJson["materials"]) = std::move(entry);
  return m_StrovTemplate.NewMaterialNumber();
}

QORUnicodeString SerializerCtx::FindOwnSet(const VisMaterialApplication* material,
                                           const QORUnicodeString& lightMapSet) {
  if (!material) return {};
  // Looks at the mapping on the default slot alone. Its set counts as the material's own if no
  // operator projects the texture and the name is neither the default nor that of the light map.
  // If the mapping names set A, a light map on A gives null, and one on B gives A.
  const VisMappingOperatorInfo& mapping =
      material->GetMapping(material->GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default));
  const bool isOwn = mapping.m_ImplicitMOP == VisMaterialEnum::eMappingNone &&
                     mapping.m_TCName != QORVisTextureCoordinateSet::s_DefaultTCSet &&
                     mapping.m_TCName != lightMapSet;
  return isOwn ? mapping.m_TCName : QORUnicodeString();
}

const VisMaterialApplication* SerializerCtx::SelectMaterialApplication(
    const VisMaterialApplication* candidate, const VisMaterialApplication* current) {
  // Where one is null the other wins, and two nulls give null.
  if (!candidate || !current) return candidate ? candidate : current;
  // The current one goes first and the candidate second. Swapping them would turn the result
  // around, as the rule asks whether the newcomer wins.
  return VisMaterialApplication::DoesNewMaterialWin(current->GetInheritance(), current->GetLayer(),
                                                    candidate->GetInheritance(), candidate->GetLayer())
             ? candidate
             : current;
}

const VisMaterialApplication* SerializerCtx::CombineMaterials(const VisMaterialApplication* own,
                                                              const VisMaterialApplication* above) {
  // Own must have something to render and must take part in inheritance to compete. Even when it
  // can't, it may still be covered by the one above and name the texture coordinates.
  const bool isShowable = own && own->GetGraphicMaterial() && own->GetInheritance() != NoInherit;
  const VisMaterialApplication* const shown = SelectMaterialApplication(isShowable ? own : nullptr, above);
  if (!own || !shown || shown == own) return shown;
  QORMaterialStack materials;
  // The order matters: what shows is pushed first, then own as the one it covers. If own adds no
  // covered entry, or both use the same set, no copy is needed.
  const QORUnicodeString set = materials.PushMaterialApplication(shown, 0)->FindMappedSet();
  const QORMaterialStackEntry* const covered = materials.PushCoveredApplication(*own, 0);
  if (!covered || covered->FindMappedSet() == set) return shown;
  // One copy serves each pair of application and set, so repeated calls answer the same pointer.
  // This object owns the copy, and callers must not keep it longer. The key is an address, so the
  // application has to stay alive as long as the map is used.
  QORHolder<VisMaterialApplication>& copy = _combined[{shown, covered->FindMappedSet()}];
  if (!copy) copy = CopyWithSet(*shown, covered->FindMappedSet());
  return copy.get();
}

QORHolder<VisMaterialApplication> SerializerCtx::CopyWithSet(const VisMaterialApplication& material,
                                                             const QORUnicodeString& set) {
  constexpr auto slot = VisMaterialEnum::eUVSlot_Default;
  QORHolder<VisMaterialApplication> copy(new VisMaterialApplication(material));
  copy->SendNothing();
  // The mapping is changed by value and added as a new one, to which the default slot then points.
  // Changing the old one in place would also move other slots that share it.
  VisMappingOperatorInfo mapping = copy->GetMapping(copy->GetMappingOnUVSlot(slot));
  mapping.m_TCName = set;
  copy->SetMappingOnUVSlot(slot, copy->AddMapping(mapping, VisMaterialMapping::InvalidMappingID));
  return copy;
}

void SerializerCtx::WriteMaterialApplications(const std::vector<QORMaterialApplication*>& applications) {
  // This has to come before any material, because AppendMaterial merges entries of equal text as
  // long as the header has no content.
  SetContent("materialApplication");
  std::map<const QORDecalProjector*, size_t> projectors;
  for (const QORMaterialApplication* given : applications) {
    // Null applications are skipped, so later entries move up against the list that was given.
    if (!given) continue;
    const VisMaterialApplication& application = *given->GetVisuImpl();
    // The array exists before the material is written below, and WriteMaterialApplication looks
    // for it to decide whether a known look may be reused.
    VisJSONValue& entry = Append(m_RootJson["materialApplications"]);
    entry["layer"] = application.GetLayer();
    if (const char* word = WordOf(inheritanceWords, application.GetInheritance()))
      entry["inheritance"] = word;
    entry["isDecalApplied"] = application.IsDecalApplied();
    entry["isDecalAttached"] = application.IsDecalAttached();
    if (const QORDecalProjector* projector = application.GetDecalProjector()) {
      // The size is taken before the insertion and so is the index of a new projector.
      // Applications with projectors P, Q and P get 0, 1 and 0. Counting starts at 0 here, which
      // fits a "decalProjectors" array that is still empty.
      const auto [place, isNew] = projectors.try_emplace(projector, projectors.size());
      if (isNew) WriteDecalProjector(*projector, Append(m_RootJson["decalProjectors"]));
      entry["decalProjector"] = place->second;
    }
    entry["material"] = WriteMaterialApplication(&application, true);
  }
}

void SerializerCtx::WriteMaterials(const std::vector<QORMaterialApplication*>& applications) {
  SetContent("material");
  // Applications of the same look can share an entry, but different looks keep theirs even if the
  // text is equal, since the content is set. Null ones add nothing.
  for (const QORMaterialApplication* application : applications)
    WriteMaterialApplication(application ? application->GetVisuImpl() : nullptr, true);
}

int SerializerCtx::WriteLightMap(const IVisTexturePtr& lightMap) {
  QORStrovTextureRecord texture;
  texture.m_Image = WriteTextureImage(lightMap, true);
  texture.m_MinFilter = LinearMipLinear;
  texture.m_MagFilter = Linear;
  texture.m_HasMapping = HasVertexLayouts(GetVersion());
  // A light map has no operator, so this is written as the slot, which keeps it on the second
  // texture coordinates, apart from those of the material.
  texture.m_Mapping.m_Operator.m_Type = TexCoord1;
  return texture.m_Image < 0 ? -1 : WriteTexture(texture);
}

int SerializerCtx::WriteTexture(const QORStrovTextureRecord& texture) {
  // AddTexture answers the index of an equal texture, or the next free one. With 3 textures, an
  // answer of 1 is a known texture, and 3 is a new one whose entry must be appended now.
  const int count = m_StrovTemplate.GetTextureCount();
  if (const int index = m_StrovTemplate.AddTexture(texture); index < count) return index;
  VisJSONValue& entry = Append(m_RootJson["textures"]);
  if (texture.m_HasMapping) WriteMapping(texture.m_Mapping, entry["mapping"]);
  WriteIndex(entry, "image", texture.m_Image);
  entry["minFilter"] = filterWords[texture.m_MinFilter];
  entry["magFilter"] = filterWords[texture.m_MagFilter];
  // Versions without vertex layouts use other keys for wrapping and have no word for clamping to
  // the border, so the edge stands in for it.
  const bool isRecent = HasVertexLayouts(GetVersion());
  const auto word = [&](int wrap) {
    return wrapWords[wrap == ClampToBorder && !isRecent ? ClampToEdge : wrap];
  };
  entry[isRecent ? "uWrap" : "wrapS"] = word(texture.m_WrapS);
  entry[isRecent ? "vWrap" : "wrapT"] = word(texture.m_WrapT);
  if (texture.m_HasBorderColor) entry["borderColor"] = ArrayOf(texture.m_BorderColor);
  return count;
}

// The operator and the slot exclude each other. A type without a slot word falls back to
// TexCoord0, and an identity transform is left out.
void SerializerCtx::WriteMapping(const QORStrovMappingRecord& mapping, VisJSONValue& entry) {
  if (mapping.m_HasOperator)
    WriteOperator(mapping.m_Operator, entry["operator"]);
  else
    entry["slot"] = WordOf(slotWords, mapping.m_Operator.m_Type, slotWords[TexCoord0]);
  if (mapping.m_UVTransform != identity3) entry["uvTransform"] = ArrayOf(mapping.m_UVTransform);
}

void SerializerCtx::WriteOperator(const QORStrovOperatorRecord& projection, VisJSONValue& entry) {
  // A type without a word is left out, and so is an identity transform.
  if (const char* type = WordOf(operatorWords, projection.m_Type)) entry["type"] = type;
  if (projection.m_Transform != identity4) entry["transform"] = ArrayOf(projection.m_Transform);
}
