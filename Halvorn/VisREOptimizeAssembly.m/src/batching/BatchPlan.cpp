/*
 * Packs the vertices and indices of many parts into few shared buffers and turns draws that agree
 * in everything that matters into one. Adding a part reserves room for its vertices and cuts its
 * index ranges into runs; arranging gives each run the list of merged draws that use it, then
 * sorts the runs so that those of one draw touch. Building creates the streams of a buffer for the
 * first batch that needs them and writes the merged draw records. Arranging discards the parts and
 * the lookup tables, so it comes once, after the last part is added and before the first batch is
 * built.
 */
#include "batching/BatchPlan.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "batching/KMeans1D.h"
#include "drawables/vAssemblyBuilder.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORSupportTypes.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORBodyLook.h"

using Stream = vIDrawInfoStream;
using Attributes = QORGraphicAttributeSet;

namespace {

bool IsStrip(vPrimitiveTopology topology) {
  return topology == vTopology_LineStrip || topology == vTopology_LineStrips ||
         topology == vTopology_TriangleStrip || topology == vTopology_TriangleStrips;
}

// A merged stream has restarts between strips.
vPrimitiveTopology GetMerged(vPrimitiveTopology topology) {
  return topology == vTopology_LineStrip       ? vTopology_LineStrips
         : topology == vTopology_TriangleStrip ? vTopology_TriangleStrips
                                               : topology;
}

// Goes through all levels of all lists. A list that states a lodCount of 0 is still read once, at
// record 0.
void ForEachDraw(const vDrawInformation& info, auto&& action) {
  ViewModeKey key;
  for (unsigned cursor = 0; const LODListHeader* const lists = info.NextDraw(cursor, key);) {
    for (unsigned level = 0; level < std::max(lists->lodCount, 1u); ++level) {
      for (const DrawRecord& draw : lists->GetPackedRecord(level)->GetDraws()) action(draw);
    }
  }
}

void ForEachTextureStream(const vIVertexAssembly& assembly, auto&& action) {
  QORUnicodeString name;
  for (unsigned i = 0; Stream* const stream = assembly.GetNamedVertexBuffer(i, name); ++i)
    action(*stream, vTextureSet{stream->GetVBDesc().attributes[0].count, name});
}

// What an occurrence makes of the attributes of its draws. An alpha is imposed on faces only, as lines are
// opaque. Faces may be drawn as their sides.
Attributes Impose(const BatchPart& part, const Attributes& own, uint32_t kind) {
  // Each kind of imposition is masked off where the draw cannot show it, before it is applied:
  // alpha for what is not triangles, thickness and line type for what is neither lines nor
  // triangles.
  constexpr int Lines = QORInheritThickness | QORInheritLineType;
  QORImposedLook imposed = part.imposed;
  if (!vDrawableSemantic::IsTriangles(kind)) imposed.kinds &= ~QORInheritAlpha;
  if (!vDrawableSemantic::IsLines(kind) && !vDrawableSemantic::IsTriangles(kind)) imposed.kinds &= ~Lines;
  Attributes look = imposed.Apply(own);
  // A colour of the table has an alpha here only when one is imposed.
  if (imposed.kinds == QORInheritNothing && own.GetColor() != Attributes::RGBAColor)
    look = {look.GetFirstWord(), look.GetSecondWord() | 0xFF};
  // What is opaque in its own colour stays so in one of the table.
  if (own.GetColor() == Attributes::RGBAColor && look.GetColor() != Attributes::RGBAColor &&
      look.GetAlpha() == 255)
    look.SetTransparentMode(0);
  // These flags can only be added. Where the part does not set them, the draw keeps what its own
  // look says.
  if (part.isHidden) look.SetShowMode(1);
  if (part.isFree) look.SetShowFreeMode(1);
  return look;
}

}  // namespace

