/*
 * Keeps a set of environment and camera settings, stores them as preferences and imposes them on
 * an ambiance, on post effects or on the extended data of an environment. Activate records which
 * domains are requested; Init must run before the Overload methods, as it derives from those
 * requests and from the input the _effective flags that they test. When there is an ambiance, the
 * data overload returns at once. The ground and the occlusion radius can also be derived from what
 * a support shows.
 */
#include "environment/QORVisInfiniteEnvMainOverload.h"

#include <bit>
#include <span>
#include <utility>

#include "Math/QORMathConstant.h"
#include "System/QORSysPreferenceRepository.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "ambiance/QORVisPostEffects.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QORToMatrix.h"
#include "graph/QORSGHelper.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORVisInfiniteEnvMainOverload, QORVisInfiniteEnvironmentOverload);

namespace {

using Main = QORVisInfiniteEnvMainOverload;

// Environments are described with z upwards. For each up direction, where their axes go.
constexpr QORMathTransformation UpFrames[] = {
    {{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {}},  {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}, {}},
    {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {}},  {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {}},
    {{-1, 0, 0}, {0, 1, 0}, {0, 0, -1}, {}}, {}};
// Indexed by the main axis of the lighting map; the empty entry is the default transformation.
constexpr QORMathTransformation MainAxisFrames[] = {
    {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {}}, {}, {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}, {}}};
// The index into this table is what the preferences store, so a new order would change the meaning
// of saved settings.
constexpr const char* MapNames[] = {"Neon4", "Neon10", "Neon18", "SkyLine"};

// An index may come straight from the preferences. One outside the table, or a negative one, which
// becomes huge as size_t, gives the default transformation.
QORMathTransformation GetFrame(std::span<const QORMathTransformation> frames, size_t index) {
  return index < frames.size() ? frames[index] : QORMathTransformation();
}

QORMathTransformation GetOrientation(Main::Global::EUpDirection up, float rotation) {
  const QORMathTransformation frame = GetFrame(UpFrames, up);
  return rotation == 0 ? frame : QORMathTransformation({}, {0, 0, 1}, rotation * QORDegreeToRadian) * frame;
}

// Map 1 with ".hdr" gives "AmbienceOverloader_Neon10.hdr"; an index past the table gives an empty
// string.
QORString GetMapFile(size_t map, const char* ending) {
  return map < std::size(MapNames) ? QORString("AmbienceOverloader_") + MapNames[map] + ending : QORString();
}

// Turns the whole environment. The plane and the directions of skies and lights are multiplied by
// the matrix itself, while shader backgrounds and the lighting map get the inverse, which leads a
// direction back into the environment's own frame.
void Turn(QORVisInfiniteEnvironmentExtendedData& data, const QORMathTransformation& turn) {
  data.SetGlobalTransfo(turn);
  const QOR4x4Matrix matrix = QORToMatrix(turn), inverse = QORInverse(matrix);
  QORVisPlaneEnvData& plane = data.Plane(0);
  plane._origin = matrix * plane._origin;
  plane._normal = matrix * plane._normal;
  plane._direction = matrix * plane._direction;
  for (const auto& background : data.Backgrounds()) {
    if (background->GetSkyData()) background->_direction = matrix * background->_direction;
    if (QORVisShaderBackgroundEnvData* const shader = background->GetShaderData()) {
      shader->_parameters.SetParamMatrix("u_Matrix", inverse);
      shader->_parameters.SetParamShaderOption("BACKGROUND_MATRIX", true, 1);
    }
  }
  // With the inverse on the right, a direction is turned back first and then goes through the
  // matrix that the map had before. Lighting of another type, or none, fails the cast and is left
  // alone.
  if (auto* const lighting = dynamic_cast<QORVisBaseIBLData*>(data.GlobalLighting().GetSkyLightingData()))
    lighting->_transfoMatrix = lighting->_transfoMatrix * inverse;
  for (const auto& light : data.Lights()) {
    // Miner lamps keep their direction; the lights that OverloadLights adds are of this type.
    if (light->GetType() != QORVisLightEnvData::MinerLamp) light->_direction = matrix * light->_direction;
  }
}

QORSysPreferenceRepository* GetPreferences() {
  return QORSysPreferenceRepository::GetPreferenceRepository("QORVisAmbience_Overload");
}

}  // namespace

