// The streams themselves, single values, versions and identities of contexts.
#include <cstring>
#include <gtest/gtest.h>

#include "composites/QORCompMesh.h"
#include "composites/QORCompShading.h"
#include "serialization/CompositeStreams.h"
#include "serialization/QORCompSerializationSurrogateHelper.h"
#include "serialization/QORSGSerializationSurrogateTemplate.h"
#include "serialization/QORSGSerializationSurrogates.h"
#include "serialization/QORSGStreamDefaultImpl.h"
#include "serialization/QORSGStreamIO.h"
#include "stream/QORStreamer.h"
#include "support/TemporaryDirectory.h"

using namespace CompositeStreams;
using Helper = QORCompSerializationSurrogateHelper;

namespace {

// The count is one of floats, not of vertices: 3 makes a single vertex, and GetVerticesSize also
// answers in floats.
QORCompositeTPtr<QORCompMesh> MakeMesh(int floatCount) {
  const QORCompositeTPtr<QORCompMesh> mesh(new QORCompMeshDefaultImpl);
  const std::vector<float> vertices(static_cast<size_t>(floatCount), 1.5f);
  mesh->SetVerticesFromFloats(vertices.data(), floatCount);
  return mesh;
}

// Writes a value, rewinds and reads it into a fresh one. There is no context, so this suits values
// that hold no references to composites. Ending exactly at the length shows that the reader took
// as many bytes as the writer wrote.
template <class T>
T Copy(const T& value) {
  const QORCompStream::Ptr stream = MakeStream();
  T copy{};
  EXPECT_EQ(QORSGSerializationSurrogateTemplate<T>::Stream(nullptr, stream, value), S_OK);
  stream->SetCurrentPosition(0);
  EXPECT_EQ(QORSGSerializationSurrogateTemplate<T>::UnStream(nullptr, stream, copy), S_OK);
  EXPECT_EQ(stream->GetCurrentPosition(), stream->GetLength());
  return copy;
}

}  // namespace

// Both implementations have to pass the same steps. The streamer is declared outside the loop
// because the second stream works on it.
TEST(QORCompStream, OverwritesAppendsAndReadsWholeValuesOnly) {
  QORStreamer streamer;
  for (const QORCompStream::Ptr& stream :
       {MakeStream(), QORCompStream::Ptr(new QORSGStreamDefaultImpl(&streamer))}) {
    // The number is stored as the bytes 01 02. Writing 03 04 05 at position 1 replaces the 02 and
    // appends two bytes, which leaves 01 03 04 05, or 0x05040301 when read with the lowest byte
    // first.
    stream->WriteUInt16(0x0201);
    stream->SetCurrentPosition(1);
    stream->WriteData("\3\4\5", 3);
    EXPECT_EQ(stream->GetLength(), 4u);
    EXPECT_TRUE(FAILED(stream->SetCurrentPosition(5)));
    stream->SetCurrentPosition(0);
    uint32_t value;
    EXPECT_EQ(stream->ReadUInt32(value), S_OK);
    EXPECT_EQ(value, 0x05040301u);
    stream->SetCurrentPosition(1);
    // A length of 0 means up to the end. From position 1 that is three bytes, so the explicit
    // length of 3 below must give the same checksum.
    const uint32_t checksum = stream->ComputeChecksum(0);
    EXPECT_EQ(stream->GetCurrentPosition(), 4u);
    stream->SetCurrentPosition(1);
    EXPECT_EQ(stream->ComputeChecksum(3), checksum);
    uint32_t copied;
    const QORCompStream::Ptr copy = MakeStream();
    // The whole stream is copied, four bytes, although the position is no longer at its start.
    EXPECT_EQ(stream->DumpIntoStream(copy, copied), S_OK);
    EXPECT_EQ(copied, 4u);
    // Three bytes are left from here, too few for a 32-bit value. The read fails and must not move
    // the position, so a caller can still read something smaller.
    stream->SetCurrentPosition(1);
    EXPECT_TRUE(FAILED(stream->ReadUInt32(value)));
    EXPECT_EQ(stream->GetCurrentPosition(), 1u);
  }
}

