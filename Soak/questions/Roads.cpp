// Display lists, draw information and the engine show the same.

#include "support/Roads.h"

#include "Question.h"

namespace {

const Question roads("roads", [](const Calls& calls) {
  Scene scene(calls);
  Take(scene.stage, DisplayLists);
  scene.stage.Draw();
  const Picture expected = scene.stage.GetPixels();
  for (const Road road : {DrawInformation, Engine}) {
    Take(scene.stage, road);
    scene.stage.Draw();
    const Answer answer = Compare({"lists", expected}, {"other", scene.stage.GetPixels()},
                                  std::string(" by ") + roadNames[road]);
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

}  // namespace
