// What it costs to record the instances of a drawing with hidden lines removed, beside a plain culling pass:
// bench_hiddenlines [LEAVES]   Parts that are each their own, and places of a single one. Times are those of
// the processor, and the best of several passes.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "LeafScene.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "silhouettes/QORHLRCullingRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// In nanoseconds.
double Time(auto step) {
  const auto now = [] {
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return 1e9 * static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec);
  };
  double best = 1e18;
  for (int pass = 0; pass < 15; ++pass) {
    const double start = now();
    step();
    best = std::min(best, now() - start);
  }
  return best;
}

void Measure(const char* name, int leaves, QOR3DRep* shared) {
  const LeafScene scene(leaves, shared);
  const int pixels = 16 * scene.side;
  const float size = 2 * static_cast<float>(scene.side);
  QORSupport* const support = new QORSupport(pixels, pixels, nullptr);
  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
  viewpoint->AddRep(scene.root);
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint);
  const double cull = Time([&] {
    viewpoint->ResetFilledDisplayList();
    QORCullingRender(*support).Draw(viewpoints, 0, 0);
  });
  int recorded = 0;
  const double record = Time([&] {
    viewpoint->ResetFilledDisplayList();
    QORHLRCullingRender render(*support);
    render.Draw(viewpoints, 0, 0);
    recorded = render.GetHLRDisplayList()->NbInstances();
  });
  std::printf("%-12s %9d %9.1f %9.1f %9.2f\n", name, recorded, cull / leaves, record / leaves, record / cull);
}

}  // namespace

int main(int argc, char** argv) {
  const int leaves = argc > 1 ? std::max(std::atoi(argv[1]), 1) : 100000;
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  std::printf("%-12s %9s %9s %9s %9s\n", "ns a leaf", "instances", "cull", "record", "ratio");
  Measure("own parts", leaves, nullptr);
  Measure("one part", leaves, LeafScene::MakeLeaf());
}
