/*
 * Paints the backgrounds of an environment pixel by pixel, either into a raster for display or
 * onto a canvas of linear light. For each background a Painter picks the way to draw by the kind
 * of data it finds: sky, shader, cube, flat picture or plain colour. Most ways turn a pixel into a
 * direction from the eye, take that through a Sight into the frame of the picture, and look up a
 * colour there. Paint then lays the colour over what is already there by its alpha, so the order
 * of the backgrounds counts.
 */
#include "SoftBackgrounds.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

#include "SoftChannel.h"
#include "SoftSkyMaps.h"
#include "SoftTone.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "geometry/QORToMatrix.h"
#include "support/l_QORSupport.h"
#include "textures/QORTexturePixelImage.h"

using namespace SoftLanes;

namespace {

// An option that is off counts as 0, whatever value it carries.
unsigned GetOption(const QORVisParameters& bag, const char* name) {
  bool on = false;
  unsigned value = 0;
  bag.GetParamShaderOption(name, on, value);
  return on ? value : 0;
}

// The default goes in as the variable to be filled, and stays where the bag doesn't fill it.
float GetValue(const QORVisParameters& bag, const char* name, float otherwise) {
  bag.GetParamValue(name, otherwise);
  return otherwise;
}

Floats Mix(Floats from, Floats to, float share) {
  return from + (to - from) * std::clamp(share, 0.f, 1.f);
}

Floats ToLanes(const QORMathVector& v) {
  return Floats{static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z), 0};
}

// A sphere on which the picture lies, and the ground within it. Places count from its middle.
struct Dome {
  // What the eye sees in this direction lay in another one for the camera. Both are of the world.
  Floats Look(Floats direction) const {
    // Solves for the distance at which the ray from the eye meets the sphere; the direction must
    // have length 1. With a radius of 10 and the eye 6 from the middle, looking outwards, the root
    // of 36 + 100 - 36 is 10, and 10 - 6 leaves 4.
    const float towards = Dot(eye, direction), square = towards * towards + radius * radius - Dot(eye, eye);
    float distance = square > 0 ? std::sqrt(square) - towards : 0;
    if (!(distance > 0)) return direction;  // all of it is behind the eye
    // A falling ray may meet the ground before the sphere, and the nearer of the two counts. An
    // eye 2 above the ground meets it at a distance of 4 when the ray falls by 0.5 for each unit
    // of its length.
    if (const float fall = -Dot(direction, up), height = Dot(eye, up) - ground;
        hasGround && fall > 0 && height > 0)
      distance = std::min(distance, height / fall);
    // The place that was hit, seen from the camera, gives the direction in which the picture shows
    // it.
    return Normalize(eye + direction * distance - camera);
  }

  Floats eye, camera;
  float radius = 0;
  bool hasGround = false;
  Floats up = {};
  float ground = 0;
};

// From the eye to the frame of a picture.
struct Sight {
  explicit Sight(const SoftTurn& turn) : turn(turn) {}
  // A dome has its places in the world, so its path goes there first and then on to the picture.
  // Without one a single turn does both.
  Floats operator()(Floats direction) const {
    return dome ? fromWorld(dome->Look(toWorld(direction))) : turn(direction);
  }

  SoftTurn turn;
  std::optional<Dome> dome;
  SoftTurn toWorld, fromWorld;  // with a dome
};

// The name without its extension; without a dot, all of it. It points into the shader's own string
// and must not outlive it.
std::string_view GetShaderName(const QORVisShaderBackgroundEnvData& shader) {
  const std::string_view file = shader._shaderFile.CastToCharPtr();
  return file.substr(0, file.rfind('.'));
}

bool ShowsPlate(std::string_view shader) {
  return shader.ends_with("Background_Picture");
}
bool ShowsSky(std::string_view shader) {
  return shader.ends_with("_CubeMap") || shader.ends_with("_LatLong");
}

