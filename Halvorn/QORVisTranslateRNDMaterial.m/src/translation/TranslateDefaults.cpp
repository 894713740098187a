// The first pass: the keys "….DefaultValue" of the catalog.
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "geometry/QOR4x4Matrix.h"
#include "materialmodels/QORPhysicalMaterialTools.h"
#include "translation/TranslationContext.h"

using namespace KLT;

namespace {

using Context = const TranslationContext;

std::string GetDefault(Context& context, const std::string& name) {
  return context.Get(name + ".DefaultValue");
}

// Goes by whether the catalog has a text for the key.
const char* How(const std::string& value) {
  return value.empty() ? "defaulted" : "updated";
}

// The file along the search paths; the name as it is when there is none.
QORUnicodeString ResolveTexturePath(Context& context, QORUnicodeString name) {
  struct Place {
    const char* name;
    QORUnicodeString directories;
  };
  // The search paths are read from the environment once, at the first call, and kept until the
  // process ends, so later changes to the variables have no effect.
  static const auto* const places = new std::array<Place, 3>{{{"graphic", QORGetEnv("QORGraphicPath")},
                                                              {"startup", QORGetEnv("QORStartupPath")},
                                                              {"install", QORGetEnv("QORInstallPath")}}};

  context.Info("Resolving %s ...", name.ConvertToChar());
  name.ReplaceSubString("\\\\?\\", "");
  // The order is the priority: a file in the graphic path hides one of the same name in the
  // startup or install path. Variables without a value are skipped.
  for (const auto& [place, directories] : *places) {
    if (directories.IsEmpty()) continue;
    const QORUnicodeString found = QORFindPath(name, directories);
    if (!found.IsEmpty()) {
      context.Info("Found into %s path : %s { path = %s }", place, found.ConvertToChar(),
                   directories.ConvertToChar());
      return found;
    }
    context.Info("Not found into %s path { path = %s }", place, directories.ConvertToChar());
  }
  // An unresolved name isn't an error here. The caller still enables the map and hands the name to
  // the material.
  return name;
}

void TakeLayer(Context& context, const TranslatedLayer& layer) {
  const std::string value = GetDefault(context, layer.name);
  // Only these three words, in lower case, switch a layer on; others and a missing key switch it
  // off. The setter is called either way, so the layer has a definite state before the second
  // pass.
  const bool on = value == "on" || value == "true" || value == "yes";
  (context.material.*layer.set)(on);
  context.Info("%s %s to %s", layer.name, How(value), on ? "<activated>" : "<deactivated>");
}

void TakeMap(Context& context, const char* name, ParameterMap::Type map) {
  QORUnicodeString path(GetDefault(context, name));
  // "none" and a missing key end alike: the path is empty, the map is switched off, and no path is
  // set.
  if (path == "none") path = {};
  // A path that exists as it stands is taken as it is. The search paths are only tried for one
  // that doesn't.
  if (!path.IsEmpty() && !ZMOSysPath(path).Exists()) path = ResolveTexturePath(context, path);
  const bool isSet = SUCCEEDED(context.material.SetParameterEnabled(map, !path.IsEmpty()));
  if (path.IsEmpty()) return context.Report(isSet, "%s defaulted to <none>", name);
  context.Report(SUCCEEDED(context.material.SetParameter(map, path.ConvertToChar())) && isSet,
                 "%s updated to %s", name, path.ConvertToChar());
}

// All of the key's numbers, or else this one in each place.
template <class Channel>
Numbers<Channel> GetWholeOr(Context& context, const std::string& key, float otherwise) {
  // The numbers have no values yet, so they must be either read or filled. The fill covers all
  // places, and nothing of a list that was read in part remains.
  Numbers<Channel> numbers;
  const std::string text = context.Get(key);
  const bool isRead = context.ReadNumbers(text, numbers);
  if (!text.empty()) context.Report(isRead, "Lookup %s : %s", key.c_str(), text.c_str());
  if (!isRead) numbers.fill(otherwise);
  return numbers;
}

template <class Channel>
void TakeChannel(Context& context, Channel channel) {
  const std::string name = GetName(channel), text = GetDefault(context, name);
  // Without a default the whole channel is left alone: its value, mode and modifier stay as the
  // material had them.
  if (text.empty()) return context.Warning("No default defined for %s", name.c_str());
  Numbers<Channel> value = {};
  const bool isRead = context.ReadNumbers(text, value);
  context.SetValue(channel, value, isRead);
  context.SetMode(channel, ParameterMode::eScalar);
  // A missing or unreadable key gives the neutral numbers, 1 for the multiplier and 0 for the
  // addend.
  const std::array multiplier = GetWholeOr<Channel>(context, name + ".DefaultM", 1);
  context.SetModifier(channel, multiplier, GetWholeOr<Channel>(context, name + ".DefaultA", 0));
}

void TakeMappingOperator(Context& context) {
  const std::string word = GetDefault(context, "MappingOperator");
  // The catalog writes the operator with a leading e that the lookup doesn't want: "ePlanar" is
  // looked up as "Planar". The test for the letter also protects substr, which would throw on an
  // empty word.
  context.SetMappingOperator(word.starts_with('e') ? FromName(word.substr(1), MappingOperator::eNone)
                                                   : MappingOperator::eNone);
}

void TakePlacement(Context& context) {
  TranslationContext::Placement placement;
  const auto take = [&](const char* name, std::span<float> numbers) {
    const std::string text = GetDefault(context, std::string("Mapping") + name);
    // A missing key counts as read, so the numbers keep the defaults of the placement and no
    // failure is reported.
    const bool isRead = text.empty() || context.ReadNumbers(text, numbers);
    context.Report(isRead, "%s %s to %s", name, How(text), context.PrintList(numbers).c_str());
  };
  take("Flip", placement.flip);
  take("Scale", placement.scale);
  take("Offset", placement.offset);
  take("Rotation", placement.rotation);
  // Must follow the four readings, since it works on the placement as a whole. No picture is
  // consulted here, so the size is 1 by 1, while the second pass uses the real one.
  if (context.Get("MappingScale.DefaultValueSemantic") == "WEQ") context.Rescale(placement, {1, 1});
  context.SetPlacement(placement);
}

void TakeObjectTransformation(Context& context) {
  // Three vectors of three numbers each, starting as the identity. Without the key this identity
  // is set on the material all the same, which replaces an earlier transformation.
  float n[] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  if (const std::string text = GetDefault(context, "MappingTransformation"); !text.empty()) {
    const bool isRead = context.ReadNumbers(text, n);
    context.Report(isRead, "3D Transformation updated to %s %s %s", context.Print({n, 3}).c_str(),
                   context.Print({n + 3, 3}).c_str(), context.Print({n + 6, 3}).c_str());
  }
  const QOR4x4Matrix matrix(QORMathVectorf(n), QORMathVectorf(n + 3), QORMathVectorf(n + 6),
                            QORMathVectorf(0, 0, 0));
  context.Report(SUCCEEDED(context.material.SetObjectTransformation(matrix)), "ObjectTransformation updated");
}

void TakeBorderColor(Context& context, QORVisColorf& color) {
  constexpr char Key[] = "Sampler.borderColor.DefaultValue";
  const std::string text = context.Get(Key);
  // Reads into an array of its own, so the colour changes only when all four numbers could be
  // read. Otherwise the sampler keeps its own colour.
  if (float c[4]; context.ReadNumbers(text, c))
    color = {c[0], c[1], c[2], c[3]};
  else if (!text.empty())
    return context.Warning("Could not parse %s : %s", Key, text.c_str());
  context.Info("Sampler Border Color %s to %s", How(text), context.Print({color.RGBA(), 4}).c_str());
}

void TakeSampler(Context& context) {
  TextureSampler sampler;
  // A missing key and an unknown word differ: the first keeps what the new sampler holds, the
  // second sets the fallback, which is none for filters and repeat for wrapping.
  const auto take = [&](const char* key, const char* title, auto& field, auto unknown) {
    const std::string word = GetDefault(context, std::string("Sampler.") + key);
    if (!word.empty()) field = FromName(word, unknown);
    context.Info("Sampler %s %s to %s", title, How(word), GetName(field));
  };
  take("minFilter", "Min Filter", sampler.minFilter, Filtering::eNone);
  take("magFilter", "Mag Filter", sampler.magFilter, Filtering::eNone);
  take("mipFilter", "Mip Filter", sampler.mipFilter, Filtering::eNone);
  take("texCoordUWrap", "Wrap U", sampler.texCoordUWrap, Wrapping::eRepeat);
  take("texCoordVWrap", "Wrap V", sampler.texCoordVWrap, Wrapping::eRepeat);
  TakeBorderColor(context, sampler.borderColor);
  // The sampler goes to the material in one piece, so all fields must be filled before this call.
  // A result of 0 means that it failed.
  if (QORPhysicalMaterialTools::SetSampling(&context.material, &sampler) == 0)
    context.Error("Could not updated sampler");
}

}  // namespace

void TranslateDefaults(const TranslationContext& context) {
  context.Info("=============== DEFAULTS ===============");
  const std::string alphaMode = GetDefault(context, "AlphaMode");
  // A missing or unknown word gives the physical material's own mode.
  context.SetAlphaMode(FromName(alphaMode, AlphaMode::ePhysicalMaterial), How(alphaMode));
  for (const TranslatedLayer& layer : TranslatedLayers) TakeLayer(context, layer);
  for (const auto& [name, map] : TranslatedMaps) TakeMap(context, name, map);
  const auto take = [&](auto channel) { TakeChannel(context, channel); };
  ForEach<ParameterFloat::Type>(take);
  ForEach<ParameterFloat3::Type>(take);
  TakeMappingOperator(context);
  TakePlacement(context);
  TakeObjectTransformation(context);
  TakeSampler(context);
}
