/*
 * Checks the 4x4 matrix by what it does to points rather than by its elements, then the transform
 * composite built on the same type. Matrices come from the Create functions, which fill a default
 * matrix and return it, so calls can be chained. Move applies one to a point, and ExpectNear
 * compares the outcome within a small distance.
 */
#include <gtest/gtest.h>
#include <numbers>

#include "composites/QORCompTransform.h"
#include "composites/QORSGTransformMatrix44.h"
#include "geometry/QOR4x4Matrix.h"
#include "support/ReportCapture.h"

using Matrix = QORSG::QORSGTransformMatrix44;
using Vector = QORSG::QORSGDVector;
using Point = QORSG::QORSGDPoint;

namespace {

constexpr double HalfTurn = std::numbers::pi;
const Vector Z(0, 0, 1);

Point Move(const Matrix& matrix, const Point& point) {
  Point moved;
  matrix.Multiply(moved, point);
  return moved;
}
// A tolerance is needed because pi is rounded: the cosine of a quarter turn comes out near 6e-17
// instead of 0.
void ExpectNear(const Point& a, const Point& b) {
  EXPECT_LT(a.DistanceTo(b), 1e-9) << a.x << ' ' << a.y << ' ' << a.z;
}

}  // namespace

TEST(QORSGTransformMatrix44, TurnsAndCombines) {
  const Matrix turn = Matrix().CreateRotation(Z, HalfTurn / 2);
  const Matrix shift = Matrix().CreateTranslation({5, 0, 0});
  ExpectNear(Move(turn, {1, 0, 0}), {0, 1, 0});
  ExpectNear(Move(turn * shift, {1, 0, 0}), {0, 6, 0});  // the shift acts first
  // Now the shift acts last: (1, 0, 0) turns to (0, 1, 0) and then moves to (5, 1, 0).
  ExpectNear(Move(Matrix(turn).PreMultiplyBy(shift), {1, 0, 0}), {5, 1, 0});
  ExpectNear(Move(Matrix(turn).PostMultiplyBy(shift), {1, 0, 0}), {0, 6, 0});
  const Matrix about = Matrix().CreateUncenteredRotation(Z, HalfTurn, {1, 0, 0});
  ExpectNear(Move(about, {1, 0, 0}), {1, 0, 0});
  ExpectNear(Move(about, {0, 0, 0}), {2, 0, 0});
  EXPECT_TRUE(Matrix().CreateRotation(Z, 1e-14).IsIdentity());
}

TEST(QORSGTransformMatrix44, Inverts) {
  // The first three vectors are neither perpendicular nor of unit length and their determinant is
  // 13, so an inverse exists but differs from the transpose.
  const Matrix matrix({1, 2, 0}, {0, 1, 3}, {2, 0, 1}, {4, 5, 6});
  Matrix affine, full, transposed;
  matrix.ComputeInverseTransform(affine);
  matrix.ComputeInverse4x4(full);
  EXPECT_TRUE((matrix * affine).IsIdentity());
  EXPECT_TRUE(full.Equal(affine));
  matrix.ComputeInverseTranspose(transposed);
  // Source and target are the same matrix, so the transpose has to work in place.
  transposed.ComputeTranspose(transposed);
  EXPECT_TRUE(transposed.Equal(full));
  Point back;
  matrix.InverseTransformMultiply(back, Move(matrix, {7, 8, 9}));
  ExpectNear(back, {7, 8, 9});
}

TEST(QORSGTransformMatrix44, ScalesAndAims) {
  double scale = 0;
  Matrix matrix = Matrix().CreateScale({1, 3, 2});
  matrix.ComputeScale(scale);
  // Of three different scales the largest counts.
  EXPECT_EQ(scale, 3);
  matrix.SetScale(2).ComputeScale(scale);
  EXPECT_EQ(scale, 2);
  EXPECT_FALSE(Matrix().CreateScale(-1).HasRotation());
  EXPECT_TRUE(Matrix().CreateScale({-1, 1, 1}).HasRotation());
  EXPECT_FALSE(Matrix().CreateTranslation({1e-7, 0, 0}).HasTranslation());
  Vector right, up, direction;
  // The direction is parallel to the given up vector and two units long; the axes must still come
  // out perpendicular and normalized, and the position must survive.
  matrix.SetPosition({1, 2, 3}).SetDirection({0, 0, 2}, Z).ComputeAxis(right, up, direction);
  EXPECT_EQ(right, Vector(1, 0, 0));
  EXPECT_EQ(up, Vector(0, 1, 0));
  EXPECT_EQ(direction, Z);
  EXPECT_EQ(matrix.GetPosition(), Point(1, 2, 3));
}

TEST(QORSGTransformMatrix44, RefusesWhatCantBeDone) {
  const ReportCapture reports;
  const Matrix flat = Matrix().CreateScale({1, 0, 1});
  // A refused call leaves the matrix as it was, so one matrix serves for the four attempts.
  Matrix matrix = flat;
  EXPECT_TRUE(matrix.InverseTransform().Equal(flat));
  EXPECT_TRUE(matrix.SetScale(2).Equal(flat));
  EXPECT_TRUE(matrix.CreateRotation({0, 0, 2}, 1).Equal(flat));
  EXPECT_TRUE(matrix.SetDirection({}, Z).Equal(flat));
}

TEST(QORCompTransform, TurnsInItsOwnFrame) {
  const QORCompositeTPtr<QORCompTransform> transform(new QORCompTransformDefaultImpl);
  transform->SetFromQOR4x4Mat(QOR4x4Matrix(QORMathVectorf(5, 0, 0)));
  transform->Rotate(Z, HalfTurn / 2);
  Matrix matrix;
  transform->GetAsMatrix44(matrix);
  // The turn acts before the shift: (1, 0, 0) goes to (0, 1, 0), then to (5, 1, 0). Turning about
  // the outer origin would give (0, 6, 0).
  ExpectNear(Move(matrix, {1, 0, 0}), {5, 1, 0});
  EXPECT_EQ(transform->GetPosition(), Point(5, 0, 0));
}
