// The shown and the hidden space, what lies on top of both, and parts that come into view late.

#include <algorithm>
#include <barrier>
#include <gtest/gtest.h>
#include <thread>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "picking/PickSupport.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/Held.h"
#include "support/Roads.h"
#include "support/Stage.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// Red is in the highest byte and alpha in the lowest, the reverse of the order that the tests of
// SoftRaster use, so constants can't be carried over from there.
constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF, Black = 0x000000FF;
constexpr int CenterX = Stage::Width / 2, CenterY = Stage::Height / 2;

QOR4x4Matrix At(float x) {
  return QOR4x4Matrix(QORMathVectorf(x, 0, 0));
}

// One window shows each; a third thread measures. Nobody may spoil the bounds for another.
TEST(Spaces, AreShownInTwoWindowsAtOnce) {
  constexpr float Far = 8;
  QOR3DRep* const shown = MakeSquare(0, 0, 0, 0.5f, Red);
  QOR3DRep* const hidden = MakeSquare(Far, 0, 0, 0.5f, Green);
  QOR3DBagRep* const inner = MakeBag(At(0), shown);
  inner->AddChild(hidden);
  QOR3DBagRep* const root = MakeBag(At(0), inner);
  hidden->SetShowMode(1, 0);
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Stage stages[2];
    for (Stage& stage : stages) {
      Take(stage, road);
      stage.Add(root);
    }
    stages[1].GetViewpoint().SetShowSpace(0);
    stages[1].GetViewpoint().SetOrigin({Far, 0, 10});
    for (int round = 0; round < 20; ++round) {
      // Moving the inner bag in each round makes the bounds of the shared tree out of date, so the
      // three threads meet while these have to be found anew. The step of 0.1 is small enough to
      // keep both squares over the centre.
      inner->SetMatrix(At(round % 2 ? 0.1f : 0));
      std::barrier start(3);
      std::vector<std::jthread> threads;
      for (Stage& stage : stages)
        threads.emplace_back([&] {
          start.arrive_and_wait();
          stage.Draw();
          EXPECT_EQ(Pick(stage.GetSupport(), CenterX, CenterY, 2).Count(), 1);
        });
      threads.emplace_back([&] {
        start.arrive_and_wait();
        int hasHidden = 0;
        // The two squares are 8 apart, so a sphere around both has a radius above 4, while the
        // shown one alone stays far below. A bound that another thread computed for the wrong
        // space would fail one of these.
        EXPECT_GT(root->GetNoshowBoundingElement(hasHidden).GetRadius(), Far / 2);
        EXPECT_LT(root->GetShowBoundingElement().GetRadius(), Far / 2);
        EXPECT_EQ(hasHidden, 1);
      });
      // Destroying the jthreads joins them, so both pictures are finished before their pixels are
      // read and before the next round moves the bag.
      threads.clear();
      ASSERT_EQ(stages[0].At(CenterX, CenterY), Red) << roadNames[road] << round;
      ASSERT_EQ(stages[1].At(CenterX, CenterY), Green) << roadNames[road] << round;
    }
    for (Stage& stage : stages) stage.GetViewpoint().RemoveRep(root);
  }
  root->Destroy();
}

TEST(Spaces, AreFramedByWhatTheyShow) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 0.5f, Red));
  QOR3DBagRep* const hidden = MakeBag(At(100), MakeSquare(0, 0, 0, 0.5f, Green));
  hidden->SetShowMode(1, 0);
  stage.Add(hidden);
  for (const auto& [space, color, highlightsHidden] :
       {std::tuple(1, Red, 0), {0, Green, 0}, {1, Red, 1}, {0, Green, 1}}) {
    // This setting belongs to the process and not to the stage, which is why the test resets it at
    // its end. It may not change what is framed: rows three and four expect the same colours as
    // the first two.
    QORSetHiddenObjectsHighlightActivation(highlightsHidden);
    stage.GetViewpoint().SetShowSpace(space);
    // If the other space counted too, the view would be centred near x = 50, between the squares
    // at 0 and 100, and the centre would show neither.
    stage.GetViewpoint().Reframe(Stage::Width, Stage::Height, stage.GetSupport().GetMMInSupportUnit(), 1);
    stage.Draw();
    EXPECT_EQ(stage.At(CenterX, CenterY), color);
  }
  QORSetHiddenObjectsHighlightActivation(0);
}

