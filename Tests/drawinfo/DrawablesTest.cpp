/*
 * Checks that bodies, shapes and symbols compiled into vertex and index streams still describe the
 * geometry they came from, and that their draws are split, skipped and counted as intended. The
 * stream tests build a drawable's data through a Factory and let Shown sum it up as triangles,
 * signed volume, line length by colour, points and draws. The path tests draw on a Stage, either
 * to compare pixels with those of display lists or to record the index ranges pushed to a render.
 * The last tests cover the numbers and threading of GPU storage managers and the reordering of
 * triangles.
 */
#include <fstream>
#include <future>
#include <gtest/gtest.h>
#include <numbers>
#include <numeric>
#include <random>
#include <thread>

#include "BuiltInfo.h"
#include "System/QORGetEntryPoint.h"
#include "culling/QORCullingDelegateRender.h"
#include "culling/QORCullingRender.h"
#include "drawables/vImplDrawable_Bodies.h"
#include "drawables/vImplDrawable_GPReps.h"
#include "drawables/vImplDrawable_Symbols.h"
#include "drawables/vImplDrawable_Tubes.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "graph/QORRepPath.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "strategies/QORTootleOptimizer.h"
#include "support/BoxBodies.h"
#include "support/HelperReps.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORMonoWireRep.h"

