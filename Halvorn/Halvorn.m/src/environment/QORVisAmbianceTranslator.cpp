/*
 * Turns an infinite environment into an ambiance, and its picture effects into a separate set of
 * post effects. Generate hands the work to a Translation, whose steps leave the frame, ground and
 * sky map in fields for the steps after them. Names of maps pass through _ComputeMap, which may
 * swap a cube map for a lat-long picture. Without an environment, the _SetDefault helpers fill the
 * ambiance from the colours and lights of the support. GeneratePostEffects shares only the choice
 * of environment and the texture search with this path.
 */
#include "environment/QORVisAmbianceTranslator.h"

#include <numbers>

#include "Image/QORPixelImage.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "System/QORMemoryGuard.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "environment/QORVisLightSourceManager.h"
#include "geometry/QORToMatrix.h"
#include "materials/QORVisMaterialServices.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "textures/VisTextureFactory.h"

namespace {

using Translator = QORVisAmbianceTranslator;
using Env = QORVisInfiniteEnvironment;
using Ambiance = QORVisAmbiance;
using EnvironmentLight = Ambiance::EnvironmentLight;
using NamePair = std::pair<const char*, const char*>;

constexpr float Pi = std::numbers::pi_v<float>;
// Maps that are not named after their environment, and the pictures of environments.
constexpr NamePair IrregularMaps[] = {{"studio_dark_review_Specular_Map_OVL.dds", "DarkReview"},
                                      {"Environment_CUBEMap_OfficeSpace_512_OVL.dds", "Studio"}};
constexpr NamePair NamedPictures[] = {{"DarkMirror", "studio_panel_2_4K.hdr"},
                                      {"Indoor", "interior_hall_3_a_4K.hdr"},
                                      {"City", "exterior_plaza_1_4K.hdr"},
                                      {"Road", "exterior_road_2_2K.hdr"},
                                      {"Outdoor", "outdoor.hdr"}};

// May be null either way: Generate then falls back on the defaults, while GeneratePostEffects
// returns null.
const Env* GetEnvironment(const QORSupport& support, bool fromResult) {
  return fromResult ? support.GetLetter().GetResultInfEnv() : support.GetLetter().GetCurrentInfEnv();
}

bool FindTexture(QORString& name) {
  return SUCCEEDED(QORVisMaterialServices::FindTextureFullPath(name, QORVisMaterialServices::Texture));
}

// An empty path means that the picture was not found. The output is then left alone, so
// _ComputeMap can pass its own map name and still have it after a failed search.
bool FindPicture(const QORString& relativePath, QORString& found) {
  QORUnicodeString path;
  QORGetFilePathFromOfficialVariable(QORUnicodeString(relativePath), "QORGraphicPath", path);
  if (*path.ConvertToChar() == '\0') return false;
  found = QORString(path);
  return true;
}

// The default goes in as the initial value, and comes back if the bag leaves it untouched.
float GetValue(const QORVisParameters& bag, const char* name, float value) {
  bag.GetParamValue(name, value);
  return value;
}

}  // namespace

// One pass over one environment. _data refers into that environment, so the caller must hold it
// until Run returns.
class Translator::Translation {
 public:
  Translation(const QORSupport& support, const Env& env, Ambiance& ambiance, bool keepMaps)
      : _support(support),
        _env(env),
        _data(*env.GetExtendedData()),
        _ambiance(ambiance),
        _keepMaps(keepMaps) {}

  void Run();

 private:
  struct Map {
    QORString name;
    bool isLatLong = false;
  };

  void MeasureGround();
  void PlaceDome(const QORVisParameters& bag, const QORMathVector& up, float size);
  void AddLight(const QORVisLightEnvExtendedData& source);
  void SetBackground(const QORVisBackgroundEnvExtendedData& source);
  void SetGradient(float intensity, const QORVisColor& top, const QORVisColor& bottom);
  void SetAmbientLight();
  // Without a map the light is off.
  void SetEnvironmentLight(const QORVisBaseIBLData& lighting, const std::optional<Map>& map,
                           const QOR4x4Matrix& frame);
  // Works on a copy, so the new name and the new layout flag come back together and the caller's
  // map stays as it was.
  Map Resolve(Map map, const char* suffix) const {
    _ComputeMap(map.name, map.isLatLong, suffix, _keepMaps);
    return map;
  }

