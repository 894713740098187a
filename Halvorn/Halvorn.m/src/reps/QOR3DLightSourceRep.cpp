/*
 * Holds the parameters of a light in _light and gives a driver a primitive built from them.
 * Setters of the light's geometry and colours change _light first and then call Rebuild, which
 * swaps in a new primitive and tells the observers. The constructor builds the first primitive and
 * enters the light with the light source manager; the destructor undoes both, so _gp can be used
 * in between without a test for null. Stream and UnStream handle the same fields in the same
 * order.
 */
#include "reps/QOR3DLightSourceRep.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Math/QORTolerance.h"
#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "environment/QORVisLightSourceManager.h"
#include "graph/QORRepChange.h"
#include "materials/QORTextureImageStream.h"
#include "occurrence/VisSGObservableStatus.h"
#include "primitives/QOR3DLightSourceGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "textures/QORTexturePixelImage.h"

QORImplementClass(QOR3DLightSourceRep, QOR3DRep);

namespace {

// Fields that are not passed keep the defaults of _LightsParameters.
_LightsParameters Describe(QORLightSourceType type, QORLightSourceMode mode, const QORMathPointf& position,
                           const QORMathDirectionf& direction, float spotAngle) {
  _LightsParameters light;
  light.type = type;
  light.mode = mode;
  light.position = position;
  light.direction = direction;
  light.spotAngle = spotAngle;
  return light;
}

// False when it was right already.
bool CorrectFrame(QORMathVectorf& direction, QORMathVectorf& up, QORMathVectorf& right) {
  const float epsilon = static_cast<float>(QORGetDefaultTolerance().GetEpsilon());
  // The negated comparison makes a vector with NaN count as null, so that it is replaced, too.
  const auto isNull = [&](const QORMathVectorf& v) { return !(v.SquareNorm() >= epsilon * epsilon); };
  bool changed = false;
  const auto replace = [&](QORMathVectorf& v, const QORMathVectorf& by) {
    v = isNull(by) ? QORMathVectorf(1, 0, 0) : by;
    v.Normalize();
    changed = true;
  };
  // Passing v twice keeps the direction of a usable vector and only brings its length to 1.
  const auto normalize = [&](QORMathVectorf& v) {
    if (isNull(v) || std::abs(v.SquareNorm() - 1) > epsilon) replace(v, v);
  };

  // The direction comes first, because the other two are fitted to it. Unless it is null it stays
  // as it is, length included; ahead is the unit copy for the tests below.
  if (isNull(direction)) replace(direction, right ^ up);
  const QORMathVectorf ahead = direction / direction.Norm();
  normalize(up);
  // Up gives way to the direction. With ahead and up both (1, 0, 0), up is skipped as parallel and
  // the second candidate, (0, 1, 0), is taken. That one is parallel itself when the three
  // components are equal, as for (1, 1, 1), and then the x axis is left.
  if (std::abs(ahead * up) > epsilon) {
    // The first of these that does not lie along the direction.
    for (const QORMathVectorf& other :
         {up, QORMathVectorf(ahead.z, ahead.x, ahead.y), QORMathVectorf(1, 0, 0)}) {
      if ((ahead ^ other).SquareNorm() <= epsilon) continue;
      // Taking away the part along ahead leaves the perpendicular part, which replace brings to
      // unit length.
      replace(up, other - ahead * (ahead * other));
      break;
    }
  }
  // Tested once up is final. In the example right becomes (1, 0, 0) ^ (0, 1, 0) = (0, 0, 1). A
  // right that is perpendicular already keeps its side, even if it is opposite to ahead ^ up.
  if (isNull(right) || std::abs(right * up) > epsilon || std::abs(right * ahead) > epsilon)
    replace(right, ahead ^ up);
  normalize(right);
  return changed;
}

}  // namespace

// The light enters the manager's list after Rebuild, so the list gets no light without a
// primitive, nor one whose constructor threw and whose destructor would not take it out again.
QOR3DLightSourceRep::QOR3DLightSourceRep(const _LightsParameters& parameters, Flag isRead)
    : _light(parameters), _profile(parameters.profile), _isRead(std::move(isRead)) {
  Rebuild();
  SetShowFreeMode(1);
  QORVisLightSourceManager::Instanciate();
  _place = QORVisLightSourceManager::Get()->Add(this);
}

