/*
 * Converts materials to JSON entries of a document and back. Write chooses the layout of the entry
 * from the model, its release and the version of the document, and a Writer then collects the
 * parameters and puts textures and mappings into the context on the way. UnStreamApplication
 * chooses a model from the type of the entry; a Reader creates the material, fills in its values
 * and textures, and installs it in the application. Both directions go through the key tables that
 * KeysOf selects, where the form of a key decides how its value is written and read. ApplyMapping
 * changes the mapping of a material that an application already holds.
 */
#include "exchange/VisMaterialStrovSerializer.h"

#include <cmath>

#include "exchange/SerializerCtx.h"
#include "exchange/StrovMappings.h"
#include "exchange/StrovMaterialKeys.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORIShader.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialTextureSampler.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_VisMaterialModel.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "units/UnitMaterials.h"

using namespace strov;
namespace Version = VisMaterialModelVersion;
using Json = const VisJSONValue&;
using Sampler = VisMaterialTextureSampler;
using Parameter = VisMaterialParameter;
using Numbers = VisMaterialKind::Values;

namespace {

constexpr auto DefaultSlot = VisMaterialEnum::eUVSlot_Default;
constexpr float MaxShininess = 128;

// A parameter of a material, which may lack it.
struct Place {
  // The index has to be declared before the info, because members are initialised in the order of
  // their declaration and the second lookup uses the first.
  Place(const VisMaterial& material, const std::string& name)
      : index(material.GetMaterialModel()->GetLetter()->GetParamIndex(name.c_str())),
        info(material.GetMaterialModel()->GetLetter()->FindParam(index)) {}

  int index;
  // Null when the model lacks the parameter. Callers test this and not the index.
  const Parameter* info;
};

// Zeros for one that it lacks.
Numbers Get(const VisMaterial& material, const std::string& name) {
  // Starts at zero, so a parameter with fewer elements leaves the rest at zero.
  Numbers numbers{};
  const Place place(material, name);
  if (!place.info || place.info->GetType() == Parameter::eTexture) return numbers;
  // Integers have their own getter. Converting them to float lets callers test flags and
  // enumerations through the first number, like any other value.
  if (place.info->GetType() == Parameter::eInt)
    return {static_cast<float>(VisMaterialValues::GetInt(material, place.index))};
  material.GetParameterValuesf(place.index, numbers.data(), numbers.size());
  return numbers;
}

// Does nothing for a parameter that the model lacks, so callers may set one without asking for the
// model first.
void Set(VisMaterial& material, const std::string& name, const Numbers& numbers) {
  if (const Place place(material, name); place.info) VisMaterialValues::Set(material, place.index, numbers);
}

// Of a number, a flag or an array.
Numbers NumbersOf(Json value) {
  Numbers numbers{};
  for (unsigned i = 0; i < numbers.size(); ++i) numbers[i] = value[i].AsFloat();
  // A plain number goes into the first element, and a flag goes there as 1 or 0.
  if (!value.IsArray()) numbers[0] = value.IsBool() ? value.AsBool() : value.AsFloat();
  return numbers;
}

// Two pairs for scale and rotation, then a pair for the shift; the last of each triple is
// constant. {2, 0, 0, 2, 0.5, 0} becomes 2 0 0, 0 2 0, 0.5 0 1.
QOR3x3Matrix MatrixOf(const Numbers& n) {
  return ToMatrix(Matrix3{n[0], n[1], 0, n[2], n[3], 0, n[4], n[5], 1});
}

// The material of an effect has the parameters of its base model too.
const Version::TypeDesc& BaseOf(const VisMaterial& material) {
  // The material has to have a model, which Write checks before it makes a Writer.
  const VisMaterialModel* model = material.GetMaterialModel();
  return (model->GetBaseMaterialModel() ? model->GetBaseMaterialModel() : model)->GetTypeDesc();
}

// Releases other than the two named ones are labelled as the 2022 type.
MaterialType TypeOfPBR(Version::Release release) {
  return release == Version::e19x ? KVPBR2019 : release == Version::e21x ? KVPBR2021 : KVPBR2022;
}

// Callers compare the data pointer of the result with physicalKeys to recognise physical
// materials, so that case has to return this very array and not a copy. Types other than the two
// tested get the PBR keys.
std::span<const MaterialKey> KeysOf(const VisMaterial& material) {
  const Version::Type type = BaseOf(material).GetType();
  if (type == Version::eBasic) return basicKeys;
  if (type == Version::eSpecularGlossiness) return physicalKeys;
  return pbrKeys;
}

// The alpha of its textures counts only where the material may show it.
bool KeepsAlpha(const VisMaterial& material) {
  // The names belong to different models. Get yields zeros for those that a material lacks, so one
  // test serves them all.
  if (Get(material, "UseAlphaDiffuseChannel")[0] != 0 || Get(material, "IsAlphaTestEnabled")[0] != 0)
    return true;
  return Get(material, "TransparencyCoeff")[0] != 0 || Get(material, "transparency")[0] != 0;
}

// Writes one material. It keeps references only, so the material, the application and the context
// have to outlive it, and writing adds textures and mappings to the context.
class Writer {
 public:
  Writer(const VisMaterial& material, const VisMaterialApplication& application, SerializerCtx& context)
      : _material(material),
        _application(application),
        _context(context),
        _isPhysical(KeysOf(material).data() == physicalKeys),
        _keepAlpha(_isPhysical || KeepsAlpha(material)) {}