// Null without a picture.
SoftSkyMap* FindMap(const QORVisShaderBackgroundEnvData& shader, SoftSkyMaps& maps) {
  const std::string_view name = GetShaderName(shader);
  if (!ShowsPlate(name) && !ShowsSky(name)) return nullptr;
  // The two kinds of shader keep their picture under different parameters.
  const char* const parameter = ShowsPlate(name) ? "s_Picture" : "s_SkyMap";
  IVisTexturePtr texture;
  QORString file;
  shader._parameters.GetParamTexture(parameter, texture);
  shader._parameters.GetParamTexture(parameter, file);
  return maps.Get(texture, file);
}

// Lays backgrounds over a picture or, without one, over a canvas of light.
struct Painter {
  // How a flat picture meets a view of another shape.
  enum Scaling : unsigned { Stretch = 0, BestFit = 1, FitWidth = 3, FitHeight = 4 };

  void Draw(const QORVisBackgroundEnvExtendedData& background) const;
  void DrawSky(const QORVisBackgroundEnvData& base, const QORVisSkyEnvData& sky) const;
  void DrawShader(const QORVisShaderBackgroundEnvData& shader) const;
  std::optional<Dome> FindDome(std::string_view shader, const QORVisParameters& bag) const;
  void DrawGradient(const QORVisParameters& bag, const Sight& sight, float intensity) const;
  void DrawMap(const SoftSkyMap* map, const Sight& sight, float intensity, bool isOpaque) const;
  void DrawPicture(const SoftSkyMap* map, unsigned scaling, float intensity, bool isOpaque) const;
  void DrawUniform(Floats color) const;

  // The colour that getColor returns must carry its alpha in the last lane, as that is its share
  // in the mix.
  void Paint(bool isSmooth, auto&& getColor) const {
    if (raster) return rays.Paint(*raster, isSmooth, getColor);
    const SoftRaster::Rectangle& area = rays.view.area;
    // The canvas starts with the bottom row, while y grows downwards. It has to hold the whole
    // area, not just the shown part.
    for (int y = area.bottom - 1, i = 0; y >= area.top; --y) {
      for (int x = area.left; x < area.right; ++x, ++i) {
        const Floats color = getColor(x, y);
        canvas[i] = Mix(canvas[i], color, color[3]);
      }
    }
  }
  // The modifiers change a copy, each working on the result of the one before.
  Floats GetColor(QORVisColorf color, float intensity) const {
    for (unsigned i = 0; i < environment.BgColorModifierNum(); ++i)
      environment.BgColorModifier(i)->Apply(color);
    // The intensity leaves alpha alone, so a dim colour covers as much as a bright one.
    const Floats shown = Saturate(Load<Floats>(color.RGBA()) * Floats{intensity, intensity, intensity, 1});
    // The canvas gathers linear light, so a colour chosen for display is decoded for it.
    return raster ? shown : SoftGamma::DecodePixel(shown);
  }
  // Alpha is taken from the texel before the intensity, and capped at 1 so that the mix can't
  // overshoot. The tone is only for the raster; the canvas gets the light as it is.
  Floats Show(Floats texel, float intensity, bool isOpaque) const {
    Floats light = texel * intensity;
    light[3] = isOpaque ? 1 : std::min(texel[3], 1.f);
    return raster ? tone.Show(light) : light;
  }
  // From the eye to the frame of the environment.
  Sight GetSight() const {
    // The placement leads from the environment to the world, so its inverse is needed to come from
    // the world.
    QORMathTransformation placement;
    environment.GetGlobalTransfo(placement);
    return Sight(SoftTurn(rays.toWorld * SoftMatrix(QORInverse(QORToMatrix(placement)))));
  }

  const QORVisInfiniteEnvironmentExtendedData& environment;
  const SoftRays& rays;
  const SoftTone& tone;
  SoftSkyMaps& maps;
  l_QORSupport& letter;
  // Null when the canvas is painted; this alone tells the two targets apart.
  SoftRaster* raster;
  Floats* canvas = nullptr;
};

