/*
 * Checks lines, indexed lines and markers: when a line counts as infinite, what goes into a
 * stream, who owns the points, and how edit helpers lock or replace a primitive. The two Points
 * overloads copy the read-only arrays, so values can be compared after a source has changed. The
 * editing tests put primitives into reps, because the number of reps that show a primitive decides
 * whether it may be edited in place.
 */
#include <gtest/gtest.h>
#include <vector>

#include "mesh/QORViz3DLine.h"
#include "primitives/PrimitiveSupport.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DIndexedLineGPIterator.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DLineGPEditHelper.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DMarkerGPEditHelper.h"
#include "reps/QOR3DCustomRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// The count is in points, so the array holds three times as many floats.
std::vector<float> Points(const QOR3DLineGP& line) {
  const float* points;
  int count, kind;
  line.GetReadOnly(&points, &count, &kind);
  return {points, points + 3 * count};
}

std::vector<float> Points(const QOR3DMarkerGP& marker) {
  const float* points;
  int count;
  QORSymbolType symbol;
  marker.GetReadOnly(&points, &count, &symbol);
  return {points, points + 3 * count};
}

const std::vector<float> three = {0, 0, 0, 1, 2, 3, 4, 5, 6};

}  // namespace

TEST(QOR3DLineGP, LongSegmentsAreInfinite) {
  // The two lengths stand on either side of the limit: 1000000 is infinite, 999999 is not. Both
  // are exact as floats.
  const float far[] = {0, 0, 0, 1e6f, 0, 0}, near[] = {0, 0, 0, 999999, 0, 0};
  const Held<QOR3DLineGP> infinite(new QOR3DLineGP(far, 2, 1, 1));
  const Held<QOR3DLineGP> finite(new QOR3DLineGP(near, 2, 1, 1));
  EXPECT_EQ(infinite->GetTessStatus(), TessInfinite);
  EXPECT_EQ(infinite->GetTessStatus(2), TessNone);
  EXPECT_EQ(finite->GetTessStatus(), TessNone);
}

TEST(QOR3DLineGP, StreamsAsAnIndexedLineDoes) {
  const unsigned indices[] = {0, 1, 2};
  const Held<QOR3DIndexedLineGP> closed(new QOR3DIndexedLineGP(three.data(), 3, 3, indices, 1, 2, 1));
  EXPECT_EQ(closed->GetLineType(), 1);
  const Held<QOR3DLineGP> line(new QOR3DLineGP);
  // The plain line reads what the indexed one wrote.
  ASSERT_TRUE(Restore(*closed, *line, 210042530));
  std::vector<float> expected = three;
  // A plain line has no closing flag to rely on here, so the first point is repeated at the end:
  // three points become four.
  expected.insert(expected.end(), {0, 0, 0});
  EXPECT_EQ(Points(*line), expected);

  const Held<QOR3DPolylineGP> polyline(new QOR3DPolylineGP(three.data(), 3, 0));
  for (const int version : {210042420, 210042430}) {
    QORStreamer writer;
    writer.SetCurrentVersion(version);
    polyline->Stream(writer, 1);
    // The tag changes between these two versions, so older readers still get the one they know.
    EXPECT_EQ(writer.GetBuffer()[0], version == 210042430 ? 'S' : 'R');
  }
}

TEST(QOR3DIndexedLineGPIterator, ReadsBothKindsOfIndices) {
  // Both arrays name the first and third points: a position is three times the number, as a point
  // has three floats.
  const unsigned numbers[] = {0, 2}, positions[] = {0, 6};
  for (const bool packed : {true, false}) {
    const Held<QOR3DIndexedLineGP> line(
        new QOR3DIndexedLineGP(three.data(), 3, 2, packed ? numbers : positions, packed, 1, 0));
    QOR3DIndexedLineGPIterator iterator(line.get());
    EXPECT_EQ(iterator.GetIndex(1), 2u);
    // Switches what the iterator returns, not what the line stores: 2 becomes 6 whichever kind was
    // given.
    iterator.SetVerticesIndicesAsPosInArray(1);
    EXPECT_EQ(iterator.GetIndex(1), 6u);
    // Past the last of the two entries the iterator starts again at the first.
    EXPECT_EQ(iterator.GetIndex(2), 0u);
  }
}

TEST(QOR3DMarkerGP, OnePointIsItsOwn) {
  float point[] = {1, 2, 3};
  const Held<QOR3DMarkerGP> one(new QOR3DMarkerGP(point, 1, STAR, 0));
  // The marker was told not to copy, yet a single point is kept by value, so this change must not
  // reach it.
  point[0] = 9;
  EXPECT_EQ(Points(*one), (std::vector<float>{1, 2, 3}));
  const Held<QOR3DMarkerGP> several(new QOR3DMarkerGP(three.data(), 3, DOT, 1));
  for (QOR3DMarkerGP* const marker : {one.get(), several.get()}) {
    const Held<QOR3DMarkerGP> copy(new QOR3DMarkerGP);
    ASSERT_TRUE(Restore(*marker, *copy, 210042530));
    EXPECT_EQ(Points(*copy), Points(*marker));
    EXPECT_EQ(copy->GetSymbolType(), marker->GetSymbolType());
  }
  // From one point to several and back.
  const Held<QOR3DMarkerGP> changing(new QOR3DMarkerGP(*one));
  int owned;
  // The marker has to leave its own single point for a shared array here, and go back to one
  // below.
  changing->SetVizPrimitive(several->GetVizPrimitive(owned), 0);
  EXPECT_EQ(Points(*changing), three);
  changing->SetVizPrimitive(one->GetVizPrimitive(owned), 0);
  EXPECT_EQ(Points(*changing), (std::vector<float>{1, 2, 3}));
}

