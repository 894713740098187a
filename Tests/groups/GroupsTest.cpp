// Groups of primitives and of nodes, in a frame of the software driver.
#include <algorithm>
#include <gtest/gtest.h>

#include "Engine/VisSceneGraphFactory.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "culling/QORCullingRender.h"
#include "drawing/QORDrawRender.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "picking/PickSupport.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "reps/VisPickingAlgorithm.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/VisSGFactoryCodeExtension.h"
#include "support/EnginePrimitives.h"
#include "support/ReportCapture.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/Vis2DFixedSizeNodeGroupRep.h"
#include "twod/Vis2DPrimitiveGroupRep.h"

namespace {

// The tests shift the low byte away, so 0x000000FF counts as nothing drawn, while Red and Green
// count as covered.
constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF;

// Of a new frame.
int CountCovered(Stage& stage) {
  stage.Draw();
  return static_cast<int>(
      std::ranges::count_if(stage.GetPixels(), [](uint32_t color) { return color >> 8; }));
}

// How many vertices of primitives a new frame hands to a driver.
unsigned CountVertices(Stage& stage) {
  // Takes each vertex layout and draws nothing, so the sum of the counts is all that is left of a
  // frame. A fan of four corners adds 4, whatever its size on the screen.
  struct Counter : QORDrawRender {
    explicit Counter(const QORSupport& support) : QORDrawRender(support) {}
    HRESULT SetVisVerticesDescription(VisVerticesDescription*) override { return S_OK; }
    void DrawArrays(unsigned count) override { vertices += count; }
    unsigned vertices = 0;
  } counter(stage.GetSupport());
  // The lists are emptied first, then the culling render fills them and the counter goes through
  // them. Without the reset, entries of an earlier frame could be counted again. Destructions are
  // locked until both renders are done with the lists.
  QORVisualizationScheduler::LockCachedDestructions();
  for (QORViewpoint* const view : stage.GetSupport().GetListOfViewpoint()) view->ResetFilledDisplayList();
  QORCullingRender(stage.GetSupport()).Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  counter.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  QORVisualizationScheduler::UnlockCachedDestructions();
  return counter.vertices;
}

// What shows the last rep again, as a highlight does.
QOR3DRep* MakeHighlight(std::initializer_list<QORRep*> reps, const list<int>& elements = {}) {
  // The reps go from the outermost to the one to show. With no elements the whole last rep shows,
  // otherwise just the entries that they number.
  const Held<QORRepPath> path(new QORRepPath);
  for (QORRep* const rep : reps) path->AddRep(*rep, 0);
  path->SetSubElementList(elements);
  return new QORVizBasePathElementRep(path.get(), 0);
}

// x is the centre and size is half a side: MakeQuad(1, 0.4f) reaches from 0.6 to 1.4 across and
// from -0.4 to 0.4 upwards.
Held<VisPrimitive> MakeQuad(float x, float size) {
  return MakeVisPrimitive({x - size, -size, 0, x + size, -size, 0, x + size, size, 0, x - size, size, 0},
                          VisDrawType_TriangleFan);
}

Held<VisAttribute> MakeLook(uint32_t color) {
  return MakeAttribute(FaceLook(color));
}

// Entry 0 is red and on the left, entry 1 green and on the right, with a gap from -0.6 to 0.6.
// release() hands the group the reference to each quad. The farthest corner, (1.4, 0.4), is about
// 1.46 from the origin, within the sphere of radius 2.
VisPrimitiveGroupRep* MakeTwoQuads() {
  VisPrimitiveGroupRep* const group =
      VisPrimitiveGroupRep::CreateRep(MakeQuad(-1, 0.4f).release(), *MakeLook(Red));
  group->AddVisPrimitive(MakeQuad(1, 0.4f).release(), *MakeLook(Green));
  group->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
  return group;
}

TEST(VisAttribute, AnswersOnlyWhatWasSet) {
  const Held<VisAttribute> attribute(new VisAttribute);
  float size = 3;
  double wide = 0;
  EXPECT_EQ(attribute->GetValue(VisAttributeID_FixedSize, VisDataType_Float, &size), E_FAIL);
  // A set with the wrong type is refused and stores nothing, as the failing read after it shows.
  EXPECT_EQ(attribute->SetValue(VisAttributeID_FixedSize, VisDataType_UInt32, &size), E_INVALIDARG);
  EXPECT_EQ(attribute->GetValue(VisAttributeID_FixedSize, VisDataType_Float, &size), E_FAIL);
  EXPECT_EQ(attribute->SetValue(VisAttributeID_FixedSize, VisDataType_Float, &size), S_OK);
  EXPECT_TRUE(attribute->GetValue(VisAttributeID_FixedSize, VisDataType_Double, &wide) == S_OK && wide == 3);

  QOR4x4Matrix matrix(QORMathVectorf(1, 2, 3));
  float numbers[16];
  attribute->SetValue(VisAttributeID_TextureMatrix, VisDataType_Matrix4x4Object, &matrix);
  ASSERT_EQ(attribute->GetValue(VisAttributeID_TextureMatrix, VisDataType_Float4x4, numbers), S_OK);
  // The matrix only translates, by (1, 2, 3). The translation fills numbers 12 to 14, so its y is
  // number 13.
  EXPECT_EQ(numbers[13], 2);

  uint32_t mode = QORViewMaterials;
  attribute->SetValue(VisAttributeID_RenderingMode, VisDataType_UInt32, &mode);
  attribute->GetValue(VisAttributeID_RenderingMode, VisDataType_UInt32, &mode);
  EXPECT_EQ(mode, uint32_t{QORViewMaterials | QORViewFaces});
  // A mode of 0 takes the attribute away again, so that reading it fails as before the first set.
  attribute->SetValue(VisAttributeID_RenderingMode, VisDataType_UInt32, &(mode = 0));
  EXPECT_EQ(attribute->GetValue(VisAttributeID_RenderingMode, VisDataType_UInt32, &mode), E_FAIL);
}

TEST(PrimitiveGroup, EntriesAreReplacedAndRemoved) {
  Stage stage;
  VisPrimitiveGroupRep* const group = MakeTwoQuads();
  stage.Add(group);
  EXPECT_EQ(CountVertices(stage), 8u);
  // Both are held to the end of the test. Modify and RemoveVisPrimitive give back the references
  // of the group, which are released one by one below while the holders still keep the primitives
  // alive.
  const Held<VisPrimitive> left(group->GetVisPrimitive(0)), right(group->GetVisPrimitive(1));
  group->Modify(left.get(), MakeQuad(0, 0.2f).release());
  // Pixel 100, 75 is the origin and a unit takes 50 pixels. The old quad lay around column 50; the
  // new one has half a side of 0.2 around 0 and covers columns 90 to 110.
  EXPECT_EQ(Pick(stage.GetSupport(), 50, 75, 1).Count(), 0);
  EXPECT_EQ(Pick(stage.GetSupport(), 103, 75, 1).Count(), 1);
  EXPECT_EQ(Held<VisAttribute>(group->GetAttribut(0))->GetGAS()->GetSecondWord(), Red);
  group->RemoveVisPrimitive(right.get());
  EXPECT_EQ(CountVertices(stage), 4u);
  EXPECT_EQ(group->GetVisPrimitive(1), nullptr);
  // The references that the group gave back.
  left->Release();
  right->Release();
}

TEST(PrimitiveGroup, APathShowsTheEntriesItNames) {
  const Held<VisPrimitiveGroupRep> group(MakeTwoQuads());
  // There is no entry 9, so it adds nothing and the 4 vertices are those of entry 1. The second
  // highlight names no entries and adds the whole group: 4 + 8 = 12.
  int second = 1, none = 9;
  list<int> elements;
  elements.Append(&second);
  elements.Append(&none);
  Stage stage;
  stage.Add(MakeHighlight({group.get()}, elements));
  EXPECT_EQ(CountVertices(stage), 4u);
  stage.Add(MakeHighlight({group.get()}));
  EXPECT_EQ(CountVertices(stage), 12u);
}

TEST(PrimitiveGroup, APickTellsTheEntryUnlessAnAlgorithmDecides) {
  // Reports a hit for whatever it is asked. The using declaration keeps the other overloads of
  // Pick visible, which the override would hide.
  struct Everywhere : VisPickingAlgorithm {
    using VisPickingAlgorithm::Pick;
    unsigned char Pick(QORRep*, QOR3DViewpoint*, float, float, float, float, float, float, QORMathPointf&,
                       QORMathVectorf&, float& depth, int& dimension, int& id) override {
      depth = 0.5f, dimension = 2, id = 7;
      return 1;
    }
  };
  Stage stage;
  VisPrimitiveGroupRep* const group = MakeTwoQuads();
  stage.Add(group);
  stage.Draw();
  const auto pick = [&](float x) {
    const Pick hits(stage.GetSupport(), x, 75, 1);
    return hits.Best() ? hits.Best()->GetCurrentSubElement() : -1;
  };
  EXPECT_TRUE(pick(50) == 0 && pick(150) == 1 && pick(100) == -1);
  // The holder lets go at the end of this statement and the picks come later, so the group needs a
  // reference of its own. The algorithm answers for the whole group: one hit even in the gap, with
  // id 7.
  group->SetPickingAlgorithm(Held<VisPickingAlgorithm>(new Everywhere).get());
  const Pick hits(stage.GetSupport(), 100, 75, 1);
  EXPECT_TRUE(hits.Count() == 1 && hits.Best()->GetId() == 7);
  group->SetPickingAlgorithm(nullptr);
  EXPECT_EQ(Pick(stage.GetSupport(), 100, 75, 1).Count(), 0);
}

TEST(PrimitiveGroup, InstancesAreFoundWhereTheyStand) {
  Stage stage;
  VisPrimitiveGroupRep* const group =
      VisPrimitiveGroupRep::CreateRep(MakeQuad(0, 0.2f).release(), *MakeLook(Red));
  group->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
  stage.Add(group);
  // Two matrices of 16 floats. The first doubles the quad and moves it to x = -1, so it covers
  // columns 30 to 70 and rows 55 to 95. The second turns it by 90 degrees and moves it to (1,
  // 0.5), columns 140 to 160 and rows 40 to 60.
  const auto buffer = MakeRawBuffer<float>(
      {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1, 0, -1, 0, 0, 1, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 1, 0.5f, 0, 1});
  VisRawBuffer* instances = buffer.get();
  uint32_t count = 2;
  // The null entry reaches the one primitive of the group. The buffer attribute is itself a
  // pointer, so the address of that pointer is passed.
  void* const entry = nullptr;
  group->SetPrimitiveAttribute(entry, VisAttributeID_InstanceBuffer, VisDataType_Pointer, &instances);
  group->SetPrimitiveAttribute(entry, VisAttributeID_InstanceCount, VisDataType_UInt32, &count);
  stage.Draw();
  EXPECT_EQ(Pick(stage.GetSupport(), 100, 75, 1).Count(), 0);
  // Both points are away from the centres. Column 35 is inside the first instance only because of
  // its scale; unscaled it would begin at 40.
  for (const auto& [x, y] : {std::pair(35, 60), {145, 55}}) {
    EXPECT_EQ(stage.At(x, y), Red);
    const Pick hits(stage.GetSupport(), static_cast<float>(x), static_cast<float>(y), 1);
    ASSERT_EQ(hits.Count(), 1);
    EXPECT_EQ(hits.Best()->GetCurrentSubElement(), 0);
    const QORMathPoint point = hits.Best()->GetGlobalIntersectionPoint();
    EXPECT_NEAR(100 + 50 * point.x, x, 1);
    EXPECT_NEAR(75 - 50 * point.y, y, 1);
  }
}

TEST(PrimitiveGroup, FlatOnesHoldReferencesOfTheirOwn) {
  Stage stage;
  const Held<VisPrimitive> quad = MakeQuad(0, 10);
  Vis2DPrimitiveGroupRep* const group = Vis2DPrimitiveGroupRep::CreateRep();
  // Unlike the group in space, which is handed a reference by release(), this one takes its own
  // and the holder keeps the first. So nothing is left to release after RemoveVisPrimitive.
  group->AddVisPrimitive(quad.get(), *MakeLook(Red));
  group->SetBoundingElement(QOR2DBoundingBox(-10, 10, -10, 10));
  AddSheet(stage, group);
  EXPECT_EQ(CountVertices(stage), 4u);
  group->RemoveVisPrimitive(quad.get());
  EXPECT_EQ(CountVertices(stage), 0u);
  ReportCapture reports;
  EXPECT_EQ(group->GetVisPrimitive(0), nullptr);
  EXPECT_FALSE(reports.Texts().empty());
}

TEST(NodeGroup, ItsRenderingModeEndsWithIt) {
  Stage stage;
  Vis3DNodeGroupRep* const group = Vis3DNodeGroupRep::CreateRep();
  group->AddChild(*MakeSquare(1, 0, 0, 0.4f, Green));
  stage.Add(group);
  stage.Add(MakeSquare(0, 0, 0, 0.2f, Red));
  // Filled, the green square would cover 40 by 40 pixels and the red one 20 by 20 more. With edges
  // alone for the group the sum stays under 1600, and the red centre proves that the mode did not
  // carry over to the square after it.
  uint32_t mode = QORViewEdges;
  ASSERT_EQ(group->SetAttribute(VisAttributeID_RenderingMode, VisDataType_UInt32, &mode), S_OK);
  EXPECT_LT(CountCovered(stage), 40 * 40);
  EXPECT_NE(stage.At(100, 75) >> 8, 0u);
}

// They may come from above, or from whoever was drawn before.
TEST(NodeGroup, ItsRenderingModeAlsoHoldsForMaterials) {
  const Held<QORGraphicMaterial> clear(new QORGraphicMaterial), solid(new QORGraphicMaterial);
  for (QORGraphicMaterial* const material : {clear.get(), solid.get()}) {
    material->SetMaterialPropertiesActivation(1);
    material->SetColor(QORDiffuseColor, 0, 0, 1);
  }
  clear->SetCoefficient(QORTransparency, 0.5f);
  // First the support shows materials and the group turns them off, then the other way round.
  for (const bool isShown : {false, true}) {
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewMaterials, !isShown);
    Vis3DNodeGroupRep* const group = Vis3DNodeGroupRep::CreateRep();
    uint32_t mode = isShown ? QORViewFaces | QORViewMaterials : QORViewFaces;
    group->SetAttribute(VisAttributeID_RenderingMode, VisDataType_UInt32, &mode);
    QOR3DRep* const own = MakeSquare(0.6f, 0, 0, 0.2f, Red);
    own->SetViewMode(QORViewFaces, 1, 0);
    // They stand at columns 40, 70, 130, 100 and 160. The first and the last become children of
    // the bag, before and after the group; the other three go into the group.
    QOR3DRep* const parts[] = {MakeSquare(-1.2f, 0, 0, 0.2f, Red), MakeSquare(-0.6f, 0, 0, 0.2f, Red), own,
                               MakeSquare(0, 0, 0, 0.2f, Red), MakeSquare(1.2f, 0, 0, 0.2f, Red)};
    for (QOR3DRep* const part : {parts[0], parts[3], parts[4]})
      part->AddMaterialApplication(QORMaterialApplication(solid.get(), 2, 0));
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), parts[0]);
    // Part 1 has no material itself. If the group did not turn materials off, it would take this
    // half transparent one from the bag and not be exactly Red at column 70.
    if (!isShown) bag->AddMaterialApplication(QORMaterialApplication(clear.get(), 1, 0));
    for (int i = 1; i < 4; ++i) group->AddChild(*parts[i]);
    bag->AddChild(*group);
    bag->AddChild(*parts[4]);
    stage.Add(bag);
    stage.Draw();
    const auto isRed = [&](int x) { return stage.At(x, 75) == Red; };
    EXPECT_EQ(isRed(40), isShown);
    EXPECT_TRUE(isRed(70));
    EXPECT_TRUE(isRed(130));  // in a mode of its own
    EXPECT_EQ(isRed(100), !isShown);
    EXPECT_EQ(isRed(160), isShown);
  }
}

