// The second pass: the keys "….Parameter…" of the catalog name parameters of the description.
#include <cmath>
#include <map>
#include <mutex>
#include <optional>
#include <sstream>

#include "Image/QORPixelImage.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "materialmodels/QORPhysicalMaterialTools.h"
#include "materialmodels/VisMaterialPerformanceTranslator.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/QORVizDDS.h"
#include "textures/QORVizFileExtension.h"
#include "translation/TranslationContext.h"

using namespace KLT;

namespace {

using Context = const TranslationContext;
using Parameter = ShaderDescParameter;

// The readings of a parameter.

float GetScalarValue(const Parameter& parameter) {
  // Several components read as their mean, so a colour of 0.3, 0.6 and 0.9 gives 0.6. A text reads
  // as 0, which callers can't tell from a real zero.
  const std::array<float, 4>& v = parameter.values;
  switch (parameter.type) {
    case Parameter::eFloat:
      return v[0];
    case Parameter::eFloat2:
      return (v[0] + v[1]) / 2;
    case Parameter::eColor:
    case Parameter::eFloat3:
      return (v[0] + v[1] + v[2]) / 3;
    default:
      return 0;
  }
}

// A channel of one number takes the mean of the parameter. With three numbers a colour or float3
// is copied as it is, and a single float is spread, so 0.5 becomes 0.5, 0.5, 0.5. Other types
// leave zeros there.
template <class Channel>
Numbers<Channel> GetNumbers(const Parameter& parameter) {
  Numbers<Channel> numbers = {};
  if (numbers.size() == 1 || parameter.type == Parameter::eFloat)
    numbers.fill(GetScalarValue(parameter));
  else if (parameter.type == Parameter::eColor || parameter.type == Parameter::eFloat3)
    std::copy_n(parameter.values.begin(), numbers.size(), numbers.begin());
  return numbers;
}

// As a float, since a file may hold what no integer does.
float GetWholeNumber(const Parameter& parameter) {
  // Cuts towards zero: 1.9 gives 1, and -0.9 gives 0.
  return std::trunc(GetScalarValue(parameter));
}

// The result points into the parameter's own text, so it must not outlive the description. Null is
// allowed, which lets callers pass on the result of a lookup unchecked.
const char* GetTexturePath(const Parameter* parameter) {
  return parameter && parameter->type == Parameter::eText ? parameter->text.c_str() : "";
}

// It stands for a missing texture.
bool IsBlank(std::string_view path) {
  // Matches anywhere in the path, so the directory in front doesn't matter, but upper and lower
  // case do.
  return path.find("blankTexture.JPEG") != path.npos;
}

// What a translation asks of a picture.
struct Picture {
  QORPixelImageFormat format = BADFORMAT;
  int width = 1, height = 1;
  float pixelSize = 0;  // in millimetres, 0 where the file doesn't say
};

std::optional<Picture> ReadPicture(const std::string& path) {
  // DDS files have a loader of their own. A null image from either loader gives an empty optional,
  // not a picture with the default values.
  const QORHolder<QORPixelImage> image(QORVizHasExtension(path.c_str(), ".dds")
                                           ? CreateTextureFromDDSFile(path.c_str(), 0)
                                           : QORPixelImage::CreateFromFile(path.c_str(), QORReadWrite, 0));
  if (!image) return {};
  Picture picture{image->GetFormat()};
  image->GetSize(picture.width, picture.height);
  picture.pixelSize = image->GetXPixelSize();
  return picture;
}

// Many materials share a picture, and to decode it takes long.
std::optional<Picture> FindPicture(const std::string& path) {
  QORFileInfo info;
  // Blank and missing files are turned away before the lock is taken and never enter the map.
  if (path.empty() || IsBlank(path) || QORGetFileInfo(path.c_str(), info) != 0) return {};
  struct Entry {
    uint64_t size;
    int64_t modificationTime;
    std::optional<Picture> picture;
  };
  // One lock covers both the lookup and the decoding. Threads that want the same picture wait for
  // the first one to decode it and then find it in the map.
  static std::mutex mutex;
  static auto& known = *new std::map<std::string, Entry>;
  const std::lock_guard lock(mutex);
  // The path alone isn't enough, as the file may have changed since. When its size or modification
  // time differs from the entry, the picture is decoded again and the entry replaced.
  const auto found = known.find(path);
  if (found != known.end() && found->second.size == info.size &&
      found->second.modificationTime == info.modificationTime)
    return found->second.picture;
  const std::optional<Picture> picture = ReadPicture(path);
  // A failed read is remembered too, as an empty optional, so an unreadable file isn't tried again
  // for each material that names it until its size or time changes.
  known.insert_or_assign(path, Entry{info.size, info.modificationTime, picture});
  return picture;
}

// For "MappingOperator" this asks for the key "MappingOperator.ParameterValue". The value is the
// name of a parameter in the description, not a number.
std::string GetDriver(Context& context, const std::string& name) {
  return context.Get(name + ".ParameterValue");
}

// The names of parameters in a value.
std::vector<std::string> GetWords(const std::string& value, size_t maxCount) {
  std::vector<std::string> words;
  std::istringstream text(value);
  // The count is tested before the next word is read, so surplus words are ignored. A value of
  // nothing but blanks gives an empty list, which callers must rule out before they take the first
  // word.
  for (std::string word; words.size() < maxCount && text >> word;) words.push_back(word);
  return words;
}

// Switches and maps.

void TakeAlphaMode(Context& context) {
  constexpr QORPixelImageFormat WithAlpha[] = {
      LA, RGBA, RGBA_S3TC_DXT1, RGBA_S3TC_DXT3, RGBA_S3TC_DXT5, RGBA_f, B8G8R8A8};
  // The early returns below all leave the alpha mode that the first pass has set.
  const std::string semantic = context.Get("AlphaMode.ParameterSemantic");
  if (semantic.empty()) return;
  if (semantic != "BasicMaterial") return context.Error("Unknown alpha mode semantic %s", semantic.c_str());
  const std::string name = GetDriver(context, "AlphaMode");
  if (name.empty())
    return context.Error("Required parameter not defined to drive alpha mode semantic %s", semantic.c_str());
  const Parameter* const parameter = context.FindShaderParameter(name);
  if (!parameter)
    return context.Warning("Required parameter not found to drive alpha mode semantic %s : %s",
                           semantic.c_str(), name.c_str());
  // The pixel format decides, not the pixels: an RGBA picture selects the diffuse channel even if
  // it is opaque throughout. A picture that can't be found or read counts as one without alpha.
  const std::optional<Picture> picture = FindPicture(parameter->text);
  context.SetAlphaMode(picture && std::ranges::count(WithAlpha, picture->format)
                           ? AlphaMode::eDiffuseChannel
                           : AlphaMode::ePhysicalMaterial);
}

// A key that the catalog lacks is normal and stays silent; a name that the description lacks gets
// a warning. On null both callers leave the value of the first pass alone.
const Parameter* FindDriver(Context& context, const char* title) {
  const std::string name = GetDriver(context, title);
  const Parameter* const parameter = context.FindShaderParameter(name);
  if (!parameter && !name.empty()) context.Warning("%s parameter not found : %s", title, name.c_str());
  return parameter;
}

void TakeLayer(Context& context, const TranslatedLayer& layer) {
  const Parameter* const parameter = FindDriver(context, layer.name);
  const std::string semantic = parameter ? context.Get(std::string(layer.name) + ".ParameterSemantic") : "";
  if (semantic.empty()) return;
  if (semantic != "threshold")
    return context.Error("Unknown %s semantic %s", layer.lowerName, semantic.c_str());
  const std::string text = context.Get(std::string(layer.name) + ".ParameterThreshold");
  if (text.empty()) return context.Error("%s semantic defined without a threshold", semantic.c_str());
  float threshold = 0;
  if (!context.ReadNumbers(text, {&threshold, 1}))
    return context.Error("Could not parse threshold %s", text.c_str());
  // The comparison is strict: with a threshold of 0.5, a value of 0.5 switches the layer off and
  // 0.51 switches it on.
  const float value = GetScalarValue(*parameter);
  (context.material.*layer.set)(value > threshold);
  context.Info("%s updated to %s, { behavior = %s, value (parameter) = %.3f, value (threshold) = %.3f }",
               layer.name, value > threshold ? "<activated>" : "<deactivated>", semantic.c_str(), value,
               threshold);
}

void TakeMap(Context& context, const char* title, ParameterMap::Type map) {
  const Parameter* const parameter = FindDriver(context, title);
  if (!parameter) return;
  const char* const path = GetTexturePath(parameter);
  // The placeholder picture switches the map off, and its path is never handed to the material.
  const bool isSet = SUCCEEDED(context.material.SetParameterEnabled(map, !IsBlank(path)));
  if (IsBlank(path)) return context.Report(isSet, "%s updated to <none>", title);
  // SetParameter stands first in the condition, so the path is set even when enabling the map has
  // failed. The report is good only if both succeeded.
  context.Report(SUCCEEDED(context.material.SetParameter(map, path)) && isSet, "%s updated to %s", title,
                 path);
}

// A scalar or colour channel.
template <class Channel>
class ChannelTranslation {
 public:
  // The multiplier starts at 1, the neutral number, because the chain multiplies into it and it is
  // written even when no chain exists.
  ChannelTranslation(Context& context, Channel channel)
      : _context(context), _channel(channel), _name(GetName(channel)) {
    _multiplier.fill(1);
  }

