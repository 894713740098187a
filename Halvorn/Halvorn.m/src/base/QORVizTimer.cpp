/*
 * Adds running spans to a total; Stop reads the ticks before it clears the flag, since a stopped
 * timer leaves out the current span.
 */
#include "base/QORVizTimer.h"

void QORVizTimer::Start() {
  if (!_isRunning) _start = GetSystemTicks();
  _isRunning = true;
}

void QORVizTimer::Stop() {
  _ticks = GetTicks();
  _isRunning = false;
}

uint64_t QORVizTimer::GetSystemTicks() const {
  return static_cast<uint64_t>(_clock.GetElapse() / 1000);
}
