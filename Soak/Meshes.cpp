// Other classes of tessellated parts.

#include "Scene.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/UVCylinder.h"

namespace {

// A box of the tests within a unit.
QOR3DRep* Shrink(QOR3DRep* rep) {
  return MakeBag(QOR4x4Matrix(QORMathVectorf(0.5f, 0, 0), QORMathVectorf(0, 0.5f, 0),
                              QORMathVectorf(0, 0, 0.5f), QORMathVectorf(-0.25f, -0.5f, -0.75f)),
                 rep);
}

const Parts parts = {
    {"packed",
     [](Dice&) {
       QORVizVertexBufferRep* const body = BoxBodies::MakePackedBody();
       body->SetBoundingElement({{0.5f, 1, 1.5f}, 2});
       return Shrink(body);
     }},
    {"uvbody", [](Dice&) -> QOR3DRep* { return UVCylinder::MakeCylinder(); }},
    {"group",
     [](Dice& dice) {
       Held<VisPrimitive> primitive =
           MakeVisPrimitive({BoxBodies::Corners, BoxBodies::Corners + 24}, VisDrawType_TriangleStrip);
       VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep(
           primitive.release(), *MakeAttribute(FaceLook(dice.Color("color"))));
       group->SetBoundingElement({{0.5f, 1, 1.5f}, 2});
       return Shrink(group);
     }},
};

}  // namespace
