/*
 * Holds the built-in quality presets as two tables, one row for a parameter and one column for a
 * look, and turns a column into a set of values. GetBuiltInPreset finds the columns of a preset in
 * BuiltIn, clears the set, fills it from Classic and, for path tracing modes, then from Traced.
 * The same rows also give the lists of parameter names and tell which parameters the moving view
 * may not change on its own. A change to a row therefore shows in the presets and in those answers
 * alike.
 */
#include "Presets.h"

#include <algorithm>
#include <array>
#include <span>

namespace {

// Fill treats Shared and Each alike: both views get the value of the row. The difference shows in
// IsSharedByBothViews, which makes the tools disable Shared parameters for the moving modes.
enum Scope {
  Shared,  // the moving view follows the still one
  Each,    // both views have the value, and either may be given another
  Moving   // for the moving view, in place of the row above
};

// A null value is the parameter's default.
struct Row {
  const char* parameter;
  Scope scope;
  // A row may give fewer than six values, and the rest are null. FXAAQuality has four, so Default
  // and Immersive leave it at its default; a row without values is there for the lists of names.
  std::array<const char*, 6> values = {};
};

constexpr const char* No = "false";
constexpr const char* Yes = "true";
constexpr const char* Blur = "BlurWithEdgeDetectionFromZ";
constexpr const char* FineBlur = "BlurWithAccurateEdgeDetectionFromZAndNormal";

// A parameter that sets others stands before them.
// clang-format off
constexpr Row Classic[] = {
    //                                     Low     Medium    High      Ultra     Default   Immersive
    {"DLSS",                     Each},
    {"DLSSSharpening",           Each},
    {"AAFactor",                 Each,   {"None", "None",   "4",      "8",      "None",   "4"}},
    {"AAFactor",                 Moving, {"None", "None",   "None",   "4",      "None",   "4"}},
    {"SuperSamplingAA",          Each},
    {"UseAAOnSSAO",              Each,   {No,     No,       No,       Yes,      No,       No}},
    {"PostProcessAA",            Each,   {"None", "FXAA",   "FXAA",   "TAA",    "None",   "None"}},
    {"PostProcessAA",            Moving, {"None", "None",   "FXAA",   "FXAA",   "None",   "None"}},
    {"FXAAQuality",              Each,   {"Fast", "Fast",   "High",   "Extreme"}},
    {"AllowOutline",             Each,   {Yes,    Yes,      Yes,      Yes,      Yes,      No}},
    {"AllowOutline",             Moving, {No,     No,       Yes,      Yes,      Yes,      No}},
    {"CullMinPixelSize",         Each,   {"8",    "4",      "2",      "0",      "2",      "4"}},
    {"CullMinPixelSize",         Moving, {"20",   "10",     "4",      "2",      "3",      "4"}},
    {"LODQuality",               Each,   {"4",    "1.5",    "0.5",    "0.1",    "0.5",    "2"}},
    {"LODQuality",               Moving, {"10",   "5",      "2",      "0.5",    "3",      "2"}},
    {"Occlusion",                Shared},
    {"OcclusionStrategy",        Shared, {"Fast", "Optimal"}},
    {"ForceCompiledPath",        Shared},
    {"TranspMode",               Shared},
    {"AllowGroundShadow",        Each,   {No,     Yes,      Yes,      Yes,      Yes,      Yes}},
    {"AllowInterObjShadow",      Each,   {No,     No,       Yes,      Yes,      Yes,      No}},
    {"AllowInterObjShadow",      Moving, {No,     No,       No,       Yes,      No,       No}},
    {"MaxShadowMapSize",         Each,   {"512",  "2048",   "4096",   "8192",   "8192",   "2048"}},
    {"UseBoundingBox",           Shared, {No,     Yes,      Yes,      Yes,      Yes,      Yes}},
    {"AllowTransparentShadow",   Each,   {No,     No,       No,       Yes,      No,       No}},
    {"AllowAreaLightShadows",    Each,   {No,     No,       No,       Yes,      No,       No}},
    {"ShadowFiltering",          Shared, {"PCF",  "ESM",    "ESM",    "PCSS",   "ESM",    "ESM"}},
    {"ShadowFilteringQuality",   Each,   {"Low",  "Medium", "High",   "Ultra",  "High",   "Medium"}},
    {"GroundReflMode",           Each,   {"None", "None",   "Mirror", "Mirror", "Mirror", "None"}},
    {"InterObjReflMode",         Each,   {"None", "None",   "None",   "SSR",    "None",   "None"}},
    {"SSRQuality",               Each,   {"Low",  "Low",    "Low",    "High",   "Low",    "Low"}},
    {"AllowSSAO",                Each,   {No,     Yes,      Yes,      Yes,      Yes,      No}},
    {"AllowSSAO",                Moving, {No,     No,       Yes,      Yes,      Yes,      No}},
    {"AOMode",                   Each,   {"SSAO", "SSAO",   "HBAO",   "HBAO",   "SSAO",   "SSAO"}},
    {"SSAOMaxSampling",          Each,   {"8",    "16",     "32",     "64",     "64",     "8"}},
    {"SSAOMaxSampling",          Moving, {"8",    "8",      "16",     "32",     "16",     "8"}},
    {"AOBlurMode",               Each,   {"None", Blur,     FineBlur, FineBlur, FineBlur, "None"}},
    {"SSAOMaxBlurLevel",         Each,   {"0",    "5",      "10",     "10",     "10",     "0"}},
    {"SSAOMaxBlurLevel",         Moving, {"0",    "0",      "5",      "10",     "5",      "0"}},
    {"HQAOCacheSize",            Shared},
    {"HQAOMinQuality",           Shared},
    {"HQAOMaxQuality",           Shared},
    {"HQAOSpecularShadows",      Shared},
    {"AllowDoF",                 Each,   {No,     No,       Yes,      Yes,      Yes,      No}},
    {"AllowBloom",               Each,   {No,     Yes,      Yes,      Yes,      Yes,      No}},
    {"MaxBloomQuality",          Each,   {"1",    "4",      "7",      "10",     "10",     "1"}},
    {"BloomMaxTexLvl",           Each},
    {"BloomMaxBlurNbPass",       Each},
    {"BloomMaxBlurSz",           Each},
    {"BloomMaxBlurNbSamples",    Each},
    {"EnableMultiColorCapping",  Shared, {Yes,    Yes,      Yes,      Yes,      Yes,      Yes}},
    {"DownsamplingFactor",       Shared},
    {"ShadingRate",              Each},
    {"MetallicFlakesQuality",    Shared, {"Low",  "Medium", "High",   "Ultra",  "Ultra",  "Medium"}},
    {"CloseupFlakesMode",        Shared},
    {"XriteNativeShader",        Shared},
    {"DepthMode",                Shared},
    {"DepthOffset",              Shared},
    {"DepthFlickeringReduction", Shared},
};

// Uses three of the six columns. The first also serves the presets that aren't made for path
// tracing, so High in GIStatic gets 256 samples per pixel, and in GIDynamic 1.
constexpr Row Traced[] = {
    //                                          GIStandard  GIOptInt  GIOptCaust
    {"SamplesPerPixel",               Each,   {"256",      "1024",   "1024"}},
    {"SamplesPerPixel",               Moving, {"1",        "1",      "1"}},
    {"TargetQuality",                 Each},
    {"SamplesPerFrame",               Each},
    {"EnableSampleLuminance",         Each,   {No,         Yes,      No}},
    {"MaxSampleLuminance",            Each,   {nullptr,    "50"}},
    {"GaussFiltering",                Each,   {Yes,        Yes,      Yes}},
    {"GaussSize",                     Each},
    {"GaussWeight",                   Each},
    {"Denoiser",                      Each},
    {"StartIteration",                Each},
    {"MaxPathDepth",                  Each,   {"8",        "12",     "16"}},
    {"MaxPathDepth",                  Moving, {"4",        "4",      "6"}},
    {"GlossyThreshold",               Each},
    {"RefractiveShadows",             Each,   {Yes,        Yes,      No}},
    {"LightTracing",                  Each},
    {"WavefrontCausticPhotons",       Each},
    {"WavefrontCausticPhotonsRadius", Each},
    {"FastSubsurfaceScattering",      Each},
    {"MultiLightOptimization",        Each,   {No,         Yes,      No}},
    {"SamplingDistribution",          Each},
    {"SamplingFactor",                Each},
    {"MinPathDepth",                  Each},
    {"PhotonMapVisualizationMode",    Each},
    {"EnableFinalGathering",          Each,   {No,         Yes,      No}},
    {"FinalNoOfPhotons",              Each},
    {"PathDepth",                     Each},
    {"PhotonRadius",                  Each},
    {"FinalProgressiveRefinement",    Each},
    {"PrecalculateIrradiance",        Each},
    {"Caustics",                      Each,   {nullptr,    nullptr,  "CausticPhotons"}},
    {"CausticNoOfPhotons",            Each,   {nullptr,    nullptr,  "500000"}},
    {"CausticPathDepth",              Each},
    {"CausticRadius",                 Each},
    {"CausticProgressiveRefinement",  Each},
    {"RayOffset",                     Each},
};
// clang-format on

// The columns of a preset in both tables.
struct Columns {
  // Several presets may share a column: Min is the same as Low, and Max the same as Ultra. The
  // three presets of the path tracer take column 4 of Classic, that of Default, and differ in
  // Traced alone.
  VisQuality::PresetID preset;
  int classic, traced;
};
constexpr Columns BuiltIn[] = {
    {VisQuality::Low, 0, 0},      {VisQuality::Min, 0, 0},       {VisQuality::Medium, 1, 0},
    {VisQuality::High, 2, 0},     {VisQuality::Ultra, 3, 0},     {VisQuality::Max, 3, 0},
    {VisQuality::Default, 4, 0},  {VisQuality::Immersive, 5, 0}, {VisQuality::GIStandard, 4, 0},
    {VisQuality::GIOptInt, 4, 1}, {VisQuality::GIOptCaust, 4, 2}};

// Writes one column into the set, from top to bottom. For the moving view the Moving row comes
// after the row of the same parameter and overwrites it: AAFactor in High is first set to 4 and
// then to None. The still view skips the second row and keeps 4.
void Fill(std::span<const Row> rows, int column, bool moves, VisQualityData& data) {
  for (const Row& row : rows) {
    // A null is skipped and not written as a default, so a null in a Moving row would leave the
    // still view's value in place.
    if (row.values[column] && (moves || row.scope != Moving))
      data.SetValue(row.parameter, row.values[column]);
  }
}

QORListValQORUnicodeString GetParameters(std::span<const Row> rows) {
  QORListValQORUnicodeString names;
  for (const Row& row : rows) {
    // A Moving row repeats the parameter of the row above it, so leaving it out keeps each name in
    // the list once.
    if (row.scope != Moving) names.Append(row.parameter);
  }
  return names;
}

}  // namespace

