#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "ambiance/QORVisColor.h"

// Changes the background colour, as styles and environments ask for it.
class QOR_EXPORT QORVisColorModifier {
 public:
  virtual ~QORVisColorModifier() = default;
  // By a kind and the arguments of its constructor. Null for an unknown kind, or with too few numbers.
  static QORVisColorModifier* Create(std::string_view kind, std::span<const float> numbers);

  // The caller owns the copy.
  virtual QORVisColorModifier* Clone() const = 0;
  virtual void Apply(QORVisColorf& color) const = 0;
  virtual void Apply(QORVisColor& color) const;
  // What Create takes; null for classes of hosts, which can't be stored.
  virtual const char* GetKind(std::vector<float>&) const { return nullptr; }
};

class QOR_EXPORT QORVisGreyColorModifier : public QORVisColorModifier {
 public:
  // By luminance for mode 0, else by the largest component.
  explicit QORVisGreyColorModifier(unsigned mode) : _mode(mode) {}

  using QORVisColorModifier::Apply;
  QORVisColorModifier* Clone() const override { return new QORVisGreyColorModifier(*this); }
  void Apply(QORVisColorf& color) const override;
  const char* GetKind(std::vector<float>& numbers) const override;

 private:
  unsigned _mode;
};

class QOR_EXPORT QORVisTintColorModifier : public QORVisColorModifier {
 public:
  // The alpha of the tint tells how much it counts. Modes other than 0 only brighten.
  QORVisTintColorModifier(const QORVisColorf& tint, unsigned mode) : _tint(tint), _mode(mode) {}

  using QORVisColorModifier::Apply;
  QORVisColorModifier* Clone() const override { return new QORVisTintColorModifier(*this); }
  void Apply(QORVisColorf& color) const override;
  const char* GetKind(std::vector<float>& numbers) const override;

 private:
  QORVisColorf _tint;
  unsigned _mode;
};

class QOR_EXPORT QORVisHSVColorModifier : public QORVisColorModifier {
 public:
  // The shift of the hue is in degrees.
  QORVisHSVColorModifier(float hueShift, float saturationFactor, float value)
      : _hueShift(hueShift), _saturationFactor(saturationFactor), _value(value) {}

  using QORVisColorModifier::Apply;
  QORVisColorModifier* Clone() const override { return new QORVisHSVColorModifier(*this); }
  void Apply(QORVisColorf& color) const override;
  const char* GetKind(std::vector<float>& numbers) const override;

 private:
  float _hueShift, _saturationFactor, _value;
};

class QOR_EXPORT QORVisLevelsColorModifier : public QORVisColorModifier {
 public:
  // Spreads what lies in the range of inputs over the range of outputs.
  QORVisLevelsColorModifier(float outputLow, float outputHigh, float inputLow, float inputHigh)
      : _outputLow(outputLow), _outputHigh(outputHigh), _inputLow(inputLow), _inputHigh(inputHigh) {}

  using QORVisColorModifier::Apply;
  QORVisColorModifier* Clone() const override { return new QORVisLevelsColorModifier(*this); }
  void Apply(QORVisColorf& color) const override;
  const char* GetKind(std::vector<float>& numbers) const override;

 private:
  float _outputLow, _outputHigh, _inputLow, _inputHigh;
};
