// Picking as an application uses it: parts that are placed many times, their faces and edges, several views.

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <set>

#include "Math/QORMathPlane.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DTo3DRep.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// The lowest byte is the alpha, so an empty pixel reads as 0x000000FF and not as 0. The tests
// compare these values with pixels of the picture and with the colour that GetColor finds for a
// hit.
constexpr uint32_t Black = 0x000000FF, Red = 0xCC3311FF, Green = 0x22AA44FF, Blue = 0x2040C0FF;
constexpr float CenterX = Stage::Width / 2.f, CenterY = Stage::Height / 2.f;
// A square from -1 to 1 in the plane z = 0, counterclockwise as seen from above. The index lists
// below count floats and not points, so its corners are 0, 3, 6 and 9.
constexpr float Corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, Up[] = {0, 0, 1};

// Takes a point in units of the scene, with the origin in the middle of the picture. Rows of the
// window count downwards, so y changes its sign: with 50 pixels to a unit, (0.5, -0.5) lies 25
// pixels right of the middle and 25 below it. halfSize stays in pixels.
Pick PickAt(Stage& stage, float x, float y, float halfSize = 0) {
  return Pick(stage.GetSupport(), CenterX + x * Stage::PixelsPerUnit, CenterY - y * Stage::PixelsPerUnit,
              halfSize);
}

// The first three vectors are the images of the axes, and the last one is the shift. x has a scale
// of its own so that it can be mirrored alone: Place(-1, 0, 0, -1) takes x to -1 - x and leaves y
// and z as they are.
QOR4x4Matrix Place(double x, double y, double z, double scaleX = 1, double scale = 1) {
  return QOR4x4Matrix(QORMathVector(scaleX, 0, 0), QORMathVector(0, scale, 0), QORMathVector(0, 0, scale),
                      QORMathVector(x, y, z));
}

// Lists the reps from the root to the leaf, to be compared by address. It reads by index, so
// unlike GetLeaf it does not move the position inside the path, and it can take a const one.
std::vector<QORRep*> GetReps(const QORPickPath& hit) {
  std::vector<QORRep*> reps;
  for (int i = 0; i < hit.Size(); ++i) reps.push_back(hit[i]);
  return reps;
}

// Bodies of two triangles, then the edge between these, then a wire along the upper side.

QOR3DRep* MakeSurfacicBody(uint32_t color) {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  // Both triangles use the corners 0 and 6, which makes the diagonal their common side. The first
  // one lies below it and the second one above it.
  for (const std::vector<int>& triangle : {std::vector{0, 3, 6}, {0, 6, 9}})
    body->AddGeomFace(new QOR3DFaceGP(Corners, 12, Up, 3, triangle.data(), 1, nullptr, 0, nullptr, nullptr, 0,
                                      nullptr, nullptr, 0, 0x15, nullptr, nullptr),
                      QORAllocateAttributes(FaceLook(color)));
  // The edge refers to the two faces, so they have to be in the body before it.
  body->AddGeomEdge(new QOR3DEdgeGP(body->GeomFace(0), body->GeomFace(1), std::vector{0, 6}.data(), 2));
  body->SetGeomEdgesAttribut(LineLook(color));
  // From Corners + 6 on, two points are read: (1, 1, 0) and (-1, 1, 0), the ends of the upper
  // side.
  body->AddGeomElt(QORWireEdge, new QOR3DLineGP(Corners + 6, 2, 1, 1),
                   QORAllocateAttributes(LineLook(color)));
  return body;
}

