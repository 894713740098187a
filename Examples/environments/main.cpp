// Tells what the predefined environments and styles are made of.
//   environments --list        a line for each field: name, block, field and value, separated by tabs
//   environments --dump NAME   the source text that builds an environment

#include <iostream>
#include <sstream>
#include <string>

#include "System/QORHolder.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "environment/QORVisStyle.h"
#include "environment/QORVisStyleFactory.h"

namespace {

using Environment = QORVisInfiniteEnvironment;
using Bag = QORVisParameters;

// Puts commas between the numbers: the separator is empty the first time and a comma from then on.
// The plus promotes small types, so an unsigned char or a bool comes out as a number and not as a
// character: Join(true, 0.5f) gives "1,0.5".
template <class... Numbers>
std::string Join(Numbers... numbers) {
  std::ostringstream text;
  const char* separator = "";
  ((text << std::exchange(separator, ",") << +numbers), ...);
  return text.str();
}

// The first branch that fits the type is compiled, so a type is known by its members before it is
// compared by name. Whatever is left must be something that Join can print as a number. Textures
// and matrices are told in a word, not by their contents.
template <class T>
std::string Text(const T& value) {
  if constexpr (requires { value.Red(); })
    return Join(value.Red(), value.Green(), value.Blue(), value.Alpha());
  else if constexpr (requires { value.z; })
    return Join(value.x, value.y, value.z);
  else if constexpr (std::same_as<T, QORString>)
    return value.CastToCharPtr();
  else if constexpr (std::same_as<T, IVisTexturePtr>)
    return value ? "loaded" : "";
  else if constexpr (std::same_as<T, QOR4x4Matrix>)
    return value.IsIdentity() ? "identity" : "turned";
  else
    return Join(value);
}

// Of the types that presets use.
std::string Text(const Bag& bag, const char* name) {
  // A bag does not tell the type of a parameter, so the getters are tried in turn and the first
  // that succeeds decides. Their order is thus part of the output. States and options get a word
  // in front, which keeps them apart from plain numbers; "?" stands for a type that none of them
  // reads.
  QORMathVector2Df scale, offset;
  unsigned option;
  if (float value; SUCCEEDED(bag.GetParamValue(name, value))) return Text(value);
  if (int state; SUCCEEDED(bag.GetParamState(name, state))) return "state " + Text(state);
  if (QORVisColorf color; SUCCEEDED(bag.GetParamColor(name, color))) return Text(color);
  if (QORString file; SUCCEEDED(bag.GetParamTexture(name, file))) return Text(file);
  if (bool on; SUCCEEDED(bag.GetParamShaderOption(name, on, option))) return "option " + Join(on, option);
  if (float turn; SUCCEEDED(bag.GetParamUVTransfo(name, scale, offset, turn)))
    return Join(scale.x, scale.y, offset.x, offset.y, turn);
  return "?";
}

// Writes the lines for one environment or style, whose name starts each of them.
struct Lister {
  void Line(const std::string& block, const std::string& field, const std::string& value) const {
    std::cout << name.CastToCharPtr() << '\t' << block << '\t' << field << '\t' << value << '\n';
  }

  // Goes by the block's own table of fields, so a field added there shows up here without a
  // change.
  void Fields(const std::string& title, QORVisEnvBlock& block) const {
    for (const QORVisField& field : block.Fields()) {
      // A field holds a pointer to one of several types, and the visitor is compiled for each of
      // them. A type new to the fields therefore needs a Text that takes it.
      std::visit(
          [&]<class T>(T* value) {
            // A bag has a line for each parameter, with the key after a dot, as in member.key.
            // Names are asked for by index until that fails, so an empty bag gives no line.
            if constexpr (std::same_as<T, Bag>) {
              QORString key;
              for (unsigned i = 0; SUCCEEDED(value->GetParamName(i, key)); ++i)
                Line(title, field.member + ('.' + Text(key)), Text(*value, key.CastToCharPtr()));
            } else {
              Line(title, field.member, Text(*value));
            }
          },
          field.value);
    }
  }

  // The block, if the getter has one.
  template <class Block>
  bool List(const std::string& title, auto get) const {
    // Starts from a default block, which the getter fills. The class of the block tells the getter
    // what is wanted, so asking for a class that the environment does not hold fails and writes
    // nothing.
    Block block;
    if (FAILED(get(block))) return false;
    Fields(title, block);
    // A block without fields still gets a line, with field and value empty, as its presence is
    // what there is to tell.
    if (block.Fields().empty()) Line(title, "", "");
    return true;
  }

