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
    const int strange = CountStrange(edited.stage.GetPixels(), fresh.stage.GetPixels());
    if (strange > StrangeAtMost)
      return Answer{std::to_string(strange) + " pixels differ by " + roadNames[road],
                    {{"edited", edited.stage.GetPixels()}, {"new", fresh.stage.GetPixels()}}};
  }
  return Answer();
});

}  // namespace
