/*
 * Tests the planes that OOCPCFrustumUtils makes from a box, from eight corners, from a ray and
 * from a viewpoint. A test fills six planes of four coefficients, then classifies small boxes
 * against them through Place, so that it judges the planes by what they enclose. The first test
 * also compares the coefficients themselves after a round trip through the corners.
 */
#include <gtest/gtest.h>

#include "clouds/OOCPCFrustumUtils.h"
#include "support/Stage.h"

namespace {

using Utils = OOCPCFrustumUtils;

int Place(const float planes[6][4], QORMathPoint centre, double half = 0.01) {
  const double min[] = {centre.x - half, centre.y - half, centre.z - half},
               max[] = {centre.x + half, centre.y + half, centre.z + half};
  return Utils::BboxFrustumIntersect(planes, min, max);
}

TEST(FrustumUtils, ABoxComesBackFromItsCorners) {
  const float min[] = {1, 2, 3}, max[] = {4, 6, 8};
  float planes[6][4], again[6][4];
  Utils::SetFrustumFromBox(min, max, planes);
  EXPECT_EQ(Place(planes, {2, 3, 4}), Utils::Inside);
  EXPECT_EQ(Place(planes, {1, 3, 4}), Utils::Crossing);
  // Its x straddles a plane as above, but z = 9 lies past 8, and being outside one plane outweighs
  // crossing another.
  EXPECT_EQ(Place(planes, {1, 3, 9}), Utils::Outside);

  double precise[6][4];
  for (int i = 0; i < 24; ++i) precise[i / 4][i % 4] = planes[i / 4][i % 4];
  QORMathPoint corners[8];
  EXPECT_EQ(Utils::SetFrustumFromCorners(corners, again), E_FAIL);
  ASSERT_EQ(Utils::ComputeFrustumCorners(precise, corners), S_OK);
  EXPECT_EQ(corners[0], QORMathPoint(1, 6, 8));
  ASSERT_EQ(Utils::SetFrustumFromCorners(corners, again), S_OK);
  for (int i = 0; i < 24; ++i) EXPECT_EQ(again[i / 4][i % 4], planes[i / 4][i % 4]) << i;
}

TEST(FrustumUtils, ARayOfAnyDirectionGetsItsBox) {
  for (const QORMathVectorf along : {QORMathVectorf(1, 0, 0), {0, 0, 1}, {0, 0, -1}, {0, 0.6f, 0.8f}}) {
    const float start[] = {0, 0, 0}, end[] = {10 * along.x, 10 * along.y, 10 * along.z};
    float planes[6][4];
    Utils::SetFrustumFromRay(start, end, 1, planes);
    // The box reaches one radius past both ends, from t = -1 to 11; the probes lie 0.1 to either
    // side of these limits.
    for (const float t : {-1.1f, -0.9f, 10.9f, 11.1f})
      EXPECT_EQ(Place(planes, QORMathPointf(along * t)), t > -1 && t < 11 ? Utils::Inside : Utils::Outside);
    EXPECT_EQ(Place(planes, QORMathPointf(along * 5), 0.5), Utils::Inside);
    EXPECT_EQ(Place(planes, QORMathPointf(along * 5), 1.1), Utils::Crossing);
  }
}

TEST(FrustumUtils, AViewpointSelectsWhatItShows) {
  Stage stage(QORProjectionPerspective);
  stage.Add(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  for (const float beside : {3.5f, 2.2f}) {  // without a viewport the view is wide
    float planes[6][4];
    ASSERT_EQ(Utils::SetFrustumFromViewpoint(&stage.GetViewpoint(), planes), S_OK);
    EXPECT_EQ(Place(planes, {1, 1, 0}), Utils::Inside);
    EXPECT_EQ(Place(planes, {beside, 0, 0}), Utils::Outside);
    EXPECT_EQ(Place(planes, {0, 0, 1000}), Utils::Outside);
    // Takes effect in the second pass, where the narrower view already excludes x = 2.2.
    stage.GetViewpoint().CreateViewport(Stage::Width, Stage::Height, 1, 1);
  }
}

}  // namespace
