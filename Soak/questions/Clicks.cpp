// The part that shows at a pixel is the one that a click answers.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Question.h"
#include "picking/PickSupport.h"

namespace {

// Whether the best hit has the colour, or one that lies so near to it that rounding decides. Clicks go
// through the caps of sections, to what these close, if anything is left of it.
bool Answers(const Scene& scene, const Pick& pick, uint32_t color) {
  const bool hasCaps = std::ranges::count(scene.GetWords(), "sections", &Scene::Word::text) != 0;
  const double near = hasCaps ? HUGE_VAL : 0.05;
  if (!pick.Best()) return color == Nothing || hasCaps;
  const QORMathPoint best = pick.Best()->GetGlobalIntersectionPoint();
  return std::ranges::any_of(pick.All(), [&](const QORPickPath* hit) {
    return Scene::GetColorOf(scene.FindPart(*hit)) == color &&
           best.DistanceTo(hit->GetGlobalIntersectionPoint()) < near;
  });
}

// What was passed over on the way must not show.
bool FindsAll(const Pick& pick, const PickBy<VisitingRender>& thorough) {
  return std::ranges::equal(pick.All(), thorough.All(), [](const QORPickPath* a, const QORPickPath* b) {
    const int size = a->Size();
    if (size != b->Size() || (*a)[size - 1] != (*b)[size - 1]) return false;
    return a->GetDeep() == b->GetDeep() && a->GetPriority() == b->GetPriority() &&
           a->GetGlobalIntersectionPoint() == b->GetGlobalIntersectionPoint();
  });
}

// Whether a ray at a corner or an edge of a mesh passes through the part, though those around it don't.
// Pixels are floats: at the outline a ray may run beside the corner, where others to that side miss the part
// as well.
bool PassesThrough(const Scene& scene, QORSupport& support, const QORPickPath& hit) {
  if (!hit.GetViewpoint() || !hit.GetViewpoint()->Is3D()) return false;
  auto& viewpoint = *static_cast<QOR3DViewpoint*>(hit.GetViewpoint());
  QORMathPoint2D pixel;
  viewpoint.ComputePixelFromModel(hit.GetGlobalIntersectionPoint(), pixel, Stage::Width, Stage::Height,
                                  support.GetMMInSupportUnit(), support.GetRatioWH());
  const auto finds = [&](double right, double down) {
    const Pick pick(support, static_cast<float>(pixel.x + right), static_cast<float>(pixel.y + down), 0);
    return std::ranges::any_of(
        pick.All(), [&](const QORPickPath* found) { return scene.FindPart(*found) == scene.FindPart(hit); });
  };
  if (finds(0, 0)) return false;
  constexpr double Beside = 0.02;
  constexpr int Directions = 90;
  for (int i = 0; i < Directions; ++i) {
    const double angle = 2 * std::numbers::pi * i / Directions;
    if (!finds(Beside * std::cos(angle), Beside * std::sin(angle))) return false;
  }
  return true;
}

const Question clicks("clicks", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  QORSupport& support = scene.stage.GetSupport();
  scene.stage.Draw();
  for (int y = 2; y < Stage::Height - 2; y += 6)
    for (int x = 2; x < Stage::Width - 2; x += 6) {
      if ((x + y) % 4 == 0) {
        const float column = static_cast<float>(x) + 0.5f, row = static_cast<float>(y) + 0.5f;
        const Pick pick(support, column, row, 1);
        if (!FindsAll(pick, {support, column, row, 1}))
          return Answer{"a click at " + std::to_string(x) + ", " + std::to_string(y) + " passes over a part",
                        {}};
        if (pick.Best() && PassesThrough(scene, support, *pick.Best()))
          return Answer{"an exact ray near " + std::to_string(x) + ", " + std::to_string(y) +
                            " passes through part " + std::to_string(scene.FindPart(*pick.Best())),
                        {}};
      }
      const uint32_t shown = GetPlainColor(scene.stage, x, y);
      const int part = scene.FindPart(shown);
      if (shown != Nothing && part == 0) continue;  // several, or mixed
      // Thick edges are found from beside them only, and slivers that no pixel shows lie on one line.
      const auto answers = [&](float right, float down, float halfSize) {
        const Pick pick(support, static_cast<float>(x) + right, static_cast<float>(y) + down, halfSize);
        return Answers(scene, pick, shown);
      };
      if (answers(0.5f, 0.5f, 0) || answers(0.5f, 0.5f, 1.5f) || answers(1.5f, 0.5f, 0) ||
          answers(0.5f, 1.5f, 0))
        continue;
      return Answer{"a click at " + std::to_string(x) + ", " + std::to_string(y) + " doesn't answer " +
                        (shown == Nothing ? "nothing" : "part " + std::to_string(part)),
                    {{"picture", scene.stage.GetPixels()}}};
    }
  return Answer();
});

}  // namespace