// The settings are saved here while the members still exist.
Main::~QORVisInfiniteEnvMainOverload() {
  _WritePreferences();
}

// Each setting is handed over as the numbers that it consists of.
template <class Visitor>
void Main::ForEachPreference(Visitor visit) {
  // The first argument serves for its type alone. A setting is copied into an array of such
  // numbers, shown to the visitor and copied back, so a visitor can read or change it: an origin
  // of three doubles becomes an array of three. The cast doesn't compile unless the array has
  // exactly the size of the setting.
  const auto as = [&visit]<class Number, class Setting>(Number, const char* key, Setting& setting) {
    auto numbers = std::bit_cast<std::array<Number, sizeof(Setting) / sizeof(Number)>>(setting);
    visit(key, numbers);
    setting = std::bit_cast<Setting>(numbers);
  };
  // Reading and writing share this list, so a new setting needs one entry here. A changed key or
  // number type would cut a setting off from the values already stored.
  as(int(), "Global.Node", _global.mode);
  as(int(), "Global.Up", _global.up);
  as(float(), "Global.Rotation", _global.rotation);
  as(int(), "Ground.Node", _ground.mode);
  as(double(), "Ground.Origin", _ground.origin);
  as(float(), "Ground.Radius", _ground.radius);
  as(int(), "Background.Node", _background.mode);
  as(float(), "Background.Col", _background.colors);
  as(int(), "LightSources.Mode", _lights.mode);
  as(unsigned(), "LightSources.Number", _lights.count);
  as(float(), "LightSources.Intensity", _lights.intensity);
  as(float(), "LightSources.Direction", _lights.directions);
  as(int(), "EnvLighting.Mode", _lighting.mode);
  as(float(), "EnvLighting.Intensity", _lighting.intensity);
  as(int(), "EnvLighting.MainAxis", _lighting.axis);
  as(float(), "EnvLighting.Rotation", _lighting.rotation);
  as(int(), "EnvLighting.Map", _lighting.map);
  as(int(), "AO.Mode", _occlusion.mode);
  as(float(), "AO.Intensity", _occlusion.intensity);
  as(float(), "AO.Radius", _occlusion.radius);
  as(int(), "Exposure.Mode", _exposure.mode);
  as(float(), "Exposure.EV", _exposure.ev);
  as(float(), "Exposure.EVC", _exposure.evc);
  as(float(), "Exposure.EVMin", _exposure.evMin);
  as(float(), "Exposure.EVMax", _exposure.evMax);
  as(int(), "MotionBlur.Mode", _motionBlur.mode);
  as(float(), "MotionBlur.Stength", _motionBlur.strength);
}

void Main::_ReadPreferences() {
  const QORSysPreferenceRepository* const preferences = GetPreferences();
  if (!preferences) return;
  ForEachPreference([preferences](const char* key, auto& numbers) {
    // The copy starts with the present values, so what the repository doesn't fill in stays as it
    // is. It is taken over as a whole or not at all: one NaN in the origin rejects all its
    // coordinates.
    auto read = numbers;
    preferences->ReadPreference(key, read.data(), static_cast<int>(read.size()));
    if (std::ranges::all_of(read, [](double number) { return std::isfinite(number); })) numbers = read;
  });
  // Both OverloadLights methods use the count to index the directions, so a stored number above
  // MaxLights must be cut down.
  _lights.count = std::min(_lights.count, MaxLights);
  // A stored Place keeps its stored origin and radius; in other modes the next UpdateGround
  // measures them.
  _groundNeedsUpdate = _ground.mode != Ground::Place;
}

void Main::_WritePreferences() {
  QORSysPreferenceRepository* const preferences = GetPreferences();
  if (!preferences) return;
  ForEachPreference([preferences](const char* key, const auto& numbers) {
    preferences->WritePreference(key, numbers.data(), static_cast<int>(numbers.size()));
  });
  preferences->SaveRepository();
}

void Main::Activate(EType type, bool on) {
  // The cast turns a negative type into a huge number, so one comparison rejects types at both
  // ends. What is set here is a request, which Init weighs against the parent domain.
  if (static_cast<size_t>(type) < _requested.size()) Change(_requested[type], on);
}

