/*
 * Exercises a topology composite that numbers the faces, edges, points and wires of a surfacic
 * rep. It is not given the rep directly: the fixture puts it in a ring beside a classic rep
 * composite that holds the body, and it works only while ring, composite and body are in place.
 * Fill gives the body its content and returns the primitives in the order of their numbers. The
 * tests then read, replace and draw them, cut the links and stream the ring.
 */
#include "Shapes.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompTopology.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "render/RenderFixture.h"
#include "reps/QOR3DCustomRep.h"
#include "serialization/CompositeStreams.h"

using namespace Shapes;

namespace {

QORGraphicAttributeSet Colored(unsigned color) {
  QORGraphicAttributeSet attributes;
  attributes.SetColor(color);
  return attributes;
}

QORGraphicPrimitive* MakePoint() {
  const float origin[3] = {};
  return new QOR3DMarkerGP(origin, 1, DOT, 1);
}

class QORCompTopologyTest : public RenderTest {
 protected:
  QORCompTopologyTest() {
    classicRep->SetRep(body.get(), 1);
    ring->AddComposite(topology, QORRingAnnounce);
    ring->AddComposite(classicRep, QORRingAnnounce);
  }
  // Detaches the body while the members still exist; they are destroyed only after this statement
  // has run.
  ~QORCompTopologyTest() override { classicRep->SetRep(nullptr, 1); }

  // Numbered as they are listed, though they come in another order.
  std::vector<QORGraphicPrimitive*> Fill() {
    QOR3DFaceGP* const face = Make({});
    // The edge refers to corners of the face instead of having points of its own.
    const int corners[] = {0, 3};
    auto* const edge = new QOR3DEdgeGP(face, nullptr, corners, 2);
    QORGraphicPrimitive *const corner = MakePoint(), *const wire = MakeLine(), *const otherWire = MakeLine();
    // Two lines that make up a single iso; they get no number among the elements.
    QOR3DLineGP* isos[] = {MakeLine(), MakeLine()};
    // A braced list is evaluated from left to right, so the calls run in this order, with the face
    // last. The colours 1 to 5 are one more than the number each element is to get.
    for (const HRESULT result :
         {topology->AddElt(QORWireEdge, wire, QORAllocateAttributes(Colored(4))),
          topology->AddElt(QORWireEdge, otherWire, QORAllocateAttributes(Colored(5))),
          topology->AddElt(QORBoundaryPoint, corner, QORAllocateAttributes(Colored(3))),
          topology->AddIso(isos, nullptr, 2), topology->AddEdge(edge), topology->SetEdgesAttribut(Colored(2)),
          topology->AddFace(face, QORAllocateAttributes(Colored(1)))})
      EXPECT_EQ(result, S_OK);
    return {face, edge, corner, wire, otherWire};
  }

  const Owned<QORSurfacicRep> body{QORSurfacicRep::CreateRep()};
  const QORCompositeTPtr<QORCompClassicRep> classicRep = new QORCompClassicRepDefaultImpl;
  const QORCompositeTPtr<QORCompTopology> topology = new QORCompTopologySurfacicRepImpl;
  QORSGCompositeRing::Ptr ring = new QORSGCompositeRingDefaultImpl;
  QORGraphicAttributeSet read;
};

}  // namespace

TEST_F(QORCompTopologyTest, NumbersAllThatTheBodyHolds) {
  const std::vector<QORGraphicPrimitive*> gps = Fill();
  const int dimensions[] = {2, 1, 0, 1, 1};
  // The face comes first, then the edge, the boundary point and the wires, whatever the order of
  // adding; the wires keep their own order as 3 and 4.
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(topology->GetElt(i), gps[i]);
    EXPECT_EQ(topology->GetEltIndex(gps[i]), i);
    EXPECT_EQ(topology->GetEltDimension(i), dimensions[i]);
    EXPECT_EQ(topology->GetEltAttribut(i, read), S_OK);
    EXPECT_EQ(read.GetColor(), i + 1u);
    EXPECT_EQ(gps[i]->GetShareCount(), 1u);
  }
  // The nearest numbers outside 0 to 4.
  for (const int outside : {-1, 5}) {
    EXPECT_EQ(topology->GetElt(outside), nullptr);
    EXPECT_EQ(topology->GetFace(outside), nullptr);
    EXPECT_EQ(topology->GetEltDimension(outside), -1);
    EXPECT_EQ(topology->SetEltAttribut(outside, read), E_FAIL);
    EXPECT_EQ(topology->SetFaceAttribut(outside, read), E_FAIL);
    EXPECT_EQ(topology->SetIsoAttribut(outside, read), E_FAIL);
  }
  EXPECT_EQ(topology->GetFace(0), gps[0]);
  EXPECT_EQ(topology->GetEdge(0), gps[1]);
  // Numbers within one type start at 0 again, so wire 1 is element 4.
  EXPECT_EQ(topology->GetElt(QORWireEdge, 1), gps[4]);
  gps[4]->SetZRWId(77);
  EXPECT_EQ(topology->GetEltByDIZId(QORWireEdge, 77), gps[4]);
  EXPECT_EQ(topology->GetNumberOfElt(QORWireEdge), 2);
  EXPECT_EQ(topology->GetGPSet()->GetType(), QORBoundaryPoint);
  int count = 0;
  // One iso, made of the two lines that Fill passed together.
  EXPECT_NE(topology->GetIso(0, &count), nullptr);
  EXPECT_EQ(count, 2);

  // Points of a boundary share their attributes, wires don't.
  EXPECT_EQ(topology->SetEltAttribut(QORBoundaryPoint, 9, Colored(8)), S_OK);
  EXPECT_EQ(topology->SetEltAttribut(QORWireEdge, 0, Colored(9)), S_OK);
  // There is no point 9, yet setting it reached the shared attributes, so point 0 reads 8. Wire 1
  // keeps its 5 after wire 0 was changed.
  EXPECT_TRUE(SUCCEEDED(topology->GetEltAttribut(QORBoundaryPoint, 0, read)) && read.GetColor() == 8);
  EXPECT_TRUE(SUCCEEDED(topology->GetEltAttribut(QORWireEdge, 1, read)) && read.GetColor() == 5);
}

