/*
 * Flattens rings onto two axes, has the graphics driver tessellate them, and unrolls the strips
 * and fans it answers into single triangles. Corners stay numbers of the caller's points, so a
 * result that refers to added points is dropped whole. A last pass gives all triangles the turn of
 * the normal.
 */
#include "mesh/QORFillRings.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "drawing/QORGraphicsDriver.h"

std::vector<int> QORFillRings(std::span<const float> points, std::span<const int> pointCounts,
                              const std::array<double, 3>& normal, QORFillRule rule) {
  enum Kind { Triangles = 4, Strip = 5, Fan = 6 };
  const int count = static_cast<int>(points.size() / 3);
  // Seen along an axis of the space.
  const auto along =
      std::ranges::max_element(normal, {}, [](double c) { return std::fabs(c); }) - normal.begin();
  std::vector<float> own(2 * static_cast<size_t>(count));
  // Drops the axis where the normal is longest and keeps the others in cyclic order: for z these
  // are x and y, for y they are z and x. The sign test below relies on that order.
  for (int i = 0; i < 2 * count; ++i) own[i] = points[i / 2 * 3 + (along + 1 + i % 2) % 3];
  float* flat = own.data();
  int primitiveCount = 0, *sizes = nullptr, *kinds = nullptr, *indices = nullptr;
  TesselationOpt(&flat, static_cast<int>(pointCounts.size()), pointCounts.data(), &primitiveCount, &sizes,
                 &kinds, &indices, static_cast<int>(rule));

  std::vector<int> triangles;
  const int* corners = indices;
  for (int p = 0; p < primitiveCount; corners += sizes[p++]) {
    for (int i = 2; i < sizes[p]; i += kinds[p] == Triangles ? 3 : 1) {
      // The driver counts points from 1. A strip of 5 corners gives 3 triangles, whose turns
      // alternate until the last pass.
      for (const int corner : {kinds[p] == Fan ? 0 : i - 2, i - 1, i})
        triangles.push_back(corners[corner] - 1);
    }
  }
  for (void* const array : std::initializer_list<void*>{sizes, kinds, indices}) std::free(array);
  // Where rings cross there are more points than before, in an array of their own.
  if (flat != own.data()) std::free(flat);
  if (std::ranges::any_of(triangles, [&](int point) { return point >= count; })) return {};

  const auto isTurned = [&](int a, int b, int c) {
    const auto get = [&](int point, int axis) { return double{own[2 * point + axis]}; };
    const double area =
        (get(b, 0) - get(a, 0)) * (get(c, 1) - get(a, 1)) - (get(b, 1) - get(a, 1)) * (get(c, 0) - get(a, 0));
    // With normal (0, 0, -1), a counterclockwise triangle in x and y has a positive area, so the
    // product is negative and two corners are swapped.
    return area * normal[along] < 0;
  };
  for (auto t = triangles.begin(); t != triangles.end(); t += 3) {
    if (isTurned(t[0], t[1], t[2])) std::swap(t[1], t[2]);
  }
  return triangles;
}
