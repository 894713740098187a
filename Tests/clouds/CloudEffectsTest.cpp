/*
 * Draws point and block clouds on a small stage and reads pixels back, with engines that hand over
 * prepared points in place of real data. Most drawing tests go the same way: make a cloud for an
 * engine, give it an effect, choose the main viewpoint, let the cloud traverse the engine, draw,
 * and look at the pixel in the middle. Others look past the picture, at the number of boxes built,
 * the planes an engine was told, the threads left over, or the parameters of an effect's
 * materials.
 */
#include <filesystem>
#include <gtest/gtest.h>

#include "CloudHost.h"
#include "CloudPicker.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "clouds/QOR3DBlockCloudRender.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "clouds/QOR3DPointCloudRepImpl.h"
#include "clouds/QORModify3DPointCloudRep.h"
#include "clouds/QORPointCloudEffect.h"
#include "filters/QORVisClippingFilter.h"
#include "graph/QORRepPath.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/BlocksEngine.h"
#include "support/Held.h"
#include "support/Stage.h"

namespace {

using Cloud = QOR3DPointCloudRep;
using Effect = QORPointCloudEffect;

// Pixels are red, green, blue and alpha from the highest byte down. Own is the color of the point
// below, byte for byte.
constexpr uint32_t Own = 0x204080FF, Green = 0x00FF00FF, Red = 0xFF0000FF;
// The point lies at the origin, which is pixel 100, 75 of the stage. Its value of 0.5 is in the
// middle of the ramp and of the palette range 0 to 1.
constexpr BlocksEngine::Point Middle{{0, 0, 0}, {0x20, 0x40, 0x80, 0xFF}, 0.5f};

// The palette has one green range, from min to min + 1. With 0 it holds the middle point's value
// of 0.5; with 7 it doesn't, and the point is left to the effect's fallback.
Effect* MakePalette(const Cloud& cloud, bool withColor, float min) {
  Cloud::PaletteEffect palette;
  palette.dataName = "Value", palette.dataType = oocpc::visu::TypeFloat, palette.withColor = withColor;
  Effect* const effect = const_cast<Cloud&>(cloud).BuildEffect(palette);
  effect->AddPaletteElement(min, min + 1, 0x00FF00);
  return effect;
}

// A full grid of boxes around the origin, but for these.
std::vector<BlocksEngine::Point> MakeGrid(int side, const std::vector<int>& missing = {}) {
  std::vector<BlocksEngine::Point> points;
  for (int i = 0; i < side * side * side; ++i) {
    if (std::ranges::count(missing, i)) continue;
    // The number of a box counts x first, then y, then z: with a side of 5, box 62 is 2 + 2 * 5 +
    // 2 * 25, the one at the origin. The step of 0.2 equals the box size used in the tests, so
    // neighbors touch.
    const auto place = [&](int cell) { return 0.2f * static_cast<float>(cell % side - side / 2); };
    // The shade runs from 40 to 235 and so fits its byte. It changes from box to box, so a wrong
    // box in a picture shows.
    const auto shade = static_cast<unsigned char>(40 + 5 * (i % 40));
    points.push_back({{place(i), place(i / side), place(i / side / side)}, {shade, 128, 200, 255}, 0});
  }
  return points;
}

// Returns the picture of a block cloud with or without leaving out hidden boxes. Stage and cloud
// are new on each call, so nothing built for one picture can serve the next.
std::vector<uint32_t> DrawBlocks(BlocksEngine& engine, bool hasOcclusion, const QOR4x4Matrix& placement) {
  Stage stage;
  auto* const cloud = QOR3DBlockCloudRep::CreateRep(engine);
  cloud->SetBlockDimension(0.2f, 0.2f, 0.2f);
  cloud->ToggleBlockOcclusion(hasOcclusion);
  cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative);
  stage.Add(MakeBag(placement, cloud));
  stage.GetViewpoint().SetMain3DViewpoint(1);
  // The traversal comes before the drawing, so that the cloud has its blocks when the picture is
  // taken.
  cloud->Traverse(stage.GetViewpoint(), &stage.GetSupport());
  stage.Draw();
  return stage.GetPixels();
}

