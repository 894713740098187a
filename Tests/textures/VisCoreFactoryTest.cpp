/*
 * Checks the raw buffers and vertex descriptions that a core factory makes, and how changes to
 * buffers are reported. The fixture supplies the factory and buffers filled with eight floats.
 * Subscribers hear of creation, update and deletion at once, whereas the manager queues changes
 * for a consumer that drains them. That manager is shared through GetInstance, so a test that
 * switches the consumer on has to switch it off again.
 */
#include <array>
#include <gtest/gtest.h>
#include <thread>

#include "System/QORHolder.h"
#include "textures/VisRawBufferManager.h"
#include "textures/VisRawBufferNotifDispatcher.h"
#include "textures/l_VisRawBuffer.h"

namespace {

class VisCoreFactoryTest : public testing::Test {
 protected:
  VisCoreFactoryTest() { VisCoreFactory::GetCoreFactory(factory); }

  // The holder takes over the reference that creation gives, so the buffer goes with it unless
  // something else holds it.
  QORHolder<VisRawBuffer> MakeBuffer(_VisRawBufferAllocationMode mode, _VisRawBufferContentHint hint) const {
    VisRawBuffer* buffer = nullptr;
    EXPECT_EQ(factory->CreateCPUGPURawBuffer(sizeof(floats), mode, hint, floats.data(), &buffer), S_OK);
    return QORHolder<VisRawBuffer>(buffer);
  }

  VisCoreFactory* factory = nullptr;
  // Each float equals its index, so a value read back tells its place: byte offset 20 holds 5.
  const std::array<float, 8> floats = {0, 1, 2, 3, 4, 5, 6, 7};
};

}  // namespace