// Builds the same body out of another family of primitives. The three classes must take the same
// constructor arguments as the ones used here, which is what lets one function serve both
// families.
template <class Face, class Edge, class Line>
QOR3DRep* MakeBufferBody(uint32_t color) {
  const auto makeSet = [](QORVizGeomType type, QORGraphicAttributeSet look,
                          std::initializer_list<QORVizPrimitive*> primitives) {
    // The array goes to the set and is not freed here.
    auto** const array = static_cast<QORVizPrimitive**>(std::malloc(primitives.size() * sizeof(void*)));
    std::ranges::copy(primitives, array);
    auto* const set =
        new QORVizSimplePrimitiveSet(static_cast<unsigned>(primitives.size()), array, &look, type, 0);
    // Gives up the references that came with new. From here on the primitives live by what the set
    // holds, so this must come after the set is built.
    for (QORVizPrimitive* primitive : primitives) primitive->Release();
    return set;
  };
  const unsigned triangles[] = {0, 3, 6, 0, 6, 9};
  const auto makeFace = [](const unsigned* corners) {
    return new Face(corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, Up, 0, nullptr);
  };
  // The order of the sets gives the numbers of the sub-elements: the faces are 0 and 1, the edge
  // between them 2 and the wire 3, as in the surfacic body. The edge starts reading at triangles +
  // 3, where 0 and 6 are the ends of the diagonal.
  QORVizPrimitiveSet* const sets[] = {
      makeSet(QORVizFace, FaceLook(color), {makeFace(triangles), makeFace(triangles + 3)}),
      makeSet(QORVizInternalSmoothEdge, LineLook(color), {new Edge(triangles + 3, 2, 2, 1)}),
      makeSet(QORVizWireEdge, LineLook(color), {new Line(Corners + 6, 2, 1, 1, 0)})};
  const Held<QORVizVertexBuffer> buffer(new QORViz3DFaceMutableVertexBuffer(
      4, 0, const_cast<float*>(Corners), nullptr, nullptr, 0, nullptr, nullptr, 0x15));
  QORVizVertexBufferRep* const body = QORVizVertexBufferRep::CreateRep();
  body->SetVertexBuffer(buffer.get());
  body->SetSets(3, sets);
  // The corners lie at a distance of about 1.414 from the middle, so a radius of 1.5 holds them
  // all. Whoever changes Corners has to change this too, or a pick may pass over what sticks out
  // of the sphere.
  body->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1.5f, 0));
  return body;
}

// All of them give the same shape with the same numbers, so the tests that run through this table
// need just one set of expected values.
constexpr QOR3DRep* (*BodyMakers[])(uint32_t) = {
    MakeSurfacicBody, MakeBufferBody<QORViz3DFace, QORViz3DEdge, QORViz3DLine>,
    MakeBufferBody<QORVizUV3DFace, QORVizUV3DEdge, QORVizUV3DLine>};

// A unit is a pixel, before the sheet is moved.
QOR2DViewpoint* MakeSheetView(QORSupport& support, float halfSize, float shift) {
  // The shift sits in the matrix of a bag and not in the rectangle. A hit therefore has different
  // local and global coordinates, which shows whether the matrix was applied. The caller has to
  // add the viewpoint to the support.
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(1, 0), QORMathVector2Df(0, 1), QORMathPoint2Df(shift, 0)));
  bag->AddChild(QOR2DCustomRep::CreateRep(new QOR2DRectangleGP(1, -halfSize, -halfSize, halfSize, halfSize),
                                          {0xFF041400, Green}));
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint(QORMathPoint2Df(), 1 / support.GetMMInSupportUnit());
  viewpoint->AddRep(bag);
  return viewpoint;
}

}  // namespace

