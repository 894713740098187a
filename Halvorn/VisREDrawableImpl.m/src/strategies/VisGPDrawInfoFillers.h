#pragma once

#include <memory>
#include <optional>

#include "System/QORUnicodeString.h"
#include "primitives/QORIGPVisitor.h"
#include "strategies/AttributesInfo.h"

// A filler writes one part of each primitive that visits it behind what it wrote before. What doesn't fit is
// counted. Sizes and cursors are in bytes.
class QOR_EXPORT VisGPDrawInfoFiller : public QORGPDefaultVisitor {
 public:
  void SetBuffer(void* buffer, size_t size);
  // False, and no change, at or beyond the end.
  bool SetBufferCursor(size_t cursor);
  size_t GetBufferCursor() const { return _cursor; }
  bool IsBufferEndReached() const { return GetRoom() == 0; }
  unsigned GetSubPartIndex() const { return _part; }
  void SetSubPartIndex(unsigned index) { _part = index; }

 protected:
  explicit VisGPDrawInfoFiller(unsigned stride) : _stride(stride) {}
  size_t GetRoom() const { return (_size - _cursor) / _stride; }

  std::byte* _buffer = nullptr;
  size_t _size = 0, _cursor = 0, _ignored = 0;
  unsigned _stride, _part = 0;
};

// An index that names no vertex of its primitive becomes that of the first.
class QOR_EXPORT VisGPDrawInfoIBufferFiller final : public VisGPDrawInfoFiller {
 public:
  // With the index options of vGPPart. Null for a type that is no integer.
  static std::unique_ptr<VisGPDrawInfoIBufferFiller> Create(vIDrawInfoStream::AttributeType type,
                                                            uint32_t options);

  size_t GetIgnoredIndexCount() const { return _ignored; }
  uint32_t GetBaseVertex() const { return _baseVertex; }
  void SetBaseVertex(uint32_t base) { _baseVertex = base; }
  void VisitGraphicPrimitive(const QORGraphicPrimitive& gp) override;

 private:
  VisGPDrawInfoIBufferFiller(unsigned width, uint32_t options)
      : VisGPDrawInfoFiller(width), _options(options) {}
  template <class Index>
  void Write(const QORGraphicPrimitive& gp);

  uint32_t _options, _baseVertex = 0;
};

class QOR_EXPORT VisGPDrawInfoVBufferFiller final : public VisGPDrawInfoFiller {
 public:
  // Null for vertices without a size. The last writes nothing but one set of texture coordinates.
  static std::unique_ptr<VisGPDrawInfoVBufferFiller> Create(const vIDrawInfoStream::VBDesc& layout,
                                                            bool lineStripsAllowed);
  static std::unique_ptr<VisGPDrawInfoVBufferFiller> Create(AttributesInfo attributes,
                                                            bool lineStripsAllowed) {
    return Create(attributes.GetVBDesc(), lineStripsAllowed);
  }
  static std::unique_ptr<VisGPDrawInfoVBufferFiller> Create(const QORUnicodeString& set, uint8_t dimension,
                                                            bool lineStripsAllowed);

  size_t GetIgnoredVertexCount() const { return _ignored; }
  void VisitGraphicPrimitive(const QORGraphicPrimitive& gp) override;

 private:
  explicit VisGPDrawInfoVBufferFiller(unsigned stride) : VisGPDrawInfoFiller(stride) {}

  vIDrawInfoStream::VBDesc _layout;
  std::optional<uint32_t> _textureSet;
  bool _lineStripsAllowed = false;
};
