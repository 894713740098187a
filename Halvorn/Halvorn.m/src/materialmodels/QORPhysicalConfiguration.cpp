/*
 * Reads a physical material's configuration document, and hands its parts over as plain structures
 * without applying them to a material. Open has to succeed first, because it sets the version and
 * the material's token that later calls use. GetKey then tells what a member is, and the Read
 * methods decode it. Optional parts stay unset when they cannot be read, so a caller can tell them
 * from given values.
 */
#include "materialmodels/QORPhysicalConfiguration.h"

using namespace KLT;

namespace {

// The position of a name is its Key, so the order must follow that enum.
constexpr const char* KeyNames[QORPhysicalConfiguration::eUnknown] = {
    "FloatParameter", "Float3Parameter",     "MapParameter",    "NormalMap",
    "HeightMap",      "MapsSampling",        "MappingOperator", "AlphaMode",
    "Coating",        "ProceduralCoating",   "Flakes",          "Fabrics",
    "FabricsMode",    "NormalMapConvention", "AlphaTest",       "DiffuseAlphaMultiplier"};
constexpr float TransformationVersion = 3;

}  // namespace

// Takes four vectors of four consecutive numbers each; the second starts at n[4].
QOR4x4Matrix QORMakeObjectTransformation(const float n[16]) {
  return {QORMathVectorf(n), QORMathVectorf(n + 4), QORMathVectorf(n + 8), QORMathVectorf(n + 12)};
}

QORPhysicalConfiguration::Status QORPhysicalConfiguration::Open(const char* text, float& version) {
  if (FAILED(Parse(text)) || GetTokenType(Root) != QORJSONObjectToken) return Unreadable;
  // A document without a version counts as a wrong one. One that is too new is refused too, but
  // its number is still left in `version`.
  if (FAILED(GetFloat(Root, "Version", version)) || version > CurrentVersion) return WrongVersion;
  _version = version;
  _material = FindMember(Root, "PhysicalMaterial");
  return _material == None ? Unreadable : Readable;
}

QORPhysicalConfiguration::Key QORPhysicalConfiguration::GetKey(uint32_t member) const {
  // A name that is not found gives the end of the table, whose index is eUnknown. "NormalMap"
  // gives 3.
  return static_cast<Key>(
      std::ranges::find_if(KeyNames, [&](const char* name) { return HasName(member, name); }) - KeyNames);
}

bool QORPhysicalConfiguration::ReadValue(uint32_t token, float& value) const {
  return SUCCEEDED(GetFloat(token, "Value", value));
}

bool QORPhysicalConfiguration::ReadValue(uint32_t token, Float3& value) const {
  // Reads into a copy, so the caller's value stays as it was after a failure.
  std::array numbers = ToNumbers(value);
  if (FAILED(GetFloatArray(token, "Value", numbers.data(), numbers.size()))) return false;
  value = ToValue(numbers);
  return true;
}

// Goes on after a fault and only clears isComplete, so one bad member does not lose the others.
// Sampling, modifier and transformation are optional and do not affect it.
template <class Channel>
QORPhysicalConfiguration::Entry<Channel> QORPhysicalConfiguration::ReadEntry(
    uint32_t token, Filtering::Type unknownFilter) const {
  Entry<Channel> entry;
  // There are two layouts: in one the member's own name is the channel, in the other a "Name"
  // inside it. Without a known name the channel becomes -1.
  const char* const name = HasGroups<Channel>() ? GetName(token) : GetTokenString(FindMember(token, "Name"));
  entry.channel = FromName<Channel>(name ? name : "");
  entry.isComplete &=
      SUCCEEDED(GetBool(token, HasValue<Channel> ? "AsTexture" : "Enabled", entry.isTextured));
  entry.isComplete &= SUCCEEDED(GetString(token, "Texture", entry.path));
  if constexpr (HasValue<Channel>) {
    entry.isComplete &= ReadValue(token, entry.value);
    // Has the length that the document must supply: two numbers for a scalar, six for a colour.
    std::array list = Modifier<Channel>().ToList();
    if (SUCCEEDED(GetFloatArray(token, "MADCoefficients", list.data(), list.size())))
      entry.modifier.emplace(list);
  }
  if (const uint32_t sampler = FindMember(token, "Sampling"); sampler != None)
    entry.sampler = ReadSampler(sampler, unknownFilter);
  // Separates a document that could not hold a transformation from one that merely leaves it out.
  // Version 2 gives false for every channel.
  entry.knowsTransformation = _version >= TransformationVersion && HasUvTransform(entry.channel);
  if (QOR3x3Matrix matrix; entry.knowsTransformation && SUCCEEDED(GetMatrix(token, "UvTransform", matrix)))
    entry.transformation = matrix;
  return entry;
}

