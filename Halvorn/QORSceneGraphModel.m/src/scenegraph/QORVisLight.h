#pragma once

#include <limits>

#include "ambiance/QORVisColor.h"
#include "scenegraph/QORVisSceneObject.h"
#include "scenegraph/QORVisSpace.h"

// A light of a scene. A class for each shape of emitter says which parts of a frame it has.
//
// A setter stores its value and tells the callbacks, also when it is the same. One that is out of range or
// NaN, or that the class doesn't have, changes nothing. Creation checks only the strength.
class QOR_EXPORT QORVisLight : public QORVisSceneObject {
 public:
  enum EType : int32_t {
    ePoint = 0,
    eDirectional = 1,
    eSpot = 2,
    eProfiled = 3,
    eSphere = 4,
    eDisk = 5,
    eTube = 6,
    eRectangle = 7,
    eUnknown = 8
  };
  enum EStrengthUnit : int32_t { eFactor = 0, ePower = 1, eIlluminance = 3 };
  enum EEvent : int32_t {
    eChannelsChanged = 0,
    eTransformChanged = 1,
    eShapeChanged = 2,
    eStrengthChanged = 3,
    eColorChanged = 4,
    eDistributionChanged = 5,
    eDestroyed = 6
  };

  class CallbackItf {
   public:
    virtual void OnLightEvent(const QORVisLight* light, EEvent event) = 0;

   protected:
    ~CallbackItf() = default;
  };

  static constexpr unsigned kChannelsCount = 8, kAllChannels = 0xFE, kLegacyChannel = 1;
  static constexpr unsigned kInternalAllChannels = ~kLegacyChannel;
  static constexpr QORVisColorf kWhite{1, 1, 1, 1};
  // What a light answers for a part of the frame that it doesn't have.
  static constexpr QORMathPoint s_ErrorPoint{std::numeric_limits<double>::quiet_NaN(),
                                             std::numeric_limits<double>::quiet_NaN(),
                                             std::numeric_limits<double>::quiet_NaN()};
  static constexpr QORMathDirectionf s_ErrorDir{};

  virtual EType GetType() const { return eUnknown; }
  // Without the callbacks.
  virtual QORVisLight* Clone() const = 0;

  // Where there are two directions and one is set, the other turns to be perpendicular.
  virtual QORVisSpace::FComponents GetRequiredSpace() const { return 0; }
  virtual bool SetPosition(const QORMathPoint& position);
  virtual const QORMathPoint& GetPosition() const { return _frame.position; }
  virtual bool SetDirection(const QORMathDirectionf& direction);
  virtual const QORMathDirectionf& GetDirection() const { return _frame.direction; }
  virtual bool SetUpDirection(const QORMathDirectionf& up);
  virtual const QORMathDirectionf& GetUpDirection() const { return _frame.up; }
  virtual QORMathDirectionf GetRightDirection() const;

  virtual EStrengthUnit GetStrengthUnit() const { return eFactor; }
  float GetStrength() const { return _strength; }
  bool SetStrength(float strength) { return SetPositive(_strength, strength, eStrengthChanged); }
  const QORVisColorf& GetColor() const { return _color; }
  void SetColor(const QORVisColorf& color);

  // A bit for each of the channels 1 to 7, which actors choose from. A new light is on all, also on those
  // beyond.
  unsigned GetLightedChannels() const { return _channels; }
  void SetLightedChannels(unsigned mask);
  bool ActivateOnChannel(unsigned channel) { return SwitchChannel(channel, true); }
  bool DeactivateOnChannel(unsigned channel) { return SwitchChannel(channel, false); }
  void DeactivateOnAllChannels() { SetLightedChannels(0); }

  bool RegisterCallback(CallbackItf* callback) { return _callbacks.Add(callback); }
  bool UnregisterCallback(CallbackItf* callback) { return _callbacks.Remove(callback); }

 protected:
  struct Frame {
    QORMathPoint position = s_ErrorPoint;
    QORMathDirectionf direction = s_ErrorDir, up = s_ErrorDir;
  };

  QORVisLight() = default;
  QORVisLight(const QORVisLight& source);
  ~QORVisLight() override;

  // Null for a strength that no light can have.
  template <class Light>
  static Light* Finish(Light* light, const Frame& frame, float strength, const QORVisColorf& color) {
    return light && light->Start(frame, strength, color) ? light : nullptr;
  }
  bool SetPositive(float& field, float value, EEvent event = eShapeChanged);
  void Fire(EEvent event) const;

 private:
  bool Start(const Frame& frame, float strength, const QORVisColorf& color);
  bool SwitchChannel(unsigned channel, bool on);

  QORVisCallbacks<CallbackItf> _callbacks;
  Frame _frame;
  unsigned _channels = kInternalAllChannels;
  float _strength = 1;
  QORVisColorf _color = kWhite;
};
