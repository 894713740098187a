#pragma once

#include "System/QORExport.h"

namespace QORSG {

// Milliseconds since the system started.
QOR_EXPORT double GetTickTime();

}  // namespace QORSG

// Timers report to the trace named QORIOTimer.

// Measures a scope.
class QOR_EXPORT QORIOTimer {
 public:
  explicit QORIOTimer(const char* name) : _start(QORSG::GetTickTime()), _name(name) {}
  QORIOTimer(const QORIOTimer&) = delete;
  QORIOTimer& operator=(const QORIOTimer&) = delete;
  ~QORIOTimer();

 private:
  double _start;
  const char* _name;
};

// Adds up intervals. Asking a running timer ends the current one and begins another.
class QOR_EXPORT QORIOResumableTimer {
 public:
  explicit QORIOResumableTimer(const char* name) : _name(name) {}
  ~QORIOResumableTimer();

  void Resume();
  void Pause();
  void Reset();
  double GetTotal();
  double GetMean();
  // Report them.
  void FlushTotal();
  void FlushMean();

 private:
  double _start = 0;  // 0 while it pauses
  double _total = 0;
  double _count = 0;
  const char* _name;
};

// Runs a timer for the time of a scope. Past the threshold the timer reports its mean and begins anew.
class QOR_EXPORT QORIOTimerTicker {
 public:
  QORIOTimerTicker(QORIOResumableTimer& timer, double threshold) : _threshold(threshold), _timer(timer) {
    _timer.Resume();
  }
  QORIOTimerTicker(const QORIOTimerTicker&) = delete;
  QORIOTimerTicker& operator=(const QORIOTimerTicker&) = delete;
  ~QORIOTimerTicker();

 private:
  double _threshold;
  QORIOResumableTimer& _timer;
};
