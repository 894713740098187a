/*
 * Checks who keeps textures and pixel images alive and when they are reused, cleaned up or brought
 * up to date. The fixture holds a scheduler and a share in the one VisResourceManager, through
 * which its tests create, find and age resources by name. The later tests work without the
 * fixture: two threads publish images under one name, a pixel image passes its states on to its
 * texture, and a small driver class opens the memory side of QORVisuTexture. Reference counts run
 * through all of it, as a texture that only the manager holds counts as unused.
 */
#include <gtest/gtest.h>
#include <thread>

#include "TextureSupport.h"
#include "base/QORVisualizationScheduler.h"
#include "support/Held.h"
#include "textures/QORPixelImageManager.h"
#include "textures/QORVisPixelImage.h"
#include "textures/QORVisuContextManager.h"
#include "textures/VisResourceManager.h"
#include "textures/l_QORVisPixelImage.h"

namespace {

class VisResourceManagerTest : public testing::Test {
 protected:
  void SetUp() override {
    // The scheduler is referenced before the manager is set up and released after it in TearDown,
    // so it is there for as long as the fixture uses the manager.
    scheduler->AddRef();
    VisResourceManager::IncInstance();
  }
  void TearDown() override {
    VisResourceManager::DecInstance();
    scheduler->Release();
  }

  // The caller's reference is dropped again.
  QORVisuTexture* Generate(const char* name, int width = 8) {
    QORVisuTexture* const texture =
        manager().GenerateTexture(name, this, nullptr, width, 8, QORTextureFormatRGBA, 0, 0, 0, 0, 0);
    // Leaves the manager as the only holder. The pointer returned is not owned and is good only
    // until the manager drops the texture.
    if (texture) texture->Release();
    return texture;
  }
  static VisResourceManager& manager() { return *VisResourceManager::GetInstance(); }

