/*
 * Draws small scenes by display lists, from draw information and by the engine, and compares the
 * pixels, with the display lists as the reference. There are two ways to compare:
 * ExpectAllRoadsAgree takes a single stage from road to road, while FollowedScene shows the same
 * reps in two stages that live on, so that the engine has to follow edits from frame to frame.
 * Parts and Scene supply the common reps, and small builders add bags, batches, filters and
 * groups. Edits are made between frames and take effect at the next draw, so the order of edit,
 * draw and comparison is part of a test. The tests with threads set up their stages first, start
 * the frames together and join before they read pixels.
 */
#include <barrier>
#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <ranges>
#include <thread>

#include "Engine/QORPathElement.h"
#include "Engine/VKLMath.h"
#include "base/QORVizStaticCodeExtension.h"
#include "batching/VisREIntermediateBatchBufferFactory.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "culling/QORPooledDisplayList.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vIDrawable.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "filters/QORVisAlphaFilter.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/QORVisGASInheritFilter.h"
#include "geometry/QORAABox.h"
#include "graph/QORRepPath.h"
#include "graph/QORVisRenderingStyleSet.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMaterialApplication.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "occurrence/VisSGObservableStatus.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "render/QORWorldScale.h"
#include "reps/QOR3DBagRepWithBox.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QOR3DPLMBagRep.h"
#include "reps/QOR3DProjectionBagRep.h"
#include "reps/QORISO3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/QORSGVisuRepTransaction.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "support/BlocksEngine.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/HelperReps.h"
#include "support/OwnProcess.h"
#include "support/Roads.h"
#include "support/Stage.h"
#include "support/TextFormat.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "viewpoint/QOR3DViewpoint.h"

// One scene is drawn by display lists, from draw information and by the engine, and looks the same.

namespace {

using namespace BoxBodies;

// Takes the picture of the display lists first, then holds the other two roads against it. The
// stage is left on the engine's road with the engine's picture, and callers use that: pixels that
// they read afterwards, or a plain Draw, come from the engine.
void ExpectAllRoadsAgree(Stage& stage, const char* what) {
  Take(stage, DisplayLists);
  stage.Draw();
  const std::vector<uint32_t> expected = stage.GetPixels();
  // Pixels hold red in the highest byte and alpha in the lowest, so the shift drops alpha and
  // black counts as unlit. Without this check, three empty pictures would agree and the test would
  // prove nothing.
  EXPECT_GT(std::ranges::count_if(expected, [](uint32_t pixel) { return pixel >> 8; }), 300) << what;
  for (const Road road : {DrawInformation, Engine}) {
    Take(stage, road);
    stage.Draw();
    // One pixel in a thousand may differ. Tests that need more than this compare for equality
    // themselves.
    EXPECT_LE(CountDifferences(expected, stage.GetPixels()), Stage::Width * Stage::Height / 1000)
        << what << " by " << roadNames[road];
  }
}

// Tilts a part, shrinks it to about a third and moves it to x and y. Each group of four numbers is
// the image of one axis, the last group the origin: the x axis gets a length of sqrt(0.09 + 0.01),
// about 0.32. The factor called mirror scales the x axis alone, so a negative one turns the part
// inside out, and 2 stretches it.
QOR4x4Matrix Placement(float x, float y, float mirror = 1) {
  const double matrix[] = {0.3 * mirror, 0,     -0.1 * mirror, 0, 0.05, 0.28, 0.15, 0,
                           0.09,         -0.15, 0.27,          0, x,    y,    0,    1};
  return QOR4x4Matrix(matrix);
}

// Without a free point, which draw information also shows where edges aren't.
QORSurfacicRep* MakeColoredBody(uint32_t color) {
  // Face, edge and wire get different colours, so that an element drawn with the look of another
  // one changes the picture. The edge is built on the face and refers to its vertices by offsets,
  // so the face has to exist first. The face is element 0, which the tests recolour with
  // SetGeomFaceAttribut(0, ...).
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  QOR3DFaceGP* const face = MakeFaceGP(MakeBoxFace<uint16_t>(false));
  const int offsets[] = {0, 3, 21};
  body->AddGeomFace(face, QORAllocateAttributes(FaceLook(color)));
  body->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, offsets, 3));
  body->AddGeomElt(QORWireEdge, new QOR3DLineGP(Corners, 2, 1, 1), nullptr);
  body->SetGeomEdgesAttribut(LineLook(0xFFFFFFFF));
  body->SetGeomEltAttribut(QORWireEdge, 0, LineLook(0xFFFF00FF));
  return body;
}

// Every class of rep that an observer takes as a leaf.
struct Parts {
  // The initializers of the members have already made the reps here, in the order of their
  // declaration. What is left is what takes two of them, like the proxy built from the body, or
  // several calls on one.
  Parts() {
    proxy->BuildFrom(surfacic, 1);
    proxy->SetBoundingElement(surfacic->GetBoundingElement());
    custom->AddGP(new QOR3DLineGP(Corners, 4, QORCopyPoints, QORLineOpen), LineLook(0xFFFF00FF));
    custom->AddGP(new QOR3DMarkerGP(Corners + 21, 1, CROSS, 1), LineLook(0xFF00FFFF));
    // These arrays end with the constructor, which is why the face is told to copy them by
    // QORCopyArrays.
    const float square[] = {1, 0, 0, 2, 0, 0, 1, 1, 0, 2, 1, 0}, normal[] = {0, 0, 1};
    // The offsets count floats and not vertices: the four corners in the 12 floats of the square
    // begin at 0, 3, 6 and 9.
    const int strip[] = {0, 3, 6, 9}, length = 4;
    custom->AddGP(new QOR3DPlanarFaceGP(square, 12, normal, nullptr, 0, strip, 1, &length, nullptr, 0,
                                        nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                  FaceLook(0xE0E000FF));
    QORSGVisuRepTransaction(*custom).SetOptimizedMode(1);
    for (QOR3DRep* const shape : {cuboid, cylinder}) shape->SetGraphicAttributeSet(FaceLook(0xFF8000FF));
  }
  // Their draw information has edges of its own look.
  void HideShapes() const {
    // A show mode of 1 hides and 0 shows. The whole attribute set is replaced, so the colour from
    // the constructor is lost, too.
    QORGraphicAttributeSet hidden;
    hidden.SetShowMode(1);
    for (QOR3DRep* const shape : {cuboid, cylinder}) shape->SetGraphicAttributeSet(hidden);
  }
  // The order counts: FollowsEachEdit puts part i into bag i and later edits bags by number, so 1
  // holds the proxy, 2 the custom rep, 3 the tube and 4 the cuboid.
  std::vector<QOR3DRep*> GetAll() const { return {surfacic, proxy, custom, tube, cuboid, cylinder}; }

  QORSurfacicRep* surfacic = MakeColoredBody(0x40C040FF);
  QORVizSurfacicRepProxy* proxy = QORVizSurfacicRepProxy::CreateRep();
  QOR3DCustomRep* custom = MakeRep(MakeFaceGP(MakeBoxFace<uint16_t>(false)), FaceLook(0x3080FFFF));
  QOR3DRep* tube = QOR3DCylinderRep::CreateRep({0, 0, 0}, {0, 1, 1}, 1, nullptr);
  QOR3DRep* cuboid = QOR3DCanonicalCuboidRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3});
  QOR3DRep* cylinder = QOR3DCanonicalCylinderRep::CreateRep({0, 0, 0}, {0, 1, 2}, 0.8);
};

// In rows: each class by itself; shared and mirrored, below bags that impose something; and one that only the
// display lists draw.
struct Scene {
  // Puts the six parts in a row, then the same body, custom rep and cylinder a second time below
  // bags that impose a colour, an alpha or a cut. A rep that kept what one of its places imposes
  // would look wrong in the other.
  Scene() {
    // The row goes from x = -1.6 to -1.6 + 5 * 0.65 = 1.65.
    for (int i = 0; QOR3DRep* const part : parts.GetAll()) {
      stage.Add(MakeBag(Placement(-1.6f + 0.65f * float(i), 0.9f), part));
      ++i;
    }
    colored->SetInheritanceMode(QORInheritColor);
    colored->SetGraphicAttributeSet(FaceLook(0xC040C0FF));
    // The alpha of 0x60 needs the transparent mode beside it. The bag below takes QORInheritAlpha
    // alone, so the white of this look isn't what it imposes.
    QORGraphicAttributeSet transparent = FaceLook(0xFFFFFF60);
    transparent.SetTransparentMode(1);
    faint->SetInheritanceMode(QORInheritAlpha);
    faint->SetGraphicAttributeSet(transparent);
    const float point[] = {0.5f, 1, 1.5f}, normal[] = {1, 0, 0};
    // The temporary gives up its hold on the filter at the end of the statement. From then on the
    // bag is what keeps it.
    clipped->AddFilter(
        Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0)).get());
    clipped->SetMatrix(Placement(0.4f, -0.3f));
    clipped->AddChild(*parts.surfacic);
    clipped->AddChild(*parts.cylinder);
    // The cast gives the list one element type, which can't be deduced from pointers to two
    // classes.
    for (QOR3DBagRep* const bag : {colored, faint, static_cast<QOR3DBagRep*>(clipped)}) stage.Add(bag);
    stage.Add(MakeSquare(1.5f, -1, -1, 0.3f, 0x808080FF));
  }

  Stage stage;
  const Parts parts;
  // The initializers use parts, so parts has to stay declared before the bags.
  QOR3DBagRep* const colored = MakeBag(Placement(-1.2f, -0.3f, -1), parts.surfacic);
  QOR3DBagRep* const faint = MakeBag(Placement(-0.4f, -0.3f), parts.custom);
  QOR3DFilterBagRep* const clipped = QOR3DFilterBagRep::CreateRep();
};

// View modes add up from one comparison to the next: outlines come on top of the edges, and for
// the wire picture the edges are still on when outlines and faces go off.
TEST(Roads, ShowTheSamePicture) {
  Scene scene;
  QORSupport& support = scene.stage.GetSupport();
  support.SetViewMode(QORViewEdges, 0);
  ExpectAllRoadsAgree(scene.stage, "shaded");
  // This has to come before the edges are switched on, because the cuboid and the cylinder would
  // show edges there that differ from road to road.
  scene.parts.HideShapes();
  support.SetViewMode(QORViewEdges, 1);
  ExpectAllRoadsAgree(scene.stage, "edges");
  support.SetViewMode(QORViewOutlines, 1);
  ExpectAllRoadsAgree(scene.stage, "edges and outlines");
  support.SetViewMode(QORViewOutlines, 0);
  support.SetViewMode(QORViewFaces, 0);
  ExpectAllRoadsAgree(scene.stage, "wire");
}

