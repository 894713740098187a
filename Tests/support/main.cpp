#include <cstdlib>
#include <filesystem>
#include <gmock/gmock.h>

#include "System/QORSettingRepository.h"

// Read by the address checker: fontconfig and the reference rasteriser keep parts of their configuration for
// good.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libOSMesa\n";
}

// Read by the check for data races, which sees nothing of how libraries that are built without it order their
// threads: the reference rasteriser, Embree with its oneTBB, and the C library's time zones.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "race:libOSMesa\nrace:libembree\nrace:libtbb\nrace:tzset_internal\n";
}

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
