/*
 * Recolours a float colour by one of four kinds of change, and maps each kind to a name with a
 * list of numbers and back. GetKind writes the numbers in the order in which Create reads them, so
 * the two must change together. A byte colour takes the way through floats and back, which clamps
 * the result.
 */
#include "ambiance/QORVisColorModifier.h"

#include <algorithm>
#include <cmath>

// Numbers beyond those a kind needs are ignored. The caller owns the new object.
QORVisColorModifier* QORVisColorModifier::Create(std::string_view kind, std::span<const float> n) {
  if (kind == "grey" && n.size() >= 1) return new QORVisGreyColorModifier(n[0] != 0);
  if (kind == "hsv" && n.size() >= 3) return new QORVisHSVColorModifier(n[0], n[1], n[2]);
  if (kind == "levels" && n.size() >= 4) return new QORVisLevelsColorModifier(n[0], n[1], n[2], n[3]);
  if (kind == "tint" && n.size() >= 5)
    return new QORVisTintColorModifier({n[0], n[1], n[2], n[3]}, n[4] != 0);
  return nullptr;
}

const char* QORVisGreyColorModifier::GetKind(std::vector<float>& numbers) const {
  numbers = {static_cast<float>(_mode != 0)};
  return "grey";
}

const char* QORVisHSVColorModifier::GetKind(std::vector<float>& numbers) const {
  numbers = {_hueShift, _saturationFactor, _value};
  return "hsv";
}

const char* QORVisLevelsColorModifier::GetKind(std::vector<float>& numbers) const {
  numbers = {_outputLow, _outputHigh, _inputLow, _inputHigh};
  return "levels";
}

const char* QORVisTintColorModifier::GetKind(std::vector<float>& numbers) const {
  numbers.assign(_tint.RGBA(), _tint.RGBA() + 4);
  numbers.push_back(_mode != 0);
  return "tint";
}

void QORVisColorModifier::Apply(QORVisColor& color) const {
  QORVisColorf components(color);
  Apply(components);
  color = components;
}

void QORVisGreyColorModifier::Apply(QORVisColorf& color) const {
  const float grey = _mode == 0 ? color.Luminance() : std::max({color.Red(), color.Green(), color.Blue()});
  color.SetRGB(grey, grey, grey);
}

void QORVisTintColorModifier::Apply(QORVisColorf& color) const {
  const float alpha = _tint.Alpha();
  for (int i = 0; i < 3; ++i) {
    const float t = _tint.RGBA()[i];
    float& c = color.RGBA()[i];
    // Mode 0 is a parabola that keeps black and white and takes 0.5 to t, so a tint of 0.5 changes
    // nothing. It dips below 0 for a small t: t = 0 and c = 0.25 would give -0.125.
    const float tinted = _mode != 0 ? t + (1 - t) * c : std::max(0.f, (2 - 4 * t) * c * c + (4 * t - 1) * c);
    c = alpha * tinted + (1 - alpha) * c;
  }
  color.SetAlpha(alpha * alpha + (1 - alpha) * color.Alpha());
}

void QORVisLevelsColorModifier::Apply(QORVisColorf& color) const {
  // May be negative, which reverses the scale: inputs 0.8 to 0.2 take 0.8 to the low output and
  // 0.2 to the high one.
  const float range = _inputHigh - _inputLow;
  for (int i = 0; i < 3; ++i) {
    float& x = color.RGBA()[i];
    // A range without width is a threshold.
    const float t = range != 0 ? (x - _inputLow) / range : x >= _inputLow ? 1.f : 0.f;
    x = _outputLow + (_outputHigh - _outputLow) * std::clamp(t, 0.f, 1.f);
  }
}

void QORVisHSVColorModifier::Apply(QORVisColorf& color) const {
  const float r = color.Red(), g = color.Green(), b = color.Blue();
  const float largest = std::max({r, g, b}), smallest = std::min({r, g, b}), difference = largest - smallest;
  float saturation = largest != 0 ? 1 - smallest / largest : 0;
  float hue = 0;
  if (difference != 0) {
    hue = r == largest   ? (g - b) * 60 / difference + 360
          : g == largest ? (b - r) * 60 / difference + 120
                         : (r - g) * 60 / difference + 240;
  }
  hue += _hueShift;
  // Written as a negation so that NaN is caught too; the colour then stays as it was.
  if (!(std::abs(hue) < 1e9f)) return;
  hue = std::fmod(hue, 360.f) / 60;
  // A tiny negative hue can round up to exactly 6 here, which the % 6 below brings back to sector
  // 0.
  if (hue < 0) hue += 6;
  // The same curve as in the tint: _value 0.5 keeps the brightness, 0 gives black and 1 gives full
  // brightness.
  const float v = (2 - 4 * largest) * _value * _value + (4 * largest - 1) * _value;
  saturation = std::clamp(saturation * _saturationFactor, 0.f, 1.f);

  const float sector = std::floor(hue), f = hue - sector;
  const float p = v * (1 - saturation), q = v * (1 - f * saturation), t = v * (1 - (1 - f) * saturation);
  // Pure red with a shift of 120, factor 1 and _value 0.5 has hue 480, which becomes 2: sector 2,
  // v = 1, p = 0, t = 0, so green.
  const float colors[6][3] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
  const auto& [red, green, blue] = colors[static_cast<int>(sector) % 6];
  color.SetRGB(red, green, blue);
}
