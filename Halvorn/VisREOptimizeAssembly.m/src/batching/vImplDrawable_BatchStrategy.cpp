/*
 * Writes a merged stream on request by going through the parts in the order they were added. For
 * vertices, a part's own stream writes straight into that part's section of the output; for
 * indices, the part's numbers are read, shifted to its vertices and placed run by run. Positions
 * of parts count from `start` in the destination.
 */
#include "batching/vImplDrawable_BatchStrategy.h"

#include <algorithm>
#include <numeric>

#include "strategies/vStreamWriters.h"

using Strategy = vImplDrawable_BatchStrategy;
using VBDesc = vIDrawInfoStream::VBDesc;

void Strategy::CopyVertices(const StreamLoc& from, std::span<std::byte> out, const VBDesc& layout) {
  // Both ends are clamped to the output, so a part that lies beyond it gets an empty span and is
  // skipped.
  const size_t stride = layout.GetStride(), first = std::min(from.firstVertex * stride, out.size());
  const auto own = out.subspan(first, std::min(from.vertexCount * stride, out.size() - first));
  if (!own.empty() && !from.stream->CopyBufferData(own.data(), 0, own.size(), 0, &layout))
    std::ranges::fill(own, std::byte());
}

void Strategy::CopyIndices(const StreamLoc& from, std::span<uint32_t> out, unsigned baseVertex) {
  QORPermanentVector<uint32_t> indices(from.vertexCount);
  if (from.stream)
    indices = from.stream->ReadIndices();
  else
    std::iota(indices.begin(), indices.end(), 0);
  for (const BatchRun& run : from.runs) {
    const size_t end = std::min<size_t>(indices.size(), size_t{run.first} + run.count);
    for (size_t i = run.first, at = run.placed; i < end && at < out.size(); ++i, ++at) {
      if (run.isStrip && indices[i] == vRestartIndex) continue;
      // A part that has changed since names no vertex of another one.
      out[at] = baseVertex + from.firstVertex + (indices[i] < from.vertexCount ? indices[i] : 0);
    }
  }
}

bool Strategy::CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                              unsigned baseVertex, const VBDesc* layout) {
  if (!destination || start >= size) return false;
  const std::span out(static_cast<std::byte*>(destination) + start, size - start);
  const VBDesc own = stream.GetVBDesc();
  if (own.Has(vIDrawInfoStream::eIndex)) {
    // Filled first, so that places no run writes, and restarts skipped in strips, read as restart
    // indices.
    std::ranges::fill(out, std::byte{0xFF});
    const std::span indices(reinterpret_cast<uint32_t*>(out.data()), out.size() / sizeof(uint32_t));
    for (const StreamLoc& from : _streams) CopyIndices(from, indices, baseVertex);
  } else {
    for (const StreamLoc& from : _streams) CopyVertices(from, out, layout ? *layout : own);
  }
  return true;
}
