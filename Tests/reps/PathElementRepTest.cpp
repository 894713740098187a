#include <gtest/gtest.h>

#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QORVizBasePathElement2DRep.h"

namespace {

Held<QORRepPath> MakePath(std::initializer_list<QORRep*> reps) {
  Held<QORRepPath> path(new QORRepPath);
  for (QORRep* const rep : reps) path->AddRep(*rep, 0);
  return path;
}

TEST(PathElementReps, ShowTheirPartWhereThePathPutsIt) {
  QOR3DRep* const square = MakeSquare(0, 0, 0, 0.4f, 0xFF0000FF);
  const Held<QOR3DBagRep> bag(MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), square));
  auto* const rep = new QORVizBasePathElementRep(MakePath({bag.get(), square}).get(), 0);
  EXPECT_EQ(rep->GetBoundingElement().GetCenter().x, 1);
  Stage stage;
  stage.Add(rep);
  // The path draws a face of a custom rep as a polygon of lines.
  const auto count = [&](auto isWanted) {
    stage.Draw();
    int found = 0;
    for (int y = 0; y < Stage::Height; ++y) {
      for (int x = 0; x < Stage::Width; ++x) {
        const uint32_t color = stage.At(x, y) >> 8;
        found += color != 0 && isWanted(color);
        EXPECT_TRUE(color == 0 || x > 125);
      }
    }
    return found;
  };
  const auto isRed = [](uint32_t color) { return (color & 0xFFFF) == 0; };
  const int covered = count(isRed);
  EXPECT_GT(covered, 100);
  rep->SetForMultiColorHighlight(1);
  rep->SetColorSlot(QORColorPathElement::LastSlot);
  EXPECT_EQ(count([](uint32_t color) { return color >> 16 == 0; }), covered);
  rep->SetInvalidDraw();
  EXPECT_EQ(count([](uint32_t) { return true; }), 0);
}

TEST(PathElementReps, EndAPathThatLeadsBackToThem) {
  QOR3DBagRep* const bag = MakeBag({}, MakeSquare(0, 0, 0, 0.4f, 0xFF0000FF));
  bag->AddChild(*new QORVizBasePathElementRep(MakePath({bag}).get(), 1));
  Stage stage;
  stage.Add(bag);
  stage.Draw();
  EXPECT_NE(stage.At(100, 75) >> 8, 0u);
}

TEST(PathElementReps, TakeTheBoundsOfFlatReps) {
  QOR2DRep* const leaf = QOR2DRep::CreateRep();
  leaf->SetBoundingElement(QOR2DBoundingBox(-1, 1, -1, 1));
  const Held<QOR2DBagRep> bag(QOR2DBagRep::CreateRep());
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(1, 0), QORMathVector2Df(0, 1), QORMathPoint2Df(5, 0)));
  bag->AddChild(*leaf);
  const auto path = MakePath({bag.get(), leaf});
  const Held<QOR2DRep> flat(new QORVizBasePathElement2DRep(path.get()));
  const Held<QOR3DRep> round(new QORVizBasePathElementRep(path.get(), 0));
  EXPECT_EQ(round->GetBoundingElement().GetCenter().x, 5);
  EXPECT_EQ(QOR3DBoundingSphere(flat->GetBoundingElement()).GetCenter().x, 5);
  const Held<QOR3DRep> empty(new QORVizBasePathElementRep(MakePath({}).get(), 0));
  EXPECT_TRUE(empty->GetBoundingElement().IsInfinite());
}

}  // namespace
