/*
 * Builds faces and edges from a few triangles and checks the arrays they report, their bounds,
 * their hold on shared buffers and their streams in several versions. Face indices are positions
 * in the float array, so vertex 1 is written as 3. View takes a face's arrays in one call, and
 * Restore sends a primitive through a stream into an empty one. Edges store indices but read
 * positions through their first face, so a restored edge needs its face set again before it can be
 * read.
 */
#include <gtest/gtest.h>
#include <vector>

#include "Engine/IVisSG.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "primitives/PrimitiveSupport.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"

namespace {

// Holds bare pointers into the face, so it must not be used after the face is released or its
// arrays are replaced.
struct View {
  explicit View(const QOR3DFaceGP& face) {
    int allocated;
    face.GetReadOnly(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles,
                     &triangleCount, &strips, &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
  }
  std::vector<int> Triangles() const { return {triangles, triangles + 3 * triangleCount}; }

  const float *vertices, *normals;
  const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
  int vertexFloats, normalFloats, triangleCount, stripCount, fanCount;
};

const std::vector<int> square(std::begin(squareTriangles), std::end(squareTriangles));

}  // namespace

TEST(QOR3DFaceGP, OneNormalLiesWithTheIndices) {
  const Held<QOR3DFaceGP> face(MakeSquare());
  const View view(*face);
  EXPECT_EQ(view.vertexFloats, 12);
  EXPECT_EQ(view.normalFloats, 3);
  EXPECT_EQ(view.normals[2], 1);
  EXPECT_EQ(view.Triangles(), square);
  // The normal was given once for the whole face, so the vertex buffer has none; the three floats
  // above come from the face itself.
  EXPECT_EQ(face->GetVertexBuffer()->GetNumberOfNormals(), 0u);
  // Counts corners of triangles, not points: 2 * 3 = 6, though the square has four points.
  EXPECT_EQ(face->GetNVert(), 6u);
  EXPECT_FLOAT_EQ(face->GetBoxCenter()[0], 0.5f);
  // Dimensions are half lengths: a side of 1 gives 0.5. The radius below is half the diagonal,
  // sqrt(0.25 + 0.25) = 0.7071.
  EXPECT_FLOAT_EQ(face->GetBoxDimensions()[1], 0.5f);
  EXPECT_NEAR(face->GetSphereRadius(), 0.7071f, 1e-3f);
}

TEST(QOR3DFaceGP, BoundsOnlyWhatItNamesOfASharedBuffer) {
  // A thousand points at (50, 50, 50), of which the first four are then overwritten by the square.
  std::vector<float> points(3000, 50);
  std::copy(std::begin(squarePoints), std::end(squarePoints), points.begin());
  QORVizVertexBuffer* const buffer =
      new QORViz3DFaceMutableVertexBuffer(1000, 0, points.data(), nullptr, nullptr, 0, nullptr, nullptr, 1);
  {
    const Held<QOR3DFaceGP> face(
        new QOR3DFaceGP(buffer, squareTriangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, up));
    // Only the four points that the triangles name count. With the other 996 the box would reach
    // from 0 to 50, the half length of 25 that ComputeBox gives below.
    EXPECT_FLOAT_EQ(face->GetBoxDimensions()[0], 0.5f);
    const Held<QOR3DFaceGP> copy(new QOR3DFaceGP(*face));
    EXPECT_EQ(copy->GetVertexBuffer(), buffer);
    // Shares count the two faces; references count the creator as well, hence 3.
    EXPECT_EQ(buffer->GetShareCount(), 2u);
    EXPECT_EQ(buffer->GetRefCount(), 3u);
    // From now on the face speaks for the whole buffer.
    face->ComputeBox();
    EXPECT_FLOAT_EQ(face->GetBoxDimensions()[0], 25);
  }
  // Both faces are gone and have taken their shares back. The creator's reference is left and is
  // released by hand.
  EXPECT_EQ(buffer->GetShareCount(), 0u);
  EXPECT_EQ(buffer->GetRefCount(), 1u);
  buffer->Release();
}

// Two triangles over the same vertices: only the first has normals, or the second one has zeros.
TEST(QOR3DFaceGP, TellsItsOwnVerticesAndNormalsWhoeverOwnsThem) {
  float points[18] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 5, 0, 0, 6, 0, 0, 6, 1, 0};
  // Nine values are given and the rest are zero, so vertices 3 to 5 have zero normals if the
  // buffer counts six, and none if it counts three.
  float normals[18] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
  const int first[] = {0, 3, 6}, second[] = {9, 12, 15};
  for (const unsigned normalCount : {3, 6}) {
    // The buffer borrows both arrays, which therefore have to outlive it.
    const QORHolder<QORVizVertexBuffer> buffer(new QORViz3DFaceMutableVertexBuffer(
        6, normalCount, points, normals, nullptr, 0, nullptr, nullptr, QORBorrowArrays));
    const auto countFloats = [&](const int* triangle, const float* normal) {
      const Held<QOR3DFaceGP> face(
          new QOR3DFaceGP(buffer.get(), triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, normal));
      face->SetAllocMode(QORBorrowArrays);
      const View view(*face);
      // The whole buffer is reported, 6 * 3 floats, whichever triangle the face names.
      EXPECT_EQ(view.vertexFloats, 18);
      return view.normalFloats;
    };
    // The first triangle has real normals, so all of the buffer's are reported: 9 or 18 floats.
    EXPECT_EQ(countFloats(first, nullptr), static_cast<int>(3 * normalCount));
    // Missing and zero normals count alike: the face reports none.
    EXPECT_EQ(countFloats(second, nullptr), 0);
    // A normal given to the face itself takes their place, with its three floats.
    EXPECT_EQ(countFloats(second, up), 3);
  }
}

