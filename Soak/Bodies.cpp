// Parts that are tessellated: rods with a smooth side, which has a normal for each vertex, or with flat ones,
// and flat ends, which have one.

#include <cmath>
#include <numbers>
#include <vector>

#include "Scene.h"
#include "geometry/CreateBoundingSphere.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

namespace {

constexpr float HalfLength = 0.8f, Radius = 0.5f;

// The random choices for one rod and what builds its primitives from them. The parts below share
// it, so a rod looks alike whether it ends up in a custom rep, an own primitive or a body.
struct Rod {
  explicit Rod(Dice& dice)
      : sides((3 + dice.Below("sides", 14)) * (dice.Chance("round", 3) ? 4 : 1)),
        color(dice.Color("color")),
        isFlat(dice.Chance("flat", 3)),
        hasEnds(dice.Chance("ends", 2)),
        hasEdges(dice.Chance("edges", 2)),
        hasTextures(dice.Chance("coordinates", 3)) {}

  // The index counts corners around the axis and may lie between two of them: with 4 sides, 0.5 is
  // the direction of 45 degrees, the middle of the first side.
  void AddPoint(std::vector<float>& points, double index, float z) const {
    const double angle = 2 * std::numbers::pi * index / sides;
    points.insert(points.end(), {Radius * static_cast<float>(std::cos(angle)),
                                 Radius * static_cast<float>(std::sin(angle)), z});
  }
  // One strip around, with texture coordinates or without any.
  QOR3DFaceGP* MakeSide() const {
    std::vector<float> points, normals, textures;
    std::vector<int> strip;
    const int copies = isFlat ? 2 : 1;  // of each corner: one with the normal of either side
    // Goes round to the first corner once more, as the strip has to close and the texture
    // coordinate there is 2 and not 0. With 4 sides that makes 10 vertices when smooth and 20 when
    // flat.
    for (int i = 0; i < copies * (sides + 1); ++i)
      for (const float z : {HalfLength, -HalfLength}) {
        const int corner = i / copies;
        AddPoint(points, corner, z);
        // For a flat rod the two copies of a corner get the normals of the sides before and after
        // it: corner 1 comes as i = 2 with index 0.5 and as i = 3 with 1.5.
        AddPoint(normals, isFlat ? corner + i % 2 - 0.5 : corner, 0);
        textures.insert(textures.end(), {2 * static_cast<float>(corner) / static_cast<float>(sides), z});
        // Indices count floats and not vertices, so they run 0, 3, 6; this is the first float of
        // the vertex just added.
        strip.push_back(static_cast<int>(points.size()) - 3);
      }
    // AddPoint has put the normals on a circle of the rod's radius; dividing by it makes them unit
    // vectors.
    for (float& normal : normals) normal /= Radius;
    const int length = static_cast<int>(strip.size()), floats = 3 * length;
    // The arrays are local and gone after the return, hence QORCopyArrays.
    return new QOR3DFaceGP(points.data(), floats, normals.data(), floats, nullptr, 0, strip.data(), 1,
                           &length, nullptr, 0, nullptr, hasTextures ? textures.data() : nullptr,
                           hasTextures ? 2 : 0, QORCopyArrays, nullptr, nullptr);
  }
  // One fan.
  QOR3DFaceGP* MakeEnd(float z) const {
    std::vector<float> points;
    std::vector<int> fan;
    const float normal[] = {0, 0, z > 0 ? 1.f : -1.f};
    for (int i = 0; i < sides; ++i) {
      // The lower end goes round the other way, so that both fans turn counterclockwise when seen
      // from outside.
      AddPoint(points, z > 0 ? i : -i, z);
      fan.push_back(3 * i);
    }
    return new QOR3DFaceGP(points.data(), 3 * sides, normal, 3, nullptr, 0, nullptr, 0, nullptr, fan.data(),
                           1, &sides, nullptr, 0, QORCopyArrays, nullptr, nullptr);
  }
  // Along the side.
  QOR3DEdgeGP* MakeEdge(QOR3DFaceGP* side, int corner = 0) const {
    // A corner takes two vertices of three floats in the strip, or four when flat, so corner 1
    // starts at float 6 or 12. The two indices are its upper and lower vertex, which the edge
    // shares with the side.
    const int first = (isFlat ? 12 : 6) * corner, ends[] = {first, first + 3};
    return new QOR3DEdgeGP(side, nullptr, ends, 2);
  }
  // The side always comes first: edges are built on the first face, and MakeCustom takes its
  // bounding sphere from it.
  std::vector<QOR3DFaceGP*> MakeFaces() const {
    std::vector<QOR3DFaceGP*> faces = {MakeSide()};
    if (hasEnds) faces.insert(faces.end(), {MakeEnd(HalfLength), MakeEnd(-HalfLength)});
    return faces;
  }

