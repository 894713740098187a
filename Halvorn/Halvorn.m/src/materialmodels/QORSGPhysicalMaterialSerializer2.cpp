/*
 * Reads and writes a physical material as a JSON record, with one set of name tables and one set
 * of defaults serving both directions. Loading first puts the defaults into the material, then
 * hands the members of the record one by one to a Loader, which matches names against the tables
 * and asks the callback for textures by index. Serializing compares the channels it writes as
 * objects with a static material that got the same defaults, and drops those that are equal. Both
 * sides therefore rest on _InitDefaultMaterial: a value left out of the record comes back only
 * because loading sets it again.
 */
#include "materialmodels/QORSGPhysicalMaterialSerializer2.h"

#include "Engine/VisJSON.h"
#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "materialmodels/QORPhysicalConfiguration.h"
#include "materialmodels/QORSGPhysicalMaterial.h"

using namespace KLT;
using Serializer = QORSGPhysicalMaterialSerializer2;

namespace {

using Material = QORIPhysicalMaterial;
using Handler = QORPhysicalMaterialWriteCB::TextureHandler;

// By channel.
template <class Channel>
constexpr std::array<std::string_view, Count<Channel>> MemberNames = {};
// The position of an entry is the value of its channel. An empty entry keeps the place of a
// channel without a name; dropping it would shift the names behind it by one.
template <>
constexpr std::array<std::string_view, Count<ParameterFloat::Type>> MemberNames<ParameterFloat::Type> = {
    "",
    "glossiness",
    "anisotropy",
    "anisotropyAngle",
    "normalScale",
    "fresnelTransparency",
    "opacity",
    "",
    "",
    "flakesWeight",
    "flakesStrength",
    "flakesScale",
    "flakesBump",
    "flakesRoughness",
    "flakesDensity",
    "pearlFlakesBump",
    "pearlFlakesDensity",
    "coatingGlossiness",
    "coatingNormalBump",
    "coatingNormalScale"};
// The channel of value 3 has no name, which leaves flakesColor at 4.
template <>
constexpr std::array<std::string_view, Count<ParameterFloat3::Type>> MemberNames<ParameterFloat3::Type> = {
    "diffuse", "specular", "emissive", "", "flakesColor", "pearlFlakesColor", "coatingSpecular"};
template <>
constexpr std::array<std::string_view, Count<ParameterMap::Type>> MemberNames<ParameterMap::Type> = {
    "normalMap", "heightMap", "coatingNormalMap", ""};

// All off by default.
struct Switch {
  const char* name;
  bool (Material::*get)() const;
  void (Material::*set)(bool);
};
// One row is all that a switch needs: the defaults, the loader and Serialize loop over this table.
constexpr Switch Switches[] = {
    {"alphaTest", &Material::IsAlphaTestEnabled, &Material::SetAlphaTest},
    {"coating", &Material::GetCoating, &Material::SetCoating},
    {"proceduralCoating", &Material::GetProceduralCoating, &Material::SetProceduralCoating},
    {"flakes", &Material::GetFlakes, &Material::SetFlakes}};

using enum ParameterFloat::Type;
using enum ParameterFloat3::Type;
// These must stay what readers of the format assume, since a scalar that equals its default is not
// written as an object.
constexpr std::pair<ParameterFloat::Type, float> DefaultScalars[] = {
    {eOpacity, 1},         {eTransparency, 0},       {eGlossiness, 1},          {eBumpScale, 1},
    {eDisplacement, 0},    {eCoatingGlossiness, 1},  {eAnisotropy, 0},          {eAnisotropyAngle, 0},
    {eFlakesScale, 0.5f},  {eFlakesBump, 1},         {eFlakesRoughness, 0.25f}, {eFlakesDensity, 1},
    {ePearlFlakesBump, 1}, {ePearlFlakesDensity, 1}, {eCoatingBump, 0},         {eCoatingScale, 0}};
// One number stands for three equal components: 0.04 becomes the colour 0.04, 0.04, 0.04.
constexpr std::pair<ParameterFloat3::Type, float> DefaultGreys[] = {{eEmissive, 0},
                                                                    {eFlakesColor, 0},
                                                                    {ePearlFlakesColor, 0},
                                                                    {eDiffuse, 0},
                                                                    {eCoatingFresnelCoefficient, 0.04f},
                                                                    {eFresnelCoefficient, 0.04f}};

// Rows of four. Its size also serves as the count of floats taken from GetMatrix of a
// QOR3x3Matrix.
constexpr std::array<float, 16> Identity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// The channel is tested before it is used as an index, because -1 from FindChannel would read
// outside the table.
template <class Channel>
std::string GetMemberName(Channel channel) {
  return std::string(IsValid(channel) ? MemberNames<Channel>[channel] : "");
}

// An empty name is refused first, or it would match the first unnamed entry and return a real
// channel. For colours, "emissive" gives 2 and an unknown name -1.
template <class Channel>
Channel FindChannel(std::string_view name) {
  const auto& names = MemberNames<Channel>;
  const auto found = std::ranges::find(names, name);
  return static_cast<Channel>(name.empty() || found == names.end() ? -1 : found - names.begin());
}

// Such a channel is a number in the record, the others are objects.
bool IsPlainNumber(ParameterFloat::Type channel) {
  // Rests on the order of the enum: a channel inserted behind eFlakesWeight is read and written as
  // a plain number too.
  return channel >= eFlakesWeight;
}

// The type asked for sets the count, not the list, so entries beyond it are ignored.
template <class Numbers>
Numbers ReadNumbers(const VisJSONValue& value) {
  Numbers numbers;
  // A single number is not wrapped in a list: a scalar is read from 0.4, a colour from [1, 0, 0].
  for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = (numbers.size() == 1 ? value : value[i]).AsFloat();
  return numbers;
}

// The counterpart of ReadNumbers, with the same exception for a single number.
VisJSONValue WriteNumbers(const auto& numbers) {
  if (numbers.size() == 1) return numbers[0];
  VisJSONValue list(VisJSONValue::listKind);
  // Writing at the current size appends: the first number goes to 0, the next to 1.
  for (const float number : numbers) list[list.Size()] = number;
  return list;
}

// Of numbers in rows of this length: the two axes, and the translation in this row.
QOR3x3Matrix MakeUvTransformation(const float* n, int width, int row) {
  // With width 3 and row 2 the axes are n[0], n[1] and n[3], n[4], and the translation is n[6],
  // n[7]. With width 4 and row 3 they are n[0], n[1] and n[4], n[5], then n[12], n[13].
  return {QORMathVector2Df(n[0], n[1]), QORMathVector2Df(n[width], n[width + 1]),
          QORMathPoint2Df(n[row * width], n[row * width + 1])};
}

// Applies single members to a material that already has the defaults. It holds references, so the
// material and the callback must outlive it.
class Loader {
 public:
  Loader(Material& material, QORPhysicalMaterialCB& textures, bool transparent)
      : _material(material), _textures(textures), _isTransparent(transparent) {}

