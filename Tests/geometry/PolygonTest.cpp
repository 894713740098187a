/*
 * Checks that splitting polygons into triangles and cutting them by planes neither loses nor
 * doubles area, for the float polygon and the double one alike. Small helpers turn the triangles
 * of either class into a flat list of corners, three to a triangle, whose summed area is compared
 * with that of the outline itself. The random generators keep their default seed, so a failing
 * round can be repeated.
 */
#include <gtest/gtest.h>
#include <random>

#include "Math/QORMathConstant.h"
#include "Math/QORMathPlane.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/Vis3DOptimizedPolygon.h"
#include "geometry/Vis3DPointPolygon.h"

namespace {

using Points = std::vector<QORMathPoint>;

// Half the length of the summed cross products of the fan around point 0. Parts of the fan that
// turn backwards cancel out, so flat concave outlines come out right too. For (0,0), (4,0), (0,4)
// the one product has length 16, which gives 8.
double Area(const Points& polygon) {
  QORMathVector sum;
  for (size_t i = 2; i < polygon.size(); ++i)
    sum += (polygon[i - 1] - polygon[0]) ^ (polygon[i] - polygon[0]);
  return sum.Norm() / 2;
}

// Triangles that overlap, or turn the wrong way, make this too large.
double AreaOfTriangles(const Points& corners) {
  double sum = 0;
  for (size_t i = 0; i < corners.size(); i += 3) sum += Area({corners[i], corners[i + 1], corners[i + 2]});
  return sum;
}

Points PointsOf(const Vis3DFloatBuffer& buffer) {
  return {buffer.begin(), buffer.end()};
}

Points Triangulate(const Vis3DOptimizedPolygon& polygon) {
  Vis3DFloatBuffer triangles;
  polygon.GetTriangles(triangles);
  return PointsOf(triangles);
}

// Triangulate hands over a malloc'ed array that the caller must free; count is in triangles, so it
// holds 3 * count points.
Points Triangulate(const Vis3DPointPolygon& polygon) {
  QORMathPoint* triangles = nullptr;
  int count = 0;
  polygon.Triangulate(triangles, count);
  const Points corners(triangles, triangles + 3 * count);
  std::free(triangles);
  return corners;
}

Vis3DOptimizedPolygon InFloats(const Points& points) {
  Vis3DOptimizedPolygon polygon;
  for (const QORMathPoint& point : points) polygon.AddPoint(QORMathPointf(point));
  return polygon;
}

// The angles only grow and the radii stay positive, so the outline runs once around the origin and
// never crosses itself. An innerRadius of 10 leaves one radius and so a convex, regular polygon.
Points Star(int count, double innerRadius, std::mt19937& random) {
  std::uniform_real_distribution<double> radius(innerRadius, 10);
  Points points;
  for (int i = 0; i < count; ++i) {
    const double r = radius(random), angle = QOR2PI * i / count;
    points.emplace_back(r * std::cos(angle), r * std::sin(angle), 0);
  }
  return points;
}

// Teeth 1 wide and 1 apart, standing on a bar from y = -3 to -2. Two teeth give 10 points and an
// area of 3 + 12 = 15.
Points Comb(int teeth) {
  Points points{{2. * teeth - 1, -3, 0}, {0, -3, 0}};
  for (double x = 0; x < 2 * teeth; x += 2)
    points.insert(points.end(), {{x, -2, 0}, {x, 4, 0}, {x + 1, 4, 0}, {x + 1, -2, 0}});
  return points;
}

TEST(Polygon, AConvexOneGetsAllItsTriangles) {
  std::mt19937 random;
  for (const int count : {3, 4, 13, 100, 1000})
    EXPECT_EQ(Triangulate(InFloats(Star(count, 10, random))).size(), 3u * (count - 2));
}

TEST(Polygon, TrianglesAddUpToTheWholeAlsoOnBothSidesOfACut) {
  std::mt19937 random;
  std::uniform_real_distribution<float> any(-1, 1);
  for (int round = 0; round < 200; ++round) {
    SCOPED_TRACE(round);
    Points points =
        round % 3 == 1 ? Comb(2 + round % 7) : Star(round == 0 ? 1000 : 5 + round % 60, 1, random);
    // Lets the outline start at various corners, concave ones among them.
    std::ranges::rotate(points, points.begin() + round % points.size());
    const QOR4x4Matrix turn(QORMathVectorf(any(random), any(random), any(random)) * 2, QORMathPointf());
    // Every fourth round stays in the plane z = 0; the area is taken after the turn, from the very
    // points that are handed over.
    for (QORMathPoint& point : points) point = round % 4 == 1 ? point : turn * point;
    const double whole = Area(points);
    EXPECT_NEAR(AreaOfTriangles(Triangulate(InFloats(points))), whole, 1e-4 * whole);

    const Vis3DPlane plane{any(random), any(random), any(random), any(random)};
    double inFloats = 0, inDoubles = 0;
    // The plane and its negative keep opposite halves, so both sums must give the whole, also
    // where the plane misses the polygon and one half is empty.
    for (const Vis3DPlane& side : {plane, -plane}) {
      Vis3DOptimizedPolygon polygon = InFloats(points);
      polygon.Cut(side);
      inFloats += AreaOfTriangles(Triangulate(polygon));
      Vis3DPointPolygon precise(points.data(), static_cast<int>(points.size()));
      int isCut = 0;
      precise.ClipByPlane({}, side.a, side.b, side.c, side.d, isCut);
      inDoubles += AreaOfTriangles(Triangulate(precise));
    }
    EXPECT_NEAR(inFloats, whole, 1e-4 * whole);
    EXPECT_NEAR(inDoubles, whole, 1e-9 * whole);
  }
}

TEST(Polygon, UselessPointsGiveNoTriangles) {
  // The point amid an edge and the doubled corner drop out, and the square that is left gives two
  // triangles.
  EXPECT_EQ(Triangulate(InFloats({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {2, 2, 0}, {0, 2, 0}})).size(),
            6u);
  EXPECT_EQ(Triangulate(InFloats({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}})).size(), 0u);
  // With a NaN only the upper bound holds: five points give at most three triangles.
  EXPECT_LE(Triangulate(InFloats({{0, 0, 0}, {1, NAN, 0}, {2, 0, 0}, {3, 1, 0}, {0, 4, 0}})).size(), 9u);
}

