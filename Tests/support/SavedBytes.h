#pragma once

#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "format/QORDescribeQmv.h"
#include "format/QORQmvHeader.h"
#include "format/QORReadWriteQmv.h"
#include "stream/QORQMVSetting.h"

// What a file of the scene holds, without the time of day.
inline std::string SaveToBytes(QORRep& rep, int version = QORDescribeQmv::GetCurrentVersion()) {
  char* buffer = nullptr;
  unsigned size = 0;
  QORQmvHeader header;
  QORQMVSetting settings;
  EXPECT_EQ(
      QmvWriteMain(&rep, QORQMVCompoundStorage, version, buffer, size, settings, nullptr, &header, nullptr),
      0);
  const std::string bytes(buffer, size);
  std::free(buffer);
  return bytes;
}
