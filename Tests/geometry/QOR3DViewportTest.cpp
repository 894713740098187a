/*
 * Checks a convex region bounded by planes with outward normals, which tells whether points,
 * spheres and triangles lie inside or outside it. Most tests use a cube, where distances can be
 * read off the coordinates, while stacks of equal planes probe the limit of 18. The rest covers
 * joining and removing planes, moving them by a matrix and cloning.
 */
#include <gtest/gtest.h>
#include <vector>

#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"

namespace {

// The cube from -1 to 1, normals outwards.
QOR3DViewport Cube() {
  const QORMathDirectionf normals[6] = {{0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}};
  QORMathPointf points[6];
  // Each plane passes through the tip of its own normal, so {1, 0, 0} bounds the cube at x = 1.
  for (int i = 0; i < 6; ++i) points[i] = QORMathPointf() + normals[i];
  return QOR3DViewport(6, points, normals);
}

// All planes are z = 1 facing up. The arrays hold 20 entries whatever the count, so counts up to
// 20 may be asked for.
QOR3DViewport Planes(int count) {
  const std::vector<QORMathPoint> points(20, QORMathPoint(0, 0, 1));
  const std::vector<QORMathDirectionf> normals(20, QORMathDirectionf(0, 0, 1));
  QOR3DViewport viewport;
  viewport.Set(count, points.data(), normals.data());
  return viewport;
}

}  // namespace

TEST(QOR3DViewport, PointsAndSpheres) {
  const QOR3DViewport cube = Cube();
  const float centre[3] = {0.5f, 0, 0}, outside[3] = {2.5f, 0, 0};
  EXPECT_TRUE(cube.IsInside(centre));
  // The centre is 0.5 away from the face x = 1: a sphere that just touches it from within is still
  // inside. From 2.5 the distance is 1.5, and touching from without isn't outside yet.
  EXPECT_TRUE(cube.IsInside(centre, 0.5f));
  EXPECT_FALSE(cube.IsInside(centre, 0.6f));
  EXPECT_FALSE(cube.IsOutside(outside, 1.5f));
  EXPECT_TRUE(cube.IsOutside(outside, 1.4f));

  // Content of a constant size on screen counts with the scale of the moment.
  const QOR3DBoundingSphere symbol(QORMathPointf(2.5f, 0, 0), 1, 2);
  // The radius is 1 + 2 * scale: 1.2 falls short of the face 1.5 away, 2 reaches past it.
  EXPECT_TRUE(cube.IsOutside(symbol, 0.1f));
  EXPECT_FALSE(cube.IsOutside(symbol, 0.5f));

  QOR3DBoundingSphere empty, infinite;
  infinite.SetInfinite();
  EXPECT_TRUE(cube.IsOutside(empty, 1));
  EXPECT_FALSE(cube.IsOutside(infinite, 1));
  EXPECT_FALSE(cube.IsInside(empty, 1));
  EXPECT_FALSE(cube.IsInside(infinite, 1));
}

TEST(QOR3DViewport, FindsTheSideInOnePass) {
  QOR3DViewport planes = Cube();
  // The second pass repeats the checks with eight planes, the two added ones being equal to the
  // cube's top.
  for (int pass = 0; pass < 2; ++pass) {
    int found[3] = {};
    for (int i = 0; i < 1000; ++i) {
      // Many lie on a plane or touch it.
      const QORMathPoint centre(i % 10 * 0.5 - 2, i / 10 % 10 * 0.5 - 2, 0.25);
      const double radius = i / 100 * 0.25;
      const QORBallSide side = planes.FindSide(centre, radius);
      ++found[static_cast<int>(side)];
      EXPECT_EQ(planes.IsOutside(centre, radius), side == QORBallSide::Outside) << i;
      if (side != QORBallSide::Outside) {
        EXPECT_EQ(planes.IsInside(centre, radius), side == QORBallSide::Inside) << i;
      }
    }
    // Each answer must turn up, or the comparisons above would prove little.
    EXPECT_TRUE(found[0] && found[1] && found[2]);
    planes += Planes(2);  // further ones cut, but put nothing outside
  }
}

