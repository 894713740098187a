// What the scene model costs on one bag of many parts. Names and metadata are held against a save and load
// without them; whatever visits all parts must grow with their number, not with its square. It fails when a
// limit is missed.
//   bench_scene [PARTS]     compares so many with ten times as many
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <unistd.h>

#include "BestTime.h"
#include "LeafScene.h"
#include "MeasureApart.h"
#include "System/QORHolder.h"
#include "System/QORUnicodeString.h"
#include "format/QORDescribeQmv.h"
#include "geometry/MultipleSort.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransaction.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSGVisuTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"

namespace {

// Leaves by _exit, which runs no destructors or exit handlers. That suits a forked process, which
// would otherwise run those of its parent, but text still buffered for stdout is lost.
void Check(bool isGood) {
  if (isGood) return;
  std::fprintf(stderr, "bench_scene: a step failed\n");
  _exit(1);
}

// The limit itself still passes. A ratio that is not a number, such as zero by zero, compares
// false and counts as missed.
bool Report(const char* what, double value, double limit) {
  std::printf("  %-50s %8.2f   (limit %g)%s\n", what, value, limit, value <= limit ? "" : "   MISSED");
  return value <= limit;
}

// Results are matched by index between runs, so a measurement must add the same steps in the same
// order each time. Names are kept as bare pointers and must outlive the list, as literals do.
struct Steps {
  void Add(const char* name, auto step) {
    const double start = ProcessorTime();
    step();
    all.emplace_back(name, ProcessorTime() - start);
  }
  std::vector<std::pair<const char*, double>> all;
};

// ---- One bag ----

struct Model : QORSceneGraph {
  Model() {
    QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
    AttachTo(root);
    // Gives back the reference from creation, which is right only once the scene graph has taken
    // the root.
    root->Release();
  }

  // All parts go in under one transaction with one commit, so the measured cost is that of a
  // batch.
  void Append(int count) {
    QORSGReadWriteTransaction* edit = nullptr;
    CreateReadWriteTransaction(edit);
    for (int i = 0; i < count; ++i) edit->AppendChildRep(LeafScene::MakeLeaf());
    Check(SUCCEEDED(edit->Commit()));
    CloseTransaction(edit);
  }

