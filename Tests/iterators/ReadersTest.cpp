// Whatever class of rep holds a solid, all ways of reading find the same one.
#include <gtest/gtest.h>

#include "clouds/QOR3DUniformLatticeRep.h"
#include "exchange/RoundTrip.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QORVid3DBagRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransaction.h"
#include "scenegraph/QORSGReadOnlyTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/BoxBodies.h"
#include "support/ReportCapture.h"
#include "support/SceneMeasurer.h"
#include "support/Stage.h"
#include "support/UVCylinder.h"
#include "visit/VisSGVisitor.h"

namespace {

// By a visitor of interfaces.
struct VisitedVolume : VisSGOperatingVisitor {
  // The whole visit happens in here. The context belongs to the local visitor, so VisitTriangle
  // may use it during this constructor and not later.
  explicit VisitedVolume(QORRep& rep) {
    VisSGVisitor visitor(this);
    context = &visitor.GetVisitorContext();
    visitor.VisitSG(*rep.GetIVisSGNode());
    visitor.SetOperatingVisitor(nullptr);
  }
  // Corners come in the given data type and in local coordinates; each is turned into three
  // doubles and then placed globally. The tetrahedra between the origin and the triangles add up
  // to the volume of a closed solid. A mirror has a negative determinant and turns the triangles
  // round, so each share changes its sign, which the -6 undoes.
  HRESULT VisitTriangle(_VisDataType type, void* first, void* second, void* third) override {
    QOR4x4Matrix matrix;
    context->GetLocalToGlobalMatrix(matrix);
    const auto place = [&](void* corner) {
      double p[3];
      VisSGValue(type, corner).ConvertData(0, VisDataType_Doublex3, p);
      return QORMathVector(matrix * QORMathPoint(p));
    };
    volume += place(first) * (place(second) ^ place(third)) / (matrix.GetDeterminant() < 0 ? -6 : 6);
    return S_OK;
  }

  VisSGVisitorContext* context;
  double volume = 0;
};

// By transactions, which know no placements.
double ReadVolume(QORSGReadOnlyTransaction& cursor) {
  double volume = 0;
  for (unsigned i = 0; i < cursor.GetChildRepCount(); ++i) {
    QORRep* const parent = cursor.GetCurrentRep();
    cursor.MoveToChildRep(i);
    volume += ReadVolume(cursor);
    cursor.MoveToRep(parent);
  }
  QORSGPrimitiveReadOnlyTransaction* mesh = nullptr;
  // Without a primitive to open, the volume is that of the children alone.
  if (FAILED(cursor.CreatePrimitiveReadOnlyTransaction(mesh, 0))) return volume;
  unsigned count = 0;
  do {
    // Counted before the filter, since the check below compares with the number of all primitives.
    // The continue jumps to the loop's condition, so the next sibling is still reached.
    ++count;
    if (!mesh->IsCurrentAQOR3DFaceGP() && !mesh->IsCurrentAVisPrimitive()) continue;
    // Buffer sizes are in bytes, hence the divisions here and the undivided sizes for FillBuffer.
    std::vector<QORMathPointf> points(mesh->GetBufferSize(SGBufferVertices) / sizeof(QORMathPointf));
    std::vector<uint32_t> corners(mesh->GetBufferSize(SGBufferIndices32) / sizeof(uint32_t));
    mesh->FillBuffer(points.data(), mesh->GetBufferSize(SGBufferVertices), SGBufferVertices);
    mesh->FillBuffer(corners.data(), mesh->GetBufferSize(SGBufferIndices32), SGBufferIndices32);
    const auto at = [&](size_t i) { return QORMathVector(QORMathPoint(points[corners[i]])); };
    for (size_t i = 0; i < corners.size(); i += 3) volume += at(i) * (at(i + 1) ^ at(i + 2)) / 6;
  } while (SUCCEEDED(mesh->MoveToNextSibling()));
  EXPECT_EQ(count, cursor.GetPrimitiveCount());
  cursor.ClosePrimitiveTransaction(mesh);
  return volume;
}

// A host's own class.
struct HostRep : QOR3DRep {
  // Readers get the box at index 0 and null at any other.
  QORGraphicPrimitive* GetGeomElement(int index) override { return index == 0 ? box.get() : nullptr; }
  Held<QORGraphicPrimitive> box{BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint32_t>(false))};
};

