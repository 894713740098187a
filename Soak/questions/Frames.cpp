// While nobody edits the scene, each frame shows the same.

#include "Question.h"
#include "support/Roads.h"

namespace {

// Draws each scene twice in a row by display lists, by draw information and by the engine, with no
// edit in between, and answers with the first road whose two pictures differ.
const Question frames("frames", [](const Calls& calls) {
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Scene scene(calls);
    Take(scene.stage, road);
    scene.stage.Draw();
    const Picture first = scene.stage.GetPixels();
    scene.stage.Draw();
    const Answer answer =
        Compare({"first", first}, {"second", scene.stage.GetPixels()}, std::string(" by ") + roadNames[road]);
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

}  // namespace
