/*
 * Looks for the tracker on demand, keeping the environment's answer and, once found, the library's
 * entry.
 */
#include "base/SGLifeTracker.h"

#include "System/QORGetEntryPoint.h"
#include "System/QORGetEnv.h"

constinit std::atomic<signed char> SGLifeTracker::_isOn{-1};

bool SGLifeTracker::IsOn() {
  if (_isOn < 0) _isOn = QORGetEnv("SGLifeTracker") != nullptr;
  return _isOn != 0;
}

SGLifeTracker* SGLifeTracker::Find() {
  // Only the entry is kept; the tracker itself is asked for again at each call.
  static constinit std::atomic<Entry> known{nullptr};
  if (!known) {
    const QORLibraryHandler* const handler =
        QORGetEntryPoint("SGLifeTrackerTool.dll", "GetSGLifeTracker", nullptr, 1, 1, 0);
    if (!handler) return nullptr;  // the library may come later
    known = reinterpret_cast<Entry>(handler->EntryPoint);
  }
  return known.load()();
}
