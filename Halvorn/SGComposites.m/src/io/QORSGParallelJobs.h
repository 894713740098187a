#pragma once

#include <functional>
#include <mutex>

#include "Engine/VKLTask.h"

class QORSGContext;
class QORSGMsgLoopJobs;

// Collects the jobs that many items want, on threads of its own and this one.
class QORSGParallelJobs {
 public:
  // Handles the items of a range. Several run at once, each with a job set of its own.
  using Step = std::function<void(size_t first, size_t last, QORSGMsgLoopJobs& jobs)>;

  // There are at most as many ranges as processors, or with the option LDH_TBB_ParallelLoad many small ones,
  // for items that take long. The jobs don't depend on how they are cut.
  void Collect(size_t count, QORSGContext& context, QORSGMsgLoopJobs& jobs, const Step& step);

 private:
  std::once_flag _started;
  VKL::vWorkerThread _threads;
};
