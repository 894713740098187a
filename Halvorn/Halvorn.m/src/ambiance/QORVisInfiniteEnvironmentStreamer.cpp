// Environments in the user's preferences and as source text.

#include <cstring>
#include <deque>
#include <string_view>
#include <typeinfo>

#include "System/QORCheck.h"
#include "System/QORReportSink.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisStreamer.h"
#include "base/QORVisBaseEnv.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using Env = QORVisInfiniteEnvironment;
using Data = QORVisInfiniteEnvironmentExtendedData;
using Level = QORVisStreamer::Level;
using Light = QORVisLightEnvData;

// Goes into each store as "Version", and Reader compares what it finds there with the limits in
// the tables and tests below. A change of the layout needs a higher number here, together with a
// Move row or a version test, or stores written before it are read with the wrong keys.
constexpr unsigned CurrentVersion = 9;
// Default names live in a repository apart from the environments, so GetDefaultEnv and
// SetDefaultEnv open this one and not the one of OpenStore.
constexpr const char* DefaultsRepository = "VisInfiniteEnvironment_CustomEnv";
constexpr const char* ThisSource = "QORVisInfiniteEnvironmentStreamer";

// These codes are stored as "BackgroundType". Their values have to stay as they are, since stores
// written earlier hold them; a new kind takes the next free number.
enum StoredBackground : unsigned { StoredUniform = 0, StoredSky = 1, StoredTextured = 2, StoredShader = 3 };
// Writer::Plane produces 0, 3, 6 and 7. The other codes still matter for reading: 1 and 2 are
// reported as lost, and 4, 5, 8 and 9 are turned into shaders through FormerGrounds.
enum StoredTexture : unsigned {
  NoTexture = 0,
  PlainTexture = 1,
  MultiTexture = 2,
  ShaderTexture = 3,
  PhysicalTexture = 4,
  MultiPhysicalTexture = 5,
  CatcherTexture = 6,
  InvisibleTexture = 7,
  TessellatedTexture = 8,
  NoisyTexture = 9
};

// Before a version, the keys that now start with a text started with another; null: they weren't stored.
// The first row that fits counts.
struct Move {
  // The row counts while the stored version is below this number, so 9 covers versions 0 to 8.
  unsigned before;
  std::string_view now;
  const char* then;
  // Handed to QORVisField::With for a moved field, for values whose stored form differed as well
  // as their key.
  unsigned traits = 0;
};
// The exact key has to come before its prefix. At version 1 "Shadow.Activation" is read from
// "ShadowActivation", while other keys that start with "Shadow." fall to the second row and aren't
// read at all.
constexpr Move LightMoves[] = {{2, "Shadow.Activation", "ShadowActivation"}, {2, "Shadow.", nullptr}};
// The first two rows map a key to itself, which shields it from the third one, where "Ground." is
// cut off. For version 0 "Ground.RadiusRatio" thus stays whole, and a key "Grid.MainGrid.X" is
// looked up as "Grid.X".
constexpr Move PlaneMoves[] = {{1, "Ground.Activation", "Ground.Activation"},
                               {1, "Ground.RadiusRatio", "Ground.RadiusRatio"},
                               {1, "Ground.", ""},
                               {1, "Background.", ""},
                               {1, "Grid.MainGrid.", "Grid."}};
// "CorrectionType" also starts with "Correction", so it comes first; otherwise it would be looked
// up as "Correction.CorrType" instead of "Correction.CorrActivation".
constexpr Move IBLMoves[] = {{9, "CorrectionType", "Correction.CorrActivation"},
                             {9, "Correction", "Correction.Corr"}};
// Order decides here too: the two scales keep their keys only because they stand before "Diffuse"
// and "Specular". The empty prefix at the end fits whatever is left, so fields without a row of
// their own count as not stored before version 9.
constexpr Move ProceduralIBLMoves[] = {{9, "InputMap", "ProceduralIBLMap"},
                                       {9, "InputType", "ProceduralIBLType", QORVisField::OtherSign},
                                       {9, "Sampling", "ProceduralIBLSampling", QORVisField::OtherSign},
                                       {9, "MaxIntensity", "ProceduralIBLMaxIntensity"},
                                       {9, "DiffuseScale", "DiffuseScale"},
                                       {9, "SpecularScale", "SpecularScale"},
                                       {9, "Diffuse", "ProceduralIBLDiffuse"},
                                       {9, "Specular", "ProceduralIBLSpecular"},
                                       {9, "", nullptr}};

// Before version 8.
constexpr struct {
  // Reader::ReadShaderBackground compares the shader file with the first name and replaces it by
  // the second. Where both are the same, as for the cube map, the row is there for its parameters.
  const char *then, *now;
  // Which parameters to rename as well: "u_GroundHeight" to "u_ShootHeight", and "skyMap" to
  // "s_SkyMap".
  bool hadGroundHeight, hadSkyMap;
} RenamedShaders[] = {{"Ambiance_Background_Dome", "Ambiance_Background_Dome_CubeMap", true, false},
                      {"Ambiance_Background_CubeMap", "Ambiance_Background_CubeMap", true, true},
                      {"Ambiance_Background_CylinderMap", "Ambiance_Background_LatLong", false, true}};

// Grounds that had codes of their own, and are shaders now.
constexpr struct {
  // The stored code picks the row, the level says where the parameters lie, and the shader draws
  // them now. Codes are unique here, but three of them share the level "Physical".
  StoredTexture code;
  const char *level, *shader;
} FormerGrounds[] = {{PhysicalTexture, "Physical", "Ambiance_Ground_Physical"},
                     {MultiPhysicalTexture, "MultiPhysical", "Ambiance_Ground_MultiPhysical"},
                     {TessellatedTexture, "Physical", "Ambiance_Ground_Tessellation"},
                     {NoisyTexture, "Physical", "Ambiance_Ground_NoisyPhysical_Tessellation"}};