TEST(QOR3DFaceGP, LeavesBorrowedArraysToTheirOwnerBesideOthers) {
  const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
  const int triangle[] = {0, 3, 6};
  // Each mode copies one kind of array and borrows the others. The borrowed ones lie on the stack,
  // so a face that freed them on release would crash.
  for (const char mode : {QORCopyPositions, QORCopyNormals, QORCopyTextureCoordinates}) {
    const Held<QOR3DFaceGP> face(new QOR3DFaceGP(points, 9, normals, 9, triangle, 1, nullptr, 0, nullptr,
                                                 nullptr, 0, nullptr, nullptr, 0, mode, nullptr, nullptr));
    EXPECT_EQ(View(*face).normalFloats, 9);
  }
}

TEST(QOR3DFaceGP, StreamsItsPartsWithLightData) {
  const Held<QOR3DFaceGP> face(MakeSquare());
  face->SetOrientation(3);
  for (const int version : {1101410, 1101430, 210042530}) {
    const Held<QOR3DFaceGP> copy(new QOR3DFaceGP);
    ASSERT_TRUE(Restore(*face, *copy, version)) << version;
    EXPECT_EQ(View(*copy).Triangles(), square) << version;
    EXPECT_EQ(copy->GetVertexBuffer()->GetNumberOfVertices(), 4u);
    // Streams older than 1101430 have no orientation, and the copy keeps 0.
    EXPECT_EQ(copy->GetOrientation(), version < 1101430 ? 0 : 3);
    EXPECT_FLOAT_EQ(copy->GetBoxDimensions()[0], 0.5f);
  }
  const Held<QOR3DFaceGP> bounds(new QOR3DFaceGP);
  // Without light data the stream is still read to its end, but it brings no vertices.
  EXPECT_TRUE(Restore(*face, *bounds, 210042530, false));
  EXPECT_EQ(bounds->GetVertexBuffer(), nullptr);
}

