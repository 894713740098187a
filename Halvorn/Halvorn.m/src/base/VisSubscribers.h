#pragma once

#include <algorithm>
#include <atomic>
#include <list>
#include <mutex>

#include "System/QORRunningCalls.h"

// The subscribers of a dispatcher, each with what it wants to hear. They are called in the order of their
// registration and without a lock, so they may do anything meanwhile. One that has left is not called again:
// leaving waits for its calls on other threads, but not from within such a call.
template <class Subscriber, class Interest>
class VisSubscribers {
 public:
  void Add(Subscriber* subscriber) {
    if (!subscriber) return;
    const std::lock_guard lock(_mutex);
    _entries.push_back({subscriber, ++_lastSerial, {}});
    _isEmpty = false;
  }

  void Remove(const Subscriber* subscriber) {
    std::unique_lock lock(_mutex);
    const auto entry = std::ranges::find(_entries, subscriber, &Entry::subscriber);
    if (entry != _entries.end()) _entries.erase(entry);
    _isEmpty = _entries.empty();
    _calls.WaitFor(lock, [&](const Subscriber* called) { return called == subscriber; });
  }

  // Calls the function with the interest of a subscriber, if that is registered.
  void Change(const Subscriber* subscriber, auto&& function) {
    const std::lock_guard lock(_mutex);
    const auto entry = std::ranges::find(_entries, subscriber, &Entry::subscriber);
    if (entry != _entries.end()) function(entry->interest);
  }
  void ChangeAll(auto&& function) {
    if (_isEmpty) return;
    const std::lock_guard lock(_mutex);
    for (Entry& entry : _entries) function(entry.interest);
  }

  // The list may change during a call, so it is searched anew for each: for the next one after the last.
  void Tell(auto&& isWanted, auto&& call) {
    if (_isEmpty) return;
    std::unique_lock lock(_mutex);
    const uint64_t last = _lastSerial;
    for (uint64_t told = 0;;) {
      const auto next = std::ranges::find_if(
          _entries, [&](const Entry& entry) { return entry.serial > told && isWanted(entry.interest); });
      if (next == _entries.end() || next->serial > last) return;
      told = next->serial;
      Subscriber* const subscriber = next->subscriber;
      _calls.Run(lock, subscriber, [&] { call(*subscriber); });
    }
  }

 private:
  struct Entry {
    Subscriber* subscriber;
    uint64_t serial;  // rises along the list
    Interest interest;
  };

  std::mutex _mutex;
  std::list<Entry> _entries;
  uint64_t _lastSerial = 0;
  std::atomic<bool> _isEmpty{true};
  QORRunningCalls<Subscriber*> _calls;
};
