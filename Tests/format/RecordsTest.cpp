// What a round trip doesn't show: the records field by field.
#include <gtest/gtest.h>

#include "FileScene.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMaterialApplication.h"
#include "mesh/QORViz3DLODFace.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "stream/QORSGData.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"

namespace {

// The bytes of the values, each as wide as its type; a string stands for its own.
template <class... Values>
std::string Bytes(const Values&... values) {
  // The comma fold runs from left to right, so the bytes stand in the order of the arguments and
  // an expected record reads like the stream.
  std::string bytes;
  const auto add = [&]<class T>(const T& value) {
    // A string needs its own branch: copying sizeof value bytes of a std::string would take its
    // internal pointer and length instead of its characters.
    if constexpr (std::is_same_v<T, std::string>) {
      bytes += value;
    } else {
      // The C++ type of each argument decides its width: 5 adds four bytes, short{7} two, 1.f four
      // and 0.5 eight. Dropping an f or a cast in an expected value therefore breaks the
      // comparison.
      bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
  };
  (add(values), ...);
  return bytes;
}

// One byte each.
std::string Small(std::initializer_list<unsigned char> values) {
  return {values.begin(), values.end()};
}

// Version and vertex count are set before the callback runs because both change what gets written,
// as the face records show. The count is checked again afterwards, so a record can't leave it
// altered for whatever follows in the same stream.
std::string Record(int version, int vertexCount, auto&& write) {
  QORStreamer streamer;
  streamer.SetCurrentVersion(version);
  streamer.SetNumberOfVertices(vertexCount);
  write(streamer);
  EXPECT_EQ(streamer.GetNumberOfVertices(), vertexCount);
  // The length is passed along because records contain zero bytes, at which a plain C string would
  // end.
  return {streamer.GetBuffer(), streamer.GetLength()};
}

constexpr int Newest = 210042530;

}  // namespace

// One rep is written in an old and in the newest version. The second material application and the
// layers 8 and 9 appear only in the newer record.
TEST(Records, OfRepsWithMaterials) {
  const Root root(QOR3DRep::CreateRep());
  auto& rep = static_cast<QOR3DRep&>(*root);
  rep.SetGraphicAttributeSet({0x01020304, 5});
  rep.SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(1, 2, 3), 4, 5));
  rep.SetZRWId(6);
  rep.SetLayerNumber(7);
  rep.SetNamingContext(2);
  // Both applications share this one material. The test gives up its own reference before anything
  // is written, so the applications have to keep the material alive.
  QORGraphicMaterial* const material = new QORGraphicMaterial;
  material->SetCoefficient(QORShininess, 0.125f);
  material->SetCoefficient(QORTransparency, 0.5f);
  rep.AddMaterialApplication(QORMaterialApplication(material, 2, 8));
  rep.AddMaterialApplication(QORMaterialApplication(material, 3, 9));
  material->Release();

  // The sphere is written radius first: 4 and 5, then its centre 1, 2, 3.
  const std::string start = Bytes(Small({0}), 0x01020304, 5, Small({1, 0}), 4.f, 5.f, 1.f, 2.f, 3.f);
  // Four bytes for the id 6, two for the layer 7 and one for the naming context 2.
  const std::string settings = Bytes(6, short{7}, Small({2}));
  const std::string lighting =
      Bytes(Small({0}), .7f, .7f, .7f, .5f, .5f, .5f, .8f, .8f, .8f, .125f, 1.f, 1.f, 1.f, .5f, 0.f);
  const std::string plane = Bytes(1.f, 0.f, 0.f, 0.f);
  const std::string texturing =
      Bytes(Small({0, 0, 1, 1, 5, 0, 0, 0, 0}), 1.f, 1.f, 1.f, plane, plane, plane, plane);
  const std::string placement = Bytes(Small({1}), 0.f, 0.f, 0.f, 1.f, Small({1, 0}));
  const auto write = [&](QORStreamer& streamer) { rep.Stream(streamer, 1); };
  EXPECT_EQ(Record(1101410, 0, write),
            Bytes(start, settings, Small({1, 1, 0}), lighting, texturing, Small({2})));
  // The second application names a material already in the stream, so lighting and texturing
  // aren't repeated; only its own values 3 and 9 and a placement follow.
  EXPECT_EQ(Record(Newest, 0, write), Bytes(start, 0, settings,  // not packed
                                            Small({1, 1, 0, 0}), lighting, Small({0}), texturing,
                                            Small({0, 2}),                      // the main application
                                            Small({1}), 8, placement,           // and its extension
                                            Small({1, 1, 0}), 3, 9, placement,  // a further one
                                            Small({0})));                       // no composites
}