TEST(Polygon, SplitsATriangle) {
  const float triangle[] = {0, 0, 0, 4, 0, 0, 0, 4, 0};
  Vis3DOptimizedPolygon work;
  Vis3DFloatBuffer pieces;
  // The plane x = 4 merely touches a corner, which is no cut and yields no pieces.
  EXPECT_FALSE(work.GetTrianglesAndInvalidate(triangle, {1, 0, 0, -4}, pieces));
  EXPECT_EQ(pieces.GetNumPoints(), 0u);
  EXPECT_TRUE(work.GetTrianglesAndInvalidate(triangle, {1, 0, 0, -2}, pieces));
  ASSERT_EQ(pieces.GetNumPoints(), 9u);
  EXPECT_EQ(AreaOfTriangles(PointsOf(pieces)), 8);
  // Cutting at x = 2 leaves a quadrilateral, two triangles, and one triangle beyond it. Only that
  // one has the corner (4, 0, 0), so it must come last, in points 6 to 8.
  EXPECT_EQ(pieces.GetPoint(7), QORMathPointf(4, 0, 0));
  pieces.Clear();
  EXPECT_TRUE(work.GetTrianglesAndInvalidateConvex(triangle, {1, -1, 0, 0}, pieces));  // through a corner
  EXPECT_EQ(pieces.GetNumPoints(), 6u);
}

}  // namespace
