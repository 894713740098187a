#pragma once

#include <atomic>

#include "System/QORExport.h"

class QORRep;

// A root that hears of each edit below it, also of those that leave the bounds as they are, or that find them
// out of date already.
class QOR_EXPORT QOREditWatch {
 public:
  // The rep itself, or its links to children.
  static void Tell(const QORRep& rep) {
    if (s_listeners.load(std::memory_order_relaxed) > 0) Climb(rep);
  }

 protected:
  ~QOREditWatch() = default;

  virtual void HearOfEdit() = 0;
  // Edits cost next to nothing while nobody listens. Who has heard of one may well stop.
  static void CountListener(int difference) { s_listeners += difference; }

 private:
  static void Climb(const QORRep& rep) noexcept;

  static std::atomic<int> s_listeners;
};
