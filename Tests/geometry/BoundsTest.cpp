/*
 * Checks boxes and spheres that enclose geometry, mostly against sizes worked out by hand. The
 * operators += and *= change their left side, so several tests carry one object through a chain of
 * steps, and each expectation depends on those before it. Coordinates near 1e8, where neighbouring
 * floats are 8 apart, show that bounds have to grow when a centre or corner is rounded, or content
 * would drop out.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORAABox.h"
#include "stream/QORStreamer.h"

namespace {

QORAABox Box(float x0, float y0, float z0, float x1, float y1, float z1) {
  return QORAABox(QORMathPointf(x0, y0, z0), QORMathPointf(x1, y1, z1), 0);
}

QOR3DBoundingSphere Infinite() {
  QOR3DBoundingSphere sphere;
  sphere.SetInfinite();
  return sphere;
}

}  // namespace

TEST(QORAABox, CornersInAnyOrder) {
  EXPECT_TRUE(Box(0, 0, 0, 2, 4, 6).IsSimilar(Box(2, 4, 6, 0, 0, 0)));
  EXPECT_EQ(Box(0, 0, 0, 2, 4, 6).GetCenter(), QORMathPointf(1, 2, 3));
  // Corners may be exchanged as a whole, but not along one axis alone. From 0 to -1 the half size
  // in x is -0.5, and the assertion ends the process that EXPECT_DEATH starts for it.
  EXPECT_DEATH(Box(0, 0, 0, -1, 1, 1), "AssertionFailed:_halfSize.x >= 0");
  EXPECT_FALSE(QORAABox().IsValid());
  // A box without thickness is valid, unlike a default one.
  EXPECT_TRUE(Box(0, 0, 0, 0, 0, 1).IsValid());
}

TEST(QORAABox, ExtentsSurviveRounding) {
  const QORAABox far(QORMathPointf(1e8f, 0, 0), QORMathVectorf(1, 1, 1));
  // 1e8 + 1 rounds back to 1e8, which would cut off the half size of 1. The maximum therefore has
  // to be the next float, 1e8 + 8, or beyond.
  EXPECT_GT(far.GetMax().x, 1e8f);
  EXPECT_LT(far.GetMin().x, 1e8f);
  // Its neighbour begins in the gap between two numbers: they touch, and the common box is a valid one.
  QORAABox common;
  const QORAABox next(QORMathPointf(1e8f + 16, 0, 0), QORMathVectorf(8, 1, 1));
  EXPECT_TRUE(far.Intersect(next, common));
  // The neighbour starts at 1e8 + 16 - 8, just where the rounded maximum lies. What they share has
  // no thickness, and its half size must come out as 0, not below.
  EXPECT_EQ(common.GetHalfSize().x, 0);
}

TEST(QORAABox, Relations) {
  const QORAABox unit = Box(0, 0, 0, 1, 1, 1);
  QORAABox common;
  EXPECT_TRUE(unit.Intersect(Box(1, 0, 0, 2, 1, 1), common));  // they share a face
  EXPECT_TRUE(common.IsSimilar(Box(1, 0, 0, 1, 1, 1)));
  EXPECT_FALSE(unit.Intersect(Box(2, 0, 0, 3, 1, 1), common));
  // A failed intersection leaves the output as the previous call set it.
  EXPECT_TRUE(common.IsSimilar(Box(1, 0, 0, 1, 1, 1)));
  EXPECT_TRUE(unit.Contains(unit));
  EXPECT_TRUE(unit.Contains(Box(0, 0, 0, 0.5f, 0.5f, 0.5f)));
  EXPECT_FALSE(unit.Contains(Box(0, 0, 0, 2, 1, 1)));
  QORAABox grown;
  grown.AddContent(Box(1, 1, 1, 2, 2, 2));
  // A default box isn't empty here: the origin counts as content, so adding 1 to 2 gives 0 to 2.
  // The default sphere below behaves otherwise.
  EXPECT_TRUE(grown.IsSimilar(Box(0, 0, 0, 2, 2, 2)));
}

TEST(QOR3DBoundingSphere, Union) {
  // The third argument is the radius in millimetres, which is combined separately from the radius.
  const QOR3DBoundingSphere small(QORMathPointf(1, 0, 0), 1, 5), large(QORMathPointf(0, 0, 0), 10, 2);
  QOR3DBoundingSphere sphere;
  sphere += small;
  // An empty sphere takes over the first one added, centre included.
  EXPECT_EQ(sphere.GetCenter(), small.GetCenter());
  EXPECT_EQ(sphere.GetRadiusMM(), 5);
  sphere += QOR3DBoundingSphere();
  EXPECT_EQ(sphere.GetRadius(), 1);
  sphere += large;
  EXPECT_EQ(sphere.GetRadius(), 10);
  // The larger millimetre radius survives, 5 against 2, although the other sphere supplies the
  // radius.
  EXPECT_EQ(sphere.GetRadiusMM(), 5);
  sphere += sphere;
  EXPECT_EQ(sphere.GetRadius(), 10);

  QOR3DBoundingSphere pair(QORMathPointf(0, 0, 0), 1);
  pair += QOR3DBoundingSphere(QORMathPointf(10, 0, 0), 3);
  // Along x the two reach from -1 to 13, hence radius 7 about 6.
  EXPECT_FLOAT_EQ(pair.GetRadius(), 7);
  EXPECT_FLOAT_EQ(pair.GetCenter().x, 6);

  // Half way between two numbers.
  QOR3DBoundingSphere far(QORMathPointf(1e8f, 0, 0), 0.5f);
  far += QOR3DBoundingSphere(QORMathPointf(1e8f + 8, 0, 0), 0.5f);
  // The true centre, 1e8 + 4, is no float. Rounded to either side it lies 8.5 from the farther
  // end, so a radius of 4.5 would be too small.
  for (const double end : {1e8 - 0.5, 1e8 + 8.5})
    EXPECT_LE(std::abs(end - far.GetCenter().x), far.GetRadius());

  QOR3DBoundingSphere invalid;
  invalid.SetInvalid();
  pair += Infinite();
  EXPECT_TRUE(pair.IsContain());
  // Invalid outranks infinite.
  pair += invalid;
  EXPECT_TRUE(pair.IsInvalid());
}

TEST(QOR3DBoundingSphere, TransformationNeverLosesContent) {
  const QOR4x4Matrix m(QORMathVectorf(0.1f, 0.2f, 0.3f), QORMathVectorf(0.3f, 1, 0),
                       QORMathPointf(1e6f, 3, 3));
  QOR3DBoundingSphere sphere(QORMathPointf(1, 2, 3), 1.5f);
  // The image of a surface point, computed in double. Near 1e6 floats are 0.0625 apart, so the
  // radius has to cover the rounding of the centre as well, yet stay below 1.6.
  const QORMathPoint surface = m * QORMathPoint(2.5, 2, 3);
  sphere *= m;
  EXPECT_GE(sphere.GetRadius(), surface.DistanceTo(QORMathPoint(sphere.GetCenter())));
  EXPECT_LT(sphere.GetRadius(), 1.6f);

  QOR3DBoundingSphere point(QORMathPointf(1, 2, 3), 0), empty;
  point *= m;
  empty *= m;
  // A single point gets no such margin, and an empty sphere isn't moved at all.
  EXPECT_EQ(point.GetRadius(), 0);
  EXPECT_EQ(empty.GetCenter(), QORMathPointf());
  const QORMathVector two(2, 0, 0);
  QOR3DBoundingSphere stretched(QORMathPointf(), 1);
  stretched *= QOR4x4Matrix(two, QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), QORMathVector());
  EXPECT_NEAR(stretched.GetRadius(), 2, 1e-6);
}

TEST(QOR3DBoundingSphere, ClippedByAlignedPlanes) {
  const QOR3DBoundingSphere ball(QORMathPointf(), 2);
  const float point[3] = {0, 0, 0}, normal[3] = {0, 0, 1};
  QOR3DBoundingSphere clipped;
  // The side the normal points to is kept.
  ball.GetClippedBoundingSphere(clipped, point, normal, 1);
  EXPECT_FLOAT_EQ(clipped.GetCenter().z, 1);
  EXPECT_FLOAT_EQ(clipped.GetRadius(), 3);  // half the diagonal of 4 x 4 x 2

  // What lies beyond the centre is a cap, narrower than the ball.
  const float high[3] = {0, 0, 1.6f};
  // The cap reaches from 1.6 to 2, so its middle is 1.8. At the cut its radius is the root of 4 -
  // 2.56, or 1.2, and the enclosing box has the half sizes 1.2, 1.2 and 0.2.
  ball.GetClippedBoundingSphere(clipped, high, normal, 1);
  EXPECT_FLOAT_EQ(clipped.GetCenter().z, 1.8f);
  EXPECT_NEAR(clipped.GetRadius(), std::sqrt(1.2 * 1.2 * 2 + 0.2 * 0.2), 1e-5);

  const float points[6] = {}, skew[6] = {0, 0, 1, 0, 1, 1};
  ball.GetClippedBoundingSphere(clipped, points, skew, 2);
  // The second plane isn't aligned with an axis. The result has the ball's own radius, not the 3
  // that the first plane alone gives above.
  EXPECT_EQ(clipped.GetRadius(), 2);
}

// Or "fit all" would show a nut beside the middle.
TEST(QOR3DBoundingSphere, HasASymmetricalPartInItsMiddle) {
  std::vector<float> corners;
  for (int i = 0; i < 12; ++i) {
    // The lower ring starts at 120 degrees and the upper one at 360, so the order of the corners
    // doesn't mirror the symmetry of the prism.
    const double angle = std::numbers::pi / 3 * (i < 6 ? i + 2 : i);
    for (const double place : {10 * std::cos(angle), 10 * std::sin(angle), i < 6 ? 0. : 8.})
      corners.push_back(static_cast<float>(place));
  }
  const QOR3DBoundingSphere sphere = QORGetSphereAround(corners.data(), 12);
  EXPECT_LT(sphere.GetCenter().DistanceTo({0, 0, 4}), 1e-5);
  EXPECT_NEAR(std::hypot(10, 4), sphere.GetRadius(), 1e-5);
}

TEST(QOR3DBoundingSphere, AroundA2DBoxAndThroughAStream) {
  QOR3DBoundingSphere sphere{QOR2DBoundingBox(4, 0, 0, 3)};
  EXPECT_EQ(sphere.GetCenter(), QORMathPointf(2, 1.5f, 0));
  EXPECT_EQ(sphere.GetRadius(), 2.5f);

  sphere.SetInvalid();
  QORStreamer out;
  sphere.Stream(out, 0);
  QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
  QOR3DBoundingSphere copy;
  copy.UnStream(in);
  EXPECT_EQ(copy.GetCenter(), sphere.GetCenter());
  EXPECT_EQ(copy.GetRadius(), sphere.GetRadius());
  // Being invalid is a state beside centre and radius; all three survive the stream.
  EXPECT_TRUE(copy.HasVolume());
  EXPECT_TRUE(copy.IsInvalid());
}

TEST(QOR2DBoundingBox, UnionAndTransformation) {
  QOR2DBoundingBox box;
  box += QOR2DBoundingBox(QORMathPoint2Df(3, 4), 2);
  EXPECT_EQ(box.xmin, 3);  // not the default box
  box += QOR2DBoundingBox(0, 1, 0, 1);
  // The union spans 0 to 3 and 0 to 4, and the size in millimetres stays 2.
  EXPECT_EQ(box.GetCenter(), QORMathPoint2Df(1.5f, 2));
  EXPECT_EQ(box.GetSizeMM(), 2);
}