// Linux lists each thread of the process as an entry of this folder.
size_t CountThreads() {
  const std::filesystem::directory_iterator threads("/proc/self/task");
  return static_cast<size_t>(std::distance(begin(threads), end(threads)));
}

}  // namespace

TEST(CloudEffects, GiveEachPointItsColor) {
  // The last field tells whether a block cloud takes the effect too; a point cloud takes all six.
  // A hidden point leaves the black background, 0xFF. The ramp from 0 to 1 turns 0.5 into the
  // middle gray 0x80.
  const struct {
    const char* name;
    std::function<Effect*(Cloud&)> make;
    uint32_t color;
    bool hasBlocks;
  } cases[] = {
      {"own", [](Cloud& cloud) { return cloud.BuildEffect(Cloud::ColorEffect()); }, Own, true},
      {"ramp",
       [](Cloud& cloud) {
         return cloud.BuildEffect(Cloud::ScalarFieldEffect{"Value", oocpc::visu::TypeFloat, 0, 1, false});
       },
       0x808080FF, true},
      {"palette", [](Cloud& cloud) { return MakePalette(cloud, false, 0); }, Green, true},
      {"beside the palette", [](Cloud& cloud) { return MakePalette(cloud, true, 7); }, Own, true},
      {"hidden", [](Cloud& cloud) { return cloud.BuildEffect(Cloud::HideAndColorEffect()); }, 0xFF, false},
      {"other", [](Cloud& cloud) { return cloud.BuildEffect(Cloud::ClassificationEffect()); }, Own, false}};
  for (const auto& [name, make, color, hasBlocks] : cases) {
    SCOPED_TRACE(name);
    for (const bool isBlock : {false, true}) {
      BlocksEngine engine;
      engine.blocks = {BlocksEngine::MakeBlock({Middle})};
      Stage stage;
      Cloud* cloud = isBlock ? QOR3DBlockCloudRep::CreateRep(engine) : Cloud::CreateRep(engine, true);
      stage.Add(cloud);
      // A box of size 1 around the origin covers the pixel that is read.
      if (isBlock) static_cast<QOR3DBlockCloudRep*>(cloud)->SetBlockDimension(1, 1, 1);
      // A block cloud has to refuse an effect it can't show with E_FAIL. There is then no picture
      // to check, so the rest is skipped.
      EXPECT_EQ(cloud->SetEffect(make(*cloud)), !isBlock || hasBlocks ? S_OK : E_FAIL);
      if (isBlock && !hasBlocks) continue;
      stage.GetViewpoint().SetMain3DViewpoint(1);
      cloud->Traverse(stage.GetViewpoint(), &stage.GetSupport());
      stage.Draw();
      EXPECT_EQ(stage.At(100, 75), color) << std::hex << stage.At(100, 75);
      // One from above covers it, in views with materials.
      const Held<QORGraphicMaterial> green(new QORGraphicMaterial);
      green->SetColor(QORDiffuseColor, 0, 1, 0);
      stage.GetViewpoint().GetBag()->AddMaterialApplication(QORMaterialApplication(green.get(), 1, 0));
      stage.GetSupport().SetViewMode(QORViewMaterials, 1);
      stage.Draw();
      // The material from above wins over the color of the point, but doesn't bring a hidden point
      // back.
      EXPECT_EQ(stage.At(100, 75), color == 0xFF ? color : Green) << std::hex << stage.At(100, 75);
      // The same material is changed in place, without a new application, so the cloud has to
      // notice the change on the next draw.
      green->SetColor(QORDiffuseColor, 1, 0, 0);
      stage.Draw();
      EXPECT_EQ(stage.At(100, 75), color == 0xFF ? color : Red) << std::hex << stage.At(100, 75);
      stage.GetSupport().SetViewMode(QORViewMaterials, 0);
      stage.Draw();
      // Once materials are off the first color is back, so the override must not have been written
      // into the effect.
      EXPECT_EQ(stage.At(100, 75), color) << std::hex << stage.At(100, 75);
      stage.GetSupport().SetViewMode(QORViewMaterials, 1);
      // The same again with a physical material in a wrapper. The former application is removed
      // first, and the last color from above was red, so green can come only from the new one.
      const VisMaterialFactory factory;
      const Held<VisMaterial> physical(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
      physical->SetParameterValue3f(physical->GetParameterIndex("albedo"), 0, 1, 0);
      const Held<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(physical.get()));
      stage.GetViewpoint().GetBag()->RemoveAllMaterialApplication();
      stage.GetViewpoint().GetBag()->AddMaterialApplication(QORMaterialApplication(wrapper.get(), 1, 0));
      stage.Draw();
      EXPECT_EQ(stage.At(100, 75), color == 0xFF ? color : Green) << std::hex << stage.At(100, 75);
    }
  }
}