// The type name of a class outside all namespaces is its length and its name.
template <class Block>
const char* ClassName() {
  // For "14QORVisSSAOData" strspn counts two digits, and the result points at "QORVisSSAOData". It
  // points into the static name of the type, so there is nothing to free.
  const char* const name = typeid(Block).name();
  return name + std::strspn(name, "0123456789");
}

// Such blocks are stored as their bag, all others field by field.
template <class Block>
concept HasBag = requires(Block block, QORVisParameters bag) {
  // Writer::Write then calls GetParameters and Reader::Read calls SetParameters, so a block that
  // offers the first must offer the second as well or reading it won't compile.
  block.GetParameters(bag);
};

// The stored "Type" of a slot counts its variants from 1.
template <class... Blocks>
struct Slot {
  // The order of the template arguments is part of the stored format: the first block is "Type" 1,
  // the second 2. New variants belong at the end, since one put in between would shift the meaning
  // of numbers already stored.
  const char *level, *comment, *call;
  // Used by Reader where the store has no "Type" at all. The default of 0 has the same effect as a
  // stored 0, namely the slot's way of emptying; global illumination names a variant instead.
  unsigned typeIfAbsent = 0;
};

// The layout, for both directions. A slot comes with the block that it holds, with how one is installed, and
// with how it is emptied where a store without one does that.
void Walk(auto& stream, Env& env) {
  // Writer and Reader offer the same members, so a slot added here is both stored and read. Writer
  // uses the held block and ignores the two functions; Reader ignores the held block and calls one
  // of the functions. The order of the calls is the order in which the source text comes out.
  const Data& data = *env.GetExtendedData();
  const auto& lighting = data.GlobalLighting();
  // One setter serves the three kinds of occlusion, told apart by the type of the block. Emptying
  // has no block to go by, so each slot below names its kind.
  const auto occlusion = [&](const auto& block) { env.SetAmbOcclusion(block); };
  // For effects and color processing a stored "Type" of 0 leaves the environment as it is.
  const auto keep = [] {};
  stream.Section("Global Lighting");
  stream.Visit(
      Slot<QORVisUniformGIEnvData, QORVisFacticeLightsGIEnvData>{"GlobalIllumination", "Global Illumination",
                                                                 "SetGlobalIllumination",
                                                                 QORVisGlobalIlluminationEnvData::Uniform},
      lighting.GetGIData(), [&](const auto& block) { env.SetGlobalIllumination(block); },
      [&] { env.RemoveGlobalIllumination(); });
  stream.Visit(Slot<QORVisSSAOData>{"AmbOcclusion", "Ambient Occlusion", "SetAmbOcclusion"},
               lighting.GetSSAOData(), occlusion, [&] { env.RemoveAmbOcclusion(Env::AO::ScreenSpace); });
  stream.Visit(Slot<QORVisVoxelAOData>{"VXAO", "Ambient Occlusion", "SetAmbOcclusion"},
               lighting.GetVoxelAOData(), occlusion, [&] { env.RemoveAmbOcclusion(Env::AO::Voxel); });
  stream.Visit(Slot<QORVisHQAOData>{"HQAO", "Ambient Occlusion", "SetAmbOcclusion"}, lighting.GetHQAOData(),
               occlusion, [&] { env.RemoveAmbOcclusion(Env::AO::HighQuality); });
  // Called with the exact type of the variant that was read, which lets the choice between the two
  // setters be made at compile time.
  const auto sky = [&]<class Block>(const Block& block) {
    if constexpr (std::same_as<Block, QORVisEnvMapData>)
      env.SetEnvMap(block);
    else
      env.SetSkyLighting(block);
  };
  // The heading depends on the block held at the moment and matters to Writer alone. All three
  // variants share one slot, so an environment stores at most one kind of sky lighting.
  stream.Visit(
      Slot<QORVisIBLData, QORVisProceduralIBLData, QORVisEnvMapData>{
          "SkyLighting", lighting.GetIBLData() ? "Sky Lighting" : "Procedural Sky Lighting",
          "SetSkyLighting"},
      lighting.GetSkyLightingData(), sky, [&] { env.RemoveSkyLighting(); });
  stream.Visit(
      Slot<QORVisSSRData>{"ReflectedLighting", "Screen Space Reflections", "SetReflectedLighting"},
      lighting.GetSSRData(), [&](const auto& block) { env.SetReflectedLighting(block); },
      [&] { env.RemoveReflectedLighting(); });

  // Lights, backgrounds and the plane don't fit a slot: the first two are lists, and the plane has
  // fields around its texture. Each visitor handles them in methods of its own.
  stream.Section("Lights");
  stream.Lights();
  stream.Section("Backgrounds");
  stream.Backgrounds();
  stream.Section("Plane");
  stream.Plane();

  const auto& effects = data.Effects();
  stream.Section("Effects");
  stream.Visit(
      Slot<QORVisBloomBasicData>{"Bloom", "Bloom", "SetBloom"}, effects.GetBloomData(),
      [&](const auto& block) { env.SetBloom(block); }, keep);
  stream.Visit(
      Slot<QORVisDOFBokehData, QORVisDOFShaderData>{"DOF", "DOF", "SetDOF"}, effects.GetDOFData(),
      [&](const auto& block) { env.SetDOF(block); }, keep);
  stream.Visit(
      Slot<QORVisVignettingPhotographicData>{"Vignetting", "Vignetting", "SetVignetting"},
      effects.GetVignettingData(), [&](const auto& block) { env.SetVignetting(block); }, keep);
  stream.Visit(
      Slot<QORVisMotionBlurCameraMotionData>{"MotionBlur", "Motion Blur", "SetMotionBlurData"},
      effects.GetMotionBlurData(), [&](const auto& block) { env.SetMotionBlurData(block); }, keep);
  stream.Effects();

  const auto& colors = data.ColorProcessing();
  stream.Section("Color Processing");
  stream.Visit(
      Slot<QORVisToneMappingReinhardData, QORVisToneMappingFilmicALUData, QORVisToneMappingPhotographicData>{
          "ToneMapping", "ToneMapping", "SetToneMapping"},
      colors.GetToneMappingData(), [&](const auto& block) { env.SetToneMapping(block); }, keep);
  stream.Visit(
      Slot<QORVisExposureFixData, QORVisExposureAutomaticBasicData, QORVisExposureAutomaticHistogramData>{
          "Exposure", "Exposure", "SetExposure"},
      colors.GetExposureData(), [&](const auto& block) { env.SetExposure(block); }, keep);
  // Gamma correction is switched by its activation and not by a type, so it goes past the slots.
  stream.Gamma();
  stream.Visit(
      Slot<QORVisColorGradingLUTData, QORVisColorGradingSMHData>{"ColorGrading", "ColorGrading",
                                                                 "SetColorGrading"},
      colors.GetColorGradingData(), [&](const auto& block) { env.SetColorGrading(block); }, keep);

  // The heading appears only with a medium, but the slot is visited either way, so that a "Type"
  // of 0 is stored without one and reading it removes the medium.
  if (env.GetMediaType()) stream.Section("Media");
  stream.Visit(
      Slot<QORVisMediaSkyScatteringData>{"Media", nullptr, "SetMedia"}, data.Media().GetMediaData(),
      [&](const auto& block) { env.SetMedia(block); }, [&] { env.RemoveMedia(); });
}

