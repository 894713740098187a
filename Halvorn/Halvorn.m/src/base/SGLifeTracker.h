#pragma once

#include <atomic>

#include "System/QORExport.h"

class QORGraphicPrimitive;
class QORRep;

// A tool that follows the lives of all reps and primitives, to find out who keeps them. It comes as the
// library "SGLifeTrackerTool", whose entry "GetSGLifeTracker" answers it or null, and is looked for only in
// processes that start with the variable SGLifeTracker.
class QOR_EXPORT SGLifeTracker {
 public:
  enum Event : int {
    Created,          // with one reference
    Destroyed,        // by the last one
    Referenced,       //
    TraceReferenced,  // right behind it, for reps: the moment to look at the stack
    Released,         // while others are left
    Shared,           // primitives: one more owner holds it unedited
    Unshared
  };
  using Entry = SGLifeTracker* (*)();

  virtual ~SGLifeTracker() = default;
  // An object that was just created or destroyed, or that another thread releases, is no more than its
  // address.
  virtual void Follow(const QORRep* rep, Event event) = 0;
  virtual void Follow(const QORGraphicPrimitive* primitive, Event event) = 0;

  static void Tell(const auto* object, Event event) {
    if (_isOn.load(std::memory_order_relaxed) != 0 && IsOn()) [[unlikely]] {
      if (SGLifeTracker* const tracker = Find()) tracker->Follow(object, event);
    }
  }

 private:
  static bool IsOn();
  static SGLifeTracker* Find();

  static std::atomic<signed char> _isOn;  // -1 until the environment was asked
};