// The layout of old files: counts, then the arrays.
TEST(QOR3DFaceGP, ReadsArraysOfOldStreams) {
  constexpr int version = 1100600;
  // Writes one triangle by hand in the old order and reads it back. The last index is the one
  // thing that varies: 2 is the last of the three vertices, 3 lies beyond them.
  const auto read = [](int lastIndex) {
    QORStreamer writer;
    writer.SetCurrentVersion(version);
    writer.WriteInt(0);                                 // identifier
    for (int i = 0; i < 10; ++i) writer.WriteFloat(0);  // bounds
    // Nine floats of positions, nine of normals and one triangle.
    for (const int count : {9, 9, 1, 0, 0}) writer.WriteInt(count);
    writer.WriteChar(0x15);
    writer.WriteFloat(squarePoints, 9);
    writer.WriteChar(0);  // textures
    // Normals are stored as shorts, with 32767 standing for 1: every third value is z, so each
    // normal is (0, 0, 1).
    for (int i = 0; i < 9; ++i) writer.WriteShort(i % 3 == 2 ? 32767 : 0);
    // These are vertex numbers; the reader turns 0, 1, 2 into the positions 0, 3, 6.
    for (const int index : {0, 1, lastIndex}) writer.packc(index);
    writer.WriteChar(0);  // surface parameters
    QORStreamer reader(writer.GetBuffer(), writer.GetLength(), version);
    Held<QOR3DFaceGP> face(new QOR3DFaceGP);
    face->UnStream(reader);
    EXPECT_EQ(reader.IsCorrupted(), lastIndex > 2);
    return face;
  };
  const auto face = read(2);
  const View view(*face);
  EXPECT_EQ(view.Triangles(), (std::vector{0, 3, 6}));
  EXPECT_EQ(view.normalFloats, 9);
  EXPECT_NEAR(view.normals[2], 1, 1e-5f);
  // The bounds in the stream are zero, so this half length must have been computed from the
  // points.
  EXPECT_FLOAT_EQ(face->GetBoxDimensions()[0], 0.5f);

  // A vertex that isn't there.
  EXPECT_EQ(read(3)->GetNVert(), 0u);
}

TEST(QOR3DFaceGP, SurvivesTruncatedStreams) {
  const Held<QOR3DFaceGP> face(MakeSquare());
  QORStreamer writer;
  face->Stream(writer, 0);
  // Tries each length short of the full one, so a read that ends inside any value has to be
  // noticed.
  for (unsigned length = 0; length < writer.GetLength(); ++length) {
    QORStreamer reader(writer.GetBuffer(), length, writer.GetCurrentVersion());
    const Held<QOR3DFaceGP> copy(new QOR3DFaceGP);
    copy->UnStream(reader);
    EXPECT_TRUE(reader.IsCorrupted()) << length;
  }
}

TEST(QOR3DPlanarFaceGP, HasATagOfItsOwn) {
  const Held<QOR3DPlanarFaceGP> planar(new QOR3DPlanarFaceGP(squarePoints, 12, up, squareTriangles, 2,
                                                             nullptr, 0, nullptr, nullptr, 0, nullptr,
                                                             nullptr, 0, 0x15, nullptr, nullptr));
  const Held<QOR3DFaceGP> face(MakeSquare());
  QORStreamer a, b, empty;
  planar->Stream(a, 1);
  face->Stream(b, 1);
  ASSERT_EQ(a.GetLength(), b.GetLength());
  EXPECT_EQ(a.GetBuffer()[0], 81);
  EXPECT_EQ(b.GetBuffer()[0], 80);
  // After the tag both kinds write the same bytes.
  EXPECT_EQ(memcmp(a.GetBuffer() + 1, b.GetBuffer() + 1, a.GetLength() - 1), 0);
  const Held<QOR3DPlanarFaceGP> nothing(new QOR3DPlanarFaceGP);
  nothing->Stream(empty, 1);
  EXPECT_EQ(empty.GetLength(), 1u);
  // An empty face writes one byte in place of tag and content. The cast is needed where char is
  // signed, as 255 would read as -1.
  EXPECT_EQ(static_cast<unsigned char>(empty.GetBuffer()[0]), 255);
}

TEST(QOR3DEdgeGP, ReadsPositionsThroughItsFirstFace) {
  QOR3DFaceGP* const face = MakeSquare();
  const int indices[] = {0, 3, 6};
  const Held<QOR3DEdgeGP> edge(new QOR3DEdgeGP(face, nullptr, indices, 3));
  // The edge has its own reference, so the face stays valid for the reads below.
  face->Release();
  QOR3DBoundingGP *face1, *face2;
  const float* positions;
  const int* read;
  int count;
  edge->GetReadOnly(&face1, &face2, &positions, &read, &count);
  EXPECT_EQ(face1, face);
  ASSERT_EQ(count, 3);
  EXPECT_EQ(read[2], 6);
  // Position 3 is the x of the square's second point, (1, 0, 0).
  EXPECT_EQ(positions[3], 1);

  for (const int version : {1000400, 1000800, 1100600, 1100910, 1101410, 210042530}) {
    const Held<QOR3DEdgeGP> copy(new QOR3DEdgeGP);
    ASSERT_TRUE(Restore(*edge, *copy, version)) << version;
    // Indices alone are streamed; positions come back with the face set below.
    EXPECT_EQ(copy->GetVertexBuffer(), nullptr);
    copy->SetBoundingGPs(face, nullptr);
    copy->GetReadOnly(&face1, &face2, &positions, &read, &count);
    ASSERT_EQ(count, 3) << version;
    // Whatever form a version gives the indices, they come back as positions in the array.
    EXPECT_EQ(std::vector(read, read + 3), (std::vector{0, 3, 6})) << version;
  }
}

