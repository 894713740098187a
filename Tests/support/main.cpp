#include <gmock/gmock.h>

#include "System/QORSettingRepository.h"

int main(int argc, char** argv) {
  // Tests neither read nor change the settings of the one who runs them.
  QORSetSettingRoot("");
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