TEST(SerializedValues, ComeBackAsTheyWere) {
  const std::vector<QORUnicodeString> texts = {"", "\xC3\xA9t\xC3\xA9", "x"};
  EXPECT_EQ(Copy(texts), texts);
  EXPECT_EQ(Copy(std::vector<QORSGRef>{{1, 2}, {3, 4}}), (std::vector<QORSGRef>{{1, 2}, {3, 4}}));
  using Vector = QORSG::QORSGGenVec4<double>;
  const std::map<QORUnicodeString, Vector> map = {{"b", {1, 2, 3, 4}}, {"a", {}}};
  EXPECT_EQ(Copy(map), map);
  // Vectors are compared with a tolerance that lies between 5e-14 and 2e-13, so the comparison of
  // the maps above is no stricter than that.
  EXPECT_TRUE(Vector(1) == Vector(1 + 5e-14) && Vector(1) != Vector(1 + 2e-13));
  // A null buffer comes back as an empty one and not as null, which is why the result can be used
  // directly.
  EXPECT_EQ(Copy(QORCompositeTPtr<QORIOBuffer>())->GetLength(), 0u);

  // An impossible count leaves the value alone.
  std::vector<double> numbers = {1, 2};
  // The count reads as 4294967295, with hardly any bytes behind it. It has to be refused before
  // the vector is resized, so the two numbers stay.
  const QORCompStream::Ptr stream = MakeStream({0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0});
  EXPECT_TRUE(
      FAILED(QORSGSerializationSurrogateTemplate<std::vector<double>>::UnStream(nullptr, stream, numbers)));
  EXPECT_EQ(numbers.size(), 2u);
}

TEST(SerializedValues, RefuseCompositesOfAnotherKind) {
  using Shading = QORCompositeTPtr<QORCompShading>;
  const QORCompStream::Ptr stream = MakeStream();
  const Context context = MakeContext(stream);
  // The mesh is written through the general pointer type, which accepts any composite. Only the
  // reader asks for a shading, and it must fail and leave its pointer null instead of casting the
  // mesh.
  QORSGSerializationSurrogateTemplate<CompositePtr>::Stream(context, stream, MakeMesh(3));
  stream->SetCurrentPosition(0);
  Shading shading;
  EXPECT_EQ(QORSGSerializationSurrogateTemplate<Shading>::UnStream(context, stream, shading), E_FAIL);
  EXPECT_FALSE(shading);
}

TEST(CompositeFile, IsRecoveredWhole) {
  const TemporaryDirectory directory;
  const QORUnicodeString path((directory.Path() + "/mesh.bin").c_str()), uri = "file://" + path;
  const auto mesh = MakeMesh(3000);
  EXPECT_EQ(Helper::DumpCompositeToFile(mesh, uri), S_OK);
  const CompositePtr read = Helper::RecoverCompositeFromFile(uri);
  ASSERT_TRUE(read);
  EXPECT_EQ(static_cast<QORCompMesh&>(*read).GetVerticesSize(), 3000);

  // Dumping null succeeds and replaces the mesh in the file, so nothing can be recovered from it
  // afterwards.
  EXPECT_EQ(Helper::DumpCompositeToFile(nullptr, uri), S_OK);
  EXPECT_FALSE(Helper::RecoverCompositeFromFile(uri));
  EXPECT_FALSE(Helper::RecoverCompositeFromFile("file:///nowhere/mesh.bin"));
  EXPECT_FALSE(Helper::RecoverCompositeFromFile(""));
  // No directory can be created below /proc, so this write fails even for a user with all rights.
  EXPECT_TRUE(FAILED(Helper::DumpCompositeToFile(mesh, "file:///proc/nowhere/mesh.bin")));
}

TEST(QORSGSerializationContext, RefusesNewerStreamsAndThoseOfAnotherOrigin) {
  const Bytes bytes = Write(MakeMesh(3));
  CompositePtr root;
  // Each offset is the lowest byte of one of the version numbers that fill the first 12 bytes.
  // Raising any of them by one makes the stream too new.
  for (const size_t part : {0u, 4u, 8u}) {
    Bytes newer = bytes;
    ++newer[part];
    EXPECT_EQ(Read(newer, root), E_FAIL);
  }
  Bytes newerSurrogate = bytes;
  // The list of surrogates starts at 30 and has entries of 20 bytes. Entry 6 thus starts at 150,
  // and its version follows the 2 bytes of the number and the 16 of the identifier, at 168.
  newerSurrogate[30 + 20 * 6 + 18] = 3;  // that of meshes
  EXPECT_EQ(Read(newerSurrogate, root), E_FAIL);

  // A context binds itself to the identity of the first stream it reads. The same bytes may come
  // again, but a stream from another writer has another identity and is refused.
  const Context context = MakeContext(nullptr);
  EXPECT_TRUE(SUCCEEDED(Read(context, bytes, root)));
  EXPECT_TRUE(SUCCEEDED(Read(context, bytes, root)));
  EXPECT_EQ(Read(context, Write(MakeMesh(3)), root), E_FAIL);
}