TEST(BlockCloud, LooksTheSameWithoutTheBoxesThatOthersHide) {
  BlocksEngine engine;
  // Boxes 62, 63 and 64 form a tunnel from the center out to one side, and 99 is missing from an
  // edge. Through these gaps inner boxes can be seen, which a rule that drops the whole inside
  // would lose.
  engine.blocks = {BlocksEngine::MakeBlock(MakeGrid(5, {62, 63, 64, 99}))};
  for (const QOR4x4Matrix& placement :
       {QOR4x4Matrix(), QOR4x4Matrix(QORMathVectorf(0.4f, 0.6f, 0.1f), QORMathPointf())}) {
    const std::vector<uint32_t> whole = DrawBlocks(engine, false, placement);
    // Two empty pictures would be equal as well, so the first must have more than 2000 pixels with
    // some color. The shift drops the alpha.
    EXPECT_GT(std::ranges::count_if(whole, [](uint32_t pixel) { return pixel >> 8 != 0; }), 2000);
    EXPECT_EQ(DrawBlocks(engine, true, placement), whole);
  }
}

TEST(BlockCloud, LeavesBoxesOutOnlyWhereTheyFillAGrid) {
  // Derives from the renderer to build a rep straight from a block, without a stage, and reads
  // from it how many boxes would be drawn.
  struct Render : QOR3DBlockCloudRender {
    uint32_t Count(const BlocksEngine::Block& block) {
      // The points are passed with their count and the size of one point as the stride. The box
      // holds its low corner in the first three numbers and its high corner in the next three.
      const Rep rep = BuildInCoreRep(
          {block.points.data(), static_cast<uint32_t>(block.points.size()), sizeof(BlocksEngine::Point)},
          block.box, block.box + 3);
      uint32_t count = 0;
      static_cast<VisPrimitiveGroupRep&>(*rep).GetPrimitiveAttribute(nullptr, VisAttributeID_InstanceCount,
                                                                     VisDataType_UInt32, &count);
      return count;
    }
  };
  BlocksEngine::Block full = BlocksEngine::MakeBlock(MakeGrid(5)), crowded = full, hollow = full,
                      outside = full;
  // Box 60 moves onto box 61: the number of points still fits a full grid, but one cell is empty
  // and another is taken twice.
  crowded.points[60] = crowded.points[61];
  hollow = BlocksEngine::MakeBlock(MakeGrid(5, {62}));
  // The box of the block is kept from the full grid, so this point lies outside it.
  outside.points[62].position[0] = 7;
  // A full grid of 5 x 5 x 5 loses its inner 3 x 3 x 3 boxes, 125 - 27 = 98. In the other cases
  // each point keeps its box, since a gap, a double or a stray point means that a box may be seen.
  // The same goes for sizes that give no usable grid: zero, negative, NaN, or so small that the
  // cells along one side would number hundreds of thousands.
  const struct {
    const BlocksEngine::Block& block;
    float size;
    uint32_t count;
  } cases[] = {{full, 0.2f, 98}, {hollow, 0.2f, 124}, {crowded, 0.2f, 125}, {outside, 0.2f, 125},
               {full, 0, 125},   {full, -0.2f, 125},  {full, NAN, 125},     {full, 1e-6f, 125}};
  for (const auto& [block, size, count] : cases) {
    Render render;
    render.SetEffect(
        new Effect("BlockCloudEffect", "RGBColor",
                   {{oocpc::visu::LayoutPosition, "DEF_POSITION"}, {oocpc::visu::LayoutColor, "DEF_COLOR"}}));
    BlocksEngine::CompleteLayout(render);
    render.SetBlockDimension(size, size, size);
    EXPECT_EQ(render.Count(block), count) << size;
  }
}

