/*
 * Builds drawables from shapes, reference planes and groups of raw primitives and checks what they
 * would draw. Shown sums up triangles, volume, line lengths, points and draws of the built
 * information for one view mode. MakeGroup fills a group from two Quads and a pair of points, and
 * both group tests start from it. The last two tests draw on a Stage with the compiled path forced
 * and judge the pixels.
 */
#include <numbers>

#include "BuiltInfo.h"
#include "drawables/vImplDrawable_PrimitiveGroups.h"
#include "drawables/vImplDrawable_QOR3DCanonicalRep.h"
#include "drawables/vImplDrawable_QOR3DReferencePlaneRep.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "support/EnginePrimitives.h"
#include "support/Stage.h"

namespace {

constexpr double Pi = std::numbers::pi;

double GetLength(const Shown& shown) {
  double sum = 0;
  for (const auto& [color, length] : shown.lengths) sum += length;
  return sum;
}

TEST(ShapeDrawables, ShowTheMeshOfTheShapeAndItsEdges) {
  // The Own handle is a temporary that ends with the return statement, so the checks read the
  // information after the handle on its rep has gone.
  const auto build = [](QORRep* made) { return Build<vImplDrawable_QOR3DCanonicalRep>(*Own<QORRep>(made)); };
  // Sides of 1, 2 and 3 give a volume of 6 and, with four edges along each side, a total length of
  // 4 * (1 + 2 + 3) = 24.
  const auto box = build(QOR3DCanonicalCuboidRep::CreateRep({1, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3}));
  const Shown shaded(*box, Shaded);
  EXPECT_NEAR(shaded.volume, 6, 1e-6);
  EXPECT_NEAR(GetLength(shaded), 24, 1e-6);
  EXPECT_EQ(Shown(*box, QORViewFaces).draws, 1);
  EXPECT_EQ(Shown(*box, QORViewEdges).triangles, 0);
  EXPECT_EQ(Shown(*box, Shaded | QORViewHiddenEdges).draws, 3);

  // Flat facets only approach a round surface, hence the wide tolerances here and for the sphere.
  const auto cylinder = build(QOR3DCanonicalCylinderRep::CreateRep({0, 0, 0}, {0, 0, 2}, 1));
  EXPECT_NEAR(Shown(*cylinder, Shaded).volume, 2 * Pi, 0.8);
  const auto sphere = build(QOR3DCanonicalSphereRep::CreateRep({}, 1));
  EXPECT_NEAR(Shown(*sphere, Shaded).volume, 4 * Pi / 3, 1);
  EXPECT_GT(Shown(*sphere, QORViewEdges).draws, 0) << "a wire frame shows a shape without edges too";
}

// Two quads that stand back to back in one buffer of wide vertices: as a strip, a fan, a loop and a list.
struct Quads {
  static constexpr unsigned Stride = 256;

  Quads() : vertices(new VisPrimitive) {
    // One vertex takes 64 floats, of which six are used. The others hold a huge value, so that a
    // wrong stride or offset would miss the expected volumes and lengths by far.
    std::vector<float> values(8 * Stride / sizeof(float), 1e9f);
    for (int i = 0; i < 8; ++i) {
      // Bit 1 of i chooses x as 0 or 2, bit 0 chooses y as 0 or 3, and numbers from 4 on lie at z
      // 2 instead of 1. Vertex 6 is thus (2, 0, 2). The normal is the same for all eight.
      const float corner[] = {float(i >> 1 & 1) * 2, float(i & 1) * 3, i < 4 ? 1.f : 2.f, 0, 0, 1};
      // Each vertex starts one float late, which has to match the byte offsets 4 and 16 set below.
      std::copy_n(corner, 6, &values[i * Stride / sizeof(float) + 1]);
    }
    VisVerticesDescription* made = nullptr;
    CoreFactory().CreateVerticesDescription(&made);
    const Held<VisVerticesDescription> description(made);
    const auto buffer = MakeRawBuffer(values);
    const auto set = [&](_VisVertexComponent component, unsigned offset) {
      description->SetComponent(component, buffer.get(), 8, 1, VisDataType_Floatx3, offset,
                                VisVerticesDescriptionCardinality_PerVertex, Stride);
    };
    set(VisVertexComponent_Position, 4), set(VisVertexComponent_Normal, 16);
    vertices->SetVerticesDescription(description.get());
  }
  // The first `skipped` indices are in the buffer but not in the description: the count shrinks by
  // them and the start moves by two bytes for each. Ten indices with six skipped leave four that
  // start at byte 12.
  void AddIndices(unsigned drawType, const std::vector<uint16_t>& indices, unsigned skipped) {
    VisIndicesDescription* made = nullptr;
    CoreFactory().CreateIndicesDescription(&made);
    const Held<VisIndicesDescription> description(made);
    description->SetIndices(MakeRawBuffer(indices).get(), static_cast<unsigned>(indices.size()) - skipped,
                            VisDataType_UInt16, skipped * 2);
    vertices->StoreIndicesDescription(description.get(), drawType);
  }