// Stores hold the names of pictures. A block lists its textures in the order of the names that they were
// loaded by; those that a host has set itself may still know their file.
void NameTextures(const QORVisFields& fields) {
  // These point at the names inside the block, so filling one in changes the block whose fields
  // were passed. All names are collected first, which makes it irrelevant whether they stand
  // before or after the textures.
  std::vector<QORString*> names;
  size_t count = 0;
  for (const QORVisField& field : fields) {
    if (auto* const* const name = std::get_if<QORString*>(&field.value)) names.push_back(*name);
  }
  for (const QORVisField& field : fields) {
    const auto* const* const texture = std::get_if<IVisTexturePtr*>(&field.value);
    // Textures beyond the last name are passed over. With names A and B and three textures, the
    // first two are paired with A and B and the third is ignored.
    if (!texture || count == names.size()) continue;
    // The count moves on for an unset texture too; otherwise the next texture would get the wrong
    // name.
    QORString& name = *names[count++];
    // A name that is already there wins over the file of the texture.
    if (**texture && name.IsEmpty()) name = QORVisStreamer::GetFileOf(**texture);
  }
}

// Puts the blocks of an environment out through the streamer, as a store or as source text,
// whichever the streamer was opened for. Walk calls it slot by slot. Levels nest by scope: a key
// belongs to the levels that are open when it is written, so moving a Level or its closing brace
// changes the stored key.
class Writer {
 public:
  // Keeps references only; the streamer and the data have to outlive the writer.
  Writer(QORVisStreamer& streamer, const Data& data) : _streamer(streamer), _data(data) {}

  void Section(const char* title) { _streamer.WriteSectionComment(title); }
  template <class... Blocks>
  void Visit(const Slot<Blocks...>& slot, QORVisEnvBlock* held, auto, auto) {
    unsigned type = 0;
    if (held) _streamer.WriteComment(slot.comment);
    // Tries the variants in order and stops at the first that the held block can be cast to. A
    // QORVisDOFShaderData in the "DOF" slot fails the first cast, where type is 1, and is written
    // with 2. A block derived from another variant would have to stand before it, as the cast
    // accepts derived classes too.
    if ((Write(slot.level, dynamic_cast<Blocks*>(held), slot.call, 1, ++type) || ...)) return;
    // Reached with an empty slot or a block of no listed type. The explicit 0 keeps Reader from
    // falling back on typeIfAbsent.
    const Level level(_streamer, slot.level);
    _streamer.WriteUInt("Type", 0);
  }
  void Lights();
  void Backgrounds();
  void Plane();
  void Effects();
  void Gamma();

 private:
  // As a variable that ends in a call. False without a block.
  template <class Block>
  bool Write(const char* name, Block* block, const char* call, int arguments, unsigned type = 0) {
    // Answering false for null lets callers pass the result of a cast or a getter straight in and
    // record the kind that was there.
    if (!block) return false;
    Level level(_streamer, name, ClassName<Block>());
    // The count includes the object around the block where there is one: calls such as AddSun take
    // the light as well as the sun, hence 2 there and 1 for the slots.
    level.EndWith(call, arguments);
    // Lights, backgrounds, the plane and gamma pass no type, since they store their kind under
    // keys of their own.
    if (type) _streamer.WriteUInt("Type", type);
    if constexpr (std::same_as<Block, QORVisVoxelAOData>)
      _streamer.WriteUInt("IgnoreQualitySetting", block->_ignoreQualitySetting, "_ignoreQualitySetting");
    // A copy, because NameTextures fills in missing names and the held block must not change by
    // being saved. The fields point into this copy, so it has to live until they are written.
    Block written = *block;
    NameTextures(written.Fields());
    // The names are filled in before the bag is taken, so that the bag is made from the completed
    // block.
    if constexpr (HasBag<Block>) {
      QORVisParameters bag;
      written.GetParameters(bag);
      _streamer.WriteParameters(bag, "SetParameters", 1);
    } else {
      _streamer.WriteFields(written.Fields());
    }
    return true;
  }