  // The value or texture must come before the chains: a tinted texture replaces the multiplier,
  // and the ParameterM chain then multiplies onto the tint. Without the uniform parameter the
  // channel keeps everything from the first pass, even if the catalog names a texture.
  void Run() {
    const std::string key = std::string(_name) + ".ParameterUniform", name = _context.Get(key);
    if (name.empty()) return _context.Warning("No parameter defined for %s", _name);
    const Parameter* const uniform = _context.FindShaderParameter(name);
    if (!uniform) return _context.Warning("Parameter %s as %s not found", key.c_str(), name.c_str());

    const Variability variability = GetVariability();
    bool isTextured = false;
    if (variability == Uniform) TakeValue(GetNumbers<Channel>(*uniform));
    if (variability == Spatial) isTextured = TakeTexture(GetNumbers<Channel>(*uniform));
    if (variability == Unknown)
      _context.Error("Unknown variability for parameter %s { code = %u }", key.c_str(), variability);
    // Texture mode needs a texture that was really set. If that failed, the channel falls back to
    // scalar mode with the value of the first pass, since this pass sets none for a spatial
    // channel.
    _context.SetMode(_channel, isTextured ? ParameterMode::eTexture : ParameterMode::eScalar);
    Values addend = {};
    // A tint of 0.8 with links of 0.5 and 0.5 ends as a multiplier of 0.2, while addends of 0.1
    // and 0.2 add up to 0.3.
    ApplyChain("ParameterM", _multiplier, std::multiplies());
    ApplyChain("ParameterA", addend, std::plus());
    _context.SetModifier(_channel, _multiplier, addend);
  }

