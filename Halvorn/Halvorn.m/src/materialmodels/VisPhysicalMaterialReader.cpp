/*
 * Fills a VisMaterial from a physical material, either from its configuration document or from the
 * live object. Both ways go channel by channel and end in Target, which looks a parameter up by
 * the channel's name and drops what the model can't take. The document way collects mapping and
 * texture flags for the caller, sets no textures, and joins the success of all members into one
 * result. The object way also creates the textures. Neither way sets a value for roughness. The
 * two converters at the end turn mapping operators and samplers into the material's own types.
 */
#include "materialmodels/VisPhysicalMaterialReader.h"

#include "Engine/VKLKernel.h"
#include "System/QORCheck.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/QORPhysicalConfiguration.h"
#include "materials/QORShaderAbstractionManager.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialMapping.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

using namespace KLT;
using Configuration = QORPhysicalConfiguration;
using Reader = VisPhysicalMaterialReader;

namespace {

// The parameter that has the name of a channel. It takes what it can, and nothing when the model lacks it.
class Target {
 public:
  // The index is looked up once and is negative when the model lacks the parameter; the setters
  // test for that. The name isn't copied, so it must outlive this object.
  Target(VisMaterial& material, const char* name)
      : _material(material), _name(name), _index(material.GetParameterIndex(name)) {}

  int GetIndex() const { return _index; }

  void SetSwitch(bool on) const {
    if (_index >= 0) _material.SetParameterValue1i(_index, on);
  }
  void SetValue(float value) const {
    if (_index >= 0) _material.SetParameterValue1f(_index, value);
  }
  void SetValue(const Float3& value) const {
    if (_index >= 0) _material.SetParameterValue3f(_index, value.x, value.y, value.z);
  }
  void SetModifier(const Modifier<ParameterFloat::Type>& modifier) const {
    // A parameter without multiply-add support keeps its plain value, and the modifier is dropped.
    if (Can(&VisMaterial::IsMADSupported))
      _material.SetParameterMADModifier1f(_index, modifier.multiplier, modifier.addend);
  }
  void SetModifier(const Modifier<ParameterFloat3::Type>& modifier) const {
    // Six numbers in a row: the three multipliers come first, the three addends start at index 3.
    const std::array list = modifier.ToList();
    if (Can(&VisMaterial::IsMADSupported))
      _material.SetParameterMADModifier3f(_index, QORMathVectorf(&list[0]), QORMathVectorf(&list[3]));
  }
  bool IsTexturable() const { return Can(&VisMaterial::IsParameterTexturable); }
  // The one setter without a test of its own: ask IsTexturable first, as TakeTexture does.
  void SetTexture(const IVisTexturePtr& texture) const { _material.SetParameterTexture(_index, texture); }
  void SetSampler(const TextureSampler& sampler) const {
    if (IsTexturable()) _material.SetParameterSampler(_index, Reader::Convert(sampler));
  }
  // After the sampler, which keeps it.
  void SetTransformation(const QOR3x3Matrix& matrix) const {
    const std::array components = VisMaterialTextureSampler::GetComponents(matrix);
    // The matrix belongs to a separate parameter, named like the channel with "UvTransform" added.
    // A model can have the channel without it, and then the matrix is dropped.
    const int index = _material.GetParameterIndex(QORUnicodeString(_name) + "UvTransform");
    if (index >= 0) _material.SetParameterValuesf(index, components.data(), components.size());
  }

 private:
  bool Can(HRESULT (VisMaterial::*ask)(int, bool&) const) const {
    bool answer = false;
    // A negative index stops before the material is asked, and a failed question counts as a no.
    return _index >= 0 && SUCCEEDED((_material.*ask)(_index, answer)) && answer;
  }