// One part lies twice in a unit, which lies twice in the scene: once mirrored, and once smaller.
TEST(PickedAssembly, PathsTellInstancesApart) {
  Stage stage;
  QOR3DCustomRep* const part = MakeSquare(0, 0, 0, 0.3f, Red);
  // The two places of the part differ in x, y and z, so that no two instances end up behind each
  // other and a mixed-up matrix gives another centre.
  QOR3DBagRep* const upper = MakeBag(Place(0.25, 0.75, 0), part);
  QOR3DBagRep* const lower = MakeBag(Place(0, -0.75, 1), part);
  QOR3DBagRep* const unit = MakeBag(QOR4x4Matrix(), upper);
  unit->AddChild(*lower);
  QOR3DBagRep* const left = MakeBag(Place(-1, 0, 0, -1), unit);
  QOR3DBagRep* const right = MakeBag(Place(1, 0, 0, 0.5, 0.5), unit);
  stage.Add(left);
  stage.Add(right);
  // The centres are worked out by hand. On the left x becomes -1 - x, so 0.25 goes to -1.25. On
  // the right all is halved and then moved by 1, so (0.25, 0.75, 0) goes to (1.125, 0.375, 0), and
  // the z of the lower one becomes 0.5.
  const struct {
    QORMathPointf center;
    std::vector<QORRep*> reps;
  } instances[] = {{{-1.25f, 0.75f, 0}, {left, unit, upper, part}},
                   {{-1, -0.75f, 1}, {left, unit, lower, part}},
                   {{1.125f, 0.375f, 0}, {right, unit, upper, part}},
                   {{1, -0.375f, 0.5f}, {right, unit, lower, part}}};
  for (const auto& [center, reps] : instances) {
    const Pick pick = PickAt(stage, center.x, center.y);
    ASSERT_EQ(pick.Count(), 1);
    EXPECT_EQ(GetReps(*pick.Best()), reps);
    EXPECT_LT(pick.Best()->GetGlobalIntersection().DistanceTo(center), 1e-5);
    // The square has its middle in the origin of the part, so the local hit is the same for all
    // four instances, while the global one is the centre from the table.
    EXPECT_LT(pick.Best()->GetIntersection().DistanceTo(QORMathPointf()), 1e-5);
  }

  // A window around all of them, along the path of one.
  const Pick kept = PickAt(stage, 1, -0.375f);
  // A second element of the same part, added after the pick and inside the window as well. If
  // DrawPath went through the whole part instead of the element in the path, there would be more
  // than one hit.
  part->AddGP(new QOR3DMarkerGP(std::vector{0.2f, 0.2f, 0.f}.data(), 1, DOT, 1), LineLook(Red));
  kept.Best()->Load(1);
  QORPickPathList hits;
  // The half sizes equal the centre, so the window covers the whole picture, with all four
  // instances in it.
  QORPickingRender render(stage.GetSupport(), CenterX, CenterY, CenterX, CenterY, hits);
  render.BeginDraw(stage.GetViewpoint());
  // DrawPath starts at the top rep, so the path is rewound first. NextElement then hands out that
  // rep and leaves the path standing behind it, ready for the descent. BeginDraw and EndDraw are
  // called by hand because Draw is not used here.
  kept.Best()->InitToTopRep();
  kept.Best()->NextElement()->DrawPath(render, 0, *kept.Best());
  render.EndDraw(stage.GetViewpoint());
  ASSERT_EQ(hits.GetPathCount(), 1);
  EXPECT_EQ(GetReps(*hits.GetPickPathList()[0]), GetReps(*kept.Best()));

  right->SetShowMode(1, 0);
  EXPECT_EQ(PickAt(stage, 1, -0.375f).Count(), 0);
  // The unit is shared, so this takes the upper place out of the left instance while the lower
  // place in the same unit can still be hit.
  upper->SetPickMode(1);
  EXPECT_EQ(PickAt(stage, -1.25f, 0.75f).Count(), 0);
  EXPECT_EQ(PickAt(stage, -1, -0.75f).Count(), 1);
  // The rep is taken out of the viewpoint before it is destroyed. The kept path leads through it
  // and is no longer valid, but its leaf can still be reached, because the left bag still holds
  // the unit and with it the part.
  stage.GetViewpoint().RemoveRep(right);
  right->Destroy();
  EXPECT_FALSE(kept.Best()->IsValid());
  EXPECT_EQ(GetLeaf(*kept.Best()), part);
}

// The matrices cancel, but only in doubles.
TEST(PickedAssembly, FarFromTheOriginAndAtAnyScale) {
  // The square is made larger by as much as the matrix makes it smaller: for 1e-6 its half size is
  // 500000, which comes out as 0.5 again. Neighbouring floats near 3e4 are about 0.002 apart, far
  // more than the 1e-4 allowed below, so the matrices have to be multiplied in doubles.
  for (const double scale : {1e-6, 1.0, 1e4})
    for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
      Stage stage(projection);
      const float size = static_cast<float>(0.5 / scale);
      QOR3DBagRep* const placed = MakeBag(Place(3e4, 1e4, 0, scale, scale), MakeSquare(0, 0, 0, size, Red));
      stage.Add(MakeBag(Place(-3e4, -1e4, 0), placed));
      // The border lies at 0.5. This point is one pixel inside it, and 0.52 is one pixel outside.
      const Pick inside = PickAt(stage, 0.48f, -0.2f);
      ASSERT_EQ(inside.Count(), 1) << scale;
      EXPECT_LT(inside.Best()->GetGlobalIntersection().DistanceTo(QORMathPointf(0.48f, -0.2f, 0)), 1e-4);
      EXPECT_EQ(PickAt(stage, 0.52f, -0.2f).Count(), 0);
    }
}

