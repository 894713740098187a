/*
 * Holds the environment around a scene: backgrounds, lights, lighting and effects in _data, with
 * an ambiance and post effects beside it if it was made from them. The Create functions choose
 * between a predefined environment, a stored one and a new one. Edits change the held data first
 * and then go through SetModify or AfterEdit, which tell the attached stacks; background edits
 * also mark lighting that is derived from the sky. Accessors that take an index report E_FAIL or a
 * default when nothing is held there.
 */
#include "ambiance/QORVisInfiniteEnvironment.h"

#include <algorithm>

#include "System/QORNotification.h"
#include "ambiance/QORVisAmbiance.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "environment/QORVisInfiniteEnvironmentOverload.h"
#include "viewpoint/QORViewpointTypes.h"

QORImplementClass(QORVisInfiniteEnvironment, QORVizBaseIUnknown);
QORImplementEvent(QORVisInfiniteEnvironment, AMBIANCE_MODIFED);

namespace {

using Env = QORVisInfiniteEnvironment;
using Data = QORVisInfiniteEnvironmentExtendedData;

// For these names the Create functions return null, which therefore means that no environment is
// wanted and not that something failed.
bool IsNoEnvironment(const QORString& name) {
  return name == "None" || name == "Basic";
}

}  // namespace

Env::QORVisInfiniteEnvironment(const QORString& name, QORVisAmbiance* ambiance, QORVisPostEffects* effects)
    : _data(QORHandler<Data>::Adopt(Data::Create())), _ambiance(ambiance), _postEffects(effects) {
  _data->SetID(name);
}

Env::~QORVisInfiniteEnvironment() = default;

// Looks for the name among the predefined environments, then in the settings, and otherwise makes
// a new environment with that name as its ID. A result that isn't null therefore doesn't prove
// that the name was known.
Env* Env::Create(const QORString& name) {
  QORString chosen = name;
  // The name of the default environment replaces the word itself, and the checks below then apply
  // to it: a default of "None" also gives null.
  if (name == "Default") GetDefaultEnv(chosen);
  if (chosen.IsEmpty() || IsNoEnvironment(chosen)) return nullptr;
  if (Env* const predefined = QORVisInfiniteEnvironmentFactory::Create(chosen)) return predefined;
  if (Env* const stored = CreateFromSettings(chosen)) return stored;
  // The name is still "Default" only if no other name was found for it; an environment of that
  // name must not be made up.
  return chosen == "Default" ? nullptr : new Env(chosen);
}

// A predefined environment with the ID of the ambiance is preferred, and it is made without the
// given ambiance and effects. Only the new environment holds them. Both are updated before they
// are returned.
Env* Env::Create(QORVisAmbiance* ambiance, QORVisPostEffects* effects) {
  if (!ambiance || IsNoEnvironment(ambiance->GetID())) return nullptr;
  Env* environment = QORVisInfiniteEnvironmentFactory::Create(ambiance->GetID());
  if (!environment) environment = new Env("Ambiance", ambiance, effects);
  environment->Update();
  return environment;
}

Env* Env::Create() {
  return new Env("Custom");
}

// Makes an independent copy by cloning the data, the ambiance and the post effects. The stacks
// aren't carried over, so the copy has to be attached by itself.
Env* Env::Clone() const {
  Env* const copy = Create();
  // The data that Create brings along is only a placeholder and is replaced by the clone on the
  // next line.
  copy->_data = QORHandler<Data>::Adopt(_data->Clone());
  if (_ambiance) copy->_ambiance = QORHandler<QORVisAmbiance>::Adopt(_ambiance->Clone());
  if (_postEffects) copy->_postEffects = QORHandler<QORVisPostEffects>::Adopt(_postEffects->Clone());
  // This has to follow the exchange of _data, since SetType writes its overloads there; earlier
  // they would be lost with the placeholder.
  copy->SetType(_type);
  copy->_genericParameters = _genericParameters;
  return copy;
}

// The ambiance takes precedence, so an environment made from one answers with the ID of the
// ambiance and not with the "Ambiance" given to its data.
const QORString& Env::GetID() const {
  return _ambiance ? _ambiance->GetID() : _data->GetID(1);
}