 private:
  using Values = Numbers<Channel>;
  enum Variability : unsigned { Unknown = 0, Uniform = 1, Spatial = 2 };
  static constexpr bool IsColor = Values().size() == 3;

  std::string Get(const std::string& suffix) const { return _context.Get(_name + ('.' + suffix)); }

  // Without a selector a scalar channel is always uniform, while a colour may be declared spatial
  // by the semantic alone. With a selector the semantic only says how to count its codes.
  Variability GetVariability() const {
    const Parameter* const selector = _context.FindShaderParameter(Get("ParameterVariability"));
    if (!selector && !IsColor) return Uniform;
    const std::string semantic = Get("ParameterVariabilitySemantic");
    if (!selector && semantic == "Spatial") return Spatial;
    if (selector && (semantic == "Basic" || semantic == "QBK")) {
      // The comparison adds 1 for "Basic", which brings both countings together: 0 in "Basic" and
      // 1 in "QBK" are uniform, 1 and 2 are spatial. Anything else is unknown, which Run reports.
      const float code = GetWholeNumber(*selector) + (semantic == "Basic");  // which counts from 0
      return code == 1 ? Uniform : code == 2 ? Spatial : Unknown;
    }
    if (semantic.empty())
      _context.Info("No semantic set for variability");
    else
      _context.Error("Unknown Variability Semantic %s", semantic.c_str());
    return Uniform;
  }

