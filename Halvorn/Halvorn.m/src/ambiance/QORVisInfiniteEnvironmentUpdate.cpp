// How an ambiance and its post effects become the blocks of an environment.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "geometry/QORToMatrix.h"

namespace {

using Sky = QORVisAmbiance::Background;
using Plane = QORVisPlaneEnvData;
using Light = QORVisLightEnvData;

// Carries one ambiance over into the blocks of an environment. The constructor fetches what
// several steps share, and each step replaces its blocks in the data. The order matters: SetGround
// finds the shadow opacity that SetLights uses, and SetAtmosphere has to be last, as it looks at
// the backgrounds, replaces the sky lighting and changes the plane that the earlier steps have
// set.
class Translation {
 public:
  Translation(const QORVisAmbiance& ambiance, QORVisInfiniteEnvironmentExtendedData& data);

  void SetBackground() const;
  void SetGround();
  void SetLights() const;
  void SetEnvironmentLight() const;
  void SetRenderSettings(bool hasDefaultOcclusion) const;
  void SetAtmosphere() const;

 private:
  template <class Kind>
  Kind GetBackground() const {
    // The type asked for picks the overload of GetBackground that fills it.
    Kind kind;
    _ambiance.GetBackground(kind);
    return kind;
  }
  void PlaceBackground(QORVisParameters& bag) const;
  // Answers the shader; null for no background.
  const char* PaintBackground(QORVisParameters& bag) const;
  void AddBackground(const QORVisBackgroundEnvData& base, const QORVisShaderBackgroundEnvData& shader) const;
  void MakeTransparent(Plane& plane);
  void AddSun() const;
  void AddLight(const QORVisAmbiance::Light& source) const;
  void CorrectParallax(QORVisProceduralIBLData& lighting) const;