QOR3DLightSourceRep::QOR3DLightSourceRep(QORLightSourceType type, QORLightSourceMode mode,
                                         const QORMathPointf& position, const QORMathDirectionf& direction,
                                         float spotAngle)
    : QOR3DLightSourceRep(Describe(type, mode, position, direction, spotAngle)) {}

// Delegating first gives the copy its own place with the manager; the assignment then replaces the
// default primitive.
QOR3DLightSourceRep::QOR3DLightSourceRep(const QOR3DLightSourceRep& source) : QOR3DLightSourceRep() {
  *this = source;
}

// No member of the base class is assigned, and _isRead stays that of this rep. The fields are set
// before Rebuild, which puts them into the new primitive and tells the change for _isActive as
// well.
QOR3DLightSourceRep& QOR3DLightSourceRep::operator=(const QOR3DLightSourceRep& source) {
  _light = source._light;
  _profile = source._profile;
  _shadowColor = source._shadowColor;
  _applicativeMode = source._applicativeMode;
  _isActive = 1;
  SetShadowFlag(source._shadowFlag);
  Rebuild();
  SetShowFreeMode(1);
  return *this;
}

// The place is an iterator into the manager's list, so it is given back before this rep lets go of
// the manager.
QOR3DLightSourceRep::~QOR3DLightSourceRep() {
  QORVisLightSourceManager::Get()->Remove(_place);
  QORVisLightSourceManager::Release();
  DropPrimitive();
}

QOR3DLightSourceRep* QOR3DLightSourceRep::MakeObservable(QOR3DLightSourceRep* light) {
  if (light) VisSGObservableStatus::SetObservable(*light, 1);
  return light;
}

QOR3DLightSourceRep* QOR3DLightSourceRep::CreateRep() {
  return MakeObservable(new QOR3DLightSourceRep);
}

QOR3DLightSourceRep* QOR3DLightSourceRep::CreateRep(const QOR3DLightSourceRep& source) {
  return MakeObservable(new QOR3DLightSourceRep(source));
}

QOR3DLightSourceRep* QOR3DLightSourceRep::CreateRep(QORLightSourceType type, QORLightSourceMode mode,
                                                    const QORMathPointf& position,
                                                    const QORMathDirectionf& direction, float spotAngle) {
  return MakeObservable(new QOR3DLightSourceRep(type, mode, position, direction, spotAngle));
}

// Starts from default parameters, which UnStream replaces. IsBeingRead looks at the flag shared
// with the streamer.
QOR3DLightSourceRep* QOR3DLightSourceRep::CreateRep(const QORStreamer& streamer) {
  return MakeObservable(new QOR3DLightSourceRep(_LightsParameters(), streamer.GetEndFlag()));
}

// A frame may still hold the old primitive afterwards, so its link back to this rep is cut first.
void QOR3DLightSourceRep::DropPrimitive() {
  if (_gp) _gp->SetMotherRepConnection(nullptr);
  QORGraphicPrimitive::Destroy(std::exchange(_gp, nullptr));
}

// The new primitive is complete before the old one goes, so if its creation throws, the rep still
// has one. Observers are told last, when GetGeomElement already answers the new one.
void QOR3DLightSourceRep::Rebuild() {
  _light.profile = _profile;
  // The primitive gets an altered copy: physical is forced on for area and profile lights, and the
  // area parameters are cleared. _light keeps what the caller set.
  _LightsParameters shown = _light;
  shown.isPhysical = IsPhysical();
  shown.areaParameters = {};
  QOR3DLightSourceGP* const gp = QORNewOrThrow<QOR3DLightSourceGP>(shown);
  // The applicative mode is no part of the parameters, so a new primitive has to be given it
  // again.
  gp->SetApplicativeMode(_applicativeMode);
  gp->SetMotherRepConnection(this);
  DropPrimitive();
  _gp = gp;
  QORTellChange(*this, QORChange::Shape);
}

void QOR3DLightSourceRep::SetType(QORLightSourceType type) {
  if (std::exchange(_light.type, type) == type) return;
  if (type != QORProfileLight) _profile = nullptr;
  Rebuild();
}

void QOR3DLightSourceRep::SetMode(QORLightSourceMode mode) {
  if (std::exchange(_light.mode, mode) != mode) Rebuild();
}

void QOR3DLightSourceRep::SetActive(int on) {
  if (std::exchange(_isActive, on) != on) QORTellChange(*this, QORChange::Size);
}