  // The type is only a label, since the keys follow from the model: a KVPBR material written as
  // Physical still has the PBR keys and gets no "uv0Transform".
  VisJSONValue WriteKeys(MaterialType type) {
    VisJSONValue entry;
    entry["type"] = materialTypeWords[type];
    // The mapping that the textures share is written once here, so each physical texture records
    // only its own transformation.
    if (_isPhysical) entry["uv0Transform"] = ArrayOf(ToNumbers(PlacedOn(DefaultSlot)));
    // A null value means that there is nothing to write, and its key is left out.
    for (const MaterialKey& key : KeysOf(_material))
      if (VisJSONValue value = WriteKey(key); !value.IsNULL()) entry[key.GetKey()] = std::move(value);
    return entry;
  }

  VisJSONValue WritePhong() {
    VisJSONValue entry;
    entry["type"] = materialTypeWords[Phong];
    for (const auto& [key, name] :
         {std::pair{"ambient", "Ambient"}, {"color", "Diffuse"}, {"specular", "Specular"}}) {
      // The entry has no place for the coefficients, so each is multiplied into its colour: (0.8,
      // 0.5, 0) with 0.5 becomes (0.4, 0.25, 0).
      const Numbers color = Get(_material, name + std::string("Color"));
      const float factor = Get(_material, name + std::string("Coeff"))[0];
      entry[key] = ArrayOf(Float3{color[0] * factor, color[1] * factor, color[2] * factor});
    }
    if (VisJSONValue flag = WriteKey(useGASColor); !flag.IsNULL()) entry[useGASColor.GetKey()] = flag;
    // Opacity is the complement of transparency: 0.25 is written as 0.75, and both Phong readers
    // turn it back.
    entry["opacity"] = 1 - Get(_material, "TransparencyCoeff")[0];
    entry["shininess"] = Get(_material, "ShininessCoeff")[0];
    // A negative index means that there is no picture. Otherwise the texture mapping decides under
    // which key it goes, and the reader tells environment pictures from diffuse ones by that key.
    if (const int picture = WriteTexture({"Texture"}); picture >= 0)
      entry[_context.ChoosePictureKey(static_cast<int>(Get(_material, "TextureMapping")[0]))] = picture;
    entry["diffuseMapBlendFunc"] =
        WordOf(functionWords, static_cast<int>(Get(_material, "TextureFunction")[0]), "REPLACE");
    return entry;
  }

  VisJSONValue WriteShader(const QORIShader& shader) {
    VisJSONValue entry;
    entry["type"] = materialTypeWords[ShaderMaterial];
    const std::string name = GetFileNameFromPath(shader.GetFileName().CastToCharPtr());
    // Without a file name the entry keeps its type alone.
    if (name.empty()) return entry;
    entry["shaderName"] = name;
    entry["activeTechnique"] = _material.GetMaterialModel()->GetTechniqueName(0).ConvertToChar();
    entry["useGASColor"] = WriteKey({"UseGASColor"});
    VisJSONValue& parameters = entry["shaderParameters"];
    for (int i = 1; i < shader.GetNumParameters(); ++i) WriteShaderParameter(shader, i, Append(parameters));
    // The same Writer can write the base, because the material of the effect holds those
    // parameters too. A base of specular-glossiness type gets no entry.
    const Version::TypeDesc& base = BaseOf(_material);
    if (base.GetType() == Version::eBasic || base.GetType() == Version::eKVPBR)
      entry["baseMaterial"] = _context.AppendMaterial(
          WriteKeys(base.GetType() == Version::eBasic ? VisuBasic : TypeOfPBR(base.GetRelease())));
    return entry;
  }