TEST(NodeGroup, AFixedSizeHoldsAtEveryZoom) {
  Stage stage;
  Vis3DNodeGroupRep* const group = Vis3DNodeGroupRep::CreateRep();
  group->AddChild(*MakeSquare(0, 0, 0, 2, Red));
  float size = 20;
  group->SetAttribute(VisAttributeID_FixedSize, VisDataType_Float, &size);
  stage.Add(group);
  // At 50 pixels per unit the square would be 200 pixels wide, so a count below 100 by 100 shows
  // that the fixed size took over.
  const int covered = CountCovered(stage);
  EXPECT_TRUE(covered > 100 && covered < 100 * 100) << covered;
  stage.GetViewpoint().SetZoom(stage.GetViewpoint().GetZoom() / 100);
  EXPECT_EQ(CountCovered(stage), covered);
  (*group->GetChildren())[0]->SetShowMode(1, 0);
  // The child has just been hidden, so it shows in the other space and must have the same size
  // there.
  stage.GetViewpoint().SetShowSpace(0);
  EXPECT_EQ(CountCovered(stage), covered);
}

// It is much larger there than in the model.
TEST(NodeGroup, NothingOfAFixedSizeIsCutOffInFrontOrBehind) {
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    Stage stage(projection);
    Vis3DNodeGroupRep* const group = Vis3DNodeGroupRep::CreateRep();
    // 140 pixels in millimetres. The squares lie 0.1 in front of and behind the middle; a near or
    // far plane placed for the depth of the model alone could cut them away.
    float size = 140 / stage.GetSupport().GetMMInSupportUnit();
    group->SetAttribute(VisAttributeID_FixedSize, VisDataType_Float, &size);
    group->AddChild(*MakeSquare(-0.03f, 0, 0.1f, 0.02f, Red));
    group->AddChild(*MakeSquare(0.03f, 0, -0.1f, 0.02f, Green));
    stage.Add(group);
    stage.Draw();
    for (const uint32_t color : {Red, Green}) EXPECT_GT(std::ranges::count(stage.GetPixels(), color), 100);
  }
}

