// Highlights of what was selected.

#include "Scene.h"
#include "graph/QORRepPath.h"
#include "reps/QORVizBasePathElementRep.h"

namespace {

const Changes changes = {
    // In one of its places.
    {"select",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       // A part may hang in several bags. The path settles which of these places is meant.
       const QORHolder<QORRepPath> path = scene.MakePath(node);
       if (dice.Chance("element", 3)) {
         int number = dice.Below("number", 8);
         list<int> elements;
         elements.AppendItem(&number);
         path->SetSubElementList(elements);
       }
       // The path is complete before the mark is made from it, so it doesn't matter when the mark
       // reads it.
       path->SetFurtive(dice.Chance("furtive", 5));
       auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
       mark->SetHighlightMode(1, 0);
       if (dice.Chance("slot", 5)) {
         // The slot goes along with the mode for several colours, so both are set together.
         mark->SetForMultiColorHighlight(1);
         mark->SetColorSlot(static_cast<QORColorPathElement::eSlot>(dice.Below("color", 10)));
       }
       scene.stage.GetViewpoint().AddRepForHighlight(mark);
       scene.marks.push_back(mark);
     }},
};

}  // namespace
