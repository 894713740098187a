/*
 * Builds a small body of two faces and an edge and checks its rep, partly by asking it and partly
 * by drawing it on a Stage and reading pixels. Body sets up the buffer, the faces, their looks and
 * one level of detail and hands them to the rep, which holds them until Destroy. The tests that
 * draw take the rep off the viewpoint again before they check the pixels.
 */
#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>

#include "MeshTestSupport.h"
#include "graph/QORRepPath.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizExtendedPrimitiveSet.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "support/Stage.h"

namespace {

constexpr uint32_t Red = 0xCC0000FF, Green = 0x00AA00FF, Blue = 0x0000FFFF;
constexpr int CenterX = Stage::Width / 2, CenterY = Stage::Height / 2;

// Two squares side by side, the left one red and the smaller, the right one green, with an edge between them.
// The only level of detail is the left square in blue.
class Body {
 public:
  Body() {
    const float points[] = {-0.5f, -1, 0, 0, -1, 0, 0, 1, 0, -0.5f, 1, 0, 1, -1, 0, 1, 1, 0};
    // The corners are offsets into points, three times the vertex number: 3, 12, 15 are vertices
    // 1, 4 and 5. Both faces use vertices 1 and 2, between which the edge runs.
    const unsigned left[] = {0, 3, 6, 0, 6, 9}, right[] = {3, 12, 15, 3, 15, 6}, seam[] = {3, 6};
    const float up[] = {0, 0, 1};
    const auto makeFace = [&](const unsigned* corners) {
      return new QORViz3DFace(corners, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, up, 1, nullptr);
    };
    const Owned buffer(new QORViz3DFaceMutableVertexBuffer(6, 0, const_cast<float*>(points), nullptr, nullptr,
                                                           0, nullptr, nullptr, 0x15));
    const Owned first(makeFace(left)), second(makeFace(right));
    const Owned edge(new QORViz3DEdge(seam, 2, 2, 1));
    // These arrays come from malloc and are not freed here, as the sets take them over.
    auto** const faces = NewArray<QORVizPrimitive*>({first.get(), second.get()});
    auto** const edges = NewArray<QORVizPrimitive*>({edge.get()});
    const QORGraphicAttributeSet edgeLook = LineLook(Blue);
    auto** const sets = NewArray<QORVizPrimitiveSet*>(
        {new QORVizExtendedPrimitiveSet(
             2, faces, NewArray<QORGraphicAttributeSet>({FaceLook(Red), FaceLook(Green)}), QORVizFace, 0),
         new QORVizSimplePrimitiveSet(1, edges, &edgeLook, QORVizInternalSharpEdge, 0)});
    rep = QORVizVertexBufferRep::CreateRep(buffer.get(), 2, sets);
    rep->AddLOD(makeFace(left), 0.5f, FaceLook(Blue));
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
  }
  ~Body() { rep->Destroy(); }

  template <class T>
  static T* NewArray(std::initializer_list<T> values) {
    T* const array = static_cast<T*>(std::malloc(values.size() * sizeof(T)));
    std::ranges::copy(values, array);
    return array;
  }

  QORVizVertexBufferRep* rep;
};

}  // namespace

TEST(QORVizVertexBufferRep, DrawsItsSets) {
  const Body body;
  Stage stage;
  stage.Add(body.rep);
  stage.Draw();
  stage.GetViewpoint().RemoveRep(body.rep);
  EXPECT_EQ(stage.At(CenterX - 10, CenterY), Red);
  EXPECT_EQ(stage.At(CenterX + 20, CenterY), Green);
  // The edge runs through the middle and may fall on either of the two columns. Its value is lower
  // than that of both faces, so the minimum finds it; 7F is half of the blue FF.
  const uint32_t seam = std::min(stage.At(CenterX - 1, CenterY), stage.At(CenterX, CenterY));
  EXPECT_EQ(seam, 0x00007FFFu) << "sharp edges are darker than their colour";
}

