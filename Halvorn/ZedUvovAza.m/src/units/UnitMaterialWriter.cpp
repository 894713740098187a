/*
 * Turns the material of an application into a record, the reverse of the reader.
 * StreamApplicationMaterial sends a material that has a model straight to StreamMaterial, while a
 * plain or physical one first goes through ConvertToModel on a copy of the application.
 * StreamMaterial picks the record by model, and a MaterialWriter fills it as the visitor of
 * TakeParameters. On the way, textures and mapping descriptions go into the shared ExportContext,
 * and the caller's list of mappings ties descriptions to parameters. Application settings and
 * decal projectors have functions of their own.
 */
#include <cmath>
#include <iostream>

#include "System/QORHolder.h"
#include "exchange/StrovMappings.h"
#include "exchange/VisMaterialStrovSerializer.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/VisPhysicalMaterialReader.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORIShader.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_VisMaterialModel.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "textures/IVisTexture.h"
#include "units/UnitMaterialKeys.h"
#include "units/UnitMaterials.h"

namespace vis::unit {
namespace {

using strov::ToNumbers;

// By VisMaterialEnum::MappingOperator; documents have no words for two of the normalized ones.
constexpr MappingType mappingTypes[] = {MappingType::Planar,
                                        MappingType::Planar,
                                        MappingType::Spherical,
                                        MappingType::Spherical,
                                        MappingType::Cubic,
                                        MappingType::FiniteCylindrical,
                                        MappingType::InfiniteCylindrical,
                                        MappingType::InfiniteCylindrical,
                                        MappingType::InfiniteCylindricalNormAnglePres};
// By QORDecalProjector::Projector_t.
constexpr MappingType decalTypes[] = {MappingType::Planar,
                                      MappingType::FiniteCylindrical,
                                      MappingType::InfiniteCylindrical,
                                      MappingType::Spherical,
                                      MappingType::Cubic,
                                      MappingType::InfiniteCylindricalNormAnglePres};

// A code without an entry becomes the first of the table, planar in both tables: -1 and 9 each
// give Planar with the nine mappingTypes.
template <class Code, size_t N>
Code Translate(const Code (&table)[N], int value) {
  return value >= 0 && value < static_cast<int>(N) ? table[value] : table[0];
}

// The result converts to an empty optional of whatever type the caller returns, so one statement
// logs and leaves.
std::nullopt_t Fail(std::string_view message) {
  std::cerr << "Error: " << message << std::endl;
  return std::nullopt;
}

std::optional<Matrix4> ToTransform(const QOR4x4Matrix& matrix) {
  return matrix.IsIdentity() ? std::nullopt : std::optional(ToNumbers(matrix));
}

// Fills records from a material. A parameter that the material lacks gets its preset.
class MaterialWriter {
 public:
  // Keeps references only, so all four arguments must outlive the writer. The mappings are added
  // to and not cleared, so one list collects those of the whole material.
  MaterialWriter(const VisMaterialApplication& application, const VisMaterial& material,
                 std::vector<TextureMapping>& mappings, ExportContext& context)
      : _application(application), _material(material), _mappings(mappings), _context(context) {}

  BasicMaterial StreamBasicMaterial();
  PhysicalMaterial StreamPhysicalMaterial();
  std::optional<Material> StreamShaderMaterial();
  template <class Record>
  Record Write() {
    Record record;
    TakeParameters(record, *this);
    // Only the switch is read, so 0.5 stands for on; the reader takes anything from 1e-5 up as on.
    if constexpr (requires { record.alphaTest; })
      if (VisMaterialValues::GetInt(_material, l_VisMaterialModel::eIsAlphaTestEnabled))
        record.alphaTest = 0.5f;
    return record;
  }

  // For the tables.
  template <class... Members>
  void operator()(const ParameterKey<Members>&... keys) {
    (Take(keys), ...);
  }
  // A false read from the material equals the preset and is left out of the record, so having a
  // value is what counts here.
  static bool IsOn(const std::optional<bool>& flag) { return flag.has_value(); }

