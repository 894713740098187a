/*
 * Builds the draw information of a body in steps that depend on each other. The constructor
 * analyses faces, edges, lines and points for their counts, CreateAssemblies then makes streams of
 * these sizes and notes the assembly number of each slot, and Finish packs the result. No geometry
 * is written here: the streams are told the rep, the semantic and the settings by which to load it
 * later. One restart flag picks the strategies and goes to the streams too, so that counts, ranges
 * and loaded indices agree. Edges draw with the vertices of the faces, while lines and points get
 * positions of their own.
 */
#include "drawables/vBodyBuild.h"

#include <algorithm>

#include "Engine/VKLMath.h"
#include "base/QORVizAllocator.h"
#include "drawinfo/vIVertexAssembly.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "strategies/vImplDrawable_CSRStrategies.h"

using enum vBodySemantic;
using enum vDrawableSemantic::Type;
using Manager = vStrategyManager;
using Stream = vIDrawInfoStream;

namespace {

// By name, each with the largest dimension that it has, or that of the default one where that stands in.
std::map<QORUnicodeString, uint8_t> GetTextureSets(const vBodyView::VertexTable& table) {
  std::map<QORUnicodeString, uint8_t> sets;
  for (const auto& [vertices, base] : table.buffers) {
    // An emplace keeps the dimension that came first. If one buffer has a set with 2 coordinates
    // and a later one has it with 3, 2 is entered here and the loop below raises it to 3.
    if (vertices.Has(Stream::eUV))
      sets.emplace(QORVisTextureCoordinateSet::s_DefaultTCSet, vertices[Stream::eUV].dimension);
    for (const vTextureSet& set : vertices.GetFurtherTextureSets()) sets.emplace(set.name, set.dimension);
  }
  for (auto& [name, dimension] : sets) {
    const uint32_t key = name.ComputeHashKey();
    for (const auto& each : table.buffers)
      dimension = std::max(dimension, static_cast<uint8_t>(each.vertices.FindTextureSet(key).dimension));
  }
  return sets;
}

// Like all that bodies keep, it comes from the pool.
struct KeptBox final : VKL::vBoxVolume {
  // Both operators are replaced together, because memory from the pool has to go back to it.
  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* box) { QORVizAllocator::PermanentDeallocate(box); }

  explicit KeptBox(const VKL::vBoxVolume& box) : vBoxVolume(box) {}
};

}  // namespace

// The choice of unit vectors reads _body, which must therefore be initialized before. Tubes keep
// floats even where the factory can take packed vectors.
vBodyBuild::vBodyBuild(QORRep& rep, Factory& factory)
    : _rep(rep),
      _body(rep),
      _assemblies(factory),
      _restart(Has(Factory::PrimitiveRestart)),
      _unitVectors(Has(Factory::PackedUnitVectors) && _body.repClass != vBodyView::Tube
                       ? UnitVectorSetup::Octahedral16
                       : UnitVectorSetup::Floats),
      _maps(eNumSemantic),
      _build(_pools, _draws, _maps, _body.layout.count) {
  // The maps get their semantics before the analyses, which receive them through _build.
  for (unsigned i = 0; i < eNumSemantic; ++i)
    _maps[i].m_GPId = SurfacicSemanticToDrawSemantic(static_cast<vBodySemantic>(i));
  Manager::GetFaceStrategy(_restart)._AnalyseFaces(_body, _build, _faces);
  Manager::GetEdgeStrategy(_restart)._AnalyseEdges(_body, _build, _wireGroups, _edges);
  _lineVertexCount = Manager::GetLineStrategy(_restart)._AnalyseLines(_body, _build, _lineGroups, _lines);
  _pointCount = Manager::GetMarkerStrategy(_restart)._AnalysePoints(_body, _build, _pointGroups);
}

Stream* vBodyBuild::PrepareVertices(Stream* stream, Type semantic, bool isLOD, TextureSetup texture,
                                    uint32_t uvKey) {
  // Passes null on, so that callers can wrap the call that makes the stream and test once.
  if (!stream) return nullptr;
  // Only face vertices can be packed. Lines and points hold positions alone and are loaded as
  // floats.
  stream->SetLazyLoadingData(&_rep, semantic, isLOD, _restart, uvKey, texture,
                             semantic == kTriangle ? _unitVectors : UnitVectorSetup::Floats);
  if (!Has(Factory::OwnAssemblies)) stream->SetDataStrategy(vImplDrawable_CSRVertexStrategy::Get());
  return stream;
}

Stream* vBodyBuild::AddPositions(Type semantic, uint32_t count, bool isLOD, const char* name) {
  Stream::VBDesc layout;
  layout.AddAttrib({Stream::ePosition, Stream::eFloat, 3});
  layout.vertexCount = count;
  layout.secondCount = semantic == kPoint ? PointStream : LineStream;
  layout.tags[0] = isLOD, layout.tags[1] = semantic == kPoint,
  layout.tags[2] = static_cast<uint8_t>(_unitVectors);
  return PrepareVertices(_assemblies.AddVertexStream(layout, name), semantic, isLOD);
}