TEST(BlockCloud, ItsEngineHearsOfThePlaneThatCutsIt) {
  BlocksEngine engine;
  engine.blocks = {BlocksEngine::MakeBlock(MakeGrid(3))};
  Stage stage;
  auto* const cloud = QOR3DBlockCloudRep::CreateRep(engine);
  cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative);
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // The plane goes through 1 2 3 with the normal 0 1 0. Its fourth number is the product of both,
  // 2, which the engine gets after the normal.
  const float point[] = {1, 2, 3}, normal[] = {0, 1, 0}, other[] = {0, 0, 1};
  const Held<QORVisFilter> filter(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  bag->AddFilter(filter.get());
  bag->AddChild(*cloud);
  stage.Add(bag);
  stage.Draw(), stage.Draw();
  // Two draws leave one plane and not two, so a repeated draw doesn't add to the list.
  EXPECT_EQ(engine.planes, (std::vector<std::vector<double>>{{0, 1, 0, 2}}));
  cloud->SetClippingPlanes(point, other, 1);
  // A plane that is set directly on the cloud joins the one from the filter.
  EXPECT_EQ(engine.planes.size(), 2u);
  bag->RemoveFilter(filter.get());
  stage.Draw();
  // The draw without the filter clears the list, including the plane that was set directly.
  EXPECT_TRUE(engine.planes.empty());
}

TEST(PointCloud, BuildsFewRepsAFrameAndKeepsThem) {
  BlocksEngine engine;
  // The 40 blocks lie on top of each other. What matters is their number, which is more than one
  // frame builds.
  engine.blocks.assign(40, BlocksEngine::MakeBlock({Middle}));
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  Cloud* const cloud = Cloud::CreateRep(engine, true);
  stage.Add(cloud);
  EXPECT_EQ(cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative), S_OK);
  // Asking for the effect that is already set is no error, but is told apart by S_FALSE. An
  // unknown one is refused and leaves the former in use, as the color below shows.
  EXPECT_EQ(cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative), S_FALSE);
  EXPECT_EQ(cloud->SetRenderingEffect(Cloud::Rendering(8), nullptr, oocpc::visu::TypeNative), E_NOTIMPL);
  cloud->Traverse(stage.GetViewpoint(), &stage.GetSupport());
  stage.Draw();
  // The first frame stops before it has built a rep for each block and says so; the second builds
  // the rest.
  EXPECT_EQ(cloud->Loading(), QOR3DPointCloudRepImpl::BlocksSkipped);
  stage.Draw();
  EXPECT_EQ(cloud->Loading(), 0);
  EXPECT_EQ(stage.At(100, 75), Own);
  // What is kept stays while the engine can't traverse.
  engine.blocks.clear();
  engine.result = OOCPointCloudVisuProxy::NotTraversed;
  stage.Draw();
  EXPECT_EQ(stage.At(100, 75), Own);
}

