/*
 * Checks how a primitive transaction copies vertices, normals, texture coordinates and indices out
 * of a graph, whatever form the primitive had. Reading puts one rep into a graph of its own, opens
 * a cursor on it and a primitive transaction on its first primitive, and closes both in the end.
 * One test walks over a face, an edge and a line; the other builds engine primitives with
 * MakeGroup and expects strips, loops and fans to arrive as separate lines or triangles.
 */
#include <gmock/gmock.h>

#include "Engine/VisCore.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransaction.h"
#include "scenegraph/QORSGReadOnlyTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "support/Held.h"
#include "support/Stage.h"

using testing::ElementsAre;

namespace {

using Indices = std::vector<uint32_t>;

// On the first primitive of a rep, which it takes over.
struct Reading {
  // The graph holds the rep through the new root, whose creation reference is given back once the
  // graph is attached. Positions end one below the count, so the count itself has to be refused.
  explicit Reading(QORRep* rep) {
    QORRep* const root = QOR3DBagRep::CreateRep();
    root->AddChild(rep);
    graph.AttachTo(root);
    root->Release();
    graph.CreateReadOnlyTransaction(cursor);
    cursor->MoveToChildRep(0);
    EXPECT_EQ(cursor->CreatePrimitiveReadOnlyTransaction(primitive, cursor->GetPrimitiveCount()),
              E_INVALIDARG);
    cursor->CreatePrimitiveReadOnlyTransaction(primitive, 0);
  }
  // Closes in reverse order of creation, while the graph, a member, still exists.
  ~Reading() {
    cursor->ClosePrimitiveTransaction(primitive);
    graph.CloseTransaction(cursor);
  }

  // Empty when it fails.
  template <class T>
  std::vector<T> Get(QORSGPrimitiveBufferType type) const {
    const unsigned size = primitive->GetBufferSize(type);
    std::vector<T> values(size / sizeof(T));
    // Sizes are in bytes. A buffer short by one byte must be refused; a size of 0 skips this
    // check.
    if (size > 0) {
      EXPECT_EQ(primitive->FillBuffer(values.data(), size - 1, type), E_FAIL);
    }
    return SUCCEEDED(primitive->FillBuffer(values.data(), size, type)) ? values : std::vector<T>();
  }
  std::string ID() const {
    QORUnicodeString id;
    primitive->GetPrimitiveID(id);
    return id.ConvertToChar();
  }

  QORSceneGraph graph;
  QORSGReadOnlyTransaction* cursor = nullptr;
  QORSGPrimitiveReadOnlyTransaction* primitive = nullptr;
};

TEST(PrimitiveTransaction, WalksAndCopiesFacesEdgesAndLines) {
  // The index lists hold offsets into the float array, three per point: 12, 6, 9 are the points 4,
  // 2 and 3.
  const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, 0, 2, 0}, normal[] = {0, 0, 1};
  const int triangle[] = {12, 6, 9}, strip[] = {0, 3, 6, 9, 12}, fan[] = {6, 0, 3, 9}, five = 5, four = 4;
  auto* const face = new QOR3DFaceGP(points, 15, normal, 3, triangle, 1, strip, 1, &five, fan, 1, &four, {},
                                     0, QORCopyArrays, {}, {});
  face->SetZRWId(42);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep(face, {});
  rep->AddGP(new QOR3DEdgeGP(face, nullptr, triangle, 2), {});
  rep->AddGP(new QOR3DLineGP(points, 3, QORCopyPoints, QORLineClosed), {});
  const Reading reading(rep);
  QORSGPrimitiveReadOnlyTransaction& primitive = *reading.primitive;

  EXPECT_EQ(primitive.MoveToPrevSibling(), E_FAIL);
  EXPECT_TRUE(primitive.IsCurrentAQOR3DFaceGP());
  EXPECT_EQ(reading.ID(), "rootrep/reps[0]/#42");
  EXPECT_THAT(reading.Get<float>(SGBufferVertices), testing::ElementsAreArray(points));
  // Triangles come first, then strips, then fans. The strip gives 0 1 2, then 1 3 2 with two
  // corners swapped to keep the winding, then 2 3 4. The fan around 2 gives 2 0 1 and 2 1 3.
  EXPECT_THAT(reading.Get<uint16_t>(SGBufferIndices16),
              ElementsAre(4, 2, 3, 0, 1, 2, 1, 3, 2, 2, 3, 4, 2, 0, 1, 2, 1, 3));
  EXPECT_THAT(reading.Get<float>(SGBufferNormals), ElementsAre(0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1));
  EXPECT_TRUE(reading.Get<float>(SGBufferTexCoords2D).empty());