 private:
  void WriteShaderParameter(const QORIShader& shader, int index, VisJSONValue& entry) {
    const std::string name = shader.GetParameterName(index);
    entry["parameterName"] = name;
    const char* type = WordOf(shaderParameterWords, shader.GetParameterType(index));
    const Place place(_material, name);
    // A parameter whose type has no word, or that the material lacks, is written with its name
    // only.
    if (!type || !place.info) return;
    entry["parameterType"] = type;
    // Sized by the parameter, as a shader may declare more elements than Numbers holds.
    std::vector<float> values(place.info->GetNumberOfElements());
    // Alpha is kept whatever KeepsAlpha says, because what the shader does with it cannot be told
    // from the parameters.
    if (place.info->IsTexturable())
      WriteIndex(entry, "parameterValue", WriteTexture({name.c_str()}, true));
    else if (SUCCEEDED(_material.GetParameterValuesf(place.index, values.data(), std::ssize(values))))
      entry["parameterValue"] = values.size() == 1 ? VisJSONValue(values[0]) : ArrayOf(values);
  }

  // A negative index, for a slot without a mapping, falls back to mapping 0.
  const VisMappingOperatorInfo& MappingOn(VisMaterialEnum::UVSlot slot) const {
    return _application.GetMapping(std::max(_application.GetMappingOnUVSlot(slot), 0));
  }

  QOR3x3Matrix PlacedOn(VisMaterialEnum::UVSlot slot) const {
    return vis::unit::PlaceMapping(_application, MappingOn(slot));
  }

  // Returns null for a key that should be left out. Forms that need just the first number or a
  // texture index return from the switch; the others are written by the type of their parameter.
  VisJSONValue WriteKey(const MaterialKey& key) {
    const Place place(_material, key.parameter);
    if (!place.info) return {};
    const Numbers numbers = Get(_material, key.parameter);
    const bool isSet = numbers[0] != 0;
    switch (key.form) {
      case MaterialKey::Flag:
        return isSet;
      case MaterialKey::FlagIfSet:
        return isSet ? VisJSONValue(true) : VisJSONValue();
      // The flag becomes a cut-off of 0.5. ReadValue makes 1 of anything above 0.00001 in size, so
      // the flag survives the round trip.
      case MaterialKey::Threshold:
        return isSet ? VisJSONValue(0.5f) : VisJSONValue();
      case MaterialKey::Word:
        return WordOf(key.words, static_cast<int>(numbers[0]), key.words[0]);
      // JSON has no number for infinity, so distances from VisMaterialKind::Infinite upwards are
      // written as LongestDistance.
      case MaterialKey::Distance:
        return numbers[0] < VisMaterialKind::Infinite ? VisJSONValue(numbers[0])
                                                      : VisJSONValue(LongestDistance);
      case MaterialKey::TextureIndex: {
        const int texture = WriteTexture(key);
        return texture >= 0 ? VisJSONValue(texture) : VisJSONValue();
      }
      default:
        break;
    }
    // Keeps integers whole in the JSON instead of writing them as floats.
    if (place.info->GetType() == Parameter::eInt) return static_cast<int>(numbers[0]);
    const size_t count = place.info->GetNumberOfElements();
    VisJSONValue value = count == 1 ? VisJSONValue(numbers[0]) : ArrayOf(std::span(numbers).first(count)),
                 object;
    // A parameter that can have neither a texture nor a wrapper is written bare, as 0.5; the
    // others become an object such as {"value": 0.5}, with room for a modifier and a texture. Pure
    // textures have no "value".
    if (!place.info->IsTexturable() && key.form != MaterialKey::Wrapped) return value;
    if (place.info->GetType() != Parameter::eTexture) object["value"] = std::move(value);
    if (place.info->IsMADSupported()) WriteModifier(place, object);
    if (place.info->IsTexturable()) WriteIndex(object, "texture", WriteTexture(key));
    return object;
  }