  // Tries the name against each table in turn. A name that is in none changes nothing and still
  // counts as loaded, so records with foreign members can be read.
  bool LoadMember(const std::string& name, const VisJSONValue& value) const {
    // Null counts as absent and keeps the transformation that the material has; another value must
    // be a proper matrix or the whole load fails.
    if (name == "uv0Transform") return value.IsNULL() || LoadUvTransformation(value);
    // The cast to void gives both branches of the conditional the same type, as LoadChannel
    // returns nothing.
    if (const auto scalar = Serializer::GetFloatParameter(name); IsValid(scalar))
      IsPlainNumber(scalar) ? static_cast<void>(_material.SetParameter(scalar, value.AsFloat()))
                            : LoadChannel(scalar, value);
    if (const auto color = Serializer::GetFloat3Paramter(name); IsValid(color)) LoadChannel(color, value);
    // A map is a bare texture index. It is enabled only once its texture was found, so an index
    // that leads nowhere doesn't switch it on.
    if (const auto map = Serializer::GetMapParameter(name);
        IsValid(map) && value.IsInt() && LoadTexture(map, value))
      _material.SetParameterEnabled(map, true);
    if (name == "diffuseAlpha") _material.SetDiffuseAlphaMultiplier(value.AsFloat());
    if (name == "normalMapFlipY")
      _material.SetNormalMapConvention(value.AsBool() ? ParameterMap::eNegativeY : ParameterMap::ePositiveY);
    // A switch that is present but false is set too, which turns it off explicitly.
    for (const Switch& flag : Switches)
      if (name == flag.name) (_material.*flag.set)(value.AsBool());
    return true;
  }