TEST(QOR3DViewport, Triangles) {
  const QOR3DViewport cube = Cube();
  const float a[3] = {2, 0, 0}, b[3] = {3, 1, 0}, c[3] = {0, 0, 0}, on[3] = {1, 5, 0};
  // A triangle is refused when all its corners lie beyond one and the same plane, here x = 1; a
  // single corner at the origin is enough to keep it.
  EXPECT_FALSE(cube.IsInsideTriangle(a, b, b));
  EXPECT_TRUE(cube.IsInsideTriangle(a, b, c));
  EXPECT_TRUE(cube.IsInsideTriangle(a, b, on));  // on the plane is not beyond it
  // With five planes the answer is false even for the origin, which lies below z = 1.
  EXPECT_FALSE(Planes(5).IsInsideTriangle(c, c, c));
}

TEST(QOR3DViewport, FewAndManyPlanes) {
  const float anywhere[3] = {1e9f, 0, 0};
  // Without planes nothing is bounded: every point is inside and no sphere outside.
  EXPECT_TRUE(QOR3DViewport().IsInside(anywhere));
  EXPECT_FALSE(QOR3DViewport().IsOutside(anywhere, 1));
  EXPECT_EQ(Planes(20).GetNbPlanes(), 18);
  EXPECT_EQ(Planes(-1).GetNbPlanes(), 0);

  QOR3DViewport viewport = Planes(12);
  viewport += Planes(12);
  // 12 and 12 stop at 18. Taking away 12 leaves 6, and taking 12 from those 6 changes nothing.
  EXPECT_EQ(viewport.GetNbPlanes(), 18);
  viewport -= Planes(12);
  EXPECT_EQ(viewport.GetNbPlanes(), 6);
  viewport -= Planes(12);
  EXPECT_EQ(viewport.GetNbPlanes(), 6);
}

TEST(QOR3DViewport, MovesWithTheContent) {
  const QOR4x4Matrix m(QORMathVectorf(3, -2, 5), QORMathVectorf(0.3f, 0.4f, 0.5f), QORMathPointf(1, 1, 1));
  QOR3DViewport cube = Cube();
  cube *= m;
  for (const float x : {0.9f, 1.1f}) {
    // The point moves with the same matrix as the cube, so the answer depends on x alone; 0.9 and
    // 1.1 leave room for rounding.
    const QORMathPointf p = m * QORMathPointf(x, 0.5f, -0.9f);
    const float moved[3] = {p.x, p.y, p.z};
    EXPECT_EQ(cube.IsInside(moved), x < 1);
  }

  // A flat matrix would leave planes of NaN, behind which nothing is ever drawn.
  const QOR4x4Matrix flat(QORMathVector(1, 0, 0), QORMathVector(), QORMathVector(0, 0, 1), QORMathVector());
  cube = Cube();
  cube *= flat;
  const float inside[3] = {0, 0, 0};
  EXPECT_TRUE(cube.IsInside(inside));
}

TEST(QOR3DViewport, Clones) {
  QOR3DViewport cube = Cube();
  QORViewport* block = nullptr;
  EXPECT_EQ(cube.Clone(&block), block);
  EXPECT_FALSE(block->IsMalloced());
  EXPECT_EQ(static_cast<QOR3DViewport*>(block)->GetNbPlanes(), 6);
  cube = Planes(2);
  // The block now exists already, and must take over the two planes in place of the six.
  cube.Clone(&block);
  EXPECT_EQ(static_cast<QOR3DViewport*>(block)->GetNbPlanes(), 2);
  EXPECT_EQ(block->AddRef(), 2u);  // a count of its own
  // Freed by hand, so the clone's memory has to come from malloc.
  std::free(block);
}
