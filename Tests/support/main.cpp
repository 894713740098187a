#include <cstdlib>
#include <filesystem>
#include <gmock/gmock.h>

#include "System/QORSettingRepository.h"

int main(int argc, char** argv) {
  // What CTest tells, for a test that is run by hand.
  const auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  setenv("HALVORN_TEST_DATA", (build / "../../Tests").c_str(), 0);
  setenv("QORTemp", (build / "tmp").c_str(), 0);
  // Tests neither read nor change the settings of the one who runs them.
  QORSetSettingRoot("");
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
