// Changes of the geometry of a part.

#include "Scene.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

const Changes changes = {
    // Where the geometry may be edited.
    {"vertices",
     [](Scene::Node& node, Dice& dice, Scene&) {
       auto* const face = QORSysDynamicCast<QOR3DFaceGP>(node.rep->GetGeomElement(0));
       const float factor = dice.Between("factor", 0.3f, 1.4f, 0.5f);
       QORVizVertexBufferEditHelper edit;
       if (!face || FAILED(edit.Reset(face->GetVertexBuffer(), node.rep))) return;
       float* const vertices = edit.GetVertices();
       for (unsigned i = 0; i < 3 * edit.GetNumberOfVertices(); i += 3) vertices[i] *= factor;
     }},
    {"editmode",
     [](Scene::Node& node, Dice& dice, Scene&) {
       if (auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep))
         body->SetEditMode(dice.Chance("on", 2));
     }},
};

}  // namespace