  QORVisStreamer& _streamer;
  const Data& _data;
};

void Writer::Lights() {
  const Level all(_streamer, "Lights");
  // Counts the lights that were stored, not those that exist. A skipped light takes no number, so
  // the entries run from 0 without gaps, as Reader::ForEachEntry expects.
  unsigned count = 0;
  for (const auto& light : _data.Lights()) {
    const Light::QORVisLightType type = light->GetType();
    // Relies on MinerLamp having the highest value among the types that can be stored. Others are
    // reported and left out, and the rest of the list goes on.
    if (!QORCheckTrue(type <= Light::MinerLamp, "Ambiance: a light of this type can't be stored")) continue;
    const Level level(_streamer, "Light", count++, ClassName<Light>());
    _streamer.WriteFields(light->Fields());
    _streamer.WriteUInt("LightType", type);
    // The level opens and closes within this statement: a basic light has no block of its own, and
    // just the call is needed.
    if (type == Light::BasicLight) Level(_streamer, "BasicLight").EndWith("AddLight");
    if (type == Light::MinerLamp) Level(_streamer, "MinerLamp").EndWith("AddMinerLamp");
    // A sun without data is written with default values, so that the "Sun" level and its call are
    // there in any case.
    if (QORVisSunEnvData plain; type == Light::Sun)
      Write("Sun", light->GetSunData() ? light->GetSunData() : &plain, "AddSun", 2);
  }
  // Known only after the loop; Reader looks it up before the entries, which works because values
  // are found by key.
  _streamer.WriteUInt("Num", count);
}

void Writer::Backgrounds() {
  using Base = QORVisBackgroundEnvData;
  const Level all(_streamer, "Backgrounds");
  unsigned count = 0;
  for (const auto& background : _data.Backgrounds()) {
    const Base::QORVisBackgroundType type = background->GetType();
    // Textured backgrounds are stored by their data below; these two types have no form in the
    // store.
    if (!QORCheckTrue(type != Base::CubeMap && type != Base::Textured2D,
                      "Ambiance: a background of this type can't be stored"))
      continue;
    const Level level(_streamer, "Background", count++, ClassName<Base>());
    _streamer.WriteFields(background->Fields());
    // Starts as uniform and is replaced by the kind of data that was found. With sky data "Sky" is
    // written and 1 stored, and the uniform block is skipped.
    StoredBackground stored = StoredUniform;
    if (Write("Sky", background->GetSkyData(), "AddSky", 2)) stored = StoredSky;
    if (Write("CubeMap", background->GetTexturedData(), "AddTexturedBackground", 2)) stored = StoredTextured;
    if (Write("ShaderSky", background->GetShaderData(), "AddShaderBackground", 2)) stored = StoredShader;
    // Nothing else was found, so a "BasicBackground" is written, with default values if the
    // background has no uniform data either.
    if (QORVisUniformBackgroundEnvData plain; stored == StoredUniform)
      Write("BasicBackground", background->GetUniformData() ? background->GetUniformData() : &plain,
            "AddBasicBackground", 2);
    _streamer.WriteUInt("BackgroundType", stored);
  }
  _streamer.WriteUInt("Num", count);
}

void Writer::Plane() {
  // Works on a copy, since the data is const here. The fields below point into it, so it has to
  // stay alive to the end of the method.
  QORVisPlaneEnvExtendedData plane = _data.Plane(0);
  Level level(_streamer, "Plane", ClassName<QORVisPlaneEnvData>());
  level.EndWith("SetPlane");
  const QORVisFields fields = plane.Fields();
  // Finds the field that points at this very member and splits the list there, so that the texture
  // comes between the ground fields and those from the horizon on. If the field were missing, the
  // first part would hold everything and the second would be empty.
  const auto horizon =
      std::ranges::find(fields, QORVisField::Pointer(&plane._backgroundGeneration), &QORVisField::value);
  _streamer.WriteFields({fields.begin(), horizon});
  {
    const Level texture(_streamer, "Ground.Texture");
    // Stays NoTexture for a plain ground; Reader::ReadPlaneTexture then installs nothing.
    StoredTexture stored = NoTexture;
    if (Write("Shader", plane.GetShaderData(), "SetPlaneShader", 1)) stored = ShaderTexture;
    if (Write("FacticeCatcher", plane.GetFacticeCatcherData(), "SetPlaneTexture", 1)) stored = CatcherTexture;
    if (Write("Invisible", plane.GetInvisibleData(), "SetPlaneTexture", 1)) stored = InvisibleTexture;
    _streamer.WriteUInt("Type", stored);
  }
  _streamer.WriteFields({horizon, fields.end()});
}

void Writer::Effects() {
  const auto& effects = _data.Effects().CustomEffects();
  // The list is handed on even when it is empty, just without a heading.
  if (!effects.empty()) _streamer.WriteComment("Effects");
  _streamer.WriteEffects({effects.begin(), effects.end()});
}

