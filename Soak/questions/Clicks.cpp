// The part that shows at a pixel is the one that a click answers.

#include <algorithm>

#include "Question.h"
#include "picking/PickSupport.h"
#include "reps/QOR3DBagRep.h"

namespace {

constexpr uint32_t Black = 0xFF;

// The colour that a pixel and those around it have, 0 for several.
uint32_t GetPlainColor(const Stage& stage, int x, int y) {
  const uint32_t color = stage.At(x, y);
  for (int i = -2; i <= 2; ++i)
    for (int j = -2; j <= 2; ++j)
      if (stage.At(x + i, y + j) != color) return 0;
  return color;
}

uint32_t GetShownColor(const Scene& scene, const QORPickPath& hit) {
  for (int i = 0; i < hit.Size(); ++i)
    for (const auto& [place, node] : scene.GetNodes())
      if (node.holder && node.holder == hit[i]) return Scene::GetColorOf(place);
  return Black;
}

// Whether the best hit has the colour, or one that lies so near to it that rounding decides.
bool Answers(const Scene& scene, const Pick& pick, uint32_t color) {
  constexpr double Near = 0.05;
  if (!pick.Best()) return color == Black;
  const QORMathPoint best = pick.Best()->GetGlobalIntersectionPoint();
  return std::ranges::any_of(pick.All(), [&](const QORPickPath* hit) {
    return GetShownColor(scene, *hit) == color && best.DistanceTo(hit->GetGlobalIntersectionPoint()) < Near;
  });
}

const Question clicks("clicks", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  QORSupport& support = scene.stage.GetSupport();
  support.DisableLighting(1);
  support.SetViewMode(QORViewMaterials | QORViewOutlines, 0);
  scene.stage.Draw();
  for (int y = 2; y < Stage::Height - 2; y += 6)
    for (int x = 2; x < Stage::Width - 2; x += 6) {
      const uint32_t shown = GetPlainColor(scene.stage, x, y);
      if (shown == 0) continue;
      // Thick edges are found from beside them only, and slivers not in the picture from there.
      const auto answers = [&](float halfSize) {
        const Pick pick(support, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, halfSize);
        return Answers(scene, pick, shown);
      };
      if (answers(0) || answers(1.5f)) continue;
      const auto& nodes = scene.GetNodes();
      const auto isShown = [&](const auto& node) { return Scene::GetColorOf(node.first) == shown; };
      const auto part = std::ranges::find_if(nodes, isShown);
      return Answer{"a click at " + std::to_string(x) + ", " + std::to_string(y) + " doesn't answer " +
                        (shown == Black ? "nothing" : "part " + std::to_string(part->first)),
                    {{"picture", scene.stage.GetPixels()}}};
    }
  return Answer();
});

}  // namespace
