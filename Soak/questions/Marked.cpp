// What is highlighted, lowlighted or marked as selected changes the picture wherever it is seen, in each view
// mode.

#include <algorithm>

#include "Question.h"
#include "graph/QORRepPath.h"
#include "reps/QORVizBasePathElementRep.h"
#include "support/QORColorMap.h"

namespace {

constexpr std::pair<const char*, int> Views[] = {
    {"shaded", QORViewFaces | QORViewEdges},
    {"materials", QORViewFaces | QORViewEdges | QORViewMaterials},
    {"faces", QORViewFaces},
    {"edges", QORViewEdges},
    {"outlines", QORViewOutlines},
    {"polygons", QORViewPolygons},
    {"drawing", QORViewHiddenLines}};

int CountChanges(const Picture& a, const Picture& b) {
  int count = 0;
  for (size_t i = 0; i < a.size(); ++i) count += a[i] != b[i];
  return count;
}

// How much a part shows itself. Without it others may also be seen behind it, and change their places by a
// rounding. With a stage, pixels where parts touch don't count: there another one may show, too.
int CountSeen(const Picture& with, const Picture& without, Stage* stage = nullptr) {
  int count = 0;
  for (int y = 0; y < Stage::Height; ++y)
    for (int x = 0; x < Stage::Width; ++x) {
      const uint32_t color = with[y * Stage::Width + x];
      count += color != Paper && !ShowsNear(without, x, y, color) &&
               !(stage && ListAt(*stage, y * Stage::Width + x).size() > 1);
    }
  return count;
}

// Each draws a frame with the part marked, and takes the mark off again.
using Mark = void (*)(Scene& scene, const Scene::Node& part);
struct Way {
  const char* name;
  Mark draw;
  bool isOfEdges = false;  // of some parts
};
const Way ways[] = {{"highlight",
                     [](Scene& scene, const Scene::Node& part) {
                       part.rep->SetHighlightMode(1, 0);
                       scene.stage.Draw();
                       part.rep->SetHighlightMode(0, 0);
                     }},
                    {"lowlight",
                     [](Scene& scene, const Scene::Node& part) {
                       part.rep->SetLowlightMode(1);
                       scene.stage.Draw();
                       part.rep->SetLowlightMode(0);
                     }},
                    {"selection",
                     [](Scene& scene, const Scene::Node& part) {
                       auto* const mark = new QORVizBasePathElementRep(scene.MakePath(part).get(), 1);
                       mark->SetHighlightMode(1, 0);
                       scene.stage.GetViewpoint().AddRepForHighlight(mark);
                       scene.stage.Draw();
                       mark->Destroy();
                     },
                     true}};

const Question marked("marked", [](const Calls& calls) {
  constexpr int Few = 40;  // pixels of what is hardly seen
  Scene scene(calls);
  for (QORRep* const mark : scene.marks) mark->Destroy();
  scene.marks.clear();
  Stage& stage = scene.stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  // No part has these colours. Measuring grids are filled with the usual one of a lowlight.
  SetPaper(stage);
  stage.GetSupport().GetColorMap()->SetColor(QORColorHighlight, 0xC0, 0, 0xFF);
  stage.GetSupport().GetColorMap()->SetColor(QORColorLowlight, 0, 0x60, 0x70);
  for (const auto& [view, mode] : Views) {
    ShowAs(stage, mode);
    stage.Draw();
    const Picture before = stage.GetPixels();
    for (const auto& [place, part] : scene.GetNodes()) {
      const QORGraphicAttributeSet look = part.rep->GetRepGAS();
      if (!part.holder || part.rep->IsHidden() || look.GetHighlightMode() || look.GetLowlightMode()) continue;
      part.holder->SetShowMode(1, 0);
      stage.Draw();
      part.holder->SetShowMode(0, 0);
      const Picture without = stage.GetPixels();
      const int seen = CountSeen(before, without);
      if (seen < Few) continue;
      for (const Way& way : ways) {
        std::vector<std::string> words = {std::string("by=") + way.name, std::string("view=") + view,
                                          "part=" + GetKind(calls, place)};
        for (const Scene::Word& word : scene.GetWords())
          if (word.place == place && !word.choice.empty()) words.push_back("part=" + word.text);
        if (IsLeftOut("marked", scene, words)) continue;
        way.draw(scene, part);
        const int changed = CountChanges(before, stage.GetPixels());
        const auto isMissing = [&](int count) {
          return count >= Few && changed < (way.isOfEdges ? 1 : count / 20);
        };
        if (isMissing(seen) && isMissing(CountSeen(before, without, &stage)))
          return Answer{std::string("a ") + way.name + " changes " + std::to_string(changed) + " of " +
                            std::to_string(seen) + " pixels of part " + std::to_string(place) +
                            " in the view mode \"" + view + '"',
                        {{"before", before}, {"marked", stage.GetPixels()}, {"without", without}}};
      }
    }
  }
  return Answer();
});

}  // namespace