// The first kind of data that is found decides, and the plain colour is what remains when there is
// none of the others.
void Painter::Draw(const QORVisBackgroundEnvExtendedData& background) const {
  if (const auto* const sky = background.GetSkyData()) return DrawSky(background, *sky);
  if (const auto* const shader = background.GetShaderData()) return DrawShader(*shader);
  if (const auto* const cube = background.GetTexturedData())
    return DrawMap(maps.GetCube(cube->_textureFiles), GetSight(), cube->_intensity, false);
  if (const auto* const picture = background.GetTextured2DData())
    return DrawPicture(maps.Get({}, picture->_textureFile), Stretch, 1, false);
  if (const auto* const cube = background.GetCubeMapData()) {
    std::array<const QORTexturePixelImage*, 6> faces;
    std::ranges::copy(cube->_faces, faces.begin());
    return DrawMap(maps.GetCube(faces), GetSight(), 1, false);
  }
  const auto* const uniform = background.GetUniformData();
  DrawUniform(GetColor(background._color, uniform ? uniform->_intensity : 1));
}

void Painter::DrawUniform(Floats color) const {
  // The canvas needs its values mixed pixel by pixel, while the raster can fill whole rows at
  // once.
  if (!raster) return Paint(true, [color](int, int) { return color; });
  const SoftRaster::Rectangle& shown = rays.view.shown;
  for (int y = shown.top; y < shown.bottom; ++y)
    raster->Run(shown.left, y, shown.right - shown.left, 1, ToColor(color));
}

// The direction of its base points down. The haze of the horizon reaches a share of the way to the zenith.
void Painter::DrawSky(const QORVisBackgroundEnvData& base, const QORVisSkyEnvData& sky) const {
  // Brought into the frame of the eye, where the directions of the pixels are, so that these need
  // no turning.
  const Floats up = -Normalize(
      SoftTurn(rays.view.toEye)(Floats{base._direction.x, base._direction.y, base._direction.z, 0}));
  const Floats horizon = GetColor(sky._skyLineCol, sky._skyIntensity),
               zenith = GetColor(sky._color, sky._skyIntensity);
  // A ratio of 0 would divide by zero below, so it means no haze.
  if (sky._skyLineType == 0 || !(sky._skyLineRatio > 0)) return DrawUniform(zenith);
  Paint(true, [&](int x, int y) {
    // The ratio is in hundredths of the sine of the height. With a ratio of 20, a sine of 0.1
    // gives 0.1 * 100 / 20 = 0.5, so half the haze is left, or a quarter where it is squared.
    // Below the horizon the haze is full.
    const float haze =
        1 - std::clamp(Dot(rays.GetSkyDirection(x, y), up) * 100 / sky._skyLineRatio, 0.f, 1.f);
    return Mix(zenith, horizon, sky._skyLineType == 1 ? haze : haze * haze);
  });
}

void Painter::DrawShader(const QORVisShaderBackgroundEnvData& shader) const {
  const QORVisParameters& bag = shader._parameters;
  const std::string_view name = GetShaderName(shader);
  QOR4x4Matrix matrix;
  bag.GetParamMatrix("u_Matrix", matrix);
  Sight sight(SoftTurn(rays.toWorld * SoftMatrix(matrix)));
  sight.dome = FindDome(name, bag);
  // With a dome the turn is split in two, as the dome has to be looked at in the world between
  // them.
  if (sight.dome) sight.toWorld = SoftTurn(rays.toWorld), sight.fromWorld = SoftTurn(SoftMatrix(matrix));
  const float intensity = GetValue(bag, "u_Intensity", 1);
  const bool isOpaque = GetOption(bag, "FORCE_NOALPHA") != 0;
  if (ShowsSky(name)) {
    const SoftSkyMap* const map = FindMap(shader, maps);
    DrawMap(map, sight, intensity, isOpaque);
    // With any other main colour nothing is drawn for a missing map, and what lies below stays.
    if (!map && environment.GetOverloadBg() == QORVisInfiniteEnvironmentExtendedData::MainColor &&
        environment.GetOverloadBgColor() == QORVisColor{0, 0, 0, 255})
      DrawUniform(GetColor(environment.Plane(0)._colorBackgound, 1));
  } else if (ShowsPlate(name))
    DrawPicture(FindMap(shader, maps), GetOption(bag, "SCALE_MODE"), intensity, isOpaque);
  else if (name.ends_with("Background_Generic"))
    DrawGradient(bag, sight, intensity);
}

