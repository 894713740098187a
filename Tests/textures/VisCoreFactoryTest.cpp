#include <array>
#include <gtest/gtest.h>

#include "System/QORHolder.h"
#include "textures/l_VisRawBuffer.h"

namespace {

class VisCoreFactoryTest : public testing::Test {
 protected:
  VisCoreFactoryTest() { VisCoreFactory::GetCoreFactory(factory); }

  QORHolder<VisRawBuffer> MakeBuffer(_VisRawBufferAllocationMode mode, _VisRawBufferContentHint hint) const {
    VisRawBuffer* buffer = nullptr;
    EXPECT_EQ(factory->CreateCPUGPURawBuffer(sizeof(floats), mode, hint, floats.data(), &buffer), S_OK);
    return QORHolder<VisRawBuffer>(buffer);
  }

  VisCoreFactory* factory = nullptr;
  const std::array<float, 8> floats = {0, 1, 2, 3, 4, 5, 6, 7};
};

}  // namespace

TEST_F(VisCoreFactoryTest, BuffersKeepWithinTheirBytes) {
  const auto buffer = MakeBuffer(VisRawBufferAllocation_Dynamic, VisRawBufferContent_Any);
  float value = 9;
  for (const unsigned outside : {29u, 0xFFFFFFFEu}) {
    EXPECT_TRUE(FAILED(buffer->SetData(&value, 4, outside)));
    EXPECT_TRUE(FAILED(buffer->GetData(&value, 4, outside)));
    EXPECT_EQ(buffer->Map(VisRawBuffer::MapRead, outside, 4), nullptr);
  }

  // Who draws from the old bytes isn't disturbed.
  const std::shared_ptr<uint8_t[]> drawn = static_cast<l_VisRawBuffer&>(*buffer).GetDataBlob();
  void* mapped = buffer->Map(VisRawBuffer::MapReadWrite, 28, 4);
  ASSERT_NE(mapped, nullptr);
  *static_cast<float*>(mapped) += 1;
  EXPECT_EQ(buffer->Unmap(mapped), S_OK);
  EXPECT_EQ(buffer->GetData(&value, 4, 28), S_OK);
  EXPECT_EQ(value, 8);
  EXPECT_EQ(reinterpret_cast<const float*>(drawn.get())[7], 7);
}

TEST_F(VisCoreFactoryTest, DescriptionsReadInterleavedVertices) {
  VisVerticesDescription* made = nullptr;
  ASSERT_EQ(factory->CreateVerticesDescription(&made), S_OK);
  const QORHolder<VisVerticesDescription> vertices(made);
  const auto set = [&](_VisVertexComponent component, unsigned size, _VisRawBufferContentHint hint) {
    return vertices->SetComponent(component, MakeBuffer(VisRawBufferAllocation_Default, hint).get(), 9, size,
                                  VisDataType_Float, 4, VisVerticesDescriptionCardinality_PerVertex, 16);
  };
  EXPECT_TRUE(FAILED(set(VisVertexComponent_Normal, 2, VisRawBufferContent_Vertices)));
  EXPECT_TRUE(FAILED(set(VisVertexComponent_Custom0, 1, VisRawBufferContent_Indices)));
  ASSERT_EQ(set(VisVertexComponent_Custom0, 1, VisRawBufferContent_Vertices), S_OK);
  float value = 0;
  EXPECT_EQ(vertices->GetComponentValue(1, 0, VisDataType_Float, &value), S_OK);
  EXPECT_EQ(value, 5);
  EXPECT_EQ(vertices->GetComponentValue(2, 0, VisDataType_Float, &value), E_INVALIDARG)
      << "beyond the buffer";
}
