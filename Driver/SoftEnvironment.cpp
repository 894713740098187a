/*
 * Works out the light that falls into a view, and draws the backgrounds and the ground around the
 * scene. BeginView sets up the rays, lights and sky and draws what lies behind; DrawGrid and
 * EndView add the grid and the front backgrounds, and SetLocalSky exchanges the sky for a
 * material. They rely on the _shown and _rays that BeginView has set; without an environment
 * _shown is null, and just the lights of the scene are gathered. Sky maps come from textures, from
 * a studio, or from Shoot, which pictures the backgrounds and keeps the result.
 */
#include "SoftEnvironment.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "Engine/VKLMath.h"
#include "Image/QORPixelImage.h"
#include "SoftBackgrounds.h"
#include "SoftChannel.h"
#include "SoftGround.h"
#include "SoftHeadlight.h"
#include "System/QORHolder.h"
#include "ambiance/QORVisEnvMapGenConfig.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "environment/QORVisLightSourceManager.h"
#include "materials/QORMaterialIBLParameters.h"
#include "primitives/QOR3DLightSourceGP.h"
#include "render/QORWorldScale.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

using namespace SoftLanes;

namespace {

Floats ToLanes(const QORMathVectorf& vector) {
  return Floats{vector.x, vector.y, vector.z, 0};
}

float GetCosine(float degrees) {
  return std::cos(degrees * std::numbers::pi_v<float> / 180);
}

// A diffuse map is filtered already. Without one, the other gives both kinds of light.
SoftSkyLight MakeSky(SoftSkyMap* diffuse, SoftSkyMap* specular, float diffuseScale, float specularScale,
                     const SoftMatrix& eyeToMap) {
  if (!specular) specular = diffuse ? diffuse : &SoftSkyMap::GetStudio();
  specular->Filter();
  return {specular, diffuse, diffuseScale, specularScale, SoftTurn(eyeToMap)};
}

}  // namespace

SoftEnvironment::SoftEnvironment(QORSupport& support, SoftRaster& raster)
    : _support(support), _raster(raster) {}

SoftEnvironment::~SoftEnvironment() = default;

// The order matters: the tone must be set before FindSky, which takes the gain of the studio from
// it, and the sky before AddOwnLights, which asks whether it is the studio. AddSceneLights
// switches the headlight on if it finds no lights, so AddOwnLights, which switches it off, comes
// after it.
void SoftEnvironment::BeginView(const SoftView& view, QORViewpoint& viewpoint, bool isShown) {
  l_QORSupport& letter = _support.GetLetter();
  _shown = isShown && QOR3DViewpoint::AsMain(&viewpoint)
               ? const_cast<QORVisInfiniteEnvironment*>(letter.GetResultInfEnv())
               : nullptr;
  _rays.emplace(view);
  _lighting = {};
  if (_shown) _lighting.tone = SoftTone(_shown->GetExtendedData()->ColorProcessing());
  _sky = _shown ? FindSky() : SoftSkyLight();
  const bool hasTakenOver = _shown && _shown->GetExtendedData()->GetOverloadLights();
  if (viewpoint.Is3D()) AddSceneLights(static_cast<QOR3DViewpoint&>(viewpoint), !hasTakenOver);
  if (hasTakenOver) AddOwnLights();
  if (!_shown) return;

  const QORVisInfiniteEnvironmentExtendedData& data = *_shown->GetExtendedData();
  _lighting.sky = _sky;
  _lighting.isUnderSky = static_cast<bool>(_sky);
  float ambient[4] = {};
  _support.GetGlobalAmbientLight(&ambient[0], &ambient[1], &ambient[2]);
  _lighting.SetAmbient(Load<Floats>(ambient));

  SoftDrawBackgrounds(data, QORVisBackgroundEnvData::BehindBackground, *_rays, _lighting.tone, _maps, letter,
                      _raster);
  GetGround().Draw(_raster);
}

SoftGround SoftEnvironment::GetGround() const {
  return {_shown->GetExtendedData()->Plane(0), _shown->GetAmbiance() != nullptr, _support.GetLetter(), *_rays,
          _lighting};
}

void SoftEnvironment::DrawGrid() const {
  if (_shown) GetGround().DrawGrid(_raster);
}

void SoftEnvironment::EndView() {
  if (_shown)
    SoftDrawBackgrounds(*_shown->GetExtendedData(), QORVisBackgroundEnvData::FrontBackground, *_rays,
                        _lighting.tone, _maps, _support.GetLetter(), _raster);
}

