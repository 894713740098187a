/*
 * Keeps the settings of the post effects as one group of parameters for each effect type, in
 * _groups. The state "Type" of a group tells which variant it holds, 0 being none, and the other
 * parameters are that variant's. The typed getters and setters go through Read and Change, which
 * use the field lists of FieldsOf to carry values between an effect's structure and its group. Get
 * and Set work on the parameters themselves, and the settings repository is read through Set as
 * well.
 */
#include "ambiance/QORVisPostEffects.h"

#include <algorithm>

#include "ambiance/QORVisStreamer.h"
#include "textures/VisTextureFactory.h"

QORImplementClass(QORVisPostEffects, QORVizBaseIUnknown);

namespace {

using Effects = QORVisPostEffects;
using Level = QORVisStreamer::Level;

// The effect type is the index, so the rows must keep the order of EObjectType. The place of a
// variant's name is its number in "Type", with None at 0. The first column also names the group's
// level in the settings, so renaming one loses touch with what is stored.
constexpr struct {
  const char *name, *variants;
} Groups[] = {{"None", ""},
              {"ToneMapping", "None;Photographic;Filmic;"},
              {"Bloom", "None;Basic;"},
              {"DepthOfField", "None;Bokeh;"},
              {"ColorGrading", "None;LUT;"},
              {"MotionBlur", "None;CameraMotion;"}};

// A negative type turns into a huge size_t and fails as well, so one comparison covers both ends.
bool IsGroup(Effects::EObjectType type) {
  return static_cast<size_t>(type) < std::size(Groups);
}

// The fields refer to the members of e, which is why it isn't const: Read fills an effect through
// such a list. The effect must outlive the list.
QORVisFields FieldsOf(Effects::ToneMapping::Generic& e) {
  return {
      QORVisFieldOf(e.exposure, "Exposure").Range(-10, 10, 0.1f),
      QORVisFieldOf(e.autoExposure.activation, "AutoExposure"),
      QORVisFieldOf(e.autoExposure.clampMin, "AutoExposureClampMin").Range(-10, 20, 0.1f),
      QORVisFieldOf(e.autoExposure.clampMax, "AutoExposureClampMax").Range(-10, 20, 0.1f),
      QORVisFieldOf(e.autoExposure.regionOfInterest, "AutoExposureRegionOfInterest"),
      QORVisFieldOf(e.gammaCorrection, "GammaCorrection").Range(0, 10, 0.1f),
      QORVisFieldOf(e.vignetting, "Vignetting").Range(0, 1, -1),
  };
}

QORVisFields FieldsOf(Effects::ToneMapping::Photographic& e) {
  // The cast picks the overload for the common part. Without it the function would call itself
  // without end.
  return QORVisEnvBlock::Join(
      {FieldsOf(static_cast<Effects::ToneMapping::Generic&>(e)),
       {QORVisFieldOf(e.crushBlack, "CrushBlack"), QORVisFieldOf(e.burnHighlight, "BurnHighlight"),
        QORVisFieldOf(e.saturation, "Saturation"), QORVisFieldOf(e.colorCorrection, "ColorCorrection")}});
}

QORVisFields FieldsOf(Effects::ToneMapping::Filmic& e) {
  return QORVisEnvBlock::Join(
      {FieldsOf(static_cast<Effects::ToneMapping::Generic&>(e)),
       {QORVisFieldOf(e.a, "A"), QORVisFieldOf(e.b, "B"), QORVisFieldOf(e.c, "C"), QORVisFieldOf(e.d, "D"),
        QORVisFieldOf(e.e, "E"), QORVisFieldOf(e.f, "F"), QORVisFieldOf(e.w, "W").Range(0, 100, 0.1f)}});
}

QORVisFields FieldsOf(Effects::Bloom::Basic& e) {
  return {QORVisFieldOf(e.intensity, "Intensity").Range(0, 1, -1),
          QORVisFieldOf(e.intensityThreshold, "IntensityThreshold").Range(0, 1, -1)};
}

QORVisFields FieldsOf(Effects::DepthOfField::Bokeh& e) {
  return {QORVisFieldOf(e.bokehTexture, "BokehTexture")};
}

QORVisFields FieldsOf(Effects::ColorGrading::LUT& e) {
  return {QORVisFieldOf(e.lookupTable, "LookupTable"), QORVisFieldOf(e.tileSize, "TileSize").Range(1, 1024)};
}

QORVisFields FieldsOf(Effects::MotionBlur::CameraMotion& e) {
  return {QORVisFieldOf(e.strength, "Strength").Range(0, 4, 0.1f)};
}

int GetType(const QORVisParameters& group) {
  // A getter that fails leaves its output alone, so parameters without a "Type" count as 0, none.
  int type = 0;
  group.GetParamState("Type", type);
  return type;
}

// Afterwards the group takes no other names.
void Fill(QORVisParameters& group, Effects::EObjectType type, int variant, const QORVisFields& fields) {
  // The group may be settled from an earlier Fill and would then refuse the new names. Emptying it
  // drops those of the variant before.
  group.SetModificationMode(QORVisParameters::ModifyAndAdd);
  group.EmptyParams();
  group.SetParamState("Type", variant, QORUnicodeString(Groups[type].variants));
  QORVisEnvBlock::ToParameters(fields, group);
  group.SetModificationMode(QORVisParameters::ModifyOnly);
}

void FillWithDefaults(QORVisParameters& group, Effects::EObjectType type, int variant) {
  // Takes the effect by value, as FieldsOf needs something it can refer to and change; the copy
  // lasts until Fill is done.
  const auto fill = [&](auto effect) { Fill(group, type, variant, FieldsOf(effect)); };
  if (variant == 0) return Fill(group, type, 0, {});
  // Tone mapping has two variants, and a number that is neither leaves the group as it was. The
  // types below have one effect each, whose defaults serve for any variant but 0.
  if (type == Effects::eToneMapping && variant == Effects::ToneMapping::ePhotographic)
    fill(Effects::ToneMapping::Photographic());
  if (type == Effects::eToneMapping && variant == Effects::ToneMapping::eFilmic)
    fill(Effects::ToneMapping::Filmic());
  if (type == Effects::eBloom) fill(Effects::Bloom::Basic());
  if (type == Effects::eDepthOfField) fill(Effects::DepthOfField::Bokeh());
  if (type == Effects::eColorGrading) fill(Effects::ColorGrading::LUT());
  if (type == Effects::eMotionBlur) fill(Effects::MotionBlur::CameraMotion());
}

// A texture may be given as an object or as a file, whichever the group held before.
void MergeTextures(QORVisParameters& group, const QORVisParameters& given) {
  QORString name, file;
  IVisTexturePtr texture;
  // A settled group refuses to turn a file name into a texture object or back, since these are two
  // parameter types.
  group.SetModificationMode(QORVisParameters::ModifyAndAdd);
  // Ends at the first index past the last parameter, where GetParamName fails.
  for (unsigned i = 0; SUCCEEDED(given.GetParamName(i, name)); ++i) {
    const char* const key = name.CastToCharPtr();
    // Skips what the group doesn't hold as a texture. While the group is open to additions, this
    // test keeps foreign names out.
    if (FAILED(group.GetParamTexture(key, file)) && FAILED(group.GetParamTexture(key, texture))) continue;
    if (SUCCEEDED(given.GetParamTexture(key, file)))
      group.SetParamTexture(key, file);
    else if (SUCCEEDED(given.GetParamTexture(key, texture)))
      group.SetParamTexture(key, texture);
  }
  group.SetModificationMode(QORVisParameters::ModifyOnly);
}

}  // namespace