// Each kind of mark by its own setting, and nothing else that is hidden.
TEST(Spaces, ShowHiddenPartsWhereTheyAreMarked) {
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Stage stage;
    Take(stage, road);
    for (const float x : {-1.3f, 0.f, 1.3f}) {
      QOR3DRep* const hidden = MakeSquare(0, 0, 0, 0.5f, Green);
      hidden->SetShowMode(1, 0);
      QOR3DBagRep* const place = MakeBag(At(x), hidden);
      stage.Add(place);
      // The part in the middle gets no mark and must stay invisible under all settings. The left
      // one is highlighted and the right one prehighlighted.
      if (x == 0) continue;
      const QORHolder<QORRepPath> path(new QORRepPath(&stage.GetViewpoint()));
      path->AddRep(*place, 0);
      path->AddRep(*hidden, 0);
      auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
      mark->SetHighlightMode(1, 0);
      x < 0 ? stage.GetViewpoint().AddRepForHighlight(mark) : stage.GetViewpoint().AddPrehighlightRep(mark);
    }
    // Bit 0 switches highlights of hidden parts, bit 1 prehighlights. Ending with 0 leaves both
    // settings of the process switched off for later tests.
    for (const int settings : {3, 1, 2, 0}) {
      QORSetHiddenObjectsHighlightActivation(settings & 1);
      QORSetHiddenObjectsPreHighlightActivation(settings >> 1);
      stage.Draw();
      int counts[3] = {};
      for (int x = 0; x < Stage::Width; ++x)
        for (int y = 0; y < Stage::Height; ++y) counts[x * 3 / Stage::Width] += stage.At(x, y) != Black;
      EXPECT_EQ(counts[0] > 0, settings & 1) << roadNames[road];
      EXPECT_EQ(counts[1], 0) << roadNames[road];
      EXPECT_EQ(counts[2] > 0, settings >> 1) << roadNames[road];
    }
  }
}

// Fixed markers in a model of metres that is shown in millimetres.
TEST(Spaces, AreFramedByPartsAsLargeAsTheyAreSeen) {
  for (const double scale : {0.001, 1000.0}) {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetViewpoint().SetWorldScale({scale, scale, scale});
    for (const double x : {-2 / scale, 2 / scale}) {
      QOR3DRep* const marker = MakeSquare(0, 0, 0, 0.5f, Red);
      marker->SetWorldScalable(0);
      stage.Add(MakeBag(At(static_cast<float>(x)), marker));
    }
    // The places end up at -2 and 2 once scaled, but the markers keep their size of 0.5. If their
    // bounds were scaled as well, a marker would count as 500 units large at a scale of 1000, and
    // the view would move so far back that hardly a pixel stayed red.
    stage.GetViewpoint().Reframe(Stage::Width, Stage::Height, stage.GetSupport().GetMMInSupportUnit(), 1);
    stage.Draw();
    EXPECT_GT(std::ranges::count(stage.GetPixels(), Red), 500) << scale;
  }
}

TEST(OnTop, RepsCoverEverythingElseAndArePickedFirst) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 1, 1, Green));
  QOR3DRep* const top = MakeSquare(0, 0, 0, 0.5f, Red);
  stage.GetViewpoint().AddOnTopRep(top);
  for (const int main : {0, 1}) {
    stage.GetViewpoint().SetMain3DViewpoint(main);
    for (const int mode : {int{QORViewFaces}, QORViewFaces | QORViewEdges, int{QORViewHiddenLines}}) {
      if (mode == QORViewHiddenLines && !main) continue;  // shows no faces
      // Clears all modes first, so that those of the round before don't add to the new one.
      stage.GetSupport().SetViewMode(~0, 0);
      stage.GetSupport().SetViewMode(mode, 1);
      stage.Draw();
      EXPECT_EQ(stage.At(CenterX, CenterY), Red) << main << mode;
    }
    const Pick pick(stage.GetSupport(), CenterX, CenterY, 2);
    ASSERT_EQ(pick.Count(), 2);
    EXPECT_EQ((*pick.Best())[pick.Best()->Size() - 1], top);
    auto* const mark = new QORVizBasePathElementRep(const_cast<QORPickPath*>(pick.Best()), 1);
    mark->SetHighlightMode(1, 0);
    const auto countRed = [&] {
      stage.Draw();
      return std::ranges::count(stage.GetPixels(), Red);
    };
    const auto plain = countRed();
    stage.GetViewpoint().AddRepForHighlight(mark);
    // The highlight has to replace some of the red pixels. Were it drawn below the rep on top, the
    // count would stay the same.
    EXPECT_LT(countRed(), plain) << "its highlight lies above it";
    mark->Destroy();
  }
  stage.GetViewpoint().RemoveOnTopRep(top);
  top->Destroy();
}