  const QORSupport& _support;
  const Env& _env;
  const QORVisInfiniteEnvironmentExtendedData& _data;
  Ambiance& _ambiance;
  const bool _keepMaps;

  // _frame leads from the axes of the environment to those of the world, _inverse back. The
  // ambiance gets the same frame, so world directions must go through _inverse first.
  QOR4x4Matrix _frame, _inverse;
  bool _hasGround = false;
  QORMathPoint _center;
  Ambiance::Ground _ground;
  Ambiance::Ground::Transparent _surface;
  Map _skyMap;
};

// The order matters. Ground and lights need the frame, the lights scale a shadow intensity that
// MeasureGround sets, and the ambient light may reuse the sky map that SetBackground finds.
void Translator::Translation::Run() {
  QORMathTransformation frame;
  _data.GetGlobalTransfo(frame);
  _ambiance.SetTransformation(frame);
  _frame = QORToMatrix(frame);
  _inverse = QORInverse(_frame);
  MeasureGround();
  for (const auto& light : _data.Lights()) AddLight(*light);
  if (_env.IsActivated(Env::DefaultLights)) _SetDefaultLights(_support, &_ambiance);
  if (_data.Background(0))
    SetBackground(*_data.Background(0));
  else
    _SetDefaultBackground(_support, &_ambiance);
  SetAmbientLight();
  // Handed over only now, as AddLight may have lowered the shadow intensity of _surface.
  if (_hasGround) {
    _ambiance.SetGround(_ground);
    _ambiance.SetGround(_surface);
  }
  _ambiance.SetTranslation(QORMathVector(_center));
}

void Translator::Translation::MeasureGround() {
  QORMathVector normal;
  float size = 0;
  _support.GetLetter().ComputeResultGroundProperties(_hasGround, _center, normal, size);
  if (!_hasGround) return;
  const QORVisPlaneEnvExtendedData& plane = _data.Plane(0);
  const QORVisPlaneFacticeCatcherEnvData* const catcher = plane.GetFacticeCatcherData();
  const bool invisible = plane.GetInvisibleData();
  // A catcher shows a mirror or a shadow only if it catches that one: with _mirrorCatcher off,
  // reflectivity is 0 whatever _mirrorCoef says. An invisible plane gets 0 for both.
  _surface.reflectivity = invisible || (catcher && !catcher->_mirrorCatcher) ? 0 : plane._mirrorCoef;
  _surface.shadowIntensity = invisible || (catcher && !catcher->_shadowCatcher) ? 0 : 1;
  // The number of blurs times their size takes gloss away, and a product of 20 leaves none: 1 and
  // 1 give 0.95, 4 and 5 give 0.
  _surface.glossiness = 1 - static_cast<float>(plane._mirrorBlurNum) * plane._mirrorBlur / 20;
  const QORVisShaderBackgroundEnvData* const shader =
      _data.Background(0) ? _data.Background(0)->GetShaderData() : nullptr;
  // Matches names such as Ambiance_Background_Dome_CubeMap. PlaceDome expects the normal in the
  // axes of the environment.
  if (shader && shader->_shaderFile.FindPosition("_Dome_") >= 0)
    PlaceDome(shader->_parameters, _inverse * normal, size);
}

// The heights of the shader are relative to the ground size divided by its scale. With size 226,
// scale 2.26, shoot height 0.17 and scene height 0.43, unit is 100 and the heights are 17 and 43.
// The ground goes to -43, _center rises by 43 along the normal, and the point of the background
// geometry lies at 17 - 43 = -26 along up. A scale of 0 counts as 1, to avoid dividing by it.
void Translator::Translation::PlaceDome(const QORVisParameters& bag, const QORMathVector& up, float size) {
  const float groundScale = GetValue(bag, "u_GroundScale", 1),
              unit = groundScale != 0 ? size / groundScale : size;
  const float shootHeight = unit * GetValue(bag, "u_ShootHeight", 0),
              sceneHeight = unit * GetValue(bag, "u_SceneHeight", 0);
  _ground.height = -sceneHeight;
  _center += _frame * up * sceneHeight;
  _ambiance.SetBackgroundGeometry(
      Ambiance::BackgroundGeometry{size, QORMathPoint(up * (shootHeight - sceneHeight))});
  _ambiance.SetBackgroundGeometry(Ambiance::BackgroundGeometry::Sphere());
}