void Writer::Gamma() {
  // Write takes a block that it may change, so the const one is copied.
  QORVisGammaCorrectionData gamma = _data.ColorProcessing().GammaCorrection();
  if (gamma._activation) {
    _streamer.WriteComment("Gamma Correction");
    // The spelling of this key is part of the stored format and has to match the one in
    // Reader::Gamma.
    Write("GamaCorrection", &gamma, "SetGammaCorrection", 1);
  } else {
    // Without activation just the 0 is stored, and the gamma value itself is not kept.
    _streamer.WriteUInt("GamaCorrection.Activation", 0);
  }
}

// Builds fresh blocks from a store and installs them in the environment through its setters.
// Differences between versions are settled here in three ways: keys are moved by the tables,
// levels that version 0 lacks are skipped through Since1, and a few values are corrected after
// reading.
class Reader {
 public:
  Reader(QORVisStreamer& streamer, Env& env, unsigned version)
      : _streamer(streamer), _env(env), _version(version) {}

  void Section(const char*) {}
  template <class... Blocks>
  void Visit(const Slot<Blocks...>& slot, QORVisEnvBlock*, auto install, auto remove) {
    // Stays open while the block is read, as the fields of a slot lie in the same level as its
    // "Type".
    const Level level(_streamer, slot.level);
    const unsigned stored = Number("Type", slot.typeIfAbsent);
    unsigned type = 0;
    // A 0 empties the slot in its own way; otherwise the line below reads and installs the one
    // variant whose position fits. For "ToneMapping" a 2 installs the filmic curve. A number above
    // the count of variants does neither, so the environment keeps what it has.
    if (stored == 0) remove();
    ((stored == ++type ? install(Read<Blocks>()) : void()), ...);
  }
  void Lights();
  void Backgrounds();
  void Plane();
  void Effects() {
    // Effects are added to those that the environment already holds.
    for (const QORVisEffectData& effect : _streamer.ReadEffects()) _env.AddEffect(effect);
  }
  void Gamma() { _env.SetGammaCorrection(Read<QORVisGammaCorrectionData>("GamaCorrection")); }

 private:
  // The default comes in as the parameter and goes out again if the store has no such key.
  unsigned Number(const char* key, unsigned value) {
    _streamer.ReadUInt(key, value);
    return value;
  }
  QORVisParameters ReadBag() {
    QORVisParameters bag;
    _streamer.ReadParameters(bag);
    return bag;
  }
  void ReadFields(QORVisEnvBlock& block, std::span<const Move> moves = {});
  void ReadOldSkyLighting(QORVisIBLData& block);
  void ReadOldSkyLighting(QORVisProceduralIBLData& block);
  void ReadOldSkyLighting(QORVisEnvMapData& block);

  // From a level of its own, or with null from the current one.
  template <class Block>
  Block Read(const char* name = nullptr) {
    // Holds the level open until the method returns. With null it stays empty, and the keys are
    // looked up in the level of the caller.
    std::optional<Level> level;
    if (name) level.emplace(_streamer, name);
    Block block;
    if constexpr (std::derived_from<Block, QORVisSkyLightingData>) {
      // Sky lighting changed its layout in version 9, so older stores are read by the overload for
      // the exact block, ahead of the choice between bag and fields.
      if (_version < 9) return ReadOldSkyLighting(block), block;
    }
    if constexpr (HasBag<Block>)
      block.SetParameters(ReadBag());
    else
      ReadFields(block);
    return block;
  }
  // Version 0 has fewer levels.
  const char* Since1(const char* level) const { return _version >= 1 ? level : nullptr; }
  // Calls `read` in the level of each entry that has a direction.
  void ForEachEntry(const char* list, const char* entry, unsigned countIfAbsent, auto read);
  QORVisShaderBackgroundEnvData ReadShaderBackground();
  void ReadPlaneTexture();
  void ReadFormerGround(const char* level, const char* shader, bool hasMaterials);

  QORVisStreamer& _streamer;
  Env& _env;
  // That of the store, not of this code; 0 where the store names none.
  const unsigned _version;
};

void Reader::ReadFields(QORVisEnvBlock& block, std::span<const Move> moves) {
  QORVisFields fields = block.Fields();
  // The moved keys are only pointed at by the fields, so the strings must not change their place
  // while more are added. A deque guarantees that at its end; a vector would not. They also have
  // to live until the streamer has read the fields.
  std::deque<std::string> keys;
  for (QORVisField& field : fields) {
    // The test for a null key comes first, because a string_view can't be made from null.
    const auto move = std::ranges::find_if(moves, [&](const Move& m) {
      return field.key && _version < m.before && std::string_view(field.key).starts_with(m.now);
    });
    if (move == moves.end()) continue;
    // The part after the prefix is kept. Before version 9 a key "DiffuseX" becomes
    // "ProceduralIBLDiffuse" followed by "X"; with "InputMap" nothing is left over and the result
    // is "ProceduralIBLMap".
    field.key = move->then
                    ? keys.emplace_back(std::string(move->then) + (field.key + move->now.size())).c_str()
                    : nullptr;
    field.With(move->traits);
  }
  // The fields point into the block, so this fills it directly.
  _streamer.ReadFields(fields);
}

void Reader::ReadOldSkyLighting(QORVisIBLData& block) {
  // Set before the fields are read, so that a stored size still replaces it. The same order holds
  // in the two overloads below.
  block._correctionShapeSize = {1, 0, 0};
  ReadFields(block, IBLMoves);
}

void Reader::ReadOldSkyLighting(QORVisProceduralIBLData& block) {
  // For older stores without a sampling, in place of the default that the block has now.
  block._sampling = 0;
  ReadFields(block, ProceduralIBLMoves);
}

void Reader::ReadOldSkyLighting(QORVisEnvMapData& block) {
  // An older store has to name a mode to get a map; without one there is none.
  block._mode = QORVisEnvMapData::NoMap;
  ReadFields(block);
}

