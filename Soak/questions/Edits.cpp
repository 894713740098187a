// A window that has shown each edit shows what a new one does, and so do clicks and boxes that were asked for
// after each edit.

#include <algorithm>
#include <functional>

#include "Question.h"
#include "picking/PickSupport.h"
#include "support/Roads.h"

namespace {

const Question edits("edits", [](const Calls& calls) {
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Scene edited({}), fresh(calls);
    Take(edited.stage, road);
    edited.stage.Draw();
    for (const Call& call : calls) {
      edited.Play(call);
      edited.stage.Draw();
    }
    Take(fresh.stage, road);
    fresh.stage.Draw();
    const Answer answer = Compare({"edited", edited.stage.GetPixels()}, {"new", fresh.stage.GetPixels()},
                                  std::string(" by ") + roadNames[road]);
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

// What clicks hit first, over the whole picture.
std::vector<QORMathPoint> Click(Scene& scene) {
  std::vector<QORMathPoint> hits;
  for (int y = 5; y < Stage::Height; y += 10)
    for (int x = 5; x < Stage::Width; x += 10) {
      const Pick pick(scene.stage.GetSupport(), static_cast<float>(x), static_cast<float>(y), 1);
      hits.push_back(pick.Best() ? pick.Best()->GetGlobalIntersectionPoint() : QORMathPoint());
    }
  return hits;
}

const Question editedClicks("editedClicks", [](const Calls& calls) {
  if (calls.empty()) return Answer();
  Scene edited({}), fresh(calls);
  std::vector<QORMathPoint> hits;
  QORMathPoint box[4];
  for (const Call& call : calls) {
    edited.Play(call);
    hits = Click(edited);
    edited.stage.MeasureBox(edited.GetRoot(), box[0], box[1]);
  }
  const std::vector<QORMathPoint> expected = Click(fresh);
  fresh.stage.MeasureBox(fresh.GetRoot(), box[2], box[3]);
  const auto differ = [](const QORMathPoint& a, const QORMathPoint& b) { return a.DistanceTo(b) > 0.01; };
  if (!std::ranges::equal(hits, expected, std::not_fn(differ)))
    return Answer{"clicks find something else", {}};
  if (differ(box[0], box[2]) || differ(box[1], box[3])) return Answer{"the box is another one", {}};
  return Answer();
});

}  // namespace
