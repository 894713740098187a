/*
 * Draws small scenes on a Stage and again through SoftProbeRender from the same support, then
 * counts the pixels in which the two pictures differ. The stage has to be drawn before it is
 * compared or read, as its pixels are those of the last Draw.
 */
#include <algorithm>
#include <gtest/gtest.h>

#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DBagRep.h"
#include "support/SoftProbeRender.h"
#include "support/Stage.h"

namespace {

constexpr uint32_t Red = 0xCC3311FF, Blue = 0x2040C0FF, Black = 0x000000FF;

// The two sides store their bytes in opposite order: Red is 0xCC3311FF on the stage and 0xFF1133CC
// in the raster. The raster must have at least as many pixels as the stage.
int CountDifferences(const Stage& stage, const SoftRaster& raster) {
  int differences = 0;
  for (size_t i = 0; i < stage.GetPixels().size(); ++i)
    differences += __builtin_bswap32(stage.GetPixels()[i]) != raster.GetColors()[i];
  return differences;
}

}  // namespace

// The same scene through both roads: a traversal that draws at once, and display lists that are replayed.
TEST(Frame, ShowsTheNearerSquare) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 1, 0.5f, Red));
  stage.Add(MakeSquare(0, 0, 0, 1, Blue));
  stage.Draw();
  EXPECT_EQ(stage.At(100, 75), Red);
  // Forty pixels are 0.8 units, outside the near square with its 0.5 and inside the far one.
  EXPECT_EQ(stage.At(100 + 40, 75 - 40), Blue);
  EXPECT_EQ(stage.At(10, 10), Black);

  SoftProbeRender probe(stage.GetSupport());
  probe.DrawScene(stage.GetViewpoint());
  EXPECT_EQ(CountDifferences(stage, probe.GetRaster()), 0);
}

TEST(Frame, PlacesWhatLiesUnderNestedBags) {
  // The shift by (1, 0.5) puts the middle of the outer bag at column 150, row 50, which is read
  // below.
  const QOR4x4Matrix aside(QORMathVectorf(1, 0.5f, 0), QORMathVectorf(0, 0, 0.5f), QORMathPointf());
  const QOR4x4Matrix tilted(QORMathVectorf(-0.5f, 0, 0.2f), QORMathVectorf(0.7f, 0, 0), QORMathPointf());
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    Stage stage(projection);
    QOR3DBagRep* const outer = MakeBag(aside, MakeBag(tilted, MakeBall(0, 0, 0, 0.6f, Red)));
    outer->AddChild(*MakeSquare(0, 0, 0, 0.4f, Blue));
    stage.Add(outer);
    stage.Add(MakeBall(-1, -0.5f, 0, 0.5f, Blue));
    stage.Draw();
    SoftProbeRender probe(stage.GetSupport());
    probe.DrawScene(stage.GetViewpoint());
    // Points on the rim of a pixel may fall to either side, as the matrices are multiplied in another order.
    EXPECT_LE(CountDifferences(stage, probe.GetRaster()), 20);
    EXPECT_GT(std::count(stage.GetPixels().begin(), stage.GetPixels().end(), Black), 1000);
    EXPECT_NE(stage.At(100 + 50, 75 - 25), Black) << "the middle of the outer bag";
  }
}

TEST(Frame, RepeatsItselfByteForByte) {
  Stage stage(QORProjectionPerspective);
  stage.Add(MakeBall(0, 0, 0, 1, Red));
  stage.Draw();
  // A copy, so that the second Draw cannot change what it is compared with.
  const std::vector<uint32_t> first = stage.GetPixels();
  stage.Draw();
  EXPECT_EQ(first, stage.GetPixels());
}