void Reader::ForEachEntry(const char* list, const char* entry, unsigned countIfAbsent, auto read) {
  std::optional<Level> all;
  // Stands for version 0, which has no list level and no "Num": its entries are all tried, 9 for
  // lights and 10 for backgrounds.
  unsigned count = countIfAbsent;
  if (Since1(list)) {
    all.emplace(_streamer, list);
    // Bounds a stored count by what the streamer allows, though not below the usual number. If
    // "Num" is 12 and LimitCount answers 5, with 9 as the usual number, then min(12, max(9, 5))
    // gives 9. A "Num" of 3 stays 3.
    if (_streamer.ReadUInt("Num", count))
      count = std::min(count, std::max(countIfAbsent, _streamer.LimitCount(count)));
  }
  for (unsigned i = 0; i < count; ++i) {
    const Level level(_streamer, entry, i);
    // The direction is only a sign that the entry exists, and its value is dropped. The callback
    // reads the fields again, with the level of the entry still open.
    if (QORMathDirectionf direction; _streamer.ReadDirection("Direction", direction)) read();
  }
}

void Reader::Lights() {
  ForEachEntry("Lights", "Light", 9, [this] {
    Light light;
    ReadFields(light, LightMoves);
    // In versions 2 and 3 the stored sizes were counted 2 lower, so a 2 becomes 4. It has to
    // follow the reading of the fields, which would overwrite it.
    if (_version >= 2 && _version < 4) light._shadowMapSize += 2;
    // An entry without a type is taken as a sun.
    const unsigned type = Number("LightType", Light::Sun);
    if (type == Light::BasicLight) _env.AddLight(light);
    if (type == Light::MinerLamp) _env.AddMinerLamp(light);
    if (type != Light::Sun) return;
    // Version 0 has the fields of the sun among those of the light, hence no level of its own.
    auto sun = Read<QORVisSunEnvData>(Since1("Sun"));
    // Keeps the lowest bit only: 3 becomes 1, and 2 becomes 0.
    sun._visuActivation &= 1;
    _env.AddSun(light, sun);
  });
}

void Reader::Backgrounds() {
  ForEachEntry("Backgrounds", "Background", 10, [this] {
    const auto base = Read<QORVisBackgroundEnvData>();
    // Without a stored type the entry is a sky. A code outside the four adds nothing.
    const unsigned type = Number("BackgroundType", StoredSky);
    if (type == StoredUniform)
      _env.AddBasicBackground(base, Read<QORVisUniformBackgroundEnvData>("BasicBackground"));
    if (type == StoredSky) _env.AddSky(base, Read<QORVisSkyEnvData>(Since1("Sky")));
    if (type == StoredTextured)
      _env.AddTexturedBackground(base, Read<QORVisTexturedBackgroundEnvData>(Since1("CubeMap")));
    if (type == StoredShader) _env.AddShaderBackground(base, ReadShaderBackground());
  });
}

QORVisShaderBackgroundEnvData Reader::ReadShaderBackground() {
  auto shader = Read<QORVisShaderBackgroundEnvData>(Since1("ShaderSky"));
  for (const auto& renamed : RenamedShaders) {
    // Each row compares with the file as it stands after the rows before it. No new name equals
    // the old name of a later row, apart from the cube map's own, so a file is renamed at most
    // once.
    if (_version >= 8 || shader._shaderFile != renamed.then) continue;
    shader._shaderFile = renamed.now;
    if (renamed.hadGroundHeight) shader._parameters.ReplaceParamName("u_GroundHeight", "u_ShootHeight");
    if (renamed.hadSkyMap) shader._parameters.ReplaceParamName("skyMap", "s_SkyMap");
  }
  return shader;
}

void Reader::Plane() {
  const Level level(_streamer, "Plane");
  QORVisPlaneEnvData plane;
  // Without an "Activation" the plane counts as not stored: nothing more is read, and a plane with
  // default values is set.
  if (_streamer.ReadUInt("Activation", plane._activation)) {
    ReadFields(plane, PlaneMoves);
    // Installs its texture or shader in the environment by itself, while the fields just read wait
    // in `plane` for SetPlane.
    ReadPlaneTexture();
  }
  _env.SetPlane(plane);
}

// Sends the text twice, as a trace warning with a line end and as a failed check. The line comes
// from the caller and is a fixed number, not the place in this source.
void ReportLostGround(const std::string& kind, int line) {
  const std::string text = "Ground with " + kind + " isn't supported anymore on OVL";
  QORSendReport({QORReportKind::TraceWarning, (text + '\n').c_str(), nullptr, 0, nullptr});
  CheckFailure__(("Ambiance: " + text).c_str(), ThisSource, line);
}

void Reader::ReadPlaneTexture() {
  const Level level(_streamer, _version >= 1 ? "Ground.Texture" : "Texture");
  // A store without a type has a plain ground, for which none of the cases below fits.
  const unsigned type = Number("Type", NoTexture);
  // Hosts know these two reports by their lines.
  if (type == PlainTexture) ReportLostGround("texture", 823);
  if (type == MultiTexture) ReportLostGround("multi-texture", 831);
  if (type == ShaderTexture) _env.SetPlaneShader(Read<QORVisPlaneShaderEnvData>("Shader"));
  if (type == CatcherTexture) _env.SetPlaneTexture(Read<QORVisPlaneFacticeCatcherEnvData>("FacticeCatcher"));
  // There is nothing to read for this kind, so a default block is enough.
  if (type == InvisibleTexture) _env.SetPlaneTexture(QORVisPlaneInvisibleEnvData());
  // The codes in the table differ from those handled above, so a ground is installed at most once.
  for (const auto& former : FormerGrounds) {
    if (type == former.code) ReadFormerGround(former.level, former.shader, type == MultiPhysicalTexture);
  }
}