// Answers the attribute word.
uint32_t BatchPlan::ComputeAttributeKey(vAttributePools& pools, const BatchPart& part, const DrawRecord& draw,
                                        uint32_t viewMode, uint8_t& flags) {
  // The first that applies wins: a material, a point look, extras on a draw of points, then the
  // plain attributes. The word becomes part of the draw's key, so two draws can merge only if they
  // get the same word here.
  const vImplDrawableUtils::Look own = vImplDrawableUtils::GetLook(*part.info, draw, part.own);
  const Attributes attributes = Impose(part, own.attributes, draw.kind);
  const bool showsMaterials = viewMode & QORViewMaterials && vDrawableSemantic::IsTriangles(draw.kind);
  const auto* const material =
      VisMaterialApplication::ChooseForFace(own.material, showsMaterials ? part.material : nullptr);
  // The flag is added to the caller's flags and is not cleared here, so it carries over when the
  // caller asks again for the same draw.
  if (material && material == part.material) flags |= DrawRecord::PartMaterial;
  // Unifying first lets materials that are different objects but look the same lead to one entry
  // in the pool, and so to one draw.
  if (material)
    return pools.Refer(
        vGfxAttribMat(attributes, const_cast<VisMaterialApplication*>(&_materials.Unify(*material))));
  if (own.point) return pools.Refer(vGfxAttribPoint{attributes, own.point->pointType, own.point->pointSize});
  if (own.extras && draw.range.primitive == vTopology_Points)
    return pools.Refer(vGfxAttribPoint{attributes, own.extras->pointType, own.extras->pointSize});
  return pools.Refer(attributes);
}

// Entries are only appended, so an index that was handed out stays valid. The search is linear.
template <class T>
static uint32_t FindOrAdd(std::vector<T>& values, const T& value) {
  const auto found = std::ranges::find(values, value);
  const auto index = static_cast<uint32_t>(found - values.begin());
  if (found == values.end()) values.push_back(value);
  return index;
}

// Counts of vertices play no part. Enter sorts the attributes by role beforehand, so the order in
// which a source stores them does not keep two layouts apart.
bool BatchPlan::Layout::operator==(const Layout& other) const {
  return std::ranges::equal(vertex.attributes, other.vertex.attributes) && textureSets == other.textureSets;
}

// Enter reads each assembly and its vertex buffer without testing for null, so an information must
// pass this before it is added.
bool BatchPlan::CanMerge(const vDrawInformation& info) {
  constexpr uint16_t Roles = 1 << Stream::ePosition | 1 << Stream::eNormal | 1 << Stream::eColor |
                             1 << Stream::eUV | 1 << Stream::eTangent | 1 << Stream::eBiNormal;
  constexpr uint16_t Options = 1 << vShader_VertexColors | 1 << vShader_Unlit;
  for (unsigned i = 0; i < info.GetNumVertexAssembly(); ++i) {
    const vIVertexAssembly* const assembly = info.GetVertexAssembly(i);
    const Stream* const vertices = assembly ? assembly->GetVertexBuffer() : nullptr;
    if (!vertices || assembly->GetShaderOptionsFlags() & ~Options) return false;
    const Stream::VBDesc layout = vertices->GetVBDesc();
    const Stream::AttributeDesc* const position = layout.Find(Stream::ePosition);
    if (layout.GetFlags() & ~Roles || !position || position->type != Stream::eFloat || position->count != 3)
      return false;
  }
  // The pool is read only when it has entries. One entry with instances, indirect draws or bones
  // is enough to refuse the whole information.
  return info.GetPoolSize(DrawRecord::SGXaPool) == 0 ||
         std::ranges::none_of(info.GetSGXaAttribPool(), [](const vGfxAttribSGXa& extras) {
           return extras.instanceCount != 0 || extras.instanceBuffer || extras.indirectDrawCount != 0 ||
                  extras.boneCount != 0;
         });
}

// Adding parts.

auto BatchPlan::FindBuffer(const Layout& layout) -> Buffer& {
  // The search begins at the current generation, so that buffers closed as full get nothing more.
  // A deque holds the buffers because sources and batches keep pointers to them, which must
  // survive later additions.
  const auto found = std::find_if(_buffers.begin() + static_cast<ptrdiff_t>(_firstBuffer), _buffers.end(),
                                  [&](const Buffer& buffer) { return buffer.layout == layout; });
  if (found != _buffers.end()) return *found;
  _buffers.emplace_back().layout = layout;
  return _buffers.back();
}

// Tested after a part has been placed, so a buffer may exceed the limit by what its last part
// brought. The product needs 64 bits: 200,000,000 vertices of 32 bytes make 6,400,000,000, which
// does not fit in 32.
bool BatchPlan::IsFull(const Buffer& buffer) const {
  const auto limit = static_cast<uint64_t>(_parameters.m_MaxBufferSize);
  return uint64_t{buffer.vertexCount} * buffer.layout.vertex.GetStride() > limit ||
         buffer.indexCount * sizeof(uint32_t) > limit;
}