  void Annotate() {
    QORSGReadWriteTransaction* edit = nullptr;
    CreateReadWriteTransaction(edit);
    int number = 0;
    // Numbers start at 1, so the third part becomes "part 3" with the number "3" and the material
    // brass. Numbers thus differ from part to part, while the material has just two values.
    for (HRESULT moved = edit->MoveToChildRep(0); moved == S_OK; moved = edit->MoveToNextSibling()) {
      const std::string text = std::to_string(++number);
      edit->SetRepIndexID(("part " + text).c_str());
      edit->SetRepMetadata("number", text.c_str());
      edit->SetRepMetadata("material", number % 3 ? "steel" : "brass");
    }
    Check(SUCCEEDED(edit->Commit()));
    CloseTransaction(edit);
  }
};

// The loop ends on any result but S_OK and cannot tell a failed move from the last part. Comparing
// the count afterwards does.
void Walk(Model& model, int count, auto&& visit) {
  QORSGReadOnlyTransaction* cursor = nullptr;
  model.CreateReadOnlyTransaction(cursor);
  int found = 0;
  for (HRESULT moved = cursor->MoveToChildRep(0); moved == S_OK; moved = cursor->MoveToNextSibling(), ++found)
    visit(*cursor);
  Check(found == count);
  model.CloseTransaction(cursor);
}

Steps MeasureSteps(int count) {
  Steps steps;
  Model model;
  steps.Add("append and commit", [&] { model.Append(count); });
  // Not timed here, but needed: the steps below that ask for names, indexed reps and metadata
  // elements rely on it.
  model.Annotate();
  steps.Add("walk by MoveToNextSibling", [&] { Walk(model, count, [](auto&) {}); });

  // Sized beforehand, so that growing the vector is not charged to the step that fills it.
  std::vector<QORUnicodeString> ids(count);
  steps.Add("GetRepID of every rep", [&] {
    auto id = ids.begin();
    Walk(model, count, [&](auto& cursor) { Check(SUCCEEDED(cursor.GetRepID(*id++))); });
  });
  steps.Add("resolve every identifier", [&] {
    QORRep* rep = nullptr;
    for (const QORUnicodeString& id : ids) Check(SUCCEEDED(model.GetImpl()->GetElementFromID(id, rep)));
  });
  // Destroys the identifiers between two steps, where no clock runs.
  ids = {};
  steps.Add("GetRepIndexID of every rep", [&] {
    QORUnicodeString name;
    Walk(model, count, [&](auto& cursor) { Check(SUCCEEDED(cursor.GetRepIndexID(name))); });
  });
  // A lookup that counted from the first part would take count / 2 moves on average, about 5
  // billion in all for 100,000 parts, and so show up as growth with the square.
  steps.Add("GetIndexedRep at every position", [&] {
    for (int i = 0; i < count; ++i) Check(model.GetIndex()->GetIndexedRep(i));
  });
  steps.Add("GetElement at every position", [&] {
    for (int i = 0; i < count; ++i) Check(model.GetMetadataManager()->GetElement(i));
  });

  model.GetImpl()->SetDisplayed(1);
  QORSGVisuTransaction* visual = nullptr;
  model.CreateVisuTransaction(visual);
  // One leaf is registered over and over, so making leaves is not measured. The holder keeps it
  // until the transaction has been closed.
  const QORHolder<QOR3DCustomRep> shown(LeafScene::MakeLeaf());
  steps.Add("register actors", [&] {
    for (int i = 0; i < count; ++i) Check(visual->RegisterActor(shown.get()));
  });
  model.CloseTransaction(visual);
  return steps;
}

Steps MeasurePrimitives(int count) {
  Model model;
  const QORHolder<QOR3DCustomRep> leaf(LeafScene::MakeLeaf());
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  // The leaf's single primitive stands in the rep count times. Each entry needs a reference of its
  // own, which QORHold takes and release hands on.
  for (int i = 0; i < count; ++i) rep->AddGP(QORHold(leaf->GetGeomElement(0)).release(), LeafScene::Look);
  model.GetRootRep()->AddChild(rep);
  QORSGReadOnlyTransaction* cursor = nullptr;
  QORSGPrimitiveReadOnlyTransaction* primitive = nullptr;
  model.CreateReadOnlyTransaction(cursor);
  cursor->MoveToChildRep(0);
  Check(SUCCEEDED(cursor->CreatePrimitiveReadOnlyTransaction(primitive, 0)));
  Steps steps;
  steps.Add("walk over primitives by MoveToNextSibling", [&] {
    // Starts at 1 because the cursor was opened on primitive 0 and already stands on the first.
    int found = 1;
    while (primitive->MoveToNextSibling() == S_OK) ++found;
    Check(found == count);
  });
  // Closed before the cursor it was made from.
  cursor->ClosePrimitiveTransaction(primitive);
  model.CloseTransaction(cursor);
  return steps;
}

// ---- Sorts ----

// Pairs of numbers.
Steps MeasureSorts(int count) {
  constexpr const char* Names[][3] = {
      {"SingleSort, sorted", "MultipleSort, sorted", "MultipleSortOpt, sorted"},
      {"SingleSort, reversed", "MultipleSort, reversed", "MultipleSortOpt, reversed"},
      {"SingleSort, equal", "MultipleSort, equal", "MultipleSortOpt, equal"}};
  Steps steps;
  // Sorted, reversed and equal input are the classic cases in which a quicksort with a poor choice
  // of pivot falls to quadratic time.
  for (int order = 0; order < 3; ++order) {
    std::vector<float> given(2 * count);
    // Both numbers of a pair are alike. For a count of 3, sorted gives 0 0 1 1 2 2 and reversed
    // gives 3 3 2 2 1 1.
    for (int i = 0; i < 2 * count; ++i)
      given[i] = order == 2 ? 1.f : static_cast<float>(order == 0 ? i / 2 : count - i / 2);
    std::vector<int> map(2 * count);
    std::vector<float> values = given;
    steps.Add(Names[order][0], [&] { SingleSort(values.data(), 2 * count, map.data()); });
    // The sort before worked in place, so the next one needs the given order back.
    values = given;
    steps.Add(Names[order][1], [&] { MultipleSort(values.data(), 2, 2 * count, map.data()); });
    // This variant takes one pointer for each pair and the number of pairs, where MultipleSort
    // takes the floats themselves and their total.
    std::vector<float*> items;
    for (int i = 0; i < count; ++i) items.push_back(&given[2 * i]);
    steps.Add(Names[order][2], [&] { MultipleSortOpt(items.data(), 2, count, map.data()); });
  }
  return steps;
}

Steps MeasureBest(auto measure, int count) {
  constexpr int Passes = 3, MostSteps = 16;
  Steps best = measure(1);  // for the names
  for (auto& [name, time] : best.all) time = 1e18;
  for (int pass = 0; pass < Passes; ++pass) {
    // Each pass runs in a process of its own, so memory left by one does not favour the next. The
    // result is a plain array of fixed size, without pointers, which mean nothing in another
    // process.
    const auto times = MeasureApart([&] {
      std::array<double, MostSteps> result{};
      const Steps steps = measure(count);
      // MostSteps must not fall below the number of steps, or this writes past the array. The
      // longest list now is that of the sorts, with nine.
      for (size_t i = 0; i < steps.all.size(); ++i) result[i] = steps.all[i].second;
      return result;
    });
    Check(times.has_value());
    for (size_t i = 0; i < best.all.size(); ++i)
      best.all[i].second = std::min(best.all[i].second, (*times)[i]);
  }
  return best;
}

bool MeasureGrowth(int few) {
  // For ten times as many, linear work takes about 10 times as long, sorting from 100,000 to a
  // million about 12 times, and quadratic work 100 times. The limit lies between the last two.
  constexpr double Limit = 15;
  std::printf("Ten times %d, in times of these\n", few);
  // Text still buffered at a fork would be copied into the new process.
  std::fflush(stdout);
  bool isGood = true;
  for (const auto measure : {MeasureSteps, MeasurePrimitives, MeasureSorts}) {
    const Steps small = MeasureBest(measure, few), large = MeasureBest(measure, 10 * few);
    // The &= evaluates its right side even after a miss, so every step is still reported.
    for (size_t i = 0; i < small.all.size(); ++i)
      isGood &= Report(small.all[i].first, large.all[i].second / small.all[i].second, Limit);
  }
  return isGood;
}

// ---- Files ----

// In seconds, as the user waits.
double SaveAndLoad(Model& model) {
  const auto start = std::chrono::steady_clock::now();
  QORQMVSetting settings(QORQMVSetting::Usual);
  char* bytes = nullptr;
  unsigned size = 0;
  Check(SUCCEEDED(
      model.GetImpl()->SaveToQMV(bytes, size, settings, nullptr, QORDescribeQmv::GetCurrentVersion())));
  QORSceneGraph loaded;
  Check(SUCCEEDED(loaded.GetImpl()->LoadFromQMV(bytes, static_cast<int>(size))));
  // The clock stops before the buffer is freed and the loaded scene destroyed. SaveToQMV leaves
  // the buffer to its caller, to be freed with free.
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  std::free(bytes);
  return time.count();
}

bool MeasureFiles(int count) {
  constexpr int Passes = 3;
  constexpr double Limit = 4;
  Model plain, annotated;
  plain.Append(count);
  annotated.Append(count);
  annotated.Annotate();
  double without = 1e9, with = 1e9;
  // The two models take turns, so a slow spell of the machine is likely to hit both and not just
  // one side of the ratio.
  for (int pass = 0; pass < Passes; ++pass) {
    without = std::min(without, SaveAndLoad(plain));
    with = std::min(with, SaveAndLoad(annotated));
  }
  std::printf("%d parts with a name and two values each: saved and loaded in %.2f s\n", count, with);
  return Report("in times of the same without", with / without, Limit);
}

}  // namespace

int main(int argumentCount, char** arguments) {
  const int few = argumentCount > 1 ? std::atoi(arguments[1]) : 100000;
  bool isGood = MeasureGrowth(few);  // first: it forks
  isGood &= MeasureFiles(few);
  isGood &= MeasureFiles(10 * few);
  // Needed because _exit does not flush what printf has buffered.
  std::fflush(stdout);
  _exit(isGood ? 0 : 1);
}