TEST(FixedSizeGroup, CoversTheSamePixelsAtEveryZoom) {
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const int children : {1, 100}) {
      Stage stage(projection);
      Vis3DFixedSizeNodeGroupRep* const group = Vis3DFixedSizeNodeGroupRep::CreateRep();
      // 20 pixels in millimetres, for each unit of the model. The square reaches from x = 0 to 2,
      // so it covers 40 by 40 pixels from column 100 on; column 135 is inside and column 95 beside
      // it.
      group->SetScaleFactor(20 / stage.GetSupport().GetMMInSupportUnit());
      group->SetInvariantPoint(QORMathPointf());
      for (int i = 0; i < children; ++i) group->AddChild(*MakeSquare(1, 0, 0, 1, Red));
      stage.Add(group);
      EXPECT_LT(group->GetBoundingElement().GetRadiusMM(), 100);
      // The factors multiply up: the zoom is 1, then 0.001, then 10 times the first one.
      for (const float zoom : {1.f, 1e-3f, 1e4f}) {
        stage.GetViewpoint().SetZoom(stage.GetViewpoint().GetZoom() * zoom);
        EXPECT_EQ(CountCovered(stage), 40 * 40) << zoom;
        EXPECT_GT(Pick(stage.GetSupport(), 135, 70, 1).Count(), 0) << zoom;
        EXPECT_EQ(Pick(stage.GetSupport(), 95, 70, 1).Count(), 0) << zoom;
      }
    }
  }
}

