#pragma once

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

// The calls of subscribers that run at the moment. They run without the publisher's lock, so they may do
// anything. Who leaves waits for its calls on other threads, and may end after that; but not from within a
// call that would wait for itself, be it through others: of two subscribers that take each other off in their
// calls, the second one doesn't wait.
template <class Callback>
class QORRunningCalls {
 public:
  // Both are called under the publisher's lock, and let go of it meanwhile.
  void Run(std::unique_lock<std::mutex>& lock, const Callback& callback, auto&& call) {
    const Call current{callback, std::this_thread::get_id()};
    _calls.push_back(current);
    lock.unlock();
    // Also when it throws.
    const struct End {
      ~End() {
        lock.lock();
        running._calls.erase(std::ranges::find(running._calls, current));
        running._ended.notify_all();
      }
      QORRunningCalls& running;
      std::unique_lock<std::mutex>& lock;
      const Call& current;
    } end{*this, lock, current};
    call();
  }
  void WaitFor(std::unique_lock<std::mutex>& lock, auto&& isMeant) {
    const auto isAwaited = [&](const Call& call) { return isMeant(call.callback); };
    if (std::ranges::none_of(_calls, isAwaited) || IsHeldUp(std::this_thread::get_id(), isAwaited)) return;
    const auto wait = _waits.insert(_waits.end(), {std::this_thread::get_id(), isAwaited});
    _ended.wait(lock, [&] { return std::ranges::none_of(_calls, isAwaited); });
    _waits.erase(wait);
  }

 private:
  struct Call {
    Callback callback;
    std::thread::id thread;
    bool operator==(const Call&) const = default;
  };
  struct Wait {
    std::thread::id thread;
    std::function<bool(const Call&)> isAwaited;
  };

  // Whether one of these calls runs on the thread, or waits for one that does.
  bool IsHeldUp(std::thread::id thread, auto&& isAwaited) const {
    return std::ranges::any_of(_calls, [&](const Call& call) {
      if (!isAwaited(call)) return false;
      const auto wait = std::ranges::find(_waits, call.thread, &Wait::thread);
      return call.thread == thread || (wait != _waits.end() && IsHeldUp(thread, wait->isAwaited));
    });
  }

  std::vector<Call> _calls;
  std::list<Wait> _waits;
  std::condition_variable _ended;
};
