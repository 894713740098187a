/*
 * Checks the way from pen movements to drawable shapes with figures small enough to calculate by
 * hand. Segments are flattened to contours of whole units, contours are sorted into outer ones and
 * holes and then become triangles or closed lines, and pixmaps are shrunk and coloured. The
 * direction in which a contour runs marks it as outer or as a hole.
 */
#include <cmath>
#include <gmock/gmock.h>
#include <random>

#include "Image/QORPixelImage.h"
#include "TriangleArea.h"
#include "outlines/GlyphContours.h"
#include "outlines/GlyphOutlineBuilder.h"
#include "outlines/GlyphPixmap.h"
#include "outlines/GlyphTriangles.h"

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

constexpr float Origin[2] = {}, Identity[4] = {1, 0, 0, 1};

// An outer square runs counterclockwise with y pointing up, a hole clockwise. Both start at (x,
// y), so that a test can recognise a square by its first point.
void AddSquare(GlyphContours& contours, int x, int y, int size, bool isHole) {
  const auto point = [&](int dx, int dy) {
    return GlyphPoint{static_cast<int16_t>(x + dx), static_cast<int16_t>(y + dy)};
  };
  contours.pointCounts.push_back(4);
  contours.points.push_back(point(0, 0));
  contours.points.push_back(isHole ? point(0, size) : point(size, 0));
  contours.points.push_back(point(size, size));
  contours.points.push_back(isHole ? point(size, 0) : point(0, size));
}

TEST(GlyphOutlineBuilder, DividesCurvesAsFarAsNeeded) {
  // Starting at (0, 0), the curve approximates a quarter of the circle around (0, 100) with radius
  // 100.
  const QORMathPoint2Df quarter[] = {{55, 0}, {100, 45}, {100, 100}}, back(0, 0);
  GlyphOutlineBuilder builder;
  builder.BeginContour(back);
  builder.AddSegment(GlyphOutlineBuilder::Curve, quarter);
  builder.AddSegment(GlyphOutlineBuilder::Line, quarter + 2);  // no step at all
  builder.AddSegment(GlyphOutlineBuilder::Line, &back);        // closes by itself
  // With so wide a tolerance just (0, 0) and (100, 100) remain: neither the segment without length
  // nor the return to the start may add a point.
  EXPECT_EQ(builder.Flatten(1000)->points.size(), 2u);
  for (const double tolerance : {10., 2., 0.}) {
    const std::unique_ptr<GlyphContours> contours = builder.Flatten(tolerance);
    EXPECT_EQ(contours->pointCounts[0], std::ssize(contours->points));
    for (size_t i = 1; i < contours->points.size(); ++i) {
      const GlyphPoint a = contours->points[i - 1], b = contours->points[i];
      // A chord is farthest from its curve near its middle. The 2 units on top leave room for
      // rounding to whole units, even at tolerance 0.
      const double middle = std::hypot((a.x + b.x) / 2., 100 - (a.y + b.y) / 2.);
      EXPECT_NEAR(middle, 100, tolerance + 2) << "near the circle";
    }
  }
}

TEST(GlyphOutlineBuilder, KeepsBothBendsOfAnS) {
  // Here y is 420 * t * (1 - t) * (1 - 2t), which peaks at about 40 and -40. The curve crosses its
  // chord at t = 0.5, so testing the middle alone would take it for a straight line.
  const QORMathPoint2Df curve[] = {{100, 140}, {200, -140}, {300, 0}};
  GlyphOutlineBuilder builder;
  builder.BeginContour({0, 0});
  builder.AddSegment(GlyphOutlineBuilder::Curve, curve);
  const auto [lowest, highest] = std::ranges::minmax(builder.Flatten(2)->points, {}, &GlyphPoint::y);
  EXPECT_NEAR(lowest.y, -40, 3);
  EXPECT_NEAR(highest.y, 40, 3);
}

TEST(GlyphContours, PutsHolesBehindTheirContour) {
  GlyphContours contours;
  // This hole lies within the outer squares at 0 and at 30 and has to follow the inner one, 30.
  // The hole at 500 lies in neither and goes last.
  AddSquare(contours, 40, 40, 10, true);
  AddSquare(contours, 0, 0, 100, false);
  AddSquare(contours, 30, 30, 30, false);
  AddSquare(contours, 500, 0, 5, true);
  AddSquare(contours, 10, 10, 80, true);
  contours.ComputeOrientations();
  contours.GroupHoles();
  std::vector<int> starts;
  for (size_t i = 0; i < contours.points.size(); i += 4) starts.push_back(contours.points[i].x);
  EXPECT_THAT(starts, ElementsAre(0, 10, 30, 40, 500));
  EXPECT_THAT(contours.isOuter, ElementsAre(true, false, true, false, false));

  // Also when most corners point inwards.
  GlyphContours star;
  for (int i = 0; i < 16; ++i) {
    const double angle = i * 0.3926990816987, radius = i % 2 ? 20 : 100;
    star.points.push_back(
        {static_cast<int16_t>(radius * std::cos(angle)), static_cast<int16_t>(radius * std::sin(angle))});
  }
  star.pointCounts = {16};
  star.ComputeOrientations();
  EXPECT_TRUE(star.isOuter[0]);
}

