/*
 * Checks the 4x4 and 3x3 matrices: order of products, sense of rotation, scale, determinant,
 * inverse and stream format. Matrices are mostly tested by what they do to a point, so the tests
 * don't depend on how the elements are laid out. Determinant and scale are kept beside the
 * elements, and several tests make sure that they follow a product, an inversion, an edit or a
 * round trip.
 */
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <limits>
#include <numbers>

#include "Math/QORMathTransformation.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "stream/QORStreamer.h"

namespace {

QOR4x4Matrix Scaling(double x, double y, double z) {
  return QOR4x4Matrix(QORMathVector(x, 0, 0), QORMathVector(0, y, 0), QORMathVector(0, 0, z),
                      QORMathVector());
}

// The default tolerance leaves room for rotations given by float angles; the points themselves are
// double.
void ExpectNear(const QORMathPoint& actual, const QORMathPoint& expected, double tolerance = 1e-6) {
  EXPECT_LT(actual.DistanceTo(expected), tolerance) << actual.x << " " << actual.y << " " << actual.z;
}

// What a written object reads back as, in a given version.
template <class T>
T Reread(T& object, int version) {
  QORStreamer out;
  out.SetCurrentVersion(version);
  object.Stream(out, 0);
  QORStreamer in(out.GetBuffer(), out.GetLength(), version);
  T copy;
  copy.UnStream(in);
  // Reading must use up exactly what was written, or the next object in a stream would start at
  // the wrong byte.
  EXPECT_EQ(in.GetRemaining(), 0u);
  EXPECT_FALSE(in.IsCorrupted());
  return copy;
}

}  // namespace

TEST(QOR4x4Matrix, LeftFactorActsFirst) {
  const QOR4x4Matrix t(QORMathVectorf(1, 0, 0));
  const QOR4x4Matrix r(QORMathVectorf(0, 0, std::numbers::pi_v<float> / 2), QORMathPointf());
  // The origin is first shifted to (1, 0, 0) and then turned. In the other order the turn leaves
  // the origin in place and only the shift shows.
  ExpectNear((t * r) * QORMathPoint(), r * QORMathPoint(1, 0, 0));
  ExpectNear((r * t) * QORMathPoint(), QORMathPoint(1, 0, 0));
  QOR4x4Matrix product;
  product.multiply(t, r);
  EXPECT_TRUE(product.IsEqualTo(t * r));
}

TEST(QOR4x4Matrix, RotationTurnsClockwiseAboutItsAxis) {
  const float angle = 0.5f;
  const QOR4x4Matrix aboutZ(QORMathVectorf(0, 0, angle), QORMathPointf());
  ExpectNear(aboutZ * QORMathPoint(1, 0, 0), QORMathPoint(std::cos(angle), -std::sin(angle), 0));

  const QORMathPointf centre(1, 2, 3);
  // The vector gives both the axis and, by its length, the angle: the root of 5.25, about 2.29
  // radians.
  const QORMathVectorf axis(1, -2, 0.5f);
  const QOR4x4Matrix rotation(axis, centre);
  ExpectNear(rotation * QORMathPoint(centre), QORMathPoint(centre), 1e-5);
  // This is the centre plus the axis vector, a point on the axis, which no angle can move.
  ExpectNear(rotation * QORMathPoint(2, 0, 3.5), QORMathPoint(2, 0, 3.5), 1e-5);
  EXPECT_EQ(rotation.GetScaling(), 1);
  // The opposite axis turns back.
  const QOR4x4Matrix back(-axis, centre);
  ExpectNear((rotation * back) * QORMathPoint(5, 6, 7), QORMathPoint(5, 6, 7), 1e-5);

  EXPECT_TRUE(QOR4x4Matrix(QORMathVectorf(), centre).IsIdentity());
  const QOR4x4Matrix moved(QORMathVectorf(1, 0, 0), QORMathVectorf(0, 0, angle), QORMathPointf());
  // Here the rotation comes before the translation; the other way round the point would be turned
  // off the x axis.
  ExpectNear(moved * QORMathPoint(), QORMathPoint(1, 0, 0));
}