TEST_F(VisCoreFactoryTest, BuffersKeepWithinTheirBytes) {
  const auto buffer = MakeBuffer(VisRawBufferAllocation_Dynamic, VisRawBufferContent_Any);
  float value = 9;
  // Four bytes from 29 end at 33, one past the 32 there are. From 0xFFFFFFFE the end wraps around
  // to 2 in 32 bits, so comparing a wrapped sum with the size would let it through.
  for (const unsigned outside : {29u, 0xFFFFFFFEu}) {
    EXPECT_TRUE(FAILED(buffer->SetData(&value, 4, outside)));
    EXPECT_TRUE(FAILED(buffer->GetData(&value, 4, outside)));
    EXPECT_EQ(buffer->Map(VisRawBuffer::MapRead, outside, 4), nullptr);
  }

  // Who draws from the old bytes isn't disturbed.
  const std::shared_ptr<uint8_t[]> drawn = static_cast<l_VisRawBuffer&>(*buffer).GetDataBlob();
  // The old bytes are still shared with drawn, so mapping for writing has to move the buffer to a
  // copy. It must carry the old content over, since the 7 is read before it becomes 8.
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
  // Values start at byte 4 and lie 16 bytes apart. Vertex 1 is at 4 + 16 = 20, the float 5; vertex
  // 2 would be at 36, past the 32 bytes, although 9 vertices are declared. The buffer's holder
  // ends with the call, so the description must keep its own reference.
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

TEST_F(VisCoreFactoryTest, OneValueIsCopiedToEveryVertex) {
  // The value starts at byte 8, which makes it the floats 2, 3, 4.
  const auto single = [&](VisVerticesDescription& vertices, _VisVertexComponent component, unsigned count) {
    return vertices.SetComponent(component, MakeBuffer({}, {}).get(), count, 3, VisDataType_Float, 8,
                                 VisVerticesDescriptionCardinality_Single, 0);
  };
  const auto expectCopies = [](VisVerticesDescription& vertices, _VisVertexComponent component,
                               unsigned count) {
    unsigned record = 0, stored = 0;
    _VisVerticesDescriptionCardinality cardinality{};
    std::array<float, 3> value{};
    ASSERT_EQ(vertices.GetComponentIndex(component, record), S_OK);
    vertices.GetComponentNbVertices(record, stored);
    vertices.GetComponentCardinality(record, cardinality);
    EXPECT_EQ(stored, count);
    EXPECT_EQ(cardinality, VisVerticesDescriptionCardinality_PerVertex);
    // The last vertex is read, as it is the one that too few copies would miss.
    EXPECT_EQ(vertices.GetComponentValue(count - 1, record, VisDataType_Floatx3, value.data()), S_OK);
    EXPECT_EQ(value, (std::array<float, 3>{2, 3, 4}));
  };
  VisVerticesDescription* made = nullptr;
  factory->CreateVerticesDescription(&made);
  const QORHolder<VisVerticesDescription> vertices(made);
  EXPECT_TRUE(FAILED(single(*vertices, VisVertexComponent_Position, 1)));
  // The number of vertices isn't known yet, so this value can't be spread until the positions
  // bring their 4. The normals below come after them and end with 4 copies too, while a count of 7
  // is kept.
  EXPECT_EQ(single(*vertices, VisVertexComponent_Color, 1), S_OK);  // before the positions
  ASSERT_EQ(vertices->SetComponent(VisVertexComponent_Position, MakeBuffer({}, {}).get(), 4, 2,
                                   VisDataType_Float, 0, VisVerticesDescriptionCardinality_PerVertex, 0),
            S_OK);
  EXPECT_EQ(single(*vertices, VisVertexComponent_Normal, 1), S_OK);
  EXPECT_EQ(single(*vertices, VisVertexComponent_Custom0, 7), S_OK);
  // This many copies of 12 bytes come to about 48 GB, which doesn't fit in 32 bits; the call must
  // fail rather than allocate a wrapped size.
  EXPECT_EQ(single(*vertices, VisVertexComponent_Custom1, 0xF0000000), E_OUTOFMEMORY);
  expectCopies(*vertices, VisVertexComponent_Color, 4);
  expectCopies(*vertices, VisVertexComponent_Normal, 4);
  expectCopies(*vertices, VisVertexComponent_Custom0, 7);
}

TEST_F(VisCoreFactoryTest, SubscribersMeetWholeBuffers) {
  struct Listener final : VisRawBufferNotifDispatcher::Subscriber {
    // Logs the event if the second float reads as 1, and a question mark otherwise, so the
    // expected "cud" also proves that the data is there at creation and still there at deletion.
    void Note(char event, VisRawBuffer* buffer) {
      void* bytes = nullptr;
      log += SUCCEEDED(buffer->GetDataPointer(4, bytes)) && *static_cast<float*>(bytes) == 1 ? event : '?';
    }
    void OnVisRawBufferCreated(VisRawBuffer* buffer) override { Note('c', buffer); }
    void OnVisRawBufferUpdated(VisRawBuffer* buffer) override { Note('u', buffer); }
    void OnVisRawBufferDeleted(VisRawBuffer* buffer) override { Note('d', buffer); }
    std::string log;
  } listener, deaf;
  listener.SubscribeForAllUpdates();
  {
    const auto buffer = MakeBuffer({}, {});
    void* mapped = buffer->Map(VisRawBuffer::MapWrite, 0, 0);
    buffer->Unmap(mapped);
  }
  EXPECT_EQ(listener.log, "cud") << "without a consumer nothing keeps the buffer";
  EXPECT_EQ(deaf.log, "");
}

TEST_F(VisCoreFactoryTest, AConsumerGetsEachChangeOnce) {
  VisRawBufferManager& manager = *VisRawBufferManager::GetInstance();
  const auto drain = [&] {
    std::string log;
    // The action serves as an index into "cu": 0 for a creation, 1 for an update.
    manager.Drain([&](VisRawBuffer*, VisRawBufferManager::Action action) { log += "cu"[action]; });
    return log;
  };
  manager.SetConsumer(true);
  const auto buffer = MakeBuffer({}, {});
  const auto update = [&] { buffer->StartUpdate(), buffer->EndUpdate(); };
  update();  // its creation carries the data
  EXPECT_EQ(drain(), "c");
  // With a storage ID the buffer counts as uploaded, so changes are queued as updates. Two before
  // a drain become one.
  static_cast<l_VisRawBuffer&>(*buffer).SetStorageID(5);
  update();
  update();
  VisRawBuffer::UpdateStatus status{};
  buffer->GetUpdateStatus(status);
  EXPECT_EQ(status, VisRawBuffer::WaitingForUpload);
  EXPECT_EQ(drain(), "u");
  EXPECT_EQ(drain(), "");
  // This update is left in the queue on purpose. Switching the consumer off must drop it with its
  // reference, so AddRef finds just the holder's and returns 2.
  update();
  manager.SetConsumer(false);
  EXPECT_EQ(buffer->AddRef(), 2u);
  buffer->Release();
}

TEST_F(VisCoreFactoryTest, ABufferOfTheDeviceIsMappedThere) {
  VisRawBuffer* made = nullptr;
  ASSERT_EQ(factory->CreateGPUOnlyRawBuffer(16, {}, {}, floats.data(), &made), S_OK);
  const QORHolder<l_VisGPUOnlyRawBuffer> buffer(static_cast<l_VisGPUOnlyRawBuffer*>(made));
  uint8_t device[16];
  EXPECT_EQ(buffer->Map(VisRawBuffer::MapRead, 4, 4), nullptr);
  buffer->SetDeviceMemory(device);
  // Mapping fails on another thread even though the device memory is set. The join keeps the
  // captured variables alive for as long as the thread uses them.
  std::thread([&] { EXPECT_EQ(buffer->Map(VisRawBuffer::MapRead, 4, 4), nullptr); }).join();
  void* mapped = buffer->Map(VisRawBuffer::MapRead, 4, 4);
  EXPECT_EQ(mapped, device + 4);
  EXPECT_EQ(buffer->Unmap(mapped), S_OK);
  buffer->ResetUpdateStatus();
  EXPECT_EQ(buffer->GetData(device, 4, 0), E_FAIL);
}
