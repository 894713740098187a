// Picks by identifier give the paths of clicks.

#include <algorithm>

#include "Question.h"
#include "picking/PickSupport.h"
#include "picking/QORVisuPickingRender.h"
#include "support/l_QORSupport.h"

namespace {

const Question identifiers("identifiers", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  QORSupport& support = scene.stage.GetSupport();
  scene.stage.GetViewpoint().SetMain3DViewpoint(1);
  support.GetLetter().ForceActivateOptimizedRendering(true);
  support.GetLetter().ActivateGPUPicking(true, {.fast = false});
  char anything;
  scene.GetRoot().SetManipulator(reinterpret_cast<QORManipulator*>(&anything));
  scene.stage.Draw();
  Answer answer;
  for (int y = 4; y < Stage::Height - 4 && answer.difference.empty(); y += 9)
    for (int x = 4; x < Stage::Width - 4 && answer.difference.empty(); x += 9) {
      const uint32_t shown = GetPlainColor(scene.stage, x, y);
      if (shown == 0 || shown == Nothing) continue;
      const auto column = static_cast<float>(x),
                 row = static_cast<float>(y);  // identifiers know no parts of pixels
      const Pick click(support, column, row, 1);
      QORPickPathList hits;
      QORVisuPickingRender(support, column, row, 1, 1, hits).Draw(support.GetListOfViewpoint(), 0, 0);
      hits.SortGraphicAttributeSet(QORPickNearest);
      const auto isShown = [&](const QORPickPath* hit) {
        return Scene::GetColorOf(scene.FindPart(*hit)) == shown;
      };
      const auto expected = std::ranges::find_if(click.All(), isShown),
                 found = std::ranges::find_if(hits.GetPickPathList(), isShown);
      if (expected == click.All().end()) continue;
      const bool isSame = found != hits.GetPickPathList().end() && (*found)->Size() == (*expected)->Size() &&
                          (*found)->GetCurrentSubElement() == (*expected)->GetCurrentSubElement();
      if (!isSame)
        answer = {"part " + std::to_string(scene.FindPart(**expected)) + " is picked otherwise at " +
                      std::to_string(x) + ", " + std::to_string(y),
                  {{"picture", scene.stage.GetPixels()}}};
    }
  scene.GetRoot().SetManipulator(nullptr);
  return answer;
});

}  // namespace
