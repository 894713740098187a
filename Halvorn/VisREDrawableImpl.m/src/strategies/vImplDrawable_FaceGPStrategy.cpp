/*
 * Turns the faces of a body and of its levels of detail into triangle indices, vertices and draws.
 * Faces are counted and grouped by look, then placed group by group, so that a draw can cover a
 * whole group; the draws come after the placing, as they copy ranges that it completes. A face
 * with a normal of its own can't share vertices: its corners get copies behind the shared ones.
 * Counting, index copy and vertex copy find these by walking the faces alike, so a change to the
 * walk or to the order of faces has to suit all three.
 */
#include "strategies/vImplDrawable_FaceGPStrategy.h"

#include "graph/QORSupportTypes.h"
#include "materials/VisMaterialApplication.h"
#include "strategies/QORTootleOptimizer.h"
#include "strategies/vStreamWriters.h"

using enum vBodySemantic;
using Face = vBodyView::Face;
using Strategy = vImplDrawable_FaceGPStrategy;
using View = QORViz3DFaceView;

namespace {

// Hands the corners of a face to `number`, which answers what to call each, and then the triangles to
// `triangle`. Neighbours in a strip or a fan share their corners; a strip begins anew behind a triangle that
// repeats one. With `newestFirst` a triangle of a strip begins at its new corner.
template <class Index, unsigned Divisor>
void Walk(const View& face, bool newestFirst, auto number, auto triangle) {
  // Indices that aren't packed are three times the number of their vertex, so 12 names vertex 4.
  const auto* at = static_cast<const Index*>(face.indices[View::Triangles]);
  const auto corner = [&](size_t i) { return number(uint32_t{at[i]} / Divisor); };
  for (unsigned i = 0, count = face.count[View::Triangles]; i < count; ++i, at += 3) {
    // Declared one after another because the callback may count its calls; as arguments of one
    // call they could be evaluated in any order.
    const uint32_t a = corner(0), b = corner(1), c = corner(2);
    triangle(a, b, c);
  }
  at = static_cast<const Index*>(face.indices[View::Strips]);
  for (const unsigned length : std::span(face.lengths[View::Strips], face.count[View::Strips])) {
    bool isInRun = false;
    uint32_t a = 0, b = 0;
    // Written as a sum, since length - 2 would wrap around for strips of fewer than two corners.
    for (unsigned k = 0; k + 2 < length; ++k) {
      if (at[k] == at[k + 1] || at[k] == at[k + 2] || at[k + 1] == at[k + 2]) {
        isInRun = false;
        continue;
      }
      const bool isOdd = k % 2;
      const uint32_t c = corner(k + 2);
      // A new run names all three corners, in the order in which newestFirst puts them out, so
      // that numbers given in turn come as n, n + 1, n + 2. Later triangles of the run name only
      // their new corner.
      if (!std::exchange(isInRun, true)) {
        if (isOdd) b = corner(k + 1);
        a = corner(k);
        if (!isOdd) b = corner(k + 1);
      }
      // Odd triangles swap two corners to keep the winding. The strip 0 1 2 3 gives 0 1 2 and 1 3
      // 2, or with newestFirst 2 0 1 and 3 2 1, which are the same triangles turned.
      if (newestFirst)
        triangle(c, isOdd ? b : a, isOdd ? a : b);
      else
        triangle(a, isOdd ? c : b, isOdd ? b : c);
      a = std::exchange(b, c);
    }
    at += length;
  }
  at = static_cast<const Index*>(face.indices[View::Fans]);
  for (const unsigned length : std::span(face.lengths[View::Fans], face.count[View::Fans])) {
    if (length > 2) {
      // The hub is named once for the whole fan: 0 1 2 3 gives 0 1 2 and 0 2 3 from four corners.
      const uint32_t hub = corner(0);
      for (uint32_t k = 2, b = corner(1); k < length; ++k) {
        const uint32_t c = corner(k);
        triangle(hub, std::exchange(b, c), c);
      }
    }
    at += length;
  }
}

void Walk(const View& face, bool newestFirst, auto number, auto triangle) {
  const auto walk = [&]<class Index>(Index) {
    if (face.packed)
      Walk<Index, 1>(face, newestFirst, number, triangle);
    else
      Walk<Index, 3>(face, newestFirst, number, triangle);
  };
  face.indexType == 0 ? walk(uint8_t()) : face.indexType == 1 ? walk(uint16_t()) : walk(uint32_t());
}

void CopyShared(const Face& face, const vBodyView::VertexTable& table, unsigned baseVertex,
                vIndexWriter out) {
  if (face.buffer == vBodyView::NoBuffer) return;
  const uint32_t count = table.buffers[face.buffer].vertices.count,
                 base = baseVertex + table.buffers[face.buffer].base;
  Walk(face.indices, false, std::identity(), [&out, count, base](uint32_t a, uint32_t b, uint32_t c) {
    // A triangle with a vertex beyond the buffer collapses to the buffer's first one and still
    // fills its three places. With count 4 and base 10, the corners 1 2 7 become 10 10 10.
    if (std::max({a, b, c}) >= count) a = b = c = 0;
    out.Put(base + a, base + b, base + c);
  });
}

// The key holds the address of the face's own decals. Analysis and placing must therefore see the
// same face objects; for a copied face with decals the group wouldn't be found.
UniqueMatMapKey GetGroup(const Face& face) {
  return {face.attributes, face.material, face.decals.empty() ? nullptr : &face.decals};
}

uint32_t ReferToMaterial(vAttributePools& pools, const UniqueMatMapKey& group) {
  if (!group.material && !group.decals) return pools.Refer(group.gas);
  vGfxAttribMat look(group.gas, group.material);
  if (group.decals) look.decals = *group.decals;
  return pools.Refer(look);
}

// Groups that follow one another and look alike make one draw.
std::vector<DrawRecord> ListGroups(const UniqueMatMap& groups, bool withMaterials, uint8_t flags,
                                   TemporaryDrawInfo& build) {
  std::vector<DrawRecord> draws;
  uint32_t first = 0;
  for (const auto& [key, counts] : SortByOrdinal(groups)) {
    if (counts.list == 0) continue;
    const uint32_t look = withMaterials ? ReferToMaterial(build.pools, key) : build.pools.Refer(key.gas);
    // Without materials, neighbouring groups that differ only in material get the same reference
    // and merge. Groups of 30, 12 and 6 indices with references 5, 5 and 7 make two draws, of 42
    // indices from 0 and of 6 from 42.
    if (draws.empty() || draws.back().attribute != look)
      draws.push_back({{first, 0, build.assemblyIndices[vBodyView::Slots::faces], vTopology_Triangles},
                       look,
                       vDrawableSemantic::kFace,
                       flags});
    draws.back().range.count += counts.list;
    // Must advance as LayOutGroups does, by ordinal and from 0, or the draws would miss the places
    // that _AssignRange gave to the faces.
    first += counts.list;
  }
  return draws;
}

}  // namespace

