/*
 * Sets up how a selected or preselected object is highlighted. ComputeFromMode switches on one
 * technique, fills in the numbers that go with it and then has the colours worked out. These start
 * from one colour of the user's settings, from which ComputeAutomaticColor derives the halo,
 * outline, glow and polite colours by shifting hue or lightness. Comparison looks at the detailed
 * data of a technique only while it is on.
 */
#include "ambiance/QORVisHighlightRenderingData.h"

#include <algorithm>
#include <tuple>

#include "base/QORVisBaseEnv.h"
#include "settings/QORVisualizationSettings.h"

namespace {

QORVisColor ReadSetting(void (*get)(int*, int*, int*)) {
  int red = 0, green = 0, blue = 0;
  get(&red, &green, &blue);
  return {red, green, blue, 255};
}

QORVisColor FromHSL(float hue, float saturation, float lightness, float alpha) {
  QORVisColorf color(1, 1, 1, alpha);
  color.SetHSL(hue, saturation, lightness);
  return color;
}

}  // namespace

void QORVisHighlightRenderingData::ComputeFromMode(EMode mode, EContextMode context) {
  const bool selection = context == Highlight, preselection = context == PreHighlight;
  // A mode out of range leaves the technique flags as they are, but the colours are still computed
  // for the context.
  if (mode >= Plain && mode <= AdvancedPolite) {
    plain = mode == Plain;
    halo = mode == Halo;
    polite = mode == Polite;
    advancedPolite = mode == AdvancedPolite;
    // Outline and glow accompany the halo of a selection only. With a halo and a context that is
    // neither of the two, they keep their values.
    if (!halo || selection || preselection) outline = glow = halo && selection;
  }
  if (mode == Polite) {
    politeData.alphas = {255, 30};
    if (selection) politeData.values = {3, 0, 112, 0, 10, 220};
    if (preselection) politeData.values = {1, 0, 112, 0, 8, 220};
  } else if (mode == AdvancedPolite) {
    QORVisAdvancedPoliteData& data = advancedPoliteData;
    if (QORVisBaseEnv::IsHighlightActivated(0)) data.options[0] = 1;
    // The right side is built completely before it is assigned, so the colours and the options
    // taken from data are still the old ones.
    if (selection) data = {data.colors, {153, 37}, {1, 2}, {data.options[0], 0, data.options[2]}};
    if (preselection) data = {data.colors, {77, 0}, {2, 1.3f}, {data.options[0], 0, 0}};
  }
  if (selection) ComputeHighlightColor();
  if (preselection) ComputePreHighlightColor();
}

void QORVisHighlightRenderingData::ComputeHighlightColor() {
  ComputeAutomaticColor(ReadSetting(QORGetSelectedElementRGB), ReadSetting(QORGetAdvancedSelectedElementRGB),
                        Highlight);
}

void QORVisHighlightRenderingData::ComputePreHighlightColor() {
  ComputeAutomaticColor(ReadSetting(QORGetPreselectedElementRGB),
                        ReadSetting(QORGetAdvancedPreSelectedElementRGB), PreHighlight);
}

void QORVisHighlightRenderingData::ComputeAutomaticColor(const QORVisColor& color, const QORVisColor&,
                                                         EContextMode context) {
  const QORVisColorf source(color);
  float hue, saturation, lightness;
  source.GetHSL(hue, saturation, lightness);
  if (context == Highlight) {
    // A lightness of 0.5 becomes 0.61, while 0.85 stops at 0.9, which keeps the result short of
    // white.
    const float lighter = std::min(0.9f, lightness + 0.11f);
    haloColor = FromHSL(hue, saturation, lighter, 1);
    // The hue is a fraction of the circle, turned by 23.5 degrees and stopped at 360 instead of
    // wrapping: 0.5 gives 203.5 / 360, about 0.565, and 0.95 gives 1.
    outlineColor = FromHSL(std::min(360.f, hue * 360 + 23.5f) / 360, saturation, lighter, 1);
    advancedPoliteData.colors = {outlineColor, haloColor, outlineColor};
  } else if (context == PreHighlight) {
    constexpr float Contrast = 0.297f;
    haloColor = color;
    // Moving away from the nearer end keeps the lightness between 0 and 1: 0.6 becomes 0.303 and
    // 0.4 becomes 0.697.
    outlineColor =
        FromHSL(hue, saturation, lightness + (lightness > 0.5f ? -Contrast : Contrast), source.Alpha());
    advancedPoliteData.colors = {color, color, outlineColor};
  } else {
    return;
  }
  glowColor = outlineColor;
  politeColor = color;
}

bool QORVisHighlightRenderingData::operator==(const QORVisHighlightRenderingData& other) const {
  const auto settings = [](const QORVisHighlightRenderingData& d) {
    return std::tie(d.plain, d.halo, d.haloColor, d.outline, d.outlineColor, d.outlineMode, d.outlineWidths,
                    d.glow, d.glowColor, d.glowFactor, d.polite, d.politeColor, d.advancedPolite,
                    d.multiColor);
  };
  // The flags are compared first, so testing those of this object is enough for both.
  return settings(*this) == settings(other) && (!polite || politeData == other.politeData) &&
         (!advancedPolite || advancedPoliteData == other.advancedPoliteData) &&
         (!multiColor || palette == other.palette);
}
