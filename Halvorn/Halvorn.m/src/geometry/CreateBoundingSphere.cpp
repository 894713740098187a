#include "geometry/CreateBoundingSphere.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdio>
#include <limits>

#include "Math/QORMathBox.h"
#include "System/QORCheck.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QORPlace.h"

static float SquaredDistance(const float* a, const float* b) {
  const float x = a[0] - b[0], y = a[1] - b[1], z = a[2] - b[2];
  return x * x + y * y + z * z;
}

static double GetReach(const QORMathPoint& centre, const float* coordinates, int count) {
  double square = 0;
  for (int i = 0; i + 2 < count; i += 3)
    if (QORIsPlace(coordinates + i))
      square = std::max(square, centre.SquareDistanceTo(QORMathPoint(coordinates + i)));
  return std::sqrt(square);
}

// Starts with the two most distant ones of the extreme points, then grows over every point that lies outside.
// Answers a point without a place, which it passes over, or null.
static const float* MeasureSphere(float centre[3], float& radius, const float* coordinates, int count,
                                  float scale) {
  centre[0] = centre[1] = centre[2] = radius = 0;
  if (count < 3) return nullptr;
  const float* last = coordinates + (count / 3 - 1) * 3;
  const float* lost = nullptr;
  for (; last >= coordinates && !QORIsPlace(last); last -= 3) lost = last;
  if (last < coordinates) return lost;

  const float* extremes[6] = {last, last, last, last, last, last};
  for (const float* p = last - 3; p >= coordinates; p -= 3) {
    for (int axis = 0; axis < 3; ++axis) {
      const float*& min = extremes[2 * axis];
      const float*& max = extremes[2 * axis + 1];
      if (p[axis] < min[axis]) {
        if (QORIsPlace(p)) min = p;
      } else if (p[axis] > max[axis]) {
        if (QORIsPlace(p)) max = p;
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
  if (std::sqrt(diameter) <= scale * std::numeric_limits<float>::epsilon() * farthest) return lost;

  radius = std::sqrt(diameter) * 0.5f;
  for (const float* p = last; p >= coordinates; p -= 3) {
    const float squared = SquaredDistance(p, centre);
    if (squared <= radius * radius) continue;
    if (!QORIsPlace(p)) {
      lost = p;
      continue;
    }
    const float distance = std::sqrt(squared);
    radius = (distance + radius) * 0.5f;
    const float kept = radius / distance;
    for (int axis = 0; axis < 3; ++axis) centre[axis] = kept * centre[axis] + (1 - kept) * p[axis];
  }
  // Far from the origin, each step has rounded the centre.
  constexpr float Harmless = 1e-4f;
  if (farthest * std::numeric_limits<float>::epsilon() > Harmless * radius)
    radius = QORRoundUp(GetReach(QORMathPoint(centre), coordinates, count));
  return lost;
}

void CreateBoundingSphere(float centre[3], float& radius, const float* coordinates, int count, float scale) {
  const float* const lost = MeasureSphere(centre, radius, coordinates, count, scale);
  if (!lost) return;
  char which[64];
  std::snprintf(which, sizeof which, "number %td of %d", (lost - coordinates) / 3, count / 3);
  CheckFailure__("A vertex is infinitely far away or no number: bounds leave it out", __FILE__, __LINE__,
                 which);
}

QOR3DBoundingSphere QORGetSphereAround(const float* points, int count, float radiusMM) {
  if (!points || count <= 0) return {};
  float centre[3], radius, boxCentre[3], half[3];
  MeasureSphere(centre, radius, points, 3 * count, 1);
  QORGetBoxAround(points, count, boxCentre, half);
  return QORJoinBounds(centre, radius, boxCentre, half, radiusMM);
}

QORMathBox QORGetBoxAround(const float* points, int count) {
  if (!points || count <= 0) return {};
  constexpr float Infinity = std::numeric_limits<float>::infinity();
  float min[3] = {Infinity, Infinity, Infinity}, max[3] = {-Infinity, -Infinity, -Infinity};
  for (const float* p = points; p != points + 3 * ptrdiff_t{count}; p += 3) {
    if (!QORIsPlace(p)) continue;
    for (int axis = 0; axis < 3; ++axis)
      min[axis] = std::min(min[axis], p[axis]), max[axis] = std::max(max[axis], p[axis]);
  }
  return {QORMathPoint(min), QORMathPoint(max)};
}

void QORGetBoxAround(const float* points, int count, float centre[3], float half[3]) {
  std::fill_n(half, 3, 0.f);
  count > 0 ? std::copy_n(points, 3, centre) : std::fill_n(centre, 3, 0.f);
  QORMathPoint min, max;
  if (FAILED(QORGetBoxAround(points, count).GetLimits(min, max))) return;
  for (int axis = 0; axis < 3; ++axis) {
    centre[axis] = static_cast<float>((max[axis] + min[axis]) * 0.5);
    half[axis] = QORRoundUp(std::max(max[axis] - centre[axis], centre[axis] - min[axis]));
  }
}

QOR3DBoundingSphere QORJoinBounds(const float* centre, float radius, const float* boxCentre,
                                  const float* half, float radiusMM) {
  if (!QORIsPlace(boxCentre)) return {};
  const QORMathPoint middle(boxCentre);
  const QORMathVector reach(half);
  QOR3DBoundingSphere sphere(QORMathPointf(boxCentre), QORRoundUp(reach.Norm()), radiusMM);
  if (radius > 0 && radius < sphere.GetRadius()) sphere.SetExtent(QORMathPointf(centre), radius, radiusMM);
  sphere.SetBox(middle - reach, middle + reach);
  QORCheckExtent(sphere);
  return sphere;
}