// Those of ambiances say where they are, others stand on the ground and count in its radius.
std::optional<Dome> Painter::FindDome(std::string_view shader, const QORVisParameters& bag) const {
  const bool standsOnGround = shader.find("_Dome_") != shader.npos;
  if (!standsOnGround && !GetOption(bag, "BACKGROUND_GEOMETRY")) return {};
  if (!rays.hasPerspective) return {};  // its eye is nowhere within
  Dome dome;
  QORMathPoint ground;
  QORMathVector up(0, 0, 1), center, camera;
  float groundRadius = 0;
  // Both kinds of dome need it: one stands on this ground, the other is still cut off by it.
  letter.ComputeResultGroundProperties(dome.hasGround, ground, up, groundRadius);
  if (standsOnGround) {
    if (!dome.hasGround) return {};
    // Heights are given in units of the ground radius over its scale; a scale of 0 counts as 1.
    const float scale = GetValue(bag, "u_GroundScale", 1),
                unit = scale != 0 ? groundRadius / scale : groundRadius;
    // With a radius of 100 and a scale of 2 the unit is 50. A scene height of 0.1 then puts the
    // middle 5 above the ground, and a shoot height of 0.04 puts the camera 2 above it, which is
    // -3 from the middle.
    const float sceneHeight = unit * GetValue(bag, "u_SceneHeight", 0);
    dome.radius = groundRadius;
    center = (ground - QORMathPoint()) + up * sceneHeight;
    camera = up * (unit * GetValue(bag, "u_ShootHeight", 0) - sceneHeight);
  } else {
    QORMathPoint high, low;
    bag.GetParamPosition("u_PositionHigh", high);
    bag.GetParamPosition("u_PositionLow", low);
    bag.GetParamVector("u_ShootPositionOffset", camera);
    dome.radius = GetValue(bag, "u_Size", 1);
    // The position comes in two parts, and their sum is the middle.
    center = (high - QORMathPoint()) + (low - QORMathPoint());
  }
  // The last row of the matrix is where the eye is in the world.
  const auto& eye = rays.toWorld.m[3];
  // The middle is subtracted before the cut to float, so that a scene far from the origin loses
  // little precision.
  dome.eye = ToLanes(QORMathVector(eye[0], eye[1], eye[2]) - center);
  dome.camera = ToLanes(camera);
  dome.up = ToLanes(up);
  // The height of the ground along the up direction, counted from the middle: negative where the
  // ground is below it.
  dome.ground = static_cast<float>(((ground - QORMathPoint()) - center) * up);
  return dome;
}

// One colour; or a gradient above the horizon, whose height is the sine of an angle, and maybe one below.
void Painter::DrawGradient(const QORVisParameters& bag, const Sight& sight, float intensity) const {
  const auto get = [&](const char* name) {
    QORVisColorf color;
    // A colour that isn't given falls back to the main one, so a bag with just that shows one
    // colour.
    if (FAILED(bag.GetParamColor(name, color))) bag.GetParamColor("u_Color", color);
    if (GetOption(bag, "FORCE_NOALPHA")) color.SetAlpha(1);
    return GetColor(color, intensity);
  };
  const Floats bottom = get("u_Color"), top = get("u_ColorTop");
  const Floats groundBottom = get("u_ColorGround"), groundTop = get("u_ColorGroundTop");
  // Without a horizon it is -1, the lowest height there is, and the upper gradient covers
  // everything.
  const float horizon = std::clamp(GetValue(bag, "u_HorizonHeight", -1), -1.f, 1.f);
  Paint(true, [&](int x, int y) {
    // Normalised so that the third component is the sine of the angle above the horizon. With the
    // horizon at 0, a height of 0.5 is halfway from bottom to top. The small limits below avoid
    // dividing by zero when the horizon is at either end.
    const float height = Normalize(sight(rays.GetSkyDirection(x, y)))[2];
    return height > horizon ? Mix(bottom, top, (height - horizon) / std::max(1 - horizon, 1e-6f))
                            : Mix(groundBottom, groundTop, (height + 1) / std::max(horizon + 1, 1e-6f));
  });
}

