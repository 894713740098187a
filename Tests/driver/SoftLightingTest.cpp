/*
 * Checks which lights SoftLighting finds for a stretch between two points, and that the light
 * worked out from them is right. FindLights() leaves out lights that do not reach the stretch and
 * may put lamps into an EvenLight, whose share has to be added to that of the lights it returns.
 * The last test compares Shade() with the colour of a plain surface.
 */
#include <gtest/gtest.h>

#include "raster/SoftLighting.h"
#include "raster/SoftShades.h"

using SoftLanes::Floats;

// The lights of a building only cost where they shine.
TEST(SoftLighting, KnowsWhichLightsShineOnAPlace) {
  constexpr Floats Up = {0, 0, 1, 0}, White = {1, 1, 1, 0};
  SoftLighting lighting;
  const auto add = [&](float x, float y, float z, float outerCosine = -2) {
    const SoftLighting::Place place{Floats{x, y, z, 0}, Floats{1, 0.3f, 0.3f, 0}, outerCosine, 1};
    lighting.lights.push_back({Up, White, White, place});
  };
  add(0, 0, 3);
  add(0, 0, -3);
  add(8, 0, 3, 0.9f);
  for (int i = 0; i < 100; ++i) add(2000, static_cast<float>(i), 0);
  // Has no place, so distance cannot rule it out; its number is 103, after 3 + 100 others.
  lighting.lights.push_back({Up, White, White});

  // From one x to another.
  const auto find = [&](float first, float last, const Floats* normal = nullptr) {
    std::vector<ptrdiff_t> found;
    for (const auto* const light :
         lighting.FindLights(Floats{first, 0, 0, 0}, Floats{last, 0, 0, 0}, 1, normal))
      found.push_back(light - lighting.lights.data());
    return found;
  };
  using Numbers = std::vector<ptrdiff_t>;
  EXPECT_EQ(find(-1, 1), Numbers({0, 1, 103}));
  EXPECT_EQ(find(6, 10), Numbers({0, 1, 2, 103}));
  // Lamp 1 lies at z = -3, behind a surface whose normal points up.
  EXPECT_EQ(find(-1, 1, &Up), Numbers({0, 103}));
  EXPECT_GT(find(2000, 2000).size(), 50u);
}

// On a matt wall, most lamps of a long hall are only asked at three of a row of pixels.
TEST(SoftLighting, GoesEvenlyAlongAWay) {
  constexpr Floats Up = {0, 0, 1, 0}, White = {1, 1, 1, 0}, First = {-0.2f, 0, 0, 0},
                   Last = {0.2f, 0.1f, 0, 0};
  SoftLighting lighting;
  for (int i = -50; i < 50; ++i)
    lighting.lights.push_back(
        {Up, White, White, SoftLighting::Place{Floats{4.f * i, 1, 3, 0}, Floats{1, 0.3f, 0.3f, 0}}});
  SoftLighting::EvenLight even;
  const auto found = lighting.FindLights(First, Last, 0, &Up, &even);
  EXPECT_LT(found.size(), 10u);
  for (int i = 0; i <= 8; ++i) {
    const float share = static_cast<float>(i) / 8;
    const Floats point = First + (Last - First) * share;
    // What even holds plus the found lamps must equal the sum over all 100, at nine points of the
    // way.
    Floats light = even.Get(point), all = {};
    for (const auto* const lamp : found) light += lamp->GetDiffuse(point, Up);
    for (const auto& lamp : lighting.lights) all += lamp.GetDiffuse(point, Up);
    EXPECT_NEAR(light[0], all[0], 1. / 1024);
  }
}

TEST(SoftLighting, ShadesGlossByPixelAsPlainSurfacesDo) {
  SoftLighting lighting;
  // Must come first: a new SoftLighting has no lights, and lights[0] below is there after this
  // call.
  lighting.SetAmbient(Floats{});
  const SoftSurface surface{{}, {0.3f, 0.3f, 0.3f}, {0.5f, 0.5f, 0.5f}, 5};
  const SoftLighting::Light* const light = &lighting.lights[0];
  for (const Floats normal :
       {Floats{0, 0, 1, 0}, Floats{-0.3f, 0.6f, 0.7f, 0}, Floats{0.5f, -0.4f, 0.8f, 0}}) {
    const Floats unit = SoftLanes::Normalize(normal);
    const uint32_t byPixel = lighting.Shade(surface, Floats{}, unit, Floats{0, 0, 1, 0}, {&light, 1});
    EXPECT_NEAR(byPixel & 0xFF, surface.GetColor(unit) & 0xFF, 1);
  }
}
