/*
 * Writes VisPrimitives with their vertices and indices and makes them anew from the stream. Both
 * ways lead through Content, which has the numbers and buffers without the descriptions:
 * GetContent fills it from a primitive, ReadPrimitive from the stream, and NewPrimitive turns it
 * into descriptions again. IsSound stands between in both directions, so that counts, offsets or
 * indices that reach beyond a buffer are neither written nor taken back. Vertex buffers are shared
 * through the streamer, while the indices of a set stand in the record itself.
 */
#include "format/VisPrimitiveStream.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <new>
#include <vector>

#include "System/QORHolder.h"
#include "primitives/VisGPGPUPrimitive.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "textures/l_VisDescriptions.h"
#include "textures/l_VisRawBuffer.h"

namespace {

constexpr int NoBuffer = -1;
constexpr unsigned MaxComponents = VisVertexComponent_Custom3 + 1;

// Null unless the buffer has so many bytes from there on in memory.
const char* GetBytes(VisRawBuffer* buffer, unsigned offset, uint64_t size) {
  void* bytes = nullptr;
  // The sum is made in 64 bits, so an offset close to the 32-bit limit can't wrap around to a
  // small number.
  if (!buffer || offset + size > buffer->GetSizeInBytes() || FAILED(buffer->GetDataPointer(offset, bytes)))
    return nullptr;
  return static_cast<const char*>(bytes);
}

// Of the next bytes of the stream.
VisRawBuffer* NewBuffer(QORStreamer& streamer, int64_t size, _VisRawBufferAllocationMode mode,
                        _VisRawBufferContentHint hint) {
  // The size comes in 64 bits, since 2^30 indices of 4 bytes make 2^32, which 32 bits would turn
  // into 0. It is checked before it is narrowed.
  if (size == 0) streamer.SetCorrupted();
  if (!streamer.CheckCount(size, 1) || streamer.IsCorrupted()) return nullptr;
  VisRawBuffer* buffer = nullptr;
  if (FAILED(l_VisCPUGPURawBuffer::AllocateCPUGPURawBuffer(
          static_cast<unsigned>(size), mode, hint, streamer.GetBuffer() + streamer.GetCurrentPosition(),
          &buffer)))
    throw std::bad_alloc();
  streamer.Advance(size);
  return buffer;
}

template <class Enum>
Enum ReadEnum(QORStreamer& streamer) {
  int value;
  streamer.ReadInt(value);
  // Any number gets through, so whoever uses the value has to check its range, as ReadIndexSet
  // does.
  return Enum{value};
}

struct Component {
  bool IsPerVertex() const { return cardinality == VisVerticesDescriptionCardinality_PerVertex; }
  uint64_t GetSize() const {
    return uint64_t{multiplicity} * static_cast<unsigned>(VisDataTypeSizeInBytes(type));
  }
  bool LiesInBuffer() const {
    const uint64_t size = GetSize();
    // A size within 32 bits keeps the sum below, and the offset that GetBytes adds, within 64
    // bits: at most (2^32 - 2) * (2^32 - 1) + 2 * (2^32 - 1) = 2^64 - 2^32.
    if (count == 0 || size == 0 || size > UINT32_MAX) return false;
    // The last vertex needs its own bytes but no full stride: 10 vertices of 12 bytes with a
    // stride of 32 take 9 * 32 + 12 = 300. With a stride of 0 they lie close together. A value
    // that is not per vertex takes its size once.
    return GetBytes(buffer.get(), offset, (IsPerVertex() ? count - 1 : 0) * (stride ? stride : size) + size);
  }

