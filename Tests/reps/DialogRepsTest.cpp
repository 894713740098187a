/*
 * Builds small scenes of bags, sight marks and lights and checks what becomes of them. Pictures
 * are read back from a Stage, whose centre is pixel (100, 75) with 50 pixels to a unit. Lifetimes
 * are followed by counting destructors, and lights by asking for their state.
 */
#include <gtest/gtest.h>

#include "render/QORUpdateActiveLightSourceRender.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QORVid3DBagRep.h"
#include "support/Stage.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DTo3DRep.h"
#include "twod/QORSightsRep.h"

namespace {

constexpr uint32_t Red = 0xFF0000FF, Black = 0x000000FF;

// The square at -20 under a shift of 21 lands at x = 1, hence column 100 + 50 = 150. Adding a
// child twice, or a parent, which would close a loop, is refused.
TEST(QORVid3DBagRep, DrawsAndBoundsItsChildrenUnderItsMatrix) {
  Stage stage;
  QORVid3DBagRep* const bag = QORVid3DBagRep::CreateRep();
  QOR3DRep* const square = MakeSquare(-20, 0, 0, 0.25f, Red);
  EXPECT_EQ(bag->AddChild(*square), S_OK);
  EXPECT_EQ(bag->AddChild(*square), E_FAIL);
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(21, 0, 0)));
  stage.Add(bag);
  EXPECT_EQ(bag->AddChild(bag->GetRepParents(0)), E_FAIL);
  stage.Draw();
  EXPECT_EQ(stage.At(150, 75), Red);
  EXPECT_EQ(bag->GetBoundingElement().GetCenter(), QORMathPointf(1, 0, 0));
  square->Destroy();
  EXPECT_EQ(bag->GetChildren()->Size(), 0);
  stage.Draw();
  EXPECT_NE(stage.At(150, 75), Red);
}

struct Watched : QORVid3DBagRep {
  explicit Watched(int& ended) : ended(ended) {}
  ~Watched() override { ++ended; }
  int& ended;
};

// The shared child sits in both bags, so clearing one ends its other child alone (1). Destroying
// that bag ends the child added since (2), and the shared one goes with the root (3).
TEST(QORVid3DBagRep, ClearingEndsOnlyTheChildrenOfNobodyElse) {
  int ended = 0;
  QORVid3DBagRep *const bag = QORVid3DBagRep::CreateRep(), *const shared = new Watched(ended);
  bag->AddChild(shared);
  bag->AddChild(new Watched(ended));
  QOR3DBagRep* const root = MakeBag(QOR4x4Matrix(), bag);
  root->AddChild(shared);
  bag->ClearChildren();
  EXPECT_EQ(ended, 1);
  bag->AddChild(new Watched(ended));
  bag->Destroy();
  EXPECT_EQ(ended, 2);
  root->Destroy();
  EXPECT_EQ(ended, 3);
}

TEST(QORVid3DBagRep, KeepsItsChildrenUnlessItsDeletionLasts) {
  int ended = 0;
  const auto root = QORHolder<QOR3DBagRep>(QOR3DBagRep::CreateRep());
  const auto make = [&](QORRep* child) {
    QORVid3DBagRep* const bag = QORVid3DBagRep::CreateRep();
    bag->AddChild(child);
    root->AddChild(bag);
    return bag;
  };
  QORRep* const child = new Watched(ended);
  QORVid3DBagRep* bag = make(child);
  root->RemoveChild(bag);
  bag->Release();
  EXPECT_EQ(ended, 0);

  bag = make(child);
  // The hold keeps the bag alive through Destroy. It is back under the root before the hold ends,
  // so its child must still be in it; the next Destroy has no such hold and ends the child.
  auto held = QORHold(bag);
  bag->Destroy();
  root->AddChild(bag);  // as an undo does
  held.reset();
  EXPECT_EQ(ended, 0);
  EXPECT_EQ(bag->GetChildren()->Size(), 1);
  bag->Destroy();
  EXPECT_EQ(ended, 1);
}

TEST(QORSightsRep, MarksTheCornersOnly) {
  Stage stage;
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  sheet->AddChild(QORSightsRep::CreateRep({0, 0}, 10, 4));
  // A unit of the sheet is five pixels.
  stage.Add(MakeBag(QOR4x4Matrix({0.1, 0, 0}, {0, 0.1, 0}, {0, 0, 0.1}, QORMathVector()),
                    QOR2DTo3DRep::CreateRep(sheet, QORMathPointf(), {1, 0, 0}, {0, 1, 0}, 0)));
  stage.Draw();
  const auto isMarked = [&](int x, int y) {
    // A line on the border of two pixels may light either, so the upper left neighbour counts too.
    // The shift drops the alpha byte, which black has set as well.
    return (stage.At(x, y) | stage.At(x - 1, y - 1)) >> 8 != Black >> 8;
  };
  EXPECT_TRUE(isMarked(60, 25) && isMarked(50, 35) && isMarked(140, 125) && isMarked(150, 115));
  EXPECT_FALSE(isMarked(100, 25) || isMarked(50, 75) || isMarked(100, 75));
}

TEST(QORUpdateActiveLightSourceRender, SwitchesOnTheFirstLightsWhereverTheyAre) {
  struct Limit : QORSupport {
    using QORSupport::_MaxNbLight;
  };
  Stage stage;
  QOR3DLightSourceRep* lights[4];
  for (QOR3DLightSourceRep*& light : lights) {
    light = QOR3DLightSourceRep::CreateRep();
    light->SetActive(&light - lights == 3);
    QOR3DBagRep* const farAway =
        MakeBag(QOR4x4Matrix(QORMathVectorf(1e6f, 0, 0)), MakeSquare(0, 0, 0, 1e-3f, Red));
    farAway->AddChild(light);
    stage.Add(farAway);
  }
  // The limit is static and outlives this test, so the old value is kept and put back after the
  // draw.
  const int usual = std::exchange(Limit::_MaxNbLight, 2);
  QORSupport& support = stage.GetSupport();
  support.ResetLight();
  QORUpdateActiveLightSourceRender(support).Draw(support.GetListOfViewpoint(), 0, 0);
  Limit::_MaxNbLight = usual;
  for (int i = 0; i < 4; ++i) EXPECT_EQ(lights[i]->IsActive(), i < 2) << i;
}

}  // namespace
