/*
 * Checks a face that keeps triangles, strips and fans in one packed block, with optional places
 * for a normal and a vertex buffer. TrianglesOf is the common yardstick: it unrolls the three
 * kinds into plain triangles, which must stay equal to mixedTriangles through changes of width,
 * form and stream. Reference counts are checked along the way, because copying, swapping and
 * emptying must leave the holders of a face and of its buffer in balance.
 */
#include <array>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "Engine/IVisSG.h"
#include "MeshTestSupport.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceTrianglesIterator.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"

namespace {

using View = QORViz3DFaceView;
using Triangle = std::array<unsigned, 3>;

const float normal[] = {0, 0, 1};

// Two triangles, a strip of 4 and a fan of 5 over vertices 0 to 15, in 8 bits.
QORViz3DFace* NewMixedFace(const float* faceNormal = nullptr, QORVizVertexBuffer* buffer = nullptr) {
  const uint8_t triangles[] = {0, 1, 2, 2, 1, 3}, strip[] = {4, 5, 6, 7}, fan[] = {10, 11, 12, 13, 15};
  const unsigned stripLength = 4, fanLength = 5;
  // The arrays are local, so the face has to copy them. The place for a buffer is asked for only
  // when there is a buffer.
  return new QORViz3DFace(triangles, 2, strip, 1, &stripLength, fan, 1, &fanLength, 0, faceNormal, 1,
                          buffer != nullptr, buffer);
}

std::vector<Triangle> TrianglesOf(const QORViz3DFace& face) {
  std::vector<Triangle> triangles;
  View view;
  face.GetView(view);
  view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) { triangles.push_back({a, b, c}); });
  return triangles;
}

// The second triangle of the strip 4 5 6 7 is 5 7 6, not 5 6 7, which keeps the orientation of the
// first. The fan turns around its first vertex, 10.
const std::vector<Triangle> mixedTriangles = {{0, 1, 2},    {2, 1, 3},    {4, 5, 6},   {5, 7, 6},
                                              {10, 11, 12}, {10, 12, 13}, {10, 13, 15}};

class Face : public QORViz3DFace {
 public:
  using QORViz3DFace::QORViz3DFace;
  using QORViz3DFace::ReserveVertexBufferSlot;
  using QORViz3DFace::Swap;
};

TEST(QORViz3DFace, PacksEverythingIntoOneBlock) {
  const Owned plain(NewMixedFace());
  EXPECT_EQ(43u, plain->GetSizeInBytes(0));
  const Owned buffer(new QORViz3DFaceMutableVertexBuffer);
  const Owned full(NewMixedFace(normal, buffer.get()));
  // The 20 bytes more match 12 for the three floats of the normal and 8 for a pointer.
  EXPECT_EQ(63u, full->GetSizeInBytes(0));
  EXPECT_EQ(2u, buffer->GetRefCount());

  for (const QORViz3DFace* face : {plain.get(), full.get()}) {
    EXPECT_EQ(mixedTriangles, TrianglesOf(*face));
    // GetNVert counts indices, 6 + 4 + 5, while GetMaxIndex gives the highest vertex number; here
    // both are 15.
    EXPECT_EQ(15u, face->GetNVert());
    EXPECT_EQ(15u, face->GetMaxIndex());
    EXPECT_EQ(0u, face->GetMinIndex());
  }
  EXPECT_EQ(nullptr, plain->GetNormalReadOnly());
  EXPECT_EQ(1, full->GetNormalReadOnly()[2]);
}

TEST(QORViz3DFace, KeepsItsTrianglesInEveryWidthAndForm) {
  const Owned buffer(new QORViz3DFaceMutableVertexBuffer);
  const Owned face(NewMixedFace(normal, buffer.get()));
  // 8 bits come last, so Unpack below starts from the narrowest width; the highest offset, 3 * 15
  // = 45, still fits.
  for (const unsigned type : {1, 2, 0}) {
    EXPECT_EQ(S_OK, face->ConvertIndicesTo(type, 1));
    EXPECT_EQ(type, face->GetIndexType());
    EXPECT_EQ(mixedTriangles, TrianglesOf(*face));
  }
  EXPECT_EQ(E_FAIL, face->ConvertIndicesTo(3, 0));
  face->Unpack();
  EXPECT_FALSE(face->IsPacked());
  EXPECT_EQ(mixedTriangles, TrianglesOf(*face));

  const unsigned *triangles, *strips, *stripLengths, *fans, *fanLengths;
  unsigned triangleCount, stripCount, fanCount;
  const float* readNormal;
  face->GetReadOnly(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths,
                    readNormal);
  EXPECT_EQ((std::vector<unsigned>{0, 3, 6, 6, 3, 9}), std::vector(triangles, triangles + 6));
  EXPECT_EQ(45u, fans[4]);
  EXPECT_EQ(5u, fanLengths[0]);
  EXPECT_EQ(1, readNormal[2]);
  EXPECT_EQ(buffer.get(), face->GetVertexBuffer());
  // The buffer still has two holders, the test and the face: the conversions neither lost nor
  // doubled the reference.
  EXPECT_EQ(2u, buffer->GetRefCount());
}

