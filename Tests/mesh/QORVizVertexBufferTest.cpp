/*
 * Builds small vertex buffers from known numbers and checks that these survive copying, growing,
 * sharing, editing and streaming. Source supplies the caller's arrays, and NewBuffer either lends
 * them to a buffer (flags 0) or has them copied (0x15); some tests run both ways, as editing must
 * not write to a lent array. Buffer makes inherited calls public, Floats turns a pointer into a
 * vector that can be compared, and ExpectSame compares two buffers array by array. The later tests
 * cover packed parts, damaged streams and arrays left to the GPU.
 */
#include <gtest/gtest.h>
#include <numeric>

#include "MeshTestSupport.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORViz3DFaceVertexBufferGPUTessellation.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "stream/QORSGPlayRepData.h"

namespace {

using Set = QORVisTextureCoordinateSet;

class Buffer : public QORViz3DFaceMutableVertexBuffer {
 public:
  using QORViz3DFaceMutableVertexBuffer::AddTextureCoordinateSet;
  using QORViz3DFaceMutableVertexBuffer::Allocate;
  using QORViz3DFaceMutableVertexBuffer::Empty;
  using QORViz3DFaceMutableVertexBuffer::EnsureCapacity;
  using QORViz3DFaceMutableVertexBuffer::GetBinormals;
  using QORViz3DFaceMutableVertexBuffer::GetTangents;
  using QORViz3DFaceMutableVertexBuffer::GetTextures;
  using QORViz3DFaceMutableVertexBuffer::GetUV;
  using QORViz3DFaceMutableVertexBuffer::GetVertices;
  using QORViz3DFaceMutableVertexBuffer::QORViz3DFaceMutableVertexBuffer;
  using QORViz3DFaceMutableVertexBuffer::SetUV;
};

constexpr unsigned count = 4;

std::vector<float> Numbers(size_t size, float first) {
  std::vector<float> numbers(size);
  std::iota(numbers.begin(), numbers.end(), first);
  return numbers;
}
std::vector<float> Floats(const float* floats, size_t size) {
  // A missing array becomes an empty vector, so two missing arrays compare equal, while a missing
  // one differs from one full of zeros.
  return floats ? std::vector(floats, floats + size) : std::vector<float>();
}

// The arrays of a caller, with textures of one to three components.
struct Source {
  explicit Source(int dimension) : textureDimension(dimension), textures(Numbers(count * dimension, 50)) {}
  int textureDimension;
  // The numbers start at 0, 20, 50 and 80 and do not overlap, so an array in the wrong place
  // shows. A buffer made with flags 0 points into these vectors and must not outlive them.
  std::vector<float> vertices = Numbers(3 * count, 0), normals = Numbers(3 * count, 20), textures,
                     uv = Numbers(2 * count, 80);
  Buffer* NewBuffer(unsigned flags) {
    return new Buffer(count, count, vertices.data(), normals.data(), textures.data(), textureDimension,
                      uv.data(), nullptr, flags);
  }
};

Set* NewSet(const char* name, unsigned dimension) {
  Set* const set = Set::Build(count, dimension, Numbers(count * dimension, 7).data());
  set->SetIdentifier(name);
  return set;
}

TEST(QORVizVertexBuffer, UsesArraysInPlaceOrCopiesThem) {
  Source source(3);
  const Owned borrowing(source.NewBuffer(0));
  EXPECT_EQ(source.vertices.data(), borrowing->GetVerticesReadOnly());
  EXPECT_EQ(source.textures.data(), borrowing->GetTexturesReadOnly());
  EXPECT_EQ(source.uv.data(), borrowing->GetUVReadOnly());

  Source flat(2);
  const Owned without(flat.NewBuffer(0));
  // Textures are held with 3 components, so an array of 2 cannot be used in place and is left out;
  // a copy is padded with 0.
  EXPECT_FALSE(without->HasTextures());
  const Owned owning(flat.NewBuffer(0x15));
  EXPECT_EQ(flat.vertices, Floats(owning->GetVerticesReadOnly(), 3 * count));
  EXPECT_EQ(flat.normals, Floats(owning->GetNormalsReadOnly(), 3 * count));
  EXPECT_EQ(flat.uv, Floats(owning->GetUVReadOnly(), 2 * count));
  EXPECT_EQ((std::vector<float>{50, 51, 0, 52, 53, 0}), Floats(owning->GetTexturesReadOnly(), 6));
  // The buffer remembers that the caller had 2 components, though it keeps 3 in memory.
  EXPECT_EQ(2u, owning->GetNumberOfTextureCoordinatesInFile());
  EXPECT_EQ(3u, owning->GetNumberOfTextureCoordinates());
  // A vertex takes 12 bytes each for position, normal and padded texture and 8 for UV: 4 * 44 =
  // 176.
  EXPECT_EQ(count * (12 + 12 + 8 + 12), owning->GetSizeInBytes(0));
}

// What edits a buffer on the caller's arrays must leave those alone.
TEST(QORVizVertexBuffer, GrowsAndAllocatesInArraysOfItsOwn) {
  for (const unsigned flags : {0u, 0x15u}) {
    Source source(3);
    // A deep copy to compare with: a buffer with flags 0 uses the arrays of source itself, so they
    // could be changed through it.
    const Source original = source;
    const Owned buffer(source.NewBuffer(flags));
    EXPECT_EQ(S_OK, buffer->EnsureCapacity(2 * count, count, 1, 3, 1, 1));
    EXPECT_EQ(original.vertices, Floats(buffer->GetVerticesReadOnly(), 3 * count));
    EXPECT_EQ(original.normals, Floats(buffer->GetNormalsReadOnly(), 3 * count));
    EXPECT_EQ(original.textures, Floats(buffer->GetTexturesReadOnly(), 3 * count));
    EXPECT_EQ(original.uv, Floats(buffer->GetUVReadOnly(), 2 * count));
    EXPECT_EQ(2 * count, buffer->GetNumberOfTextures());
    {
      QORVizVertexBufferEditHelper edit;
      edit.Reset(buffer.get(), nullptr);
      // The textures come from the buffer's own array, which has to stay valid until it has been
      // read.
      EXPECT_EQ(S_OK, edit.SetTextures(edit.GetTextures(), 3));
    }
    EXPECT_EQ(original.textures, Floats(buffer->GetTexturesReadOnly(), 3 * count));

    // Both parts of the tangent frame stay what they are.
    std::ranges::copy(Numbers(6 * count, 1), buffer->GetTangents());
    std::ranges::copy(Numbers(6 * count, 100), buffer->GetBinormals());
    // Tangents and binormals share one array, the binormals behind. With 8 vertices they start at
    // float 24, with 12 at float 36, so growing has to move them and not just lengthen the array.
    EXPECT_EQ(S_OK, buffer->EnsureCapacity(3 * count, count, 1, 3, 1, 1));
    EXPECT_EQ(Numbers(6 * count, 1), Floats(buffer->GetTangentsReadOnly(), 6 * count));
    EXPECT_EQ(Numbers(6 * count, 100), Floats(buffer->GetBinormalsReadOnly(), 6 * count));
    EXPECT_EQ(buffer->GetTangentsReadOnly() + 9 * count, buffer->GetBinormalsReadOnly());

    // The last argument asks for zeroed memory, and the zeros before it drop the other arrays.
    EXPECT_EQ(S_OK, buffer->Allocate(2, 0, 0, 0, 0, 0, 1));
    EXPECT_EQ(std::vector<float>(6), Floats(buffer->GetVerticesReadOnly(), 6));
    EXPECT_FALSE(buffer->HasNormals() || buffer->HasTextures() || buffer->HasUV() || buffer->HasTangents());
    EXPECT_EQ(original.vertices, source.vertices);
    const Owned grown(new Buffer);
    EXPECT_EQ(S_OK, grown->EnsureCapacity(count, 0, 0, 0, 1, 0));
    // UV alone does not count as texture coordinates.
    EXPECT_EQ(0u, grown->GetNumberOfTextureCoordinates());
  }
}

TEST(QORVizVertexBuffer, SharesVectorsUntilItIsEdited) {
  Source source(3);
  const Owned borrowing(source.NewBuffer(0));
  // These arrays belong to the caller, who may change or free them, so the buffer cannot share
  // them.
  EXPECT_EQ(borrowing->ShareVectors(), nullptr);

  QORHolder<QORVizVertexBuffer> reader;
  // Checks whichever share reader holds at the moment. It can compare with source, as the edited
  // buffers have copies of their own.
  const auto expectOriginal = [&] {
    EXPECT_EQ(source.vertices, Floats(reader->GetVerticesReadOnly(), 3 * count));
    EXPECT_EQ(source.normals, Floats(reader->GetNormalsReadOnly(), 3 * count));
  };
  {
    const Owned buffer(source.NewBuffer(0x15));
    const float* const array = buffer->GetVerticesReadOnly();
    reader = buffer->ShareVectors();
    EXPECT_EQ(reader, buffer->ShareVectors());
    EXPECT_EQ(reader->GetVerticesReadOnly(), array);
    EXPECT_EQ(reader->GetNumberOfNormals(), count);
    // Without a reader the buffer can be written in place, with no copy.
    reader.reset();
    EXPECT_EQ(buffer->GetVertices(), array);

    reader = buffer->ShareVectors();
    // Writing parts the two: the buffer keeps its array, and the reader goes on with a copy of the
    // old values.
    buffer->GetVertices()[0] = 99;
    expectOriginal();
    EXPECT_EQ(buffer->GetVerticesReadOnly(), array);
    EXPECT_EQ(array[0], 99);
    EXPECT_EQ(source.normals, Floats(buffer->GetNormalsReadOnly(), 3 * count));

    // The first number is put back, so that a new share again equals source. Growing and
    // allocating, which come next, must leave the reader its values as well.
    buffer->GetVertices()[0] = source.vertices[0];
    reader = buffer->ShareVectors();
    EXPECT_EQ(S_OK, buffer->EnsureCapacity(2 * count, 2 * count, 0, 0, 0, 0));
    expectOriginal();
    reader = buffer->ShareVectors();
    EXPECT_EQ(S_OK, buffer->Allocate(1, 0, 0, 0, 0, 0, 1));
    expectOriginal();
  }
  const Owned buffer(source.NewBuffer(0x15));
  reader = buffer->ShareVectors();
  const Owned other(new Buffer);
  // The share belongs to the arrays and moves with them, so writing through other has to spare the
  // reader too.
  other->Swap(buffer.get());
  other->GetVertices()[0] = 99;
  expectOriginal();
  // The buffer dies at the end of this statement, and what the reader sees has to outlive it.
  reader = Owned<Buffer>(source.NewBuffer(0x15))->ShareVectors();
  expectOriginal();
}

TEST(QORVizVertexBuffer, ManagesNamedSets) {
  const Owned buffer(new Buffer);
  // A new buffer already has this set under its name, though without coordinates, and does not
  // count it as an extra one.
  const Set* const uv = buffer->GetTextureCoordinateSetConst(Set::s_LegacyUVSet);
  ASSERT_NE(nullptr, uv);
  EXPECT_FALSE(uv->HasCoordinates());
  EXPECT_EQ(0u, buffer->GetNumberOfExtraTextureCoordinateSets());

  Set* const extra = NewSet("ground", 1);
  // The buffer takes over the set, so nothing deletes it here; the same set cannot be added twice.
  EXPECT_EQ(S_OK, buffer->AddTextureCoordinateSet(extra));
  EXPECT_EQ(E_FAIL, buffer->AddTextureCoordinateSet(extra));
  EXPECT_EQ(E_INVALIDARG, buffer->AddTextureCoordinateSet(nullptr));
  const Set standard(Set::s_DefaultTCSet);
  EXPECT_EQ(E_FAIL, buffer->AddTextureCoordinateSet(&standard));
  EXPECT_EQ(extra, buffer->GetTextureCoordinateSetConst("ground"));
  EXPECT_EQ(extra, buffer->GetExtraTextureCoordinateSetConst(0));
  EXPECT_EQ(nullptr, buffer->GetExtraTextureCoordinateSetConst(1));

  buffer->Empty();
  EXPECT_EQ(nullptr, buffer->GetTextureCoordinateSetConst(Set::s_LegacyUVSet));
  EXPECT_EQ(E_FAIL, buffer->Allocate(count, 0, 0, 0, 1, 0, 0));
  EXPECT_EQ(S_OK, buffer->Allocate(count, 0, 0, 0, 1, 0, 0));
  EXPECT_TRUE(buffer->HasUV());
}

TEST(QORVizVertexBuffer, MapsTextures) {
  Source source(3);
  source.vertices = {0, 0, 0, 2, 0, 0, 0, 1, 0, 2, 1, 0};
  // The default mapping scales the extent of the vertices to the range 0 to 1: x is halved, y
  // stays, and z, which has no extent, gives 0.
  const std::vector<float> mapped = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0};
  const QORMappingOperator mapping;
  const Owned buffer(source.NewBuffer(0x15));
  EXPECT_EQ(S_OK, buffer->ComputeTextures(mapping, nullptr, nullptr));
  EXPECT_EQ(mapped, Floats(buffer->GetTexturesReadOnly(), 3 * count));
  // The named set does not exist yet and is made by the call.
  EXPECT_EQ(S_OK, buffer->ComputeTextures(mapping, "decal", nullptr, nullptr));
  EXPECT_EQ(mapped, Floats(buffer->GetTextureCoordinateSetConst("decal")->GetCoordinates(), 3 * count));

