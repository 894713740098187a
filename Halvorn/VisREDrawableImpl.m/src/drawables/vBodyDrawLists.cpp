#include "drawables/vBodyDrawLists.h"

#include <algorithm>

#include "mesh/QORBodyLook.h"
#include "primitives/QOR3DBoundingGP.h"
#include "settings/QORVisualizationSettings.h"

using enum vBodySemantic;
using Element = vBodyView::Element;
using QORBodyLook::InheritedColor;
using QORBodyLook::InheritsColor;
using QORBodyLook::TakeColor;

namespace {

constexpr uint32_t Faces = QORViewFaces, Edges = QORViewEdges, Mono = QORViewMonochromeFaces,
                   Hidden = QORViewHiddenEdges, Faint = QORViewTransparentSmoothEdges,
                   NoSmooth = QORViewWithoutSmoothEdges;
constexpr uint32_t Isopars = 1 << 8, NoVertices = 1 << 15, Colored = 1 << 16, OnlyStepEdges = 1 << 29;

constexpr ViewModeKey EdgeKeys[] = {{Colored | Mono | Edges, Edges},
                                    {Hidden | Mono | Edges, Hidden | Edges},
                                    {Mono | Edges, Mono | Edges},
                                    {Hidden | Mono | Edges, Hidden | Mono | Edges},
                                    {Colored, Colored}};
constexpr ViewModeKey VertexKey = {NoVertices | Edges, Edges};
constexpr ViewModeKey SurfacicPointKeys[] = {{NoVertices | Faint | Edges, Edges},
                                             {NoVertices | Faint | Edges, Faint | Edges}};
constexpr ViewModeKey FreePointKey = {QORViewWithoutPoints | Edges, Edges},
                      WireKey = {QORViewWithoutWires, 0}, IsoparKey = {Isopars, Isopars};

// Those of edges, once for plain smooth edges and once for faint ones.
std::vector<ViewModeKey> GetSmoothEdgeKeys(bool withStepEdges) {
  std::vector<ViewModeKey> keys;
  for (const ViewModeKey how : {ViewModeKey{NoSmooth | Faint, 0}, ViewModeKey{Faint, Faint}}) {
    for (ViewModeKey key : EdgeKeys) {
      key = {key.mask | how.mask | (withStepEdges ? OnlyStepEdges : 0), key.value | how.value};
      // Coloured edges are also drawn plainly below their faint form.
      if (key.value == Colored) key.mask &= ~Faint;
      keys.push_back(key);
      if (withStepEdges) keys.push_back({key.mask, key.value | OnlyStepEdges});
    }
  }
  return keys;
}

QORGraphicAttributeSet GetColorlessLook() {
  QORGraphicAttributeSet look;
  look.SetColor(InheritedColor);
  look.SetThickness(2);
  return look;
}

QORGraphicAttributeSet GetBorderLook() {
  QORGraphicAttributeSet look;
  look.SetType(QORTypeEdge);
  look.SetLineType(0);
  QORBodyLook::TakeBorderLook(look);
  return look;
}

bool IsLeftOut(vBodySemantic semantic, ViewModeKey key, const Element& edge) {
  return semantic == eSemanticISMEdge && key.value & OnlyStepEdges && !edge.isStepEdge;
}

}  // namespace

vBodyDrawLists::vBodyDrawLists(const vBodyView& body, TemporaryDrawInfo& build, const Attributes* dominant)
    : _body(body), _build(build), _dominant(dominant ? *dominant : QORBodyLook::InheritedLook) {}

void vBodyDrawLists::AddAll() {
  const auto has = [&](vBodySemantic semantic) { return !_body.elements[semantic].empty(); };
  for (const vBodySemantic semantic : {eSemanticEdge, eSemanticBEdge, eSemanticISHAEdge}) {
    if (!has(semantic)) continue;
    for (const ViewModeKey key : EdgeKeys) AddEdges(semantic, key);
  }
  if (has(eSemanticISMEdge)) {
    for (const ViewModeKey key : GetSmoothEdgeKeys(_build.IsHighCurvatureStepEdgesCountInitialized()))
      AddEdges(eSemanticISMEdge, key);
  }
  for (const vBodySemantic semantic : {eSemanticBPoint, eSemanticISHPoint, eSemanticISMPoint}) {
    if (has(semantic)) AddPoints(semantic, VertexKey);
  }
  if (has(eSemanticSurfPoint)) {
    for (const ViewModeKey key : SurfacicPointKeys) AddPoints(eSemanticSurfPoint, key);
  }
  if (has(eSemanticFreePoint)) AddPoints(eSemanticFreePoint, FreePointKey);
  AddWires();
  AddIsopars();
}