void Main::Reset(EType type, QORSupport* support) {
  // Resetting the environment or the camera as a whole clears the modes too, whereas resetting a
  // single domain keeps its mode.
  if (type == eEnvironment) {
    _global = {}, _ground = {}, _background = {}, _lights = {}, _lighting = {}, _occlusion = {};
    // Without a support ResetDomain can't measure, so the flag leaves that to the next
    // UpdateGround.
    _groundNeedsUpdate = true;
    SetModify();  // the ground is measured on what is shown now
    ResetDomain(eGround, support);
    ResetDomain(eAO, support);
  } else if (type == eCamera) {
    _exposure = {}, _motionBlur = {};
  } else {
    ResetDomain(type, support);
  }
  SetModify();
}

void Main::ResetDomain(EType type, QORSupport* support) {
  // Members that aren't listed in the braces return to their defaults; the mode is carried over,
  // and for light sources the number of lights as well.
  if (type == eGlobal) _global = {_global.mode};
  if (type == eBackground) _background = {_background.mode};
  if (type == eEnvLighting) _lighting = {_lighting.mode};
  if (type == eLightSources) _lights = {_lights.mode, _lights.count};
  if (type == eExposure) _exposure = {_exposure.mode};
  if (type == eMotionBlur) _motionBlur = {_motionBlur.mode};
  if (type == eGround) {
    _ground = {_ground.mode, {}, 0};
    if (support) _ComputeGroundFromSupport(*support);
  }
  if (type == eAO) {
    _occlusion = {_occlusion.mode};
    QOR3DViewpoint* const viewpoint = support ? QORSGHelper::GetMain3DViewpoint(support) : nullptr;
    // The occlusion radius follows the size of the scene: a bounding sphere of radius 50 gives 2.
    // Without a support or viewpoint, or with a sphere of radius 0, the default stays.
    if (const float radius = viewpoint ? viewpoint->GetBoundingSphere().GetRadius() : 0; radius > 0)
      _occlusion.radius = 0.04f * radius;
  }
}

void Main::UpdateGround(QORSupport& support) {
  // The flag is cleared as it is read, so repeated calls measure once for each time that it is
  // set.
  if (std::exchange(_groundNeedsUpdate, false)) _ComputeGroundFromSupport(support);
}

void Main::_ComputeGroundFromSupport(QORSupport& support) {
  // The domain is off while the ground is measured, or Measure would find the ground placed by
  // this overload. The earlier request is then restored, so a domain that was off stays off.
  const bool requested = IsActivated(eGround);
  Activate(eGround, false);
  _ground.Measure(support);
  Activate(eGround, requested);
}

// The frame of the main axis is applied first, then the rotation about y. The product is inverted
// because the result has to lead from a direction back into the map, as with the inverse in Turn.
QOR4x4Matrix Main::_GetEnvLightingTransfoMatrix() const {
  const double angle = _lighting.rotation * QORDegreeToRadian, c = std::cos(angle), s = std::sin(angle);
  const QOR4x4Matrix rotation = QORToMatrix({{c, 0, s}, {0, 1, 0}, {-s, 0, c}, {}});
  return QORInverse(rotation * QORToMatrix(GetFrame(MainAxisFrames, _lighting.axis)));
}

void Main::Init(const QORVisAmbiance* ambiance, const Data& data) {
  _hasAmbiance = ambiance;
  // The user's own ambiance is as they want it already.
  const bool environment =
      _requested[eEnvironment] && data.GetID(1) != QORVisInfiniteEnvironmentFactory::GetCustomAmbianceId();
  // The loop relies on the order of EType: the domains from eExposure on belong to the camera,
  // those before it to the environment. With eAO requested but eEnvironment off, occlusion isn't
  // effective. A custom ambiance switches off the environment domains but not the camera ones.
  for (int type = eGlobal; type <= eMotionBlur; ++type)
    _effective[type] = _requested[type] && (type >= eExposure ? _requested[eCamera] : environment);
  if (ambiance) _effective[eGlobal] = _effective[eBackground] = false;
}

// Ambiances keep their own orientation and background.

void Main::Overload(QORVisAmbiance& ambiance) const {
  if (_effective[eGround]) _ground.Apply(ambiance);
  if (_effective[eLightSources]) OverloadLights(ambiance);
  if (_effective[eEnvLighting]) OverloadLighting(ambiance);
  if (_effective[eAO] && _occlusion.mode == AO::Set) {
    // The present occlusion is fetched first, so that fields other than radius and intensity keep
    // their values.
    QORVisAmbiance::RenderSettings::AmbientOcclusion occlusion;
    ambiance.GetAmbientOcclusion(occlusion);
    occlusion.radius = _occlusion.radius;
    occlusion.intensity = _occlusion.intensity;
    ambiance.SetAmbientOcclusion(occlusion);
  }
}