PrimitivesInfo Strategy::_CountIndices(const View& face, uint32_t* expandedVertexCount) const {
  // Triangle lists need no walk, as each corner is an index, so they are taken out of the copy.
  // Only strips and fans are walked: 2 triangles and a strip of 5 without repeats make 6 + 9 = 15
  // indices but 6 + 5 = 11 corners. The corners count only for a face with its own normal.
  View runs = face;
  uint32_t indices = 3 * std::exchange(runs.count[View::Triangles], 0), corners = indices;
  Walk(
      runs, false, [&](uint32_t) { return corners++; }, [&](auto...) { indices += 3; });
  if (face.normal && expandedVertexCount) *expandedVertexCount += corners;
  return {indices};
}

// Ranges are appended, so the maps must come in empty for range i to be that of face i. The
// beginnings recorded for the faces are provisional, as _AssignRange replaces them; those of the
// levels of detail stay.
void Strategy::_AnalyseFaces(const vBodyView& body, TemporaryDrawInfo& build,
                             PrimitivesInfoData& found) const {
  GPIdxMap& map = build.primitivesMap[eSemanticFace];
  const auto record = [](std::vector<vIndexBufferRange>& ranges, PrimitivesInfo& total,
                         const PrimitivesInfo& own) {
    ranges.push_back({total.listIndexCount, own.listIndexCount, 0, vTopology_Triangles});
    total += own;
  };
  // Levels that have the same slot follow one another in it; a level with a slot to itself begins
  // at 0.
  for (size_t i = 0; i < body.lods.size(); ++i)
    record(map.m_LODIdxMap, found.level[body.GetLODSlot(i) - vBodyView::Slots::firstLOD],
           _CountIndices(body.lods[i].indices, &found.expandedLODVertexCount));
  map.m_IdxMap.reserve(body.faces.size());
  for (const Face& face : body.faces) {
    record(map.m_IdxMap, found.running, _CountIndices(face.indices, &found.expandedVertexCount));
    found.transparentFaceCount += face.attributes.GetTransparentMode();
    EnterGroup(found.groups, GetGroup(face)).Count(map.m_IdxMap.back());
  }
}