TEST(QOR3DEdgeGP, AsACellItLeadsToItsFacesAndKeepsThemAlive) {
  QOR3DFaceGP* const face = MakeSquare();
  face->SetZRWId(7);
  const int indices[] = {0, 3};
  auto* const edge = new QOR3DEdgeGP(face, nullptr, indices, 2);
  face->Release();
  void* found = nullptr;
  ASSERT_EQ(S_OK, edge->QueryInterface(IID_IVisSGCell, &found));
  // The reference from QueryInterface now keeps the edge alive.
  edge->Release();
  Held<IVisSGCell> cell(static_cast<IVisSGCell*>(found));

  void* state;
  IVisSGCell* next = nullptr;
  ASSERT_EQ(S_OK, cell->StartIteration(state));
  ASSERT_EQ(S_OK, cell->GetNext(state, next));
  // The second face is null, so the iteration ends after one. The failed call has to leave next as
  // it was, because it is used below.
  EXPECT_EQ(E_FAIL, cell->GetNext(state, next));
  // This releases the edge, and with it the edge's hold on the face. The face lives on through the
  // reference that GetNext gave.
  cell.reset(next);
  unsigned dimension = 0, id = 0;
  cell->GetDimension(dimension);
  cell->GetId(VisDataType_UInt32, &id);
  // Dimension 2 and id 7 belong to the face, which shows that the iteration left the edge.
  EXPECT_EQ(std::pair(2u, 7u), std::pair(dimension, id));
}

TEST(QOR3DEdgeGP, StreamsTangentsButNoParameters) {
  struct Edge : QOR3DEdgeGPWithCrvParams {
    using QOR3DEdgeGPWithCrvParams::QOR3DEdgeGPWithCrvParams;
    using QOR3DEdgeGPWithCrvParams::SetTangents;
  };
  const int indices[] = {0, 3};
  const float parameters[] = {0, 1}, tangents[] = {1, 0, 0, 0, 1, 0};
  const Held<Edge> edge(new Edge(nullptr, nullptr, indices, 2, parameters));
  // The cast picks the overload for floats. Null is refused with an error.
  EXPECT_EQ(edge->SetTangents(static_cast<const float*>(nullptr)), E_FAIL);
  EXPECT_EQ(edge->SetTangents(tangents), S_OK);
  const Held<Edge> copy(new Edge);
  ASSERT_TRUE(Restore(*edge, *copy, 210042530));
  const float* read;
  copy->GetTangentsReadOnly(&read);
  // Two points with three floats each.
  EXPECT_EQ(std::vector(read, read + 6), std::vector(tangents, tangents + 6));
  copy->GetCrvParamsReadOnly(&read);
  EXPECT_EQ(read, nullptr);
}

TEST(QOR3DEdgeGP, ForgetsTheValuesOfFormerPoints) {
  const int indices[] = {0, 3};
  const unsigned others[] = {0, 3, 6};
  const float parameters[] = {0, 1};
  const Held<QOR3DEdgeGPWithCrvParams> edge(
      new QOR3DEdgeGPWithCrvParams(nullptr, nullptr, indices, 2, parameters));
  constexpr unsigned WideIndices = 2;
  // The new primitive has three points but there are two parameters. Kept, they would be read past
  // their end, so they must go, even when the change comes through the base class.
  static_cast<QORGraphicPrimitive&>(*edge).SetVizPrimitive(new QORViz3DEdge(others, 3, WideIndices, 1), 0);
  const float* read;
  edge->GetCrvParamsReadOnly(&read);
  EXPECT_EQ(read, nullptr);
}