TEST(PickedAssembly, InAFrustumOfTheApplication) {
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective})
    for (const int mode : {1, 2}) {
      Stage stage(projection);
      // Without light a pixel has exactly the colour of its primitive and can be compared with ==.
      stage.GetSupport().DisableLighting(1);
      const float ends[] = {-1, 0.8f, 0, 1, 0.9f, 0};
      stage.Add(MakeRep(new QOR3DLineGP(ends, 2, 1, 1), LineLook(Green)));
      stage.Add(MakeSquare(0, 0, 0, 0.5f, Red));
      // In perspective the window is given at the near distance of 5. Half the size there opens to
      // the full size at a depth of 10, so both projections show about the same part of the scene.
      const float k = projection == QORProjectionParallel ? 1 : 0.5f;
      // The window reaches from -1.5 to 2.5 and from -1 to 2, so its middle is not the origin. A
      // pick that took the frustum for a centred one would miss what is drawn.
      stage.GetViewpoint().SetFrustum(-1.5f * k, 2.5f * k, -k, 2 * k, 5, 20, mode);
      stage.Draw();
      int shown = 0, missed = 0, stray = 0;
      // Two pixels are left out at the borders, because the neighbourhood below reaches that far
      // to each side.
      for (int y = 2; y < Stage::Height - 2; ++y)
        for (int x = 2; x < Stage::Width - 2; x += 3) {
          const Pick pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 1);
          const uint32_t color = stage.At(x, y);
          bool isNear = false;
          // Runs through the 5 by 5 pixels around this one. For i = 7 the offsets are 7 % 5 - 2 =
          // 0 and 7 / 5 - 2 = -1.
          for (int i = 0; i < 25; ++i) isNear |= stage.At(x + i % 5 - 2, y + i / 5 - 2) != Black;
          shown += color == Green;
          // A coloured pixel counts as missed when nothing is hit there, and also when the best
          // hit has another colour. A hit is stray when all 25 pixels around it are black, which
          // leaves room for the window of the pick and for the width of the line.
          missed += color != Black && !(pick.Best() && GetColor(*pick.Best()) == color);
          stray += !isNear && pick.Best();
        }
      // Guards the other two counts: if the line were not in the picture at all, nothing of it
      // could be missed.
      EXPECT_GT(shown, 20) << projection << " " << mode;
      EXPECT_EQ(missed, 0) << projection << " " << mode;
      EXPECT_EQ(stray, 0) << projection << " " << mode;
    }
}

// Only their elements say that they lie in depth.
TEST(PickedAssembly, BodiesComeInTheOrderOfTheirDepth) {
  for (const auto makeBody : BodyMakers) {
    Stage stage;
    stage.GetSupport().DisableLighting(1);
    QOR3DRep *const front = makeBody(Red), *const middle = makeBody(Green), *const back = makeBody(Blue);
    // They are added as middle, front, back, so the order of adding cannot pass for the order of
    // depth.
    stage.Add(MakeBag(Place(0, 0, 0), middle));
    stage.Add(MakeBag(Place(0, 0, 1), front));
    stage.Add(MakeBag(Place(0, 0, -1), back));
    stage.Draw();
    EXPECT_EQ(stage.At(125, 100), Red);
    // This point lies below the diagonal and away from all edges, so each body gives one hit with
    // its first face. The pixel (125, 100) checked above is the same place in the picture.
    const Pick pick = PickAt(stage, 0.5f, -0.5f);
    std::vector<QORRep*> leaves;
    for (QORPickPath* hit : pick.All()) leaves.push_back(GetLeaf(*hit));
    EXPECT_EQ(leaves, (std::vector<QORRep*>{front, middle, back}));
  }
}