Effects::QORVisPostEffects() {
  for (const EObjectType type : {eToneMapping, eBloom, eDepthOfField, eColorGrading}) Unset(type);
}

Effects::~QORVisPostEffects() = default;

Effects* Effects::Create() {
  return new Effects;
}

Effects* Effects::Clone() const {
  return &(*Create() = *this);
}

// Copies the groups alone: the base class keeps its own state, and _SetModify isn't called.
Effects& Effects::operator=(const Effects& other) {
  _groups = other._groups;
  return *this;
}

bool Effects::operator==(const Effects& other) const {
  // The parameters offer only operator!=, hence the negation. Bounds, flags and order don't count
  // there, so they don't here.
  return std::ranges::equal(_groups, other._groups, [](const auto& a, const auto& b) { return !(a != b); });
}

bool Effects::Get(EObjectType type, QORVisParameters& parameters) const {
  if (!IsGroup(type)) return false;
  parameters = _groups[type];
  return true;
}

void Effects::Set(EObjectType type, const QORVisParameters& parameters) {
  if (!IsGroup(type)) return;
  QORVisParameters& group = _groups[type];
  // On a change of variant the group first gets the new defaults, so names that the caller leaves
  // out have a value. With the same variant they keep what they had. Parameters without a "Type"
  // count as none, so a caller who passes just an exposure to a tone mapping in use resets it;
  // start from what Get returns instead.
  if (type != eNone && GetType(parameters) != GetType(group))
    FillWithDefaults(group, type, GetType(parameters));
  group.Update(parameters, "", "");
  // Comes after Update, once the group has its final variant. A group without an effect has no
  // textures to merge.
  if (type != eNone && GetType(group) != 0) MergeTextures(group, parameters);
  _SetModify(false);
}

void Effects::Unset(EObjectType type) {
  if (!IsGroup(type)) return;
  // The group of eNone has no variants and keeps its parameters.
  if (type != eNone) Fill(_groups[type], type, 0, {});
  _SetModify(false);
}

int Effects::GetVariant(EObjectType type) const {
  // The type is an index without a check here, so it must be one that IsGroup accepts.
  return GetType(_groups[type]);
}