void SoftEnvironment::AddOwnLights() {
  // An environment that has taken over stays without a headlight even if none of its sources is
  // switched on.
  _lighting.hasHeadlight = false;
  const SoftTurn toEye(_rays->view.toEye);
  for (const auto& source : _shown->GetExtendedData()->Lights()) {
    // Written with a negation so that an intensity that is no number is left out, too.
    if (!source->_geometryActivation || !(source->_intensity > 0)) continue;
    const bool followsEye = source->GetType() == QORVisLightEnvData::MinerLamp;
    // Some flat faces would always mirror a point that does so; the computed studio has softer lamps.
    const float gloss = followsEye && _sky.map == &SoftSkyMap::GetStudio() ? 0 : source->_kSpec;
    // The direction is that in which the light travels, hence the minus. That of a MinerLamp is
    // given relative to the eye and mustn't be turned.
    const Floats direction = ToLanes(source->_direction),
                 toLight = Normalize(-(followsEye ? direction : toEye(direction))),
                 color = Load<Floats>(QORVisColorf(source->_color).RGBA()) * source->_intensity;
    _lighting.lights.push_back({.direction = toLight,
                                .color = color * source->_kDiff,
                                .specular = color * gloss,
                                .mirrored = SoftHeadlight::GetMirrored(toLight)});
  }
}

SoftSkyLight SoftEnvironment::FindSky() {
  const QORVisGlobalLightingEnvExtendedData& lighting = _shown->GetExtendedData()->GlobalLighting();
  const auto make = [this](const QORVisBaseIBLData& data, SoftSkyMap* diffuse, SoftSkyMap* specular) {
    // The gain counts just where the studio stands in for both maps. Maps given by the data keep
    // their own scales.
    const float gain = diffuse || specular ? 1 : _lighting.tone.GetStudioGain(data._diffuseScaleFactor);
    return MakeSky(diffuse, specular, data._diffuseScaleFactor * gain, data._specularScaleFactor * gain,
                   _rays->toWorld * SoftMatrix(data._transfoMatrix));
  };
  if (const QORVisIBLData* const maps = lighting.GetIBLData())
    return make(*maps, _maps.Get(maps->GetDiffuseMap(), maps->_diffuseMap),
                _maps.Get(maps->GetSpecularMap(), maps->_specularMap));
  if (const QORVisProceduralIBLData* const source = lighting.GetProceduralIBLData())
    return make(*source, nullptr,
                source->_inputType == QORVisProceduralIBLData::Shot
                    ? Shoot(*source)
                    : _maps.Get(source->GetInputMap(), source->_inputMap));
  return {};
}