  // References only, so a Translation must not outlive the ambiance or the data;
  // UpdateFromAmbiance uses it within one call.
  const QORVisAmbiance& _ambiance;
  QORVisInfiniteEnvironmentExtendedData& _data;
  // The types are converted to bool, so any kind other than 0 counts as present.
  const bool _hasGround, _hasSphere;
  // From the space of the ambiance to that of the world, and back.
  QOR4x4Matrix _placement, _inverse;
  QORVisAmbiance::BackgroundGeometry _geometry;
  QORVisAmbiance::Ground _ground;
  QORVisAmbiance::SkyLight _skyLight;
  float _shadowOpacity = 0;  // known with the ground
};

// Shared by the sun and the global lights, which differ in color and blur only. UpdateForTKZ may
// lower the map size of 6 later on.
void CastShadows(Light& light, const QORVisColor& color, Light::ShadowBlurType blur, unsigned blurSize) {
  light._shadowActivation = 1;
  light._shadowType = Light::MixShadows;
  light._shadowColor = color;
  light._shadowMapSize = 6;
  light._shadowGroundMapSize = 4;
  light._shadowBlurType = blur;
  light._shadowBlurSize = blurSize;
}

Translation::Translation(const QORVisAmbiance& ambiance, QORVisInfiniteEnvironmentExtendedData& data)
    : _ambiance(ambiance),
      _data(data),
      _hasGround(ambiance.GetGroundType()),
      _hasSphere(ambiance.GetBackgroundGeometryType()) {
  QORMathTransformation transformation;
  ambiance.GetTransformation(transformation);
  _placement = QORToMatrix(transformation);
  _inverse = QORInverse(_placement);
  ambiance.GetBackgroundGeometry(_geometry);
  ambiance.GetGround(_ground);
  ambiance.GetSkyLight(_skyLight);
}

void Translation::AddBackground(const QORVisBackgroundEnvData& base,
                                const QORVisShaderBackgroundEnvData& shader) const {
  // The data receives the bare pointer, and nothing here deletes it.
  auto* const background = new QORVisBackgroundEnvExtendedData(base);
  background->Modify(shader);
  _data.AddBackground(background);
}

void Translation::SetBackground() const {
  // Without this each update would add its background to those of the last one.
  _data.EmptyBackgrounds();
  QORVisShaderBackgroundEnvData shader;
  QORVisParameters& bag = shader._parameters;
  bag.SetParamShaderOption("FORCE_NOALPHA", true, 1);
  bag.SetParamValue("u_Intensity", GetBackground<Sky>().intensity);
  const Sky::EType type = _ambiance.GetBackgroundType();
  // Leans on the order of the enum from eGradient to eLatLong. Uniform colors and back plates look
  // the same from everywhere and need no placement.
  if (type >= Sky::eGradient && type <= Sky::eLatLong) PlaceBackground(bag);
  if (_hasGround) bag.SetParamShaderOption("BACKGROUND_GEOMETRY_GROUND", true, 1);
  // The value of the enum goes to the shader as it is, so its numbers are shared with the shader
  // source and can't be changed on one side alone.
  if (type != Sky::eBackPlate) bag.SetParamShaderOption("BACKGROUND_TYPE", true, type);
  // Null leaves the file name empty, and the last line then adds no background at all.
  shader._shaderFile = PaintBackground(bag);
  QORVisBackgroundEnvData base;
  base._color = {0, 0, 0, 255};
  if (!shader._shaderFile.IsEmpty()) AddBackground(base, shader);
}

void Translation::PlaceBackground(QORVisParameters& bag) const {
  // Two floats together carry the precision of the origin.
  const QORMathPoint origin = _placement * QORMathPoint(), high = QORMathPointf(origin);
  bag.SetParamValue("u_Size", _geometry.size);
  bag.SetParamPosition("u_PositionLow", QORMathPointf(QORMathPoint(origin - high)));
  bag.SetParamPosition("u_PositionHigh", high);
  // Taking the origin away leaves a short vector that has the turn of the placement but not its
  // distance.
  bag.SetParamVector("u_ShootPositionOffset", _placement * _geometry.shootPosition - origin);
  bag.SetParamMatrix("u_Matrix", _inverse);
  bag.SetParamShaderOption("BACKGROUND_MATRIX", true, 1);
  if (_hasSphere) bag.SetParamShaderOption("BACKGROUND_GEOMETRY", true, 1);
}

const char* Translation::PaintBackground(QORVisParameters& bag) const {
  constexpr const char* Generic = "Ambiance_Background_Generic";
  // Adds the parameters of one kind of background and names the shader that understands them. The
  // three kinds made of colors share the generic shader and are told apart by the options set in
  // SetBackground.
  switch (_ambiance.GetBackgroundType()) {
    case Sky::eUniform:
      bag.SetParamColorRGBA("u_Color", GetBackground<Sky::Color>().color);
      return Generic;
    case Sky::eGradient: {
      const auto gradient = GetBackground<Sky::Gradient>();
      bag.SetParamColorRGBA("u_Color", gradient.bottom);
      bag.SetParamColorRGBA("u_ColorTop", gradient.top);
      // A plain gradient has no horizon, but the shared shader still expects a height.
      bag.SetParamValue("u_HorizonHeight", -1);
      return Generic;
    }
    case Sky::eGradientWithHorizon: {
      const auto gradient = GetBackground<Sky::GradientWithHorizon>();
      bag.SetParamShaderOption("BACKGROUND_GROUND", true, 1);
      bag.SetParamColorRGBA("u_Color", gradient.bottom);
      bag.SetParamColorRGBA("u_ColorTop", gradient.top);
      bag.SetParamColorRGBA("u_ColorGround", gradient.groundBottom);
      bag.SetParamColorRGBA("u_ColorGroundTop", gradient.groundTop);
      bag.SetParamValue("u_HorizonHeight", gradient.horizonHeight);
      return Generic;
    }
    case Sky::eCubeMap:
      GetBackground<Sky::CubeMap>().image.GetParameter("s_SkyMap", bag);
      return "Ambiance_Background_Generic_CubeMap";
    case Sky::eLatLong:
      GetBackground<Sky::LatLong>().image.GetParameter("s_SkyMap", bag);
      return "Ambiance_Background_Generic_LatLong";
    case Sky::eBackPlate: {
      // Indexed by the size scaling of the plate: 0 gives 1, 1 gives 3 and 2 gives 4. The cast
      // makes a negative value huge, so one comparison keeps out everything beyond the table, and
      // the option is then left unset.
      constexpr unsigned scaleModes[] = {1, 3, 4};
      const auto plate = GetBackground<Sky::BackPlate>();
      bag.SetParamShaderOption("PICTURE_2D", true, 1);
      if (static_cast<size_t>(plate.sizeScaling) < std::size(scaleModes))
        bag.SetParamShaderOption("SCALE_MODE", true, scaleModes[plate.sizeScaling]);
      plate.image.GetParameter("s_Picture", bag);
      return "Ambiance_Background_Picture";
    }
    default:
      return nullptr;
  }
}

void Translation::SetGround() {
  QORVisPlaneEnvExtendedData& held = _data.Plane(0);
  // Takes off the texture of an earlier update; MakeTransparent puts on a new one where it is
  // needed.
  held.RemoveTexture();
  Plane plane;
  plane._activation = _hasGround;
  plane._gridActivation = plane._backgroundGeneration = 0;
  plane._positionMode = _hasSphere ? Plane::QORVisPositionManual : Plane::QORVisPositionHalfManual;
  // It ends where it cuts the sphere.
  if (const float square = _geometry.size * _geometry.size - _ground.height * _ground.height;
      _hasSphere && square > 0) {
    plane._radius = std::sqrt(square);
    plane._radialRatioFading = 90;
  }
  plane._origin = _placement * QORMathPoint(0, 0, _ground.height);
  // The plane starts with its default axes, which are turned along with the ambiance.
  plane._normal = _placement * plane._normal;
  plane._direction = _placement * plane._direction;
  plane._altitudeRatio = 0;
  // A physical ground takes full shadows, and a transparent one brings its own intensity.
  // Otherwise the opacity stays 0.
  if (_ambiance.GetGroundType() == QORVisAmbiance::Ground::ePhysical) _shadowOpacity = 1;
  if (_ambiance.GetGroundType() == QORVisAmbiance::Ground::eTransparent) MakeTransparent(plane);
  // Has to come after MakeTransparent, which still changes `plane`. What is set on `held` below
  // follows so that it applies on top of the new values.
  held.Modify(plane);
  held._forcePrePassZ = 1;
  held._depthOption = 0;
  if (QORVisBaseIBLData::AreLocalReflectionsActivated())
    held._inPlaneOffset = {static_cast<float>(-plane._origin.x), static_cast<float>(-plane._origin.y)};
}

void Translation::MakeTransparent(Plane& plane) {
  QORVisAmbiance::Ground::Transparent ground;
  _ambiance.GetGround(ground);
  // No blur passes unless the ground reflects.
  plane._mirrorBlurNum = 0;
  plane._mirrorBlurAlphaMode = plane._mirrorFilterFireFly = true;
  if (ground.reflectivity > 0) {
    // Full gloss gives 0 and none gives 20.
    const float blur = (1 - ground.glossiness) * 20;
    plane._mirrorCoef = ground.reflectivity;
    plane._mirrorBlur = blur;
    // Each comparison adds 0 or 1. With a glossiness of 0.15 the blur is about 17, which exceeds
    // 12 and 16 but not 18, so there are 3 passes.
    plane._mirrorBlurNum = 1 + (blur > 12) + (blur > 16) + (blur > 18);
  }
  _shadowOpacity = ground.shadowIntensity;
  QORVisPlaneFacticeCatcherEnvData catcher;
  // What has no strength isn't caught, neither shadows nor reflections.
  catcher._shadowCatcher = ground.shadowIntensity > 0;
  catcher._mirrorCatcher = ground.reflectivity > 0;
  // Goes straight to the held plane and not to `plane`, which is why SetGround removes the old
  // texture before it calls this.
  _data.Plane(0).ModifyTexture(catcher);
}

void Translation::SetLights() const {
  _data.GlobalLighting().RemoveGlobalIllumination();
  _data.GlobalLighting().SetOverloadGlobalIllumination(1);
  _data.EmptyLights();
  if (_skyLight.activation) AddSun();
  // Reused for all lights; GetLight fills it anew each time.
  QORVisAmbiance::Light light;
  for (unsigned i = 0; i < _ambiance.GetNumLights(); ++i) {
    _ambiance.GetLight(i, light);
    AddLight(light);
  }
}

void Translation::AddSun() const {
  // It turns white between 20 and 170 km above the earth.
  const float white = std::clamp(static_cast<float>((_ground.height - 2e7) / 150000000.0001), 0.f, 1.f);
  QORVisColorf color(1, 0.996f, 0.808f, 1);
  color.AlphaBlend({1, 1, 1, white});
  Light sun;
  const QORMathDirectionf& along = _skyLight.sunDirection;
  // Makes the light shine downwards whichever way the source points: (0, 0, 1) is turned into (0,
  // 0, -1). The test comes before the placement, so up and down are those of the ambiance.
  sun._direction = _placement * (along.z > 0 ? QORMathDirectionf(-along.x, -along.y, -along.z) : along);
  sun._intensity = _skyLight.intensity * 5.5f;
  sun._color = color;
  sun._kDiff = sun._kSpec = 1;
  CastShadows(sun, {0, 0, 0, 255}, Light::ConstantBlur, 8);
  _data.AddLight(new QORVisLightEnvExtendedData(sun, Light::BasicLight));
}

void Translation::AddLight(const QORVisAmbiance::Light& source) const {
  Light light;
  source.GetDirection(light._direction);
  light._intensity = source.value;
  light._color = source.color;
  light._kDiff = std::numbers::inv_pi_v<float>;
  light._kSpec = 1;
  light._shadowActivation = 0;
  // A factice light, or one with no strength, doesn't light the geometry.
  light._geometryActivation = !source.factice && source.value != 0;
  // Camera lights keep the direction they come with, since they move with the viewer, and they
  // cast no shadows.
  if (source.axis == QORVisAmbiance::Light::eCamera)
    _data.AddLight(new QORVisLightEnvExtendedData(light, Light::MinerLamp));
  // Lights with any axis other than camera or global are dropped here.
  if (source.axis != QORVisAmbiance::Light::eGlobal) return;
  light._direction = _placement * light._direction;
  // The opacity becomes the alpha of the shadow color. It is still 0 if SetGround hasn't run
  // before.
  if (source.castShadows) CastShadows(light, QORVisColorf(0, 0, 0, _shadowOpacity), Light::QuadraticBlur, 64);
  _data.AddLight(new QORVisLightEnvExtendedData(light, Light::BasicLight));
}

void Translation::SetEnvironmentLight() const {
  using Source = QORVisAmbiance::EnvironmentLight;
  Source source;
  _ambiance.GetEnvironmentLight(source);
  // Sky lighting needs a picture of one of these two kinds. Any other type removes the one from an
  // earlier update.
  if (source.type != Source::eCubeMap && source.type != Source::eLatLong)
    return _data.GlobalLighting().RemoveSkyLighting();
  QORVisProceduralIBLData lighting;
  // A texture that is already loaded is preferred to its path.
  if (source.image.GetTexturePtr())
    lighting.SetInputMap(source.image.GetTexturePtr());
  else
    lighting._inputMap = source.image.GetPath();
  lighting._inputType =
      source.type == Source::eCubeMap ? QORVisProceduralIBLData::CubeMap : QORVisProceduralIBLData::LatLong;
  // Applied from right to left: from the world into the ambiance, then into the space of the
  // picture.
  lighting._transfoMatrix = QORInverse(source.transformation) * _inverse;
  lighting._specularScaleFactor = lighting._diffuseScaleFactor = source.value;
  if (QORVisBaseIBLData::AreLocalReflectionsActivated()) CorrectParallax(lighting);
  _data.GlobalLighting().SetSkyLighting(lighting);
}

void Translation::CorrectParallax(QORVisProceduralIBLData& lighting) const {
  // Divided by below, so a size of 0 is replaced by 1.
  const float size = _geometry.size != 0 ? _geometry.size : 1;
  // Replaces the matrix that SetEnvironmentLight has just set, with the offset measured in sizes:
  // an origin 10 away with a size of 5 gives 2.
  lighting._transfoMatrix = _placement;
  lighting._transfoMatrix.SetTranslation(QORMathVector(_placement * QORMathPoint()) / size);
  lighting._correctionShotPosLinkScale = static_cast<float>(_geometry.shootPosition.z) / size;
  // Without a sphere there is no shape to correct by.
  if (!_hasSphere) return;
  lighting._correctionShapeSpace = _placement;
  // Keeps the turn and drops the offset.
  lighting._correctionShapeSpace.SetTranslation(QORMathVector());
  lighting._correctionType = _hasGround ? QORVisBaseIBLData::CutSphere : QORVisBaseIBLData::Sphere;
  // With a ground the shape and the shot position are linked to it. Without one the whole sphere
  // is used, and its size is given here.
  if (_hasGround)
    lighting._correctionLinkShape = lighting._correctionLinkShotPos = QORVisBaseIBLData::LinkToGround;
  else
    lighting._correctionShapeSize = {size, size, size};
}

void Translation::SetRenderSettings(bool hasDefaultOcclusion) const {
  QORVisGlobalLightingEnvExtendedData& lighting = _data.GlobalLighting();
  QORVisAmbiance::RenderSettings settings;
  _ambiance.GetReflections(settings.reflections);
  _ambiance.GetAmbientOcclusion(settings.ambientOcclusion);
  QORVisSSRData reflections;
  reflections._activeOnGround = true;
  if (settings.reflections.activation)
    lighting.SetReflectedLighting(reflections);
  else
    lighting.RemoveReflectedLighting();

  const auto& source = settings.ambientOcclusion;
  if (!source.activation) return lighting.RemoveSSAO();
  QORVisSSAOData occlusion;
  // The default occlusion adapts its radius and starts from 4; an occlusion set by the user keeps
  // its own radius unchanged.
  occlusion._radiusType =
      hasDefaultOcclusion ? QORVisSSAOData::DynamicRadiusFromBE : QORVisSSAOData::FixedRadius;
  occlusion._radius = hasDefaultOcclusion ? 4 : source.radius;
  occlusion._adaptativeMaxRadius = 0.12f;
  occlusion._adaptativeMinRadius = 0.005f;
  occlusion._contrast = source.intensity;
  occlusion._attenuation = 0.984f;
  occlusion._slotAngle = 14;
  occlusion._samplingQuality = 2;
  occlusion._blurLevel = 7;
  lighting.SetSSAO(occlusion);
  // Both kinds of occlusion are filled from the same settings. An intensity of 3 gives a contrast
  // of 3 there and a power of 1 here.
  QORVisHQAOData fine;
  fine._radius = source.hqaoRadius;
  fine._power = source.intensity / 3;
  lighting.SetHQAO(fine);
}

void Translation::SetAtmosphere() const {
  // Without a sky light the medium goes, and what the earlier steps have set stays as it is.
  if (!_skyLight.activation) return _data.Media().RemoveMedia();
  QORVisMediaSkyScatteringData air;
  air.sunScatteringIntensity = _skyLight.intensity * 60;
  air.reflectedLightAttenuation = 1;
  air.nightHazeColor = {0.25f, 0.34f, 0.49f, 1};
  air.nightHazeFogIntensity = 0.15f;
  air.nightHazeSkyIntensity = _skyLight.intensity * 0.15f;
  air.nightHazeSkyPower = 0.6f;
  _data.Media().SetMedia(air);

  QORVisShaderBackgroundEnvData sun;
  sun._shaderFile = "Ambiance_Background_Sun";
  sun._parameters.SetParamValue("u_SunBoost", _skyLight.intensity);
  sun._parameters.SetParamShaderOption("SUN_MODE", true, 2);
  // Who can't draw it shows its colour, unless the ambiance has a background of its own.
  QORVisBackgroundEnvData base;
  // Asks for the first background, so the sun must not be added before this line, and
  // SetBackground must have run.
  base._color = _data.Background(0) ? QORVisColor(0, 0, 0, 0) : QORVisColor(135, 175, 215, 255);
  AddBackground(base, sun);

  QORVisProceduralIBLData shot;
  shot._inputType = QORVisProceduralIBLData::Shot;
  shot._specularScaleFactor = shot._diffuseScaleFactor = 0.5f;
  // Takes the place of any picture that SetEnvironmentLight has installed: with an atmosphere the
  // lighting is shot from the scene.
  _data.GlobalLighting().SetSkyLighting(shot);

  // This is the plane that SetGround has filled. Run the other way round, SetGround would switch
  // the background generation off again.
  Plane& earth = _data.Plane(0);
  earth._backgroundGeneration = 1;
  earth._colorBackgound.SetRGB(50, 50, 50);
  earth._type = Plane::eSphere;
}

}  // namespace

