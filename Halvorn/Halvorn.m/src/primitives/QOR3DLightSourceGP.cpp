#include "primitives/QOR3DLightSourceGP.h"

#include <algorithm>

#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DLightSourceGP, QORGraphicPrimitive);

QOR3DLightSourceGP::QOR3DLightSourceGP(QORLightSourceType type, QORLightSourceMode mode,
                                       const QORMathPointf& origin, const QORMathDirectionf& direction,
                                       float spotAngle, float spotIntensity, float constantAttenuation,
                                       float linearAttenuation, float quadraticAttenuation)
    : _type(type),
      _mode(mode),
      _origin(origin),
      _direction(direction),
      _diffuse{1, 1, 1, 1},
      _specular{1, 1, 1, 1},
      _spotAngle(spotAngle),
      _spotIntensity(spotIntensity),
      _attenuation{constantAttenuation, linearAttenuation, quadraticAttenuation} {}

QOR3DLightSourceGP::~QOR3DLightSourceGP() = default;

void QOR3DLightSourceGP::SetColor(const float ambient[4], const float diffuse[4], const float specular[4]) {
  std::copy_n(ambient, 4, _ambient.begin());
  std::copy_n(diffuse, 4, _diffuse.begin());
  std::copy_n(specular, 4, _specular.begin());
}

void QOR3DLightSourceGP::GetColor(const float*& ambient, const float*& diffuse,
                                  const float*& specular) const {
  ambient = _ambient.data();
  diffuse = _diffuse.data();
  specular = _specular.data();
}

void QOR3DLightSourceGP::Draw(QORRender& render) {
  render.DrawLightSource(*this);
}

void QOR3DLightSourceGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(Tag);
  QORGraphicPrimitive::Stream(streamer, 0);
  streamer.WriteInt(_type);
  streamer.WriteInt(_mode);
  for (const float value : {_origin.x, _origin.y, _origin.z, _direction.x, _direction.y, _direction.z})
    streamer.WriteFloat(value);
  for (const Color* const color : {&_ambient, &_diffuse, &_specular}) streamer.WriteFloat(color->data(), 4);
  streamer.WriteFloat(_spotAngle);
  streamer.WriteFloat(_spotIntensity);
  streamer.WriteFloat(_attenuation, 3);
}

void QOR3DLightSourceGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  int type, mode;
  streamer.ReadInt(type);
  streamer.ReadInt(mode);
  if (type < QORDirectionalLight || type > QORProfileLight) return streamer.SetCorrupted();
  _type = QORLightSourceType{type};
  _mode = QORLightSourceMode{mode};
  for (float* const value : {&_origin.x, &_origin.y, &_origin.z, &_direction.x, &_direction.y, &_direction.z})
    streamer.ReadFloat(*value);
  for (Color* const color : {&_ambient, &_diffuse, &_specular}) streamer.ReadFloat(color->data(), 4);
  streamer.ReadFloat(_spotAngle);
  streamer.ReadFloat(_spotIntensity);
  streamer.ReadFloat(_attenuation, 3);
}
