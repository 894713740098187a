/*
 * Turns the edges or lines of a set into one primitive made of separate segments, with a single
 * array of points and a list of float offsets into it, two for each segment. The check counts the
 * indices beforehand by the same rules as the merges, so its answer matches what they build.
 * QORVizCollectGPSetItems tries the lines first and falls back to the edges.
 */
#include "surfacic/QORVizMergedEdges.h"

#include <vector>

#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORGPTypes.h"
#include "primitives/QORPrimitiveStream.h"
#include "surfacic/QORGeomGPSet.h"

namespace {

// The merge reads coordinates by raw index, so an edge whose indices do not fit its buffer must be
// dropped here.
bool IsDrawn(const QOR3DEdgeGP& edge) {
  const QORVizVertexBuffer* const buffer = edge.GetVertexBuffer();
  return edge.GetSize() > 1 && !edge.IsSeam() && buffer && buffer->HasVertices() &&
         QORPrimitiveStream::Fits(*QORVizRenumbering::GetIndices(edge), buffer);
}

// Five points give 4 indices as segments, where the odd last point is dropped, 8 as an open line
// and 10 as a closed one. Null or fewer than two points give 0.
unsigned CountIndices(const QOR3DLineGP& line) {
  const float* points;
  int count, kind;
  line.GetReadOnly(&points, &count, &kind);
  if (!points || count < 2) return 0;
  return static_cast<unsigned>(kind == QORLineSegments ? count & ~1 : 2 * (count - (kind == QORLineOpen)));
}

template <class GP>
std::vector<GP*> Collect(const QORGeomGPSet& set) {
  std::vector<GP*> gps;
  for (int i = 0; i < set.GetSize(); ++i) {
    if (GP* const gp = QORSysDynamicCast<GP>(set.GetGP(i))) gps.push_back(gp);
  }
  return gps;
}

// The caller's vectors end with its call, so the primitive is told to copy the points.
QOR3DIndexedLineGPVBO* MakeSegments(const std::vector<float>& points, const std::vector<unsigned>& offsets) {
  if (offsets.empty()) return nullptr;
  return new QOR3DIndexedLineGPVBO(points.data(), static_cast<unsigned>(points.size() / 3),
                                   static_cast<unsigned>(offsets.size()), offsets.data(), 0, QORLineSegments,
                                   QORCopyPoints);
}

}  // namespace

unsigned QORVizCheckEdgeGPSetForVBO(const QORGeomGPSet* set, bool sameAttribute) {
  unsigned ofEdges = 0, ofLines = 0;
  // An item without attributes counts as one with the default set.
  const auto getLook = [=](int i) { return set->GetGAS(i) ? *set->GetGAS(i) : QORGraphicAttributeSet(); };
  for (int i = 0; set && i < set->GetSize(); ++i) {
    const auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(set->GetGP(i));
    const auto* const line = QORSysDynamicCast<QOR3DLineGP>(set->GetGP(i));
    // Edges that are not drawn are passed over before their look is compared, so they cannot spoil
    // the check.
    if (edge && !IsDrawn(*edge)) continue;
    if ((!edge && !line) || (sameAttribute && getLook(i) != getLook(0))) return 0;
    edge ? ofEdges += 2 * static_cast<unsigned>(edge->GetSize() - 1) : ofLines += CountIndices(*line);
  }
  // A null set runs no loop and ends here with 0 as well.
  return ofEdges != 0 && ofLines != 0 ? 0 : ofEdges + ofLines;
}

QOR3DIndexedLineGPVBO* QORVizCollectGPSetItems(const QORGeomGPSet& set) {
  QOR3DIndexedLineGPVBO* const lines = QORVizMergeLinesForVBO(Collect<QOR3DLineGP>(set));
  return lines ? lines : QORVizMergeDMUEdgesForVBO(set);
}

QOR3DIndexedLineGPVBO* QORVizMergeDMUEdgesForVBO(const QORGeomGPSet& edges) {
  return QORVizMergeEdgesForVBO(Collect<QOR3DEdgeGP>(edges));
}

QOR3DIndexedLineGPVBO* QORVizMergeEdgesForVBO(std::span<QOR3DEdgeGP* const> edges) {
  std::vector<float> points;
  std::vector<unsigned> offsets, vertices;
  for (const QOR3DEdgeGP* const edge : edges) {
    if (!edge || !IsDrawn(*edge)) continue;
    vertices.clear();
    QORVizRenumbering::CollectVertices(*edge, vertices);
    // Halving the counter repeats the inner vertices: four of them give 0, 1, 1, 2, 2, 3. Written
    // as a sum, the condition also holds up for an empty list, where a subtraction would wrap
    // round.
    for (size_t end = 1; end + 1 < 2 * vertices.size(); ++end) {
      const float* const point =
          edge->GetVertexBuffer()->GetVerticesReadOnly() + size_t{3} * vertices[end / 2];
      // Taken before the insertion, when the size is the offset of the point about to be added.
      offsets.push_back(static_cast<unsigned>(points.size()));
      points.insert(points.end(), point, point + 3);
    }
  }
  return MakeSegments(points, offsets);
}

QOR3DIndexedLineGPVBO* QORVizMergeLinesForVBO(std::span<QOR3DLineGP* const> lines) {
  std::vector<float> points;
  std::vector<unsigned> offsets;
  for (const QOR3DLineGP* const line : lines) {
    const unsigned indexCount = line ? CountIndices(*line) : 0;
    if (indexCount == 0) continue;
    const float* own;
    int count, kind;
    line->GetReadOnly(&own, &count, &kind);
    for (unsigned i = 0; i < indexCount; ++i) {
      // The remainder closes the line: with 4 points the indices run 0, 1, 1, 2, 2, 3, 3, 0. An
      // open line stops before it would wrap.
      const unsigned point = kind == QORLineSegments ? i : (i + 1) / 2 % static_cast<unsigned>(count);
      // The points of this line are appended only after the loop, so the size is still their base.
      offsets.push_back(static_cast<unsigned>(points.size()) + 3 * point);
    }
    points.insert(points.end(), own, own + size_t{3} * count);
  }
  return MakeSegments(points, offsets);
}