TEST(QOR4x4Matrix, ScaleIsTheLargestEnlargement) {
  EXPECT_EQ(QOR4x4Matrix().GetScaling(), 1);
  EXPECT_DOUBLE_EQ(Scaling(2, 2, 2).GetScaling(), 2);
  EXPECT_EQ(Scaling(2, 2, 2).GetDeterminant(), 8);
  EXPECT_EQ(Scaling(-1, 1, 1).GetScaling(), 1);
  // A mirror shows in the sign of the determinant and not in the scale.
  EXPECT_EQ(Scaling(-1, 1, 1).GetDeterminant(), -1);
  EXPECT_DOUBLE_EQ(Scaling(2, 1, 1).GetScaling(), 2);
  // Stretched, then turned: the length of a vector along X still doubles.
  const QOR4x4Matrix quarter(QORMathVectorf(0, 0, std::numbers::pi_v<float> / 2), QORMathPointf());
  EXPECT_NEAR((Scaling(2, 1, 1) * quarter).GetScaling(), 2, 1e-6);
  // Axes of one length that lean towards each other.
  const QOR4x4Matrix leaning(QORMathVector(1, 0, 0), QORMathVector(0.6, 0.8, 0), QORMathVector(0, 0, 1), {});
  // The products of the two leaning axes form the matrix 1, 0.6, 0.6, 1. Its larger eigenvalue is
  // 1.6, and the root of it is the greatest stretch, although each axis has length 1.
  EXPECT_NEAR(leaning.GetScaling(), std::sqrt(1.6), 1e-12);

  QOR4x4Matrix product;
  product.multiply(Scaling(2, 2, 2), Scaling(3, 3, 3));
  EXPECT_DOUBLE_EQ(product.GetScaling(), 6);
  // Elements set without recomputing leave determinant and scale alone, until the next real change.
  QOR4x4Matrix edited = Scaling(2, 2, 2);
  // The last argument decides whether determinant and scale are computed anew; 0 leaves them
  // stale.
  edited.SetElement(0, 0, 7, 0);
  EXPECT_EQ(edited.GetDeterminant(), 8);
  EXPECT_DOUBLE_EQ(edited.GetScaling(), 2);
  edited.SetElement(1, 1, 7, 1);
  // The recomputation also picks up the earlier silent edit: 7 * 7 * 2 = 98.
  EXPECT_EQ(edited.GetDeterminant(), 98);
  EXPECT_DOUBLE_EQ(edited.GetScaling(), 7);
}

TEST(QOR4x4Matrix, Inverse) {
  const QOR4x4Matrix m(QORMathVector(1, 2, 0), QORMathVector(-1, 0.5, 3), QORMathVector(2, 0, 1),
                       QORMathVector(4, 5, 6));
  QOR4x4Matrix inverse;
  m.GetInvertedMatrix(inverse);
  ExpectNear((m * inverse) * QORMathPoint(7, 8, 9), QORMathPoint(7, 8, 9), 1e-12);
  EXPECT_DOUBLE_EQ(inverse.GetDeterminant() * m.GetDeterminant(), 1);

  // From millimetres to metres is no singular matrix; a flat one is, and leaves the output alone.
  Scaling(0.001, 0.001, 0.001).GetInvertedMatrix(inverse);
  EXPECT_DOUBLE_EQ(inverse.GetScaling(), 1000);
  Scaling(1, 0, 1).GetInvertedMatrix(inverse);
  // Still the 1000 of the previous inversion, so the flat matrix wrote nothing.
  EXPECT_DOUBLE_EQ(inverse.GetScaling(), 1000);

  // The determinant is about 1e-27 here and the matrix still has an inverse, so a fixed lower
  // limit on the determinant can't be the test for a singular one.
  Scaling(1e-9, 1e-9, 1e-9).GetInvertedMatrix(inverse);
  EXPECT_NEAR(inverse.GetScaling(), 1e9, 1);
  const QOR3x3Matrix tiny(QORMathVector2Df(1e-9f, 0), QORMathVector2Df(0, 1e-9f), QORMathPoint2Df());
  EXPECT_NEAR(tiny.GetInvertedMatrix().GetScaling(), 1e9, 1e3);

  // Normals along Y end up along Z.
  float column[4];
  const QOR4x4Matrix tilted(QORMathVector(1, 0, 0), QORMathVector(0, 0, 2), QORMathVector(0, -3, 0),
                            QORMathVector(0, 6, 0));
  // The entries weigh a normal's x, y and z in its new z. Only y counts here, with 1/2 before
  // normalising, so the second entry is 1.
  tilted.ComputeInverseTransposeThirdColumnNormalized(column);
  EXPECT_FLOAT_EQ(column[1], 1);
  EXPECT_FLOAT_EQ(column[2], 0);
  // A flat matrix has no inverse; the column must still come out finite.
  Scaling(1, 1, 0).ComputeInverseTransposeThirdColumnNormalized(column);
  EXPECT_EQ(column[2], 0);
  EXPECT_EQ(column[3], 1);
}

