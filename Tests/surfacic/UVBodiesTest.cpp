/*
 * Tests bodies whose faces and edges carry exact shapes such as cylinders, spheres and circles,
 * and which are refined as the view or a caller demands. A unit cylinder with six sides serves as
 * the usual input; its pictures, picks, areas and volumes tell whether the shape became round.
 * Other tests give the refinement engine single faces and edges, convert bodies to plain ones, or
 * read them from several threads. Draw and GetArea turn a rep into a picture and a picture into an
 * area, and Quality changes the shared tolerance for the length of a scope.
 */
#include <gtest/gtest.h>
#include <map>
#include <numbers>
#include <thread>

#include "Bodies.h"
#include "Engine/IVisSG.h"
#include "adapters/VisSGItems.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORRepWeakRef.h"
#include "iterators/QORVizBodyIterator.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "mesh/QORFillRings.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizCompressNormal.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizRefinementLevel.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DBagRep.h"
#include "sections/QORVisMeasurableGP.h"
#include "stream/QORStreamer.h"
#include "support/Roads.h"
#include "support/TemporaryDirectory.h"
#include "support/UVCylinder.h"
#include "surfacic/QORMeshRefiner.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizUV3DRep.h"
#include "surfacic/QORVizUVRRep.h"
#include "surfacic/QORVizUVRepConversion.h"
#include "surfacic/QORVizUVShapePrimitives.h"

namespace {

using Picture = std::vector<uint32_t>;
constexpr uint32_t Black = 0xFF;
using namespace UVCylinder;

// Sets the UV quality for a test.
struct Quality {
  explicit Quality(float pixels) { QORVizSetUVQuality(pixels); }
  // Back to the value that the other tests reckon with. As a destructor it also runs when an
  // ASSERT leaves the test early.
  ~Quality() { QORVizSetUVQuality(4); }
};

Picture Draw(QOR3DRep& rep, int viewMode = QORViewFaces) {
  Stage stage;
  stage.GetSupport().SetViewMode(viewMode, 1);
  // Clears only the three bits that these tests vary; the others keep the stage's defaults.
  stage.GetSupport().SetViewMode((QORViewFaces | QORViewEdges | QORViewWithoutWires) & ~viewMode, 0);
  stage.Add(&rep);
  stage.Draw();
  stage.GetViewpoint().RemoveRep(&rep);
  return stage.GetPixels();
}

// Area in square units of the model: the lit pixels, divided once by the pixels per unit for each
// direction.
double GetArea(const Picture& picture) {
  return double(std::ssize(picture) - std::ranges::count(picture, Black)) / Stage::PixelsPerUnit /
         Stage::PixelsPerUnit;
}

// A tolerance of 16 pixels leaves the six flat sides, one of 0.2 pixels makes them round. Seen
// along the axis, the hexagon covers 6 * sin(60°) / 2 = 2.6 and the disc 3.14, so the margin of
// 0.12 tells them apart. A pick must agree with the picture.
TEST(UVBody, TurnsRoundWhenItsSagIsSeenAndIsPickedSo) {
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const auto& [pixels, isRound] : {std::pair(16.f, false), {0.2f, true}}) {
      const Quality quality(pixels);
      Stage stage(projection);
      stage.Add(MakeCylinder());
      stage.Draw();
      EXPECT_NEAR(GetArea(stage.GetPixels()), isRound ? Pi : 2.6, 0.12);
      // Between the chord and the arc.
      QORPickPathList hits;
      QORPickingRender(stage.GetSupport(), 100, 28, 0.5f, 0.5f, hits)
          .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      EXPECT_EQ(hits.GetPathCount() != 0, isRound);
    }
  }
  // Declared after the loop, whose own Quality objects have by then set the value back to 4.
  const Quality quality(0.2f);
  const Picture wires = Draw(*Held<QOR3DRep>(MakeCylinder(true)), QORViewEdges);
  // The topmost point of the round edge falls on row 25 or 26, depending on how the line is
  // rasterized, so either will do.
  EXPECT_TRUE(wires[25 * Stage::Width + 100] != Black || wires[26 * Stage::Width + 100] != Black);
}

