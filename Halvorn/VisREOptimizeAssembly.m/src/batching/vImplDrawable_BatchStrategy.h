#pragma once

#include <memory>
#include <span>
#include <vector>

#include "drawinfo/vIDrawInfoStream.h"

// The indices of a part that go to one place of a merged stream.
struct BatchRun {
  uint32_t first, count, placed;
  bool isStrip;  // a restart may follow it
};

// Fills a stream that many parts share. Each part's own streams write its values, as if they were alone; what
// one fails to write is left as zeros, and its indices as restarts. It keeps the draw information of all
// parts.
class vImplDrawable_BatchStrategy final : public vIDrawInfoDataStrategy {
 public:
  using InfoPtr = std::shared_ptr<vDrawInformation>;
  struct StreamLoc {
    vIDrawInfoStream* stream;  // of the draw information; null for the numbers of all vertices in turn
    InfoPtr info;
    uint32_t firstVertex, vertexCount;
    std::vector<BatchRun> runs;  // of indices
  };

  void AddStream(StreamLoc location) { _streams.push_back(std::move(location)); }
  bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                      unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) override;

 private:
  static void CopyVertices(const StreamLoc& from, std::span<std::byte> out,
                           const vIDrawInfoStream::VBDesc& layout);
  static void CopyIndices(const StreamLoc& from, std::span<uint32_t> out, unsigned baseVertex);

  std::vector<StreamLoc> _streams;
};
