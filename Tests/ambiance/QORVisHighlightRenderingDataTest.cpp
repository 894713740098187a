/*
 * Checks how highlight settings follow from a mode and how an outline colour is derived from the
 * colour of the selection. ComputeFromMode switches the techniques on or off as a set, and
 * ComputeAutomaticColor is judged by the lightness of its result alone.
 */
#include <gtest/gtest.h>

#include "ambiance/QORVisHighlightRenderingData.h"

namespace {

using Data = QORVisHighlightRenderingData;

float Lightness(const QORVisColor& color) {
  float hue, saturation, lightness;
  QORVisColorf(color).GetHSL(hue, saturation, lightness);
  return lightness;
}

TEST(QORVisHighlightRenderingData, AModeChoosesOneTechnique) {
  Data data;
  data.ComputeFromMode(Data::Halo, Data::Highlight);
  EXPECT_TRUE(data.halo && data.outline && data.glow && !data.IsPlain());
  data.ComputeFromMode(Data::Polite, Data::PreHighlight);
  EXPECT_TRUE(data.polite && !data.halo && !data.outline && !data.glow);
  EXPECT_EQ(data.politeData.values[4], 8);
  data.ComputeFromMode(Data::Plain, Data::Highlight);
  EXPECT_TRUE(data.IsPlain() && !data.IsAdvanced());

  Data other = data;
  other.politeData = {};
  EXPECT_TRUE(data == other) << "that technique is off";
}

TEST(QORVisHighlightRenderingData, ColorsStandOutFromThatOfTheSelection) {
  // A grey has lightness grey / 255. In pre-highlight 153, at 0.6, gets a darker outline of 0.303,
  // whereas 127, at 0.498, gets a lighter one of 0.795.
  const struct {
    Data::EContextMode context;
    int grey;
    float lightness;
  } cases[] = {{Data::Highlight, 0, 0.11f},
               {Data::Highlight, 217, 0.9f},
               {Data::PreHighlight, 153, 0.303f},
               {Data::PreHighlight, 127, 0.795f}};
  for (const auto& [context, grey, lightness] : cases) {
    const QORVisColor color(grey, grey, grey, 255);
    Data data;
    data.ComputeAutomaticColor(color, color, context);
    // The tolerance is a little more than one byte step, 1 / 255 = 0.0039.
    EXPECT_NEAR(Lightness(data.outlineColor), lightness, 0.005) << grey;
  }
}

}  // namespace
