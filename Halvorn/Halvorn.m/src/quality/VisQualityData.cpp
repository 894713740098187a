/*
 * Translates between the typed fields of a quality record and the texts under which presets store
 * them. One static table gives each parameter its name, byte offset, kind and text form; Find
 * looks a name up there, and Print and Parse convert the bytes at that offset. GetValue and
 * SetValue handle a few special names first, then the table, and take what is left for the name of
 * a group, whose preset sits in GroupPresets. Setting "DLSS" or "MaxBloomQuality" also changes
 * other fields, so the order in which a caller sets names can matter. ChangeValue and CopyValue
 * build on these two and compare texts, while HasSameValues compares the stored values themselves.
 */
#include "quality/VisQualityData.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <type_traits>

namespace {

using Text = QORUnicodeString;

// How a value reads as a text.
struct Form {
  // Negative, so it cannot be the index of a name. Parse takes it as the sign to leave the field
  // alone.
  static constexpr int Unchanged = -1;

  const char* format = nullptr;  // of a real
  VisQuality::Names names;       // of a choice
  const char* otherName = "";    // what a value without a name reads
  int otherValue = 0;            // what a text that is no name sets
};

// A row of the table. The member is reached by its byte offset from the start of VisQualityData,
// so one routine can serve members of different types; the kind says how to read the bytes.
struct Parameter {
  enum Kind { Flag, Signed, Unsigned, Real };

  // Enumerations and int32_t both end up as Signed. That does no harm to a choice, because Print
  // and Parse look at the names of the form before they tell the number kinds apart.
  template <class T>
  static constexpr Kind KindOf() {
    // Print, Parse and HasSameValues read and write everything but a bool as four bytes. A member
    // of another size would be cut short or would spill into its neighbour, so it must not
    // compile.
    static_assert(sizeof(T) == 4 || std::is_same_v<T, bool>);
    if (std::is_same_v<T, bool>) return Flag;
    if (std::is_same_v<T, float>) return Real;
    return std::is_same_v<T, uint32_t> ? Unsigned : Signed;
  }

  template <class T>
  T Load(const VisQualityData& data) const {
    T value;
    // Copying the bytes lets an enumeration be read as an int32_t without breaking the aliasing
    // rules that a cast pointer would break.
    std::memcpy(&value, reinterpret_cast<const char*>(&data) + offset, sizeof(T));
    return value;
  }
  // T decides how many bytes are written, so it must have the size of the member: bool for a Flag,
  // a four-byte type for the rest.
  template <class T>
  void Store(VisQualityData& data, T value) const {
    std::memcpy(reinterpret_cast<char*>(&data) + offset, &value, sizeof(T));
  }

