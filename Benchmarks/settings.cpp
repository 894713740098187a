// What it costs to ask for a setting, as drawing does for every primitive, beside reading a global.
#include <benchmark/benchmark.h>

#include "settings/QORGeomVisuTessParamHelper.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORThicknessRepository.h"
#include "settings/QORVisualizationSettings.h"

namespace {

int global = 1;

// The floor for the other figures: the loop and one read.
void ReadGlobal(benchmark::State& state) {
  for (auto _ : state) {
    benchmark::DoNotOptimize(global);
  }
}
BENCHMARK(ReadGlobal);

void ReadGlobalByFunction(benchmark::State& state) {
  int (*get)() = [] { return global; };
  // Hides from the compiler where the pointer leads. Otherwise it could inline the call and
  // measure a plain read again.
  benchmark::DoNotOptimize(get);
  for (auto _ : state) benchmark::DoNotOptimize(get());
}
BENCHMARK(ReadGlobalByFunction);

void ReadSetting(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(QORGetAllZBufferElementMode());
}
BENCHMARK(ReadSetting);
// The same read from eight threads at once, beside the single one above: a lock or a counter
// written by each reader would show here as a higher time.
BENCHMARK(ReadSetting)->Threads(8);

void ReadColorSetting(benchmark::State& state) {
  unsigned red, green, blue;
  for (auto _ : state) {
    QORGetSelectedElementRGB(&red, &green, &blue);
    // The sum uses all three results, so none of them can be dropped as unread.
    benchmark::DoNotOptimize(red + green + blue);
  }
}
BENCHMARK(ReadColorSetting);

void ReadLineType(benchmark::State& state) {
  unsigned short pattern, ratio, type;
  for (auto _ : state) {
    // The results are summed for the same reason, and the last output is declined with a null
    // pointer.
    QORGetLinetype(4, &pattern, &ratio, &type, nullptr);
    benchmark::DoNotOptimize(pattern + ratio + type);
  }
}
BENCHMARK(ReadLineType);

void ReadThickness(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(QORGetPixelThickness(4, 0));
}
BENCHMARK(ReadThickness);

void ComputeAccuracy(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(QORGeomVisuTessParamHelper::GetComputed3DGeomAccuracy(10, 1));
}
BENCHMARK(ComputeAccuracy);

}  // namespace

BENCHMARK_MAIN();
