/*
 * Checks how vertices are packed, unpacked, merged and edited while the shapes made from them stay
 * put. Many tests take the positions with Shape or Points first, perform one operation and
 * compare, since indices and buffers may change but the points they name may not. The edit helpers
 * work on a primitive from Reset until they end, so inner blocks finish an edit before its results
 * are checked. Who else holds a primitive or buffer decides whether it can be edited, which is why
 * references are counted closely.
 */
#include <cmath>
#include <gtest/gtest.h>

#include "Bodies.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizExplodeGeometry.h"
#include "mesh/QORVizGeometryStripper.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DEdgeGPEditHelper.h"
#include "primitives/QOR3DFaceGPEditHelper.h"
#include "primitives/QOR3DVolumeGP.h"

namespace {

using FaceEdit = QOR3DFaceGPEditHelper;

// Takes three floats for each vertex; normals need three and UV two for each, or may be null.
Held<QORVizVertexBuffer> MakeBuffer(const std::vector<float>& points, const float* normals = nullptr,
                                    const float* uv = nullptr) {
  const unsigned count = static_cast<unsigned>(points.size() / 3);
  return Held<QORVizVertexBuffer>(
      new QORVizOptimizedMutableVertexBuffer(count, count, points.data(), normals, nullptr, 0, uv, nullptr));
}

// Indices are offsets in floats, three for each triangle. Some callers pass a buffer from a
// temporary holder, so the face has to keep a reference of its own.
Held<QOR3DFaceGP> MakeTriangles(QORVizVertexBuffer* buffer, const std::vector<int>& offsets) {
  const int count = static_cast<int>(offsets.size() / 3);
  return Held<QOR3DFaceGP>(
      new QOR3DFaceGP(buffer, offsets.data(), count, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr));
}

// Makes a group for one buffer, with the face at the given priority and the edge always at 0.
void Queue(QORVizGeometryStripper& stripper, QOR3DFaceGP* face, QOR3DEdgeGP* edge = nullptr,
           unsigned priority = 0) {
  QORVizGeometryStripperPrimitiveGroup group;
  group.vertexBuffer = face->GetVertexBuffer();
  group.primitives.Append({face, priority});
  if (edge) group.primitives.Append({edge, 0});
  stripper.Queue(group);
}

TEST(EditMode, WeldsAndExplodesWithoutMovingAPoint) {
  const auto body = MakeBody();
  body->AddLOD(MakeFace(-1.5f, 3), nullptr, 1);
  // The volume refers to a face of the body, so that face has a second user when the mode changes.
  const Held<QOR3DVolumeGP> volume(new QOR3DVolumeGP);
  volume->AppendFace(body->GeomFace(0));
  // Taken before the volume is added, because Points can read only faces and edges. The volume
  // comes after the six elements compared here, and the level is compared apart because it has no
  // number among them.
  const auto shape = Shape(*body);
  const auto level = Points(body->LODFace(0));
  body->AddGeomElt(QORVolumeElement, QORHold(volume.get()).release(), nullptr);
  const auto isSame = [&] {
    for (size_t i = 0; i < shape.size(); ++i)
      EXPECT_EQ(Points(body->GetGeomElement(static_cast<int>(i))), shape[i]);
    return Points(body->LODFace(0)) == level;
  };

  ASSERT_EQ(body->SetEditMode(0), S_OK);
  EXPECT_TRUE(isSame());
  // Held once more to see later whether the body and its faces let it go.
  const Held<QORVizVertexBuffer> shared = QORHold(body->GetVertexBuffer());
  // Three squares in a row have 8 different corners, counted here in floats.
  EXPECT_EQ(body->GetNumberOfVertices(), 3 * 8);
  // The level is numbered on its own from 0 to 3 and not behind the corners of the body.
  EXPECT_EQ(QORVizRenumbering::GetIndices(*body->LODFace(0))->GetMaxIndex(), 3u);
  EXPECT_EQ(FaceEdit::IsEditionPossible(body->GeomFace(0), body.get()), GPEditRepNotInEditMode);
  EXPECT_EQ(QOR3DEdgeGPEditHelper::IsEditionPossible(body->GeomEdge(0), body.get()), GPEditRepNotInEditMode);

  ASSERT_EQ(body->SetEditMode(1), S_OK);
  EXPECT_TRUE(isSame());
  // Only the hold of the test is left, so no face, edge or volume still refers to the packed
  // buffer.
  EXPECT_EQ(shared->GetRefCount(), 1u);
  // The ordinary face gets its four normals back, and the planar one has none for its vertices.
  EXPECT_EQ(body->GeomFace(0)->GetVertexBuffer()->GetNumberOfNormals(), 4u);
  EXPECT_EQ(body->GeomFace(2)->GetVertexBuffer()->GetNumberOfNormals(), 0u);
  EXPECT_EQ(FaceEdit::IsEditionPossible(body->LODFace(0), body.get()), GPEditAllowed);
}

// The two ordinary squares use the six corners up to x = 0.5, which need normals. The planar one
// shares two of them and adds two at x = 1.5, which have none.
TEST(EditMode, LeavesNormalsOutWhereOnlyPlanarFacesLie) {
  const auto body = MakeBody();
  ASSERT_EQ(body->SetEditMode(0), S_OK);
  EXPECT_EQ(body->GetVertexBuffer()->GetNumberOfVertices(), 8u);
  EXPECT_EQ(body->GetVertexBuffer()->GetNumberOfNormals(), 6u);
}

// The last edge also lies in another rep, so its indices cannot be changed for this body alone. It
// comes after the other five elements, so whatever was done for them must not remain. Both
// directions are tried, and mode and shape have to be as before.
TEST(EditMode, FailsWholeWhenALaterPrimitiveCannotChange) {
  for (const int mode : {0, 1}) {
    const auto body = MakeBody();
    body->SetEditMode(!mode);
    const auto shape = Shape(*body);
    const Held<QORSurfacicRep> other(QORSurfacicRep::CreateRep());
    other->AddGeomEdge(QORHold(body->GeomEdge(2)).release());
    EXPECT_EQ(body->SetEditMode(mode), E_FAIL);
    EXPECT_EQ(body->EditMode(), !mode);
    EXPECT_EQ(Shape(*body), shape);
  }
}

// The face names its vertices backwards, so the new buffer, which follows the order of the face,
// turns vertex 299 into 0. The edge on vertices 2 and 3 then needs 297 and 296, which no longer
// fit into one byte.
TEST(ExplodeGeometry, WidensEdgesAndCarriesAllAttributes) {
  constexpr int Count = 300;
  std::vector<float> points(3 * Count);
  std::vector<int> offsets(Count);
  for (int i = 0; i < Count; ++i) points[3 * i] = static_cast<float>(i), offsets[i] = 3 * (Count - 1 - i);
  const auto buffer = MakeBuffer(points, points.data(), points.data());
  {
    // The helper ends with this block, so the edit is complete before the face is made from the
    // buffer.
    QORVizVertexBufferEditHelper edit;
    edit.Reset(buffer.get(), nullptr);
    auto* const set = QORVisTextureCoordinateSet::Build(Count, 3, points.data());
    set->SetIdentifier("Wear");
    edit.AddTextureCoordinateSet(set);
  }
  const auto face = MakeTriangles(buffer.get(), offsets);
  const Held<QOR3DEdgeGP> edge(MakeEdge(face.get()));
  // Makes the indices of the edge narrow, so that they have to be widened later.
  ASSERT_EQ(QORVizRenumbering::GetIndices(*edge)->CompressIndices(), 0u);
  const auto ends = Points(edge.get());
  QORVizEditModeList_ entry{QORVizRenumbering::GetIndices(*face), face.get(), 0, {}, buffer.get()};
  // An edge is renumbered together with its face only if the entry lists it.
  entry.edges.AppendItem(edge.get());
  QORVizPtrList<QORVizEditModeList_> entries;
  entries.AppendItem(&entry);
  ASSERT_EQ(QORVizExplodeGeometry(entries, buffer.get(), 0), S_OK);
  // The call has put a new buffer into the entry, and its reference belongs to the caller.
  const Held<QORVizVertexBuffer> own(entry.vertexBuffer);
  // The indices are new already, so the face must change to the new buffer before positions are
  // read through it or its edge.
  QORVizRenumbering::SetVertexBuffer(*face, *own, true);
  EXPECT_EQ(Points(edge.get()), ends);
  // The first new vertex is the old 299. Normals and the added set have three floats for each
  // vertex and give 299; UV has two, so its value comes from 2 * 299 = 598.
  EXPECT_EQ(own->GetNormalsReadOnly()[0], Count - 1);
  EXPECT_EQ(own->GetUVReadOnly()[0], points[2 * (Count - 1)]);
  EXPECT_EQ(own->GetTextureCoordinateSetConst("Wear")->GetCoordinates()[0], Count - 1);
}

// Two triangles meet in one corner, so 6 vertices become 5 if it is welded. A normal that differs
// by the smallest step of a float keeps them apart, and so does NaN, which does not equal itself.
// Where the second buffer alone has UV, only the first three vertices are merged.
TEST(GeometryStripper, WeldsOnlyWhatIsExactlyEqual) {
  const float up[] = {0, 0, 1, 0, 0, 1, 0, 0, 1}, uv[6] = {}, nan = std::nanf("");
  const float tilted[] = {0, 0, std::nextafter(1.f, 0.f), 0, 0, 1, 0, 0, 1};
  struct Case {
    float x;
    const float *normals, *uv;
    unsigned vertexCount;
  };
  // The second buffer with UV is left out.
  for (const Case& test :
       {Case{0, up, nullptr, 5}, {0, tilted, nullptr, 6}, {nan, up, nullptr, 6}, {0, up, uv, 3}}) {
    const auto first = MakeTriangles(MakeBuffer({test.x, 0, 0, 1, 0, 0, 0, 1, 0}, up).get(), {0, 3, 6});
    const auto second =
        MakeTriangles(MakeBuffer({test.x, 0, 0, -1, 0, 0, 0, -1, 0}, test.normals, test.uv).get(), {0, 3, 6});
    QORVizGeometryStripper stripper;
    Queue(stripper, first.get());
    Queue(stripper, second.get());
    const Held<QORVizVertexBuffer> merged(stripper.Process());
    EXPECT_EQ(merged->GetNumberOfVertices(), test.vertexCount);
    // The second triangle keeps its points in each case, also when it was left out and still has
    // its old buffer.
    EXPECT_EQ(Points(second.get())[3], -1);
  }
  // With nothing queued there is no buffer to return.
  EXPECT_EQ(QORVizGeometryStripper().Process(), nullptr);
}

TEST(GeometryStripper, TakesABodyAndLeavesOutWhatItCannotEdit) {
  const auto body = MakeBody();
  const auto shape = Shape(*body);
  // Keeps face 1 in edition during the whole test, so the stripper may not touch it.
  FaceEdit busy;
  ASSERT_EQ(busy.Reset(body->GeomFace(1), body.get()), S_OK);
  QORVizGeometryStripper stripper;
  for (const int i : {0, 1, 2, 0}) Queue(stripper, body->GeomFace(i), body->GeomEdge(i), i);
  // Of four groups two count: face 1 is being edited, and face 0 is there already when it comes
  // again.
  EXPECT_EQ(stripper.Size(), 2);
  const Held<QORVizVertexBuffer> merged(stripper.Process());
  EXPECT_EQ(Shape(*body), shape);
  EXPECT_TRUE(body->GeomFace(2)->GetVertexBuffer() == merged.get() &&
              body->GeomFace(1)->GetVertexBuffer() != merged.get());
  // Face 2 was queued after face 0 but has the higher priority, so it gets the first four
  // vertices.
  EXPECT_EQ(QORVizRenumbering::GetIndices(*body->GeomFace(2))->GetMaxIndex(), 3u);
}

// Raises the face to z = 7. The 12 floats show that the buffer has just its four vertices, so no
// other face is moved.
void Lift(FaceEdit& edit) {
  float* vertices;
  int floats;
  edit.GetVertices(&vertices, &floats);
  ASSERT_EQ(floats, 12);
  for (int i = 2; i < floats; i += 3) vertices[i] = 7;
}

// Else it is neither drawn nor picked where it has grown, and its outline keeps the colour of another face.
TEST(EditHelpers, TheBoundsAndTheDominantLookOfABodyFollow) {
  const auto body = MakeBody();
  // About 1.58, the distance from the middle to a corner at (1.5, 0.5).
  const float radius = body->GetBoundingElement().GetRadius();
  EXPECT_EQ(*body->DominantAttribute(), FaceLook(Red));
  {
    FaceEdit edit;
    ASSERT_EQ(edit.Reset(body->GeomFace(1), body.get()), S_OK);
    float* vertices;
    int floats;
    edit.GetVertices(&vertices, &floats);
    // One corner moves from x = -0.5 to -10.5. The body is then 12 wide, which needs a radius of
    // at least 6, and the green face has an area of 6 against 1 for each of the others.
    vertices[0] -= 10;
  }
  EXPECT_GT(body->GetBoundingElement().GetRadius(), radius + 3);
  EXPECT_EQ(*body->DominantAttribute(), FaceLook(Green));
  {
    QORVizVertexBufferEditHelper edit;
    ASSERT_EQ(edit.Reset(body->GeomFace(0)->GetVertexBuffer(), body.get()), S_OK);
    // This time the vertex buffer is edited and not the face. The corner of the red face goes to
    // -21.5, which makes its area 11 and the body 23 wide.
    edit.GetVertices()[0] -= 20;
  }
  EXPECT_GT(body->GetBoundingElement().GetRadius(), radius + 8);
  EXPECT_EQ(*body->DominantAttribute(), FaceLook(Red));
}

// The planar face and its edge belong to both bodies. Editing must replace them in the twin by
// duplicates and leave the body as it is, whether the face has a buffer of its own or shares one.
TEST(FaceEditHelper, ChangesOneOfTwoBodiesAndTakesItsEdgesAlong) {
  for (const bool sharesBuffer : {false, true}) {
    const auto body = MakeBody();
    // Packs the faces and then takes the buffer from the body, so that they still share it.
    if (sharesBuffer) body->SetEditMode(0), body->SetVertexBuffer(nullptr);
    const Held<QORSurfacicRep> twin(QORSurfacicRep::CreateRep());
    twin->AddGeomFace(QORHold(body->GeomFace(2)).release(), nullptr);
    twin->AddGeomEdge(QORHold(body->GeomEdge(2)).release());
    const auto shape = Shape(*body);
    {
      FaceEdit edit;
      // A plain Reset makes no duplicate and so refuses a face with two owners.
      EXPECT_EQ(edit.Reset(twin->GeomFace(0), twin.get()), E_FAIL);
      ASSERT_EQ(edit.ResetExtended(twin->GeomFace(0), twin.get(), FaceEdit::ReplaceByDuplicateIfMultiAggreg),
                S_OK);
      // The duplicates have the old points until they are edited; 2 is the face and 5 its edge.
      EXPECT_EQ(Shape(*twin), (std::vector{shape[2], shape[5]}));
      Lift(edit);
    }
    EXPECT_EQ(Shape(*body), shape);
    EXPECT_EQ(Points(twin->GeomEdge(0))[2], 7);
    EXPECT_STREQ(twin->GeomFace(0)->IsA(), "QOR3DPlanarFaceGP");
    // The box has to follow the lifted vertices, too.
    EXPECT_EQ(twin->GeomFace(0)->GetBoxCenter()[2], 7);
  }
}

// Both faces use the same vertices, and in a body the helper gives neither a copy. After the
// refusal it holds no face and can be used again.
TEST(FaceEditHelper, RefusesTheVerticesThatAFaceOfABodyShares) {
  const auto buffer = MakeBuffer({0, 0, 0, 1, 0, 0, 0, 1, 0});
  const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  for (int i = 0; i < 2; ++i) body->AddGeomFace(MakeTriangles(buffer.get(), {0, 3, 6}).release(), nullptr);
  FaceEdit edit;
  EXPECT_EQ(edit.ResetExtended(body->GeomFace(0), body.get(), FaceEdit::EnsureVBEditionPossible), E_FAIL);
  EXPECT_EQ(edit.GetFace(), nullptr);
  EXPECT_EQ(edit.Reset(body->GeomFace(0), body.get()), S_OK) << "its indices can be edited";
}

TEST(FaceEditHelper, GivesAFaceOfACustomRepItsOwnVertices) {
  auto body = MakeBody();
  body->SetEditMode(0);
  const Held<QOR3DCustomRep> rep(QOR3DCustomRep::CreateRep());
  for (int i = 0; i < 6; ++i) rep->AddGP(QORHold(body->GetGeomElement(i)).release(), {});
  // Now the custom rep alone owns the primitives, which still share the packed buffer.
  body.reset();
  auto shape = Shape(*rep);
  auto* const face = static_cast<QOR3DFaceGP*>(rep->GetGP(1));
  EXPECT_EQ(FaceEdit::IsEditionPossible(face, rep.get()), GPEditVertexBufferShared);
  FaceEdit edit;
  ASSERT_EQ(edit.ResetExtended(face, rep.get(), FaceEdit::EnsureVBEditionPossible), S_OK);
  // The face is already being edited by the first helper, so a second one is refused.
  EXPECT_EQ(FaceEdit().Reset(face, rep.get()), E_FAIL);
  Lift(edit);
  // Face 1 and its edge, number 4, move together; the other four elements, which shared the
  // buffer, must not.
  for (const int lifted : {1, 4}) {
    for (size_t i = 2; i < shape[lifted].size(); i += 3) shape[lifted][i] = 7;
  }
  EXPECT_EQ(Shape(*rep), shape);
}

TEST(FaceEditHelper, AdoptsBuffersAndIndices) {
  const Held<QOR3DFaceGP> face(MakeFace(0)), planar(MakeFace(0, 1, true));
  const QORViz3DFace* const indices = QORVizRenumbering::GetIndices(*face);
  FaceEdit edit;
  edit.Reset(face.get(), nullptr);
  // The buffer is still used by the planar face, so its contents cannot be taken away.
  EXPECT_EQ(edit.AdoptVertexBuffer(planar->GetVertexBuffer()), E_FAIL);
  const auto given = MakeBuffer(std::vector<float>(12, 5));
  ASSERT_EQ(edit.AdoptVertexBuffer(QORHold(given.get()).release()), S_OK);
  // The helper has released the reference it was given and moved the contents out, so the buffer
  // is left empty.
  EXPECT_TRUE(given->GetRefCount() == 1 && !given->HasVertices() && !given->IsInEdition());
  EXPECT_EQ(Points(face.get())[0], 5);
  ASSERT_EQ(edit.CopyVertexBuffer(planar->GetVertexBuffer()), S_OK);
  edit.CopyVizPrimitive(QORVizRenumbering::GetIndices(*planar));
  // The contents are copied into the existing index object, so pointers to it stay valid.
  EXPECT_EQ(QORVizRenumbering::GetIndices(*face), indices);
  EXPECT_EQ(Points(face.get()), Points(planar.get()));
  float* normal;
  int floats;
  edit.GetNormals(&normal, &floats);
  // A planar face has a single normal for the whole of it.
  EXPECT_TRUE(floats == 3 && normal[2] == 1);
}

// The curve lies in both bodies, so the twin gets a duplicate to edit. Its parameters have to come
// along with its indices.
TEST(EdgeEditHelper, CopiesASharedCurveWithItsParameters) {
  const auto body = MakeBody(), twin = MakeBody();
  const int ends[] = {0, 3};
  const float parameters[] = {2, 4};
  auto* const curve = new QOR3DEdgeGPWithCrvParams(body->GeomFace(0), nullptr, ends, 2, parameters);
  body->AddGeomEdge(curve);
  twin->AddGeomElt(QORWireEdge, QORHold(curve).release(), nullptr);
  const auto before = Points(curve);
  QOR3DEdgeGPEditHelper edit;
  ASSERT_EQ(edit.ResetExtended(curve, twin.get(), QOR3DEdgeGPEditHelper::ReplaceByDuplicateIfMultiAggreg),
            S_OK);
  EXPECT_EQ(edit.GetEdge(), twin->GeomElt(QORWireEdge, 0));
  QOR3DBoundingGP *first, *second;
  const float* positions;
  int *indices, count;
  float* own;
  edit.Get(first, second, positions, indices, count, own);
  ASSERT_TRUE(count == 2 && own && own[1] == 4);
  // Moves the end from vertex 1 to vertex 3, the last of the square, and only in the duplicate.
  indices[1] = 9;
  EXPECT_EQ(Points(curve), before);
  EXPECT_NE(Points(edit.GetEdge()), before);
  // Without indices there is nothing the parameters could belong to, so they go as well.
  edit.AdoptVizPrimitive(nullptr);
  edit.Get(first, second, positions, indices, count, own);
  EXPECT_TRUE(!indices && !own && count == 0);
}

}  // namespace
