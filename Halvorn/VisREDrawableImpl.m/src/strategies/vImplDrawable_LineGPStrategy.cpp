/*
 * Turns polylines and loose segments of a body into ranges of indices, then into the index and
 * vertex streams. The analysis sizes the ranges and counts the groups, the assignment gives the
 * ranges their places, and the two copies write the streams. First vertices aren't stored: both
 * copies sum them up again while walking the lines, so they depend on the same walk and on the
 * same point counts.
 */
#include "strategies/vImplDrawable_LineGPStrategy.h"

#include "strategies/vStreamWriters.h"

using enum vBodySemantic;
using Element = vBodyView::Element;
using Strategy = vImplDrawable_LineGPStrategy;

namespace {

// In the order of their vertices.
void ForEachLine(const vBodyView& body, auto action) {
  // Vertex numbers follow from this order, so changing it for one caller would part indices from
  // vertices. The number handed to the action counts skipped elements too, which keeps it usable
  // as an index into the ranges.
  for (const vBodySemantic semantic : {eSemanticEdge, eSemanticBEdge, eSemanticISHAEdge, eSemanticISMEdge,
                                       eSemanticWireEdge, eSemanticIsopar}) {
    const std::vector<Element>& elements = body.elements[semantic];
    for (size_t i = 0; i < elements.size(); ++i) {
      if (elements[i].kind == Element::Line && elements[i].points.count != 0)
        action(elements[i], semantic, i);
    }
  }
}

bool IsGrouped(vBodySemantic semantic) {
  return semantic >= eSemanticWireEdge;
}

// Needs at least one point, or the last index and the loop's bound could wrap. Four points from
// vertex 10, closed, give 10 11 11 12 12 13 13 10 as segments and 10 11 12 13 10 as a strip.
void WriteIndices(const Element& line, uint32_t first, const vIndexBufferRange& range, vIndexWriter& out) {
  const uint32_t last = first + line.points.count - 1;
  const bool isPairs = range.primitive == vTopology_Lines && line.lineKind != QORLineSegments;
  for (uint32_t i = 0; i < line.points.count - isPairs; ++i) {
    out.Put(first + i);
    if (isPairs) out.Put(first + i + 1);
  }
  if (line.lineKind != QORLineClosed) return;
  if (isPairs) out.Put(last);
  out.Put(first);
}

}  // namespace

// A point without a partner would shift the segments of all lines that are drawn with this one.
PrimitivesInfo Strategy::_CountIndices(const Element& line) const {
  const uint32_t count = line.points.count, closing = line.lineKind == QORLineClosed;
  if (count == 0 || line.lineKind == QORLineSegments) return {count / 2 * 2};
  return _strips ? PrimitivesInfo{0, 1, count + closing} : PrimitivesInfo{2 * (count - 1 + closing)};
}

vIndexBufferRange Strategy::GetRange(const Element& line) const {
  const PrimitivesInfo counts = _CountIndices(line);
  return {0, counts.TotalIndexCount(), 0, counts.stripCount ? vTopology_LineStrips : vTopology_Lines};
}

uint32_t Strategy::_AnalyseLines(const vBodyView& body, TemporaryDrawInfo& build, Groups& groups,
                                 PrimitivesInfo& total) const {
  uint32_t vertexCount = 0;
  ForEachLine(body, [&](const Element& line, vBodySemantic semantic, size_t i) {
    std::vector<vIndexBufferRange>& ranges = build.primitivesMap[semantic].m_IdxMap;
    ranges.resize(body.elements[semantic].size());
    ranges[i] = GetRange(line);
    total += _CountIndices(line);
    vertexCount += line.points.count;
    if (IsGrouped(semantic))
      EnterGroup(groups[semantic - eSemanticWireEdge], {line.attributes}).Count(ranges[i]);
  });
  if (body.lastLine.points.count != 0)
    build.primitivesMap[eSemanticEdge].m_LODIdxMap = {GetRange(body.lastLine)};
  return vertexCount;
}

void Strategy::_AssignRange(const vBodyView& body, const Groups& groups, TemporaryDrawInfo& build,
                            const PrimitivesInfo& total) const {
  // Segments start at 0 and strips behind the last segment index: with 100 list indices in total,
  // the first strip begins at 100.
  IdxOffsets cursor = {0, total.listIndexCount};
  std::vector<IdxOffsets> starts[std::tuple_size_v<Groups>];
  ForEachLine(body, [&](const Element& line, vBodySemantic semantic, size_t i) {
    vIndexBufferRange& range = build.primitivesMap[semantic].m_IdxMap[i];
    range.assembly = build.assemblyIndices[body.layout.lines];
    if (!IsGrouped(semantic)) return cursor.Place(range);
    const unsigned kind = semantic - eSemanticWireEdge;
    // Laid out at the first line of its kind, when the lines among the edges have their places
    // already; earlier, the groups would take those places.
    if (starts[kind].empty()) starts[kind] = LayOutGroups(groups[kind], cursor);
    starts[kind][GetOrdinal(groups[kind], {line.attributes})].Place(range);
  });
  for (vIndexBufferRange& range : build.primitivesMap[eSemanticEdge].m_LODIdxMap)
    range.assembly = build.assemblyIndices[body.layout.lastLine];
}

HRESULT Strategy::_CopyVertex(const vBodyView& body, bool lastLod, const vVertexWriter& out) const {
  size_t first = 0;
  const auto copy = [&](const Element& line, auto...) {
    out.Write(first, vVertexArrays(line.points.values, line.points.count));
    first += line.points.count;
  };
  if (lastLod)
    copy(body.lastLine);
  else
    ForEachLine(body, copy);
  return lastLod && first == 0 ? E_FAIL : S_OK;
}

HRESULT Strategy::_CopyIndex(const vBodyView& body, const vDrawInfoAdapter& ranges, bool lastLod,
                             std::span<uint32_t> destination, unsigned baseVertex) const {
  if (lastLod) {
    const auto levels = ranges.GetRanges(vDrawableSemantic::kEdge, true);
    if (levels.empty() || body.lastLine.points.count == 0) return E_FAIL;
    vIndexWriter out(destination, levels[0]);
    WriteIndices(body.lastLine, baseVertex, levels[0], out);
    return S_OK;
  }
  const auto rangeOf = [&](vBodySemantic semantic, size_t i) {
    const auto all = ranges.GetRanges(SurfacicSemanticToDrawSemantic(semantic));
    return i < all.size() ? all[i] : vIndexBufferRange();
  };
  // Groups keep the walk from following the stream, so the end is searched first. The strip that
  // reaches it needs no restart: with strips of 5 at 100 and of 4 at 106, one is written at 105
  // and none at 110.
  uint32_t end = 0;
  ForEachLine(body, [&](const Element&, vBodySemantic semantic, size_t i) {
    const vIndexBufferRange range = rangeOf(semantic, i);
    end = std::max(end, range.first + range.count);
  });
  ForEachLine(body, [&](const Element& line, vBodySemantic semantic, size_t i) {
    const vIndexBufferRange range = rangeOf(semantic, i);
    vIndexWriter out(destination, range);
    WriteIndices(line, baseVertex, range, out);
    if (range.primitive == vTopology_LineStrips && range.first + range.count < end) out.PutRestart();
    // Advances even where the line got no indices, since its vertices are counted in the vertex
    // stream all the same.
    baseVertex += line.points.count;
  });
  return S_OK;
}
