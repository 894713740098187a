#pragma once

#include <functional>
#include <mutex>

#include "Engine/VKLTask.h"

class QORSGMsgLoopJobs;

// Two ways to spread a pass over many items on threads, this one included. Every range of items fills a job
// set of its own, so nothing is locked meanwhile; these are merged at the end. What a range throws comes out
// here, once the others have ended.
class QOR_EXPORT QORSGParallelJobs {
 public:
  using Kernel = std::function<QORSGMsgLoopJobs(size_t first, size_t last)>;

  // One range for each processor.
  void RunTasks(size_t count, QORSGMsgLoopJobs& jobs, const Kernel& kernel);
  // Several small ones for each, for items that differ in how long they take. "LDH_TBB_ParallelLoad_grain"
  // tells
  // their least size, 1024 without it.
  void RunLoop(size_t count, QORSGMsgLoopJobs& jobs, const Kernel& kernel);

 private:
  void RunRanges(size_t count, size_t rangeCount, QORSGMsgLoopJobs& jobs, const Kernel& kernel);

  std::once_flag _started;
  VKL::vWorkerThread _threads;
};
