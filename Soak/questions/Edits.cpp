// A window that has shown each edit shows what a new one does, and so do clicks and boxes that were asked for
// after each edit.

#include <algorithm>

#include "Question.h"
#include "support/Roads.h"

namespace {

// Only the last pictures are compared. The frames in between are there to fill whatever the window
// keeps from one edit to the next.
const Question edits("edits", [](const Calls& calls) {
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Scene edited({}), fresh(calls);
    Take(edited.stage, road);
    // Drawn while still empty, so that even the first call is an edit to a window already shown.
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

// Clicks and boxes after earlier calls are overwritten; asking for them gives later calls
// something to outdate. The first two corners are of the edited scene, the last two of the new
// one.
const Question editedClicks("editedClicks", [](const Calls& calls) {
  // Without a call, the edited scene's box would never be measured.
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
  if (!std::ranges::equal(hits, expected, AreClose)) return Answer{"clicks find something else", {}};
  if (!AreClose(box[0], box[2]) || !AreClose(box[1], box[3])) return Answer{"the box is another one", {}};
  return Answer();
});

}  // namespace
