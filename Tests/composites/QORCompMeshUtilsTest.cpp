/*
 * Checks how graphic primitives and whole reps become indexed meshes, and how such meshes are
 * written as text. Primitives go through Import into a custom rep, after which GetCorners reads
 * the index list of a mesh and Dump the written bytes. Other reps go straight to ImportRep or to a
 * function for one shape. The expected numbers rest on welding: corners with equal positions share
 * one entry, numbered by first use.
 */
#include <gtest/gtest.h>

#include "Shapes.h"
#include "composites/QORCompMeshUtils.h"
#include "io/QORIOBuffer.h"
#include "io/QORKdopImpostorRepManager.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DCustomRep.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "support/CommaLocale.h"
#include "surfacic/QORSurfacicRep.h"

using namespace Shapes;

namespace {

using MeshPtr = QORCompMeshUtils::MeshPtr;
using Indices = std::vector<unsigned>;

Indices GetCorners(const MeshPtr& mesh) {
  Indices indices(mesh->GetIndexCount());
  unsigned* data = indices.data();
  mesh->GetIndicesAsUInt32(data, mesh->GetIndexCount());
  return indices;
}

// The result code is checked here, so a caller can still look at the meshes that come back beside
// a failure.
std::vector<MeshPtr> Import(std::initializer_list<QORGraphicPrimitive*> gps, HRESULT expected = S_OK) {
  const Owned<QOR3DCustomRep> rep(QOR3DCustomRep::CreateRep());
  for (QORGraphicPrimitive* const gp : gps) rep->AddGP(gp, {});
  std::vector<MeshPtr> meshes;
  EXPECT_EQ(QORCompMeshUtils::ImportRep(rep.get(), meshes), expected);
  return meshes;
}

std::string Dump(auto* dump, const MeshPtr& mesh) {
  const QORCompositeTPtr<QORIOBuffer> buffer = new QORIOBufferDefaultImpl;
  EXPECT_EQ(dump(mesh, buffer), S_OK);
  return {buffer->GetData(), buffer->GetData() + buffer->GetLength()};
}

}  // namespace

TEST(QORCompMeshUtils, FacesBecomeWeldedTriangles) {
  // The last vertex lies on the second.
  const std::vector<float> vertices = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, 1, -0.0f, 0};
  const std::vector<float> normals = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 1, 0};
  // In the first case 2, 1, 0 become 0, 1, 2; then 2 is 0 again, 4 falls on 1 and 3 becomes 3.
  // Corner 4 has a normal of its own, hence two normals. The strip 0, 1, 2, 3 gives 2, 1, 3 as its
  // second triangle, the fan gives 0, 2, 3. In the last case the strip of two corners yields
  // neither triangle nor normal.
  const struct {
    Face face;
    Indices corners;
    int vertexCount, normalCount;
  } cases[] = {
      {{vertices, normals, {2, 1, 0, 2, 4, 3}}, {0, 1, 2, 0, 1, 3}, 4, 2},
      {{vertices, normals, {}, {0, 1, 2, 3}, {4}}, {0, 1, 2, 2, 1, 3}, 4, 1},
      {{vertices, normals, {}, {}, {}, {0, 1, 3, 2}, {4}}, {0, 1, 2, 0, 2, 3}, 4, 1},
      {{vertices, normals, {}, {0, 1, 2, 4, 4, 1, 3, 2}, {3, 2, 3}}, {0, 1, 2, 1, 3, 2}, 4, 1},
  };
  for (const auto& c : cases) {
    const std::vector<MeshPtr> meshes = Import({Make(c.face)});
    ASSERT_EQ(meshes.size(), 1u);
    EXPECT_EQ(GetCorners(meshes[0]), c.corners);
    EXPECT_EQ(meshes[0]->GetVerticesSize(), 3 * c.vertexCount);
    EXPECT_EQ(meshes[0]->GetNormalCount(), 3 * c.normalCount);
  }
}

TEST(QORCompMeshUtils, TakesWhatItCanOfACustomRep) {
  const float origin[3] = {};
  // Three primitives give two meshes: E_FAIL reports that something was left out, but the rest is
  // still returned.
  const std::vector<MeshPtr> meshes =
      Import({new QOR3DMarkerGP(origin, 1, DOT, 1), MakeLine(), Make({})}, E_FAIL);
  ASSERT_EQ(meshes.size(), 2u);
  EXPECT_EQ(meshes[0]->GetPrimitiveType(), QORSGMeshOpenLine);
  EXPECT_EQ(meshes[0]->GetVerticesSize(), 15);
  EXPECT_EQ(GetCorners(meshes[0]), (Indices{0, 1, 2, 3, 4}));
}