void Painter::DrawMap(const SoftSkyMap* map, const Sight& sight, float intensity, bool isOpaque) const {
  if (map)
    Paint(false, [&](int x, int y) {
      return Show(map->Look(sight(rays.GetSkyDirection(x, y))), intensity, isOpaque);
    });
}

// A place of 0 to 1 across the view is scaled about its middle into a place on the picture.
void Painter::DrawPicture(const SoftSkyMap* map, unsigned scaling, float intensity, bool isOpaque) const {
  if (!map) return;
  const QOREnvironmentMap& picture = map->GetPicture();
  // Above 1 where the view is wider than the picture: an aspect of 2 and a square picture give 2.
  const float wider = rays.GetAspect() * picture.GetHeight() / picture.GetWidth();
  // The unused lanes are scaled by 0 and so end at 0.5, which keeps them out of the test for
  // places outside.
  Floats scale = {1, 1, 0, 0};
  // The best fit covers the whole view and crops the rest. At 2 it fits the width, and the height
  // shows 0.25 to 0.75 of the picture; fitting the height instead would leave bars at the sides.
  if (scaling == BestFit) scaling = wider > 1 ? FitWidth : FitHeight;
  if (scaling == FitWidth) scale[1] = 1 / wider;
  if (scaling == FitHeight) scale[0] = wider;
  Paint(false, [&](int x, int y) {
    const Floats place = (rays.GetPlace(x, y) - 0.5f) * scale + 0.5f;
    // Outside the picture the alpha is 0, so what lies below stays.
    if (IsAny((place < 0) | (place > 1))) return Floats{};
    return Show(std::bit_cast<Floats>(picture.At(place[0], place[1])), intensity, isOpaque);
  });
}

}  // namespace

void SoftDrawBackgrounds(const QORVisInfiniteEnvironmentExtendedData& environment,
                         QORVisBackgroundEnvData::QORVisBackgroundPosition position, const SoftRays& rays,
                         const SoftTone& tone, SoftSkyMaps& maps, l_QORSupport& letter, SoftRaster& raster) {
  if (environment.GetOverloadBg() == QORVisInfiniteEnvironmentExtendedData::SupportsBackground) return;
  const SoftRaster::Blending blending(raster);
  // Backgrounds have no depth of their own; they neither hide behind the scene nor leave depths in
  // it.
  raster.SetDepthTest(SoftRaster::DepthTest::None, false);
  for (const auto& background : environment.Backgrounds()) {
    if (background->_position == position)
      Painter{environment, rays, tone, maps, letter, &raster}.Draw(*background);
  }
}

// One entry for each background with a shader, in their order; null for one without a picture.
std::vector<const SoftSkyMap*> SoftListMaps(const QORVisInfiniteEnvironmentExtendedData& environment,
                                            SoftSkyMaps& maps) {
  std::vector<const SoftSkyMap*> found;
  for (const auto& background : environment.Backgrounds()) {
    if (const QORVisShaderBackgroundEnvData* const shader = background->GetShaderData())
      found.push_back(FindMap(*shader, maps));
  }
  return found;
}

// Without a raster the painter works on the canvas and never asks for the tone, so an empty one
// will do.
void SoftShootBackgrounds(const QORVisInfiniteEnvironmentExtendedData& environment, const SoftRays& rays,
                          SoftSkyMaps& maps, l_QORSupport& letter, Floats* canvas) {
  if (environment.GetOverloadBg() == QORVisInfiniteEnvironmentExtendedData::SupportsBackground) return;
  for (const auto& background : environment.Backgrounds()) {
    if (background->_position == QORVisBackgroundEnvData::BehindBackground)
      Painter{environment, rays, {}, maps, letter, nullptr, canvas}.Draw(*background);
  }
}