  _VisVertexComponent name;
  _VisDataType type;
  _VisVerticesDescriptionCardinality cardinality;
  unsigned count, multiplicity, offset, stride;
  QORHolder<VisRawBuffer> buffer;
};

// Without indices, the vertices follow one another.
struct IndexSet {
  // This needs UInt8, UInt16 and UInt32 to be 0, 1 and 2, which gives 1, 2 and 4 bytes. Another
  // type must be refused before the call.
  unsigned GetWidth() const { return 1u << type; }
  uint64_t GetSize() const { return uint64_t{count} * GetWidth(); }
  bool NamesOnly(unsigned vertexCount) const {
    constexpr unsigned Restarting = VisDrawType_LineStripRestart | VisDrawType_LineLoopRestart |
                                    VisDrawType_TriangleStripRestart | VisDrawType_TriangleFanRestart;
    const char* const bytes = GetBytes(buffer.get(), offset, GetSize());
    const uint32_t restart = UINT32_MAX >> (32 - 8 * GetWidth());
    for (unsigned i = 0; bytes && i < count; ++i) {
      uint32_t index = 0;
      // Copied as bytes, since an index need not be aligned. With the low byte first, a narrow one
      // fills the lower part of the zeroed number.
      std::memcpy(&index, bytes + size_t{i} * GetWidth(), GetWidth());
      // The restart index, 0xFFFF for 2 bytes, names no vertex. It may lie beyond the range, but
      // only for a draw type that restarts.
      if (index >= vertexCount && !(drawType & Restarting && index == restart)) return false;
    }
    return bytes || count == 0;
  }

  unsigned drawType = 0, count = 0, offset = 0;
  _VisDataType type = VisDataType_UInt32;  // or one of the two narrower ones before it
  QORHolder<VisRawBuffer> buffer;
};

struct Content {
  // Whether a render that follows its numbers stays within its buffers.
  bool IsSound() const {
    if (!std::ranges::all_of(components, &Component::LiesInBuffer)) return false;
    // The first component tells how many vertices a set without indices takes.
    const unsigned wanted = components.empty() ? 0 : components[0].count;
    // The smallest count per vertex limits the indices: with 100 positions first and 80 normals
    // they end at 79. A set without indices would take all 100 and is refused, as the two numbers
    // differ.
    unsigned vertexCount = wanted;
    for (const Component& component : components) {
      if (component.IsPerVertex()) vertexCount = std::min(vertexCount, component.count);
    }
    return std::ranges::all_of(sets, [&](const IndexSet& set) {
      return std::has_single_bit(set.drawType) && set.drawType & VisDrawTypeMask_All &&
             (set.count == 0 ? wanted == vertexCount : set.NamesOnly(vertexCount));
    });
  }

  // What single values take once they are copied to every vertex. A description has done that before it is
  // written, so this is 0 for all that the writer makes.
  uint64_t GetSizeOfCopies() const {
    const auto positions = std::ranges::find(components, VisVertexComponent_Position, &Component::name);
    uint64_t size = 0;
    for (const Component& c : components) {
      // One value is copied for each position: 16 bytes and 1000 positions take 16000. Without
      // positions it counts as nothing.
      const uint64_t copies = c.count > 1 ? c.count : positions != components.end() ? positions->count : 0;
      // The limit for each component keeps the sum from wrapping, as ReadPrimitive lets no more
      // than MaxComponents through.
      if (!c.IsPerVertex()) size += std::min<uint64_t>(copies * c.GetSize(), UINT32_MAX);
    }
    return size;
  }

