/*
 * Checks the return codes and output values of line and plane intersections and of a direction
 * comparison.
 */
#include <gtest/gtest.h>

#include "geometry/QORIntersections.h"
#include "geometry/QORPredicates.h"

TEST(Intersections, ALineMeetsAPlaneLiesInItOrRunsBeside) {
  const QORMathDirection up(0, 0, 1), flat(1, 0, 0);
  const QORMathPoint onPlane(7, 7, 2);
  QORMathPoint crossing;
  EXPECT_EQ(1, QORInterPlnLn(QORMathPoint(0, 0, 2), flat, onPlane, up, crossing));
  EXPECT_EQ(2, QORInterPlnLn(QORMathPoint(0, 0, 3), flat, onPlane, up, crossing));
  // The line climbs from z = 5, so it met z = 2 three units back, at x = -3.
  ASSERT_EQ(0, QORInterPlnLn(QORMathPoint(0, 0, 5), QORMathDirection(1, 0, 1), onPlane, up, crossing));
  EXPECT_NEAR(-3, crossing.x, 1e-12);
  EXPECT_NEAR(2, crossing.z, 1e-12);
}

TEST(Intersections, TwoLinesCrossOrAreParallel) {
  const struct {
    QORMathPointf point;
    QORMathVectorf direction;
    int parallel, colinear;
    // The parameter counts lengths of the first direction: x = 3 along (2, 0, 0) is 1.5.
    float t;
  } cases[] = {{{3, 5, 0}, {0, 1, 0}, 0, 0, 1.5f},
               {{0, 2, 0}, {1, 1, 0}, 0, 0, -1},
               {{0, 2, 0}, {-3, 0, 0}, 1, 0, 9},
               {{4, 0, 0}, {1, 0, 0}, 1, 1, 9}};
  for (const auto& test : cases) {
    QORMathPointf crossing;
    // Parallel lines must leave the parameter alone, so it starts at the 9 which those cases
    // expect.
    float t = 9;
    int parallel, colinear;
    IntersectLines({}, {2, 0, 0}, test.point, test.direction, crossing, t, parallel, colinear);
    EXPECT_EQ(std::tuple(test.parallel, test.colinear, test.t), std::tuple(parallel, colinear, t));
  }
}

TEST(Predicates, DirectionsAreComparedWhateverTheLengths) {
  const QORMathVectorf u(1000, 0, 0);
  // The tolerance applies to the ratio: 1e-6 / 0.01 is 1e-4 and passes, the 1e-2 of the next line
  // doesn't. A zero vector gives -1.
  EXPECT_EQ(1, IsSameDirectionVector(u, {0.01f, 1e-6f, 0}, 1e-3f));
  EXPECT_EQ(0, IsSameDirectionVector(u, {0.01f, 1e-4f, 0}, 1e-3f));
  EXPECT_EQ(0, IsSameDirectionVector(u, {-1, 0, 0}, 1e-3f));
  EXPECT_EQ(-1, IsSameDirectionVector(u, {}, 1e-3f));
}
