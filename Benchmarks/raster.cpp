// A whole frame of the software driver over many small parts, and the same without the drawing pass.
#include <benchmark/benchmark.h>
#include <cmath>
#include <vector>

#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int FacesPerPart = 10, TrianglesPerFace = 8;

// A faceted disc; its faces are rings of triangles.
QOR3DCustomRep* MakePart(uint32_t color, bool withEdges) {
  QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
  const QORGraphicAttributeSet faceLook(0xFF040420, color), edgeLook(0xFF041410, 0x000000FF);
  for (int face = 0; face < FacesPerPart; ++face) {
    std::vector<float> points, normals;
    std::vector<int> strip;
    for (int i = 0; i < TrianglesPerFace + 2; ++i) {
      const double angle = 2 * M_PI * (i / 2) / (TrianglesPerFace / 2), height = 0.1 * (face + i % 2);
      for (const double value : {0.4 * std::cos(angle), 0.4 * std::sin(angle), height})
        points.push_back(static_cast<float>(value));
      for (const double value : {std::cos(angle), std::sin(angle), 0.0})
        normals.push_back(static_cast<float>(value));
      strip.push_back(3 * i);
    }
    const int floats = static_cast<int>(points.size()), length = static_cast<int>(strip.size());
    QOR3DFaceGP* const gp =
        new QOR3DFaceGP(points.data(), floats, normals.data(), floats, nullptr, 0, strip.data(), 1, &length,
                        nullptr, 0, nullptr, nullptr, 0, 0x15, nullptr, nullptr);
    part->AddGP(gp, faceLook);
    if (withEdges) part->AddGP(new QOR3DEdgeGP(gp, nullptr, strip.data(), length), edgeLook);
  }
  part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 0.5f), 0.7f, 0));
  return part;
}

// Parts side by side in a cube, each in a bag of its own. The order in which they come is the best one for
// the view, or the worst.
class Scene {
 public:
  Scene(int partCount, bool withEdges, bool nearFirst, int width, int height) {
    QORVisualizationScheduler::CreateInstance();
    QORSupport* const description = new QORSupport(width, height, nullptr);
    _support = createSupport(description, nullptr, nullptr, 1);
    description->Release();
    _support->SetCullingPrecision(0);

    const int side = static_cast<int>(std::ceil(std::cbrt(partCount)));
    QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
    for (int i = 0; i < partCount; ++i) {
      QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
      const QORMathVectorf place(static_cast<float>(i % side), static_cast<float>(i / side % side),
                                 -static_cast<float>(i / side / side));
      bag->SetMatrix(QOR4x4Matrix(nearFirst ? place : place * -1.0f));
      bag->AddChild(*MakePart(0x406080FFu + 0x10000000u * (i % 12), withEdges));
      all->AddChild(*bag);
    }
    QOR3DViewpoint* const viewpoint =
        new QOR3DViewpoint(QORMathPointf(-50, -70, 50), QORMathDirectionf(0.5f, 0.7f, -0.5f),
                           QORMathDirectionf(0, 0, 1), 0.1f, 1000, QORProjectionPerspective, 100);
    viewpoint->AddRep(all);
    viewpoint->Reframe(static_cast<float>(width), static_cast<float>(height), _support->GetMMInSupportUnit(),
                       1);
    _support->AddViewpoint(viewpoint, 0);
    _support->Draw();
  }
  ~Scene() { _support->Release(); }

  QORSupport& GetSupport() { return *_support; }

 private:
  QORSupport* _support;
};

void DrawFrame(benchmark::State& state) {
  Scene scene(static_cast<int>(state.range(0)), state.range(1), state.range(2), 800, 600);
  for (auto _ : state) scene.GetSupport().Draw();
  state.SetItemsProcessed(state.iterations() * state.range(0) * FacesPerPart);
}

void CullFrame(benchmark::State& state) {
  Scene scene(static_cast<int>(state.range(0)), state.range(1), state.range(2), 800, 600);
  for (auto _ : state) {
    list<QORViewpoint> viewpoints = scene.GetSupport().Culling(scene.GetSupport().GetListOfViewpoint());
    scene.GetSupport().ResetDL(viewpoints);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0) * FacesPerPart);
}

void Parts(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgNames({"parts", "edges", "nearFirst"})->ArgsProduct({{1000, 100000}, {0, 1}, {0, 1}});
  benchmark->Unit(benchmark::kMillisecond);
}

}  // namespace

BENCHMARK(DrawFrame)->Apply(Parts);
BENCHMARK(CullFrame)->Apply(Parts);
BENCHMARK_MAIN();
