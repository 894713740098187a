// Threads that draw one scene on any road, pick and measure it get the same answers as one alone.

#include <thread>

#include "Question.h"
#include "picking/PickSupport.h"
#include "support/Roads.h"

namespace {

struct Seen {
  Picture picture;
  std::vector<int> hits;
  QORMathPoint min, max;
};

Seen Look(Stage& stage, QOR3DBagRep& root, bool measuresFirst) {
  Seen seen;
  if (measuresFirst) stage.MeasureBox(root, seen.min, seen.max);
  stage.Draw();
  seen.picture = stage.GetPixels();
  for (int y = 5; y < Stage::Height; y += 20)
    for (int x = 5; x < Stage::Width; x += 20)
      seen.hits.push_back(Pick(stage.GetSupport(), static_cast<float>(x), static_cast<float>(y), 2).Count());
  if (!measuresFirst) stage.MeasureBox(root, seen.min, seen.max);
  return seen;
}

const Question threads("threads", [](const Calls& calls) {
  const Road roads[] = {DisplayLists, DisplayLists, DrawInformation, Engine};
  Scene scene(calls);
  std::vector<std::unique_ptr<Scene>> windows;
  for (const Road road : roads) {
    windows.push_back(scene.OpenWindow());
    windows.back()->GetRoot().AddChild(scene.GetRoot());
    Take(windows.back()->stage, road);
  }
  // The others compute what this one doesn't show, or it computes alone.
  QORSupport& other = windows[1]->stage.GetSupport();
  other.SetViewMode(QORViewMaterials, !other.ViewMode(QORViewMaterials));
  std::vector<Seen> seen(windows.size());
  {
    std::vector<std::jthread> all;
    for (size_t i = 0; i < windows.size(); ++i)
      all.emplace_back([&, i] { seen[i] = Look(windows[i]->stage, windows[i]->GetRoot(), i == 0); });
  }
  for (size_t i = 0; i < windows.size(); ++i) {
    const Seen expected = Look(windows[i]->stage, windows[i]->GetRoot(), false);
    const std::string road = std::string(" by ") + roadNames[roads[i]];
    const Answer answer = Compare({"later", expected.picture}, {"together", seen[i].picture}, road);
    if (!answer.difference.empty()) return answer;
    if (seen[i].hits != expected.hits) return Answer{"picks differ" + road, {{"picture", expected.picture}}};
    if (seen[i].min != expected.min || seen[i].max != expected.max)
      return Answer{"boxes differ" + road, {{"picture", expected.picture}}};
  }
  return Answer();
});

}  // namespace