  QORString name;
};

// Each class of which an environment has at most one block, with its getter; and the other classes.
// clang-format off
#define SINGLE_BLOCKS(X) \
  X(QORVisPlaneEnvData, GetPlaneData) \
  X(QORVisPlaneShaderEnvData, GetPlaneTextureData) \
  X(QORVisPlaneFacticeCatcherEnvData, GetPlaneTextureData) \
  X(QORVisPlaneInvisibleEnvData, GetPlaneTextureData) \
  X(QORVisUniformGIEnvData, GetGlobalIlluminationData) \
  X(QORVisFacticeLightsGIEnvData, GetGlobalIlluminationData) \
  X(QORVisSSAOData, GetAmbOcclusionData) \
  X(QORVisVoxelAOData, GetAmbOcclusionData) \
  X(QORVisHQAOData, GetAmbOcclusionData) \
  X(QORVisIBLData, GetSkyLightingData) \
  X(QORVisProceduralIBLData, GetSkyLightingData) \
  X(QORVisSSRData, GetReflectedLightingData) \
  X(QORVisBloomBasicData, GetBloomData) \
  X(QORVisDOFBokehData, GetDOFData) \
  X(QORVisDOFShaderData, GetDOFData) \
  X(QORVisVignettingPhotographicData, GetVignettingData) \
  X(QORVisMotionBlurCameraMotionData, GetMotionBlurData) \
  X(QORVisExposureFixData, GetExposureData) \
  X(QORVisExposureAutomaticBasicData, GetExposureData) \
  X(QORVisExposureAutomaticHistogramData, GetExposureData) \
  X(QORVisToneMappingReinhardData, GetToneMappingData) \
  X(QORVisToneMappingFilmicALUData, GetToneMappingData) \
  X(QORVisToneMappingPhotographicData, GetToneMappingData) \
  X(QORVisGammaCorrectionData, GetGammaCorrectionData) \
  X(QORVisColorGradingLUTData, GetColorGradingData) \
  X(QORVisColorGradingSMHData, GetColorGradingData) \
  X(QORVisMediaSkyScatteringData, GetMediaData)
// No getter is named, as these are either read by index in ListEnvironment or listed with their
// defaults alone. The empty argument lets both lists go through the same macro.
#define OTHER_BLOCKS(X) \
  X(QORVisLightEnvData, ) \
  X(QORVisSunEnvData, ) \
  X(QORVisRealisticSunEnvData, ) \
  X(QORVisRealisticMoonEnvData, ) \
  X(QORVisBackgroundEnvData, ) \
  X(QORVisUniformBackgroundEnvData, ) \
  X(QORVisSkyEnvData, ) \
  X(QORVisTexturedBackgroundEnvData, ) \
  X(QORVisShaderBackgroundEnvData, ) \
  X(QORVisTextured2DBackgroundEnvData, ) \
  X(QORVisRealisticSkyEnvData, ) \
  X(QORVisCloudEnvData, ) \
  X(QORVisEnvMapData, ) \
  X(QORVisGlowingData, ) \
  X(QORVisEffectData, )
// clang-format on

void ListDefaults() {
  // Stands in the column of the name, so the defaults can be told from real environments and
  // compared with them.
  const Lister out{"(default)"};
// The getter reports success without touching the block, so List writes the values from the
// block's constructor. The name of the getter in the lists is ignored here.
#define LIST_DEFAULT(Block, getter) out.List<Block>(#Block, [](Block&) { return S_OK; });
  SINGLE_BLOCKS(LIST_DEFAULT);
  OTHER_BLOCKS(LIST_DEFAULT);
}

void ListEnvironment(const QORString& name) {
  const QORHolder<Environment> env(QORVisInfiniteEnvironmentFactory::Create(name));
  // A name that the factory cannot build is passed over without a message, and the list goes on.
  if (!env) return;
  const Lister out{name};
  // Belongs to the environment, which the holder keeps until the end of the function.
  const QORVisInfiniteEnvironmentExtendedData& data = *env->GetExtendedData();
  out.Line("Environment", "OverloadBg", Text(data.GetOverloadBg()));
  out.Line("Environment", "OverloadBgColor", Text(data.GetOverloadBgColor()));
  out.Line("Environment", "OverloadLights", Text(data.GetOverloadLights()));
  out.Line("Environment", "OverloadGlobalIllumination",
           Text(data.GlobalLighting().GetOverloadGlobalIllumination()));
  // The index in the extended data and the one for the getters of the environment are the same, so
  // the sizes here bound the calls below.
  for (unsigned i = 0; i < data.Lights().size(); ++i) {
    const std::string title = "Light" + Text(i);
    out.Line(title, "type", Text(env->GetLightType(i)));
    // The same light is asked for twice, first as a light and then as a sun. The second adds lines
    // under "Light0.Sun" if the light is one.
    out.List<QORVisLightEnvData>(title, [&](auto& b) { return env->GetLightData(i, b); });
    out.List<QORVisSunEnvData>(title + ".Sun", [&](auto& b) { return env->GetSunData(i, b); });
  }
  for (unsigned i = 0; i < data.Backgrounds().size(); ++i) {
    const std::string title = "Background" + Text(i);
    // As with the lights: the common part first, then each kind of background under a title of its
    // own. Kinds that do not fit fail in their getter and leave no line.
    out.List<QORVisBackgroundEnvData>(title, [&](auto& b) { return env->GetBackgroundData(i, b); });
    out.List<QORVisUniformBackgroundEnvData>(title + ".Uniform",
                                             [&](auto& b) { return env->GetUniformBackgroundData(i, b); });
    out.List<QORVisSkyEnvData>(title + ".Sky", [&](auto& b) { return env->GetSkyData(i, b); });
    out.List<QORVisTexturedBackgroundEnvData>(title + ".Textured",
                                              [&](auto& b) { return env->GetTexturedBackgroundData(i, b); });
    out.List<QORVisShaderBackgroundEnvData>(title + ".Shader",
                                            [&](auto& b) { return env->GetShaderBackgroundData(i, b); });
  }
// Here the getter from the list is called. Several classes share one, such as the three for
// exposure, and the type of b tells them apart.
#define LIST_HELD(Block, getter) out.List<Block>(#Block, [&](Block& b) { return env->getter(b); });
  SINGLE_BLOCKS(LIST_HELD);
}

void ListStyle(const QORString& id) {
  const QORHolder<QORVisStyle> style(QORVisStyleFactory::Create(id));
  if (!style) return;
  const Lister out{id};
  // One block serves for all effects, filled anew in each round, and the first index that fails
  // ends the loop.
  QORVisEffectData effect;
  for (unsigned i = 0; SUCCEEDED(style->GetEffectData(i, effect)); ++i)
    out.Fields("Effect" + Text(i), effect);
  // Modifiers tell nothing but what they do.
  const QORHolder<QORVisInfiniteEnvironmentExtendedData> data(
      QORVisInfiniteEnvironmentExtendedData::Create());
  // The style is applied to fresh data, so the modifiers found there afterwards come from the
  // style alone.
  style->ApplicateOverload(*data);
  for (unsigned i = 0; i < data->BgColorModifierNum(); ++i) {
    // A new sample for each modifier, so that their effects do not add up. Its channels differ,
    // which shows a change in one of them or a swap. The field names the sample and the value is
    // what became of it; the two are equal if the modifier leaves the colour alone.
    QORVisColorf color(0.2f, 0.4f, 0.8f, 1);
    data->BgColorModifier(i)->Apply(color);
    out.Line("Modifier" + Text(i), "0.2,0.4,0.8,1", Text(color));
  }
}

// With those that no application offers.
QORListValQORString Complete(QORListValQORString names, std::initializer_list<const char*> unlisted) {
  // Names that are offered after all appear twice at first, and the next step removes the second.
  // The list is returned by value, which lets the loops in main run over the result directly.
  for (const char* const name : unlisted) names.Append(name);
  names.RemoveDuplicates();
  return names;
}

}  // namespace

