/*
 * Feeds one small triangle through the optimized, multi-texture and progressive vertex buffers,
 * the edit helper and the refinement level. The tests share the same positions, normals and turned
 * texture, so expected tangents and padded coordinates can be worked out by hand. Reference counts
 * carry part of the checking: they show when the edit helper has let go of a buffer and which
 * references a refinement level gives back.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "MeshTestSupport.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizMultiTextureVertexBuffer.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizProgressiveVertexBuffer.h"
#include "mesh/QORVizRefinementLevel.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORGPShareCountHandler.h"
#include "support/Stage.h"

namespace {

using testing::ElementsAre;
using Set = QORVisTextureCoordinateSet;
using Edit = QORVizVertexBufferEditHelper;

// A triangle in the plane z = 0 with its right angle at the origin; the three normals point along
// +z.
float positions[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
// The texture is turned by a quarter.
constexpr float Turned[] = {0, 0, 0, 1, -1, 0};
// Offsets count floats, not vertices: corner n starts at 3 * n.
constexpr unsigned Corners[] = {0, 3, 6};

// A null array becomes an empty vector, so an absent array fails an ElementsAre check instead of
// being read through null.
std::vector<float> Floats(const float* floats, size_t size) {
  return floats ? std::vector(floats, floats + size) : std::vector<float>();
}
QORViz3DFace* NewTriangle() {
  return new QORViz3DFace(Corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, nullptr);
}
QORVizOptimizedMutableVertexBuffer* NewOptimized() {
  return new QORVizOptimizedMutableVertexBuffer(3, 3, positions, normals, Turned, 2, Turned, nullptr);
}

TEST(QORVizOptimizedVertexBuffer, PadsTexturesAndKeepsThemWhenTangentsCome) {
  const Owned buffer(NewOptimized());
  // Positions and normals come first, 3 vertices * (3 + 3) floats = 18, and the coordinates follow
  // in the same block.
  EXPECT_EQ(buffer->GetUVReadOnly(), buffer->GetVerticesReadOnly() + 18);
  EXPECT_FALSE(buffer->HasTangents());
  ASSERT_EQ(buffer->ComputeTangentBinormal(Owned(NewTriangle()).get()), S_OK);
  // Offset 9 would be a fourth vertex and the buffer has three, so this call fails. The tangents
  // checked below are still those of the successful call before it.
  constexpr unsigned Beyond[] = {0, 3, 9};
  const Owned lost(
      new QORViz3DFace(Beyond, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, nullptr));
  EXPECT_EQ(buffer->ComputeTangentBinormal(lost.get()), E_FAIL);
  // In Turned, u equals -y and v equals x: u grows along (0, -1, 0), the tangent, and v along (1,
  // 0, 0), the binormal.
  EXPECT_THAT(Floats(buffer->GetTangentsReadOnly(), 3), ElementsAre(0, -1, 0));
  EXPECT_THAT(Floats(buffer->GetBinormalsReadOnly(), 3), ElementsAre(1, 0, 0));
  // Each pair has gained a third coordinate of 0, so (0, 1) reads back as (0, 1, 0).
  EXPECT_THAT(Floats(buffer->GetTexturesReadOnly(), 9), ElementsAre(0, 0, 0, 0, 1, 0, -1, 0, 0));
  EXPECT_EQ(buffer->GetTextureCoordinateSetConst(Set::s_DefaultTCSet)->GetCoordinates(),
            buffer->GetTexturesReadOnly());

  const Owned read(new QORVizOptimizedMutableVertexBuffer), swapped(new QORVizOptimizedMutableVertexBuffer);
  ASSERT_TRUE(PassThroughStream(*buffer, *read));
  swapped->Swap(read.get());
  EXPECT_FALSE(read->HasVertices() || read->HasTextures());
  // Three tangents take only 9 floats; comparing 27 also covers what is stored right behind them.
  EXPECT_EQ(Floats(swapped->GetTangentsReadOnly(), 27), Floats(buffer->GetTangentsReadOnly(), 27));
  EXPECT_EQ(Floats(swapped->GetVerticesReadOnly(), 24), Floats(buffer->GetVerticesReadOnly(), 24));
}

TEST(QORVizMultiTextureVertexBuffer, TakesItsFirstExtraSetForTextures) {
  const Owned buffer(
      new QORVizMultiTextureMutableVertexBuffer(3, 3, positions, normals, positions, 3, nullptr, nullptr, 0));
  EXPECT_EQ(buffer->GetTexturesReadOnly(), nullptr);
  Edit edit;
  ASSERT_EQ(edit.Reset(buffer.get(), nullptr), S_OK);
  EXPECT_EQ(edit.SetTextures(Turned, 2), E_NOTIMPL);
  Set* const set = Set::Build(3, 2, Turned);
  set->SetIdentifier(Set::s_ExternalTCSet0);
  ASSERT_EQ(edit.AddTextureCoordinateSet(set), S_OK);
  EXPECT_EQ(edit.GetTextures(), set->GetCoordinates());
  EXPECT_TRUE(edit.GetNumberOfTextures() == 3 && edit.GetNumberOfTextureCoordinates() == 2);
  EXPECT_FALSE(buffer->HasTextures());
  buffer->ComputeTangentBinormal(Owned(NewTriangle()).get());
  // This direction comes from the added set. Had the positions given to the constructor served as
  // coordinates, u would follow x and the tangent would be (1, 0, 0).
  EXPECT_THAT(Floats(buffer->GetTangentsReadOnly() + 6, 3), ElementsAre(0, -1, 0));
}

TEST(QORVizProgressiveVertexBuffer, GrowsPartByPart) {
  const Owned source(NewOptimized());
  QORStreamer writer;
  source->PartStreamHeader(writer);
  // Both bounds are included: 0 to 1 sends two vertices, 2 to 2 sends the last one, hence the 2
  // and then 3 arrived below.
  source->PartStream(writer, 0, 1);
  source->PartStream(writer, 2, 2);

  QORStreamer reader(writer.GetBuffer(), writer.GetLength(), writer.GetCurrentVersion());
  const Owned buffer(new QORVizProgressiveMutableVertexBuffer);
  buffer->PartUnStreamHeader(reader);
  EXPECT_TRUE(buffer->GetTotalNumberOfVertices() == 3 && buffer->HasUVInFile() && !buffer->HasVertices());
  // Declared outside the loop because the offsets have to carry over from one part to the next.
  unsigned vertexOffset = 0, normalOffset = 0;
  for (const unsigned arrived : {2, 3}) {
    unsigned vertexCount, normalCount;
    // The counts precede their part in the stream, so they must be read first.
    QORVizVertexBuffer::ReadNumberOfVerticesToUnstream(reader, vertexCount, normalCount);
    buffer->PartUnStream(reader, vertexOffset, normalOffset, vertexCount, normalCount);
    EXPECT_EQ(buffer->GetNumberOfUnstreamedVertices(), arrived);
  }
  EXPECT_EQ(Floats(buffer->GetVerticesReadOnly(), 9), Floats(positions, 9));
  EXPECT_EQ(Floats(buffer->GetTexturesReadOnly(), 9), Floats(source->GetTexturesReadOnly(), 9));
}

TEST(QORVizVertexBufferEditHelper, EditsOnlyWhatNobodyElseSees) {
  const Owned buffer(NewOptimized());
  Edit edit, second;
  ASSERT_EQ(edit.Reset(buffer.get(), nullptr), S_OK);
  EXPECT_EQ(Edit::IsEditionPossible(buffer.get(), nullptr), VBEditAlreadyInEdition);
  EXPECT_EQ(second.Reset(buffer.get(), nullptr), E_FAIL);
  EXPECT_EQ(second.GetVertices(), nullptr);
  // Resetting to null ends the edit and drops the helper's reference, which leaves only the one of
  // the test.
  edit.Reset(nullptr, nullptr);
  EXPECT_EQ(buffer->GetRefCount(), 1u);

  auto* const face = new QOR3DFaceGP(buffer.get(), NewTriangle());
  const Owned rep(MakeRep(face, {})), other(MakeSquare(0, 0, 0, 1, 0));
  // A null rep was enough while no face held the buffer; now the rep has to be named.
  EXPECT_EQ(Edit::IsEditionPossible(buffer.get(), nullptr), VBEditNoBufferOrRep);
  EXPECT_EQ(Edit::IsEditionPossible(buffer.get(), other.get()), VBEditNotInRep);
  EXPECT_EQ(Edit::IsEditionPossible(buffer.get(), rep.get()), VBEditAllowed);
  for (int i = 0; i < 2; ++i) QORGPShareCountHandler::IncreaseShareCount(*face);
  EXPECT_EQ(Edit::IsEditionPossible(buffer.get(), rep.get()), VBEditFaceShared);
  for (int i = 0; i < 2; ++i) QORGPShareCountHandler::DecreaseShareCount(*face);
  // The twin uses the same buffer from outside the rep, so the rep no longer accounts for each
  // user of it.
  const Owned twin(new QOR3DFaceGP(*face));
  EXPECT_EQ(Edit::IsEditionPossible(buffer.get(), rep.get()), VBEditShared);
}

TEST(QORVizRefinementLevel, CountsItsPrimitivesOrHandsThemOn) {
  const Owned face(NewTriangle()), other(NewTriangle());
  const Owned buffer(NewOptimized());
  {
    QORVizRefinementLevel level;
    level.SetVertexBuffer(buffer.get());
    level.AddPrimitive(QORVizFace, face.get());
    level.AddPrimitive(QORVizOtherGeom, other.get());
    level.AddPrimitive(QORVizIsopar, other.get());
    const QORVizRefinementLevel copy(level);
    EXPECT_TRUE(copy.GetFace(0) == face.get() && !copy.GetFace(1) && !copy.GetEdge(0));
    level.Clear(0);
    EXPECT_TRUE(level.GetNbFaces() == 0 && level.GetNbPrimitives(QORVizOtherGeom) == 1);
  }
  // Clear(0) emptied the list of faces without releasing them, so that reference passed to the
  // caller. Releasing it here leaves the one held by the test.
  EXPECT_EQ(face->Release(), 1u);
  EXPECT_TRUE(other->GetRefCount() == 1 && buffer->GetRefCount() == 1);
}

}  // namespace
