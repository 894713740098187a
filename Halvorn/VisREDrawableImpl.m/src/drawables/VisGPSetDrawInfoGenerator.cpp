/*
 * Gathers primitives and turns them into one draw information in which parts of equal layout share
 * their vertex streams. Adding a primitive has it analysed, reserves vertex and index numbers from
 * the counts, registers it with the strategies that are to fill the streams, and records the
 * draws. The factory is asked for streams and assemblies only at generation, when the totals are
 * known: first the streams of the layouts, then the index stream, then the assemblies. A part's
 * place in the list of parts is its assembly number, so both must keep the same order.
 */
#include "drawables/VisGPSetDrawInfoGenerator.h"

#include <map>

#include "drawables/VisGPDrawInfoAnalyzer.h"
#include "drawables/vAssemblyBuilder.h"
#include "drawinfo/vGPSetSupportVisitor.h"
#include "drawinfo/vIVertexAssembly.h"
#include "strategies/vAttributePools.h"
#include "strategies/vImplDrawable_GPStrategies.h"

using Stream = vIDrawInfoStream;
using VertexStrategy = vImplDrawable_GPVertexStrategy;

class VisGPSetDrawInfoGenerator::State {
 public:
  State(vIDrawable::BufferFactory& factory, unsigned gpCount, std::unique_ptr<vGPAnalyzer> analyzer)
      : _builder(factory) {
    // Add skips parts that have no entries, and without an analyzer no part would have any, hence
    // the plain one in place of null.
    _analyzer->SetAnalyzer(analyzer ? std::move(analyzer) : std::make_unique<vGPAnalyzer>());
    // The count only sizes memory. A primitive with several parts adds several elements to _parts,
    // which may grow past it.
    _maps.reserve(gpCount);
    _parts.reserve(gpCount);
  }

  void Add(const QORGraphicPrimitive& gp, const QORGraphicAttributeSet* attributes, uint32_t semantic);
  vDrawInformation* Generate();

 private:
  using LayoutKey = std::pair<uint32_t, std::vector<vTextureSet>>;
  struct Layout {
    AttributesInfo attributes;
    std::vector<std::unique_ptr<VertexStrategy>> strategies;  // that of the vertices, then those of the sets
    std::vector<Stream*> streams;                             // likewise
    // Also the number that the next vertex placed here will get.
    uint32_t vertexCount = 0;
    std::unordered_map<const void*, uint32_t> bases;  // of vertices that parts share
  };
  struct Part {
    // Points into _layouts. This holds while further layouts are added, because a std::map doesn't
    // move its elements.
    const Layout* layout;
    bool isIndexed, hasFixedSize;
  };

  Layout& NeedLayout(const vGPPartInfo& part);
  static uint32_t PlaceVertices(Layout& layout, const QORGraphicPrimitive& gp, const vGPPartInfo& part,
                                unsigned index);
  std::vector<DrawRecord> PlaceIndices(const vGPPartInfo& part, uint32_t baseVertex, GPIdxMap& map);
  uint32_t Refer(const vGPDrawEntry::Look& look, const QORGraphicAttributeSet* own);
  bool CreateStreams(const LayoutKey& key, Layout& layout);
  bool CreateAssembly(const Part& part, Stream* indices);

  vAssemblyBuilder _builder;
  const std::unique_ptr<VisGPDrawInfoAnalyzer> _analyzer =
      VisGPDrawInfoAnalyzer::Create(0, vGPPart::AllIndexOptions, VisGPDrawInfoAnalyzer::Everything);
  std::unique_ptr<vImplDrawable_GPIndexStrategy> _indexStrategy =
      std::make_unique<vImplDrawable_GPIndexStrategy>(Stream::eUInt, vGPPart::AllIndexOptions);
  // Kept in 64 bits so that the sum can't wrap. PlaceIndices narrows starts to 32 bits, which
  // loses nothing in a build that succeeds, as AddIndexStream refuses totals far below that limit.
  uint64_t _indexCount = 0;
  std::map<LayoutKey, Layout> _layouts;
  std::vector<Part> _parts;
  std::vector<GPIdxMap> _maps;
  vAttributePools _pools;
  vDrawDesc _draws;
  VKL::vBoxVolume _box;
};

auto VisGPSetDrawInfoGenerator::State::NeedLayout(const vGPPartInfo& part) -> Layout& {
  Layout& layout = _layouts[{part.layout, part.textureSets}];
  // The lookup makes an empty layout for a new key. The strategy of the vertices is added at once,
  // so an empty list marks one that is still to be set up.
  if (!layout.strategies.empty()) return layout;
  layout.attributes = part.layout;
  layout.strategies.push_back(VertexStrategy::Create(part.layout, true));
  for (const vTextureSet& set : part.textureSets)
    layout.strategies.push_back(VertexStrategy::Create(set.name, set.dimension, true));
  return layout;
}