  const Owned borrowing(source.NewBuffer(0));
  EXPECT_EQ(E_FAIL, borrowing->ComputeTextures(mapping, "decal", nullptr, nullptr));
}

// Texture coordinates say where the tangents point.
// What a frame computes in their place has 3 components, and goes with its operator.
TEST(QORVizVertexBuffer, KeepsTheUVOfItsHostWhileOthersShow) {
  const QORHolder<QORVizVertexBuffer> buffer(new QORViz3DFaceMutableVertexBuffer);
  QORVizVertexBufferEditHelper edit;
  ASSERT_EQ(edit.Reset(buffer.get(), nullptr), S_OK);
  ASSERT_EQ(edit.Allocate(3, 0, 0, 0, 1, 0, 1), S_OK);
  const std::vector<float> first = {1, 2, 3, 4, 5, 6}, second = {6, 5, 4, 3, 2, 1};
  const auto getUV = [&] { return std::vector<float>(buffer->GetUVReadOnly(), buffer->GetUVReadOnly() + 6); };
  ASSERT_EQ(edit.SetUV(first.data()), S_OK);
  buffer->HandleHostTextures(QORHostTextures::SetAside);
  buffer->ComputeTextures(QORMappingOperator(), QORVisTextureCoordinateSet::s_LegacyUVSet, nullptr, nullptr);
  EXPECT_EQ(getUV(), first);
  // The host sets new values while its own are set aside. They have to replace those, so that the
  // second and not the first come back.
  ASSERT_EQ(edit.SetUV(second.data()), S_OK);
  buffer->HandleHostTextures(QORHostTextures::ComeBack);
  EXPECT_EQ(getUV(), second) << "set meanwhile";
}