// The template's body is in this source file, so other sources can link only to the kinds that are
// instantiated here.
template auto QORPhysicalConfiguration::ReadEntry(uint32_t, Filtering::Type) const
    -> Entry<ParameterFloat::Type>;
template auto QORPhysicalConfiguration::ReadEntry(uint32_t, Filtering::Type) const
    -> Entry<ParameterFloat3::Type>;
template auto QORPhysicalConfiguration::ReadEntry(uint32_t, Filtering::Type) const
    -> Entry<ParameterMap::Type>;

TextureSampler QORPhysicalConfiguration::ReadSampler(uint32_t token, Filtering::Type unknownFilter) const {
  TextureSampler sampler;
  // A missing word keeps the sampler's default, while an unknown one gives `unknown`, whose type
  // also selects the enum to search.
  const auto read = [&](const char* name, auto& field, auto unknown) {
    if (const char* const word = GetTokenString(FindMember(token, name))) field = FromName(word, unknown);
  };
  read("MinFilter", sampler.minFilter, unknownFilter);
  read("MagFilter", sampler.magFilter, unknownFilter);
  read("MipFilter", sampler.mipFilter, unknownFilter);
  read("TexCoordUWrap", sampler.texCoordUWrap, Wrapping::eRepeat);
  read("TexCoordVWrap", sampler.texCoordVWrap, Wrapping::eRepeat);
  // The result of the read is ignored, so a missing border colour does not spoil the sampler.
  float color[] = {0, 0, 0, 1};
  GetFloatArray(token, "BorderColor", color, std::size(color));
  sampler.borderColor = {color[0], color[1], color[2], color[3]};
  return sampler;
}

// The three parts are independent. An unknown type becomes eNone, and the key here is
// "UvTransformation", not the "UvTransform" of a channel.
QORPhysicalConfiguration::Mapping QORPhysicalConfiguration::ReadMapping(uint32_t token) const {
  Mapping mapping;
  if (const char* const word = GetTokenString(FindMember(token, "Type")))
    mapping.type = FromName(word, MappingOperator::eNone);
  if (float numbers[16] = {};
      SUCCEEDED(GetFloatArray(token, "ObjectTransformation", numbers, std::size(numbers))))
    mapping.object = QORMakeObjectTransformation(numbers);
  if (QOR3x3Matrix matrix; SUCCEEDED(GetMatrix(token, "UvTransformation", matrix))) mapping.uv = matrix;
  return mapping;
}

bool QORPhysicalConfiguration::ReadOldMap(uint32_t token, ParameterMap::Type map, bool& isUsed,
                                          std::string& path) const {
  isUsed = false;
  // Kept in a variable so that the path is read even when the switch is missing.
  const bool hasSwitch =
      SUCCEEDED(GetBool(token, map == ParameterMap::eNormalMap ? "UseNormalMap" : "UseHeightMap", isUsed));
  return SUCCEEDED(GetString(token, "Texture", path)) && hasSwitch;
}

// An empty result means that there is no such number, which a plain 0 could not tell.
std::optional<float> QORPhysicalConfiguration::ReadDiffuseAlphaMultiplier() const {
  float multiplier;
  return SUCCEEDED(GetFloat(_material, KeyNames[eDiffuseAlphaMultiplier], multiplier))
             ? std::optional(multiplier)
             : std::nullopt;
}
