// One culling pass over parts that are each moved by a matrix of their own: a face of two triangles, groups
// of a hundred. All are in view.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>

#include "LeafScene.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "culling/QORPooledDisplayList.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

void Cull(benchmark::State& state) {
  const int parts = static_cast<int>(state.range(0));
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  const LeafScene scene(parts);
  // Large enough for every part to be seen.
  QORSupport* const support = new QORSupport(16 * scene.side, 16 * scene.side, nullptr);
  const float size = 2 * static_cast<float>(scene.side);
  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
  viewpoint->AddRep(scene.root);
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint);

  // The first frame makes room for those that follow.
  QORCullingRender render(*support);
  const auto cull = [&] {
    viewpoint->ResetFilledDisplayList();
    render.Clean(*support);
    render.Draw(viewpoints, 0, 0);
  };
  cull();
  double best = 1e9;  // seconds; others may use the machine as well
  for (auto _ : state) {
    const auto start = std::chrono::steady_clock::now();
    cull();
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }

  QORPooledDisplayList& displayList = *viewpoint->GetFilledDisplayList()[0];
  int faces = 0;
  for (int i = 0; i < displayList.GetNbElem(QORVizVolumes); ++i) {
    faces += *displayList.GetTypes(QORVizVolumes, i) == QORDLOpcode::Face3D;
  }
  if (faces != parts) state.SkipWithError("parts are missing");
  state.counters["best ns/part"] = best * 1e9 / parts;
  // The process ends here: taking the scene apart would take longer than the measurement.
}
BENCHMARK(Cull)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