const QORString& Env::GetInfoName() const {
  return _ambiance ? _ambiance->_GetName() : _data->GetName();
}

// The name goes to both places because GetInfoName asks the ambiance first, while the data can
// also be read without it.
void Env::SetInfoName(const QORString& name) {
  if (_ambiance) _ambiance->_SetName(name);
  _data->SetName(name);
}

// The type decides what the environment imposes on the view: the parallel type its projection, the
// perspective type projection and gravity, and any other type neither of them.
void Env::SetType(QORVisInfiniteEnvType type) {
  _type = type;
  const bool parallel = type == QORVisInfiniteEnvParallel, perspective = type == QORVisInfiniteEnvPerspective;
  // For the other types the overload is off and perspective is merely passed along as a value.
  _data->SetOverloadProjection(parallel || perspective,
                               parallel ? QORProjectionParallel : QORProjectionPerspective);
  _data->SetOverloadGravity(perspective, 1);
}

// The stacks.

void Env::Attach(QORVisInfiniteEnvironmentStack* stack) {
  // A null stack is ignored before anything is registered. Otherwise the stack is registered in up
  // to three places, which Detach has to match.
  if (!stack) return;
  _stacks.Attach(stack);
  if (_ambiance) _ambiance->_Attach(stack);
  if (_postEffects) _postEffects->_Attach(stack);
}

void Env::Detach(QORVisInfiniteEnvironmentStack* stack) {
  _stacks.Detach(stack);
  if (_ambiance) _ambiance->_Detach(stack);
  if (_postEffects) _postEffects->_Detach(stack);
}

// The data is marked before the stacks are told, so that a stack that looks at it at once finds it
// changed.
void Env::SetModify(bool recomputeDeferredDraw) {
  _data->SetModify();
  _stacks.SetModify(recomputeDeferredDraw);
}

// Only S_OK counts as a change. Errors and S_FALSE, which succeeds without changing anything, go
// back to the caller and leave the stacks alone.
HRESULT Env::AfterEdit(HRESULT result) {
  if (result == S_OK) SetModify();
  return result;
}

// Applies the overload either to the data or, with onSources, to the ambiance and the post effects
// it was made from; the data then only serves to initialize the overload.
void Env::ApplicateOverload(QORVisInfiniteEnvironmentOverload& overload, bool onSources) {
  if (!onSources) return overload.ApplicateOverload(*_data);
  // The overload must be initialized before it is applied to either source.
  overload.InitOverload(_ambiance, *_data);
  if (_ambiance) overload.ApplicateOverload(*_ambiance);
  if (_postEffects) overload.ApplicateOverload(*_postEffects);
}

// The result is a number and not just a flag: the shadow properties return how many lights
// qualify, the others 0 or 1. An unknown property gives 0.
int Env::IsActivated(EProperty property) const {
  // A light counts if its shadow is on, its shadow type is not beyond MixShadows in the order of
  // the enumeration, and casts holds for it. std::invoke accepts both member functions and data
  // members, and the cases below pass both.
  const auto count = [this](auto casts) {
    return static_cast<int>(std::ranges::count_if(_data->Lights(), [casts](const auto& light) {
      return light->_shadowActivation && light->_shadowType <= QORVisLightEnvData::MixShadows &&
             std::invoke(casts, *light);
    }));
  };
  // Compares by the order of the enumeration, so a new position mode changes the result depending
  // on where it is inserted. A hidden plane doesn't count.
  const auto hasAutomaticSize = [](const QORVisPlaneEnvData& plane) {
    return plane.IsShown() && plane._positionMode <= QORVisPlaneEnvData::QORVisPositionHalfManualWithZBuffer;
  };
  const QORVisPlaneEnvExtendedData& ground = Ground();
  switch (property) {
    case DefaultBackground:
      return _data->IsDefaultBgActivated();
    case DefaultLights:
      return !_data->GetOverloadLights();
    case DefaultProjection:
      return _data->GetOverloadProjection();
    case DefaultGravity:
      return _data->GetOverloadGravity();
    case MirrorOnPlane:
      // An active ground with a mirror coefficient of 0 reflects nothing and doesn't count.
      return ground._activation && ground._mirrorCoef != 0;
    case SSR:
      return Lighting().GetSSRData() && Lighting().GetSSRData()->_activeOnOpaque;
    // Here the data must exist and be active on opaque objects, whereas for SSAO below its mere
    // presence is enough.
    case SSAO:
      return Lighting().GetSSAOData() != nullptr;
    case VoxelAO:
      return Lighting().GetVoxelAOData() != nullptr;
    case ActiveVoxelAO:
      // Stricter than VoxelAO: the data must also have its bounding box set.
      return Lighting().GetVoxelAOData() && Lighting().GetVoxelAOData()->_boundingBox;
    case ShadowInterObjects:
      return count(&QORVisLightEnvData::IsShadowInterObbjectActivated);
    case ShadowOnPlane:
      // Without an active ground there is nothing to receive the shadows. Two lights that cast on
      // the ground give 2, but 0 as soon as the ground is switched off.
      return ground._activation && ground._groundActivation
                 ? count(&QORVisLightEnvData::IsShadowOnGroundActivated)
                 : 0;
    case Shadow:
      return count(&QORVisLightEnvData::_shadowActivation);
    case AutomaticPlanePosition:
      // One plane with an automatic position is enough, be it the ground or plane 1.
      return ground.IsAutomaticPosition() || _data->Plane(1).IsAutomaticPosition();
    case AutomaticPlaneSize:
      return hasAutomaticSize(ground) || hasAutomaticSize(_data->Plane(1));
    default:
      return 0;
  }
}

