/*
 * Reads windows of identifiers through a fake picture that hands back preset ones, and checks the
 * result codes, the window asked for and the clean-up when a viewpoint goes.
 */
#include <gtest/gtest.h>

#include "picking/VisGPUIDManager.h"
#include "support/Stage.h"

namespace {

struct Picture : VisGPUIDManager {
  bool _GetOutputData(QOR3DViewpoint&, Identifiers& identifiers, int x, int y, int, int) override {
    identifiers = shown;
    asked = {x, y};
    return true;
  }
  void _CleanUp(QOR3DViewpoint*) override { ++cleaned; }

  Identifiers shown;
  std::pair<int, int> asked;
  int cleaned = 0;
};

}  // namespace

TEST(VisGPUIDManager, ReadsWindowsInsideTheSupportAndForgetsViewpoints) {
  Picture picture;
  {
    Stage stage;
    const auto read = [&](int x, int y, const Picture::Identifiers& shown) {
      Picture::Identifiers found;
      picture.shown = shown;
      return picture.ReadIdentifiers(stage.GetSupport(), stage.GetViewpoint(), x, y, 2, 2, found);
    };
    EXPECT_EQ(read(1, 50, {7}), Picture::eFailure);
    EXPECT_EQ(read(50, Stage::Height - 1, {7}), Picture::eFailure);
    EXPECT_EQ(read(50, 50, {7, Picture::InvalidID}), Picture::eFailure);
    EXPECT_EQ(read(50, 50, {Picture::BackgroundID}), Picture::eBackground);
    // From here x counts from the viewport's left edge: 50 - 20 = 30.
    stage.GetViewpoint().SetGLViewport(20, 10, 100, 100);
    EXPECT_EQ(read(50, 50, {7, Picture::BackgroundID}), Picture::eSuccess);
    EXPECT_EQ(picture.asked, std::pair(30, 10));
  }
  // The picture outlives the stage, so it can count the clean-up that the end of the viewpoint
  // brings.
  EXPECT_EQ(picture.cleaned, 1);
}
