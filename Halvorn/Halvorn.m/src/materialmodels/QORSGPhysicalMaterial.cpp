/*
 * Stores and hands out the channels of a physical material, and turns the material into a JSON
 * document and back. Serialize writes what the getters give; LoadConfigurationFromBuffer lets
 * QORPhysicalConfiguration open the text and passes each member to ReadMember, which sets what it
 * finds. Loading works in place: what the document lacks mostly keeps its value, and an incomplete
 * part makes the answer E_FAIL without undoing the rest. The names written here have to match
 * those the reading half looks for.
 */
#include "materialmodels/QORSGPhysicalMaterial.h"

#include "System/QORFiles.h"
#include "json/QORJSONObject.h"
#include "materialmodels/QORPhysicalConfiguration.h"

using namespace KLT;
using Configuration = QORPhysicalConfiguration;

namespace {

// Ties a JSON name to a getter and a setter, so that one table serves both writing and reading.
// Calls through these pointers are still virtual.
struct Switch {
  const char* name;
  bool (QORIPhysicalMaterial::*get)() const;
  void (QORIPhysicalMaterial::*set)(bool);
};
using Material = QORIPhysicalMaterial;
// Serialize writes a row added here without further work. ReadMember finds it by name, provided
// GetKey doesn't send it to another case.
constexpr Switch Layers[] = {
    {"Coating", &Material::GetCoating, &Material::SetCoating},
    {"ProceduralCoating", &Material::GetProceduralCoating, &Material::SetProceduralCoating},
    {"Flakes", &Material::GetFlakes, &Material::SetFlakes},
    {"Fabrics", &Material::GetFabrics, &Material::SetFabrics}};
constexpr Switch Repeats[] = {{"RepeatU", &Material::GetRepeatU, &Material::SetRepeatU},
                              {"RepeatV", &Material::GetRepeatV, &Material::SetRepeatV}};

// Writing.

void WriteSampler(QORJSONObject& object, const TextureSampler& sampler) {
  object.AddString("MinFilter", GetName(sampler.minFilter))
      .AddString("MagFilter", GetName(sampler.magFilter))
      .AddString("MipFilter", GetName(sampler.mipFilter))
      .AddString("TexCoordUWrap", GetName(sampler.texCoordUWrap))
      .AddString("TexCoordVWrap", GetName(sampler.texCoordVWrap))
      .AddFloats("BorderColor", {sampler.borderColor.RGBA(), 4});
}

void WriteValue(QORJSONObject& entry, float value) {
  entry.AddFloat("Value", value);
}

void WriteValue(QORJSONObject& entry, const Float3& value) {
  entry.AddFloats("Value", ToNumbers(value));
}

template <class Channel>
void WriteChannel(QORJSONObject& entry, const Material& material, Channel channel) {
  // Scalar and colour channels have a value and a mode, maps just a switch. TakeChannel makes the
  // same distinction when reading.
  if constexpr (HasValue<Channel>) {
    Value<Channel> value = {};
    material.GetParameter(channel, value);
    // The value is written for a textured channel too, so it is still there if the channel later
    // goes back to it.
    WriteValue(entry.AddBool("AsTexture", material.GetParameterMode(channel) == ParameterMode::eTexture),
               value);
  } else {
    entry.AddBool("Enabled", material.IsEnabled(channel));
  }
  QORString path;
  TextureSampler sampler;
  QOR3x3Matrix transformation;
  material.GetParameter(channel, path);
  material.GetParameterSampling(channel, sampler);
  material.GetParameterUvTransformation(channel, transformation);
  // AddString gives back the entry itself, so "Sampling" becomes a child of the entry, next to
  // "Texture".
  WriteSampler(entry.AddString("Texture", path.CastToCharPtr()).AddNewChild("Sampling"), sampler);
  if constexpr (HasValue<Channel>)
    entry.AddFloats("MADCoefficients", GetModifier(material, channel).ToList());
  if (HasUvTransform(channel)) entry.AddMatrix("UvTransform", transformation);
}

template <class Channel>
void WriteChannels(QORJSONObject& group, const Material& material, Channel first) {
  ForEach<Channel>([&](Channel channel) {
    // Channels with a lower enum value than first are left out of the document.
    if (channel >= first) WriteChannel(group.AddNewChild(GetName(channel)), material, channel);
  });
}

void WriteMapping(QORJSONObject& entry, const Material& material) {
  QOR4x4Matrix object;
  QOR3x3Matrix uv;
  float numbers[16];
  material.GetObjectTransformation(object);
  material.GetUvTransformation(uv);
  object.GetMatrixInFloat(numbers);
  entry.AddFloats("ObjectTransformation", numbers)
      .AddMatrix("UvTransformation", uv)
      .AddString("Type", GetName(material.GetMappingOperator()));
  // The repeats belong inside the mapping entry, because ReadMapping looks for them there.
  for (const Switch& repeat : Repeats) entry.AddBool(repeat.name, (material.*repeat.get)());
}

// Reading. Each part answers whether it was complete.

template <class Channel>
bool TakeChannel(Material& material, Configuration::Entry<Channel> entry) {
  const Channel named = entry.channel;
  // An unknown name changes nothing but makes the document incomplete. An entry with a known name
  // is applied below even if it is incomplete itself.
  if (!IsValid(named)) return false;
  // Old documents have a roughness, which is drawn as the opposite of a glossiness.
  if constexpr (std::is_same_v<Channel, ParameterFloat::Type>) {
    if (named == ParameterFloat::eRoughness) {
      const Modifier<Channel> own = entry.modifier.value_or(Modifier<Channel>());
      // With m and a as the document's own modifier, m * (1 - x) + a is the same as -m * x + (a +
      // m). For m = 0.5 and a = 0.2 the new pair is -0.5 and 0.7, and a roughness of 0.4 gives 0.5
      // both ways: 0.5 * 0.6 + 0.2 and -0.2 + 0.7. The value itself is stored as 0.4; the modifier
      // alone turns it round.
      entry.modifier.emplace(std::array{-own.multiplier, own.addend + own.multiplier});
      entry.channel = ParameterFloat::eGlossiness;
    }
  }
  if constexpr (HasValue<Channel>) {
    material.SetParameterMode(entry.channel,
                              entry.isTextured ? ParameterMode::eTexture : ParameterMode::eScalar);
    material.SetParameter(entry.channel, entry.value);
    // Without a modifier in the document the channel keeps the one it had, and the same goes for
    // the sampler below.
    if (entry.modifier)
      material.SetMadModifier(entry.channel, entry.modifier->multiplier, entry.modifier->addend);
  } else {
    // A map has no mode to fall back on, so being textured means being switched on.
    material.SetParameterEnabled(entry.channel, entry.isTextured);
  }
  // Set even when empty. In this material it also drops an image set earlier, which would
  // otherwise outrank the loaded path.
  material.SetParameter(entry.channel, entry.path.c_str());
  if (entry.sampler) material.SetParameterSampling(entry.channel, *entry.sampler);
  if (entry.knowsTransformation)
    material.SetParameterUvTransformation(named, entry.transformation.value_or(QOR3x3Matrix()));
  return entry.isComplete;
}

template <class Channel>
bool ReadChannels(Material& material, const Configuration& document, uint32_t group) {
  bool isComplete = true;
  // The &= evaluates its right side each time, so an incomplete entry doesn't keep the later ones
  // from being read, as && would.
  for (const uint32_t entry : document.GetEntries<Channel>(group))
    isComplete &= TakeChannel(material, document.ReadEntry<Channel>(entry, Filtering::eLinear));
  return isComplete;
}

bool ReadOldMap(Material& material, const Configuration& document, uint32_t entry, ParameterMap::Type map) {
  bool isUsed;
  std::string path;
  const bool isComplete = document.ReadOldMap(entry, map, isUsed, path);
  material.SetParameterEnabled(map, isUsed);
  material.SetParameter(map, path.c_str());
  return isComplete;
}

bool ReadMapping(Material& material, const Configuration& document, uint32_t entry) {
  const Configuration::Mapping mapping = document.ReadMapping(entry);
  // The three parts are independent: one that is missing leaves the material's present setting and
  // makes the answer false.
  if (mapping.type) material.SetMappingOperator(*mapping.type);
  if (mapping.object) material.SetObjectTransformation(*mapping.object);
  if (mapping.uv) material.SetUvTransformation(*mapping.uv);
  // The repeats are optional. A missing one changes nothing and doesn't count against IsComplete.
  for (const Switch& repeat : Repeats)
    if (bool on; SUCCEEDED(document.GetBool(entry, repeat.name, on))) (material.*repeat.set)(on);
  return mapping.IsComplete();
}

bool ReadMember(Material& material, const Configuration& document, uint32_t member) {
  const char* const word = document.GetTokenString(member);
  // Just the literal true switches something on; false, a number or a string switches it off.
  const bool isTrue = document.GetTokenType(member) == QORJSONTrue;
  switch (document.GetKey(member)) {
    case Configuration::eFloatParameter:
      return ReadChannels<ParameterFloat::Type>(material, document, member);
    case Configuration::eFloat3Parameter:
      return ReadChannels<ParameterFloat3::Type>(material, document, member);
    case Configuration::eMapParameter:
      return ReadChannels<ParameterMap::Type>(material, document, member);
    case Configuration::eNormalMap:
      return ReadOldMap(material, document, member, ParameterMap::eNormalMap);
    case Configuration::eHeightMap:
      return ReadOldMap(material, document, member, ParameterMap::eHeightMap);
    case Configuration::eMappingOperator:
      return ReadMapping(material, document, member);
    case Configuration::eMapsSampling:
      material.SetMapsSampling(document.ReadSampler(member, Filtering::eLinear));
      break;
    case Configuration::eAlphaMode:
      // Without a string the mode stays as it is; the two modes below are handled alike.
      if (word) material.SetAlphaMode(FromName(word, AlphaMode::ePhysicalMaterial));
      break;
    case Configuration::eFabricsMode:
      if (word) material.SetFabricsMode(FromName(word, FabricsMode::eVelvet));
      break;
    case Configuration::eNormalMapConvention:
      if (word) material.SetNormalMapConvention(FromName<ParameterMap::Convention>(word));
      break;
    case Configuration::eAlphaTest:
      material.SetAlphaTest(isTrue);
      break;
    case Configuration::eDiffuseAlphaMultiplier:
      // The document looks the number up itself, without the member's token. If it finds none, 1
      // is set, not the 0 a new material starts with.
      material.SetDiffuseAlphaMultiplier(document.ReadDiffuseAlphaMultiplier().value_or(1));
      break;
    default:
      // The layers have keys but no cases, so they arrive here together with unknown members. An
      // unknown one matches no row and still answers true, so an extra member doesn't make a load
      // fail.
      for (const Switch& layer : Layers)
        if (document.HasName(member, layer.name)) (material.*layer.set)(isTrue);
  }
  return true;
}

}  // namespace

