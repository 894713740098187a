/*
 * Tries geometric helpers around a viewpoint, such as polylines for ellipses and box tests,
 * together with viewpoint callbacks and pick options. The tests feed them simple numbers and
 * compare the results with ones worked out by hand or from a formula. Where something is kept
 * between calls, such as a buffer, a subscription or a default, the order of the calls matters.
 */
#include "Math/QORMathConstant.h"
#include "geometry/QORPredicates.h"
#include "graph/QORSGHelper.h"
#include "picking/QOREPickingAlgo.h"
#include "picking/QORVizPickOptions.h"
#include "render/QOREllipsePolyline.h"
#include "render/RenderFixture.h"
#include "reps/QORVisViewpointUpdate.h"
#include "settings/QORGeomVisuTessParamHelper.h"
#include "support/Stage.h"
#include "viewpoint/QORVizAssymTarget.h"

namespace {

using ViewHelpers = RenderTest;

TEST_F(ViewHelpers, EllipsesKeepToTheSagAndReuseTheirBuffer) {
  QORRepRender render(support);
  float* points = nullptr;
  int capacity = 0;
  const auto sample = [&](float radius1, float radius2, float end, int fixed) {
    return GetPolylinesFormEllipse(render, {1, 2, 3}, radius1, radius2, {1, 0, 0}, {0, 1, 0}, 0, end, fixed,
                                   points, capacity, 0);
  };
  constexpr auto Turn = static_cast<float>(QOR2PI);
  ASSERT_EQ(sample(4, 2, Turn, 1), 402);
  for (int i = 0; i < 402; ++i) {
    // The normal lies along x and the first radius along y, so the squares of (y - 2) / 4 and (z -
    // 3) / 2 must add up to 1.
    EXPECT_NEAR(std::hypot((points[3 * i + 1] - 2) / 4, (points[3 * i + 2] - 3) / 2), 1, 1e-5);
  }
  const float* const buffer = points;
  const int count = sample(100, 0, Turn / 2, 0);
  ASSERT_GT(count, 4);
  EXPECT_EQ(points, buffer);
  EXPECT_TRUE(IsIdenticalPoint(QORMathPointf(points + 3 * (count - 1)), {1, -98, 3}, 1e-3f));
  // The count - 1 chords share half a turn, and each strays from the arc by r * (1 - cos(half its
  // angle)). With 5 points that would be 100 * (1 - cos(pi / 8)), about 7.6.
  EXPECT_LE(100 * (1 - std::cos(QORPI / (count - 1) / 2)),
            QORGeomVisuTessParamHelper::GetComputed3DGeomAccuracy(100, 1));
  // A normal from a cross product, and an axis beside the plane.
  ASSERT_EQ(GetPolylinesFormEllipse(render, {}, 3, 3, {0, 0, 8}, {5, 0, 1}, 0, Turn, 1, points, capacity, 0),
            402);
  for (int i = 0; i < 402; ++i) {
    EXPECT_NEAR(std::hypot(points[3 * i], points[3 * i + 1]), 3, 1e-5);
    EXPECT_NEAR(points[3 * i + 2], 0, 1e-5);
  }
  // Zero radii, an end before the start, NaN and a huge angle are to give no points.
  EXPECT_EQ(sample(0, 0, Turn, 1) + sample(4, 2, -1, 1) + sample(4, 2, NAN, 1) + sample(4, 2, 1e30f, 1), 0);
  delete[] points;
}

TEST_F(ViewHelpers, TheTargetOfASlantedProjectionLiesAtTheFocusDistance) {
  viewpoint.SetFocus(10);
  QORMathPointf target;
  GetVizAssymTarget(viewpoint, target);
  EXPECT_TRUE(IsIdenticalPoint(target, {0, 0, 90}, 1e-3f));
  viewpoint.SetProjectionDirectionAs({1, 0, -2});
  GetVizAssymTarget(viewpoint, target);
  // The direction is stretched until its depth equals the focus distance: (1, 0, -2) times 5 is
  // (5, 0, -10), which leads from z = 100 to z = 90.
  EXPECT_TRUE(IsIdenticalPoint(target, {5, 0, 90}, 1e-3f));
}

TEST(SGHelper, MatricesUpwardPlaceAPointOnceForEachWay) {
  Stage stage;
  QOR3DRep* const leaf = MakeSquare(0, 0, 0, 1, 0);
  QOR3DBagRep* const root = MakeBag(QOR4x4Matrix({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, QORMathVector()),
                                    MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), leaf));
  root->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(2, 0, 0)), leaf));
  stage.Add(root);
  stage.GetViewpoint().SetMain3DViewpoint(1);
  QOR3DBagRep* const top = QORSGHelper::GetRootRep(QORSGHelper::GetMain3DViewpoint(&stage.GetSupport()));
  const std::vector<QOR4x4Matrix> ways = QORSGHelper::GetMatricesUpward(leaf, top);
  ASSERT_EQ(ways.size(), 2u);
  // Each way applies its inner shift first and then the quarter turn of the root, which takes (1,
  // 0, 0) to (0, 1, 0).
  EXPECT_EQ(ways[0] * QORMathPoint(), QORMathPoint(0, 1, 0));
  EXPECT_EQ(ways[1] * QORMathPoint(), QORMathPoint(0, 2, 0));
  EXPECT_TRUE(QORSGHelper::GetMatricesUpward(root, leaf).empty());
}

