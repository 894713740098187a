/*
 * Builds scenes from boxes, pipes, spheres and helper reps and checks that different ways of
 * counting and measuring them agree. A scene is either walked by a measuring or statistics helper
 * or drawn into a counting render, whose totals are then read out. Parts are often placed in
 * several bags, because the statistics must count shared geometry once while the measured volume
 * and area include each placement. The tests also check that measuring leaves the saved bytes
 * unchanged and that heavy sharing does not multiply the work.
 */
#include <cstring>
#include <gtest/gtest.h>
#include <numbers>
#include <thread>

#include "drawinfo/QORVisGPUStorageManager.h"
#include "format/QORQMVRep.h"
#include "format/QORReadWriteQmv.h"
#include "meshtools/QORRepServices.h"
#include "meshtools/QORSceneGraphStatHelper.h"
#include "meshtools/QORTrianglesCountRender.h"
#include "meshtools/QORVizComputeSceneGraphSizeRender.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/HelperReps.h"
#include "support/SavedBytes.h"
#include "support/SceneMeasurer.h"
#include "support/TemporaryDirectory.h"
#include "support/UVCylinder.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

using namespace BoxBodies;
using Count = QORTrianglesCountRender;

// Reps are ended through Destroy() rather than delete, so the smart pointer needs its own deleter.
struct Destroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Scene = std::unique_ptr<QOR3DBagRep, Destroyer>;

// Holds one readout of a counting render. The call allocates the integer array and the destructor
// frees it with free(), so each object must stay the only owner of its array. A temporary works
// too, since operator[] returns the number by value.
struct Numbers {
  explicit Numbers(const Count& render) { render.GetSceneSizeDataExtended(all, averages); }
  ~Numbers() { std::free(all); }
  int operator[](int place) const { return all[place]; }
  int* all = nullptr;
  float averages[Count::AverageCount];
};

// Built on the first call and then shared by the renders of all tests.
const QORSupport& GetSupport() {
  static const Held<QORSupport> support(new QORSupport(100, 100, nullptr));
  return *support;
}

// Of radius 1 along z from 0 to 3.
constexpr int PipeSides = 64;
QOR3DRep* MakePipe() {
  auto* const line = static_cast<float*>(std::malloc(6 * sizeof(float)));
  auto* const rings = static_cast<float*>(std::malloc(6 * PipeSides * sizeof(float)));
  // Two rings of 64 points, one at z = 0 and one at z = 3. The remainder restarts the angle for
  // the second ring, so points 16 and 80 both lie at (0, -1) and face each other.
  for (int i = 0; i < 2 * PipeSides; ++i) {
    const double angle = -2 * std::numbers::pi * (i % PipeSides) / PipeSides;
    const float z = i < PipeSides ? 0 : 3;
    const float point[] = {static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle)), z};
    std::copy_n(point, 3, rings + 3 * i);
  }
  const float ends[] = {0, 0, 0, 0, 0, 3}, down[] = {0, 0, -1}, up[] = {0, 0, 1};
  std::copy_n(ends, 6, line);
  QOR3DCurvedPipeRep* const rep = QOR3DCurvedPipeRep::CreateRep(1, 0.001f);
  rep->AddLOD(0, new QOR3DCurvedPipeGP(line, 2, rings, PipeSides, down, up, 1));
  return rep;
}

QOR3DRep* MakeSurfacicSphere() {
  const Held<QORRep> sphere(QOR3DSimpleSphereRep::CreateRep({}, 1, 64));
  QORSurfacicRep* const rep = QORSurfacicRep::CreateRep();
  // The extra reference passes to the new rep, so the geometry outlives the sphere rep, which is
  // let go at the end of the function.
  rep->AddGeomFace(QORHold(sphere->GetGeomElement(0)).release(), nullptr);
  return rep;
}

