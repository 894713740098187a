/*
 * Checks geometric measures on random input: direction predicates, distances, intersections,
 * quaternions, principal axes and tangent spaces. Instead of fixed results, many tests use a
 * property that must hold, or let two functions answer the same question and compare them. The
 * fixture for the measures supplies the random values and the placements. The one for the tangents
 * owns the vertices that a computation reads from and writes into, so the results of successive
 * calls in one test add up.
 */
#include <gtest/gtest.h>
#include <memory>
#include <random>

#include "Engine/VisSGTypes.h"
#include "Math/QORMathConstant.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORComputeTangentSpace.h"
#include "geometry/QORIntersectBox.h"
#include "geometry/QORIntersections.h"
#include "geometry/QORPredicates.h"
#include "geometry/QORPrincipalFrame.h"
#include "geometry/QORQuaternions.h"
#include "support/ReportCapture.h"

namespace {

class Measures : public testing::Test {
 protected:
  float Number() { return std::uniform_real_distribution<float>(-5, 5)(random); }
  // Braces evaluate their values from left to right, so the random sequence falls on x, y and z in
  // a fixed order.
  QORMathPointf Point() { return {Number(), Number(), Number()}; }
  QORMathDirectionf Direction() { return {Number(), Number(), Number()}; }
  // Builds the matrix from a quaternion: the axis times the sine of half the angle, then the
  // cosine. The axis must have length 1, or the quaternion won't.
  static QOR4x4Matrix Turn(const QORMathVectorf& axis, float angle, const QORMathPointf& to) {
    const QORMathVectorf part = axis * std::sin(angle / 2);
    const float placement[] = {to.x, to.y, to.z, part.x, part.y, part.z, std::cos(angle / 2)};
    QOR4x4Matrix matrix;
    QuaternionToQOR4x4Matrix(placement, matrix);
    return matrix;
  }