namespace {

using namespace BoxBodies;
using enum vDrawableSemantic::Type;

// A square of two triangles as one strip, or with whatever last corner.
QOR3DFaceGP* MakePlanar(float z) {
  // The square has area 1, so at height z it adds z / 3 to the signed volume about the origin:
  // MakePlanar(3) adds 1. The uv pairs equal x and y, so a test can tell from a uv which corner a
  // vertex came from.
  const float points[] = {0, 0, z, 1, 0, z, 0, 1, z, 1, 1, z}, normal[] = {0, 0, 1},
              uv[] = {0, 0, 1, 0, 0, 1, 1, 1};
  // Strip entries are offsets in floats, three to a corner, so 9 is the fourth corner.
  const int strip[] = {0, 3, 6, 9}, length = 4;
  return new QOR3DPlanarFaceGP(points, 12, normal, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr,
                               nullptr, 0, QORCopyArrays, nullptr, uv);
}

// Puts one primitive of each kind under a colour of its own, so that the length found under a
// colour can be checked against one primitive. The caller takes over the rep, either in an Own or
// by handing it to a stage.
QOR3DCustomRep* MakeCustomBody() {
  // Offsets in floats again: corners 0, 1 and 7 of the box. The edge runs 1 along x and then
  // across the side of 2 by 3, which gives 1 + hypot(2, 3).
  const int offsets[] = {0, 3, 21};
  // Numbers count points, not floats, and start at corner 4, because the line is given Corners +
  // 12. In the order 0, 1, 3, 2 they go round the top side without crossing it, a closed length of
  // 2 * (1 + 2) = 6.
  const unsigned numbers[] = {0, 1, 3, 2};
  QOR3DFaceGP* const face = MakeFaceGP(MakeBoxFace<uint16_t>(false));
  QOR3DCustomRep* const rep = MakeRep(face, FaceLook(0x3080FFFF));
  rep->AddGP(new QOR3DEdgeGP(face, nullptr, offsets, 3), LineLook(0xFF0000FF));
  rep->AddGP(new QOR3DLineGP(Corners, 3, QORCopyPoints, QORLineClosed), LineLook(0x00FF00FF));
  rep->AddGP(new QOR3DIndexedLineGP(Corners + 12, 4, 4, numbers, 1, QORLineClosed, 1), LineLook(0xFFFF00FF));
  rep->AddGP(new QOR3DMarkerGP(Corners + 18, 2, CROSS, 1), LineLook(0xFF00FFFF));
  return rep;
}

TEST(Drawables, StreamsHoldTheGeometryOfEachClassOfBody) {
  const Own<QORRep> surfacic(MakeSurfacicBody()), packed(MakePackedBody()), custom(MakeCustomBody());
  const double edge = 1 + std::hypot(2, 3);
  // Runs once with plain factory options and once with primitive restart. The sums must agree,
  // since the options may change how the indices are laid out but not what they draw.
  for (const auto& options : {std::vector<Factory::FactoryPropertyOption>(), {Factory::PrimitiveRestart}}) {
    for (const auto& info : {Build<vImplDrawable_QORSurfacicRep>(*surfacic, Factory(options)),
                             Build<vImplDrawable_QORVizSurfacicRepProxy>(*packed, Factory(options))}) {
      Shown shown(*info, Shaded);
      EXPECT_EQ(shown.triangles, 12);
      EXPECT_NEAR(shown.volume, Volume, 1e-9);
      // Key 255 is the colour 0x000000FF. The extra 1 beside the edge is the body's separate line.
      EXPECT_NEAR(shown.lengths[255], edge + 1, 1e-6);
      EXPECT_EQ(shown.points, 1);
      EXPECT_EQ(info->GetOSBoudingBox()->GetHalfSize().z, 1.5f);
      // Without wires only the faces remain, and they must fit into a single draw.
      EXPECT_EQ(Shown(*info, QORViewFaces | QORViewWithoutWires).draws, 1);
    }
  }
  const auto info = Build<vImplDrawable_QOR3DCustomRep>(*custom);
  Shown shown(*info, Shaded);
  EXPECT_EQ(shown.triangles, 12);
  EXPECT_NEAR(shown.volume, Volume, 1e-9);
  EXPECT_NEAR(shown.lengths[0xFF0000FF], edge, 1e-6);
  // Three points closed into a triangle on corners 0, 1 and 2: 1 + sqrt(5) + 2.
  EXPECT_NEAR(shown.lengths[0x00FF00FF], 3 + std::sqrt(5), 1e-6);
  EXPECT_NEAR(shown.lengths[0xFFFF00FF], 6, 1e-6);
  EXPECT_EQ(shown.points, 2);
  // The 18 vertices are 8 for the face, 4 for the closed line of three points, 4 for the indexed
  // line and 2 for the markers. The edge adds none, because it indexes the vertices of its face.
  EXPECT_EQ(info->GetVertexAssembly(0)->GetVertexBuffer()->GetCount(), 8u + 4 + 4 + 2)
      << "an edge shares its face's";
}

// Places two planar squares around a box of another look, to show that index order follows the
// looks while the vertex streams stay in step with one another.
TEST(Drawables, PlanarFacesGetVerticesOfTheirOwnInAllStreams) {
  const Own<QORSurfacicRep> rep(QORSurfacicRep::CreateRep());
  rep->AddGeomFace(MakePlanar(3), QORAllocateAttributes(FaceLook(1)));
  rep->AddGeomFace(MakeFaceGP(MakeBoxFace<uint8_t>(true)), QORAllocateAttributes(FaceLook(2)));
  rep->AddGeomFace(MakePlanar(6), QORAllocateAttributes(FaceLook(1)));
  const auto info = Build<vImplDrawable_QORSurfacicRep>(*rep, Factory({Factory::PackedUnitVectors}));
  const vIVertexAssembly& faces = *info->GetVertexAssembly(0);
  const Indices indices = Fill<uint32_t>(*faces.GetIndexBuffer());
  // Both squares have look 1, so their indices lie together ahead of the box, although the box was
  // added between them. The squares' own vertices are 16 to 19 and 20 to 23, four each, with two
  // triangles sharing a diagonal.
  EXPECT_EQ(Indices(indices.begin(), indices.begin() + 12),
            (Indices{16, 17, 18, 19, 16, 18, 20, 21, 22, 23, 20, 22}));
  EXPECT_EQ(Shown(*info, QORViewFaces).draws, 2);
  // The squares at heights 3 and 6 add 3 / 3 and 6 / 3 to the volume of the box.
  EXPECT_NEAR(Shown(*info, QORViewFaces).volume, Volume + 1 + 2, 1e-9);
  // Three floats of position take 12 bytes, which leaves 4 for the packed normal.
  EXPECT_EQ(faces.GetVertexBuffer()->GetVBDesc().GetStride(), 16u);
  QORUnicodeString name;
  const std::vector<float> uv = Fill<float>(*faces.GetNamedVertexBuffer(0, name));
  ASSERT_EQ(uv.size(), 2u * 24);
  // Two floats to a vertex, so floats 32 to 39 belong to vertices 16 to 19. They read as strip
  // corners 2, 0, 1, 3, so the indices above give triangles 2, 0, 1 and 3, 2, 1, both with the
  // winding of the strip. A uv stream left in the source order would fail here.
  EXPECT_EQ(std::vector(uv.begin() + 32, uv.begin() + 40), (std::vector<float>{0, 1, 0, 0, 1, 0, 1, 1}));

  // Straight down is the hard case of an octahedral mapping: it folds out to the corners of the
  // square, and zeros in x and y have to count as positive to choose one. Both components then
  // take their largest value: 127 in 8 bits, 2047 in 12 and 32767 in 16.
  const float down[] = {0, 0, -1};
  EXPECT_EQ(PackUnitVector(down, UnitVectorSetup::Octahedral8), 0x7F7Fu);
  EXPECT_EQ(PackUnitVector(down, UnitVectorSetup::Octahedral12), 0x7FF7FFu);
  EXPECT_EQ(PackUnitVector(down, UnitVectorSetup::Octahedral16), 0x7FFF7FFFu);
}

TEST(Drawables, PlanarFacesTakeOnlyTheirVerticesFromABufferThatTheyShare) {
  const Own<QOR3DCustomRep> rep(QOR3DCustomRep::CreateRep());
  // One buffer serves the three faces, though each uses only four of its corners. The three sides
  // through the origin can be left out, since they add nothing to the signed volume. The others
  // add 1 * 6 / 3, 2 * 3 / 3 and 3 * 2 / 3, in all 6, the whole box.
  const auto buffer = MakeBuffer();
  // The sides at x = 1, y = 2 and z = 3.
  const int sides[][6] = {{1, 3, 7, 1, 7, 5}, {2, 6, 3, 3, 6, 7}, {4, 5, 7, 4, 7, 6}};
  QOR3DFaceGP* face = nullptr;
  for (int axis = 0; axis < 3; ++axis) {
    int offsets[6];
    std::ranges::transform(sides[axis], offsets, [](int number) { return 3 * number; });
    float normal[3] = {};
    normal[axis] = 1;
    face = new QOR3DFaceGP(buffer.get(), offsets, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, normal);
    rep->AddGP(face, FaceLook(1));
  }
  // Corners 4, 5 and 7 lie on the side at z = 3, the last one made, which is the face that the
  // variable still points to. The edge measures 1 + 2 = 3.
  const int offsets[] = {12, 15, 21};
  rep->AddGP(new QOR3DEdgeGP(face, nullptr, offsets, 3), LineLook(2));
  const auto info = Build<vImplDrawable_QOR3DCustomRep>(*rep);
  const Shown shown(*info, Shaded);
  EXPECT_NEAR(shown.volume, Volume, 1e-9);
  EXPECT_EQ(shown.lengths, (std::map<uint32_t, double>{{2, 3}}));
  const std::vector<float> vertices = Fill<float>(*info->GetVertexAssembly(0)->GetVertexBuffer());
  // Three faces with four vertices each, and six floats to a vertex: position, then normal.
  ASSERT_EQ(vertices.size(), 3u * 4 * 6);
  // The dot product of a position and its normal is the distance of the side from the origin, so a
  // vertex that got the normal of another side, or a wrong corner, shifts the sum. Four vertices
  // at each of the distances 1, 2 and 3 make 24.
  float distances = 0;
  for (size_t i = 0; i < vertices.size(); i += 6)
    distances += std::inner_product(&vertices[i], &vertices[i + 3], &vertices[i + 3], 0.0f);
  EXPECT_EQ(distances, 4 * (1 + 2 + 3));
}

TEST(Drawables, EachDrawOfWiresAndPointsCoversItsOwnLook) {
  const Own<QORSurfacicRep> rep(QORSurfacicRep::CreateRep());
  QOR3DFaceGP* const face = MakeFaceGP(MakeBoxFace<uint8_t>(true));
  rep->AddGeomFace(face, nullptr);
  // Corners 0, 1 and 3. The boundary edge takes the first two for a length of 1, and the wire
  // edges take all three for 1 + 2 = 3.
  const int offsets[] = {0, 3, 9};
  rep->AddGeomElt(QORBoundaryEdge, new QOR3DEdgeGP(face, nullptr, offsets, 2),
                  QORAllocateAttributes(LineLook(0x300)));
  rep->AddGeomElt(QORBoundaryEdge, new QOR3DLineGP(Corners, 2, 1, QORLineOpen),
                  QORAllocateAttributes(LineLook(0x300)));
  // Colour 0x100 comes back after 0x200, so elements of one look are not neighbours in the rep and
  // have to be brought together. Each round adds 3 for the edge, 1 for the segments, whose third
  // point has no partner, and 2 for the closed line there and back: 6 in all, hence 12 for 0x100.
  for (const uint32_t color : {0x100, 0x200, 0x100}) {
    rep->AddGeomElt(QORWireEdge, new QOR3DEdgeGP(face, nullptr, offsets, 3),
                    QORAllocateAttributes(LineLook(color)));
    rep->AddGeomElt(QORWireEdge, new QOR3DLineGP(Corners, 3, 1, QORLineSegments),
                    QORAllocateAttributes(LineLook(color)));
    rep->AddGeomElt(QORWireEdge, new QOR3DLineGP(Corners, 2, 1, QORLineClosed),
                    QORAllocateAttributes(LineLook(color)));
    rep->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(Corners, 2, CROSS, 1),
                    QORAllocateAttributes(LineLook(color)));
  }
  for (const bool restart : {false, true}) {
    const auto info =
        Build<vImplDrawable_QORSurfacicRep>(*rep, restart ? Factory({Factory::PrimitiveRestart}) : Factory());
    const Shown shown(*info, Shaded);
    EXPECT_EQ(shown.lengths, (std::map<uint32_t, double>{{0x100, 12}, {0x200, 6}, {0x300, 2}}));
    EXPECT_EQ(shown.points, 6);
    // The terms are faces, boundary edges, wires and points. The points need two draws for two
    // colours, not three, because both rounds of 0x100 share one. The wires take two draws per
    // colour, or three with primitive restart.
    EXPECT_EQ(shown.draws, 1 + 2 + (restart ? 6 : 4) + 2);
  }
}