void Strategy::_AssignRange(const vBodyView& body, const PrimitivesInfoData& found,
                            TemporaryDrawInfo& build) const {
  GPIdxMap& map = build.primitivesMap[eSemanticFace];
  IdxOffsets cursor;
  std::vector<IdxOffsets> starts = LayOutGroups(found.groups, cursor);
  for (size_t i = 0; i < body.faces.size(); ++i) {
    // Faces of 6, 9 and 3 indices with looks A, B, A make groups of 9 and 9, which begin at 0 and
    // 9. The faces then land at 0, 9 and 6, while their ranges keep the order of the faces.
    starts[GetOrdinal(found.groups, GetGroup(body.faces[i]))].Place(map.m_IdxMap[i]);
    map.m_IdxMap[i].assembly = build.assemblyIndices[vBodyView::Slots::faces];
  }
  for (size_t i = 0; i < body.lods.size(); ++i)
    map.m_LODIdxMap[i].assembly = build.assemblyIndices[body.GetLODSlot(i)];
}

void Strategy::_CreateOptimizedCommands(const vBodyView& body, const PrimitivesInfoData& found,
                                        TemporaryDrawInfo& build) const {
  const auto addPass = [&](ViewModeKey key, bool withMaterials, uint8_t flags) {
    // A single transparent face marks the draws of the whole pass, at all levels.
    if (found.transparentFaceCount != 0) flags |= DrawRecord::Transparent;
    std::vector<vDrawDesc::Level> levels;
    levels.push_back({body.sag, ListGroups(found.groups, withMaterials, flags, build)});
    for (size_t i = 0; i < body.lods.size(); ++i) {
      // A level is added even when it has no indices; it then draws nothing, but keeps its sag in
      // the list.
      levels.push_back({body.lods[i].sag, {}});
      if (const vIndexBufferRange& range = build.primitivesMap[eSemanticFace].m_LODIdxMap[i];
          range.count != 0)
        levels.back().draws = {
            {range, build.pools.Refer(body.lods[i].attributes), vDrawableSemantic::kFace, flags}};
    }
    if (body.lastLine.points.count != 0) levels.push_back({body.lastLineSag, {}});
    build.drawDesc.AddDraws(key, levels);
  };
  const auto addPasses = [&](ViewModeKey key, uint8_t flags) {
    // With materials there are two passes, told apart by the materials bit of the value, which the
    // mask must then include. Without them one pass is enough, and the mask leaves the bit out.
    if (body.hasMaterials) key.mask |= QORViewMaterials;
    addPass(key, false, flags);
    key.value |= QORViewMaterials;
    if (body.hasMaterials) addPass(key, true, flags);
  };
  addPasses({QORViewFaces, QORViewFaces}, 0);
  // Without edges, the sides of the triangles stand for them.
  const auto edges = std::span(body.elements).subspan(eSemanticEdge, eSemanticBPoint - eSemanticEdge);
  // One element in any of these lists is enough to leave this pass out, even an element that
  // yields no indices.
  if (std::ranges::all_of(edges, [](const auto& elements) { return elements.empty(); }))
    addPasses({QORViewFaces | QORViewEdges, QORViewEdges}, DrawRecord::AsEdges);
}