// Adds up the meshes of all three faces before it checks them, so gaps between neighbouring faces
// count as much as gaps within one.
TEST(RefinementEngine, LeavesNoCrackAndQuartersTheErrorWithTwiceTheSteps) {
  for (const bool tangents : {false, true}) {
    const Held<QORVizUV3DRep> rep(MakeCylinder(tangents));
    for (const int steps : {1, 2, 4, 7, 16}) {
      std::map<std::array<float, 6>, int> sides;
      double volume = 0;
      for (unsigned i = 0; i < 3; ++i) {
        auto* const face = static_cast<QORVizUV3DFace*>(rep->GetSet(QORVizFace)->GetPrimitive(i));
        // The last number grows with the square of the steps: 4 gives one step per side, 16 two,
        // 100 five and 1024 sixteen.
        ASSERT_TRUE(
            QORRefinementEngine::Refine(face, rep->GetVertexBuffer(), 4.f * steps * steps, [&](auto& mesh) {
              for (unsigned k = 0; k < 3 * mesh.triangleCount; ++k) {
                const auto corner = [&](unsigned n) {
                  // The corner n places after k in the same triangle: k - k % 3 is the triangle's
                  // first corner. For k = 5 and n = 1 this gives 3 + 0 = 3.
                  return QORMathVectorf(mesh.vertices + 3 * static_cast<const unsigned*>(
                                                                mesh.indices)[k - k % 3 + (k + n) % 3]);
                };
                const QORMathVectorf a = corner(0), b = corner(1);
                // Counts a side up in its own direction and down in the opposite one. In a closed
                // mesh of one sense each side is met once each way and ends at zero. The keys are
                // exact floats, so neighbours must compute identical points.
                ++sides[{a.x, a.y, a.z, b.x, b.y, b.z}], --sides[{b.x, b.y, b.z, a.x, a.y, a.z}];
                // A sixth of the triple product is the signed volume of the tetrahedron over the
                // triangle and the origin. Each triangle is visited once per corner, hence 18
                // instead of 6.
                volume += (a ^ b) * corner(2) / 18;
              }
            }));
      }
      EXPECT_TRUE(std::ranges::all_of(sides, [](const auto& side) { return side.second == 0; })) << steps;
      // The unit cylinder has the volume Pi. One step gives the hexagonal prism, 2.6, which is
      // 0.54 short; two steps give twelve sides and 3.0, which is 0.14 short and below 0.65 / 4 =
      // 0.16. Tangents only approximate the circle, so they get 0.05 more.
      EXPECT_NEAR(volume, Pi, 0.65 / (steps * steps) + (tangents ? 0.05 : 1e-4)) << steps;
    }
  }
}

// Explodes the body in two ways, into one common buffer or into a buffer for each face. Both must
// keep the picture and a coordinate set that the application has added.
TEST(UVBody, KeepsItsShapeWhenItsFacesGetVerticesOfTheirOwn) {
  const Quality quality(0.2f);
  const Picture before = Draw(*Held<QOR3DRep>(MakeCylinder()), QORViewFaces | QORViewEdges);
  for (const bool intoOwnBuffers : {false, true}) {
    const Held<QORVizUV3DRep> rep(MakeCylinder());
    {
      // The inner scope ends the edit before the body is mapped or exploded.
      QORVizVertexBufferEditHelper edit;
      ASSERT_EQ(edit.Reset(rep->GetVertexBuffer(), rep.get()), S_OK);
      const std::vector<float> wear(3 * edit.GetNumberOfVertices(), 0.5f);
      auto* const set = QORVisTextureCoordinateSet::Build(edit.GetNumberOfVertices(), 3, wear.data());
      set->SetIdentifier("Wear");
      ASSERT_EQ(edit.AddTextureCoordinateSet(set), S_OK);
    }
    // Mapping first makes the difference: after it, RealExplode leaves a buffer on the rep, while
    // without it the rep's own buffer is gone and the faces have theirs.
    if (!intoOwnBuffers)
      rep->UpdateTextureCoordinates(Held<QORMappingOperator>(new QORMappingOperator).get());
    ASSERT_EQ(rep->RealExplode(), S_OK);
    EXPECT_EQ(rep->GetVertexBuffer() == nullptr, intoOwnBuffers);
    const auto* const face = static_cast<QORViz3DFace*>(rep->GetSet(QORVizFace)->GetPrimitive(0));
    const auto* const buffer = intoOwnBuffers ? face->GetVertexBuffer() : rep->GetVertexBuffer();
    const auto* const set = buffer->GetTextureCoordinateSetConst("Wear");
    EXPECT_TRUE(set && set->GetCoordinates()[0] == 0.5f);
    EXPECT_TRUE(Draw(*rep, QORViewFaces | QORViewEdges) == before);
    float sag;
    const Held<QORRep> converted(QORVizConvertUVRepToStdRep(*rep, sag));
    EXPECT_NEAR(static_cast<QOR3DBoundingGP*>(converted->GetGeomElement(2))->GetSphereRadius(), 1, 0.45);
  }
  const Held<QORVizUV3DRep> wild(MakeCylinder());
  // The index lies far beyond the few vertices of the cylinder. Explode must notice this and fail
  // instead of reading there, and the indices must still be readable afterwards.
  static_cast<QORVizIndexed3DMarker*>(wild->GetSet(QORVizSurfacicPoint)->GetPrimitive(0))->SetIndex(1000);
  EXPECT_EQ(wild->Explode(), E_FAIL);
  unsigned index = 0;
  EXPECT_TRUE(wild->GetIndex(11, index) == S_OK && index == 4);
}

