// The exact box of what is drawn ends where the picture does, and the sphere holds it.

#include <algorithm>

#include "Question.h"

namespace {

struct Range {
  void Add(int at) { low = std::min(low, at), high = std::max(high, at); }
  int low = 1000, high = -1;
};

const Question boxes("boxes", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  scene.stage.GetSupport().SetViewMode(QORViewPolygons, 1);  // shows faces from their rim, too
  scene.stage.Draw();
  const auto tell = [&](const std::string& difference) {
    return Answer{difference, {{"picture", scene.stage.GetPixels()}}};
  };
  QORSupport& support = scene.stage.GetSupport();
  if (scene.stage.GetViewpoint().GetProjectionType() != QORProjectionParallel) return Answer();
  Range x, y;
  for (int i = 0; i < Stage::Height * Stage::Width; ++i)
    if (scene.stage.GetPixels()[i] != Nothing) x.Add(i % Stage::Width), y.Add(i / Stage::Width);
  QORMathPoint min, max;
  const bool hasBox = SUCCEEDED(scene.stage.MeasureBox(scene.GetRoot(), min, max));
  if (x.high < 0) return Answer();
  if (!hasBox) return tell("there is no box");
  // In pixels. What lies beside the window may reach farther than the rest.
  double left = 1e9, right = -1e9, top = 1e9, bottom = -1e9;
  for (int corner = 0; corner < 8; ++corner) {
    const QORMathPoint point(corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y,
                             corner & 4 ? max.z : min.z);
    QORMathPoint2D pixel;
    scene.stage.GetViewpoint().ComputePixelFromModel(point, pixel, Stage::Width, Stage::Height,
                                                     support.GetMMInSupportUnit(), support.GetRatioWH());
    left = std::min(left, pixel.x), right = std::max(right, pixel.x);
    top = std::min(top, pixel.y), bottom = std::max(bottom, pixel.y);
  }
  const Window window = GetWindow(scene.stage);
  const bool isWhole =
      left > window.left && right < window.right && top > window.top && bottom < window.bottom;
  constexpr double Rim = 4;
  for (const double excess : {x.low - left, right - x.high, y.low - top, bottom - y.high})
    if (excess < -Rim || (isWhole && excess > Rim))
      return tell("the box ends " + std::to_string(excess) + " pixels outside of the picture");
  return Answer();
});

}  // namespace
