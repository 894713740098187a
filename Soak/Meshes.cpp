// Other classes of tessellated parts.

#include "Scene.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QORVid3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/UVCylinder.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORVizMonoWireRep.h"

namespace {

// A box of the tests within a unit.
QOR3DRep* Shrink(QOR3DRep* rep) {
  // Halves the box and brings its middle to the origin. The bounding spheres below have their
  // centre at (0.5, 1, 1.5), and 0.5 * 0.5 - 0.25, 1 * 0.5 - 0.5 and 1.5 * 0.5 - 0.75 are all 0.
  // Their radius of 2 becomes 1.
  return MakeBag(QOR4x4Matrix(QORMathVectorf(0.5f, 0, 0), QORMathVectorf(0, 0.5f, 0),
                              QORMathVectorf(0, 0, 0.5f), QORMathVectorf(-0.25f, -0.5f, -0.75f)),
                 rep);
}

const Parts parts = {
    {"packed",
     [](Dice& dice) {
       const unsigned edge[] = {0, 3, 21};
       // A free point, an edge and faces, each with its own look. Their indices refer to the one
       // vertex buffer that the body gets below, so they depend on how MakeBuffer orders it.
       QORVizPrimitiveSet* const sets[] = {
           UVCylinder::MakeSet(QORVizFreePoint, LineLook(0xC0C0FFFF), {new QORVizIndexed3DMarker(7, CROSS)}),
           UVCylinder::MakeSet(QORVizEdge, LineLook(0x202020FF), {new QORViz3DEdge(edge, 3, 0, 1)}),
           UVCylinder::MakeSet(QORVizFace, FaceLook(dice.Color("color")),
                               {BoxBodies::MakeBoxFace<uint8_t>(true)})};
       QORVizVertexBufferRep* const body = QORVizVertexBufferRep::CreateRep();
       body->SetVertexBuffer(BoxBodies::MakeBuffer().get());
       body->SetSets(std::size(sets), sets);
       // Centre and radius, given by hand. The centre has to agree with the shift in Shrink.
       body->SetBoundingElement({{0.5f, 1, 1.5f}, 2});
       return Shrink(body);
     }},
    {"uvbody", [](Dice&) -> QOR3DRep* { return UVCylinder::MakeCylinder(); }},
    {"group",
     [](Dice& dice) {
       // The 24 numbers are 8 corners with 3 coordinates each.
       const std::vector<float> corners(BoxBodies::Corners, BoxBodies::Corners + 24);
       Held<VisPrimitive> primitive = MakeVisPrimitive(corners, VisDrawType_TriangleStrip);
       if (dice.Chance("vertexColors", 3)) {
         // The corners serve a second time as colours, 3 floats for each of 8 vertices. This
         // description takes the place of the primitive's former one, so it has to bring the
         // positions again.
         const Held<VisVerticesDescription> vertices = MakePositions(corners);
         vertices->SetComponent(VisVertexComponent_Color, MakeRawBuffer(corners).get(), 8, 3,
                                VisDataType_Float, 0, VisVerticesDescriptionCardinality_PerVertex, 0);
         primitive->SetVerticesDescription(vertices.get());
       }
       // Release hands the primitive over to the group and leaves the holder empty, so changes to
       // the primitive come before.
       VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep(
           primitive.release(), *MakeAttribute(FaceLook(dice.Color("color"))));
       group->SetBoundingElement({{0.5f, 1, 1.5f}, 2});
       return Shrink(group);
     }},
    // As hosts show their dialogs.
    {"dialog",
     [](Dice& dice) -> QOR3DRep* {
       QORVid3DBagRep* const bag = QORVid3DBagRep::CreateRep();
       bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0.2f, 0, 0)));
       bag->AddChild(*MakeBall(0, 0, 0, 0.5f, dice.Color("color")));
       return bag;
     }},
    {"wire",
     [](Dice& dice) -> QOR3DRep* {
       // Three points, thus two segments. The last one begins at the float 2 * 3 = 6, where the
       // second marker below reads it.
       const float points[] = {-0.8f, -0.5f, 0, 0, 0.6f, 0.3f, 0.8f, -0.4f, 0};
       const QORGraphicAttributeSet look = LineLook(dice.Color("color"));
       const bool hasPoints = dice.Chance("point", 2);
       // The same line by either of two classes. This one takes a marker for both ends at once,
       // the other gets a single one at the first point, as an element of its own.
       if (dice.Chance("refined", 2)) {
         QORVizMonoWireRep* const wire = QORVizMonoWireRep::CreateRep();
         wire->SetWireEdge(new QORViz3DLine(points, 3, 1, 1, 0), look);
         if (hasPoints)
           wire->SetWirePoints(new QORViz3DMarker(points, 1, CROSS, 1),
                               new QORViz3DMarker(points + 6, 1, CROSS, 1), look);
         // The farthest point, (-0.8, -0.5, 0), is 0.943 away from the origin, so a radius of 1.1
         // holds the whole line.
         wire->SetBoundingElement({{}, 1.1f});
         return wire;
       }
       QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
       wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(points, 3, 1, 1), QORAllocateAttributes(look));
       if (hasPoints)
         wire->AddGeomElt(QORBoundaryPoint, new QOR3DMarkerGP(points, 1, CROSS, 1),
                          QORAllocateAttributes(look));
       return wire;
     }},
};

}  // namespace
