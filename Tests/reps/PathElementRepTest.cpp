/*
 * Draws and measures reps that stand for a path through the scene graph, and checks that they
 * follow the part at its end. Most tests build a small graph, make a path from the top down to the
 * part, hang the path element into a stage or its highlight list, and judge the result by pixels.
 * The others ask for bounds, or count what the highlight bag really draws once hundreds of
 * elements are merged. Pixels are compared before and after a change, so the order of drawing and
 * editing matters.
 */
#include <gtest/gtest.h>

#include "Image/QORPixelImage.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "meshtools/QORTrianglesCountRender.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORTransientPathElementRep.h"
#include "support/Held.h"
#include "support/Roads.h"
#include "surfacic/Bodies.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DTo3DRep.h"
#include "twod/QORVizBasePathElement2DRep.h"

namespace {

// The reps go in from the top of the graph down to the part that is meant. An empty list gives a
// path without an end, which one of the tests needs.
Held<QORRepPath> MakePath(std::initializer_list<QORRep*> reps) {
  Held<QORRepPath> path(new QORRepPath);
  for (QORRep* const rep : reps) path->AddRep(*rep, 0);
  return path;
}

TEST(PathElementReps, ShowTheirPartWhereThePathPutsIt) {
  QOR3DRep* const square = MakeSquare(0, 0, 0, 0.4f, 0xFF0000FF);
  const Held<QOR3DBagRep> bag(MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), square));
  auto* const rep = new QORVizBasePathElementRep(MakePath({bag.get(), square}).get(), 0);
  // The square lies around the origin and its bag moves it by 1, so a centre at 1 shows that
  // matrices along the path count.
  EXPECT_EQ(rep->GetBoundingElement().GetCenter().x, 1);
  Stage stage;
  stage.Add(rep);
  // The path draws a face of a custom rep as a polygon of lines.
  const auto count = [&](auto isWanted) {
    // Each count draws afresh, so it sees the changes made to the element since the last one.
    // Pixel (100, 75) shows the origin, so a square drawn without its bag's shift would light
    // pixels at x of 125 or less and fail inside the loop.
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
  // Red 0xFF0000FF has become 0xFF0000 by the shift, so its two lower bytes, green and blue, are
  // zero.
  const auto isRed = [](uint32_t color) { return (color & 0xFFFF) == 0; };
  const int covered = count(isRed);
  EXPECT_GT(covered, 100);
  rep->SetForMultiColorHighlight(1);
  rep->SetColorSlot(QORColorPathElement::LastSlot);
  // The slot's colour has no red, yet it must cover exactly as many pixels: the look changes, the
  // shape does not.
  EXPECT_EQ(count([](uint32_t color) { return color >> 16 == 0; }), covered);
  rep->SetInvalidDraw();
  EXPECT_EQ(count([](uint32_t) { return true; }), 0);
}

TEST(PathElementReps, EndAPathThatLeadsBackToThem) {
  QOR3DBagRep* const bag = MakeBag({}, MakeSquare(0, 0, 0, 0.4f, 0xFF0000FF));
  // The element hangs in the very bag that its path names, so following the path again and again
  // would have no end. That drawing returns is as much the test as the pixel.
  bag->AddChild(*new QORVizBasePathElementRep(MakePath({bag}).get(), 1));
  Stage stage;
  stage.Add(bag);
  stage.Draw();
  EXPECT_NE(stage.At(100, 75) >> 8, 0u);
}