TEST(FixedSizeGroup, SoDoesAFlatOne) {
  Stage stage;
  QOR2DCustomRep* const square = QOR2DCustomRep::CreateRep();
  square->AddGP(new QOR2DRectangleGP(1, 4, 4, 6, 6), FaceLook(Red));
  square->SetBoundingElement(QOR2DBoundingBox(4, 6, 4, 6));
  Vis2DFixedSizeNodeGroupRep* const group = Vis2DFixedSizeNodeGroupRep::CreateRep();
  // The rectangle is two units wide at 10 pixels each, which makes 20 by 20.
  group->SetScaleFactor(10 / stage.GetSupport().GetMMInSupportUnit());
  group->SetInvariantPoint({5, 5});
  group->AddChild(*square);
  QOR2DViewpoint& sheet = AddSheet(stage, group);
  for (const float zoom : {1.f, 1e-3f, 1e5f}) {
    sheet.SetZoom(sheet.GetZoom() * zoom);
    EXPECT_EQ(CountCovered(stage), 20 * 20) << zoom;
    // The count would not notice a square that wanders within the window. This pixel has to stay
    // inside it at each zoom.
    EXPECT_NE(stage.At(92, 67) >> 8, 0u);
  }
}

TEST(Billboard, FacesTheViewer) {
  const auto cover = [](Vis3DBillboardType type, const QORMathDirectionf& sight,
                        const QORMathDirectionf& up) {
    Stage stage;
    Vis3DBillboardRep* const billboard = Vis3DBillboardRep::CreateRep(type);
    billboard->AddChild(*MakeSquare(1, 0, 0, 0.4f, Red));
    stage.Add(billboard);
    QOR3DViewpoint& viewpoint = stage.GetViewpoint();
    const float distance = viewpoint.GetFocusDistance();
    viewpoint.Set(QORMathPointf(-distance * sight.x, -distance * sight.y, -distance * sight.z), sight, up);
    const int covered = CountCovered(stage);
    EXPECT_NE(stage.At(150, 75) >> 8, 0u);
    return covered;
  };
  for (const Vis3DBillboardType type : {Vis3DBillboardType_Cylindrical, Vis3DBillboardType_Spherical}) {
    EXPECT_EQ(cover(type, {0, 0, -1}, {0, 1, 0}), 40 * 40);
    // From behind, a square that doesn't turn would show at column 50, and from the side it would
    // be a mere line. The billboard keeps it at 150 in full size.
    EXPECT_EQ(cover(type, {0, 0, 1}, {0, 1, 0}), 40 * 40);
    EXPECT_EQ(cover(type, {1, 0, 0}, {0, 1, 0}), 40 * 40);
  }
  EXPECT_EQ(cover(Vis3DBillboardType_Spherical, {0.6f, -0.8f, 0}, {0.8f, 0.6f, 0}), 40 * 40);
  // This view looks down at a slant. A cylindrical billboard turns about its y axis only, so its
  // height shrinks by the y of the up direction: 40 * 0.6 = 24.
  EXPECT_EQ(cover(Vis3DBillboardType_Cylindrical, {0.6f, -0.8f, 0}, {0.8f, 0.6f, 0}), 40 * 24);
}