// Changes the current primitive in place instead of making a new one.
void QOR3DLightSourceRep::SetApplicativeMode(unsigned mode) {
  if (std::exchange(_applicativeMode, mode) == mode) return;
  _gp->SetApplicativeMode(mode);
  QORTellChange(*this, QORChange::Size);
}

void QOR3DLightSourceRep::SetLocationParameters(const QORMathPointf& position,
                                                const QORMathDirectionf& direction) {
  _light.position = position;
  _light.direction = direction;
  Rebuild();
}

void QOR3DLightSourceRep::SetUpAndRightParameters(const QORMathDirectionf& up,
                                                  const QORMathDirectionf& right) {
  _light.up = up;
  _light.right = right;
  Rebuild();
}

// Only a real correction makes a new primitive.
bool QOR3DLightSourceRep::CorrectOrthogonalSpace() {
  if (!CorrectFrame(_light.direction, _light.up, _light.right)) return false;
  Rebuild();
  return true;
}

void QOR3DLightSourceRep::SetColorParameters(const float* ambient, const float* diffuse,
                                             const float* specular) {
  _light.SetColors(ambient, diffuse, specular);
  Rebuild();
}

// The pointers lead into this rep, so they show later changes and must not be used once it is
// gone.
void QOR3DLightSourceRep::GetColorParameters(const float** ambient, const float** diffuse,
                                             const float** specular) const {
  if (ambient) *ambient = _light.ambient.data();
  if (diffuse) *diffuse = _light.diffuse.data();
  if (specular) *specular = _light.specular.data();
}

void QOR3DLightSourceRep::SetAttenuationParameters(float constant, float linear, float quadratic) {
  _light.attenuation = {constant, linear, quadratic};
  Rebuild();
}

void QOR3DLightSourceRep::GetAttenuationParameters(float& constant, float& linear, float& quadratic) const {
  constant = _light.attenuation[0], linear = _light.attenuation[1], quadratic = _light.attenuation[2];
}

void QOR3DLightSourceRep::SetFalloffParameters(float start, float end) {
  _light.falloff = {start, end};
  Rebuild();
}

// An angle of 200 becomes 180, and -5 becomes 0. NaN needs its own test for the angle, as clamp
// cannot order it; the comparison with 0 already turns down a NaN intensity.
void QOR3DLightSourceRep::SetSpotLightParameters(float angle, float intensity) {
  if (!std::isnan(angle)) _light.spotAngle = std::clamp(angle, 0.0f, 180.0f);
  if (intensity >= 0) _light.spotIntensity = intensity;
  Rebuild();
}

// 45 and 360 are taken; 91 and NaN leave the old angle.
void QOR3DLightSourceRep::SetSpotLightInnerParameters(float angle) {
  if ((angle >= 0 && angle <= 90) || angle == 360) _light.innerAngle = angle;
  Rebuild();
}

// The stored flag is separate from what the type demands: a light with a false flag counts as
// physical while it is an area light, and no longer once SetType gives it a type without that
// demand.
bool QOR3DLightSourceRep::SetPhysical(bool on) {
  if (!on && MustBePhysical()) return false;
  _light.isPhysical = on;
  return true;
}

// What the sizes mean depends on the shape: a tube of length 10 and radius 2 is stored as {2, 10},
// a sphere of radius 3 as {3, 0}.
void QOR3DLightSourceRep::SetArea(QORLightSourceAreaType type, float first, float second) {
  _light.type = QORAreaLight;
  _light.areaType = type;
  _light.areaSize = {first, second};
  Rebuild();
}

// GetAreaType answers QORNoArea for other light types, so sizes left from an earlier area are not
// handed out.
bool QOR3DLightSourceRep::GetArea(QORLightSourceAreaType type, float& first, float* second) const {
  if (GetAreaType() != type) return false;
  first = _light.areaSize[0];
  if (second) *second = _light.areaSize[1];
  return true;
}

// The type stays as it is, and the two parameters remain with the rep, as Rebuild clears them in
// the primitive.
void QOR3DLightSourceRep::SetAreaParameters(float first, float second, const float* size) {
  _light.areaParameters = {first, second};
  if (size) _light.areaSize = {size[0], size[1]};
  Rebuild();
}

