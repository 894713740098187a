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
    const int strange = CountStrange(expected, scene.stage.GetPixels());
    if (strange > StrangeAtMost)
      return Answer{std::to_string(strange) + " pixels differ by " + roadNames[road],
                    {{"lists", expected}, {"other", scene.stage.GetPixels()}}};
  }
  return Answer();
});

}  // namespace