// As a tree does in a model whose z points up.
TEST(Billboard, FacesTheViewerAlsoWhenItsParentsAreTurned) {
  for (const Vis3DBillboardType type : {Vis3DBillboardType_Cylindrical, Vis3DBillboardType_Spherical}) {
    for (const QORMathDirectionf& sight : {QORMathDirectionf(0, 1, 0), {-1, 0, 0}, {0.6f, -0.8f, 0}}) {
      Stage stage;
      Vis3DBillboardRep* const billboard = Vis3DBillboardRep::CreateRep(type);
      billboard->AddChild(*MakeSquare(1, 0, 0, 0.4f, Red));
      // The y axis of the billboard becomes the z of the model. The three sights are at right
      // angles to it, so even a cylindrical one can face them fully, but only if it turns about
      // the axis as its parents have placed it.
      const QORMathVector x(1, 0, 0), y(0, 0, 1), z(0, -1, 0);
      stage.Add(MakeBag(QOR4x4Matrix(x, y, z, {}), billboard));
      QOR3DViewpoint& viewpoint = stage.GetViewpoint();
      const float distance = viewpoint.GetFocusDistance();
      viewpoint.Set(QORMathPointf(-distance * sight.x, -distance * sight.y, -distance * sight.z), sight,
                    {0, 0, 1});
      EXPECT_EQ(CountCovered(stage), 40 * 40);
      EXPECT_NE(stage.At(150, 75) >> 8, 0u);
      EXPECT_EQ(Pick(stage.GetSupport(), 150, 75, 1).Count(), 1);
    }
  }
}