TEST(PickedAssembly, BodiesNumberTheirFacesEdgesAndWires) {
  using Elements = std::set<std::pair<int, float>>;  // numbers and dimensions
  for (const auto makeBody : BodyMakers) {
    Stage stage;
    stage.Add(makeBody(Red));
    // A set knows neither the order nor the repetition of hits, so what is compared is which
    // elements answer and with what dimension: 2 for a face and 1 for an edge or a wire.
    const auto getElements = [&](float x, float y) {
      Elements elements;
      const Pick pick = PickAt(stage, x, y, 2);
      for (const QORPickPath* hit : pick.All())
        elements.emplace(hit->GetCurrentSubElement(), hit->GetDimension());
      return elements;
    };
    EXPECT_EQ(getElements(0.5f, -0.5f), (Elements{{0, 2}}));
    // The point lies just above the diagonal, hence on face 1. The diagonal passes at 0.02 / 1.414
    // = 0.014 units, or 0.7 pixels, and falls into the window. Face 0 reaches into the window too,
    // but is not expected, since the middle is not on it.
    EXPECT_EQ(getElements(0.19f, 0.21f), (Elements{{1, 2}, {2, 1}}));
    // One pixel above the upper side: the wire is within the window of two pixels, while the
    // middle is beside the faces.
    EXPECT_EQ(getElements(0, 1.02f), (Elements{{3, 1}}));
  }
}

// Corners in the window are preferred as hits, but not those of the far side, whose triangles have the same
// number. Then the pin would come before the tube around it.
TEST(PickedAssembly, TheFarSideOfAFaceDoesNotReplaceTheNearOne) {
  // The axis runs from -1 to 1 or back again. The tube is the same both times, but its ends change
  // places, so the result must not depend on the side at which its triangles begin.
  for (const float direction : {1.f, -1.f}) {
    Stage stage;
    const float base[] = {-direction, 0, 0}, axis[] = {2 * direction, 0, 0};
    const QOR4x4Matrix turn(QORMathVectorf(0.2f, 0.6f, 0), QORMathPointf());
    stage.Add(MakeBag(turn, MakeRep(new QOR3DCylinderGP(base, axis, 1, 0.02f), FaceLook(Red))));
    int behind = 0;
    // Steps of 0.04 units are two pixels, the half size of the window, so the windows overlap and
    // leave no gap between them.
    for (float y = -0.7f; y < 0.7f; y += 0.04f)
      for (float x = -0.9f; x < 0.9f; x += 0.04f) {
        const Pick pick = PickAt(stage, x, y, 2);
        behind += pick.Best() && !pick.Best()->IsFrontSide();
      }
    EXPECT_EQ(behind, 0);
  }
}

TEST(PickedAssembly, HitsOfOneViewDoNotCarryTheMatrixOfAnother) {
  // The sheet comes once before and once after the view of the scene, so that each of them is
  // visited right after the other. If the matrix of the square were kept, a shift of 0.4 would
  // show in the hit on the sheet.
  for (const int sheetPlace : {0, 1})
    for (const float shift : {0.f, 0.4f}) {
      Stage stage;
      stage.Add(MakeBag(Place(shift, 0, 0), MakeSquare(0, 0, 0.5f, 1, Red)));
      QOR2DViewpoint* const sheet = MakeSheetView(stage.GetSupport(), 50, 20);
      sheet->SetDepth(1);
      stage.GetSupport().AddViewpoint(sheet, sheetPlace);
      const Pick pick = PickAt(stage, 0.1f, 0);
      ASSERT_EQ(pick.Count(), 2);
      for (const QORPickPath* hit : pick.All()) {
        // The point 0.1 is 5 pixels right of the middle, and a unit of the sheet is a pixel, so
        // the sheet answers with 5. The shift of 20 in its bag does not appear, because the global
        // hit already includes it; the local x would be -15.
        const QORMathPointf expected =
            hit->GetViewpoint() == sheet ? QORMathPointf(5, 0, 0) : QORMathPointf(0.1f, 0, 0.5f);
        EXPECT_LT(hit->GetGlobalIntersection().DistanceTo(expected), 1e-4);
      }
    }
}

