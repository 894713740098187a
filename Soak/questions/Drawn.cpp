// Without hidden lines there is a line where shaded parts end, and a part's lines show only where it is seen.

#include <optional>

#include "Question.h"
#include "picking/PickSupport.h"

namespace {

bool IsNear(const Picture& picture, int x, int y, int reach, auto&& isWanted) {
  for (int j = y - reach; j <= y + reach; ++j)
    for (int i = x - reach; i <= x + reach; ++i)
      if (isWanted(picture[j * Stage::Width + i])) return true;
  return false;
}

// Whether a pixel and its right neighbour lie in two areas, each as wide as a few pixels.
bool IsBorder(const Picture& faces, int x, int y) {
  const uint32_t left = faces[y * Stage::Width + x], right = faces[y * Stage::Width + x + 1];
  return left != right && !IsNear(faces, x - 2, y, 2, [&](uint32_t color) { return color != left; }) &&
         !IsNear(faces, x + 3, y, 2, [&](uint32_t color) { return color != right; });
}

// Whether two parts run through one another between a pixel and its right neighbour, which is no edge. One
// may be so steep there that only small steps tell it from a part that ends.
bool DoMeet(Stage& stage, int x, int y) {
  constexpr double Gap = 0.1;
  constexpr float Step = 1.f / 32, LeastStep = Step / 128;
  const auto hit = [&](float way) -> std::optional<QORMathPoint> {
    const Pick pick(stage.GetSupport(), static_cast<float>(x) + 0.5f + way, static_cast<float>(y) + 0.5f, 0);
    if (!pick.Best()) return {};
    return pick.Best()->GetGlobalIntersectionPoint();
  };
  std::optional<QORMathPoint> last = hit(0);
  for (float way = 0, step = Step; last && way < 1;) {
    const std::optional<QORMathPoint> next = hit(way + step);
    if (next && last->DistanceTo(*next) < Gap)
      way += step, step = Step, last = next;
    else if ((step /= 2) < LeastStep)
      return false;
  }
  return last.has_value();
}

const Question drawn("drawn", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  QORSupport& support = scene.stage.GetSupport();
  scene.stage.GetViewpoint().SetMain3DViewpoint(1);
  support.SetCullingPrecision(2);
  support.SetBackgroundColor(0.2f, 0, 0.3f);  // no part has this colour
  const auto draw = [&](int viewMode) {
    ShowAs(scene.stage, viewMode);
    scene.stage.Draw();
    return scene.stage.GetPixels();
  };
  const bool asksForBorders = !IsLeftOut("drawn", scene, {"borders"});
  // So little of a part may be seen that only its outline covers a pixel.
  const Picture lines = draw(QORViewHiddenLines), faces = draw(QORViewFaces),
                shaded = draw(QORViewFaces | QORViewEdges | QORViewOutlines);
  const uint32_t paper = lines[0];
  int missing = 0, extra = 0, part = 0;
  const Window window = GetWindow(scene.stage);
  for (int y = window.top + 5; y < window.bottom - 5; ++y)
    for (int x = window.left + 5; x < window.right - 5; ++x) {
      const int at = y * Stage::Width + x;
      if (asksForBorders && IsBorder(faces, x, y) &&
          !IsNear(lines, x, y, 2, [=](uint32_t color) { return color != paper; }) &&
          !DoMeet(scene.stage, x, y)) {
        ++missing;
        part = std::max(scene.FindPart(faces[at]), scene.FindPart(faces[at + 1]));
      }
      const uint32_t line = lines[at];
      // Where nobody gave lines a colour, they have none of a part. Less than a pixel of what is hidden may
      // show beside what hides it, or where both touch.
      const auto isOther = [&](uint32_t color) { return color != faces[at]; };
      if (scene.FindPart(line) && !IsNear(faces, x, y, 1, isOther) &&
          !IsNear(shaded, x, y, 3, [=](uint32_t color) { return color == line; }) &&
          ListAt(scene.stage, at).size() < 2)
        ++extra, part = scene.FindPart(line);
    }
  if (missing <= StrangeAtMost && extra <= StrangeAtMost) return Answer();
  return Answer{std::to_string(missing) + " borders have no line, and " + std::to_string(extra) +
                    " pixels show hidden lines, as of part " + std::to_string(part),
                {{"lines", lines}, {"shaded", shaded}}};
});

}  // namespace