// Backgrounds.

void Env::InvalidSkyLighting() {
  QORVisProceduralIBLData* const lighting = Lighting().GetProceduralIBLData();
  // Only lighting generated from a shot is marked for regeneration; other input types keep what
  // they have.
  if (lighting && lighting->_inputType == QORVisProceduralIBLData::Shot) lighting->_regenerate = 1;
}

// The sky lighting is marked before AfterEdit tells the stacks, so that they find the request
// together with the new background. A result other than S_OK does neither.
HRESULT Env::AfterBackgroundEdit(HRESULT result) {
  if (result == S_OK) InvalidSkyLighting();
  return AfterEdit(result);
}

// Gives null if there is no such background or if it has no shader data. The pointer leads into
// the held data even though the method is const, so whoever writes through it must finish with
// AfterBackgroundEdit.
QORVisParameters* Env::GetBackgroundBag(unsigned index) const {
  const QORVisBackgroundEnvExtendedData* const background = _data->Background(index);
  return background && background->GetShaderData() ? &background->GetShaderData()->_parameters : nullptr;
}

// With replace the whole bag is overwritten, and parameters missing from the new one are gone;
// otherwise the new ones go through Update. Either way it counts as a change, even if the values
// were the same.
HRESULT Env::ModifyShaderBackground(unsigned index, const QORVisParameters& parameters, bool replace) {
  QORVisParameters* const bag = GetBackgroundBag(index);
  if (!bag) return E_FAIL;
  if (replace)
    *bag = parameters;
  else
    bag->Update(parameters, "", "");
  return AfterBackgroundEdit(S_OK);
}

// The setter of the bag decides: its result is returned as it is, and only S_OK tells the stacks.
HRESULT Env::ModifyShaderBackground(unsigned index, const char* name, float value) {
  QORVisParameters* const bag = GetBackgroundBag(index);
  return bag ? AfterBackgroundEdit(bag->SetParamValue(name, value)) : E_FAIL;
}

HRESULT Env::ModifyShaderBackground(unsigned index, const char* name, const QORVisColorf& color) {
  QORVisParameters* const bag = GetBackgroundBag(index);
  return bag ? AfterBackgroundEdit(bag->SetParamColorRGBA(name, color)) : E_FAIL;
}

HRESULT Env::ModifyShaderBackground(unsigned index, const char* name, const QORString& textureFile) {
  QORVisParameters* const bag = GetBackgroundBag(index);
  return bag ? AfterBackgroundEdit(bag->SetParamTexture(name, textureFile)) : E_FAIL;
}

// Reading leaves the stacks alone. Without a bag the caller's variables aren't touched.
HRESULT Env::GetShaderBackgroundData(unsigned index, const char* name, float& value, float& lower,
                                     float& upper, float& step) const {
  const QORVisParameters* const bag = GetBackgroundBag(index);
  return bag ? bag->GetParamValue(name, value, lower, upper, step) : E_FAIL;
}

