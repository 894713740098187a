// What it costs to cull leaves that share 1,000 legacy materials, or as many holders, and what a material
// weighs:   bench_materials [LEAVES]
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <malloc.h>
#include <vector>

#include "LeafScene.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Compares culling time for two sets of materials and reports the heap bytes of one created
// material. main makes both sets with the same count and passes them in turn to TimeCulling, which
// builds a scene of its own, has Dress hand the materials to the leaves in rotation, and keeps the
// fastest of five passes. The sharing pattern is thus the same on both sides.
constexpr int MaterialCount = 1000;

// The counter is shared through the whole recursion, so rotation continues from bag to bag: with
// 1,000 materials, leaf 1,000 gets the first one again.
void Dress(QORRep& rep, const std::vector<QORGraphicMaterial*>& materials, size_t& next) {
  if (!rep.GetChildren()) return rep.SetGraphicMaterial(materials[next++ % materials.size()]);
  for (QORRep* const child : *rep.GetChildren()) Dress(*child, materials, next);
}

// The best processor time of several passes, in nanoseconds a leaf.
double TimeCulling(int leaves, const std::vector<QORGraphicMaterial*>& materials) {
  const LeafScene scene(leaves);
  size_t next = 0;
  Dress(*scene.root, materials, next);
  QORSupport* const support = new QORSupport(16 * scene.side, 16 * scene.side, nullptr);
  support->SetViewMode(QORViewMaterials, 1);
  QOR3DViewpoint* const viewpoint = scene.MakeViewpoint();
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint);
  double best = 1e18;
  for (int pass = 0; pass < 5; ++pass) {
    const std::clock_t start = std::clock();
    viewpoint->ResetFilledDisplayList();
    QORCullingRender(*support).Draw(viewpoints, 0, 0);
    // Ticks become nanoseconds: 250,000 ticks at 1,000,000 a second are 2.5e8 ns, or 250 for each
    // of a million leaves.
    best = std::min(best, 1e9 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return best / leaves;
}

}  // namespace

int main(int argc, char** argv) {
  // atoi gives 0 for text that is no number. The lower limit of 1 keeps the division by leaves
  // valid.
  const int leaves = argc > 1 ? std::max(std::atoi(argv[1]), 1) : 1000000;
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  const VisMaterialFactory factory;
  const VisMaterialModel* const model = factory.GetKVPBRModel_Latest();
  // Sized before the heap is read, so the vector's own memory is not counted with the materials.
  std::vector<VisMaterial*> held(MaterialCount);
  const size_t before = mallinfo2().uordblks;
  for (VisMaterial*& material : held) material = factory.CreateMaterial(model);
  std::printf("bytes a material  %zu\n", (mallinfo2().uordblks - before) / MaterialCount);

  std::vector<QORGraphicMaterial*> legacy, holders;
  for (VisMaterial* const material : held) {
    legacy.emplace_back(new QORGraphicMaterial)->SetMaterialPropertiesActivation(1);
    holders.push_back(factory.CreateGraphicMaterialWrapper(material));
  }
  const double plain = TimeCulling(leaves, legacy), wrapped = TimeCulling(leaves, holders);
  std::printf("ns a leaf         %.0f legacy, %.0f holders, ratio %.2f\n", plain, wrapped, wrapped / plain);
}