  QORVisualizationScheduler* scheduler = QORVisualizationScheduler::CreateInstance();
};

TEST_F(VisResourceManagerTest, UnusedTexturesServeAgain) {
  QORVisuTexture* const texture = Generate("a");
  ASSERT_TRUE(texture);
  // Same size and format, and nobody uses the texture, so the object changes its name from a to b
  // instead of a new one being made.
  EXPECT_EQ(Generate("b"), texture);
  EXPECT_EQ(manager().GiveTexture("a"), nullptr);
  EXPECT_EQ(manager().GiveTexture("b"), texture);
  // A second reference marks the texture as in use, so c needs a new one. For d the free one is
  // too narrow, which makes three.
  texture->AddRef();
  EXPECT_NE(Generate("c"), texture);
  EXPECT_NE(Generate("d", 16), texture);
  texture->Release();
  EXPECT_EQ(manager().GetTexturesNumber(), 3u);
  EXPECT_FLOAT_EQ(manager().ComputeUsedMemoryForTexture(), (8 + 8 + 16) * 8 * 4 / 1048576.f);

  list<QORVisuTexture> found;
  manager().GiveTexture("b", this, found);
  EXPECT_EQ(found.Size(), 1);
  // The second argument is matched against the owner given at creation. Another owner adds nothing
  // to the list, which keeps its one entry.
  manager().GiveTexture("b", &found, found);
  EXPECT_EQ(found.Size(), 1);
}

TEST_F(VisResourceManagerTest, UnusedTexturesSurviveThreeCleanUps) {
  QORVisuTexture* const texture = Generate("a");
  texture->AddRef();
  // A clean-up during use must not count towards the age: after the release three more still spare
  // the texture, and only the next one removes it.
  manager().Clean();
  texture->Release();
  for (int i = 0; i < 3; ++i) manager().Clean();
  EXPECT_EQ(manager().GetTexturesNumber(), 1u);
  manager().Clean();
  EXPECT_EQ(manager().GetTexturesNumber(), 0u);

  Generate("a");
  // In this mode a free texture is not handed out again until a clean-up has passed. So b gets a
  // second texture beside a, while c, after the clean-up, reuses one of the two.
  manager().SetDebugMode(1);
  Generate("b");
  EXPECT_EQ(manager().GetTexturesNumber(), 2u) << "not before a clean-up";
  manager().Clean();
  Generate("c");
  EXPECT_EQ(manager().GetTexturesNumber(), 2u);
}

TEST_F(VisResourceManagerTest, SizesOfTextures) {
  const auto getWidth = [](unsigned isRectangle, unsigned multiSampling, unsigned isPowerOfTwo) {
    QORVisuTexture* const texture = manager().GenerateTexture(
        "a", nullptr, nullptr, 3, 5, QORTextureFormatFloat, isRectangle, 0, multiSampling, 0, isPowerOfTwo);
    int width, height;
    texture->GetDimension(width, height);
    EXPECT_EQ(texture->GetFloatMode(), 3);
    texture->Release();
    return width;
  };
  // Rounding up to a power of two turns the width 3 into 4. It is skipped for the last call, which
  // asks for a multisampled rectangle.
  EXPECT_EQ(getWidth(0, 0, 1), 4);
  EXPECT_EQ(getWidth(0, 0, 0), 3);
  EXPECT_EQ(getWidth(1, 4, 1), 3);
}

TEST_F(VisResourceManagerTest, PixelImages) {
  QORVisPixelImage* const image = manager().GeneratePixelImage("a", 2, 1, RGB);
  ASSERT_TRUE(image);
  EXPECT_EQ(manager().GeneratePixelImage("a", 4, 4, L), nullptr) << "the name is taken";
  // No image comes from a width of 0 with a height above 65535.
  EXPECT_EQ(manager().GeneratePixelImage("b", 0, 70000, L), nullptr);
  EXPECT_EQ(manager().GivePixelImage("a"), image);
  // 2 x 1 pixels of 3 bytes make 6 bytes, reported in units of 1048576.
  EXPECT_FLOAT_EQ(manager().ComputeGlobalUsedMemory(), 6 / 1048576.f);
  manager().UpdateImage("a");
  EXPECT_TRUE(image->GetUpdated());
  // The caller still has its reference, so this clean-up has to leave the image alone. The one
  // after the release removes it.
  manager().CleanPixelImageManager();
  EXPECT_EQ(manager().GivePixelImage("a"), image);
  image->Release();
  manager().CleanPixelImageManager();
  EXPECT_EQ(manager().GivePixelImage("a"), nullptr);
  manager().GeneratePixelImage("a", 2, 1, RGB)->Release();
  manager().RemovePixelImage("a");
  EXPECT_EQ(manager().GivePixelImage("a"), nullptr);
}

// For the data-race checks.
TEST(QORPixelImageManager, ManyThreadsPublishUnderOneName) {
  const auto publish = [](int size) {
    // Each thread publishes its own image, 4 or 8 pixels wide, so a replacement changes the size
    // of the entry as well.
    const Held<QORPixelImage> image(new QORPixelImage(size, size, RGB));
    for (int i = 0; i < 500; ++i) {
      QORPixelImageManager::Publish("noise", *image, QORPixelImageManager::Replace);
      if (i % 8 == 0) QORPixelImageManager::Update();
    }
  };
  { const std::jthread one(publish, 4), other(publish, 8); }
  // Both threads have been joined at the end of the block above and their images are released; the
  // entry has to outlive them.
  EXPECT_TRUE(QORPixelImageManager::GetImage("noise"));
  // The entries are shared by the whole process, so the name is cleared for other tests.
  QORPixelImageManager::RemoveImage("noise");
}

TEST(QORVisPixelImage, TextureFollowsAtTheUpdate) {
  auto* const image = new QORVisPixelImage(2, 1, L);
  const IVisTexturePtr texture = image->GetLetter()->GetTexture();
  // Writing pixels alone does not reach the texture: SetUpdated marks the state and the next
  // Update carries it over.
  const auto draw = [&](int value) {
    image->GetPixelsToModify()[0] = static_cast<uint8_t>(value);
    image->SetUpdated(true);
  };
  draw(1);
  EXPECT_EQ(Texels(texture), (Bytes{0, 0}));
  image->Update();
  EXPECT_EQ(Texels(texture), (Bytes{1, 0}));

  // Each update shows the picture as it was when it was marked; two states can wait.
  image->SetSyncMode(1);
  // 2 and 3 take the two waiting places and 4 finds none, so it is never shown. Reading gives the
  // oldest waiting state, and each Update moves on by one.
  draw(2), draw(3), draw(4);
  EXPECT_EQ(image->GetLetter()->QueueBuffer(), -1);
  EXPECT_EQ(image->GetPixelsToRead()[0], 2);
  image->Update();
  EXPECT_EQ(Texels(texture), (Bytes{2, 0}));
  image->Update();
  EXPECT_EQ(Texels(texture), (Bytes{3, 0}));
  EXPECT_FALSE(image->GetUpdated());
  image->Release();
}

// The least a concrete texture needs, with access to protected state: Upload marks the first faces
// as being on the GPU without any driver, and GetPixels triggers the allocation and returns a
// pointer that the caller doesn't own.
class DriverTexture : public QORVisuTexture {
 public:
  DriverTexture(int width, int height, QORTextureFormat format) : QORVisuTexture(width, height, format, 1) {}
  ~DriverTexture() override = default;
  void SetCubeMapMode() override { m_isCubeMap = true; }
  int IsCubeMapMode() const override { return m_isCubeMap; }
  void Upload(int faces) { std::fill_n(m_isFaceUploaded, faces, true); }
  QORVisuTextureData* GetPixels() {
    CheckDataAllocation();
    return m_data;
  }

