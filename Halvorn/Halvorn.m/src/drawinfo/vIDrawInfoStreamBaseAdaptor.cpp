/*
 * Keeps what a stream knows about itself: a shared, unchanging declaration, a size in bytes and an
 * owned data strategy. The constructor finds the declaration among the last ones of its thread or
 * copies it. GetLayout and GetCount read it, and CopyBufferData leaves the writing to the
 * strategy, which must be set before.
 */
#include "drawinfo/vIDrawInfoStreamBaseAdaptor.h"

#include <algorithm>
#include <span>

#include "System/QORCheck.h"

using Declaration = vIDrawInfoStream::Declaration;

namespace {

// The operator leaves out buffer, data and name, but streams that share a declaration must agree
// in these too. Names are compared by address, so equal text elsewhere only costs another copy.
bool HasAttributes(const Declaration& declaration, std::span<const vIDrawInfoStream::AttributeDesc> wanted) {
  return std::ranges::equal(declaration, wanted, [](const auto& a, const auto& b) {
    return a == b && a.stream == b.stream && a.data == b.data && a.name == b.name;
  });
}

std::shared_ptr<const Declaration> Copy(std::span<const vIDrawInfoStream::AttributeDesc> attributes) {
  const auto declaration = std::make_shared<Declaration>();
  for (const auto& attribute : attributes) declaration->push_back(attribute);
  return declaration;
}

// Without a destructor of its own, it can still be read once Recent is gone.
constinit thread_local bool isThreadEnding = false;

struct Recent {
  ~Recent() { isThreadEnding = true; }
  std::shared_ptr<const Declaration> declarations[4];
  size_t next = 0;
};

// Millions of streams have a few layouts, of which each thread remembers the last ones. At its end it may
// still draw: from the destructor of a global.
std::shared_ptr<const Declaration> Declare(std::span<const vIDrawInfoStream::AttributeDesc> attributes) {
  if (isThreadEnding) return Copy(attributes);
  static thread_local Recent recent;
  for (const auto& known : recent.declarations) {
    if (known && HasAttributes(*known, attributes)) return known;
  }
  // Replaces the oldest of the four. Streams hold their own reference, so a declaration that drops
  // out here lives on with them.
  return recent.declarations[recent.next++ % std::size(recent.declarations)] = Copy(attributes);
}

}  // namespace

vIDrawInfoStreamBaseAdaptor::vIDrawInfoStreamBaseAdaptor(unsigned sizeInBytes, unsigned attributeCount,
                                                         const AttributeDesc* attributes)
    : _declaration(Declare({attributes, attributeCount})), _size(sizeInBytes) {}

void vIDrawInfoStreamBaseAdaptor::ReleaseStream() {
  if (--_references == 0) delete this;
}

void vIDrawInfoStreamBaseAdaptor::GetLayout(LayoutVisitor& visitor) const {
  for (const AttributeDesc& attribute : *_declaration) visitor.Visit(attribute);
}

// An element takes a stride in each of its buffers. The attributes of one buffer have one stride, or none.
unsigned vIDrawInfoStreamBaseAdaptor::GetCount() const {
  // With two attributes of stride 24 in buffer 0 and one of stride 8 in buffer 1, an element takes
  // 32 bytes, so 3200 bytes hold 100. Tightly packed attributes add their own sizes instead.
  uint64_t elementSize = 0;
  uint32_t strides[MaxStreams] = {};
  for (const AttributeDesc& attribute : *_declaration) {
    uint32_t& maxStride = strides[attribute.stream % MaxStreams];
    if (attribute.stride == 0 || attribute.stride > maxStride)
      static_cast<void>(QORCheckTrue(maxStride == 0));
    if (attribute.stride == 0) elementSize += attribute.GetSize();
    maxStride = std::max(maxStride, attribute.stride);
  }
  for (const uint32_t stride : strides) elementSize += stride;
  return elementSize ? static_cast<unsigned>(_size / elementSize) : 0;
}

void vIDrawInfoStreamBaseAdaptor::SetDataStrategy(vIDrawInfoDataStrategy* strategy) {
  // Resetting to the strategy it already owns would delete it and keep a dangling pointer.
  if (strategy != _strategy.get()) _strategy.reset(strategy);
}

bool vIDrawInfoStreamBaseAdaptor::CopyBufferData(void* destination, size_t start, size_t size,
                                                 unsigned baseVertex, const VBDesc* layout) {
  return _strategy && _strategy->CopyBufferData(*this, destination, start, size, baseVertex, layout);
}