// These work on the blocks directly: they run while a stack generates, which must not mark it again.
void QORVisInfiniteEnvironment::Update() {
  // The ambiance comes first because it clears the effects and colors that the post effects then
  // fill. The limit for tests is last, as it changes the lights that the ambiance has made.
  UpdateFromAmbiance();
  UpdateFromPostEffects();
  UpdateForTKZ();
}

void QORVisInfiniteEnvironment::ConvertToInfEnv() {
  // The blocks are brought up to date before their sources go. Afterwards Update leaves them alone
  // apart from the shadow limit, and the environment is stored block by block.
  Update();
  _ambiance = nullptr;
  _postEffects = nullptr;
}

void QORVisInfiniteEnvironment::UpdateFromAmbiance() {
  if (!_ambiance) return;
  _data->SetID(_ambiance->GetID());
  Translation translation(*_ambiance, *_data);
  translation.SetBackground();
  translation.SetGround();
  translation.SetLights();
  translation.SetEnvironmentLight();
  translation.SetRenderSettings(_ambiance->_IsDefaultAmbientOcclusion());
  translation.SetAtmosphere();
  // Clears what an earlier update or the host has set, so that the result depends on the ambiance
  // and the post effects alone.
  Effects() = {};
  Colors() = {};
  _data->SetHDRMode(QORVisHDRData::Automatic);
  _data->SetRefractionMode(false);
  _data->SetModify();
}