// A material splits a draw only when the view mode shows materials. By colour alone the first two
// squares merge, giving two draws; with QORViewMaterials they part, and the three draws come with,
// without and with a material.
TEST(Drawables, MaterialsFollowTheFaces) {
  const Own<QORSurfacicRep> rep(QORSurfacicRep::CreateRep());
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  rep->AddGeomFace(MakePlanar(0), QORAllocateAttributes(FaceLook(0x100)), material.get(), nullptr);
  rep->AddGeomFace(MakePlanar(1), QORAllocateAttributes(FaceLook(0x100)));
  rep->AddGeomFace(MakePlanar(2), QORAllocateAttributes(FaceLook(0x200)), material.get(), nullptr);
  const auto info = Build<vImplDrawable_QORSurfacicRep>(*rep);
  EXPECT_EQ(Shown(*info, QORViewFaces).draws, 2);
  std::vector<bool> withMaterial;
  vImplDrawableUtils::ForEachDraw(
      *info, QORViewFaces | QORViewMaterials, 0,
      [&](const DrawRecord&, auto& look) { withMaterial.push_back(look.material); });
  EXPECT_EQ(withMaterial, (std::vector{true, false, true}));
}

TEST(Drawables, LevelsOfDetailHaveTheirOwnStreams) {
  const Own<QORSurfacicRep> rep(MakeSurfacicBody());
  // A square at height 3 * level has the volume level, so the volume tells which level was drawn.
  // Asking for 2.5, for example, must give the square added at level 2.
  for (float level = 1; level <= 7; ++level) rep->AddLOD(MakePlanar(3 * level), nullptr, level);
  const auto info = Build<vImplDrawable_QORSurfacicRep>(*rep);
  for (float level = 1; level <= 7; ++level)
    EXPECT_NEAR(Shown(*info, QORViewFaces, level + 0.5f).volume, level, 1e-9);

  const float sag = 0.001f;
  // Radius 1 and height 2 give a volume of 2 * pi, and the two end circles an outline of 4 * pi.
  // The small sag keeps the facets within the tolerances below.
  const Own<QORRep> cylinder(QOR3DCylinderRep::CreateRep({0, 0, 0}, {0, 0, 2}, 1, &sag));
  const auto tube = Build<vImplDrawable_QOR3DCylinderRep>(*cylinder, Factory({Factory::PrimitiveRestart}));
  Shown near(*tube, Shaded), middle(*tube, Shaded, 0.1f), far(*tube, Shaded, 5);
  EXPECT_NEAR(near.volume, 2 * std::numbers::pi, 0.05);
  EXPECT_NEAR(near.lengths[255], 4 * std::numbers::pi, 0.05);
  EXPECT_NEAR(middle.volume, near.volume, 1);
  EXPECT_LT(middle.triangles, near.triangles);
  // At the coarsest level the faces are gone and a line of length 2, the height of the cylinder,
  // stands in for them.
  EXPECT_EQ(far.triangles, 0);
  EXPECT_EQ(far.lengths.begin()->second, 2);
}

