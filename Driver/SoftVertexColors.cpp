/*
 * Draws a line whose colour changes from vertex to vertex by cutting each segment into short
 * pieces of one colour, enough of them that the steps stay small.
 */
#include "SoftVertexColors.h"

#include <cmath>

#include "SoftGeometry.h"
#include "primitives/QORGPTypes.h"

using namespace SoftLanes;

void SoftVertexColors::DrawLine(SoftGeometry& geometry, const VisComponentRun& colors, const float* points,
                                size_t count, std::span<const uint32_t> line, int kind, bool isOpaque) {
  // A closed line gets one more step, whose end wraps round to the first vertex: four vertices
  // give 0-1, 1-2, 2-3 and 3-0.
  const size_t end = kind == QORLineClosed ? line.size() + 1 : line.size();
  for (size_t i = 0; i + 1 < end; i += kind == QORLineSegments ? 2 : 1) {
    const size_t from = line[i], to = line[(i + 1) % line.size()];
    if (std::max(from, to) >= count) continue;
    const float *const a = points + 3 * from, *const b = points + 3 * to;
    const Floats first = Get(colors, from), change = Get(colors, to) - first;
    float largest = 0;
    for (int channel = 0; channel < Lanes; ++channel) largest = std::max(largest, std::abs(change[channel]));
    constexpr float PiecesOfWholeRange = 32;
    // The channel that changes most decides: a change of 0.5 makes 1 + 16 = 17 pieces, no change
    // makes one.
    const int pieces = 1 + static_cast<int>(largest * PiecesOfWholeRange);
    for (int piece = 0; piece < pieces; ++piece) {
      float ends[6];
      for (int j = 0; j < 6; ++j)
        ends[j] =
            std::lerp(a[j % 3], b[j % 3], static_cast<float>(piece + j / 3) / static_cast<float>(pieces));
      const float middle = (static_cast<float>(piece) + 0.5f) / static_cast<float>(pieces);
      geometry.SetLineColor(ToColor(first + change * middle) | (isOpaque ? SoftColor::Opaque : 0));
      geometry.SetDashesRunOn(piece > 0 || (i > 0 && kind != QORLineSegments));
      geometry.DrawLine(ends, 2, QORLineOpen);
    }
  }
  geometry.SetDashesRunOn(false);
}
