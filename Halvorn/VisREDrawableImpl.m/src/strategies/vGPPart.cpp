/*
 * Breaks a primitive down into vertices, indices and topology by sending a visitor through it
 * once, in the constructor. The Visit method for its class fills the members of the part, and
 * returns early for an index the primitive has no part for, which leaves the topology at
 * vTopology_Nothing. Meshes, lines and markers are pointed to where they lie. Fixed planes and
 * arrows compute their values first and then let vertices and line point into the part's own
 * storage, so nothing may be added to it afterwards.
 */
#include "strategies/vGPPart.h"

#include <cstdlib>

#include "drawinfo/vICharacterFont.h"
#include "drawing/QORGraphicsDriver.h"
#include "mesh/QORViz3DFixedPlan.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORIGPVisitor.h"

using enum vIDrawInfoStream::AttributeRole;

namespace {

// A step of 0 means that each vertex reads the same normal.
bool HasOneNormal(const vVertexArrays& vertices) {
  return vertices.Has(eNormal) && vertices[eNormal].step == 0;
}

}  // namespace

// Lives only while the constructor of the part runs, and writes straight into the part.
class vGPPart::Reader final : public QORGPDefaultVisitor {
 public:
  Reader(vGPPart& part, unsigned index) : _part(part), _index(index) {}

  void VisitGraphicPrimitive(const QORGraphicPrimitive&) override {}
  void Visit3DBoundingGP(const QOR3DBoundingGP& gp) override;
  void Visit3DEdgeGP(const QOR3DEdgeGP& gp) override;
  void Visit3DLineGP(const QOR3DLineGP& gp) override;
  void Visit3DIndexedLineGP(const QOR3DIndexedLineGP& gp) override;
  void Visit3DMarkerGP(const QOR3DMarkerGP& gp) override;
  void Visit3DFixedPlanGP(const QOR3DFixedPlanGP& gp) override;
  void Visit3DFixedArrowGP(const QOR3DFixedArrowGP& gp) override;
  void Visit3DArrowGP(const QOR3DArrowGP& gp) override;

 private:
  struct Arrow {
    QORMathPointf origin;
    QORMathDirectionf axis;
    QORMathVectorf side;
    int length = 0, head = 0, offset = 0;
    QORUnicodeString text;
  };

  void KeepUsedVertices();
  void SetLine(const vLineIndices& line, int kind);
  void SetOwnIndices(std::vector<uint32_t> indices, int kind);
  // The computed values, vertex by vertex: four for each of these roles, but three for a position.
  void SetOwnVertices(std::initializer_list<vIDrawInfoStream::AttributeRole> roles);
  void AddValues(const auto& vector, std::initializer_list<float> more = {});
  void ReadArrow(const Arrow& arrow);

  vGPPart& _part;
  const unsigned _index;
};

// The options must be set before the visit, since the methods for lines and edges read or change
// them.
vGPPart::vGPPart(const QORGraphicPrimitive& gp, unsigned index, uint32_t options) : _options(options) {
  Reader reader(*this, index);
  gp.Visit(reader);
}

// The topology is that of a list even for a polyline; ForEachIndex makes pairs or a strip of it
// later. A closed line over 0, 1, 2 becomes 0 1, 1 2, 2 0, or the strip 0 1 2 0.
void vGPPart::Reader::SetLine(const vLineIndices& line, int kind) {
  _part.topology = vTopology_Lines;
  _part.isIndexed = true;
  _part.line = line;
  _part._isPolyline = kind != QORLineSegments;
  _part._isClosed = kind >= QORLineClosed;
}

// The vector is moved into the part first, because the line keeps a pointer to its data.
void vGPPart::Reader::SetOwnIndices(std::vector<uint32_t> indices, int kind) {
  _part._indices = std::move(indices);
  SetLine({_part._indices.data(), static_cast<unsigned>(_part._indices.size()), 2, true}, kind);
}

void vGPPart::Reader::AddValues(const auto& vector, std::initializer_list<float> more) {
  _part._values.insert(_part._values.end(), {vector.x, vector.y, vector.z});
  _part._values.insert(_part._values.end(), more);
}

// Lays the roles out interleaved, with the step counted in floats. For a fixed plane it is 3 + 4 =
// 7, so 28 values make four vertices and the second role starts at offset 3. Call it after the
// last AddValues, as growing _values would move the data.
void vGPPart::Reader::SetOwnVertices(std::initializer_list<vIDrawInfoStream::AttributeRole> roles) {
  const auto dimension = [](auto role) { return role == ePosition ? 3u : 4u; };
  unsigned step = 0, offset = 0;
  for (const auto role : roles) step += dimension(role);
  _part.vertices.count = static_cast<uint32_t>(_part._values.size() / step);
  for (const auto role : roles) {
    _part.vertices[role] = {_part._values.data() + offset, _part.vertices.count, dimension(role)};
    _part.vertices[role].step = static_cast<uint16_t>(step);
    offset += dimension(role);
  }
}