TEST(Dialogs, StandWhereTheirBagIsInAnyViewpoint) {
  for (const bool isMain : {false, true}) {
    QOR2DCustomRep* const drawing =
        QOR2DCustomRep::CreateRep(new QOR2DRectangleGP(QORFilled, -0.2f, -0.2f, 0.2f, 0.2f), FaceLook(Red));
    drawing->SetBoundingElement(QOR2DBoundingBox(-0.2f, 0.2f, -0.2f, 0.2f));
    QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
    sheet->AddChild(drawing);
    QOR3DBagRep* const bag = MakeBag(At(1), QOR2DTo3DRep::CreateRep(sheet, {}, {1, 0, 0}, {0, 1, 0}, 1));
    Stage stage;
    QOR3DViewpoint& viewpoint = stage.GetViewpoint();
    if (isMain) viewpoint.SetMainDialogViewpoint();
    viewpoint.SetAddToDialogFlag(1);
    viewpoint.AddRep(bag);
    stage.Draw();
    // The bag moves the drawing one unit to the right. It reaches only 0.2 to each side, so red at
    // the centre would mean that the bag's matrix was ignored.
    EXPECT_EQ(stage.At(CenterX + Stage::PixelsPerUnit, CenterY), Red);
    EXPECT_EQ(stage.At(CenterX, CenterY), Black);
  }
}

// Colours of the table have no alpha of their own.
TEST(Dialogs, LookTheSameInAnyViewpoint) {
  const Held<QORGraphicMaterial> green(new QORGraphicMaterial);
  green->SetMaterialPropertiesActivation(1);
  green->SetColor(QORDiffuseColor, 0, 1, 0);
  QORGraphicAttributeSet ofTable = FaceLook(Red), clear = ofTable;
  ofTable.SetColor(20), clear.SetColor(20);
  clear.SetTransparentMode(1);
  std::vector<uint32_t> usual;
  for (const bool isMain : {false, true}) {
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    QOR3DViewpoint& viewpoint = stage.GetViewpoint();
    if (isMain) viewpoint.SetMainDialogViewpoint();
    viewpoint.SetAddToDialogFlag(1);
    for (const float x : {-0.5f, 0.5f}) {
      QOR3DCustomRep* const part = MakeSquare(x, 0, 0, 0.4f, Red);
      part->SetAttribut(0, x < 0 ? ofTable : clear);
      viewpoint.AddRep(part);
    }
    QOR3DCustomRep* const painted = MakeSquare(0, 1, 0, 0.4f, Red);
    painted->AddMaterialApplication(QORMaterialApplication(green.get(), 2, 0));
    viewpoint.AddRep(painted);
    stage.Draw();
    // The first round, in a usual viewpoint, has filled usual, and the dialog viewpoint has to
    // match it pixel by pixel. The checks below make sure that the transparent part and the
    // material show at all, as two equally wrong pictures would agree too.
    if (isMain) EXPECT_EQ(stage.GetPixels(), usual);
    EXPECT_NE(stage.At(CenterX - 25, CenterY), stage.At(CenterX + 25, CenterY));
    EXPECT_NE(stage.At(CenterX, CenterY - Stage::PixelsPerUnit), Red);
    usual = stage.GetPixels();
  }
}

TEST(Bounds, MayBeMissing) {
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective}) {
    Stage stage(projection);
    stage.Add(MakeSquare(0, 0, 0, 0.5f, Green));
    QOR3DRep* const boundless = MakeSquare(500, 0, 500, 0.5f, Red);
    QOR3DBoundingSphere infinite;
    infinite.SetInfinite();
    boundless->SetBoundingElement(infinite);
    stage.Add(boundless);
    // The eye stands 10 in front of the boundless square and about 700 away from the green one. A
    // depth range or a cull that went by the finite bounds alone would drop what is to be seen
    // here.
    stage.GetViewpoint().SetOrigin({500, 0, 510});
    stage.Draw();
    EXPECT_EQ(stage.At(CenterX, CenterY), Red);
    EXPECT_EQ(Pick(stage.GetSupport(), CenterX, CenterY, 0).Count(), 1);
  }
}

TEST(Bounds, FollowLevelsAndMarks) {
  Stage stage;
  QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
  QOR3DBagRep* const level = QOR3DBagRep::CreateRep();
  levels->AddLod(level, 0);
  QOR3DBagRep* const place = MakeBag(At(-8), levels);
  stage.Add(place);
  // Drawn once while the level is still empty, so that bounds found now must be renewed when the
  // part comes in below the level.
  stage.Draw();
  QOR3DRep* const part = MakeSquare(0, 0, 0, 0.5f, Green);
  level->AddChild(part);

  const Held<QORRepPath> path(new QORRepPath);
  path->AddRep(*place, 0);
  auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
  mark->SetHighlightMode(1, 0);
  stage.GetViewpoint().AddRepForHighlight(mark);
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), Black);
  place->SetMatrix(At(0));
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), Green);
  // Pixels that are neither green nor black belong to the highlight, which has to come into view
  // together with the part that it marks.
  EXPECT_TRUE(std::ranges::any_of(stage.GetPixels(), [](uint32_t c) { return c != Green && c != Black; }));
  mark->Destroy();
}

}  // namespace
