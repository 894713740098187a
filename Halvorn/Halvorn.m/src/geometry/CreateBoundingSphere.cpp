/*
 * Finds a small, not necessarily the smallest, sphere and an axis-parallel box around points.
 * Extent does the work in its constructor: one pass finds the extreme points, which give the box
 * and a first sphere, and a second pass grows that sphere over what still lies outside.
 * QORCreateBounds hands out the result and reports a point that was left out. QORGetSphereAround
 * also tries a sphere about the middle of the box, then lets QORJoinBounds choose between the
 * sphere and the one that encloses the box. QORGetBoxAround needs no sphere and makes its own
 * pass.
 */
#include "geometry/CreateBoundingSphere.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <limits>
#include <vector>

#include "Math/QORMathBox.h"
#include "System/QORCheck.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QORPlace.h"

namespace {

float SquaredDistance(const float* a, const float* b) {
  const float x = a[0] - b[0], y = a[1] - b[1], z = a[2] - b[2];
  return x * x + y * y + z * z;
}

using Floats [[gnu::vector_size(16)]] = float;

// Of four points in a row, which are three times four numbers.
Floats GetSquaredDistances(const float* points, const float* centre) {
  // The twelve floats are loaded as x0 y0 z0 x1, y1 z1 x2 y2 and z2 x3 y3 z3. The centre has to be
  // turned to match, hence the indices modulo 3: the load at 4 starts with a y, as 4 % 3 is 1.
  const auto getSquares = [&](int first) {
    Floats ways;
    std::memcpy(&ways, points + first, sizeof ways);
    ways -= Floats{centre[first % 3], centre[(first + 1) % 3], centre[(first + 2) % 3], centre[first % 3]};
    return ways * ways;
  };
  const Floats a = getSquares(0), b = getSquares(4), c = getSquares(8);
  // Gathers x0 to x3, y0 to y3 and z0 to z3 out of the three loads. The inner shuffles double each
  // number, so that the outer ones can pick one of each pair.
  const Floats x = __builtin_shufflevector(a, __builtin_shufflevector(b, c, 2, 2, 5, 5), 0, 3, 4, 6),
               y = __builtin_shufflevector(__builtin_shufflevector(a, b, 1, 1, 4, 4),
                                           __builtin_shufflevector(b, c, 3, 3, 6, 6), 0, 2, 4, 6),
               z = __builtin_shufflevector(__builtin_shufflevector(a, b, 2, 2, 5, 5), c, 0, 2, 4, 7);
  return x + y + z;
}

// How far the farthest point lies, rounded up. What is no number is passed over.
float GetReach(const float* centre, const float* points, int count) {
  Floats squares = {};
  int i = 0;
  for (; i + 4 <= count; i += 4) {
    const Floats next = GetSquaredDistances(points + 3 * ptrdiff_t{i}, centre);
    // A comparison with NaN is false, so the former maximum stays. The order of the operands
    // matters for that, here and in the std::max below.
    squares = next > squares ? next : squares;
  }
  float square = std::max({squares[0], squares[1], squares[2], squares[3]});
  for (; i < count; ++i) square = std::max(square, SquaredDistance(points + 3 * ptrdiff_t{i}, centre));
  constexpr float Rounding = 1 + 4 * std::numeric_limits<float>::epsilon();
  return Rounding * std::sqrt(square);
}

// A small sphere around points, and their box.
struct Extent {
  Extent(const float* coordinates, int count, float scale);
  void GetBox(float boxCentre[3], float half[3]) const {
    for (int axis = 0; axis < 3; ++axis) {
      const double low = min[axis], high = max[axis];
      boxCentre[axis] = static_cast<float>((high + low) * 0.5);
      // Measured from the centre after its rounding to float, and on the farther side. For 1 and
      // the next float above it, the middle rounds to 1, so the half extent must be the whole
      // distance and not half of it.
      half[axis] = QORRoundUp(std::max(high - boxCentre[axis], boxCentre[axis] - low));
    }
  }

  float centre[3] = {}, radius = 0;
  float min[3] = {}, max[3] = {};
  const float* lost = nullptr;  // a point without a place, which is passed over