  // Whether the channel has this one; any other is an error.
  bool HasSemantic(const char* known) const {
    // No semantic at all is fine and answers false without an error. Since each caller names the
    // one semantic that it can handle, "remap" on a colour is reported as unknown.
    const std::string semantic = Get("ParameterSemantic");
    if (!semantic.empty() && semantic != known) _context.Error("Unknown semantic %s", semantic.c_str());
    return semantic == known;
  }

  void Remap(float& value) const {
    const std::string minText = Get("ParameterMin"), maxText = Get("ParameterMax");
    if (minText.empty() || maxText.empty())
      return _context.Error("%s semantic defined without a min/max pair", "remap");
    float min = 0, max = 1;
    const bool hasMin = _context.ReadNumbers(minText, {&min, 1}),
               hasMax = _context.ReadNumbers(maxText, {&max, 1});
    // Maps min to 0 and max to 1, so 30 between 20 and 60 becomes 0.25. Nothing is clamped: 70
    // becomes 1.25. A min above max turns the direction round, as with 1 and 0, where 0.25 becomes
    // 0.75.
    const float remapped = (value - min) / (max - min);
    // Equal limits divide by zero and give infinity or NaN. The finite test catches both, and the
    // value then stays as it was.
    const bool isValid = hasMin && hasMax && std::isfinite(remapped);
    _context.Report(
        isValid, "Computed value ( %.3f ) { min = %.3f, max = %.3f } -> ( %.3f ) { min = %.3f, max = %.3f }",
        value, min, max, remapped, 0.0, 1.0);
    if (isValid) value = remapped;
  }

  void TakeValue(Values value) const {
    if (!IsColor && HasSemantic("remap")) Remap(value[0]);
    if (IsColor && HasSemantic("ior")) {
      // The result is written over the input, so a copy of the indices is kept for the message.
      // Each component is converted on its own.
      const Values indices = value;
      std::ranges::transform(indices, value.begin(), VisMaterialPerformanceTranslator::GetReflectance);
      _context.Info("Computed fresnel %s -> %s", _context.Print(indices).c_str(),
                    _context.Print(value).c_str());
    }
    _context.SetValue(_channel, value);
  }

  bool TakeTexture(const Values& tint) {
    const char* const path = GetTexturePath(_context.FindShaderParameter(Get("ParameterSpatial")));
    // False makes Run choose scalar mode, so the placeholder picture never shows up as a texture
    // of the channel.
    if (IsBlank(path)) {
      _context.Error("Parameter %s value not updated because it has an invalid texture { path = %s }", _name,
                     path);
      return false;
    }
    const bool isSet = SUCCEEDED(_context.material.SetParameter(_channel, path));
    _context.Report(isSet, "Parameter %s value updated to <texture>", _name);
    // For a textured channel the uniform parameter has no value to give. With this semantic it
    // becomes the tint instead, replacing the neutral multiplier before the chain is applied.
    if (HasSemantic("tinted-texture")) {
      _multiplier = tint;
      _context.Info("Tinted texture %swith %s", IsColor ? "color " : "", _context.PrintList(tint).c_str());
    }
    return isSet;
  }