TEST(Drawables, ARefusalOfTheFactoryOrAChangedRepOnlyLosesThePicture) {
  ReportCapture reports;
  const Own<QORSurfacicRep> body(MakeSurfacicBody());
  const Own<QORRep> custom(MakeCustomBody());
  body->AddLOD(MakePlanar(0), nullptr, 1);
  // The factory is told which creation to refuse, and a build that meets the refusal must come
  // back empty. The loop therefore ends at the first number that no creation reaches, which makes
  // the result the number of creations in a build: 14 here and 7 for the custom body. A change in
  // how many buffers a body needs changes these figures.
  int refused = 0;
  while (!Build<vImplDrawable_QORSurfacicRep>(*body, Factory({}, refused))) ++refused;
  EXPECT_EQ(refused, 14);
  for (refused = 0; !Build<vImplDrawable_QOR3DCustomRep>(*custom, Factory({}, refused));) ++refused;
  EXPECT_EQ(refused, 7);

  const auto info = Build<vImplDrawable_QORSurfacicRep>(*body);
  // The rep changes after its streams were sized. Filling them now meets more faces, and a line
  // and markers with eight points, than there is room for. Nothing is compared below: the fill
  // only has to finish within the buffers it was given.
  body->AddGeomFace(MakePlanar(1), nullptr);
  body->ReplaceGeomElt(QORWireEdge, new QOR3DLineGP(Corners, 8, 1, QORLineClosed), 0);
  body->ReplaceGeomElt(QORFreePoint, new QOR3DMarkerGP(Corners, 8, CROSS, 1), 0);
  // Asking past the last assembly returns null, which ends the loop.
  for (unsigned i = 0; const vIVertexAssembly* const assembly = info->GetVertexAssembly(i); ++i) {
    Fill<float>(*assembly->GetVertexBuffer());
    if (assembly->GetIndexBuffer()) Fill<uint32_t>(*assembly->GetIndexBuffer());
  }
}

