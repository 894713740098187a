/*
 * Walks small scene graphs with a visitor and checks the geometry, colours and matrices it
 * reports, then reads some of the node adapters directly. Several tests build a scene and hand its
 * root to a survey, whose constructor performs the whole walk, so its sums are final as soon as it
 * exists. During the walk the visitor calls back with raw positions, and the survey asks the
 * visitor's context for the matrix and attributes that hold at that moment.
 */
#include <algorithm>
#include <gmock/gmock.h>
#include <set>

#include "filters/QORVisLayerFilter.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/Stage.h"
#include "surfacic/QORMonoWireRep.h"
#include "visit/VisSGVisitor.h"

namespace {

using namespace BoxBodies;
using testing::ElementsAre;

constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF;

// Reps end through Destroy instead of delete, so the scene pointer needs a deleter of its own.
struct Destroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Scene = std::unique_ptr<QORRep, Destroyer>;

// Measures what it is shown, in the frame of the root.
struct Survey : VisSGOperatingVisitor {
  explicit Survey(QORRep& root, const VisSGVisitorStrategyDefine& define = {}) {
    GetVisitor(visitor);
    // The reference that GetVisitor handed out is given back at once; the pointer stays usable
    // because the base object still holds the visitor.
    visitor->Release();
    visitor->SetStrategy(define);
    // The callbacks already reach the overrides below, since Survey is the dynamic type in the
    // body of its own constructor; overrides in a class derived from it would not be called.
    EXPECT_EQ(visitor->VisitSG(*root.GetIVisSGNode()), S_OK);
    EXPECT_EQ(open, 0);
  }

  using VisSGOperatingVisitor::BeginVisit;
  using VisSGOperatingVisitor::EndVisit;
  using VisSGOperatingVisitor::Visit;
  HRESULT BeginVisit(IVisSGObject&, unsigned char&) override { return ++open, S_OK; }
  HRESULT Visit(IVisSGObject&, unsigned char&) override { return ++objects, S_OK; }
  HRESULT EndVisit(IVisSGObject&) override { return --open, S_OK; }
  HRESULT VisitPoint(_VisDataType, void*) override { return ++points, S_OK; }
  HRESULT VisitLine(_VisDataType, void*, void*) override { return ++lines, S_OK; }
  HRESULT VisitTriangle(_VisDataType type, void* first, void* second, void* third) override {
    const QORMathVector a = Place(type, first), b = Place(type, second), c = Place(type, third);
    ++triangles;
    area += ((b - a) ^ (c - a)).Norm() / 2;
    // Signed volume of the tetrahedron between the triangle and the origin. Over a closed surface
    // the parts outside cancel and the enclosed volume is left, provided that all triangles are
    // wound alike.
    volume += a * (b ^ c) / 6;
    uint8_t color[4] = {};
    Context().GetAttribute(VisAttributeID_Color, VisDataType_UInt8x4, color);
    // Packs red first, so 255, 0, 0, 255 becomes 0xFF0000FF. The first byte is widened to unsigned
    // before the shift because 255 << 24 does not fit a 32-bit int.
    colors.insert(uint32_t{color[0]} << 24 | color[1] << 16 | color[2] << 8 | color[3]);
    float normals[3][3];
    withNormals += SUCCEEDED(Context().GetTriangleComponent(VisVertexComponent_Normal, VisDataType_Floatx3,
                                                            normals[0], normals[1], normals[2]));
    return S_OK;
  }

  VisSGVisitorContext& Context() { return visitor->GetVisitorContext(); }
  QORMathVector Place(_VisDataType type, void* position) {
    double p[3];
    EXPECT_EQ(VisSGValue(type, position).ConvertData(0, VisDataType_Doublex3, p), S_OK);
    QOR4x4Matrix matrix;
    Context().GetLocalToGlobalMatrix(matrix);
    // The position is placed as a point, so that shifts count, and the origin is taken off to get
    // a vector for the products above.
    return matrix * QORMathPoint(p[0], p[1], p[2]) - QORMathPoint();
  }

