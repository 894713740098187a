// What the marks of a host cover, and how bodies and their colours show beside them.

#include <algorithm>
#include <gtest/gtest.h>
#include <optional>
#include <string_view>

#include "Math/QORMathPlane.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORRepPath.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "reps/QOR3DAxisRep.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "sections/QORVisClippingProfile.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/Roads.h"
#include "support/Stage.h"
#include "support/UVCylinder.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// Pixels hold red, green, blue and alpha from the highest byte to the lowest, so opaque black is
// 0x000000FF and not 0. These values must differ from one another and from 0xFF7600FF, the colour
// in which the tests expect marks, because parts are told apart by colour alone.
constexpr uint32_t Blue = 0x2040C0FF, Black = 0x000000FF, White = 0xFFFFFFFF, Green = 0x205020FF;

// Only exact matches count. A pixel that lighting or blending changes by a single step belongs to
// no colour here, so a zero means that none kept the pure colour, and a large count also shows
// that the colour arrived unshaded.
int Count(const Stage& stage, uint32_t color) {
  return static_cast<int>(std::ranges::count(stage.GetPixels(), color));
}

// The modes that the support already has are taken back before the new ones are set, so a call
// replaces the view mode instead of adding to it. It also draws, so that the pixels may be read
// straight afterwards.
void ShowAs(Stage& stage, int viewMode) {
  QORSupport& support = stage.GetSupport();
  support.SetViewMode(support.GetViewMode(), 0);
  support.SetViewMode(viewMode, 1);
  stage.Draw();
}

// Seen from a corner, on white.
QOR3DBagRep* AddTurned(Stage& stage, QOR3DRep* body) {
  // The first three vectors are the images of the axes and the last one moves the result. It
  // brings the body near the middle of the picture: the centre (0.5, 1, 1.5), which boxes get as
  // that of their bounding element, lands at about (0.08, -0.1, 0.58).
  QOR3DBagRep* const bag =
      MakeBag(QOR4x4Matrix(QORMathVectorf(0.4f, 0.1f, -0.3f), QORMathVectorf(0, 0.4f, 0.2f),
                           QORMathVectorf(0.25f, -0.1f, 0.35f), QORMathVectorf(-0.5f, -0.4f, 0)),
              body);
  // Without lighting, faces keep the exact colour of their look. On white, black edges can be
  // counted, which the black background of a plain stage would not allow.
  stage.GetSupport().SetBackgroundColor(1, 1, 1);
  stage.GetSupport().DisableLighting(1);
  stage.Add(bag);
  return bag;
}

// A box with one edge from corner to corner along two sides that are in sight.
QOR3DRep* MakeBox(bool isPacked, const QORGraphicAttributeSet* lookOfEdge = nullptr) {
  // Both branches give the same blue face and the same edge, once as sets over one vertex buffer
  // and once as separate primitives, so that a test can expect the same result of either.
  if (isPacked) {
    // Vertices are named by the place of their first float, three to a corner: 12, 15 and 21 are
    // the corners 4, 5 and 7.
    const unsigned edge[] = {12, 15, 21};
    QORVizPrimitiveSet* const sets[] = {
        lookOfEdge ? UVCylinder::MakeSet(QORVizEdge, *lookOfEdge, {new QORViz3DEdge(edge, 3, 0, 1)})
                   : BoxBodies::MakeSet(new QORViz3DEdge(edge, 3, 0, 1), QORVizEdge),
        UVCylinder::MakeSet(QORVizFace, FaceLook(Blue), {BoxBodies::MakeBoxFace<uint8_t>(true)})};
    QORVizVertexBufferRep* const rep = QORVizVertexBufferRep::CreateRep();
    rep->SetVertexBuffer(BoxBodies::MakeBuffer().get());
    rep->SetSets(2, sets);
    rep->SetBoundingElement({{0.5f, 1, 1.5f}, 2});
    return rep;
  }
  const int edge[] = {12, 15, 21};
  QORSurfacicRep* const rep = QORSurfacicRep::CreateRep();
  QOR3DFaceGP* const face = BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false));
  rep->AddGeomFace(face, QORAllocateAttributes(FaceLook(Blue)));
  rep->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, edge, 3));
  // Without a look of their own the edges come out black, which is what the tests count on the
  // white background.
  if (lookOfEdge) rep->SetGeomEdgesAttribut(*lookOfEdge);
  return rep;
}

// The same box in three faces of two opposite sides, without the edge.
QOR3DRep* MakeSides() {
  // Here corners are numbered from 0 to 7. Each row holds two opposite sides of two triangles
  // each, and the two sides differ in one bit of the corner number: 4 in the first row, 2 in the
  // second and 1 in the third. So 0, 2, 3, 1 lies opposite 4, 6, 7, 5.
  constexpr uint8_t sides[][12] = {{0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6},
                                   {0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3},
                                   {0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5}};
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  for (const auto& side : sides)
    rep->AddGP(BoxBodies::MakeFaceGP(new QORViz3DFace(side, 4, nullptr, 0, nullptr, nullptr, 0, nullptr, 0,
                                                      nullptr, 1, 0, nullptr)),
               FaceLook(Blue));
  return rep;
}

QOR3DRep* MakeSheet() {
  // Three pairs of x and y make a triangle. It goes into a 2D bag, and the outer rep lays that bag
  // into the scene by an origin and the directions of its two axes, here the plane z = 0.
  const float area[] = {-0.5f, -0.5f, 0.5f, -0.5f, 0, 0.5f};
  QOR2DCustomRep* const drawing =
      QOR2DCustomRep::CreateRep(new QOR2DPolygonGP(area, 3, 1, 1, nullptr, nullptr, nullptr), FaceLook(Blue));
  drawing->SetBoundingElement(QOR2DBoundingBox(-0.5f, 0.5f, -0.5f, 0.5f));
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  sheet->AddChild(drawing);
  return QOR2DTo3DRep::CreateRep(sheet, {}, {1, 0, 0}, {0, 1, 0}, 1);
}

// Marks what a path leads to while it lives.
class Mark {
 public:
  // The reps run from the outermost bag down to the part that is meant. Without an element the
  // mark is for the whole part, else for that one element of it. The constructor ends with a draw,
  // so the pixels already show the mark when a test goes on; a picture to compare with must be
  // taken before.
  Mark(Stage& stage, std::initializer_list<QORRep*> reps, std::optional<int> element = {},
       bool isFurtive = false, bool isAmongHighlighted = true) {
    const Held<QORRepPath> path(new QORRepPath);
    path->SetFurtive(isFurtive);
    for (QORRep* const rep : reps) path->AddRep(*rep, 0);
    list<int> elements;
    if (element) elements.AppendItem(&*element), path->SetSubElementList(elements);
    _rep = new QORVizBasePathElementRep(path.get(), isAmongHighlighted);
    _rep->SetHighlightMode(1, 0);
    stage.GetViewpoint().AddRepForHighlight(_rep);
    stage.Draw();
  }
  // The destructor destroys the rep, so a copy would destroy it a second time.
  Mark(const Mark&) = delete;
  // Nothing is drawn here. The last picture keeps showing the mark until the stage draws again,
  // which a new Mark or ShowAs does.
  ~Mark() { _rep->Destroy(); }
  QOR3DRep& Get() const { return *_rep; }

