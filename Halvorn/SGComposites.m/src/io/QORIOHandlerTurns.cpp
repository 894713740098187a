/*
 * Lets one thread at a time through, by two waiting lists under one mutex; an entry is the address
 * of the waiting call's own lock, and _depth counts the owner's nested turns.
 */
#include "io/QORIOHandlerTurns.h"

#include <algorithm>

bool QORIOHandlerTurns::Take(bool isBackground) {
  std::unique_lock lock(_mutex);
  const std::thread::id self = std::this_thread::get_id();
  // _owner keeps its value after the last turn ended, so it counts only while _depth isn't 0.
  if (_depth == 0 || _owner != self) {
    std::deque<const void*>& queue = isBackground ? _waitingInBackground : _waiting;
    queue.push_back(&lock);
    const auto givesUp = [&] { return isBackground && _isStopping; };
    _changed.wait(lock, [&] {
      return givesUp() || (_depth == 0 && queue.front() == &lock && (!isBackground || _waiting.empty()));
    });
    std::erase(queue, &lock);
    if (givesUp()) {
      _changed.notify_all();
      return false;
    }
    _owner = self;
  }
  ++_depth;
  return true;
}

void QORIOHandlerTurns::GiveBack() {
  const std::lock_guard lock(_mutex);
  // Wakes all, since the one whose turn it is can't be picked out.
  if (--_depth == 0) _changed.notify_all();
}

void QORIOHandlerTurns::SetStopping(bool stopping) {
  const std::lock_guard lock(_mutex);
  _isStopping = stopping;
  _changed.notify_all();
}