TEST(Drawables, PlanesAndArrowsAreOutlines) {
  const Own<QOR3DCustomRep> rep(
      MakeRep(new QOR3DFixedPlanGP({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 7), LineLook(1)));
  rep->AddGP(new QOR3DFixedArrowGP({0, 0, 0}, {1, 0, 0}, 50, 10, 0), LineLook(1));
  const auto info = Build<vImplDrawable_QOR3DCustomRep>(*rep);
  // Both outlines lie in one index buffer, and each counts from 0 in its own vertices. The plane
  // goes round its four corners and back to 0; the arrow runs from 0 to 1 and then round its head
  // through 2, 3 and 4 back to 1.
  EXPECT_EQ(Fill<uint32_t>(*info->GetVertexAssembly(1)->GetIndexBuffer()),
            (Indices{0, 1, 2, 3, 0, 0, 1, 2, 3, 4, 1}));
  EXPECT_EQ(Fill<float>(*info->GetVertexAssembly(0)->GetVertexBuffer())[6], 7);
  // Eight floats to a vertex. The arrow is 50 long with a head of 10, so vertex 2 lies at 50 - 10
  // = 40 along it and vertex 3, the tip, at 50.
  const std::vector<float> arrow = Fill<float>(*info->GetVertexAssembly(1)->GetVertexBuffer());
  EXPECT_EQ((std::vector{arrow[2 * 8 + 3], arrow[2 * 8 + 7], arrow[3 * 8 + 3]}),
            (std::vector<float>{40, 2, 50}));
}

// One primitive with borrowed points is enough to stop the whole rep from being compiled or
// observed, and taking it out again must undo that.
TEST(Drawables, ACustomRepIsObservableWhileAllItsPrimitivesCanBeCompiled) {
  const Own<QOR3DCustomRep> rep(MakeCustomBody());
  const Held<vIDrawable> drawable(new vImplDrawable_QOR3DCustomRep);
  const auto isCompilable = [&] {
    bool compilable = false, observable = false;
    vDrawableData* data = nullptr;
    // A failed call and a call that answers no both count as not compilable.
    return SUCCEEDED(drawable->IsCompilable(*rep, true, compilable, observable, data)) && compilable;
  };
  EXPECT_TRUE(isCompilable());
  EXPECT_EQ(rep->GetDrawInformation()->GetNumVertexAssembly(), 5u);
  // The test keeps its own reference, since it needs the primitive again to remove it.
  const Held<QORGraphicPrimitive> borrowed(new QOR3DLineGP(Corners, 2, QORBorrowPoints, QORLineOpen));
  rep->AddGP(borrowed.get(), {});
  EXPECT_EQ(vImplDrawableUtils::GetRepDrawInformation(*rep, 0), nullptr);
  EXPECT_FALSE(isCompilable() || rep->IsObservable());
  rep->RemoveGP(borrowed.get());
  EXPECT_TRUE(isCompilable() && rep->IsObservable());
}

// Draws the same scene through display lists and through the compiled path and compares the
// pixels, first as built and then after edits, changes of view mode and placement on rep paths.
TEST(CompiledPath, DrawsWhatDisplayListsDraw) {
  Stage stage;
  const auto place = [&](float x, float y, QOR3DRep* rep) {
    // Column-major: the translation stands in the last four numbers. The rest shrinks and tilts
    // the body, so that several of its sides face the viewer.
    const double matrix[] = {0.3, 0, -0.1, 0, 0.05, 0.28, 0.15, 0, 0.09, -0.15, 0.27, 0, x, y, 0, 1};
    stage.Add(MakeBag(QOR4x4Matrix(matrix), rep));
    return rep;
  };
  QORSurfacicRep* const body = MakeSurfacicBody();
  body->SetGeomFaceAttribut(0, FaceLook(0x40C040FF));
  body->AddGeomFace(MakePlanar(4), QORAllocateAttributes(FaceLook(0xC04040FF)));
  body->SetGeomEdgesAttribut(LineLook(0xFFFFFFFF));
  body->SetGeomEltAttribut(QORWireEdge, 0, LineLook(0xFFFF00FF));
  QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
  wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(Corners, 4, 1, QORLineOpen),
                   QORAllocateAttributes(LineLook(0x00FFFFFF)));
  wire->AddGeomElt(QORBoundaryPoint, new QOR3DMarkerGP(Corners, 1, PLUS, 1),
                   QORAllocateAttributes(LineLook(0x00FFFFFF)));
  QOR3DCustomRep* const custom = MakeCustomBody();
  // Borrowed points keep the rep from being compiled as a whole, yet the compiled path still has
  // to draw it.
  custom->AddGP(new QOR3DLineGP(Corners + 6, 3, QORBorrowPoints, QORLineOpen), LineLook(0x8080FFFF));
  custom->AddGP(new QOR3DFixedArrowGP({0, 0, 0}, {-1, 0, 0}, 5, 2, 0), LineLook(0xFFFFFFFF));
  QOR3DRep* const reps[] = {place(-1.5f, 0.6f, body), place(-0.3f, 0.6f, custom), place(1, 0.6f, wire),
                            place(-1, -0.8f, MakeBall(0, 0, 0, 1, 0xFF8000FF))};
  QOR3DRep* const shapes[] = {
      place(0, -0.8f, QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides)),
      place(1.2f, -0.8f, QOR3DCylinderRep::CreateRep({0, 0, 0}, {0, 1, 1}, 1, nullptr))};

  const auto compare = [&](const char* what) {
    ForceCompiledPath(stage, false);
    stage.Draw();
    // This has to be a copy, because the second Draw replaces the pixels of the stage.
    const std::vector<uint32_t> expected = stage.GetPixels();
    ForceCompiledPath(stage, true);
    stage.Draw();
    int different = 0;
    for (size_t i = 0; i < expected.size(); ++i) {
      // The two ways may round differently, so a channel counts as off only beyond a difference of
      // 2. The lowest byte is not compared.
      const auto isOff = [&](int shift) {
        return std::abs(int(expected[i] >> shift & 255) - int(stage.GetPixels()[i] >> shift & 255)) > 2;
      };
      different += isOff(8) || isOff(16) || isOff(24);
    }
    // One pixel in a thousand may differ, which leaves room for edges rasterized differently. The
    // check after it makes sure that two empty pictures do not pass as equal.
    EXPECT_LE(different, Stage::Width * Stage::Height / 1000) << what;
    EXPECT_GT(std::ranges::count_if(expected, [](uint32_t pixel) { return pixel >> 8; }), 300) << what;
  };
  stage.Draw();
  EXPECT_EQ(vImplDrawableUtils::GetComposite(*custom), nullptr) << "display lists need none";
  stage.GetSupport().SetViewMode(QORViewEdges, 0);
  compare("shaded");
  // Equal pixels alone would not show that the buffers were used, so this asks whether they were
  // touched. The comparison serves as an index: the wire has no faces and is looked up in assembly
  // 1, the others in assembly 0.
  for (QOR3DRep* const rep : reps)
    EXPECT_TRUE(
        vImplDrawableUtils::GetRepDrawInformation(*rep, 0)->GetVertexAssembly(rep == wire)->IsTouched());
  for (QOR3DRep* const rep : shapes) {
    EXPECT_NE(vImplDrawableUtils::GetRepDrawInformation(*rep, 0), nullptr);
    rep->Destroy();  // their outlines differ between the roads
  }
  stage.GetSupport().SetViewMode(QORViewEdges, 1);
  compare("with edges");
  // Both edits come after the bodies were compiled, so stale streams or looks would show up as
  // differing pixels.
  custom->SetAttribut(0, FaceLook(0xFFFFFFFF));
  body->AddGeomFace(MakePlanar(-2), QORAllocateAttributes(FaceLook(0x4040C0FF)));
  compare("edited");
  stage.GetSupport().SetViewMode(QORViewFaces, 0);
  compare("wire frame");
  // Shows the three bodies a second time through paths, in the lower row where the destroyed
  // shapes have left room.
  for (QOR3DRep* const rep : {reps[0], reps[1], reps[2]}) {
    const Held<QORRepPath> path(new QORRepPath);
    path->AddRep(*rep, 0);
    place(rep == body ? 0.f : rep == wire ? 0.7f : 1.4f, -0.8f, new QORVizBasePathElementRep(path.get(), 0));
  }
  stage.GetSupport().SetViewMode(QORViewFaces, 1);
  compare("on paths");
}