 private:
  QORVizBasePathElementRep* _rep;
};

}  // namespace

TEST(Marks, CoverAWholeEdgeAndLeaveTheBorderOfAFace) {
  for (const bool isPacked : {false, true}) {
    SCOPED_TRACE(isPacked);
    Stage stage;
    QOR3DRep* const body = MakeBox(isPacked);
    QOR3DBagRep* const bag = AddTurned(stage, body);
    ShowAs(stage, QORViewFaces | QORViewEdges);
    const int border = Count(stage, Black);
    EXPECT_GT(border, 50);
    {
      // The block ends this mark before the next one is made, as otherwise the count for the edge
      // would also see the face's. A tenth of the border may go, since the mark of a face may
      // touch its rim: of 60 black pixels more than 54 must stay.
      const Mark face(stage, {bag, body}, 0);
      EXPECT_EQ(Count(stage, Blue), 0);
      EXPECT_GT(Count(stage, Black), border * 9 / 10);
    }
    const Mark edge(stage, {bag, body}, 1);
    EXPECT_EQ(Count(stage, Black), 0);
  }
}

TEST(Marks, CoverWideEdgesWithAndWithoutFaces) {
  // A list in braces needs elements of one type. The combined flags are an int, so the single flag
  // is made one as well.
  for (const int viewMode : {QORViewFaces | QORViewEdges, int{QORViewEdges}}) {
    SCOPED_TRACE(viewMode);
    QORGraphicAttributeSet look = LineLook(Green);
    // A mark that is drawn thinner than the edge would leave green on both sides of it, so the
    // width is what puts the final zero to the test.
    look.SetThickness(5);
    Stage stage;
    QOR3DRep* const body = MakeBox(false, &look);
    QOR3DBagRep* const bag = AddTurned(stage, body);
    ShowAs(stage, viewMode);
    EXPECT_GT(Count(stage, Green), 250);
    const Mark mark(stage, {bag, body});
    EXPECT_EQ(Count(stage, Green), 0);
  }
}

TEST(Marks, CoverTheEdgesOfACuboid) {
  QOR3DCuboidRep* const box = QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides | QOR3DCuboidRep::AllEdges);
  // Sides and edges share this one look, so blue that remains at the rim once the box is marked
  // gives away an edge that the mark missed.
  box->SetGraphicAttributeSet(FaceLook(Blue));
  Stage stage;
  QOR3DBagRep* const bag = AddTurned(stage, box);
  ShowAs(stage, QORViewFaces);
  EXPECT_GT(Count(stage, Blue), 1000);
  const Mark mark(stage, {bag, box});
  EXPECT_EQ(Count(stage, Blue), 0);
}

// Also those along its outline, which lie hardly behind its faces.
TEST(Marks, CoverTheHiddenLinesOfAShape) {
  Stage stage;
  // The shape brings its own edges, seen and hidden ones. On the white background both are counted
  // as black, so the zero at the end includes the dashes of lines at the back.
  QOR3DRep* const shape = QOR3DCanonicalCylinderRep::CreateRep({0, 1, 0}, {2, 1, 0}, 0.7);
  QOR3DBagRep* const bag = AddTurned(stage, shape);
  ShowAs(stage, QORViewHiddenLines | QORViewHiddenEdges);
  EXPECT_GT(Count(stage, Black), 100);
  const Mark mark(stage, {bag, shape});
  EXPECT_EQ(Count(stage, Black), 0);
}

// Faint parts are drawn after their marks.
TEST(Marks, CoverAFaintCuboidThatFacesTheViewer) {
  constexpr int Faint = 0x10;
  for (const int view : {QORViewFaces, QORViewPolygons}) {
    SCOPED_TRACE(view);
    QOR3DCuboidRep* const box = QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides);
    box->SetGraphicAttributeSet(FaceLook(Blue));
    Stage stage;
    // Background modes only matter in the main 3D viewpoint; the test for views without a
    // background leaves this call out and sees its part in spite of the mode.
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetSupport().SetBackground3DViewMode(Faint);
    stage.Add(box);
    ShowAs(stage, view);
    const std::vector<uint32_t> before = stage.GetPixels();
    // The background is black here, so whatever is not black belongs to the box. That also counts
    // faint pixels, whose exact colour need not be known.
    const int seen = Stage::Width * Stage::Height - Count(stage, Black);
    EXPECT_GT(seen, 100);
    const Mark mark(stage, {box});
    // Equality works in both directions: fewer changes would mean that some of the box shows
    // through its mark, and more would mean that the mark reaches beyond it.
    EXPECT_EQ(CountDifferences(before, stage.GetPixels()), seen);
  }
}

// Thin and wide ones, on a face with slivers that is seen from a corner or from straight above.
TEST(Marks, LeaveTheLinesOnAFace) {
  for (const int width : {1, 2, 5})
    for (const auto& [isTurned, isPainted] : {std::pair(false, false), {true, false}, {true, true}}) {
      SCOPED_TRACE(testing::Message() << width << ' ' << isTurned << ' ' << isPainted);
      // The outline has 43 corners: one at the lower left, 41 up the right side from y = -1 at i =
      // 0 to y = 1 at i = 40, and one at the upper left. So it is a plain square in shape, but its
      // triangles are long and thin, which makes their depths hard to match.
      std::vector<float> corners = {-1, -1, 0};
      for (int i = 0; i <= 40; ++i) corners.insert(corners.end(), {1, static_cast<float>(i) / 20 - 1, 0});
      corners.insert(corners.end(), {-1, 1, 0});
      const float normal[] = {0, 0, 1};
      const float line[] = {-0.8f, -0.5f, 0, 0.1f, 0.7f, 0, 0.8f, -0.3f, 0};
      // These are places of first floats again, hence the corners 0 and 1, and the edge runs along
      // the lower side.
      const int border[] = {0, 3};
      QOR3DFaceGP* const face = MakeFlatFace(corners, normal);
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      body->AddGeomFace(face, QORAllocateAttributes(FaceLook(Blue)));
      body->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, border, 2));
      if (isPainted) {
        const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
        material->SetMaterialPropertiesActivation(1);
        body->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
      }
      QORGraphicAttributeSet look = LineLook(Green);
      look.SetThickness(width);
      Stage stage;
      QOR3DBagRep* const bag =
          MakeBag(isTurned ? QOR4x4Matrix(QORMathVectorf(0.9f, 0.1f, -0.4f), QORMathVectorf(0, 0.4f, 0.9f),
                                          QORMathVectorf(0.25f, -0.8f, 0.35f), QORMathVectorf())
                           : QOR4x4Matrix(),
                  body);
      stage.Add(bag);
      // The line is a sibling of the body in the same bag and lies in the plane of its face at z =
      // 0. Its depth thus equals that of the face, and only the order and the offsets of drawing
      // decide which of them is in front.
      bag->AddChild(*MakeRep(new QOR3DLineGP(line, 3, QORCopyArrays, QORLineOpen), look));
      stage.GetSupport().SetBackgroundColor(1, 1, 1);
      ShowAs(stage, QORViewFaces | QORViewEdges | (isPainted ? int{QORViewMaterials} : 0));
      const int seen = Count(stage, Green);
      EXPECT_GT(seen, 40);
      {
        // Element 0 is the face alone. All of its blue must go while the line on it stays, apart
        // from a twentieth for pixels at its ends and borders.
        const Mark mark(stage, {bag, body}, 0);
        EXPECT_EQ(Count(stage, Blue), 0);
        EXPECT_GT(Count(stage, Green), seen * 95 / 100) << "of a marked face";
      }
      // The mark is gone by now, and the part itself is highlighted instead. It is drawn
      // differently, yet must not swallow the line either.
      body->SetHighlightMode(1, 0);
      stage.Draw();
      EXPECT_GT(Count(stage, Green), seen * 95 / 100) << "of a highlighted part";
    }
}

