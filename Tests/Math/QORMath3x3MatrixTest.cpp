/*
 * Builds matrices whose eigenvectors, inverse or norm are known beforehand and compares the
 * results with them. Infinite input must give no eigenvectors and singular input no inverse.
 */
#include <gtest/gtest.h>

#include "Math/QORMath3x3Matrix.h"
#include "Math/QORMathConstant.h"

namespace {

TEST(QORMath3x3Matrix, EigenvectorsOfATurnedEllipsoid) {
  const QORMathTransformation turn({0, 0, 0}, QORMathDirection(1, 2, 3), 0.7);
  const QORMathVector axes[] = {turn * QORMathVector(1, 0, 0), turn * QORMathVector(0, 1, 0),
                                turn * QORMathVector(0, 0, 1)};
  const double lengths[] = {1, 4, -2};
  double m[9] = {};
  // Adds length * axis * transposed axis for each axis, which makes that axis an eigenvector with
  // its length as eigenvalue. Index 5 is row 1, column 2.
  for (int k = 0; k < 3; ++k)
    for (int i = 0; i < 9; ++i) m[i] += lengths[k] * axes[k][i / 3] * axes[k][i % 3];

  int count, flags[3];
  double values[3];
  QORMathVector vectors[3];
  QORMath3x3Matrix(m).EigenVectors(count, values, flags, vectors);
  ASSERT_EQ(count, 3);
  const int order[] = {1, 2, 0};  // by magnitude
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(values[i], lengths[order[i]], 1e-14);
    // An eigenvector may come with either sign, so only the size of the product counts.
    EXPECT_NEAR(std::fabs(vectors[i] * axes[order[i]]), 1, 1e-14);
    EXPECT_EQ(flags[i], 1);
  }
  EXPECT_NEAR((vectors[0] ^ vectors[1]) * vectors[2], 1, 1e-14) << "right-handed";

  m[4] = QORMathInfinite;
  QORMath3x3Matrix(m).EigenVectors(count, values, vectors);
  EXPECT_EQ(count, 0);
}

TEST(QORMath3x3Matrix, InvertsWhateverTheUnits) {
  for (const double scale : {1e-8, 1., 1e8}) {
    // The determinant is -3 * scale^3, only -3e-24 for the smallest scale, so a fixed threshold
    // would take this matrix for a singular one.
    const QORMath3x3Matrix matrix({1 * scale, 2 * scale, 3 * scale}, {4 * scale, 5 * scale, 6 * scale},
                                  {7 * scale, 8 * scale, 10 * scale});
    QORMath3x3Matrix inverse;
    ASSERT_EQ(matrix.Inverse(inverse), S_OK) << scale;
    EXPECT_LT((inverse * (matrix * QORMathVector(1, 2, 3)) - QORMathVector(1, 2, 3)).Norm(), 1e-12);
    // The third triple is the sum of the first two, which makes the matrix singular at every
    // scale.
    EXPECT_EQ(QORMath3x3Matrix({scale, 0, 0}, {0, scale, 0}, {scale, scale, 0}).Inverse(inverse), E_FAIL);
  }
  // The sums of absolute values are 8, 1 and 7 along the triples, and the largest counts.
  EXPECT_EQ(QORMath3x3Matrix({1, -5, 2}, {0, 1, 0}, {3, 3, 1}).InfiniteNorm(), 8);
}

}  // namespace
