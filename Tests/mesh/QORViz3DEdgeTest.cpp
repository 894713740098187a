/*
 * Checks how an edge stores its vertex list: inside the object or outside it, in 8, 16 or 32 bits,
 * as vertex numbers or as offsets of three times the number. The tests compare edges through
 * VerticesOf, which reads plain vertex numbers whatever the storage, so a change of width or form
 * has to leave them equal. Owned holds the test's own reference to an edge.
 */
#include <cstdlib>
#include <gtest/gtest.h>
#include <numeric>

#include "MeshTestSupport.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DEdgeIndicesIterator.h"

namespace {

class Edge : public QORViz3DEdge {
 public:
  using QORViz3DEdge::QORViz3DEdge;
  using QORViz3DEdge::Swap;
};

std::vector<unsigned> VerticesOf(QORViz3DEdge& edge) {
  const QORViz3DEdgeIndicesIterator indices(&edge);
  std::vector<unsigned> vertices(indices.GetNbIndices());
  for (unsigned i = 0; i < vertices.size(); ++i) vertices[i] = indices.GetIndex(i);
  return vertices;
}

TEST(QORViz3DEdge, KeepsShortListsInItself) {
  // Allocate returns the bytes taken outside the object. Up to 4 bytes fit inside, so 4 indices of
  // 8 bits or 2 of 16 bits cost nothing, but a single index of 32 bits is still allocated and
  // gives 4.
  const struct {
    unsigned indexType, count, allocated;
  } cases[] = {{0, 4, 0}, {0, 5, 5}, {1, 2, 0}, {1, 3, 6}, {2, 1, 4}, {0, 0, 0}};
  for (const auto& c : cases) {
    const Owned edge(new QORViz3DEdge);
    void* indices;
    EXPECT_EQ(c.allocated, edge->Allocate(c.count, indices, c.indexType, 1));
    EXPECT_EQ(c.count, edge->GetSize());
  }
}

TEST(QORViz3DEdge, TakesOverOrCopiesItsIndices) {
  std::vector<unsigned> offsets(6);
  for (unsigned i = 0; i < offsets.size(); ++i) offsets[i] = 3 * i;
  const std::vector<unsigned> vertices = {0, 1, 2, 3, 4, 5};
  for (const unsigned indexType : {0, 1, 2}) {
    for (const unsigned copy : {0, 1}) {
      // Without a copy the array is the edge's, or gone; the leak check tells otherwise.
      auto* const array = static_cast<unsigned*>(std::malloc(sizeof(unsigned) * offsets.size()));
      std::ranges::copy(offsets, array);
      const Owned edge(new QORViz3DEdge(array, 6, indexType, copy));
      EXPECT_EQ(vertices, VerticesOf(*edge));
      if (copy) std::free(array);

      // The largest offset is 15, so 8 bits, type 0, are enough whichever width the edge had.
      EXPECT_EQ(0u, edge->CompressIndices());
      const Owned duplicate(static_cast<QORViz3DEdge*>(edge->Duplicate()));
      EXPECT_EQ(vertices, VerticesOf(*duplicate));
    }
  }
}

TEST(QORViz3DEdge, ChangesWidthAndForm) {
  const uint8_t vertices[] = {1, 200, 3};
  const Owned edge(new QORViz3DEdge(vertices, 3, 0, 1, 1, 1, 0));
  const std::vector<unsigned> expected = {1, 200, 3};
  edge->Unpack();
  // As an offset 200 becomes 600, which needs 16 bits; for the same reason going back to 8 bits
  // fails below.
  EXPECT_EQ(1u, edge->GetIndexType());
  EXPECT_EQ(expected, VerticesOf(*edge));
  EXPECT_EQ(E_FAIL, edge->ConvertIndicesTo(0, 1));
  EXPECT_EQ(S_OK, edge->ConvertIndicesTo(2, 1));
  EXPECT_EQ(expected, VerticesOf(*edge));

  const uint16_t offsets[] = {3, 9};
  EXPECT_EQ(S_OK, edge->ChangeIndices(offsets, 2, 1));
  EXPECT_EQ(0u, edge->CompressIndices());
  QORViz3DEdgeIndicesIterator indices(edge.get());
  // The list was just compressed to 8 bits, so writing 70000 has to widen it and keep the 1.
  indices.SetIndex(1, 70000);
  EXPECT_EQ((std::vector<unsigned>{1, 70000}), VerticesOf(*edge));
  EXPECT_EQ(E_FAIL, edge->ChangeIndices(nullptr, 2, 1));
  EXPECT_EQ(0u, edge->GetSize());
}

TEST(QORViz3DEdge, SwapsAllButItsReferences) {
  const uint8_t vertices[] = {1, 2};
  const Owned a(new Edge(vertices, 2, 0, 1, 1, 1, 0)), b(new Edge);
  a->SetSeam(1);
  a->SetDynamic(1);
  for (unsigned count = 2; count < 40; ++count) ASSERT_EQ(count, a->AddRef());
  a->Swap(b.get());
  EXPECT_TRUE(b->IsSeam() && b->IsDynamic() && b->IsPacked());
  EXPECT_FALSE(a->IsSeam() || a->IsDynamic());
  EXPECT_EQ((std::vector<unsigned>{1, 2}), VerticesOf(*b));
  // Swap exchanges content and flags, but whoever holds a pointer still holds the same object, so
  // the counts stay where they were: 1 and 39.
  EXPECT_EQ(1u, b->GetRefCount());
  EXPECT_EQ(39u, a->GetRefCount());
  while (a->GetRefCount() > 1) a->Release();

  const Owned copy(static_cast<QORViz3DEdge*>(b->Duplicate()));
  EXPECT_FALSE(copy->IsSeam());
  EXPECT_TRUE(b->DetailCulling(nullptr));
  EXPECT_FALSE(copy->DetailCulling(nullptr));
}

TEST(QORViz3DEdge, PassesThroughStreams) {
  // The highest vertex is 900 / 3 = 300, hence the 301 vertices in the modes; a narrow stream
  // needs 16 bits for it.
  const unsigned offsets[] = {0, 3, 900, 6, 6};
  const Owned source(new QORViz3DEdge(offsets, 5, 2, 1));
  source->SetSeam(1);
  const struct {
    StreamMode mode;
    unsigned indexType;
  } cases[] = {
      {{}, 2}, {{.version = 1101410, .vertexCount = 301}, 2}, {{.narrow = true, .vertexCount = 301}, 1}};
  for (const auto& [mode, indexType] : cases) {
    const Owned target(new QORViz3DEdge);
    EXPECT_TRUE(PassThroughStream(*source, *target, mode));
    EXPECT_EQ(VerticesOf(*source), VerticesOf(*target));
    EXPECT_EQ(indexType, target->GetIndexType());
    EXPECT_EQ(mode.version > 210021300, target->IsSeam());
  }

  const Owned point(new QORViz3DEdge(offsets, 1, 2, 1)), target(new QORViz3DEdge);
  EXPECT_TRUE(PassThroughStream(*point, *target));
  // An edge with a single index comes back empty.
  EXPECT_EQ(0u, target->GetSize());
}

}  // namespace
