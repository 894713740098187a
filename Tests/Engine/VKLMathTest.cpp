/*
 * Exercises matrices, normals and box volumes on numbers that can be followed by hand. Points and
 * vectors stand to the left of a matrix, whose last row holds the translation. Several tests share
 * the constant shear, which is not symmetric, so that mixing up rows and columns changes their
 * results.
 */
#include <gtest/gtest.h>

#include "Engine/VKLMath.h"

namespace {

using Matrix = VKL::vTMatrix44<double>;
using Point = VKL::vTPoint3<double>;
using Vector = VKL::vTVec3<double>;

Matrix Translation(double x, double y, double z) {
  return {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1};
}
Matrix Scale(double s) {
  return {s, 0, 0, 0, 0, s, 0, 0, 0, 0, s, 0, 0, 0, 0, 1};
}
const Matrix shear(1, 0.5, 0, 0, 0, 2, 0, 0, -0.25, 0, 3, 0, 7, -8, 9, 1);

TEST(VKLMath, RightOperandOfMultiplyABActsFirst) {
  const Matrix move = Translation(10, 0, 0), grow = Scale(2);
  // Growing first gives 1 · 2 + 10 = 12; moving first gives (1 + 10) · 2 = 22.
  EXPECT_EQ(Point(1, 0, 0) * Matrix::MultiplyAB(move, grow), Point(12, 0, 0));
  EXPECT_EQ(Point(1, 0, 0) * Matrix::MultiplyAB(grow, move), Point(22, 0, 0));

  Matrix result = shear;
  Matrix::MultiplyAB(result, result, move);
  EXPECT_EQ(result, Matrix::MultiplyAB(shear, move)) << "the result may overwrite an operand";
}

TEST(VKLMath, Inverses) {
  Matrix perspective = shear, inverse;
  perspective[0][3] = 0.125;
  perspective[2][3] = -0.5;
  perspective[3][3] = 2;
  ASSERT_TRUE(perspective.ComputeInverse(inverse));
  EXPECT_TRUE(Matrix::MultiplyAB(perspective, inverse).IsIdentity());
  EXPECT_TRUE(Matrix::MultiplyAB(inverse, perspective).IsIdentity());

  Matrix affine;
  ASSERT_TRUE(shear.ComputeInverse(inverse));
  ASSERT_TRUE(shear.ComputeInverseTransform(affine));
  EXPECT_TRUE(affine.IsEqual(inverse));

  // The determinant is only 1e-9, so a coarse fixed threshold such as 1e-6 would take this matrix
  // for a singular one.
  EXPECT_TRUE(Scale(1e-3).ComputeInverse(inverse)) << "from millimetres to metres";
  EXPECT_FALSE(Scale(0).ComputeInverse(inverse));
  EXPECT_EQ(inverse[2][1], std::numeric_limits<double>::infinity());
}

TEST(VKLMath, NormalsStayNormalThroughTheInverseTranspose) {
  const Vector u(1, 2, 3), v(-2, 0, 1), normal = u.Cross(v);
  Matrix forNormals;
  ASSERT_TRUE(shear.ComputeInverseTransposeTransform(forNormals));
  const Vector moved = normal * forNormals;
  EXPECT_NEAR(moved.Dot(u * shear), 0, 1e-12);
  EXPECT_NEAR(moved.Dot(v * shear), 0, 1e-12);
  // A zero vector would pass both checks above.
  EXPECT_GT(moved.Length(), 0.1);
}

TEST(VKLMath, BoxVolumes) {
  VKL::vBoxVolume box;
  EXPECT_TRUE(box.IsEmpty());
  box.Add({{5, 5, 5}, {0, 0, 0}});
  EXPECT_EQ(box.GetCenter(), VKL::vTPoint3<float>()) << "empty boxes add nothing";
  box.Add({{1, 0, 0}, {1, 1, 1}});
  box.Add({{5, 0, 0}, {1, 2, 0}});
  // The boxes span 0 to 6 in x and -2 to 2 in y. The second is flat in z and still counts, unlike
  // the one without any size.
  EXPECT_EQ(box.GetCenter(), VKL::vTPoint3<float>(3, 0, 0));
  EXPECT_EQ(box.GetHalfSize(), VKL::vTVec3<float>(3, 2, 1));

  const double c = std::sqrt(0.5);
  box.Transform({c, c, 0, 0, -c, c, 0, 0, 0, 0, 1, 0, 0, 0, 10, 1});
  // The turned box is enclosed anew along the axes, which gives 3c + 2c in x.
  EXPECT_NEAR(box.GetHalfSize().x, 5 * c, 1e-6);
  EXPECT_NEAR(box.GetCenter().y, 3 * c, 1e-6);
  EXPECT_EQ(box.GetCenter().z, 10);
}

}  // namespace
