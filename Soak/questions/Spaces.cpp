// The hidden space shows what the shown one does once everything is turned round.

#include "Question.h"
#include "support/Roads.h"

namespace {

// Shows what is hidden or lies below it, and hides the rest.
void TurnRound(QORRep& rep, bool isBelowHidden) {
  const bool wasHidden = rep.IsHidden(), isShown = isBelowHidden || wasHidden;
  if (QORSysDynamicCast<QOR3DBagRep>(&rep)) {
    for (QORRep* const child : *rep.GetChildren()) TurnRound(*child, isShown);
    if (wasHidden) rep.SetShowMode(0, 0);
  } else if (wasHidden == isShown) {
    rep.SetShowMode(!isShown, 0);
  }
}

const Question spaces("spaces", [](const Calls& calls) {
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Scene scene(calls), turned(calls);
    for (Scene* const each : {&scene, &turned}) Take(each->stage, road);
    scene.stage.Draw();
    scene.stage.GetViewpoint().SetShowSpace(0);
    scene.stage.Draw();
    TurnRound(turned.GetRoot(), false);
    turned.stage.Draw();
    // Which of two lines or rims wins depends on how far both spaces reach.
    const Answer answer =
        Compare({"hidden", scene.stage.GetPixels()}, {"turnedRound", turned.stage.GetPixels()},
                std::string(" by ") + roadNames[road], 2);
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

}  // namespace