// The channels.

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::SetParameter(Channel channel, const char* path) {
  // The image has to go, or GetPathUnlessImage would go on hiding the new path. Whoever wants both
  // sets the path first and the image second, since the image overload leaves the path alone.
  if (KLT::IsValid(channel)) _images[channel] = nullptr;
  return Base::Store(_paths, channel, QORString(path));
}

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::GetParameter(Channel channel, QORString& path) const {
  return Base::Load(_paths, channel, path);
}

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::SetParameter(Channel channel, QORPixelImage* image) {
  // Null is refused and the present image stays. To take an image away, set a path, which may be
  // empty.
  return image ? Base::Store(_images, channel, image) : E_FAIL;
}

template <class Channel, class Base>
QORPixelImage* QORSGPhysicalTextures<Channel, Base>::GetPixelImage(Channel channel) const {
  // Null stands for a channel without an image as well as for an invalid one.
  return KLT::IsValid(channel) ? _images[channel].Get() : nullptr;
}

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::RefreshPixelImage(Channel) {
  // Images come from the caller and none is made from a path, so there is nothing to renew,
  // whatever the channel.
  return S_OK;
}

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::SetParameterSampling(Channel channel,
                                                                   const KLT::TextureSampler& sampler) {
  return Base::Store(_samplers, channel, sampler);
}

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::GetParameterSampling(Channel channel,
                                                                   KLT::TextureSampler& sampler) const {
  return Base::Load(_samplers, channel, sampler);
}

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::SetParameterUvTransformation(Channel channel,
                                                                           const QOR3x3Matrix& matrix) {
  return Base::Store(_transformations, channel, matrix);
}

