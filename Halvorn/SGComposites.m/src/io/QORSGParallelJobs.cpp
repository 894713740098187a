/*
 * Splits a number of items into ranges, runs the kernel on them in a thread pool and on the
 * calling thread, and merges the job sets they return. RunTasks and RunLoop differ only in how
 * many ranges they ask RunRanges for; the pool starts when a call first splits its items. Merging
 * happens on the calling thread, after all ranges have ended.
 */
#include "io/QORSGParallelJobs.h"

#include <algorithm>
#include <cstdlib>
#include <future>
#include <ranges>
#include <vector>

#include "System/QORGetEnv.h"
#include "System/QORThreads.h"
#include "io/QORSGMsgLoopJobs.h"

namespace {

size_t CountProcessors() {
  static const int count = QORThreads::GetProcessorsNumber();
  return static_cast<size_t>(count);
}

size_t GetGrain() {
  static const int grain = [] {
    const char* const value = QORGetEnv("LDH_TBB_ParallelLoad_grain");
    return value ? std::max(std::atoi(value), 1) : 1024;
  }();
  return static_cast<size_t>(grain);
}

}  // namespace

void QORSGParallelJobs::RunTasks(size_t count, QORSGMsgLoopJobs& jobs, const Kernel& kernel) {
  RunRanges(count, CountProcessors(), jobs, kernel);
}

void QORSGParallelJobs::RunLoop(size_t count, QORSGMsgLoopJobs& jobs, const Kernel& kernel) {
  // 10000 items with a grain of 1024 give 9 ranges, or four for each processor if that is less.
  RunRanges(count, std::min(count / GetGrain(), 4 * CountProcessors()), jobs, kernel);
}

void QORSGParallelJobs::RunRanges(size_t count, size_t rangeCount, QORSGMsgLoopJobs& jobs,
                                  const Kernel& kernel) {
  if (rangeCount <= 1 || count < rangeCount) return jobs.Merge(kernel(0, count));
  const size_t size = count / rangeCount;
  std::call_once(_started, [this] { _threads.RunPool(static_cast<int>(CountProcessors())); });

  // This thread's range is the last, with what is left over, and is merged first.
  std::vector<std::packaged_task<QORSGMsgLoopJobs()>> ranges;
  ranges.emplace_back(std::bind(std::cref(kernel), (rangeCount - 1) * size, count));
  for (size_t first = 0; first < (rangeCount - 1) * size; first += size)
    ranges.emplace_back(std::bind(std::cref(kernel), first, first + size));
  std::vector<std::future<QORSGMsgLoopJobs>> parts;
  for (auto& range : ranges) parts.push_back(range.get_future());

  VKL::vTaskNode* const node = _threads.CreateNode();
  for (auto& range : ranges | std::views::drop(1)) {
    VKL::vTaskNode* const task = VKL::vTaskDetail::vPooledTask::CreateNode(std::ref(range));
    node->AddTask(task);
    task->Release();
  }
  // The tasks refer to `ranges`, so the wait below must be reached: a packaged_task keeps what its
  // kernel throws until get().
  ranges.front()();
  VKL::vSynchroNode(node).Wait();  // takes those that no thread got to
  node->Release();
  for (auto& part : parts) jobs.Merge(part.get());
}
