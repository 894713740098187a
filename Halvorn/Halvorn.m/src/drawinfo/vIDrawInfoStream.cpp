/*
 * Describes the layout of a stream of vertices or indices and reads its data. The stream reports
 * its attributes to a visitor, which gathers those wanted into a VBDesc; reading and filling take
 * their element sizes from that. Filling goes through a strategy handed in by the caller, while
 * the lazy loading data remembers the rep from which draw information can be found later.
 */
#include "drawinfo/vIDrawInfoStream.h"

#include <algorithm>
#include <limits>

#include "drawinfo/vDrawInformation.h"
#include "graph/QORRep.h"

using VBDesc = vIDrawInfoStream::VBDesc;

namespace {

// Its type follows from the test, so any lambda over an attribute can serve as the filter.
template <class Test>
struct LayoutCollector final : vIDrawInfoStream::LayoutVisitor {
  explicit LayoutCollector(Test test) : isWanted(test) {}
  void Visit(const vIDrawInfoStream::AttributeDesc& attribute) override {
    if (isWanted(attribute)) layout.AddAttrib(attribute);
  }

  Test isWanted;
  VBDesc layout;
};

VBDesc Collect(const vIDrawInfoStream& stream, auto isWanted) {
  LayoutCollector collector(isWanted);
  stream.GetLayout(collector);
  collector.layout.vertexCount = stream.GetCount();
  return collector.layout;
}

}  // namespace

vIDrawInfoStream::~vIDrawInfoStream() = default;
vIDrawInfoDataStrategy::~vIDrawInfoDataStrategy() = default;

unsigned vIDrawInfoStream::GetAttributeSize(AttributeType type) {
  // Indexed by the value of AttributeType, so the order must match that of the enumeration. A type
  // beyond the table has size 0.
  constexpr unsigned sizes[] = {2, 4, 8, 1, 2, 4, 1, 2, 4};
  return type < std::size(sizes) ? sizes[type] : 0;
}

void VBDesc::AddAttrib(const AttributeDesc& attribute) {
  attributes.push_back(attribute);
  ComputeFlags();
}

void VBDesc::ComputeFlags() {
  // The remainder keeps the shift within the width of the integer. Flags are added and not cleared
  // here.
  for (const AttributeDesc& attribute : attributes) flags |= static_cast<uint16_t>(1u << attribute.role % 32);
}

// Packs the attributes of each stream in their order. Sizes of 12, 12 and 8 bytes in one stream
// give the offsets 0, 12 and 24, and a stride of 32 for all three.
void VBDesc::ComputeOffsetsAndStrides() {
  uint32_t sizes[MaxStreams] = {};
  for (AttributeDesc& attribute : attributes) {
    uint32_t& size = sizes[attribute.stream % MaxStreams];
    attribute.offset = size;
    size += attribute.GetSize();
  }
  // Needs a pass of its own, because a stride is known only after the last attribute of its
  // stream.
  for (AttributeDesc& attribute : attributes) attribute.stride = sizes[attribute.stream % MaxStreams];
}

unsigned VBDesc::GetStride(unsigned stream) const {
  // The first attribute speaks for its stream, as all of one stream are expected to carry the same
  // stride.
  const auto found = std::ranges::find(attributes, stream, &AttributeDesc::stream);
  return found != attributes.end() ? found->stride : 0;
}

unsigned VBDesc::GetStride() const {
  unsigned stride = 0;
  for (unsigned stream = 0; stream < MaxStreams; ++stream) stride += GetStride(stream);
  return stride;
}

auto VBDesc::Find(AttributeRole role) const -> const AttributeDesc* {
  const auto found = std::ranges::find(attributes, role, &AttributeDesc::role);
  return found != attributes.end() ? found : nullptr;
}

bool VBDesc::hasUV(unsigned& componentCount) const {
  const AttributeDesc* const uv = Find(eUV);
  componentCount = uv ? uv->count : 0;
  return uv;
}