// Answers the number of the first.
uint32_t VisGPSetDrawInfoGenerator::State::PlaceVertices(Layout& layout, const QORGraphicPrimitive& gp,
                                                         const vGPPartInfo& part, unsigned index) {
  // With 24 vertices in the layout, a new part of 8 is entered under its key with 24, the answer
  // is 24 and the count becomes 32. A later part with that key gets 24 again and adds nothing.
  const auto [place, isNew] = layout.bases.try_emplace(part.vertexKey, layout.vertexCount);
  if (!isNew) return place->second;
  // Vertices and texture sets get the same primitives in the same order, since one index reaches
  // into all streams of the layout.
  for (const auto& strategy : layout.strategies)
    strategy->AddGraphicPrimitive(part.vertexSource ? *part.vertexSource : gp, index);
  return std::exchange(layout.vertexCount, layout.vertexCount + part.vertexCount);
}

std::vector<DrawRecord> VisGPSetDrawInfoGenerator::State::PlaceIndices(const vGPPartInfo& part,
                                                                       uint32_t baseVertex, GPIdxMap& map) {
  // Add appends the part only after this call, so the present size is the number that its assembly
  // will have.
  const auto assembly = static_cast<uint32_t>(_parts.size());
  std::vector<DrawRecord> draws;
  const auto add = [&](std::vector<vIndexBufferRange>& ranges, uint32_t count, vPrimitiveTopology topology) {
    // Indexed ranges follow each other in the common index stream. If 100 indices are taken, a
    // list of 36 starts at 100 and a strip of 10 at 136, which leaves the count at 146. Without
    // indices the range starts at the part's first vertex.
    const uint64_t first = part.isIndexed ? std::exchange(_indexCount, _indexCount + count) : baseVertex;
    ranges.push_back({static_cast<uint32_t>(first), count, assembly, topology});
    // An empty list still gets its range in the map, but no draw.
    if (count != 0) draws.push_back({ranges.back(), 0, 0, 0});
  };
  add(map.m_IdxMap, part.isIndexed ? part.listIndexCount : part.vertexCount, part.topology);
  for (const uint32_t count : part.stripIndexCounts)
    add(map.m_SecondIdxMap, count,
        part.topology == vTopology_Triangles ? vTopology_TriangleStrips : vTopology_LineStrip);
  return draws;
}

uint32_t VisGPSetDrawInfoGenerator::State::Refer(const vGPDrawEntry::Look& look,
                                                 const QORGraphicAttributeSet* own) {
  const auto refer = [&]<class Look>(const Look& each) -> uint32_t {
    // Looks of the rep use no pool: their changes are shifted up by three bits and marked, so
    // changes of 5 give 40 | NoPool. A look of the primitive refers to its attributes, or to
    // default ones if it came without any.
    if constexpr (std::is_same_v<Look, vGPDrawEntry::OfRep>)
      return each.changes << 3 | DrawRecord::NoPool;
    else if constexpr (std::is_same_v<Look, vGPDrawEntry::OfPrimitive>)
      return _pools.Refer(own ? *own : QORGraphicAttributeSet());
    else
      return _pools.Refer(each);
  };
  return std::visit(refer, look);
}

void VisGPSetDrawInfoGenerator::State::Add(const QORGraphicPrimitive& gp,
                                           const QORGraphicAttributeSet* attributes, uint32_t semantic) {
  if (!vGPSetSupportVisitor::Supports(gp)) return;
  _analyzer->Reset(attributes);
  _analyzer->VisitGraphicPrimitive(gp);
  // Made before the parts are looked at, so a supported primitive has a map with its semantic even
  // when all its parts are skipped.
  GPIdxMap& map = _maps.emplace_back();
  map.m_GPId = semantic;
  // This number counts skipped parts too and is the one that the strategies get. It can differ
  // from the assembly number.
  for (unsigned index = 0; index < _analyzer->GetParts().size(); ++index) {
    const vGPPartInfo& part = _analyzer->GetParts()[index];
    if (part.entries.empty() || (part.isIndexed && part.listIndexCount == 0 && part.stripIndexCounts.empty()))
      continue;
    Layout& layout = NeedLayout(part);
    const uint32_t baseVertex = PlaceVertices(layout, gp, part, index);
    std::vector<DrawRecord> draws = PlaceIndices(part, baseVertex, map);
    // Must be called in the order in which PlaceIndices reserves ranges, as the stream is filled
    // from this strategy.
    if (part.isIndexed) _indexStrategy->AddGraphicPrimitive(gp, baseVertex, index);
    for (const vGPDrawEntry& entry : part.entries) {
      const uint32_t word = Refer(entry.look, attributes);
      const bool isTransparent = attributes && attributes->GetTransparentMode();
      // The draws are reused for the next entry. Only the range survives, and all other fields are
      // written anew, so nothing of the previous entry remains. A part with a list, two strips and
      // two entries, none of them empty, thus gives six draws.
      for (DrawRecord& draw : draws)
        draw = {draw.range, word, static_cast<uint8_t>(entry.kind),
                static_cast<uint8_t>(entry.flags | (isTransparent ? DrawRecord::Transparent : 0))};
      _draws.AddDraw(entry.key, draws);
    }
    _box.Add(part.box);
    _parts.push_back({&layout, part.isIndexed, part.hasFixedSize});
  }
}