// An information that several parts share is placed once, and later parts get the first answer.
// The key is a bare address, which stays unique because the list of parts keeps the information
// alive.
auto BatchPlan::Enter(const InfoPtr& info) -> const Source& {
  const auto [known, isNew] = _sources.try_emplace(info.get());
  Source& source = known->second;
  if (!isNew) return source;
  // Taken before the generation may grow below, so a part that fills a buffer still belongs to the
  // generation in which it lies.
  source.generation = _generation;

  // Assemblies may share their vertices, and only some of them name the sets of texture coordinates.
  std::map<const Stream*, Layout> layouts;
  for (unsigned i = 0; i < info->GetNumVertexAssembly(); ++i) {
    const vIVertexAssembly& assembly = *info->GetVertexAssembly(i);
    Layout& layout = layouts[assembly.GetVertexBuffer()];
    ForEachTextureStream(assembly, [&](Stream&, const vTextureSet& set) { layout.textureSets.insert(set); });
    if (!layout.vertex.attributes.empty()) continue;
    const Stream::VBDesc own = assembly.GetVertexBuffer()->GetVBDesc();
    for (const Stream::AttributeDesc& each : own.attributes)
      layout.vertex.AddAttrib({each.role, each.type, each.count});
    // One order for all sources lets those that store the same attributes in another order share a
    // buffer. Offsets are computed after this, as they depend on the order.
    std::ranges::stable_sort(layout.vertex.attributes, {}, &Stream::AttributeDesc::role);
    layout.vertex.ComputeOffsetsAndStrides();
  }

  // Where a number of draws begins or ends.
  std::vector<std::map<uint32_t, int>> cuts(info->GetNumVertexAssembly());
  // Each range adds 1 at its start and takes 1 away at its end. Ranges 0 to 12 and 6 to 18 give
  // cuts at 0, 6, 12 and 18, hence runs of 6 indices at 0, 6 and 12. Where one range ends and
  // another begins the sum is 0, but the entry remains and still separates them.
  ForEachDraw(*info, [&](const DrawRecord& draw) {
    if (draw.range.count == 0 || draw.range.assembly >= cuts.size()) return;
    ++cuts[draw.range.assembly][draw.range.first];
    --cuts[draw.range.assembly][draw.range.first + draw.range.count];
  });

  std::map<const Stream*, uint32_t> firstVertices;
  bool isFull = false;
  for (unsigned i = 0; i < cuts.size(); ++i) {
    const vIVertexAssembly* const assembly = info->GetVertexAssembly(i);
    const Stream* const vertices = assembly->GetVertexBuffer();
    Buffer& buffer = FindBuffer(layouts[vertices]);
    // Assemblies with the same vertex stream have the same layout and so land in the same buffer.
    // The first of them reserves the vertices, and the others reuse its first vertex.
    const auto [first, isFirst] = firstVertices.try_emplace(vertices, buffer.vertexCount);
    if (isFirst) buffer.vertexCount += vertices->GetCount();
    const auto place = static_cast<uint32_t>(buffer.places.size()),
               firstRun = static_cast<uint32_t>(buffer.runs.size());
    buffer.places.push_back({info, assembly, first->second, isFirst});
    int depth = 0;
    for (auto cut = cuts[i].begin(); cut != cuts[i].end();) {
      depth += cut->second;
      const uint32_t start = cut->first;
      // The step to the next cut happens before the depth is tested, so the loop moves on in
      // either case. A depth of 0 is a gap that no draw uses: with ranges 0 to 6 and 12 to 18,
      // indices 6 to 12 are left out.
      if (++cut == cuts[i].end() || depth == 0) continue;
      buffer.runs.push_back({{start, cut->first - start, 0, false}, place, {}});
      buffer.indexCount += cut->first - start;
    }
    // One entry for each assembly, in their order, so that the assembly number of a draw can index
    // this list. Runs are kept by index because their vector may still move as it grows.
    source.assemblies.push_back({&buffer, firstRun, static_cast<uint32_t>(buffer.runs.size()) - firstRun});
    isFull = isFull || IsFull(buffer);
  }
  // Changed only after all assemblies are placed. In the middle of the loop it would spread one
  // part over two generations, and assemblies that share vertices could end up in different
  // buffers.
  if (isFull) ++_generation, _firstBuffer = _buffers.size();
  return source;
}

