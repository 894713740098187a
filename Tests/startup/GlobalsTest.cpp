#include <cstdlib>
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "System/QORFiles.h"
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

// They bring twenty others along, which every program would wait for.
TEST(Startup, LeavesLibrariesOfFilesUntilTheyAreNeeded) {
  for (const char* name : {"/libQORStorageFormats.so", "/libQORPictureFormats.so"}) {
    const std::string path = QORGetLibraryDirectory() + name;
    EXPECT_FALSE(dlopen(path.c_str(), RTLD_LAZY | RTLD_NOLOAD)) << name;
    EXPECT_TRUE(dlopen(path.c_str(), RTLD_LAZY)) << dlerror();
  }
}

}  // namespace
