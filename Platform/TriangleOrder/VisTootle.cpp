/*
 * Checks the arguments and hands the work to meshoptimizer, which measures an order of triangles
 * or makes a new one. Positions are copied into a packed array and indices are compared with the
 * count of vertices before a result is written. Both optimisers against overdraw go through
 * Optimize, which orders for the cache first and then rearranges that order. No state outlives a
 * call, so the entries depend on no order of calls.
 */
#include "TriangleOrder/VisTootle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <map>
#include <meshoptimizer.h>
#include <span>
#include <vector>

// The optimiser ends the process for arguments that it can't take, so all are checked here.
namespace {

// meshoptimizer asserts that the cache has room for one whole triangle.
constexpr unsigned MinCacheSize = 3;
// The factor by which misses per triangle may grow in exchange for less overdraw: 0.70 may become
// about 0.735.
constexpr float CacheLossForOverdraw = 1.05f;

std::span<const unsigned> GetCorners(const unsigned* indices, unsigned faceCount) {
  // Widened before the product: 1,500,000,000 faces have 4,500,000,000 corners, more than 32 bits
  // hold.
  return {indices, size_t{3} * faceCount};
}

// A list of no faces passes unless its pointer is null.
bool AreValid(const unsigned* indices, unsigned faceCount, unsigned vertexCount) {
  return indices &&
         std::ranges::all_of(GetCorners(indices, faceCount), [&](unsigned i) { return i < vertexCount; });
}

// Tightly packed; empty when there are none, or one isn't finite.
std::vector<float> GetPositions(const void* vertices, unsigned count, unsigned stride) {
  constexpr size_t Size = 3 * sizeof(float);
  if (!vertices || stride < Size) return {};
  // meshoptimizer asserts that strides are multiples of 4 up to 256. Copies at 12 bytes each meet
  // that whatever the caller's stride, and memcpy needs no alignment.
  std::vector<float> positions(size_t{3} * count);
  for (size_t i = 0; i < count; ++i)
    std::memcpy(&positions[3 * i], static_cast<const char*>(vertices) + i * stride, Size);
  return std::ranges::all_of(positions, [](float x) { return std::isfinite(x); }) ? positions
                                                                                  : std::vector<float>();
}

int Optimize(const void* vertices, const unsigned* indices, unsigned vertexCount, unsigned faceCount,
             unsigned stride, unsigned cacheSize, unsigned* reordered, unsigned* clusterCount,
             float cacheLoss) {
  const std::vector<float> positions = GetPositions(vertices, vertexCount, stride);
  // Positions are tested first because TootleOptimizeVCache already writes to reordered. It also
  // checks the indices and the cache size on behalf of the step below.
  if (positions.empty() ||
      !TootleOptimizeVCache(indices, faceCount, vertexCount, cacheSize, reordered, nullptr, 0))
    return VisTootleFailure;
  // This step cuts an order made for the cache into clusters and sorts them, so it has to come
  // second.
  meshopt_optimizeOverdraw(reordered, reordered, size_t{3} * faceCount, positions.data(), vertexCount,
                           3 * sizeof(float), cacheLoss);
  if (clusterCount) *clusterCount = 1;
  return VisTootleSuccess;
}

}  // namespace

int TootleInit() {
  return VisTootleSuccess;
}

void TootleCleanup() {}

int TootleMeasureCacheEfficiency(const unsigned* indices, unsigned faceCount, unsigned cacheSize,
                                 float* misses) {
  if (!indices || !misses || cacheSize < MinCacheSize) return VisTootleFailure;
  // Without a count of vertices the indices are numbered anew, so that a wild one costs no memory.
  const auto corners = GetCorners(indices, faceCount);
  std::vector<unsigned> used(corners.begin(), corners.end()), dense = used;
  std::ranges::sort(used);
  // Equal indices get the place of their first copy, which is below used.size(). Corners 10,
  // 4000000000, 10 sort to 10, 10, 4000000000 and become 0, 2, 0. The gap at 1 does no harm, since
  // misses depend only on which corners are equal.
  for (unsigned& index : dense)
    index = static_cast<unsigned>(std::ranges::lower_bound(used, index) - used.begin());
  *misses = meshopt_analyzeVertexCache(dense.data(), dense.size(), used.size(), cacheSize, 0, 0).acmr;
  return VisTootleSuccess;
}

