#include "SoftVertexColors.h"

#include <cmath>

#include "SoftGeometry.h"
#include "primitives/QORGPTypes.h"

using namespace SoftLanes;

void SoftVertexColors::DrawLine(SoftGeometry& geometry, const VisComponentRun& colors, const float* points,
                                size_t count, size_t from, size_t to, bool isOpaque) {
  if (std::max(from, to) >= count) return;
  const float *const a = points + 3 * from, *const b = points + 3 * to;
  const Floats first = Get(colors, from), change = Get(colors, to) - first;
  float largest = 0;
  for (int i = 0; i < Lanes; ++i) largest = std::max(largest, std::abs(change[i]));
  constexpr float PiecesOfWholeRange = 32;
  const int pieces = 1 + static_cast<int>(largest * PiecesOfWholeRange);
  for (int piece = 0; piece < pieces; ++piece) {
    float ends[6];
    for (int i = 0; i < 6; ++i)
      ends[i] = std::lerp(a[i % 3], b[i % 3], static_cast<float>(piece + i / 3) / static_cast<float>(pieces));
    const float middle = (static_cast<float>(piece) + 0.5f) / static_cast<float>(pieces);
    geometry.SetLineColor(ToColor(first + change * middle) | (isOpaque ? SoftColor::Opaque : 0));
    geometry.DrawLine(ends, 2, QORLineSegments);
  }
}