std::vector<DrawRecord> vBodyDrawLists::Gather(const GPIdxMap& map, uint8_t flags,
                                               const std::function<std::optional<uint32_t>(size_t)>& lookOf) {
  std::vector<DrawRecord> pieces;
  for (size_t i = 0; i < map.m_IdxMap.size(); ++i) {
    if (const auto look = map.m_IdxMap[i].count != 0 ? lookOf(i) : std::nullopt)
      pieces.push_back({map.m_IdxMap[i], *look, static_cast<uint8_t>(map.m_GPId), flags});
  }
  const auto place = [](const DrawRecord& draw) {
    return uint64_t{draw.range.assembly} << 32 | draw.range.first;
  };
  if (!std::ranges::is_sorted(pieces, {}, place)) std::ranges::sort(pieces, {}, place);
  std::vector<DrawRecord> draws;
  for (const DrawRecord& piece : pieces) {
    vIndexBufferRange* const run =
        draws.empty() || draws.back().attribute != piece.attribute ? nullptr : &draws.back().range;
    const bool restarts = piece.range.primitive == vTopology_LineStrips;
    if (run && run->assembly == piece.range.assembly && run->primitive == piece.range.primitive &&
        run->first + run->count + restarts == piece.range.first)
      run->count += restarts + piece.range.count;
    else
      draws.push_back(piece);
  }
  return draws;
}

void vBodyDrawLists::MakeHidden(Attributes& attributes) {
  constexpr unsigned Dashed = 2;
  attributes.SetThickness(1);
  attributes.SetLineType(Dashed);
}

// The edges and points of a body that has wires go with them.
ViewModeKey vBodyDrawLists::HideWithWires(ViewModeKey key) const {
  if (!_body.elements[eSemanticWireEdge].empty()) key.mask |= QORViewWithoutWires;
  return key;
}

auto vBodyDrawLists::GetPlainEdgeLook(uint32_t viewMode) const -> Attributes {
  Attributes look = _body.attributes[eSemanticEdge].value_or(GetColorlessLook());
  if (!_body.attributes[eSemanticEdge]) look.SetType(QORTypeEdge);
  if (InheritsColor(look) && viewMode & Mono) TakeColor(look, _dominant);
  if (viewMode & Hidden) MakeHidden(look);
  return look;
}

auto vBodyDrawLists::GetElementLook(vBodySemantic semantic, uint32_t viewMode) const -> Attributes {
  if (semantic == eSemanticBEdge && QORGetBorderEdgesMode()) return GetBorderLook();
  const auto &own = _body.attributes[semantic], &plain = _body.attributes[eSemanticEdge];
  Attributes look = own.value_or(GetColorlessLook());
  const bool followsWires = _body.faces.empty() == (_body.repClass == vBodyView::Surfacic);
  if (const auto model = plain || !followsWires ? plain : _body.attributes[eSemanticWireEdge];
      model && !own) {
    look.SetThickness(model->GetThickness());
    look.SetLineType(model->GetLineType());
  }
  if (InheritsColor(look) && !(viewMode & Faint)) {
    const bool isLikeFaces = !InheritsColor(_dominant) && viewMode & (Colored | Mono);
    TakeColor(look, isLikeFaces ? _dominant : plain.value_or(QORBodyLook::InheritedLook));
    if (viewMode & Hidden) MakeHidden(look);
  }
  look.SetType(QORTypeEdge);
  return look;
}

// What has no colour of its own takes that of the faces where these aren't shown.
void vBodyDrawLists::ForEachPass(ViewModeKey key, const Attributes& look, auto add) {
  const bool takesColor =
      look.GetColor() == InheritedColor || (InheritsColor(look) && !(key.value & (Colored | Mono)));
  if (!takesColor && (key.value & (Faint | Mono)) != Faint) return add(key, look);
  Attributes alone = look;
  if (takesColor) TakeColor(alone, _dominant);
  add({key.mask | Faces, key.value}, alone);
  add({key.mask | Faces, key.value | Faces}, look);
}