TEST(SGHelper, BoxesOnAPlaneAreNotOutside) {
  double planes[6][4] = {{}, {0, 3, -4, 10}};
  QORSGHelper::NormalizePlaneEquation(planes[1]);
  EXPECT_DOUBLE_EQ(planes[1][3], 2);
  const double upright[6][4] = {{}, {0, 0, -1, 2}};
  // The nearest corner gives -2 + 2 = 0, which does not count as outside; at z = 2.5 it gives
  // -0.5. The planes left at zero must not reject a box.
  EXPECT_FALSE(QORSGHelper::FastBoxOutsideFrustum(upright, {0.f, 0.f, 2.f}, {1.f, 1.f, 9.f}));
  EXPECT_TRUE(QORSGHelper::FastBoxOutsideFrustum(upright, {0.f, 0.f, 2.5f}, {1.f, 1.f, 9.f}));
}

struct Follower : QORVisViewpointUpdate {
  using QORVisViewpointUpdate::QORVisViewpointUpdate;
  void OnViewpointModified(const QOR3DViewpoint*) override { ++calls; }
  int calls = 0;
};

TEST(ViewpointUpdate, CopiesFollowOnTheirOwnAndOutliveTheViewpoint) {
  auto* const viewpoint = new QOR3DViewpoint;
  auto *const original = new Follower(viewpoint), *const copy = new Follower(*original);
  viewpoint->Modify();
  EXPECT_EQ(copy->calls, 1);
  copy->Destroy();
  viewpoint->Modify();
  EXPECT_EQ(original->calls, 2);
  viewpoint->Release();
  original->Destroy();
}

TEST(PickOptions, DefaultsGiveWayToExplicitValues) {
  QORVizPickOptions options;
  const struct {
    unsigned size;
    int isDefault;
    unsigned expected;
  } steps[] = {{6, 1, 6}, {9, 0, 9}, {5, 1, 9}, {7, 0, 7}, {16384, 0, 7}};
  for (const auto& [size, isDefault, expected] : steps) {
    options.SetPickWindowSize(size, isDefault);
    EXPECT_EQ(options.GetPickWindowSize(), expected);
  }
  QOREPickingAlgo *const algorithm = new QOREPickingAlgo, *kept = nullptr;
  // The pointer kept is still null here, so the third call passes null, which must leave the
  // algorithm in place.
  for (QOREPickingAlgo* const given : {algorithm, algorithm, kept}) options.SetPickingAlgo(given);
  options.GetPickingAlgo(kept);
  EXPECT_TRUE(kept == algorithm && kept->IsPickingPossible());
}

}  // namespace
