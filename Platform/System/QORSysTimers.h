#pragma once

#include <string>

#include "System/QORSysTypes.h"

// Microseconds since the last reset.
class QOR_EXPORT QORSysElapseTime {
 public:
  QORSysElapseTime() { Reset(); }
  void Reset();
  double GetElapse() const;

 private:
  int64_t _start;
};

// Lap timer.
class QOR_EXPORT ZMOSysTimer {
 public:
  ZMOSysTimer();
  // Microseconds since the last call: of processor time that the process used, and elapsed.
  void GetTime(uint64_t& processor, uint64_t& elapsed);

 private:
  uint64_t _processor;
  uint64_t _elapsed;
};

// A moment of the calendar, in the local time zone.
class QOR_EXPORT QORTime {
 public:
  // Now.
  explicit QORTime(int = 0);
  // As strftime formats it.
  std::string Format(const char* format) const;

 private:
  int64_t _seconds;
};

// A steady clock for measuring, in ticks and ticks a second.
QOR_EXPORT int64_t QORGetPerformanceCounter();
QOR_EXPORT int64_t QORGetPerformanceFrequency();
// Milliseconds since the system started; wraps after 49.7 days.
QOR_EXPORT uint32_t QORGetTickCount();
// Milliseconds since 1 January 1970.
QOR_EXPORT int64_t QORGetTimeOfDay();

// Marks for a performance monitor; without one they do nothing.
inline HRESULT QORMakeStartPoint(const void*, const char*, int) {
  return S_OK;
}
inline HRESULT QORMakeStopPoint(const void*, const char*, int) {
  return S_OK;
}
