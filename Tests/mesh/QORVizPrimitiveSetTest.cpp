/*
 * Checks who holds the primitives of a set and for how long. NewSet makes a set whose entries each
 * hold a reference, so the tests can follow ownership through GetRefCount while entries are
 * replaced, merged primitives come and go and the set is destroyed. Further tests stream a set
 * with different kinds of primitives and put off its destruction while a frame is under way.
 */
#include <cstdlib>
#include <gtest/gtest.h>

#include "MeshTestSupport.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizAllocator.h"
#include "drawing/QORCacheOfDestroyedElements.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFixedPlan.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizPrimitiveSet.h"

namespace {

QORVizPrimitiveSet* NewSet(const std::vector<QORVizPrimitive*>& primitives, QORVizGeomType type) {
  // The set keeps this array, so it comes from the pool and is not freed here.
  auto** const array =
      static_cast<QORVizPrimitive**>(QORVizArrayPool::AllocateArray(primitives.size() * sizeof(void*)));
  std::ranges::copy(primitives, array);
  return new QORVizPrimitiveSet(static_cast<unsigned>(primitives.size()), array, type, 1);
}

TEST(QORVizPrimitiveSet, HoldsWhatItCounts) {
  const Owned a(new QORViz3DLine), b(new QORViz3DLine), merged(new QORViz3DLine);
  QORVizPrimitiveSet* const set = NewSet({a.get(), a.get()}, QORVizWireEdge);
  EXPECT_EQ(3u, a->GetRefCount());
  EXPECT_TRUE(set->WithGAS());
  // SetPrimitive takes over a reference of its caller; this is the one it gets.
  b->AddRef();
  set->SetPrimitive(1, b.get());
  // Null is ignored: a stays in entry 0, so its count only falls from 3 to 2, through the
  // replacement in entry 1.
  set->SetPrimitive(0, nullptr);
  EXPECT_EQ(2u, a->GetRefCount());

  set->AllocateVBOPrimitives(2);
  set->SetVBOPrimitive(1, merged.get(), nullptr, nullptr);
  // Repeating the same primitive adds no reference, and index 2 lies outside the two places, so
  // merged gains just one.
  set->SetVBOPrimitive(1, merged.get(), nullptr, nullptr);
  set->SetVBOPrimitive(2, merged.get(), nullptr, nullptr);
  EXPECT_EQ(2u, merged->GetRefCount());
  EXPECT_EQ(merged.get(), set->GetVBOPrimitive(1));
  EXPECT_EQ(nullptr, set->GetVBOPrimitive(0));
  EXPECT_EQ(nullptr, set->GetVBOPrimitive(2));
  set->AllocateVBOPrimitives(1);
  EXPECT_EQ(1u, merged->GetRefCount());
  EXPECT_EQ(b.get(), set->GetPrimitive(1));
  set->Destroy();
  EXPECT_EQ(1u, a->GetRefCount());
  EXPECT_EQ(1u, b->GetRefCount());
}

TEST(QORVizPrimitiveSet, PassesThroughStreams) {
  const float point[] = {1, 2, 3};
  const Owned face(new QORViz3DFace);
  const Owned edge(new QORViz3DEdge);
  const Owned line(new QORViz3DLine(point, 1, 0, 1, 0));
  const Owned marker(new QORViz3DMarker(point, 1, STAR, 1));
  const Owned plan(new QORViz3DFixedPlan({1, 2, 3}, {0, 1, 0}, {0, 0, 1}, 10, 1));
  QORVizPrimitiveSet* const set =
      NewSet({face.get(), edge.get(), line.get(), marker.get(), plan.get(), nullptr}, QORVizOtherGeom);
  QORVizPrimitiveSet read;
  EXPECT_TRUE(PassThroughStream(*set, read));
  EXPECT_EQ(QORVizOtherGeom, read.GetGeomType());
  ASSERT_EQ(6u, read.GetNumberOfPrimitives());
  // The sixth entry is null and only counts towards the size.
  for (unsigned i = 0; i < 5; ++i) {
    EXPECT_EQ(set->GetPrimitive(i)->GetStreamId(), read.GetPrimitive(i)->GetStreamId());
  }
  QORMathPointf origin;
  QORMathDirectionf first, second;
  int visuMode;
  float length;
  static_cast<QORViz3DFixedPlan*>(read.GetPrimitive(4))->Get(origin, first, second, visuMode, length);
  EXPECT_TRUE(origin.z == 3 && first.y == 1 && second.z == 1 && visuMode == 1 && length == 10);
  set->Destroy();

  // A kind that is not known leaves a gap.
  const char damaged[] = {QORVizFace, 2, 9, 1, 0};
  // After the type come the count 2, the unknown kind 9 and an entry that must still be read.
  QORStreamer reader(damaged, sizeof damaged, QORDescribeQmv::NewestVersion);
  QORVizPrimitiveSet gaps;
  gaps.UnStream(reader);
  EXPECT_TRUE(reader.IsCorrupted());
  EXPECT_EQ(nullptr, gaps.GetPrimitive(0));
  EXPECT_NE(nullptr, gaps.GetPrimitive(1));
}

// A frame under way may still draw what its owner gave up.
TEST(QORVizPrimitiveSet, LivesUntilTheFrameEnds) {
  QORVisualizationScheduler* const scheduler = QORVisualizationScheduler::CreateInstance();
  scheduler->AddRef();
  QORVisualizationScheduler::LockCachedDestructions();
  auto* const line = new QORViz3DLine;
  QORVizPrimitiveSet* const set = NewSet({line}, QORVizWireEdge);
  // Now the set is the only holder of the line, so the count of 1 below shows that Destroy has not
  // let go of it yet.
  line->Release();
  set->Destroy();
  EXPECT_TRUE(QORVisualizationScheduler::IsStoredPrimitiveSet(set));
  EXPECT_EQ(1u, line->GetRefCount());
  QORVisualizationScheduler::UnlockCachedDestructions();
  // The pointer serves only as a key here; the set itself is gone.
  EXPECT_FALSE(QORVisualizationScheduler::IsStoredPrimitiveSet(set));
  scheduler->Release();
}

}  // namespace
