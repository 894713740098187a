// Display lists, draw information and the engine show the same, whatever the user has chosen.

#include "support/Roads.h"

#include "Question.h"
#include "settings/QORVisualizationSettings.h"

namespace {

struct Choices {
  explicit Choices(uint32_t number) { Choose(number & 1, number >> 1 & 1, number >> 2 & 1); }
  ~Choices() { Choose(0, 0, 0); }

  static void Choose(int opaqueFaces, int borderEdges, int hiddenLines) {
    QORSetOpaqueFaces(opaqueFaces);
    QORSetBorderEdgesMode(borderEdges);
    QORSetAllZBufferElementMode(hiddenLines);
  }
};

const Question roads("roads", [](const Calls& calls) {
  const Choices choices(calls.empty() ? 0 : calls[0].number);
  Scene scene(calls);
  Take(scene.stage, DisplayLists);
  scene.stage.Draw();
  const Picture expected = scene.stage.GetPixels();
  for (const Road road : {DrawInformation, Engine}) {
    Take(scene.stage, road);
    scene.stage.Draw();
    Picture other = scene.stage.GetPixels();
    const std::string where = std::string(" by ") + roadNames[road];
    const Answer answer = CompareButContacts(scene, {"lists", expected}, {"other", other}, where);
    if (answer.difference.empty()) continue;
    if (road != Engine) return answer;
    // Of what is smaller than the culling precision it shows more, but not all.
    scene.stage.GetSupport().SetCullingPrecision(0);
    Take(scene.stage, road);  // the comparison has left it
    scene.stage.Draw();
    other = scene.stage.GetPixels();
    Take(scene.stage, DisplayLists);
    scene.stage.Draw();
    return CompareButContacts(scene, {"lists", scene.stage.GetPixels()}, {"other", other}, where);
  }
  return Answer();
});

}  // namespace
