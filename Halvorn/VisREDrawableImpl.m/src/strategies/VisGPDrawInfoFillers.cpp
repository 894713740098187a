/*
 * Copies graphic primitives one after another into a caller's buffer, as indices or as vertices. A
 * filler is created for a type or layout, gets its memory from SetBuffer and then visits
 * primitives, each visit writing at the cursor and moving it on. Both kinds build a vGPPart for
 * the chosen sub-part, and what finds no room raises a count instead of ending the visit. The
 * index filler adds a base vertex that the caller sets; it doesn't advance by itself.
 */
#include "strategies/VisGPDrawInfoFillers.h"

#include <cstring>

#include "strategies/vGPPart.h"
#include "strategies/vStreamWriters.h"

using IndexFiller = VisGPDrawInfoIBufferFiller;
using VertexFiller = VisGPDrawInfoVBufferFiller;
using Stream = vIDrawInfoStream;

void VisGPDrawInfoFiller::SetBuffer(void* buffer, size_t size) {
  _buffer = static_cast<std::byte*>(buffer);
  // A null buffer gets size 0, so that nothing is written through it.
  _size = buffer ? size : 0;
  _cursor = _ignored = 0;
}

bool VisGPDrawInfoFiller::SetBufferCursor(size_t cursor) {
  if (cursor < _size) _cursor = cursor;
  return cursor < _size;
}

std::unique_ptr<IndexFiller> IndexFiller::Create(Stream::AttributeType type, uint32_t options) {
  if (type < Stream::eChar || type > Stream::eUInt) return nullptr;
  return std::unique_ptr<IndexFiller>(new IndexFiller(Stream::GetAttributeSize(type), options));
}

template <class Index>
void IndexFiller::Write(const QORGraphicPrimitive& gp) {
  const vGPPart part(gp, _part, _options);
  std::byte* const out = _buffer + _cursor;
  const size_t room = GetRoom();
  const uint32_t base = _baseVertex;
  if (part.vertices.count == 0) return;
  size_t count = 0;
  const auto put = [&](uint32_t value) {
    // Only the low bits are kept, so the base plus the place must fit the index type: in 16 bits,
    // 65536 would become 0.
    const auto index = static_cast<Index>(value);
    // Counting goes on past the end and so yields the ignored number: with room for 10 and 12
    // indices, 10 are written and 2 ignored. Copying bytes allows a cursor that isn't aligned for
    // the type.
    if (count < room) std::memcpy(out + count * sizeof index, &index, sizeof index);
    ++count;
  };
  bool isFirstStrip = true;
  part.ForEachIndex([&](uint32_t vertex) { put(base + part.GetPlace(vertex)); },
                    [&](uint32_t) {
                      // The restart index goes between strips and not before the first, so three
                      // strips get two.
                      if (!std::exchange(isFirstStrip, false) && _options & vGPPart::JoinStrips)
                        put(vRestartIndex);
                    });
  _cursor += std::min(count, room) * sizeof(Index);
  _ignored += count - std::min(count, room);
}

void IndexFiller::VisitGraphicPrimitive(const QORGraphicPrimitive& gp) {
  _stride == 1 ? Write<uint8_t>(gp) : _stride == 2 ? Write<uint16_t>(gp) : Write<uint32_t>(gp);
}

std::unique_ptr<VertexFiller> VertexFiller::Create(const Stream::VBDesc& layout, bool lineStripsAllowed) {
  const unsigned stride = vVertexWriter(layout, {}).GetStride();
  // GetRoom divides by the stride, so no filler may exist with a stride of 0.
  if (stride == 0) return nullptr;
  std::unique_ptr<VertexFiller> filler(new VertexFiller(stride));
  filler->_layout = layout;
  filler->_lineStripsAllowed = lineStripsAllowed;
  return filler;
}

std::unique_ptr<VertexFiller> VertexFiller::Create(const QORUnicodeString& set, uint8_t dimension,
                                                   bool lineStripsAllowed) {
  Stream::VBDesc layout;
  layout.AddAttrib({Stream::eUV, Stream::eFloat, dimension});
  std::unique_ptr<VertexFiller> filler = Create(layout, lineStripsAllowed);
  if (filler) filler->_textureSet = set.ComputeHashKey();
  return filler;
}

void VertexFiller::VisitGraphicPrimitive(const QORGraphicPrimitive& gp) {
  vGPPart part(gp, _part, _lineStripsAllowed ? uint32_t{vGPPart::KeepLineStrips} : 0);
  if (part.vertexSource) return;
  if (_textureSet) part.vertices[Stream::eUV] = part.vertices.FindTextureSet(*_textureSet);
  const vVertexWriter out(_layout, {_buffer + _cursor, _size - _cursor});
  part.order.empty() ? out.Write(0, part.vertices) : out.Write(0, part.vertices, part.order);
  const size_t written = std::min<size_t>(part.GetVertexCount(), out.GetCapacity());
  _cursor += written * _stride;
  _ignored += part.GetVertexCount() - written;
}
