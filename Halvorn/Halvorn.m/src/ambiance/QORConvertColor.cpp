/*
 * Converts colours between red, green, blue and hue with saturation and lightness or value. Four
 * float functions hold the arithmetic; the others reach them through ToInt, which scales results
 * to 0 to 255, through FromInt, which divides arguments by 255, or through both. The float
 * functions clamp their inputs, so the wrappers pass theirs on unchecked. Nothing is kept between
 * calls.
 */
#include "ambiance/QORConvertColor.h"

#include <algorithm>
#include <cmath>

namespace {

// Since min answers its first argument unless the second is smaller, a NaN comes out as 1, and
// later casts and table indexes stay in range.
float Clamp(float value) {
  return std::max(std::min(1.f, value), 0.f);
}

// Which of the three is the largest tells the sixth of the circle.
float GetHue(float r, float g, float b, float largest, float difference) {
  // The difference must not be 0, which both callers see to. With red largest the quotient may be
  // negative: for 1, 0, 0.5 it is -0.5.
  const float sixths = r == largest   ? (g - b) / difference
                       : g == largest ? (b - r) / difference + 2
                                      : (r - g) / difference + 4;
  // That -0.5 gives -0.083, which one added turn makes 0.917.
  const float hue = sixths / 6;
  return hue < 0 ? hue + 1 : hue > 1 ? hue - 1 : hue;
}

// One channel over the circle: it climbs from m1 to m2 in the first sixth, stays at m2 up to the
// half, falls back until two thirds and rests at m1. Callers shift the hue by a third at most, so
// a single turn brings it back into range.
float FromHue(float m1, float m2, float hue) {
  if (hue < 0) hue += 1;
  if (hue > 1) hue -= 1;
  if (6 * hue < 1) return m1 + (m2 - m1) * (6 * hue);
  if (2 * hue < 1) return m2;
  return 3 * hue < 2 ? m1 + (m2 - m1) * (4 - 6 * hue) : m1;
}

// Calls a conversion between floats with integers on one side or on both.
using Conversion = void(float, float, float, float*, float*, float*);

template <Conversion convert>
void ToInt(float a, float b, float c, int* x, int* y, int* z) {
  // The cast cuts off, so adding 0.5 first rounds to the nearest integer, as no result is
  // negative: 0.5 becomes 128.
  float out[3];
  convert(a, b, c, &out[0], &out[1], &out[2]);
  *x = static_cast<int>(out[0] * 255 + 0.5f);
  *y = static_cast<int>(out[1] * 255 + 0.5f);
  *z = static_cast<int>(out[2] * 255 + 0.5f);
}

// Out may be int, because convert can itself be a function that ends in ToInt.
template <auto convert, class Out>
void FromInt(int a, int b, int c, Out* x, Out* y, Out* z) {
  convert(static_cast<float>(a) / 255, static_cast<float>(b) / 255, static_cast<float>(c) / 255, x, y, z);
}

}  // namespace

void QORConvertFloatRGBToFloatHSL(float r, float g, float b, float* h, float* s, float* l) {
  r = Clamp(r), g = Clamp(g), b = Clamp(b);
  const float largest = std::max({r, g, b}), smallest = std::min({r, g, b});
  const float sum = largest + smallest, difference = largest - smallest;
  *l = sum * 0.5f;
  *h = *s = 0;
  // Greys end here with hue and saturation 0. White would otherwise divide by 2 - sum, which is 0.
  if (largest == 0 || difference == 0) return;
  *s = *l <= 0.5f ? difference / sum : difference / (2 - sum);
  *h = GetHue(r, g, b, largest, difference);
}

void QORConvertFloatRGBToFloatHSV(float r, float g, float b, float* h, float* s, float* v) {
  r = Clamp(r), g = Clamp(g), b = Clamp(b);
  const float largest = std::max({r, g, b});
  // The lower bound keeps GetHue from dividing by 0. A grey of 0.5 so gets hue 0 and a saturation
  // of 0.000002, not exactly 0.
  const float difference = std::max(largest - std::min({r, g, b}), 0.000001f);
  *v = largest;
  *h = *s = 0;
  if (largest == 0) return;
  *s = difference / largest;
  *h = GetHue(r, g, b, largest, difference);
}