TEST(QORVizVertexBuffer, ComputesTangents) {
  Source source(3);
  source.vertices = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0};
  // Here u grows with y and v with x: vertex 1 at (1, 0) has the texture (0, 1). The tangent
  // follows u and the binormal v, so they are (0, 1, 0) and (1, 0, 0).
  source.textures = {0, 0, 0, 0, 1, 0, 1, 0, 0, 1, 1, 0};
  const float normal[] = {0, 0, 1};
  const unsigned indices[] = {0, 3, 6, 9}, length = 4;
  const Owned face(
      new QORViz3DFace(nullptr, 0, indices, 1, &length, nullptr, 0, nullptr, normal, 0, nullptr));
  for (const unsigned flags : {0u, 0x15u}) {
    const Owned buffer(source.NewBuffer(flags));
    EXPECT_EQ(S_OK, buffer->ComputeTangentBinormal(face.get()));
    for (unsigned vertex = 0; vertex < count; ++vertex) {
      EXPECT_EQ((std::vector<float>{0, 1, 0}), Floats(buffer->GetTangentsReadOnly() + 3 * vertex, 3));
      EXPECT_EQ((std::vector<float>{1, 0, 0}), Floats(buffer->GetBinormalsReadOnly() + 3 * vertex, 3));
    }
  }

  // All at one place in the texture: the axes.
  source.textures.assign(3 * count, 5);
  const Owned flat(source.NewBuffer(0x15));
  flat->ComputeTangentBinormal(face.get());
  EXPECT_EQ((std::vector<float>{1, 0, 0}), Floats(flat->GetTangentsReadOnly(), 3));

  const Owned plain(new Buffer(count, 0, source.vertices.data(), nullptr, nullptr, 0, nullptr, nullptr, 1));
  // Without normals and textures there is nothing to compute from: the call still succeeds, but
  // makes no tangents.
  EXPECT_EQ(S_OK, plain->ComputeTangentBinormal(face.get()));
  EXPECT_FALSE(plain->HasTangents());
}