// What they show goes on beyond their borders.
TEST(PickedAssembly, ViewsSideBySideAnswerOnlyForTheirOwnPixels) {
  Stage stage;
  stage.GetSupport().DisableLighting(1);
  // This view takes the columns from 10 to 90, and the sheet those from 110 to 190. They also
  // begin at different heights, so a mix-up of their rows would be noticed.
  stage.GetViewpoint().SetGLViewport(10, 20, 80, 100);
  stage.Add(MakeSquare(0, 0, 0, 9, Red));
  QOR2DViewpoint* const sheet = MakeSheetView(stage.GetSupport(), 900, 0);
  sheet->SetGLViewport(110, 30, 80, 100);
  stage.GetSupport().AddViewpoint(sheet, 1);
  stage.Draw();
  int wrong = 0;
  for (int y = 0; y < Stage::Height; y += 3)
    for (int x = 0; x < Stage::Width; x += 3) {
      // The window reaches 0.4 from the middle of the pixel and so stays inside it. No pixel can
      // get a hit that belongs to its neighbour.
      const Pick pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 0.4f);
      // The colour is told by the view that answered, and black stands for no hit. As the views do
      // not overlap, more than one hit is wrong even if the colour fits.
      const uint32_t color = !pick.Best() ? Black : pick.Best()->GetViewpoint() == sheet ? Green : Red;
      wrong += pick.Count() > 1 || color != stage.At(x, y);
    }
  EXPECT_EQ(wrong, 0);
}

// A detail view in a corner covers what lies behind it, however near that is.
TEST(PickedAssembly, ViewsOverOthersAnswerFirst) {
  Stage stage;
  stage.GetSupport().DisableLighting(1);
  stage.Add(MakeSquare(0, 0, 5, 2, Red));
  stage.GetViewpoint().AddOnTopRep(MakeSquare(0, 0, 0, 2, Red));
  for (const int place : {0, 1}) {  // below the first view, and above it
    // Looks at the same place as the first view. The three hits expected below are the square, the
    // one on top and the one added to this view, so the copy must not bring the reps along.
    auto* const detail = new QOR3DViewpoint(stage.GetViewpoint());
    detail->AddRep(MakeSquare(0, 0, -5, 1, Green));
    stage.GetSupport().AddViewpoint(detail, place);
    stage.Draw();
    const Pick pick = PickAt(stage, 0, 0);
    ASSERT_EQ(pick.Count(), 3);
    EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), place ? Green : Red);
    EXPECT_EQ(GetColor(*pick.Best()), place ? Green : Red);
    // The neighbourhood is asked as well, and it has to answer with a single hit, from the view
    // that covers the other.
    QORPickPathList near;
    QORPickingNeighbourhoodRender(stage.GetSupport(), CenterX, CenterY, 5, near)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    EXPECT_EQ(near.GetPathCount(), 1);
    EXPECT_EQ(GetColor(*near.GetPickPathList()[0]), place ? Green : Red);
    // Otherwise the detail view would still be there in the next round and add to its count.
    // Release gives up the reference from new.
    stage.GetSupport().RemoveViewpoint(detail);
    detail->Release();
  }
}

// They are met in the order of their depth, which is the worst one for a naive sort.
TEST(PickedAssembly, AWindowAroundVeryManyPoints) {
  constexpr int Count = 20000;
  std::vector<float> points;
  // All points lie at x = 0.5, which is 25 pixels from the middle and within the half width of 40.
  // They differ in z alone, by 0.00005 from one to the next.
  for (int i = 0; i < Count; ++i) points.insert(points.end(), {0.5f, 0, static_cast<float>(i) / Count});
  Stage stage;
  stage.Add(MakeRep(new QOR3DMarkerGP(points.data(), Count, DOT, 1), LineLook(Red)));
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 40, 10, hits);
  // In this mode the points of a marker answer one by one, each with its own id.
  render.SetSubSubElementsMode(QORPickingRender::Points);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  hits.SortGraphicAttributeSet(QORPickNearest);
  std::set<int> ids;
  for (const QORPickPath* hit : hits.GetPickPathList()) ids.insert(hit->GetId());
  // A point that was reported twice or not at all would leave fewer ids than there are points, as
  // long as the number of hits is right.
  EXPECT_EQ(ids.size(), size_t{Count});
  EXPECT_TRUE(std::ranges::is_sorted(hits.GetPickPathList(), {}, &QORPickPath::GetDeep));
}