  VisMaterial& _material;
  const char* const _name;
  const int _index;
};

// Models have another meaning for it, or none.
template <class Channel>
bool IsRoughness(Channel channel) {
  // The comparison is compiled just for the float channels; for the other channel types the answer
  // is a constant no.
  if constexpr (std::is_same_v<Channel, ParameterFloat::Type>) return channel == ParameterFloat::eRoughness;
  return false;
}

// From a document.

template <class Channel>
bool TakeEntry(const Configuration::Entry<Channel>& entry, VisMaterial& material,
               Reader::TextureFlags& textured) {
  // An unknown channel makes the document incomplete, but the caller goes on with the next entry.
  if (!IsValid(entry.channel)) return false;
  const Target target(material, GetName(entry.channel));
  if constexpr (HasValue<Channel>) {
    // Only channels that hold a value can choose between value and texture, so only they get a
    // flag. Maps leave none.
    textured[target.GetIndex()] = entry.isTextured;
    // Roughness loses just its value here; its flag, modifier, sampler and transformation are
    // still handled.
    if (!IsRoughness(entry.channel)) target.SetValue(entry.value);
    if (entry.modifier) target.SetModifier(*entry.modifier);
  }
  if (entry.sampler) target.SetSampler(*entry.sampler);
  if (entry.transformation) target.SetTransformation(*entry.transformation);
  return entry.isComplete;
}

template <class Channel>
bool ReadChannels(const Configuration& document, uint32_t group, VisMaterial& material,
                  Reader::TextureFlags& textured) {
  bool isComplete = true;
  // `&=` doesn't short-circuit, so with a fault in the second of three entries the third is still
  // applied, and the result is false.
  for (const uint32_t entry : document.GetEntries<Channel>(group))
    isComplete &= TakeEntry(document.ReadEntry<Channel>(entry, Filtering::eNone), material, textured);
  return isComplete;
}

void ReadBooleanParameter(const Configuration& document, uint32_t token, VisMaterial& material,
                          const char* name) {
  const QORJSONTokenType type = document.GetTokenType(token);
  // Anything but a literal true or false, a missing member included, leaves the switch as it was
  // and isn't counted as a fault.
  if (type == QORJSONTrue || type == QORJSONFalse) Target(material, name).SetSwitch(type == QORJSONTrue);
}

bool ReadMapping(const Configuration& document, uint32_t token, VisMaterial& material,
                 VisMappingOperatorInfo& info) {
  const Configuration::Mapping mapping = document.ReadMapping(token);
  // The set name is always written, while type, projection and transformation replace the caller's
  // values only where the document has them.
  info.m_TCName = "DEFAULT_TC_SET";
  if (mapping.type) info.m_ImplicitMOP = Reader::Convert(*mapping.type);
  if (mapping.object) info.m_Projection = *mapping.object;
  if (mapping.uv) info.m_UVTransform = *mapping.uv;
  // The repeat switches stand inside the mapping in the document but are parameters of the
  // material.
  for (const char* const name : {"RepeatU", "RepeatV"})
    ReadBooleanParameter(document, document.FindMember(token, name), material, name);
  return mapping.IsComplete();
}

bool IsOldMapComplete(const Configuration& document, uint32_t token, ParameterMap::Type map) {
  bool isUsed;
  std::string path;
  // The flag and the path are read only to learn whether the member is well formed. Neither
  // reaches the material, as documents are read without their textures.
  return document.ReadOldMap(token, map, isUsed, path);
}

bool ReadMember(const Configuration& document, uint32_t member, VisMaterial& material,
                VisMappingOperatorInfo& mapping, Reader::TextureFlags& textured) {
  const char* const word = document.GetTokenString(member);
  // Only channels, old maps and the mapping can report a fault. The other cases end in the `return
  // true` below, even when their value is unusable.
  switch (document.GetKey(member)) {
    case Configuration::eFloatParameter:
      return ReadChannels<ParameterFloat::Type>(document, member, material, textured);
    case Configuration::eFloat3Parameter:
      return ReadChannels<ParameterFloat3::Type>(document, member, material, textured);
    case Configuration::eMapParameter:
      return ReadChannels<ParameterMap::Type>(document, member, material, textured);
    case Configuration::eNormalMap:
      return IsOldMapComplete(document, member, ParameterMap::eNormalMap);
    case Configuration::eHeightMap:
      return IsOldMapComplete(document, member, ParameterMap::eHeightMap);
    case Configuration::eMappingOperator:
      return ReadMapping(document, member, material, mapping);
    case Configuration::eAlphaMode:
      // A missing or unknown word leaves the switch alone.
      if (const auto mode = FromName<AlphaMode::Type>(word ? word : ""); IsValid(mode))
        Target(material, "UseAlphaDiffuseChannel").SetSwitch(mode == AlphaMode::eDiffuseChannel);
      break;
    case Configuration::eNormalMapConvention:
      // Stricter than the alpha mode: any word that isn't read as ePositiveY turns the switch off.
      // Only a missing word leaves it.
      if (word)
        Target(material, "NormalMapConventionPositiveY")
            .SetSwitch(FromName<ParameterMap::Convention>(word) == ParameterMap::ePositiveY);
      break;
    // These members are called like the parameters they switch, so the name is taken from the
    // document.
    case Configuration::eCoating:
    case Configuration::eProceduralCoating:
    case Configuration::eFlakes:
    case Configuration::eFabrics:
      ReadBooleanParameter(document, member, material, document.GetName(member));
      break;
    case Configuration::eAlphaTest:
      ReadBooleanParameter(document, member, material, "IsAlphaTestEnabled");
      break;
    case Configuration::eDiffuseAlphaMultiplier:
      if (const auto multiplier = document.ReadDiffuseAlphaMultiplier())
        Target(material, "DiffuseAlphaMultiplier").SetValue(*multiplier);
      break;
    // Known, but with nothing to set here. They have their own cases so that they aren't logged as
    // unknown.
    case Configuration::eMapsSampling:
    case Configuration::eFabricsMode:
      break;
    // An unknown member is logged and passed over without failing the document.
    case Configuration::eUnknown:
      VKL::LogKvfx(VKL::vLogLevel_Information,
                   "Warning: unknown parameter in physical material: %s. This parameter will be ignored.",
                   document.GetName(member) ? document.GetName(member) : "");
  }
  return true;
}

// From a material.

template <class Channel>
void TakeTexture(const QORIPhysicalMaterial& source, Channel channel, const Target& target) {
  if (!target.IsTexturable()) return;
  IVisTexturePtr texture;
  // Pixels in memory go before a path. When there is neither, the parameter keeps what it has.
  if (const QORPixelImage* const image = source.GetPixelImage(channel))
    texture = VisTextureFactory::CreateTexture(image, true, true);
  else if (QORString path; SUCCEEDED(source.GetParameter(channel, path)) && !path.IsEmpty())
    texture = QORShaderAbstractionManager::CreateTexture(path);
  if (!texture) return;
  TextureSampler sampler;
  // Asked before anything is set, so that a texture never arrives without its sampler.
  if (FAILED(source.GetParameterSampling(channel, sampler))) {
    Check_TRUE_Failed__("This QORIPhysicalMaterial parameter is of type Texture, but sample can't be found",
                        __FILE__, __LINE__);
    return;
  }
  target.SetTexture(texture);
  target.SetSampler(sampler);
}

template <class Channel>
void TakeChannel(const QORIPhysicalMaterial& source, Channel channel, VisMaterial& material) {
  // Unlike in a document, roughness is skipped as a whole, with its modifier and transformation.
  if (IsRoughness(channel)) return;
  const Target target(material, GetName(channel));
  if constexpr (HasValue<Channel>) {
    // A channel in texture mode passes its texture and not its value, even if no texture can be
    // made.
    if (source.GetParameterMode(channel) == ParameterMode::eTexture)
      TakeTexture(source, channel, target);
    else if (Value<Channel> value = {};
             SUCCEEDED(source.GetParameter(channel, value)) || Check_TRUE_Failed__(":-(", __FILE__, __LINE__))
      target.SetValue(value);
    // A modifier equal to the default one isn't written.
    if (const Modifier modifier = GetModifier(source, channel); modifier != Modifier<Channel>())
      target.SetModifier(modifier);
  } else if (source.IsEnabled(channel)) {
    // Maps have no value to fall back on, so they count only when enabled.
    TakeTexture(source, channel, target);
  }
  QOR3x3Matrix matrix;
  source.GetParameterUvTransformation(channel, matrix);
  target.SetTransformation(matrix);
}

}  // namespace

