// What the camera does to the whole scene.

#include <algorithm>

#include "Question.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DBagRep.h"

namespace {

// A scale of the world shows what a bag shows that scales the scene.
const Question worldScale("worldScale", [](const Calls& calls) {
  const double size = 0.05 * static_cast<double>(1 + (calls.empty() ? 0 : calls.front().number % 40)),
               height = calls.size() % 2 ? size : 2 * size;
  Scene byCamera(calls), byBag(calls);
  QOR3DBagRep& root = byBag.GetRoot();
  for (Scene* const scene : {&byCamera, &byBag}) scene->stage.GetViewpoint().SetMain3DViewpoint(1);
  byCamera.stage.GetViewpoint().SetWorldScale({size, size, height});
  byBag.stage.GetViewpoint().SetWorldScale({1, 1, 1});
  const QOR4x4Matrix scaling(QORMathVector(size, 0, 0), QORMathVector(0, size, 0),
                             QORMathVector(0, 0, height), QORMathVector());
  root.SetMatrix(root.GetMatrix() ? *root.GetMatrix() * scaling : scaling);
  byBag.stage.GetViewpoint().GetBagOnTop()->SetMatrix(scaling);
  for (Scene* const scene : {&byCamera, &byBag}) scene->stage.Draw();
  return Compare({"bag", byBag.stage.GetPixels()}, {"camera", byCamera.stage.GetPixels()},
                 " in a world scaled by " + std::to_string(size));
});

// After "fit all in" nothing reaches the rim of the window.
const Question framed("framed", [](const Calls& calls) {
  Scene scene(calls);
  Stage& stage = scene.stage;
  QORSupport& support = stage.GetSupport();
  stage.GetViewpoint().Reframe(Stage::Width, Stage::Height, support.GetMMInSupportUnit(),
                               support.GetRatioWH());
  stage.Draw();
  const Window window = GetWindow(stage);
  int atRim = 0;
  for (int y = window.top; y < window.bottom; ++y)
    for (int x = window.left; x < window.right; ++x)
      atRim += (x == window.left || x == window.right - 1 || y == window.top || y == window.bottom - 1) &&
               stage.At(x, y) != Nothing;
  return atRim == 0
             ? Answer()
             : Answer{std::to_string(atRim) + " pixels are lit at the rim", {{"picture", stage.GetPixels()}}};
});

}  // namespace
