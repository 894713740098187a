// What it costs to record the instances of a drawing with hidden lines removed, beside a plain culling pass:
// bench_hiddenlines [LEAVES]   Parts that are each their own, and places of a single one. Times are those of
// the processor, and the best of several passes.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "BestTime.h"
#include "LeafScene.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "silhouettes/QORHLRCullingRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int Passes = 15;

void Measure(const char* name, int leaves, QOR3DRep* shared) {
  const LeafScene scene(leaves, shared);
  const int pixels = 16 * scene.side;
  QORSupport* const support = new QORSupport(pixels, pixels, nullptr);
  QOR3DViewpoint* const viewpoint = scene.MakeViewpoint();
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint);
  const double cull = BestTime(Passes, [&] {
    viewpoint->ResetFilledDisplayList();
    QORCullingRender(*support).Draw(viewpoints, 0, 0);
  });
  int recorded = 0;
  const double record = BestTime(Passes, [&] {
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