void Translator::Translation::AddLight(const QORVisLightEnvExtendedData& source) {
  Ambiance::Light light;
  // An intensity of 0.5 with a _kDiff of 0.8 gives 0.4 * Pi, about 1.257.
  light.value = source._intensity * source._kDiff * Pi;
  // Leaves before the shadow colour of a dark light can weaken the shadows on the ground.
  if (light.value == 0) return;
  const bool followsEye = source.GetType() == QORVisLightEnvData::MinerLamp;
  light.axis = followsEye ? Ambiance::Light::eCamera : Ambiance::Light::eGlobal;
  // A miner's lamp has its direction relative to the eye already, so it is not turned into the
  // frame.
  light.SetDirection(followsEye ? source._direction : _inverse * source._direction);
  light.color = source._color;
  light.castShadows = source._shadowActivation;
  // The alphas of the casting lights multiply: two of 0.5 bring an intensity of 1 down to 0.25.
  if (light.castShadows) _surface.shadowIntensity *= QORVisColorf(source._shadowColor).Alpha();
  _ambiance.AddLight(light);
}

void Translator::Translation::SetGradient(float intensity, const QORVisColor& top,
                                          const QORVisColor& bottom) {
  const QORVisPlaneEnvData& plane = _data.Plane(0);
  // A plane that generates the background puts its own colour below the horizon, in place of the
  // bottom colour of the sky. It is passed twice, so that part has no gradient.
  const QORVisColor ground = plane._backgroundGeneration ? plane._colorBackgound : bottom;
  _ambiance.SetBackground(Ambiance::Background{intensity});
  _ambiance.SetBackground(Ambiance::Background::GradientWithHorizon{top, bottom, ground, ground, 0});
}

// The cases do not exclude each other: a shader with a sky map comes last and sets its background
// after that of a colour or sky. Without s_SkyMap, what was set before stays.
void Translator::Translation::SetBackground(const QORVisBackgroundEnvExtendedData& source) {
  if (source.GetType() == QORVisBackgroundEnvData::Uniform)
    SetGradient(source.GetUniformData() ? source.GetUniformData()->_intensity : 1, source._color,
                source._color);
  if (const QORVisSkyEnvData* const sky = source.GetSkyData())
    SetGradient(sky->_skyIntensity, sky->_color, sky->_skyLineCol);
  const QORVisShaderBackgroundEnvData* const shader = source.GetShaderData();
  QORString name;
  if (!shader || FAILED(shader->_parameters.GetParamTexture("s_SkyMap", name))) return;
  // That of an ambiance tells by its shader.
  const bool isLatLong =
      name.FindPosition("LatLong") >= 0 || shader->_shaderFile.FindPosition("LatLong") >= 0;
  // Indoor_CubeMap.dds has the base name Indoor, for which a lat-long picture may be found. The
  // layout must therefore be read from _skyMap from here on, no longer from isLatLong.
  _skyMap = Resolve({name, isLatLong}, "_CubeMap.dds");
  Ambiance::Image image;
  image = _skyMap.name;
  _ambiance.SetBackground(Ambiance::Background{GetValue(shader->_parameters, "u_Intensity", 1)});
  if (_skyMap.isLatLong)
    _ambiance.SetBackground(Ambiance::Background::LatLong{image});
  else
    _ambiance.SetBackground(Ambiance::Background::CubeMap{image});
}

void Translator::Translation::SetEnvironmentLight(const QORVisBaseIBLData& lighting,
                                                  const std::optional<Map>& map, const QOR4x4Matrix& frame) {
  EnvironmentLight light;
  light.value = lighting._specularScaleFactor;
  light.transformation = frame * QORInverse(lighting._transfoMatrix);
  if (map) {
    light.image = map->name;
    light.type = map->isLatLong ? EnvironmentLight::eLatLong : EnvironmentLight::eCubeMap;
  }
  _ambiance.SetEnvironmentLight(light);
}

