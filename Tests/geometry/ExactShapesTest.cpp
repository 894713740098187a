/*
 * Checks normals and tangents computed from the equations of planes, cylinders, spheres, tori,
 * circles and lines, then a collector that stores rings of cylinder normals for reuse. One point
 * is put to all four surfaces, so the expected values differ by the shape alone. The collector
 * hands out indices, and the tests tell a shared ring from a new one by whether a known index
 * comes back.
 */
#include <gtest/gtest.h>
#include <random>

#include "System/QORHolder.h"
#include "shapes/QORCylinderNormalCollector.h"
#include "surfacic/QORUVGeometry.h"

namespace {

bool IsNear(const float* values, const QORMathVectorf& expected) {
  return (QORMathVectorf(values) - expected).Norm() < 1e-5f;
}

TEST(UVGeometry, GivesExactNormalsAndTangents) {
  const QORMathPointf center(1, 1, 1);
  const QORMathDirectionf up(0, 0, 1);
  const QORUVPlane plane(0, 3, 4, -10);
  const QORUVCylinder cylinder(center, up, 3);
  const QORUVSphere sphere(center, up, 5);
  // The ring lies 6 from the centre and the tube has radius 5: seen from (4, 1, 5), the nearest
  // point of the ring is (7, 1, 1), which gives (-3, 0, 4) / 5.
  const QORUVTore torus(center, up, 5, 6);
  const float point[] = {4, 1, 5};
  float out[3];
  const std::pair<const QORUVGeometry*, QORMathVectorf> normals[] = {{&plane, {0, 0.6f, 0.8f}},
                                                                     {&cylinder, {1, 0, 0}},
                                                                     {&sphere, {0.6f, 0, 0.8f}},
                                                                     {&torus, {-0.6f, 0, 0.8f}}};
  for (const auto& [shape, normal] : normals) {
    EXPECT_TRUE(shape->ComputeNormals(point, 1, out) == S_OK && IsNear(out, normal));
    EXPECT_EQ(shape->ComputeTangents(point, 1, out), E_NOTIMPL);
  }
  // From the centre every point of the ring is equally far, so there is no normal to give.
  EXPECT_EQ(torus.ComputeNormal(&center.x, out), E_FAIL);
  EXPECT_TRUE(QORUVCircle(center, up, 3).ComputeTangent(point, out) == S_OK && IsNear(out, {0, 1, 0}));

  QORMathPoint origin;
  QORMathDirection u, v, w;
  ASSERT_EQ(plane.GetAxisSystem(origin, u, v, w), S_OK);
  // The plane is 3y + 4z = 10 with a normal of length 5, so it passes the origin at distance 2, at
  // 2 * (0, 0.6, 0.8).
  EXPECT_LT(origin.DistanceTo({0, 1.2, 1.6}), 1e-9);
  EXPECT_LT(((u ^ v) - QORMathVector(0, 0.6, 0.8)).Norm(), 1e-9);
}

TEST(UVGeometry, ALineThatOnlySaysStraightFollowsItsPoints) {
  const float vertices[] = {0, 5, 0, 9, 9, 9, 0, 1, 0};
  // The numbers skip the vertex (9, 9, 9); from (0, 5, 0) to (0, 1, 0) the direction is -y.
  const uint8_t numbers[] = {0, 2};
  float out[6];
  ASSERT_EQ(QORUVLine().ComputeTangents(0, 1, numbers, vertices, 2, out), S_OK);
  EXPECT_TRUE(IsNear(out, {0, -1, 0}) && IsNear(out + 3, {0, -1, 0}));
  // A single point gives no direction.
  EXPECT_EQ(QORUVLine().ComputeTangents(vertices, 1, out), E_FAIL);
}

TEST(UVGeometry, ACylinderIsNoCircleAndACopyCountsOnItsOwn) {
  const QORHolder<QORUVGeometry> shape(new QORUVCylinder({}, {1, 0, 0}, 2));
  EXPECT_EQ(shape->GetCircle(), nullptr);
  QORUVCylinder* const cylinder = shape->GetCylinder();
  // The copy starts with a count of its own, so one release ends it and the original is untouched.
  EXPECT_EQ((new QORUVCylinder(*cylinder))->Release(), 0u);
  // Gives back the reference obtained from GetCylinder; the one left is the holder's.
  EXPECT_EQ(cylinder->Release(), 1u);
}

TEST(CylinderNormals, AreSharedByOppositeAxesAndTurnTheSameWay) {
  const float up[] = {0, 0, 1}, down[] = {0, 0, -1}, u[] = {2, 0, 0}, v[] = {0, 3, 0};
  QORCylinderNormalCollector collector;
  EXPECT_EQ(collector.AddNormalSet(up, u, v, 8), 0);
  EXPECT_EQ(collector.AddNormalSet(down, u, v, 8), 0);
  EXPECT_EQ(collector.AddNormalSet(down, u, v, 16), 1);
  // Normal 2 of 8 is a quarter turn from u. The opposite axis received this same ring, so it turns
  // about the axis given first.
  EXPECT_TRUE(IsNear(collector.GetNormalSet(0) + 3 * 2, {0, 1, 0}));
  // Created for the downward axis, this ring reaches -y after its quarter, normal 4 of 16.
  EXPECT_TRUE(IsNear(collector.GetNormalSet(1) + 3 * 4, {0, -1, 0}));
  EXPECT_EQ(collector.GetSizeInBytes(0), 368u);
  EXPECT_EQ(collector.GetNormalSet(2), nullptr);
  EXPECT_EQ(collector.AddNormalSet(up, v, u, 8), 2) << "its ring starts elsewhere";
  EXPECT_EQ(collector.GetNormalSet(collector.AddNormalSet(up, u, v, 0)), nullptr);
}

TEST(CylinderNormals, AreFoundAgainForAxesThatAreNearlyTheSame) {
  // A fixed seed repeats the same axes in each run.
  std::mt19937 random(3);
  std::normal_distribution<float> number;
  QORCylinderNormalCollector collector;
  const float u[] = {1, 0, 0};
  for (int i = 0; i < 3000; ++i) {
    const QORMathDirectionf axis(number(random), number(random), number(random));
    const int index = collector.AddNormalSet(&axis.x, u, u, 3);
    float stored[3], unused[3];
    collector.GetVectorBase(index, stored, unused, unused);
    // Takes the stored axis, reverses it and tilts it a little, so both kinds of match are needed
    // at once.
    const QORMathDirectionf nearly(-stored[0] + 4e-4f, -stored[1] - 4e-4f, -stored[2]);
    // An earlier set may be close enough too, so a lower index is fine; a newly made set would get
    // a higher one.
    EXPECT_LE(collector.AddNormalSet(&nearly.x, u, u, 3), index);
  }
}

}  // namespace