  void WriteModifier(const Place& place, VisJSONValue& object) const {
    QORMathVectorf times, plus;
    if (place.info->GetNumberOfElements() == 1) {
      // Compares with S_OK rather than using SUCCEEDED, so another success code, such as S_FALSE,
      // writes no modifier.
      if (_material.GetParameterMADModifier1f(place.index, times.x, plus.x) == S_OK)
        object["MADCoefficients"] = ArrayOf(Float2{times.x, plus.x});
    } else if (_material.GetParameterMADModifier3f(place.index, times, plus) == S_OK) {
      // The three factors come first and the three summands after them; ReadValue takes the
      // summands from index 3.
      object["MADCoefficients"] = ArrayOf(Numbers{times.x, times.y, times.z, plus.x, plus.y, plus.z});
    }
  }

  // The transformation recorded here depends on the kind of material. A physical texture records
  // its own: that of the sampler unless it is the identity, else the "UvTransform" parameter. For
  // the others it is that of the mapping, combined with the one of the sampler if there is one, so
  // ReadTexture has to divide out the shared part again.
  QORStrovMappingRecord DescribeMapping(const MaterialKey& key, int index, const Sampler& sampler) const {
    const VisMaterialEnum::UVSlot slot = _application.GetParameterUVSlot(index);
    const VisMappingOperatorInfo& info = MappingOn(slot);
    QORStrovMappingRecord mapping;
    // The bound keeps an implicit mapping that the table does not cover from being used as an
    // index; it is then treated as no operator.
    mapping.m_HasOperator = info.m_ImplicitMOP != VisMaterialEnum::eMappingNone &&
                            info.m_ImplicitMOP < std::size(operatorsOfMappings);
    if (mapping.m_HasOperator)
      mapping.m_Operator = {operatorsOfMappings[info.m_ImplicitMOP], ToNumbers(info.m_Projection)};
    // Several implicit mappings may share one operator. If two are written as the same one and it
    // reads back as the first, the second fails this comparison and the loss is reported.
    if (mapping.m_HasOperator && mappingOperators[mapping.m_Operator.m_Type] != info.m_ImplicitMOP)
      _context.TellLoss("Normalized projections of textures come back as plain ones");
    // Without an operator the type names a coordinate set: the default set is the first, and any
    // other one is written as the second.
    if (!mapping.m_HasOperator)
      mapping.m_Operator.m_Type =
          info.m_TCName == QORVisTextureCoordinateSet::s_DefaultTCSet ? TexCoord0 : TexCoord1;
    // A physical entry has the transformation of the mapping in its "uv0Transform".
    if (_isPhysical)
      mapping.m_UVTransform =
          ToNumbers(sampler.GetTransformComponents() != Sampler::Identity
                        ? sampler.GetTransform()
                        : MatrixOf(Get(_material, key.parameter + std::string("UvTransform"))));
    else
      mapping.m_UVTransform = ToNumbers(
          sampler.HasTransform() ? vis::unit::ComputeUVTransform(_application, info, sampler.GetTransform())
                                 : PlacedOn(slot));
    return mapping;
  }

  // Returns the index of the texture in the document, or -1 when the parameter has no image or the
  // image could not be written.
  int WriteTexture(const MaterialKey& key, bool needsAlpha = false) {
    const int index = Place(_material, key.parameter).index;
    const IVisTexturePtr image = VisMaterialValues::GetDrawnTexture(_material, index);
    QORStrovTextureRecord texture;
    if (!image ||
        (texture.m_Image = _context.WriteTextureImage(image, _keepAlpha || needsAlpha, key.parameter)) < 0)
      return -1;
    Sampler sampler;
    _material.GetParameterSampler(index, sampler);
    texture.m_MinFilter = FilterOfSampler(sampler.minFilter, sampler.mipFilter);
    // Enlarging a picture uses no mipmaps, hence eNone.
    texture.m_MagFilter = FilterOfSampler(sampler.magFilter, Sampler::eNone);
    // The bound guards the table lookup; values beyond it repeat.
    texture.m_WrapS = sampler.wrapU < Sampler::NB_WRAPPING ? wrapsOfSamplers[sampler.wrapU] : Repeat;
    texture.m_WrapT = sampler.wrapV < Sampler::NB_WRAPPING ? wrapsOfSamplers[sampler.wrapV] : Repeat;
    if (sampler.wrapU == Sampler::eMirrorOnce || sampler.wrapV == Sampler::eMirrorOnce)
      _context.TellLoss("Textures that are mirrored once come back mirrored again and again");
    texture.m_HasBorderColor = true;
    std::copy_n(sampler.borderColor.RGBA(), 4, texture.m_BorderColor.begin());

    const QORStrovMappingRecord mapping = DescribeMapping(key, index, sampler);
    VisJSONValue& root = _context.m_RootJson;
    // Once the document lists material applications, the mapping goes into the shared list and the
    // last application refers to it; otherwise it is stored inside the texture. The application
    // therefore has to be appended before its material is written.
    if (const unsigned count = std::as_const(root)["materialApplications"].Size()) {
      VisJSONValue& pair = Append(root["materialApplications"][count - 1]["textureMappings"]);
      pair["parameter"] = key.GetKey();
      // The size is taken before the record is appended, so it is the index which that record will
      // get: with three descriptions present, the pair refers to 3.
      pair["mapping"] = root["mappingDescriptions"].Size();
      SerializerCtx::WriteMapping(mapping, Append(root["mappingDescriptions"]));
    } else {
      texture.m_HasMapping = true;
      texture.m_Mapping = mapping;
    }
    return _context.WriteTexture(texture);
  }

