// What is seen at a pixel is found by a cursor that snaps to what is near.

#include <algorithm>

#include "Question.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingNeighbourhoodRender.h"

namespace {

const Question near("near", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  QORSupport& support = scene.stage.GetSupport();
  scene.stage.Draw();
  support.SetCullingPrecision(0);  // such a cursor leaves out what is up to four times as large
  for (int y = 4; y < Stage::Height - 4; y += 9)
    for (int x = 4; x < Stage::Width - 4; x += 9) {
      const uint32_t shown = GetPlainColor(scene.stage, x, y);
      if (shown == 0 || shown == Nothing) continue;
      const float column = static_cast<float>(x) + 0.5f, row = static_cast<float>(y) + 0.5f;
      const auto isShown = [&](const QORPickPath* hit) {
        return Scene::GetColorOf(scene.FindPart(*hit)) == shown;
      };
      // Slivers that no pixel shows are for clicks to tell.
      const Pick click(support, column, row, 0);
      if (!click.Best() || !isShown(click.Best())) continue;
      QORPickPathList hits;
      QORPickingNeighbourhoodRender(support, column, row, 2, hits).Draw(support.GetListOfViewpoint(), 0, 0);
      if (std::ranges::any_of(hits.GetPickPathList(), isShown)) continue;
      return Answer{"part " + std::to_string(scene.FindPart(shown)) + " is seen at " + std::to_string(x) +
                        ", " + std::to_string(y) + ", but not found near there",
                    {{"picture", scene.stage.GetPixels()}}};
    }
  return Answer();
});

}  // namespace
