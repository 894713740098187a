/*
 * Holds a colour either as four floats or packed into four bytes, and turns the one into the
 * other. Both conversions are implicit, so a colour passes freely between code that computes with
 * floats and code that keeps a word. Going to bytes multiplies by 255 and drops the fraction;
 * coming back multiplies by 1/255. The byte form clamps the components it is given, while the
 * float form can drift out of range through its setters and compound operators until a binary
 * operator or the way to bytes clamps it.
 */
#pragma once

#include <algorithm>
#include <cstdint>

#include "System/QORExport.h"

class QORVisColor;

// Colour of four floats, meant to lie between 0 and 1. Construction and the operators that make a new colour
// keep them there; whatever changes a colour in place does not.
class QOR_EXPORT QORVisColorf {
 public:
  constexpr QORVisColorf() = default;  // opaque black
  constexpr QORVisColorf(float red, float green, float blue, float alpha)
      : _rgba{Clamp(red), Clamp(green), Clamp(blue), Clamp(alpha)} {}
  // Defined at the end of the file, because it needs the complete QORVisColor.
  constexpr QORVisColorf(const QORVisColor& color);

  constexpr float Red() const { return _rgba[0]; }
  constexpr float Green() const { return _rgba[1]; }
  constexpr float Blue() const { return _rgba[2]; }
  constexpr float Alpha() const { return _rgba[3]; }
  constexpr const float* RGBA() const { return _rgba; }
  // Gives write access to the four floats in the order red, green, blue, alpha. Nothing clamps
  // what is written through it.
  constexpr float* RGBA() { return _rgba; }
  constexpr void SetRed(float red) { _rgba[0] = red; }
  constexpr void SetGreen(float green) { _rgba[1] = green; }
  constexpr void SetBlue(float blue) { _rgba[2] = blue; }
  constexpr void SetAlpha(float alpha) { _rgba[3] = alpha; }
  constexpr void SetRGB(float red, float green, float blue) {
    _rgba[0] = red, _rgba[1] = green, _rgba[2] = blue;
  }
  constexpr void SetRGBA(float red, float green, float blue, float alpha) {
    SetRGB(red, green, blue);
    _rgba[3] = alpha;
  }

  void GetHSL(float& hue, float& saturation, float& lightness) const;
  void SetHSL(float hue, float saturation, float lightness);
  constexpr float Luminance() const { return (Green() * 0.587f + Red() * 0.299f) + Blue() * 0.114f; }

  constexpr void MultiplyRGB(float factor) {
    for (int i = 0; i < 3; ++i) _rgba[i] *= factor;
  }
  // Lays the other colour over this one.
  constexpr void AlphaBlend(const QORVisColorf& over) {
    const float a = over.Alpha();
    for (int i = 0; i < 3; ++i) _rgba[i] = a * over._rgba[i] + (1 - a) * _rgba[i];
    // Alpha is weighted like the colours: half-transparent over opaque leaves 0.5 * 1 + 0.5 * 0.5
    // = 0.75.
    _rgba[3] = (1 - a) * _rgba[3] + a * a;
  }

  constexpr QORVisColorf& operator*=(const QORVisColorf& other) {
    for (int i = 0; i < 4; ++i) _rgba[i] *= other._rgba[i];
    return *this;
  }
  constexpr QORVisColorf& operator*=(float factor) {
    for (float& component : _rgba) component *= factor;
    return *this;
  }
  constexpr QORVisColorf& operator+=(const QORVisColorf& other) {
    for (int i = 0; i < 4; ++i) _rgba[i] += other._rgba[i];
    return *this;
  }
  constexpr QORVisColorf& operator+=(float value) {
    for (float& component : _rgba) component += value;
    return *this;
  }

  friend constexpr QORVisColorf operator*(QORVisColorf a, const QORVisColorf& b) {
    return (a *= b).Clamped();
  }
  friend constexpr QORVisColorf operator*(QORVisColorf a, float factor) { return (a *= factor).Clamped(); }
  // Works on a copy of the left colour, which may go over the top before it is clamped: 0.8 + 0.7
  // = 1.5 becomes 1.
  friend constexpr QORVisColorf operator+(QORVisColorf a, const QORVisColorf& b) {
    return (a += b).Clamped();
  }
  // The constructor clamps the differences, so 0.2 - 0.5 gives 0. Alpha is subtracted too: two
  // opaque colours leave a transparent one.
  friend constexpr QORVisColorf operator-(const QORVisColorf& a, const QORVisColorf& b) {
    return {a.Red() - b.Red(), a.Green() - b.Green(), a.Blue() - b.Blue(), a.Alpha() - b.Alpha()};
  }
  friend constexpr bool operator==(const QORVisColorf&, const QORVisColorf&) = default;

