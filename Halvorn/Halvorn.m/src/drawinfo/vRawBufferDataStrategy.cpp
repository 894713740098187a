/*
 * Copies attribute values or indices out of raw buffers into the memory of a stream, changing
 * their layout but not their value type. The constructors keep one source per attribute with its
 * own offset and stride. CopyBufferData finds the source for each attribute of the wanted layout,
 * copies what fits on both sides and fills the rest with zeros. GetRevision and MayChange look at
 * the same sources to tell whether their contents have moved on or still can.
 */
#include "drawinfo/vRawBufferDataStrategy.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <span>

#include "textures/l_VisRawBuffer.h"

using AttributeDesc = vIDrawInfoStream::AttributeDesc;

namespace {

// A missing buffer, a failed call and a null pointer all give an empty span, in which CountWithin
// finds no values, so Copy needs no error path.
std::span<const uint8_t> GetBytes(VisRawBuffer* buffer) {
  void* bytes = nullptr;
  if (!buffer || FAILED(buffer->GetDataPointer(0, bytes)) || !bytes) return {};
  return {static_cast<const uint8_t*>(bytes), buffer->GetSizeInBytes()};
}

size_t GetStep(const AttributeDesc& attribute) {
  return attribute.stride ? attribute.stride : attribute.GetSize();
}

// How many values of the attribute lie whole within so many bytes.
size_t CountWithin(const AttributeDesc& attribute, size_t size) {
  // The last value needs only its own size, not a full stride. With offset 12, size 12 and stride
  // 24, 60 bytes give (60 - 24) / 24 + 1 = 2 values, at 12 and 36; a third would end at 72.
  const size_t firstEnd = size_t{attribute.offset} + attribute.GetSize();
  return attribute.GetSize() == 0 || firstEnd > size ? 0 : (size - firstEnd) / GetStep(attribute) + 1;
}

template <class Index>
void AddBaseVertex(uint8_t* indices, size_t count, unsigned baseVertex) {
  for (uint8_t* at = indices; count-- > 0; at += sizeof(Index)) {
    Index index;
    std::memcpy(&index, at, sizeof(index));
    // The largest value begins a new strip and must stay as it is: as uint16_t, 65535 stays, while
    // 10 with base 100 becomes 110.
    if (index != std::numeric_limits<Index>::max()) index = static_cast<Index>(index + baseVertex);
    std::memcpy(at, &index, sizeof(index));
  }
}

void Copy(const AttributeDesc& from, std::span<const uint8_t> source, const AttributeDesc& to,
          uint8_t* destination, size_t count) {
  const size_t size = to.GetSize(), inStep = GetStep(from), outStep = GetStep(to);
  // Nothing is converted: a source of another type or count leaves present at 0, and the whole
  // attribute becomes zero.
  const bool isAlike = from.type == to.type && from.count == to.count;
  const size_t present = isAlike ? std::min(count, CountWithin(from, source.size())) : 0;
  uint8_t* const out = destination + to.offset;
  // One block copy is right only when both sides are packed; with interleaved values it would take
  // neighbours along or overwrite them.
  if (present > 0 && inStep == size && outStep == size) {
    std::memcpy(out, &source[from.offset], present * size);
  } else {
    for (size_t i = 0; i < present; ++i)
      std::memcpy(out + i * outStep, &source[from.offset + i * inStep], size);
  }
  for (size_t i = present; i < count; ++i) std::memset(out + i * outStep, 0, size);
}

}  // namespace

bool vRawBufferDataStrategy::HasRawBuffers(const VBDesc& description) {
  return std::ranges::any_of(description.attributes, [](const AttributeDesc& each) { return each.data; });
}

auto vRawBufferDataStrategy::GetStreamLayout(const VBDesc& description) -> VBDesc {
  VBDesc layout = description;
  for (AttributeDesc& attribute : layout.attributes) attribute.stream = 0, attribute.data = nullptr;
  layout.ComputeOffsetsAndStrides();
  return layout;
}

vRawBufferDataStrategy::vRawBufferDataStrategy(const VBDesc& description) {
  for (const AttributeDesc& attribute : description.attributes)
    _sources.push_back({attribute, QORHold(attribute.data)});
}

vRawBufferDataStrategy::vRawBufferDataStrategy(VisRawBuffer* indices, vIDrawInfoStream::AttributeType format)
    : _isIndices(true) {
  _sources.push_back({AttributeDesc(vIDrawInfoStream::eIndex, format, 1), QORHold(indices)});
}

std::optional<uint64_t> vRawBufferDataStrategy::GetRevision() const {
  uint64_t sum = 0;
  for (const Source& source : _sources) {
    const auto* const buffer = dynamic_cast<const l_VisRawBuffer*>(source.buffer.get());
    // One buffer of another class makes the whole answer unknown, while an absent buffer adds 0.
    if (source.buffer && !buffer) return {};
    sum += buffer ? buffer->GetRevision() : 0;
  }
  return sum;
}

bool vRawBufferDataStrategy::MayChange() const {
  return std::ranges::any_of(_sources, [](const Source& source) {
    const auto* const buffer = dynamic_cast<const l_VisRawBuffer*>(source.buffer.get());
    return source.buffer && !(buffer && buffer->HasOneReference());
  });
}

// Attributes of one role go by their order.
auto vRawBufferDataStrategy::FindSource(const VBDesc& layout, unsigned attribute) const -> const Source* {
  const auto role = layout.attributes[attribute].role;
  // For the second of two attributes with one role this is 1, so the loop passes over the first
  // source of that role and returns the second.
  auto earlier =
      std::ranges::count(std::span(layout.attributes.data(), attribute), role, &AttributeDesc::role);
  for (const Source& source : _sources) {
    if (source.attribute.role == role && earlier-- == 0) return &source;
  }
  return nullptr;
}

bool vRawBufferDataStrategy::CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start,
                                            size_t size, unsigned baseVertex, const VBDesc* layout) {
  if (!destination || start >= size) return false;
  uint8_t* const out = static_cast<uint8_t*>(destination) + start;
  const VBDesc own = stream.GetVBDesc();
  const VBDesc& wanted = layout && !_isIndices ? *layout : own;
  size_t count = 0;
  for (unsigned i = 0; i < wanted.attributes.size(); ++i) {
    const AttributeDesc& to = wanted.attributes[i];
    const Source* const from = FindSource(wanted, i);
    count = std::min<size_t>(own.vertexCount, CountWithin(to, size - start));
    if (count > 0)
      Copy(from ? from->attribute : to, GetBytes(from ? from->buffer.get() : nullptr), to, out, count);
  }
  // Works on the copy, so the raw buffer keeps its own numbers. Indices that the buffer lacked are
  // zero by now and become baseVertex.
  if (_isIndices && baseVertex != 0) {
    const unsigned width = _sources[0].attribute.GetSize();
    (width == 1   ? AddBaseVertex<uint8_t>
     : width == 2 ? AddBaseVertex<uint16_t>
                  : AddBaseVertex<uint32_t>)(out, count, baseVertex);
  }
  return true;
}