TEST(PickedAssembly, AHitThatAFullListDropsLeavesNoTrace) {
  Stage stage;
  for (const float z : {1.f, 2.f}) stage.Add(MakeSquare(0, 0, z, 1, Red));
  // The marker lies behind both squares and is added last, so it is met after the list has already
  // had to turn a hit away.
  stage.Add(MakeRep(new QOR3DMarkerGP(std::vector<float>{0, 0, -1}.data(), 1, DOT, 1), {0xFF041400, Blue}));
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 1, 1, hits);
  hits.SetMaxPickLimit(1);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  // The limit of 1 still leaves two paths, a face and the marker. The second must have the
  // dimension of a point and the depth of the marker, -1. A 2, or a z of 1 or 2, would be left
  // over from a square.
  ASSERT_EQ(hits.GetPathCount(), 2);
  EXPECT_EQ(hits.GetPickPathList()[1]->GetDimension(), 0);
  EXPECT_EQ(hits.GetPickPathList()[1]->GetIntersection().z, -1);
}

TEST(PickedAssembly, EitherTheBackgroundOrTheRestMayBePicked) {
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  // The context lies in front of the edited square and covers it, so it would win if depth alone
  // decided. Both hang below one root, and the choice has to be made for each rep.
  QOR3DCustomRep *const context = MakeSquare(0, 0, 1, 1, Red), *const edited = MakeSquare(0, 0, 0, 1, Blue);
  edited->SetIn3DBackground(0);
  QOR3DBagRep* const root = MakeBag(QOR4x4Matrix(), context);
  root->AddChild(*edited);
  stage.Add(root);
  // With 4 the square outside the background is hit, and with 32 added it is the other one. In
  // both cases there is one hit, so the square left out is not merely sorted behind.
  for (const auto& [mode, rep] : {std::pair(4, edited), {4 | 32, context}}) {
    stage.GetSupport().SetBackground3DViewMode(mode);
    const Pick pick = PickAt(stage, 0.1f, 0);
    ASSERT_EQ(pick.Count(), 1);
    EXPECT_EQ(GetLeaf(*pick.Best()), rep);
  }
}

TEST(PickedAssembly, LinesThatAFaintBackgroundHidesAreNotHit) {
  for (const bool isWire : {false, true}) {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetSupport().SetBackground3DViewMode(16);
    QOR3DSemanticBagRep* const bag = QOR3DSemanticBagRep::CreateRep(isWire ? QOR3DSemanticBagRep::Wires : 0);
    bag->AddChild(*MakeSquare(0, 0, 0, 1, Red));
    stage.Add(bag);
    // The same bag is switched from faint to normal, so nothing of the first state may stick.
    for (const bool isFaint : {true, false}) {
      bag->SetIn3DBackground(isFaint);
      stage.Draw();
      EXPECT_EQ(stage.At(100, 75) != Black, !isWire || !isFaint);
      // The condition counts as 0 or 1, so exactly one hit is wanted unless the bag shows wires
      // and is faint too. The line before asks the same of the picture.
      EXPECT_EQ(PickAt(stage, 0.1f, 0).Count(), !isWire || !isFaint);
    }
  }
}

TEST(PickedAssembly, ABodyMayOfferOnlyItsFacesOrOnlyItsEdges) {
  // Mode 1 leaves the faces, 2 the edges, and 4 neither. The point used below is the one that
  // meets both a face and the diagonal.
  for (const auto& [mode, dimensions] : {std::pair(1, std::set{2.f}), {2, {1.f}}, {4, {}}}) {
    Stage stage;
    QOR3DRep* const body = MakeSurfacicBody(Red);
    body->SetRepPickMode(mode, 1);
    stage.Add(body);
    stage.Add(MakeBag(Place(0, 0, -1), MakeSurfacicBody(Blue)));
    const Pick pick = PickAt(stage, 0.19f, 0.21f, 2);
    // Multisets keep repeated hits, so an element that answered twice would be noticed here.
    std::multiset<float> own, others;
    for (QORPickPath* hit : pick.All()) (GetLeaf(*hit) == body ? own : others).insert(hit->GetDimension());
    EXPECT_TRUE(std::ranges::equal(own, dimensions)) << mode;
    // The body behind has no pick mode of its own and must still give its face and its edge. The
    // setting of the first body must not reach it.
    EXPECT_EQ(others.size(), 2u);
  }
}

