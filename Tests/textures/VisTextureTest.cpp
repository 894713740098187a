/*
 * Checks VisTexture as a container of texels: sizes, hashes, transparency and the updates that
 * replace parts of it. Texels lie level by level, and within a level image by image, where an
 * image is a layer, a face or a slice. Most tests build a texture with MakeTexture from a header
 * and bytes, change it and compare the whole block, so texels that should have stayed are checked
 * too. The remaining tests deal with pointer comparison, delayed destruction, transcoded cube maps
 * and the tables that convert formats.
 */
#include <gtest/gtest.h>
#include <memory>

#include "Engine/VKLBasisImage.h"
#include "TextureSupport.h"
#include "base/QORVisualizationScheduler.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "textures/VisTexture.h"
#include "textures/VisTextureFactory.h"

namespace {

using Format = IVisTextureFormat;
using Type = IVisTextureType;

TEST(IVisTexturePtr, ComparesTextures) {
  const IVisTexturePtr none, a = MakeTexture(Describe(2, 1, Format::eL8), {1, 2}), same = a,
                             equal = MakeTexture(Describe(2, 1, Format::eL8), {1, 2}),
                             other = MakeTexture(Describe(2, 1, Format::eL8), {1, 3});
  EXPECT_EQ(none, IVisTexturePtr::kNullPtr);
  EXPECT_EQ(none, nullptr);
  EXPECT_NE(none, a);
  EXPECT_EQ(a, same);
  // Two smart pointers are equal when their textures have the same content, while a raw pointer on
  // the right asks for the same object.
  EXPECT_EQ(a, equal);
  EXPECT_NE(a, equal.Get()) << "the object itself";
  EXPECT_NE(a, other);
  // Held by a and same; the comparisons above must not leave references behind.
  EXPECT_EQ(a->GetReferenceCount(), 2u);
}

TEST(VisTexture, GoesAtTheEndOfTheFrame) {
  QORVisualizationScheduler* const scheduler = QORVisualizationScheduler::CreateInstance();
  scheduler->AddRef();
  IVisTexturePtr texture = MakeTexture(Describe(1, 1, Format::eL8), {1});
  // Taken without a reference, so the assignment below drops the last one.
  IVisTexture* const object = texture;
  // From here on a texture that loses its last reference is stored by the scheduler instead of
  // being destroyed. That is why its format can still be read below.
  QORVisualizationScheduler::LockCachedDestructions();
  texture = nullptr;
  EXPECT_TRUE(QORVisualizationScheduler::IsStoredIVisTexture(object));
  EXPECT_EQ(object->GetFormat(), Format::eL8);
  QORVisualizationScheduler::UnlockCachedDestructions();
  // Only the address is looked up here; the object itself must no longer be touched.
  EXPECT_FALSE(QORVisualizationScheduler::IsStoredIVisTexture(object));
  scheduler->Release();
}

struct Shape {
  const char* name;
  IVisTextureHeader header;
  unsigned images;  // as GetSize counts them
  // Bytes of all images together, for the first level and for all levels.
  Bytes::size_type level0, all;
};

// The sums in the table follow the levels. The volume halves its depth too: 4 x 4 x 4, 2 x 2 x 2
// and 1 texel of 2 bytes give 128 + 16 + 2. A DXT1 level of 4 x 4 or less is one block of 8 bytes,
// so 12 faces take 96 in each of the three levels. A depth of 0 counts as one cube.
TEST(VisTexture, SizesOfAllKinds) {
  const Shape shapes[] = {
      {"levels", Describe(4, 2, Format::eRGB8, 3), 1, 24, 24 + 6 + 3},
      {"layers", Describe(2, 2, Format::eL8, 2, Type::eTexture2D, 3), 3, 12, 12 + 3},
      {"volume", Describe(4, 4, Format::eLA8, 3, Type::eTexture3D, 4), 4, 128, 128 + 16 + 2},
      {"cube", Describe(2, 2, Format::eR32F, 1, Type::eTextureCube), 6, 96, 96},
      {"cubes", Describe(4, 4, Format::eDXT1, 3, Type::eTextureCube, 2), 12, 96, 288},
      {"no layers", Describe(2, 2, Format::eL8, 1, Type::eTextureCube, 0), 6, 24, 24},
  };
  for (const Shape& shape : shapes) {
    SCOPED_TRACE(shape.name);
    const Bytes texels = Count(shape.all);
    const IVisTexturePtr texture = MakeTexture(shape.header, texels);
    unsigned size[3];
    EXPECT_EQ(texture->GetSize(size), shape.images);
    // The third number is the depth of a volume and 0 for all other types, even with layers.
    EXPECT_EQ(size[2], shape.header.type == Type::eTexture3D ? shape.header.depth : 0);
    EXPECT_EQ(texture->GetSizeInBytes(0), shape.level0);
    EXPECT_EQ(texture->GetSizeInBytes(IVisTexture::kAllMipLevels), shape.all);
    EXPECT_EQ(Texels(texture), texels);
    // The first level with all its images comes first in the block, the last level at the very
    // end.
    EXPECT_EQ(Texels(texture, 0), Bytes(texels.begin(), texels.begin() + shape.level0));
    const unsigned last = shape.header.mipmapLevelCount - 1;
    const unsigned lastSize = texture->GetSizeInBytes(last);
    // GetData returns a new block that belongs to the caller, hence the deleter.
    const std::unique_ptr<void, void (*)(void*)> data(texture->GetData(last),
                                                      [](void* block) { ::operator delete(block); });
    ASSERT_TRUE(data);
    EXPECT_EQ(Bytes(static_cast<uint8_t*>(data.get()), static_cast<uint8_t*>(data.get()) + lastSize),
              Bytes(texels.end() - lastSize, texels.end()));
    // One past the last level gives null, not a read behind the block.
    EXPECT_EQ(texture->GetData(last + 1), nullptr);
  }
}

TEST(VisTexture, WithoutTexels) {
  const IVisTexturePtr texture = MakeTexture(Describe(2, 2, Format::eRGBA8));
  unsigned hash;
  // The result says whether there is a hash at all; without texels there is nothing to compute it
  // from.
  EXPECT_FALSE(texture->ComputeHash(hash));
  EXPECT_FALSE(texture->IsTransparent());
  EXPECT_EQ(texture->GetData(0), nullptr);
  EXPECT_EQ(texture->GetRawData(), nullptr);
  EXPECT_TRUE(Texels(texture).empty());
  // Without texels two textures count as equal even though their formats differ.
  EXPECT_EQ(texture, MakeTexture(Describe(2, 2, Format::eL8)));
  // Fewer than the header says.
  EXPECT_TRUE(Texels(MakeTexture(Describe(2, 2, Format::eRGBA8), Count(15))).empty());
}

TEST(VisTexture, KnowsClearTexels) {
  EXPECT_FALSE(MakeTexture(Describe(2, 1, Format::eLA8), {0, 255, 1, 255})->IsTransparent());
  // One alpha of 254 is enough, and it lies in the last texel, so the search can't stop at the
  // first one.
  EXPECT_TRUE(MakeTexture(Describe(2, 1, Format::eLA8), {0, 255, 1, 254})->IsTransparent());
  EXPECT_FALSE(MakeTexture(Describe(1, 1, Format::eRGBA8), {0, 1, 2, 255})->IsTransparent());
  EXPECT_TRUE(MakeTexture(Describe(1, 1, Format::eRGBA8), {0, 1, 2, 3})->IsTransparent());
}

TEST(VisTexture, ImagesReplaceLayersAndLevels) {
  // Level 0 holds 0 to 3 and 4 to 7, level 1 holds 8 and 9.
  const IVisTexturePtr texture = MakeTexture(Describe(2, 2, Format::eL8, 2, Type::eTexture2D, 2), Count(10));
  const Bytes image{50, 51, 52, 53};
  unsigned before, after;
  texture->ComputeHash(before);
  // The number of the layer counts from 1: 2 replaces the bytes 4 to 7. The next call goes to
  // layer 1 of level 1 and replaces the 8.
  texture->Update(image.data(), Format::eL8, 2, 2, 2, 0, false, false);
  texture->Update(image.data(), Format::eL8, 1, 1, 1, 1, false, false);
  EXPECT_EQ(Texels(texture), (Bytes{0, 1, 2, 3, 50, 51, 52, 53, 50, 9}));
  texture->ComputeHash(after);
  // The hash was already computed once, so the updates must not leave the old value in place.
  EXPECT_NE(before, after);

  // Level 1 is 1 x 1, so an image of 2 x 2 is ignored there instead of changing the texture.
  texture->Update(image.data(), Format::eL8, 2, 2, 1, 1, false, false);
  EXPECT_EQ(Texels(texture, 1), (Bytes{50, 9})) << "doesn't fit the level";

  // A third layer; the levels of the others stay.
  texture->Update(image.data(), Format::eL8, 2, 2, 3, 0, false, false);
  // The block grows in the middle, because each level needs a place for the new layer. Its level 1
  // was not given and is filled with 0.
  EXPECT_EQ(Texels(texture), (Bytes{0, 1, 2, 3, 50, 51, 52, 53, 50, 51, 52, 53, 50, 9, 0}));

  // Another size makes it another texture.
  texture->Update(image.data(), Format::eRGBA8, 1, 1, 0, 0, false, false);
  IVisTextureHeader header;
  texture->GetHeader(header);
  EXPECT_EQ(header.format, Format::eRGBA8);
  EXPECT_EQ(header.width, 1u);
}

TEST(VisTexture, ImagesReplaceFacesAndSlices) {
  const IVisTexturePtr cube = MakeTexture(Describe(1, 1, Format::eL8, 1, Type::eTextureCube), Count(6));
  const uint8_t texel = 99;
  // Faces count from 1 as well, so 4 is the byte at index 3.
  cube->Update(&texel, Format::eL8, 1, 1, 4, 0, false, false);
  EXPECT_EQ(Texels(cube), (Bytes{0, 1, 2, 99, 4, 5}));
  EXPECT_EQ(cube->GetType(), Type::eTextureCube);

  const IVisTexturePtr volume = MakeTexture(Describe(1, 1, Format::eL8, 2, Type::eTexture3D, 4), Count(6));
  volume->Update(&texel, Format::eL8, 1, 1, 4, 0, false, false);
  // Level 1 of the volume has two slices behind the four of level 0, so its slice 2 is at index 5.
  volume->Update(&texel, Format::eL8, 1, 1, 2, 1, false, false);
  EXPECT_EQ(Texels(volume), (Bytes{0, 1, 2, 99, 4, 99}));
}

TEST(VisTexture, PixelImages) {
  // Starts with an empty header; the first image brings size and format.
  const IVisTexturePtr texture = MakeTexture({});
  texture->Update(Make(2, 1, RGB, {1, 2, 3, 4, 5, 6}).Get(), 0, false, false);
  EXPECT_EQ(Texels(texture), (Bytes{1, 2, 3, 4, 5, 6}));
  EXPECT_EQ(texture->GetFormat(), Format::eRGB8);
  // Layer 2 doesn't exist yet and is added behind the first.
  texture->Update(Make(2, 1, RGB, {7, 7, 7, 7, 7, 7}).Get(), 2, false, false);
  EXPECT_EQ(Texels(texture), (Bytes{1, 2, 3, 4, 5, 6, 7, 7, 7, 7, 7, 7}));
  // Neither a missing nor an empty image may change anything: two layers of 6 bytes remain.
  texture->Update(static_cast<const QORPixelImage*>(nullptr), 1, false, false);
  texture->Update(Image(new QORPixelImage).Get(), 1, false, false);
  EXPECT_EQ(texture->GetSizeInBytes(0), 12u);

  // Blocks that begin with the top row.
  const Image blocks = Make(4, 4, RGB_S3TC_DXT1, {0, 1, 2, 3, 4, 5, 6, 7});
  blocks->SetDXTnLineProgression(1);
  texture->Update(blocks.Get(), 0, false, false);
  // A DXT1 block has two colours in its first 4 bytes and then one byte of indices per row.
  // Turning it upside down reverses only the rows, 4 5 6 7 to 7 6 5 4. The texture keeps its two
  // layers, and the second is cleared for the new format.
  EXPECT_EQ(Texels(texture, 0), (Bytes{0, 1, 2, 3, 7, 6, 5, 4, 0, 0, 0, 0, 0, 0, 0, 0}));
}

TEST(VisTexture, DescribedUpdates) {
  const IVisTexturePtr texture = MakeTexture(Describe(2, 1, Format::eL8, 2, Type::eTexture2D, 3), Count(9));
  IVisTextureUpdateData update;
  update.texels = Share({50, 51, 52, 53, 54, 55});
  update.size = 6;
  // Layers count from 0 here, unlike in the other updates. From layer 1 on, level 0 takes 50 to 53
  // and level 1 takes 54 and 55.
  update.firstLayer = 1;
  texture->Update(update);
  EXPECT_EQ(Texels(texture), (Bytes{0, 1, 50, 51, 52, 53, 6, 54, 55}));
  // Needs a single byte, so the five that are left over do no harm.
  update.firstMipLevel = 1, update.firstLayer = 0, update.layerCount = 1;
  texture->Update(update);
  EXPECT_EQ(Texels(texture, 1), (Bytes{50, 54, 55}));
  // All three layers of level 0 alone need 6 bytes. With 5 nothing is written, not even the part
  // that would fit.
  update.firstMipLevel = 0, update.layerCount = IVisTextureUpdateData::All, update.size = 5;
  texture->Update(update);
  EXPECT_EQ(Texels(texture, 0), (Bytes{0, 1, 50, 51, 52, 53})) << "not enough texels";

  // Another size is only taken on demand, and then with the texels themselves.
  update.header = Describe(3, 1, Format::eL8);
  update.size = 3;
  update.redefine = true;
  texture->Update(update);
  EXPECT_EQ(Texels(texture), (Bytes{50, 51, 52}));
  // The texture took over the array without copying, so a write from outside shows in it.
  update.texels[0] = 7;
  EXPECT_EQ(Texels(texture)[0], 7);
  // Until it changes by itself.
  const Bytes image{1, 1, 1};
  // The array is still shared with the update, so the texture has to move to its own texels before
  // it writes.
  texture->Update(image.data(), Format::eL8, 3, 1, 0, 0, false, false);
  EXPECT_EQ(update.texels[0], 7);
  EXPECT_EQ(Texels(texture), image);
}

TEST(VisTexture, ReadOnlyAndOpaque) {
  auto* const object = new TestTexture(Describe(1, 1, Format::eRGBA8), nullptr);
  // The smart pointer owns the texture; the plain one is kept only for the setters of the test
  // class.
  const IVisTexturePtr texture = object;
  const Bytes image = Count(4);
  object->SetReadOnly(true);
  // Dropped without effect, so the texture still has no texels.
  texture->Update(image.data(), Format::eRGBA8, 1, 1, 0, 0, false, false);
  EXPECT_TRUE(Texels(texture).empty());
  object->SetReadOnly(false);
  texture->Update(image.data(), Format::eRGBA8, 1, 1, 0, 0, false, false);
  EXPECT_EQ(Texels(texture), image);
  EXPECT_TRUE(texture->IsTransparent());
  // Overrides the alpha of 3 that made the texture transparent.
  object->SetOpaque(true);
  EXPECT_FALSE(texture->IsTransparent());
  EXPECT_FALSE(MakeTexture(Describe(1, 1, Format::eRGB8), Count(3))->IsTransparent());
}

// A transcoder's answer: each byte tells level, image and direction.
class TranscodedImage : public VKL::vBasisImage {
 public:
  // Two levels of 12 images with 4 bytes each, as even the first level is 1 x 1.
  size_t getTextureFullSize(VKL::EUsageFormat) const override { return 12 * 4 + 12 * 4; }
  unsigned getWidth() const override { return 1; }
  unsigned getHeight() const override { return 1; }
  unsigned getNumMipLevels() const override { return 2; }
  unsigned getNumSlices() const override { return 12; }
  bool isCubemap() const override { return true; }
  bool getImage(unsigned level, unsigned slice, void* destination, VKL::EUsageFormat,
                bool flip) const override {
    const uint8_t texel[4] = {uint8_t(level), uint8_t(slice), flip, 0};
    std::copy_n(texel, 4, static_cast<uint8_t*>(destination));
    // The texel is written before the failure is reported, so a caller can't tell from the bytes
    // that something went wrong.
    return !isBroken;
  }
  bool isBroken = false;
};

TEST(VisTexture, TranscodedCubeMaps) {
  TranscodedImage image;
  image.setBasisFileRawData(Share({9, 8, 7}), 3);
  VisTexture::CPUDataWithHeader content;
  VisTexture::UpdateBasisCPUData(content, image, VKL::eUsageNone);
  const IVisTexturePtr texture = new TestTexture(content.header, content.data);
  // 12 images are two cubes of six faces.
  EXPECT_EQ(content.header.depth, 2u);
  const Bytes texels = Texels(texture);
  ASSERT_EQ(texels.size(), 96u);
  // Images 2 and 3 of the first level. The images are flipped vertically, and then the top and
  // bottom faces have to trade places: slice 3 comes before slice 2.
  EXPECT_EQ(Bytes(texels.begin() + 8, texels.begin() + 16), (Bytes{0, 3, 1, 0, 0, 2, 1, 0}));
  // Level 1 starts at byte 48, so byte 80 is its image 8, the third face of the second cube. The
  // swap is counted within each cube: 9 before 8.
  EXPECT_EQ(Bytes(texels.end() - 16, texels.end() - 8), (Bytes{1, 9, 1, 0, 1, 8, 1, 0}));
  EXPECT_TRUE(texture->IsBasisTexture());
  // The bytes of the source file stay with the texels and can be read back from the texture.
  EXPECT_EQ(texture->GetFileBufferSize(), 3u);
  EXPECT_EQ(static_cast<const uint8_t*>(texture->GetFileBuffer())[0], 9);

  image.isBroken = true;
  VisTexture::CPUDataWithHeader none;
  VisTexture::UpdateBasisCPUData(none, image, VKL::eUsageNone);
  // One failed image leaves no data at all, rather than a half filled block.
  EXPECT_FALSE(none.data);
}

TEST(IVisTextureUtils, Formats) {
  ReportCapture reports;
  EXPECT_EQ(IVisTextureUtils::ConvertFormatTo_vTexture(Format::eDXT5), VKL::vTextureFormat::DXT5);
  EXPECT_TRUE(reports.Take().empty());
  // The result for an undefined format comes with one report, whereas the known format above
  // caused none.
  EXPECT_EQ(IVisTextureUtils::ConvertFormatTo_vTexture(Format::eUndefined), VKL::vTextureFormat::Undefined);
  EXPECT_EQ(reports.Take().size(), 1u);
  // The conversion has no way back here: R_16f becomes eR16F in the table below, but not the other
  // way round.
  EXPECT_EQ(IVisTextureUtils::ConvertFormatTo_QORPixelImage(Format::eR16F), BADFORMAT);

  // DXT1 with and without alpha share one texture format, so the image format can't be recovered
  // from it.
  const struct {
    QORPixelImageFormat image;
    Format::Type texture;
  } formats[] = {{L, Format::eL8},
                 {RGBA, Format::eRGBA8},
                 {BILEVEL, Format::eUndefined},
                 {RGB_S3TC_DXT1, Format::eDXT1},
                 {RGBA_S3TC_DXT1, Format::eDXT1},
                 {B8G8R8A8, Format::eBGRA8},
                 {R_f, Format::eR32F},
                 {R_16f, Format::eR16F},
                 {RGBA_16f, Format::eRGBA16F},
                 {R_16, Format::eUnknownFormat}};
  for (const auto& [image, texture] : formats) EXPECT_EQ(VisTexture::_ConvertFormat(image), texture) << image;
  // Every format that such files hold has the channels that its code promises.
  for (int code = 0; code <= VKL::SUPPORTED_FORMAT::BC7_UNORM_SRGB; ++code) {
    const auto file = static_cast<VKL::SUPPORTED_FORMAT::Type>(code);
    const Format::Type format = IVisTextureUtils::ConvertFormatFromDDS(file);
    // Codes without a texture format are skipped; the others have to come back as the same code.
    if (format == Format::eUnknownFormat) continue;
    EXPECT_EQ(IVisTextureUtils::ConvertFormatToDDS(format), file);
  }
  EXPECT_EQ(VisTextureFactory::_UsageToIVisTextureFormat(VKL::eUsageRGBHQ), Format::eDXT5);
}

TEST(VisTexture, SizesOfLevels) {
  unsigned count = 16, width, height;
  // Each level is a quarter of the one before: 1024 + 256 + 64 + 16 + 4 + 1 = 1365, and the
  // seventh adds 0. The count is also an output: the 16 asked for are cut to 7, as 64 reaches 1
  // after six halvings.
  EXPECT_EQ(VisTexture::_TextureWithMipSize(256, 64, 1024, false, count), 1365u);
  EXPECT_EQ(count, 7u);
  count = 0;
  EXPECT_EQ(VisTexture::_TextureWithMipSize(256, 64, 1024, false, count), 0u);
  // Level 40 is beyond the bits of a 32-bit size, so a plain shift won't do. The width ends at 4
  // instead of 1, the side of a block.
  VisTexture::GetMipMapDimensions(40, 256, 64, width, height, true);
  EXPECT_EQ(width, 4u);
}

}  // namespace