TEST(QOR4x4Matrix, DirectionsAndElements) {
  const QOR4x4Matrix flat = Scaling(0, 2, 2);
  // The image has length 0 and can't be normalised, so the direction comes back as it was.
  EXPECT_EQ(flat * QORMathDirection(1, 0, 0), QORMathDirection(1, 0, 0));  // nothing is left of it
  QORMathDirectionf d(0, 3, 4);
  Scaling(2, 2, 2).multiply(d);
  EXPECT_FLOAT_EQ(d.Norm(), 1);

  QOR4x4Matrix m;
  // Indices outside the matrix read as 0, and writing to them does nothing.
  EXPECT_EQ(m.GetElement(4, 0), 0);
  EXPECT_EQ(m.GetElement(-1, 0), 0);
  m.SetElement(4, 0, 5, 1);
  EXPECT_TRUE(m.IsIdentity());
  m.SetElement(3, 1, std::nan(""), 1);
  // NaN differs from itself, so a matrix containing one isn't even equal to itself.
  EXPECT_FALSE(m.IsEqualTo(m));
}

TEST(QOR4x4Matrix, Streams) {
  QOR4x4Matrix identity;
  QORStreamer streamer;
  identity.Stream(streamer, 0);
  // An identity takes only these six bytes; its sixteen elements aren't written out.
  ASSERT_EQ(streamer.GetLength(), 6u);
  EXPECT_EQ(std::memcmp(streamer.GetBuffer(), "\xFF\x56\x59\x65\x95\x00", 6), 0);

  QOR4x4Matrix m(QORMathVector(0.1, -0.0, -1), QORMathVector(1, 2.5, 0), QORMathVector(0, 1, 0),
                 QORMathVector(1e30, 3, 0));
  const QOR4x4Matrix exact = Reread(m, 210042530);
  EXPECT_TRUE(exact.IsEqualTo(m));
  // The sign of a zero is lost in the stream. The comparison above can't notice, since 0 and -0
  // are equal.
  EXPECT_FALSE(std::signbit(exact.GetElement(0, 1)));
  EXPECT_EQ(exact.GetDeterminant(), m.GetDeterminant());
  // The older version stores floats, so 0.1 comes back rounded.
  EXPECT_EQ(Reread(m, 1102110).GetElement(0, 0), 0.1f);

  // A damaged count of elements must not be followed.
  const unsigned char damaged[] = {0, 200, 1, 2, 3};
  QORStreamer in(damaged, sizeof damaged, 210042530);
  m.UnStream(in);
  EXPECT_TRUE(in.IsCorrupted());
}

TEST(QOR3x3Matrix, ScaleInverseAndProducts) {
  const QOR3x3Matrix uneven(QORMathVector2Df(2, 0), QORMathVector2Df(0, 3), QORMathPoint2Df(4, 5));
  EXPECT_FLOAT_EQ(uneven.GetDeterminant(), 6);
  // Unlike the 4x4 scale this is a mean, the root of the determinant 2 * 3, and not the larger
  // factor 3. With a mirror, as below, the sign is dropped first.
  EXPECT_FLOAT_EQ(uneven.GetScaling(), std::sqrt(6.0f));
  EXPECT_EQ(QOR3x3Matrix(QORMathVector2Df(0, 1), QORMathVector2Df(1, 0), QORMathPoint2Df()).GetScaling(), 1);

  const QORMathPoint2Df p = (uneven * uneven.GetInvertedMatrix()) * QORMathPoint2Df(7, 8);
  EXPECT_FLOAT_EQ(p.x, 7);
  EXPECT_FLOAT_EQ(p.y, 8);
  const QOR3x3Matrix flat(QORMathVector2Df(0, 0), QORMathVector2Df(0, 0), QORMathPoint2Df());
  // A singular 3x3 matrix gives the identity as its inverse.
  EXPECT_TRUE(flat.GetInvertedMatrix().IsIdentity());

  const QOR3x3Matrix shift(QORMathVector2Df(1, 0));
  // The shift again acts first: (1, 0) is scaled to (2, 0) and then moved by (4, 5).
  EXPECT_EQ((shift * uneven) * QORMathPoint2Df(), QORMathPoint2Df(6, 5));
}

TEST(QOR3x3Matrix, SetElementsUpdatesDeterminantAndScale) {
  // The translation 9, 9 stands in the last row and doesn't enter the scale, the root of 4 * 4.
  const float elements[16] = {4, 0, 0, 0, 0, 4, 0, 0, 0, 0, 1, 0, 9, 9, 0, 1};
  QOR3x3Matrix m;
  m.SetElements(elements);
  EXPECT_EQ(m.GetScaling(), 4);
  EXPECT_TRUE((m * m.GetInvertedMatrix()).IsIdentity());
  const QOR3x3Matrix copy = Reread(m, 210042530);
  EXPECT_EQ(std::memcmp(copy.GetMatrix(), elements, sizeof elements), 0);
  EXPECT_EQ(copy.GetScaling(), 4);
}