 private:
  // A negative index means that the parameter was not found, and the preset comes back. The
  // overload for floats does the same and uses its copy of the preset as the buffer.
  bool Get(int index, bool preset) const {
    return index < 0 ? preset : VisMaterialValues::GetInt(_material, index) != 0;
  }
  template <class Floats>
  Floats Get(int index, Floats value) const {
    if (index >= 0) _material.GetParameterValuesf(index, FloatsOf(value).data(), ElementCount<Floats>);
    return value;
  }
  // Multipliers, then addends: the given ones change nothing.
  Float2 GetModifier(int index, Float2 modifier = {1}) const {
    // The default {1} fills up to a factor of 1 and an addend of 0, and comes back as it is if the
    // parameter takes no modifier.
    if (TakesModifier(index)) _material.GetParameterMADModifier1f(index, modifier[0], modifier[1]);
    return modifier;
  }
  // Reads into vectors of its own, so that a failed call gives back the neutral modifier and not
  // one half filled.
  Float6 GetModifier(int index, const Float6& none) const {
    QORMathVectorf times, plus;
    if (!TakesModifier(index) || FAILED(_material.GetParameterMADModifier3f(index, times, plus))) return none;
    return {times.x, times.y, times.z, plus.x, plus.y, plus.z};
  }
  bool TakesModifier(int index) const {
    bool supported = false;
    return index >= 0 && SUCCEEDED(_material.IsMADSupported(index, supported)) && supported;
  }

  // Writes what differs from the preset, and also what the material lacks. With a preset of 1, a
  // value of 1 is left out and 0.4 is written; if the model has no such parameter, 1 is written.
  template <class Member>
  void Take(const ParameterKey<Member>& key) {
    const int index = FindMaterialParameter(ElementCount<decltype(key.preset)>, key.parameter, _material);
    const auto value = Get(index, key.preset);
    if (index < 0 || value != key.preset) key.member = value;
  }
  // Preferred to the general overload for enums, since a code of the material can lie beyond the
  // words of the document. Such a code is written as the preset and not cast to an enumerator.
  template <class Enum>
  requires std::is_enum_v<Enum>
  void Take(const ParameterKey<std::optional<Enum>>& key) {
    const int index = FindMaterialParameter(1, key.parameter, _material), preset = int(key.preset);
    const int value = index < 0 ? preset : VisMaterialValues::GetInt(_material, index);
    const bool hasWord = value >= 0 && value < std::ssize(Words<Enum>);
    if (index < 0 || value != preset) key.member = hasWord ? Enum{value} : key.preset;
  }
  // This member is not optional, so the preset is written out where there is nothing else to say.
  void Take(const ParameterKey<ColorMaterialParameter>& key) {
    key.member = StreamTexturable<ColorMaterialParameter>(key, Float6{1, 1, 1})
                     .value_or(ColorMaterialParameter{.value = key.preset});
  }
  void Take(const ParameterKey<std::optional<ColorMaterialParameter>>& key) {
    key.member = StreamTexturable<ColorMaterialParameter>(key, Float6{1, 1, 1});
  }
  void Take(const ParameterKey<std::optional<ScalarMaterialParameter>>& key) {
    key.member = StreamTexturable<ScalarMaterialParameter>(key, Float2{1});
  }
  // Looked up as a parameter of three elements. The modifier is recorded even if it is neutral,
  // unlike that of a color or scalar.
  void Take(const ParameterKey<std::optional<TextureMaterialParameter>>& key) {
    const int index = FindMaterialParameter(3, key.parameter, _material);
    if (const auto texture = StreamTextureParameter(key.key, key.parameter, index, key.preset))
      key.member = {*texture, GetModifier(index, Float6{1, 1, 1})};
  }
  void Take(const ParameterKey<std::optional<Index>>& key) {
    key.member = StreamTextureParameter(key.key, key.parameter, _material.GetParameterIndex(key.parameter));
  }

  // A texture hides the value. A modifier keeps it, since both are drawn.
  template <class Record>
  std::optional<Record> StreamTexturable(const auto& key, const auto& noModifier) {
    const int index = FindMaterialParameter(ElementCount<decltype(key.preset)>, key.parameter, _material);
    const auto value = Get(index, key.preset);
    Record record;
    if (const auto modifier = GetModifier(index, noModifier); modifier != noModifier)
      record.MADCoefficients = modifier;
    record.texture = StreamTextureParameter(key.key, key.parameter, index);
    // Take a scalar with preset 1 and no texture. Value 1 with modifier 1, 0 writes nothing. Value
    // 1 with modifier 0.5, 0 writes both, because a record with neither value nor texture is
    // dropped below and would take the modifier with it. With a texture, even a value of 0.4 is
    // left out.
    if (!record.texture && (index < 0 || value != key.preset || record.MADCoefficients)) record.value = value;
    return record.value || record.texture ? std::optional(record) : std::nullopt;
  }