// Each of many wide lines lies beside the one before, and leads on behind the square.
TEST(Marks, StayBehindWhatHidesTheirPart) {
  std::vector<float> corners = {-1, -1, 0};
  // The right side is cut into 200 steps of 0.01, so the triangles are thinner than their lines of
  // width 3, and neighbouring lines overlap.
  for (int i = 0; i <= 200; ++i) corners.insert(corners.end(), {1, static_cast<float>(i) / 100 - 1, 0});
  const float normal[] = {0, 0, 1};
  QORGraphicAttributeSet look = FaceLook(Blue);
  look.SetThickness(3);
  QOR3DRep* const part = MakeRep(MakeFlatFace(corners, normal), look);
  Stage stage;
  stage.Add(part);
  // A larger z is nearer to the viewer, so this square hides a piece of the part. Its green tells
  // whether marks come through from behind.
  stage.Add(MakeSquare(0.4f, 0, 0.5f, 0.4f, Green));
  ShowAs(stage, QORViewFaces | QORViewEdges);
  const int seen = Count(stage, Green);
  const Mark mark(stage, {part});
  EXPECT_EQ(Count(stage, Blue), 0);
  // Up to a fifth of the square may go, as the wide lines of the mark may spill over its rim.
  EXPECT_GT(Count(stage, Green), seen * 8 / 10);
}

// Rims only stand in where no edge is in sight.
TEST(Marks, AreTheSameEdgesInAllViews) {
  for (const bool isPacked : {false, true}) {
    SCOPED_TRACE(isPacked);
    const Held<QORSurfacicRep> full(QORSurfacicRep::CreateRep());
    // By their first floats, these are the edge from corner 1 to 3 at the back and the one over 4,
    // 5 and 7 in front. The first is added as an ordinary edge and the second as a smooth one,
    // which a view may show or leave out.
    const int behind[] = {3, 9}, inSight[] = {12, 15, 21};
    QOR3DFaceGP* const face = BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false));
    full->AddGeomFace(face, QORAllocateAttributes(FaceLook(Blue)));
    full->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, behind, 2));
    full->AddGeomElt(QORInternalSmoothEdge, new QOR3DEdgeGP(face, nullptr, inSight, 3), nullptr);
    full->SetBoundingElement({{0.5f, 1, 1.5f}, 2});
    QOR3DRep* body = full.get();
    if (isPacked) {
      QORVizSurfacicRepProxy* const proxy = QORVizSurfacicRepProxy::CreateRep();
      proxy->BuildFrom(full.get(), 1);
      proxy->SetBoundingElement(full->GetBoundingElement());
      body = proxy;
    } else {
      // The bag takes over one reference to its child and the holder gives back another, so a body
      // that goes into the bag itself needs a second one. The proxy of the other branch comes with
      // its own.
      full->AddRef();
    }
    Stage stage;
    QOR3DBagRep* const bag = AddTurned(stage, body);
    // The mark is made before the first view mode is set and lives through the three of them, so
    // each count is that of the same mark, drawn anew.
    const Mark mark(stage, {bag, body});
    std::vector<int> counts;
    for (const int more : {0, int{QORViewTransparentSmoothEdges}, int{QORViewHiddenEdges}}) {
      ShowAs(stage, QORViewFaces | QORViewEdges | more);
      counts.push_back(Count(stage, 0xFF7600FF));
    }
    // The first view sets the measure. Asking for smooth edges must not alter the mark at all, as
    // it already covers the one in front; hidden edges may add fewer than 40 pixels, for the
    // dashes of the edge at the back.
    EXPECT_GT(counts[0], 50);
    EXPECT_EQ(counts[1], counts[0]);
    EXPECT_LT(counts[2], counts[0] + 40) << "with the dashes of one edge";
  }
}

TEST(Marks, ShowWhereNoEdgeIsInSight) {
  // Stretched this far, the body fills the picture and its edges lie outside. The point (0.3, 0.5,
  // 0) of the body lands at the origin: 300 - 300, 500 - 500 and 60 - 60. From there the slant
  // lifts z by 0.2 for each unit of x, so that x = 1 of the body is at x = 700 and z = 140.
  constexpr float Size = 1000;
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const char* const kind : {"body", "packed body", "pipe"}) {
      SCOPED_TRACE(kind);
      // The kinds are plain character pointers. Comparing them with a string_view compares the
      // text, where two pointers would compare addresses.
      const bool isPipe = kind == std::string_view("pipe");
      Stage stage(projection);
      QOR3DRep* const body = isPipe ? QOR3DCylinderRep::CreateRep({0, 0.5f, 0}, {1, 0.5f, 0}, 0.5f, nullptr)
                                    : MakeBox(kind == std::string_view("packed body"));
      body->SetGraphicAttributeSet(FaceLook(Blue));
      // The diagonals of its polygons lie beside the picture, and it slants, so that corners may lie behind
      // the eye.
      QOR3DBagRep* const bag =
          MakeBag(QOR4x4Matrix(QORMathVectorf(Size, 0, 0.2f * Size), QORMathVectorf(0, Size, 0),
                               QORMathVectorf(0, 0, 0.01f),
                               QORMathVectorf(-0.3f * Size, -0.5f * Size, -0.06f * Size)),
                  body);
      stage.Add(bag);
      for (const int outlines : {0, int{QORViewOutlines}}) {
        ShowAs(stage, QORViewFaces | QORViewEdges | outlines);
        const std::vector<uint32_t> before = stage.GetPixels();
        // If the first pixel were background, the body would not fill the picture, and the limits
        // below would say nothing.
        ASSERT_NE(before[0], Black);
        const Mark mark(stage, {bag, body});
        const int marked = CountDifferences(before, stage.GetPixels());
        EXPECT_GE(marked, Stage::Height);
        // A frame of one pixel around the picture has 2 * (Width + Height) - 4 pixels, so a mark
        // that filled the face would break this limit by far. The lower limit asks for no less
        // than one upright side.
        EXPECT_LE(marked, 2 * (Stage::Width + Stage::Height)) << "more than the rim of what one sees";
      }
      // The marks of the loop above have ended. This one is kept over two more views, where it
      // must not bring up a rim, because no filled face is there for it to surround.
      const Mark mark(stage, {bag, body});
      ShowAs(stage, QORViewEdges);
      EXPECT_EQ(Count(stage, Black), Stage::Width * Stage::Height) << "no face in sight";
      if (isPipe) continue;  // its sides mark it in drawings
      ShowAs(stage, QORViewHiddenLines);
      EXPECT_EQ(Count(stage, Black), Stage::Width * Stage::Height) << "drawings leave faces blank";
    }
  }
}