void Main::OverloadLights(QORVisAmbiance& ambiance) const {
  if (_lights.mode != LightSources::Add && _lights.mode != LightSources::Replace) return;
  // Replace empties the list before the new lights go in; Add puts them beside those that are
  // there.
  if (_lights.mode == LightSources::Replace) ambiance.EmptyLights();
  QORVisAmbiance::Light light;
  light.value = _lights.intensity;
  light.axis = QORVisAmbiance::Light::eCamera;
  for (unsigned i = 0; i < _lights.count; ++i) {
    light.SetDirection(_lights.directions[i]);
    ambiance.AddLight(light);
  }
}

void Main::OverloadLighting(QORVisAmbiance& ambiance) const {
  if (_lighting.mode == EnvLighting::Remove) ambiance.RemoveEnvironmentLight();
  // Modes other than Remove and BuiltInMap leave the ambiance's own lighting as it is.
  if (_lighting.mode != EnvLighting::BuiltInMap) return;
  QORVisAmbiance::EnvironmentLight light;
  light.type = QORVisAmbiance::EnvironmentLight::eLatLong;
  light.image = GetMapFile(_lighting.map, ".hdr");
  light.value = _lighting.intensity;
  light.transformation = _GetEnvLightingTransfoMatrix();
  ambiance.SetEnvironmentLight(light);
}

void Main::Overload(QORVisPostEffects& effects) const {
  // The type of the argument decides which tone mapping is asked for. If the effects don't yield
  // that one, nothing is set, so no tone mapping is added that wasn't there.
  const auto expose = [&](auto toneMapping) {
    if (!effects.GetToneMapping(toneMapping)) return;
    // Sets the activation and remembers it in one go, so Fixed also turns off an automatic
    // exposure that was on. The exposure field then holds evc in automatic mode and ev in fixed
    // mode.
    const bool automatic = toneMapping.autoExposure.activation = _exposure.mode == Exposure::Automatic;
    toneMapping.exposure = automatic ? _exposure.evc : _exposure.ev;
    if (automatic) {
      toneMapping.autoExposure.clampMin = _exposure.evMin;
      toneMapping.autoExposure.clampMax = _exposure.evMax;
    }
    effects.SetToneMapping(toneMapping);
  };
  if (_effective[eExposure] && (_exposure.mode == Exposure::Fixed || _exposure.mode == Exposure::Automatic)) {
    expose(QORVisPostEffects::ToneMapping::Photographic());
    expose(QORVisPostEffects::ToneMapping::Filmic());
  }
  if (_effective[eMotionBlur] && _motionBlur.mode == MotionBlur::CameraMotion)
    effects.SetMotionBlur({_motionBlur.strength});
}

// Blocks.

void Main::Overload(Data& data) const {
  if (_hasAmbiance) return;
  if (_effective[eBackground]) OverloadBackground(data);
  if (_effective[eLightSources]) OverloadLights(data);
  if (_effective[eAO]) OverloadOcclusion(data);
  // The order matters. A new background is put in before this step, so that its sky turns with the
  // environment. The ground and the lighting map come after it, because their origin and matrix
  // are final and a turn would move them. The call is unconditional, as y-up data needs turning
  // even when the global domain is off.
  OverloadOrientation(data);
  if (_effective[eGround]) _ground.Apply(data);
  if (_effective[eEnvLighting]) OverloadLighting(data);
  OverloadCamera(data);
}

void Main::OverloadBackground(Data& data) const {
  if (_background.mode != Background::Uniform && _background.mode != Background::Sky) return;
  auto* const background = new QORVisBackgroundEnvExtendedData(QORVisBackgroundEnvData());
  // The first colour goes into the background itself in both modes; for a sky it is the line
  // colour as well, which matches what the fallback overload does when it flattens a sky.
  background->_color = _background.colors[0];
  if (_background.mode == Background::Sky) {
    QORVisSkyEnvData sky;
    sky._skyLineCol = _background.colors[0];
    sky._color = _background.colors[1];
    background->Modify(sky);
  } else {
    background->Modify(QORVisUniformBackgroundEnvData());
  }
  data.EmptyBackgrounds();
  data.AddBackground(background);
  data.Plane(0)._backgroundGeneration = 0;
  data.SetOverloadBg(Data::BlendedBackgrounds);
}

