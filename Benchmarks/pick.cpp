// Picks among leaves that are each moved by a matrix of their own. One is measured beside what no pick can do
// without: the walk over the bounding spheres that its ray meets and over their children. Selecting by window
// is measured beside a culling pass, and by lasso beside the rectangle around it. Times are those of the
// processor.
#include <benchmark/benchmark.h>
#include <cmath>
#include <ctime>
#include <map>
#include <numbers>

#include "LeafScene.h"
#include "System/list.h"
#include "TouchedMemory.h"
#include "base/QORVisualizationScheduler.h"
#include "builders/VisSolids.h"
#include "culling/QORCullingRender.h"
#include "geometry/QOR3DViewport.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingContactRender.h"
#include "picking/QORPickingInsidePolygonRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingNoInsideRender.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "picking/QORPickingOutsideRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr float Pixels = 1000, HalfWindow = 0.5f, Radius = 5;

struct View {
  // The scene lies behind itself again, a little lower, as often as it has floors.
  explicit View(int leaves, int floors = 1, QOR3DRep* leaf = nullptr)
      : scene(leaves, leaf), support(new QORSupport(Pixels, Pixels, nullptr)) {
    QORVisualizationScheduler::CreateInstance();
    support->SetCullingPrecision(0);
    const float size = 2 * static_cast<float>(scene.side);
    viewpoint =
        new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                           QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
    for (int floor = 0; floor < floors; ++floor) {
      QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
      place->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, -2 * static_cast<float>(floor))));
      place->AddChild(*scene.root);
      viewpoint->AddRep(place);
    }
    viewpoint->Reframe(Pixels, Pixels, support->GetMMInSupportUnit(), 1);
    viewpoints.Append(viewpoint);
  }

  LeafScene scene;
  QORSupport* support;
  QOR3DViewpoint* viewpoint;
  list<QORViewpoint> viewpoints;
};

template <float HalfSize>
int Pick(View& view, float x, float y) {
  QORPickPathList hits;
  QORPickingRender pick(*view.support, x, y, HalfSize, HalfSize, hits);
  pick.Draw(view.viewpoints, 0, 0);
  return hits.GetPathCount() != 0;
}

// With its confirmation.
int PickNear(View& view, float x, float y) {
  QORPickPathList hits;
  QORPickingNeighbourhoodRender pick(*view.support, x, y, Radius, hits);
  pick.Draw(view.viewpoints, 0, 0);
  return hits.GetPathCount() != 0;
}

// A ball as large as the window, where the scene lies.
int Touch(View& view, float x, float y) {
  QORMathPoint from, to;
  view.viewpoint->ComputeModelFromPixel(x, y, from, to, Pixels, Pixels, view.support->GetMMInSupportUnit(),
                                        1);
  const QORMathPoint center = from + (to - from) * (from.z / (from.z - to.z));
  const float radius = Radius * 2 * static_cast<float>(view.scene.side) / Pixels;
  QORPickPathList hits;
  QORPickingContactRender pick(*view.support, x, y, 1, hits, center, radius, QORMathDirectionf());
  pick.Draw(view.viewpoints, 0, 0);
  return hits.GetPathCount() != 0;
}

// Answers how many spheres it has tested.
int WalkChildren(QOR3DBagRep& bag, QOR3DViewport window) {
  if (const QOR4x4Matrix* const matrix = bag.GetMatrix()) window.MoveInto(*matrix);
  int tested = bag.GetChildren()->Size();
  for (QORRep* child : *bag.GetChildren()) {
    if (!window.IsOutside(static_cast<QOR3DRep*>(child)->GetBoundingElement(), 1) && child->GetChildren())
      tested += WalkChildren(*static_cast<QOR3DBagRep*>(child), window);
  }
  return tested;
}

int Walk(View& view, float x, float y) {
  view.viewpoint->CreateViewportFrom(x, y, HalfWindow, HalfWindow, Pixels, Pixels,
                                     view.support->GetMMInSupportUnit(), 1);
  return WalkChildren(*view.scene.root, static_cast<QOR3DViewport&>(*view.viewpoint->GetViewport()));
}

// Over a grid of pixels in the middle of the picture.
struct Sweep {
  static constexpr int Side = 8;
  double microseconds = 0, answers = 0;

  void Run(View& view, int (*at)(View&, float, float)) {
    const std::clock_t start = std::clock();
    for (int i = 0; i < Side * Side; ++i) {
      const auto place = [](int step) { return Pixels / 4 + 61.3f * static_cast<float>(step); };
      answers += at(view, place(i % Side), place(i / Side)) / double{Side * Side};
    }
    microseconds += 1e6 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / (Side * Side);
  }
};