void Reader::ReadFormerGround(const char* name, const char* shader, bool hasMaterials) {
  const Level level(_streamer, name);
  QORVisPlaneShaderEnvData ground;
  ground._shaderFile = shader;
  ground._prePassZ = true;
  // The default of the block is passed in and stays where the level has no such key.
  ground._tesselation = Number("Tesselation", ground._tesselation);
  ground._useGroundBe = ground._tesselation > 1;
  ground._parameters = ReadBag();
  // Just the multi-material ground has "Material" levels, numbered 1 and 2. Update gets the number
  // as text, which tells the parameters of the two materials apart within one bag.
  for (unsigned i = 1; hasMaterials && i <= 2; ++i) {
    const Level material(_streamer, "Material", i);
    ground._parameters.Update(ReadBag(), "", std::to_string(i).c_str());
  }
  // From here on it is an ordinary shader ground, and the next save stores it with code 3.
  _env.SetPlaneShader(ground);
}

// The flag is the one that Env::Write puts next to the data. Without it the answer is false, and
// the name is read as a plain environment. The level closes on return, so callers can open the
// same name again.
bool IsStoredAsAmbiance(QORVisStreamer& streamer, const QORString& name) {
  const Level level(streamer, name);
  bool ambiance = false;
  streamer.ReadBool("IsAmbiance", ambiance);
  return ambiance;
}

QORVisStreamer OpenStore() {
  return QORVisStreamer(QORVisStreamer::EnvironmentRepository);
}

QORString GetWindowType(const QORSupport& support) {
  QORString type;
  support.GetLetter().GetInfEnvWindowType(type);
  return type;
}

}  // namespace

// What an environment takes over from the support, and other choices that no block holds. Where a store lacks
// them, they are as the blocks that were read left them.
static void WriteChoices(QORVisStreamer& streamer, const Data& data) {
  const Level level(streamer, "Choices");
  streamer.WriteInt("Background", data.GetOverloadBg());
  streamer.WriteColor("MainColor", data.GetOverloadBgColor());
  streamer.WriteBool("Lights", data.GetOverloadLights());
  streamer.WriteBool("GlobalIllumination", data.GlobalLighting().GetOverloadGlobalIllumination());
  const QORVisGlobalIlluminationEnvData* const illumination = data.GlobalLighting().GetGIData();
  // Without an illumination block there is nothing switched off, so true is stored.
  streamer.WriteBool("GlobalIlluminationActivation", !illumination || illumination->_activation);
  streamer.WriteBool("Refraction", data.IsRefractionEnabled());
}

static void ReadChoices(QORVisStreamer& streamer, Data& data) {
  const Level level(streamer, "Choices");
  auto& lighting = data.GlobalLighting();
  int background = 0;
  // A stored number outside 0 to MainColor is ignored, and the choice stays as it was.
  if (streamer.ReadInt("Background", background) && background >= 0 && background <= Data::MainColor)
    data.SetOverloadBg(background);
  QORVisColor color = data.GetOverloadBgColor();
  if (streamer.ReadColor("MainColor", color)) data.SetOverloadBgColor(color);
  // Shared by the reads below; each uses it only after its own key was found, so no value slips
  // from one choice to the next.
  bool on = false;
  if (streamer.ReadBool("Lights", on)) data.SetOverloadLights(on);
  if (streamer.ReadBool("GlobalIllumination", on)) lighting.SetOverloadGlobalIllumination(on);
  // Needs the block that Walk has installed, which is one reason why the choices are read last.
  if (streamer.ReadBool("GlobalIlluminationActivation", on) && lighting.GetGIData())
    lighting.GetGIData()->_activation = on;
  if (streamer.ReadBool("Refraction", on)) data.SetRefractionMode(on);
}

void Env::_WriteData(QORVisStreamer& streamer, const QORString& name) const {
  const Level level(streamer, name);
  // The current version is stored whatever version the environment was read from, because Writer
  // knows just the present layout.
  streamer.WriteUInt("Version", CurrentVersion);
  streamer.WriteString("Name", GetInfoName());
  streamer.WriteUInt("Type", _type);
  streamer.WriteInt("HDRMode", GetHDRMode(0));
  Writer writer(streamer, *_data);
  Walk(writer, const_cast<Env&>(*this));  // a writer installs nothing
  WriteChoices(streamer, *_data);
}

void Env::_ReadData(QORVisStreamer& streamer, const QORString& name) {
  const Level level(streamer, name);
  // A store without a version is read as version 0, with its flatter layout.
  unsigned version = 0, type = QORVisInfiniteEnvFree;
  int hdrMode = QORVisHDRData::Automatic;
  if (streamer.ReadUInt("Version", version)) SetVersion(static_cast<int>(version));
  if (QORString infoName; streamer.ReadString("Name", infoName)) SetInfoName(infoName);
  streamer.ReadUInt("Type", type);
  SetType(static_cast<QORVisInfiniteEnvType>(type));
  streamer.ReadInt("HDRMode", hdrMode);
  SetHDRMode(QORVisHDRData::EMode{hdrMode});
  Reader reader(streamer, *this, version);
  Walk(reader, *this);
  // Before version 8 an environment without a background showed that of the support. This has to
  // wait until Walk has read the backgrounds, and comes before the stored choices so that they can
  // still replace it.
  if (version < 8 && !_data->Background(0)) SetOverloadBg(Data::SupportsBackground);
  ReadChoices(streamer, *_data);
}

