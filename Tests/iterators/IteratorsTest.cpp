/*
 * Checks that reading a scene by iterators or visitors yields the right geometry, look and exact
 * shapes and leaves the model as it was, also when many threads read at once. Many scenes are
 * built from a box of known volume and area, so results can be compared with plain arithmetic.
 * Logger turns a visit into a string of letters that shows order, nesting and gaps, while Open
 * gives the iterators of a single primitive. By hand, an iteration runs from StartIteration
 * through GetNext, until that fails, to EndIteration, with the same handle passed to all three.
 */
#include <array>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "Math/QORMathPlane.h"
#include "System/QORRunOnThreads.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "base/QORVizMetaClass.h"
#include "format/QORQMVRep.h"
#include "format/QORReadWriteQmv.h"
#include "iterators/QORVizBodyIterator.h"
#include "iterators/QORVizIteratorFactory.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "iterators/QORVizMeasurableIterator.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "sections/QORVisMeasurableGP.h"
#include "support/BoxBodies.h"
#include "support/Held.h"
#include "support/SavedBytes.h"
#include "support/SceneMeasurer.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/UVCylinder.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORUVGeometry.h"

namespace {

struct Destroyer {
  // Scene owns a root through this, so the rep ends by Destroy and not by delete.
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
template <class Rep>
using Scene = std::unique_ptr<Rep, Destroyer>;
using Item = QORVizCollectionIterator::QORVizCollectionItem;
using Triangle = QORVizMeshIterator::QORVizMeshItem;
using Measurer = SceneMeasurer;

using namespace BoxBodies;

// Every three numbers make one triangle, so numbers.size() / 3 is the count and a remainder of one
// or two is ignored. Without a normal the face gets a null pointer.
QOR3DFaceGP* MakeTriangles(const std::vector<uint8_t>& numbers, const float* normal = nullptr) {
  return MakeFaceGP(new QORViz3DFace(numbers.data(), numbers.size() / 3, nullptr, 0, nullptr, nullptr, 0,
                                     nullptr, 0, normal, 1, 0, nullptr),
                    9);
}

// A mesh that is no face, and builds its arrays for each reader.
struct BuiltMesh : QOR3DBoundingGP {
  template <class T>
  static const T* Copy(const T* values, int count) {
    // Made with malloc and not new[], since the reader and not the mesh has to free it.
    return static_cast<T*>(std::memcpy(std::malloc(count * sizeof(T)), values, count * sizeof(T)));
  }
  // Keeps no pointer to the three arrays it makes; *allocated = 1 tells the reader that they are
  // its own to free.
  void GetReadOnly(int* allocated, const float** vertices, int* vertexFloats, const float** normals,
                   int* normalFloats, const int** triangles, int* triangleCount, const int**, int* stripCount,
                   const int**, const int**, int* fanCount, const int**, const float**, int*,
                   int*) const override {
    // Offsets count floats, not points: 0, 3, 6 are the first three corners. The other two
    // triangles are bad on purpose, one by a negative offset, one by 23, where a single one of the
    // 24 floats is left and a corner needs three. A reader must drop both, which is why the
    // visitors' log shows one t after M.
    const int offsets[] = {0, 3, 6, 0, 3, -3, 0, 3, 23};
    *allocated = 1, *stripCount = *fanCount = 0;
    *vertices = Copy(Corners, *vertexFloats = 24);
    *normals = Copy(Corners + 3, *normalFloats = 3);
    *triangles = Copy(offsets, 3 * (*triangleCount = 3));
  }
};

// Writes down what it meets, and stops after so many letters.
struct Logger : QORVizIteratorVisitor {
  // Moves the log out and leaves it empty, so that the next visit starts from nothing and the
  // limit counts afresh.
  std::string Of(QORRep& rep) {
    Visit(rep);
    return std::exchange(log, {});
  }
  // The length is compared after the letter is added, so a limit of 0 is never met and means no
  // limit. Letters that still come after the stop, such as closing brackets, are logged too; the
  // length is then past the limit, so they do not stop the visit again. Callers that return void
  // drop the result, so skipping works just for the letters (, [, { and w.
  QORVizIteratorRC Note(char letter) {
    if ((log += letter).size() == limit) StopIteration();
    return letter == skipped ? QORVizIteratorSkip : QORVizIteratorContinue;
  }
  QORVizIteratorRC VisitSceneGraph(QORVizSceneGraphIterator&, void*&) override { return Note('('); }
  void EndVisitSceneGraph(QORVizSceneGraphIterator&, void*) override { Note(')'); }
  QORVizIteratorRC VisitCollection(QORVizCollectionIterator&, void*&) override { return Note('['); }
  void EndVisitCollection(QORVizCollectionIterator&, void*) override { Note(']'); }
  QORVizIteratorRC VisitBody(QORVizBodyIterator&, void*&) override { return Note('{'); }
  void EndVisitBody(QORVizBodyIterator&, void*) override { Note('}'); }
  // Skipping here keeps the curve of the wire edge from being visited: the log has EwP instead of
  // EwCP.
  QORVizIteratorRC VisitBodyWireEdge(QORVizCurveIterator&) override { return Note('w'); }
  void VisitFace(QORVizFaceIterator&) override { Note('F'); }
  void VisitMesh(QORVizMeshIterator&) override { Note('M'); }
  void VisitEdge(QORVizEdgeIterator&) override { Note('E'); }
  void VisitCurve(QORVizCurveIterator&) override { Note('C'); }
  void VisitPoint(QORVizPointIterator&) override { Note('P'); }
  void VisitPrimitive(QORVizPrimitiveIterator&) override { Note('?'); }
  void VisitTriangle(Triangle&) override { Note('t'); }

