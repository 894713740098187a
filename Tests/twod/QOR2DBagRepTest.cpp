/*
 * Checks how 2D bags accept children, share them and derive their boxes, then how a scissor
 * polygon cuts a box and how a sheet is placed in space. Children are mostly bare representations
 * with a box set by hand, so each expected box can be worked out on paper. Most box tests change a
 * bag deep in the tree and then ask its parent, which shows whether the change was passed upwards.
 * Destroying the outermost bag disposes of its children too, so tests destroy separately only what
 * no bag has taken.
 */
#include <gtest/gtest.h>
#include <utility>

#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DRep.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

QOR2DRep* MakeRep(float xmin, float xmax, float ymin, float ymax) {
  QOR2DRep* const rep = QOR2DRep::CreateRep();
  rep->SetBoundingElement(QOR2DBoundingBox(xmin, xmax, ymin, ymax));
  return rep;
}

// Puts the sides in the order xmin, xmax, ymin, ymax, so that one comparison covers the box and a
// failure prints all four numbers.
std::array<float, 4> GetSides(const QOR2DBoundingBox& box) {
  return {box.xmin, box.xmax, box.ymin, box.ymax};
}
using Sides = std::array<float, 4>;

}  // namespace

TEST(QOR2DBagRep, RefusesWhatCannotBeItsChild) {
  QOR2DBagRep* const outer = QOR2DBagRep::CreateRep();
  QOR2DBagRep* const inner = QOR2DBagRep::CreateRep();
  QOR3DRep* const solid = QOR3DRep::CreateRep();
  EXPECT_EQ(outer->AddChild(inner), S_OK);
  EXPECT_EQ(outer->AddChild(nullptr), E_FAIL);
  EXPECT_EQ(outer->AddChild(outer), E_FAIL);
  EXPECT_EQ(outer->AddChild(inner), E_FAIL) << "twice";
  EXPECT_EQ(outer->AddChild(*solid), E_FAIL);
  // Accepting it would close a circle, in which walking up or down the tree never ends.
  EXPECT_EQ(inner->AddChild(outer), E_FAIL) << "an ancestor";
  EXPECT_EQ(inner->RemoveChild(solid), E_FAIL);
  // Every attempt to add it was refused, so it has no parent to dispose of it.
  solid->Destroy();
  outer->Destroy();
}

TEST(QOR2DBagRep, ASharedChildOutlivesOneOfItsBags) {
  QOR2DBagRep* const first = QOR2DBagRep::CreateRep();
  QOR2DBagRep* const second = QOR2DBagRep::CreateRep();
  QOR2DRep* const child = MakeRep(0, 1, 0, 1);
  first->AddChild(child);
  second->AddChild(child);
  first->Destroy();
  // One parent fewer, but the child must still exist: a bag may dispose only of children that no
  // other bag holds.
  EXPECT_EQ(child->GetNbParents(), 1);
  EXPECT_EQ(child->GetRepParents(0), second);
  second->Destroy();
}

TEST(QOR2DBagRep, ItsBoxFollowsMatrixAndHiddenChildren) {
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  QOR2DBagRep* const outer = QOR2DBagRep::CreateRep();
  outer->AddChild(bag);
  QOR2DRep* const hidden = MakeRep(0, 100, 0, 1);
  hidden->SetShowMode(1, 0);
  bag->AddChild(MakeRep(0, 2, 0, 1));
  bag->AddChild(hidden);
  // A quarter turn about the origin.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(0, 1), QORMathVector2Df(-1, 0), QORMathPoint2Df(10, 0)));
  // The matrix takes (x, y) to (10 - y, x). The visible child, 0 to 2 by 0 to 1, thus becomes 9 to
  // 10 by 0 to 2, and the hidden one is left out.
  EXPECT_EQ(GetSides(outer->GetBoundingElement()), (Sides{9, 10, 0, 2}));
  bag->ComputeBoundingElement(0);
  // With the argument 0 hidden children count too, so y reaches 100. The const overload is chosen
  // here to look at the box which that call has left.
  EXPECT_EQ(GetSides(std::as_const(*bag).GetBoundingElement()), (Sides{9, 10, 0, 100}));

  bag->ResetMatrix();
  // Only the inner bag was changed, so the mark must have travelled to its parent.
  EXPECT_TRUE(outer->IsInvalid());
  EXPECT_EQ(GetSides(outer->GetBoundingElement()), (Sides{0, 2, 0, 1}));

  outer->SetShowMode(1, 0);
  // Forces the boxes to be worked out again now that the outer bag is hidden. In that state the
  // hidden child belongs to the box.
  bag->SetInvalid();
  EXPECT_EQ(GetSides(outer->GetBoundingElement()), (Sides{0, 100, 0, 1})) << "hidden, with all it holds";
  outer->SetShowMode(0, 0);
  EXPECT_EQ(GetSides(outer->GetBoundingElement()), (Sides{0, 2, 0, 1}));
  outer->Destroy();
}

