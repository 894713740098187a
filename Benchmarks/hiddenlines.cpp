// What it costs to record the instances of a drawing with hidden lines removed, beside a plain culling pass:
// bench_hiddenlines [LEAVES]   Parts that are each their own, and places of a single one. Times are those of
// the processor, and the best of several passes. Then whole frames of as many boxes, one behind the other, by
// the clock.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "BestTime.h"
#include "LeafScene.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "drawing/QORGraphicsDriver.h"
#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DEdgeGP.h"
#include "silhouettes/QORHLRCullingRender.h"
#include "support/QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int Passes = 15;

// With a null part each place gets its own; otherwise all places refer to the given one. Both
// passes use the same viewpoint, which is reset before each pass.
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
  // Each pass has a new render, so this is the count of the last pass and not a sum. The times are
  // still divided by the leaves asked for.
  int recorded = 0;
  const double record = BestTime(Passes, [&] {
    viewpoint->ResetFilledDisplayList();
    QORHLRCullingRender render(*support);
    render.Draw(viewpoints, 0, 0);
    recorded = render.GetHLRDisplayList()->NbInstances();
  });
  std::printf("%-12s %9d %9.1f %9.1f %9.2f\n", name, recorded, cull / leaves, record / leaves, record / cull);
}

// Of unit size: one face, and three edges that go around it.
QOR3DRep* MakeBox() {
  std::vector<float> corners;
  // The bits of a corner's number are its coordinates, x lowest: corner 5 is (1, 0, 1).
  for (int corner = 0; corner < 8; ++corner) {
    for (int axis = 0; axis < 3; ++axis) corners.push_back(static_cast<float>(corner >> axis & 1));
  }
  // Offsets into the floats, three times the corner's number. The first strip of ten wraps around
  // four sides with eight triangles, and the two strips of four close the sides at x = 0 and x =
  // 1. The lengths must add up to the 18 offsets.
  const int strips[] = {0, 3, 6, 9, 18, 21, 12, 15, 0, 3, 6, 18, 0, 12, 3, 9, 15, 21}, lengths[] = {10, 4, 4};
  auto* const face = new QOR3DFaceGP(corners.data(), 24, nullptr, 0, nullptr, 0, strips, 3, lengths, nullptr,
                                     0, nullptr, nullptr, 0, 5, nullptr, nullptr);
  QORSurfacicRep* const box = QORSurfacicRep::CreateRep();
  box->AddGeomFace(face, QORAllocateAttributes(LeafScene::Look));
  // The first path passes along nine edges without lifting, and the three short ones add those
  // left over.
  const std::vector<int> paths[] = {
      {0, 3, 9, 6, 0, 12, 15, 21, 18, 12}, {3, 15}, {9, 21}, {6, 18}};  // through all twelve edges
  for (const std::vector<int>& path : paths)
    box->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, path.data(), static_cast<int>(path.size())));
  // Half the diagonal of a unit cube is about 0.866, so the sphere just encloses the corners.
  box->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0.5f, 0.5f, 0.5f), 0.87f));
  return box;
}

// Of one frame, in milliseconds.
double BestFrame(QORSupport& support, int viewMode) {
  // Both modes are switched off before the wanted one is switched on; otherwise the mode of the
  // previous call would remain.
  support.SetViewMode(QORViewFaces | QORViewHiddenLines, 0);
  support.SetViewMode(viewMode, 1);
  double best = 1e9;
  for (int pass = 0; pass < 7; ++pass) {
    const auto start = std::chrono::steady_clock::now();
    support.Draw();
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    best = std::min(best, time.count());
  }
  return best;
}

void MeasureFrames(int boxes) {
  // The smallest cube that holds the boxes. Subtracting one keeps an exact cube from growing:
  // 1,000 boxes give 9 + 1 = 10 a side, and a single box gives 1.
  const int side = static_cast<int>(std::cbrt(boxes - 1)) + 1;
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  QOR3DBagRep* row = nullptr;
  for (int i = 0; i < boxes; ++i) {
    // A new row begins after every side boxes, and already at box 0, so row is set before its
    // first use.
    if (i % side == 0) root->AddChildren(*(row = QOR3DBagRep::CreateRep()));
    QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
    place->AddChild(*MakeBox());
    // The number of a box is split into digits to the base side. With 10 a side, box 123 has the
    // digits 3, 2, 1 and is moved to (6, 4, 2), which leaves gaps of one unit.
    place->SetMatrix(QOR4x4Matrix(QORMathVectorf(2.f * static_cast<float>(i % side),
                                                 2.f * static_cast<float>(i / side % side),
                                                 2.f * static_cast<float>(i / side / side))));
    row->AddChild(*place);
  }
  QORSupport* const description = new QORSupport(1920, 1080, nullptr);
  QORSupport* const support = createSupport(description, nullptr, nullptr);
  description->Release();
  // Without a support the frames are left out, and the table printed before stands alone.
  if (!support) return;
  const float size = 2 * static_cast<float>(side);
  const QORMathPointf center(size / 2, size / 2, size / 2);
  const QORMathDirectionf sight(-0.5f, -0.6f, -0.62f);
  // The eye is moved back from the centre against the line of sight by twice the size of the cube,
  // so the slanted view has many boxes behind one another.
  auto* const viewpoint =
      new QOR3DViewpoint(center + sight * (-2 * size), sight, QORMathDirectionf(-0.4f, -0.4f, 0.8f),
                         size / 10, 5 * size, QORProjectionPerspective, 2 * size);
  viewpoint->SetMain3DViewpoint(1);
  viewpoint->AddRep(root);
  support->AddViewpoint(viewpoint, 0);
  support->SetCullingPrecision(0);
  // Both modes draw the same scene on the same support, so the ratio reflects the view mode.
  const double shaded = BestFrame(*support, QORViewFaces), lines = BestFrame(*support, QORViewHiddenLines);
  std::printf("\n%-12s %9s %9s %9s\n%-12s %9.0f %9.0f %9.1f\n", "ms a frame", "shaded", "lines", "ratio",
              "boxes", shaded, lines, lines / shaded);
  support->Release();
}

}  // namespace

int main(int argc, char** argv) {
  // The same number serves as the count of leaves in the table and of boxes in the frames.
  const int leaves = argc > 1 ? std::max(std::atoi(argv[1]), 1) : 100000;
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  std::printf("%-12s %9s %9s %9s %9s\n", "ns a leaf", "instances", "cull", "record", "ratio");
  Measure("own parts", leaves, nullptr);
  Measure("one part", leaves, LeafScene::MakeLeaf());
  MeasureFrames(leaves);
}