 private:
  // The order of the arguments decides what NaN becomes: std::min returns its first argument when
  // the comparison fails, so NaN turns into 1.
  static constexpr float Clamp(float value) { return std::max(std::min(1.f, value), 0.f); }
  constexpr QORVisColorf Clamped() const { return {_rgba[0], _rgba[1], _rgba[2], _rgba[3]}; }

  float _rgba[4] = {0, 0, 0, 1};
};

// Colour of four bytes in one word: red is the highest, alpha the lowest.
class QOR_EXPORT QORVisColor {
 public:
  // Takes the word as it is: 0xFF0000FF is opaque red.
  constexpr explicit QORVisColor(uint32_t color) : _color(color) {}
  constexpr QORVisColor(int red, int green, int blue, int alpha)
      : _color(uint32_t{Clamp(red)} << 24 | uint32_t{Clamp(green)} << 16 | uint32_t{Clamp(blue)} << 8 |
               Clamp(alpha)) {}
  // Components lose their fraction.
  constexpr QORVisColor(const QORVisColorf& color)
      : QORVisColor(Clamp(color.Red() * 255), Clamp(color.Green() * 255), Clamp(color.Blue() * 255),
                    Clamp(color.Alpha() * 255)) {}

  constexpr uint32_t Color() const { return _color; }
  constexpr unsigned char Red() const { return static_cast<unsigned char>(_color >> 24); }
  constexpr unsigned char Green() const { return static_cast<unsigned char>(_color >> 16); }
  constexpr unsigned char Blue() const { return static_cast<unsigned char>(_color >> 8); }
  constexpr unsigned char Alpha() const { return static_cast<unsigned char>(_color); }
  constexpr void SetRed(int red) { SetRGB(red, Green(), Blue()); }
  constexpr void SetGreen(int green) { SetRGB(Red(), green, Blue()); }
  constexpr void SetBlue(int blue) { SetRGB(Red(), Green(), blue); }
  constexpr void SetAlpha(int alpha) { SetRGBA(Red(), Green(), Blue(), alpha); }
  constexpr void SetRGB(int red, int green, int blue) { SetRGBA(red, green, blue, Alpha()); }
  // The other setters end here, so they too pass the constructor's clamp: SetRed(300) stores 255
  // and leaves the other three bytes as they were.
  constexpr void SetRGBA(int red, int green, int blue, int alpha) { *this = {red, green, blue, alpha}; }

  constexpr unsigned char Luminance() const {
    return static_cast<unsigned char>((Red() * 0.299f + Green() * 0.587f) + Blue() * 0.114f);
  }
  // The three arguments are computed before the colour changes, so all are the luminance of the
  // old colour.
  constexpr void Desaturate() { SetRGB(Luminance(), Luminance(), Luminance()); }
  // Lays the other colour over this one.
  constexpr void AlphaBlend(const QORVisColor& over, int blendAlpha) {
    // The alpha of the upper colour becomes a weight from 0 to 1. With blendAlpha 0 the lower
    // colour keeps its own alpha.
    const float t = over.Alpha() * _ratioToFloat;
    const auto blend = [t](float from, float to) { return Clamp(to * t + from * (1 - t)); };
    SetRGBA(blend(Red(), over.Red()), blend(Green(), over.Green()), blend(Blue(), over.Blue()),
            blendAlpha ? Clamp(Alpha() * (1 - t) + over.Alpha() * t) : Alpha());
  }

  static constexpr float GetRatioToFloat() { return _ratioToFloat; }
  friend constexpr bool operator==(const QORVisColor&, const QORVisColor&) = default;

 private:
  static constexpr float _ratioToFloat = 1 / 255.f;
  static constexpr unsigned char Clamp(int value) {
    return static_cast<unsigned char>(std::max(0, std::min(255, value)));
  }
  // Clamps before the cast, as casting a float that doesn't fit an unsigned char is undefined. The
  // fraction is dropped: 127.5 becomes 127.
  static constexpr unsigned char Clamp(float value) {
    return static_cast<unsigned char>(std::max(0.f, std::min(255.f, value)));
  }

  uint32_t _color;
};

constexpr QORVisColorf::QORVisColorf(const QORVisColor& color)
    : _rgba{QORVisColor::GetRatioToFloat() * color.Red(), QORVisColor::GetRatioToFloat() * color.Green(),
            QORVisColor::GetRatioToFloat() * color.Blue(), QORVisColor::GetRatioToFloat() * color.Alpha()} {}