void Strategy::_CopyIndex(const vBodyView& body, const vDrawInfoAdapter& adapter,
                          std::span<uint32_t> destination, unsigned baseVertex, unsigned lodStart,
                          unsigned lodCount) const {
  // A lodCount of 0 asks for the faces themselves, and lodStart is then ignored.
  const bool isLOD = lodCount != 0;
  const auto ranges = adapter.GetRanges(vDrawableSemantic::kFace, isLOD);
  const vBodyView::VertexTable& table = body.GetVertices(isLOD);
  const std::vector<Face>& faces = isLOD ? body.lods : body.faces;
  // Both ends are clamped to what exists, and the sum is made in size_t so that a large lodCount
  // can't wrap it around where size_t is wider.
  const size_t first = isLOD ? std::min<size_t>(lodStart, faces.size()) : 0,
               last = std::min(
                   {isLOD ? size_t{lodStart} + lodCount : faces.size(), ranges.size(), faces.size()});
  // The number of the next copied corner. With 100 shared vertices, a baseVertex of 0 and 11
  // corners passed over, the first face written here begins at 111.
  uint32_t expanded = baseVertex + table.vertexCount;
  const auto pass = [&](std::span<const Face> others) {
    for (const Face& face : others) {
      if (face.indices.normal) _CountIndices(face.indices, &expanded);
    }
  };
  // Passes over the copies that _CopyVertex puts before those wanted here: earlier levels, or all
  // levels when they share the vertices of the faces.
  if (isLOD)
    pass(std::span(faces).first(first));
  else if (!body.HasLODVertices())
    pass(body.lods);
  for (size_t i = first; i < last; ++i) {
    const Face& face = faces[i];
    vIndexWriter out(destination, ranges[i]);
    if (!face.indices.normal) {
      CopyShared(face, table, baseVertex, out);
      continue;
    }
    // The vertex of a corner that the buffer lacks is skipped, and no triangle names it.
    const uint32_t count = table.buffers[face.buffer].vertices.count;
    // The number moves on for a missing vertex too, since _CopyVertex lists that corner as well. A
    // strip of four whose corners begin at 111 gives 111 112 113 and 114 111 113.
    Walk(
        face.indices, true,
        [&](uint32_t vertex) { return ++expanded, vertex < count ? expanded - 1 : vRestartIndex; },
        [&](uint32_t a, uint32_t b, uint32_t c) {
          // Finding the mark by the maximum needs vRestartIndex to be above the number of any
          // vertex.
          if (std::max({a, b, c}) == vRestartIndex) a = b = c = baseVertex;
          out.Put(a, b, c);
        });
  }
}

HRESULT Strategy::_CopyVertex(const vBodyView& body, const vVertexWriter& out, bool isLOD,
                              TextureSetup texture, uint32_t uvKey) const {
  if (out.GetStride() == 0) return E_FAIL;
  const vBodyView::VertexTable& table = body.GetVertices(isLOD);
  // Works on its own copy of the arrays, so the texture set is exchanged for this write only.
  const auto select = [&](vVertexArrays vertices) {
    if (texture == TextureSetup::SeparateSet)
      vertices[vIDrawInfoStream::eUV] = vertices.FindTextureSet(uvKey);
    return vertices;
  };
  for (const auto& [vertices, base] : table.buffers) out.Write(base, select(vertices));
  size_t first = table.vertexCount;
  std::vector<uint32_t> corners;
  const auto expand = [&](const Face& face) {
    if (!face.indices.normal) return;
    corners.clear();
    Walk(
        face.indices, true, [&](uint32_t vertex) { return corners.emplace_back(vertex); }, [](auto...) {});
    vVertexArrays vertices = select(table.buffers[face.buffer].vertices);
    // The one normal of the face takes the place of the normals in the buffer, for all its
    // corners.
    vertices[vIDrawInfoStream::eNormal] = vVertexColumn::Repeat(face.indices.normal);
    out.Write(first, vertices, corners);
    // Grows by corners and not by indices, in step with the numbers that _CopyIndex hands out.
    first += corners.size();
  };
  // Levels of detail come before the faces when both share one table; _CopyIndex counts on this
  // order.
  if (isLOD || !body.HasLODVertices()) std::ranges::for_each(body.lods, expand);
  if (!isLOD) std::ranges::for_each(body.faces, expand);
  return S_OK;
}

HRESULT Strategy::_TootleOptimizeFaces(const vDrawInfoAdapter& ranges, QORTootleMeshInfo& mesh,
                                       bool isLOD) const {
  const VisTootleContext& context = VisTootleContext::GetInstance();
  // Failure also stands for not having tried, when the optimizer is off or works at another
  // granularity.
  if (!context.GetTootleEnabled() || context.granularity != VisTootleContext::ByRange) return E_FAIL;
  const int result =
      QORTootleOptimizer::TootleOptimizeRanges(mesh, ranges.GetRanges(vDrawableSemantic::kFace, isLOD));
  return result == QORTootleOptimizer::Done ? S_OK : E_FAIL;
}
