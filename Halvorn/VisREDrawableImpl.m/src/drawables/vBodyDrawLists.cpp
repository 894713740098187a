/*
 * Turns the index ranges laid out for a body's edges, points, wires and isopars into draw records,
 * filed under the view modes that show them. AddAll chooses the keys; the other Add methods pick a
 * look for each element, refer it to the build's pools and let Gather join the ranges whose
 * attribute words agree. Everything ends up in drawDesc of the shared TemporaryDrawInfo, whose
 * primitivesMap must be filled before AddAll runs.
 */
#include "drawables/vBodyDrawLists.h"

#include <algorithm>
#include <utility>

#include "mesh/QORBodyLook.h"

using enum vBodySemantic;
using Element = vBodyView::Element;

namespace {

constexpr uint32_t Faces = QORViewFaces, Edges = QORViewEdges, Mono = QORViewMonochromeFaces,
                   Hidden = QORViewHiddenEdges, Faint = QORViewTransparentSmoothEdges,
                   NoSmooth = QORViewWithoutSmoothEdges;
// Shares a word with the QORView flags, so it must stay clear of the bits that they use.
constexpr uint32_t OnlyStepEdges = 1 << 29;

// A bit in the mask but not in the value has to be clear: free points need Edges set and
// QORViewWithoutPoints clear.
constexpr ViewModeKey EdgeKey = {Edges, Edges}, HiddenEdgeKey = {Hidden, Hidden},
                      FreePointKey = {QORViewWithoutPoints | Edges, Edges},
                      WireKey = {QORViewWithoutWires, 0};

// Both conditions must hold. EdgeKey + WireKey gives the mask Edges | QORViewWithoutWires and the
// value Edges. A bit that one key wants clear and the other set comes out as set, so don't add
// keys that contradict each other.
ViewModeKey operator+(ViewModeKey a, ViewModeKey b) {
  return {a.mask | b.mask, a.value | b.value};
}

// Only a key with OnlyStepEdges in its value leaves anything out; with the bit in the mask alone,
// all smooth edges are drawn, step edges included.
bool IsLeftOut(vBodySemantic semantic, ViewModeKey key, const Element& edge) {
  return semantic == eSemanticISMEdge && key.value & OnlyStepEdges && !edge.isStepEdge;
}

}  // namespace

// The attributes are copied, so a null pointer is replaced here once and GatherLines can pass an
// address without a test.
vBodyDrawLists::vBodyDrawLists(const vBodyView& body, TemporaryDrawInfo& build, const Attributes* dominant)
    : _body(body), _build(build), _dominant(dominant ? *dominant : QORBodyLook::InheritedLook) {}

void vBodyDrawLists::AddAll() {
  const auto has = [&](vBodySemantic semantic) { return !_body.elements[semantic].empty(); };
  for (const vBodySemantic semantic : {eSemanticEdge, eSemanticBEdge, eSemanticISHAEdge})
    if (has(semantic)) AddEdges(semantic, {});
  if (has(eSemanticISMEdge)) {
    // With a step edge count there are four lists instead of two: each look once for all smooth
    // edges and once for step edges alone. Without it the bit stays out of the masks and has no
    // influence.
    const uint32_t steps = _build.IsHighCurvatureStepEdgesCountInitialized() ? OnlyStepEdges : 0;
    for (const ViewModeKey how : {ViewModeKey{NoSmooth | Faint, 0}, ViewModeKey{Faint, Faint}}) {
      AddEdges(eSemanticISMEdge, how + ViewModeKey{steps, 0});
      if (steps != 0) AddEdges(eSemanticISMEdge, how + ViewModeKey{steps, steps});
    }
  }
  // The corners of a body that has wires go with them.
  const ViewModeKey cornerKey = has(eSemanticWireEdge) ? EdgeKey + WireKey : EdgeKey;
  for (const vBodySemantic semantic : {eSemanticBPoint, eSemanticISHPoint, eSemanticISMPoint})
    if (has(semantic)) AddPoints(semantic, cornerKey);
  if (has(eSemanticSurfPoint)) AddPoints(eSemanticSurfPoint, EdgeKey);
  // AddLines and AddIsopars drop empty lists themselves, whereas AddPoints files what it gets,
  // hence the tests around its calls.
  AddLines(eSemanticWireEdge, WireKey, 0);
  AddIsopars();
  if (has(eSemanticFreePoint)) AddPoints(eSemanticFreePoint, FreePointKey);
}