// Offsets need more bits than vertex numbers.
TEST(QORViz3DFace, WidensWhereItMust) {
  // 85 becomes the offset 255, the highest that 8 bits hold; 86 becomes 258 and forces 16 bits.
  const uint8_t low[] = {0, 1, 85}, high[] = {0, 1, 86};
  const Owned fits(
      new QORViz3DFace(low, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, 1, 0, nullptr));
  const Owned grows(
      new QORViz3DFace(high, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, 1, 0, nullptr));
  fits->Unpack();
  grows->Unpack();
  EXPECT_EQ(0u, fits->GetIndexType());
  EXPECT_EQ(1u, grows->GetIndexType());
  EXPECT_EQ((std::vector<Triangle>{{0, 1, 86}}), TrianglesOf(*grows));
  EXPECT_EQ(E_FAIL, grows->ConvertIndicesTo(0, 1));
  EXPECT_EQ(1u, grows->CompressIndices());

  const Owned face(NewMixedFace());
  QORViz3DFaceTrianglesIterator indices(face.get());
  indices.SetStripIndex(0, 300);
  EXPECT_EQ(1u, face->GetIndexType());
  // Index 14 counts through the three kinds in turn: after 6 triangle and 4 strip indices it is
  // the fifth of the fan. 300 widened the face to 16 bits, 70000 takes it to 32.
  indices.SetIndex(14, 70000);
  EXPECT_EQ(2u, face->GetIndexType());
  EXPECT_EQ(300u, indices.GetIndex(6));
  EXPECT_EQ(70000u, indices.GetFanIndex(4));
  // From here on the iterator speaks in offsets: vertex 300 reads as 900, and writing 21 stores
  // vertex 7.
  indices.SetVerticesIndicesAsPosInArray(1);
  EXPECT_EQ(900u, indices.GetStripIndex(0));
  indices.SetTriangleIndex(1, 21);
  indices.SetFanIndex(5, 1);  // out of range
  EXPECT_EQ(7u, face->GetNVert() - 8);
  EXPECT_EQ((Triangle{0, 7, 2}), TrianglesOf(*face)[0]);
}

TEST(QORViz3DFace, IsCountedByManyThreads) {
  const Owned face(new Face);
  {
    // The count can climb to 401 while the threads overlap. The jthreads join when the vector goes
    // at the end of this block, so the count checked after it is final.
    std::vector<std::jthread> users;
    for (int i = 0; i < 4; ++i) {
      users.emplace_back([&] {
        for (int round = 0; round < 1000; ++round) {
          for (int count = 0; count < 100; ++count) face->AddRef();
          for (int count = 0; count < 100; ++count) face->Release();
        }
      });
    }
  }
  EXPECT_EQ(1u, face->GetRefCount());
}

TEST(QORViz3DFace, CountsBeyondItsFewBits) {
  // Not Owned, because the test counts the references down itself and the last Release ends the
  // face.
  auto* const face = new Face;
  for (unsigned count = 2; count <= 300; ++count) ASSERT_EQ(count, face->AddRef());
  face->Empty();
  EXPECT_EQ(300u, face->GetRefCount());

  const Owned other(new Face);
  const uint8_t triangle[] = {0, 1, 2};
  const Owned filled(
      new Face(triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, 1, 0, nullptr));
  filled->AddRef();
  // Both counts stay with their objects: filled had 2 references and still has them after giving
  // its triangle away, so its Release returns 1.
  filled->Swap(other.get());
  EXPECT_EQ(1u, TrianglesOf(*other).size());
  EXPECT_EQ(1u, other->GetRefCount());
  EXPECT_EQ(1u, filled->Release());

  for (unsigned count = 299; count > 0; --count) ASSERT_EQ(count, face->Release());
  EXPECT_EQ(0u, face->Release());
}

