// What the camera does to the whole scene.

#include <algorithm>

#include "Question.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DBagRep.h"
#include "support/Roads.h"

namespace {

// Rounding decides which of two lines wins, but not whether there is one.
Answer CompareButTies(const NamedPicture& a, const NamedPicture& b, const std::string& where = "") {
  const auto light = [](NamedPicture picture) {
    for (uint32_t& pixel : picture.second)
      if (pixel != Paper) pixel = 0xFFFFFFFF;
    return picture;
  };
  const Answer lines = Compare(light(a), light(b), where);
  return lines.difference.empty() ? Compare(a, b, where, 2) : lines;
}

// A scale of the world shows what a bag shows that scales the scene.
const Question worldScale("worldScale", [](const Calls& calls) {
  const double size = 0.05 * static_cast<double>(1 + (calls.empty() ? 0 : calls.front().number % 40)),
               height = calls.size() % 2 ? size : 2 * size;
  Scene byCamera(calls), byBag(calls);
  QOR3DBagRep& root = byBag.GetRoot();
  for (Scene* const scene : {&byCamera, &byBag}) {
    SetPaper(scene->stage);
    scene->stage.GetViewpoint().SetMain3DViewpoint(1);
  }
  byCamera.stage.GetViewpoint().SetWorldScale({size, size, height});
  byBag.stage.GetViewpoint().SetWorldScale({1, 1, 1});
  const QOR4x4Matrix scaling(QORMathVector(size, 0, 0), QORMathVector(0, size, 0),
                             QORMathVector(0, 0, height), QORMathVector());
  root.SetMatrix(root.GetMatrix() ? *root.GetMatrix() * scaling : scaling);
  byBag.stage.GetViewpoint().GetBagOnTop()->SetMatrix(scaling);
  for (Scene* const scene : {&byCamera, &byBag}) scene->stage.Draw();
  const NamedPicture expected = {"bag", byBag.stage.GetPixels()};
  return CompareButTies(expected, SettleContacts(byBag, expected, {"camera", byCamera.stage.GetPixels()}),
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

Road ChooseRoad(const Calls& calls) {
  return static_cast<Road>(calls.empty() ? 0 : calls.front().number % 3);
}

// Where a scene lies in the world doesn't matter, as long as the camera goes along.
const Question elsewhere("elsewhere", [](const Calls& calls) {
  Scene here(calls), there(calls);
  TakeFarAway(there, calls.size() % 2 ? 1 << 14 : 1 << 20);
  for (Scene* const scene : {&here, &there}) {
    SetPaper(scene->stage);
    Take(scene->stage, ChooseRoad(calls));
    scene->stage.Draw();
  }
  const NamedPicture expected = {"here", here.stage.GetPixels()};
  return CompareButTies(expected, SettleContacts(here, expected, {"there", there.stage.GetPixels()}));
});

// Frames remember nothing of where the camera stood before.
const Question cameraMoved("cameraMoved", [](const Calls& calls) {
  Scene fresh(calls), used(calls);
  for (Scene* const scene : {&used, &fresh}) {
    QOR3DViewpoint& viewpoint = scene->stage.GetViewpoint();
    Take(scene->stage, ChooseRoad(calls));
    if (scene == &used) scene->stage.Draw();
    const uint32_t changes = calls.empty() ? 0 : calls.front().number / 3;
    viewpoint.SetAngle(viewpoint.GetAngle() / (changes & 1 ? 5 : 0.3f));
    if (changes & 2) viewpoint.Rotate({0.3f, 0.5f, 0.1f}, {0, 0, 0});
    if (changes & 4) viewpoint.SetProjectionType(QORProjectionPerspective);
    if (changes & 8) viewpoint.SetShowSpace(0);
    if (changes & 16) viewpoint.SetGLViewport(20, 10, 120, 100);
    if (changes & 32) {
      viewpoint.SetMain3DViewpoint(1);
      viewpoint.SetWorldScale({0.8, 0.8, 1.5});
    }
    scene->stage.Draw();
  }
  return Compare({"fresh", fresh.stage.GetPixels()}, {"used", used.stage.GetPixels()});
});

// A camera that moves sideways in a parallel view moves the picture, and nothing else.
const Question panned("panned", [](const Calls& calls) {
  constexpr int Right = 46, Down = 34;
  Picture pictures[2];
  Window window{};
  for (const int moves : {0, 1}) {
    Scene scene(calls);
    SetPaper(scene.stage);
    Stage& stage = scene.stage;
    QOR3DViewpoint& viewpoint = stage.GetViewpoint();
    viewpoint.SetProjectionType(QORProjectionParallel);
    viewpoint.SetEyePosition(viewpoint.GetEyePosition());  // ends an explicit frustum
    window = GetWindow(stage);
    const float ratio = stage.GetSupport().GetRatioWH();
    const auto getPoint = [&](int x, int y) {
      QORMathPoint near, far;
      viewpoint.ComputeModelFromPixel(static_cast<float>(window.left + x), static_cast<float>(window.top + y),
                                      near, far, Stage::Width, Stage::Height, 1, ratio);
      return near;
    };
    const QORMathVector way = getPoint(Right, Down) - getPoint(0, 0);
    viewpoint.SetEyePosition(viewpoint.GetEyePosition() + way * static_cast<double>(moves));
    Take(stage, ChooseRoad(calls));
    stage.Draw();
    pictures[moves] = stage.GetPixels();
  }
  // What both show, as the second one has it. Lines along the rim may lie beside it.
  Picture expected = pictures[1];
  for (int y = window.top + 1; y < window.bottom - Down; ++y)
    for (int x = window.left + 1; x < window.right - Right; ++x)
      expected[y * Stage::Width + x] = pictures[0][(y + Down) * Stage::Width + x + Right];
  return CompareButTies({"expected", expected}, {"moved", pictures[1]},
                        " once the camera has moved sideways");
});

}  // namespace
