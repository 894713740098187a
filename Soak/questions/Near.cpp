// What is seen at a pixel, or a little beside it, is found by a cursor that snaps to what is near.

#include <algorithm>
#include <map>

#include "Question.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingNeighbourhoodRender.h"

namespace {

// The parts that are seen within five pixels, by their colours, each with a pixel.
std::map<uint32_t, size_t> LookAround(const Scene& scene, int x, int y) {
  constexpr int Near = 5, Reach = 3;  // such a cursor looks every five pixels, and steep faces begin one late
  std::map<uint32_t, size_t> colors;
  // The offsets form a disc: 3, 4 gives 25 and counts, 4, 4 gives 32 and doesn't. As emplace keeps
  // the first pixel of a colour, that one pixel later decides whether the colour is excused as a
  // contact.
  for (int j = -Near; j <= Near; ++j)
    for (int i = -Near; i <= Near; ++i)
      if (i * i + j * j <= Near * Near)
        colors.emplace(GetPlainColor(scene.stage, x + i, y + j, Reach), (y + j) * Stage::Width + x + i);
  // What belongs to no part can't be asked of the cursor.
  std::erase_if(colors, [&](const auto& seen) { return scene.FindPart(seen.first) == 0; });
  return colors;
}

// Only another point hides a point.
bool IsWronglyHidden(const QORPickPath& hit, const list<QORPickPath>& hits) {
  // A hit that isn't hidden is never wrong. A hidden one needs another hit of dimension below 0.5,
  // so a point, whose distance differs from its own by less than 1.5.
  constexpr float Near = 1.5f;
  QORVizPickPathHiddenMode mode;
  return hit.IsHidden(mode) && std::ranges::none_of(hits, [&](const QORPickPath* other) {
           return other != &hit && other->GetDimension() < 0.5f &&
                  std::abs(other->GetDistance() - hit.GetDistance()) < Near;
         });
}

// Where rounding may decide which of two is seen.
bool IsAlmostAt(const QORPickPath& a, const QORPickPath& b) {
  return a.GetGlobalIntersectionPoint().DistanceTo(b.GetGlobalIntersectionPoint()) < 0.05;
}

// Goes over the picture twice. A small cursor on a grid of 9 pixels must give the part that a
// click finds at the same place. A wide one on a grid of 16 must give each part seen around it,
// and may call nothing hidden without a point that hides it.
const Question near("near", [](const Calls& calls) {
  const bool isFar =
      !calls.empty() && calls.front().number % 3 == 0;  // where floats are too coarse for pixels
  Scene scene(isFar ? LeaveOutKnown({"near", "elsewhere"}, calls) : calls);
  // Gives the colours by which a pixel is traced back to its part, so it has to come before the
  // frame is drawn.
  scene.ColorParts();
  if (isFar) TakeFarAway(scene, 2600000.1);
  QORSupport& support = scene.stage.GetSupport();
  scene.stage.Draw();
  // Of parts that lie in one plane, either may hide the other.
  const auto isContact = [&](size_t pixel) { return ListAt(scene.stage, pixel).size() > 1; };
  for (int y = 4; y < Stage::Height - 4; y += 9)
    for (int x = 4; x < Stage::Width - 4; x += 9) {
      const uint32_t shown = GetPlainColor(scene.stage, x, y);
      if (shown == 0 || shown == Nothing) continue;
      // The middle of the pixel: x = 4 gives column 4.5.
      const float column = static_cast<float>(x) + 0.5f, row = static_cast<float>(y) + 0.5f;
      const auto isShown = [&](const QORPickPath* hit) {
        return Scene::GetColorOf(scene.FindPart(*hit)) == shown;
      };
      // Slivers that no pixel shows are for clicks to tell.
      const Pick click(support, column, row, 0);
      // Where the click and the picture disagree there is nothing to hold the cursor to, so the
      // pixel is passed over.
      if (!click.Best() || !isShown(click.Best())) continue;
      QORPickPathList hits;
      QORPickingNeighbourhoodRender(support, column, row, 2, hits).Draw(support.GetListOfViewpoint(), 0, 0);
      // The search below takes the first hit that fits, so the closest have to lead the list.
      hits.SortGraphicAttributeSet(QORPickClosest);
      const list<QORPickPath>& found = hits.GetPickPathList();
      // The first face directly under the cursor, at distance 0, not one it merely snapped to.
      const auto first = std::ranges::find_if(found, [](const QORPickPath* hit) {
        return hit->GetZBuffer() && hit->GetDimension() >= 2 && hit->GetDistance() == 0;
      });
      // Only a face is held against a face: an edge or point found by the click has no such place
      // to compare. Two faces that meet within 0.05 may change places by rounding.
      const bool isFace = click.Best()->GetZBuffer() && click.Best()->GetDimension() >= 2;
      if (isFace && first != found.end() && !IsAlmostAt(**first, *click.Best()))
        return Answer{(isShown(*first) ? "another side of part " : "part ") +
                          std::to_string(scene.FindPart(**first)) + " is given at " + std::to_string(x) +
                          ", " + std::to_string(y) + ", where part " + std::to_string(scene.FindPart(shown)) +
                          " is seen",
                      {{"picture", scene.stage.GetPixels()}}};
      // It is enough that the part is among the hits, at whatever rank.
      if (std::ranges::any_of(found, isShown) || isContact(y * Stage::Width + x)) continue;
      return Answer{"part " + std::to_string(scene.FindPart(shown)) + " is seen at " + std::to_string(x) +
                        ", " + std::to_string(y) + ", but not found near there",
                    {{"picture", scene.stage.GetPixels()}}};
    }
  // The margin of 12 keeps the offsets of LookAround, up to 5 pixels, inside the picture.
  for (int y = 12; y < Stage::Height - 12; y += 16)
    for (int x = 12; x < Stage::Width - 12; x += 16) {
      QORPickPathList hits;
      QORPickingNeighbourhoodRender(support, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 8,
                                    hits)
          .Draw(support.GetListOfViewpoint(), 0, 0);
      if (std::ranges::any_of(hits.GetPickPathList(), [&](const QORPickPath* hit) {
            return IsWronglyHidden(*hit, hits.GetPickPathList());
          }))
        return Answer{"a point near " + std::to_string(x) + ", " + std::to_string(y) +
                          " is told as hidden, but not by a point",
                      {{"picture", scene.stage.GetPixels()}}};
      std::map<uint32_t, size_t> colors = LookAround(scene, x, y);
      if (colors.empty()) continue;
      // What was found is struck off, and what remains was seen but missed. With parts 2 and 5 in
      // sight and only 2 among the hits, the colour of 5 stays, and is reported unless its pixel
      // is a contact.
      for (const QORPickPath* const hit : hits.GetPickPathList())
        colors.erase(Scene::GetColorOf(scene.FindPart(*hit)));
      std::erase_if(colors, [&](const auto& seen) { return isContact(seen.second); });
      if (colors.empty()) continue;
      return Answer{"part " + std::to_string(scene.FindPart(colors.begin()->first)) + " is seen near " +
                        std::to_string(x) + ", " + std::to_string(y) + ", but not found",
                    {{"picture", scene.stage.GetPixels()}}};
    }
  return Answer();
});

}  // namespace