void ExpectSame(const QORVizVertexBuffer& a, const QORVizVertexBuffer& b) {
  // The counts come first and end the comparison when they differ, because they say how many
  // floats can be read from both buffers.
  ASSERT_EQ(a.GetNumberOfVertices(), b.GetNumberOfVertices());
  ASSERT_EQ(a.GetNumberOfNormals(), b.GetNumberOfNormals());
  const size_t floats = size_t{3} * a.GetNumberOfVertices();
  EXPECT_EQ(Floats(a.GetVerticesReadOnly(), floats), Floats(b.GetVerticesReadOnly(), floats));
  EXPECT_EQ(Floats(a.GetNormalsReadOnly(), floats), Floats(b.GetNormalsReadOnly(), floats));
  EXPECT_EQ(Floats(a.GetTexturesReadOnly(), floats), Floats(b.GetTexturesReadOnly(), floats));
  EXPECT_EQ(Floats(a.GetUVReadOnly(), floats / 3 * 2), Floats(b.GetUVReadOnly(), floats / 3 * 2));
  // 6 floats per vertex cover the tangents and the binormals behind them.
  EXPECT_EQ(Floats(a.GetTangentsReadOnly(), 2 * floats), Floats(b.GetTangentsReadOnly(), 2 * floats));
  ASSERT_EQ(a.GetNumberOfExtraTextureCoordinateSets(), b.GetNumberOfExtraTextureCoordinateSets());
  for (unsigned i = 0; i < a.GetNumberOfExtraTextureCoordinateSets(); ++i) {
    const Set& set = *a.GetExtraTextureCoordinateSetConst(i);
    const Set& other = *b.GetExtraTextureCoordinateSetConst(i);
    EXPECT_EQ(set.GetIdentifier(), other.GetIdentifier());
    ASSERT_EQ(set.GetDimension(), other.GetDimension());
    const size_t size = size_t{set.GetDimension()} * set.GetNumberOfVertices();
    EXPECT_EQ(Floats(set.GetCoordinates(), size), Floats(other.GetCoordinates(), size));
  }
}