// Mixes clear lines, a clear tube, an opaque body and a part that is opaque but sorted as clear,
// first with edges and then without faces. Each road has to bring them into the same order.
TEST(Roads, AgreeOnLines) {
  Stage stage;
  QORGraphicAttributeSet faint = LineLook(0x00FF00A0), glass = FaceLook(0x4080FF80);
  faint.SetTransparentMode(1);
  glass.SetTransparentMode(1);
  const float line[] = {-1.9f, 1, 0, 1.9f, 1.2f, 0};
  QOR3DBagRep* const assembly = MakeBag(QOR4x4Matrix(), MakeRep(new QOR3DLineGP(line, 2, 1, 1), faint));
  // The bag imposes red as an assembly colour on a line that has a green of its own and is
  // transparent.
  assembly->SetInheritanceMode(QORInheritASMColor);
  assembly->SetColorRGBA(255, 0, 0, 255);
  stage.Add(assembly);
  QOR3DRep* const tube = QOR3DCylinderRep::CreateRep({0, 0, 0}, {0, 1, 1}, 1, nullptr);
  tube->SetGraphicAttributeSet(glass);
  stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(-0.8f, -0.9f, 0)), tube));
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  // This body has a face but neither edges nor wires. In the second comparison, without faces,
  // outlines are what is left to show it.
  body->AddGeomFace(MakeFaceGP(MakeBoxFace<uint16_t>(false)), QORAllocateAttributes(FaceLook(0x40C040FF)));
  stage.Add(MakeBag(Placement(1, -0.5f), body));
  QORGraphicAttributeSet solid = glass;  // among the transparent ones, but nothing shows through
  // The transparent mode comes along with the copy of glass, while the alpha goes from 0x80 to
  // 255.
  solid.SetColorRGBA(255, 128, 0, 255);
  stage.Add(MakeBag(Placement(0.2f, -0.5f), MakeRep(MakeFaceGP(MakeBoxFace<uint16_t>(false)), solid)));
  QORSupport& support = stage.GetSupport();
  support.SetViewMode(QORViewEdges, 1);
  ExpectAllRoadsAgree(stage, "transparent parts");
  support.SetViewMode(QORViewFaces, 0);
  support.SetViewMode(QORViewOutlines, 1);
  ExpectAllRoadsAgree(stage, "a body without edges");
}

// Their arms run along the wire, which comes nearer there.
TEST(Roads, AgreeOnPointsOfWires) {
  constexpr int Count = 16;
  std::vector<float> points;
  for (int i = 0; i < Count; ++i) {
    // The 16 places run evenly from -1.3 for i = 0 to 2.6 * 15 / 15 - 1.3 = 1.3 for i = 15.
    const float place = 2.6f * static_cast<float>(i) / (Count - 1) - 1.3f;
    // With the same value for x, y and z the wire follows the diagonal of space, so its depth
    // changes along the way.
    points.insert(points.end(), {place, place, place});
  }
  for (const QORGeomType kind : {QORBoundaryPoint, QORFreePoint}) {
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    body->AddGeomElt(QORWireEdge, new QOR3DLineGP(points.data(), Count, QORCopyPoints, QORLineOpen),
                     QORAllocateAttributes(LineLook(0xFF00FFFF)));
    // The markers stand on the very vertices of the wire, so both compete for the same pixels and
    // a small difference in depth decides who shows.
    body->AddGeomElt(kind, new QOR3DMarkerGP(points.data(), Count, CROSS, 1),
                     QORAllocateAttributes(LineLook(0xFFFFFFFF)));
    Stage stage;
    stage.Add(body);
    stage.GetSupport().SetViewMode(QORViewEdges, 1);
    ExpectAllRoadsAgree(stage, kind == QORFreePoint ? "points on a wire" : "corners on a wire");
  }
}

// Neither a clear face covers it, nor the wire frame of one.
TEST(Roads, AgreeOnAWireThatLiesOnAFace) {
  // The wire below goes through these same three corners, so it lies exactly on the border of the
  // face and in its plane.
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0}, normal[] = {0, 0, 1};
  for (const bool isClear : {false, true}) {
    QORGraphicAttributeSet face = FaceLook(0x4080FF80), wire = LineLook(0xFF00FF80);
    // The alpha stays 0x80 in both rounds and the mode alone changes. In the round called opaque,
    // the roads therefore also have to agree about an alpha without the mode.
    face.SetTransparentMode(isClear);
    wire.SetTransparentMode(isClear);
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    body->AddGeomFace(MakeFlatFace(corners, normal), QORAllocateAttributes(face));
    body->AddGeomElt(QORWireEdge, new QOR3DLineGP(corners, 3, QORCopyPoints, QORLineClosed),
                     QORAllocateAttributes(wire));
    Stage stage;
    stage.Add(body);
    stage.GetSupport().SetViewMode(QORViewEdges, 1);
    ExpectAllRoadsAgree(stage, isClear ? "clear" : "opaque");
    stage.GetSupport().SetViewMode(QORViewFaces, 0);
    ExpectAllRoadsAgree(stage, isClear ? "clear wire frame" : "wire frame");
  }
}

// Draws one ellipse as a single line, as separate segments and as indexed segments, and wants the
// same pixels from them on each road. Dashes that started anew at a segment would give another
// pattern, as the 300 sides are short.
TEST(Roads, DashesRunOnWhereASegmentBeginsAtTheEndOfTheOneBefore) {
  constexpr uint32_t Yellow = 0xFFFF00FF;
  constexpr int SideCount = 300;
  std::vector<float> path, segments;
  std::vector<unsigned> offsets;
  for (int i = 0; i <= SideCount; ++i) {
    const double angle = 2 * std::numbers::pi * i / SideCount;
    const float point[] = {static_cast<float>(1.3 * std::cos(angle)), static_cast<float>(std::sin(angle)), 0};
    path.insert(path.end(), point, point + 3);
    // Inner points are written twice, as the end of one segment and the beginning of the next. The
    // first and the last point begin at end = 1 and are written once, which gives 2 + 2 * 299 =
    // 600 points, the count used below.
    for (int end = i % SideCount == 0; end < 2; ++end) {
      // Taken before the insertion, so it is the place in floats where the point begins: 0, 3, 6
      // and so on.
      offsets.push_back(static_cast<unsigned>(segments.size()));
      segments.insert(segments.end(), point, point + 3);
    }
  }
  const int count = 2 * SideCount;
  for (const int thickness : {1, 5}) {
    QORGraphicAttributeSet look = LineLook(Yellow);
    look.SetLineType(3);
    look.SetThickness(thickness);
    // Each call has a stage of its own and gets a new primitive, so nothing that one road prepared
    // for a line can help the next one.
    const auto draw = [&](QORGraphicPrimitive* line, Road road) {
      Stage stage;
      stage.Add(MakeRep(line, look));
      Take(stage, road);
      stage.Draw();
      return stage.GetPixels();
    };
    const auto makePath = [&] {
      return new QOR3DLineGP(path.data(), SideCount + 1, QORCopyPoints, QORLineOpen);
    };
    const std::vector<uint32_t> expected = draw(makePath(), DisplayLists);
    const auto lit = std::ranges::count(expected, Yellow);
    // At thickness 1 the count has to lie between 150 and 300, at 5 between 750 and 1500. Too many
    // lit pixels would mean a line without gaps, too few a line that is mostly missing, and
    // comparing with either would prove little.
    EXPECT_TRUE(lit > 150 * thickness && lit < 300 * thickness) << lit;
    for (const Road road : {DisplayLists, DrawInformation, Engine}) {
      SCOPED_TRACE(roadNames[road]);
      // No tolerance here: a dash that is shifted by a pixel would be lost in the thousandth that
      // other tests allow. The display lists are in the loop as well, because their segments have
      // to match their own single line.
      EXPECT_TRUE(draw(makePath(), road) == expected) << "one line";
      EXPECT_TRUE(draw(new QOR3DLineGP(segments.data(), count, QORCopyPoints, QORLineSegments), road) ==
                  expected)
          << "segments";
      EXPECT_TRUE(draw(new QOR3DIndexedLineGP(segments.data(), count, count, offsets.data(), 0,
                                              QORLineSegments, QORCopyPoints),
                       road) == expected)
          << "indexed segments";
    }
  }
}

// Behind the lattice the material of the bag holds again, which their list isn't told.
TEST(Roads, ClearLinesKeepTheirColorBesideALattice) {
  // The bag holds a lattice and a tube below one imposed material. What the lattice changes while
  // it is drawn mustn't reach the colour of the tube that follows.
  Stage stage;
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), HelperReps::MakeLattice());
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMaterialPropertiesActivation(1);
  bag->SetGraphicMaterial(material.get());
  bag->SetMaterialInheritance(1);
  QORGraphicAttributeSet glass = FaceLook(0xFF4000FF);
  glass.SetTransparentMode(1);
  QOR3DRep* const tube = QOR3DCylinderRep::CreateRep({-1, -1, 0}, {-1, 1, 0}, 0.5f, nullptr);
  tube->SetGraphicAttributeSet(glass);
  // Set on the tube itself, so the lattice keeps its faces while the tube is drawn by its edges
  // alone. Its transparent mode sends these lines to the clear ones.
  tube->SetViewMode(QORViewFaces, 0, 0);
  tube->SetViewMode(QORViewEdges, 1, 0);
  bag->AddChild(*tube);
  stage.Add(bag);
  // Without this mode the material of the bag wouldn't count, and there would be nothing to mix
  // up.
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  ExpectAllRoadsAgree(stage, "a cylinder that shows its edges");
}

TEST(Roads, ShowEditedVertices) {
  Stage stage;
  QORSurfacicRep* const body = MakeColoredBody(0x40C040FF);
  stage.Add(MakeBag(Placement(-0.5f, 0), body));
  ExpectAllRoadsAgree(stage, "before");
  {
    // The block makes the helper end before the next picture is drawn, so the change of the first
    // x is finished by then.
    QORVizVertexBufferEditHelper edit;
    ASSERT_EQ(edit.Reset(body->GeomFace(0)->GetVertexBuffer(), body), S_OK);
    edit.GetVertices()[0] -= 2;
  }
  ExpectAllRoadsAgree(stage, "after");
}