HRESULT Env::GetShaderBackgroundData(unsigned index, const char* name, QORVisColorf& color) const {
  const QORVisParameters* const bag = GetBackgroundBag(index);
  return bag ? bag->GetParamColor(name, color) : E_FAIL;
}

HRESULT Env::GetShaderBackgroundData(unsigned index, const char* name, QORString& textureFile) const {
  const QORVisParameters* const bag = GetBackgroundBag(index);
  return bag ? bag->GetParamTexture(name, textureFile) : E_FAIL;
}

HRESULT Env::GetShaderBackgroundParam(unsigned index, unsigned parameter, QORString& name) const {
  const QORVisParameters* const bag = GetBackgroundBag(index);
  return bag ? bag->GetParamName(parameter, name) : E_FAIL;
}

HRESULT Env::GetBackgroundData(unsigned index, QORVisBackgroundEnvData& base,
                               QORVisBackgroundEnvData::QORVisBackgroundType& type) const {
  // GetBackgroundType answers Uniform for a missing background too, so the type is written only if
  // there is one. The result comes from the shorter overload.
  if (_data->Background(index)) type = GetBackgroundType(index);
  return GetBackgroundData(index, base);
}

QORVisBackgroundEnvData::QORVisBackgroundType Env::GetBackgroundType(unsigned index) const {
  return _data->Background(index) ? _data->Background(index)->GetType() : QORVisBackgroundEnvData::Uniform;
}

HRESULT Env::GetUniformBackgroundData(unsigned index, QORVisUniformBackgroundEnvData& data) const {
  // The background is checked here, before it is asked for its data; after that, Copy determines
  // the result.
  return _data->Background(index) ? Copy(_data->Background(index)->GetUniformData(), data) : E_FAIL;
}

HRESULT Env::GetSkyData(unsigned index, QORVisSkyEnvData& data) const {
  return _data->Background(index) ? Copy(_data->Background(index)->GetSkyData(), data) : E_FAIL;
}

HRESULT Env::GetTexturedBackgroundData(unsigned index, QORVisTexturedBackgroundEnvData& data) const {
  return _data->Background(index) ? Copy(_data->Background(index)->GetTexturedData(), data) : E_FAIL;
}

HRESULT Env::GetShaderBackgroundData(unsigned index, QORVisShaderBackgroundEnvData& data) const {
  return _data->Background(index) ? Copy(_data->Background(index)->GetShaderData(), data) : E_FAIL;
}

// No result comes back from the removal, so it is reported as a change in any case, even if the
// index was unknown.
void Env::RemoveBackground(unsigned index) {
  _data->RemoveBackground(index);
  AfterBackgroundEdit(S_OK);
}

void Env::RemoveBackgrounds(QORVisBackgroundEnvData::QORVisBackgroundPosition position) {
  _data->EmptyBackgrounds(position);
  AfterBackgroundEdit(S_OK);
}

void Env::RemoveAllBackgrounds() {
  _data->EmptyBackgrounds();
  AfterBackgroundEdit(S_OK);
}

void Env::SwapBackgrounds(unsigned first, unsigned second) {
  _data->SwapBackgrounds(first, second);
  AfterBackgroundEdit(S_OK);
}

void Env::SetBackgroundMainColor(const QORVisColor& color) {
  // The kind of overload and the colour belong together, and both are set before the one
  // notification.
  _data->SetOverloadBg(Data::MainColor);
  _data->SetOverloadBgColor(color);
  AfterBackgroundEdit(S_OK);
}

// Lights.

int Env::AdoptLight(QORVisLightEnvExtendedData* light) {
  const int index = _data->AddLight(light);
  SetModify();
  return index;
}

int Env::AddLight(const QORVisLightEnvData& light) {
  return AdoptLight(new QORVisLightEnvExtendedData(light, QORVisLightEnvData::BasicLight));
}

int Env::AddMinerLamp(const QORVisLightEnvData& light) {
  return AdoptLight(new QORVisLightEnvExtendedData(light, QORVisLightEnvData::MinerLamp));
}

