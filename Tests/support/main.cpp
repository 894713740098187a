#include <gmock/gmock.h>

#include "System/QORSettingRepository.h"

// Read by the address checker: fontconfig and the reference rasteriser keep parts of their configuration for
// good.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libOSMesa\n";
}

int main(int argc, char** argv) {
  // Tests neither read nor change the settings of the one who runs them.
  QORSetSettingRoot("");
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
