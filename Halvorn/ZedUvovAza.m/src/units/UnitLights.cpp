/*
 * Converts light source reps to light records and back. On the way out ConvertLightSource finds
 * the kind of the rep, then adds colour, power and frame; on the way in DeserializeLight creates a
 * rep and lets Shaper give it the shape of its kind and work out its power. The two ways have to
 * mirror each other: AxisSign and the factor for directional power are used in both, so a change
 * to one side needs the same on the other. ProfileImages keeps the pixel images of light profiles
 * for reuse between lights.
 */
#include <cmath>
#include <numbers>

#include "System/QORHolder.h"
#include "exchange/StrovMappings.h"
#include "exchange/StrovWords.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "reps/QOR3DLightSourceRep.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"
#include "units/UnitConverters.h"

namespace vis::unit {
namespace {

using std::numbers::pi;
using Rep = QOR3DLightSourceRep;

// Each getter tells by its result whether the rep has that shape and fills the record on the way.
// A rep with none of the four becomes a plain point light.
Light ConvertArea(const Rep& rep) {
  if (SphereLight sphere; rep.GetSphereAreaSize(sphere.radius)) return sphere;
  if (DiskLight disk; rep.GetDiskAreaSize(disk.radius)) return disk;
  if (TubeLight tube; rep.GetTubeAreaSize(tube.width, tube.radius)) return tube;
  if (RectangleLight rectangle; rep.GetRectangleAreaSize(rectangle.width, rectangle.height)) return rectangle;
  return PointLight();
}

// A point light is a positional rep whose cutoff is exactly PointLightAngle, the value
// DeserializeLight creates reps with. The intensity is asked for only because the getter hands it
// out; the power is read in ConvertLightSource.
Light ConvertPositional(const Rep& rep) {
  SpotLight spot;
  float intensity;
  rep.GetSpotLightParameters(spot.cutoffAngle, intensity);
  rep.GetSpotLightInnerParameters(spot.falloffAngle);
  return spot.cutoffAngle == strov::PointLightAngle ? Light(PointLight()) : Light(spot);
}

Light ConvertProfile(const Rep& rep, ExportContext& context) {
  QORTexturePixelImage* image = nullptr;
  rep.GetProfile(&image);
  PointLight point;
  // Without a profile the holder is empty and profileTexture stays unset, which AxisSign later
  // reads as an ordinary point light.
  if (const QORHolder<QORTexturePixelImage> profile{image})
    point.profileTexture = context.AddImage(VisTextureFactory::CreateTexture(image, false, true));
  return point;
}

std::optional<Light> ConvertKind(const Rep& rep, ExportContext& context) {
  QORLightSourceType type;
  rep.GetType(type);
  switch (type) {
    case QORDirectionalLight:
      return DirectionalLight();
    case QORPositionalLight:
      return ConvertPositional(rep);
    case QORAreaLight:
      return ConvertArea(rep);
    case QORProfileLight:
      return ConvertProfile(rep, context);
  }
  // Types not listed above give no light, and ConvertLightSource then answers empty as well.
  return {};
}

// Most kinds shine against the axis of their frame.
float AxisSign(const Light& light) {
  // A spot light shining along (0, 0, -1) has the sign -1 and so the frame axis (0, 0, 1). The
  // profile has to be converted before this is asked, since it changes the sign of a point light.
  const auto* point = std::get_if<PointLight>(&light);
  return std::holds_alternative<DirectionalLight>(light) || (point && point->profileTexture) ? 1 : -1;
}

Matrix4 ConvertFrame(const Rep& rep, const Light& light) {
  QORMathPointf position;
  QORMathDirectionf direction, up, right;
  rep.GetLocationParameters(position, direction);
  const float sign = AxisSign(light);
  const QORMathDirectionf axis(sign * direction.x, sign * direction.y, sign * direction.z);
  // These two shapes look different when turned about their axis, so the rep's own up and right
  // are needed. The other kinds get a pair made up from the axis.
  if (std::holds_alternative<TubeLight>(light) || std::holds_alternative<RectangleLight>(light)) {
    rep.GetUpAndRightParameters(up, right);
  } else {
    // The cross product with X vanishes when the axis lies along X, so Y is used there. For the
    // axis (0, 0, 1), up is (0, 1, 0) and right is (1, 0, 0).
    const bool isAlongX = std::hypot(axis.y, axis.z) < 1e-4f;
    up = QORMathDirectionf(axis ^ (isAlongX ? QORMathVectorf(0, 1, 0) : QORMathVectorf(1, 0, 0)));
    right = QORMathDirectionf(up ^ axis);
  }
  return MakeFrame(right, up, axis, position);
}

// Gives a rep the shape of a kind of light, and answers its power.
struct Shaper {
  // This is pi times the surface of a sphere, 4 * pi * r * r; a radius of 0.5 gives pi squared,
  // about 9.87.
  static double RoundFactor(double radius) { return radius * radius * 4 * pi * pi; }
  // The factor applies only to values given as luminous intensity; in other modes the value is
  // taken as the power.
  static double Power(const auto& light, double factor) {
    return light.emissionValue * (light.emissionMode == EmissionMode::LuminousIntensity ? factor : 1);
  }
  static double AreaPower(const auto& light, double factor) {
    // A shape without extent has the factor 0, and the value is then used as it is, which avoids a
    // division by zero.
    return Power(light, factor > 0 ? 1 / factor : 1);
  }

