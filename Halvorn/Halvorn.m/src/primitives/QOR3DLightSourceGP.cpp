/*
 * Keeps the parameters of one light and hands them out whole, as single values or as the set that
 * suits one kind of light. The gatherers for richer lights call simpler ones and add to them, so a
 * change in GatherSphereLightInfo reaches disk, rectangle, tube and profile lights. They don't
 * test the type of the light; the caller has to pick the right one. The profile is counted by
 * reference: the light holds one reference, and a profile copied to an output brings another for
 * the caller. Stream and UnStream walk the same list of numbers.
 */
#include "primitives/QOR3DLightSourceGP.h"

#include <algorithm>

#include "System/QORHolder.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "textures/QORTexturePixelImage.h"

QORImplementClass(QOR3DLightSourceGP, QORGraphicPrimitive);

namespace {

// Copies all the values there are, so a target that isn't null needs room for the full four floats
// of a colour.
void Give(const auto& values, float* target) {
  if (target) std::ranges::copy(values, target);
}

// In the order of the record, behind type and mode.
void ForEachStoredNumber(_LightsParameters& light, auto&& action) {
  // Pointers let one list serve both directions: the writer's action takes a value, the reader's a
  // reference to fill. The order is the file format, so a number moved or inserted here makes
  // existing records come back wrong.
  for (float* const value : {&light.position.x, &light.position.y, &light.position.z, &light.direction.x,
                             &light.direction.y, &light.direction.z})
    action(*value);
  for (_LightsParameters::Color* const color : {&light.ambient, &light.diffuse, &light.specular})
    std::ranges::for_each(*color, action);
  action(light.spotAngle);
  action(light.spotIntensity);
  std::ranges::for_each(light.attenuation, action);
}

}  // namespace

// The axes belong together: right is up cross direction, (0, 1, 0) x (0, 0, -1) = (-1, 0, 0). The
// light stands at z = 1 and looks towards the origin.
QOR3DLightSourceGP::QOR3DLightSourceGP() {
  _light.position = {0, 0, 1};
  _light.direction = {0, 0, -1};
  _light.up = {0, 1, 0};
  _light.right = {-1, 0, 0};
  _light.attenuation = {1, 1, 1};
}

// The ambient colour, up and right are not set here and keep the defaults of the parameters.
QOR3DLightSourceGP::QOR3DLightSourceGP(QORLightSourceType type, QORLightSourceMode mode,
                                       const QORMathPointf& origin, const QORMathDirectionf& direction,
                                       float spotAngle, float spotIntensity, float constantAttenuation,
                                       float linearAttenuation, float quadraticAttenuation) {
  _light.type = type;
  _light.mode = mode;
  _light.position = origin;
  _light.direction = direction;
  _light.diffuse = _light.specular = {1, 1, 1, 1};
  // With both angles equal the inner cone fills the whole spot.
  _light.spotAngle = _light.innerAngle = spotAngle;
  _light.spotIntensity = spotIntensity;
  _light.attenuation = {constantAttenuation, linearAttenuation, quadraticAttenuation};
}

QOR3DLightSourceGP::QOR3DLightSourceGP(const _LightsParameters& parameters) : _light(parameters) {
  // The profile came along as a bare pointer, so the light needs a reference of its own to match
  // the release in its destructor.
  if (_light.profile) _light.profile->AddRef();
}

QOR3DLightSourceGP::~QOR3DLightSourceGP() {
  if (_light.profile) _light.profile->Release();
}

void QOR3DLightSourceGP::Get(_LightsParameters& parameters) const {
  parameters = _light;
  if (_light.profile) _light.profile->AddRef();
}

void QOR3DLightSourceGP::Get(QORLightSourceType& type, QORLightSourceMode& mode, QORMathPointf& position,
                             QORMathDirectionf& direction, QORMathDirectionf& up, QORMathDirectionf& right,
                             float* ambient, float* diffuse, float* specular, bool& isPhysical, float& power,
                             QORTexturePixelImage** profile, float& spotAngle, float& spotIntensity,
                             float& innerAngle, float& constantAttenuation, float& linearAttenuation,
                             float& quadraticAttenuation, float& falloffStart, float& falloffEnd,
                             QORLightSourceAreaType& areaType, float* areaSize) const {
  // Takes the two area parameters, which this form doesn't offer. Both can share one variable
  // because it is not read.
  float unused;
  Get(type, mode, position, direction, up, right, ambient, diffuse, specular, spotAngle, spotIntensity,
      innerAngle, constantAttenuation, linearAttenuation, quadraticAttenuation, falloffStart, falloffEnd,
      unused, unused, areaSize);
  isPhysical = _light.isPhysical, power = _light.power, areaType = _light.areaType;
  // QORHold adds a reference and release passes it on, so the caller has to give it back.
  if (profile) *profile = QORHold(_light.profile).release();
}

void QOR3DLightSourceGP::Get(QORLightSourceType& type, QORLightSourceMode& mode, QORMathPointf& position,
                             QORMathDirectionf& direction, QORMathDirectionf& up, QORMathDirectionf& right,
                             float* ambient, float* diffuse, float* specular, float& spotAngle,
                             float& spotIntensity, float& innerAngle, float& constantAttenuation,
                             float& linearAttenuation, float& quadraticAttenuation, float& falloffStart,
                             float& falloffEnd, float& firstAreaParameter, float& secondAreaParameter,
                             float* areaSize) const {
  const _LightsParameters& l = _light;
  type = l.type, mode = l.mode;
  position = l.position, direction = l.direction, up = l.up, right = l.right;
  spotAngle = l.spotAngle, spotIntensity = l.spotIntensity, innerAngle = l.innerAngle;
  constantAttenuation = l.attenuation[0], linearAttenuation = l.attenuation[1],
  quadraticAttenuation = l.attenuation[2];
  falloffStart = l.falloff[0], falloffEnd = l.falloff[1];
  firstAreaParameter = l.areaParameters[0], secondAreaParameter = l.areaParameters[1];
  Give(l.ambient, ambient);
  Give(l.diffuse, diffuse);
  Give(l.specular, specular);
  Give(l.areaSize, areaSize);
}