  std::string log;
  size_t limit = 0;
  // Compared with each letter; 0 matches none of them.
  char skipped = 0;
};

// The iterators of a primitive, which keep it alive.
Item Open(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& look = {}) {
  const Scene<QORRep> rep(MakeRep(gp, look));
  const Held<QORVizCollectionIterator> collection(
      Held<QORVizSceneGraphIterator>(CreateSceneGraphIterator(*rep))->GetCollectionIterator());
  void* handle;
  Item item;
  // The look has to be asked for by a flag of its own; the tests of colors and thickness read it
  // from the item.
  collection->StartIteration(handle, QORVizIteratePrimitives | QORVizIterateGraphicProperties);
  // EXPECT and not ASSERT, which returns without a value and so does not compile in a function
  // that returns an Item.
  EXPECT_EQ(collection->GetNext(handle, item), S_OK);
  collection->EndIteration(handle);
  return item;
}

TEST(Iterators, MeasureEveryKindOfRepMovedMirroredAndSharedOnManyThreads) {
  // Five solids hang under parts: two bodies and three faces, whose indices have 8, 16 and 32
  // bits.
  QOR3DBagRep* const parts = MakeBag(QOR4x4Matrix(QORMathVectorf(4, 5, 6)), MakePackedBody());
  parts->AddChild(MakeSurfacicBody());
  for (QORViz3DFace* const face :
       {MakeBoxFace<uint8_t>(false), MakeBoxFace<uint16_t>(true), MakeBoxFace<uint32_t>(false)})
    parts->AddChild(MakeRep(MakeFaceGP(face), {}));
  const Scene<QOR3DBagRep> root(MakeBag(QOR4x4Matrix(), parts));
  // The same parts a second time, doubled and mirrored in x. Ten boxes of 12 triangles make 120.
  // The second five count 2 * 2 * 2 = 8 times in volume and 2 * 2 = 4 times in area, which gives
  // the factors 1 + 8 = 9 and 1 + 4 = 5 above. The mirror turns the triangles round, yet their
  // volume has to count as positive.
  root->AddChild(MakeBag(QOR4x4Matrix({-2, 0, 0}, {0, 2, 0}, {0, 0, 2}, QORMathVector(1, 1, 1)), parts));
  const std::string before = SaveToBytes(*root);
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      const Measurer measured(*root);
      EXPECT_EQ(measured.triangles, 120);
      EXPECT_NEAR(measured.volume, 5 * 9 * Volume, 1e-9);
      EXPECT_NEAR(measured.area, 5 * 5 * Area, 1e-9);
    });
  }
  // Destroying a jthread joins it, so all readers are done before the model is saved again and
  // compared.
  threads.clear();
  EXPECT_TRUE(SaveToBytes(*root) == before);
  const Held<QORVizSceneGraphIterator> node(CreateSceneGraphIterator(*parts));
  // The parents of parts are root, with two children, and the mirrored bag, with one; the latter
  // is number 1. Numbers count from 0, so parent 2 and child 5 are the first ones past the end and
  // give null.
  EXPECT_EQ(Held<QORVizSceneGraphIterator>(node->GetParent(1))->GetNbChildren(), 1u);
  EXPECT_TRUE(!node->GetParent(2) && !node->GetChild(5));
}

