// A window that has shown each edit shows what a new one does.

#include "Question.h"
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

}  // namespace