TEST(OneScene, IsTheSameOnEveryRoad) {
  const TemporaryDirectory directory;
  const std::string file = directory.Path("box.qmv");
  {
    const Scene saved(MakeBag(QOR4x4Matrix(QORMathVectorf(0, 4, 0)), MakeSurfacicBody()));
    ASSERT_EQ(QORWriteQmv(saved.get(), file.c_str(), {}, nullptr, 0), 0);
  }
  QOR3DBagRep* const parts = MakeBag(QOR4x4Matrix(QORMathVectorf(4, 5, 6)), MakePackedBody());
  for (QORViz3DFace* const face :
       {MakeBoxFace<uint8_t>(false), MakeBoxFace<uint16_t>(true), MakeBoxFace<uint32_t>(false)})
    parts->AddChild(MakeRep(MakeFaceGP(face), {}));
  parts->AddChild(MakeSurfacicBody());
  parts->AddChild(MakePipe());
  parts->AddChild(MakeSurfacicSphere());
  parts->AddChild(UVCylinder::MakeCylinder());
  // strcmp gives 0 for equal names, so only these four kinds are added. They have no part in the
  // volume expected below.
  for (const HelperReps::Kind& kind : HelperReps::kinds) {
    if (!std::strcmp(kind.name, "line") || !std::strcmp(kind.name, "curve") ||
        !std::strcmp(kind.name, "plan") || !std::strcmp(kind.name, "axis system"))
      parts->AddChild(kind.make());
  }
  parts->AddChild(QOR2DTo3DRep::CreateRep(QOR2DBagRep::CreateRep(), {}, {1, 0, 0}, {0, 1, 0}, 0));
  QORQMVRep* const fromFile = QORQMVRep::CreateRep(file.c_str());
  fromFile->SafeGetChildren();
  parts->AddChild(fromFile);
  const Scene root(MakeBag(QOR4x4Matrix(), parts));
  // The same parts a second time, mirrored in x and twice as large. Volume grows by 8 and area by
  // 4, so with the first placement the totals are 9 and 5 times those of the parts.
  root->AddChild(MakeBag(QOR4x4Matrix({-2, 0, 0}, {0, 2, 0}, {0, 0, 2}, QORMathVector(1, 1, 1)), parts));

  // Asked for ahead of the first save, so whatever it may leave in the scene is in both byte
  // strings compared at the end.
  root->GetBoundingElement();
  const std::string before = SaveToBytes(*root);
  const SceneMeasurer measured(*root);
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      const SceneMeasurer again(*root);
      EXPECT_EQ(again.triangles, measured.triangles);
      EXPECT_EQ(again.volume, measured.volume);
    });
  }
  // Destroying a jthread joins it, so all eight measurements are over before the scene is drawn.
  threads.clear();

  using std::numbers::pi;
  // Area of a regular 64-gon of radius 1 times the length 3, about 9.41. The division is between
  // integers, so PipeSides must stay even: 3 * 64 / 2 = 96.
  const double prism = 3 * PipeSides / 2 * std::sin(2 * pi / PipeSides);  // the pipe
  const double hexagon = 3 * std::sqrt(3) / 2;                            // the unrefined cylinder, 1 long
  // Six boxes: the packed body, three box faces, the surfacic body and the one read from the file.
  // The tolerance leaves room for the sphere being made of flat triangles.
  EXPECT_NEAR(measured.volume / 9, 6 * Volume + prism + 4 * pi / 3 + hexagon, 0.03);
  // Only a lower bound: 6 pi is the round side of the pipe, and the sphere and the cylinder come
  // on top.
  EXPECT_GT(measured.area / 5, 6 * Area + 6 * pi);

  Count render(GetSupport());
  root->Draw(render, 0);
  const Numbers numbers(render);
  EXPECT_EQ(numbers[Count::AllTriangles], measured.triangles);
  EXPECT_GT(render.GetSceneSize(), 0);

  QORMathPointf min, max;
  Held<QORSupport> support(new QORSupport(100, 100, nullptr));
  ComputeBoundingBoxFromRep(*support, *root, min, max);
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(min[i], measured.min[i], 1e-5);
    EXPECT_NEAR(max[i], measured.max[i], 1e-5);
  }
  // Comparing inside EXPECT_TRUE keeps the raw bytes out of a failure message.
  EXPECT_TRUE(SaveToBytes(*root) == before);
}

TEST(SceneStatistics, CountWhatGPsHoldOnce) {
  QORSurfacicRep* const body = MakeSurfacicBody();
  const Scene root(MakeBag(QOR4x4Matrix(), body));
  root->AddChild(MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), body));
  // Of two strips, one has no triangle; the two runs of the second primitive are one strip.
  const std::vector<float> points(18);
  VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep();
  const Held<VisAttribute> look(new VisAttribute);
  // Index 65535 restarts the strip, which leaves two runs of three indices with one triangle each.
  // The second primitive has no indices and makes two triangles of its six points.
  group->AddVisPrimitive(
      MakeVisPrimitive(points, VisDrawType_TriangleStripRestart, {0, 1, 2, 65535, 3, 4, 5}).release(), *look);
  group->AddVisPrimitive(MakeVisPrimitive(points, VisDrawType_Triangles).release(), *look);
  root->AddChild(group);
  root->AddChild(QOR3DCanonicalSphereRep::CreateRep({}, 1));
  root->AddChild(QORSurfacicRep::CreateRep());

  QORREPSTATS stats;
  EXPECT_EQ(QORSceneGraphStatHelper::QORGetSceneGraphRepStats(nullptr, stats), E_INVALIDARG);
  ASSERT_EQ(QORSceneGraphStatHelper::QORGetSceneGraphRepStats(root.get(), stats), S_OK);
  EXPECT_EQ(stats.bags, 2u);
  EXPECT_EQ(stats.movedBags, 1u);
  EXPECT_EQ(stats.bodies, 2u);
  EXPECT_EQ(stats.emptySurfacicReps, 1u);
  EXPECT_EQ(stats.edges, 2u);  // with the wire
  EXPECT_EQ(stats.freePoints, 1u);
  EXPECT_EQ(stats.facesOfSurfacic.max, 1u);
  EXPECT_EQ(stats.facesOfSurfacic.min, 0u);
  // One body with one face and one empty rep give (1 + 0) / 2. Counting the shared body twice
  // would give 2 / 3.
  EXPECT_EQ(stats.facesOfSurfacic.average, 0.5f);
  EXPECT_EQ(stats.triangles, 12u + 2 + 2);
  EXPECT_EQ(stats.strips, 3u);
  EXPECT_EQ(stats.minPerFan, 2u);
  // Twelve bytes a point: eight box corners, counted once although two bags hold them, and six
  // points for each of the two primitives.
  EXPECT_EQ(stats.vertexBytes, 8u * 12 + 2 * 6 * 12);
  EXPECT_EQ(stats.primitivesOfGroups.average, 2);
  // The types are numbered from 1, the array from 0.
  EXPECT_EQ(stats.canonicalRepsOfType[QOR3DCanonicalSphere - 1], 1u);

  Count render(GetSupport());
  body->Draw(render, 0);
  EXPECT_EQ(Numbers(render)[Count::AllTriangles], 12);
}