 private:
  // Both checks come before any number is read, so a faulty value leaves the material's
  // transformation alone.
  bool LoadUvTransformation(const VisJSONValue& uv0Transform) const {
    if (!QORCheckTrue((uv0Transform.Size() == 9 || uv0Transform.Size() == 16)) ||
        !QORCheckTrue(uv0Transform.IsArray()))
      return false;
    // Sixteen are read for either length; of a list of nine only places 0, 1, 3, 4, 6 and 7 are
    // used.
    const std::array numbers = ReadNumbers<std::array<float, 16>>(uv0Transform);
    _material.SetUvTransformation(MakeUvTransformation(numbers.data(), uv0Transform.Size() == 9 ? 3 : 4, 2));
    return true;
  }

  // The three members are independent of each other, and one that is absent leaves that side of
  // the channel as it was. An object may thus have a texture and no value.
  template <class Channel>
  void LoadChannel(Channel channel, const VisJSONValue& object) const {
    if (const VisJSONValue& value = object["value"]; !value.IsNULL())
      _material.SetParameter(channel, ToValue(ReadNumbers<Numbers<Channel>>(value)));
    if (const VisJSONValue& list = object["MADCoefficients"]; !list.IsNULL()) {
      const Modifier<Channel> modifier(ReadNumbers<typename Modifier<Channel>::List>(list));
      _material.SetMadModifier(channel, modifier.multiplier, modifier.addend);
    }
    // The mode changes only after a texture was found; otherwise the channel keeps its mode and
    // the value loaded above.
    if (const VisJSONValue& index = object["texture"]; !index.IsNULL() && LoadTexture(channel, index))
      _material.SetParameterMode(channel, ParameterMode::eTexture);
  }

  // False when the document has none of this index.
  template <class Channel>
  bool LoadTexture(Channel channel, const VisJSONValue& index) const {
    // The callback knows textures by text, so index 2 is asked for as "2".
    const std::string id = std::to_string(index.AsInt());
    // An image from the callback goes before a path. The path is asked for only when there is no
    // image, and with neither nothing is set.
    if (const QORHolder<QORPixelImage> image{_textures.ResolveTextureImage(id, _isTransparent)})
      _material.SetParameter(channel, image.get());
    else if (const std::string path = _textures.ResolveTexturePath(id); !path.empty())
      _material.SetParameter(channel, path.c_str());
    else
      return false;
    _material.SetParameterSampling(channel, _textures.ResolveTextureSampler(id));
    // Both start as the identity, so a callback that writes nothing into them yields no
    // transformation.
    std::array uv = Identity, object = Identity;
    _textures.ResolveTextureUvTransformation(id, uv.data());
    _material.SetParameterUvTransformation(channel, Serializer::_GetMatrix3x3(uv.data()));
    const MappingOperator::Type mapping = _textures.ResolveTextureMappingOperator(id);
    // The material has one mapping operator for all its textures. A texture without one returns
    // here and so doesn't clear what an earlier texture has set.
    if (mapping == MappingOperator::eNone) return true;
    _material.SetMappingOperator(mapping);
    // Scalar channels set the operator but leave the object transformation to colours and maps.
    if (std::is_same_v<Channel, ParameterFloat::Type>) return true;
    _textures.ResolveTextureObjectTransformation(id, object.data());
    _material.SetObjectTransformation(Serializer::_GetMatrix4x4(object.data()));
    return true;
  }