VBDesc vIDrawInfoStream::GetVBDesc() const {
  return Collect(*this, [](const AttributeDesc&) { return true; });
}

VBDesc vIDrawInfoStream::GetVBDesc(unsigned stream) const {
  return Collect(*this, [stream](const AttributeDesc& attribute) { return attribute.stream == stream; });
}

void vIDrawInfoStream::SetDataStrategy(vIDrawInfoDataStrategy* strategy) {
  // No strategy is kept here, but it is taken over all the same: the caller must not use it
  // afterwards.
  delete strategy;
}

template <class Index>
static QORPermanentVector<uint32_t> ReadIndicesOf(vIDrawInfoStream& stream) {
  constexpr auto Restart = std::numeric_limits<Index>::max();
  // Filled with the restart index beforehand, so that places which the copy leaves unwritten read
  // as restarts and not as vertex 0.
  QORPermanentVector<Index> stored(stream.GetCount(), Restart);
  stream.CopyBufferData(stored.data(), 0, stored.size() * sizeof(Index), 0, nullptr);
  if constexpr (std::is_same_v<Index, uint32_t>) return stored;
  QORPermanentVector<uint32_t> indices(stored.size());
  std::ranges::transform(stored, indices.begin(), [](Index index) {
    // The restart index must be widened to that of 32 bits: 65535 from 16-bit indices becomes
    // 4294967295, while 65534 stays as it is.
    return index == Restart ? std::numeric_limits<uint32_t>::max() : uint32_t{index};
  });
  return indices;
}

QORPermanentVector<uint32_t> vIDrawInfoStream::ReadIndices() {
  const VBDesc layout = GetVBDesc();
  // The first attribute decides the width of an index. An empty layout, or a width other than 1 or
  // 2, is read as 32 bits.
  const unsigned width = layout.attributes.empty() ? 0 : layout.attributes[0].GetSize();
  return width == 1   ? ReadIndicesOf<uint8_t>(*this)
         : width == 2 ? ReadIndicesOf<uint16_t>(*this)
                      : ReadIndicesOf<uint32_t>(*this);
}

bool vIDrawInfoStream::FillVertexStream(void* destination, unsigned stream, unsigned count,
                                        vIDrawInfoDataStrategy* strategy) {
  if (!strategy) return false;
  const VBDesc layout = GetVBDesc(stream);
  size_t stride = layout.GetStride(stream);
  // The stream may report attributes without strides; they are then taken as tightly packed.
  if (stride == 0) {
    for (const AttributeDesc& attribute : layout.attributes) stride += attribute.GetSize();
  }
  // The layout is local, so the strategy may use it only during the call.
  return strategy->CopyBufferData(*this, destination, 0, count * stride, 0, &layout);
}

void vIDrawInfoStream::SetLazyLoadingData(QORRep* rep, uint32_t semantic, uint8_t lodStart, uint8_t lodCount,
                                          bool primitiveRestart, uint32_t uvKey, TextureSetup texture,
                                          UnitVectorSetup unitVectors) {
  _lazyLoadingData = {rep, semantic, uvKey, texture, unitVectors, lodStart, lodCount, primitiveRestart};
}

void vIDrawInfoStream::SetLazyLoadingData(QORRep* rep, uint32_t semantic, bool isLOD, bool primitiveRestart,
                                          uint32_t uvKey, TextureSetup texture, UnitVectorSetup unitVectors) {
  // A yes or no becomes a range of levels: either 15 from level 0, or none.
  SetLazyLoadingData(rep, semantic, 0, isLOD ? vDrawInformation::MaxLODRanges : 0, primitiveRestart, uvKey,
                     texture, unitVectors);
}

vDrawInformation* vIDrawInfoStream::GetDrawInfo(QORRep* rep) const {
  // A rep that is passed in goes before the remembered one.
  if (!rep) rep = _lazyLoadingData.GetRep().GiveRep();
  return rep ? rep->GetDrawInformation() : nullptr;
}