// A selected part may be taken out of its bag, come back, come to hang deeper, or end; its siblings never
// look selected.
TEST(PathElementReps, GoWithTheirPart) {
  // The same edits run on every road of drawing, as each has to notice by itself that the selected
  // part has moved or gone.
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    Stage stage;
    Take(stage, road);
    QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
    QOR3DBagRep* const selected = MakeBag(QOR4x4Matrix(), MakeSquare(0, 0, 0, 0.4f, 0x0000FFFF));
    root->AddChild(*selected);
    root->AddChild(*MakeSquare(1.2f, 0, 0, 0.4f, 0x0000FFFF));
    stage.Add(root);
    auto* const mark = new QORVizBasePathElementRep(MakePath({root, selected}).get(), 1);
    mark->SetHighlightMode(1, 0);
    stage.GetViewpoint().AddRepForHighlight(mark);
    // Both squares have the colour 0x0000FFFF, whose top byte is zero, so a pixel with a top byte
    // other than zero comes from the highlight. The parameter limits the count to the columns left
    // of it.
    const auto countSelected = [&](int right = Stage::Width) {
      stage.Draw();
      int count = 0;
      for (int y = 0; y < Stage::Height; ++y)
        for (int x = 0; x < right; ++x) count += stage.At(x, y) >> 24 != 0;
      return count;
    };
    const auto whole = countSelected();
    EXPECT_GT(whole, 100);
    root->RemoveChild(*selected);
    // The sibling is still in the scene, so zero also shows that it did not take over the
    // highlight.
    EXPECT_EQ(countSelected(), 0);
    root->AddChild(*selected);
    EXPECT_EQ(countSelected(), whole);
    root->RemoveChild(*selected);
    QOR3DBagRep* const lower = MakeBag(QOR4x4Matrix(QORMathVectorf(-1, 0, 0)), selected);
    root->AddChild(*lower);
    // The mark still has the path from root straight to selected, though lower now lies between
    // them. The whole count must be found in the first 75 columns, where lower's shift of -1 puts
    // the square.
    EXPECT_EQ(countSelected(75), whole);
    lower->RemoveChild(*selected);
    // RemoveChild leaves the part to the caller, who ends it here while the mark still names it.
    selected->Destroy();
    EXPECT_EQ(countSelected(), 0);
  }
}

// Whatever colours the element has.
TEST(PathElementReps, ShowWithinTheScissorOfASheet) {
  // The scissor's corners span x from -1 to 0, while the strip reaches from -1 to 1, so its right
  // half must be cut away. The strip's colours are its own, and the highlight has to win over them
  // as well.
  const float leftHalf[] = {1, 4, -1, -1, 0, -1, 0, 1, -1, 1}, strip[] = {-1, -1, -1, 1, 1, -1, 1, 1},
              colors[12] = {};
  const Held<QORPixelImage> image(new QORPixelImage(80, 80, RGB));
  // Three bytes for each of the 80 by 80 pixels.
  std::fill_n(image->GetPixelsToModify(), 3 * 80 * 80, 100);
  QORGraphicPrimitive* const primitives[] = {
      new QOR2DRectangleGP(QORFilled, -1, -1, 1, 1), new QOR2DQuadStripGP(strip, 4, colors, 0),
      new QOR2DImagePixelGP(QORMathPoint2Df(0, 0), image.get(), 0, -40, -40)};
  for (QORGraphicPrimitive* const primitive : primitives) {
    SCOPED_TRACE(primitive->IsA());
    QOR2DScissorBagRep* const cut = QOR2DScissorBagRep::CreateRep();
    cut->SetScissorPolygon(leftHalf);
    QOR2DRep* const element = QOR2DCustomRep::CreateRep(primitive, {});
    cut->AddChild(*element);
    QOR3DRep* const sheet = QOR2DTo3DRep::CreateRep(cut, {}, {1, 0, 0}, {0, 1, 0}, 0);
    Stage stage;
    stage.Add(sheet);
    stage.Draw();
    // Taken before the mark is added, since it is the colour that the highlight must change.
    const uint32_t plain = stage.At(75, 75);
    auto* const mark = new QORVizBasePathElementRep(MakePath({sheet, cut, element}).get(), 1);
    mark->SetHighlightMode(1, 0);
    stage.GetViewpoint().AddRepForHighlight(mark);
    stage.Draw();
    EXPECT_NE(stage.At(75, 75), plain);
    // Right of the scissor nothing may appear, though the primitive itself reaches there.
    EXPECT_EQ(stage.At(125, 75) >> 8, 0u);
  }
}