TEST(QORVizVertexBuffer, PassesThroughCopiesAndStreams) {
  for (const int dimension : {1, 2, 3}) {
    Source source(dimension);
    const Owned buffer(source.NewBuffer(0x15));
    // Adds room for tangents without changing the number of vertices; the copy below then fills
    // tangents and binormals in one go.
    buffer->EnsureCapacity(count, count, 1, dimension, 1, 1);
    std::ranges::copy(Numbers(6 * count, 1), buffer->GetTangents());
    buffer->AddTextureCoordinateSet(NewSet(Set::s_ExternalTCSet0, 2));
    const Owned copy(new Buffer(*buffer));
    ExpectSame(*buffer, *copy);

    const Owned whole(new Buffer);
    EXPECT_TRUE(PassThroughStream<QORVizVertexBuffer>(*buffer, *whole));
    ExpectSame(*buffer, *whole);

    QORStreamer writer;
    buffer->PartStreamHeader(writer);
    // The bounds are inclusive: vertices 0 to 2, then 3 alone.
    buffer->PartStream(writer, 0, 2);
    buffer->PartStream(writer, 3, 3);
    QORStreamer reader(writer.GetBuffer(), writer.GetLength(), writer.GetCurrentVersion());
    const Owned parts(new Buffer);
    parts->PartUnStreamHeader(reader);
    unsigned vertices = 0, normals = 0, vertexCount, normalCount;
    for (int part = 0; part < 2; ++part) {
      QORVizVertexBuffer::ReadNumberOfVerticesToUnstream(reader, vertexCount, normalCount);
      // PartUnStream moves vertices and normals on by what it has read, so the second part lands
      // behind the first, at vertex 3.
      parts->PartUnStream(reader, vertices, normals, vertexCount, normalCount);
    }
    EXPECT_FALSE(reader.IsCorrupted());
    EXPECT_EQ(0u, reader.GetRemaining());
    ExpectSame(*buffer, *parts);
  }
}