// A host raises the one below by the application that it got.
TEST(Roads, ShowTheGroupOfFacesOnTop) {
  // Puts two groups with different materials on the same face and then changes their order. The
  // roads have to agree before and after, and the picture has to change.
  Stage stage;
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  QORSurfacicRep* const body = MakeColoredBody(0x40C040FF);
  stage.Add(MakeBag(Placement(0, 0), body));
  for (const unsigned layer : {1, 2}) {
    const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
    material->SetMaterialPropertiesActivation(1);
    // The comparisons become 0 or 1, so layer 1 is red and layer 2 is blue. Whichever is on top
    // gives the face its colour, and a swap can't go unseen.
    material->SetColor(QORDiffuseColor, layer == 1, 0, layer == 2);
    QORGroupOfFacesWithMaterials group;
    group.AddFace(0);
    group.AddMaterialApplication(QORMaterialApplication(material.get(), 1, layer));
    body->AddGroupOfFacesWithMaterials(&group);
  }
  ExpectAllRoadsAgree(stage, "before");
  // These are the pixels of the engine, the last road of the comparison, and so are the ones
  // compared at the end.
  const std::vector<uint32_t> before = stage.GetPixels();
  QORGroupOfFacesWithMaterials* below = nullptr;
  ASSERT_EQ(body->GetGroupOfFacesWithMaterials(1, below), S_OK);
  // The layer is changed on the application that the body handed out, with no call on the body
  // itself.
  below->GetMaterialApplication()->SetLayer(0);
  ExpectAllRoadsAgree(stage, "after");
  EXPECT_GT(CountDifferences(before, stage.GetPixels()), 300);
}

// Replaces the draw information of a body by one that a factory has computed with a moved stream.
// The next frame has to show the new vertices and not the ones drawn before.
TEST(Roads, ShowVerticesAsStreamsOfOtherFactoriesChangeThem) {
  Stage stage;
  QORSurfacicRep* const body = MakeColoredBody(0x40C040FF);
  stage.Add(MakeBag(Placement(0, 0), body));
  Take(stage, DrawInformation);
  stage.Draw();
  const std::vector<uint32_t> former = stage.GetPixels();
  // The last row moves x by 2. Below a placement that shrinks x to 0.3 this comes to 0.6 in the
  // scene, enough for the 300 pixels asked for at the end.
  VisREIntermediateBatchBufferFactory factory(
      VKL::vTMatrix44<double>(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 2, 0, 0, 1), true);
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, static_cast<QORRep*>(body));
  vDrawInformation* info = nullptr;
  ASSERT_EQ(drawable->ComputeDrawInfoWithFactory(*body, 0, info, factory, vIDrawable::KeptByCaller, nullptr),
            S_OK);
  // The former information is fetched before it is replaced and destroyed after it. In another
  // order, the lookup would give the new one, or the composite would for a while hold one that is
  // destroyed.
  vDrawInformation* const own = vImplDrawableUtils::GetRepDrawInformation(*body, 0);
  vImplDrawableUtils::GetComposite(*body)->SetVDrawInformation(0, info);
  own->Destroy();
  stage.Draw();
  EXPECT_GT(CountDifferences(former, stage.GetPixels()), 300);
}

// While others change the same vertices.
TEST(Roads, ShowWhatIsWrittenThroughAnArrayThatTheHostKeeps) {
  // In each frame one coordinate is written through a pointer kept from an earlier edit, and
  // another one through a proper edit. Both have to show on each road, and the array has to stay
  // where it is.
  Stage stage;
  QORSurfacicRep* const body = MakeColoredBody(0x40C040FF);
  stage.Add(MakeBag(Placement(-0.5f, 0), body));
  QORVizVertexBufferEditHelper edit;
  const auto attach = [&] { return edit.Reset(body->GeomFace(0)->GetVertexBuffer(), body); };
  ASSERT_EQ(attach(), S_OK);
  // The pointer is used after the edit has ended. It stays good only while the buffer keeps this
  // array, which the last check of the loop confirms.
  float* const kept = edit.GetVertices();
  edit.Reset(nullptr, nullptr);
  std::vector<uint32_t> former;
  for (int frame = 0; frame < 4; ++frame) {
    Take(stage, Engine);
    stage.Draw();
    // In frame 0 the former picture is an empty vector, which differs from any other. From frame 1
    // on, this checks that the writes of the frame before are seen.
    EXPECT_NE(stage.GetPixels(), former) << frame;
    former = stage.GetPixels();
    kept[0] -= 0.5f;
    ASSERT_EQ(attach(), S_OK);
    edit.GetVertices()[1] += 0.1f;
    edit.Reset(nullptr, nullptr);
    ExpectAllRoadsAgree(stage, "after");
    EXPECT_EQ(body->GeomFace(0)->GetVertexBuffer()->GetVerticesReadOnly(), kept);
  }
}

// From the destructor of a global, say.
TEST(Roads, ShowAFrameWhileTheProcessEnds) {
  // The process has to end to test this, so it happens in one of its own. A frame is drawn first,
  // so that what the engine sets up is there before the handler is registered.
  ExpectInOwnProcess([] {
    static Stage stage;
    stage.Add(MakeColoredBody(0x40C040FF));
    Take(stage, Engine);
    stage.Draw();
    // Handlers and destructors of statics run in reverse order of their registration. As the stage
    // was constructed before, the handler still finds it alive.
    std::atexit([] {
      stage.Add(MakeBag(Placement(0, 0), MakeColoredBody(0x4080FFFF)));
      ExpectAllRoadsAgree(stage, "last");
      // Ends with 0 if no check failed, and without running the destructors that are left. The 1
      // passed to exit below would come out if the handler weren't reached.
      std::_Exit(testing::Test::HasFailure());
    });
    std::exit(1);
    // Not reached, but it gives the lambda its return type.
    return false;
  });
}