TEST(Records, OfFaces) {
  // The indices are offsets into an array of coordinates, three to a vertex: 0, 3, 27 means the
  // vertices 0, 1 and 9, and the records hold those numbers.
  const unsigned triangle[] = {0, 3, 27}, strip[] = {0, 3, 6, 0}, length[] = {4};
  const Held<QORViz3DFace> empty(new QORViz3DFace),
      level(new QORViz3DLODFace(triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr)),
      face(new QORViz3DFace(nullptr, 0, strip, 1, length, nullptr, 0, nullptr, nullptr, 0, nullptr));
  const auto record = [](QORViz3DFace& written, int version, int vertexCount) {
    return Record(version, vertexCount, [&](QORStreamer& streamer) { written.Stream(streamer, 1); });
  };
  EXPECT_EQ(record(*empty, Newest, 3), Small({1, 0}));
  // The streamer has 300 vertices, yet each number takes one byte here. The header carries 10, one
  // more than the highest number, 9.
  EXPECT_EQ(record(*level, Newest, 300), Bytes(Small({4, 0, 10, 0x41, 1, 255}), 3, Small({0, 1, 9})));
  // With 300 vertices a number takes two bytes, the high one first: 0 0, 0 1, 0 2, 0 0. The strip
  // length 4 stays a single byte.
  EXPECT_EQ(record(*face, Newest, 300),
            Bytes(Small({1, 0x42, 1, 255}), 4, Small({4, 0, 0, 0, 1, 0, 2, 0, 0})));
  // Old versions write lengths like vertex numbers, and triangles where that can't be done.
  EXPECT_EQ(record(*face, 2100169, 300),
            Bytes(Small({1, 0x42, 1, 255}), 4, Small({0, 4, 0, 0, 0, 1, 0, 2, 0, 0})));
  // Among three vertices the length 4 is out of range for a vertex number. The strip 0, 1, 2, 0
  // becomes the triangles 0, 1, 2 and 1, 0, 2, the second one turned round to keep its side.
  EXPECT_EQ(record(*face, 2100169, 3), Bytes(Small({1, 1, 2, 255}), 6, Small({0, 1, 2, 1, 0, 2})));
}

TEST(Records, OfTypedValues) {
  QORSGData data, read;
  const auto write = [&](QORStreamer& streamer) { data.Stream(streamer); };
  EXPECT_EQ(Record(Newest, 0, write), Small({0}));
  // 33 is one more than fits a 32 bit word, so the record needs a second word.
  for (int i = 0; i < 33; ++i) data.AddBool(true, nullptr);
  unsigned index;
  data.AddInt(7, nullptr);
  data.AddInt(9, &index);
  data.AddDouble(0.5, nullptr);
  // The last of the 33 is the only one in the second word. Clearing it gives 0 there, while the
  // first word keeps all its bits and reads as -1.
  EXPECT_EQ(data.SetBool(32, false), S_OK);
  // Two integers were added, so index 2 is past the end and nothing is stored.
  EXPECT_EQ(data.SetInt(2, 5), E_FAIL);
  const std::string bytes = Record(Newest, 0, write);
  // The first byte has one bit for each kind present. Each kind then brings its count and its
  // values, and small integers such as 7 and 9 take one byte.
  EXPECT_EQ(bytes, Bytes(Small({1 | 8 | 64, 33}), -1, 0, Small({2, 7, 9, 1}), 0.5));

  // Reading replaces the earlier content, so this string must be gone afterwards.
  read.AddString("goes", nullptr);
  QORStreamer streamer(bytes.data(), static_cast<unsigned>(bytes.size()), Newest);
  read.UnStream(streamer);
  int value;
  QORUnicodeString text;
  EXPECT_TRUE(read.GetInt(index, value) == S_OK && value == 9 && read.GetString(0, text) == E_FAIL);
}