  const char* name;
  size_t offset;
  Kind kind;
  Form form = {};
};

// In these lists the position of a name is the value that gets stored, so the order must follow
// the enumeration or number behind it. A new name belongs where its value is, not where it reads
// best.
constexpr const char* Booleans[] = {"false", "true"};
constexpr const char* SuperSamplings[] = {"None", "4x", "16x"};
constexpr const char* Strategies[] = {"Precise", "Optimal", "Fast"};
constexpr const char* Filterings[] = {"PCF", "ESM", "PCSS"};
constexpr const char* Levels[] = {"Low", "Medium", "High", "Ultra"};
// "High" is 1 here but 2 in Levels, so the two lists cannot stand in for each other.
constexpr const char* CoarseLevels[] = {"Low", "High"};
constexpr const char* AOModes[] = {"SSAO", "HBAO", "HQAO", "HQAO+IBL"};
constexpr const char* AOBlurs[] = {"None", "BlurWithEdgeDetectionFromZ",
                                   "BlurWithEdgeDetectionFromZAndNormal",
                                   "BlurWithAccurateEdgeDetectionFromZAndNormal"};
constexpr const char* Upscalings[] = {"Performance", "Balanced", "Quality", "UltraPerformance", "None"};
// Runs parallel to Levels: "Medium" is at index 1 and gives 0.7, "Ultra" at index 3 gives 1.
constexpr float DownsamplingOfLevel[] = {0.5f, 0.7f, 0.8f, 1};

Form Printed(const char* format) {
  return {format, {}};
}
// Without a third argument an unknown text leaves the field as it was; with 0 it resets the field
// to the first name. "OcclusionStrategy" keeps its value on a bad text, "SuperSamplingAA" falls
// back to "None".
Form Choice(VisQuality::Names names, const char* otherName, int otherValue = Form::Unchanged) {
  return {nullptr, names, otherName, otherValue};
}
// A value without a name reads as an empty text, which SetValue refuses, so such a value is not
// carried over by CopyValue. An unknown text that is not empty sets value 0.
template <class Enumeration>
Form Named() {
  return Choice(VisQuality::GetNames<Enumeration>(), "", 0);
}

// Offset and kind are taken from the member itself, so they follow when it moves or changes type.
// With no form given, the braces end in a bare comma and the form keeps its defaults.
#define Row(name, member, ...)                                                                        \
  {                                                                                                   \
#name, offsetof(VisQualityData, member), Parameter::KindOf < decltype(VisQualityData::member)>(), \
        __VA_ARGS__                                                                                   \
  }
// The member's name becomes the stored key. Renaming a member therefore cuts the link to values
// already stored, unless its row is changed to Row with the old name.
#define Plain(name, ...) Row(name, name, __VA_ARGS__)
#define Smoothing(name, ...) Row(name, AntiAliasing.name, __VA_ARGS__)
#define Traced(name, ...) Row(name, CorvanePrecise.name, __VA_ARGS__)

// Two rows, "DownsamplingFactor" and "GIDownsamplingFactor", point at the same member, so setting
// one changes what the other reads. A new Real row needs Printed, since Print passes the format on
// as it is.
std::span<const Parameter> GetParameters() {
  using Post = VisPostProcessAntialisingInfo;
  // Built once, on the first call, and constant from then on. The span and the pointers that Find
  // hands out stay valid for the rest of the run.
  static const Parameter parameters[] = {
      Smoothing(AAFactor),
      Smoothing(UseAAOnSSAO, Choice(Booleans, "true", 0)),
      Smoothing(SuperSamplingAA, Choice(SuperSamplings, "None", 0)),
      Smoothing(PostProcessAA, Choice(Post::TechniqueNames, "None", 0)),
      Smoothing(FXAAQuality, Choice(Post::QualityNames, "Default", Post::FXAA::Default)),
      Plain(AllowOutline),
      Plain(CullMinPixelSize),
      Plain(LODQuality, Printed("%.1f")),
      Plain(Occlusion),
      Plain(OcclusionStrategy, Choice(Strategies, "Precise")),
      Plain(ForceCompiledPath),
      Plain(TranspMode, Named<VisQuality::TransparencyMode>()),
      Plain(AllowGroundShadow),
      Plain(AllowInterObjShadow),
      Plain(MaxShadowMapSize),
      Plain(UseBoundingBox),
      Plain(AllowTransparentShadow),
      Plain(AllowAreaLightShadows),
      Plain(ShadowFiltering, Choice(Filterings, "PCF")),
      Plain(ShadowFilteringQuality, Choice(Levels, "Low")),
      Plain(GroundReflMode, Named<VisQuality::ReflectionMode>()),
      Plain(InterObjReflMode, Named<VisQuality::ReflectionMode>()),
      Plain(SSRQuality, Choice(CoarseLevels, "Low")),
      Plain(AllowSSAO),
      Plain(AOMode, Choice(AOModes, "SSAO")),
      Plain(SSAOMaxSampling),
      Plain(AOBlurMode, Choice(AOBlurs, AOBlurs[3], 0)),
      Plain(SSAOMaxBlurLevel),
      Plain(DLSS, Choice(Upscalings, "")),
      Plain(DLSSSharpening, Printed("%g")),
      Plain(HQAOCacheSize, Choice(CoarseLevels, "")),
      Plain(HQAOMinQuality, Choice(Levels, "")),
      Plain(HQAOMaxQuality, Choice(Levels, "")),
      Plain(HQAOSpecularShadows),
      Plain(AllowDoF),
      Plain(AllowBloom),
      Plain(MaxBloomQuality),
      Plain(BloomMaxTexLvl),
      Plain(BloomMaxBlurNbPass),
      Plain(BloomMaxBlurSz, Printed("%g")),
      Plain(BloomMaxBlurNbSamples, Printed("%g")),
      Plain(EnableMultiColorCapping),
      Plain(DownsamplingFactor, Printed("%.1f")),
      Row(GIDownsamplingFactor, DownsamplingFactor, Printed("%.1f")),
      Plain(ShadingRate, Named<VisQuality::ShadingRate>()),
      Plain(MetallicFlakesQuality, Named<VisQuality::MetallicFlakesQuality>()),
      Plain(CloseupFlakesMode),
      Plain(XriteNativeShader),
      Plain(DepthMode, Named<VisQuality::DepthMode>()),
      Plain(DepthOffset, Named<VisQuality::DepthOffset>()),
      Plain(DepthFlickeringReduction),
      Traced(SamplesPerPixel),
      Traced(TargetQuality),
      Traced(SamplesPerFrame),
      Traced(EnableSampleLuminance),
      Traced(MaxSampleLuminance, Printed("%.2f")),
      Traced(GaussFiltering),
      Traced(GaussSize, Printed("%.1f")),
      Traced(GaussWeight, Printed("%.1f")),
      Traced(Denoiser),
      Traced(StartIteration),
      Traced(MaxPathDepth),
      Traced(GlossyThreshold, Printed("%.2f")),
      Traced(RefractiveShadows),
      Traced(LightTracing),
      Traced(WavefrontCausticPhotons),
      Traced(WavefrontCausticPhotonsRadius, Printed("%.3f")),
      Traced(FastSubsurfaceScattering),
      Traced(MultiLightOptimization),
      Traced(SamplingDistribution, Named<VisQuality::DistributionMethod>()),
      Traced(SamplingFactor, Printed("%.2f")),
      Traced(MinPathDepth),
      Traced(PhotonMapVisualizationMode, Named<VisQuality::PhotonVisualizationMode>()),
      Traced(EnableFinalGathering),
      Traced(FinalNoOfPhotons),
      Traced(PathDepth),
      Traced(PhotonRadius, Printed("%.1f")),
      Traced(FinalProgressiveRefinement),
      Traced(PrecalculateIrradiance),
      Traced(Caustics, Named<VisQuality::CausticsMode>()),
      Traced(CausticNoOfPhotons),
      Traced(CausticPathDepth),
      Traced(CausticRadius, Printed("%.2f")),
      Traced(CausticProgressiveRefinement),
      Traced(RayOffset, Printed("%.3f")),
  };
  return parameters;
}

// Where a disabled value is not the default.
constexpr std::pair<const char*, const char*> DisabledValues[] = {{"LODQuality", "0"},
                                                                  {"GaussSize", "1"},
                                                                  {"GaussWeight", "1"},
                                                                  {"StartIteration", "1"},
                                                                  {"MaxPathDepth", "1"},
                                                                  {"GlossyThreshold", "1"},
                                                                  {"RefractiveShadows", "false"},
                                                                  {"LightTracing", "false"},
                                                                  {"FastSubsurfaceScattering", "false"},
                                                                  {"MinPathDepth", "1"},
                                                                  {"FinalNoOfPhotons", "1"},
                                                                  {"PathDepth", "1"},
                                                                  {"PhotonRadius", "1"},
                                                                  {"FinalProgressiveRefinement", "false"},
                                                                  {"PrecalculateIrradiance", "false"},
                                                                  {"Caustics", "CausticsModeNone"},
                                                                  {"CausticNoOfPhotons", "1"},
                                                                  {"CausticPathDepth", "1"},
                                                                  {"CausticRadius", "1"},
                                                                  {"CausticProgressiveRefinement", "false"},
                                                                  {"RayOffset", "0.001"}};

// The position of a group here is its index in GroupPresets. The path tracer's five groups must
// stay together at the end, from FirstTracedGroup on, because SetGroupValue fills from there to
// the end of the array.
constexpr const char* Groups[] = {"AntiAliasingGr",
                                  "OutlineViewmodeGr",
                                  "PixelCulling_LODGr",
                                  "TransparencyModeGr",
                                  "ShadowsGr",
                                  "ReflectionsGr",
                                  "GlobalIlluminationGr",
                                  "DepthOfFieldGr",
                                  "BloomGr",
                                  "CappingGr",
                                  "DownsamplingGr",
                                  "MaterialGr",
                                  "DepthGr",
                                  "CorvanePreciseGr",
                                  "CorvanePreciseAccumulationGr",
                                  "CorvanePreciseGIGr",
                                  "CorvanePreciseFinalGatheringGr",
                                  "CorvanePreciseCausticsGr"};
// A name added here without a longer GroupPresets would give an index past the end of that array.
static_assert(std::size(Groups) == VisQualityData().GroupPresets.size());
// The index of "CorvanePreciseGr" in Groups; it has to move along when a group is inserted before
// it.
constexpr int FirstTracedGroup = 13;
// Each stands for all groups of the path tracer.
constexpr const char* TracedAliases[] = {"GIAccumulativeSettingsGr",
                                         "GIGlobalIlluminationPreciseGr",
                                         "GIFinalGatheringGr",
                                         "GICausticsGr",
                                         "GIRayOffsetGr",
                                         "GILODGr",
                                         "GIReflectionsPreciseGr",
                                         "GIDownsamplingGr",
                                         "GIBloomGr",
                                         "GIShadowsGr",
                                         "GIOutlineViewmodeGr",
                                         "GIDepthOfFieldGr"};

bool IsTracedAlias(const Text& group) {
  return VisQuality::FindName(TracedAliases, group, -1) >= 0;
}

// Null is an ordinary answer: it makes GetValue and SetValue go on to try the name as that of a
// group.
const Parameter* Find(const Text& name) {
  for (const Parameter& parameter : GetParameters()) {
    if (name == parameter.name) return &parameter;
  }
  return nullptr;
}

Text Print(const Parameter& parameter, const VisQualityData& data) {
  const Form& form = parameter.form;
  if (parameter.kind == Parameter::Flag) return Booleans[parameter.Load<bool>(data)];
  // Must come before the tests of the number kinds, since a choice has a number kind too and would
  // otherwise be printed as its bare index.
  if (!form.names.empty())
    return VisQuality::GetName(form.names, parameter.Load<int32_t>(data), form.otherName);
  Text text;
  if (parameter.kind == Parameter::Signed) text.BuildFromNum(parameter.Load<int32_t>(data));
  if (parameter.kind == Parameter::Unsigned) text.BuildFromNum(parameter.Load<uint32_t>(data));
  // The format rounds, so the text can say less than the field: a "RayOffset" of 0.0001 under
  // "%.3f" reads "0.000".
  if (parameter.kind == Parameter::Real) text.BuildFromNum(parameter.Load<float>(data), form.format);
  return text;
}

// A text that is no number changes nothing.
template <class T>
void ParseNumber(const Parameter& parameter, const Text& text, VisQualityData& data) {
  // The comparison of the value with itself fails just for NaN, which would make HasSameValues
  // find a record different from itself. An infinity passes, and for integers the test is always
  // true.
  if (T value; text.ConvertToNum(&value) && value == value) parameter.Store(data, value);
}

void Parse(const Parameter& parameter, const Text& text, VisQualityData& data) {
  if (parameter.kind == Parameter::Flag) {
    // Unlike a bad number, a text other than "true" does change the field: it sets false.
    parameter.Store(data, text == "true");
  } else if (const Form& form = parameter.form; !form.names.empty()) {
    // The fallback of the form goes in as the answer for an unknown text, so a single test below
    // covers both the found name and the reset to a default.
    const int32_t value = VisQuality::FindName(form.names, text, form.otherValue);
    if (value != Form::Unchanged) parameter.Store(data, value);
  } else if (parameter.kind == Parameter::Real) {
    ParseNumber<float>(parameter, text, data);
  } else if (parameter.kind == Parameter::Unsigned) {
    ParseNumber<uint32_t>(parameter, text, data);
  } else {
    ParseNumber<int32_t>(parameter, text, data);
  }
}

// "AASetting" is one choice over supersampling and multisampling.
const char* PrintAASetting(const VisAntialiasingInfo& info) {
  switch (info.SuperSamplingAA) {
    case VisAntialiasingInfo::SSAA4x:
      // With 4x supersampling, a factor other than 4 reads as 2xMS. A factor of 1 thus prints as
      // "8x (4xSS, 2xMS)", and parsing that text gives a factor of 2.
      return info.AAFactor == 4 ? "16x (4xSS, 4xMS)" : "8x (4xSS, 2xMS)";
    case VisAntialiasingInfo::SSAA16x:
      // The multisampling factor is not shown here, and ParseAASetting sets it to 1 when it reads
      // this text.
      return "16x (16xSS)";
    case VisAntialiasingInfo::NoSSAA:
      if (info.AAFactor == 8) return "8x (8xMS)";
      if (info.AAFactor == 4) return "4x (4xMS)";
      if (info.AAFactor == 2) return "2x (2xMS)";
  }
  return "None";
}

// Looks just for the parts with "SS" and "MS" and ignores the total in front. "16x (4xSS, 4xMS)"
// gives SSAA4x and a factor of 4; "8x (8xMS)" gives NoSSAA and 8; "None", like any text without
// these parts, gives NoSSAA and 1.
void ParseAASetting(const Text& text, VisAntialiasingInfo& info) {
  const auto has = [&text](const char* part) { return text.FindPosition(part) >= 0; };
  info.SuperSamplingAA = has("4xSS")    ? VisAntialiasingInfo::SSAA4x
                         : has("16xSS") ? VisAntialiasingInfo::SSAA16x
                                        : VisAntialiasingInfo::NoSSAA;
  info.AAFactor = has("2xMS") ? 2 : has("4xMS") ? 4 : has("8xMS") ? 8 : 1;
}

}  // namespace