 private:
  static constexpr ptrdiff_t Many = 100;  // floats; fewer are sooner looked at one by one
  // Goes on towards the first point, over those in the sphere.
  [[gnu::noinline]] const float* PassHeld(const float* p, const float* coordinates) const;
  void MeasurePlaces(const float* coordinates, int count, float scale);
};

// Starts with the two most distant ones of the extreme points, then grows over every point that lies outside.
Extent::Extent(const float* coordinates, int count, float scale) {
  if (count < 3) return;
  // Floats beyond the last full point are ignored. A last point with NaN stays among the extremes,
  // as no comparison replaces it, and is found by the check after the loop.
  const float* const last = coordinates + (count / 3 - 1) * 3;
  const float* extremes[6] = {last, last, last, last, last, last};
  for (const float* p = last - 3; p >= coordinates; p -= 3) {
    for (int axis = 0; axis < 3; ++axis) {
      const float*& lowest = extremes[2 * axis];
      const float*& highest = extremes[2 * axis + 1];
      if (p[axis] < lowest[axis]) {
        lowest = p;
      } else if (p[axis] > highest[axis]) {
        highest = p;
      }
    }
  }
  // Whatever is farther than any place is one of these.
  if (!std::ranges::all_of(extremes, QORIsPlace<float>)) {
    MeasurePlaces(coordinates, count, scale);
    return;
  }
  for (int axis = 0; axis < 3; ++axis)
    min[axis] = extremes[2 * axis][axis], max[axis] = extremes[2 * axis + 1][axis];

  const float* first = last;
  const float* second = last;
  float diameter = 0;  // squared
  // Tries all 15 pairs of the six extremes. If they all coincide, the diameter stays 0 and both
  // ends remain the last point.
  for (int i = 5; i > 0; --i) {
    for (int j = i - 1; j >= 0; --j) {
      const float distance = SquaredDistance(extremes[i], extremes[j]);
      if (distance > diameter) diameter = distance, first = extremes[i], second = extremes[j];
    }
  }
  for (int axis = 0; axis < 3; ++axis) centre[axis] = (first[axis] + second[axis]) * 0.5f;

  // Only the rounding of coordinates makes several points of one.
  float farthest = 0;
  for (int axis = 0; axis < 3; ++axis)
    farthest = std::max({farthest, std::abs(min[axis]), std::abs(max[axis])});
  // With scale 1 and a largest coordinate of 1000, points up to about 0.00012 apart count as one.
  // The centre and the box are set by now, and the radius stays 0.
  if (std::sqrt(diameter) <= scale * std::numeric_limits<float>::epsilon() * farthest) return;

  radius = std::sqrt(diameter) * 0.5f;
  for (const float* p = last; p >= coordinates; p -= 3) {
    const float squared = SquaredDistance(p, centre);
    if (squared <= radius * radius) {
      // The point returned is itself held, so the loop's own step goes on to the first one not yet
      // looked at.
      if (count >= Many) p = PassHeld(p, coordinates);
      continue;
    }
    // A NaN distance fails the comparison above and so arrives here. It must not reach the growing
    // step, where it would spoil the centre and the radius for all points to come.
    if (!QORIsPlace(p)) {
      lost = p;
      continue;
    }
    const float distance = std::sqrt(squared);
    // The new sphere touches the point and the far side of the old one, and so encloses both. With
    // radius 1 and a point at distance 3, the radius becomes 2 and the centre keeps 2/3 of itself,
    // which moves it by 1 towards the point.
    radius = (distance + radius) * 0.5f;
    const float kept = radius / distance;
    for (int axis = 0; axis < 3; ++axis) centre[axis] = kept * centre[axis] + (1 - kept) * p[axis];
  }
  // Far from the origin, each step has rounded the centre.
  constexpr float Harmless = 1e-4f;
  // Holds from about 839 times as far out as the radius is long. The radius is then measured anew
  // from the final centre, as points passed earlier may have slipped out.
  if (farthest * std::numeric_limits<float>::epsilon() > Harmless * radius)
    radius = GetReach(centre, coordinates, count / 3);
}

// Four at once, as most points of a large mesh are.
const float* Extent::PassHeld(const float* p, const float* coordinates) const {
  constexpr ptrdiff_t Four = 12;
  for (; p - coordinates >= Four; p -= Four) {
    // Each lane is all ones or 0, so the AND is 0 as soon as one point lies outside or is NaN.
    // That block is left to the caller, point by point.
    const auto areHeld = GetSquaredDistances(p - Four, centre) <= radius * radius;
    if ((areHeld[0] & areHeld[1] & areHeld[2] & areHeld[3]) == 0) break;
  }
  return p;
}

void Extent::MeasurePlaces(const float* coordinates, int count, float scale) {
  std::vector<float> places;
  const float* without = nullptr;
  for (const float* p = coordinates; p + 3 <= coordinates + count; p += 3) {
    if (QORIsPlace(p))
      places.insert(places.end(), p, p + 3);
    else
      without = p;
  }
  *this = Extent(places.data(), static_cast<int>(places.size()), scale);
  // With no place at all, the box collapses onto the first point. Its centre is then no place
  // either, by which QORJoinBounds knows to return an empty sphere.
  if (places.empty()) std::copy_n(coordinates, 3, min), std::copy_n(coordinates, 3, max);
  lost = without;
}

}  // namespace

