// Classes of bags.

#include "Scene.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "reps/QOR3DBagRepWithBox.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QOR3DPLMBagRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QORISO3DBagRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "reps/Vis3DNodeGroupRep.h"

namespace {

using Make = QOR3DBagRep* (*)();

// Those of a host, who hears in DrawShading what is in sight.
class OnDemand final : public QOR3DLDHBagRep {
 public:
  // Goes through QORWithDrawInfo, since the class is made with new here and not by a CreateRep of
  // its own.
  static QOR3DBagRep* Make() { return QORWithDrawInfo(new OnDemand); }
  void DrawShading(QORRender& render, int inside) override { QOR3DLDHBagRep::DrawShading(render, inside); }
};

QOR3DBagRep* MakeOfFixedSize() {
  Vis3DNodeGroupRep* const group = Vis3DNodeGroupRep::CreateRep();
  // Handed over by address as untyped data, so the variable has to be a float to match
  // VisDataType_Float.
  float millimetres = 10;
  group->SetAttribute(VisAttributeID_FixedSize, VisDataType_Float, &millimetres);
  return group;
}

// Pairs the name of a kind with what makes a bag of it. Entries with variants put a further named
// question to the dice; the others ignore them.
const Bags bags = {
    {"bag", [](Dice&) { return QOR3DBagRep::CreateRep(); }},
    {"filterbag", [](Dice&) -> QOR3DBagRep* { return QOR3DFilterBagRep::CreateRep(); }},
    {"product", [](Dice&) -> QOR3DBagRep* { return QOR3DPLMBagRep::CreateRep(); }},
    // Those that few scenes have.
    {"otherbag",
     [](Dice& dice) {
       // The dice choose among functions, and the call at the end runs the chosen one, so no bag
       // of the other classes is created. The lambdas name their return type because a function
       // returning a derived pointer wouldn't convert to Make.
       return dice.One<Make>("class",
                             {{"box", []() -> QOR3DBagRep* { return QOR3DBagRepWithBox::CreateRep(); }},
                              {"layered", []() -> QOR3DBagRep* { return QORISO3DBagRep::CreateRep(3); }},
                              {"onDemand", OnDemand::Make},
                              {"semantic", []() -> QOR3DBagRep* { return QOR3DSemanticBagRep::CreateRep(); }},
                              {"group", []() -> QOR3DBagRep* { return Vis3DNodeGroupRep::CreateRep(); }}})();
     }},
    // What they show depends on the camera.
    {"turning",
     [](Dice& dice) -> QOR3DBagRep* {
       // Here the variants differ in an argument and not in the class, so the dice choose the
       // value itself.
       return Vis3DBillboardRep::CreateRep(dice.One<Vis3DBillboardType>(
           "type",
           {{"cylindrical", Vis3DBillboardType_Cylindrical}, {"spherical", Vis3DBillboardType_Spherical}}));
     }},
    {"fixedsize",
     [](Dice& dice) {
       return dice.One<Make>("class", {{"group", MakeOfFixedSize},
                                       {"scaled", []() -> QOR3DBagRep* {
                                          auto* const group = Vis3DFixedSizeNodeGroupRep::CreateRep();
                                          // This class takes its size as a scale factor, where
                                          // MakeOfFixedSize sets an attribute on a plain group.
                                          group->SetScaleFactor(8);
                                          return group;
                                        }}})();
     }},
};

}  // namespace
