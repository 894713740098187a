#include <gtest/gtest.h>
#include <numbers>
#include <random>

#include "geometry/QORPlaneCut.h"

namespace {

using Outline = std::vector<QORPlaneCut::Piece>;

void AddArc(Outline& outline, QORMathPoint center, double radius, double angle, int count) {
  const auto at = [&](int i) {
    const double turn = i == count ? angle : angle * i / count;
    const bool isClosed = i == count && angle == 2 * std::numbers::pi;
    return center + QORMathVector(isClosed ? 1 : std::cos(turn), isClosed ? 0 : std::sin(turn), 0) * radius;
  };
  for (int i = 0; i < count; ++i) outline.push_back({{at(i), at(i + 1)}});
}

void Turn(QORPlaneCut::Piece& piece) {
  std::swap(piece.segment.from, piece.segment.to);
}

bool IsInside(const QORPlaneCut::Rings& rings, double x, double y) {
  int winding = 0;
  for (const auto& [from, to] : rings.segments) {
    if ((from.y <= y) == (to.y <= y)) continue;
    if (std::lerp(from.x, to.x, (y - from.y) / (to.y - from.y)) > x) winding += to.y > from.y ? 1 : -1;
  }
  return QORPlaneCut::IsInside(winding, rings.turnAlike);
}

TEST(QORPlaneCut, OpenSheetsTakeNothingFromTheSolidAroundThem) {
  for (const bool isTurned : {false, true}) {
    Outline outline, sheet;
    AddArc(outline, {}, 3, 2 * std::numbers::pi, 60);
    AddArc(sheet, {}, 1, std::numbers::pi, 16);
    if (isTurned) std::ranges::for_each(sheet, Turn);
    outline.insert(outline.end(), sheet.begin(), sheet.end());
    EXPECT_TRUE(IsInside(QORPlaneCut::CloseGaps(outline), 0, 0.5)) << isTurned;
  }
}

// Else their cap would show over smaller ones within.
TEST(QORPlaneCut, AreasAddUpWhereTrianglesTurnAtRandom) {
  Outline outline;
  for (const double x : {-2, 2}) AddArc(outline, {x, 0, 0}, 1, 2 * std::numbers::pi, 60);
  for (size_t i = 0; i < outline.size(); ++i)
    if (i < outline.size() / 2 ? i % 3 == 0 : i % 3 != 0) Turn(outline[i]);
  const QORPlaneCut::Rings rings = QORPlaneCut::CloseGaps(outline);
  for (const double x : {-2, 2}) EXPECT_TRUE(IsInside(rings, x, 0.1)) << x;
  EXPECT_NEAR(QORPlaneCut::GetArea(rings.segments), 2 * std::numbers::pi, 0.1);
}

// Shells of one mesh may overlap, and a few triangles of each be turned.
TEST(QORPlaneCut, OverlapsStayFilledWhileMostTrianglesTurnAlike) {
  Outline outline;
  for (const double x : {-0.5, 0.5}) AddArc(outline, {x, 0, 0}, 1, 2 * std::numbers::pi, 60);
  for (size_t i = 0; i < outline.size(); i += 5) Turn(outline[i]);
  const QORPlaneCut::Rings rings = QORPlaneCut::CloseGaps(outline);
  for (const double x : {-1, 0, 1}) EXPECT_TRUE(IsInside(rings, x, 0.1)) << x;
}

// The ends of one wall lie nearer to those of the wall across the gap.
TEST(QORPlaneCut, WallsThatStandTwiceLeaveTheGapBetweenThemOpen) {
  Outline outline;
  for (const double x : {0, 3}) {
    const QORMathPoint corners[] = {{x, 0, 0}, {x + 2, 0, 0}, {x + 2, 9, 0}, {x, 9, 0}};
    for (int i = 0; i < 4; ++i) outline.push_back({{corners[i], corners[(i + 1) % 4]}});
  }
  for (const int wall : {1, 7}) outline.push_back(Outline::value_type(outline[wall]));
  const QORPlaneCut::Rings rings = QORPlaneCut::CloseGaps(outline);
  for (const double x : {1., 2.5, 4.}) EXPECT_EQ(IsInside(rings, x, 4), x != 2.5) << x;
}

// Two cones on one circle, in whose triangles its corners lie a little above or below.
TEST(QORPlaneCut, CrackedMeshesAreCutThroughARowOfTheirCorners) {
  constexpr int Count = 24;
  std::mt19937 random(1);
  std::uniform_real_distribution<double> beside(-1e-3, 1e-3);
  const auto at = [&](int i) {
    const double turn = 2 * std::numbers::pi * i / Count;
    return QORMathPoint(std::cos(turn), std::sin(turn), beside(random));
  };
  for (int run = 0; run < 10; ++run) {
    Outline outline;
    const double up[] = {0, 0, 1, 0};
    bool isEntered = false;
    for (int i = 0; i < Count; ++i)
      for (const double top : {1, -1}) {
        const QORMathPoint apex(0, 0, top), from = at(top > 0 ? i : i + 1), to = at(top > 0 ? i + 1 : i);
        isEntered |= QORPlaneCut(up).Cut(&from.x, &to.x, &apex.x,
                                         [&](const QORPlaneCut::Piece& piece) { outline.push_back(piece); });
      }
    EXPECT_TRUE(isEntered);
    EXPECT_NEAR(QORPlaneCut::GetArea(QORPlaneCut::CloseGaps(outline).segments), 3.106, 0.01);
  }
}

// Else the cap would hide its border, and cursors would find none: far from the origin corners only touch.
TEST(QORPlaneCut, TheOutlineLiesInThePlaneThatItsCornersTouch) {
  const double up[] = {0, 0, 1, 0};
  const float a[] = {5000, 0, -3e-4f}, b[] = {5000, 1, 2e-4f}, below[] = {5000, 0, -1};
  int count = 0;
  QORPlaneCut(up).Cut(a, b, below, [&](const QORPlaneCut::Piece& piece) {
    ++count;
    EXPECT_EQ(piece.segment.from.z, 0);
    EXPECT_EQ(piece.segment.to.z, 0);
  });
  EXPECT_EQ(count, 1);
}

// Where each loose end has neighbours as near as its own, few of them may be joined at once.
TEST(QORPlaneCut, ThousandsOfSheetsSideBySideTakeNoTime) {
  Outline outline;
  for (double x = 0; x < 20000; ++x) outline.push_back({{{x, 0, 0}, {x, 50, 0}}});
  EXPECT_GE(QORPlaneCut::CloseGaps(outline).segments.size(), outline.size());
}

}  // namespace
