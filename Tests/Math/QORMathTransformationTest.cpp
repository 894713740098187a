/*
 * Applies transformations to points, vectors and planes and compares the images with coordinates
 * worked out by hand. A transformation is given by the images of the three axes followed by a
 * translation, and its coefficients are read and written in that order. The constants quarter and
 * shift serve several tests and are never changed.
 */
#include <gtest/gtest.h>

#include "Math/QORMathConstant.h"
#include "Math/QORMathPlane.h"
#include "Math/QORMathTransformation.h"

namespace {

void ExpectNear(const QORMathPoint& a, const QORMathPoint& b) {
  EXPECT_LT(a.DistanceTo(b), 1e-12) << a.x << " " << a.y << " " << a.z;
}

const QORMathTransformation quarter({0, 0, 0}, QORMathK, QORPIBY2);
const QORMathTransformation shift(QORMathVector(10, 20, 30));

TEST(QORMathTransformation, RotatesRightHandedAndComposesTheRightFactorFirst) {
  ExpectNear(quarter * QORMathPoint(1, 0, 0), {0, 1, 0});
  // The factor next to the point acts first: (1, 0, 0) turns to (0, 1, 0) and then moves to (10,
  // 21, 30). In the other order it moves to (11, 20, 30) and turns to (-20, 11, 30).
  ExpectNear(shift * quarter * QORMathPoint(1, 0, 0), {10, 21, 30});
  ExpectNear(quarter * shift * QORMathPoint(1, 0, 0), {-20, 11, 30});
  // A vector has no position, so the translation leaves it alone.
  EXPECT_EQ(shift * QORMathVector(1, 2, 3), QORMathVector(1, 2, 3));

  const QORMathTransformation aboutAPoint({5, 5, 0}, QORMathK, QORPI);
  ExpectNear(aboutAPoint * QORMathPoint(5, 5, 7), {5, 5, 7});
  // A half turn about (5, 5) takes each coordinate c to 10 - c, and points on the axis stay.
  ExpectNear(aboutAPoint * QORMathPoint(0, 0, 0), {10, 10, 0});
}

TEST(QORMathTransformation, CoefficientsOfAllThreeLengths) {
  const QORMathTransformation t({1, 2, 3}, {4, 5, 6}, {7, 8, 10}, {11, 12, 13});
  double values[16];
  t.GetCoefficients(values, 12);
  EXPECT_EQ(std::vector<double>(values, values + 12),
            (std::vector<double>{1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 13}));
  // The long form puts a 0 after each axis and a 1 after the translation.
  t.GetCoefficients(values, 16);
  EXPECT_EQ(std::vector<double>(values, values + 16),
            (std::vector<double>{1, 2, 3, 0, 4, 5, 6, 0, 7, 8, 10, 0, 11, 12, 13, 1}));

  QORMathTransformation read;
  EXPECT_EQ(read.SetCoefficients(values, 16), S_OK);
  EXPECT_EQ(read, t);
  // Index 3 lies within the first 9 values too, so both calls below meet the infinite number.
  values[3] = QORMathInfinite;
  EXPECT_EQ(read.SetCoefficients(values, 16), E_FAIL);
  EXPECT_EQ(read.SetCoefficients(values, 9), E_FAIL);
  EXPECT_EQ(read, t) << "unchanged after a refusal";
}

TEST(QORMathTransformation, InverseUndoesAndSingularIsRefused) {
  const QORMathTransformation t({1, 2, 3}, {4, 5, 6}, {7, 8, 10}, {11, 12, 13});
  QORMathTransformation inverse;
  ASSERT_EQ(t.GetInverse(inverse), S_OK);
  EXPECT_LT((inverse * (t * QORMathPoint(3, -2, 5))).DistanceTo({3, -2, 5}), 1e-10);
  // The third axis is the sum of the first two, so space is flattened and no inverse exists.
  EXPECT_EQ(QORMathTransformation({1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {}).GetInverse(inverse), E_FAIL);

  // Millimetres to metres: a determinant of 1e-9.
  EXPECT_EQ(QORMathTransformation({1e-3, 0, 0}, {0, 1e-3, 0}, {0, 0, 1e-3}, {}).GetInverse(inverse), S_OK);
  ExpectNear(inverse * QORMathPoint(1, 0, 0), {1000, 0, 0});
}

TEST(QORMathTransformation, ChangeOfCoordinatesBetweenAxisSystems) {
  // A point has the coordinates (1, 2, 3) in a turned and shifted system.
  const QORMathAxis axis({10, 0, 0}, QORMathJ, QORMathK, QORMathI);
  ExpectNear(QORMathTransformation(axis, QORMathOIJK) * QORMathPoint(1, 2, 3), {13, 1, 2});
  ExpectNear(QORMathTransformation(QORMathOIJK, axis) * QORMathPoint(13, 1, 2), {1, 2, 3});
  EXPECT_TRUE(QORMathTransformation(axis, axis).IsIdentity());
}

TEST(QORMathTransformation, PlanesKeepTheirSidesAlsoInAMirror) {
  const QORMathPlane plane({1, 0, 0}, QORMathVector(1, 1, 0));
  const QORMathPoint front(3, 1, 0);
  ASSERT_GT(plane.GetNormal() * (front - plane.GetOrigin()), 0);
  // The second transformation mirrors and stretches. Treating the normal as a vector would give
  // (-1, 2, 0), which is not orthogonal to the image (-1, -2, 0) of the direction (1, -1, 0), and
  // a cross product of image directions would change sides, since the determinant is -2.
  for (const QORMathTransformation& t :
       {shift * quarter, QORMathTransformation({-1, 0, 0}, {0, 2, 0}, {0, 0, 1}, {})}) {
    const QORMathPlane image = t * plane;
    EXPECT_GT(image.GetNormal() * (t * front - image.GetOrigin()), 0);
    EXPECT_LT(image.DistanceTo(t * plane.EvalPoint(3, 4)), 1e-12);
  }
}

}  // namespace
