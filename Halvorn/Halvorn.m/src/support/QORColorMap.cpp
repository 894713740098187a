/*
 * Turns a colour index into red, green and blue, either from a stored table or from the user's
 * settings at the moment of asking. One bit for each index from 224 on decides which: SetColor
 * clears it, FollowSetting sets it again, and ReadColor, through which both forms of GetColor go,
 * looks at it first. The contrast colour is tied to the background, so whatever changes the
 * background also makes the contrast be worked out again.
 */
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

// ReadColor searches this table only for indices whose bit is set, so an entry below 224, which
// has no bit, would have no effect.
constexpr struct {
  int index;
  void (*get)(unsigned*, unsigned*, unsigned*);
} settings[] = {{239, QORGetSelectedEdgeRGB},
                {240, QORGetUpdateNeededRGB},
                {241, QORGetHandlesRGB},
                {QORColorHighlight, QORGetSelectedElementRGB},
                {QORColorLowlight, QORGetUnderIntensifiedRGB},
                {QORColorBackground, QORGetBackgroundRGB}};

// 0 for a colour that follows nothing.
constexpr uint32_t GetBit(int index) {
  // Index 224 has bit 0, 239 bit 15 and 255 bit 31, which just fills the 32 bits.
  constexpr int First = 224;
  return index < First ? 0 : 1u << (index - First);
}

}  // namespace

// The order of the loops is the layout of the table: the first colours take 0 to 7, the greys 8 to
// 22, six pure ramps 23 to 112, three pale ones 113 to 157, and plain grey fills up to 238. The 17
// last colours then end at 255, so a longer list would write past the table.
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
  // Must come last, since each SetColor above has cleared the bit of its index. Indices from 224
  // on without a setting get a bit too; ReadColor finds no entry for them and takes the stored
  // colour.
  _following = ~0u;
}

// Which contrasts with the background anew.
QORColorMap::QORColorMap(const QORColorMap& source) {
  *this = source;
  // A contrast colour set by hand is therefore lost in a copy, while assignment keeps it.
  _following |= GetBit(QORColorContrast);
}

QORColorMap& QORColorMap::operator=(const QORColorMap& source) = default;

QORColorMap::~QORColorMap() = default;

void QORColorMap::SetColor(int index, int red, int green, int blue) {
  SetColor(index, red / 255.f, green / 255.f, blue / 255.f);
}

void QORColorMap::SetColor(int index, float red, float green, float blue) {
  _colors[index][0] = red;
  _colors[index][1] = green;
  _colors[index][2] = blue;
  _following &= ~GetBit(index);
  // To set both by hand, set the background first, or its call undoes the contrast colour.
  if (index == QORColorBackground) _following |= GetBit(QORColorContrast);
}

bool QORColorMap::FollowsSetting(int index) const {
  return _following & GetBit(index);
}

void QORColorMap::FollowSetting(int index) {
  // Changes nothing for an index below 224, whose bit is 0.
  _following |= GetBit(index);
  if (index == QORColorBackground) _following |= GetBit(QORColorContrast);
}

void QORColorMap::ReadColor(int index, float* color) const {
  if (FollowsSetting(index)) {
    if (index == QORColorContrast) {
      float background[3];
      ReadColor(QORColorBackground, background);
      // The chosen index is read in turn like any other, so a black or white set by hand shows
      // here too.
      return ReadColor(GetForegroundColor(background[0], background[1], background[2]), color);
    }
    for (const auto& [its, get] : settings) {
      if (its != index) continue;
      unsigned red, green, blue;
      get(&red, &green, &blue);
      color[0] = static_cast<float>(red) / 255;
      color[1] = static_cast<float>(green) / 255;
      color[2] = static_cast<float>(blue) / 255;
      return;
    }
  }
  std::copy_n(_colors[index], 3, color);
}

void QORColorMap::GetColor(int index, int* red, int* green, int* blue) const {
  float color[3];
  ReadColor(index, color);
  *red = static_cast<int>(color[0] * 255);
  *green = static_cast<int>(color[1] * 255);
  *blue = static_cast<int>(color[2] * 255);
}

void QORColorMap::GetColor(int index, float* red, float* green, float* blue) const {
  float color[3];
  ReadColor(index, color);
  *red = color[0];
  *green = color[1];
  *blue = color[2];
}

int QORColorMap::GetForegroundColor(float red, float green, float blue) const {
  // Pure green has a luma of 0.59 and a mean of 0.33, which makes a brightness of about 134 and
  // asks for black; pure blue comes to about 42 and asks for white.
  const float luma = 0.3f * red + 0.59f * green + 0.11f * blue;
  const float mean = (red + green + blue) / 3;
  const float brightness = 255 * (luma * 75 + mean * 25) / 100;
  return brightness >= 100 ? QORColorBlack : QORColorWhite;
}