int VisQualityData::GetValue(const QORUnicodeString& name, QORUnicodeString& text) const {
  // Cleared first, so a caller that ignores the answer finds an empty text for an unknown name and
  // not what was there before.
  text = {};
  if (name == "AASetting") {
    text = PrintAASetting(AntiAliasing);
  } else if (name == "AAFactor" && AntiAliasing.AAFactor <= 1) {
    text = "None";
  } else if (const Parameter* const parameter = Find(name)) {
    text = Print(*parameter, *this);
  } else {
    VisQuality::PresetID preset;
    // Leaves before the conversion, so the text stays empty when the name is neither a parameter
    // nor a group.
    if (GetGroupValue(name, preset)) return 1;
    text = VisQuality::Convert(preset);
  }
  return 0;
}

int VisQualityData::SetValue(const QORUnicodeString& name, const QORUnicodeString& text) {
  // The repository reads a missing entry as an empty text, so this refusal is what keeps the
  // present value when nothing was stored.
  if (text.IsEmpty()) return 1;
  if (name == "AASetting") {
    ParseAASetting(text, AntiAliasing);
    return 0;
  }
  // This name can be set but not read: it has no row in the table, so GetValue answers 1 for it
  // and ChangeValue does not get as far as setting it.
  if (name == "AllowMirror") {
    GroundReflMode = text == "true" ? VisQuality::Mirror : VisQuality::NoReflection;
    return 0;
  }
  const Parameter* const parameter = Find(name);
  if (!parameter) {
    VisQuality::PresetID preset;
    // A text that names no preset becomes Invalid, the first value, and is stored for the group as
    // such.
    VisQuality::Convert(text, preset);
    return SetGroupValue(name, preset);
  }

  // Comes before the special cases below, which work from the value just stored.
  Parse(*parameter, text, *this);
  // "None" is no number, so Parse has left the old factor in place.
  if (name == "AAFactor" && text == "None") {
    AntiAliasing.AAFactor = 1;
  } else if (name == "DLSS") {
    using Technique = VisAntialiasingInfo::Technique;
    // The flag and the technique have to agree with the mode. Switching on replaces the technique
    // that was set; switching off clears it just when it is Upscaling, so that an FXAA stored
    // beside it survives.
    IsUpscaling = DLSS != Upscaling::None;
    Technique& technique = AntiAliasing.PostProcessAA;
    if (IsUpscaling)
      technique = Technique::Upscaling;
    else if (technique == Technique::Upscaling)
      technique = Technique::None;  // another one may have been stored beside it
  } else if (name == "MaxBloomQuality") {
    // Overwrites the four limits, so a limit that is to differ must be set after
    // "MaxBloomQuality".
    SetBloomQuality(MaxBloomQuality);
  } else if (parameter->offset == offsetof(VisQualityData, DownsamplingFactor)) {
    // The test by offset catches both names of the factor. The name of a level is no number, so
    // Parse has changed nothing, and "High" now gives 0.8; a number such as "0.6" is no level and
    // stays as parsed.
    if (const int level = VisQuality::FindName(Levels, text, -1); level >= 0)
      DownsamplingFactor = DownsamplingOfLevel[level];
  }
  return 0;
}