template <class Channel, class Base>
HRESULT QORSGPhysicalTextures<Channel, Base>::GetParameterUvTransformation(Channel channel,
                                                                           QOR3x3Matrix& matrix) const {
  return Base::Load(_transformations, channel, matrix);
}

template <class Channel, class Below>
HRESULT QORSGPhysicalValues<Channel, Below>::SetParameter(Channel channel, const Own& value) {
  return Base::Store(_values, channel, value);
}

template <class Channel, class Below>
HRESULT QORSGPhysicalValues<Channel, Below>::GetParameter(Channel channel, Own& value) const {
  return Base::Load(_values, channel, value);
}

template <class Channel, class Below>
HRESULT QORSGPhysicalValues<Channel, Below>::SetParameterMode(Channel channel,
                                                              KLT::ParameterMode::Type mode) {
  return Base::Store(_modes, channel, mode);
}

template <class Channel, class Below>
KLT::ParameterMode::Type QORSGPhysicalValues<Channel, Below>::GetParameterMode(Channel channel) const {
  // There is no HRESULT to carry a failure here, so an invalid channel answers -1.
  return KLT::IsValid(channel) ? _modes[channel] : KLT::ParameterMode::Type{-1};
}

template <class Channel, class Below>
HRESULT QORSGPhysicalValues<Channel, Below>::SetMadModifier(Channel channel, const Own& multiplier,
                                                            const Own& addend) {
  // Checked before either number is written: the modifier changes as a pair or not at all.
  if (!KLT::IsValid(channel)) return E_FAIL;
  _modifiers[channel].multiplier = multiplier, _modifiers[channel].addend = addend;
  return S_OK;
}

