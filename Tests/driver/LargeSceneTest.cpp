/*
 * Builds scenes of thousands of small parts from seeded random numbers and compares whole pictures
 * of them, pixel by pixel. One stage shows a scene as it is, and another shows an equal scene
 * below filters that take nothing away but have the parts drawn one by one. Since both must look
 * the same, whatever the drawing of many parts together gets wrong shows as a difference. Equal
 * seeds and an equal order of random calls are what makes two scenes equal.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <random>

#include "System/QORHolder.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisLayerFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// A slanting square with an edge along its lower and its upper side. About one in fifty gets
// another thickness, and one in fifty another line type, so that odd lines lie scattered among
// many plain ones. The 0xFF sets the alpha byte, which keeps each colour opaque.
QOR3DRep* MakeBody(std::mt19937& random) {
  const float points[] = {-0.3f, -0.3f, 0, 0.3f, -0.3f, 0, 0.3f, 0.3f, 0.2f, -0.3f, 0.3f, 0.2f};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  auto* const face = MakeFlatFace(points, nullptr);
  body->AddGeomFace(face, QORAllocateAttributes(FaceLook(random() | 0xFF)));
  // Places of the corners in the array of coordinates, three numbers apart. The edges take them in
  // pairs: 0 and 3 for the lower side, 6 and 9 for the upper one.
  const int sides[] = {0, 3, 6, 9};
  QORGraphicAttributeSet look = LineLook(random() | 0xFF);
  if (random() % 50 == 0) look.SetThickness(1 + random() % 4);
  if (random() % 50 == 0) look.SetLineType(1 + random() % 4);
  for (const int first : {0, 2})
    body->AddGeomElt(QORInternalSharpeEdge, new QOR3DEdgeGP(face, nullptr, sides + first, 2),
                     QORAllocateAttributes(look));
  return body;
}

// A square that in three of sixteen cases differs from the rest: by a mapped colour that it
// imposes itself, by added lines, or by its highlight. The other thirteen values leave it plain.
QOR3DRep* MakePart(std::mt19937& random) {
  QOR3DCustomRep* const part = MakeSquare(0, 0, 0, 0.3f, random() | 0xFF);
  QORGraphicAttributeSet look = part->GetRepGAS();
  switch (random() % 16) {
    case 0:  // a colour of the map
      look = QORGraphicAttributeSet();
      look.SetType(QORTypeVolume);
      look.SetColor(random() % 200);
      part->SetGraphicAttributeSet(look);
      part->SetInheritanceMode(QORInheritColor);
      break;
    case 1: {
      const float ends[] = {-0.3f, 0, 0.1f, 0.3f, 0, 0.1f, 0, 0.3f, 0.1f};
      look.SetType(QORTypeVolume);
      // Two lines of two points each, the second of which begins where the first one ends. The
      // points are copied, as the array goes with this block.
      for (const float* const from : {ends, ends + 3})
        part->AddGP(new QOR3DLineGP(from, 2, QORCopyPoints, QORLineOpen), look);
      break;
    }
    case 2:
      part->SetHighlightMode(1, 0);
      break;
  }
  return part;
}

QOR3DRep* MakeCuboid(std::mt19937& random) {
  QOR3DRep* const cuboid =
      QOR3DCanonicalCuboidRep::CreateRep({-0.2f, -0.2f, 0}, {0.4f, 0, 0}, {0, 0.4f, 0}, {0, 0, 0.4f});
  cuboid->SetGraphicAttributeSet(FaceLook(random() | 0xFF));
  return cuboid;
}

// So many triangles in one face are drawn in pieces.
QOR3DRep* MakeLargeMesh() {
  std::vector<float> points;
  for (int i = 0; i < 9000; ++i) {
    // The last point has turned by 8999 / 1432 = 6.284, so the points go round the ellipse once.
    const float turn = static_cast<float>(i) / 1432;
    points.insert(points.end(), {3 * std::cos(turn), 2 * std::sin(turn), std::sin(9 * turn) + 1});
  }
  return MakeRep(MakeFlatFace(points, nullptr), FaceLook(0xC0A060FF));
}

// Parts in bags in bags, at several depths, most of them behind others.
QOR3DBagRep* MakeScene(bool hasBodies) {
  // The fixed seed makes each call give the same scene, on which the comparisons of two stages
  // rest.
  std::mt19937 random(5);
  const auto any = [&] { return static_cast<float>(random() % 1000) / 1000; };
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  for (int i = 0; i < 160; ++i) {
    QOR3DBagRep* const assembly = QOR3DBagRep::CreateRep();
    assembly->SetMatrix(QOR4x4Matrix(QORMathVectorf(8 * any() - 4, 8 * any() - 4, 0)));
    if (i % 8 == 0) {
      // Every eighth assembly imposes a colour, in turn by the one mode and the other: i = 8 gives
      // QORInheritColor, i = 16 QORInheritASMColor. The largest i here is 152, which fits a colour
      // channel.
      assembly->SetColorRGBA(0, 200, i, 255);
      assembly->SetInheritanceMode(i % 16 ? QORInheritColor : QORInheritASMColor);
    }
    for (int j = 0; j < 100; ++j) {
      QOR3DBagRep* const place =
          MakeBag(QOR4x4Matrix(QORMathVectorf(any(), any(), any()), QORMathPointf(0, 0, 0)),
                  hasBodies ? MakeBody(random) : MakePart(random));
      QOR3DBagRep* const outer =
          MakeBag(QOR4x4Matrix(QORMathVectorf(2 * any(), 2 * any(), -4 * any())), place);
      // Some bags hold two children, one with a matrix between and one without, so the matrix in
      // force has to change back within a bag.
      if (j % 7 == 0) outer->AddChild(*MakePart(random));
      if (j % 9 == 0) place->AddChild(*MakeCuboid(random));
      assembly->AddChild(*outer);
    }
    // Without matrices of their own, after parts that have them.
    for (int j = 0; j < 40; ++j)
      assembly->AddChild(*MakeSquare(2 * any(), 2 * any(), any(), 0.1f, random() | 0xFF));
    // A plain part and then a highlighted one, so that the highlight would show if it reached what
    // is drawn next.
    for (const int isHighlighted : {0, 1}) {
      QOR3DRep* const last = hasBodies ? MakeBody(random) : MakePart(random);
      last->SetHighlightMode(isHighlighted, 0);
      assembly->AddChild(*last);
    }
    scene->AddChild(*assembly);
  }
  scene->AddChild(*MakeLargeMesh());
  for (int i = 0; i < 40; ++i)
    scene->AddChild(*MakeSquare(6 * any() - 3, 4 * any() - 2, 2 + any(), 0.1f, random() | 0xFF));
  return scene;
}

QOR3DFilterBagRep* PutBelowFarPlane(QOR3DRep* scene) {
  // The plane lies at z = 1000 and the parts within a few units of 0, so it cuts nothing.
  const float point[] = {0, 0, 1000}, normal[] = {0, 0, -1};
  const QORHolder<QORVisFilter> plane(
      QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, VisClipPlaneDesc::Capped));
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(plane.get());
  bag->AddChild(*scene);
  return bag;
}

}  // namespace

// Below a filter each part is recorded by itself, and below a plane with caps its faces are replayed so, also
// where the plane is far away.
TEST(LargeScenes, LookAsIfEachPartCameByItself) {
  constexpr int Faces = QORViewFaces, Edges = QORViewEdges, Materials = QORViewMaterials,
                Outlines = QORViewOutlines, Mono = QORViewMonochromeFaces;
  // With a one for each layer the filter lets all parts through and changes only the way they are
  // drawn.
  unsigned char shown[QORVisLayerFilter::LayerCount];
  std::ranges::fill(shown, 1);
  const QORHolder<QORVisFilter> allLayers(QORVisLayerFilter::Create(shown, QORVisFilterReplace));
  for (const bool hasBodies : {false, true}) {
    Stage stage, farCut;
    stage.Add(MakeScene(hasBodies));
    QOR3DFilterBagRep* const bag = PutBelowFarPlane(MakeScene(hasBodies));
    bag->AddFilter(allLayers.get());
    farCut.Add(bag);
    for (const int viewMode : {Faces | Edges, Faces | Edges | Materials, Edges, Faces | Outlines,
                               Faces | Edges | Outlines | Mono}) {
      for (Stage* const each : {&stage, &farCut}) {
        each->GetViewpoint().SetMain3DViewpoint(1);
        // All five modes are cleared first, or those of the pass before would stay on.
        each->GetSupport().SetViewMode(Faces | Edges | Materials | Outlines | Mono, 0);
        each->GetSupport().SetViewMode(viewMode, 1);
        each->Draw();
      }
      // The shift drops the alpha, so black pixels don't count. Two empty pictures would be equal
      // as well, and this rules them out.
      EXPECT_GT(std::ranges::count_if(farCut.GetPixels(), [](uint32_t pixel) { return pixel >> 8; }), 3000);
      EXPECT_EQ(stage.GetPixels(), farCut.GetPixels()) << "bodies " << hasBodies << ", mode " << viewMode;
    }
  }
}

// Ten thousand bodies that a large square hides must not change a pixel of the lines before it.
TEST(LargeScenes, HaveTheLinesOfSmallOnes) {
  Stage small, large;
  for (Stage* const stage : {&small, &large}) {
    // Both stages start with the same seed and make their 200 near bodies first, so these are
    // equal. What the large stage draws from the random numbers afterwards has no effect on them.
    std::mt19937 random(7);
    const auto addBodies = [&](int count, float z) {
      QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
      for (int i = 0; i < count; ++i) {
        const auto any = [&] { return static_cast<float>(random() % 1000) / 1000 - 0.5f; };
        bag->AddChild(
            *MakeBag(QOR4x4Matrix(QORMathVectorf(4 * any(), 3 * any(), z + any())), MakeBody(random)));
      }
      stage->Add(bag);
    };
    // These lie at z from 0.5 to 1.5, before the square at 0. The others, around -2, reach from
    // -2.5 to -1.5.
    addBodies(200, 1);
    stage->Add(MakeSquare(0, 0, 0, 5, 0x808080FF));
    if (stage == &large) addBodies(10000, -2);  // behind the square
  }
  for (const int viewMode : {QORViewEdges, QORViewOutlines}) {
    for (Stage* const stage : {&small, &large}) {
      // The mode isn't taken back, so the second pass shows outlines together with the edges.
      stage->GetSupport().SetViewMode(viewMode, 1);
      stage->Draw();
    }
    EXPECT_EQ(small.GetPixels(), large.GetPixels()) << "mode " << viewMode;
  }
}

// Each round makes one edit to two equal scenes and draws both: nothing, moving the first
// assembly, hiding it, adding a body, giving fifty places a new matrix, and resetting these. What
// the engine kept from earlier frames has to follow.
TEST(LargeScenes, KeepTheirLookWithTheEngineAfterEdits) {
  Stage stage, farCut;
  std::vector<QOR3DBagRep*> scenes{MakeScene(true), MakeScene(true)};
  stage.Add(scenes[0]);
  farCut.Add(PutBelowFarPlane(scenes[1]));
  for (Stage* const each : {&stage, &farCut})
    each->GetSupport().GetLetter().ForceActivateOptimizedRendering(true);
  std::vector<uint32_t> before;
  for (int edit = 0; edit < 6; ++edit) {
    for (QOR3DBagRep* const scene : scenes) {
      // Seeded anew for each scene, so that both get the same body in the round that adds one.
      std::mt19937 random(3);
      auto& assembly = static_cast<QOR3DBagRep&>(*(*scene->GetChildren())[0]);
      if (edit == 1) assembly.SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, 2)));
      if (edit == 2) assembly.SetShowMode(1, 0);
      // Some of the places in another assembly, and what has no matrix of its own.
      auto& other = static_cast<QOR3DBagRep&>(*(*scene->GetChildren())[1]);
      // The first hundred children of an assembly are bags, so the even places from 0 to 98 may be
      // cast to one. The squares and bodies without a matrix come after them.
      for (int i = 0; edit >= 4 && i < 50; ++i) {
        auto& place = static_cast<QOR3DBagRep&>(*(*other.GetChildren())[2 * i]);
        edit == 4 ? place.SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, 3 + i % 3))) : place.ResetMatrix();
      }
      if (edit == 3) {
        scene->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, 3)), MakeBody(random)));
      }
    }
    stage.Draw();
    farCut.Draw();
    EXPECT_EQ(stage.GetPixels(), farCut.GetPixels()) << "edit " << edit;
    // Shows that the edit was visible at all. In the first round there is no picture before, so
    // any differs.
    EXPECT_NE(stage.GetPixels(), before) << "edit " << edit;
    before = stage.GetPixels();
  }
}