void BatchPlan::Add(BatchPart part, const QOR4x4Matrix& matrix) {
  std::array<double, 16> elements;
  matrix.GetMatrix(elements.data());
  // Parts share a batch when they lie in the same generation and all 16 elements of their matrices
  // are equal; there is no tolerance.
  const auto [found, isNew] =
      _batchOfGroup.try_emplace({Enter(part.info).generation, elements}, GetBatchCount());
  if (isNew) _batches.emplace_back().matrix = matrix;
  Batch& batch = _batches[found->second];

  // From here on the sphere is in the space of the batch, and the size classes compare radii in
  // that space.
  part.sphere *= part.placement;
  isNew ? void(batch.sphere = part.sphere) : void(batch.sphere += part.sphere);
  const QORMathPointf& center = part.sphere.GetCenter();
  // Stands in when the information has no box of its own.
  VKL::vBoxVolume box(
      {center.x, center.y, center.z},
      VKL::vTVec3<float>(part.sphere.GetRadius(), part.sphere.GetRadius(), part.sphere.GetRadius()));
  if (const VKL::vBoxVolume* const own = part.info->GetOSBoudingBox()) {
    box = *own;
    box.Transform(VKL::vTMatrix44<double>(part.placement.GetElements()));
  }
  batch.box.Add(box);
  _parts.emplace_back(std::move(part), found->second);
}

// Arranging.

// Either a class of sizes each, of which the largest comes first; or levels of detail, from the finest.
void BatchPlan::ClusterLODs() {
  std::vector<float> values;
  for (const auto& [part, batch] : _parts) {
    if (!_parameters.m_ClusterDrawLODs) {
      values.push_back(part.sphere.GetRadius());
      continue;
    }
    ViewModeKey key;
    for (unsigned cursor = 0; const LODListHeader* const lists = part.info->NextDraw(cursor, key);) {
      // Starts at 1 because the finest level needs no threshold; a 0 is put in front for it below.
      // Scaling brings the thresholds of differently scaled parts to one measure: 40 in a part
      // scaled by 2 counts as 80.
      for (unsigned i = 1; i < lists->lodCount; ++i)
        values.push_back(lists->GetLevels()[i].threshold * static_cast<float>(part.placement.GetScaling()));
    }
  }
  const std::vector<KMeansCluster> clusters = KMeans1D(values, static_cast<unsigned>(_parameters.m_LODCount));
  if (_parameters.m_ClusterDrawLODs) {
    _levels = {0};
    for (const KMeansCluster& cluster : clusters) _levels.push_back(cluster.center);
  } else {
    for (const KMeansCluster& cluster : clusters) _levels.insert(_levels.begin(), cluster.largest);
    // Keeps at least one level when there was nothing to cluster.
    if (_levels.empty()) _levels = {0};
  }
}

void BatchPlan::Use(const Source::Assembly& assembly, const vIndexBufferRange& range, const DrawKey& key) {
  const auto [known, isNew] = _drawOfKey.try_emplace(key, static_cast<uint32_t>(_draws.size()));
  if (isNew) {
    _draws.push_back({key, 0, {}});
    _batches[key.batch].draws.push_back(known->second);
  }
  const std::span runs(assembly.buffer->runs.data() + assembly.firstRun, assembly.runCount);
  // Runs are sorted by their start, and Enter cut at both ends of this range, so whole runs cover
  // it exactly. With runs of 6 at 0, 6 and 12, a range of 12 from 6 takes the last two. The
  // difference cannot be negative, as the search skips runs that start earlier.
  for (auto run = std::ranges::lower_bound(runs, range.first, {}, &MappedRange::first);
       run != runs.end() && run->first - range.first < range.count; ++run) {
    run->isStrip = IsStrip(range.primitive);
    run->users.push_back(known->second);
    ++_draws[known->second].useCount;
  }
}