  std::vector<Component> components;
  std::vector<IndexSet> sets;
};

Content GetContent(const VisPrimitive& primitive) {
  Content content;
  VisVerticesDescription* vertices = nullptr;
  VisRawBuffer* buffer = nullptr;
  unsigned count = 0;
  if (SUCCEEDED(primitive.GetVerticesDescription(vertices))) vertices->GetNumberOfComponents(count);
  const QORHolder<VisVerticesDescription> holdVertices(vertices);
  for (unsigned i = 0; i < count; ++i) {
    Component& c = content.components.emplace_back();
    // A component that fails here stays without a buffer. LiesInBuffer then refuses it, and Write
    // puts an empty primitive in its place.
    if (SUCCEEDED(vertices->GetComponent(i, c.name, buffer, c.count, c.multiplicity, c.type, c.offset,
                                         c.cardinality, c.stride)))
      c.buffer.reset(buffer);
  }
  primitive.GetNumberOfIndicesDescription(count);
  for (unsigned i = 0; i < count; ++i) {
    IndexSet& set = content.sets.emplace_back();
    VisIndicesDescription* indices = nullptr;
    primitive.RetrieveIndicesDescription(i, indices, set.drawType);
    // Null for a set without indices, whose count then stays 0.
    const QORHolder<VisIndicesDescription> holdIndices(indices);
    if (indices && SUCCEEDED(indices->GetIndices(buffer, set.count, set.type, set.offset)))
      set.buffer.reset(buffer);
  }
  return content;
}

// Null when the descriptions refuse it.
VisPrimitive* NewPrimitive(const Content& content) {
  QORHolder<VisPrimitive> primitive(new VisPrimitive);
  if (!primitive) throw std::bad_alloc();
  if (!content.components.empty()) {
    const QORHolder<VisVerticesDescription> vertices(new l_VisVerticesDescription);
    if (!vertices) throw std::bad_alloc();
    for (const Component& c : content.components) {
      if (FAILED(vertices->SetComponent(c.name, c.buffer.get(), c.count, c.multiplicity, c.type, c.offset,
                                        c.cardinality, c.stride)))
        return nullptr;
    }
    unsigned count;
    vertices->GetNumberOfComponents(count);
    // A different count tells that the description has not kept all components apart, and the
    // primitive would lack one.
    if (count != content.components.size()) return nullptr;
    primitive->SetVerticesDescription(vertices.get());
  }
  for (const IndexSet& set : content.sets) {
    // A count of 0 stores a null description, which GetContent takes for a set without indices.
    const QORHolder<VisIndicesDescription> indices(set.count ? new l_VisIndicesDescription : nullptr);
    if (set.count && !indices) throw std::bad_alloc();
    if (indices) indices->SetIndices(set.buffer.get(), set.count, set.type, set.offset);
    primitive->StoreIndicesDescription(indices.get(), set.drawType);
  }
  return primitive.release();
}

Component ReadComponent(QORStreamer& streamer) {
  Component c;
  c.name = ReadEnum<_VisVertexComponent>(streamer);
  c.type = ReadEnum<_VisDataType>(streamer);
  c.cardinality = ReadEnum<_VisVerticesDescriptionCardinality>(streamer);
  for (unsigned* const value : {&c.count, &c.multiplicity, &c.offset, &c.stride}) streamer.ReadUInt(*value);
  // The component takes a reference of its own to a buffer that others may share. ReadIndexSet
  // makes a new buffer and just takes it over.
  c.buffer = QORHold(VisPrimitiveStream::ReadBuffer(streamer));
  return c;
}

IndexSet ReadIndexSet(QORStreamer& streamer) {
  IndexSet set;
  streamer.ReadULong(set.drawType);
  streamer.ReadULong(set.count);
  if (set.count == 0) return set;
  set.type = ReadEnum<_VisDataType>(streamer);
  // GetSize shifts by the type, so the range comes first. The offset stays 0, because Write leaves
  // out the bytes before it.
  if (set.type < VisDataType_UInt8 || set.type > VisDataType_UInt32)
    streamer.SetCorrupted();
  else
    set.buffer.reset(
        NewBuffer(streamer, set.GetSize(), VisRawBufferAllocation_Default, VisRawBufferContent_Indices));
  return set;
}

}  // namespace