int Env::AddSun(const QORVisLightEnvData& light, const QORVisSunEnvData& sun) {
  auto* const held = new QORVisLightEnvExtendedData(light, QORVisLightEnvData::Sun);
  // The sun is filled in before the light is added, so the stacks are told once and about a
  // complete light.
  held->Modify(sun);
  return AdoptLight(held);
}

// Replaces the settings common to all lights. The assignment goes through the base type, so what
// the extended light adds, such as the data of a sun, is not replaced.
HRESULT Env::ModifyLight(unsigned index, const QORVisLightEnvData& light) {
  QORVisLightEnvData* const held = _data->Light(index);
  if (!held) return E_FAIL;
  // Equal settings give S_FALSE and spare the stacks an update.
  if (*held == light) return S_FALSE;
  *held = light;
  return AfterEdit(S_OK);
}

HRESULT Env::GetLightData(unsigned index, QORVisLightEnvData& light,
                          QORVisLightEnvData::QORVisLightType& type) const {
  // As with backgrounds, the type is left alone for a missing light, because GetLightType would
  // answer BasicLight.
  if (_data->Light(index)) type = GetLightType(index);
  return GetLightData(index, light);
}

QORVisLightEnvData::QORVisLightType Env::GetLightType(unsigned index) const {
  return _data->Light(index) ? _data->Light(index)->GetType() : QORVisLightEnvData::BasicLight;
}

HRESULT Env::GetSunData(unsigned index, QORVisSunEnvData& sun) const {
  return _data->Light(index) ? Copy(_data->Light(index)->GetSunData(), sun) : E_FAIL;
}

// Light from everywhere.

void Env::SetGlobalIllumination(const QORVisUniformGIEnvData& data) {
  // The data is stored first and the overload switched on after it, so the environment never
  // imposes lighting that it doesn't hold yet.
  Lighting().SetGlobalIllumination(data);
  SetOverloadGlobalIllumination(1);
}

void Env::SetGlobalIllumination(const QORVisFacticeLightsGIEnvData& data) {
  Lighting().SetGlobalIllumination(data);
  SetOverloadGlobalIllumination(1);
}

// Changes only the common part of whatever illumination is held, and nothing if there is none. The
// overload stays as it was, and the stacks are told in both cases.
void Env::SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common) {
  if (QORVisGlobalIlluminationEnvData* const held = Lighting().GetGIData()) held->Apply(common);
  SetModify();
}

// Takes the data by value since the common part is written over it. Screen space occlusion is
// removed, as this form describes illumination without it.
void Env::SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common, QORVisUniformGIEnvData data) {
  data.Apply(common);
  Lighting().RemoveSSAO();
  SetGlobalIllumination(data);
}

void Env::SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common,
                                QORVisFacticeLightsGIEnvData data) {
  data.Apply(common);
  Lighting().RemoveSSAO();
  SetGlobalIllumination(data);
}

// The counterpart with occlusion: uniform illumination with its default values, the common part
// applied over them, and the occlusion stored beside it.
void Env::SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common,
                                const QORVisSSAOData& occlusion) {
  QORVisUniformGIEnvData data;
  data.Apply(common);
  Lighting().SetSSAO(occlusion);
  SetGlobalIllumination(data);
}

HRESULT Env::GetGlobalIllumination(QORVisGlobalIlluminationEnvData& common,
                                   QORVisGlobalIlluminationEnvData::EType& type) const {
  if (Lighting().GetGIData()) type = GetGlobalIlluminationType();
  return GetGlobalIllumination(common);
}

// The overload stays on after the removal, so the environment goes on deciding about global
// illumination; ActivateGlobalIllumination(0) is the call that gives it up.
void Env::RemoveGlobalIllumination() {
  Lighting().RemoveGlobalIllumination();
  SetOverloadGlobalIllumination(1);
}

// Switches the held illumination and the overload together. If none is held, only the overload
// follows.
void Env::ActivateGlobalIllumination(int on) {
  if (QORVisGlobalIlluminationEnvData* const held = Lighting().GetGIData()) held->_activation = on;
  SetOverloadGlobalIllumination(on);
}

int Env::IsGlobalIlluminationActivated() const {
  return Lighting().GetGIData() ? Lighting().GetGIData()->_activation : 0;
}

