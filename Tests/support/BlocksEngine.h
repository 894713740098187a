/*
 * Plays a point cloud engine whose blocks a test fills in by hand. Blocks come from MakeBlock and
 * go into the public vector; Traverse then completes the render's layout and hands over the blocks
 * that the render doesn't find outside. Clip planes are recorded in planes for a test to look at,
 * and result is what Traverse answers. Questions about loading, levels of detail and version get
 * fixed answers.
 */
#pragma once

#include <gtest/gtest.h>

#include "clouds/OOCPointCloudVisuProxy.h"
#include "clouds/QOR3DPointCloudRender.h"

// An engine that has all its blocks in memory, and hands them over in their order.
class BlocksEngine : public OOCPointCloudVisuProxy {
 public:
  struct Point {
    float position[3];
    unsigned char color[4];
    float value;
  };
  struct Block {
    std::vector<Point> points;
    double box[6];
  };

  // The box starts inside out, so the first point sets both ends; without points it stays so, with
  // 1e9 below and -1e9 above. The loop reads block.points because the parameter has been moved
  // from.
  static Block MakeBlock(std::vector<Point> points) {
    Block block{std::move(points), {1e9, 1e9, 1e9, -1e9, -1e9, -1e9}};
    for (const Point& point : block.points) {
      for (int axis = 0; axis < 3; ++axis) {
        block.box[axis] = std::min<double>(block.box[axis], point.position[axis]);
        block.box[axis + 3] = std::max<double>(block.box[axis + 3], point.position[axis]);
      }
    }
    return block;
  }
  static void CompleteLayout(QOR3DPointCloudRender& render) {
    uint32_t size = 0;
    for (oocpc::visu::MetaData& element : render.GetInCoreLayout()) {
      const bool isPosition = element.layout == oocpc::visu::LayoutPosition;
      // Sizes and source offsets are those of Point: position at 0, color at 12, value at 16. In
      // the destination the elements are packed in the layout's own order: a color and then a
      // position get offsets 0 and 4, and size ends as 16.
      element.size = isPosition ? 12 : 4;
      element.sourceOffset = isPosition ? 0 : element.layout == oocpc::visu::LayoutColor ? 12 : 16;
      element.destinationOffset = std::exchange(size, size + element.size);
    }
    render.SetInCoreLayout(0, size, true);
  }

  // Widens the box that comes in, so with no blocks that box stays as it was.
  void GetBoundingBox(QORMathBox& box) override {
    for (const Block& block : blocks) {
      const QORMathPoint low(block.box), high(block.box + 3);
      box = {{std::min(box.GetLowLimit().x, low.x), std::min(box.GetLowLimit().y, low.y),
              std::min(box.GetLowLimit().z, low.z)},
             {std::max(box.GetHighLimit().x, high.x), std::max(box.GetHighLimit().y, high.y),
              std::max(box.GetHighLimit().z, high.z)}};
    }
  }
  HRESULT Traverse(QOR3DPointCloudRender& render, const std::vector<std::string>&, OOCPointCloudRequest&,
                   int) override {
    CompleteLayout(render);
    for (size_t i = 0; i < blocks.size(); ++i) {
      const auto count = static_cast<uint32_t>(blocks[i].points.size());
      // The index counts skipped blocks too, so a block keeps its number whatever the render
      // leaves out.
      if (!render.IsBoxOutside(blocks[i].box))
        render.InCore(i, {blocks[i].points.data(), count, sizeof(Point)}, blocks[i].box);
    }
    // Returned after the blocks were handed over, so a failure code set by a test doesn't hold
    // them back.
    return result;
  }
  HRESULT BuildLOD(bool, std::function<void()>, int) override { return S_OK; }
  bool IsLODPending() override { return false; }
  uint16_t GetVersion() override { return 1; }
  bool GetOrigin(Origin&) override { return false; }
  void DirtyAllNodes() override {}
  int IsLoading() override { return 0; }
  void OnEffectChanged() override {}
  void SetBlockDimension(float, float, float) override {}
  void ClipByPlane(const double normal[3], double offset, const double[3]) override {
    planes.push_back({normal[0], normal[1], normal[2], offset});
  }
  void RemoveClipping() override { planes.clear(); }
  void SetUpdateIteration(uint64_t) override {}
  float GetMaximumSpacing() override { return 0.5f; }

  std::vector<Block> blocks;
  std::vector<std::vector<double>> planes;
  HRESULT result = S_OK;
};
