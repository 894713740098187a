/*
 * Turns records of a document into a material application. DeserializeMaterial picks the material
 * model by the kind of record and hands the record to a MaterialReader, which creates material and
 * application together and then serves as the visitor of TakeParameters. For each key an overload
 * of Take sets a value, a modifier or a texture on the material, while texture coordinates and UV
 * transformations go to the application. DeserializeMaterialApplication puts inheritance, layer
 * and decal on an application that already exists.
 */
#include <iostream>

#include "System/QORHolder.h"
#include "exchange/StrovMappings.h"
#include "materialmodels/VisMaterialModelPool.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialTextureSampler.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_VisMaterialModel.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "textures/IVisTexture.h"
#include "units/UnitMaterialKeys.h"
#include "units/UnitMaterials.h"

namespace vis::unit {
namespace {

using Operations = QORMaterialApplicationOperations;
using strov::ToMatrix;

// By MappingType.
constexpr VisMaterialEnum::MappingOperator mappingOperators[] = {
    VisMaterialEnum::eMappingPlanar,
    VisMaterialEnum::eMappingCubic,
    VisMaterialEnum::eMappingCylindrical,
    VisMaterialEnum::eMappingInfiniteCylindrical,
    VisMaterialEnum::eMappingInfiniteCylindricalNormalizedAnglePreserving,
    VisMaterialEnum::eMappingSpherical};
// By MappingType too, and the inverse of decalTypes in the writer: the second entry, for cubic, is
// 4, and entry 4 there is Cubic.
constexpr int decalProjectors[] = {0, 4, 1, 2, 5, 3};

// A new application with a new material, which it fills from a record. Parameters that the record leaves out
// get their presets.
class MaterialReader {
 public:
  // The application wraps the material, so _material has to be declared before _application. The
  // context is kept by reference and must outlive the reader.
  MaterialReader(const VisMaterialModel* model, const MaterialDeserializationContext& context)
      : _context(context),
        _material(VisMaterialFactory().CreateMaterial(model)),
        _application(new QORMaterialApplication(
            QORHolder<QORGraphicMaterial>(VisMaterialFactory().CreateGraphicMaterialWrapper(_material.get()))
                .get(),
            strov::Inherit, VisMaterialApplication::NoLayer)) {}

  // Good for one call: the application is moved out at the end, and a second call would have none
  // to work on.
  template <class Record>
  std::unique_ptr<QORMaterialApplication> Read(Record& record) {
    constexpr float leastThreshold = 1e-5f;
    // Compiled only for records with this member. A threshold of 0.2 merely switches the alpha
    // test on and is not stored itself, so the writer gives 0.5 back; a missing one counts as 0
    // and leaves the switch alone.
    if constexpr (requires { record.alphaTest; })
      if (record.alphaTest.value_or(0) >= leastThreshold)
        VisMaterialValues::SetInt(*_material, l_VisMaterialModel::eIsAlphaTestEnabled, 1);
    TakeParameters(record, *this);
    return std::move(_application);
  }

  // For the tables.
  template <class... Members>
  void operator()(const ParameterKey<Members>&... keys) {
    (Take(keys), ...);
  }
  // So the presets of coating and flakes are set even when the record leaves the flag out or says
  // false.
  static bool IsOn(const std::optional<bool>&) { return true; }

 private:
  template <class Value>
  void Set(const char* parameter, Value value) {
    // Checks name and element count: a parameter that this model lacks or shapes otherwise is
    // skipped, with a message on std::cerr.
    const int index = FindMaterialParameter(ElementCount<Value>, parameter, *_material);
    if (index < 0) return;
    if constexpr (std::is_enum_v<Value> || std::same_as<Value, bool>)
      _material->SetParameterValue1i(index, static_cast<int>(value));
    else
      _material->SetParameterValuesf(index, FloatsOf(value).data(), ElementCount<Value>);
  }
  // A factor, then an addend; the overload for colors takes three factors, then three addends.
  void SetModifier(int index, const Float2& modifier) {
    _material->SetParameterMADModifier1f(index, modifier[0], modifier[1]);
  }
  void SetModifier(int index, const Float6& modifier) {
    _material->SetParameterMADModifier3f(index, QORMathVectorf(&modifier[0]), QORMathVectorf(&modifier[3]));
  }