// It faces the viewer, and reaches far beyond the picture on three sides.
TEST(Marks, ShowTheRimOfACapWhereNoEdgeIsInSight) {
  // In x and y the body is stretched a thousandfold and moved down by as much, so that its side at
  // x = 0 stands upright in the middle of the picture and the others are out of sight. In z it
  // keeps its size and is moved back by 2, and the plane at z = 0 cuts it.
  constexpr float Size = 1000;
  float point[] = {0, 0, 0}, away[] = {0, 0, -1};
  QOR3DRep* const body = MakeBox(false);
  body->SetGraphicAttributeSet(FaceLook(Blue));
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(Size, 0, 0), QORMathVectorf(0, Size, 0),
                                                QORMathVectorf(0, 0, 1), QORMathVectorf(0, -Size, -2)),
                                   body);
  Stage stage;
  stage.Add(bag);
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().AddClippingPlane(1, point, away, VisClipPlaneDesc::Capped);
  for (const int viewMode : {QORViewFaces | QORViewEdges, int{QORViewHiddenLines}}) {
    ShowAs(stage, viewMode);
    const std::vector<uint32_t> before = stage.GetPixels();
    // The right of the picture must show the cap and the left the background. Otherwise there is
    // no border in sight, and the rest of the test would be pointless.
    ASSERT_NE(stage.At(Stage::Width - 10, 10), stage.At(10, 10)) << viewMode;
    const Mark mark(stage, {bag, body});
    EXPECT_GE(CountDifferences(before, stage.GetPixels()), Stage::Height) << viewMode;
  }
}

// Which hide the edges of the part in straight views, and also lie where two caps meet. A face covers no more
// than it adds.
TEST(Marks, CoverTheBordersOfCaps) {
  // The profile is a step: z = 1 up to x = 0.5, then down to z = 0.5. The two planes are z = 1 and
  // the slanted x + z = 1.5, which passes through (0.5, 0, 1). Either way two caps in sight meet
  // at x = 0.5, with a border between them.
  const float line[] = {-9, 0, 1, 0.5f, 0, 1, 0.5f, 0, 0.5f, 9, 0, 0.5f};
  const float points[] = {0, 0, 1, 0.5f, 0, 1}, normals[] = {0, 0, -1, -1, 0, -1};
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, 1, 0}, -1));
  profile->SetPolygon(4, line);
  const Held<QORVisClippingSectionsFilter> sections(QORVisClippingSectionsFilter::Create());
  sections->AddClippingGeom(profile.get());
  const Held<QORVisFilter> planes(
      QORVisClippingFilter::Create(2, points, normals, nullptr, nullptr, VisClipPlaneDesc::Capped));
  // The two holders have different types, and the cast makes both elements plain filter pointers,
  // as the list needs.
  for (QORVisFilter* const filter : {planes.get(), static_cast<QORVisFilter*>(sections.get())})
    for (const bool hasEdge : {false, true}) {
      Stage stage;
      // The eye moves sideways by the x and y of the box's centre, so that it looks straight at
      // the caps and the sides of the box fall behind their borders.
      stage.GetViewpoint().SetEyePosition(stage.GetViewpoint().GetEyePosition() + QORMathVector(0.5, 1, 0));
      QOR3DRep* const body = hasEdge ? MakeBox(false) : MakeSides();
      QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
      bag->AddFilter(filter);
      bag->AddChild(*body);
      stage.Add(bag);
      ShowAs(stage, QORViewFaces | QORViewEdges);
      EXPECT_NEAR(Count(stage, White), 400, 8);
      // The mark is declared in the condition, so it ends with this statement and is gone before
      // the whole body is marked. It is made for both bodies, but only the one of three faces has
      // its count checked: one face takes about 200 of the 400 white pixels.
      if (const Mark face(stage, {bag, body}, 2); !hasEdge) {
        EXPECT_NEAR(Count(stage, White), 200, 8);
      }
      const Mark mark(stage, {bag, body});
      EXPECT_EQ(Count(stage, White), 0);
      // The borders had 400 white pixels, give or take 8. At least 392 in the colour of marks
      // shows that they were painted over and did not merely vanish.
      EXPECT_GE(Count(stage, 0xFF7600FF), 392);
    }
}

// So thin that its back lies hardly behind its front, beside how far one sees.
TEST(Marks, ShowWhereTheOnlyEdgeIsAtTheBackOfAThinBody) {
  const int edge[] = {0, 9};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  QOR3DFaceGP* const face = BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false));
  body->AddGeomFace(face, QORAllocateAttributes(FaceLook(Blue)));
  body->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, edge, 2));
  body->SetBoundingElement({{0.5f, 1, 1.5f}, 2});
  // Depth shrinks to a millionth while x and y are halved. The edge from corner 0 to 3 at the back
  // is then almost as near as the front, and a comparison of depths with some tolerance could take
  // it for visible.
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(0.5f, 0, 0), QORMathVectorf(0, 0.5f, 0),
                                                QORMathVectorf(0, 0, 1e-6f), QORMathVectorf()),
                                   body);
  Stage stage;
  stage.Add(bag);
  ShowAs(stage, QORViewFaces | QORViewEdges);
  const std::vector<uint32_t> before = stage.GetPixels();
  const Mark mark(stage, {bag, body});
  EXPECT_GT(CountDifferences(before, stage.GetPixels()), 50);
}