TEST_F(QORCompTopologyTest, ReplacesAndLetsGo) {
  const std::vector<QORGraphicPrimitive*> gps = Fill();
  // Keeps the old wire alive after its replacement, so its counts can be read: one reference, this
  // one, and no share.
  const QORHolder<QORGraphicPrimitive> wire = QORHold(gps[4]);
  QORGraphicPrimitive* const newWire = MakeLine();
  EXPECT_EQ(topology->ReplaceElt(QORWireEdge, 1, newWire), S_OK);
  EXPECT_EQ(topology->GetElt(4), newWire);
  EXPECT_EQ(wire->GetRefCount(), 1u);
  EXPECT_EQ(wire->GetShareCount(), 0u);

  topology->SetElt(0, MakeLine());  // no face
  QOR3DFaceGP* const face = Make({});
  // The face to be replaced must be named: with null the call returns S_OK but leaves the old face
  // in place.
  EXPECT_EQ(topology->ReplaceFace(0, nullptr, face), S_OK);
  EXPECT_EQ(topology->GetFace(0), gps[0]);
  EXPECT_EQ(topology->ReplaceFace(0, topology->GetFace(0), face), S_OK);
  EXPECT_EQ(topology->GetFace(0), face);
  EXPECT_EQ(topology->SetGPSet(nullptr), S_OK);
  // Number 2 is then empty and does not pass to the first wire.
  EXPECT_EQ(topology->GetElt(2), nullptr);
}

TEST_F(QORCompTopologyTest, FailsWithoutABody) {
  Fill();
  // Checks that the count of faces, the attributes and element 0 agree on whether the body is
  // reached.
  const auto isBound = [&] {
    EXPECT_EQ(topology->GetFaceAttribut(0, read), topology->GetNumberOfFaces() ? S_OK : E_FAIL);
    EXPECT_EQ(topology->GetElt(0) != nullptr, topology->GetNumberOfFaces() == 1);
    return topology->GetNumberOfFaces() == 1;
  };
  EXPECT_TRUE(isBound());
  // A rep of another kind, which counts as no body.
  const Owned<QOR3DCustomRep> other(QOR3DCustomRep::CreateRep());
  classicRep->SetRep(other.get(), 1);
  EXPECT_FALSE(isBound());
  EXPECT_EQ(topology->AddEdge(nullptr), E_FAIL);
  // The content stays in the body, so the face counts again further down without another Fill.
  classicRep->SetRep(body.get(), 1);
  ring->RemoveComposite(classicRep, QORRingAnnounce);
  EXPECT_FALSE(isBound());
  ring->AddComposite(classicRep, QORRingAnnounce);
  EXPECT_TRUE(isBound());
  // Drops the test's hold on the ring; the topology outlives it and must notice.
  ring = nullptr;
  EXPECT_FALSE(isBound());
}

TEST_F(QORCompTopologyTest, IsNotTakenForAMeshInStreams) {
  const auto copy = CompositeStreams::ReadAs<QORSGCompositeRing>(CompositeStreams::Write(ring));
  ASSERT_TRUE(copy);
  EXPECT_FALSE(copy->GetView(QORCompMesh::Trait()));
}

TEST_F(QORCompTopologyTest, TheBodyIsDrawnByItsViewMode) {
  // Notes one letter for each primitive drawn; a face is M if a material is set at that moment,
  // else F.
  struct Probe : QORRepRender {
    using QORRepRender::QORRepRender;
    void Draw3DFace(QOR3DFaceGP&) override { drawn += GetCurrentMaterial() ? 'M' : 'F'; }
    void Draw3DEdge(QOR3DEdgeGP&) override { drawn += 'E'; }
    void Draw3DLine(QOR3DLineGP&) override { drawn += 'L'; }
    void Draw3DMarker(QOR3DMarkerGP&) override { drawn += 'P'; }
    std::string drawn;
  } render(support);
  Fill();
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  EXPECT_EQ(
      topology->AddFace(Make({.vertices = {0, 0, 0, 20, 0, 0, 0, 20, 0}}), nullptr, material.get(), nullptr),
      S_OK);
  // The long side of the new face is 28.28, and half of that is 14.14.
  EXPECT_NEAR(body->GetBoundingElement().GetRadius(), 14.2, 0.3);
  render.BeginDraw(viewpoint);
  render.SetViewMode(2, 0);
  // The modes add up, as none is switched off between rounds. Materials turn only the second face
  // into M; edges add the edge, the point and two more lines, so that the two iso lines and two
  // wires make four.
  for (const auto& [mode, expected] :
       {std::pair{QORViewFaces, "FFLL"}, {QORViewMaterials, "FMLL"}, {QORViewEdges, "FMELLLLP"}}) {
    render.SetViewMode(mode, 1);
    body->Draw(render, 0);
    // Takes the record and empties it for the next mode.
    EXPECT_EQ(std::exchange(render.drawn, {}), expected);
  }
  render.EndDraw(viewpoint);
}
