/*
 * Checks how custom primitives give out their vertices, how GPGPU programs return to the host, and
 * how a plane cuts a polygon. Items are read through the interface with a cursor: StartIteration,
 * then GetNext until it fails, then EndIteration. Programs go through a host that counts what
 * comes back. Cuts are judged by the area that is left.
 */
#include <gtest/gtest.h>

#include "base/HalvornToVisuFConnectTool.h"
#include "geometry/VisPrimitiveContainer.h"
#include "primitives/VisGPGPUPrimitive.h"
#include "support/EnginePrimitives.h"

namespace {

// Vertex k lies at x = k.
std::vector<float> Row(int count) {
  // The vector starts out as zeros, so y and z need no writing.
  std::vector<float> positions(3 * count);
  for (int k = 0; k < count; ++k) positions[3 * k] = static_cast<float>(k);
  return positions;
}

// For each item its draw type, then the x of all vertices that it gives.
std::vector<std::vector<int>> Read(VisPrimitive& primitive, unsigned mask) {
  std::vector<std::vector<int>> items;
  IVisSGCustomPrimitive& face = *primitive.GetIVisSGCustomPrimitive();
  void* cursor = nullptr;
  EXPECT_EQ(face.StartIteration(cursor, mask), S_OK);
  // The caller owns the items: each is deleted before GetNext puts another into the same pointer.
  for (VisSGPrimitiveItem* item; SUCCEEDED(face.GetNext(cursor, item)); delete item) {
    _VisDataType type{};
    EXPECT_EQ(item->GetVisDataTypeComponent(VisVertexComponent_Position, type), S_OK);
    auto& read = items.emplace_back(1, static_cast<int>(item->GetConnectivityType()));
    float at[3];
    // The number of vertices isn't asked for; the first index that fails ends the item.
    for (unsigned k = 0; SUCCEEDED(item->GetVertexComponent(k, VisVertexComponent_Position, type, at)); ++k)
      read.push_back(static_cast<int>(at[0]));
  }
  face.EndIteration(cursor);
  return items;
}

}  // namespace

TEST(VisPrimitive, ItemsComeLastFirstAndSkipRestarts) {
  const auto primitive = MakeVisPrimitive(Row(6), VisDrawType_Triangles);
  AddIndexSet(*primitive, VisDrawType_Lines, {5, 4, 9, 3});
  AddIndexSet(*primitive, VisDrawType_TriangleStripRestart, {0xFFFF, 0, 1, 2, 0xFFFF, 0xFFFF, 5, 4, 3});
  using Items = std::vector<std::vector<int>>;
  // The strip was added last and comes first, then the six vertices without indices. Restarts at
  // the start or in a row yield nothing, and the runs 0, 1, 2 and 5, 4, 3 join in one item.
  EXPECT_EQ(Read(*primitive, VisDrawTypeMask_Triangles),
            (Items{{512, 0, 1, 2, 5, 4, 3}, {16, 0, 1, 2, 3, 4, 5}}));
  // Index 9 lies beyond the six vertices, and reading ends there, before the 3.
  EXPECT_EQ(Read(*primitive, VisDrawTypeMask_Lines), (Items{{2, 5, 4}})) << "there is no vertex 9";
}

TEST(VisGPGPUPrimitive, TheHostGetsEveryProgramBackOnce) {
  struct Host : HalvornToVisuFConnectTool {
    bool SetVisGPGPUProgramImpl(VisGPGPUPrimitive* primitive, VisGPGPUProgram*& program, HRESULT&) override {
      primitive->GetProgramSlots()[given++] = program;
      return true;
    }
    bool ReleaseVisGPGPUProgramImpl(VisGPGPUProgram*&) override { return ++released; }
    int given = 0, released = 0;
  } host;
  IVisSGGPGPUPrimitive* const primitive = (new VisGPGPUPrimitive)->GetIVisSGGPGPUPrimitive();
  // The host merely stores this pointer, first in slot 0, then in slot 1.
  for (int i = 0; i < 2; ++i) primitive->SetVisGPGPUProgram(reinterpret_cast<VisGPGPUProgram*>(&host));
  // Types 5 and 3 have nothing to give back, so 0 alone counts. The program in slot 1 returns with
  // the last Release.
  for (const unsigned type : {5u, 3u, 0u}) primitive->DetachVisGPGPUProgram(type);
  EXPECT_EQ(host.released, 1);
  primitive->Release();
  EXPECT_EQ(host.released, 2);
}

TEST(VisPrimitiveContainer, BothSidesOfACutMakeTheWhole) {
  using Point = VisPrimitiveContainer::Point;
  const std::vector<Point> square = {{1, -1, 0, 1}, {1, 1, 0, 1}, {-1, 1, 0, 1}, {-1, -1, 0, 1}};
  // The areas are signed, so a triangle turned the wrong way would lower the sum.
  const auto area = [](const std::vector<Point>& corners) {
    double sum = 0;
    for (size_t i = 0; i < corners.size(); i += 3)
      sum += (corners[i + 1] - corners[i]).XYZ().Cross((corners[i + 2] - corners[i]).XYZ()).z / 2;
    return sum;
  };
  VisPrimitiveContainer polygon;
  // The kept side is where ax + by + cz + d is at most 0. For (-1, 0, 0, 0.5) that is x >= 0.5, a
  // strip of 0.5 by 2 with area 1. The slanted plane takes off a corner of 0.5, leaving 3.5.
  for (const auto& [plane, kept] :
       {std::pair<Point, double>{{1, 0, 0, 0}, 2}, {{-1, 0, 0, 0.5}, 1}, {{1, 1, 0, -1}, 3.5}}) {
    std::vector<Point> triangles;
    polygon.Set(square);
    EXPECT_TRUE(polygon.Tessellate(plane, triangles));
    EXPECT_DOUBLE_EQ(area(triangles), 4);
    polygon.Set(square);
    polygon.Cut(plane);
    // Cut leaves an outline, while area needs corners in threes.
    polygon.Tessellate();
    EXPECT_DOUBLE_EQ(area(polygon.GetPoints()), kept);
  }
  polygon.Set(square);
  // False means that the plane crosses nothing, whether all is kept or all is gone; the number of
  // points tells which.
  EXPECT_FALSE(polygon.Cut({1, 0, 0, -5}));
  EXPECT_EQ(polygon.GetPoints(), square);
  EXPECT_FALSE(polygon.Cut({1, 0, 0, 5}));
  EXPECT_EQ(polygon.GetNumPoints(), 0u);
}
