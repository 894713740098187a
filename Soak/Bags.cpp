// Classes of bags.

#include "Scene.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DPLMBagRep.h"

namespace {

const Bags bags = {
    {"bag", [](Dice&) { return QOR3DBagRep::CreateRep(); }},
    {"filterbag", [](Dice&) -> QOR3DBagRep* { return QOR3DFilterBagRep::CreateRep(); }},
    {"product", [](Dice&) -> QOR3DBagRep* { return QOR3DPLMBagRep::CreateRep(); }},
};

}  // namespace
