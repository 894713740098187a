// Trees of cubes: what they hold, what overlaps, and their files.
#include <gtest/gtest.h>
#include <random>

#include "builders/QORVizGenerateVoxels.h"
#include "builders/VisSolids.h"
#include "format/QORDescribeQmv.h"
#include "format/QORQMVContainer.h"
#include "format/QORQMVRep.h"
#include "format/QORQmvHeader.h"
#include "format/QORReadWriteQmv.h"
#include "format/QORVoxelFiles.h"
#include "geometry/QORIntersectBox.h"
#include "graph/QORRepPath.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizVoxelRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/EnginePrimitives.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"

namespace {

// Half is half the edge length, the same along all three axes.
struct Cube {
  double center[3], half;
};

// Collects the cubes of the finest level only; coarser ones merely lead there. Returning true lets
// the visit go on, and one half edge is enough because the cells are cubes.
std::vector<Cube> GetCubes(const QORVizVoxelRep& rep) {
  std::vector<Cube> cubes;
  QORVizOctreeIterator(rep.GetVoxelGP()->GetOctree(), nullptr)
      .VisitCubes([&](const double* center, const double* halfEdges, bool isLast) {
        if (isLast) cubes.push_back({{center[0], center[1], center[2]}, halfEdges[0]});
        return true;
      });
  return cubes;
}

// The corners of the same two triangles that MakeTriangles builds, written out for the direct
// intersection test. The two must be changed together.
constexpr float Triangles[2][9] = {{0, 0, 0, 7, 1, 0, 2, 6, 3}, {0, 0, 0, 2, 6, 3, -1, 2, 8}};

QOR3DRep* MakeTriangles() {
  const float points[] = {0, 0, 0, 7, 1, 0, 2, 6, 3, -1, 2, 8};
  // Offsets into the floats of points, not vertex numbers: 3 stands for the corner (7, 1, 0).
  const int triangles[] = {0, 3, 6, 0, 6, 9};
  // The arrays are local, so the primitive has to copy them.
  return MakeRep(new QOR3DFaceGP(points, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                 nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                 FaceLook(0xFF0000FF));
}

TEST(VoxelRep, HoldsExactlyTheCubesThatATriangleMeets) {
  QOR3DRep* const source = MakeTriangles();
  const Held<QORVizVoxelRep> voxels(QORVizGenerateVoxels(source, 0.5f));
  source->Destroy();
  ASSERT_TRUE(voxels);
  const std::vector<Cube> cubes = GetCubes(*voxels);
  const QORVizOctree& octree = *voxels->GetVoxelGP()->GetOctree();
  // Each level halves the edge, so n levels give 2 to the power of n cubes along it.
  const int perEdge = 1 << octree.GetCurrentNbLevels();
  const float half = octree.GetHalfSize() / static_cast<float>(perEdge);
  EXPECT_LE(2 * half, 0.5f);
  constexpr float axes[] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  const float halves[] = {half, half, half};
  size_t met = 0;
  // Tries each cell of the full grid, present in the tree or not, so that both missing and surplus
  // cubes show in the count.
  for (int i = 0; i < perEdge * perEdge * perEdge; ++i) {
    // The digits of i to the base perEdge are the cell's places along x, y and z.
    const int place[] = {i % perEdge, i / perEdge % perEdge, i / perEdge / perEdge};
    float center[3];
    for (int axis = 0; axis < 3; ++axis)
      center[axis] = octree.GetCenter()[axis] + half * static_cast<float>(2 * place[axis] + 1 - perEdge);
    // A cell that meets both triangles counts once, as the || gives a single true.
    met += QORIntersectTriangleBox(center, axes, halves, Triangles[0], nullptr, 0) ||
           QORIntersectTriangleBox(center, axes, halves, Triangles[1], nullptr, 0);
  }
  EXPECT_EQ(cubes.size(), met);
  // Guards against an empty tree, with which the comparison above would hold trivially.
  EXPECT_GT(met, 100u);
  EXPECT_EQ(QORVizGenerateVoxels(nullptr, 1), nullptr);
}

TEST(VoxelRep, IsMadeOfEveryKindOfSurface) {
  const QORMathPoint base, top(0, 0, 4);
  const QORMathPointf start, end(0, 0, 4);
  for (QOR3DRep* const source : std::initializer_list<QOR3DRep*>{
           CreateVis3DCylinder(base, top, 2, 0.1), QOR3DCylinderRep::CreateRep(start, end, 2, nullptr),
           VisPrimitiveGroupRep::CreateRep(
               MakeVisPrimitive({-2, -2, 0, 2, -2, 0, 2, 2, 4, -2, 2, 4}, VisDrawType_TriangleFan).release(),
               *MakeAttribute(FaceLook(0)))}) {
    // Moves each source to x = 5, so the tree is right only if the matrix of the bag is applied.
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(5, 0, 0)), source);
    const Held<QORVizVoxelRep> voxels(QORVizGenerateVoxels(bag, 0.5f));
    ASSERT_TRUE(voxels) << source->IsA();
    EXPECT_NEAR(voxels->GetVoxelGP()->GetCenter()[0], 5, 0.01) << source->IsA();
    // All three sources reach from z = 0 to 4, which puts the middle at 2.
    EXPECT_NEAR(voxels->GetVoxelGP()->GetCenter()[2], 2, 0.01) << source->IsA();
    bag->Destroy();
  }
}