int VisQualityData::GetStoredValue(const QORUnicodeString& name, QORUnicodeString& text) const {
  const int result = GetValue(name, text);
  // In the disabled values the mode is Performance with upscaling off: GetValue answers
  // "Performance" there, this one "None".
  if (name == "DLSS" && !IsUpscaling) text = "None";
  return result;
}

bool VisQualityData::ChangeValue(const QORUnicodeString& name, const QORUnicodeString& text) {
  QORUnicodeString present;
  // Skipping an equal text keeps a "RayOffset" of 0.0001 when "0.000" comes in, and keeps bloom
  // limits set one by one when the same "MaxBloomQuality" arrives again.
  return GetStoredValue(name, present) == 0 && present != text && SetValue(name, text) == 0;
}

bool VisQualityData::CopyValue(const QORUnicodeString& name, const VisQualityData& source) {
  QORUnicodeString text;
  return source.GetStoredValue(name, text) == 0 && ChangeValue(name, text);
}

// A quality of 3 gives 3 levels, 3 passes, a size of 6 and 12 samples. A quality of 0 gives zeros,
// but still 2 samples because of the lower bound.
void VisQualityData::SetBloomQuality(int32_t quality) {
  MaxBloomQuality = quality;
  BloomMaxTexLvl = BloomMaxBlurNbPass = quality;
  BloomMaxBlurSz = 2.f * quality;
  BloomMaxBlurNbSamples = std::max(2.f, 4.f * quality);
}