  Material& _material;
  QORPhysicalMaterialCB& _textures;
  const bool _isTransparent;
};

// Starts from a zero value, so the result is defined even if GetParameter writes nothing.
template <class Channel>
Value<Channel> GetValue(const Material& material, Channel channel) {
  Value<Channel> value = {};
  material.GetParameter(channel, value);
  return value;
}

// Made on first use and never deleted, so the reference stays valid until the program ends, also
// for callers that run during shutdown.
const Material& GetDefaultMaterial() {
  static const Material* const s_DefaultMat = [] {
    Material* const material = new QORSGPhysicalMaterial;
    Serializer::_InitDefaultMaterial(*material);
    return material;
  }();
  return *s_DefaultMat;
}

// False without a texture.
template <class Channel>
bool DescribeTexture(const Material& material, Channel channel, Handler::Kind kind, Handler& handler) {
  // Kind, channel and sampler are filled in whether or not there is a texture. The image goes
  // first, and a file name is sought only without one.
  handler.kind = kind;
  handler.channel = channel;
  handler.image = material.GetPixelImage(channel);
  if (QORString path; !handler.image && SUCCEEDED(material.GetParameter(channel, path)))
    handler.fileName = QORUnicodeString(path);
  material.GetParameterSampling(channel, handler.sampler);
  return handler.image || !handler.fileName.IsEmpty();
}

// Writes an object only for a named channel that differs from the defaults in at least one
// respect. A red diffuse without texture differs from 0, 0, 0 and becomes {"value": [1, 0, 0]}.
template <class Channel>
void WriteChannel(const Material& material, Channel channel, Handler::Kind kind, VisJSONValue& record,
                  QORPhysicalMaterialWriteCB& textures) {
  Handler handler;
  QOR3x3Matrix uv;
  material.GetParameterUvTransformation(channel, uv);
  // A default-constructed matrix is the measure for having no transformation.
  handler.hasUvTransformation = !Serializer::IsMatrixEqual(uv, QOR3x3Matrix());
  std::copy_n(uv.GetMatrix(), Identity.size(), handler.uvTransformation);
  // The mode is tested first, so a texture that the channel holds but doesn't use is not
  // described.
  const bool isTextured = material.GetParameterMode(channel) == ParameterMode::eTexture &&
                          DescribeTexture(material, channel, kind, handler);
  const bool hasValue = GetValue(material, channel) != GetValue(GetDefaultMaterial(), channel);
  const bool hasModifier = GetModifier(material, channel) != Modifier<Channel>();
  if (GetMemberName(channel).empty() ||
      !(hasValue || isTextured || hasModifier || handler.hasUvTransformation))
    return;

  // Assigning the kind creates the member, and the reference then points at it inside the record.
  VisJSONValue& object = record[GetMemberName(channel)] = VisJSONValue::recordKind;
  if (hasValue) object["value"] = WriteNumbers(ToNumbers(GetValue(material, channel)));
  if (hasModifier) object["MADCoefficients"] = WriteNumbers(GetModifier(material, channel).ToList());
  // The texture's index is not written here. The handler carries the address of the object
  // instead, so the record must live for as long as the handler's node is used.
  handler.node = &object;
  if (isTextured) textures.AddTextureHandler(handler);
}

// Maps have no value or modifier; one that is disabled or has no texture leaves no trace in the
// record.
void WriteMap(const Material& material, ParameterMap::Type map, VisJSONValue& record,
              QORPhysicalMaterialWriteCB& textures) {
  Handler handler;
  if (GetMemberName(map).empty() || !material.IsEnabled(map) ||
      !DescribeTexture(material, map, Handler::eMap, handler))
    return;
  // The node is the member itself, not an object around it, which matches the bare index that
  // LoadMember expects.
  handler.node = &record[GetMemberName(map)];
  textures.AddTextureHandler(handler);
}

// The place in the list becomes the enum value, so the words must stand in the order of the enum.
template <class Enum>
Enum FindWord(const auto& words, const std::string& word, Enum otherwise) {
  const auto found = std::ranges::find(words, word);
  // The test for an empty word matters where a list has an empty entry: in the wrapping words it
  // would match place 0 instead of giving the fallback.
  return word.empty() || found == std::end(words) ? otherwise : static_cast<Enum>(found - words);
}

}  // namespace

