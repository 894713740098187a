// Threads that draw, pick and measure one scene get the same answers as one alone.

#include <thread>

#include "Question.h"
#include "picking/PickSupport.h"

namespace {

struct Seen {
  Picture picture;
  std::vector<int> hits;
  QORMathPoint min, max;
};

Seen Look(Stage& stage, QOR3DBagRep& root) {
  Seen seen;
  stage.Draw();
  seen.picture = stage.GetPixels();
  for (int y = 5; y < Stage::Height; y += 20)
    for (int x = 5; x < Stage::Width; x += 20)
      seen.hits.push_back(Pick(stage.GetSupport(), static_cast<float>(x), static_cast<float>(y), 2).Count());
  stage.MeasureBox(root, seen.min, seen.max);
  return seen;
}

const Question threads("threads", [](const Calls& calls) {
  constexpr int Count = 4;
  Scene scene(calls);
  std::vector<std::unique_ptr<Scene>> windows;
  for (int i = 0; i < Count; ++i) {
    windows.push_back(scene.OpenWindow());
    windows[i]->GetRoot().AddChild(scene.GetRoot());
  }
  std::vector<Seen> seen(Count);
  {
    std::vector<std::jthread> all;
    for (int i = 0; i < Count; ++i)
      all.emplace_back([&, i] { seen[i] = Look(windows[i]->stage, windows[i]->GetRoot()); });
  }
  const Seen expected = Look(windows[0]->stage, windows[0]->GetRoot());
  for (const Seen& each : seen) {
    const Answer answer = Compare({"later", expected.picture}, {"together", each.picture});
    if (!answer.difference.empty()) return answer;
    if (each.hits != expected.hits) return Answer{"picks differ", {{"picture", expected.picture}}};
    if (each.min != expected.min || each.max != expected.max)
      return Answer{"boxes differ", {{"picture", expected.picture}}};
  }
  return Answer();
});

}  // namespace
