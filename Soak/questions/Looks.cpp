// Who has looked at a scene in other ways sees the same as before. These looks, and close ones with a cut and
// marks, are the pictures that scripts/compare.sh compares.

#include "Question.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORRepPath.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "support/Held.h"
#include "support/Roads.h"

namespace {

// Draws one scene in its given view mode, in five other looks and in the given mode again, and
// only the first and last of these pictures are compared. The scene is then cut and marked and
// drawn in the five looks once more. Those pictures are judged by nothing here, but are handed on
// in the answer under their names.
struct Look {
  const char* name;
  int viewMode;
  Road road = DisplayLists;
};
constexpr Look looks[] = {{"shaded", QORViewFaces | QORViewEdges},
                          {"outlined", QORViewFaces | QORViewOutlines | QORViewMaterials},
                          {"drawing", QORViewHiddenLines},
                          {"dashed", QORViewHiddenLines | QORViewHiddenEdges},
                          {"engine", QORViewFaces | QORViewEdges | QORViewMaterials, Engine}};

// All is in view then, and every other part marked.
void CutAndMark(Scene& scene) {
  QOR3DViewpoint& viewpoint = scene.stage.GetViewpoint();
  const QORSupport& support = scene.stage.GetSupport();
  viewpoint.Reframe(Stage::Width, Stage::Height, support.GetMMInSupportUnit(), support.GetRatioWH());
  // Read after Reframe, which may move the target: the cut has to go through the middle of the
  // view that is drawn.
  const QORMathPointf middle(viewpoint.GetTargetPosition());
  const float point[] = {middle.x, middle.y, middle.z}, normal[] = {1, 0.6f, -0.4f};
  const Held<QORVisClippingFilter> filter(
      QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, VisClipPlaneDesc::Capped));
  scene.GetNodes().at(0).FindFilterBag()->AddFilter(filter.get());
  for (const auto& [place, node] : scene.GetNodes()) {
    if (!node.holder || place % 2 != 0) continue;
    auto* const mark = new QORVizBasePathElementRep(scene.MakePath(node).get(), 1);
    mark->SetHighlightMode(1, 0);
    viewpoint.AddRepForHighlight(mark);
  }
}

const Question question("looks", [](const Calls& calls) {
  Answer answer;
  Scene scene(calls);
  Stage& stage = scene.stage;
  stage.GetSupport().SetBackgroundColor(0.8f, 0.85f, 0.9f);
  const auto draw = [&](const std::string& name, int viewMode, Road road) {
    // Road and view mode are both set for each picture, so none depends on the look before it.
    Take(stage, road);
    ShowAs(stage, viewMode);
    stage.Draw();
    answer.pictures.emplace_back(name, stage.GetPixels());
  };
  const int given = stage.GetSupport().GetViewMode();
  draw("given", given, DisplayLists);
  for (const Look& look : looks) draw(look.name, look.viewMode, look.road);
  draw("again", given, DisplayLists);
  // Has to come before the cut pictures are added, as back() is the one named "again" only until
  // then. CutAndMark also leaves its filter and marks in the scene.
  answer.difference =
      Compare(answer.pictures.front(), answer.pictures.back(), " after other looks").difference;
  CutAndMark(scene);
  for (const Look& look : looks) draw(std::string("cut-") + look.name, look.viewMode, look.road);
  return answer;
});

}  // namespace
