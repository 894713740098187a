
/*
 * Checks a manager that draws many boxes as instances of one primitive, with their corners in a
 * texture and their visibility in a bit buffer. CreateRep has to come first, then UpdateGeometry,
 * and UpdateVisibilityOnly changes just the bits. The tests read the data back, hand the bag to a
 * scene that owns it, and compare the picture with cuboids built one by one.
 */
#include <cstring>
#include <gtest/gtest.h>

#include "System/QORString.h"
#include "composites/Shapes.h"
#include "graph/QORSupportTypes.h"
#include "io/QORKdopImpostorRepManager.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORViz3DFace.h"
#include "render/RenderFixture.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/Stage.h"
#include "support/TestEffect.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/IVisTexture.h"

namespace {

class QORKdopImpostorRepManagerTest : public RenderTest {
 protected:
  VisPrimitiveGroupRep& Group() const { return *static_cast<VisPrimitiveGroupRep*>(manager.GetRep()); }
  uint32_t GetInstanceCount() const {
    // Starts at a value no case uses, so an attribute that isn't delivered shows up.
    uint32_t count = 99;
    Group().GetPrimitiveAttribute(nullptr, VisAttributeID_InstanceCount, VisDataType_UInt32, &count);
    return count;
  }
  std::vector<uint32_t> GetBits() const {
    VisRawBuffer* buffer = nullptr;
    Group().GetPrimitiveAttribute(nullptr, VisAttributeID_InstanceBuffer, VisDataType_Pointer, &buffer);
    std::vector<uint32_t> bits(buffer->GetSizeInBytes() / 4);
    // The temporary holder lives until the end of this statement, so the size is read within it
    // and the buffer isn't used afterwards.
    QORHolder<VisRawBuffer>(buffer)->GetData(bits.data(), buffer->GetSizeInBytes(), 0);
    return bits;
  }

  QORKdopImpostorRepManager manager;
};

}  // namespace

TEST_F(QORKdopImpostorRepManagerTest, BoxesBecomeTexelsBitsAndInstances) {
  // Before CreateRep there is nothing to update, so even an empty update fails, while the same
  // call succeeds at the end of the test.
  EXPECT_EQ(manager.UpdateGeometry(0, nullptr, nullptr), E_INVALIDARG);
  ASSERT_EQ(manager.CreateRep(0, 0, 1, 0.5f), S_OK);
  auto* const effect = new TestEffect({{"TextureGeometry", QORShaderString}});
  Group().GetGraphicMaterial()->SetShaderTex(effect);
  const struct {
    // Each box takes two texels of three floats, in rows of at most 16384, so box 8193 opens a
    // second row. The bits are rounded up to blocks of four words: 8193 need 257 words and get
    // 260.
    unsigned count, width, height, words;
  } cases[] = {{1, 2, 1, 4}, {129, 258, 1, 8}, {8192, 16384, 1, 256}, {8193, 16384, 2, 260}};
  for (const auto& c : cases) {
    std::vector<float> boxes(6 * c.count);
    // Marks the last float. For 8193 boxes it has index 49157, past the 49152 floats of the first
    // row, so it also checks that rows follow without gaps.
    boxes.back() = 7;
    const std::vector<uint32_t> some(c.words, 0x55), others(c.words, 0xF0);
    ASSERT_EQ(manager.UpdateGeometry(c.count, boxes.data(), some.data()), S_OK);
    unsigned size[3];
    effect->parameters[1].texture->GetSize(size);
    EXPECT_EQ(std::pair(size[0], size[1]), std::pair(c.width, c.height));
    void* const texels = effect->parameters[1].texture->GetData(0);
    EXPECT_EQ(static_cast<const float*>(texels)[boxes.size() - 1], 7);
    // GetData hands over memory that the caller has to free.
    operator delete(texels);
    EXPECT_EQ(GetInstanceCount(), c.count);
    EXPECT_EQ(GetBits(), some);
    EXPECT_EQ(manager.UpdateVisibilityOnly(others.data()), S_OK);
    EXPECT_EQ(GetBits(), others);
    EXPECT_EQ(manager.UpdateVisibilityOnly(nullptr), S_OK);
    EXPECT_EQ(GetBits(), std::vector<uint32_t>(c.words));
    // A count of 2 to the 32nd would become 0 in 32 bits, so it must be refused before anything is
    // read.
    EXPECT_EQ(manager.UpdateGeometry(uint64_t{1} << 32, boxes.data(), some.data()), E_INVALIDARG);
  }
  EXPECT_EQ(manager.UpdateGeometry(0, nullptr, nullptr), S_OK);
  EXPECT_TRUE(effect->parameters[1].texture);  // an effect takes no null; nothing reads the old one
  EXPECT_EQ(GetInstanceCount(), 0u);
  EXPECT_EQ(GetBits(), std::vector<uint32_t>(4));
}