  Held<VisPrimitive> vertices;
};

Held<VisAttribute> MakeLook(uint32_t color, QORAttributeType type) {
  Held<VisAttribute> look(new VisAttribute);
  look->SetGAS(QORGraphicAttributeSet::FromRGBA(color, type));
  return look;
}

Own<VisPrimitiveGroupRep> MakeGroup() {
  Own<VisPrimitiveGroupRep> group(VisPrimitiveGroupRep::CreateRep());
  Quads faces, lines;
  // The six nines name no vertex, as the numbers end at 7, and must be passed over. The fan makes
  // two triangles.
  faces.AddIndices(VisDrawType_TriangleFan, {9, 9, 9, 9, 9, 9, 0, 2, 3, 1}, 6);
  // The restart index 0xFFFF parts two quads of two triangles each; nothing may join z 1 with z 2.
  faces.AddIndices(VisDrawType_TriangleStripRestart, {0, 2, 1, 3, 0xFFFF, 4, 6, 5, 7}, 0);
  // A loop returns to its start: the first measures 2 + 3 + 2 + 3 = 10, and the pair 4, 5 counts
  // its side of 3 there and back.
  lines.AddIndices(VisDrawType_LineLoopRestart, {0, 2, 3, 1, 0xFFFF, 4, 5}, 0);
  lines.AddIndices(VisDrawType_LineStrip, {0, 1, 3}, 0);
  group->AddVisPrimitive(faces.vertices.release(), *MakeLook(0x100, QORTypeVolume));
  group->AddVisPrimitive(lines.vertices.release(), *MakeLook(0x200, QORTypeEdge));
  group->AddVisPrimitive(MakeVisPrimitive({0, 0, 0, 1, 0, 0}, VisDrawType_Points).release(),
                         *MakeLook(0x300, QORTypeOverlay));
  return group;
}

TEST(GroupDrawables, RawBuffersAreDrawnAsTheirDescriptionsSay) {
  const auto group = MakeGroup();
  const auto info = Build<vImplDrawable_VisPrimitiveGroupRep>(*group);
  Shown shaded(*info, Shaded), faces(*info, QORViewFaces), edges(*info, QORViewEdges);
  EXPECT_EQ(shaded.triangles, 6);
  // Measured from the origin, a quad of area 6 at height z spans 6 * z / 3: 2 for the fan, 2 and 4
  // for the strip. The sum is 8 only if every second triangle of a strip has its winding turned
  // round; otherwise parts would cancel out.
  EXPECT_NEAR(shaded.volume, 8, 1e-9);
  EXPECT_NEAR(shaded.lengths[0x200], 10 + 6 + 5, 1e-9);
  EXPECT_EQ(shaded.points, 2);
  // Two index sets of faces, two of lines and one of points make five; QORViewFaces leaves out the
  // lines.
  EXPECT_EQ((std::array{shaded.draws, faces.draws, edges.draws}), (std::array{5, 3, 5}));
  const vIVertexAssembly& first = *info->GetVertexAssembly(0);
  EXPECT_FALSE(first.HasShaderOption(vShader_Unlit));
  // Position and normal are packed into six floats, where the source had 256 bytes for a vertex.
  EXPECT_EQ(first.GetVertexBuffer()->GetVBDesc().GetStride(), 24u);

  // The number given to the factory rises until a build succeeds for the first time: 0 and 1 yield
  // nothing, 2 ends the loop.
  int refused = 0;
  while (!Build<vImplDrawable_VisPrimitiveGroupRep>(*group, Factory({}, refused))) ++refused;
  EXPECT_EQ(refused, 2) << "without an assembly, only its indices are lost";
}

TEST(GroupDrawables, ANumberOfInstancesChangesInPlaceAndOtherAttributesBuildAnew) {
  const auto group = MakeGroup();
  vDrawInformation* const info = group->GetDrawInformation();
  ASSERT_NE(info, nullptr);
  unsigned count = 7;
  // The primitive is named by a number in place of a pointer, the same 1 that GetSGXaAttrib is
  // asked for.
  group->SetPrimitiveAttribute(reinterpret_cast<void*>(1), VisAttributeID_InstanceCount, VisDataType_UInt32,
                               &count);
  EXPECT_EQ(info->GetSGXaAttrib(1)->instanceCount, 7u);
  EXPECT_EQ(vImplDrawableUtils::GetRepDrawInformation(*group, 0), info);
  // This change drops the stored information, so `info` is not read after it.
  group->SetPrimitiveAttribute(reinterpret_cast<void*>(1), VisAttributeID_Thickness, VisDataType_UInt32,
                               &count);
  EXPECT_EQ(vImplDrawableUtils::GetRepDrawInformation(*group, 0), nullptr);
}

TEST(ReferencePlaneDrawable, APlaneIsFilledUnlessItIsAWireFrame) {
  QOR3DReferencePlaneProperties properties;
  properties.SetDimensions({1, 2, 3}, 4, 6);
  QOR3DReferencePlaneRenderingProperties rendering;
  rendering.SetOrientationVisibility(0);
  rendering.SetFrontColor({1, 2, 3});
  rendering.SetOpacity(255);
  for (const bool isWire : {false, true}) {
    rendering.SetWireframeMode(isWire);
    properties.SetRenderingProperties(rendering);
    const Own<QORRep> plane(QOR3DReferencePlaneRep::CreateRep(properties));
    const auto info = Build<vImplDrawable_QOR3DReferencePlaneRep>(*plane);
    Shown shown(*info, Shaded);
    EXPECT_EQ(shown.triangles, isWire ? 0 : 2);
    // The outline of 4 by 6 measures 20. Filled, it is found under the front color with a last
    // byte of 0xFE; as a wire frame it is found under 0x000000FF, so the front color does not
    // enter there.
    EXPECT_NEAR(shown.lengths[isWire ? 255 : 0x010203FE], 20, 1e-6);
    EXPECT_EQ(Shown(*info, Shaded | QORViewWithoutAxes).draws, 0);
  }
  properties.SetZoomable(0);
  const Own<QORRep> symbol(QOR3DReferencePlaneRep::CreateRep(properties));
  const auto info = Build<vImplDrawable_QOR3DReferencePlaneRep>(*symbol);
  // The first three floats are a corner. It lies at distance 1 from the position (1, 2, 3), so the
  // dimensions 4 and 6 have no say in a plane that is not zoomable.
  const std::vector<float> corner = Fill<float>(*info->GetVertexAssembly(0)->GetVertexBuffer());
  EXPECT_NEAR(std::hypot(corner[0] - 1, corner[1] - 2, corner[2] - 3), 1, 1e-6);
  EXPECT_TRUE(info->GetVertexAssembly(0)->HasShaderOption(vShader_FixedSize));
}

// White from the front and green from the back, with its label at the upper left corner.
TEST(CompiledPath, PlanesHaveTwoColorsAndALabel) {
  for (const bool isZoomable : {true, false}) {
    // Turning the first direction round turns the cross product of both directions from +z to -z,
    // so the viewer sees the back.
    for (const float side : {1.f, -1.f}) {
      Stage stage;
      ForceCompiledPath(stage, true);
      QOR3DReferencePlaneProperties properties;
      QOR3DReferencePlaneRenderingProperties rendering;
      rendering.SetFrontColor({255, 255, 255});
      rendering.SetBackColor({0, 255, 0});
      rendering.SetOpacity(254);
      rendering.SetOrientationVisibility(0);
      rendering.SetLabelVisibility(1);
      properties.SetRenderingProperties(rendering);
      properties.SetDimensions({0, 0, 0}, 2, 1);
      properties.SetDirections({side, 0, 0}, {0, 1, 0});
      properties.SetZoomable(isZoomable);
      // Counts the pixels that are not black, whatever their alpha. The plane is destroyed before
      // the return, so the next call draws only its own, while this frame stays readable on the
      // stage.
      const auto count = [&](const char* label) {
        properties.SetLabel(QORUnicodeString(label));
        QOR3DReferencePlaneRep* const plane = QOR3DReferencePlaneRep::CreateRep(properties);
        stage.Add(plane);
        stage.Draw();
        plane->Destroy();
        return std::ranges::count_if(stage.GetPixels(), [](uint32_t pixel) { return pixel >> 8 != 0; });
      };
      const auto bare = count("");
      // White has red and pure green has none, so red tells the sides apart. The check on green
      // holds for both and proves that a plane is there at all.
      EXPECT_EQ(stage.At(100, 75) >> 24 > 100, side > 0);
      EXPECT_GT(stage.At(100, 75) >> 16 & 255, 100u);
      const auto labelled = count("Top");
      // Text adds to the count only where it lies over the black background.
      EXPECT_GT(labelled, bare + 20);
      EXPECT_LT(labelled, bare + 300);
    }
  }
}

// The plane fills 3 x 2 units on the left, the symbol keeps its size on the right.
TEST(CompiledPath, DrawsPlanesShapesAndGroupsWhereTheyAre) {
  Stage stage;
  stage.GetSupport().SetViewMode(QORViewEdges, 0);
  ForceCompiledPath(stage, true);
  QOR3DReferencePlaneProperties properties;
  QOR3DReferencePlaneRenderingProperties rendering;
  rendering.SetFrontColor({0, 200, 0});
  rendering.SetOpacity(254);
  properties.SetRenderingProperties(rendering);
  properties.SetDimensions({-1, 0.9f, 0}, 1, 0.8f);
  stage.Add(QOR3DReferencePlaneRep::CreateRep(properties));
  properties.SetZoomable(0);
  properties.SetDimensions({1.2f, 0.9f, 0}, 0, 0);
  stage.Add(QOR3DReferencePlaneRep::CreateRep(properties));
  QOR3DRep* const box =
      QOR3DCanonicalCuboidRep::CreateRep({-1, -1, 0}, {0.6, 0, 0}, {0, 0.6, 0}, {0, 0, 0.5});
  box->SetGraphicAttributeSet(FaceLook(0xFF0000FF));
  stage.Add(box);
  VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep(
      MakeVisPrimitive({0.5f, -1, 0, 1.5f, -1, 0, 1, 0, 0}, VisDrawType_Triangles).release(),
      *MakeLook(0x0000FFFF, QORTypeSkin));
  group->SetBoundingElement({{1, -0.5f, 0}, 1});
  stage.Add(group);
  stage.Draw();
  // One unit is 50 pixels and y points up, so (1, -0.7) becomes column 150, row 110.
  const auto at = [&](float x, float y) { return stage.At(int(100 + 50 * x), int(75 - 50 * y)); };
  EXPECT_EQ(at(-0.7f, -0.7f), 0xFF0000FFu);
  EXPECT_EQ(at(1, -0.7f), 0x0000FFFFu);
  EXPECT_EQ(at(-1.1f, 0.8f) & 0xFF00FFFF, 0x000000FFu);
  EXPECT_GT(at(-1.1f, 0.8f) >> 16, 150u);
  EXPECT_EQ(at(-1.6f, 0.8f), 0x000000FFu) << "outside the plane";
}

}  // namespace