// Where materials are shown, that of the part may win.
void BatchPlan::ListDraw(const BatchPart& part, const DrawRecord& draw, ViewModeKey viewModes, DrawKey key) {
  const std::vector<Source::Assembly>& assemblies = _sources.at(part.info.get()).assemblies;
  // The same draws that Enter passed over when it made the runs.
  if (draw.range.count == 0 || draw.range.assembly >= assemblies.size()) return;
  const Source::Assembly& assembly = assemblies[draw.range.assembly];
  Batch& batch = _batches[key.batch];
  const uint16_t options = part.info->GetVertexAssembly(draw.range.assembly)->GetShaderOptionsFlags();
  // This index is also the number of the vertex assembly in the finished information, since
  // BuildBatchDrawInfo adds the assemblies in this order.
  key.assembly = FindOrAdd(batch.assemblies, {assembly.buffer, options});
  key.topology = GetMerged(draw.range.primitive);
  key.kind = draw.kind;
  key.flags = draw.flags;
  if (draw.kind == vDrawableSemantic::kFace && !QORBodyLook::IsSolid(part.own))
    key.flags &= ~DrawRecord::Transparent;
  const bool isFace = vDrawableSemantic::IsTriangles(draw.kind);
  // The flags belong to the key, so a draw with an imposed colour stays apart from one that has
  // the same colour by itself.
  if (part.imposed.kinds & QORImposedLook::Colors) key.flags |= DrawRecord::ImposedColor;
  if (part.imposed.kinds & QORInheritASMColor && !isFace) key.flags |= DrawRecord::AssemblyColor;
  if (part.imposed.kinds & QORInheritThickness && vDrawableSemantic::IsLines(draw.kind))
    key.flags |= DrawRecord::ImposedThickness;

  const auto list = [&](ViewModeKey form) {
    key.list = FindOrAdd(batch.lists, form);
    key.attribute = ComputeAttributeKey(batch.pools, part, draw, form.value, key.flags);
    Use(assembly, draw.range, key);
  };
  // View modes that say nothing about materials are split in two: the mask gains the bit, and the
  // draw is listed with the value clear and then with it set. The form without materials goes
  // first, since the other may add PartMaterial to the flags, which both share.
  if (isFace && part.material && !((viewModes.mask | viewModes.value) & QORViewMaterials)) {
    viewModes.mask |= QORViewMaterials;
    list(viewModes);
    viewModes.value |= QORViewMaterials;
  }
  list(viewModes);
}

void BatchPlan::ListDraws(const BatchPart& part, uint32_t batch) {
  const float scale = static_cast<float>(part.placement.GetScaling());
  ViewModeKey viewModes;
  for (unsigned cursor = 0; const LODListHeader* const lists = part.info->NextDraw(cursor, viewModes);) {
    const auto list = [&](uint32_t level, const DrawListHeader& draws) {
      for (const DrawRecord& draw : draws.GetDraws()) ListDraw(part, draw, viewModes, {batch, 0, level});
    };
    if (_parameters.m_ClusterDrawLODs) {
      // Each part is listed at every level, with the block that it would show there, so a part
      // with few levels repeats its blocks. Dividing by the scale takes the threshold back to the
      // measure of the part.
      for (uint32_t level = 0; level < _levels.size(); ++level)
        list(level, *SelectDrawInfoLodBlock(lists, _levels[level] / scale));
    } else {
      // Finds the class before the first one whose largest radius is too small. With levels 50, 10
      // and 2, a radius of 7 stops at 2 and gets level 1; a radius of 1 stops at the end and gets
      // level 2. The maximum keeps the result at 0 or above.
      const auto smaller =
          std::ranges::find_if(_levels, [&](float largest) { return largest < part.sphere.GetRadius(); });
      list(static_cast<uint32_t>(std::max<ptrdiff_t>(smaller - _levels.begin(), 1) - 1),
           *lists->GetPackedRecord(0));
    }
  }
}