QOR3DRep* MakeInstances() {
  const std::vector<uint32_t> sides{0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 4, 4, 1, 5,
                                    2, 6, 3, 3, 6, 7, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5};
  VisPrimitiveGroupBuilder builder;
  const auto points = builder.MakeBuffer(std::vector<float>(BoxBodies::Corners, BoxBodies::Corners + 24));
  builder.AddComponent(VisVertexComponent_Position, points, 8, 3, VisDataType_Float);
  builder.SetIndices(sides);
  // Twice as large, and in a mirror.
  const float places[2][16] = {{2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 9, 0, 0, 1},
                               {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
  // Each matrix has 16 floats, with the shift in the last four. The instances have 2 * 2 * 2 = 8
  // times and once the volume of the box, together 9.
  builder.SetInstances(2, builder.MakeBuffer(places));
  return builder.CreateRep(VisDrawType_Triangles);
}

TEST(Readers, FindTheSolidInEveryClassOfRep) {
  constexpr double Box = BoxBodies::Volume;
  const QORMathVectorf u(1, 0, 0), v(0, 2, 0), w(0, 0, 3);
  // Wraps the rep in two bags, the inner one with a shift, which must not change any volume.
  const auto moved = [](QOR3DRep* rep) {
    auto* const bag = QORVid3DBagRep::CreateRep();
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(5, 6, 7)));
    bag->AddChild(*rep);
    return MakeBag({}, bag);
  };
  // The coarser level is a box of twice the height, so a reader that took the wrong level, or
  // both, would find 2 or 3 times the volume.
  const auto levels = [&](QOR3DRep* finest) {
    auto* const rep = QOR3DLodRep::CreateRep();
    rep->AddLod(moved(finest), 0.1f);
    rep->AddLod(QOR3DCuboidRep::CreateRep({}, u, v, w * 2, 1), 1);
    return rep;
  };
  // Three cells of three numbers each, with a gap between 1 and 5, so the lattice holds 3 boxes.
  const int cells[] = {0, 0, 0, 1, 0, 0, 5, 0, 0};
  const Held<QORSurfacicRep> motif(BoxBodies::MakeSurfacicBody());
  // Transactions have a number of their own: of the two instances, worth 9 boxes, they see the
  // stored mesh, worth 1.
  const struct {
    QOR3DRep* rep;
    double volume, inTransactions;
  } cases[] = {{QOR3DCanonicalCuboidRep::CreateRep(QORMathPoint(), QORMathVector(u), QORMathVector(v),
                                                   QORMathVector(w)),
                Box, Box},
               {QOR3DCuboidRep::CreateRep({}, u, v, w, 1), Box, Box},
               {QOR3DCylinderRep::CreateRep({}, {0, 0, 2}, 1, nullptr), 2 * M_PI, 2 * M_PI},
               {QOR3DUniformLatticeRep::CreateRep(motif.get(), nullptr, 3, cells, true), 3 * Box, 3 * Box},
               {MakeInstances(), 9 * Box, Box},
               {levels(QOR3DCuboidRep::CreateRep({}, u, v, w, 1)), Box, Box},
               {levels(BoxBodies::MakeSurfacicBody()), Box, Box},
               {moved(QOR3DCuboidRep::CreateRep({}, u, v, w, 1)), Box, Box},
               {new HostRep, Box, Box},
               {BoxBodies::MakePackedBody(), Box, Box}};
  for (const auto& [rep, volume, inTransactions] : cases) {
    ASSERT_TRUE(rep);
    // Names the class in a failure, since all cases share the same lines.
    SCOPED_TRACE(rep->IsA());
    const Held<QOR3DRep> creation(rep);  // a root leaves this reference to its maker
    // The 5 percent leave room for flat facets in place of the round side of the cylinder.
    EXPECT_NEAR(SceneMeasurer(*rep).volume, volume, 0.05 * volume);
    EXPECT_NEAR(VisitedVolume(*rep).volume, volume, 0.05 * volume);
    QORSceneGraph graph;
    graph.AttachTo(rep);
    QORSGReadOnlyTransaction* cursor = nullptr;
    graph.CreateReadOnlyTransaction(cursor);
    EXPECT_NEAR(ReadVolume(*cursor), inTransactions, 0.05 * volume);
    graph.CloseTransaction(cursor);
  }
}

