// Changes of the geometry of a part.

#include <set>

#include "Scene.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

const Changes changes = {
    // Faces may be edited that have vertices of their own: after edit mode, or a frame with a mapping.
    {"vertices",
     [](Scene::Node& node, Dice& dice, Scene&) {
       const float factor = dice.Between("factor", 0.3f, 1.4f, 0.5f);
       if (auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep)) body->SetEditMode(1);
       std::set<QORVizVertexBuffer*> edited;
       for (int i = 0; QORGraphicPrimitive* const gp = node.rep->GetGeomElement(i); ++i) {
         auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp);
         if (!face || !edited.insert(face->GetVertexBuffer()).second) continue;
         QORVizVertexBufferEditHelper edit;
         if (FAILED(edit.Reset(face->GetVertexBuffer(), node.rep))) continue;
         float* const vertices = edit.GetVertices();
         for (unsigned k = 0; k < 3 * edit.GetNumberOfVertices(); k += 3) vertices[k] *= factor;
       }
     }},
    {"editmode",
     [](Scene::Node& node, Dice& dice, Scene&) {
       if (auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep))
         body->SetEditMode(dice.Chance("on", 2));
     }},
};

}  // namespace