// While one thread reads it, another one may draw the first frame with materials.
TEST(UVBody, MovesItsVerticesForAMappingOperatorBeforeAnybodyReadsThem) {
  using Read = void(Stage&, QORVizUV3DRep&);
  // The three readers have no captures, so they convert to plain function pointers and can stand
  // in one list.
  Read* const pick = [](Stage& stage, QORVizUV3DRep&) {
    QORPickPathList hits;
    QORPickingRender(stage.GetSupport(), 100, 75, 2, 2, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  };
  Read* const measure = [](Stage& stage, QORVizUV3DRep& body) {
    QORMathPoint low, high;
    stage.MeasureBox(body, low, high);
  };
  Read* const draw = [](Stage& stage, QORVizUV3DRep&) { stage.Draw(); };
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  // In the last two ways the body was read before, in another window.
  enum Way { OnBag, ByDefault, ByDefaultLater, OnNewBag };
  // Four ways to bring in the material times three readers make twelve cases, each with a new
  // body.
  for (const Way way : {OnBag, ByDefault, ByDefaultLater, OnNewBag})
    for (Read* const read : {pick, measure, draw}) {
      SCOPED_TRACE(way);
      Stage stage, other;
      QORVizUV3DRep* const body = MakeCylinder();
      QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), body);
      stage.GetViewpoint().SetMain3DViewpoint(1);
      // The material comes either from the support, as the look for everything, or from the bag
      // above the body.
      const auto dress = [&] {
        if (way == ByDefault || way == ByDefaultLater)
          stage.GetSupport().GetLetter().SetGASLookMaterial(material.get(), 0);
        else
          bag->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
      };
      // With OnNewBag the bag is already dressed when it enters the stage; in the other ways the
      // stage knows it before the material arrives.
      if (way != OnNewBag) stage.Add(bag);
      if (way == ByDefaultLater || way == OnNewBag) {
        // Only the body goes into the other window, without its bag, so its first reading knows
        // nothing of the material.
        other.GetViewpoint().AddRep(body);
        other.Draw();
      }
      dress();
      if (way == OnNewBag) stage.Add(bag);
      // Holding the old buffer keeps its address taken. Otherwise a new buffer could get the same
      // address and the comparison below would see no change.
      const Held<QORVizVertexBuffer> first = QORHold(body->GetVertexBuffer());
      read(stage, *body);
      const Held<QORVizVertexBuffer> seen = QORHold(body->GetVertexBuffer());
      // The reader itself must have put the new buffer in place, even if it only measures or
      // picks.
      EXPECT_NE(seen.get(), first.get());
      stage.GetSupport().SetViewMode(QORViewMaterials, 1);
      stage.Draw();
      // The first frame with materials finds the work done; replacing the buffer now would pull it
      // away from another thread that reads it.
      EXPECT_EQ(body->GetVertexBuffer(), seen.get());
    }
}