int TootleMeasureOverdraw(const void* vertices, const unsigned* indices, unsigned vertexCount,
                          unsigned faceCount, unsigned stride, const float*, unsigned, int, float* average,
                          float* maximum, int) {
  const std::vector<float> positions = GetPositions(vertices, vertexCount, stride);
  if (!average || positions.empty() || !AreValid(indices, faceCount, vertexCount)) return VisTootleFailure;
  // The ratio of shaded to covered pixels: 1.25 gives 0.25. It is 0 when nothing is covered, and
  // the clamp then prevents -1.
  const float shaded = meshopt_analyzeOverdraw(indices, size_t{3} * faceCount, positions.data(), vertexCount,
                                               3 * sizeof(float))
                           .overdraw;
  *average = std::max(shaded - 1, 0.f);
  if (maximum) *maximum = *average;
  return VisTootleSuccess;
}

int TootleOptimizeVCache(const unsigned* indices, unsigned faceCount, unsigned vertexCount,
                         unsigned cacheSize, unsigned* reordered, unsigned* faceRemap, int) {
  if (!reordered || cacheSize < MinCacheSize || !AreValid(indices, faceCount, vertexCount))
    return VisTootleFailure;
  const auto triangle = [](const unsigned* all, size_t i) {
    return std::array{all[3 * i], all[3 * i + 1], all[3 * i + 2]};
  };
  // Keyed by the three corners in their order, which the optimiser must therefore keep within a
  // triangle. Equal triangles each have an entry of their own.
  std::multimap<std::array<unsigned, 3>, unsigned> former;
  // Filled before the optimiser runs, as reordered may be the same array as indices.
  for (unsigned i = 0; faceRemap && i < faceCount; ++i) former.emplace(triangle(indices, i), i);
  meshopt_optimizeVertexCacheFifo(reordered, indices, size_t{3} * faceCount, vertexCount, cacheSize);
  // Indexed by the old face: if faces A, B, C come out as C, A, B, faceRemap is 1, 2, 0.
  // Extracting removes the entry, so equal triangles get different numbers.
  for (unsigned i = 0; faceRemap && i < faceCount; ++i)
    faceRemap[former.extract(triangle(reordered, i)).mapped()] = i;
  return VisTootleSuccess;
}

int TootleOptimize(const void* vertices, const unsigned* indices, unsigned vertexCount, unsigned faceCount,
                   unsigned stride, unsigned cacheSize, const float*, unsigned, int, unsigned* reordered,
                   unsigned* clusterCount, int, int) {
  return Optimize(vertices, indices, vertexCount, faceCount, stride, cacheSize, reordered, clusterCount,
                  CacheLossForOverdraw);
}

int TootleFastOptimize(const void* vertices, const unsigned* indices, unsigned vertexCount,
                       unsigned faceCount, unsigned stride, unsigned cacheSize, int, unsigned* reordered,
                       unsigned* clusterCount, float alpha) {
  // An alpha of 0.4 gives a share of 0.6 and a factor of 1.03. Outside the open range from 0 to 1,
  // and for NaN, the factor is 1.
  const float share = alpha > 0 && alpha < 1 ? 1 - alpha : 0;
  return Optimize(vertices, indices, vertexCount, faceCount, stride, cacheSize, reordered, clusterCount,
                  1 + share * (CacheLossForOverdraw - 1));
}

int TootleOptimizeVertexMemory(const void* vertices, const unsigned* indices, unsigned vertexCount,
                               unsigned faceCount, unsigned stride, void* movedVertices, unsigned* newIndices,
                               unsigned* remap) {
  if (!vertices || !movedVertices || !newIndices || !AreValid(indices, faceCount, vertexCount))
    return VisTootleFailure;
  // The mark that meshoptimizer leaves for a vertex that no index names.
  constexpr unsigned Unused = ~0u;
  std::vector<unsigned> numbers(vertexCount);
  // The result is the count of used vertices, so it is also the first free number.
  auto next = static_cast<unsigned>(
      meshopt_optimizeVertexFetchRemap(numbers.data(), indices, size_t{3} * faceCount, vertexCount));
  const auto* const bytes = static_cast<const char*>(vertices);
  // A copy, because movedVertices may be vertices and a move could overwrite one not yet read.
  const std::vector<char> former(bytes, bytes + size_t{vertexCount} * stride);
  for (size_t i = 0; i < vertexCount; ++i) {
    // Indices 2, 0, 3 of four vertices give 1, Unused, 0, 2 and next is 3, which vertex 1 takes.
    // No vertex is dropped, so the output needs as many bytes as the input.
    if (numbers[i] == Unused) numbers[i] = next++;
    std::copy_n(former.data() + i * stride, stride,
                static_cast<char*>(movedVertices) + size_t{numbers[i]} * stride);
  }
  std::ranges::transform(GetCorners(indices, faceCount), newIndices, [&](unsigned i) { return numbers[i]; });
  if (remap) std::ranges::copy(numbers, remap);
  return VisTootleSuccess;
}