// The view shows only the outlines of others.
TEST(Marks, CoverAllOfWhatHasAViewModeOfItsOwn) {
  // Each entry makes its part only when called, because a stage takes over what is added to it and
  // each round has a new stage. The lambdas capture nothing, so they turn into plain function
  // pointers.
  const std::pair<const char*, QOR3DRep* (*)()> kinds[] = {
      {"levels",
       []() -> QOR3DRep* {
         QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
         levels->AddLod(MakeSquare(0, 0, 0, 1, Blue), 0);
         return levels;
       }},
      {"bag with levels",
       []() -> QOR3DRep* {
         QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
         bag->AddLodRep(MakeSquare(0, 0, 0, 1, Blue), 1e-9f);
         bag->SetBoundingElement({{}, 2});
         return bag;
       }},
      {"cuboid", []() -> QOR3DRep* {
         QOR3DCuboidRep* const box =
             QOR3DCuboidRep::CreateRep({-0.5f, -0.5f, 0}, {1, 0, 0}, {0.2f, 1, 0}, {0, 0, 0.5f}, 0);
         box->SetGraphicAttributeSet(FaceLook(Blue));
         return box;
       }}};
  for (const auto& [name, make] : kinds) {
    SCOPED_TRACE(name);
    Stage stage;
    stage.GetSupport().DisableLighting(1);
    QOR3DRep* const part = make();
    // The part is told to show edges, although the view asks for outlines. Its mark has to follow
    // the mode of the part, or lines inside its outline would stay blue.
    part->SetViewMode(QORViewEdges, 1, 0);
    stage.Add(part);
    ShowAs(stage, QORViewOutlines);
    const int rest = Count(stage, Black);
    EXPECT_GT(Count(stage, Blue), 400);
    const Mark mark(stage, {part});
    EXPECT_EQ(Count(stage, Blue), 0);
    // The black between the lines must stay as it was, so the mark may cover the lines of the part
    // but must not fill its surface.
    EXPECT_EQ(Count(stage, Black), rest);
  }
}

TEST(Marks, CoverAWireFrameBesideItsOutlines) {
  Stage stage;
  stage.GetSupport().DisableLighting(1);
  QOR3DRep* const ball = MakeBall(0, 0, 0, 1, Blue);
  stage.Add(ball);
  // Edges and outlines are drawn together in the same blue. The mark must cover both, and a line
  // of either kind that it left out would show up in the count.
  ShowAs(stage, QORViewEdges | QORViewOutlines);
  EXPECT_GT(Count(stage, Blue), 400);
  const Mark mark(stage, {ball});
  EXPECT_EQ(Count(stage, Blue), 0);
}

// That of a drawing covers what lies before it.
TEST(Marks, LookAlikeBesideMaterials) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMaterialPropertiesActivation(1);
  for (const bool isDressed : {false, true}) {
    SCOPED_TRACE(isDressed);
    QOR3DRep* const part = MakeSquare(-1.5f, 0, 0, 0.2f, Blue);
    if (isDressed) part->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), part);
    // The drawing lies in the middle at z = 0, beside a square that is moved off to x = -1.5. Only
    // that square gets the material, so the two rounds differ in a neighbour of the drawing and
    // must still end with the same pixel.
    bag->AddChild(*MakeSheet());
    Stage stage;
    stage.Add(bag);
    // The white square at z = 1 hides the drawing, as the check before the mark confirms. The mark
    // of the bag then shows through at the same place, because that of a drawing is not held back
    // by depth.
    stage.Add(MakeSquare(0, 0, 1, 1, White));
    ShowAs(stage, QORViewFaces | QORViewMaterials);
    EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), White);
    const Mark mark(stage, {bag});
    EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), 0xFF7600FF);
  }
}

// Small ones, and steep ones: neither a push nor a rounding brings them before their mark.
TEST(Marks, CoverFacesWithMaterials) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMaterialPropertiesActivation(1);
  QOR3DCanonicalRep* const ball = QOR3DCanonicalSphereRep::CreateRep({}, 0.15f);
  // A sag this small against a radius of 0.15 splits the ball into many tiny triangles, where
  // rounding of their corners weighs most.
  ball->SetGeomSag(0.0005f);
  for (QOR3DRep* const part : {static_cast<QOR3DRep*>(ball),
                               static_cast<QOR3DRep*>(QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides))}) {
    part->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
    Stage stage;
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), part);
    stage.Add(bag);
    for (int turn = 0; turn < 40; ++turn) {
      SCOPED_TRACE(turn);
      // The vector grows from zero at turn 0 to 3.9 times (1, 0.3, 0.2) at turn 39, so the faces
      // pass through many slopes, with some nearly edge-on.
      bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0.3f, 0.2f) * (0.1f * turn), QORMathPointf()));
      ShowAs(stage, QORViewFaces | QORViewMaterials);
      // This picture is free of marks: the one of the last turn ended with its round, and ShowAs
      // has drawn since.
      const std::vector<uint32_t> before = stage.GetPixels();
      const int seen = Stage::Width * Stage::Height - Count(stage, Black);
      EXPECT_GT(seen, 100);
      const Mark mark(stage, {bag, part});
      EXPECT_EQ(CountDifferences(before, stage.GetPixels()), seen);
    }
  }
}

// Whichever comes first, and however steep it is.
TEST(Marks, HighlightedFacesStayBehindThoseBesideThem) {
  QOR3DCustomRep* const cube = QOR3DCustomRep::CreateRep();
  constexpr int Sides = 6;
  // The side goes into the green byte: side 0 is 0x002000FF and side 5 is 0x007000FF. No two sides
  // share a colour, and none is that of the background, so each can be counted by itself.
  const auto getColor = [](int side) { return uint32_t(0x20 + 0x10 * side) << 16 | Black; };
  for (int side = 0; side < Sides; ++side) {
    // Two sides share an axis, and odd ones face backwards. For these u and v change places, which
    // reverses the order of the corners so that it still fits the normal: side 0 runs over y and
    // z, side 1 over z and y, both with x as axis.
    const int axis = side / 2, u = (axis + 1 + side % 2) % 3, v = 3 - axis - u;
    float corners[12], normal[3] = {};
    normal[axis] = side % 2 ? -1.f : 1.f;
    for (int i = 0; i < 4; ++i) {
      corners[3 * i + axis] = normal[axis];
      corners[3 * i + u] = i == 1 || i == 2 ? 1.f : -1.f;
      corners[3 * i + v] = i >= 2 ? 1.f : -1.f;
    }
    cube->AddGP(MakeFlatFace(corners, normal), FaceLook(getColor(side)));
  }
  cube->SetBoundingElement({{}, 2});
  Stage stage;
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), cube);
  stage.Add(bag);
  stage.GetSupport().DisableLighting(1);
  for (int turn = 0; turn < 20; ++turn) {
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0.3f, 0.2f) * (0.1f * turn), QORMathPointf()));
    ShowAs(stage, QORViewFaces);
    const std::vector<uint32_t> before = stage.GetPixels();
    for (int side = 0; side < Sides; ++side) {
      const QORGraphicAttributeSet own = FaceLook(getColor(side));
      QORGraphicAttributeSet highlighted = own;
      highlighted.SetHighlightMode(1);
      cube->SetAttribut(side, highlighted);
      stage.Draw();
      // Just the pixels that the side had before may change. For a side that faces away the count
      // is 0, so its highlight must not come through the cube at all.
      EXPECT_EQ(CountDifferences(before, stage.GetPixels()), std::ranges::count(before, getColor(side)))
          << turn << ' ' << side;
      // The own colour is set again before the next side is tried, or two highlights would add up
      // and the comparison with the first picture would fail.
      cube->SetAttribut(side, own);
    }
  }
}