std::vector<DrawRecord> vBodyDrawLists::Gather(const GPIdxMap& map, uint8_t flags,
                                               const std::function<std::optional<uint32_t>(size_t)>& lookOf) {
  std::vector<DrawRecord> pieces;
  // Looks are asked for in element order, before any sorting; GatherLines relies on this to reuse
  // the word of the element before. Empty ranges never reach lookOf.
  for (size_t i = 0; i < map.m_IdxMap.size(); ++i) {
    if (const auto look = map.m_IdxMap[i].count != 0 ? lookOf(i) : std::nullopt)
      pieces.push_back({map.m_IdxMap[i], *look, static_cast<uint8_t>(map.m_GPId), flags});
  }
  // The assembly takes the upper half, so assembly 1 at index 900 comes before assembly 2 at index
  // 5.
  const auto place = [](const DrawRecord& draw) {
    return uint64_t{draw.range.assembly} << 32 | draw.range.first;
  };
  if (!std::ranges::is_sorted(pieces, {}, place)) std::ranges::sort(pieces, {}, place);
  std::vector<DrawRecord> draws;
  for (const DrawRecord& piece : pieces) {
    vIndexBufferRange* const run =
        draws.empty() || draws.back().attribute != piece.attribute ? nullptr : &draws.back().range;
    // Strips have one restart index between them. A strip at 0 with 4 indices is followed by one
    // at 5, since 0 + 4 + 1 = 5; if that has 3, the joined range counts 4 + 1 + 3 = 8. Other
    // topologies must touch exactly.
    const bool restarts = piece.range.primitive == vTopology_LineStrips;
    if (run && run->assembly == piece.range.assembly && run->primitive == piece.range.primitive &&
        run->first + run->count + restarts == piece.range.first)
      run->count += restarts + piece.range.count;
    else
      draws.push_back(piece);
  }
  return draws;
}

void vBodyDrawLists::AddEdges(vBodySemantic semantic, ViewModeKey key) {
  AddLines(semantic, key + EdgeKey, 0);
  AddLines(semantic, key + HiddenEdgeKey, DrawRecord::HiddenEdges);
}

// With the looks that they have in the view mode of the key.
auto vBodyDrawLists::GatherLines(vBodySemantic semantic, ViewModeKey key, uint8_t flags) const
    -> std::vector<DrawRecord> {
  const std::vector<Element>& lines = _body.elements[semantic];
  // Sharp edges are darkened, smooth ones made faint, and borders stand out, when they are replayed.
  const Attributes* const plain = _body.edgeLook ? &*_body.edgeLook : nullptr;
  const Element* last = nullptr;
  uint32_t word = 0;
  return Gather(_build.primitivesMap[semantic], flags, [&](size_t i) -> std::optional<uint32_t> {
    const Element& line = lines[i];
    // Must come before the exchange, so that an edge that is left out doesn't become the one that
    // the next is compared with.
    if (IsLeftOut(semantic, key, line)) return {};
    const Element* const former = std::exchange(last, &line);
    // Key, flags and dominant look are the same for the whole list, so equal attributes give an
    // equal word and the look needn't be worked out again.
    if (former && former->hasOwnAttributes == line.hasOwnAttributes && former->attributes == line.attributes)
      return word;
    const QORBodyLook::EdgeLook look =
        QORBodyLook::GetEdgeLook(line.hasOwnAttributes ? &line.attributes : nullptr, QORVizEdge,
                                 static_cast<int>(key.value), plain, &_dominant);
    return word = _build.pools.Refer(
               (flags & DrawRecord::HiddenEdges ? QORBodyLook::AsHidden(look) : look).attributes);
  });
}

// A line without a colour of its own has another one where faces aren't shaded.
void vBodyDrawLists::AddLines(vBodySemantic semantic, ViewModeKey key, uint8_t flags) {
  const auto hasColor = [](const Element& line) {
    return line.hasOwnAttributes && !QORBodyLook::InheritsColor(line.attributes);
  };
  const bool areColored = std::ranges::all_of(_body.elements[semantic], hasColor);
  // The keys in one call must lead to the same look, because the draws are gathered for the first
  // and filed under each.
  const auto add = [&](std::initializer_list<ViewModeKey> alike) {
    const std::vector<DrawRecord> draws = GatherLines(semantic, key + *alike.begin(), flags);
    for (const ViewModeKey how : alike)
      if (!draws.empty()) _build.drawDesc.AddDraw(key + how, draws);
  };
  if (areColored) return add({{}});
  // The three keys exclude each other and cover every setting of the two bits: Faces without Mono,
  // no Faces, and both.
  add({{Faces | Mono, Faces}});
  add({{Faces, 0}, {Faces | Mono, Faces | Mono}});
}

void vBodyDrawLists::AddPoints(vBodySemantic semantic, ViewModeKey key) {
  _build.drawDesc.AddDraw(key, Gather(_build.primitivesMap[semantic], 0, [&](size_t i) {
                            const Element& points = _body.elements[semantic][i];
                            return _build.pools.Refer(vGfxAttribPoint{
                                points.hasOwnAttributes ? points.attributes : QORBodyLook::PlainPointLook,
                                static_cast<uint32_t>(points.symbol)});
                          }));
}

void vBodyDrawLists::AddIsopars() {
  const std::vector<DrawRecord> draws = Gather(_build.primitivesMap[eSemanticIsopar], 0, [&](size_t i) {
    return _build.pools.Refer(_body.elements[eSemanticIsopar][i].attributes);
  });
  if (!draws.empty()) _build.drawDesc.AddDraw(EdgeKey, draws);
}
