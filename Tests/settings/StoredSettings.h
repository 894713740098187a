#pragma once

#include <gtest/gtest.h>

#include "System/QORSettingRepository.h"
#include "support/TemporaryDirectory.h"

// Settings that are kept in a directory of their own. StartAgain is what a new process sees.
class StoredSettings : public testing::Test {
 protected:
  StoredSettings() { StartAgain(); }
  ~StoredSettings() override { QORSetSettingRoot(""); }
  void StartAgain() { QORSetSettingRoot(user.Path().c_str(), administrator.Path().c_str()); }

  TemporaryDirectory user;
  TemporaryDirectory administrator;
};
