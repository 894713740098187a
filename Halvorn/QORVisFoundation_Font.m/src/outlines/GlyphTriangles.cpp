/*
 * Cuts the contours of a glyph into triangle primitives and copies them into the list of a text.
 * Fill runs the tessellator once and keeps its result in vectors; AddTriangles can then append it
 * any number of times, each with its own offset and matrix.
 */
#include "outlines/GlyphTriangles.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <numeric>

#include "drawing/QORGraphicsDriver.h"
#include "fonts/QOR2DGeomText.h"

namespace {

// For blocks that must go back through free, not delete.
struct FreeBlock {
  void operator()(void* block) const { std::free(block); }
};
template <class T>
using Block = std::unique_ptr<T, FreeBlock>;

}  // namespace

void GlyphTriangles::Fill(const float* points, const std::vector<int32_t>& pointCounts, FillRule rule) {
  kinds.clear(), indexCounts.clear(), indices.clear(), vertices.clear();
  if (pointCounts.empty()) return;
  auto* present = const_cast<float*>(points);
  int primitiveCount = 0, *sizeBlock = nullptr, *kindBlock = nullptr, *indexBlock = nullptr;
  long long total = 0;
  TesselationOpt(&present, static_cast<int>(pointCounts.size()), pointCounts.data(), &primitiveCount,
                 &sizeBlock, &kindBlock, &indexBlock, rule, &total);
  // Where contours cross there are more points than before, in an array of their own.
  const Block<float> replaced(present == points ? nullptr : present);
  // Owned before the test below, so that an early return frees them too.
  const Block<int> ownedSizes(sizeBlock), ownedKinds(kindBlock), ownedIndices(indexBlock);
  if (primitiveCount <= 0 || total <= 1) return;

  kinds.assign(kindBlock, kindBlock + primitiveCount);
  indexCounts.assign(sizeBlock, sizeBlock + primitiveCount);
  indices.assign(indexBlock, indexBlock + std::accumulate(indexCounts.begin(), indexCounts.end(), 0));
  // The total is one more than the number of points, each of which has two coordinates.
  vertices.assign(present, present + 2 * (total - 1));
}

void GlyphTriangles::AddTriangles(const float* offset, const float* matrix,
                                  QOR2DGeomTextTriPrimitiveList& out) const {
  const int vertexCount = static_cast<int>(vertices.size() / 2);
  if (!out.ReserveMore(static_cast<int>(kinds.size()), static_cast<int>(indices.size()), vertexCount)) return;
  float* to = out.vertices + 2 * out.vertexCount;
  for (size_t i = 0; i < vertices.size(); i += 2, to += 2) {
    const float x = vertices[i], y = vertices[i + 1];
    // The matrix goes row by row. With {0, -1, 1, 0} and offset (10, 0) the point (2, 3) lands on
    // (7, 2). Null means only moved.
    to[0] = matrix ? (x * matrix[0] + offset[0]) + y * matrix[1] : x + offset[0];
    to[1] = matrix ? (x * matrix[2] + offset[1]) + y * matrix[3] : y + offset[1];
  }
  std::copy(kinds.begin(), kinds.end(), out.primitiveKinds + out.primitiveCount);
  std::copy(indexCounts.begin(), indexCounts.end(), out.primitiveIndexCounts + out.primitiveCount);
  // Indices count from the glyph's first vertex: behind 4 vertices index 0 becomes 4. The counts
  // grow last because they still tell where to write.
  std::transform(indices.begin(), indices.end(), out.indices + out.indexCount,
                 [base = out.vertexCount](int index) { return index + base; });
  out.primitiveCount += static_cast<int>(kinds.size());
  out.indexCount += static_cast<int>(indices.size());
  out.vertexCount += vertexCount;
}
