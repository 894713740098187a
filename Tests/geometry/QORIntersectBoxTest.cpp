/*
 * Checks that a box is recognised from its six face planes, and that triangles, polylines, strips
 * and fans are found to touch it or not. The fixture builds a turned and shifted box before each
 * test, and the queries then read the centre, axes and half sizes that this produced. Vertices are
 * given along the axes of the box, so the cases read as if it stood upright at the origin with
 * half sizes 1, 2 and 3.
 */
#include <cmath>
#include <cstdint>
#include <gtest/gtest.h>
#include <vector>

#include "geometry/QORIntersectBox.h"

namespace {

// A box of half sizes 1, 2, 3, turned by an angle about Z and moved.
class TurnedBox : public testing::Test {
 protected:
  // The assertion ends a test whose box wasn't recognised, before it queries a centre and axes
  // that were never filled in.
  void SetUp() override { ASSERT_EQ(1, Build(0)); }

  // The shear leans the faces across the first axis.
  int Build(float shear) {
    const float half[] = {1, 2, 3};
    const float directions[3][3] = {{cosine, sine, shear}, {-sine, cosine, 0}, {0, 0, 1}};
    float points[18], normals[18];
    for (int face = 0; face < 6; ++face) {
      const float sign = face % 2 ? -1 : 1;
      for (int c = 0; c < 3; ++c) {
        // Normals of any length.
        normals[3 * face + c] = 5 * sign * directions[face / 2][c];
        // The middle of each face, the faces coming in opposite pairs: face 3 lies 2 down the
        // second axis. Only the first pair takes up the shear, so its normals are then no longer
        // square to the third axis.
        points[3 * face + c] = offset[c] + sign * half[face / 2] * directions[face / 2][c];
      }
    }
    return QORIntersectParallelepipedBox(points, normals, 0, center, axes, halfSizes);
  }

  // A point given along the axes of the box.
  void Add(float u, float v, float w) {
    vertices.push_back(offset[0] + u * cosine - v * sine);
    vertices.push_back(offset[1] + u * sine + v * cosine);
    vertices.push_back(offset[2] + w);
  }
  // Reads the first nine floats, so three vertices must have been added before.
  int Triangle() {
    return QORIntersectTriangleBox(center, axes, halfSizes, vertices.data(), nullptr, 0.001f);
  }
  int Polyline(int segmentsLeftOut) {
    return QORIntersectPolylineBox(center, axes, halfSizes, vertices.data(),
                                   static_cast<int>(vertices.size() / 3), segmentsLeftOut, nullptr, 0, 0,
                                   nullptr, 0);
  }

  const float cosine = std::cos(0.5f), sine = std::sin(0.5f);
  const float offset[3] = {10, 20, 30};
  float center[3], axes[9], halfSizes[3];
  std::vector<float> vertices;
};

TEST_F(TurnedBox, KeepsItsSizeAndRefusesAShearedOne) {
  for (int k = 0; k < 3; ++k) {
    EXPECT_NEAR(offset[k], center[k], 1e-4);
    // The half sizes come back in the order of the face pairs, untouched by the normals' length of
    // 5.
    EXPECT_NEAR(k + 1, halfSizes[k], 1e-4);
  }
  EXPECT_EQ(0, Build(0.2f));
}

TEST_F(TurnedBox, FindsTriangles) {
  const struct {
    const char* what;
    float points[9];
    int expected;
  } cases[] = {
      {"beyond one face", {1.1f, 0, 0, 2, 1, 0, 2, 0, 1}, 0},
      {"a corner inside", {0.9f, 0, 0, 2, 1, 0, 2, 0, 1}, 1},
      {"an edge through", {-2, 0, 0, 2, 0, 0, 0, 9, 0}, 1},
      {"cut by the box, all its edges outside", {-50, -50, 0, 50, -50, 0, 0, 90, 0}, 1},
      {"around the box but passing by", {-50, -50, 3.5f, 50, -50, 3.5f, 0, 90, 3.5f}, 0},
      {"across a corner without touching", {2.5f, 0, 0, 0, 5, 0, 2.5f, 5, 0}, 0},
      {"in the plane of a face", {1, 0, 0, 1, 5, 0, 1, 5, 5}, 1},
  };
  // The triangle across a corner overlaps the box along each of its axes. Only a direction square
  // to its long edge parts them: on that edge x / 2.5 + y / 5 is 1, at the corner (1, 2) just 0.8.
  // The one cut by the box needs a test of its inner area, as no edge comes near.
  for (const auto& triangle : cases) {
    vertices.clear();
    for (int i = 0; i < 9; i += 3) Add(triangle.points[i], triangle.points[i + 1], triangle.points[i + 2]);
    EXPECT_EQ(triangle.expected, Triangle()) << triangle.what;
  }
}

TEST_F(TurnedBox, ClosesPolylinesOnlyWhenAsked) {
  Add(-5, -5, 0);
  Add(-5, 5, 0);
  Add(5, 5, 0);
  // The two open segments run along x = -5 and y = 5, past the box; the closing one from (5, 5) to
  // (-5, -5) goes through its centre.
  EXPECT_EQ(0, Polyline(1));
  EXPECT_EQ(1, Polyline(0));
}

TEST_F(TurnedBox, ReadsIndicesAsFloatOffsets) {
  Add(0, 0, 0);  // inside, but not listed
  for (int i = 0; i < 4; ++i) Add(5.f + i % 2, i, 0);
  Add(0, 0, 0.5f);
  const uint8_t far[] = {3, 6, 9, 12};
  // An index counts floats, not vertices: 3 to 12 are the four vertices at x = 5 or 6, and 15 is
  // the last one, inside the box.
  const uint16_t reaching[] = {3, 6, 9, 15};
  const auto strip = [&](const void* indices, int type) {
    return QORIntersectTriangleStripBox(center, axes, halfSizes, vertices.data(), 4, indices, type, nullptr,
                                        0);
  };
  EXPECT_EQ(0, strip(far, 0));
  EXPECT_EQ(1, strip(reaching, 1));
  // Type 0 reads bytes and 1 reads 16-bit indices; with type 3 the answer is 0 even for the strip
  // that reaches in.
  EXPECT_EQ(0, strip(reaching, 3));
  EXPECT_EQ(1,
            QORIntersectTriangleFanBox(center, axes, halfSizes, vertices.data(), 4, reaching, 1, nullptr, 0));
}

}  // namespace
