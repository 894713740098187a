// Parts that are known by their measures.

#include "Scene.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"

namespace {

QOR3DRep* Paint(QOR3DRep* rep, Dice& dice) {
  rep->SetGraphicAttributeSet(FaceLook(dice.Color("color")));
  return rep;
}

const Parts parts = {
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