  const VisMaterial& _material;
  const VisMaterialApplication& _application;
  SerializerCtx& _context;
  // The order counts: the initialiser of _keepAlpha reads _isPhysical.
  const bool _isPhysical, _keepAlpha;
};

void SetDefaultMapping(const QORStrovMappingRecord& record, const QOR3x3Matrix& transform,
                       VisMaterialApplication& application) {
  // The operator flag has to be tested too, because 2 is TexCoord1 without an operator but Cubic
  // with one.
  const bool isSecond = !record.m_HasOperator && record.m_Operator.m_Type == TexCoord1;
  VisMappingOperatorInfo info(isSecond ? QORVisTextureCoordinateSet::s_ExternalTCSet0
                                       : QORVisTextureCoordinateSet::s_DefaultTCSet);
  if (record.m_HasOperator) {
    info.m_ImplicitMOP = mappingOperators[record.m_Operator.m_Type];
    info.m_Projection = ToMatrix(record.m_Operator.m_Transform);
  }
  info.m_UVTransform = transform;
  // A new mapping is added only if the slot's present one differs, so equal ones do not pile up.
  if (!(info == application.GetMapping(application.GetMappingOnUVSlot(DefaultSlot))))
    application.SetMappingOnUVSlot(DefaultSlot,
                                   application.AddMapping(info, VisMaterialMapping::InvalidMappingID));
}

// Specular-glossiness materials have a parameter for it, the others keep it in their sampler.
void SetTextureTransform(VisMaterial& material, const std::string& parameter, const QOR3x3Matrix& transform) {
  // For the parameter even the identity is written, so that it replaces an earlier value.
  if (Place(material, parameter + "UvTransform").info)
    return Set(material, parameter + "UvTransform", Sampler::GetComponents(transform));
  const int index = Place(material, parameter).index;
  Sampler sampler;
  if (ToNumbers(transform) == identity3 || FAILED(material.GetParameterSampler(index, sampler))) return;
  // Built from the present sampler, so the filters and wrappings set earlier stay as they are.
  VisMaterialTextureSamplerWithTransform transformed(sampler);
  transformed.SetTransform(transform);
  material.SetParameterSampler(index, transformed);
}

// Unit documents number filters and wrappings alike.
Sampler SamplerOf(const QORStrovTextureRecord& texture) {
  vis::unit::Texture record;
  record.uWrap = vis::unit::WrapMode{texture.m_WrapS};
  record.vWrap = vis::unit::WrapMode{texture.m_WrapT};
  record.minFilter = vis::unit::Filter{texture.m_MinFilter};
  record.magFilter = vis::unit::Filter{texture.m_MagFilter};
  // Without a border colour the border is opaque black.
  record.borderColor = texture.m_HasBorderColor ? texture.m_BorderColor : vis::unit::Float4{0, 0, 0, 1};
  return MakeTextureSampler(record);
}

// Creates a material, fills it and hands it over. Call one of the reading methods before Install.
// The entry is held by reference and has to outlive the reader.
class Reader {
 public:
  Reader(Json entry, const VisMaterialModel* model, QORStrovTemplate& document,
         VisMaterialApplication& application)
      : _entry(entry),
        _material(VisMaterialFactory().CreateMaterial(model)),
        _document(document),
        _application(application) {}