TEST(EditHelper, MarksWhatItHolds) {
  const Held<QOR3DLineGP> line(new QOR3DLineGP(three.data(), 3, 1, 1));
  QOR3DLineGPEditHelper helper;
  ASSERT_EQ(helper.Reset(line.get(), nullptr), S_OK);
  // The line is now marked, so a second edit is refused until the helper lets go.
  EXPECT_EQ(QOR3DLineGPEditHelper::IsEditionPossible(line.get(), nullptr), GPEditAlreadyInEdition);
  // The line shows the new primitive at once: its second and third points.
  helper.AdoptVizPrimitive(new QORViz3DLine(three.data() + 3, 2, 1, 1, 0));
  EXPECT_EQ(Points(*line), std::vector(three.begin() + 3, three.end()));
  EXPECT_EQ(helper.Reset(nullptr, nullptr), S_OK);
  EXPECT_FALSE(line->IsInEdition());
}

TEST(EditHelper, FindsTheWiresAndPointsOfABody) {
  QOR3DLineGP* const wire = new QOR3DLineGP(three.data(), 3, 1, 1);
  QOR3DLineGP* const other = new QOR3DLineGP(three.data(), 3, 1, 1);
  QOR3DMarkerGP* const point = new QOR3DMarkerGP(three.data(), 1, CROSS, 1);
  QORSurfacicRep *const body = QORSurfacicRep::CreateRep(), *const twin = QORSurfacicRep::CreateRep();
  body->AddGeomElt(QORWireEdge, wire, nullptr);
  body->AddGeomElt(QOROtherElement, other, nullptr);
  body->AddGeomElt(QORFreePoint, point, nullptr);
  EXPECT_EQ(QOR3DLineGPEditHelper::IsEditionPossible(wire, body), GPEditAllowed);
  EXPECT_EQ(QOR3DMarkerGPEditHelper::IsEditionPossible(point, body), GPEditAllowed);
  // Being in the rep isn't enough: this line was added as another kind of element than a wire, and
  // isn't found.
  EXPECT_EQ(QOR3DLineGPEditHelper::IsEditionPossible(other, body), GPEditNotInRep);
  EXPECT_EQ(QOR3DLineGPEditHelper::IsEditionPossible(wire, twin), GPEditNotInRep);

  // Each rep takes over one reference, so the second rep needs one more.
  wire->AddRef();
  twin->AddGeomElt(QORBoundaryEdge, wire, nullptr);
  EXPECT_EQ(QOR3DLineGPEditHelper::IsEditionPossible(wire, body), GPEditSharedByReps);
  QOR3DLineGPEditHelper helper;
  ASSERT_EQ(helper.ResetExtended(wire, body, QOR3DLineGPEditHelper::ReplaceByDuplicateIfMultiAggreg), S_OK);
  EXPECT_TRUE(body->GeomElt(QORWireEdge, 0)->IsInEdition());
  // The body now holds a duplicate, which leaves the wire to the twin alone and so free to edit.
  EXPECT_EQ(QOR3DLineGPEditHelper::IsEditionPossible(wire, twin), GPEditAllowed);
  body->Destroy();
  twin->Destroy();
}

// Two reps show one line. The edit through one of them leaves the other as it was.
TEST(EditHelper, ReplacesWhatRepsShare) {
  // The derived type with parameters shows whether the duplicate keeps more than the points.
  QOR3DLineGP* const line = new QOR3DLineGPWithCrvParams(three.data(), 3, 1, 1, three.data());
  line->AddRef();
  QOR3DCustomRep* const first = QOR3DCustomRep::CreateRep(line, {});
  QOR3DCustomRep* const second = QOR3DCustomRep::CreateRep(line, {});
  {
    QOR3DLineGPEditHelper helper;
    // A plain reset doesn't replace anything, so it fails on a line that two reps show.
    EXPECT_EQ(helper.Reset(line, first), E_FAIL);
    ASSERT_EQ(helper.ResetExtended(line, first, QOR3DLineGPEditHelper::ReplaceByDuplicateIfMultiAggreg),
              S_OK);
    float* points;
    int count, kind;
    helper.Get(points, count, kind);
    // This writes into the duplicate: the first rep then reads 42, while the shared line keeps its
    // 0.
    points[0] = 42;
    EXPECT_NE(helper.GetLineWParams(), nullptr);
  }
  EXPECT_EQ(second->GetGP(0), line);
  ASSERT_NE(first->GetGP(0), line);
  EXPECT_EQ(Points(*line)[0], 0);
  EXPECT_EQ(Points(static_cast<QOR3DLineGP&>(*first->GetGP(0)))[0], 42);
  first->Destroy();
  second->Destroy();
}
