// What a leaf costs in scenes of 10,000 to 1,000,000 leaves, or of the sizes given:   bench_frame [LEAVES
// ...] All leaves are in view and large enough to be drawn. Times are those of the processor, and the best of
// several passes where a step can be repeated, so that others who use the machine matter little.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "BestTime.h"
#include "LeafScene.h"
#include "Math/QORMathTransformation.h"
#include "MeasureApart.h"
#include "System/list.h"
#include "TouchedMemory.h"
#include "base/QORVisualizationScheduler.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "drawing/QORDrawRender.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "silhouettes/QOROutlineCullingRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The least that any traversal does.
int CountLeaves(QORRep& rep) {
  const list<QORRep>* const children = rep.GetChildren();
  if (!children) return 1;
  int count = 0;
  for (QORRep* const child : *children) count += CountLeaves(*child);
  return count;
}

// Takes what a driver would draw. Like a driver it needs no copy of itself under a matrix.
class CountingRender : public QORDrawRender {
 public:
  explicit CountingRender(const QORSupport& support) : QORDrawRender(support) {
    SetCloneViewpointAtBeginDraw(false);
  }
  using QORDrawRender::PushMatrix;
  QORRender* PushMatrix(QOR4x4Matrix&) override { return this; }
  void PopMatrix(QORRender*) override {}
  void Draw3DFace(QOR3DFaceGP&) override { ++faces; }

  int faces = 0;
};

// In nanoseconds, on average over the middle of the picture.
double TimePick(const QORSupport& support, list<QORViewpoint>& viewpoints, float pixels) {
  constexpr int Picks = 200;
  return BestTime(3,
                  [&] {
                    for (int i = 0; i < Picks; ++i) {
                      QORPickPathList hits;
                      const float x = pixels * (0.3f + 0.4f * i / Picks),
                                  y = pixels * (0.3f + 0.4f * (i * 37 % Picks) / Picks);
                      QORPickingRender(support, x, y, 2, 2, hits).Draw(viewpoints, 0, 0);
                    }
                  }) /
         Picks;
}

bool Measure(int leaves) {
  const int passes = std::clamp(3000000 / leaves, 5, 100);
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  LeafScene::MakeLeaf()->Destroy();  // what the library makes once is no part of a scene

  const double bytesBefore = GetTouchedMemory(), start = ProcessorTime();
  const LeafScene scene(leaves);
  const double build = ProcessorTime() - start;
  const double bounds = BestTime(1, [&] { scene.root->ComputeBoundingElement(1); });
  const double bytes = GetTouchedMemory() - bytesBefore;

  const int pixels = 16 * scene.side;
  QORSupport* const support = new QORSupport(pixels, pixels, nullptr);
  QOR3DViewpoint* const viewpoint = scene.MakeViewpoint();
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint);

  const double walk = BestTime(passes, [&] { benchmark::DoNotOptimize(CountLeaves(*scene.root)); });
  const double cull = BestTime(passes, [&] {
    viewpoint->ResetFilledDisplayList();
    QOROutlineCullingRender(*support).Draw(viewpoints, 0, 0);
  });
  const double box = BestTime(passes, [&] {
    QOR3DBoundingBoxRender render(*support, QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false);
    scene.root->Draw(render, 0);
    QORMathPoint min, max;
    benchmark::DoNotOptimize(render.GetBoundingBox(min, max));
  });
  int faces = 0;
  const double replay = BestTime(passes, [&] {
    CountingRender render(*support);
    render.Draw(viewpoints, 0, 0);
    faces = render.faces;
  });
  const double listBytes = GetTouchedMemory() - bytesBefore - bytes;
  const double pick = TimePick(*support, viewpoints, static_cast<float>(pixels));

  std::printf("%9d %9.1f %9.1f %9.1f %9.1f %9.1f %9.1f %10.1f %9.0f %11.0f %9.1f\n", leaves, build / leaves,
              bounds / leaves, cull / leaves, box / leaves, replay / leaves, walk / leaves, cull / walk,
              bytes / leaves, listBytes / leaves, pick / 1000);
  if (faces != leaves) std::fprintf(stderr, "bench_frame: %d of %d faces were replayed\n", faces, leaves);
  return faces == leaves;
}

}  // namespace

int main(int argc, char** argv) {
  std::vector<int> sizes;
  for (int i = 1; i < argc; ++i) sizes.push_back(std::max(std::atoi(argv[i]), 1));
  if (sizes.empty()) sizes = {10000, 100000, 1000000};
  std::printf("%9s %-59s %10s %-21s %9s\n", "", "ns a leaf", "", "bytes a leaf", "us");
  std::printf("%9s %9s %9s %9s %9s %9s %9s %10s %9s %11s %9s\n", "leaves", "build", "bounds", "cull", "box",
              "replay", "bare walk", "cull/walk", "scene", "frame adds", "one pick");
  const auto isGood = [](int leaves) {
    return MeasureApart([=] { return Measure(leaves); }).value_or(false);
  };
  return std::ranges::all_of(sizes, isGood) ? 0 : 1;
}
