#include <cstdlib>
#include <gtest/gtest.h>

#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "support/Stage.h"

namespace {

// Applications use the library while their globals are made, and still when those end.
struct Global {
  Global() : works(Uses()) {}
  ~Global() {
    if (!Uses()) std::_Exit(EXIT_FAILURE);
  }

  static bool Uses() {
    Stage stage;
    stage.Add(MakeBall(0, 0, 0, 1, 0xFFFFFFFF));
    stage.Draw();
    QORPickPathList hits;
    QORPickingRender(stage.GetSupport(), Stage::Width / 2, Stage::Height / 2, 1, 1, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount() == 1 && stage.At(Stage::Width / 2, Stage::Height / 2) != stage.At(0, 0);
  }

  const bool works;
} global;

TEST(Startup, ServesGlobals) {
  EXPECT_TRUE(global.works);
}

}  // namespace