// Whoever measures a part has it mapped, of which the engine hears while it looks for what is new.
TEST(UVBody, IsMeasuredWhileAnEngineShowsIt) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  Stage stage, other;
  Take(stage, Engine);
  std::vector<QORVizUV3DRep*> bodies;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
  // Cylinders 100 units apart, so the measuring thread has enough to do while the frames are
  // drawn.
  for (int i = 0; i < 40; ++i) {  // most of them out of sight
    bodies.push_back(MakeCylinder());
    bag->AddChild(MakeBag(QOR4x4Matrix(QORMathVectorf(100.0f * i, 0, 0)), bodies.back()));
  }
  stage.Add(bag);
  stage.Draw();
  const std::vector<uint32_t> alone = stage.GetPixels();
  {
    // Works with `other` only, while the main thread keeps to `stage`; what the threads share is
    // the bodies. The jthread joins at the end of the block, before the last comparison and before
    // the bodies go.
    const std::jthread measuring([&] {
      QORMathPoint low, high;
      for (QORVizUV3DRep* const body : bodies) other.MeasureBox(*body, low, high);
    });
    for (int i = 0; i < 5; ++i) stage.Draw();
  }
  EXPECT_EQ(stage.GetPixels(), alone);
}

// The same body hangs in two bags. The replacement must build one new body and put it in both
// places, not one for each bag.
TEST(UVBody, BecomesASurfacicRepInAllItsBags) {
  const Held<QOR3DBagRep> root(QOR3DBagRep::CreateRep());
  QOR3DBagRep* const inner = QOR3DBagRep::CreateRep();
  QORVizUV3DRep* const shared = MakeCylinder();
  root->AddChild(*inner), root->AddChild(*shared), inner->AddChild(*shared);
  shared->SetLayerNumber(5);
  // A weak reference from before the replacement must lead to the new body afterwards, and the
  // layer number must come along.
  const QORRep_WR known(shared);
  QORVizRepInfo info;
  EXPECT_TRUE(QORVizGetRepInfo(*shared, info) == S_OK && info.faces == 1 && info.planarFaces == 2 &&
              info.internalSharpEdges == 2);
  ASSERT_EQ(QORVizReplaceAllUVRep(root.get()), S_OK);
  // The root got the inner bag first, so the shared body is its child number 1. The old pointer
  // `shared` is not used after the replacement.
  auto* const body = QORSysDynamicCast<QORSurfacicRep>((*root->GetChildren())[1]);
  ASSERT_TRUE(body && body == (*inner->GetChildren())[0]);
  EXPECT_TRUE(known == body && body->GetLayerNumber() == 5);
  // With a margin of 0.03 only a finely divided circle passes; the hexagon would be short by 0.54.
  EXPECT_NEAR(GetArea(Draw(*root)), Pi, 0.03);
  EXPECT_EQ(body->GeomNumberOfElt(QORSurfacicPoint), 1);
  const std::vector<float> circle = Points(body->GeomElt(QORInternalSharpeEdge, 1));
  // Eight steps on each of the six sides and the first point again at the end make 49 points, or
  // 147 floats. Each must lie on the unit circle, not merely on a chord.
  ASSERT_EQ(circle.size(), 3 * (8 * Sides + 1));
  for (size_t i = 0; i < circle.size(); i += 3) EXPECT_NEAR(QORMathVectorf(&circle[i]).Norm(), 1, 1e-6);
  // The new primitives still know their exact shapes: the side, the two ends, then the first edge.
  for (int i = 0; const auto wanted : {QORVisMeasurableCylinder, QORVisMeasurablePlane, QORVisMeasurablePlane,
                                       QORVisMeasurableCircle}) {
    QORVisMeasurableType type;
    EXPECT_TRUE(QORVisMeasurableGP(body->GetGeomElement(i++)).GetType(type) == S_OK && type == wanted);
  }
}