HRESULT VisPhysicalMaterialReader::ReadBuffer(const char* text, float& version, VisMaterial& material,
                                              VisMappingOperatorInfo& mapping, TextureFlags& textured) {
  Configuration document;
  const Configuration::Status status = document.Open(text, version);
  if (status == Configuration::WrongVersion) {
    // A float beyond the range of int has no defined conversion, so 1e20 is cut to 1e9 first.
    // Negative versions and NaN fail the comparison and are logged as 0.
    const int asked = version > 0 ? static_cast<int>(std::min(version, 1e9f)) : 0;
    VKL::LogKvfx(VKL::vLogLevel_Information, "Uncompatible version : asked %d, current %d", asked,
                 static_cast<int>(Configuration::CurrentVersion));
  }
  // Up to here the material is untouched. After it, E_FAIL can also mean that it was filled in
  // part.
  if (status != Configuration::Readable) return E_FAIL;
  bool isComplete = true;
  for (const uint32_t member : document.GetMembers())
    isComplete &= ReadMember(document, member, material, mapping, textured);
  return isComplete ? S_OK : E_FAIL;
}

void VisPhysicalMaterialReader::ReadMaterial(const QORIPhysicalMaterial& source, VisMaterial& material) {
  // Generic, because the three channel types are separate enums and each needs its own instance of
  // TakeChannel.
  const auto take = [&](auto channel) { TakeChannel(source, channel, material); };
  ForEach<ParameterFloat::Type>(take);
  ForEach<ParameterFloat3::Type>(take);
  ForEach<ParameterMap::Type>(take);
  // All are written, the false ones too, so a switch that was on before is turned off. Switches
  // that the model lacks are dropped by Target.
  const std::pair<const char*, bool> switches[] = {
      {"RepeatU", source.GetRepeatU()},
      {"RepeatV", source.GetRepeatV()},
      {"Flakes", source.GetFlakes()},
      {"Coating", source.GetCoating()},
      {"ProceduralCoating", source.GetProceduralCoating()},
      {"UseAlphaDiffuseChannel", source.GetAlphaMode() == AlphaMode::eDiffuseChannel},
      {"NormalMapConventionPositiveY", source.GetNormalMapConvention() == ParameterMap::ePositiveY},
      {"IsAlphaTestEnabled", source.IsAlphaTestEnabled()}};
  for (const auto& [name, on] : switches) Target(material, name).SetSwitch(on);
  Target(material, "DiffuseAlphaMultiplier").SetValue(source.GetDiffuseAlphaMultiplier());
}

