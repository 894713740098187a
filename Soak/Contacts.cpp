// Where parts touch or lie in one plane, as they do on a grid, any of them may show.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "Question.h"
#include "picking/PickSupport.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/Roads.h"

namespace {

// How far the pixels of the last frame lie from the eye, upper row first.
std::vector<double> MeasureDistances(Stage& stage) {
  QOR3DViewpoint& viewpoint = stage.GetViewpoint();
  QORSupport& support = stage.GetSupport();
  // As a frame does it, for itself: depths count between planes that follow what is shown.
  float formerNear, formerFar;
  viewpoint.GetModelNearAndFarPlanes(formerNear, formerFar);
  viewpoint.SetNearFar(Stage::Width, Stage::Height, support.GetMMInSupportUnit(), support.GetRatioWH());
  const double near = viewpoint.GetNearPlane(), far = viewpoint.GetFarPlane();
  viewpoint.SetModelNearAndFarPlanes(formerNear, formerFar);
  const bool isPerspective = viewpoint.GetProjectionType() == QORProjectionPerspective;
  const std::unique_ptr<float, decltype(&std::free)> depths(
      support.ReadZBuffer(0, 0, Stage::Width, Stage::Height), &std::free);
  std::vector<double> distances;
  for (int row = Stage::Height; row-- > 0;)
    for (int x = 0; x < Stage::Width; ++x) {
      const double depth = depths.get()[row * Stage::Width + x], way = depth * (far - near);
      distances.push_back(depth >= 1 ? HUGE_VAL : isPerspective ? near * far / (far - way) : near + way);
    }
  return distances;
}

// How much farther a surface may lie at the next pixel; 0 for a line.
double GetRise(const std::vector<double>& distances, size_t pixel) {
  double rise = 0;
  for (const size_t step : {1, Stage::Width}) {
    if (pixel < step || pixel + step >= distances.size()) continue;
    const double toNext = std::min(std::abs(distances[pixel - step] - distances[pixel]),
                                   std::abs(distances[pixel + step] - distances[pixel]));
    if (toNext < HUGE_VAL) rise = std::max(rise, toNext);
  }
  return rise;
}

// What a part shows without the others, in the same light.
struct Alone {
  Picture picture;
  std::vector<double> distances;
};
std::vector<Alone> ShowEachAlone(Scene& scene) {
  std::vector<QOR3DBagRep*> holders;
  for (const auto& [place, node] : scene.GetNodes())
    if (node.holder && !QORSysDynamicCast<QOR3DLightSourceRep>(node.rep)) holders.push_back(node.holder);
  const auto hide = [&](bool isHidden) {
    for (QOR3DBagRep* const holder : holders) holder->SetShowMode(isHidden, 0);
  };
  // Depths begin anew before what is on top, which hides nothing of this.
  QOR3DViewpoint& viewpoint = scene.stage.GetViewpoint();
  std::vector<QOR3DRep*> onTop;
  for (int i = 0; QORRep* const rep = viewpoint.GetOnTopRepList()[i]; ++i)
    onTop.push_back(static_cast<QOR3DRep*>(rep));
  for (QOR3DRep* const rep : onTop) viewpoint.RemoveOnTopRep(rep);
  std::vector<Alone> parts;
  Take(scene.stage, DisplayLists);
  for (QOR3DBagRep* const holder : holders) {
    hide(true);
    holder->SetShowMode(0, 0);
    scene.stage.Draw();
    parts.push_back({scene.stage.GetPixels(), MeasureDistances(scene.stage)});
  }
  hide(false);
  for (QOR3DRep* const rep : onTop) viewpoint.AddOnTopRep(rep);
  scene.stage.Draw();  // its picture shows them all again
  return parts;
}

}  // namespace

std::set<QORRep*> ListAt(Stage& stage, size_t pixel) {
  const Pick pick(stage.GetSupport(), static_cast<float>(pixel % Stage::Width) + 0.5f,
                  static_cast<float>(pixel / Stage::Width) + 0.5f, 1);
  constexpr double Near = 1. / Stage::PixelsPerUnit;
  std::set<QORRep*> reps;
  for (QORPickPath* const hit : pick.All())
    if (hit->GetGlobalIntersectionPoint().DistanceTo(pick.All()[0]->GetGlobalIntersectionPoint()) < Near)
      reps.insert(GetLeaf(*hit));
  return reps;
}

NamedPicture SettleContacts(Scene& scene, const NamedPicture& wanted, NamedPicture seen) {
  if (CountStrange(wanted.second, seen.second) <= StrangeAtMost) return seen;
  const std::vector<Alone> parts = ShowEachAlone(scene);
  if (parts.empty()) return seen;
  for (size_t i = 0; i < seen.second.size(); ++i) {
    if (wanted.second[i] == seen.second[i]) continue;
    const Alone& first =
        *std::ranges::min_element(parts, {}, [=](const Alone& part) { return part.distances[i]; });
    constexpr double Rounding = 1e-3;
    // Lines may lie a pixel beside their place, where a round part rises more steeply.
    const double end = first.distances[i] + Rounding + 2 * GetRise(first.distances, i);
    const auto touches = [&](const Alone& part) { return part.distances[i] < end; };
    if (std::ranges::count_if(parts, touches) > 1 && std::ranges::any_of(parts, [&](const Alone& part) {
          return touches(part) && ShowsNear(part.picture, static_cast<int>(i % Stage::Width),
                                            static_cast<int>(i / Stage::Width), seen.second[i]);
        }))
      seen.second[i] = wanted.second[i];
  }
  return seen;
}
