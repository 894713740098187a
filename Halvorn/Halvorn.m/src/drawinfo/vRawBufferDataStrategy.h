#pragma once

#include <optional>

#include "Engine/VisCore.h"
#include "System/QORHolder.h"
#include "drawinfo/vIDrawInfoStream.h"

// Fills a stream from raw buffers, on which it holds references; they are read at each fill. Buffer factories
// attach it where a drawable hands its values over in that way. What a buffer lacks is zero.
class QOR_EXPORT vRawBufferDataStrategy final : public vIDrawInfoDataStrategy {
 public:
  using VBDesc = vIDrawInfoStream::VBDesc;

  // Whether any attribute comes with its values.
  static bool HasRawBuffers(const VBDesc& description);
  // Offsets and strides of such a description are those of the buffers. The stream interleaves the
  // attributes.
  static VBDesc GetStreamLayout(const VBDesc& description);

  explicit vRawBufferDataStrategy(const VBDesc& description);
  vRawBufferDataStrategy(VisRawBuffer* indices, vIDrawInfoStream::AttributeType format);

  // Another one after each change of a buffer; none where a buffer doesn't tell of its changes.
  std::optional<uint64_t> GetRevision() const;
  // False while nobody else holds a buffer.
  bool MayChange() const;
  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const VBDesc* layout) override;

 private:
  struct Source {
    vIDrawInfoStream::AttributeDesc attribute;
    QORHolder<VisRawBuffer> buffer;
  };

  const Source* FindSource(const VBDesc& layout, unsigned attribute) const;

  std::vector<Source> _sources;
  bool _isIndices = false;
};