// Engines hand over only what they have not given yet.
TEST(PointCloud, StaysInItsPlaceWhenItsOriginMoves) {
  // An engine that can deliver its point in two ways: as a block in core, like its base, or as a
  // coarse level out of core. Both kinds of reps have to survive a move of the origin.
  struct Engine : BlocksEngine {
    HRESULT Traverse(QOR3DPointCloudRender& render, const std::vector<std::string>& data,
                     OOCPointCloudRequest& request, int kind) override {
      if (!isCoarse) return BlocksEngine::Traverse(render, data, request, kind);
      CompleteLayout(render);
      // The coarse level uses the layout of the full one, so the copy has to come after that
      // layout is complete.
      render.GetLODLayout() = render.GetInCoreLayout();
      render.SetLODOptions(0, 1);
      // When the blocks are gone it hands over no points, with a count of 0 to match the null
      // pointer.
      const auto points = blocks.empty() ? nullptr : blocks[0].points.data();
      return render.OutOfCore(0, {points, points ? 1u : 0u, sizeof(Point)});
    }
    bool isCoarse = false;
  };
  for (const bool isCoarse : {false, true}) {
    Engine engine;
    engine.isCoarse = isCoarse;
    engine.blocks = {BlocksEngine::MakeBlock({Middle})};
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    Cloud* const cloud = Cloud::CreateRep(engine, true);
    stage.Add(cloud);
    cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative);
    cloud->Traverse(stage.GetViewpoint(), &stage.GetSupport());
    // The first round draws while the engine still has the point, then empties the engine. In the
    // second the origin moves by 1 and only the kept rep is left; it was built for the old origin
    // and must still appear in the middle.
    for (const float x : {0.0f, 1.0f}) {
      cloud->GetImplementation()->TranslateOrigin(QORMathPointf(x, 0, 0));
      stage.Draw();
      EXPECT_EQ(stage.At(100, 75), Own) << x << isCoarse;
      engine.blocks.clear();
      engine.result = OOCPointCloudVisuProxy::NotTraversed;
    }
  }
}

TEST(PointCloud, LeavesNoThreadWhenItEndsWhileItLoads) {
  Stage stage;
  // Drawing once before counting keeps threads that the first draw may start and leave running out
  // of the difference.
  stage.Draw();
  const size_t before = CountThreads();
  {
    CloudHost host(stage.GetSupport());
    TerrainEngine engine({{-1, -1, -1}, 2, 5, 512});  // blocks that take their time
    Cloud* const cloud = Cloud::CreateRep(engine, true);
    stage.Add(cloud);
    host.Add(*cloud);
    stage.GetViewpoint().SetMain3DViewpoint(1);
    cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative);
    cloud->Traverse(stage.GetViewpoint(), &stage.GetSupport());
    host.Draw();
    // These two make sure that the cloud really ends in the middle of its work; had it finished
    // loading, the count at the end would prove little.
    EXPECT_NE(cloud->Loading(), 0);
    EXPECT_GT(CountThreads(), before);
    // The cloud goes while the engine it reads from still exists. The threads are counted only
    // after engine and host have ended too.
    cloud->Destroy();
  }
  EXPECT_EQ(CountThreads(), before);
}

