#pragma once

#include <atomic>
#include <cstddef>
#include <system_error>
#include <thread>
#include <vector>

// Runs the function on so many threads at once, this one among them, and waits for all. It must not throw,
// and get its work done on fewer threads as well: the system may refuse some.
template <class F>
void QORRunOnThreads(size_t count, F f) {
  std::vector<std::jthread> threads;
  try {
    while (threads.size() + 1 < count) threads.emplace_back([&f] { f(); });
  } catch (const std::system_error&) {
  }
  f();
}

// Calls the function for 0 to count - 1, each once, on at most so many threads.
template <class F>
void QORForEachOnThreads(size_t count, size_t threadCount, F f) {
  std::atomic<size_t> next{0};
  QORRunOnThreads(threadCount < count ? threadCount : count, [&] {
    for (size_t i; (i = next++) < count;) f(i);
  });
}