TEST(Records, PiecesMayWaitBesideTheirRep) {
  const FileScene scene;
  auto& body = Child<QORVizVertexBufferRep>(*scene.root, FileScene::BodyAgain);
  const std::string bytes =
      Record(Newest, 4, [&](QORStreamer& streamer) { body.StreamOtherSets(streamer, false, true, true); });
  EXPECT_EQ(bytes.substr(0, 12), Small({1, 1, QORVizBoundaryEdge, 1, 2, 5, 0, 1, 2, 3, 0, 0}));

  QORStreamer streamer(bytes.data(), static_cast<unsigned>(bytes.size()), Newest);
  // The vertex count isn't part of these bytes; the reader has to be told the same 4 that the
  // writer had.
  streamer.SetNumberOfVertices(4);
  _TemporarySwitchData data;
  body.UnStreamOtherSets(streamer, &data);
  // Given the switch data, the set read goes there and the rep keeps its three.
  EXPECT_EQ(body.GetNbSets(), 3u);
  ASSERT_EQ(data.setCount, 1u);
  EXPECT_EQ(data.sets[0]->GetGeomType(), QORVizBoundaryEdge);
  // The caller owns what was put aside: first the set itself, then the array, which is released
  // with free and not delete.
  data.sets[0]->Destroy();
  std::free(data.sets);
}

TEST(Records, GroupsKeepTheOrderOfTheirMaterials) {
  const Held<QORGraphicMaterial> a(new QORGraphicMaterial), b(new QORGraphicMaterial),
      hidden(new QORGraphicMaterial);
  b->SetCoefficient(QORShininess, 1);
  hidden->SetStreamable(false);
  QORGroupOfFacesWithMaterials group, read;
  EXPECT_FALSE(group.GetStreamable());
  // Layers come in as 3, 1, 2, 1. The list runs from the highest layer down, and of the two in
  // layer 1 the one added later stands first: a, hidden, b, a. The main application is the last of
  // them.
  for (const auto& [material, layer] : {std::pair{a.get(), 3}, {a.get(), 1}, {hidden.get(), 2}, {b.get(), 1}})
    group.AddMaterialApplication(QORMaterialApplication(material, 1, layer));
  EXPECT_EQ(group.GetMaterialApplication()->GetGraphicMaterial(), a.get());
  group.GetMaterialApplication()->SetMaterialInheritance(0);  // moves nothing

  const std::string bytes = Record(Newest, 0, [&](QORStreamer& streamer) { group.Stream(streamer); });
  QORStreamer streamer(bytes.data(), static_cast<unsigned>(bytes.size()), Newest);
  read.Unstream(streamer);
  const list<QORMaterialApplication>& all = read.GetListOfMaterialApplication();
  // The hidden material isn't streamable, so its application is left out and three of four return.
  ASSERT_EQ(all.Size(), 3);
  // A shared material comes back as one object, not as two equal ones.
  EXPECT_TRUE(all[0]->GetLayer() == 3 && all[0]->GetGraphicMaterial() == all[2]->GetGraphicMaterial());
  // Without the last entry the main application is b's in layer 1, not a's in layer 3.
  read.RemoveMaterialApplication(*all[2]);
  EXPECT_EQ(read.GetMaterialApplication()->GetGraphicMaterial()->GetCoefficient(QORShininess), 1);
}