// The first kind of lighting that exists decides: maps, procedural, uniform, and the default only
// after these. A uniform one that is switched off thus adds nothing, and does not bring the
// default back.
void Translator::Translation::SetAmbientLight() {
  constexpr const char* Suffix = "_IBL_Specular.dds";
  const QORVisGlobalLightingEnvExtendedData& lighting = _data.GlobalLighting();
  if (const QORVisIBLData* const maps = lighting.GetIBLData()) {
    // The maps of the main overload come with their picture, and don't turn with the environment.
    QORString picture = maps->_specularMap;
    // AmbienceOverloader_X_Specular.dds becomes AmbienceOverloader_X.hdr. The prefix is tested
    // before the search, and if the picture is missing the original name takes the usual way
    // through Resolve.
    picture.ReplaceSubString("_Specular.dds", ".hdr");
    if (picture.FindPosition("AmbienceOverloader_") == 0 && FindTexture(picture))
      SetEnvironmentLight(*maps, Map{picture, true}, {});
    else
      SetEnvironmentLight(*maps, Resolve({maps->_specularMap}, Suffix), _inverse);
  } else if (const QORVisProceduralIBLData* const input = lighting.GetProceduralIBLData()) {
    std::optional<Map> map;
    if (input->_inputType == QORVisProceduralIBLData::Shot) map = _skyMap;
    // Relies on the order of the enumeration: types up to CubeMap bring their own _inputMap. A
    // type past it, other than Shot, leaves map empty and so the light off.
    if (input->_inputType <= QORVisProceduralIBLData::CubeMap)
      map = Resolve({input->_inputMap, input->_inputType == QORVisProceduralIBLData::LatLong}, Suffix);
    SetEnvironmentLight(*input, map, _inverse);
  } else if (const QORVisUniformGIEnvData* const uniform = lighting.GetUniformGIData()) {
    QORVisColorf color = uniform->_color;
    color *= uniform->_coef;
    if (uniform->_activation) _SetUniformGI(&_ambiance, color.Red(), color.Green(), color.Blue());
  } else if (_env.IsActivated(Env::DefaultLights)) {
    _SetDefaultGI(_support, &_ambiance);
  }
}

Ambiance* Translator::Generate(const QORSupport& support, bool keepMaps, bool fromResult) {
  // Read once per process, so changing the variable later has no effect. When set, it overrules a
  // caller who wants to keep the maps.
  static const bool mayKeepMaps = !QORGetEnv("AMBIANCE_FALLBACK_BC6H");
  Ambiance* const ambiance = Ambiance::Create(nullptr);
  // Measuring the ground may make the result anew.
  if (const QORHandler<Env> env = const_cast<Env*>(GetEnvironment(support, fromResult))) {
    Translation(support, *env, *ambiance, keepMaps && mayKeepMaps).Run();
  } else {
    _SetDefaultBackground(support, ambiance);
    _SetDefaultLights(support, ambiance);
    _SetDefaultGI(support, ambiance);
  }
  return ambiance;
}

// With the suffix _IBL_Specular.dds, Indoor_IBL_Specular.dds gives the base Indoor, whose row
// names interior_hall_3_a_4K.hdr. If that is not found, or a base has no row,
// RayTracingFallback_Indoor_LatLong.hdr or its like is tried. When both fail, map and isLatLong
// stay as they came.
void Translator::_ComputeMap(QORString& map, bool& isLatLong, const QORString& suffix, bool keep) {
  static const bool usesNamedPictures = !QORGetEnv("AMBIANCE_FALLBACK_NOLRE");
  if (keep) {
    FindTexture(map);
    return;
  }
  QORUnicodeString directory, file;
  QORSplitPath(QORUnicodeString(map), directory, file);
  QORString base(file);
  base.ReplaceSubString(suffix, "");
  for (const auto& [irregular, name] : IrregularMaps) {
    // These names lack the suffix, so the whole name is compared, and base is replaced before
    // either search uses it.
    if (map == irregular) base = name;
  }
  bool found = false;
  for (const auto& [name, picture] : NamedPictures) {
    if (usesNamedPictures && base == name)
      found = FindPicture(QORString("AmbienceStudio/ambiences/") + picture, map);
  }
  if (found || FindPicture("RayTracingFallback_" + base + "_LatLong.hdr", map)) isLatLong = true;
}

void Translator::_SetDefaultBackground(const QORSupport& support, Ambiance* ambiance) {
  float red, green, blue;
  support.GetBackgroundColor(&red, &green, &blue);
  ambiance->SetBackground(Ambiance::Background::Color{{red, green, blue, 1}});
}

