#include "geometry/CreateBoundingSphere.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Math/QORMathBox.h"
#include "geometry/QOR3DBoundingSphere.h"

static float SquaredDistance(const float* a, const float* b) {
  const float x = a[0] - b[0], y = a[1] - b[1], z = a[2] - b[2];
  return x * x + y * y + z * z;
}

// Starts with the two most distant ones of the extreme points, then grows over every point that lies outside.
void CreateBoundingSphere(float centre[3], float& radius, const float* coordinates, int count, float scale) {
  centre[0] = centre[1] = centre[2] = radius = 0;
  if (count < 3) return;
  const float* const last = coordinates + (count / 3 - 1) * 3;

  const float* extremes[6] = {last, last, last, last, last, last};
  for (const float* p = last - 3; p >= coordinates; p -= 3) {
    for (int axis = 0; axis < 3; ++axis) {
      const float*& min = extremes[2 * axis];
      const float*& max = extremes[2 * axis + 1];
      if (p[axis] < min[axis]) {
        min = p;
      } else if (p[axis] > max[axis]) {
        max = p;
      }
    }
  }

  const float* first = last;
  const float* second = last;
  float diameter = 0;  // squared
  for (int i = 5; i > 0; --i) {
    for (int j = i - 1; j >= 0; --j) {
      const float distance = SquaredDistance(extremes[i], extremes[j]);
      if (distance > diameter) diameter = distance, first = extremes[i], second = extremes[j];
    }
  }
  for (int axis = 0; axis < 3; ++axis) centre[axis] = (first[axis] + second[axis]) * 0.5f;

  // Only the rounding of coordinates makes several points of one.
  float farthest = 0;
  for (int i = 0; i < 6; ++i) farthest = std::max(farthest, std::abs(extremes[i][i / 2]));
  if (std::sqrt(diameter) <= scale * std::numeric_limits<float>::epsilon() * farthest) return;

  radius = std::sqrt(diameter) * 0.5f;
  for (const float* p = last; p >= coordinates; p -= 3) {
    const float squared = SquaredDistance(p, centre);
    if (!(squared > radius * radius)) continue;
    const float distance = std::sqrt(squared);
    radius = (distance + radius) * 0.5f;
    const float kept = radius / distance;
    for (int axis = 0; axis < 3; ++axis) centre[axis] = kept * centre[axis] + (1 - kept) * p[axis];
  }
}

QOR3DBoundingSphere QORGetSphereAround(const float* points, int count, float radiusMM) {
  if (!points || count <= 0) return {};
  float centre[3], radius;
  CreateBoundingSphere(centre, radius, points, 3 * count);
  QOR3DBoundingSphere sphere(QORMathPointf(centre), radius, radiusMM);
  sphere.SetBoxAround(points, count);
  return sphere;
}

QORMathBox QORGetBoxAround(const float* points, int count) {
  if (!points || count <= 0) return {};
  float min[3], max[3];
  std::copy_n(points, 3, min);
  std::copy_n(points, 3, max);
  for (const float* p = points + 3; p != points + 3 * ptrdiff_t{count}; p += 3)
    for (int axis = 0; axis < 3; ++axis)
      min[axis] = std::min(min[axis], p[axis]), max[axis] = std::max(max[axis], p[axis]);
  return {QORMathPoint(min), QORMathPoint(max)};
}