// The pointers lead into the light itself: they are valid only while it lives, and a later
// SetColor shows through them.
void QOR3DLightSourceGP::GetColor(const float*& ambient, const float*& diffuse,
                                  const float*& specular) const {
  ambient = _light.ambient.data();
  diffuse = _light.diffuse.data();
  specular = _light.specular.data();
}

void QOR3DLightSourceGP::GatherColor(float* color) const {
  // Alpha, the fourth float, is left out, so room for three is enough.
  if (color) std::copy_n(_light.diffuse.begin(), 3, color);
}

void QOR3DLightSourceGP::GatherDirectionalLightInfo(QORMathVectorf& direction, float* color,
                                                    float& intensity) const {
  direction = _light.direction;
  GatherColor(color);
  // The output direction has to be filled before this line, because the intensity of a light that
  // isn't physical is the length of that vector: (0, 0, -1) gives 1.
  intensity = _light.isPhysical ? _light.power : direction.Norm();
}

void QOR3DLightSourceGP::GatherPointLightInfo(QORMathPointf& position, float* color, float& intensity) const {
  position = _light.position;
  GatherColor(color);
  // Without physical units the spot intensity serves point lights too, and through this method
  // also spot lights.
  intensity = _light.isPhysical ? _light.power : _light.spotIntensity;
}

void QOR3DLightSourceGP::GatherSpotLightInfo(QORMathPointf& position, QORMathVectorf& direction, float* color,
                                             float& intensity, float& innerAngle, float& spotAngle) const {
  GatherPointLightInfo(position, color, intensity);
  direction = _light.direction, innerAngle = _light.innerAngle, spotAngle = _light.spotAngle;
}

// Power is handed out whether or not the light is physical, unlike the intensity of directional,
// point and spot lights. The same holds for the gatherers built on this one.
void QOR3DLightSourceGP::GatherSphereLightInfo(QORMathPointf& position, float& radius, float* color,
                                               float& power) const {
  position = _light.position, radius = _light.areaSize[0], power = _light.power;
  GatherColor(color);
}

void QOR3DLightSourceGP::GatherDiskLightInfo(QORMathPointf& position, QORMathVectorf& direction,
                                             float& radius, float* color, float& power) const {
  GatherSphereLightInfo(position, radius, color, power);
  direction = _light.direction;
}

void QOR3DLightSourceGP::GatherRectangleLightInfo(QORMathPointf& position, QORMathVectorf& direction,
                                                  QORMathVectorf& up, float& width, float& height,
                                                  float* color, float& power) const {
  // What a disk takes as its radius is the width here, the first area size: sizes 4 and 2 give a
  // width of 4 and a height of 2.
  GatherDiskLightInfo(position, direction, width, color, power);
  up = _light.up, height = _light.areaSize[1];
}

// The first area size is the radius and the second the length, so sizes 4 and 2 make a tube of
// radius 4 and length 2, not the other way round.
void QOR3DLightSourceGP::GatherTubeLightInfo(QORMathPointf& position, QORMathVectorf& up, float& length,
                                             float& radius, float* color, float& power) const {
  GatherSphereLightInfo(position, radius, color, power);
  up = _light.up, length = _light.areaSize[1];
}

void QOR3DLightSourceGP::GatherProfileLightInfo(QORMathPointf& position, QORMathVectorf& direction,
                                                QORMathVectorf& up, QORTexturePixelImage*& profile,
                                                float* color, float& power) const {
  // Width and height are not part of this answer and are thrown away.
  float unused;
  GatherRectangleLightInfo(position, direction, up, unused, unused, color, power);
  profile = QORHold(_light.profile).release();
}

void QOR3DLightSourceGP::Draw(QORRender& render) {
  render.DrawLightSource(*this);
}

void QOR3DLightSourceGP::Stream(QORStreamer& streamer, int writeTag) {
  // The tag goes in front of the base's part, which gets 0 so that it adds none of its own.
  if (writeTag) streamer.WriteUChar(Tag);
  QORGraphicPrimitive::Stream(streamer, 0);
  streamer.WriteInt(_light.type);
  streamer.WriteInt(_light.mode);
  ForEachStoredNumber(_light, [&](float value) { streamer.WriteFloat(value); });
}

void QOR3DLightSourceGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  int type, mode;
  streamer.ReadInt(type);
  streamer.ReadInt(mode);
  // The test comes before the cast and before the light is touched, so a bad type leaves its
  // parameters as they were. It relies on the enumeration running from directional to profile: a
  // kind added behind the last one would be refused here.
  if (type < QORDirectionalLight || type > QORProfileLight) return streamer.SetCorrupted();
  _light.type = QORLightSourceType{type};
  _light.mode = QORLightSourceMode{mode};
  // The action takes a reference, so each number lands directly in the light. Values that the
  // record lacks, such as up, power and the area sizes, stay as they were.
  ForEachStoredNumber(_light, [&](float& value) { streamer.ReadFloat(value); });
}