const VisQualityData& VisQualityData::GetDisabledValues() {
  static const VisQualityData disabled = [] {
    VisQualityData data;
    // Parameters that DisabledValues leaves out keep their defaults. The answer of SetValue is not
    // looked at, so each name there must match a row of the table exactly.
    for (const auto& [name, text] : DisabledValues) data.SetValue(name, text);
    data.DLSS = Upscaling::Performance;  // not by its name, which would switch it on
    return data;
  }();
  return disabled;
}

int VisQualityData::GetDisabledValue(const QORUnicodeString& name, QORUnicodeString& text) {
  // Uses GetValue and not GetStoredValue, so "DLSS" answers its cheapest mode and not "None".
  return GetDisabledValues().GetValue(name, text);
}

int VisQualityData::GetGroupValue(const QORUnicodeString& group, VisQuality::PresetID& preset) const {
  // An alias answers with the preset of the first traced group alone, even if the others were
  // since set apart by their own names.
  const int index = IsTracedAlias(group) ? FirstTracedGroup : VisQuality::FindName(Groups, group, -1);
  preset = index < 0 ? VisQuality::Invalid : GroupPresets[index];
  return index < 0;
}

int VisQualityData::SetGroupValue(const QORUnicodeString& group, VisQuality::PresetID preset) {
  if (group.IsEmpty()) {
    // SetValue gets here with an empty name too, since no row of the table matches it.
    GroupPresets.fill(preset);
  } else if (IsTracedAlias(group)) {
    // Fills indices 13 to 17.
    std::fill(GroupPresets.begin() + FirstTracedGroup, GroupPresets.end(), preset);
  } else {
    const int index = VisQuality::FindName(Groups, group, -1);
    if (index < 0) return 1;
    GroupPresets[index] = preset;
  }
  return 0;
}