  // An open one is no solid.
  QORGraphicAttributeSet GetLook() const {
    return QORGraphicAttributeSet::FromRGBA(color, hasEnds ? QORTypeVolume : QORTypeSkin);
  }

  // Members are initialised in the order they are declared, so this is also the order in which the
  // dice are asked.
  const int sides;
  const uint32_t color;
  const bool isFlat, hasEnds, hasEdges, hasTextures;
};

// Three points: lines use them all, the markers of a custom rep the first two, and the point of a
// body the last.
const float Diagonal[] = {-0.6f, -0.6f, -0.9f, 0.6f, 0.6f, 0.9f, 0.6f, -0.6f, 0.9f};

QOR3DRep* MakeCustom(Dice& dice) {
  const Rod rod(dice);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  const std::vector<QOR3DFaceGP*> faces = rod.MakeFaces();
  for (QOR3DFaceGP* const face : faces) rep->AddGP(face, rod.GetLook());
  if (rod.hasEdges) rep->AddGP(rod.MakeEdge(faces[0]), LineLook(0xFFFF00FF));
  const bool hasLine = dice.Chance("line", 4), hasMarker = dice.Chance("marker", 6);
  if (hasLine) rep->AddGP(new QOR3DLineGP(Diagonal, 3, 1, 1), LineLook(0xFF00FFFF));
  if (hasMarker) rep->AddGP(new QOR3DMarkerGP(Diagonal, 2, CROSS, 1), LineLook(0xFFFFFFFF));
  const QORVizVertexBuffer& side = *faces[0]->GetVertexBuffer();
  // The diagonal's points lie about 1.24 from the centre, outside a sphere around the rod, whose
  // corners are about 0.94 away; 1.3 covers both. Without line and marker the side's vertices are
  // enough, since the ends lie on its rims.
  rep->SetBoundingElement(hasLine || hasMarker
                              ? QOR3DBoundingSphere(QORMathPointf(), 1.3f, 0)
                              : QORGetSphereAround(side.GetVerticesReadOnly(), side.GetNumberOfVertices()));
  return rep;
}

// A kind of an application's own, which may tell the engine what it holds.
class OwnPrimitive : public QORGraphicPrimitive {
 public:
  // Takes over the reference.
  OwnPrimitive(QOR3DFaceGP* held, bool isOpen) : _held(held), _isOpen(isOpen) {}
  void Draw(QORRender& render) override { _held->Draw(render); }
  void Visit(QORIGPVisitor& visitor) const override {
    // An open primitive shows visitors the face it holds; a closed one leaves them with what the
    // base class tells of any primitive.
    _isOpen ? _held->Visit(visitor) : QORGraphicPrimitive::Visit(visitor);
  }
  void ComputeTextureCoordinates(const QORMappingOperator& mapping) override {
    _held->ComputeTextureCoordinates(mapping);
  }
  bool HandleHostTextures(QORHostTextures step) override { return _held->HandleHostTextures(step); }

