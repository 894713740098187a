/*
 * Checks the memory layout of points and vectors while compiling, and their arithmetic when run.
 * Here * is the scalar product and ^ the cross product. Many comparisons are exact on purpose,
 * since normalising twice or asking for the angle of opposite vectors must not leave a rounding
 * error behind.
 */
#include <cstring>
#include <gtest/gtest.h>
#include <type_traits>

#include "Math/QORMathConstant.h"
#include "Math/QORMathPoint.h"

namespace {

// Arrays of these are read as arrays of numbers and moved with memcpy.
template <class T, class Number, int Count>
constexpr bool HoldsOnlyCoordinates =
    sizeof(T) == Count * sizeof(Number) && std::is_trivially_copyable_v<T>&& std::is_standard_layout_v<T>;
// Three floats must take 12 bytes with nothing added: a virtual function or one more field would
// break the assertion.
static_assert(HoldsOnlyCoordinates<QORMathPointf, float, 3> &&
              HoldsOnlyCoordinates<QORMathVectorf, float, 3> &&
              HoldsOnlyCoordinates<QORMathDirectionf, float, 3>);
static_assert(HoldsOnlyCoordinates<QORMathPoint, double, 3> &&
              HoldsOnlyCoordinates<QORMathVector, double, 3> &&
              HoldsOnlyCoordinates<QORMathDirection, double, 3>);
static_assert(HoldsOnlyCoordinates<QORMathPoint2Df, float, 2> &&
              HoldsOnlyCoordinates<QORMathPoint2D, double, 2>);

TEST(QORMathVector, NormalisesZeroUnitAndGeneralVectors) {
  // The two precisions differ for a zero vector: the double direction becomes the x axis, the
  // float one stays zero.
  EXPECT_EQ(QORMathDirection(0, 0, 0), QORMathDirection(1, 0, 0));
  EXPECT_EQ(QORMathDirectionf(0, 0, 0), QORMathVectorf(0, 0, 0));
  EXPECT_EQ(QORMathDirection(0, 3, 4), QORMathVector(0, 0.6, 0.8));
  EXPECT_EQ(QORMathDirectionf(0, 3, 4), QORMathVectorf(0, 0.6f, 0.8f));

  // The squares of these leave the range of floats.
  EXPECT_EQ(QORMathDirectionf(0, 1e-30f, 0), QORMathVectorf(0, 1, 0));
  EXPECT_EQ(QORMathDirectionf(0, 0, -1e30f), QORMathVectorf(0, 0, -1));

  // A second time changes nothing.
  for (float x = 0.1f; x < 1; x += 0.07f) {
    const QORMathDirectionf once(x, 1 - x, x * x);
    QORMathDirectionf twice = once;
    twice.Normalize();
    EXPECT_EQ(twice, once) << x;
  }
}

TEST(QORMathVector, ProductsFollowTheRightHand) {
  EXPECT_EQ(QORMathI ^ QORMathJ, QORMathVector(0, 0, 1));
  EXPECT_EQ(QORMathVectorf(1, 2, 3) * QORMathVectorf(4, 5, 6), 32);
  EXPECT_EQ(QORMathPointf(1, 2, 3) - QORMathPointf(1, 1, 1), QORMathVectorf(0, 1, 2));
  const QORMathPoint widened = QORMathPointf(1, 2, 3);
  EXPECT_EQ(widened + QORMathVectorf(0.5f, 0, 0), QORMathPoint(1.5, 2, 3));
}

TEST(QORMathVector, AngleAboutAReferenceCoversTheFullTurn) {
  const QORMathVectorf x(1, 0, 0), y(0, 2, 0), z(0, 0, 5);
  EXPECT_DOUBLE_EQ(x.AngleTo(y, z), QORPIBY2);
  // The reference vector decides the sense of turning, so reversing it changes a quarter turn into
  // 2 pi minus that quarter.
  EXPECT_DOUBLE_EQ(x.AngleTo(y, -z), 3 * QORPIBY2);
  // Without a reference the angle has no sign: from y back to x it is still a quarter turn.
  EXPECT_DOUBLE_EQ(y.AngleTo(x), QORPIBY2);
  // Callers look for exactly these.
  EXPECT_EQ(QORMathVectorf(0.1f, 0.2f, 0.3f).AngleTo(QORMathVectorf(-0.2f, -0.4f, -0.6f)), QORPI);
  EXPECT_EQ(QORMathVectorf(0.1f, 0.2f, 0.3f).AngleTo(QORMathVectorf(0.2f, 0.4f, 0.6f)), 0);
  // Just short of a full turn stays below it.
  EXPECT_LT(x.AngleTo(QORMathVectorf(1, -1e-30f, 0), z), QOR2PI);
}

TEST(QORMathVector, OrientedAngleInThePlaneTellsTurns) {
  const QORMathVector2Df x(1, 0);
  EXPECT_DOUBLE_EQ(x.AngleTo({0, 1}), QORPIBY2);
  EXPECT_DOUBLE_EQ(x.AngleTo({0, -1}), -QORPIBY2);
  EXPECT_EQ(x.AngleTo({-1, 0}), QORPI);
  // atan2 gives -pi for a y of negative zero and a negative x, so the sign of a zero must not
  // reach the result.
  EXPECT_EQ(x.AngleTo({-1, -0.f}), QORPI) << "never minus pi";
}

TEST(QORMathVector, ParallelAndOrthogonalWithinTheirTolerances) {
  const QORMathVector x(1000, 0, 0);
  // The length of 1000 has no influence, only the direction counts. The limit for parallel lies
  // between 0.9e-6 and 1.1e-6, the one for orthogonal between 0.9e-5 and 1.1e-5.
  EXPECT_TRUE(x.IsParallel({-1, 0.9e-6, 0}));
  EXPECT_FALSE(x.IsParallel({-1, 1.1e-6, 0}));
  // A zero vector counts as parallel.
  EXPECT_TRUE(x.IsParallel({0, 0, 0}));
  EXPECT_TRUE(x.IsOrthogonal({0.9e-5, 0, 1}));
  EXPECT_FALSE(x.IsOrthogonal({1.1e-5, 0, 1}));
}

}  // namespace