int main(int argc, char** argv) {
  // The number of arguments is checked first, as argv[1] may be missing.
  if (argc == 2 && argv[1] == std::string("--list")) {
    ListDefaults();
    // The defaults come first, then the environments, then the styles. A name that yields nothing
    // does not change the exit code, which is 0 once the list is through.
    for (const QORString& name :
         Complete(QORVisInfiniteEnvironmentFactory::GetPredefinedList("All"),
                  {"Neutral", "DefaultGrid", "DarkBlueForTKZ", "Heat", "OutdoorOVL", "WhiteExperience"}))
      ListEnvironment(name);
    for (const QORString& id :
         Complete(QORVisStyleFactory::GetPredefinedList("All"), {"Parchment", "ColorBoost"}))
      ListStyle(id);
    return 0;
  }
  // Without --dump and a name the holder gets null, and so it does if nothing can be created by
  // that name. Both lead past the block to the usage text and the exit code 2.
  if (const QORHolder<Environment> env(
          argc == 3 && argv[1] == std::string("--dump") ? Environment::Create(argv[2]) : nullptr);
      env) {
    QORUnicodeString code;
    env->DumpCCode(code);
    std::cout << code.ConvertToChar();
    return 0;
  }
  std::cerr << "usage: environments --list | --dump NAME\n";
  return 2;
}