// The bag has the transparent mode and imposes its alpha, but was given no colour. The red in the
// middle pixel then tells what alpha was used, as the square stands before black.
TEST(Roads, BagsImposeTheirAlphaWithoutAColorOfTheirOwn) {
  Stage stage;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  stage.Add(bag);
  bag->AddChild(*MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  stage.Draw();
  // Red is the highest byte of a pixel.
  const auto getRed = [&] { return int(stage.At(Stage::Width / 2, Stage::Height / 2) >> 24); };
  const int opaque = getRed();
  ASSERT_GT(opaque, 100);
  bag->SetTransparentMode(1);
  bag->SetInheritanceMode(QORInheritAlpha);
  for (const bool hasColoredSibling : {false, true}) {
    if (hasColoredSibling) {
      // The sibling stands far to the left, away from the pixel that is read. It is there because
      // it imposes a colour of its own just beside the square, which mustn't change the square. It
      // stays for the checks that follow.
      QOR3DBagRep* const colored = MakeBag(QOR4x4Matrix(), MakeSquare(-1.5f, 0, 0, 0.2f, 0x00FF00FF));
      colored->SetGraphicAttributeSet(FaceLook(0x0000FFFF));
      colored->SetInheritanceMode(QORInheritColor);
      bag->AddChild(*colored);
    }
    for (const Road road : {DisplayLists, DrawInformation, Engine}) {
      Take(stage, road);
      stage.Draw();
      // Blending over black leaves the share of alpha: of a red of 200, 200 * 179 / 255 = 140
      // remains, give or take 2.
      EXPECT_NEAR(getRed(), opaque * 179 / 255, 2) << roadNames[road] << ' ' << hasColoredSibling;
    }
  }
  constexpr unsigned MappedRed = 4;
  bag->SetColor(MappedRed);
  // The braces turn the first enumerator into an int, as the second is one, because the elements
  // of the list need one type. The stage is still on the road of the engine here, so these two
  // rounds test that one.
  for (const int imposed : {int{QORInheritColor}, QORInheritASMColor | QORInheritAlpha}) {
    bag->SetInheritanceMode(imposed);
    stage.Draw();
    EXPECT_NEAR(getRed(), opaque * 179 / 255, 2) << "with a colour of the map for all, " << imposed;
  }
}

// Whatever is imposed on the parts before and after it.
TEST(Roads, EachPartLooksAsItDoesAlone) {
  // The fixed seed gives the same sequence of numbers in each run, so that a scene that fails can
  // be found again by its number.
  std::mt19937 random(1);
  const auto draw = [&](unsigned below) { return random() % below; };
  // Changes the look that a rep already has instead of starting from an empty one. Half of the
  // reps get a colour, one in three of these with an alpha of 100, and the transparent mode is
  // drawn separately, so alpha and mode also occur without each other.
  const auto dress = [&](QOR3DRep& rep) {
    QORGraphicAttributeSet look = rep.GetRepGAS();
    if (draw(2)) look.SetColorRGBA(draw(256), draw(256), draw(256), draw(3) ? 255 : 100);
    if (draw(6) == 0) look.SetColor(4 + draw(4));
    if (draw(3) == 0) look.SetTransparentMode(1);
    if (draw(6) == 0) look.SetHighlightMode(1);
    if (draw(8) == 0) look.SetLowlightMode(1);
    rep.SetGraphicAttributeSet(look);
    for (const int mode : {QORInheritColor, QORInheritAlpha, QORInheritThickness, QORInheritASMColor})
      if (draw(4) == 0) rep.SetInheritanceMode(mode);
  };
  const float line[] = {-0.4f, -0.3f, 0, 0.4f, 0.3f, 0};
  constexpr int Parts = 3, Scenes = 300;
  for (int scene = 0; scene < Scenes; ++scene) {
    Stage stage;
    QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
    QOR3DBagRep* parts[Parts];
    for (int i = 0; i < Parts; ++i) {
      QOR3DRep* rep = draw(4) ? MakeSquare(0, 0, 0, 0.4f, 0xFF0000FF)
                              : MakeRep(new QOR3DLineGP(line, 2, 1, 1), LineLook(0x00FF00FF));
      dress(*rep);
      // Wraps the part in none, one or two bags and dresses each of them. The assignment makes the
      // new bag the content of the next one.
      for (unsigned bags = draw(3); bags > 0; --bags) dress(*(rep = MakeBag(QOR4x4Matrix(), rep)));
      // The outermost bag isn't dressed. It places the parts at x = -1.2, 0 and 1.2, and serves to
      // hide them one at a time.
      parts[i] = MakeBag(QOR4x4Matrix(QORMathVectorf(1.2f * static_cast<float>(i - 1), 0, 0)), rep);
      all->AddChild(*parts[i]);
    }
    if (draw(3) == 0) dress(*all);
    stage.Add(all);
    stage.GetSupport().SetViewMode(QORViewMaterials, scene % 2);
    // One scene in three is drawn by the engine, the others by display lists. Parity picks the
    // material mode, so both roads meet it on and off.
    Take(stage, scene % 3 ? DisplayLists : Engine);
    stage.Draw();
    const std::vector<uint32_t> together = stage.GetPixels();
    for (int shown = 0; shown < Parts; ++shown) {
      // The others are hidden and not removed, so the tree stays as it was and what the parts
      // inherit doesn't change.
      for (int i = 0; i < Parts; ++i) parts[i]->SetShowMode(i != shown, 0);
      stage.Draw();
      // Looks at one column of the picture per part. Pixels in another column pass at once, and so
      // do the few at the right that are left over if the width can't be divided by three.
      const auto isSame = [&](int pixel) {
        const int x = pixel % Stage::Width;
        return x / (Stage::Width / Parts) != shown || together[pixel] == stage.GetPixels()[pixel];
      };
      EXPECT_TRUE(std::ranges::all_of(std::views::iota(0, Stage::Width * Stage::Height), isSame))
          << "part " << shown << " of scene " << scene;
    }
  }
}

// Triangles in colours of their own, which stand in two places, and points.
QOR3DRep* MakeGroup(unsigned drawType, unsigned instanceCount, const QORGraphicAttributeSet& look) {
  // Builds a group from the eight corners of the box. With an instance count of 0 no instance data
  // is set at all, and the geometry stands in one place.
  const Held<VisVerticesDescription> vertices = MakePositions({Corners, Corners + 24});
  // Read as bytes on a little-endian machine, red comes first: 0xFF0000FF is FF 00 00 FF. The
  // literals are thus in the reverse order of those given to FaceLook.
  const std::vector<uint32_t> colors = {0xFF0000FF, 0xFF00FF00, 0xFFFF0000, 0xFFFFFF00,
                                        0xFF00FFFF, 0xFFFF00FF, 0xFFFFFFFF, 0xFF808080};
  vertices->SetComponent(VisVertexComponent_Color, MakeRawBuffer(colors).get(), 8, 4, VisDataType_UInt8, 0,
                         VisVerticesDescriptionCardinality_PerVertex, 0);
  Held<VisPrimitive> primitive(new VisPrimitive);
  primitive->SetVerticesDescription(vertices.get());
  AddIndexSet(*primitive, drawType);
  const Held<VisAttribute> attribute = MakeAttribute(look);
  // Four floats for each instance, the first three a position: one at the origin and one at 1, 2,
  // 0.
  const Held<VisRawBuffer> places = MakeRawBuffer<float>({0, 0, 0, 1, 1, 2, 0, 1});
  VisRawBuffer* buffer = places.get();
  if (instanceCount != 0) {
    attribute->SetValue(VisAttributeID_InstanceCount, VisDataType_UInt32, &instanceCount);
    attribute->SetValue(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &buffer);
  }
  // The pointer is released to the rep, which owns the primitive from here on. The bounding
  // element is set by hand and has to enclose the instances, too.
  VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep(primitive.release(), *attribute);
  group->SetBoundingElement({{1, 1, 1}, 4});
  return group;
}

// The engine leaves some to the display lists, which come after it and share what it has set.
TEST(Roads, AgreeAroundRepsThatNoObserverFollows) {
  // Mixes reps that the engine draws with highlighted ones, filtered ones and groups below a bag
  // that imposes a clear colour. The same body also stands both inside and outside a filter.
  Stage stage;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  QORGraphicAttributeSet faint = FaceLook(0xFF808060);
  faint.SetTransparentMode(1);
  bag->SetInheritanceMode(QORInheritColor | QORInheritAlpha);
  bag->SetGraphicAttributeSet(faint);
  const float point[] = {0.5f, 1, 1.5f}, normal[] = {1, 0, 0};
  // Puts a rep into a new bag with one filter. It takes over the filter that it is given, so
  // callers pass a fresh one each time.
  const auto filter = [&](QOR3DRep* rep, QORVisFilter* made) {
    QOR3DFilterBagRep* const filtered = QOR3DFilterBagRep::CreateRep();
    filtered->AddFilter(Held<QORVisFilter>(made).get());
    filtered->AddChild(*rep);
    return filtered;
  };
  const auto clip = [&](QOR3DRep* rep) {
    return filter(rep, QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  };
  const auto makeBall = [] { return QOR3DSimpleSphereRep::CreateRep({0.5f, 1, 1.5f}, 1, 12); };
  QOR3DRep *const shared = MakeColoredBody(0x40C040FF), *const highlighted = makeBall();
  highlighted->SetHighlightMode(1, 0);
  const std::vector<QOR3DRep*> parts = {highlighted, filter(shared, QORVisAlphaFilter::Create(0.5f)), shared,
                                        clip(MakeColoredBody(0x4080FFFF)), clip(makeBall())};
  for (size_t i = 0; i < parts.size(); ++i)
    bag->AddChild(*MakeBag(Placement(-1.6f + 0.7f * float(i), 0.6f), parts[i]));
  stage.Add(bag);
  QORGraphicAttributeSet points = LineLook(0xFFFFFFFF);
  points.SetType(QORTypeOverlay);
  stage.Add(MakeBag(Placement(-1, -0.8f), MakeGroup(VisDrawType_TriangleStrip, 2, FaceLook(0xFFFFFFFF))));
  stage.Add(MakeBag(Placement(1, -0.8f), MakeGroup(VisDrawType_Points, 0, points)));
  QOR3DRep* const gone = MakeGroup(VisDrawType_TriangleStrip, 2, FaceLook(0xFFFFFFFF));
  uint32_t none = 0;
  // MakeGroup takes a count of 0 for no instances at all. A group that is instanced zero times
  // therefore has to be made with 2 and changed afterwards. It has to show nothing on each road.
  static_cast<VisPrimitiveGroupRep*>(gone)->SetPrimitiveAttribute(nullptr, VisAttributeID_InstanceCount,
                                                                  VisDataType_UInt32, &none);
  stage.Add(MakeBag(Placement(0, -0.8f), gone));
  QORSupport& support = stage.GetSupport();
  support.SetViewMode(QORViewEdges, 0);
  ExpectAllRoadsAgree(stage, "shaded");
  support.SetViewMode(QORViewOutlines, 1);
  ExpectAllRoadsAgree(stage, "outlined");
}

TEST(Roads, AgreeOnTheColorsOfInstances) {
  BlocksEngine engine;
  // Three points with three colours in one block, so an instance that takes the colour of its
  // neighbour changes the picture.
  engine.blocks = {BlocksEngine::MakeBlock({{{-0.6f, 0, 0}, {0xFF, 0x40, 0x20, 0xFF}, 0},
                                            {{0, 0.3f, 0}, {0x20, 0xFF, 0x40, 0xFF}, 0},
                                            {{0.6f, 0, 0}, {0x40, 0x20, 0xFF, 0xFF}, 0}})};
  Stage stage;
  QOR3DBlockCloudRep* const cloud = QOR3DBlockCloudRep::CreateRep(engine);
  cloud->SetBlockDimension(0.5f, 0.5f, 0.5f);
  cloud->SetRenderingEffect(QOR3DPointCloudRep::ColorRendering, nullptr, oocpc::visu::TypeNative);
  stage.Add(cloud);
  stage.GetViewpoint().SetMain3DViewpoint(1);
  cloud->Traverse(stage.GetViewpoint(), &stage.GetSupport());
  ExpectAllRoadsAgree(stage, "blocks");
}

// Adds the composite that makes draw information for the bag as a whole. After the next frame,
// GetRepDrawInformation on the bag gives something as long as the batch holds, and null once it
// has ended, which is how the tests tell the two apart.
void Batch(QOR3DBagRep& bag) {
  QORSGGetRenderRing(&bag, true)
      ->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
}

// The levels are the same square with the same given normal. The middle pixel must therefore keep
// its colour whatever level is shown and whatever road draws it.
TEST(Roads, LevelsOfDetailKeepTheNormalOfAFlatFace) {
  const auto makeFace = [] {
    // The normal has length 1, as 0.64 + 0.36 = 1, but leans away from the true one of the square,
    // 0, 0, 1. A level that computed its normal from the points would be lit differently.
    const float points[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, leaning[] = {0.8f, 0, 0.6f};
    return MakeFlatFace(points, leaning);
  };
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  body->AddGeomFace(makeFace(), QORAllocateAttributes(FaceLook(0xFFFFFFFF)));
  for (const float sag : {0.02f, 0.04f})
    body->AddLOD(makeFace(), QORAllocateAttributes(FaceLook(0xFFFFFFFF)), sag);
  // The radius of 1.5 encloses the corners, which lie at sqrt(2), about 1.41, from the middle.
  body->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1.5f, 0));
  Stage stage;
  stage.Add(body);
  stage.Draw();
  const uint32_t expected = stage.At(Stage::Width / 2, Stage::Height / 2);
  // Red is the highest byte, so this asks for a red below 0xF0. A white face at full light would
  // fail here, and then the colour couldn't tell the leaning normal from another.
  EXPECT_LT(expected, 0xF0000000);
  // Read before the loop, because the angle is replaced there. A wider angle makes the body
  // smaller on the screen, which calls for coarser levels.
  const float near = stage.GetViewpoint().GetAngle();
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Take(stage, road);
    for (const float zoom : {1, 3, 9}) {
      stage.GetViewpoint().SetAngle(zoom * near);
      stage.Draw();
      EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), expected) << roadNames[road] << " " << zoom;
    }
  }
}

// Bodies in bags that place them, of which one imposes its colour.
TEST(Roads, BatchesShowTheSamePictureInFewerDraws) {
  // Lays out twelve bodies in rows of four and batches them. The pictures have to stay the same
  // while the faces take fewer draws, a move of the whole has to keep the batch, and an edit of
  // one body has to end it.
  Stage stage;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  std::vector<QORSurfacicRep*> bodies;
  std::vector<QOR3DBagRep*> bags;
  for (int i = 0; i < 12; ++i) {
    QORSurfacicRep* const body = bodies.emplace_back(MakeColoredBody(i % 2 ? 0x40C040FF : 0x4080FFFF));
    bag->AddChild(*bags.emplace_back(
        MakeBag(Placement(-1.5f + 0.9f * float(i % 4), 0.7f - 0.8f * float(i / 4)), body)));
  }
  bags[5]->SetInheritanceMode(QORInheritColor);
  bags[5]->SetGraphicAttributeSet(FaceLook(0xC040C0FF));
  Batch(*bag);
  stage.Add(bag);
  // Counts the draws for faces in the information of the bag. Without such information the result
  // is 0, so 0 means that there is no batch, and the upper limit below is worth something only
  // together with the check for more than 0.
  const auto countDraws = [&] {
    vDrawInformation* const info = vImplDrawableUtils::GetRepDrawInformation(*bag, 0);
    int draws = 0;
    if (info) vImplDrawableUtils::ForEachDraw(*info, QORViewFaces, 0, [&](auto&, auto&) { ++draws; });
    return draws;
  };
  QORSupport& support = stage.GetSupport();
  support.SetViewMode(QORViewEdges, 0);
  ExpectAllRoadsAgree(stage, "shaded");
  EXPECT_GT(countDraws(), 0);
  // Drawn one by one, the twelve bodies would need at least twelve draws.
  EXPECT_LE(countDraws(), 5) << "faces and wires by colour";
  support.SetViewMode(QORViewEdges, 1);
  ExpectAllRoadsAgree(stage, "edges");
  support.SetViewMode(QORViewFaces, 0);
  ExpectAllRoadsAgree(stage, "wire");
  support.SetViewMode(QORViewFaces, 1);
  // The stretched x axis changes the matrix of the bag itself. What is batched below stays as it
  // was, so the batch has to hold.
  bag->SetMatrix(Placement(0.2f, 0.1f, 2));
  ExpectAllRoadsAgree(stage, "moved as a whole");
  EXPECT_GT(countDraws(), 0);
  bodies[2]->SetGeomFaceAttribut(0, FaceLook(0xFF0000FF));
  ExpectAllRoadsAgree(stage, "edited");
  EXPECT_EQ(countDraws(), 0) << "it is drawn part by part";
}

