/*
 * Picks in small scenes and compares the hits with places worked out by hand. Many cases put reps
 * on a Stage, look at one window through PickCenter or Pick, and read the count, order and place
 * of the paths. Others run a QORPickingRender themselves, to set its options before Draw or to
 * feed it matrices and primitives between BeginDraw and EndDraw. A half size of 0 asks for an
 * exact ray, a larger one for a window that reaches so many pixels each way. Unless a case moves
 * it, the eye is at z 10 and looks down z.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <limits>
#include <thread>

#include "System/QORHostMode.h"
#include "builders/VisStreamlineHelper.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderGP.h"

namespace {

constexpr uint32_t Red = 0xCC3311FF, Blue = 0x2040C0FF;
constexpr float CenterX = Stage::Width / 2.f, CenterY = Stage::Height / 2.f;

Pick PickCenter(Stage& stage, float halfSize = 1) {
  return Pick(stage.GetSupport(), CenterX, CenterY, halfSize);
}

// Indices count floats, not points: 3 is the second point. The optional fan and strip are one run
// each, and an empty one is announced with a count of 0.
QOR3DFaceGP* MakeFace(const std::vector<float>& points, const std::vector<int>& triangles,
                      const std::vector<int>& fan = {}, const std::vector<int>& strip = {}) {
  const int fanLength = static_cast<int>(fan.size()), stripLength = static_cast<int>(strip.size());
  return new QOR3DFaceGP(points.data(), static_cast<int>(points.size()), nullptr, 0, triangles.data(),
                         static_cast<int>(triangles.size() / 3), strip.data(), !strip.empty(), &stripLength,
                         fan.data(), !fan.empty(), &fanLength, nullptr, 0, 0x15, nullptr, nullptr);
}

}  // namespace

TEST(QORPickingRender, TellsWhereAndHowARepWasHit) {
  // Takes x to -2z, y to 2y and z to 2x, then shifts. The ray through the middle meets the rep at
  // (0, -0.125, -0.25): 2 * -0.25 + 0.5 = 0 across, 2 * -0.125 + 0.25 = 0 upwards, and z is 1.
  const QOR4x4Matrix placement(QORMathVector(0, 0, -2), QORMathVector(0, 2, 0), QORMathVector(2, 0, 0),
                               QORMathVector(0.5, 0.25, 1));
  // It faces along x in its frame, and towards the eye in the picture.
  const std::vector<float> points = {0, -1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1};
  Stage stage;
  QOR3DCustomRep* const rep = MakeRep(MakeFace(points, {0, 3, 6, 0, 6, 9}), FaceLook(Red));
  QOR3DBagRep* const bag = MakeBag(placement, rep);
  stage.Add(bag);
  const Pick pick = PickCenter(stage, 0);
  ASSERT_EQ(pick.Count(), 1);
  QORPickPath& hit = *pick.Best();
  EXPECT_EQ(GetLeaf(hit), rep);
  EXPECT_EQ(hit.NextElement(), bag);
  EXPECT_EQ(hit.GetCurrentSubElement(), 0);
  EXPECT_EQ(hit.GetDimension(), 2);
  EXPECT_EQ(hit.GetPriority(), 107);
  EXPECT_EQ(hit.GetViewpoint(), &stage.GetViewpoint());
  // The winding makes +x the front, and the placement turns +x to -z, away from the eye, so the
  // hit comes from behind.
  EXPECT_EQ(hit.IsFrontSide(), 0);
  const QORMathPoint inRep = hit.GetIntersectionPoint(), inRoot = hit.GetGlobalIntersectionPoint();
  EXPECT_NEAR(inRep.DistanceTo(QORMathPoint(0, -0.125, -0.25)), 0, 1e-5);
  EXPECT_NEAR(inRoot.DistanceTo(QORMathPoint(0, 0, 1)), 0, 1e-5);
  const float nearPlane = stage.GetViewpoint().GetNearPlane(), farPlane = stage.GetViewpoint().GetFarPlane();
  // The hit at z 1 is 9 away from the eye at z 10. Depth runs evenly from 0 at the near plane to 1
  // at the far one.
  EXPECT_NEAR(hit.GetDeep(), (9 - nearPlane) / (farPlane - nearPlane), 1e-5);
}

// The camera looks upright at the place where its triangles meet.
TEST(QORPickingRender, AnExactRayPassesThroughNoMesh) {
  const std::vector<float> points = {-2, -1, 0.7f, 1, -1, 0.7f, 1, 2, 0.7f, -2, 2, 0.7f, 0.3f, 0.2f, 0.7f};
  const QORMathVector middle(&points[12]);
  Stage stage(QORProjectionPerspective);
  QOR3DBagRep* const bag = MakeBag(
      QOR4x4Matrix(), MakeRep(MakeFace(points, {0, 3, 12, 3, 6, 12, 6, 9, 12, 9, 0, 12}), FaceLook(Red)));
  stage.Add(bag);
  for (int i = 0; i < 500; ++i) {
    // u, v and w have length 1 and stand at right angles, with a tilt of up to 30 degrees, so each
    // step rounds differently.
    const double c = std::cos(i), s = std::sin(i), k = std::cos(0.1 * i) / 2, d = std::sqrt(1 - k * k);
    const QORMathVector u(c, s, 0), v(-s * d, c * d, k), w(s * k, -c * k, d), place(i, 7, 9);
    // The shift first takes off the turned middle, so the point that all four triangles share
    // lands on place whatever the turn. The camera then looks along -w straight at it.
    bag->SetMatrix(QOR4x4Matrix(u, v, w, place - (u * middle.x + v * middle.y + w * middle.z)));
    stage.GetViewpoint().Set(QORMathPoint() + place + w * 10, QORMathDirectionf(QORMathVectorf(-w)),
                             QORMathDirectionf(QORMathVectorf(v)));
    // The four triangles belong to one element and give one hit. 0 would mean that the ray slipped
    // between them.
    EXPECT_EQ(PickCenter(stage, 0).Count(), 1) << i;
  }
}

TEST(QORPickingRender, WindowsAreExactHoweverDeepTheSceneIs) {
  Stage stage;
  stage.Add(MakeRep(new QOR3DMarkerGP(std::vector{0.f, 0.f, 0.f}.data(), 1, DOT, 1), LineLook(Red)));
  // Two squares 3 million units aside stretch the depth of the scene once the view is tilted. That
  // must not cost precision at the marker.
  for (const float x : {-3e6f, 3e6f})
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(x, 0, 0)), MakeSquare(0, 0, 0, 1, Red)));
  for (int i = 1; i < 20; ++i) {
    const QORMathVectorf sight(std::sin(0.3f * i), std::cos(0.7f * i), std::cos(0.3f * i));
    stage.GetViewpoint().Set(QORMathPoint() - QORMathVector(sight) * 9, QORMathDirectionf(sight), {0, 0, 1});
    for (const float halfSize : {0.f, 2.f, 4.f})
      EXPECT_EQ(Pick(stage.GetSupport(), CenterX + 3, CenterY, halfSize).Count(), halfSize > 3) << i;
  }
}

// Something may throw in the middle of it.
TEST(QORPickingRender, ATraversalMayBeGivenUp) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 1, Red));
  QOR4x4Matrix right(QORMathVectorf(1, 0, 0));
  for (int i = 0; i < 2; ++i) {
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 1, 1, hits);
    for (int j = 0; j < 2; ++j) {
      render.BeginDraw(stage.GetViewpoint());
      render.PushMatrix(right);
      render.GetViewpoint();
    }
  }
  // What the unfinished traversals left behind, with no EndDraw and no PopMatrix, must not change
  // a later pick.
  EXPECT_EQ(PickCenter(stage).Count(), 1);
}

// Bounds of what holds something hidden are the hardest to share.
TEST(QORPickingRender, SeveralThreadsPickInOneWindowWhileItIsDrawn) {
  Stage stage;
  QOR3DBagRep* const onTop = MakeBag(QOR4x4Matrix(), MakeSquare(0, 1, 0, 0.2f, Blue));
  QOR3DRep* const hidden = MakeSquare(1, 1, 0, 0.2f, Blue);
  hidden->SetShowMode(1, 0);
  onTop->AddChild(*hidden);
  stage.GetViewpoint().AddOnTopRep(onTop);
  std::vector<std::thread> threads;
  std::atomic<int> missed = 0;
  for (const float place : {-1.5f, -0.5f, 0.5f, 1.5f}) stage.Add(MakeSquare(place, 0, 0, 0.2f, Red));
  PickCenter(stage);
  for (const float place : {-1.5f, -0.5f, 0.5f, 1.5f})
    threads.emplace_back([&, x = CenterX + place * Stage::PixelsPerUnit] {
      // Every pick must find just the square at its place, as the bag on top lies a unit higher.
      // Misses are only counted here and judged once the threads have joined.
      for (int i = 0; i < 2000; ++i) missed += Pick(stage.GetSupport(), x, CenterY, 1).Count() != 1;
    });
  for (int frame = 0; frame < 100; ++frame) stage.Draw();
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(missed, 0);
}

TEST(QORPickingRender, HitsTheFacesOfHiddenLineDrawings) {
  Stage stage;
  stage.Add(MakeRep(MakeFace({-1, -1, 0, 1, -1, 0, 0, 1, 0}, {0, 3, 6}), FaceLook(Red)));
  const_cast<QORSupport&>(stage.GetSupport()).SetViewMode(QORViewHiddenLines, 1);
  EXPECT_EQ(PickCenter(stage).Count(), 1);
}

TEST(QORPickingRender, RanksWhatIsPaintedOverEverything) {
  const QORGraphicAttributeSet painted(0xFF041400, Red);
  const float ends[] = {-1, 0, 0, 1, 0, 0};
  Stage stage;
  // The face is nearest, at z 1, with the line at 0 and the marker at -1 behind it. The painted
  // ones still come first, as the lower priority leads.
  stage.Add(MakeSquare(0, 0, 1, 1, Blue));
  stage.Add(MakeRep(new QOR3DLineGP(ends, 2, 1, 1), painted));
  stage.Add(MakeRep(new QOR3DMarkerGP(std::vector<float>{0, 0, -1}.data(), 1, CROSS, 1), painted));
  const Pick pick = PickCenter(stage);
  ASSERT_EQ(pick.Count(), 3);
  EXPECT_EQ(pick.All()[0]->GetPriority(), 54) << "marker";
  EXPECT_EQ(pick.All()[1]->GetPriority(), 74) << "line";
  EXPECT_EQ(pick.All()[2]->GetPriority(), 107) << "face";
}

// Bags skip their children by the bounds alone, which don't always tell the whole truth.
TEST(QORPickingRender, SkipsNoChildThatIsInReach) {
  Stage stage;
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  const auto add = [root](const QOR3DBoundingSphere& bounds) {
    QOR3DCustomRep* const square = MakeSquare(0, 0, 0, 1, Red);
    square->SetBoundingElement(bounds);
    root->AddChild(square);
  };
  const QORMathPointf aside(1.5f, 0, 0);
  QOR3DBoundingSphere infinite(aside, 0.1f);
  infinite.SetInfinite();
  // These bounds begin at x 1.4, outside the window, though the squares themselves cover the
  // middle. All twenty are skipped, so the 2 hits come from the three children added next.
  for (int i = 0; i < 20; ++i) add(QOR3DBoundingSphere(aside, 0.1f));
  add(QOR3DBoundingSphere(aside, 0.1f, 100));
  add(QOR3DBoundingSphere());
  add(infinite);
  QOR3DBagRep* const moved = MakeBag(QOR4x4Matrix(QORMathVectorf(50, 0, 0)), MakeSquare(0, 0, 0, 1, Blue));
  root->AddChild(moved);
  stage.Add(root);
  EXPECT_EQ(PickCenter(stage).Count(), 2);
  // The bag moves after it was picked once, so bounds that were kept from the first pick must be
  // renewed up to the root.
  moved->ResetMatrix();
  EXPECT_EQ(PickCenter(stage).Count(), 3);
}

TEST(QORPickingRender, LeavesOutWhatIsNotPickable) {
  Stage stage;
  QOR3DCustomRep* const rep = MakeSquare(0, 0, 0, 1, Red);
  stage.Add(rep);
  rep->SetPickMode(1);
  EXPECT_EQ(PickCenter(stage).Count(), 0);
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 1, 1, hits);
  render.SetIgnoreNoPickFlag(1);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  EXPECT_EQ(hits.GetPathCount(), 1);
}

// A triangle, a fan and a strip, one behind the other.
TEST(QORPickingRender, NumbersTheElementsOfAFace) {
  std::vector<float> points;
  for (const float z : {0.f, 1.f, 2.f})
    for (const float value : {-1.f, -1.f, z, 1.f, -1.f, z, 1.f, 1.f, z, -1.f, 1.f, z})
      points.push_back(value);
  const auto pick = [&](int subSubElements, bool stop) {
    Stage stage;
    stage.Add(MakeRep(MakeFace(points, {0, 3, 9}, {12, 15, 18, 21}, {24, 27, 33, 30}), FaceLook(Red)));
    QORPickPathList hits;
    // Left of and below the middle, which is inside the triangle's half of the square and clear of
    // the diagonal.
    QORPickingRender render(stage.GetSupport(), CenterX - 20, CenterY + 10, 0, 0, hits);
    render.SetSubSubElementsMode(subSubElements);
    render.StopAfterFirstPick(stop);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    std::vector<int> ids;
    for (const QORPickPath* hit : hits.GetPickPathList()) ids.push_back(hit->GetId());
    return ids;
  };
  // Triangle, fan and strip are numbered 1, 2 and 3 as they are drawn. The strip at z 2 is the
  // nearest. Mode 4 reports each of them, and stopping at the first pick gives the triangle,
  // though it is the farthest.
  EXPECT_EQ(pick(0, false), std::vector<int>{3}) << "the nearest one";
  EXPECT_EQ(pick(4, false), (std::vector<int>{1, 2, 3}));
  EXPECT_EQ(pick(0, true), std::vector<int>{1});
}

TEST(QORPickingRender, FacesBesideTheMiddleOfTheWindow) {
  Stage stage;
  // The face starts half a pixel right of the middle: within the window of 1 pixel, but missed
  // when only the middle is tested, as with useWindow 0.
  const float begin = 0.5f / Stage::PixelsPerUnit;
  stage.Add(MakeRep(MakeFace({begin, -9, 0, 9, -9, 0, begin, 9, 0}, {0, 3, 6}), FaceLook(Red)));
  for (const int useWindow : {0, 1}) {
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 1, 1, hits);
    render.UsePickingWindowSizeForFaces(useWindow);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    EXPECT_EQ(hits.GetPathCount(), useWindow);
  }
}

// One triangle lies level. The other is steep: one of its edges in the window lies behind the first triangle,
// and one that is farther from the cursor in front.
TEST(QORPickingRender, ATriangleIsHitAtItsNearestEdgeWhateverCameBefore) {
  // At the cursor's height the steep triangle has one edge at x -0.01 with z -0.2, and the other
  // at about x 0.023 with z 0.45. The nearer edge decides, so the triangle counts as -0.2, and the
  // level one at -0.1 wins in either order.
  const std::vector<float> points = {-3,     -1, -0.1f, 3,      3,   -0.1f, 3,     -3, -0.1f,
                                     -0.01f, -1, -0.2f, -0.01f, 4.5, -0.2f, 0.03f, -1, 0.6f};
  for (const std::vector<int>& triangles : {std::vector{0, 3, 6, 9, 12, 15}, {9, 12, 15, 0, 3, 6}}) {
    Stage stage;
    stage.Add(MakeRep(MakeFace(points, triangles), FaceLook(Red)));
    const Pick pick = PickCenter(stage, 2);
    ASSERT_EQ(pick.Count(), 1);
    EXPECT_NEAR(pick.Best()->GetGlobalIntersectionPoint().z, -0.1, 1e-5);
  }
}

// Two sets of planes, each under a matrix: what is kept lies on the kept side of both.
TEST(QORPickingRender, NestedClippingPlanes) {
  class Render : public QORPickingRender {
   public:
    using QORPickingRender::QORPickingRender;
    int PickAt(float x, float y, QORViewpoint& viewpoint) {
      QOR4x4Matrix quarterTurn(QORMathVector(0, 1, 0), QORMathVector(-1, 0, 0), QORMathVector(0, 0, 1),
                               QORMathVector());
      VisClipPlaneDesc keepsPositiveX{};
      keepsPositiveX.count = 1;
      keepsPositiveX.normals[0][0] = 1;
      BeginDraw(viewpoint);
      PushMatrix(quarterTurn);  // x runs upwards
      AddClippingPlanes(&keepsPositiveX, nullptr);
      PushMatrix(quarterTurn);  // and now to the left
      AddClippingPlanes(&keepsPositiveX, nullptr);
      // Two quarter turns make a half turn, which takes (-x, -y) to the cursor's place (x, y). So
      // a miss can only come from the planes: the first keeps y above 0, the second x below 0.
      const float point[] = {-x, -y, 0};
      const int hit = PickPoint3D(point, 0, nullptr, 1);
      // Taken off in reverse order, each set under the matrix it was added with.
      RemoveClippingPlanes(&keepsPositiveX, nullptr);
      PopMatrix(this);
      RemoveClippingPlanes(&keepsPositiveX, nullptr);
      PopMatrix(this);
      EndDraw(viewpoint);
      return hit;
    }
  };
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 2, Red));
  const auto isHit = [&](float x, float y) {
    QORPickPathList hits;
    Render render(stage.GetSupport(), CenterX + x * Stage::PixelsPerUnit, CenterY - y * Stage::PixelsPerUnit,
                  1, 1, hits);
    return render.PickAt(x, y, stage.GetViewpoint());
  };
  EXPECT_TRUE(isHit(-0.5f, 0.5f));
  EXPECT_FALSE(isHit(0.5f, 0.5f));
  EXPECT_FALSE(isHit(-0.5f, -0.5f));
}

TEST(QORPickingRender, CylindersAndPipesAreHitOnceFromOutside) {
  const auto copy = [](std::initializer_list<float> values) {
    float* const array = static_cast<float*>(std::malloc(values.size() * sizeof(float)));
    std::ranges::copy(values, array);
    return array;
  };
  const float left[] = {-1, 0, 0}, right[] = {1, 0, 0}, length[] = {2, 0, 0}, top[] = {0, 0, 1},
              down[] = {0, 0, -2};
  // The height is that of the surface the ray meets first: the side of the lying cylinder at its
  // radius of 0.5, the cap of the upright one at z 1, and the flat top of the pipe's triangular
  // profile at z 1.
  const struct {
    QORGraphicPrimitive* gp;
    float height;
  } cases[] = {{new QOR3DCylinderGP(left, length, 0.5f, 0.001f), 0.5f},
               {new QOR3DCylinderGP(top, down, 0.5f, 0.001f), 1},
               {new QOR3DCurvedPipeGP(copy({-1, 0, 0, 1, 0, 0}), 2,
                                      copy({-1, 1, 1, -1, -1, 1, -1, 0, -1, 1, 1, 1, 1, -1, 1, 1, 0, -1}), 3,
                                      left, right, 1),
                1}};
  for (const auto& [gp, height] : cases) {
    Stage stage;
    stage.Add(MakeRep(gp, FaceLook(Red)));
    const Pick pick = PickCenter(stage, 0);
    ASSERT_EQ(pick.Count(), 1);
    EXPECT_NEAR(pick.Best()->GetIntersection().z, height, 0.002);
    EXPECT_TRUE(pick.Best()->IsFrontSide());
    EXPECT_EQ(Pick(stage.GetSupport(), CenterX, CenterY - 1.2f * Stage::PixelsPerUnit, 1).Count(), 0);
  }
}

TEST(QORPickingRender, PipesThatAreHardlyWiderThanAPixelAreSeenAndHitAllAlong) {
  for (const float pixels : {0.1f, 0.9f, 1.2f, 1.6f}) {
    Stage stage;
    VisStreamlineHelper::LineStrip line;
    line.vertices = {-1.9f, 0, 0, 0, 0.6f, 0, 1.9f, 0.8f, 0};
    const float radius = pixels / 2 / Stage::PixelsPerUnit;
    stage.Add(VisStreamlineHelper::CreatePipe(line, radius, radius / 10));
    stage.Draw();
    for (int x = 10; x < Stage::Width - 10; ++x) {
      int count = 0;
      for (int y = 0; y < Stage::Height; ++y) {
        // Whatever isn't the opaque black of the background is the pipe, and a pick at the centre
        // of that pixel must hit it.
        if (stage.At(x, y) == 0x000000FF) continue;
        ++count;
        EXPECT_GT(Pick(stage.GetSupport(), x + 0.5f, y + 0.5f, 1).Count(), 0) << x << ' ' << y;
      }
      // A column without a painted pixel would be a gap in the pipe.
      EXPECT_GT(count, 0) << x << ", " << pixels << " pixels wide";
    }
  }
}

TEST(QORPickingRender, TheHostTellsThePointOfACloud) {
  struct Cloud : QOR3DPointCloudRep {
    QORMathBox GetBoundingBox() const override { return {{-1, -1, -1}, {1, 1, 1}}; }
  };
  struct Helper : OOCPCPickingHelper {
    HRESULT GetPickedPoint(QOR3DPointCloudRep&, QORMathPoint& point) override {
      point = QORMathPoint(0, 0, 0.5);
      return answer;
    }
    HRESULT answer = S_OK;
  };
  Stage stage;
  Cloud* const cloud = new Cloud;
  Helper* const helper = new Helper;
  cloud->SetOOCPCPickingHelper(helper);
  // Drawn before the cloud, the square leaves an element number in the walk, which the cloud's hit
  // must not take over.
  stage.Add(MakeSquare(0, 0, 0, 0.1f, Red));
  stage.Add(cloud);
  {
    const Pick pick = PickCenter(stage);
    ASSERT_EQ(pick.Count(), 2);
    EXPECT_EQ(pick.All()[1]->GetIntersection().z, 0.5f);
    EXPECT_FALSE(pick.All()[1]->HasSubElement()) << "that of the square is not the cloud's";
    EXPECT_EQ(cloud->GetFrustumType(), QOR3DPointCloudRep::PickedFrustum);
  }
  // With S_OK the helper's point is the hit. E_ABORT still gives a hit, at z -1 on the far side of
  // the cloud's box, and E_FAIL gives none, which leaves the square alone.
  helper->answer = E_ABORT;
  EXPECT_NEAR(PickCenter(stage).All()[1]->GetIntersection().z, -1, 1e-5);
  helper->answer = E_FAIL;
  EXPECT_EQ(PickCenter(stage).Count(), 1);
}

TEST(QORPickingRender, WhatIsTooSmallMayKeepItsMarkers) {
  Stage stage;
  QOR3DCustomRep* const speck = MakeSquare(0, 0, 0, 0.01f, Red);
  speck->AddGP(new QOR3DMarkerGP(std::vector<float>{0, 0, 0}.data(), 1, CROSS, 1), LineLook(Red));
  stage.Add(speck);
  stage.Add(MakeSquare(0, 0, -1, 1, Blue));
  EXPECT_EQ(PickCenter(stage).Count(), 3);
  // The speck is now too small and goes as a whole. With A2X on, its face still goes but its
  // marker stays, and ranks before the square.
  stage.GetSupport().SetCullingPrecision(10);
  EXPECT_EQ(PickCenter(stage).Count(), 1);
  QORSetA2X(true);
  const Pick pick = PickCenter(stage);
  // Switched off before the assertions: a failed ASSERT leaves the function, and the mode would
  // then reach later tests.
  QORSetA2X(false);
  ASSERT_EQ(pick.Count(), 2);
  EXPECT_EQ(pick.Best()->GetDimension(), 0);
}

TEST(QORPickingRender, ProductsAndCopiesFollowTheFrame) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 2, Red));
  QOR4x4Matrix right(QORMathVectorf(1, 0, 0));
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 1, 1, hits);
  const auto isHit = [&hits](QORRender& target, float x) {
    const float point[] = {x, 0, 0};
    hits.Reset();
    target.ImmediateDraw3DMarker(point, 1, DOT);
    return hits.GetPathCount() == 1 && hits.GetPickPathList()[0]->GetGlobalIntersection() == QORMathPointf();
  };
  render.BeginDraw(stage.GetViewpoint());
  render.PushMatrix(right);
  // The product adds a second shift to the one that was pushed, so x -2 is now at the middle.
  render *= right;
  EXPECT_TRUE(isHit(render, -2));
  {
    // The copy starts in the frame of the original and reports to the same list.
    QORPickingRender copy(render);
    EXPECT_TRUE(isHit(copy, -2));
  }
  // One pop takes off both the push and the product, and the frame is back at the origin.
  render.PopMatrix(&render);
  EXPECT_TRUE(isHit(render, 0));
  render.EndDraw(stage.GetViewpoint());
}

TEST(QORPickingRender, KeepsTheBestHitOfTheDepth) {
  Stage stage;
  for (int i = 0; i < 5; ++i) stage.Add(MakeSquare(0, 0, static_cast<float>(i), 1, 0x11111100u * i | 0xFF));
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 0, 0, hits);
  hits.SetMaxPickLimit(2);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  EXPECT_EQ(hits.GetPathCount(), 2) << "what depth sorts does not raise the limit";
}

// One primitive may hold the front and the back of a body.
TEST(QORPickingRender, OfSeveralLinesOrPointsTheNearestIsHit) {
  const float points[] = {-1, 0, -1, 1, 0, -1, -1, 0, 1, 1, 0, 1, -1, 0.01f, 1, 1, 0.01f, 1};
  for (const int kind : {QORLineSegments, QORLineOpen}) {
    Stage stage;
    stage.Add(MakeRep(new QOR3DLineGP(points, 6, QORCopyPoints, kind), LineLook(0xFF0000FF)));
    const Pick pick(stage.GetSupport(), CenterX, CenterY, 1);
    ASSERT_EQ(pick.Count(), 1);
    EXPECT_NEAR(pick.Best()->GetGlobalIntersectionPoint().z, 1, 1e-5);
    // Segments 1 and 2 are equally near, and the later one is told, though segment 1 passes closer
    // to the cursor. An open line is one element, so its id is 0 whichever stretch is hit.
    EXPECT_EQ(pick.Best()->GetId(), kind == QORLineSegments ? 2 : 0);
  }
  Stage stage;
  const float markers[] = {0, 0, -1, 0, 0, 1, 0.01f, 0, 1};
  stage.Add(MakeRep(new QOR3DMarkerGP(markers, 3, DOT, QORCopyPoints), LineLook(0xFF0000FF)));
  EXPECT_EQ(Pick(stage.GetSupport(), CenterX, CenterY, 1).Best()->GetId(), 2);
}

// Rounding may take it a little beyond.
TEST(QORPickingRender, TellsWhereItHitsTheFarPlane) {
  Stage stage;
  stage.GetViewpoint().SetClippingMode(3);
  stage.GetViewpoint().SetClippingValue(8, 12);
  // The far plane is 12 from the eye, at z -2, and the face crosses it at x 0, right by the
  // cursor. A hit that rounding puts just behind the plane must still be told.
  const float corners[] = {-1, -1, -2.001f, 1, -1, -1.999f, 1, 1, -1.999f, -1, 1, -2.001f};
  stage.Add(MakeRep(MakeFlatFace(corners, nullptr), FaceLook(0xFF0000FF)));
  const Pick pick(stage.GetSupport(), 99.9f, 100, 0);
  ASSERT_EQ(pick.Count(), 1);
  const QORMathPoint hit = pick.Best()->GetGlobalIntersectionPoint();
  EXPECT_NEAR(hit.y, -0.5, 1e-3);
  EXPECT_NEAR(hit.z, -2, 1e-3);
}

// Beside something far away, the depths of a scene are much longer than what rounding may do to a hit.
TEST(QORPickingRender, PassesWhatTheNearPlaneHidesInADeepScene) {
  Stage stage;
  stage.GetViewpoint().SetClippingMode(1);
  stage.GetViewpoint().SetClippingValue(9, 12);
  // The near plane is 9 from the eye, at z 1, and the face passes the middle at 1.02, so it is
  // hidden there. A tolerance that grew with the depth of 100000 could swallow these 0.02 and hit
  // the face after all.
  const float corners[] = {-1, -1, 0.9f, 1, -1, 1.14f, 1, 1, 1.14f, -1, 1, 0.9f};
  stage.Add(MakeRep(MakeFlatFace(corners, nullptr), FaceLook(Red)));
  stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, -1e5f)), MakeSquare(0, 0, 0, 1, Blue)));
  EXPECT_EQ(GetColor(*Pick(stage.GetSupport(), CenterX, CenterY, 0).Best()), Blue);
}

TEST(QORPickingRender, BearsDegenerateInput) {
  const float nan = std::numeric_limits<float>::quiet_NaN(),
              infinity = std::numeric_limits<float>::infinity();
  // Flattens z, so it has no inverse that could take the ray into the frame of the rep.
  const QOR4x4Matrix flat(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(), QORMathVector());
  const std::vector<float> square = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0};
  Stage stage;
  stage.Add(MakeRep(MakeFace({0, 0, 0, 0, 0, 0, 0, 0, 0}, {0, 3, 6}), FaceLook(Red)));
  stage.Add(MakeRep(MakeFace({nan, 0, 0, infinity, 0, 0, 0, nan, 0}, {0, 3, 6}), FaceLook(Red)));
  stage.Add(MakeRep(MakeFace(square, {0, 3, 6000}), FaceLook(Red)));
  stage.Add(MakeRep(MakeFace({}, {}), FaceLook(Red)));
  stage.Add(MakeRep(new QOR3DLineGP(square.data(), 1, 1, 1), LineLook(Red)));
  stage.Add(MakeBag(flat, MakeSquare(0, 0, 0, 1, Blue)));
  stage.Add(QOR3DBagRep::CreateRep());
  // No counts are expected: the case passes when every combination returns.
  for (const float x : {CenterX, -1e9f, nan, infinity})
    for (const float halfSize : {0.f, 3.f, 1e9f, infinity, nan}) {
      Pick(stage.GetSupport(), x, CenterY, halfSize);
      QORPickPathList hits;
      QORPickingNeighbourhoodRender(stage.GetSupport(), x, CenterY, halfSize, hits)
          .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    }
  SUCCEED();
}