void vBodyDrawLists::AddEdges(vBodySemantic semantic, ViewModeKey key) {
  const std::vector<Element>& edges = _body.elements[semantic];
  Attributes look =
      semantic == eSemanticEdge ? GetPlainEdgeLook(key.value) : GetElementLook(semantic, key.value);
  if (semantic != eSemanticEdge) key = HideWithWires(key);
  if (key.value & Colored && (semantic == eSemanticEdge || edges[0].kind != Element::Line)) {
    const auto differ = [](const auto& a, const auto& b) { return a.attributes != b.attributes; };
    if (_body.faces.empty() || std::ranges::adjacent_find(_body.faces, differ) != _body.faces.end())
      return AddEdgesInColorsOfFaces(semantic, key, look);
    TakeColor(look, _body.faces[0].attributes);
  }
  ForEachPass(key, look, [&](ViewModeKey pass, const Attributes& attributes) {
    const uint32_t word = _build.pools.Refer(attributes);
    const auto lookOf = [&](size_t i) {
      return IsLeftOut(semantic, key, edges[i]) ? std::nullopt : std::optional(word);
    };
    _build.drawDesc.AddDraw(pass, Gather(_build.primitivesMap[semantic],
                                         key.value & Hidden ? DrawRecord::HiddenEdges : 0, lookOf));
  });
}

// Of two faces the smaller one colours the edge. The edges of a vertex-buffer rep don't know their faces.
auto vBodyDrawLists::GetLookFromFaces(vBodySemantic semantic, const Element& edge, Attributes look)
    -> Attributes {
  if (_body.repClass != vBodyView::Surfacic)
    return edge.kind == Element::Edge && edge.hasOwnAttributes ? edge.attributes : look;
  if (semantic == eSemanticBEdge && !(edge.faces[0] && edge.faces[1])) return look;
  if (_faceLooks.empty()) {
    for (const vBodyView::Face& face : _body.faces) _faceLooks.emplace(face.gp, face.attributes);
    _faceLooks.erase(nullptr);
  }
  const auto first = _faceLooks.find(edge.faces[0]), second = _faceLooks.find(edge.faces[1]),
             none = _faceLooks.end();
  const bool isSecond = second != none && (first == none || edge.faces[1]->GetSphereRadius() <=
                                                                edge.faces[0]->GetSphereRadius());
  if (const auto face = isSecond ? second : first; face != none) {
    if (face->second.GetColor() == Attributes::RGBAColor) TakeColor(look, face->second);
    look.SetColor(face->second.GetColor());
  }
  return look;
}

void vBodyDrawLists::AddEdgesInColorsOfFaces(vBodySemantic semantic, ViewModeKey key,
                                             const Attributes& look) {
  _build.drawDesc.AddDraw(key,
                          Gather(_build.primitivesMap[semantic], 0, [&](size_t i) -> std::optional<uint32_t> {
                            const Element& edge = _body.elements[semantic][i];
                            if (IsLeftOut(semantic, key, edge)) return {};
                            return _build.pools.Refer(GetLookFromFaces(semantic, edge, look));
                          }));
}

// What has no colour of its own takes that of the faces where these aren't shown, as in display lists.
void vBodyDrawLists::AddWires() {
  const std::vector<Element>& wires = _body.elements[eSemanticWireEdge];
  const Attributes* const plain =
      _body.attributes[eSemanticEdge] ? &*_body.attributes[eSemanticEdge] : nullptr;
  const auto add = [&](ViewModeKey how) {
    const std::vector<DrawRecord> draws = Gather(_build.primitivesMap[eSemanticWireEdge], 0, [&](size_t i) {
      const Attributes* const own = wires[i].hasOwnAttributes ? &wires[i].attributes : nullptr;
      return _build.pools.Refer(
          QORBodyLook::GetEdgeLook(own, QORVizWireEdge, static_cast<int>(how.value), plain, &_dominant)
              .attributes);
    });
    if (!draws.empty()) _build.drawDesc.AddDraw({WireKey.mask | how.mask, WireKey.value | how.value}, draws);
  };
  if (std::ranges::all_of(wires, [](const Element& wire) {
        return wire.hasOwnAttributes && !InheritsColor(wire.attributes);
      }))
    return add({});
  for (const ViewModeKey how : {ViewModeKey{Faces, 0}, {Faces | Mono, Faces}, {Faces | Mono, Faces | Mono}})
    add(how);
}

void vBodyDrawLists::AddPoints(vBodySemantic semantic, ViewModeKey key) {
  _build.drawDesc.AddDraw(
      HideWithWires(key), Gather(_build.primitivesMap[semantic], 0, [&](size_t i) {
        const Element& points = _body.elements[semantic][i];
        return _build.pools.Refer(vGfxAttribPoint{points.hasOwnAttributes ? points.attributes : Attributes(),
                                                  static_cast<uint32_t>(points.symbol)});
      }));
}

void vBodyDrawLists::AddIsopars() {
  const std::vector<DrawRecord> draws = Gather(_build.primitivesMap[eSemanticIsopar], 0, [&](size_t i) {
    return _build.pools.Refer(_body.elements[eSemanticIsopar][i].attributes);
  });
  if (!draws.empty()) _build.drawDesc.AddDraw(IsoparKey, draws);
}