// Batches parts that don't behave like plain bodies: a highlighted one, a group with colours per
// vertex, one below an imposed alpha and a hidden one.
TEST(Roads, BatchesKeepHiddenPartsHighlightsGroupsAndImposedAlpha) {
  Stage stage;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  QORSurfacicRep* const highlighted = MakeColoredBody(0x4080FFFF);
  highlighted->SetHighlightMode(1, 0);
  QORGraphicAttributeSet faint = FaceLook(0xFF808060);
  faint.SetTransparentMode(1);
  const std::vector<QOR3DBagRep*> bags = {
      MakeBag(Placement(-1.3f, 0), highlighted),
      MakeBag(Placement(-0.3f, 0), MakeGroup(VisDrawType_TriangleStrip, 0, FaceLook(0xFFFFFFFF))),
      MakeBag(Placement(0.7f, 0), MakeColoredBody(0x40C040FF))};
  bags[2]->SetInheritanceMode(QORInheritColor | QORInheritAlpha);
  bags[2]->SetGraphicAttributeSet(faint);
  // Their edges show through each other.
  for (const float z : {1.0f, 2.0f, 3.0f})
    bags[2]->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, z)), MakeColoredBody(0x40C040FF)));
  QORSurfacicRep* const hidden = MakeColoredBody(0xC0C040FF);
  // Hidden before the batch is made. It mustn't show in the normal space, but has to appear once
  // the viewpoint shows the hidden space.
  hidden->SetShowMode(1, 0);
  bag->AddChild(*MakeBag(Placement(0.2f, 0.8f), hidden));
  for (QOR3DBagRep* const each : bags) bag->AddChild(*each);
  Batch(*bag);
  stage.Add(bag);
  stage.GetSupport().SetViewMode(QORViewEdges, 0);
  ExpectAllRoadsAgree(stage, "shaded");
  EXPECT_NE(vImplDrawableUtils::GetRepDrawInformation(*bag, 0), nullptr);
  // Space 0 shows what is hidden, and 1 goes back to the normal one for the comparisons that
  // follow.
  stage.GetViewpoint().SetShowSpace(0);
  ExpectAllRoadsAgree(stage, "what is hidden");
  stage.GetViewpoint().SetShowSpace(1);
  stage.GetSupport().SetViewMode(QORViewEdges, 1);
  ExpectAllRoadsAgree(stage, "edges");
  stage.GetSupport().SetViewMode(QORViewFaces, 0);
  ExpectAllRoadsAgree(stage, "wire");
}

TEST(Roads, BatchesKeepWhatBagsImposeOnColorsOfTheTable) {
  // The order is used twice: as the index of the names and in look < Filtered, by which the first
  // two keep their batch and the last two go without. A new case has to be put on the right side.
  enum { Faint, Lowlighted, Filtered, Opposed };
  for (const int look : {Faint, Lowlighted, Filtered, Opposed}) {
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewEdges, 0);
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    for (const float x : {-1.5f, 0.5f}) {
      // The cuboids get no look of their own, so they have the default colours, on which the modes
      // of the bag act.
      QOR3DRep* const part = QOR3DCanonicalCuboidRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
      // In the lowlighted case the right part alone is highlighted, so two parts of one batch need
      // different treatment.
      part->SetHighlightMode(look == Lowlighted && x > 0, 0);
      QOR3DBagRep* const place = MakeBag(Placement(x, 0), part);
      place->SetInheritanceMode(x > 0 ? QORInheritColor : QORInheritNothing);
      bag->AddChild(*place);
    }
    // Faint sets the transparent mode alone, and Filtered the same with a filter. Lowlighted sets
    // the lowlight alone. Opposed has all three modes at once.
    bag->SetTransparentMode(look != Lowlighted);
    bag->SetLowlightMode(look == Lowlighted || look == Opposed);
    bag->SetHighlightMode(look == Opposed, 0);  // neither shows
    bag->SetInheritanceMode(QORInheritAlpha);
    bag->SetColorRGBA(0, 255, 0, 100);
    if (look == Filtered) {
      const Held<QORVisGASInheritFilter> filter(QORVisGASInheritFilter::Create());
      filter->SetColoInheritance(FaceLook(0xFF0000FF), QORInheritColor);
      bag->AddFilter(filter.get());
    }
    Batch(*bag);
    stage.Add(bag);
    ExpectAllRoadsAgree(stage, std::array{"faint", "lowlighted", "filtered", "highlighted, too"}[look]);
    EXPECT_EQ(vImplDrawableUtils::GetRepDrawInformation(*bag, 0) != nullptr, look < Filtered);
  }
}

// Wraps a part in a bag of a type that observers don't follow, so the engine has to leave what is
// below it to the display lists.
QOR3DBagRep* MakeUnobserved(QOR3DRep* part) {
  QOR3DBagRep* const product = QOR3DNoOccObsPLMBagRep::CreateRep();
  product->AddChild(*part);
  return product;
}

// One support shows a scene by display lists, and the engine of another follows its edits.
struct FollowedScene {
  // Only the second stage is switched. The first one stays on the road that a stage begins with.
  FollowedScene() { Take(engine, Engine); }
  // Both stages get the same reps and not copies, so one edit reaches both.
  void Add(QOR3DRep* scene) {
    for (Stage* const stage : {&lists, &engine}) stage->Add(scene);
  }
  void SetViewMode(int bit, int on) {
    for (Stage* const stage : {&lists, &engine}) stage->GetSupport().SetViewMode(bit, on);
  }
  // The engine takes up edits when it draws, so those made between two calls reach it together. A
  // test that wants them one by one has to compare after each.
  void Compare(const char* edit) {
    lists.Draw();
    engine.Draw();
    EXPECT_LE(CountDifferences(lists.GetPixels(), engine.GetPixels()), 30) << edit;
  }

  Stage lists, engine;
};

// Of two faces in one plane the last one shows, also where the body below has a clear side; but in a solid
// with such a side, the others come after all solids.
TEST(Roads, AgreeOnWhatLiesOnABodyWithAClearSide) {
  constexpr float Wall[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0},
                  Pane[] = {1, -1, 0, 2, -1, 0, 2, 1, 0, 1, 1, 0}, Normal[] = {0, 0, 1};
  const QORGraphicAttributeSet green = FaceLook(0x40C040FF);
  QORGraphicAttributeSet glass = FaceLook(0x4080FF80);
  glass.SetTransparentMode(1);
  // Goes through the four combinations of solid or not and batched or not. The red square lies in
  // the plane of the wall at z = 0, so the order of drawing decides and not the depth.
  for (const bool isSolid : {false, true})
    for (const bool isBatched : {false, true}) {
      Stage stage;
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      body->AddGeomFace(MakeFlatFace(Wall, Normal), QORAllocateAttributes(green));
      body->AddGeomFace(MakeFlatFace(Pane, Normal), QORAllocateAttributes(glass));
      // A look on the rep as a whole, besides those of its faces, makes the difference between the
      // two cases.
      if (isSolid) body->SetGraphicAttributeSet(green);
      QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), body);
      if (isBatched) Batch(*bag);
      stage.Add(bag);
      stage.Add(MakeSquare(0, 0, 0, 0.5f, 0xFF0000FF));
      ExpectAllRoadsAgree(stage, isSolid ? "solid" : "sheets");
    }
}

TEST(Engine, DrawsPartsThatItCannotFollowInBagsThatWereBatched) {
  QOR3DRep* const added[] = {QOR3DSimpleSphereRep::CreateRep({0.5f, 0.5f, 0}, 1, 12),
                             MakeUnobserved(MakeColoredBody(0x40C040FF))};
  for (QOR3DRep* const part : added) {
    SCOPED_TRACE(part->IsA());
    FollowedScene shown;
    QOR3DBagRep* const inner = MakeBag(Placement(-0.8f, 0.8f), MakeColoredBody(0x4080FFFF));
    // Beside two parts of its type, the new one changes nothing of the bag.
    inner->AddChild(*MakeBag(Placement(2, 0), MakeColoredBody(0xC040C0FF)));
    QOR3DBagRep* const bag = MakeBag(Placement(0, 0), inner);
    Batch(*bag);
    shown.Add(bag);
    shown.Compare("batched");
    EXPECT_NE(vImplDrawableUtils::GetRepDrawInformation(*bag, 0), nullptr);
    // The part goes into the inner bag and not into the batched one, so the news has to pass a
    // level before the batch learns of it.
    inner->AddChild(*part);
    shown.Compare("added");
  }
}

// The bag is first entered part by part. Then a batch or an unobserved child makes it one thing to
// draw, and what was entered has to go, or it would be drawn twice.
TEST(Engine, FollowsBagsThatBecomeOnePartAfterTheirPartsWereEntered) {
  for (const bool isBatched : {false, true}) {
    FollowedScene shown;
    QOR3DBagRep* const bag = MakeBag(Placement(-0.8f, 0.8f), MakeColoredBody(0x4080FFFF));
    shown.Add(bag);
    shown.Compare("entered");
    if (isBatched)
      Batch(*bag);
    else
      bag->AddChild(*MakeUnobserved(MakeSquare(5, 0, 0, 1, 0xFFFFFFFF)));
    bag->AddChild(*MakeBag(Placement(2, 0), MakeColoredBody(0xC040C0FF)));
    shown.Compare(isBatched ? "batched" : "with a part that nobody follows");
  }
}

// The edit reaches the batches first. They end, and the engine enters the bag anew.
TEST(Engine, FollowsEditsThatEndBatches) {
  FollowedScene shown;
  QOR3DBagRep* const bag = MakeBag(Placement(-0.8f, 0.8f), MakeColoredBody(0x4080FFFF));
  bag->AddChild(*MakeBag(Placement(2, 0), MakeColoredBody(0xC040C0FF)));
  QOR3DBagRep* const scene = MakeBag(Placement(0, 0), bag);
  shown.Add(scene);
  shown.Compare("added");
  Batch(*bag);
  // The batched bag now stands in the scene twice, so its end concerns two places.
  scene->AddChild(*MakeBag(Placement(0, -1), bag));
  shown.Compare("batched");
  EXPECT_NE(vImplDrawableUtils::GetRepDrawInformation(*bag, 0), nullptr);
  bag->SetHighlightMode(1, 0);
  // No frame was drawn since the edit: the batch ends with the edit itself.
  EXPECT_EQ(vImplDrawableUtils::GetRepDrawInformation(*bag, 0), nullptr);
  shown.Compare("highlighted");
}