// Both take away the right one of two squares.
TEST(PickedAssembly, WhatTheSupportLeavesOutIsNotHit) {
  // Six points with a normal each: a box from -9 to 0 in x and from -9 to 9 in y and z. The right
  // square begins at x = 0.6 and lies wholly outside.
  const float points[] = {0, 0, 0, -9, 0, 0, 0, 9, 0, 0, -9, 0, 0, 0, 9, 0, 0, -9},
              outwards[] = {1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1};
  QORMathPlane plane(QORMathPoint(), QORMathVector(-1, 0, 0));
  for (const bool byBox : {false, true}) {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    for (const float x : {-1.f, 1.f}) stage.Add(MakeBag(Place(x, 0, 0), MakeSquare(0, 0, 0, 0.4f, Red)));
    if (byBox) {
      stage.GetSupport().SetBoxPointAndNormal(6, points, outwards);
    } else {
      stage.GetSupport().SetSeeThruMode(1);
      stage.GetSupport().SetSeeThruPlane(&plane);
    }
    stage.Draw();
    // These pixels lie one unit left and right of the middle and 5 rows above it, which are the
    // very points picked below.
    EXPECT_NE(stage.At(50, 70), Black);
    EXPECT_EQ(stage.At(150, 70), Black);
    EXPECT_EQ(PickAt(stage, -1, 0.1f).Count(), 1);
    EXPECT_EQ(PickAt(stage, 1, 0.1f).Count(), 0);
  }
}

TEST(PickedAssembly, OverlaysArePickedByPassesOfTheirOwn) {
  Stage stage;
  QOR3DRep *const sketch = MakeSquare(0, 0, 0, 1, Green), *const handle = MakeSquare(0, 0, -1, 1, Blue);
  stage.Add(MakeSquare(0, 0, 1, 1, Red));
  stage.GetViewpoint().AddFurtiveRep(sketch);
  stage.GetViewpoint().GetBagDialog()->AddChild(*handle);
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), CenterX + 5, CenterY, 1, 1, hits);
  list<QORViewpoint>& viewpoints = stage.GetSupport().GetListOfViewpoint();
  // The three passes add to one list that is not sorted afterwards, so their order is the order of
  // the paths. By depth the red square at z = 1 would come first.
  render.DrawFurtive(viewpoints, 0, 0);
  render.DrawDialog(viewpoints, 0, 0);
  render.Draw(viewpoints, 0, 0);
  const list<QORPickPath>& paths = hits.GetPickPathList();
  ASSERT_EQ(paths.Size(), 3);
  EXPECT_EQ(GetLeaf(*paths[0]), sketch);
  EXPECT_EQ(GetLeaf(*paths[1]), handle);
  // The mark belongs to the first pass alone, so the render has to drop it before the next one
  // begins.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(paths[i]->GetFurtive(), i == 0);
}

TEST(PickedAssembly, PrioritiesMayStackASheetInSpace) {
  QOR2DCustomRep* const areas = QOR2DCustomRep::CreateRep();
  // The elements get the numbers 0, 1 and 2 with the priorities 3, 12 and 7. They lie in one
  // plane, so just the priority can order them: 12 first, then 7, then 3, which gives the numbers
  // 1, 2, 0.
  for (const unsigned priority : {3, 12, 7}) {
    QORGraphicAttributeSet look(0xFF041400, Red);
    look.SetPriority(priority);
    areas->AddGP(new QOR2DRectangleGP(1, -1, -1, 1, 1), look);
  }
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  bag->AddChild(areas);
  QOR2DTo3DRep* const sheet = QOR2DTo3DRep::CreateRep(bag, QORMathPointf(), QORMathDirectionf(1, 0, 0),
                                                      QORMathDirectionf(0, 1, 0), 0);
  // Without this the priorities would have no say in the depth of the sheet. The second number in
  // the expected pairs is what the path reports, and it grows from the best hit to the last.
  sheet->Set2DPriorityAsZ(1);
  Stage stage;
  stage.Add(sheet);
  const Pick pick = PickAt(stage, 0.3f, 0.1f);
  std::vector<std::pair<int, int>> order;
  for (const QORPickPath* hit : pick.All())
    order.emplace_back(hit->GetCurrentSubElement(), hit->GetPriority());
  EXPECT_EQ(order, (std::vector<std::pair<int, int>>{{1, 39}, {2, 81}, {0, 89}}));
}