Stream* vBodyBuild::AddIndices(Type semantic, uint32_t count, size_t lodStart, size_t lodCount,
                               const char* name) {
  Stream* const stream = _assemblies.AddIndexStream(count, name);
  if (!stream) return nullptr;
  // The levels are narrowed to 8 bits, so start and count must stay below 256. Both are 0 for
  // indices that belong to no LOD.
  stream->SetLazyLoadingData(&_rep, semantic, static_cast<uint8_t>(lodStart), static_cast<uint8_t>(lodCount),
                             _restart, 0, TextureSetup::None, UnitVectorSetup::Floats);
  if (!Has(Factory::OwnAssemblies)) stream->SetDataStrategy(vImplDrawable_CSRIndexStrategy::Get());
  return stream;
}

// Only points go without indices.
bool vBodyBuild::Declare(unsigned slot, const FaceStreams& streams, Stream* indices,
                         std::optional<vShaderOption> option) {
  // Also catches a failed AddVertexStream or AddIndices, whose results callers hand in unchecked.
  if (!streams.vertices || (!indices && streams.vertices->GetLazyLoadingData().GetSemantic() != kPoint))
    return false;
  // Must be read before the assembly is added, since the count grows with it.
  _build.assemblyIndices[slot] = _assemblies.GetAssemblyCount();
  vIVertexAssembly* const assembly = _assemblies.AddAssembly(streams.vertices, indices, streams.textures);
  if (assembly && option) assembly->SetShaderOption(*option);
  return assembly;
}

bool vBodyBuild::CreateFaceStreams(bool ofLODs, FaceStreams& streams) {
  const vBodyView::VertexTable& table = _body.GetVertices(ofLODs);
  // Expanded vertices come after those of the table. With 10 for the running faces and 6 for the
  // LODs, the main stream gets 16 if the LODs have no vertices of their own. Otherwise it gets 10
  // and the stream of the LODs gets 6.
  const uint32_t expanded = (ofLODs ? 0 : _faces.expandedVertexCount) +
                            (ofLODs || !_body.HasLODVertices() ? _faces.expandedLODVertexCount : 0);
  const auto sets = GetTextureSets(table);
  // Coordinates go into the main stream only if the default set is the sole one and the factory
  // owns the assemblies. In other cases each set has its own stream.
  const bool areInside = Has(Factory::OwnAssemblies) && sets.size() == 1 &&
                         sets.contains(QORVisTextureCoordinateSet::s_DefaultTCSet);
  const uint8_t buffer = Has(Factory::UniquePositionBuffer);

  Stream::VBDesc layout;
  const auto addUnitVector = [&](Stream::AttributeRole role, bool isNeeded = false) {
    // One buffer with the role is enough to give it to the whole stream. Normals are added even if
    // no buffer has them once there are expanded vertices.
    if (!isNeeded &&
        std::ranges::none_of(table.buffers, [&](const auto& each) { return each.vertices.Has(role); }))
      return;
    // Packed, a vector takes one unsigned integer instead of three floats.
    layout.AddAttrib(_unitVectors == UnitVectorSetup::Floats
                         ? Stream::AttributeDesc(role, Stream::eFloat, 3, buffer)
                         : Stream::AttributeDesc(role, Stream::eUInt, 1, buffer));
  };
  layout.AddAttrib({Stream::ePosition, Stream::eFloat, 3});
  addUnitVector(Stream::eNormal, expanded != 0);
  if (areInside) layout.AddAttrib({Stream::eUV, Stream::eFloat, sets.begin()->second, buffer});
  addUnitVector(Stream::eTangent);
  addUnitVector(Stream::eBiNormal);
  layout.vertexCount = table.vertexCount + expanded;
  layout.secondCount = FaceStream;
  layout.tags[0] = ofLODs, layout.tags[1] = !areInside && !sets.empty(),
  layout.tags[2] = static_cast<uint8_t>(_unitVectors);

  streams.vertices = PrepareVertices(_assemblies.AddVertexStream(layout, "pVBStream"), kTriangle, ofLODs,
                                     areInside ? TextureSetup::Coordinates3D : TextureSetup::None);
  if (!streams.vertices || areInside) return streams.vertices;
  // Stops at the first set that fails. The sets have as many vertices as the main stream, because
  // the same indices address them.
  return std::ranges::all_of(sets, [&](const auto& set) {
    Stream* const stream =
        _assemblies.AddTextureStream({set.second, set.first}, layout.vertexCount, "pTextureStream");
    return streams.textures.emplace_back(
        PrepareVertices(stream, kTriangle, ofLODs, TextureSetup::SeparateSet, set.first.ComputeHashKey()));
  });
}