// For GIOptInt in GIDynamic, Classic is read at column 4 and Traced at column 1, both with the
// Moving rows: SamplesPerPixel becomes 1024 and then 1, and MaxPathDepth 12 and then 4. The same
// preset in Dynamic gives false.
bool GetBuiltInPreset(VisQuality::PresetID preset, VisQuality::RenderMode mode, VisQualityData& data) {
  // Disabled has no column; its values come from VisQualityData, whatever the mode.
  if (preset == VisQuality::Disabled) {
    data = VisQualityData::GetDisabledValues();
  } else {
    const auto columns = std::ranges::find(BuiltIn, preset, &Columns::preset);
    // The comparison relies on the presets of the path tracer being numbered from GIStandard on,
    // above the others in BuiltIn. Returning here leaves the set untouched, which
    // PresetTools::Find promises to its own callers.
    if (columns == std::end(BuiltIn) || (preset >= VisQuality::GIStandard && !VisQuality::IsGI(mode)))
      return false;
    const bool moves = mode == VisQuality::Dynamic || mode == VisQuality::GIDynamic;
    // Without clearing, parameters whose cell is null would keep what the caller had in the set
    // instead of their defaults.
    data = {};
    Fill(Classic, columns->classic, moves, data);
    if (VisQuality::IsGI(mode)) Fill(Traced, columns->traced, moves, data);
  }
  // Marks the groups with the preset asked for and not with its column, so Min stays Min although
  // its values are those of Low.
  data.GroupPresets.fill(preset);
  return true;
}

QORListValQORUnicodeString GetClassicParameters() {
  return GetParameters(Classic);
}

QORListValQORUnicodeString GetTracedParameters() {
  return GetParameters(Traced);
}

// Searching Classic is enough, as Traced has no Shared row; a parameter of the path tracer
// therefore gives false. So does a name that is in neither table.
bool IsSharedByBothViews(const QORUnicodeString& parameter) {
  return std::ranges::any_of(
      Classic, [&](const Row& row) { return row.scope == Shared && parameter == row.parameter; });
}