  // Each test gets a new fixture and with it the same seed, so its values don't depend on which
  // tests ran before.
  std::mt19937 random{15};
};

TEST_F(Measures, PredicatesTellParallelOppositeAndUndetermined) {
  // The second direction is about 0.001 radians off x; the tolerances 0.002 and 0.0005 lie on
  // either side of that.
  const QORMathDirectionf x(1, 0, 0), nearX(1, 0.001f, 0), y(0, 1, 0);
  EXPECT_TRUE(IsColinearDirection(-x, nearX, 0.002f) && IsSameDirection(x, nearX, 0.002f));
  EXPECT_FALSE(IsColinearDirection(x, nearX, 0.0005f) || IsSameDirection(x, -x, 0.1f));
  // Even 1e-5 accepts the pair here: the cosine of 0.001 falls short of 1 by only 5e-7.
  EXPECT_TRUE(AreDirectionsColinears(x, -nearX, 1e-5f) && IsOrthogonalDirection(y, nearX, 0.002f));
  EXPECT_FALSE(AreDirectionsColinears(x, y, 0.1f) || AreDirectionsOrthogonal(y, -nearX, 0.0005f));
  EXPECT_EQ(IsColinearVector(x * -500, nearX * 3, 0.002f), 1);
  EXPECT_EQ(IsSameDirectionVector(x * -500, nearX * 3, 0.002f), 0);
  // -1 means undetermined: for a vector without length, and below for one as long as 1e9.
  EXPECT_EQ(IsSameDirectionVector({}, x, 0.1f), -1);
  EXPECT_EQ(IsOrthogonalVector(x * 1e9f, y, 0.1f), -1);
  EXPECT_TRUE(IsZerof(-5e-7f) && IsGreaterf(1.1f, 1) && IsLesserf(1, 1.1f));
  EXPECT_FALSE(IsZerof(2e-6f) || IsGreaterf(1, 1) || IsLesserf(1, 1));
}

TEST_F(Measures, ClosestPointsAreJoinedAtRightAngles) {
  for (int i = 0; i < 500; ++i) {
    const QORMathPointf p = Point(), q = Point();
    // Each tenth pair is antiparallel, where no pair of closest points is unique. The checks hold
    // for whichever pair is chosen.
    const QORMathDirectionf d = Direction(), e = i % 10 ? Direction() : -d;
    QORMathPointf onD, onE, foot;
    const float distance = QORDistLnLn(p, d, q, e, onD, onE);
    EXPECT_NEAR((onE - onD) * d, 0, 1e-3);
    EXPECT_NEAR((onE - onD) * e, 0, 1e-3);
    EXPECT_NEAR(QORDistPtLn(onE, p, d, foot), distance, 1e-3);
    EXPECT_TRUE(IsIdenticalPoint(foot, onD, 1e-3f));
    EXPECT_NEAR(QORDistPtLn(onE, q, e, foot), 0, 1e-3);
  }
  QORMathPointf foot;
  // By Pythagoras the 0.25 would vanish beside 1e8 in float, so the distance can't come from the
  // difference of two squares.
  EXPECT_FLOAT_EQ(QORDistPtLn({10000, 0.5f, 0}, {}, {1, 0, 0}, foot), 0.5f);
}

TEST_F(Measures, LinesMeetPlanesAndTrianglesInTheSamePoint) {
  for (int i = 0; i < 100; ++i) {
    // The weights 0.2 and 0.3 add up to less than 1, so the point lies inside the triangle. They
    // return below as u and v.
    const QORMathPointf a = Point(), b = Point(), c = Point(), hit = a + (b - a) * 0.2f + (c - a) * 0.3f;
    QORMathVectorf normal;
    float offset, t, u, v;
    CalculateParametricPlane(a, b, c, normal, offset);
    // Twice the normal outweighs the random unit vector, so the line is never parallel to the
    // plane and runs towards its positive side. Three steps back from the hit, the origin is on
    // the negative side and t is 3.
    const QORMathDirectionf unit(normal), direction(unit * 2 + Direction());
    const QORMathPointf origin = hit - direction * 3;
    EXPECT_EQ(WhichSideOfPlane(origin, normal, offset), -1);
    QORMathPointf first, second;
    int parallel, inPlane;
    IntersectLineAndPlane(origin, direction, normal, offset, first, t, parallel, inPlane);
    ASSERT_EQ(QORInterPlnLn(origin, direction, a, unit, second), 0);
    EXPECT_TRUE(!parallel && IsIdenticalPoint(first, hit, 1e-3f) && IsIdenticalPoint(second, hit, 1e-3f));
    ASSERT_TRUE(QORVisIntersectLineTrianglef(origin, direction, a, b, c, &t, &u, &v));
    EXPECT_TRUE(IsIdenticalPoint({t, u, v}, {3, 0.2f, 0.3f}, 1e-3f));
  }
  QORMathPointf out;
  EXPECT_EQ(QORInterPlnLn(QORMathPointf(), {1, 0, 0}, {}, {0, 0, 1}, out), 1);
  EXPECT_EQ(QORInterPlnLn(QORMathPointf(0, 0, 1), {1, 0, 0}, {}, {0, 0, 1}, out), 2);
}

// The square lies in z = 0. The first triangle crosses that plane from x = 0 to 3 and is cut at
// the square's edge, 2. The others pass through two corners, have an edge in the plane, touch it
// with one corner, cross it outside the square, or lie in it; the last three give no segment.
TEST_F(Measures, PolygonsShareASegmentAlsoThroughTheirCorners) {
  const QORMathPointf square[] = {{-2, -2, 0}, {2, -2, 0}, {2, 2, 0}, {-2, 2, 0}};
  const struct {
    std::vector<QORMathPointf> polygon;
    float low, high;  // equal for no segment
  } cases[] = {
      {{{0, 0, -1}, {6, 0, -1}, {0, 0, 1}}, 0, 2}, {{{0, 0, -1}, {1, 0, 0}, {0, 0, 1}, {-1, 0, 0}}, -1, 1},
      {{{-1, 0, 0}, {1, 0, 0}, {0, 0, 1}}, -1, 1}, {{{0, 0, 0}, {1, 0, 1}, {-1, 0, 1}}, 0, 0},
      {{{3, 0, -1}, {6, 0, -1}, {3, 0, 1}}, 0, 0}, {{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, 0, 0}};
  for (const auto& [polygon, low, high] : cases) {
    const int count = static_cast<int>(polygon.size());
    for (const bool swapped : {false, true}) {
      QORMathPointf from, to;
      EXPECT_EQ(swapped ? IntersectPolygones(polygon.data(), square, count, 4, from, to)
                        : IntersectPolygones(square, polygon.data(), 4, count, from, to),
                low != high);
      // Which end comes first isn't laid down, so they are sorted by x before the comparison.
      if (to.x < from.x) std::swap(from, to);
      EXPECT_TRUE(IsIdenticalPoint(from, {low, 0, 0}, 1e-5f) && IsIdenticalPoint(to, {high, 0, 0}, 1e-5f));
    }
  }
}

TEST_F(Measures, ATriangleOfAStripOrFanAnswersAsOnItsOwn) {
  const float center[] = {1, 0, 0}, axes[] = {0, 1, 0, -1, 0, 0, 0, 0, 1}, half[] = {1, 2, 1};
  for (const int isStrip : {0, 1}) {
    // The state lives through the whole sequence, so something kept from one triangle too long
    // would show as a difference from the plain function.
    QORTriangleBoxState state{.isStrip = isStrip};
    QORMathPointf corners[] = {{4, 4, 4}, Point(), Point()};
    for (int i = 0; i < 200; ++i) {
      EXPECT_EQ(QORIntersectTriangleBoxCached(center, axes, half, &corners->x, nullptr, 0, &state),
                QORIntersectTriangleBox(center, axes, half, &corners->x, nullptr, 0));
      // A strip drops its oldest corner, while a fan keeps its first one and replaces only the
      // second.
      if (isStrip) corners[0] = corners[1];
      corners[1] = std::exchange(corners[2], Point());
    }
  }
}

TEST_F(Measures, RotationsComeBackFromTheirQuaternionsAlsoHalfTurns) {
  for (int i = 0; i < 1000; ++i) {
    // Even rounds turn by pi. The cosine of half that angle is almost 0, so the other parts can't
    // be recovered by dividing by it.
    const QOR4x4Matrix matrix = Turn(Direction(), i % 2 ? Number() : static_cast<float>(QORPI), Point());
    float placement[7];
    QOR4x4MatrixToQuaternion(matrix, placement);
    // A quaternion and its negative mean the same rotation; the one with a cosine of at least 0 is
    // chosen.
    EXPECT_GE(placement[6], 0);
    QOR4x4Matrix back;
    QuaternionToQOR4x4Matrix(placement, back);
    for (int k = 0; k < 16; ++k) ASSERT_NEAR(back.GetElements()[k], matrix.GetElements()[k], 1e-5);
  }
  // Not of length 1 on purpose: 2 and 2 are normalised in place to the root of 0.5 each, a quarter
  // turn. Four zeros have no direction and give 0.
  float quarter[] = {0, 0, 2, 2}, none[4] = {}, angle;
  QORMathVectorf axis;
  ASSERT_EQ(QuaternionToRotation(quarter, axis, angle), 1);
  EXPECT_TRUE(IsIdenticalPoint(Turn(axis, angle, {}) * QORMathPointf(1, 0, 0), {0, 1, 0}, 1e-5f));
  EXPECT_FLOAT_EQ(quarter[3], std::sqrt(0.5f));
  EXPECT_EQ(QuaternionToRotation(none, axis, angle), 0);
}

TEST_F(Measures, ThePrincipalFrameOfATurnedBoxRunsAlongItsEdges) {
  const QOR4x4Matrix placement = Turn(Direction(), 1, {100, 200, 300});
  std::vector<QORMathPointf> corners;
  // The three bits of i choose the signs, which gives the eight corners of a box with the half
  // edges 4, 2 and 1.
  for (int i = 0; i < 8; ++i)
    corners.push_back(placement * QORMathPointf(i & 1 ? 4 : -4, i & 2 ? 2 : -2, i & 4 ? 1 : -1));
  QOR4x4Matrix frame;
  double* values = nullptr;
  int count = 0;
  EXPECT_EQ(ComputeEigen3DCoordinateSystem(&corners[0].x, 1, frame, values, count), E_FAIL);
  ASSERT_EQ(ComputeEigen3DCoordinateSystem(&corners[0].x, 8, frame, values, count), S_OK);
  // The array comes from the function and belongs to the caller, who must delete it as an array.
  const std::unique_ptr<double[]> owned(values);
  // The values go with the squares of the extents, largest first: 16 to 1.
  EXPECT_NEAR(values[0] / values[2], 16, 0.01);
  // A determinant of 1 rather than -1 means the axes form a right-handed frame.
  EXPECT_NEAR(frame.GetDeterminant(), 1, 1e-5);
  // An axis may point either way along its edge, so only magnitudes are compared.
  for (int k = 0; k < 16; ++k)
    EXPECT_NEAR(std::abs(frame.GetElements()[k]), std::abs(placement.GetElements()[k]), 1e-3);
}

// The side of a cylinder about z, with the angle and the height as texture coordinates.
class Tangents : public testing::Test {
 protected:
  static constexpr int Count = 40;

  Tangents() {
    for (int i = 0; i < Count; ++i) {
      // The integer division gives two successive vertices one angle, with heights 0 and 1. Their
      // order is therefore already that of a triangle strip.
      const float angle = i / 2 * 0.02f, height = i % 2;
      vertices[i] = {{std::cos(angle), std::sin(angle), height}, {angle, height}, {}, {}};
    }
  }
  HRESULT Compute(const std::vector<uint16_t>& indices, uint32_t kind) {
    const QORComputeTangentSpace::Geometry geometry{indices.data(), VisDataType_UInt16,
                                                    static_cast<uint32_t>(indices.size()), kind};
    return QORComputeTangentSpace::Compute(positions, positions, textures, &geometry, 1, tangents, binormals);
  }
  int CountWritten() const {
    // Tangents start as zero, so a length above 0 marks a vertex that a computation has reached.
    return std::count_if(vertices, vertices + Count, [](const Vertex& v) { return v.tangent.Norm() > 0; });
  }

  struct Vertex {
    QORMathPointf position;
    float texture[2];
    QORMathVectorf tangent, binormal;
  } vertices[Count];
  // The descriptions point into the vertices above, tangents and binormals included, so the
  // results land beside their positions.
  QORComputeTangentSpace::Attribute positions{&vertices->position, VisDataType_Float, 3, sizeof(Vertex)},
      textures{vertices->texture, VisDataType_Float, 2, sizeof(Vertex)},
      tangents{&vertices->tangent, VisDataType_Float, 3, sizeof(Vertex)},
      binormals{&vertices->binormal, VisDataType_Float, 3, sizeof(Vertex)};
};

TEST_F(Tangents, RunAroundAndAlongACylinder) {
  std::vector<uint16_t> strip;
  for (uint16_t i = 0; i < Count; ++i) strip.push_back(i);
  ASSERT_EQ(Compute(strip, VisDrawType_TriangleStrip), S_OK);
  for (const Vertex& v : vertices) {
    // The first texture coordinate is the angle, so the tangent runs around the cylinder. The
    // facets are chords of 0.02 radians, which is why the match isn't exact.
    EXPECT_LT((v.tangent - QORMathVectorf(-v.position.y, v.position.x, 0)).Norm(), 0.02);
    EXPECT_LT((v.binormal - QORMathVectorf(0, 0, 1)).Norm(), 1e-4);
  }
}

TEST_F(Tangents, RestartMarksAreNeverVertices) {
  constexpr uint16_t Restart = 65535;
  // Only the fans 0, 1, 2 and 4, 5, 6, 7 hold triangles, together 7 vertices. A lone 3 and the
  // pair 8, 9 are too short. Taken as a vertex, a mark would read far beyond the 40 present.
  ASSERT_EQ(Compute({Restart, 0, 1, 2, Restart, Restart, 3, Restart, 4, 5, 6, 7, Restart, 8, 9},
                    VisDrawType_TriangleFanRestart),
            S_OK);
  EXPECT_EQ(CountWritten(), 7);
  ASSERT_EQ(Compute({10, 11, 12, 13}, VisDrawType_Triangles), S_OK);
  // The 7 from before plus 10, 11 and 12; vertex 13 is left over from an incomplete triangle.
  EXPECT_EQ(CountWritten(), 10);
}

TEST_F(Tangents, WrongDescriptionsWriteNothing) {
  EXPECT_EQ(Compute({0, 1, 2}, VisDrawType_Lines), E_INVALIDARG);
  ReportCapture reports;
  // 6 isn't a multiple of the size of a float, so the writes would fall between two elements. This
  // gets reported, unlike a wrong kind of primitive.
  tangents.stride = 6;
  EXPECT_EQ(Compute({0, 1, 2}, VisDrawType_Triangles), E_FAIL);
  EXPECT_EQ(reports.Texts(), std::vector<std::string>{"strideTan % sizeof(DataType) == 0"});
  textures.format = VisDataType_Floatx2;
  // The stride is still 6, but the texture format decides the result here.
  EXPECT_EQ(Compute({0, 1, 2}, VisDrawType_Triangles), E_INVALIDARG);
  EXPECT_EQ(CountWritten(), 0);
}

}  // namespace