bool VisGPSetDrawInfoGenerator::State::CreateStreams(const LayoutKey& key, Layout& layout) {
  Stream::VBDesc description = layout.attributes.GetVBDesc(
      _builder.factory.GetFactoryOption(vIDrawable::BufferFactory::UniquePositionBuffer));
  description.vertexCount = layout.vertexCount;
  description.secondCount = description.tags[1] = 1;
  // Strategy 0 is that of the vertices, and strategy i belongs to texture set i - 1 of the key,
  // because NeedLayout added them in that order.
  for (size_t i = 0; i < layout.strategies.size(); ++i) {
    Stream* const stream = i == 0 ? _builder.AddVertexStream(description, "vb")
                                  : _builder.AddTextureStream(key.second[i - 1], layout.vertexCount, "vb");
    if (!stream) return false;
    // The stream takes over the strategy and the layout keeps a null pointer, which is why
    // generation can't be repeated.
    layout.streams.emplace_back(stream)->SetDataStrategy(layout.strategies[i].release());
  }
  return true;
}

bool VisGPSetDrawInfoGenerator::State::CreateAssembly(const Part& part, Stream* indices) {
  constexpr std::pair<Stream::AttributeRole, vShaderOption> Options[] = {
      {Stream::eColor, vShader_VertexColors},
      {Stream::eFixedSizeOriginAndLengthInMM, vShader_FixedSize},
      {Stream::eArrowXAxisAndXValue, vShader_Arrow},
      {Stream::eArrowTextScreenAndTextureCoord, vShader_ArrowText}};
  const Layout& layout = *part.layout;
  // Needs the streams of the layout, so CreateStreams must have run for it. The first stream holds
  // the vertices and the rest are texture sets.
  vIVertexAssembly* const assembly = _builder.AddAssembly(
      layout.streams[0], part.isIndexed ? indices : nullptr, std::span(layout.streams).subspan(1));
  if (!assembly) return false;
  for (const auto& [role, option] : Options) {
    if (layout.attributes.Has(role)) assembly->SetShaderOption(option);
  }
  if (!layout.attributes.Has(Stream::eNormal)) assembly->SetShaderOption(vShader_Unlit);
  // Fixed size can come from the layout's attributes or from this part alone, though it shares its
  // layout with others.
  if (part.hasFixedSize) assembly->SetShaderOption(vShader_FixedSize);
  return true;
}

vDrawInformation* VisGPSetDrawInfoGenerator::State::Generate() {
  for (auto& [key, layout] : _layouts) {
    // After an early return, what was made so far stays with the builder, whose destructor lets go
    // of it.
    if (!CreateStreams(key, layout)) return nullptr;
  }
  Stream* const indices = _indexCount != 0 ? _builder.AddIndexStream(_indexCount, "indexStream") : nullptr;
  // Null alone doesn't mean failure, since parts without indices need no index stream.
  if (_indexCount != 0 && !indices) return nullptr;
  if (indices) indices->SetDataStrategy(_indexStrategy.release());
  for (const Part& part : _parts) {
    if (!CreateAssembly(part, indices)) return nullptr;
  }
  vDrawInformation* const info = _builder.Finish(_maps, _pools, _draws);
  // The draw information gets a copy of its own, and none if no part had an extent.
  if (info && !_box.IsEmpty()) info->SetOSBoundingBox(new VKL::vBoxVolume(_box));
  return info;
}

VisGPSetDrawInfoGenerator::VisGPSetDrawInfoGenerator(vIDrawable::BufferFactory& factory, unsigned gpCount,
                                                     std::unique_ptr<vGPAnalyzer> analyzer)
    : _state(std::make_unique<State>(factory, gpCount, std::move(analyzer))) {}

VisGPSetDrawInfoGenerator::~VisGPSetDrawInfoGenerator() = default;

void VisGPSetDrawInfoGenerator::AddGraphicPrimitive(const QORGraphicPrimitive& gp,
                                                    const QORGraphicAttributeSet& attributes,
                                                    uint32_t semantic) {
  _state->Add(gp, &attributes, semantic);
}

void VisGPSetDrawInfoGenerator::AddGraphicPrimitive(const QORGraphicPrimitive& gp, uint32_t semantic) {
  _state->Add(gp, nullptr, semantic);
}

HRESULT VisGPSetDrawInfoGenerator::GenerateDrawInformation(vDrawInformation*& info) {
  return (info = _state->Generate()) ? S_OK : E_FAIL;
}