TEST(Iterators, AFileIsReadWhenItIsMetAndPlacedAsItSays) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("box.qmv");
  // Doubled in each direction, so the volume is 2 * 2 * 2 = 8 times that of the box; a reader that
  // lost the matrix would find it once.
  const Scene<QORRep> saved(MakeBag(QOR4x4Matrix({2, 0, 0}, {0, 2, 0}, {0, 0, 2}, QORMathVector()),
                                    MakeRep(MakeFaceGP(MakeBoxFace<uint32_t>(false)), {})));
  ASSERT_EQ(QORWriteQmv(saved.get(), path.c_str(), QORSettingQmv(), nullptr, 0), 0);
  const Scene<QORRep> file(QORQMVRep::CreateRep(path.c_str()));
  EXPECT_NEAR(Measurer(*file).volume, 8 * Volume, 0.01);
}

// With the program of the examples, and with one that checks such files.
TEST(Iterators, WriteClosedSolids) {
  const TemporaryDirectory directory;
  const std::string scene = directory.Path("box.qmv"), triangles = directory.Path("box.stl"),
                    report = directory.Path("report");
  // One box lies at x from 9 to 10, the other from -2 to 0, so they do not touch and make two
  // parts. Their volumes are 1 and 2 times that of the box, 3 together. The second is mirrored, so
  // a writer that ignored this would give facets that face inward.
  const Scene<QOR3DBagRep> root(MakeBag(QOR4x4Matrix(QORMathVectorf(9, 0, 0)), MakeSurfacicBody()));
  root->AddChild(MakeBag(QOR4x4Matrix({-2, 0, 0}, {0, 1, 0}, {0, 0, 1}, QORMathVector()), MakePackedBody()));
  ASSERT_EQ(QORWriteQmv(root.get(), scene.c_str(), QORSettingQmv(), nullptr, 0), 0);
  const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  if (!std::filesystem::exists(programs / "stl")) GTEST_SKIP() << "the examples are not built";
  // The / binds before the +=, and += appends without a separator, so the space after stl parts
  // the program from its first argument.
  ASSERT_EQ(std::system((programs / "stl " += scene + " " + triangles).c_str()), 0);
  ASSERT_EQ(std::system(("admesh " + triangles + " >" + report).c_str()), 0);
  std::ifstream file(report);
  const std::string text{std::istreambuf_iterator(file), {}};
  // Reads the number behind the first colon after the label. A missing label gives -1, which fails
  // each check below, since they expect 0 or more.
  const auto find = [&text](const std::string& label) {
    const size_t place = text.find(label);
    return place == std::string::npos ? -1 : std::atof(text.c_str() + text.find(':', place) + 1);
  };
  EXPECT_EQ(find("Number of parts"), 2);
  EXPECT_EQ(find("Total disconnected facets"), 0);
  EXPECT_EQ(find("Facets reversed"), 0);
  EXPECT_EQ(find("Backwards edges"), 0);
  EXPECT_NEAR(find("Volume"), 3 * Volume, 0.01);
}

TEST(Iterators, VisitorsSeeWhatTheyAskForAndTextsHideNothing) {
  QOR3DCustomRep* const custom = MakeRep(new QOR3DLineGP(Corners, 2, 1, 1), {});
  // The text comes second, after the line, and leaves no letter in the logs; what follows it has
  // to appear all the same.
  for (QORGraphicPrimitive* const gp : std::initializer_list<QORGraphicPrimitive*>{
           new QOR3DAnnotationTextGP, MakeTriangles({0, 1, 2, 1, 2, 3}), new BuiltMesh, new QOR3DFixedPlanGP,
           new QOR3DMarkerGP(Corners, 2, CROSS, 1)})
    custom->AddGP(gp, {});
  const Scene<QOR3DBagRep> root(MakeBag(QOR4x4Matrix(), custom));
  root->AddChild(MakePackedBody());
  Logger logger;
  // The root holds two nodes: the custom rep with its primitives in the order of adding, then the
  // body with face, edge, wire edge, the curve of that wire edge, and point.
  EXPECT_EQ(logger.Of(*root), "(([CFM?P])({FEwCP}))");
  logger.skipped = 'w';
  // With this the face of the body is no longer visited, while the face and the mesh in the
  // collection still are.
  logger.Visit3D(0);
  logger.VisitTriangles(1);
  EXPECT_EQ(logger.Of(*root), "(([CFttMt?P])({EwP}))");
  // The sixth letter is the first t. Nothing new is opened after it, but the three open levels
  // still get their end calls.
  logger.limit = 6;
  EXPECT_EQ(logger.Of(*root), "(([CFt]))");
  logger.limit = 0;
  // A body that is skipped gets no end call either: the log below has its opening brace but no
  // closing one.
  logger.skipped = '{';
  const GUID wanted[] = {QORVizCurveIterator::GetIID(), QORVizFaceIterator::GetIID()};
  logger.SetFilters(2, wanted);
  // The filters let curves and faces through, while the mesh, the plan symbol and the marker drop
  // out. The copy made here has to carry the filters and the wish for triangles with it.
  EXPECT_EQ(Logger(logger).Of(*root), "(([CFtt])({))");
  // The collection is still entered and left, but nothing in it is visited.
  logger.VisitSubElements(0);
  EXPECT_EQ(logger.Of(*custom), "([])");
  // Now collections and bodies are not entered either, and just the nodes remain.
  logger.VisitLeafs(0);
  EXPECT_EQ(logger.Of(*root), "(()())");
}

