#include <gtest/gtest.h>

#include "graph/QORRepPath.h"
#include "iterators/QORVizCollectionIterator.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DMirrorRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/Held.h"
#include "support/HelperReps.h"

namespace {

using namespace HelperReps;
using Pixels = std::vector<std::pair<int, int>>;
using System = QOR3DAxisSystemRep;

Pixels DrawLit(Stage& stage) {
  stage.Draw();
  Pixels lit;
  for (int y = 0; y < Stage::Height; ++y) {
    for (int x = 0; x < Stage::Width; ++x) {
      if (stage.At(x, y) >> 8) lit.emplace_back(x, y);
    }
  }
  return lit;
}

bool IsHit(Stage& stage, std::pair<int, int> pixel, const QORRep* rep) {
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), pixel.first + 0.5f, pixel.second + 0.5f, 5, 5, hits);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  for (const QORPickPath* const path : hits.GetPickPathList()) {
    for (int i = 0; i < path->Size(); ++i) {
      if ((*path)[i] == rep) return true;
    }
  }
  return false;
}

TEST(HelperReps, AreDrawnPickedAndShownOnPaths) {
  // Turned, mirrored and scaled.
  const QOR4x4Matrix placement(QORMathVectorf(0.72f, 0.54f, 0), QORMathVectorf(0.54f, -0.72f, 0),
                               QORMathVectorf(0, 0, 0.9f), QORMathVectorf(0.2f, 0, 0));
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const Kind& kind : kinds) {
      SCOPED_TRACE(std::string(kind.name) + " " + std::to_string(projection));
      Stage stage(projection), other(projection);
      QOR3DRep* const rep = kind.make();
      QOR3DBagRep* const bag = MakeBag(placement, rep);
      stage.Add(bag);
      const Pixels lit = DrawLit(stage);
      EXPECT_GT(lit.size(), 8u);
      size_t hits = 0, tries = 0;
      for (size_t i = 0; i < lit.size(); i += 1 + lit.size() / 20, ++tries) hits += IsHit(stage, lit[i], rep);
      if (kind.traits & NotPickable)
        EXPECT_EQ(hits, 0u);
      else
        EXPECT_GT(hits, tries / 2);

      const Held<QORRepPath> path(new QORRepPath);
      path->AddRep(*bag, 0), path->AddRep(*rep, 0);
      other.Add(new QORVizBasePathElementRep(path.get(), 0));
      EXPECT_GT(DrawLit(other).size(), lit.size() / 50);
    }
  }
}

TEST(HelperReps, StayInTheirSpheresAndFixedOnesKeepTheirPixels) {
  for (const Kind& kind : kinds) {
    if (kind.traits & PlacesItself) continue;
    SCOPED_TRACE(kind.name);
    Stage stage;
    QOR3DRep* const rep = kind.make();
    stage.Add(rep);
    const Pixels lit = DrawLit(stage);
    const QOR3DBoundingSphere& sphere = rep->GetBoundingElement();
    const float perMM = QORRender(stage.GetSupport()).GetMMInSupportUnit();
    const bool hasLabels = std::string_view(kind.name).find("ax") != std::string_view::npos;
    const float margin = hasLabels ? 16 : std::string_view(kind.name).starts_with("point") ? 6 : 1.5f;
    float farthest = 0;
    for (const auto& [x, y] : lit) {
      farthest = std::max(
          farthest, std::hypot(x + 0.5f - Stage::Width / 2 - sphere.GetCenter().x * Stage::PixelsPerUnit,
                               y + 0.5f - Stage::Height / 2 + sphere.GetCenter().y * Stage::PixelsPerUnit));
    }
    EXPECT_LE(farthest, sphere.GetRadius() * Stage::PixelsPerUnit + sphere.GetRadiusMM() * perMM + margin);
    stage.GetViewpoint().SetZoom(stage.GetViewpoint().GetZoom() / 2);
    EXPECT_EQ(DrawLit(stage) == lit, (kind.traits & KeepsItsPixels) != 0);
  }
}

TEST(HelperReps, ArcsLieOnTheirEllipseForOneTurnAtMost) {
  Stage stage;
  struct Probe : QORRender {
    using QORRender::QORRender;
    void ImmediateDraw3DPolyline(const float* points, int n, TessFlag) override {
      count = n;
      for (int i = 0; i < n; ++i) EXPECT_NEAR(std::hypot(points[3 * i] / 4, points[3 * i + 1] / 2), 1, 1e-5);
    }
    int count = 0;
  } probe(stage.GetSupport());
  for (const auto& [end, count] : {std::pair(1.5707964f, 102), {1e30f, 402}, {NAN, 0}}) {
    probe.count = 0;
    Held<QOR3DArcEllipseGP>(new QOR3DArcEllipseGP({}, Z, 4, 2, X, 0, end, 1))
        ->ImmediateDraw(probe, nullptr, nullptr);
    EXPECT_EQ(probe.count, count);
  }
}