// Returns the kept picture while the background colour and the maps in it are the same. A new
// shoot position isn't compared, so it takes effect with _regenerate or one of those changes. The
// result is null if no picture was ever finished, and MakeSky then falls back on the studio.
SoftSkyMap* SoftEnvironment::Shoot(const QORVisProceduralIBLData& source) {
  float red, green, blue;
  _support.GetBackgroundColor(&red, &green, &blue);
  const Floats behind = {red, green, blue, 1};
  std::vector<const SoftSkyMap*> maps = SoftListMaps(*_shown->GetExtendedData(), _maps);
  if (_shot && !source._regenerate && !IsAny(behind != _behindShot) && maps == _mapsInShot)
    return _shot.get();
  constexpr int Size = 128;
  constexpr QORMathVectorf Forward[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  l_QORSupport& letter = _support.GetLetter();
  const QORHandler<QORVisEnvMapGenConfig> config = letter.GetEnvMapGenConfig();
  std::array<QOREnvironmentMap::Face, 6> faces;
  QORHolder<QORPixelImage> images[6];
  for (size_t i = 0; i < faces.size(); ++i) {
    // Looking along z, the upward direction can't be z as well, so x takes its place; else the
    // cross product that gives the right side would be zero. For forward (1, 0, 0) and up (0, 0,
    // 1) it is (0, -1, 0).
    const QORMathVectorf forward = Forward[i], up = forward.z == 0 ? Forward[4] : Forward[0];
    const QORHolder<QOR3DViewpoint> eye(new QOR3DViewpoint(
        {}, QORMathDirectionf(forward), QORMathDirectionf(up), 0.1f, 10, QORProjectionPerspective, 1));
    eye->SetEyePosition(source._shootPosition);
    eye->SetAngle(45);
    images[i].reset(new QORPixelImage(Size, Size, RGBA_f));
    float* const pixels = images[i] ? images[i]->GetFloatingPixelsToModify() : nullptr;
    // Nothing has been noted yet, so the next call tries again; until then the former picture
    // serves.
    if (!pixels) return _shot.get();
    if (config) config->BeginCubeMapFaceRender(_support, *eye);
    std::vector<Floats> canvas(Size * Size, SoftGamma::DecodePixel(behind));
    const SoftRays rays(SoftView(*eye, {0, 0, Size, Size}, {Size, Size, 1, 1}));
    SoftShootBackgrounds(*_shown->GetExtendedData(), rays, _maps, letter, canvas.data());
    std::memcpy(pixels, canvas.data(), canvas.size() * sizeof(Floats));
    if (config) config->EndCubeMapFaceRender(_support, *eye);
    faces[i] = {images[i].get(), forward, forward ^ up, up};
  }
  QOREnvironmentMap picture(faces, source._maxIntensity);
  if (!_shot || _shot->GetPicture().GetTexels() != picture.GetTexels())
    _shot = std::make_unique<SoftSkyMap>(std::move(picture));
  source._regenerate = 0;
  _behindShot = behind;
  _mapsInShot = std::move(maps);
  return _shot.get();
}

void SoftEnvironment::SetLocalSky(const QORMaterialIBLParameters* parameters) {
  // What the raster still holds must be finished under the sky it came with, before that changes.
  _raster.FinishWaiting();
  const auto find = [this](const VisTextureReference& texture) {
    return texture.GetGPUTexture() ? _maps.Get(texture.GetGPUTexture(), {}) : nullptr;
  };
  SoftSkyMap* const diffuse = parameters ? find(parameters->GetLocalDiffuseTexture()) : nullptr;
  SoftSkyMap* const specular = parameters ? find(parameters->GetLocalSpecularTexture()) : nullptr;
  _lighting.sky = diffuse || specular
                      ? MakeSky(diffuse, specular, parameters->GetLocalDiffuseFactor(),
                                parameters->GetLocalSpecularFactor(),
                                _rays->toWorld * SoftMatrix(parameters->GetLocalTransformation()))
                      : _sky;
}

// Not those of the display list, which lacks the lights that lie outside the view.
void SoftEnvironment::AddSceneLights(QOR3DViewpoint& viewpoint, bool withDefaults) {
  std::vector<QOR3DLightSourceRep*> lights;
  QORVisLightSourceManager::Placements placements;
  if (const QORVisLightSourceManager* const manager = QORVisLightSourceManager::Get())
    manager->GetLightList(viewpoint, lights, &placements);
  const SoftMatrix worldToEye =
      SoftMatrix(QORMakeWorldScaling(viewpoint.GetDrawnWorldScale())) * _rays->view.toEye;
  for (size_t i = 0; i < lights.size(); ++i) {
    if (!lights[i]->IsActive() || (!withDefaults && lights[i]->GetApplicativeMode() == 1)) continue;
    const auto* const gp = static_cast<const QOR3DLightSourceGP*>(lights[i]->GetGeomElement(0));
    AddLight(gp->GetParameters(), SoftMatrix(QOR4x4Matrix(placements[i].GetData())) * worldToEye);
  }
  // A headlight steps in if no light is left, be it that there are none or that they were inactive
  // or left out as defaults.
  _lighting.hasHeadlight = _lighting.lights.empty();
}

// Lights with an area or a profile shine as points, and all by their colours and attenuation, which counts in
// the units of the model.
void SoftEnvironment::AddLight(const _LightsParameters& source, const SoftMatrix& modelToEye) {
  SoftLighting::Light light{Normalize(-SoftTurn(modelToEye)(ToLanes(source.direction))),
                            Load<Floats>(source.diffuse.data()), Load<Floats>(source.specular.data())};
  if (source.type != QORDirectionalLight) {
    SoftLighting::Place& place = light.place.emplace(SoftLighting::Place());
    double cofactors[3][3];
    modelToEye.GetCofactors(cofactors);
    // The determinant, whose cube root is the mean scale of the matrix; a mirroring one is
    // negative, hence the abs. A matrix that doubles all lengths gives 8 and so a scale of 2, a
    // flat one 0 and so 1.
    const double volume =
        std::abs(modelToEye.m[0][0] * cofactors[0][0] + modelToEye.m[0][1] * cofactors[0][1] +
                 modelToEye.m[0][2] * cofactors[0][2]);
    const double scale = volume > 0 ? std::cbrt(volume) : 1;
    const float position[] = {source.position.x, source.position.y, source.position.z};
    for (int i = 0; i < 3; ++i) {
      place.position[i] = static_cast<float>(modelToEye.Get(position, i));
      // Divides the coefficients for distance and its square by the scale and its square, as
      // distances are measured in eye units: with a scale of 2, 1, 0.5 and 0.25 become 1, 0.25 and
      // 0.0625.
      place.attenuation[i] = static_cast<float>(source.attenuation[i] / std::pow(scale, i));
    }
    // 180 degrees or more is no cone, and the cosines keep their defaults.
    if (source.spotAngle < 180) {
      place.outerCosine = GetCosine(source.spotAngle);
      // Limited by the outer angle, so that the inner cosine isn't the smaller one: with 40 inside
      // 30 both become cos 30, about 0.866.
      place.innerCosine = GetCosine(std::min(source.innerAngle, source.spotAngle));
    }
  }
  _lighting.lights.push_back(light);
}