// Removes one kind of occlusion and leaves the others. The stacks are told even if that kind
// wasn't present.
void Env::RemoveAmbOcclusion(AO::EType type) {
  if (type == AO::ScreenSpace) Lighting().RemoveSSAO();
  if (type == AO::Voxel) Lighting().RemoveVoxelAO();
  if (type == AO::HighQuality) Lighting().RemoveHQAO();
  SetModify();
}

// Turns the map into image based lighting, with the cube map as the specular part. Maps in any
// other mode aren't stored and only lead to a notification.
void Env::SetEnvMap(const QORVisEnvMapData& map) {
  if (map._mode != QORVisEnvMapData::ImageBasedLighting) return SetModify();
  QORVisIBLData lighting;
  lighting._specularMap = map._cubeMap;
  lighting._diffuseMap = map._diffuseCubeMap;
  lighting._transfoMatrix = map._transfoMatrix;
  SetSkyLighting(lighting);
}

HRESULT Env::GetEnvMap(QORVisEnvMapData& map) const {
  const QORVisIBLData* const lighting = Lighting().GetIBLData();
  // Without image based lighting the caller's map stays as it was.
  if (!lighting) return E_FAIL;
  map._cubeMap = lighting->_specularMap;
  map._diffuseCubeMap = lighting->_diffuseMap;
  return S_OK;
}

// Effects.

int Env::AddEffect(const QORVisEffectData& effect) {
  const int index = Effects().AddCustomEffect(effect);
  SetModify();
  return index;
}

// Null means that there is no such effect; an existing one always has a bag. As with backgrounds,
// the pointer leads into the held data.
QORVisParameters* Env::GetEffectBag(unsigned index) const {
  QORVisEffectData* const effect = Effects().CustomEffect(index);
  return effect ? &effect->_parameters : nullptr;
}

// Effects finish with AfterEdit and not AfterBackgroundEdit, so changing one doesn't have the sky
// lighting generated again.
HRESULT Env::ModifyEffect(unsigned index, const QORVisParameters& parameters) {
  QORVisParameters* const bag = GetEffectBag(index);
  if (!bag) return E_FAIL;
  bag->Update(parameters, "", "");
  return AfterEdit(S_OK);
}

// A failure of the setter reaches the caller unchanged, and the stacks aren't told.
HRESULT Env::ModifyEffect(unsigned index, const char* name, float value) {
  QORVisParameters* const bag = GetEffectBag(index);
  return bag ? AfterEdit(bag->SetParamValue(name, value)) : E_FAIL;
}

HRESULT Env::ModifyEffect(unsigned index, const char* name, const QORVisColorf& color) {
  QORVisParameters* const bag = GetEffectBag(index);
  return bag ? AfterEdit(bag->SetParamColorRGBA(name, color)) : E_FAIL;
}

HRESULT Env::ModifyEffect(unsigned index, const char* name, const QORString& textureFile) {
  QORVisParameters* const bag = GetEffectBag(index);
  return bag ? AfterEdit(bag->SetParamTexture(name, textureFile)) : E_FAIL;
}

HRESULT Env::GetEffectData(unsigned index, const char* name, float& value, float& lower, float& upper,
                           float& step) const {
  const QORVisParameters* const bag = GetEffectBag(index);
  return bag ? bag->GetParamValue(name, value, lower, upper, step) : E_FAIL;
}

HRESULT Env::GetEffectData(unsigned index, const char* name, QORVisColorf& color) const {
  const QORVisParameters* const bag = GetEffectBag(index);
  return bag ? bag->GetParamColor(name, color) : E_FAIL;
}

HRESULT Env::GetEffectData(unsigned index, const char* name, QORString& textureFile) const {
  const QORVisParameters* const bag = GetEffectBag(index);
  return bag ? bag->GetParamTexture(name, textureFile) : E_FAIL;
}

// The first index chooses the effect, the second the parameter in its bag, whose name is returned;
// the bag's own result reports whether that worked.
HRESULT Env::GetEffectParam(unsigned index, unsigned parameter, QORString& name) const {
  const QORVisParameters* const bag = GetEffectBag(index);
  return bag ? bag->GetParamName(parameter, name) : E_FAIL;
}
