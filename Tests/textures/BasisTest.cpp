/*
 * Checks Basis-compressed textures end to end: pictures are encoded by the external basisu
 * program, loaded through VisTextureFactory, exported again and compared with their source. Other
 * tests load stored sample files for each usage, send a KTX2 file through a saved scene, and feed
 * in cut or altered files. The last test puts small shell scripts in the place of basisu, so it
 * needs no real one and does without the fixture.
 */
#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>
#include <random>

#include "Engine/VKLBasisProgram.h"
#include "System/QORString.h"
#include "format/QORDescribeQmv.h"
#include "format/QORResourceQMVContainer.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/VisTextureFactory.h"

using VKL::vBasisProgram;

namespace {

using Bytes = std::vector<uint8_t>;

class Basis : public testing::Test {
  void SetUp() override {
    if (!vBasisProgram().IsAvailable()) GTEST_SKIP() << "No basisu: see scripts/get_basisu.sh";
  }
};

// Red grows to the right, green upwards.
Image MakeSmooth(int width, int height) {
  std::vector<int> pixels;
  // Integer division keeps the ramps just short of their ends: at width 256 the last column has
  // red 254 and alpha 157. Different ramps along x and y make a flipped or mirrored picture score
  // badly in Compare.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      pixels.insert(pixels.end(), {255 * x / width, 255 * y / height, 90, 255 - 99 * x / width});
  return Make(width, height, RGBA, pixels);
}

IVisTexturePtr Load(const Bytes& file, VKL::EUsageFormat usage = VKL::eUsageNone) {
  return VisTextureFactory::CreateTextureFromBuffer(file.data(), static_cast<int>(file.size()), false, true,
                                                    usage);
}

// In decibels, of the first level.
double Compare(const IVisTexturePtr& texture, const Image& original, QORPixelImageFormat format) {
  // An image with levels counts them from 1, so GetMipMap(1) is the full-size one.
  const Image all(IVisTextureExporter::Export(texture));
  const auto* const levels = dynamic_cast<const QORVizTextureWithMipMap*>(all.Get());
  const Image exported(levels ? levels->GetMipMap(1)->Duplicate(RGBA) : all->Duplicate(RGBA));
  const std::vector<int> a = Pixels(Image(exported->Duplicate(format))),
                         b = Pixels(Image(original->Duplicate(format)));
  double squares = 0;
  for (size_t i = 0; i < b.size(); ++i) squares += std::pow(a.at(i) - b[i], 2);
  // Peak signal-to-noise ratio: 30 dB means a mean squared error of 65, about 8 steps per value,
  // and 40 dB about 2.5 steps. Equal pictures divide by zero and give infinity, which passes the
  // lower bounds.
  return 10 * std::log10(255. * 255 * static_cast<double>(b.size()) / squares);
}

TEST_F(Basis, PicturesComeBackTheRightWayUp) {
  const Image picture = MakeSmooth(256, 128);
  const Bytes small = vBasisProgram().EncodeKTX2(*picture, {.hasMipMaps = true});
  EXPECT_GT(Compare(Load(small), picture, RGBA), 30);
  EXPECT_GT(Compare(Load(small, VKL::eUsageRGB), picture, RGB), 30);
  EXPECT_GT(Compare(Load(small, VKL::eUsageRGBA), picture, RGBA), 30);
  EXPECT_EQ(Load(small)->GetMipmapLevelCount(), 9u);
  EXPECT_GT(Compare(Load(vBasisProgram().EncodeKTX2(*picture, {.isUASTC = true})), picture, RGBA), 40);

  // Neither side is a multiple of 4, so the blocks at two edges are only partly filled.
  const Image odd = MakeSmooth(50, 30);
  EXPECT_GT(Compare(Load(vBasisProgram().EncodeKTX2(*odd, {.isUASTC = true}), VKL::eUsageRGBA), odd, RGBA),
            35);
}

// Each image of these files has one colour, whose red is 40 times its number; the cube maps have alpha.
TEST_F(Basis, FilesLoadWithLevelsAndFacesForEveryUsage) {
  struct File {
    const char* name;
    IVisTextureType::Type type;
    std::vector<int> images;
  };
  const File files[] = {{"cube.basis", IVisTextureType::eTextureCube, {0, 1, 3, 2, 4, 5}},
                        {"cube.ktx2", IVisTextureType::eTextureCube, {0, 1, 3, 2, 4, 5}},
                        {"layers.ktx2", IVisTextureType::eTexture2D, {0, 1, 2}},
                        {"volume.basis", IVisTextureType::eTexture3D, {0, 1, 2, 3}}};
  for (const File& file : files) {
    const std::string path = std::string(std::getenv("HALVORN_TEST_DATA")) + "/textures/data/" + file.name;
    for (int number = VKL::eUsageNone; number <= VKL::eUsageGrayscale; ++number) {
      SCOPED_TRACE(file.name + std::to_string(number));
      const auto usage = static_cast<VKL::EUsageFormat>(number);
      const IVisTexturePtr texture =
          VisTextureFactory::CreateTextureFromFile(path.c_str(), false, true, usage);
      ASSERT_TRUE(texture);
      EXPECT_EQ(texture->GetType(), file.type);
      EXPECT_EQ(texture->GetMipmapLevelCount(), 4u);
      EXPECT_EQ(texture->GetFileBufferSize(), std::filesystem::file_size(path));
      // cube.ktx2 is expected in the eUsageNone format whatever usage is asked for, so its texels
      // are checked in every round.
      const VKL::EUsageFormat got = file.name == std::string("cube.ktx2") ? VKL::eUsageNone : usage;
      EXPECT_EQ(texture->GetFormat(), VisTextureFactory::_UsageToIVisTextureFormat(got));
      if (got != VKL::eUsageNone && got != VKL::eUsageGrayscale) continue;
      // The first byte of a texel is red, that of a grey block one of its ends.
      const IVisTextureData level = texture->GetMipData(0);
      // Level 0 holds its faces, layers or slices one after another in equal parts, so image i
      // starts at i/n of the size. The fourth face of a cube starts at half and must have red near
      // 80.
      for (size_t i = 0; i < file.images.size(); ++i)
        EXPECT_NEAR(level.texels[i * level.size / file.images.size()], 40 * file.images[i], 12);
      if (got == VKL::eUsageNone && file.type == IVisTextureType::eTextureCube) {
        EXPECT_NEAR(level.texels[3], 128, 8);
      }
    }
  }
}

TEST_F(Basis, PassesThroughSceneFilesUnchanged) {
  const Bytes file = vBasisProgram().EncodeKTX2(*MakeSmooth(16, 16), {});
  QORMainQMVContainer written(QORDescribeQmv::NewestVersion);
  // AddTexture sets begin and end, and GetTexture needs the same pair to find the texture in the
  // reopened file.
  int begin, end;
  QORString extension;
  (new QORResourceQMVContainer(&written))->AddTexture(Load(file), begin, end, extension);
  const TemporaryDirectory directory;
  ASSERT_EQ(written.Save(directory.Path("a.qmv").c_str()), QORMainQMVContainer::Success);

  QORMainQMVContainer::Status status;
  const auto read = QORMainQMVContainer::Open(directory.Path("a.qmv").c_str(), status);
  IVisTexturePtr texture;
  static_cast<QORResourceQMVContainer*>(read->GetChildContainer(QORResourceQMVContainer::Name))
      ->GetTexture(begin, end, texture);
  ASSERT_TRUE(texture);
  const auto* const kept = static_cast<const uint8_t*>(texture->GetFileBuffer());
  EXPECT_EQ(Bytes(kept, kept + texture->GetFileBufferSize()), file);
}

TEST_F(Basis, DamageCostsOneTexture) {
  const Bytes sound = vBasisProgram().EncodeKTX2(*MakeSmooth(16, 16), {.hasMipMaps = true});
  const ReportCapture reports;
  // Each cut is shorter than the whole file, starting with an empty buffer, and must give no
  // texture.
  for (size_t size = 0; size < sound.size(); size += 7)
    EXPECT_FALSE(Load(Bytes(sound.begin(), sound.begin() + size)));
  std::mt19937 random(1);
  for (int round = 0; round < 20; ++round) {
    Bytes damaged = sound;
    damaged[random() % damaged.size()] ^= 0xFF;
    // The result goes unchecked, as a changed byte may still leave a loadable file; the call only
    // has to return.
    Load(damaged, round % 2 ? VKL::eUsageRGBA : VKL::eUsageNone);
  }
  EXPECT_TRUE(Load(sound));
}

TEST(BasisProgram, SurvivesOneThatHangsAbortsOrLies) {
  const TemporaryDirectory directory;
  // With exec the sleep replaces the shell and is the very process that must be stopped. The last
  // script ends with success but writes no KTX2 data.
  for (const char* const misdeed : {"exec /bin/sleep 100", "kill -ABRT $$", "echo nonsense > out.ktx2"}) {
    directory.Write("basisu", std::string("#!/bin/sh\n") + misdeed);
    std::filesystem::permissions(directory.Path("basisu"), std::filesystem::perms::owner_all);
    const vBasisProgram program(directory.Path("basisu"), std::chrono::milliseconds(200));
    EXPECT_TRUE(program.IsAvailable());
    EXPECT_TRUE(program.EncodeKTX2(*MakeSmooth(4, 4), {}).empty()) << misdeed;
  }
  // A bare command name doesn't count as available, even one that a shell would find.
  EXPECT_FALSE(vBasisProgram("sh", {}).IsAvailable());
}

}  // namespace