// Used on the material to be loaded and on the static one to compare with. Scalars outside the
// list, such as eFlakesWeight, are not set and keep what the material had.
HRESULT Serializer::_InitDefaultMaterial(Material& material) {
  for (const Switch& flag : Switches) (material.*flag.set)(false);
  for (const auto& [channel, value] : DefaultScalars) material.SetParameter(channel, value);
  for (const auto& [channel, grey] : DefaultGreys) material.SetParameter(channel, Float3{grey, grey, grey});
  material.SetAlphaMode(AlphaMode::ePhysicalMaterial);
  material.SetDiffuseAlphaMultiplier(0);
  // The result is that of this last call alone.
  return material.SetNormalMapConvention(ParameterMap::ePositiveY);
}

// Members are applied as they come, so after a failure the material keeps those that were loaded
// before the faulty one.
HRESULT Serializer::LoadConfiguration(const VisJSONValue& record, Material& material,
                                      QORPhysicalMaterialCB& textures) {
  // Reset here because LoadTexture only ever sets an operator other than eNone.
  material.SetMappingOperator(MappingOperator::eNone);
  _InitDefaultMaterial(material);
  // Read ahead of the loop, since textures need it whatever the order of the members.
  const Loader loader(material, textures, record["transparent"].AsBool());
  for (const std::string& name : record.GetMemberNames())
    if (!loader.LoadMember(name, record[name])) return E_FAIL;
  return S_OK;
}

HRESULT Serializer::LoadConfigurationFromBuffer(const char* text, Material& material,
                                                QORPhysicalMaterialCB& textures) {
  VisJSONValue record;
  // A null text is parsed as an empty one.
  VisJSONReader::Parse(text ? text : "", record);
  return LoadConfiguration(record, material, textures);
}

HRESULT Serializer::LoadConfiguration(const char* path, Material& material, QORPhysicalMaterialCB& textures) {
  std::vector<char> text;
  if (QORReadFile(path, text) != 0) return E_FAIL;
  // The parser takes a terminated string, and the bytes of the file have no terminator of their
  // own.
  text.push_back('\0');
  return LoadConfigurationFromBuffer(text.data(), material, textures);
}

// Adds to the record without clearing it. The plain numbers and "uv0Transform" are written even at
// their defaults, the rest only where it differs.
HRESULT Serializer::Serialize(const Material& material, VisJSONValue& record,
                              QORPhysicalMaterialWriteCB& textures) {
  for (const Switch& flag : Switches)
    if ((material.*flag.get)()) record[flag.name] = true;
  if (material.GetDiffuseAlphaMultiplier() != 0)
    record["diffuseAlpha"] = material.GetDiffuseAlphaMultiplier();
  if (material.GetNormalMapConvention() != ParameterMap::ePositiveY) record["normalMapFlipY"] = true;
  ForEach<ParameterFloat::Type>([&](auto channel) {
    if (IsPlainNumber(channel))
      record[GetMemberName(channel)] = GetValue(material, channel);
    else
      WriteChannel(material, channel, Handler::eScalar, record, textures);
  });
  ForEach<ParameterFloat3::Type>(
      [&](auto channel) { WriteChannel(material, channel, Handler::eColor, record, textures); });
  ForEach<ParameterMap::Type>([&](auto map) { WriteMap(material, map, record, textures); });
  QOR3x3Matrix uv;
  material.GetUvTransformation(uv);
  const float* const m = uv.GetMatrix();
  // The matrix has rows of four with the translation at 12 and 13; here it is packed into rows of
  // three. Places 0, 1, 3, 4, 6 and 7 are those that loading reads again, and the zeros fill the
  // unused third column.
  record["uv0Transform"] = WriteNumbers(std::array<float, 9>{m[0], m[1], 0, m[4], m[5], 0, m[12], m[13], 0});
  return S_OK;
}