TEST(HelperReps, ACurveIsDrawnAtTheLevelOfItsSagAndPickedAtTheFinest) {
  for (const bool isCoarse : {false, true}) {
    Stage stage;
    QOR3DRep* const curve = MakeCurve(isCoarse ? 1e-9f : 100);
    stage.Add(curve);
    EXPECT_EQ(DrawLit(stage).front().second > 70, isCoarse);
    EXPECT_TRUE(IsHit(stage, {100, 50}, curve));
    const Held<QORVizSceneGraphIterator> node(CreateSceneGraphIterator(*curve));
    EXPECT_TRUE(Held<QORVizCollectionIterator>(node->GetCollectionIterator()));
  }
}

TEST(HelperReps, AnAxisSystemComesBackThroughAllSizeModes) {
  for (System* const system : {System::CreateRep({}, X, Y, Z), System::CreateRep({}, X, Y)}) {
    Stage stage;
    stage.Add(system);
    const Pixels first = DrawLit(stage);
    const int last = system->GetGPSize() - 1;
    system->GetGP(last)->SetZRWId(7);
    EXPECT_EQ(system->SetSizeModeAndLength(System::Zoomable, 0), E_FAIL);
    EXPECT_EQ(system->SetSizeModeAndLength(System::FixedSize, NAN), E_FAIL);
    Pixels before = first;
    for (const auto& [mode, length] : {std::pair(System::FixedSize, 5.f),
                                       {System::Zoomable, 1},
                                       {System::Zoomable, 2},
                                       {System::FixedSize, 15}}) {
      EXPECT_EQ(system->SetSizeModeAndLength(mode, length), S_OK);
      EXPECT_EQ(system->GetZoomableXAxis() || system->GetZoomablePlane(), mode == System::Zoomable);
      const Pixels now = DrawLit(stage);
      EXPECT_NE(std::exchange(before, now), now);

      Stage other;
      unsigned char isNew;
      other.Add(system->GetFallbackRep(isNew));
      EXPECT_EQ(DrawLit(other), first);
      EXPECT_EQ(DrawLit(stage), now);
    }
    EXPECT_EQ(system->SetSizeModeAndLength(System::SizeOfSetting, 0), S_OK);
    EXPECT_EQ(DrawLit(stage), first);
    EXPECT_EQ(system->GetGP(last)->GetZRWId(), 7u);

    const int setting = QORGetAxisSystemLength();
    QORSetAxisSystemLength(setting + 4);
    EXPECT_NE(DrawLit(stage), first);
    QORSetAxisSystemLength(setting);
    stage.GetSupport().SetViewMode(QORViewWithoutAxes, 1);
    EXPECT_TRUE(DrawLit(stage).empty());
  }
}

TEST(HelperReps, AProjectionBagKeepsItsPixelsWhileTheCameraMoves) {
  Stage stage;
  stage.Add(kinds.back().make());
  for (int step = 0; step < 3; ++step) {
    const Pixels lit = DrawLit(stage);
    ASSERT_FALSE(lit.empty());
    EXPECT_NEAR(std::ranges::min(lit).first, 130, 1);
    EXPECT_NEAR(std::ranges::max(lit).first, 170, 1);
    EXPECT_NEAR(lit[0].second, 37, 1);
    stage.GetViewpoint().Rotate(QORMathVectorf(0.4f, 0, 0), {0, 1, 0});
    stage.GetViewpoint().SetZoom(stage.GetViewpoint().GetZoom() * 2);
  }
}

TEST(HelperReps, AScalePlaneHasABoundedNumberOfLines) {
  for (const auto& [space, primitives] :
       {std::pair(0.f, 4 + 30), {NAN, 4 + 30}, {150, 2 + 1}, {1e-30f, 4 + 2 * 9999}}) {
    QOR3DScalePlaneRep* const plane = QOR3DScalePlaneRep::CreateRep(0, 0, 0, space, space);
    EXPECT_EQ(static_cast<QOR3DCustomRep*>((*plane->GetChildren())[1])->GetGPSize(), primitives);
    plane->Destroy();
  }
}

TEST(HelperReps, AMirrorIsPickedButNotDrawn) {
  const float corners[] = {-1, -1, 0, 1, -1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  const int triangle[] = {0, 3, 6};
  auto* const mirror =
      QOR3DMirrorRep::CreateRep(corners, 9, normal, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr);
  Stage stage;
  stage.Add(mirror);
  QORRepPath path;
  path.AddRep(*mirror, 0);
  mirror->AddMirroredRep(path), mirror->DefineMirroredRep(path);
  EXPECT_EQ(mirror->GetMirroredReps()->GetChildren()->Size(), 1);
  EXPECT_TRUE(DrawLit(stage).empty());
  EXPECT_TRUE(IsHit(stage, {100, 75}, mirror));
}

TEST(HelperReps, EditsMoveTheBoundsOfParents) {
  QOR3DLineRep* const line = QOR3DLineRep::CreateRep();
  QOR3DBagRep* const bag = MakeBag({}, line);
  line->Modify({}, {2, 0, 0});
  EXPECT_EQ(bag->GetBoundingElement(), QOR3DBoundingSphere({1, 0, 0}, 1));
  line->Modify({}, {2e6f, 0, 0});
  EXPECT_TRUE(bag->GetBoundingElement().IsInfinite());
  bag->Destroy();
}

}  // namespace