bool vBodyBuild::CreateFaceBuffers() {
  const uint32_t faceCount = _faces.running.TotalIndexCount(), edgeCount = _edges.TotalIndexCount();
  const bool hasLODs = std::ranges::any_of(_faces.level, &PrimitivesInfo::TotalIndexCount);
  // LODs without vertices of their own index those of the running faces, so the main streams are
  // needed even if only LODs have something to draw.
  const bool lodsShare = hasLODs && !_body.HasLODVertices();
  FaceStreams main, own;
  if ((faceCount != 0 || edgeCount != 0 || lodsShare) && !CreateFaceStreams(false, main)) return false;
  if (hasLODs && !lodsShare && !CreateFaceStreams(true, own)) return false;

  const auto option =
      _unitVectors == UnitVectorSetup::Floats ? std::nullopt : std::optional(vShader_PackedUnitVectors);
  if (faceCount != 0 &&
      !Declare(vBodyView::Slots::faces, main, AddIndices(kTriangle, faceCount, 0, 0, "newStream"), option))
    return false;
  for (unsigned level = 0; level < _body.layout.lodCount; ++level) {
    const uint32_t count = _faces.level[level].TotalIndexCount();
    // The last level takes all LODs that are left. With 5 LODs and a lodCount of 3, levels 0 and 1
    // take one each and level 2 takes 5 - 2 = 3.
    const size_t levels = level + 1 < _body.layout.lodCount ? 1 : _body.lods.size() - level;
    if (count != 0 && !Declare(_body.GetLODSlot(level), lodsShare ? main : own,
                               AddIndices(kTriangle, count, level, levels, "newStream"), option))
      return false;
  }
  // Comes after the declarations, which put the assembly numbers into _build.
  Manager::GetFaceStrategy(_restart)._AssignRange(_body, _faces, _build);
  if (edgeCount == 0) return true;
  // The main vertices exist here, as a count of edges alone is enough to have them made. Textures
  // are left out, since edges are unlit.
  if (!Declare(_body.layout.edges, {main.vertices, {}}, AddIndices(kEdge, edgeCount, 0, 0, "newStream"),
               vShader_Unlit))
    return false;
  Manager::GetEdgeStrategy(_restart)._AssignRange(_body, _wireGroups, _build);
  return true;
}

bool vBodyBuild::CreateLineAndPointBuffers() {
  const auto declareLines = [&](unsigned slot, uint32_t vertexCount, uint32_t indexCount, bool isLOD) {
    // Nothing to draw counts as success and leaves the slot without an assembly.
    if (indexCount == 0) return true;
    Stream* const vertices = AddPositions(kLine, vertexCount, isLOD, "lineVB");
    return vertices &&
           Declare(slot, {vertices, {}}, AddIndices(kLine, indexCount, 0, isLOD, "lineIB"), vShader_Unlit);
  };
  if (!declareLines(_body.layout.lines, _lineVertexCount, _lines.TotalIndexCount(), false)) return false;
  // These ranges must already be in the map, as their counts size the index streams.
  for (const vIndexBufferRange& range : _maps[eSemanticEdge].m_LODIdxMap) {
    if (!declareLines(_body.layout.lastLine, _body.lastLine.points.count, range.count, true)) return false;
  }
  Manager::GetLineStrategy(_restart)._AssignRange(_body, _lineGroups, _build, _lines);
  if (_pointCount == 0) return true;
  if (!Declare(_body.layout.points, {AddPositions(kPoint, _pointCount, false, "pointVB"), {}}, nullptr, {}))
    return false;
  Manager::GetMarkerStrategy(_restart)._AssignRange(_body, _pointGroups, _build);
  return true;
}

bool vBodyBuild::CreateAssemblies() {
  // Lines and points are not tried once the faces have failed.
  return CreateFaceBuffers() && CreateLineAndPointBuffers();
}

void vBodyBuild::CreateFaceCommands() {
  // LODs count as well, since a body may have indices in them and none in its running faces.
  if (_faces.running.TotalIndexCount() != 0 ||
      std::ranges::any_of(_faces.level, &PrimitivesInfo::TotalIndexCount))
    Manager::GetFaceStrategy(_restart)._CreateOptimizedCommands(_body, _faces, _build);
}

vDrawInformation* vBodyBuild::Finish() {
  vDrawInformation* const info = _assemblies.Finish(_maps, _pools, _draws);
  if (!info) return nullptr;
  info->SetOSBoundingBox(new KeptBox(_body.GetBoxOfFaces()));
  // Packed vectors don't fit the default layout, so it is used with floats only.
  info->SetUseDefaultVertexLayout(_unitVectors == UnitVectorSetup::Floats);
  return info;
}
