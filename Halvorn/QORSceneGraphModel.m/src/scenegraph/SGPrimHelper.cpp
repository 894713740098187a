/*
 * Turns runs of connected vertices into flat index lists and copies vertex arrays into packed
 * float buffers. Walk cuts a run at its restart markers and hands each piece to Separate, which
 * expands it into points, segments or triangles. Counting and filling share that path, so a buffer
 * sized by the counts fits what is written.
 */
#include "scenegraph/SGPrimHelper.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace {

constexpr unsigned WithRestart = VisDrawType_LineStripRestart | VisDrawType_LineLoopRestart |
                                 VisDrawType_TriangleStripRestart | VisDrawType_TriangleFanRestart;

// Gives the indices of the separate elements that `count` connected vertices make.
void Separate(unsigned drawType, unsigned count, auto&& at, auto&& take) {
  switch (drawType) {
    case VisDrawType_Points:
    case VisDrawType_Lines:
    case VisDrawType_Triangles:
      for (unsigned i = 0; i < count; ++i) take(at(i));
      return;
    case VisDrawType_LineStrip:
    case VisDrawType_LineStripRestart:
      for (unsigned i = 1; i < count; ++i) take(at(i - 1)), take(at(i));
      return;
    case VisDrawType_LineLoop:
    case VisDrawType_LineLoopRestart:
      // The last vertex connects back to the first: three vertices give 0 1, 1 2, 2 0.
      for (unsigned i = 0; i < count; ++i) take(at(i)), take(at(i + 1 < count ? i + 1 : 0));
      return;
    case VisDrawType_TriangleStrip:
    case VisDrawType_TriangleStripRestart:
      // Each odd triangle swaps its last two corners, so that all keep the same winding: four
      // vertices give 0 1 2 and 1 3 2.
      for (unsigned i = 2; i < count; ++i) take(at(i - 2)), take(at(i - 1 + i % 2)), take(at(i - i % 2));
      return;
    case VisDrawType_TriangleFan:
    case VisDrawType_TriangleFanRestart:
      for (unsigned i = 2; i < count; ++i) take(at(0)), take(at(i - 1)), take(at(i));
      return;
  }
}

template <class T>
uint32_t Read(const void* indices, unsigned position) {
  T index;
  std::memcpy(&index, static_cast<const char*>(indices) + size_t{position} * sizeof index, sizeof index);
  return index;
}

}  // namespace

void SGPrimHelper::Walk(const Run& run, auto&& take) {
  const auto read = [&](unsigned i) {
    return !run.indices         ? i
           : run.indexSize == 1 ? Read<uint8_t>(run.indices, i)
           : run.indexSize == 2 ? Read<uint16_t>(run.indices, i)
                                : Read<uint32_t>(run.indices, i);
  };
  // The marker is the highest value of the index size, such as 0xFFFF for two bytes. It is
  // compared with the raw index, before the division by unitsPerVertex.
  const uint32_t marker = UINT32_MAX >> (32 - 8 * run.indexSize);
  // The next piece starts behind the marker. With a marker at position 3, the pieces begin at 0
  // and 4.
  for (unsigned first = 0, end; first < run.count; first = end + (end < run.count)) {
    end = run.drawType & WithRestart ? first : run.count;
    while (end < run.count && read(end) != marker) ++end;
    Separate(
        run.drawType, end - first, [&](unsigned i) { return read(first + i) / run.unitsPerVertex; }, take);
  }
}

unsigned SGPrimHelper::CountIndices(unsigned drawTypes) const {
  unsigned count = 0;
  for (const Run& run : _runs) {
    if (run.drawType & drawTypes) Walk(run, [&](uint32_t) { ++count; });
  }
  return count;
}

template <class Index>
HRESULT SGPrimHelper::FillIndices(Index* out, Index base) const {
  if (!out) return E_INVALIDARG;
  // A first pass finds the highest index, so that a failure comes before anything is written. It
  // stays -1 when there are no indices, which fails too. The sum is made in 64 bits: 600 with base
  // 65000 is 65600 and doesn't fit 16 bits.
  int64_t highest = -1;
  for (const Run& run : _runs)
    Walk(run, [&](uint32_t index) { highest = std::max<int64_t>(highest, index); });
  if (_hasUnreadableRun || highest < 0 || highest + base > std::numeric_limits<Index>::max()) return E_FAIL;
  for (const Run& run : _runs) Walk(run, [&](uint32_t index) { *out++ = static_cast<Index>(base + index); });
  return S_OK;
}

HRESULT SGPrimHelper::FillIndexBuffer16(uint16_t* out, uint16_t base) const {
  return FillIndices(out, base);
}

HRESULT SGPrimHelper::FillIndexBuffer32(uint32_t* out, uint32_t base) const {
  return FillIndices(out, base);
}

HRESULT SGPrimHelper::Fill(float* out, const Component& component, unsigned dimension) const {
  if (!out) return E_INVALIDARG;
  const unsigned count = GetVertexCount(), stored = std::min(dimension, component.dimension);
  // A component with fewer entries than there are vertices is refused, as the loop would read past
  // its end.
  if (!component.data || count == 0 || component.count < count) return E_FAIL;
  for (unsigned i = 0; i < count; ++i, out += dimension) {
    std::memcpy(out, static_cast<const char*>(component.data) + i * component.stride, stored * sizeof(float));
    std::fill(out + stored, out + dimension, 0.f);
  }
  return S_OK;
}

HRESULT SGPrimHelper::FillTexCoordBuffer(float* out, unsigned dimension) const {
  return dimension == 2 || dimension == 3 ? Fill(out, _texCoords, dimension) : E_INVALIDARG;
}