// Nobody tells of an edit that shows nowhere.
TEST(Engine, ForgetsTheFiltersOfEmptyBags) {
  FollowedScene shown;
  QOR3DFilterBagRep* const cut = QOR3DFilterBagRep::CreateRep();
  QOR3DBagRep* const bag = QOR3DBagRepWithBox::CreateRep();  // drawn as a whole
  bag->AddChild(*QOR3DCanonicalSphereRep::CreateRep({}, 1));
  bag->AddChild(*cut);
  shown.Add(bag);
  const unsigned count = 3;
  const float corners[] = {-1, -1, 0, 1, -1, 0, 0, 1, 0}, sweep[] = {0, 0, 1};
  cut->AddFilter(
      Held<QORVisFilter>(QORVisCurveClippingFilter::Create(1, &count, corners, sweep, true, 0)).get());
  shown.Compare("with a filter around nothing");
  // The bag is empty, so removing its filter changes no pixel. What the engine noted about the
  // filter has to go all the same.
  cut->EmptyFilters();
  shown.Compare("without it");
  // Destroyed while it is still a child of the drawn bag. The engine mustn't reach for it in the
  // next frame.
  cut->Destroy();
  shown.Compare("without its bag");
}

// A host may count on being asked in each culling pass, for example to load content that comes
// into sight. The engine has to keep this up even where it draws the parts itself.
TEST(Engine, TellsHostsInEachFrameWhatIsInSight) {
  struct Part : QOR3DLDHBagRep {
    void DrawShading(QORRender& render, int inside) override {
      // OkToDraw gets the address and may change the value, so it works on a copy and the base
      // class receives what the caller passed.
      int whole = inside;
      // Other renders don't count, and the test for sight isn't made for them, because the second
      // operand is evaluated only in a culling pass.
      count += render.IsACullingRender() && OkToDraw(render, &whole);
      QOR3DLDHBagRep::DrawShading(render, inside);
    }
    int count = 0;
  };
  Part *const seen = QORWithDrawInfo(new Part), *const unseen = QORWithDrawInfo(new Part);
  seen->SetBoundingBox(QORAABox({0, 0, 0}, QORMathVectorf(1, 1, 1)));
  unseen->SetBoundingBox(QORAABox({50, 0, 0}, QORMathVectorf(1, 1, 1)));
  QOR3DBagRep* const assembly = MakeBag(QOR4x4Matrix(), seen);
  assembly->AddChild(*unseen);
  Stage stage;
  stage.Add(MakeBag(QOR4x4Matrix(), assembly));
  Take(stage, Engine);
  const auto expectTold = [&](const char* when, uint32_t pixel) {
    // Three frames in a row, because a part that is told in the first frame after a change alone
    // would pass with one.
    for (int frame = 0; frame < 3; ++frame) {
      seen->count = unseen->count = 0;
      stage.Draw();
      EXPECT_EQ(seen->count, 1) << when << frame;
      EXPECT_EQ(unseen->count, 0) << when << frame;
      EXPECT_EQ(stage.At(100, 75), pixel) << when;
    }
  };
  expectTold("before", 0x000000FF);
  QOR3DRep* const content = MakeSquare(0, 0, 0, 0.1f, 0xFF0000FF);
  seen->AddChild(*content);
  expectTold("loaded", 0xFF0000FF);
  content->Destroy();
  expectTold("given back", 0x000000FF);
}

// No observer tells of these.
TEST(Engine, FollowsTheScaleOfTheWorldStylesAndAppearances) {
  // Changes what lies in the viewpoint or the support and not in the scene, so the engine has to
  // notice it by itself when it draws.
  FollowedScene shown;
  shown.Add(MakeBag(Placement(-0.8f, 0.4f), MakeColoredBody(0x4080FFFF)));
  shown.SetViewMode(QORViewEdges, 0);
  // Applies one change to both stages, compares them and returns whether the reference changed.
  // The callers check that as well, since two stages that both ignore a change would agree, too.
  const auto change = [&](const char* what, auto&& apply) {
    const std::vector<uint32_t> before = shown.lists.GetPixels();
    for (Stage* const stage : {&shown.lists, &shown.engine}) apply(*stage);
    shown.Compare(what);
    return shown.lists.GetPixels() != before;
  };
  const auto makeStyle = [](uint32_t color) {
    const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
    return QORVisPLMRenderingStyleData(material.get(), FaceLook(color), 0, 0);
  };
  EXPECT_TRUE(change("main", [](Stage& stage) { stage.GetViewpoint().SetMain3DViewpoint(1); }));
  for (const QORMathVector& scale : {QORMathVector(2, 1, 1), QORNoWorldScale})
    EXPECT_TRUE(change("scaled", [&](Stage& stage) { stage.GetViewpoint().SetWorldScale(scale); }));

  const Held<QORVisRenderingStyleSet> styles(QORVisRenderingStyleSet::Create());
  for (const uint32_t color : {0xFF0000FFu, 0x00FF00FFu}) {
    // The second round puts another style into the same set and hands over the same pointer, so
    // the engine can't tell the change by the address of the set.
    styles->SetRenderingStyle(0, makeStyle(color));
    EXPECT_TRUE(
        change("styled", [&](Stage& stage) { stage.GetSupport().SetCustomRenderingStyle(styles.get()); }));
  }
  EXPECT_TRUE(change("plain", [](Stage& stage) { stage.GetSupport().SetCustomRenderingStyle(nullptr); }));

  EXPECT_TRUE(change("varnished", [](Stage& stage) {
    VisAppearance appearance;
    appearance.type = VisAppearance::Varnished;
    stage.GetSupport().GetLetter().ActivateAppearance(appearance);
  }));
  // Each change brings a new material, which may lie where an old one did.
  for (int i = 0; i < 4; ++i) {
    // The edges go on and off again between two frames, so the picture has to come out as it was.
    EXPECT_FALSE(change("as before", [](Stage& stage) {
      for (const int on : {1, 0}) stage.GetSupport().SetViewMode(QORViewEdges, on);
    }));
  }
}

// Where faces touch, the last one in the scene shows, and not the one that came last.
TEST(Engine, KeepsTheOrderOfTheScene) {
  // All bodies have the same placement and coincide, so the order alone decides which colour
  // shows.
  FollowedScene shown;
  QOR3DBagRep* const first = MakeBag(Placement(0, 0), MakeColoredBody(0xFF0000FF));
  QOR3DBagRep* const scene = MakeBag(QOR4x4Matrix(), first);
  scene->AddChild(*MakeBag(Placement(0, 0), MakeColoredBody(0x00FF00FF)));
  shown.SetViewMode(QORViewEdges, 0);
  shown.Add(scene);
  shown.Compare("entered");
  // Blue comes later in time, but it stands in the first bag and so before the green one. Green
  // has to keep showing.
  first->AddChild(*MakeColoredBody(0x0000FFFF));
  shown.Compare("with another part in front");
  QORRep* const last = (*scene->GetChildren())[1];
  // The extra reference keeps the body alive between its removal and its return, and is given back
  // after it.
  last->AddRef();
  scene->RemoveChild(*last);
  shown.Compare("without the last one");
  scene->AddChild(*last);
  // Yellow enters after green has returned, but again into the first bag, so green is still the
  // last.
  first->AddChild(*MakeColoredBody(0xFFFF00FF));
  last->Release();
  shown.Compare("with both");
}

// Neither shows in what the observer says of the parts.
TEST(Engine, FollowsHighlightsThatALowlightTakesBackAndFiltersThatCutNothing) {
  // Lets lights on the bag and on the one above it meet in several combinations, then sets an
  // alpha together with an alpha filter and takes the filter away again.
  FollowedScene shown;
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddChild(*QOR3DCanonicalCuboidRep::CreateRep({-1, -1, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, 1}));
  QOR3DBagRep* const scene = MakeBag(Placement(0, 0), bag);
  shown.SetViewMode(QORViewEdges, 0);
  shown.Add(scene);
  scene->SetLowlightMode(1);
  bag->SetHighlightMode(1, 0);
  shown.Compare("highlighted");
  bag->SetLowlightMode(1);
  shown.Compare("lowlighted, too");
  // The lights are taken back first, so that the next comparison depends on the alpha and the
  // filter alone.
  for (QOR3DBagRep* const each : {scene, static_cast<QOR3DBagRep*>(bag)}) each->SetLowlightMode(0);
  bag->SetHighlightMode(0, 0);
  bag->SetTransparentMode(1);
  bag->SetInheritanceMode(QORInheritAlpha);
  bag->SetColorRGBA(0, 0, 0, 100);
  bag->AddFilter(Held<QORVisFilter>(QORVisAlphaFilter::Create(0.5f)).get());
  VisSGObservableStatus::SetObservable(*bag, true);
  shown.Compare("with an alpha filter");
  bag->EmptyFilters();
  shown.Compare("without it");
}

TEST(Engine, FollowsAnnotationsOutOfWhatItCannotFollow) {
  struct Strategy : QORVisAnnotationStrategy {
    // Ignores the path that it is asked about and answers with the reps in the list. The test
    // moves the annotation to another part by changing that list.
    HRESULT BuildRepPath(QORRepPath& path, const QORPathElement&) override {
      for (QORRep* const rep : reps) path.AddRep(*rep, 1);
      return S_OK;
    }
    std::vector<QORRep*> reps;
  };
  FollowedScene shown;
  QOR3DRep *const sphere = QOR3DSimpleSphereRep::CreateRep({-1, 0, 0}, 0.5f, 12), *const body =
                                                                                      MakeColoredBody(
                                                                                          0x4080FFFF);
  QOR3DBagRep* const product = QORISO3DBagRep::CreateRep();
  product->AddChild(*sphere);
  QOR3DFilterBagRep* const scene = QOR3DFilterBagRep::CreateRep();
  for (QOR3DRep* const part : {static_cast<QOR3DRep*>(product), body}) scene->AddChild(*part);
  const Held<Strategy> strategy(new Strategy);
  strategy->reps = {product, sphere};
  QORVisAnnotation* annotation = nullptr;
  QORVisAnnotation::Create(annotation, strategy.get(), QORVisAnnotation::Plain);
  scene->AddFilter(Held<QORVisAnnotation>(annotation).get());
  const Held<QORBaseUnknown> object(new QORBaseUnknown);
  QORPathElement path;
  // One element of any kind is enough, since the strategy doesn't look at the path.
  path.AddChildElement(object.get());
  QORVisAnnotationValue hidden;
  hidden.OverloadProperty(QORVisAnnotationValue::PropInvisibility);
  annotation->AddPath(&path, hidden);
  shown.Add(scene);
  shown.Compare("the sphere is hidden");
  product->RemoveChild(*sphere);
  strategy->reps = {body};
  shown.Compare("the body is hidden");
  sphere->Destroy();
}

