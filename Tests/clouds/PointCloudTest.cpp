/*
 * Draws a point cloud fed by a TerrainEngine and compares the pixels with a reference, with a
 * count of lit pixels, or with earlier pictures of the same cloud. A test creates the engine, then
 * a stage and a CloudHost that works on the stage's support; the cloud goes to both stage and
 * host. After a change the host draws and settles, and then the stage grabs the picture that the
 * counting functions judge. The engine is declared first, so it outlives the stage and the host.
 */
#include <functional>
#include <gtest/gtest.h>
#include <numeric>

#include "CloudHost.h"
#include "TerrainEngine.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "clouds/QOR3DPointCloudRepImpl.h"
#include "clouds/QORModify3DPointCloudRep.h"
#include "clouds/QORPointCloudEffect.h"
#include "materials/QORGraphicMaterial.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "support/Held.h"
#include "support/Stage.h"

namespace {

using Cloud = QOR3DPointCloudRep;

constexpr float PointSize = 2;

// A landscape that fills most of the stage, seen from above, as far from the origin as this.
TerrainEngine::Shape GetShape(double distance = 0) {
  // Starting 1.3 below the distance and measuring 2.6, the square is centred on it: for 1e6 it
  // spans 999998.7 to 1000001.3.
  return {{distance - 1.3, distance - 1.3, -1}, 2.6, 3, 8};
}

// Sees the landscape at that distance.
struct CloudStage : Stage {
  explicit CloudStage(QORProjectionType projection, double distance = 0) : Stage(projection) {
    GetViewpoint().SetMain3DViewpoint(1);
    GetViewpoint().Set(QORMathPoint(distance, distance, 10), QORMathDirectionf(0, 0, -1),
                       QORMathDirectionf(0, 1, 0));
  }
};

Cloud* MakeCloud(TerrainEngine& engine, Cloud::Rendering mode = Cloud::ColorRendering,
                 const char* dataName = nullptr, float pointSize = PointSize) {
  Cloud* const cloud = Cloud::CreateRep(engine, true);
  EXPECT_EQ(cloud->SetRenderingEffect(mode, dataName, oocpc::visu::TypeFloat), S_OK);
  QORModify3DPointCloudRep changes(nullptr);
  // Equal limits pin the size, which the comparison with markers of one fixed size needs.
  changes.SetMinPointSize(pointSize), changes.SetMaxPointSize(pointSize);
  changes.ApplyTo(*cloud);
  return cloud;
}

// All points as one primitive of the render engine.
QOR3DRep* MakeMarkers(const TerrainEngine& engine, const QORMathPoint& origin) {
  std::vector<float> positions;
  std::vector<unsigned char> colors;
  for (const TerrainEngine::Point& point : engine.ComputeAll()) {
    // The origin goes off before the cast to float. Near 1e6 neighbouring floats are 0.0625 apart,
    // which would shift the points visibly; the matrix of the bag adds the origin back.
    for (int axis = 0; axis < 3; ++axis)
      positions.push_back(static_cast<float>(point.position[axis] - origin[axis]));
    colors.insert(colors.end(), point.color, point.color + 4);
  }
  VisPrimitiveGroupBuilder builder;
  const size_t count = positions.size() / 3;
  builder.AddComponent(VisVertexComponent_Position, builder.MakeBuffer(positions), count, 3,
                       VisDataType_Float);
  builder.AddComponent(VisVertexComponent_Color, builder.MakeBuffer(colors), count, 4, VisDataType_UInt8);
  builder.SetAttribute(VisAttributeID_ElementKind, QORTypeSkin);
  builder.SetAttribute(VisAttributeID_PointSize, static_cast<uint32_t>(PointSize));
  QOR3DRep* const markers = builder.CreateRep(VisDrawType_Points);
  return MakeBag(QOR4x4Matrix(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1),
                              QORMathVector(origin)),
                 markers);
}

// The shift drops the lowest byte, so 0x000000FF counts as dark and 0x00000100 as lit.
size_t CountLit(const std::vector<uint32_t>& pixels) {
  return static_cast<size_t>(std::ranges::count_if(pixels, [](uint32_t pixel) { return pixel >> 8 != 0; }));
}

// Adds up one for each pair that differs: {1, 2, 3} and {1, 5, 3} give 1. The second picture must
// be at least as long as the first, since its end isn't checked.
size_t CountDifferences(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), size_t{0}, std::plus(), std::not_equal_to());
}

}  // namespace