void CreateBoundingSphere(float centre[3], float& radius, const float* coordinates, int count, float scale) {
  float boxCentre[3], half[3];
  QORCreateBounds(centre, radius, boxCentre, half, coordinates, count, scale);
}

void QORCreateBounds(float centre[3], float& radius, float boxCentre[3], float half[3],
                     const float* coordinates, int count, float scale) {
  // Fewer than 3 floats leave the centre, the radius and the box at 0, without a look at the
  // coordinates.
  const Extent extent(coordinates, count, scale);
  std::copy_n(extent.centre, 3, centre);
  radius = extent.radius;
  extent.GetBox(boxCentre, half);
  // The results are already stored when the report is made. The number in it counts points from 0:
  // a pointer 12 floats in gives 4.
  if (!extent.lost) return;
  char which[64];
  std::snprintf(which, sizeof which, "number %td of %d", (extent.lost - coordinates) / 3, count / 3);
  CheckFailure__("A vertex is infinitely far away or no number: bounds leave it out", __FILE__, __LINE__,
                 which);
}

QOR3DBoundingSphere QORGetSphereAround(const float* points, int count, float radiusMM) {
  if (!points || count <= 0) return {};
  Extent extent(points, 3 * count, 1);
  float boxCentre[3], half[3];
  extent.GetBox(boxCentre, half);
  // Machine parts are mostly symmetrical, and should come into the middle of a view that is fitted to them.
  const float reach = GetReach(boxCentre, points, count);
  // An infinite reach loses this comparison, and so does any reach against a radius of 0, which
  // QORJoinBounds then replaces by the sphere around the box.
  if (reach < extent.radius) std::copy_n(boxCentre, 3, extent.centre), extent.radius = reach;
  return QORJoinBounds(extent.centre, extent.radius, boxCentre, half, radiusMM);
}

QORMathBox QORGetBoxAround(const float* points, int count) {
  if (!points || count <= 0) return {};
  constexpr float Infinity = std::numeric_limits<float>::infinity();
  // If no point is a place, these limits stay as they are, and the box returned runs from plus to
  // minus infinity.
  float min[3] = {Infinity, Infinity, Infinity}, max[3] = {-Infinity, -Infinity, -Infinity};
  for (const float* p = points; p != points + 3 * ptrdiff_t{count}; p += 3) {
    if (!QORIsPlace(p)) continue;
    for (int axis = 0; axis < 3; ++axis)
      min[axis] = std::min(min[axis], p[axis]), max[axis] = std::max(max[axis], p[axis]);
  }
  return {QORMathPoint(min), QORMathPoint(max)};
}

QOR3DBoundingSphere QORJoinBounds(const float* centre, float radius, const float* boxCentre,
                                  const float* half, float radiusMM) {
  if (!QORIsPlace(boxCentre)) return {};
  const QORMathPoint middle(boxCentre);
  const QORMathVector reach(half);
  // Starts from the sphere through the corners of the box: half extents of 1, 1 and 1 give about
  // 1.73. A given sphere of radius 1.2 would replace it, one of radius 2, 0 or NaN would not.
  QOR3DBoundingSphere sphere(QORMathPointf(boxCentre), QORRoundUp(reach.Norm()), radiusMM);
  if (radius > 0 && radius < sphere.GetRadius()) sphere.SetExtent(QORMathPointf(centre), radius, radiusMM);
  sphere.SetBox(middle - reach, middle + reach);
  QORCheckExtent(sphere);
  return sphere;
}
