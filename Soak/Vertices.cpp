// Changes of the geometry of a part.

#include <set>
#include <vector>

#include "Scene.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DLineGPEditHelper.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DMarkerGPEditHelper.h"
#include "shapes/QOR3DCuboidRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// A body may be edited in this mode only, into which a frame with a mapping operator brings it, too.
void BeginEdits(QOR3DRep& part) {
  // Other reps give null here and stay as they are, so callers needn't ask what they hold.
  if (auto* const body = QORSysDynamicCast<QORSurfacicRep>(&part)) body->SetEditMode(1);
}

const Changes changes = {
    {"vertices",
     [](Scene::Node& node, Dice& dice, Scene&) {
       const float factor = dice.Between("factor", 0.3f, 1.4f, 0.5f);
       BeginEdits(*node.rep);
       // Faces may share a buffer. Without this set a factor of 0.5 would be applied twice to such
       // a one and give 0.25.
       std::set<QORVizVertexBuffer*> edited;
       for (int i = 0; QORGraphicPrimitive* const gp = node.rep->GetGeomElement(i); ++i) {
         auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp);
         // The buffer is noted before the helper is tried, so one that is refused isn't tried
         // again for the next face.
         if (!face || !edited.insert(face->GetVertexBuffer()).second) continue;
         QORVizVertexBufferEditHelper edit;
         if (FAILED(edit.Reset(face->GetVertexBuffer(), node.rep))) continue;
         float* const vertices = edit.GetVertices();
         // Three floats a vertex, of which only x changes: with 0.5, (2, 1, 1) becomes (1, 1, 1).
         for (unsigned k = 0; k < 3 * edit.GetNumberOfVertices(); k += 3) vertices[k] *= factor;
       }
     }},
    // A set that materials may name, beside the usual one or without it; of all faces, or only of the first.
    {"coordinates",
     [](Scene::Node& node, Dice& dice, Scene&) {
       const bool isOfFirst = dice.Chance("ofFirst", 3);
       const float size = dice.Between("size", 0.5f, 2, 1);
       BeginEdits(*node.rep);
       std::set<QORVizVertexBuffer*> edited;
       for (int i = 0; QORGraphicPrimitive* const gp = node.rep->GetGeomElement(i); ++i) {
         auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp);
         // The test for the first must come before the insertion. It counts buffers, not faces:
         // once one is noted, even if its edit then fails, all later faces are skipped.
         if (!face || (isOfFirst && !edited.empty()) || !edited.insert(face->GetVertexBuffer()).second)
           continue;
         QORVizVertexBufferEditHelper edit;
         if (FAILED(edit.Reset(face->GetVertexBuffer(), node.rep))) continue;
         const float* const vertices = edit.GetVertices();
         std::vector<float> places;
         // Two coordinates a vertex, from x and z, as the 2 given to Build says. With size 1, a
         // vertex at (0.2, 0.5, -0.1) gets (0.5, 0).
         for (unsigned k = 0; k < 3 * edit.GetNumberOfVertices(); k += 3)
           places.insert(places.end(), {size * vertices[k] + 0.3f, size * vertices[k + 2] + 0.1f});
         QORVisTextureCoordinateSet* const own =
             QORVisTextureCoordinateSet::Build(edit.GetNumberOfVertices(), 2, places.data());
         own->SetIdentifier(QORVisTextureCoordinateSet::s_ExternalTCSet0);
         edit.AddTextureCoordinateSet(own);
       }
     }},
    {"points",
     [](Scene::Node& node, Dice& dice, Scene&) {
       const float shift = dice.Between("shift", 0.1f, 0.5f, 0.3f);
       int kind;
       unsigned short symbol;
       BeginEdits(*node.rep);
       for (int i = 0; QORGraphicPrimitive* const gp = node.rep->GetGeomElement(i); ++i) {
         // Set anew for each primitive: for one that is neither line nor marker, or whose helper
         // fails, the loop below then does nothing.
         float* points = nullptr;
         int count = 0;
         // Both helpers are declared out here so that they outlive the writing through the pointer
         // that one of them hands out.
         QOR3DLineGPEditHelper line;
         QOR3DMarkerGPEditHelper marker;
         if (auto* const own = QORSysDynamicCast<QOR3DLineGP>(gp);
             own && SUCCEEDED(line.Reset(own, node.rep)))
           line.Get(points, count, kind);
         if (auto* const own = QORSysDynamicCast<QOR3DMarkerGP>(gp);
             own && SUCCEEDED(marker.Reset(own, node.rep)))
           marker.Get(points, count, symbol);
         // Moves each point along x only: with 0.3, (1, 2, 3) becomes (1.3, 2, 3).
         for (int k = 0; points && k < count; ++k) points[3 * k] += shift;
       }
       // Of these a host tells the bounds, now as before.
       if (QORSysDynamicCast<QOR3DCuboidRep>(node.rep)) {
         // The centre stays, and no point gets farther from it than by the shift, so a radius of 1
         // with a shift of 0.3 needs no more than 1.3.
         const QOR3DBoundingSphere sphere = node.rep->GetBoundingElement();
         node.rep->SetBoundingElement({sphere.GetCenter(), sphere.GetRadius() + shift, sphere.GetRadiusMM()});
       }
     }},
    {"editmode",
     [](Scene::Node& node, Dice& dice, Scene&) {
       // Only bodies ask the dice. This may also take back the mode that an earlier edit has set,
       // as the other changes leave it on.
       if (auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep))
         body->SetEditMode(dice.Chance("on", 2));
     }},
};

}  // namespace