void vGPPart::Reader::Visit3DBoundingGP(const QOR3DBoundingGP& gp) {
  if (_index != 0) return;
  _part.vertices = _part._mesh.emplace(gp).vertices;
  _part.topology = vTopology_Triangles;
  _part.isIndexed = true;
  if (HasOneNormal(_part.vertices)) KeepUsedVertices();
}

// Many such faces may share a buffer, and each needs vertices of its own for its normal.
void vGPPart::Reader::KeepUsedVertices() {
  const View& lists = _part._mesh->indices;
  const uint32_t count = _part.vertices.count;
  // With at least as many indices as vertices, the buffer is taken whole and the order stays
  // empty. Six indices into 1000 vertices, though, keep six vertices at most.
  if (lists.GetIndexCount() >= count) return;
  std::vector<uint32_t>& used = _part.order;
  lists.ForEachTriangle([&](uint32_t a, uint32_t b, uint32_t c) {
    for (const uint32_t vertex : {a, b, c})
      if (vertex < count) used.push_back(vertex);
  });
  // GetPlace searches by bisection and needs rising values without duplicates. Indices 7, 3, 7, 9
  // give the order 3, 7, 9, and index 7 then finds place 1.
  std::ranges::sort(used);
  used.erase(std::ranges::unique(used).begin(), used.end());
}

// Edges are always lists, so that those of many faces can be drawn as one.
void vGPPart::Reader::Visit3DEdgeGP(const QOR3DEdgeGP& gp) {
  QOR3DBoundingGP *face = nullptr, *other = nullptr;
  gp.GetBoundingGPs(&face, &other);
  int owned = 0;
  const vLineIndices indices(gp.GetVizPrimitive(owned));
  if (_index != 0 || !face || indices.count < 2) return;
  _part.vertices = _part._mesh.emplace(*face).vertices;
  // The mesh is kept for its vertices only. With its triangles left in, ForEachIndex would hand
  // over those of the face as well.
  _part._mesh->indices = {};
  if (HasOneNormal(_part.vertices)) {
    const vVertexColumn& positions = _part.vertices[ePosition];
    _part.vertices = {positions.values, positions.count};
    _part.topology = vTopology_Lines;
    // Here the edge has vertices of its own and no indices: 4, 5, 6 becomes the order 4, 5, 5, 6.
    // An index out of range turns into 0 instead of being skipped, which would break up the pairs.
    for (uint32_t i = 1; i < indices.count; ++i)
      for (const uint32_t vertex : {indices[i - 1], indices[i]})
        _part.order.push_back(vertex < _part.vertices.count ? vertex : 0);
    return;
  }
  _part.vertexSource = face;
  // Without this flag ForEachIndex writes pairs, whatever the caller asked for.
  _part._options &= ~KeepLineStrips;
  SetLine(indices, QORLineOpen);
}

void vGPPart::Reader::Visit3DLineGP(const QOR3DLineGP& gp) {
  const float* points = nullptr;
  int count = 0, kind = 0;
  gp.GetReadOnly(&points, &count, &kind);
  if (_index != 0 || !points || count <= 0) return;
  kind &= 3;
  _part.vertices = {points, static_cast<size_t>(count)};
  const bool isStrip = kind != QORLineSegments && _part._options & KeepLineStrips;
  _part.topology = isStrip ? vTopology_LineStrip : vTopology_Lines;
  // In these cases the points can be drawn as they lie, so no order is needed.
  if (kind == QORLineSegments || (isStrip && kind == QORLineOpen)) return;
  // Four points of an open line give 0 1, 1 2, 2 3, and a closed one adds 3 0. As a strip, the
  // closed line takes one more step and gives 0 1 2 3 0.
  for (int i = 0, last = count - (kind == QORLineOpen); i < last + isStrip; ++i) {
    _part.order.push_back(i % count);
    if (!isStrip) _part.order.push_back((i + 1) % count);
  }
}

void vGPPart::Reader::Visit3DIndexedLineGP(const QOR3DIndexedLineGP& gp) {
  if (_index != 0) return;
  float* points = nullptr;
  void* indices = nullptr;
  unsigned pointCount = 0, count = 0, type = 2;
  unsigned char packed = 0;
  gp.GetVertices(points, pointCount);
  gp.GetIndices(indices, count, packed, type);
  _part.vertices = {points, pointCount};
  SetLine({indices, count, type, packed != 0}, gp.GetLineType());
}

void vGPPart::Reader::Visit3DMarkerGP(const QOR3DMarkerGP& gp) {
  const float* points = nullptr;
  int count = 0;
  QORSymbolType symbol{};
  gp.GetReadOnly(&points, &count, &symbol);
  if (_index != 0 || count <= 0) return;
  _part.vertices = {points, static_cast<size_t>(count)};
  _part.topology = vTopology_Points;
}

