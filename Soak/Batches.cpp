// Bags whose parts are merged.

#include "Scene.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORSupportTypes.h"

namespace {

const Changes changes = {
    {"batch",
     [](Scene::Node& node, Dice&, Scene&) {
       QOR3DBagRep* const bag = node.content ? static_cast<QOR3DBagRep*>(node.rep) : node.holder;
       if (vImplDrawableUtils::GetComposite(*bag)) return;
       QORSGGetRenderRing(bag, true)->AddComposite(
           QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
     }},
    {"ownViewMode",
     [](Scene::Node& node, Dice&, Scene&) {
       node.rep->SetViewMode(QORViewFaces, 0, 0);
       node.rep->SetViewMode(QORViewEdges, 1, 0);
     }},
};

}  // namespace