TEST(UVBody, IsIteratedAsFineAsAskedFor) {
  const Held<QORVizUV3DRep> rep(MakeCylinder());
  // The error falls with the square of the steps. For an eighth of the sag two steps are too few,
  // as they leave a quarter, while three leave a ninth.
  for (auto [sag, steps] : {std::pair(FLT_MAX, 1u), {Sag / 8, 3u}}) {
    const Held<QORVizBodyIterator> body(CreateBodyIterator(*rep, sag));
    ASSERT_TRUE(body && body->GetNbFaces() == 3);
    EXPECT_TRUE(Held<QORVizFaceIterator>(body->GetFaceIterator(2)));
    QORVizRefinementLevel level;
    ASSERT_EQ(rep->RefineToLevel(rep->FindLevelForSag(sag), level), S_OK);
    // Each of the 2 * 6 triangles of the side is split into steps * steps: 36 corners for one
    // step, 324 for three.
    EXPECT_EQ(level.GetFace(0)->GetNVert(), 3 * 2 * Sides * steps * steps);
  }
}

TEST(UVBody, ItsDynamicFacesAreVisitedAtTheirLevel) {
  const Held<QORVizUV3DRep> rep(MakeCylinder());
  auto* const face = static_cast<QORVizUV3DFace*>(rep->GetSet(QORVizFace)->GetPrimitive(0));
  // Level 2 means three steps per side, so each triangle becomes nine.
  face->SetRefinementLevel(2);
  const VisSGItems::LentVertices lent(rep->GetVertexBuffer());
  for (const bool isDynamic : {false, true}) {
    face->SetDynamic(isDynamic);
    void* state;
    VisSGPrimitiveItem* item;
    ASSERT_EQ(VisSGItems::StartIteration(*face, state, VisDrawTypeMask_Triangles), S_OK);
    ASSERT_EQ(VisSGItems::GetNext(state, item), S_OK);
    // The caller owns the item, hence the unique_ptr. A dynamic face yields 3 * 12 * 9 = 324
    // separate corners, any other its strip of 2 * 6 + 2 = 14 vertices, whatever its level.
    EXPECT_EQ(std::unique_ptr<VisSGPrimitiveItem>(item)->GetNumberOfVertices(),
              isDynamic ? 3 * 2 * Sides * 9 : 2 * Sides + 2)
        << "a strip as it is";
    VisSGItems::EndIteration(state);
  }
}

// Two triangles over a plane have no sag, so the refiner must return the same four vertices and
// add none.
TEST(UVBody, StaysAsItIsWhereNothingIsRound) {
  const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0};
  const unsigned corners[] = {0, 1, 2, 0, 2, 3};
  const Held<QORVizUV3DFace> face(
      new QORVizUV3DCanonicalFace(corners, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, 2, nullptr, 1, 0,
                                  nullptr, Held<QORUVGeometry>(new QORUVPlane(0, 0, 1, 0)).get()));
  QORVizRefinementLevel input, level;
  input.SetVertexBuffer(Held<QORVizVertexBuffer>(new QORVizOptimizedMutableVertexBuffer(
                                                     4, 0, points, nullptr, nullptr, 0, nullptr, nullptr))
                            .get());
  input.AddFace(face.get());
  float quality = 0;
  void* data = nullptr;
  QORRep* unused = nullptr;
  ASSERT_EQ(QORMeshRefiner::GetRefiner()->RefineMesh(0, 7, input, level, quality, data, unused), S_OK);
  EXPECT_EQ(level.GetVertexBuffer()->GetNumberOfVertices(), 4u);
}

