// Changes of how a part or a bag looks.

#include "Scene.h"

namespace {

const Changes changes = {
    {"look",
     [](Scene::Node& node, Dice& dice, Scene&) {
       QORGraphicAttributeSet look = node.rep->GetRepGAS();
       const uint32_t color = dice.Color("color");
       look.SetColorRGBA(color >> 24, color >> 16 & 255, color >> 8 & 255, 255);
       if (dice.Chance("clear", 4)) look.SetTransparentMode(1);
       if (dice.Chance("dashed", 4)) look.SetLineType(2 + dice.Below("dashes", 5));
       if (dice.Chance("thick", 4)) look.SetThickness(3);
       node.rep->SetGraphicAttributeSet(look);
     }},
    {"impose",
     [](Scene::Node& node, Dice& dice, Scene&) {
       node.rep->SetInheritanceMode(dice.One<unsigned>("what", {{"color", QORInheritColor},
                                                                {"alpha", QORInheritAlpha},
                                                                {"assemblyColor", QORInheritASMColor},
                                                                {"thickness", QORInheritThickness},
                                                                {"lineType", QORInheritLineType}}));
     }},
    {"hide", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetShowMode(1, 0); }},
    {"highlight", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetHighlightMode(1, 0); }},
    {"lowlight", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetLowlightMode(1); }},
};

}  // namespace