TEST(SymbolDrawables, AxesGoWithTheirViewModeAndPlanesStay) {
  using namespace HelperReps;
  // Takes over the rep and tells whether it draws anything with axes shown and with them hidden. A
  // rep without draw information counts as drawing nothing.
  const auto countDraws = [](QORRep* made) {
    const Own<QORRep> rep(made);
    std::pair<int, int> draws;
    if (const vDrawInformation* const info = vImplDrawableUtils::NeedDrawInformation(*rep)) {
      vImplDrawableUtils::ForEachDraw(*info, Shaded, 0, [&](auto&, auto&) { ++draws.first; });
      vImplDrawableUtils::ForEachDraw(*info, Shaded | QORViewWithoutAxes, 0,
                                      [&](auto&, auto&) { ++draws.second; });
    }
    return std::pair(draws.first > 0, draws.second > 0);
  };
  EXPECT_EQ(countDraws(QOR3DAxisRep::CreateRep(QOR4x4Matrix(), 10, 2)), std::pair(true, false));
  EXPECT_EQ(countDraws(QOR3DAxisSystemRep::CreateRep({}, X, Y, Z)), std::pair(true, false));
  EXPECT_EQ(countDraws(QOR3DAxisSystemRep::CreateRep({}, X, Y, Z, 3)), std::pair(true, false));
  EXPECT_TRUE(countDraws(QOR3DPlanRep::CreateRep({}, X, Y, 10)).first);
  const Own<QORRep> sphere(QOR3DSimpleSphereRep::CreateRep({}, 1, 8));
  EXPECT_GT(Shown(*Build<vImplDrawable_QOR3DSimpleSphereRep>(*sphere), Shaded).draws, 0);
}