TEST(Readers, VisitWhatACoarseBodyRefinesTo) {
  const Scene scene(UVCylinder::MakeCylinder());
  // A prism inscribed in the cylinder needs 33 sides to come this close to pi; with 32 it lacks
  // slightly more than 0.02.
  EXPECT_NEAR(VisitedVolume(*scene).volume, M_PI, 0.02);
}

// The ends of lines, and the triangles, by iterators or by interfaces.
struct Found : QORVizIteratorVisitor, VisSGOperatingVisitor {
  // Runs the whole visit, so the lists are complete once the object exists. Triangles have to be
  // asked for, or the iterators would not hand them out.
  Found(QORRep& rep, bool byInterfaces) {
    VisitTriangles(1);
    if (byInterfaces) {
      VisSGVisitor visitor(this);
      visitor.VisitSG(*rep.GetIVisSGNode());
      visitor.SetOperatingVisitor(nullptr);
    } else {
      QORVizIteratorVisitor::Visit(rep);
    }
  }
  // Takes the vertices of the curve in a row, while VisitLine gets segments and keeps the start of
  // each, so an open line has one point fewer there.
  void VisitCurve(QORVizCurveIterator& curve) override {
    void* handle = nullptr;
    curve.StartIteration(handle, QORVizIterateVertices);
    for (QORVizCurveIterator::QORVizCurveItem item; SUCCEEDED(curve.GetNext(handle, item));)
      points.emplace_back(item.vertex);
    curve.EndIteration(handle);
  }
  HRESULT VisitLine(_VisDataType, void* from, void*) override {
    points.emplace_back(static_cast<float*>(from));
    return S_OK;
  }
  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem&) override { ++triangles; }
  HRESULT VisitTriangle(_VisDataType, void*, void*, void*) override { return ++triangles, S_OK; }

  std::vector<QORMathPoint> points;
  int triangles = 0;
};

TEST(Readers, GetTheLinesOfAnArc) {
  const Scene scene(
      MakeRep(new QOR3DArcCircleGP({1, 2, 3}, {0, 0, 1}, 50, {1, 0, 0}, 0, static_cast<float>(M_PI), 0), {}));
  for (const bool byInterfaces : {false, true}) {
    const Found lines(*scene, byInterfaces);
    // More than 10 points show that the half circle was divided finely and not replaced by its
    // chord.
    ASSERT_GT(lines.points.size(), 10u);
    for (const QORMathPoint& point : lines.points) ASSERT_NEAR(point.DistanceTo({1, 2, 3}), 50, 0.01);
  }
}

// A host's own kind of primitive: two squares side by side, with a line around them.
class Board : public QORGraphicPrimitive {
 public:
  // The second square goes through the render that PushMatrix returned, which places it 1 further
  // in x; the border is drawn after PopMatrix and so is not moved.
  void Draw(QORRender& render) override {
    _square->Draw(render);
    QOR4x4Matrix beside(QORMathVectorf(1, 0, 0));
    QORRender* const placed = render.PushMatrix(beside);
    _square->Draw(*placed);
    render.PopMatrix(placed);
    _border->Draw(render);
  }