TEST(PathElementReps, TakeTheBoundsOfFlatReps) {
  QOR2DRep* const leaf = QOR2DRep::CreateRep();
  leaf->SetBoundingElement(QOR2DBoundingBox(-1, 1, -1, 1));
  const Held<QOR2DBagRep> bag(QOR2DBagRep::CreateRep());
  // The leaf spans -1 to 1 on both axes, so this shift by 5 puts its centre at x = 5 for the flat
  // element and for the one in space.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(1, 0), QORMathVector2Df(0, 1), QORMathPoint2Df(5, 0)));
  bag->AddChild(*leaf);
  const auto path = MakePath({bag.get(), leaf});
  const Held<QOR2DRep> flat(new QORVizBasePathElement2DRep(path.get()));
  const Held<QOR3DRep> round(new QORVizBasePathElementRep(path.get(), 0));
  EXPECT_EQ(round->GetBoundingElement().GetCenter().x, 5);
  EXPECT_EQ(QOR3DBoundingSphere(flat->GetBoundingElement()).GetCenter().x, 5);
  const Held<QOR3DRep> empty(new QORVizBasePathElementRep(MakePath({}).get(), 0));
  // Without a part there is nothing to measure, and the answer is an infinite bound, not an empty
  // one.
  EXPECT_TRUE(empty->GetBoundingElement().IsInfinite());
}

// Counts the path elements that reach the renderer. The override does not call its base, so
// nothing is drawn and nothing below an element is walked. The using declaration keeps the other
// overloads visible, which the override would otherwise hide.
struct ElementCounter : QORTrianglesCountRender {
  using QORTrianglesCountRender::DrawRepresentation;
  using QORTrianglesCountRender::QORTrianglesCountRender;
  void DrawRepresentation(QORRep& rep) override { elements += rep.IsAKindOf("QORVizBasePathElementRep"); }
  int elements = 0;
};

TEST(HighlightedElements, AreDrawnTogetherWhenTheyAreMany) {
  // Elements take the faces 0 to 599, so with 700 faces each has one of its own.
  constexpr int Count = 600, Faces = 700;
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  for (int i = 0; i < Faces; ++i)
    body->AddGeomFace(MakeFace(0.005f * i - 1.75f, 0.005f), QORAllocateAttributes(FaceLook(Green)));
  Stage stage;
  stage.Add(body);
  std::vector<QOR3DRep*> elements;
  for (int i = 0; i < Count; ++i) {
    const Held<QORRepPath> path = MakePath({stage.GetViewpoint().GetBag(), body});
    int face = i;
    list<int> faces;
    faces.AppendItem(&face);
    path->SetSubElementList(faces);
    elements.push_back(QORTransientPathElementRep::CreateRep(path.get(), 1));
    elements.back()->SetGraphicAttributeSet(FaceLook(i < Count / 2 ? Red : Blue));
    elements.back()->SetInheritanceMode(QORInheritColor);
    stage.GetViewpoint().AddRepForHighlight(elements.back());
  }
  const auto countDrawn = [&] {
    ElementCounter counter(stage.GetSupport());
    stage.GetViewpoint().GetBagHighlight()->Draw(counter, 0);
    return counter.elements;
  };
  // The 600 elements differ only in face and colour, 300 red and 300 blue, so one drawn element
  // for each colour is enough.
  EXPECT_EQ(countDrawn(), 2);
  stage.Draw();
  const std::vector<uint32_t> merged = stage.GetPixels();
  // Another kind of rep among them keeps them apart.
  QOR3DRep* const other = QOR3DBagRep::CreateRep();
  stage.GetViewpoint().AddRepForHighlight(other);
  EXPECT_EQ(countDrawn(), Count);
  stage.Draw();
  // Merging is a matter of speed only: apart or together, the pixels are the same.
  EXPECT_TRUE(stage.GetPixels() == merged);
  stage.GetViewpoint().RemoveRepFromHighlight(other);
  EXPECT_EQ(countDrawn(), 2);
  other->Release();
  for (int i = 0; i < Count / 3; ++i) {
    stage.GetViewpoint().RemoveRepFromHighlight(elements[i]);
    elements[i]->Release();
  }
  // 200 red elements are gone, and the remaining 100 red and 300 blue ones are drawn one by one.
  EXPECT_EQ(countDrawn(), 2 * Count / 3);
  stage.GetViewpoint().EndRemoveRepsFromHighlight();
  // The children are pointers, so the order asked for here is that of their addresses.
  EXPECT_TRUE(std::ranges::is_sorted(*stage.GetViewpoint().GetBagHighlight()->GetChildren()));
}

}  // namespace