TEST(QORVizVertexBufferRep, KnowsItsPrimitivesAndLevels) {
  const Body body;
  QORVizVertexBufferRep& rep = *body.rep;
  EXPECT_EQ(*rep.DominantAttribute(), FaceLook(Green)) << "that of the larger face";
  // Making room for merged primitives moves the attributes of the set, so the rep must give their
  // new address and not a remembered one.
  rep.GetSet(QORVizFace)->AllocateVBOPrimitives(1 << 16);
  EXPECT_EQ(rep.DominantAttribute(), rep.GetSet(QORVizFace)->GetGraphicAttributeSet(1)) << "they have moved";
  // Drawing indices run on from set to set: 0 and 1 are the faces, 2 is the edge.
  EXPECT_EQ(rep.RetrievePrimitiveFromDrawingIndex(1), rep.GetSet(QORVizFace)->GetPrimitive(1));
  EXPECT_EQ(rep.RetrievePrimitiveFromDrawingIndex(2), rep.GetSet(QORVizInternalSharpEdge)->GetPrimitive(0));
  EXPECT_EQ(rep.RetrievePrimitiveFromDrawingIndex(3), nullptr);
  EXPECT_EQ(rep.GetSet(QORVizWireEdge), nullptr);

  rep.SetSag(0.1f);
  // The rep and its levels have separate sags, and a level that does not exist gives 0.
  EXPECT_TRUE(rep.GetSag() == 0.1f && rep.LODSag(0) == 0.5f && rep.LODSag(1) == 0);
  EXPECT_TRUE(rep.GetFirstAvailableLOD() == 0 && rep.GetNbLODsUnStreamed() == 1);
  rep.AddLOD(nullptr, 1, {});
  EXPECT_EQ(rep.NumberOfLODs(), 1u);
}

// The two vertices that the faces share exist twice then, and each has the normal of its face.
TEST(QORVizVertexBufferRep, FlatFacesGetTheirOwnVertices) {
  const Body body;
  const float numbers[] = {0, 1, 2, 3, 4, 5};
  auto* const set = QORVisTextureCoordinateSet::Build(6, 1, numbers);
  set->SetIdentifier("Numbers");
  QORVizVertexBufferEditHelper edit;
  ASSERT_EQ(edit.Reset(body.rep->GetVertexBuffer(), body.rep), S_OK);
  ASSERT_EQ(edit.AddTextureCoordinateSet(set), S_OK);
  // Ends the edit before the rep changes its buffer itself.
  edit.Reset(nullptr, nullptr);
  // The second round shows that exploding again adds nothing: there are still 6 old vertices and 4
  // for each of the 2 faces.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(body.rep->Explode(), S_OK);
    const QORVizVertexBuffer& buffer = *body.rep->GetVertexBuffer();
    EXPECT_EQ(buffer.GetNumberOfVertices(), 6u + 8u);
    EXPECT_EQ(buffer.GetNormalsReadOnly()[3 * 13 + 2], 1);
    ASSERT_EQ(buffer.GetNumberOfExtraTextureCoordinateSets(), 1u);
    // The right face meets its vertices in the order 1, 4, 5, 2, so the last copy, 13, is one of
    // vertex 2 and carries its number.
    EXPECT_EQ(buffer.GetExtraTextureCoordinateSetConst(0)->GetCoordinates()[13], 2);
    for (unsigned face = 0; face < 2; ++face) {
      const auto& exploded = static_cast<QORViz3DFace&>(*body.rep->GetSet(QORVizFace)->GetPrimitive(face));
      EXPECT_TRUE(exploded.GetMinIndex() == 6 + 4 * face && exploded.GetMaxIndex() == 9 + 4 * face);
    }
  }
  Stage stage;
  stage.Add(body.rep);
  stage.Draw();
  stage.GetViewpoint().RemoveRep(body.rep);
  EXPECT_EQ(stage.At(CenterX + 20, CenterY), Green);
}

// Buffers that no face holds may be edited with any rep.
TEST(QORVizVertexBufferRep, KeepsItsVerticesWhenAnotherBufferIsEdited) {
  const Body body;
  const QORVizVertexBuffer* const own = body.rep->GetVertexBuffer();
  float points[3] = {};
  const Owned other(
      new QORViz3DFaceMutableVertexBuffer(1, 0, points, nullptr, nullptr, 0, nullptr, nullptr, 0x15));
  // The temporary helper ends its edit with this statement. The rep is passed along, but other is
  // not its buffer and must not become it.
  ASSERT_EQ(QORVizVertexBufferEditHelper().Reset(other.get(), body.rep), S_OK);
  EXPECT_EQ(body.rep->GetVertexBuffer(), own);
}
