/*
 * Finds the edges of a tube of triangles where the side facing the viewer meets the side turned
 * away. SetRings keeps the points and settles once which way the triangles turn and whether the
 * tube runs back into itself. ComputeOutlines then has LookAtQuads judge the triangles and adds a
 * segment wherever two neighbours differ, so the rings have to be set first.
 */
#include "silhouettes/QORTubeOutlineBuilder.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

void QORTubeOutlineBuilder::SetRings(std::vector<float> points, int pointsPerRing, const float startNormal[3],
                                     const float endNormal[3]) {
  _points = std::move(points);
  _pointsPerRing = pointsPerRing;
  _ringCount = static_cast<int>(_points.size() / 3 / pointsPerRing);
  std::copy_n(startNormal, 3, _endNormals[0]);
  std::copy_n(endNormal, 3, _endNormals[1]);
  if (_ringCount < 2) return;

  float extent = 0, gap = 0;
  double center[3] = {}, outward = 0;
  for (const float coordinate : _points) extent = std::max(extent, std::abs(coordinate));
  for (int i = 0; i < pointsPerRing; ++i) {
    const float *const first = GetPoint(0, i), *const last = GetPoint(_ringCount - 1, i);
    for (int k = 0; k < 3; ++k) {
      gap = std::max(gap, std::abs(first[k] - last[k]));
      center[k] += first[k] / double(pointsPerRing);
    }
  }
  // The tolerance grows with the coordinates: at an extent of 1000 the rings may be about 0.001
  // apart. As the last ring repeats the first, four rings are the least that leave three different
  // ones.
  _isClosed = _ringCount > 3 && gap <= 8 * std::numeric_limits<float>::epsilon() * extent;
  for (int i = 0; i < pointsPerRing; ++i) {
    float normals[2][3];
    GetNormals(0, i, normals[0], normals[1]);
    // Sums how far the normals point away from the centre of the first ring. A negative sum means
    // that they point inwards, and LookAtQuads then flips them.
    for (int k = 0; k < 3; ++k) outward += (GetPoint(0, i)[k] - center[k]) * (normals[0][k] + normals[1][k]);
  }
  _outward = outward < 0 ? -1 : 1;
}

// At the tip of a cone one of the triangles has no area, and goes with the other.
void QORTubeOutlineBuilder::GetNormals(int ring, int i, float lower[3], float upper[3]) const {
  const float *const a = GetPoint(ring, i), *const b = GetPoint(ring, i + 1);
  const float *const c = GetPoint(ring + 1, i), *const d = GetPoint(ring + 1, i + 1);
  TriangleNormalDirection(a, c, b, lower);
  TriangleNormalDirection(c, d, b, upper);
  const auto isNull = [](const float* normal) { return !normal[0] && !normal[1] && !normal[2]; };
  if (isNull(lower)) std::copy_n(upper, 3, lower);
  if (isNull(upper)) std::copy_n(lower, 3, upper);
}

std::vector<QORTubeOutlineBuilder::Quad> QORTubeOutlineBuilder::LookAtQuads() const {
  std::vector<Quad> quads;
  quads.reserve(size_t(_ringCount - 1) * _pointsPerRing);
  for (int ring = 0; ring < _ringCount - 1; ++ring) {
    for (int i = 0; i < _pointsPerRing; ++i) {
      float normals[2][3];
      GetNormals(ring, i, normals[0], normals[1]);
      for (auto& normal : normals) {
        for (float& component : normal) component *= _outward;
      }
      // A corner of both triangles of the quad, so one point serves for the two tests.
      const float* const shared = GetPoint(ring, i + 1);
      quads.push_back({IsFront(shared, normals[0]), IsFront(shared, normals[1])});
    }
  }
  return quads;
}

void QORTubeOutlineBuilder::ComputeOutlines() {
  ClearOutlines();
  if (_ringCount < 2 || _pointsPerRing < 3) return;
  const std::vector<Quad> quads = LookAtQuads();
  const int last = _ringCount - 1, count = _pointsPerRing;
  const auto at = [&](int ring, int i) { return quads[size_t(ring) * count + i % count]; };
  const bool ends[] = {IsFront(GetPoint(0, 0), _endNormals[0]), IsFront(GetPoint(last, 0), _endNormals[1])};

  // Along the rings.
  for (int ring = 0; ring <= (_isClosed ? last - 1 : last); ++ring) {
    for (int i = 0; i < count; ++i) {
      // An edge on a ring lies between the upper triangle of the quad before it and the lower one
      // of the quad after it. In a closed tube the last row of quads comes before ring 0, and the
      // last ring is left out because it would give the same segments again.
      const bool before = ring > 0    ? at(ring - 1, i).isUpperFront
                          : _isClosed ? at(last - 1, i).isUpperFront
                                      : ends[0];
      const bool after = ring < last ? at(ring, i).isLowerFront : ends[1];
      if (before != after) AddSegment(GetPoint(ring, i), GetPoint(ring, i + 1));
    }
  }
  // From ring to ring.
  for (int ring = 0; ring < last; ++ring) {
    for (int i = 0; i < count; ++i) {
      const Quad quad = at(ring, i);
      if (quad.isLowerFront != quad.isUpperFront) AddSegment(GetPoint(ring + 1, i), GetPoint(ring, i + 1));
      // After the last point of a ring, at() wraps i + 1 round to the first quad.
      if (quad.isUpperFront != at(ring, i + 1).isLowerFront)
        AddSegment(GetPoint(ring, i + 1), GetPoint(ring + 1, i + 1));
    }
  }
}
