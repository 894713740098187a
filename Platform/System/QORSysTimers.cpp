#include "System/QORSysTimers.h"

#include <ctime>

namespace {

int64_t Nanoseconds(clockid_t clock) {
  timespec time;
  clock_gettime(clock, &time);
  return int64_t{time.tv_sec} * 1'000'000'000 + time.tv_nsec;
}

uint64_t Microseconds(clockid_t clock) {
  return static_cast<uint64_t>(Nanoseconds(clock) / 1000);
}

}  // namespace

void QORSysElapseTime::Reset() {
  _start = QORGetPerformanceCounter();
}

double QORSysElapseTime::GetElapse() const {
  return static_cast<double>(QORGetPerformanceCounter() - _start) / 1000.0;
}

ZMOSysTimer::ZMOSysTimer()
    : _processor(Microseconds(CLOCK_PROCESS_CPUTIME_ID)), _elapsed(Microseconds(CLOCK_MONOTONIC)) {}

void ZMOSysTimer::GetTime(uint64_t& processor, uint64_t& elapsed) {
  const uint64_t processorNow = Microseconds(CLOCK_PROCESS_CPUTIME_ID);
  const uint64_t elapsedNow = Microseconds(CLOCK_MONOTONIC);
  processor = processorNow - _processor;
  elapsed = elapsedNow - _elapsed;
  _processor = processorNow;
  _elapsed = elapsedNow;
}

QORTime::QORTime(int) : _seconds(std::time(nullptr)) {}

std::string QORTime::Format(const char* format) const {
  const time_t seconds = _seconds;
  tm local;
  char text[256];
  if (!localtime_r(&seconds, &local)) return {};
  return std::string(text, std::strftime(text, sizeof(text), format, &local));
}

int64_t QORGetPerformanceCounter() {
  return Nanoseconds(CLOCK_MONOTONIC);
}

int64_t QORGetPerformanceFrequency() {
  return 1'000'000'000;
}

uint32_t QORGetTickCount() {
  return static_cast<uint32_t>(Nanoseconds(CLOCK_BOOTTIME) / 1'000'000);
}

int64_t QORGetTimeOfDay() {
  return Nanoseconds(CLOCK_REALTIME) / 1'000'000;
}