TEST(QORViz3DFace, TakesABufferOnlyWhereItHasAPlace) {
  const Owned buffer(new QORViz3DFaceMutableVertexBuffer);
  const Owned face(new Face);
  face->SetVertexBuffer(buffer.get());
  EXPECT_EQ(nullptr, face->GetVertexBuffer());
  // Until a slot is reserved, SetVertexBuffer has no effect.
  face->ReserveVertexBufferSlot();
  face->SetVertexBuffer(buffer.get());
  // Setting the same buffer again must not count it twice.
  face->SetVertexBuffer(buffer.get());
  EXPECT_EQ(buffer.get(), face->GetVertexBuffer());
  EXPECT_EQ(2u, buffer->GetRefCount());
  {
    const Owned copy(static_cast<QORViz3DFace*>(face->Duplicate()));
    EXPECT_EQ(3u, buffer->GetRefCount());
  }
  EXPECT_EQ(2u, buffer->GetRefCount());
  face->SetVertexBuffer(nullptr);
  EXPECT_EQ(1u, buffer->GetRefCount());
}

TEST(QORViz3DFace, AnswersItsInterface) {
  const Owned face(NewMixedFace());
  void* out = nullptr;
  EXPECT_EQ(S_OK, face->QueryInterface(IID_IVisSG3DMesh, &out));
  EXPECT_EQ(face->GetIVisSG3DFace(), out);
  EXPECT_EQ(face.get(), face->GetIVisSG3DFace()->GetObject());
  // QueryInterface added a reference to the count that the face and its interface share; this
  // gives it back.
  EXPECT_EQ(1u, face->GetIVisSG3DFace()->Release());
  EXPECT_EQ(E_FAIL, face->QueryInterface(IID_IVisSG3DPoint, &out));
}

TEST(QORViz3DFace, PassesThroughStreams) {
  const struct {
    StreamMode mode;
    unsigned indexType;
  } cases[] = {{{.vertexCount = 16}, 2},
               {{.version = 1101410, .vertexCount = 16}, 2},
               {{.version = 2100000, .vertexCount = 3}, 2},  // runs too long for this width become triangles
               {{.narrow = true, .vertexCount = 16}, 0},
               {{.narrow = true, .vertexCount = 300}, 1},
               {{}, 2}};
  for (const auto& [mode, indexType] : cases) {
    SCOPED_TRACE(testing::Message() << mode.version << ", " << mode.vertexCount << " vertices");
    for (const float* faceNormal : {static_cast<const float*>(nullptr), normal}) {
      const Owned source(NewMixedFace(faceNormal));
      const Owned target(new QORViz3DFace);
      // The second reference shows that reading into a face in use leaves its count alone.
      target->AddRef();
      EXPECT_TRUE(PassThroughStream(*source, *target, mode));
      EXPECT_EQ(mixedTriangles, TrianglesOf(*target));
      // A narrow stream picks the width from the number of vertices, 16 or 300, and not from the
      // highest index, which is 15 both times.
      EXPECT_EQ(indexType, target->GetIndexType());
      EXPECT_EQ(mode.narrow, target->IsPacked());
      EXPECT_EQ(faceNormal != nullptr, target->GetNormalReadOnly() != nullptr);
      EXPECT_EQ(1u, target->Release());
    }
  }
}

TEST(QORViz3DFace, ReadsDamagedStreamsAsEmpty) {
  const Owned source(NewMixedFace(normal));
  QORStreamer writer;
  writer.SetNumberOfVertices(16);
  source->Stream(writer, 0);
  std::string bytes(writer.GetBuffer(), writer.GetLength());
  const auto readsEmpty = [](const std::string& damaged) {
    QORStreamer reader(damaged.data(), static_cast<unsigned>(damaged.size()), QORDescribeQmv::NewestVersion);
    reader.SetNumberOfVertices(16);
    const Owned face(new QORViz3DFace);
    face->UnStream(reader);
    return reader.IsCorrupted() && face->GetNVert() == 0;
  };
  // Cuts the stream at each length from 1 byte up; the reader must flag it, and the face must not
  // keep a part of what was read.
  for (size_t length = 1; length < bytes.size(); ++length) EXPECT_TRUE(readsEmpty(bytes.substr(0, length)));
  // Any other count of triangles, strips or fans contradicts the total.
  for (const size_t count : {1, 2, 3}) {
    std::string damaged = bytes;
    damaged[count] = 100;
    EXPECT_TRUE(readsEmpty(damaged)) << count;
  }
}

}  // namespace
