#include "SoftAreas.h"

#include <algorithm>

#include "SoftColor.h"
#include "SoftGeometry.h"
#include "SoftTessellation.h"

void SoftAreas::Draw(const SoftTessellation& area) {
  DrawPrimitives(area.GetPoints().data(), static_cast<int>(area.GetKinds().size()), area.GetKinds().data(),
                 area.GetLengths().data(), area.GetIndices().data());
}

void SoftAreas::DrawPrimitives(const float* points, int primitiveCount, const int* kinds, const int* lengths,
                               const int* indices) {
  constexpr int Triangles = 4, Fan = 6;
  for (int i = 0; i < primitiveCount; indices += lengths[i++]) {
    const int step = kinds[i] == Triangles ? 3 : 1;
    for (int last = 2; last < lengths[i]; last += step) {
      const int corners[3] = {indices[kinds[i] == Fan ? 0 : last - 2], indices[last - 1], indices[last]};
      float triangle[3][3] = {};
      for (int j = 0; j < 3; ++j) std::copy_n(points + 2 * (corners[j] - 1), 2, triangle[j]);
      _geometry.DrawTriangle(triangle[0], triangle[1], triangle[2]);
    }
  }
}

void SoftAreas::DrawQuadStrip(const float* points, int count, const float* colors, uint32_t alpha) {
  const auto mix = [&](int i, int channel, float share) {
    const float* const pair = colors + 3 * i + channel;
    return (pair[0] + pair[3]) / 2 * (1 - share) + (pair[6] + pair[9]) / 2 * share;
  };
  for (int i = 0; i + 3 < count; i += 2) {
    uint32_t shades[256];
    for (int j = 0; j < 256; ++j) {
      const float share = static_cast<float>(j) / 255;
      const float color[] = {mix(i, 0, share), mix(i, 1, share), mix(i, 2, share)};
      shades[j] = SoftColor::FromRGB(color, alpha);
    }
    SoftRaster::Vertex quad[4];
    bool isSeen = true;
    for (int j = 0; j < 4; ++j) {
      const float corner[] = {points[2 * (i + j)], points[2 * (i + j) + 1], 0};
      isSeen = isSeen && _geometry.Project(corner, quad[j]);
      quad[j].light = j < 2 ? 0.5f : 255.5f;
    }
    if (!isSeen) continue;
    _raster.Triangle(quad[0], quad[1], quad[2], {0, shades});
    _raster.Triangle(quad[1], quad[3], quad[2], {0, shades});
  }
}