  void ReadKeys() {
    const bool isPhysical = KeysOf(*_material).data() == physicalKeys;
    if (isPhysical) {
      Set(*_material, "RepeatU", {1});
      Set(*_material, "RepeatV", {1});
      // The convention follows from the entry: 1 if it has a "heightMap", 0 if not.
      Set(*_material, "NormalMapConventionPositiveY", {_entry["heightMap"].IsNULL() ? 0.f : 1.f});
      ReadValue({"IsAlphaTestEnabled", nullptr, MaterialKey::Threshold}, _entry["alphaTest"]);
    }
    // Values and textures take two passes, because KeepsAlpha looks at flags and transparencies
    // that the first one sets. In a single pass, a texture read before its transparency could lose
    // its alpha.
    for (const MaterialKey& key : KeysOf(*_material)) ReadValue(key, _entry[key.GetKey()]);
    const bool keepAlpha = KeepsAlpha(*_material) || _entry["transparent"].AsBool();
    for (const MaterialKey& key : KeysOf(*_material)) {
      Json value = _entry[key.GetKey()];
      // The index of a texture stands either directly under its key or in the "texture" of an
      // object.
      ReadTexture(key.parameter,
                  key.form == MaterialKey::TextureIndex && !value.IsObject() ? value : value["texture"],
                  keepAlpha);
    }
  }

  void ReadPhongAsPBR(int function) {
    ReadValue(useGASColor, _entry[useGASColor.GetKey()]);
    Json color = _entry["color"];
    // Without a usable picture the colour itself becomes the albedo.
    if (!ReadTexture("albedo", _entry["diffuseMap"], false)) {
      if (!color.IsNULL()) Set(*_material, "albedo", NumbersOf(color));
    } else if (function == VisMaterialEnum::eTextureDecal || function == VisMaterialEnum::eTextureReplace) {
      // These two functions show the picture in place of the colour, so white leaves it untinted.
      Set(*_material, "albedo", {1, 1, 1});
    } else if (!color.IsNULL()) {
      // For other functions the colour multiplies the picture and nothing is added: 0.5 in the
      // picture and 0.8 in the colour give 0.4.
      _material->SetParameterMADModifier3f(Place(*_material, "albedo").index,
                                           QORMathVectorf(NumbersOf(color).data()), {0, 0, 0});
    }
    ReadValue({"specularTint"}, _entry["specular"]);
    // The shinier, the smoother: a shininess of 32 gives 1 - 32 / 128 = 0.75, and 128 gives 0.
    Set(*_material, "roughness",
        {!_entry["shininess"] ? 0.41406202f : 1 - _entry["shininess"].AsFloat() / MaxShininess});
    if (!_entry["opacity"].IsNULL()) Set(*_material, "transparency", {1 - _entry["opacity"].AsFloat()});
  }

  void ReadPhongAsBasic(int function) {
    ReadValue(useGASColor, _entry[useGASColor.GetKey()]);
    ReadValue({"AmbientColor"}, _entry["ambient"]);
    ReadValue({"DiffuseColor"}, _entry["color"]);
    ReadValue({"SpecularColor"}, _entry["specular"]);
    ReadValue({"ShininessCoeff"}, _entry["shininess"]);
    // An environment picture takes precedence: if there is one, the diffuse one is not read.
    const bool isEnvironment = !_entry["envMap"].IsNULL();
    // Parts show through the clear texels of decals.
    ReadTexture("Texture", _entry[isEnvironment ? "envMap" : "diffuseMap"],
                !isEnvironment && function == VisMaterialEnum::eTextureDecal);
    if (isEnvironment) Set(*_material, "TextureMapping", {EnvironmentMapping});
    if (!_entry["opacity"].IsNULL()) Set(*_material, "TransparencyCoeff", {1 - _entry["opacity"].AsFloat()});
    // An unknown word arrives as -1 and leaves the function that the model came with.
    if (function >= 0) Set(*_material, "TextureFunction", {static_cast<float>(function)});
  }

  void Install() {
    _application.SetGraphicMaterial(
        QORHolder<QORGraphicMaterial>(VisMaterialFactory().CreateGraphicMaterialWrapper(_material.get()))
            .get());
  }

