// Parts that are known by their measures.

#include "Scene.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/HelperReps.h"

namespace {

QOR3DRep* Paint(QOR3DRep* rep, Dice& dice) {
  rep->SetGraphicAttributeSet(FaceLook(dice.Color("color")));
  return rep;
}

// Symbols, curves, planes and lattices.
QOR3DRep* MakeHelper(Dice& dice, bool keepsItsPixels) {
  std::vector<std::pair<const char*, QOR3DRep* (*)()>> kinds;
  for (const HelperReps::Kind& kind : HelperReps::kinds)
    if (bool(kind.traits & HelperReps::KeepsItsPixels) == keepsItsPixels)
      kinds.emplace_back(kind.name, kind.make);
  return dice.One("kind", kinds)();
}

const Parts parts = {
    {"helper", [](Dice& dice) { return MakeHelper(dice, false); }},
    {"symbol", [](Dice& dice) { return MakeHelper(dice, true); }},
    {"cylinder",
     [](Dice& dice) {
       return Paint(QOR3DCylinderRep::CreateRep({0, 0, -0.8f}, {0, 0, 0.8f}, 0.5f, nullptr), dice);
     }},
    {"canonical",
     [](Dice& dice) {
       using Make = QOR3DRep* (*)();
       const Make make = dice.One<Make>(
           "shape", {{"cuboid",
                      []() -> QOR3DRep* {
                        return QOR3DCanonicalCuboidRep::CreateRep({-0.4f, -0.5f, -0.6f}, {0.8f, 0, 0},
                                                                  {0, 1, 0}, {0, 0, 1.2f});
                      }},
                     {"sphere", []() -> QOR3DRep* { return QOR3DCanonicalSphereRep::CreateRep({}, 0.7f); }},
                     {"cone", []() -> QOR3DRep* {
                        return QOR3DCanonicalConeRep::CreateRep({0, 0, -0.6f}, {0, 0, 0.6f}, 0.6, 0.2);
                      }}});
       return Paint(make(), dice);
     }},
};

}  // namespace