TEST(NodeGroups, AreHighlightedWhereTheyAreDrawn) {
  Stage stage;
  Vis3DFixedSizeNodeGroupRep* const fixed = Vis3DFixedSizeNodeGroupRep::CreateRep();
  fixed->SetScaleFactor(20 / stage.GetSupport().GetMMInSupportUnit());
  fixed->SetInvariantPoint(QORMathPointf());
  // At 20 pixels per unit, x from 1 to 3 becomes columns 120 to 160 once the billboard has turned
  // towards the view along x. The loop below allows less than 3 pixels beyond these 20 on each
  // side of 140.
  QOR3DRep* const square = MakeSquare(2, 0, 0, 1, Red);
  fixed->AddChild(*square);
  const Held<Vis3DBillboardRep> billboard(Vis3DBillboardRep::CreateRep());
  billboard->AddChild(*fixed);
  stage.Add(MakeHighlight({billboard.get(), fixed, square}));
  stage.Add(MakeSquare(0, 0, 0, 4, 0x000000FF));  // it moves the near and the far plane apart
  QOR3DViewpoint& viewpoint = stage.GetViewpoint();
  viewpoint.Set(QORMathPointf(-viewpoint.GetFocusDistance(), 0, 0), {1, 0, 0}, {0, 1, 0});
  // An empty picture would pass the loop below, so something has to show first.
  EXPECT_GT(CountCovered(stage), 100);
  for (int i = 0; i < Stage::Width * Stage::Height; ++i) {
    const int x = i % Stage::Width, y = i / Stage::Width;
    ASSERT_TRUE(stage.At(x, y) >> 8 == 0 || (std::abs(x - 140) < 23 && std::abs(y - 75) < 23))
        << x << " " << y;
  }
}

