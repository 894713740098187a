/*
 * Turns a name into a finished environment, and keeps the lists of names that can be offered.
 * Create has two paths: a name with the family prefix is built from a row of Photographs, another
 * one from the blocks of a preset. Both go through a Builder, which writes to the new environment.
 * The lists are made on first use by _Init, partly from the same rows, so a photograph is listed
 * and built from one table. The calls share that one Lists object, which also remembers the test
 * mode and whether the prototypes have been activated.
 */
#include "environment/QORVisInfiniteEnvironmentFactory.h"

#include <algorithm>
#include <map>
#include <string_view>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORIVisAddOns.h"
#include "environment/QORVisEnvironmentPresets.h"

namespace {

using Factory = QORVisInfiniteEnvironmentFactory;
using Env = QORVisInfiniteEnvironment;
using Block = QORVisPresetTable::Block;

// Starts the name of each photograph and is, by itself, the name of the preset that AddPhotograph
// applies to the whole family.
constexpr std::string_view FamilyPrefix = "OVL_";

// An environment of the "OVL_" family: a photograph on a dome, and what tunes its look.
struct Photograph {
  // The key of the row and the start of its texture file names, so spelling and case count:
  // interior_Kitchen_2 is found only with its capital K. It must stay the first field, because
  // Create writes Photograph{stem} by position.
  std::string_view stem;
  // A preset to start from, or null for none. Its backgrounds and lights are removed again; its
  // other settings stay unless a later step replaces them.
  const char* base = nullptr;
  // Puts the name on a further list once prototypes are activated. Create builds the environment
  // whatever this says.
  bool prototype = false;
  // Direction of the light that casts the shadows, by default straight along negative z. The rows
  // give vectors of about length 1: for exterior_parking the squares 0.49 + 0.23 + 0.28 add up to
  // 1.
  QORMathVectorf sun{0, 0, -1};
  bool shadows = true;
  unsigned shadowBlur = 128, shadowMap = 3;
  // Alpha of the black shadow, out of 255: 209 is about 82 % opaque, 127 about 50 %.
  int shadowAlpha = 209;
  // An exposure of 0 means that the row sets none, and the one from the presets stays. The other
  // two are applied even at 0.
  float exposure = 0, crush = 0.75f, burn = 0.25f;
  float bloom = 0.22f, bloomThreshold = 0;
  // The first two go to both the lighting and the dome, so that reflections and picture assume the
  // same shape; change them together. The scene height goes to the dome only.
  float groundScale = 0.78f, shootHeight = 0.23f, sceneHeight = 0.15f;
  float lighting = 1;
  QORVisColor color{0, 0, 0, 255};
};

// In the order of their list.
// clang-format off
constexpr Photograph Photographs[] = {
    {.stem = "exterior_airstrip"},
    {.stem = "exterior_california_speedway"},
    {.stem = "exterior_city_night_place"},
    {.stem = "exterior_ocean_1"},
    {.stem = "exterior_ocean_2"},
    {.stem = "exterior_ocean_3"},
    {.stem = "exterior_parking", .prototype = true, .sun = {0.7f, 0.48f, -0.53f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 1, .burn = 0.1f, .color = {133, 129, 128, 255}},
    {.stem = "exterior_plaza_1", .prototype = true, .sun = {-0.69f, 0.06f, -0.72f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 1.4f, .burn = 0.1f, .color = {120, 121, 124, 255}},
    {.stem = "exterior_plaza_2", .prototype = true, .sun = {-0.5f, 0.67f, -0.54f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 1, .burn = 0.1f, .color = {175, 162, 157, 255}},
    {.stem = "exterior_plaza_3", .prototype = true, .sun = {0.56f, -0.27f, -0.77f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 0.8f, .bloom = 0.65f, .bloomThreshold = 1.2f, .lighting = 1.5f,
     .color = {204, 195, 187, 255}},
    {.stem = "exterior_plaza_4", .prototype = true, .exposure = 0.6f, .burn = 0.1f, .groundScale = 0.7f,
     .shootHeight = 0.33f, .sceneHeight = 0.13f, .color = {156, 155, 152, 255}},
    {.stem = "exterior_road_1", .prototype = true, .sun = {-0.67f, -0.36f, -0.64f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 1.6f, .burn = 0.1f, .color = {107, 112, 67, 255}},
    {.stem = "exterior_road_2", .prototype = true, .sun = {-0.35f, 0.72f, -0.61f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 1.6f, .burn = 0.1f, .color = {46, 47, 54, 255}},
    {.stem = "exterior_road_3", .prototype = true, .exposure = 1, .crush = 0.5f, .burn = 0.1f,
     .bloomThreshold = 0.34f, .color = {130, 127, 119, 255}},
    {.stem = "exterior_scenic_1", .prototype = true, .sun = {0, -0.61f, -0.79f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 0.3f, .crush = 0.5f, .burn = 0.32f, .color = {102, 112, 75, 255}},
    {.stem = "exterior_scenic_2", .prototype = true, .sun = {-0.12f, -0.7f, -0.7f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 1, .crush = 0.52f, .burn = 0.12f, .color = {136, 109, 87, 255}},
    {.stem = "exterior_scenic_3", .prototype = true, .sun = {0.72f, 0.05f, -0.68f}, .shadowBlur = 69,
     .shadowMap = 4, .exposure = 0.8f, .burn = 0.14f, .groundScale = 0.6f, .color = {178, 155, 120, 255}},
    {.stem = "exterior_scenic_4", .prototype = true, .exposure = 0.4f, .crush = 0.26f,
     .color = {164, 149, 136, 255}},
    {.stem = "exterior_scenic_5", .prototype = true, .exposure = 0.5f, .crush = 0.5f, .burn = 0.3f,
     .bloom = 0.49f, .bloomThreshold = 3, .color = {138, 103, 74, 255}},
    {.stem = "exterior_scenic_6", .prototype = true, .exposure = 1.6f, .crush = 0.27f,
     .color = {91, 91, 93, 255}},
    {.stem = "exterior_sky", .shadows = false},
    {.stem = "interior_apartment_1", .prototype = true, .sun = {-0.75f, -0.03f, -0.66f}, .shadowBlur = 138,
     .shadowMap = 4, .shadowAlpha = 127, .crush = 0.5f, .burn = 0.5f, .groundScale = 0.6f,
     .shootHeight = 0.34f, .sceneHeight = 0.2f, .color = {137, 99, 71, 255}},
    {.stem = "interior_apartment_2", .prototype = true, .exposure = 1, .crush = 0.5f, .burn = 0.1f,
     .groundScale = 0.6f, .shootHeight = 0.29f, .sceneHeight = 0.26f, .color = {68, 48, 35, 255}},
    {.stem = "interior_conference_room", .shadows = false, .exposure = 1, .crush = 0.5f, .burn = 0.12f},
    {.stem = "interior_hall_1", .prototype = true, .exposure = 0.6f, .crush = 0.54f, .burn = 0.54f,
     .color = {103, 105, 102, 255}},
    {.stem = "interior_hall_2", .prototype = true, .exposure = 0.4f, .crush = 0.32f, .burn = 0.42f,
     .shootHeight = 0.3f, .sceneHeight = 0.28f, .color = {183, 185, 183, 255}},
    {.stem = "interior_hall_3", .prototype = true, .exposure = 0.5f, .crush = 0.32f, .burn = 0.5f,
     .color = {160, 149, 146, 255}},
    {.stem = "interior_hangar"},
    {.stem = "interior_kitchen", .crush = 0.26f, .burn = 0.1f},
    {.stem = "interior_Kitchen_2"},
    {.stem = "interior_parking", .prototype = true, .exposure = 1, .crush = 0.15f, .burn = 0.5f,
     .bloom = 0.04f, .shootHeight = 0.24f, .color = {127, 55, 44, 255}},
    {.stem = "interior_parking_garage"},
    {.stem = "interior_warehouse"},
    {.stem = "studio_blue_design", .base = "BlueDesign"},
    {.stem = "studio_blue_large_panel", .prototype = true, .sun = {0.76f, 0, -0.64f}, .crush = 0.25f,
     .burn = 0.5f, .bloom = 0.7f, .bloomThreshold = 1.6f, .groundScale = 1, .sceneHeight = 0,
     .color = {137, 144, 156, 255}},
    {.stem = "studio_dark_design", .base = "DarkDesign", .shadowAlpha = 255},
    {.stem = "studio_dark_mirror", .base = "DarkMirror"},
    {.stem = "studio_dark_review", .base = "DarkReview"},
    {.stem = "studio_panel_1"},
    {.stem = "studio_panel_2", .prototype = true, .crush = 0.1f, .burn = 0.5f, .bloom = 0.7f,
     .bloomThreshold = 1.6f, .groundScale = 1, .shootHeight = 0.1f, .sceneHeight = 0,
     .color = {75, 75, 75, 255}},
    {.stem = "studio_panel_3"},
    {.stem = "studio_pure_white", .base = "PureWhite"},
    {.stem = "studio_spot_1"},
    {.stem = "studio_spot_2"},
    {.stem = "studio_white_design", .base = "WhiteDesign"},
    {.stem = "studio_white_mirror", .base = "WhiteMirror"},
    {.stem = "studio_white_review", .base = "WhiteReview"},
    {.stem = "studio_zebra_1"},
    {.stem = "studio_zebra_2"},
    {.stem = "studio_zebra_3"},
};
// clang-format on

QORString GetName(const Photograph& photograph) {
  // Create reverses this by cutting the prefix off: exterior_sky becomes OVL_exterior_sky here and
  // exterior_sky again there.
  return QORString(FamilyPrefix) + QORString(photograph.stem);
}

// Without a main record the answer is false. Lists keeps the answer it got when it was made, while
// Create asks again for each environment.
bool IsRecording() {
  const QORRecord* const record = QORRecord::GetMain();
  return record && (record->IsCapture() || record->IsReplay());
}

// Looked up anew at each call and possibly null, so both callers test the handler before they use
// it.
QORHandler<QORIVisMoreAmbiances> MakeAddOn() {
  return QORFindAddOn<QORIVisMoreAmbiances>("QORVisMoreAmbiances");
}

}  // namespace

struct Factory::Lists {
  // Indexing creates the list of a new context; for a known one the names go to the end.
  void Add(const char* context, std::initializer_list<const char*> names) {
    for (const char* const name : names) byContext[context].Append(name);
  }
  // Reads the sources as they are at this moment, so they must be filled first; a source that has
  // no list yet gets an empty one. Indexing target and source in one expression works because a
  // map keeps references to its elements valid when others are inserted. Names can come from two
  // sources, as WhiteMirror and Outdoor do below, hence the last step.
  void Merge(const char* context, std::initializer_list<const char*> sources) {
    for (const char* const source : sources) byContext[context].Append(byContext[source]);
    byContext[context].RemoveDuplicates();
  }

  std::map<QORString, QORListValQORString> byContext;  // the default list has the empty one
  // Decided once, when the lists are made; a recording that begins later does not change it.
  bool testMode = IsRecording() || QORGetEnv("BVK_TKZ_UUID");
  bool hasPrototypes = false;
};

Factory::Lists& Factory::_Init() {
  // Allocated and not deleted, so that references to the lists stay valid while static objects are
  // destroyed at exit. The language runs the initializer of a local static once, even if several
  // threads arrive together.
  static Lists* const instance = [] {
    auto* const lists = new Lists;
    lists->Add("PELMORADesign", {"WhiteDesign", "BlueDesign", "DarkDesign"});
    lists->Add("PELMORAReview", {"PureWhite", "WhiteMirror", "WhiteReview", "NeoPureWhite", "Studio",
                                 "DarkMirror", "DarkReview"});
    lists->Add("PELMORAReview2", {"Indoor", "City", "Road", "Outdoor"});
    lists->Add("PELMORAOther", {"Basic"});
    lists->Add("PELMORAWork", {"LightBlue", "DarkGrey", "DarkBlue", "None"});
    lists->Add("PELMORALive", {"CleanSpace", "CrystalLab", "Shiny", "WhiteMirror", "Outdoor"});
    lists->Add("PELMORAWorkbench",
               {"PELMORALiveSimulation", "LightGrey", "Playground", "NaturalSketch", "Ferrowin"});
    lists->Merge("PELMORA", {"PELMORAWork", "PELMORALive", "PELMORAReview", "PELMORAReview2", "PELMORADesign",
                             "PELMORAOther"});
    // Added after the merge, so it stands behind the application's own names, and before the
    // merges for All and the default list, which pass it on.
    lists->Add("PELMORA", {GetCustomAmbianceId().CastToCharPtr()});
    lists->Add("VisuV1", {"Shiny", "Neon", "Summer", "Icy"});
    lists->Add("VisuV2", {"Fullness", "Underwater", "AdvancedShiny"});
    // Has to come before the next merge, which carries the name on into Visu.
    if (lists->testMode) lists->Add("VisuV2", {"Outdoor"});
    lists->Merge("Visu", {"VisuV1", "VisuV2"});
    for (const Photograph& photograph : Photographs)
      lists->byContext["LiveRenderingOVL"].Append(GetName(photograph));
    lists->Add("StrovaxPlayer", {"StrovaxPlayer"});
    lists->Add("Mobile", {"PureWhiteMobile"});
    // VisuPrototype has no names at this point, but the merge creates its entry. Asking for that
    // context before the prototypes are activated therefore gives an empty list and not the
    // default one.
    lists->Merge("All", {"PELMORA", "PELMORAWorkbench", "Visu", "LiveRenderingOVL", "StrovaxPlayer", "Mobile",
                         "VisuPrototype"});
    // The names that are only in the workbench, player or mobile lists are left out here; they are
    // found under All or their own context.
    lists->Merge("", {"PELMORA", "Visu", "LiveRenderingOVL"});
    return lists;
  }();
  return *instance;
}

void Factory::_ActivatePrototypeAmbiances() {
  Lists& lists = _Init();
  // Sets the flag and tests its old value in one step. A second call returns here; without that it
  // would append the names to VisuPrototype again, as Append by itself removes no duplicates.
  if (std::exchange(lists.hasPrototypes, true)) return;
  for (const Photograph& photograph : Photographs) {
    if (photograph.prototype) lists.byContext["VisuPrototype"].Append(GetName(photograph));
  }
  // Works on the list that GetPredefinedList hands out by reference, so whoever holds it sees the
  // change. Names already there through LiveRenderingOVL are not doubled, since Merge ends by
  // removing duplicates.
  lists.Merge("", {"VisuPrototype"});
}

const QORListValQORString& Factory::GetPredefinedList(const QORString& context) {
  const auto& lists = _Init().byContext;
  // Unlike indexing, at works on a const map and adds no entry for an unknown context. The key may
  // be a temporary, but the result refers to the list inside the map. _Init has made the default
  // list by now, so the fallback is found.
  return lists.at(lists.contains(context) ? context : "");
}

bool Factory::IsAPredefinedAmbiance(const QORString& name, const QORString& context) {
  // An empty name and none stand for Basic, so they count as predefined only where Basic is
  // listed: yes for the default list, no for Visu. The count turns into true when it is not 0.
  return std::ranges::count(GetPredefinedList(context), name.IsEmpty() || name == "none" ? "Basic" : name);
}

bool Factory::ArePrototypeAmbiancesActivated() {
  return _Init().hasPrototypes;
}

const QORString& Factory::GetCustomAmbianceId() {
  // Not destroyed at exit, like the lists, so the reference can be used until the process ends.
  static const QORString& id = *new QORString("QuintaryCustom");
  return id;
}

bool Factory::IsCustomAmbianceDefined() {
  // Compared with S_OK itself, because S_FALSE would also pass a test for mere success.
  return Env::IsEnvPresentInSettings(GetCustomAmbianceId()) == S_OK;
}

bool Factory::AreMoreAmbiancesActivated(QORViewer* viewer) {
  const auto addOn = MakeAddOn();
  return addOn && addOn->AreMoreAmbiancesActivated(viewer);
}

void Factory::GenerateMoreAmbiances(QORViewer* viewer) {
  if (const auto addOn = MakeAddOn()) addOn->GenerateMoreAmbiances(viewer);
}

// Call it once for a structure: the contrast is scaled, so 1 becomes 1.25 and a second call would
// give 1.5625. The blur level and the edge detection are only capped: a level of 10 becomes 7, one
// of 4 stays.
void Factory::_UpdateSSAO(QORVisSSAOData& occlusion) {
  occlusion._randomKernelSize = 5;
  occlusion._blurLevel = std::min(occlusion._blurLevel, 7u);
  occlusion._blurEdgeDetectionFromNormal = std::min(occlusion._blurEdgeDetectionFromNormal, 0.5f);
  occlusion._contrast = static_cast<float>(occlusion._contrast * 1.25);
}

class Factory::Builder {
 public:
  // The environment is held by reference and not owned, so it must outlive the builder; the
  // conditions are copied.
  Builder(Env& env, const QORVisPresetTable::Conditions& conditions) : _env(env), _conditions(conditions) {}

  // Returns false, with the environment untouched, if the table has no preset of that name.
  bool AddPreset(std::string_view name) const;
  void AddPhotograph(const Photograph& photograph) const;

 private:
  // Each answers whether it knows the kind.
  bool AddLight(const Block& block) const;
  bool AddBackground(const Block& block) const;
  bool SetLighting(const Block& block) const;
  bool SetOther(const Block& block) const;
  void AddDome(const Photograph& photograph) const;
  void AddSun(const Photograph& photograph) const;

  Env& _env;
  const QORVisPresetTable::Conditions _conditions;
};

bool Factory::Builder::AddPreset(std::string_view name) const {
  const auto blocks = QORVisEnvironmentPresets.Find(name, _conditions);
  if (!blocks) return false;
  // Blocks are applied in the order of the preset. Each is offered to the four functions in turn,
  // and the first that knows its kind ends the search; if none does, the check gets false. The
  // checked expression does the building itself, so it must not move into a check that some builds
  // leave out, such as assert.
  for (const Block& block : *blocks)
    QORCheckTrue(AddLight(block) || AddBackground(block) || SetLighting(block) || SetOther(block));
  return true;
}

bool Factory::Builder::AddLight(const Block& block) const {
  const std::string_view kind = block.GetKind();
  if (kind == "light")
    _env.AddLight(block.Make<QORVisLightEnvData>());
  else if (kind == "lamp")
    _env.AddMinerLamp(block.Make<QORVisLightEnvData>());
  else if (kind == "sun") {
    // One block describes both structures, so their fields are joined and filled in a single pass.
    QORVisLightEnvData light;
    QORVisSunEnvData sun;
    block.Fill(QORVisEnvBlock::Join({light.Fields(), sun.Fields()}));
    _env.AddSun(light, sun);
  } else
    return false;
  return true;
}

bool Factory::Builder::AddBackground(const Block& block) const {
  // Makes the part that the kinds of background have in common. Colour and direction are set first
  // and the block's values, under keys that start with base., are filled in afterwards, so the
  // arguments serve as defaults.
  const auto base = [&block](const QORVisColor& color, const QORMathDirectionf& direction = {0, 0, -1}) {
    QORVisBackgroundEnvData data;
    data._color = color;
    data._direction = direction;
    block.Fill(data.Fields(), "base.");
    return data;
  };
  constexpr QORVisColor black{0, 0, 0, 255};
  const std::string_view kind = block.GetKind();
  if (kind == "sky") {
    const auto sky = block.Make<QORVisSkyEnvData>();
    // The colour of the sky is the default for its base, where the other kinds start from black.
    _env.AddSky(base(sky._color), sky);
  } else if (kind == "uniform")
    _env.AddBasicBackground(base(black));
  else if (kind == "cube")
    _env.AddTexturedBackground(base(black), block.Make<QORVisTexturedBackgroundEnvData>());
  else if (kind == "shader")
    _env.AddShaderBackground(base(black, {1, 0, 0}), block.Make<QORVisShaderBackgroundEnvData>());
  else if (kind == "mainColor")
    _env.SetBackgroundMainColor(block.Make<QORVisBackgroundEnvData>()._color);
  else
    return false;
  return true;
}

bool Factory::Builder::SetLighting(const Block& block) const {
  // Takes the structure by value and with its own type, so one lambda serves the three kinds. The
  // automatic colour is switched off before Make, as part of the starting values that the block is
  // applied to.
  const auto illuminate = [&](auto illumination) {
    illumination._automaticColor = 0;
    _env.SetGlobalIllumination(block.Make(illumination));
  };
  const std::string_view kind = block.GetKind();
  if (kind == "uniformGI")
    illuminate(QORVisUniformGIEnvData());
  else if (kind == "facticeGI")
    illuminate(QORVisFacticeLightsGIEnvData());
  else if (kind == "commonGI")
    illuminate(QORVisGlobalIlluminationEnvData());
  else if (kind == "ao") {
    auto occlusion = block.Make<QORVisSSAOData>();
    // Holds only for exactly one number that equals 1; a missing entry, a 0 or two numbers leave
    // the occlusion as the block gives it. It comes after Make because it caps and scales the
    // block's values.
    if (block.GetNumbers("adjusted") == std::vector{1.f}) _UpdateSSAO(occlusion);
    _env.SetAmbOcclusion(occlusion);
  } else if (kind == "envMap")
    _env.SetEnvMap(block.Make<QORVisEnvMapData>());
  else if (kind == "ibl")
    _env.SetSkyLighting(block.Make<QORVisIBLData>());
  else if (kind == "ssr")
    _env.SetReflectedLighting(block.Make<QORVisSSRData>());
  else
    return false;
  return true;
}

bool Factory::Builder::SetOther(const Block& block) const {
  const std::string_view kind = block.GetKind();
  if (kind == "ground") {
    QORVisPlaneEnvData plane;
    // Set before Make, so that it is the starting value and the block is applied to it.
    plane._positionMode = QORVisPlaneEnvData::QORVisPositionAutomatic;
    _env.SetPlane(block.Make(plane));
  } else if (kind == "ownSettings") {  // the support keeps its background and lights
    // The kind alone is enough here; no value of the block is read.
    _env.SetOverloadBg(QORVisInfiniteEnvironmentExtendedData::SupportsBackground);
    _env.SetOverloadLights(0);
  } else if (kind == "catcher")
    _env.SetPlaneTexture(block.Make<QORVisPlaneFacticeCatcherEnvData>());
  else if (kind == "groundShader")
    _env.SetPlaneTexture(block.Make<QORVisPlaneShaderEnvData>());
  else if (kind == "bloom")
    _env.SetBloom(block.Make<QORVisBloomBasicData>());
  else if (kind == "photographic")
    _env.SetToneMapping(block.Make<QORVisToneMappingPhotographicData>());
  else if (kind == "filmic")
    _env.SetToneMapping(block.Make<QORVisToneMappingFilmicALUData>());
  else if (kind == "exposure")
    _env.SetExposure(block.Make<QORVisExposureFixData>());
  else if (kind == "gamma")
    _env.SetGammaCorrection(block.Make<QORVisGammaCorrectionData>());
  else if (kind == "media")
    _env.SetMedia(block.Make<QORVisMediaSkyScatteringData>());
  else
    return false;
  return true;
}

// The order matters. The base comes first, so that the removals clear its backgrounds and lights
// and leave the rest. The family's preset, the sun and the dome follow, since anything they add
// before the removals would be lost. Ground, tone mapping and bloom are set last and so prevail
// over both presets.
void Factory::Builder::AddPhotograph(const Photograph& photograph) const {
  if (photograph.base) AddPreset(photograph.base);
  _env.RemoveAllBackgrounds();
  _env.RemoveAllLights();
  AddPreset(FamilyPrefix);
  AddSun(photograph);
  AddDome(photograph);

  // Changed in place through the reference, so fields not assigned here keep what the presets gave
  // them.
  QORVisPlaneEnvData& ground = _env.Ground();
  ground._activation = ground._groundActivation = 1;
  ground._positionMode = QORVisPlaneEnvData::QORVisPositionAutomatic;
  ground._altitudeRatio = 0;
  ground._gridActivation = ground._backgroundGeneration = 0;
  ground._fadingStrength = 30;
  ground._radialRatioFading = 20;
  ground._radius = 5000;

  QORVisToneMappingPhotographicData curve;
  curve._crushBlacks = photograph.crush;
  curve._burnHighlights = photograph.burn;
  _env.SetToneMapping(curve);
  QORVisExposureFixData exposure;
  exposure._value = photograph.exposure;
  // A row with exposure 0, such as studio_dark_design, keeps the exposure that its presets have
  // set, if any.
  if (photograph.exposure > 0) _env.SetExposure(exposure);
  QORVisBloomBasicData bloom;
  bloom._intensity = photograph.bloom;
  bloom._threshold = photograph.bloomThreshold;
  bloom._texturesLevel = 6;
  _env.SetBloom(bloom);
}

// The picture has the sun's light already; this one casts its shadows.
void Factory::Builder::AddSun(const Photograph& photograph) const {
  QORVisLightEnvData light;
  light._direction = QORMathDirectionf(photograph.sun);
  // With no intensity the light adds no brightness to a scene that the picture lights already; the
  // shadow settings below are what it is for.
  light._intensity = 0;
  light._kDiff = light._kSpec = 1;
  light._shadowActivation = photograph.shadows;
  light._shadowMapSize = light._shadowGroundMapSize = photograph.shadowMap;
  light._shadowColor = {0, 0, 0, photograph.shadowAlpha};
  light._shadowBlurType = QORVisLightEnvData::QuadraticBlur;
  light._shadowBlurSize = photograph.shadowBlur;
  light._lampSwitch = 0;
  _env.AddLight(light);
}

void Factory::Builder::AddDome(const Photograph& photograph) const {
  QORVisIBLData lighting;
  // Both file names follow from the stem: exterior_sky gives exterior_sky_Specular_Map_OVL.dds and
  // exterior_sky_Diffuse_Map_OVL.dds.
  lighting._specularMap = QORString(photograph.stem) + "_Specular_Map_OVL.dds";
  lighting._diffuseMap = QORString(photograph.stem) + "_Diffuse_Map_OVL.dds";
  // Without gamma correction both maps are dimmed to 0.6 of the row's value: exterior_plaza_3,
  // with 1.5, gets 0.9, and a row with the default of 1 gets 0.6.
  lighting._specularScaleFactor = lighting._diffuseScaleFactor =
      photograph.lighting * (_conditions.gamma ? 1 : 0.6f);
  lighting._correctionType = QORVisBaseIBLData::CutSphere;
  lighting._correctionShapeSize.x = photograph.groundScale;
  lighting._correctionLinkShape = lighting._correctionLinkShotPos = QORVisBaseIBLData::LinkToGround;
  lighting._correctionShotPosLinkScale = photograph.shootHeight;
  _env.SetSkyLighting(lighting);

  QORVisBackgroundEnvData base;
  base._direction = {1, 0, 0};
  base._color = {0, 0, 0, 255};
  QORVisShaderBackgroundEnvData dome;
  dome._shaderFile = "Ambiance_Background_Dome_CubeMap";
  dome._parameters.SetParamValue("u_Intensity", 1);
  dome._parameters.SetParamValue("u_GroundScale", photograph.groundScale);
  dome._parameters.SetParamValue("u_ShootHeight", photograph.shootHeight);
  dome._parameters.SetParamValue("u_SceneHeight", photograph.sceneHeight);
  // The dome shows the very texture that serves as the specular map, so what is seen around an
  // object is also what it reflects.
  dome._parameters.SetParamTexture("s_SkyMap", lighting._specularMap);
  _env.SetBackgroundMainColor(photograph.color);
  _env.AddShaderBackground(base, dome);
}

Env* Factory::Create(const QORString& name) {
  // Read at the first call and then kept. When set, it turns off both the test mode and the
  // recording condition passed to the builder.
  static const bool ignoresTests = QORGetEnv("VIS_FORCE_AMBIANCE_WITHOUTTKZMODE");
  const bool testMode = _Init().testMode && !ignoresTests;
  // In test mode a different preset stands in for DarkBlue, and the environment also carries that
  // other name.
  const QORString chosen = testMode && name == "DarkBlue" ? "DarkBlueForTKZ" : name;
  // A view of the characters of chosen, as is the stem cut from it below, so chosen must stay
  // alive until the building is done.
  const std::string_view text = chosen.CastToCharPtr();
  const bool isPhotograph = text.starts_with(FamilyPrefix);
  // Tested before anything is allocated, so an unknown name costs nothing. A name with the family
  // prefix passes even if no row has its stem.
  if (!isPhotograph && !QORVisEnvironmentPresets.Find(text, {})) return nullptr;

  Env* const env = new Env(chosen);
  // The recording is asked for now, at each call, whereas testMode rests on the answer stored with
  // the lists.
  const Builder builder(*env, {IsGammaCorrectionAvailable(), IsRecording() && !ignoresTests, testMode});
  if (isPhotograph) {
    const std::string_view stem = text.substr(FamilyPrefix.size());
    const Photograph* const row = std::ranges::find(Photographs, stem, &Photograph::stem);
    // A stem without a row gets the default values of Photograph: OVL_my_room would be built with
    // textures whose names start with my_room.
    builder.AddPhotograph(row != std::end(Photographs) ? *row : Photograph{stem});
  } else {
    builder.AddPreset(text);
  }
  env->Update();
  // Must come last, so that neither the building nor the update leaves the new environment marked
  // as modified.
  env->_data->ResetModify();
  return env;
}
