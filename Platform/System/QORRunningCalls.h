#pragma once

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

// The calls of subscribers that run at the moment. They run without the publisher's lock, so they may do
// anything. Who leaves waits for its calls on other threads, and may end after that; but not from within such
// a call, which would wait for itself.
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
    const auto isOurs = [&](const Call& call) {
      return call.thread == std::this_thread::get_id() && isAwaited(call);
    };
    if (std::ranges::any_of(_calls, isOurs)) return;
    _ended.wait(lock, [&] { return std::ranges::none_of(_calls, isAwaited); });
  }

 private:
  struct Call {
    Callback callback;
    std::thread::id thread;
    bool operator==(const Call&) const = default;
  };
  std::vector<Call> _calls;
  std::condition_variable _ended;
};