TEST(QORSGSerializationContext, ReadsOldLayoutsAndThenNewOnesAgain) {
  // Meshes of version 1 had no indices of normals.
  const Context writer = MakeContext(nullptr), reader = MakeContext(nullptr);
  QOROnStackBorrowPtr<QORCompChannel> channel;
  ASSERT_EQ(writer->BorrowChannel(QORCompMesh::Trait(), channel), S_OK);
  // The borrowed channel belongs to the writer's context, so its version decides the layout of the
  // next mesh. Both streams come from one writer because the reader would refuse a second origin.
  channel->SetSurrogateVersion(1);
  const Bytes older = Write(writer, MakeMesh(3));
  channel->SetSurrogateVersion(2);
  const Bytes newer = Write(writer, MakeMesh(6));
  CompositePtr root;
  EXPECT_TRUE(SUCCEEDED(Read(reader, older, root)));
  EXPECT_EQ(static_cast<QORCompMesh&>(*root).GetVerticesSize(), 3);
  // The reader must take the version from each header and not keep the 1 of the first stream. Six
  // floats instead of three show that the second mesh was really read.
  EXPECT_TRUE(SUCCEEDED(Read(reader, newer, root)));
  EXPECT_EQ(static_cast<QORCompMesh&>(*root).GetVerticesSize(), 6);
}

// Before version 4 the header named the kinds of composites, and before version 3 it had no versions of
// surrogates.
TEST(QORSGSerializationContext, ReadsTheHeadersOfAllVersions) {
  const QORCompositeTPtr<QORCompShading> shading(new QORCompShadingDefaultImpl);
  shading->SetDiffuseColor({1, 2, 3});
  const Bytes bytes = Write(shading);
  // The list begins after 12 bytes of versions, 16 of identity and 2 more, at 30. Ten entries of
  // 20 bytes, each with a number, an identifier and a version, end at 230.
  constexpr size_t begin = 12 + 16 + 2, entrySize = 2 + 16 + 2, end = begin + 10 * entrySize;
  for (const uint8_t version : {0, 1, 2, 3}) {
    Bytes older(bytes.begin(), bytes.begin() + begin);
    older[8] = version;
    for (size_t entry = begin; entry < end; entry += entrySize) {
      GUID guid;
      std::memcpy(&guid, &bytes[entry + 2], sizeof(guid));
      // Current headers name the surrogate, older ones the kind of composite it supports, so each
      // identifier is translated through the factory.
      guid = Factory()->GetSerializationSurrogateByGUID(guid)->GetSupportedTrait().GetTraitGUID();
      const auto* const kind = reinterpret_cast<const uint8_t*>(&guid);
      older.insert(older.end(), &bytes[entry], &bytes[entry + 2]);
      older.insert(older.end(), kind, kind + sizeof(guid));
      // Only version 3 has the version of the surrogate as well. In versions 0 to 2 an entry is 18
      // bytes long, and everything behind the list moves forward by 20 bytes in total.
      if (version == 3) older.insert(older.end(), &bytes[entry + 18], &bytes[entry + 20]);
    }
    older.insert(older.end(), bytes.begin() + end, bytes.end());
    const auto read = ReadAs<QORCompShading>(older);
    ASSERT_TRUE(read) << int{version};
    QORMathVectorf color;
    read->GetDiffuseColor(color);
    EXPECT_EQ(color.y, 2);
  }
}

TEST(QORSGSerializationContext, GivesFullChannelsAFurtherNumber) {
  const Context context = MakeContext(MakeStream());
  QOROnStackBorrowPtr<QORCompChannel> channel;
  context->BorrowChannel(QORCompMesh::Trait(), channel);
  CompositePtr last;
  // Reading a reference with the highest possible index uses up the channel, so the next mesh
  // finds no free index in it.
  EXPECT_EQ(context->UnStream({channel->GetChannelId(), 0xFFFFFFFF}, last), S_OK);
  const Bytes bytes = Write(context, MakeMesh(3));
  std::vector<uint16_t> ids;
  channel->GetChannelIds(ids);
  // The ten channels of the header have the numbers 0 to 9, with meshes at 6, so 10 is the next
  // free one. A new reader must find the mesh under it too.
  EXPECT_EQ(ids, (std::vector<uint16_t>{6, 10}));
  EXPECT_TRUE(ReadAs<QORCompMesh>(bytes));
}

TEST(QORSGSerializationContext, AdoptsTheNumbersOfAStream) {
  // The channels of tessellated-geometry files are numbered in another way than those of other streams.
  Context files;
  Factory()->GetSerializationContextForQMV(nullptr, files);
  const QORCompositeTPtr<QORCompPolyhedralFlags> flags(new QORCompPolyhedralFlagsDefaultImpl);
  Bytes bytes = Write(files, flags);
  // This kind of stream has no identity in its header, whereas an ordinary context expects 16
  // bytes after the versions. Any value will do, as the context has read nothing before.
  const Bytes identity(16, 7);
  bytes.insert(bytes.begin() + 12, identity.begin(), identity.end());
  const Context context = MakeContext(nullptr);
  CompositePtr root;
  ASSERT_TRUE(SUCCEEDED(Read(context, bytes, root)));
  EXPECT_EQ(root->GetTrait().GetTraitTag(), QORCompPolyhedralFlags::Trait().GetTraitTag());
  // Nobody else's number was lost.
  EXPECT_TRUE(ReadAs<QORSGProfiler>(Write(context, new QORSGProfilerDefaultImpl)));
}