TEST(Iterators, AnInnerVisitorThatStoppedGoesOnWithTheNextVisit) {
  struct Outer : QORVizIteratorVisitor {
    // Root and body are two nodes, but the expected logs have one pair of parentheses: the inner
    // visitor takes over below the root.
    QORVizIteratorVisitor* PushReference() override { return &inner; }
    Logger inner;
  } outer;
  const Scene<QOR3DBagRep> root(MakeBag(QOR4x4Matrix(), MakePackedBody()));
  outer.inner.limit = 1;
  // With a limit of 1 the first letter stops the inner visitor, and the end call adds the second.
  // The limit is then lifted, and the old stop must not last into the second visit.
  for (const char* const seen : {"()", "({FEwCP})"}) {
    outer.Visit(*root);
    EXPECT_EQ(std::exchange(outer.inner.log, {}), seen);
    outer.inner.limit = 0;
  }
}

// Part stands in no parameter, so the caller has to name it. The list ends with a GetNext that
// fails, so an empty one gives 0.
template <class Part>
int CountItems(auto& iterator) {
  void* handle;
  int count = 0;
  iterator.StartIteration(handle, QORVizIterateVertices);
  for (Part part; SUCCEEDED(iterator.GetNext(handle, part));) ++count;
  iterator.EndIteration(handle);
  return count;
}

TEST(Iterators, BodiesAreReadCoarseWhileOthersRefineThem) {
  const Scene<QORVizUV3DRep> cylinder(UVCylinder::MakeCylinder());
  // All threads ask for the coarse and the fine form of one shared cylinder in turn, so that a
  // refinement for one can fall into the reading of another. Each reader must get the counts of
  // the form it asked for.
  QORRunOnThreads(4, [&] {
    for (int visit = 0; visit < 100; ++visit) {
      for (const int steps : {1, 2}) {
        // The sag of a chord shrinks with the square of its length, so a quarter of the sag takes
        // twice the steps. FLT_MAX accepts the coarsest form.
        float sag = steps == 1 ? FLT_MAX : UVCylinder::Sag / 4;
        const Held<QORVizBodyIterator> body(CreateBodyIterator(*cylinder, sag));
        const Held<QORVizMeshIterator> side(body->GetFaceIterator(0));
        const Held<QORVizCurveIterator> circle(
            static_cast<QORVizCurveIterator*>(body->GetElementIterator(QORVizBodyInternalSharpEdges, 0)));
        // Twice the steps in both directions make 4 times as many triangles.
        EXPECT_EQ(CountItems<Triangle>(*side), steps * steps * 2 * int{UVCylinder::Sides});
        // A chain of n segments has n + 1 points, even when it closes.
        EXPECT_EQ(CountItems<QORVizCurveIterator::QORVizCurveItem>(*circle), steps * UVCylinder::Sides + 1);
      }
    }
  });
}

TEST(Iterators, RefinedBodiesGiveWhatOutlivesThemAndShareTheirWiresBetweenThreads) {
  const Scene<QORVizUV3DRep> cylinder(UVCylinder::MakeCylinder());
  const auto refine = [&](float sag) { return Held<QORVizBodyIterator>(CreateBodyIterator(*cylinder, sag)); };
  // The body iterator is a temporary that is released at the end of this statement; the face
  // iterator has to keep the refined triangles by itself.
  const Held<QORVizMeshIterator> side(refine(UVCylinder::Sag / 4)->GetFaceIterator(0));
  // These would take its place.
  const Held<QORVizBodyIterator> others[] = {refine(UVCylinder::Sag), refine(UVCylinder::Sag / 9)};
  EXPECT_EQ(CountItems<Triangle>(*side), 4 * 2 * int{UVCylinder::Sides});

  auto* const wire = new QORViz3DLine(Corners, 2, 1, 1, 0);
  QORVizPrimitiveSet* const set = MakeSet(wire, QORVizWireEdge);
  const Scene<QORVizUV3DRep> wires(QORVizUV3DRep::CreateRep());
  wires->SetVertexBuffer(MakeBuffer().get());
  wires->SetSets(1, &set);
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      // Each visit has its own Logger, since the log is a plain string that threads must not
      // share.
      for (int visit = 0; visit < 3000; ++visit) EXPECT_EQ(Logger().Of(*wires), "({wC})");
    });
  }
  threads.clear();
  // The references that 8 * 3000 visits took must all have been given back; a lost or doubled
  // count would leave another number than 1.
  EXPECT_EQ(wire->GetRefCount(), 1u);
}

