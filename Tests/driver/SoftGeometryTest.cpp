/*
 * Draws single triangles and lines through SoftGeometry into a raster of 100 by 100 pixels and
 * compares chosen pixels with places worked out by hand. The fixture sets a perspective view, no
 * light and white colours, and a test changes what it needs before it draws. Shapes are taken
 * through model, view and projection, cut where they pass the eye or a plane, and then filled or
 * outlined. Tests with planes call SetPlanes() before SetModel().
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

#include "mesh/QORViz3DFace.h"
#include "primitives/QORGPTypes.h"
#include "raster/SoftGeometry.h"
#include "raster/SoftHeadlight.h"

namespace {

constexpr int Size = 100;
constexpr uint32_t White = 0xFFFFFFFF, Black = 0xFF000000;

// The eye in the origin looks along -z at a right angle; near 1, far 100.
SoftMatrix MakePerspective() {
  SoftMatrix matrix;
  matrix.m[2][2] = -101.0 / 99;
  matrix.m[2][3] = -1;
  matrix.m[3][2] = -200.0 / 99;
  matrix.m[3][3] = 0;
  return matrix;
}

class Geometry : public testing::Test {
 protected:
  Geometry() {
    geometry.SetView(SoftMatrix(), MakePerspective(), {0, 0, Size, Size});
    geometry.SetLit(false);
    geometry.SetFaceColor(White);
    geometry.SetLineColor(White);
  }
  // With this view a point lands in column 50 + 50 * x / -z and row 50 - 50 * y / -z: (1, -1, -2)
  // is at column 75 and row 75. The places expected below follow from that.
  uint32_t At(int x, int y) const { return raster.GetColors()[y * Size + x]; }

  SoftRaster raster{Size, Size};
  SoftGeometry geometry{raster};
};

}  // namespace

// A floor one unit below the eye reaches from behind it to the horizon.
TEST_F(Geometry, CutsFacesThatPassTheEye) {
  const float a[] = {-1000, -1, 500}, b[] = {1000, -1, 500}, c[] = {0, -1, -5000};
  geometry.DrawTriangle(a, b, c);
  for (int x = 0; x < Size; ++x) {
    EXPECT_EQ(At(x, 48), Black);
    EXPECT_EQ(At(x, 52), White) << x;
    EXPECT_EQ(At(x, 99), White) << x;
  }
}

TEST_F(Geometry, CutsLinesThatPassTheEye) {
  const float points[] = {0, -1, 50, 0, -1, -99};
  geometry.DrawLine(points, 2, 1);
  EXPECT_EQ(At(50, 99), White);
  EXPECT_EQ(At(50, 60), White);
  EXPECT_EQ(At(50, 40), Black);
}

// The line passes the eye, or ends before it; its vertices may have colours.
TEST_F(Geometry, DashesBehindAVeryShortSegmentRunStraight) {
  struct Colors final : SoftShader {
    void Shade(const SoftTriangle&, int, int, int, uint32_t*) const override {}
  };
  const Colors colors;
  const SoftShader* const shaders[] = {nullptr, &colors};
  SoftRaster::LineStyle dashed;
  dashed.pattern = 0xF0F0;
  geometry.SetLineStyle(dashed);
  for (const float z : {2.f, -1.1f})
    for (const SoftShader* const shader : shaders) {
      raster.Clear(Black);
      // Puts the end on one line with the point before it for either z: x = -0.01 * z and y = -2.7
      // * z - 3.6 also hold for (0.02, 1.8, -2). That line projects to column 50.5, so white
      // pixels belong in column 50.
      const float x = -0.01f * z, y = -2.7f * z - 3.6f;
      const float points[] = {0.052f, 1.8f, -2, 0.02f, 1.8f, -2, x, y, z, x, y, z};
      geometry.DrawLine(
          points, 4, 4, QORLineOpen, [](int i) { return static_cast<size_t>(i); }, shader);
      int straight = 0, beside = 0;
      for (int row = 0; row < Size; ++row)
        for (int column = 0; column < Size; ++column)
          (column == 50 ? straight : beside) += At(column, row) == White;
      EXPECT_GT(straight, 20) << z;
      EXPECT_EQ(beside, 0) << z;
    }
}

TEST_F(Geometry, DashesBehindAVeryShortSegmentStayWhenTheLineIsCut) {
  const float points[] = {-1.864f, 0.01f, -2, -1.9f, 0.01f, -2, 1.9f, 0.01f, -2, 1.9f, 1, -2};  // 0.9 pixels
  SoftRaster::LineStyle dashed;
  dashed.pattern = 0xF0F0;
  geometry.SetLineStyle(dashed);
  geometry.DrawLine(points, 4, QORLineOpen);
  uint32_t whole[Size];
  for (int x = 0; x < Size; ++x) whole[x] = At(x, 49);
  EXPECT_GT(std::ranges::count(whole, White), 40);
  raster.Clear(Black);
  const SoftGeometry::Plane plane{{-1, 0, 0, 1}};  // x <= 1
  geometry.SetPlanes(&plane, 1);
  geometry.SetModel(SoftMatrix());
  geometry.DrawLine(points, 4, QORLineOpen);
  // The plane x = 1 is seen at column 75. Before it the dashes must be where the whole line had
  // them, so the cut may not restart the pattern.
  for (int x = 0; x < 75; ++x) EXPECT_EQ(At(x, 49), whole[x]) << x;
  EXPECT_EQ(At(80, 49), Black);
}

// The planes stay where they are when the model moves.
TEST_F(Geometry, CutsAtPlanes) {
  const SoftGeometry::Plane planes[] = {{{1, 0, 0, 0}}, {{0, 1, 0, 1}}};  // x >= 0, y >= -1
  geometry.SetPlanes(planes, 2);
  SoftMatrix away;
  away.m[3][2] = -2;
  for (const double shift : {0.0, 0.5}) {
    raster.Clear(Black);
    away.m[3][0] = shift;
    geometry.SetModel(away);
    const float a[] = {-9, -9, 0}, b[] = {9, -9, 0}, c[] = {0, 20, 0};
    geometry.DrawTriangle(a, b, c);
    // At a distance of 2 the planes show at column 50 and row 75, for both shifts of the triangle.
    EXPECT_EQ(At(48, 50), Black);
    EXPECT_EQ(At(51, 50), White);
    EXPECT_EQ(At(70, 73), White);
    EXPECT_EQ(At(70, 77), Black);
  }
}

// Vertices that lie so far apart in their array share a place once they are projected.
TEST_F(Geometry, DrawsTrianglesOfLargeArrays) {
  constexpr uint32_t Numbers[] = {0, 1 << 16, 2 << 16};
  constexpr float Corners[3][3] = {{-9, -5.1f, -10}, {9, -5.1f, -10}, {0, 9, -10}};
  std::vector<float> points(3 * (Numbers[2] + 1));
  for (int i = 0; i < 3; ++i) std::ranges::copy(Corners[i], &points[3 * Numbers[i]]);
  QORViz3DFaceView face = SoftGeometry::GetTriangle();
  face.indices[QORViz3DFaceView::Triangles] = Numbers;
  // Outlined goes first, because the picture is not cleared in between and a filled face would
  // leave (50, 60) white.
  for (const bool isOutlined : {true, false}) {
    geometry.SetOutlined(isOutlined);
    geometry.DrawFace(points.data(), points.size() / 3, nullptr, 0, face);
    EXPECT_EQ(At(50, 75), White);
    EXPECT_EQ(At(50, 60), isOutlined ? Black : White);
  }
}

TEST_F(Geometry, OutlinesBothSidesFromACornerThatAPlaneKeeps) {
  const SoftGeometry::Plane plane{{1, 0, 0, 0}};
  geometry.SetPlanes(&plane, 1);
  geometry.SetModel(SoftMatrix());
  geometry.SetOutlined(true);
  const float a[] = {1, 0, -2}, b[] = {-1, 1, -2}, c[] = {-1, -1, -2};
  geometry.DrawTriangle(a, b, c);
  for (const int y : {43, 56}) EXPECT_EQ(At(62, y), White) << y;
}

// A scaling that changes angles must not turn the normals like directions.
TEST_F(Geometry, LightsUnderAnyMatrix) {
  SoftSurface surface;
  std::fill_n(surface.diffuse, 3, 1.0f);
  geometry.SetLit(true);
  geometry.SetSurface(surface);
  SoftMatrix flat;
  flat.m[0][0] = 0.25;
  flat.m[3][2] = -3;
  geometry.SetModel(flat);
  // In the model the face is turned by 45 degrees, in the view by much more.
  const float a[] = {-4, -2, 4}, b[] = {4, -2, -4}, c[] = {0, 4, 0};
  geometry.DrawTriangle(a, b, c);
  // The model normal (1, 0, 1) has to be divided by the scaling, x by 0.25, which gives (4, 0, 1).
  // Multiplied like a direction it would be (0.25, 0, 1).
  EXPECT_NEAR(At(50, 50) & 0xFF,
              255 * SoftHeadlight::GetBrightness(SoftLanes::Normalize(SoftLanes::Floats{4, 0, 1, 0})), 2);
}

TEST_F(Geometry, WhatIsNoNumberIsBlack) {
  SoftSurface surface;
  surface.ambient[0] = NAN;
  surface.ambient[1] = INFINITY;
  // What is not a number becomes 0, and infinity the full 255.
  EXPECT_EQ(surface.GetColor(1), 0xFF00FF00);
  geometry.SetLit(true);
  const float a[] = {-1, -1, -3}, b[] = {3.4e38f, 0, -3}, c[] = {0, 3.4e38f, -3};
  geometry.DrawTriangle(a, b, c);
  EXPECT_EQ(At(60, 40), Black);
}

TEST_F(Geometry, DashesSidesAlikeWhicheverWayTrianglesGoAround) {
  geometry.SetOutlined(true);
  geometry.SetLineStyle({.pattern = 0x00FF});
  const float a[] = {-2, -2, -3}, b[] = {2, -1, -3}, c[] = {0, 2, -3};
  geometry.DrawTriangle(a, b, c);
  const std::vector<uint32_t> first(raster.GetColors(), raster.GetColors() + Size * Size);
  EXPECT_GT(std::ranges::count(first, White), 50);
  // The raster is not cleared before this: dashes counted from the other end would fill gaps of
  // the first picture and be seen.
  geometry.DrawTriangle(b, a, c);
  EXPECT_TRUE(std::ranges::equal(first, std::span(raster.GetColors(), Size * Size)));
}

TEST_F(Geometry, ShowsLinesOnFacesThatTheFarPlaneCuts) {
  geometry.SetFaceColor(Black);
  const float a[] = {-1, -1, -2}, b[] = {9, -9, -20}, c[] = {50, 200, -300};
  geometry.DrawTriangle(a, b, c);
  // Starts halfway between a and b and ends in c, so it lies in the face. The far plane cuts both;
  // the line then runs from row 72 to about row 21, which leaves little room for gaps when more
  // than 50 rows must show white.
  const float along[] = {4, -5, -11, 50, 200, -300};
  geometry.DrawLine(along, 2, QORLineOpen);
  int seen = 0;
  for (int y = 0; y < Size; ++y)
    seen += std::count(&raster.GetColors()[y * Size], &raster.GetColors()[(y + 1) * Size], White) != 0;
  EXPECT_GT(seen, 50);
}
