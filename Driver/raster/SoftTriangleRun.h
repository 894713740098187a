#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "mesh/QORVizFaceVertices.h"

// Triangles of an index stream: a list, or strips between restart marks.
struct SoftTriangleRun {
  static constexpr uint32_t Restart = 0xFFFFFFFF;

  // Takes about so many indices off the front; strips stay whole.
  SoftTriangleRun TakeFirst(size_t count);

  // Calls with each strip of a run.
  static void ForEachStrip(std::span<const uint32_t> indices, auto&& take) {
    while (!indices.empty()) {
      const size_t length = std::ranges::find(indices, Restart) - indices.begin();
      take(indices.first(length));
      indices = indices.subspan(std::min(length + 1, indices.size()));
    }
  }

  // Calls with each face; one that has normals ends where the next has none.
  void ForEachFace(std::span<const float> normals, auto&& take) const {
    const auto takeFace = [&](QORViz3DFaceView::Section section, std::span<const uint32_t> corners) {
      const auto length = static_cast<unsigned>(corners.size());
      QORViz3DFaceView face;
      face.packed = true;
      face.indices[section] = corners.data();
      face.count[section] = isStrips ? 1 : length / 3;
      face.lengths[section] = &length;
      take(face);
    };
    if (isStrips)
      return ForEachStrip(indices, [&](std::span<const uint32_t> strip) {
        if (strip.size() >= 3) takeFace(QORViz3DFaceView::Strips, strip);
      });
    if (normals.empty() && indices.size() >= 3) return takeFace(QORViz3DFaceView::Triangles, indices);
    for (std::span<const uint32_t> rest = indices; rest.size() >= 3;) {
      const auto lacksNormals = [&](size_t at) {
        return QORVizFaceVertices::AreNone(normals, rest[at], rest[at + 1], rest[at + 2]);
      };
      const bool isFlat = lacksNormals(0);
      size_t length = 3;
      while (length + 3 <= rest.size() && lacksNormals(length) == isFlat) length += 3;
      takeFace(QORViz3DFaceView::Triangles, rest.first(length));
      rest = rest.subspan(length);
    }
  }

  std::span<const uint32_t> indices;
  bool isStrips = false;
};

inline SoftTriangleRun SoftTriangleRun::TakeFirst(size_t count) {
  count = std::min(count, indices.size());
  if (isStrips)
    count = std::ranges::find(indices.subspan(count), Restart) - indices.begin();
  else if (count < indices.size())
    count -= count % 3;
  const SoftTriangleRun first{indices.first(count), isStrips};
  indices = indices.subspan(count);
  return first;
}
