// The exact box of turned meshes against a bare loop over their vertices.
#include <benchmark/benchmark.h>
#include <cmath>
#include <random>

#include "Math/QORMathTransformation.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "support/QORSupport.h"

namespace {

using Render = QOR3DBoundingBoxRender;

// All around the origin, so that no bounds spare a look at the vertices.
struct Meshes {
  static constexpr int Count = 1000, VertexCount = 10000;

  // points[i] and matrices[i] hold the same values that go into child i of root, so BareLoop works
  // by hand on the meshes that MeasureMeshes finds in the scene. The fixed seed repeats them from
  // run to run.
  Meshes() {
    std::mt19937 random(1);
    const auto any = [&] { return std::uniform_real_distribution<float>(-1, 1)(random); };
    std::vector<int> strip(VertexCount);
    // The strip counts in floats, not in vertices: vertex 2 starts at float 6.
    for (int i = 0; i < VertexCount; ++i) strip[i] = 3 * i;
    const float normal[] = {0, 0, 1};
    for (int i = 0; i < Count; ++i) {
      std::vector<float>& own = points.emplace_back(3 * VertexCount);
      std::ranges::generate(own, any);
      QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep(
          new QOR3DFaceGP(own.data(), 3 * VertexCount, normal, 3, nullptr, 0, strip.data(), 1, &VertexCount,
                          nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
          QORGraphicAttributeSet::FromRGBA(0xFF0000FF, QORTypeSkin));
      // The points lie in a cube from -1 to 1, whose corners are √3, about 1.73, from the origin,
      // so a radius of 1.8 holds them all.
      rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1.8f, 0));
      QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
      bag->SetMatrix(matrices.emplace_back(QORMathVectorf(any(), any(), any()), QORMathPointf()));
      bag->AddChild(*rep);
      root->AddChild(*bag);
    }
  }
  // Built on the first call and then shared. Both benchmarks call this ahead of their timed loops,
  // so the building is not measured.
  static const Meshes& Get() {
    static const Meshes meshes;
    return meshes;
  }

  QOR3DBagRep* root = QOR3DBagRep::CreateRep();
  std::vector<std::vector<float>> points;
  std::vector<QOR4x4Matrix> matrices;
};

void BareLoop(benchmark::State& state) {
  const Meshes& meshes = Meshes::Get();
  for (auto _ : state) {
    QORExtent extent;
    for (int i = 0; i < Meshes::Count; ++i) {
      for (int j = 0; j < Meshes::VertexCount; ++j)
        extent.Add(meshes.matrices[i] * QORMathPoint(&meshes.points[i][3 * j]));
    }
    // Nothing else reads the extent; without this the compiler could drop the loops that fill it.
    benchmark::DoNotOptimize(extent);
  }
}

void MeasureMeshes(benchmark::State& state) {
  const Meshes& meshes = Meshes::Get();
  const QORHolder<QORSupport> support(new QORSupport(800, 600, nullptr));
  for (auto _ : state) {
    // A new render for each iteration, so that no box is carried over from the one before; the
    // support is made once, outside the timing.
    Render render(*support, QORMathTransformation(), Render::BoxOnly, false);
    render.SetOptimizationMode(static_cast<int>(state.range(0)));
    meshes.root->Draw(render, 0);
    QORMathPoint min, max;
    if (FAILED(render.GetBoundingBox(min, max))) state.SkipWithError("no box");
  }
}

}  // namespace

BENCHMARK(BareLoop)->UseRealTime()->Unit(benchmark::kMillisecond);
// Each Arg is a run of its own and reaches MeasureMeshes as state.range(0).
BENCHMARK(MeasureMeshes)
    ->ArgName("mode")
    ->Arg(Render::OnePass)
    ->Arg(Render::Automatic)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
