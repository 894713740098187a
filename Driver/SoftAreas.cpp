/*
 * Turns flat contours and tessellations into triangles whose points have a third coordinate of 0,
 * and wraps them as meshes. A convex contour becomes a fan at once; any other goes through
 * SoftTessellation, whose primitives are then split into single triangles. A mesh points into
 * arrays that it owns itself, so these must be complete before ShowOwn takes their addresses. A
 * strip of coloured pairs is mesh and shader in one object, and finds its colours by the vertex
 * numbers of its triangles.
 */
#include "SoftAreas.h"

#include <algorithm>
#include <cmath>

#include "SoftShader.h"
#include "SoftTessellation.h"

namespace {

struct Area : SoftMesh {
  // The pointers lead into `own`, so from here on its arrays may not grow, nor may the object be
  // copied.
  void ShowOwn() {
    points = own.points.data();
    pointCount = own.points.size() / 3;
    face.packed = true;
    face.indices[QORViz3DFaceView::Triangles] = own.corners.data();
    face.count[QORViz3DFaceView::Triangles] = static_cast<unsigned>(own.corners.size() / 3);
  }

  SoftAreas::Triangles own;
};

// Whether a closed contour goes around once and always turns to the same side. It may stand still.
bool IsConvex(const float* points, int count) {
  bool turnsLeft = false, turnsRight = false;
  double beforeX = 0, beforeY = 0;
  int reversals = 0;
  // Splits the directions into two halves. One turn around crosses between them twice; a
  // five-pointed star drawn in one line always turns to the same side too, but crosses four times.
  const auto isForwards = [](double x, double y) { return x > 0 || (x == 0 && y > 0); };
  for (int i = 0; i < 2 * count; ++i) {  // the second round knows what came before the first point
    const float* const from = points + 2 * size_t(i % count);
    const float* const to = points + 2 * size_t((i + 1) % count);
    const double x = double{to[0]} - from[0], y = double{to[1]} - from[1], turn = beforeX * y - beforeY * x;
    if (!std::isfinite(turn)) return false;
    // A repeated point has no direction. Skipping it keeps the last real one for the next
    // comparison.
    if (x == 0 && y == 0) continue;
    turnsLeft |= turn > 0, turnsRight |= turn < 0;
    reversals += i >= count && isForwards(x, y) != isForwards(beforeX, beforeY);
    beforeX = x, beforeY = y;
  }
  // A contour that runs out and back along a line passes as well; its triangles have no area.
  return !(turnsLeft && turnsRight) && reversals <= 2;
}

struct Strip final : Area, SoftShader {
  void Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* pixels) const override {
    const auto& [a, b, c] = triangle.corners;
    // The numbers of the corners are places in `colors`, so that array needs an entry for each
    // point of the mesh.
    const SoftTriangle::Run run(triangle, x, y, {colors[a.vertex], colors[b.vertex], colors[c.vertex]});
    for (int i = 0; i < count; ++i) pixels[i] = SoftLanes::ToColor(SoftLanes::Saturate(run.At(i).value));
  }

  std::vector<SoftLanes::Floats> colors;
};

}  // namespace

void SoftAreas::Triangles::Set(const float* contour, int count) {
  if (!IsConvex(contour, count)) return Set(SoftTessellation(contour, 1, &count, SoftTessellation::EvenOdd));
  points.clear();
  corners.clear();
  for (int i = 0; i < count; ++i) {
    points.insert(points.end(), {contour[2 * size_t(i)], contour[2 * size_t(i) + 1], 0});
    const auto last = static_cast<uint32_t>(i);
    // Four points give 0 1 2 and 0 2 3. Fewer than three give no triangle.
    if (i > 1) corners.insert(corners.end(), {0, last - 1, last});
  }
}

void SoftAreas::Triangles::Set(const SoftTessellation& area) {
  Set(area.GetPoints().data(), static_cast<int>(area.GetKinds().size()), area.GetKinds().data(),
      area.GetLengths().data(), area.GetIndices().data());
}

void SoftAreas::Triangles::Set(const float* from, int primitiveCount, const int* kinds, const int* lengths,
                               const int* indices) {
  constexpr int Triangles = 4, Fan = 6;
  corners.clear();
  int last = 0;
  for (int i = 0; i < primitiveCount; indices += lengths[i++]) {
    // The indices count from 1, so the highest one is also the number of points needed: 1, 2 and 4
    // need four. An empty primitive has no highest element to read.
    last = std::max(last, lengths[i] == 0 ? 0 : *std::max_element(indices, indices + lengths[i]));
    // Kinds other than these two are strips. The indices 1 2 3 4 become 0 1 2 and 1 2 3 as a
    // strip, but 0 1 2 and 0 2 3 as a fan.
    const int step = kinds[i] == Triangles ? 3 : 1;
    for (int j = 2; j < lengths[i]; j += step)
      for (const int corner : {indices[kinds[i] == Fan ? 0 : j - 2], indices[j - 1], indices[j]})
        corners.push_back(corner - 1);
  }
  points.assign(size_t{3} * last, 0);
  for (int i = 0; i < last; ++i) std::copy_n(from + 2 * size_t(i), 2, &points[3 * size_t(i)]);
}

SoftAreas::Mesh SoftAreas::MakeMesh(const SoftTessellation& area) {
  const auto made = std::make_shared<Area>();
  made->own.Set(area);
  made->ShowOwn();
  return made;
}

// Both points of a pair have the mean of their colours.
std::pair<SoftAreas::Mesh, std::shared_ptr<const SoftShader>> SoftAreas::MakeQuadStrip(const float* points,
                                                                                       int count,
                                                                                       const float* colors,
                                                                                       float alpha) {
  const auto strip = std::make_shared<Strip>();
  // Counts points, so a pair starts at float 2 * i and its colours at 3 * i. An odd point at the
  // end is left out.
  for (int i = 0; i + 1 < count; i += 2) {
    const float *const pair = points + 2 * i, *const color = colors + 3 * i;
    strip->own.points.insert(strip->own.points.end(), {pair[0], pair[1], 0, pair[2], pair[3], 0});
    const SoftLanes::Floats mean = {(color[0] + color[3]) / 2, (color[1] + color[4]) / 2,
                                    (color[2] + color[5]) / 2, alpha};
    strip->colors.insert(strip->colors.end(), 2, mean);
    const auto last = static_cast<uint32_t>(i);
    // With the second pair, points 2 and 3, this gives 0 1 2 and 1 3 2, which turn the same way.
    if (i > 0)
      strip->own.corners.insert(strip->own.corners.end(),
                                {last - 2, last - 1, last, last - 1, last + 1, last});
  }
  strip->ShowOwn();
  // Both pointers share one object, which lives until the last of them is gone.
  return {strip, strip};
}
