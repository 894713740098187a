// Picks by identifier give the paths of clicks.

#include <algorithm>
#include <map>
#include <set>

#include "Question.h"
#include "picking/PickSupport.h"
#include "picking/QORVisuPickingRender.h"
#include "support/l_QORSupport.h"

namespace {

// Asks at a grid of pixels what lies there, once by a ray and once by drawn identifiers, and
// expects the same path, depth and element for the part whose colour is seen. Then it moves the
// camera and gathers the parts found by identifiers before and after the next frame. A part that
// is seen in this frame must have been found before it, too.
bool IsSameWay(const QORPickPath& a, const QORPickPath& b) {
  bool isSame = a.Size() == b.Size();
  for (int i = 0; isSame && i < a.Size(); ++i) isSame = a[i] == b[i];
  return isSame;
}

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
  const auto pick = [&](float column, float row, QORPickPathList& hits) {
    QORVisuPickingRender(support, column, row, 1, 1, hits).Draw(support.GetListOfViewpoint(), 0, 0);
    // Nearest first, so the search below finds the foremost hit of the seen part.
    hits.SortGraphicAttributeSet(QORPickNearest);
  };
  for (int y = 4; y < Stage::Height - 4 && answer.difference.empty(); y += 9)
    for (int x = 4; x < Stage::Width - 4 && answer.difference.empty(); x += 9) {
      const uint32_t shown = GetPlainColor(scene.stage, x, y);
      if (shown == 0 || shown == Nothing) continue;
      const auto column = static_cast<float>(x),
                 row = static_cast<float>(y);  // identifiers know no parts of pixels
      const Pick click(support, column, row, 1);
      QORPickPathList hits;
      pick(column, row, hits);
      const auto isShown = [&](const QORPickPath* hit) {
        return Scene::GetColorOf(scene.FindPart(*hit)) == shown;
      };
      const auto found = std::ranges::find_if(hits.GetPickPathList(), isShown);
      const auto isFound = [&](const QORPickPath* hit) {
        return found != hits.GetPickPathList().end() && IsSameWay(**found, *hit);
      };
      // Of a part that stands in several places, a ray hits all, and one is seen.
      auto expected = std::ranges::find_if(click.All(), isFound);
      // No hit of the ray goes the way of the identifiers, or these missed the seen part. The
      // ray's first hit on that part then serves for the message, and the comparison below fails.
      if (expected == click.All().end()) expected = std::ranges::find_if(click.All(), isShown);
      // The ray doesn't meet the seen part either, so there is nothing to compare with.
      if (expected == click.All().end()) continue;
      // Where elements of one part lie in each other, either may come first.
      const bool isSame = isFound(*expected) && std::ranges::any_of(click.All(), [&](const QORPickPath* hit) {
                            // Asked first, as it is false when the identifiers found nothing, and
                            // only then may the found hit be read below.
                            return isFound(hit) && hit->GetDeep() == (*expected)->GetDeep() &&
                                   hit->GetCurrentSubElement() == (*found)->GetCurrentSubElement();
                          });
      if (!isSame)
        answer = {"part " + std::to_string(scene.FindPart(**expected)) + " is picked otherwise at " +
                      std::to_string(x) + ", " + std::to_string(y),
                  {{"picture", scene.stage.GetPixels()}}};
    }
  // The camera moves, and a cursor looks for parts before the next frame.
  QOR3DViewpoint& viewpoint = scene.stage.GetViewpoint();
  viewpoint.SetEyePosition(viewpoint.GetEyePosition() + QORMathVector(0.4, 0.2, 0));
  const auto findAll = [&] {
    std::map<std::pair<int, int>, std::set<int>> parts;
    for (int y = 4; y < Stage::Height - 4; y += 18)
      for (int x = 4; x < Stage::Width - 4; x += 18) {
        QORPickPathList hits;
        pick(static_cast<float>(x), static_cast<float>(y), hits);
        for (const QORPickPath* const hit : hits.GetPickPathList())
          parts[{x, y}].insert(scene.FindPart(*hit));
      }
    return parts;
  };
  // Must be gathered before the next draw, which would bring the identifiers up to date with the
  // moved camera.
  auto before = answer.difference.empty() ? findAll() : std::map<std::pair<int, int>, std::set<int>>();
  scene.stage.Draw();
  // After an earlier difference this runs over an empty map, and that answer stays.
  for (const auto& [place, parts] : answer.difference.empty() ? findAll() : before) {
    const int part = scene.FindPart(GetPlainColor(scene.stage, place.first, place.second));
    // A part that identifiers miss both before and after the frame isn't reported here.
    if (part != 0 && parts.contains(part) && !before[place].contains(part))
      answer = {"part " + std::to_string(part) + " is picked only once a frame has come", {}};
  }
  // The pointer leads to a local variable, so the root must drop it before this function ends;
  // that is why differences end the loops and don't return at once.
  scene.GetRoot().SetManipulator(nullptr);
  return answer;
});

}  // namespace
