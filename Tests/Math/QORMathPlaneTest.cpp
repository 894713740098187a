/*
 * Checks planes, lines, boxes and flat oriented boxes against positions worked out by hand. Planes
 * must carry a right-handed frame of unit directions however they are built, since projection and
 * intersection give their u and v along it. The intersection calls return a count and write their
 * parameters through references, so a test asserts the count before it reads them.
 */
#include <gtest/gtest.h>

#include "Math/QORMathBox.h"
#include "Math/QORMathPlane.h"

namespace {

using P = QORMathPoint;

// Passes when the two directions are orthogonal and their cross product is the normal, in that
// order.
void ExpectFrame(const QORMathPlane& plane) {
  EXPECT_NEAR(plane.GetFirstDirection() * plane.GetSecondDirection(), 0, 1e-15);
  EXPECT_LT(((plane.GetFirstDirection() ^ plane.GetSecondDirection()) - plane.GetNormal()).Norm(), 1e-15);
}

TEST(QORMathPlane, EveryConstructionGivesARightHandedFrame) {
  for (const QORMathVector& n : {QORMathVector(0, 0, 2), {5, 0, 0}, {0, -1, 0}, {1, 2, 3}}) {
    const QORMathPlane plane({1, 1, 1}, n);
    ExpectFrame(plane);
    EXPECT_EQ(plane.GetNormal(), QORMathDirection(n));
  }
  // The first direction runs from the first point to the second. (0, 2, 0) ^ (3, 3, 0) is (0, 0,
  // -6), hence the normal pointing down.
  const QORMathPlane through(P(0, 0, 0), P(0, 2, 0), P(3, 3, 0));
  ExpectFrame(through);
  EXPECT_EQ(through.GetNormal(), QORMathVector(0, 0, -1));
  EXPECT_EQ(through.GetFirstDirection(), QORMathVector(0, 1, 0));

  QORMathPlane degenerate;
  // Opposite vectors span no plane, yet a complete frame has to come out.
  degenerate.SetVectors({0, 0, 3}, {0, 0, -1});
  ExpectFrame(degenerate);
}

TEST(QORMathPlane, ProjectsToLengths) {
  // Neither vector has length 1 and they are not orthogonal. The frame becomes (0, 1, 0) and (1,
  // 0, 0), so the offset (2, 4, 9) from the origin gives u = 4 and v = 2.
  QORMathPlane plane(P(1, 0, 0), QORMathVector(0, 5, 0), QORMathVector(7, 7, 0));
  double u, v;
  plane.Project({3, 4, 9}, u, v);
  EXPECT_DOUBLE_EQ(u, 4);
  EXPECT_DOUBLE_EQ(v, 2);
  EXPECT_EQ(plane.Project({3, 4, 9}), QORMathPoint(3, 4, 0));
  EXPECT_DOUBLE_EQ(Distance({3, 4, -9}, plane), 9);
}

TEST(QORMathPlane, MeetsLinesAndPlanes) {
  const QORMathPlane floor;
  double t, u, v;
  // The line falls from z = 10 to z = -10 and meets z = 0 halfway, at t = 0.5.
  ASSERT_EQ(floor.Intersect(QORMathLine(P(1, 2, 10), P(1, 2, -10)), t, u, v), 1);
  EXPECT_DOUBLE_EQ(t, 0.5);
  EXPECT_DOUBLE_EQ(u, 1);
  EXPECT_DOUBLE_EQ(v, 2);
  EXPECT_EQ(floor.Intersect(QORMathLine(P(1, 2, 10), P(5, 2, 10)), t, u, v), 0);
  // The result is 1 for a single point, 0 for a parallel line off the plane and 2 for a line lying
  // in it.
  EXPECT_EQ(floor.Intersect(QORMathLine(P(1, 2, 0), P(5, 2, 0)), t, u, v), 2);

  QORMathLine common;
  const QORMathPlane wall({4, 100, 100}, QORMathVector(1, 1e-3, 0));
  ASSERT_EQ(floor.Intersect(wall, common), 1);
  // Several parameters are tried because a point on both planes proves the position of the line
  // but not its direction.
  for (const double at : {-50., 0., 7.}) {
    EXPECT_LT(floor.DistanceTo(common.EvalPoint(at)), 1e-12);
    EXPECT_LT(wall.DistanceTo(common.EvalPoint(at)), 1e-12);
  }
  EXPECT_EQ(floor.Intersect(QORMathPlane({0, 0, 5}, QORMathVector(0, 0, -1)), common), 0);
}

TEST(QORMathLine, IntersectionHoldsBothParametersInTheRange) {
  const QORMathLine diagonal(P(0, 0, 0), P(10, 10, 0));
  double s, t;
  // The lines pass 0.005 apart, within the tolerance of 0.01. They cross at (4, 4), which is 4/10
  // of the first and 4/8 of the second.
  EXPECT_EQ(diagonal.Intersect(QORMathLine(P(0, 4, 0.005), P(8, 4, 0.005)), s, t, 0, 1, 0.01), 1);
  EXPECT_DOUBLE_EQ(s, 0.4);
  EXPECT_DOUBLE_EQ(t, 0.5);
  EXPECT_EQ(diagonal.Intersect(QORMathLine(P(0, 4, 0.02), P(8, 4, 0.02)), s, t, 0, 1, 0.01), 0)
      << "passes by";
  // The crossing at x = 4 would need t = 4/3, beyond the upper limit of 1.
  EXPECT_EQ(diagonal.Intersect(QORMathLine(P(0, 4, 0), P(3, 4, 0)), s, t, 0, 1, 0.01), 0) << "ends before";
  EXPECT_EQ(diagonal.Intersect(QORMathLine(P(1, 0, 0), P(2, 1, 0)), s, t, 0, 1, 0.01), 0) << "parallel";
}

TEST(QORMathLine, InThePlane) {
  const QORMathLine2D line({0, 0}, {0, 4});
  EXPECT_DOUBLE_EQ(line.GetScale(), 4);
  EXPECT_DOUBLE_EQ(line.GetParameter({7, 3}), 0.75);
  EXPECT_DOUBLE_EQ(line.DistanceTo({-7, 3}), 7);
  double s, t;
  // Without limits the parameters may leave 0 to 1: the lines meet at (0, 8), twice the length of
  // the first and one step before the start of the second.
  ASSERT_EQ(line.Intersect(QORMathLine2D({1, 8}, {2, 8}), s, t), 1);
  EXPECT_DOUBLE_EQ(s, 2);
  EXPECT_DOUBLE_EQ(t, -1);
  EXPECT_EQ(line.Intersect(QORMathLine2D({1, 8}, {1, 9}), s, t), 0);
}

TEST(QORMathBox, EmptyUntilFilledAndCutByPlanes) {
  QORMathBox box;
  QORMathPoint low, high;
  EXPECT_TRUE(FAILED(box.GetLimits(low, high)));
  EXPECT_EQ(box.IsIntersecting(QORMathPlane()), 0);

  box.SetLow({0, 0, 0});
  box.SetHigh({2, 4, 6});
  EXPECT_EQ(box.GetLimits(low, high), S_OK);
  EXPECT_EQ(box.GetBoxCenter(), QORMathPoint(1, 2, 3));
  EXPECT_EQ(box.IsIntersecting(QORMathPlane({2, 0, 0}, QORMathVector(1, 0, 0))), 1) << "touches";
  EXPECT_EQ(box.IsIntersecting(QORMathPlane({2.1, 0, 0}, QORMathVector(1, 0, 0))), 0);
  // The plane is x - y + z = 1. Corner (0, 0, 0) gives 0 and corner (2, 0, 0) gives 2, so the box
  // has corners on both sides.
  EXPECT_EQ(box.IsIntersecting(QORMathPlane({1, 1, 1}, QORMathVector(1, -1, 1))), 1);
}

TEST(QORMathOBB2D, FindsATurnedRectangle) {
  // 10 x 2, turned; with a point inside, one on a side and a corner twice.
  const QORMathVector2D u(0.8, 0.6), v(-0.6, 0.8);
  const QORMathPoint2D o(3, -7);
  const QORMathPoint2D points[] = {o + u * 10, o, o + v * 2, o + u * 10 + v * 2, o + u * 5, o + u * 3 + v, o};
  const QORMathOBB2D box(points, 7);
  ASSERT_EQ(box.GetCornerCount(), 4);
  const double side12 = box.GetCorner(1).DistanceTo(box.GetCorner(2));
  const double side23 = box.GetCorner(2).DistanceTo(box.GetCorner(3));
  // Which side comes first is left open, so the lengths are compared as larger and smaller.
  EXPECT_NEAR(std::max(side12, side23), 10, 1e-12);
  EXPECT_NEAR(std::min(side12, side23), 2, 1e-12);

  const QORMathPoint2D line[] = {{0, 0}, {1, 1}, {3, 3}};
  const QORMathOBB2D flat(line, 3);
  // Points on one line give a box without width, and its opposite corners 1 and 3 are the ends (0,
  // 0) and (3, 3).
  EXPECT_NEAR(flat.GetCorner(1).DistanceTo(flat.GetCorner(3)), std::sqrt(18.), 1e-12);
  EXPECT_EQ(QORMathOBB2D(line, 1).GetCorner(4), line[0]);
  EXPECT_EQ(QORMathOBB2D(line, 0).GetCornerCount(), 0);
}

}  // namespace