TEST_F(QORKdopImpostorRepManagerTest, TheHostDrawsTheBagAndMayDestroyIt) {
  struct Probe : QORRepRender {
    explicit Probe(const QORSupport& support) : QORRepRender(support) { _isCulling = 1; }
    void DrawVisPrimitive(VisPrimitive&) override { ++count; }
    int count = 0;
  } render(support);
  ASSERT_EQ(manager.CreateRep(0, 0, 1, 1), S_OK);
  // A second CreateRep replaces the first representation instead of adding one, so a single
  // primitive is drawn.
  ASSERT_EQ(manager.CreateRep(1, 0, 0, 1), S_OK);
  Shapes::Owned<QOR3DBagRep> scene(QOR3DBagRep::CreateRep());
  scene->AddChild(manager.GetBag());
  render.SetViewMode(1, 1);
  render.BeginDraw(viewpoint);
  scene->Draw(render, 0);
  render.EndDraw(viewpoint);
  EXPECT_EQ(render.count, 1);

  // The scene owns the bag and destroys it. The manager has to notice, or its next call would use
  // a dangling pointer.
  scene = nullptr;
  EXPECT_EQ(manager.GetRep(), nullptr);
  EXPECT_EQ(manager.UpdateVisibilityOnly(nullptr), E_INVALIDARG);
}

TEST_F(QORKdopImpostorRepManagerTest, ACuboidLooksOutwards) {
  QORRep* made = nullptr;
  ASSERT_EQ(QORKdopImpostorRepManager::CreateCuboid({-1, -2, -2}, {1, 2, 2}, 1.2f, -0.3f, 0.5f, 0.5f, made),
            S_OK);
  const Shapes::Owned<QORSurfacicRep> cuboid(static_cast<QORSurfacicRep*>(made));
  // Half the edges are 1, 2 and 2, so the radius is the root of 9.
  EXPECT_FLOAT_EQ(cuboid->GetBoundingElement().GetRadius(), 3);
  ASSERT_EQ(cuboid->GeomNumberOfFaces(), 6);
  for (int i = 0; i < 6; ++i) {
    QORGraphicAttributeSet attributes;
    EXPECT_EQ(cuboid->GetGeomFaceAttribut(i, attributes), S_OK);
    // Colour parts are clamped to 0 and 1 and then scaled: 1.2 gives FF, -0.3 gives 00, and 0.5
    // gives 127, or 7F.
    EXPECT_EQ(attributes.GetSecondWord(), 0xFF007F7F);
    EXPECT_TRUE(attributes.GetTransparentMode());
    int owned = 0;
    const float* const normal =
        static_cast<QORViz3DFace*>(cuboid->GeomFace(i)->GetVizPrimitive(owned))->GetNormalReadOnly();
    const float* const center = cuboid->GeomFace(i)->GetBoxCenter();
    // The faces lie 1 or 2 from the origin, so a unit normal that points outwards gives at least
    // 1, and one turned inwards is negative.
    EXPECT_GE(normal[0] * center[0] + normal[1] * center[1] + normal[2] * center[2], 1);
  }
}

TEST_F(QORKdopImpostorRepManagerTest, BoxesAreSeenWhereTheyStandUnlessTheirBitIsOff) {
  const float boxes[] = {-1.5f, -0.5f, -1, -0.5f, 0.5f,  0, 0.5f, -0.25f, -3,
                         1.5f,  0.25f, 1,  -0.2f, -0.2f, 0, 0.2f, 0.2f,   1};
  // Bit 0 stands for the first box. The third, small box is off, so the expected picture has only
  // two cuboids.
  const uint32_t bits[4] = {0b011};
  Stage expected, stage;
  for (int i = 0; i < 2; ++i) {
    QORRep* cuboid = nullptr;
    const float* const box = boxes + 6 * i;
    ASSERT_EQ(QORKdopImpostorRepManager::CreateCuboid(QORMathPointf(box), QORMathPointf(box + 3), 0, 0, 1, 1,
                                                      cuboid),
              S_OK);
    expected.Add(static_cast<QOR3DRep*>(cuboid));
  }
  expected.Draw();
  ASSERT_EQ(manager.CreateRep(0, 0, 1, 1), S_OK);
  ASSERT_EQ(manager.UpdateGeometry(3, boxes, bits), S_OK);
  stage.Add(static_cast<QOR3DRep*>(manager.GetBag()));
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  stage.Draw();
  // Makes sure that something is drawn here, as two blank pictures would also be equal.
  EXPECT_GT(stage.At(50, 75), 0xFF);
  EXPECT_EQ(stage.GetPixels(), expected.GetPixels());
  manager.UpdateVisibilityOnly(nullptr);
  stage.Draw();
  EXPECT_EQ(stage.At(50, 75), stage.At(0, 0));
}