bool VisQualityData::HasSameValues(const VisQualityData& other) const {
  // IsUpscaling has no row in the table, so it must be compared by itself.
  return IsUpscaling == other.IsUpscaling && std::ranges::all_of(GetParameters(), [&](const Parameter& p) {
           if (p.kind == Parameter::Flag) return p.Load<bool>(*this) == p.Load<bool>(other);
           // Compared as numbers, so 0 and -0 are equal, which their bytes are not. The remaining
           // kinds, choices included, can be compared by their four bytes.
           if (p.kind == Parameter::Real) return p.Load<float>(*this) == p.Load<float>(other);
           return p.Load<uint32_t>(*this) == p.Load<uint32_t>(other);
         });
}

bool VisQualityData::operator==(const VisQualityData& other) const {
  // Takes each record by value and gives the left-out fields the same content in both copies, so
  // the originals stay untouched and HasSameValues can do the rest. PostProcessAA still counts:
  // two upscaling modes are equal, but a record that SetValue switched to upscaling differs from
  // one with another technique.
  const auto compared = [](VisQualityData data) {
    data.DLSS = {};
    data.DLSSSharpening = 0;
    data.HQAOCacheSize = {};
    data.HQAOMinQuality = data.HQAOMaxQuality = {};
    data.IsUpscaling = data.HQAOSpecularShadows = false;
    return data;
  };
  return compared(*this).HasSameValues(compared(other));
}