TEST(PointCloud, ModificationsAreAppliedInTheirOrder) {
  BlocksEngine engine;
  // One cloud has an engine and the other has none. Changes applied to the second must do no harm,
  // and a parameter set on it afterwards is refused.
  const Held<Cloud> cloud(Cloud::CreateRep(engine, false)), empty(Cloud::CreateRep());
  QORModify3DPointCloudRep changes(nullptr);
  changes.SetMaxPointSize(9);
  // The order matters around this call: it brings a new effect, so the largest size of 9 set
  // before it is gone and 4 is found below, while the smallest size of 3 set after it stays.
  changes.SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative, false);
  changes.SetMinPointSize(3);
  changes.EnableSplatting(true);
  changes.SetParameterFloat3("u_PLMDiffuseColor", {1, 2, 3});
  changes.SetBlockCloudOcclusion(false);
  // Only the copy is applied, so the clone has to carry the whole list with its order and values.
  const Held<QORModify3DPointCloudRep> copy(static_cast<QORModify3DPointCloudRep*>(changes.Clone()));
  copy->ApplyTo(*empty);
  EXPECT_EQ(empty->SetParameterFloat("u_MinPointSize", 1), E_FAIL);
  copy->ApplyTo(*cloud);
  const Effect& effect = *cloud->GetImplementation()->GetEffect();
  EXPECT_EQ(effect.GetMinPointSize(), 3);
  EXPECT_EQ(effect.GetMaxPointSize(), 4);
  const QORGraphicMaterial& material = *effect.GetMaterial();
  float values[4] = {};
  material.getParameterFloat(material.getParameter("u_MinPointSize"), values[0]);
  material.getParameterFloat(material.getParameter("u_MaximumSpacing"), values[1]);
  // Three different numbers were set and the last is checked, so components that are mixed up or
  // cut short show.
  material.getParameterFloat3(material.getParameter("u_PLMDiffuseColor"), values[1], values[2], values[3]);
  EXPECT_EQ(values[0], 3);
  EXPECT_EQ(values[3], 3);
}

TEST(PointCloudEffect, ANewFileKeepsWhatWasSet) {
  Effect effect;
  // These are set before any effect file is named. Loading the file has to bring them into the new
  // materials, and not start from the values in the file.
  effect.SetOrthoPointSize(7);
  effect.SetImpostorOrthoPointSize(8);
  effect.SetProjectionConic(0);
  effect.SetRORIZEffect("PointCloudEffect");
  const auto read = [](const QORGraphicMaterial& material, const char* name) {
    // A parameter that isn't found leaves -1, which differs from each value expected below, the 0
    // of the projection included.
    float value = -1;
    material.getParameterFloat(material.getParameter(name), value);
    return value;
  };
  EXPECT_EQ(read(*effect.GetMaterial(), "u_OrthoPointSize"), 7);
  // Both materials have a parameter of this name, but each keeps its own size, while the
  // projection goes to the impostor as well.
  EXPECT_EQ(read(*effect.GetImpostorMaterial(), "u_OrthoPointSize"), 8);
  EXPECT_EQ(read(*effect.GetImpostorMaterial(), "u_ProjectionConic"), 0);
}

TEST(PointCloudEffect, HasRoomForSomeQueriesAndColors) {
  Effect effect("PointCloudEffect", "Palette", {});
  const float low[3] = {}, planes[6][4] = {{1, 0, 0, 2}, {0, 1, 0, 3}};
  // The last argument of 4 is refused, while -1, 0 and 3 are taken below. A refused query uses no
  // room, as 30 more still fit after it.
  EXPECT_FALSE(effect.AddBoxQuery(low, low, 4));
  // Spheres and frustums draw on the same 30 places. Clearing makes them free again, and the same
  // holds for the 32 places of the palette.
  for (int i = 0; i < 30; ++i)
    EXPECT_TRUE(i % 2 ? effect.AddSphereQuery(low, 1, 3) : effect.AddFrustumQuery(planes, -1));
  EXPECT_FALSE(effect.AddSphereQuery(low, 1, 0));
  effect.ClearQueries();
  EXPECT_TRUE(effect.AddSphereQuery(low, 1, 0));
  for (int i = 0; i < 32; ++i) EXPECT_TRUE(effect.AddPaletteElement(0, 1, 0));
  EXPECT_FALSE(effect.AddPaletteElement(0, 1, 0));
  effect.ClearPalette();
  EXPECT_TRUE(effect.AddPaletteElement(0, 1, 0));

  // The transformation is set first, as the planes are converted with it. The second plane, 0 1 0
  // 3, is moved by 10 20 30; only y counts along its normal, so 3 becomes 23.
  effect.SetTransformation(true, QOR4x4Matrix(QORMathVectorf(10, 20, 30)));
  effect.FrustumQuery(planes);
  float plane[4];
  const QORGraphicMaterial& material = *effect.GetImpostorMaterial();
  material.getParameterColor(material.getParameter("u_Frustum2"), plane[0], plane[1], plane[2], plane[3]);
  EXPECT_EQ(plane[3], 23);
  EXPECT_EQ(effect.SetParameter("xxxx", Effect::eLayout(11), "u_MinPointSize", Effect::BothShaders), E_FAIL);
}

