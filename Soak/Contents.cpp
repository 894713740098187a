// Changes of what a part or a bag is made of, by the setters of its class.

#include "Scene.h"
#include "filters/QORVisAlphaFilter.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisGASInheritFilter.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QORISO3DBagRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "reps/Vis3DNodeGroupRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/HelperReps.h"
#include "surfacic/QORSurfacicRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"

namespace {

// What classes have in common with the node: each edit acts on its own class only.
template <class Class, class Of>
void On(Of* of, auto&& edit) {
  // A null pointer gives null here and no edit. The cast also accepts derived classes, so one
  // object may pass through several edits in a row.
  if (auto* const found = dynamic_cast<Class*>(of)) edit(*found);
}

// Only those of one colour lie on each other.
QOR3DFaceGP* MakeSail(uint32_t color) {
  // The shift drops the alpha byte and leaves 24 bits, which over 2^25 come to less than 0.5. So
  // lean runs from 0.1 for black to just under 0.6: orange, 0xFF8000FF, gives about 0.599. Colours
  // that differ in alpha alone give the same sail.
  const float lean = 0.1f + static_cast<float>(color >> 8) / 0x1p25f;
  // Only the third corner leans. The normal stays at -y for every colour, on the side to which the
  // order of the corners turns the face.
  const float corners[] = {-0.8f, 0, -0.8f, 0.8f, 0, -0.8f, 0, lean, 0.8f}, normal[] = {0, -1, 0};
  return MakeFlatFace(corners, normal);
}

enum How { Add, Replace, Remove, Recolor };

// A class takes part only in the ways that it has a line for: a body has none for Remove, a
// drawing and a group have none for Replace. Such a pair leaves the part as it was.
void EditPrimitives(QORRep* part, How how, uint32_t color) {
  On<QOR3DCustomRep>(part, [&](QOR3DCustomRep& rep) {
    if (how == Add) rep.AddGP(MakeSail(color), FaceLook(color));
    // The lines below use primitive 0, so an empty rep ends here, with its bounds untouched. After
    // Add there is one in any case.
    if (rep.GetGPSize() == 0) return;
    // What goes comes back to the caller.
    if (how == Replace) rep.Modify(Held<QORGraphicPrimitive>(rep.GetGP(0)).get(), MakeSail(color), nullptr);
    // The temporary Held lives until the end of the whole statement, so the primitive outlasts the
    // call that takes it out.
    if (how == Remove) rep.RemoveGP(Held<QORGraphicPrimitive>(rep.GetGP(0)).get());
    if (how == Recolor) rep.SetAttribut(0, FaceLook(color));
    // The sphere of 1.3 around the origin holds any sail, whose farthest corners lie at about 1.13
    // from it. Joined to the former bounds, it lets them grow but not shrink when something is
    // removed.
    QOR3DBoundingSphere bounds = rep.GetBoundingElement();  // the rep leaves them to its host
    rep.SetBoundingElement(bounds += QOR3DBoundingSphere({}, 1.3f));
  });
  On<QORSurfacicRep>(part, [&](QORSurfacicRep& body) {
    if (how == Add) body.AddGeomFace(MakeSail(color), QORAllocateAttributes(FaceLook(color)));
    if (how == Replace) body.ReplaceFaceGP(0, body.GeomFace(0), MakeSail(color));
    if (how == Recolor) body.SetGeomFaceAttribut(0, FaceLook(color));
  });
  On<QOR2DCustomRep>(part, [&](QOR2DCustomRep& drawing) {
    const float line[] = {-0.6f, -0.5f, 0.6f, 0.2f};
    if (how == Add) drawing.AddGP(new QOR2DLineGP(line, 2, 1, 1), FaceLook(color));
    if (how == Remove) drawing.RemoveGP(Held<QORGraphicPrimitive>(drawing.GetGP(0)).get());
    if (how == Recolor) drawing.SetAttribut(0, FaceLook(color));
  });
  On<VisPrimitiveGroupRep>(part, [&](VisPrimitiveGroupRep& group) {
    // This is empty for a group without primitives. Add doesn't need it, and the other two test it
    // first.
    const Held<VisPrimitive> first(group.GetVisPrimitive(0));
    if (how == Add)
      group.AddVisPrimitive(
          MakeVisPrimitive({BoxBodies::Corners + 12, BoxBodies::Corners + 24}, VisDrawType_TriangleStrip)
              .release(),
          *MakeAttribute(FaceLook(color)));
    // The comma keeps both calls under the one condition.
    if (how == Remove && first) group.RemoveVisPrimitive(first.get()), first->Release();
    // The same primitive is passed as old and as new, so that only its attribute changes.
    if (how == Recolor && first) group.Modify(first.get(), first.get(), MakeAttribute(FaceLook(color)).get());
  });
}

void Reshape(QOR3DRep* part, float size) {
  On<QOR3DCylinderRep>(part, [=](QOR3DCylinderRep& rep) { rep.Modify({0, 0, -size}, {}, size, nullptr); });
  // The sag follows the size, from 0.004 at 0.2 to 0.018 at 0.9.
  On<QOR3DCanonicalRep>(part, [=](QOR3DCanonicalRep& rep) { rep.SetGeomSag(size / 50); });
  On<QOR3DLineRep>(part, [=](QOR3DLineRep& rep) { rep.Modify({size, 0, 0}, {0, size, 0}); });
  On<QOR3DPointRep>(part, [=](QOR3DPointRep& rep) { rep.Modify({size, 0, 0}); });
  On<QOR3DCloudOfPointsRep>(part, [](QOR3DCloudOfPointsRep& rep) { rep.SetSymbolType(FULLSQUARE); });
  On<QOR3DArcEllipseRep>(part, [=](QOR3DArcEllipseRep& rep) { rep.Modify({0, size, 0}, size, 0.2f, 0, 3); });
  On<QOR3DReferencePlaneRep>(part, [=](QOR3DReferencePlaneRep& rep) {
    rep.SetDimensions({size, 0, 0}, size, 0.4f);
  });
  On<QOR3DLodRep>(part, [=](QOR3DLodRep& levels) {
    // Sizes below 0.4 take a level away and the others add one, so the plain 0.5 adds. The cast to
    // void gives both branches the same type, which the conditional operator needs.
    size < 0.4f ? levels.SuppressLod(0)
                : static_cast<void>(levels.AddLod(MakeSquare(0, 0, 0, size, 0xFF8000FF), 0.03f));
  });
  On<QORGroundRep>(part, [=](QORGroundRep& rep) { rep.SetOrigin({size, 0, 0}); });
  On<QOR3DCurveRep>(part, [=](QOR3DCurveRep& rep) {
    // This array ends with the lambda, hence the polyline is told to copy its points.
    const float points[] = {0, 0, 0, size, size, 0};
    rep.AddWireframeLOD(0, new QOR3DPolylineGP(points, 2, QORCopyPoints), 0);
  });
}

// One number serves each kind of filter in its own way: as an alpha value, or as the place on the
// x axis of a sphere or a plane.
void EditFilter(QORVisFilter* filter, float at) {
  On<QORVisAlphaFilter>(filter, [=](QORVisAlphaFilter& alpha) { alpha.SetAlphaFilterValue(at); });
  On<QORVisClippingSphereFilter>(filter, [=](QORVisClippingSphereFilter& spheres) {
    spheres.SetClippingSphere(0, {at, 0, 0}, 0.6f);
  });
  On<QORVisGASInheritFilter>(filter, [](QORVisGASInheritFilter& look) {
    look.SetColoInheritance(FaceLook(0x40A0C0FF), QORInheritColor);
  });
  On<QORVisClippingFilter>(filter, [=](QORVisClippingFilter& planes) {
    const float point[] = {at, 0, 0}, normal[] = {0, 1, 0};
    planes.SetClippingPlane(1, point, normal, nullptr, nullptr, 0);
  });
}

const Changes changes = {
    {"primitives",
     [](Scene::Node& node, Dice& dice, Scene&) {
       const How how = dice.One<How>(
           "how", {{"add", Add}, {"replace", Replace}, {"remove", Remove}, {"recolor", Recolor}});
       // The way down goes on while there is exactly one child. It stops at a leaf, or at a bag
       // that is empty or has several children, and that one is then edited.
       QORRep* part = node.rep;  // some stand in bags of their own
       while (part->GetChildren() && part->GetChildren()->Size() == 1) part = (*part->GetChildren())[0];
       EditPrimitives(part, how, dice.Color("color"));
     }},
    {"reshape", [](Scene::Node& node, Dice& dice,
                   Scene&) { Reshape(node.rep, dice.Between("size", 0.2f, 0.9f, 0.5f)); }},
    {"rebag",
     [](Scene::Node& node, Dice& dice, Scene&) {
       // Chosen before the class is known, so it is noted even for a bag that makes no use of it.
       const float size = dice.Between("size", 0.2f, 0.9f, 0.5f);
       // This switches between the two types, so a second rebag of the same node brings back the
       // first.
       On<Vis3DBillboardRep>(node.rep, [](Vis3DBillboardRep& bag) {
         bag.SetBillboardType(bag.GetBillboardType() == Vis3DBillboardType_Spherical
                                  ? Vis3DBillboardType_Cylindrical
                                  : Vis3DBillboardType_Spherical);
       });
       On<Vis3DFixedSizeNodeGroupRep>(
           node.rep, [=](Vis3DFixedSizeNodeGroupRep& bag) { bag.SetScaleFactor(12 * size); });
       On<Vis3DNodeGroupRep>(node.rep, [=](Vis3DNodeGroupRep& bag) {
         float millimetres;
         // The value read is a mere test of whether this group has a fixed size. A group without
         // one is left alone, and otherwise the value is replaced by 3 to 13.5.
         if (FAILED(bag.GetAttribute(VisAttributeID_FixedSize, VisDataType_Float, &millimetres))) return;
         millimetres = 15 * size;
         bag.SetAttribute(VisAttributeID_FixedSize, VisDataType_Float, &millimetres);
       });
       On<QOR3DLodBagRep>(node.rep, [=](QOR3DLodBagRep& bag) {
         size < 0.4f ? bag.RemoveAllLodReps() : bag.AddLodRep(MakeSquare(0, 0, 0, size, 0xFF8000FF), 0.03f);
       });
       On<QOR3DSemanticBagRep>(node.rep,
                               [](QOR3DSemanticBagRep& bag) { bag.SetType(QOR3DSemanticBagRep::Wires); });
       On<QORISO3DBagRep>(node.rep, [](QORISO3DBagRep& bag) { bag.SetDrawLayer(5); });
       On<QOR3DFilterBagRep>(node.rep, [&](QOR3DFilterBagRep& bag) {
         // The return also skips the loop, as no filters are left to edit.
         if (dice.Chance("empty", 4)) return bag.EmptyFilters();
         for (const QORHolder<QORVisFilter>& filter : bag.GetFilters()) EditFilter(filter.get(), size);
       });
     }},
};

}  // namespace