 private:
  void ReadValue(const MaterialKey& key, Json given) {
    const Place place(*_material, key.parameter);
    // Keys that hold just a texture index have no value; ReadTexture handles them.
    if (!place.info || key.form == MaterialKey::TextureIndex) return;
    VisJSONValue preset;
    const bool isInfinite = key.form == MaterialKey::Distance && given.AsString() == "inf";
    // The preset is JSON text. It stands in for a missing value and for an infinite distance, and
    // is the starting point for words.
    if (key.preset && (!given || isInfinite || key.form == MaterialKey::Word))
      VisJSONReader::Parse(key.preset, preset);
    // A known word replaces the preset by its code, while an unknown one leaves the preset in
    // force.
    if (key.form == MaterialKey::Word)
      if (const int code = CodeOf(key.words, given.AsString(), -1); code >= 0) preset = code;
    // A word without code or preset gives null here, so its raw text does not end up as a number.
    Json value = !preset.IsNULL() || key.form == MaterialKey::Word ? preset
                 : given.IsObject()                                ? given["value"]
                                                                   : given;
    Numbers numbers = NumbersOf(value);
    if (key.form == MaterialKey::Threshold) numbers[0] = std::abs(numbers[0]) > 1e-5f;
    // Converting NaN or an oversized float to an integer is undefined, so NaN becomes 0 and the
    // rest is held within a billion either way, which fits into 32 bits.
    if (place.info->GetType() == Parameter::eInt)
      numbers[0] = std::isnan(numbers[0]) ? 0 : std::clamp(numbers[0], -1e9f, 1e9f);
    // A missing value leaves what the material already has, but its modifier is still read below.
    if (!value.IsNULL()) VisMaterialValues::Set(*_material, place.index, numbers);

    const Numbers modifier = NumbersOf(given["MADCoefficients"]);
    if (!given["MADCoefficients"].IsArray() || !place.info->IsMADSupported()) return;
    if (place.info->GetNumberOfElements() == 1)
      _material->SetParameterMADModifier1f(place.index, modifier[0], modifier[1]);
    else
      _material->SetParameterMADModifier3f(place.index, QORMathVectorf(&modifier[0]),
                                           QORMathVectorf(&modifier[3]));
  }

  // The first texture gives the application its mapping; the later ones keep what their transformations add.
  bool ReadTexture(const std::string& parameter, Json index, bool keepAlpha) {
    const Place place(*_material, parameter);
    const QORStrovTextureRecord* texture = index.IsInt() ? _document.TextureAt(index.AsInt()) : nullptr;
    // A false result tells the caller that no texture was set, upon which ReadPhongAsPBR uses the
    // plain colour.
    if (!texture || !place.info || !place.info->IsTexturable()) return false;
    const IVisTexturePtr image = _document.GetTexture(texture->m_Image, keepAlpha);
    if (!image) return false;
    _material->SetParameterTexture(place.index, image);
    // The sampler has to be set before SetTextureTransform runs, which reads it back and adds the
    // transformation to it.
    _material->SetParameterSampler(place.index, SamplerOf(*texture));

    const Matrix3& own = texture->m_Mapping.m_UVTransform;
    const bool isPhysical = KeysOf(*_material).data() == physicalKeys;
    // Runs for the first texture that can be loaded. A "uv0Transform" goes into the mapping but
    // not into _shared, because the transformations of physical textures do not include it.
    if (!_shared) {
      Matrix3 mapping = isPhysical ? identity3 : own;
      if (Json given = _entry["uv0Transform"]; given.IsArray())
        for (unsigned i = 0; i < mapping.size(); ++i) mapping[i] = given[i].AsFloat();
      SetDefaultMapping(texture->m_Mapping, ToMatrix(mapping), _application);
      _shared = isPhysical ? identity3 : own;
    }
    // The inverse of the shared part leaves what this texture adds: if the mapping scales by 2 and
    // the texture by 6, its sampler gets 3. The first texture of a material that is not physical
    // equals the shared part and adds nothing.
    if (own != *_shared)
      SetTextureTransform(*_material, parameter, ToMatrix(*_shared).GetInvertedMatrix() * ToMatrix(own));
    return true;
  }

  Json _entry;
  const QORHolder<VisMaterial> _material;
  QORStrovTemplate& _document;
  VisMaterialApplication& _application;
  std::optional<Matrix3> _shared;  // the part of the textures' transformations that is in the mapping
};

}  // namespace