  // Takes the kinds without an overload of their own, so that std::visit compiles for the whole
  // variant. DeserializeLight turns away environment and sky lights before they get here.
  double operator()(const LightCommon& light) const { return light.emissionValue; }
  double operator()(const DirectionalLight& light) const {
    return light.emissionValue * strov::DirectionalPowerFactor;
  }
  double operator()(const PointLight& light) const {
    rep.SetProfile(profiles.Get(light.profileTexture));
    // The solid angle of a full sphere: an intensity of 100 gives a power of about 1257.
    return Power(light, 4 * pi);
  }
  double operator()(const SpotLight& light) const {
    rep.SetSpotLightParameters(light.cutoffAngle, 1);
    rep.SetSpotLightInnerParameters(light.falloffAngle);
    // The solid angle of a cone whose full opening is cutoffAngle, in radians. An opening of pi
    // gives 2 * pi, a half sphere, and 2 * pi gives 4 * pi, the same as a point light.
    return Power(light, (1 - std::cos(light.cutoffAngle / 2)) * 2 * pi);
  }
  double operator()(const SphereLight& light) const {
    // Lengths are divided by scale, which must not be 0: a radius of 5 with a scale of 10 becomes
    // 0.5. The power is worked out from the scaled length too.
    rep.SetSphereArea(light.radius / scale);
    return AreaPower(light, RoundFactor(light.radius / scale));
  }
  double operator()(const DiskLight& light) const {
    rep.SetDiskArea(light.radius / scale);
    return AreaPower(light, RoundFactor(light.radius / scale));
  }
  double operator()(const RectangleLight& light) const {
    const float width = light.width / scale, height = light.height / scale;
    rep.SetRectangleArea(width, height);
    return AreaPower(light, pi * width * height);
  }
  double operator()(const TubeLight& light) const {
    const float length = light.width / scale, radius = light.radius / scale;
    rep.SetTubeArea(length, radius);
    return AreaPower(light, 2 * pi * radius * length + RoundFactor(radius));
  }

  Rep& rep;
  ProfileImages& profiles;
  float scale;
};

}  // namespace

ProfileImages::ProfileImages(const std::vector<IVisTexturePtr>& textures)
    : _textures(textures), _images(textures.size()) {}

ProfileImages::~ProfileImages() = default;

// Makes the pixel image on first use and keeps it in the slot of its texture; the caller gets a
// plain pointer and the holder stays the owner. Null means no index, no texture or a failed
// export, and a failed export is tried again on the next call.
QORTexturePixelImage* ProfileImages::Get(std::optional<Index> index) {
  const IVisTexturePtr texture = TextureAt(_textures, index);
  if (!texture) return nullptr;
  QORHolder<QORTexturePixelImage>& image = _images[*index];
  const QORHolder<QORPixelImage> pixels(image ? nullptr : IVisTextureExporter::Export(texture));
  if (pixels) image.reset(new QORTexturePixelImage(*pixels));
  return image.get();
}

std::optional<std::pair<LightInstance, Light>> ConvertLightSource(const Rep& rep, ExportContext& context) {
  std::optional<Light> light = ConvertKind(rep, context);
  if (!light) return {};
  // The reference leads into the variant itself, so what is set through it ends up in the returned
  // light.
  LightCommon& common = std::visit([](LightCommon& kind) -> LightCommon& { return kind; }, *light);
  const float *ambient, *diffuse, *specular;
  rep.GetColorParameters(&ambient, &diffuse, &specular);
  std::copy_n(diffuse, 3, common.emissionColor.begin());
  const double unit = std::holds_alternative<DirectionalLight>(*light) ? strov::DirectionalPowerFactor : 1;
  common.emissionValue = static_cast<float>(rep.GetPhysicalPower() / unit);

  QORLightSourceMode mode;
  rep.GetMode(mode);
  // The frame needs the finished light, whose kind decides the sign of the axis. The light index
  // is set to 0, as the light's place in its section isn't known here.
  const LightInstance instance{ConvertFrame(rep, *light), 0, rep.GetShadowFlag() != 0,
                               mode == QORLightSourceMode{strov::LightFollowsCamera}};
  return std::pair(instance, *light);
}

// Answers null for environment and sky lights, which have no rep. Otherwise the caller owns the
// result. Area lights also start as positional, and get their shape from Shaper.
Rep* DeserializeLight(const Light& light, const LightInstance& instance, ProfileImages& profiles,
                      float scale) {
  if (std::holds_alternative<EnvironmentLight>(light) || std::holds_alternative<SkyLight>(light))
    return nullptr;
  const Matrix4 frame = instance.matrix.value_or(IdentityFrame);
  const QORLightSourceMode mode{instance.cameraAligned.value_or(false) ? strov::LightFollowsCamera
                                                                       : strov::LightStaysInScene};
  Rep* rep = Rep::CreateRep(
      std::holds_alternative<DirectionalLight>(light) ? QORDirectionalLight : QORPositionalLight, mode,
      RowOf<QORMathPointf>(frame, PositionRow), RowOf(frame, AxisRow, AxisSign(light)),
      strov::PointLightAngle);
  // The visit does more than give a number: it sets the shape, angles or profile on the rep before
  // the power is stored.
  rep->SetPhysicalPower(static_cast<float>(std::visit(Shaper{*rep, profiles, scale}, light)));
  rep->SetPhysical(true);
  rep->SetUpAndRightParameters(RowOf(frame, UpRow), RowOf(frame, RightRow));
  const Float3 color = std::visit([](const LightCommon& kind) { return kind.emissionColor; }, light);
  // The temporary array lives until the end of this statement, long enough for the call that is
  // given its address.
  rep->SetColorParameters(nullptr, Float4{color[0], color[1], color[2], 1}.data(), nullptr);
  rep->SetShadowFlag(instance.castShadows.value_or(false));
  QOR3DBoundingSphere everywhere;
  everywhere.SetInfinite();
  rep->SetBoundingElement(everywhere);
  return rep;
}

}  // namespace vis::unit