void Env::Write(QORVisStreamer& streamer, const QORString& name) const {
  // With an ambiance the source is stored and not the blocks made from it; Read makes them again
  // through Update.
  if (_ambiance)
    _ambiance->_Write(streamer, name);
  else
    _WriteData(streamer, name);
  if (_postEffects) _postEffects->_Write(streamer, name);
  // Opened again under the same name, after the writers above have closed theirs, to add the flag
  // that tells Read which way to go.
  const Level level(streamer, name);
  streamer.WriteUInt("IsAmbiance", GetInternalType());
}

void Env::Read(QORVisStreamer& streamer, const QORString& name) {
  if (IsStoredAsAmbiance(streamer, name)) {
    // The handlers take over the objects just created. The blocks don't exist yet at this point;
    // Update below makes them.
    _ambiance = QORHandler<QORVisAmbiance>::Adopt(QORVisAmbiance::CreateFromSettings(name.CastToCharPtr()));
    _postEffects =
        QORHandler<QORVisPostEffects>::Adopt(QORVisPostEffects::CreateFromSettings(name.CastToCharPtr()));
  } else {
    _ReadData(streamer, name);
  }
  Update();
}

void Env::InitStreamer(QORVisStreamer& streamer) {
  streamer.Open(QORVisStreamer::EnvironmentRepository);
}

Env* Env::CreateFromSettings(const QORString& name) {
  QORVisStreamer streamer;
  InitStreamer(streamer);
  // An empty or unknown name gives null before anything is created.
  if (name.IsEmpty() || FAILED(streamer.FindName(name))) return nullptr;
  Env* const environment = new Env(name);
  environment->Read(streamer, name);
  // Reading and updating mark the data as modified. Clearing the mark at the end lets the new
  // environment count as unchanged.
  environment->_data->ResetModify();
  return environment;
}

void Env::SaveToSettings(const QORString& name) const {
  if (name.IsEmpty()) return;
  QORVisStreamer streamer = OpenStore();
  Write(streamer, name);
  // The name joins the list after its content is written.
  streamer.AddName(name);
}

void Env::DumpCCode(QORUnicodeString& code) const {
  QORVisStreamer streamer;
  // The same Write serves for source text; the streamer collects statements instead of storing
  // values, and the empty name stands for the top level.
  streamer.BeginDump("QORVisInfiniteEnvironment");
  if (_ambiance) streamer.TakeCode("");  // it is made of the ambiance, which comes first
  Write(streamer, "");
  if (_ambiance) {
    // The text creates the environment from the ambiance, and from the effects if there are any,
    // and then releases both. It uses the variable names `ambiance` and `effects`, so the parts
    // written before must declare them under these names.
    streamer.WriteCode(
        std::string("QORVisInfiniteEnvironment* obj = QORVisInfiniteEnvironment::Create(ambiance, ") +
        (_postEffects ? "effects);\neffects->Release();\n" : "nullptr);\n") + "ambiance->Release();\n");
  }
  code = streamer.TakeCode("");
}

unsigned Env::GetEnvNumberInSettings() {
  return OpenStore().ReadTotal();
}

HRESULT Env::GetCustomEnvNameFromSettings(unsigned index, QORString& name, QORString& infoName) {
  EInternalType type;
  return GetCustomEnvNameFromSettings(index, name, infoName, type);
}

HRESULT Env::GetCustomEnvNameFromSettings(unsigned index, QORString& name, QORString& infoName,
                                          EInternalType& type) {
  QORVisStreamer streamer = OpenStore();
  // On failure neither the info name nor the type is touched.
  if (FAILED(streamer.ReadName(index, name))) return E_FAIL;
  type = IsStoredAsAmbiance(streamer, name) ? Ambiance : Environment;
  const Level level(streamer, name);
  streamer.ReadString("Name", infoName);
  return S_OK;
}

HRESULT Env::IsEnvPresentInSettings(const QORString& name) {
  // This is an HRESULT and not a bool: S_OK, which is 0, stands for a name that was found, so test
  // it with SUCCEEDED or FAILED.
  return OpenStore().FindName(name);
}

void Env::DeleteEnvInSettings(const QORString& name) {
  OpenStore().RemoveName(name);
}

void Env::DeleteAllEnvInSettings() {
  OpenStore().ClearNames();
}

HRESULT Env::SwapEnvInSettings(unsigned first, unsigned second) {
  return OpenStore().SwapNames(first, second);
}

void Env::GetDefaultEnv(QORString& name, const QORString& windowType) {
  constexpr int NewDefaultAmbiance = 2;
  // Handed to the repository as the name to start from; which one depends on whether ambiance 2 is
  // activated.
  const char* const initial =
      QORVisBaseEnv::IsAmbianceActivated(NewDefaultAmbiance) ? "NeoPureWhite" : "PureWhite";
  name = QORVisStreamer(DefaultsRepository).ReadDefaultName(initial, windowType);
}

void Env::GetDefaultEnv(QORString& name, const QORSupport& support) {
  GetDefaultEnv(name, GetWindowType(support));
}

void Env::SetDefaultEnv(const QORString& name, const QORString& windowType) {
  QORVisStreamer(DefaultsRepository).WriteDefaultName(name, windowType);
}

void Env::SetDefaultEnv(const QORString& name, const QORSupport& support) {
  SetDefaultEnv(name, GetWindowType(support));
}

void Env::SetInfEnvWindowType(const QORString& windowType, QORSupport& support) {
  support.GetLetter().SetInfEnvWindowType(windowType);
}