VisSceneGraphFactory& Factory() {
  VisSceneGraphFactory* factory = nullptr;
  VisSceneGraphFactory::GetSceneGraphFactory(factory);
  return *factory;
}

TEST(SceneGraphFactory, MakesWhatHasTheInterface) {
  for (const IID& iid : {IID_IVisSG3DNodeGroup, IID_IVisSG3DPrimitiveGroup, IID_IVisSG2DPrimitiveGroup,
                         IID_IVisSG3DFixedSizeNodeGroup}) {
    IVisSGObject* object = nullptr;
    void* same = nullptr;
    // The caller gets one reference and QueryInterface adds another. Counting down to 1 and 0
    // proves that the factory keeps none.
    ASSERT_EQ(Factory().CreateObject(iid, nullptr, &object), S_OK);
    ASSERT_EQ(object->QueryInterface(iid, &same), S_OK);
    EXPECT_EQ(object->Release(), 1u);
    EXPECT_EQ(object->Release(), 0u);
  }
  IVisSGObject* object = nullptr;
  EXPECT_EQ(Factory().CreateObject(IID_IVisSGCustomPrimitive, nullptr, &object), E_INVALIDARG);
}

TEST(SceneGraphFactory, OtherLibrariesExtendIt) {
  struct Extension : VisSGFactoryCodeExtension {
    static QORVizBaseCodeExtension* Create() { return new Extension; }
    HRESULT CreateObject(void*, IVisSGObject** object) override {
      return Factory().Create3DBillboard(object);
    }
  };
  IVisSGObject* object = nullptr;
  EXPECT_EQ(Factory().CreateObject(IID_IVisSG3DBillboard, nullptr, &object), E_NOINTERFACE);
  // Building the id registers Create for the interface. The same call failed just before, so its
  // success afterwards comes from the extension, which passes it on to Create3DBillboard.
  const QORVizBaseCodeExtensionID id("Extension", "IID_IVisSG3DBillboard", Extension::Protocol,
                                     Extension::Create);
  ASSERT_EQ(Factory().CreateObject(IID_IVisSG3DBillboard, nullptr, &object), S_OK);
  EXPECT_EQ(object->Release(), 0u);
}

}  // namespace
