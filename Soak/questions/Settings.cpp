// Once the user has chosen another setting, a window that is open shows what a new one does.

#include "Question.h"
#include "settings/QORVisualizationSettings.h"
#include "support/Roads.h"

namespace {

// For each of three roads, draws a scene under the old setting, changes one setting, and draws it
// again beside a second scene that hasn't been drawn before. Both pictures must agree. The number
// of the first call picks the setting, and Accuracy is the index of one in the list below, so it
// has to follow when that order changes.
constexpr size_t Accuracy = 1;  // some parts keep that of their making

// Each chooses something else, or again what it was.
constexpr void (*changes[])(bool) = {[](bool other) { QORSetBorderEdgesMode(other); },
                                     [](bool other) { QORSet3DFixedAccuracy(other ? 1.5f : 0.2f); },
                                     [](bool other) { QORSetAxisSystemLength(other ? 25 : 10); },
                                     [](bool other) {
                                       QORSetSelectedElementRGB(other ? 20u : 0xFFu, other ? 60u : 0x76u,
                                                                other ? 0xFFu : 0u);
                                     },
                                     [](bool other) { QORSetHiddenObjectsHighlightActivation(other); },
                                     [](bool other) { QORSetHiddenObjectsPreHighlightActivation(other); },
                                     [](bool other) { QORSetNoZBufferSelectionMode(other); },
                                     [](bool other) { QORSetAllZBufferElementMode(other); },
                                     [](bool other) { QORSetOpaqueFaces(other); }};

const Question settings("settings", [](const Calls& calls) {
  // Of nine changes, number 11 picks index 2, the length of axis systems.
  const size_t which = calls.empty() ? 0 : calls[0].number % std::size(changes);
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Scene open(calls);
    Take(open.stage, road);
    open.stage.Draw();
    // The late scene is normally made under the new setting. For the accuracy both are made under
    // the old one, and the change comes only before they are drawn.
    if (which != Accuracy) changes[which](true);
    Scene late(calls);
    Take(late.stage, road);
    changes[which](true);
    open.stage.Draw();
    late.stage.Draw();
    // Put back before the comparison can return, so that neither the next road nor another
    // question starts with the changed setting.
    changes[which](false);
    const Answer answer =
        Compare({"open", open.stage.GetPixels()}, {"late", late.stage.GetPixels()},
                " by " + std::string(roadNames[road]) + " with setting " + std::to_string(which));
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

}  // namespace
