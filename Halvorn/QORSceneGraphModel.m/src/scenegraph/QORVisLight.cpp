/*
 * Holds what lights share: a frame, strength, colour, channels and callbacks. Start fills a new
 * light; after that the setters check, store and fire, in that order, so a callback reads the new
 * value. Those of the frame first ask the derived class, through GetRequiredSpace, whether it has
 * the part.
 */
#include "scenegraph/QORVisLight.h"

// Callbacks stay behind. The mask drops the bits above channel 7: 0xFFFFFFFE, the value of a new
// light, is copied as 0xFE.
QORVisLight::QORVisLight(const QORVisLight& source)
    : QORVisSceneObject(),
      _frame(source._frame),
      _channels(source._channels & kAllChannels),
      _strength(source._strength),
      _color(source._color) {}

QORVisLight::~QORVisLight() {
  Fire(eDestroyed);
}

bool QORVisLight::Start(const Frame& frame, float strength, const QORVisColorf& color) {
  _frame = frame;
  _color = color;
  if (SetStrength(strength)) return true;
  // A refused strength gives up the light here, so Finish must not touch it after false.
  Release();
  return false;
}

void QORVisLight::Fire(EEvent event) const {
  _callbacks.Send(&CallbackItf::OnLightEvent, this, event);
}

bool QORVisLight::SetPositive(float& field, float value, EEvent event) {
  if (!IsPositive(value)) return false;
  field = value;
  Fire(event);
  return true;
}

bool QORVisLight::SetPosition(const QORMathPoint& position) {
  if (!(GetRequiredSpace() & QORVisSpace::fPosition) || HasNaN(position)) return false;
  _frame.position = position;
  Fire(eTransformChanged);
  return true;
}

bool QORVisLight::SetDirection(const QORMathDirectionf& direction) {
  if (!(GetRequiredSpace() & QORVisSpace::fDirection) || HasNaN(direction)) return false;
  _frame.direction = direction;
  // For a shape such as a disk, up is still s_ErrorDir, so it is left alone.
  if (GetRequiredSpace() & QORVisSpace::fUpDirection)
    QORVisSpace::Orthogonalize(QORVisSpace::fDirection, _frame.direction, _frame.up);
  Fire(eTransformChanged);
  return true;
}

bool QORVisLight::SetUpDirection(const QORMathDirectionf& up) {
  if (!(GetRequiredSpace() & QORVisSpace::fUpDirection) || HasNaN(up)) return false;
  QORVisSpace::Orthogonalize(QORVisSpace::fUpDirection, _frame.direction, _frame.up = up);
  Fire(eTransformChanged);
  return true;
}

QORMathDirectionf QORVisLight::GetRightDirection() const {
  return QORMathDirectionf(_frame.direction ^ _frame.up);
}

void QORVisLight::SetColor(const QORVisColorf& color) {
  if (std::any_of(color.RGBA(), color.RGBA() + 4, [](float c) { return std::isnan(c); })) return;
  _color = color;
  Fire(eColorChanged);
}

void QORVisLight::SetLightedChannels(unsigned mask) {
  _channels = mask & kAllChannels;
  Fire(eChannelsChanged);
}

bool QORVisLight::SwitchChannel(unsigned channel, bool on) {
  if (channel == 0 || channel >= kChannelsCount) return false;
  // Clearing channel 3 of a new light gives 0xFFFFFFF6, which is stored as 0xF6.
  SetLightedChannels(on ? _channels | 1u << channel : _channels & ~(1u << channel));
  return true;
}