std::string Serializer::GetFloatParameter(ParameterFloat::Type channel) {
  return GetMemberName(channel);
}

std::string Serializer::GetFloat3Paramter(ParameterFloat3::Type channel) {
  return GetMemberName(channel);
}

std::string Serializer::GetMapParameter(ParameterMap::Type channel) {
  return GetMemberName(channel);
}

ParameterFloat::Type Serializer::GetFloatParameter(const std::string& name) {
  // A second name that is read but not in the table, so it is never written.
  return name == "bumpScale" ? eBumpScale : FindChannel<ParameterFloat::Type>(name);
}

ParameterFloat3::Type Serializer::GetFloat3Paramter(const std::string& name) {
  return FindChannel<ParameterFloat3::Type>(name);
}

ParameterMap::Type Serializer::GetMapParameter(const std::string& name) {
  return FindChannel<ParameterMap::Type>(name);
}

// Words are the enumerators' own names: "eNearestMipMapLinear" is at place 3 and gives the filter
// of value 3.
QORTextureFilter Serializer::GetTextureFilter(const std::string& word) {
  constexpr const char* Words[] = {"eNearest",
                                   "eLinear",
                                   "eNearestMipMapNearest",
                                   "eNearestMipMapLinear",
                                   "eLinearMipMapNearest",
                                   "eLinearMipMapLinear"};
  return FindWord(Words, word, QORTextureLinear);
}

QORTextureWrapping Serializer::GetTextureWrapping(const std::string& word) {
  constexpr const char* Words[] = {"", "eRepeat", "eClampToBorder", "eClampToEdge", "eMirror"};
  return FindWord(Words, word, QORTextureRepeat);
}

bool Serializer::IsMatrixEqual(const QOR3x3Matrix& a, const QOR3x3Matrix& b) {
  // Compares all sixteen floats exactly, without tolerance, so a tiny rounding difference counts
  // as a transformation.
  return std::equal(a.GetMatrix(), a.GetMatrix() + Identity.size(), b.GetMatrix());
}

bool Serializer::IsMatrixEqual(const QOR4x4Matrix& a, const QOR4x4Matrix& b) {
  return a.IsEqualTo(b);
}

QOR3x3Matrix Serializer::_GetMatrix3x3(const float numbers[16]) {
  // Takes places 0, 1, 4, 5, 12 and 13 and ignores the others.
  return MakeUvTransformation(numbers, 4, 3);
}

QOR4x4Matrix Serializer::_GetMatrix4x4(const float numbers[16]) {
  return QORMakeObjectTransformation(numbers);
}

HRESULT Serializer::_LoadMatrix3x3(const VisJSONValue& iValue, QOR3x3Matrix& matrix) {
  // On failure the caller's matrix is left as it was.
  if (!QORCheckTrue(iValue.IsArray() && iValue.Size() == 9)) return E_FAIL;
  matrix = MakeUvTransformation(ReadNumbers<std::array<float, 9>>(iValue).data(), 3, 2);
  return S_OK;
}

HRESULT Serializer::_LoadMatrix4x4(const VisJSONValue& iValue, QOR4x4Matrix& matrix) {
  matrix = _GetMatrix4x4(ReadNumbers<std::array<float, 16>>(iValue).data());
  return S_OK;
}