TEST(QOR2DBagRep, KeepsItsPartsInSightAsItTakesThePlaceOfAnother) {
  QOR2DBagRep *const outer = QOR2DBagRep::CreateRep(), *const bag = QOR2DBagRep::CreateRep(),
                     *const other = QOR2DBagRep::CreateRep();
  QOR2DRep *const part = MakeRep(0, 2, 0, 1), *const otherPart = MakeRep(100, 102, 0, 1);
  outer->AddChild(bag);
  bag->AddChild(part);
  other->AddChild(otherPart);
  other->SetMatrix(QOR3x3Matrix(QORMathVector2Df(5, 0)));
  // Has the boxes worked out beforehand, so that the assignments below must discard them.
  // Otherwise a stale box would go unnoticed.
  for (QOR2DBagRep* const known : {outer, other}) known->GetBoundingElement();
  *bag = *other;
  // The bag takes over the matrix, a shift by 5, but keeps its own child: 0 to 2 becomes 5 to 7.
  // When the child then takes the other's box of 100 to 102, the result is 105 to 107.
  EXPECT_EQ(GetSides(outer->GetBoundingElement()), (Sides{5, 7, 0, 1}));
  *part = *otherPart;
  EXPECT_EQ(GetSides(outer->GetBoundingElement()), (Sides{105, 107, 0, 1}));
  other->Destroy();
  outer->Destroy();
}

TEST(QOR2DScissorBagRep, KeepsItsPolygonsAndRefusesSenselessOnes) {
  QOR2DScissorBagRep* const bag = QOR2DScissorBagRep::CreateRep();
  EXPECT_FALSE(bag->GetScissorPolygon());
  // The second number is the count of points, and their x and y pairs follow.
  const float triangle[] = {-1, 3, 0, 0, 4, 0, 0, 4};
  bag->SetScissorPolygon(triangle);
  EXPECT_TRUE(std::equal(std::begin(triangle), std::end(triangle), bag->GetScissorPolygon()));
  // The array has room for a single point, so the count must be judged before any point is read. A
  // refused polygon also removes the one set before.
  for (const float count : {-3.f, 1e20f, NAN}) {
    const float senseless[] = {1, count, 0, 0};
    bag->SetScissorPolygon(senseless);
    EXPECT_FALSE(bag->GetScissorPolygon()) << count;
  }
  bag->Destroy();
}

TEST(QOR2DScissorBagRep, IsNoLargerThanWhatIsSeen) {
  QOR2DScissorBagRep* const bag = QOR2DScissorBagRep::CreateRep();
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  sheet->AddChild(bag);
  bag->AddChild(MakeRep(-1000, 3, 1, 1000));
  EXPECT_EQ(GetSides(sheet->GetBoundingElement()), (Sides{-1000, 3, 1, 1000}));
  float square[] = {-1, 4, 0, 0, 4, 0, 4, 4, 0, 4};
  bag->SetScissorPolygon(square);
  // The overlap of the child, -1000 to 3 by 1 to 1000, with the square from 0 to 4 in both
  // directions.
  EXPECT_EQ(GetSides(sheet->GetBoundingElement()), (Sides{0, 3, 1, 4}));
  // A first number of 1 instead of -1 makes the outline part of the picture, so the box is the
  // whole square even where the child doesn't reach.
  square[0] = 1;
  bag->SetScissorPolygon(square);
  EXPECT_EQ(GetSides(sheet->GetBoundingElement()), (Sides{0, 4, 0, 4})) << "with its outline";
  const float beside[] = {-1, 3, 10, 0, 14, 0, 14, 4};
  bag->SetScissorPolygon(beside);
  // The child ends at x = 3 and this polygon starts at 10, so nothing is left to see.
  EXPECT_TRUE(sheet->GetBoundingElement().IsEmpty());
  sheet->Destroy();
}

TEST(QOR2DTo3DRep, PlacesASheetInSpace) {
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  bag->AddChild(MakeRep(0, 6, 0, 8));
  QOR2DTo3DRep* const rep = QOR2DTo3DRep::CreateRep(bag, QORMathPointf(1, 2, 3), QORMathDirectionf(0, 1, 0),
                                                    QORMathDirectionf(0, 0, 1), 0);
  QOR3DRep* const solid = QOR3DRep::CreateRep();
  EXPECT_NE(rep->AddChild(solid), S_OK);
  solid->Destroy();
  const QOR3DBoundingSphere& sphere = rep->GetBoundingElement();
  // The middle of the sheet is (3, 4). Its x runs along the y axis and its y along z, which gives
  // (1, 2 + 3, 3 + 4). The radius is half the diagonal of 6 by 8, so 5.
  EXPECT_EQ(sphere.GetCenter(), QORMathPointf(1, 5, 7));
  EXPECT_NEAR(sphere.GetRadius(), 5, 1e-4);
  rep->Destroy();
}