TEST(PointCloud, GetsToThePictureOfAllItsPointsByItsOwnMessages) {
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const double distance : {0.0, 1e6}) {
      SCOPED_TRACE(distance);
      TerrainEngine engine(GetShape(distance));
      TerrainEngine::Origin origin;
      engine.GetOrigin(origin);
      CloudStage stage(projection, distance), expected(projection, distance);
      expected.Add(MakeMarkers(engine, QORMathPoint(origin.point)));
      expected.Draw();
      // Guards the comparison below: two black pictures would agree as well.
      EXPECT_GT(CountLit(expected.GetPixels()), 5000u);

      CloudHost host(stage.GetSupport());
      Cloud* const cloud = MakeCloud(engine);
      stage.Add(cloud);
      host.Add(*cloud);
      host.Draw();
      EXPECT_TRUE(host.Settle());
      EXPECT_EQ(cloud->Loading(), 0);
      EXPECT_GT(host.GetFrameCount(), 2);  // of 30 blocks each
      stage.Grab();
      // Where points lie equally deep, the first one shows.
      EXPECT_LT(CountDifferences(stage.GetPixels(), expected.GetPixels()), 10u);
    }
  }
}

TEST(PointCloud, RowsAsFarApartAsPointsAreWideLeaveNoGaps) {
  // The landscape is 32 spacings wide, 32 * 2.4 = 76.8 pixels, so at least 76 whole pixels are lit
  // each way if no row leaves a gap.
  constexpr float Spacing = 2.4f, Half = 16 * Spacing / Stage::PixelsPerUnit;
  TerrainEngine engine({{-Half, -Half, -1}, 2 * Half, 2, 8});
  CloudStage stage(QORProjectionParallel);
  CloudHost host(stage.GetSupport());
  Cloud* const cloud = MakeCloud(engine, Cloud::ColorRendering, nullptr, Spacing);
  stage.Add(cloud);
  host.Add(*cloud);
  host.Draw();
  EXPECT_TRUE(host.Settle());
  stage.Grab();
  EXPECT_GE(CountLit(stage.GetPixels()), 76u * 76);
}

TEST(PointCloud, TheColorsThatItHasLeaveItAsItIs) {
  TerrainEngine engine({{-1.3, -1.3, -1}, 2.6, 5, 64});  // most of which is shown by coarse levels
  CloudStage stage(QORProjectionPerspective);
  CloudHost host(stage.GetSupport());
  Cloud* const cloud = Cloud::CreateRep(engine, true);
  stage.Add(cloud);
  host.Add(*cloud);
  // The argument is evaluated before the body runs, so the change is made first and the picture
  // then shows its effect. S_FALSE is expected for a request that matches what the cloud already
  // has.
  const auto show = [&](HRESULT result, HRESULT expected) {
    EXPECT_EQ(result, expected);
    host.Draw();
    EXPECT_TRUE(host.Settle());
    stage.Grab();
    return stage.GetPixels();
  };
  const auto setRange = [&](float min, float max) {
    return cloud->SetEffect(
        cloud->BuildEffect(Cloud::ScalarFieldEffect{"Height", oocpc::visu::TypeNative, min, max}));
  };
  const auto setMode = [&](Cloud::Rendering mode) {
    return cloud->SetRenderingEffect(mode, "Height", oocpc::visu::TypeNative);
  };
  const std::vector<uint32_t> own = show(setMode(Cloud::ColorRendering), S_OK);
  EXPECT_GT(CountLit(own), 5000u);
  EXPECT_EQ(show(setMode(Cloud::ColorRendering), S_FALSE), own);

  const std::vector<uint32_t> heights = show(setRange(0, 1), S_OK);
  EXPECT_EQ(show(setRange(0, 1), S_FALSE), heights);
  EXPECT_EQ(show(setMode(Cloud::ScalarFieldRendering), S_FALSE), heights);
  const std::vector<uint32_t> middle = show(setRange(0.4f, 0.6f), S_OK);
  EXPECT_GT(CountDifferences(middle, heights), 5000u);
  // Between the two calls the range is 0 to 0.6; the new maximum completes it to 0 to 1, and the
  // picture must equal the one made by setting a whole effect.
  cloud->SetParameterFloat("u_ScalarMinValue", 0);
  EXPECT_EQ(show(cloud->SetParameterFloat("u_ScalarMaxValue", 1), S_OK), heights);
}
