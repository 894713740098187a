// The blocks of an environment and their container.

#include <cmath>
#include <gtest/gtest.h>

#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "environment/QORVisEffectOverload.h"
#include "support/Held.h"

namespace {

using Data = QORVisInfiniteEnvironmentExtendedData;
using Plane = QORVisPlaneEnvData;

// Edits a copy of the block and tells whether operator!= notices. Block has to be named by the
// caller, because it can't be deduced from a lambda that is yet to be converted to a function
// pointer.
template <class Block>
bool Counts(void (*edit)(Block&), Block block = {}) {
  Block other = block;
  edit(other);
  return block != other;
}

TEST(EnvBlocks, OnlyWhatShowsIsCompared) {
  EXPECT_TRUE(Counts<QORVisLightEnvData>([](auto& b) { b._lampSwitch = 0; }));
  // The second colour, like the mip count and the correction shape below, has no effect with the
  // default settings, so a difference in it must not make two blocks unequal.
  EXPECT_FALSE(Counts<QORVisBackgroundEnvData>([](auto& b) { b._secondColor = {1, 2, 3, 4}; }));
  EXPECT_FALSE(Counts<QORVisSSRData>([](auto& b) { b._radFromRoughMipsCount = 1; }));
  EXPECT_TRUE(Counts<QORVisSSRData>([](auto& b) { b._usePlane = 0; }));
  EXPECT_FALSE(Counts<QORVisEffectData>([](auto& b) { b._technique = "other"; }));
  EXPECT_TRUE(Counts<QORVisEffectData>([](auto& b) { b._parameters.SetParamValue("u", 1); }));
  EXPECT_FALSE(Counts<QORVisIBLData>([](auto& b) { b._correctionLinkShape = 2; }));
  EXPECT_TRUE(
      Counts<QORVisIBLData>([](auto& b) { b._transfoMatrix.SetTranslation(QORMathVector(1, 0, 0)); }));

  // The blur counts only while the plane is active and its mirror coefficient isn't zero.
  // Switching the plane on is itself a difference, even though the other members of an inactive
  // plane are passed over.
  Plane plane;
  EXPECT_FALSE(Counts<Plane>([](auto& b) { b._mirrorBlur = 3; }, plane));
  plane._mirrorCoef = 0.5f;
  EXPECT_TRUE(Counts<Plane>([](auto& b) { b._mirrorBlur = 3; }, plane));
  plane._activation = 0;
  EXPECT_FALSE(Counts<Plane>([](auto& b) { b._mirrorBlur = 3; }, plane));
  EXPECT_TRUE(Counts<Plane>([](auto& b) { b._activation = 1; }, plane));
}

TEST(EnvBlocks, ParametersGoOutAndComeBack) {
  QORVisExposureAutomaticHistogramData exposure, read;
  exposure._eyeAdaptation = 1;
  exposure._precision = 64;
  exposure._histoEVMax = 7;
  QORVisParameters bag;
  exposure.GetParameters(bag);
  // The order and number of the parameters are part of what is checked: Precision comes first of
  // 11.
  QORString first;
  bag.GetParamName(0, first);
  EXPECT_EQ(first, "Precision");
  EXPECT_EQ(bag.GetParamNumber(), 11u);
  read.SetParameters(bag);
  EXPECT_TRUE(read == exposure);

  // The input type decides what goes out. A shot carries its position but neither the input map
  // nor the size of the correction shape, so the reader keeps its defaults for those two.
  QORVisProceduralIBLData shot, taken;
  shot._inputType = QORVisProceduralIBLData::Shot;
  shot._shootPosition = {1, 2, 3};
  shot._inputMap = "unused.hdr";
  shot._correctionShapeSize = {5, 5, 5};
  // The bag is emptied within the call, since parameters already in it would otherwise stay and
  // mix with the new ones.
  shot.GetParameters(bag = {});
  taken.SetParameters(bag);
  EXPECT_EQ(taken._shootPosition, shot._shootPosition);
  EXPECT_EQ(taken._diffuseSamples, 16384u);
  EXPECT_EQ(taken._inputMap, "");
  EXPECT_EQ(taken._correctionShapeSize, QORMathVectorf(1, 1, 1));

  using Group = QORVisVoxelAOData::Parameters;
  // The last group, 3, is no known one and must add nothing.
  for (const auto& [group, count] :
       {std::pair{Group::Visual, 12u}, {Group::Quality, 7u}, {Group::Debug, 8u}, {Group::Type{3}, 0u}}) {
    QORVisVoxelAOData().GetParameters(bag = {}, group);
    EXPECT_EQ(bag.GetParamNumber(), count);
  }
}

TEST(EnvBlocks, SizesOfMaps) {
  QORVisProceduralIBLData lighting;
  EXPECT_EQ(lighting.ComputeSpecularDeferredNumStep(), 64);
  EXPECT_EQ(lighting.ComputeDiffuseDeferredNumStep(), 8);
  // The level is log2(size) - 1, at most 8: 256 gives 8 - 1 = 7, and 4096 would give 11 but stops
  // at 8. Size 1 has no level by that rule and ends at 8 as well.
  for (const auto& [size, level] : {std::pair{4096u, 8u}, {256, 7}, {4, 1}, {2, 0}, {1, 8}}) {
    lighting._specularSize = size;
    EXPECT_EQ(lighting.ComputeSpecularMipLevel(), level);
  }
  EXPECT_EQ(QORVisVoxelAOData().GetVoxelSize(), 512u);
  EXPECT_EQ(QORVisLightEnvData().GetShadowGroundMapSize(), 512u);
}

TEST(EnvBlocks, TheGroundLiesBelowTheBox) {
  QORVisPlaneEnvExtendedData plane;
  QORMathPoint origin;
  QORMathVector normal, first, second;
  float scale = 0;
  // Places the plane for the unit box from (0, 0, 0) to (1, 1, 1), with whatever members have been
  // set so far.
  const auto place = [&](Plane::PositionMode mode) {
    plane._positionMode = mode;
    plane.ComputePosition(origin, normal, first, second, scale, {0, 0, 0}, {1, 1, 1});
  };
  // Twice the diagonal of the unit box, about 3.46. The automatic mode returns it as the scale and
  // takes the gap below the box from it: 5 * 3.46 * 0.005 = 0.087.
  const float size = 2 * std::sqrt(3.f);
  // A zero normal gives no direction; the plane then lies level, with the z axis as its normal.
  plane._normal = {0, 0, 0};
  plane._origin = {7, 8, 9};
  place(Plane::QORVisPositionAutomatic);
  EXPECT_LT(origin.DistanceTo({0.5, 0.5, -5 * size * 0.005}), 1e-6);
  EXPECT_FLOAT_EQ(scale, size);
  // Half manual centres the plane under the box in x and y but takes the height, 9, from _origin.
  place(Plane::QORVisPositionHalfManual);
  EXPECT_LT(origin.DistanceTo({0.5, 0.5, 9}), 1e-6);
  // Manual ignores the box: (7, 8, 9) moved by (1, 2) within the plane is (8, 10, 9), and the
  // scale is 0.
  plane._inPlaneOffset = {1, 2};
  place(Plane::QORVisPositionManual);
  EXPECT_EQ(origin, QORMathPoint(8, 10, 9));
  EXPECT_EQ(scale, 0);

  // A direction parallel to the normal leaves nothing when projected into the plane, so another
  // first axis has to be found that is still perpendicular. With the altitude ratio at 0 there is
  // no gap under the box.
  plane._normal = plane._direction = {1, 2, 3};
  plane._altitudeRatio = 0;
  place(Plane::QORVisPositionAutomatic);
  EXPECT_NEAR(first * normal, 0, 1e-6);
  EXPECT_NEAR(QORMathVector(origin) * normal, 0, 1e-6);  // through the lowest corner
}

TEST(EnvContainer, BackgroundsStayOnTheirSideAndClonesAreDeep) {
  const Held<Data> data(Data::Create());
  for (int i = 0; i < 4; ++i) {
    QORVisBackgroundEnvData background;
    // Even numbers get position 1, the front, and odd ones 0.
    background._position = 1 - i % 2;
    background._color.SetRed(i);
    EXPECT_EQ(data->AddBackground(new QORVisBackgroundEnvExtendedData(background)), i);
  }
  // Red holds the number of each background, so the string spells out their order.
  const auto order = [](const Data& of) {
    std::string reds;
    for (const auto& background : of.Backgrounds()) reds += static_cast<char>('0' + background->_color.Red());
    return reds;
  };
  // Adding a background that is already there must not list it twice.
  EXPECT_EQ(data->AddBackground(data->Background(0)), 3);
  // Position 0 comes ahead of position 1, so the order is 1302. Indices 1 and 2 are on different
  // sides and can't trade places; index 9 is out of range and ignored.
  data->SwapBackgrounds(1, 2);
  data->SwapBackgrounds(0, 9);
  EXPECT_EQ(order(*data), "1302");

  data->Background(0)->Modify(QORVisSkyEnvData());
  data->ColorProcessing().SetExposure(QORVisExposureFixData());
  const Held<Data> clone(data->Clone());
  EXPECT_TRUE(*clone->Background(0) == *data->Background(0));
  // Changing the sky of the clone must leave the source alone, which fails if both share one sky
  // block.
  clone->Background(0)->GetSkyData()->_skyIntensity = 2;
  EXPECT_FALSE(*clone->Background(0) == *data->Background(0));
  clone->EmptyBackgrounds(QORVisBackgroundEnvData::FrontBackground);
  EXPECT_EQ(order(*clone), "13");
  // The exposure is what makes the mode high dynamic range. Removing it from the clone must not
  // take it from the source.
  clone->ColorProcessing().RemoveExposure();
  EXPECT_EQ(clone->GetHDRMode(true), QORVisHDRData::LowDynamicRange);
  EXPECT_EQ(data->GetHDRMode(true), QORVisHDRData::HighDynamicRange);
}

TEST(EnvContainer, AnEffectMayReplaceItsLikes) {
  QORVisEffectData effect;
  effect._shaderFile = "blur.fx";
  for (const unsigned replaces : {0, 1}) {
    const Held<Data> data(Data::Create());
    const Held<QORVisEffectOverload> overload(QORVisEffectOverload::Create(effect, replaces));
    // Two applications while active add two effects, or one if the second replaces the first. The
    // application after switching off adds none, so the count is 2 - replaces.
    for (const bool on : {true, true, false}) {
      overload->Activate(on);
      overload->ApplicateOverload(*data);
    }
    EXPECT_EQ(data->Effects().CustomEffects().size(), 2 - replaces);
  }
}

}  // namespace