TEST(QORVizVertexBuffer, PartsCanBePacked) {
  constexpr int vertexCount = 4;
  // x spans 65535, so one step of 16 bits is 1 and 7.4 may come back as 7. y spans 1, with steps
  // of about 1.5e-5, and z has no extent and must come back as exactly 5.
  const float positions[] = {0, 0, 5, 65535, 1, 5, 7, 0.25f, 5, 7.4f, 0.75f, 5};
  const float normals[] = {0, 0, 1, 0, 0, -1, 1, 0, 0, 0, 0.6f, 0.8f}, min[] = {0, 0, 5},
              max[] = {65535, 1, 5};
  const Owned buffer(new Buffer(vertexCount, vertexCount, const_cast<float*>(positions),
                                const_cast<float*>(normals), nullptr, 0, nullptr, nullptr, 0x15));
  for (const auto option : {QORSGPlayRepData::ShortNormals, QORSGPlayRepData::Normals}) {
    const Owned data(new QORSGPlayRepData);
    data->SetOption(QORSGPlayRepData::QuantisedPositions, true);
    data->SetOption(option, true);
    const int bytesPerNormal = option == QORSGPlayRepData::ShortNormals ? 2 : 3;
    QORStreamer writer;
    writer.SetSGExtendedData(data.get());
    writer.SetCurrentRepBoundingBox(min, max, 1);
    buffer->PartStreamHeader(writer);
    const unsigned headerSize = writer.GetLength();
    buffer->PartStream(writer, 0, vertexCount - 1);
    // A position takes 3 times 2 bytes and a normal 2 or 3; with 6 bytes besides, the four
    // vertices make 38 or 42.
    EXPECT_EQ(writer.GetLength() - headerSize, 2u + vertexCount * 6 + 4 + vertexCount * bytesPerNormal);

    QORStreamer reader(writer.GetBuffer(), writer.GetLength(), writer.GetCurrentVersion());
    // The reader needs the same options and box as the writer, since the packed numbers have a
    // meaning only within them.
    reader.SetSGExtendedData(data.get());
    reader.SetCurrentRepBoundingBox(min, max, 1);
    const Owned parts(new Buffer);
    parts->PartUnStreamHeader(reader);
    unsigned vertices = 0, normalOffset = 0, count, normalCount;
    QORVizVertexBuffer::ReadNumberOfVerticesToUnstream(reader, count, normalCount);
    parts->PartUnStream(reader, vertices, normalOffset, count, normalCount);
    EXPECT_TRUE(!reader.IsCorrupted() && reader.GetRemaining() == 0);
    const float steps[] = {1, 1e-5f, 0};
    for (int i = 0; i < 3 * vertexCount; ++i) {
      EXPECT_NEAR(parts->GetVerticesReadOnly()[i], positions[i], steps[i % 3] / 2) << i;
      EXPECT_NEAR(parts->GetNormalsReadOnly()[i], normals[i], 0.01) << i;
    }
  }
}