// Of two equal parts the left one begins on the side that is cut away, and then both change sides
// in one step. The engine has to show a part that it had left out and drop the one that it drew.
TEST(Engine, FollowsPartsOutOfWhatACutTakesAway) {
  FollowedScene shown;
  QOR3DFilterBagRep* const scene = QOR3DFilterBagRep::CreateRep();
  const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
  scene->AddFilter(
      Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0)).get());
  const auto makePart = [] {
    return QOR3DCanonicalCuboidRep::CreateRep({-1, -1, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, 1});
  };
  // The cuboid reaches from -0.35 to 0.44 in x around its place. At -1 it ends at -0.56 and at 1
  // it begins at 0.65, so the plane at x = 0 takes each part whole or not at all.
  QOR3DBagRep* const left = MakeBag(Placement(-1, 0), makePart());
  QOR3DBagRep* const right = MakeBag(Placement(1, 0), makePart());
  for (QOR3DBagRep* const bag : {left, right}) scene->AddChild(*bag);
  shown.Add(scene);
  shown.Compare("cut");
  left->SetMatrix(Placement(1, 0.7f));
  right->SetMatrix(Placement(-1, 0.7f));
  shown.Compare("exchanged");
}

// One scene is edited at random while three supports show it, each on its road.
TEST(Roads, AgreeAfterAnyEdits) {
  // Twelve seeds with 25 edits each. The message names seed and step, by which a failure can be
  // repeated.
  for (unsigned seed = 0; seed < 12; ++seed) {
    std::mt19937 random(seed);
    const auto pick = [&](auto& list) { return list[random() % std::size(list)]; };
    const auto real = [&] { return std::uniform_real_distribution<float>(-1, 1)(random); };
    // Turns by up to 3 radians, shrinks to a third and shifts by up to 1.5 in x and 1 in y.
    const auto place = [&] {
      const double angle = 3 * real(), c = std::cos(angle) / 3, s = std::sin(angle) / 3;
      return QOR4x4Matrix(QORMathVector(c, s, 0), QORMathVector(-s, c, 0.1), QORMathVector(0, 0.1, 0.3),
                          QORMathVector(1.5 * real(), real(), real()));
    };
    // The mask keeps red, green and blue at 0x40 or more and alpha at 0xFF, so a body is opaque
    // and stands out from the black background.
    const auto makeBody = [&] { return MakeColoredBody(static_cast<uint32_t>(random()) | 0x404040FF); };

    Stage stages[3];
    QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
    std::vector<QORSurfacicRep*> bodies = {makeBody(), makeBody()};
    std::vector<QOR3DBagRep*> bags = {MakeBag(place(), bodies[0]), MakeBag(place(), bodies[1])};
    for (QOR3DBagRep* const bag : bags) scene->AddChild(*bag);
    // The roads are also the indexes into the stages, so their values have to be 0, 1 and 2.
    for (const Road road : {DisplayLists, DrawInformation, Engine}) {
      Take(stages[road], road);
      stages[road].Add(scene);
      stages[road].GetSupport().SetViewMode(QORViewEdges, 0);
    }
    // Puts a body below a new bag and remembers the bag, so later edits can pick it. Old bags are
    // never put below others, so no bag can come to contain itself.
    const auto addTo = [&](QOR3DBagRep& bag, QORSurfacicRep* body) {
      bag.AddChild(*bags.emplace_back(MakeBag(place(), body)));
    };
    // Each edit gets a bag and a body at random and uses what it needs. The two are picked apart
    // from each other, so the body needn't be in the bag, and a bag can be batched a second time.
    const std::function<void(QOR3DBagRep&, QORSurfacicRep&)> edits[] = {
        [&](auto& bag, auto&) { bag.SetMatrix(place()); },
        [&](auto& bag, auto&) { addTo(bag, bodies.emplace_back(makeBody())); },
        [&](auto& bag, auto& body) { addTo(bag, &body); },
        [&](auto& bag, auto&) { bag.AddChild(*MakeUnobserved(MakeBag(place(), makeBody()))); },
        [&](auto& bag, auto&) { Batch(bag); },
        [&](auto& bag, auto&) { bag.SetShowMode(random() % 2, 0); },
        [&](auto& bag, auto&) { bag.SetInheritanceMode(random() % 2 ? QORInheritColor : 0); },
        [&](auto&, auto& body) { body.SetHighlightMode(random() % 2, 0); },
        [&](auto&, auto& body) { body.SetGeomFaceAttribut(0, FaceLook(random() | 0x404040FF)); }};
    for (int step = 0; step < 25; ++step) {
      pick(edits)(*pick(bags), *pick(bodies));
      for (Stage& stage : stages) stage.Draw();
      // An assertion and not an expectation: after the first difference the later steps would
      // mostly repeat it, so the test stops there.
      for (const Road road : {DrawInformation, Engine})
        ASSERT_LE(CountDifferences(stages[DisplayLists].GetPixels(), stages[road].GetPixels()), 60)
            << roadNames[road] << " after step " << step << " of " << seed;
    }
  }
}

// By a culling pass of its own, before which somebody may edit the scene.
bool AreListsFilled(Stage& stage, const std::function<void()>& edit = nullptr) {
  // Tells whether a culling pass leaves volumes in the display lists of the viewpoint. If the
  // engine has taken the scene, the lists should come out empty.
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(&stage.GetViewpoint());
  const std::unique_ptr<QORRender> render(stage.GetSupport().CreateCullingRender());
  // The edit falls between the creation of the render and its pass, the last moment at which the
  // scene can still change.
  if (edit) edit();
  render->Draw(viewpoints, 0, 0);
  const bool areFilled = std::ranges::any_of(
      stage.GetViewpoint().GetFilledDisplayList(),
      [](const QORPooledDisplayList* lists) { return lists->ContainsGeometry(QORVizVolumes) != 0; });
  // The pass was made for the test alone, so its lists are given back and the next frame doesn't
  // find them.
  stage.GetViewpoint().ResetFilledDisplayList();
  return areFilled;
}

// Else both would draw it, and mix its clear colours twice.
TEST(Engine, TakesWhatComesJustBeforeTheCullingPass) {
  Stage stage;
  Take(stage, Engine);
  // The unobserved bag is there from the first frame, so the scene already has something that the
  // engine doesn't follow when the body comes.
  QOR3DBagRep* const scene = MakeBag(Placement(0, 0), MakeUnobserved(QOR3DBagRep::CreateRep()));
  stage.Add(scene);
  stage.Draw();
  EXPECT_FALSE(AreListsFilled(stage, [&] { scene->AddChild(*MakeColoredBody(0x4080FFFF)); }));
}

// The scene is shared by a support that draws it with display lists and one whose engine has seen it before.
TEST(Engine, FollowsEachEdit) {
  FollowedScene shown;
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  // The scene is empty when it is added, so the parts reach the engine as edits and not with the
  // first entry.
  shown.Add(scene);
  shown.SetViewMode(QORViewEdges, 0);
  const Parts parts;
  std::vector<QOR3DBagRep*> bags;
  for (QOR3DRep* const part : parts.GetAll()) {
    // The size is read before the new bag is appended, so the first bag stands at -1.6.
    scene->AddChild(*bags.emplace_back(MakeBag(Placement(-1.6f + 0.65f * float(bags.size()), 0.5f), part)));
  }
  shown.Compare("added");
  EXPECT_TRUE(AreListsFilled(shown.lists));
  // Comparing pictures wouldn't tell if the engine left its work to the display lists. The filled
  // lists of one stage and the empty ones of the other show that it does it itself.
  EXPECT_FALSE(AreListsFilled(shown.engine));
  bags[0]->SetMatrix(Placement(-1, -1));
  shown.Compare("moved");
  parts.surfacic->SetGeomFaceAttribut(0, FaceLook(0xFF0000FF));
  parts.custom->SetAttribut(0, FaceLook(0x00FF00FF));
  parts.cuboid->SetGraphicAttributeSet(FaceLook(0x00FFFFFF));
  shown.Compare("recoloured");
  QORGraphicAttributeSet hidden = bags[2]->GetRepGAS();
  hidden.SetShowMode(1);
  bags[2]->SetGraphicAttributeSet(hidden);
  shown.Compare("hidden");
  hidden.SetShowMode(0);
  bags[2]->SetGraphicAttributeSet(hidden);
  shown.Compare("shown again");
  bags[1]->SetInheritanceMode(QORInheritColor);
  bags[1]->SetGraphicAttributeSet(FaceLook(0x8000FFFF));
  shown.Compare("imposed");
  // The bag inside goes through the placement of bags[1] at -0.95, 0.5: x = 1.8 - 0.25 - 0.95 =
  // 0.6 and y = 0.5 - 1.4 = -0.9. So the second copy of the body appears apart from the row.
  QOR3DBagRep* const faint = MakeBag(QOR4x4Matrix(QORMathVectorf(6, -5, 0)), parts.surfacic);
  faint->SetInheritanceMode(QORInheritAlpha);
  faint->SetTransparentMode(1);
  bags[1]->AddChild(*faint);
  shown.Compare("faint");
  // This bag imposes alpha alone, so the zeros for red, green and blue don't show. The colour
  // still comes from bags[1].
  faint->SetColorRGBA(0, 0, 0, 40);
  shown.Compare("fainter, in the same imposed colour");
  faint->Destroy();
  parts.surfacic->AddGeomFace(MakeFaceGP(MakeBoxFace<uint8_t>(true)),
                              QORAllocateAttributes(FaceLook(0x0000FFFF)));
  shown.Compare("changed");
  parts.surfacic->AddLOD(MakeFaceGP(MakeBoxFace<uint8_t>(true)), QORAllocateAttributes(FaceLook(0xFFFFFFFF)),
                         0.15f);
  // The factors multiply to 1, so the viewpoint ends with the angle that it had before.
  for (const float factor : {0.5f, 4.0f, 0.5f}) {
    for (Stage* const stage : {&shown.lists, &shown.engine})
      stage->GetViewpoint().SetAngle(stage->GetViewpoint().GetAngle() * factor);
    shown.Compare("with another level");
  }
  parts.custom->SetHighlightMode(1, 0);
  shown.Compare("highlighted");
  scene->AddChild(*MakeBag(Placement(0.5f, -1, -1), parts.surfacic));
  scene->AddChild(*MakeSquare(1, 0, 3, 0.2f, 0xFFFFFFFF));
  shown.Compare("shared");
  // Two ways for a part to go: the cuboid with the bag that holds it, the cylinder by itself,
  // which leaves an empty bag behind.
  bags[4]->Destroy();
  parts.cylinder->Destroy();
  shown.Compare("removed");
  bags[3]->AddChild(*QOR3DCanonicalSphereRep::CreateRep({}, 1));
  shown.Compare("filled");
  shown.SetViewMode(QORViewFaces, 0);
  shown.SetViewMode(QORViewEdges, 1);
  // The sphere added above stays in the same bag, so the bag loses one of its two parts.
  parts.tube->Destroy();
  shown.Compare("wire frame");
}