void Translator::_SetDefaultLights(const QORSupport& support, Ambiance* ambiance) {
  const QORVisLightSourceManager* const manager = QORVisLightSourceManager::Get();
  std::vector<QOR3DLightSourceRep*> reps;
  if (manager) manager->GetLightFromMain3DViewpoint(support, reps);
  for (const QOR3DLightSourceRep* const rep : reps) {
    // Lights in another applicative mode are passed over, so the ambiance may end up with none.
    if (!rep || rep->GetApplicativeMode() != 1) continue;
    QORMathPointf position;
    QORMathDirectionf direction;
    const float *ambient, *diffuse, *specular;
    rep->GetLocationParameters(position, direction);
    rep->GetColorParameters(&ambient, &diffuse, &specular);
    Ambiance::Light light;
    light.SetDirection(-direction);
    light.color = {diffuse[0], diffuse[1], diffuse[2], 1};
    // What AddLight would compute for an intensity and a _kDiff of 1.
    light.value = Pi;
    light.axis = Ambiance::Light::eCamera;
    ambiance->AddLight(light);
  }
}

void Translator::_SetDefaultGI(const QORSupport& support, Ambiance* ambiance) {
  float red, green, blue;
  support.GetGlobalAmbientLight(&red, &green, &blue);
  _SetUniformGI(ambiance, red, green, blue);
}

void Translator::_SetUniformGI(Ambiance* ambiance, float red, float green, float blue) {
  if (!(red > 0 || green > 0 || blue > 0)) return ambiance->RemoveEnvironmentLight();
  float texel[] = {red / 4, green / 4, blue / 4, 1};
  const QORHolder<QORPixelImage> image(new QORPixelImage(1, 1, RGBA_f, texel, QORPixelsKeep));
  EnvironmentLight light;
  light.type = EnvironmentLight::eLatLong;
  light.image = VisTextureFactory::CreateTexture(image.get(), true, true);
  if (!light.image.GetTexture()) QORMemoryGuard::NoMemory();
  ambiance->SetEnvironmentLight(light);
}

namespace {

void TranslateToneMapping(const Env& env, QORVisPostEffects& effects) {
  QORVisPostEffects::ToneMapping::Photographic toneMapping;
  const auto& colors = env.GetExtendedData()->ColorProcessing();
  const QORVisToneMappingPhotographicData* const curve = colors.GetToneMappingPhotographicData();
  if (curve) {
    toneMapping.crushBlack = curve->_crushBlacks;
    toneMapping.burnHighlight = curve->_burnHighlights;
    toneMapping.saturation = curve->_saturation;
  }
  if (QORVisVignettingPhotographicData vignetting; SUCCEEDED(env.GetVignettingData(vignetting)))
    toneMapping.vignetting = vignetting._power;
  if (colors.GetExposureFixData()) toneMapping.exposure = colors.GetExposureFixData()->_value;
  // Comes after the fixed value, so automatic exposure wins over it. Other exposure data fails the
  // cast and changes nothing.
  if (const auto* const automatic =
          dynamic_cast<const QORVisExposureAutomaticData*>(colors.GetExposureData())) {
    toneMapping.exposure = automatic->_evc;
    toneMapping.autoExposure = {true, automatic->_evMin, automatic->_evMax, {}};
  }
  // Without a curve, vignetting or exposure, no tone mapping is set, rather than one made of
  // defaults.
  if (curve || env.GetVignettingType() || env.GetExposureType()) effects.SetToneMapping(toneMapping);
}

}  // namespace

QORVisPostEffects* Translator::GeneratePostEffects(const QORSupport& support, bool fromResult) {
  const Env* const env = GetEnvironment(support, fromResult);
  if (!env) return nullptr;
  QORVisPostEffects* const effects = QORVisPostEffects::Create();
  TranslateToneMapping(*env, *effects);
  if (QORVisBloomBasicData bloom; SUCCEEDED(env->GetBloomData(bloom)))
    effects->SetBloom({bloom._intensity, bloom._threshold});
  if (QORVisColorGradingLUTData table; SUCCEEDED(env->GetColorGradingData(table))) {
    // A texture in the data goes before the file. The search must precede the loading, which uses
    // the name as FindTexture leaves it.
    if (!table._texture && FindTexture(table._lookupTable))
      table._texture =
          VisTextureFactory::CreateTextureFromFile(table._lookupTable.CastToCharPtr(), false, true);
    effects->SetColorGrading({table._texture, static_cast<int>(table._size)});
  }
  if (QORVisMotionBlurCameraMotionData blur; SUCCEEDED(env->GetMotionBlurData(blur)))
    effects->SetMotionBlur({blur._strength});
  return effects;
}