TEST(QORCompMeshUtils, TheFacesOfABodyShareTheirCorners) {
  QORRep* made = nullptr;
  ASSERT_EQ(QORKdopImpostorRepManager::CreateCuboid({0, 0, 0}, {1, 2, 3}, 1, 1, 1, 1, made), S_OK);
  const Owned<QORRep> box(made);
  const MeshPtr welded = new QORCompMeshDefaultImpl, sides = new QORCompMeshDefaultImpl;
  ASSERT_EQ(QORCompMeshUtils::ImportRep(made, welded), S_OK);
  EXPECT_EQ(welded->GetPrimitiveType(), QORSGMeshTriangles);
  // A cuboid has 8 corners and 6 face directions; 6 faces of 2 triangles make 36 indices.
  EXPECT_EQ(welded->GetVerticesSize(), 3 * 8);
  EXPECT_EQ(welded->GetNormalCount(), 3 * 6);
  EXPECT_EQ(welded->GetIndexCount(), 36);

  ASSERT_EQ(QORCompMeshUtils::ImportCuboidRep(static_cast<QOR3DRep*>(made), sides), S_OK);
  // Here the faces keep corners of their own, 6 times 4.
  EXPECT_EQ(sides->GetVerticesSize(), 3 * 24);
  EXPECT_EQ(sides->GetIndexCount(), 36);
  ASSERT_EQ(QORCompMeshUtils::ImportCylinderRep(static_cast<QOR3DRep*>(made), sides), S_OK);
  // The new content replaces the earlier 36 indices in the same mesh.
  EXPECT_EQ(sides->GetIndexCount(), 6);

  const Owned<QORRep> empty(QORSurfacicRep::CreateRep()), plain(QOR3DRep::CreateRep());
  EXPECT_EQ(QORCompMeshUtils::ImportRep(empty.get(), welded), E_FAIL);
  EXPECT_EQ(QORCompMeshUtils::ImportRep(plain.get(), welded), E_FAIL);
  EXPECT_EQ(QORCompMeshUtils::ImportRep(nullptr, welded), E_INVALIDARG);
  // The failed imports leave the mesh as it was.
  EXPECT_EQ(welded->GetIndexCount(), 36);
}

TEST(QORCompMeshUtils, ShapesGiveTheirTrianglesIfTheseAreSound) {
  // Four corners in one strip, with the last index chosen by the test; 0 to 3 are valid.
  struct Square : QOR3DCanonicalRep {
    explicit Square(int lastCorner) : lastCorner(lastCorner) {}
    HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays& arrays) override {
      arrays = {{0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0}, {}, {0, 1, 2, lastCorner}, {4}};
      return S_OK;
    }
    const int lastCorner;
  };
  const MeshPtr mesh = new QORCompMeshDefaultImpl;
  EXPECT_EQ(QORCompMeshUtils::ImportRep(Owned<QORRep>(new Square(3)).get(), mesh), S_OK);
  for (const int outside : {4, -1})
    EXPECT_EQ(QORCompMeshUtils::ImportRep(Owned<QORRep>(new Square(outside)).get(), mesh), E_FAIL);
  // Still the strip of the first square: 4 and -1 were refused without a change to the mesh.
  EXPECT_EQ(GetCorners(mesh), (Indices{0, 1, 2, 2, 1, 3}));
  // The shape gave no normals, yet the mesh has one, of three floats.
  EXPECT_EQ(mesh->GetNormalCount(), 3);
}

TEST(QORCompMeshUtils, WritesMeshesAsText) {
  // Stays in force to the end of the test; the expected texts have a point in 1.5 nonetheless.
  const CommaLocale locale;
  const MeshPtr mesh = Import({Make({.vertices = {0, 0, 0, 1.5f, 0, 0, 0, 1234567, 0}})}).at(0);
  // Six significant digits turn 1234567 into 1.23457e+06. Corners count from 1 in this format and
  // from 0 in the other, whose face line holds the corner count, three vertices and three normals.
  EXPECT_EQ(
      Dump(QORCompMeshUtils::DumpAsObjFile, mesh),
      "g Object\r\n\r\n# Number of vertices : 3\r\nv 0 0 0\r\nv 1.5 0 0\r\nv 0 1.23457e+06 0\r\n"
      "\r\n# Number of normals : 1\r\nvn 0 0 1\r\n\r\n# Number of triangles : 1\r\nf 1//1 2//1 3//1\r\n");
  EXPECT_TRUE(
      Dump(QORCompMeshUtils::DumpAsPLYFile, mesh)
          .ends_with("end_header\r\n0 0 0\r\n1.5 0 0\r\n0 1.23457e+06 0\r\n0 0 1\r\n3 0 1 2 3 0 0 0\r\n"));
  EXPECT_TRUE(Dump(QORCompMeshUtils::DumpAsPLYFile, new QORCompMeshDefaultImpl).ends_with("end_header\r\n"));
  EXPECT_TRUE(
      Dump(QORCompMeshUtils::DumpAsObjFile, Import({MakeLine()}).at(0)).ends_with("triangles : 0\r\n"));
}
