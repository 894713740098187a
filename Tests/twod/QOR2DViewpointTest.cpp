/*
 * Checks how a 2D viewpoint turns sheet coordinates into pixels and back, fits what it shows into
 * a window, and keeps its reps, filters and layers. The fixture holds one viewpoint, and its
 * helpers hand over the size of the drawing with each call, because the viewpoint's methods take
 * it as arguments. Tests change zoom type, anchor, window, bounds or reps, mostly frame the
 * content, and read the result through GetPixel, GetPoint or GetView. GetView builds the viewport
 * before reading it, so it shows the state of that moment.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <utility>

#include "filters/QORVisRepTypeFilter.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "graph/QORRepPath.h"
#include "reps/QOR3DRep.h"
#include "support/Held.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLeafReps.h"
#include "twod/QORVizBasePathElement2DRep.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// A drawing of 100 x 50 pixels with 2 pixels a millimetre.
constexpr float Width = 100, Height = 50, PixelsPerMM = 2, Ratio = 1;

class SheetView : public testing::Test {
 protected:
  ~SheetView() override { viewpoint.Release(); }

  QORMathPoint2Df GetPixel(float x, float y) {
    QORMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel(x, y, pixel.x, pixel.y, Width, Height, PixelsPerMM, Ratio);
    return pixel;
  }
  QORMathPoint2Df GetPoint(float x, float y) {
    QORMathPoint2Df point;
    viewpoint.ComputeModelFromPixel(x, y, point.x, point.y, Width, Height, PixelsPerMM, Ratio);
    return point;
  }
  void ReframeOn(float xmin, float xmax, float ymin, float ymax) {
    viewpoint.ReframeOn(QOR2DBoundingBox(xmin, xmax, ymin, ymax), Width, Height, PixelsPerMM, Ratio);
  }
  // What the viewport covers: left, right, bottom, top.
  std::array<float, 4> GetView() {
    viewpoint.CreateViewport(Width, Height, PixelsPerMM, Ratio);
    std::array<float, 4> view;
    static_cast<QOR2DViewport*>(viewpoint.GetViewport())
        ->GetParameter(&view[0], &view[1], &view[2], &view[3]);
    return view;
  }

  // At 2 pixels a unit the 100 x 50 pixels show 50 x 25 units around this origin: -15 to 35 across
  // and 7.5 to 32.5 up. Many expected numbers follow from this.
  QOR2DViewpoint& viewpoint = *new QOR2DViewpoint(QORMathPoint2Df(10, 20), 1);
};

using View = std::array<float, 4>;

}  // namespace

TEST_F(SheetView, PixelsAndPointsAgree) {
  EXPECT_EQ(GetPixel(15, 20), QORMathPoint2Df(60, 25));
  EXPECT_EQ(GetPixel(10, 30), QORMathPoint2Df(50, 5)) << "rows count down";

  const QOR3x3Matrix turned(QORMathVector2Df(0.8f, 0.6f), QORMathVector2Df(-0.6f, 0.8f),
                            QORMathPoint2Df(3, 4));
  for (const QORViewpointZoomType type : {QORZoomAbsolute, QORZoomRelative, QORZoomStretched})
    for (const int anchor : {0, 1 | 4, 2 | 8, 1 | 8}) {
      QOR2DViewpoint& other = *new QOR2DViewpoint(QORMathPoint2Df(10, 20), 0.7f);
      other.SetZoomType(type);
      other.SetAnchor(static_cast<QOR2DViewpoint::Anchor>(anchor));
      other *= turned;
      // A window of no size, one inside the drawing, and one that runs 10 pixels past its right
      // edge. Pixel (30, 12) lies within the last two; a pixel beside a window would be moved to
      // its rim and not come back the same.
      const std::array<int, 4> windows[] = {{}, {20, 20, 40, 20}, {10, 0, int(Width), int(Height)}};
      for (const auto& [left, bottom, width, height] : windows) {
        other.SetGLViewport(left, bottom, width, height);
        float x = 0, y = 0, pixelX = 0, pixelY = 0;
        other.ComputeModelFromPixel(30, 12, x, y, Width, Height, PixelsPerMM, Ratio);
        other.ComputePixelFromModel(x, y, pixelX, pixelY, Width, Height, PixelsPerMM, Ratio);
        EXPECT_NEAR(pixelX, 30, 1e-3) << type << " " << anchor << " " << left;
        EXPECT_NEAR(pixelY, 12, 1e-3) << type << " " << anchor << " " << left;
      }
      other.Release();
    }
}

// A view in a part of the drawing shows the middle of the whole one, as high as it is.
TEST_F(SheetView, PartsOfTheDrawingShowTheMiddle) {
  viewpoint.SetGLViewport(50, 25, 50, 25);  // the upper right quarter
  EXPECT_EQ(GetPoint(75, 12.5f), QORMathPoint2Df(10, 20));
  // 12.5 pixels above the middle stand for 12.5 units, not 6.25: the window is half as high as the
  // drawing but shows the same height, so its scale is halved.
  EXPECT_EQ(GetPoint(75, 0), QORMathPoint2Df(10, 32.5f));
  EXPECT_EQ(GetPoint(0, 12.5f), GetPoint(50, 12.5f)) << "pixels beside it are moved to its rim";
  viewpoint.SetGLViewport(50, 0, 20, 50);
  viewpoint.SetAnchor(QOR2DViewpoint::Left);
  EXPECT_EQ(GetPoint(50, 0).x, 10) << "the anchor lies where it is seen";
}

TEST_F(SheetView, FramesWhatItIsGiven) {
  struct {
    QORViewpointZoomType type;
    // A square box in a drawing twice as wide as high: the first two types keep the proportions
    // and see 40 units across, while the stretched one scales each axis by itself and sees just
    // the box.
    View view;
  } const cases[] = {{QORZoomAbsolute, {-10, 30, 0, 20}},
                     {QORZoomRelative, {-10, 30, 0, 20}},
                     {QORZoomStretched, {0, 20, 0, 20}}};
  for (const auto& c : cases) {
    viewpoint.SetZoomType(c.type);
    ReframeOn(0, 20, 0, 20);
    const View view = GetView();
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(view[i], c.view[i], 1e-3) << c.type << " side " << i;
  }
  viewpoint.SetZoomType(QORZoomAbsolute);
  const float zoom = viewpoint.GetZoom();
  ReframeOn(7, 7, 8, 8);
  EXPECT_EQ(viewpoint.GetOrigin(), QORMathPoint2Df(7, 8));
  EXPECT_EQ(viewpoint.GetZoom(), zoom) << "a point has no size";
}

TEST_F(SheetView, LeavesRoomForSymbolsOfConstantSize) {
  // The symbols take 4 * 2 = 8 pixels whatever the zoom, so their room cannot be had by enlarging
  // the box in sheet units beforehand.
  constexpr float Size = 4, Room = Size * PixelsPerMM;
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
  QOR2DBoundingBox box(0, 40, 0, 20);
  box.sizeMM = Size;
  rep->SetBoundingElement(box);
  viewpoint.AddRep(rep);
  for (const auto type : {QORZoomAbsolute, QORZoomRelative, QORZoomStretched})
    for (const auto& [left, bottom, width, height] :
         {std::array{0, 0, 100, 50}, {20, 10, 50, 25}, {0, 0, 100, 30}, {60, 0, 40, 50}}) {
      viewpoint.SetZoomType(type);
      viewpoint.SetGLViewport(left, bottom, width, height);
      viewpoint.Reframe(Width, Height, PixelsPerMM, Ratio);
      const QORMathPoint2Df lower = GetPixel(0, 0), upper = GetPixel(40, 20);
      // Gaps on the left, right, top and bottom. Pixel rows count down while the window's bottom
      // counts up: the window 10 up and 25 high spans rows 15 to 40.
      const float spaces[] = {lower.x - float(left), float(left + width) - upper.x,
                              upper.y - (Height - float(bottom + height)), Height - float(bottom) - lower.y};
      // The tightest gap must be just the room: less would cut symbols off, more would make the
      // picture smaller than it could be.
      EXPECT_NEAR(*std::ranges::min_element(spaces), Room, 0.01) << type << ' ' << width << 'x' << height;
    }
}

// A text covers what its font needs, on the side where it lies.
TEST_F(SheetView, NotesNeedRoomOnlyWhereTheyLeaveTheSheet) {
  // Three pixels for each of the 420 x 297 units, so the border alone could fill the picture in
  // both directions.
  constexpr float BigWidth = 1260, BigHeight = 891;
  QOR2DCustomRep* const border = QOR2DCustomRep::CreateRep();
  border->SetBoundingElement(QOR2DBoundingBox(0, 420, 0, 297));
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  sheet->AddChild(border);
  viewpoint.AddRep(sheet);
  const auto getSheetWidth = [&](float part = 1) {
    const float width = part * BigWidth, height = part * BigHeight;
    viewpoint.Reframe(width, height, PixelsPerMM, Ratio);
    float left, right, y;
    viewpoint.ComputePixelFromModel(0, 0, left, y, width, height, PixelsPerMM, Ratio);
    viewpoint.ComputePixelFromModel(420, 0, right, y, width, height, PixelsPerMM, Ratio);
    return right - left;
  };
  const auto addNote = [&](float x) {
    sheet->AddChild(QOR2DAnnotationTextRep::CreateRep(
        {x, 150}, QORUnicodeString("a note of forty characters, more or less"), BASELEFT, 0, 0));
  };
  addNote(60);
  EXPECT_GT(getSheetWidth(), BigWidth - 5);
  EXPECT_LT(getSheetWidth(), BigWidth) << "the border is seen";
  // Only 20 units, about 60 pixels, are left up to the border here, and the text runs beyond it.
  // The note at 60 ends inside and costs no room.
  addNote(400);
  const float withNote = getSheetWidth();
  EXPECT_LT(withNote, BigWidth - 100);
  EXPECT_GT(withNote, BigWidth / 2);
  // How many units a text covers depends on the zoom, which the first call has changed. The result
  // must not depend on the zoom that framing finds.
  EXPECT_EQ(getSheetWidth(), withNote) << "asked twice";
  EXPECT_GT(getSheetWidth(0.2f), 0.2f * BigWidth - 5) << "a small picture shows the sheet, not the notes";
}

TEST_F(SheetView, WhatHasNoExtentLeavesTheViewAsItIs) {
  constexpr float infinity = std::numeric_limits<float>::infinity();
  const View view = GetView();
  ReframeOn(0, infinity, 0, 20);
  viewpoint.SetGLViewport(200, 100, 50, 25);  // beside the drawing
  ReframeOn(0, 20, 0, 20);
  // With a window of no size the view is that of the whole drawing again, so the last GetView can
  // be compared with the first.
  viewpoint.SetGLViewport(0, 0, 0, 0);
  QOR2DCustomRep* const everywhere = QOR2DCustomRep::CreateRep();
  QOR2DBoundingBox box;
  box.SetInfinite();
  everywhere->SetBoundingElement(box);
  viewpoint.AddRep(everywhere);
  viewpoint.Reframe(Width, Height, PixelsPerMM, Ratio);
  EXPECT_EQ(GetView(), view);
}

TEST_F(SheetView, PassesOverWhatLiesNowhere) {
  constexpr float infinity = std::numeric_limits<float>::infinity();
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  const auto add = [](QOR2DBagRep& bag, const QOR2DBoundingBox& box) {
    QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
    rep->SetBoundingElement(box);
    bag.AddChild(rep);
  };
  add(*sheet, QOR2DBoundingBox(0, 40, 0, 20));
  viewpoint.AddRep(sheet);
  const auto frame = [this] {
    viewpoint.Reframe(Width, Height, PixelsPerMM, Ratio);
    return GetView();
  };
  const View view = frame();

  // Each part stays in the sheet, so later checks include the earlier ones. The view must remain
  // that of the finite part, 0 to 40 by 0 to 20.
  add(*sheet, QOR2DBoundingBox(-infinity, infinity, -infinity, infinity));
  EXPECT_EQ(frame(), view) << "a part that nobody should cull";
  QOR2DBoundingBox endless(0, 40, 0, 20);
  endless.xmax = infinity;
  add(*sheet, endless);
  EXPECT_EQ(frame(), view) << "a box without an end on one side";
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  add(*bag, QOR2DBoundingBox(0, 1, 0, 1));
  // The child's own box is finite and only this matrix carries it off, so a check of the child's
  // box alone would not notice.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(infinity, 0)));
  sheet->AddChild(bag);
  EXPECT_EQ(frame(), view) << "a bag at infinity";
  sheet->AddChild(
      QOR2DAnnotationTextRep::CreateRep({infinity, 10}, QORUnicodeString("text"), BASELEFT, 0, 0));
  EXPECT_EQ(frame(), view) << "a text at infinity";
}

TEST_F(SheetView, FitsMarksWhereTheirPartsAreNow) {
  QOR2DCustomRep* const part = QOR2DCustomRep::CreateRep();
  part->SetBoundingElement(QOR2DBoundingBox(0, 40, 0, 20));
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  bag->AddChild(part);
  viewpoint.AddRep(bag);
  const auto frame = [&](float x) {
    bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(x, 0)));
    viewpoint.Reframe(Width, Height, PixelsPerMM, Ratio);
    return GetView();
  };
  const View near = frame(0);
  // Leaves bounds from far away behind: the mark is made while the bag stands at 1000, and the
  // next frame must measure its path where the bag is by then.
  frame(1000);
  const Held<QORRepPath> path(new QORRepPath);
  path->AddRep(*bag, 0);
  path->AddRep(*part, 0);
  viewpoint.AddPrehighlightRep(new QORVizBasePathElement2DRep(path.get()));
  EXPECT_EQ(frame(0), near);
}

TEST_F(SheetView, AClippedViewLiesBetweenAnyTwoCorners) {
  // The same rectangle of 40 x 30 pixels, given by either diagonal in both directions. The box of
  // 20 x 15 units fills it at 2 pixels a unit, so corners land on corners.
  for (const auto& [from, to] : {std::pair(QORMathPoint2Df(20, 40), QORMathPoint2Df(60, 10)),
                                 {{60, 10}, {20, 40}},
                                 {{20, 10}, {60, 40}},
                                 {{60, 40}, {20, 10}}}) {
    viewpoint.CreateClippedViewport(from, to, 2);
    ReframeOn(0, 20, 0, 15);
    EXPECT_NEAR(GetPixel(0, 0).x, 20, 1e-3);
    EXPECT_NEAR(GetPixel(20, 15).x, 60, 1e-3);
    EXPECT_NEAR(GetPixel(20, 15).y, 10, 1e-3);
  }
}

TEST_F(SheetView, FramesWhatItIsGivenOnATurnedSheet) {
  // A quarter turn that also scales by 3. The 40 units of the box then run along the 100 pixels
  // and the 20 along the 50, both at 2.5 pixels a unit, so its corners reach those of the drawing.
  viewpoint *= QOR3x3Matrix(QORMathVector2Df(0, 3), QORMathVector2Df(-3, 0), QORMathPoint2Df(200, 0));
  ReframeOn(0, 20, 0, 40);  // lies across
  const QORMathPoint2Df middle = GetPixel(10, 20), corner = GetPixel(0, 0);
  EXPECT_NEAR(middle.x, 50, 1e-3);
  EXPECT_NEAR(middle.y, 25, 1e-3);
  EXPECT_NEAR(std::abs(corner.x - 50), 50, 1e-3);
  EXPECT_NEAR(std::abs(corner.y - 25), 25, 1e-3);
}

TEST_F(SheetView, StaysWithinItsBounds) {
  viewpoint.SetTranslationBounds(0, 60, 0, 100);
  // The view of 50 units would begin at -15, left of the bound 0, so it slides by 15 and keeps its
  // width.
  EXPECT_EQ(GetView(), (View{0, 50, 7.5f, 32.5f})) << "pushed to the right";
  viewpoint.SetOrigin(QORMathPoint2Df(1000, -1000));
  EXPECT_EQ(GetPixel(60, 0), QORMathPoint2Df(100, 50)) << "before a frame, too";
  EXPECT_EQ(GetView(), (View{10, 60, 0, 25}));
  viewpoint.SetTranslationBounds(0, 20, 0, 100);
  EXPECT_EQ(GetView(), (View{-15, 35, 0, 25})) << "too narrow for the view: in its middle";

  // A window of picking is a part of the view.
  viewpoint.SetOrigin(QORMathPoint2Df(500, 500));
  // The bounds concern the whole view. Making a window of 3 x 3 pixels for picking must not write
  // a corrected origin back into the viewpoint.
  viewpoint.CreateViewportFrom(50, 25, 3, 3, Width, Height, PixelsPerMM, Ratio);
  EXPECT_EQ(viewpoint.GetOrigin(), QORMathPoint2Df(500, 500));
}

// Else reps that can be seen would be culled.
TEST_F(SheetView, ATurnedSheetIsCoveredWhole) {
  const float half = std::sqrt(0.5f);
  viewpoint *= QOR3x3Matrix(QORMathVector2Df(half, half), QORMathVector2Df(-half, half), QORMathPoint2Df());
  // The view is an upright rectangle. To hold 50 x 25 units turned by 45 degrees it must be at
  // least (50 + 25) * 0.7071 = 53 units wide and high.
  const View view = GetView();
  for (const float x : {0.f, Width})
    for (const float y : {0.f, Height}) {
      const QORMathPoint2Df corner = GetPoint(x, y);
      EXPECT_LE(view[0], corner.x);
      EXPECT_GE(view[1], corner.x);
      EXPECT_LE(view[2], corner.y);
      EXPECT_GE(view[3], corner.y);
    }
}

TEST_F(SheetView, ClippedViewsAnswerTheirCornersInOrder) {
  QORMathPoint2Df lowerLeft, upperRight;
  viewpoint.CreateClippedViewport(QORMathPoint2Df(15, 25), QORMathPoint2Df(5, 15), 1);
  GetView();
  EXPECT_EQ(viewpoint.GetClippedViewport(lowerLeft, upperRight), 1);
  // The corners went in as sheet units, upper right first, and come back as pixels: x = 5 lies at
  // 50 - 5 * 2 = 40 and y = 15 at 25 + 5 * 2 = 35.
  EXPECT_EQ(lowerLeft, QORMathPoint2Df(40, 35));
  EXPECT_EQ(upperRight, QORMathPoint2Df(60, 15));
}

TEST_F(SheetView, IgnoresWhatIsNoNumber) {
  viewpoint.SetZoom(NAN);
  // One bad coordinate spoils the pair: x = 1 is dropped with it.
  viewpoint.SetOrigin(QORMathPoint2Df(1, INFINITY));
  EXPECT_EQ(viewpoint.GetZoom(), 1);
  EXPECT_EQ(viewpoint.GetOrigin(), QORMathPoint2Df(10, 20));
  viewpoint.SetZoomBounds(0.5f, 2);
  viewpoint.SetZoom(100);
  EXPECT_EQ(viewpoint.GetZoom(), 2);
}

TEST_F(SheetView, CopiesShowNothingAndClonesOfAFrameShowTheSame) {
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
  viewpoint.AddRep(rep);
  QORVisRepTypeFilter* const filter = QORVisRepTypeFilter::Create("QOR2DCustomRep");
  EXPECT_EQ(viewpoint.AddRepTypeFilter(filter), S_OK);
  EXPECT_EQ(viewpoint.AddRepTypeFilter(filter), E_FAIL);
  filter->Release();

  QOR2DViewpoint* const copy = viewpoint.Clone();
  EXPECT_EQ(copy->GetRepList().Size(), 0);
  EXPECT_EQ(copy->GetVisFilters().Size(), 1);
  *copy = viewpoint;
  EXPECT_EQ(copy->GetVisFilters().Size(), 1) << "replaced, not added";
  copy->Release();

  const uint32_t references = rep->GetRefCount();
  for (int frame = 0; frame < 2; ++frame) {
    // The clone shows the bag of the original and not its reps one by one. Two rounds show that
    // releasing a clone leaves the rep with neither more nor fewer references, and the original
    // with its content.
    QOR2DViewpoint* const clone = viewpoint.FullClone();
    ASSERT_EQ(clone->GetRepList().Size(), 1);
    EXPECT_EQ(clone->GetRepList()[0], viewpoint.GetBag());
    clone->Release();
    EXPECT_EQ(rep->GetRefCount(), references);
    EXPECT_EQ(viewpoint.GetRepList()[0], rep);
  }
}

TEST_F(SheetView, MarksThatAreTakenOutLeaveTheBounds) {
  const auto make = [](float x) {
    QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
    rep->SetBoundingElement(QOR2DBoundingBox(x, x + 1, 0, 1));
    return rep;
  };
  viewpoint.AddRep(make(0));
  using Change = void (QOR2DViewpoint::*)(QOR2DRep*);
  constexpr std::pair<Change, Change> layers[] = {
      {&QOR2DViewpoint::AddFurtiveRep, &QOR2DViewpoint::RemoveFurtiveReps},
      {&QOR2DViewpoint::AddPrehighlightRep, &QOR2DViewpoint::RemovePrehighlightRep},
      {&QOR2DViewpoint::AddOnTopRep, &QOR2DViewpoint::RemoveOnTopReps}};
  for (const auto& [put, take] : layers) {
    QOR2DRep* const mark = make(100);
    (viewpoint.*put)(mark);
    viewpoint.ComputeBoundingElement(QORVisRoleAll);
    EXPECT_EQ(viewpoint.GetBoundingBox().xmax, 101);
    (viewpoint.*take)(mark);
    EXPECT_FALSE(viewpoint.GetBagPrehighlight()->IsInvalid()) << "a batch measures the layer at its end";
    // Back to the rep at 0, which ends at 1, without another call of ComputeBoundingElement.
    EXPECT_EQ(viewpoint.GetBoundingBox().xmax, 1);
    mark->Destroy();
  }
}

TEST_F(SheetView, TakesRepsIntoItsLayers) {
  QOR3DRep* const solid = QOR3DRep::CreateRep();
  EXPECT_EQ(viewpoint.AddRep(*solid, QORVisRoleMain), E_FAIL);
  solid->Destroy();

  QOR2DRep* const rep = QOR2DRep::CreateRep();
  EXPECT_EQ(std::as_const(viewpoint).GetBag()->GetChildren()->Size(), 0);
  // A role without a layer is answered with S_OK although nothing is added, so success does not
  // prove that the rep is shown.
  EXPECT_EQ(static_cast<QORViewpoint&>(viewpoint).AddRep(*rep, QORVisRoleMultiColorHighlight), S_OK);
  EXPECT_EQ(rep->GetNbParents(), 0) << "there is no such layer";
  for (const QORVisRepresentationRole role :
       {QORVisRoleMain, QORVisRoleFurtive, QORVisRoleHighlight, QORVisRolePrehighlight}) {
    static_cast<QORViewpoint&>(viewpoint).AddRep(*rep, role);
    EXPECT_EQ(rep->GetNbParents(), 1);
    viewpoint.RemoveRep(*rep, role, 0);
    EXPECT_EQ(rep->GetNbParents(), 0);
  }
  viewpoint.AddRep(rep);
  // Clearing a layer that does not exist must not fall back on the main one.
  viewpoint.RemoveAll(QORVisRoleMultiColorHighlight);
  EXPECT_EQ(viewpoint.GetRepList().Size(), 1);
  viewpoint.RemoveAll(QORVisRoleAll);
  EXPECT_EQ(viewpoint.GetRepList().Size(), 0);
  rep->Destroy();
}
