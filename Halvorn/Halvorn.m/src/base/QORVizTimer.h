#pragma once

#include "System/QORSysTimers.h"

// A stopwatch that adds up the times it runs, in milliseconds. It starts out stopped.
class QOR_EXPORT QORVizTimer {
 public:
  void Start();
  void Stop();
  // Stopped, at 0.
  void Reset() { *this = {}; }
  uint64_t GetTicks() const { return _ticks + (_isRunning ? GetSystemTicks() - _start : 0); }

 private:
  uint64_t GetSystemTicks() const;

  uint64_t _start = 0, _ticks = 0;
  bool _isRunning = false;
  QORSysElapseTime _clock;
};