TEST(Engine, ShowsWhatComesFromBehindACut) {
  const float point[] = {0, 0, 0}, normal[] = {-1, 0, 0};
  const QORHolder<QORVisFilter> plane(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  FollowedScene shown;
  QOR3DFilterBagRep* const scene = QOR3DFilterBagRep::CreateRep();
  scene->AddFilter(plane.get());
  QOR3DBagRep* const part = MakeBag(Placement(1, 0), MakeColoredBody(0x40C040FF));
  scene->AddChild(*part);
  shown.Add(scene);
  // Goes to and fro twice, the second time to other places, so a part that was kept from the first
  // visit would be seen at the wrong one.
  for (const float x : {1.f, -1.f, 1.2f, -1.2f}) {
    part->SetMatrix(Placement(x, 0));
    shown.Compare(x > 0 ? "behind" : "in front");
    // The plane at x = 0 has its normal towards negative x and keeps that side. For a positive x
    // the picture has to be black, which two stages that agree wouldn't prove.
    EXPECT_EQ(std::ranges::any_of(shown.engine.GetPixels(), [](uint32_t pixel) { return pixel >> 8; }),
              x < 0);
  }
}

// They begin to follow the same reps.
TEST(Engine, ShowsASceneInSeveralNewWindowsAtOnce) {
  // Whether threads get in each other's way depends on chance, so there are several rounds, each
  // with new reps that no stage has seen.
  for (int round = 0; round < 5; ++round) {
    QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
    for (int i = 0; i < 400; ++i)
      root->AddChild(*MakeSquare(static_cast<float>(i % 20) / 8 - 1, static_cast<float>(i) / 200 - 1, 0,
                                 0.04f, 0xCC0000FF));
    Stage stages[4];
    // Holds the threads back until the four of them are there, so that their first frames really
    // overlap.
    std::barrier start(std::ssize(stages));
    std::vector<std::jthread> frames;
    for (Stage& stage : stages) {
      Take(stage, Engine);
      stage.Add(root);
    }
    for (Stage& stage : stages) frames.emplace_back([&] { start.arrive_and_wait(), stage.Draw(); });
    // The destructor of a jthread joins, so the frames are complete before pixels are read and
    // reps removed.
    frames.clear();
    for (Stage& stage : stages) {
      EXPECT_EQ(stage.GetPixels(), stages[0].GetPixels());
      stage.GetViewpoint().RemoveRep(root);
    }
    // Destroyed after the last stage has let go of it.
    root->Destroy();
  }
}

// They make what they draw from of the same reps.
TEST(Roads, ShowOneNewSceneAtOnce) {
  for (int round = 0; round < 40; ++round) {
    QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
    for (int i = 0; i < 200; ++i) {
      const float x = static_cast<float>(i % 20) / 8 - 1, y = static_cast<float>(i) / 100 - 1;
      root->AddChild(*MakeBag(Placement(x, y), MakeColoredBody(0xCC4040FF)));
    }
    Stage stages[4];
    std::barrier start(std::ssize(stages));
    std::vector<std::jthread> frames;
    for (int i = 0; i < 4; ++i) {
      // Even stages use draw information and odd ones the engine, so two threads of each kind meet
      // on the same reps.
      Take(stages[i], i % 2 ? Engine : DrawInformation);
      stages[i].Add(root);
    }
    for (Stage& stage : stages) frames.emplace_back([&] { start.arrive_and_wait(), stage.Draw(); });
    frames.clear();
    for (int i = 0; i < 4; ++i) {
      // Compares stages of the same road, 2 with 0 and 3 with 1. They have to be equal, while
      // between roads a few pixels may differ.
      EXPECT_EQ(stages[i].GetPixels(), stages[i % 2].GetPixels());
      stages[i].GetViewpoint().RemoveRep(root);
    }
    root->Destroy();
  }
}

// They keep something for one view, or for one text at a time.
TEST(Roads, ShowAndPickTextsGroupsAndPlacedBagsOnSeveralThreads) {
  const auto format =
      GetTextFormat("DejaVu Sans", 20, QORFreeType::FontWeightNormal, QORFreeType::FormatHint3D);
  // The texts below are placed at 50 times x and y, and 50 * 0.02 = 1 brings them to the same spot
  // as the annotations.
  const QOR4x4Matrix shrink({0.02, 0, 0}, {0, 0.02, 0}, {0, 0, 0.02}, QORMathVector());
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  for (int i = 0; i < 60; ++i) {
    const float x = static_cast<float>(i % 10) / 3 - 1.5f, y = static_cast<float>(i) / 30 - 1;
    auto* const text = new QOR3DAnnotationTextGP({x, y, 0}, "M8", BASECENTER, 0, 0, 0);
    // Font and size change from text to text, so neighbours can't share what was prepared for one
    // of them.
    text->SetAnnotationTextFont(i % 5, 1 + i % 7);
    root->AddChild(*MakeRep(text, LineLook(0xFFFF00FF)));
    root->AddChild(*MakeBag(shrink, MakeRep(new QORFreeTypeTextGP({50 * x, 50 * y, 0}, "Hand", format.get()),
                                            FaceLook(0x00FFFFFF))));
    root->AddChild(*MakeBag(Placement(x, y), MakeGroup(VisDrawType_TriangleStrip, 2, FaceLook(0xFFFFFFFF))));
  }
  QOR3DProjectionBagRep* const badge = QOR3DProjectionBagRep::CreateRep();
  badge->SetRelativeScale(0.3f);
  badge->AddChild(*MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  root->AddChild(*badge);

  Stage stages[4];
  std::vector<uint32_t> expected[std::size(stages)];
  for (size_t i = 0; i < std::size(stages); ++i) {
    // Angles of 4, 6, 8 and 10 make the views differ. Something kept for one view and used in
    // another would change the picture.
    stages[i].GetViewpoint().SetAngle(4 + 2 * static_cast<float>(i));
    stages[i].Add(root);
    // The reference pictures are drawn one after the other, before there are any threads.
    stages[i].Draw();
    expected[i] = stages[i].GetPixels();
  }
  std::vector<std::jthread> threads;
  for (size_t i = 0; i < std::size(stages); ++i)
    threads.emplace_back([&, i] {
      for (int frame = 0; frame < 20; ++frame) {
        QORPickPathList hits;
        QORPickingRender(stages[i].GetSupport(), 100, 75, 50, 50, hits)
            .Draw(stages[i].GetSupport().GetListOfViewpoint(), 0, 0);
        EXPECT_GT(hits.GetPathCount(), 0);
        stages[i].Draw();
        // No tolerance: a stage is compared with its own earlier picture, drawn by the same road.
        EXPECT_EQ(CountDifferences(stages[i].GetPixels(), expected[i]), 0);
      }
    });
  threads.clear();
  for (Stage& stage : stages) stage.GetViewpoint().RemoveRep(root);
  root->Destroy();
}

// What lies in a raw buffer changes without an edit of the rep.
TEST(Engine, OutlivesTubesThatItHasNeverSeen) {
  Stage stage;
  stage.GetSupport().GetLetter().ForceActivateOptimizedRendering(true);
  // The cylinder stands at y = 50, far out of sight, so the first frame passes it by. The frame
  // after its destruction mustn't touch it.
  QOR3DRep* const cylinder = QOR3DCylinderRep::CreateRep({0, 50, 0}, {0, 51, 1}, 1, nullptr);
  stage.Add(cylinder);
  stage.Draw();
  cylinder->Destroy();
  stage.Draw();
  // Each pixel equals the one in the corner, so the picture is empty.
  EXPECT_EQ(std::ranges::count(stage.GetPixels(), stage.At(0, 0)), Stage::Width * Stage::Height);
}

TEST(Engine, DrawsRawBuffersAsTheyAre) {
  Stage stage;
  Take(stage, Engine);
  const std::vector<float> left = {-1, 0, 0, 0, 0, 0, -0.5f, 1, 0}, right = {0, 0, 0, 1, 0, 0, 0.5f, 1, 0};
  const Held<VisRawBuffer> buffer = MakeRawBuffer(left);
  VisVerticesDescription* vertices = nullptr;
  CoreFactory().CreateVerticesDescription(&vertices);
  vertices->SetComponent(VisVertexComponent_Position, buffer.get(), 3, 3, VisDataType_Float, 0,
                         VisVerticesDescriptionCardinality_PerVertex, 0);
  Held<VisPrimitive> triangle(new VisPrimitive);
  // The description came from the factory by an out parameter. The temporary takes charge of that
  // reference and gives it back after the primitive has got the description.
  triangle->SetVerticesDescription(Held<VisVerticesDescription>(vertices).get());
  AddIndexSet(*triangle, VisDrawType_Triangles);
  const Held<VisAttribute> look(new VisAttribute);
  look->SetGAS(QORGraphicAttributeSet::FromRGBA(0x0000FFFF, QORTypeSkin));
  VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep(triangle.release(), *look);
  // A radius of 2 encloses the triangle before and after the change, so the rep needs no new
  // bounds that might tell the engine of it.
  group->SetBoundingElement({{0, 0, 0}, 2});
  stage.Add(group);
  // Maps x to a column by 100 + 50 * x: -0.5 gives 75 and 0.5 gives 125. The colour has to match
  // exactly.
  const auto isDrawn = [&](float x) { return stage.At(int(100 + 50 * x), 60) == 0x0000FFFF; };
  stage.Draw();
  EXPECT_TRUE(isDrawn(-0.5f) && !isDrawn(0.5f));
  // Writes nine floats, 36 bytes, over the old ones in the same buffer. No call on the rep goes
  // with it, and the next frame still has to show the triangle on the right and not on the left.
  buffer->SetData(right.data(), static_cast<unsigned>(right.size() * sizeof(float)), 0);
  stage.Draw();
  EXPECT_TRUE(!isDrawn(-0.5f) && isDrawn(0.5f));
}

}  // namespace