// Returns a null value if there is no performance material, if it has no model, or if its type is
// none of those handled here.
VisJSONValue VisMaterialStrovSerializer::Write(const VisMaterialApplication& application,
                                               SerializerCtx& context) {
  const VisMaterial* material = application.GetPerformanceMaterial();
  if (!material || !material->GetMaterialModel()) return {};
  Writer writer(*material, application, context);
  const Version::TypeDesc& model = material->GetMaterialModel()->GetTypeDesc();
  // Tested before the type, so that an effect is written as a shader whatever type its model
  // reports.
  if (const QORIShader* shader = material->GetMaterialModel()->GetCustomShader())
    return writer.WriteShader(*shader);
  if (model.GetType() == Version::eBasic)
    return context.GetVersion() < 3.95 ? writer.WritePhong() : writer.WriteKeys(VisuBasic);
  if (model.GetType() == Version::eSpecularGlossiness) return writer.WriteKeys(Physical);
  if (model.GetType() != Version::eKVPBR) return {};
  // The version 3.1f is about 3.0999999 as a double and so not above 3.1: a 3.1 document gets the
  // extension for 2019 materials, and only later ones get the plain type.
  if (model.GetRelease() != Version::e19x || context.GetVersion() > 3.1)
    return writer.WriteKeys(TypeOfPBR(model.GetRelease()));

  constexpr char extension[] = "EXT_Material_PBR";
  VisJSONValue entry;
  // The entry has no type of its own; everything lies inside the extension.
  entry["extensions"][extension] = writer.WriteKeys(Physical);
  context.DeclareExtension(extension, false);
  return entry;
}

void VisMaterialStrovSerializer::UnStreamApplication(Json entry, int type, QORStrovTemplate& document,
                                                     VisMaterialApplication& application) {
  const VisMaterialFactory factory;
  Json blend = entry["diffuseMapBlendFunc"];
  // A missing function means replacing, and an unknown word gives -1.
  const int function =
      !blend ? VisMaterialEnum::eTextureReplace : CodeOf(functionWords, blend.AsString(), -1);
  // Physically based materials mix a picture with the colour of its part, whatever its function.
  const bool isOnPart = entry[useGASColor.GetKey()].AsBool() && !entry["diffuseMap"].IsNULL();
  // A Phong entry becomes a basic material for an environment picture, a picture over the colour
  // of its part, or blending. Otherwise it is read as a physically based one.
  const bool isBasic = type == VisuBasic || (type == Phong && (!entry["envMap"].IsNULL() || isOnPart ||
                                                               function == VisMaterialEnum::eTextureBlend));
  // Phong entries and other types without a release of their own get the 2019 model.
  const Version::Release release = type == KVPBR2022   ? Version::e22x
                                   : type == KVPBR2021 ? Version::e21x
                                                       : Version::e19x;
  Reader reader(entry,
                isBasic            ? factory.GetBasicMaterialModel()
                : type == Physical ? factory.GetSpecularGlossinessModel_Versioned(Version::e21x)
                                   : factory.GetKVPBRModel_Versioned(release),
                document, application);
  if (type != Phong)
    reader.ReadKeys();
  else if (isBasic)
    reader.ReadPhongAsBasic(function);
  else
    reader.ReadPhongAsPBR(function);
  reader.Install();
}

// Changes the textures whose key has the given name, in a material that is already installed.
// Without a non-performance material it does nothing.
void VisMaterialStrovSerializer::ApplyMapping(VisMaterialApplication& application, std::string_view name,
                                              const QORStrovMappingRecord& mapping) {
  VisMaterial* material =
      application.GetNonPerformanceMaterial()
          ? static_cast<VisMaterialHolder*>(application.GetGraphicMaterial())->GetVisMaterial()
          : nullptr;
  if (!material) return;
  for (const MaterialKey& key : KeysOf(*material)) {
    const Place place(*material, key.parameter);
    if (name != key.GetKey() || !place.info || !place.info->IsTexturable()) continue;
    // Takes only the operator or coordinate set from the record and keeps the transformation that
    // the application's mapping has. The record's transformation goes to the texture below, so it
    // is not applied twice.
    SetDefaultMapping(
        mapping,
        QOR3x3Matrix(application.GetMapping(application.GetMappingOnUVSlot(DefaultSlot)).m_UVTransform),
        application);
    SetTextureTransform(*material, key.parameter, ToMatrix(mapping.m_UVTransform));
  }
}

std::string GetFileNameFromPath(std::string_view path) {
  // Without a separator find_last_of gives npos, and adding 1 wraps it to 0, so nothing is
  // removed.
  path.remove_prefix(path.find_last_of("/\\") + 1);
  // Only the last extension goes: "fx/a.b.cgfx" gives "a.b". A name without a dot stays whole, and
  // a path that ends in a separator gives an empty string, which WriteShader checks for.
  return std::string(path.substr(0, path.rfind('.')));
}
