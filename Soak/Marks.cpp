// Highlights of what was selected.

#include "Scene.h"
#include "graph/QORRepPath.h"
#include "reps/QORVizBasePathElementRep.h"
#include "support/Held.h"

namespace {

const Changes changes = {
    // In one of its places.
    {"select",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       std::vector<QORRep*> reps = {node.rep};
       while (reps.back() != &scene.GetRoot() && reps.back()->GetNbParents() > 0)
         reps.push_back(reps.back()->GetRepParents(0));
       const Held<QORRepPath> path(new QORRepPath);
       for (size_t i = reps.size(); i-- > 0;) path->AddRep(*reps[i], 1);
       if (dice.Chance("element", 3)) {
         int number = dice.Below("number", 8);
         list<int> elements;
         elements.AppendItem(&number);
         path->SetSubElementList(elements);
       }
       path->SetFurtive(dice.Chance("furtive", 5));
       auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
       mark->SetHighlightMode(1, 0);
       if (dice.Chance("slot", 5)) {
         mark->SetForMultiColorHighlight(1);
         mark->SetColorSlot(static_cast<QORColorPathElement::eSlot>(dice.Below("color", 10)));
       }
       scene.stage.GetViewpoint().AddRepForHighlight(mark);
       scene.marks.push_back(mark);
     }},
};

}  // namespace