void vGPPart::Reader::Visit3DFixedPlanGP(const QOR3DFixedPlanGP& gp) {
  enum Mode { Square, Corner };
  // The mode stays -1 if there is no plane or another part is asked for, and the test below then
  // leaves the part empty.
  int owned = 0, mode = -1;
  auto* const plan = _index == 0 ? static_cast<QORViz3DFixedPlan*>(gp.GetVizPrimitive(owned)) : nullptr;
  QORMathPointf origin;
  QORMathDirectionf u, v;
  float length = 1;
  if (plan) plan->Get(origin, u, v, mode, length);
  // Get has already copied everything into local variables, so the plane can go.
  if (plan && owned) plan->Release();
  if (mode != Square && mode != Corner) return;
  using Steps = std::vector<std::array<float, 2>>;
  // In steps of u and v from the origin: the square has its corners on the axes, the other form is
  // an open wedge with its point at u.
  for (const auto [a, b] : mode == Square ? Steps{{1, 0}, {0, 1}, {-1, 0}, {0, -1}}
                                          : Steps{{1.5f, 0.5f}, {1, 0}, {1.5f, -0.5f}}) {
    AddValues(QORMathPointf(origin.x + a * u.x + b * v.x, origin.y + a * u.y + b * v.y,
                            origin.z + a * u.z + b * v.z));
    AddValues(origin, {length});
  }
  SetOwnVertices({ePosition, eFixedSizeOriginAndLengthInMM});
  mode == Square ? SetOwnIndices({0, 1, 2, 3}, QORLineClosed) : SetOwnIndices({0, 1, 2}, QORLineOpen);
}

void vGPPart::Reader::ReadArrow(const Arrow& arrow) {
  // An offset of 10, a length of 100 and a head of 20 give start 10, tip 110, base 90 and width 4.
  const auto start = static_cast<float>(arrow.offset), tip = start + static_cast<float>(arrow.length),
             base = tip - static_cast<float>(arrow.head), width = static_cast<float>(arrow.head) / 5;
  const auto add = [&](float x, float y) { AddValues(arrow.axis, {x}), AddValues(arrow.origin, {y}); };
  if (_index == 0) {
    add(start, 0), add(base, 0), add(base, width), add(tip, 0), add(base, -width);
    SetOwnVertices({eArrowXAxisAndXValue, eArrowOriginAndYValue});
    // Runs along the shaft to the base, then round the head and back to the base, as one open
    // line.
    return SetOwnIndices({0, 1, 2, 3, 4, 1}, QORLineOpen);
  }
  vICharacterFont* const fonts =
      _index == 1 && arrow.text.GetLengthInChar() != 0 ? GetGlobalCharacterFont() : nullptr;
  vITextureFont* const font = fonts ? fonts->GetTextureFont(0) : nullptr;
  std::vector<vITextureFont::Corner> corners;
  if (font) font->AddCharacters(arrow.text);
  if (!font || FAILED(font->LayOut(arrow.text, corners)) || corners.empty()) return;
  for (const vITextureFont::Corner& corner : corners) {
    // All corners of the label share one anchor beside the head, and differ only in the position
    // and texture coordinates that follow.
    add(base, 3 * width);
    _part._values.insert(_part._values.end(),
                         {corner.position[0], corner.position[1], corner.uv[0], corner.uv[1]});
  }
  SetOwnVertices({eArrowXAxisAndXValue, eArrowOriginAndYValue, eArrowTextScreenAndTextureCoord});
  std::vector<uint32_t> quads;
  // Four corners make two triangles, 0 1 2 and 2 1 3; an incomplete group at the end is left out.
  for (uint32_t k = 0; k + 4 <= corners.size(); k += 4)
    quads.insert(quads.end(), {k, k + 1, k + 2, k + 2, k + 1, k + 3});
  SetOwnIndices(std::move(quads), QORLineSegments);
  // Has to come after SetOwnIndices, which sets the topology to lines. The kind QORLineSegments
  // lets the indices through unchanged.
  _part.topology = vTopology_Triangles;
}

void vGPPart::Reader::Visit3DFixedArrowGP(const QOR3DFixedArrowGP& gp) {
  Arrow arrow;
  gp.Get(arrow.origin, arrow.axis, arrow.side, arrow.length, arrow.head, arrow.offset, arrow.text);
  _part.hasFixedSize = true;
  ReadArrow(arrow);
}

void vGPPart::Reader::Visit3DArrowGP(const QOR3DArrowGP& gp) {
  Arrow arrow;
  char* text = nullptr;
  gp.Get(arrow.origin, arrow.axis, arrow.side, arrow.length, arrow.head, arrow.offset, text);
  if (text) arrow.text = QORUnicodeString(text);
  // Get leaves the text to the caller, so it is released here once it has been copied; a null
  // pointer does no harm.
  std::free(text);
  ReadArrow(arrow);
}