TEST(VoxelRep, OverlapsLikeItsCubes) {
  QOR3DRep* const source = MakeTriangles();
  const Held<QORVizVoxelRep> voxels(QORVizGenerateVoxels(source, 1));
  source->Destroy();
  const std::vector<Cube> cubes = GetCubes(*voxels);
  // The seed is fixed, so a failure can be repeated.
  std::mt19937 random(7);
  std::uniform_real_distribution<float> distance(-9, 9);
  int overlaps = 0;
  for (int i = 0; i < 200; ++i) {
    const QORMathVectorf move(distance(random), distance(random), distance(random));
    bool meets = false;
    for (const Cube& a : cubes)
      for (const Cube& b : cubes) {
        const double gaps[] = {std::abs(b.center[0] + move.x - a.center[0]),
                               std::abs(b.center[1] + move.y - a.center[1]),
                               std::abs(b.center[2] + move.z - a.center[2])};
        // Two cubes overlap if on each axis their centres are no farther apart than the sum of
        // their half edges; mere touching counts. One such pair is enough for the trees to meet.
        meets |= std::max({gaps[0], gaps[1], gaps[2]}) <= a.half + b.half;
      }
    const QOR4x4Matrix placement(move);
    EXPECT_EQ(Intersect(voxels.get(), voxels.get(), 0, nullptr, &placement), meets);
    overlaps += meets;
  }
  // Both answers must occur often, or a constant result could pass.
  EXPECT_TRUE(overlaps > 10 && overlaps < 190) << overlaps;
  // The cast picks the overload for voxel reps; a missing tree gives -1, not 0.
  EXPECT_EQ(Intersect(voxels.get(), static_cast<QORVizVoxelRep*>(nullptr), 0, nullptr, nullptr), -1);
}

TEST(VoxelRep, IsDrawnAsItsCubes) {
  _QORVizOctreeLevel* const level = new _QORVizOctreeLevel;
  level->size = 1;
  level->bytes = new uint8_t[1]{0x41};  // the lower left one behind, the upper right one in front
  QORVizPtrList<_QORVizOctreeLevel> levels;
  levels.AppendItem(level);
  // A cube around the origin with the half edge 1, so each of its eight parts fills a quarter of
  // the square seen from the front.
  QORVizVoxelRep* const rep = QORVizVoxelRep::CreateRep(QORMathPointf(), 1, levels);
  rep->SetGraphicAttributeSet(FaceLook(0xFF0000FF));
  Stage stage;
  stage.Add(rep);
  stage.Draw();
  // Turns scene units into pixels: the origin is at (100, 75), a unit is 50 pixels and rows run
  // downwards, so (0.5, 0.5) is read at (125, 50).
  const auto isRed = [&](float x, float y) {
    return stage.At(static_cast<int>(100 + 50 * x), static_cast<int>(75 - 50 * y)) == 0xFF0000FF;
  };
  EXPECT_TRUE(isRed(-0.5f, -0.5f) && isRed(0.5f, 0.5f));
  EXPECT_FALSE(isRed(-0.5f, 0.5f) || isRed(0.5f, -0.5f));
}

