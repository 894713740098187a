/*
 * Checks how pictures are compared: which pixels count as errors, how far a pixel may have moved
 * and when two pictures pass as equal. Dot builds small pictures with a single red value, and the
 * tests read the figures and the error image that Compare leaves in its ErrorInfo. Byte pictures,
 * float pictures and cube maps all go through Compare.
 */
#include <gtest/gtest.h>

#include "support/Held.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/VisPictureUtils.h"

namespace {

constexpr auto OneWay = VisPictureUtils::eCompareOneWay, BothWays = VisPictureUtils::eCompareBothWays;

// Black, but for the red of one pixel.
Held<QORPixelImage> Dot(int pixel, unsigned char red) {
  Held<QORPixelImage> image(new QORPixelImage(5, 4, RGB));
  image->GetPixelsToModify()[3 * pixel] = red;
  return image;
}

TEST(PictureUtils, ForgivesWithinToleranceAndRadius) {
  const struct {
    int pixel, red;  // of the second picture; the first has 100 at 6
    VisPictureUtils::ECompareMode mode;
    unsigned radius, errors, shift;
  } cases[] = {{6, 102, OneWay, 0, 0, 0},   {6, 103, OneWay, 0, 1, 0},     {7, 100, OneWay, 0, 2, 0},
               {7, 100, BothWays, 3, 0, 1}, {8, 100, OneWay, 1, 1, 1},     {6, 0, OneWay, 1, 0, 1},
               {6, 0, BothWays, 1, 1, 1},   {19, 100, BothWays, ~0u, 0, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    VisPictureUtils::ErrorInfo info;
    // One way looks for each pixel of the second picture around its place in the first: an all
    // black second picture finds black beside the dot, so there is no error and the shift is 1.
    // Both ways also looks for the dot itself and misses it. The tolerance 0.01 of 255 is 2.55, so
    // 102 passes against 100 and 103 fails.
    EXPECT_EQ(VisPictureUtils::Compare(*Dot(6, 100), *Dot(c.pixel, c.red), c.mode, 0.01f, c.radius, 0, &info),
              c.errors == 0);
    EXPECT_EQ(info.errorCount, c.errors);
    // The shift is the longer of the two axis distances: from pixel 6 at (1, 1) to pixel 19 at (4,
    // 3) it is 3.
    EXPECT_EQ(info.maxShift, c.shift);
    const Held<QORPixelImage> mask(VisPictureUtils::CreateErrorLocalization(info));
    EXPECT_EQ(std::count(mask->GetPixelsToRead(), mask->GetPixelsToRead() + 20, 255), c.errors);
  }
}

TEST(PictureUtils, FloatsAndFormatsThatDiffer) {
  const Held<QORPixelImage> a(new QORPixelImage(2, 1, R_f)), b(new QORPixelImage(2, 1, R_f)),
      bytes(new QORPixelImage(2, 1, RGBA));
  EXPECT_FALSE(VisPictureUtils::Compare(*a, *bytes, OneWay, 1, 0, 9));
  VisPictureUtils::ErrorInfo info;
  EXPECT_TRUE(VisPictureUtils::Compare(*bytes, *bytes, OneWay, 0, 0, 0, &info));
  b->GetFloatingPixelsToModify()[0] = 1, b->GetFloatingPixelsToModify()[1] = -3;
  // Float differences are not scaled: 1 and 3 both exceed 0.5, use up the two allowed errors and
  // have the mean 2.
  EXPECT_TRUE(VisPictureUtils::Compare(*a, *b, OneWay, 0.5f, 0, 2, &info));
  EXPECT_EQ(info.maxError, 3);
  EXPECT_EQ(info.meanError, 2);
  EXPECT_EQ(info.errorImage->GetFloatingPixelsToRead()[1], 3);
  b->GetFloatingPixelsToModify()[0] = NAN;
  // NaN has to count as an error although every ordering test with it is false; the other
  // difference, 3, is within 9.
  EXPECT_FALSE(VisPictureUtils::Compare(*a, *b, OneWay, 9, 0, 0));
}

TEST(PictureUtils, EachFaceOfACubeIsJudgedByItself) {
  const Held<QORVizCubicEnvMap> a(new QORVizCubicEnvMap(2, 2, RGB)), b(new QORVizCubicEnvMap(2, 2, RGB));
  for (int side = 0; side < 6; ++side) {
    // With 0 to 5 faces set the maps do not pass as equal.
    EXPECT_FALSE(VisPictureUtils::Compare(*a, *b, OneWay, 0, 0, 1));
    for (QORVizCubicEnvMap* cube : {&*a, &*b}) {
      const Held<QORVizFacePixelImage> face(new QORVizFacePixelImage(2, 2, QORViz_CubeMap(side), RGB));
      face->GetPixelsToModify()[0] = cube == &*a ? 255 : 0;
      cube->AddFace(&*face);
    }
  }
  VisPictureUtils::ErrorInfo info;
  // The limit of one error holds per face, so six in all still pass. The mean covers the failing
  // pixels, not all 24.
  EXPECT_TRUE(VisPictureUtils::Compare(*a, *b, OneWay, 0, 0, 1, &info));
  EXPECT_EQ(info.errorCount, 6u);
  EXPECT_EQ(info.meanError, 1);
  EXPECT_EQ(static_cast<QORVizCubicEnvMap*>(info.errorImage)->GetFace(QORVizNegativeZ)->GetPixelsToRead()[0],
            255);
}

}  // namespace
