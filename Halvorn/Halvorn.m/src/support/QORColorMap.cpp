#include "support/QORColorMap.h"

#include <algorithm>
#include <iterator>

#include "graph/QORGraphicAttributeSet.h"
#include "settings/QORVisualizationSettings.h"

namespace {

// The ramps of the palette from dark to full. That of the pure colours repeats one step.
constexpr float greyRamp[] = {0.06f, 0.13f, 0.2f,  0.26f, 0.33f, 0.4f,  0.46f, 0.53f,
                              0.6f,  0.66f, 0.73f, 0.8f,  0.86f, 0.93f, 1};
constexpr float colorRamp[] = {0.06f, 0.13f, 0.2f,  0.26f, 0.26f, 0.4f,  0.46f, 0.53f,
                               0.6f,  0.66f, 0.73f, 0.8f,  0.86f, 0.93f, 1};

struct Color {
  float red, green, blue;
};
constexpr Color firstColors[] = {{0, 0, 0}, {0.26f, 0.4f, 0.33f}, {1, 0.46f, 0},    {1, 1, 1}, {1, 0, 0},
                                 {0, 1, 0}, {0, 0.4f, 1},         {0.86f, 0.86f, 0}};
// From 239 on; the contrast colour follows the background.
constexpr Color lastColors[] = {{1, 0, 0},       {1, 0, 0},
                                {0, 1, 0},       {0, 0.9f, 0.9f},
                                {0.9f, 0, 0.9f}, {0.86f, 0.86f, 0},
                                {0, 0.4f, 1},    {0, 1, 0},
                                {1, 0, 0},       {1, 1, 1},
                                {0, 0, 0},       {0.8f, 0, 0},
                                {1, 0.46f, 0},   {0.26f, 0.4f, 0.33f},
                                {0, 0, 0},       {0.2f, 0.2f, 0.4f},
                                {0, 0, 0}};

}  // namespace

QORColorMap::QORColorMap() {
  int index = 0;
  const auto add = [&](float red, float green, float blue) { SetColor(index++, red, green, blue); };
  for (const Color& color : firstColors) add(color.red, color.green, color.blue);
  for (const float v : greyRamp) {
    if (index == 12)
      add(0.33f, 0.26f, 0.26f);
    else
      add(v, v, v);
  }
  for (const float v : colorRamp) add(v, 0, 0);
  for (const float v : colorRamp) add(0, v, 0);
  for (const float v : colorRamp) add(0, 0, v);
  for (const float v : colorRamp) add(v, v, 0);
  for (const float v : colorRamp) add(v, 0, v);
  for (const float v : colorRamp) add(0, v, v);
  for (const float v : greyRamp) add(v, 0.5f, 0.5f);
  for (const float v : greyRamp) add(0.5f, v, 0.5f);
  for (const float v : greyRamp) add(0.5f, 0.5f, v);
  while (index < 239) add(0.5f, 0.5f, 0.5f);
  for (const Color& color : lastColors) {
    if (index == QORColorContrast)
      ++index;
    else
      add(color.red, color.green, color.blue);
  }

  const auto follow = [this](int setting, void (*get)(unsigned*, unsigned*, unsigned*)) {
    unsigned red, green, blue;
    get(&red, &green, &blue);
    SetColor(setting, static_cast<int>(red), static_cast<int>(green), static_cast<int>(blue));
  };
  follow(QORColorBackground, QORGetBackgroundRGB);
  follow(QORColorHighlight, QORGetSelectedElementRGB);
  follow(QORColorLowlight, QORGetUnderIntensifiedRGB);
  follow(241, QORGetHandlesRGB);
  follow(240, QORGetUpdateNeededRGB);
  follow(239, QORGetSelectedEdgeRGB);
}

QORColorMap::QORColorMap(const QORColorMap& source) {
  *this = source;
  const float* const background = _colors[QORColorBackground];
  SetColor(QORColorBackground, background[0], background[1], background[2]);
}

QORColorMap& QORColorMap::operator=(const QORColorMap& source) {
  std::copy(&source._colors[0][0], std::end(source._colors)[-1] + 3, &_colors[0][0]);
  return *this;
}

QORColorMap::~QORColorMap() = default;

void QORColorMap::SetColor(int index, int red, int green, int blue) {
  SetColor(index, red / 255.f, green / 255.f, blue / 255.f);
}

void QORColorMap::SetColor(int index, float red, float green, float blue) {
  _colors[index][0] = red;
  _colors[index][1] = green;
  _colors[index][2] = blue;
  if (index != QORColorBackground) return;
  const float* const contrast = _colors[GetForegroundColor(red, green, blue)];
  std::copy_n(contrast, 3, _colors[QORColorContrast]);
}

void QORColorMap::GetColor(int index, int* red, int* green, int* blue) const {
  *red = static_cast<int>(_colors[index][0] * 255);
  *green = static_cast<int>(_colors[index][1] * 255);
  *blue = static_cast<int>(_colors[index][2] * 255);
}

void QORColorMap::GetColor(int index, float* red, float* green, float* blue) const {
  *red = _colors[index][0];
  *green = _colors[index][1];
  *blue = _colors[index][2];
}

int QORColorMap::GetForegroundColor(float red, float green, float blue) const {
  const float luma = 0.3f * red + 0.59f * green + 0.11f * blue;
  const float mean = (red + green + blue) / 3;
  const float brightness = 255 * (luma * 75 + mean * 25) / 100;
  return brightness >= 100 ? QORColorBlack : QORColorWhite;
}