TEST(GlyphTriangles, FillWhatTheContoursEnclose) {
  GlyphContours contours;
  AddSquare(contours, 0, 0, 100, false);
  AddSquare(contours, 20, 20, 40, true);
  AddSquare(contours, 80, 80, 40, false);  // strokes of a letter may overlap
  QOR2DGeomTextTriPrimitiveList list;
  const std::unique_ptr<GlyphTriangles> triangles = contours.Triangulate();
  triangles->AddTriangles(Origin, Identity, list);
  // This is 9600, as the overlap from 80 to 100 counts once. Doubling both axes makes the second
  // copy four times as large, hence five areas in the list.
  const double area = 100 * 100 - 40 * 40 + 40 * 40 - 20 * 20;
  EXPECT_NEAR(GetArea(list), area, 1);
  constexpr float offset[] = {7, 5}, doubled[] = {2, 0, 0, 2};
  triangles->AddTriangles(offset, doubled, list);
  EXPECT_NEAR(GetArea(list), 5 * area, 5) << "behind what was there";
  list.Free();
}

// Of a damaged font: it would take minutes.
TEST(GlyphTriangles, DoNotFillTangles) {
  GlyphContours contours;
  std::minstd_rand random;
  for (int i = 0; i < 3000; ++i) {
    const auto x = static_cast<int16_t>(random() % 2000), y = static_cast<int16_t>(random() % 2000);
    contours.points.push_back({x, y});
  }
  contours.pointCounts = {3000};
  EXPECT_EQ(contours.Triangulate()->list.primitiveCount, 0);
}

TEST(GlyphContours, BecomeClosedLines) {
  GlyphContours contours;
  AddSquare(contours, 0, 0, 10, false);
  QOR2DGeomTextPolylineList list;
  constexpr float offset[] = {100, 0};
  contours.AddPolylines(Origin, Identity, list);
  contours.AddPolylines(offset, Identity, list);
  EXPECT_THAT(std::vector<int>(list.polylinePointCounts, list.polylinePointCounts + list.polylineCount),
              ElementsAre(5, 5));
  // Each line has five points, the first one repeated, so the second line starts at float 5 * 2 =
  // 10.
  EXPECT_THAT(std::vector<float>(list.points + 10, list.points + 20),
              ElementsAre(100, 0, 110, 0, 110, 10, 100, 10, 100, 0));
  list.Free();
}

// A picture whose columns are covered more and more.
GlyphPixmap MakePixmap() {
  auto* const image = new QORPixelImage(4, 4, L);
  unsigned char* const pixels = image->GetPixelsToModify();
  // The columns hold 0, 40, 80 and 120, so halving the size gives means of 20 and 100.
  for (int i = 0; i < 16; ++i) pixels[i] = static_cast<unsigned char>(i % 4 * 40);
  return {image, 2, 0};
}
constexpr unsigned char Red[] = {255, 0, 0};

TEST(GlyphPixmap, ShrinksToTheMeanCoverage) {
  const GlyphPixmap glyph = MakePixmap();
  QOR2DGeomTextPixmapList list;
  AddGlyphPixmapToList(glyph, 0.5f, Red, list);
  const QORPixelImage& image = *list.entries[0].image;
  EXPECT_THAT(std::vector<unsigned char>(image.GetPixelsToRead(), image.GetPixelsToRead() + 16),
              ElementsAreArray({255, 0, 0, 20, 255, 0, 0, 100, 255, 0, 0, 20, 255, 0, 0, 100}));
  EXPECT_EQ(list.entries[0].anchorX, 1);
  list.Free();
}

TEST(GlyphPixmap, IsDrawnIntoTheTextsPicture) {
  const GlyphPixmap glyph = MakePixmap();
  QOR2DGeomTextPixmap text;
  text.image = new QORPixelImage(3, 1, RGBA);
  // The anchor shrinks from 2 to 1, so the glyph covers pixels 0 and 1, then 1 and 2, and at 50
  // none. Pixel 1 gets 100 first and 20 later, and must stay at 100.
  for (const float x : {1.f, 2.f, 50.f}) {
    const float position[] = {x, 0};
    PlaceGlyphsForShow2DText(glyph, position, 0.5f, Red, text);
  }
  std::vector<int> coverage;
  for (int i = 0; i < 3; ++i) coverage.push_back(text.image->GetPixelsToRead()[4 * i + 3]);
  EXPECT_THAT(coverage, ElementsAre(20, 100, 100)) << "the greater one counts";
  text.Clear();
}

}  // namespace