// The owner notes the index count of a pushed range, or R when the face itself is handed on, so
// the list shows which way each face went.
TEST(CompiledPath, TheDelegateRecordsRangesForThePrimitivesThatHaveThem) {
  struct Owner : QORRender {
    using QORRender::QORRender;
    void PushDrawWithGP(const vIndexBufferRange& range, QORGraphicPrimitive&,
                        const QORVizMetaClass&) override {
      counts.push_back(range.count);
    }
    void Draw3DFace(QOR3DFaceGP&) override { counts.push_back(R); }
    Indices counts;
  };
  Stage stage;
  Owner owner(stage.GetSupport());
  const Own<QOR3DCustomRep> rep(MakeRep(MakeFaceGP(MakeBoxFace<uint8_t>(true)), {}));
  QORCullingDelegateRender delegate(owner);
  delegate.SetDrawInformation(rep->GetDrawInformation());
  // The rep has one primitive. A count of 1 matches it and gives two ranges, of 24 and 9 indices.
  // With the LOD flag set, or with a count of 2 that the maps refuse, the face is drawn directly
  // and leaves an R.
  for (const auto& [count, isLOD] : {std::pair(1, 0), {1, 1}, {2, 0}}) {
    EXPECT_EQ(delegate.PrepareGPMaps(kTriangle, count, 0), count == 1);
    delegate.SetLODFlag(static_cast<unsigned char>(isLOD));
    delegate.Draw3DFace(*static_cast<QOR3DFaceGP*>(rep->GetGP(0)));
  }
  EXPECT_EQ(owner.counts, (Indices{24, 9, R, R}));
}

TEST(CompiledPath, WithoutAStorageManagerABodyRecordsARangeForEachPrimitive) {
  struct Recorder : QORCullingRender {
    using QORCullingRender::QORCullingRender;
    void PushDrawWithGP(const vIndexBufferRange& range, QORGraphicPrimitive&,
                        const QORVizMetaClass&) override {
      counts.push_back(range.count);
    }
    Indices counts;
  };
  Stage stage;
  stage.GetSupport().SetViewMode(Shaded, 1);
  QORSurfacicRep* const body = MakeSurfacicBody();
  stage.Add(body);
  ASSERT_NE(body->GetDrawInformation(), nullptr);
  Recorder render(stage.GetSupport());
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  // Twelve triangles make 36 indices, followed by the edge with three, the line with two and the
  // point with one.
  EXPECT_EQ(render.counts, (Indices{36, 3, 2, 1}));
}

TEST(GPUStorageManager, ReusesNumbersAndNeverCountsFrame0) {
  QORVisGPUStorageManager manager, other;
  const unsigned first = manager.CreateStorage(0, 0);
  // Numbers are handed out across managers, so the second manager carries on where the first
  // stopped.
  EXPECT_EQ(other.CreateStorage(0, 0), first + 1);
  EXPECT_EQ(manager.CreateStorage(0, 1), 0u);
  // Listing a number does not release it yet; the call after it does. The freed number is then
  // given out before new ones, even by another manager, and the next request continues at first +
  // 2.
  QORVisGPUStorageManager::sListStorageToDestroy(first, 0);
  QORVisGPUStorageManager::sFreeStorageInAllManagers();
  EXPECT_EQ(other.CreateStorage(0, 0), first);
  EXPECT_EQ(manager.CreateStorage(0, 0), first + 2);
  // From 1, 65534 steps lead to 65535, and the next one must skip 0 and land on 1. A plain 16-bit
  // counter would stand at 0 here.
  for (int i = 0; i < 65535; ++i) manager.IncreaseFrameCounter();
  EXPECT_EQ(manager.GetFrame(), 1);
}