void QOR3DLightSourceRep::GetAreaParameters(float& first, float& second, float* size) const {
  first = _light.areaParameters[0], second = _light.areaParameters[1];
  if (size) std::ranges::copy(_light.areaSize, size);
}

bool QOR3DLightSourceRep::SetProfile(QORTexturePixelImage* image) {
  if (!image) return false;
  // The type is tested, too, because SetArea leaves _profile alone: the same image may be held
  // while the light has to become a profile light again.
  if (image == _profile && _light.type == QORProfileLight) return true;
  _profile = image;
  _light.type = QORProfileLight;
  Rebuild();
  return true;
}

bool QOR3DLightSourceRep::GetProfile(QORTexturePixelImage** image) const {
  if (_light.type != QORProfileLight) return false;
  if (image) *image = QORHold(_profile.Get()).release();
  return true;
}

void QOR3DLightSourceRep::SetShadowFlag(unsigned char on) {
  if (std::exchange(_shadowFlag, on) != on) QORTellChange(*this, QORChange::Size);
}

// Null leaves the colour as it is. Unlike the shadow flag, the colour sends no change.
void QOR3DLightSourceRep::SetShadowColor(const float color[4]) {
  if (color) std::copy_n(color, _shadowColor.size(), _shadowColor.begin());
}

QORGraphicPrimitive* QOR3DLightSourceRep::GetGeomElement(int index) {
  return index == 0 ? _gp : nullptr;
}

int QOR3DLightSourceRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  return gp == _gp ? 0 : -1;
}

// The bounds are not tested here, so the light is drawn wherever it lies.
void QOR3DLightSourceRep::DrawShading(QORRender& render, int) {
  if (render.ViewMode(~0)) _gp->Draw(render);
}

// The floats that the record of the primitive lacks.
void QOR3DLightSourceRep::ForEachOwnNumber(auto&& action) {
  // Writing and reading both use this list, so its order is the format: 9 single values, 3 pairs
  // and 4 colour components, 19 floats in all.
  _LightsParameters& l = _light;
  for (float* const value :
       {&l.up.x, &l.up.y, &l.up.z, &l.right.x, &l.right.y, &l.right.z, &l.innerAngle, &l.power, &_near})
    action(*value);
  for (auto* const pair : {&l.falloff, &l.areaSize, &l.areaParameters}) std::ranges::for_each(*pair, action);
  std::ranges::for_each(_shadowColor, action);
}

// Some fields are written beside the primitive because its copy can differ: Rebuild forces its
// physical flag and clears its area parameters, and SetPhysicalPower changes only _light.
void QOR3DLightSourceRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  QORPrimitiveStream::Write(streamer, *_gp);
  streamer.WriteUChar(_shadowFlag);
  ForEachOwnNumber([&](float value) { streamer.WriteFloat(value); });
  streamer.WriteUChar(_light.areaType);
  streamer.WriteBoolean(_light.isPhysical);
  streamer.WriteInt(_isActive);
  streamer.WriteUInt(_applicativeMode);
  streamer.WriteUShort(_automaticNearPlane);
  QORTextureImageStream::Write(streamer, _profile);
}

// Has to read in the order of Stream. Values go straight into the fields, without the setters, so
// that one Rebuild at the end is enough.
void QOR3DLightSourceRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  const QORHolder<QORGraphicPrimitive> gp(QORPrimitiveStream::Read(streamer));
  // The cast below relies on this test. A return here or further down does not reach Rebuild, so
  // the rep still has its former primitive.
  if (gp->GetMetaObject() != QOR3DLightSourceGP::MetaObject()) return streamer.SetCorrupted();
  // Sets all of _light, so the rep's own numbers must be read after it, or they would be
  // overwritten.
  _light = static_cast<QOR3DLightSourceGP&>(*gp).GetParameters();
  streamer.ReadUChar(_shadowFlag);
  ForEachOwnNumber([&](float& value) { streamer.ReadFloat(value); });
  unsigned char areaType;
  streamer.ReadUChar(areaType);
  if (areaType > QORRectangleArea) return streamer.SetCorrupted();
  _light.areaType = static_cast<QORLightSourceAreaType>(areaType);
  _light.isPhysical = streamer.ReadBoolean();
  streamer.ReadInt(_isActive);
  streamer.ReadUInt(_applicativeMode);
  streamer.ReadUShort(_automaticNearPlane);
  _profile = QORTextureImageStream::Read(streamer);
  Rebuild();
}