VisMaterialEnum::MappingOperator VisPhysicalMaterialReader::Convert(MappingOperator::Type type) {
  using enum VisMaterialEnum::MappingOperator;
  // Indexed by the source enum, so the order must follow it. A new operator there without an entry
  // here would silently give the enum's zero value.
  constexpr VisMaterialEnum::MappingOperator Operators[Count<MappingOperator::Type>] = {
      eMappingNone,  eMappingPlanar,      eMappingSpherical,
      eMappingCubic, eMappingCylindrical, eMappingInfiniteCylindrical};
  return IsValid(type) ? Operators[type] : eMappingNone;
}

VisMaterialTextureSampler VisPhysicalMaterialReader::Convert(const TextureSampler& sampler) {
  using Sampler = VisMaterialTextureSampler;
  Sampler converted;
  // Plain casts: they hold only while both sides number their filters and wrappings alike. A
  // changed order in either enum would compile and pick the wrong mode.
  converted.minFilter = static_cast<Sampler::Filtering>(sampler.minFilter);
  converted.magFilter = static_cast<Sampler::Filtering>(sampler.magFilter);
  converted.mipFilter = static_cast<Sampler::Filtering>(sampler.mipFilter);
  converted.wrapU = static_cast<Sampler::Wrapping>(sampler.texCoordUWrap);
  converted.wrapV = static_cast<Sampler::Wrapping>(sampler.texCoordVWrap);
  converted.borderColor = sampler.borderColor;
  return converted;
}
