#pragma once

#include <atomic>

#include "System/QORExport.h"

class QORStreamer;

// Versions of the tessellated-geometry format. Old ones end at 1102110, new ones start at 2100000.
class QOR_EXPORT QORDescribeQmv {
 public:
  static constexpr int NewestVersion = 210042560;

  // What streamers write.
  static int GetCurrentVersion() { return _CurrentVersion.load(std::memory_order_relaxed); }
  // Ignores a version that doesn't exist, unless forced.
  static void SetCurrentVersion(int version, int force = 0);
  // The thread's version for marshalling.
  static int GetUnMarshalCurrentVersion();
  static void SetUnMarshalCurrentVersion(int version);

  // The record that stands before a file's header. A reader has no use for its content.
  static void Stream(QORStreamer& streamer);
  static void UnStream(QORStreamer& streamer);

  static std::atomic<int> _CurrentVersion;
};
