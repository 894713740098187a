/*
 * Checks the colors a QORColorMap returns by index: the fixed palette, the colors that follow the
 * user's settings, and the contrast to the background. The last two depend on whether a color was
 * set in the map itself, since such a color takes precedence and is kept by assignment.
 */
#include <gtest/gtest.h>

#include "graph/QORGraphicAttributeSet.h"
#include "settings/QORVisualizationRepository.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORColorMap.h"

namespace {

struct Color {
  int red, green, blue;
  friend bool operator==(const Color&, const Color&) = default;
};

Color Get(const QORColorMap& map, int index) {
  Color color;
  map.GetColor(index, &color.red, &color.green, &color.blue);
  return color;
}

constexpr Color white{255, 255, 255}, black{0, 0, 0};

TEST(QORColorMap, HoldsThePalette) {
  const QORColorMap map;
  // Both ends of each ramp, and what breaks their rule.
  EXPECT_EQ((Color{15, 15, 15}), Get(map, 8));
  EXPECT_EQ((Color{84, 66, 66}), Get(map, 12));
  EXPECT_EQ(white, Get(map, 22));
  EXPECT_EQ((Color{66, 0, 0}), Get(map, 27));
  EXPECT_EQ((Color{0, 255, 255}), Get(map, 112));
  EXPECT_EQ((Color{135, 127, 127}), Get(map, 120));
  EXPECT_EQ((Color{127, 127, 255}), Get(map, 157));
  EXPECT_EQ((Color{127, 127, 127}), Get(map, 238));
  EXPECT_EQ((Color{51, 51, 102}), Get(map, 254));
}

TEST(QORColorMap, FollowsTheUserUntilAColorIsSet) {
  QORColorMap map, own;
  // own gets its color before the user's setting changes and must keep it, while map, which has
  // none, follows.
  own.SetColor(QORColorHighlight, 4, 5, 6);
  QORSetSelectedElementRGB(1u, 2u, 3u);
  QORSetBackgroundRGB(255u, 255u, 255u);
  EXPECT_EQ((Color{1, 2, 3}), Get(map, QORColorHighlight));
  EXPECT_EQ(black, Get(map, QORColorContrast));
  EXPECT_EQ((Color{4, 5, 6}), Get(own, QORColorHighlight));
  // The settings are shared by all maps, so the changes are undone for later tests.
  QORRollbackVisualizationRepository();
}

TEST(QORColorMap, KeepsAContrastToTheBackground) {
  QORColorMap map;
  EXPECT_EQ(white, Get(map, 253));
  map.SetColor(254, 1.f, 1.f, 1.f);
  // Index 253 is derived from the background at 254: white turns it black. Setting 253 itself ends
  // that, and 254 still reads white.
  EXPECT_EQ(black, Get(map, 253));
  map.SetColor(253, 1, 2, 3);
  EXPECT_EQ(white, Get(map, 254));

  const QORColorMap copied(map);
  EXPECT_EQ(black, Get(copied, 253));
  QORColorMap assigned;
  assigned = map;
  EXPECT_EQ((Color{1, 2, 3}), Get(assigned, 253));
}

}  // namespace