// Ranges are ordered by the draws that they belong to, and those that many share must stay in one piece.
void BatchPlan::NumberDrawsByUse() {
  // One array maps new numbers to old ones, the other old to new. Use counts of 1, 3 and 2 give
  // the order 1, 2, 0, so draw 0 becomes number 2. The table of keys still holds the old numbers,
  // so no draw may be listed after this.
  std::vector<uint32_t> former(_draws.size()), numbers(_draws.size());
  std::iota(former.begin(), former.end(), 0);
  std::ranges::stable_sort(former, std::greater(), [&](uint32_t draw) { return _draws[draw].useCount; });
  std::vector<Draw> draws;
  for (const uint32_t draw : former) {
    numbers[draw] = static_cast<uint32_t>(draws.size());
    draws.push_back(std::move(_draws[draw]));
  }
  _draws = std::move(draws);
  for (Batch& batch : _batches) {
    for (uint32_t& draw : batch.draws) draw = numbers[draw];
  }
  for (Buffer& buffer : _buffers) {
    for (MappedRange& run : buffer.runs) {
      for (uint32_t& draw : run.users) draw = numbers[draw];
      // Puts the most used draw first in each list, which the comparison of whole lists in
      // OrderRanges relies on.
      std::ranges::sort(run.users);
    }
  }
}

void BatchPlan::OrderRanges(Buffer& buffer) {
  std::vector<MappedRange*> order;
  for (MappedRange& run : buffer.runs) {
    if (!run.users.empty()) order.push_back(&run);
  }
  // Lists of users compare element by element. Runs used by {1}, {0, 1} and {0} become {0}, {0,
  // 1}, {1}, so that draws 0 and 1 each find their two runs side by side.
  std::ranges::stable_sort(
      order, {}, [](const MappedRange* run) -> const auto& { return run->users; });
  // Counted anew, because runs that no draw uses are dropped and strips need an extra index each.
  buffer.indexCount = 0;
  for (MappedRange* const run : order) {
    run->placed = buffer.indexCount;
    buffer.indexCount += run->count + run->isStrip;
    for (const uint32_t user : run->users) {
      auto& [key, useCount, ranges] = _draws[user];
      // A strip of 5 at 0 takes 6 places with its restart, so the next one lies at 6. As 0 + 5 + 1
      // is 6, a following strip of 4 extends the range to 10 indices, with the restart in the
      // middle and none counted at the end.
      if (!ranges.empty() && ranges.back().first + ranges.back().count + run->isStrip == run->placed)
        ranges.back().count += run->isStrip + run->count;
      else
        ranges.push_back({run->placed, run->count, key.assembly, key.topology});
    }
  }
}

void BatchPlan::Arrange() {
  ClusterLODs();
  // Needs the levels from the step before. All parts must be listed before the numbering, which
  // goes by the final use counts, and the ranges can be ordered only by the final numbers.
  for (const auto& [part, batch] : _parts) ListDraws(part, batch);
  NumberDrawsByUse();
  for (Buffer& buffer : _buffers) OrderRanges(buffer);
  // The streams need no more of the parts than their ranges.
  for (const auto& [part, batch] : _parts) {
    // Waits until all parts are listed, because parts that share an information read the same
    // draws.
    vDrawDesc none;
    part.info->AdoptDrawDesc(none);
  }
  _parts = {};
  _sources = {};
  _drawOfKey = {};
  _materials = {};
}

// Building.

