// What a host can set of a support and its camera.

#include "Scene.h"

namespace {

const States states = {
    {"viewmode",
     [](Stage& stage, Dice& dice) {
       QORSupport& support = stage.GetSupport();
       if (dice.Chance("noEdges", 2)) support.SetViewMode(QORViewEdges, 0);
       if (dice.Chance("outlines", 3)) support.SetViewMode(QORViewOutlines, 1);
       if (dice.Chance("materials", 3)) support.SetViewMode(QORViewMaterials, 1);
     }},
    {"precision",
     [](Stage& stage, Dice& dice) { stage.GetSupport().SetCullingPrecision(dice.Below("pixels", 6)); }},
    {"perspective",
     [](Stage& stage, Dice&) { stage.GetViewpoint().SetProjectionType(QORProjectionPerspective); }},
};

}  // namespace
