// One part in many places: the time for each place to link and to unlink, which must not grow with their
// number.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <random>
#include <vector>

#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"

namespace {

enum Order { AsLinked, Reversed, Shuffled };

// Each place is a moved bag of its own; with a root, those lie in one bag.
void Share(benchmark::State& state, bool withRoot) {
  const size_t count = state.range(0);
  std::mt19937 random(1);
  for (auto _ : state) {
    state.PauseTiming();
    QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
    part->AddRef();
    QOR3DBagRep* const root = withRoot ? QOR3DBagRep::CreateRep() : nullptr;
    std::vector<QOR3DBagRep*> places(count);
    std::ranges::generate(places, [] { return QOR3DBagRep::CreateRep(); });
    state.ResumeTiming();
    for (QOR3DBagRep* const place : places) {
      place->AddChild(*part);
      if (root) root->AddChild(*place);
    }
    state.PauseTiming();
    if (state.range(1) == Reversed) std::ranges::reverse(places);
    if (state.range(1) == Shuffled) std::ranges::shuffle(places, random);
    state.ResumeTiming();
    for (QOR3DBagRep* const place : places) place->Destroy();
    state.PauseTiming();
    if (root) root->Destroy();
    part->Destroy();
    state.ResumeTiming();
  }
  state.counters["ns a place"] = benchmark::Counter(
      1e-9 * count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

}  // namespace

BENCHMARK_CAPTURE(Share, alone, false)
    ->ArgNames({"places", "order"})
    ->ArgsProduct({{20000, 200000}, {AsLinked, Reversed, Shuffled}})
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Share, in_one_bag, true)
    ->ArgNames({"places", "order"})
    ->ArgsProduct({{20000, 200000}, {AsLinked, Reversed, Shuffled}})
    ->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