  template <class Value>
  void Take(const ParameterKey<Value>& key) {
    Set(key.parameter, key.member);
  }
  template <class Value>
  void Take(const ParameterKey<std::optional<Value>>& key) {
    Set(key.parameter, key.member.value_or(key.preset));
  }
  // A color that is not optional gets no preset: if its value is absent, the material keeps the
  // one it has.
  void Take(const ParameterKey<ColorMaterialParameter>& key) { DeserializeMappedParameter(key, key.member); }
  void Take(const ParameterKey<std::optional<ColorMaterialParameter>>& key) { TakeOptional(key); }
  void Take(const ParameterKey<std::optional<ScalarMaterialParameter>>& key) { TakeOptional(key); }
  // Nothing happens without a record, since the preset of a texture is no value but the normal map
  // flag, which only the writer uses.
  void Take(const ParameterKey<std::optional<TextureMaterialParameter>>& key) {
    if (key.member) DeserializeTextureParameter(key, key.member->texture, key.member->MADCoefficients);
  }
  // A bare index has no modifier; the empty one lets it share the path of the other textures.
  void Take(const ParameterKey<std::optional<Index>>& key) {
    DeserializeTextureParameter(key, key.member, std::optional<Float6>());
  }

  void TakeOptional(const auto& key) {
    if (key.member)
      DeserializeMappedParameter(key, *key.member);
    else
      Set(key.parameter, key.preset);
  }
  // The preset is for a parameter left out as a whole. One with a texture but no value leaves the
  // value of the new material as it is.
  void DeserializeMappedParameter(const auto& key, const auto& parameter) {
    if (parameter.value) Set(key.parameter, *parameter.value);
    DeserializeTextureParameter(key, parameter.texture, parameter.MADCoefficients);
  }
  // Modifier and texture are independent, and a record may have either alone. The index is looked
  // up without an element count; a negative one is caught here for the modifier and in
  // ApplyTextureRecord for the texture.
  void DeserializeTextureParameter(const auto& key, std::optional<Index> texture, const auto& modifier) {
    if (!texture && !modifier) return;
    const int index = _material->GetParameterIndex(key.parameter);
    if (bool supported = false;
        modifier && index >= 0 && SUCCEEDED(_material->IsMADSupported(index, supported)) && supported)
      SetModifier(index, *modifier);
    if (const Texture* const record = At(_context.textures, texture))
      ApplyTextureRecord(key.key, index, *record);
  }

  void ApplyTextureRecord(std::string_view key, int index, const Texture& record);
  void ApplyMappingDescription(int index, const MappingDescription& mapping);

