#pragma once

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#ifdef __SANITIZE_THREAD__
#include <atomic>
#include <thread>
#include <vector>
#endif

// Calls `task` for each number below `count`, on all processors, in any order. Other work of the processors
// doesn't begin inside, as the caller may hold locks.
template <class Task>
void QORParallelFor(size_t count, const Task& task) {
#ifdef __SANITIZE_THREAD__
  // The check sees nothing of how oneTBB's library orders its threads, and would report each task.
  std::atomic<size_t> next{0};
  const auto work = [&] {
    for (size_t i; (i = next++) < count;) task(i);
  };
  std::vector<std::jthread> others;
  for (size_t i = 1; i < 4 && i < count; ++i) others.emplace_back(work);
  work();
#else
  tbb::this_task_arena::isolate([&] {
    tbb::parallel_for(
        tbb::blocked_range<size_t>(0, count, 1),
        [&](const auto& range) {
          for (size_t i = range.begin(); i != range.end(); ++i) task(i);
        },
        tbb::simple_partitioner());
  });
#endif
}
