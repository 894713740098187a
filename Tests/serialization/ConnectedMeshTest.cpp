// Meshes that are stored as fans of triangles.
#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <random>

#include "composites/QORCompMesh.h"
#include "serialization/CompositeStreams.h"
#include "serialization/QORSGSerializationSurrogateConnectedMesh.h"
#include "serialization/QORSGSerializationSurrogateTemplate.h"
#include "surfacic/QORTFANMeshCompressor.h"

using namespace CompositeStreams;

namespace {

using Indices = std::vector<unsigned>;
using MeshPtr = QORCompositeTPtr<QORCompMesh>;

// Vertex i lies at (i, 0, 0). Each corner has a normal of its own, (corner, 0, 0), unless the vertices have.
MeshPtr MakeMesh(unsigned vertexCount, const Indices& indices, bool hasCornerNormals = true) {
  const MeshPtr mesh(new QORCompMeshDefaultImpl);
  // The x of a point is its number, so triangles can be compared by coordinates even after
  // vertices or normals were renumbered. Floats hold these numbers exactly, as they stay far below
  // 2^24.
  const auto makePoints = [](size_t count) {
    std::vector<float> points(count * 3);
    for (size_t i = 0; i < count; ++i) points[3 * i] = static_cast<float>(i);
    return points;
  };
  const auto vertices = makePoints(vertexCount),
             normals = makePoints(hasCornerNormals ? indices.size() : vertexCount);
  Indices corners(indices.size());
  for (unsigned i = 0; i < corners.size(); ++i) corners[i] = i;
  mesh->SetPrimitiveType(QORSGMeshTriangles);
  mesh->SetVerticesFromFloats(vertices.data(), static_cast<int>(vertices.size()));
  mesh->SetNormalsFromFloats(normals.data(), static_cast<int>(normals.size()));
  mesh->SetIndicesFromUInt32(indices.data(), static_cast<int>(indices.size()));
  if (hasCornerNormals) mesh->SetNormalsIndicesFromUInt32(corners.data(), static_cast<int>(corners.size()));
  return mesh;
}

// The triangles in an order of their own: vertex and normal of each corner, read from the coordinates.
std::vector<std::array<float, 6>> GetTriangles(QORCompMesh& mesh) {
  std::vector<float> vertices(static_cast<size_t>(mesh.GetVerticesSize()));
  std::vector<float> normals(static_cast<size_t>(mesh.GetNormalCount()));
  Indices corners(static_cast<size_t>(mesh.GetIndexCount()));
  Indices normalCorners(static_cast<size_t>(mesh.GetNormalsIndicesCount()));
  float *v = vertices.data(), *n = normals.data();
  unsigned *c = corners.data(), *nc = normalCorners.data();
  mesh.GetVerticesAsFloats(v, mesh.GetVerticesSize());
  mesh.GetNormalsAsFloats(n, mesh.GetNormalCount());
  mesh.GetIndicesAsUInt32(c, mesh.GetIndexCount());
  mesh.GetNormalsIndicesAsUInt32(nc, mesh.GetNormalsIndicesCount());
  // Without normal indices the vertex indices serve for the normals too.
  if (normalCorners.empty()) normalCorners = corners;
  std::vector<std::array<float, 6>> triangles;
  for (size_t i = 0; i + 2 < corners.size(); i += 3) {
    std::array<float, 6> turned;
    for (size_t j = 0; j < 3; ++j) {
      turned[2 * j] = vertices[3 * corners[i + j]];
      turned[2 * j + 1] = normals[3 * normalCorners[i + j]];
    }
    // A triangle may come back starting at another corner. Of its three turns the least is kept,
    // so (2, 0, 1) and (1, 2, 0) both become (0, 1, 2). The direction round stays, so a flipped
    // triangle still differs.
    std::array<float, 6> least = turned;
    for (int turn = 0; turn < 2; ++turn) {
      std::ranges::rotate(turned, turned.begin() + 2);
      least = std::min(least, turned);
    }
    triangles.push_back(least);
  }
  std::ranges::sort(triangles);
  return triangles;
}

// Puts the fan surrogate into the mesh channel of a new context. ReadAs takes no such step, so the
// bytes themselves have to tell how they are to be read.
Bytes WriteAsFans(const MeshPtr& mesh, uint16_t version = 2) {
  const Context context = MakeContext(nullptr);
  QOROnStackBorrowPtr<QORCompChannel> channel;
  context->BorrowChannel(QORCompMesh::Trait(), channel);
  channel->SetSurrogate(new QORSGSerializationSurrogateConnectedMesh);
  channel->SetSurrogateVersion(version);
  return Write(context, mesh);
}

// A closed tube of quadrangles, which both ends fill.
Indices MakeTube(unsigned vertexCount) {
  Indices indices;
  const auto add = [&](unsigned a, unsigned b, unsigned c) { indices.insert(indices.end(), {a, b, c}); };
  const unsigned around = 15;
  // Vertex i + 15 lies above vertex i. After 14 comes 15, the first of the next row, so the wall
  // winds up like a screw. For 60 vertices i goes to 43, which gives 88 triangles.
  for (unsigned i = 0; i + around + 1 < vertexCount; ++i) {
    add(i, i + 1, i + around);
    add(i + 1, i + around + 1, i + around);
  }
  // A fan of 13 triangles round vertex 0 over the first 15 vertices, which makes 101 in all for 60
  // vertices.
  for (unsigned i = 1; i + 1 < around; ++i) add(0, i + 1, i);
  return indices;
}

}  // namespace