void QORVisInfiniteEnvironment::UpdateFromPostEffects() {
  using Source = QORVisPostEffects;
  // An ambiance without post effects gets default ones, which still bring their tone mapping and
  // exposure. With neither of the two the method leaves everything as it is.
  if (_ambiance && !_postEffects) _postEffects = QORHandler<Source>::Adopt(Source::Create());
  if (!_postEffects) return;
  // Needed here as well, since post effects can come without an ambiance, and nothing has then
  // cleared the colors.
  Colors() = {};
  Effects().RemoveVignetting();
  // The type of `source` picks the kind that is asked for, and the block is skipped if the post
  // effects hold another one. The same pattern is used for each effect below.
  if (Source::ToneMapping::Photographic source; _postEffects->GetToneMapping(source)) {
    QORVisToneMappingPhotographicData curve;
    curve._crushBlacks = source.crushBlack;
    curve._burnHighlights = source.burnHighlight;
    curve._saturation = source.saturation;
    curve._colorCorrection = source.colorCorrection;
    Colors().SetToneMapping(curve);
    // Passes the part that the curves have in common to the overload below, which sets exposure,
    // gamma and vignetting. If neither curve is found, these stay cleared.
    UpdateFromPostEffects(source);
  }
  if (Source::ToneMapping::Filmic s; _postEffects->GetToneMapping(s)) {
    QORVisToneMappingFilmicALUData curve;
    curve.a = s.a, curve.b = s.b, curve.c = s.c, curve.d = s.d, curve.e = s.e, curve.f = s.f, curve.w = s.w;
    Colors().SetToneMapping(curve);
    UpdateFromPostEffects(s);
  }
  if (Source::Bloom::Basic source; _postEffects->GetBloom(source)) {
    QORVisBloomBasicData bloom;
    bloom._intensity = source.intensity;
    bloom._threshold = source.intensityThreshold;
    bloom._blurNumPass = 2;
    Effects().SetBloom(bloom);
  }
  if (Source::MotionBlur::CameraMotion source; _postEffects->GetMotionBlur(source)) {
    QORVisMotionBlurCameraMotionData blur;
    blur._strength = source.strength;
    Effects().SetMotionBlurData(blur);
  }
  if (Source::DepthOfField::Bokeh source; _postEffects->GetDepthOfField(source)) {
    QORVisDOFBokehData bokeh;
    bokeh._texture = source.bokehTexture;
    Effects().SetDOF(bokeh);
  }
  if (Source::ColorGrading::LUT source; _postEffects->GetColorGrading(source)) {
    QORVisColorGradingLUTData table;
    table._texture = source.lookupTable;
    table._size = source.tileSize;
    Colors().SetColorGrading(table);
  }
}