// A file with a number of trees, or just one without it.
void WriteVoxels(const std::string& path, const std::vector<QORVizVoxelRep*>& reps, bool withCount,
                 unsigned count) {
  QORMainQMVContainer file(QORDescribeQmv::NewestVersion);
  auto* const applications = new QORQMVContainer(&file, "Applicative Containers");
  auto* const voxels = new QORQMVContainer(applications, "Voxels");
  // The bool becomes version 1 or 0, and this is how a reader knows whether a count comes first.
  voxels->SetVersion(withCount);
  QORStreamer& streamer = *voxels->GetStreamer();
  // Taken from the caller and not from reps, so that a test can write a count that is wrong.
  if (withCount) streamer.WriteInt(static_cast<int>(count));
  for (QORVizVoxelRep* const rep : reps) rep->Stream(streamer, 0);
  // A failed ASSERT leaves only this helper; the calling test runs on.
  ASSERT_EQ(file.Save(path.c_str()), QORMainQMVContainer::Success);
}

TEST(VoxelFiles, GiveTheirTreesBack) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("voxels.qmv");
  QOR3DRep* const source = MakeTriangles();
  const Held<QORVizVoxelRep> fine(QORVizGenerateVoxels(source, 0.5f)),
      coarse(QORVizGenerateVoxels(source, 4));

  WriteVoxels(path, {fine.get(), coarse.get()}, true, 2);
  const QORVizPtrList<QORVizVoxelRep> reps = QORReadVoxels(path.c_str());
  ASSERT_EQ(reps.Size(), 2);
  // The trees come back in the order written. The two differ in cube size, so a swap would show.
  EXPECT_EQ(GetCubes(*reps[0]).size(), GetCubes(*fine).size());
  EXPECT_EQ(GetCubes(*reps[1]).size(), GetCubes(*coarse).size());
  // The list does not release its reps, so each is given back by hand.
  for (QORVizVoxelRep* const rep : reps) rep->Release();

  WriteVoxels(path, {coarse.get()}, false, 0);
  EXPECT_EQ(GetCubes(*Held<QORVizVoxelRep>(QORReadVoxel(path.c_str(), nullptr))).size(),
            GetCubes(*coarse).size());
  // More than there are: what is there is read.
  WriteVoxels(path, {coarse.get()}, true, 1000000000);
  const QORVizPtrList<QORVizVoxelRep> rest = QORReadVoxels(path.c_str());
  // The count of a thousand million must neither fail the reading nor yield more than the one tree
  // there is.
  ASSERT_EQ(rest.Size(), 1);
  rest[0]->Release();

  // The tree of a scene is made from it, and so it is in the scene's own file.
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  scene->AddChild(*source);
  // Hands a second reference to the scene, so that coarse is still there for comparison after the
  // scene has ended.
  scene->AddChild(*QORHold(coarse.get()).release());
  ASSERT_EQ(QORWriteQmv(scene, path.c_str(), 0, nullptr, 0), 0);
  scene->Destroy();
  unsigned size = 0;
  const std::unique_ptr<unsigned char[]> tree(QORVizExtractVoxelTreeFromQMVFile(path.c_str(), size));
  // The least a tree takes is four floats for its cube and the count of its levels: 16 + 4 = 20
  // bytes.
  EXPECT_TRUE(tree && size >= 20) << size;
  QORQmvHeader* header = nullptr;
  // A scene file is not read as a single tree, but its header is still handed over, and the caller
  // has to delete it.
  EXPECT_EQ(QORReadVoxel(path.c_str(), &header), nullptr);
  EXPECT_TRUE(header);
  delete header;
  QORRep* const read = QORReadQmv(path.c_str(), 0, QORQMVCompoundStorage);
  ASSERT_TRUE(read);
  // Index 1, since the triangles were added to the scene before the tree.
  auto* const again = dynamic_cast<QORVizVoxelRep*>((*read->GetChildren())[1]);
  ASSERT_TRUE(again);
  EXPECT_EQ(GetCubes(*again).size(), GetCubes(*coarse).size());
  read->Destroy();
}

