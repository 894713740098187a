// The exact box of what is drawn ends where the picture does.

#include <algorithm>

#include "Math/QORMathTransformation.h"
#include "Question.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "geometry/QOR4x4Matrix.h"

namespace {

struct Range {
  void Add(int at) { low = std::min(low, at), high = std::max(high, at); }
  int low = 1000, high = -1;
};

// Takes away what is no larger than rounding may leave of a part: specks, and lines where it touches the cut.
void RemoveSpecks(Picture& shown) {
  Picture unseen = shown;
  for (int start = 0; start < std::ssize(shown); ++start) {
    std::vector<int> speck;
    const auto add = [&](int x, int y) {
      const int place = y * Stage::Width + x;
      if (x < 0 || x >= Stage::Width || y < 0 || y >= Stage::Height || unseen[place] == Nothing) return;
      unseen[place] = Nothing;
      speck.push_back(place);
    };
    add(start % Stage::Width, start / Stage::Width);
    for (size_t i = 0; i < speck.size(); ++i)
      for (int side = 0; side < 9; ++side)
        add(speck[i] % Stage::Width + side % 3 - 1, speck[i] / Stage::Width + side / 3 - 1);
    const auto isLit = [&](int place) { return place < std::ssize(shown) && shown[place] != Nothing; };
    const bool isThin = std::ranges::none_of(speck, [&](int place) {
      return isLit(place + 1) && isLit(place + Stage::Width) && isLit(place + Stage::Width + 1);
    });
    if (speck.size() > StrangeAtMost && !isThin) continue;
    for (const int place : speck) shown[place] = Nothing;
  }
}

const Question boxes("boxes", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  QORSupport& support = scene.stage.GetSupport();
  support.SetCullingPrecision(0);
  scene.stage.Draw();
  Picture shown = scene.stage.GetPixels();
  support.SetViewMode(QORViewPolygons, 1);  // shows faces from their rim
  scene.stage.Draw();
  std::ranges::transform(shown, scene.stage.GetPixels(), shown.begin(),
                         [](uint32_t a, uint32_t b) { return a != Nothing ? a : b; });
  const auto tell = [&](const std::string& difference) { return Answer{difference, {{"picture", shown}}}; };
  if (scene.stage.GetViewpoint().GetProjectionType() != QORProjectionParallel) return Answer();
  // Cuts leave slivers that no pixel shows, and specks of lines whose faces end beside them.
  const bool isCut = std::ranges::any_of(scene.GetWords(), [](const Scene::Word& word) {
    return word.text == "planes" || word.text == "sections" || word.text == "scissor" ||
           word.text == "viewcut";
  });
  if (isCut) RemoveSpecks(shown);
  Range x, y;
  for (int i = 0; i < Stage::Height * Stage::Width; ++i)
    if (shown[i] != Nothing) x.Add(i % Stage::Width), y.Add(i / Stage::Width);
  QORMathPoint min, max;
  // As the camera sees it, and along its axes: some things keep their size on the screen.
  const QOR4x4Matrix& camera = scene.stage.GetViewpoint().GetMatrix();
  const QORMathTransformation frame(camera * QORMathVector(1, 0, 0), camera * QORMathVector(0, 1, 0),
                                    camera * QORMathVector(0, 0, 1), {});
  QOR3DBoundingBoxRender render(support, frame, QOR3DBoundingBoxRender::BoxOnly, false);
  render.SetFiltersApply(1);
  render.SetEnable2DReps(1);
  render.Draw(support.GetListOfViewpoint(), 0, 0);
  const bool hasBox = SUCCEEDED(render.GetBoundingBox(min, max));
  if (std::ranges::count(shown, Nothing) >= std::ssize(shown) - StrangeAtMost) return Answer();
  if (!hasBox) return tell("there is no box");
  // In pixels. What lies beside the window may reach farther than the rest.
  double left = 1e9, right = -1e9, top = 1e9, bottom = -1e9;
  for (int corner = 0; corner < 8; ++corner) {
    const QORMathPoint point = frame * QORMathPoint(corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y,
                                                    corner & 4 ? max.z : min.z);
    QORMathPoint2D pixel;
    scene.stage.GetViewpoint().ComputePixelFromModel(point, pixel, Stage::Width, Stage::Height,
                                                     support.GetMMInSupportUnit(), support.GetRatioWH());
    left = std::min(left, pixel.x), right = std::max(right, pixel.x);
    top = std::min(top, pixel.y), bottom = std::max(bottom, pixel.y);
  }
  const Window window = GetWindow(scene.stage);
  const bool isWhole =
      !isCut && left > window.left && right < window.right && top > window.top && bottom < window.bottom;
  constexpr double Rim = 4;
  for (const double excess : {x.low - left, right - x.high, y.low - top, bottom - y.high})
    if (excess < -Rim || (isWhole && excess > Rim))
      return tell("the box ends " + std::to_string(excess) + " pixels outside of the picture");
  return Answer();
});

}  // namespace