  const MaterialDeserializationContext& _context;
  const QORHolder<VisMaterial> _material;
  std::unique_ptr<QORMaterialApplication> _application;
};

// What the application says of the coordinates counts more than what the texture says.
void MaterialReader::ApplyTextureRecord(std::string_view key, int index, const Texture& record) {
  const IVisTexturePtr image = TextureAt(_context.images, record.image);
  if (!image || index < 0) return;
  _material->SetParameterTexture(index, image);
  _material->SetParameterSampler(index, MakeTextureSampler(record));
  // The texture's mapping goes first, so that the application's overwrites it. Only what the
  // second one names is replaced: if it has a slot but no uvTransform, the transformation of the
  // texture stays.
  if (record.mapping) ApplyMappingDescription(index, *record.mapping);
  // Found by the name of the record's member, such as specular, not by the material's name for it,
  // fresnelCoefficient.
  const auto found = _context.textureMappings.find(key);
  if (found == _context.textureMappings.end()) return;
  if (const auto* const mapping = At(_context.mappingDescriptions, found->second))
    ApplyMappingDescription(index, *mapping);
}

// The coordinates are those of the application's default slot, and so of all textures; the transformation is
// the parameter's own.
void MaterialReader::ApplyMappingDescription(int index, const MappingDescription& mapping) {
  constexpr auto slot = VisMaterialEnum::eUVSlot_Default;
  QORMaterialApplication* const application = _application.get();
  if (mapping.uvTransform)
    Operations::SetParameterUVTransform(application, index, ToMatrix(*mapping.uvTransform));
  // A slot excludes a projection: with both given, the operator is ignored. Every slot but
  // TexCoord0 selects the legacy set.
  if (mapping.slot) {
    const bool isFirst = mapping.slot == TextureCoordinateSlot::TexCoord0;
    Operations::SetExplicitMapping(
        application, slot,
        isFirst ? QORVisTextureCoordinateSet::s_DefaultTCSet : QORVisTextureCoordinateSet::s_LegacyUVSet,
        nullptr);
  } else if (const auto& projection = mapping.mappingOperator) {
    // The writer leaves out an identity transform, so a missing one is put back as identity.
    Operations::SetMappingOperator(application, slot, mappingOperators[static_cast<int>(projection->type)],
                                   ToMatrix(projection->transform.value_or(strov::identity4)));
  }
}

}  // namespace

// Takes the material by value because the keys bind to members that are not const.
std::unique_ptr<QORMaterialApplication> DeserializeMaterial(Material material,
                                                            const MaterialDeserializationContext& context) {
  using namespace VisMaterialModelVersion;
  // By MaterialType.
  static constexpr std::pair<const char*, TypeDesc> kinds[] = {
      {"Parsing Basic", {eBasic, e19x}},
      {"Deserialize MaterialPhysical", {eSpecularGlossiness, e21x}},
      {"Deserialize MaterialKvpbr19x", {eKVPBR, e19x}},
      {"Deserialize MaterialKvpbr21x", {eKVPBR, e21x}},
      {"Deserialize MaterialKvpbr22x", {eKVPBR, e22x}},
      {"Deserialize MaterialRORIZ", {}}};
  // The index of the variant's alternative selects the row, so the rows must keep the order of the
  // alternatives.
  const auto& [trace, model] = kinds[material.index()];
  std::cout << trace << std::endl;
  return std::visit(
      [&](auto& record) -> std::unique_ptr<QORMaterialApplication> {
        // Shader records end here with a null pointer, which is why their row needs no model.
        if constexpr (std::same_as<decltype(record), ShaderMaterial&>)
          return nullptr;
        else
          return MaterialReader(VisMaterialModelPool::GetModel(model), context).Read(record);
      },
      material);
}

// Missing fields fall back to Inherit, NoLayer, a scale of 1 by 1 and false for both decal flags.
// Without a projector only inheritance and layer are set.
void DeserializeMaterialApplication(const MaterialApplication& record, const DecalProjector* projector,
                                    const QORMaterialApplication& application) {
  const Inheritance inheritance = record.inheritance.value_or(Inheritance::Inherit);
  Operations::SetInheritance(&application,
                             inheritance == Inheritance::NoInherit      ? strov::NoInherit
                             : inheritance == Inheritance::ForceInherit ? strov::ForceInherit
                                                                        : strov::Inherit,
                             record.layer.value_or(VisMaterialApplication::NoLayer));
  if (!projector) return;
  const QORHolder<QORDecalProjector> decal(new QORDecalProjector);
  decal->SetMode(QORDecalProjector::Mode_t{projector->mode == DecalProjectorMode::Explicit});
  const auto [u, v] = projector->implicitScale.value_or(Float2{1, 1});
  decal->SetImplicitScaleU(u);
  decal->SetImplicitScaleV(v);
  decal->SetProjector(
      QORDecalProjector::Projector_t{decalProjectors[static_cast<int>(projector->mappingOperator.type)]});
  // Without a transform the projector keeps the matrix it was created with.
  if (const auto& transform = projector->mappingOperator.transform) decal->SetMatrix(ToMatrix(*transform));
  const int shape =
      strov::CodeOf(strov::boundingShapeWords, projector->boundingShape.value_or(""), decal->eBoundingBox);
  decal->SetBoundingGeom(QORDecalProjector::BoundingShape_t{shape});
  Operations::AddDecalProjector(&application, decal.get(), record.isDecalApplied.value_or(false),
                                record.isDecalAttached.value_or(false), nullptr);
}

}  // namespace vis::unit