template <class Effect>
bool Effects::Read(EObjectType type, int variant, Effect& effect) const {
  // The effect is left untouched when the group holds another variant or none.
  if (GetVariant(type) != variant) return false;
  const QORVisFields fields = FieldsOf(effect);
  QORVisEnvBlock::FromParameters(fields, _groups[type]);
  for (const QORVisField& field : fields) {
    // Null for fields of other kinds, so the loop deals with textures alone.
    IVisTexturePtr* const* const texture = std::get_if<IVisTexturePtr*>(&field.value);
    // When the group names a file, the texture is created from it at each reading. When it holds
    // an object, this getter fails and the value from FromParameters stays.
    if (QORString file; texture && SUCCEEDED(_groups[type].GetParamTexture(field.key, file)))
      **texture = VisTextureFactory::CreateTextureFromFile(file.CastToCharPtr(), type == eDepthOfField, true);
  }
  return true;
}

template <class Effect>
void Effects::Change(EObjectType type, int variant, const Effect& effect) {
  Effect held;
  // The same effect again does nothing, and _SetModify isn't called. The variant is tested first:
  // an effect with default values must still be set when the group holds none.
  if (Read(type, variant, held) && held == effect) return;
  // The copy into held gives FieldsOf something it may refer to, as the effect itself is const.
  Fill(_groups[type], type, variant, FieldsOf(held = effect));
  _SetModify(false);
}

bool Effects::GetToneMapping(ToneMapping::Photographic& effect) const {
  return Read(eToneMapping, ToneMapping::ePhotographic, effect);
}

void Effects::SetToneMapping(const ToneMapping::Photographic& effect) {
  Change(eToneMapping, ToneMapping::ePhotographic, effect);
}

bool Effects::GetToneMapping(ToneMapping::Filmic& effect) const {
  return Read(eToneMapping, ToneMapping::eFilmic, effect);
}

void Effects::SetToneMapping(const ToneMapping::Filmic& effect) {
  Change(eToneMapping, ToneMapping::eFilmic, effect);
}

bool Effects::GetBloom(Bloom::Basic& effect) const {
  return Read(eBloom, Bloom::eBasic, effect);
}

void Effects::SetBloom(const Bloom::Basic& effect) {
  Change(eBloom, Bloom::eBasic, effect);
}

bool Effects::GetDepthOfField(DepthOfField::Bokeh& effect) const {
  return Read(eDepthOfField, DepthOfField::eBokeh, effect);
}

void Effects::SetDepthOfField(const DepthOfField::Bokeh& effect) {
  Change(eDepthOfField, DepthOfField::eBokeh, effect);
}

bool Effects::GetColorGrading(ColorGrading::LUT& effect) const {
  if (!Read(eColorGrading, ColorGrading::eLUT, effect)) return false;
  // A negative size becomes 0, while 0 and above stay. Change compares with what Read gives,
  // before this step.
  effect.tileSize = std::max(effect.tileSize, 0);
  return true;
}

void Effects::SetColorGrading(const ColorGrading::LUT& effect) {
  Change(eColorGrading, ColorGrading::eLUT, effect);
}

bool Effects::GetMotionBlur(MotionBlur::CameraMotion& effect) const {
  return Read(eMotionBlur, MotionBlur::eCameraMotion, effect);
}

void Effects::SetMotionBlur(const MotionBlur::CameraMotion& effect) {
  Change(eMotionBlur, MotionBlur::eCameraMotion, effect);
}

Effects* Effects::CreateFromSettings(const char* name) {
  Effects* const effects = Create();
  QORVisStreamer streamer(QORVisStreamer::EnvironmentRepository);
  const Level object(streamer, name), all(streamer, "PostEffects");
  // Relies on the types being consecutive with eMotionBlur last. A type added after it needs both
  // this bound and that of _Write raised, and a row in Groups.
  for (int type = eNone; type <= eMotionBlur; ++type) {
    const Level group(streamer, Groups[type].name);
    // New for each group, so that nothing of the one before gets into Set.
    QORVisParameters parameters;
    streamer.ReadParameters(parameters);
    effects->Set(EObjectType{type}, parameters);
  }
  return effects;
}

void Effects::_Write(QORVisStreamer& streamer, const QORString& name) const {
  // The same levels as in CreateFromSettings, which must match for the settings to be found again.
  const Level object(streamer, name), all(streamer, "PostEffects");
  streamer.WriteUInt("Version", 0);
  // The calls written below use this variable's name. For type 2 the text is
  // "effects->Set(QORVisPostEffects::EObjectType{2}, parameters)", so the two must change
  // together.
  streamer.WriteCode("QORVisPostEffects* effects = QORVisPostEffects::Create();\n");
  for (int type = eNone; type <= eMotionBlur; ++type) {
    const Level group(streamer, Groups[type].name);
    streamer.WriteParametersFor(_groups[type], "effects->Set(QORVisPostEffects::EObjectType{" +
                                                   std::to_string(type) + "}, parameters)");
  }
}
