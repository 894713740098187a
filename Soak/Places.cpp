// Changes of where a part or a bag stands.

#include "Scene.h"
#include "geometry/QOR4x4Matrix.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSGVisuTransaction.h"
#include "scenegraph/QORSceneGraph.h"

namespace {

const Changes changes = {
    {"move",
     [](Scene::Node& node, Dice& dice, Scene&) {
       // The cast isn't checked, so the top of a node has to be a bag.
       auto& bag = static_cast<QOR3DBagRep&>(node.GetTop());
       // A bag may have no matrix. The shift is multiplied onto the former place, so repeated
       // moves add up and a turn or scale is kept.
       const QOR4x4Matrix former = bag.GetMatrix() ? *bag.GetMatrix() : QOR4x4Matrix();
       bag.SetMatrix(former * QOR4x4Matrix(QORMathVectorf(dice.Between("x", -1, 1, 0.3f),
                                                          dice.Between("y", -1, 1, 0), 0)));
     }},
    {"rehang",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       QOR3DRep& top = node.GetTop();
       QOR3DBagRep& bag = scene.ChooseBag(dice);
       // The root can't hang anywhere else, and a top without a parent has nothing to be taken
       // from.
       if (&top == &scene.GetRoot() || top.GetNbParents() == 0) return;
       // Only the first parent lets go. Places that "share" added stay.
       top.GetRepParents(0)->RemoveChild(top);
       // Fails where the chosen bag is the part itself or lies in it. The part is out of its old
       // bag by then, so the root takes it, or it would be gone from the scene.
       if (FAILED(bag.AddChild(top))) scene.GetRoot().AddChild(top);
     }},
    {"destroy",
     [](Scene::Node& node, Dice&, Scene& scene) {
       // The root stays, since the other changes hang parts into it and compare with it.
       if (node.content != &scene.GetRoot()) scene.Destroy(node);
     }},
    // Also over everything else.
    {"ontop",
     [](Scene::Node& node, Dice&, Scene& scene) {
       if (node.content != &scene.GetRoot()) scene.stage.GetViewpoint().AddOnTopRep(&node.GetTop());
     }},
    // Keeps its size in a scaled world.
    {"unscaled",
     [](Scene::Node& node, Dice& dice, Scene&) {
       (dice.Chance("withPlace", 2) ? node.GetTop() : *node.rep).SetWorldScalable(0);
     }},
    // Once more, as an actor.
    {"actor",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       QORSceneGraph& graph = *scene.stage.GetViewpoint().GetSceneGraph();
       QORSGVisuTransaction* edit = nullptr;
       // The root is tested first, so no transaction is opened for it.
       if (node.content == &scene.GetRoot() || FAILED(graph.CreateVisuTransaction(edit))) return;
       // Registering gives the actor that the transform is for. The matrix belongs to this actor,
       // and the bag's own one isn't touched.
       edit->SetActorTransform(
           edit->RegisterActor(&node.GetTop()),
           QOR4x4Matrix(QORMathVectorf(dice.Between("x", -1, 1, 0.5f), dice.Between("y", -1, 1, 0), 0)));
       graph.CloseTransaction(edit);
     }},
    // By the scene model, in one step.
    {"transact",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       QORSceneGraph& graph = *scene.stage.GetViewpoint().GetSceneGraph();
       QORSGReadWriteTransaction* edit = nullptr;
       // The transaction is opened last, so an early return leaves none open.
       if (node.content == &scene.GetRoot() || node.GetTop().GetNbParents() == 0 ||
           FAILED(graph.CreateReadWriteTransaction(edit)))
         return;
       edit->RemoveRep(&node.GetTop(), 0);
       // Taking out and hanging in belong to one transaction, so a rollback also undoes the
       // removal. The part is back in its old place then, and the root isn't needed as in
       // "rehang".
       if (FAILED(edit->AppendChildRep(&node.GetTop(), &scene.ChooseBag(dice))))
         edit->Rollback();  // it would hold itself
       else
         edit->Commit();
       // Closed after a commit and after a rollback alike.
       graph.CloseTransaction(edit);
     }},
};

}  // namespace