void VisPrimitiveStream::Write(QORStreamer& streamer, VisPrimitive& primitive) {
  Content content = GetContent(primitive);
  if (dynamic_cast<VisGPGPUPrimitive*>(&primitive) || !content.IsSound()) {
    streamer.ReportLoss("Files can't hold this primitive: an empty one takes its place", "VisPrimitive");
    // Empty content puts out two counts of 0, which read back as a primitive without components
    // and sets.
    content = {};
  }
  // ReadPrimitive charges the same: 3 components and 1 set make 5 pieces. Shared buffers are
  // charged apart, when their bytes are written.
  streamer.Charge(QmvCharges::Primitive +
                  QmvCharges::PieceOfPrimitive * (content.components.size() + 2 * content.sets.size()));
  streamer.WriteUInt(static_cast<unsigned>(content.components.size()));
  for (const Component& c : content.components) {
    for (const int value : {int{c.name}, int{c.type}, int{c.cardinality}}) streamer.WriteInt(value);
    for (const unsigned value : {c.count, c.multiplicity, c.offset, c.stride}) streamer.WriteUInt(value);
    Write(streamer, c.buffer.get());
  }
  streamer.WriteUInt(static_cast<unsigned>(content.sets.size()));
  for (const IndexSet& set : content.sets) {
    streamer.WriteLong(static_cast<int>(set.drawType));
    streamer.WriteLong(static_cast<int>(set.count));
    if (set.count == 0) continue;
    streamer.WriteInt(set.type);
    streamer.WriteData(GetBytes(set.buffer.get(), set.offset, set.GetSize()),
                       static_cast<unsigned>(set.GetSize()));
  }
}

VisPrimitive* VisPrimitiveStream::ReadPrimitive(QORStreamer& streamer) {
  Content content;
  unsigned count;
  streamer.ReadUInt(count);
  if (count > MaxComponents) streamer.SetCorrupted();
  streamer.Charge(QmvCharges::Primitive + QmvCharges::PieceOfPrimitive * count);
  for (; count > 0 && !streamer.IsCorrupted(); --count) content.components.push_back(ReadComponent(streamer));
  streamer.ReadUInt(count);
  if (streamer.CheckCount(count, 8)) streamer.Charge(QmvCharges::PieceOfPrimitive * 2 * count);
  for (; count > 0 && !streamer.IsCorrupted(); --count) content.sets.push_back(ReadIndexSet(streamer));
  if (streamer.IsCorrupted() || !content.IsSound()) return nullptr;
  // The copies are charged before the primitive is made, so one that would take too much is not
  // built at all.
  return streamer.Charge(content.GetSizeOfCopies()) ? NewPrimitive(content) : nullptr;
}

void VisPrimitiveStream::Write(QORStreamer& streamer, VisRawBuffer* buffer) {
  // The whole buffer is wanted, not just the part that one component uses, since others may refer
  // to the rest.
  const char* const bytes = buffer ? GetBytes(buffer, 0, buffer->GetSizeInBytes()) : nullptr;
  if (buffer && !bytes) streamer.ReportLoss("Files can't hold buffers that only the graphics device has");
  if (!bytes) return streamer.WriteInt(NoBuffer);
  if (!streamer.WriteSharedIndex(buffer)) return;
  streamer.Charge(QmvCharges::PieceOfPrimitive);
  const auto* const own = dynamic_cast<const l_VisRawBuffer*>(buffer);
  _VisRawBufferContentHint hint = VisRawBufferContent_Any;
  buffer->GetContentHint(hint);
  streamer.WriteBoolean(own && own->IsDynamicBuffer());
  streamer.WriteInt(hint);
  streamer.WriteLong(static_cast<int>(buffer->GetSizeInBytes()));
  streamer.WriteData(bytes, buffer->GetSizeInBytes());
}

VisRawBuffer* VisPrimitiveStream::ReadBuffer(QORStreamer& streamer) {
  // Runs when a buffer comes up for the first time; later mentions have only its index. The fields
  // are those that Write puts behind a new index.
  return streamer.ReadShared<VisRawBuffer>([](QORStreamer& in) {
    in.Charge(QmvCharges::PieceOfPrimitive);
    const auto mode = in.ReadBoolean() ? VisRawBufferAllocation_Dynamic : VisRawBufferAllocation_Default;
    const auto hint = ReadEnum<_VisRawBufferContentHint>(in);
    unsigned size;
    in.ReadULong(size);
    return NewBuffer(in, size, mode, hint);
  });
}
