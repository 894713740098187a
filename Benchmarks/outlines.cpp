// What it costs to find the silhouette of a torus of a million triangles anew, beside a bare loop that looks
// which way they face. The first outline also builds the table of edges.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <numbers>
#include <vector>

#include "mesh/QORViz3DFace.h"
#include "silhouettes/QOROutlineBuilder.h"

namespace {

// Of processor time, in milliseconds.
double Time(auto step) {
  const std::clock_t start = std::clock();
  step();
  return 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// A grid of 1,000 by 500 points with two triangles a cell, closed in both directions. The view
// points into the triangles vector, so that vector must stay alive and unchanged while the view is
// used.
struct Torus {
  static constexpr unsigned Along = 1000, Around = 500;

  Torus() {
    for (unsigned i = 0; i < Along; ++i) {
      for (unsigned j = 0; j < Around; ++j) {
        const double u = 2 * std::numbers::pi * i / Along, v = 2 * std::numbers::pi * j / Around;
        const double radius = 100 + 40 * std::cos(v);
        for (const double coordinate : {radius * std::cos(u), radius * std::sin(u), 40 * std::sin(v)})
          points.push_back(static_cast<float>(coordinate));
        // The remainder is taken before the multiplication and joins the last ring to the first:
        // for i = 999, next is 0 and own is 499,500. In the same way up is 0 for j = 499.
        const unsigned next = (i + 1) % Along * Around, up = (j + 1) % Around, own = i * Around;
        triangles.insert(triangles.end(), {own + j, next + j, next + up, own + j, next + up, own + up});
      }
    }
    view.indices[view.Triangles] = triangles.data();
    view.count[view.Triangles] = static_cast<unsigned>(triangles.size() / 3);
    view.packed = true;
  }

  std::vector<float> points;
  std::vector<unsigned> triangles;
  QORViz3DFaceView view;
};

// Takes the normal (b - a) × (c - a) times a - eye, which is negative when the normal points
// towards the eye. With a at the origin, normal (0, 0, 1) and eye (0, 0, 5) it is -5, a front. A
// triangle seen exactly edge-on gives 0 and counts as a back.
int CountFronts(const Torus& torus, const float eye[3], std::vector<char>& fronts) {
  int count = 0;
  for (size_t i = 0; i < torus.triangles.size(); i += 3) {
    const float *const a = &torus.points[3 * torus.triangles[i]],
                       *const b = &torus.points[3 * torus.triangles[i + 1]],
                       *const c = &torus.points[3 * torus.triangles[i + 2]];
    const float u[] = {b[0] - a[0], b[1] - a[1], b[2] - a[2]}, v[] = {c[0] - a[0], c[1] - a[1], c[2] - a[2]};
    const float facing = (u[1] * v[2] - u[2] * v[1]) * (a[0] - eye[0]) +
                         (u[2] * v[0] - u[0] * v[2]) * (a[1] - eye[1]) +
                         (u[0] * v[1] - u[1] * v[0]) * (a[2] - eye[2]);
    fronts[i / 3] = facing < 0;
    count += facing < 0;
  }
  return count;
}

}  // namespace

int main() {
  const Torus torus;
  const unsigned count = static_cast<unsigned>(torus.points.size() / 3);
  float eye[] = {300, 200, 400};
  const float sight[] = {-3, -2, -4};
  std::vector<char> fronts(torus.view.count[0]);
  QOROutlineBuilder builder;
  int segments = 0;
  const auto look = [&] {
    // Each look has a new eye, so no outline can be taken over from the look before.
    eye[0] += 1;
    builder.SetViewingParameters(eye, sight, 1);
    builder.AddTesselation(torus.points.data(), count, torus.view, nullptr);
    builder.ComputeOutlines();
    const float* points;
    const void* const* tags;
    builder.GetOutlines(points, segments, tags);
  };
  const double first = Time(look);
  // Both minima start from the first outline's time, so neither printed value can exceed it.
  double bare = first, again = first;
  for (int pass = 0; pass < 100; ++pass) {
    bare = std::min(bare, Time([&] { benchmark::DoNotOptimize(CountFronts(torus, eye, fronts)); }));
    again = std::min(again, Time(look));
  }
  std::printf(
      "%u triangles, %d segments: bare loop %.1f ms, first outline %.1f ms, each later one %.1f ms (%.2f "
      "times the loop)\n",
      torus.view.count[0], segments, bare, first, again, again / bare);
  // A run that ends without any segment reports failure to its caller.
  return segments > 0 ? 0 : 1;
}
