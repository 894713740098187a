// One culling pass over parts that are each moved by a matrix of their own: a face of two triangles, groups
// of a hundred. All are in view.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <new>

#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "culling/QORPooledDisplayList.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr QORGraphicAttributeSet PartAttributes(0xFD040430, 255);
constexpr int GroupSize = 100;

QOR3DCustomRep* MakePart() {
  static const float vertices[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  static const int triangles[] = {0, 3, 6, 0, 6, 9};
  QOR3DFaceGP* const face = new QOR3DFaceGP(vertices, 12, normal, 3, triangles, 2, nullptr, 0, nullptr,
                                            nullptr, 0, nullptr, nullptr, 0, 5, nullptr, nullptr);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep(face, PartAttributes);
  rep->SetGraphicAttributeSet(PartAttributes);
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0.5f, 0.5f, 0), 0.71f));
  return rep;
}

// A square of parts.
QOR3DBagRep* MakeScene(int parts, int width) {
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  QOR3DBagRep* group = nullptr;
  for (int i = 0; i < parts; ++i) {
    if (i % GroupSize == 0) {
      group = QOR3DBagRep::CreateRep();
      scene->AddChildren(*group);
    }
    QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
    place->AddChild(*MakePart());
    place->SetMatrix(QOR4x4Matrix(QORMathVectorf(2.f * (i % width), 2.f * (i / width), 0)));
    group->AddChildren(*place);
    if (i % GroupSize == GroupSize - 1) group->SetInvalid();
  }
  scene->SetInvalid();
  return scene;
}

void Cull(benchmark::State& state) {
  const int parts = static_cast<int>(state.range(0));
  int width = 1;
  while (width * width < parts) ++width;
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  QOR3DBagRep* const scene = MakeScene(parts, width);
  QORSupport* const support = new QORSupport(1000, 1000, nullptr);
  support->SetCullingPrecision(0);
  const float size = 2.f * width;
  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
  viewpoint->AddRep(scene);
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
  for (auto _ : state) cull();

  QORPooledDisplayList& displayList = *viewpoint->GetFilledDisplayList()[0];
  int faces = 0;
  for (int i = 0; i < displayList.GetNbElem(QORVizVolumes); ++i) {
    faces += *displayList.GetTypes(QORVizVolumes, i) == QORDLOpcode::Face3D;
  }
  if (faces != parts) state.SkipWithError("parts are missing");
  state.counters["ns/part"] = benchmark::Counter(
      parts * 1e-9, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
  // The process ends here: taking the scene apart would take longer than the measurement.
}
BENCHMARK(Cull)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
