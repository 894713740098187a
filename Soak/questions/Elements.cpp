// A window over all of the picture has something of each part that is seen among the visible elements, which
// are those that others could hide.

#include <map>
#include <set>

#include "Question.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingSubEltsNoOutsideRender.h"

namespace {

// The colours of parts by what others could hide of them, or by what they couldn't.
std::set<uint32_t> Select(Scene& scene, QORPickingSubEltsNoOutsideMode mode, bool isHidable = true) {
  constexpr float HalfWidth = Stage::Width / 2.f, HalfHeight = Stage::Height / 2.f;
  QORPickPathList hits;
  QORPickingSubEltsNoOutsideRender(scene.stage.GetSupport(), HalfWidth, HalfHeight, HalfWidth, HalfHeight,
                                   hits, mode)
      .Draw(scene.stage.GetSupport().GetListOfViewpoint(), 0, 0);
  std::set<uint32_t> colors;
  for (const QORPickPath* const hit : hits.GetPickPathList())
    if ((hit->GetZBuffer() != 0) == isHidable) colors.insert(Scene::GetColorOf(scene.FindPart(*hit)));
  return colors;
}

const Question elements("elements", [](const Calls& calls) {
  constexpr int Few = 20;  // pixels that another level of detail may not have
  Scene scene(calls);
  scene.ColorParts();
  scene.stage.Draw();
  std::set<uint32_t> perhapsOutside;  // faces are selected by their corners, and may have none in view
  const auto [left, top, right, bottom] = GetWindow(scene.stage);
  for (int x = left; x < right; ++x)
    for (const int y : {top, bottom - 1}) perhapsOutside.insert(scene.stage.At(x, y));
  for (int y = top; y < bottom; ++y)
    for (const int x : {left, right - 1}) perhapsOutside.insert(scene.stage.At(x, y));
  // What is painted over everything may hide all else of its part.
  const std::set<uint32_t> overAll = Select(scene, QORSubEltsNoOutsideAll, false);
  std::map<uint32_t, int> pixels;
  for (int y = 2; y < Stage::Height - 2; ++y)
    for (int x = 2; x < Stage::Width - 2; ++x) ++pixels[GetPlainColor(scene.stage, x, y)];
  const std::set<uint32_t> all = Select(scene, QORSubEltsNoOutsideAll),
                           visible = Select(scene, QORSubEltsNoOutsideVisible);
  for (const auto& [place, node] : scene.GetNodes()) {
    const uint32_t color = Scene::GetColorOf(place);
    if (pixels.contains(color) && pixels[color] > Few && !perhapsOutside.contains(color) &&
        !overAll.contains(color) && all.contains(color) && !visible.contains(color))
      return Answer{"part " + std::to_string(place) + " is seen, but has no visible element",
                    {{"picture", scene.stage.GetPixels()}}};
  }
  return Answer();
});

}  // namespace