TEST(VoxelFiles, DamagedTreesAreRefused) {
  // Writes a tree by hand: a cube around the origin, the number of levels, then the size and the
  // single byte of one level. Whatever the arguments claim, no more than that is in the stream.
  const auto isRead = [](unsigned levelCount, unsigned size) {
    QORStreamer written;
    const float cube[] = {0, 0, 0, 1};
    written.WriteFloat(cube, 4);
    written.WriteUInt(levelCount);
    written.WriteUInt(size);
    written.WriteUChar(1);
    // Reads from the buffer of written, which therefore has to live as long.
    QORStreamer read(written.GetBuffer(), written.GetLength(), QORDescribeQmv::NewestVersion);
    Held<QORVizVoxelGP>(new QORVizVoxelGP)->UnStream(read);
    return !read.IsCorrupted();
  };
  EXPECT_TRUE(isRead(1, 1));
  // A size beyond the end of the stream, too many levels, and a second level that is announced but
  // absent.
  EXPECT_FALSE(isRead(1, 0x7FFFFFFF) || isRead(33, 1) || isRead(2, 1));
}

TEST(VoxelFiles, StandForTheFileRepsOfAPath) {
  // Only refers to its voxels; the test's own Held keeps them alive while the tree uses them.
  struct FileRep : QORQMVRep {
    explicit FileRep(QORRep* voxels) : voxels(voxels) {}
    QORRep* GetCullingRep() override { return voxels; }
    QORRep* voxels;
  };
  // Without any levels the tree is one full cube with the half edge 1.
  const Held<QORVizVoxelRep> voxels(QORVizVoxelRep::CreateRep(QORMathPointf(), 1, {}));
  // Ten along x in the frame of a bag that is turned about z and stands five up.
  QOR3DBagRep* const outer = QOR3DBagRep::CreateRep();
  outer->SetMatrix(QOR4x4Matrix(QORMathVector(0, 1, 0), QORMathVector(-1, 0, 0), QORMathVector(0, 0, 1),
                                QORMathVector(0, 0, 5)));
  QOR3DBagRep* const inner = QOR3DBagRep::CreateRep();
  inner->SetMatrix(QOR4x4Matrix(QORMathVectorf(10, 0, 0)));
  outer->AddChild(*inner);
  inner->AddChild(*new FileRep(voxels.get()));
  // Not a file rep, so it must not add a path to the result.
  inner->AddChild(*MakeTriangles());
  outer->AddChild(*new FileRep(nullptr));

  QORRepPath path;
  path.AddRep(*outer, 0);
  const QORVizPtrList<QORRepPath> found = GetQMVReps(path);
  // One path for each file rep below the bag, with or without voxels.
  ASSERT_EQ(found.Size(), 2);
  // Centre and half edges of a small box. The inner bag's (10, 0, 0) turns about z into (0, 10, 0)
  // and rises to (0, 10, 5); elsewhere is where it would be without the turn.
  const float there[] = {0, 10, 5, 0.1f, 0.1f, 0.1f}, elsewhere[] = {10, 0, 5, 0.1f, 0.1f, 0.1f};
  EXPECT_EQ(Intersect(*found[0], there, 0), 1);
  EXPECT_EQ(Intersect(*found[0], elsewhere, 0), 0);
  // This file rep has no voxels, so the answer is unknown, which is -1 and differs from a miss.
  EXPECT_EQ(Intersect(*found[1], there, 0), -1);
  // The path ends at a bag and not at a file rep, which is no case for an answer either.
  EXPECT_EQ(Intersect(path, there, 0), -1);
  for (QORRepPath* const each : found) each->Release();
  outer->Destroy();
}

}  // namespace