  VisSGVisitor* visitor;
  int open = 0, objects = 0, points = 0, lines = 0, triangles = 0, withNormals = 0;
  double area = 0, volume = 0;
  std::set<uint32_t> colors;
};

VisSGVisitorStrategyDefine Without(VisSGVisitorStrategy_GeomRemoval removal) {
  VisSGVisitorStrategyDefine define;
  define.SetFilterApply(removal, 1);
  return define;
}

TEST(Visitor, MeasuresABoxOfEveryKindOfRep) {
  for (QOR3DRep* const box : std::initializer_list<QOR3DRep*>{
           MakeRep(MakeFaceGP(MakeBoxFace<uint32_t>(false)), {}), MakeSurfacicBody(), MakePackedBody()}) {
    SCOPED_TRACE(box->IsA());
    const bool isBody = !box->IsAKindOf(QOR3DCustomRep::ClassName());
    // A quarter turn about z that also doubles all lengths: areas grow by 4, volumes by 8, and the
    // winding is kept since the determinant is positive.
    const QOR4x4Matrix doubled(QORMathVector(0, 2, 0), QORMathVector(-2, 0, 0), QORMathVector(0, 0, 2),
                               QORMathVector(1, 0, 0));
    const Scene root(MakeBag(doubled, MakeBag(QOR4x4Matrix(QORMathVectorf(5, 6, 7)), box)));
    const Survey survey(*root);
    EXPECT_EQ(survey.triangles, 12);
    EXPECT_NEAR(survey.area, 4 * Area, 1e-9);
    EXPECT_NEAR(survey.volume, 8 * Volume, 1e-9) << "all are wound alike";
    EXPECT_EQ(survey.lines, isBody ? 3 : 0);
    EXPECT_EQ(survey.points, box->IsAKindOf(QORSurfacicRep::ClassName())) << "indexed markers have no items";
  }
}

TEST(Visitor, MatricesComeOnTopOfThoseAbove) {
  struct Corner : VisSGOperatingVisitor {
    HRESULT VisitPoint(_VisDataType, void*) override {
      // The matrix has to be fetched during the callback; once the walk is over, the context
      // answers with E_FAIL.
      return visitor.GetVisitorContext().GetLocalToGlobalMatrix(matrix);
    }
    VisSGVisitor visitor{this};
    QOR4x4Matrix matrix;
  } corner;
  const QOR4x4Matrix turn(QORMathVector(0, 1, 0), QORMathVector(-1, 0, 0), QORMathVector(0, 0, 1),
                          QORMathVector());
  const Scene root(MakeBag(turn, MakeBag(QOR4x4Matrix(QORMathVectorf(5, 0, 0)), MakeSurfacicBody())));
  corner.visitor.VisitSG(*root->GetIVisSGNode());
  // The inner shift takes the origin to (5, 0, 0) and the outer turn takes that to (0, 5, 0); in
  // the opposite order y would be 0.
  EXPECT_EQ((corner.matrix * QORMathPoint()).y, 5);
  EXPECT_EQ(corner.visitor.GetVisitorContext().GetLocalToGlobalMatrix(corner.matrix), E_FAIL);
}

TEST(Visitor, TakesEveryDrawTypeApart) {
  const struct {
    unsigned type;
    int points, lines, triangles;
  } cases[] = {{VisDrawType_Points, 6, 0, 0},
               {VisDrawType_Lines, 0, 3, 0},
               {VisDrawType_LineStrip, 0, 5, 0},
               {VisDrawType_LineLoop, 0, 6, 0},
               {VisDrawType_Triangles, 0, 0, 2},
               {VisDrawType_TriangleStrip, 0, 0, 4},
               {VisDrawType_TriangleFan, 0, 0, 4},
               {VisDrawType_LineStripRestart, 0, 4, 0},
               {VisDrawType_LineLoopRestart, 0, 6, 0},
               {VisDrawType_TriangleStripRestart, 0, 0, 2},
               {VisDrawType_TriangleFanRestart, 0, 0, 2}};
  for (const auto& [type, points, lines, triangles] : cases) {
    std::vector<uint16_t> indices = {0, 1, 2, 3, 4, 5};
    // The restart index cuts the six points into two pieces of three: line strips then give 2 + 2
    // lines, loops 3 + 3, and strips or fans of triangles 1 + 1. The comparison relies on the
    // restart types being numbered after the plain ones.
    if (type >= VisDrawType_LineStripRestart) indices.insert(indices.begin() + 3, 0xFFFF);
    const Scene group(
        VisPrimitiveGroupRep::CreateRep(MakeVisPrimitive({Corners, Corners + 18}, type, indices).release(),
                                        *Held<VisAttribute>(new VisAttribute)));
    const Survey survey(*group);
    EXPECT_EQ(std::tie(survey.points, survey.lines, survey.triangles), std::tie(points, lines, triangles))
        << type;
  }
}

TEST(Visitor, WhatABagImposesDoesNotReachItsSiblings) {
  QOR3DBagRep* const imposing = MakeBag({}, MakeBag({}, MakeSquare(0, 0, 0, 1, Red)));
  imposing->SetGraphicAttributeSet(FaceLook(Blue));
  // The colour passes through the nested bag and covers the red of the square; with inheritance
  // switched off the red comes back.
  imposing->SetInheritanceMode(QORInheritColor);
  const Scene root(MakeBag({}, MakeSquare(0, 0, 0, 1, Green)));
  root->AddChild(*imposing);
  root->AddChild(*MakeSquare(0, 0, 0, 1, Green));
  EXPECT_THAT(Survey(*root).colors, ElementsAre(Blue, Green));
  VisSGVisitorStrategyDefine define;
  define.SetAttributeApply(VisSGVisitorStrategy_AttributeApply_Inheritance, 0);
  EXPECT_THAT(Survey(*root, define).colors, ElementsAre(Green, Red));
}

TEST(Visitor, StrategiesLeaveOutWhatIsAskedFor) {
  QOR3DRep *const hidden = MakeSquare(0, 0, 0, 1, Red), *const unpickable = MakeSquare(0, 0, 0, 1, Green);
  const Scene root(MakeBag({}, hidden));
  root->AddChild(*unpickable);
  hidden->SetShowMode(1, 0);
  unpickable->SetPickMode(1);
  // By default both are visited; a removal must be asked for.
  EXPECT_THAT(Survey(*root).colors, ElementsAre(Green, Red));
  EXPECT_THAT(Survey(*root, Without(VisSGVisitorStrategy_GeomRemoval_Hidden)).colors, ElementsAre(Green));
  EXPECT_THAT(Survey(*root, Without(VisSGVisitorStrategy_GeomRemoval_Unpickable)).colors, ElementsAre(Red));

  // The bag, two reps and two primitives make 5 objects; without the primitives 3 are left, and at
  // the level of groups the bag alone. At none of these levels are triangles taken apart.
  for (const auto& [level, objects] :
       {std::pair(VisSGVisitorStrategy_Level_Primitives, 5), std::pair(VisSGVisitorStrategy_Level_Nodes, 3),
        std::pair(VisSGVisitorStrategy_Level_Groups, 1)}) {
    VisSGVisitorStrategyDefine define;
    define.SetVisitLevel(level);
    const Survey survey(*root, define);
    EXPECT_TRUE(survey.objects == objects && survey.triangles == 0) << survey.objects;
  }
}

TEST(Visitor, AFilterHoldsBelowItsBag) {
  const auto ofLayer = [](unsigned layer, uint32_t color) {
    QOR3DRep* const rep = MakeSquare(0, 0, 0, 1, color);
    rep->SetLayerNumber(layer);
    return rep;
  };
  unsigned char shown[QORVisLayerFilter::LayerCount] = {};
  shown[8] = 1;
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // The holder lets go of the filter at the end of this statement, so the bag has to keep a
  // reference of its own.
  bag->AddFilter(Held<QORVisFilter>(QORVisLayerFilter::Create(shown, QORVisFilterReplace)).get());
  bag->AddChild(*ofLayer(7, Red));
  bag->AddChild(*ofLayer(8, Green));
  const Scene root(MakeBag({}, ofLayer(7, Blue)));
  root->AddChild(*bag);
  root->AddChild(*ofLayer(7, Blue));
  const Survey survey(*root);
  EXPECT_THAT(survey.colors, ElementsAre(Blue, Green));
  VisSGVisitorStrategyDefine define;
  define.SetFilterApply(VisSGVisitorStrategy_GeomRemoval_Layer, 0);
  // One square of four is filtered out, so three times the full count equals four times the
  // filtered one; with two triangles a square, 3 * 8 = 4 * 6.
  EXPECT_EQ(3 * Survey(*root, define).triangles, 4 * survey.triangles);
}

TEST(Visitor, NormalsComeOnRequest) {
  const Scene ball(MakeBall(0, 0, 0, 1, Red));
  const Survey survey(*ball);
  // Without the first condition a walk that found nothing would pass as 0 = 0.
  EXPECT_TRUE(survey.triangles > 0 && survey.withNormals == survey.triangles);
  VisSGVisitorStrategyDefine define;
  define.SetVertexCompVisit(VisSGVisitorStrategy_VertexCompVisit_Normal, 0);
  EXPECT_EQ(Survey(*ball, define).withNormals, 0);
}

TEST(Visitor, ValuesAreReadInAnyTypeOfTheirSize) {
  const float numbers[] = {1.9f, -2.9f, 3};
  const VisSGValue value(VisDataType_Floatx3, numbers);
  int32_t whole[3] = {};
  EXPECT_EQ(value.ConvertData(0, VisDataType_Int32x3, whole), S_OK);
  // Conversion cuts off the fraction towards zero, so -2.9 becomes -2. The number of components
  // must match, and the single value sits at index 0.
  EXPECT_THAT(whole, ElementsAre(1, -2, 3));
  EXPECT_EQ(value.ConvertData(0, VisDataType_Floatx2, whole), E_FAIL);
  EXPECT_EQ(value.ConvertData(1, VisDataType_Int32x3, whole), E_FAIL);
}

// The objects behind the primitives of a node, in the order of its iteration.
std::vector<void*> List(IVisSG3DPrimitiveIterator& node) {
  std::vector<void*> objects;
  void *state = nullptr, *item = nullptr;
  node.StartIteration(state);
  for (IVisSGPrimitive* primitive; SUCCEEDED(node.GetNext(state, item));) {
    EXPECT_EQ(node.GetPrimitive(item, primitive), S_OK);
    // GetPrimitive hands out a reference, which the holder gives back at once; the list keeps bare
    // pointers and owns nothing.
    objects.push_back(Held<IVisSGPrimitive>(primitive)->GetObject());
  }
  EXPECT_EQ(node.GetNext(state, item), E_FAIL);
  node.EndIteration(state);
  return objects;
}

TEST(Adapters, AWireListsItsPointsAndThenItsEdges) {
  QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
  const Scene root(wire);
  QORGraphicPrimitive *const edge = new QOR3DLineGP(Corners, 3, 1, 1), *const point = new QOR3DMarkerGP(
                                                                           Corners, 1, CROSS, 1);
  wire->AddGeomElt(QORWireEdge, edge, QORAllocateAttributes(LineLook(Red)));
  wire->AddGeomElt(QORBoundaryPoint, point, QORAllocateAttributes({}));
  IVisSG3DBody& body = *wire->GetIVisSG3DBody();
  EXPECT_THAT(List(body), ElementsAre(point, edge));
  unsigned count = 9;
  // An unknown type must also reset the count, which starts at 9 to show it.
  EXPECT_TRUE(body.GetNumberOfElements(5, count) == E_INVALIDARG && count == 0);
  EXPECT_TRUE(body.GetNumberOfElements(QORWireEdge, count) == S_OK && count == 1);
  IVisSGPrimitive* primitive = nullptr;
  EXPECT_EQ(body.GetElement(QORWireEdge, 1, primitive), E_FAIL);
}

TEST(Adapters, ACustomRepHoldsAReferenceOfItsOwn) {
  QOR3DCustomRep* const rep = MakeSquare(0, 0, 0, 1, Red);
  const Scene root(rep);
  void *found = nullptr, *item = nullptr;
  ASSERT_EQ(rep->GetIVisSGNode()->QueryInterface(IID_IVisSG3DPrimitiveGroup, &found), S_OK);
  const Held<IVisSG3DPrimitiveGroup> group(static_cast<IVisSG3DPrimitiveGroup*>(found));
  const Held<QOR3DLineGP> line(new QOR3DLineGP(Corners, 2, 1, 1));
  auto* const primitive = static_cast<IVisSGPrimitive*>(line->GetInterface());
  ASSERT_EQ(group->AddPrimitive(primitive, item), S_OK);
  EXPECT_THAT(List(*group), ElementsAre(line.get(), rep->GetGP(0)));
  uint8_t thickness = 3;
  EXPECT_EQ(group->SetPrimitiveAttribute(item, VisAttributeID_Thickness, VisDataType_UInt8, &thickness),
            S_OK);
  // The variable is cleared within the call, so the 3 checked next can only come from the group.
  group->GetPrimitiveAttribute(item, VisAttributeID_Thickness, VisDataType_UInt8, &(thickness = 0));
  EXPECT_EQ(thickness, 3);
  EXPECT_EQ(group->RemovePrimitive(primitive), S_OK);
  EXPECT_EQ(group->RemovePrimitive(primitive), E_FAIL);
  // The holder of the line owns one reference and this call adds the second, so the group has kept
  // none after the removal.
  EXPECT_EQ(primitive->AddRef(), 2u);
  primitive->Release();
}

}  // namespace
