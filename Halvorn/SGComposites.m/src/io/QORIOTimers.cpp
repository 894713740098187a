/*
 * Measures elapsed time with one clock and reports it to a trace while that is active. A ticker
 * resumes a shared timer, pauses it at the end of its scope and flushes the mean once the total
 * passes the threshold.
 */
#include "io/QORIOTimers.h"

#include <ctime>

#include "System/QORTrace.h"

namespace {

constinit QORTrace trace("QORIOTimer");

void Report(const char* name, const char* what, double milliseconds) {
  if (trace.IsActive()) trace.Print("%s: %s %g ms", name, what, milliseconds);
}

}  // namespace

double QORSG::GetTickTime() {
  timespec now;
  clock_gettime(CLOCK_BOOTTIME, &now);
  // Integer division drops fractions: 1999999 ns count as 1 ms.
  return static_cast<double>(now.tv_sec * 1000 + now.tv_nsec / 1000000);
}

QORIOTimer::~QORIOTimer() {
  Report(_name, "took", QORSG::GetTickTime() - _start);
}

QORIOResumableTimer::~QORIOResumableTimer() {
  Report(_name, "in all", _total);
}

void QORIOResumableTimer::Resume() {
  _start = QORSG::GetTickTime();
}

void QORIOResumableTimer::Pause() {
  _total += QORSG::GetTickTime() - _start;
  ++_count;
  _start = 0;
}

void QORIOResumableTimer::Reset() {
  _total = _count = 0;
  // A running timer goes on from now.
  if (_start != 0) Resume();
}

double QORIOResumableTimer::GetTotal() {
  if (_start != 0) {
    // Pausing counts an interval: 30 ms in two intervals and 10 ms running give a mean of 40 / 3.
    Pause();
    Resume();
  }
  return _total;
}

double QORIOResumableTimer::GetMean() {
  const double total = GetTotal();
  return _count > 0 ? total / _count : 0;
}

void QORIOResumableTimer::FlushTotal() {
  Report(_name, "in all", GetTotal());
}

void QORIOResumableTimer::FlushMean() {
  Report(_name, "on average", GetMean());
}

QORIOTimerTicker::~QORIOTimerTicker() {
  _timer.Pause();
  if (_timer.GetTotal() <= _threshold) return;
  _timer.FlushMean();
  _timer.Reset();
}