TEST(Iterators, BothKindsOfBodiesGiveTheSameLists) {
  for (QORRep* const rep : std::initializer_list<QORRep*>{MakePackedBody(), MakeSurfacicBody()}) {
    const Scene<QORRep> own(rep);
    EXPECT_EQ(Logger().Of(*rep), "({FEwCP})");
    float sag = 0;
    const Held<QORVizBodyIterator> body(CreateBodyIterator(*rep, sag));
    EXPECT_EQ(body->GetType(), QORVizBodyWithFaces);
    // The body has one face, so 1 is already past the end.
    EXPECT_EQ(body->GetFaceIterator(1), nullptr);

    void* handle;
    std::string kinds;
    body->StartIteration(handle, QORVizIteratePrimitives);
    // The class names begin with the six letters QORViz, so the letter at index 6 tells the kind.
    // By hand the point comes before the curve, while a visitor meets the curve first.
    for (Item item; SUCCEEDED(body->GetNext(handle, item));) kinds += item.GetPrimitive()->VizIsA()[6];
    body->EndIteration(handle);
    EXPECT_EQ(kinds, "FEPC");

    const Held<QORVizEdgeIterator> edge(body->GetEdgeIterator(0));
    std::vector<QORMathPointf> points;
    edge->StartIteration(handle, QORVizIterateVertices);
    for (QORVizCurveIterator::QORVizCurveItem item; SUCCEEDED(edge->GetNext(handle, item));)
      points.emplace_back(item.vertex);
    edge->EndIteration(handle);
    EXPECT_EQ(points, (std::vector<QORMathPointf>{{0, 0, 0}, {1, 0, 0}, {1, 2, 3}}));
    // Here the two kinds differ: the edge of the surfacic body knows the face it bounds, that of
    // the packed body knows none.
    EXPECT_EQ(edge->GetNbBorderFaces(), rep->IsAKindOf("QORSurfacicRep") ? 1u : 0u);
    EXPECT_FALSE(edge->IsAKindOf(QORVizMetaIteratorPrimitive));

    const Held<QORVizPointIterator> point(
        static_cast<QORVizPointIterator*>(body->GetElementIterator(QORVizBodyFreePoints, 0)));
    EXPECT_EQ(QORMathPointf(point->GetVertex(0)), points.back());
    EXPECT_EQ(point->GetVertex(1), nullptr);
  }
}

TEST(Iterators, FacesKnowTheirPlaneBoundsAndOwnVertices) {
  const float up[] = {0, 0, 1};
  // These are the corners 4 to 7, the top of the box at z = 3, in a mixed order.
  const Item item = Open(MakeTriangles({5, 7, 4, 4, 7, 6}, up));
  auto& face = *static_cast<QORVizFaceIterator*>(item.GetPrimitive());
  QORMathPointf origin, center, half;
  QORMathVectorf normal;
  ASSERT_EQ(face.GetPlane(origin, normal), S_OK);
  EXPECT_TRUE(origin.z == 3 && normal.z == 1);
  // The points serve as arrays of three floats that begin at x.
  ASSERT_EQ(face.ComputeBoundingBox(&center.x, &half.x), S_OK);
  EXPECT_TRUE(center == QORMathPointf(0.5f, 1, 3) && half == QORMathPointf(0.5f, 1, 0));
  QOR3DBoundingSphere sphere;
  ASSERT_EQ(face.ComputeBoundingSphere(sphere), S_OK);
  // Half the diagonal of this 1 by 2 rectangle is sqrt(5) / 2, about 1.12. A sphere around all
  // eight corners would need sqrt(14) / 2, about 1.87, so the bound shows that unused vertices are
  // left out.
  EXPECT_LT(sphere.GetRadius(), 1.5f);
  for (int i = 4; i < 8; ++i)
    EXPECT_LE(sphere.GetCenter().DistanceTo(QORMathPointf(Corners + 3 * i)), sphere.GetRadius() + 1e-5f);

  const std::unique_ptr<QORVizMeshData> copy(face.GetPrivateCopy());
  // The copy keeps just the vertices in use and numbers them as they are first met: 5, 7, 4, 6
  // become 0, 1, 2, 3.
  EXPECT_EQ(copy->triangles, (std::vector<unsigned>{0, 1, 2, 2, 1, 3}));
  EXPECT_EQ(copy->vertices, (std::vector<float>{1, 0, 3, 1, 2, 3, 0, 0, 3, 0, 2, 3}));
  EXPECT_EQ(copy->normals.back(), 1);
}

