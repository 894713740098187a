/*
 * Sweeps a tube around a short straight line and checks it in two forms: the strip returned by
 * CreateTube and the raw buffers filled by Tube. MakeLine supplies the input for both, so their
 * indices can be compared byte by byte. The remaining checks cover buffers that are too small and
 * lines that give no tube.
 */
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>

#include "builders/VisStreamlineHelper.h"
#include "support/EnginePrimitives.h"
#include "support/ReportCapture.h"

namespace {

using namespace VisStreamlineHelper;

LineStrip MakeLine() {
  LineStrip line;
  line.vertices = {0, 0, 0, 0, 0, 1, 0, 0, 2};
  line.textureDimension = 1;
  // Each coordinate equals the z of its point, so on the tube a vertex must have a texture
  // coordinate equal to its own z.
  line.textureCoordinates = {0, 1, 2};
  return line;
}

TEST(VisStreamlineHelper, ATubeKeepsItsRadiusAndTheDataOfItsLine) {
  const auto tube = CreateTube(MakeLine(), 0.5f, 8);
  ASSERT_TRUE(tube);
  ASSERT_EQ(tube->vertices.size(), 3 * tube->GetNumberOfVertices());
  for (size_t i = 0; i < tube->GetNumberOfVertices(); ++i) {
    EXPECT_NEAR(std::hypot(tube->vertices[3 * i], tube->vertices[3 * i + 1]), 0.5, 1e-5);
    EXPECT_NEAR(tube->textureCoordinates[i], tube->vertices[3 * i + 2], 1e-5);
  }
  for (const uint32_t index : tube->indices) EXPECT_LT(index, tube->GetNumberOfVertices());
}

TEST(VisStreamlineHelper, RawBuffersGetTheSameTube) {
  const LineStrip line = MakeLine();
  const auto expected = CreateTube(line, 0.5f, 8);
  // The 3 is the number of points in MakeLine; radius and sides must match the call above.
  const Tube tube(3, 0.5f, 8);
  const auto points = MakeRawBuffer(std::vector<float>(6 * tube.GetNumberOfVertices()));
  const auto indices = MakeRawBuffer(std::vector<uint32_t>(3 * tube.GetNumberOfTriangles()));
  ASSERT_EQ(tube.GenerateTriangles(line.vertices.data(), points.get(), indices.get()), S_OK);
  void* bytes = indices->Map(VisRawBuffer::MapRead, 0, 0);
  EXPECT_EQ(std::memcmp(bytes, expected->indices.data(), indices->GetSizeInBytes()), 0);
  indices->Unmap(bytes);

  ReportCapture reports;
  // Six floats have room for a single vertex.
  const auto small = MakeRawBuffer(std::vector<float>(6));
  EXPECT_EQ(tube.GenerateTriangles(line.vertices.data(), small.get(), nullptr), E_OUTOFMEMORY);
  EXPECT_EQ(tube.CopyData(line.textureCoordinates.data(), sizeof(float), small.get()), E_OUTOFMEMORY);
  EXPECT_EQ(tube.CopyData(line.textureCoordinates.data(), sizeof(float), points.get()), S_OK);
}

TEST(VisStreamlineHelper, RefusesWhatMakesNoTube) {
  ReportCapture reports;
  LineStrip line = MakeLine();
  EXPECT_FALSE(CreateTube(line, 0));
  // Three equal points leave the line without a direction.
  line.vertices.assign(9, 1);
  EXPECT_FALSE(CreateTube(line, 1));
  // Two equal points remain, now beside three texture coordinates.
  line.vertices.resize(6);
  EXPECT_FALSE(CreateTube(line, 1));
  EXPECT_EQ(Tube(1, 1).GetNumberOfVertices(), 0u);
}

}  // namespace
