/*
 * Checks how line and marker primitives hold their points, duplicate themselves and pass through a
 * stream. The constructors are told whether to copy the point list or to refer to the caller's,
 * and comparing addresses with the shared array shows which happened. Targets of a read start with
 * different content, so that leftovers would be noticed. The indexed marker is tested for the
 * limits of its index and reference count.
 */
#include <gtest/gtest.h>

#include "Engine/IVisSG.h"
#include "MeshTestSupport.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"

namespace {

const float points[] = {1, 2, 3, 4, 5, 6, 7, 8, 9};

// Gathers what GetReadOnly hands out. The pointer is not a copy of the points, so the content
// should be used before the line is changed.
struct LineContent {
  const float* points;
  unsigned count, type;
  explicit LineContent(const QORViz3DLine& line) { line.GetReadOnly(&points, &count, &type); }
};
struct MarkerContent {
  const float* points;
  int count;
  QORSymbolType symbol;
  explicit MarkerContent(const QORViz3DMarker& marker) { marker.GetReadOnly(&points, &count, &symbol); }
};

TEST(QORViz3DLine, UsesCopiesAndStreamsItsPoints) {
  const Owned borrowing(new QORViz3DLine(points, 3, 2, 0, 0));
  // The fourth argument is 0, so the line refers to the caller's array itself.
  EXPECT_EQ(points, LineContent(*borrowing).points);
  const Owned copy(static_cast<QORViz3DLine*>(borrowing->Duplicate()));
  const Owned read(new QORViz3DLine(points, 2, 0, 1, 0));
  EXPECT_TRUE(PassThroughStream(*borrowing, *read));
  // Emptying the source before the checks shows that the duplicate and the line read from the
  // stream do not depend on it.
  borrowing->Empty();
  EXPECT_EQ(0u, LineContent(*borrowing).count);
  for (const QORViz3DLine* line : {copy.get(), read.get()}) {
    const LineContent content(*line);
    ASSERT_EQ(3u, content.count);
    EXPECT_NE(points, content.points);
    EXPECT_TRUE(std::equal(points, points + 9, content.points));
    EXPECT_EQ(2u, content.type);
  }
  // Three points of three floats with 4 bytes each make 36.
  EXPECT_EQ(36u, copy->GetSizeInBytes(0));
}

// The records of graphic primitives are those of their packed forms.
TEST(QORViz3DLine, ReadsWhatPrimitivesWrite) {
  const Owned lineGP(new QOR3DLineGP(points, 3, 1, 1));
  const Owned markerGP(new QOR3DMarkerGP(points, 2, STAR, 1));
  QORStreamer writer;
  QORViz3DLine::Stream(writer, lineGP.get());
  QORViz3DMarker::Stream(writer, markerGP.get());
  // Both records lie one after the other in the same buffer and must be read in the order of
  // writing. Nothing remaining at the end shows that they were read with exactly the length they
  // were written with.
  QORStreamer reader(writer.GetBuffer(), writer.GetLength(), writer.GetCurrentVersion());
  const Owned line(new QORViz3DLine);
  const Owned marker(new QORViz3DMarker);
  line->UnStream(reader);
  marker->UnStream(reader);
  EXPECT_EQ(0u, reader.GetRemaining());
  EXPECT_EQ(3u, LineContent(*line).count);
  EXPECT_EQ(2, MarkerContent(*marker).count);
  EXPECT_TRUE(std::equal(points, points + 6, MarkerContent(*marker).points));
}

TEST(QORViz3DMarker, KeepsOnePointInItself) {
  // One point is stored in the marker itself, more go into a list, so both ways are combined with
  // copying and referring.
  for (const int count : {1, 3}) {
    for (const unsigned copied : {0, 1}) {
      const Owned marker(new QORViz3DMarker(points, count, STAR, copied));
      const Owned duplicate(static_cast<QORViz3DMarker*>(marker->Duplicate()));
      // A list that is not the marker's is shared with its copies.
      const bool shared = count > 1 && !copied;
      EXPECT_EQ(shared, MarkerContent(*duplicate).points == points);
      const Owned read(new QORViz3DMarker(points, 2, DOT, 1));
      EXPECT_TRUE(PassThroughStream(*marker, *read));
      for (const QORViz3DMarker* m : {marker.get(), duplicate.get(), read.get()}) {
        const MarkerContent content(*m);
        ASSERT_EQ(count, content.count);
        EXPECT_TRUE(std::equal(points, points + 3 * count, content.points));
        EXPECT_EQ(STAR, content.symbol);
      }
      marker->Empty();
      // The point inside the marker cannot be given up, so a marker of one point still counts 1
      // after emptying.
      EXPECT_EQ(count == 1 ? 1 : 0, MarkerContent(*marker).count);
    }
  }
  // A null list with no points must also survive the stream.
  const Owned empty(new QORViz3DMarker(nullptr, 0, STAR, 0)), read(new QORViz3DMarker);
  EXPECT_TRUE(PassThroughStream(*empty, *read));
  EXPECT_EQ(0, MarkerContent(*read).count);
}

TEST(QORVizIndexed3DMarker, HoldsAVertexAndItsOwnCount) {
  const Owned marker(new QORVizIndexed3DMarker(0, STAR));
  // The index keeps its low 24 bits: 16777221 is 2 to the power of 24 plus 5, and 5 comes back.
  marker->SetIndex((1 << 24) + 5);
  const Owned other(new QORVizIndexed3DMarker);
  // The second reference shows that assignment leaves the count alone: releasing it below must
  // give 1.
  other->AddRef();
  *other = *marker;
  unsigned index;
  QORSymbolType symbol;
  other->Get(index, &symbol);
  EXPECT_EQ(5u, index);
  EXPECT_EQ(STAR, symbol);
  EXPECT_EQ(1u, other->Release());

  other->GetIVisSG3DPoint()->SetSymbolType(DOT);
  EXPECT_EQ(DOT, other->GetSymbolType());
  // Goes past 255, the most that eight bits can count, and back down to the one reference that the
  // owner releases.
  for (unsigned count = 2; count <= 260; ++count) ASSERT_EQ(count, other->AddRef());
  for (unsigned count = 259; count > 0; --count) ASSERT_EQ(count, other->Release());
}

}  // namespace
