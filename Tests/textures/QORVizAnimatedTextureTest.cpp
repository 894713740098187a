/*
 * Checks that an animated texture fits frames to its own size and format, and that animations are
 * read from MNG files. AddFrame crops or pads a frame, and GetFrame returns what was stored.
 * Copying shares the frames, while Duplicate makes new ones. The second test copies one sample
 * file under several names to see which endings are accepted, and then changes its header to
 * announce a huge picture.
 */
#include <filesystem>
#include <gtest/gtest.h>

#include "ImageGroups.h"
#include "System/QORUnicodeString.h"
#include "support/TemporaryDirectory.h"
#include "textures/QORVizAnimatedTexture.h"

namespace {

using Animation = QORHolder<QORVizAnimatedTexture>;

TEST(QORVizAnimatedTexture, FramesAreFitted) {
  const auto texture = New<QORVizAnimatedTexture>(2, 3, RGB);
  texture->SetFrameDelay(0.5f);
  // Adds a filled frame and returns the pixels that the texture has stored for it, lowest row
  // first.
  const auto add = [&](int width, int height, QORPixelImageFormat format) {
    int count = 0;
    const auto frame = NewFilled<QORTexturePixelImage>(count, width, height, format);
    texture->AddFrame(frame.get());
    return PixelsOf(*texture->GetFrame(texture->GetFramesCount() - 1));
  };
  using Pixels = std::vector<int>;
  // The frame has the rows 7 14 21 and 28 35 42. The values 21 and 42 are cut off, an empty row
  // comes first as the lowest, and each grey is repeated for the three channels.
  EXPECT_EQ(add(3, 2, L), (Pixels{0, 0, 0, 0, 0, 0, 7, 7, 7, 14, 14, 14, 28, 28, 28, 35, 35, 35}))
      << "the right column goes, the lowest row is empty";
  EXPECT_EQ(add(1, 4, L), (Pixels{7, 7, 7, 0, 0, 0, 14, 14, 14, 0, 0, 0, 21, 21, 21, 0, 0, 0}))
      << "the upper row goes, the right column is empty";
  const auto frame = New<QORTexturePixelImage>(2, 3, L);
  texture->AddFrame(frame.get());
  // A frame of the right size is not copied: the texture keeps the same object and changes its
  // format in place, which the caller sees too.
  EXPECT_EQ(texture->GetFrame(2), frame.get());
  EXPECT_EQ(frame->GetFormat(), RGB);
  // A null frame is ignored and the count stays at 3.
  texture->AddFrame(nullptr);
  EXPECT_EQ(texture->GetFramesCount(), 3u);
  EXPECT_EQ(texture->GetFrame(3), nullptr);

  const Animation copy(new QORVizAnimatedTexture(*texture));
  EXPECT_EQ(copy->GetFrame(0), texture->GetFrame(0));
  float delay;
  copy->GetFrameDelay(delay);
  EXPECT_EQ(delay, 0.5f);
  const Animation duplicate(static_cast<QORVizAnimatedTexture*>(texture->Duplicate(L)));
  ASSERT_EQ(duplicate->GetFramesCount(), 3u);
  EXPECT_NE(duplicate->GetFrame(0), texture->GetFrame(0));
  EXPECT_EQ(PixelsOf(*duplicate->GetFrame(0)), (Pixels{0, 0, 7, 14, 28, 35}));
  duplicate->GetFrameDelay(delay);
  // Duplicate makes its own frames in the new format but does not take the delay along.
  EXPECT_EQ(delay, 0);
}

TEST(QORVizAnimatedTexture, ReadsMNGFiles) {
  // The environment variable must name the directory of the test data, as the path of the sample
  // is built from it.
  const std::string source = std::string(std::getenv("HALVORN_TEST_DATA")) + "/Image/data/frames.mng";
  const TemporaryDirectory directory;
  const auto read = [&](const char* name) {
    const std::string path = directory.Path(name);
    std::filesystem::copy_file(source, path);
    return Animation(CreateAnimatedTextureFromMNGFile(QORUnicodeString(path)));
  };
  // The name has a letter outside ASCII, in UTF-8, and an ending in capitals.
  const Animation texture = read("M\xC3\xBCller.MNG");
  ASSERT_TRUE(texture);
  ASSERT_EQ(texture->GetFramesCount(), 2u);
  EXPECT_EQ(texture->GetFormat(), RGB);
  float frameDelay, termDelay;
  unsigned iterations;
  texture->GetFrameDelay(frameDelay);
  texture->GetTermDelay(termDelay);
  texture->GetIterationMax(iterations);
  EXPECT_FLOAT_EQ(frameDelay, 0.5f);
  EXPECT_FLOAT_EQ(termDelay, 2);
  EXPECT_EQ(iterations, 5u);
  // The texture holds the one reference and this call makes the second, which is given back at
  // once.
  EXPECT_EQ(texture->GetFrame(0)->AddRef(), 2u) << "nobody else holds the frames";
  texture->GetFrame(0)->Release();
  // The last ending decides, so .mng in the middle of a name is not enough.
  EXPECT_FALSE(read("wave.mng.bak"));
  EXPECT_TRUE(read("wave.Mng"));
  EXPECT_TRUE(read("a.MNG.mng"));

  std::string large = directory.Read("a.MNG.mng");
  // Width and height are four bytes each from byte 16 and byte 20, highest byte first. 0x70 in the
  // third byte adds 112 * 256 = 28,672. At three bytes a pixel that is more than a signed 32-bit
  // number can hold, and the reader must return null.
  large[18] = large[22] = '\x70';  // 28,000 pixels wide and high
  directory.Write("large.mng", large);
  EXPECT_EQ(CreateAnimatedTextureFromMNGFile(QORUnicodeString(directory.Path("large.mng"))), nullptr);
}

}  // namespace
