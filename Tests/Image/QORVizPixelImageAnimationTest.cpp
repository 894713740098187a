/*
 * Reads small MNG animations from below the directory in HALVORN_TEST_DATA and checks the size,
 * timing and pixels that come back. Read gives null or an animation that the caller must Release.
 * Frames put into an Image before that Release are still read after it.
 */
#include <gtest/gtest.h>

#include "Image/QORVizPixelImageAnimation.h"
#include "System/QORUnicodeString.h"
#include "support/ImageSupport.h"

namespace {

QORVizPixelImageAnimation* Read(const std::string& file) {
  const std::string path = std::string(std::getenv("HALVORN_TEST_DATA")) + "/Image/data/" + file;
  return QORVizPixelImageAnimation::CreateQORVizPixelImageAnimationFromMNG(QORUnicodeString(path), 0);
}

TEST(QORVizPixelImageAnimation, FramesAndTheirTiming) {
  QORVizPixelImageAnimation* const animation = Read("frames.mng");
  ASSERT_TRUE(animation);
  int width, height;
  animation->GetSize(width, height);
  EXPECT_EQ(width, 3);
  EXPECT_EQ(height, 4);
  EXPECT_FLOAT_EQ(animation->GetFrameDelay(), 0.5f);
  EXPECT_EQ(animation->GetIterationMax(), 5u);
  EXPECT_FLOAT_EQ(animation->GetTermDelay(), 2);

  ASSERT_EQ(animation->GetFramesCount(), 2);
  const Image first(animation->GetFrame(1)), second(animation->GetFrame(2));
  // Frames count from 1, so with two frames both 0 and 3 lie outside and give null.
  EXPECT_EQ(animation->GetFrame(0), nullptr);
  EXPECT_EQ(animation->GetFrame(3), nullptr);
  animation->Release();
  EXPECT_EQ(Pixels(first)[0], 255) << "red at the bottom";
  EXPECT_EQ(Pixels(second)[2], 255) << "blue";
}

// The second one has 8 by 6 pixels, four from the left and two from the top.
TEST(QORVizPixelImageAnimation, FramesMayCoverAPart) {
  QORVizPixelImageAnimation* const animation = Read("part.mng");
  ASSERT_TRUE(animation);
  ASSERT_EQ(animation->GetFramesCount(), 2);
  const Image second(animation->GetFrame(2));
  animation->Release();
  const std::vector<int> pixels = Pixels(second);
  ASSERT_EQ(pixels.size(), 20u * 10 * 4);
  // Rows are stored from the bottom up with four values per pixel: (4, 2), counted from the top,
  // starts at 4 * (7 * 20 + 4) = 576.
  const auto isRed = [&](int x, int y) { return pixels[4 * ((9 - y) * 20 + x)] == 255; };
  // The part spans x from 4 to 11 and y from 2 to 7. Two opposite corners are tested inside, then
  // neighbours just outside them.
  for (const auto& [x, y] : {std::pair(4, 2), {11, 7}}) EXPECT_FALSE(isRed(x, y));
  for (const auto& [x, y] : {std::pair(3, 2), {4, 1}, {12, 7}, {11, 8}}) EXPECT_TRUE(isRed(x, y));
}

TEST(QORVizPixelImageAnimation, RefusesMoreThanWholeFrames) {
  EXPECT_EQ(Read("objects.mng"), nullptr);
  EXPECT_EQ(Read("colour.png"), nullptr);
  EXPECT_EQ(Read("missing.mng"), nullptr);
}

}  // namespace