void Main::OverloadLights(Data& data) const {
  if (_lights.mode != LightSources::Add && _lights.mode != LightSources::Replace) return;
  if (_lights.mode == LightSources::Replace) {
    data.EmptyLights();
    // Set for Replace alone, since Add keeps the environment's own lights.
    data.SetOverloadLights(1);
  }
  QORVisLightEnvData light;
  light._intensity = _lights.intensity;
  for (unsigned i = 0; i < _lights.count; ++i) {
    light._direction = _lights.directions[i];
    // As a MinerLamp the light isn't touched by Turn, although it is added before the orientation
    // is applied.
    data.AddLight(new QORVisLightEnvExtendedData(light, QORVisLightEnvData::MinerLamp));
  }
}

void Main::OverloadOcclusion(Data& data) const {
  if (_occlusion.mode == AO::Remove) data.GlobalLighting().RemoveSSAO();
  if (_occlusion.mode != AO::Set) return;
  QORVisSSAOData occlusion;
  occlusion._radiusType = QORVisSSAOData::FixedRadius;
  occlusion._radius = _occlusion.radius;
  // The intensity setting goes into _contrast here, while an ambiance takes it as an intensity.
  occlusion._contrast = _occlusion.intensity;
  data.GlobalLighting().SetSSAO(occlusion);
}

void Main::OverloadOrientation(Data& data) const {
  // Reorient takes the place of the turn for y-up data and isn't added to it. With PlusZ and a
  // rotation of 0 nothing is turned, even if _orientation is QORVisYUp.
  if (_effective[eGlobal] && _global.mode == Global::Reorient) {
    if (_global.up != Global::PlusZ || _global.rotation != 0)
      Turn(data, GetOrientation(_global.up, _global.rotation));
  } else if (_orientation == QORVisYUp) {
    Turn(data, UpFrames[Global::PlusY]);
  }
}

void Main::OverloadLighting(Data& data) const {
  if (_lighting.mode == EnvLighting::Remove) {
    // Both parts of the ambient light are dealt with: global illumination becomes uniform and the
    // sky lighting goes.
    data.GlobalLighting().SetGlobalIllumination(QORVisUniformGIEnvData());
    data.GlobalLighting().RemoveSkyLighting();
  }
  if (_lighting.mode != EnvLighting::BuiltInMap) return;
  QORVisIBLData lighting;
  // Blocks take a pair of maps where an ambiance takes one image: map 0 gives
  // "AmbienceOverloader_Neon4_Diffuse.dds" and "AmbienceOverloader_Neon4_Specular.dds". One
  // intensity scales both.
  lighting._diffuseMap = GetMapFile(_lighting.map, "_Diffuse.dds");
  lighting._specularMap = GetMapFile(_lighting.map, "_Specular.dds");
  lighting._diffuseScaleFactor = lighting._specularScaleFactor = _lighting.intensity;
  lighting._transfoMatrix = _GetEnvLightingTransfoMatrix();
  data.GlobalLighting().SetSkyLighting(lighting);
}

void Main::OverloadCamera(Data& data) const {
  // Fixed and automatic exposure are separate data types, so each mode fills in its own; in other
  // modes the environment keeps its exposure.
  if (_effective[eExposure] && _exposure.mode == Exposure::Fixed) {
    QORVisExposureFixData exposure;
    exposure._value = _exposure.ev;
    data.ColorProcessing().SetExposure(exposure);
  }
  if (_effective[eExposure] && _exposure.mode == Exposure::Automatic) {
    QORVisExposureAutomaticBasicData exposure;
    exposure._evc = _exposure.evc;
    exposure._evMin = _exposure.evMin;
    exposure._evMax = _exposure.evMax;
    data.ColorProcessing().SetExposure(exposure);
  }
  if (_effective[eMotionBlur] && _motionBlur.mode == MotionBlur::CameraMotion) {
    QORVisMotionBlurCameraMotionData blur;
    blur._strength = _motionBlur.strength;
    data.Effects().SetMotionBlurData(blur);
  }
}