TEST(Marks, OfADrawingEndWhereItIsCut) {
  const Held<QORVisClippingSphereFilter> sphere(QORVisClippingSphereFilter::Create(0));
  // The sphere cuts through the triangle, whose corners reach from x = -0.5 to 0.5, so only a
  // piece of it is left in the picture.
  sphere->AddClippingSphere({-0.5f, 0, 0}, 0.6f);
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(sphere.get());
  bag->AddChild(*MakeSheet());
  Stage stage;
  stage.Add(bag);
  ShowAs(stage, QORViewFaces);
  const int seen = Count(stage, Blue);
  EXPECT_GT(seen, 100);
  const Mark mark(stage, {bag});
  EXPECT_EQ(Count(stage, Blue), 0);
  // What is not black is now the mark alone. As many pixels as before means that it neither goes
  // on past the cut nor stops short of it.
  EXPECT_EQ(Stage::Width * Stage::Height - Count(stage, Black), seen);
}

TEST(Marks, OfWhatTheBackgroundModeHidesAreHidden) {
  constexpr int HideBackground = 0x6, HideOthers = 0x26;
  for (const int mode : {HideBackground, HideOthers})
    for (const bool isInBackground : {false, true}) {
      Stage stage;
      stage.GetViewpoint().SetMain3DViewpoint(1);
      stage.GetSupport().SetBackground3DViewMode(mode);
      QOR3DRep* const part = MakeSquare(0, 0, 0, 0.5f, Blue);
      part->SetIn3DBackground(isInBackground);
      stage.Add(part);
      ShowAs(stage, QORViewFaces);
      const std::vector<uint32_t> before = stage.GetPixels();
      const Mark mark(stage, {part});
      // The right side tells whether the part is hidden: if it is in the background and the mode
      // hides that, or if it is not and the mode hides the others. For a part in front with
      // HideOthers, false == false gives true, and its mark must change nothing.
      EXPECT_EQ(CountDifferences(before, stage.GetPixels()) == 0, isInBackground == (mode == HideBackground));
    }
}

TEST(Marks, ShowInViewsThatHaveNoBackground) {
  constexpr int HideOthers = 0x26;
  const std::vector<float> corners = {-1, -1, 0, 1, -1, 0, 0, 1, 0};
  for (const bool isGroup : {false, true}) {
    SCOPED_TRACE(isGroup);
    // The two branches give different types, and the cast brings them to a common one. The
    // primitive leaves its holder with release, so the group takes it over.
    QOR3DRep* const part =
        isGroup
            ? static_cast<QOR3DRep*>(VisPrimitiveGroupRep::CreateRep(
                  MakeVisPrimitive(corners, VisDrawType_Triangles).release(), *MakeAttribute(FaceLook(Blue))))
            : MakeSquare(0, 0, 0, 0.5f, Blue);
    part->SetBoundingElement({{}, 2});
    part->SetIn3DBackground(0);
    Stage stage;
    // The viewpoint is not made the main 3D one, so this mode has no background to set apart. The
    // part, which is not in the background, stays in sight, and so must its mark.
    stage.GetSupport().SetBackground3DViewMode(HideOthers);
    stage.Add(part);
    ShowAs(stage, QORViewFaces);
    const std::vector<uint32_t> before = stage.GetPixels();
    const Mark mark(stage, {part});
    EXPECT_GT(CountDifferences(before, stage.GetPixels()), 50);
    // Now the mark itself is declared to be outside the background, like its part. This must not
    // hide it either.
    mark.Get().SetIn3DBackground(0);
    stage.Draw();
    EXPECT_GT(CountDifferences(before, stage.GetPixels()), 50) << "as a whole";
  }
}

// In 2D mode nothing hides them, and no plane cuts them.
TEST(Marks, CoverLinesInThePlaneOfASketch) {
  const float points[] = {-0.8f, -0.5f, 0, 0.8f, -0.3f, 0};
  for (const bool isWire : {false, true}) {
    SCOPED_TRACE(isWire);
    auto* const line = new QOR3DLineGP(points, 2, QORCopyArrays, QORLineOpen);
    QOR3DRep* part = nullptr;
    if (isWire) {
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      body->AddGeomElt(QORWireEdge, line, QORAllocateAttributes(LineLook(Green)));
      part = body;
    } else {
      part = MakeRep(line, LineLook(Green));
    }
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    // The sketch lies in z = 0, the plane of the line. The square at z = 1 would hide the line in
    // an ordinary view, and the plane through x = 0 would cut off a part of it, as it runs from x
    // = -0.8 to 0.8.
    stage.GetSupport().Set2DModePlane(QORMathPlane(QORMathPoint(0, 0, 0), QORMathDirection(0, 0, 1)));
    stage.GetSupport().Set2DMode(QORVis2DModeLowlight);
    stage.Add(part);
    stage.Add(MakeSquare(0, 0, 1, 0.5f, Blue));
    float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
    stage.GetSupport().AddClippingPlane(1, point, normal, 0);
    ShowAs(stage, QORViewFaces | QORViewEdges);
    EXPECT_GT(Count(stage, Green), 70);
    // A mark may be kept among the highlighted reps or apart from them, and must cover the whole
    // line in both cases.
    for (const bool isAmongHighlighted : {false, true}) {
      const Mark mark(stage, {part}, {}, false, isAmongHighlighted);
      EXPECT_EQ(Count(stage, Green), 0) << isAmongHighlighted;
    }
  }
}

