/*
 * Sorts the points of a body into runs of vertices that can be drawn together. The analysis leaves
 * a range per marker with a count but no place and sums up the groups; the assignment turns those
 * sums into starts and hands them out; the copy writes the points to where the ranges say. Ranges
 * and markers are matched by position.
 */
#include "strategies/vImplDrawable_MarkerGPStrategy.h"

#include "strategies/vStreamWriters.h"

using enum vBodySemantic;
using Element = vBodyView::Element;
using Strategy = vImplDrawable_MarkerGPStrategy;

namespace {

// The distance to eSemanticBPoint picks one of five groups, so these have to be neighbours in the
// enumeration.
constexpr vBodySemantic Semantics[] = {eSemanticBPoint, eSemanticISHPoint, eSemanticISMPoint,
                                       eSemanticSurfPoint, eSemanticFreePoint};

UniquePtMapKey GetKey(const Element& marker) {
  return {marker.attributes, marker.symbol};
}

}  // namespace

uint32_t Strategy::_AnalysePoints(const vBodyView& body, TemporaryDrawInfo& build, Groups& groups) const {
  uint32_t total = 0;
  for (const vBodySemantic semantic : Semantics) {
    for (const Element& marker : body.elements[semantic]) {
      build.primitivesMap[semantic].m_IdxMap.push_back({0, marker.points.count});
      if (marker.kind == Element::Points)
        EnterGroup(groups[semantic - eSemanticBPoint], GetKey(marker)) += marker.points.count;
      total += marker.points.count;
    }
  }
  return total;
}

void Strategy::_AssignRange(const vBodyView& body, const Groups& groups, TemporaryDrawInfo& build) const {
  uint32_t cursor = 0;
  for (const vBodySemantic semantic : Semantics) {
    const UniquePtMap& own = groups[semantic - eSemanticBPoint];
    std::vector<IdxOffsets> starts;
    // Groups of 10 and 4 points start at 0 and 10, and the next semantic goes on at 14.
    for (const auto& [key, count] : SortByOrdinal(own))
      starts.push_back({std::exchange(cursor, cursor + count)});
    for (size_t i = 0; vIndexBufferRange & range : build.primitivesMap[semantic].m_IdxMap) {
      const Element& marker = body.elements[semantic][i++];
      if (range.count == 0) continue;
      starts[GetOrdinal(own, GetKey(marker))].Place(range);
      range.assembly = build.assemblyIndices[body.layout.points];
    }
  }
}

void Strategy::_CopyVertex(const vBodyView& body, const vDrawInfoAdapter& ranges,
                           const vVertexWriter& out) const {
  for (const vBodySemantic semantic : Semantics) {
    const auto own = ranges.GetRanges(SurfacicSemanticToDrawSemantic(semantic));
    // Takes the smaller of both counts, here and for the points, as the body may have changed
    // since the ranges were made.
    for (size_t i = 0; i < std::min(own.size(), body.elements[semantic].size()); ++i) {
      const vVertexColumn& points = body.elements[semantic][i].points;
      out.Write(own[i].first, vVertexArrays(points.values, std::min(points.count, own[i].count)));
    }
  }
}
