// Changes of where a part or a bag stands.

#include "Scene.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DBagRep.h"

namespace {

const Changes changes = {
    // Once more, in another place.
    {"share",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       QOR3DBagRep* const place = MakeBag(
           QOR4x4Matrix(QORMathVectorf(dice.Between("x", -1, 1, 0.5f), dice.Between("y", -1, 1, 0), 0.1f)),
           &node.GetTop());
       if (FAILED(scene.ChooseBag(dice).AddChild(place))) place->Destroy();  // it would hold itself
     }},
};

}  // namespace