 private:
  bool m_isCubeMap = false;
};

TEST(QORVisuTexture, PixelsInMemory) {
  auto* const texture = new DriverTexture(3, 5, QORTextureFormatRGBA);
  // Without the flag for storage in memory nothing is allocated.
  EXPECT_EQ(texture->GetPixels(), nullptr);
  texture->SetStoreInRamFlag(1);
  // Has to come before the first GetPixels, since the block is then sized for six faces: 3 x 5 x 4
  // = 60 bytes each, with face 3 at offset 180.
  texture->SetCubeMapMode();
  QORVisuTextureData* const pixels = texture->GetPixels();
  EXPECT_EQ(pixels->GetSize(), 6u * 60);
  EXPECT_EQ(pixels->GetBuffer(3), pixels->GetBuffer(0) + 180);
  EXPECT_EQ(pixels->GetBuffer(6), nullptr);
  // Keeps the block alive when the resize replaces it, so that it can be given back below.
  pixels->AddRef();
  texture->SetDimension(3, 5);
  EXPECT_EQ(texture->GetPixels(), pixels);
  texture->ResizeDimensionToPowerOf2();
  EXPECT_EQ(texture->GetPixels()->GetWidth(), 4);
  texture->SetData(pixels);
  // The texture holds a reference of its own after SetData, so this one can go.
  pixels->Release();
  EXPECT_EQ(texture->GetPixels(), pixels);
  int width, height;
  texture->GetDimension(width, height);
  // Both sizes in one number: 35 means 3 x 5, so SetData also took the size back from the one
  // rounded up.
  EXPECT_EQ(width * 10 + height, 35);

  // A cube map counts as uploaded only with all six faces.
  texture->Upload(5);
  EXPECT_EQ(texture->IsDataSetOnGPU(), 0);
  texture->Upload(6);
  EXPECT_EQ(texture->IsDataSetOnGPU(), 1);
  texture->Release();
}

TEST(QORVisuTextureInfo, Comparison) {
  QORVisuTextureInfo any, one;
  any.id = -1, one.id = 5;
  EXPECT_TRUE(any == one);
  // The id -1 is a wildcard on the left side only, so the comparison is not symmetric and the
  // order of the operands matters.
  EXPECT_FALSE(one == any);
  one.selector = 9;
  EXPECT_TRUE(any == one);
  any.type = one.type = static_cast<QORVisuTextureType>(5);
  // Type 5 does not match even when both sides have it.
  EXPECT_FALSE(any == one);
  any.visibilityRatio = 0.5f;
  // A copy starts with the ratio 1 and does not take over the 0.5.
  EXPECT_EQ(QORVisuTextureInfo(any).visibilityRatio, 1);
}

}  // namespace
