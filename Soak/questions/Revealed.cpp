// An annotation that may show hidden parts, but names one in sight and changes nothing of it, is never seen.

#include "Annotations.h"
#include "Question.h"
#include "filters/QORVisFilter.h"
#include "reps/QOR3DFilterBagRep.h"
#include "support/Roads.h"

namespace {

// Adds an annotation with ForceShow for one part that is in sight already, and expects the same
// picture as before, by display lists and by the engine. A part is in sight when neither it nor
// anything above it is hidden, and each step up has a single parent until the root, which has
// none.
bool IsInSight(const Scene::Node& node) {
  QORRep* rep = node.rep;
  while (!rep->IsHidden() && rep->GetNbParents() == 1) rep = rep->GetRepParents(0);
  return !rep->IsHidden() && rep->GetNbParents() == 0;
}

const Question revealed("revealed", [](const Calls& calls) {
  for (const Road road : {DisplayLists, Engine}) {
    Scene scene(calls);
    Take(scene.stage, road);
    scene.stage.Draw();
    const Picture before = scene.stage.GetPixels();
    for (const auto& [place, node] : scene.GetNodes()) {
      if (!node.holder || !IsInSight(node)) continue;
      // Above all others.
      auto& bag = static_cast<QOR3DFilterBagRep&>(scene.GetRoot());
      // Held here so that they outlive EmptyFilters, and added again after the annotation, which
      // thus comes first.
      std::vector<QORHolder<QORVisFilter>> others;
      for (const auto& filter : bag.GetFilters()) others.push_back(QORHold(filter.get()));
      bag.EmptyFilters();
      AnnotatePart(bag, *node.rep, QORVisAnnotation::ForceShow, false);
      for (const auto& filter : others) bag.AddFilter(filter.get());
      scene.stage.Draw();
      const Answer answer = Compare({"before", before}, {"annotated", scene.stage.GetPixels()},
                                    std::string(" by ") + roadNames[road]);
      if (!answer.difference.empty()) return answer;
      // One part for each road is enough, as the annotation stays in the scene. The next road
      // makes a new one.
      break;
    }
  }
  return Answer();
});

}  // namespace