TEST(RefinementEngine, FollowsSpheresToriAndPolarTangents) {
  // Chosen to lie on both shapes. On the torus: 3 - 2 = 1 from the middle of the tube, and (2, 0,
  // 1) lies 1 above it. On the sphere around (0, 0, -2): 9 + 4 = 4 + 9 = 13, the square of the
  // radius.
  const float points[] = {3, 0, 0, 0, 3, 0, 2, 0, 1};
  const Held<QORVizVertexBuffer> buffer(
      new QORVizOptimizedMutableVertexBuffer(3, 0, points, nullptr, nullptr, 0, nullptr, nullptr));
  const unsigned corners[] = {0, 3, 6};
  for (const bool isTorus : {false, true}) {
    const Held<QORUVGeometry> shape(isTorus ? static_cast<QORUVGeometry*>(new QORUVTore({}, {0, 0, 1}, 1, 2))
                                            : new QORUVSphere({0, 0, -2}, {0, 0, 1}, std::sqrt(13.f)));
    const Held<QORVizUV3DFace> face(new QORVizUV3DCanonicalFace(corners, 1, nullptr, 0, nullptr, nullptr, 0,
                                                                nullptr, nullptr, 0, nullptr, shape.get()));
    EXPECT_TRUE(QORRefinementEngine::Refine(face.get(), buffer.get(), 100, [&](auto& mesh) {
      // A quality of 100 gives five steps per side, as 4 * 5 * 5 = 100, and so 25 triangles.
      EXPECT_EQ(mesh.triangleCount, 25u);
      // The flag counts as 0 or 1 and so joins two formulas. For the torus it is the distance from
      // the middle of the tube, for the sphere that from its centre two units below.
      for (const float* p = mesh.vertices; p < mesh.vertices + 3 * mesh.vertexCount; p += 3)
        EXPECT_NEAR(std::hypot(std::hypot(p[0], p[1]) - 2 * isTorus, p[2] + 2 * !isTorus),
                    isTorus ? 1 : std::sqrt(13), 1e-5);
    }));
  }
  const float tangents[] = {0, 1, 0, -1, 0, 0};
  // Twelve bytes for both outputs of the encoder: one starts at the front, the other at codes + 4,
  // which is byte 8.
  auto* const codes = static_cast<unsigned short*>(QORVizArrayPool::AllocateArray(12));
  EncodePolarVector35(2, tangents, reinterpret_cast<unsigned char*>(codes + 4), codes);
  const Held<QORVizUV3DStdEdgeWithPolarTangents> edge(
      new QORVizUV3DStdEdgeWithPolarTangents(corners, 2, 2, 1));
  edge->SetTangents(codes);
  // The copy is refined instead of the original, so the test also fails if Duplicate loses the
  // tangents.
  const Held<QORVizUV3DEdge> copy(static_cast<QORVizUV3DEdge*>(edge->Duplicate()));
  // A quality of 16 gives two steps, so the second vertex is the middle of the edge. Along the
  // tangents it lies about 3 from the axis; the middle of the straight chord would be at 3 /
  // sqrt(2) = 2.12.
  EXPECT_TRUE(QORRefinementEngine::Refine(copy.get(), buffer.get(), 16, [](auto& bars) {
    EXPECT_NEAR(QORMathVectorf(bars.vertices + 3).Norm(), 3, 0.15);
  }));
}

// Whose chords pass beyond the middle of the tube.
TEST(RefinementEngine, ThinRingsKeepTheirSides) {
  // The middle between the first two points is only 0.74 from the axis, inside the hole of a ring
  // that begins at 0.95. Moved to the nearest point of the ring, it would land on the inner side.
  const float points[] = {1.05f, 0, 0, 0, 1.05f, 0, 0, 1, 0.05f};
  const Held<QORVizVertexBuffer> buffer(
      new QORVizOptimizedMutableVertexBuffer(3, 0, points, nullptr, nullptr, 0, nullptr, nullptr));
  const unsigned corners[] = {0, 3, 6};
  const Held<QORUVGeometry> shape(new QORUVTore({}, {0, 0, 1}, 0.05f, 1));
  const Held<QORVizUV3DFace> face(new QORVizUV3DCanonicalFace(corners, 1, nullptr, 0, nullptr, nullptr, 0,
                                                              nullptr, nullptr, 0, nullptr, shape.get()));
  EXPECT_TRUE(QORRefinementEngine::Refine(face.get(), buffer.get(), 100, [&](auto& mesh) {
    for (const float* p = mesh.vertices; p < mesh.vertices + 3 * mesh.vertexCount; p += 3) {
      // All three corners lie on the outer and upper part of the tube, so no new vertex may get
      // nearer than 1 to the axis or below z = 0. The small margins are for rounding.
      EXPECT_GT(std::hypot(p[0], p[1]), 0.9999);
      EXPECT_GT(p[2], -1e-5);
    }
  }));
}

