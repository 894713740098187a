// Where a part is the only one that could be seen, it looks as it does without the others.

#include <ranges>

#include "Question.h"
#include "support/Roads.h"

namespace {

const Question alone("alone", [](const Calls& calls) {
  for (const Road road : {DisplayLists, Engine}) {
    Scene scene(calls);
    Take(scene.stage, road);
    scene.stage.GetSupport().SetBackgroundColor(0.2f, 0, 0.3f);  // no part has this colour
    scene.stage.Draw();
    const Picture together = scene.stage.GetPixels();
    std::vector<QOR3DRep*> parts;
    for (const auto& [place, node] : scene.GetNodes())
      if (node.holder && !node.GetTop().IsHidden()) parts.push_back(&node.GetTop());
    for (QOR3DRep* const part : parts) part->SetShowMode(1, 0);
    scene.stage.Draw();
    const Picture empty = scene.stage.GetPixels();
    std::vector<Picture> pictures;
    for (QOR3DRep* const part : parts) {
      part->SetShowMode(0, 0);
      scene.stage.Draw();
      pictures.push_back(scene.stage.GetPixels());
      part->SetShowMode(1, 0);
    }
    Picture expected = together;
    for (size_t i = 0; i < together.size(); ++i) {
      const auto shows = [&](const Picture& picture) { return picture[i] != empty[i]; };
      const auto count = std::ranges::count_if(pictures, shows);
      if (count == 0) expected[i] = empty[i];
      if (count == 1) expected[i] = (*std::ranges::find_if(pictures, shows))[i];
    }
    // Which of two lines or edge-on faces wins depends on how far the scene reaches.
    const Answer answer =
        Compare({"together", together}, {"alone", expected}, std::string(" by ") + roadNames[road], 2);
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

}  // namespace
