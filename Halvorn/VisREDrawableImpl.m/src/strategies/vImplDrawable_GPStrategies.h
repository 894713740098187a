#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "System/QORHolder.h"
#include "System/QORUnicodeString.h"
#include "primitives/QORGraphicPrimitive.h"
#include "strategies/AttributesInfo.h"

// Fill a stream with parts of primitives, in the order in which they were added and with a reference on each.
// A fill answers whether they end exactly where the destination does.

class QOR_EXPORT vImplDrawable_GPIndexStrategy final : public vIDrawInfoDataStrategy {
 public:
  // With the index options of vGPPart.
  vImplDrawable_GPIndexStrategy(vIDrawInfoStream::AttributeType type, uint32_t options)
      : _type(type), _options(options) {}

  bool AddGraphicPrimitive(const QORGraphicPrimitive& gp, uint32_t baseVertex, uint32_t part);
  // All its parts. Answers 0.
  unsigned RemoveGraphicPrimitive(const QORGraphicPrimitive* gp);
  void ChangeLayout(vIDrawInfoStream::AttributeType type) { _type = type; }
  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) override;

 private:
  struct Entry {
    QORHolder<QORGraphicPrimitive> gp;
    uint32_t baseVertex, part;
  };

  std::vector<Entry> _entries;
  vIDrawInfoStream::AttributeType _type;
  uint32_t _options;
};

class QOR_EXPORT vImplDrawable_GPVertexStrategy final : public vIDrawInfoDataStrategy {
 public:
  // For these attributes, unless a fill names others; or for one set of texture coordinates.
  static std::unique_ptr<vImplDrawable_GPVertexStrategy> Create(AttributesInfo attributes,
                                                                bool lineStripsAllowed);
  static std::unique_ptr<vImplDrawable_GPVertexStrategy> Create(const QORUnicodeString& set,
                                                                uint8_t dimension, bool lineStripsAllowed);

  bool AddGraphicPrimitive(const QORGraphicPrimitive& gp, uint32_t part);
  // Its first entry. Answers whether it had one.
  unsigned RemoveGraphicPrimitive(const QORGraphicPrimitive* gp);
  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) override;

 private:
  struct Entry {
    QORHolder<QORGraphicPrimitive> gp;
    uint32_t part;
  };

  std::vector<Entry> _entries;
  AttributesInfo _attributes;
  std::optional<QORUnicodeString> _set;
  bool _lineStripsAllowed = false;
};