TEST(QORTFANMeshCompressor, MakesFansWithoutNumbersForNewVertices) {
  QORTFANMeshCompressor compressor;
  QORTFANCompressedMesh compressed;
  // Two triangles that share the edge between 1 and 2. There is one element per vertex, and 2 and
  // 3 have no fans, because those of 0 and 1 already cover both triangles.
  ASSERT_EQ(compressor.Compress(MakeMesh(4, {0, 1, 2, 2, 1, 3}), compressed), S_OK);
  const auto& elements = compressed.GetConnectivityElements();
  ASSERT_EQ(elements.size(), 4u);
  EXPECT_EQ(elements[0].GetConfigurations()[0].GetBytes(), (QORTFANConfiguration::Bytes{0, 0}));
  const QORTFANConfiguration& second = elements[1].GetConfigurations()[0];
  EXPECT_EQ(second.GetBytes(), (QORTFANConfiguration::Bytes{0, 1}));
  EXPECT_EQ(second.GetValues(), (QORTFANConfiguration::Values{1}));
  EXPECT_TRUE(elements[2].GetConfigurations().empty() && elements[3].GetConfigurations().empty());
  // The second triangle (2, 1, 3) is turned to start at 1, the centre of its fan: corners 4, 5, 3
  // are vertices 1, 3, 2.
  EXPECT_EQ(compressor.GetCornerOrder(), (std::vector<uint32_t>{0, 1, 2, 4, 5, 3}));

  // Refused are an index past the last vertex, a count that isn't a multiple of three, and no mesh
  // at all.
  EXPECT_EQ(compressor.Compress(MakeMesh(3, {0, 1, 3}), compressed), E_INVALIDARG);
  EXPECT_EQ(compressor.Compress(MakeMesh(3, {0, 1}), compressed), E_INVALIDARG);
  EXPECT_EQ(compressor.Compress(nullptr, compressed), E_INVALIDARG);
}

TEST(ConnectedMesh, KeepsItsTrianglesAndNormals) {
  std::mt19937 random(3);
  // 255, 256 and 65536 lie about the limits of indices of one and two bytes.
  for (const unsigned vertexCount : {60u, 255u, 256u, 65536u}) {
    SCOPED_TRACE(vertexCount);
    Indices soup;  // degenerate triangles and edges of many triangles included
    for (unsigned i = 0; i < 3 * std::min(vertexCount, 1000u); ++i) soup.push_back(random() % vertexCount);
    for (const Indices& indices : {MakeTube(vertexCount), soup}) {
      for (const bool hasCornerNormals : {true, false}) {
        const MeshPtr mesh = MakeMesh(vertexCount, indices, hasCornerNormals);
        const MeshPtr read = ReadAs<QORCompMesh>(WriteAsFans(mesh));
        ASSERT_TRUE(read);
        EXPECT_TRUE(GetTriangles(*read) == GetTriangles(*mesh));
      }
    }
  }
}

TEST(ConnectedMesh, TakesLessRoomThanIndices) {
  const MeshPtr mesh = MakeMesh(65535, MakeTube(65535), false);
  // Vertices and normals take 6 floats a vertex in both forms. Without them it is mostly the
  // connectivity that is compared, which has to take less than 60 percent.
  const size_t coordinates = 65535 * 6 * sizeof(float);
  EXPECT_LT(WriteAsFans(mesh).size() - coordinates, (Write(mesh).size() - coordinates) * 6 / 10);
  EXPECT_TRUE(ReadAs<QORCompMesh>(WriteAsFans(mesh, 1)));
}

// The surrogate by itself: no checksum stands between it and the damage.
TEST(ConnectedMesh, IsRefusedWhenDamagedAndLeavesTheMeshAlone) {
  const QORCompStream::Ptr stream = MakeStream();
  const Context context = MakeContext(stream);
  QORCompSerializationSurrogate& surrogate = *new QORSGSerializationSurrogateConnectedMesh;
  const QORCompSerializationSurrogate::Ptr hold(&surrogate);
  ASSERT_EQ(surrogate.Stream(context, stream, MakeMesh(60, MakeTube(60))), S_OK);
  const Bytes whole = GetBytes(stream);
  const auto read = [&](const Bytes& bytes) {
    const MeshPtr mesh = MakeMesh(3, {0, 1, 2});
    const QORCompStream::Ptr damaged = MakeStream(bytes);
    context->SetStream(damaged);
    CompositePtr target = mesh;
    const bool isRead = SUCCEEDED(surrogate.UnStream(context, damaged, target));
    // A refused read has to leave the 9 floats of the target, and a successful one has to replace
    // them.
    EXPECT_EQ(mesh->GetVerticesSize() == 9, !isRead);
    // Follows the indices of the mesh that was read, so one out of range would be used here.
    if (isRead) GetTriangles(*mesh);
    return isRead;
  };
  EXPECT_TRUE(read(whole));
  for (size_t size = 0; size < whole.size(); ++size)
    ASSERT_FALSE(read(Bytes(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size))));
  // Leaves out the first 10 bytes and the 60 vertices of 12 bytes, and at the end 4 bytes plus 4
  // for each of the 303 indices. The damage goes to what lies between, from byte 730 on.
  const size_t begin = 6 + 4 + 60 * 12, end = whole.size() - 4 - 4 * MakeTube(60).size();
  for (size_t i = begin; i < end; ++i) {
    for (const uint8_t value : {0x00, 0x01, 0x7F, 0xFF}) {
      Bytes damaged = whole;
      damaged[i] = value;
      // The result may be either; the lambda itself checks that a refusal leaves the mesh alone.
      read(damaged);
    }
  }
}