TEST(Iterators, ByHandTheSameTrianglesComeAndIterationsMayNest) {
  const Item item = Open(MakeFaceGP(MakeBoxFace<uint16_t>(true)));
  auto& face = *static_cast<QORVizFaceIterator*>(item.GetPrimitive());
  void* handle;
  ASSERT_EQ(face.StartIteration(handle, QORVizIterateVertices), S_OK);
  double volume = 0;
  Triangle triangle;
  while (SUCCEEDED(face.GetNext(handle, triangle))) {
    float center[3], half[3];
    // Called in the midst of the open iteration, which must still go on with the next triangle.
    face.ComputeBoundingBox(center, half);
    const auto corner = [&](int i) { return QORMathPoint(triangle.vertices[i]) - QORMathPoint(center); };
    // Here * is the dot product and ^ the cross product. Each triangle spans a tetrahedron with
    // the center, of a sixth of the triple product, and over a closed surface these add up to the
    // volume.
    volume += corner(0) * (corner(1) ^ corner(2)) / 6;
  }
  EXPECT_NEAR(volume, Volume, 1e-9);
  // A finished iteration keeps failing and clears the item, so no vertex of the last triangle
  // stays behind in it.
  EXPECT_TRUE(face.GetNext(handle, triangle) == E_FAIL && !triangle.vertices[0]);
  face.EndIteration(handle);
}

TEST(Iterators, WildIndicesAndNaNGiveNoTriangle) {
  // Of the four triangles just 0, 1, 2 may be used; the others name 9, 8 or 255.
  QOR3DFaceGP* const damaged = MakeTriangles({0, 1, 9, 0, 8, 1, 0, 1, 2, 255, 0, 1});
  // Gives the rep a reference of its own, so that the first one is left for Open below.
  const Scene<QORRep> rep(MakeRep(QORHold(damaged).release(), {}));
  EXPECT_EQ(Measurer(*rep).triangles, 1);
  // Bad triangles deny the private copy altogether, while the measuring passes over them.
  EXPECT_EQ(static_cast<QORVizFaceIterator*>(Open(damaged).GetPrimitive())->GetPrivateCopy(), nullptr);
}

TEST(Iterators, GiveTheLookOfEachPrimitive) {
  QORGraphicAttributeSet look;
  look.SetColorRGBA(10, 20, 30, 40);
  look.SetThickness(3);
  const Item line = Open(new QOR3DLineGP(Corners, 2, 1, 1), look);
  std::array<unsigned char, 4> color;
  line.GetGraphicProperties()->GetColor(color[0], color[1], color[2], color[3]);
  EXPECT_EQ(color, (std::array<unsigned char, 4>{10, 20, 30, 40}));
  unsigned thickness;
  // A static_cast checks nothing, so the kind is asserted before it.
  ASSERT_TRUE(line.GetGraphicProperties()->IsAKindOf(QORVizMetaIteratorCurveGraphicProperties));
  static_cast<QORVizCurveGraphicPropertiesIterator*>(line.GetGraphicProperties())->GetThickness(thickness);
  EXPECT_EQ(thickness, 3u);
  look.SetColor(1);
  look.SetTransparentMode(1);
  Open(MakeTriangles({0, 1, 2}), look)
      .GetGraphicProperties()
      ->GetColor(color[0], color[1], color[2], color[3]);
  // The 40 from above is gone: after SetColor and SetTransparentMode the alpha is 176.
  EXPECT_EQ(color[3], 176);
}

TEST(Iterators, SymbolsTellWhetherTheyLieInAPlane) {
  const Item plane = Open(new QOR3DFixedPlanGP({5, 5, 0}, {1, 0, 0}, {1, 1, 0}, 10));
  const Item arrow = Open(new QOR3DFixedArrowGP({5, 5, 0}, {1, 0, 0}, 10, 2, 0));
  for (const Item* const item : {&plane, &arrow}) {
    // The normal may point the other way and need not have length 1.
    EXPECT_EQ(item->GetPrimitive()->IsOnPlaneSupport({}, {0, 0, -2}), S_OK);
    // Parallel, but 0.01 away. S_FALSE counts as a success code, so callers have to compare with
    // S_OK and not use SUCCEEDED.
    EXPECT_EQ(item->GetPrimitive()->IsOnPlaneSupport({0, 0, 0.01f}, {0, 0, 1}), S_FALSE);
    EXPECT_EQ(item->GetPrimitive()->IsOnPlaneSupport({5, 5, 0}, {1, 0, 0}), S_FALSE);
  }
}