  // The parameters that the keys with the numbers 1, 2, … name, up to the first that lacks.
  void ApplyChain(const char* suffix, Values& values, auto combine) const {
    // The keys look like "<channel>.ParameterM1". Numbers must follow each other without a gap:
    // with M1 and M3 in the catalog, only M1 counts.
    for (int i = 1;
         const std::optional name = _context.LookupCatalogValue(_name + ('.' + (suffix + std::to_string(i))));
         ++i) {
      const Parameter* const parameter = _context.FindShaderParameter(*name);
      // A named parameter that the description lacks ends the chain too, but the links before it
      // stay in the result.
      if (!parameter)
        return _context.Warning("parameter %s as %s's multiplier not found", name->c_str(), _name);
      const Values link = GetNumbers<Channel>(*parameter);
      _context.Info("Retrieved parameter %s as %s's multiplier { value = %s }", name->c_str(), _name,
                    _context.PrintList(link).c_str());
      // Combines place by place and writes back into the same numbers, so each link builds on the
      // ones before.
      std::ranges::transform(values, link, values.begin(), combine);
    }
  }

  Context& _context;
  const Channel _channel;
  const char* const _name;
  Values _multiplier;
};

// Where the textures lie.

void TakeMappingOperator(Context& context) {
  using enum MappingOperator::Type;
  // The index is the code in the file. Codes 5 to 7 give none, and 8 means the same as 4.
  constexpr MappingOperator::Type ByCode[] = {
      ePlanar, eSpherical, eFiniteCylindrical,  eCubic, eInfiniteCylindrical, eNone,
      eNone,   eNone,      eInfiniteCylindrical};
  const std::string name = GetDriver(context, "MappingOperator");
  if (name.empty()) return;
  const Parameter* const parameter = context.FindShaderParameter(name);
  if (!parameter) return context.Warning("Parameter %s as MappingOperator not found", name.c_str());
  const float code = parameter->type == Parameter::eFloat ? GetWholeNumber(*parameter) : 0;
  // The range is tested as a float, because converting one that doesn't fit into an int is
  // undefined. NaN fails the test as well and gives none.
  context.SetMappingOperator(code >= 0 && code < std::size(ByCode) ? ByCode[static_cast<int>(code)] : eNone);
}

// In millimetres, of the first image that the description names.
std::array<float, 2> GetTextureSize(Context& context) {
  constexpr float Inch = 25.4f;
  std::array<float, 2> size = {1, 1};
  for (const Parameter& parameter : context.description.parameters) {
    const std::optional<Picture> picture = FindPicture(parameter.text);
    // The first picture that can be read ends the search, even if it doesn't tell its pixel size.
    // The size then stays 1 by 1.
    if (!picture) continue;
    // The resolution is cut to whole dots per inch before it is used. A pixel size of 0.25 gives
    // 101.6, cut to 101, so 202 pixels make 50.8 millimetres and not 50.5. Above 25.4 millimetres
    // a pixel gives 0 dots, and the size isn't updated.
    const float dotsPerInch = picture->pixelSize > 0 ? std::trunc(Inch / picture->pixelSize) : 0;
    if (dotsPerInch > 0) size = {picture->width * Inch / dotsPerInch, picture->height * Inch / dotsPerInch};
    context.Info("Size updated to ( %.3f, %.3f) thanks to %s", size[0], size[1], parameter.name.c_str());
    break;
  }
  return size;
}

// One parameter for all the numbers, or one for each.
void TakePlacement(Context& context, const char* title, std::span<float> numbers,
                   float read(const Parameter&)) {
  const std::string key = std::string("Mapping") + title + ".ParameterValue", value = context.Get(key);
  if (value.empty()) return context.Info("%s defaulted to %s", title, context.PrintList(numbers).c_str());
  const std::vector names = GetWords(value, numbers.size());
  if (names.empty())
    return context.Error("Error while parsing configuration { catalog = %s, key = %s, value = %s }",
                         context.catalog.c_str(), key.c_str(), value.c_str());
  const Parameter* const first = context.FindShaderParameter(names.front());
  const Parameter* const last = context.FindShaderParameter(names.back());
  // Both names must be found; if one is missing, neither number changes.
  if (!first || !last) {
    const std::string missing = names.size() == 1 ? names[0] : "( " + names[0] + ", " + names[1] + " )";
    return context.Warning("Parameter %s as Mapping%s not found", missing.c_str(), title);
  }
  // With a single name first and last are the same parameter, so both numbers get its value. With
  // two names each number gets its own.
  numbers.front() = read(*first);
  numbers.back() = read(*last);
  context.Info("%s updated to %s", title, context.PrintList(numbers).c_str());
}

void TakePlacement(Context& context) {
  constexpr float MinExtent = 0.0001f;
  const std::array size = GetTextureSize(context);
  // Starts from a fresh placement, not from what the first pass has set, and is written at the end
  // even if the catalog names no parameter here.
  TranslationContext::Placement placement;
  TakePlacement(context, "Flip", placement.flip,
                [](const Parameter& flip) { return GetScalarValue(flip) > 0 ? -1.0f : 1.0f; });
  TakePlacement(context, "Scale", placement.scale, GetScalarValue);
  TakePlacement(context, "Offset", placement.offset, GetScalarValue);
  TakePlacement(context, "Rotation", placement.rotation, GetScalarValue);
  // The offsets below are divided by the scale as it was read, so a copy is taken before Rescale
  // works on the placement.
  const TranslationContext::Placement given = placement;
  context.Rescale(placement, size);
  // Turns an offset into a share of the scaled picture: 25 with a size of 50 and a scale of 2
  // becomes 0.25. The lower limit keeps a scale of 0 from dividing by zero.
  for (int i = 0; i < 2; ++i) placement.offset[i] /= std::max(MinExtent, size[i] * given.scale[i]);
  context.Info("Offset computed for OVL { previous = %s, next = %s }", context.Print(given.offset).c_str(),
               context.Print(placement.offset).c_str());
  context.SetPlacement(placement);
}

void TakeWraps(Context& context) {
  const std::string uValue = GetDriver(context, "Sampler.texCoordUWrap"),
                    vValue = GetDriver(context, "Sampler.texCoordVWrap");
  // Wrapping is taken for both directions or for neither. With only one key the sampler of the
  // first pass stays as it is.
  if (uValue.empty() || vValue.empty()) return;
  const std::vector uName = GetWords(uValue, 1), vName = GetWords(vValue, 1);
  if (uName.empty() || vName.empty())
    return context.Error("Error while parsing configuration for wrapping { catalog = %s }",
                         context.catalog.c_str());
  const Parameter* const u = context.FindShaderParameter(uName[0]);
  const Parameter* const v = context.FindShaderParameter(vName[0]);
  if (!u || !v)
    return context.Warning("Parameter ( %s, %s ) as Wrapping Mode not found", uName[0].c_str(),
                           vName[0].c_str());
  // Only a float of at least 1 repeats. 0.9 is cut to 0 and clamps, as does a parameter of another
  // type.
  const auto read = [](const Parameter& repeat) {
    return repeat.type == Parameter::eFloat && GetWholeNumber(repeat) > 0 ? Wrapping::eRepeat
                                                                          : Wrapping::eClampToEdge;
  };
  QORPhysicalMaterialTools::SetTexCoordUWrapMode(&context.material, read(*u));
  QORPhysicalMaterialTools::SetTexCoordVWrapMode(&context.material, read(*v));
  context.Info("Wrapping updated to ( %d, %d )", read(*u), read(*v));
}

}  // namespace

void TranslateActualValues(const TranslationContext& context) {
  context.Info("=============== ACTUAL VALUES ===============");
  TakeAlphaMode(context);
  for (const TranslatedLayer& layer : TranslatedLayers) TakeLayer(context, layer);
  for (const auto& [title, map] : TranslatedMaps) TakeMap(context, title, map);
  // Each channel gets its own object, so a tint or multiplier can't carry over to the next one.
  const auto take = [&](auto channel) { ChannelTranslation(context, channel).Run(); };
  ForEach<ParameterFloat::Type>(take);
  ForEach<ParameterFloat3::Type>(take);
  TakeMappingOperator(context);
  TakePlacement(context);
  TakeWraps(context);
}