TEST(GPUStorageManager, AsksTheDriverWhileOtherThreadsAskTheManagers) {
  // Runs in a process of its own because the replaced driver entry point, the leaked manager and a
  // thread that may never finish would otherwise stay behind for other tests.
  ExpectInOwnProcess([] {
    static QORVisGPUStorageManager& manager = *new QORVisGPUStorageManager;
    static bool isAnswered = false;
    // The plus turns the lambda into a plain function pointer, which rules out captures; the
    // manager and the flag are static for that reason.
    const auto free = +[](unsigned long long*, unsigned) {
      std::promise<void> answer;
      std::future<void> answered = answer.get_future();
      // Another thread asks the manager for its frame while the driver call is still running. If a
      // lock were held across that call, the thread would block and the wait would time out as
      // false. The thread is detached, since joining a blocked one would hang, and it owns the
      // promise so that it can outlive this function.
      std::thread([answer = std::move(answer)]() mutable {
        manager.GetFrame();
        answer.set_value();
      }).detach();
      isAnswered = answered.wait_for(std::chrono::seconds(5)) == std::future_status::ready;
    };
    QORRegisterEntryPoint("VisREBase", "Driver_DeleteRenderAllData", reinterpret_cast<void*>(free));
    QORVisGPUStorageManager::sListStorageToDestroy(manager.CreateStorage(0, 0), 0);
    QORVisGPUStorageManager::sFreeStorageInAllManagers();
    return isAnswered;
  });
}

TEST(TriangleOrder, AShuffledTorusKeepsItsTrianglesAndMissesTheCacheLess) {
  constexpr uint32_t N = 60;
  using Triangle = std::array<uint32_t, 3>;
  std::vector<float> points;
  std::vector<Triangle> shuffled;
  for (uint32_t i = 0; i < N * N; ++i) {
    const double u = i / N * 2 * std::numbers::pi / N, v = i % N * 2 * std::numbers::pi / N,
                 r = 3 + std::cos(v);
    points.insert(points.end(), {float(r * std::cos(u)), float(r * std::sin(u)), float(std::sin(v))});
    // Wraps round in both directions, which closes the surface: for i = 59, at(0, 1) is 0 and not
    // 60. The torus has 3600 vertices and 7200 triangles.
    const auto at = [&](uint32_t du, uint32_t dv) { return (i / N + du) % N * N + (i + dv) % N; };
    shuffled.insert(shuffled.end(), {{i, at(1, 0), at(1, 1)}, {i, at(1, 1), at(0, 1)}});
  }
  std::ranges::shuffle(shuffled, std::mt19937(1));
  // Describes each triangle by its nine coordinates, so neither the order of the triangles nor the
  // numbering of the vertices matters. The order of the corners does, so a flipped triangle is
  // noticed.
  const auto corners = [](const std::vector<Triangle>& triangles, const std::vector<float>& positions) {
    std::multiset<std::vector<float>> all;
    for (const Triangle& triangle : triangles) {
      std::vector<float> values;
      for (const uint32_t corner : triangle)
        values.insert(values.end(), &positions[3 * corner], &positions[3 * corner] + 3);
      all.insert(values);
    }
    return all;
  };
  const TemporaryDirectory folder;
  VisTootleContext& context = VisTootleContext::GetInstance();
  context.logPath = folder.Path("log").c_str();
  context.measuresCacheEfficiency = context.measuresOverdraw = context.reordersVertices = true;
  for (context.algorithm = 0; context.algorithm <= VisTootleContext::Fast; ++context.algorithm) {
    std::vector<Triangle> triangles = shuffled;
    std::vector<float> moved = points;
    Indices remap(N * N, QORTootleMeshInfo::RemapWanted);
    // The optimizer works in place on triangles and moved, so each algorithm starts from fresh
    // copies. The triangles lie in memory as one flat list of 6 * 3600 indices, and 12 is the size
    // of a position in bytes.
    QORTootleMeshInfo mesh = {N * N, 12, 6 * N * N, triangles[0].data(), moved.data(), remap.data()};
    context.SetTootleEnabled(false);
    EXPECT_EQ(QORTootleOptimizer::TootleOptimizeGP(mesh), QORTootleOptimizer::NotDone);
    context.SetTootleEnabled(true);
    context.OpenTootleLog();
    ASSERT_EQ(QORTootleOptimizer::TootleOptimizeGP(mesh), QORTootleOptimizer::Done);
    context.CloseTootleLog();
    // Efficiency is measured in cache misses per triangle. Shuffled triangles miss on nearly all
    // three corners, while a mesh with half as many vertices as triangles can get no lower than
    // 0.5.
    EXPECT_GT(context.original.cacheEfficiency, 2.9f);
    EXPECT_LT(context.optimized.cacheEfficiency, 0.7f);
    EXPECT_EQ(corners(triangles, moved), corners(shuffled, points));
    // The highest valid index is N * N - 1, so this one lies just past the vertices and the mesh
    // must be turned down.
    triangles[5][1] = N * N;
    mesh.vertexRemap = nullptr;
    EXPECT_EQ(QORTootleOptimizer::TootleOptimizeGP(mesh), QORTootleOptimizer::NotDone);
  }
  std::string word;
  std::ifstream(folder.Path("log")) >> word;
  EXPECT_EQ(word, "FaceOrigVCacheEfficiency");
}

}  // namespace