TEST(TrianglesCount, TellsLengthsLevelsAndWhatTheDeviceHolds) {
  QORSurfacicRep* const body = MakeSurfacicBody();
  const Scene root(MakeBag(QOR4x4Matrix(), body));
  body->AddLOD(MakeFaceGP(MakeBoxFace<uint8_t>(true)), nullptr, 1);
  Count render(GetSupport());
  // Before anything is drawn the minimum still has its high starting value.
  EXPECT_EQ(Numbers(render)[Count::MinFaces], 999999);
  root->Draw(render, 0);
  const Count copy(render);
  // The copy must answer like the render it was taken from, lists included.
  for (Count* const one : {&render, const_cast<Count*>(&copy)}) {
    TrianglesInformations* lengths;
    LODsInformations* levels;
    int count;
    one->GetFanTrianglesInformations(&lengths, &count);
    ASSERT_EQ(count, 1);
    EXPECT_TRUE(lengths[0].triangles == 2 && lengths[0].count == 2);
    one->GetLODsInformations(&levels, &count);
    ASSERT_EQ(count, 1);
    EXPECT_TRUE(levels[0].reps == 1 && levels[0].triangles == 4 && levels[0].stripLengths[0].count == 2);
  }
  const Numbers numbers(render);
  EXPECT_EQ(numbers[Count::VertexBytes], 8 * 12);
  EXPECT_EQ(numbers[Count::Edges], 1);
  EXPECT_EQ(numbers[Count::Wires], 1);
  EXPECT_EQ(numbers[Count::MaxLevels], 1);
  EXPECT_EQ(numbers.averages[Count::TrianglesPerStrip], 2);

  // A list of two triangles, and a strip of one.
  QORVisGPUStorageManager manager;
  render.SetGPUStorageManager(&manager);
  render.Draw3DBufferedFace(*body->GeomFace(0), 0);
  EXPECT_EQ(Numbers(render)[Count::UnbufferedTriangles], 12);
  QORVisGPUStorage& storage = *manager.GetStorage(1, 0);
  storage.SetSize(36), storage.SetValue(2), storage.SetIndexOffset(6);
  render.Draw3DBufferedFace(*body->GeomFace(0), 0);
  // With a filled storage the count follows the storage, 2 + 1 triangles, and no longer the 12 of
  // the face.
  EXPECT_EQ(Numbers(render)[Count::BufferedTriangles], 3);
  // The manager is destroyed before the render, which was declared earlier, so the storage is
  // emptied and the render detached first.
  storage = {};
  render.SetGPUStorageManager(nullptr);
}

// 2^40 ways lead to the last one.
TEST(SharedScenes, AreMeasuredAtOnce) {
  QORVizVertexBufferRep* const leaf = MakePackedBody();
  leaf->SetBoundingElement({{}, 1});
  QOR3DRep* below = leaf;
  for (int i = 0; i < 40; ++i) {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    // Each round adds three bags, an outer one and two that place the same content at x = 0 and x
    // = 1.
    for (const float x : {0.f, 1.f}) bag->AddChild(MakeBag(QOR4x4Matrix(QORMathVectorf(x, 0, 0)), below));
    below = bag;
  }
  const Scene root(static_cast<QOR3DBagRep*>(below));
  QORVizComputeSceneGraphSizeRender size(GetSupport());
  root->Draw(size, 0);
  EXPECT_EQ(size.GetNumberOfTriangles(), 12u);
  // The 120 bags are counted once each; the upper limit leaves room for what they hold but not for
  // counting them twice.
  EXPECT_GT(size.GetSizeInBytes(), 120 * sizeof(QOR3DBagRep));
  EXPECT_LT(size.GetSizeInBytes(), 240 * sizeof(QOR3DBagRep));
  QORREPSTATS stats;
  QORSceneGraphStatHelper::QORGetSceneGraphRepStats(root.get(), stats);
  EXPECT_EQ(stats.bags, 120u);
  // The shifts add up to between 0 and 40, and the leaf's sphere has radius 1, so the scene spans
  // -1 to 41 in x: 42 / 2 = 21.
  EXPECT_NEAR(GetBoundingSphere(root.get(), 0).GetRadius(), 21, 0.1);
  EXPECT_EQ(QORVisSetSemanticFilter(root.get(), 1, 1), S_OK);
}

}  // namespace
