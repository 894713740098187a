/*
 * Decides for the dialog layer and for the 3D dialogs whether they are drawn through a buffer. A
 * level comes from the main record or, without one, from the caller's default, and selects whether
 * the environment has a say. The answer stays in an atomic, so later calls ask neither again.
 */
#include "base/QORBufferedDrawFlags.h"

#include <atomic>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"

namespace {

// Reads as on; the next call decides anew.
constexpr int Undecided = -1;

// The level that the session follows: -1 when a recording doesn't know the key.
int GetLevel(const char* key, int current) {
  // A capture stores the current level under the key, so that a replay of it can take the same
  // branch later.
  QORRecord* const record = QORRecord::GetMain();
  if (!record) return current;
  int level = record->IsCapture() ? current : -1;
  if (record->IsCapture()) {
    record->SetSoftwareRecordLevel(key, level);
  } else {
    record->GetSoftwareRecordLevel(key, level);
  }
  return level;
}

}  // namespace

int GetVIDBufferedDrawFlag() {
  enum Level { OnUnlessOff = 0, AlwaysOn = 1 };
  static constinit std::atomic<int> flag{Undecided};
  if (flag != Undecided) return flag;
  switch (GetLevel("VidBufferedDrawActivation", AlwaysOn)) {
    case OnUnlessOff:
      return flag = !QORGetEnv("VIDBufferedDraw_OFF");
    case AlwaysOn:
      return flag = 1;
  }
  // A level of -1 fits no case and is not stored, so the next call asks the record again.
  return Undecided;
}

int GetV3DBufferedDrawFlag() {
  enum Level { OffUnlessOn = 0, OnUnlessOff = 1, AlwaysOn = 2 };
  static constinit std::atomic<int> flag{Undecided};
  if (flag != Undecided) return flag;
  switch (GetLevel("V3DBufferedDrawActivation", AlwaysOn)) {
    case OffUnlessOn:
      return flag = QORGetEnv("V3DBufferedDraw") != nullptr;
    case OnUnlessOff:
      return flag = !QORGetEnv("V3DBufferedDraw_OFF");
    case AlwaysOn:
      return flag = 1;
  }
  return Undecided;
}

int GetFullBufferedDrawFlag() {
  return GetVIDBufferedDrawFlag() && GetV3DBufferedDrawFlag();
}
