#include "io/QORSGParallelJobs.h"

#include <algorithm>
#include <cstdlib>
#include <future>
#include <ranges>
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <vector>

#include "System/QORGetEnv.h"
#include "System/QORThreads.h"
#include "io/QORSGMsgLoopJobs.h"

namespace {

size_t GetGrain() {
  static const int grain = [] {
    const char* const value = QORGetEnv("LDH_TBB_ParallelLoad_grain");
    return value ? std::max(std::atoi(value), 1) : 1024;
  }();
  return static_cast<size_t>(grain);
}

}  // namespace

void QORSGParallelJobs::RunTasks(size_t count, QORSGMsgLoopJobs& jobs, const Kernel& kernel) {
  static const int processors = QORThreads::GetProcessorsNumber();
  const size_t size = count / processors;
  if (size == 0 || processors == 1) return jobs.Merge(kernel(0, count));
  std::call_once(_started, [this] { _threads.RunPool(processors); });

  // This thread's range is the last, with what is left over, and is merged first.
  std::vector<std::packaged_task<QORSGMsgLoopJobs()>> ranges;
  ranges.emplace_back(std::bind(std::cref(kernel), (processors - 1) * size, count));
  for (size_t first = 0; first < (processors - 1) * size; first += size)
    ranges.emplace_back(std::bind(std::cref(kernel), first, first + size));
  std::vector<std::future<QORSGMsgLoopJobs>> parts;
  for (auto& range : ranges) parts.push_back(range.get_future());

  VKL::vTaskNode* const node = _threads.CreateNode();
  for (auto& range : ranges | std::views::drop(1)) {
    VKL::vTaskNode* const task = VKL::vTaskDetail::vPooledTask::CreateNode(std::ref(range));
    node->AddTask(task);
    task->Release();
  }
  ranges.front()();
  VKL::vSynchroNode(node).Wait();  // takes those that no thread got to
  node->Release();
  for (auto& part : parts) jobs.Merge(part.get());
}

void QORSGParallelJobs::RunLoop(size_t count, QORSGMsgLoopJobs& jobs, const Kernel& kernel) {
  std::vector<QORSGMsgLoopJobs> parts;
  std::mutex mutex;
  const auto body = [&](const tbb::blocked_range<size_t>& range) {
    QORSGMsgLoopJobs part = kernel(range.begin(), range.end());
    const std::lock_guard lock(mutex);
    parts.push_back(std::move(part));
  };
  tbb::task_group_context group;
  tbb::parallel_for(tbb::blocked_range<size_t>(0, count, GetGrain()), body, tbb::auto_partitioner(), group);
  for (QORSGMsgLoopJobs& part : parts | std::views::reverse) jobs.Merge(std::move(part));
}
