/*
 * Turns the edges of a body into index ranges and indices, as separate segments or as strips
 * parted by restarts. The analysis gives the edges their ranges and counts the wires by look. Once
 * the assembly is known, the second step stamps it on the ranges and moves the wires into their
 * groups; the copy then writes at the ranges it is given. The copy has to put out as many indices
 * for an edge as the analysis counted.
 */
#include "strategies/vImplDrawable_EdgeGPStrategy.h"

#include "strategies/vStreamWriters.h"

using enum vBodySemantic;
using Element = vBodyView::Element;

namespace {

using Order = std::array<vBodySemantic, 5>;
// _AssignRange takes all but the last entry for the other edges, so the wires have to stay at the
// end.
constexpr Order ListOrder = {eSemanticEdge, eSemanticBEdge, eSemanticISHAEdge, eSemanticISMEdge,
                             eSemanticWireEdge};
constexpr Order StripOrder = {eSemanticEdge, eSemanticBEdge, eSemanticISMEdge, eSemanticISHAEdge,
                              eSemanticWireEdge};

// With the range of each edge that has one.
void ForEachEdge(const vBodyView& body, vBodySemantic semantic, auto&& ranges, auto action) {
  const std::vector<Element>& elements = body.elements[semantic];
  for (size_t i = 0; i < std::min(elements.size(), ranges.size()); ++i) {
    if (elements[i].kind == Element::Edge) action(elements[i], ranges[i]);
  }
}

}  // namespace

// An edge of 4 points takes 4 indices as one strip and 2 * 4 - 2 = 6 as segments. Zero points are
// sorted out first, as the subtraction would wrap around.
PrimitivesInfo vImplDrawable_EdgeGPStrategy::_CountIndices(const Element& edge) const {
  const uint32_t count = edge.indices.count;
  return count == 0 ? PrimitivesInfo()
         : _strips  ? PrimitivesInfo{0, 1, count}
                    : PrimitivesInfo{2 * count - 2};
}

void vImplDrawable_EdgeGPStrategy::_AnalyseEdges(const vBodyView& body, TemporaryDrawInfo& build,
                                                 UniqueGASMap& wireGroups, PrimitivesInfo& total) const {
  for (const vBodySemantic semantic : _strips ? StripOrder : ListOrder) {
    std::vector<vIndexBufferRange>& ranges = build.primitivesMap[semantic].m_IdxMap;
    ranges.resize(body.elements[semantic].size());
    const auto record = [&](const Element& edge, vIndexBufferRange& range) {
      const PrimitivesInfo own = _CountIndices(edge);
      if (_strips && own.stripCount == 0) return;
      // A strip after the first begins one place further on, behind a restart: strips of 4 and 3
      // points begin at 0 and 5.
      range = {total.TotalIndexCount() + (total.stripCount != 0), own.TotalIndexCount(), 0,
               _strips ? vTopology_LineStrips : vTopology_Lines};
      total += own;
      if (semantic == eSemanticWireEdge) EnterGroup(wireGroups, {edge.attributes}).Count(range);
    };
    if (semantic != eSemanticISMEdge || body.repClass != vBodyView::Surfacic || !IsHCSSEStepEdgeActive()) {
      ForEachEdge(body, semantic, ranges, record);
      continue;
    }
    // Two passes put the step edges before the others. Leaving -1 marks the count as known even
    // when no step edge is found.
    build.highCurvatureStepEdgesCount = 0;
    for (const bool steps : {true, false}) {
      ForEachEdge(body, semantic, ranges, [&](const Element& edge, vIndexBufferRange& range) {
        if (edge.isStepEdge != steps) return;
        record(edge, range);
        build.highCurvatureStepEdgesCount += steps;
      });
    }
  }
}

void vImplDrawable_EdgeGPStrategy::_AssignRange(const vBodyView& body, const UniqueGASMap& wireGroups,
                                                TemporaryDrawInfo& build) const {
  const uint32_t assembly = build.assemblyIndices[body.layout.edges];
  uint32_t end = 0;
  for (const vBodySemantic semantic : std::span(ListOrder).first(ListOrder.size() - 1)) {
    ForEachEdge(body, semantic, build.primitivesMap[semantic].m_IdxMap,
                [&](const Element&, vIndexBufferRange& range) {
                  if (range.count != 0) range.assembly = assembly;
                  end = std::max(end, range.first + range.count);
                });
  }
  IdxOffsets cursor = {end, end};
  std::vector<IdxOffsets> starts = LayOutGroups(wireGroups, cursor);
  // GetOrdinal answers 0 for a look without a group, and an empty list has no entry 0.
  if (starts.empty()) return;
  ForEachEdge(body, eSemanticWireEdge, build.primitivesMap[eSemanticWireEdge].m_IdxMap,
              [&](const Element& edge, vIndexBufferRange& range) {
                // With segments of 2 indices, looks A, B, A and other edges that end at 10, the
                // group of A begins at 10 and that of B at 14, so the wires land at 10, 14 and 12.
                starts[GetOrdinal(wireGroups, {edge.attributes})].Place(range);
                range.assembly = assembly;
              });
}

// The first wire begins where the restart behind the other edges was written, so wires come last.
void vImplDrawable_EdgeGPStrategy::_CopyIndex(const vBodyView& body, const vDrawInfoAdapter& ranges,
                                              std::span<uint32_t> destination, unsigned baseVertex) const {
  const auto forAll = [&](auto action) {
    for (const vBodySemantic semantic : ListOrder)
      ForEachEdge(body, semantic, ranges.GetRanges(SurfacicSemanticToDrawSemantic(semantic)), action);
  };
  uint32_t end = 0;
  forAll([&](const Element&, const vIndexBufferRange& range) {
    end = std::max(end, range.first + range.count);
  });
  forAll([&](const Element& edge, const vIndexBufferRange& range) {
    if (range.count == 0) return;
    const auto& [vertices, base] = body.GetVertices(false).buffers[edge.buffer];
    // The length of a range is fixed beforehand, so a point that the buffer lacks must still fill
    // its place: a strip gets a restart there, a segment shrinks to the first vertex of its
    // buffer.
    const auto isThere = [&](uint32_t k) { return edge.indices[k] < vertices.count; };
    const uint32_t offset = baseVertex + base;
    vIndexWriter out(destination, range);
    if (_strips) {
      for (uint32_t k = 0; k < edge.indices.count; ++k)
        out.Put(isThere(k) ? offset + edge.indices[k] : vRestartIndex);
      // The total counts no restart behind the last strip. Of two strips at 0 to 4 and 5 to 8,
      // only the first is followed by one.
      if (range.first + range.count < end) out.PutRestart();
      return;
    }
    for (uint32_t k = 1; k < edge.indices.count; ++k) {
      const bool isWhole = isThere(k - 1) && isThere(k);
      out.Put(offset + (isWhole ? edge.indices[k - 1] : 0));
      out.Put(offset + (isWhole ? edge.indices[k] : 0));
    }
  });
}