void PickAndWalk(benchmark::State& state) {
  View view(static_cast<int>(state.range(0)));
  Sweep picks, walks;
  for (auto _ : state) {
    picks.Run(view, Pick<HalfWindow>);
    walks.Run(view, Walk);
  }
  const auto average = [](double sum) { return benchmark::Counter(sum, benchmark::Counter::kAvgIterations); };
  state.counters = {{"pick_us", average(picks.microseconds)},
                    {"walk_us", average(walks.microseconds)},
                    {"pick/walk", picks.microseconds / walks.microseconds},
                    {"spheres", average(walks.answers)},
                    {"found", average(picks.answers)}};
  // The scene stays until the process ends: taking it apart would take longer than the measurement.
}
BENCHMARK(PickAndWalk)
    ->RangeMultiplier(10)
    ->Range(1000, 1000000)
    ->Iterations(50)
    ->Unit(benchmark::kMillisecond);

// What looks for the nearest or the touched, beside plain picks with that window.
void PickNearAndTouch(benchmark::State& state) {
  View view(static_cast<int>(state.range(0)));
  Sweep picks, near, touches;
  for (auto _ : state) {
    picks.Run(view, Pick<Radius>);
    near.Run(view, PickNear);
    touches.Run(view, Touch);
  }
  state.counters = {{"near/pick", near.microseconds / picks.microseconds},
                    {"touch/pick", touches.microseconds / picks.microseconds}};
}
BENCHMARK(PickNearAndTouch)->Arg(1000000)->Iterations(20)->Unit(benchmark::kMillisecond);

// The same among bodies with edges, most of which lie behind others.
void PickNearInDepth(benchmark::State& state) {
  constexpr int Floors = 40;
  View view(static_cast<int>(state.range(0)) / Floors, Floors,
            CreateVis3DCuboid({0, 0, 0}, {1.8, 0, 0}, {0, 1.8, 0}, {0, 0, 1}));
  Sweep picks, near;
  for (auto _ : state) {
    picks.Run(view, Pick<Radius>);
    near.Run(view, PickNear);
  }
  state.counters = {{"near/pick", near.microseconds / picks.microseconds}};
}
BENCHMARK(PickNearInDepth)->Arg(200000)->Iterations(5)->Unit(benchmark::kMillisecond);

double Time(auto&& step) {
  const std::clock_t start = std::clock();
  step();
  return 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Around the middle of the picture; answers the milliseconds.
template <class Render, class... Polygon>
double Select(View& view, float halfSize, QORPickPathList& hits, Polygon... polygon) {
  hits.Reset();
  GetTouchedMemory();  // the allocator tidies up outside the measurement
  return Time([&] {
    Render select(*view.support, Pixels / 2, Pixels / 2, halfSize, halfSize, polygon..., hits);
    select.Draw(view.viewpoints, 0, 0);
  });
}

void SelectAndCull(benchmark::State& state) {
  View view(static_cast<int>(state.range(0)));
  constexpr int Corners = 200;
  constexpr float Reach = Pixels / 3, All = Pixels;
  float lasso[2 * Corners];
  for (int i = 0; i < Corners; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Corners,
                radius = i % 2 ? Reach : 0.97f * Reach;
    lasso[2 * i] = Pixels / 2 + radius * std::cos(angle);
    lasso[2 * i + 1] = Pixels / 2 + radius * std::sin(angle);
  }
  std::map<const char*, double> sums;
  double bytes = 0, hundredth = 0, first = 0;
  {
    // Before a million paths are freed, which the allocator takes long to sort.
    QORPickPathList hits;
    for (int i = 0; i < 2; ++i) hundredth = Select<QORPickingInsideRender>(view, Pixels / 30, hits);
  }
  for (auto _ : state) {
    sums["cull"] += Time([&] {
      view.viewpoint->ResetFilledDisplayList();
      QORCullingRender(*view.support).Draw(view.viewpoints, 0, 0);
    });
    view.viewpoint->ResetFilledDisplayList();
    QORPickPathList hits;
    const double bytesBefore = GetTouchedMemory();
    const double inside = Select<QORPickingInsideRender>(view, All, hits);
    sums["inside"] += inside;
    // The first time, reps also get what paths hold them by.
    if (bytes == 0) {
      bytes = (GetTouchedMemory() - bytesBefore) / hits.GetPathCount();
      first = inside;
    }
    sums["not_outside"] += Select<QORPickingNoOutsideRender>(view, All, hits);
    sums["not_inside"] += Select<QORPickingNoInsideRender>(view, 0, hits);
    sums["outside"] += Select<QORPickingOutsideRender>(view, 0, hits);
    sums["rectangle"] += Select<QORPickingInsideRender>(view, Reach, hits);
    sums["lasso"] += Select<QORPickingInsidePolygonRender>(view, Reach, hits, lasso, Corners);
  }
  const auto add = [&](const char* name, double value) { state.counters[name] = value; };
  for (const char* const name : {"inside", "not_inside", "outside", "not_outside"})
    add(name, sums[name] / sums["cull"]);
  add("first", first * static_cast<double>(state.iterations()) / sums["cull"]);
  add("cull_ms", sums["cull"] / static_cast<double>(state.iterations()));
  add("bytes/path", bytes);
  add("all/hundredth", sums["inside"] / static_cast<double>(state.iterations()) / hundredth);
  add("lasso/rectangle", sums["lasso"] / sums["rectangle"]);
}
BENCHMARK(SelectAndCull)->Arg(1000000)->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
