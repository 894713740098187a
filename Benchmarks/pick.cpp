// One pick among leaves that are each moved by a matrix of their own, and what it costs just to test the
// bounding spheres of all groups, which a pick can't do without.
#include <benchmark/benchmark.h>

#include "LeafScene.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "geometry/QOR3DViewport.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr float Pixels = 1000;

struct View {
  explicit View(int leaves) : scene(leaves), support(new QORSupport(Pixels, Pixels, nullptr)) {
    QORVisualizationScheduler::CreateInstance();
    support->SetCullingPrecision(0);
    const float size = 2 * static_cast<float>(scene.side);
    viewpoint =
        new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                           QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
    viewpoint->AddRep(scene.root);
    viewpoint->Reframe(Pixels, Pixels, support->GetMMInSupportUnit(), 1);
    viewpoints.Append(viewpoint);
  }

  LeafScene scene;
  QORSupport* support;
  QOR3DViewpoint* viewpoint;
  list<QORViewpoint> viewpoints;
};

void Pick(benchmark::State& state) {
  View view(static_cast<int>(state.range(0)));
  int found = 0;
  float x = Pixels / 4, y = x;  // all over the middle of the picture
  for (auto _ : state) {
    QORPickPathList hits;
    QORPickingRender pick(*view.support, x, y, 0.5f, 0.5f, hits);
    pick.Draw(view.viewpoints, 0, 0);
    found += hits.GetPathCount() != 0;
    x = x < 3 * Pixels / 4 ? x + 7.7f : Pixels / 4;
    y = y < 3 * Pixels / 4 ? y + 3.1f : Pixels / 4;
  }
  state.counters["found"] = benchmark::Counter(found, benchmark::Counter::kAvgIterations);
  // The process ends here: taking the scene apart would take longer than the measurement.
}
BENCHMARK(Pick)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMicrosecond);

void TestGroups(benchmark::State& state) {
  View view(static_cast<int>(state.range(0)));
  view.viewpoint->CreateViewportFrom(Pixels / 2, Pixels / 2, 0.5f, 0.5f, Pixels, Pixels,
                                     view.support->GetMMInSupportUnit(), 1);
  const QOR3DViewport& window = static_cast<QOR3DViewport&>(*view.viewpoint->GetViewport());
  for (auto _ : state) {
    int inWindow = 0;
    for (QORRep* group : *view.scene.root->GetChildren())
      inWindow += !window.IsOutside(static_cast<QOR3DRep*>(group)->GetBoundingElement(), 1);
    benchmark::DoNotOptimize(inWindow);
  }
}
BENCHMARK(TestGroups)->Arg(1000000)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
