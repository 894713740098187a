// What an observer of all features costs beside its scene: bodies that are each placed by a bag, in groups of
// a hundred. Read the counters, which are ratios within one run.
#include <benchmark/benchmark.h>
#include <chrono>

#include "TouchedMemory.h"
#include "geometry/QOR4x4Matrix.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Measures what an observer adds to a scene of placed bodies: registering it, the first update,
// one move, detaching, and places that come and go under its watch. The client counts the
// occurrences that it is told of. Changes to the scene reach it through CatchUp, which has the
// observer update itself and then dispatch, so the count is read only after that call. Observe
// divides most of its times by that of building or registering, while PlaceAndRemove reports
// nanoseconds for each place.
struct Client : IVisSGOccurrenceNotifier {
  using Observer = VisSGOccurrenceObserver;
  using Flags = VisSGOccurrenceModifiedFlags;
  void* OnOccurrenceCreated(Observer*, VisSGOccurrenceNode*, const Flags&) override {
    return ++count, nullptr;
  }
  void OnOccurrenceDeleted(Observer*, void*) override { --count; }
  void OnOccurrenceModified(Observer*, VisSGOccurrenceNode*, const Flags&, void*) override {}
  void OnResourcesModified(Observer*, VisSGFeatureType, unsigned, unsigned) override {}
  // The update comes first, so that the dispatch can deliver what it finds. Timed steps include
  // this call where the cost of notifying belongs to them.
  void CatchUp() {
    GetObserver()->UpdatePostProcess();
    GetObserver()->DispatchNotification(this);
  }
  int count = 0;
};

// A unit square of two triangles. The indices are offsets in floats: 0, 3, 6 are the first three
// corners.
QORSurfacicRep* MakeBody() {
  static const float vertices[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0},
                     normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
  static const int triangles[] = {0, 3, 6, 0, 6, 9};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  body->AddGeomFace(new QOR3DFaceGP(vertices, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                    nullptr, nullptr, 0, 0x15, nullptr, nullptr),
                    QORAllocateAttributes(QORGraphicAttributeSet(0xFD040430, 255)));
  return body;
}

double Seconds(auto&& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The second argument: one body in all places.
void Observe(benchmark::State& state) {
  const int leaves = static_cast<int>(state.range(0));
  for (auto _ : state) {
    // place outlives the building loop and then holds the last bag made, which the move below
    // needs.
    QOR3DBagRep *const root = QOR3DBagRep::CreateRep(), *group = nullptr, *place = nullptr;
    QORSurfacicRep* const shared = state.range(1) ? MakeBody() : nullptr;
    // Read after the root and the shared body exist, so neither counts as part of the scene's
    // growth.
    const double empty = GetTouchedMemory();
    const double building = Seconds([&] {
      for (int i = 0; i < leaves; ++i) {
        // Opens a new group at each hundredth leaf: 250 leaves make three groups, the last with
        // 50.
        if (i % 100 == 0) root->AddChildren(*(group = QOR3DBagRep::CreateRep()));
        group->AddChildren(*(place = QOR3DBagRep::CreateRep()));
        place->AddChild(shared ? shared : MakeBody());
        // Rows of a thousand: leaf 2345 goes to (345, 2, 1).
        place->SetMatrix(
            QOR4x4Matrix(QORMathVectorf(static_cast<float>(i % 1000), static_cast<float>(i / 1000), 1)));
      }
    });
    const double scene = GetTouchedMemory();

    Client client;
    VisSGOccurrenceObserver* const observer = VisSGOccurrenceObserver::CreateObserver(nullptr, false);
    observer->ListenToAllFeatures();
    client.SetObserver(observer, true);
    // Registering and the first update are timed apart, as the notifications are delivered only by
    // CatchUp.
    const double registering = Seconds([&] { observer->RegisterRootRep(*root); });
    const double firstUpdate = Seconds([&] { client.CatchUp(); });
    state.counters["occurrences"] = client.count;
    // Growth since the scene was complete, divided by the growth that the scene itself caused. A
    // scene of 400 MB and an observer of 100 MB give 0.25.
    state.counters["bytes/scene"] = (GetTouchedMemory() - scene) / (scene - empty);
    state.counters["register/build"] = registering / building;
    state.counters["bytes/leaf"] = (GetTouchedMemory() - scene) / leaves;
    state.counters["register_ns/leaf"] = 1e9 * registering / leaves;
    state.counters["update/build"] = firstUpdate / building;
    // Moves a single leaf to (0, 0, 5) and delivers the change, as a share of the time for
    // registering them all.
    state.counters["move/register"] =
        Seconds([&] { place->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, 5))), client.CatchUp(); }) /
        registering;
    // Comes last, because the measurements above need the observer attached.
    state.counters["leave/register"] =
        Seconds([&] { observer->DetachFromSceneGraph(), client.CatchUp(); }) / registering;
    // Only registering counts as the iteration's time. Building and taking apart stay out of it.
    state.SetIterationTime(registering);
    observer->Release();
    root->Destroy();
  }
}
// The arguments are the number of leaves and whether they share one body. Counters are assigned,
// not summed, so a single iteration is run.
BENCHMARK(Observe)
    ->Args({10'000, 0})
    ->Args({100'000, 0})
    ->Args({1'000'000, 0})
    ->Args({10'000, 1})
    ->Args({100'000, 1})
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

// One body is placed again and again while the observer watches, and each place is then removed.
void PlaceAndRemove(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  for (auto _ : state) {
    QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
    QORSurfacicRep* const body = MakeBody();
    std::vector<QOR3DBagRep*> places(count);
    Client client;
    VisSGOccurrenceObserver* const observer = VisSGOccurrenceObserver::CreateObserver(nullptr, false);
    observer->ListenToAllFeatures();
    client.SetObserver(observer, true);
    observer->RegisterRootRep(*root);
    const double adding = Seconds([&] {
      for (QOR3DBagRep*& place : places) {
        root->AddChild(place = QOR3DBagRep::CreateRep());
        place->AddChild(body);
      }
      // One call after all places are added, so their notifications arrive as one batch within the
      // measured time.
      client.CatchUp();
    });
    // Read before the removal, while all places still hang below the root.
    state.counters["occurrences"] = client.count;
    const double removing = Seconds([&] {
      for (QOR3DBagRep* const place : places) root->RemoveChild(place);
      client.CatchUp();
    });
    state.counters["add_ns/place"] = 1e9 * adding / count;
    state.counters["remove_ns/place"] = 1e9 * removing / count;
    state.SetIterationTime(adding + removing);
    observer->Release();
    // The places were taken out of the root, so destroying it no longer reaches them.
    for (QOR3DBagRep* const place : places) place->Destroy();
    root->Destroy();
  }
}
BENCHMARK(PlaceAndRemove)
    ->Arg(10'000)
    ->Arg(100'000)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