struct ShapedLine : QORViz3DLine {
  explicit ShapedLine(QORUVGeometry* shape) : QORViz3DLine(Corners + 3, 2, 1, 1, 0), shape(shape) {}
  // Returns an added reference, which the caller has to release; the line keeps its own.
  QORUVGeometry* GetGeometry() override { return QORHold(shape.get()).release(); }
  Held<QORUVGeometry> shape;
};

TEST(Iterators, GiveBackTheExactShapes) {
  // The line is released at the end of the statement, so the iterator must itself keep what it
  // needs.
  const auto measure = [](QORUVGeometry* shape) {
    return Held<QORVizMeasurableIterator>(
        QORVizCreateMeasurableIterator(Held<ShapedLine>(new ShapedLine(shape)).get()));
  };
  QORMathPoint point, second;
  QORMathVector axis;
  QORMathPlane plane;
  double radius, minor;
  const auto cylinder = measure(new QORUVCylinder({1, 2, 3}, {0, 1, 0}, 4));
  EXPECT_EQ(cylinder->GetCircle(point, axis, radius), E_FAIL);
  EXPECT_TRUE(cylinder->GetCylinder(point, axis, radius) == S_OK && point.z == 3 && axis.y == 1 &&
              radius == 4);
  // The constructor takes the minor radius first, while GetTore gives the major one first.
  EXPECT_TRUE(measure(new QORUVTore({}, {1, 0, 0}, 1, 5))->GetTore(point, axis, radius, minor) == S_OK &&
              radius == 5 && minor == 1);
  // The plane is -2z + 6 = 0, so z = 3, and its normal comes back with length 1.
  EXPECT_TRUE(measure(new QORUVPlane(0, 0, -2, 6))->GetPlane(plane) == S_OK && plane.GetOrigin().z == 3 &&
              plane.GetNormal().z == -1);
  EXPECT_TRUE(measure(new QORUVLine)->GetLine(point, second) == S_OK && point.x == 1 && second.y == 2);
  EXPECT_EQ(measure(nullptr), nullptr);

  QOR3DFaceGP* const face = MakeTriangles({0, 1, 2});
  const Item item = Open(face);
  // Without a shape there is no iterator. After SetSphere the item opened earlier gives one, as it
  // refers to the same primitive.
  EXPECT_EQ(item.GetPrimitive()->GetMeasurableIterator(), nullptr);
  QORVisMeasurableGP(face).SetSphere({1, 2, 3}, 7);
  const Held<QORVizMeasurableIterator> sphere(item.GetPrimitive()->GetMeasurableIterator());
  QORVizMeasurableType type;
  EXPECT_TRUE(sphere->GetType(type) == S_OK && type == QORVizMeasurableSphere);
  EXPECT_TRUE(sphere->GetSphere(point, radius) == S_OK && point.y == 2 && radius == 7);
}

// A shape, as primitives of both kinds keep it, and its numbers: point, axis and sizes.
struct KnownShape {
  QORVizMeasurableType type;
  QORUVGeometry* (*makeUV)();
  HRESULT (*set)(QORVisMeasurableGP&);
  // In the order of Read: the z of origin and normal for a plane, two points for a line, and else
  // point, axis and sizes, with the major radius before the minor one.
  std::vector<double> numbers;
};

std::vector<double> Read(QORVizMeasurableIterator& shape, QORVizMeasurableType type) {
  QORMathPoint point, second;
  QORMathVector axis;
  QORMathPlane plane;
  double size = 0, minor = 0;
  // Captures by reference and is called after the getters, so it sees what they wrote. A sphere
  // has no axis and leaves zeros there.
  const auto join = [&](auto... sizes) {
    return std::vector<double>{point.x, point.y, point.z, axis.x, axis.y, axis.z, sizes...};
  };
  switch (type) {
    case QORVizMeasurablePlane:
      EXPECT_EQ(shape.GetPlane(plane), S_OK);
      return {plane.GetOrigin().z, plane.GetNormal().z};
    case QORVizMeasurableCylinder:
      EXPECT_EQ(shape.GetCylinder(point, axis, size), S_OK);
      return join(size);
    case QORVizMeasurableSphere:
      EXPECT_EQ(shape.GetSphere(point, size), S_OK);
      return join(size);
    case QORVizMeasurableTorus:
      EXPECT_EQ(shape.GetTore(point, axis, size, minor), S_OK);
      return join(size, minor);
    case QORVizMeasurableCircle:
      EXPECT_EQ(shape.GetCircle(point, axis, size), S_OK);
      return join(size);
    default:
      EXPECT_EQ(shape.GetLine(point, second), S_OK);
      return {point.x, point.y, point.z, second.x, second.y, second.z};
  }
}