void QORVisInfiniteEnvironment::UpdateFromPostEffects(const QORVisPostEffects::ToneMapping::Generic& source) {
  // The exposure of the source goes into one of two blocks: beside the limits of an automatic one,
  // or as the fixed value.
  if (source.autoExposure.activation) {
    QORVisExposureAutomaticBasicData exposure;
    exposure._evc = source.exposure;
    exposure._evMin = source.autoExposure.clampMin;
    exposure._evMax = source.autoExposure.clampMax;
    Colors().SetExposure(exposure);
  } else {
    QORVisExposureFixData exposure;
    exposure._value = source.exposure;
    Colors().SetExposure(exposure);
  }
  // A reference to the held block, so it is changed in place and needs no setter.
  QORVisGammaCorrectionData& gamma = Colors().GammaCorrection();
  // Compared before the next line overwrites the value. The colors were just reset, so this asks
  // whether the source departs from the default; an equal value leaves the correction off.
  gamma._activation = source.gammaCorrection != gamma._value;
  gamma._value = source.gammaCorrection;
  QORVisVignettingPhotographicData vignetting;
  vignetting._power = source.vignetting;
  // A strength of 0 sets none, and the caller has already removed the earlier one.
  if (source.vignetting > 0) Effects().SetVignetting(vignetting);
}

// Automated tests draw with small shadow maps.
void QORVisInfiniteEnvironment::UpdateForTKZ() {
  // Worked out once per process, on the first call; later changes to the environment variables
  // have no effect.
  static const bool limits =
      (QORRecord::GetMain() || QORGetEnv("BVK_TKZ_UUID")) && !QORGetEnv("FORCE_FULLRES_SHADOWMAP");
  if (!limits) return;
  // Sizes up to 4 stay, larger ones are cut: the 6 from CastShadows becomes 4.
  for (const auto& light : _data->Lights()) light->_shadowMapSize = std::min(light->_shadowMapSize, 4u);
}