TEST(QORVizVertexBuffer, SurvivesDamagedStreams) {
  Source source(2);
  const Owned buffer(source.NewBuffer(0x15));
  buffer->AddTextureCoordinateSet(NewSet(Set::s_ExternalTCSet0, 2));
  QORStreamer writer;
  buffer->Stream(writer);
  const std::string bytes(writer.GetBuffer(), writer.GetLength());
  for (size_t place = 0; place < bytes.size(); ++place) {
    for (const char value : {'\0', '\x7F', '\xFF'}) {
      std::string damaged = bytes;
      damaged[place] = value;
      QORStreamer reader(damaged.data(), static_cast<unsigned>(damaged.size()), writer.GetCurrentVersion());
      const Owned read(new Buffer);
      read->UnStream(reader);
      // A changed byte may go unnoticed, and some values equal the old one, so only the size is
      // limited: a false count must not lead to more vertices than the stream has bytes.
      EXPECT_LE(read->GetNumberOfVertices(), damaged.size());
    }
    QORStreamer reader(bytes.data(), static_cast<unsigned>(place), writer.GetCurrentVersion());
    const Owned read(new Buffer);
    read->UnStream(reader);
    // Unlike a changed byte, an early end has to be noticed wherever it falls, even at 0 bytes.
    EXPECT_TRUE(reader.IsCorrupted());
  }
}

class GPUBuffer : public QORViz3DFaceMutableVertexBufferGPUTessellation {
 public:
  using QORViz3DFaceMutableVertexBufferGPUTessellation::Allocate;
  using QORViz3DFaceMutableVertexBufferGPUTessellation::EnsureCapacity;
  using QORViz3DFaceMutableVertexBufferGPUTessellation::GetBarTangent2;
};

TEST(QORVizVertexBuffer, LeavesItsArraysToTheGPU) {
  const Owned buffer(new GPUBuffer);
  buffer->Allocate(count, count, 0, 0, 0, 0, 1);
  std::ranges::copy(Numbers(3 * count, 1), buffer->GetBarTangent2());
  buffer->EnsureCapacity(2 * count, count, 0, 0, 0, 0);
  const Owned copy(new GPUBuffer(*buffer));
  EXPECT_EQ(Numbers(3 * count, 1), Floats(copy->GetBarTangent2ReadOnly(), 3 * count));
  unsigned released = 0;
  copy->EmptyVBO(released);
  EXPECT_TRUE(released && copy->GetIsEmpty());
  EXPECT_FALSE(copy->HasBarTangents() || copy->HasVertices());
  // The arrays are gone, but the number of vertices stays known.
  EXPECT_EQ(2 * count, copy->GetNumberOfVertices());

  const Owned plain(new Buffer(*buffer));
  plain->EmptyVBO(released);
  // released still holds the answer of the buffer before, so the plain one has to clear it itself;
  // it keeps its arrays.
  EXPECT_FALSE(released);
  EXPECT_TRUE(plain->HasVertices());
}

TEST(QORVizVertexBuffer, KeepsSharesAndFlagsApart) {
  const Owned buffer(new Buffer);
  buffer->IncreaseShareCount();
  buffer->SetRequestUpdateVBO(1);
  buffer->SetStorageID(9);
  EXPECT_EQ(1u, buffer->GetShareCount());
  EXPECT_TRUE(buffer->GetRequestUpdateVBO() && buffer->StorageIDisValid());
  const Owned copy(new Buffer(*buffer));
  // Shares and storage belong to one object, so a copy starts without them.
  EXPECT_FALSE(copy->GetShareCount() || copy->StorageIDisValid());
  buffer->SetRequestUpdateVBO(0);
  EXPECT_EQ(2u, buffer->AddRef());
  EXPECT_EQ(1u, buffer->Release());
  EXPECT_EQ(1u, buffer->GetShareCount());
}

}  // namespace