bool BatchPlan::CreateStreams(Buffer& buffer, vAssemblyBuilder& builder) {
  buffer.textureSets.clear();  // of an attempt that failed
  // Holds a reference of its own, since the streams outlive the builder of one batch and serve
  // later batches too. The deleter tests for null because a shared pointer made from a null
  // pointer still calls it.
  const auto keep = [](Stream* stream) {
    if (stream) stream->AddRefStream();
    return StreamPtr(stream, [](Stream* each) {
      if (each) each->ReleaseStream();
    });
  };
  const auto fill = [&](const StreamPtr& stream, auto&& findSource) {
    auto* const strategy = new vImplDrawable_BatchStrategy;
    for (const Place& place : buffer.places) {
      // Skips places that reuse the vertices of an earlier one, which would otherwise be written
      // twice.
      if (place.bringsVertices)
        strategy->AddStream({findSource(place),
                             place.info,
                             place.firstVertex,
                             place.assembly->GetVertexBuffer()->GetCount(),
                             {}});
    }
    stream->SetDataStrategy(strategy);
  };
  Stream::VBDesc layout = buffer.layout.vertex;
  layout.vertexCount = buffer.vertexCount;
  buffer.vertices = keep(builder.AddVertexStream(layout, "fvStream"));
  if (!buffer.vertices) return false;
  fill(buffer.vertices, [](const Place& place) { return place.assembly->GetVertexBuffer(); });
  for (const vTextureSet& set : buffer.layout.textureSets) {
    const StreamPtr& stream =
        buffer.textureSets.emplace_back(keep(builder.AddTextureStream(set, buffer.vertexCount, "fvStream")));
    if (!stream) return false;
    // The place may belong to an assembly that does not name this set while another one with the
    // same vertices does, so all assemblies of the information with that vertex buffer are
    // searched.
    fill(stream, [&](const Place& place) {
      Stream* found = nullptr;
      for (unsigned i = 0; i < place.info->GetNumVertexAssembly(); ++i) {
        const vIVertexAssembly& assembly = *place.info->GetVertexAssembly(i);
        if (assembly.GetVertexBuffer() != place.assembly->GetVertexBuffer()) continue;
        ForEachTextureStream(assembly, [&](Stream& own, const vTextureSet& its) {
          if (its == set) found = &own;
        });
      }
      return found;
    });
  }

  // Made last, so that a buffer with indices is a complete one. Places and runs are given up only
  // after this succeeds, which leaves them for another attempt.
  buffer.indices = keep(builder.AddIndexStream(buffer.indexCount, "finalIStream"));
  if (!buffer.indices) return false;
  auto* const strategy = new vImplDrawable_BatchStrategy;
  std::vector<std::vector<BatchRun>> runs(buffer.places.size());
  for (const MappedRange& run : buffer.runs) {
    // Copies just the part that the strategy needs, without the users. Each run carries its target
    // position, so their order here does not matter.
    if (!run.users.empty()) runs[run.place].push_back(run);
  }
  for (size_t i = 0; i < runs.size(); ++i) {
    const Place& place = buffer.places[i];
    // Unlike for vertices, a place counts here even when it brings none, as each assembly has
    // index ranges of its own to copy.
    if (!runs[i].empty())
      strategy->AddStream({place.assembly->GetIndexBuffer(), place.info, place.firstVertex,
                           place.assembly->GetVertexBuffer()->GetCount(), std::move(runs[i])});
  }
  buffer.indices->SetDataStrategy(strategy);
  buffer.places = {};
  buffer.runs = {};
  return true;
}

vDrawDesc BatchPlan::MakeDrawDesc(const Batch& batch) const {
  std::vector<std::vector<vDrawDesc::Level>> lists(batch.lists.size());
  // Every list gets all levels, even those that stay empty, so that the level of a key can index
  // it.
  for (std::vector<vDrawDesc::Level>& levels : lists) {
    for (const float threshold : _levels) levels.push_back({threshold, {}});
  }
  for (const uint32_t index : batch.draws) {
    const auto& [key, useCount, ranges] = _draws[index];
    // A draw whose runs could not all be laid side by side yields one record for each piece.
    for (const vIndexBufferRange& range : ranges)
      lists[key.list][key.level].draws.push_back({range, key.attribute, key.kind, key.flags});
  }
  vDrawDesc draws;
  for (size_t i = 0; i < lists.size(); ++i) draws.AddDraws(batch.lists[i], lists[i]);
  return draws;
}

vDrawInformation* BatchPlan::BuildBatchDrawInfo(unsigned index, vIDrawable::BufferFactory& factory) {
  Batch& batch = _batches[index];
  vAssemblyBuilder builder(factory);
  for (const auto& [buffer, options] : batch.assemblies) {
    // Batches of one generation may share a buffer. The first of them creates its streams, and the
    // others find the indices set and go on.
    if (!buffer->indices && !CreateStreams(*buffer, builder)) return nullptr;
    std::vector<Stream*> textureSets;
    for (const StreamPtr& set : buffer->textureSets) textureSets.push_back(set.get());
    vIVertexAssembly* const assembly =
        builder.AddAssembly(buffer->vertices.get(), buffer->indices.get(), textureSets);
    if (!assembly) return nullptr;
    assembly->SetShaderOptions(options);
  }
  vDrawDesc draws = MakeDrawDesc(batch);
  vDrawInformation* const info = builder.Finish({}, batch.pools, draws);
  if (!info) return nullptr;
  // The thresholds are then the largest radii of the classes, not the limits between levels of
  // detail.
  if (!_parameters.m_ClusterDrawLODs) info->SetLODMode(vDrawInformation::SizeClasses);
  info->SetOSBoundingBox(new VKL::vBoxVolume(batch.box));
  return info;
}