 private:
  // The square reaches from x = -1 to 0 and its moved copy from 0 to 1, so the border of 2 by 1
  // runs around both.
  static constexpr float Up[] = {0, 0, 1}, Square[] = {-1, 0, 0, 0, 0, 0, 0, 1, 0, -1, 1, 0},
                         Border[] = {-1, 0, 0, 1, 0, 0, 1, 1, 0, -1, 1, 0};
  const Held<QOR3DFaceGP> _square{MakeFlatFace(Square, Up)};
  const Held<QOR3DLineGP> _border{new QOR3DLineGP(Border, 4, QORCopyPoints, QORLineClosed)};
};

TEST(Readers, GetWhatAHostsOwnPrimitiveDraws) {
  constexpr uint32_t Red = 0xFF0000FF;
  Stage stage;
  QOR3DCustomRep& rep = *MakeRep(new Board, FaceLook(Red));
  stage.Add(&rep);
  stage.Draw();
  for (const int x : {75, 125}) {
    EXPECT_EQ(stage.At(x, 50), Red);
    QORPickPathList hits;
    QORPickingRender(stage.GetSupport(), static_cast<float>(x), 50, 0.5f, 0.5f, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    // One path, though the primitive draws three things.
    EXPECT_EQ(hits.GetPathCount(), 1);
  }
  QORMathPoint low, high;
  EXPECT_EQ(stage.MeasureBox(rep, low, high), S_OK);
  EXPECT_NEAR(high.x - low.x, 2, 1e-5);

  for (const bool byInterfaces : {false, true}) {
    const Found found(rep, byInterfaces);
    EXPECT_EQ(found.triangles, 4);
    // The closed border has four segments, so four starts by interfaces; iterators may add the
    // closing point, hence at least 4.
    EXPECT_GE(found.points.size(), 4u);
  }
  EXPECT_NEAR(SceneMeasurer(rep).area, 2, 1e-5);
  QORSceneGraph graph;
  graph.AttachTo(&rep);
  QORSGReadOnlyTransaction* cursor = nullptr;
  graph.CreateReadOnlyTransaction(cursor);
  QORSGPrimitiveReadOnlyTransaction* mesh = nullptr;
  ASSERT_EQ(cursor->CreatePrimitiveReadOnlyTransaction(mesh, 0), S_OK);
  // Both squares are in one mesh: 4 triangles of 3 indices, 48 bytes in all.
  EXPECT_EQ(mesh->GetBufferSize(SGBufferIndices32), 4 * 3 * sizeof(uint32_t));
  cursor->ClosePrimitiveTransaction(mesh);
  graph.CloseTransaction(cursor);
  const Truth sent = Measure(FromStream(ToStream(stage.GetViewpoint().GetBag())));
  // Two squares of 1 by 1, and a border of 2 + 1 + 2 + 1 = 6.
  EXPECT_NEAR(sent.area, 2, 1e-3);
  EXPECT_NEAR(sent.length, 6, 1e-3);
}

TEST(Readers, ReportAPrimitiveOfWhichTheyGetNothing) {
  struct Dots : QORGraphicPrimitive {
    void Draw(QORRender& render) override {
      const float point[3] = {};
      render.ImmediateDraw3DMarker(point, 1, DOT);
    }
  };
  const Scene scene(MakeRep(new Dots, {}));
  // The iterators go first and cause the one report; the interfaces then meet the same primitive
  // and stay silent.
  for (const bool byInterfaces : {false, true}) {
    ReportCapture reports;
    EXPECT_EQ(Found(*scene, byInterfaces).triangles, 0);
    EXPECT_EQ(reports.Texts().size(), byInterfaces ? 0 : 1);  // once is enough
  }
}

}  // namespace
