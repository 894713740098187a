// What is selected by a window lies in it.

#include <algorithm>
#include <set>

#include "Question.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingInsideRender.h"
#include "picking/QORPickingNoOutsideRender.h"

namespace {

constexpr int Left = 60, Right = 140, Top = 40, Bottom = 110;

// Turns the edges into a centre and half sizes, here 100, 75, 40 and 35. Gives the colours of the
// parts instead of their numbers, so that they can be looked up among the colours of pixels.
template <class Render>
std::set<uint32_t> Select(Scene& scene) {
  QORPickPathList hits;
  Render render(scene.stage.GetSupport(), (Left + Right) / 2.f, (Top + Bottom) / 2.f, (Right - Left) / 2.f,
                (Bottom - Top) / 2.f, hits);
  render.Draw(scene.stage.GetSupport().GetListOfViewpoint(), 0, 0);
  std::set<uint32_t> colors;
  for (const QORPickPath* const hit : hits.GetPickPathList())
    colors.insert(Scene::GetColorOf(scene.FindPart(*hit)));
  return colors;
}

const Question windows("windows", [](const Calls& calls) {
  Scene scene(calls);
  // Must come before the frame is drawn, because the pixels are traced back to parts by these
  // colours.
  scene.ColorParts();
  scene.stage.Draw();
  std::set<uint32_t> seenInside, seenOutside, perhapsOutside;
  for (int y = 2; y < Stage::Height - 2; ++y)
    for (int x = 2; x < Stage::Width - 2; ++x) {
      // Pixels within two of the edge count as neither: in x, 63 to 137 are inside, and those
      // below 58 or above 142 are outside. So rounding at the edge can't cause a complaint.
      const bool isInside = x > Left + 2 && x < Right - 2 && y > Top + 2 && y < Bottom - 2,
                 isOutside = x < Left - 2 || x > Right + 2 || y < Top - 2 || y > Bottom + 2;
      // Takes the colour as it is, and from the strip along the edge too. A part missing from this
      // set is seen nowhere but clearly inside.
      if (!isInside) perhapsOutside.insert(scene.stage.At(x, y));
      const uint32_t color = GetPlainColor(scene.stage, x, y);
      if (scene.FindPart(color) == 0) continue;
      if (isInside) seenInside.insert(color);
      if (isOutside) seenOutside.insert(color);
    }
  const auto tell = [&](uint32_t color, const char* what) {
    return Answer{"part " + std::to_string(scene.FindPart(color)) + what,
                  {{"picture", scene.stage.GetPixels()}}};
  };
  const std::set<uint32_t> touching = Select<QORPickingNoOutsideRender>(scene),
                           within = Select<QORPickingInsideRender>(scene);
  // A face whose corners lie outside isn't touched.
  for (const uint32_t color : seenInside)
    if (!touching.contains(color) && !perhapsOutside.contains(color))
      return tell(color, " is seen only in the window, and not selected");
  // What is selected as inside must not be seen outside, and must also be among what the wider
  // selection finds.
  for (const uint32_t color : within) {
    if (seenOutside.contains(color)) return tell(color, " is selected as inside, and seen outside");
    if (!touching.contains(color)) return tell(color, " is selected as inside, and shows nothing there");
  }
  // Nothing is seen outside, so nothing reaches there.
  if (!IsLeftOut("windows", scene, {"whole"}) &&
      std::ranges::all_of(perhapsOutside, [](uint32_t color) { return color == Nothing; }))
    for (const uint32_t color : seenInside)
      if (!within.contains(color))
        return tell(color, " is seen only in the window, and not selected as inside");
  return Answer();
});

}  // namespace
