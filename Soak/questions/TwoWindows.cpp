// Two windows that show one scene, in other ways, disturb neither each other nor what edits change.

#include "Question.h"
#include "support/Roads.h"

namespace {

// The window shows the root of the scene itself, so edits made to the scene later appear in it
// too. The callers declare the scene first, so that the window is destroyed before it.
std::unique_ptr<Stage> OpenFromAside(const Scene& scene, Road road) {
  auto window = std::make_unique<Stage>(QORProjectionPerspective);
  window->GetSupport().SetCullingPrecision(2);
  window->GetViewpoint().Rotate({0, 0.6f, 0}, {});
  Take(*window, road);
  window->Add(&scene.GetRoot());
  return window;
}

const Question twoWindows("twoWindows", [](const Calls& all) {
  const Calls calls = LeaveOutKnown({"twoWindows", "edits"}, all);
  constexpr Road Roads[][2] = {{DisplayLists, Engine}, {Engine, DrawInformation}, {Engine, Engine}};
  for (const auto& [road, otherRoad] : Roads) {
    // The edited scene starts empty and gets the calls one by one, while the fresh one gets them
    // all at once.
    Scene edited({}), fresh(calls);
    const std::unique_ptr<Stage> other = OpenFromAside(edited, otherRoad);
    Take(edited.stage, road);
    for (const Call& call : calls) {
      edited.Play(call);
      edited.stage.Draw();
      other->Draw();
    }
    // Without any calls the loop draws nothing, so both windows need this frame to have a picture.
    edited.stage.Draw();
    other->Draw();
    Take(fresh.stage, road);
    fresh.stage.Draw();
    // A scene of its own, so that the expected picture of the second window comes from a root that
    // no other window shows.
    const Scene again(calls);
    const std::unique_ptr<Stage> freshOther = OpenFromAside(again, otherRoad);
    freshOther->Draw();
    for (const auto& [stage, expected] :
         {std::pair(&edited.stage, &fresh.stage), std::pair(other.get(), freshOther.get())}) {
      const Answer answer = Compare({"two", stage->GetPixels()}, {"alone", expected->GetPixels()},
                                    std::string(" in the ") + (stage == other.get() ? "second" : "first") +
                                        " window by " + roadNames[road] + " and " + roadNames[otherRoad]);
      if (!answer.difference.empty()) return answer;
    }
  }
  return Answer();
});

}  // namespace