// Its border bends deep into the narrow triangles beside it.
TEST(RefinementEngine, PlatesHaveRoundHoles) {
  // The hole reaches to x = 0.9, which leaves a strip of only 0.1 to the border of the plate.
  constexpr float radius = 0.5f, x = 0.4f;
  std::vector<float> points = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0};
  std::vector<unsigned> ring;
  constexpr int sides = 5;
  for (int i = 0; i < sides; ++i) {
    // The half step turns a side of the pentagon towards the near border. That side lies at 0.4 +
    // 0.5 * cos(36°) = 0.80, so its arc has to bulge by 0.1 into the triangles there.
    const double angle = 2 * Pi * (i + 0.5) / sides;
    ring.push_back(static_cast<unsigned>(points.size() / 3));
    for (const double value : {x + radius * std::cos(angle), radius * std::sin(angle), 0.0})
      points.push_back(static_cast<float>(value));
  }
  // The edge needs a closed ring, so the first vertex is repeated and the edge has six entries for
  // five sides.
  ring.push_back(ring.front());
  const int counts[] = {4, sides};
  // The outer square comes first, then the pentagon; by the even-odd rule the inside of the second
  // ring stays empty.
  const std::vector<int> filled = QORFillRings(points, counts, {0, 0, 1}, QORFillRule::EvenOdd);
  const std::vector<unsigned> triangles(filled.begin(), filled.end());
  const auto count = static_cast<unsigned>(points.size() / 3);
  const Held<QORVizVertexBuffer> buffer(
      new QORVizOptimizedMutableVertexBuffer(count, 0, points.data(), nullptr, nullptr, 0, nullptr, nullptr));
  const float up[] = {0, 0, 1};
  const Held<QORUVGeometry> plane(new QORUVPlane(0, 0, 1, 0)),
      circle(new QORUVCircle({x, 0, 0}, {0, 0, 1}, radius));
  const Held<QORVizUV3DFace> face(
      new QORVizUV3DCanonicalFace(triangles.data(), static_cast<unsigned>(triangles.size() / 3), nullptr, 0,
                                  nullptr, nullptr, 0, nullptr, 2, up, 1, 0, nullptr, plane.get()));
  const Held<QORVizUV3DCanonicalEdge> edge(
      new QORVizUV3DCanonicalEdge(ring.data(), sides + 1, 2, 1, 1, 1, 0));
  edge->SetGeometry(circle.get());
  // Both directions are linked: the face has to find the edge to know that its border is round,
  // and the edge lists the faces it borders.
  edge->AddFace(face.get());
  face->AddEdge(edge.get());
  double area = 0;
  EXPECT_TRUE(QORRefinementEngine::Refine(face.get(), buffer.get(), 400, [&](auto& mesh) {
    for (unsigned i = 0; i < 3 * mesh.triangleCount; i += 3) {
      const auto get = [&](unsigned corner) {
        return QORMathVectorf(mesh.vertices + 3 * static_cast<const unsigned*>(mesh.indices)[i + corner]);
      };
      // Half the length of the cross product, without a sign. Triangles that fold over would add
      // area instead of cancelling, so they cannot hide.
      area += ((get(1) - get(0)) ^ (get(2) - get(0))).Norm() / 2;
    }
  }));
  // The plate of 4 less the disc of 0.785 gives 3.215. With the straight pentagon as its hole it
  // would be 3.41, far outside the margin.
  EXPECT_NEAR(area, 4 - Pi * radius * radius, 0.01);
}

