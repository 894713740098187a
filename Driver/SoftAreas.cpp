#include "SoftAreas.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "SoftColor.h"
#include "SoftGeometry.h"
#include "SoftTessellation.h"

SoftAreas::Mesh SoftAreas::MakeMesh(const SoftTessellation& area) {
  return MakeMesh(area.GetPoints().data(), static_cast<int>(area.GetKinds().size()), area.GetKinds().data(),
                  area.GetLengths().data(), area.GetIndices().data());
}

SoftAreas::Mesh SoftAreas::MakeMesh(const float* points, int primitiveCount, const int* kinds,
                                    const int* lengths, const int* indices) {
  constexpr int Triangles = 4, Fan = 6;
  struct Area : SoftMesh {
    std::vector<float> ownPoints;
    std::vector<uint32_t> corners;
  };
  const auto area = std::make_shared<Area>();
  area->corners.reserve(size_t{3} * std::accumulate(lengths, lengths + primitiveCount, size_t{0}));
  int last = 0;
  for (int i = 0; i < primitiveCount; indices += lengths[i++]) {
    last = std::max(last, lengths[i] == 0 ? 0 : *std::max_element(indices, indices + lengths[i]));
    const int step = kinds[i] == Triangles ? 3 : 1;
    for (int j = 2; j < lengths[i]; j += step)
      for (const int corner : {indices[kinds[i] == Fan ? 0 : j - 2], indices[j - 1], indices[j]})
        area->corners.push_back(corner - 1);
  }
  area->ownPoints.resize(size_t{3} * last);
  for (int i = 0; i < last; ++i) std::copy_n(points + 2 * size_t(i), 2, &area->ownPoints[3 * size_t(i)]);
  area->points = area->ownPoints.data();
  area->pointCount = last;
  area->face.packed = true;
  area->face.indices[QORViz3DFaceView::Triangles] = area->corners.data();
  area->face.count[QORViz3DFaceView::Triangles] = static_cast<unsigned>(area->corners.size() / 3);
  return area;
}

void SoftAreas::DrawQuadStrip(const float* points, int count, const float* colors, uint32_t alpha) {
  const auto mix = [&](int i, int channel, float share) {
    const float* const pair = colors + 3 * i + channel;
    return (pair[0] + pair[3]) / 2 * (1 - share) + (pair[6] + pair[9]) / 2 * share;
  };
  for (int i = 0; i + 3 < count; i += 2) {
    uint32_t colorsAlong[SoftShadeTable::Size];
    for (int j = 0; j < SoftShadeTable::Size; ++j) {
      const float share = static_cast<float>(j) / 255;
      const float color[] = {mix(i, 0, share), mix(i, 1, share), mix(i, 2, share)};
      colorsAlong[j] = SoftColor::FromRGB(color, alpha);
    }
    SoftRaster::Vertex quad[4];
    bool isSeen = true;
    for (int j = 0; j < 4; ++j) {
      const float corner[] = {points[2 * (i + j)], points[2 * (i + j) + 1], 0};
      isSeen = isSeen && _geometry.Project(corner, quad[j]);
      quad[j].light = j < 2 ? 0.5f : 255.5f;
    }
    if (!isSeen) continue;
    SoftShadeTable shades(colorsAlong);
    _raster.Triangle(quad[0], quad[1], quad[2], {0, &shades});
    _raster.Triangle(quad[1], quad[3], quad[2], {0, &shades});
  }
}