TEST(Iterators, GiveBackTheShapesOfBothKindsOfPrimitives) {
  const KnownShape shapes[] = {
      {QORVizMeasurablePlane,
       []() -> QORUVGeometry* { return new QORUVPlane(0, 0, 1, -3); },
       [](QORVisMeasurableGP& gp) {
         return gp.SetPlane(QORMathPlane({0, 0, 3}, QORMathVector(0, 0, 1)));
       },
       {3, 1}},
      {QORVizMeasurableCylinder,
       []() -> QORUVGeometry* {
         return new QORUVCylinder({1, 2, 3}, {0, 1, 0}, 4);
       },
       [](QORVisMeasurableGP& gp) {
         return gp.SetCylinder({1, 2, 3}, {0, 1, 0}, 4);
       },
       {1, 2, 3, 0, 1, 0, 4}},
      {QORVizMeasurableSphere,
       []() -> QORUVGeometry* {
         return new QORUVSphere({1, 2, 3}, {0, 1, 0}, 4);
       },
       [](QORVisMeasurableGP& gp) {
         return gp.SetSphere({1, 2, 3}, 4);
       },
       {1, 2, 3, 0, 0, 0, 4}},
      {QORVizMeasurableTorus,
       []() -> QORUVGeometry* {
         return new QORUVTore({1, 2, 3}, {0, 1, 0}, 1, 4);
       },
       [](QORVisMeasurableGP& gp) {
         // SetTorus takes the major radius first, unlike the constructor above, so both must read
         // back as 4 and 1.
         return gp.SetTorus({1, 2, 3}, {0, 1, 0}, 4, 1);
       },
       {1, 2, 3, 0, 1, 0, 4, 1}},
      {QORVizMeasurableCircle,
       []() -> QORUVGeometry* {
         return new QORUVCircle({1, 2, 3}, {0, 1, 0}, 4);
       },
       [](QORVisMeasurableGP& gp) {
         return gp.SetCircle({1, 2, 3}, {0, 1, 0}, 4);
       },
       {1, 2, 3, 0, 1, 0, 4}},
      {QORVizMeasurableLine,
       []() -> QORUVGeometry* { return new QORUVLine; },
       [](QORVisMeasurableGP& gp) {
         return gp.SetLine({1, 0, 0}, {0, 2, 0});
       },
       {1, 0, 0, 0, 2, 0}},
  };
  for (const auto& [type, makeUV, set, numbers] : shapes) {
    const Held<ShapedLine> uv(new ShapedLine(makeUV()));
    const Held<QORGraphicPrimitive> gp(MakeTriangles({4, 5, 7}));
    QORVisMeasurableGP measurable(gp.get());
    ASSERT_EQ(set(measurable), S_OK);
    // Both iterators are made before the first turn; each turn then takes one over and releases
    // it.
    for (QORVizMeasurableIterator* const iterator :
         {QORVizCreateMeasurableIterator(uv.get()), QORVizCreateGPMeasurableIterator(gp.get())}) {
      const Held<QORVizMeasurableIterator> shape(iterator);
      ASSERT_TRUE(shape);
      QORVizMeasurableType found;
      EXPECT_TRUE(shape->GetType(found) == S_OK && found == type);
      EXPECT_THAT(Read(*shape, type), testing::Pointwise(testing::DoubleNear(1e-6), numbers));
    }
  }
}

struct HostFactory : QORVizSceneGraphIteratorFactory {
  static QORVizBaseCodeExtension* Create() { return new HostFactory; }
  QORVizBaseCodeExtensionID* GetID() const override { return GetProtocolID(); }
  QORVizSceneGraphIterator* CreateIterator() override {
    return GetRep() ? new QORVizSceneGraphIterator : nullptr;
  }
};

TEST(Iterators, AHostsFactoryCountsWhileItIsRegistered) {
  const Scene<QORRep> rep(QORRep::CreateRep());
  // A plain rep has no iterator, so the visitor meets nothing, not even a node.
  EXPECT_EQ(Logger().Of(*rep), "");
  {
    // The registration lasts as long as this object, here to the end of the block.
    const QORVizBaseCodeExtensionID id("HostFactory", "QORRep", HostFactory::Protocol, HostFactory::Create);
    EXPECT_EQ(Logger().Of(*rep), "()");
  }
  EXPECT_EQ(Logger().Of(*rep), "");
}

}  // namespace