  std::optional<Index> StreamTextureParameter(const char* key, const char* parameter, int index,
                                              bool isNormalMap = false);
  std::optional<MappingDescription> StreamTextureMapping(int index,
                                                         const VisMaterialTextureSampler& sampler) const;
  // That of the first slot for one that has none.
  const VisMappingOperatorInfo& GetMapping(VisMaterialEnum::UVSlot slot) const {
    return _application.GetMapping(std::max(_application.GetMappingOnUVSlot(slot), 0));
  }
  std::optional<ShaderParameter> StreamShaderParameter(const QORIShader& shader, int parameter);

  const VisMaterialApplication& _application;
  const VisMaterial& _material;
  std::vector<TextureMapping>& _mappings;
  ExportContext& _context;
};

// A mapping without an operator names a texture coordinate set, any other a projection. The
// default set with no UV transformation yields nothing, so the texture gets no mapping entry; a
// projection is written even if its transform is identity.
std::optional<MappingDescription> MaterialWriter::StreamTextureMapping(
    int index, const VisMaterialTextureSampler& sampler) const {
  const VisMappingOperatorInfo& info = GetMapping(_application.GetParameterUVSlot(index));
  MappingDescription mapping;
  if (info.m_ImplicitMOP == VisMaterialEnum::eMappingNone)
    mapping.slot = info.m_TCName == QORVisTextureCoordinateSet::s_DefaultTCSet
                       ? TextureCoordinateSlot::TexCoord0
                       : TextureCoordinateSlot::TexCoord1;
  else
    mapping.mappingOperator = {Translate(mappingTypes, info.m_ImplicitMOP), ToTransform(info.m_Projection)};
  const QOR3x3Matrix transform = ComputeUVTransform(_application, info, sampler.GetTransform());
  if (!transform.IsIdentity()) mapping.uvTransform = ToNumbers(transform);
  const bool saysNothing = mapping.slot == TextureCoordinateSlot::TexCoord0 && !mapping.uvTransform;
  return saysNothing ? std::nullopt : std::optional(mapping);
}

// Empty for a parameter without a drawn texture, for a sampler that cannot be read and for a
// texture that the context does not take.
std::optional<Index> MaterialWriter::StreamTextureParameter(const char* key, const char* parameter, int index,
                                                            bool isNormalMap) {
  VisMaterialTextureSampler sampler;
  const IVisTexturePtr texture = VisMaterialValues::GetDrawnTexture(_material, index);
  if (!texture || FAILED(_material.GetParameterSampler(index, sampler))) return {};
  const auto mapping = StreamTextureMapping(index, sampler);
  std::string name = parameter;
  const Index added = _context.AddTexture(texture, sampler, isNormalMap, name, mapping).first;
  if (added == NoIndex) return {};
  // Comes after the texture was accepted, so that a refused one leaves no entry behind. The key is
  // the one by which the reader looks the mapping up.
  if (mapping) _mappings.push_back({key, _context.AddMappingDescription(*mapping)});
  return added;
}

BasicMaterial MaterialWriter::StreamBasicMaterial() {
  auto record = Write<BasicMaterial>();
  if (_material.IsTransparent()) record.UseAlphaChannel = true;
  return record;
}

PhysicalMaterial MaterialWriter::StreamPhysicalMaterial() {
  auto record = Write<PhysicalMaterial>();
  // Written even as identity, unlike the transforms of textures. It combines the application's
  // placement with the mapping of the default slot and leaves samplers out.
  record.uv0Transform = ToNumbers(PlaceMapping(_application, GetMapping(VisMaterialEnum::eUVSlot_Default)));
  return record;
}

// The shader's name for a parameter serves as key and parameter alike. If the material lacks it,
// the numeric types give zeros; a type without a case gives nothing, and the caller skips it.
std::optional<ShaderParameter> MaterialWriter::StreamShaderParameter(const QORIShader& shader,
                                                                     int parameter) {
  const char* const name = shader.GetParameterName(parameter);
  const int index = _material.GetParameterIndex(name);
  switch (shader.GetParameterType(parameter)) {
    case QORShaderFloat:
      return ShaderParameter{name, ShaderParameterType::Float1, Get(index, 0.0f)};
    case QORShaderFloat2:
      return ShaderParameter{name, ShaderParameterType::Float2, Get(index, Float2{})};
    case QORShaderFloat3:
      return ShaderParameter{name, ShaderParameterType::Float3, Get(index, Float3{})};
    case QORShaderColor:
      return ShaderParameter{name, ShaderParameterType::Float4, Get(index, Float4{})};
    case QORShaderMatrix:
      return ShaderParameter{name, ShaderParameterType::Matrix, Get(index, Matrix4{})};
    case QORShaderString:
      // A parameter whose texture cannot be written stays in the record, with NoIndex.
      return ShaderParameter{name, ShaderParameterType::Texture,
                             StreamTextureParameter(name, name, index).value_or(NoIndex)};
    default:
      return {};
  }
}

std::optional<Material> MaterialWriter::StreamShaderMaterial() {
  const VisMaterialModel& model = *_material.GetMaterialModel();
  const QORIShader* const shader = model.GetCustomShader();
  if (!shader) return Fail("Coudn't retrieve shader from model");
  ShaderMaterial record;
  record.shaderName = GetFileNameFromPath(shader->GetFileName().CastToCharPtr());
  if (record.shaderName.empty()) return Fail("Coudn't get effect name");
  if (QORUnicodeString technique; SUCCEEDED(_material.GetActiveTechnique(technique)))
    record.activeTechnique = technique.ConvertToChar();
  // Built by hand, since shader records have no table and the macro KEY ends with its header.
  Take(ParameterKey<std::optional<bool>>{"useGASColor", record.useGASColor, "UseGASColor", false});
  for (int i = 1; i < shader->GetNumParameters(); ++i)
    if (auto parameter = StreamShaderParameter(*shader, i)) record.shaderParameters.push_back(*parameter);

  // The base is read from this same material, so its textures add to the same list of mappings,
  // after those of the shader. A base of another kind is left out.
  const VisMaterialModel* const base = model.GetBaseMaterialModel();
  const auto kind = base ? base->GetTypeDesc().GetType() : VisMaterialModelVersion::eInvalid;
  if (kind == VisMaterialModelVersion::eKVPBR) record.embeddedBaseMaterial = Write<KVPBRMaterial>();
  if (kind == VisMaterialModelVersion::eBasic) record.embeddedBaseMaterial = StreamBasicMaterial();
  return record;
}

std::optional<Material> StreamMaterial(const VisMaterialApplication& application,
                                       std::vector<TextureMapping>& mappings, ExportContext& context) {
  const VisMaterial* const material = application.GetPerformanceMaterial();
  if (!material) return Fail("No actual material to stream");
  if (!material->GetMaterialModel()) return Fail("No actual model to stream");
  MaterialWriter writer(application, *material, mappings, context);
  using namespace VisMaterialModelVersion;
  const TypeDesc& model = material->GetMaterialModel()->GetTypeDesc();
  if (model.GetType() == eBasic) return writer.StreamBasicMaterial();
  if (model.GetType() == eSpecularGlossiness) return writer.StreamPhysicalMaterial();
  if (model.GetType() == eShaderOverride) return writer.StreamShaderMaterial();
  // Here the version decides too, since each has its own record, while the models above go by type
  // alone. A version without a line here gives an empty result and no message.
  if (model == TypeDesc(eKVPBR, e19x)) return writer.Write<KVPBRMaterial>();
  if (model == TypeDesc(eKVPBR, e21x)) return writer.Write<KVPBR2021xMaterial>();
  if (model == TypeDesc(eKVPBR, e22x)) return writer.Write<KVPBR2022xMaterial>();
  return {};
}

// The placement of a physical material becomes the first mapping of its application.
void TakeMapping(const QORIPhysicalMaterial& material, VisMaterialApplication& application) {
  constexpr auto slot = VisMaterialEnum::eUVSlot_Default;
  // A copy, so that the products below go into a new mapping and leave the present one alone.
  VisMappingOperatorInfo mapping = application.GetMapping(application.GetMappingOnUVSlot(slot));
  QOR4x4Matrix projection;
  QOR3x3Matrix uvTransform;
  material.GetObjectTransformation(projection);
  material.GetUvTransformation(uvTransform);
  mapping.m_Projection *= projection;
  mapping.m_UVTransform *= uvTransform;
  // A result of zero leaves the operator that the copied mapping had.
  if (const auto found = VisPhysicalMaterialReader::Convert(material.GetMappingOperator()))
    mapping.m_ImplicitMOP = found;
  application.SetMappingOnUVSlot(slot, application.AddMapping(mapping, 0));
}

// The test for a shader comes first, so a plain material with a shader becomes a shader material.
// Without one, plain becomes basic and the rest specular glossiness.
QORHolder<VisMaterial> MakeMaterialFor(const QORGraphicMaterial& legacy) {
  const VisMaterialFactory factory;
  if (const QORIShader* const shader = legacy.IsShader())
    return QORHolder<VisMaterial>(factory.CreateMaterialShader(shader->GetFileName().CastToCharPtr()));
  return QORHolder<VisMaterial>(factory.CreateMaterial(
      legacy.GetMatType() == QORPlainMaterial
          ? factory.GetBasicMaterialModel()
          : factory.GetSpecularGlossinessModel_Versioned(VisMaterialModelVersion::e21x)));
}

}  // namespace

// Gives an index only if the model has the parameter with the expected element count: asking for 1
// where it has 3 logs an error and gives -1. Callers treat -1 as absent: the reader skips the
// value, the writer uses its preset.
int32_t FindMaterialParameter(int32_t expectedCount, const char* name, const VisMaterial& material) {
  const VisMaterialModel* const model = material.GetMaterialModel();
  const int32_t index = model ? model->GetLetter()->GetParamIndex(name) : -1;
  if (index < 0) {
    std::cerr << "ERROR: Invalid VisMaterialParameter index" << std::endl;
    return -1;
  }
  const int count = model->GetLetter()->GetParam(index).GetNumberOfElements();
  if (count == expectedCount) return index;
  std::cerr << "ERROR: Invalid number of elements in VisMaterialParameter: " << count << std::endl;
  return -1;
}

// Replaces a plain or physical material by one with a model, in place. Without a material, with
// another type or with an empty physical holder, the application stays as it was.
void ConvertToModel(VisMaterialApplication& application) {
  QORGraphicMaterial* const former = application.GetGraphicMaterial();
  if (!former) return;
  // Keeps the former material alive past SetGraphicMaterial, which puts another in its place: held
  // was obtained from it and is still read by TakeMapping.
  const QORHolder<QORGraphicMaterial> legacy = QORHold(former);
  const QORIPhysicalMaterial* held = nullptr;
  if (legacy->GetMatType() == REPhysicalMaterial) {
    held = static_cast<const QORPhysicalMaterialHolder*>(legacy.get())->GetMaterial();
    if (!held) return;
  } else if (legacy->GetMatType() != QORPlainMaterial) {
    return;
  }
  const QORHolder<VisMaterial> material = MakeMaterialFor(*legacy);
  if (!material) return;
  material->GetMaterialModel()->GetLetter()->InitMaterial(material.get(), legacy.get());
  application.SetGraphicMaterial(
      QORHolder<QORGraphicMaterial>(VisMaterialFactory().CreateGraphicMaterialWrapper(material.get())).get());
  // Now that nobody else has the material: its listeners hear of new mappings.
  if (held) TakeMapping(*held, application);
}

// Scaled, turned, then moved.
static QOR3x3Matrix GetPlacement(const VisMaterialApplication& application) {
  float u, v, angle, scale;
  application.GetUVTranslation(u, v);
  application.GetUVRotation(angle);
  application.GetUVScale(scale);
  // With scale 2, angle 0 and translation 0.5, 0 this gives the vectors (2, 0) and (0, 2) and the
  // point (0.5, 0), so (1, 1) lands on (2.5, 2). The angle is in radians, and the scale does not
  // touch the translation.
  const float c = scale * std::cos(angle), s = scale * std::sin(angle);
  return {QORMathVector2Df(c, s), QORMathVector2Df(-s, c), QORMathPoint2Df(u, v)};
}

QOR3x3Matrix PlaceMapping(const VisMaterialApplication& application, const VisMappingOperatorInfo& mapping) {
  return mapping.m_UVTransform * GetPlacement(application);
}

// With the default semantic the factors are mapping, placement, sampler. The others leave mapping
// and sampler to Combine and put the placement in front; matrix products do not commute, so the
// order matters.
QOR3x3Matrix ComputeUVTransform(const VisMaterialApplication& application, const VisMappingOperatorInfo& info,
                                const QOR3x3Matrix& sampler) {
  const uint32_t semantic = application.GetUVTrfSemantic();
  if (semantic == VisMaterialEnum::eUVTrfSemanticDefault) return PlaceMapping(application, info) * sampler;
  return GetPlacement(application) * VisMaterialMapping::Combine(semantic, info.m_UVTransform, sampler);
}

// NoLayer and plain inheritance are left out, since DeserializeMaterialApplication falls back to
// the same; the two decal flags are written in any case.
MaterialApplication StreamMaterialApplication(const QORMaterialApplication& given) {
  const VisMaterialApplication& application = *given.GetVisuImpl();
  MaterialApplication record;
  if (application.GetLayer() != VisMaterialApplication::NoLayer) record.layer = application.GetLayer();
  if (application.GetInheritance() == strov::NoInherit) record.inheritance = Inheritance::NoInherit;
  if (application.GetInheritance() == strov::ForceInherit) record.inheritance = Inheritance::ForceInherit;
  record.isDecalApplied = application.IsDecalApplied();
  record.isDecalAttached = application.IsDecalAttached();
  return record;
}

DecalProjector ConvertDecalProjector(const QORDecalProjector& projector) {
  DecalProjector record;
  // Hashes the address of the projector in eight steps, lowest byte first, and keeps the low 32
  // bits. Repeated calls on one object therefore agree, but the uid can change from run to run.
  uint64_t hash = 14695981039346656037u;  // FNV-1a
  for (int shift = 0; shift < 64; shift += 8)
    hash = (hash ^ (reinterpret_cast<uintptr_t>(&projector) >> shift & 0xFF)) * 1099511628211u;
  record.uid = static_cast<uint32_t>(hash);
  if (projector.GetMode() == 1) record.mode = DecalProjectorMode::Explicit;
  const Float2 scale{projector.GetImplicitScaleU(), projector.GetImplicitScaleV()};
  if (scale != Float2{1, 1}) record.implicitScale = scale;
  QOR4x4Matrix matrix;
  projector.GetMatrix(matrix);
  record.mappingOperator = {Translate(decalTypes, projector.GetProjector()), ToTransform(matrix)};
  // The box is left out. Other codes index the table of words directly, so it needs an entry for
  // each.
  if (projector.GetBoundingGeom() != QORDecalProjector::eBoundingBox)
    record.boundingShape = strov::boundingShapeWords[projector.GetBoundingGeom()];
  return record;
}

// Empty without a message if there is no material, and with one if its type is not supported.
std::optional<Material> StreamApplicationMaterial(const QORMaterialApplication& application,
                                                  std::vector<TextureMapping>& mappings,
                                                  ExportContext& context) {
  const QORGraphicMaterial* const material = application.GetGraphicMaterial();
  if (!material) return {};
  const QORGraphicMaterialType type = material->GetMatType();
  if (type == REVisMaterial) return StreamMaterial(*application.GetVisuImpl(), mappings, context);
  if (type != QORPlainMaterial && type != REPhysicalMaterial)
    return Fail("Trying to parse unsupported material type: " + std::to_string(type));
  // ConvertToModel changes the application it is given, so it gets a copy and the caller's keeps
  // its material. The copy has to live until StreamMaterial is done, as the writer only refers to
  // it.
  const QORHolder<VisMaterialApplication> copy(new VisMaterialApplication(*application.GetVisuImpl()));
  ConvertToModel(*copy);
  return StreamMaterial(*copy, mappings, context);
}

}  // namespace vis::unit