void QORConvertFloatHSLToFloatRGB(float h, float s, float l, float* r, float* g, float* b) {
  h = Clamp(h), s = Clamp(s), l = Clamp(l);
  *r = *g = *b = l;
  if (s == 0) return;
  constexpr float third = 1 / 3.f;
  // The largest and smallest channel, with l midway between them. For s = 1 and l = 0.5 they are 1
  // and 0.
  const float m2 = l <= 0.5f ? l * (1 + s) : l + s - l * s;
  const float m1 = 2 * l - m2;
  *r = FromHue(m1, m2, h + third);
  *g = FromHue(m1, m2, h);
  *b = FromHue(m1, m2, h - third);
}

void QORConvertFloatHSVToFloatRGB(float h, float s, float v, float* r, float* g, float* b) {
  h = Clamp(h), s = Clamp(s), v = Clamp(v);
  *r = *g = *b = v;
  if (s == 0) return;
  // A full turn is the same as none; left at 6, it would index past the six rows below.
  const float sixths = h == 1 ? 0 : h * 6;
  const float sector = std::floor(sixths), f = sixths - sector;
  const float p = v * (1 - s), q = v * (1 - f * s), t = v * (1 - (1 - f) * s);
  // One row for each sixth of the circle. For h = 0.5 and s = v = 1, sector is 3 and f is 0, so
  // the row p, q, v gives 0, 1, 1.
  const float colors[6][3] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
  const float* const color = colors[static_cast<int>(sector)];
  *r = color[0], *g = color[1], *b = color[2];
}

void QORConvertFloatRGBToIntHSL(float r, float g, float b, int* h, int* s, int* l) {
  ToInt<QORConvertFloatRGBToFloatHSL>(r, g, b, h, s, l);
}
void QORConvertFloatRGBToIntHSV(float r, float g, float b, int* h, int* s, int* v) {
  ToInt<QORConvertFloatRGBToFloatHSV>(r, g, b, h, s, v);
}
void QORConvertFloatHSLToIntRGB(float h, float s, float l, int* r, int* g, int* b) {
  ToInt<QORConvertFloatHSLToFloatRGB>(h, s, l, r, g, b);
}
void QORConvertFloatHSVToIntRGB(float h, float s, float v, int* r, int* g, int* b) {
  ToInt<QORConvertFloatHSVToFloatRGB>(h, s, v, r, g, b);
}

void QORConvertIntRGBToFloatHSL(int r, int g, int b, float* h, float* s, float* l) {
  FromInt<QORConvertFloatRGBToFloatHSL>(r, g, b, h, s, l);
}
void QORConvertIntRGBToFloatHSV(int r, int g, int b, float* h, float* s, float* v) {
  FromInt<QORConvertFloatRGBToFloatHSV>(r, g, b, h, s, v);
}
void QORConvertIntHSLToFloatRGB(int h, int s, int l, float* r, float* g, float* b) {
  FromInt<QORConvertFloatHSLToFloatRGB>(h, s, l, r, g, b);
}
void QORConvertIntHSVToFloatRGB(int h, int s, int v, float* r, float* g, float* b) {
  FromInt<QORConvertFloatHSVToFloatRGB>(h, s, v, r, g, b);
}
// Only the hue is scaled to degrees: 0, 255, 0 gives a hue of 120, while saturation and value stay
// between 0 and 1.
void QORConvertIntRBGToFloatHSV(int r, int g, int b, float* h, float* s, float* v) {
  QORConvertIntRGBToFloatHSV(r, g, b, h, s, v);
  *h *= 360;
}

// Both wrappers nest here: 255, 0, 0 becomes 1, 0, 0, then hue 0, saturation 1, lightness 0.5, and
// at last 0, 255, 128.
void QORConvertIntRGBToIntHSL(int r, int g, int b, int* h, int* s, int* l) {
  FromInt<QORConvertFloatRGBToIntHSL>(r, g, b, h, s, l);
}
void QORConvertIntRGBToIntHSV(int r, int g, int b, int* h, int* s, int* v) {
  FromInt<QORConvertFloatRGBToIntHSV>(r, g, b, h, s, v);
}
void QORConvertIntHSLToIntRGB(int h, int s, int l, int* r, int* g, int* b) {
  FromInt<QORConvertFloatHSLToIntRGB>(h, s, l, r, g, b);
}
void QORConvertIntHSVToIntRGB(int h, int s, int v, int* r, int* g, int* b) {
  FromInt<QORConvertFloatHSVToIntRGB>(h, s, v, r, g, b);
}