// The edge is shared by three faces. Its first face has a list of vertices of its own, the others
// use the second list, and changing the first must leave the second as it was.
TEST(UVEdge, KeepsItsFacesAndBothItsLists) {
  const unsigned char first[] = {1, 2}, changed[] = {100, 7};
  Held<QORVizUV3DEdge> edge(new QORVizUV3DEdge(first, 2, 0, 1, 1, 1, 0));
  Held<QORVizUV3DFace> faces[3];
  for (auto& face : faces)
    face.reset(new QORVizUV3DFace), face->AddEdge(edge.get()), edge->AddFace(face.get());
  // The new list must be as long as the old one; one index for two is refused.
  EXPECT_EQ(edge->ChangeIndices(changed, 1, 0), E_FAIL);
  ASSERT_EQ(edge->ChangeIndices(changed, 2, 0), S_OK);
  edge->Unpack();
  const Held<QORVizUV3DEdge> copy(static_cast<QORVizUV3DEdge*>(edge->Duplicate()));
  EXPECT_EQ(copy->GetVerticesInFace(faces[0].get()), (std::vector{100u, 7u}));
  EXPECT_EQ(copy->GetVerticesInFace(faces[1].get()), (std::vector{1u, 2u}));
  // A face that goes away must vanish from the copy as well. The third face then moves up to
  // second place.
  faces[1].reset();
  EXPECT_TRUE(copy->GetNumberOfFaces() == 2 && copy->GetFace2() == faces[2].get());
  edge.reset();
  // The face still lists one edge after the test has dropped its own hold on the original.
  EXPECT_EQ(faces[0]->GetEdges()->Size(), 1u);
}

// Without a quality the wire stays a line through its three points; with one it follows the half
// circle.
TEST(UVWire, IsRefinedOnceItHasAQuality) {
  const float corners[] = {-1, 0, 0, 0, 1, 0, 1, 0, 0};
  auto* const line = new QORVizUV3DCanonicalLine(corners, 3, QORLineOpen, QORCopyPoints, 0);
  line->SetGeometry(Held<QORUVGeometry>(new QORUVCircle({}, {0, 0, 1}, 1)).get());
  const Held<QORVizMonoWireRep> wire(QORVizMonoWireRep::CreateRep());
  wire->SetWireEdge(line, LineLook(White));
  // The wire gets its bounding sphere by hand: the origin with radius 1, which encloses the whole
  // arc.
  wire->SetBoundingElement({{}, 1});
  const auto showsArc = [](QORRep& rep) {
    const Picture picture = Draw(static_cast<QOR3DRep&>(rep));
    // These seven pixels in column 135 lie on the arc, well above the straight line from (0, 1) to
    // (1, 0), so they are lit only after refinement.
    for (int y = 37; y < 44; ++y) {
      if (picture[y * Stage::Width + 135] != Black) return true;
    }
    return false;
  };
  IVisSGPrimitive* element = nullptr;
  ASSERT_EQ(wire->GetIVisSG3DBody()->GetElement(QORWireEdge, 0, element), S_OK);
  // GetElement hands out a reference, which is given back at once; only the success of the call
  // matters.
  element->Release();
  EXPECT_FALSE(showsArc(*wire));
  wire->SetMesh0Quality(3);
  EXPECT_TRUE(showsArc(*wire));
  float sag;
  // Conversion to a plain rep must keep the refined shape, not fall back to the three points.
  EXPECT_TRUE(showsArc(*Held<QORRep>(QORVizConvertUVRepToStdRep(*wire, sag))));
}

TEST(UVRRep, LoadsTheLocalFileThatItNames) {
  const TemporaryDirectory directory;
  QORVizUVRStreamOptions options;
  const std::string path = directory.Path("square");
  ASSERT_EQ(QORWriteUVR(path.c_str(), options, Held<QORRep>(MakeSquare(0, 0, 0, 0.5f, Red)).get()), S_OK);
  // The square reaches 0.5 to each side and so covers an area of 1. The device /dev/zero never
  // ends and holds no body, so loading it must come back with nothing to show.
  for (const auto& [url, area] : {std::pair(path.c_str(), 1), {"/dev/zero", 0}}) {
    const Held<QORVizUVRRep> written(QORVizUVRRep::CreateRep(url)), read(QORVizUVRRep::CreateRep());
    // Given by hand, so the rep has its bounds in the stream without having loaded the file it
    // names.
    written->SetBoundingElement({{}, 1});
    QORStreamer out;
    written->Stream(out, 0);
    // The version goes along with the bytes, so that the reader takes them for the layout in which
    // they were written.
    QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
    read->UnStream(in);
    EXPECT_STREQ(read->GetUrl(), url);
    // Only the rep that came out of the stream is drawn. It knows the file by its name alone, so
    // the picture proves that it was loaded from there.
    EXPECT_NEAR(GetArea(Draw(*read)), area, 0.05);
  }
}

}  // namespace