 private:
  const Held<QOR3DFaceGP> _held;
  const bool _isOpen;
};

QOR3DRep* MakeOwn(Dice& dice) {
  const Rod rod(dice);
  QOR3DFaceGP* const side = rod.MakeSide();
  // Taken before the new primitive takes over the side. The reference stays good afterwards
  // because that primitive holds the face.
  const QORVizVertexBuffer& vertices = *side->GetVertexBuffer();
  QOR3DCustomRep* const rep =
      QOR3DCustomRep::CreateRep(new OwnPrimitive(side, dice.Chance("open", 2)), rod.GetLook());
  rep->SetBoundingElement(QORGetSphereAround(vertices.GetVerticesReadOnly(), vertices.GetNumberOfVertices()));
  return rep;
}

// Each type of them shows in its own way, and takes what it lacks from others.
void AddTypedEdges(const Rod& rod, QORSurfacicRep& body, Dice& dice) {
  // Starts at corner 1, as corner 0 is where MakeSurfacic puts its plain edge. The number goes up
  // when an edge is really added, and at most corner 2 is reached, which a rod of three sides
  // still has.
  for (int corner = 1; const char* const name : {"secondEdge", "thirdEdge"}) {
    const auto type = dice.One<QORGeomType>(name, {{"none", QOROtherElement},
                                                   {"border", QORBoundaryEdge},
                                                   {"sharp", QORInternalSharpeEdge},
                                                   {"smooth", QORInternalSmoothEdge}});
    // Asked also when there will be no edge, so the questions put to the dice don't depend on the
    // type.
    const bool hasLook = dice.Chance("ownLook", 2);
    if (type != QOROtherElement)
      body.AddGeomElt(type, rod.MakeEdge(body.GeomFace(0), corner++),
                      hasLook ? QORAllocateAttributes(LineLook(0x3060FFFF)) : nullptr);
  }
}

QORSurfacicRep* MakeSurfacic(Dice& dice) {
  const Rod rod(dice);
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  // The faces go in before the edges, which look up the side as GeomFace(0).
  for (QOR3DFaceGP* const face : rod.MakeFaces())
    body->AddGeomFace(face, QORAllocateAttributes(rod.GetLook()));
  if (rod.hasEdges) body->AddGeomEdge(rod.MakeEdge(body->GeomFace(0)));
  AddTypedEdges(rod, *body, dice);
  if (dice.Chance("wire", 6))
    body->AddGeomElt(QORWireEdge, new QOR3DLineGP(Diagonal, 3, 1, 1),
                     QORAllocateAttributes(LineLook(0xFF00FFFF)));
  // The point sits at the last point of the wire, whether or not there is one. Without a look of
  // its own it gets a null attribute.
  if (dice.Chance("point", 6))
    body->AddGeomElt(dice.Chance("ofCorner", 3) ? QORBoundaryPoint : QORFreePoint,
                     new QOR3DMarkerGP(Diagonal + 6, 1, CROSS, 1),
                     dice.Chance("plainPoint", 3) ? nullptr : QORAllocateAttributes(LineLook(0xFFFFFFFF)));
  if (dice.Chance("compact", 2)) body->SetEditMode(0);
  return body;
}

// A cube with one face for each side, or many, of which one side may have another colour or be clear.
QOR3DRep* MakeBlock(Dice& dice) {
  constexpr float Half = 0.6f;
  const uint32_t color = dice.Color("color"), other = dice.Color("otherColor");
  const int painted = dice.Below("painted", 7);
  const bool isClear = dice.Chance("clear", 3);
  const int parts = dice.Chance("manyFaces", 6) ? 9 : 1;  // along each edge
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  // The remainder by 6 picks the side, and the quotient the cell on it. With 9 parts, face 100 is
  // on side 4, the positive end of axis 2, in cell 16, which is column 7 and row 1. Nine parts
  // make 486 faces in all, one part makes 6.
  for (int face = 0; face < 6 * parts * parts; ++face) {
    const int side = face % 6, axis = side / 2, u = (axis + 1) % 3, v = (axis + 2) % 3;
    const float way = side % 2 ? -1.f : 1.f;
    // Maps step 0 to -Half and the last step to Half, so neighbouring cells compute the same place
    // for the edge they share.
    const auto getPlace = [=](int step) {
      return Half * (2 * static_cast<float>(step) / static_cast<float>(parts) - 1);
    };
    float corners[12], normal[3] = {0, 0, 0};
    normal[axis] = way;
    for (int i = 0; i < 4; ++i) {
      corners[3 * i + axis] = Half * way;
      // The conditions add 0 or 1 step, which takes the four corners round the cell: (0, 0), (1,
      // 0), (1, 1), (0, 1).
      corners[3 * i + u] = getPlace(face / 6 % parts + (i == 1 || i == 2)) * way;
      corners[3 * i + v] = getPlace(face / 6 / parts + (i >= 2));
    }
    // The sides count from 1 here, so a 0 from the dice paints none, and then nothing is clear
    // either.
    const bool isPainted = side + 1 == painted;
    auto look = QORGraphicAttributeSet::FromRGBA(isPainted ? other : color, QORTypeVolume);
    if (isPainted && isClear) look.SetTransparentMode(1);
    body->AddGeomFace(MakeFlatFace(corners, normal), QORAllocateAttributes(look));
  }
  if (dice.Chance("compact", 2)) body->SetEditMode(0);
  return body;
}

const Parts parts = {{"custom", MakeCustom},
                     {"block", MakeBlock},
                     {"own", MakeOwn},
                     {"body", [](Dice& dice) -> QOR3DRep* { return MakeSurfacic(dice); }},
                     {"proxy", [](Dice& dice) -> QOR3DRep* {
                        // Holds the full body while the proxy is built from it and lets go on
                        // return, so its bounding element is passed on before that.
                        const Held<QORSurfacicRep> full(MakeSurfacic(dice));
                        QORVizSurfacicRepProxy* const proxy = QORVizSurfacicRepProxy::CreateRep();
                        proxy->BuildFrom(full.get(), 1);
                        proxy->SetBoundingElement(full->GetBoundingElement());
                        return proxy;
                      }}};

}  // namespace