template <class Channel, class Below>
HRESULT QORSGPhysicalValues<Channel, Below>::GetMadModifier(Channel channel, Own& multiplier,
                                                            Own& addend) const {
  // On failure the caller's two variables keep what they had.
  if (!KLT::IsValid(channel)) return E_FAIL;
  multiplier = _modifiers[channel].multiplier, addend = _modifiers[channel].addend;
  return S_OK;
}

// The member bodies are in this file, so the layers have to be instantiated here for others to
// link against them. A layer for a further kind of channel needs a line of its own.
template class QORSGPhysicalTextures<ParameterMap::Type, QORSGPhysicalBase>;
template class QORSGPhysicalValues<ParameterFloat3::Type, QORSGPhysicalMaps>;
template class QORSGPhysicalValues<ParameterFloat::Type,
                                   QORSGPhysicalValues<ParameterFloat3::Type, QORSGPhysicalMaps>>;

// The material.

QORSGPhysicalMaterial::QORSGPhysicalMaterial(QORPhysicalMaterialHolder* holder) {
  _owner.holder = holder;
}

QORIPhysicalMaterial* QORSGPhysicalMaterial::Copy(QORPhysicalMaterialHolder* holder) const {
  // The copy constructor takes over paths, images and settings but leaves the holder null, so the
  // new holder, which may be null too, is entered afterwards. The object comes from new and is
  // handed to the caller.
  QORSGPhysicalMaterial* const copy = new QORSGPhysicalMaterial(*this);
  copy->_owner.holder = holder;
  return copy;
}

void QORSGPhysicalMaterial::SetFlakes(bool on) {
  _flakes = on;
  // Switching off leaves the map's name in place, so GetFlakesMap alone doesn't tell whether
  // flakes are on.
  if (on) _flakesMap = "CarPaintFlakes2";
}

HRESULT QORSGPhysicalMaterial::Serialize(QORUnicodeString& text) const {
  QORJSONObject root;
  // AddFloat returns root, which puts "PhysicalMaterial" beside "Version" and not below it. The
  // reference is to a child of root, so root has to outlive its use.
  QORJSONObject& object =
      root.AddFloat("Version", Configuration::CurrentVersion).AddNewChild("PhysicalMaterial");
  WriteChannels(object.AddNewChild("FloatParameter"), *this, ParameterFloat::eGlossiness);
  WriteChannels(object.AddNewChild("Float3Parameter"), *this, ParameterFloat3::eDiffuse);
  WriteChannels(object.AddNewChild("MapParameter"), *this, ParameterMap::eNormalMap);
  WriteMapping(object.AddNewChild("MappingOperator"), *this);
  object.AddString("AlphaMode", KLT::GetName(_alphaMode));
  for (const Switch& layer : Layers) object.AddBool(layer.name, (this->*layer.get)());
  object.AddString("FabricsMode", KLT::GetName(_fabricsMode))
      .AddString("NormalMapConvention", KLT::GetName(_convention))
      .AddBool("AlphaTest", _alphaTest)
      .AddFloat("DiffuseAlphaMultiplier", _diffuseAlphaMultiplier);
  std::string written;
  root.Write(written);
  // Replaces what the caller had in text; nothing is appended.
  text = QORUnicodeString(written);
  return S_OK;
}

HRESULT QORSGPhysicalMaterial::LoadConfiguration(const char* path, float& version) {
  std::vector<char> text;
  // A file that can't be read leaves both the material and version as they were.
  if (QORReadFile(path, text) != 0) return E_FAIL;
  // The buffer is passed on without a length, so a terminating zero has to mark its end.
  text.push_back('\0');
  return LoadConfigurationFromBuffer(text.data(), version);
}

HRESULT QORSGPhysicalMaterial::LoadConfigurationFromBuffer(const char* text, float& version) {
  Configuration document;
  // Unreadable text and a wrong version look the same to the caller. In both cases no member has
  // been read, so the material is unchanged.
  if (document.Open(text, version) != Configuration::Readable) return E_FAIL;
  bool isComplete = true;
  // Goes through all members even after an incomplete one. E_FAIL can therefore mean a material
  // that has taken over most of the document.
  for (const uint32_t member : document.GetMembers()) isComplete &= ReadMember(*this, document, member);
  return isComplete ? S_OK : E_FAIL;
}
