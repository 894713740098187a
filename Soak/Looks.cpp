// Changes of how a part or a bag looks.

#include "Scene.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Changes a look in place. Callers read it from the part first and write it back afterwards, so
// what the dice leave out stays as it was.
void Edit(QORGraphicAttributeSet& look, Dice& dice) {
  const uint32_t color = dice.Color("color");
  // Either a number in the colour table or a direct colour. The latter is opaque, so only the
  // transparent mode below can make it clear.
  if (dice.Chance("ofTable", 4))
    look.SetColor(20);
  else
    look.SetColorRGBA(color >> 24, color >> 16 & 255, color >> 8 & 255, 255);
  if (dice.Chance("highlight", 6)) look.SetHighlightMode(1);
  if (dice.Chance("lowlight", 6)) look.SetLowlightMode(1);
  if (dice.Chance("hidden", 6)) look.SetShowMode(1);
  if (dice.Chance("clear", 6)) look.SetTransparentMode(1);
}

const Changes changes = {
    {"look",
     [](Scene::Node& node, Dice& dice, Scene&) {
       // A copy of the rep's own look, so earlier changes last. The rep sees the new one when it
       // is set at the end.
       QORGraphicAttributeSet look = node.rep->GetRepGAS();
       const uint32_t color = dice.Color("color");
       look.SetColorRGBA(color >> 24, color >> 16 & 255, color >> 8 & 255, 255);
       if (dice.Chance("clear", 4)) look.SetTransparentMode(1);
       // Below 5 are 0 to 4, which makes line types 2 to 6.
       if (dice.Chance("dashed", 4)) look.SetLineType(2 + dice.Below("dashes", 5));
       if (dice.Chance("thick", 4)) look.SetThickness(3);
       node.rep->SetGraphicAttributeSet(look);
     }},
    {"impose",
     [](Scene::Node& node, Dice& dice, Scene&) {
       // One attribute a time. The labels are also words that the known differences look for.
       node.rep->SetInheritanceMode(dice.One<unsigned>("what", {{"color", QORInheritColor},
                                                                {"alpha", QORInheritAlpha},
                                                                {"assemblyColor", QORInheritASMColor},
                                                                {"thickness", QORInheritThickness},
                                                                {"lineType", QORInheritLineType}}));
     }},
    // Of one face, edge or point; or of all plain edges.
    {"elementlook",
     [](Scene::Node& node, Dice& dice, Scene&) {
       QORGraphicAttributeSet look;
       // From 0 to 4, whether or not the part has such an element. If it hasn't, reading the look
       // fails and nothing is changed.
       const int element = dice.Below("element", 5);
       // Either cast gives null for a rep of another class, and a rep that is neither is left
       // alone.
       auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep);
       auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(node.rep);
       // The dice fall before the edges are counted. A body without edges may thus have "edges" in
       // its story and still go on to the single element below.
       if (body && dice.Chance("edges", 3) && body->GeomNumberOfEdges() != 0) {
         body->GetGeomEdgesAttribut(look);
         Edit(look, dice), body->SetGeomEdgesAttribut(look);
       } else if (body && SUCCEEDED(body->GetGraphicAttribut(element, look))) {
         Edit(look, dice), body->SetGraphicAttribut(element, look);
       } else if (custom && SUCCEEDED(custom->GetAttribut(element, look))) {
         Edit(look, dice), custom->SetAttribut(element, look);
       }
     }},
    {"hide", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetShowMode(1, 0); }},
    // What stays as it is where a state puts the others behind it.
    {"infront", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetIn3DBackground(0); }},
    {"highlight", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetHighlightMode(1, 0); }},
    {"lowlight", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetLowlightMode(1); }},
};

}  // namespace