// Its view mode leaves out axes, wires and points, also where it has just been left.
TEST(Marks, ShowBeforeAFaintBackground) {
  constexpr int Faint = 0x10;
  const std::pair<const char*, QOR3DRep* (*)()> kinds[] = {
      {"axes",
       []() -> QOR3DRep* {
         return QOR3DAxisSystemRep::CreateRep({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
       }},
      {"bag of axes", []() -> QOR3DRep* {
         QOR3DBagRep* const bag = QOR3DSemanticBagRep::CreateRep(QOR3DSemanticBagRep::Axes);
         bag->AddChild(*MakeSquare(0, 0, 0, 0.5f, Blue));
         return bag;
       }}};
  for (const auto& [name, make] : kinds) {
    SCOPED_TRACE(name);
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetSupport().SetBackground3DViewMode(Faint);
    QOR3DRep* const part = make();
    part->SetIn3DBackground(0);
    stage.Add(part);
    ShowAs(stage, QORViewFaces | QORViewEdges);
    const std::vector<uint32_t> before = stage.GetPixels();
    // The part must show before it is marked. Otherwise the changes could come from a mark of
    // something that is itself out of sight.
    EXPECT_LT(Count(stage, Black), Stage::Width * Stage::Height);
    const Mark mark(stage, {part});
    EXPECT_GT(CountDifferences(before, stage.GetPixels()), 50);
  }
}

// Whether any of a symbol may lie in the box is no matter of what else is in its bag, however that is
// stretched.
TEST(Marks, ShowOnSymbolsThatAClippingBoxLeaves) {
  // Three pairs of planes form a box around the origin, with normals that point outward: x up to
  // 0.2 either way, y up to 1 and z up to 2.
  const float points[] = {-0.2f, 0, 0, 0.2f, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -2, 0, 0, 2},
              normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    int shown = 0;
    // These are 17 places for the symbol, from 0.1 to 1.7. The matrix of the symbol holds half of
    // x and the bag doubles it, so the symbol stands at x in the scene while its bag is stretched
    // unevenly.
    for (float x = 0.1f; x < 1.8f; x += 0.1f) {
      SCOPED_TRACE(std::to_string(projection) + " " + std::to_string(x));
      bool isFirstShown = false;
      // Only the size of the neighbour differs between the two rounds. The first one notes whether
      // the symbol shows and counts it once for this place, and the second must come to the same
      // answer.
      for (const float besideIt : {0.1f, 3.f}) {
        Stage stage(projection);
        stage.GetViewpoint().SetMain3DViewpoint(1);
        stage.GetSupport().SetBoxPointAndNormal(6, points, normals);
        QOR3DRep* const symbol = QOR3DAxisRep::CreateRep(QOR4x4Matrix(QORMathVectorf(x / 2, 0, 0)), 6, 2);
        QOR3DBagRep* const bag = MakeBag(
            QOR4x4Matrix(QORMathVectorf(2, 0, 0), QORMathVectorf(0, 0.7f, 0), QORMathVectorf(0, 0, 1), {}),
            symbol);
        bag->AddChild(*MakeSquare(0, 0, -1, besideIt, Blue));
        stage.Add(bag);
        ShowAs(stage, QORViewFaces | QORViewEdges);
        const std::vector<uint32_t> before = stage.GetPixels();
        const bool isShown = Count(stage, White) != 0;
        if (besideIt < 1)
          isFirstShown = isShown, shown += isShown;
        else
          EXPECT_EQ(isShown, isFirstShown);
        const Mark mark(stage, {bag, symbol});
        // The mark has to agree with the symbol in both directions: it changes the picture where
        // the symbol shows and leaves it alone where the box has taken the symbol away.
        EXPECT_EQ(CountDifferences(before, stage.GetPixels()) != 0, isShown);
      }
    }
    // Both limits are needed. If the symbol showed at none of the 17 places of a projection, or at
    // each of them, the agreement above would prove nothing about the box.
    EXPECT_GT(shown, 0);
    EXPECT_LT(shown, 17);
  }
}

// Filters spare it, and so they spare its mark.
TEST(Marks, CoverEdgesThatArePaintedOverEverything) {
  const Held<QORVisClippingSphereFilter> sphere(QORVisClippingSphereFilter::Create(0));
  // The sphere is far from the body, so the filter would leave nothing of an ordinary part. White
  // pixels can thus only come from the overlay edge, which also has to show over the blue square
  // in front of it.
  sphere->AddClippingSphere({50, 0, 0}, 1);
  const auto look = QORGraphicAttributeSet::FromRGBA(White, QORTypeOverlay);
  for (const bool isPacked : {false, true}) {
    SCOPED_TRACE(isPacked);
    QOR3DRep* const body = MakeBox(isPacked, &look);
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(sphere.get());
    bag->AddChild(*body);
    Stage stage;
    stage.Add(bag);
    stage.Add(MakeSquare(0, 0, 3.5f, 3, Blue));
    ShowAs(stage, QORViewFaces | QORViewEdges);
    EXPECT_GT(Count(stage, White), 50);
    for (const bool isFurtive : {false, true}) {
      const Mark mark(stage, {bag, body}, {}, isFurtive);
      EXPECT_EQ(Count(stage, White), 0) << isFurtive;
    }
  }
}

TEST(Marks, CoverThePointsOfAWireWithoutEdges) {
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    Stage stage;
    // The road is chosen before the wire is added and first drawn, so that the whole round runs on
    // it.
    Take(stage, road);
    const float point[] = {0, 0, 0};
    QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
    wire->AddGeomElt(QORBoundaryPoint, new QOR3DMarkerGP(point, 1, FULLSQUARE, 1), QORAllocateAttributes({}));
    wire->SetGeomEltAttribut(QORBoundaryPoint, 0, LineLook(Blue));
    stage.Add(wire);
    ShowAs(stage, QORViewFaces | QORViewEdges);
    const int seen = Count(stage, Blue);
    EXPECT_GT(seen, 0);
    const Mark mark(stage, {wire});
    // The mark has as many pixels as the point had, so it keeps the size of the marker instead of
    // adding a border or shrinking to a dot.
    EXPECT_EQ(Count(stage, 0xFF7600FF), seen);
  }
}

// A host may add one; lines and arrows are all that its classes bring along.
TEST(Marks, CoverTheFaceOfASymbolInAllViews) {
  Stage stage;
  QOR3DAxisSystemRep* const symbol = QOR3DAxisSystemRep::CreateRep({}, {1, 0, 0}, {0, 1, 0});
  const float corners[] = {0, 0, 0, 0.5f, 0, 0, 0, 0.5f, 0}, normal[] = {0, 0, 1};
  // The first primitive of the symbol gives way to the face. The holder keeps the old one alive
  // until the call is over and then returns the reference that GetGP gave.
  symbol->Modify(Held<QORGraphicPrimitive>(symbol->GetGP(0)).get(), MakeFlatFace(corners, normal), nullptr);
  stage.Add(symbol);
  for (const int mode : {QORViewFaces, QORViewOutlines}) {
    ShowAs(stage, mode);
    const std::vector<uint32_t> before = stage.GetPixels();
    const int seen = Stage::Width * Stage::Height - Count(stage, Black);
    EXPECT_GT(seen, 100);
    const Mark mark(stage, {symbol});
    // Here the mark may change more pixels than the symbol had, as its lines may come out wider,
    // but not fewer.
    EXPECT_GE(CountDifferences(before, stage.GetPixels()), seen);
  }
}

