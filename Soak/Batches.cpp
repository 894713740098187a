// Bags whose parts are merged.

#include "Scene.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORSupportTypes.h"

namespace {

const Changes changes = {
    // The second time no more.
    {"batch",
     [](Scene::Node& node, Dice&, Scene&) {
       // A node with content is a bag itself, which the cast relies on. For a plain part the bag
       // that holds it is taken.
       QOR3DBagRep* const bag = node.content ? static_cast<QOR3DBagRep*>(node.rep) : node.holder;
       const QORSGCompositeRing::Ptr ring = QORSGGetRenderRing(bag, true);
       // Works as a switch: batches that are there are removed, otherwise new ones are added.
       if (QORCompDrawInformations* const batches = vImplDrawableUtils::GetComposite(*bag))
         ring->RemoveComposite(batches, QORRingAnnounce);
       else
         ring->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl),
                            QORRingAnnounce);
     }},
    {"ownViewMode",
     [](Scene::Node& node, Dice&, Scene&) {
       // Set on the node's own rep, be it bag or part.
       node.rep->SetViewMode(QORViewFaces, 0, 0);
       node.rep->SetViewMode(QORViewEdges, 1, 0);
     }},
};

}  // namespace