TEST(PointCloud, IsPickedMeasuredAndHighlightedAsAWhole) {
  TerrainEngine engine({{-1, -1, -1}, 2, 2, 16});
  Stage stage;
  CloudHost host(stage.GetSupport());
  stage.GetViewpoint().SetMain3DViewpoint(1);
  Cloud* const cloud = Cloud::CreateRep(engine, true);
  cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative);
  // The bag moves the cloud by 0.5 along x, so that a step which forgets the matrix gives a wrong
  // box, a wrong hit or a wrong pixel.
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(0.5f, 0, 0)), cloud);
  stage.Add(bag);
  host.Add(*cloud);
  // The cloud has to be fully loaded before the picture is kept, since later pixels are compared
  // with it and blocks that arrive late would count as changes.
  EXPECT_TRUE(host.Settle());
  stage.Grab();
  const std::vector<uint32_t> plain = stage.GetPixels();
  const auto isLit = [&](int x, int y) { return plain[y * Stage::Width + x] >> 8 != 0; };
  EXPECT_TRUE(isLit(125, 75));

  QOR3DBoundingBoxRender render(stage.GetSupport(), QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly,
                                false);
  bag->Draw(render, 0);
  QORMathPoint low, high;
  EXPECT_EQ(render.GetBoundingBox(low, high), S_OK);
  // The terrain starts at -1 and is 2 wide; moved by 0.5 it goes from -0.5 to 1.5.
  EXPECT_EQ(low.x, -0.5);
  EXPECT_EQ(high.x, 1.5);

  auto* const picker = new CloudPicker(engine, 0.1);
  cloud->SetOOCPCPickingHelper(picker);
  // The ray runs down the z axis of the cloud. In the world that is x = 0.5, which is pixel 125,
  // where the picking below takes place.
  picker->Aim({0, 0, 10}, {0, 0, -10});  // in the coordinates of the cloud
  QORPickPathList hits;
  QORPickingRender picking(stage.GetSupport(), 125, 75, 4, 4, hits);
  picking.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  // The cloud counts as one hit, however many of its points lie in the window, and the path leads
  // to the cloud itself.
  ASSERT_EQ(hits.GetPathCount(), 1);
  EXPECT_EQ((*hits.GetPickPathList()[0])[1], cloud);
  EXPECT_LT(std::hypot(picker->GetPoint().x, picker->GetPoint().y), 0.1);

  // The path names each rep from the bag of the viewpoint down to the cloud, so that the highlight
  // finds the one that is meant, with its place.
  const Held<QORRepPath> path(new QORRepPath);
  for (QOR3DRep* const rep : {static_cast<QOR3DRep*>(stage.GetViewpoint().GetBag()),
                              static_cast<QOR3DRep*>(bag), static_cast<QOR3DRep*>(cloud)})
    path->AddRep(*rep, 0);
  auto* const element = new QORVizBasePathElementRep(path.get(), 0);
  element->SetHighlightMode(1, 0);
  stage.GetViewpoint().AddRepForHighlight(element);
  stage.Draw();
  EXPECT_NE(stage.At(125, 75), plain[75 * Stage::Width + 125]);
  // A pixel beside the cloud stays as it was, so the change comes from the highlight and not from
  // a different picture.
  EXPECT_EQ(stage.At(5, 75), plain[75 * Stage::Width + 5]);
}
