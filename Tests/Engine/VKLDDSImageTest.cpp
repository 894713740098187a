/*
 * Builds small DDS files in memory and compares the decoded bytes with lists worked out by hand.
 * Unless a test sets them, the texel bytes count up from 0, so an expected list shows from which
 * file offset each output byte came. A test changes the header of a File; Load serialises it, runs
 * the decoder and returns the resulting buffer, or nothing when the file is refused. The last
 * tests turn to damaged input, files on disk and the size arithmetic of texture levels.
 */
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <numeric>
#include <vector>

#include "Engine/VKLTexture.h"

namespace {

using Bytes = std::vector<uint8_t>;

// A file in memory; what a test doesn't set describes one image of 8-bit luminance.
struct File {
  VKL::vDDSHeader header{};
  Bytes texels;
  // Not owned, so the record has to outlive the last call of Write. When set, it goes between the
  // header and the texels.
  const VKL::vDDSHeaderDX10* extension = nullptr;

  File(unsigned width, unsigned height, size_t texelBytes) : texels(texelBytes) {
    header.size = 124;
    header.width = width;
    header.height = height;
    header.pixelFormat = {32, 0x20000, 0, 8, 0xFF, 0, 0, 0};
    std::iota(texels.begin(), texels.end(), uint8_t{0});
  }
  // Reads exactly four characters and replaces the whole pixel format, including the luminance bit
  // count and mask.
  void SetFourCC(const char* code) {
    header.pixelFormat = {32, 4, 0, 0, 0, 0, 0, 0};
    std::memcpy(&header.pixelFormat.fourCC, code, 4);
  }
  Bytes Write() const {
    Bytes file{'D', 'D', 'S', ' '};
    const auto append = [&file](const void* record, size_t size) {
      const auto* const bytes = static_cast<const uint8_t*>(record);
      file.insert(file.end(), bytes, bytes + size);
    };
    append(&header, sizeof header);
    if (extension) append(extension, sizeof *extension);
    append(texels.data(), texels.size());
    return file;
  }
};

Bytes Load(VKL::vDDSImage& image, const File& file, bool flip = true) {
  const Bytes bytes = file.Write();
  if (!image.load_from_buffer(bytes.data(), bytes.size(), flip, false)) return {};
  return {image.get_buffer().get(), image.get_buffer().get() + image.get_size()};
}

TEST(VKLDDSImage, LevelsOfAPlainImageAreFlipped) {
  File file(2, 2, 5);
  file.header.mipMapCount = 2;
  VKL::vDDSImage image;
  EXPECT_EQ(Load(image, file), (Bytes{2, 3, 0, 1, 4}));
  EXPECT_EQ(image.get_num_mipmaps(), 2u);
  EXPECT_EQ(image.get_format(), VKL::SUPPORTED_FORMAT::L8);
  EXPECT_EQ(Load(image, file, false), file.texels);
}

TEST(VKLDDSImage, CubeMapGoesFromFacesToLevels) {
  // Six faces of a 2 × 1 level and a 1 × 1 level.
  File file(2, 1, 18);
  file.header.mipMapCount = 2;
  file.header.caps2 = 0xFE00;
  VKL::vDDSImage image;
  // In the file each face holds its two levels: face 0 is 0 1 2, face 1 is 3 4 5. The result has
  // all faces of level 0 first, then those of level 1. Flipping also exchanges faces 2 and 3,
  // hence 9 10 before 6 7, and 11 before 8.
  EXPECT_EQ(Load(image, file), (Bytes{0, 1, 3, 4, 9, 10, 6, 7, 12, 13, 15, 16, 2, 5, 11, 8, 14, 17}));
  EXPECT_TRUE(image.is_cubemap());
  EXPECT_EQ(image.get_array_size(), 1u);

  const VKL::vDDSHeaderDX10 facesAsLayers{61, 3, 4, 6, 0};
  file.SetFourCC("DX10");
  file.extension = &facesAsLayers;
  // The extension counts six layers, but the file holds the 18 bytes of one cube. Six cubes would
  // need 108, so the layers have to be taken as faces.
  EXPECT_EQ(Load(image, file).size(), 18u);
  EXPECT_EQ(image.get_array_size(), 1u);
}

TEST(VKLDDSImage, VolumesHalveTheirDepth) {
  File file(1, 2, 4 * 2 + 2 * 1 + 1);
  file.header.depth = 4;
  file.header.caps2 = 0x200000;
  file.header.mipMapCount = 3;
  VKL::vDDSImage image;
  // The levels are 1 × 2 × 4, 1 × 1 × 2 and 1 × 1 × 1. Rows change places inside a slice, while
  // the slices keep their order.
  EXPECT_EQ(Load(image, file), (Bytes{1, 0, 3, 2, 5, 4, 7, 6, 8, 9, 10}));
  EXPECT_EQ(image.get_depth(), 4u);
}

TEST(VKLDDSImage, Layers) {
  File file(1, 1, 3);
  file.header.depth = 3;
  VKL::vDDSImage image;
  EXPECT_EQ(Load(image, file).size(), 3u);
  EXPECT_EQ(image.get_array_size(), 3u);
  EXPECT_EQ(image.get_depth(), 1u);

  const VKL::vDDSHeaderDX10 extension{61, 3, 0, 2, 0};
  File array(2, 1, 6);
  array.header.mipMapCount = 2;
  array.SetFourCC("DX10");
  array.extension = &extension;
  EXPECT_EQ(Load(image, array), (Bytes{0, 1, 3, 4, 2, 5}));
  EXPECT_EQ(image.get_array_size(), 2u);
}

TEST(VKLDDSImage, ChannelsComeInTheOrderOfTheFormat) {
  File file(1, 1, 3);
  file.header.pixelFormat = {32, 0x40, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0};
  VKL::vDDSImage image;
  EXPECT_EQ(Load(image, file), (Bytes{2, 1, 0}));
  EXPECT_EQ(image.get_format(), VKL::SUPPORTED_FORMAT::RGB8);

  file.texels = {1, 2, 3, 4};
  file.header.pixelFormat = {32, 0x41, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000};
  EXPECT_EQ(Load(image, file), file.texels);
  EXPECT_EQ(image.get_format(), VKL::SUPPORTED_FORMAT::BGRA8);
  file.header.pixelFormat.flags = 0x40;
  // The alpha mask is still in the header and only the flag is gone. The flag decides, so the
  // file's 4 becomes 0xFF.
  EXPECT_EQ(Load(image, file), (Bytes{1, 2, 3, 0xFF})) << "no alpha is opaque";
}

// Each format has its rows elsewhere in the block.
TEST(VKLDDSImage, CompressedRowsAreFlippedInsideTheirBlocks) {
  VKL::vDDSImage image;
  File dxt1(4, 8, 16);
  dxt1.SetFourCC("DXT1");
  EXPECT_EQ(Load(image, dxt1), (Bytes{8, 9, 10, 11, 15, 14, 13, 12, 0, 1, 2, 3, 7, 6, 5, 4}));

  File dxt3(4, 2, 16);
  dxt3.SetFourCC("DXT3");
  // At a height of 2 only the first two rows of the block belong to the image, so just these
  // change places: the alpha pairs 0 1 and 2 3, and the index bytes 12 and 13.
  EXPECT_EQ(Load(image, dxt3), (Bytes{2, 3, 0, 1, 4, 5, 6, 7, 8, 9, 10, 11, 13, 12, 14, 15}));

  // Four rows of twelve bits: 0x301, 0x502, 0x704, 0x906.
  File bc4(4, 4, 8);
  bc4.SetFourCC("BC4U");
  bc4.texels = {0xAA, 0xBB, 0x01, 0x23, 0x50, 0x04, 0x67, 0x90};
  // Reversed, the rows are 0x906, 0x704, 0x502, 0x301. Packed from the lowest bits up, the first
  // pair is 0x704906, stored as 06 49 70, and the second is 0x301502, stored as 02 15 30.
  EXPECT_EQ(Load(image, bc4), (Bytes{0xAA, 0xBB, 0x06, 0x49, 0x70, 0x02, 0x15, 0x30}));

  const VKL::vDDSHeaderDX10 bc7{98, 3, 0, 1, 0};
  File fixed(4, 8, 32);
  fixed.SetFourCC("DX10");
  fixed.extension = &bc7;
  EXPECT_EQ(Load(image, fixed), fixed.texels) << "cannot be flipped";
}

TEST(VKLDDSImage, DamagedFilesAreRefused) {
  const auto refused = [](auto&& damage) {
    File file(4, 4, 16);
    damage(file);
    VKL::vDDSImage image;
    return Load(image, file).empty() && !image.get_buffer();
  };
  EXPECT_FALSE(refused([](File&) {}));
  EXPECT_TRUE(refused([](File& f) { f.header.size = 100; }));
  EXPECT_TRUE(refused([](File& f) { f.header.width = 5; }));
  // 65536 × 65536 is 2^32, which wraps to 0 in 32 bits and would then seem to fit the 16 bytes.
  EXPECT_TRUE(refused([](File& f) { f.header.width = f.header.height = 0x10000; }));
  EXPECT_TRUE(refused([](File& f) { f.header.width = 0; }));
  EXPECT_TRUE(refused([](File& f) { f.header.mipMapCount = 2; }));
  EXPECT_TRUE(refused([](File& f) { f.header.mipMapCount = 0xFFFFFFFF; }));
  EXPECT_TRUE(refused([](File& f) { f.header.caps2 = 0xFE00; }));
  EXPECT_TRUE(refused([](File& f) { f.header.caps2 = 0x600; })) << "one face only";
  EXPECT_TRUE(refused([](File& f) { f.header.caps2 = 0x200000, f.header.depth = 0xFFFFFFFF; }));
  EXPECT_TRUE(refused([](File& f) { f.header.pixelFormat.rgbBitCount = 16; }));
  EXPECT_TRUE(refused([](File& f) { f.SetFourCC("ABCD"); }));
  const VKL::vDDSHeaderDX10 manyLayers{61, 3, 0, 0xFFFFFFFF, 0};
  EXPECT_TRUE(refused([&](File& f) { f.SetFourCC("DX10"), f.extension = &manyLayers; }));
  // 0x2AAAAAAB cubes of six faces are 2^32 + 2 images. Cut to 32 bits that is 2, and two 1 × 1
  // images would fit the 16 bytes present.
  const VKL::vDDSHeaderDX10 twoImagesInThirtyTwoBits{61, 3, 4, 0x2AAAAAAB, 0};
  EXPECT_TRUE(refused([&](File& f) {
    f.SetFourCC("DX10"), f.extension = &twoImagesInThirtyTwoBits;
    f.header.width = f.header.height = 1;
  }));

  const Bytes whole = File(4, 4, 16).Write();
  VKL::vDDSImage image;
  for (size_t size = 0; size < whole.size(); ++size) {
    const Bytes cut(whole.begin(), whole.begin() + size);
    EXPECT_FALSE(image.load_from_buffer(cut.data(), size, true, false)) << size;
  }
}

TEST(VKLDDSImage, ReadsFiles) {
  const std::string path = testing::TempDir() + "VKLDDSImageTest.dds";
  const Bytes bytes = File(2, 1, 2).Write();
  // The stream is a temporary that is closed at the end of this statement, so the bytes are
  // written before load opens the file.
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  VKL::vDDSImage image;
  EXPECT_TRUE(image.load(path.c_str()));
  EXPECT_EQ(image.get_width(), 2u);
  std::filesystem::remove(path);
  EXPECT_FALSE(image.load(path.c_str()));
  EXPECT_FALSE(image.load(testing::TempDir().c_str()));
  // A failed load clears the size left by the successful one.
  EXPECT_EQ(image.get_width(), 0u);
}

TEST(VKLTextureUtils, Sizes) {
  using Format = VKL::vTextureFormat;
  const auto size = VKL::vTextureUtils::ComputeImageSizeInBytes;
  EXPECT_EQ(size(10, 6, 1, 0, Format::RGB8), 180u);
  EXPECT_EQ(size(10, 6, 4, 1, Format::RGBA32F), 5u * 3 * 2 * 16);
  EXPECT_EQ(size(10, 6, 1, 0, Format::DXT1), 3u * 2 * 8);
  // No dimension falls below 1 however high the level, so one 16-byte block remains.
  EXPECT_EQ(size(10, 6, 1, 40, Format::BC7), 16u);
  EXPECT_EQ(size(0x10000, 0x10000, 1, 0, Format::L8), 0u) << "does not fit";
  EXPECT_EQ(size(1, 1, 1, 0, Format::Undefined), 0u);
}

}  // namespace