// A transparent element without a colour of its own is less clear than these, for lack of an alpha.
TEST(Colors, OfVerticesBringTheirAlpha) {
  const std::vector<float> corners = {-1, -1, 0, 1, -1, 0, 0, 1, 0};
  const std::vector<float> colors = {1, 1, 1, 0.4f, 1, 1, 1, 0.4f, 1, 1, 1, 0.4f};
  for (const auto& [channels, expected] : {std::pair(4u, 102), std::pair(3u, 179)}) {
    const Held<VisVerticesDescription> vertices = MakePositions(corners);
    // The stride is four floats in both rounds, so with three channels the alpha is stepped over
    // and not read as the red of the next vertex.
    vertices->SetComponent(VisVertexComponent_Color, MakeRawBuffer(colors).get(), 3, channels,
                           VisDataType_Float, 0, VisVerticesDescriptionCardinality_PerVertex,
                           4 * sizeof(float));
    Held<VisPrimitive> primitive = MakeVisPrimitive(corners, VisDrawType_Triangles);
    primitive->SetVerticesDescription(vertices.get());
    QORGraphicAttributeSet look;
    look.SetType(QORTypeSkin);
    look.SetTransparentMode(1);
    VisPrimitiveGroupRep* const group =
        VisPrimitiveGroupRep::CreateRep(primitive.release(), *MakeAttribute(look));
    group->SetBoundingElement({{0, 0, 0}, 2});
    for (const Road road : {DisplayLists, DrawInformation, Engine}) {
      Stage stage;
      Take(stage, road);
      stage.Add(group);
      stage.Draw();
      // Shifting by 24 bits leaves the red byte. White over black gives the alpha as red: 0.4 *
      // 255 = 102 with the alpha of the vertices, and 179, about 0.7 * 255, without it.
      EXPECT_NEAR(int(stage.At(Stage::Width / 2, Stage::Height / 2) >> 24), expected, 1)
          << roadNames[road] << ", " << channels;
      // The group is taken out before the stage ends, so that it lives on for the next road. It is
      // destroyed once, after the last of them.
      stage.GetViewpoint().RemoveRep(group);
    }
    group->Destroy();
  }
}

TEST(Colors, OfVerticesShowOnPolygonsAndBelowNoOthers) {
  const std::vector<float> corners = {-1, -1, 0, 1, -1, 0, 0, 1, 0}, colors = {1, 0, 0, 1, 0, 0, 0, 1, 0};
  const Held<VisVerticesDescription> vertices = MakePositions(corners);
  vertices->SetComponent(VisVertexComponent_Color, MakeRawBuffer(colors).get(), 3, 3, VisDataType_Float, 0,
                         VisVerticesDescriptionCardinality_PerVertex, 0);
  Held<VisPrimitive> primitive = MakeVisPrimitive(corners, VisDrawType_Triangles);
  primitive->SetVerticesDescription(vertices.get());
  VisPrimitiveGroupRep* const group =
      VisPrimitiveGroupRep::CreateRep(primitive.release(), *MakeAttribute(FaceLook(White)));
  group->SetBoundingElement({{0, 0, 0}, 2});
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), group);
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    // The round before has left the bag inheriting its colour, which would hide the vertex
    // colours, so each round starts by taking that back.
    bag->SetInheritanceMode(QORInheritNothing);
    Stage stage;
    Take(stage, road);
    stage.Add(bag);
    ShowAs(stage, QORViewFaces | QORViewPolygons);
    EXPECT_EQ(Count(stage, White), 0);
    EXPECT_GT(Count(stage, 0xFF0000FF), 90) << "one side";
    // Fewer than 600 pixels may be other than black. That leaves room for the sides of the
    // triangle but not for its filled area, so the red comes from lines.
    EXPECT_GT(Count(stage, Black), Stage::Width * Stage::Height - 600);
    bag->SetGraphicAttributeSet(FaceLook(Blue));
    bag->SetInheritanceMode(QORInheritColor);
    ShowAs(stage, QORViewFaces);
    // Now the colour of the bag is passed down to the group, and it wins over the red of the
    // vertices.
    EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), Blue);
    stage.GetViewpoint().RemoveRep(bag);
  }
  // The bag comes out of the loop blue and with its colour inherited, and this last check relies
  // on that. The outer bag gets a composite that gathers drawing information for what is below it,
  // where the inherited colour must still win.
  QOR3DBagRep* const batch = MakeBag(QOR4x4Matrix(), bag);
  QORSGGetRenderRing(batch, true)
      ->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
  Stage stage;
  Take(stage, Engine);
  stage.Add(batch);
  ShowAs(stage, QORViewFaces);
  EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), Blue) << "merged";
}

TEST(Outlines, LookLikeTheEdgesOfTheirBodyBesideFaces) {
  constexpr uint32_t Red = 0xFF0000FF;
  Stage refined;
  refined.Add(UVCylinder::MakeCylinder());  // with white edges
  ShowAs(refined, QORViewFaces | QORViewOutlines);
  EXPECT_GT(Count(refined, White), 100);

  // Those within a body are darker than they say.
  const int edge[] = {12, 15, 21};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  QOR3DFaceGP* const face = BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false));
  body->AddGeomFace(face, QORAllocateAttributes(FaceLook(Blue)));
  body->AddGeomElt(QORInternalSharpeEdge, new QOR3DEdgeGP(face, nullptr, edge, 3),
                   QORAllocateAttributes(LineLook(Red)));
  Stage stage;
  AddTurned(stage, body);
  ShowAs(stage, QORViewFaces | QORViewOutlines);
  EXPECT_EQ(Count(stage, Red), 0);
  // Half of the red, 255 / 2 rounded down, is 127 or 0x7F, so inner edges come out as 0x7F0000FF
  // and none keeps the full red.
  EXPECT_GT(Count(stage, 0x7F0000FF), 100);
}

TEST(Bodies, HideTheirVerticesThatHaveNoAttributes) {
  Stage stage;
  // The cast holds because MakeBox creates a QORSurfacicRep when it is not asked for a packed
  // body.
  QORSurfacicRep* const body = static_cast<QORSurfacicRep*>(MakeBox(false));
  AddTurned(stage, body);
  ShowAs(stage, QORViewFaces | QORViewEdges);
  const std::vector<uint32_t> before = stage.GetPixels();
  constexpr int Farthest = 3, Nearest = 18;  // corners, by their first float
  // The far corner comes first on purpose. Its point stays in the body for the second round, but
  // as it changed nothing, the difference found then is due to the near corner alone.
  for (const auto& [corner, isSeen] : {std::pair(Farthest, false), {Nearest, true}}) {
    body->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(BoxBodies::Corners + corner, 1, CROSS, 1), nullptr);
    stage.Draw();
    EXPECT_EQ(stage.GetPixels() != before, isSeen);
  }
}