  EXPECT_EQ(primitive.MoveToNextSibling(), S_OK);
  // The edge was made from the offsets 12 and 6, so it has points 4 and 2 alone.
  EXPECT_THAT(reading.Get<float>(SGBufferVertices), ElementsAre(0, 2, 0, 0, 1, 0));
  EXPECT_EQ(primitive.MoveToNextSibling(), S_OK);
  EXPECT_EQ(primitive.MoveToNextSibling(), E_FAIL);
  // The failed move leaves the cursor on the line, which has no id and is named by its position.
  EXPECT_EQ(reading.ID(), "rootrep/reps[0]/prims[2]");
  EXPECT_EQ(reading.Get<uint32_t>(SGBufferIndices32), (Indices{0, 1, 1, 2, 2, 0}));
}

// Each vertex i is (i, 0, 0) followed by the texture coordinates (i, 1).
template <class Index>
QORRep* MakeGroup(unsigned drawType, const std::vector<Index>& indices, unsigned vertexCount = 7) {
  VisCoreFactory* factory;
  VisCoreFactory::GetCoreFactory(factory);
  const auto makeBuffer = [&](const auto& values) {
    VisRawBuffer* buffer;
    factory->CreateCPUGPURawBuffer(values.size() * sizeof values[0], {}, {}, values.data(), &buffer);
    return Held<VisRawBuffer>(buffer);
  };
  std::vector<float> values;
  for (float i = 0; i < static_cast<float>(vertexCount); ++i) values.insert(values.end(), {i, 0, 0, i, 1});
  const auto buffer = makeBuffer(values);
  VisVerticesDescription* vertices;
  factory->CreateVerticesDescription(&vertices);
  constexpr auto PerVertex = VisVerticesDescriptionCardinality_PerVertex;
  // Five floats per vertex make a stride of 20 bytes; the texture coordinates start after three of
  // them, at 12.
  vertices->SetComponent(VisVertexComponent_Position, buffer.get(), vertexCount, 3, VisDataType_Float, 0,
                         PerVertex, 20);
  vertices->SetComponent(VisVertexComponent_TexCoord0, buffer.get(), vertexCount, 2, VisDataType_Float, 12,
                         PerVertex, 20);
  auto* const primitive = new VisPrimitive;
  // The temporary Held ends with the statement, so later use must rest on a reference of the
  // primitive's own.
  primitive->SetVerticesDescription(Held<VisVerticesDescription>(vertices).get());
  VisIndicesDescription* description = nullptr;
  // Without indices the description stays null, and the vertices are taken in their order.
  if (!indices.empty()) {
    factory->CreateIndicesDescription(&description);
    description->SetIndices(makeBuffer(indices).get(), indices.size(),
                            sizeof(Index) == 1 ? VisDataType_UInt8 : VisDataType_UInt32, 0);
  }
  primitive->StoreIndicesDescription(Held<VisIndicesDescription>(description).get(), drawType);
  VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep();
  group->AddVisPrimitive(primitive, *Held<VisAttribute>(new VisAttribute));
  return group;
}

TEST(PrimitiveTransaction, SeparatesWhatTheEngineConnects) {
  // 255, the highest value of a byte, is the restart index. Two in a row must not yield an empty
  // run, and the winding of a strip starts anew with 3 4 5.
  const std::vector<uint8_t> twoRuns{0, 1, 2, 255, 255, 3, 4, 5, 6};
  const std::pair<unsigned, Indices> cases[] = {
      {VisDrawType_LineStripRestart, {0, 1, 1, 2, 3, 4, 4, 5, 5, 6}},
      {VisDrawType_LineLoopRestart, {0, 1, 1, 2, 2, 0, 3, 4, 4, 5, 5, 6, 6, 3}},
      {VisDrawType_TriangleStripRestart, {0, 1, 2, 3, 4, 5, 4, 6, 5}},
      {VisDrawType_TriangleFanRestart, {0, 1, 2, 3, 4, 5, 3, 5, 6}}};
  for (const auto& [drawType, indices] : cases)
    EXPECT_EQ(Reading(MakeGroup(drawType, twoRuns)).Get<uint32_t>(SGBufferIndices32), indices) << drawType;

  const Reading plain(MakeGroup(VisDrawType_TriangleStrip, Indices(), 3));
  EXPECT_EQ(plain.Get<uint32_t>(SGBufferIndices32), (Indices{0, 1, 2}));
  EXPECT_THAT(plain.Get<float>(SGBufferVertices), ElementsAre(0, 0, 0, 1, 0, 0, 2, 0, 0));
  EXPECT_THAT(plain.Get<float>(SGBufferTexCoords3D), ElementsAre(0, 1, 0, 1, 1, 0, 2, 1, 0));

  // Index 65536 is one more than 16 bits can hold, so the 16-bit request must yield nothing rather
  // than a wrapped 0.
  const Reading large(MakeGroup(VisDrawType_Lines, Indices{0, 65536}, 65537));
  EXPECT_EQ(large.Get<uint32_t>(SGBufferIndices32), (Indices{0, 65536}));
  EXPECT_TRUE(large.Get<uint16_t>(SGBufferIndices16).empty());
}

}  // namespace
